#pragma once
// Saved levels, as far as loading a map has to know them.

#include "KvEngineTypes.h"

void CheckSavedLevel(const TCHAR* Filename); // throws a text if the file is damaged
void WakeSavedLevel(ULevel* Level);
