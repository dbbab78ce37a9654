// Tests how fast the main loop runs the engine.

#include "KvEngineWin.h"
#include "KvWindowFixture.h"

// Measures how long MainLoop takes to run fifty ticks. The engine counts its ticks and requests
// exit at the fiftieth, which ends the loop, and the test then compares the elapsed time with a
// minimum. The input and drawing overrides are empty.
class UTickingEngine : public UEngine
{
    KV_OBJECT_CLASS(UTickingEngine, UEngine, CLASS_Transient)
public:
    void Tick(FLOAT DeltaSeconds) override
    {
        if (++Ticks == 50)
            appRequestExit(0);
    }
    FLOAT GetMaxTickRate() override { return Rate; }
    void MouseDelta(UViewport*, DWORD, FLOAT, FLOAT) override {}
    void MousePosition(UViewport*, DWORD, FLOAT, FLOAT) override {}
    void Draw(UViewport*, UBOOL, BYTE*, INT*) override {}
    void Click(UViewport*, DWORD, FLOAT, FLOAT) override {}
    void SetClientTravel(UPlayer*, const TCHAR*, UBOOL, ETravelType) override {}

    INT Ticks = 0;
    FLOAT Rate = 0;
};
KV_IMPLEMENT_CLASS(UTickingEngine)

// A level simulates at least 5 ms in each tick, however short the tick is.
TEST_F(FWindowTest, TheGameDoesntRunTooFastOnFastMachines)
{
    Run(
        []
        {
            for (const FLOAT Rate : {0.f, 5000.f})
            {
                UTickingEngine* Engine = new (UObject::GetTransientPackage()) UTickingEngine;
                Engine->Rate = Rate;
                // The previous pass ended by requesting exit, so the flag must be cleared before
                // the loop runs again.
                GIsRequestingExit = 0;
                const FTime Start = appSeconds();
                MainLoop(Engine);
                EXPECT_EQ(Engine->Ticks, 50);
                // Fifty ticks have 49 intervals between them, so at 5 ms each the loop must take
                // more than 0.245 s.
                EXPECT_GT((appSeconds() - Start).GetFloat(), 49 * 0.005f) << Rate;
            }
        });
}
