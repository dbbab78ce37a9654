// The compiler's error messages and warnings.

#include "KvCompilerFixture.h"

// A piece of source text (statements or declarations), and the messages that it must cause
struct FMistakeRow
{
    // Points to the text and doesn't own it. Rows made from string literals need no care, but
    // where a text is built at run time, the std::string behind it has to live until the last
    // Check of the table.
    const char* Text;
    // One message per line, in the order in which the compiler returns them, without a newline
    // after the last one. An empty text means that the compiler must return nothing at all, not
    // even a warning.
    const char* Messages;
};

// Compares the compiler's complete answer for a small class with an expected text. A row goes
// through Check, which wraps it into a class, then through CompileAlone, which picks a new
// package, and through the fixture's Compile, which turns each message into 'line:column: text'.
// Since the whole answer is compared, a second message caused by the same mistake fails a row just
// as a missing one does.
class FMessagesTest : public FCompilerFixture
{
protected:
    // Compiles a class into a new package.
    static std::string CompileAlone(const std::string& Text)
    {
        // Gives each call a package name of its own: Alone0, Alone1 and so on. The rows declare a
        // class Test again and again, and with a fixed name each would be compiled into the
        // package that already has the Test of the row before.
        static INT Count = 0;
        return Compile(*FString::Printf(TEXT("Alone%i"), Count++), {Text});
    }

    // Puts the row's source text between the texts Before and After, which complete it to a whole class.
    // Compiles this class, and compares the compiler's messages with the expected ones.
    static void Check(const FMistakeRow& Row, const std::string& Before, const std::string& After = "")
    {
        // Compile ends each message with a newline, so one is added behind the last expected
        // message, too. An empty expectation has to stay empty, because a lone newline would never
        // equal the empty result of a class without messages.
        const std::string Messages = *Row.Messages ? std::string(Row.Messages) + "\n" : "";
        // Lines and columns count from 1 at the start of Before, so Before decides the positions
        // that a table has to expect. On a failure, only the first 400 characters of the row are
        // shown, since one row has a text of about 96,000.
        EXPECT_EQ(CompileAlone(Before + Row.Text + After), Messages) << std::string(Row.Text).substr(0, 400);
    }
};

// Returns Count copies of Text in a row, or an empty string if Count is 0 or less. The tests build
// texts with it that go beyond the compiler's limits.
static std::string Repeat(const std::string& Text, INT Count)
{
    std::string Result;
    for (INT i = 0; i < Count; i++)
        Result += Text;
    return Result;
}

// Works with whole files instead of rows. Toaster.txt is compared as it stands, without the
// newline that Check adds, so it has to end its last line with a newline itself. The positions
// count from the first line of Toaster.kvc: a line inserted there moves the numbers of all
// messages below it, and Toaster.txt has to change with it.
TEST_F(FMessagesTest, EachErrorIsReportedOnceWithItsPosition)
{
    RunInCore(
        []
        {
            MakeForms();
            EXPECT_EQ(Compile(TEXT("Broken"), {ReadText("Toaster.kvc")}), ReadText("Toaster.txt"));
        });
}

// Mistakes in the statements of a function. Many messages contain a repair that is built from the
// source text itself: for 'S = I;' it is string(I), and for 'V = rot(0, 0, 0);' it is
// Vector(rot(0, 0, 0)). Where no conversion can help, the message says so instead: a
// class<Machine> is never a Device.
TEST_F(FMessagesTest, Statements)
{
    static const FMistakeRow Rows[] = {
        // Source texts with values of the wrong type
        {"B = 256;", "4:5: a byte is needed, not an int: it holds 0 to 255"},
        {"B = I;", "4:5: a byte is needed, not an int: write byte(I)"},
        {"I = 0x7FFFFFFF + 2147483648;", "4:18: the number is too large"},
        {"I = -2147483648; F = 1e3 + 0.5f;", ""},
        {"S = I;", "4:5: a string is needed, not an int: write string(I)"},
        {"O = D; D = O;", "4:12: a Device is needed, not an Object: write Device(O)"},
        {"D = Machine(O); O = string(O);", "4:21: an Object is needed, not a string"},
        {"D = Device(class'Machine');", "4:5: a class<Machine> is never a Device"},
        {"if (I) I = 1; if (I & 1) I = 1;",
         "4:5: a bool is needed, not an int: compare it, as in 'I != 0'\n"
         "4:19: a bool is needed, not an int: compare it, as in '(I & 1) != 0'"},
        {"V = rot(0, 0, 0);", "4:5: a Vector is needed, not a Rotator: write Vector(rot(0, 0, 0))"},
        {"if (D == class'Device') I = 1;", "4:7: there is no Device == class<Device>"},
        {"I = B + S;", "4:7: there is no byte + string: '$' joins texts"},
        {"F++; V.X--;", "4:2: there is no '++' for a float: write 'A += 1'\n"
                        "4:9: there is no '--' for a float: write 'A -= 1'"},
        {"A = I; I = A[1]; A[0] = S;", "4:5: an array<int> is needed, not an int\n"
                                       "4:25: an int is needed, not a string: write int(S)"},

        // Source texts that assign to expressions that can't be assigned to
        {"I = 5; 5 = I;", "4:8: this is no variable"},
        {"Class = none; GetAxes(rot(0, 0, 0), V, V, vect(0, 0, 1));",
         "4:1: script can't change Class\n4:43: a variable of type Vector is needed"},
        {"Fixed.X = 1; Fixed = V;", "4:1: script can't change X\n4:14: script can't change Fixed"},
        {"I; I + 1; I++;", "4:1: this does nothing\n4:4: this does nothing"},

        // Source texts that call functions with wrong parameters, or functions that don't exist
        {"Rand(); Rand(1, 2); Nothing(1);", "4:6: Rand needs an int for Max\n"
                                            "4:17: Rand takes 1 value, not more\n"
                                            "4:21: there is no function Nothing"},
        {"Sleep(1); Upto(3, I);",
         "4:1: Sleep waits: only the code of a state can call it\n4:11: Upto stands behind foreach"},
        {"foreach Rand(3) I++;", "4:9: foreach needs an iterator, such as AllActors(class'Pawn', P)"},
        {"I = Rand(1).X; V.Y.Z = 1;", "4:13: an int has no members\n4:20: a float has no members"},

        // Source texts with statements in the wrong place
        {"break; continue; stop; goto Begin; Begin: I = 1;",
         "4:1: 'break' outside of a loop\n"
         "4:8: 'continue' outside of a loop\n"
         "4:18: 'stop' outside of the code of a state: 'return' ends a function\n"
         "4:24: 'goto' outside of the code of a state\n"
         "4:41: a label outside of the code of a state, or a case without the word 'case'"},
        {"switch (I) { default: I = 1; case 2: I = 3; }", "4:14: default is the last case"},
        {"switch (I) { case : I = 1; }", "4:19: a value is missing before ':'"},
        {"return 5;", "4:8: the function is 'void': it has no result"},
        {"local int I; local foo X; X = 5; local int Y[0];",
         "4:11: F has a variable I already: take another name\n"
         "4:20: there is no type foo\n"
         "4:46: an array may have 1 to 16384 elements"},

        // Source texts with invalid string literals
        {"S = \"a\\q\"; S = \"b",
         "4:7: \\ stands before a quote, another \\ or an n\n4:16: this text has no closing quote"},
        {"S = 'a' $ #;", "4:11: a value is missing before '#'"},
    };
    RunInCore(
        []
        {
            // The rows use Device and Machine, and Test is derived from Lab. These classes have to
            // exist before the first row, or the answers would also contain messages about unknown
            // types.
            MakeForms();
            for (const FMistakeRow& Row : Rows)
                Check(Row,
                      "class Test expands Lab; const vector Fixed; array<int> A; byte B;\n"
                      "void F(int I, float F, string S, object O, Device D, vector V)\n{\n",
                      "\n}");
        });
}

// Mistakes outside of statements. Of two equal names the later one is reported: in 'int X; float
// X;' the second X stands at column 14. Structs may refer to structs that are declared further
// down, but not in a circle, and even an array<T> inside of T counts as one. The position is then
// that of the member which closes the circle, such as 2:30 for the S inside of T.
TEST_F(FMessagesTest, Declarations)
{
    const std::string Deep = Repeat("(", 300) + "1" + Repeat(")", 300);
    // Each call of Log is 48 characters long and holds a text of 40 digits. The 2000 texts alone
    // have 80,000 characters, more than the 65,536 bytes of 64 KB, so the code of F becomes too
    // long. The source has about 96,000 characters and stays below the 262,144 that a class text
    // may have, so this other limit isn't reported instead.
    const std::string Long =
        "void F() { " + Repeat("Log(\"0123456789012345678901234567890123456789\");", 2000) + "}";
    // A chain of 5000 plus signs without parentheses. The first 1 stands at column 18, and the
    // n-th plus sign at column 17 + 2n. The message expected at column 419 therefore belongs to
    // the 201st plus sign, as 17 + 402 = 419. A change of the nesting limit moves this column.
    const std::string Sum = "int G() { return " + Repeat("1+", 5000) + "1; }";
    const std::string Parms = "void F(" + Repeat("out int A, ", 17) + "int B) {}";
    // Builds a function with 17 out parameters, A0 to A16, one more than the 16 that are allowed.
    // The numbers keep the names apart, since equal names would cause messages of their own.
    std::string Outs = "void F(";
    for (INT i = 0; i < 17; i++)
        Outs += (i ? ", out int A" : "out int A") + std::to_string(i);
    Outs += ") {}";
    // Each is one character longer than allowed: a name may have 127 characters, and a text 1023.
    const std::string Name(128, 'N'), String(1024, 's');
    const FMistakeRow Rows[] = {
        {"int X; float X; int Calls; void F() {} void F() {}",
         "2:14: Test has a variable X already: take another name\n"
         "2:45: there is a function F already"},
        {"struct S { T A; } struct T { S B; array<T> C; }",
         "2:30: S contains itself\n2:35: T contains itself"},
        {"struct A { B Far; } struct B { int Count; }  A Near; int F() { return Near.Far.Count; }", ""},
        {"enum E { E_A, E_B, E_A }  E X; void F() { X = E_B; }", "2:20: there is another E_A"},
        {"edit void F() {} static int X; auto int Y; void G(edit int N) {}",
         "2:11: a function can't be edited\n2:18: a variable can't be static: leave it out\n"
         "2:32: a variable can't be auto: leave it out\n2:56: a parameter can't be edited"},
        {"config edit(Light) int X; localized edit(Light) array<string> Y; edit(Light) config int Z, W[2];",
         ""},
        // Names that are also words of the language, and declarations over several lines
        {"struct Input { int Code; } Input Last; Input Read(Input Old) { return Old; } void Touch() {} void "
         "Jog() {}\n"
         "state Running { ignores\nTouch;\nvoid\nJog() {}\nTravel: stop; }",
         ""},
        {"state Running { void Jog() {} } void F() { Jog(); }",
         "2:44: Jog belongs to state Running: declare it in the class, too, to call it here"},
        {"void Dim(out int) {} static int[3] X;",
         "2:17: a name is missing before ')'\n"
         "2:32: the brackets stand behind the name, as in 'int A[4]'; 'array<int> A' grows"},
        {"exec Dim(int Amount) {}", "2:6: a function begins with the type of its result, or with 'void'"},
        {"void F(optional int A, int B, optional int C) { F(1, 2); F(); }", "2:60: F needs an int for B"},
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
        {"state Working { Begin: Sleep(1); End: Sleep(1); begin: Sleep(1); } state Idle { Begin: Sleep(1); }",
         "2:49: there is a label Begin already"},
        {"reliable if (Y) X, Missing, TimeLeft; int X, Y;",
         "2:14: a bool is needed, not an int: compare it, as in 'Y != 0'\n"
         "2:20: there is no Missing\n"
         "2:29: TimeLeft belongs to class Lab, and so does its rule"},
        {"int F() { return 1; } float SumTo(int Max) { return 1; }",
         "2:29: Lab declares 'int SumTo(int Max)': keep these types"},
        {"int None; enum E { None, E_B } void none() {} state S { None: Sleep(1); }",
         "2:5: nothing can be named None, as 'none' means no object: take another name\n"
         "2:20: nothing can be named None, as 'none' means no object: take another name\n"
         "2:37: nothing can be named None, as 'none' means no object: take another name\n"
         "2:57: nothing can be named None, as 'none' means no object: take another name"},
        {"auto state A {} state B {} auto state C {}", "2:39: objects begin in state A already"},
        {"void Sleep(float Seconds) {}", "2:6: scripts call Sleep by its number: it can't be overridden"},
        {"int X; state S { Begin: foreach Upto(3, X) Sleep(1); }", "2:44: Sleep waits, and foreach doesn't"},
        {"bool X[2]; array<bool> Y; void F() { local bool Z[2]; }",
         "2:6: such an array can't be saved: take array<bool>"},
        {"void F() { if (true) {", "2:10: this '{' is never closed"},
        {"int X /* never", "2:7: this comment has no end\n2:15: ';' is missing before the end of the text"},
        {"int X\ndefault\n{\n}", "3:1: ';' is missing before 'default'"},

        // Source texts that exceed limits of the bytecode or of the editor
        {Long.c_str(), "2:6: the code is longer than 64 KB"},
        {Sum.c_str(), "2:419: this is nested too deep"},
        {Outs.c_str(), "2:6: a function may have 16 out parameters"},
        {"int Big[16384]; struct S { int A[16384]; } S Huge[16384];", "1:7: Test is too large"},

        // Source texts with mistakes in the default values of a class
        {"int X[2]; float Y; byte B; string S; Device D; class<Device> C; struct P { int A; } P "
         "Q;\ndefault\n{\n"
         "X(0)=1\nX(2)=1\nX=1\nY=abc\nY=1.5x\nB=300\nS=\"a\\22b\\\\\" // a comment\nD=Device'Some.Thing'\n"
         "C=Class'Lab'\nQ=(A=1)\nQ=(Z=1)\nZ=1\nX(0) = 2\nName=Foo\nD=Devise'Some.Thing'\n}\nint Z;",
         "6:1: X has the elements 0 to 1: write X(0)=...\n"
         "7:1: X has the elements 0 to 1: write X(0)=...\n"
         "8:1: Y can't be 'abc': it takes a number such as 0.5\n"
         "9:1: Y can't be '1.5x': it takes a number such as 0.5\n"
         "10:1: B can't be '300': it takes 0 to 255\n"
         "12:1: warning: there is no Device'Some.Thing' yet: it stays none. Is the name right?\n"
         "13:1: C can't be 'Class'Lab'': it takes a kind of Device, as in Class'PACKAGE.NAME'\n"
         "15:1: Q can't be '(Z=1)': it takes (A=...)\n"
         "16:1: there is no variable Z\n"
         "18:1: only native code sets Name\n"
         "19:1: D can't be 'Devise'Some.Thing'': it takes an existing Device, as in Device'PACKAGE.NAME'\n"
         "21:1: the defaults stand last"},
    };
    RunInCore(
        [&]
        {
            MakeForms();
            for (const FMistakeRow& Row : Rows)
                Check(Row, "class Test expands Lab;\n");
            // Exceeds both limits in one line, so the columns can be counted. The name begins
            // behind 28 characters, at 1:29. With its 128 characters it ends at column 156, and
            // the opening quote of the text follows at 179.
            const std::string Names =
                "class Test expands Lab; int " + Name + "; string F() { return \"" + String + "\"; }";
            EXPECT_EQ(CompileAlone(Names),
                      "1:29: a name may have 127 characters\n1:179: a text may have 1023 characters\n");
            // Each class names the other as its super class. The circle is reported only once, at
            // the word Last in the first text. A walk from class to super class would never end in
            // such a circle.
            EXPECT_EQ(Compile(TEXT("Ring"), {"class First expands Last;", "class Last expands First;"}),
                      "1:21: the class is its own super class\n");
            // The class line has 23 characters, so the text has 262,167 with the spaces, more than
            // the 262,144 that are allowed. Spaces are enough here, as the length counts and not
            // the contents. The message stands at the start of the text, since it belongs to no
            // single place in it.
            EXPECT_EQ(CompileAlone("class Test expands Lab;" + std::string(262144, ' ')),
                      "1:1: a text may have 262144 characters\n");
        });
}

// Typical mistakes of beginners and of users of other languages. Each message says what to write instead.
TEST_F(FMessagesTest, MistakesOfBeginners)
{
    // The class around these rows has a fixed array A of three ints and a dynamic array D. In
    // 'A[3] = 7; A[2] = A[-1]; D[5] = 1;' the indices 3 and -1 are refused, at columns 3 and 20,
    // as A has the elements 0 to 2. D[5] causes no message, because a dynamic array grows. 'if (N
    // & 4 == 0)' is read as N & (4 == 0), since '==' binds more tightly than '&', and so the
    // message speaks of int & bool.
    static const FMistakeRow Statements[] = {
        // Beginners' mistakes with variables
        {"int X = 5; X++;",
         "4:1: a local variable begins with 'local', and gets its value later: 'local int X;'"},
        {"local int X = 5; X++;", "4:11: 'local' takes no value: write 'X = ...;' in a statement of its own"},
        {"for (int i = 0; i < 5; i++) N++;",
         "4:6: a local variable begins with 'local', and gets its value later: 'local int i;'"},
        {"null = 5; this.Health = 5; N = null;", "4:1: there is no variable null: write 'none'\n"
                                                 "4:11: there is no variable this: write 'self'\n"
                                                 "4:32: there is no variable null: write 'none'"},
        {"N = 1.5 * 2; N == 5; Location.X = 3;",
         "4:5: an int is needed, not a float: write int(1.5 * 2)\n"
         "4:14: this does nothing: '==' compares, '=' changes a variable\n"
         "4:22: script can't change Location: call SetLocation"},
        {"bCollideActors = false; CollisionRadius = 5;",
         "4:1: script can't change bCollideActors: call SetCollision\n"
         "4:25: script can't change CollisionRadius: call SetCollisionSize"},
        {"Destroy(Other); Destroy(Touching); FRand(6);",
         "4:9: Destroy takes no values: write Other.Destroy()\n"
         "4:25: Destroy takes no values\n"
         "4:42: FRand takes no values"},
        {"N %= 3; if (N === 3) N = 1; Other->Health = 5;", "4:3: there is no '%=': write 'A = A % B'\n"
                                                           "4:15: there is no '===': write '=='\n"
                                                           "4:34: there is no '->': write '.'"},
        {"S = \"a\" + \"b\"; S += N; S = 'word'; Tag = \"word\"; if (Tag == \"word\") N = 1;",
         "4:9: there is no string + string: '$' joins texts\n"
         "4:18: there is no string += int: 'S = S $ \"more\"' joins texts\n"
         "4:28: a string is needed, not a name: write \"word\"\n"
         "4:42: a name is needed, not a string: write 'word'\n"
         "4:58: there is no name == string: names stand in single quotes, texts in double ones"},
        {"N = A.Length; N = D.Length; A.Add(5); N = S.Length;",
         "4:7: an array has no members: arraycount(A) counts its elements\n"
         "4:21: an array has no members: arraycount(A) counts its elements, and 'A[arraycount(A)] = X;' "
         "adds one\n"
         "4:31: an array has no members: arraycount(A) counts its elements\n"
         "4:45: a string has no members: functions take it, as in Len(S)"},
        {"N = N > 3 ? 1 : 2;", "4:11: the language has no '?': write 'if' and 'else'"},
        {"Velocity = vect(N, 0, 0); Velocity = vector(1, 2, 3);",
         "4:17: vect takes three numbers; set X, Y and Z of a variable for other values\n"
         "4:44: parentheses hold one value: 'vect(1, 2, 3)' makes a vector, and other structs are set member "
         "by member"},

        // Beginners' mistakes with actors and classes
        {"local Pawn P; P = Other; P = (Pawn)Other; Other.Health = 5; Other.AddPawn(); P = Enemy();",
         "4:19: a Pawn is needed, not an Actor: write Pawn(Other)\n"
         "4:31: the type stands before the parentheses: write Pawn(Other)\n"
         "4:49: there is no Health in Actor: class Pawn has it, so write Pawn(...).Health\n"
         "4:67: there is no function AddPawn in Actor: class Pawn has it, so write Pawn(...).AddPawn\n"
         "4:82: Enemy is a variable: leave out the parentheses"},
        {"local Pawn P; foreach AllActors(Pawn, P) N++; foreach (Pawn P in AllActors) N++;",
         "4:33: Pawn is a class: write class'Pawn'\n"
         "4:47: 'foreach' is followed by an iterator, as in 'foreach AllActors(class'Pawn', P)'. Arrays need "
         "'for (I = 0; I < arraycount(A); I++)'"},
        {"local Actor A; A = new class'Pawn'; A = new Pawn; A = new Pawn(); A = Spawn('Pawn'); Destroy;",
         "4:24: 'new' makes no actors, as they live in a level: write Spawn(class'Pawn')\n"
         "4:45: Pawn is a class: write class'Pawn'\n"
         "4:59: Pawn(...) converts an object: write Spawn(class'Pawn') to make one\n"
         "4:77: a class<Actor> is needed for SpawnClass, not a name: write class'Pawn'\n"
         "4:86: Destroy is a function: write Destroy()"},
        {"if (Other is Pawn) N = 1; if (Other != none and N > 3) N = 2; if (not N) N = 3;",
         "4:11: there is no word 'is': 'Pawn(Other) != none' tests whether Other is a Pawn\n"
         "4:45: there is no word 'and': write '&&'\n"
         "4:67: there is no variable not: write '!'"},

        // Beginners' mistakes with conditions and blocks
        {"if (N = 3) N = 1; if (N) N = 1; if (Other) N = 1; if (N && Other) N = 1; if (!Other) N = 1;",
         "4:7: '=' changes a variable, in a statement of its own: '==' compares\n"
         "4:23: a bool is needed, not an int: compare it, as in 'N != 0'\n"
         "4:37: a bool is needed, not an Actor: compare it, as in 'Other != none'\n"
         "4:57: there is no int && Actor: compare first, as in 'N != 0' or 'P != none'\n"
         "4:78: there is no '!' for an Actor: compare first, as in 'N != 0' or 'P != none'"},
        {"N = 1; //\n/=======\nN = 2;", "5:1: a value is missing before '/='"},
        {"else N = 1;", "4:1: this 'else' has no 'if': leave out a ';' before it, and put several statements "
                        "behind an 'if' into braces"},
        {"if (N > 3) N = 1; N = 2; else N = 3;", "4:26: this 'else' has no 'if': leave out a ';' before it, "
                                                 "and put several statements behind an 'if' into braces"},
        {"if (N > 3) { return } if (N > 3) return else N = 3;",
         "4:21: ';' is missing before '}'\n4:41: ';' is missing before 'else'"},
        {"if (N > 3) { N = 1; } elseif (N > 2) { N = 2; } else N = 3;",
         "4:23: there is no function elseif: write 'else if'"},
        {"Log(\"x\"; N = Max(1, 2; N = Max(1; print(\"x\");",
         "4:8: ')' is missing before ';'\n"
         "4:22: ')' is missing before ';'\n"
         "4:33: ')' is missing before ';'\n"
         "4:35: there is no function print: write 'Log'"},

        // Source texts in which a ';' is missing at the end of a line. Some of the next lines begin with a
        // word that other programming languages use, such as "Print". For such a word, the compiler normally
        // reports what to write instead. Here it must report the missing ';'.
        {"N = 5\nDistance = 3;\nN = 6\nPrint(N);\nreturn", "5:1: ';' is missing before 'Distance'\n"
                                                           "7:1: ';' is missing before 'Print'\n"
                                                           "9:1: ';' is missing before '}'"},

        // Source texts with syntax that exists only in other languages
        {"var X = 5; X++; Log($\"x\"); Pawn* P = none; array<int> L;",
         "4:1: there is no word or type var: a variable begins with its type, and in a function with "
         "'local', "
         "as in 'local int Count;'\n"
         "4:21: '$' stands between texts and values, as in '\"Oil: \" $ Oil'\n"
         "4:28: a local variable begins with 'local', and gets its value later: 'local Pawn P;'\n"
         "4:44: a local variable begins with 'local', and gets its value later: 'local array<int> L;'"},
        {"for (int X : D) N++; D = new int[3]; F(out N, S, Other); S = N.ToString(); N = Other ?\? none; "
         "Other?.Destroy();",
         "4:6: 'for' counts, as in 'for (I = 0; I < arraycount(A); I++)'\n"
         "4:30: arrays need no 'new': 'int A[3]' has its elements, 'array<int> A' grows\n"
         "4:40: 'out' stands in declarations only: leave it out here\n"
         "4:64: an int has no members: 'string(N)' makes a text\n"
         "4:86: the language has no '?': write 'if' and 'else'\n"
         "4:100: the language has no '?': write 'if' and 'else'"},
        {"N = Math.Max(1, 2); Console.WriteLine(S); Console.Log(S); Player.Health = 5; Role = "
         "ENetRole.ROLE_None;",
         "4:5: there is no variable Math: its functions are called alone, as in 'Max(1, 2)'\n"
         "4:21: there is no Console.WriteLine: write 'Log'\n"
         "4:43: Log is called alone: write Log(...)\n"
         "4:59: Player is a class, and Health belongs to its objects\n"
         "4:85: ENetRole is an enumeration: write its value alone, as in 'ROLE_None'"},
        {"N = 1,5; Other = Spawn<Pawn>();",
         "4:6: this ',' separates nothing: a number has a point, as in '1.5', and a statement ends with ';'\n"
         "4:18: Spawn is a function: write Spawn(class'Pawn')"},
        {"switch (N) { case 1, 2: break; }",
         "4:14: each value has a 'case' of its own, as in 'case 1: case 2:'"},
        {"super(N); base(N); super.Touch; super.Health = 5; Pawn::Walk(N); PlayAnim(Strike); "
         "SetRotation(90);",
         "4:1: write super.F(...) to call the super class's function\n"
         "4:11: write super.F(...) to call the super class's function\n"
         "4:20: 'super' stands before calls: write super.Touch()\n"
         "4:33: 'super' stands before calls only: write Health alone\n"
         "4:55: there is no '::': write 'super.F()' for a function of the super class, else '.'\n"
         "4:75: there is no variable Strike: names stand in single quotes, as in 'Strike'\n"
         "4:96: a Rotator is needed for NewRotation, not an int: 'rot(0, 16384, 0)' makes one"},
        {"PlaySound(Drink); Spawn(\"Pawn\"); Spawn(Other); D = [1, 2]; if (N > 3 & N < 5) N = 1; N = "
         "Velocity.Length;",
         "4:11: there is no variable Drink: an object of a package is written as Sound'PACKAGE.Drink'\n"
         "4:25: a class<Actor> is needed for SpawnClass, not a string: write class'Pawn'\n"
         "4:40: a class<Actor> is needed for SpawnClass, not an Actor: write class<Actor>(Other.Class)\n"
         "4:50: a list of values isn't written at once: 'A[0] = 1;' sets an element\n"
         "4:70: there is no bool & bool: write '&&'\n"
         "4:99: there is no Length in Vector: functions take it, as in VSize(V)"},
        {"A[3] = 7; A[2] = A[-1]; D[5] = 1;",
         "4:3: the array has the elements 0 to 2\n4:20: the array has the elements 0 to 2"},
        {"S = none; if (none) N = 1; if (N > 3) { N = 1; }; else N = 2; local x = 5; local int M[3][4];",
         "4:5: a string is needed, not none: write \"\"\n"
         "4:15: a bool is needed, not none: write false\n"
         "4:51: this 'else' has no 'if': leave out a ';' before it, and put several statements behind an "
         "'if' into braces\n"
         "4:69: a local variable has a type, and gets its value later: 'local int x;'\n"
         "4:89: there are no arrays of arrays"},

        // Source texts for which another hint would lead to code that compiles, but does something else
        {"if (N & 4 == 0) N = 1; if (4 & N) N = 1; if (Other.IsA(Pawn)) N = 1; GroundSpeed = "
         "Clamp(GroundSpeed, 0, "
         "9);",
         "4:7: there is no int & bool: '&' needs parentheses beside a comparison, as in '(N & 4) != 0'\n"
         "4:28: a bool is needed, not an int: compare it, as in '(4 & N) != 0'\n"
         "4:56: Pawn is a class: write 'Pawn'\n"
         "4:90: an int is needed for V, not a float: FClamp takes fractions"},
        {"SetPhysics(\"PHYS_Falling\"); SetPhysics(\"5\"); Trigger('door', none); if (Other.IsA(Class)) N = "
         "1;",
         "4:12: a byte is needed for NewPhysics, not a string: write PHYS_Falling\n"
         "4:40: a byte is needed for NewPhysics, not a string: write byte(\"5\")\n"
         "4:54: an Actor is needed for Other, not a name\n"
         "4:83: a name is needed for ClassName, not a class: write Class.Name"},
        {"case 5: N = 1; default: N = 2;", "4:1: a case stands in a 'switch', and ends with ':'\n"
                                           "4:16: a case stands in a 'switch', and ends with ':'"},
    };
    static const FMistakeRow Declarations[] = {
        {"private int N; public override void Touch(Actor Other) {} static private int G() { return N; }",
         "2:1: there is no word 'private': leave it out\n"
         "2:16: there is no word 'public': leave it out\n"
         "2:23: there is no word 'override': leave it out\n"
         "2:66: there is no word 'private': leave it out\n"
         "2:91: N needs an object, and this function is static"},
        {"var int X; unsigned int Y; hidden Pawn Z; private array<int> W; void F() { X = Y + W[0]; }",
         "2:1: there is no word 'var': a variable begins with its type, and in a function with 'local', as "
         "in 'local int Count;'\n"
         "2:12: there is no word 'unsigned': leave it out\n"
         "2:28: a word too many: a variable has a type and a name, as in 'int Count;'\n"
         "2:43: there is no word 'private': leave it out"},
        {"int X = 5; const int Y = 3; int[] Z; int W[]; enum E { E_A = 1 }",
         "2:5: the value of a variable stands in 'default { }': X=...\n"
         "2:22: a constant is declared without a type: 'const Y = ...'\n"
         "2:32: the brackets stand behind the name, as in 'int A[4]'; 'array<int> A' grows\n"
         "2:44: the number of elements is missing, as in 'int A[4]'; 'array<int> A' grows\n"
         "2:56: the values of an enumeration count from 0, and can't have other numbers"},
        {"F() {} function G() {} void H(); void F2() { F(); G(); }",
         "2:1: a function begins with the type of its result, or with 'void'\n"
         "2:17: a function begins with the type of its result, or with 'void'\n"
         "2:32: a function needs a body: '{ }', if it does nothing"},
        {"Health = 5; Log(\"x\"); if (Health > 3) { Health = 1; } defaults { Health=5 }",
         "2:1: default values stand in 'default { }', statements in functions: is there a '}' too many "
         "above?\n"
         "2:13: statement outside of a function: is there a '}' too many above?\n"
         "2:23: statement outside of a function: is there a '}' too many above?\n"
         "2:55: there is no block 'defaults': default values stand in 'default { }', code in functions"},
        {"Test() {} public Test() {} int Size { get; set; } int G() => 5; void H {}",
         "2:1: a class has no constructor: 'void PostBeginPlay()' runs when an actor enters the level, and "
         "'default { }' has the first values\n"
         "2:11: there is no type public: leave it out\n"
         "2:32: a variable ends with ';', and a function has parentheses: 'Size()'\n"
         "2:59: the statements of a function stand between '{' and '}'\n"
         "2:70: a variable ends with ';', and a function has parentheses: 'H()'"},
        {"var() Sound Note; var(Light) array<int> Hues; void F() { Hues[0] = 1; Note = none; LightBrightness "
         "*= 0.5; }",
         "2:1: write 'edit' or 'edit(Light)': it shows the variable in the level editor\n"
         "2:19: write 'edit' or 'edit(Light)': it shows the variable in the level editor\n"
         "2:100: there is no byte *= float: write 'A = byte(A * B)'"},
        {"config(User) int Oil;", "2:1: only a class names a settings file: leave out the parentheses"},
        {"[Range(0, 5)] int X; @Override void F() {} public: int Y; int Z[2] = { 1, 2 }; ;\n#define Z "
         "5\n#include "
         "\"Engine.h\"",
         "2:1: there are no attributes: leave it out, or write a word such as 'config' without brackets\n"
         "2:22: there are no attributes: leave it out, or write a word such as 'config' without brackets\n"
         "2:44: 'public:' means nothing here: leave it out\n"
         "2:63: the value of a variable stands in 'default { }': Z(0)=...\n"
         "2:80: leave out this ';'\n"
         "3:1: a constant is declared as 'const Name = 3;'"},
        {"void F(ref int N) {} void G(int N = 5) {} void H(Actor* A) {} void I(const int N) {} List<int> L;",
         "2:8: there is no word 'ref': write 'out'\n"
         "2:33: a parameter has no value of its own: one with 'optional' before its type can be left out, "
         "and is 0, false, none or empty then\n"
         "2:55: a type has no '*' or '&' behind it: leave it out\n"
         "2:70: a parameter can't be const: leave it out\n"
         "2:91: only class and array have a type behind them: write 'array<int>'"},
        {"Dictionary<string, int> D;",
         "2:12: only class and array have a type behind them: write 'array<Pair>', "
         "and declare 'struct Pair { string Key; int Value; }'"},
        {"void F(void) {} void G(int A, int A) {} struct { int A; } reliable (Role == ROLE_Authority) F;\n"
         "struct Pair { int A; } Pair P; array<int> D; void H() { P = Pair(1, 2); }\ndefault\n{\nD(0)=1\n}",
         "2:6: a function without parameters has empty parentheses: 'F()'\n"
         "2:35: there is another parameter A\n"
         "2:41: a name is missing before '{'\n"
         "2:59: 'if' is missing before '('\n"
         "3:65: parentheses hold one value: 'vect(1, 2, 3)' makes a vector, and other structs are set member "
         "by member\n"
         "6:1: a dynamic array gets all values at once: write D=(...,...)"},
        {"class<Pawn> P; class<Weapon> W; class<Actor> A; void F() { W = P; W = A; }",
         "2:64: a class<Weapon> is needed, not a class<Pawn>\n"
         "2:71: a class<Weapon> is needed, not a class<Actor>: write class<Weapon>(A)"},
        {"state A { Begin; Sleep(1); } state B { ignores Touch Bump; }",
         "2:11: the code of a state begins with a label, as in 'Begin:'\n2:54: ';' is missing before 'Bump'"},
        {"void F\n{\n}\nvoid G(int N);\n{\n}\nvoid H(int N\n{\n}\nauto stat A\n{\n}\nstate B\n{\nignores "
         "Touch\n"
         "void F() {}\nBegin\nSleep(1);\n}\ndefault\nHealth=5\n",
         "2:6: a variable ends with ';', and a function has parentheses: 'F()'\n"
         "5:14: leave out this ';'\n"
         "9:1: ')' is missing before '{'\n"
         "11:11: a state begins with the word 'state': 'auto state A'\n"
         "17:1: ';' is missing before 'void'\n"
         "18:1: the code of a state begins with a label, as in 'Begin:'\n"
         "21:1: '{' is missing behind 'default'"},
        {"state A { Begin: int N = 5; void F() {} }",
         "2:18: the code of a state uses the class's variables: declare 'int N;' there\n"
         "2:29: the functions of a state stand before its first label"},
        {"enum EMode { Idle, Busy } EMode Mode; int Switch; void F() { Switch++; Switch *= 2; Mode = "
         "Mode.Busy; }",
         "2:97: a byte has no members: write the enumeration's value alone, as in 'Busy'"},
        {"int Tag; struct S { int A, A; } void F(int N) { local int N; }",
         "2:5: Actor has a variable Tag already: take another name\n"
         "2:28: S has a variable A already: take another name\n"
         "2:59: F has a variable N already: take another name"},
        {"state A { ignores Tuoch, TakeDamage; } state B { Sleep(1); Sleep(2); } state C { Begin: goto "
         "'Begin'; return; }",
         "2:19: there is no event Tuoch\n"
         "2:26: TakeDamage can't be ignored: override it in the state, with an empty body\n"
         "2:50: the code of a state begins with a label, as in 'Begin:'\n"
         "2:89: a label has no quotes, as in 'goto Begin;'\n"
         "2:103: 'return' outside of a function: 'stop' ends the code of a state"},
        {"state Hunting {} void F() { GotoState(Hunting); GotoState 'Hunting'; PlaySound(VSounds.Step); "
         "PlaySound(\"Step\"); }",
         "2:39: Hunting is a state: write 'Hunting'\n"
         "2:49: GotoState is a function: write GotoState('Hunting')\n"
         "2:80: VSounds is a package: write the class before it, as in Sound'VSounds.Step'\n"
         "2:105: a Sound is needed for Sound, not a string: write Sound'PACKAGE.Step'"},
        {"void F() { PlaySound(\"VSounds.Step\"); PlaySound(Sound\"VSounds.Step\"); Spawn(class\"Pawn\"); }\n"
         "void G() { Mesh = Mesh'VMeshes.Prowler'; System.out.println(\"\"); }\n"
         "default\n{\nMesh=Mesh'VMeshes.Prowler'\nSkin=Texture\"VTextures.Glow\"\n}",
         "2:22: a Sound is needed for Sound, not a string: write Sound'VSounds.Step'\n"
         "2:49: objects stand in single quotes: write Sound'VSounds.Step'\n"
         "2:77: objects stand in single quotes: write class'Pawn'\n"
         "3:23: there is no Mesh VMeshes.Prowler: this name belongs to SkeletalMesh'VMeshes.Prowler'\n"
         "3:42: there is no System.Out: write 'Log(\"text\")'\n"
         "6:1: warning: there is no Mesh'VMeshes.Prowler': this name belongs to "
         "SkeletalMesh'VMeshes.Prowler'\n"
         "7:1: Skin can't be 'Texture\"VTextures.Glow\"': it takes an existing Texture, as in "
         "Texture'PACKAGE.NAME'"},
        {"int N; void F() { N = int Health; N = (int)GroundSpeed; if (N => 3) N = 1; if (N <> 3) N = 1; N += "
         "1.5; }",
         "2:23: a value that changes its type stands in parentheses: write int(Health)\n"
         "2:40: the type stands before the parentheses: write int(GroundSpeed)\n"
         "2:63: there is no '=>': write '>='\n"
         "2:82: there is no '<>': write '!='\n"
         "2:97: there is no int += float: write int(...) behind it"},
        {"void F() { Health = 1; } } void G() { Health = 2; }", "2:26: this '}' closes nothing"},
        {"void Touch(Pawn Other) {}", "2:6: Actor declares 'void Touch(Actor Other)': keep these types"},
        {"Health Points; state A { void F() {} Begin: Sleep(1); stop; } state B extends A {}",
         "2:1: there is no type Health\n"
         "2:71: there is no word 'extends': write 'expands'"},
        {"array<int> A; int G() { return 1; } void H(out int N) {} static void I() {} void J(array<int> N) "
         "{} int K[4];"
         " reliable if (Role == ROLE_Authority) A, G, H, I, J, K;",
         "2:148: A can't go over the network: dynamic arrays aren't sent, but such as 'int A[4]' are\n"
         "2:151: G can't go over the network: nobody waits for its result, so it has to be 'void'\n"
         "2:154: H can't go over the network: nobody waits for its 'out' parameters\n"
         "2:157: I can't go over the network: static functions run where they are called\n"
         "2:160: J can't go over the network: it has a dynamic array, and these aren't sent"},
        {"reliable if (true) F, G; struct S { int A[4]; } void F(int A[4]) {} void G(S A) {}",
         "2:20: F can't go over the network: only the first element of its array would arrive. Put the array "
         "into a struct"},
        {"struct Nest { class<Actor> Bird; }\nNest "
         "N;\ndefault\n{\nN=(Bird=Class'Lost')\nN=(Bird=Klass'Pawn')\n}",
         "6:1: warning: there is no Class'Lost' yet: it stays none. Is the name right?\n"
         "7:1: Bird can't be 'Klass'Pawn'': it takes a kind of Actor, as in Class'PACKAGE.NAME'"},
        {"int X, Y, Z; float F; string S; rotator R; name K; Texture T; class<Actor> C; \ndefault\n{\nX = "
         "5\nX=5;\nX=5,\nX= 5\nX=1.5\n"
         "F=0.5f\nS=word\nR=(Yaw = 5)\nR=(Yaw=5, "
         "Roll=3)\nR=rot(1,2,3)\nK='word'\nT=VTextures.Glow\nT=Texture'VTextures.Glwo'\n"
         "T=Texture'Glow'\nC=Lost\nX(1)=3\nC=\nR=(Yaw=5,\n}",
         "6:1: X can't be '5;': it takes a whole number up to 2147483647\n"
         "7:1: X can't be '5,': it takes a whole number up to 2147483647\n"
         "9:1: X can't be '1.5': it takes a whole number up to 2147483647\n"
         "10:1: F can't be '0.5f': it takes a number such as 0.5\n"
         "14:1: R can't be 'rot(1,2,3)': it takes (Pitch=..., Yaw=..., Roll=...)\n"
         "17:1: warning: there is no Texture'VTextures.Glwo' yet: it stays none. Is the name right?\n"
         "19:1: warning: there is no Class'Lost' yet: it stays none. Is the name right?\n"
         "20:1: X has no numbered elements: write X=...\n"
         "22:1: R can't be '(Yaw=5,': it takes (Pitch=..., Yaw=..., Roll=...)"},
        {"array<int> Get() { return L; } array<int> L; int F() { return arraycount(Get()) + Get()[1]; }",
         "2:74: the array is a function's result: assign it to a variable first"},
        {"void F()\n    Health = 3;\n}\nauto state Idle\n    void Touch(Actor Other) {}\nBegin:\n    "
         "Sleep(1);\n}\n"
         "void G() { F(); }",
         "3:5: '{' is missing before 'Health'\n6:5: '{' is missing before 'void'"},
        {"const Most = 3 * 4; const Half = 0.5; const Low = -3;",
         "2:1: a constant has no operators: write the result"},
        {"reliable if (Role == ROLE_Authority) Gold, Give; reliable if (Role < ROLE_Authority) Gold, Give;\n"
         "int Gold; void Give() {}",
         "2:86: Gold is in a rule already: list it only once\n"
         "2:92: Give is in a rule already: list it only once"},
        {"array<string> Names;\ndefault\n{\nNames=\"Ann\"\n}",
         "5:1: Names can't be '\"Ann\"': it takes values in parentheses, each a text in quotes, with \\\\ "
         "for \\"},
        {"string S; struct Moth { float Size; } Moth M;\ndefault\n{\n"
         "AmbientSound=Sound'VSounds.Hum';\nS=\"C:\\Temp\"\nM=(Size=BigSize)\nDrawScale=1,5\n"
         "DrawScale=1/2\nVelocity=(X=1 Y=2)\nVelocity=(X=1.5 ,Y=-.5)\nDrawScale=1.5e-1\n}",
         "5:1: AmbientSound can't be 'Sound'VSounds.Hum';': it takes an existing Sound, as in "
         "Sound'PACKAGE.NAME'\n"
         "6:1: S can't be '\"C:\\Temp\"': it takes a text in quotes, with \\\\ for \\\n"
         "7:1: Size can't be 'BigSize': it takes a number such as 0.5\n"
         "9:1: DrawScale can't be '1/2': it takes a number such as 0.5\n"
         "10:1: X can't be '1 Y=2': it takes a number such as 0.5"},
        {"array<string> S; array<name> N; array<Texture> T; byte B; enum EMood { MOOD_Calm } EMood M; int I; "
         "Color C;\n"
         "default\n{\nS=('my "
         "door','x')\nN=('a','b')\nT=('Stone','Wall')\nB=300\nM='MOOD_Calm'\nM=EMood.MOOD_Calm\n"
         "I=99999999999\nC=(R=300)\n}",
         "5:1: S can't be ''my door'': it takes a text in quotes, with \\\\ for \\\n"
         "7:1: T can't be ''Stone'': it takes an existing Texture, as in Texture'PACKAGE.NAME'\n"
         "8:1: B can't be '300': it takes 0 to 255\n"
         "9:1: M can't be ''MOOD_Calm'': it takes one of MOOD_Calm\n"
         "10:1: M can't be 'EMood.MOOD_Calm': it takes one of MOOD_Calm\n"
         "11:1: I can't be '99999999999': it takes a whole number up to 2147483647\n"
         "12:1: R can't be '300': it takes 0 to 255"},
    };
    // Both tables are checked in one run, because a process can start the core only once.
    // MakeForms isn't needed, as the rows are derived from Pawn and use neither Lab nor the
    // classes of Forms.
    RunInCore(
        []
        {
            for (const FMistakeRow& Row : Statements)
                Check(Row,
                      "class Test expands Pawn; int A[3]; array<int> D;\n"
                      "void F(int N, string S, Actor Other)\n{\n",
                      "\n}");
            // Nothing is added behind the row, so its braces have to be balanced by themselves
            // unless they are the mistake. In 'void F() { Health = 1; } } void G() { Health = 2;
            // }' the brace at column 26 closes nothing, and the function behind it causes no
            // further message.
            for (const FMistakeRow& Row : Declarations)
                Check(Row, "class Test expands Pawn;\n");
        });
}

// A mistake in a class's declaration is reported once, before all other messages. It must not cause further
// messages in texts that use the class.
TEST_F(FMessagesTest, FirstDeclarations)
{
    // Each row is the second of three texts. The message 4:36 in all rows comes from the first
    // text, where Foo is a deliberate mistake: it shows that the compiler went on to the bodies of
    // the functions in spite of a wrong header. Messages about headers come before it, although
    // they belong to a later text. A second class within the text is no mistake of the header, so
    // its 3:1 follows behind 4:36. The row with a comment inside the header is correct, and has
    // only the message about Foo.
    static const FMistakeRow Rows[] = {
        {"class Late expands Lab {\nint Count; void Wake() {} }",
         "1:1: a text begins with a line such as 'class Hero expands Pawn;'\n"
         "4:36: there is no variable Foo"},
        {"class Late expands Lab abstract;\nint Count; void Wake() {}",
         "1:1: a text begins with a line such as 'class Hero expands Pawn;'\n"
         "4:36: there is no variable Foo"},
        {"public class Late expands Lab;\nint Count; void Wake() {}",
         "1:1: there is no word 'public': leave it out\n"
         "4:36: there is no variable Foo"},
        {"class Late extends Lab;\nint Count; void Wake() {}",
         "1:12: there is no word 'extends': write 'expands'\n"
         "4:36: there is no variable Foo"},
        {"using Engine;\nclass Late expands Lab;\nint Count; void Wake() {}",
         "1:1: there is no word 'using': leave this line out\n"
         "4:36: there is no variable Foo"},
        {"class Late expands Lab implements Thing;\nint Count; void Wake() {}",
         "1:24: there is no word 'implements': a class has a super class, but no interfaces\n"
         "4:36: there is no variable Foo"},
        {"class Late : public Lab\n{\nint Count; void Wake() {}\n}",
         "1:1: a text begins with a line such as 'class Hero expands Pawn;'\n"
         "4:36: there is no variable Foo"},
        {"class Late expands;\nint Count; void Wake() {}",
         "1:1: a text begins with a line such as 'class Hero expands Pawn;'\n"
         "4:36: there is no variable Foo"},
        {"class Late;\nint Count; void Wake() {}",
         "1:1: a text begins with a line such as 'class Hero expands Pawn;'\n"
         "4:36: there is no variable Foo"},
        {"class Late // in the next line, the header goes on\nexpands Lab;\nint Count; void Wake() {}",
         "4:36: there is no variable Foo"},
        {"config class Late expands Lab;\nint Count; void Wake() {}",
         "1:1: 'config' needs the name of a settings file, as in 'config(User) class'\n"
         "4:36: there is no variable Foo"},
        {"class Late expands Lab;\nint Count; void Wake() {}\nclass Other expands Lab;\nint Count;",
         "4:36: there is no variable Foo\n"
         "3:1: a text has one class: class Other needs a text of its own"},
        {"class Late expands Lba;\nint Count; void Wake() {}", "1:20: there is no class Lba\n"
                                                               "4:36: there is no variable Foo"},
    };
    RunInCore(
        []
        {
            MakeForms();
            // Numbers the packages, Late0, Late1 and so on, so that the classes Early, Late and
            // Later of one row don't meet those of the row before.
            INT Count = 0;
            const std::string User = "class Early expands Lab;\nLate Friend; class<Lab> Kind;\n"
                                     "void F(Late Other) { Friend = new class'Late'; Other.Wake(); }\n"
                                     "void G() { Late(Friend).Count = 3; Foo = 5; }\n"
                                     "default\n{\nKind=Class'Late'\n}";
            // The text with the mistake stands between one that uses Late and one that is derived
            // from it. The compiler thus meets the name before its declaration, and also has to
            // keep the class usable as a super class. The printed positions don't tell which text
            // they belong to: 1:1 is in the second one, and 4:36 in the first.
            for (const auto& [Text, Messages] : Rows)
                EXPECT_EQ(Compile(*FString::Printf(TEXT("Late%i"), Count++),
                                  {User, Text, "class Later expands Late; void Wake() { super.Wake(); }"}),
                          std::string(Messages) + "\n")
                    << Text;
        });
}

// The script machine finds functions and states in the same table.
TEST_F(FMessagesTest, FunctionsAndStatesNeedDifferentNames)
{
    // The super class Device has a function Wake and a state Idle, and the first row uses each
    // name for the other kind. Names within one class collide in the same way, as Run shows. In
    // the last row, the state Idle is declared again as a state, and a struct takes the name of
    // the function Wake: neither causes a message. The function Switch is refused for another
    // reason: a call of it would be read as the beginning of a 'switch' statement.
    static const FMistakeRow Rows[] = {
        {"state Wake {} void Idle() {}", "2:7: Device has a function Wake already: take another name\n"
                                         "2:20: Device has a state Idle already: take another name"},
        {"void Run() {} state Run {}", "2:21: Test has a function Run already: take another name"},
        {"void Switch() {}",
         "2:6: 'Switch' begins a statement, so this function can't be called: take another name"},
        {"state Left {} struct Wake { int A; } state Idle { void Working() {} }", ""},
    };
    RunInCore(
        []
        {
            MakeForms();
            for (const FMistakeRow& Row : Rows)
                Check(Row, "class Test expands Device;\n");
        });
}

// Functions change their 'out' parameters, so an object that the variable can't hold would end the game.
TEST_F(FMessagesTest, OutParametersThatTakeOtherObjects)
{
    // A variable must be able to hold whatever the function may store in it. P is a PlayerPawn,
    // but AllActors(class'Pawn', P) would store other Pawns, too, so P is reported at column 32.
    // Find needs a variable of exactly the type Pawn, and takes neither P nor A. In the accepted
    // row, W is a Pawn and can hold each PlayerPawn. Kind is a variable there, so its class isn't
    // known when the text is compiled.
    static const FMistakeRow Rows[] = {
        {"foreach AllActors(class'Pawn', P) P.Destroy();",
         "4:32: P holds only a PlayerPawn, but class'Pawn' has other objects, too: write class'PlayerPawn'"},
        {"Find(P); Find(A);",
         "4:6: a variable of type Pawn is needed\n4:15: a variable of type Pawn is needed"},
        {"foreach AllActors(class'PlayerPawn', P) Find(W); foreach AllActors(class'PlayerPawn', W) Find(W);\n"
         "foreach AllActors(Kind, P) P.Destroy(); Paint(class'Pawn', Skin);",
         ""},
    };
    RunInCore(
        []
        {
            for (const FMistakeRow& Row : Rows)
                Check(Row,
                      "class Test expands Actor; class<Actor> Kind; void Find(out Pawn Found) {} "
                      "void Paint(class<Actor> Kind, out Texture T) {}\n"
                      "void F(PlayerPawn P, Pawn W, Actor A)\n{\n",
                      "\n}");
        });
}

// Texts that cause only warnings: they compile nevertheless.
TEST_F(FMessagesTest, Warnings)
{
    // The row begins at 2:1, and the closing brace of F follows it directly. A missing 'return' is
    // reported at this brace: 'if (N > 3) return 1;' has 20 characters, which gives 2:21. Loops
    // count as endless if their condition is true and no 'break' leaves them. A 'break' inside a
    // 'switch' leaves only the 'switch'. A 'switch' over an enumeration needs no default if each
    // value has a case, while one over an int with the cases 1 and 2 does.
    static const FMistakeRow Rows[] = {
        // Warnings about functions that can end without returning a value
        {"if (N > 3) return 1;", "2:21: warning: 'return' is missing: F can end here without a result"},
        {"if (N > 3) return 1; else N = 1;",
         "2:33: warning: 'return' is missing: F can end here without a result"},
        {"while (N > 3) return 1;", "2:24: warning: 'return' is missing: F can end here without a result"},
        {"while (true) { if (N > 3) break; }",
         "2:35: warning: 'return' is missing: F can end here without a result"},
        {"foreach Upto(3, N) return N;",
         "2:29: warning: 'return' is missing: F can end here without a result"},
        {"switch (N) { case 1: return 1; default: break; }",
         "2:49: warning: 'return' is missing: F can end here without a result"},
        {"switch (N) { case 1: return 1; case 2: return 2; }",
         "2:51: warning: 'return' is missing: F can end here without a result"},
        {"switch (N) { default: while (true) { break; } }",
         "2:48: warning: 'return' is missing: F can end here without a result"},

        // Functions that always return a value, and so cause no warning
        {"", ""},
        {"if (N > 3) return 1; else { return 2; }", ""},
        {"return 1; N = 3;", ""},
        {"while (true) { switch (N) { case 1: break; default: return 1; } }", ""},
        {"for (;;) N++;", ""},
        {"do { if (N > 3) return 1; } while (true);", ""},
        {"do return 1; while (N > 3);", ""},
        {"switch (N) { case 1: N = 3; case 2: return 2; default: return 3; }", ""},
        {"switch (M) { case MOOD_Calm: return 1; case MOOD_Angry: return 2; case MOOD_Asleep: return 3; }",
         ""},
        {"Log(\"\"); assert (false);", ""},

        // Warnings about unknown states
        {"GotoState('Idel'); GotoState('Idle'); GotoState('None'); GotoState('Auto', 'Begin'); return 1;",
         "2:11: warning: there is no state Idel: the object would be in no state"},

        // Warnings about arrays that grow before the new value is computed
        {"local array<int> L; L[arraycount(L)] = L[arraycount(L) - 1]; return 1;",
         "2:38: warning: arraycount(L) counts the new element behind the '=', too: store the number in a "
         "variable first"},
        {"local array<int> L, K; L[arraycount(L)] = arraycount(K); L[arraycount(L) - 1] = arraycount(L); "
         "K[arraycount(L)] = arraycount(L); return 1;",
         ""},

        // Warnings about a superfluous ';'
        {"if (N > 3); return 1;", "2:11: warning: this ';' ends the 'if', which does nothing: leave it out"},
        {"while (N > 3); { N--; } for (N = 0; N < 3; N++); { N--; } return 1;",
         "2:14: warning: this ';' ends the 'while', which does nothing: leave it out\n"
         "2:48: warning: this ';' ends the 'for', which does nothing: leave it out"},
        {"if (N > 3); else N = 1; while (N++ < 3); for (N = 0; N < 3; N++); return 1;", ""},

        // Warnings about 'switch' statements with the same value in two cases
        {"switch (N) { case 1: case -1: N = 3; case 2: case 1: N = 4; case -1: N = 5; } return N;",
         "2:51: warning: a case above has the value 1 already: this one is never reached\n"
         "2:66: warning: a case above has the value -1 already: this one is never reached"},
        {"switch (M) { case MOOD_Calm: N = 3; case 0: N = 4; } return N;",
         "2:42: warning: a case above has the value 0 already: this one is never reached"},
        {"switch (N + 1) { case Max(N, 1): N = 3; case Max(N, 1): N = 4; } return N;", ""},
    };
    // About the row with L[arraycount(L)] = L[arraycount(L) - 1]: the element on the left is made
    // before the right side is computed. If L has 3 elements, L[3] is added first, and
    // arraycount(L) is then 4. The right side reads L[3], the new element itself, instead of L[2].
    // Counting another array on the right side causes no warning.
    RunInCore(
        []
        {
            // Test is derived from Device, so Forms has to be compiled first. Cases are compared
            // by their numbers: MOOD_Calm is 0, so a 'case 0' below it is reported. Only constant
            // values are compared, and two cases with Max(N, 1) cause no warning.
            MakeForms();
            // A ';' directly behind an 'if' is reported unless an 'else' follows. Behind 'while'
            // and 'for' it is reported only if a block in braces follows, which looks like the
            // body of the loop. An empty loop such as 'while (N++ < 3);' before another statement
            // causes nothing.
            for (const FMistakeRow& Row : Rows)
                Check(Row, "class Test expands Device; int F(int N, EMood M) {\n", "}");
            // A variable hides a constant or an enumeration's value of the same name. It doesn't
            // matter whether the variable is inherited, like Health and Weapon, or declared in the
            // class itself, like PART_Head. The warning stands at the hidden name, not at the
            // variable. Oil has no such variable, and causes no message.
            EXPECT_EQ(
                CompileAlone("class Test expands Pawn; const Health = 200; const Oil = 5;\n"
                             "enum EPart { PART_Head, Weapon } int PART_Head;"),
                "1:32: warning: Pawn has a variable Health, which hides this one: take another name\n"
                "2:14: warning: Test has a variable PART_Head, which hides this one: take another name\n"
                "2:25: warning: Pawn has a variable Weapon, which hides this one: take another name\n");
        });
}

// Some other languages call the super class 'base'. In this one, Base is a variable of an actor
// and holds the actor that it stands on. So base.Touch(Other) is valid and calls that actor's
// function, which is why the compiler gives a warning and no error.
TEST_F(FMessagesTest, TheWordBaseOfOtherLanguages)
{
    RunInCore(
        []
        {
            // Only the first call is reported. The row begins behind the 25 characters of 'void
            // Touch(Actor Other) {', so 2:26 is the position of 'base.Touch(Other)'. The same call
            // with a capital B causes no warning, and neither does base.Destroy(), which isn't the
            // function that contains the calls.
            const FMistakeRow Row = {
                "base.Touch(Other); Base.Touch(Other); base.Destroy();",
                "2:26: warning: 'super.Touch(...)' calls the super class's function: Base is "
                "the actor that this one stands on"};
            Check(Row, "class Test expands Pawn;\nvoid Touch(Actor Other) {", "}");
        });
}

// The compiler must find classes in other packages, even if the text mentions them only in class'NAME', not
// as types.
TEST_F(FMessagesTest, ClassesAreFoundByTheirNamesAlone)
{
    RunInCore(
        []
        {
            // Spark appears only in the body of a function, and Torch only in the default values.
            // Neither name comes with its package, and Kind has the type class<Actor>, so nothing
            // else in the text leads to the two classes. The empty result shows that both were
            // found, since an unknown class in a default value causes at least a warning.
            EXPECT_EQ(CompileAlone(
                          "class Test expands Actor; class<Actor> Kind;\nvoid F() { Spawn(class'Spark'); }\n"
                          "default\n{\nKind=Class'Torch'\n}"),
                      "");
            // The two classes called Torch are in different packages and can exist side by side,
            // so this is only a warning. It stands at the name of the class, behind the six
            // characters of 'class '.
            EXPECT_EQ(CompileAlone("class Torch expands Actor;"),
                      "1:7: warning: there is a class VGame.Torch, too: take another name, or the level "
                      "editor confuses them\n");
        });
}

// A native class is declared in C++, and can have a script source text as well. The compiler must report
// everything in this text that contradicts the C++ declaration.
TEST_F(FMessagesTest, TextsOfNativeClasses)
{
    static const FMistakeRow Rows[] = {
        {"class Lab expands Commandlet;", "1:19: native code derives the class from Object"},
        {"transient class Lab expands Object;",
         "1:1: the class is native: only its C++ declaration has such words"},
        {"class Lab expands Object; int Count;",
         "1:31: the class is native: its variables stand in the member table of ULab"},
        {"class Lab expands Object; int SumTo(float Max) { return 1; }",
         "1:31: Lab declares 'int SumTo(int Max)': keep these types"},
        {"class Lab expands Object; void Sleep(float Seconds) {}", "1:32: there is a function Sleep already"},
    };
    RunInCore(
        []
        {
            // The same first step as in MakeLab. Lab.kvc isn't compiled here, because each row
            // brings a text of its own for class Lab.
            DeclareNativeClasses(ULab::StaticClass()->GetOuterUPackage());
            // The texts have to go into the package that contains the native class. In another
            // package, Lab would be a class of its own and have no C++ declaration to contradict.
            const TCHAR* Package = ULab::StaticClass()->GetOuter()->GetName();
            // Calls Compile directly, because CompileAlone would choose a new package for each
            // row. All rows here are texts for one and the same class.
            for (const auto& [Text, Messages] : Rows)
                EXPECT_EQ(Compile(Package, {Text}), std::string(Messages) + "\n");
        });
}
