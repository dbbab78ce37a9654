/*
 * Implements list boxes on top of QListWidget, where a row's index is its current position in the
 * widget. CreateNative builds the widget and connects its signals to the delegates; the other
 * methods fetch the widget anew at each call and fall back to a neutral result, such as 0,
 * INDEX_NONE or an empty string, if there is none. A plain list keeps one integer per row under
 * Qt::UserRole, while a list with check marks uses the check state as that integer.
 */
#include <QListWidget>
#include "KvConnect.h"
#include "KvLists.h"

// Sorts rows without regard to letter case.
class FListRow : public QListWidgetItem
{
public:
    using QListWidgetItem::QListWidgetItem;
    // The widget calls this to order its rows when sorting is enabled. "apple" and "Apple" compare
    // as 0, so neither comes before the other.
    bool operator<(const QListWidgetItem& Other) const override
    {
        return text().compare(Other.text(), Qt::CaseInsensitive) < 0;
    }
};

void* WListBox::CreateNative(void* Parent, DWORD Style)
{
    QListWidget* List = new QListWidget(AsParent(Parent));
    List->setUniformItemSizes(true);
    List->setSortingEnabled(Style & LIST_Sorted);
    List->setSelectionMode(Style & LIST_MultiSelect ? QListWidget::ExtendedSelection
                                                    : QListWidget::SingleSelection);
    // The rows fill one column from top to bottom and continue in the next. Adjust repeats this
    // layout whenever the list is resized.
    if (Style & LIST_Columns)
    {
        List->setWrapping(true);
        List->setResizeMode(QListView::Adjust);
    }
    Connect(List, &QListWidget::itemSelectionChanged, &WListBox::SelectionChangeDelegate);
    Connect(List, &QListWidget::itemDoubleClicked, &WListBox::DoubleClickDelegate);
    return List;
}

// Functions for the rows of a list box

INT WListBox::AddString(const TCHAR* Text)
{
    const TSignalBlockedWidget<QListWidget> List(*this);
    if (!List)
        return INDEX_NONE;
    // Must be an FListRow, because a plain item would sort with regard to case. The list owns the
    // row once it is added.
    QListWidgetItem* Row = new FListRow(ToNativeText(Text));
    List->addItem(Row);
    // Asks for the position after the insertion, because a sorted list can put the row anywhere:
    // "b" added to "a" and "c" gets index 1.
    const INT Index = List->row(Row);
    SetItemData(Index, 0);
    return Index;
}

void WListBox::Empty()
{
    if (const TSignalBlockedWidget<QListWidget> List(*this); List)
        List->clear();
}

INT WListBox::GetCount()
{
    const TSignalBlockedWidget<QListWidget> List(*this);
    return List ? List->count() : 0;
}

// Returns null both without a widget and for an index out of range, such as INDEX_NONE, so callers
// need only one test.
static QListWidgetItem* GetRow(const TSignalBlockedWidget<QListWidget>& List, INT Index)
{
    return List ? List->item(Index) : nullptr;
}

FString WListBox::GetString(INT Index)
{
    const QListWidgetItem* Row = GetRow(TSignalBlockedWidget<QListWidget>(*this), Index);
    return Row ? FromNativeText(Row->text()) : FString();
}

// Searches from the first row on and returns the first match.
static INT FindRow(const TSignalBlockedWidget<QListWidget>& List, const TCHAR* Text, Qt::MatchFlag How)
{
    const auto Found = List ? List->findItems(ToNativeText(Text), How) : QList<QListWidgetItem*>();
    return Found.isEmpty() ? INDEX_NONE : List->row(Found[0]);
}

INT WListBox::FindString(const TCHAR* Start)
{
    return FindRow(TSignalBlockedWidget<QListWidget>(*this), Start, Qt::MatchStartsWith);
}

// Only the length must match exactly, not the case: "map" finds "Map" but not "Maps".
INT WListBox::FindStringExact(const TCHAR* Text)
{
    return FindRow(TSignalBlockedWidget<QListWidget>(*this), Text, Qt::MatchFixedString);
}

INT WListBox::GetItemData(INT Index)
{
    const QListWidgetItem* Row = GetRow(TSignalBlockedWidget<QListWidget>(*this), Index);
    return Row ? Row->data(Qt::UserRole).toInt() : 0;
}

void WListBox::SetItemData(INT Index, INT Value)
{
    const TSignalBlockedWidget<QListWidget> List(*this);
    if (QListWidgetItem* Row = GetRow(List, Index))
        Row->setData(Qt::UserRole, Value);
}

// Functions for the selection of a list box

INT WListBox::GetCurrent()
{
    const TSignalBlockedWidget<QListWidget> List(*this);
    return List ? List->currentRow() : INDEX_NONE;
}

// Replaces the whole selection, even in a list that allows several selected rows.
void WListBox::SetCurrent(INT Index)
{
    const TSignalBlockedWidget<QListWidget> List(*this);
    if (!List)
        return;
    List->setCurrentRow(Index, QItemSelectionModel::ClearAndSelect);
    if (const QListWidgetItem* Row = List->currentItem())
        List->scrollToItem(Row);
}

// Returns the indices in ascending order.
TArray<INT> WListBox::GetSelectedItems()
{
    TArray<INT> Result;
    const TSignalBlockedWidget<QListWidget> List(*this);
    for (INT i = 0; List && i < List->count(); i++)
        if (List->item(i)->isSelected())
            Result.AddItem(i);
    return Result;
}

INT WListBox::GetSelectedCount()
{
    return GetSelectedItems().Num();
}

// Gives all rows the same cell: a font height of 16 results in cells 20 pixels high.
void WListBox::SetColumnWidth(INT Pixels)
{
    if (const TSignalBlockedWidget<QListWidget> List(*this); List)
        List->setGridSize(QSize(Pixels, List->fontMetrics().height() + 4));
}

// Functions of lists with check marks

WCheckListBox::WCheckListBox(WWindow* InOwner, INT InId, FDelegate InCheckDelegate)
    : WListBox(InOwner, InId)
    , CheckDelegate(InCheckDelegate ? InCheckDelegate : FDelegate(this, &WCheckListBox::NotifyOwner))
{
}

// The default for CheckDelegate. The owner's OnCommand runs before this returns, and can read
// ControlId with GetCommandValue.
void WCheckListBox::NotifyOwner()
{
    if (OwnerWindow)
        SendCommand(OwnerWindow->hWnd, WC_CheckMark, ControlId);
}

void* WCheckListBox::CreateNative(void* Parent, DWORD Style)
{
    QListWidget* List = static_cast<QListWidget*>(WListBox::CreateNative(Parent, Style));
    // Qt emits itemChanged for any change to a row's data, not just for its check mark.
    Connect(List, &QListWidget::itemChanged, &WCheckListBox::CheckDelegate);
    return List;
}

INT WCheckListBox::GetItemData(INT Index)
{
    const QListWidgetItem* Row = GetRow(TSignalBlockedWidget<QListWidget>(*this), Index);
    return Row && Row->checkState() == Qt::Checked;
}

// Any value but 0 sets the mark, so 5 is read back as 1. Qt draws a check box only for rows that
// have a check state, so unmarked rows need Unchecked to be set, too.
void WCheckListBox::SetItemData(INT Index, INT Value)
{
    const TSignalBlockedWidget<QListWidget> List(*this);
    if (QListWidgetItem* Row = GetRow(List, Index))
        Row->setCheckState(Value ? Qt::Checked : Qt::Unchecked);
}
