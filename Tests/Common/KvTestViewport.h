/*
 * Gives a render device a client and viewport to work with, while calls for windows, input and
 * mouse capture have no effect. Only requests to repaint leave a trace, as a count.
 */
#pragma once
// A viewport without a window. Link KvTestViewport.cpp to use it.

#include "Engine.h"

class UTestClient : public UClient
{
    KV_OBJECT_CLASS(UTestClient, UClient, CLASS_Transient)
public:
    void Init(UEngine*) override {}
    void Tick() override {}
    UBOOL Exec(const TCHAR*, FOutputDevice&) override { return 0; }
    // Creates nothing: a test makes its viewport itself with the client as outer object, as
    // FPictureTest does.
    UViewport* CreateViewport(FName) override { return nullptr; }
    void SetCurrentViewport(UViewport*) override {}
};

class UTestViewport : public UViewport
{
    KV_OBJECT_CLASS(UTestViewport, UViewport, CLASS_Transient)
public:
    UBOOL IsFullscreen() override { return 0; }
    DWORD GetWindowHandle() override { return 0; }
    void RequestRepaint(UBOOL) override { NumRepaints++; }
    void OpenWindow(DWORD, UBOOL, INT, INT, INT, INT) override {}
    void CloseWindow() override {}
    void UpdateInput(UBOOL) override {}
    void SetMouseCapture(UBOOL, UBOOL, UBOOL) override {}

    INT NumRepaints = 0;
};
