// Property values in ini and localisation files.

#include "KvHostedFixture.h"
#include "Script/KvAssembler.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

// Takes property values from ini and localisation files into objects and back, mostly with this
// class and its subclasses. A test writes its files, calls StartConfig and only then makes
// objects, because new objects start from values that may already come from the files. Besides the
// objects, the class defaults are shared state: SaveConfig and ResetConfig update them too, also
// for related classes. The later tests declare script classes with structs at run time, or follow
// changes of the language and names that stand for settings.
class KV_EXPORT KV_RECORD UOptions : public UObject
{
    KV_OBJECT_CLASS(UOptions, UObject, CLASS_Config | CLASS_Localized)
public:
    INT Speed;
    INT Levels[3];
    // The NoInit types leave their memory untouched on construction. The C++ constructor runs
    // after the object has been filled with its defaults, and an ordinary FString would wipe them
    // out.
    FStringNoInit Shared;
    FStringNoInit Title;
    TArrayNoInit<FString> Players;
    INT Edits;

    void StaticConstructor()
    {
        // Returns the property, so that the call for Levels can go on to set ArrayDim.
        const auto Add = [&](UProperty* Property, DWORD Flags)
        {
            Property->PropertyFlags |= Flags;
            return Property;
        };
        Add(new (GetClass(), TEXT("Speed"), RF_Public) UIntProperty(CPP_PROPERTY(Speed), TEXT(""), 0),
            PROP_Config);
        Add(new (GetClass(), TEXT("Levels"), RF_Public) UIntProperty(CPP_PROPERTY(Levels), TEXT(""), 0),
            PROP_Config)
            ->ArrayDim = 3;
        // PROP_GlobalConfig ties the value to the section of the class that declares it,
        // [ObjectTest.Options], even for objects of subclasses.
        Add(new (GetClass(), TEXT("Shared"), RF_Public) UStrProperty(CPP_PROPERTY(Shared), TEXT(""), 0),
            PROP_Config | PROP_GlobalConfig);
        Add(new (GetClass(), TEXT("Title"), RF_Public) UStrProperty(CPP_PROPERTY(Title), TEXT(""), 0),
            PROP_Localized);
        auto* Array = new (GetClass(), TEXT("Players"), RF_Public)
            UArrayProperty(CPP_PROPERTY(Players), TEXT(""), PROP_Config);
        // An array property needs an inner property that describes one element. The array is its
        // outer object, and its offset is 0 because it counts from the start of the element.
        new (Array, TEXT("StrProperty0"), RF_Public) UStrProperty(E_CppProperty, 0, TEXT(""), 0);
        // A default that the ini files below leave alone. It shows that loading Levels[0] and
        // Levels[2] doesn't reset the element between them.
        Levels[1] = 22;
    }
    void PostEditChange() override { Edits++; }
};
KV_IMPLEMENT_CLASS(UOptions)

class KV_EXPORT KV_RECORD UVideoOptions : public UOptions
{
    // Adds no members: the class exists to have a section of its own, [ObjectTest.VideoOptions],
    // below that of its super class.
    KV_OBJECT_CLASS(UVideoOptions, UOptions, 0)
};
KV_IMPLEMENT_CLASS(UVideoOptions)

class KV_EXPORT KV_RECORD USoundOptions : public UOptions
{
    // A sibling of UVideoOptions. Through its defaults the tests see whether saving one class also
    // reaches the others in the family.
    KV_OBJECT_CLASS(USoundOptions, UOptions, 0)
};
KV_IMPLEMENT_CLASS(USoundOptions)

class KV_EXPORT KV_RECORD UProfile : public UOptions
{
    // With CLASS_PerObjectConfig, each object has a section under its own name instead of sharing
    // that of the class.
    KV_OBJECT_CLASS(UProfile, UOptions, CLASS_PerObjectConfig)
};
KV_IMPLEMENT_CLASS(UProfile)

template<class T>
static T* DefaultsOf()
{
    return static_cast<T*>(T::StaticClass()->GetDefaultObject());
}

static std::vector<std::string> PlayersOf(const UOptions* Options)
{
    std::vector<std::string> Result;
    for (const FString& Player : Options->Players)
        Result.push_back(appToUtf8(*Player));
    return Result;
}

class FObjectConfigTest : public FHostedTest
{
protected:
    template<class T>
    T* Make(const TCHAR* Name, UObject* Outer = nullptr)
    {
        return new (Outer ? Outer : Package, Name) T;
    }
};

TEST_F(FObjectConfigTest, EachClassReadsItsOwnSectionAfterThoseOfItsSupers)
{
    WriteFile("Test.ini", "[ObjectTest.Options]\nSpeed=5\nLevels[0]=1\nLevels[2]=3\nShared=one \"two\"\n"
                          "Players=Ann\nPlayers=Bob, the second\n"
                          "[ObjectTest.VideoOptions]\nSpeed=6\nShared=not here\nPlayers=Cid\n"
                          "[ObjectTest.SoundOptions]\nSpeed=7\n");
    StartConfig();
    UOptions* Video = Make<UVideoOptions>(TEXT("Video"));
    Video->LoadConfig(1);
    // The super's section sets Speed to 5 first, then the class's own section replaces it with 6.
    EXPECT_EQ(Video->Speed, 6);
    EXPECT_THAT(Video->Levels, ElementsAre(1, 22, 3));
    // The line in [ObjectTest.VideoOptions] is ignored, because Shared is global. Quotation marks
    // inside the value are kept.
    EXPECT_EQ(appToUtf8(*Video->Shared), "one \"two\"");
    // A section that has lines for an array replaces the whole array, so Ann and Bob from the
    // super's section are gone.
    EXPECT_THAT(PlayersOf(Video), ElementsAre("Cid"));
    // Reads just the section of the class that is passed, although the object belongs to a
    // subclass.
    Video->LoadConfig(0, UOptions::StaticClass());
    EXPECT_EQ(Video->Speed, 5);
    EXPECT_THAT(PlayersOf(Video), ElementsAre("Ann", "Bob, the second"));
    Video->LoadConfig(0, nullptr, TEXT("Other")); // the file "Other" doesn't exist: the values stay
    EXPECT_EQ(Video->Players.Num(), 2);
    // Reads the settings of class SoundOptions. Their section of the file has no line for the array Players,
    // so the array becomes empty.
    Video->LoadConfig(0, USoundOptions::StaticClass());
    EXPECT_EQ(Video->Players.Num(), 0);
}

TEST_F(FObjectConfigTest, PeopleMayTypeBlanksAroundTheEqualsSign)
{
    WriteFile("Test.ini", "[ObjectTest.Options]\nSpeed= 5\nLevels[0] = 1\n"
                          "Players=Ann\nPlayers = Bob \nPlayers = \"Cid \"\n");
    StartConfig();
    UOptions* Options = Make<UOptions>(TEXT("Options"));
    Options->LoadConfig();
    EXPECT_EQ(Options->Speed, 5);
    EXPECT_EQ(Options->Levels[0], 1);
    // Blanks around an unquoted value are dropped, and quotation marks protect those inside them.
    EXPECT_THAT(PlayersOf(Options), ElementsAre("Ann", "Bob", "Cid "));
    Options->SaveConfig();
    Options->LoadConfig();
    // Saving must put the quotation marks around "Cid " again, or its last blank would be lost on
    // the next load.
    EXPECT_THAT(PlayersOf(Options), ElementsAre("Ann", "Bob", "Cid "));
}

TEST_F(FObjectConfigTest, SavingWritesEveryValueAndReloadsTheWholeFamily)
{
    WriteFile("Test.ini", "[ObjectTest.VideoOptions]\nPlayers=Old\nOther=Stays\nPlayers=Older\n");
    StartConfig();
    UVideoOptions* Video = Make<UVideoOptions>(TEXT("Video"));
    Video->Speed = 0;
    // Far longer than a usual line, to show that neither saving nor loading cuts a value off.
    Video->Shared = FString(std::u16string(3000, 'x').c_str());
    Video->Players.AddItem(TEXT("Ann"));
    // An empty element still gets a line, "Players=", so the array has two elements after
    // reloading.
    Video->Players.AddItem(TEXT(""));
    Video->SaveConfig();
    const std::string File = ReadFile("Test.ini");
    for (const char* Line : {"Speed=0\r\n", "Levels[0]=0\r\n", "Levels[1]=22\r\n", "Other=Stays\r\n",
                             "Players=Ann\r\nPlayers=\r\n"})
        EXPECT_THAT(File, HasSubstr(Line));
    // Both former lines for Players are gone, since "Older" contains "Old" as well. The unknown
    // key Other, which stood between them, stays.
    EXPECT_THAT(File, Not(HasSubstr("Old")));
    EXPECT_THAT(File, HasSubstr("[ObjectTest.Options]\r\nShared=" + std::string(3000, 'x') + "\r\n"));

    EXPECT_THAT(PlayersOf(DefaultsOf<UVideoOptions>()), ElementsAre("Ann", ""));
    // No object of USoundOptions was saved, but Shared is stored once for the family, so the
    // sibling's defaults must follow.
    EXPECT_EQ(DefaultsOf<USoundOptions>()->Shared.Len(), 3000);

    // The second text differs from the first only in case. It would be lost if the config took
    // such values for equal and skipped the write.
    for (const TCHAR* Text : {TEXT("ann"), TEXT("Ann")})
    {
        Video->Shared = Text;
        Video->SaveConfig();
        EXPECT_STREQ(appToAnsi(*DefaultsOf<USoundOptions>()->Shared), appToAnsi(Text));
    }
}

TEST_F(FObjectConfigTest, SavedStructsAndNamesComeBackUnchanged)
{
    StartConfig();
    // The struct has to exist before the class, whose fields refer to it by name.
    DeclareStruct(UObject::StaticClass(), TEXT("Server"), TEXT("string Title, name Map"));
    UClass* Class = DeclareClass(
        Package, TEXT("ServerList"), UObject::StaticClass(),
        {TEXT("config Server Last"), TEXT("config array<Server> Known"), TEXT("config name Map")});
    UObject* List = UObject::StaticConstructObject(Class, Package);
    // Inside a quoted string, a quotation mark is written as \22, its ASCII code in hexadecimal,
    // and a backslash is doubled. The first title also contains a comma and a closing parenthesis,
    // which must not be taken for the end of the member or the struct.
    const std::pair<const TCHAR*, const TCHAR*> Values[] = {
        {TEXT("Last"), TEXT("(Title=\"Max's \\22Best\\22, C:\\\\Games)\",Map=\"H\u00F6hle.2\")")},
        {TEXT("Known"), TEXT("((Title=\"\\22\"),(Title=\"\\\\\",Map=\"#1\"))")},
        {TEXT("Map"), TEXT("\"T\u00FCr\"")},
    };
    for (const auto& [Name, Value] : Values)
    {
        const UProperty* Property = FindField(Class, Name);
        ASSERT_TRUE(Property->ImportText(Value, reinterpret_cast<BYTE*>(List) + Property->Offset, 0));
    }
    List->SaveConfig(); // also loads the saved values into the class's defaults
    GConfig->Flush(1);
    Class->GetDefaultObject()->LoadConfig();
    for (const auto& [Name, Value] : Values)
    {
        FString Text;
        const UProperty* Property = FindField(Class, Name);
        // Reads from the class defaults and not from List, which has held the values since
        // ImportText and would prove nothing.
        Property->ExportTextItem(Text, Class->Defaults.GetData() + Property->Offset, nullptr, PORT_Exact);
        EXPECT_EQ(appToUtf8(*Text), appToUtf8(Value));
    }
}

TEST_F(FObjectConfigTest, PeopleMayTypeBlanksInStructs)
{
    // Covers blanks inside the parentheses and around the equals sign, and a tab after a comma.
    // The comma in "Hall, upstairs" is in quotation marks, so it doesn't separate members.
    WriteFile("Test.ini", "[TestPackage.Lamp]\nPlace=( Room = \"Hall, upstairs\", Height=2 )\n"
                          "Others=(Room=\"Attic\",\tHeight=3)\n");
    WriteFile("TestPackage.int", "[Lamp]\nTranslated=(Room=\"Cellar\", Height=-1)\n");
    StartConfig();
    DeclareStruct(UObject::StaticClass(), TEXT("Place"), TEXT("string Room, int Height"));
    UClass* Class = DeclareClass(
        Package, TEXT("Lamp"), UObject::StaticClass(),
        {TEXT("config Place Place"), TEXT("config array<Place> Others"), TEXT("localized Place Translated")});
    UObject* Lamp = UObject::StaticConstructObject(Class, Package, TEXT("Lamp"));
    Lamp->LoadConfig();
    Lamp->LoadLocalized();
    // Others has one line in the file and thus one element. Its export has a second pair of
    // parentheses, for the array around the struct.
    for (const auto& [Name, Value] : {std::pair(TEXT("Place"), "(Room=\"Hall, upstairs\",Height=2)"),
                                      {TEXT("Others"), "((Room=\"Attic\",Height=3))"},
                                      {TEXT("Translated"), "(Room=\"Cellar\",Height=-1)"}})
    {
        FString Text;
        FindField(Class, Name)->ExportText(0, Text, reinterpret_cast<BYTE*>(Lamp), nullptr, 0);
        EXPECT_EQ(appToUtf8(*Text), Value);
    }
}

// A new version of a mod has removed a member of a struct. The player keeps the rest, such as his best scores.
TEST_F(FObjectConfigTest, ASavedStructMayHaveMoreMembersThanItsClass)
{
    // Place is no longer a member, and its value has a comma and parentheses of its own, so it
    // must be skipped as a whole. Points is now a single number: Points[0] still fits and gives 3,
    // while Points[1] has no element to go to.
    WriteFile("Test.ini",
              "[TestPackage.Scores]\nBest=(Place=(X=1,Y=2),Player=\"Ann\",Points[0]=3,Points[1]=4)\n");
    StartConfig();
    DeclareStruct(UObject::StaticClass(), TEXT("Score"), TEXT("string Player, int Points"));
    UClass* Class =
        DeclareClass(Package, TEXT("Scores"), UObject::StaticClass(), {TEXT("config Score Best")});
    UObject* Scores = UObject::StaticConstructObject(Class, Package);
    Scores->LoadConfig();
    FString Text;
    FindField(Class, TEXT("Best"))->ExportText(0, Text, reinterpret_cast<BYTE*>(Scores), nullptr, 0);
    EXPECT_EQ(appToUtf8(*Text), "(Player=\"Ann\",Points=3)");
}

TEST_F(FObjectConfigTest, NumbersMayHaveADecimalComma)
{
    WriteFile("Test.ini", "[TestPackage.Radio]\nVolume=0,5\n");
    StartConfig();
    UClass* Class =
        DeclareClass(Package, TEXT("Radio"), UObject::StaticClass(), {TEXT("config float Volume")});
    UObject* Radio = UObject::StaticConstructObject(Class, Package);
    Radio->LoadConfig();
    FString Volume;
    BYTE* Data = reinterpret_cast<BYTE*>(Radio);
    FindField(Class, TEXT("Volume"))->ExportText(0, Volume, Data, Data, 0);
    EXPECT_EQ(appToUtf8(*Volume), "0.5");
}

TEST_F(FObjectConfigTest, AnObjectMayHaveASectionOfItsOwnInTheFileOfItsPackage)
{
    WriteFile("TestPackage.ini", "[Ann]\nSpeed=9\n");
    StartConfig();
    UProfile* Ann = Make<UProfile>(TEXT("Ann"));
    // Nothing has called LoadConfig here: a new object of such a class reads its section while it
    // is being made.
    EXPECT_EQ(Ann->Speed, 9);
    Ann->Speed = 10;
    Ann->SaveConfig();
    EXPECT_THAT(ReadFile("TestPackage.ini"), HasSubstr("[Ann]\r\nSpeed=10\r\n"));

    // Each object of class Profile has its own section in a settings file, which is normally named after the
    // object's package. There are two exceptions, and both are saved to the file of the class, Test.ini. The
    // object Temporary is in the transient package, which has no settings file. The class defaults belong to
    // no single object, so their section is named after the class.
    UProfile* Temporary = Make<UProfile>(TEXT("Temp"), UObject::GetTransientPackage());
    Temporary->SaveConfig();
    DefaultsOf<UProfile>()->SaveConfig();
    const std::string File = ReadFile("Test.ini");
    EXPECT_THAT(File, HasSubstr("[Temp]"));
    EXPECT_THAT(File, HasSubstr("[ObjectTest.Profile]"));

    // An object's settings are saved to a file that is named after the object's package. Packages can come
    // from strangers, and a package's name can contain a path, such as Folder\Name. The settings must not be
    // saved to the folder in this path.
    UObject* Elsewhere = new (nullptr, TEXT("Folder\\Name")) UPackage;
    // The folder must exist beforehand. Otherwise a write into it could fail for that reason
    // alone, and the test would show nothing.
    std::filesystem::create_directory("Folder");
    Make<UProfile>(TEXT("Bob"), Elsewhere)->SaveConfig();
    EXPECT_TRUE(std::filesystem::is_empty("Folder"));
}

TEST_F(FObjectConfigTest, ResettingTakesTheShippedValuesAndTellsEveryObject)
{
    WriteFile("Default.ini", "[ObjectTest.Options]\nSpeed=1\nPlayers=Ann\nPlayers=Bob\n");
    WriteFile("Test.ini",
              "[ObjectTest.Options]\nPlayers=Cid\nSpeed=5\nPlayers=Dan\nPlayers=Eve\nLevels[0]=4\n");
    StartConfig();
    UOptions* Options = Make<UOptions>(TEXT("Options"));
    UOptions* Video = Make<UVideoOptions>(TEXT("Video"));
    // The shipped file has no line for Levels, so Levels[0] keeps its 4. Players is replaced as a
    // whole: three names shrink to two.
    UObject::ResetConfig(UOptions::StaticClass());
    // Objects that already exist must change, including one of a subclass, and so must the
    // subclass's defaults.
    for (const UOptions* It : {Options, Video, static_cast<UOptions*>(DefaultsOf<UVideoOptions>())})
    {
        EXPECT_EQ(It->Speed, 1);
        EXPECT_EQ(It->Levels[0], 4);
        EXPECT_THAT(PlayersOf(It), ElementsAre("Ann", "Bob"));
    }
    // Video is told once, although both its own class and its super class are affected.
    EXPECT_EQ(Video->Edits, 1);
}

TEST_F(FObjectConfigTest, TextsFollowTheLanguageButNotInTheEditor)
{
    WriteFile("ObjectTest.int", "[VideoOptions]\nTitle=Picture\n[Options]\nTitle=Settings\n");
    WriteFile("TestPackage.det", "[Mine]\nTitle=Bild\n");
    StartConfig();
    UVideoOptions* Mine = Make<UVideoOptions>(TEXT("Mine"));
    GIsEditor = 1;
    UObject::SetLanguage(TEXT("det"));
    EXPECT_EQ(appToUtf8(*Mine->Title), "");
    GIsEditor = 0;
    // Setting the language that is already active does nothing. The switch to "int" makes the next
    // call a real change, this time outside the editor.
    UObject::SetLanguage(TEXT("int"));
    UObject::SetLanguage(TEXT("det"));
    EXPECT_EQ(appToUtf8(*Mine->Title), "Bild");
    DefaultsOf<USoundOptions>()->LoadLocalized(1);
    DefaultsOf<UVideoOptions>()->LoadLocalized(1);
    // There is no section for SoundOptions, so the text of its super class remains. The language
    // is still "det", but ObjectTest has no file for it, and the text comes from the "int" file.
    EXPECT_EQ(appToUtf8(*DefaultsOf<USoundOptions>()->Title), "Settings");
    // The class's own text wins although its section comes first in the file: the order of the
    // classes counts, not that of the sections.
    EXPECT_EQ(appToUtf8(*DefaultsOf<UVideoOptions>()->Title), "Picture");
}

class KV_EXPORT KV_RECORD UTalker : public UObject
{
    KV_OBJECT_CLASS(UTalker, UObject, 0)
public:
    INT Changes;
    void LanguageChange() override { Changes++; }
};
KV_IMPLEMENT_CLASS(UTalker)

TEST_F(FObjectConfigTest, EveryObjectHearsOfAnotherLanguage)
{
    WriteFile("Core.int", "[General]\nTrue=True\nNone=None\n");
    WriteFile("Core.frt", "[General]\nTrue=Vrai\nNone=" + std::string(100, 'x') + "\n");
    StartConfig();
    UTalker* Talker = new (Package) UTalker;
    // The capitals are deliberate: language names are compared without regard to case.
    UObject::SetLanguage(TEXT("INT"));
    EXPECT_EQ(Talker->Changes, 0) << "it was that language already";
    UObject::SetLanguage(TEXT("frt"));
    EXPECT_EQ(Talker->Changes, 1);
    EXPECT_EQ(appToUtf8(GTrue), "Vrai");
    // The text of 100 characters is cut to 63, which leaves room for the terminating zero in an
    // array of 64.
    EXPECT_EQ(appToUtf8(GNone), std::string(63, 'x'));
    EXPECT_EQ(appToUtf8(UObject::GetLanguage()), "frt");
}

TEST_F(FObjectConfigTest, ANameMayStandForASetting)
{
    // The last dot of "ini:Test.Engine.Talker" separates the key from the section, giving the key
    // Talker in [Test.Engine]. Its value is then looked up as the name of an object, without the
    // blanks around it.
    WriteFile("Test.ini", "[Test.Engine]\nTalker= TestPackage.Group.Talker \n"); // people may type blanks
    WriteFile("TestUser.ini", "[Test.Engine]\nTalker=Nobody\n");
    StartConfig();
    UTalker* Talker = new (UObject::CreatePackage(Package, TEXT("Group")), TEXT("Talker")) UTalker;
    EXPECT_EQ(FindObject<UTalker>(nullptr, TEXT("ini:Test.Engine.Talker")), Talker);
    // The prefix "usr" selects the user's file, in either case of letters. The setting exists
    // there, but no object is called Nobody.
    EXPECT_EQ(FindObject<UTalker>(nullptr, TEXT("USR:Test.Engine.Talker")), nullptr);
    EXPECT_EQ(FindObject<UTalker>(nullptr, TEXT("ini:Engine.Engine")), nullptr) << "a section and its key";

    UObject* Outer = nullptr;
    const TCHAR* Name = TEXT("ini:Test.Engine.Missing");
    // With both flags set, a setting that doesn't exist is reported by throwing the message as
    // text.
    EXPECT_THROW(UObject::ResolveName(Outer, Name, 1, 1), const TCHAR*);
    // CreatePackage accepts the same unresolvable name and still returns a package.
    EXPECT_TRUE(UObject::CreatePackage(nullptr, Name));
}
