// The interpreter runs most bytecode directly, and the rest through the table of native functions. These
// tests run random programs both ways and compare the results.

#include <random>
#include <sstream>

#include "KvScriptFixture.h"

// An operation for the random programs: a native function, or the conversion of a value to another type, such
// as IntToFloat. KvObjectNatives.h lists both kinds with their declarations.
struct FOperation
{
    INT Number;
    std::string Name, Declaration;

    UBOOL HasReturnType(const std::string& Type) const
    {
        return Declaration.substr(0, Declaration.find('(')) == Type;
    }

    // Returns the parameter types, such as "int", or "out int" if the parameter must be a variable.
    std::vector<std::string> GetParms() const
    {
        if (Number < EX_FirstNative) // a conversion, such as "IntToFloat"
            return {char(std::tolower(Name[0])) + Name.substr(1, Name.find("To") - 1)};
        std::vector<std::string> Parms;
        std::istringstream List(Declaration.substr(Declaration.find('(') + 1));
        for (std::string Parm; std::getline(List >> std::ws, Parm, ',');)
            if (Parm != ")")
                Parms.push_back(Parm.substr(0, Parm.rfind(' ')));
        return Parms;
    }
};

static const FOperation AllOperations[] = {
#define KV_NATIVE(Number, Name, Declaration) {Number, #Name, Declaration},
#include "Script/KvObjectNatives.h"
#undef KV_NATIVE
};

class FInterpreterTest : public FScriptTest
{
protected:
    FInterpreterTest()
    {
        for (const FOperation& Operation : AllOperations)
            if (Operation.Number >= EX_FirstConversion && Operation.Name.find("Rand") == std::string::npos)
                Operations.push_back(Operation);
        Class = DeclareClass(Package, TEXT("Walker"), UObject::StaticClass(),
                             {TEXT("int int0"),         TEXT("int int1"),       TEXT("float float0"),
                              TEXT("float float1"),     TEXT("bool bool0"),     TEXT("bool bool1"),
                              TEXT("byte byte0"),       TEXT("byte byte1"),     TEXT("name name0"),
                              TEXT("name name1"),       TEXT("string string0"), TEXT("string string1"),
                              TEXT("vector vector0"),   TEXT("vector vector1"), TEXT("rotator rotator0"),
                              TEXT("rotator rotator1"), TEXT("object object0"), TEXT("object object1"),
                              TEXT("Walker Other"),     TEXT("Walker Nobody"),  TEXT("array<string> Lines")});
    }

    INT Random(INT Count) { return INT(Generator() % DWORD(Count)); }
    FCode Named(const std::string& Name) { return (*Function)(appFromAnsi(Name.c_str())); }

    // Returns a random variable of a type: a member of this object or of another one, a local variable, an
    // array element or a struct member. It can also be a member of the object to which the variable Nobody
    // refers. Nobody is always None, so this access causes a warning.
    FCode Variable(const std::string& Type)
    {
        const FCode Own = Named(Type + (Random(2) ? "0" : "1"));
        switch (Random(8))
        {
        case 0: return In(Named("Other"), Own);
        case 1: return In(Named("Nobody"), Own);
        case 2: return Named(Type + "Local");
        case 3:
            if (Type == "string")
                return Element(Named("Lines"), Native(NATIVE_And_IntInt, {Value("int", 1), Int(7)}));
            if (Type == "float")
                return Member(Named("vector0"),
                              FindField(FindObject<UStruct>(ANY_OUTER, TEXT("Vector")), TEXT("Y")));
            [[fallthrough]];
        default: return Own;
        }
    }

    FCode Value(const std::string& Type, INT Depth)
    {
        if (Type == "int" && !Random(4))
            return Random(2) ? Int(Random(9) - 2) : FCode(EX_IntConstByte).Put(BYTE(Random(9)));
        if (Type == "int" && !Random(9) && Previous != NAME_None)
            return Call(Previous, {Value("int", 0), Variable("string")}, sizeof(INT));
        if (!Depth || !Random(3))
            return Variable(Type == "class" ? "object" : Type);

        std::vector<const FOperation*> Fitting;
        for (const FOperation& Operation : Operations)
            if (Operation.HasReturnType(Type))
                Fitting.push_back(&Operation);
        if (Fitting.empty())
            return Variable(Type == "class" ? "object" : Type);
        const FOperation& Operation = *Fitting[Random(INT(Fitting.size()))];
        if (Operation.Number == NATIVE_AndAnd_BoolBool)
            return And(Value(Type, Depth - 1), Value(Type, Depth - 1));
        if (Operation.Number == NATIVE_OrOr_BoolBool)
            return Or(Value(Type, Depth - 1), Value(Type, Depth - 1));
        FCode Parms;
        for (const std::string& Parm : Operation.GetParms())
            Parms.Put(Parm.starts_with("out ") ? Variable(Parm.substr(4))
                                               : Value(Parm.substr(Parm.rfind(' ') + 1), Depth - 1));
        return Operation.Number < EX_FirstNative ? Convert(EExprToken(Operation.Number), Parms)
                                                 : Native(Operation.Number, {Parms});
    }

    FCode Statements(INT Depth)
    {
        static constexpr const char* Types[] = {"int",    "float",  "bool",   "byte",   "name",
                                                "object", "string", "vector", "rotator"};
        FCode Result;
        for (INT Left = Random(5); Left >= 0; Left--)
        {
            const std::string Type = Types[Random(std::size(Types))];
            const INT Kind = Random(8);
            if (Kind == 0 && Depth)
                Result.Put(If(Value("bool", 3), Statements(Depth - 1), Statements(Depth - 1)));
            else if (Kind == 1 && Depth)
            {
                const FCode Turn = Named("Turn"), Next = Native(NATIVE_AddAdd_Int, {Turn});
                Result.Put(Random(2)
                               ? While(Native(NATIVE_Less_IntInt, {Next, Int(3)}), Statements(Depth - 1))
                               : While(Native(NATIVE_Less_IntInt, {Turn, Int(Random(9))}),
                                       Statements(Depth - 1) + Next));
            }
            else if (Kind < 4)
                Result.Put(Value(Type, 3));
            else
                Result.Put(Let(Variable(Type), Value(Type, 3)));
        }
        return Result;
    }

    void MakeFunction(const TCHAR* Name)
    {
        FFunctionBuilder Builder(
            Class, *FString::Printf(TEXT("int %s(int intLocal, out string stringLocal)"), Name));
        for (const TCHAR* Local : {TEXT("int Turn"), TEXT("float floatLocal"), TEXT("bool boolLocal"),
                                   TEXT("byte byteLocal"), TEXT("name nameLocal"), TEXT("object objectLocal"),
                                   TEXT("vector vectorLocal"), TEXT("rotator rotatorLocal")})
            Builder.Local(Local);
        Function = &Builder;
        Builder.Finish(Statements(2) + Return(Value("int", 3)));
        Previous = Name;
    }

    // Runs a function. Returns everything that it could change, as text: the members of two objects, its
    // result and the warnings.
    std::string RunFunction(const TCHAR* Name)
    {
        UObject* Walker = UObject::StaticConstructObject(Class, Package, TEXT("Here"));
        UObject* Other = UObject::StaticConstructObject(Class, Package, TEXT("There"));
        Field<UObject*>(Walker, TEXT("Other")) = Field<UObject*>(Walker, TEXT("object1")) = Other;
        Field<FLOAT>(Walker, TEXT("float1")) = 2.5f;
        Field<FString>(Walker, TEXT("string1")) = TEXT("Text");
        struct
        {
            INT Parm;
            FString Text;
            INT Result;
        } Parms = {3, {}, 0};
        GInitRunaway();
        Run(Walker, Name, Parms);

        FString Result = FString::Printf(TEXT("%s %i\n"), *Parms.Text, Parms.Result);
        for (UObject* Object : {Walker, Other})
            for (TFieldCursor<UProperty> It(Class); It && It->GetOuter() == Class; ++It)
            {
                Result += FString::Printf(TEXT("%s="), It->GetName());
                It->ExportTextItem(Result, reinterpret_cast<BYTE*>(Object) + It->Offset, nullptr, 0);
                Result += TEXT("\n");
            }
        std::string Text = appToUtf8(*Result);
        // Removes the minus sign of invalid numbers (NaN). The sign has no meaning, and the two ways of
        // running a program can give different ones.
        for (size_t Nan; (Nan = Text.find("-nan")) != std::string::npos;)
            Text.erase(Nan, 1);
        for (const std::string& Warning : TakeWarnings())
            Text += Warning + "\n";
        return Text;
    }

    std::mt19937 Generator;
    std::vector<FOperation> Operations;
    const FFunctionBuilder* Function = nullptr;
    FName Previous = NAME_None; // the last function that was made: the next one may call it
};

TEST_F(FInterpreterTest, RandomPrograms)
{
    constexpr INT Count = 120;
    const auto NameOf = [](INT i) { return FString::Printf(TEXT("Walk%i"), i); };
    std::vector<std::string> Results;
    for (INT i = 0; i < Count; i++)
    {
        if (i % 4 == 0)
            Previous = NAME_None;
        MakeFunction(*NameOf(i));
        Results.push_back(RunFunction(*NameOf(i)));
    }
    // Until now, the interpreter has run most bytecode directly. Replacing the handler of any token switches
    // this off, even if the new handler is the same. From here on, all bytecode runs through the table of
    // native functions, and must give the same results as before.
    GRegisterNative(EX_Nothing, GNatives[EX_Nothing]);
    for (INT i = 0; i < Count; i++)
        EXPECT_EQ(Results[i], RunFunction(*NameOf(i))) << i;
}
