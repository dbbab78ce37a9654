#pragma once
// The numbers of the dialogs in the game's menu, and of their controls. KvFrontEnd.cpp has the tables that use
// them.

enum EFrontEndDialog : int
{
    DIALOG_FrontEnd = 160, // the frame around all pages
    DIALOG_MainMenu = 162,
    DIALOG_SaveSlots = 163,
    DIALOG_Options = 165,
    DIALOG_VideoOptions = 161,
    DIALOG_SoundOptions = 159,
};

enum EFrontEndControl : int
{
    ID_Instructions = 3022,

    // Main menu
    ID_NewGame = 3021,
    ID_LoadGame = 3020,
    ID_Options = 3019,

    // Pages for new and saved games: the buttons of the other slots have the numbers after this one
    ID_FirstSlot = 3001,

    // Options
    ID_VideoOptions = 3024,
    ID_SoundOptions = 3025,
    ID_JoystickOptions = 3023,
    ID_Logo = 1024,

    // Display options
    ID_HardwareDevice = 1122,
    ID_SoftwareDevice = 1124,
    ID_Windowed = 1121,
    ID_ResolutionCaption = 1128,
    ID_Resolutions = 1126,

    // Sound options
    ID_SoundOff = 1111,
    ID_EaxOff = 1113,
    ID_SoundCaption = 1133,
    ID_SoundVolume = 1128,
    ID_SoundQuiet = 1136,
    ID_SoundLoud = 1137,
    ID_MusicCaption = 1134,
    ID_MusicVolume = 1129,
    ID_MusicQuiet = 1135,
    ID_MusicLoud = 1138,
};
