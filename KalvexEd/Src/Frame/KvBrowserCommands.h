#pragma once
// Shows the browsers, docks them in the master and undocks them.

#include "KvTypes.h"

void ShowBrowser(INT Browser); // shows a docked or floating browser; Browser is an EBrowser value
void OpenBrowsers();           // at the editor's start: opens the browsers that were open in the last session
