// Declaring native classes to script through their member tables.

#include "KvScriptFixture.h"
#include "Script/KvClassTable.h"
#include "Script/KvNativeFunction.h"

// Runs scripts against a native class whose members come from a table, and checks both directions
// of the traffic. The fixture declares the native classes to script first, then derives a script
// class from UEveryRow, so that one object holds C++ members as well as script variables. Scripts
// call the natives below with those variables as arguments, and C++ calls events that script
// functions override. Further tests cover what classes pass down to their subclasses: probe masks,
// replication flags and default values. The static_asserts exercise the checks of declarations and
// flag layout at compile time.
KV_ENUM(EGlow, GLOW_None, GLOW_Dim, GLOW_Bright)
struct KV_RECORD FSpark
{
    KV_RECORD_BODY
    FLOAT Heat;
    EGlow Glow;
};

// FExec has a virtual function, so this second base takes up room in the object. The property "INT
// FExec", the first that ScriptFindsEveryMember expects, stands for it.
class KV_EXPORT KV_RECORD UEveryRow : public UObject, public FExec
{
    KV_OBJECT_CLASS(UEveryRow, UObject, 0)
public:
// The same table is read twice: here, inside the class, and again after the class by
// KvDeclareClass.h. Both places must name the same table.
#define KV_MEMBERS "KvEveryRowMembers.h"
#include "Members/KvMembers.h"

    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar) override
    {
        return 0;
    }
};
KV_IMPLEMENT_CLASS(UEveryRow)

#define KV_CLASS UEveryRow
#define KV_MEMBERS "KvEveryRowMembers.h"
#include "Members/KvDeclareClass.h"

KV_FUNCTION(UBOOL, UEveryRow, Find, (std::optional<INT> Number, UPackage*& Found, UBOOL& bOut, BYTE& Index))
{
    Found = Number ? GetTransientPackage() : nullptr;
    // Reads the old value before writing, so the caller's variable must come in with its value,
    // not just receive a result. The same goes for Index below.
    bOut = !bOut;
    // Without a Number, 7 is added: an Index of 0 becomes 7, and a later call with 2 makes it 9.
    Index += BYTE(Number.value_or(7));
    return !Number;
}
KV_FUNCTION(INT, UEveryRow, CountLines, (const TArray<FString>& Texts, const FString& Text))
{
    INT Count = 0;
    for (const FString& Line : Texts)
        Count += Line == Text;
    return Count;
}
KV_FUNCTION(void, UEveryRow, Rest, (FLOAT Seconds))
{
    // Only records which native to poll, and returns at once. execPollRest ends the wait by
    // setting the number back to 0.
    GetStateFrame()->LatentAction = NATIVE_PollRest;
}
void UEveryRow::execPollRest(FFrame& Stack, void* Result)
{
    GetStateFrame()->LatentAction = 0;
}
KV_FUNCTION(void, UEveryRow, AllPackages, (FFrame & Stack, TParmRef<UPackage*>& P))
{
    FIteratorLoop Loop(Stack);
    for (FObjectCursor It(UPackage::StaticClass()); It; ++It)
    {
        // P must be assigned before RunBody, because the loop body reads the script variable
        // behind it. The assignment is also where a variable of an unfitting type is reported.
        P = static_cast<UPackage*>(*It);
        if (!Loop.RunBody())
            return;
    }
}
KV_FUNCTION(INT, UEveryRow, Answer, (INT Number))
{
    return Number * 2;
}

class FClassTableTest : public FScriptTest
{
protected:
    FClassTableTest()
    {
        UClass* Declared = UEveryRow::StaticClass();
        // Declares the native classes to script. This checks that the members have the declared offsets.
        DeclareNativeClasses(static_cast<UPackage*>(Declared->GetOuter()));
        // The variables differ in type on purpose. Any and Found can take a package but Other
        // can't, and Numbers is an array whose elements don't match those of Lines.
        Class =
            DeclareClass(Package, TEXT("Script"), Declared,
                         {TEXT("Object Any"), TEXT("Package Found"), TEXT("Class Other"), TEXT("bool bOut"),
                          TEXT("byte Index"), TEXT("array<int> Numbers"), TEXT("int Count")});
        Object = static_cast<UEveryRow*>(New(Class));
    }

    // Calls the native function Find, as a script would. Found is the name of the script variable that gets
    // the object found.
    UBOOL Find(const FCode& Number, const TCHAR* Found)
    {
        // Each call passes the same bOut and Index, so their values carry over from one call to
        // the next.
        return ValueOf<UBOOL>(Object, TEXT("bool"),
                              Native(UEveryRow::NATIVE_Find, {Number, Variable(Found), Variable(TEXT("bOut")),
                                                              Variable(TEXT("Index"))}));
    }

    UEveryRow* Object;
};

TEST_F(FClassTableTest, ScriptFindsEveryMember)
{
    std::vector<std::string> Declarations;
    for (TFieldCursor<UProperty> It(UEveryRow::StaticClass()); It; ++It)
    {
        // Created anew for each property, so that every declaration starts from empty text.
        FStringOutputDevice Out;
        It->ExportCpp(Out, 0, 0);
        // Leaves out the flags named "Spare...", which only fill gaps between members.
        if (It->GetName()[0] != 'S' || It->GetName()[1] != 'p')
            Declarations.push_back(appToUtf8(*Out));
    }
    // ElementsAre also compares the order, so a member that is missing, added or moved fails the
    // test.
    EXPECT_THAT(Declarations,
                testing::ElementsAre("INT FExec", "BYTE Small", "BITFIELD bFirst:1", "BITFIELD bLast:1",
                                     "BITFIELD bOther:1", "BYTE Glow", "BYTE Bytes[2]", "FName Label",
                                     "FStringNoInit Text", "class UObject* Friend", "class UClass* Kind",
                                     "TArray<FString> Lines", "FSpark Pair[2]"));
    const UByteProperty* Glow = CastChecked<UByteProperty>(FindField(Class, TEXT("Glow")));
    // An ASSERT, because the next line dereferences Enum.
    ASSERT_TRUE(Glow->Enum);
    EXPECT_EQ(Glow->Enum->Names(GLOW_Bright), FName(TEXT("GLOW_Bright")));
    EXPECT_EQ(FindField(Class, TEXT("Small"))->Category, FName(TEXT("Looks")));
    EXPECT_TRUE(FindObject<UObject>(FindField(Class, TEXT("Lines")), TEXT("StrProperty0")));
    EXPECT_EQ(UEveryRow::StaticClass()->ClassFlags & (CLASS_Config | CLASS_Localized),
              CLASS_Config | CLASS_Localized);

    const auto FlagsOf = [&](const TCHAR* Name) { return Object->FindFunctionChecked(Name)->FunctionFlags; };
    // Compares all the flags, so an unexpected extra flag fails too.
    EXPECT_EQ(FlagsOf(TEXT("Rest")), FUNC_Native | FUNC_Latent);
    EXPECT_EQ(FlagsOf(TEXT("AllPackages")), FUNC_Native | FUNC_Iterator);
}

TEST_F(FClassTableTest, NativesTakeAndGiveWhatTheyDeclare)
{
    EXPECT_TRUE(Find(Nothing(), TEXT("Found")));
    EXPECT_EQ(Field<UObject*>(Object, TEXT("Found")), nullptr);
    EXPECT_EQ(Field<BYTE>(Object, TEXT("Index")), 7);
    // Any is declared as Object, which is wider than Package, so it can take the result.
    EXPECT_FALSE(Find(Int(2), TEXT("Any")));
    EXPECT_EQ(Field<UObject*>(Object, TEXT("Any")), UObject::GetTransientPackage());
    EXPECT_EQ(Field<BYTE>(Object, TEXT("Index")), 9);

    // The native function Find returns a package. Here its result goes to the script variable Other, which
    // can contain only classes. The call must fail with an error, and leave Other unchanged.
    GErrorHist[0] = 0;
    const std::string Error = Fatal([&] { Find(Int(2), TEXT("Other")); });
    EXPECT_THAT(Error, testing::HasSubstr("Package Transient where Class belongs"));
    EXPECT_THAT(appToUtf8(GErrorHist),
                testing::HasSubstr("UEveryRow::execFind <- (Script TestPackage.Script0 @ Function "));
    EXPECT_EQ(Field<UObject*>(Object, TEXT("Other")), nullptr);

    Object->Lines.AddItem(TEXT("one"));
    Object->Lines.AddItem(TEXT("two"));
    Object->Lines.AddItem(TEXT("one"));
    const auto Count = [&](const TCHAR* Array)
    {
        return ValueOf<INT>(Object, TEXT("int"),
                            Native(UEveryRow::NATIVE_CountLines, {Variable(Array), Str(TEXT("one"))}));
    };
    EXPECT_EQ(Count(TEXT("Lines")), 2);
    // Passing the array to the native must leave the original whole.
    EXPECT_EQ(Object->Lines.Num(), 3);
    EXPECT_THAT(Fatal([&] { Count(TEXT("Numbers")); }), testing::HasSubstr("where another array belongs"));

    // Counts with the same kind of cursor as AllPackages, so the test doesn't depend on how many
    // packages exist.
    INT Packages = 0;
    for (FObjectCursor It(UPackage::StaticClass()); It; ++It)
        Packages++;
    const auto CountPackages = [&](const TCHAR* Found)
    {
        Do(Object, ForEach(Native(UEveryRow::NATIVE_AllPackages, {Variable(Found)}),
                           Native(NATIVE_AddAdd_Int, {Variable(TEXT("Count"))})));
    };
    CountPackages(TEXT("Found"));
    EXPECT_EQ(Field<INT>(Object, TEXT("Count")), Packages);
    EXPECT_THAT(Fatal([&] { CountPackages(TEXT("Other")); }), testing::HasSubstr("where Class belongs"));
}

TEST_F(FClassTableTest, EventsReachScript)
{
    EXPECT_FALSE(Object->GetClass()->ProbeMask); // script doesn't override any event yet
    // The empty braces initialize what the record macros place before Heat.
    FSpark Spark{{}, 1.5f, GLOW_Dim};
    // No script function overrides Weigh yet, so the event gives 0.
    EXPECT_EQ(Object->eventWeigh(1, 1, Spark, TEXT("text"), NAME_None), 0.f);

    FFunctionBuilder Weigh(Class, TEXT("float Weigh(byte B, bool bC, out Spark S, string T, name N)"));
    const FCode Heat =
        Member(Weigh(TEXT("S")), FindField(FindObject<UStruct>(ANY_OUTER, TEXT("Spark")), TEXT("Heat")));
    // Copies the parameters to members of the object, where the test can read them after the call.
    // Only Heat of the struct S is written.
    Weigh.Finish(Let(Variable(TEXT("Label")), Weigh(TEXT("N"))) +
                 Let(Variable(TEXT("Text")), Weigh(TEXT("T"))) +
                 Let(Variable(TEXT("bOut")), Weigh(TEXT("bC"))) + Let(Heat, Float(2.5f)) +
                 Return(Convert(EX_ByteToFloat, Weigh(TEXT("B")))));
    FFunctionBuilder(Class, TEXT("void Timer()")).Finish(Let(Variable(TEXT("Count")), Int(5)));
    EXPECT_EQ(Object->eventWeigh(3, 1, Spark, TEXT("text"), NAME_Begin), 3.f);
    EXPECT_EQ(Spark.Heat, 2.5f);
    // The script didn't write Glow, so its old value must survive the trip into the script and
    // back.
    EXPECT_EQ(Spark.Glow, GLOW_Dim);
    EXPECT_EQ(Object->Label, FName(NAME_Begin));
    EXPECT_EQ(Object->Text, TEXT("text"));
    EXPECT_TRUE(Object->GetClass()->ProbeMask);
    Object->eventTimer();
    EXPECT_EQ(Field<INT>(Object, TEXT("Count")), 5);
}

TEST_F(FClassTableTest, FunctionsAnswerForThoseBelow)
{
    UClass* Base = DeclareClass(Package, TEXT("Base"), UObject::StaticClass());
    UClass* Heir = DeclareClass(Package, TEXT("Heir"), Base);
    // Heir already exists when Base gets its Timer, so the new probe bit must also reach existing
    // subclasses.
    FFunctionBuilder(Base, TEXT("void Timer()")).Finish(Stop());
    EXPECT_EQ(Heir->ProbeMask, Base->ProbeMask);
    // The comparison above would also hold if both masks were zero.
    EXPECT_TRUE(Heir->ProbeMask);

    // A function is replicated like the one that it overrides, whichever of the two is declared first
    UClass* Last = DeclareClass(Package, TEXT("Last"), Heir);
    FFunctionBuilder(Base, TEXT("void Tell()")).Finish();
    const UFunction* Early = FFunctionBuilder(Heir, TEXT("void Tell()")).Finish();
    // Comes between the two overrides: Early exists already and must be updated, while Late must
    // pick up the flags when it is declared.
    DeclareReplication(Base, Bool(1), {TEXT("Tell")}, 1);
    const UFunction* Late = FFunctionBuilder(Last, TEXT("void Tell()")).Finish();
    EXPECT_EQ(Early->FunctionFlags, FUNC_Net | FUNC_Reliable);
    EXPECT_EQ(Late->FunctionFlags, FUNC_Net | FUNC_Reliable);
}

// The compile-time checks that report a wrong member table
static_assert(IsDeclaredAs<UBOOL(UPackage*, FVector&)>("bool(Package P, out vector V)"));
// The FFrame parameter has no counterpart in the script declaration.
static_assert(IsDeclaredAs<void(FFrame&, std::optional<EGlow>)>("void(optional EGlow Glow)"));
static_assert(IsDeclaredAs<UObject*(const TArray<FVector>&)>("Object(array<vector> Path)"));
// From here on, each pair differs in one respect: a parameter too many or too few, its type,
// "out", "optional", the element type of an array, or the class of an object.
static_assert(!IsDeclaredAs<UBOOL(INT)>("bool()"));
static_assert(!IsDeclaredAs<UBOOL()>("bool(int A)"));
static_assert(!IsDeclaredAs<void(INT)>("void(byte A)"));
static_assert(!IsDeclaredAs<void(INT)>("void(out int A)"));
static_assert(!IsDeclaredAs<void(std::optional<INT>)>("void(int A)"));
static_assert(!IsDeclaredAs<void(const TArray<FVector>&)>("void(array<int> A)"));
static_assert(!IsDeclaredAs<void(UClass*)>("void(Object A)"));

// Makes a row for Count one-bit flags, starting at bit Bit of the word at offset Word.
constexpr FClassRow FlagAt(INT Word, INT Bit, INT Count = 1)
{
    return {FClassRow::Flags, nullptr, nullptr, nullptr, Word, 0, Count, Bit};
}
// Bit 0 and the 31 bits after it fill the 32-bit word at 44, so the next flag starts at bit 0 of
// 48. The empty row ends the table.
constexpr FClassRow GoodFlags[] = {FlagAt(44, 0), FlagAt(44, 1, 31), FlagAt(48, 0), {}};
// Bit 1 is skipped, so the word at 44 is reported.
constexpr FClassRow FlagLeftOut[] = {FlagAt(44, 0), FlagAt(44, 2), {}};
// The member already occupies the byte at 44, so no flag word can start there.
constexpr FClassRow FlagTooEarly[] = {
    {FClassRow::Member, nullptr, nullptr, nullptr, 44, 1}, FlagAt(44, 0), {}};
// Data that ends at 41 is followed by a flag word at 44, the next multiple of four.
static_assert(FindWrongFlag(GoodFlags, 41) == INDEX_NONE);
static_assert(FindWrongFlag(FlagLeftOut, 44) == 44);
static_assert(FindWrongFlag(FlagTooEarly, 44) == 44);

TEST_F(FClassTableTest, DefaultsReachTheClassesBelow)
{
    UClass* Base = DeclareClass(Package, TEXT("Base"), UObject::StaticClass(), {TEXT("string Text[2]")});
    UClass* Own = DeclareClass(Package, TEXT("Own"), Base);
    SetDefault(Own, TEXT("Text"), TEXT("own"));
    UClass* Heir = DeclareClass(Package, TEXT("Heir"), Base);
    // Heir was declared before this change and has no value of its own, so it must follow Base.
    // Own was set earlier and must keep its text.
    SetDefault(Base, TEXT("Text"), TEXT("new"));
    // Index 1 is the second element of Text, so the default must reach the whole array.
    EXPECT_EQ(Field<FString>(New(Base), TEXT("Text"), 1), TEXT("new"));
    EXPECT_EQ(Field<FString>(New(Heir), TEXT("Text"), 1), TEXT("new"));
    EXPECT_EQ(Field<FString>(New(Own), TEXT("Text"), 1), TEXT("own"));
}

// A class can't declare two functions of the same name. The second function would be created in the memory of
// the first one, and be added to the class's linked list of fields again. The list would then be circular.
TEST_F(FClassTableTest, NothingIsDeclaredTwice)
{
    UClass* Class = DeclareClass(Package, TEXT("Door"), UObject::StaticClass());
    const auto Declare = [&](const TCHAR* Function) { FFunctionBuilder(Class, Function).Finish(); };
    Declare(TEXT("void Open()"));
    Declare(TEXT("void Close()"));
    // The name alone counts: a different result type and parameters don't make it another
    // function. Open is also not the latest function, so comparing with the last one declared
    // wouldn't be enough.
    EXPECT_EQ(Fatal([&] { Declare(TEXT("int Open(int Width)")); }),
              "Function TestPackage.Door.Open is declared twice");
}
