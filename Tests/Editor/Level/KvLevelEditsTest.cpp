// Tests the changes that the editor's dialogs make to the whole level.

#include <gmock/gmock.h>
#include "KvEditorTest.h"
#include "KvLevelEdits.h"

using testing::ElementsAre;

class FLevelEditsTest : public FEditorTest
{
protected:
    std::string Find(const TCHAR* Name, const TCHAR* Event, const TCHAR* Tag)
    {
        std::string Names;
        for (const AActor* Actor : FindActors(Editor->EditLevel, Name, Event, Tag))
            Names += appToUtf8(Actor->GetName()) + " ";
        return Names;
    }
    AActor* FindActor(const TCHAR* Class)
    {
        for (AActor* Actor : Editor->EditLevel->Actors)
            if (Actor && !appStricmp(Actor->GetClass()->GetName(), Class))
                return Actor;
        return nullptr;
    }
};

TEST_F(FLevelEditsTest, ActorsAreFoundByTheStartOfTheirTexts)
{
    AActor* Light = FindActor(TEXT("Light"));
    Light->Event = TEXT("Dusk");
    EXPECT_EQ(Find(TEXT("pathn"), TEXT(""), TEXT("")), "PathNode0 PathNode1 ");
    EXPECT_EQ(Find(TEXT(""), TEXT("dus"), TEXT("light")), "Light0 ");
    EXPECT_EQ(Find(TEXT("Light"), TEXT("No"), TEXT("")), "");
    EXPECT_EQ(Find(TEXT("PathNode0000000"), TEXT(""), TEXT("")), "");
    // also finds actors without an event: their event is "None", which begins with "No"
    EXPECT_EQ(Find(TEXT("PlayerStart"), TEXT("No"), TEXT("")), "PlayerStart0 ");
    EXPECT_THAT(Find(TEXT(""), TEXT(""), TEXT("")), testing::StartsWith("LevelInfo0 Brush0 "));
}

TEST_F(FLevelEditsTest, LightsAreScaled)
{
    AActor* Light = FindActor(TEXT("Light"));
    AActor* Other = FindActor(TEXT("PlayerStart")); // the player start is selected, too, but gives no light
    Light->bSelected = Other->bSelected = 1;
    const BYTE OldOther = Other->LightBrightness;
    const struct
    {
        INT Brightness, Amount;
        UBOOL IsPercent;
        INT Expected;
    } Cases[] = {
        {250, 10, 0, 255}, {250, -300, 0, 0},  {250, MAXINT, 0, 255}, {255, 50, 1, 255},
        {15, 10, 1, 16},   {255, -50, 1, 128}, {100, MAXINT, 1, 255}, {100, MININT, 1, 0},
    };
    for (const auto& Case : Cases)
    {
        Light->LightBrightness = BYTE(Case.Brightness);
        EXPECT_TRUE(ScaleLights(*Editor, Case.Amount, Case.IsPercent));
        EXPECT_EQ(Light->LightBrightness, Case.Expected) << Case.Brightness << " " << Case.Amount;
    }
    EXPECT_EQ(Other->LightBrightness, OldOther);
    Light->bSelected = 0;
    EXPECT_FALSE(ScaleLights(*Editor, 7, 0));
    EXPECT_EQ(Light->LightBrightness, 0);
}

// Moves a light, and then changes its brightness. Undo must take back only the brightness first. This works
// only if the change of brightness is an undo step of its own. Otherwise undo would take back the move, and
// the old brightness would return with it, because an undo step restores all properties of an actor.
TEST_F(FLevelEditsTest, MovesAndBrightnessAreUndoneOneByOne)
{
    AActor* Light = FindActor(TEXT("Light"));
    Light->LightBrightness = 100;
    Run(TEXT("ACTOR SELECT OFCLASS CLASS=Light"));
    const auto GetLocationAndBrightness = [&]
    { return std::make_pair(Light->Location.X, INT(Light->LightBrightness)); };
    const auto Before = GetLocationAndBrightness();
    {
        FUndoStep Step(Editor->UndoTracker, TEXT("Move"));
        Light->Modify();
        Light->Location.X += 32;
        Step.Keep();
    }
    const auto Moved = GetLocationAndBrightness();
    ScaleLights(*Editor, 50, 0);
    const auto Scaled = GetLocationAndBrightness();
    EXPECT_EQ(Scaled.second, 150);
    for (const auto& [Command, Expected] : {std::pair{TEXT("TRANSACTION UNDO"), Moved},
                                            {TEXT("TRANSACTION UNDO"), Before},
                                            {TEXT("TRANSACTION REDO"), Moved},
                                            {TEXT("TRANSACTION REDO"), Scaled}})
    {
        Run(Command);
        EXPECT_EQ(GetLocationAndBrightness(), Expected);
    }
}

TEST_F(FLevelEditsTest, ReplacedTexturesStayReplaced)
{
    UTexture* Textures[2];
    for (INT i = 0; i < 2; i++)
        Textures[i] = new (UObject::GetTransientPackage(), *FString::Printf(TEXT("Wall%d"), i)) UTexture;
    UTexture *Old = Textures[0], *New = Textures[1];
    Editor->CurrentTexture = Old;
    SetBox(FVector(100, 100, 0), FVector(160, 160, 100));
    Run(TEXT("BRUSH ADD; BRUSH ADDMOVER"));
    const auto Count = [&](const UTexture* Texture)
    {
        std::vector<INT> Counts(3);
        for (const FBspSurf& Surf : Editor->EditLevel->Model->Surfs)
            Counts[0] += Surf.Texture == Texture;
        for (const AActor* Actor : Editor->EditLevel->Actors)
            if (Actor && Actor->IsBrush())
                for (const FPoly& Poly : Actor->Brush->Polys->PolyArray)
                    Counts[Actor->IsMovingBrush() ? 2 : 1] += Poly.Texture == Texture;
        return Counts;
    };
    const std::vector<INT> Before = Count(Old);
    ASSERT_THAT(Before, ElementsAre(testing::Gt(0), testing::Gt(0), 6)) << "nothing to replace";
    ReplaceTexture(*Editor, Old, New);
    Run(TEXT("MAP REBUILD"));
    EXPECT_EQ(Count(New), Before);
    EXPECT_THAT(Count(Old), ElementsAre(0, 0, 0));
    Run(TEXT("TRANSACTION UNDO; TRANSACTION UNDO"));
    EXPECT_EQ(Count(Old), Before);
}
