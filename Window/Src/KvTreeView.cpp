/*
 * Implements a tree control on the toolkit's tree widget, whose items can get their children as
 * late as when they are expanded. Callers know an item by a number, which a map turns into the
 * widget's item. Expanding an item emits a signal, and the handler in OnFill can then add the
 * children through AddItem. Methods that add, delete or select items block the widget's signals,
 * while expanding leaves them on, because filling depends on them.
 */
#include <QHeaderView>
#include <QMouseEvent>
#include <QScrollBar>
#include <QTreeWidget>
#include "KvConnect.h"
#include "KvLists.h"

class FNativeTree : public QTreeWidget
{
public:
    using QTreeWidget::QTreeWidget;

    QTreeWidgetItem* Find(INT Number) const
    {
        const auto Found = Items.find(Number);
        return Found != Items.end() ? Found->second : nullptr;
    }
    // Reads the number back from the item's type. The first item has the type UserType + 1, which
    // gives 1, so 0 is free to mean "no item".
    static INT GetNumber(const QTreeWidgetItem* Item)
    {
        return Item ? Item->type() - QTreeWidgetItem::UserType : 0;
    }

    INT Add(const QString& Text, QTreeWidgetItem* Parent, UBOOL HasChildren)
    {
        // All trees share this counter, so an item added during a refill never gets the number of
        // a deleted one.
        static INT LastNumber = 0;
        QTreeWidgetItem* Item = new QTreeWidgetItem({Text}, QTreeWidgetItem::UserType + ++LastNumber);
        // Shows the expand mark while the item is still empty, so that the user can open it and
        // cause the fill.
        if (HasChildren)
            Item->setChildIndicatorPolicy(QTreeWidgetItem::ShowIndicator);
        (Parent ? Parent : invisibleRootItem())->addChild(Item);
        Items[LastNumber] = Item;
        return LastNumber;
    }
    // Deletes the children through this method first. Deleting just the item would free them too,
    // but leave their pointers in Items.
    void Delete(QTreeWidgetItem* Item)
    {
        while (Item->childCount())
            Delete(Item->child(Item->childCount() - 1));
        Items.erase(GetNumber(Item));
        delete Item;
    }
    void Empty()
    {
        Items.clear();
        clear();
    }

    // The expanded items, the current item and the scroll position, to be restored after a refill
    struct FState
    {
        // Holds texts, because refilled items get new numbers. Items with the same text can't be
        // told apart.
        QStringList Open;
        QString Current;
        int Scroll = 0;
    };
    FState GetState() const
    {
        FState State;
        for (const auto& [Number, Item] : Items)
            if (Item->isExpanded())
                State.Open.append(Item->text(0));
        State.Current = currentItem() ? currentItem()->text(0) : QString();
        State.Scroll = verticalScrollBar()->value();
        return State;
    }
    void ClearSubtrees()
    {
        for (int i = 0; i < topLevelItemCount(); i++)
        {
            QTreeWidgetItem* Item = topLevelItem(i);
            // An item that stayed expanded would emit no signal in RestoreExpanded, and so
            // wouldn't be filled again.
            Item->setExpanded(false);
            while (Item->childCount())
                Delete(Item->child(Item->childCount() - 1));
        }
    }
    void RestoreExpanded(QTreeWidgetItem* Item, const QStringList& Open)
    {
        if (!Open.contains(Item->text(0)))
            return;
        Item->setExpanded(true); // expanding an item also adds its children
        for (int i = 0; i < Item->childCount(); i++)
            RestoreExpanded(Item->child(i), Open);
    }
    void RestoreSelection(const FState& State)
    {
        if (const auto Found = findItems(State.Current, Qt::MatchExactly | Qt::MatchRecursive);
            !Found.isEmpty() && !State.Current.isEmpty())
            setCurrentItem(Found[0]);
        executeDelayedItemsLayout(); // updates the range of the scroll bar
        // Comes after setCurrentItem, which can scroll the view itself.
        verticalScrollBar()->setValue(State.Scroll);
    }

    UBOOL WasSelected = 0; // the last clicked item was selected before the click

protected:
    // Makes the clicked item the current one, and reports a right click when the button is released.
    void mousePressEvent(QMouseEvent* Event) override
    {
        const QTreeWidgetItem* Item = itemAt(Event->position().toPoint());
        // Must be set before the base class handles the click, as that changes the selection and
        // emits itemPressed, whose handler reads this value.
        WasSelected = Item && Item->isSelected();
        QTreeWidget::mousePressEvent(Event);
        // Looks for the item again, because handlers that run during the click can delete or move
        // items.
        QTreeWidgetItem* ClickedItem = itemAt(Event->position().toPoint());
        if (Event->button() == Qt::RightButton && ClickedItem)
            setCurrentItem(ClickedItem);
    }
    void mouseReleaseEvent(QMouseEvent* Event) override
    {
        QTreeWidget::mouseReleaseEvent(Event);
        // A release over empty space is reported as well.
        if (Event->button() == Qt::RightButton)
            CallDelegate(this, &WTreeView::RightClickDelegate);
    }

private:
    // Doesn't own the items; the widget does. Must lose an entry whenever its item is deleted, or
    // Find would return a dangling pointer.
    std::map<INT, QTreeWidgetItem*> Items;
};

static FNativeTree* GetNative(const WTreeView& Tree)
{
    return static_cast<FNativeTree*>(FNative::Get(Tree));
}

WTreeView::WTreeView(WWindow* InOwner, INT InId)
    : WControl(InOwner, InId)
    , RightClickDelegate(this, &WTreeView::NotifyOwner)
{
}

// The default handler of RightClickDelegate. OwnerWindow is null if the owner was destroyed first.
void WTreeView::NotifyOwner()
{
    if (OwnerWindow)
        SendCommand(OwnerWindow->hWnd, WC_TreeRightClick, ControlId);
}

void* WTreeView::CreateNative(void* Parent, DWORD Style)
{
    FNativeTree* Tree = new FNativeTree(AsParent(Parent));
    Tree->setHeaderHidden(true);
    Tree->header()->setSectionResizeMode(QHeaderView::ResizeToContents); // allows horizontal scrolling
    // The toolkit then measures one row for all, so rows must not differ in height.
    Tree->setUniformRowHeights(true);
    // A double click must not expand the item, because it calls DoubleClickDelegate.
    Tree->setExpandsOnDoubleClick(false);
    // Asks OnFill for the children of an expanded item, unless it already has some. An item that
    // stays empty is asked for again at its next expansion.
    const auto Fill = [Tree](QTreeWidgetItem* Item)
    {
        if (Item->childCount())
            return;
        FNative::Dispatch(Tree, 0,
                          [Number = FNativeTree::GetNumber(Item)](WWindow& Window)
                          {
                              if (const auto Handler = static_cast<WTreeView&>(Window).OnFill)
                                  Handler(Number);
                          });
    };
    QObject::connect(Tree, &QTreeWidget::itemExpanded, Tree, Fill);
    Connect(Tree, &QTreeWidget::itemSelectionChanged, &WTreeView::SelectionChangeDelegate);
    // Reports a click on the selected item, too. The toolkit doesn't, because the selection stays the same.
    QObject::connect(Tree, &QTreeWidget::itemPressed, Tree,
                     [Tree]
                     {
                         // If the item wasn't selected before, the toolkit has already emitted
                         // this signal for the click.
                         if (Tree->WasSelected)
                             Q_EMIT Tree->itemSelectionChanged();
                     });
    Connect(Tree, &QTreeWidget::itemDoubleClicked, &WTreeView::DoubleClickDelegate);
    return Tree;
}

// Adds the item at the top level if Parent is 0 or unknown, as Find returns null for both. Returns
// 0 if there is no native tree.
INT WTreeView::AddItem(const TCHAR* Text, INT Parent, UBOOL HasChildren)
{
    const TSignalBlockedWidget<FNativeTree> Tree(*this);
    return Tree ? Tree->Add(ToNativeText(Text), Tree->Find(Parent), HasChildren) : 0;
}

UBOOL WTreeView::DeleteItem(INT Item)
{
    const TSignalBlockedWidget<FNativeTree> Tree(*this);
    QTreeWidgetItem* Found = Tree ? Tree->Find(Item) : nullptr;
    if (Found)
        Tree->Delete(Found);
    // Found may only be compared here, as its item is already deleted.
    return Found != nullptr;
}

void WTreeView::Empty()
{
    if (const TSignalBlockedWidget<FNativeTree> Tree(*this); Tree)
        Tree->Empty();
}

FString WTreeView::GetItemText(INT Item)
{
    const FNativeTree* Tree = GetNative(*this);
    const QTreeWidgetItem* Found = Tree ? Tree->Find(Item) : nullptr;
    return Found ? FromNativeText(Found->text(0)) : FString();
}

INT WTreeView::GetCurrentItem()
{
    const FNativeTree* Tree = GetNative(*this);
    return Tree ? FNativeTree::GetNumber(Tree->currentItem()) : 0;
}

// Finds only items that were already added, not those that a later fill would add. Without a
// match, no item is current.
void WTreeView::SetCurrentText(const TCHAR* Text)
{
    const TSignalBlockedWidget<FNativeTree> Tree(*this);
    if (!Tree)
        return;
    const auto Found = Tree->findItems(ToNativeText(Text), Qt::MatchExactly | Qt::MatchRecursive);
    Tree->setCurrentItem(Found.isEmpty() ? nullptr : Found[0]);
}

void WTreeView::Expand(INT Item)
{
    FNativeTree* Tree = GetNative(*this);
    if (QTreeWidgetItem* Found = Tree ? Tree->Find(Item) : nullptr)
        Found->setExpanded(true);
    FNative::ThrowCaughtError();
}

// Rebuilds everything below the top-level items, which keep their numbers. Example: A (1) contains
// B (2), and both are expanded. B is deleted, expanding A calls OnFill(1), and B returns as 3,
// say. Its text is in State.Open, so it is expanded and filled in turn.
void WTreeView::Refill()
{
    FNativeTree* Tree = GetNative(*this);
    if (!Tree)
        return;
    const FNativeTree::FState State = Tree->GetState();
    {
        const TSignalBlockedWidget<FNativeTree> BlockedTree(*this);
        BlockedTree->ClearSubtrees();
    }
    for (int i = 0; i < Tree->topLevelItemCount(); i++)
        Tree->RestoreExpanded(Tree->topLevelItem(i), State.Open);
    {
        // Blocks the signals again, so that selecting the old item doesn't count as a new
        // selection.
        const TSignalBlockedWidget<FNativeTree> BlockedTree(*this);
        BlockedTree->RestoreSelection(State);
    }
    // Passes on an error from OnFill only now, when the selection and scroll position are
    // restored.
    FNative::ThrowCaughtError();
}
