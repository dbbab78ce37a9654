#pragma once
// Functions for loading saved levels.

#include "KvEngineTypes.h"

void CheckSavedLevel(const TCHAR* Filename); // throws a text if the file is damaged
void WakeSavedLevel(ULevel* Level);
