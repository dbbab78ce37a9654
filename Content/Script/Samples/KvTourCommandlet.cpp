// kvcc tour: shows what scripts can do.

#include "../KvScriptPackages.h"

using namespace KvCode;

static FCode Concat(const FCode& A, const FCode& B)
{
    return Native(NATIVE_Concat_StringString, {A, B});
}
static FCode Say(const FCode& Text)
{
    return Native(NATIVE_Log, {Text});
}

// int Sum(int N)
// {
//     while (N > 0)
//         Total += N--;
//     return Total;
// }
static void DeclareSum(UClass* Tour)
{
    FFunctionBuilder Sum(Tour, TEXT("int Sum(int N)"));
    Sum.Local(TEXT("int Total"));
    const FCode N = Sum(TEXT("N")), Total = Sum(TEXT("Total"));
    Sum.Finish(While(Native(NATIVE_Greater_IntInt, {N, Int(0)}),
                     Native(NATIVE_AddEqual_IntInt, {Total, Native(NATIVE_SubtractSubtract_Int, {N})})) +
               Return(Total));
}

// string Reverse(string Text)
// {
//     if (Text == "")
//         return "";
//     return Reverse(Mid(Text, 1)) $ Left(Text, 1);
// }
static void DeclareReverse(UClass* Tour)
{
    FFunctionBuilder Reverse(Tour, TEXT("string Reverse(string Text)"));
    const FCode Text = Reverse(TEXT("Text")), Empty = Str(TEXT(""));
    const FCode Rest = Call(TEXT("Reverse"), {Native(NATIVE_Mid, {Text, Int(1)})}, sizeof(FString));
    Reverse.Finish(If(Native(NATIVE_EqualEqual_StringString, {Text, Empty}), Return(Empty)) +
                   Return(Concat(Rest, Native(NATIVE_Left, {Text, Int(1)}))));
}

// string Draw(float A, float B)
// {
//     while (Count < 63 && X * X + Y * Y < 4)
//     {
//         NewX = X * X - Y * Y + A;
//         Y = 2 * X * Y + B;
//         X = NewX;
//         Count++;
//     }
//     return Mid(" .,:;i=+*#%@&$MW", Count / 4, 1);
// }
static void DeclareDraw(UClass* Tour)
{
    FFunctionBuilder Draw(Tour, TEXT("string Draw(float A, float B)"));
    Draw.Local(TEXT("float X")).Local(TEXT("float Y")).Local(TEXT("float NewX")).Local(TEXT("int Count"));
    const FCode X = Draw(TEXT("X")), Y = Draw(TEXT("Y")), NewX = Draw(TEXT("NewX")),
                Count = Draw(TEXT("Count"));
    const auto Times = [](const FCode& A, const FCode& B) {
        return Native(NATIVE_Multiply_FloatFloat, {A, B});
    };
    const auto Plus = [](const FCode& A, const FCode& B) { return Native(NATIVE_Add_FloatFloat, {A, B}); };
    const FCode Difference = Native(NATIVE_Subtract_FloatFloat, {Times(X, X), Times(Y, Y)});

    Draw.Finish(While(And(Native(NATIVE_Less_IntInt, {Count, Int(63)}),
                          Native(NATIVE_Less_FloatFloat, {Plus(Times(X, X), Times(Y, Y)), Float(4)})),
                      Let(NewX, Plus(Difference, Draw(TEXT("A")))) +
                          Let(Y, Plus(Times(Float(2), Times(X, Y)), Draw(TEXT("B")))) + Let(X, NewX) +
                          Native(NATIVE_AddAdd_Int, {Count})) +
                Return(Native(NATIVE_Mid, {Str(TEXT(" .,:;i=+*#%@&$MW")),
                                           Native(NATIVE_Divide_IntInt, {Count, Int(4)}), Int(1)})));
}

// int Main(string Parms)
// {
//     Log("Hello! This is a script of class " $ Class.Name $ ".");
//     Log("It adds the numbers from 1 to 100: " $ Sum(100));
//     Log("It turns a word round: " $ Reverse("Kalvex"));
//     Log("It draws the Mandelbrot set:");
//     for (B = -1.1; B <= 1.15; B += 0.1)
//     {
//         Line = "";
//         for (A = -2.2; A <= 0.8; A += 0.05)
//             Line = Line $ Draw(A, B);
//         Log(Line);
//     }
// }
static void DeclareMain(UClass* Tour)
{
    FFunctionBuilder Main(Tour, TEXT("int Main(string Parms)"));
    Main.Local(TEXT("float A")).Local(TEXT("float B")).Local(TEXT("string Line"));
    const FCode A = Main(TEXT("A")), B = Main(TEXT("B")), Line = Main(TEXT("Line"));
    const auto For = [](const FCode& Variable, FLOAT First, FLOAT Last, FLOAT Step, const FCode& Body)
    {
        return Let(Variable, Float(First)) +
               While(Native(NATIVE_LessEqual_FloatFloat, {Variable, Float(Last)}),
                     Body + Native(NATIVE_AddEqual_FloatFloat, {Variable, Float(Step)}));
    };
    const FCode ClassName = Convert(
        EX_NameToString, In(Main(TEXT("Class")), Var(FindField(UObject::StaticClass(), TEXT("Name")))));

    Main.Finish(
        Say(Concat(Concat(Str(TEXT("Hello! This is a script of class ")), ClassName), Str(TEXT(".")))) +
        Say(Concat(Str(TEXT("It adds the numbers from 1 to 100: ")),
                   Convert(EX_IntToString, Call(TEXT("Sum"), {Int(100)}, sizeof(INT))))) +
        Say(Concat(Str(TEXT("It turns a word round: ")),
                   Call(TEXT("Reverse"), {Str(TEXT("Kalvex"))}, sizeof(FString)))) +
        Say(Str(TEXT("It draws the Mandelbrot set:"))) +
        For(B, -1.1f, 1.15f, 0.1f,
            Let(Line, Str(TEXT(""))) +
                For(A, -2.2f, 0.8f, 0.05f,
                    Let(Line, Concat(Line, Call(TEXT("Draw"), {A, B}, sizeof(FString))))) +
                Say(Line)));
}

void DeclareSamples(UPackage* Package)
{
    UClass* Tour = DeclareClass(Package, TEXT("TourCommandlet"), UCommandlet::StaticClass());
    SetDefault(Tour, TEXT("HelpSummary"), TEXT("Shows what scripts can do"));
    SetDefault(Tour, TEXT("bLogToConsole"), TEXT("True"));
    DeclareSum(Tour);
    DeclareReverse(Tour);
    DeclareDraw(Tour);
    DeclareMain(Tour);
}
