#pragma once
// Kinds of views: what they show, and what the mouse does there. Views of the level are one kind; textures, meshes and cut
// scenes have others.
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
    // The view modes that it draws. Each kind has one object, beside its functions, which enters itself here.
    explicit FViewKind(EViewMode First, EViewMode Last) : First(First), Last(Last), Next(List)
    {
        List = this;
    }
    explicit FViewKind(EViewMode Mode) : FViewKind(Mode, Mode) {}
    static const FViewKind* Find(const UViewport* Viewport); // null: nobody draws this one

    // What can be clicked is drawn within a hit proxy: that gets the click.
    virtual void Draw(UEditorEngine& Editor, FSceneNode* Frame) const = 0;

    // A picture may be taken from elsewhere, and in another view mode: changes to the camera last as long as the picture is
    // drawn.
    virtual void PlaceCamera(UEditorEngine& Editor, APlayerPawn* Camera) const {}

    // By pixels, to the right and down, while a button is held
    virtual void Drag(UEditorEngine& Editor, UViewport* Viewport, DWORD Buttons, FLOAT DX, FLOAT DY) const {}
    virtual void Wheel(UEditorEngine& Editor, UViewport* Viewport, INT Steps) const {
    } // 1: away from the user

    // Each view, before all are drawn
    virtual void Tick(UEditorEngine& Editor, UViewport* Viewport, FLOAT DeltaSeconds) const {}

protected:
    ~FViewKind() = default;

private:
    const INT First, Last;
    const FViewKind* const Next;
    static inline const FViewKind* List = nullptr;
};

// What views of the level show of another subject, such as the way of a cut scene. Not drawn for clicks.
//
//     static const FLevelMark Way(DrawWay);
class FLevelMark
{
public:
    using FDraw = void (*)(UEditorEngine& Editor, FSceneNode* Frame);
    explicit FLevelMark(FDraw InDraw) : Draw(InDraw), Next(First) { First = this; }

    const FDraw Draw;
    const FLevelMark* const Next;
    static inline const FLevelMark* First = nullptr;
};
