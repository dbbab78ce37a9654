#pragma once
// Showing the browsers, and moving them between the master and windows of their own.

#include "KvTypes.h"

void ShowBrowser(INT Index); // which counts GBrowsers
void OpenBrowsers();         // at the start, as they stood
