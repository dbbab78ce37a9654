// The rows of property windows.

#include <algorithm>
#include "KvProperties.h"
#include "Object/KvDriverRegistry.h"
#include "Object/KvTypedValue.h"

// ---- Base class of rows ------------------------------------------------------------------------------------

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
    if (!std::exchange(IsFilled, 1))
        Fill();
}

void FTreeItem::Empty()
{
    while (Children.Num())
        delete Children.Pop();
    IsFilled = 0;
}

FString FTreeItem::GetPath() const
{
    return Parent ? Parent->GetPath() + TEXT("\n") + Caption : FString();
}

FTreeItem* FTreeItem::FindRow(const TCHAR* Path)
{
    Expand();
    for (FTreeItem* Child : Children)
    {
        const FString ChildPath = Child->GetPath();
        if (ChildPath == Path)
            return Child;
        const UBOOL IsOnTheWay = appStrncmp(Path, *ChildPath, ChildPath.Len()) == 0;
        if (FTreeItem* Found = IsOnTheWay ? Child->FindRow(Path) : nullptr)
            return Found;
    }
    return nullptr;
}

// Serializes a copy of a const member, because archives accept only variables that they can change.
template<class T>
static void SerializeReference(FArchive& Ar, T Reference)
{
    Ar << Reference;
}

void FTreeItem::Serialize(FArchive& Ar)
{
    for (FTreeItem* Child : Children)
        Child->Serialize(Ar);
}

UBOOL FTreeItem::AcceptFlags(DWORD Flags) const
{
    return !Window->PropertyFlags || (Flags & Window->PropertyFlags);
}

void FTreeItem::AddProperties(UStruct* Struct, const FName* Category)
{
    for (TFieldCursor<UProperty> It(Struct); It; ++It)
        if (AcceptFlags(It->PropertyFlags) && (!Category || It->Category == *Category))
            Children.AddItem(new FPropertyItem(Window, this, *It, It->GetName(), It->Offset));
}

// ---- Values as text ----------------------------------------------------------------------------------------

// Texts in lists and structs are shown as they are, for example ("..\Maps","the ""old"" door"), because users type paths
// there. This function converts such a text to the form that appReadTypedValue reads, with escape sequences.
static FString EscapeTexts(const FString& Shown)
{
    FString Result;
    UBOOL IsQuoted = 0;
    for (const TCHAR* Cursor = *Shown; *Cursor; Cursor++)
        if (IsQuoted && (*Cursor == '\\' || (Cursor[0] == '"' && Cursor[1] == '"')))
        {
            Result += FString(TEXT("\\")) + FString::Chr(*Cursor);
            Cursor += *Cursor == '"';
        }
        else
        {
            IsQuoted ^= *Cursor == '"';
            Result += FString::Chr(*Cursor);
        }
    return Result;
}

// The reverse of EscapeTexts, for a text that ExportTextItem has written with PORT_Exact
static FString ShowTexts(const FString& Escaped)
{
    FString Result;
    for (const TCHAR* Cursor = *Escaped; *Cursor; Cursor++)
    {
        TCHAR Character = *Cursor;
        if (Character == '\\' && *++Cursor != '\\')
        {
            Character = TCHAR(appStrtoi(*FString(2, Cursor++), nullptr, 16));
            if (Character == '"')
                Result += TEXT("\"");
        }
        Result += FString::Chr(Character);
    }
    return Result;
}

static UBOOL IsList(const UProperty& Property)
{
    return Property.IsA(UArrayProperty::StaticClass()) || Property.IsA(UStructProperty::StaticClass());
}

static FString ShowValue(const UProperty& Property, BYTE* Value)
{
    if (Property.IsA(UNameProperty::StaticClass()))
        return **reinterpret_cast<FName*>(Value); // without the quotes of ExportTextItem
    // ExportTextItem normally leaves out the members of a struct that have their default values. If the value
    // and the default are the same pointer, it doesn't compare them, and exports all members.
    FString Text;
    Property.ExportTextItem(Text, Value, Value, PORT_Localized | (IsList(Property) ? PORT_Exact : 0));
    return IsList(Property) ? ShowTexts(Text) : Text;
}

// ---- Property rows -----------------------------------------------------------------------------------------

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
    return Parent->GetChildValue(Object, Offset);
}

BYTE* FPropertyItem::GetChildValue(UObject* Object, INT InOffset) const
{
    BYTE* Value = GetValue(Object);
    const UArrayProperty* ArrayProperty = IsStaticArray() ? nullptr : Cast<UArrayProperty>(Property);
    if (!Value || !ArrayProperty)
        return Value ? Value + InOffset : nullptr;
    // Returns null for an element beyond the array's end: the array can have shrunk since its rows were
    // created.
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
    if (IsStaticArray())
        return FString();
    BYTE* First = nullptr;
    for (UObject* Object : GetObjects())
    {
        BYTE* Value = GetValue(Object);
        if (!Value || (First && !Property->Identical(First, Value)))
            return FString();
        First = Value;
    }
    return First ? ShowValue(*Property, First) : FString();
}

// Sets the value of all objects in one undo step. Skips objects that already have it. Returns why the text is
// invalid. An error in one object doesn't stop the others; it is thrown at the end.
FString FPropertyItem::SetText(const TCHAR* Text)
{
    guard(FPropertyItem::SetText);
    const WProperties::FEditScope Edit;
    FNotifyHook* const Hook = Window->NotifyHook;
    const FString Typed = IsList(*Property) ? EscapeTexts(Text) : FString(Text);
    UBOOL HasBegun = 0;
    std::exception_ptr Error;
    for (UObject* Object : TArray<UObject*>(GetObjects()))
    {
        BYTE* Value = GetValue(Object);
        if (!Value)
            continue;
        FValueCopy New(Property, Value);
        if (const FString Fault = appReadTypedValue(Property, Typed, New.Get(), 0, appLoadTypedObject))
            return Fault;
        if (IsSameValue(Property, New.Get(), Value))
            continue;
        if (Hook && !std::exchange(HasBegun, 1))
            Hook->NotifyPreChange(Window);
        try
        {
            Object->Modify();
            Property->CopySingleValue(Value, New.Get());
            Object->PostEditChange();
            OnChange(Object);
        }
        catch (const TCHAR*)
        {
            if (!Error)
                Error = std::current_exception();
        }
    }
    if (HasBegun)
        Hook->NotifyPostChange(Window);
    if (Error)
        std::rethrow_exception(Error);
    return FString();
    unguard;
}

// Returns whether the user can change the property. Native members are read-only, and so are "const"
// variables that aren't marked as editable.
UBOOL FPropertyItem::IsChangeable() const
{
    const DWORD Flags = Property->PropertyFlags;
    return !(Flags & PROP_Native) && (Flags & PROP_Edit || !(Flags & PROP_Const)) && Parent->IsChangeable();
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

FString FPropertyItem::GetObjectClass() const
{
    const UObjectProperty* ObjectProperty = IsStaticArray() ? nullptr : Cast<UObjectProperty>(Property);
    return ObjectProperty ? ObjectProperty->PropertyClass->GetName() : TEXT("");
}

void FPropertyItem::Serialize(FArchive& Ar)
{
    FTreeItem::Serialize(Ar);
    SerializeReference<UObject*>(Ar, Property);
}

// ---- Object and category rows ------------------------------------------------------------------------------

FObjectsItem::FObjectsItem(WProperties* InWindow, FTreeItem* InParent, const TCHAR* InCaption,
                           UBOOL InByCategory, FName InCategory)
    : FTreeItem(InWindow, InParent, InCaption)
    , IsByCategory(InByCategory)
    , Category(InCategory)
{
}

void FObjectsItem::SetObjects(UObject** Objects, INT Count)
{
    guard(FObjectsItem::SetObjects);
    Window->SendToControl();
    _Objects.Empty();
    for (INT i = 0; i < Count; i++)
        _Objects.AddItem(Objects[i]);
    Window->ForceRefresh();
    unguard;
}

// Clears references to destroyed objects.
void FObjectsItem::Serialize(FArchive& Ar)
{
    FTreeItem::Serialize(Ar);
    SerializeReference(Ar, Category);
    for (TArray<UObject*>* Objects : {&_Objects, &ShownObjects})
    {
        for (UObject*& Object : *Objects)
            Ar << Object;
        Objects->RemoveItem(nullptr);
    }
}

UClass* FObjectsItem::GetBestClass() const
{
    UClass* Best = ShownObjects.Num() ? ShownObjects(0)->GetClass() : nullptr;
    for (UObject* Object : ShownObjects)
        while (!Object->IsA(Best))
            Best = Best->GetSuperClass();
    return Best;
}

// A heading row, whose child rows are the properties of one category
class FCategoryItem : public FTreeItem
{
public:
    FCategoryItem(WProperties* InWindow, FTreeItem* InParent, UClass* InClass, FName InCategory)
        : FTreeItem(InWindow, InParent, *InCategory)
        , Class(InClass)
        , Category(InCategory)
    {
    }

    void Serialize(FArchive& Ar) override
    {
        FTreeItem::Serialize(Ar);
        SerializeReference<UObject*>(Ar, Class);
        SerializeReference(Ar, Category);
    }

protected:
    void Fill() override { AddProperties(Class, &Category); }

private:
    UClass* const Class;
    const FName Category;
};

void FObjectsItem::Fill()
{
    ShownObjects = _Objects;
    UClass* Class = GetBestClass();
    if (!IsByCategory || Category != NAME_None)
        return AddProperties(Class, Category != NAME_None ? &Category : nullptr);
    TArray<FName> Categories;
    for (TFieldCursor<UProperty> It(Class); It; ++It)
        if (AcceptFlags(It->PropertyFlags))
            Categories.AddUnique(It->Category);
    std::sort(Categories.begin(), Categories.end(), [](FName A, FName B) { return appStricmp(*A, *B) < 0; });
    for (const FName& Name : Categories)
        Children.AddItem(new FCategoryItem(Window, this, Class, Name));
}

// ---- Preference rows ---------------------------------------------------------------------------------------

// A row in the tree of preferences, such as "Sound". Its child rows are the preferences that are registered
// below it, followed by its own settings. These are the config variables of the class Info.Class.
class FPreferenceItem : public FObjectsItem
{
public:
    FPreferenceItem(WProperties* InWindow, FTreeItem* InParent, const FPreferencesInfo& InInfo)
        : FObjectsItem(InWindow, InParent, *InInfo.Caption, 0, InInfo.Category)
        , Info(InInfo)
    {
    }

    // Saves the setting, and updates existing objects that use it.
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
