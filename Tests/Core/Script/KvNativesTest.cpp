// Native functions called from bytecode, with unusual operands.

#include <cmath>
#include "KvScriptFixture.h"

// The script type that corresponds to a C++ type
template<class T>
static const TCHAR* TypeName;
// Run passes these names to ValueOf as the type of the result. The general template has no
// initializer, so a type without a specialization would still compile but yield a null pointer;
// add one before using Run with a new type.
template<>
const TCHAR* TypeName<BYTE> = TEXT("byte");
template<>
const TCHAR* TypeName<INT> = TEXT("int");
template<>
const TCHAR* TypeName<FLOAT> = TEXT("float");
template<>
const TCHAR* TypeName<FName> = TEXT("name");
template<>
const TCHAR* TypeName<FString> = TEXT("string");
template<>
const TCHAR* TypeName<FVector> = TEXT("Vector");
template<>
const TCHAR* TypeName<FRotator> = TEXT("Rotator");
template<>
const TCHAR* TypeName<UObject*> = TEXT("Object");

// Evaluates natives and conversions on one Calculator object. Most tests are tables of expressions
// with expected values, run row by row; its properties serve as targets for operators that write
// to a variable.
class FNativesTest : public FScriptTest
{
protected:
    FNativesTest()
    {
        Class = DeclareClass(Package, TEXT("Calculator"), UObject::StaticClass(),
                             {TEXT("byte Byte"), TEXT("int Int"), TEXT("Vector X"), TEXT("Vector Y"),
                              TEXT("Vector Z"), TEXT("Rotator Rotator")});
        Object = New(Class);
    }

    // T must fit what the expression yields. Comparisons and other booleans are run as INT, which
    // lets a test insist on exactly 0 or 1.
    template<class T>
    T Run(const FCode& Expression)
    {
        return ValueOf<T>(Object, TypeName<T>, Expression);
    }

    // Hides the function KvCode::Object inside the tests, which is why they write its full name.
    UObject* Object;
};

static std::string Text(const FString& S)
{
    return appToUtf8(*S);
}
static std::string Text(const FVector& V)
{
    // Values below half of the last printed digit would round to zero but could keep a minus sign,
    // as -0.0001 does.
    const auto Clean = [](FLOAT F) { return std::fabs(F) < 0.0005f ? 0.f : F; }; // avoids "-0.000"
    return Text(FString::Printf(TEXT("%.3f,%.3f,%.3f"), Clean(V.X), Clean(V.Y), Clean(V.Z)));
}
// Prints the raw numbers without reducing them to one turn, so 65536 and 0 remain different.
static std::string Text(const FRotator& R)
{
    return Text(FString::Printf(TEXT("%i,%i,%i"), R.Pitch, R.Yaw, R.Roll));
}

// With const char* as T, Expected holds the printed form, and the test compares it with Text() of
// the value.
template<class T>
struct FNativeCase
{
    FCode Code;
    T Expected;
};

TEST_F(FNativesTest, IntsAndBooleans)
{
    const FCode One = Float(1);
    // Shift counts use their low five bits: 33 acts as 1, so 1 << 33 is 2. >> keeps the sign,
    // while >>> fills with zeros: 0xFFFFFFF8 >>> 28 is 15. Division truncates towards zero and
    // gives 0 for a zero divisor, and products wrap: 65536 * 65537 is 2^32 + 65536, leaving 65536.
    // Any nonzero operand is true, so 4 and 8 are equal as booleans. Clamp tests the lower bound
    // first, so 5 with the reversed bounds 10 and 1 gives 10.
    const FNativeCase<INT> Cases[] = {
        {Native(NATIVE_LessLess_IntInt, {Int(1), Int(33)}), 2},
        {Native(NATIVE_GreaterGreater_IntInt, {Int(-8), Int(1)}), -4},
        {Native(NATIVE_GreaterGreaterGreater_IntInt, {Int(-8), Int(28)}), 15},
        {Native(NATIVE_Divide_IntInt, {Int(-7), Int(2)}), -3},
        {Native(NATIVE_Divide_IntInt, {Int(7), Int(0)}), 0},
        {Native(NATIVE_Divide_IntInt, {Int(MININT), Int(-1)}), MININT},
        {Native(NATIVE_Multiply_IntInt, {Int(65536), Int(65537)}), 65536},
        {Native(NATIVE_Less_IntInt, {Int(-1), Int(1)}), 1},
        {Native(NATIVE_XorXor_BoolBool, {Int(4), Int(8)}), 0},
        {Native(NATIVE_EqualEqual_BoolBool, {Int(4), Int(8)}), 1},
        {Native(NATIVE_Clamp, {Int(5), Int(10), Int(1)}), 10},
        {Native(NATIVE_Clamp, {Int(5), Int(1), Int(3)}), 3},
        {Native(NATIVE_Min, {Int(-1), Int(2)}), -1},
        {Native(NATIVE_Max, {Int(-1), Int(2)}), 2},
        {Native(NATIVE_Rand, {Int(0)}), 0},
        {Native(NATIVE_Rand, {Int(-5)}), 0},
        {Native(NATIVE_ComplementEqual_FloatFloat, {One, Float(1.00009f)}), 1},
        {Native(NATIVE_ComplementEqual_FloatFloat, {One, Float(1.0002f)}), 0},

        {Native(NATIVE_EqualEqual_NameName, {Name(TEXT("Door")), Name(TEXT("DOOR"))}), 1},
        {Native(NATIVE_NotEqual_NameName, {Name(TEXT("Door")), Name(NAME_None)}), 1},
        {Native(NATIVE_EqualEqual_ObjectObject, {Self(), Self()}), 1},
        {Native(NATIVE_NotEqual_ObjectObject, {Self(), KvCode::Object(nullptr)}), 1},
    };
    // The rows have no names, so a failure reports the row's index, counted from 0.
    for (const auto& Case : Cases)
        EXPECT_EQ(Run<INT>(Case.Code), Case.Expected) << "case " << &Case - Cases;
}

// If one of the numbers is NaN (not a number), script treats <, <= and == as true, and >, >= and != as false.
// In C++, only != would be true.
TEST_F(FNativesTest, Comparisons)
{
    const struct
    {
        INT Number;
        // Expected results with NaN on either side, for 1 against 2, and for 2 against 2.
        INT WithNan, WithLess, WithEqual;
    } Cases[] = {
        {NATIVE_Less_FloatFloat, 1, 1, 0},         {NATIVE_LessEqual_FloatFloat, 1, 1, 1},
        {NATIVE_EqualEqual_FloatFloat, 1, 0, 1},   {NATIVE_Greater_FloatFloat, 0, 0, 0},
        {NATIVE_GreaterEqual_FloatFloat, 0, 0, 1}, {NATIVE_NotEqual_FloatFloat, 0, 1, 0},
    };
    for (const auto& Case : Cases)
    {
        const auto Compare = [&](FLOAT A, FLOAT B) {
            return Run<INT>(Native(Case.Number, {Float(A), Float(B)}));
        };
        // WithNan is used twice because NaN must give the same answer as the left and as the right
        // operand.
        EXPECT_THAT((std::vector<INT>{Compare(NAN, 1), Compare(1, NAN), Compare(1, 2), Compare(2, 2)}),
                    testing::ElementsAre(Case.WithNan, Case.WithNan, Case.WithLess, Case.WithEqual))
            << Case.Number;
    }
}

// && and || evaluate their second operand only if it decides the result.
TEST_F(FNativesTest, ShortCircuits)
{
    // An integer addition given a string operand, used where the second operand must not be
    // evaluated.
    const FCode Error = Native(NATIVE_Add_IntInt, {Str(TEXT("")), Int(0)});
    EXPECT_EQ(Run<INT>(And(Bool(0), Error)), 0);
    // The result is 1, not the 2 of the first operand: the operators return a clean boolean.
    EXPECT_EQ(Run<INT>(Or(Int(2), Error)), 1);
    // 4 and 8 share no bit, so a bitwise "and" would give 0 here.
    EXPECT_EQ(Run<INT>(And(Int(4), Or(Bool(0), Int(8)))), 1);
}

TEST_F(FNativesTest, Floats)
{
    // The remainder takes the sign of the dividend: -5.5 % 2 is -1.5. Unlike integers, floats
    // divided by zero give infinity. FClamp turns NaN into the lower bound, in line with NaN < 1
    // being true in script. Lerp and Smerp take the fraction first: 10 + 0.25 * 10 is 12.5, and 3
    // * 0.25^2 - 2 * 0.25^3 is 0.15625.
    const FNativeCase<FLOAT> Cases[] = {
        {Native(NATIVE_Percent_FloatFloat, {Float(-5.5f), Float(2)}), -1.5f},
        {Native(NATIVE_MultiplyMultiply_FloatFloat, {Float(2), Float(-2)}), 0.25f},
        {Native(NATIVE_Divide_FloatFloat, {Float(-1), Float(0)}), -INFINITY},
        {Native(NATIVE_Abs, {Float(-2.5f)}), 2.5f},
        {Native(NATIVE_Loge, {Native(NATIVE_Exp, {Float(1)})}), 1},
        {Native(NATIVE_FMin, {Float(2), Float(-3)}), -3},
        {Native(NATIVE_FMax, {Float(2), Float(-3)}), 2},
        {Native(NATIVE_FClamp, {Float(NAN), Float(1), Float(2)}), 1},
        {Native(NATIVE_FClamp, {Float(5), Float(1), Float(2)}), 2},
        {Native(NATIVE_Lerp, {Float(0.25f), Float(10), Float(20)}), 12.5f},
        {Native(NATIVE_Smerp, {Float(0.25f), Float(0), Float(1)}), 0.15625f},
        {Native(NATIVE_VSize, {Vector(2, 3, 6)}), 7},
        {Native(NATIVE_Dot_VectorVector, {Vector(1, 2, 3), Vector(4, -5, 6)}), 12},
    };
    // EXPECT_FLOAT_EQ tolerates a few units in the last place, which results such as Loge(Exp(1))
    // may need.
    for (const auto& Case : Cases)
        EXPECT_FLOAT_EQ(Run<FLOAT>(Case.Code), Case.Expected) << "case " << &Case - Cases;
}

TEST_F(FNativesTest, Strings)
{
    const FCode Abc = Str(TEXT("abc")), Empty = Str(TEXT("")), Many = Int(5), Minus = Int(-2);
    // @ inserts its space even after an empty string. The results of Mid fit an end computed as an
    // unsigned number: start 0 with count -1 ends far beyond the text and gives all of it, while
    // start 1 with count -1 ends at 0 and gives nothing. Left and Right treat a negative count as
    // 0 and a large one as the whole text. Chr keeps 16 bits, so 65536 + 'A' is A. Rotators are
    // printed within one turn: 70000 - 65536 is 4464, and -1 becomes 65535.
    const FNativeCase<const char*> Texts[] = {
        {Native(NATIVE_Concat_StringString, {Abc, Abc}), "abcabc"},
        {Native(NATIVE_At_StringString, {Empty, Str(TEXT("x"))}), " x"},
        {Native(NATIVE_Mid, {Abc, Int(1)}), "bc"},
        {Native(NATIVE_Mid, {Abc, Int(1), Int(1)}), "b"},
        {Native(NATIVE_Mid, {Abc, Int(-1), Int(2)}), ""},
        {Native(NATIVE_Mid, {Abc, Int(0), Int(-1)}), "abc"},
        {Native(NATIVE_Mid, {Abc, Int(1), Int(-1)}), ""},
        {Native(NATIVE_Left, {Abc, Int(2)}), "ab"},
        {Native(NATIVE_Left, {Abc, Many}), "abc"},
        {Native(NATIVE_Left, {Abc, Minus}), ""},
        {Native(NATIVE_Right, {Abc, Int(2)}), "bc"},
        {Native(NATIVE_Right, {Abc, Many}), "abc"},
        {Native(NATIVE_Right, {Abc, Minus}), ""},
        {Native(NATIVE_Caps, {Str(TEXT("aBc1"))}), "ABC1"},
        {Native(NATIVE_Chr, {Int(65536 + 'A')}), "A"},
        {Native(NATIVE_Chr, {Int(0)}), ""},
        {Convert(EX_VectorToString, Vector(1, 2.5f, -3)), "1.000000,2.500000,-3.000000"},
        {Convert(EX_RotatorToString, Rotator(-1, 65536, 70000)), "65535,0,4464"},
    };
    for (const auto& Case : Texts)
        EXPECT_EQ(Text(Run<FString>(Case.Code)), Case.Expected) << "case " << &Case - Texts;

    // The first character fits into one byte and the second doesn't; both must survive in a string
    // constant.
    EXPECT_EQ(Run<FString>(Str(TEXT("\u00fc\u4e2d"))), TEXT("\u00fc\u4e2d"));
    const std::u16string Long(1500, 'x');
    // A longer constant is cut to 1023 characters rather than refused.
    EXPECT_EQ(Run<FString>(Str(Long.c_str())).Len(), 1023);

    const FCode Upper = Str(TEXT("ABC"));
    // == and < respect case and ~= ignores it; "ABC" sorts before "abc" because A is 65 and a is
    // 97. InStr counts from 0, returns -1 when nothing is found, and finds an empty string at 0.
    // Len and Asc work on 16-bit characters, not bytes.
    const FNativeCase<INT> Numbers[] = {
        {Native(NATIVE_EqualEqual_StringString, {Abc, Upper}), 0},
        {Native(NATIVE_ComplementEqual_StringString, {Abc, Upper}), 1},
        {Native(NATIVE_Less_StringString, {Upper, Abc}), 1},
        {Native(NATIVE_GreaterEqual_StringString, {Abc, Abc}), 1},
        {Native(NATIVE_Len, {Empty}), 0},
        {Native(NATIVE_Len, {Str(TEXT("\u0416\u4e00"))}), 2},
        {Native(NATIVE_Asc, {Empty}), 0},
        {Native(NATIVE_Asc, {Str(TEXT("\u4e00"))}), 0x4e00},
        {Native(NATIVE_InStr, {Str(TEXT("abcabc")), Str(TEXT("ca"))}), 2},
        {Native(NATIVE_InStr, {Abc, Str(TEXT("d"))}), -1},
        {Native(NATIVE_InStr, {Abc, Empty}), 0},
    };
    for (const auto& Case : Numbers)
        EXPECT_EQ(Run<INT>(Case.Code), Case.Expected) << "case " << &Case - Numbers;
}

TEST_F(FNativesTest, Conversions)
{
    // Floats are truncated, so -2.7 becomes -2, and 3e9, which is above the largest INT, becomes
    // MININT. NaN counts as false. A string is true if it is the word "true" in any case or a
    // nonzero number; "yes" is neither.
    const FNativeCase<INT> Ints[] = {
        {Convert(EX_ByteToInt, Byte(200)), 200},
        {Convert(EX_FloatToInt, Float(-2.7f)), -2},
        {Convert(EX_FloatToInt, Float(3e9f)), MININT},
        {Convert(EX_StringToInt, Str(TEXT("-12 apples"))), -12},
        {Convert(EX_FloatToBool, Float(NAN)), 0},
        {Convert(EX_FloatToBool, Float(-0.f)), 0},
        {Convert(EX_FloatToBool, Float(0.1f)), 1},
        {Convert(EX_StringToBool, Str(TEXT("TRUE"))), 1},
        {Convert(EX_StringToBool, Str(TEXT("false"))), 0},
        {Convert(EX_StringToBool, Str(TEXT("2"))), 1},
        {Convert(EX_StringToBool, Str(TEXT("0"))), 0},
        {Convert(EX_StringToBool, Str(TEXT("yes"))), 0},
    };
    for (const auto& Case : Ints)
        EXPECT_EQ(Run<INT>(Case.Code), Case.Expected) << "case " << &Case - Ints;
    // Only the low byte is kept: -1 becomes 255, and 300.5 becomes 300 and then 300 - 256 = 44.
    EXPECT_EQ(Run<BYTE>(Convert(EX_IntToByte, Int(-1))), 255);
    EXPECT_EQ(Run<BYTE>(Convert(EX_FloatToByte, Float(300.5f))), 44);
    // 16777217 is 2^24 + 1, the first whole number that a float can't hold, so it is rounded to
    // 2^24.
    EXPECT_EQ(Run<FLOAT>(Convert(EX_IntToFloat, Int(16777217))), 16777216.f);
    EXPECT_EQ(Run<FLOAT>(Convert(EX_StringToFloat, Str(TEXT("1.5")))), 1.5f);

    const FNativeCase<const char*> Texts[] = {
        {Convert(EX_FloatToString, Float(1.f / 3)), "0.333333"},
        {Convert(EX_BoolToString, Bool(1)), "True"},
        {Convert(EX_ObjectToString, Self()), "TestPackage.Calculator0"},
        {Convert(EX_ObjectToString, KvCode::Object(nullptr)), "None"},
        {Convert(EX_NameToString, Name(NAME_None)), "None"},
    };
    for (const auto& Case : Texts)
        EXPECT_EQ(Text(Run<FString>(Case.Code)), Case.Expected) << "case " << &Case - Texts;

    // Converting a string to a name finds existing names only, and adds none.
    EXPECT_EQ(Run<FName>(Convert(EX_StringToName, Str(TEXT("calculator")))), FName(TEXT("Calculator")));
    // Counted after the conversion above, so only names added by the next Run can raise the
    // number.
    const INT NameCount = FName::GetMaxNames();
    EXPECT_EQ(Run<FName>(Convert(EX_StringToName, Str(TEXT("no such name")))), FName(NAME_None));
    // Converting the string "no such name" to a name must not have added it to the table of names. One new
    // name is allowed, because Run evaluates the expression in a new script function, which needs a name.
    EXPECT_LE(FName::GetMaxNames(), NameCount + 1);
}

TEST_F(FNativesTest, Casts)
{
    // The class itself used as a value: Own is an object of type UClass, not a Calculator, so
    // casting it to Calculator must fail.
    const FCode Own = KvCode::Object(Class), Root = KvCode::Object(UObject::StaticClass());
    // CastTo looks at the object's class, CastToClass at what the given class derives from. They
    // differ for a null target: CastTo lets the object through, CastToClass gives null.
    const FNativeCase<UObject*> Cases[] = {
        {CastTo(Class, Self()), Object},     {CastTo(Class, Own), nullptr},
        {CastTo(nullptr, Self()), Object},   {CastToClass(UObject::StaticClass(), Own), Class},
        {CastToClass(Class, Root), nullptr}, {CastToClass(nullptr, Own), nullptr},
    };
    for (const auto& Case : Cases)
        EXPECT_EQ(Run<UObject*>(Case.Code), Case.Expected) << "case " << &Case - Cases;
}

TEST_F(FNativesTest, VectorsAndRotators)
{
    // A full turn has 65536 units, so a yaw of 16384 is a quarter turn that takes (1,0,0) to
    // (0,1,0).
    const FCode X = Vector(1, 0, 0), Left = Rotator(0, 16384, 0);
    // Missing or empty components of a string become 0, and a fourth one is ignored. << undoes the
    // turn made by >>. A vector that is too short to normalize gives zero. The mirror normal
    // needn't have length 1: (0,5,0) acts as (0,1,0), so (1,1,0) becomes (1,-1,0).
    const FNativeCase<const char*> Vectors[] = {
        {Convert(EX_StringToVector, Str(TEXT("1,2"))), "1.000,2.000,0.000"},
        {Convert(EX_StringToVector, Str(TEXT(""))), "0.000,0.000,0.000"},
        {Convert(EX_StringToVector, Str(TEXT("1.5,,3,4"))), "1.500,0.000,3.000"},
        {Convert(EX_RotatorToVector, Left), "0.000,1.000,0.000"},
        {Native(NATIVE_GreaterGreater_VectorRotator, {X, Left}), "0.000,1.000,0.000"},
        {Native(NATIVE_LessLess_VectorRotator, {Vector(0, 1, 0), Left}), "1.000,0.000,0.000"},
        {Native(NATIVE_Cross_VectorVector, {X, Vector(0, 1, 0)}), "0.000,0.000,1.000"},
        {Native(NATIVE_Normal, {Vector(0.00001f, 0, 0)}), "0.000,0.000,0.000"},
        {Native(NATIVE_MirrorVectorByNormal, {Vector(1, 1, 0), Vector(0, 5, 0)}), "1.000,-1.000,0.000"},
    };
    for (const auto& Case : Vectors)
        EXPECT_EQ(Text(Run<FVector>(Case.Code)), Case.Expected) << "case " << &Case - Vectors;

    // A quarter turn computed from vectors comes out as 16383, one unit short of 16384. Normalize
    // brings angles into the range around 0: 40000 - 65536 is -25536. Scaling rounds halves to the
    // even number, so 1.5 and 2.5 both become 2, unlike the truncation of INT *= float. Addition
    // doesn't wrap, so 65535 + 1 stays 65536.
    const FNativeCase<const char*> Rotators[] = {
        {Convert(EX_StringToRotator, Str(TEXT("10,20"))), "10,20,0"},
        {Convert(EX_VectorToRotator, Vector(0, 1, 0)), "0,16383,0"},
        {Native(NATIVE_Normalize, {Rotator(40000, -40000, 65535)}), "-25536,25536,-1"},
        {Native(NATIVE_Multiply_RotatorFloat, {Rotator(3, 5, -3), Float(0.5f)}), "2,2,-2"},
        {Native(NATIVE_Add_RotatorRotator, {Rotator(65535, 0, 1), Rotator(1, 0, -2)}), "65536,0,-1"},
        {Native(NATIVE_OrthoRotation, {Vector(0, 1, 0), Vector(-1, 0, 0), Vector(0, 0, 1)}), "0,16383,0"},
    };
    for (const auto& Case : Rotators)
        EXPECT_EQ(Text(Run<FRotator>(Case.Code)), Case.Expected) << "case " << &Case - Rotators;

    const FCode Turn = Rotator(0, 65536, 0), NoTurn = Rotator(0, 0, 0);
    // As a condition, a full turn counts as no rotation, yet == compares the raw numbers and calls
    // the two different.
    EXPECT_EQ(Run<INT>(Convert(EX_RotatorToBool, Turn)), 0);
    EXPECT_EQ(Run<INT>(Native(NATIVE_EqualEqual_RotatorRotator, {Turn, NoTurn})), 0);
    // No tolerance applies here: 0.001 in one component is enough for true.
    EXPECT_EQ(Run<INT>(Convert(EX_VectorToBool, Vector(0, 0, 0.001f))), 1);
}

// Checks the result of each assignment operator, and the new value of its variable.
TEST_F(FNativesTest, Assignments)
{
    const struct
    {
        INT Number;
        // Result is what the operator returns and NewValue what the variable holds afterwards.
        // They differ for postfix steps, where 255++ returns 255 and leaves 0, and for division by
        // zero, which returns 0 but leaves 200 untouched. Sums and products keep the low byte: 200
        // + 100 is 300, or 44.
        BYTE Start, Operand, Result, NewValue;
    } Bytes[] = {
        {NATIVE_AddAdd_PreByte, 255, 0, 0, 0},
        {NATIVE_AddAdd_Byte, 255, 0, 255, 0},
        {NATIVE_SubtractSubtract_Byte, 0, 0, 0, 255},
        {NATIVE_AddEqual_ByteByte, 200, 100, 44, 44},
        {NATIVE_MultiplyEqual_ByteByte, 200, 2, 144, 144},
        {NATIVE_DivideEqual_ByteByte, 200, 3, 66, 66},
        {NATIVE_DivideEqual_ByteByte, 200, 0, 0, 200},
    };
    const FCode ByteVariable = Variable(TEXT("Byte"));
    for (const auto& Case : Bytes)
    {
        Field<BYTE>(Object, TEXT("Byte")) = Case.Start;
        // The ++ and -- operators take no second operand. The test depends on their numbers
        // forming one unbroken range from NATIVE_AddAdd_PreByte to NATIVE_SubtractSubtract_Byte.
        const UBOOL IsStep =
            Case.Number >= NATIVE_AddAdd_PreByte && Case.Number <= NATIVE_SubtractSubtract_Byte;
        const FCode Code = IsStep ? Native(Case.Number, {ByteVariable})
                                  : Native(Case.Number, {ByteVariable, KvCode::Byte(Case.Operand)});
        EXPECT_EQ(Run<BYTE>(Code), Case.Result) << "native " << Case.Number;
        EXPECT_EQ(Field<BYTE>(Object, TEXT("Byte")), Case.NewValue) << "native " << Case.Number;
    }

    const struct
    {
        INT Number, Start;
        FLOAT Operand;
        // Serves for both the returned value and the variable. The product is truncated only at
        // the end: 7 * 0.5 is 3.5, or 3. A result beyond INT becomes MININT, and dividing by zero
        // stores 0, whereas a byte keeps its old value.
        INT Result;
    } Ints[] = {
        {NATIVE_MultiplyEqual_IntFloat, 7, 0.5f, 3},       {NATIVE_MultiplyEqual_IntFloat, -7, 0.5f, -3},
        {NATIVE_MultiplyEqual_IntFloat, 7, 1e20f, MININT}, {NATIVE_DivideEqual_IntFloat, 7, 0, 0},
        {NATIVE_DivideEqual_IntFloat, -7, 2, -3},
    };
    for (const auto& Case : Ints)
    {
        Field<INT>(Object, TEXT("Int")) = Case.Start;
        EXPECT_EQ(Run<INT>(Native(Case.Number, {Variable(TEXT("Int")), Float(Case.Operand)})), Case.Result);
        EXPECT_EQ(Field<INT>(Object, TEXT("Int")), Case.Result);
    }

    // Operators such as += and ++ normally change the variable on their left. If bytecode applies them to a
    // constant instead, they must still return the same result.
    EXPECT_EQ(Run<INT>(Native(NATIVE_AddEqual_IntInt, {Int(5), Int(3)})), 8);
    EXPECT_EQ(Run<INT>(Native(NATIVE_MultiplyEqual_IntFloat, {Int(-7), Float(0.5f)})), -3);
    // The postfix form returns the old 7, the prefix form below the new 8.
    EXPECT_EQ(Run<INT>(Native(NATIVE_AddAdd_Int, {Int(7)})), 7);
    EXPECT_EQ(Run<INT>(Native(NATIVE_AddAdd_PreInt, {Int(7)})), 8);
    EXPECT_EQ(Text(Run<FVector>(Native(NATIVE_DivideEqual_VectorFloat, {Vector(2, 4, 8), Float(4)}))),
              "0.500,1.000,2.000");

    Field<FRotator>(Object, TEXT("Rotator")) = FRotator(1, 2, 3);
    // Only the variable is checked here, so the result of the expression is dropped.
    Do(Object, Native(NATIVE_MultiplyEqual_RotatorFloat, {Variable(TEXT("Rotator")), Float(-2)}));
    EXPECT_EQ(Text(Field<FRotator>(Object, TEXT("Rotator"))), "-2,-4,-6");
}

TEST_F(FNativesTest, AxesGoToTheirVariables)
{
    // These are variables, not values, because the natives below write their results into them.
    const FCode X = Variable(TEXT("X")), Y = Variable(TEXT("Y")), Z = Variable(TEXT("Z"));
    const auto Axes = [&]
    {
        return Text(Field<FVector>(Object, TEXT("X"))) + " " + Text(Field<FVector>(Object, TEXT("Y"))) + " " +
               Text(Field<FVector>(Object, TEXT("Z")));
    };
    const FCode Left = Rotator(0, 16384, 0);
    Do(Object, Native(NATIVE_GetAxes, {Left, X, Y, Z}));
    EXPECT_EQ(Axes(), "0.000,1.000,0.000 -1.000,0.000,0.000 0.000,0.000,1.000");
    // Inverting swaps rows and columns: the X components 0, -1 and 0 of the three axes become the
    // new X.
    Do(Object, Native(NATIVE_Invert, {X, Y, Z}));
    EXPECT_EQ(Axes(), "0.000,-1.000,0.000 1.000,0.000,0.000 0.000,0.000,1.000");
    // Yields the axes of the inverse turn, the same as GetAxes followed by Invert, so the text
    // stays equal. Y is omitted, and its variable has to keep its value.
    Do(Object, Native(NATIVE_GetUnAxes, {Left, X, Nothing(), Z}));
    EXPECT_EQ(Axes(), "0.000,-1.000,0.000 1.000,0.000,0.000 0.000,0.000,1.000");
}

TEST_F(FNativesTest, RandomValuesKeepTheirBounds)
{
    // A single random roll may happen to be 0, so the test only asks for one nonzero roll among
    // the 200 rounds.
    UBOOL HasRoll = 0;
    for (INT i = 0; i < 200; i++)
    {
        const INT Number = Run<INT>(Native(NATIVE_Rand, {Int(100000)}));
        // Rand never exceeds 32767, even when asked for numbers below 100000.
        EXPECT_TRUE(Number >= 0 && Number <= 32767) << Number;
        const FLOAT Fraction = Run<FLOAT>(Native(NATIVE_RandRange, {Float(-2), Float(-1)}));
        EXPECT_TRUE(Fraction >= -2 && Fraction <= -1) << Fraction;
        EXPECT_NEAR(Run<FVector>(Native(NATIVE_VRand, {})).Size(), 1, 0.0001);
        // Without its optional argument, RotRand must leave the roll at 0.
        EXPECT_EQ(Run<FRotator>(Native(NATIVE_RotRand, {})).Roll, 0);
        HasRoll |= Run<FRotator>(Native(NATIVE_RotRand, {Bool(1)})).Roll;
    }
    EXPECT_TRUE(HasRoll);
}

TEST_F(FNativesTest, LogsUnderAnyName)
{
    const FName Tag(TEXT("Doors"));
    // The log is searched by EName, so the index of the new name is cast to that type, although no
    // enumerator exists for it.
    const EName Event = EName(Tag.GetIndex());
    // The %s must arrive unchanged, which shows that script text isn't used as a format string.
    const FCode Line = Str(TEXT("100%s"));
    Do(Object,
       Native(NATIVE_Log, {Line}) + Native(NATIVE_Log, {Line, Name(Tag)}) + Native(NATIVE_Warn, {Line}));
    EXPECT_EQ(Log.Of(NAME_ScriptLog), std::vector<std::string>{"100%s"});
    EXPECT_EQ(Log.Of(Event), std::vector<std::string>{"100%s"});
    // A warning gets a prefix ending in ")" before the text, so only its end is compared.
    EXPECT_THAT(Log.Of(NAME_ScriptWarning), testing::ElementsAre(testing::EndsWith(") 100%s")));

    Tag.SetFlags(FName::Suppressed);
    Do(Object, Native(NATIVE_Log, {Line, Name(Tag)}));
    // Still the one line from before: the suppressed name has added nothing.
    EXPECT_EQ(Log.Of(Event).size(), 1u);
}
