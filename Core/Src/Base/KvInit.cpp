// Start and shutdown of the core.

#include <ctime>
#include <filesystem>
#include <unistd.h>
#include "Platform/KvStream.h"
#include "Base/KvOldFile.h"
#include "Base/KvPassword.h"
#include "Base/KvTrim.h"
#include "Core.h"

static TCHAR CommandLine[1024];

const TCHAR* appCmdLine()
{
    return CommandLine;
}

// Stores the command-line arguments without the program's name, which can be quoted.
static void SetCommandLine(const TCHAR* Text)
{
    if (*Text == '"')
    {
        const TCHAR* Close = appStrchr(Text + 1, '"');
        Text = Close ? Close + 1 : Text + appStrlen(Text);
    }
    while (*Text && *Text != ' ')
        Text++;
    appStrcpy(CommandLine, *Text ? Text + 1 : Text);
}

static void LogStart()
{
    GLog->Logf(NAME_Init, TEXT("Version: %i"), ENGINE_VERSION);
    GLog->Logf(NAME_Init, TEXT("Compiled: %s %s"), TEXT(__DATE__), TEXT(__TIME__));
    GLog->Logf(NAME_Init, TEXT("Command line: %s"), *appHidePasswords(appCmdLine()));
    GLog->Logf(NAME_Init, TEXT("Base directory: %s"), appBaseDir());
    GLog->Logf(NAME_Init, TEXT("Character set: %s"), TEXT("Unicode"));
}

// Functions that choose the ini files and prepare other settings

// Returns the ini file that the command-line switch names, or else Name.ini in the user's directory.
static FString ChooseIni(const TCHAR* Switch, const TCHAR* Name)
{
    FString Filename;
    return Parse(appCmdLine(), Switch, Filename) ? Filename : FString(appUserDir()) + Name + TEXT(".ini");
}

// Returns whether the default settings are newer than the user's ini file. A time in the future doesn't count,
// because it would reset the user's settings at each start. Files get such a time from a computer in another
// time zone, or with a wrong clock.
static UBOOL AreDefaultsNewer(const TCHAR* DefaultName, const FString& Filename)
{
    const SQWORD Time = GFileManager->GetGlobalTime(DefaultName);
    return Time > GFileManager->GetGlobalTime(*Filename) && Time <= std::time(nullptr);
}

// Copies the default settings to the user's ini file if that file is missing, empty or older than the default
// settings, or if Force is set. Returns whether the file was written. A power cut can leave an empty file, with
// which no program would start.
static UBOOL RefreshIni(const FString& Filename, const TCHAR* DefaultName, UBOOL Force)
{
    const UBOOL IsUnreadable = GFileManager->FileSize(*Filename) < 0 && appFileExists(*Filename);
    if (IsUnreadable)
        GLog->Logf(
            NAME_Warning,
            TEXT(
                "%s can't be read, so the default settings are used. Check the file's owner and permissions"),
            *appToDisplayPath(Filename));
    if (IsUnreadable ||
        (!Force && GFileManager->FileSize(*Filename) > 0 && !AreDefaultsNewer(DefaultName, Filename)))
        return 0;
    FString Text;
    if (!appLoadFileToString(Text, DefaultName))
        GError->Logf(TEXT("%s: %s"), LocalizeError("MisingIni", TEXT("Core")), DefaultName);
    // Keeps the replaced file, from which users can copy their own settings back. If this fails, they would be
    // lost, so the file isn't replaced.
    if (GFileManager->FileSize(*Filename) > 0)
    {
        const FString OldFile = appGetOldName(Filename);
        if (!appFileExists(*OldFile) && !GFileManager->Copy(*OldFile, *Filename))
        {
            GLog->Logf(NAME_Warning, TEXT("%s keeps its old settings, because it can't be copied to %s"),
                       *appToDisplayPath(Filename), *appToDisplayPath(OldFile));
            return 0;
        }
        GLog->Logf(TEXT("%s has new default settings. The old file is now %s"), *appToDisplayPath(Filename),
                   *appToDisplayPath(OldFile));
    }
    const UBOOL Saved = appSaveStringToFile(Text, *Filename);
    if (!Saved)
        GLog->Logf(NAME_Warning, TEXT("Can't save %s"), *appToDisplayPath(Filename));
    return Saved;
}

// Waits while another program refreshes the settings. Without this, two programs that start together would both
// replace User.ini, and the second one would also replace the copy of the user's settings by the default ones.
static void* LockSettings()
{
    constexpr FLOAT MaxWaitSeconds = 2.f, Step = 0.01f;
    void* Lock = appLockFolder(appUserDir());
    for (FLOAT Waited = 0; !Lock && *appUserDir() && Waited < MaxWaitSeconds; Waited += Step)
    {
        appSleep(Step);
        Lock = appLockFolder(appUserDir());
    }
    return Lock;
}

// Returns whether the user's settings file is missing although there are default settings. This happens if
// the file can't be written. The program then reads the default settings, and saves no changes.
static UBOOL IsIniMissing(const FString& Filename, const TCHAR* DefaultName)
{
    return GFileManager->FileSize(*Filename) < 0 && GFileManager->FileSize(DefaultName) > 0;
}

static void OpenConfig(const TCHAR* Package, FConfigCache* (*ConfigFactory)(), UBOOL RequireConfig)
{
    const TCHAR* DefaultIni = TEXT("Default.ini");
    const TCHAR* DefaultUserIni = TEXT("DefUser.ini");
    const FString SystemIni = ChooseIni(TEXT("INI="), Package);
    const FString UserIni = ChooseIni(TEXT("USERINI="), TEXT("User"));
    if (RequireConfig)
    {
        // The user's settings file, User.ini, is replaced by the default settings if DefUser.ini or
        // Default.ini is newer. It isn't replaced just because the program's own settings file is missing.
        // Each program creates such a file at its first start, but all programs share User.ini, and the
        // user's changes in it must not be lost.
        void* const Lock = LockSettings();
        const UBOOL IsOld = AreDefaultsNewer(DefaultIni, UserIni);
        RefreshIni(SystemIni, DefaultIni, 0);
        RefreshIni(UserIni, DefaultUserIni, IsOld);
        appUnlockFolder(Lock);
    }
    const UBOOL UseDefaultIni = RequireConfig && IsIniMissing(SystemIni, DefaultIni);
    const UBOOL UseDefaultUserIni = RequireConfig && IsIniMissing(UserIni, DefaultUserIni);
    GConfig = ConfigFactory();
    GConfig->Init(UseDefaultIni ? DefaultIni : *SystemIni, UseDefaultUserIni ? DefaultUserIni : *UserIni,
                  RequireConfig);
    if (UseDefaultIni)
        GConfig->Cancel(DefaultIni);
    if (UseDefaultUserIni)
        GConfig->Cancel(DefaultUserIni);

    // The language in Default.ini overrides the language in the program's settings file.
    const TCHAR* Section = TEXT("Engine.Engine");
    FString Language;
    FConfigCache* DefaultConfig = ConfigFactory();
    DefaultConfig->Init(DefaultIni, *UserIni, RequireConfig);
    DefaultConfig->GetString(Section, TEXT("Language"), Language);
    delete DefaultConfig;
    GConfig->SetString(Section, TEXT("Language"), *appTrimBlanks(Language));
    if (GConfig->GetString(Section, TEXT("Language"), Language))
        UObject::SetLanguage(*Language);
}

static void LoadSystemSettings()
{
    GSys = CastChecked<USystem>(
        UObject::StaticConstructObject(USystem::StaticClass(), UObject::GetTransientPackage()));
    GSys->AddToRoot();
    // People type folders with "/", and may type blanks around them
    const auto GetTypedPath = [](const FString& Path)
    { return appFromHostPath(appToUtf8(*appTrimBlanks(Path))); };
    for (FString& Path : GSys->Paths)
        Path = GetTypedPath(Path);
    GSys->CachePath = GetTypedPath(GSys->CachePath);
    for (const FName& Event : GSys->Suppress)
        Event.SetFlags(FName::Suppressed);
}

static void FindCdPath()
{
    if (!Parse(appCmdLine(), TEXT("CDPATH="), GCdPath))
    {
        GConfig->GetString(TEXT("Engine.Engine"), TEXT("CdPath"), GCdPath, INT(std::size(GCdPath)));
        if (GFileManager->FileSize(TEXT("..\\Textures\\Palettes.kvtx")) >= 0)
            GCdPath[0] = 0; // all files are installed, so the CD isn't needed
    }
    const INT Length = appStrlen(GCdPath);
    if (!Length)
        return;
    if (GCdPath[Length - 1] != '\\')
        appStrcat(GCdPath, TEXT("\\"));
    GLog->Logf(NAME_Init, TEXT("Cd Path: %s"), GCdPath);
}

static void InitStreams()
{
    constexpr INT MaxStreams = 1024;
    INT Count = 32;
    GConfig->GetInt(TEXT("ALAudio.ALAudioSubsystem"), TEXT("Channels"), Count);
    GFileStream = FFileStream::Init(Clamp(Count, 0, MaxStreams));
}

// Functions that choose the directories of maps and saved games

static constexpr const TCHAR* SaveExtension = TEXT(".kvsa");

static UBOOL IsSavePath(const FString& Path)
{
    return Path.Right(appStrlen(SaveExtension)) == SaveExtension;
}

static void ChooseSaveSlot()
{
    const FString UserDir = appUserDir();
    GSys->SavePath = UserDir ? UserDir * TEXT("Save") : FString(TEXT("..\\Save"));
    INT SavePattern = GSys->Paths.Num() - 1;
    while (SavePattern >= 0 && !IsSavePath(GSys->Paths(SavePattern)))
        SavePattern--;
    if (SavePattern < 0)
        SavePattern = 5;
    if (UserDir && GSys->Paths.IsValidIndex(SavePattern))
        GSys->Paths(SavePattern) = GSys->SavePath * TEXT("*") + SaveExtension;
    GFileManager->MakeDirectory(*GSys->SavePath);

    INT Slot; // the game menu appends "-SAVESLOT=", which overrides an earlier "SAVESLOT="
    if (Parse(appCmdLine(), TEXT("-SAVESLOT="), Slot) || Parse(appCmdLine(), TEXT("SAVESLOT="), Slot))
        appSetSaveSlotDir(Slot);
    else
        GSys->SaveSlotPath = GSys->SavePath;
    GLog->Logf(TEXT("Save Slot Path: %s"), appSaveSlotDir());
    GFileManager->MakeDirectory(appSaveSlotDir());
    GFileManager->MakeDirectory(*(GSys->SaveSlotPath * TEXT("cache")));
}

// Downloads go to the folder of the installed game, or to the user's folder if that belongs to another user.
static void ChooseCache()
{
    // People may type a "/" at the end, which parent_path would take for an empty file name.
    const std::filesystem::path Folder =
        (std::filesystem::path(appToHostPath(*GSys->CachePath)) / "").parent_path();
    std::error_code Error;
    const std::filesystem::path Existing =
        std::filesystem::exists(Folder, Error) ? Folder : Folder.parent_path();
    if (!GSys->CachePath || !*appUserDir() || access(Existing.c_str(), W_OK) == 0)
        return;
    GSys->CachePath = FString(appUserDir()) * TEXT("Cache");
    GLog->Logf(TEXT("Downloads are stored in %s"), *appToDisplayPath(GSys->CachePath));
}

static INT FindLastSeparator(const FString& Path)
{
    INT Result = INDEX_NONE;
    for (const TCHAR* Separator : {TEXT("\\"), TEXT("/"), TEXT(":")})
        Result = Max(Result, Path.InStr(Separator, 1));
    return Result;
}

// Sets MapPath to the folder that contains the maps. This folder is beside the base directory of the program.
// Its name comes from the search path for maps: "..\Maps\*.kvnr" gives "Maps".
static void FindMapPath()
{
    const TCHAR* MapExtension = TEXT(".kvnr");
    for (const FString& Path : GSys->Paths)
    {
        if (Path.Right(appStrlen(MapExtension)) != MapExtension)
            continue;
        const FString BaseDir = appBaseDir();
        const FString Folder = Path.Left(FindLastSeparator(Path));
        GSys->MapPath =
            BaseDir.Left(BaseDir.Caps().InStr(TEXT("SYSTEM"), 1)) + Folder.Mid(FindLastSeparator(Folder) + 1);
        return;
    }
}

// Stores the current save slot's directory in two settings. The first is SavePath. The second is the search
// path for saved games, which is one of the values of the setting Paths. Replaces this value, or adds it if it is
// missing.
static void SaveSlotSettings()
{
    const TCHAR* Section = TEXT("Core.System");
    const TCHAR* Key = TEXT("Paths");
    const FString SavePattern = GSys->SaveSlotPath * TEXT("*") + SaveExtension;
    GConfig->SetString(Section, TEXT("SavePath"), appSaveSlotDir());

    FString* OldPattern = nullptr;
    for (auto& [Link, Name, Value] : *GConfig->GetSectionPrivate(Section, 0, 1))
        if (Name == Key && IsSavePath(Value))
            OldPattern = &Value;
    if (!OldPattern)
        GConfig->GetSectionPrivate(Section, 1, 0)->Add(Key, SavePattern);
    else if (*OldPattern != SavePattern)
    {
        *OldPattern = SavePattern;
        GConfig->GetSectionPrivate(Section, 1, 0); // marks the settings as changed
    }
    GConfig->Flush(0);
}

void appInit(const TCHAR* Package, const TCHAR* CmdLine, FMalloc* Malloc, FOutputDevice* Log,
             FOutputDeviceError* Error, FFeedbackContext* Warn, FFileManager* FileManager,
             FConfigCache* (*ConfigFactory)(), UBOOL RequireConfig)
{
    guard(appInit);
    GFileManager = FileManager;
    appInitChecksums();
    SetCommandLine(CmdLine);
    appStrcpy(GErrorHist, TEXT("General protection fault!\r\n\r\nHistory: "));
    GError = Error;
    GLog = Log;
    GWarn = Warn;
    GMalloc = Malloc;
    GMalloc->Init();
    FName::StaticInit();
    appPlatformPreInit();
    GFileManager->Init(1);
    GFileManager->SetDefaultDirectory(appBaseDir());
    LogStart();
    GIsStrict = ParseParam(appCmdLine(), TEXT("STRICT"));

    OpenConfig(Package, ConfigFactory, RequireConfig);
    UObject::StaticInit();
    GMem.Init(65536, TEXT("GMem"));
    FindCdPath();
    InitStreams();
    LoadSystemSettings();
    appPlatformInit();

    ChooseSaveSlot();
    ChooseCache();
    FindMapPath();
    if (!GIsTool && !GIsEditor)
        LoadPersistentActorCache();
    SaveSlotSettings();
    unguard;
}

void appPreExit()
{
    guard(appPreExit);
    GLog->Log(NAME_Exit, TEXT("Preparing to exit."));
    GMem.Exit();
    UObject::StaticExit();
    GSys = nullptr;
    unguard;
}

void appExit()
{
    guard(appExit);
    GLog->Log(NAME_Exit, TEXT("Exiting."));
    FFileStream::Destroy();
    GFileStream = nullptr;
    if (GConfig)
    {
        GConfig->Exit();
        delete std::exchange(GConfig, nullptr);
    }
    FName::StaticExit();
    if (!GIsCriticalError)
        GMalloc->DumpAllocs();
    unguard;
}
