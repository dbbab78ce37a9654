#pragma once
// Travel addresses.

#include "KvEngineTypes.h"

// What a new URL keeps of the current one
enum ETravelType : INT
{
    TRAVEL_Absolute, // only the player's own options
    TRAVEL_Partial,  // all options
    TRAVEL_Relative, // options and address
};

// A travel address: [protocol:][//][host[:port]/][map][?option[?option...]][#portal]. The map can be a full
// path. An address that can't be parsed becomes that of the default map, and isn't valid.
struct ENGINE_API FURL
{
    FString Protocol;
    FString Host; // empty: this machine
    INT Port;
    FString Map;
    TArray<FString> Op; // the options: words, or KEY=VALUE
    FString Portal;
    INT Valid;

    // Settings, from the section URL. Extensions have no dot.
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
    INT IsInternal() const;                  // whether the engine itself can open it,
    INT IsLocalInternal() const;             // and whether it is on this machine
    INT operator==(const FURL& Other) const; // compares everything but the portal

    // Options. PlayerOptions describe the player, and are kept in his settings.
    static constexpr const TCHAR* PlayerOptions[] = {TEXT("Name"),         TEXT("Team"), TEXT("Class"),
                                                     TEXT("Skin"),         TEXT("Face"), TEXT("Voice"),
                                                     TEXT("OverrideClass")};
    FString GetOptions() const;       // all options, each with a leading question mark
    void AddOption(const TCHAR* Str); // replaces an option with the same key
    INT HasOption(const TCHAR* Test) const;
    const TCHAR* GetOption(const TCHAR* Match, const TCHAR* Default) const; // Match includes the "="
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
