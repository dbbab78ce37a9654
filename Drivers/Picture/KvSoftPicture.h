#pragma once
// Draws pictures with the processor alone. Draws are only recorded; Finish sets up all polygons, then fills the picture in
// bands of rows. Both steps run on several threads, and every pixel sees the draws in their order, so the picture doesn't
// depend on the number of threads.

#include "KvPicture.h"
#include "KvWorkers.h"

// The nearest draw under a rectangle of the picture
struct FPictureHit
{
    DWORD HitId = 0;
    FLOAT Depth = 0.f;
};

class FSoftPicture : public FPicture
{
public:
    explicit FSoftPicture(FWorkers& InWorkers) : Workers(InWorkers) {}

    // Fills Pixels with rows of exactly SizeX pixels, blue first.
    void Finish(DWORD* Pixels);
    // Instead of Finish: which draw is nearest in a rectangle, and nothing is shown.
    FPictureHit FindHit(INT X, INT Y, INT XL, INT YL);

    // Ready to be filled: the sides of a polygon's outline, and planes for whatever changes across it.
    struct FEdge
    {
        FLOAT X, Y, Slope;
        INT EndRow;
    };
    struct alignas(16) FPrimitive
    {
        FLOAT Start[8], PerX[8],
            PerY[8];   // 1/Z, U/Z, V/Z, -, then the light's U/Z and V/Z, or blue, green, red
        FLOAT X, Y;    // where Start holds
        FLOAT Unscale; // undoes the view's depth scale
        const FPictureState* State;
        INT FirstEdge, NumLeft, NumRight;
        INT Left, Right; // no row goes beyond
    };
    // Pixels that one thread fills
    struct FTarget
    {
        DWORD* Color;
        FLOAT* Depth;
        INT Stride, X, Y;             // the place of the first pixel; X is a multiple of 8
        INT Left, Top, Right, Bottom; // what may be touched
        bool bHitIds;                 // the colours are the draws' HitIds

        INT GetOffset(INT Column, INT Row) const { return (Row - Y) * Stride + Column - X; }
    };

private:
    // Draws that one thread sets up together
    struct FPiece
    {
        INT FirstDraw, NumDraws, FirstPoint, NumPoints;
        std::vector<FPrimitive> Primitives;
        std::vector<FEdge> Edges;
        std::vector<SWORD> Tops, Bottoms; // the rows that each primitive touches
        INT Top, Bottom;
    };
    // The part of the picture that a thread draws in: small enough to stay in its processor's cache
    struct FBand
    {
        std::vector<DWORD> Color;
        std::vector<FLOAT> Depth;
        FTarget Prepare(INT Left, INT Top, INT Right, INT Bottom, DWORD ClearColor);
    };

    void CutIntoPieces();
    void SetUpAll();
    void Fill(FTarget Target) const;

    // KvSoftSetUp.cpp
    void SetUp(FPiece& Piece) const;
    void SetUpPolygon(FPiece& Piece, const FDraw& Draw, const FPicturePoint* Corners, INT NumCorners) const;
    void SetUpTile(FPiece& Piece, const FDraw& Draw) const;

    FWorkers& Workers;
    std::vector<FPiece> Pieces;
    INT NumPieces = 0;
    std::vector<FBand> Bands; // one for each thread
};
