#pragma once
// Finds out which light rays a change of the level may affect.

#include <set>
#include <vector>
#include "Build/KvExactGeometry.h"

class FShadowChanges
{
public:
    FShadowChanges(const std::set<const AActor*>& InActors, const std::vector<FBox>& InShadowBoxes)
        : Actors(InActors)
        , ShadowBoxes(InShadowBoxes)
        , Tree(GetBoxes(ShadowBoxes))
    {
    }

    UBOOL HasChanged(const AActor* Actor) const { return Actors.count(Actor) != 0; }

    // Returns the regions near the light and the surface in which objects that cast shadows were added,
    // removed or changed. Only light rays through these regions must be traced again. Tests the bounding box
    // of the light and the surface, so some of the regions may lie beside the rays.
    std::vector<FBox> FindBetween(const AActor* Light, FBox Surface) const
    {
        std::vector<FBox> Found;
        Surface += Light->Location;
        for (const INT i : Tree.FindTouching(ToExact(Surface)))
            Found.push_back(ShadowBoxes[i].ExpandBy(Margin));
        return Found;
    }

    static UBOOL Intersects(const FVector& Start, const FVector& End, const FBox& Box)
    {
        FLOAT Enter = 0.f, Leave = 1.f; // fractions of the distance from Start to End
        for (const auto Axis : {&FVector::X, &FVector::Y, &FVector::Z})
        {
            const FLOAT Way = End.*Axis - Start.*Axis, Low = Box.Min.*Axis - Start.*Axis,
                        High = Box.Max.*Axis - Start.*Axis;
            if (Way == 0.f)
            {
                if (Low > 0.f || High < 0.f)
                    return 0;
                continue;
            }
            Enter = Max(Enter, Min(Low / Way, High / Way));
            Leave = Min(Leave, Max(Low / Way, High / Way));
        }
        return Enter <= Leave;
    }

private:
    // After a change, a light ray must be traced again if it hits the bounding box of a changed object. The
    // boxes are enlarged by this distance first. Otherwise a ray could miss an object that only touches the
    // lit surface, because each ray ends slightly in front of the surface.
    static constexpr FLOAT Margin = 2.f;

    static std::vector<FExactBox> GetBoxes(const std::vector<FBox>& ShadowBoxes)
    {
        std::vector<FExactBox> Boxes;
        for (const FBox& Box : ShadowBoxes)
            Boxes.push_back(ToExact(Box.ExpandBy(Margin)));
        return Boxes;
    }

    const std::set<const AActor*>& Actors;
    const std::vector<FBox>& ShadowBoxes;
    FBoxTree Tree;
};
