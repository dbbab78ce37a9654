/*
 * Implements combo boxes on top of FNativeComboBox, which decides which of the user's actions
 * count as picking a row. The style given at creation determines whether there is a text field and
 * whether the list is sorted. Changes to the list go through ChangeList, so that they don't
 * disturb what the user has typed.
 */
#include <QLineEdit>
#include "KvComboBox.h"
#include "KvConnect.h"
#include "KvLists.h"

void* WComboBox::CreateNative(void* Parent, DWORD Style)
{
    FNativeComboBox* Box = new FNativeComboBox(AsParent(Parent));
    Box->setEditable(Style & COMBO_Editable);
    if (Box->isEditable())
        Box->setCompleter(nullptr); // turns off automatic completion, which would change the typed text
    // Otherwise, Enter in an editable box would add the typed text to the list.
    Box->setInsertPolicy(QComboBox::NoInsert);
    // AddString reads this property to find the place of a new row.
    Box->setProperty("Sorted", bool(Style & LIST_Sorted));
    // A click gives focus only to editable boxes.
    Box->setFocusPolicy(Style & COMBO_Editable ? Qt::StrongFocus : Qt::TabFocus);
    Box->OnPick = [=] { CallDelegate(Box, &WComboBox::SelectionChangeDelegate); };
    if (Box->lineEdit())
        ConnectSubWidget(Box, Box->lineEdit(), &QLineEdit::returnPressed, &WComboBox::EnterDelegate);
    return Box;
}

// Changes the list without changing the text in an editable field.
template<class T>
static void ChangeList(const TSignalBlockedWidget<QComboBox>& Box, T Change)
{
    // Qt makes the first row of an empty list current, which would put its text into the field,
    // and clearing the list would empty the field.
    const QString Typed = Box->currentText();
    Change();
    if (Box->isEditable())
        Box->setEditText(Typed);
}

INT WComboBox::AddString(const TCHAR* Text)
{
    const TSignalBlockedWidget<QComboBox> Box(*this);
    if (!Box)
        return INDEX_NONE;
    const QString Added = ToNativeText(Text);
    INT Index = Box->count();
    // Searches backwards for the last row that isn't greater. With "Alpha" and "Gamma" in the
    // list, "beta" passes "Gamma" and gets index 1. Equal texts go behind the existing ones, and
    // an unsorted box appends.
    while (Box->property("Sorted").toBool() && Index &&
           Box->itemText(Index - 1).compare(Added, Qt::CaseInsensitive) > 0)
        Index--;
    ChangeList(Box, [&] { Box->insertItem(Index, Added); });
    return Index;
}

void WComboBox::Empty()
{
    if (const TSignalBlockedWidget<QComboBox> Box(*this); Box)
        ChangeList(Box, [&] { Box->clear(); });
}

INT WComboBox::GetCount()
{
    const TSignalBlockedWidget<QComboBox> Box(*this);
    return Box ? Box->count() : 0;
}

FString WComboBox::GetString(INT Index)
{
    const TSignalBlockedWidget<QComboBox> Box(*this);
    return Box ? FromNativeText(Box->itemText(Index)) : FString();
}

INT WComboBox::FindString(const TCHAR* Start)
{
    const TSignalBlockedWidget<QComboBox> Box(*this);
    // Ignores case, as the flag for case-sensitive matching isn't given: "ga" finds "Gamma".
    return Box ? Box->findText(ToNativeText(Start), Qt::MatchStartsWith) : INDEX_NONE;
}

INT WComboBox::FindStringExact(const TCHAR* Text)
{
    const TSignalBlockedWidget<QComboBox> Box(*this);
    // Compares whole texts but ignores case: "GAMMA" finds "Gamma", while "Gam" doesn't.
    return Box ? Box->findText(ToNativeText(Text), Qt::MatchFixedString) : INDEX_NONE;
}

INT WComboBox::GetCurrent()
{
    const TSignalBlockedWidget<QComboBox> Box(*this);
    // In an editable box, the field can hold a typed text that differs from this row.
    return Box ? Box->currentIndex() : INDEX_NONE;
}

void WComboBox::SetCurrent(INT Index)
{
    if (const TSignalBlockedWidget<QComboBox> Box(*this); Box)
        Box->setCurrentIndex(Index);
}

void WComboBox::SelectText()
{
    const TSignalBlockedWidget<QComboBox> Box(*this);
    if (Box && Box->lineEdit())
        Box->lineEdit()->selectAll();
}
