#pragma once
// A view of the engine in a browser or in one of its dialogs. Its camera is another one after a map was opened, so nobody keeps
// a pointer to it.

#include "Main/KvEditorGlobals.h"

class FBrowserView
{
public:
    explicit FBrowserView(const FString& InName) : Name(InName) {}
    ~FBrowserView() { Close(); }
    FBrowserView(const FBrowserView&) = delete;
    FBrowserView& operator=(const FBrowserView&) = delete;

    // RendMap says what kind of view it is, ShownObject what it shows, unless a command tells that.
    void Open(const WWindow& Owner, INT RendMap, DWORD ShowFlags, const FWindowRect& Place,
              UObject* ShownObject = nullptr);
    void Close(); // while the owner's window still stands
    void MoveWindow(const FWindowRect& Place);
    void Redraw();

    APlayerPawn* GetCamera() const { return Viewport ? Viewport->Actor : nullptr; }
    explicit operator bool() const { return Viewport != nullptr; }

    const FString Name;

private:
    UViewport* Viewport = nullptr;
};
