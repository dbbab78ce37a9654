#pragma once
// Shows the browsers, docks and undocks them. Docked browsers are the tabs of one common window, the browser
// master (KvBrowserMaster.h).

#include "Base/KvTypes.h"

void ShowBrowser(INT Browser); // shows a docked or floating browser; Browser is an EBrowser value
void OpenBrowsers();           // at the editor's start: opens the browsers that were open in the last session
