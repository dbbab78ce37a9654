#pragma once
// Restrictions for script from servers. A client runs the packages of the server that it joins, so their code
// must not reach the player's files, settings and programs.

#include "KvScript.h"

// ---- What it may do ----------------------------------------------------------------------------------------

// The parts of the program that script can access outside of the level in which it runs. Script from a server
// may use only some of these areas. A native function that gives access to an area first calls
// appRefuseServerScript, which tells whether it must refuse the access.
enum class EScriptArea : BYTE
{
    // Areas of the client program that script from servers may use
    Keys,       // names and bindings of keys, for texts such as "press F"
    Connection, // ping, packet losses and tick rates
    Travel,     // allowed for a server's script: opening maps by name, joining servers, and quitting the game

    // Parts of the program and of the player's computer that script from servers may not use
    Player,    // the player's identity, and the text that he types
    Settings,  // forbidden for a server's script: ini files, and new default values for installed classes
    Files,     // access to saved games, logs, pictures and the download cache
    Programs,  // starting other programs and command-line tools, and opening web pages
    Clipboard, // access to the desktop's clipboard
    Engine,    // access to the program's own objects and the entry level, which outlive the connection
};
constexpr EScriptArea FirstForbiddenArea = EScriptArea::Player;

// The console commands that script from servers may use. All others are refused.
struct FAllowedCommand
{
    const TCHAR* Name;
    EScriptArea Area;
};
inline constexpr FAllowedCommand AllowedCommands[] = {
    {TEXT("KEYNAME"), EScriptArea::Keys},
    {TEXT("KEYBINDING"), EScriptArea::Keys},
    {TEXT("GETPING"), EScriptArea::Connection},
    {TEXT("GETLOSS"), EScriptArea::Connection},
    {TEXT("GETCURRENTTICKRATE"), EScriptArea::Connection},
    {TEXT("GETMAXTICKRATE"), EScriptArea::Connection},
    {TEXT("OPEN"), EScriptArea::Travel},
    {TEXT("START"), EScriptArea::Travel},
    {TEXT("RECONNECT"), EScriptArea::Travel},
    {TEXT("DISCONNECT"), EScriptArea::Travel},
    {TEXT("CANCEL"), EScriptArea::Travel},
    {TEXT("EXIT"), EScriptArea::Travel},
    {TEXT("QUIT"), EScriptArea::Travel},
};

// Returns whether the caller must refuse an access by script to Area, one of the parts of the program that
// EScriptArea lists. This is the case if the area is closed to script from servers, and if such script is
// running. Not only the calling function counts, but every active function. If the access must be refused,
// logs a warning with the text Subject, the name of the refused function or member.
CORE_API UBOOL appRefuseServerScript(FFrame& Stack, EScriptArea Area, const TCHAR* Subject);

// ---- Which script came from a server -----------------------------------------------------------------------

constexpr DWORD PKG_Downloaded = 0x4000; // the package is in the download cache; this flag is never stored

// Marks members of the program's own objects that script from servers can't change, such as the line that the
// player types. This flag is never stored.
constexpr DWORD PROP_Guarded = 0x01000000;

// Returns whether a package file is in the download cache
CORE_API UBOOL appIsDownloaded(const TCHAR* PackageFile);

// Returns whether an object belongs to a package from the download cache
CORE_API UBOOL appIsFromServer(const UObject* Object);
