// Names that stand for settings, the current language, and what classes know of each other.

#include "FConfigCacheIni.h"
#include "KvAssembler.h"
#include "../Common/KvPropertyFixture.h"
#include "../Common/KvFilesFolder.h"

// Counts the calls of LanguageChange, so a test can tell whether a switch of language reached the
// object.
class KV_EXPORT KV_RECORD UTalker : public UObject
{
    KV_OBJECT_CLASS(UTalker, UObject, 0)
public:
    INT Changes;
    void LanguageChange() override { Changes++; }
};
KV_IMPLEMENT_CLASS(UTalker)

class KV_EXPORT KV_RECORD UMeasuringCommandlet : public UCommandlet
{
    KV_OBJECT_CLASS(UMeasuringCommandlet, UCommandlet, 0)
public:
    // The length as result shows both that this override ran and that the text arrived whole.
    INT Main(const TCHAR* Parms) override { return appStrlen(Parms); }
};
KV_IMPLEMENT_CLASS(UMeasuringCommandlet)

class FClassTest : public FPropertyTest, protected FFilesFolder
{
protected:
    FClassTest()
    {
        // Both files have the same key with different values, so a lookup shows which of them it
        // read.
        WriteFile("System.ini", "[Test.Engine]\nTalker=TestPackage.Group.Talker\n");
        WriteFile("User.ini", "[Test.Engine]\nTalker=Nobody\n");
        WriteFile("Core.int", "[General]\nTrue=True\nNone=None\n");
        WriteFile("Core.frt", "[General]\nTrue=Vrai\nNone=" + std::string(100, 'x') + "\n");
        GConfig = FConfigCacheIni::Factory();
        GConfig->Init(TEXT("System.ini"), TEXT("User.ini"), 0);
        GIsStarted = 1;
    }
    // The exchange clears GConfig before the object is destroyed, so the global doesn't point at a
    // deleted object.
    ~FClassTest() override { delete std::exchange(GConfig, nullptr); }
};

TEST_F(FClassTest, ANameMayStandForASetting)
{
    UTalker* Talker = new (UObject::CreatePackage(Package, TEXT("Group")), TEXT("Talker")) UTalker;
    // The last dot divides the section from the key, as the section has a dot of its own: section
    // Test.Engine, key Talker. The value, TestPackage.Group.Talker, is then looked up as the path
    // of an object.
    EXPECT_EQ(FindObject<UTalker>(nullptr, TEXT("ini:Test.Engine.Talker")), Talker);
    // USR reads the user file, where the value Nobody names no object.
    EXPECT_EQ(FindObject<UTalker>(nullptr, TEXT("USR:Test.Engine.Talker")), nullptr);
    EXPECT_EQ(FindObject<UTalker>(nullptr, TEXT("ini:Engine.Engine")), nullptr) << "a section and its key";

    UObject* Outer = nullptr;
    const TCHAR* Name = TEXT("ini:Test.Engine.Missing");
    // A missing setting is an error when a name is resolved with these flags, but CreatePackage
    // still returns a package for such a name.
    EXPECT_THROW(UObject::ResolveName(Outer, Name, 1, 1), const TCHAR*);
    EXPECT_TRUE(UObject::CreatePackage(nullptr, Name));
}

TEST_F(FClassTest, EveryObjectHearsOfAnotherLanguage)
{
    UTalker* Talker = new (Package) UTalker;
    UObject::SetLanguage(TEXT("INT"));
    EXPECT_EQ(Talker->Changes, 0) << "it was that language already";
    UObject::SetLanguage(TEXT("frt"));
    EXPECT_EQ(Talker->Changes, 1);
    EXPECT_EQ(Narrow(GTrue), "Vrai");
    // Of the 100 letters in Core.frt 63 are kept, which makes 64 characters with the closing zero.
    EXPECT_EQ(Narrow(GNone), std::string(63, 'x'));
    EXPECT_EQ(Narrow(UObject::GetLanguage()), "frt");
}

TEST_F(FClassTest, ACommandletIsReachedThroughItsScriptEvent)
{
    // The class needs a script function called Main before eventMain can lead to the C++ override.
    // The derived class is linked after the function has been added.
    FFunctionBuilder(UCommandlet::StaticClass(), TEXT("native int Main(string Parms)")).Finish();
    FArchive Ar;
    UMeasuringCommandlet::StaticClass()->Link(Ar, 0);
    UCommandlet* Commandlet = new (Package) UMeasuringCommandlet;
    GIsScriptable = 1;
    EXPECT_EQ(Commandlet->eventMain(TEXT("a b c")), 5);

    // Idle has no Main of its own, so the call ends in the inherited one, whose fatal error names
    // the class and the object.
    UClass* Idle = DeclareClass(Package, TEXT("Idle"), UCommandlet::StaticClass());
    UCommandlet* WithoutMain = ConstructObject<UCommandlet>(Idle, Package);
    EXPECT_EQ(Fatal([&] { WithoutMain->Main(TEXT("")); }),
              "Failed to find function Main in Idle TestPackage.Idle0");
}

TEST_F(FClassTest, AClassKnowsWhenAnotherHasChanged)
{
    UClass* Base = new (Package, TEXT("Base")) UClass(UObject::StaticClass());
    UClass* Used = new (Package, TEXT("Used")) UClass(Base);
    UClass* User = new (Package, TEXT("User")) UClass(UObject::StaticClass());
    Base->ScriptText = new (Base, TEXT("ScriptText")) UTextBuffer(TEXT("class Base;"));
    EXPECT_NE(Used->GetClassCRC(), 0u);

    // Adding the same class twice leaves one entry, and the second call turns it into a deep one.
    User->AddDependency(Used, 0);
    User->AddDependency(Used, 1);
    ASSERT_EQ(User->Dependencies.Num(), 1);
    EXPECT_TRUE(User->Dependencies(0).Deep);
    EXPECT_TRUE(User->Dependencies(0).IsUpToDate());
    // The text that changes is that of Base, the superclass of Used. The deep dependency on Used
    // must notice it all the same.
    Base->ScriptText->Text = TEXT("class Base; var int A;");
    Base->ScriptTextCrc = 0;
    EXPECT_FALSE(User->Dependencies(0).IsUpToDate());
}

// Serves numbers 1, 2, 3 ... to whoever loads.
class FCountingArchive : public FArchive
{
public:
    explicit FCountingArchive(INT Version)
    {
        ArVer = Version;
        ArIsLoading = ArIsPersistent = 1;
    }
    // Writes a whole INT whatever the Length, so it only suits values of that size.
    void Serialize(void* V, INT Length) override { *static_cast<INT*>(V) = ++Count; }

    INT Count = 0;
};

TEST_F(FClassTest, APlainBlockHoldsWhatIsStoredOnly)
{
    UStruct* Struct = NewStruct(TEXT("ColorParams"));
    // Rand takes slots 0 and 1 of the block, Native slot 2, Transient slot 3 and Last slot 4. In
    // version 76 they get 1, 2, nothing, nothing and 3. In version 75 the first value is read
    // twice: 2 replaces 1 in slot 0, and the rest follow with 3 and 4.
    Add<UIntProperty>(Struct, TEXT("Rand"), 2);
    Add<UIntProperty>(Struct, TEXT("Native"), 1, PROP_Native);
    Add<UIntProperty>(Struct, TEXT("Transient"), 1, PROP_Transient);
    Add<UIntProperty>(Struct, TEXT("Last"));
    Linked(Struct);

    const struct
    {
        INT Version;
        std::array<INT, 5> Expected;
    } Cases[] = {
        {76, {1, 2, 0, 0, 3}}, {75, {2, 3, 0, 0, 4}}, // old files hold the first value twice
    };
    for (const auto& Case : Cases)
    {
        // The block starts as zeros, so a member that isn't read shows as 0.
        std::array<INT, 5> Block{};
        FCountingArchive Ar(Case.Version);
        Struct->SerializeBin(Ar, reinterpret_cast<BYTE*>(Block.data()));
        EXPECT_EQ(Block, Case.Expected) << Case.Version;
    }
}
