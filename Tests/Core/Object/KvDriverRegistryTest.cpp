// The registry of what the installed modules offer. Each module has a localisation file, which names the
// classes and objects that the module offers, such as a render device, and its entries in the preferences.

#include "KvHostedFixture.h"

using testing::ElementsAre;
using testing::UnorderedElementsAre;

// Sets up module files on disk and a system object that knows where to look for them. The files
// are empty, as the search only needs their names; what they announce is put into the
// configuration cache by Announce. Drivers then turns the answer into text that is easy to
// compare.
class FDriverRegistryTest : public FHostedTest
{
protected:
    FDriverRegistryTest()
    {
        // The Core files stand for languages by their extension, but only int and det are
        // languages. Empty.int is a module that announces nothing.
        for (const char* File : {"Mods/Voice.int", "Mods/Sound.int", "Mods/Empty.int", "Core.int", "Core.det",
                                 "Core.ILK", "Core.kv", "Core.so"})
            WriteFile(File, "");
        StartConfig();
        GSys = ConstructObject<USystem>(USystem::StaticClass());
        const std::filesystem::path Base = appToHostPath(appBaseDir());
        // The paths are given relative to the base directory, as the scratch directory lies
        // elsewhere.
        const FString Mods = appFromHostPath(std::filesystem::relative(Scratch, Base) / "Mods/");
        // The second entry has no pattern for files, which the search must put up with.
        GSys->Paths.AddItem(Mods + TEXT("*.kv"));
        GSys->Paths.AddItem(TEXT("Mods"));
    }

    // Adds an entry to the cached copy of a localisation file. The file itself isn't written, as it belongs
    // to the build.
    void Announce(const TCHAR* File, const TCHAR* Key, const TCHAR* Value)
    {
        const FString Path = FString(appBaseDir()) + File;
        GConfig->Cancel(*Path);
        // Add keeps the entries that have the same key, so a module can announce several objects.
        GConfig->GetSectionPrivate(TEXT("Public"), 1, 0, *Path)->Add(Key, Value);
    }

    // Lists the classes below MetaClass as "Name|Description". The registry is read once and then
    // kept, unless ForceRefresh is set.
    static std::vector<std::string> Drivers(UClass* MetaClass, UBOOL ForceRefresh = 0)
    {
        TArray<FRegistryObjectInfo> Infos;
        UObject::GetRegistryObjects(Infos, UClass::StaticClass(), MetaClass, ForceRefresh);
        std::vector<std::string> Result;
        for (const FRegistryObjectInfo& Info : Infos)
            Result.push_back(appToUtf8(*Info.Name) + "|" + appToUtf8(*Info.Description));
        return Result;
    }
};

TEST_F(FDriverRegistryTest, ModulesAnnounceObjectsInTheUsersLanguage)
{
    // The key and the class are in lower case here, as neither depends on case.
    Announce(TEXT("Voice.int"), TEXT("object"),
             TEXT("(Name=Voice.Talker,Class=class,MetaClass=Core.Subsystem,Description=\"It talks\")"));
    // An entry may lack its parentheses. This one is a texture and must not turn up among the
    // classes.
    Announce(TEXT("Voice.int"), TEXT("Object"), TEXT("Name=Voice.Pitch,Class=Texture"));
    Announce(TEXT("Voice.det"), TEXT("Object"),
             TEXT("(Name=Voice.Talker,Class=Class,MetaClass=Core.Subsystem,Description=\"Es spricht\")"));
    // Sound has no det file, so its int entry must also serve when the language is det.
    Announce(TEXT("Sound.int"), TEXT("Object"),
             TEXT("(Name=Sound.Horn,Class=Class,MetaClass=Core.Subsystem)"));

    EXPECT_THAT(Drivers(USubsystem::StaticClass()),
                UnorderedElementsAre("Voice.Talker|It talks", "Sound.Horn|"));
    UObject::SetLanguage(TEXT("det"));
    EXPECT_THAT(Drivers(USubsystem::StaticClass()),
                UnorderedElementsAre("Voice.Talker|Es spricht", "Sound.Horn|"));
    EXPECT_THAT(Drivers(ULanguage::StaticClass()), UnorderedElementsAre("int|", "det|"));

    Announce(TEXT("Sound.int"), TEXT("Object"),
             TEXT("(Name=Sound.Drum,Class=Class,MetaClass=Core.Subsystem)"));
    // The new entry stays unseen until a refresh is forced.
    EXPECT_EQ(Drivers(USubsystem::StaticClass()).size(), 2u);
    EXPECT_EQ(Drivers(USubsystem::StaticClass(), 1).size(), 3u);
    // Asking for classes without saying which kind is a mistake of the caller and stops the
    // program.
    EXPECT_THAT(Fatal([] { Drivers(nullptr); }),
                testing::HasSubstr("Class!=UClass::StaticClass() || MetaClass"));
}

TEST_F(FDriverRegistryTest, ModulesAddToThePreferences)
{
    Announce(TEXT("Voice.int"), TEXT("Preferences"), TEXT("(Caption=\"Voices\",Parent=\"Audio\")"));
    Announce(TEXT("Voice.int"), TEXT("Preferences"),
             TEXT("(Caption=\"Pitch\",Parent=\"Voices\",Class=Voice.Pitch,Category=Shift,Immediate=True)"));
    TArray<FPreferencesInfo> Infos;
    // The array isn't empty at first, and GetPreferences must replace what is in it: with the
    // entries kept there would be 4.
    Infos.Add(3);
    // Finds entries by their parent, regardless of case. Voices itself belongs to Audio and isn't
    // returned.
    UObject::GetPreferences(Infos, TEXT("voices"), 0);
    ASSERT_EQ(Infos.Num(), 1);
    EXPECT_EQ(appToUtf8(*Infos(0).Caption) + appToUtf8(*Infos(0).Class) + appToUtf8(*Infos(0).Category),
              "PitchVoice.PitchShift");
    EXPECT_TRUE(Infos(0).Immediate);
    // without this flag, the garbage collector would delete the category's name
    EXPECT_TRUE(Infos(0).Category.GetFlags() & RF_Native);
}
