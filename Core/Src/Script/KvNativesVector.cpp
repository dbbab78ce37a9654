// Native functions for vectors and rotators.

#include "Math/KvGlobalMath.h"
#include "KvConversion.h"
#include "Math/KvRandomDirection.h"

// Returns the axes of a coordinate system that was turned by the rotator, in world coordinates. GetWorldAxes
// does the reverse: it returns the world's axes in the coordinates of the turned system.
static FCoords GetRotatorAxes(const FRotator& R)
{
    // Dividing by a rotator applies the turn the opposite way from multiplying. For a yaw of
    // 16384, a quarter turn, the X axis is (0, 1, 0). The operator LessLess_VectorRotator projects
    // a vector onto these axes, which gives its coordinates in the turned system.
    return GMath.UnitCoords / R;
}
static FCoords GetWorldAxes(const FRotator& R)
{
    // For the same yaw of 16384, the X axis is (0, -1, 0) here. GreaterGreater_VectorRotator uses
    // these axes to undo LessLess_VectorRotator, so exchanging the two operators here would
    // reverse both.
    return GMath.UnitCoords * R;
}

// ---- Conversions -------------------------------------------------------------------------------------------

// Parses numbers separated by commas; a missing one becomes 0.
template<class T, class TNumber>
static T ReadTriple(const FString& Source, TNumber (*ReadNumber)(const TCHAR*))
{
    // Starting from zeros covers short input: "1,2" gives 1, 2, 0, and an empty string gives three
    // zeros.
    TNumber Numbers[3] = {};
    const TCHAR* Text = *Source;
    for (TNumber& Number : Numbers)
    {
        // ReadNumber stops by itself at the comma. An empty place reads as 0, so "1,,3" gives 1,
        // 0, 3. With appAtoi, a fraction is dropped: "2.5" gives 2.
        Number = ReadNumber(Text);
        // Searches from the start of the current number, so any other text before the comma is
        // skipped. Anything after a third comma is ignored.
        Text = appStrchr(Text, ',');
        if (!Text)
            break;
        Text++;
    }
    return T(Numbers[0], Numbers[1], Numbers[2]);
}

// A direction has no roll, so turning a rotator into a vector and back loses it. RotatorToString
// writes each angle within one full turn: -16384 becomes 49152, which is the same direction.
// VectorToString keeps six decimals, so smaller parts don't survive the way through text.
KV_CONVERSION(FVector, RotatorToVector, (FRotator R), R.Vector())
KV_CONVERSION(FVector, StringToVector, (FString S), ReadTriple<FVector>(S, appAtof))
KV_CONVERSION(FRotator, StringToRotator, (FString S), ReadTriple<FRotator>(S, appAtoi))
KV_CONVERSION(UBOOL, VectorToBool, (FVector V), !V.IsZero())
KV_CONVERSION(FRotator, VectorToRotator, (FVector V), V.Rotation())
KV_CONVERSION(UBOOL, RotatorToBool, (FRotator R), !R.IsZero())
KV_CONVERSION(FString, VectorToString, (FVector V), FString::Printf(TEXT("%f,%f,%f"), V.X, V.Y, V.Z))
KV_CONVERSION(FString, RotatorToString, (FRotator R),
              FString::Printf(TEXT("%i,%i,%i"), R.Pitch & 65535, R.Yaw & 65535, R.Roll & 65535))

// clang-format would take the & of references for an operator, and put blanks around it.
// clang-format off

// ---- Operators on vectors ----------------------------------------------------------------------------------

KV_FORMULA(FVector, UObject, Subtract_PreVector, (FVector A), -A)
KV_FORMULA(FVector, UObject, Multiply_VectorFloat, (FVector A, FLOAT B), A * B)
KV_FORMULA(FVector, UObject, Multiply_FloatVector, (FLOAT A, FVector B), A * B)
KV_FORMULA(FVector, UObject, Multiply_VectorVector, (FVector A, FVector B), A * B)
KV_FORMULA(FVector, UObject, Divide_VectorFloat, (FVector A, FLOAT B), A / B)
KV_FORMULA(FVector, UObject, Add_VectorVector, (FVector A, FVector B), A + B)
KV_FORMULA(FVector, UObject, Subtract_VectorVector, (FVector A, FVector B), A - B)
KV_FORMULA(UBOOL, UObject, EqualEqual_VectorVector, (FVector A, FVector B), A == B)
KV_FORMULA(UBOOL, UObject, NotEqual_VectorVector, (FVector A, FVector B), A != B)
KV_FORMULA(FLOAT, UObject, Dot_VectorVector, (FVector A, FVector B), A | B)
KV_FORMULA(FVector, UObject, Cross_VectorVector, (FVector A, FVector B), A ^ B)
KV_FORMULA(FVector, UObject, MultiplyEqual_VectorFloat, (FVector& A, FLOAT B), A *= B)
KV_FORMULA(FVector, UObject, MultiplyEqual_VectorVector, (FVector& A, FVector B), A *= B)
KV_FORMULA(FVector, UObject, DivideEqual_VectorFloat, (FVector& A, FLOAT B), A /= B)
KV_FORMULA(FVector, UObject, AddEqual_VectorVector, (FVector& A, FVector B), A += B)
KV_FORMULA(FVector, UObject, SubtractEqual_VectorVector, (FVector& A, FVector B), A -= B)

// Operators that transform a vector into the coordinate system of a rotator, and back
KV_FORMULA(FVector, UObject, LessLess_VectorRotator, (FVector A, FRotator B),
           A.TransformVectorBy(GetRotatorAxes(B)))
KV_FORMULA(FVector, UObject, GreaterGreater_VectorRotator, (FVector A, FRotator B),
           A.TransformVectorBy(GetWorldAxes(B)))

// ---- Operators on rotators ---------------------------------------------------------------------------------

KV_FORMULA(UBOOL, UObject, EqualEqual_RotatorRotator, (FRotator A, FRotator B), A == B)
KV_FORMULA(UBOOL, UObject, NotEqual_RotatorRotator, (FRotator A, FRotator B), A != B)
KV_FORMULA(FRotator, UObject, Multiply_RotatorFloat, (FRotator A, FLOAT B), A * B)
KV_FORMULA(FRotator, UObject, Multiply_FloatRotator, (FLOAT A, FRotator B), B * A)
KV_FORMULA(FRotator, UObject, Divide_RotatorFloat, (FRotator A, FLOAT B), A * (1.f / B))
KV_FORMULA(FRotator, UObject, MultiplyEqual_RotatorFloat, (FRotator& A, FLOAT B), A *= B)
KV_FORMULA(FRotator, UObject, DivideEqual_RotatorFloat, (FRotator& A, FLOAT B), A *= 1.f / B)
KV_FORMULA(FRotator, UObject, Add_RotatorRotator, (FRotator A, FRotator B), A + B)
KV_FORMULA(FRotator, UObject, Subtract_RotatorRotator, (FRotator A, FRotator B), A - B)
KV_FORMULA(FRotator, UObject, AddEqual_RotatorRotator, (FRotator& A, FRotator B), A += B)
KV_FORMULA(FRotator, UObject, SubtractEqual_RotatorRotator, (FRotator& A, FRotator B), A -= B)

// clang-format on

// ---- Functions on vectors and rotators ---------------------------------------------------------------------

static void PutAxes(const FCoords& Coords, FVector& X, FVector& Y, FVector& Z)
{
    // The targets are overwritten one after the other, so Coords must be a copy that doesn't
    // depend on them.
    X = Coords.XAxis;
    Y = Coords.YAxis;
    Z = Coords.ZAxis;
}

static void InvertAxes(FVector& X, FVector& Y, FVector& Z)
{
    // X, Y and Z are both input and output. This works because the inverse is complete before
    // PutAxes writes the first axis. The three axes must be independent, or there is no inverse.
    // Axes of length 2 along X, Y and Z become axes of length 0.5.
    PutAxes(FCoords(FVector(0.f), X, Y, Z).Inverse(), X, Y, Z);
}

static FRotator RandomRotator(UBOOL HasRoll)
{
    FRotator Result;
    // The doubling comes before the remainder, so 20000 gives 40000 and 40000 gives 14465. Where
    // appRand ends at 32767, angles beyond half a turn would never occur without the doubling.
    Result.Yaw = 2 * appRand() % 65535;
    Result.Pitch = 2 * appRand() % 65535;
    // Without roll, appRand is called only twice, so the flag also changes which random numbers
    // later callers get.
    Result.Roll = HasRoll ? 2 * appRand() % 65535 : 0;
    return Result;
}

// Normal returns a zero vector for one that is too short to have a direction. MirrorVectorByNormal
// accepts a normal of another length, because it is scaled to 1 first: (1, 0, -1) mirrored by (0,
// 0, 5) gives (1, 0, 1). Normalize keeps the low 16 bits of each angle as a signed number, from
// -32768 to 32767, so 49152 becomes -16384 and 65536 becomes 0.
KV_FORMULA(FLOAT, UObject, VSize, (FVector A), A.Size())
KV_FORMULA(FVector, UObject, Normal, (FVector A), A.SafeNormal())
KV_FORMULA(FVector, UObject, MirrorVectorByNormal, (FVector A, FVector Normal),
           A.MirrorByVector(Normal.SafeNormal()))
KV_FORMULA(FVector, UObject, VRand, (), GetRandomDirection())
KV_FORMULA(FRotator, UObject, RotRand, (UBOOL bRoll), RandomRotator(bRoll))
KV_FORMULA(FRotator, UObject, OrthoRotation, (FVector X, FVector Y, FVector Z),
           FCoords(FVector(0.f), X, Y, Z).OrthoRotation())
KV_FORMULA(FRotator, UObject, Normalize, (FRotator R), FRotator(SWORD(R.Pitch), SWORD(R.Yaw), SWORD(R.Roll)))

// clang-format off
KV_FORMULA(void, UObject, Invert, (FVector& X, FVector& Y, FVector& Z), InvertAxes(X, Y, Z))
// clang-format on
KV_FORMULA(void, UObject, GetAxes, (FRotator R, FVector& X, FVector& Y, FVector& Z),
           PutAxes(GetRotatorAxes(R), X, Y, Z))
KV_FORMULA(void, UObject, GetUnAxes, (FRotator R, FVector& X, FVector& Y, FVector& Z),
           PutAxes(GetWorldAxes(R), X, Y, Z))
