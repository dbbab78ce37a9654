// The rows of property windows.

#include <algorithm>
#include "KvDriverRegistry.h"
#include "KvProperties.h"
#include "KvProperty.h"

// ---- Headings ----------------------------------------------------------------------------------------------

FTreeItem::FTreeItem(WProperties* InWindow, FTreeItem* InParent, const TCHAR* InCaption)
    : Window(InWindow)
    , Parent(InParent)
    , Caption(InCaption)
{
}

FTreeItem::~FTreeItem()
{
    Empty();
}

void FTreeItem::Expand()
{
    if (!std::exchange(bFilled, 1))
        Fill();
}

void FTreeItem::Empty()
{
    while (Children.Num())
        delete Children.Pop();
    bFilled = 0;
}

UBOOL FTreeItem::AcceptFlags(DWORD Flags) const
{
    return !Window->PropertyFlags || (Flags & Window->PropertyFlags);
}

void FTreeItem::AddProperties(UStruct* Struct, FName Category)
{
    for (TFieldCursor<UProperty> It(Struct); It; ++It)
        if (AcceptFlags(It->PropertyFlags) && (Category == NAME_None || It->Category == Category))
            Children.AddItem(new FPropertyItem(Window, this, *It, It->GetName(), It->Offset));
}

// ---- Properties --------------------------------------------------------------------------------------------

FPropertyItem::FPropertyItem(WProperties* InWindow, FTreeItem* InParent, UProperty* InProperty,
                             const TCHAR* InCaption, INT InOffset, INT InArrayIndex)
    : FTreeItem(InWindow, InParent, InCaption)
    , Property(InProperty)
    , Offset(InOffset)
    , ArrayIndex(InArrayIndex)
{
}

BYTE* FPropertyItem::GetValue(UObject* Object) const
{
    return Parent->GetPlace(Object, Offset);
}

BYTE* FPropertyItem::GetPlace(UObject* Object, INT InOffset) const
{
    BYTE* Value = GetValue(Object);
    const UArrayProperty* ArrayProperty = IsStaticArray() ? nullptr : Cast<UArrayProperty>(Property);
    if (!Value || !ArrayProperty)
        return Value ? Value + InOffset : nullptr;
    // A dynamic array may have become shorter since its rows were made.
    FArray* Array = reinterpret_cast<FArray*>(Value);
    const UBOOL IsInside = InOffset < Array->Num() * ArrayProperty->Inner->ElementSize;
    return IsInside ? static_cast<BYTE*>(Array->GetData()) + InOffset : nullptr;
}

UBOOL FPropertyItem::IsExpandable() const
{
    return IsStaticArray() || Property->IsA(UStructProperty::StaticClass()) ||
           Property->IsA(UArrayProperty::StaticClass());
}

void FPropertyItem::Fill()
{
    const auto AddElements = [this](UProperty* Element, INT Count)
    {
        for (INT i = 0; i < Count; i++)
            Children.AddItem(new FPropertyItem(Window, this, Element, *FString::Printf(TEXT("[%i]"), i),
                                               i * Element->ElementSize, i));
    };
    if (IsStaticArray())
        AddElements(Property, Property->ArrayDim);
    else if (const UStructProperty* StructProperty = Cast<UStructProperty>(Property))
        AddProperties(StructProperty->Struct);
    else if (const UArrayProperty* ArrayProperty = Cast<UArrayProperty>(Property);
             ArrayProperty && GetObjects().Num())
        if (const BYTE* Value = GetValue(GetObjects()(0)))
            AddElements(ArrayProperty->Inner, reinterpret_cast<const FArray*>(Value)->Num());
}

FString FPropertyItem::GetText() const
{
    FString Text;
    BYTE* First = nullptr;
    for (UObject* Object : GetObjects())
    {
        BYTE* Value = GetValue(Object);
        if (!Value || IsStaticArray() || (First && !Property->Identical(First, Value)))
            return FString();
        if (!First)
            Property->ExportTextItem(Text, Value, nullptr, PORT_Localized);
        First = Value;
    }
    return Text;
}

void FPropertyItem::SetText(const TCHAR* Text)
{
    guard(FPropertyItem::SetText);
    struct FEdit // is told to the hook even if an object fails
    {
        explicit FEdit(WProperties* InWindow) : Window(InWindow), Handle(InWindow->hWnd)
        {
            if (Window->NotifyHook)
                Window->NotifyHook->NotifyPreChange(Window);
        }
        ~FEdit() noexcept(false)
        {
            if (WWindow::Find(Handle) && Window->NotifyHook)
                Window->NotifyHook->NotifyPostChange(Window);
        }
        WProperties* Window;
        FWindowHandle Handle;
    } Edit(Window);
    for (UObject* Object : TArray<UObject*>(GetObjects()))
        if (BYTE* Value = GetValue(Object))
        {
            FString Old;
            Property->ExportTextItem(Old, Value, nullptr, PORT_Localized);
            if (Old == Text)
                continue;
            Object->Modify();
            Property->ImportText(Text, Value, PORT_Localized);
            Object->PostEditChange();
            OnChange(Object);
        }
    if (bFilled && Property->IsA(UArrayProperty::StaticClass()))
        Window->RefreshSoon(); // the array may have another length now
    unguard;
}

// Memory that only native code understands isn't for typing.
UBOOL FPropertyItem::IsEditable() const
{
    return !IsStaticArray() && !(Property->PropertyFlags & PROP_Native) &&
           (Property->PropertyFlags & PROP_Edit || !(Property->PropertyFlags & PROP_Const));
}

TArray<FString> FPropertyItem::GetChoices() const
{
    TArray<FString> Choices;
    if (Property->IsA(UBoolProperty::StaticClass()))
        for (const TCHAR* Name : {GTrue, GFalse})
            Choices.AddItem(Name);
    else if (const UByteProperty* ByteProperty = Cast<UByteProperty>(Property);
             ByteProperty && ByteProperty->Enum)
        for (const FName& Name : ByteProperty->Enum->Names)
            Choices.AddItem(*Name);
    return Choices;
}

// ---- Objects -----------------------------------------------------------------------------------------------

FObjectsItem::FObjectsItem(WProperties* InWindow, FTreeItem* InParent, const TCHAR* InCaption,
                           UBOOL InByCategory, FName InCategory)
    : FTreeItem(InWindow, InParent, InCaption)
    , bByCategory(InByCategory)
    , Category(InCategory)
{
}

void FObjectsItem::SetObjects(UObject** Objects, INT Count)
{
    guard(FObjectsItem::SetObjects);
    _Objects.Empty();
    for (INT i = 0; i < Count; i++)
        _Objects.AddItem(Objects[i]);
    Window->ShowTitle();
    Window->ForceRefresh();
    unguard;
}

UClass* FObjectsItem::GetBestClass() const
{
    UClass* Best = _Objects.Num() ? _Objects(0)->GetClass() : nullptr;
    for (UObject* Object : _Objects)
        while (!Object->IsA(Best))
            Best = Best->GetSuperClass();
    return Best;
}

// The properties of one category
class FCategoryItem : public FTreeItem
{
public:
    FCategoryItem(WProperties* InWindow, FTreeItem* InParent, UClass* InClass, FName InCategory)
        : FTreeItem(InWindow, InParent, *InCategory)
        , Class(InClass)
        , Category(InCategory)
    {
    }

protected:
    void Fill() override { AddProperties(Class, Category); }

private:
    UClass* const Class;
    const FName Category;
};

void FObjectsItem::Fill()
{
    UClass* Class = GetBestClass();
    if (!bByCategory)
        return AddProperties(Class, Category);
    TArray<FName> Categories;
    for (TFieldCursor<UProperty> It(Class); It; ++It)
        if (AcceptFlags(It->PropertyFlags))
            Categories.AddUnique(It->Category);
    std::sort(Categories.begin(), Categories.end(), [](FName A, FName B) { return appStricmp(*A, *B) < 0; });
    for (const FName& Name : Categories)
        Children.AddItem(new FCategoryItem(Window, this, Class, Name));
}

// ---- Preferences -------------------------------------------------------------------------------------------

// An entry of the preferences: those below it, then the settings of its class
class FPreferenceItem : public FObjectsItem
{
public:
    FPreferenceItem(WProperties* InWindow, FTreeItem* InParent, const FPreferencesInfo& InInfo)
        : FObjectsItem(InWindow, InParent, *InInfo.Caption, 0, InInfo.Category)
        , Info(InInfo)
    {
    }

    // Saves the setting. Objects that use it already may have to know it at once.
    void OnChange(UObject* Default) override
    {
        Default->SaveConfig(PROP_Config);
        for (FObjectCursor It(Default->GetClass()); It && Info.Immediate; ++It)
            if (*It != Default)
            {
                It->LoadConfig();
                It->PostEditChange();
            }
    }

protected:
    void Fill() override
    {
        TArray<FPreferencesInfo> Entries;
        UObject::GetPreferences(Entries, *Info.Caption, 0);
        for (const FPreferencesInfo& Entry : Entries)
            Children.AddItem(new FPreferenceItem(Window, this, Entry));
        UClass* Class =
            Info.Class ? UObject::StaticLoadClass(UObject::StaticClass(), nullptr, *Info.Class) : nullptr;
        _Objects.Empty();
        if (!Class)
            return;
        _Objects.AddItem(Class->GetDefaultObject());
        FObjectsItem::Fill();
    }

private:
    const FPreferencesInfo Info;
};

WConfigProperties::WConfigProperties(FName InPersistentName, const TCHAR* InTitle)
    : WProperties(InPersistentName)
    , Root(new FPreferenceItem(this, nullptr, {}))
{
    Title = InTitle;
    PropertyFlags = PROP_Config;
}
