#include <QAbstractItemModel>
#include <QComboBox>
#include <QHeaderView>
#include <QScrollBar>
#include <QStyledItemDelegate>
#include <QTreeView>
#include <QVBoxLayout>
#include "KvControls.h"
#include "KvNative.h"
#include "KvProperties.h"

// ---- What the toolkit sees of the rows ---------------------------------------------------------------------

class FPropertyModel : public QAbstractItemModel
{
public:
    explicit FPropertyModel(WProperties& InWindow) : Window(InWindow) {}

    FTreeItem* ToItem(const QModelIndex& Index) const
    {
        return Index.isValid() ? static_cast<FTreeItem*>(Index.internalPointer()) : Window.GetRoot();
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
        const FTreeItem* Item = ToItem(Parent);
        return Item->Children.IsValidIndex(Row) ? createIndex(Row, Column, Item->Children(Row))
                                                : QModelIndex();
    }
    QModelIndex parent(const QModelIndex& Index) const override
    {
        FTreeItem* Parent = ToItem(Index)->Parent;
        return Parent && Parent->Parent ? createIndex(Parent->Parent->Children.IndexOf(Parent), 0, Parent)
                                        : QModelIndex();
    }
    int columnCount(const QModelIndex&) const override { return 2; }
    bool hasChildren(const QModelIndex& Parent) const override { return ToItem(Parent)->IsExpandable(); }
    int rowCount(const QModelIndex& Parent) const override
    {
        FTreeItem* Item = ToItem(Parent);
        FNative::KeepErrors([=] { Item->Expand(); });
        return Item->Children.Num();
    }
    QVariant data(const QModelIndex& Index, int Role) const override
    {
        const FTreeItem* Item = ToItem(Index);
        if (Role != Qt::DisplayRole && Role != Qt::EditRole)
            return QVariant();
        return ToNativeText(Index.column() ? *Item->GetText() : *Item->Caption);
    }
    Qt::ItemFlags flags(const QModelIndex& Index) const override
    {
        const bool IsEditable = Index.column() && ToItem(Index)->IsEditable();
        return QAbstractItemModel::flags(Index) | (IsEditable ? Qt::ItemIsEditable : Qt::NoItemFlags);
    }
    bool setData(const QModelIndex& Index, const QVariant& Value, int Role) override
    {
        FTreeItem* Item = ToItem(Index);
        const FString Text = FromNativeText(Value.toString());
        if (Text != Item->GetText())
            FNative::KeepErrors([&] { Item->SetText(*Text); });
        return true;
    }
    QVariant headerData(int, Qt::Orientation, int) const override { return QVariant(); }

private:
    WProperties& Window;
};

// Offers the texts that a value can have.
class FPropertyDelegate : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QWidget* createEditor(QWidget* Parent, const QStyleOptionViewItem& Option,
                          const QModelIndex& Index) const override
    {
        const TArray<FString> Choices = static_cast<FTreeItem*>(Index.internalPointer())->GetChoices();
        if (!Choices.Num())
            return QStyledItemDelegate::createEditor(Parent, Option, Index);
        QComboBox* Box = new QComboBox(Parent);
        for (const FString& Choice : Choices)
            Box->addItem(ToNativeText(*Choice));
        const auto Finish = [this, Box]
        {
            auto* Self = const_cast<FPropertyDelegate*>(this);
            Q_EMIT Self->commitData(Box);
            Q_EMIT Self->closeEditor(Box);
        };
        QObject::connect(Box, &QComboBox::activated, this, Finish);
        return Box;
    }
    void setEditorData(QWidget* Editor, const QModelIndex& Index) const override
    {
        if (QComboBox* Box = qobject_cast<QComboBox*>(Editor))
            Box->setCurrentText(Index.data(Qt::EditRole).toString());
        else
            QStyledItemDelegate::setEditorData(Editor, Index);
    }
    void setModelData(QWidget* Editor, QAbstractItemModel* Model, const QModelIndex& Index) const override
    {
        if (const QComboBox* Box = qobject_cast<QComboBox*>(Editor))
            Model->setData(Index, Box->currentText());
        else
            QStyledItemDelegate::setModelData(Editor, Model, Index);
    }
};

class FNativeProperties : public FNativeWindow
{
public:
    FNativeProperties(WProperties& Properties, QWidget* Parent, DWORD Style)
        : FNativeWindow(Parent, Style)
        , Model(Properties)
    {
        QVBoxLayout* Layout = new QVBoxLayout(this);
        Layout->setContentsMargins({});
        Layout->addWidget(Tree = new QTreeView);
        Tree->setModel(&Model);
        Tree->setItemDelegate(new FPropertyDelegate(Tree));
        Tree->setEditTriggers(QAbstractItemView::AllEditTriggers);
        Tree->setAlternatingRowColors(true);
        Tree->setHeaderHidden(true);
        setFocusProxy(Tree);
    }
    ~FNativeProperties() override { Detach(); }
    void Detach() override { Tree->setModel(nullptr); } // it reads rows that are gone soon
    // What the user opened stays open, also when objects of another class come in between.
    template<class T>
    void Reset(T Change)
    {
        ForEachRow({}, {},
                   [this](const QModelIndex& Row, const QString& Path)
                   { Opened[Path] = Tree->isExpanded(Row); });
        const QString Current = GetPath(Tree->currentIndex());
        const int Column = Tree->currentIndex().column(), Scrolled = Tree->verticalScrollBar()->value();
        Model.Reset(Change);
        ForEachRow({}, {},
                   [&](const QModelIndex& Row, const QString& Path)
                   {
                       const auto Known = Opened.find(Path);
                       Tree->setExpanded(Row,
                                         Known != Opened.end() ? Known->second : !Row.parent().isValid());
                       if (Path == Current)
                           Tree->selectionModel()->setCurrentIndex(Row.siblingAtColumn(Column),
                                                                   QItemSelectionModel::ClearAndSelect);
                   });
        Tree->header()->resizeSection(0, width() / 2);
        Tree->doItemsLayout();
        Tree->verticalScrollBar()->setValue(Scrolled);
    }

private:
    static QString GetPath(const QModelIndex& Place)
    {
        return Place.isValid() ? GetPath(Place.parent()) + u'\n' + Place.siblingAtColumn(0).data().toString()
                               : QString();
    }
    // All rows that can be reached without opening one
    template<class T>
    void ForEachRow(const QModelIndex& Parent, const QString& Path, const T& Action)
    {
        for (int i = 0; i < Model.rowCount(Parent); i++)
        {
            const QModelIndex Row = Model.index(i, 0, Parent);
            const QString RowPath = Path + u'\n' + Row.data().toString();
            Action(Row, RowPath);
            if (Tree->isExpanded(Row))
                ForEachRow(Row, RowPath, Action);
        }
    }
    std::map<QString, bool> Opened;

public:
    FPropertyModel Model;
    QTreeView* Tree;
};

// ---- The windows -------------------------------------------------------------------------------------------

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
    PerformCreateWindowEx(*Title, WS_Tool, WINDOW_AnyPlace, WINDOW_AnyPlace, 400, 500, ParentWindow);
    LoadPlace();
    bDeleteWhenGone = 1;
    ForceRefresh();
    unguard;
}

void WProperties::OpenChildWindow(INT ControlId)
{
    guard(WProperties::OpenChildWindow);
    WControl* Place = OwnerWindow->GetControl(ControlId);
    checkthat(Place);
    const FWindowRect Rect = Place->GetWindowRect();
    Place->Show(0);
    PerformCreateWindowEx(*Title, WS_Child | WS_Visible, Rect.X, Rect.Y, Rect.XL, Rect.YL, OwnerWindow->hWnd);
    ForceRefresh();
    unguard;
}

void WProperties::OnDestroy()
{
    if (bDeleteWhenGone)
        SavePlace();
}

void WProperties::ShowTitle()
{
    const TArray<UObject*>& Objects = GetRoot()->GetObjects();
    SetText(Title.Len() || !Objects.Num() ? *Title : Objects(0)->GetName());
}

void WProperties::ForceRefresh()
{
    if (hWnd)
        GetNative(*this)->Reset([this] { GetRoot()->Empty(); });
}

void WProperties::RefreshSoon()
{
    PostCommand(hWnd, 0);
}

void WProperties::ResizeList()
{
    if (hWnd)
        GetNative(*this)->Reset([] {});
}

// An editor hands over its text when it loses the focus.
void WProperties::SendToControl()
{
    if (hWnd)
        GetNative(*this)->Tree->setFocus();
}

void WProperties::SetAskedValue(const TCHAR* Name)
{
    guard(WProperties::SetAskedValue);
    unguard;
}

WObjectProperties::WObjectProperties(FName InPersistentName, DWORD InPropertyFlags, const TCHAR* InTitle,
                                     WWindow* InOwnerWindow, UBOOL InByCategory, FName InCategory)
    : WProperties(InPersistentName, InOwnerWindow)
    , Root(this, nullptr, TEXT(""), InByCategory, InCategory)
{
    Title = InTitle;
    PropertyFlags = InPropertyFlags;
}

// Destroyed objects become null here.
void WObjectProperties::Serialize(FArchive& Ar)
{
    WWindow::Serialize(Ar);
    for (UObject*& Object : Root._Objects)
        Ar << Object;
    Root._Objects.RemoveItem(nullptr);
}
