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
    FTreeItem* const Parent; // the row around this one; null for the root
    const FString Caption;
    TArray<FTreeItem*> Children;
    UBOOL bFilled = 0; // whether the child rows have been created

    void Expand(); // creates the child rows, if they don't exist yet
    void Empty();  // deletes the child rows

    FString GetPath() const;               // returns the captions of this row and its parents
    FTreeItem* FindRow(const TCHAR* Path); // finds a row below this one, or returns null
    virtual void Serialize(FArchive& Ar);  // keeps referenced objects alive while the row exists

    virtual UBOOL IsExpandable() const { return 1; }
    virtual FString GetText() const { return FString(); }
    virtual void SetText(const TCHAR* Text) {}
    virtual UBOOL IsEditable() const { return 0; }
    virtual TArray<FString> GetChoices() const { return {}; } // the valid values; empty if any text is valid
    virtual FString GetObjectClass() const { return FString(); } // class of the values, for object references

    // GetObjects returns the objects that the child rows edit. GetChildValue returns the address of a child row's
    // value in one of these objects, or null behind the end of an array.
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
    void AddProperties(UStruct* Struct, FName Category = NAME_None);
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
    void SetText(const TCHAR* Text) override;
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
    UClass* GetBestClass() const; // the most derived common class of all objects

    const UBOOL bByCategory;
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

    // Asks the program for an object, by sending "BROWSECLASS CLASS=..." or "USECURRENT CLASS=..." to the
    // notify hook. Rows for object references have a button for each of these commands.
    void AskForObject(const FTreeItem& Row, const TCHAR* Command);

    // Answers the last AskForObject, at any later time, as if the user had typed the object's name into the
    // row.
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
