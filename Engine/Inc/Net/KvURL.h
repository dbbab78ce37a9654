#pragma once
// Travel addresses.

#include "KvEngineTypes.h"

// How an address is read beside the one where the player is now
enum ETravelType : INT
{
    TRAVEL_Absolute, // a new address; it takes over who the player is
    TRAVEL_Partial,  // keeps the options
    TRAVEL_Relative, // keeps the place, too
};

// Where a player goes: [protocol:][//][host[:port]/][map][?option[?option...]][#portal]. The map may be a file's full
// name. An address that can't be read is that of the default map, and not valid.
struct ENGINE_API FURL
{
    FString Protocol;
    FString Host; // empty: this machine
    INT Port;
    FString Map;
    TArray<FString> Op; // each a word, or KEY=VALUE
    FString Portal;
    INT Valid;

    // Settings: section URL. Extensions have no dot.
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

    // Text
    FString String(INT FullyQualified = 0) const;
    INT IsInternal() const;                  // an address of this engine,
    INT IsLocalInternal() const;             // on this machine
    INT operator==(const FURL& Other) const; // the same place with the same options; the portal doesn't count

    // Options. Some tell who the player is, and stay in his settings.
    static constexpr const TCHAR* PlayerOptions[] = {TEXT("Name"),         TEXT("Team"), TEXT("Class"),
                                                     TEXT("Skin"),         TEXT("Face"), TEXT("Voice"),
                                                     TEXT("OverrideClass")};
    FString GetOptions() const; // all of them, each behind a question mark, as the rules of a game get them
    void AddOption(const TCHAR* Str); // takes the place of the option with the same key
    INT HasOption(const TCHAR* Test) const;
    const TCHAR* GetOption(const TCHAR* Match, const TCHAR* Default) const; // Match ends with its "="
    void LoadURLConfig(const TCHAR* Section, const TCHAR* Filename = nullptr);
    void SaveURLConfig(const TCHAR* Section, const TCHAR* Item, const TCHAR* Filename = nullptr) const;

    friend ENGINE_API FArchive& operator<<(FArchive& Ar, FURL& U);

private:
    UBOOL Read(const FURL* Base, FString Text, ETravelType Type);
    UBOOL ReadOptions(FString& Text);
    UBOOL ReadHost(FString& Text, UBOOL& IsHostGiven);
    UBOOL ReadMap(const FString& Text);
    void AddPlayer(const FURL& Base);
};
