#include "KvEngineTest.h"
#include "KvTestLevel.h"

class FParticleTest : public FEngineTest
{
protected:
    FParticleTest() : Level(Engine) {}

    AParticleFX* MakeSystem(const TCHAR* Defaults)
    {
        return Level.Spawn<AParticleFX>(FVector(0, 0, 100),
                                        MakeClass(*FString::Printf(TEXT("class Jet expands ParticleFX;\n"
                                                                        "default\n{\n%s\n}\n"),
                                                                   Defaults)));
    }
    // Runs the level, with the particle system in view in every frame. Returns the smallest and the largest
    // number of particles.
    std::pair<INT, INT> RunInView(AParticleFX* System, FLOAT Seconds, FLOAT FrameTime)
    {
        std::pair<INT, INT> Range(MAXINT, 0);
        for (INT i = appRound(Seconds / FrameTime); i > 0 && !System->bDeleteMe; i--)
        {
            Level.Run(FrameTime, FrameTime);
            System->GetRenderBoundingBox(0);
            if (!System->Update(0))
                break;
            const INT Num = System->ParticleList->Num();
            Range = {Min(Range.first, Num), Max(Range.second, Num)};
        }
        return Range;
    }

    FTestLevel Level;
};

TEST_F(FParticleTest, AFountainIsAsFullAtEveryFrameRate)
{
    for (const FLOAT Rate : {30.f, 60.f, 200.f})
    {
        AParticleFX* Jet = MakeSystem(TEXT("bPrewarm=True\nEmitRate=(Base=50)\nParticleLifetime=(Base=2)\n"
                                           "LaunchSpeed=(Base=100)\nGravityScale=1"));
        for (const UBOOL WasAway : {0, 1})
        {
            if (WasAway)
                Level.Run(5, 0.1f);
            const auto [Least, Most] = RunInView(Jet, 2.2f, 1 / Rate);
            EXPECT_GE(Least, 98) << Rate << " " << WasAway;
            EXPECT_LE(Most, 101) << Rate << " " << WasAway;
        }
        Level->DestroyActor(Jet);
    }
}

// A flame that was carried on while it was hidden burns where it is now, not along the way.
TEST_F(FParticleTest, AHiddenFlameLeavesNoTrail)
{
    AParticleFX* Flame =
        MakeSystem(TEXT("EmitRate=(Base=50)\nParticleLifetime=(Base=1)\nParticleWidth=(Base=0)\n"
                        "ParticleHeight=(Base=0)"));
    RunInView(Flame, 1, 0.1f);
    Level.Run(10, 0.1f);
    Level->FarMoveActor(Flame, Flame->Location + FVector(1000, 0, 0));
    EXPECT_GT(RunInView(Flame, 0.1f, 0.1f).second, 40);
    EXPECT_GT(Flame->ParticleList->Bounds.Min.X, 850);
}

// At first sight, the whole life of the particles is simulated in one step.
TEST_F(FParticleTest, SmokeHasFadedAtFirstSight)
{
    AParticleFX* Smoke =
        MakeSystem(TEXT("EmitRate=(Base=50)\nParticleLifetime=(Base=1)\nBirthDelay=(Base=0.22)"));
    for (const INT NumFrames : {0, 15})
    {
        RunInView(Smoke, 0.05f * NumFrames, 0.05f);
        Smoke->Update(0);
        EXPECT_GT(Smoke->ParticleList->Num(), 40);
        for (const UParticle* Each = Smoke->ParticleList->First(); Each; Each = Smoke->ParticleList->Next())
        {
            EXPECT_NEAR(Each->Alpha, 1 - Each->Age, 0.01f);
            EXPECT_NEAR(Each->Width, 8 * (1 - Each->Delay / 0.22f), 0.01f);
        }
    }
}

// The game may run for days in the same level.
TEST_F(FParticleTest, AFlameBurnsForDays)
{
    AParticleFX* Flame = MakeSystem(TEXT("EmitRate=(Base=50)\nParticleLifetime=(Base=1)"));
    RunInView(Flame, 2, 0.1f);
    Flame->TimeAlive += 500000;
    RunInView(Flame, 0.5f, 0.01f);
    const INT EmittedCount = Flame->EmittedCount;
    RunInView(Flame, 1, 0.01f);
    EXPECT_NEAR(Flame->EmittedCount - EmittedCount, 50, 1);
}

// A burst ends whether or not a player sees it, and also if a trigger stops it halfway.
TEST_F(FParticleTest, ABurstEndsItself)
{
    const TCHAR* Burst = TEXT("TotalParticles=10\nEmitRate=(Base=5)\nParticleLifetime=(Base=1)");
    AParticleFX* Seen = MakeSystem(Burst);
    EXPECT_EQ(RunInView(Seen, 2.5f, 1 / 30.f).second, 5);
    EXPECT_FALSE(Seen->bDeleteMe);
    RunInView(Seen, 0.6f, 1 / 30.f);
    EXPECT_TRUE(Seen->bDeleteMe);

    AParticleFX* Unseen = MakeSystem(Burst);
    Level.Run(2.9f, 0.1f);
    EXPECT_FALSE(Unseen->bDeleteMe);
    Level.Run(0.3f, 0.1f);
    EXPECT_TRUE(Unseen->bDeleteMe);

    AParticleFX* Stopped = MakeSystem(Burst);
    RunInView(Stopped, 1, 0.1f);
    Stopped->eventTrigger(nullptr, nullptr);
    RunInView(Stopped, 2.2f, 0.1f);
    EXPECT_TRUE(Stopped->bDeleteMe);
}

// The second burst comes from a game that was saved by an older version.
TEST_F(FParticleTest, ABurstWaitsForItsTrigger)
{
    for (const TCHAR* Rate : {TEXT("(Base=5,Rand=5)"), TEXT("(Base=-5,Rand=-5)")})
    {
        AParticleFX* Burst = MakeSystem(*FString::Printf(
            TEXT("TotalParticles=10\nEmitRate=%s\nParticleLifetime=(Base=1)\nbEmitting=False"), Rate));
        EXPECT_EQ(RunInView(Burst, 10, 0.1f).second, 0);
        ASSERT_FALSE(Burst->bDeleteMe);
        Burst->eventTrigger(nullptr, nullptr);
        EXPECT_GT(RunInView(Burst, 4, 0.1f).second, 3);
        EXPECT_TRUE(Burst->bDeleteMe);
    }
}

// Particles must appear even if each of them dies before the next one is born.
TEST_F(FParticleTest, RareParticlesAppear)
{
    AParticleFX* Drip = MakeSystem(TEXT("EmitRate=(Base=0.5)\nParticleLifetime=(Base=0.5)"));
    // A particle is born every 2 seconds, when the particle system's clock shows 2, 4 and so on. The clock
    // starts at 0.5. The first call runs the system for 3.4 seconds, until the clock shows 3.9. So the second
    // particle is born during the second call.
    RunInView(Drip, 3.4f, 0.05f);
    RunInView(Drip, 0.2f, 0.05f);
    EXPECT_EQ(Drip->EmittedCount, 2);
    Drip->EmitRate.Base = 0;
    EXPECT_EQ(RunInView(Drip, 1, 0.05f).second, 1);
    EXPECT_EQ(Drip->EmittedCount, 2);
    EXPECT_FALSE(appIsNan(Drip->EmitRemainder));
}

TEST_F(FParticleTest, ParticlesCanBeRemovedDuringIteration)
{
    UParticleList* List = MakeSystem(TEXT("EmitRate=(Base=0)"))->ParticleList;
    UParticle Particle;
    for (Particle.Id = 0; Particle.Id < 4; Particle.Id++)
        List->Add(Particle);
    std::vector<INT> Seen;
    for (UParticle* Each = List->First(); Each; Each = List->Next())
    {
        Seen.push_back(Each->Id);
        if (Each->Id == 1)
            List->RemoveCurrent();
        else if (Each->Id == 2)
            List->Remove(List->FindParticle(0));
    }
    EXPECT_EQ(Seen, std::vector({0, 1, 2, 3}));
    EXPECT_EQ(List->Num(), 2);
    EXPECT_EQ(List->First()->Id, 2);
    EXPECT_FALSE(List->FindParticle(1));
}

TEST_F(FParticleTest, ParticlesFallDriftAndWait)
{
    AParticleFX* System = MakeSystem(TEXT("EmitRate=(Base=0)"));
    const FVector Down(0, 0, -100), Still(0, 0, 0);
    UParticle Falls;
    EXPECT_TRUE(Falls.Update(Down, 1, Still, Level.Get(), 1, System));
    EXPECT_EQ(Falls.Location, FVector(0, 0, -50));
    EXPECT_EQ(Falls.Velocity, Down);

    System->Drag = 2;
    UParticle Drifts;
    Drifts.Update(Still, System->GetDamping(1), FVector(10, 0, 0), Level.Get(), 1, System);
    EXPECT_NEAR(Drifts.Velocity.X, 8.647f, 0.001f);
    EXPECT_NEAR(Drifts.Location.X, 5.677f, 0.001f);

    UParticle Waits;
    Waits.Delay = 0.1f;
    Waits.Velocity.X = 100;
    Waits.Lifetime = 1;
    Waits.Update(Still, 1, Still, Level.Get(), 0.25f, System);
    EXPECT_NEAR(Waits.Location.X, 15, 0.001f);
    // The particle's lifetime ends in this step, so Update returns false.
    EXPECT_FALSE(Waits.Update(Still, 1, Still, Level.Get(), 0.9f, System));
    EXPECT_NEAR(Waits.Location.X, 15, 0.001f);
}

// Particles are born on the triangles of the owner's mesh, or along a path, but never beyond the path's ends.
TEST_F(FParticleTest, ShapesSayWhereParticlesAreBorn)
{
    const TCHAR* Still = TEXT("EmitRate=(Base=100)\nParticleLifetime=(Base=1)\nParticleWidth=(Base=0)\n"
                              "ParticleHeight=(Base=0)");
    AActor* Owner = Level.Spawn<AActor>(FVector(500, 0, 0));
    Owner->Mesh = Cast<UMesh>(UObject::StaticLoadObject(USkeletalMesh::StaticClass(), nullptr,
                                                        TEXT("VMeshes.Walker"), nullptr, LOAD_Fatal));
    AParticleFX* Shine = MakeSystem(Still);
    Shine->EmitShape = AParticleFX::EMIT_Mesh;
    Shine->SetOwner(Owner);
    EXPECT_GT(RunInView(Shine, 0.5f, 0.1f).second, 40);
    const FBox Body = FBox(Owner->Mesh->GetRenderBoundingBox(Owner, 0)).ExpandBy(1);
    EXPECT_TRUE((Body + Shine->ParticleList->Bounds).Min == Body.Min);
    EXPECT_TRUE((Body + Shine->ParticleList->Bounds).Max == Body.Max);

    AParticleFX* Sign = MakeSystem(Still);
    Sign->EmitPath = new (Package) UGesture;
    Sign->DrawScale = 100;
    Sign->PathStart = 0.5f;
    Sign->PathSpan = 3;
    Sign->EmitPath->Points.AddItem(FVector(0.5f, 0.5f, 0));
    EXPECT_EQ(RunInView(Sign, 0.5f, 0.1f).second, 0); // no particles are born, as a path needs two points
    Sign->EmitPath->Points.AddItem(FVector(1, 0, 0));
    EXPECT_GT(RunInView(Sign, 0.5f, 0.1f).second, 40);
    const FBox Line = Sign->ParticleList->Bounds;
    EXPECT_GE(Line.Min.Z, 124.9f); // particles are born on the path's second half only
    EXPECT_NEAR(Line.Max.Y, 50, 0.1f);
    EXPECT_NEAR(Line.Max.Z, 150, 0.1f);
}

TEST_F(FParticleTest, ScriptChangesSingleParticles)
{
    AParticleFX* System = Level.Spawn<AParticleFX>(
        FVector(0, 0, 0), MakeClass(TEXT("class Juggler expands ParticleFX;\n"
                                         "void Spawned()\n{\n"
                                         "    local ParticleState S;\n"
                                         "    AddParticle(7, vect(1, 2, 3));\n"
                                         "    if (GetParticleParams(8, S) || !GetParticleParams(7, S))\n"
                                         "        return;\n"
                                         "    S.Location.X += S.Color.G;\n"
                                         "    S.Alpha = 0.5;\n"
                                         "    S.Lifetime = 2;\n"
                                         "    SetParticleParams(7, S);\n"
                                         "    RecomputeDeltas(7);\n"
                                         "    Tag = 'Done';\n"
                                         "}\n"
                                         "default\n{\n    EmitRate=(Base=0)\n    EndAlpha=(Base=1)\n}\n")));
    EXPECT_EQ(System->Tag, FName(TEXT("Done")));
    const UParticle* Particle = System->ParticleList->FindParticle(7);
    ASSERT_TRUE(Particle);
    EXPECT_EQ(Particle->Location, FVector(256, 2, 3));
    EXPECT_EQ(Particle->AlphaRate, 0.25f);
}

TEST_F(FParticleTest, WindFadesTowardItsEdge)
{
    AWind* Wind = Level.Spawn<AWind>(
        FVector(0, 0, 0),
        MakeClass(TEXT("class Breeze expands Wind;\ndefault\n{\n    bNoDelete=False\n}\n")));
    Wind->WindStrength = 10;
    Wind->RadiusRoot = 10;
    Wind->InnerRadius = 128;
    for (const auto& [Distance, Strength] :
         {std::pair(0.f, 10.f), {50.f, 10.f}, {75.f, 5.f}, {100.f, 0.f}, {100.5f, 0.f}})
        EXPECT_NEAR(AWind::GetTotalWind(Level.Get(), FVector(Distance, 0, 0)).X, Strength, 0.001f);
    EXPECT_NEAR(Wind->GetWind(FVector(0, -30, 0)).Y, -10, 0.001f); // the wind blows away from its source
    Wind->RadiusRoot = 0;
    EXPECT_EQ(Wind->GetWind(Wind->Location), FVector(0, 0, 0));
    Level->DestroyActor(Wind);
    Level->CleanupDestroyed(1);
    EXPECT_EQ(AWind::GetTotalWind(Level.Get(), FVector(0, 0, 0)), FVector(0, 0, 0));
}
