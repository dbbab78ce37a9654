#pragma once
// What loading a map has to know of saved levels.

#include "KvEngineTypes.h"

void CheckSavedLevel(const TCHAR* Filename); // throws a text if the file is damaged
void WakeSavedLevel(ULevel* Level);
