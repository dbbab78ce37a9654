#pragma once
// The context menus of the level's views.

void ShowSurfaceMenu();
void ShowActorMenu();
void ShowLevelMenu(); // for a click on neither an actor nor a surface
