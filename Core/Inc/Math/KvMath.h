#pragma once
// The math types: plain values whose default constructors leave the memory uninitialised.

#include "Math/KvVector.h"
#include "Math/KvCoords.h"
#include "Math/KvBox.h"
#include "Math/KvQuat.h"
#include "Math/KvGlobalMath.h"
#include "Math/KvEditRecords.h"
