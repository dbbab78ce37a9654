#pragma once
// Everything that programs with windows use.

#include "KvDialog.h"
#include "KvKeys.h"
#include "KvPaint.h"
