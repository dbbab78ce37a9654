// Properties of selected actors, typed into their window.

#include <gmock/gmock.h>
#include "Frame/KvEditorFrame.h"
#include "KvEditorWindowsTest.h"

TEST_F(FEditorWindowsTest, SelectedActorsAreEditedTogether)
{
    Run(
        []
        {
            const auto Add = [](const TCHAR* Command)
            {
                GEditor->Exec(Command);
                return GEditor->EditLevel->Actors.Last();
            };
            AActor* const Actors[] = {Add(TEXT("ACTOR ADD CLASS=Light")),
                                      Add(TEXT("ACTOR ADD CLASS=PlayerStart")),
                                      Add(TEXT("ACTOR ADD CLASS=Light"))};
            GEditor->Exec(TEXT("ACTOR SELECT ALL"));
            FUser(*GEditorFrame).Choose(40040);
            Tick();
            ASSERT_TRUE(GEditor->ActorPropertiesWindow);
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
            Type("Location", "(X=128)\n"); // which binds scripts
            GEditor->CurrentTexture = new (UObject::GetTransientPackage(), TEXT("Bricks")) UTexture;
            User.ClickRow(1, "Skin");
            User.PressText("\u2190");
            Tick();
            for (const AActor* Actor : Actors)
            {
                EXPECT_EQ(Actor->Skin, GEditor->CurrentTexture);
                EXPECT_EQ(Actor->Tag, FName(TEXT("door")));
                EXPECT_EQ(Actor->Location.X, 128);
            }
            for (INT i = 0; i < 3; i++)
                GEditor->Exec(TEXT("TRANSACTION UNDO"));
            for (const AActor* Actor : Actors)
            {
                EXPECT_EQ(Actor->Tag, Actor->GetClass()->GetFName());
                EXPECT_EQ(Actor->Skin, nullptr);
            }
        });
}
