#include <QContextMenuEvent>
#include <QMenu>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QSyntaxHighlighter>
#include <deque>
#include "KvConnect.h"
#include "KvRichEdit.h"

class FLineColorer : public QSyntaxHighlighter
{
public:
    FLineColorer(QTextDocument* Document, FColorLine InColorLine)
        : QSyntaxHighlighter(Document)
        , ColorLine(std::move(InColorLine))
    {
    }

protected:
    void highlightBlock(const QString& Text) override
    {
        const auto Paint = [this](INT Start, INT Length, DWORD Color, UBOOL Bold)
        {
            QTextCharFormat Format;
            Format.setForeground(ToNativeColor(Color));
            if (Bold)
                Format.setFontWeight(QFont::Bold);
            setFormat(Start, Length, Format);
        };
        const TCHAR* Line = reinterpret_cast<const TCHAR*>(Text.utf16());
        FNative::CatchErrors([&]
                             { setCurrentBlockState(ColorLine(Line, Max(previousBlockState(), 0), Paint)); });
    }

private:
    const FColorLine ColorLine;
};

class FNativeTextEdit : public QPlainTextEdit
{
public:
    explicit FNativeTextEdit(QWidget* Parent) : QPlainTextEdit(Parent)
    {
        setLineWrapMode(NoWrap);
        setFont(GetNativeFont(FONT_Fixed));
        setTabStopDistance(4 * QFontMetricsF(font()).horizontalAdvance(u' '));
        connect(document(), &QTextDocument::undoCommandAdded, this, &FNativeTextEdit::RecordUndoStep);
    }

    // Scrolls to a line. Before the text control is first painted, it may not have its final size, and the
    // scroll bar may not reach the line yet. So resizeEvent repeats the scrolling until then.
    void ScrollToLine(INT Line)
    {
        WantedLine = Line;
        verticalScrollBar()->setValue(Line);
    }
    QString GetRawText() const { return document()->toRawText().replace(QChar::ParagraphSeparator, u'\n'); }

    INT MaxCharacters = MAXINT;
    size_t MaxUndoSteps = SIZE_MAX;
    std::unique_ptr<FLineColorer> Colorer;

protected:
    void resizeEvent(QResizeEvent* Event) override
    {
        QPlainTextEdit::resizeEvent(Event);
        if (WantedLine != INDEX_NONE)
            verticalScrollBar()->setValue(WantedLine);
    }
    void paintEvent(QPaintEvent* Event) override
    {
        QPlainTextEdit::paintEvent(Event);
        WantedLine = INDEX_NONE;
    }
    void contextMenuEvent(QContextMenuEvent* Event) override
    {
        QMenu* Menu = createStandardContextMenu(Event->pos());
        if (QAction* Undo = Menu->findChild<QAction*>(QStringLiteral("edit-undo")))
            Undo->setEnabled(Undo->isEnabled() && CanUndo());
        Menu->setAttribute(Qt::WA_DeleteOnClose);
        Menu->popup(Event->globalPos());
    }
    void keyPressEvent(QKeyEvent* Event) override
    {
        if (Event->matches(QKeySequence::Undo) && !CanUndo())
            return;
        const bool IsTyping =
            !Event->text().isEmpty() && (Event->text()[0].isPrint() || Event->key() == Qt::Key_Return);
        if (!IsTyping || GetMaxInsertLength() > 0)
            QPlainTextEdit::keyPressEvent(Event);
    }
    void insertFromMimeData(const QMimeData* Source) override
    {
        if (Source->hasText())
            insertPlainText(Source->text().left(GetMaxInsertLength()));
    }

private:
    INT GetMaxInsertLength() const
    {
        const QTextCursor Cursor = textCursor();
        return Max(MaxCharacters - document()->characterCount() + 1 + Cursor.selectionEnd() -
                       Cursor.selectionStart(),
                   0);
    }

    // Called after each change of the text that can be undone. The user may undo only the last MaxUndoSteps
    // changes, but the toolkit's document has no such limit. So this function records the size of the
    // document's undo stack after each change, and drops the oldest sizes. The first size that is left in
    // UndoStackSizes is the limit: CanUndo refuses to undo more when the stack has shrunk to this size.
    void RecordUndoStep()
    {
        const INT StackSize = document()->availableUndoSteps();
        while (!UndoStackSizes.empty() && UndoStackSizes.back() >= StackSize)
            UndoStackSizes.pop_back(); // removes steps that were undone and can't be redone any more
        UndoStackSizes.push_back(StackSize);
        while (UndoStackSizes.size() > MaxUndoSteps + 1)
            UndoStackSizes.pop_front();
    }
    UBOOL CanUndo() const
    {
        return UndoStackSizes.size() <= MaxUndoSteps ||
               document()->availableUndoSteps() > UndoStackSizes.front();
    }

    // The size of the document's undo stack after each of the last changes, the oldest first. A single change
    // can put several commands on the stack. The user may undo the last MaxUndoSteps changes. The list has
    // one more entry, which is the size of the stack before these changes: undoing must stop there.
    //
    // Example: MaxUndoSteps is 2, and three changes have added 3, 2 and 3 commands. The list is {3, 5, 8}.
    // The user can undo the last two changes, until 3 commands are left.
    std::deque<INT> UndoStackSizes;
    INT WantedLine = INDEX_NONE;
};

static FNativeTextEdit* GetNative(const WRichEdit& Edit)
{
    return static_cast<FNativeTextEdit*>(FNative::Get(Edit));
}

void* WRichEdit::CreateNative(void* Parent, DWORD Style)
{
    FNativeTextEdit* Edit = new FNativeTextEdit(AsParent(Parent));
    Connect(Edit, &QPlainTextEdit::textChanged, &WRichEdit::ChangeDelegate);
    return Edit;
}

// Functions that set and read the text of a source code control

void WRichEdit::StreamTextIn(const TCHAR* Text)
{
    if (const TSignalBlockedWidget<FNativeTextEdit> Edit(*this); Edit)
        Edit->setPlainText(ToNativeText(Text));
}

FString WRichEdit::StreamTextOut()
{
    const FNativeTextEdit* Edit = GetNative(*this);
    return Edit ? FromNativeText(Edit->GetRawText()) : FString();
}

void WRichEdit::SetReadOnly(UBOOL ReadOnly)
{
    if (FNativeTextEdit* Edit = GetNative(*this))
        Edit->setReadOnly(ReadOnly);
}

void WRichEdit::LimitTyping(INT Characters)
{
    if (FNativeTextEdit* Edit = GetNative(*this))
        Edit->MaxCharacters = Characters;
}

void WRichEdit::LimitUndo(INT Steps)
{
    if (FNativeTextEdit* Edit = GetNative(*this))
        Edit->MaxUndoSteps = Steps;
}

void WRichEdit::SetColors(DWORD Text, DWORD Background, FColorLine ColorLine)
{
    FNativeTextEdit* Edit = GetNative(*this);
    if (!Edit)
        return;
    QPalette Palette = Edit->palette();
    Palette.setColor(QPalette::Text, ToNativeColor(Text));
    Palette.setColor(QPalette::Base, ToNativeColor(Background));
    Edit->setPalette(Palette);
    Edit->Colorer = std::make_unique<FLineColorer>(Edit->document(), std::move(ColorLine));
}

// Functions for the selected text, and for searching the text

FTextRange WRichEdit::GetSelection()
{
    const FNativeTextEdit* Edit = GetNative(*this);
    const QTextCursor Cursor = Edit ? Edit->textCursor() : QTextCursor();
    return {Max(Cursor.selectionStart(), 0), Max(Cursor.selectionEnd(), 0)};
}

void WRichEdit::SetSelection(INT Start, INT End)
{
    const TSignalBlockedWidget<FNativeTextEdit> Edit(*this);
    if (!Edit)
        return;
    const INT Last = Edit->document()->characterCount() - 1;
    QTextCursor Cursor = Edit->textCursor();
    Cursor.setPosition(Clamp(Start, 0, Last));
    Cursor.setPosition(End < 0 ? Last : Min(End, Last), QTextCursor::KeepAnchor);
    Edit->setTextCursor(Cursor);
    Edit->ensureCursorVisible();
}

INT WRichEdit::GetTopLine()
{
    const FNativeTextEdit* Edit = GetNative(*this);
    return Edit ? Edit->verticalScrollBar()->value() : 0;
}

void WRichEdit::ScrollToLine(INT Line)
{
    if (FNativeTextEdit* Edit = GetNative(*this))
        Edit->ScrollToLine(Line);
}

UBOOL WRichEdit::FindText(const TCHAR* Text, INT From, INT To, UBOOL MatchCase, FTextRange& Found)
{
    const FNativeTextEdit* Edit = GetNative(*this);
    if (!Edit || !*Text)
        return 0;
    const QString Wanted = ToNativeText(Text);
    const QString All = Edit->GetRawText();
    const qsizetype Start =
        All.indexOf(Wanted, Max(From, 0), MatchCase ? Qt::CaseSensitive : Qt::CaseInsensitive);
    const qsizetype End = Start + Wanted.size();
    if (Start < 0 || (To >= 0 && End > To))
        return 0;
    Found = {INT(Start), INT(End)};
    return 1;
}
