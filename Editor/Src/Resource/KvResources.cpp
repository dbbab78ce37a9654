/*
 * Collects the objects of a class that are in memory, and finds them by the end of their path.
 * GetResources is the base: it walks the objects, filters them with IsListed and the font pages,
 * and sorts them. FindResources narrows this list and moves preferred matches to the front,
 * relying on the sorted order for the rest. Nothing is cached, so each call walks all objects of
 * the class again.
 */
#include "KvResources.h"

#include <algorithm>
#include "Mesh/KvSkeletalMesh.h"
#include "Texture/KvFont.h"

static TArray<const UObject*> GetFontPages()
{
    TArray<const UObject*> Pages;
    for (FObjectCursor It(UFont::StaticClass()); It; ++It)
        for (const FFontPage& Page : static_cast<UFont*>(*It)->Pages)
            Pages.AddItem(Page.Texture);
    return Pages;
}

// ---- Listing resources -------------------------------------------------------------------------------------

// Returns whether browsers list an object. They don't list the objects that a map contains. They also don't
// list classes that exist only in native code, and classes without source text.
static UBOOL IsListed(const UObject* Object)
{
    if (const UClass* Class = Cast<UClass>(Object); Class && !Class->ScriptText)
        return 0;
    // Top packages have no outer, so that test comes first. The direct outer must be a package or
    // a group, which leaves out objects inside other objects.
    return Object->GetOuter() && Object->GetOuter()->IsA(UPackage::StaticClass()) &&
           !(Object->GetFlags() & RF_Transient) && (GetTopPackage(Object)->PackageFlags & PKG_InMemory);
}

TArray<UObject*> GetResources(const UClass* Class, const UPackage* Package)
{
    guard(GetResources);
    const TArray<const UObject*> FontPages = GetFontPages();
    TArray<UObject*> Result;
    for (FObjectCursor It(const_cast<UClass*>(Class)); It; ++It)
        if (IsListed(*It) && (!Package || It->IsIn(Package)) && FontPages.IndexOf(*It) == INDEX_NONE)
            Result.AddItem(*It);
    std::sort(Result.begin(), Result.end(),
              [](const UObject* A, const UObject* B)
              {
                  const INT Order = appStricmp(A->GetName(), B->GetName());
                  // Objects of different packages can have equal names. The path then decides, so
                  // that the order doesn't depend on the order of the walk.
                  return Order ? Order < 0 : FString(A->GetPathName()) < B->GetPathName();
              });
    return Result;
    unguard;
}

// For Walls.Stone.Brick this is "Stone", and nested groups are joined with dots. The object must
// have an outer, as all listed objects do.
FString GetGroup(const UObject* Object)
{
    UPackage* Package = GetTopPackage(Object);
    return Object->GetOuter() == Package ? FString() : FString(Object->GetOuter()->GetPathName(Package));
}

TArray<FString> GetSongFiles()
{
    TArray<FString> Names;
    // Cuts off the four characters of ".ogg".
    for (const FString& File : GFileManager->FindFiles(TEXT("..\\Music\\*.ogg"), 1, 0))
        Names.AddItem(File.LeftChop(4));
    return Names;
}

UBOOL IsSongFile(const FString& Name)
{
    return GetSongFiles().IndexOf(Name) != INDEX_NONE;
}

// ---- Finding resources by name -----------------------------------------------------------------------------

static UBOOL EndsWith(const FString& Path, const FString& Name)
{
    const INT Rest = Path.Len() - Name.Len();
    // A match must start at the path's beginning or after a dot. In "Walls.Stone.Brick",
    // "Stone.Brick" leaves 6 characters, the last one a dot, and matches; "rick" follows a "B" and
    // doesn't.
    return Rest >= 0 && Path.Right(Name.Len()) == Name && (Rest == 0 || (*Path)[Rest - 1] == '.');
}

TArray<UObject*> FindResources(const UEditorEngine& Editor, const UClass* Class, const FString& Name,
                               const UPackage* Package)
{
    guard(FindResources);
    TArray<UObject*> Result;
    if (!Name)
        return Result;
    for (UObject* Object : GetResources(Class, Package))
        if (EndsWith(Object->GetPathName(), Name))
            Result.AddItem(Object);
    // The later partition has the higher priority, so the current texture comes first even if it
    // is in a group. Both are stable, which keeps the sorted order among the other matches.
    std::stable_partition(Result.begin(), Result.end(),
                          [](const UObject* Object) { return !GetGroup(Object); });
    std::stable_partition(Result.begin(), Result.end(),
                          [&](const UObject* Object) { return Object == Editor.CurrentTexture; });
    return Result;
    unguard;
}

// ---- Mesh animation sequences ------------------------------------------------------------------------------

const TArray<FMeshAnimSeq>& GetSequences(const UMesh* Mesh)
{
    // A skeletal mesh with a default animation uses the sequences of that animation, not its own.
    // Mesh must not be null, and the returned reference is valid only as long as its owner.
    const USkeletalMesh* Skeleton = Cast<USkeletalMesh>(Mesh);
    return Skeleton && Skeleton->DefaultAnim ? Skeleton->DefaultAnim->AnimSeqs : Mesh->AnimSeqs;
}
