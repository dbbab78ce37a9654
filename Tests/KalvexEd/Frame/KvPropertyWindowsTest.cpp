// Properties of selected actors, edited in their window.

#include <gmock/gmock.h>
#include "Frame/KvEditorFrame.h"
#include "KvEditorWindowsTest.h"
#include "Main/KvCommandIds.h"

// Values are typed into the property window of the selected actors, and the actors themselves are
// read back to see what arrived. Each test opens the window by menu command, calls Tick so that it
// exists, and gives its tree the "Id" 1, which ClickRow then names. Text that ends in a newline is
// entered at once. Without the newline the value is still being typed when the next shortcut or
// script command comes, and that is the case the later tests need.
TEST_F(FEditorWindowsTest, SelectedActorsAreEditedTogether)
{
    Run(
        []
        {
            // Relies on a new actor being appended to the level's list, so that the last entry is
            // the one just added.
            const auto Add = [](const TCHAR* Command)
            {
                GEditor->Exec(Command);
                return GEditor->EditLevel->Actors.Last();
            };
            // The PlayerStart between two lights makes the selection one of mixed classes, so the
            // rows edited below must be properties that all three actors have.
            AActor* const Actors[] = {Add(TEXT("ACTOR ADD CLASS=Light")),
                                      Add(TEXT("ACTOR ADD CLASS=PlayerStart")),
                                      Add(TEXT("ACTOR ADD CLASS=Light"))};
            GEditor->Exec(TEXT("SELECT NONE"));
            FUser(*GEditorFrame).Choose(CMD_ShowActorProperties);
            Tick();
            ASSERT_TRUE(GEditor->ActorPropertiesWindow);
            GEditor->Exec(TEXT("ACTOR SELECT ALL")); // the open window follows the selection
            const FUser User(*GEditor->ActorPropertiesWindow);
            QTreeView* Tree = QApplication::activeWindow()->findChild<QTreeView*>();
            Tree->setProperty("Id", 1);
            const auto Type = [&](const char* Row, const char* Text)
            {
                User.ClickRow(1, Row);
                User.TypeText(Text);
                Tick();
            };
            Type("Tag", "door\n");
            Type("Location", "(X=128)\n");
            // The name of a package can contain blanks, as it is that of a file.
            GEditor->CurrentTexture =
                new (UObject::CreatePackage(nullptr, TEXT("My walls")), TEXT("Bricks")) UTexture;
            User.ClickRow(1, "Skin");
            // The arrow button puts the editor's current texture into the row, so CurrentTexture
            // must be set before the press.
            User.PressText("\u2190");
            Tick();
            for (const AActor* Actor : Actors)
            {
                EXPECT_EQ(Actor->Skin, GEditor->CurrentTexture);
                EXPECT_EQ(Actor->Tag, FName(TEXT("door")));
                EXPECT_EQ(Actor->Location.X, 128);
            }
            // Three edits were made, each on three actors, and three undos must take them all
            // back. Had an edit left one step for each actor, the tag, which was changed first,
            // would still be "door" here.
            for (INT i = 0; i < 3; i++)
                GEditor->Exec(TEXT("TRANSACTION UNDO"));
            for (const AActor* Actor : Actors)
            {
                EXPECT_EQ(Actor->Tag, Actor->GetClass()->GetFName());
                EXPECT_EQ(Actor->Skin, nullptr);
            }
        });
}

TEST_F(FEditorWindowsTest, ShortcutsApplyTheTypedValueFirst)
{
    Run(
        []
        {
            GEditor->Exec(TEXT("ACTOR ADD CLASS=Light"));
            FUser(*GEditorFrame).Choose(CMD_ShowActorProperties);
            Tick();
            QApplication::activeWindow()->findChild<QTreeView*>()->setProperty("Id", 1);
            FUser(*GEditor->ActorPropertiesWindow).ClickRow(1, "LightRadius");
            // There is no newline, so 99 is still in the edit field when Ctrl+W arrives.
            FUser::TypeText("99");
            FUser::Key("Ctrl+W"); // duplicates the light
            Tick();
            ASSERT_EQ(GetSelection(GEditor->EditLevel).Actors.Num(), 1);
            EXPECT_EQ(GetSelection(GEditor->EditLevel).Actors(0), GEditor->EditLevel->Actors.Last());
            // The copy has the radius 99 only if the typed value reached the light before it was
            // duplicated.
            EXPECT_EQ(GEditor->EditLevel->Actors.Last()->LightRadius, 99);
        });
}

// The user can compile scripts while he types a value in the property window. Compiling creates the edited
// actor anew, but must not lose the typed value.
TEST_F(FEditorWindowsTest, CompilingKeepsAValueBeingTyped)
{
    Run(
        []
        {
            const auto Make = [](const TCHAR* Text)
            {
                GEditor->Set(TEXT("SCRIPT"), TEXT("Candle"), Text);
                GEditor->Exec(TEXT("SCRIPT MAKE"));
                EXPECT_EQ(appToUtf8(*GEditor->LastError), "");
            };
            GEditor->Exec(TEXT("CLASS NEW NAME=Candle PACKAGE=Lights PARENT=Light"));
            Make(TEXT("class Candle expands Light;"));
            GEditor->Exec(TEXT("ACTOR ADD CLASS=Candle"));
            // Clears the changed state that creating the class and the actor left behind, so that
            // IsChanged at the end tells about the later steps only.
            GEditor->UndoTracker->MarkSaved();
            FUser(*GEditorFrame).Choose(CMD_ShowActorProperties);
            Tick();
            QApplication::activeWindow()->findChild<QTreeView*>()->setProperty("Id", 1);
            FUser(*GEditor->ActorPropertiesWindow).ClickRow(1, "LightRadius");
            FUser::TypeText("99");
            // The added variable changes the layout of the class, so the existing Candle can't
            // simply be kept.
            Make(TEXT("class Candle expands Light; edit int Wick;"));
            // The actor is fetched from the selection again, because a pointer taken before
            // compiling would refer to the replaced one.
            EXPECT_EQ(GetSelection(GEditor->EditLevel).Actors(0)->LightRadius, 99);
            EXPECT_TRUE(GEditor->UndoTracker->IsChanged());
        });
}
