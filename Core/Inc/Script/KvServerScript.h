#pragma once
// Restrictions for script from servers. A client runs the packages of the server that it joins, so their code
// must not reach the player's files, settings and programs.

#include "Script/KvScript.h"

// ---- Permissions for script from servers -------------------------------------------------------------------

// The parts of the program that script can access outside of the level in which it runs. Script from a server
// may use only some of these areas. A native function that gives access to an area first calls
// appRefuseServerScript, which tells whether it must refuse the access.
enum class EScriptArea : BYTE
{
    // Features of the client program that script from servers may use
    Keys,       // allowed for a server's script: names and bindings of keys, for texts such as "press F"
    Connection, // allowed for a server's script: reading ping, packet losses and tick rates
    Travel,     // allowed for a server's script: opening maps by name, joining servers, and quitting the game

    // Parts of the program and of the player's computer that script from servers may not use
    Player,    // forbidden for a server's script: changing the player's name and options, opening local files
    Settings,  // forbidden for a server's script: ini files, and new default values for installed classes
    Files,     // forbidden for a server's script: saved games, logs, pictures and the download cache
    Programs,  // forbidden for a server's script: starting other programs and tools, and opening web pages
    Clipboard, // forbidden for a server's script: the desktop's clipboard
    // Forbidden for a server's script: the program's own objects, such as the console, and the entry level,
    // to which the player returns from a server. Changes to them would remain after the player has left the
    // server.
    Engine,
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

// Returns whether the caller must refuse a request by script. It must refuse the request if script from a
// server is running, and if such script may not access Area. Any function on the call stack can be the one
// from the server, not only the one that makes the request. If the request must be refused, logs a warning
// with Subject, the name of the refused function or member.
CORE_API UBOOL appRefuseServerScript(FFrame& Stack, EScriptArea Area, const TCHAR* Subject);

// Returns whether an exec function may run instead of the built-in console command of the same name. Functions
// from servers can't replace the commands of EScriptArea::Travel, with which the player leaves the server.
CORE_API UBOOL appMayReplaceCommand(const UFunction* Function, const TCHAR* Command);

// ---- Downloaded packages and guarded members ---------------------------------------------------------------

constexpr DWORD PKG_Downloaded = 0x4000; // the package is in the download cache; this flag is never stored

// Marks members of the program's own objects that script from servers can't change, such as the line that the
// player types. This flag is never stored.
constexpr DWORD PROP_Guarded = 0x01000000;

// Returns whether a package file is in the download cache
CORE_API UBOOL appIsDownloaded(const TCHAR* PackageFile);

// Returns whether an object belongs to a package from the download cache
CORE_API UBOOL appIsFromServer(const UObject* Object);
