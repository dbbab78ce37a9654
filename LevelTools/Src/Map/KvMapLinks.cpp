#include <set>
#include <vector>
#include "KvMapLinks.h"

// ---- Object references -------------------------------------------------------------------------------------

// Loads an object. StaticLoadObject finds only objects of exactly the given class, but the texture of a polygon can
// also be a ScriptedTexture, for example.
static UObject* Load(UClass* Class, const FString& Path)
{
    std::vector<UClass*> Classes{Class};
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
        if (*It != Class && static_cast<UClass*>(*It)->IsChildOf(Class))
            Classes.push_back(static_cast<UClass*>(*It));
    for (UClass* Each : Classes)
        if (UObject* Object =
                UObject::StaticLoadObject(Each, nullptr, *Path, nullptr, LOAD_NoWarnDevice | LOAD_NoLogLine))
            return Object;
    return nullptr;
}

// A path such as Castle.Walls.Stone names one certain object, so it is loaded if necessary. Only if it doesn't
// exist, an object of the same name in another package takes its place.
UObject* FindByText(UClass* Class, const FString& Name)
{
    const UBOOL IsPath = Name.InStr(TEXT(".")) > 0;
    UObject* Object = IsPath ? UObject::StaticFindObject(Class, nullptr, *Name) : nullptr;
    if (IsPath && !Object)
        Object = Load(Class, Name);
    return Object ? Object : UObject::StaticFindObject(Class, ANY_OUTER, *Name);
}

UBOOL FindReferenced(ULevel* Level, const FTextActors& Actors, UClass* Class, const FString& Path,
                     UObject*& Object)
{
    if (!Class->IsChildOf(AActor::StaticClass()))
        return (Object = FindByText(Class, Path)) != nullptr;
    if (AActor* const* Actor = Actors.Find(Path.Mid(Path.InStr(TEXT("."), 1) + 1)))
        Object = *Actor;
    else if (AActor* Other = static_cast<AActor*>(UObject::StaticFindObject(Class, ANY_OUTER, *Path));
             Other && Other->XLevel == Level)
        Object = Other;
    return 1;
}

// ---- Unique actor tags -------------------------------------------------------------------------------------

// Returns whether a variable can contain a tag, a name that connects actors. For example, a trigger starts
// the actors with a certain tag. Users choose the tags, so only variables that they can edit contain one. The
// variables listed here contain other names.
static UBOOL CanBeTag(const UProperty* Property)
{
    for (const TCHAR* Other : {TEXT("InitialState"), TEXT("GroupName"), TEXT("AnimSequence")})
        if (Property->GetFName() == FName(Other))
            return 0;
    return (Property->PropertyFlags & PROP_Edit) != 0;
}

// Calls Visit for each tag that the actor has or refers to. Visit may change the tag.
template<class T>
static void ForEachTag(AActor* Actor, T Visit)
{
    for (TFieldCursor<UNameProperty> It(Actor->GetClass()); It; ++It)
        if (CanBeTag(*It))
            for (INT i = 0; i < It->ArrayDim; i++)
                Visit(*reinterpret_cast<FName*>(reinterpret_cast<BYTE*>(Actor) + It->Offset +
                                                i * It->ElementSize));
    if (ATeleporter* Teleporter = Cast<ATeleporter>(Actor); Teleporter && Teleporter->URL.Len() < NAME_SIZE)
    {
        FName Tag(*Teleporter->URL, NAMEFIND_Find); // destination's tag; None if the URL leads to another map
        const FName Old = Tag;
        Visit(Tag);
        if (!(Tag == Old))
            Teleporter->URL = *Tag;
    }
}

void MakeTagsUnique(ULevel* Level, const TArray<AActor*>& NewActors)
{
    const std::set<const AActor*> New(NewActors.begin(), NewActors.end());
    // The new actors come from a text that is added to the level. Tags connect them with each other: a
    // trigger starts all actors with a certain tag. If an old actor of the level has the same tag, a new
    // trigger would start the old actor, too. So the tag of the new actors must be renamed. ReferencedTags
    // contains the tags to which the new actors refer. ExistingTags contains the tags of the old actors.
    TMap<FName, INT> ReferencedTags, ExistingTags;
    for (AActor* Actor : NewActors)
        ForEachTag(Actor,
                   [&](FName& Tag)
                   {
                       if (&Tag != &Actor->Tag)
                           ReferencedTags.Set(Tag, 1);
                   });
    for (const AActor* Actor : Level->Actors)
        if (Actor && !New.count(Actor))
            ExistingTags.Set(Actor->Tag, 1);

    TMap<FName, FName> NewTags;
    for (const AActor* Actor : NewActors)
    {
        const FName Tag = Actor->Tag;
        if (Tag == NAME_None || !ReferencedTags.Find(Tag) || !ExistingTags.Find(Tag) || NewTags.Find(Tag))
            continue;
        FName Free = Tag;
        for (INT Number = 2; ExistingTags.Find(Free) || ReferencedTags.Find(Free); Number++)
            Free = FName(*(FString(*Tag).Left(NAME_SIZE - 12) + FString::Printf(TEXT("%i"), Number)));
        NewTags.Set(Tag, Free);
        ExistingTags.Set(Free, 1);
    }
    for (AActor* Actor : NewActors)
        ForEachTag(Actor,
                   [&](FName& Tag)
                   {
                       if (const FName* Free = NewTags.Find(Tag))
                           Tag = *Free;
                   });
}
