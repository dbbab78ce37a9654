#pragma once
// Includes everything that programs with windows need.

#include "KvDialog.h"
#include "KvDrawing.h"
#include "KvFileDialog.h"
#include "KvFrontEnd.h"
#include "KvInstance.h"
#include "KvKeys.h"
#include "KvLists.h"
#include "KvLogWindow.h"
#include "KvMenu.h"
#include "KvPaint.h"
#include "KvProperties.h"
#include "KvPropertySheet.h"
#include "KvRichEdit.h"
