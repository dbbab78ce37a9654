// Scripted actors live in a level.

#include "KvEngineTest.h"

using testing::ElementsAre;

class FActorLifeTest : public FEngineTest
{
protected:
};

TEST_F(FActorLifeTest, AScriptedActorLivesInAnOpenLevel)
{
    GIsEditor = 1;
    ULevel* Level = new (UObject::CreatePackage(nullptr, TEXT("Map")), TEXT("MyLevel")) ULevel(Engine, 1);
    GIsEditor = 0;
    Level->SetActorCollision(1);
    FString Error;
    Level->BeginPlay(TEXT(""), Error);
    UClass* Class = MakeClass(TEXT("class Clock expands Actor;\n"
                                   "int Turns;\n"
                                   "void Timer() { Log(\"Timer\"); }\n"
                                   "auto state Going\n"
                                   "{\n"
                                   "Begin:\n"
                                   "    Sleep(0.04);\n"
                                   "    Log(\"Awake\");\n"
                                   "    SetTimer(0.05, false);\n"
                                   "}\n"));
    ASSERT_TRUE(Class);
    AActor* Actor = Level->SpawnActor(Class);
    ASSERT_TRUE(Actor);
    for (INT i = 0; i < 6; i++)
    {
        Log.Lines.clear();
        Level->Tick(LEVELTICK_All, 0.02f);
        for (auto& [Event, Line] : Log.Lines)
            printf("%i: %s\n", i, Line.c_str());
    }
}
