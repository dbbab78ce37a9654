// Statistics logs, and the external programs that process them.

#include <memory>
#include "Actor/KvInfo.h"
#include "Engine.h"
#include "Base/KvChecksum.h"
#include "Object/KvClassDefaults.h"
#include "Script/KvNativeFunction.h"
#include "Script/KvServerScript.h"
#include "Game/KvCheckSumCommandlet.h"
#include "Game/KvStatLog.h"

// Constants for the checksums and the format of statistics logs, on which external programs rely. They are no
// security feature.
static constexpr BYTE ScrambleByte = 0x5A;
static constexpr ANSICHAR ChecksumEnd[] = "KvStatLogCheck01";
static_assert(sizeof(ChecksumEnd) == 16 + 1);

// ---- Checksums ---------------------------------------------------------------------------------------------

static void AddText(FMD5Context& Context, const FString& Text)
{
    appMD5Update(&Context, reinterpret_cast<const BYTE*>(*Text), Text.Len() * INT(sizeof(TCHAR)));
}

static FString FinishChecksum(FMD5Context& Context)
{
    BYTE Digest[16];
    appMD5Final(Digest, &Context);
    FString Text;
    for (const BYTE Byte : Digest)
        Text += FString::Printf(TEXT("%02x"), Byte);
    return Text;
}

FString GetChecksum(const FString& First, const FString& Second)
{
    FMD5Context Context;
    appMD5Init(&Context);
    AddText(Context, First);
    AddText(Context, Second);
    return FinishChecksum(Context);
}

static FString GetPackageChecksum(const FString& FileName, INT Size)
{
    return GetChecksum(FString(appGetFilePart(*FileName)).Caps(), FString::Printf(TEXT("%i"), Size));
}

FString GetPlayerChecksum(const APlayerPawn* Player, const FString& Secret)
{
    return Player && Secret && Player->PlayerReplicationInfo
               ? GetChecksum(Player->PlayerReplicationInfo->PlayerName, Secret)
               : FString(TEXT("NoChecksum"));
}

KV_FUNCTION(void, AStatLog, GetPlayerChecksum, (APlayerPawn * P, FString& Checksum))
{
    Checksum = ::GetPlayerChecksum(P, P ? FString(P->StatsSecret) : FString());
}

// ---- External programs -------------------------------------------------------------------------------------

// Returns a value from the settings file. The settings name external programs that process the logs, and the
// game starts these programs. Their names must come from the file, not from the object's variables: script can
// change the variables, and could otherwise start any program.
static FString GetSetting(const AStatLog* Log, const TCHAR* Key)
{
    FString Value;
    FindClassSetting(Log->GetClass(), Key, Value);
    return Value;
}

static void* StartBatcher(const AStatLog* Log, const TCHAR* ProgramKey, const FString& Args, UBOOL RealTime)
{
    const FString Program = GetSetting(Log, ProgramKey);
    return Program ? appCreateProc(*Program, *Args, RealTime) : nullptr;
}

static FString GetLocalParam(const AStatLog* Log)
{
    return Log->Level->Game ? FString(Log->Level->Game->LocalBatcherParam) : FString();
}

KV_FUNCTION(void, AStatLog, ExecuteLocalLogBatcher, (FFrame & Stack))
{
    if (!appRefuseServerScript(Stack, EScriptArea::Programs, TEXT("ExecuteLocalLogBatcher")))
        StartBatcher(this, TEXT("LocalBatcherProgram"), GetLocalParam(this), Level->NetMode != NET_Dedicated);
}

KV_FUNCTION(void, AStatLog, ExecuteSilentLogBatcher, (FFrame & Stack))
{
    if (!appRefuseServerScript(Stack, EScriptArea::Programs, TEXT("ExecuteSilentLogBatcher")))
        StartBatcher(this, TEXT("LocalBatcherProgram"), FString(TEXT("-b false ")) + GetLocalParam(this),
                     Level->NetMode != NET_Dedicated);
}

KV_FUNCTION(void, AStatLog, BatchLocal, (FFrame & Stack))
{
    if (!appRefuseServerScript(Stack, EScriptArea::Programs, TEXT("BatchLocal")))
        StartBatcher(this, TEXT("LocalBatcherProgram"), GetSetting(this, TEXT("LocalBatcherArgs")), 1);
}

KV_FUNCTION(void, AStatLog, BrowseRelativeLocalURL, (FFrame & Stack, const FString& URL))
{
    if (!appRefuseServerScript(Stack, EScriptArea::Programs, TEXT("BrowseRelativeLocalURL")))
        appLaunchDocument(*(GFileManager->GetDefaultDirectory() * URL));
}

// Starts an external program that processes world logs. The game doesn't wait for the program to end. So only
// the next call of this function can check its exit code: bWorldBatchError then tells whether the previous
// run has failed.
KV_FUNCTION(void, AStatLog, ExecuteWorldLogBatcher, (FFrame & Stack))
{
    static void* Batcher = nullptr;
    if (appRefuseServerScript(Stack, EScriptArea::Programs, TEXT("ExecuteWorldLogBatcher")))
        return;
    checktext(Level->Game, "Level->Game");
    if (Level->Game->bNoWorldBatcher)
        return;
    GLog->Log(TEXT("WorldStats: ExecuteWorldLogBatcher"));
    INT ReturnCode = 0;
    if (Batcher && appGetProcReturnCode(Batcher, &ReturnCode))
    {
        bWorldBatchError = ReturnCode < 0;
        if (bWorldBatchError)
            GLog->Logf(TEXT("WorldStats: Previous batcher failed with return code %d."), ReturnCode);
    }
    else if (Batcher)
        GLog->Log(TEXT("WorldStats: Old batcher was still running or handle was invalid."));

    Batcher = StartBatcher(this, TEXT("WorldBatcherProgram"), GetSetting(this, TEXT("WorldBatcherArgs")),
                           Level->NetMode != NET_Dedicated);
    if (!Batcher)
    {
        GLog->Log(TEXT("WorldStats: Failed to launch batcher."));
        bWorldBatchError = 1;
    }
    GLog->Logf(TEXT("bWorldBatchError is %d"), INT(bWorldBatchError));
    static_cast<AStatLog*>(GetClass()->GetDefaultObject())->bWorldBatchError = bWorldBatchError;
    // Writes only bWorldBatchError to the settings file, not all variables of the object. Other variables
    // name the programs that this class starts, and script can change them. If they were written too, script
    // could make the game start any program.
    GConfig->SetBool(GetClass()->GetPathName(), TEXT("bWorldBatchError"), bWorldBatchError);
    GConfig->Flush(0);
}

// ---- Game and package information --------------------------------------------------------------------------

static void LogPackageFile(AStatLog* Log, const FString& FileName)
{
    const INT Size = GFileManager->FileSize(*FileName);
    if (Size != INDEX_NONE)
        Log->eventLogGameSpecial2(TEXT("CodePackageChecksum"), FileName, GetPackageChecksum(FileName, Size));
}

KV_FUNCTION(void, AStatLog, InitialCheck, (AGameInfo * Game))
{
    if (Game)
        eventLogGameSpecial(TEXT("GameClass"), Game->GetClass()->GetFullName());
    TArray<UPackage*> Packages; // a copy of the package list, because events can load more packages
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
        Packages.AddUnique(CastChecked<UPackage>(It->GetOuter()));
    for (const UPackage* Package : Packages)
        for (const TCHAR* Extension : {TEXT(".kv"), DLLEXT})
            LogPackageFile(this, FString(Package->GetName()) + Extension);
}

KV_FUNCTION(void, AStatLog, LogMutator, (AMutator * M))
{
    if (M)
        eventLogGameSpecial(TEXT("GameMutator"), M->GetClass()->GetFullName());
}

KV_FUNCTION(FString, AStatLog, GetGMTRef, ())
{
    return appGetGMTRef();
}

KV_FUNCTION(FString, AStatLog, GetMapFileName, ())
{
    return XLevel->URL.Map;
}

// ---- Log file ----------------------------------------------------------------------------------------------

// Returns the path of a statistics log. Removes folders from the name, because all logs are in one folder.
static FString GetLogPath(const FString& FileName)
{
    return FString(TEXT("..\\Logs")) * appGetFilePart(*FileName);
}

static void CloseLogFile(AStatLogFile* Log)
{
    delete static_cast<FMD5Context*>(std::exchange(Log->ChecksumContext, nullptr));
    const std::unique_ptr<FArchive> File(std::exchange(Log->LogArchive, nullptr));
    if (File && File->Close())
        GFileManager->Move(*GetLogPath(Log->FinalLogFileName), *GetLogPath(Log->TempLogFileName), 1, 1, 1);
}

KV_FUNCTION(void, AStatLogFile, OpenLog, (FFrame & Stack))
{
    if (appRefuseServerScript(Stack, EScriptArea::Files, TEXT("OpenLog")))
        return;
    CloseLogFile(this);
    GFileManager->MakeDirectory(TEXT("..\\Logs"), 0);
    LogArchive = GFileManager->CreateFileWriter(*GetLogPath(TempLogFileName), FILEWRITE_EvenIfReadOnly);
    if (bChecksumLog)
    {
        auto* Context = new FMD5Context;
        appMD5Init(Context);
        ChecksumContext = Context;
    }
}

KV_FUNCTION(void, AStatLogFile, CloseLog, (FFrame & Stack))
{
    if (!appRefuseServerScript(Stack, EScriptArea::Files, TEXT("CloseLog")))
        CloseLogFile(this);
}

KV_FUNCTION(void, AStatLogFile, FileFlush, ())
{
    if (LogArchive)
        LogArchive->Flush();
}

KV_FUNCTION(void, AStatLogFile, FileLog, (const FString& Line))
{
    if (!LogArchive)
        return;
    FString Text = Line + TEXT("\r\n");
    BYTE* Bytes = reinterpret_cast<BYTE*>(&Text.GetCharArray()(0));
    const INT Size = Text.Len() * INT(sizeof(TCHAR));
    if (bChecksumLog)
        for (INT i = 0; i < Size; i++)
            Bytes[i] ^= ScrambleByte;
    LogArchive->Serialize(Bytes, Size);
}

KV_FUNCTION(void, AStatLogFile, Watermark, (const FString& Line))
{
    if (ChecksumContext)
        AddText(*static_cast<FMD5Context*>(ChecksumContext), Line + TEXT("\r\n"));
}

// Appends to Checksum the checksum of all lines that were passed to Watermark. Works only once per log,
// because it finishes the calculation.
KV_FUNCTION(void, AStatLogFile, GetChecksum, (FString & Checksum))
{
    if (!ChecksumContext)
        return;
    FMD5Context& Context = *static_cast<FMD5Context*>(ChecksumContext);
    appMD5Update(&Context, reinterpret_cast<const BYTE*>(ChecksumEnd), 16);
    Checksum += FinishChecksum(Context);
}

// ---- Checksum command --------------------------------------------------------------------------------------

INT UCheckSumCommandlet::Main(const TCHAR* Parms)
{
    guard(UCheckSumCommandlet::Main);
    const FString File = *Parms == '"' ? ParseToken(Parms, 0) : FString(Parms);
    const INT Size = GFileManager->FileSize(*File);
    if (Size < 0)
        GError->Logf(TEXT("Could not open file: %s"), *appToDisplayPath(File));
    GWarn->Logf(TEXT("Package %s has checksum %s"), *appToDisplayPath(File),
                *GetPackageChecksum(*File, Size));
    GIsRequestingExit = 1;
    return 0;
    unguard;
}
