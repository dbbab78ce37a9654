#pragma once
// Script that came from a server. Whoever joins a game runs the server's packages, so their code is kept away from the
// rest of the player's machine.

#include "KvScript.h"

// ---- What it may do ----------------------------------------------------------------------------------------

// What script can reach outside of its level. This is the only list: whatever leads there names its area when it calls
// appRefuseServerScript.
enum class EScriptArea : BYTE
{
    // Open to script from servers
    Keys,       // names and bindings of keys, for texts such as "press F"
    Connection, // ping, losses and tick rates
    Travel,     // to maps by their names and to other servers, and the end of the game

    // Closed to it
    Player,    // who the player is, and what he types
    Settings,  // ini files, and the default values of installed classes
    Files,     // saved games, logs, pictures, the download cache
    Programs,  // other programs, web pages, command-line tools
    Clipboard, // of the desktop
    Engine,    // objects that the program consists of, and the entry level: they outlive the visit
};
constexpr EScriptArea FirstClosedArea = EScriptArea::Player;

// The console commands that lead to open areas. All others are closed to script from servers.
struct FOpenCommand
{
    const TCHAR* Name;
    EScriptArea Area;
};
inline constexpr FOpenCommand OpenCommands[] = {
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

// Returns 1 and warns if the area is closed to servers and one came into play: the code that calls, or any function that
// is running meanwhile, belongs to a server's package. What names the native function or the member for the warning.
CORE_API UBOOL appRefuseServerScript(FFrame& Stack, EScriptArea Area, const TCHAR* What);

// ---- Which script came from a server -----------------------------------------------------------------------

constexpr DWORD PKG_Downloaded = 0x4000; // the package's file lay in the download cache; never stored

// Marks members of the program's own objects that script from servers doesn't change, such as the line that the player
// types. Never stored
constexpr DWORD PROP_Guarded = 0x01000000;

// Whether a package file lies in the download cache
CORE_API UBOOL appIsDownloaded(const TCHAR* PackageFile);

// Whether an object belongs to such a package
CORE_API UBOOL appIsFromServer(const UObject* Object);
