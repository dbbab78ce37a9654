#pragma once
// Views of the engine in the editor's windows.

#include "KvEditorGlobals.h"

// One that has a camera in the level, and no window yet
UViewport* MakeViewport(const TCHAR* Name, INT RendMap, DWORD ShowFlags);

// The view in a browser, a dialog or a sheet. Its camera is another one after a map was opened, so nobody keeps a pointer to it.
class FInnerView
{
public:
    explicit FInnerView(const FString& InName) : Name(InName) {}
    ~FInnerView() { Close(); }
    FInnerView(const FInnerView&) = delete;
    FInnerView& operator=(const FInnerView&) = delete;

    // RendMap says what kind of view it is, ShownObject what it shows, unless a command tells that.
    void Open(const WWindow& Owner, EViewMode RendMap, DWORD ShowFlags, const FWindowRect& Place,
              UObject* ShownObject = nullptr);
    void OpenTexture(const WWindow& Owner, UTexture* Texture,
                     const FWindowRect& Room); // as large as it is, if it fits
    void Close();                              // while the owner's window still stands
    void MoveWindow(const FWindowRect& Place);
    void Redraw();

    APlayerPawn* GetCamera() const { return Viewport ? Viewport->Actor : nullptr; }
    explicit operator bool() const { return Viewport != nullptr; }

    const FString Name;

private:
    UViewport* Viewport = nullptr;
};
