// The editor shows a cut scene exactly as the game plays it.

#include <algorithm>
#include "KvCutScenes.h"
#include "KvEditorTest.h"

class FCutScenesTest : public FEditorTest
{
protected:
    AInterpolationPoint* AddPoint(const TCHAR* Tag, INT Number, const FVector& Location)
    {
        Editor->ClickLocation = Location;
        Editor->ClickNormal = FVector(0, 0, 0);
        Run(TEXT("ACTOR ADD CLASS=InterpolationPoint"));
        AInterpolationPoint* Point = CastChecked<AInterpolationPoint>(Editor->EditLevel->Actors.Last());
        Point->Tag = Tag;
        Point->PointNumber = Number;
        Point->bSelected = 0;
        return Point;
    }
    static TArray<FPosition> GetPositions()
    {
        TArray<FPosition> Positions;
        cnrGetPlaybackPositions(nullptr, &Positions);
        return Positions;
    }
    AActor* FindActor(const TCHAR* Class)
    {
        for (AActor* Actor : Editor->EditLevel->Actors)
            if (Actor && !appStricmp(Actor->GetClass()->GetName(), Class))
                return Actor;
        return nullptr;
    }
    std::string GetText()
    {
        Run(TEXT("MAP EXPORT FILE=\"@map.t3d\""));
        return ReadFile("map.t3d");
    }
};

TEST_F(FCutScenesTest, PlaybackMatchesTheGame)
{
    Run(TEXT("CLASS LOAD FILE=VGame; MAP LOAD FILE=..\\Maps\\Wyldmoor.kvnr"));
    ULevel* Level = Editor->EditLevel;
    const std::string Before = GetText();
    const TArray<FPosition> Positions = GetPositions();
    EXPECT_GT(cnrGetLength(), 1000);
    EXPECT_EQ(GetText(), Before);

    const TScopedValue<UBOOL> Scripts(GIsScriptable, 1), Plays(GIsEditor, 0);
    Level->SetActorCollision(1);
    Level->MeasureZones();
    Level->BeginPlay(TEXT(""));
    Level->ArrangeActors();
    AActor* Ride = FindActor(TEXT("Ride"));
    ASSERT_TRUE(Ride);
    APlayerPawn* Player =
        static_cast<APlayerPawn*>(Level->SpawnActor(ACamera::StaticClass(), NAME_None, nullptr, nullptr,
                                                    FVector(0, 0, 300), FRotator(0, 0, 0), nullptr, 1));
    Ride->eventTrigger(Player, Player);
    INT Steps = 0;
    for (; Steps < Positions.Num() && Ride->bKeyInterpolating; Steps++)
    {
        ASSERT_LT((Ride->Location - Positions(Steps).Location).Size(), 0.01f) << Steps;
        Level->Tick(LEVELTICK_All, 0.01f);
    }
    EXPECT_EQ(Steps, Positions.Num());
    EXPECT_FALSE(Ride->bKeyInterpolating);
}

// Playing a cut scene in the editor also runs particle effects. If the map is saved afterwards, it contains
// effects that have already run for a while. When the game starts this map, they must start from the
// beginning again.
TEST_F(FCutScenesTest, EffectsBeginAnewInTheGame)
{
    Run(TEXT("CLASS LOAD FILE=VGame; ACTOR ADD CLASS=SparkBurst"));
    AParticleFX* Effect = CastChecked<AParticleFX>(Editor->EditLevel->Actors.Last());
    for (INT i = 0; i < 3; i++)
    {
        Editor->EditLevel->Tick(LEVELTICK_ViewportsOnly, 0.1f);
        // Simulates the effect's particles. The renderer normally calls this function before it draws the
        // effect, but this test draws nothing.
        Effect->Update(0);
    }
    EXPECT_GT(Effect->EmittedCount, 0);
    Run(TEXT("MAP SAVE FILE=@Played.kvnr; MAP LOAD FILE=@Played.kvnr"));
    const TScopedValue<UBOOL> Scripts(GIsScriptable, 1), Plays(GIsEditor, 0);
    Editor->EditLevel->BeginPlay(TEXT(""));
    Effect = static_cast<AParticleFX*>(FindActor(TEXT("SparkBurst")));
    ASSERT_TRUE(Effect);
    EXPECT_EQ(Effect->TimeAlive, 0);
    EXPECT_EQ(Effect->EmittedCount, 0);
}

TEST_F(FCutScenesTest, PointsDecideAboutSpeedPausesAndEnd)
{
    AInterpolationPoint* Points[4];
    const FLOAT Places[] = {0, 300, 400, 800};
    for (INT i = 0; i < 4; i++)
        Points[i] = AddPoint(TEXT("Way"), i, FVector(-400 + Places[i], 200, 100));
    // Returns how far the camera has flown after each hundredth of a second.
    const auto GetWay = [&]
    {
        std::vector<FLOAT> Way;
        for (const FPosition& Position : GetPositions())
            Way.push_back(Position.Location.X + 400);
        return Way;
    };
    EXPECT_NEAR(GetWay().size(), 3 * 400, 10); // without a speed, the camera takes 4 seconds to each point

    // Points with a speed: the camera takes as long as their distance needs, without jumps.
    for (AInterpolationPoint* Point : Points)
        Point->PointSpeed = 200;
    std::vector<FLOAT> Way = GetWay();
    EXPECT_NEAR(Way.size(), 400, 20);
    EXPECT_NEAR(Way.back(), 800, 4);
    for (size_t i = 1; i < Way.size(); i++)
        EXPECT_TRUE(Way[i] >= Way[i - 1] && Way[i] < Way[i - 1] + 4)
            << i << ": " << Way[i - 1] << " " << Way[i];

    Points[0]->PauseTimes[0] = 1;
    Points[0]->PauseTimes[1] = 0.5f;
    EXPECT_NEAR(GetWay().size(), Way.size() + 150, 5);
    EXPECT_EQ(GetWay()[140], 0);
    Points[0]->PauseTimes[0] = 0;

    Points[2]->bEndOfRun = 1;
    EXPECT_NEAR(GetWay().back(), 400, 4);
    Points[2]->bEndOfRun = 0;
    Points[2]->bStartOfRun = 1; // the camera doesn't fly to this point: it is there at once
    Way = GetWay();
    EXPECT_NEAR(Way.size(), 350, 20);
    EXPECT_EQ(std::count_if(Way.begin(), Way.end(), [](FLOAT X) { return X > 305 && X < 395; }), 0);

    // A camera that turns smoothly takes the short way across the angle 0.
    Points[2]->bStartOfRun = 0;
    for (INT i = 0; i < 4; i++)
    {
        Points[i]->bSmoothRotation = 1;
        Points[i]->Rotation.Yaw = i % 2 ? 2000 : 63536;
    }
    for (const FPosition& Position : GetPositions())
        EXPECT_GT(FRotator(Position.Rotation).Vector().X, 0.9f);
}

// Dragging a point records the path anew at each step. This must not fill the memory.
TEST_F(FCutScenesTest, ChangesOfThePathLeaveNothingBehind)
{
    AInterpolationPoint* const Point = AddPoint(TEXT("Way"), 0, FVector(0, 200, 100));
    AddPoint(TEXT("Way"), 1, FVector(100, 200, 100));
    const auto CountObjects = [&]
    {
        Point->Location.Z += 1;
        EXPECT_GT(GetPositions().Num(), 300);
        INT Num = 0;
        for (FObjectCursor It; It; ++It)
            Num++;
        return Num;
    };
    const INT Before = CountObjects();
    for (INT i = 0; i < 5; i++)
        EXPECT_EQ(CountObjects(), Before);
}

// A cut scene of a single point lasts as long as the camera pauses there.
TEST_F(FCutScenesTest, OnePointIsEnough)
{
    AddPoint(TEXT("Way"), 0, FVector(0, 200, 100))->PauseTimes[0] = 2;
    EXPECT_NEAR(GetPositions().Num(), 200, 5);
}

TEST_F(FCutScenesTest, TheSelectedPointDecidesWhichPathIsShown)
{
    for (INT i = 3; i > 0; i--) // the order in which the points of the camera's path are added doesn't matter
        AddPoint(TEXT("First"), i, FVector(100, -300 + 100.f * i, 100));
    AddPoint(TEXT("First"), 5, FVector(300, 300, 100)); // the numbers of the path's points may have a gap
    AInterpolationPoint* Other = AddPoint(TEXT("Second"), 0, FVector(-100, 0, 100));
    AInterpolationPoint* End = AddPoint(TEXT("Second"), 1, FVector(-300, 0, 100));
    ASSERT_EQ(cnrGetCount(), 3);
    EXPECT_EQ(cnrIPList(0)->PointNumber, 1);
    EXPECT_NEAR(cnrGetLength(), (cnrIPList(2)->Location - cnrIPList(0)->Location).Size(), 1);
    // A copy takes the place of its original, until it gets a number of its own. But the camera starts at the original.
    for (const INT i : {0, 1})
    {
        AActor* Original = cnrIPList(i);
        Original->bSelected = 1;
        Run(TEXT("DUPLICATE"));
        ASSERT_EQ(cnrGetCount(), 3);
        EXPECT_EQ(cnrIPList(i), i ? Editor->EditLevel->Actors.Last() : Original);
        Run(TEXT("DELETE"));
    }
    Other->bSelected = 1;
    EXPECT_EQ(cnrGetCount(), 2);
    Other->bSelected = 0;
    EXPECT_EQ(cnrGetCount(), 2); // if no point of a camera path is selected, the last path stays visible
    EXPECT_EQ(GetPositions()(0).Location, Other->Location);

    // The displayed camera path follows changes of its points, and of the actors that the camera looks at.
    const INT Count = GetPositions().Num();
    End->PauseTimes[0] = 1;
    EXPECT_NEAR(GetPositions().Num(), Count + 100, 3);
    End->LookTags[0] = TEXT("PlayerStart");
    AActor* Start = FindActor(TEXT("PlayerStart"));
    const FRotator Before = GetPositions().Last().Rotation;
    Start->Location.Z += 200;
    EXPECT_FALSE(FRotator(GetPositions().Last().Rotation) == Before);
    Run(TEXT("MAP NEW"));
    EXPECT_EQ(cnrGetCount(), 0);
    EXPECT_EQ(GetPositions().Num(), 0);
    EXPECT_EQ(cnrGetLength(), 0);
}
