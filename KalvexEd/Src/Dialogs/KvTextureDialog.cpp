// Replaces a texture by another one in the whole level.

#include "Frame/KvEditorFrame.h"
#include "Frame/KvEditorReports.h"
#include "Frame/KvFrameCommands.h"
#include "KvLevelEdits.h"
#include "Main/KvControlIds.h"
#include "Main/KvEngineViews.h"
#include "Main/KvToolWindow.h"

static constexpr FDialogItem Items[] = {
    {ITEM_GroupBox, 0, 5, 2, 150, 172, TEXT("Find ...")},
    {ITEM_Label, ID_OldTexture, 11, 13, 138, 10, TEXT(""), CONTROL_OneLine},
    {ITEM_Label, ID_OldTextureView, 11, 25, 138, 126, TEXT(""), CONTROL_Hidden},
    {ITEM_Button, ID_SetOldTexture, 99, 155, 50, 14, TEXT("&Set")},
    {ITEM_GroupBox, 0, 160, 2, 150, 172, TEXT("Replace With ...")},
    {ITEM_Label, ID_NewTexture, 166, 13, 138, 10, TEXT(""), CONTROL_OneLine},
    {ITEM_Label, ID_NewTextureView, 166, 25, 138, 126, TEXT(""), CONTROL_Hidden},
    {ITEM_Button, ID_SetNewTexture, 254, 155, 50, 14, TEXT("&Set")},
    {ITEM_Button, ID_ReplaceTexture, 260, 179, 50, 14, TEXT("&Replace")},
};
static constexpr FDialogTemplate Dialogs[] = {
    {19807, TEXT("ReplaceTextures"), TEXT("Find and Replace Textures"), 315, 198, Items}};
static const FProgramTables Tables({.Dialogs = Dialogs});

// One of the two textures in the dialog: either the one to replace, or the one that takes its place. The
// dialog shows its name and a preview. The button "Set" takes the texture that is selected in the texture
// browser.
class FTextureChoice
{
public:
    FTextureChoice(WDialog* InDialog, INT SetId, INT LabelId, INT InFrameId, const TCHAR* InView)
        : Dialog(InDialog)
        , SetButton(InDialog, SetId, FDelegate(this, &FTextureChoice::UseCurrentTexture))
        , Label(InDialog, LabelId)
        , FrameId(InFrameId)
        , View(InView)
    {
    }

    UTexture* Texture = nullptr;

    void UseCurrentTexture() { Set(GEditor->CurrentTexture); }
    void Set(UTexture* InTexture)
    {
        constexpr INT Prefix = 8; // length of "Texture ", with which GetFullName begins
        Texture = InTexture;
        const FString Name = Texture ? Texture->GetFullName() : TEXT("");
        Label.SetText(Name.Len() > Prefix ? *Name.Mid(Prefix) : TEXT(""));
        View.Close();
        if (Texture)
            View.OpenTexture(*Dialog, Texture, Dialog->GetControl(FrameId)->GetWindowRect());
    }

    void CloseView() { View.Close(); }

private:
    WDialog* const Dialog;
    WButton SetButton;
    WLabel Label;
    const INT FrameId;
    FEmbeddedViewport View;
};

class WDlgTexReplace : public WDialog, public FEditorListener
{
    KV_WINDOW_CLASS(WDlgTexReplace, "KalvexEd")
public:
    explicit WDlgTexReplace(WWindow* InOwnerWindow)
        : WDialog(TEXT("Replace Textures"), 19807, InOwnerWindow)
        , Old(this, ID_SetOldTexture, ID_OldTexture, ID_OldTextureView, TEXT("TEXREPLACE1"))
        , New(this, ID_SetNewTexture, ID_NewTexture, ID_NewTextureView, TEXT("TEXREPLACE2"))
        , ReplaceButton(this, ID_ReplaceTexture, FDelegate(this, &WDlgTexReplace::OnReplaceButton))
    {
    }

    void OnClose() override { Show(0); }
    void OnDestroy() override
    {
        Old.CloseView();
        New.CloseView();
        WDialog::OnDestroy();
    }

    void OnReplaceButton() { ReplaceTexture(*GEditor, Old.Texture, New.Texture); }

    // Reports the texture to replace and its replacement to the garbage collector, so that it doesn't free
    // them while the dialog exists. If the user deletes one of them, ForgetObject removes it from the dialog.
    void Serialize(FArchive& Ar) override
    {
        WDialog::Serialize(Ar);
        Ar << Old.Texture << New.Texture;
    }
    void ForgetObject(UObject* Object) override
    {
        for (FTextureChoice* Choice : {&Old, &New})
            if (Choice->Texture == Object)
                Choice->Set(nullptr);
    }

private:
    FTextureChoice Old, New;
    WButton ReplaceButton;
};

static const TToolWindow<WDlgTexReplace, GDlgTexReplace> Tool(TOOL_TexReplace);
