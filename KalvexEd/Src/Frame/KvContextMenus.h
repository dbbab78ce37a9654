#pragma once
// What a right click in a view offers.

void ShowSurfaceMenu();
void ShowActorMenu();
void ShowLevelMenu(); // beside everything
