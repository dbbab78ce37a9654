#pragma once
// The named groups of the level's actors. They stand in the actors (GroupName) and in the level info (VisibleGroups), with commas
// between several.

#include "KvEditorEngine.h"

// As the level has them at this moment. Reading changes nothing.
class FActorGroups
{
public:
    explicit FActorGroups(ULevel* InLevel);

    // A group is visible if the level info lists it, or if one of its actors is shown.
    struct FGroup
    {
        FString Name;
        UBOOL bVisible;
    };
    std::vector<FGroup> Groups; // in the order in which actors name them

    FGroup* Find(const FString& Name); // null where there is none

    // Changes, for callers that have begun one for undo. Only actors that get other values are touched. One that leaves or
    // joins a hidden group is shown or hidden by that.
    void SetVisible(const std::vector<FString>& Visible); // these, and no others
    void Add(const FString& Name);                        // the selected actors; a new group is visible
    void Remove(const FString& Name, UBOOL bSelectedOnly);
    void Rename(const FString& Old, const FString& New); // a group that has the new name takes the actors in
    void Select(const std::vector<FString>& Names, UBOOL bSelect);

    static constexpr INT MaxLength = NAME_SIZE - 1; // of all that an actor can be in

private:
    std::vector<AActor*> GetActors() const; // those that groups are for
    UBOOL IsHidden(const std::vector<FString>& Names);
    void SetGroups(AActor* Actor, const std::vector<FString>& Names, const FString& Added = FString());
    void SetListed(const std::vector<FString>& Names);

    ULevel* const Level;
};
