/*
 * Turns the list of draws into pixels in two phases. First the draws are cut into pieces that
 * threads set up independently, then the pieces are filled in order into small colour and depth
 * buffers. Finish repeats the second phase for each band of rows and copies the colours out, while
 * FindHit does it once for a small rectangle, with hit IDs in place of colours. Both must call
 * SetUpAll first, as Fill only reads the pieces.
 */
#include "KvSoftPicture.h"
#include "KvSoftFill.h"
#include <algorithm>
#include <cmath>

// With 600 rows there are 38 bands, and the last one has 8 rows.
static constexpr INT BandRows = 16;

void FSoftPicture::CutIntoPieces()
{
    constexpr INT MaxPointsPerPiece = 3 * 256, MaxDraws = 32;
    NumPieces = 0;
    const auto AddPiece = [&](INT Draw, INT NumDraws, INT FirstPoint, INT NumPoints)
    {
        // Pieces never shrinks, so its elements can be reused; only the first NumPieces are valid.
        if (NumPieces == INT(Pieces.size()))
            Pieces.emplace_back();
        FPiece& Piece = Pieces[NumPieces++];
        Piece.FirstDraw = Draw;
        Piece.NumDraws = NumDraws;
        Piece.FirstPoint = FirstPoint;
        Piece.NumPoints = NumPoints;
    };
    for (INT i = 0; i < INT(Draws.size());)
    {
        const FDraw& Draw = Draws[i];
        INT Next = i + 1;
        if (Draw.NumPoints > MaxPointsPerPiece)
        {
            // Rounds down to whole polygons, so that none is split: with 5 points per polygon, a
            // step is 153 * 5 = 765 points. A polygon above the limit still gets one whole step.
            const INT Step = Max(MaxPointsPerPiece / Draw.PointsPerPolygon, 1) * Draw.PointsPerPolygon;
            for (INT Done = 0; Done < Draw.NumPoints; Done += Step)
                AddPiece(i, 1, Draw.FirstPoint + Done, Min(Step, Draw.NumPoints - Done));
        }
        else
        {
            INT NumPoints = Draw.NumPoints;
            // Only neighbouring draws with the same view may share a piece, because Fill takes the
            // view and kind from the first draw alone.
            if (Draw.Kind <= DRAW_Tile)
                for (; Next < INT(Draws.size()) && Next - i < MaxDraws; Next++)
                {
                    NumPoints += Draws[Next].NumPoints;
                    if (Draws[Next].Kind > DRAW_Tile || Draws[Next].View != Draw.View ||
                        NumPoints > MaxPointsPerPiece)
                        break;
                }
            AddPiece(i, Next - i, Draw.FirstPoint, Draw.NumPoints);
        }
        i = Next;
    }
}

void FSoftPicture::SetUpAll()
{
    CutIntoPieces();
    Workers.Run(NumPieces, [this](INT Piece, INT) { SetUp(Pieces[Piece]); });
    Bands.resize(Workers.GetNumThreads());
}

FSoftPicture::FTarget FSoftPicture::FBand::Prepare(INT Left, INT Top, INT Right, INT Bottom, DWORD ClearColor)
{
    // FillRow loads and stores aligned blocks of eight pixels, so rows must begin and end at
    // multiples of 8. Columns 13 to 30 give FirstColumn 8 and Stride 24.
    const INT FirstColumn = Left & ~7, Stride = Align(Right - FirstColumn, 8);
    const size_t Size = size_t(Stride) * (Bottom - Top);
    // Reserves four more elements, so that the rows can be aligned to 16 bytes, which 32-bit allocators don't
    // guarantee.
    Color.resize(Max(Color.size(), Size + 4));
    Depth.resize(Max(Depth.size(), Size + 4));
    const auto Aligned = [](auto* Data) { return (decltype(Data))Align(uintptr_t(Data), 16); };
    const FTarget Target{Aligned(Color.data()),
                         Aligned(Depth.data()),
                         Stride,
                         FirstColumn,
                         Top,
                         Left,
                         Top,
                         Right,
                         Bottom,
                         false};
    std::fill_n(Target.Color, Size, ClearColor);
    std::fill_n(Target.Depth, Size, EmptyDepth);
    return Target;
}

void FSoftPicture::Fill(FTarget Target) const
{
    // Keeps the full bounds, since Target is narrowed to another view for each piece.
    const FTarget Whole = Target;
    // The order matters: blending reads the pixels behind, and at equal depth the later polygon
    // wins.
    for (INT i = 0; i < NumPieces; i++)
    {
        const FPiece& Piece = Pieces[i];
        if (Piece.Bottom <= Whole.Top || Piece.Top >= Whole.Bottom)
            continue;
        const FDraw& Draw = Draws[Piece.FirstDraw];
        const FPictureView& View = Views[Draw.View];
        Target.Left = Max(Whole.Left, View.Left);
        Target.Top = Max(Whole.Top, View.Top);
        Target.Right = Min(Whole.Right, View.Right);
        Target.Bottom = Min(Whole.Bottom, View.Bottom);
        if (Target.Left >= Target.Right || Target.Top >= Target.Bottom)
            continue;

        const FPicturePoint* Values = Points.data() + Draw.FirstPoint;
        // A tint is skipped when hit IDs are written, because it would change the IDs.
        if (Draw.Kind == DRAW_ClearDepth)
            for (INT Row = Target.Top; Row < Target.Bottom; Row++)
                std::fill_n(Target.Depth + Target.GetOffset(Target.Left, Row), Target.Right - Target.Left,
                            EmptyDepth);
        else if (Draw.Kind == DRAW_Line)
            FillLine(Target, Target.WritesHitIds ? Draw.State.HitId : Draw.Color, Values[0].X, Values[0].Y,
                     Values[1].X, Values[1].Y);
        else if (Draw.Kind == DRAW_Tint && !Target.WritesHitIds)
            TintPixels(Target, Values[0].Shade, Values[1].Shade);

        for (size_t j = 0; j < Piece.Primitives.size(); j++)
        {
            // The polygon's own bottom must limit the rows, as FillPolygon advances through the
            // edges without checking for their end.
            const INT Top = Max<INT>(Piece.Tops[j], Target.Top),
                      Bottom = Min<INT>(Piece.Bottoms[j], Target.Bottom);
            if (Top < Bottom)
                FillPolygon(Target, Piece.Primitives[j], &Piece.Edges[Piece.Primitives[j].FirstEdge], Top,
                            Bottom);
        }
    }
}

void FSoftPicture::Finish(DWORD* Pixels)
{
    SetUpAll();
    // Bands share no rows, so threads can write to Pixels without locking. Each thread reuses its
    // own buffers.
    Workers.Run((SizeY + BandRows - 1) / BandRows,
                [&](INT Band, INT Thread)
                {
                    const INT Top = Band * BandRows, Bottom = Min(Top + BandRows, SizeY);
                    const FTarget Target = Bands[Thread].Prepare(0, Top, SizeX, Bottom, ClearColor);
                    Fill(Target);
                    for (INT Row = Top; Row < Bottom; Row++)
                        std::copy_n(Target.Color + Target.GetOffset(0, Row), SizeX,
                                    Pixels + size_t(Row) * SizeX);
                });
}

FPictureHit FSoftPicture::FindHit(INT X, INT Y, INT XL, INT YL)
{
    SetUpAll();
    // A rectangle outside the picture becomes empty, and the default hit is returned.
    const INT Left = Clamp(X, 0, SizeX), Right = Clamp(X + XL, Left, SizeX);
    const INT Top = Clamp(Y, 0, SizeY), Bottom = Clamp(Y + YL, Top, SizeY);
    // Clears to 0, which counts as no hit below. A polygon whose HitId is 0 still hides what is
    // behind it.
    FTarget Target = Bands[0].Prepare(Left, Top, Right, Bottom, 0);
    Target.WritesHitIds = true;
    Fill(Target);

    FPictureHit Hit;
    INT HitDistance = 0;
    for (INT Row = Top; Row < Bottom; Row++)
        for (INT Column = Left; Column < Right; Column++)
        {
            const INT Offset = Target.GetOffset(Column, Row);
            // Doubled offsets from the centre stay whole numbers: for columns 10 to 13, whose
            // centre is 11.5, column 11 gives 0.
            const INT DX = 2 * Column + 1 - Left - Right, DY = 2 * Row + 1 - Top - Bottom;
            // The user has clicked the centre of the searched rectangle. If several of its pixels have the
            // same depth, the one closest to the centre counts as hit.
            const INT Distance = DX * DX + DY * DY;
            const FLOAT Depth = Target.Depth[Offset];
            // Depth grows towards the viewer, so the larger value wins. On a complete tie, the
            // pixel found first stays.
            if (!Target.Color[Offset] || Depth < Hit.Depth || (Depth == Hit.Depth && Distance >= HitDistance))
                continue;
            Hit = {Target.Color[Offset], Depth};
            HitDistance = Distance;
        }
    return Hit;
}
