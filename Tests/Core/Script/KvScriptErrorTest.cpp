// Runs bytecode that no compiler would make. It must end in a script error, and never access memory that
// doesn't belong to its variables.

#include "KvScriptFixture.h"
#include "Script/KvServerScript.h"

// Assembles bytecode by hand, runs it on small test objects and compares the text of the fatal
// error that ends it. The constructor prepares a class with variables of many kinds, an object of
// it that refers to itself, an unrelated class, and a function whose body contradicts its declared
// result. Tests with many cases keep them in a table of code and expected error, and the cases of
// one test run in order on the same object, so what one case stores is visible to the next.
// Several tests also run valid code, to show that the checks don't refuse too much.
class FScriptErrorTest : public FScriptTest
{
protected:
    FScriptErrorTest()
    {
        // Tag must exist before the class below, which has a member of this type. It also serves
        // as a second struct type that a vector must not be mistaken for.
        DeclareStruct(UObject::StaticClass(), TEXT("Tag"), TEXT("string Text"));
        Class = DeclareClass(Package, TEXT("Victim"), UObject::StaticClass(),
                             {TEXT("int X"), TEXT("string Text"), TEXT("byte Small"), TEXT("vector Spot"),
                              TEXT("Tag Label"), TEXT("array<int> Numbers"), TEXT("array<string> Texts"),
                              TEXT("int Four[4]"), TEXT("object Other")});
        // Large takes 1000 * 4 = 4000 bytes, so Far lies far behind the few variables of a Victim.
        // Reading Far in a Victim without a check would leave the object's memory.
        Stranger = DeclareClass(Package, TEXT("Stranger"), UObject::StaticClass(),
                                {TEXT("int Large[1000]"), TEXT("int Far")});
        Victim = New(Class);
        // The object refers to itself so that code which goes through Other finds an object there,
        // and its member expression is really evaluated.
        Field<UObject*>(Victim, TEXT("Other")) = Victim;
        // Value is optional, so a call with the string alone is complete and reaches the body,
        // where the wrong result is found.
        FFunctionBuilder(Class, TEXT("int Take(string Text, optional int Value)"))
            .Finish(Return(Str(TEXT("wrong"))));
    }

    // Runs the code on Victim and returns the error. A text that begins with "Vict" loses
    // everything up to and including its first ") ", so that the tables need only the message
    // behind it. Any other text is returned whole.
    std::string ErrorOf(const FCode& Code)
    {
        const std::string Text = Fatal([&] { Do(Victim, Code); });
        return Text.substr(0, 4) == "Vict" ? Text.substr(Text.find(") ") + 2) : Text;
    }

    UClass* Stranger;
    UObject* Victim;
};

// Each value must have the type that its place demands, whether it comes from a constant, a
// variable, a native function or a script function. An element type counts as well: Spot and Label
// are both structs, and Numbers and Texts both dynamic arrays, yet neither pair may be mixed. The
// message names only the kind, hence "struct where struct belongs".
TEST_F(FScriptErrorTest, WrongTypes)
{
    // The number 0x41414141 would pass for a pointer if it were taken for a string. Three
    // parameters for Take must fail before its body runs, because the body would cause the error
    // about its result instead.
    const struct
    {
        FCode Code;
        const char* Error;
    } Cases[] = {
        {Let(Variable(TEXT("X")), Str(TEXT("text"))), "Type mismatch: string where number belongs"},
        {Let(Variable(TEXT("Text")), Int(0x41414141)), "Type mismatch: number where string belongs"},
        {Let(Variable(TEXT("Text")), Native(NATIVE_Add_IntInt, {Int(1), Int(2)})),
         "Type mismatch: number where string belongs"},
        {Let(Variable(TEXT("Text")), FCode(EX_ExtendedNative).Put(Int(1))),
         "Type mismatch: number where string belongs"},
        {Let(Variable(TEXT("Small")), Int(1)), "Type mismatch: number where byte belongs"},
        {Let(Variable(TEXT("Other")), Int(1)), "Type mismatch: number where object belongs"},
        {Let(Variable(TEXT("Spot")), Variable(TEXT("Label"))), "Type mismatch: struct where struct belongs"},
        {Let(Variable(TEXT("Numbers")), Variable(TEXT("Texts"))),
         "Type mismatch: dynamic array where dynamic array belongs"},
        {Let(Variable(TEXT("X")), Variable(TEXT("Four"))), "Type mismatch: array where number belongs"},
        {Native(NATIVE_Add_IntInt, {Variable(TEXT("Text")), Int(2)}),
         "Type mismatch: string where number belongs"},
        {Native(NATIVE_AddEqual_IntInt, {Variable(TEXT("Text")), Int(2)}),
         "Type mismatch: string where number belongs"},
        {Call(TEXT("Take"), {Int(5)}), "Type mismatch: number where string belongs"},
        // the parameter is correct, but Take returns a string although it is declared to return an int
        {Call(TEXT("Take"), {Str(TEXT(""))}), "Type mismatch: string where number belongs"},
        {Call(TEXT("Take"), {Str(TEXT("")), Int(1), Int(2)}), "Too many parameters"},
        {Native(NATIVE_Add_IntInt, {Int(1), Int(2), Int(3)}), "Too many parameters"},
        {Switch(Variable(TEXT("Text")), {{Int(0), {}}}), "Type mismatch: a string switch over another type"},
        {Equal(FindObject<UStruct>(ANY_OUTER, TEXT("Tag")), Variable(TEXT("Spot")), Variable(TEXT("Spot"))),
         "Type mismatch: no Tag to compare"},
    };
    for (const auto& Case : Cases)
        EXPECT_EQ(ErrorOf(Case.Code), Case.Error);
}

// A property may be used only on an object, struct or function call that really contains it, and a
// native function only if a loaded class declares it and the object is of that class.
TEST_F(FScriptErrorTest, WrongOwners)
{
    UProperty* Far = FindField(Stranger, TEXT("Far"));
    // Its first parameter exists only while Take itself runs. The case below uses it from other
    // code, whose local memory has a different layout.
    UFunction* Take = Victim->FindFunctionChecked(TEXT("Take"));
    // Text is a string inside of Tag. Asked of a vector or a rotator, it would make a string out
    // of their three numbers.
    UProperty* Text = FindField(FindObject<UStruct>(ANY_OUTER, TEXT("Tag")), TEXT("Text"));
    // The number now has C++ code behind it, but this alone must not make it callable: the cases
    // with 3002 expect an error even so.
    GRegisterNative(3002, &TNativeFunc<&UObject::execSelf>::Call);
    DeclareNative(Victim->GetClass(), 3002, TEXT("Forged"),
                  TEXT("int()")); // a mistake: only native classes can declare native functions
    // A reference of 0 stands for a property, function or struct that is null. Native 4000 is
    // 0xFA0, which the code holds as the two bytes 6F A0, and the error names the second one, A0.
    const struct
    {
        FCode Code;
        const char* Error;
    } Cases[] = {
        {Var(Far), "IntProperty TestPackage.Stranger.Far doesn't belong here"},
        {In(Variable(TEXT("Other")), Var(Far)), "IntProperty TestPackage.Stranger.Far doesn't belong here"},
        {DefaultVar(Far), "IntProperty TestPackage.Stranger.Far doesn't belong here"},
        {Var(Take->Parms(0)), "StrProperty TestPackage.Victim.Take.Text doesn't belong here"},
        {Member(Variable(TEXT("Spot")), Text), "StrProperty Core.Object.Tag.Text doesn't belong here"},
        {Member(Rotator(1, 2, 3), Text), "StrProperty Core.Object.Tag.Text doesn't belong here"},
        {FCode(EX_LocalVariable).Put<INT>(0), "No property"},
        {FCode(EX_FinalFunction).Put<INT>(0).Put<BYTE>(EX_EndFunctionParms), "No function"},
        {FCode(EX_StructCmpEq).Put<INT>(0).Put(Int(1)).Put(Int(1)), "No struct"},
        {FCode(EX_Skip), "Unknown code token 18"},
        {FCode(0x5F), "Unknown code token 5F"},
        {Native(4000, {}), "Unknown code token A0"},
        {Native(NATIVE_Add_IntInt, {Native(3002, {}), Int(1)}), "No loaded class declares native 3002"},
        {Native(NATIVE_Add_IntInt, {Call(TEXT("Forged"), {}), Int(1)}),
         "No loaded class declares native 3002"},
        {Let(Element(Variable(TEXT("Texts")), Int(0)), Native(3002, {})),
         "Type mismatch: none where string belongs"},
        {Native(256, {Float(1)}), "A native function of Sleeper was called on Victim TestPackage.Victim0"},
    };
    for (const auto& Case : Cases)
        EXPECT_EQ(ErrorOf(Case.Code), Case.Error);
}

// Script must not change "native const" members, on which C++ code relies, whatever kind of expression it
// uses.
TEST_F(FScriptErrorTest, MembersOfNativeCode)
{
    // This variable hides the function Native of the assembler, which is why the cases below write
    // KvCode::Native in full.
    UClass* Native = DeclareClass(Package, TEXT("Device"), Class,
                                  {TEXT("native const int Handle"), TEXT("native const int Handles[2]"),
                                   TEXT("native const vector Place"), TEXT("native const bool bOpen")});
    UObject* Device = New(Native);
    // As with Victim, the reference to itself lets the second case reach Handle through another
    // expression than the object's own variable.
    Field<UObject*>(Device, TEXT("Other")) = Device;
    const auto Own = [&](const TCHAR* Name) { return Var(FindField(Native, Name)); };
    UProperty* Y = FindField(FindObject<UStruct>(ANY_OUTER, TEXT("Vector")), TEXT("Y"));
    // Fill only assigns its own out parameter, which is legal. The fault lies in the call that
    // hands it Handle, as the assignment would then reach the constant member.
    FFunctionBuilder Take(Native, TEXT("void Fill(out int Value)"));
    Take.Finish(Let(Take(TEXT("Value")), Int(1)));
    // Each case takes another way to the memory: directly, through an object, through the
    // defaults, as an array element, as a struct member, as a bool, by an operator that changes
    // its operand, and as an out parameter. The increment is tried both as a statement and as an
    // operand.
    const FCode Cases[] = {
        Let(Own(TEXT("Handle")), Int(1)),
        Let(In(Variable(TEXT("Other")), Own(TEXT("Handle"))), Int(1)),
        Let(DefaultVar(FindField(Native, TEXT("Handle"))), Int(1)),
        Let(Element(Own(TEXT("Handles")), Int(1)), Int(1)),
        Let(Member(Own(TEXT("Place")), Y), Float(1)),
        Let(Own(TEXT("bOpen")), Bool(1)),
        KvCode::Native(NATIVE_AddAdd_Int, {Own(TEXT("Handle"))}),
        KvCode::Native(NATIVE_Add_IntInt, {KvCode::Native(NATIVE_AddAdd_Int, {Own(TEXT("Handle"))}), Int(1)}),
        Call(TEXT("Fill"), {Own(TEXT("Handle"))}),
    };
    for (const FCode& Case : Cases)
        EXPECT_THAT(Fatal([&] { Do(Device, Case); }), testing::EndsWith("can't be changed")) << &Case - Cases;
    // Reading the member is still allowed, and its value shows that no case wrote to it before the
    // error was raised.
    EXPECT_EQ(ValueOf<INT>(Device, TEXT("int"), Own(TEXT("Handle"))), 0);
}

// Script that was downloaded from a server must not change const members and settings of installed classes,
// even with bytecode that no compiler makes.
TEST_F(FScriptErrorTest, DownloadedScriptCantChangeConstMembers)
{
    UClass* Device = DeclareClass(
        Package, TEXT("Device"), Class,
        {TEXT("const int Size"), TEXT("const string Label"), TEXT("config int Speed"), TEXT("int Weight")});
    UPackage* Downloaded = UObject::CreatePackage(nullptr, TEXT("Downloaded"));
    // The flag on the package is what separates Guest from Device, whose package doesn't get it.
    // The restrictions below apply to code of Guest's class.
    Downloaded->PackageFlags |= PKG_Downloaded;
    UClass* Guest = DeclareClass(Downloaded, TEXT("Guest"), Device, {TEXT("const int Own")});
    UObject* Object = New(Guest);
    // Looks the name up from Guest, which also finds the variables that it inherits from Device.
    // The name hides the function Member of the assembler.
    const auto Member = [&](const TCHAR* Name) { return Var(FindField(Guest, Name)); };
    const FCode Defaults = KvCode::Object(Device);
    // The first three cases change const members that Guest inherits from an installed class. The
    // other three change the setting Speed in Device's default object, the last one by taking Self
    // there and then using the variable as an ordinary one of that object.
    const FCode Cases[] = {
        Let(Member(TEXT("Size")), Int(1)),
        Let(Member(TEXT("Label")), Str(TEXT("x"))),
        KvCode::Native(NATIVE_AddAdd_Int, {Member(TEXT("Size"))}),
        Let(InDefaults(Defaults, DefaultVar(FindField(Device, TEXT("Speed")))), Int(1)),
        Let(InDefaults(Defaults, Member(TEXT("Speed"))), Int(1)),
        Let(In(InDefaults(Defaults, Self()), Member(TEXT("Speed"))), Int(1)),
    };
    for (const FCode& Case : Cases)
        EXPECT_THAT(Fatal([&] { Do(Object, Case); }), testing::EndsWith("can't be changed")) << &Case - Cases;
    // The counterpart of the cases above: the same setting may be changed in the script's own
    // object, and a const member that the downloaded class declares itself may be changed too.
    Do(Object, Let(Member(TEXT("Speed")), Int(5)) + Let(Member(TEXT("Own")), Int(6)));
    EXPECT_EQ(Field<INT>(Object, TEXT("Speed")), 5);
    EXPECT_EQ(Field<INT>(Object, TEXT("Own")), 6);
    // Script of installed packages may change const members, because some old packages do so.
    Do(New(Device), Let(Member(TEXT("Size")), Int(1)));

    // Downloaded script can't change the default values of installed classes: the changes would remain after
    // the player has left the server.
    const FCode Weight = DefaultVar(FindField(Device, TEXT("Weight")));
    // The first assignment causes no error, unlike that to a setting, but has no effect: Device
    // keeps 0. The second runs on an object of Guest and so changes Guest's defaults to 2.
    Do(Object, Let(InDefaults(Defaults, Weight), Int(1)) + Let(Weight, Int(2)));
    EXPECT_EQ(Field<INT>(Device->GetDefaultObject(), TEXT("Weight")), 0);
    EXPECT_EQ(Field<INT>(Guest->GetDefaultObject(), TEXT("Weight")), 2);
    // The same expression does change Device's defaults if the code belongs to an installed class,
    // so the protection depends on whose code runs.
    Do(New(Device), Let(Weight, Int(3)));
    EXPECT_EQ(Field<INT>(Device->GetDefaultObject(), TEXT("Weight")), 3);
}

// A variable never gets an object of a class that it isn't declared for: not by assignment, as a parameter or
// as a result.
TEST_F(FScriptErrorTest, ObjectsOfWrongClass)
{
    DeclareProperty(Stranger, TEXT("Victim Friend"));
    UClass* Guest = DeclareClass(Package, TEXT("Guest"), Class,
                                 {TEXT("Victim Friend"), TEXT("Stranger Enemy"), TEXT("class<Victim> Kind")});
    UObject* Object = New(Guest);
    // Other is declared as a plain object and takes any class, while Friend, Enemy and Kind are
    // limited to the class in their declaration.
    const FCode Friend = Var(FindField(Guest, TEXT("Friend"))), Enemy = Var(FindField(Guest, TEXT("Enemy"))),
                Kind = Var(FindField(Guest, TEXT("Kind"))), Other = Var(FindField(Class, TEXT("Other")));
    Field<UObject*>(Object, TEXT("Enemy")) = New(Stranger);
    // Storing a Stranger in Result is fine, as that is declared as Object. Only the return value
    // breaks the declaration.
    FFunctionBuilder Take(Guest, TEXT("Victim Meet(Victim Who, out Object Result)"));
    Take.Finish(Let(Take(TEXT("Result")), Enemy) + Return(Enemy));

    const char* Wrong = "Stranger0 where Victim belongs";
    // The order matters: one case stores the Stranger in Other, and the next assigns Other to
    // Friend. It must fail because of the object that Other holds at that time, not because of
    // Other's declared type. Self is accepted for Friend, and Guest for Kind, because Guest
    // derives from Victim.
    const struct
    {
        FCode Code;
        const char* Error;
    } Cases[] = {
        {Let(Friend, Self()), "(none)"},
        {Let(Friend, Enemy), Wrong},
        {Call(TEXT("Meet"), {Enemy}), Wrong},
        // the parameter None is allowed, but Meet returns an object of class Stranger although it is declared
        // to return a Victim
        {Call(TEXT("Meet"), {KvCode::Object(nullptr)}), Wrong},
        {Let(Other, Enemy), "(none)"},
        {Let(Friend, Other), Wrong},
        {Let(Kind, KvCode::Object(Guest)), "(none)"},
        {Let(Kind, KvCode::Object(Stranger)), "Class TestPackage.Stranger where Victim belongs"},
    };
    for (const auto& Case : Cases)
        EXPECT_THAT(Fatal([&] { Do(Object, Case.Code); }), testing::EndsWith(Case.Error));
}

// Native code passes the parameters of an event in a struct. If script overrides the event with more
// parameters, the call is refused, as it would read beyond the struct.
TEST_F(FScriptErrorTest, EventsWithOtherParameters)
{
    UClass* Child = DeclareClass(Package, TEXT("Child"), Class);
    FFunctionBuilder(Child, TEXT("int Take(string Text, int Value, int More)")).Finish();
    // Laid out like the parameters of Victim's Take, with the result last. In Child, More would
    // take the place of Result, and the result would lie behind the struct.
    struct
    {
        FString Text;
        INT Value, Result;
    } Parms = {};
    EXPECT_THAT(Fatal([&] { Run(New(Child), TEXT("Take"), Parms); }),
                testing::EndsWith("Take takes other parameters than Function TestPackage.Victim.Take"));

    UClass* Mixed = DeclareClass(Package, TEXT("Mixed"), Class);
    UFunction* Function = FFunctionBuilder(Mixed, TEXT("int Take(string Text, int Value)")).Finish();
    // Number, types and total size of the parameters still agree after this swap, as both are
    // ints. Only the offsets differ, so the check must compare these too; otherwise the result
    // would be written over Value.
    std::swap(FindField(Function, TEXT("Value"))->Offset, Function->ReturnProperty->Offset);
    EXPECT_THAT(Fatal([&] { Run(New(Mixed), TEXT("Take"), Parms); }),
                testing::HasSubstr("takes other parameters"));
}

// Bytecode must cause an error if it uses a property that isn't in its class's list of fields, because such a
// property has no offset.
TEST_F(FScriptErrorTest, PropertiesWithoutAnOffset)
{
    // Its outer is Class, so a check that looks only at the outer would accept it. Creating the
    // object doesn't enter it into the class's list of fields.
    UIntProperty* Lost = new (Class, TEXT("Lost"), RF_Public) UIntProperty;
    // The property is used once as the target and once as the source, since writing and reading
    // must both be refused.
    for (const FCode& Code : {Let(Var(Lost), Int(7)), Let(Variable(TEXT("X")), Var(Lost))})
        EXPECT_THAT(Fatal([&] { Do(Victim, Code); }), testing::EndsWith("Victim.Lost doesn't belong here"));
}

// The class declares a native function without its return value: the call must then discard the value.
TEST_F(FScriptErrorTest, NativesDeclaredWithoutTheirValue)
{
    UClass* Root = UObject::StaticClass();
    // Declared in UObject because only native classes can declare native functions. The C++
    // function still produces a string, though the declaration leaves no place for one.
    DeclareNative(Root, INDEX_NONE, TEXT("GetPropertyText"), TEXT("void(string PropName)"));
    EXPECT_EQ(Fatal([&] { Do(Victim, Call(TEXT("GetPropertyText"), {Str(TEXT("X"))})); }), "(none)");
}

// The function calls itself from deep inside of a nested expression, so that the C++ stack grows fast.
TEST_F(FScriptErrorTest, DeepExpressionsInDeepCalls)
{
    // The innermost operand calls Dig again, so each script call adds 900 nested expressions to
    // the C++ stack. The limit of 250 calls alone would allow 250 * 900 = 225000 of them, so the
    // depth of the stack needs a limit of its own.
    FFunctionBuilder Dig(Class, TEXT("int Dig()"));
    FCode Deep = Call(TEXT("Dig"), {}, 4);
    for (INT i = 0; i < 900; i++)
        Deep = Native(NATIVE_Max, {Int(1), Deep});
    Dig.Finish(Return(Deep));
    INT Result = 0;
    GInitRunaway();
    // Either limit may be reached first, depending on how much stack each level takes. Both are a
    // proper end; a crash is not.
    EXPECT_THAT(
        Fatal([&] { Run(Victim, TEXT("Dig"), Result); }),
        testing::AnyOf(testing::EndsWith("nested too deep"), testing::EndsWith("(250 calls) detected")));
}

TEST_F(FScriptErrorTest, FunctionsWithoutAnEnd)
{
    FFunctionBuilder Open(Class, TEXT("int Open()"));
    UFunction* Function = Open.Finish();
    // Replaces the function's code with one assignment and no return. Running on behind it ends in
    // the same error as a local variable with a null reference.
    Let(Variable(TEXT("X")), Int(1)).Store(Function);
    INT Result = 3;
    EXPECT_THAT(Fatal([&] { Run(Victim, TEXT("Open"), Result); }), testing::EndsWith("No property"));
    // An empty script, on the other hand, is valid: nothing runs, and the result keeps the 3 that
    // the caller put there.
    FCode().Store(Function);
    Run(Victim, TEXT("Open"), Result);
    EXPECT_EQ(Result, 3);

    // 130 is 0x82, the token of "and", whose second operand must stand behind a skip. Call passes
    // both operands as ordinary parameters, without the skip.
    UFunction* Both = FFunctionBuilder(Class, TEXT("native(130) bool Both(bool A, bool B)")).Finish();
    EXPECT_EQ(ErrorOf(Call(Both, {Bool(1), Bool(0)})), "An operator lacks its second operand");

    FFunctionBuilder(Class, TEXT("native void Unbound()")).Finish();
    EXPECT_EQ(ErrorOf(Call(TEXT("Unbound"), {})), "Function TestPackage.Victim.Unbound has no native code");
}

// Structs of any size can be discarded, passed and returned.
TEST_F(FScriptErrorTest, LargeValues)
{
    // The ints alone take 2000 * 4 = 8000 bytes. The strings own memory, so each copy of the
    // struct must copy and free them one by one.
    DeclareStruct(UObject::StaticClass(), TEXT("Large"), TEXT("int Data[2000], string Texts[100]"));
    DeclareProperty(Stranger, TEXT("Large Block"));
    UClass* Owner = DeclareClass(Package, TEXT("Owner"), UObject::StaticClass(), {TEXT("Large Block")});
    UObject* Object = New(Owner);
    const FCode Block = Var(FindField(Owner, TEXT("Block")));
    FFunctionBuilder Copy(Owner, TEXT("Large Copy(Large From)"));
    Copy.Finish(Return(Copy(TEXT("From"))));
    Field<INT>(Object, TEXT("Block")) = 77;
    // The strings begin 2000 ints behind the start of the block. The last one is set, so that a
    // copy which stops early is noticed.
    reinterpret_cast<FString*>(&Field<INT>(Object, TEXT("Block")) + 2000)[99] = TEXT("the last one");
    // The first call discards its result. The second passes the result of one call as the
    // parameter of another, and then overwrites the variable that all of it was copied from.
    FFunctionBuilder(Owner, TEXT("void Test()"))
        .Finish(Call(TEXT("Copy"), {Block}) + Let(Block, Call(TEXT("Copy"), {Call(TEXT("Copy"), {Block})})));
    Run(Object, TEXT("Test"));
    EXPECT_EQ(Field<INT>(Object, TEXT("Block")), 77);
    EXPECT_EQ(reinterpret_cast<FString*>(&Field<INT>(Object, TEXT("Block")) + 2000)[99],
              TEXT("the last one"));
}
