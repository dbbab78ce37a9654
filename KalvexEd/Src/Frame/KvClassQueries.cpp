/*
 * Answers text queries about the loaded classes and provides helpers for lists of names. Query
 * reads the command word and its parameters, FindClasses collects the matching classes, and
 * AddName joins their names into the answer. ParseStringToArray and SplitNames go the other way,
 * from text to names.
 */
#include "KvClassQueries.h"
#include <algorithm>
#include <set>
#include <vector>
#include "Base/KvTrim.h"

constexpr size_t MaxClasses = 1024;

template<class T>
static std::vector<UClass*> FindClasses(T IsWanted)
{
    std::vector<UClass*> Found;
    // The limit applies while collecting, before any sorting. With more matches, a sorted answer
    // holds the first 1024 found, not the first 1024 by name.
    for (FObjectCursor It(UClass::StaticClass()); It && Found.size() < MaxClasses; ++It)
        if (UClass* Class = static_cast<UClass*>(*It); IsWanted(Class))
            Found.push_back(Class);
    return Found;
}

static UClass* ParseClass(const TCHAR* Item, const TCHAR* Key)
{
    UClass* Class = nullptr;
    ParseObject(Item, Key, Class, ANY_OUTER);
    return Class;
}

static FString ListChildren(const UClass* Parent)
{
    // Collects every class that has a subclass in one pass, so that choosing the prefix takes just
    // a lookup for each child.
    std::set<const UClass*> Parents;
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
        Parents.insert(static_cast<UClass*>(*It)->GetSuperClass());
    FString Result;
    for (const UClass* Class :
         FindClasses([=](const UClass* Each) { return Each->GetSuperClass() == Parent; }))
        AddName(Result, FString(Parents.count(Class) ? TEXT("C") : TEXT("_")) + Class->GetName());
    return Result;
}

static FString ListClassAndSubclasses(const UClass* BaseClass, UBOOL IsConcrete)
{
    std::vector<UClass*> Classes = FindClasses(
        [=](const UClass* Each) {
            // Without a base class nothing matches, and the answer is empty.
            return BaseClass && Each->IsChildOf(BaseClass) &&
                   !(IsConcrete && (Each->ClassFlags & CLASS_Abstract));
        });
    std::ranges::sort(Classes, [](const UClass* A, const UClass* B) { return ClassNameCompare(A, B) < 0; });
    FString Result;
    for (const UClass* Class : Classes)
        AddName(Result, Class->GetName());
    return Result;
}

void Query(ULevel*, const TCHAR* Item, FString* Output)
{
    guard(Query);
    // ParseCommand moves Item past the word that it recognizes. If neither word matches, Output
    // stays unchanged.
    if (ParseCommand(&Item, TEXT("QUERY")))
        *Output = ListChildren(ParseClass(Item, TEXT("PARENT=")));
    else if (ParseCommand(&Item, TEXT("GETCHILDREN")))
    {
        UBOOL IsConcrete = 0;
        ParseUBOOL(Item, TEXT("CONCRETE="), IsConcrete);
        *Output = ListClassAndSubclasses(ParseClass(Item, TEXT("CLASS=")), IsConcrete);
    }
    unguard;
}

INT ClassNameCompare(const UClass* A, const UClass* B)
{
    return appStricmp(A->GetName(), B->GetName());
}

void ParseStringToArray(const TCHAR* Delimiter, const FString& Text, TArray<FString>* Array)
{
    const TCHAR* Piece = *Text;
    // "A,B" gives "A" and "B". "A,,B" gives "A" and ",B", because the second delimiter is found
    // right at the start of a piece.
    for (const TCHAR* End; (End = appStrchr(Piece, *Delimiter)) && End != Piece; Piece = End + 1)
        Array->AddItem(FString(INT(End - Piece), Piece));
    Array->AddItem(Piece);
}

TArray<FString> SplitNames(const FString& Text, const TCHAR* Separator)
{
    TArray<FString> Names;
    // Without this check, an empty text would give one empty name.
    if (Text)
        ParseStringToArray(Separator, Text, &Names);
    for (FString& Name : Names)
        Name = appTrimBlanks(Name);
    return Names;
}

void AddName(FString& List, const FString& Name, const TCHAR* Separator)
{
    List += (List ? FString(Separator) : FString()) + Name;
}

FString GetFilenameOnly(FString Path)
{
    // Removes the folders first, since they can contain dots: "..\maps\Box.t3d" becomes "Box.t3d",
    // then "Box". Without a backslash, the search gives -1 and Mid(0) keeps the whole name.
    Path = Path.Mid(Path.InStr(TEXT("\\"), 1) + 1);
    const INT Dot = Path.InStr(TEXT("."));
    return Dot == INDEX_NONE ? Path : Path.Left(Dot);
}
