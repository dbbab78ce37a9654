#pragma once
// Windows that show the properties of objects, and let the user change them.

#include <memory>
#include "KvWindow.h"

class WProperties;

// A row of a property window. This one is a heading; it owns the rows below it.
class WINDOW_API FTreeItem
{
public:
    FTreeItem(WProperties* InWindow, FTreeItem* InParent, const TCHAR* InCaption);
    virtual ~FTreeItem();
    FTreeItem(const FTreeItem&) = delete;
    FTreeItem& operator=(const FTreeItem&) = delete;
    KV_OPERATOR_NEW

    WProperties* const Window;
    FTreeItem* const Parent; // null for the root
    const FString Caption;
    TArray<FTreeItem*> Children;
    UBOOL bFilled = 0; // Children are complete

    void Expand(); // makes the rows below it, where that wasn't done yet
    void Empty();  // forgets them

    FString GetPath() const;               // its caption, and those of the rows above it
    FTreeItem* FindRow(const TCHAR* Path); // at any depth below it, or null
    virtual void Serialize(FArchive& Ar);  // what it refers to stays alive as long as it is shown

    virtual UBOOL IsExpandable() const { return 1; }
    virtual FString GetText() const { return FString(); }
    virtual void SetText(const TCHAR* Text) {}
    virtual UBOOL IsEditable() const { return 0; }
    virtual TArray<FString> GetChoices() const { return {}; }    // texts that the value can have; none: any
    virtual FString GetObjectClass() const { return FString(); } // of a value that is an object

    // The objects whose values the rows below show, and a place in what one of them has there: null beyond its end
    virtual const TArray<UObject*>& GetObjects() const { return Parent->GetObjects(); }
    virtual BYTE* GetPlace(UObject* Object, INT Offset) const { return Parent->GetPlace(Object, Offset); }

    UBOOL AcceptFlags(DWORD Flags) const;            // whether the window shows properties with these
    virtual UBOOL IsChangeable() const { return 1; } // or the values below it are const, too

    // Told to all rows above a value that was changed
    virtual void OnChange(UObject* Object)
    {
        if (Parent)
            Parent->OnChange(Object);
    }

protected:
    virtual void Fill() {}
    void AddProperties(UStruct* Struct, FName Category = NAME_None); // all of them, or those of a category
};

// A property; or, with an ArrayIndex, one of its elements.
class WINDOW_API FPropertyItem : public FTreeItem
{
public:
    FPropertyItem(WProperties* InWindow, FTreeItem* InParent, UProperty* InProperty, const TCHAR* InCaption,
                  INT InOffset, INT InArrayIndex = INDEX_NONE);

    UProperty* const Property;
    const INT Offset;
    const INT ArrayIndex;

    UBOOL IsExpandable() const override;
    FString GetText() const override; // empty where the objects differ
    void SetText(const TCHAR* Text) override;
    UBOOL IsEditable() const override { return !IsStaticArray() && IsChangeable(); }
    UBOOL IsChangeable() const override;
    TArray<FString> GetChoices() const override;
    FString GetObjectClass() const override;
    void Serialize(FArchive& Ar) override;
    BYTE* GetPlace(UObject* Object, INT InOffset) const override;

protected:
    void Fill() override;

private:
    UBOOL IsStaticArray() const { return ArrayIndex == INDEX_NONE && Property->ArrayDim > 1; }
    BYTE* GetValue(UObject* Object) const;
};

// Objects whose properties are edited together: those that they share
class WINDOW_API FObjectsItem : public FTreeItem
{
public:
    FObjectsItem(WProperties* InWindow, FTreeItem* InParent, const TCHAR* InCaption, UBOOL InByCategory,
                 FName InCategory = NAME_None);

    TArray<UObject*> _Objects;
    void SetObjects(UObject** Objects, INT Count); // the old ones get what is being typed

    void Serialize(FArchive& Ar) override;
    const TArray<UObject*>& GetObjects() const override { return ShownObjects; }
    BYTE* GetPlace(UObject* Object, INT Offset) const override
    {
        return reinterpret_cast<BYTE*>(Object) + Offset;
    }

protected:
    void Fill() override;

private:
    UClass* GetBestClass() const; // the one that all objects share

    const UBOOL bByCategory;
    const FName Category;          // the only one that is shown, or none
    TArray<UObject*> ShownObjects; // that the rows were made for: they may have to wait for the new ones
};

// The base of property windows. One that stands on its own is deleted once the user closes it, and tells its notify hook.
class WINDOW_API WProperties : public WWindow
{
    KV_WINDOW_CLASS(WProperties, "Window")
public:
    using WWindow::WWindow;

    DWORD PropertyFlags = 0; // shows only properties with some of these; 0: all

    virtual FTreeItem* GetRoot() = 0;

    void OpenWindow(FWindowHandle ParentWindow);
    void OpenChildWindow(INT ControlId); // in the place of one of its owner's controls
    void ForceRefresh();  // reads everything anew; open rows and the selected one stay, by name
    void ResizeList();    // shows rows that were added
    void SendToControl(); // takes what is being typed

    // Rows for objects have two buttons. They send "BROWSECLASS CLASS=..." and "USECURRENT CLASS=..." to the notify hook.
    void AskForObject(const FTreeItem& Row, const TCHAR* Command);

    // The answer, whenever it comes: it acts as if the name had been typed into that row.
    static void SetAskedValue(const TCHAR* Name);

    // Lives while a value is being changed. Rows stay as long, as the toolkit and the change need them; then all lists
    // are read anew.
    struct FEdit
    {
        FEdit();
        ~FEdit();
    };

    void Serialize(FArchive& Ar) override;
    void OnDestroy() override;
    void OnCommand(INT Command) override { ForceRefresh(); }

protected:
    void* CreateNative(void* Parent, DWORD Style) override;

    FString Title; // without one it shows the name of its object

private:
    void ShowObjects();

    FString AskingRow;
};

// The properties of objects, such as actors
class WINDOW_API WObjectProperties : public WProperties
{
    KV_WINDOW_CLASS(WObjectProperties, "Window")
public:
    WObjectProperties(FName InPersistentName, DWORD InPropertyFlags, const TCHAR* InTitle,
                      WWindow* InOwnerWindow, UBOOL InByCategory, FName InCategory = NAME_None);

    FObjectsItem Root;
    FTreeItem* GetRoot() override { return &Root; }
};

// The settings that modules announce as preferences. A change is saved at once.
class WINDOW_API WConfigProperties : public WProperties
{
    KV_WINDOW_CLASS(WConfigProperties, "Window")
public:
    WConfigProperties(FName InPersistentName, const TCHAR* InTitle);

    FTreeItem* GetRoot() override { return &*Root; }

private:
    const std::unique_ptr<FTreeItem> Root;
};
