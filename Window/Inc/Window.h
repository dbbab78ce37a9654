#pragma once
// Everything that programs with windows use.

#include "KvDialog.h"
#include "KvFrontEnd.h"
#include "KvInstance.h"
#include "KvKeys.h"
#include "KvLogWindow.h"
#include "KvPaint.h"
#include "KvProperties.h"
