// The most frequent operators on numbers. The others are in KvNativesNumber.cpp. Both implementations are
// generated from this list: the token handlers, and the interpreter's inline code. Include this file with the
// following macros defined. Value is the expression that computes the result from the operands A and B.
//
//     KV_UNARY(Name, Type, Value)                an operator with one operand, such as -A
//     KV_BINARY(Name, Type, Value)               an operator with two operands, such as A + B
//     KV_ASSIGNMENT(Name, Type, TypeB, Value)    changes the variable A, such as A += B; B has the type TypeB
//     KV_INCREMENT(Name, Type, Value, Yielded)   adds 1 to the variable A or subtracts 1, such as A++. Yielded
//                                                is the value of the whole expression: the Old or the New A
//
// If one of two floats is NaN, the operators ==, < and <= give true, and all other comparisons give false.

KV_UNARY(Not_PreBool, INT, A == 0)
KV_UNARY(Complement_PreInt, INT, ~A)
KV_UNARY(Subtract_PreInt, INT, -A)
KV_UNARY(Subtract_PreFloat, FLOAT, -A)

KV_BINARY(EqualEqual_BoolBool, INT, (A != 0) == (B != 0))
KV_BINARY(NotEqual_BoolBool, INT, (A != 0) != (B != 0))
KV_BINARY(XorXor_BoolBool, INT, (A != 0) != (B != 0))

KV_BINARY(Multiply_IntInt, INT, (A * B))
KV_BINARY(Divide_IntInt, INT, B == 0 ? 0 : B == -1 ? -A : A / B) // dividing the smallest int by -1 faults
KV_BINARY(Add_IntInt, INT, A + B)
KV_BINARY(Subtract_IntInt, INT, A - B)
KV_BINARY(LessLess_IntInt, INT, A << (B & 31))
KV_BINARY(GreaterGreater_IntInt, INT, A >> (B & 31))
KV_BINARY(GreaterGreaterGreater_IntInt, INT, INT(DWORD(A) >> (B & 31)))
KV_BINARY(Less_IntInt, INT, A < B)
KV_BINARY(Greater_IntInt, INT, A > B)
KV_BINARY(LessEqual_IntInt, INT, A <= B)
KV_BINARY(GreaterEqual_IntInt, INT, A >= B)
KV_BINARY(EqualEqual_IntInt, INT, A == B)
KV_BINARY(NotEqual_IntInt, INT, A != B)
KV_BINARY(And_IntInt, INT, (A & B))
KV_BINARY(Xor_IntInt, INT, A ^ B)
KV_BINARY(Or_IntInt, INT, A | B)

KV_BINARY(Multiply_FloatFloat, FLOAT, (A * B))
KV_BINARY(Divide_FloatFloat, FLOAT, A / B)
KV_BINARY(Add_FloatFloat, FLOAT, A + B)
KV_BINARY(Subtract_FloatFloat, FLOAT, A - B)
KV_BINARY(Less_FloatFloat, FLOAT, !(A >= B))
KV_BINARY(Greater_FloatFloat, FLOAT, A > B)
KV_BINARY(LessEqual_FloatFloat, FLOAT, !(A > B))
KV_BINARY(GreaterEqual_FloatFloat, FLOAT, A >= B)
KV_BINARY(EqualEqual_FloatFloat, FLOAT, !(A < B || A > B))
KV_BINARY(NotEqual_FloatFloat, FLOAT, (A < B) || (A > B))

KV_ASSIGNMENT(AddEqual_IntInt, INT, INT, A + B)
KV_ASSIGNMENT(SubtractEqual_IntInt, INT, INT, A - B)
KV_ASSIGNMENT(MultiplyEqual_IntFloat, INT, FLOAT, TruncateResult(DOUBLE(A) * B))
KV_ASSIGNMENT(DivideEqual_IntFloat, INT, FLOAT, B == 0.f ? 0 : TruncateResult(DOUBLE(A) / B))
KV_ASSIGNMENT(MultiplyEqual_FloatFloat, FLOAT, FLOAT, (A * B))
KV_ASSIGNMENT(DivideEqual_FloatFloat, FLOAT, FLOAT, A / B)
KV_ASSIGNMENT(AddEqual_FloatFloat, FLOAT, FLOAT, A + B)
KV_ASSIGNMENT(SubtractEqual_FloatFloat, FLOAT, FLOAT, A - B)

KV_INCREMENT(AddAdd_PreInt, INT, A + 1, New)
KV_INCREMENT(SubtractSubtract_PreInt, INT, A - 1, New)
KV_INCREMENT(AddAdd_Int, INT, A + 1, Old)
KV_INCREMENT(SubtractSubtract_Int, INT, A - 1, Old)

#undef KV_UNARY
#undef KV_BINARY
#undef KV_ASSIGNMENT
#undef KV_INCREMENT
