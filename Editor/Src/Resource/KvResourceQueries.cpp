// Lists packages, groups and their objects for browsers. The list of a missing package is empty.

#include <algorithm>
#include "KvEditorCommand.h"
#include "KvResources.h"
#include "Mesh/KvMesh.h"

// Joins the names, sorted and without duplicates. Puts a name in quotes if it contains the separator: some
// lists are separated by blanks, and names of files can contain blanks.
static FString Join(TArray<FString>& Names, const TCHAR* Separator)
{
    // Sorting, which changes the caller's array, puts equal names side by side, so a comparison
    // with the previous name finds all duplicates.
    std::sort(Names.begin(), Names.end());
    FString Result;
    for (INT i = 0; i < Names.Num(); i++)
    {
        if (i && Names(i) == Names(i - 1))
            continue;
        // With a blank as separator, "My Song" gets quotes and "Brick" doesn't. With a comma, only
        // names that contain a comma get them.
        const TCHAR* Quote = Names(i).InStr(Separator) == INDEX_NONE ? TEXT("") : TEXT("\"");
        // Index 0 is never skipped, so a later name that gets here has one before it and needs the
        // separator: A, A, B becomes "A,B".
        Result += (i ? FString(Separator) : FString()) + Quote + Names(i) + Quote;
    }
    return Result;
}

// Works backwards from the objects: a package is listed only if it holds a listed object of the
// class. Join reduces the many equal names to one.
static FString ListPackages(UEditorEngine& Editor, const TCHAR* Parms)
{
    Editor.Packages->LoadAll();
    TArray<FString> Names;
    for (const UObject* Object : GetResources(GetClass(Parms)))
        Names.AddItem(GetTopPackage(Object)->GetName());
    return Join(Names, TEXT(","));
}

// Objects in no group give an empty name. It is skipped, or else the list would contain an empty
// entry.
static FString ListGroups(UEditorEngine& Editor, const TCHAR* Parms)
{
    TArray<FString> Names;
    if (const UPackage* Package = Editor.Packages->Find(GetValue(Parms, TEXT("PACKAGE="))))
        for (const UObject* Object : GetResources(GetClass(Parms), Package))
            if (const FString Group = GetGroup(Object); Group)
                Names.AddItem(Group);
    return Join(Names, TEXT(","));
}

// Returns the object's name with its group, but without the package
static FString GetShortName(const UObject* Object)
{
    return Object->GetPathName(GetTopPackage(Object));
}

static FString ListAll(UEditorEngine& Editor, const UClass* Class)
{
    Editor.Packages->LoadAll();
    TMap<FString, INT> Counts;
    const TArray<UObject*> Objects = GetResources(Class);
    for (const UObject* Object : Objects)
    {
        const INT* Count = Counts.Find(GetShortName(Object));
        Counts.Set(GetShortName(Object), Count ? *Count + 1 : 1);
    }
    // Song files aren't in Counts. A file and a song object that are both listed as "Theme" become
    // one entry in Join.
    TArray<FString> Names = Class == UMusic::StaticClass() ? GetSongFiles() : TArray<FString>();
    for (const UObject* Object : Objects)
        Names.AddItem(*Counts.Find(GetShortName(Object)) == 1 ? GetShortName(Object)
                                                              : FString(Object->GetPathName()));
    return Join(Names, TEXT(" "));
}

// For Walls.Stone.Brick, the package alone gives "Stone.Brick", and package and group give
// "Brick". Without a package, ListAll decides how much of the path is needed.
static FString ListObjects(UEditorEngine& Editor, const TCHAR* Parms)
{
    const UClass* Class = GetClass(Parms, TEXT("TYPE="));
    FString PackageName;
    if (!Parse(Parms, TEXT("PACKAGE="), PackageName))
        return ListAll(Editor, Class);
    const FString Group = GetValue(Parms, TEXT("GROUP="));
    TArray<FString> Names;
    if (const UPackage* Package = Editor.Packages->Find(PackageName))
        for (const UObject* Object : GetResources(Class, Package))
            if (!Group || GetGroup(Object) == Group)
                Names.AddItem(Group ? FString(Object->GetName()) : GetShortName(Object));
    return Join(Names, TEXT(" "));
}

static FString GetSoundFileType(UEditorEngine& Editor, const TCHAR* Parms)
{
    const USound* Sound = FindResource<USound>(Editor, GetValue(Parms, TEXT("NAME=")));
    return !Sound ? TEXT("") : Sound->Flags & SOUND_Compressed ? TEXT("XA") : TEXT("WAV");
}

// A mesh that isn't found counts as 0 sequences, so the answer is a number in either case.
static FString CountSequences(UEditorEngine& Editor, const TCHAR* Parms)
{
    const UMesh* Mesh = FindResource<UMesh>(Editor, GetValue(Parms, TEXT("NAME=")));
    return FString::Printf(TEXT("%i"), Mesh ? GetSequences(Mesh).Num() : 0);
}

// Describes an animation sequence. Browsers read the numbers by their positions from the text's end, so the
// numbers have fixed widths.
static FString DescribeSequence(UEditorEngine& Editor, const TCHAR* Parms)
{
    INT Number = 0;
    Parse(Parms, TEXT("NUM="), Number);
    const UMesh* Mesh = FindResource<UMesh>(Editor, GetValue(Parms, TEXT("NAME=")));
    // NUM comes from the command's text, so it must be checked before it is used as an index.
    if (!Mesh || !GetSequences(Mesh).IsValidIndex(Number))
        return FString();
    const FMeshAnimSeq& Sequence = GetSequences(Mesh)(Number);
    // %03i sets only a minimum width. Without Min, 1200 frames would take four digits and shift
    // the positions; with it, sequence 5 gives "Walk 005 999".
    return FString::Printf(TEXT("%s %03i %03i"), *Sequence.Name, Number, Min(Sequence.NumFrames, 999));
}

// Each row pairs two words with the function that answers them. All functions share one signature,
// so a new query needs a function and a row.
static constexpr FEditorQuery Queries[] = {
    {TEXT("OBJ"), TEXT("PACKAGES"), ListPackages},       {TEXT("OBJ"), TEXT("GROUPS"), ListGroups},
    {TEXT("OBJ"), TEXT("QUERY"), ListObjects},           {TEXT("SOUND"), TEXT("FILETYPE"), GetSoundFileType},
    {TEXT("MESH"), TEXT("NUMANIMSEQS"), CountSequences}, {TEXT("MESH"), TEXT("ANIMSEQ"), DescribeSequence},
};
static const FEditorTables Tables({}, Queries);
