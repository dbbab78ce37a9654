#pragma once
// A group of buttons in two columns, below a header that collapses the group.

#include "KvBar.h"
#include "Dialogs/KvBrushBuilderDialog.h"

constexpr INT WC_GroupSize = 1977; // sent to the button bar when a button group was collapsed or expanded

struct FBarButton
{
    INT Id;
    const TCHAR *BitmapName, *ToolTip;
    const TCHAR* Command = nullptr; // text command that a click on the button sends to the editor engine
    // The button looks pressed in this edit mode. If Command is null, a click selects the mode.
    EEditMode Mode = EDIT_None;
};

class WButtonGroup : public WBar
{
    KV_WINDOW_CLASS(WButtonGroup, "Window")
public:
    WButtonGroup(const TCHAR* InGroupName, WWindow* InOwnerWindow);
    void AddButtons(std::span<const FBarButton> Rows);
    void AddButton(const FBarButton& Row);
    void AddBuilder(INT Id, UClass* Class);
    INT GetFullHeight() const;
    void UpdateButtons();
    void WriteSettings() const; // saves in the editor's settings whether this button group is collapsed

    void RecreateBuilders();
    void ForgetBuilders();
    void ForgetClass(const UObject* Class);

    void Serialize(FArchive& Ar) override;
    void OnCreate() override;
    void OnSize(DWORD, INT, INT) override;
    void OnPaint() override;
    void OnCommand(INT Command) override;

private:
    struct WBButton
    {
        INT Id;
        EEditMode Mode;
        FString ExecCommand;
        UClass* BuilderClass;
        // The brush builder that a click on the button runs; null for other buttons. The members of a class
        // can't change while objects of it exist. So before the editor changes them, it calls ForgetBuilders,
        // which sets this pointer to null. Afterwards, RecreateBuilders creates a new brush builder.
        UBrushBuilder* Builder;
        std::unique_ptr<WCheckBox> CheckBox;
        // The brush builder's properties as text: ForgetBuilders stores them here before it drops the
        // builder, and RecreateBuilders restores them.
        FString BuilderSettings = {};
    };
    WBButton* FindButton(INT Id);
    void ButtonClicked(INT Id);
    void OnExpandButton();
    void UpdateButton();

    // ShowBuilderDialog and ShowMoverTypes are called when the user right-clicks a button.
    void ShowBuilderDialog(WBButton& Button);
    void ShowMoverTypes();
    void CreateMoverTypeList();

    const FString GroupName;
    WButton ExpandButton;
    std::vector<WBButton> Buttons;
    UBOOL bCollapsed = 0;
    TArray<FString> MoverTypes;
    std::unique_ptr<WDlgBrushBuilder> BuilderDialog;
    INT DialogId = 0; // number of the button whose brush builder dialog is open
};
