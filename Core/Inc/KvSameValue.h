#pragma once

#include "KvProperty.h"

// Returns whether two values of a property are the same. Unlike UProperty::Identical, distinguishes upper and
// lower case in strings, also in those inside of structs and arrays. Use this function to decide whether a value
// must be stored. A null B stands for the type's empty value.
CORE_API UBOOL IsSameValue(const UProperty* Property, const void* A, const void* B);
