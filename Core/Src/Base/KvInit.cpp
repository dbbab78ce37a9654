// The core's start and its end.

#include "KvStream.h"
#include "Core.h"

static TCHAR CommandLine[1024];

const TCHAR* appCmdLine()
{
    return CommandLine;
}

// Keeps what follows the program's name, which may stand in quotes.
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
    GLog->Logf(NAME_Init, TEXT("Command line: %s"), appCmdLine());
    GLog->Logf(NAME_Init, TEXT("Base directory: %s"), appBaseDir());
    GLog->Logf(NAME_Init, TEXT("Character set: %s"), TEXT("Unicode"));
}

// Configuration

// The file that a switch names, or one in the user directory.
static void ChooseIni(TCHAR (&Filename)[256], const TCHAR* Switch, const TCHAR* Name)
{
    if (!Parse(appCmdLine(), Switch, Filename))
        appSprintf(Filename, TEXT("%s%s.ini"), appUserDir(), Name);
}

// A settings file begins as a copy of the one that ships, and does so again when a newer one ships.
static UBOOL RefreshIni(const TCHAR* Filename, const TCHAR* DefaultName, UBOOL Force)
{
    if (!Force && GFileManager->FileSize(Filename) >= 0 &&
        GFileManager->GetGlobalTime(DefaultName) <= GFileManager->GetGlobalTime(Filename))
        return 0;
    FString Text;
    if (!appLoadFileToString(Text, DefaultName))
        GError->Logf(TEXT("%s: %s"), LocalizeError("MisingIni", TEXT("Core")), DefaultName);
    appSaveStringToFile(Text, Filename);
    return 1;
}

static void OpenConfig(const TCHAR* Package, FConfigCache* (*ConfigFactory)(), UBOOL RequireConfig)
{
    TCHAR SystemIni[256], UserIni[256];
    ChooseIni(SystemIni, TEXT("INI="), Package);
    ChooseIni(UserIni, TEXT("USERINI="), TEXT("User"));
    if (RequireConfig)
    {
        const UBOOL Refreshed = RefreshIni(SystemIni, TEXT("Default.ini"), 0);
        RefreshIni(UserIni, TEXT("DefUser.ini"), Refreshed);
    }
    GConfig = ConfigFactory();
    GConfig->Init(SystemIni, UserIni, RequireConfig);

    // The language is the one that was installed, whatever the user's file says.
    const TCHAR* Section = TEXT("Engine.Engine");
    TCHAR Language[256];
    FConfigCache* Shipped = ConfigFactory();
    Shipped->Init(TEXT("default.ini"), UserIni, RequireConfig);
    Shipped->GetString(Section, TEXT("Language"), Language, INT(std::size(Language)));
    delete Shipped;
    GConfig->SetString(Section, TEXT("Language"), Language);
    if (GConfig->GetString(Section, TEXT("Language"), Language, INT(std::size(Language))))
        UObject::SetLanguage(Language);
}

static void FindCdPath()
{
    if (!Parse(appCmdLine(), TEXT("CDPATH="), GCdPath))
    {
        GConfig->GetString(TEXT("Engine.Engine"), TEXT("CdPath"), GCdPath, INT(std::size(GCdPath)));
        if (GFileManager->FileSize(TEXT("..\\Textures\\Palettes.kvtx")) >= 0)
            GCdPath[0] = 0; // everything is installed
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
    constexpr INT MostStreams = 1024;
    INT Count = 32;
    GConfig->GetInt(TEXT("ALAudio.ALAudioSubsystem"), TEXT("Channels"), Count);
    GFileStream = FFileStream::Init(Clamp(Count, 0, MostStreams));
}

// Directories

static void ChooseSaveSlot()
{
    const FString UserDir = appUserDir();
    GSys->SavePath = UserDir ? UserDir * TEXT("Save") : FString(TEXT("..\\Save"));
    constexpr INT SavePattern = 5;
    if (UserDir && GSys->Paths.IsValidIndex(SavePattern))
        GSys->Paths(SavePattern) = GSys->SavePath * TEXT("*.kvsa");
    GFileManager->MakeDirectory(*GSys->SavePath);

    INT Slot;
    if (Parse(appCmdLine(), TEXT("SAVESLOT="), Slot))
        appSetSaveSlotDir(Slot);
    else
        GSys->SaveSlotPath = GSys->SavePath;
    GLog->Logf(TEXT("Save Slot Path: %s"), appSaveSlotDir());
    GFileManager->MakeDirectory(appSaveSlotDir());
    GFileManager->MakeDirectory(*(GSys->SaveSlotPath * TEXT("cache")));
}

// The maps lie beside the base directory, in the folder that the search path of maps ends in.
static void FindMapPath()
{
    const TCHAR* MapExtension = TEXT(".kvnr");
    for (const FString& Path : GSys->Paths)
    {
        if (Path.Right(appStrlen(MapExtension)) != MapExtension)
            continue;
        const FString BaseDir = appBaseDir();
        FString Folder, Pattern;
        Path.Split(TEXT("\\"), &Folder, &Pattern, 1);
        GSys->MapPath = BaseDir.Left(BaseDir.Caps().InStr(TEXT("SYSTEM"), 1)) +
                        Folder.Mid(Folder.InStr(TEXT("\\"), 1) + 1);
        return;
    }
}

// The settings name the current slot; the search path of saved games is the last one.
static void SaveSlotSettings()
{
    const TCHAR* Section = TEXT("Core.System");
    const TCHAR* Key = TEXT("Paths");
    const TCHAR* SaveExtension = TEXT(".kvsa");
    const FString SavePattern = GSys->SaveSlotPath * TEXT("*") + SaveExtension;
    GConfig->SetString(Section, TEXT("SavePath"), appSaveSlotDir());

    FString Last;
    GConfig->GetString(Section, Key, Last);
    if (Last.Right(appStrlen(SaveExtension)) == SaveExtension)
        GConfig->SetString(Section, Key, *SavePattern);
    else
        GConfig->GetSectionPrivate(Section, 1, 0)->Add(Key, SavePattern);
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
    appPlatformInit();

    ChooseSaveSlot();
    FindMapPath();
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
