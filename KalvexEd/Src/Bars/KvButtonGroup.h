#pragma once
// A group of buttons in two columns, below a header that collapses the group.

#include "KvBar.h"
#include "Dialogs/KvBrushBuilderDialog.h"

constexpr INT WC_GroupSize = 1977; // sent to the button bar when a group was collapsed or expanded

struct FBarButton
{
    INT Id;
    const TCHAR *BitmapName, *ToolTip;
    const TCHAR* Command = nullptr; // a click sends this text to the back-end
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
    void WriteSettings() const; // saves whether the group is collapsed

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
        UBrushBuilder* Builder; // null if BuilderClass is null, and from ForgetBuilders to RecreateBuilders
        std::unique_ptr<WCheckBox> CheckBox;
        // The builder's properties as text, between ForgetBuilders and RecreateBuilders
        FString BuilderSettings = {};
    };
    WBButton* FindButton(INT Id);
    void ButtonClicked(INT Id);
    void OnExpandButton();
    void UpdateButton();

    // A right click on a button opens the brush builder's dialog, or the menu of mover types.
    void ShowBuilderDialog(WBButton& Button);
    void ShowMoverTypes();
    void CreateMoverTypeList();

    const FString GroupName;
    WButton ExpandButton;
    std::vector<WBButton> Buttons;
    UBOOL bCollapsed = 0;
    TArray<FString> MoverTypes;
    std::unique_ptr<WDlgBrushBuilder> BuilderDialog;
    INT DialogId = 0; // the button that BuilderDialog belongs to
};
