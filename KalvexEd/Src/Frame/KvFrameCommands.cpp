/*
 * Finds the function or engine text for a command number and runs it. FFrameTables constants in
 * other files link themselves into a list while the program starts, and RunFrameCommand walks that
 * list until a row matches. Rows with a text go through SendToEditor, which runs it in the engine
 * and shows the error, if there is one.
 */
#include "KvFrameCommands.h"
#include "Bars/KvBars.h"
#include "KvKeys.h"
#include "Main/KvCommandIds.h"

// Null is a constant initializer, so it is in place before the constructor of a table in any file
// runs. The files may therefore register in any order.
const FFrameTables* FFrameTables::First = nullptr;

FFrameTables::FFrameTables(std::span<const FTextCommand> InTexts, std::span<const FFrameAction> InActions)
    : Texts(InTexts)
    , Actions(InActions)
    , Next(First)
{
    First = this;
}

UBOOL RunFrameCommand(INT Id)
{
    for (const FFrameTables* Tables = FFrameTables::First; Tables; Tables = Tables->Next)
    {
        for (const FTextCommand& Row : Tables->Texts)
            if (Row.Id == Id)
            {
                SendToEditor(Row.Text);
                return 1;
            }
        // A row with Id 100 and Count 8 takes the commands 100 to 107, and 102 calls Run(2).
        for (const FFrameAction& Row : Tables->Actions)
            if (Id >= Row.Id && Id < Row.Id + Row.Count)
            {
                Row.Run(Id - Row.Id);
                return 1;
            }
    }
    return 0;
}

UBOOL IsKeyForMainWindow(INT Key)
{
    const INT Command = FindAccelerator(Key, GetKeyFlags());
    return !(GetKeyFlags() & MOUSE_Ctrl) || Command == CMD_MapSave || Command == CMD_PlayMap;
}

UBOOL SendToEditor(const TCHAR* Text)
{
    if (!GEditor)
        return 0;
    GEditor->Exec(Text, *GLog);
    if (!GEditor->LastError)
        return 1;
    // Shows a copy of the error message, because commands that run during the message box may change
    // LastError.
    ShowError(*FString(GEditor->LastError));
    return 0;
}

FString AskEditor(const TCHAR* Topic, const TCHAR* Item)
{
    // Clears the shared buffer first, so that a topic for which Get writes nothing gives an empty
    // text, not the previous answer.
    static_cast<FString&>(*GetPropResult) = TEXT("");
    GEditor->Get(Topic, Item, *GetPropResult);
    return *GetPropResult;
}

void RedrawLevel()
{
    if (GEditor)
        GEditor->RedrawViews(GEditor->EditLevel);
}

void RefreshBars()
{
    if (GButtonBar)
        GButtonBar->UpdateButtons();
    if (GBottomBar)
        GBottomBar->UpdateButtons();
    if (GTopBar)
        GTopBar->UpdateButtons();
}

void RecreateBuilders()
{
    if (GButtonBar)
        GButtonBar->RecreateBuilders();
}

void ShowInFront(WWindow& Window)
{
    Window.Show(1);
    Window.BringWindowToTop();
}

void ShowError(const TCHAR* Text)
{
    GDesktop->MessageBox(Text, TEXT("KalvexEd"), MESSAGEBOX_Error);
}
