/*
 * Overrides the engine's tick, drawing, mouse and travel calls with empty bodies, so that callers
 * such as a viewport can make them without effect.
 */
#pragma once
// The engine of programs that build levels.

#include "Engine.h"

#ifndef EDITOR_API
// KvShape2D.h has the same fallback, so the two headers can be included in either order, and an
// earlier definition takes precedence.
#define EDITOR_API KV_EXPORT
#endif

// Plays no game and shows nothing.
class EDITOR_API KV_RECORD UEditorEngine : public UEngine
{
    KV_OBJECT_CLASS(UEditorEngine, UEngine, CLASS_Config | CLASS_Transient)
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
