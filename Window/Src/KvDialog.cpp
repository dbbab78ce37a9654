#include <QFontMetrics>
#include <QGuiApplication>
#include <QLineEdit>
#include <QPushButton>
#include <QScreen>
#include "KvDialog.h"
#include "KvKeys.h"
#include "KvNative.h"
#include "KvTables.h"

const FWindowTables* FirstProgramTables = nullptr;

WDialog::WDialog(FName InPersistentName, INT InTemplateId, WWindow* InOwnerWindow)
    : WWindow(InPersistentName, InOwnerWindow)
    , TemplateId(InTemplateId)
{
}

// Functions that open a dialog and create its controls

// Converts positions and sizes in a dialog's table of controls to pixels. The table contains them as
// fractions of a letter's size, so that the dialog scales with the font.
struct FDialogUnits
{
    // Measures real letters, because the average width that fonts report is too small and cuts words.
    explicit FDialogUnits(const QWidget& Widget)
        : Metrics(Widget.font())
        , LetterXL(Metrics.horizontalAdvance(
                       QStringLiteral("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz")) /
                   52)
    {
    }
    INT ToPixelsX(INT Units) const { return qRound(Units * LetterXL / 4); }
    INT ToPixelsY(INT Units) const { return qRound(Units * std::ceil(Metrics.height()) / 8); }

    const QFontMetricsF Metrics;
    const qreal LetterXL;
};

void WDialog::OpenDialog(const FWindowTables* Module, DWORD Style, FWindowHandle Parent)
{
    guard(WDialog::OpenDialog);
    Template = FindTableEntry(Module, &FWindowTables::Dialogs, TemplateId);
    if (!Template)
        GError->Logf(TEXT("There is no dialog %i"), TemplateId);
    IsOver = IsModeless = 0;
    PerformCreateWindowEx(Template->Caption, Style, WINDOW_DefaultPosition, WINDOW_DefaultPosition, 0, 0,
                          Parent);
    QWidget* Widget = FNative::Get(*this);
    Widget->setFocusPolicy(Qt::NoFocus); // only the dialog's controls take the focus
    const FDialogUnits Units(*Widget);
    Widget->resize(Units.ToPixelsX(Template->XL), Units.ToPixelsY(Template->YL));
    for (const FDialogItem& Item : Template->Items)
        ItemControls.AddItem(OpenItem(Item));
    LocalizeText();
    OnInitDialog();
    unguard;
}

template<class TControl>
static WControl* MakeControl(WDialog* Dialog, INT Id)
{
    return new TControl(Dialog, Id);
}

WControl* WDialog::OpenItem(const FDialogItem& Item)
{
    // Functions that create a control, indexed by EDialogItem
    static constexpr WControl* (*Makers[])(WDialog*, INT) = {
        MakeControl<WLabel>,        MakeControl<WGroupBox>,     MakeControl<WButton>,
        MakeControl<WBitmapButton>, MakeControl<WCheckBox>,     MakeControl<WEdit>,
        MakeControl<WListBox>,      MakeControl<WTrackBar>,     MakeControl<WCheckBox>,
        MakeControl<WComboBox>,     MakeControl<WCheckListBox>, MakeControl<WTreeView>,
        MakeControl<WTabControl>,   MakeControl<WProgressBar>,  MakeControl<WScrollBar>};
    static_assert(std::size(Makers) == ITEM_Count);

    WControl* Control = Item.Id ? GetControl(Item.Id) : nullptr;
    if (!Control)
        OwnControls.AddItem(Control = Makers[Item.Kind](this, Item.Id));
    const DWORD Style = Item.Style | (Item.Kind == ITEM_PictureRadio ? CONTROL_Picture | CONTROL_Radio : 0);
    Control->OpenWindow(Item.Text, Style);
    const FDialogUnits Units(*FNative::Get(*this));
    // Rounds the item's edges to pixels, not its size, so that adjacent items leave no gap.
    const INT X = Units.ToPixelsX(Item.X), Y = Units.ToPixelsY(Item.Y);
    Control->MoveWindow(X, Y, Units.ToPixelsX(Item.X + Item.XL) - X, Units.ToPixelsY(Item.Y + Item.YL) - Y);
    return Control;
}

void WDialog::MoveOntoScreen(INT X, INT Y)
{
    QWidget* Widget = FNative::GetFrame(*this);
    if (!Widget)
        return;
    const QScreen* Screen = QGuiApplication::screenAt(QPoint(X, Y));
    const QRect ScreenArea = (Screen ? Screen : Widget->screen())->availableGeometry();
    // The desktop adds the border only when the dialog is shown, so the size of the border is estimated from
    // the owner's.
    const QWidget* Owner = Widget->parentWidget() ? Widget->parentWidget()->window() : Widget;
    const QSize Size = Widget->size() + Owner->frameGeometry().size() - Owner->size();
    Widget->move(Max(ScreenArea.left(), Min(X, ScreenArea.left() + ScreenArea.width() - Size.width())),
                 Max(ScreenArea.top(), Min(Y, ScreenArea.top() + ScreenArea.height() - Size.height())));
}

void WDialog::OnDestroy()
{
    ItemControls.Empty();
    while (OwnControls.Num())
        delete OwnControls.Pop();
}

void WDialog::LocalizeText()
{
    FString Text;
    if (FindLocalized(Text, Template->Name, TEXT("Caption"), GetPackageName()))
        SetText(*Text);
    for (INT i = 0; i < ItemControls.Num(); i++)
    {
        const TCHAR* Key = Template->Items[i].Key;
        if (Key && FindLocalized(Text, Template->Name, Key, GetPackageName()))
            ItemControls(i)->SetText(*Text);
    }
}

// Functions that run a dialog until it is closed

INT WDialog::DoModal(const FWindowTables* Module)
{
    guard(WDialog::DoModal);
    OpenDialog(Module, 0, OwnerWindow ? OwnerWindow->hWnd : 0);
    const FWindowHandle Handle = hWnd;
    FNative::Get(*this)->setWindowModality(Qt::ApplicationModal);
    if (!IsOver)
        Show(1);
    PumpMessagesUntil([&] { return !Find(Handle) || IsOver; });
    if (!Find(Handle))
        return 0;
    MaybeDestroy();
    return IsOver ? Result : 0;
    unguard;
}

void WDialog::DoModeless(UBOOL MustShow, const FWindowTables* Module)
{
    guard(WDialog::DoModeless);
    OpenDialog(Module, 0, OwnerWindow ? OwnerWindow->hWnd : 0);
    IsModeless = 1;
    Show(MustShow);
    unguard;
}

void WDialog::EndDialog(INT InResult)
{
    Result = InResult;
    IsOver = 1;
    if (IsModeless)
        MaybeDestroy();
}

UBOOL WDialog::FocusFirstControl()
{
    for (WControl* Control : ItemControls)
    {
        QWidget* Widget = FNative::Get(*Control);
        if (Widget && Widget->isEnabled() && !Widget->isHidden() && Widget->focusPolicy() & Qt::TabFocus)
        {
            Widget->setFocus();
            return 1;
        }
    }
    return 0;
}

void WDialog::OnCommand(INT Command)
{
    if (Command == WC_Click && GetCommandValue() == ID_Ok)
        OnOk();
    else if (Command == WC_Click && GetCommandValue() == ID_Cancel)
        OnClose();
}

// Enter presses the focused button, or else the default one. Escape presses the cancel button.
void WDialog::OnKeyDown(INT Key)
{
    QWidget* Widget = FNative::Get(*this);
    if (Key == WK_Escape)
    {
        WControl* Cancel = GetControl(ID_Cancel);
        QAbstractButton* Button = Cancel ? qobject_cast<QAbstractButton*>(FNative::Get(*Cancel)) : nullptr;
        return Button ? Button->click() : OnClose();
    }
    if (Key != WK_Enter)
        return CallDefaultProc();
    QAbstractButton* Focused = qobject_cast<QAbstractButton*>(Widget->focusWidget());
    if (Focused && !Focused->isCheckable())
        return Focused->click();
    for (QPushButton* Button : Widget->findChildren<QPushButton*>())
        if (Button->isDefault())
            return Button->click();
}
