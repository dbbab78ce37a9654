#pragma once
// The engine class for command-line tools that build levels. It runs no game and draws nothing.

#include "Engine.h"

class KV_EXPORT KV_RECORD UToolEngine : public UEngine
{
    KV_OBJECT_CLASS(UToolEngine, UEngine, CLASS_Config | CLASS_Transient)
public:
    void StaticConstructor() {}
    void Tick(FLOAT DeltaSeconds) override {}
    void Draw(UViewport* Viewport, UBOOL Blit, BYTE* HitData, INT* HitSize) override {}
    void MouseDelta(UViewport* Viewport, DWORD ClickFlags, FLOAT DX, FLOAT DY) override {}
    void MousePosition(UViewport* Viewport, DWORD ClickFlags, FLOAT X, FLOAT Y) override {}
    void Click(UViewport* Viewport, DWORD ClickFlags, FLOAT X, FLOAT Y) override {}
    void SetClientTravel(UPlayer* Player, const TCHAR* NextURL, UBOOL bItems, ETravelType TravelType) override
    {
    }
};
