#pragma once
// Services that the host program provides to the core, through globals that appInit sets.

#include "Base/KvMap.h"
#include "Base/KvOutput.h"

enum EFileReadFlags : DWORD
{
    FILEREAD_NoFail = 0x01 // a file that can't be opened is a fatal error
};
enum EFileWriteFlags : DWORD
{
    FILEWRITE_NoFail = 0x01,
    FILEWRITE_NoReplaceExisting = 0x02,
    FILEWRITE_EvenIfReadOnly = 0x04,
    FILEWRITE_Unbuffered = 0x08,
    FILEWRITE_Append = 0x10,
    FILEWRITE_AllowRead = 0x20
};

// Receives the progress of copying a file; returns 0 to cancel the copying.
struct CORE_API FCopyProgress
{
    virtual UBOOL Poll(FLOAT Fraction) = 0;
};

// Gives access to files and directories. Paths have the engine's own form (KvPlatform.h).
class CORE_API FFileManager
{
public:
    virtual FArchive* CreateFileReader(const TCHAR* Filename, DWORD ReadFlags = 0,
                                       FOutputDevice* Error = GNull) = 0;
    virtual FArchive* CreateFileWriter(const TCHAR* Filename, DWORD WriteFlags = 0,
                                       FOutputDevice* Error = GNull) = 0;
    virtual INT FileSize(const TCHAR* Filename) = 0;
    virtual UBOOL Delete(const TCHAR* Filename, UBOOL RequireExists = 0, UBOOL EvenReadOnly = 0) = 0;
    virtual UBOOL Copy(const TCHAR* Dest, const TCHAR* Src, UBOOL Replace = 1, UBOOL EvenIfReadOnly = 0,
                       UBOOL Attributes = 0, FCopyProgress* Progress = nullptr) = 0;
    virtual UBOOL Move(const TCHAR* Dest, const TCHAR* Src, UBOOL Replace = 1, UBOOL EvenIfReadOnly = 0,
                       UBOOL Attributes = 0) = 0;
    virtual SQWORD GetGlobalTime(const TCHAR* Filename) = 0;
    virtual UBOOL SetGlobalTime(const TCHAR* Filename) = 0;
    virtual UBOOL MakeDirectory(const TCHAR* Path, UBOOL Tree = 0) = 0;
    virtual UBOOL DeleteDirectory(const TCHAR* Path, UBOOL RequireExists = 0, UBOOL Tree = 0) = 0;
    virtual TArray<FString> FindFiles(const TCHAR* Pattern, UBOOL Files, UBOOL Directories) = 0;
    virtual UBOOL SetDefaultDirectory(const TCHAR* Path) = 0;
    virtual FString GetDefaultDirectory() = 0;
    virtual void Init(UBOOL Startup) {}
};
extern CORE_API FFileManager* GFileManager;

// Reads and writes settings, by ini file, section and key. A null Filename means the system ini file, but all
// files for Flush.
class CORE_API FConfigCache
{
public:
    virtual UBOOL GetBool(const TCHAR* Section, const TCHAR* Key, UBOOL& Value,
                          const TCHAR* Filename = nullptr) = 0;
    virtual UBOOL GetInt(const TCHAR* Section, const TCHAR* Key, INT& Value,
                         const TCHAR* Filename = nullptr) = 0;
    virtual UBOOL GetFloat(const TCHAR* Section, const TCHAR* Key, FLOAT& Value,
                           const TCHAR* Filename = nullptr) = 0;
    virtual UBOOL GetString(const TCHAR* Section, const TCHAR* Key, FString& Value,
                            const TCHAR* Filename = nullptr) = 0;
    virtual UBOOL GetString(const TCHAR* Section, const TCHAR* Key, TCHAR* Value, INT Size,
                            const TCHAR* Filename = nullptr) = 0;
    virtual const TCHAR* GetStr(const TCHAR* Section, const TCHAR* Key, const TCHAR* Filename = nullptr) = 0;
    virtual UBOOL GetSection(const TCHAR* Section, TCHAR* Value, INT Size,
                             const TCHAR* Filename = nullptr) = 0;
    // Returns a section itself, not a copy. If it is missing, creates it if Force is set, or else returns
    // null. The file counts as changed, unless Const is set and Force isn't.
    virtual TMultiMap<FString, FString>* GetSectionPrivate(const TCHAR* Section, UBOOL Force, UBOOL Const,
                                                           const TCHAR* Filename = nullptr) = 0;
    virtual void EmptySection(const TCHAR* Section, const TCHAR* Filename = nullptr) = 0;
    virtual void SetBool(const TCHAR* Section, const TCHAR* Key, UBOOL Value,
                         const TCHAR* Filename = nullptr) = 0;
    virtual void SetInt(const TCHAR* Section, const TCHAR* Key, INT Value,
                        const TCHAR* Filename = nullptr) = 0;
    virtual void SetFloat(const TCHAR* Section, const TCHAR* Key, FLOAT Value,
                          const TCHAR* Filename = nullptr) = 0;
    // Keeps the old value if the new one differs only in letter case; see appSaveSetting
    virtual void SetString(const TCHAR* Section, const TCHAR* Key, const TCHAR* Value,
                           const TCHAR* Filename = nullptr) = 0;
    // Saves changed files. If Read is set, they are read from the disk again at their next use.
    virtual void Flush(UBOOL Read, const TCHAR* Filename = nullptr) = 0;
    virtual void Cancel(const TCHAR* Filename) = 0; // never saves this file from now on
    virtual void Init(const TCHAR* SystemFile, const TCHAR* UserFile, UBOOL RequireConfig) = 0;
    virtual void Exit() = 0;
    virtual void Dump(FOutputDevice& Ar) = 0;
    virtual ~FConfigCache() = default;

    KV_OPERATOR_NEW
};
extern CORE_API FConfigCache* GConfig;

// Changes a setting, also if the new value differs from the old one only in letter case.
CORE_API void appSaveSetting(const TCHAR* Section, const TCHAR* Key, const TCHAR* Value,
                             const TCHAR* Filename);

// Handles console commands. Exec returns 0 for a command that it doesn't know.
class CORE_API FExec
{
public:
    virtual UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) = 0;
};
extern CORE_API FExec* GExec;

// Receives notifications of the changes that a property editor makes.
class CORE_API FNotifyHook
{
public:
    virtual void NotifyDestroy(void* Src) {}
    virtual void NotifyPreChange(void* Src) {}
    virtual void NotifyPostChange(void* Src) {}
    virtual void NotifyExec(void* Src, const TCHAR* Cmd) {}
};

// Records changes of objects, so that the user can undo them. GUndo is null while nothing is recorded.
class CORE_API FTransactionBase
{
public:
    virtual void RecordObject(UObject* Object) = 0;
    virtual void RecordArray(UObject* Object, FArray* Array, INT Index, INT Count, INT Oper, INT ElementSize,
                             void (*Serializer)(FArchive&, void*), void (*Destructor)(void*)) = 0;
    virtual void Apply() = 0;
};
extern CORE_API FTransactionBase* GUndo;
