#pragma once
#include "KvBrushCoords.h"
#include "KvDrag.h"

// A drag that changes the polygons of brushes. The single mouse movements aren't recorded for undo:
// Complete() records the whole drag as one undo step.
class FShapeDrag : public FDrag
{
public:
    using FDrag::FDrag;
    ~FShapeDrag() override { ShowOld(); }

protected:
    struct FShape
    {
        ABrush* Brush;
        TArray<FPoly> Polys; // the brush's polygons before the drag
        FBox Box;
        FSphere Sphere;
    };
    std::vector<FShape> Shapes;

    void AddBrush(ABrush* Brush);
    void Show(const FShape& Shape, const TArray<FPoly>& Polys);
    void Complete() override;

private:
    void ShowOld();

    UBOOL bShown = 0;
};
