#pragma once

#include "Core.h"

// The key-value pairs of a section, in the order of the file. A key may have several values.
using FConfigSection = TMultiMap<FString, FString>;

// One ini file in memory. Read ignores comments, so Write removes them from the file.
class FConfigFile : public TMap<FString, FConfigSection>
{
public:
    UBOOL Dirty = 0;     // a value has changed since the file was last read or written
    UBOOL NoSave = 0;    // Flush must not write this file, for example because it could not be read
    UBOOL HasBlanks = 0; // people have typed blanks around keys, as in "Key = Value"

    FConfigSection& FindOrAdd(const FString& Section);
    void Read(const TCHAR* Filename);
    UBOOL Write(const TCHAR* Filename);

private:
    void ReadLines(const FString& Text);
    void TakeOthersChanges(const TCHAR* Filename);

    FString KnownText; // the file's text when it was last read or written
};

// Settings in ini files. A file is read when it is first asked for, and written by Flush if it has changed.
//
// A name without extension gets ".ini". "System.ini" and "User.ini" stand for the two files named at Init;
// any other name is a file in the current directory.
class FConfigCacheIni : public FConfigCache
{
public:
    static FConfigCache* Factory();
    ~FConfigCacheIni() override;

    UBOOL GetBool(const TCHAR* Section, const TCHAR* Key, UBOOL& Value, const TCHAR* Filename) override;
    UBOOL GetInt(const TCHAR* Section, const TCHAR* Key, INT& Value, const TCHAR* Filename) override;
    UBOOL GetFloat(const TCHAR* Section, const TCHAR* Key, FLOAT& Value, const TCHAR* Filename) override;
    UBOOL GetString(const TCHAR* Section, const TCHAR* Key, FString& Str, const TCHAR* Filename) override;
    UBOOL GetString(const TCHAR* Section, const TCHAR* Key, TCHAR* Value, INT Size,
                    const TCHAR* Filename) override;
    const TCHAR* GetStr(const TCHAR* Section, const TCHAR* Key, const TCHAR* Filename) override;
    UBOOL GetSection(const TCHAR* Section, TCHAR* Result, INT Size, const TCHAR* Filename) override;
    FConfigSection* GetSectionPrivate(const TCHAR* Section, UBOOL Force, UBOOL Const,
                                      const TCHAR* Filename) override;
    void EmptySection(const TCHAR* Section, const TCHAR* Filename) override;
    void SetBool(const TCHAR* Section, const TCHAR* Key, UBOOL Value, const TCHAR* Filename) override;
    void SetInt(const TCHAR* Section, const TCHAR* Key, INT Value, const TCHAR* Filename) override;
    void SetFloat(const TCHAR* Section, const TCHAR* Key, FLOAT Value, const TCHAR* Filename) override;
    void SetString(const TCHAR* Section, const TCHAR* Key, const TCHAR* Value,
                   const TCHAR* Filename) override;
    void Flush(UBOOL Read, const TCHAR* Filename) override;
    void Cancel(const TCHAR* Filename) override;
    void Init(const TCHAR* SystemName, const TCHAR* UserName, UBOOL RequireConfig) override;
    void Exit() override;
    void Dump(FOutputDevice& Ar) override;

private:
    FString GetFileKey(const TCHAR* Filename) const;
    FConfigFile* Find(const TCHAR* Filename, UBOOL CreateIfNotFound);
    const FString* FindValue(const TCHAR* Section, const TCHAR* Key, const TCHAR* Filename);

    TMap<FString, FConfigFile> Files;
    FString SystemIni, UserIni;
    TArray<FString> Cancelled; // files that Cancel has excluded from saving, even if they are read again
};
