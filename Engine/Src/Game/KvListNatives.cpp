// Native functions, called by script, that list installed classes, skins and maps, and the contents of the
// download cache.

#include "../Net/KvCacheIndex.h"
#include "Engine.h"
#include "Object/KvDriverRegistry.h"
#include "Script/KvNativeFunction.h"
#include "Script/KvServerScript.h"

// ---- Registered classes and skins --------------------------------------------------------------------------

static FRegistryObjectInfo GetRegisteredClass(const FString& ClassName, INT Num)
{
    TArray<FRegistryObjectInfo> Found;
    UObject::GetRegistryObjects(
        Found, UClass::StaticClass(),
        static_cast<UClass*>(UObject::StaticFindObjectChecked(UClass::StaticClass(), ANY_OUTER, *ClassName)),
        0);
    return Found.IsValidIndex(Num) ? Found(Num) : FRegistryObjectInfo();
}

KV_FUNCTION(FString, AActor, GetNextInt, (const FString& ClassName, INT Num))
{
    return GetRegisteredClass(ClassName, Num).Name;
}

KV_FUNCTION(void, AActor, GetNextIntDesc,
            (const FString& ClassName, INT Num, FString& Entry, FString& Description))
{
    const FRegistryObjectInfo Info = GetRegisteredClass(ClassName, Num);
    Entry = Info.Name;
    Description = Info.Description;
}

// Chooses one of the installed skins whose names begin with Prefix. Dir selects the skin after CurrentSkin
// (1), the one before it (-1), or CurrentSkin itself (0). The first skin follows the last one. But there is
// no skin before the first one: SkinName is then empty. If CurrentSkin isn't installed, the last skin is
// chosen.
KV_FUNCTION(void, AActor, GetNextSkin,
            (const FString& Prefix, const FString& CurrentSkin, INT Dir, FString& SkinName,
             FString& SkinDesc))
{
    TArray<FRegistryObjectInfo> Textures, Skins;
    UObject::GetRegistryObjects(Textures, UTexture::StaticClass(), nullptr, 0);
    INT Current = INDEX_NONE;
    for (const FRegistryObjectInfo& Texture : Textures)
        if (appStrnicmp(*Texture.Name, *Prefix, Prefix.Len()) == 0)
        {
            const INT Index = Skins.AddItem(Texture);
            if (Current == INDEX_NONE && Texture.Name == CurrentSkin)
                Current = Index;
        }
    INT Chosen = Skins.Num() - 1;
    if (Current != INDEX_NONE)
        Chosen = Dir == -1 ? Current - 1 : Dir == 0 ? Current : (Current + 1) % Skins.Num();
    const FRegistryObjectInfo Skin = Skins.IsValidIndex(Chosen) ? Skins(Chosen) : FRegistryObjectInfo();
    SkinName = Skin.Name;
    SkinDesc = Skin.Description;
}

// ---- Maps --------------------------------------------------------------------------------------------------

static TArray<FString> FindMaps(const FString& Prefix)
{
    const FString Pattern = FString(TEXT("*.")) + FURL::DefaultMapExt;
    TArray<FString> Maps;
    const auto Add = [&](const FString& Root)
    {
        for (const FString& Path : GSys->Paths)
        {
            const INT Start = Path.InStr(Pattern);
            if (Start < 0)
                continue;
            for (const FString& File :
                 GFileManager->FindFiles(*(Root + Path.Left(Start) + Prefix + Pattern), 1, 0))
                Maps.AddUnique(appGetFilePart(*File));
        }
    };
    Add(FString());
    if (GCdPath[0])
        Add(FString(GCdPath) + TEXT("System\\"));
    return Maps;
}

KV_FUNCTION(FString, AActor, GetMapName, (const FString& Prefix, const FString& MapName, INT Dir))
{
    // Script passes the first letters of the map names that it searches for. Removes folders from this text,
    // so that script can't list files outside of the map folders.
    const TArray<FString> Maps = FindMaps(appGetFilePart(*Prefix));
    if (!Maps.Num())
        return FString();
    for (INT i = 0; i < Maps.Num(); i++)
        if (appStrcmp(*Maps(i), *MapName) == 0)
        {
            const SQWORD Next = SQWORD(i) + Dir;
            return Maps(Next < 0 ? Maps.Num() - 1 : Next >= Maps.Num() ? 0 : INT(Next));
        }
    return Maps(0);
}

// ---- Download cache ----------------------------------------------------------------------------------------

// Returns the GUID and file name of a file in the download cache. Refuses script from servers, because the
// cache reveals which servers the player has visited.
KV_FUNCTION(UBOOL, AActor, GetCacheEntry, (FFrame & Stack, INT Num, FString& GUID, FString& Filename))
{
    GUID.Empty();
    Filename.Empty();
    if (appRefuseServerScript(Stack, EScriptArea::Files, TEXT("GetCacheEntry")))
        return 0;
    const FCacheIndex Index;
    if (const TMultiMap<FString, FString>* Files = Index.GetFiles())
        for (const auto& Pair : *Files)
            if (Pair.Value && Num-- == 0)
            {
                GUID = Pair.Key;
                Filename = Pair.Value;
                return 1;
            }
    return 0;
}

// Finds the folder that contains the packages with this extension
static UBOOL FindFolder(const FString& Extension, FString& Folder)
{
    for (const FString& Path : GSys->Paths)
        if (Path.Right(Extension.Len()) == Extension)
        {
            Folder = Path.Left(INT(appGetFilePart(*Path) - *Path));
            return 1;
        }
    return 0;
}

KV_FUNCTION(UBOOL, AActor, MoveCacheEntry,
            (FFrame & Stack, const FString& GUID, std::optional<FString> NewFilename))
{
    if (appRefuseServerScript(Stack, EScriptArea::Files, TEXT("MoveCacheEntry")))
        return 0;
    FCacheIndex Index;
    const FString OldName = Index.GetName(GUID);
    if (!OldName)
        return 0;
    const FString Name = appGetFilePart(NewFilename && *NewFilename ? **NewFilename : *OldName);
    const INT Dot = Name.InStr(TEXT("."), 1);
    if (Dot < 0)
    {
        GLog->Logf(TEXT("MoveCacheEntry: No extension: %s"), *Name);
        return 0;
    }
    FString Folder;
    if (!FindFolder(Name.Mid(Dot), Folder))
        return 0;
    const FString Source = GSys->CachePath * appGetFilePart(*GUID) + GSys->CacheExt, Target = Folder + Name;
    GLog->Logf(TEXT("MoveCacheEntry: %s -> %s"), *Source, *Target);
    if (appFileExists(*Target) || !GFileManager->Move(*Target, *Source, 0))
        return 0;
    Index.Forget(GUID);
    return 1;
}
