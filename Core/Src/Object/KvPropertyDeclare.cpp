// Writes properties as C++ declarations.

#include "Core.h"

// ---- C++ type names ----------------------------------------------------------------------------------------

void UByteProperty::ExportCppItem(FOutputDevice& Out) const
{
    Out.Log(TEXT("BYTE"));
}

void UIntProperty::ExportCppItem(FOutputDevice& Out) const
{
    Out.Log(TEXT("INT"));
}

void UBoolProperty::ExportCppItem(FOutputDevice& Out) const
{
    // Booleans are single bits of a DWORD, which the type name alone can't express. ExportCpp adds
    // ":1" behind the name of a single member.
    Out.Log(TEXT("BITFIELD"));
}

void UFloatProperty::ExportCppItem(FOutputDevice& Out) const
{
    Out.Log(TEXT("FLOAT"));
}

void UObjectProperty::ExportCppItem(FOutputDevice& Out) const
{
    Out.Logf(TEXT("class %s*"), PropertyClass->GetNameCPP());
}

void UNameProperty::ExportCppItem(FOutputDevice& Out) const
{
    Out.Log(TEXT("FName"));
}

void UStrProperty::ExportCppItem(FOutputDevice& Out) const
{
    Out.Log(TEXT("FString"));
}

void UFixedArrayProperty::ExportCppItem(FOutputDevice& Out) const
{
    Inner->ExportCppItem(Out);
    Out.Logf(TEXT("[%i]"), Count);
}

// The element type writes itself between the brackets, so nested types work: an array of strings
// becomes "TArray<FString>".
void UArrayProperty::ExportCppItem(FOutputDevice& Out) const
{
    Out.Log(TEXT("TArray<"));
    Inner->ExportCppItem(Out);
    Out.Log(TEXT(">"));
}

void UMapProperty::ExportCppItem(FOutputDevice& Out) const
{
    Out.Log(TEXT("TMap<"));
    Key->ExportCppItem(Out);
    Out.Log(TEXT(","));
    Value->ExportCppItem(Out);
    Out.Log(TEXT(">"));
}

void UStructProperty::ExportCppItem(FOutputDevice& Out) const
{
    Out.Logf(TEXT("%s"), Struct->GetNameCPP());
}

// ---- C++ declarations --------------------------------------------------------------------------------------

// Writes the C++ declaration of a property. It depends on the context: a boolean member is a bit field, a
// string member is of a NoInit type, and parameters are passed by reference or, for arrays, by pointer.
void UProperty::ExportCpp(FOutputDevice& Out, UBOOL IsLocal, UBOOL IsParm) const
{
    const UBOOL IsBool = IsA(UBoolProperty::StaticClass());
    const UBOOL IsString = IsA(UStrProperty::StaticClass());
    const UBOOL IsOut = IsParm && (PropertyFlags & PROP_OutParm);
    const UBOOL IsMember = !IsParm && !IsLocal;
    const UBOOL IsArray = ArrayDim != 1;

    // An input string becomes "const FString& Name", so the callee can't change the caller's
    // string. An output string must stay writable.
    if (IsString && IsParm && !IsOut)
        Out.Log(TEXT("const "));
    ExportCppItem(Out);

    // The order of these tests matters: an array parameter gets the pointer even if it is an
    // output. "NoInit " has no space in front, so that it joins the type: "FStringNoInit Name".
    const TCHAR* Prefix = TEXT(" ");
    if (IsParm && IsArray && !IsBool)
        Prefix = TEXT("* ");
    else if (IsOut || (IsParm && IsString))
        Prefix = TEXT("& ");
    else if (IsMember && IsString)
        Prefix = TEXT("NoInit ");
    Out.Logf(TEXT("%s%s"), Prefix, GetName());

    // A parameter array is written as a pointer, without its size: four INTs are "INT Name[4]" as
    // a member, but "INT* Name" as a parameter. Booleans get no pointer, so they keep the
    // dimension.
    const UBOOL LosesDimension = !IsBool && (IsParm || (IsLocal && IsString));
    if (IsArray && !LosesDimension)
        Out.Logf(TEXT("[%i]"), ArrayDim);
    else if (IsBool && IsMember)
        Out.Log(TEXT(":1"));
}
