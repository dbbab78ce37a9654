#pragma once
// Property windows, which show and edit the properties of objects.

#include <memory>
#include "KvWindow.h"

class WProperties;

// A row of a property window. Rows of this base class are headings; derived classes show values. Each row
// owns its child rows.
class WINDOW_API FTreeItem
{
public:
    FTreeItem(WProperties* InWindow, FTreeItem* InParent, const TCHAR* InCaption);
    virtual ~FTreeItem();
    FTreeItem(const FTreeItem&) = delete;
    FTreeItem& operator=(const FTreeItem&) = delete;
    KV_OPERATOR_NEW

    WProperties* const Window;
    FTreeItem* const Parent; // the parent row; null for the root row
    const FString Caption;
    TArray<FTreeItem*> Children;
    UBOOL IsFilled = 0; // whether the child rows have been created

    void Expand(); // creates the child rows, if they don't exist yet
    void Empty();  // deletes the child rows

    // Returns a text that identifies this row in its window: the captions of its parents, then its own
    // caption.
    FString GetPath() const;
    // Returns the row whose GetPath is Path. Searches the child rows of this row, their child rows, and so
    // on. Returns null if there is no such row.
    FTreeItem* FindRow(const TCHAR* Path);
    virtual void Serialize(FArchive& Ar); // keeps referenced objects alive while the row exists

    virtual UBOOL IsExpandable() const { return 1; }
    virtual FString GetText() const { return FString(); }
    // Sets the value. If the text isn't a valid value, changes nothing, and returns the reason.
    virtual FString SetText(const TCHAR* Text) { return FString(); }
    virtual UBOOL IsEditable() const { return 0; }
    virtual TArray<FString> GetChoices() const { return {}; } // the valid values; empty if any text is valid
    // If the row's value is a reference to an object, returns the name of the class that this object must
    // have. Otherwise returns an empty text.
    virtual FString GetObjectClass() const { return FString(); }

    // GetObjects returns the objects that the child rows edit. GetChildValue returns the address of a child
    // row's value in one of these objects, or null behind the end of an array.
    virtual const TArray<UObject*>& GetObjects() const { return Parent->GetObjects(); }
    virtual BYTE* GetChildValue(UObject* Object, INT Offset) const
    {
        return Parent->GetChildValue(Object, Offset);
    }

    UBOOL AcceptFlags(DWORD Flags) const;            // whether the window shows properties with these flags
    virtual UBOOL IsChangeable() const { return 1; } // 0 makes this row and its child rows read-only

    // Called for a row whose value has changed, then for all its parents
    virtual void OnChange(UObject* Object)
    {
        if (Parent)
            Parent->OnChange(Object);
    }

protected:
    virtual void Fill() {}
    // Adds child rows for all properties of a class or struct, or only for those of one category.
    void AddProperties(UStruct* Struct, const FName* Category = nullptr);
};

// The row of a property, or of one element of an array property if ArrayIndex is given.
class WINDOW_API FPropertyItem : public FTreeItem
{
public:
    FPropertyItem(WProperties* InWindow, FTreeItem* InParent, UProperty* InProperty, const TCHAR* InCaption,
                  INT InOffset, INT InArrayIndex = INDEX_NONE);

    UProperty* const Property;
    const INT Offset;
    const INT ArrayIndex;

    UBOOL IsExpandable() const override;
    FString GetText() const override; // returns the value, or nothing if the objects have different values
    FString SetText(const TCHAR* Text) override;
    UBOOL IsEditable() const override { return !IsStaticArray() && IsChangeable(); }
    UBOOL IsChangeable() const override;
    TArray<FString> GetChoices() const override;
    FString GetObjectClass() const override;
    void Serialize(FArchive& Ar) override;
    BYTE* GetChildValue(UObject* Object, INT InOffset) const override;

protected:
    void Fill() override;

private:
    UBOOL IsStaticArray() const { return ArrayIndex == INDEX_NONE && Property->ArrayDim > 1; }
    BYTE* GetValue(UObject* Object) const;
};

// Several objects that are edited together. Shows the properties of their common class
class WINDOW_API FObjectsItem : public FTreeItem
{
public:
    FObjectsItem(WProperties* InWindow, FTreeItem* InParent, const TCHAR* InCaption, UBOOL InByCategory,
                 FName InCategory = NAME_None);

    TArray<UObject*> _Objects;
    void SetObjects(UObject** Objects, INT Count); // sets the edited objects, but first applies typed text

    void Serialize(FArchive& Ar) override;
    const TArray<UObject*>& GetObjects() const override { return ShownObjects; }
    BYTE* GetChildValue(UObject* Object, INT Offset) const override
    {
        return reinterpret_cast<BYTE*>(Object) + Offset;
    }

protected:
    void Fill() override;

private:
    UClass* GetBestClass() const; // returns the most derived class that all edited objects have in common

    const UBOOL IsByCategory;
    const FName Category;          // shows only properties of this category, or all if None
    TArray<UObject*> ShownObjects; // objects for which the rows were made; may be outdated until a refresh
};

// The base of property windows. When the user closes a top-level property window, the window notifies its
// NotifyHook and is deleted.
class WINDOW_API WProperties : public WWindow
{
    KV_WINDOW_CLASS(WProperties, "Window")
public:
    using WWindow::WWindow;

    DWORD PropertyFlags = 0; // shows only properties with any of these flags; 0 for all

    virtual FTreeItem* GetRoot() = 0;

    void OpenWindow(FWindowHandle ParentWindow);
    void OpenChildWindow(INT ControlId); // opens the window in place of one of its owner's controls
    void ForceRefresh();  // reads all values again; rows of the same name stay expanded and selected
    void ResizeList();    // call this after adding rows
    void SendToControl(); // applies typed text to the objects

    // Asks the program to choose an object for a row whose value is a reference to an object. The row has two
    // buttons for this. One sends "BROWSECLASS CLASS=..." to the notify hook, and the program opens a browser
    // for such objects. The other sends "USECURRENT CLASS=...", and the program answers with the object that
    // is selected in the browser.
    void AskForObject(const FTreeItem& Row, const TCHAR* Command);

    // Enters the name of an object into the row for which AskForObject was called last, as if the user had
    // typed the name there. The program calls this function when an object has been chosen, which can be much
    // later.
    static void AssignChosenObject(const TCHAR* Name);

    // Exists while a value is being changed. During that time, property windows keep their rows, because the
    // change uses them. The destructor refreshes all property windows.
    struct FEditScope
    {
        FEditScope();
        ~FEditScope();
    };

    void Serialize(FArchive& Ar) override;
    void OnDestroy() override;
    void OnCommand(INT Command) override { ForceRefresh(); }

protected:
    void* CreateNative(void* Parent, DWORD Style) override;

    FString Title; // the window's caption; if empty, the object's name is shown

private:
    void ShowObjects();

    FString AskingRow;
};

// A window that shows the properties of objects, such as actors
class WINDOW_API WObjectProperties : public WProperties
{
    KV_WINDOW_CLASS(WObjectProperties, "Window")
public:
    WObjectProperties(FName InPersistentName, DWORD InPropertyFlags, const TCHAR* InTitle,
                      WWindow* InOwnerWindow, UBOOL InByCategory, FName InCategory = NAME_None);

    FObjectsItem Root;
    FTreeItem* GetRoot() override { return &Root; }
};

// Edits the settings that modules register as preferences. Changes are saved at once.
class WINDOW_API WConfigProperties : public WProperties
{
    KV_WINDOW_CLASS(WConfigProperties, "Window")
public:
    WConfigProperties(FName InPersistentName, const TCHAR* InTitle);

    FTreeItem* GetRoot() override { return &*Root; }

private:
    const std::unique_ptr<FTreeItem> Root;
};
