// The garbage collector: which objects it frees, and the references that keep the others alive.

#include "KvObjectFixture.h"

using testing::HasSubstr;

class KV_EXPORT KV_RECORD UNode : public UObject
{
    KV_OBJECT_CLASS(UNode, UObject, 0)
public:
    UNode* Link;
    FName Tag;

    void StaticConstructor()
    {
        new (GetClass(), TEXT("Link"), RF_Public)
            UObjectProperty(CPP_PROPERTY(Link), TEXT(""), 0, StaticClass());
        new (GetClass(), TEXT("Tag"), RF_Public) UNameProperty(CPP_PROPERTY(Tag), TEXT(""), 0);
    }
};
KV_IMPLEMENT_CLASS(UNode)

class KV_EXPORT KV_RECORD USilentNode : public UNode
{
    KV_OBJECT_CLASS(USilentNode, UNode, 0)
public:
    void Serialize(FArchive& Ar) override {}
};
KV_IMPLEMENT_CLASS(USilentNode)

class FGarbageTest : public FObjectTest
{
protected:
    FGarbageTest() { Package->AddToRoot(); }
    UNode* Make(const TCHAR* Name, UNode* Link = nullptr, DWORD Flags = 0)
    {
        UNode* Node = new (Package, Name, Flags) UNode;
        Node->Link = Link;
        return Node;
    }
    UObject* Find(const TCHAR* Name) { return UObject::StaticFindObject(nullptr, Package, Name); }
    static UBOOL IsName(const TCHAR* Text) { return FName(Text, NAMEFIND_Find) != NAME_None; }
};

TEST_F(FGarbageTest, FreesWhatNoRootLeadsToAndTheNamesThatOnlyGarbageUsed)
{
    UNode* Rooted = Make(TEXT("Rooted"), Make(TEXT("Held")));
    Rooted->Tag = TEXT("UsedTag");
    Rooted->AddToRoot();
    UNode* Ring = Make(TEXT("RingA"), Make(TEXT("RingB")));
    Ring->Link->Link = Ring;
    Ring->Tag = TEXT("UnusedTag");
    Make(TEXT("Kept"), nullptr, RF_KeepUnref);
    const INT Slot = Ring->GetIndex();

    UObject::CollectGarbage(RF_Native | RF_KeepUnref);
    EXPECT_TRUE(Find(TEXT("Rooted")) && Find(TEXT("Held")) && Find(TEXT("Kept")) && IsName(TEXT("UsedTag")));
    for (const TCHAR* Gone : {TEXT("RingA"), TEXT("RingB"), TEXT("UnusedTag")})
        EXPECT_FALSE(IsName(Gone)) << appToUtf8(Gone);
    EXPECT_EQ(UObject::GetIndexedObject(Slot), nullptr);
    EXPECT_TRUE(UNode::StaticClass()->IsValid());

    // References to an object with RF_DropRefs are cleared, and the object is freed, even if it is in the
    // root set.
    UNode* Held = Rooted->Link;
    Held->SetFlags(RF_DropRefs);
    Held->AddToRoot();
    Rooted->RemoveFromRoot();
    Rooted->AddToRoot();
    UNode* Inside = new (Held, TEXT("Inside")) UNode;
    Inside->AddToRoot();
    Inside->ConditionalDestroy();
    UObject::CollectGarbage(RF_Native);
    EXPECT_EQ(Rooted->Link, nullptr);
    EXPECT_EQ(Inside->GetOuter(), nullptr);
    EXPECT_FALSE(IsName(TEXT("Held")));
    EXPECT_FALSE(IsName(TEXT("Kept")));
    Inside->RemoveFromRoot();
    UObject::CollectGarbage(RF_Native);
    EXPECT_FALSE(IsName(TEXT("Inside")));
}

// Each actor that is spawned gets a new name. A server can stay in one map for weeks, and never collects garbage then.
TEST_F(FGarbageTest, NamesOfDestroyedObjectsDontPileUp)
{
    Make(TEXT("Kept"));
    const INT Before = FName::GetMaxNames();
    for (INT i = 0; i < 300000; i++)
    {
        delete new (Package) UNode;
        if (i % 100 == 0)
            UObject::StaticTick();
    }
    EXPECT_LT(FName::GetMaxNames(), Before + 150000);
    EXPECT_TRUE(Find(TEXT("Kept")));
}

// Native classes, their packages and their properties are never freed, whatever flags are passed to the
// collector.
TEST_F(FGarbageTest, NativeObjectsAreAlwaysRoots)
{
    const UObject* Outer = UNode::StaticClass()->GetOuter();
    const INT Index = Outer->GetIndex();
    const UObject* Property = UObject::StaticFindObject(nullptr, UNode::StaticClass(), TEXT("Link"));
    UObject::CollectGarbage(0);
    EXPECT_EQ(UObject::GetIndexedObject(Index), Outer);
    EXPECT_EQ(UObject::StaticFindObject(nullptr, UNode::StaticClass(), TEXT("Link")), Property);
}

TEST_F(FGarbageTest, FollowsChainsOfAnyLength)
{
    UNode* First = nullptr;
    constexpr INT Length = 200000;
    for (INT i = 0; i < Length; i++)
    {
        UNode* Node = new (Package) UNode;
        Node->Link = First;
        First = Node;
    }
    UNode* Last = First;
    while (Last->Link)
        Last = Last->Link;
    First->AddToRoot();
    UObject::CollectGarbage(RF_Native);
    EXPECT_EQ(Last->GetIndex(), Package->GetIndex() + 1);
    EXPECT_EQ(FArchiveTraceRoute::FindShortestRootPath(Last).Num(), Length);
}

TEST_F(FGarbageTest, TellsWhetherAnObjectIsReferencedAndByWhat)
{
    UNode* Target = Make(TEXT("Target"));
    UNode* Holder = Make(TEXT("Holder"), Target);
    Holder->AddToRoot();
    Make(TEXT("Bystander"));

    UObject* Variable = Target;
    EXPECT_TRUE(UObject::IsReferenced(Variable, RF_Native, 1));
    EXPECT_EQ(Variable, Target);
    EXPECT_TRUE(UObject::IsReferenced(Variable, RF_Native, 0));
    EXPECT_EQ(Variable, Holder);

    // IsReferenced takes an object from Variable, and searches for a reference to this object. Then it stores
    // the object that contains the reference in Variable. So the call above has changed Variable from Target
    // to Holder, and the next call searches for a reference to Holder. Only the root set contains one. The
    // call must find it and return 1. But it must not change Variable, because the root set isn't an object.
    EXPECT_TRUE(UObject::IsReferenced(Variable, RF_Native, 0));
    EXPECT_EQ(Variable, Holder);

    // The only reference to Target is the variable Link of Holder, which is passed to AttemptDelete. This
    // reference prevents deleting Target, unless the last parameter is 1.
    UObject*& Member = reinterpret_cast<UObject*&>(Holder->Link);
    EXPECT_FALSE(UObject::AttemptDelete(Member, RF_Native, 0));
    Holder->Link = Target;
    EXPECT_TRUE(UObject::AttemptDelete(Member, RF_Native, 1));
    EXPECT_FALSE(Find(TEXT("Target")) || Find(TEXT("Bystander")));

    UObject* Class = UNode::StaticClass();
    EXPECT_FALSE(UObject::AttemptDelete(Class, 0, 1));
}

TEST_F(FGarbageTest, KeepsWhatARunningFunctionUses)
{
    UFunction* Function = new (UNode::StaticClass(), TEXT("Wait")) UFunction(nullptr);
    new (Function, TEXT("Local")) UObjectProperty(E_CppProperty, 0, TEXT(""), 0, UObject::StaticClass());
    FArchive Ar;
    Function->Link(Ar, 1);

    // A static function runs on the default object of its class. The garbage collector doesn't follow the
    // references of default objects, because they aren't in the object table. It must nevertheless keep the
    // class while the function is running.
    UClass* Class = new (Package, TEXT("Script")) UClass(UNode::StaticClass());
    UFunction* Static = new (Class, TEXT("Static")) UFunction(nullptr);

    UNode* Self = Make(TEXT("Self"), nullptr, RF_DropRefs);
    UObject* Locals[] = {Make(TEXT("Local"))};
    {
        FFrame Frame(Self, Function, 0, Locals);
        FRunningFunction Running(Frame);
        FFrame StaticFrame(Class->GetDefaultObject(), Static, 0, nullptr);
        FRunningFunction StaticRunning(StaticFrame);
        UObject::CollectGarbage(RF_Native);
        EXPECT_TRUE(Find(TEXT("Self")) && Find(TEXT("Local")) && Find(TEXT("Script")));
    }
    // The garbage collector normally keeps objects in the root set. It must free Self all the same, because
    // this object has the flag RF_DropRefs.
    Self->AddToRoot();
    UObject::CollectGarbage(RF_Native);
    EXPECT_FALSE(Find(TEXT("Self")) || Find(TEXT("Local")) || Find(TEXT("Script")));
}

TEST_F(FGarbageTest, ShowsThePathFromARoot)
{
    UNode* End = Make(TEXT("End"));
    UNode* Middle = Make(TEXT("Middle"), End);
    UNode* Root = Make(TEXT("Root"), Middle);
    const auto Path = [](UObject* Object)
    {
        std::string Text;
        for (UObject* Step : FArchiveTraceRoute::FindShortestRootPath(Object))
            Text += appToUtf8(Step->GetName()) + " ";
        return Text;
    };
    EXPECT_EQ(Path(End), "");
    Root->AddToRoot();
    EXPECT_EQ(Path(End), "Root Middle End ");
    EXPECT_EQ(Path(Root), "Root ");
    static_cast<UNode*>(UNode::StaticClass()->GetDefaultObject())->Link = End;
    EXPECT_EQ(Path(End), "Node End ");
}

TEST_F(FGarbageTest, StopsAtClassesThatDoNotSerializeTheirBase)
{
    (new (Package, TEXT("Silent")) USilentNode)->AddToRoot();
    EXPECT_THAT(Fatal([] { UObject::CollectGarbage(RF_Native); }),
                HasSubstr("SilentNode TestPackage.Silent failed to route Serialize"));
}

TEST_F(FGarbageTest, PurgingCanBeTurnedOff)
{
    Make(TEXT("Unused"));
    UObject::GObjNoPurge = 1;
    UObject::CollectGarbage(RF_Native);
    EXPECT_THAT(Log.Of(NAME_Log), testing::ElementsAre("Collecting garbage", "Not purging garbage"));
    EXPECT_TRUE(Find(TEXT("Unused")));
}
