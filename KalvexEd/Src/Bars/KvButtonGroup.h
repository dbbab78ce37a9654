#pragma once
// Buttons of one kind, two in a row, below a header that folds them away.

#include "KvBar.h"
#include "Dialogs/KvBrushBuilderDialog.h"

// Buttons that do more than to choose a mode or to send a text
enum EBarButton : INT
{
    ID_AddSpecial = 19012,
    ID_AddMover = 19013,
    ID_CameraSpeed = 19025,
    ID_FirstBuilder = 19100, // and all behind it
};

constexpr INT WC_GroupSize = 1977; // to the bar: a group was folded or opened

struct FBarButton
{
    INT Id;
    const TCHAR *BitmapName, *ToolTip;
    const TCHAR* Command = nullptr; // to the back-end
    EEditMode Mode = EDIT_None;     // is pressed in this mode, and chooses it where there is no command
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
    void WriteSettings() const; // whether it is folded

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
        UBrushBuilder* Builder; // null also while classes are made anew
        std::unique_ptr<WCheckBox> CheckBox;
        FString BuilderSettings = {}; // as text, meanwhile
    };
    WBButton* FindButton(INT Id);
    void ButtonClicked(INT Id);
    void OnExpandButton();
    void UpdateButton();

    // What right clicks open
    void ShowBuilderDialog(WBButton& Button);
    void ShowMoverTypes();
    void CreateMoverTypeList();

    const FString GroupName;
    WButton ExpandButton;
    std::vector<WBButton> Buttons;
    UBOOL bCollapsed = 0;
    TArray<FString> MoverTypes;
    std::unique_ptr<WDlgBrushBuilder> BuilderDialog;
    INT DialogId = 0; // of the button that it belongs to
};
