/*
 * Reads the comma-separated group names of a level's actors into a list of groups, and writes
 * changes of membership and visibility back to the actors and the level info. Most changes follow
 * one path: an actor's names are split, edited as a vector and handed to SetGroups, which joins
 * and stores them. Groups says which groups are visible, and IsHidden derives from it whether an
 * actor should be hidden, so Groups must be up to date before actors are changed.
 */
#include "KvActorGroups.h"
#include <algorithm>
#include "Frame/KvClassQueries.h"

static std::vector<FString> Split(const FString& Text)
{
    const TArray<FString> Names = SplitNames(Text);
    return {Names.begin(), Names.end()};
}

static FString Join(const std::vector<FString>& Names)
{
    FString Result;
    for (const FString& Name : Names)
        AddName(Result, Name);
    return Result;
}

static UBOOL Has(const std::vector<FString>& Names, const FString& Name)
{
    return std::ranges::count(Names, Name) > 0;
}

static std::vector<FString> GetGroups(const AActor* Actor)
{
    return Split(*Actor->GroupName);
}

FActorGroups::FActorGroups(ULevel* InLevel) : Level(InLevel)
{
    guard(FActorGroups::FActorGroups);
    const std::vector<FString> VisibleNames = Split(*Level->GetLevelInfo()->VisibleGroups);
    for (const AActor* Actor : GetActors())
        for (const FString& Name : GetGroups(Actor))
        {
            // A new group starts with the visibility that the level info gives it; a single shown
            // actor, here or later in the loop, is enough to make it visible.
            if (!Find(Name))
                Groups.push_back({Name, Has(VisibleNames, Name)});
            // Finds the group again instead of keeping a pointer, since push_back can move the
            // elements.
            if (!Actor->bHiddenInEditor)
                Find(Name)->IsVisible = 1;
        }
    unguard;
}

FActorGroups::FGroup* FActorGroups::Find(const FString& Name)
{
    const auto Found = std::ranges::find(Groups, Name, &FGroup::Name);
    return Found == Groups.end() ? nullptr : &*Found;
}

std::vector<AActor*> FActorGroups::GetActors() const
{
    std::vector<AActor*> Result;
    // The list can contain null entries and deleted actors. Cameras, the level's own brush and
    // classes that are hidden by default are left out too, so showing a group can't reveal them
    // and selecting one can't select them.
    for (AActor* Actor : Level->Actors)
        if (Actor && !Actor->bDeleteMe && !Actor->IsA(ACamera::StaticClass()) && Actor != Level->Brush() &&
            !Actor->GetClass()->GetDefaultActor()->bHiddenInEditor)
            Result.push_back(Actor);
    return Result;
}

// ---- Group changes, visibility and selection ---------------------------------------------------------------

UBOOL FActorGroups::IsHidden(const std::vector<FString>& Names)
{
    // One hidden group is enough to hide an actor, even if its other groups are visible. Names
    // that aren't in Groups count as visible, and an actor without groups isn't hidden.
    return std::ranges::any_of(Names,
                               [this](const FString& Name)
                               {
                                   const FGroup* Group = Find(Name);
                                   return Group && !Group->IsVisible;
                               });
}

static void SetHidden(AActor* Actor, UBOOL IsNowHidden)
{
    if (Actor->bHiddenInEditor == DWORD(IsNowHidden))
        return;
    Actor->Modify();
    Actor->bHiddenInEditor = IsNowHidden;
}

// Sets an actor's groups. Hides or shows the actor only if it moves between hidden and visible groups, so an
// actor that was hidden individually stays hidden. If the names are too long together, throws an error
// message that mentions Added, the name of the group to add.
void FActorGroups::SetGroups(AActor* Actor, const std::vector<FString>& Names, const FString& Added)
{
    const std::vector<FString> Old = GetGroups(Actor);
    const FString Text = Join(Names);
    // This check comes before Modify, so an actor whose text would be too long keeps its old
    // groups. A text of NAME_SIZE - 1 characters is still accepted.
    if (Text.Len() > MaxLength)
        appThrowf(TEXT("Group Name for actor %s has exceded the limit of %d characters! \n\n If we added the "
                       "newGroup %s it would be %d characters."),
                  Actor->GetName(), NAME_SIZE, *Added, Text.Len());
    const FName Name = Text ? FName(*Text) : FName(NAME_None);
    if (Name == Actor->GroupName)
        return;
    Actor->Modify();
    Actor->GroupName = Name;
    // An actor that goes from hidden group A to visible group B yields 0 now and 1 before, so it
    // is shown. Between two visible groups both values are 0, and the flag stays as it is.
    if (const UBOOL IsNowHidden = IsHidden(GetGroups(Actor)); IsNowHidden != IsHidden(Old))
        Actor->bHiddenInEditor = IsNowHidden;
}

void FActorGroups::StoreVisibleGroups(const std::vector<FString>& Names)
{
    ALevelInfo* Info = Level->GetLevelInfo();
    const FString Text = Join(Names);
    // Compares the joined text, so the same names in another order count as a change and are
    // stored.
    if (Text == *Info->VisibleGroups)
        return;
    Info->Modify();
    Info->VisibleGroups = Text;
}

void FActorGroups::SetVisible(const std::vector<FString>& Visible)
{
    guard(FActorGroups::SetVisible);
    std::vector<FString> Changed;
    for (FGroup& Group : Groups)
        if (const UBOOL IsNowVisible = Has(Visible, Group.Name); IsNowVisible != Group.IsVisible)
        {
            // Groups is updated completely before the loop over the actors, because IsHidden reads
            // it. If A and B were visible and only A is to stay so, Changed holds just B: an actor
            // in "A,B" gets hidden, while one in A alone isn't touched and keeps its individual
            // state.
            Group.IsVisible = IsNowVisible;
            Changed.push_back(Group.Name);
        }
    for (AActor* Actor : GetActors())
        if (const std::vector<FString> Names = GetGroups(Actor);
            std::ranges::any_of(Names, [&](const FString& Name) { return Has(Changed, Name); }))
            SetHidden(Actor, IsHidden(Names));
    StoreVisibleGroups(Visible);
    unguard;
}

void FActorGroups::Create(const FString& Name)
{
    std::vector<FString> Visible{Name};
    for (const FGroup& Group : Groups)
        if (Group.IsVisible && Group.Name != Name)
            Visible.push_back(Group.Name);
    // Visibility comes first: if the name belongs to a hidden group, adding the selected actors
    // before it is shown would hide them.
    SetVisible(Visible);
    Add(Name);
}

void FActorGroups::Add(const FString& Name)
{
    guard(FActorGroups::Add);
    for (AActor* Actor : GetActors())
    {
        std::vector<FString> Names = GetGroups(Actor);
        if (!Actor->bSelected || Has(Names, Name))
            continue;
        Names.push_back(Name);
        SetGroups(Actor, Names, Name);
    }
    unguard;
}

void FActorGroups::Remove(const FString& Name, UBOOL IsSelectionOnly)
{
    guard(FActorGroups::Remove);
    for (AActor* Actor : GetActors())
        if (Actor->bSelected || !IsSelectionOnly)
        {
            std::vector<FString> Names = GetGroups(Actor);
            // Only this name is taken out; an actor that loses its last group gets NAME_None from
            // SetGroups.
            std::erase(Names, Name);
            SetGroups(Actor, Names);
        }
    unguard;
}

void FActorGroups::Rename(const FString& Old, const FString& New)
{
    guard(FActorGroups::Rename);
    if (Old == New)
        return;
    std::vector<FString> VisibleNames = Split(*Level->GetLevelInfo()->VisibleGroups);
    if (!Find(New))
    {
        // A leftover entry for New, a group without actors, is erased first; otherwise the
        // replacement could list the name twice.
        std::erase(VisibleNames, New);
        std::ranges::replace(VisibleNames, Old, New);
        // The new group takes over the visibility of Old, so SetGroups finds no difference and the
        // renamed group's actors keep their hidden flags. If New existed already, this block is
        // skipped and the actors follow the visibility of New.
        Groups.push_back({New, !Find(Old) || Find(Old)->IsVisible});
    }
    std::erase(VisibleNames, Old);
    StoreVisibleGroups(VisibleNames);
    for (AActor* Actor : GetActors())
    {
        std::vector<FString> Names = GetGroups(Actor);
        if (!Has(Names, Old))
            continue;
        // The new name takes the old one's place: "Old,B" becomes "New,B". An actor in "Old,New"
        // just loses Old, so that New doesn't appear twice.
        if (!Has(Names, New))
            std::ranges::replace(Names, Old, New);
        std::erase(Names, Old);
        SetGroups(Actor, Names, New);
    }
    unguard;
}

void FActorGroups::Select(const std::vector<FString>& Names, UBOOL bSelect)
{
    // With bSelect set, a hidden actor of these groups is deselected, not merely skipped. Actors
    // outside the groups keep their selection.
    for (AActor* Actor : GetActors())
        if (std::ranges::any_of(GetGroups(Actor), [&](const FString& Name) { return Has(Names, Name); }))
            Actor->bSelected = bSelect && !Actor->bHiddenInEditor;
}

void FActorGroups::DeselectHidden()
{
    for (AActor* Actor : GetActors())
        if (Actor->bHiddenInEditor)
            Actor->bSelected = 0;
}
