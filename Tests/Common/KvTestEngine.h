/*
 * Provides an engine object for code that needs a UEngine, such as a test level. Ticks, drawing,
 * mouse input and travel have empty bodies here, so a test drives its level itself.
 */
#pragma once

#include "Engine.h"

// An engine without a game.
class KV_EXPORT KV_RECORD UTestEngine : public UEngine
{
    KV_OBJECT_CLASS(UTestEngine, UEngine, CLASS_Transient)
public:
    void Tick(FLOAT DeltaSeconds) override {}
    void Draw(UViewport* Viewport, UBOOL Blit, BYTE* HitData, INT* HitSize) override {}
    void MouseDelta(UViewport* Viewport, DWORD ClickFlags, FLOAT DX, FLOAT DY) override {}
    void MousePosition(UViewport* Viewport, DWORD ClickFlags, FLOAT X, FLOAT Y) override {}
    void Click(UViewport* Viewport, DWORD ClickFlags, FLOAT X, FLOAT Y) override {}
    void SetClientTravel(UPlayer* Player, const TCHAR* NextURL, UBOOL bItems, ETravelType TravelType) override
    {
    }
};
