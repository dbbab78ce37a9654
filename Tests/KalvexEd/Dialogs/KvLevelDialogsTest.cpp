// Dialogs that change the whole level, as a user sees them.

#include <gmock/gmock.h>
#include "Frame/KvEditorFrame.h"
#include "KvEditorWindowsTest.h"
#include "Main/KvCommandIds.h"

using testing::ElementsAre;

// Builds small levels with Exec commands and works on them through three dialogs: the search for
// actors, the scaling of lights and the replacement of textures. After each input, the tests
// compare what a dialog shows with the state of the level or its actors. The dialogs stay open or
// are opened again within a test, so later checks depend on the text, selection and values that
// earlier steps left.
static void AddActor(const TCHAR* Class, const FVector& Point)
{
    GEditor->ClickLocation = Point;
    GEditor->Exec(*FString::Printf(TEXT("ACTOR ADD CLASS=%s"), Class));
    EXPECT_EQ(appToUtf8(*GEditor->LastError), "");
}

// The new surfaces get the current texture, so a test that needs a certain one must choose it
// before.
static void AddRoom()
{
    GEditor->SetBuilderBrush(MakeBox(FVector(-512, -512, 0), FVector(512, 512, 256)), TEXT("Box"));
    GEditor->Exec(TEXT("BRUSH SUBTRACT"));
}

TEST_F(FEditorWindowsTest, ActorsAreFoundAndLightsScaled)
{
    Run(
        []
        {
            AddRoom();
            for (const FLOAT X : {-100.f, 100.f})
                AddActor(TEXT("Light"), FVector(X, 0, 100));
            // Clears the selection, so that the lights can only be selected by the search.
            GEditor->Exec(TEXT("SELECT NONE"));
            FUser(*GEditorFrame).Choose(CMD_SearchActors);
            const FUser Search(*GDlgSearchActors);
            EXPECT_THAT(Search.GetList(ID_FoundActors), testing::Contains("Brush0"));
            Search.Type(ID_NameEdit, "light");
            // The search ignores case: "light" finds "Light0".
            EXPECT_THAT(Search.GetList(ID_FoundActors), ElementsAre("Light0", "Light1"));
            Search.DoubleClickRow(ID_FoundActors, "Light1");
            // Light1 was added last, so it is the last actor of the level.
            AActor* const Light = GEditor->EditLevel->Actors.Last();
            EXPECT_TRUE(Light->bSelected);
            // The level info can't be selected, and a message tells why.
            FUser::InNextDialog([](const FUser& Message) { Message.PressText("OK"); });
            Search.Type(ID_NameEdit, "levelinfo");
            Search.DoubleClickRow(ID_FoundActors, "LevelInfo0");
            // The refused choice must leave the old selection as it was.
            EXPECT_TRUE(Light->bSelected);
            Search.Press(ID_CloseDialog);
            EXPECT_FALSE(GDlgSearchActors->IsVisible());
            // When the dialog that searches for actors is opened again, its name field has the focus, and
            // typing replaces the old name.
            FUser(*GEditorFrame).Choose(CMD_SearchActors);
            FUser::TypeText("brush0");
            EXPECT_THAT(Search.GetList(ID_FoundActors), ElementsAre("Brush0"));
            FUser::Key("Return");
            // Return selects the actor that was found and deselects the others, so the light loses
            // its selection to the brush.
            EXPECT_FALSE(Light->bSelected);
            Search.Type(ID_NameEdit, "light1");
            FUser::Key("Return");
            EXPECT_TRUE(Light->bSelected);
            Search.Press(ID_CloseDialog);

            Light->LightBrightness = 100;
            FUser(*GEditorFrame).Choose(CMD_ShowScaleLights);
            const FUser Scale(*GDlgScaleLights);
            FUser::TypeText("20\n"); // the dialog opens with the focus in its value field
            // The value is first an amount to add: 100 + 20 = 120.
            EXPECT_EQ(Light->LightBrightness, 120);
            Scale.Press(ID_ScalePercentage);
            Scale.Press(ID_Ok);
            // The field still has 20, now taken as a percentage: 120 + 20% of 120 = 144.
            EXPECT_EQ(Light->LightBrightness, 144);
            Scale.Type(ID_ScaleValue, "many");
            Scale.Press(ID_Ok);
            // Text that is no number changes nothing, and the dialog stays open for another try.
            EXPECT_EQ(Light->LightBrightness, 144);
            EXPECT_TRUE(GDlgScaleLights->IsVisible());
            GEditor->Exec(TEXT("SELECT NONE"));
            FUser::InNextDialog(
                [](const FUser& Message)
                {
                    EXPECT_TRUE(Message.Shows("No light is selected"));
                    Message.PressText("OK");
                });
            Scale.Press(ID_Ok);

            FUser(*GEditorFrame).Choose(CMD_SearchActors);
            Search.Type(ID_NameEdit, "light");
            EXPECT_THAT(Search.GetList(ID_FoundActors), ElementsAre("Light0", "Light1"));
            GEditor->Exec(TEXT("MAP NEW"));
            PumpMessages();
            // The list must follow the change of the map without new input, or it would name
            // actors that are gone.
            EXPECT_THAT(Search.GetList(ID_FoundActors), testing::IsEmpty());
        });
}

TEST_F(FEditorWindowsTest, TexturesAreSelectedAndReplaced)
{
    Run(
        []
        {
            const auto MakeTexture = [](const TCHAR* Name)
            {
                GEditor->Exec(*FString::Printf(TEXT("TEXTURE NEW NAME=\"%s\" CLASS=\"Texture\" GROUP=\"\" "
                                                    "USIZE=64 VSIZE=512 PACKAGE=\"Walls\""),
                                               Name));
                EXPECT_EQ(appToUtf8(*GEditor->LastError), "");
                // The new texture becomes the current one. The dialog's two buttons and new
                // brushes use it.
                return GEditor->CurrentTexture;
            };
            const auto FindView = [](const char* Name)
            {
                for (UViewport* View : GEditor->Client->Viewports)
                    if (appToUtf8(View->GetName()) == Name)
                        return View;
                // The cast gives both return statements the same type, which the lambda needs to
                // deduce its own.
                return static_cast<UViewport*>(nullptr);
            };
            const UTexture* Brick = MakeTexture(TEXT("Brick"));
            AddRoom();
            const auto GetWall = [] { return GEditor->EditLevel->Model->Surfs(0).Texture; };
            ASSERT_EQ(GetWall(), Brick);

            FUser(*GEditorFrame).Choose(CMD_ShowReplaceTextures);
            const FUser Dialog(*GDlgTexReplace);
            Dialog.Press(ID_SetOldTexture);
            EXPECT_TRUE(Dialog.Shows("Walls.Brick"));
            // Created only after the old texture was set, because this changes the current
            // texture.
            const UTexture* Stone = MakeTexture(TEXT("Stone"));
            Dialog.Press(ID_SetNewTexture);
            ASSERT_TRUE(FindView("TEXREPLACE1") && FindView("TEXREPLACE2"));
            EXPECT_EQ(FindView("TEXREPLACE1")->SizeX, 64);
            // The texture is 64 x 512. Its picture keeps the width but is less high than the
            // texture.
            EXPECT_LT(FindView("TEXREPLACE1")->SizeY, 512);
            Dialog.Press(ID_ReplaceTexture);
            EXPECT_EQ(GetWall(), Stone);
            GEditor->Exec(TEXT("TRANSACTION UNDO"));
            EXPECT_EQ(GetWall(), Brick);

            // The dialog that replaces textures keeps the two selected ones when another map is opened, but
            // not when they are deleted.
            GEditor->Exec(TEXT("MAP NEW"));
            Tick();
            EXPECT_TRUE(Dialog.Shows("Walls.Stone"));
            // The lambda is called at once and returns the engine's answer. An empty answer means
            // that the texture was deleted, which must work although the dialog had it selected.
            EXPECT_EQ(appToUtf8(*[]
                                {
                                    FStringOutputDevice Answer;
                                    GEditor->Get(TEXT("OBJ"),
                                                 TEXT("DELETE CLASS=TEXTURE OBJECT=\"Walls.Stone\""), Answer);
                                    return FString(Answer);
                                }()),
                      "");
            EXPECT_FALSE(Dialog.Shows("Walls.Stone"));
            // The view that showed the deleted texture must be gone with it.
            EXPECT_FALSE(FindView("TEXREPLACE2"));
            GDlgTexReplace->_CloseWindow();
            EXPECT_FALSE(GDlgTexReplace->IsVisible());
            FUser(*GEditorFrame).Choose(CMD_ShowReplaceTextures);
            // The other texture is still selected after the dialog was closed and opened again.
            EXPECT_TRUE(Dialog.Shows("Walls.Brick"));
        });
}
