#pragma once
// Viewports of the editor's small level, without windows. Mouse positions are pixels of a picture of 400 x
// 300. In orthographic views a pixel is one unit, and the origin is in the centre.

#include "KvEditorTest.h"
#include "KvSoftwareRenderDevice.h"
#include "KvTestViewport.h"
#include "KvWorldRenderer.h"

class FEditorViewTest : public FEditorTest
{
protected:
    struct FReports : FEditorWindows
    {
        std::vector<EEditorReport> Reports;
        void Report(EEditorReport Report, void*) override { Reports.push_back(Report); }

        // Returns the reports that the editor has sent to its windows since the last call.
        std::vector<EEditorReport> Take() { return std::exchange(Reports, {}); }
    };

    FEditorViewTest()
    {
        Editor->Client = new (UObject::GetTransientPackage()) UTestClient;
        Editor->Client->Engine = Editor;
        Editor->Render = new (UObject::GetTransientPackage()) UWorldRenderer;
        Editor->Render->Init(Editor);
        Editor->Windows = &Windows;
        View = AddView(VIEW_Top);
    }
    ~FEditorViewTest() override
    {
        for (UViewport* Viewport : Editor->Client->Viewports)
            Viewport->RenDev->Exit();
    }

    UViewport* AddView(EViewMode Mode, const FVector& Location = FVector(0, 0, 0),
                       const FRotator& Rotation = FRotator(0, 0, 0))
    {
        UViewport* Viewport = static_cast<UViewport*>(
            UObject::StaticConstructObject(UTestViewport::StaticClass(), Editor->Client));
        Editor->EditLevel->SpawnViewActor(Viewport);
        Viewport->Input->Init(Viewport);
        Viewport->RenDev = new (UObject::GetTransientPackage()) USoftwareRenderDevice;
        Viewport->RenDev->Init(Viewport, 400, 300, 4, 0);
        APlayerPawn* Camera = Viewport->Actor;
        Camera->RendMap = Mode;
        Camera->ViewFov = 90;
        Camera->ViewZoom = 400 * 15;
        Camera->Location = Location;
        Camera->Rotation = Rotation;
        return Viewport;
    }

    // Returns the pixel at which a viewport shows a point of the level.
    static FVector ProjectPoint(const UViewport* Viewport, const FVector& Point)
    {
        const APlayerPawn* Camera = Viewport->Actor;
        const FVector Off = Point - Camera->Location;
        switch (Camera->RendMap)
        {
        case VIEW_Top: return FVector(200 + Off.X, 150 + Off.Y, 0);
        case VIEW_Front: return FVector(200 + Off.X, 150 - Off.Z, 0);
        case VIEW_Side: return FVector(200 + Off.Y, 150 - Off.Z, 0);
        }
        const FVector Seen = Off.TransformVectorBy(GMath.ViewCoords / Camera->Rotation);
        return FVector(200 + 200 * Seen.X / Seen.Z, 150 + 200 * Seen.Y / Seen.Z, 0);
    }

    // These functions report mouse input to the engine, in the same way as a viewport's window.
    void Move(UViewport* Viewport, const FVector& At, DWORD Keys = 0)
    {
        Editor->MousePosition(Viewport, Keys, At.X, At.Y);
    }
    void Press(UViewport* Viewport, const FVector& At)
    {
        Move(Viewport, At);
        Editor->MouseDelta(Viewport, CLICK_FirstHit, 0, 0);
    }
    void Release(UViewport* Viewport, const FVector& At, DWORD Keys)
    {
        Editor->MouseDelta(Viewport, CLICK_LastRelease, 0, 0);
        // A viewport's window reports a click after every release, unless a drag has captured the mouse.
        Editor->Click(Viewport, Keys, At.X, At.Y);
    }
    void Click(UViewport* Viewport, const FVector& At, DWORD Keys = CLICK_Left)
    {
        Press(Viewport, At);
        Release(Viewport, At, Keys);
    }
    void Drag(UViewport* Viewport, const FVector& From, const FVector& To, DWORD Keys = CLICK_Left,
              UBOOL MustEnd = 1)
    {
        Press(Viewport, From);
        for (const FLOAT Part : {0.1f, 0.3f, 0.35f, 0.7f, 1.f})
            Move(Viewport, From + (To - From) * Part, Keys);
        if (MustEnd)
            Release(Viewport, To, Keys);
    }

    std::vector<AActor*> GetSelected() const
    {
        std::vector<AActor*> Selected;
        for (AActor* Actor : Editor->EditLevel->Actors)
            if (Actor && Actor->bSelected)
                Selected.push_back(Actor);
        return Selected;
    }
    AActor* FindActor(const TCHAR* Class) const
    {
        for (AActor* Actor : Editor->EditLevel->Actors)
            if (Actor && !appStricmp(Actor->GetClass()->GetName(), Class))
                return Actor;
        return nullptr;
    }

    FReports Windows;
    UViewport* View; // the viewport with the top view
};
