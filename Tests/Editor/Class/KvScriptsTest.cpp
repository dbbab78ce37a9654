// Classes and their source text in the editor: created, compiled, saved and exported.

#include "KvEditorTest.h"
#include "KvGameCopy.h"
#include "KvMapText.h"

using testing::HasSubstr;

// Runs the editor in a copy of the game's folders. The tests save changed packages there, and the original
// game stays as it is. Some tests then start the command-line tool kvcc in the same copy, to check that it
// can use the saved packages.
class FScriptsTest : public FEditorTest
{
protected:
    FScriptsTest()
    {
        UseGameCopy(Scratch);
        std::filesystem::copy(PROGRAM, Scratch);
        Warn.Answer = 0; // answers "no" when asked whether to save packages with the map
        Run(TEXT("CLASS LOAD FILE=VGame; MAP LOAD FILE=..\\Maps\\Wyldmoor.kvnr"));
    }

    // These functions read, create and change classes.
    static UClass* GetClass(const TCHAR* Name) { return FindObject<UClass>(ANY_OUTER, Name); }
    FString GetText(const TCHAR* Class) { return Ask(TEXT("RTF"), Class); }
    void SetText(const TCHAR* Class, const FString& Text) { Editor->Set(TEXT("SCRIPT"), Class, *Text); }
    void AddText(const TCHAR* Class, const TCHAR* More) { SetText(Class, GetText(Class) + More); }
    void MakeClass(const TCHAR* Name, const TCHAR* Package, const TCHAR* Parent, const TCHAR* Members)
    {
        Run(*FString::Printf(TEXT("CLASS NEW NAME=\"%s\" PACKAGE=\"%s\" PARENT=\"%s\""), Name, Package,
                             Parent));
        SetText(Name, FString::Printf(TEXT("class %s expands %s;\n%s"), Name, Parent, Members));
    }
    FString GetResults() { return Ask(TEXT("TEXT"), TEXT("RESULTS")); }

    // SaveMap saves the level and returns the content of the file. IsAsBuilt returns whether a package file
    // that the editor has saved equals the file that the build of the game has made, except for its GUID.
    std::string SaveMap()
    {
        Run(TEXT("MAP SAVE FILE=@Map.kvnr"));
        return ReadPackage("Map.kvnr");
    }
    UBOOL IsAsBuilt(const char* Package) const
    {
        const std::filesystem::path File = std::filesystem::path("System") / Package;
        return ReadPackage(File) == ReadPackage(Tree / File);
    }

    // Runs kvcc in a process of its own. Returns its exit code.
    INT RunTool(const std::string& Command) const
    {
        return WEXITSTATUS(std::system(("cd " + Scratch.string() + " && ./kvcc " + Command).c_str()));
    }

    const std::filesystem::path Tree = std::filesystem::path(PROGRAM).parent_path();
};

// ---- Compiling classes -------------------------------------------------------------------------------------

// If a class gets a new variable, its existing objects can't be converted. So compiling the class saves the
// level and loads it again.
TEST_F(FScriptsTest, AddingAVariableReloadsTheLevel)
{
    const FString Before = ExportMap(Editor->EditLevel);
    const UClass* Crate = GetClass(TEXT("Crate"));
    Run(TEXT("ACTOR SELECT OFCLASS CLASS=Crate"));
    AddText(TEXT("Crate"), TEXT("\nedit int Weight;\n"));
    Run(TEXT("SCRIPT MAKE"));
    EXPECT_EQ(GetResults(), TEXT("Compiled VGame. There are no warnings."));
    EXPECT_EQ(ExportMap(Editor->EditLevel), Before);
    EXPECT_EQ(Ask(TEXT("ACTOR"), TEXT("NUMSELECTED")), TEXT("4"));
    EXPECT_FALSE(Editor->UndoTracker->IsChanged());
    AActor* Actor = GetSelection(Editor->EditLevel).Actors(0);
    EXPECT_EQ(Actor->GetClass(), Crate);
    Field<INT>(Actor, TEXT("Weight")) = 5;
    EXPECT_THAT(appToUtf8(*ExportMap(Editor->EditLevel)), HasSubstr("Weight=5"));
    Run(TEXT("SCRIPT MAKE"));
    EXPECT_EQ(GetResults(), TEXT("No script has changed."));
}

TEST_F(FScriptsTest, ActorsKeepTheirValuesWhenAStructChanges)
{
    AddText(TEXT("Crate"),
            TEXT("\nstruct Moth { int Size; string Kind; } edit Moth Guest; edit array<Moth> Swarm;"));
    Run(TEXT("SCRIPT MAKE"));
    Run(TEXT("ACTOR SELECT OFCLASS CLASS=Crate"));
    BYTE* Crate = reinterpret_cast<BYTE*>(GetSelection(Editor->EditLevel).Actors(0));
    const auto Set = [&](const TCHAR* Name, const TCHAR* Value)
    {
        const UProperty* Property = FindObject<UProperty>(GetClass(TEXT("Crate")), Name);
        EXPECT_TRUE(Property->ImportText(Value, Crate + Property->Offset, PORT_Delimited));
    };
    Set(TEXT("Guest"), TEXT("(Size=7,Kind=\"Hawk\")"));
    Set(TEXT("Swarm"), TEXT("((Size=1),(Size=2))"));
    const FString Text = GetText(TEXT("Crate"));
    const INT Start = Text.InStr(TEXT("int Size;"));
    SetText(TEXT("Crate"), Text.Left(Start) + TEXT("Actor Friend; ") + Text.Mid(Start));
    Run(TEXT("SCRIPT MAKE"));
    EXPECT_THAT(appToUtf8(*ExportMap(Editor->EditLevel)),
                HasSubstr("Guest=(Size=7,Kind=\"Hawk\") Swarm=((Size=1),(Size=2))"));
    EXPECT_TRUE(Editor->UndoTracker->IsChanged());
}

TEST_F(FScriptsTest, NumbersKeepTheirValuesWhenTheirTypeChanges)
{
    MakeClass(
        TEXT("Fan"), TEXT("Fans"), TEXT("Info"),
        TEXT(
            "edit int Speed, Blades[2];\nedit float Size;\ndefault\n{\nSpeed=600\nBlades(1)=4\nSize=2.5\n}"));
    Run(TEXT("SCRIPT MAKE; ACTOR ADD CLASS=Fan"));
    AActor* Fan = FindObject<AActor>(Editor->EditLevel->GetOuter(), TEXT("Fan0"));
    ASSERT_TRUE(Fan);
    Field<INT>(Fan, TEXT("Speed")) = 7;
    SetText(TEXT("Fan"), TEXT("class Fan expands Info;\nedit float Speed, Blades[2];\nedit int Size;\n"));
    Run(TEXT("SCRIPT MAKE"));
    UObject* Defaults = GetClass(TEXT("Fan"))->GetDefaultObject();
    EXPECT_EQ(Field<FLOAT>(Defaults, TEXT("Speed")), 600);
    EXPECT_EQ(Field<FLOAT>(Defaults, TEXT("Blades"), 1), 4);
    EXPECT_EQ(Field<INT>(Defaults, TEXT("Size")), 2);
    Fan = FindObject<AActor>(Editor->EditLevel->GetOuter(), TEXT("Fan0"));
    EXPECT_EQ(Field<FLOAT>(Fan, TEXT("Speed")), 7);
    EXPECT_EQ(Field<INT>(Fan, TEXT("Size")), 2);
}

TEST_F(FScriptsTest, AMistakeChangesNothing)
{
    const std::string Map = SaveMap();
    const INT Line = INT(std::ranges::count(appToUtf8(*GetText(TEXT("Hero"))), '\n')) + 1;
    AddText(TEXT("Hero"), TEXT("void F() { Foo = 3; }\nvoid G() { Bar(); }\n"));
    const FString First = FString::Printf(TEXT("Error in Hero, Line %i: there is no variable Foo"), Line);
    EXPECT_EQ(ExpectFailure(TEXT("SCRIPT MAKE ALL")), First);
    EXPECT_EQ(
        GetResults(),
        First + FString::Printf(TEXT("\r\nError in Hero, Line %i: there is no function Bar\r\n"), Line + 1));
    EXPECT_EQ(SaveMap(), Map);
    const TArray<UPackage*> Unsaved = Editor->GetUnsavedPackages();
    ASSERT_EQ(Unsaved.Num(), 1); // the package counts as changed, as the class has a new text
    EXPECT_EQ(FString(Unsaved(0)->GetName()), TEXT("VGame"));

    // Compiling a class with changed variables must fail while one of its objects can't be unloaded.
    const FString Text = GetText(TEXT("Hero"));
    SetText(TEXT("Hero"), Text.Left(Text.InStr(TEXT("void F()"))) + TEXT("int Foo;"));
    UObject* Hero = UObject::StaticConstructObject(GetClass(TEXT("Hero")));
    Hero->AddToRoot();
    EXPECT_EQ(ExpectFailure(TEXT("SCRIPT MAKE")),
              FString::Printf(TEXT("Error in Hero, Line 1: its variables can't change while there is %s"),
                              Hero->GetPathName()));
    EXPECT_EQ(SaveMap(), Map);
}

// A level can't be loaded with such classes, so compiling them must fail while the level has objects of them.
TEST_F(FScriptsTest, ClassesOfActorsStayUsable)
{
    MakeClass(TEXT("Candle"), TEXT("Lights"), TEXT("Light"), TEXT("edit int Wick;\n"));
    MakeClass(TEXT("Fog"), TEXT("Lights"), TEXT("ZoneInfo"), TEXT(""));
    Run(TEXT("SCRIPT MAKE; ACTOR ADD CLASS=Candle; ACTOR ADD CLASS=Fog; MAP REBUILD"));
    Run(TEXT("MAP SAVE FILE=@Old.kvnr"));
    const std::string Map = SaveMap();
    const struct
    {
        const TCHAR *Class, *Text, *Error;
    } Cases[] = {
        {TEXT("Candle"), TEXT("class Candle expands Object;"),
         TEXT("it must stay a subclass of Actor while there is Wyldmoor.Candle0")},
        {TEXT("Candle"), TEXT("abstract class Candle expands Light;"),
         TEXT("it can't be abstract while there is Wyldmoor.Candle0")},
        {TEXT("Fog"), TEXT("class Fog expands Light;"),
         TEXT("it must stay a subclass of ZoneInfo while there is Wyldmoor.Fog0")},
    };
    for (const auto& [Class, Text, Error] : Cases)
    {
        const FString Old = GetText(Class);
        SetText(Class, Text);
        EXPECT_EQ(ExpectFailure(TEXT("SCRIPT MAKE")),
                  FString::Printf(TEXT("Error in %s, Line 1: %s"), Class, Error));
        SetText(Class, Old);
    }
    EXPECT_EQ(SaveMap(), Map);

    // The user deletes the object, as the message suggests, and undoes this when the class is abstract.
    Run(TEXT("SELECT NONE; ACTOR SELECT OFCLASS CLASS=Candle; ACTOR DELETE"));
    SetText(TEXT("Candle"), TEXT("abstract class Candle expands Light;\nedit int Wick;\n"));
    Run(TEXT("SCRIPT MAKE; TRANSACTION UNDO; MAP SAVE FILE=@Map.kvnr; MAP LOAD FILE=@Map.kvnr"));

    // Another map, which wasn't open, still has such an object. The map opens without it.
    Warn.Take();
    Run(TEXT("MAP LOAD FILE=@Old.kvnr"));
    EXPECT_THAT(Warn.Take(), testing::Contains(HasSubstr("will be forgotten")));
    EXPECT_FALSE(FindObject<AActor>(Editor->EditLevel->GetOuter(), TEXT("Candle0")));
    EXPECT_TRUE(FindObject<AActor>(Editor->EditLevel->GetOuter(), TEXT("Fog0")));
}

TEST_F(FScriptsTest, TwoPackagesAtOnce)
{
    // This object handles input, and refers to the enumeration of key names in the class Actor. Compiling
    // Actor replaces the enumeration. The object stays in memory, so its reference must be changed to the new
    // enumeration.
    UObject::StaticConstructObject(UInput::StaticClass())->AddToRoot();
    const FString Pawn = GetText(TEXT("Pawn")), Hero = GetText(TEXT("Hero"));
    AddText(TEXT("Pawn"), TEXT("static int Three() { return 3; }\n"));
    AddText(TEXT("Hero"), TEXT("static int Four() { return Three() + 1; }\n"));
    MakeClass(TEXT("Check"), TEXT("Checks"), TEXT("Commandlet"),
              TEXT("int Main(string Parms) { return class'Hero'.Four(); }"));
    Run(TEXT("SCRIPT MAKE"));
    EXPECT_EQ(GetResults(), TEXT("Compiled Engine, Editor, VGame, Checks. There are no warnings."));
    for (const UPackage* Package : Editor->GetUnsavedPackages())
        Run(*FString::Printf(TEXT("OBJ SAVEPACKAGE PACKAGE=%s"), Package->GetName()));
    EXPECT_EQ(RunTool("Checks.Check"), 4);

    SetText(TEXT("Pawn"), Pawn);
    SetText(TEXT("Hero"), Hero);
    EXPECT_EQ(Ask(TEXT("OBJ"), TEXT("DELETE CLASS=CLASS OBJECT=Check")), TEXT(""));
    Run(TEXT("SCRIPT MAKE; OBJ SAVEPACKAGE PACKAGE=Engine; OBJ SAVEPACKAGE PACKAGE=VGame"));
    EXPECT_TRUE(IsAsBuilt("Engine.kv"));
    EXPECT_TRUE(IsAsBuilt("VGame.kv"));
}

// A class of a basic package refers to a class of the mod that builds on this package.
TEST_F(FScriptsTest, ADefaultValueMayReferToAPackageThatIsCompiledLater)
{
    MakeClass(TEXT("Stand"), TEXT("Basics"), TEXT("Info"), TEXT("edit class<Actor> Kind;\n"));
    MakeClass(TEXT("Candle"), TEXT("Lights"), TEXT("Stand"), TEXT(""));
    Run(TEXT("SCRIPT MAKE"));
    UClass* Stand = GetClass(TEXT("Stand"));
    Field<UObject*>(Stand->GetDefaultObject(), TEXT("Kind")) = GetClass(TEXT("Candle"));
    AddText(TEXT("Stand"), TEXT("// improved"));
    AddText(TEXT("Candle"), TEXT("// improved"));
    Run(TEXT("SCRIPT MAKE"));
    EXPECT_EQ(GetResults(), TEXT("Compiled Basics, Lights. There are no warnings."));
    EXPECT_EQ(Field<UObject*>(Stand->GetDefaultObject(), TEXT("Kind")), GetClass(TEXT("Candle")));
}

TEST_F(FScriptsTest, CompilingAgainMakesTheSame)
{
    Run(TEXT("SCRIPT MAKE ALL; SCRIPT MAKE ALL"));
    EXPECT_EQ(Editor->GetUnsavedPackages().Num(), 0);
    Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Engine; OBJ SAVEPACKAGE PACKAGE=VGame"));
    EXPECT_TRUE(IsAsBuilt("Engine.kv"));
    EXPECT_TRUE(IsAsBuilt("VGame.kv"));
}

// A new version of a package was installed after the mod that uses it had been compiled.
TEST_F(FScriptsTest, AModIsCompiledAgainIfAPackageThatItUsesHasChanged)
{
    const auto Make = [&](const std::string& Package, const char* Class, const char* Members)
    {
        const std::filesystem::path Folder = Scratch / "Script" / Package;
        std::filesystem::create_directories(Folder);
        WriteFile(Folder / (std::string(Class) + ".kvc"),
                  std::string("class ") + Class + " expands Commandlet;\n" + Members);
        EXPECT_EQ(RunTool("make Script/" + Package), 0);
    };
    Make("Basics", "Candle", "static int Light(int Power) { return Power; }\n");
    Make("Lights", "Lantern", "int Main(string Parms) { return class'Candle'.Light(7); }\n");
    Make("Basics", "Candle", "static int Light(float Power) { return int(Power); }\n");
    Run(TEXT("CLASS LOAD FILE=Lights; SCRIPT MAKE ALL"));
    const TArray<UPackage*> Unsaved = Editor->GetUnsavedPackages();
    ASSERT_EQ(Unsaved.Num(), 1);
    Run(*FString::Printf(TEXT("OBJ SAVEPACKAGE PACKAGE=%s"), Unsaved(0)->GetName()));
    EXPECT_EQ(RunTool("Lights.Lantern"), 7);
}

// ---- New and deleted classes -------------------------------------------------------------------------------

TEST_F(FScriptsTest, ANewClassIsThereAtOnceAndAtTheNextStart)
{
    MakeClass(TEXT("Candle"), TEXT("Lights"), TEXT("Light"), TEXT("edit int Wick;\n"));
    Run(TEXT("ACTOR ADD CLASS=Candle"));
    const FString Text = ExportMap(Editor->EditLevel);
    Run(TEXT("MAP SAVE FILE=@Map.kvnr; MAP NEW; MAP LOAD FILE=@Map.kvnr"));
    EXPECT_EQ(ExportMap(Editor->EditLevel), Text);
    EXPECT_THAT(appToUtf8(*Text), HasSubstr("Name=Candle0"));
    Run(TEXT("SCRIPT MAKE; OBJ SAVEPACKAGE PACKAGE=Lights; MAP SAVE FILE=@Map.kvnr"));
    EXPECT_EQ(RunTool("exportmap " + (Scratch / "Map.kvnr").string() + " " + (Scratch / "Map.txt").string()),
              0);
    EXPECT_EQ(ReadFile("Map.txt"), appToUtf8(*Text));
}

TEST_F(FScriptsTest, NamesOfNewClasses)
{
    const struct
    {
        const TCHAR *Name, *Package, *Parent, *Refusal;
    } Cases[] = {
        {TEXT("Crate"), TEXT("Mine"), TEXT("Light"), TEXT("There is a class VGame.Crate already")},
        {TEXT("TourCommandlet"), TEXT("Mine"), TEXT("Light"),
         TEXT("There is a class TourCommandlet in package Samples already")},
        {TEXT("2nd"), TEXT("Mine"), TEXT("Light"),
         TEXT("The name of a class is a word of at most 63 letters, not 2nd")},
        {TEXT("My Lamp"), TEXT("Mine"), TEXT("Light"),
         TEXT("The name of a class is a word of at most 63 letters, not My Lamp")},
        {TEXT("MyLamp"), TEXT("VTextures"), TEXT("Light"), TEXT("The file of VTextures holds no classes")},
        {TEXT("MyLamp"), TEXT("Mine"), TEXT("Lighd"), TEXT("There is no class Lighd")},
    };
    const FString Crate = GetText(TEXT("Crate"));
    for (const auto& [Name, Package, Parent, Refusal] : Cases)
        EXPECT_EQ(ExpectFailure(*FString::Printf(TEXT("CLASS NEW NAME=\"%s\" PACKAGE=\"%s\" PARENT=\"%s\""),
                                                 Name, Package, Parent)),
                  Refusal);
    EXPECT_EQ(GetText(TEXT("Crate")), Crate);
    EXPECT_EQ(Editor->GetUnsavedPackages().Num(), 0);
}

TEST_F(FScriptsTest, DeletingAClass)
{
    const FString Refusal = Ask(TEXT("OBJ"), TEXT("DELETE CLASS=CLASS OBJECT=\"Crate\""));
    EXPECT_THAT(appToUtf8(*Refusal), HasSubstr("Crate is used by Crate1"));
    EXPECT_TRUE(GetText(TEXT("Crate")));
    Run(TEXT("ACTOR SELECT OFCLASS CLASS=Crate; ACTOR DELETE"));
    EXPECT_EQ(Ask(TEXT("OBJ"), TEXT("DELETE CLASS=CLASS OBJECT=\"Crate\"")), TEXT(""));
    EXPECT_FALSE(GetClass(TEXT("Crate")));
    Run(TEXT("SCRIPT MAKE ALL"));
}

// ---- Exporting source texts --------------------------------------------------------------------------------

TEST_F(FScriptsTest, ExportedTextsMakeTheirPackagesAgain)
{
    MakeClass(TEXT("Odd"), TEXT("Oddities"), TEXT("Info"),
              TEXT("edit string Text;\nedit name Kind;\nedit float Size[2];\nedit array<string> More;\n"
                   "struct Moth { edit float Wing; edit string Song; }\nedit Moth Moths[2];\n// Ж\u00A0ä\n"));
    Run(TEXT("SCRIPT MAKE"));
    UObject* Odd = GetClass(TEXT("Odd"))->GetDefaultObject();
    Field<FString>(Odd, TEXT("Text")) = TEXT("a \"b\" \\22 \\\\ // Ж\n");
    Field<FName>(Odd, TEXT("Kind")) = TEXT("no word");
    Field<FLOAT>(Odd, TEXT("Size"), 1) = 0.1f + 1e-8f;
    Field<TArray<FString>>(Odd, TEXT("More")).AddItem(TEXT("),("));
    Run(TEXT("TEXTURE NEW NAME=Gr\u00FCn CLASS=Texture USIZE=8 VSIZE=8 PACKAGE=W\u00E4nde; "
             "OBJ SAVEPACKAGE PACKAGE=W\u00E4nde"));
    static_cast<AActor*>(Odd)->Texture = Editor->CurrentTexture;
    Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Oddities; CLASS SPEW ALL"));
    for (const char* File : {"Engine.kv", "VGame.kv"})
        std::filesystem::remove(Scratch / "System" / File);
    for (const std::string Package : {"Engine", "VGame", "Oddities"})
        EXPECT_EQ(RunTool("make Script/" + Package), 0);
    EXPECT_TRUE(IsAsBuilt("Engine.kv"));
    EXPECT_TRUE(IsAsBuilt("VGame.kv"));
    // The tool has kept the package that the editor had saved.
    EXPECT_TRUE(ReadPackage("System/Oddities.kv") == ReadPackage("System/Oddities.kv.old"));
}

TEST_F(FScriptsTest, ADeletedClassDoesntComeBackFromItsExportedText)
{
    MakeClass(TEXT("Odd"), TEXT("Oddities"), TEXT("Info"), TEXT(""));
    MakeClass(TEXT("Even"), TEXT("Oddities"), TEXT("Info"), TEXT(""));
    Run(TEXT("SCRIPT MAKE; CLASS SPEW ALL"));
    EXPECT_TRUE(Exists("Script/Oddities/Odd.kvc"));
    EXPECT_EQ(Ask(TEXT("OBJ"), TEXT("DELETE CLASS=CLASS OBJECT=Odd")), TEXT(""));
    Run(TEXT("CLASS SPEW ALL"));
    EXPECT_FALSE(Exists("Script/Oddities/Odd.kvc"));
    EXPECT_TRUE(Exists("Script/Oddities/Odd.kvc.old"));
    EXPECT_TRUE(Exists("Script/Oddities/Even.kvc"));

    // The user has written a text and not compiled it yet. Another one is from a class that the last build has left out.
    Run(TEXT("OBJ SAVEPACKAGE PACKAGE=Oddities"));
    const auto Saved = std::filesystem::last_write_time(Scratch / "System/Oddities.kv");
    for (const auto& [Name, Seconds] : {std::pair("New", 5), std::pair("Older", -5)})
    {
        const std::string File = std::string("Script/Oddities/") + Name + ".kvc";
        WriteFile(File, std::string("class ") + Name + " expands Info;\n");
        std::filesystem::last_write_time(Scratch / File, Saved + std::chrono::seconds(Seconds));
    }
    Run(TEXT("CLASS SPEW ALL"));
    EXPECT_TRUE(Exists("Script/Oddities/New.kvc"));
    EXPECT_FALSE(Exists("Script/Oddities/Older.kvc"));
}

// The user has changed the text of a class, and not compiled it yet. Exporting the class doesn't lose this text.
TEST_F(FScriptsTest, ExportingKeepsTextsThatArentCompiled)
{
    WriteFile("Script/Oddities/Odd.kvc", "class Odd expands Info;\n");
    ASSERT_EQ(RunTool("make Script/Oddities"), 0);
    Run(TEXT("CLASS LOAD FILE=Oddities"));
    const auto Built = std::filesystem::last_write_time(Scratch / "System/Oddities.kv");
    for (const auto& [Member, Seconds, Copy] :
         {std::tuple("edit int Size;\n", 5, "Script/Oddities/Odd.kvc.old"),
          {"edit int Age;\n", 100, "Script/Oddities/Odd.kvc.old2"}})
    {
        const std::string Changed = std::string("class Odd expands Info;\n") + Member;
        WriteFile("Script/Oddities/Odd.kvc", Changed);
        std::filesystem::last_write_time(Scratch / "Script/Oddities/Odd.kvc",
                                         Built + std::chrono::seconds(Seconds));
        Run(TEXT("CLASS SPEW ALL; CLASS SPEW ALL"));
        EXPECT_EQ(ReadFile(Copy), Changed);
    }
    EXPECT_FALSE(Exists("Script/Oddities/Odd.kvc.old3"));
}

// A map loads only those classes of a package that it uses.
TEST_F(FScriptsTest, ExportedTextsOfClassesThatArentLoadedStay)
{
    for (const std::string Name : {"Odd", "Even"})
        WriteFile("Script/Oddities/" + Name + ".kvc", "class " + Name + " expands Info;\n");
    ASSERT_EQ(RunTool("make Script/Oddities"), 0);
    ASSERT_TRUE(UObject::StaticLoadClass(AActor::StaticClass(), nullptr, TEXT("Oddities.Odd")));
    ASSERT_FALSE(GetClass(TEXT("Even")));
    Run(TEXT("CLASS SPEW ALL"));
    EXPECT_TRUE(Exists("Script/Oddities/Even.kvc"));
}

TEST_F(FScriptsTest, ChangedTextsAreExported)
{
    const auto GetFiles = [&]
    {
        std::vector<std::string> Names;
        for (const auto& File : std::filesystem::recursive_directory_iterator(Scratch / "Script"))
            if (!File.is_directory())
                Names.push_back(File.path().filename());
        std::filesystem::remove_all(Scratch / "Script");
        return Names;
    };
    std::filesystem::create_directory(Scratch / "Script");
    AddText(TEXT("Crate"), TEXT("// heavy"));
    Run(TEXT("ACTOR SELECT OFCLASS CLASS=Hero; SELECT NONE"));
    AActor* Lamp = nullptr;
    for (AActor* Actor : Editor->EditLevel->Actors)
        if (Actor && Actor->IsA(GetClass(TEXT("Lamp"))))
            Lamp = Actor;
    SetSelection(Editor->EditLevel, {});
    Lamp->bSelected = 1;
    Run(TEXT("ACTOR SETASDEFAULT; SCRIPT MAKE; CLASS SPEW"));
    EXPECT_THAT(GetFiles(), testing::UnorderedElementsAre("Crate.kvc", "Lamp.kvc"));
    Run(TEXT("OBJ SAVEPACKAGE PACKAGE=VGame; CLASS SPEW"));
    EXPECT_FALSE(Exists("Script"));
}

// Exports the classes of a package whose file was renamed. Users need this when the game's build replaces a
// package that they have edited, such as VGame. The build then keeps their version as VGame_edited, and
// advises them to export their classes from it.
TEST_F(FScriptsTest, ARenamedPackageStillGivesItsTexts)
{
    MakeClass(TEXT("Odd"), TEXT("Oddities"), TEXT("Info"), TEXT("edit int Size;\n"));
    Run(TEXT("SCRIPT MAKE; OBJ SAVEPACKAGE PACKAGE=Oddities"));
    std::filesystem::create_directory(Scratch / "Edited");
    std::filesystem::copy(Scratch / "System/Oddities.kv", Scratch / "Edited/Oddities_edited.kv");
    Run(TEXT("CLASS LOAD FILE=@Edited/Oddities_edited.kv; CLASS SPEW ALL"));
    EXPECT_THAT(ReadFile("Script/Oddities_edited/Odd.kvc"), HasSubstr("edit int Size;"));
    EXPECT_EQ(ReadFile("Script/Oddities_edited/Odd.kvc"), ReadFile("Script/Oddities/Odd.kvc"));
}
