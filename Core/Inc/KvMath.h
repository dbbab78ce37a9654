#pragma once
// The math types: plain values whose default constructors leave the memory uninitialised.

#include "KvVector.h"
#include "KvCoords.h"
#include "KvBox.h"
#include "KvQuat.h"
#include "KvGlobalMath.h"
#include "KvEditRecords.h"
