#pragma once
// Showing the browsers, and moving them between the master and windows of their own.

#include "KvTypes.h"

void ShowBrowser(INT Browser); // of EBrowser
void OpenBrowsers();           // at the start, as they stood
