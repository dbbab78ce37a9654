// The console commands of a viewport.

#include "Base/KvPassword.h"
#include "Engine.h"
#include "Net/KvNetConnection.h"
#include "Net/KvNetDriver.h"

using FViewportCommand = void (*)(UViewport& Viewport, const TCHAR* Cmd, FOutputDevice& Ar);

// ---- Network -----------------------------------------------------------------------------------------------

static UNetConnection* GetServer(const UViewport& Viewport)
{
    // Only a network client has a server connection, so the callers must expect null.
    const UNetDriver* Driver = Viewport.Actor->XLevel->NetDriver;
    return Driver ? Driver->ServerConnection : nullptr;
}

static void ExecGetPing(UViewport&, const TCHAR*, FOutputDevice& Ar)
{
    Ar.Log(TEXT("0"));
}

static void ExecInject(UViewport& Viewport, const TCHAR* Cmd, FOutputDevice& Ar)
{
    UNetConnection* Server = GetServer(Viewport);
    if (!Server)
        return;
    Ar.Logf(TEXT("Injecting: %s"), Cmd);
    Server->Log(Cmd);
}

// Saves the network speed for future LAN or internet connections. Also applies it to the current connection
// if that is of the same kind.
static void SetNetSpeed(UViewport& Viewport, const TCHAR* Cmd, INT UPlayer::*Setting, UBOOL IsLan,
                        FOutputDevice& Ar)
{
    constexpr INT MinSpeed = 500;
    if (!appIsDigit(*Cmd))
    {
        Ar.Log(NAME_ExecWarning, TEXT("The speed is missing, in bytes per second, such as 500000"));
        return;
    }
    const INT Speed = appAtoi(Cmd);
    // The setting goes into the class's default object, from which SaveConfig writes it. This
    // happens even if there is no connection or the speed is too low to apply.
    UPlayer* Defaults = static_cast<UPlayer*>(UPlayer::StaticClass()->GetDefaultObject());
    Defaults->*Setting = Speed;
    Defaults->SaveConfig(PROP_Config);

    UNetConnection* Server = GetServer(Viewport);
    // HasOption is reduced to 0 or 1 so that it compares with IsLan. A LAN speed thus leaves an
    // internet connection alone, and the reverse.
    if (!Server || Speed < MinSpeed || (Server->URL.HasOption(TEXT("LAN")) != 0) != IsLan)
        return;
    // The local values are capped, but the message carries the number as typed: with a
    // MaxClientRate of 20000, NETSPEED 50000 sets 20000 here and sends 50000.
    Viewport.CurrentNetSpeed = Server->CurrentNetSpeed = Min(Speed, Server->Driver->MaxClientRate);
    Server->Logf(TEXT("NETSPEED %i"), Speed);
}

static void ExecNetSpeed(UViewport& Viewport, const TCHAR* Cmd, FOutputDevice& Ar)
{
    SetNetSpeed(Viewport, Cmd, &UPlayer::ConfiguredInternetSpeed, 0, Ar);
}

static void ExecLanSpeed(UViewport& Viewport, const TCHAR* Cmd, FOutputDevice& Ar)
{
    SetNetSpeed(Viewport, Cmd, &UPlayer::ConfiguredLanSpeed, 1, Ar);
}

// ---- Visibility and view modes -----------------------------------------------------------------------------

static void ExecShowAll(UViewport& Viewport, const TCHAR*, FOutputDevice&)
{
    for (AActor* Actor : Viewport.Actor->XLevel->Actors)
        if (Actor)
            Actor->bHidden = 0;
}

// The flag is a template argument, so that each instance has the plain signature of
// FViewportCommand and fits into the command table.
template<DWORD Flag>
static void ExecShow(UViewport& Viewport, const TCHAR*, FOutputDevice&)
{
    Viewport.Actor->ShowFlags |= Flag;
}

template<DWORD Flag>
static void ExecHide(UViewport& Viewport, const TCHAR*, FOutputDevice&)
{
    Viewport.Actor->ShowFlags &= ~Flag;
}

// Forwards to one of the two functions above: 0 clears the flag, and another number sets it.
template<DWORD Flag>
static void ExecSwitch(UViewport& Viewport, const TCHAR* Cmd, FOutputDevice& Ar)
{
    (appAtoi(Cmd) ? ExecShow<Flag> : ExecHide<Flag>)(Viewport, Cmd, Ar);
}

static void ExecViewMode(UViewport& Viewport, const TCHAR* Cmd, FOutputDevice&)
{
    constexpr INT LastViewMode = 20;
    const INT Mode = appAtoi(Cmd);
    if (Mode >= 1 && Mode <= LastViewMode)
        Viewport.Actor->RendMap = Mode;
}

// ---- Screenshots and thumbnails ----------------------------------------------------------------------------

static void ReportSaveFailure(const TCHAR* FileName, FOutputDevice& Ar)
{
    Ar.Logf(NAME_ExecWarning, LocalizeError("SaveWarning", TEXT("Core")), FileName);
}

// Removes the folders from the name, so that a screenshot can't overwrite other files.
static FString ParseFileName(const TCHAR* Cmd, const TCHAR* Folder, INT MaxLen)
{
    TArray<TCHAR> Name(MaxLen);
    if (!ParseToken(Cmd, Name.GetData(), MaxLen, 0))
        return FString();
    // A name that ends in a folder has an empty file part and gives an empty string, as a missing
    // name does; the caller decides what that means.
    const TCHAR* FilePart = appGetFilePart(Name.GetData());
    return *FilePart ? FString(Folder) * FilePart : FString();
}

constexpr INT MaxShots = 256;

static FString FindFreeShotName()
{
    for (INT i = 0; i < MaxShots; i++)
    {
        const FString Name = FString::Printf(TEXT("%sShot%04i.bmp"), appUserDir(), i);
        // A negative size means that there is no such file. The first gap is used: if Shot0003.bmp
        // has been deleted, the next screenshot can take that name again.
        if (GFileManager->FileSize(*Name) < 0)
            return Name;
    }
    return FString();
}

static void ExecShot(UViewport& Viewport, const TCHAR* Cmd, FOutputDevice& Ar)
{
    FString Name = ParseFileName(Cmd, appSaveSlotDir(), 512);
    // A typed name goes to the save slot folder, an automatic one to the user folder.
    if (!Name)
        Name = FindFreeShotName();
    if (!Name)
        Ar.Logf(NAME_ExecWarning, TEXT("There are %i screenshots already: move them to another folder"),
                MaxShots);
    else if (!Viewport.ScreenShot(*Name))
        ReportSaveFailure(*Name, Ar);
}

static void MakeThumbnail(UViewport& Viewport, INT X, INT Y, INT Factor, FOutputDevice& Ar)
{
    if (!Viewport.MakeThumbnail(X, Y, Factor))
        Ar.Logf(NAME_ExecWarning, TEXT("The frame has %i x %i pixels: no thumbnail of that size fits"),
                Viewport.SizeX, Viewport.SizeY);
}

static void ExecSnap(UViewport& Viewport, const TCHAR* Cmd, FOutputDevice& Ar)
{
    const INT Halvings = appAtoi(Cmd);
    // Each step halves both sides: 2 turns 640 x 480 into 160 x 120 with Factor 4. For a count
    // outside 0 to 30, Factor 0 makes the viewport refuse, and the masks below keep the shifts
    // defined.
    const INT Factor = Halvings >= 0 && Halvings < 31 ? 1 << Halvings : 0;
    MakeThumbnail(Viewport, Viewport.SizeX >> (Halvings & 31), Viewport.SizeY >> (Halvings & 31), Factor, Ar);
}

static void ExecThumbnail(UViewport& Viewport, const TCHAR* Cmd, FOutputDevice& Ar)
{
    INT X = 0, Y = 0;
    Parse(Cmd, TEXT("x="), X);
    Parse(Cmd, TEXT("y="), Y);
    // Missing sizes become 160 x 120, which also keeps zero out of the divisions below.
    X = X ? X : 160;
    Y = Y ? Y : 120;
    // The smaller ratio makes the thumbnail fit both ways. For 1920 x 1080 and 160 x 120 this is
    // Min(12, 9) = 9, and MakeThumbnail cuts (1920 - 1440) / 2 = 240 pixels from each side. A
    // frame smaller than the thumbnail gives 0, which is refused.
    MakeThumbnail(Viewport, X, Y, Min(Viewport.SizeX / X, Viewport.SizeY / Y), Ar);
}

static void SaveThumbnail(UViewport& Viewport, const FString& Name, UBOOL NeedsPowerOfTwo, FOutputDevice& Ar)
{
    // Without a name or an earlier thumbnail, the command does nothing and reports nothing.
    if (Name && Viewport.Thumbnail.Num() && !Viewport.SaveThumbnail(*Name, NeedsPowerOfTwo))
        ReportSaveFailure(*Name, Ar);
}

constexpr INT MaxName = 64;

static void ExecSaveThumbnail(UViewport& Viewport, const TCHAR* Cmd, FOutputDevice& Ar)
{
    SaveThumbnail(Viewport, ParseFileName(Cmd, appSaveSlotDir(), MaxName), 0, Ar);
}

static void ExecSaveSnap(UViewport& Viewport, const TCHAR* Cmd, FOutputDevice& Ar)
{
    SaveThumbnail(Viewport, ParseFileName(Cmd, appUserDir(), MaxName), 1, Ar);
}

// ---- Reports and command files -----------------------------------------------------------------------------

static void ExecReport(UViewport& Viewport, const TCHAR* Cmd, FOutputDevice& Ar)
{
    const APlayerPawn* Actor = Viewport.Actor;
    const FVector& Point = Actor->Location;
    FString Report = FString::Printf(TEXT("Report: %s\r\n"), Cmd);
    Report += FString::Printf(TEXT("   Version: %s %s\r\n"), TEXT(__DATE__), TEXT(__TIME__));
    Report += FString::Printf(TEXT("   Player class: %s\r\n"), Actor->GetClass()->GetName());
    // The report goes to the log and the clipboard, so passwords in the URL are hidden first.
    Report += FString::Printf(TEXT("   URL: %s\r\n"), *appHidePasswords(Actor->XLevel->URL.String()));
    Report += FString::Printf(TEXT("   Location: %i %i %i\r\n"), appRound(Point.X), appRound(Point.Y),
                              appRound(Point.Z));
    // A network client has no game object, so null tells it apart here.
    if (const AGameInfo* Game = Actor->Level->Game)
        Report += FString::Printf(TEXT("   Game class: %s\r\n   Difficulty: %i\r\n"),
                                  Game->GetClass()->GetName(), Game->Difficulty);
    else
        Report += TEXT("   Network client\r\n");
    Ar.Log(Report);
    appClipboardCopy(*Report);
}

static void ExecFile(UViewport& Viewport, const TCHAR* Cmd, FOutputDevice& Ar)
{
    FString Name;
    if (ParseToken(Cmd, Name, 0))
        Viewport.ExecMacro(*Name, Ar);
}

void UViewport::ExecMacro(const TCHAR* FileName, FOutputDevice& Ar)
{
    guard(UViewport::ExecMacro);
    UTextBuffer* File = Cast<UTextBuffer>(
        UFactory::StaticImportObject(UTextBuffer::StaticClass(), GetTransientPackage(), NAME_None, 0,
                                     FileName, nullptr, nullptr, nullptr, GWarn));
    if (!File)
    {
        Ar.Logf(NAME_ExecWarning, LocalizeError("FileNotFound", TEXT("Core")), FileName);
        return;
    }
    // The commands below can start a garbage collection. The root set keeps the buffer alive
    // meanwhile, as Text points into it.
    File->AddToRoot();
    GLog->Logf(TEXT("Execing %s"), FileName);
    const TCHAR* Text = *File->Text;
    // ParseLine moves Text on to the next line. The result of Exec isn't used, so an unknown
    // command doesn't end the file.
    for (TCHAR Line[256]; ParseLine(&Text, Line, INT(std::size(Line)));)
        Exec(Line, Ar);
    File->RemoveFromRoot();
    delete File;
    unguard;
}

// ---- Command table -----------------------------------------------------------------------------------------

static const std::pair<const TCHAR*, FViewportCommand> Commands[] = {
    {TEXT("GETPING"), ExecGetPing},
    {TEXT("INJECT"), ExecInject},
    {TEXT("NETSPEED"), ExecNetSpeed},
    {TEXT("LANSPEED"), ExecLanSpeed},
    {TEXT("SHOWALL"), ExecShowAll},
    {TEXT("REPORT"), ExecReport},
    {TEXT("SHOT"), ExecShot},
    {TEXT("SNAP"), ExecSnap},
    {TEXT("THUMBNAIL"), ExecThumbnail},
    {TEXT("SAVETHUMBNAIL"), ExecSaveThumbnail},
    {TEXT("SAVESNAP"), ExecSaveSnap},
    {TEXT("SHOWACTORS"), ExecShow<SHOW_Actors>},
    {TEXT("HIDEACTORS"), ExecHide<SHOW_Actors>},
    {TEXT("RMODE"), ExecViewMode},
    {TEXT("EXEC"), ExecFile},
    {TEXT("SHOWBONES"), ExecSwitch<SHOW_Bones>},
    {TEXT("SHOWBOUNDS"), ExecSwitch<SHOW_Bounds>},
};

UBOOL UViewport::Exec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    guard(UViewport::Exec);
    // The handlers in the table use Actor without a test of their own.
    checkthat(Actor);
    // The input object and the render device come first and can take a command away from the
    // table; the console's script and UPlayer get only what is left.
    if ((Input && Input->Exec(Cmd, Ar)) || (RenDev && RenDev->Exec(Cmd, Ar)))
        return 1;
    for (const auto& [Name, Run] : Commands)
        if (ParseCommand(&Cmd, Name))
        {
            // ParseCommand has moved Cmd past the name, so the handler gets only the arguments.
            Run(*this, Cmd, Ar);
            return 1;
        }
    return (Console && Console->ScriptConsoleExec(Cmd, Ar, Actor)) || UPlayer::Exec(Cmd, Ar);
    unguard;
}
