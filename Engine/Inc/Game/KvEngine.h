#pragma once
// The base class of the game's and the editor's engine.

#include "KvEngineTypes.h"
#include "Net/KvURL.h"

enum EInputAction : INT
{
    IST_None,
    IST_Press,
    IST_Hold, // the key is still down: in each frame, and if the keyboard repeats it
    IST_Release,
    IST_Axis,
    IST_Direct,    // only in recordings: a typed character or a mouse position, which InputEvent doesn't get
    IST_StillDown, // only within UInput: the key is still held in the next level
};

// The engine of a program, such as the game or the level editor. Owns the subsystems for viewports, drawing
// and sound, and the collision shapes that all actors use. Each program creates one object of a derived
// class.
class ENGINE_API KV_RECORD UEngine : public USubsystem
{
    KV_ABSTRACT_CLASS(UEngine, USubsystem, CLASS_Abstract | CLASS_Config | CLASS_Transient)
public:
    UObject* Spare[5];

    // The shared collision shapes, from which AActor::GetPrimitive chooses
    UPrimitive* CylinderPrimitive;
    UOrientedCylinder* OrientedCylinderPrimitive;
    UAlignedOvalCylinder* AlignedOvalCylinderPrimitive;
    UOrientedOvalCylinder* OrientedOvalCylinderPrimitive;
    UBox* BoxPrimitive;

    // The subsystems for viewports, drawing and sound; null on a server
    UClient* Client;
    URenderBase* Render;
    UAudioSubsystem* Audio;

    // Duration of the last frame and its parts, in processor cycles
    INT FrameCycles;
    INT GameTickCycles;
    INT ClientTickCycles;

    // Settings for the size of the data cache and the use of sound
    INT CacheSizeMegs;
    BITFIELD UseSound : 1;

    FLOAT MeasuredTickRate;

    void StaticConstructor();

    // Overrides of UObject
    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;

    // Virtual functions for subclasses. Keep their order, on which already compiled modules rely.
    void Tick(FLOAT DeltaSeconds) override = 0;
    virtual void vtPad1() {}
    virtual void vtPad2() {}
    virtual void vtPad3() {}
    virtual void Init();
    virtual void Exit();
    virtual void Flush(UBOOL AllowPrecache);

    // Functions for a viewport's input events and for drawing it
    virtual UBOOL Key(UViewport* Viewport, EInputKey Key);
    virtual UBOOL InputEvent(UViewport* Viewport, EInputKey Key, EInputAction Action, FLOAT Delta = 0);
    virtual void Draw(UViewport* Viewport, UBOOL Blit = 1, BYTE* HitData = nullptr,
                      INT* HitSize = nullptr) = 0;
    virtual void MouseDelta(UViewport* Viewport, DWORD ClickFlags, FLOAT DX, FLOAT DY) = 0;
    virtual void MousePosition(UViewport* Viewport, DWORD ClickFlags, FLOAT X, FLOAT Y) = 0;
    virtual void Click(UViewport* Viewport, DWORD ClickFlags, FLOAT X, FLOAT Y) = 0;

    // Functions for travel to other levels, the limit of the tick rate, and progress messages
    virtual void SetClientTravel(UPlayer* Player, const TCHAR* NextURL, UBOOL bItems,
                                 ETravelType TravelType) = 0;
    virtual INT ChallengeResponse(INT Challenge) { return 0; }
    virtual FLOAT GetMaxTickRate() { return GIsEditor ? 30 : 0; } // maximum ticks per second; 0: no limit
    virtual void SetProgress(const TCHAR* Str1, const TCHAR* Str2, FLOAT Seconds) {}

    // Functions that only the level editor's engine overrides
    virtual void edSetClickLocation(FVector& Location) {}
    virtual INT edcamMode(UViewport* Viewport) { return 0; }
    virtual void vtPad4() {}
    virtual void vtPad5() {}
    virtual void vtPad6() {}

    void InitAudio();
    UViewport* GetFirstViewport() const; // returns null on a server, which has no viewports
    UBOOL HasFrameCap() const;           // returns 0 while a demo is played as fast as possible
};
static_assert(sizeof(UEngine) == 120);

// Creates a part of the engine, such as the renderer. The class is a setting in the section Engine.Engine.
template<class T>
T* MakeConfigured(const TCHAR* Setting)
{
    const FString Name = FString(TEXT("ini:Engine.Engine.")) + Setting;
    return ConstructObject<T>(
        UObject::StaticLoadClass(T::StaticClass(), nullptr, *Name, nullptr, LOAD_Fatal));
}

extern ENGINE_API FMemStack GEngineMem; // memory stack that is emptied after each tick
extern ENGINE_API FMemCache GCache;     // cache of computed data, such as lit textures

// Runs a dedicated server: creates the engine whose class the settings name, but no client.
class ENGINE_API KV_RECORD UServerCommandlet : public UCommandlet
{
    KV_OBJECT_CLASS(UServerCommandlet, UCommandlet, CLASS_Transient)
public:
    void StaticConstructor();
    INT Main(const TCHAR* Parms) override;
};
static_assert(sizeof(UServerCommandlet) == 476);
