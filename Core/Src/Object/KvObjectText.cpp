// Exports properties of objects as lines of text, and imports them.

#include "KvExportMarks.h"
#include "Object/KvTypedValue.h"

// Writes an object as part of its owner, once in each export. Marks it first, as it may refer back to itself.
static void ExportOwnedObject(FOutputDevice& Out, const UProperty* Property, BYTE* Value, INT Indent)
{
    if (!(Property->PropertyFlags & PROP_ExportObject) || !Property->IsA(UObjectProperty::StaticClass()))
        return;
    UObject* Object = *reinterpret_cast<UObject**>(Value);
    // A null reference has nothing to export. An object that already has the mark is skipped as
    // well, so two objects that refer to each other can't recurse for ever.
    if (!Object || (Object->GetFlags() & RF_ImportMark))
        return;
    Object->SetFlags(RF_ImportMark);
    UExporter::ExportToOutputDevice(Object, nullptr, Out, TEXT("T3D"), Indent + 1);
}

void UObject::ExportProperties(FOutputDevice& Out, UClass* ObjectClass, BYTE* Object, INT Indent,
                               UClass* DiffClass, BYTE* Diff)
{
    // Names the property being exported in the message that unguardf adds if an exception passes
    // through.
    const TCHAR* Current = TEXT("(none)");
    guard(UObject::ExportProperties);
    checktext(ObjectClass != nullptr, "ObjectClass!=NULL");
    const FExportMarks Marks;
    for (TFieldCursor<UProperty> It(ObjectClass); It; ++It)
    {
        if (!It->Port())
            continue;
        Current = It->GetName();
        // Diff only has the members of DiffClass and its bases. A property declared further down
        // has no counterpart there, and reading it at its offset would go beyond Diff's data, so
        // it gets no reference value.
        BYTE* Reference = DiffClass && DiffClass->IsChildOf(It.GetStruct()) ? Diff : nullptr;
        for (INT i = 0; i < It->ArrayDim; i++)
        {
            FString Value;
            if (!It->ExportText(i, Value, Object, Reference, PORT_Delimited))
                continue;
            // The owned object is written before the line that refers to it. An element that
            // ExportText declines, above, doesn't export its object either.
            ExportOwnedObject(Out, *It, Object + It->Offset + i * It->ElementSize, Indent);

            FString Line(appSpc(Indent));
            // A single value gives " Name=", while the second element of an array gives "
            // Name(1)=".
            Line += FString::Printf(It->ArrayDim == 1 ? TEXT(" %s=") : TEXT(" %s(%i)="), It->GetName(), i);
            Line += Value;
            Line += TEXT("\r\n");
            Out.Log(Line);
        }
    }
    unguardf((TEXT("(%s)"), Current));
}

// Sets members from text such as "Name=Value". Members declared in UObject itself can't be set
// this way, and of a static array only the first element is, since the address is the bare offset.
void UObject::ParseParms(const TCHAR* Parms)
{
    if (!Parms)
        return;
    guard(ParseObjectParms);
    for (TFieldCursor<UProperty> It(Class); It; ++It)
    {
        FString Value;
        if (It.GetStruct() != UObject::StaticClass() &&
            Parse(Parms, *FString::Printf(TEXT("%s="), It->GetName()), Value))
            It->ImportText(*Value, reinterpret_cast<BYTE*>(this) + It->Offset, PORT_Localized);
    }
    unguard;
}

// Returns an empty string on success, or else the fault text of the first value that couldn't be
// read. Existing objects are changed only if Immediate is set, the defaults in either case. The
// defaults come last, so a fault in an object leaves them and the configuration file as they were.
FString UObject::GlobalSetProperty(const TCHAR* Value, UClass* Class, UProperty* Property, INT Offset,
                                   UBOOL Immediate)
{
    guard(UObject::GlobalSetProperty);
    const auto Set = [&](UObject* Object)
    { return appReadTypedValue(Property, Value, reinterpret_cast<BYTE*>(Object) + Offset); };
    if (Immediate)
        for (FObjectCursor It(Class); It; ++It)
        {
            if (const FString Fault = Set(*It))
                return Fault;
            It->PostEditChange();
        }
    UObject* Defaults = Class->GetDefaultObject();
    if (const FString Fault = Set(Defaults))
        return Fault;
    Property->SetFlags(RF_UnsavedDefault); // maps and saved games store the objects' values all the same
    Class->SetFlags(RF_UnsavedDefault);
    Defaults->SaveConfig(PROP_Config);
    return {};
    unguard;
}
