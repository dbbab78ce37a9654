// The script editor, as a user sees it.

#include <gmock/gmock.h>
#include "KvEditorWindowsTest.h"
#include "Script/KvCodeFrame.h"
#include "Main/KvCommandIds.h"

using testing::ElementsAre;
using testing::HasSubstr;

// Drives the script editor with keys, menus, tools and dialogs, and compares its title, status and
// list with the texts stored in the classes. Open brings a class to the front, and typing changes
// the text shown there. A class's ScriptText is read after the editor has had a reason to store
// its text: a Save, a compilation, a switch to another script or the closing of the script. The
// caret's position is read from the same object, so it needs a Save first as well.
class FCodeFrameTest : public FEditorWindowsTest
{
protected:
    static UClass* GetClass(const TCHAR* Name) { return FindObject<UClass>(ANY_OUTER, Name); }
    static void Open(const TCHAR* Name) { GCodeFrame->AddClass(GetClass(Name), -1, -1); }
    static FString& GetText(const TCHAR* Name) { return GetClass(Name)->ScriptText->Text; }

    static void TypeAtEnd(const char* Text)
    {
        FUser::Key("Ctrl+End");
        FUser::TypeText(Text);
    }
    static std::string GetTitle() { return appToUtf8(*GCodeFrame->GetText()); }
    static std::string GetStatus() { return appToUtf8(*GCodeFrame->StatusText); }

    // Runs Action, and expects a message with this text.
    template<class T>
    static void ExpectMessage(const char* Text, T Action)
    {
        UBOOL WasSeen = 0;
        // Set up before Action runs, since the message appears during it. If no dialog comes,
        // WasSeen stays 0 and the expectation below fails.
        FUser::InNextDialog(
            [&](const FUser& User)
            {
                WasSeen = User.Shows(Text);
                User.PressText("OK");
            });
        Action();
        EXPECT_TRUE(WasSeen) << Text;
    }
};

TEST_F(FCodeFrameTest, AMistakeOpensItsLine)
{
    Run(
        []
        {
            Open(TEXT("Crate"));
            TypeAtEnd("// heavy\n");
            Open(TEXT("Hero"));
            FUser::Key("Ctrl+Home");
            for (INT i = 0; i < 10; i++)
                FUser::Key("Down");
            FUser::TypeText("\nvoid F()\n{\n    Foo = 3;\n}\n");
            Open(TEXT("Crate"));
            const FUser User(*GCodeFrame);
            EXPECT_THAT(User.GetList(ID_Scripts), ElementsAre("Crate", "Hero"));
            EXPECT_EQ(GetStatus(), "Ready.");
            User.Choose(CMD_ScriptCompileChanged);
            EXPECT_EQ(GetStatus(), "Error in Hero, Line 14: there is no variable Foo");
            EXPECT_TRUE(GCodeFrame->bError);
            EXPECT_EQ(GetTitle(), "Class VGame.Hero");
            GCodeFrame->Save();
            const UTextBuffer* Text = GetClass(TEXT("Hero"))->ScriptText;
            // The caret is at the start of the faulty line, whose text has 4 + 8 = 12 characters.
            // Top is 13, the same line counted from zero.
            EXPECT_EQ(Text->Text.Mid(Text->Pos, 12), TEXT("    Foo = 3;"));
            EXPECT_EQ(Text->Top, 13);

            // The line becomes "local int Foo; //    Foo = 3;", so it declares the variable and
            // turns the assignment into a comment.
            FUser::TypeText("local int Foo; //"); // types this text at the caret
            User.PressTool(CMD_ScriptCompileChanged);
            EXPECT_EQ(GetStatus(), "Compiled VGame. There are no warnings.");
            EXPECT_FALSE(GCodeFrame->bError);
            FUser::Key("Ctrl+Z"); // compiling keeps the undo history of the script's text
            GCodeFrame->Save();
            EXPECT_THAT(appToUtf8(*GetText(TEXT("Hero"))), HasSubstr("\n    Foo = 3;\n"));
            // Brings the declaration back, without which the next compilation would stop at Foo
            // again.
            FUser::Key("Ctrl+Y");

            // Compiling removes the default values from the script's text, and stores them in the class.
            Open(TEXT("Crate"));
            TypeAtEnd("default\n{\n    Mass=7\n}\n");
            User.Choose(CMD_ScriptCompileAll);
            EXPECT_THAT(GetStatus(), HasSubstr("VGame. There are no warnings."));
            EXPECT_THAT(appToUtf8(*GetText(TEXT("Crate"))), HasSubstr("// heavy\n"));
            EXPECT_EQ(GetText(TEXT("Crate")).InStr(TEXT("Mass=7")), INDEX_NONE);
            // Save writes the editor's text into the class. If the editor still showed the block
            // with the default values, it would come back here.
            GCodeFrame->Save();
            EXPECT_EQ(GetText(TEXT("Crate")).InStr(TEXT("Mass=7")), INDEX_NONE);
        });
}

TEST_F(FCodeFrameTest, ClassesAreClosedAndOpenedAgain)
{
    Run(
        []
        {
            const FUser User(*GCodeFrame);
            ExpectMessage("'PathNode' has no script to edit.", [] { Open(TEXT("PathNode")); });
            Open(TEXT("PlayerPawn"));
            Open(TEXT("Pawn")); // finds the class Pawn, although "PlayerPawn" ends with its name
            User.DoubleClickRow(ID_Scripts, "PlayerPawn");
            EXPECT_EQ(GetTitle(), "Class Engine.PlayerPawn");
            TypeAtEnd("// last");
            User.Choose(CMD_ScriptClose);
            EXPECT_THAT(User.GetList(ID_Scripts), ElementsAre("Pawn"));
            EXPECT_EQ(GetText(TEXT("PlayerPawn")).Right(7), TEXT("// last"));
            User.Choose(CMD_ScriptClose);
            EXPECT_EQ(GetTitle(), "");
            // No script is open now, so neither the typing nor the second closing may have an
            // effect. PlayerPawn's text shows this below: it ends with "// laster", without
            // "nobody".
            TypeAtEnd("nobody");
            User.Choose(CMD_ScriptClose);
            Open(TEXT("PlayerPawn"));
            FUser::TypeText("er"); // types at the caret, which hasn't moved
            GCodeFrame->Save();
            EXPECT_EQ(GetText(TEXT("PlayerPawn")).Right(9), TEXT("// laster"));
        });
}

TEST_F(FCodeFrameTest, ALongTextStaysAsItIs)
{
    Run(
        []
        {
            FString Text = TEXT("class Crate expands Decoration;\n");
            // The lines hold a tab, letters outside of ASCII and a no-break space, which a text
            // widget could easily turn into an ordinary space. The text must survive showing,
            // switching and compiling unchanged.
            for (INT i = 0; i < 5000; i++)
                Text += FString::Printf(TEXT("\t// Ж\u00A0ä %i\n"), i);
            GEditor->Set(TEXT("SCRIPT"), TEXT("Crate"), *Text);
            const auto IsSame = [&] { return appStrcmp(*GetText(TEXT("Crate")), *Text) == 0; };
            Open(TEXT("Crate"));
            Open(TEXT("Hero"));
            EXPECT_TRUE(IsSame());
            Open(TEXT("Crate"));
            FUser(*GCodeFrame).Choose(CMD_ScriptCompileChanged);
            EXPECT_EQ(GetStatus(), "Compiled VGame. There are no warnings.");
            EXPECT_TRUE(IsSame());
        });
}

TEST_F(FCodeFrameTest, WordsAreFound)
{
    Run(
        []
        {
            // The matches, whatever their case, start at 0, 5, 10, 14 and 23. The line break
            // counts as one character, WOODwood holds two matches side by side, and the last one
            // is inside of "firewood".
            GEditor->Set(TEXT("SCRIPT"), TEXT("Crate"), TEXT("Wood wood\nWOODwood firewood"));
            Open(TEXT("Crate"));
            FUser::Key("Ctrl+Home");
            const FUser Editor(*GCodeFrame);
            const auto GetCaret = []
            {
                // Pos follows the caret when the text is saved, so reading it without this would
                // give an old position.
                GCodeFrame->Save();
                return GetClass(TEXT("Crate"))->ScriptText->Pos;
            };
            Editor.PressTool(CMD_ScriptFindNext); // without a search text, "find next" opens the dialog
            const FUser Dialog(GCodeFrame->FindReplaceDlg);
            Dialog.Type(ID_FindText, "wood");
            std::vector<INT> Carets;
            for (INT i = 0; i < 5; i++)
            {
                Dialog.Press(ID_FindNext);
                Carets.push_back(GetCaret());
            }
            EXPECT_THAT(Carets, ElementsAre(0, 5, 10, 14, 23));
            ExpectMessage("End of text", [&] { Dialog.Press(ID_FindNext); });
            Dialog.Type(ID_FindText, "fire");
            Dialog.Press(ID_FindPrevious); // searches backwards for the text that was typed last
            EXPECT_EQ(GetCaret(), 14);
            Dialog.Type(ID_FindText, "WOOD");
            Dialog.Press(ID_FindMatchCase);
            FUser::Key("Ctrl+Home");
            ExpectMessage("Text not found", [&] { Dialog.Press(ID_Find); });
            Dialog.Press(ID_CloseDialog);
            EXPECT_FALSE(GCodeFrame->FindReplaceDlg.IsShown);
            // The search text and the case option outlive the dialog: the tool finds WOOD at 10.
            // No other match in capitals stands before it, so the next search reports the
            // beginning.
            Editor.PressTool(CMD_ScriptFindPrevious);
            EXPECT_EQ(GetCaret(), 10);
            ExpectMessage("Beginning of text", [&] { Editor.PressTool(CMD_ScriptFindPrevious); });
            Editor.PressTool(CMD_ScriptFind); // typing replaces the last search text
            FUser::TypeText("wood\n");
            // The case option is still on, and the first "wood" in small letters after 10 is at
            // 14.
            EXPECT_EQ(GetCaret(), 14);
        });
}
