#include "KvSoftFill.h"
#include <bit>
#include <cmath>
#include <emmintrin.h>

// Computes all values of a pixel from its position alone, not from its neighbour's values, so that the pixel
// looks the same wherever a row begins. Avoids the instructions rcpps and rsqrtps, whose results differ
// between processors.

using FTarget = FSoftPicture::FTarget;
using FPrimitive = FSoftPicture::FPrimitive;

template<INT Lane>
static __m128i Splat(__m128i V)
{
    return _mm_shuffle_epi32(V, _MM_SHUFFLE(Lane, Lane, Lane, Lane));
}

static __m128i Select(__m128i Mask, __m128i A, __m128i B)
{
    return _mm_or_si128(_mm_and_si128(Mask, A), _mm_andnot_si128(Mask, B));
}

// Functions that sample textures

// Copies the lower 16 bits of each 32-bit element to its upper half
static __m128i DuplicateLowerHalf(__m128i V)
{
    return _mm_or_si128(V, _mm_slli_epi32(V, 16));
}

// Computes the four weights for bilinear filtering: Left for the two left texels, Right for the two right
// ones. Each 32-bit element contains the upper texel's weight in its lower half, and the lower texel's weight
// in its upper half. U and V are fractions in 128ths, from 0 to 127; the weights add up to 128 * 128.
static void GetFilterWeights(__m128i U, __m128i V, __m128i& Left, __m128i& Right)
{
    // V is the vertical position between two texels, in 128ths. Each 32-bit number of VerticalWeights
    // contains the weights of both texels: 128 - V for the upper one in the low half, and V for the lower one
    // in the high half.
    const __m128i VerticalWeights =
        _mm_add_epi32(_mm_sub_epi32(_mm_slli_epi32(V, 16), V), _mm_set1_epi32(128));
    const __m128i UBoth = DuplicateLowerHalf(U);
    Left = _mm_mullo_epi16(VerticalWeights, _mm_sub_epi16(_mm_set1_epi16(128), UBoth));
    Right = _mm_mullo_epi16(VerticalWeights, UBoth);
}

// Returns the four channels of the filtered texel, in units of 1 / (128 * 128)
static __m128i MixTexels(const DWORD* Upper, INT RowTexels, __m128i Left, __m128i Right)
{
    const __m128i Zero = _mm_setzero_si128();
    const __m128i Pairs = _mm_unpacklo_epi8(_mm_loadl_epi64((const __m128i*)Upper),
                                            _mm_loadl_epi64((const __m128i*)(Upper + RowTexels)));
    return _mm_add_epi32(_mm_madd_epi16(_mm_unpacklo_epi8(Pairs, Zero), Left),
                         _mm_madd_epi16(_mm_unpackhi_epi8(Pairs, Zero), Right));
}

// Reads the texture's colours for four pixels of the picture. The parameter First receives the colours of the
// first two pixels, and the parameter Last those of the other two. Each colour channel is a 16-bit number in
// units of 1 / 128, so 255 becomes 255 * 128. U and V are the pixels' positions in the texture, in 128ths of
// a texel.
static void SampleTexture(const FTexels::FLevel& Level, __m128i U, __m128i V, __m128i Fraction,
                          __m128i& First, __m128i& Last)
{
    __m128i Left, Right;
    GetFilterWeights(_mm_and_si128(U, Fraction), _mm_and_si128(V, Fraction), Left, Right);
    const __m128i Column = _mm_and_si128(_mm_srai_epi32(U, 7), _mm_load_si128((const __m128i*)Level.UMask));
    const __m128i Row = _mm_and_si128(_mm_slli_epi32(V, 9), _mm_load_si128((const __m128i*)Level.VMask));
    alignas(16) INT TexelOffsets[4];
    _mm_store_si128((__m128i*)TexelOffsets,
                    _mm_madd_epi16(_mm_or_si128(Column, Row), _mm_load_si128((const __m128i*)Level.Pitch)));

    const INT RowTexels = Level.RowTexels;
    const auto Mix = [&](INT Position, __m128i L, __m128i R)
    { return _mm_srli_epi32(MixTexels(Level.Texels + Position, RowTexels, L, R), 7); };
    First = _mm_packs_epi32(Mix(TexelOffsets[0], Splat<0>(Left), Splat<0>(Right)),
                            Mix(TexelOffsets[1], Splat<1>(Left), Splat<1>(Right)));
    Last = _mm_packs_epi32(Mix(TexelOffsets[2], Splat<2>(Left), Splat<2>(Right)),
                           Mix(TexelOffsets[3], Splat<3>(Left), Splat<3>(Right)));
}

// Functions that compute the light on a polygon

// Computes the light factor at one pixel of a row; 512 is 1. As light changes slowly, it is computed for
// every fourth pixel and interpolated in between.
template<bool HasLightMap>
static __m128i GetLight(const FPrimitive& P, __m128 Base, FLOAT W, FLOAT X)
{
    const __m128 Shade = _mm_add_ps(Base, _mm_mul_ps(_mm_load_ps(P.PerX + 4), _mm_set1_ps(X)));
    if constexpr (!HasLightMap)
    {
        const __m128i Light = _mm_cvtps_epi32(_mm_mul_ps(Shade, _mm_set1_ps(512.f)));
        return _mm_packs_epi32(Light, Light);
    }
    else
    {
        // Clamps the coordinates, as light maps don't repeat.
        const FTexels& Map = *P.State->LightMap;
        const FTexels::FLevel& Level = Map.GetLevel(0);
        const __m128 Limit = _mm_setr_ps(FLOAT(Map.GetUSize() - 1), FLOAT(Map.GetVSize() - 1), 0.f, 0.f);
        const __m128 Place =
            _mm_min_ps(_mm_max_ps(_mm_div_ps(Shade, _mm_set1_ps(W)), _mm_setzero_ps()), Limit);
        const __m128i Fixed = _mm_cvttps_epi32(_mm_mul_ps(Place, _mm_set1_ps(128.f)));
        const INT U = _mm_cvtsi128_si32(Fixed), V = _mm_cvtsi128_si32(Splat<1>(Fixed));
        __m128i Left, Right;
        GetFilterWeights(_mm_set1_epi32(U & 127), _mm_set1_epi32(V & 127), Left, Right);
        const __m128i Light = _mm_srli_epi32(
            MixTexels(Level.Texels + (V >> 7) * Level.RowTexels + (U >> 7), Level.RowTexels, Left, Right),
            12);
        return _mm_packs_epi32(Light, Light);
    }
}

// Interpolates the light between two pixels that are four columns apart. Start is the light at the first one,
// and Change is the difference to the second one. Steps contains the distance in columns, from 0 to 3, of
// each computed pixel from the first one.
static __m128i MixLight(__m128i Start, __m128i Change, __m128i Steps)
{
    return _mm_add_epi16(Start, _mm_srai_epi16(_mm_mullo_epi16(Change, Steps), 2));
}

// Functions that blend the pixels of a polygon with the picture behind it

static __m128i BlendTranslucent(__m128i Source, __m128i Behind)
{
    const __m128i Zero = _mm_setzero_si128(), Full = _mm_set1_epi16(256);
    const auto Half = [&](__m128i S, __m128i B)
    { return _mm_add_epi16(S, _mm_srli_epi16(_mm_mullo_epi16(B, _mm_sub_epi16(Full, S)), 8)); };
    return _mm_packus_epi16(Half(_mm_unpacklo_epi8(Source, Zero), _mm_unpacklo_epi8(Behind, Zero)),
                            Half(_mm_unpackhi_epi8(Source, Zero), _mm_unpackhi_epi8(Behind, Zero)));
}

static __m128i BlendModulated(__m128i Source, __m128i Behind)
{
    const __m128i Zero = _mm_setzero_si128(), One = _mm_set1_epi16(1);
    const auto Half = [&](__m128i S, __m128i B)
    { return _mm_srli_epi16(_mm_mullo_epi16(_mm_add_epi16(S, One), B), 8); };
    return _mm_packus_epi16(Half(_mm_unpacklo_epi8(Source, Zero), _mm_unpacklo_epi8(Behind, Zero)),
                            Half(_mm_unpackhi_epi8(Source, Zero), _mm_unpackhi_epi8(Behind, Zero)));
}

// Functions that fill one row of a polygon

// Chooses the mip level for the pixels of a row, so that a texel is about as large as a pixel. The level
// depends on the distance in texels between neighbouring pixels. Because of the perspective, this distance
// changes along the row, and computing it for each pixel would be slow. But multiplied by (1/Z)^2, it changes
// by the same amount from each column to the next. So the constructor computes this product and its change
// once for the row, and Choose derives the distance at any column from them.
struct FLevelChoice
{
    FLOAT Across; // distance in texels between neighbouring columns, multiplied by (1/Z)^2, then squared
    // U and V tell how much the two texture coordinates change from a pixel to the one below it, multiplied
    // by (1/Z)^2. These values apply to the pixel in column P.OriginX. Thanks to the factor (1/Z)^2, they
    // change evenly along the row: by UPerX and VPerX from each column to the next. So the values for any
    // other column are easy to compute.
    FLOAT U, V;
    FLOAT UPerX, VPerX; // change of U and V from one column to the next

    FLevelChoice(const FPrimitive& P, __m128 Base)
    {
        // The depths of a polygon that is seen in a mirror, a warp zone or the sky were multiplied by a tiny
        // factor (FPictureView). Removes this factor, because the squares of such small numbers would
        // underflow to 0.
        const __m128 InverseDepthScale = _mm_set1_ps(P.InverseDepthScale);
        alignas(16) FLOAT Here[4], PerX[4], PerY[4];
        _mm_store_ps(Here, _mm_mul_ps(Base, InverseDepthScale));
        _mm_store_ps(PerX, _mm_mul_ps(_mm_load_ps(P.PerX), InverseDepthScale));
        _mm_store_ps(PerY, _mm_mul_ps(_mm_load_ps(P.PerY), InverseDepthScale));
        const FLOAT UAcross = PerX[1] * Here[0] - Here[1] * PerX[0],
                    VAcross = PerX[2] * Here[0] - Here[2] * PerX[0];
        Across = UAcross * UAcross + VAcross * VAcross;
        U = PerY[1] * Here[0] - Here[1] * PerY[0];
        V = PerY[2] * Here[0] - Here[2] * PerY[0];
        UPerX = PerY[1] * PerX[0] - PerX[1] * PerY[0];
        VPerX = PerY[2] * PerX[0] - PerX[2] * PerY[0];
    }

    INT Choose(FLOAT W, FLOAT X, INT NumLevels) const
    {
        const FLOAT UDown = U + UPerX * X, VDown = V + VPerX * X;
        // The mip level is log2(D), where D is the distance in texels between neighbouring pixels. For
        // example, a distance of 4 texels gives level 2. D itself isn't known here, but another value that is
        // easier to compute for each column of a row:
        //     S = (D * W * W)^2, where W is 1/Z
        // Across is S for the pixel to the right. The sum of the squares of UDown and VDown is S for the
        // pixel below. The larger one counts. The mip level follows from it:
        //     log2(D) = (log2(S) - 2 * log2(W * W)) / 2
        // To compute logarithms quickly, the code reads the bits of a float as an integer. This integer,
        // minus that of 1.0 (One), is about 2^23 times the logarithm. DistanceLog is the integer for S, and
        // DepthLog is the integer for W * W. The shift by 24 bits divides by 2^23 and by 2. Adding 1 << 23
        // before the shift rounds the result.
        const INT DistanceLog = std::bit_cast<INT>(Max(Across, UDown * UDown + VDown * VDown));
        const INT DepthLog = std::bit_cast<INT>(W * W);
        constexpr INT One = 0x3F800000; // the bits of 1.0f
        return Clamp(((DistanceLog - One) - 2 * (DepthLog - One) + (1 << 23)) >> 24, 0, NumLevels - 1);
    }
};

static void StoreDepth(FLOAT* Depth, __m128i Mask, __m128 W)
{
    __m128i* Target = (__m128i*)Depth;
    _mm_store_si128(Target, Select(Mask, _mm_castps_si128(W), _mm_load_si128(Target)));
}

template<EPictureBlend Blend, bool HasLightMap, bool WritesHitIds>
static void FillRow(const FTarget& Target, const FPrimitive& P, INT Row, INT Left, INT Right)
{
    const INT FirstColumn = Left & ~7;
    DWORD* Color = Target.Color + Target.GetOffset(FirstColumn, Row);
    FLOAT* Depth = Target.Depth + Target.GetOffset(FirstColumn, Row);

    const __m128 Y = _mm_set1_ps(FLOAT(Row) + 0.5f - P.OriginY);
    const __m128 Base = _mm_add_ps(_mm_load_ps(P.Start), _mm_mul_ps(_mm_load_ps(P.PerY), Y));
    const __m128 ShadeBase = _mm_add_ps(_mm_load_ps(P.Start + 4), _mm_mul_ps(_mm_load_ps(P.PerY + 4), Y));
    const __m128 WBase = _mm_shuffle_ps(Base, Base, 0x00), WPerX = _mm_set1_ps(P.PerX[0]);
    const __m128 UBase = _mm_shuffle_ps(Base, Base, 0x55), UPerX = _mm_set1_ps(P.PerX[1]);
    const __m128 VBase = _mm_shuffle_ps(Base, Base, 0xAA), VPerX = _mm_set1_ps(P.PerX[2]);
    const FLOAT W0 = _mm_cvtss_f32(Base);
    const FLevelChoice LevelChoice(P, Base);

    const FTexels& Texture = *P.State->Texture;
    const INT NumLevels = Texture.GetNumLevels();
    const __m128i Fraction = _mm_set1_epi32(P.State->IsSmooth ? 127 : 0);
    const __m128i HalfTexel = _mm_set1_epi32(P.State->IsSmooth ? 64 : 0);

    // The light is computed for every fourth pixel of the row, and interpolated in between. LightEnd is the
    // light at the end of the last group of four pixels, and LightColumn is the column of that end. If the
    // next group begins at this column, it uses LightEnd again, so the same light isn't computed twice.
    __m128i LightEnd = _mm_setzero_si128();
    INT LightColumn = MININT;

    for (INT Column = FirstColumn; Column < Right; Column += 8, Color += 8, Depth += 8)
    {
        const FLOAT BlockX = FLOAT(Column) + 0.5f - P.OriginX;
        __m128 X[2], W[2];
        __m128i Mask[2];
        X[0] = _mm_add_ps(_mm_set1_ps(BlockX), _mm_setr_ps(0.f, 1.f, 2.f, 3.f));
        X[1] = _mm_add_ps(_mm_set1_ps(BlockX), _mm_setr_ps(4.f, 5.f, 6.f, 7.f));
        for (INT i = 0; i < 2; i++)
        {
            W[i] = _mm_add_ps(WBase, _mm_mul_ps(WPerX, X[i]));
            Mask[i] = _mm_castps_si128(_mm_cmpge_ps(W[i], _mm_load_ps(Depth + 4 * i)));
        }
        if (Column < Left || Column + 8 > Right)
            for (INT i = 0; i < 2; i++)
            {
                const __m128i Columns =
                    _mm_add_epi32(_mm_set1_epi32(Column + 4 * i), _mm_setr_epi32(0, 1, 2, 3));
                Mask[i] =
                    _mm_and_si128(Mask[i], _mm_and_si128(_mm_cmpgt_epi32(Columns, _mm_set1_epi32(Left - 1)),
                                                         _mm_cmplt_epi32(Columns, _mm_set1_epi32(Right))));
            }
        if (!_mm_movemask_epi8(_mm_or_si128(Mask[0], Mask[1])))
            continue;

        if constexpr (Blend == BLEND_Depth)
        {
            for (INT i = 0; i < 2; i++)
                StoreDepth(Depth + 4 * i, Mask[i], W[i]);
            continue;
        }
        if constexpr (Blend == BLEND_Hole)
        {
            for (INT i = 0; i < 2; i++)
            {
                __m128i* Pixels = (__m128i*)(Color + 4 * i);
                _mm_store_si128(Pixels, _mm_andnot_si128(Mask[i], _mm_load_si128(Pixels)));
                _mm_store_ps(Depth + 4 * i,
                             _mm_andnot_ps(_mm_castsi128_ps(Mask[i]), _mm_load_ps(Depth + 4 * i)));
            }
            continue;
        }

        // Chooses one mip level for this block of eight pixels, from the texture coordinates at its middle
        // column. If the polygon doesn't cover that column, uses the nearest column that it covers in this
        // row. Outside of the polygon, the computed texture coordinates can be meaningless.
        const FLOAT InsideX = FLOAT(Clamp(Column + 4, Left, Right - 1)) + 0.5f - P.OriginX;
        const FTexels::FLevel& Level = Texture.GetLevel(
            NumLevels > 1
                ? LevelChoice.Choose((W0 + P.PerX[0] * InsideX) * P.InverseDepthScale, InsideX, NumLevels)
                : 0);

        for (INT i = 0; i < 2; i++)
        {
            if (!_mm_movemask_epi8(Mask[i]))
                continue;
            const __m128 Z = _mm_div_ps(_mm_load_ps(Level.ToFixed), W[i]);
            const __m128i U = _mm_cvtps_epi32(_mm_mul_ps(_mm_add_ps(UBase, _mm_mul_ps(UPerX, X[i])), Z));
            const __m128i V = _mm_cvtps_epi32(_mm_mul_ps(_mm_add_ps(VBase, _mm_mul_ps(VPerX, X[i])), Z));
            __m128i First, Last;
            SampleTexture(Level, _mm_sub_epi32(U, HalfTexel), _mm_sub_epi32(V, HalfTexel), Fraction, First,
                          Last);

            if constexpr (Blend == BLEND_Masked)
            {
                const __m128i Half = _mm_set1_epi16(128 * 128 - 1);
                const __m128i Solid =
                    _mm_packs_epi16(_mm_cmpgt_epi16(First, Half), _mm_cmpgt_epi16(Last, Half));
                // The comparison with the alpha channel has set only the top bit of each pixel. Copies this
                // bit to the pixel's other bits, which gives a mask.
                Mask[i] = _mm_and_si128(Mask[i], _mm_srai_epi32(Solid, 31));
            }

            __m128i* Pixels = (__m128i*)(Color + 4 * i);
            __m128i Source;
            if constexpr (WritesHitIds)
                Source = _mm_set1_epi32(P.State->HitId);
            else
            {
                const FLOAT StartX = BlockX + FLOAT(4 * i), EndX = StartX + 4.f;
                const __m128i Light =
                    LightColumn == Column + 4 * i
                        ? LightEnd
                        : GetLight<HasLightMap>(P, ShadeBase, W0 + P.PerX[0] * StartX, StartX);
                LightEnd = GetLight<HasLightMap>(P, ShadeBase, W0 + P.PerX[0] * EndX, EndX);
                LightColumn = Column + 4 * i + 4;
                const __m128i Change = _mm_sub_epi16(LightEnd, Light);
                First =
                    _mm_mulhi_epi16(First, MixLight(Light, Change, _mm_setr_epi16(0, 0, 0, 0, 1, 1, 1, 1)));
                Last = _mm_mulhi_epi16(Last, MixLight(Light, Change, _mm_setr_epi16(2, 2, 2, 2, 3, 3, 3, 3)));
                Source = _mm_packus_epi16(First, Last);
                if constexpr (Blend == BLEND_Translucent)
                    Source = BlendTranslucent(Source, _mm_load_si128(Pixels));
                else if constexpr (Blend == BLEND_Modulated)
                    Source = BlendModulated(Source, _mm_load_si128(Pixels));
            }
            _mm_store_si128(Pixels, Select(Mask[i], Source, _mm_load_si128(Pixels)));
            if constexpr (WritesHitIds || Blend <= BLEND_Masked)
                StoreDepth(Depth + 4 * i, Mask[i], W[i]);
        }
    }
}

// Functions that fill whole polygons, lines and rectangles

using FRowFiller = void (*)(const FTarget&, const FPrimitive&, INT, INT, INT);

template<EPictureBlend Blend>
static FRowFiller ChooseFiller(bool HasLightMap, bool WritesHitIds)
{
    return WritesHitIds  ? FillRow<Blend, false, true>
           : HasLightMap ? FillRow<Blend, true, false>
                         : FillRow<Blend, false, false>;
}

static FRowFiller ChooseFiller(const FPictureState& State, bool WritesHitIds)
{
    const bool HasLightMap = State.LightMap != nullptr;
    switch (State.Blend)
    {
    case BLEND_Masked: return ChooseFiller<BLEND_Masked>(HasLightMap, WritesHitIds);
    case BLEND_Translucent: return ChooseFiller<BLEND_Translucent>(HasLightMap, WritesHitIds);
    case BLEND_Modulated: return ChooseFiller<BLEND_Modulated>(HasLightMap, WritesHitIds);
    case BLEND_Depth: return FillRow<BLEND_Depth, false, false>;
    case BLEND_Hole: return FillRow<BLEND_Hole, false, false>;
    default: return ChooseFiller<BLEND_None>(HasLightMap, WritesHitIds);
    }
}

void FillPolygon(const FTarget& Target, const FPrimitive& P, const FSoftPicture::FEdge* Edges, INT Top,
                 INT Bottom)
{
    const FRowFiller Filler = ChooseFiller(*P.State, Target.WritesHitIds);
    const INT Left = Max(P.Left, Target.Left), Right = Min(P.Right, Target.Right);
    const FSoftPicture::FEdge *LeftEdge = Edges, *RightEdge = Edges + P.NumLeft;
    const auto Cross = [](const FSoftPicture::FEdge& Edge, INT Row)
    { return CeilToInt(Edge.X + (FLOAT(Row) + 0.5f - Edge.Y) * Edge.Slope - 0.5f); };
    for (INT Row = Top; Row < Bottom; Row++)
    {
        while (Row >= LeftEdge->EndRow)
            LeftEdge++;
        while (Row >= RightEdge->EndRow)
            RightEdge++;
        const INT From = Max(Cross(*LeftEdge, Row), Left), To = Min(Cross(*RightEdge, Row), Right);
        if (From < To)
            Filler(Target, P, Row, From, To);
    }
}

// Draws a line: one pixel for each step along its longer axis. The choice of pixels doesn't depend on the
// target's bounds.
void FillLine(const FTarget& T, DWORD Color, FLOAT X1, FLOAT Y1, FLOAT X2, FLOAT Y2)
{
    const bool IsSteep = std::fabs(Y2 - Y1) > std::fabs(X2 - X1);
    FLOAT A = IsSteep ? Y1 : X1, B = IsSteep ? Y2 : X2, Across = IsSteep ? X1 : Y1, End = IsSteep ? X2 : Y2;
    if (B < A)
    {
        std::swap(A, B);
        std::swap(Across, End);
    }
    const FLOAT Slope = B > A ? (End - Across) / (B - A) : 0.f;
    const INT Low = IsSteep ? T.Left : T.Top, High = IsSteep ? T.Right : T.Bottom;
    INT First = Max(FloorToInt(A), IsSteep ? T.Top : T.Left);
    INT Last = Min(FloorToInt(B), (IsSteep ? T.Bottom : T.Right) - 1);
    // The loop below draws the line from column First to column Last. Both columns are already within the
    // target, which is the rectangle of pixels to fill. But a sloping line can be above or below the target
    // in some of these columns. To save time, this code limits First and Last to the columns where the line
    // is between the target's top and bottom. All this applies to a flat line. For a steep line, rows and
    // columns change places.
    if (std::fabs(Slope) > 0.001f)
    {
        const FLOAT ToLow = A + (FLOAT(Low) - Across) / Slope, ToHigh = A + (FLOAT(High) - Across) / Slope;
        First = Max(First, INT(Min(ToLow, ToHigh)) - 2);
        Last = Min(Last, INT(Max(ToLow, ToHigh)) + 2);
    }
    for (INT i = First; i <= Last; i++)
    {
        const INT j = FloorToInt(Across + (FLOAT(i) + 0.5f - A) * Slope);
        if (j < Low || j >= High)
            continue;
        const INT Offset = T.GetOffset(IsSteep ? j : i, IsSteep ? i : j);
        T.Color[Offset] = Color;
        T.Depth[Offset] = 1.f;
    }
}

void TintPixels(const FTarget& Target, const FLOAT (&Scale)[3], const FLOAT (&Add)[3])
{
    BYTE Table[3][256];
    for (INT Channel = 0; Channel < 3; Channel++)
        for (INT i = 0; i < 256; i++)
            Table[Channel][i] = BYTE(Clamp(FLOAT(i) * Scale[Channel] + Add[Channel] + 0.5f, 0.f, 255.f));
    for (INT Row = Target.Top; Row < Target.Bottom; Row++)
    {
        DWORD* Color = Target.Color + Target.GetOffset(Target.Left, Row);
        for (INT i = Target.Left; i < Target.Right; i++, Color++)
            *Color = Table[0][*Color & 255] | Table[1][*Color >> 8 & 255] << 8 |
                     Table[2][*Color >> 16 & 255] << 16;
    }
}
