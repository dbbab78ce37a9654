// Reloading a class after its package file has changed.

#include "KvPackageFixture.h"

// Gives the tests two package files whose classes depend on each other. SaveClasses writes them
// from another process, so this process knows the classes only by loading them, and Reload then
// brings in a changed Types while Derived stays in memory.
class FClassReloadTest : public FPackageTest
{
protected:
    // Saves two packages: Types with class Base, and Kids with its subclass Derived.
    static void SaveClasses(std::initializer_list<const TCHAR*> Members)
    {
        // Declaring the classes here would put them into this process's memory, where they would
        // mix with the loaded ones that the tests examine.
        RunInChildProcess(
            [&]
            {
                UClass* Base =
                    DeclareClass(NewPackage(TEXT("Types")), TEXT("Base"), UObject::StaticClass(), Members);
                UClass* Derived = DeclareClass(NewPackage(TEXT("Kids")), TEXT("Derived"), Base,
                                               {TEXT("string Own"), TEXT("object Friend")});
                SetDefault(Derived, TEXT("Own"), TEXT("of Derived"));
                // A belongs to Base, but Derived has its own default for it. Members must
                // therefore contain A, and a reload that moves A has to move this value along.
                SetDefault(Derived, TEXT("A"), TEXT("5"));
                EXPECT_TRUE(Save(NewPackage(TEXT("Types"))));
                EXPECT_TRUE(Save(NewPackage(TEXT("Kids"))));
            });
    }
    static UObject* Reload(const TCHAR* Name)
    {
        // The package has to let go of the old file first, so that LoadPackage reads the one that
        // was saved since.
        UObject::ResetLoaders(NewPackage(Name), 0, 1);
        return UObject::LoadPackage(nullptr, Name);
    }
    static std::string OwnOf(UObject* Object) { return appToUtf8(*Field<FString>(Object, TEXT("Own"))); }
};

TEST_F(FClassReloadTest, ClassesBelowFollowNewMembers)
{
    SaveClasses({TEXT("int A")});
    UClass* Derived = LoadObject<UClass>(nullptr, TEXT("Kids.Derived"), nullptr, 0);
    ASSERT_TRUE(Derived);
    const INT OldSize = Derived->GetPropertiesSize();

    // New comes before A, so A and the members of Derived all move to other offsets. Merely
    // appending would leave a wrong offset of A unnoticed.
    SaveClasses({TEXT("string New"), TEXT("int A"), TEXT("int Numbers[20]")});
    ASSERT_TRUE(Reload(TEXT("Types")));
    // The string takes 12 bytes and the 20 numbers take 80. Derived itself wasn't reloaded and
    // must have been laid out again.
    EXPECT_EQ(Derived->GetPropertiesSize(), OldSize + 12 + 80);
    UObject* Object = NewObject(Derived, Package, TEXT("Object"));
    EXPECT_EQ(OwnOf(Object), "of Derived");
    EXPECT_EQ(Field<INT>(Object, TEXT("A")), 5);
    // The last element shows that the whole array was given a default, not just its start.
    EXPECT_EQ(Field<INT>(Object, TEXT("Numbers"), 19), 0);
}

TEST_F(FClassReloadTest, ObjectsStandInTheWayOfNewMembersOnly)
{
    SaveClasses({TEXT("int A"), TEXT("int B")});
    UClass* Derived = LoadObject<UClass>(nullptr, TEXT("Kids.Derived"), nullptr, 0);
    UObject* Object = NewObject(Derived, Package, TEXT("Object"));
    // From here on an object with the old layout exists, and its memory can't grow or be
    // rearranged. The value lies behind the members of Base, so a shifted layout would damage it.
    Field<FString>(Object, TEXT("Own")) = TEXT("of the object");
    // Members that are the same as before may be reloaded in spite of the object.
    EXPECT_TRUE(Reload(TEXT("Types")));

    // A member added, removed, moved, turned into an array and given another type. Each is
    // compared with the A and B still in memory, as the refused changes before it must have left
    // no trace.
    const std::initializer_list<const TCHAR*> Changes[] = {
        {TEXT("int A"), TEXT("int B"), TEXT("string New")},
        {TEXT("int A")},
        {TEXT("int B"), TEXT("int A")},
        {TEXT("int A"), TEXT("int B[2]")},
        {TEXT("int A"), TEXT("float B")},
    };
    for (const auto& Members : Changes)
    {
        SaveClasses(Members);
        EXPECT_FALSE(Reload(TEXT("Types"))) << Members.size();
    }
    EXPECT_EQ(OwnOf(Object), "of the object");
    EXPECT_EQ(OwnOf(Derived->GetDefaultObject()), "of Derived");
}

static INT TimesAsked;
// Native function that the script below calls from within its loop. It loads the class whose
// function is running and expects to get the class of the calling object, not a second one.
static void AskForBase(UObject* Context, FFrame& Stack, void* Result)
{
    // There are no parameters, but the end of the parameter list must still be passed, or the
    // script would go on at the wrong place.
    Stack.FinishParms();
    TimesAsked++;
    EXPECT_EQ(LoadObject<UClass>(nullptr, TEXT("Types.Base"), nullptr, 0), Context->GetClass());
}

// Saving a level closes the package of its script classes. If a script then loads one of these classes, the
// package's file is opened again. Normally, the loaded class and its functions would replace those in memory.
// A function that is still running must not be replaced, even if it loads its own class.
TEST_F(FClassReloadTest, RunningFunctionsStay)
{
    // The saved code refers to the native function by this number alone, so the number in the file
    // and the registered one must agree.
    constexpr INT AskNumber = 3000;
    GRegisterNative(AskNumber, &AskForBase);
    RunInChildProcess(
        [&]
        {
            using namespace KvCode;
            UClass* Base = DeclareClass(NewPackage(TEXT("Types")), TEXT("Base"), UObject::StaticClass(),
                                        {TEXT("int Count")});
            const FCode Count = Var(FindField(Base, TEXT("Count")));
            // The two functions differ only in their operator. If the running code were exchanged
            // for that of the other function, Count would go down instead of up.
            for (const auto& [Name, Operator] : {std::pair(TEXT("void Rise()"), NATIVE_AddAdd_Int),
                                                 std::pair(TEXT("void Sink()"), NATIVE_SubtractSubtract_Int)})
                FFunctionBuilder(Base, Name)
                    .Finish(While(Native(NATIVE_Less_IntInt, {Count, Int(5)}),
                                  Native(AskNumber, {}) + Native(Operator, {Count})));
            EXPECT_TRUE(Save(NewPackage(TEXT("Types"))));
        });
    GIsScriptable = 1;
    UClass* Base = LoadObject<UClass>(nullptr, TEXT("Types.Base"), nullptr, 0);
    ASSERT_TRUE(Base);
    UObject* Object = NewObject(Base, Package, TEXT("Object"));
    // Does what saving a level does, so that the first call of AskForBase opens the file again.
    UObject::ResetLoaders(NewPackage(TEXT("Types")), 0, 1);
    Object->ProcessEvent(Object->FindFunctionChecked(TEXT("Rise")), nullptr);
    // One call for each value of Count from 0 to 4, so the loop ran to its end undisturbed.
    EXPECT_EQ(TimesAsked, 5);
    EXPECT_EQ(Field<INT>(Object, TEXT("Count")), 5);
}

TEST_F(FClassReloadTest, StateCodeGoesOnWhereItWas)
{
    RunInChildProcess(
        [&]
        {
            using namespace KvCode;
            UClass* Base = DeclareClass(NewPackage(TEXT("Types")), TEXT("Base"), UObject::StaticClass(),
                                        {TEXT("int Count")});
            const FCode Count = Var(FindField(Base, TEXT("Count")));
            for (const auto& [Name, Operator] : {std::pair(TEXT("Rising"), NATIVE_AddAdd_Int),
                                                 std::pair(TEXT("Sinking"), NATIVE_SubtractSubtract_Int)})
            {
                // As above, the states have the same code but for the operator, so a frame that
                // ends up in the wrong state would count downwards.
                const FCode Step = Native(Operator, {Count});
                FinishState(DeclareState(Base, Name), Label(FName(NAME_Begin)) + Step + Step + Step + Stop());
            }
            EXPECT_TRUE(Save(NewPackage(TEXT("Types"))));
        });
    UClass* Base = LoadObject<UClass>(nullptr, TEXT("Types.Base"), nullptr, 0);
    ASSERT_TRUE(Base);
    UObject* Object = NewObject(Base, Package, TEXT("Object"));
    // Creates the state frame, which GotoState and GotoLabel then set to the place to run from.
    Object->InitExecution();
    Object->GotoState(TEXT("Rising"));
    Object->GotoLabel(NAME_Begin);
    FStateFrame* Frame = Object->GetStateFrame();
    // One statement runs before the reload and the rest after it, so the frame has to carry its
    // position over to the new code.
    Frame->RunStatement();
    ASSERT_TRUE(Reload(TEXT("Types")));
    // Stop clears Code, which ends the loop.
    while (Frame->Code)
        Frame->RunStatement();
    // Each of the three steps ran once. Repeating or skipping one would give another number.
    EXPECT_EQ(Field<INT>(Object, TEXT("Count")), 3);
}
