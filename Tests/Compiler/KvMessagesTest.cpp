// The compiler's messages about texts that are wrong.

#include "KvCompilerFixture.h"

class FMessagesTest : public FCompilerFixture
{
protected:
    // Into a package of its own
    static std::string CompileAlone(const std::string& Text)
    {
        static INT Count = 0;
        return Compile(*FString::Printf(TEXT("Alone%i"), Count++), {Text});
    }
};

// A function's body, or declarations, and the messages
struct FMistakeRow
{
    const char* Text;
    const char* Messages;
};

static std::string Repeat(const std::string& Text, INT Count)
{
    std::string Result;
    for (INT i = 0; i < Count; i++)
        Result += Text;
    return Result;
}

TEST_F(FMessagesTest, EachMistakeIsToldOnceWithItsPlace)
{
    RunInCore(
        []
        {
            MakeForms();
            EXPECT_EQ(Compile(TEXT("Broken"), {ReadText("Tonic.kvc")}), ReadText("Tonic.txt"));
        });
}

TEST_F(FMessagesTest, Statements)
{
    static const FMistakeRow Rows[] = {
        // Types
        {"B = 256;", "4:5: a byte is needed, not an int"},
        {"B = I;", "4:5: a byte is needed, not an int"},
        {"I = 0x7FFFFFFF + 2147483648;", "4:18: the number is too large"},
        {"I = -2147483648; F = 1e3 + 0.5f;", ""},
        {"S = I;", "4:5: a string is needed, not an int"},
        {"O = D; D = O;", "4:12: a Device is needed, not an Object"},
        {"D = Machine(O); O = string(O);", "4:21: an Object is needed, not a string"},
        {"D = Device(class'Machine');", "4:5: a class<Machine> is never a Device"},
        {"if (I) I = 1;", "4:5: a bool is needed, not an int"},
        {"if (D == class'Device') I = 1;", "4:7: there is no Device == class<Device>"},
        {"I = B + S;", "4:7: there is no byte + string"},
        {"A = I; I = A[1]; A[0] = S;",
         "4:5: an array<int> is needed, not an int\n4:25: an int is needed, not a string"},

        // What can't be written to
        {"I = 5; 5 = I;", "4:8: this is no variable"},
        {"Class = none; GetAxes(rot(0, 0, 0), V, V, vect(0, 0, 1));",
         "4:1: script can't change Class\n4:43: a variable of type Vector is needed"},
        {"Fixed.X = 1; Fixed = V;", "4:1: script can't change X\n4:14: script can't change Fixed"},
        {"I; I + 1; I++;", "4:1: this does nothing\n4:4: this does nothing"},

        // Calls
        {"Rand(); Rand(1, 2); Nothing(1);",
         "4:6: Rand needs an int for Max\n4:17: Rand takes 1 values\n4:21: there is no function Nothing"},
        {"Sleep(1); Upto(3, I);",
         "4:1: Sleep waits: only the code of a state can call it\n4:11: Upto stands behind foreach"},
        {"foreach Rand(3) I++;", "4:9: foreach needs an iterator"},
        {"I = Rand(1).X; V.Y.Z = 1;", "4:13: an int has no members\n4:20: a float has no members"},

        // Statements in the wrong place
        {"break; continue; stop; goto Begin; Begin: I = 1;",
         "4:1: break stands in a loop\n4:8: continue stands in a loop\n4:18: stop stands in the code of a "
         "state\n"
         "4:24: goto stands in the code of a state\n4:36: labels stand in the code of a state"},
        {"switch (I) { default: I = 1; case 2: I = 3; }", "4:14: default is the last case"},
        {"return 5;", "4:8: the function gives nothing"},
        {"local int I; local foo X; X = 5; local int Y[0];",
         "4:11: there is a I already\n4:20: there is no type foo\n4:46: an array may have 1 to 16384 "
         "elements"},

        // Texts
        {"S = \"a\\q\"; S = \"b",
         "4:7: \\ stands before a quote, another \\ or an n\n4:16: this text has no closing quote"},
        {"S = 'a' $ #;", "4:11: '#' means nothing here\n4:12: a value is missing before ';'"},
    };
    RunInCore(
        []
        {
            MakeForms();
            for (const auto& [Text, Messages] : Rows)
            {
                const std::string Class =
                    "class Test expands Lab; const vector Fixed; array<int> A; byte B;\n"
                    "void F(int I, float F, string S, object O, Device D, vector V)\n{\n";
                const std::string Found = CompileAlone(Class + Text + "\n}");
                EXPECT_EQ(Found, *Messages ? std::string(Messages) + "\n" : "") << Text;
            }
        });
}

TEST_F(FMessagesTest, Declarations)
{
    const std::string Deep = Repeat("(", 300) + "1" + Repeat(")", 300);
    const std::string Long =
        "void F() { " + Repeat("Log(\"0123456789012345678901234567890123456789\");", 2000) + "}";
    const std::string Sum = "int G() { return " + Repeat("1+", 5000) + "1; }";
    const std::string Parms = "void F(" + Repeat("out int A, ", 17) + "int B) {}";
    std::string Outs = "void F(";
    for (INT i = 0; i < 17; i++)
        Outs += (i ? ", out int A" : "out int A") + std::to_string(i);
    Outs += ") {}";
    const std::string Name(128, 'N'), String(1024, 's');
    const FMistakeRow Rows[] = {
        {"int X; float X; int Calls; void F() {} void F() {}",
         "2:14: there is a X already\n2:45: there is a function F already"},
        {"struct S { T A; } struct T { S B; array<T> C; }",
         "2:30: S contains itself\n2:35: T contains itself"},
        {"struct A { B Far; } struct B { int Count; }  A Near; int F() { return Near.Far.Count; }", ""},
        {"enum E { E_A, E_B, E_A }  E X; void F() { X = E_B; }", "2:20: there is a E_A already"},
        {"edit void F() {} static int X; auto int Y;",
         "2:1: a function can't be edited\n2:18: a variable can't be static\n2:32: a variable can't be auto"},
        {"array<array<int>> X; array<int> Y[3]; array Z; int<int> W;",
         "2:1: there are no arrays of arrays\n2:35: there are no arrays of arrays\n"
         "2:39: an array needs the type of its elements: array<int>\n2:52: only class and array have a type "
         "behind them"},
        {"static void F() { Y = 1; default.Y = 1; G(); } int Y; void G() {}",
         "2:19: Y needs an object, and this function is static\n2:41: G needs an object, and this function "
         "is static"},
        {"state A expands B {} state B expands A {} state C { int X; }",
         "2:7: the state expands itself\n2:57: variables belong to the class, not to a state"},
        {"state Working { Begin: goto Last; goto Lost; } state Idle expands Working { Last: goto Begin; goto "
         "Lost; }",
         "2:29: there is no label Last\n2:40: there is no label Lost\n2:100: there is no label Lost"},
        {"const Two = 2; state Working { Begin: switch (TimeLeft) { case Two: Sleep(1); } goto Two; }",
         "2:86: there is no label Two"},
        {"reliable if (Y) X, Missing, TimeLeft; int X, Y;",
         "2:14: a bool is needed, not an int\n2:20: there is no Missing\n2:29: TimeLeft belongs to class "
         "Lab, and so does its rule"},
        {"int F() { return 1; } float SumTo(int Max) { return 1; }", "2:29: Lab declares int SumTo(int)"},
        {"auto state A {} state B {} auto state C {}", "2:39: objects begin in state A already"},
        {"void Sleep(float Seconds) {}", "2:6: scripts call Sleep by its number: it can't be overridden"},
        {"int X; state S { Begin: foreach Upto(3, X) Sleep(1); }", "2:44: Sleep waits, and foreach doesn't"},
        {"bool X[2]; array<bool> Y; void F() { local bool Z[2]; }",
         "2:6: such an array can't be saved: take array<bool>"},
        {"void F() { if (true) {", "2:10: this '{' is never closed"},
        {"int X /* never", "2:7: this comment has no end\n2:15: ';' is missing before the end of the text"},

        // What the machine or the editor can't hold
        {Long.c_str(), "2:6: the code is longer than 64 KB"},
        {Sum.c_str(), "2:419: this is nested too deep"},
        {Outs.c_str(), "2:6: a function may have 16 out parameters"},
        {"int Big[16384]; struct S { int A[16384]; } S Huge[16384];", "1:7: Test is too large"},

        // Defaults
        {"int X[2]; float Y; byte B; string S; Device D; class<Device> C; struct P { int A; } P "
         "Q;\ndefault\n{\n"
         "X(0)=1\nX(2)=1\nX=1\nY=abc\nY=1.5x\nB=300\nS=\"a\\22b\\\\\" // a comment\nD=Device'Some.Thing'\n"
         "C=Class'Lab'\nQ=(A=1)\nQ=(Z=1)\nZ=1\nX(0) = 2\nName=Foo\nD=Devise'Some.Thing'\n}\nint Z;",
         "6:1: X has the elements 0 to 1\n7:1: X has the elements 0 to 1\n8:1: Y can't be abc\n9:1: Y can't "
         "be 1.5x\n"
         "10:1: B can't be 300\n12:1: there is no Device'Some.Thing' yet\n13:1: C can't be Class'Lab'\n"
         "15:1: Q can't be (Z=1)\n16:1: there is no Z\n17:1: a default looks like Name=Value or "
         "Name(2)=Value\n"
         "18:1: only native code sets Name\n19:1: there is no class Devise\n21:1: the defaults stand last"},
    };
    RunInCore(
        [&]
        {
            MakeForms();
            for (const auto& [Text, Messages] : Rows)
            {
                const std::string Found = CompileAlone(std::string("class Test expands Lab;\n") + Text);
                EXPECT_EQ(Found, *Messages ? std::string(Messages) + "\n" : "")
                    << std::string(Text).substr(0, 100);
            }
            const std::string Names =
                "class Test expands Lab; int " + Name + "; string F() { return \"" + String + "\"; }";
            EXPECT_EQ(CompileAlone(Names),
                      "1:29: a name may have 127 characters\n1:179: a text may have 1023 characters\n");
            EXPECT_EQ(Compile(TEXT("Ring"), {"class First expands Last;", "class Last expands First;"}),
                      "1:21: the class is its own super class\n");
            EXPECT_EQ(CompileAlone("class Test expands Lab;" + std::string(262144, ' ')),
                      "1:1: a text may have 262144 characters\n");
        });
}

// Its C++ table declares it.
TEST_F(FMessagesTest, TextsOfNativeClasses)
{
    static const FMistakeRow Rows[] = {
        {"class Lab expands Commandlet;", "1:19: native code derives the class from Object"},
        {"transient class Lab expands Object;",
         "1:1: the class is native: only its C++ declaration has such words"},
        {"class Lab expands Object; int Count;",
         "1:31: the class is native: its variables stand in the member table of ULab"},
        {"class Lab expands Object; int SumTo(float Max) { return 1; }", "1:31: Lab declares int SumTo(int)"},
        {"class Lab expands Object; void Sleep(float Seconds) {}", "1:32: there is a function Sleep already"},
    };
    RunInCore(
        []
        {
            DeclareNativeClasses(ULab::StaticClass()->GetOuterUPackage());
            const TCHAR* Package = ULab::StaticClass()->GetOuter()->GetName();
            for (const auto& [Text, Messages] : Rows)
                EXPECT_EQ(Compile(Package, {Text}), std::string(Messages) + "\n");
        });
}
