#pragma once

class ULevel;

// Makes the flames, fountains and other particle systems of a map permanent, for network games and demos. Their viewers
// then use those of their own copy of the map, with all settings. Clients destroy other actors, and get them from the
// server again. But the server sends few of the settings, and never sends actors whose RemoteRole is ROLE_None.
void KeepMapParticles(ULevel* Level);
