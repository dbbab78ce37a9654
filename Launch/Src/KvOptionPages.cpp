// The option pages for display and sound. Changes take effect when a game starts.

#include "Base/KvTrim.h"
#include "KvFrontEndIds.h"
#include "KvGameMenu.h"

// Fills the controls from GConfig when a page opens, and writes them back in OnOk. On the display
// page, Device holds the choice until OnOk stores it. FillResolutions must follow each change of
// Device, because the sizes on offer depend on it and OnOk takes the size from that list. The
// sound page shows the volumes in percent, but the settings hold them as fractions from 0 to 1.
static const TCHAR* const HardwareDevice = TEXT("D3DDrv.D3DRenderDevice");
static const TCHAR* const SoftwareDevice = TEXT("SoftDrv.SoftwareRenderDevice");
static const TCHAR* const Client = TEXT("WinDrv.WindowsClient");
static const TCHAR* const Audio = TEXT("ALAudio.ALAudioSubsystem");

// Returns whether a setting is switched on. The engine also accepts 1, which players may have typed.
static UBOOL IsTrue(const TCHAR* Section, const TCHAR* Key)
{
    const FString Value = appTrimBlanks(GConfig->GetStr(Section, Key));
    return Value == TEXT("True") || Value == TEXT("1");
}

static void ShowLogo(WLabel& Label)
{
    CBitmap Logo;
    Logo.LoadFile(TEXT("..\\Help\\Logo.bmp"));
    Label.SetBitmap(Logo);
}

// ---- Options menu ------------------------------------------------------------------------------------------

WFrontEndPageConfig::WFrontEndPageConfig(WFrontEnd* InMenu)
    : WFrontEndGamePage(TEXT("FrontEndPageConfig"), DIALOG_Options, InMenu)
    , Video(this, ID_VideoOptions, FDelegate(this, &WFrontEndPageConfig::OpenVideo))
    , Sound(this, ID_SoundOptions, FDelegate(this, &WFrontEndPageConfig::OpenSound))
    , Joystick(this, ID_JoystickOptions, FDelegate(this, &WFrontEndPageConfig::OpenJoystick))
{
}

void WFrontEndPageConfig::OnPageActivated()
{
    WFrontEndGamePage::OnPageActivated();
    Menu->UsesBackgroundColor = 1;
    Menu->BackgroundColor = 0x000B0309;
}

void WFrontEndPageConfig::OpenVideo()
{
    Menu->Advance(new WFrontEndPageConfigVideo(Menu));
}

void WFrontEndPageConfig::OpenSound()
{
    Menu->Advance(new WFrontEndPageConfigSound(Menu));
}

void WFrontEndPageConfig::OpenJoystick()
{
    // The joystick has no page of its own. If the separate program can't be started, the message
    // names it, so that the player knows what is lacking.
    const TCHAR* Program = TEXT("jstest-gtk");
    if (!appCreateProc(Program, TEXT("")))
        GDesktop->MessageBox(*FString::Printf(LocalizeError("NoProgram", TEXT("Startup")), Program),
                             GetPageText(TEXT("IDC_Title")), MESSAGEBOX_Error);
}

// ---- Display options ---------------------------------------------------------------------------------------

static void CopySetting(const TCHAR* Card, const TCHAR* From, const TCHAR* To)
{
    // If the card has no such entry, the target keeps its former value.
    FString Value;
    if (GConfig->GetString(Card, From, Value))
        GConfig->SetString(TEXT("optionsettings"), To, *Value);
}

// Returns whether the display page may offer the hardware renderer. The card needs enough memory
// and, if the settings list it, an entry that permits hardware.
UBOOL QueryCardCaps()
{
    guard(QueryCardCaps);
    // The section of a card is named by both ids: 12 and 34 give 12.34.
    const FString Card = FString(GConfig->GetStr(HardwareDevice, TEXT("dwVendorId"))) + TEXT(".") +
                         GConfig->GetStr(HardwareDevice, TEXT("dwDeviceId"));
    INT Memory = 0;
    GConfig->GetInt(TEXT("CARDCAP"), TEXT("VRAM"), Memory);
    const UBOOL HasEnoughMemory = Memory >= 4096;
    FString SoftwareOnly;
    const UBOOL IsKnown = GConfig->GetString(*Card, TEXT("Softwareonly"), SoftwareOnly);
    // Too little memory doesn't return here, so the limits of a listed card are copied even if
    // hardware is then refused.
    if (HasEnoughMemory && !IsKnown)
        return 1;
    CopySetting(*Card, TEXT("topRes"), TEXT("MaxRes"));
    CopySetting(*Card, TEXT("shadows"), TEXT("shadowsOn"));
    GConfig->Flush(0);
    return HasEnoughMemory && SoftwareOnly == TEXT("FALSE");
    unguard;
}

struct FResolution
{
    INT X, Y;
};
// The smallest size must stay first: GetResolutions returns the first entry for an unknown device,
// and FillResolutions selects it if the list lacks the current size.
static constexpr FResolution HardwareResolutions[] = {{640, 480}, {800, 600}, {1024, 768}, {1280, 1024}};
static constexpr FResolution SoftwareResolutions[] = {{512, 384}};

// Returns the resolutions that the page always offers for a render device. For a device that isn't on the page,
// returns only the smallest one.
static std::span<const FResolution> GetResolutions(const FString& Device)
{
    if (Device == SoftwareDevice)
        return SoftwareResolutions;
    const std::span<const FResolution> All = HardwareResolutions;
    return Device == HardwareDevice ? All : All.first(1);
}

// Returns the device in the settings, which differs from the page's Device while a choice isn't
// saved. It is read anew each time, because OnInitDialog may just have stored another one.
static FString GetStoredDevice()
{
    return GConfig->GetStr(TEXT("Engine.Engine"), TEXT("GameRenderDevice"));
}

WFrontEndPageConfigVideo::WFrontEndPageConfigVideo(WFrontEnd* InMenu)
    : WFrontEndGamePage(TEXT("FrontEndPageConfigVideo"), DIALOG_VideoOptions, InMenu)
    , Logo(this, ID_Logo)
    , Hardware(this, ID_HardwareDevice, FDelegate(this, &WFrontEndPageConfigVideo::ChooseHardware))
    , Software(this, ID_SoftwareDevice, FDelegate(this, &WFrontEndPageConfigVideo::ChooseSoftware))
    , Windowed(this, ID_Windowed)
    , Resolutions(this, ID_Resolutions)
{
}

void WFrontEndPageConfigVideo::OnInitDialog()
{
    guard(WFrontEndPageConfigVideo::OnInitDialog);
    ShowLogo(Logo);
    const FString Stored = GetStoredDevice();
    const UBOOL HasCard = QueryCardCaps();
    // Without a usable card, the software renderer replaces the stored device. With one, a stored
    // device that has no button here is kept: neither button is checked, and OnOk writes the same
    // name back unless the player chooses another.
    Device = HasCard ? Stored : SoftwareDevice;
    Hardware.EnableWindow(HasCard);
    Software.SetCheck(Device == SoftwareDevice);
    Hardware.SetCheck(Device == HardwareDevice);
    if (Device != Stored)
    {
        // The game can't use the device in the settings. Stores the software renderer there, with its size.
        FillResolutions();
        // Takes the size from the list, so the list had to be filled first. Its only entry here is
        // 512x384.
        OnOk();
    }
    Windowed.SetCheck(!IsTrue(Client, TEXT("StartupFullscreen")));
    Windowed.Show(IsTrue(TEXT("VGame.baseConsole"), TEXT("bDebugMode")));
    // Must come after the Windowed box is set, as the box decides whether the windowed or the
    // fullscreen size is looked up.
    FillResolutions();
    unguard;
}

void WFrontEndPageConfigVideo::ChooseHardware()
{
    Device = HardwareDevice;
    FillResolutions();
}

void WFrontEndPageConfigVideo::ChooseSoftware()
{
    Device = SoftwareDevice;
    FillResolutions();
}

// Lists the sizes for Device and selects the one in the settings. With hardware, a stored
// 1600x1200 isn't offered: the search gives a negative index, and Max turns it into 0, which
// selects 640x480. If software is already stored with 640x480, that size is added after 512x384
// and selected.
void WFrontEndPageConfigVideo::FillResolutions()
{
    Resolutions.Empty();
    for (const FResolution& Resolution : GetResolutions(Device))
        Resolutions.AddString(*FString::Printf(TEXT("%dx%d"), Resolution.X, Resolution.Y));

    const UBOOL IsWindowed = Windowed.IsChecked();
    const FString X =
        GConfig->GetStr(Client, IsWindowed ? TEXT("WindowedViewportX") : TEXT("FullscreenViewportX"));
    const FString Y =
        GConfig->GetStr(Client, IsWindowed ? TEXT("WindowedViewportY") : TEXT("FullscreenViewportY"));
    const FString Size = X + TEXT("x") + Y;
    if (Device != HardwareDevice && Device == GetStoredDevice() && Resolutions.FindStringExact(*Size) < 0)
        Resolutions.AddString(*Size); // the game can keep the size that it has with this device
    Resolutions.SetCurrent(Max(Resolutions.FindStringExact(*Size), 0));
}

void WFrontEndPageConfigVideo::OnOk()
{
    guard(WFrontEndPageConfigVideo::OnOk);
    GConfig->SetBool(Client, TEXT("StartupFullscreen"), !Windowed.IsChecked());
    if (Device == SoftwareDevice)
        for (const TCHAR* Key : {TEXT("FullscreenColorBits"), TEXT("WindowedColorBits")})
            GConfig->SetString(Client, Key, TEXT("16"));
    FString X, Y;
    // Splits an entry such as 800x600 into 800 and 600. Without a selection, the first entry
    // counts. There is always one, as GetResolutions returns at least one size.
    Resolutions.GetString(Max(Resolutions.GetCurrent(), 0)).Split(TEXT("x"), &X, &Y);
    for (const TCHAR* Key : {TEXT("WindowedViewportX"), TEXT("FullscreenViewportX")})
        GConfig->SetString(Client, Key, *X);
    for (const TCHAR* Key : {TEXT("WindowedViewportY"), TEXT("FullscreenViewportY")})
        GConfig->SetString(Client, Key, *Y);
    GConfig->SetString(TEXT("Engine.Engine"), TEXT("GameRenderDevice"), *Device);
    unguard;
}

// ---- Sound options -----------------------------------------------------------------------------------------

WFrontEndPageConfigSound::WFrontEndPageConfigSound(WFrontEnd* InMenu)
    : WFrontEndGamePage(TEXT("FrontEndPageConfigSound"), DIALOG_SoundOptions, InMenu)
    , Logo(this, ID_Logo)
    , SoundOff(this, ID_SoundOff)
    , EaxOff(this, ID_EaxOff)
    , SoundCaption(this, ID_SoundCaption)
    , MusicCaption(this, ID_MusicCaption)
    , SoundVolume(this, ID_SoundVolume)
    , MusicVolume(this, ID_MusicVolume)
{
    // Both sliders share a handler that rewrites both captions, so it needn't know which one has
    // moved.
    SoundVolume.ChangeDelegate = MusicVolume.ChangeDelegate =
        FDelegate(this, &WFrontEndPageConfigSound::ShowVolumes);
}

// Returns a volume setting in percent. Adds a small number to compensate for inexact fractions, which would
// otherwise reduce the volume by 1 each time that the page saves it.
static INT GetVolume(const TCHAR* Key)
{
    FLOAT Volume = 0;
    GConfig->GetFloat(Audio, Key, Volume);
    // Limits the value first, so 1.5 gives 100. The added fraction can't lift the result above
    // that, as 100.001 is cut to 100.
    return INT(Clamp(Volume, 0.f, 1.f) * 100.f + 0.001f);
}

void WFrontEndPageConfigSound::OnInitDialog()
{
    guard(WFrontEndPageConfigSound::OnInitDialog);
    ShowLogo(Logo);
    // The boxes switch off what the settings switch on, so the value is negated here and again in
    // OnOk.
    SoundOff.SetCheck(!IsTrue(TEXT("Engine.GameEngine"), TEXT("UseSound")));
    EaxOff.SetCheck(!IsTrue(Audio, TEXT("UseEAX")));
    for (WTrackBar* Bar : {&SoundVolume, &MusicVolume})
    {
        Bar->SetTicFreq(1);
        Bar->SetRange(0, 100);
    }
    SoundVolume.SetPos(GetVolume(TEXT("SoundVolume")));
    MusicVolume.SetPos(GetVolume(TEXT("MusicVolume")));
    for (INT Id : {ID_SoundQuiet, ID_MusicQuiet})
        GetControl(Id)->SetText(Localize("All", "Options_0005", TEXT("VTMenu")));
    for (INT Id : {ID_SoundLoud, ID_MusicLoud})
        GetControl(Id)->SetText(Localize("All", "Options_0002", TEXT("VTMenu")));
    ShowVolumes();
    unguard;
}

void WFrontEndPageConfigSound::ShowVolumes()
{
    const auto Show = [&](WLabel& Label, const TCHAR* Key, WTrackBar& Bar)
    { Label.SetText(*FString::Printf(TEXT("%s - %d %%"), GetPageText(Key), Bar.GetPos())); };
    Show(SoundCaption, TEXT("IDC_SoundVolume"), SoundVolume);
    Show(MusicCaption, TEXT("IDC_MusicVolume"), MusicVolume);
}

void WFrontEndPageConfigSound::OnOk()
{
    GConfig->SetBool(TEXT("Engine.GameEngine"), TEXT("UseSound"), !SoundOff.IsChecked());
    GConfig->SetBool(Audio, TEXT("UseEAX"), !EaxOff.IsChecked());
    // The division must be done in FLOAT: 75 becomes 0.75, which GetVolume turns into 75 again. An
    // integer division would give 0 for all positions below 100.
    GConfig->SetFloat(Audio, TEXT("SoundVolume"), FLOAT(SoundVolume.GetPos()) / 100.f);
    GConfig->SetFloat(Audio, TEXT("MusicVolume"), FLOAT(MusicVolume.GetPos()) / 100.f);
}
