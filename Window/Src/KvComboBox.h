#pragma once

#include <QAbstractItemView>
#include <QComboBox>
#include <QKeyEvent>
#include <QWheelEvent>
#include "KvLists.h"
#include "KvNative.h"

// A combo box that reports only rows picked in the open list. QComboBox also emits "activated" for the mouse wheel, for
// arrow keys in a closed list, and for a typed text that is in the list.
class FNativeComboBox : public QComboBox
{
public:
    explicit FNativeComboBox(QWidget* Parent) : QComboBox(Parent)
    {
        connect(this, &QComboBox::activated, this,
                [this]
                {
                    if (IsPicking)
                        OnPick();
                });
    }

    std::function<void()> OnPick;

protected:
    void hidePopup() override
    {
        // If the user has picked a row in the open list, the toolkit closes the list and then reports the
        // row. IsPicking marks this report as the user's choice.
        IsPicking = 1;
        QComboBox::hidePopup();
        QMetaObject::invokeMethod(
            this, [this] { IsPicking = 0; }, Qt::QueuedConnection);
    }
    void wheelEvent(QWheelEvent* Event) override { Event->ignore(); }
    void keyPressEvent(QKeyEvent* Event) override
    {
        if (isEditable())
            return HandleFieldKey(Event);
        // While the list is closed, the toolkit would let letters and arrow keys change the row in the field.
        // The program wouldn't notice, because this class reports only rows that the user picks in the open
        // list. So these keys open the list first.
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
            // If Enter isn't accepted here, it presses the dialog's default button.
            return Event->setAccepted(IsUsed);
        }
        const INT Step = Event->key() == Qt::Key_Up ? -1 : Event->key() == Qt::Key_Down ? 1 : 0;
        if (!Step || Event->modifiers() & Qt::AltModifier)
            return QComboBox::keyPressEvent(Event);
        const INT Row = currentIndex() == INDEX_NONE && Step < 0 ? count() - 1 : currentIndex() + Step;
        if (Row >= 0 && Row < count())
            // An arrow key only puts the text of another row into the field. The program is notified when the
            // user presses Enter.
            setCurrentIndex(Row);
    }

    UBOOL IsPicking = 0;
};
