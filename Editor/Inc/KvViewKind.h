#pragma once
// Kinds of views: what they show, and what the mouse does there. Views of the level are one kind; textures,
// meshes and cut scenes have others.
//
//     static const struct FMeshView : FViewKind
//     {
//         FMeshView() : FViewKind(VIEW_Mesh) {}
//         void Draw(UEditorEngine& Editor, FSceneNode* Frame) const override { ... }
//     } MeshView;

#include "KvEditorEngine.h"

class FViewKind
{
public:
    // Registers this kind of view. It then handles all views whose view mode is in the range from First to
    // Last. Create exactly one static object of each derived class.
    explicit FViewKind(EViewMode First, EViewMode Last) : First(First), Last(Last), Next(List)
    {
        List = this;
    }
    explicit FViewKind(EViewMode Mode) : FViewKind(Mode, Mode) {}
    static const FViewKind* Find(const UViewport* Viewport); // returns null if no kind of view has this mode

    // Draws the view. Clickable objects are drawn within a hit proxy, which gets the clicks.
    virtual void Draw(UEditorEngine& Editor, FSceneNode* Frame) const = 0;

    // Can change the camera, including its view mode, before the view is drawn. The old values are restored
    // after drawing.
    virtual void PlaceCamera(UEditorEngine& Editor, APlayerPawn* Camera) const {}

    // Called for mouse movements while a button is held. DX and DY are pixels to the right and down
    virtual void Drag(UEditorEngine& Editor, UViewport* Viewport, DWORD Buttons, FLOAT DX, FLOAT DY) const {}
    // Called when the mouse wheel turns. Steps is positive if it turns away from the user.
    virtual void Wheel(UEditorEngine& Editor, UViewport* Viewport, INT Steps) const {}

    // Called for each view of this kind, before all views are drawn
    virtual void Tick(UEditorEngine& Editor, UViewport* Viewport, FLOAT DeltaSeconds) const {}

protected:
    ~FViewKind() = default;

private:
    const INT First, Last;
    const FViewKind* const Next;
    static inline const FViewKind* List = nullptr;
};

// Registers a function that draws additional marks in level views, such as the path of a cut scene. The marks
// can't be clicked: the function isn't called when the view is drawn to find what was clicked.
//
//     static const FLevelMark CutScenePath(DrawCutScenePath);
class FLevelMark
{
public:
    using FDraw = void (*)(UEditorEngine& Editor, FSceneNode* Frame);
    explicit FLevelMark(FDraw InDraw) : Draw(InDraw), Next(First) { First = this; }

    const FDraw Draw;
    const FLevelMark* const Next;
    static inline const FLevelMark* First = nullptr;
};
