#pragma once
// The math types: plain values, copied freely, whose default constructors leave the memory as it is.

#include "KvVector.h"
#include "KvCoords.h"
#include "KvBox.h"
#include "KvQuat.h"
#include "KvGlobalMath.h"
#include "KvEditRecords.h"
