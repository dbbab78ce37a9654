#pragma once
#include "../Brush/KvBrushCoords.h"
#include "KvDrag.h"

// Brushes whose polygons change. While the mouse moves nobody records them: a single record is made at the end.
class FShapeDrag : public FDrag
{
public:
    using FDrag::FDrag;
    ~FShapeDrag() override { ShowOld(); }

protected:
    struct FShape
    {
        ABrush* Brush;
        TArray<FPoly> Polys; // as they were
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
