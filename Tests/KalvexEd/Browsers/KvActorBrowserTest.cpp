// The class tree: selecting, creating, compiling, saving and deleting classes.

#include <gmock/gmock.h>
#include "Browsers/KvBrowserMaster.h"
#include "Frame/KvBrowserCommands.h"
#include "Frame/KvFrameCommands.h"
#include "KvEditorWindowsTest.h"
#include "Script/KvCodeFrame.h"
#include "Main/KvCommandIds.h"

using testing::Contains;
using testing::ElementsAre;
using testing::Not;

// Drives the class tree through simulated clicks and keys, then checks the current class, the
// captions, the script window and the files on disk. The tests share the engine's current class:
// clicking a row sets it, and the commands for compiling, saving and deleting are checked against
// what follows. Answers to dialogs are set up first and are used up, in order, by the next command
// that opens one.
class FActorBrowserTest : public FEditorWindowsTest
{
protected:
    // Runs Action in the actor browser, with the game's classes loaded.
    template<class T>
    void RunInBrowser(T Action)
    {
        Run(
            [=]
            {
                // The tests rely on classes of this package, such as Crate, so it must be loaded
                // before the tree is refreshed.
                GEditor->Exec(TEXT("CLASS LOAD FILE=VGame"));
                ShowBrowser(BROWSER_Actor);
                GBrowserMaster->RefreshAll();
                PumpMessages();
                // GBrowserActor is dereferenced only here, after ShowBrowser has opened the
                // browser.
                Action(FUser(*GBrowserActor));
            });
    }

    // Returns the package and the name, as in "VGame.Crate", or an empty string if no class is
    // current.
    static std::string GetCurrentClass()
    {
        return GEditor->CurrentClass ? appToUtf8(GEditor->CurrentClass->GetPathName()) : "";
    }
    // While the browser is docked, its caption is that of the master window around it.
    static std::string GetCaption()
    {
        return appToUtf8(*(GBrowserActor->bDocked ? GBrowserMaster : GBrowserActor)->GetText());
    }
    static void AnswerMessage(const std::string& Text) // closes the next message box, which must contain Text
    {
        // Must be called before the step that opens the message. If the text differs, the test
        // fails but still presses OK, so the message doesn't stay open.
        FUser::InNextDialog(
            [=](const FUser& Message)
            {
                EXPECT_TRUE(Message.Shows(Text.c_str())) << Text;
                Message.PressText("OK");
            });
    }
    // Searches all packages by the bare name and returns null if there is no such class, which is
    // how a test sees that a class was deleted.
    static const UClass* FindClass(const TCHAR* Name) { return FindObject<UClass>(ANY_OUTER, Name); }
};

TEST_F(FActorBrowserTest, TheTreeSelectsAndOpensClasses)
{
    RunInBrowser(
        [](const FUser& User)
        {
            // Both files are refused in a single message with one line for each, so one answer is
            // enough.
            AnswerMessage("VGame is open already. To load its file again, restart the editor.\n"
                          "Engine is open already. To load its file again, restart the editor.");
            TArray<FString> Files;
            Files.AddItem(TEXT("VGame.kv"));
            Files.AddItem(TEXT("Engine.kv"));
            GBrowserActor->LoadPackages(Files);

            // At first the tree shows only classes below Actor, all folded under this one row.
            EXPECT_THAT(User.GetList(ID_ClassTree), ElementsAre("Actor"));
            User.OpenRow(ID_ClassTree, "Decoration");
            User.DoubleClickRow(ID_ClassTree, "Crate");
            EXPECT_EQ(GetCurrentClass(), "VGame.Crate");
            EXPECT_EQ(GetCaption(), "Actor Classes - VGame.Crate");
            EXPECT_EQ(appToUtf8(*GCodeFrame->GetText()), "Class VGame.Crate");

            // Changes the base class of Crate, which moves the class to another branch of the tree.
            FUser::Key("Ctrl+Home");
            // The "//" at the end turns the old declaration, which now follows on the same line,
            // into a comment. The new one takes its place without any text being deleted.
            FUser::TypeText("class Crate expands Light; //");
            FUser(*GCodeFrame).Choose(CMD_ScriptCompileChanged);
            User.OpenRow(ID_ClassTree, "Light");
            User.ClickRow(ID_ClassTree, "Crate");

            // Switching this option off moves the root of the tree from Actor up to Object.
            FUser(*User.Find(ID_ActorClassesOnly)).ClickAt({8, 10});
            EXPECT_THAT(User.GetList(ID_ClassTree), ElementsAre("Object"));
            // The tree has already expanded all rows above the selected class.
            User.ClickRow(ID_ClassTree, "Actor");
            EXPECT_EQ(GetCurrentClass(), "Engine.Actor");
        });
}

// When another browser loads a package, it refreshes all browsers. The class tree must stay expanded.
TEST_F(FActorBrowserTest, TheTreeStaysOpen)
{
    RunInBrowser(
        [](const FUser& User)
        {
            User.OpenRow(ID_ClassTree, "Pawn");
            User.OpenRow(ID_ClassTree, "Decoration");
            User.ClickRow(ID_ClassTree, "Crate");
            // Gives the vertical position of a row, so that a changed scroll position is noticed
            // as well as a folded branch. It is 0 if the row doesn't exist or is hidden in a
            // folded branch, but also for a row at the very top. The assertion below therefore
            // requires both rows to be further down.
            const auto GetTop = [&](const char* Text)
            {
                QTreeView* View = qobject_cast<QTreeView*>(User.Find(ID_ClassTree));
                const QModelIndexList Found =
                    View->model()->match(View->model()->index(0, 0), Qt::DisplayRole, Text, 1,
                                         Qt::MatchExactly | Qt::MatchRecursive);
                return Found.isEmpty() ? 0 : View->visualRect(Found[0]).top();
            };
            const INT Crate = GetTop("Crate"), Prowler = GetTop("Prowler");
            ASSERT_TRUE(Crate && Prowler);
            GBrowserMaster->RefreshAll();
            EXPECT_EQ(GetTop("Crate"), Crate);
            EXPECT_EQ(GetTop("Prowler"), Prowler);
            EXPECT_EQ(qobject_cast<QTreeView*>(User.Find(ID_ClassTree))->currentIndex().data(), "Crate");
            EXPECT_EQ(GetCurrentClass(), "VGame.Crate");
        });
}

// Menus for actors and a new map choose classes, too. The browser must show them, because its commands change the
// current class.
TEST_F(FActorBrowserTest, TheBrowserShowsAClassThatWasChosenElsewhere)
{
    RunInBrowser(
        [](const FUser& User)
        {
            // Returns the text of the highlighted row, or an empty string if none is. This can
            // differ from the current class, which may have no open row.
            const auto GetMarked = [&]
            {
                const QItemSelectionModel* Rows =
                    qobject_cast<QTreeView*>(User.Find(ID_ClassTree))->selectionModel();
                return Rows->hasSelection() ? Rows->selectedIndexes()[0].data().toString().toStdString() : "";
            };
            User.OpenRow(ID_ClassTree, "Decoration");
            User.ClickRow(ID_ClassTree, "Crate");
            // Creating a map makes PlayerStart the current class, without a click in the tree.
            RunFrameCommand(CMD_MapNew);
            EXPECT_EQ(GetCaption(), "Actor Classes - Engine.PlayerStart");
            EXPECT_EQ(GetMarked(), ""); // its row isn't open

            GEditor->Exec(TEXT("ACTOR ADD CLASS=Crate"));
            RunFrameCommand(CMD_ActorMakeClassCurrent);
            EXPECT_EQ(GetCaption(), "Actor Classes - VGame.Crate");
            // Unlike PlayerStart, Crate can be marked, because its branch has been open since the
            // start of the test.
            EXPECT_EQ(GetMarked(), "Crate");
        });
}

TEST_F(FActorBrowserTest, ANewClassIsMadeAndSaved)
{
    RunInBrowser(
        [this](const FUser& User)
        {
            // The clicked class becomes the parent of the new one, and each dialog below must show
            // its name.
            User.ClickRow(ID_ClassTree, "Light", Qt::RightButton);
            const auto Enter = [](const char* Name, const char* Package = "")
            {
                FUser::InNextDialog(
                    [=](const FUser& Dialog)
                    {
                        EXPECT_TRUE(Dialog.Shows("Light"));
                        FUser::TypeText(Package); // replaces the proposed package when the dialog opens
                        Dialog.Type(ID_NameEdit, Name);
                        Dialog.Press(ID_Ok);
                    });
            };
            // Sets up five answers for one command: a name that is taken, its message, an empty
            // name, its message, and finally a valid name. Crate is refused although it exists in
            // VGame and not in Lamps, so a name must be unique across packages. The later calls
            // type no package, yet the class ends up in Lamps, so the dialog keeps the package
            // after an error.
            Enter("Crate", "Lamps");
            AnswerMessage("There is a class VGame.Crate already");
            Enter("");
            AnswerMessage("Invalid input.");
            Enter("Lampion");
            User.Choose(CMD_ClassNew);
            EXPECT_EQ(GetCurrentClass(), "Lamps.Lampion");
            EXPECT_EQ(appToUtf8(*GCodeFrame->GetText()), "Class Lamps.Lampion");
            EXPECT_EQ(appToUtf8(*FindClass(TEXT("Lampion"))->ScriptText->Text),
                      "//" + std::string(77, '=') + "\n// Lampion.\n//" + std::string(77, '=') +
                          "\nclass Lampion expands Light;\n");
            // The tree still marks the parent, which can be chosen again for another class.
            User.ClickRow(ID_ClassTree, "Light");
            EXPECT_EQ(GetCurrentClass(), "Engine.Light");
            // Clicking Light has changed the current class, so this switches back to Lampion.
            GEditor->Exec(TEXT("SETCURRENTCLASS CLASS=Lampion"));
            GEditor->Exec(TEXT("ACTOR ADD CLASS=Lampion"));
            // The new actor is the last one in the level, and its class shows that the fresh class
            // can be used without being saved first.
            EXPECT_TRUE(GEditor->EditLevel->Actors.Last()->IsA(FindClass(TEXT("Lampion"))));

            EXPECT_THAT(User.GetList(ID_ClassPackages), Contains("VGame"));
            EXPECT_THAT(User.GetList(ID_ClassPackages), Not(Contains("WinDrv")));
            // Marks the package to be saved. The mark must survive the refresh on the next line,
            // or Lamps.kv wouldn't be written.
            User.ClickMark(ID_ClassPackages, "Lamps");
            GBrowserMaster->RefreshAll(); // as after an import in another browser
            const std::filesystem::path System = Scratch / "System";
            std::filesystem::create_directory(System);
            // Packages are saved relative to this directory, so the test writes into its scratch
            // folder.
            GFileManager->SetDefaultDirectory(*appFromHostPath(System.string()));
            User.PressTool(CMD_ClassSavePackages);
            EXPECT_TRUE(std::filesystem::exists(System / "Lamps.kv"));
            // VGame is in the list too, but wasn't marked, so no file is written for it.
            EXPECT_FALSE(std::filesystem::exists(System / "VGame.kv"));
        });
}

TEST_F(FActorBrowserTest, AClassWithActorsCantBeDeleted)
{
    RunInBrowser(
        [](const FUser& User)
        {
            User.OpenRow(ID_ClassTree, "Decoration");
            User.ClickRow(ID_ClassTree, "Crate");
            // Opens the script of Crate, so that the test can see whether the code window keeps it
            // after the refusal and drops it after the deletion.
            User.PressTool(CMD_ClassEditScript);
            GEditor->Exec(TEXT("ACTOR ADD CLASS=Crate"));
            // The message names the actor that still uses the class, and that name is known only
            // once the actor exists.
            const std::string Name = appToUtf8(GEditor->EditLevel->Actors.Last()->GetName());
            AnswerMessage("Can't delete: Crate is used by " + Name);
            WWindow::SendCommand(GBrowserActor->hWnd, CMD_ClassDelete);
            EXPECT_EQ(GetCurrentClass(), "VGame.Crate");
            EXPECT_TRUE(GCodeFrame->HasClass(GEditor->CurrentClass));

            // Removes every Crate from the level. The same command then succeeds, and no answer is
            // set up because no message is expected.
            GEditor->Exec(TEXT("ACTOR SELECT OFCLASS CLASS=Crate"));
            GEditor->Exec(TEXT("ACTOR DELETE"));
            WWindow::SendCommand(GBrowserActor->hWnd, CMD_ClassDelete);
            EXPECT_FALSE(FindClass(TEXT("Crate")));
            // Crate was the only open script, so the list must now be empty.
            EXPECT_THAT(FUser(*GCodeFrame).GetList(ID_Scripts), ElementsAre());
        });
}
