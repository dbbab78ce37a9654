// URLs: addresses of levels and servers, with options.

#include "Net/KvURL.h"
#include "Base/KvTrim.h"

// Holds the settings for default addresses and turns text into a URL and back. StaticInit must
// have read the settings before a URL is built, since the constructors copy them and IsInternal
// and String compare with them. When text is parsed, Read first inherits from a base URL, then
// takes the options off the text, then protocol, host and port, and leaves the rest to be the map.
// The options live in one list, Op, as "key=value" or bare "key" texts, which parsing, lookup and
// the config methods share.
FString FURL::DefaultProtocol;
FString FURL::DefaultProtocolDescription;
FString FURL::DefaultName;
FString FURL::DefaultMap;
FString FURL::DefaultLocalMap;
FString FURL::DefaultHost;
FString FURL::DefaultPortal;
FString FURL::DefaultMapExt;
FString FURL::DefaultSaveExt;
INT FURL::DefaultPort;

// StaticInit and StaticExit both loop over this table, so a new text setting needs a row here to
// be loaded and released. The port is a number and is read separately.
static constexpr struct
{
    const TCHAR* Key;
    FString* Value;
} TextSettings[] = {
    {TEXT("Protocol"), &FURL::DefaultProtocol},
    {TEXT("ProtocolDescription"), &FURL::DefaultProtocolDescription},
    {TEXT("Name"), &FURL::DefaultName},
    {TEXT("Map"), &FURL::DefaultMap},
    {TEXT("LocalMap"), &FURL::DefaultLocalMap},
    {TEXT("Host"), &FURL::DefaultHost},
    {TEXT("Portal"), &FURL::DefaultPortal},
    {TEXT("MapExt"), &FURL::DefaultMapExt},
    {TEXT("SaveExt"), &FURL::DefaultSaveExt},
};

void FURL::StaticInit()
{
    guard(FURL::StaticInit);
    // Trimming matters: a blank left at the end of the protocol, for instance, would make Read
    // reject each URL that uses the default.
    for (const auto& [Key, Value] : TextSettings)
        *Value = appTrimBlanks(GConfig->GetStr(TEXT("URL"), Key));
    DefaultPort = appAtoi(GConfig->GetStr(TEXT("URL"), TEXT("Port")));
    unguard;
}

void FURL::StaticExit()
{
    guard(FURL::StaticExit);
    for (const auto& [Key, Value] : TextSettings)
        Value->Empty();
    unguard;
}

// A null LocalFilename selects the default map. The result counts as valid without any check of
// the name.
FURL::FURL(const TCHAR* LocalFilename)
    : Protocol(DefaultProtocol)
    , Host(DefaultHost)
    , Port(DefaultPort)
    , Map(LocalFilename ? FString(LocalFilename) : DefaultMap)
    , Portal(DefaultPortal)
    , Valid(1)
{
}

// ---- Parsing -----------------------------------------------------------------------------------------------

static UBOOL HasBlank(const FString& Text)
{
    return Text.InStr(TEXT(" ")) >= 0;
}

// Truncates the text at a separator and returns the part behind it.
static FString SplitAt(FString& Text, INT Position)
{
    const FString Rest = Text.Mid(Position + 1);
    Text = Text.Left(Position);
    return Rest;
}

static INT FindFirstOf(const FString& Text, const TCHAR* Marks)
{
    for (INT i = 0; i < Text.Len(); i++)
        if (appStrchr(Marks, (*Text)[i]))
            return i;
    return -1;
}

// Returns whether a text is a file path. It is one if it has a drive letter (C:\Maps), or begins with a
// backslash (\Maps) or with the parent folder (..\Maps).
static UBOOL IsFilePath(const FString& Text)
{
    return (Text.Len() > 2 && (*Text)[1] == ':') || (*Text)[0] == '\\' || Text.Left(3) == TEXT("..\\");
}

// Returns whether the part behind a dot is the extension of a map or saved game, and not part of a host name.
static UBOOL IsFileExtension(const TCHAR* Text)
{
    // The character behind the extension decides. If the map extension is "unr", then "unr/Start"
    // matches because "/" follows, but "unreal.net" doesn't because "e" follows. That character is
    // read only after the extension has matched, so the index stays within the text.
    for (const FString* Extension : {&FURL::DefaultMapExt, &FURL::DefaultSaveExt})
        if (!appStrnicmp(Text, **Extension, Extension->Len()) && !appIsAlnum(Text[Extension->Len()]))
            return 1;
    return 0;
}

// Base may be null only for absolute travel. Read can fail when it has already changed some
// members, so a failure resets them all to the defaults before Valid is cleared.
FURL::FURL(const FURL* Base, const TCHAR* TextURL, ETravelType Type) : FURL()
{
    guard(FURL::FURL);
    checktext(TextURL, "TextURL");
    checktext(Base || Type == TRAVEL_Absolute, "Base");
    if (Read(Base, TextURL, Type))
        return;
    *this = FURL();
    Valid = 0;
    unguard;
}

// Text is a copy because the helpers cut off the parts that they have parsed. Returns 0 if the
// text is no usable URL; the members are then only partly set.
UBOOL FURL::Read(const FURL* Base, FString Text, ETravelType Type)
{
    if (Type == TRAVEL_Relative)
    {
        Protocol = Base->Protocol;
        Host = Base->Host;
        Port = Base->Port;
        Map = Base->Map;
        Portal = Base->Portal;
    }
    // Travel that is neither absolute nor relative keeps the old options but starts from the
    // default address.
    if (Type != TRAVEL_Absolute)
    {
        Op = Base->Op;
        // This has to happen before ReadOptions. Otherwise it would also remove such options from
        // the new text.
        RemoveJourneyOptions();
    }

    // Options go first because their values can contain ":", "." or "/", which ReadHost would take
    // for parts of the address.
    Text = appTrimBlanks(Text);
    if (!ReadOptions(Text))
        return 0;

    UBOOL IsAddressGiven = IsFilePath(Text);
    if (IsAddressGiven)
    {
        Protocol = DefaultProtocol;
        Host.Empty();
        Map = Text;
        Portal = DefaultPortal;
        Text.Empty();
    }
    else if (!ReadHost(Text, IsAddressGiven))
        return 0;
    // Needs the protocol from ReadHost for IsInternal, and the new options from ReadOptions, which
    // take precedence over the old ones.
    if (Type == TRAVEL_Absolute && Base && IsInternal())
        AddPlayerOptions(*Base);
    if (Text.Len())
    {
        if (!ReadMap(Text))
            return 0;
        // A map alone is an address only in the default protocol. "mailto:x" gives the map "x" but
        // no host, so it is rejected unless there are options.
        IsAddressGiven |= IsInternal();
    }
    // Map isn't tested, so file names with blanks are accepted.
    return !HasBlank(Protocol) && !HasBlank(Host) && !HasBlank(Portal) && (IsAddressGiven || Op.Num());
}

// Parses the URL's options and removes them from the text.
UBOOL FURL::ReadOptions(FString& Text)
{
    INT Mark = FindFirstOf(Text, TEXT("?#"));
    if (Mark < 0)
        return 1;
    TCHAR Kind = (*Text)[Mark];
    FString Rest = SplitAt(Text, Mark);
    while (Kind)
    {
        Mark = FindFirstOf(Rest, TEXT("?#"));
        // Must be read before SplitAt cuts the mark off. For "a=1#Start", NextKind is "#", Next is
        // "Start" and Rest shrinks to "a=1". Without another mark, NextKind is 0 and the loop ends
        // after this part.
        const TCHAR NextKind = Mark < 0 ? 0 : (*Rest)[Mark];
        const FString Next = Mark < 0 ? FString() : SplitAt(Rest, Mark);
        if (HasBlank(Rest))
            return 0;
        if (Kind == '?')
            AddOption(*Rest);
        else
            Portal = Rest;
        Rest = Next;
        Kind = NextKind;
    }
    return 1;
}

// Parses protocol, host and port and leaves the map in the text.
UBOOL FURL::ReadHost(FString& Text, UBOOL& IsHostGiven)
{
    const INT Colon = Text.InStr(TEXT(":")), FirstDot = Text.InStr(TEXT("."));
    if (Colon >= 2 && (FirstDot < 0 || Colon < FirstDot))
    {
        const FString Rest = SplitAt(Text, Colon);
        Protocol = Text;
        Text = Rest;
    }
    if ((*Text)[0] == '/')
    {
        if ((*Text)[1] != '/')
            return 0;
        Text = Text.Mid(2);
        Host.Empty();
        IsHostGiven = 1;
    }

    const INT Dot = Text.InStr(TEXT("."));
    // Without a dot, or with a file extension behind it, the text is a map. It stays in Text for
    // ReadMap, and the host is left as it was.
    if (Dot <= 0 || IsFileExtension(*Text + Dot + 1))
        return 1;
    const INT Slash = Text.InStr(TEXT("/"));
    const FString Rest = Slash < 0 ? FString() : SplitAt(Text, Slash);
    const INT PortMark = Text.InStr(TEXT(":"));
    // SplitAt also shortens Text, so that Host gets no port below. Without a port in the text,
    // Port keeps its default or inherited value.
    if (PortMark >= 0)
        Port = appAtoi(*SplitAt(Text, PortMark));
    Host = Text;
    // Applies if no map follows the host; otherwise ReadMap replaces it.
    Map = IsInternal() ? DefaultMap : FString();
    Text = Rest;
    IsHostGiven = 1;
    return 1;
}

UBOOL FURL::ReadMap(const FString& Text)
{
    Map = Text;
    // "Deck/Start/" gives the map "Deck" and the portal "Start"; text behind the second slash is
    // an error. Other protocols keep their slashes in Map, as part of the path.
    const INT Slash = IsInternal() ? Map.InStr(TEXT("/")) : -1;
    if (Slash < 0)
        return 1;
    Portal = SplitAt(Map, Slash);
    const INT Second = Portal.InStr(TEXT("/"));
    return Second < 0 || !SplitAt(Portal, Second).Len();
}

// Copies the player's options from the old address.
void FURL::AddPlayerOptions(const FURL& Base)
{
    for (const FString& Option : Base.Op)
        for (const TCHAR* Key : PlayerOptions)
        {
            const FString Start = FString(Key) + TEXT("=");
            // GetOption gets the key without "=", so it returns at least "=" for a key that is
            // already set, even with an empty value. The new URL's own option therefore wins.
            if (appStrnicmp(*Option, *Start, Start.Len()) || *GetOption(Key, TEXT("")))
                continue;
            Op.AddItem(Option);
            GLog->Logf(TEXT("URL: Adding default option %s"), *Option);
        }
}

// ---- Text conversion, comparison and serialisation ---------------------------------------------------------

// Replaces blanks, which settings can contain but URLs can't.
static FString WithoutBlanks(FString Option)
{
    // Option is passed by value, so the stored option keeps its blanks.
    for (TCHAR& Character : Option.GetCharArray())
        if (Character == ' ')
            Character = '_';
    return Option;
}

FString FURL::String(INT FullyQualified) const
{
    guard(FURL::String);
    FString Text;
    const UBOOL IsRemote = Host != DefaultHost;
    if (FullyQualified || !IsInternal())
    {
        Text += Protocol + TEXT(":");
        if (IsRemote)
            Text += TEXT("//");
    }
    // A host "my.server" with port 7778 and map "Deck" gives "my.server:7778/Deck"; a default port
    // is left out.
    if (IsRemote || Port != DefaultPort)
    {
        Text += Host;
        if (Port != DefaultPort)
            Text += FString::Printf(TEXT(":%i"), Port);
        Text += TEXT("/");
    }
    Text += Map;
    for (const FString& Option : Op)
        Text += FString(TEXT("?")) + WithoutBlanks(Option);
    if (Portal.Len())
        Text += FString(TEXT("#")) + Portal;
    return Text;
    unguard;
}

INT FURL::IsInternal() const
{
    return Protocol == DefaultProtocol;
}

INT FURL::IsLocalInternal() const
{
    return IsInternal() && !Host.Len();
}

// Options must be equal in the same order. Portal and Valid aren't compared, so URLs to two
// portals of one map are equal.
INT FURL::operator==(const FURL& Other) const
{
    if (!(Protocol == Other.Protocol && Host == Other.Host && Map == Other.Map) || Port != Other.Port ||
        Op.Num() != Other.Op.Num())
        return 0;
    for (INT i = 0; i < Op.Num(); i++)
        if (!(Op(i) == Other.Op(i)))
            return 0;
    return 1;
}

// Serves loading and saving alike. The order of the members is the data format, so changing it
// makes existing data unreadable.
FArchive& operator<<(FArchive& Ar, FURL& U)
{
    return Ar << U.Protocol << U.Host << U.Map << U.Portal << U.Op << U.Port << U.Valid;
}

// ---- Options -----------------------------------------------------------------------------------------------

FString FURL::GetOptions() const
{
    FString Options;
    for (const FString& Option : Op)
        Options += FString(TEXT("?")) + Option;
    return Options;
}

// Returns the index of the option with the same key, or INDEX_NONE.
INT FURL::FindOption(const TCHAR* Str) const
{
    // The number of characters that must be equal. It includes the "=" behind the key, or, in an option without "=",
    // the null character at its end. Otherwise "load" would match "loaded".
    const TCHAR* EqualsSign = appStrchr(Str, '=');
    // "Name=Ann" gives 5 and finds "Name=Bob". "Name" also gives 5, but the fifth character is the
    // null, so it finds only a bare "Name".
    const INT KeyLength = EqualsSign ? INT(EqualsSign + 1 - Str) : appStrlen(Str) + 1;
    for (INT i = 0; i < Op.Num(); i++)
        if (!appStrnicmp(*Op(i), Str, KeyLength))
            return i;
    return INDEX_NONE;
}

// Adds an option, or replaces the one with the same key. Cuts its text at the first "?": a name from the settings can
// contain one, but script gets all options in one text, where "?" separates them.
void FURL::AddOption(const TCHAR* Str)
{
    guard(FURL::AddOption);
    const TCHAR* End = appStrchr(Str, '?');
    const FString Option(End ? INT(End - Str) : appStrlen(Str), Str);
    const INT Index = FindOption(*Option);
    if (Index == INDEX_NONE)
        Op.AddItem(Option);
    else
        Op(Index) = Option;
    unguard;
}

void FURL::RemoveOption(const TCHAR* Str)
{
    // Searches again after each removal because the indices shift, and until no duplicate is left.
    for (INT Index; (Index = FindOption(Str)) != INDEX_NONE;)
        Op.Remove(Index);
}

void FURL::RemoveJourneyOptions()
{
    for (const TCHAR* Option : {TEXT("push"), TEXT("pop"), TEXT("peer"), TEXT("load")})
        RemoveOption(Option);
}

// Compares whole options: "Name" doesn't find "Name=Bob".
INT FURL::HasOption(const TCHAR* Test) const
{
    for (const FString& Option : Op)
        if (Option == Test)
            return 1;
    return 0;
}

// Match is a mere prefix, so it should normally include the "=": "Name=" gives "Bob" for
// "Name=Bob". The result points into the stored option and is valid only until that changes.
const TCHAR* FURL::GetOption(const TCHAR* Match, const TCHAR* Default) const
{
    const INT Length = appStrlen(Match);
    for (const FString& Option : Op)
        if (!appStrnicmp(*Option, Match, Length))
            return *Option + Length;
    return Default;
}

void FURL::LoadURLConfig(const TCHAR* Section, const TCHAR* Filename)
{
    guard(FURL::LoadURLConfig);
    TArray<TCHAR> Lines;
    Lines.AddZeroed(32767);
    GConfig->GetSection(Section, Lines.GetData(), Lines.Num(), Filename);
    FString Key, Value;
    // The section is a series of null-terminated lines, and an empty line ends it. Lines without
    // "=" are skipped.
    for (const TCHAR* Line = Lines.GetData(); *Line; Line += appStrlen(Line) + 1)
        if (FString(Line).Split(TEXT("="), &Key, &Value))
            AddOption(*(Key + TEXT("=") + appTrimBlanks(Value)));
    unguard;
}

void FURL::SaveURLConfig(const TCHAR* Section, const TCHAR* Item, const TCHAR* Filename) const
{
    guard(FURL::SaveURLConfig);
    for (const FString& Option : Op)
    {
        FString Key, Value;
        // Writes only the option whose key is Item. If there is none, the file's setting stays as
        // it is.
        if (Option.Split(TEXT("="), &Key, &Value) && Key == Item)
            appSaveSetting(Section, *Key, *Value, Filename);
    }
    unguard;
}
