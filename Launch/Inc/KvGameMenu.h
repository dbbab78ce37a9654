#pragma once
// The menu that the program shows at its start. The user can begin a new game there, or continue a saved one.
// The menu then starts the program again as a new process, which runs the game. The menu's own process ends.

#include <array>
#include "KvEngineWin.h"

// A save slot: the folder with one game's saves and data.
class FFrontEndSlot
{
public:
    // Reads the folder of the save slot with this number, and sets the variables below: whether the folder
    // contains saved games, and whether a running game uses it. If the program was killed while it changed
    // the folder, first completes or undoes that change.
    void Scan(INT Number);

    FString Path;
    CBitmap Thumbnail;
    UBOOL bEmpty = 1;  // the save slot contains no saved game
    UBOOL CanLoad = 0; // the slot's folder contains "Save0.kvsa", the saved game that the menu loads
    UBOOL IsInUse = 0; // a running game uses the save slot

    // Moves the slot's old game aside, to make room for a new one. If the program is killed before
    // DropOldGame, the old game is restored.
    UBOOL SetOldGameAside();
    void PutOldGameBack();
    void DropOldGame();

private:
    FString GetAsidePath() const { return Path + TEXT(".old"); }
    FString GetTrashPath() const { return Path + TEXT(".gone"); }
    void FinishNewGame();
    void Clear();
};

// Starts the program again as another process. Returns null on failure.
void* StartAnotherProcess(const FString& CmdLine);

// ---- Menu dialog and main page -----------------------------------------------------------------------------

class WFrontEnd : public WFrontEndDialog
{
    KV_WINDOW_CLASS(WFrontEnd, "Startup")
public:
    WFrontEnd();

    WLabel Instructions;
    CBitmap ButtonPicture, EmptySlotPicture;
    std::array<FFrontEndSlot, 7> Slots; // save slots, numbered from 1; the first element is unused

    void StartNewGame(INT Slot);
    void StartSavedGame(INT Slot);

    // Called when the user starts the program again while the menu is open. If the new command line contains
    // a URL, starts a game with it; otherwise brings the menu to the front.
    void OnSecondStart(const TCHAR* CmdLine);

    void OnInitDialog() override;
    void OnDestroy() override;

private:
    UBOOL StartGame(const TCHAR* Game, INT Slot);
    UBOOL RestartProgram(const FString& CmdLine);
};

extern WFrontEnd* GFrontEnd; // the game's menu; null while it is closed

// A page of the game's menu, with the texts of its localisation section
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

// ---- Pages for new and saved games -------------------------------------------------------------------------

// A page with a button for each save slot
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
    UBOOL CanChoose(const FFrontEndSlot& Slot) const override { return Slot.CanLoad; }
    void Choose(INT Slot) override { Menu->StartSavedGame(Slot); }
};

// ---- Option pages ------------------------------------------------------------------------------------------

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
    FString Device; // class name of the chosen render device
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

// ---- Graphics card tests -----------------------------------------------------------------------------------

// Returns whether the graphics card is good enough for the game. If it isn't, the user can choose only the
// software renderer. Also copies the card's highest resolution and its shadow setting to the game's settings,
// if they are known.
UBOOL QueryCardCaps();

// Tests the graphics card in a separate process, as the driver could crash.
void DetectRenderDevice();

// The main function of the process that tests the graphics card
void TestRenderDevice(const TCHAR* ClassName);
