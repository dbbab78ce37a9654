// Objects: naming, finding, replacing and destroying them, and registering native classes.

#include "KvObjectFixture.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Matcher;
using Lines = std::vector<std::string>;

// Checks the life of objects in the global table: creation from class defaults, lookup by path,
// replacement in place, destruction, and shutdown, both orderly and after an error. UThing adds to
// Journal when it is destroyed or shut down after an error, so a test can compare which objects
// were affected and in what order. Tests empty Journal right before the step that they check,
// because earlier steps may have added to it. The other classes each serve a narrower rule, such
// as inherited flags, a required outer or a Destroy that doesn't reach its base.
static std::string Journal; // log of the constructors and destructors of the test's objects

class KV_EXPORT KV_RECORD UThing : public UObject
{
    KV_OBJECT_CLASS(UThing, UObject, 0)
public:
    INT Count;
    // The NoInit types leave their memory untouched on construction. The values from the class
    // defaults are already there when the constructor runs, and an ordinary FString would wipe
    // them.
    FStringNoInit Label;
    TArrayNoInit<FString> Tags;

    // Sets nothing, so Count, Label and Tags keep what was copied from the defaults.
    UThing() {}
    explicit UThing(INT InCount) : Count(InCount)
    {
        // -1 throws outside the guarded block and is an ordinary failure. Lower numbers throw
        // inside it, which the test of throwing constructors treats as a critical error.
        if (InCount == -1)
            appThrowf(TEXT("negative"));
        guard(UThing::UThing);
        if (InCount < -1)
            throw InCount;
        unguard;
    }
    void StaticConstructor()
    {
        new (GetClass(), TEXT("Count"), RF_Public) UIntProperty(CPP_PROPERTY(Count), TEXT(""), 0);
        new (GetClass(), TEXT("Label"), RF_Public) UStrProperty(CPP_PROPERTY(Label), TEXT(""), 0);
        auto* Array =
            new (GetClass(), TEXT("Tags"), RF_Public) UArrayProperty(CPP_PROPERTY(Tags), TEXT(""), 0);
        // The array learns the type of its elements from a property that has the array as its
        // outer.
        new (Array, TEXT("StrProperty0"), RF_Public) UStrProperty(E_CppProperty, 0, TEXT(""), 0);
        // These values become the class defaults: a new UThing starts with Count 7, the label
        // "default" and one tag.
        Count = 7;
        Label = TEXT("default");
        Tags.AddItem(TEXT("first"));
    }
    void Destroy() override
    {
        // The entry is written before Super::Destroy, while the name and the label can still be
        // read.
        Journal += "~" + appToUtf8(GetName()) + ":" + appToUtf8(*Label) + " ";
        Super::Destroy();
    }
    void ShutdownAfterError() override
    {
        Journal += appToUtf8(GetName()) + " ";
        // A negative Count makes the shutdown itself fail, but only after the entry is written, so
        // Journal shows that the object had its turn.
        if (Count < 0)
            throw 1;
    }
};
KV_IMPLEMENT_CLASS(UThing)

class KV_EXPORT KV_RECORD USpecialThing : public UThing
{
    // Adds nothing to UThing. It serves to tell a search for an exact class from one that accepts
    // subclasses.
    KV_OBJECT_CLASS(USpecialThing, UThing, 0)
};
KV_IMPLEMENT_CLASS(USpecialThing)

class KV_EXPORT KV_RECORD UUnrouted : public UObject
{
    KV_OBJECT_CLASS(UUnrouted, UObject, 0)
public:
    // Nothing sets Routes, so it stays 0 and Destroy doesn't reach its base. ConditionalDestroy
    // must report that as a fatal error.
    UBOOL Routes;
    void Destroy() override
    {
        if (Routes)
            Super::Destroy();
    }
};
KV_IMPLEMENT_CLASS(UUnrouted)

class KV_EXPORT KV_RECORD USettings : public UObject
{
    KV_OBJECT_CLASS(USettings, UObject, CLASS_Abstract | CLASS_Config | CLASS_Localized | CLASS_Transient)
};
KV_IMPLEMENT_CLASS(USettings)

class KV_EXPORT KV_RECORD UUserSettings : public USettings
{
    KV_OBJECT_CLASS(UUserSettings, USettings, 0)
public:
    using WithinClass = UThing;
    static const TCHAR* StaticConfigName() { return TEXT("User"); }
};
KV_IMPLEMENT_CLASS(UUserSettings)

TEST_F(FObjectTest, ClassesRegisterWithTheirPackageDefaultsAndInheritedFlags)
{
    EXPECT_EQ(appToUtf8(UClass::StaticClass()->GetFullName()), "Class Core.Class");
    EXPECT_EQ(appToUtf8(UThing::StaticClass()->GetFullName()), "Class ObjectTest.Thing");
    EXPECT_EQ(UObject::GObjRegisterCount, 1);

    UClass* Class = UUserSettings::StaticClass();
    // UUserSettings declares no flags itself and gets config, localized and transient from
    // USettings. Abstract isn't passed on, since a later test creates an object of this class.
    EXPECT_EQ(Class->ClassFlags, 0x12u | CLASS_Config | CLASS_Localized | CLASS_Transient);
    EXPECT_EQ(appToUtf8(*Class->ClassConfigName), "User");
    EXPECT_EQ(Class->ClassWithin, UThing::StaticClass());

    // The static constructor ran only for the native base class; its subclass got a copy of the values.
    EXPECT_EQ(USpecialThing::StaticClass()->Children, nullptr);
    UThing* Defaults = static_cast<UThing*>(USpecialThing::StaticClass()->GetDefaultObject());
    EXPECT_EQ(Defaults->Tags.Num(), 1);
    // This compares addresses, not text: both labels read "default", but each set of defaults must
    // own its characters, or both would free the same memory.
    EXPECT_NE(*Defaults->Label, *static_cast<UThing*>(UThing::StaticClass()->GetDefaultObject())->Label);
}

TEST_F(FObjectTest, AnObjectStartsFromItsClassDefaultsAndOwnsItsValues)
{
    UThing* First = new (Package, TEXT("First")) UThing;
    First->Tags(0) = TEXT("changed");
    First->Count = 8;
    // Second is made after First was changed and still gets 7, "default" and "first", so First
    // held copies and didn't share values with the defaults.
    UThing* Second = new (Package, TEXT("Second")) UThing;
    EXPECT_EQ(Second->Count, 7);
    EXPECT_EQ(appToUtf8(*Second->Label), "default");
    EXPECT_EQ(appToUtf8(*Second->Tags(0)), "first");

    // If the template for a new object is of another class, only the members of their common base class are
    // copied.
    UObject* Plain = UObject::StaticConstructObject(UThing::StaticClass(), Package, TEXT("Copy"), 0, First);
    EXPECT_EQ(static_cast<UThing*>(Plain)->Count, 8);
    EXPECT_EQ(appToUtf8(*static_cast<UThing*>(Plain)->Tags(0)), "changed");
    // The next object is a UThing, and its template is an object of another class, a package. Only members
    // that both classes share may be copied. PackageFlags lies at the offset where a UThing stores the length
    // of its string Label, so copying it would damage the string.
    Package->PackageFlags = 5;
    UThing* FromOther = static_cast<UThing*>(
        UObject::StaticConstructObject(UThing::StaticClass(), Package, TEXT("FromOther"), 0, Package));
    // Label and Tags come out empty, not as "default" and one tag: with a template given, the
    // class defaults don't fill in what it lacks.
    EXPECT_EQ(FromOther->Label.Len(), 0);
    EXPECT_EQ(FromOther->Tags.Num(), 0);
}

TEST_F(FObjectTest, ObjectsAreFoundByOuterNameAndClass)
{
    UPackage* Other = UObject::CreatePackage(nullptr, TEXT("Other"));
    UPackage* Group = UObject::CreatePackage(nullptr, TEXT("Other.Group"));
    UThing* Here = new (Package, TEXT("Lamp")) UThing;
    // The object is of the subclass although the pointer is to UThing, so an exact search for
    // UThing in Group must miss it.
    UThing* There = new (Group, TEXT("Lamp")) USpecialThing;
    EXPECT_EQ(Group->GetOuter(), Other);
    EXPECT_EQ(appToUtf8(There->GetPathName()), "Other.Group.Lamp");
    // The argument is the outer at which the path stops and which it leaves out. Stopping at the
    // object itself leaves nothing, written as None.
    EXPECT_EQ(appToUtf8(There->GetPathName(Other)), "Group.Lamp");
    EXPECT_EQ(appToUtf8(There->GetPathName(There)), "None");
    EXPECT_TRUE(There->IsIn(Other));
    // IsIn looks only at the outers, so an object isn't in itself.
    EXPECT_FALSE(There->IsIn(There));

    // Names match without regard to case. A dotted name is followed from the given outer:
    // "Group.Lamp" from Other, or the whole path from null. In the last case Package does hold a
    // Lamp, but it isn't a UPackage, so the class rules it out.
    const struct
    {
        UClass* Class;
        UObject* Outer;
        const TCHAR* Name;
        UBOOL Exact;
        UObject* Expected;
    } Cases[] = {
        {UThing::StaticClass(), Package, TEXT("LAMP"), 0, Here},
        {nullptr, Other, TEXT("Group.Lamp"), 0, There},
        {UThing::StaticClass(), nullptr, TEXT("other.group.lamp"), 0, There},
        {UThing::StaticClass(), Group, TEXT("Lamp"), 1, nullptr},
        {USpecialThing::StaticClass(), ANY_OUTER, TEXT("Lamp"), 1, There},
        // two objects match: the one with the lower index is returned
        {UThing::StaticClass(), ANY_OUTER, TEXT("Lamp"), 0, Here},
        {nullptr, nullptr, TEXT("Lamp"), 0, nullptr}, // null as the outer finds only top-level objects
        {nullptr, nullptr, TEXT("Nowhere.Lamp"), 0, nullptr},
        {UPackage::StaticClass(), Package, TEXT("Lamp"), 0, nullptr},
    };
    for (const auto& Case : Cases)
        EXPECT_EQ(UObject::StaticFindObject(Case.Class, Case.Outer, Case.Name, Case.Exact), Case.Expected)
            << appToUtf8(Case.Name);
    EXPECT_EQ(UObject::StaticFindObject(nullptr, nullptr, TEXT("Nowhere")), nullptr)
        << "looking makes no package";

    Here->Rename(TEXT("Candle"));
    EXPECT_EQ(FindObject<UThing>(Package, TEXT("Lamp")), nullptr);
    EXPECT_EQ(FindObject<UThing>(Package, TEXT("Candle")), Here);
    EXPECT_THAT(
        Fatal([&] { UObject::StaticFindObjectChecked(UThing::StaticClass(), Package, TEXT("Lamp")); }),
        HasSubstr("ObjectNotFound"));
}

TEST_F(FObjectTest, UniqueNamesCountUpAndSkipWhatIsTaken)
{
    // An object without a given name is called after its class, minus the digits at the end, plus
    // a number. Brush3 thus gives Brush, and as Brush0 is taken, the first is Brush1.
    UClass* Brush = new (Package, TEXT("Brush3")) UClass(UThing::StaticClass());
    new (Package, TEXT("Brush0")) UThing;
    auto Make = [&] { return ConstructObject<UThing>(Brush, Package); };
    EXPECT_EQ(appToUtf8(Make()->GetName()), "Brush1");
    // Deleting Brush1 doesn't make its number available again: the count goes on to 2.
    delete FindObject<UThing>(Package, TEXT("Brush1"));
    EXPECT_EQ(appToUtf8(Make()->GetName()), "Brush2");

    const std::u16string Long(127, 'x');
    Brush->Rename(Long.c_str());
    const std::u16string Made = Make()->GetName();
    // 127 characters leave no room for a number, so the name is cut to 125 before the 3 is added.
    // The count goes on from 2 although the class was renamed.
    EXPECT_EQ(Made, Long.substr(0, 125) + u"3");
}

TEST_F(FObjectTest, AnObjectOfTheSameNameAndClassIsReplacedInPlace)
{
    UThing* Old = new (Package, TEXT("Lamp"), RF_CheckMark | RF_Public) UThing;
    Old->Label = TEXT("old");
    const INT Index = Old->GetIndex();
    Journal.clear();
    // "lamp" matches "Lamp", so the old object is destroyed first, and the new one takes over its
    // memory and index. Pointers to the old object then lead to the new one.
    UThing* New = new (Package, TEXT("lamp"), RF_Undoable) UThing;
    EXPECT_EQ(Journal, "~Lamp:old ");
    EXPECT_EQ(New, Old);
    EXPECT_EQ(New->GetIndex(), Index);
    // RF_CheckMark is carried over from the old object, RF_Public isn't, and RF_Undoable comes
    // from the new call.
    EXPECT_EQ(New->GetFlags(), DWORD(RF_CheckMark | RF_Undoable));
    EXPECT_EQ(appToUtf8(*New->Label), "default");

    new (Package, TEXT("Special")) USpecialThing;
    // Replacement in place needs the same class. A base class isn't enough, so this is a fatal
    // error.
    EXPECT_THAT(Fatal([&] { new (Package, TEXT("Special")) UThing; }), HasSubstr("NoReplace"));
}

TEST_F(FObjectTest, AReplacedNativeClassKeepsWhatNativeCodeGaveToIt)
{
    UClass* Class = UUserSettings::StaticClass();
    UObject* Replaced =
        UObject::StaticConstructObject(UClass::StaticClass(), Class->GetOuter(), TEXT("UserSettings"));
    EXPECT_EQ(Replaced, Class);
    EXPECT_EQ(Class->ClassWithin, UThing::StaticClass());
    // Replacement empties the class, as its Defaults show, but this pointer comes from native
    // code. Without it, the class could no longer construct its objects.
    EXPECT_EQ(Class->ClassConstructor, &UUserSettings::InternalConstructor);
    EXPECT_TRUE(Class->GetFlags() & RF_Native);
    EXPECT_EQ(Class->Defaults.Num(), 0);

    // The requested base is the very object being replaced, at the same address. Keeping it would
    // make the class its own base.
    new (Class->GetOuter(), TEXT("UserSettings")) UClass(Class);
    EXPECT_EQ(Class->GetSuperClass(), nullptr) << "it can't derive from what it replaced";
}

TEST_F(FObjectTest, AllocationRefusesWithAMessage)
{
    UThing* Thing = new (Package, TEXT("Thing")) UThing;
    // The messages name the broken rules: no class, an abstract class, no outer, and an outer of
    // the wrong class. UUserSettings has to lie within a UThing, so it fails in Package and
    // succeeds in Thing, where the empty message stands for success.
    const struct
    {
        UClass* Class;
        UObject* Outer;
        const char* Message;
    } Cases[] = {
        {nullptr, Package, "Empty class for object Bad"},
        {USettings::StaticClass(), Package, "Abstract"},
        {UThing::StaticClass(), nullptr, "NotPackaged"},
        {UUserSettings::StaticClass(), Package, "NotWithin"},
        {UUserSettings::StaticClass(), Thing, ""},
    };
    for (const auto& Case : Cases)
    {
        // With a log passed in, a refusal is written there and null comes back, so the test can go
        // on to the next case.
        FTestLog Error;
        UObject* Made =
            UObject::StaticConstructObject(Case.Class, Case.Outer, TEXT("Bad"), 0, nullptr, &Error);
        EXPECT_THAT(Error.Of(NAME_Log),
                    *Case.Message ? Matcher<Lines>(ElementsAre(HasSubstr(Case.Message))) : IsEmpty());
        EXPECT_EQ(!Made, *Case.Message != 0);
        EXPECT_TRUE(!Made || (Made->GetFlags() & RF_Transient))
            << "the class is transient, whatever the caller asks for";
    }
}

TEST_F(FObjectTest, DestructionLeavesTheTableAsItWas)
{
    UPackage* Doomed = UObject::CreatePackage(nullptr, TEXT("Doomed"));
    UThing* Inside = new (Doomed, TEXT("Inside")) UThing;
    UThing* Other = new (Package, TEXT("Other")) UThing;
    const INT OuterIndex = Doomed->GetIndex(), InsideIndex = Inside->GetIndex();

    Journal.clear();
    EXPECT_TRUE(Inside->ConditionalDestroy());
    EXPECT_FALSE(Inside->ConditionalDestroy());
    delete Doomed;
    delete Inside; // the hash table must remove this object although its outer was deleted before
    // Inside was asked to go three times, by two calls and by delete, but Destroy ran once. The
    // second call returned false for that reason.
    EXPECT_EQ(Journal, "~Inside:default ");
    EXPECT_EQ(UObject::GetIndexedObject(InsideIndex), nullptr);

    // New objects take the free indices of the object table, the last freed one first.
    EXPECT_EQ((new (Package, TEXT("A")) UThing)->GetIndex(), InsideIndex);
    EXPECT_EQ((new (Package, TEXT("B")) UThing)->GetIndex(), OuterIndex);
    EXPECT_TRUE(Other->IsValid());

    UUnrouted* Unrouted = new (Package, TEXT("Unrouted")) UUnrouted;
    EXPECT_EQ(Fatal([&] { Unrouted->ConditionalDestroy(); }),
              "Unrouted TestPackage.Unrouted failed to route Destroy");
}

static INT ThrowingArgument()
{
    appThrowf(TEXT("no number"));
}

TEST_F(FObjectTest, AConstructorThatThrowsLeavesNoObject)
{
    const INT Count = UObject::GObjObjects.Num();
    EXPECT_THROW(new (Package, TEXT("Lamp")) UThing(-1), const TCHAR*);
    // Since C++17, the memory for the object is allocated before the constructor's arguments are
    // evaluated. When this argument throws, the constructor hasn't started, yet the allocation
    // must still be undone.
    EXPECT_THROW(new (Package, TEXT("Lamp")) UThing(ThrowingArgument()), const TCHAR*);
    EXPECT_EQ(FindObject<UThing>(Package, TEXT("Lamp")), nullptr);
    // The table may have grown, but it has as many free indices as it gained entries, so the
    // failed objects hold none.
    EXPECT_EQ(UObject::GObjAvailable.Num(), UObject::GObjObjects.Num() - Count);

    // After a critical error, no object is removed from the object table, and the table stays usable.
    EXPECT_THROW(new (Package, TEXT("Critical")) UThing(-2), INT);
    UObject::StaticShutdownAfterError();
    EXPECT_THAT(Log.Of(NAME_Exit), ElementsAre("Executing UObject::StaticShutdownAfterError"));
    // The flag is global and would stay set for what follows.
    GIsCriticalError = 0;
    new (Package, TEXT("Lamp")) UThing(1);
}

TEST_F(FObjectTest, AfterAnErrorEveryObjectShutsDownOnce)
{
    new (Package, TEXT("A")) UThing(1);
    (new (Package, TEXT("B")) UThing(1))->Count = -1;
    new (Package, TEXT("C")) UThing(1);
    Journal.clear();
    UObject::StaticShutdownAfterError();
    UObject::StaticShutdownAfterError();
    // B throws because its Count is -1, but C must still get its turn. The second shutdown adds no
    // entries.
    EXPECT_EQ(Journal, "A B C ");
    EXPECT_THAT(Log.Of(NAME_Exit), Contains("Double fault in object ShutdownAfterError"));
}

TEST_F(FObjectTest, TheEndDestroysEverything)
{
    UThing* Thing = new (Package, TEXT("Last")) UThing;
    // Being a root protects an object from garbage collection but not from the exit.
    Thing->AddToRoot();
    new (UClass::StaticClass()->GetOuter(), TEXT("Script")) UClass(UThing::StaticClass());
    Journal.clear();
    UObject::StaticExit();
    EXPECT_EQ(Journal, "~Last:default ");
    EXPECT_THAT(Log.Of(NAME_Log).back(), HasSubstr("->0;"));
    // The class object can still be reached after the table is empty, but its default values have
    // been released.
    EXPECT_EQ(UThing::StaticClass()->Defaults.Num(), 0);
    EXPECT_EQ(UObject::GObjObjects.Num(), 0);
    EXPECT_FALSE(UObject::GetInitialized());
    // The names are gone as well. NAMEFIND_Find only looks a name up and doesn't add it, so the
    // check can't bring "Last" back.
    EXPECT_EQ(FName(TEXT("Last"), NAMEFIND_Find), NAME_None);
}

TEST_F(FObjectTest, ATextBufferCollectsWhatIsWrittenToIt)
{
    UTextBuffer* Buffer = new (Package, TEXT("Text")) UTextBuffer(TEXT(""));
    Buffer->Log(TEXT(""));
    // Neither the empty initial text nor logging an empty text may allocate characters.
    EXPECT_EQ(Buffer->Text.GetCharArray().GetData(), nullptr);
    Buffer->Log(TEXT("ab"));
    Buffer->Logf(TEXT("%i"), 3);
    // The pieces are joined as they come, without line breaks: "ab" and "3" give "ab3".
    EXPECT_EQ(appToUtf8(*Buffer->Text), "ab3");
}
