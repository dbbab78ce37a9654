#pragma once
// Shows the browsers, docks them in the master and undocks them.

#include "KvTypes.h"

void ShowBrowser(INT Browser); // an EBrowser value
void OpenBrowsers();           // at the start: restores the browsers of the last session
