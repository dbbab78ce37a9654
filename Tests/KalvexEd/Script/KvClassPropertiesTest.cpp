// Default values of a class, edited in their window.

#include <gmock/gmock.h>
#include "KvEditorWindowsTest.h"
#include "KvField.h"

// Types new default values into a class's property window and checks who takes them over: an actor
// that still has the old default follows, one with its own value keeps it, and an actor added
// later starts with the new one. Then the script is compiled with the window still open, and the
// property that this adds is edited there too.
TEST_F(FEditorWindowsTest, DefaultValuesGoToActors)
{
    Run(
        []
        {
            const auto Add = []
            {
                GEditor->Exec(TEXT("ACTOR ADD CLASS=Crate"));
                return GEditor->EditLevel->Actors.Last();
            };
            GEditor->Exec(TEXT("CLASS LOAD FILE=VGame"));
            AActor *Crate = Add(), *Other = Add();
            Other->Mass = 3;
            GEditor->Exec(TEXT("HOOK CLASSPROPERTIES CLASS=Crate"));
            Tick();
            QWidget* Window = QApplication::activeWindow();
            const auto Type = [=](const char* Row, const char* Text)
            {
                // Looked up again on each call, as the window's contents may have been replaced by
                // the compilation in between.
                QTreeView* Tree = Window->findChild<QTreeView*>();
                ASSERT_TRUE(Tree);
                Tree->setProperty("Id", 1);
                FUser(*Window).ClickRow(1, Row);
                FUser::TypeText(Text);
                Tick();
            };
            Type("Mass", "250\n");
            EXPECT_EQ(Crate->Mass, 250);
            EXPECT_EQ(Other->Mass, 3);
            EXPECT_EQ(Add()->Mass, 250);

            // Compiling replaces the class while the window with its default values is open.
            UClass* Class = Crate->GetClass();
            GEditor->Set(TEXT("SCRIPT"), TEXT("Crate"),
                         *(Class->ScriptText->Text + TEXT("\nedit int Weight;\n")));
            GEditor->Exec(TEXT("SCRIPT MAKE"));
            Tick();
            Type("Weight", "12\n");
            EXPECT_EQ(Field<INT>(Class->GetDefaultObject(), TEXT("Weight")), 12);
        });
}
