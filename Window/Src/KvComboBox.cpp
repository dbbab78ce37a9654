#include <QAbstractItemView>
#include <QComboBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QWheelEvent>
#include "KvConnect.h"
#include "KvLists.h"

// The toolkit's own says "activated" for the wheel, for arrow keys in a closed list, and for a typed text that is in the
// list, when Enter is pressed or the focus goes. Only a row that was picked in the open list is the user's choice here.
class FNativeComboBox : public QComboBox
{
public:
    using QComboBox::QComboBox;
    UBOOL IsPicking() const { return bPicking; }

protected:
    void hidePopup() override
    {
        bPicking = 1; // the toolkit tells of the choice right after this
        QComboBox::hidePopup();
        QMetaObject::invokeMethod(
            this, [this] { bPicking = 0; }, Qt::QueuedConnection);
    }
    void wheelEvent(QWheelEvent* Event) override { Event->ignore(); }
    void keyPressEvent(QKeyEvent* Event) override
    {
        if (isEditable())
            return HandleFieldKey(Event);
        // Keys that choose a row open the list first, so that nothing is shown that wasn't picked.
        const bool IsLetter = !Event->text().isEmpty() && Event->text()[0].isPrint() &&
                              !(Event->modifiers() & (Qt::ControlModifier | Qt::AltModifier));
        if (!IsLetter && Event->key() != Qt::Key_Up && Event->key() != Qt::Key_Down)
            return Event->ignore();
        showPopup();
        if (IsLetter && Event->key() != Qt::Key_Space)
            view()->keyboardSearch(Event->text());
    }

private:
    void HandleFieldKey(QKeyEvent* Event)
    {
        if (Event->key() == Qt::Key_Return || Event->key() == Qt::Key_Enter)
        {
            const WComboBox* Box = static_cast<WComboBox*>(FNative::Find(this));
            const bool IsUsed = Box && Box->EnterDelegate;
            QComboBox::keyPressEvent(Event);
            return Event->setAccepted(IsUsed); // else it is meant for the dialog's button
        }
        const INT Step = Event->key() == Qt::Key_Up ? -1 : Event->key() == Qt::Key_Down ? 1 : 0;
        if (!Step || Event->modifiers() & Qt::AltModifier)
            return QComboBox::keyPressEvent(Event);
        const INT Row = currentIndex() == INDEX_NONE && Step < 0 ? count() - 1 : currentIndex() + Step;
        if (Row >= 0 && Row < count())
            setCurrentIndex(Row); // shows its text, for Enter
    }

    UBOOL bPicking = 0;
};

void* WComboBox::CreateNative(void* Parent, DWORD Style)
{
    FNativeComboBox* Box = new FNativeComboBox(AsParent(Parent));
    Box->setEditable(Style & COMBO_Editable);
    Box->setCompleter(nullptr); // it changes what is typed
    Box->setInsertPolicy(QComboBox::NoInsert);
    Box->setProperty("Sorted", bool(Style & LIST_Sorted));
    Box->setFocusPolicy(Style & COMBO_Editable ? Qt::StrongFocus
                                               : Qt::TabFocus); // a click leaves the keys to the view
    const auto Choose = [](WWindow& Window)
    {
        const FDelegate Handler = static_cast<WComboBox&>(Window).SelectionChangeDelegate;
        Handler();
    };
    QObject::connect(Box, &QComboBox::activated, Box,
                     [=]
                     {
                         if (Box->IsPicking())
                             FNative::Dispatch(Box, 0, Choose);
                     });
    if (Box->lineEdit())
        ConnectAs(Box, Box->lineEdit(), &QLineEdit::returnPressed, &WComboBox::EnterDelegate);
    return Box;
}

// Changes the list, and leaves alone what is typed.
template<class T>
static void ChangeList(const TQuietWidget<QComboBox>& Box, T Change)
{
    const QString Typed = Box->currentText();
    Change();
    if (Box->isEditable())
        Box->setEditText(Typed);
}

INT WComboBox::AddString(const TCHAR* Text)
{
    const TQuietWidget<QComboBox> Box(*this);
    if (!Box)
        return INDEX_NONE;
    const QString Added = ToNativeText(Text);
    INT Index = Box->count();
    while (Box->property("Sorted").toBool() && Index &&
           Box->itemText(Index - 1).compare(Added, Qt::CaseInsensitive) > 0)
        Index--;
    ChangeList(Box, [&] { Box->insertItem(Index, Added); });
    return Index;
}

void WComboBox::Empty()
{
    if (const TQuietWidget<QComboBox> Box(*this); Box)
        ChangeList(Box, [&] { Box->clear(); });
}

INT WComboBox::GetCount()
{
    const TQuietWidget<QComboBox> Box(*this);
    return Box ? Box->count() : 0;
}

FString WComboBox::GetString(INT Index)
{
    const TQuietWidget<QComboBox> Box(*this);
    return Box ? FromNativeText(Box->itemText(Index)) : FString();
}

INT WComboBox::FindString(const TCHAR* Start)
{
    const TQuietWidget<QComboBox> Box(*this);
    return Box ? Box->findText(ToNativeText(Start), Qt::MatchStartsWith) : INDEX_NONE;
}

INT WComboBox::FindStringExact(const TCHAR* Text)
{
    const TQuietWidget<QComboBox> Box(*this);
    return Box ? Box->findText(ToNativeText(Text), Qt::MatchFixedString) : INDEX_NONE;
}

INT WComboBox::GetCurrent()
{
    const TQuietWidget<QComboBox> Box(*this);
    return Box ? Box->currentIndex() : INDEX_NONE;
}

void WComboBox::SetCurrent(INT Index)
{
    if (const TQuietWidget<QComboBox> Box(*this); Box)
        Box->setCurrentIndex(Index);
}
