// Natives on numbers, but for the operators on ints and floats.

#include "KvNativeFunction.h"

// The formatter takes the references for products.
// clang-format off

// ---- Bytes -------------------------------------------------------------------------------------------------

KV_FUNCTION(BYTE, MultiplyEqual_ByteByte, (BYTE& A, BYTE B), A *= B)
KV_FUNCTION(BYTE, DivideEqual_ByteByte, (BYTE& A, BYTE B), B ? A /= B : 0) // by 0: keeps A, yields 0
KV_FUNCTION(BYTE, AddEqual_ByteByte, (BYTE& A, BYTE B), A += B)
KV_FUNCTION(BYTE, SubtractEqual_ByteByte, (BYTE& A, BYTE B), A -= B)
KV_FUNCTION(BYTE, AddAdd_PreByte, (BYTE& A), ++A)
KV_FUNCTION(BYTE, SubtractSubtract_PreByte, (BYTE& A), --A)
KV_FUNCTION(BYTE, AddAdd_Byte, (BYTE& A), A++)
KV_FUNCTION(BYTE, SubtractSubtract_Byte, (BYTE& A), A--)

// clang-format on

// ---- Ints --------------------------------------------------------------------------------------------------

KV_FUNCTION(INT, Rand, (INT Max), Max < 1 ? 0 : appRand() % Max)
KV_FUNCTION(INT, Min, (INT A, INT B), Min(A, B))
KV_FUNCTION(INT, Max, (INT A, INT B), Max(A, B))
KV_FUNCTION(INT, Clamp, (INT Value, INT A, INT B), Clamp(Value, A, B))

// ---- Floats ------------------------------------------------------------------------------------------------

KV_FUNCTION(FLOAT, MultiplyMultiply_FloatFloat, (FLOAT A, FLOAT B), appPow(A, B))
KV_FUNCTION(FLOAT, Percent_FloatFloat, (FLOAT A, FLOAT B), appFmod(A, B))
KV_FUNCTION(UBOOL, ComplementEqual_FloatFloat, (FLOAT A, FLOAT B), std::fabs(DOUBLE(A) - B) < 0.0001)
KV_FUNCTION(FLOAT, Abs, (FLOAT A), A >= 0.f ? A : -A)
KV_FUNCTION(FLOAT, Sin, (FLOAT A), appSin(A))
KV_FUNCTION(FLOAT, Cos, (FLOAT A), appCos(A))
KV_FUNCTION(FLOAT, Tan, (FLOAT A), appTan(A))
KV_FUNCTION(FLOAT, Atan, (FLOAT A), appAtan(A))
KV_FUNCTION(FLOAT, Exp, (FLOAT A), appExp(A))
KV_FUNCTION(FLOAT, Loge, (FLOAT A), appLoge(A))
KV_FUNCTION(FLOAT, Sqrt, (FLOAT A), appSqrt(A))
KV_FUNCTION(FLOAT, Square, (FLOAT A), (A * A))

KV_FUNCTION(FLOAT, FMin, (FLOAT A, FLOAT B), A > B ? B : A)
KV_FUNCTION(FLOAT, FMax, (FLOAT A, FLOAT B), A >= B ? A : B)
// NaN becomes the lower bound.
KV_FUNCTION(FLOAT, FClamp, (FLOAT Value, FLOAT A, FLOAT B), !(Value >= A) ? A : !(Value >= B) ? Value : B)

KV_FUNCTION(FLOAT, Lerp, (FLOAT Alpha, FLOAT A, FLOAT B), A + (B - A) * Alpha)
KV_FUNCTION(FLOAT, Smerp, (FLOAT Alpha, FLOAT A, FLOAT B),
            A + (3.f * Alpha * Alpha - 2.f * Alpha * Alpha * Alpha) * (B - A))
KV_FUNCTION(FLOAT, FRand, (), appFrand())
KV_FUNCTION(FLOAT, RandRange, (FLOAT Min, FLOAT Max), appRandRange(Min, Max))
