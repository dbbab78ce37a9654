#pragma once
// URLs: the addresses of levels on this machine or on a server.

#include "KvEngineTypes.h"

// What a new URL takes over from the current one, for example when the player opens another map
enum ETravelType : INT
{
    TRAVEL_Absolute, // the new URL takes over only the options that describe the player, such as the name
    TRAVEL_Partial,  // the new URL takes over all options of the current one, but not its server and map
    TRAVEL_Relative, // the new URL takes over everything from the current one that it doesn't name itself
};

// The address of a level: [protocol:][//][host[:port]/][map][?option[?option...]][#portal]. The map can be a
// full path. If the text can't be parsed, Valid is 0, and the address is that of the default map.
struct ENGINE_API FURL
{
    FString Protocol;
    FString Host; // the server; empty for this machine
    INT Port;
    FString Map;
    TArray<FString> Op; // the URL's options: words, or KEY=VALUE
    FString Portal;
    INT Valid;

    // Settings from the section URL of the settings file. File extensions are stored without a dot.
    static FString DefaultProtocol;
    static FString DefaultProtocolDescription;
    static FString DefaultName;
    static FString DefaultMap;
    static FString DefaultLocalMap;
    static FString DefaultHost;
    static FString DefaultPortal;
    static FString DefaultMapExt;
    static FString DefaultSaveExt;
    static INT DefaultPort;
    static void StaticInit();
    static void StaticExit();

    explicit FURL(const TCHAR* LocalFilename = nullptr);
    FURL(const FURL* Base, const TCHAR* TextURL, ETravelType Type);

    // Functions that convert URLs to text, and compare them
    FString String(INT FullyQualified = 0) const;
    INT IsInternal() const;                  // whether the URL has the game's own protocol
    INT IsLocalInternal() const;             // like IsInternal, but returns 0 if the URL names a server
    INT operator==(const FURL& Other) const; // compares all parts of the two URLs but the portal

    // Options of the URL. Those in PlayerOptions describe the player, and are saved in the player's settings.
    static constexpr const TCHAR* PlayerOptions[] = {TEXT("Name"),         TEXT("Team"), TEXT("Class"),
                                                     TEXT("Skin"),         TEXT("Face"), TEXT("Voice"),
                                                     TEXT("OverrideClass")};
    // Removes the options that apply to a single change of level, so that later URLs don't inherit them:
    // - "push" stores the level that the player leaves on the level stack. "pop" returns to the level stored last.
    // - "peer" keeps the level stack when a level begins again. Without any of these options, the stack is emptied.
    // - "load" marks the file of a saved game.
    void RemoveJourneyOptions();
    // Browse replaces these options: "restart" begins the level again, "load=3" loads saved game 3, and "entry" and
    // "failed" lead to the entry level. There, "reason=ServerEnded" chooses the message of this name in place of
    // ConnectionFailed. "listen" opens a level to other players, also the next ones.
    FString GetOptions() const;          // returns all options of the URL, each with a leading question mark
    void AddOption(const TCHAR* Str);    // adds an option to the URL, or replaces the one with the same key
    void RemoveOption(const TCHAR* Str); // removes the option with the same key: a word, or the key with "="
    INT HasOption(const TCHAR* Test) const;
    // Returns the value of an option, or Default if the URL lacks the option. Match is the option's key with
    // "=", such as "Name=".
    const TCHAR* GetOption(const TCHAR* Match, const TCHAR* Default) const;
    void LoadURLConfig(const TCHAR* Section, const TCHAR* Filename = nullptr);
    void SaveURLConfig(const TCHAR* Section, const TCHAR* Item, const TCHAR* Filename = nullptr) const;

    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FURL& U);

private:
    INT FindOption(const TCHAR* Str) const;
    UBOOL Read(const FURL* Base, FString Text, ETravelType Type);
    UBOOL ReadOptions(FString& Text);
    UBOOL ReadHost(FString& Text, UBOOL& IsHostGiven);
    UBOOL ReadMap(const FString& Text);
    void AddPlayerOptions(const FURL& Base);
};
