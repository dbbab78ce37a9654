// Verifying loaded bytecode: finding the end of each expression, and refusing invalid code.

#include "KvPropertyFixture.h"
#include "Script/KvAssembler.h"

using testing::HasSubstr;

// Bytecode, written byte by byte
struct FBytecode : std::string
{
    // Takes INTs so that numbers, characters and variables can stand in one list; each is cut to
    // its low byte, so 0xFF is fine but 256 would become 0.
    FBytecode(std::initializer_list<INT> Bytes)
    {
        for (const INT Byte : Bytes)
            push_back(char(Byte));
    }
    // Appends the address itself, as bytecode in memory holds it. The lengths and offsets in these
    // tests count 4 bytes for it.
    FBytecode& Reference(const void* Object)
    {
        append(reinterpret_cast<const char*>(&Object), sizeof(Object));
        return *this;
    }
    // The first operand is taken by value, so pieces such as Return can be used in many scripts
    // without being changed.
    friend FBytecode operator+(FBytecode First, const FBytecode& Next)
    {
        First.append(Next);
        return First;
    }
};

class FScriptVerifyTest : public FPropertyTest
{
protected:
    FScriptVerifyTest()
    {
        Class = DeclareClass(Package, TEXT("Thing"), UObject::StaticClass(), {TEXT("int Number")});
        // This code is only a valid start; the tests overwrite it by Store.
        Function = FFunctionBuilder(Class, TEXT("void Run()")).Finish(KvCode::Return());
        State = DeclareState(Class, TEXT("Flying"));
    }
    // Copies exactly the given bytes and adds no end, so that a script may also break off in the
    // middle of an expression.
    static void Store(UStruct* Struct, const FBytecode& Script)
    {
        Struct->AllocateScript(INT(Script.size()));
        std::memcpy(Struct->Script.GetData(), Script.data(), Script.size());
    }

    UClass* Class;
    UFunction* Function;
    UState* State;
};

// The token, three little-endian numbers and a text: 1 + 4 + 4 + 4 + 2 = 15 bytes. The first
// number, 100, is what tells it from other code that begins with 0x38.
static const FBytecode DebugInfo = {0x38, 100, 0, 0, 0, 1, 0, 0, 0, 2, 0, 0, 0, 'x', 0};

TEST_F(FScriptVerifyTest, AnExpressionEndsWhereItsLastOperandDoes)
{
    // Returns the offset at which the first expression ends. Most scripts continue with a return,
    // so that reading too far would give a larger number.
    const auto Length = [&](UStruct* Struct, const FBytecode& Script)
    {
        Store(Struct, Script);
        FArchive Ar;
        INT iCode = 0;
        Struct->SerializeExpr(iCode, Ar);
        return iCode;
    };
    const FBytecode Return = {0x04, 0x0B};
    FBytecode OtherDebugInfo = DebugInfo;
    // With 99 in place of 100, the same bytes are no debug information, and the call before them
    // ends without them.
    OtherDebugInfo[1] = 99;

    // One token, two characters of 2 bytes and a zero of 2 bytes make 7. The single zero bytes
    // inside the characters must not end the text.
    EXPECT_EQ(Length(Function, FBytecode{0x34, 'a', 0, 'b', 0, 0, 0} + Return), 7) << "16-bit text";
    EXPECT_EQ(Length(Function, FBytecode{0x0A, 0xFF, 0xFF} + Return), 3) << "default case";
    // A case has an offset of 2 bytes and then its value, here 1 byte: 1 + 2 + 1 = 4. The default
    // case above, with the offset 0xFFFF, has no value and ends after 3.
    EXPECT_EQ(Length(Function, FBytecode{0x0A, 5, 0, 0x25} + Return), 4) << "another case";
    EXPECT_EQ(Length(Function, FBytecode{0x2D, 0x01}.Reference(nullptr) + Return), 6)
        << "a boolean and its variable";
    // Tokens from 0x60 on hold the high part of a native's number: (0x64 - 0x60) * 256 + 9 = 1033.
    EXPECT_EQ(Length(Function, FBytecode{0x64, 0x09, 0x16} + Return), 3) << "native 1033";
    // Looking for debug information behind a call must not read beyond the end of the script.
    EXPECT_EQ(Length(Function, FBytecode{0xFF, 0x16}), 2) << "a call ends the script";
    // Debug information behind a call belongs to it: 2 + 15 = 17.
    EXPECT_EQ(Length(Function, FBytecode{0x82, 0x16} + DebugInfo + Return), 17);
    EXPECT_EQ(Length(Function, FBytecode{0x82, 0x16} + OtherDebugInfo + Return), 2);

    // The package, class and function names matter here: in this one function, debug information
    // isn't counted as part of a call of 0x82, though it still is for 0x83.
    UPackage* Engine = UObject::CreatePackage(nullptr, TEXT("Engine"));
    UClass* Teleporter = DeclareClass(Engine, TEXT("Teleporter"), UObject::StaticClass());
    UFunction* Special =
        FFunctionBuilder(Teleporter, TEXT("void SpecialHandling()")).Finish(KvCode::Return());
    EXPECT_EQ(Length(Special, FBytecode{0x82, 0x16} + DebugInfo + Return), 2);
    EXPECT_EQ(Length(Special, FBytecode{0x83, 0x16} + DebugInfo + Return), 17);
}

TEST_F(FScriptVerifyTest, WhatCouldNotRunSafelyIsRefused)
{
    const FBytecode Return = {0x04, 0x0B};
    // 1 + 4 + 1 = 6 bytes, the length that the valid contexts below skip.
    const FBytecode Call = FBytecode{0x1B}.Reference(nullptr) + FBytecode{0x16};
    const FBytecode Zero = {0x25};
    // Length is the number of bytes to skip if there is no object. It must lead to the end of the
    // member expression, either before or behind its debug information: 6 or 6 + 15 = 21.
    const auto Context = [&](INT Length, const FBytecode& Member) {
        return FBytecode{0x19, 0x17, Length, 0, 4} + Member + FBytecode{0x04, 0x0B};
    };
    // The verifier must give up at a limit of its own, before its recursion uses up the C++ stack.
    FBytecode Deep = {};
    Deep.assign(60000, 0x3B); // the token of a conversion, nested 60000 times

    // Jumps, cases and loops hold offsets from the start of the script, which must lead to the
    // first byte of a statement. A jump to 5 in a script of 5 bytes is refused, as nothing begins
    // at its end. The skip of "and" counts from behind itself instead: 2 covers the second operand
    // and the end of the parameters.
    const struct
    {
        const char* What;
        UStruct* Struct;
        // The loop at 0x6438 is refused because its offset is stored as 38 64, and with the zeros
        // behind it this looks like the token and the number 100 of debug information.
        FBytecode Script;
        // In a mismatch, "Got" is where the expression would end: a token with an operand of 4
        // bytes gives 5, though the script has only 3.
        const char* Error; // the expected error; null if the code is valid
    } Scripts[] = {
        {"a function", Function, FBytecode{0x07, 6, 0, 0x27, 0x0B, 0x0B} + Return, nullptr},
        {"nothing", Function, {}, nullptr},
        {"no such token", Function, {0x15}, "Bad expr token 15"},
        {"ends inside an operand", Function, {0x1D, 1, 0}, "mismatch: Got 5, expected 3"},
        {"ends inside a text", Function, {0x1F, 'a', 'b'}, "mismatch: Got 4, expected 3"},
        {"ends inside a call", Function, {0xFF, 0x25}, "mismatch: Got 3, expected 2"},
        {"too deep", Function, Deep, "it is nested too deep"},
        {"jump out", Function, FBytecode{0x06, 99, 0} + Return, "no statement begins there"},
        {"jump into an operand", Function, FBytecode{0x06, 4, 0, 0x1D, 0x25, 0, 0, 0} + Return,
         "no statement begins there"},
        {"jump into an expression", Function, FBytecode{0x06, 4, 0, 0x3F, 0x25} + Return,
         "no statement begins there"},
        {"jump to the end", Function, FBytecode{0x06, 5, 0} + Return, "no statement begins there"},
        {"jump inside an expression", Function, FBytecode{0x3F, 0x06, 0, 0} + Return,
         "a statement stands inside"},
        {"endless parameters", Function, FBytecode{0x16} + Return, "parameters end that never began"},
        {"endless parameters for an operand", Function, FBytecode{0x3F, 0x16} + Return,
         "parameters end that never began"},
        {"a token as a native", Function, FBytecode{0x60, 0x06, 0x16} + Return,
         "a token is called as a function"},

        {"context", Function, Context(6, Call), nullptr},
        {"context with debug information", Function, Context(21, Call + DebugInfo), nullptr},
        {"context without it", Function,
         Context(6, FBytecode{0x1B}.Reference(nullptr) + FBytecode{0x16} + DebugInfo), nullptr},
        {"context that skips more", Function,
         Context(7, FBytecode{0x1B}.Reference(nullptr) + FBytecode{0x16}), "a skip leads elsewhere"},

        {"and", Function, FBytecode{0x82, 0x27, 0x18, 2, 0, 0x28, 0x16} + Return, nullptr},
        {"and that skips less", Function, FBytecode{0x82, 0x27, 0x18, 1, 0, 0x28, 0x16} + Return,
         "a skip leads elsewhere"},
        {"and without a skip", Function, FBytecode{0x82, 0x27, 0x28, 0x16} + Return,
         "an operator lacks its operands"},
        {"and without operands", Function, FBytecode{0x82, 0x16} + Return, "an operator lacks its operands"},
        {"and by its long number", Function, FBytecode{0x60, 0x82, 0x27, 0x28, 0x16} + Return,
         "an operator lacks its operands"},
        {"and as a function", Function,
         FBytecode{0x1C}.Reference(Function) + FBytecode{0x27, 0x18, 99, 0, 0x28, 0x16} + Return,
         "a skip leads elsewhere"},

        {"switch", Function, FBytecode{0x05, 4, 0x25, 0x0A, 7, 0, 0x26, 0x0A, 0xFF, 0xFF} + Return, nullptr},
        {"switch without a case", Function, FBytecode{0x05, 4, 0x25} + Return, "no statement begins there"},
        {"case that leads to none", Function, FBytecode{0x05, 4, 0x25, 0x0A, 7, 0, 0x26} + Return,
         "no statement begins there"},
        {"case that leads back", Function, FBytecode{0x0A, 0, 0, 0x25} + Return,
         "a case or a loop leads back"},
        {"loop", Function, FBytecode{0x2F, 0xFF, 0x16, 6, 0, 0x31, 0x30} + Return, nullptr},
        {"loop that ends before it begins", Function,
         FBytecode{0x0B, 0x0B, 0x2F, 0xFF, 0x16, 0, 0, 0x30} + Return, "a case or a loop leads back"},
        {"loop that ends at 0x6438", Function,
         FBytecode{0x2F, 0xFF, 0x16} + DebugInfo + FBytecode{0x38, 0x64, 0}.Reference(nullptr) + Return,
         "reads like debug information"},
        {"loop that ends elsewhere", Function, FBytecode{0x2F, 0xFF, 0x16, 7, 0, 0x31, 0x30} + Return,
         "no statement begins there"},

        {"property", Function, FBytecode{0x01}.Reference(FindField(Class, TEXT("Number"))) + Return, nullptr},
        {"class for a property", Function, FBytecode{0x01}.Reference(Class) + Return,
         "a reference is of the wrong class"},
        {"function for a class", Function, FBytecode{0x2E}.Reference(Function) + FBytecode{0x2A} + Return,
         "a reference is of the wrong class"},

        {"local variable of a state", State, FBytecode{0x00}.Reference(nullptr),
         "a local variable stands outside of a function"},

        {"state", State,
         FBytecode{0x08, 0x0B, 0x0B, 0x0C}.Reference(FName(NAME_Begin).GetEntry()) +
             FBytecode{1, 0, 0, 0}.Reference(nullptr) + FBytecode{9, 9, 9, 9},
         nullptr},
        {"label that leads nowhere", State,
         FBytecode{0x08, 0x0B, 0x0B, 0x0C}.Reference(FName(NAME_Begin).GetEntry()) +
             FBytecode{5, 0, 0, 0}.Reference(nullptr) + FBytecode{0, 0, 0, 0},
         "no statement begins there"},
        {"labels that are not aligned", State,
         FBytecode{0x08, 0x0C}.Reference(nullptr) + FBytecode{0, 0, 0, 0}, "(iCode&3)==0"},
    };
    for (const auto& Script : Scripts)
    {
        // The label table must begin at a multiple of 4. In the valid state it follows the three
        // statements and the token 0x0C, at 4, and its label leads to the statement at 1. With
        // only two bytes before the table it would begin at 2, which is refused. Other scripts
        // must not inherit the offset from an earlier case.
        State->LabelTableOffset = Script.Struct == State ? 4 : NO_LABELS;
        Store(Script.Struct, Script.Script);
        const std::string Error = Fatal([&] { Script.Struct->VerifyScript(); });
        if (Script.Error)
            EXPECT_THAT(Error, HasSubstr(Script.Error)) << Script.What;
        else
            EXPECT_EQ(Error, "(none)") << Script.What;
    }
}

TEST_F(FScriptVerifyTest, ReplicationConditionsStandInTheClass)
{
    UProperty* Number = FindField(Class, TEXT("Number"));
    // The first condition takes 1 + 1 + 4 = 6 bytes, so the second begins at 6, and the script
    // ends at 7.
    Store(Class, FBytecode{0x2D, 0x01}.Reference(Number) + FBytecode{0x27});
    Number->PropertyFlags |= PROP_Replicated;
    // Only 0 and 6 are the start of a condition. 1 lies inside the first one, and 7 is already the
    // end of the script.
    for (const auto& [Offset, Error] : {std::pair(0, "(none)"), std::pair(6, "(none)"),
                                        std::pair(1, "begins there"), std::pair(7, "begins there")})
    {
        Number->RepOffset = _WORD(Offset);
        EXPECT_THAT(Fatal([&] { Class->VerifyScript(); }), HasSubstr(Error)) << Offset;
    }
}
