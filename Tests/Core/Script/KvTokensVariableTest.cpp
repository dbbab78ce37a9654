// Reading and writing variables: array elements, struct members, default values, and members of other
// objects.

#include "KvScriptFixture.h"

using testing::ElementsAre;

// Assigns and reads variables of one object, Holder, through small script functions, and compares
// the object's memory and the logged warnings with what is expected. Each test gets a new class
// and object, and some tests add functions or variables to that class.
class FVariableTest : public FScriptTest
{
protected:
    FVariableTest()
    {
        // The struct must exist before the class, whose members use its name. Label is its first
        // member, and some tests rely on this to read an Item as an FString.
        DeclareStruct(UObject::StaticClass(), TEXT("Item"),
                      TEXT("string Label, int Cost, bool bFree, bool bRare"));
        // The order matters for the last three members: they are consecutive bools that share one
        // DWORD, which BooleansAreBitsOfTheirOwn reads as a whole.
        Class = DeclareClass(Package, TEXT("Holder"), UObject::StaticClass(),
                             {TEXT("Object Other"), TEXT("int X"), TEXT("vector Spot"), TEXT("string Text"),
                              TEXT("int Fixed[4]"), TEXT("array<int> Grown"), TEXT("array<Item> Items"),
                              TEXT("Item Best"), TEXT("Item Two[2]"), TEXT("bool bA"), TEXT("bool bB"),
                              TEXT("bool bC")});
        Holder = New(Class);
    }
    UObject* Holder;
};

TEST_F(FVariableTest, AccessThroughNoneReadsEmptyValuesAndWritesNothing)
{
    // Other is None. The value 7 would be overwritten if the assignment fell back to the object's
    // own X.
    Field<INT>(Holder, TEXT("X")) = 7;
    Do(Holder, Let(In(Variable(TEXT("Other")), Variable(TEXT("X"))), Int(5)));
    EXPECT_EQ(Log.Of(NAME_ScriptWarning),
              (std::vector<std::string>{
                  "Holder TestPackage.Holder0 (Function TestPackage.Holder.Do0:0007) Accessed None: Other",
                  "Holder TestPackage.Holder0 (Function TestPackage.Holder.Do0:000F) Attempt to assigned "
                  "variable through None"}));
    EXPECT_EQ(Field<INT>(Holder, TEXT("X")), 7);
    // Clears the log, so that the warnings counted below are just those of the next statements.
    TakeWarnings();

    // The variables start with values that are not empty, so the test can tell an assigned empty
    // value from a skipped assignment.
    Field<FVector>(Holder, TEXT("Spot")) = FVector(1, 2, 3);
    Field<FString>(Holder, TEXT("Text")) = TEXT("old");
    Field<UObject*>(Holder, TEXT("Other")) = nullptr;
    // Reading through None gives an empty value of the right size for each type, and the
    // assignment to Holder still takes place. Each of the four reads gives one warning.
    Do(Holder, Let(Variable(TEXT("Spot")), In(Variable(TEXT("Other")), Variable(TEXT("Spot")))) +
                   Let(Variable(TEXT("Text")), In(Variable(TEXT("Other")), Variable(TEXT("Text")))) +
                   Let(Variable(TEXT("Other")), In(Variable(TEXT("Other")), Variable(TEXT("Other")))) +
                   Let(Variable(TEXT("Best")), In(Variable(TEXT("Other")), Variable(TEXT("Best")))));
    EXPECT_TRUE(Field<FVector>(Holder, TEXT("Spot")).IsZero());
    EXPECT_EQ(Field<FString>(Holder, TEXT("Text")), TEXT(""));
    EXPECT_EQ(Field<UObject*>(Holder, TEXT("Other")), nullptr);
    EXPECT_EQ(TakeWarnings().size(), 4u);
    Field<INT>(Holder, TEXT("Fixed"), 1) = Field<INT>(Holder, TEXT("X")) = 7;
    const FCode NoArray = In(Variable(TEXT("Other")), Variable(TEXT("Grown")));
    // An array that is reached through None counts as empty, so both targets change from 7 to 0.
    Do(Holder, Let(Element(Variable(TEXT("Fixed")), Int(1)), Count(NoArray)) +
                   Let(Variable(TEXT("X")), Count(NoArray)));
    EXPECT_EQ(Field<INT>(Holder, TEXT("Fixed"), 1), 0);
    EXPECT_EQ(Field<INT>(Holder, TEXT("X")), 0);
    EXPECT_EQ(TakeWarnings().size(), 2u);

    // The warning "Accessed None" names the variable that was None. In the script below, the function Find
    // returns None, and the script then reads a member of this result. So there is no variable to name. The
    // warning must not name Other, which is only the last variable that Find has read.
    FFunctionBuilder Find(Class, TEXT("Object Find(string Text)"));
    Find.Finish(Return(Variable(TEXT("Other"))));
    // The second statement casts Other before it reads the member. The cast does not hide the
    // variable, so that warning can name it.
    Do(Holder, In(Call(TEXT("Find"), {Variable(TEXT("Text"))}), Variable(TEXT("X"))) +
                   In(CastTo(Class, Variable(TEXT("Other"))), Variable(TEXT("X"))));
    EXPECT_THAT(TakeWarnings(), ElementsAre("Accessed None: Unknown", "Accessed None: Other"));
}

TEST_F(FVariableTest, ArraysKeepTheirBounds)
{
    const struct
    {
        const TCHAR* Array;
        INT Index;
        INT Element; // expected index of the element that is written, or INDEX_NONE
        INT Num;     // expected length of the dynamic array afterwards
        std::vector<std::string> Warnings;
    } Cases[] = {
        {TEXT("Fixed"), 2, 2, 0, {}},
        {TEXT("Fixed"), 7, 3, 0, {"Accessed array out of bounds (7/4)"}},
        {TEXT("Fixed"), -1, 0, 0, {"Accessed array out of bounds (-1/4)"}},
        {TEXT("Grown"),
         -1,
         INDEX_NONE,
         0,
         {"Accessed array out of bounds (-1/0)", "Attempt to assigned variable through None"}},
        {TEXT("Grown"), 1, 1, 2, {}},
        {TEXT("Grown"), 5, 5, 6, {}},
        {TEXT("Grown"), -3, 0, 6, {"Accessed array out of bounds (-3/6)"}},
        {TEXT("Grown"),
         MAXINT,
         INDEX_NONE,
         6,
         {"Accessed array out of bounds (2147483647/6)", "Attempt to assigned variable through None"}},
    };
    TArray<INT>& Grown = Field<TArray<INT>>(Holder, TEXT("Grown"));
    INT Value = 100;
    for (const auto& Case : Cases)
    {
        SCOPED_TRACE(Case.Index);
        // Each case writes a value of its own, beginning with 101, so an element shows which case
        // wrote it last.
        Value++;
        Do(Holder, Let(Element(Variable(Case.Array), Int(Case.Index)), Int(Value)));
        EXPECT_EQ(TakeWarnings(), Case.Warnings);
        EXPECT_EQ(Grown.Num(), Case.Num);
        // An expected length of 0 stands for the fixed array here. The cases for Fixed must
        // therefore come before those that make Grown longer.
        const INT* Data = Case.Num ? Grown.GetData() : &Field<INT>(Holder, TEXT("Fixed"));
        if (Case.Element >= 0)
        {
            EXPECT_EQ(Data[Case.Element], Value);
        }
    }
    // The fifth case wrote 105 to element 1, the sixth wrote 106 to element 5, and the seventh
    // wrote 107 to element 0. The elements in between were filled with zeros when the array grew.
    EXPECT_THAT(std::vector<INT>(Grown.begin(), Grown.end()), ElementsAre(107, 105, 0, 0, 0, 106));
}

// A called function appends to an array, which moves the array's memory. If an element of the array is the
// target of an assignment or an out parameter at that time, the value must be written to the new memory.
TEST_F(FVariableTest, ElementsFollowTheirArray)
{
    FFunctionBuilder Grow(Class, TEXT("int Grow(out int Also)"));
    // Writing element 99 makes the array 100 elements long, which is far more than the one or two
    // that it has when Grow is called.
    const FCode Last = Element(Variable(TEXT("Grown")), Int(99));
    Grow.Finish(Let(Last, Int(1)) + Let(Grow(TEXT("Also")), Int(7)) + Return(Int(5)));
    FFunctionBuilder GrowItems(Class, TEXT("string GrowItems()"));
    GrowItems.Finish(Let(Member(Element(Variable(TEXT("Items")), Int(99)),
                                FindField(FindObject<UStruct>(ANY_OUTER, TEXT("Item")), TEXT("Cost"))),
                         Int(1)) +
                     Return(Str(TEXT("new"))));

    TArray<INT>& Grown = Field<TArray<INT>>(Holder, TEXT("Grown"));
    const FCode First = Element(Variable(TEXT("Grown")), Int(0)),
                Second = Element(Variable(TEXT("Grown")), Int(1));
    // Both kinds of reference are in use at once: First is the target of the assignment, and
    // Second is the out parameter. Grow moves the array before it writes 7 to Also and returns 5.
    Do(Holder, Let(First, Call(TEXT("Grow"), {Second})));
    EXPECT_EQ(Grown(0), 5);
    EXPECT_EQ(Grown(1), 7);
    // Makes the array short again, so that the next call has to grow it once more.
    Grown.Empty();
    // The operator reads and writes its first operand, which is an element of the array that the
    // second operand moves. The new element is 0, so the sum is 5.
    Do(Holder, Native(NATIVE_AddEqual_IntInt, {First, Call(TEXT("Grow"), {Int(0)})}));
    EXPECT_EQ(Grown(0), 5);

    const UStruct* Item = FindObject<UStruct>(ANY_OUTER, TEXT("Item"));
    // The same with a member of a struct in an array. The value is a string, so writing to the old
    // memory would also damage a text that has an owner.
    Do(Holder, Let(Member(Element(Variable(TEXT("Items")), Int(0)),
                          FindField(const_cast<UStruct*>(Item), TEXT("Label"))),
                   Call(TEXT("GrowItems"), {})));
    // Reads the array of Items as an array of FString. This works for the first element alone,
    // because Label lies at the start of the struct.
    EXPECT_EQ(*Field<TArray<FString>>(Holder, TEXT("Items")).GetData(), TEXT("new"));
}

// Out parameters must stay valid if their array moves: here they are elements of an array that is emptied
// while the last parameter is evaluated.
TEST_F(FVariableTest, OutParametersStayValidWhenTheirArrayMoves)
{
    for (const TCHAR* Member : {TEXT("array<vector> Spots"), TEXT("array<vector> Clean")})
        DeclareProperty(Class, Member);
    // The class already had its final layout when the constructor made an object of it. After the
    // new members, the class must be linked again, its defaults rebuilt at the new size, and
    // Holder replaced by an object that has room for them.
    FArchive Ar;
    Class->Link(Ar, 1);
    Class->Defaults.Empty();
    Class->Defaults.AddZeroed(Class->GetPropertiesSize());
    Class->GetDefaultObject()->InitClassDefaultObject(Class);
    Holder = New(Class);
    FFunctionBuilder Empty(Class, TEXT("int Empty()"));
    // Clean is never filled, so this assignment empties Spots. The returned 1 serves as the index
    // of the last out parameter.
    Empty.Finish(Let(Empty(TEXT("Spots")), Empty(TEXT("Clean"))) + Return(Int(1)));

    const auto Spot = [&](const FCode& Index) { return Element(Variable(TEXT("Spots")), Index); };
    // The parameters are evaluated from left to right. The second one grows the array to 20001
    // elements, and the index of the third one then empties it, while two references to its
    // elements are already held.
    Do(Holder, Native(NATIVE_GetAxes,
                      {Rotator(0, 0, 0), Spot(Int(0)), Spot(Int(20000)), Spot(Call(TEXT("Empty"), {}))}));
    const TArray<FVector>& Spots = Field<TArray<FVector>>(Holder, TEXT("Spots"));
    // The array must be long enough again for all three results, although it was emptied in
    // between.
    ASSERT_EQ(Spots.Num(), 20001);
    // With a rotation of zero the axes are the unit vectors, so each result shows which parameter
    // it came from.
    EXPECT_EQ(Spots(0), FVector(1, 0, 0));
    EXPECT_EQ(Spots(20000), FVector(0, 1, 0));
    EXPECT_EQ(Spots(1), FVector(0, 0, 1));
}

TEST_F(FVariableTest, BooleansAreBitsOfTheirOwn)
{
    // An out parameter of type bool has to refer to a single bit of the variable, not to the whole
    // DWORD.
    FFunctionBuilder Set(Class, TEXT("void Set(out bool bFlag)"));
    Set.Finish(Let(Set(TEXT("bFlag")), Bool(1)));
    Do(Holder, Let(Variable(TEXT("bB")), Bool(1)) + Call(TEXT("Set"), {Variable(TEXT("bC"))}));
    // The field bA is read as the whole DWORD. Its bits are bA = 1, bB = 2 and bC = 4, so bB and
    // bC together give 6. Clearing bB leaves 4.
    EXPECT_EQ(Field<DWORD>(Holder, TEXT("bA")), 6u);
    Do(Holder, Let(Variable(TEXT("bB")), Bool(0)));
    EXPECT_EQ(Field<DWORD>(Holder, TEXT("bA")), 4u);
    // The bit of bC has the value 4, but as a bool value it is read as 1.
    EXPECT_EQ(ValueOf<UBOOL>(Holder, TEXT("bool"), Variable(TEXT("bC"))), 1);
    EXPECT_EQ(ValueOf<UBOOL>(Holder, TEXT("bool"), Variable(TEXT("bB"))), 0);

    // A bool parameter counts any value but 0 as true.
    FFunctionBuilder Echo(Class, TEXT("bool Echo(bool bFlag)"));
    Echo.Finish(Return(Echo(TEXT("bFlag"))));
    EXPECT_EQ(ValueOf<UBOOL>(Holder, TEXT("bool"), Call(TEXT("Echo"), {Int(8)})), 1);
}

// A struct member can be assigned if the struct is a variable. If the struct is the result of a function, its
// members can only be read.
TEST_F(FVariableTest, StructMembers)
{
    UStruct* Item = FindObject<UStruct>(ANY_OUTER, TEXT("Item"));
    UProperty *Cost = FindField(Item, TEXT("Cost")), *Rare = FindField(Item, TEXT("bRare")),
              *Label = FindField(Item, TEXT("Label"));
    Do(Holder, Let(Member(Variable(TEXT("Best")), Cost), Int(12)) +
                   Let(Member(Variable(TEXT("Best")), Rare), Bool(1)) +
                   Let(Member(Variable(TEXT("Best")), Label), Str(TEXT("Sword"))));
    UProperty* Yaw = FindField(FindObject<UStruct>(ANY_OUTER, TEXT("Rotator")), TEXT("Yaw"));
    FFunctionBuilder Get(Class, TEXT("Item GetBest()"));
    Get.Finish(Return(Variable(TEXT("Best"))));
    // This is a call and not a variable, so each use below runs GetBest again and reads from a
    // temporary copy.
    const FCode Best = Call(TEXT("GetBest"), {});
    EXPECT_EQ(ValueOf<INT>(Holder, TEXT("int"), Member(Best, Cost)), 12);
    EXPECT_EQ(ValueOf<UBOOL>(Holder, TEXT("bool"), Member(Best, Rare)), 1);
    // bFree shares its DWORD with bRare, which is set. It must still be read as 0.
    EXPECT_EQ(ValueOf<UBOOL>(Holder, TEXT("bool"), Member(Best, FindField(Item, TEXT("bFree")))), 0);
    EXPECT_EQ(ValueOf<FString>(Holder, TEXT("string"), Member(Best, Label)), TEXT("Sword"));
    // Yaw is the second member of a rotator, so it has the value 2.
    EXPECT_EQ(ValueOf<INT>(Holder, TEXT("int"), Member(Rotator(1, 2, 3), Yaw)), 2);
    EXPECT_EQ(ValueOf<UBOOL>(Holder, TEXT("bool"), Equal(Item, Best, Variable(TEXT("Best")))), 1);
    // The result of the last call is not used. When that copy is destroyed, it must not free the
    // text that Best still owns.
    Do(Holder, Let(Member(Variable(TEXT("Best")), Label), Str(TEXT("Shield"))) + Call(TEXT("GetBest"), {}));
    // Label is the first member of Item, so the field can be read as an FString.
    EXPECT_EQ(*Field<FString>(Holder, TEXT("Best")), std::u16string(TEXT("Shield")));
}

// The default value is written straight into the class's memory after Holder was made. Holder's
// own X is still 0, so the 42 can come from the defaults alone.
TEST_F(FVariableTest, ClassDefaults)
{
    *reinterpret_cast<INT*>(&Class->Defaults(FindField(Class, TEXT("X"))->Offset)) = 42;
    EXPECT_EQ(ValueOf<INT>(Holder, TEXT("int"), DefaultVar(FindField(Class, TEXT("X")))), 42);
    // Reads an ordinary variable in the context of a class, whereas DefaultVar above names the
    // default value directly. Without a class, the result is 0 and a warning.
    EXPECT_EQ(ValueOf<INT>(Holder, TEXT("int"), InDefaults(Object(Class), Variable(TEXT("X")))), 42);
    EXPECT_EQ(ValueOf<INT>(Holder, TEXT("int"), InDefaults(Object(nullptr), Variable(TEXT("X")))), 0);
    EXPECT_THAT(TakeWarnings(), ElementsAre("Accessed null class context"));
}

TEST_F(FVariableTest, StructsInStaticArrays)
{
    UStruct* Item = FindObject<UStruct>(ANY_OUTER, TEXT("Item"));
    UProperty *Cost = FindField(Item, TEXT("Cost")), *Label = FindField(Item, TEXT("Label"));
    // Passes a struct by value and returns it, so its string is copied on the way in and on the
    // way out.
    FFunctionBuilder Echo(Class, TEXT("Item Echo(Item Given)"));
    Echo.Finish(Return(Echo(TEXT("Given"))));
    const FCode First = Element(Variable(TEXT("Two")), Int(0)),
                Second = Element(Variable(TEXT("Two")), Int(1));
    // The struct goes from Best to the second element, and from there through Echo to the first
    // one.
    Do(Holder, Let(Member(Variable(TEXT("Best")), Label), Str(TEXT("Sword"))) +
                   Let(Member(Variable(TEXT("Best")), Cost), Int(3)) + Let(Second, Variable(TEXT("Best"))) +
                   Let(First, Call(TEXT("Echo"), {Second})));
    EXPECT_EQ(ValueOf<INT>(Holder, TEXT("int"), Member(First, Cost)), 3);
    // The source must still own its text after its copies in Echo have been destroyed.
    EXPECT_EQ(ValueOf<FString>(Holder, TEXT("string"), Member(Second, Label)), TEXT("Sword"));
}

// The interpreter runs Text = Text $ X by appending to Text in place. The result must be the same as without
// this shortcut, even if X reads or changes Text.
TEST_F(FVariableTest, AppendedTexts)
{
    const FCode Text = Variable(TEXT("Text"));
    const auto Join = [](const FCode& A, const FCode& B) {
        return Native(NATIVE_Concat_StringString, {A, B});
    };
    // Overwrites Text while the right operand is being evaluated. The left operand has already
    // been read as a by then, so the result is a! and not lost!.
    FFunctionBuilder Change(Class, TEXT("string Change()"));
    Change.Finish(Let(Text, Str(TEXT("lost"))) + Return(Str(TEXT("!"))));
    const struct
    {
        FCode Value;
        const TCHAR* Result;
    } Cases[] = {
        {Join(Text, Str(TEXT("b"))), TEXT("ab")},
        {Join(Join(Text, Str(TEXT("b"))), Text), TEXT("aba")},
        {Native(NATIVE_At_StringString, {Text, Convert(EX_IntToString, Variable(TEXT("X")))}), TEXT("a 0")},
        {Join(Str(TEXT("b")), Text), TEXT("ba")},
        {Join(Text, Call(TEXT("Change"), {})), TEXT("a!")},
    };
    for (const auto& Case : Cases)
    {
        // Each case starts from the same text, since the one before it has changed it.
        Field<FString>(Holder, TEXT("Text")) = TEXT("a");
        Do(Holder, Let(Text, Case.Value));
        EXPECT_EQ(Field<FString>(Holder, TEXT("Text")), Case.Result);
    }
}
