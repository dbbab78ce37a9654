// Scripted actors live in a level.

#include "KvEngineTest.h"
#include "KvTestLevel.h"

using testing::ElementsAre;

class FActorLifeTest : public FEngineTest
{
protected:
    // What scripts have said since the last call
    std::vector<std::string> TakeWords()
    {
        std::vector<std::string> Words = Log.Of(NAME_ScriptLog);
        Log.Lines.clear();
        return Words;
    }
};

// Each tick takes 0.02 seconds.
TEST_F(FActorLifeTest, EventsComeOnceAndInTheirOrder)
{
    UClass* Class =
        MakeClasses({TEXT("class Clock expands Actor;\n"
                          "void Spawned() { Log(\"Spawned\"); }\n"
                          "void PreBeginPlay() { Log(\"PreBeginPlay\"); }\n"
                          "void BeginPlay() { Log(\"BeginPlay\"); }\n"
                          "void PostBeginPlay() { Log(\"PostBeginPlay\"); }\n"
                          "void GainedChild(Actor Other) { Log(\"GainedChild\"); }\n"
                          "void Timer() { Log(\"Timer\"); Spawn(class'Chick', self); Destroy(); }\n"
                          "void LostChild(Actor Other) { Log(\"LostChild\"); }\n"
                          "void Destroyed() { Log(\"Destroyed\"); }\n"
                          "auto state Waiting\n"
                          "{\n"
                          "    void BeginState() { Log(\"BeginState\"); }\n"
                          "    void EndState() { Log(\"EndState\"); }\n"
                          "Begin:\n"
                          "    Sleep(0.04);\n"
                          "    Log(\"Awake\");\n"
                          "    SetTimer(0.03, true);\n"
                          "}\n"),
                     TEXT("class Chick expands Actor;\n"
                          "void Tick(float DeltaTime) { Log(\"Chick\"); Disable('Tick'); }\n"),
                     TEXT("class Hen expands Actor;\n"
                          "void Tick(float DeltaTime) { Spawn(class'Clock'); Disable('Tick'); }\n")});
    FTestLevel Level(Engine);
    Level.Spawn(FVector(0, 0, 0), Class);
    Log.Lines.clear();

    const auto Tick = [&]
    {
        Level.Run(0.02f, 0.02f);
        return TakeWords();
    };
    EXPECT_THAT(Tick(), ElementsAre("Spawned", "PreBeginPlay", "BeginPlay", "PostBeginPlay", "BeginState"));
    EXPECT_THAT(Tick(), ElementsAre());
    EXPECT_THAT(Tick(), ElementsAre("Awake"));
    EXPECT_THAT(Tick(), ElementsAre("Timer", "GainedChild", "EndState", "Destroyed", "LostChild", "Chick"));
    EXPECT_THAT(Tick(), ElementsAre());
}
