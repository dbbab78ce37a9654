#pragma once
// The context menus of the level's views.

void ShowSurfaceMenu();
void ShowActorMenu();
void ShowLevelMenu(); // shows the context menu for a click on neither an actor nor a surface
