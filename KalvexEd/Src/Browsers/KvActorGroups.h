#pragma once
// The named groups of the level's actors. Group names are stored in AActor::GroupName and, for visible
// groups, in ALevelInfo::VisibleGroups, separated by commas.

#include "KvEditorEngine.h"

// A snapshot of the level's groups. Constructing it doesn't change the level.
class FActorGroups
{
public:
    explicit FActorGroups(ULevel* InLevel);

    // A group is visible if the level info lists it, or if one of its actors is shown.
    struct FGroup
    {
        FString Name;
        UBOOL IsVisible;
    };
    std::vector<FGroup> Groups; // the level's actor groups, ordered by their first occurrence in its actors

    FGroup* Find(const FString& Name); // returns null if there is no group with this name

    // Functions that change groups. The caller must have begun an undo step. Only actors whose values change
    // are recorded in it. An actor that joins or leaves a hidden group is hidden or shown accordingly.
    void SetVisible(const std::vector<FString>& Visible); // shows these actor groups and hides all others
    // Adds the selected actors to a new group. If there is already a group with this name, shows it.
    void Create(const FString& Name);
    void Add(const FString& Name); // adds the selected actors to a group
    void Remove(const FString& Name, UBOOL IsSelectionOnly);
    // Renames the group Old to New. If there is already a group with the name New, all actors of Old join it.
    void Rename(const FString& Old, const FString& New);
    void Select(const std::vector<FString>& Names, UBOOL bSelect); // selects none that are hidden
    // Call this after changes of groups. Else the user could change the hidden actors without seeing it.
    void DeselectHidden();

    static constexpr INT MaxLength = NAME_SIZE - 1; // longest text of an actor's GroupName, in characters

private:
    std::vector<AActor*> GetActors() const; // the actors that can be in groups
    UBOOL IsHidden(const std::vector<FString>& Names);
    void SetGroups(AActor* Actor, const std::vector<FString>& Names, const FString& Added = FString());
    void StoreVisibleGroups(const std::vector<FString>& Names);

    ULevel* const Level;
};
