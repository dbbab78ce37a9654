/*
 * Shows one picture at a time in a centred window that stays until HideSplash or the next
 * ShowSplash deletes it.
 */
#include "KvEngineWin.h"

class WSplash : public WWindow
{
    KV_WINDOW_CLASS(WSplash, "Window")
public:
    explicit WSplash(const CBitmap& InBitmap) : Bitmap(InBitmap)
    {
        // On a screen 1920 wide, a picture 640 wide starts 640 from the left edge.
        const INT Width = Bitmap.GetWidth(), Height = Bitmap.GetHeight();
        const FWindowRect Screen = GetScreenRect();
        PerformCreateWindowEx(TEXT(""), WS_Popup | WS_Opaque | WS_Visible, Screen.X + (Screen.XL - Width) / 2,
                              Screen.Y + (Screen.YL - Height) / 2, Width, Height);
    }
    void OnPaint() override
    {
        FPainter(*this).DrawBitmap(GetClientRect(), Bitmap);
        WasPainted = 1;
    }

    const CBitmap Bitmap;
    UBOOL WasPainted = 0;
};

static CBitmap SplashBitmap;
static WSplash* Splash = nullptr;

// Paints the splash window before returning, as no events are handled while the program is busy.
void ShowSplash(const TCHAR* Filename)
{
    guard(ShowSplash);
    // Without a filename, the picture loaded last is shown again.
    if (Filename)
        checktext(SplashBitmap.LoadFile(Filename), "Bitmap.LoadFile(Filename)");
    HideSplash();
    Splash = new WSplash(SplashBitmap);
    constexpr FLOAT MaxWaitSeconds = 1.f, Step = 0.005f;
    // Gives up after about 200 steps, so a window that is never painted can't block the program.
    for (FLOAT Waited = 0; !Splash->WasPainted && Waited < MaxWaitSeconds; Waited += Step)
    {
        PumpMessages();
        appSleep(Step);
    }
    unguard;
}

void HideSplash()
{
    // Clears the pointer too, so a second call deletes nothing.
    delete std::exchange(Splash, nullptr);
}
