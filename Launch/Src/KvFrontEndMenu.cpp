// The game's menu: its window with the first page, and the functions that start a game.

#include "Base/KvNamedAddress.h"
#include "KvFrontEndIds.h"
#include "KvGameMenu.h"

static const TCHAR* const Package = TEXT("Startup");

// Key names an entry among the package's error texts. The box has the main menu's title as its
// caption.
static void Report(const TCHAR* Key)
{
    GDesktop->MessageBox(LocalizeError(Key, Package), LocalizeGeneral("MainMenu", Package), MESSAGEBOX_Error);
}

// ---- Menu dialog -------------------------------------------------------------------------------------------

WFrontEnd* GFrontEnd = nullptr;

WFrontEnd::WFrontEnd() : WFrontEndDialog(TEXT("FrontEnd")), Instructions(this, ID_Instructions) {}

void WFrontEnd::OnInitDialog()
{
    guard(WFrontEnd::OnInitDialog);
    // The pages take ButtonPicture from the menu when they set up their buttons, so it must be
    // loaded before a page is initialised.
    ButtonPicture.LoadFile(TEXT("..\\Help\\ButtonUp.bmp"));
    EmptySlotPicture.LoadFile(TEXT("..\\Help\\ButtonThumbUp.bmp"));
    Background.LoadFile(TEXT("..\\Help\\Background.bmp"));
    // Slot numbers are also indexes into Slots. Element 0 is unused, so an array of 7 elements
    // gives the slots 1 to 6.
    for (INT i = 1; i < INT(Slots.size()); i++)
        Slots[i].Scan(i);
    WFrontEndDialog::OnInitDialog();
    GFrontEnd = this;
    OkButton.SetBitmap(ButtonPicture);
    BackButton.SetBitmap(ButtonPicture);
    BringWindowToTop();
    unguard;
}

void WFrontEnd::OnDestroy()
{
    // Cleared before the base class does its part, so that code which checks GFrontEnd no longer
    // reaches a window that is being destroyed.
    GFrontEnd = nullptr;
    WFrontEndDialog::OnDestroy();
}

// ---- Starting a game ---------------------------------------------------------------------------------------

void* StartAnotherProcess(const FString& CmdLine)
{
    // The quotes keep a program path with blanks together as one word.
    return appCreateProc(*(FString(TEXT("\"")) + appExecutable() + TEXT("\"")), *CmdLine);
}

// Puts the game first, then this process's own parameters, then the slot. With "Wyldmoor.kvnr",
// the parameter "-log" and slot 3, the line is "Wyldmoor.kvnr -log -SAVESLOT=3". Returns 0 if the
// process couldn't be started; the menu then stays open.
UBOOL WFrontEnd::StartGame(const TCHAR* Game, INT Slot)
{
    FString Line = Game;
    if (*appCmdLine())
        Line += FString(TEXT(" ")) + appCmdLine();
    return RestartProgram(Line + FString::Printf(TEXT(" -SAVESLOT=%d"), Slot));
}

void WFrontEnd::OnSecondStart(const TCHAR* CmdLine)
{
    guard(WFrontEnd::OnSecondStart);
    FString Line = CmdLine;
    // A separate pointer keeps CmdLine at the start of the line for ParseParam, whatever the call
    // does with its argument.
    const TCHAR* Words = CmdLine;
    if (!appGetNamedAddress(Words))
        return BringWindowToTop();
    // Unlike StartGame, passes on the second start's command line, not this process's own.
    // "Wyldmoor.kvnr -log" becomes "Wyldmoor.kvnr -log -NOFRONTEND".
    if (!ParseParam(CmdLine, TEXT("NOFRONTEND")))
        Line += TEXT(" -NOFRONTEND");
    if (!RestartProgram(Line))
        Report(TEXT("NoStart"));
    unguard;
}

// Starts the program again with this command line, and closes the menu. First saves the settings, which the
// new process reads at once, and stops listening, because the new process would otherwise hand its command
// line over to this one.
UBOOL WFrontEnd::RestartProgram(const FString& Line)
{
    guard(WFrontEnd::RestartProgram);
    GConfig->Flush(0);
    StopListening();
    if (!StartAnotherProcess(Line))
    {
        // The menu stays open after a failure, so it must listen again, or later starts would no
        // longer reach it.
        ListenForLaterStarts();
        return 0;
    }
    // Comes only after a successful start. After a failure this process goes on using the settings
    // and must still be able to save them.
    StopSavingSettings();
    EndDialog(0);
    return 1;
    unguard;
}

void WFrontEnd::StartNewGame(INT Number)
{
    guard(WFrontEnd::StartNewGame);
    const TCHAR* Map = TEXT("Wyldmoor.kvnr");
    FFrontEndSlot& Slot = Slots[Number];
    Slot.Scan(Number); // reads the save slot again, as it may have changed since the menu opened
    if (Slot.IsInUse)
        return Report(TEXT("SlotInUse"));
    // An empty slot has nothing to lose, so the game starts without a question and without setting
    // anything aside.
    if (Slot.bEmpty)
    {
        if (!StartGame(Map, Number))
            Report(TEXT("NoStart"));
        return;
    }
    if (!GDesktop->MessageBox(Localize("All", "Select_Game_0001", TEXT("VTMenu")),
                              Localize("All", "Select_Game_0002", TEXT("VTMenu")), MESSAGEBOX_NoYes))
        return;
    // The old game is only moved until the new process has started, so a failed start can still be
    // undone with PutOldGameBack.
    if (!Slot.SetOldGameAside())
        return Report(TEXT("SlotNotCleared"));
    // StartGame has already called EndDialog when DropOldGame runs. Slot is part of this object,
    // so the menu object must outlive that call.
    if (StartGame(Map, Number))
        return Slot.DropOldGame();
    Slot.PutOldGameBack();
    Report(TEXT("NoStart"));
    unguard;
}

// Scans the slot again, as StartNewGame does. If the saved game has disappeared since the menu
// opened, CanLoad is now 0 and nothing happens. For slot 2 the new command line begins with
// "-LOAD=0" and ends with "-SAVESLOT=2".
void WFrontEnd::StartSavedGame(INT Number)
{
    guard(WFrontEnd::StartSavedGame);
    FFrontEndSlot& Slot = Slots[Number];
    Slot.Scan(Number);
    if (Slot.IsInUse)
        Report(TEXT("SlotInUse"));
    else if (Slot.CanLoad && !StartGame(TEXT("-LOAD=0"), Number))
        Report(TEXT("NoStart"));
    unguard;
}

// ---- Menu pages --------------------------------------------------------------------------------------------

WFrontEndGamePage::WFrontEndGamePage(const TCHAR* Name, INT InTemplateId, WFrontEnd* InMenu)
    : WFrontEndPage(Name, InTemplateId, InMenu)
    , Menu(InMenu)
    , Section(FString(TEXT("IDDIALOG_")) + Name)
{
}

// Title, instructions and background belong to the menu window, which all pages share. A page
// therefore sets them whenever it becomes active, not just once. The texts come from a section
// such as "IDDIALOG_FrontEndPageMainMenu".
void WFrontEndGamePage::OnPageActivated()
{
    Menu->SetText(GetPageText(TEXT("IDC_Title")));
    Menu->Instructions.SetText(GetPageText(TEXT("IDC_Instructions")));
    Menu->UsesBackgroundColor = 0;
    Menu->BackgroundColor = 0;
}

// Call this only on pages whose controls are all bitmap buttons. The cast isn't checked, so a
// label or check box in Controls would be used as a button, which is undefined behaviour.
void WFrontEndGamePage::SetButtonPictures()
{
    for (WControl* Control : Controls)
        static_cast<WBitmapButton*>(Control)->SetBitmap(Menu->ButtonPicture);
}

WFrontEndPageMainMenu::WFrontEndPageMainMenu(WFrontEnd* InMenu)
    : WFrontEndGamePage(TEXT("FrontEndPageMainMenu"), DIALOG_MainMenu, InMenu)
    , NewGame(this, ID_NewGame, FDelegate(this, &WFrontEndPageMainMenu::OpenNewGame))
    , LoadGame(this, ID_LoadGame, FDelegate(this, &WFrontEndPageMainMenu::OpenLoadGame))
    , Options(this, ID_Options, FDelegate(this, &WFrontEndPageMainMenu::OpenOptions))
{
}

void WFrontEndPageMainMenu::OnInitDialog()
{
    SetButtonPictures();
    INT Vendor;
    // Only the presence of the entry counts, not its value. TestRenderDevice writes 0 if the
    // driver can't be loaded, and that also prevents another test. Otherwise the menu may wait
    // here for about 80 seconds.
    if (!GConfig->GetInt(TEXT("D3DDrv.D3DRenderDevice"), TEXT("dwVendorId"), Vendor))
        DetectRenderDevice();
}

void WFrontEndPageMainMenu::OpenNewGame()
{
    Menu->Advance(new WFrontEndPageNewGame(Menu));
}

// This page accepts only slots whose CanLoad is set, while the page for new games accepts every
// slot.
void WFrontEndPageMainMenu::OpenLoadGame()
{
    Menu->Advance(new WFrontEndPageLoadGame(Menu));
}

void WFrontEndPageMainMenu::OpenOptions()
{
    Menu->Advance(new WFrontEndPageConfig(Menu));
}
