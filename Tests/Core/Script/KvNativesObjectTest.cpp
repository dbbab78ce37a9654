// Native functions that create, find, load and configure objects.

#include "Host/FConfigCacheIni.h"
#include "KvPackageFixture.h"
#include "KvTestClass.h"

using namespace KvCode;
using testing::ElementsAre;
using testing::IsEmpty;

// Runs bytecode on one Door object and passes results back through its properties: a test assigns
// a native's result to Made, Text, Label or bYes, then reads that field from C++.
class FObjectNativesTest : public FPackageTest, protected FTestClass
{
protected:
    FObjectNativesTest()
    {
        GIsScriptable = 1;
        // Declared ahead of the class because the property Hinge has this type.
        DeclareStruct(UObject::StaticClass(), TEXT("Place"), TEXT("int X, int Y"));
        Class = DeclareClass(Package, TEXT("Door"), UObject::StaticClass(),
                             {TEXT("config int Width"), TEXT("const int Height"), TEXT("int Secret"),
                              TEXT("string Text"), TEXT("object Made"), TEXT("name Label"), TEXT("bool bYes"),
                              TEXT("float Weight"), TEXT("Place Hinge")});
        // Without RF_Public, Secret can be neither read nor written through the property text
        // natives, which PropertiesByName relies on.
        FindField(Class, TEXT("Secret"))->ClearFlags(RF_Public);
        Door = NewObject(Class, Package, TEXT("Door0"));
        // The tests call these by name through Call, so they need a script declaration first; the
        // natives called by a NATIVE_ number are not declared here.
        for (const TCHAR* Declaration :
             {TEXT("native string GetPropertyText(string Property)"),
              TEXT("native void SetPropertyText(string Property, string Value)"),
              TEXT("native name GetEnum(object E, int i)"), TEXT("native void StaticSaveConfig()"),
              TEXT("native object DynamicLoadObject(string ObjectName, class ObjectClass, optional bool "
                   "MayFail)")})
            FFunctionBuilder(UObject::StaticClass(), Declaration).Finish();
    }

    // Runs the equivalent of Made = new(Outer, Name, Flags) Class on Door. Passing Nothing() omits
    // an argument, which is not the same as passing a null object.
    UObject* Make(const FCode& Outer, const FCode& Name, INT Flags)
    {
        Do(Door, Let(Variable(TEXT("Made")),
                     FCode(EX_New).Put(Outer).Put(Name).Put(Int(Flags)).Put(Object(Class))));
        return Field<UObject*>(Door, TEXT("Made"));
    }

    UObject* Door;
};

TEST_F(FObjectNativesTest, NewObjects)
{
    // With the outer omitted, the object that runs the code becomes the outer, hence Door0 in the
    // path.
    const UObject* Inner = Make(Nothing(), Name(TEXT("Lock")), RF_Public | RF_Transient);
    EXPECT_EQ(appToUtf8(Inner->GetPathName()), "TestPackage.Door0.Lock");
    EXPECT_TRUE(Inner->GetFlags() & RF_Public);
    EXPECT_THAT(TakeWarnings(), IsEmpty());

    // An explicit null outer selects the transient package instead of Door.
    const UObject* Loose = Make(Object(nullptr), Nothing(), RF_KeepUnref | RF_Public);
    EXPECT_EQ(Loose->GetOuter(), UObject::GetTransientPackage());
    // The forbidden flag is dropped with a warning, but the object is still created and keeps
    // RF_Public.
    EXPECT_EQ(Loose->GetFlags() & (RF_KeepUnref | RF_Public), RF_Public);
    EXPECT_THAT(TakeWarnings(), ElementsAre("new: Flags 00080000 not allowed"));
}

// A new object replaces an existing one of the same name, except for classes and for objects whose state code
// runs.
TEST_F(FObjectNativesTest, ReplacedObjects)
{
    // Asks for a new object with the outer, name and class of Old, so that the two must collide.
    const auto Replace = [&](const UObject* Old)
    {
        Do(Door, Let(Variable(TEXT("Made")), FCode(EX_New)
                                                 .Put(Object(Old->GetOuter()))
                                                 .Put(Name(Old->GetFName()))
                                                 .Put(Int(0))
                                                 .Put(Object(Old->GetClass()))));
        return Field<UObject*>(Door, TEXT("Made"));
    };
    UObject* Lock = NewObject(Class, Door, TEXT("Lock"));
    Field<INT>(Lock, TEXT("Width")) = 5;
    // The replacement takes over the same memory, so the pointer stays equal while Width falls
    // from 5 back to its default 0.
    EXPECT_EQ(Replace(Lock), Lock);
    EXPECT_EQ(Field<INT>(Lock, TEXT("Width")), 0);
    EXPECT_THAT(TakeWarnings(), IsEmpty());

    // Gives Door state code to run, which is what protects it from being replaced below.
    Door->InitExecution();
    for (const UObject* Old : {static_cast<UObject*>(Class), Door})
    {
        // The refused expression yields null, and Made is overwritten with it.
        EXPECT_EQ(Replace(Old), nullptr);
        EXPECT_THAT(TakeWarnings(),
                    ElementsAre("new: " + appToUtf8(Old->GetFullName()) + " can't be replaced"));
    }
}

TEST_F(FObjectNativesTest, Tests)
{
    // A subclass of Door's class, so that ClassIsChildOf can be asked in both directions; a null
    // class on either side gives false.
    UClass* Gate = DeclareClass(Package, TEXT("Gate"), Class);
    UEnum* Colors = new (Class, TEXT("Colors"), RF_Public) UEnum(nullptr);
    Colors->Names.AddItem(TEXT("Red"));
    Colors->Names.AddItem(TEXT("Green"));
    const FCode NoClass = Object(nullptr);
    const struct
    {
        FCode Code;
        UBOOL Expected;
    } Cases[] = {
        {Native(NATIVE_IsA, {Name(TEXT("Object"))}), 1},
        {Native(NATIVE_IsA, {Name(TEXT("Gate"))}), 0},
        {Native(NATIVE_ClassIsChildOf, {Object(Gate), Object(Class)}), 1},
        {Native(NATIVE_ClassIsChildOf, {Object(Class), Object(Gate)}), 0},
        {Native(NATIVE_ClassIsChildOf, {Object(Gate), NoClass}), 0},
        {Native(NATIVE_ClassIsChildOf, {NoClass, Object(Class)}), 0},
    };
    for (const auto& Case : Cases)
    {
        Do(Door, Let(Variable(TEXT("bYes")), Case.Code));
        // bYes is the only bool in the class, so its whole DWORD can be compared with exactly 0 or
        // 1.
        EXPECT_EQ(Field<DWORD>(Door, TEXT("bYes")), DWORD(Case.Expected)) << &Case - Cases;
    }

    // The enum has two names, so index 2 is just past the end; it gives None like the negative
    // index, not an error.
    for (const auto& [Index, Expected] : {std::pair(1, "Green"), {2, "None"}, {-1, "None"}})
    {
        Do(Door,
           Let(Variable(TEXT("Label")), Call(TEXT("GetEnum"), {Object(Colors), Int(Index)}, sizeof(FName))));
        EXPECT_EQ(appToUtf8(*Field<FName>(Door, TEXT("Label"))), Expected);
    }
}

TEST_F(FObjectNativesTest, PropertiesByName)
{
    // Writes the property and reads it back in one piece of script, so the returned text shows
    // whether the write took effect. The default "7" differs from the initial 0.
    const auto Set = [&](const TCHAR* Property, const TCHAR* Value = TEXT("7"))
    {
        Do(Door,
           Call(TEXT("SetPropertyText"), {Str(Property), Str(Value)}) +
               Let(Variable(TEXT("Text")), Call(TEXT("GetPropertyText"), {Str(Property)}, sizeof(FString))));
        return appToUtf8(*Field<FString>(Door, TEXT("Text")));
    };
    // Property names are found regardless of case.
    EXPECT_EQ(Set(TEXT("WIDTH")), "7");
    EXPECT_EQ(Set(TEXT("WIDTH"), TEXT("8.500000")), "8"); // the text of a float
    // A const property can be read but not set, so it still shows 0.
    EXPECT_EQ(Set(TEXT("Height")), "0");
    EXPECT_EQ(Set(TEXT("Secret")), "");
    // The empty text above only shows that reading is refused; this proves that the write was
    // refused too.
    EXPECT_EQ(Field<INT>(Door, TEXT("Secret")), 0);
    EXPECT_EQ(Set(TEXT("Depth")), "");

    // A menu may pass on what the user has typed.
    EXPECT_EQ(Set(TEXT("Weight"), TEXT("0,5")), "0.5");
    EXPECT_EQ(Set(TEXT("Hinge"), TEXT("(X=1, Y = 2)")), "(X=1,Y=2)");
    EXPECT_EQ(Set(TEXT("Hinge"), TEXT("(X=3")), "(X=1,Y=2)"); // a refused text changes nothing
    // A string takes the text whole, with its leading space and comma.
    EXPECT_EQ(Set(TEXT("Text"), TEXT(" a, b")), " a, b");
}

TEST_F(FObjectNativesTest, Settings)
{
    GConfig = FConfigCacheIni::Factory();
    GConfig->Init(TEXT("Test.ini"), TEXT("TestUser.ini"), 0);
    const auto Stored = [&]
    {
        // Starts at 0, a value that neither check below expects.
        INT Width = 0;
        GConfig->GetInt(TEXT("TestPackage.Door"), TEXT("Width"), Width, TEXT("System"));
        return Width;
    };
    Field<INT>(Door, TEXT("Width")) = 5;
    Do(Door, Native(NATIVE_SaveConfig, {}));
    EXPECT_EQ(Stored(), 5);
    // The object still holds 5 and the class default now holds 3, so the stored number tells which
    // one was saved: SaveConfig writes the object's value, StaticSaveConfig the default.
    Field<INT>(Class->GetDefaultObject(), TEXT("Width")) = 3;
    Do(Door, Call(TEXT("StaticSaveConfig"), {}));
    EXPECT_EQ(Stored(), 3);
}

TEST_F(FObjectNativesTest, ObjectsAreLoadedByName)
{
    const auto SaveKey = [&]
    {
        UPackage* Keys = NewPackage(TEXT("Keys"));
        new (Keys, TEXT("Note"), RF_Public | RF_KeepUnref) UTextBuffer(TEXT("Turn left"));
        EXPECT_TRUE(Save(Keys));
    };
    // The package is made and saved in another process, so it isn't in memory here and the object
    // has to come from the file.
    RunInChildProcess(SaveKey);

    const auto Load = [&](const TCHAR* Name, const FCode& MayFail)
    {
        // Clears the log first, so that each check counts only the warnings of its own load.
        Log.Lines.clear();
        Do(Door, Let(Variable(TEXT("Made")),
                     Call(TEXT("DynamicLoadObject"), {Str(Name), Object(UTextBuffer::StaticClass()), MayFail},
                          sizeof(UObject*))));
        return Field<UObject*>(Door, TEXT("Made"));
    };
    const UObject* Note = Load(TEXT("Keys.Note"), Nothing());
    ASSERT_TRUE(Note);
    EXPECT_EQ(appToUtf8(Note->GetPathName()), "Keys.Note");
    // A missing object gives null either way; MayFail only decides whether a warning is logged.
    EXPECT_FALSE(Load(TEXT("Keys.Lost"), Nothing()));
    EXPECT_EQ(Log.Of(NAME_Warning).size(), 1u);
    EXPECT_FALSE(Load(TEXT("Keys.Lost"), Bool(1)));
    EXPECT_THAT(Log.Of(NAME_Warning), IsEmpty());
}
