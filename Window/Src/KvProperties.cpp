#include <QAbstractItemModel>
#include <QCoreApplication>
#include <QHeaderView>
#include <QLineEdit>
#include <QScrollBar>
#include <QSet>
#include <QStyledItemDelegate>
#include <QTimer>
#include <QToolButton>
#include <QToolTip>
#include <QTreeView>
#include <QVBoxLayout>
#include "KvComboBox.h"
#include "KvControls.h"
#include "KvNative.h"
#include "KvProperties.h"

// ---- Data model of the property list -----------------------------------------------------------------------

class FPropertyModel : public QAbstractItemModel
{
public:
    explicit FPropertyModel(WProperties& InWindow) : Window(InWindow) {}

    FTreeItem* ToItem(const QModelIndex& Index) const
    {
        return Index.isValid() ? static_cast<FTreeItem*>(Index.internalPointer()) : Window.GetRoot();
    }
    QModelIndex ToIndex(FTreeItem* Item) const
    {
        return Item && Item->Parent ? createIndex(Item->Parent->Children.IndexOf(Item), 0, Item)
                                    : QModelIndex();
    }
    template<class T>
    void Reset(T Change)
    {
        beginResetModel();
        Change();
        endResetModel();
    }

    QModelIndex index(int Row, int Column, const QModelIndex& Parent) const override
    {
        const TArray<FTreeItem*>& Rows = GetRows(Parent);
        return Rows.IsValidIndex(Row) ? createIndex(Row, Column, Rows(Row)) : QModelIndex();
    }
    QModelIndex parent(const QModelIndex& Index) const override { return ToIndex(ToItem(Index)->Parent); }
    int columnCount(const QModelIndex&) const override { return 2; }
    bool hasChildren(const QModelIndex& Parent) const override { return ToItem(Parent)->IsExpandable(); }
    int rowCount(const QModelIndex& Parent) const override { return GetRows(Parent).Num(); }
    QVariant data(const QModelIndex& Index, int Role) const override
    {
        const FTreeItem* Item = ToItem(Index);
        if (Role != Qt::DisplayRole && Role != Qt::EditRole)
            return QVariant();
        return ToNativeText(Index.column() ? *Item->GetText() : *Item->Caption);
    }
    bool setData(const QModelIndex& Index, const QVariant& Value, int Role) override
    {
        FTreeItem* Item = ToItem(Index);
        FNative::CatchErrors([&] { ShowFault(Item->SetText(*FromNativeText(Value.toString()))); });
        return true;
    }
    Qt::ItemFlags flags(const QModelIndex& Index) const override
    {
        const bool IsEditable = Index.column() && ToItem(Index)->IsEditable();
        return QAbstractItemModel::flags(Index) | (IsEditable ? Qt::ItemIsEditable : Qt::NoItemFlags);
    }
    QModelIndex buddy(const QModelIndex& Index) const override // a click on a property's name edits its value
    {
        return Index.siblingAtColumn(1);
    }

private:
    // Shows why a typed text was refused, at the mouse: a message box would interrupt the click that ended the typing.
    // The tool tip comes later, because the end of that click would hide it.
    static void ShowFault(const FString& Fault)
    {
        constexpr int Delay = 300; // milliseconds
        if (Fault)
            QTimer::singleShot(Delay,
                               [Text = ToNativeText(*Fault)] { QToolTip::showText(QCursor::pos(), Text); });
    }
    const TArray<FTreeItem*>& GetRows(const QModelIndex& Parent) const
    {
        FTreeItem* Item = ToItem(Parent);
        FNative::CatchErrors([=] { Item->Expand(); });
        return Item->Children;
    }

    WProperties& Window;
};

// ---- Fields for editing values -----------------------------------------------------------------------------

// Two buttons in the text field of a property that refers to an object. The first opens the browser for such
// objects. The second enters the object that is selected in the browser.
class FObjectButtons : public QWidget
{
public:
    FObjectButtons(QLineEdit* InField, const std::function<void(const TCHAR* Command)>& Ask)
        : QWidget(InField)
        , Field(InField)
    {
        struct FButton
        {
            const TCHAR *Text, *ToolTip, *Command;
        };
        static constexpr FButton Buttons[] = {
            {TEXT("\u2026"), TEXT("Browse"), TEXT("BROWSECLASS")},
            {TEXT("\u2190"), TEXT("Use what the browser has selected"), TEXT("USECURRENT")}};
        QHBoxLayout* Layout = new QHBoxLayout(this);
        Layout->setContentsMargins({});
        Layout->setSpacing(0);
        for (const FButton& Each : Buttons)
        {
            QToolButton* Button = new QToolButton;
            Button->setText(ToNativeText(Each.Text));
            Button->setToolTip(ToNativeText(Each.ToolTip));
            Button->setFocusPolicy(Qt::NoFocus);
            Button->setCursor(Qt::ArrowCursor);
            Layout->addWidget(Button);
            connect(Button, &QToolButton::clicked, this, [=, Command = Each.Command] { Ask(Command); });
        }
        Field->setTextMargins(0, 0, sizeHint().width(), 0);
        Field->installEventFilter(this);
    }

protected:
    bool eventFilter(QObject*, QEvent* Event) override
    {
        if (Event->type() == QEvent::Resize)
            setGeometry(Field->width() - sizeHint().width(), 0, sizeHint().width(), Field->height());
        return false;
    }

private:
    QLineEdit* const Field;
};

// Creates the fields in which values are edited. Applies a text only if it was typed, and a choice only if it
// was picked. So viewing a row never changes anything, even if the objects have different values.
class FPropertyDelegate : public QStyledItemDelegate
{
public:
    explicit FPropertyDelegate(QTreeView* InTree) : QStyledItemDelegate(InTree), Tree(InTree) {}

    QWidget* GetField() const { return Field; }
    void Submit()
    {
        if (QWidget* Open = std::exchange(Field, nullptr))
        {
            Q_EMIT commitData(Open);
            Q_EMIT closeEditor(Open);
        }
    }

    QWidget* createEditor(QWidget* Parent, const QStyleOptionViewItem&,
                          const QModelIndex& Index) const override
    {
        const FTreeItem& Item = *static_cast<FTreeItem*>(Index.internalPointer());
        const TArray<FString> Choices = Item.GetChoices();
        Field = Choices.Num() ? CreateChoice(Parent, Choices) : CreateText(Parent, Item);
        return Field;
    }
    void destroyEditor(QWidget* Editor, const QModelIndex& Index) const override
    {
        if (Field == Editor)
            Field = nullptr;
        QStyledItemDelegate::destroyEditor(Editor, Index);
    }
    void setEditorData(QWidget* Editor, const QModelIndex& Index) const override
    {
        const QString Text = Index.data(Qt::EditRole).toString();
        if (QComboBox* Box = qobject_cast<QComboBox*>(Editor))
            Box->setCurrentIndex(Box->findText(Text));
        else
            static_cast<QLineEdit*>(Editor)->setText(Text);
    }
    void setModelData(QWidget* Editor, QAbstractItemModel* Model, const QModelIndex& Index) const override
    {
        const QComboBox* Box = qobject_cast<QComboBox*>(Editor);
        const QLineEdit* Line = qobject_cast<QLineEdit*>(Editor);
        if (Box ? Box->property("Picked").toBool() : Line->isModified())
            Model->setData(Index, Box ? Box->currentText() : Line->text());
    }

protected:
    // The up and down keys move between rows, also in fields with choices. Letters open the list of choices.
    bool eventFilter(QObject* Editor, QEvent* Event) override
    {
        const QKeyEvent* Key = Event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(Event) : nullptr;
        if (!Key || !qobject_cast<QComboBox*>(Editor) || Key->modifiers() & Qt::AltModifier ||
            (Key->key() != Qt::Key_Up && Key->key() != Qt::Key_Down))
            return QStyledItemDelegate::eventFilter(Editor, Event);
        QCoreApplication::sendEvent(Tree, Event);
        return true;
    }

private:
    QWidget* CreateText(QWidget* Parent, const FTreeItem& Item) const
    {
        QLineEdit* Line = new QLineEdit(Parent);
        Line->setFrame(false);
        if (Item.Window->NotifyHook && Item.GetObjectClass().Len())
            new FObjectButtons(Line,
                               [Line, &Item](const TCHAR* Command)
                               {
                                   Line->setText(ToNativeText(*Item.GetText()));
                                   FNative::CatchErrors([&] { Item.Window->AskForObject(Item, Command); });
                               });
        return Line;
    }
    QWidget* CreateChoice(QWidget* Parent, const TArray<FString>& Choices) const
    {
        FNativeComboBox* Box = new FNativeComboBox(Parent);
        for (const FString& Choice : Choices)
            Box->addItem(ToNativeText(*Choice));
        Box->OnPick = [=, this]
        {
            Box->setProperty("Picked", true);
            const_cast<FPropertyDelegate*>(this)->Submit();
        };
        return Box;
    }

    QTreeView* const Tree;
    mutable QWidget* Field = nullptr; // the field in which the user is editing a value, or null
};

// ---- Property list -----------------------------------------------------------------------------------------

class FNativeProperties : public FNativeWindow
{
public:
    FNativeProperties(WProperties& Properties, QWidget* Parent, DWORD Style)
        : FNativeWindow(Parent, Style)
        , Model(Properties)
        , Tree(new QTreeView)
        , Delegate(new FPropertyDelegate(Tree))
    {
        QVBoxLayout* Layout = new QVBoxLayout(this);
        Layout->setContentsMargins({});
        Layout->addWidget(Tree);
        Tree->setModel(&Model);
        Tree->setItemDelegate(Delegate);
        Tree->setEditTriggers(QAbstractItemView::CurrentChanged | QAbstractItemView::EditKeyPressed |
                              QAbstractItemView::AnyKeyPressed);
        connect(Tree, &QTreeView::clicked, this, &FNativeProperties::Edit);
        connect(Tree, &QTreeView::expanded, this,
                [this](const QModelIndex& Row) { OpenRows.insert(GetPath(Row)); });
        connect(Tree, &QTreeView::collapsed, this,
                [this](const QModelIndex& Row) { OpenRows.remove(GetPath(Row)); });
        Tree->setAlternatingRowColors(true);
        Tree->setHeaderHidden(true);
        Tree->header()->setSectionResizeMode(QHeaderView::Stretch);
        setFocusProxy(Tree);
    }
    ~FNativeProperties() override { Detach(); }
    // Removes the tree's data model, because it refers to rows that are being deleted.
    void Detach() override { Tree->setModel(nullptr); }

    void Submit() { Delegate->Submit(); }

    // Calls the function Change, which can delete and create rows of the property list. Then restores the
    // scroll position, the selection and the expanded rows. Because the rows can be new objects, finds them
    // by their captions.
    template<class T>
    void Reset(T Change)
    {
        const QModelIndex Current = Tree->currentIndex();
        const FString CurrentPath = Model.ToItem(Current)->GetPath();
        const FString TopPath = Model.ToItem(Tree->indexAt({}))->GetPath();
        const INT Column = Current.column(), Scrolled = Tree->verticalScrollBar()->value();
        const UBOOL IsEditing = Delegate->GetField() != nullptr;
        const QLineEdit* Line = qobject_cast<QLineEdit*>(Delegate->GetField());
        const QString Typed = Line && Line->isModified() ? Line->text() : QString();

        Model.Reset(Change);
        OpenRowsBelow({});
        const auto Triggers = Tree->editTriggers();
        // Turns off automatic editing and scrolling for a moment. Otherwise selecting a row would take the
        // focus and expand the row's parents.
        Tree->setEditTriggers(QAbstractItemView::NoEditTriggers);
        Tree->setAutoScroll(false);
        const QModelIndex Selected = FindRow(CurrentPath).siblingAtColumn(Column);
        Tree->setCurrentIndex(Selected);
        Tree->setEditTriggers(Triggers);
        Tree->setAutoScroll(true);
        Tree->verticalScrollBar()->setValue(Scrolled);
        if (const QModelIndex Top = FindRow(TopPath); Top.isValid())
            Tree->scrollTo(Top, QAbstractItemView::PositionAtTop);

        if (IsEditing && Selected.isValid())
            ResumeEditing(Selected, Typed);
    }

protected:
    // Receives keys that the value field doesn't use. Applies typed text before the main window gets the key
    // and runs its command.
    void keyPressEvent(QKeyEvent* Event) override
    {
        const QLineEdit* Line = qobject_cast<QLineEdit*>(Delegate->GetField());
        if (Line && Line->isModified() && FNative::IsCommandKey(*Event))
            Submit();
        FNativeWindow::keyPressEvent(Event);
    }

private:
    QString GetPath(const QModelIndex& Row) const { return ToNativeText(*Model.ToItem(Row)->GetPath()); }
    void OpenRowsBelow(const QModelIndex& Parent)
    {
        for (int i = 0; i < Model.rowCount(Parent); i++)
        {
            const QModelIndex Row = Model.index(i, 0, Parent);
            if (!OpenRows.contains(GetPath(Row)))
                continue;
            Tree->expand(Row);
            OpenRowsBelow(Row);
        }
    }
    QModelIndex FindRow(const FString& Path) const { return Model.ToIndex(Model.ToItem({})->FindRow(*Path)); }
    void Edit(const QModelIndex& Row)
    {
        if (!Delegate->GetField() && Model.flags(Model.buddy(Row)) & Qt::ItemIsEditable)
            Tree->edit(Row);
    }
    void ResumeEditing(const QModelIndex& Row, const QString& Typed)
    {
        Edit(Row);
        QLineEdit* Line = qobject_cast<QLineEdit*>(Delegate->GetField());
        if (Line && !Typed.isNull())
            Line->insert(Typed); // replaces the selected text
    }

    FPropertyModel Model;
    QTreeView* const Tree;
    FPropertyDelegate* const Delegate;
    // The rows that the user has opened, in any property window. They are also open in the next window, and are
    // remembered while a list shows objects that don't have them.
    static inline QSet<QString> OpenRows;
};

// ---- Property windows --------------------------------------------------------------------------------------

static INT RunningEdits = 0;
// The property window in which the user last pressed a button to choose an object for a property, for example
// in a browser. AssignChosenObject passes the chosen object to this window.
static FWindowHandle AskingWindow = 0;

static FNativeProperties* GetNative(const WProperties& Window)
{
    return static_cast<FNativeProperties*>(FNative::Get(Window));
}

void* WProperties::CreateNative(void* Parent, DWORD Style)
{
    return new FNativeProperties(*this, static_cast<QWidget*>(Parent), Style);
}

void WProperties::OpenWindow(FWindowHandle ParentWindow)
{
    guard(WProperties::OpenWindow);
    PerformCreateWindowEx(*Title, WS_Tool, WINDOW_DefaultPosition, WINDOW_DefaultPosition, 400, 500,
                          ParentWindow);
    LoadPlacement();
    IsAutoDeleted = 1;
    ForceRefresh();
    unguard;
}

void WProperties::OpenChildWindow(INT ControlId)
{
    guard(WProperties::OpenChildWindow);
    WControl* Placeholder = OwnerWindow->GetControl(ControlId);
    checkthat(Placeholder);
    const FWindowRect Rect = Placeholder->GetWindowRect();
    Placeholder->Show(0);
    PerformCreateWindowEx(*Title, WS_Child | WS_Visible, Rect.X, Rect.Y, Rect.XL, Rect.YL, OwnerWindow->hWnd);
    ForceRefresh();
    unguard;
}

void WProperties::Serialize(FArchive& Ar)
{
    WWindow::Serialize(Ar);
    GetRoot()->Serialize(Ar);
}

void WProperties::OnDestroy()
{
    SendToControl();
    if (IsAutoDeleted)
        SavePlacement();
}

// ---- Refreshing the property list --------------------------------------------------------------------------

void WProperties::ForceRefresh()
{
    if (!hWnd || RunningEdits) // FEditScope refreshes the window after the change
        return;
    GetNative(*this)->Reset([this] { GetRoot()->Empty(); });
    if (!Title.Len())
        ShowObjects();
}

void WProperties::ShowObjects()
{
    const TArray<UObject*>& Objects = GetRoot()->GetObjects();
    const FString First = Objects.Num() ? Objects(0)->GetName() : TEXT("");
    SetText(Objects.Num() < 2 ? *First : *FString::Printf(TEXT("%s and %i more"), *First, Objects.Num() - 1));
}

void WProperties::ResizeList()
{
    if (hWnd)
        GetNative(*this)->Reset([] {});
}

// ---- Applying changes --------------------------------------------------------------------------------------

WProperties::FEditScope::FEditScope()
{
    RunningEdits++;
}

WProperties::FEditScope::~FEditScope()
{
    if (--RunningEdits)
        return;
    for (WWindow* Window : _Windows)
        if (dynamic_cast<WProperties*>(Window))
            PostCommand(Window->hWnd, 0);
}

void WProperties::SendToControl()
{
    if (hWnd)
        GetNative(*this)->Submit();
    FNative::ThrowCaughtError();
}

void WProperties::AskForObject(const FTreeItem& Row, const TCHAR* Command)
{
    guard(WProperties::AskForObject);
    AskingWindow = hWnd;
    AskingRow = Row.GetPath();
    NotifyHook->NotifyExec(this, *FString::Printf(TEXT("%s CLASS=%s"), Command, *Row.GetObjectClass()));
    unguard;
}

void WProperties::AssignChosenObject(const TCHAR* Name)
{
    guard(WProperties::AssignChosenObject);
    WProperties* Window = static_cast<WProperties*>(Find(AskingWindow));
    if (FTreeItem* Row = Window ? Window->GetRoot()->FindRow(*Window->AskingRow) : nullptr)
        Row->SetText(Name);
    unguard;
}

// ---- Object property windows -------------------------------------------------------------------------------

WObjectProperties::WObjectProperties(FName InPersistentName, DWORD InPropertyFlags, const TCHAR* InTitle,
                                     WWindow* InOwnerWindow, UBOOL InByCategory, FName InCategory)
    : WProperties(InPersistentName, InOwnerWindow)
    , Root(this, nullptr, TEXT(""), InByCategory, InCategory)
{
    Title = InTitle;
    PropertyFlags = InPropertyFlags;
}
