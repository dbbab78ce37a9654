// Tests the game's menu. In place of the game, the menu starts this test program, which then only records its
// command line and settings.

#include <set>

#include <gmock/gmock.h>

#include "KvFrontEndIds.h"
#include "KvGameMenu.h"
#include "KvWindowFixture.h"

using testing::HasSubstr;
using testing::Not;

// Runs before main. If the menu has started this process, records its command line and settings, and exits.
__attribute__((constructor)) static void RecordStart(int ArgCount, char** Args)
{
    // The variable is set by ExpectStart, long after this function has run in the test process
    // itself. So it takes effect in the processes started from then on, which inherit the
    // environment.
    const char* RecordPath = getenv("KV_TEST_NOTES");
    if (!RecordPath)
        return;
    // The record is written under another name and renamed when complete. WaitForRecord looks for
    // the final name, so it can't read a half-written record.
    const std::string Unfinished = std::string(RecordPath) + ".new";
    // Copying the file at this moment shows which settings had reached the disk when the program
    // was started. Settings that the menu still held in memory would be missing.
    std::filesystem::copy_file(getenv("KV_TEST_SETTINGS"), Unfinished);
    FILE* File = fopen(Unfinished.c_str(), "a");
    // The brackets show where an argument begins and ends, so that a space within an argument can
    // be told from a gap between two. The program's own path, argument 0, is left out.
    for (int i = 1; i < ArgCount; i++)
        fprintf(File, "<%s>", Args[i]);
    fclose(File);
    std::filesystem::rename(Unfinished, RecordPath);
    // Leaves at once, without returning to the startup code, so main doesn't run the tests again
    // in the started process.
    _exit(0);
}

namespace
{
// Answers message boxes with Answer, and records their texts.
class FTestDesktop : public FDesktop
{
public:
    UBOOL MessageBox(const TCHAR* Text, const TCHAR* Caption, EMessageBox Kind) override
    {
        Texts += appToUtf8(Text) + "\n";
        return Answer;
    }

    std::string Texts;
    // The result of each message box. A test sets it to 0 to decline what the menu asks.
    UBOOL Answer = 1;
};

// Acts as the user while a modal dialog runs.
class WTestUser : public WWindow
{
    KV_WINDOW_CLASS(WTestUser, "Window")
public:
    explicit WTestUser(std::function<void()> InAct) : Act(std::move(InAct))
    {
        PerformCreateWindowEx(TEXT(""), WS_Popup, 0, 0, 1, 1);
        // The command is posted, not handled here, so it waits in the queue until the modal loop
        // fetches messages. Act therefore runs while the dialog is open. The number doesn't
        // matter, because OnCommand ignores it. This window must exist until the loop has ended.
        PostCommand(hWnd, 1);
    }
    void OnCommand(INT Command) override { Act(); }

    const std::function<void()> Act;
};

// RunMenu provides the running core, and within it ShowMenu plays a user's visit to the menu. A
// test that expects a game to start calls ExpectStart before that, and WaitForRecord afterwards to
// see what the new process was given.
class FGameMenuTest : public FWindowTest
{
protected:
    // Starts the core, writes a graphics card into its settings, and runs Action.
    template<class T>
    void RunMenu(T Action, const TCHAR* CommandLine = TEXT("test"))
    {
        const auto Main = [&]
        {
            // Must be set before Action runs, so that message boxes go to the test's desktop,
            // which answers them without waiting for a user.
            GDesktop = &Desktop;
            GConfig->SetInt(TEXT("D3DDrv.D3DRenderDevice"), TEXT("dwVendorId"), 0);
            // The file helpers take paths relative to Scratch, so the save folder is stored in
            // that form. It is empty until this line has run, so tests may use it only within
            // Action.
            SavePath = std::filesystem::relative(appToHostPath(*GSys->SavePath), Scratch);
            Action();
        };
        Run(Main, CommandLine);
    }
    // Finds a control by its number. Searches the newest window first, since that is the current page.
    static WControl* Find(INT Id)
    {
        for (INT i = WWindow::_Windows.Num() - 1; i >= 0; i--)
            if (WControl* Control = WWindow::_Windows(i)->GetControl(Id))
                return Control;
        return nullptr;
    }
    // Calls the button's click handler directly, without mouse messages. The number must belong to
    // a button on an open window, as neither the search result nor the cast is checked.
    static void Press(INT Id) { static_cast<WButton*>(Find(Id))->ClickDelegate(); }

    // Opens the menu at its main page, and runs it until it is closed. Meanwhile, calls Act once, which does
    // what a user would do, such as pressing buttons. Returns the menu's result.
    static INT ShowMenu(std::function<void()> Act)
    {
        WFrontEnd Menu;
        Menu.Advance(new WFrontEndPageMainMenu(&Menu));
        const WTestUser User(std::move(Act));
        return Menu.DoModal(hInstanceWindow);
    }
    // Sets environment variables that tell the started program to record its command line and settings.
    // Returns the path of the settings file.
    std::filesystem::path ExpectStart()
    {
        const std::filesystem::path Settings =
            Scratch / "Documents/Veltharn Saga" / (appToUtf8(appPackage()) + ".ini");
        setenv("KV_TEST_SETTINGS", Settings.c_str(), 1);
        setenv("KV_TEST_NOTES", (Scratch / "notes").c_str(), 1);
        return Settings;
    }
    std::string WaitForRecord() const
    {
        // The started process runs on its own, so its record may appear later. Waits for at most
        // 300 * 0.1 = 30 seconds.
        for (INT i = 0; i < 300 && !Exists("notes"); i++)
            appSleep(0.1f);
        return ReadFile("notes");
    }
    std::string ListFiles() const
    {
        // The set sorts the names, because a directory is listed in no fixed order. The result can
        // thus be compared with a fixed text such as "Slot2/Mark= Slot2/Save0.kvsa=old ". Empty
        // folders don't show up in it.
        std::set<std::string> Names;
        for (const auto& File : std::filesystem::recursive_directory_iterator(Scratch / SavePath))
            if (File.is_regular_file())
                Names.insert(std::filesystem::relative(File, Scratch / SavePath).string());
        std::string Result;
        for (const std::string& Name : Names)
            Result += Name + "=" + ReadFile(SavePath / Name) + " ";
        return Result;
    }

    FTestDesktop Desktop;
    std::filesystem::path SavePath;
};
} // namespace

TEST_F(FGameMenuTest, ANewGameGetsTheCommandLineAndTheSettings)
{
    const auto Act = [&]
    {
        const std::filesystem::path Settings = ExpectStart();
        const auto ChooseSlot = []
        {
            // Changes the setting through GConfig only. The record can contain it only if the menu
            // writes the settings to disk before it starts the game.
            GConfig->SetString(TEXT("ALAudio.ALAudioSubsystem"), TEXT("SoundVolume"), TEXT("0.330000"));
            Press(ID_NewGame);
            Press(ID_FirstSlot + 2);
            Find(ID_FirstSlot + 2)->OwnerWindow->OnClose(); // ends the menu, even if no game was started
        };
        EXPECT_EQ(ShowMenu(ChooseSlot), 0);
        const std::string Record = WaitForRecord();
        EXPECT_THAT(Record, HasSubstr("SoundVolume=0.330000"));
        // The third slot button leads to slot number 3. The quoted log name, which contains a
        // space, must arrive as a single argument.
        EXPECT_THAT(Record, HasSubstr("<Wyldmoor.kvnr><LOG=a b.log><-SAVESLOT=3>"));

        // Acts as the started game, which writes its own settings to the same file, while the
        // menu's process still changes a value in memory. When that process ends, it must not
        // write its settings over those of the game, so Own has to survive and Late must not
        // appear.
        std::ofstream(Settings, std::ios::app) << "[Game]\r\nOwn=1\r\n";
        GConfig->SetString(TEXT("Menu"), TEXT("Late"), TEXT("1"));
    };
    RunMenu(Act, TEXT("test LOG=\"a b.log\""));
    const std::string Settings = ReadFile(std::filesystem::relative(getenv("KV_TEST_SETTINGS"), Scratch));
    EXPECT_THAT(Settings, HasSubstr("Own=1"));
    EXPECT_THAT(Settings, Not(HasSubstr("Late=1")));
}

// If the program is started again while it runs, the new process passes its command line to the running one.
TEST_F(FGameMenuTest, ASecondStartBeginsItsGameOrRaisesTheMenu)
{
    RunMenu(
        [&]
        {
            ExpectStart();
            UBOOL HasStayed = 0;
            const auto StartAgain = [&]
            {
                // Neither an empty command line nor -NOFRONTEND alone asks for a game, so the menu
                // stays open and starts nothing. The third call names something to play, which
                // starts the program and ends the menu.
                GFrontEnd->OnSecondStart(TEXT(""));
                GFrontEnd->OnSecondStart(TEXT("-NOFRONTEND"));
                PumpMessages();
                // Has to be noted while the menu is running, since GFrontEnd is null once ShowMenu
                // has returned.
                HasStayed = GFrontEnd && !Exists("notes");
                GFrontEnd->OnSecondStart(TEXT("-NOSOUND \"The Cellar\""));
            };
            EXPECT_EQ(ShowMenu(StartAgain), 0);
            EXPECT_TRUE(HasStayed);
            EXPECT_FALSE(GFrontEnd);
            EXPECT_THAT(WaitForRecord(), HasSubstr("<-NOSOUND><The Cellar><-NOFRONTEND>"));
        });
}

TEST_F(FGameMenuTest, AnOldGameStaysUntilTheNewOneHasStarted)
{
    RunMenu(
        [&]
        {
            WriteFile(SavePath / "Slot2/Save0.kvsa", "old");
            WriteFile(SavePath / "Slot2/Mark", "");
            const std::string Files = ListFiles();
            const auto ChooseSlot = []
            {
                Press(ID_NewGame);
                Press(ID_FirstSlot + 1);
                // If the player declines or the start fails, the menu stays open, so it must be
                // closed here for DoModal to return.
                Find(ID_FirstSlot + 1)->OwnerWindow->OnClose();
            };
            Desktop.Answer = 0;
            EXPECT_EQ(ShowMenu(ChooseSlot), 0);
            EXPECT_EQ(ListFiles(), Files);

            // Makes starting the game fail: the system starts no program with such a long environment.
            Desktop.Answer = 1;
            // The long variable stays set for the rest of the test. The steps below don't need to
            // start a program, as they work on the slot directly.
            setenv("KV_TEST_BALLAST", std::string(1 << 20, 'x').c_str(), 1);
            EXPECT_EQ(ShowMenu(ChooseSlot), 0);
            EXPECT_EQ(ListFiles(), Files);
            EXPECT_THAT(Desktop.Texts, HasSubstr("can't be started"));

            // Tests which files remain when a new game is killed: first before it has saved, then after that.
            FFrontEndSlot Slot;
            Slot.Scan(2);
            EXPECT_TRUE(Slot.SetOldGameAside());
            // Stands for a new game that was killed before its first save: there is a Game0 file
            // but no Save0 file. The next scan removes it and brings the old game back.
            WriteFile(SavePath / "Slot2/Game0.kvsa", "new");
            Slot.Scan(2);
            EXPECT_EQ(ListFiles(), Files);
            EXPECT_TRUE(Slot.SetOldGameAside());
            // Now the new game has a save of its own, so the scan keeps it and drops the old one.
            // The Mark file belongs to neither game and stays in both cases.
            WriteFile(SavePath / "Slot2/Save0.kvsa", "new");
            Slot.Scan(2);
            EXPECT_EQ(ListFiles(), "Slot2/Mark= Slot2/Save0.kvsa=new ");
        });
}

TEST_F(FGameMenuTest, SlotsShowWhatTheyHold)
{
    RunMenu(
        [&]
        {
            // A save with any of these numbers makes a slot count as used: Save0 in slot 1, Save3
            // in slot 2. Slots 3 and 4 hold just a Game0 file, so they are shown as empty.
            for (const char* Name :
                 {"Slot1/Save0.kvsa", "Slot2/Save3.kvsa", "Slot3/Game0.kvsa", "Slot4/Game0.kvsa"})
                WriteFile(SavePath / Name, "x");
            // Locks the folder of save slot 4, like a running game that uses this slot.
            void* Lock = appLockFolder(*(GSys->SavePath * TEXT("Slot4")));
            std::string Shown;
            const auto ReadSlots = [&]
            {
                for (INT Page : {ID_LoadGame, ID_NewGame})
                {
                    Press(Page);
                    for (INT Id = ID_FirstSlot; Id <= ID_FirstSlot + 3; Id++)
                        Shown += appToUtf8(*Find(Id)->GetText()) + "; ";
                    // Slot 4 looks empty but is locked, so choosing it for a new game must bring
                    // up a message instead of starting one.
                    if (Page == ID_NewGame)
                        Press(ID_FirstSlot + 3);
                }
                Find(ID_FirstSlot)->OwnerWindow->OnClose();
            };
            ShowMenu(ReadSlots);
            appUnlockFolder(Lock);
            const std::string Texts = "1 - saved game; 2 - saved game; 3 - empty; 4 - empty; ";
            EXPECT_EQ(Shown, Texts + Texts);
            EXPECT_THAT(Desktop.Texts, HasSubstr("running game"));
            // The leftover file in slot 3 has been cleared away, while the same file in slot 4 was
            // protected by the lock.
            EXPECT_EQ(ListFiles(), "Slot1/Save0.kvsa=x Slot2/Save3.kvsa=x Slot4/Game0.kvsa=x ");
        });
}

TEST_F(FGameMenuTest, WithoutSavedGamesTheKeyboardFindsTheWayBack)
{
    RunMenu(
        []
        {
            WFrontEnd Menu;
            Menu.Advance(new WFrontEndPageMainMenu(&Menu));
            const WTestUser User(
                [&]
                {
                    // The focus arrives through window messages, so this waits until the main page
                    // has it, for up to 100 * 0.05 = 5 seconds. Otherwise a late change of focus
                    // could disturb the check below.
                    for (INT i = 0; i < 100 && !Find(ID_NewGame)->HasFocus(); i++, appSleep(0.05f))
                        PumpMessages();
                    Press(ID_LoadGame);
                    // With no saved game to choose, the focus must go to the back button, so that
                    // the page can be left without a mouse.
                    EXPECT_TRUE(Menu.BackButton.HasFocus());
                    Menu.OnClose();
                });
            Menu.DoModal(hInstanceWindow);
        });
}

TEST_F(FGameMenuTest, TheCardDecidesWhatThePictureMayBe)
{
    struct FCase
    {
        INT Memory;
        const TCHAR *SoftwareOnly, *Device, *Width; // the settings that are stored before the menu starts
        // Whether the page should offer the hardware renderer's sizes, if that renderer is the one
        // in the settings.
        UBOOL HasHardware;
        // The expected settings after OK: width x height, renderer, and whether the game starts in
        // fullscreen mode.
        const char* Stored;
    };
    const TCHAR *Hard = TEXT("D3DDrv.D3DRenderDevice"), *Soft = TEXT("SoftDrv.SoftwareRenderDevice");
    // With 0 or 2048 of memory, or with the software-only setting on, the hardware renderer is
    // replaced by the software one at 512x384 in fullscreen mode. With enough memory, the stored
    // size is kept if the list offers it: 1024 stays, but 1152 becomes 640x480.
    const FCase Cases[] = {
        {0, nullptr, Hard, TEXT("1024"), 0, "512x384 SoftDrv.SoftwareRenderDevice True"},
        {8192, nullptr, Hard, TEXT("1024"), 1, "1024x768 D3DDrv.D3DRenderDevice False"},
        {8192, nullptr, Hard, TEXT("1152"), 1, "640x480 D3DDrv.D3DRenderDevice False"},
        // Who has the software renderer already keeps his window: there is nothing to fall back from.
        {8192, nullptr, Soft, TEXT("1024"), 1, "1024x768 SoftDrv.SoftwareRenderDevice False"},
        {0, nullptr, Soft, TEXT("1024"), 0, "1024x768 SoftDrv.SoftwareRenderDevice False"},
        {32768, TEXT("TRUE"), Hard, TEXT("1024"), 0, "512x384 SoftDrv.SoftwareRenderDevice True"},
        {32768, TEXT("false"), Hard, TEXT("1280"), 1, "1280x1024 D3DDrv.D3DRenderDevice False"},
        {2048, TEXT("FALSE"), Hard, TEXT("1024"), 0, "512x384 SoftDrv.SoftwareRenderDevice True"},
    };
    RunMenu(
        [&]
        {
            const TCHAR *Client = TEXT("WinDrv.WindowsClient"), *Engine = TEXT("Engine.Engine");
            for (const FCase& Case : Cases)
            {
                // All cases share one configuration. Without emptying these sections, a case that
                // stores no software-only setting would still see the one from an earlier case.
                GConfig->EmptySection(TEXT("0.7"));
                GConfig->EmptySection(TEXT("optionsettings"));
                GConfig->SetInt(Hard, TEXT("dwDeviceId"), 7);
                GConfig->SetInt(TEXT("CARDCAP"), TEXT("VRAM"), Case.Memory);
                if (Case.SoftwareOnly)
                {
                    GConfig->SetString(TEXT("0.7"), TEXT("Softwareonly"), Case.SoftwareOnly);
                    GConfig->SetString(TEXT("0.7"), TEXT("topRes"), TEXT("800"));
                }
                GConfig->SetString(Engine, TEXT("GameRenderDevice"), Case.Device);
                GConfig->SetString(Client, TEXT("StartupFullscreen"), TEXT("False"));
                // 1280 goes with a height of 1024, the other widths with 768.
                const TCHAR* Height = appAtoi(Case.Width) == 1280 ? TEXT("1024") : TEXT("768");
                for (const TCHAR* Key : {TEXT("WindowedViewportX"), TEXT("FullscreenViewportX")})
                    GConfig->SetString(Client, Key, Case.Width);
                GConfig->SetString(Client, TEXT("WindowedViewportY"), Height);

                WFrontEnd Menu;
                Menu.Advance(new WFrontEndPageConfigVideo(&Menu));
                std::string Shown;
                const WTestUser User(
                    [&]
                    {
                        WListBox* List = static_cast<WListBox*>(Find(ID_Resolutions));
                        // The software renderer offers two sizes whatever the card can do. For the
                        // hardware renderer, there are four if the card is good enough, and one
                        // after falling back.
                        EXPECT_EQ(List->GetCount(), Case.Device == Soft ? 2 : Case.HasHardware ? 4 : 1);
                        Shown = appToUtf8(*List->GetString(List->GetCurrent()));
                        Menu.OkButton.ClickDelegate();
                    });
                Menu.DoModal(hInstanceWindow);
                // Takes the width from the fullscreen settings and the height from the windowed
                // ones, so one comparison covers both groups.
                const std::string Stored =
                    appToUtf8(GConfig->GetStr(Client, TEXT("FullscreenViewportX"))) + "x" +
                    appToUtf8(GConfig->GetStr(Client, TEXT("WindowedViewportY"))) + " " +
                    appToUtf8(GConfig->GetStr(Engine, TEXT("GameRenderDevice"))) + " " +
                    appToUtf8(GConfig->GetStr(Client, TEXT("StartupFullscreen")));
                EXPECT_EQ(Stored, Case.Stored) << Case.Memory;
                EXPECT_THAT(Stored, testing::StartsWith(Shown)); // the page shows the size that it stores
                FString TopResolution;
                GConfig->GetString(TEXT("optionsettings"), TEXT("MaxRes"), TopResolution);
                // The old topRes value has to be carried over to MaxRes in those cases that stored
                // it above.
                EXPECT_EQ(TopResolution == TEXT("800"), Case.SoftwareOnly != nullptr);
            }
        });
}

TEST_F(FGameMenuTest, SoundOptionsStayAsTheyAre)
{
    RunMenu(
        [&]
        {
            const TCHAR *Audio = TEXT("ALAudio.ALAudioSubsystem"), *Volume = TEXT("SoundVolume");
            WFrontEnd Menu;
            Menu.Advance(new WFrontEndPageConfigSound(&Menu));
            const auto Act = [&]
            {
                WFrontEndPageConfigSound* Page =
                    static_cast<WFrontEndPageConfigSound*>(Find(ID_MusicVolume)->OwnerWindow);
                WTrackBar* Bar = static_cast<WTrackBar*>(Page->GetControl(ID_SoundVolume));
                // Stores a text as the volume, lets the page load its settings again, and returns
                // the position that the bar then shows.
                const auto Read = [&](const FString& Text)
                {
                    GConfig->SetString(Audio, Volume, *Text);
                    Page->OnInitDialog();
                    return Bar->GetPos();
                };
                // Saving and loading must not move the bar, at any of its 101 positions. A volume
                // such as 0.29 may fall slightly below 29 when multiplied by 100, and must still
                // give 29.
                for (INT i = 0; i <= 100; i++)
                {
                    Bar->SetPos(i);
                    Page->OnOk();
                    EXPECT_EQ(Read(GConfig->GetStr(Audio, Volume)), i);
                }
                Read(TEXT("0.75"));
                Page->OnOk();
                EXPECT_EQ(FString(GConfig->GetStr(Audio, Volume)), FString(TEXT("0.750000")));
                // 99.9 percent is shown as 99, not rounded up to full volume.
                EXPECT_EQ(Read(TEXT("0.999")), 99);

                // Players can type settings in other ways than the menu writes them.
                const TCHAR *Engine = TEXT("Engine.GameEngine"), *UseSound = TEXT("UseSound");
                // The page must understand a number, other capitals and a trailing space, and
                // write the value back as "True" or "False".
                for (const auto& [Typed, Stored] :
                     {std::pair(TEXT("1"), "True"), {TEXT("true "), "True"}, {TEXT("0"), "False"}})
                {
                    GConfig->SetString(Engine, UseSound, Typed);
                    Page->OnInitDialog();
                    Page->OnOk();
                    EXPECT_EQ(appToUtf8(GConfig->GetStr(Engine, UseSound)), Stored) << appToUtf8(Typed);
                }
                Menu.OnClose();
            };
            const WTestUser User(Act);
            Menu.DoModal(hInstanceWindow);
        });
}
