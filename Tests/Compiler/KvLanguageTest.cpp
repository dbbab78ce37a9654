// Compiles scripts and runs them.

#include "KvCompilerFixture.h"
#include "KvField.h"
#include "KvPageExamples.h"

using FLanguageTest = FCompilerFixture;

// Records the lines that script logs.
class FScriptLog : public FOutputDevice
{
public:
    // Takes the place of the global log and keeps the previous device for the destructor, which
    // puts it back. Objects of this class therefore have to end in the reverse order of their
    // creation.
    FScriptLog() : Old(std::exchange(GLog, this)) {}
    ~FScriptLog() { GLog = Old; }
    void Serialize(const TCHAR* Line, EName Event) override
    {
        // Other events of the core are dropped. Warnings of the script machine are kept, so a
        // script that runs into one adds a line and fails the comparison with the expected text.
        if (Event == NAME_ScriptLog || Event == NAME_ScriptWarning)
            Text += appToUtf8(Line) + "\n";
    }
    std::string Text;

private:
    FOutputDevice* Old;
};

// Runs the function Main of a new object, and returns the lines that it logs.
static std::string RunMain(const TCHAR* Class)
{
    // Class is a full path such as "Animals.Dog", so its package has to be compiled before.
    UObject* Object =
        UObject::StaticConstructObject(FindObject<UClass>(nullptr, Class), UObject::GetTransientPackage());
    const FScriptLog Log;
    Object->InitExecution();
    // Main takes no parameters, so there is no block of parameter values to pass.
    Object->ProcessEvent(Object->FindFunctionChecked(TEXT("Main")), nullptr);
    return Log.Text;
}

TEST_F(FLanguageTest, EveryFormOfTheLanguageRuns)
{
    RunInCore(
        []
        {
            MakeForms();
            UClass* Class = FindObject<UClass>(nullptr, TEXT("Forms.Machine"));
            UObject* Machine = UObject::StaticConstructObject(Class, UObject::GetTransientPackage());
            const FScriptLog Log;
            Machine->InitExecution();
            Machine->ProcessEvent(Machine->FindFunctionChecked(TEXT("Main")), nullptr);
            // Gives the code of the current state eight steps of half a second, four seconds in
            // all. A Sleep(1) that begins in one step has 0.5 seconds left after the next and 0
            // after the one that follows. In that same step, the statements behind it go on.
            for (INT i = 0; i < 8; i++)
                Machine->ProcessState(0.5f);
            EXPECT_EQ(Log.Text, ReadText("Machine.txt"));
        });
}

// Compiles the classes in the documentation's examples, which build on package Engine.
TEST_F(FLanguageTest, TheExamplesInTheDocumentationCompile)
{
    RunInCore(
        []
        {
            const auto Classes = ReadExamples(TEXTS "../../../Content/Script/README.md");
            EXPECT_EQ(Compile(TEXT("Shards"), Classes), "");
            // A list without examples could cause no messages either, so the classes are also
            // looked up by name.
            for (const TCHAR* Name : {TEXT("Herb"), TEXT("Biter"), TEXT("Lantern")})
                EXPECT_TRUE(FindObject<UClass>(nullptr, *(FString(TEXT("Shards.")) + Name)));
        });
}

// Compiles a class while its super class is loaded a second time. This happens if all packages were closed
// before. For example, the new class is derived from Object, and uses a texture. The compiler loads the
// package of the texture. This package needs package Core, so Core is opened again, and class Object is
// loaded from it again. The new class must compile nevertheless.
TEST_F(FLanguageTest, AClassCompilesWhileItsSuperClassIsLoadedAgain)
{
    RunInCore(
        []
        {
            UObject::ResetLoaders(nullptr, 0, 0);
            // The texture in the default values is what makes the compiler open a package in the
            // middle of its work. The checks below show that both default values still reached the
            // new class.
            EXPECT_EQ(Compile(TEXT("Objects"), {"class Painted expands Object; int Coats; Object Paint;\n"
                                                "default\n{\nCoats=3\nPaint=Texture'VTextures.Glow'\n}"}),
                      "");
            UObject* Painted = FindObject<UClass>(nullptr, TEXT("Objects.Painted"))->GetDefaultObject();
            EXPECT_EQ(Field<INT>(Painted, TEXT("Coats")), 3);
            EXPECT_TRUE(Field<UObject*>(Painted, TEXT("Paint")));
            // Closes the packages once more. This time the type Hero of a variable, not an object
            // in the default values, leads the compiler to another package.
            UObject::ResetLoaders(nullptr, 0, 0);
            EXPECT_EQ(Compile(TEXT("Types"), {"class Friendly expands Object; Hero Friend;"}), "");
        });
}

// The package of the texture is already open, but the texture itself isn't loaded yet. Another package has a
// texture of the same name.
TEST_F(FLanguageTest, ADefaultValueComesFromThePackageInItsPath)
{
    RunInCore(
        []
        {
            EXPECT_TRUE(UObject::LoadPackage(nullptr, TEXT("Engine")));
            UClass* Texture = FindObject<UClass>(nullptr, TEXT("Engine.Texture"));
            UPackage* Other = UObject::CreatePackage(nullptr, TEXT("Other"));
            // The decoy: it is in memory before the compiler runs, so a search for a texture by
            // the name Stone alone could return this one.
            UObject::StaticConstructObject(Texture, Other, TEXT("Stone"), RF_Public);
            EXPECT_EQ(Compile(TEXT("Objects"), {"class Painted expands Object; Object First, Second;\n"
                                                "default\n{\nFirst=Texture'VTextures.Glow'\n"
                                                "Second=Texture'VTextures.Stone'\n}"}),
                      "");
            UObject* Painted = FindObject<UClass>(nullptr, TEXT("Objects.Painted"))->GetDefaultObject();
            // Both textures are called Stone, so only the path tells which one was taken.
            EXPECT_EQ(FString(Field<UObject*>(Painted, TEXT("Second"))->GetPathName()),
                      TEXT("VTextures.Stone"));
        });
}

// A class can declare a type or an enumeration's value that has the same name as an inherited one.
TEST_F(FLanguageTest, AClassUsesItsOwnTypesBeforeInheritedOnes)
{
    RunInCore(
        []
        {
            // In Dog's own enumeration MOOD_Calm is 1, in the inherited one it is 0. The logged 1
            // therefore shows which was used. Likewise, Toys.Text compiles only if Box means Dog's
            // struct with a member Text.
            const std::vector<std::string> Texts = {
                "class Animal expands Object; enum EMood { MOOD_Calm, MOOD_Angry }",
                "class Dog expands Animal; enum EMood { MOOD_Hungry, MOOD_Calm } EMood Mood;\n"
                "struct Box { string Text; } Box Toys; // class Object has a struct Box, too\n"
                "void Main() { Toys.Text = \"Ball\"; Mood = MOOD_Calm; Log(Mood @ Toys.Text); }"};
            EXPECT_EQ(Compile(TEXT("Animals"), Texts), "");
            EXPECT_EQ(RunMain(TEXT("Animals.Dog")), "1 Ball\n");
        });
}

// Two classes have enumerations with a value MODE_On, but its number differs.
TEST_F(FLanguageTest, AValueBelongsToTheEnumerationOfItsVariable)
{
    RunInCore(
        []
        {
            // MODE_On is 1 in EDoor and 2 in EOven, so the first line is "2 1 True". After
            // Set(MODE_Off), O.Mode is 1. Next(1) finds no matching case and returns MODE_On,
            // which is 2, and Next(2) returns MODE_Off, which is 1: "1 False 2 1".
            const std::vector<std::string> Texts = {
                "class Door expands Object; enum EDoor { MODE_Off, MODE_On } EDoor Mode;",
                "class Oven expands Object; enum EOven { MODE_Broken, MODE_Off, MODE_On } EOven Mode;\n"
                "void Set(EOven New) { Mode = New; }",
                "class Cook expands Object;\n"
                "EOven Next(EOven Old) { switch (Old) { case MODE_On: return MODE_Off; } return MODE_On; }\n"
                "void Main()\n{\n"
                "local Oven O; local Door D; O = new class'Oven'; D = new class'Door';\n"
                "O.Mode = MODE_On; D.Mode = MODE_On; Log(O.Mode @ D.Mode @ (O.Mode == MODE_On));\n"
                "O.Set(MODE_Off); Log(O.Mode @ (MODE_Off != O.Mode) @ Next(O.Mode) @ "
                "Next(Next(O.Mode)));\n}"};
            EXPECT_EQ(Compile(TEXT("House"), Texts), "");
            EXPECT_EQ(RunMain(TEXT("House.Cook")), "2 1 True\n1 False 2 1\n");
        });
}

TEST_F(FLanguageTest, StatesThatOverrideOrExpandOthers)
{
    RunInCore(
        []
        {
            // GotoState('Auto') enters the state in which objects begin. Elixir declares Ready
            // again without 'auto', and still begins there. Brew moves the start to Raw, and Stew
            // keeps this although it declares Ready again. Hunting expands a state that is
            // declared behind it: Look logs "hunts" and then Roaming's "looks", and Walk comes
            // from Roaming. Prey's struct Rest doesn't hide the function Rest. Syrup may name the
            // state Raw, which only Brew declares, without a warning.
            const std::vector<std::string> Texts = {
                "class Syrup expands Object; auto state Ready { void Touch() { Log(\"Syrup\"); } }\n"
                "state Empty {} void Touch() {} void Ferment() { GotoState('Raw'); } void Main() { "
                "GotoState('Auto'); Touch(); }",
                "class Elixir expands Syrup; state Ready { void Touch() { Log(\"Elixir\"); } }",
                "class Brew expands Syrup; state Ready {} auto state Raw { void Touch() { Log(\"Brew\"); } }",
                "class Stew expands Brew; state Ready {}",
                "class Hunter expands Object; void Main() { GotoState('Hunting'); Look(); Walk(); Rest(); }\n"
                "void Look() {} void Walk() {}\n"
                "state Hunting expands Roaming { void Look() { Log(\"hunts\"); super.Look(); } }\n"
                "state Roaming { void Look() { Log(\"looks\"); } void Walk() { Log(\"walks\"); } }"
                "void Rest() { Log(\"rests\"); }",
                "class Prey expands Hunter; struct Rest { int Hours; }"};
            EXPECT_EQ(Compile(TEXT("Forest"), Texts), "");
            EXPECT_EQ(RunMain(TEXT("Forest.Elixir")), "Elixir\n");
            EXPECT_EQ(RunMain(TEXT("Forest.Brew")), "Brew\n");
            EXPECT_EQ(RunMain(TEXT("Forest.Stew")), "Brew\n");
            EXPECT_EQ(RunMain(TEXT("Forest.Prey")), "hunts\nlooks\nwalks\nrests\n");
        });
}

// A function can end without a 'return': its result is zero then, whatever the caller's variable contained.
TEST_F(FLanguageTest, AFunctionWithoutReturnHasAnEmptyResult)
{
    RunInCore(
        []
        {
            EXPECT_EQ(
                Compile(
                    TEXT("Empty"),
                    {"class Test expands Object; struct Pair { int A; string B; }\n"
                     "object Find() {} string Word() {} bool Is() {} vector Where() {} Pair Both() {}\n"
                     "array<int> All() {} int Count(int N) { if (N > 3) return N; }\n"
                     "void Main()\n{\n"
                     "local object O; local string S; local bool B; local vector V; local Pair P;\n"
                     "local array<int> A; local int N;\n"
                     "O = self; S = \"old\"; B = true; V = vect(1, 2, 3); P.A = 1; P.B = \"old\"; A[2] = 1;\n"
                     "O = Find(); S = Word(); B = Is(); V = Where(); P = Both(); A = All();\n"
                     "N = Count(5); Log(\"\" $ N); N = Count(2);\n"
                     "Log(O @ S @ B @ V @ P.A $ P.B @ arraycount(A) @ N);\n}"}),
                "3:61: warning: 'return' is missing: Count can end here without a result\n");
            // Count(5) returns 5, and Count(2) reaches its end, so N goes from 5 to 0. The two
            // spaces behind None enclose the empty string, and the array that had three elements
            // has none.
            EXPECT_EQ(RunMain(TEXT("Empty.Test")), "5\nNone  False 0.000000,0.000000,0.000000 0 0 0\n");
        });
}

// The inner call of a singular function does nothing.
TEST_F(FLanguageTest, AFunctionThatDoesntRunHasAnEmptyResult)
{
    RunInCore(
        []
        {
            EXPECT_EQ(
                Compile(TEXT("Idle"),
                        {"class Test expands Object;\n"
                         "singular int Once(int N) { local int R; R = 9; R = Once(N); return R; }\n"
                         "singular string Word() { local string S; S = \"old\"; S = Word(); return S; }\n"
                         "singular bool Is() { local bool B; B = true; B = Is(); return B; }\n"
                         "void Main() { Log(Once(1) @ Word() @ Is()); }"}),
                "");
            // The outer Once sets R to 9, and the inner call replaces this by 0, which the outer
            // one returns. The empty result of Word stands between the two spaces.
            EXPECT_EQ(RunMain(TEXT("Idle.Test")), "0  False\n");
        });
}

TEST_F(FLanguageTest, ClassesHaveTheirOwnOperators)
{
    RunInCore(
        []
        {
            EXPECT_EQ(Compile(TEXT("Moths"),
                              {"class Test expands Object; struct Moth { string Kind; int Size; }\n"
                               "Moth Add_MothInt(Moth A, int B) { A.Size += B; return A; }\n"
                               "string Concat_StringMoth(string A, Moth B) { return A $ B.Size @ B.Kind; }\n"
                               "void Main() { local Moth M; M.Kind = \"hawk\"; Log(\"A \" $ M + 3 $ 2); }"}),
                      "");
            // '+' comes before '$', so M + 3 is computed first and gives a Moth of size 3. "A " $
            // Moth then calls the class's function and gives "A 3 hawk", and the 2 is appended as
            // usual.
            EXPECT_EQ(RunMain(TEXT("Moths.Test")), "A 3 hawk2\n");
        });
}

TEST_F(FLanguageTest, WholeNumbersAreMultipliedByFractions)
{
    RunInCore(
        []
        {
            EXPECT_EQ(
                Compile(TEXT("Numbers"),
                        {"class Test expands Object; int Health, N, Most;\n"
                         "void Main() { Health *= 0.7; N /= 0.1; Most *= 1.0; Log(Health @ N @ Most); }\n"
                         "default\n{\nHealth=100\nN=10\nMost=2147483647\n}"}),
                "");
            // The last number checks the precision. A 32-bit float can't hold 2147483647: the
            // nearest one is 2147483648, which is too large for an int.
            EXPECT_EQ(RunMain(TEXT("Numbers.Test")), "70 100 2147483647\n");
        });
}

TEST_F(FLanguageTest, ArraysCanHaveOneElement)
{
    RunInCore(
        []
        {
            // The default value 4 becomes 5 in the loop, which runs once. Add gets a copy of the
            // array, so it returns 6 while A[0] is logged as 5.
            EXPECT_EQ(Compile(TEXT("Few"),
                              {"class Test expands Object; const Count = 1; struct S { string T[Count]; }\n"
                               "int A[Count]; S B;\n"
                               "int Add(int P[1]) { P[0]++; return P[0]; }\n"
                               "void Main() { local float L[1]; local int i; L[0] = 0.5; B.T[0] = \"b\";\n"
                               "for (i = 0; i < arraycount(A); i++) A[i]++;\n"
                               "Log(A[0] @ L[0] @ B.T[0] @ Add(A) @ arraycount(L)); }\n"
                               "default\n{\nA(0)=4\n}"}),
                      "");
            EXPECT_EQ(RunMain(TEXT("Few.Test")), "5 0.500000 b 6 1\n");
            // Here the compiler knows A and T only from the finished class Test, and must still
            // treat them as arrays. The single message stands at the bracket behind B, which is a
            // struct.
            EXPECT_EQ(Compile(TEXT("Other"), {"class User expands Test; int N;\n"
                                              "void Main() { N = A[0]; B.T[0] = \"c\"; N = B[0]; }"}),
                      "2:44: this is no array\n");
        });
}

TEST_F(FLanguageTest, TextsAndCommentsInDefaultValues)
{
    RunInCore(
        []
        {
            // Comment signs inside a text belong to the text, and quotes inside a comment to the
            // comment. Both lines that set N are comments, so N stays 0. The script reads \22 as a
            // quote, as the end of the second expected line shows.
            const std::string Defaults = "default // values\n/* of\nthe sign */\n{\n"
                                         "    /* first */\n"
                                         "    Texts(0)=\"One\\nTwo\" // \"lines\"\n"
                                         "    Texts(1)=\"Say \\\"no\\\" // \\\\ \\22\" /* quotes */\n"
                                         "    // N=5\n"
                                         "    /* N=6\n"
                                         "    N=7 */\n"
                                         "    Inner=(Text=\"a\\nb\",Size=-.5)\n"
                                         "}\n";
            EXPECT_EQ(Compile(TEXT("Texts"),
                              {"class Sign expands Object; struct Part { string Text; float Size; }\n"
                               "string Texts[2]; int N; Part Inner;\n"
                               "void Main() { Log(Texts[0]); Log(Texts[1]); Log(N @ Inner.Text @ "
                               "Inner.Size); }\n" +
                               Defaults + "// the end\n"}),
                      "");
            EXPECT_EQ(RunMain(TEXT("Texts.Sign")), "One\nTwo\nSay \"no\" // \\ \"\n0 a\nb -0.500000\n");
            // The level editor shows and saves this text, without the default values.
            const FString Text = FindObject<UClass>(nullptr, TEXT("Texts.Sign"))->ScriptText->Text;
            // InStr returns a negative number if it finds nothing. The block of default values is
            // cut out of the middle: the comment behind it has to remain.
            EXPECT_GT(Text.InStr(TEXT("// the end")), 0);
            EXPECT_LT(Text.InStr(TEXT("default")), 0);
            // An exported text gets the values that the class has in the level editor.
            EXPECT_EQ(AddDefaults(TEXT("default // {\n{\nN=5\n}\n"), TEXT("N=6\n")),
                      TEXT("default // {\n{\nN=6\n\nN=5\n}\n"));
        });
}
