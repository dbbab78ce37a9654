/*
 * Keeps ini files in memory as sections of keys and values, and writes the changed ones back. The
 * getters and setters reach a file through Find, which loads it on first use, and a setter marks
 * the file as dirty if the value differs. Flush saves the dirty files through Write, which first
 * merges what others have changed on disk, judged against KnownText, the text last read or
 * written. Blanks around keys aren't removed while loading: HasBlanks notes them, and lookups
 * remove them when needed.
 */
#include "Host/FConfigCacheIni.h"
#include "Base/KvTrim.h"
#include "Base/KvUtf8File.h"

// Reading and writing a single ini file

FConfigSection& FConfigFile::FindOrAdd(const FString& Section)
{
    // A section is added only if the name is missing, so two headings with the same name in a file
    // fill one section.
    FConfigSection* Found = Find(Section);
    return Found ? *Found : Set(Section, FConfigSection());
}

static INT GetLineLength(const TCHAR* Text)
{
    INT Length = 0;
    while (Text[Length] && Text[Length] != '\r' && Text[Length] != '\n')
        Length++;
    return Length;
}

static UBOOL IsEnclosed(const FString& Text, TCHAR First, TCHAR Last)
{
    // The minimum of two characters keeps a single quote from counting as both the opening and the
    // closing one.
    return Text.Len() >= 2 && (*Text)[0] == First && (*Text)[Text.Len() - 1] == Last;
}

static FString StripEnclosure(const FString& Text)
{
    return Text.Mid(1, Text.Len() - 2);
}

// Section carries the current section from one line to the next. Entries before the first heading
// and lines without an equals sign are dropped, so they are also gone from the file after the next
// save.
static void ReadLine(const FString& Line, FConfigFile& File, FConfigSection*& Section)
{
    if (const FString Heading = appTrimBlanks(Line); IsEnclosed(Heading, '[', ']'))
    {
        Section = &File.FindOrAdd(StripEnclosure(Heading));
        return;
    }
    FString Key, Value;
    if (!Section || !Line.Split(TEXT("="), &Key, &Value))
        return;
    // Add keeps earlier entries with the same key, so a key can have several values. The quotes
    // are found only if they touch both ends: in "Key = "x"" the value begins with a blank, and
    // its quotes stay until TrimBlanks removes them.
    Section->Add(Key, IsEnclosed(Value, '"', '"') ? StripEnclosure(Value) : Value);
    // Only blanks around the key count. In "Key= x" the value keeps its leading blank for good.
    File.HasBlanks |= appTrimBlanks(Key).Len() < Key.Len();
}

void FConfigFile::Read(const TCHAR* Filename)
{
    guard(FConfigFile::Read);
    Empty();
    FString Text;
    if (!appLoadFileToString(Text, Filename))
    {
        NoSave = appFileExists(Filename); // never overwrites a file that exists but can't be read
        return;
    }
    // This is the base for the comparison in TakeOthersChanges. If the file couldn't be loaded,
    // this line isn't reached.
    KnownText = Text;
    ReadLines(Text);
    unguard;
}

void FConfigFile::ReadLines(const FString& Text)
{
    // Points into this map. Sections are added only when ReadLine meets a heading, and it then
    // sets the pointer anew.
    FConfigSection* Section = nullptr;
    const TCHAR* End = *Text + Text.Len();
    for (const TCHAR* Line = *Text; Line < End;)
    {
        const INT Length = GetLineLength(Line);
        if (Length)
            ReadLine(FString(Length, Line), *this, Section);
        // Skips one character of the line break. With "\r\n", the "\n" then looks like an empty
        // line, which is ignored. After a last line without a break, Line is one past End, so the
        // loop must compare with "<".
        Line += Length + 1;
    }
}

// Removes the blanks from lines such as "Key = Value": from those with the wanted key, or from all if it is null.
static void TrimBlanks(FConfigSection& Section, const TCHAR* WantedKey)
{
    UBOOL HasChanged = 0;
    for (auto& [Link, Key, Value] : Section)
    {
        // The test for an empty key must come first, because the last one reads the character at
        // Len() - 1.
        if (!Key.Len() || (!appIsBlank(**Key) && !appIsBlank((*Key)[Key.Len() - 1])))
            continue;
        const FString TrimmedKey = appTrimBlanks(Key);
        if (WantedKey && TrimmedKey != WantedKey)
            continue;
        HasChanged = 1;
        Key = TrimmedKey;
        Value = appTrimBlanks(Value);
        if (IsEnclosed(Value, '"', '"'))
            Value = StripEnclosure(Value);
    }
    // The keys were changed in place, so the hash must be built again before Find can see the
    // trimmed ones.
    if (HasChanged)
        Section.Rehash();
}

// Returns all values of a key as one text, so that they can be compared.
static FString JoinValues(const FConfigSection* Section, const FString& WantedKey)
{
    // Each value ends with a line break, so a key with one empty value gives "\n" and differs from
    // a missing key or section, which gives an empty text.
    FString Result;
    if (Section)
        for (const auto& [Link, Key, Value] : *Section)
            if (Key == WantedKey)
                Result += Value + TEXT("\n");
    return Result;
}

// Takes over what other programs have changed in the file since it was last read or written, except keys that this
// program has changed, too. Several programs can share a file, such as a server and a game on the same computer.
void FConfigFile::TakeOthersChanges(const TCHAR* Filename)
{
    FString Text;
    if (!appLoadFileToString(Text, Filename) || appStrcmp(*Text, *KnownText) == 0)
        return;
    // This is a merge of three states: Old is the file as last known, New is the file as it is
    // now, and this object holds the program's own values.
    FConfigFile Old, New;
    Old.ReadLines(KnownText);
    New.ReadLines(Text);
    // All three need the same form, or else "Key = 1" and "Key=1" would count as different keys.
    for (FConfigFile* File : {this, &Old, &New})
        for (auto& [Link, Name, Section] : *File)
            TrimBlanks(Section, nullptr);
    // New supplies the keys that were added or changed, and Old those that were removed from the
    // file.
    for (const FConfigFile* Keys : {&New, &Old})
        for (const auto& [SectionLink, Name, Section] : *Keys)
            for (const auto& [Link, Key, Value] : Section)
            {
                // A key is taken over only if it changed in the file but not here. With 1 in Old
                // and 2 in New, an own value of 1 becomes 2, but an own value of 3 stays. A key
                // with several entries is handled once: after the first time, the own values
                // differ from Old.
                const FString OldValues = JoinValues(Old.Find(Name), Key);
                if (appStrcmp(*OldValues, *JoinValues(New.Find(Name), Key)) == 0 ||
                    appStrcmp(*OldValues, *JoinValues(Find(Name), Key)) != 0)
                    continue;
                FConfigSection& Own = FindOrAdd(Name);
                // If New no longer has the key, nothing is added below, and the key stays removed.
                Own.Remove(Key);
                if (const FConfigSection* Changed = New.Find(Name))
                    for (const auto& [ChangedLink, ChangedKey, ChangedValue] : *Changed)
                        if (ChangedKey == Key)
                            Own.Add(Key, ChangedValue);
            }
}

// Removes line breaks from a value, because they would end its entry in the ini file.
static FString RemoveLineBreaks(const FString& Value)
{
    FString Result;
    for (const TCHAR* Text = *Value; *Text;)
    {
        const INT Length = GetLineLength(Text);
        Result += FString(Length, Text);
        Text += Length;
        if (!*Text)
            break;
        // A "\r\n" counts as one break and gives one blank: "a\r\nb" becomes "a b".
        Result += TEXT(" ");
        Text += Text[0] == '\r' && Text[1] == '\n' ? 2 : 1;
    }
    return Result;
}

UBOOL FConfigFile::Write(const TCHAR* Filename)
{
    guard(FConfigFile::Write);
    // Having nothing to save counts as success, so Flush can still drop such a file from the
    // cache.
    if (!Dirty || NoSave)
        return 1;
    // Must run before the text is built, because the save replaces the whole file, including what
    // others wrote to it.
    TakeOthersChanges(Filename);
    FString Text;
    for (const auto& [SectionLink, Name, Section] : *this)
    {
        Text += FString(TEXT("[")) + Name + TEXT("]\r\n");
        for (const auto& [Link, Key, Value] : Section)
        {
            // Reading an ini file removes one pair of quotes from a value, so a value with quotes of its own
            // gets another pair.
            const TCHAR* Quote = IsEnclosed(Value, '"', '"') ? TEXT("\"") : TEXT("");
            Text += Key + TEXT("=") + Quote + RemoveLineBreaks(Value) + Quote + TEXT("\r\n");
        }
        Text += TEXT("\r\n");
    }
    // Keeps the file in UTF-8 if a user has saved it so, because his editor would show other letters wrongly.
    const UBOOL Saved =
        appIsUtf8File(Filename) ? appSaveUtf8ToFile(Text, Filename) : appSaveStringToFile(Text, Filename);
    // Don't use this FConfigFile after a failed save: reporting the error can load another ini file, which
    // moves this object in memory.
    if (!Saved)
    {
        // Dirty is still set here, so a later Flush tries again.
        GLog->Logf(NAME_Warning, TEXT("Can't save %s"), *appToDisplayPath(Filename));
        return 0;
    }
    // The saved text is the new base, so the next merge doesn't take this program's own changes
    // for those of others.
    KnownText = Text;
    Dirty = 0;
    return 1;
    unguard;
}

// The cache of ini files

FConfigCache* FConfigCacheIni::Factory()
{
    return new FConfigCacheIni;
}

FConfigCacheIni::~FConfigCacheIni()
{
    // Files that Exit has saved and removed are no longer in the cache, so this handles only what
    // was loaded since or couldn't be saved.
    Flush(1, nullptr);
}

void FConfigCacheIni::Init(const TCHAR* SystemName, const TCHAR* UserName, UBOOL RequireConfig)
{
    guard(FConfigCacheIni::Init);
    // Only the names are stored here. The files are loaded when Find is first called for them.
    SystemIni = SystemName;
    UserIni = UserName;
    unguard;
}

void FConfigCacheIni::Exit()
{
    guard(FConfigCacheIni::Exit);
    Flush(1, nullptr);
    unguard;
}

// Returns whether a file name has an extension: a dot, followed by three or four letters, or that of the link
// files, which lead players to a server.
static UBOOL HasExtension(const FString& Name)
{
    const TCHAR* End = *Name + Name.Len();
    // The minimum length keeps End[-5] inside of the text. A shorter ending doesn't count:
    // "Map.v2" becomes "Map.v2.ini" in GetFileKey.
    return (Name.Len() >= 5 && (End[-4] == '.' || End[-5] == '.')) || Name.Right(7) == TEXT(".kalvex");
}

// Gives the name under which Files holds a file. Null means the system file, and both "User" and
// "User.ini" lead to the name given to Init.
FString FConfigCacheIni::GetFileKey(const TCHAR* Filename) const
{
    if (!Filename)
        return SystemIni;
    FString Name = Filename;
    if (!HasExtension(Name))
        Name += TEXT(".ini");
    return Name == TEXT("User.ini") ? UserIni : Name == TEXT("System.ini") ? SystemIni : Name;
}

FConfigFile* FConfigCacheIni::Find(const TCHAR* Filename, UBOOL CreateIfNotFound)
{
    guard(FConfigCacheIni::Find);
    FMallocTag Tag(TEXT("FConfigCacheIni"));
    const FString Name = GetFileKey(Filename);
    FConfigFile* File = Files.Find(Name);
    // A missing file isn't cached unless it is to be created, so each such lookup asks the file
    // manager again.
    if (File || (!CreateIfNotFound && GFileManager->FileSize(*Name) < 0))
        return File;
    // The returned pointer goes into the map, and loading another file can move the entries. Don't
    // keep it across another call of Find.
    File = &Files.Set(Name, FConfigFile());
    File->Read(*Name);
    // Uses "|=" because Read may have set NoSave itself, for a file that exists but can't be read.
    File->NoSave |= Cancelled.IndexOf(Name) != INDEX_NONE;
    return File;
    unguard;
}

void FConfigCacheIni::Flush(UBOOL Read, const TCHAR* Filename)
{
    guard(FConfigCacheIni::Flush);
    // Goes backwards, so that removing an entry doesn't shift those still to be visited.
    for (INT i = Files.Num() - 1; i >= 0; i--)
    {
        // This must be a copy, because Write still needs the name when reporting an error, which
        // can move the entries.
        const FString Name = Files.GetPairs()(i).Key;
        if (Filename && Name != Filename)
            continue;
        const UBOOL Saved = Files.GetPairs()(i).Value.Write(*Name);
        // With Read set, the next lookup loads the file from disk again. A file that couldn't be
        // saved stays, since its changes exist only in memory.
        if (Read && Saved)
            Files.Remove(Name);
    }
    unguard;
}

void FConfigCacheIni::Cancel(const TCHAR* Filename)
{
    guard(FConfigCacheIni::Cancel);
    // Both steps are needed: the list covers a file that is dropped and loaded again later, and
    // the flag covers one that is already in the cache.
    Cancelled.AddUnique(GetFileKey(Filename));
    Find(Filename, 1)->NoSave = 1;
    unguard;
}

void FConfigCacheIni::Dump(FOutputDevice& Ar)
{
    guard(FConfigCacheIni::Dump);
    Ar.Log(TEXT("Files map:"));
    Files.Dump(Ar);
    unguard;
}

// Functions that read settings

static FString* FindInSection(const FConfigFile& File, FConfigSection& Section, const TCHAR* Key)
{
    // Must come before the lookup, which wouldn't find "Key" while it is stored as "Key ".
    // HasBlanks stays set, because only this key in this section is trimmed.
    if (File.HasBlanks)
        TrimBlanks(Section, Key);
    return Section.Find(Key);
}

// The common path of the getters for single values. It doesn't create anything, and returns null
// if the file, the section or the key is missing.
const FString* FConfigCacheIni::FindValue(const TCHAR* Section, const TCHAR* Key, const TCHAR* Filename)
{
    FConfigFile* File = Find(Filename, 0);
    FConfigSection* Found = File ? File->Find(Section) : nullptr;
    return Found ? FindInSection(*File, *Found, Key) : nullptr;
}

UBOOL FConfigCacheIni::GetString(const TCHAR* Section, const TCHAR* Key, TCHAR* Value, INT Size,
                                 const TCHAR* Filename)
{
    guard(FConfigCacheIni::GetString);
    const FString* Found = FindValue(Section, Key, Filename);
    // A missing key clears the caller's text, unlike in GetInt, GetFloat and GetBool, which leave
    // the value as it was, so that it can hold a default.
    appStrncpy(Value, Found ? **Found : TEXT(""), Size);
    return Found != nullptr;
    unguard;
}

UBOOL FConfigCacheIni::GetString(const TCHAR* Section, const TCHAR* Key, FString& Str, const TCHAR* Filename)
{
    guard(FConfigCacheIni::GetString);
    const FString* Found = FindValue(Section, Key, Filename);
    Str = Found ? *Found : FString();
    return Found != nullptr;
    unguard;
}

const TCHAR* FConfigCacheIni::GetStr(const TCHAR* Section, const TCHAR* Key, const TCHAR* Filename)
{
    guard(FConfigCacheIni::GetStr);
    TCHAR* Result = appStaticString1024();
    GetString(Section, Key, Result, 1024, Filename);
    // The result of GetString is dropped, so a missing key looks the same as an empty value.
    return Result;
    unguard;
}

UBOOL FConfigCacheIni::GetInt(const TCHAR* Section, const TCHAR* Key, INT& Value, const TCHAR* Filename)
{
    guard(FConfigCacheIni::GetInt);
    const FString* Found = FindValue(Section, Key, Filename);
    if (Found)
        Value = appAtoi(**Found);
    return Found != nullptr;
    unguard;
}

UBOOL FConfigCacheIni::GetFloat(const TCHAR* Section, const TCHAR* Key, FLOAT& Value, const TCHAR* Filename)
{
    guard(FConfigCacheIni::GetFloat);
    const FString* Found = FindValue(Section, Key, Filename);
    if (Found)
        Value = appAtof(*appGetNumberText(*Found));
    return Found != nullptr;
    unguard;
}

UBOOL FConfigCacheIni::GetBool(const TCHAR* Section, const TCHAR* Key, UBOOL& Value, const TCHAR* Filename)
{
    guard(FConfigCacheIni::GetBool);
    const FString* Found = FindValue(Section, Key, Filename);
    // Other texts, such as "Yes" or "2", set the value to 0, but the function still returns 1,
    // because the key exists.
    if (Found)
        Value = *Found == TEXT("True") || appAtoi(**Found) == 1;
    return Found != nullptr;
    unguard;
}

// Copies the entries of a section to Result, as "Key=Value". Each entry is terminated by a zero, and the list
// by another zero.
UBOOL FConfigCacheIni::GetSection(const TCHAR* Section, TCHAR* Result, INT Size, const TCHAR* Filename)
{
    guard(FConfigCacheIni::GetSection);
    *Result = 0;
    FConfigFile* File = Find(Filename, 0);
    FConfigSection* Found = File ? File->Find(Section) : nullptr;
    if (!Found)
        return 0;
    if (File->HasBlanks)
        TrimBlanks(*Found, nullptr);
    TCHAR* End = Result + Size;
    for (const auto& [Link, Key, Value] : *Found)
    {
        const FString Entry = Key + TEXT("=") + Value;
        // The 2 stands for the zero after the entry and the one after the list. With a Size of 10,
        // two entries such as "A=1" take 4 characters each. The third needs 5, but 2 are left, so
        // the list ends there, and the function still returns 1.
        if (Entry.Len() + 2 > End - Result)
            break;
        appStrcpy(Result, INT(End - Result), *Entry);
        Result += Entry.Len() + 1;
    }
    *Result = 0;
    return 1;
    unguard;
}

FConfigSection* FConfigCacheIni::GetSectionPrivate(const TCHAR* Section, UBOOL Force, UBOOL Const,
                                                   const TCHAR* Filename)
{
    guard(FConfigCacheIni::GetSectionPrivate);
    FConfigFile* File = Find(Filename, Force);
    if (!File)
        return nullptr;
    FConfigSection* Found = Force ? &File->FindOrAdd(Section) : File->Find(Section);
    // The caller gets the whole section and searches it without FindInSection, so all keys are
    // trimmed now.
    if (Found && File->HasBlanks)
        TrimBlanks(*Found, nullptr);
    // The caller can change the section later without a setter, so the file is marked in advance.
    // Force marks it even with Const, because the section may have just been added.
    if (Found && (Force || !Const))
        File->Dirty = 1;
    return Found;
    unguard;
}

// Functions that change settings

void FConfigCacheIni::EmptySection(const TCHAR* Section, const TCHAR* Filename)
{
    guard(FConfigCacheIni::EmptySection);
    FConfigFile* File = Find(Filename, 0);
    FConfigSection* Found = File ? File->Find(Section) : nullptr;
    if (!Found || !Found->Num())
        return;
    // The section itself stays, so its heading is still written.
    Found->Empty();
    File->Dirty = 1;
    unguard;
}

void FConfigCacheIni::SetString(const TCHAR* Section, const TCHAR* Key, const TCHAR* Value,
                                const TCHAR* Filename)
{
    guard(FConfigCacheIni::SetString);
    FConfigFile* File = Find(Filename, 1);
    FConfigSection& Found = File->FindOrAdd(Section);
    FString* Old = FindInSection(*File, Found, Key);
    // An equal value leaves the file clean, which avoids a needless save.
    if (Old && *Old == Value)
        return;
    // If the key has several values, only the one that was found is replaced.
    if (Old)
        *Old = Value;
    else
        Found.Add(Key, Value);
    File->Dirty = 1;
    unguard;
}

void FConfigCacheIni::SetInt(const TCHAR* Section, const TCHAR* Key, INT Value, const TCHAR* Filename)
{
    guard(FConfigCacheIni::SetInt);
    SetString(Section, Key, *FString::Printf(TEXT("%i"), Value), Filename);
    unguard;
}

void FConfigCacheIni::SetFloat(const TCHAR* Section, const TCHAR* Key, FLOAT Value, const TCHAR* Filename)
{
    guard(FConfigCacheIni::SetFloat);
    // "%f" writes six decimals, so 0.5 is stored as "0.500000", and 0.0000001 as "0.000000".
    SetString(Section, Key, *FString::Printf(TEXT("%f"), Value), Filename);
    unguard;
}

void FConfigCacheIni::SetBool(const TCHAR* Section, const TCHAR* Key, UBOOL Value, const TCHAR* Filename)
{
    guard(FConfigCacheIni::SetBool);
    // GetBool recognizes "True", and reads "False" as 0.
    SetString(Section, Key, Value ? TEXT("True") : TEXT("False"), Filename);
    unguard;
}
