// Native functions that script uses for calculations with numbers. The operators that the fast path of the
// script machine also has are in KvOperators.h.

#include "Script/KvNativeFunction.h"

// clang-format would take the & of references for an operator, and put blanks around it.
// clang-format off

// ---- Bytes -------------------------------------------------------------------------------------------------

KV_FORMULA(BYTE, UObject, MultiplyEqual_ByteByte, (BYTE& A, BYTE B), A *= B)
KV_FORMULA(BYTE, UObject, DivideEqual_ByteByte, (BYTE& A, BYTE B), B ? A /= B : 0) // A / 0 gives A
KV_FORMULA(BYTE, UObject, AddEqual_ByteByte, (BYTE& A, BYTE B), A += B)
KV_FORMULA(BYTE, UObject, SubtractEqual_ByteByte, (BYTE& A, BYTE B), A -= B)
KV_FORMULA(BYTE, UObject, AddAdd_PreByte, (BYTE& A), ++A)
KV_FORMULA(BYTE, UObject, SubtractSubtract_PreByte, (BYTE& A), --A)
KV_FORMULA(BYTE, UObject, AddAdd_Byte, (BYTE& A), A++)
KV_FORMULA(BYTE, UObject, SubtractSubtract_Byte, (BYTE& A), A--)

// clang-format on

// ---- Ints --------------------------------------------------------------------------------------------------

KV_FORMULA(INT, UObject, Rand, (INT Max), Max < 1 ? 0 : appRand() % Max)
KV_FORMULA(INT, UObject, Min, (INT A, INT B), Min(A, B))
KV_FORMULA(INT, UObject, Max, (INT A, INT B), Max(A, B))
KV_FORMULA(INT, UObject, Clamp, (INT Value, INT A, INT B), Clamp(Value, A, B))

// ---- Floats ------------------------------------------------------------------------------------------------

KV_FORMULA(FLOAT, UObject, MultiplyMultiply_FloatFloat, (FLOAT A, FLOAT B), appPow(A, B))
KV_FORMULA(FLOAT, UObject, Percent_FloatFloat, (FLOAT A, FLOAT B), appFmod(A, B))
KV_FORMULA(UBOOL, UObject, ComplementEqual_FloatFloat, (FLOAT A, FLOAT B), std::fabs(DOUBLE(A) - B) < 0.0001)
KV_FORMULA(FLOAT, UObject, Abs, (FLOAT A), A >= 0.f ? A : -A)
KV_FORMULA(FLOAT, UObject, Sin, (FLOAT A), appSin(A))
KV_FORMULA(FLOAT, UObject, Cos, (FLOAT A), appCos(A))
KV_FORMULA(FLOAT, UObject, Tan, (FLOAT A), appTan(A))
KV_FORMULA(FLOAT, UObject, Atan, (FLOAT A), appAtan(A))
KV_FORMULA(FLOAT, UObject, Exp, (FLOAT A), appExp(A))
KV_FORMULA(FLOAT, UObject, Loge, (FLOAT A), appLoge(A))
KV_FORMULA(FLOAT, UObject, Sqrt, (FLOAT A), appSqrt(A))
KV_FORMULA(FLOAT, UObject, Square, (FLOAT A), (A * A))

KV_FORMULA(FLOAT, UObject, FMin, (FLOAT A, FLOAT B), A > B ? B : A)
KV_FORMULA(FLOAT, UObject, FMax, (FLOAT A, FLOAT B), A >= B ? A : B)
// Limits a number to the range from A to B. NaN becomes the lower bound.
KV_FORMULA(FLOAT, UObject, FClamp, (FLOAT Value, FLOAT A, FLOAT B),
           !(Value >= A)   ? A
           : !(Value >= B) ? Value
                           : B)

KV_FORMULA(FLOAT, UObject, Lerp, (FLOAT Alpha, FLOAT A, FLOAT B), A + (B - A) * Alpha)
KV_FORMULA(FLOAT, UObject, Smerp, (FLOAT Alpha, FLOAT A, FLOAT B),
           A + (3.f * Alpha * Alpha - 2.f * Alpha * Alpha * Alpha) * (B - A))
KV_FORMULA(FLOAT, UObject, FRand, (), appFrand())
KV_FORMULA(FLOAT, UObject, RandRange, (FLOAT Min, FLOAT Max), appRandRange(Min, Max))
