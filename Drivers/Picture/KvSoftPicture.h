#pragma once
// Renders pictures with the processor. Draw calls are only recorded. Finish prepares all polygons, then fills
// the picture in bands of rows. Both steps use several threads. Each pixel gets the draws in order, so the
// result doesn't depend on the number of threads.

#include "KvPicture.h"
#include "KvWorkers.h"

// The result of a hit test: the frontmost polygon, tile or line in a rectangle of the picture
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
    // Finds the frontmost polygon, tile or line in a rectangle, for a hit test. Renders no picture: call
    // either this function or Finish.
    FPictureHit FindHit(INT X, INT Y, INT XL, INT YL);

    // A prepared polygon: the edges of its outline, and the gradients of all interpolated values.
    struct FEdge
    {
        FLOAT X, Y, Slope;
        INT EndRow;
    };
    struct alignas(16) FPrimitive
    {
        // Values that are interpolated across the polygon. Start contains them at the position OriginX,
        // OriginY of the picture, in pixels. PerX and PerY contain their change from one pixel to the next,
        // to the right and down.
        // - Elements 0 to 2 are 1/Z, U/Z and V/Z, where U and V are texture coordinates.
        // - Element 3 is unused.
        // - With a light map, elements 4 and 5 are U/Z and V/Z for the light map.
        // - Without a light map, elements 4 to 6 are the colour factors for blue, green and red.
        FLOAT Start[8], PerX[8], PerY[8];
        FLOAT OriginX, OriginY;
        FLOAT InverseDepthScale;
        const FPictureState* State;
        INT FirstEdge, NumLeft, NumRight;
        INT Left, Right; // horizontal bounds of the polygon in pixels
    };
    // The pixels that one thread fills
    struct FTarget
    {
        DWORD* Color;
        FLOAT* Depth;
        // Color and Depth contain rows of pixels. Each row has Stride elements. The first element belongs to
        // the picture's pixel in column X and row Y, where X is a multiple of 8.
        INT Stride, X, Y;
        INT Left, Top, Right, Bottom; // bounds of the pixels that may be written
        bool WritesHitIds;            // for a hit test: writes HitIds instead of colours

        INT GetOffset(INT Column, INT Row) const { return (Row - Y) * Stride + Column - X; }
    };

private:
    // Recorded draw calls that one thread prepares as a unit
    struct FPiece
    {
        INT FirstDraw, NumDraws, FirstPoint, NumPoints;
        std::vector<FPrimitive> Primitives;
        std::vector<FEdge> Edges;
        std::vector<SWORD> Tops, Bottoms; // the rows that each prepared polygon covers
        INT Top, Bottom;
    };
    // A thread's working memory for a few rows, small enough for the processor's cache
    struct FBand
    {
        std::vector<DWORD> Color;
        std::vector<FLOAT> Depth;
        FTarget Prepare(INT Left, INT Top, INT Right, INT Bottom, DWORD ClearColor);
    };

    void CutIntoPieces();
    void SetUpAll();
    void Fill(FTarget Target) const;

    // Functions that prepare polygons and tiles for drawing (KvSoftSetUp.cpp)
    void SetUp(FPiece& Piece) const;
    void SetUpPolygon(FPiece& Piece, const FDraw& Draw, const FPicturePoint* Corners, INT NumCorners) const;
    void SetUpTile(FPiece& Piece, const FDraw& Draw) const;

    FWorkers& Workers;
    std::vector<FPiece> Pieces;
    INT NumPieces = 0;
    std::vector<FBand> Bands; // working memory of each thread
};
