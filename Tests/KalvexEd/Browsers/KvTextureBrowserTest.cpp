// Textures are imported, selected in the browser, renamed and deleted.

#include <gmock/gmock.h>
#include "Browsers/KvTextureBrowser.h"
#include "Frame/KvBrowserCommands.h"
#include "Frame/KvEditorFrame.h"
#include "KvEditorWindowsTest.h"
#include "KvInProcess.h"
#include "KvTestPicture.h"
#include "Main/KvCommandIds.h"

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

class FTextureBrowserTest : public FEditorWindowsTest
{
protected:
    // Must come before Command, which uses the browser's global pointer without checking it.
    static FUser Open()
    {
        ShowBrowser(BROWSER_Texture);
        Tick();
        return FUser(*GBrowserTexture);
    }
    static void Command(INT Id) { FUser(*GBrowserTexture).Choose(Id); }

    // Stores the text of the next message, and closes it.
    static void ExpectMessage(std::string& Text)
    {
        // The function runs when the message appears, after this method has returned. It writes
        // through the reference, so the caller's string must live until then.
        FUser::InNextDialog(
            [&](const FUser& User)
            {
                Text = User.GetTexts();
                User.PressText("OK");
            });
    }
    static UTexture* FindTexture(const TCHAR* Path) { return FindObject<UTexture>(nullptr, Path); }
};

TEST_F(FTextureBrowserTest, BrowserSettingsUpdateTheView)
{
    RunWithStandIn(
        []
        {
            const FUser User = Open();
            User.Pick(ID_Packages, "VTextures");
            // Discards the updates from opening the browser and picking the package.
            TakeCommands();
            // Expects exactly one command since the last call, so a setting that updates the view
            // twice fails the test as well.
            const auto ExpectUpdate = [](const char* Text)
            { EXPECT_THAT(TakeCommands(), ElementsAre(std::string("CAMERA UPDATE FLAGS=8832 ") + Text)); };
            Command(CMD_TextureZoomHalf);
            ExpectUpdate("MISC1=1050 MISC2=0 REN=17 NAME=TextureBrowser PACKAGE=\"VTextures\" GROUP=\"\" "
                         "NAMEFILTER=\"\"");
            // The zoom commands exclude each other, so the check mark must move and not just
            // appear.
            EXPECT_TRUE(User.FindMenuRow(CMD_TextureZoomHalf)->isChecked());
            EXPECT_FALSE(User.FindMenuRow(CMD_TextureZoom128)->isChecked());
            User.Press(ID_AllGroups);
            ExpectUpdate(
                "MISC1=1050 MISC2=0 REN=17 NAME=TextureBrowser PACKAGE=\"VTextures\" GROUP=\"(All)\" "
                "NAMEFILTER=\"\"");
            // Showing all groups makes the choice of a group meaningless, so its box is disabled.
            EXPECT_FALSE(User.Find(ID_Groups)->isEnabled());
            // The typed quotation mark must not reach the command, where it would end the quoted
            // value early. Typing s and a quotation mark therefore gives the filter s. Typing can
            // send several updates, so the test looks for one that ends this way.
            User.Type(ID_TextureFilter, "s\"");
            EXPECT_THAT(TakeCommands(), Contains(EndsWith("NAMEFILTER=\"s\"")));
        });
}

TEST_F(FTextureBrowserTest, EnterErasesNoTexture)
{
    RunWithStandIn(
        []
        {
            Open();
            // Looks for the texture in any package, and makes it current so that the properties
            // dialog has something to show.
            GEditor->CurrentTexture = FindObject<UTexture>(ANY_OUTER, TEXT("Stone"));
            Command(CMD_TextureProperties);
            TakeCommands();
            // The key goes to the window that has the focus. If it pressed a button that changes
            // the texture, a command would be recorded.
            FUser::Key("Return");
            EXPECT_THAT(TakeCommands(), IsEmpty());
        });
}

TEST_F(FTextureBrowserTest, PicturesAreImportedAndPackagesOpenAgain)
{
    // Odd gets the size 100, which is not a power of two, and is expected to fail. The others get
    // 16. The name is compared as a std::string, because comparing the pointers wouldn't compare
    // the text.
    for (const char* Name : {"One", "Stone", "My wall.2", "Odd", "Five"})
        WriteFile(std::string(Name) + ".pcx", MakePictureFile(Name == std::string("Odd") ? 100 : 16, 3));
    const auto GetNames = []
    {
        std::vector<std::string> Names;
        // Goes through the textures in memory and not the browser's list, so the filter has no
        // influence. A result of 0 means that the path starts with the package. The names are
        // sorted as the order of objects isn't fixed.
        for (FObjectCursor It(UTexture::StaticClass()); It; ++It)
            if (FString(It->GetPathName()).InStr(TEXT("Mine.")) == 0)
                Names.push_back(appToUtf8(It->GetName()));
        std::ranges::sort(Names);
        return Names;
    };
    RunInChildProcess(
        [&]
        {
            Run(
                [&]
                {
                    const FUser Browser = Open();
                    // This filter would show one of the imported textures and hide the rest. The
                    // import is expected to clear it.
                    Browser.Type(ID_TextureFilter, "five");
                    // This texture has the name of one of the files, so the import has to ask
                    // before it replaces anything.
                    GEditor->Exec(TEXT("TEXTURE NEW NAME=Stone CLASS=Texture USIZE=8 VSIZE=8 PACKAGE=Mine"),
                                  *GLog);
                    // The first folder is for the pictures to import, the second for the package
                    // that is saved at the end.
                    GLastDirs[DIR_Pcx] = GLastDirs[DIR_Textures] = appFromHostPath(Scratch);
                    std::string Message;
                    FUser::InNextDialog(
                        [&](const FUser& User)
                        {
                            std::string Names;
                            // The file dialog accepts several files when each name is in quotation
                            // marks, with spaces between them.
                            for (const char* Name : {"One", "Stone", "My wall.2", "Odd", "Five"})
                                Names += "\"" + std::string(Name) + ".pcx\" ";
                            User.ChooseFile(Names.c_str(), "Open");
                        });
                    FUser::InNextDialog(
                        [&](const FUser& User)
                        {
                            User.Type(ID_PackageEdit, "Mine");
                            User.Type(ID_GroupEdit, "");
                            // The question about Stone comes first, and the message about the
                            // failures follows at the end, so the answers are registered in this
                            // order.
                            FUser::InNextDialog(
                                [](const FUser& Question)
                                {
                                    EXPECT_THAT(Question.GetTexts(), HasSubstr("Replace its content"));
                                    Question.PressText("No");
                                });
                            ExpectMessage(Message);
                            User.PressText("OK All");
                        });
                    Command(CMD_TextureImport);
                    // Five comes after Odd in the selection. Its absence from the message and its
                    // presence in the package show that a failure doesn't stop the rest of the
                    // import.
                    EXPECT_THAT(Message, AllOf(HasSubstr("Stone"), HasSubstr("Odd"), Not(HasSubstr("Five"))));
                    // The space and the dot in "My wall.2" both become underscores. Stone is the
                    // texture made above, which stays after the answer "No", and Odd is missing.
                    EXPECT_THAT(GetNames(), ElementsAre("Five", "My_wall_2", "One", "Stone"));
                    EXPECT_EQ(qobject_cast<QLineEdit*>(Browser.Find(ID_TextureFilter))->text(), "")
                        << "it would hide some of them";

                    FUser::InNextDialog([](const FUser& User) { User.ChooseFile("Mine", "Save"); });
                    Command(CMD_TextureSavePackage);
                });
        });
    Run(
        [&]
        {
            const FUser User = Open();
            // The package isn't loaded in this process yet, so the names found below come from the
            // saved file.
            EXPECT_THAT(GetNames(), IsEmpty());
            Command(CMD_FirstRecent);
            EXPECT_THAT(GetNames(), ElementsAre("Five", "My_wall_2", "One", "Stone"));
            // Opening a package must also switch the browser to it.
            EXPECT_EQ(qobject_cast<QComboBox*>(User.Find(ID_Packages))->currentText(), "Mine");
        });
}

// Maps refer to textures by name, so renaming a texture changes the files of its package and of the map.
TEST_F(FTextureBrowserTest, RenamedTexturesStayOnWallsAndUsedOnesCantBeDeleted)
{
    const auto Send = [&](const TCHAR* Command, const char* File)
    {
        // Each file command is checked at once, so that a failed save or load is reported where it
        // happens and not by a later comparison.
        GEditor->Exec(*FString::Printf(TEXT("%s FILE=\"%s\""), Command, *appFromHostPath(Scratch / File)),
                      *GLog);
        EXPECT_EQ(GEditor->LastError, TEXT(""));
    };
    const auto TypeName = [](const char* Name)
    {
        FUser::InNextDialog(
            [=](const FUser& User)
            {
                User.Type(ID_NameEdit, Name);
                User.PressText("OK");
            });
    };
    // Answers "No" when the editor offers to save the package. The test has saved the package in a folder
    // where the game doesn't search for packages. So whenever the map is saved, the editor offers to save the
    // package where the game finds it.
    const auto RefuseOffer = [] { FUser::InNextDialog([](const FUser& User) { User.PressText("No"); }); };
    std::string Message;
    RunInChildProcess(
        [&]
        {
            Run(
                [&]
                {
                    Open();
                    GEditor->Exec(TEXT("TEXTURE NEW NAME=Other CLASS=Texture USIZE=8 VSIZE=8 PACKAGE=Mine"),
                                  *GLog);
                    // The texture made last is the current one, so the rename command applies to
                    // Old and not to Other.
                    GEditor->Exec(TEXT("TEXTURE NEW NAME=Old CLASS=Texture USIZE=8 VSIZE=8 PACKAGE=Mine"),
                                  *GLog);
                    TypeName("Other"); // the dialog stays open after the error message
                    // The queue holds the taken name, the message about it, and the new name for
                    // the dialog that is still open. One rename command uses up all three.
                    ExpectMessage(Message);
                    TypeName("New");
                    Command(CMD_TextureRename);
                    EXPECT_THAT(Message, HasSubstr("Other"));
                    EXPECT_EQ(GEditor->CurrentTexture, FindTexture(TEXT("Mine.New")));
                    EXPECT_EQ(GBrowserTexture->GetText(), TEXT("Textures - New (8x8)"));
                    // No wall has the texture yet, so renaming it leaves the map unchanged. After
                    // the walls have it, the same command must mark the map as changed.
                    EXPECT_FALSE(GEditor->UndoTracker->IsChanged());

                    // The walls of a subtracted brush get the selected texture.
                    GEditor->Exec(TEXT("BRUSH SUBTRACT"), *GLog);
                    GEditor->Exec(TEXT("POLY SELECT ALL"), *GLog);
                    GEditor->Exec(TEXT("POLY SETTEXTURE"), *GLog);
                    Send(TEXT("OBJ SAVEPACKAGE PACKAGE=Mine"), "Mine.kvtx");
                    // The offer appears during the save of the map, so its answer is registered
                    // just before that.
                    RefuseOffer();
                    Send(TEXT("MAP SAVE"), "Map.kvnr");
                    TypeName("Newest");
                    Command(CMD_TextureRename);
                    EXPECT_TRUE(GEditor->UndoTracker->IsChanged());
                    // The first save of both files holds the name New. Both must be saved again,
                    // or the map and the package would disagree about the name after loading.
                    Send(TEXT("OBJ SAVEPACKAGE PACKAGE=Mine"), "Mine.kvtx");
                    RefuseOffer();
                    Send(TEXT("MAP SAVE"), "Map.kvnr");
                });
        });
    Run(
        [&]
        {
            Open();
            // The package is loaded before the map, because the map wouldn't find it in the
            // scratch folder by itself.
            Send(TEXT("OBJ LOAD"), "Mine.kvtx");
            Send(TEXT("MAP LOAD"), "Map.kvnr");
            GEditor->CurrentTexture = FindTexture(TEXT("Mine.Newest"));
            // Stops here if the new name wasn't stored. Otherwise the loop would compare the walls
            // with a null pointer.
            ASSERT_TRUE(GEditor->CurrentTexture);
            for (const FBspSurf& Surf : GEditor->EditLevel->Model->Surfs)
                EXPECT_EQ(Surf.Texture, GEditor->CurrentTexture);
            // Opens the properties so that the test can see what the refused and the successful
            // deletion do to this dialog.
            Command(CMD_TextureProperties);
            ExpectMessage(Message);
            Command(CMD_TextureDelete);
            EXPECT_THAT(Message, AllOf(HasSubstr("Can't delete: "), HasSubstr("level")));

            const auto CountDialogs = []
            {
                // Counts the property dialogs among all windows by their type. The cast gives null
                // for windows of other types.
                return std::ranges::count_if(WWindow::_Windows, [](WWindow* Window)
                                             { return dynamic_cast<WDlgTexProp*>(Window); });
            };
            // The deletion was refused, so the dialog of the texture must still be open.
            EXPECT_EQ(CountDialogs(), 1);
            // The new map drops the walls, and with them the use that prevented the deletion.
            GEditor->Exec(TEXT("MAP NEW"), *GLog);
            Tick();
            // No answer to a message is registered this time, as the deletion is expected to
            // succeed. The dialog must close along with its texture.
            Command(CMD_TextureDelete);
            EXPECT_FALSE(FindTexture(TEXT("Mine.Newest")));
            EXPECT_EQ(CountDialogs(), 0);
        });
}
