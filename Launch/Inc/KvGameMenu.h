#pragma once
// The game's menu. Choosing a game there starts the program again with that game, and ends this run.

#include <array>
#include "KvEngineWin.h"

// A folder that keeps one game: its saves, and what else belongs to it.
class FFrontEndSlot
{
public:
    // Looks at the folder, and first finishes what a killed program left half done.
    void Scan(INT Number);

    FString Path;
    CBitmap Thumbnail;
    UBOOL bEmpty = 1;   // holds no saved game
    UBOOL bCanLoad = 0; // holds the one that the menu resumes
    UBOOL bInUse = 0;   // a running game has it

    // A new game takes the place of the old one. Until DropOldGame a kill brings the old one back.
    UBOOL SetOldGameAside();
    void PutOldGameBack();
    void DropOldGame();

private:
    FString GetAsidePath() const { return Path + TEXT(".old"); }
    FString GetTrashPath() const { return Path + TEXT(".gone"); }
    void FinishNewGame();
    void Clear();
};

// Starts the program again, beside this run. Null if that fails.
void* StartAnotherRun(const FString& CmdLine);

// ---- The dialog --------------------------------------------------------------------------------------------

class WFrontEnd : public WFrontEndDialog
{
    KV_WINDOW_CLASS(WFrontEnd, "Startup")
public:
    WFrontEnd();

    WLabel Instructions;
    CBitmap ButtonPicture, EmptySlotPicture;
    std::array<FFrontEndSlot, 7> Slots; // from 1

    void StartNewGame(INT Slot);
    void StartSavedGame(INT Slot);

    // Somebody has started the program once more. With an address that game begins, else the menu comes to the front.
    void OnSecondStart(const TCHAR* CmdLine);

    void OnInitDialog() override;
    void OnDestroy() override;

private:
    UBOOL StartGame(const TCHAR* Game, INT Slot);
    UBOOL StartRun(const FString& CmdLine);
};

extern WFrontEnd* GFrontEnd; // the menu while it is open, or null

// A page of the game, with the texts of its section
class WFrontEndGamePage : public WFrontEndPage
{
    KV_WINDOW_CLASS(WFrontEndGamePage, "Startup")
public:
    WFrontEndGamePage(const TCHAR* Name, INT InTemplateId, WFrontEnd* InMenu);

    void OnPageActivated() override;

protected:
    const TCHAR* GetPageText(const TCHAR* Key) const { return Localize(*Section, Key, TEXT("Startup")); }
    void SetButtonPictures();

    WFrontEnd* const Menu;

private:
    const FString Section;
};

class WFrontEndPageMainMenu : public WFrontEndGamePage
{
    KV_WINDOW_CLASS(WFrontEndPageMainMenu, "Startup")
public:
    explicit WFrontEndPageMainMenu(WFrontEnd* InMenu);

    const TCHAR* GetOkText() override { return GetPageText(TEXT("IDC_Quit")); }
    void OnOk() override { OnClose(); }
    void OnInitDialog() override;

private:
    void OpenNewGame();
    void OpenLoadGame();
    void OpenOptions();

    WBitmapButton NewGame, LoadGame, Options;
};

// ---- Games -------------------------------------------------------------------------------------------------

// A button for each slot
class WFrontEndSlotPage : public WFrontEndGamePage
{
    KV_WINDOW_CLASS(WFrontEndSlotPage, "Startup")
public:
    WFrontEndSlotPage(const TCHAR* Name, WFrontEnd* InMenu);

    const TCHAR* GetOkText() override { return nullptr; }
    void OnInitDialog() override;
    void OnCommand(INT Command) override;

protected:
    virtual UBOOL CanChoose(const FFrontEndSlot& Slot) const { return 1; }
    virtual void Choose(INT Slot) {}
};

class WFrontEndPageNewGame : public WFrontEndSlotPage
{
    KV_WINDOW_CLASS(WFrontEndPageNewGame, "Startup")
public:
    explicit WFrontEndPageNewGame(WFrontEnd* InMenu) : WFrontEndSlotPage(TEXT("FrontEndPageNewGame"), InMenu)
    {
    }

protected:
    void Choose(INT Slot) override { Menu->StartNewGame(Slot); }
};

class WFrontEndPageLoadGame : public WFrontEndSlotPage
{
    KV_WINDOW_CLASS(WFrontEndPageLoadGame, "Startup")
public:
    explicit WFrontEndPageLoadGame(WFrontEnd* InMenu)
        : WFrontEndSlotPage(TEXT("FrontEndPageLoadGame"), InMenu)
    {
    }

protected:
    UBOOL CanChoose(const FFrontEndSlot& Slot) const override { return Slot.bCanLoad; }
    void Choose(INT Slot) override { Menu->StartSavedGame(Slot); }
};

// ---- Options -----------------------------------------------------------------------------------------------

class WFrontEndPageConfig : public WFrontEndGamePage
{
    KV_WINDOW_CLASS(WFrontEndPageConfig, "Startup")
public:
    explicit WFrontEndPageConfig(WFrontEnd* InMenu);

    const TCHAR* GetOkText() override { return nullptr; }
    void OnPageActivated() override;
    void OnInitDialog() override { SetButtonPictures(); }

private:
    void OpenVideo();
    void OpenSound();
    void OpenJoystick();

    WBitmapButton Video, Sound, Joystick;
};

class WFrontEndPageConfigVideo : public WFrontEndGamePage
{
    KV_WINDOW_CLASS(WFrontEndPageConfigVideo, "Startup")
public:
    explicit WFrontEndPageConfigVideo(WFrontEnd* InMenu);

    void OnInitDialog() override;
    void OnOk() override;

private:
    void ChooseHardware();
    void ChooseSoftware();
    void FillResolutions();

    WLabel Logo;
    WCheckBox Hardware, Software, Windowed;
    WListBox Resolutions;
    FString Device; // the chosen one's class
};

class WFrontEndPageConfigSound : public WFrontEndGamePage
{
    KV_WINDOW_CLASS(WFrontEndPageConfigSound, "Startup")
public:
    explicit WFrontEndPageConfigSound(WFrontEnd* InMenu);

    void OnInitDialog() override;
    void OnOk() override;

private:
    void ShowVolumes();

    WLabel Logo;
    WCheckBox SoundOff, EaxOff;
    WLabel SoundCaption, MusicCaption;
    WTrackBar SoundVolume, MusicVolume;
};

// ---- The display card --------------------------------------------------------------------------------------

// Whether the display card is good enough to be offered. What is known about it becomes settings of the game.
UBOOL QueryCardCaps();

// Lets a run of its own find out about the display card, as that may bring the program down.
void DetectRenderDevice();

// That run's part
void TestRenderDevice(const TCHAR* ClassName);
