#include "KvBrowserView.h"

void FBrowserView::Open(const WWindow& Owner, INT RendMap, DWORD ShowFlags, const FWindowRect& Place,
                        UObject* ShownObject)
{
    guard(FBrowserView::Open);
    Viewport = GEditor->Client->CreateViewport(FName(*Name));
    checktext(Viewport, "pViewport");
    GEditor->EditLevel->SpawnViewActor(Viewport);
    checktext(Viewport->Actor, "pViewport->Actor");
    Viewport->Actor->ShowFlags = ShowFlags;
    Viewport->Actor->RendMap = RendMap;
    Viewport->ShownObject = ShownObject;
    Viewport->Input->Init(Viewport);
    Viewport->OpenWindow(Owner.hWnd, 0, Max(Place.XL, 1), Max(Place.YL, 1), Place.X, Place.Y);
    unguard;
}

void FBrowserView::Close()
{
    if (!Viewport)
        return;
    GEditor->Exec(*(FString(TEXT("CAMERA CLOSE NAME=")) + Name), *GLog);
    delete std::exchange(Viewport, nullptr);
}

void FBrowserView::MoveWindow(const FWindowRect& Place)
{
    if (WWindow* Window = Viewport ? WWindow::Find(Viewport->GetWindowHandle()) : nullptr)
        Window->MoveWindow(Place.X, Place.Y, Max(Place.XL, 1), Max(Place.YL, 1));
    Redraw();
}

void FBrowserView::Redraw()
{
    if (Viewport)
        Viewport->RequestRepaint(1);
}
