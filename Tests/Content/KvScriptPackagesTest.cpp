// The shipped script packages: loading, rebuilding and comparing them.

#include <fstream>
#include <map>
#include <set>
#include <gmock/gmock.h>
#include "Host/KvProgram.h"
#include "KvField.h"
#include "KvProgramTest.h"

namespace
{
constexpr const char* ScriptPackages[] = {"Core.kv", "Engine.kv", "VGame.kv", "Samples.kv"};

class FScriptPackagesTest : public FProgramTest
{
protected:
    FScriptPackagesTest() { setenv("HOME", Scratch.c_str(), 1); }

    // Starts the core in a child process and runs some code there. Packages are loaded from the folder that
    // contains the core's module.
    template<class T>
    static void RunInCore(T Action)
    {
        const INT ExitCode = RunProgram({.CommandLine = TEXT("test"),
                                         .Main = [&]
                                         {
                                             Action();
                                             return 0;
                                         }});
        EXPECT_EQ(ExitCode, 0);
    }

    // Copies a package's class texts to the scratch folder, with CR LF line ends instead of LF.
    void CopyTexts(const std::string& Package) const
    {
        std::filesystem::create_directory(Scratch / Package);
        if (!std::filesystem::exists(SCRIPTS + Package))
            return; // the package has native classes only
        for (const auto& File : std::filesystem::directory_iterator(SCRIPTS + Package))
        {
            if (File.path().extension() != ".kvc")
                continue;
            std::ifstream In(File.path());
            std::ofstream Out(Scratch / Package / File.path().filename());
            for (std::string Line; std::getline(In, Line);)
                Out << Line << "\r\n";
        }
    }

    const std::filesystem::path System = std::filesystem::path(PROGRAM).parent_path() / "System";
};
} // namespace

TEST_F(FScriptPackagesTest, PackageCoreReplacesTheNativeClasses)
{
    GIsClient = GIsServer = GIsScriptable = 1;
    RunInCore(
        []
        {
            UClass* Object = UObject::StaticClass();
            EXPECT_FALSE(Object->Children);
            ASSERT_TRUE(UObject::LoadPackage(nullptr, TEXT("Core")));
            EXPECT_EQ(FindObject<UClass>(nullptr, TEXT("Core.Object")), Object);
            EXPECT_TRUE(Object->GetLinker());

            // Loading package Core has replaced the native class Object by the class Object of the package.
            // Class System is derived from Object, but isn't in the package. It existed before the package
            // was loaded, and so did its object GSys. Class System and GSys must now have the members of the
            // loaded class Object.
            EXPECT_FALSE(USystem::StaticClass()->GetLinker());
            EXPECT_EQ(Field<UClass*>(GSys, TEXT("Class")), USystem::StaticClass());
            EXPECT_EQ(Field<UObject*>(GSys, TEXT("Outer")), GSys->GetOuter());
            EXPECT_EQ(Field<FName>(GSys, TEXT("Name")), GSys->GetFName());
            const UProperty* Last = USystem::StaticClass()->PropertyLink;
            while (Last->PropertyLinkNext)
                Last = Last->PropertyLinkNext;
            EXPECT_EQ(Last->GetOuter(), Object);

            UObject::StaticExec(TEXT("SET Object Outer None"), *GNull);
            EXPECT_TRUE(GSys->GetOuter());

            // Each native function in the loaded package must be connected with its C++ code. To check this,
            // calls one of them through ProcessEvent, with which native code calls script functions.
            // ProcessEvent ignores functions that have a number in the table of native functions. GetLanguage
            // has none.
            FString Language;
            GSys->ProcessEvent(GSys->FindFunctionChecked(TEXT("GetLanguage")), &Language);
            EXPECT_EQ(Language, TEXT("int"));
            INT Count = 0;
            for (FObjectCursor It(UFunction::StaticClass()); It; ++It, Count++)
            {
                const UFunction* Function = static_cast<UFunction*>(*It);
                EXPECT_TRUE(Function->Func) << appToUtf8(Function->GetFullName());
                EXPECT_TRUE(!Function->iNative || Function->Func == GNatives[Function->iNative]);
            }
            EXPECT_GT(Count, 150);
        });
}

TEST_F(FScriptPackagesTest, LoadedPackagesAreSavedToTheSameBytes)
{
    GIsClient = GIsServer = GIsEditor = 1;
    RunInCore(
        [&]
        {
            std::map<std::string, UObject*> Packages;
            for (const std::string Name : ScriptPackages)
                Packages[Name] = UObject::LoadPackage(nullptr, *appFromHostPath((System / Name).string()));
            for (const auto& [Name, Package] : Packages)
            {
                ASSERT_TRUE(Package);
                const FString File = appFromHostPath((Scratch / Name).string());
                ASSERT_TRUE(UObject::SavePackage(Package, nullptr, RF_KeepUnref, *File, GError, nullptr, 1));
            }
        });
    for (const std::string Name : ScriptPackages)
        EXPECT_TRUE(ReadFile(Scratch / Name) == ReadFile(System / Name)) << Name;
}

// Players whose copies were built separately from the same source must be able to play together. So a
// package's bytes must not depend on the path of the class texts, their line ends or the user's settings.
TEST_F(FScriptPackagesTest, TwoBuildsAreEqual)
{
    for (const char* Folder : {"System", "Textures", "Sounds", "Maps"})
        std::filesystem::create_directories(Scratch / "Game" / Folder);
    std::filesystem::copy(PROGRAM, Scratch / "Game");
    for (const auto& File : std::filesystem::directory_iterator(System))
        if (File.path().extension() != ".kv")
            std::filesystem::copy(File, Scratch / "Game/System");
    for (const char* Settings : {"Default.ini", "DefUser.ini"})
        std::ofstream(Scratch / "Game/System" / Settings, std::ios::app)
            << "\n[Core.System]\nSuppress=STROKELENGTH\n[Engine.GameInfo]\nGamePassword=secret\n";

    const std::string Program = (Scratch / "Game/kvcc").string();
    const FProgramResult Early = Run({Program, "tour"});
    EXPECT_EQ(Early.ExitCode, 1);
    EXPECT_THAT(Early.Errors,
                testing::HasSubstr("tour can't be loaded: There is no file for package Samples"));

    const auto Make = [&](const std::vector<std::string>& Tool, const std::string& File)
    {
        std::vector<std::string> Command = Tool;
        Command.insert(Command.begin(), Program);
        const FProgramResult Result = Run(Command);
        EXPECT_EQ(Result.ExitCode, 0) << Result.Errors;
        EXPECT_TRUE(ReadFile(Scratch / "Game" / File) == ReadFile(System / ".." / File)) << File;
    };
    const auto MakeScript = [&](const std::string& Name)
    {
        CopyTexts(Name);
        Make({"make", (Scratch / Name).string()}, "System/" + Name + ".kv");
    };
    MakeScript("Core");
    MakeScript("Engine");
    Make({"maketextures"}, "Textures/VTextures.kvtx");
    Make({"makesounds"}, "Sounds/VSounds.kvax");
    Make({"makemeshes"}, "System/VMeshes.kv");
    MakeScript("VGame");
    MakeScript("Samples");

    // Builds each map twice: first from its own text, then from the text that exporting the built map has
    // given. Both times, the map's file must equal the one that the build of the game has made.
    for (const std::string Map : {"Entry", "Cellar", "Wyldmoor"})
    {
        const std::string Text = (Scratch / Map).string() + ".t3d", File = "Maps/" + Map + ".kvnr";
        std::filesystem::copy(SCRIPTS "../Maps/" + Map + ".t3d", Text);
        Make({"makemap", Text, "VTextures", "VSounds", "VGame"}, File);
        EXPECT_EQ(Run({Program, "exportmap", Map, Text}).ExitCode, 0);
        Make({"makemap", Text, "VTextures", "VSounds", "VGame"}, File);
    }
}

// The classes of a package with an error don't exist. Messages about them in the next package would be wrong.
TEST_F(FScriptPackagesTest, AnErrorInAPackageCausesNoneInThoseThatUseIt)
{
    const auto Write = [&](const char* Package, const char* Class, const char* Text)
    {
        std::filesystem::create_directory(Scratch / Package);
        std::ofstream(Scratch / Package / Class) << Text;
    };
    Write("Shards", "Sedge.kvc", "class Sedge expands Pickup;\nint Heal() { return Foo; }\n");
    Write("More", "Mint.kvc", "class Mint expands Sedge;\n");
    const FProgramResult Result = Run({PROGRAM, "make", "Shards", "More"});
    EXPECT_EQ(Result.ExitCode, 1);
    EXPECT_EQ(Result.Errors, (Scratch / "Shards/Sedge.kvc:2:21: there is no variable Foo\n").string());
}

// Users keep copies of packages beside them, as file managers name these.
TEST_F(FScriptPackagesTest, CopiesOfPackagesArentUsed)
{
    std::filesystem::create_directories(Scratch / "Game");
    std::filesystem::copy(PROGRAM, Scratch / "Game");
    std::filesystem::copy(System, Scratch / "Game/System");
    const auto Make = [&](const char* Package, const char* File, const char* Text)
    {
        std::filesystem::create_directory(Scratch / Package);
        std::ofstream(Scratch / Package / File) << Text;
        const FProgramResult Result = Run({Scratch / "Game/kvcc", "make", Package});
        EXPECT_EQ(Result.ExitCode, 0) << Result.Errors;
    };
    Make("Rocks", "Stone.kvc", "class Stone expands Info;\n");
    for (const char* Copy : {"Rocks (copy).kv", "Copy of Rocks.kv"})
        std::filesystem::copy(Scratch / "Game/System/Rocks.kv", Scratch / "Game/System" / Copy);
    Make("Sand", "Pebble.kvc", "class Pebble expands Stone;\n");
    EXPECT_THAT(ReadFile("Game/System/Sand.kv"),
                testing::AllOf(testing::HasSubstr("Rocks"), testing::Not(testing::HasSubstr("opy"))));
}

// The members of a native class, which is written in C++, must be known when its objects are loaded. So the
// class must either be saved in its package, or declare its members at program start. kvcc must refuse a
// class that does neither, because its objects would lose their values.
TEST_F(FScriptPackagesTest, ANativeClassIsInItsPackageOrDeclaresItsMembers)
{
    std::filesystem::create_directories(Scratch / "Game");
    std::filesystem::copy(PROGRAM, Scratch / "Game");
    std::filesystem::copy(System, Scratch / "Game/System");
    std::filesystem::copy(FORGETFUL_MODULE, Scratch / "Game/System");
    const FProgramResult Result = Run({Scratch / "Game/kvcc", "make", Scratch / "Forgetful"});
    EXPECT_EQ(Result.ExitCode, 1);
    EXPECT_THAT(Result.Errors, testing::HasSubstr("Forgetful.Forgetful is neither in its package nor"));
    EXPECT_FALSE(Exists("Game/System/Forgetful.kv"));
}

// Returns the lines of the default block in a class's source text, without comments. Leaves out lines that
// refer to an object that isn't in memory. In the loaded class, such a variable is None, so it is missing
// from the result of ExportDefaults as well.
static std::set<std::string> ReadDefaults(const std::filesystem::path& File)
{
    std::set<std::string> Lines;
    std::ifstream Text(File);
    std::string Line;
    while (std::getline(Text, Line) && Line != "default")
        ;
    while (std::getline(Text, Line))
    {
        Line.erase(std::min(Line.find(" //"), Line.size()));
        Line.erase(0, Line.find_first_not_of(' '));
        const size_t Quote = Line.find('\''), End = Line.rfind('\'');
        const UBOOL IsKnown =
            Quote == Line.npos ||
            FindObject<UObject>(ANY_OUTER, *appFromUtf8(Line.substr(Quote + 1, End - Quote - 1)));
        if (Line.find('=') != Line.npos && IsKnown)
            Lines.insert(Line);
    }
    return Lines;
}

static std::set<std::string> ExportDefaults(UClass* Class)
{
    FStringOutputDevice Text;
    UObject::ExportProperties(Text, Class, Class->Defaults.GetData(), 0, Class->GetSuperClass(),
                              Class->GetSuperClass()->Defaults.GetData());
    std::set<std::string> Lines;
    std::istringstream Exported(appToUtf8(*Text));
    for (std::string Line; std::getline(Exported, Line);)
    {
        Line.erase(Line.find_last_not_of('\r') + 1);
        Lines.insert(Line.substr(Line.find_first_not_of(' ')));
    }
    return Lines;
}

TEST_F(FScriptPackagesTest, TheEditorFindsTextsAndDefaults)
{
    GIsEditor = 1;
    RunInCore(
        []
        {
            UObject::LoadPackage(nullptr, TEXT("VGame"));
            for (const std::string Name : {"Engine.Actor", "Engine.GameInfo", "VGame.Prowler", "VGame.Gate"})
            {
                UClass* Class = FindObject<UClass>(nullptr, *appFromUtf8(Name));
                ASSERT_TRUE(Class && Class->ScriptText) << Name;
                std::string File = SCRIPTS + Name + ".kvc";
                File.replace(File.find('.', File.rfind('/')), 1, "/");
                EXPECT_EQ(ExportDefaults(Class), ReadDefaults(File)) << Name;
                for (TFieldCursor<UFunction> Field(Class); Field && Field->GetOuter() == Class; ++Field)
                {
                    const FString Word(Field->GetName());
                    if (Field->Line)
                    {
                        EXPECT_EQ(Class->ScriptText->Text.Mid(Field->TextPos, Word.Len()), Word);
                    }
                }
            }
        });
}

// Loads the script packages three times in the same process, and closes their files each time. Loading must
// succeed every time.
TEST_F(FScriptPackagesTest, PackagesAreLoadedAgain)
{
    GIsEditor = 1;
    RunInCore(
        []
        {
            for (INT i = 0; i < 3; i++)
                for (const TCHAR* Name : {TEXT("Engine"), TEXT("VGame")})
                {
                    UObject* Package = UObject::LoadPackage(nullptr, Name);
                    ASSERT_TRUE(Package);
                    UObject::ResetLoaders(Package, 0, 1);
                }
        });
}

TEST_F(FScriptPackagesTest, AClientLoadsNoTexts)
{
    GIsClient = 1;
    RunInCore(
        []
        {
            UObject::LoadPackage(nullptr, TEXT("VGame"));
            const UClass* Hero = FindObject<UClass>(nullptr, TEXT("VGame.Hero"));
            ASSERT_TRUE(Hero);
            EXPECT_FALSE(Hero->ScriptText);
            EXPECT_FALSE(FindObject<UTextBuffer>(ANY_OUTER, TEXT("ScriptText")));
        });
}

TEST_F(FScriptPackagesTest, AScriptRuns)
{
    const FProgramResult Result = Run({PROGRAM, "tour"});
    EXPECT_EQ(Result.ExitCode, 0);
    EXPECT_EQ(Result.Errors, "");
    EXPECT_THAT(Result.Output, testing::HasSubstr("from 1 to 100: 5050\n"));
    EXPECT_THAT(Result.Output, testing::HasSubstr(": xevlaK\n"));
}
