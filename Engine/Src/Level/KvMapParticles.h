#pragma once

class ULevel;

// Makes the flames, fountains and other particle systems of a map permanent, for network games and demos. Their viewers
// then use those of their own copy of the map, with all settings, and learn from the server which of them a trigger has
// switched on or off. Clients destroy other actors, and get them from the server again, with few of the settings.
void KeepMapParticles(ULevel* Level);
