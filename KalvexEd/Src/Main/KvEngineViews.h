#pragma once
// Creates engine viewports, and embeds them in the editor's windows.

#include "KvEditorGlobals.h"

// Creates a viewport with a camera in the level. Its window isn't open yet.
UViewport* MakeViewport(const TCHAR* Name, INT RendMap, DWORD ShowFlags);

// A viewport inside a browser, dialog or sheet. Don't keep pointers to its camera: opening a map replaces it.
class FEmbeddedViewport
{
public:
    explicit FEmbeddedViewport(const FString& InName) : Name(InName) {}
    ~FEmbeddedViewport() { Close(); }
    FEmbeddedViewport(const FEmbeddedViewport&) = delete;
    FEmbeddedViewport& operator=(const FEmbeddedViewport&) = delete;

    // Creates the viewport and opens its window. RendMap is the kind of view, such as VIEW_Mesh. ShownObject
    // is the mesh or texture that the view shows. It is null for kinds of views that don't show a single
    // object. After this call, the back-end's command "CAMERA UPDATE" can change what the view shows.
    void Open(const WWindow& Owner, EViewMode RendMap, DWORD ShowFlags, const FWindowRect& Rect,
              UObject* ShownObject = nullptr);
    void OpenTexture(const WWindow& Owner, UTexture* Texture,
                     const FWindowRect& MaxArea); // shows the texture at its own size, limited to MaxArea
    void Close();                                 // call this before the owner's window is destroyed
    void MoveWindow(const FWindowRect& Rect);
    void Redraw();

    APlayerPawn* GetCamera() const { return Viewport ? Viewport->Actor : nullptr; }
    explicit operator bool() const { return Viewport != nullptr; }

    const FString Name;

private:
    UViewport* Viewport = nullptr;
};
