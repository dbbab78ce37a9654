/*
 * Creates viewports with a camera in the level and places them as child windows in the editor's
 * own windows. Open makes the viewport through MakeViewport before it opens the window. Close
 * undoes both, and the other methods do nothing while there is no viewport.
 */
#include "KvEngineViews.h"

UViewport* MakeViewport(const TCHAR* Name, INT RendMap, DWORD ShowFlags)
{
    guard(MakeViewport);
    UViewport* Viewport = GEditor->Client->CreateViewport(FName(Name));
    checktext(Viewport, "pViewport");
    // Gives the viewport its Actor, so this must come before the lines that set the camera's flags
    // and mode.
    GEditor->EditLevel->SpawnViewActor(Viewport);
    checktext(Viewport->Actor, "pViewport->Actor");
    Viewport->Actor->ShowFlags = ShowFlags;
    Viewport->Actor->RendMap = RendMap;
    Viewport->Input->Init(Viewport);
    return Viewport;
    unguard;
}

void FEmbeddedViewport::Open(const WWindow& Owner, EViewMode RendMap, DWORD ShowFlags,
                             const FWindowRect& Rect, UObject* ShownObject)
{
    guard(FEmbeddedViewport::Open);
    Viewport = MakeViewport(*Name, RendMap, ShowFlags);
    Viewport->ShownObject = ShownObject;
    Viewport->OpenWindow(Owner.hWnd, 0, Max(Rect.XL, 1), Max(Rect.YL, 1), Rect.X, Rect.Y);
    unguard;
}

void FEmbeddedViewport::OpenTexture(const WWindow& Owner, UTexture* Texture, const FWindowRect& MaxArea)
{
    constexpr DWORD ShowFlags = 0x2280 | SHOW_RealtimeAlways;
    // A texture of 256 x 64 in an area of 128 x 128 gets a view of 128 x 64.
    Open(Owner, VIEW_Texture, ShowFlags,
         {MaxArea.X, MaxArea.Y, Min(Texture->USize, MaxArea.XL), Min(Texture->VSize, MaxArea.YL)}, Texture);
}

void FEmbeddedViewport::Close()
{
    if (!Viewport)
        return;
    GEditor->Exec(*(FString(TEXT("CAMERA CLOSE NAME=")) + Name), *GLog);
    // The null pointer makes a second Close, such as the destructor's, return early.
    delete std::exchange(Viewport, nullptr);
}

void FEmbeddedViewport::MoveWindow(const FWindowRect& Rect)
{
    if (WWindow* Window = Viewport ? WWindow::Find(Viewport->GetWindowHandle()) : nullptr)
        Window->MoveWindow(Rect.X, Rect.Y, Max(Rect.XL, 1), Max(Rect.YL, 1));
    Redraw();
}

void FEmbeddedViewport::Redraw()
{
    if (Viewport)
        Viewport->RequestRepaint(1);
}
