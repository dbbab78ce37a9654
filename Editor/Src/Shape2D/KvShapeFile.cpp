// Reads and writes the shape editor's drawings. A file contains the origin and then the sides of each shape,
// all as four-byte numbers.

#include <cmath>
#include "KvShape2D.h"

// Serializes a side. Reading and writing share this code, so that both use the same format.
template<class TSegment>
static void SerializeSegment(FArchive& Ar, TSegment& Segment)
{
    // Each list element decays to a pointer to two points. Only coordinates are stored, so
    // selection flags and drag positions aren't kept in the file.
    for (auto* Points : {Segment.Vertex, Segment.ControlPoint})
        for (INT k = 0; k < 2; k++)
            Ar << Points[k].X << Points[k].Y << Points[k].Z;
    Ar << Segment.SegType << Segment.DetailLevel;
}
// Size of one side in the file: four points of three numbers are 48 bytes, and type and detail add
// 8. It must change together with SerializeSegment.
constexpr INT SegmentBytes = 56;

const TCHAR* FShapeDrawing::WriteShapeFile(const TCHAR* Filename) const
{
    guard(FShapeDrawing::WriteShapeFile);
    // Serializing takes references that could also be written to, so this const method works on a
    // copy.
    FShapeDrawing Copy = *this;
    TArray<BYTE> Bytes;
    FByteArrayWriter Ar(Bytes);
    INT NumShapes = INT(Shapes.size());
    Ar << Copy.Origin.X << Copy.Origin.Y << NumShapes;
    for (FShape& Shape : Copy.Shapes)
    {
        INT NumSegments = INT(Shape.Segments.size());
        Ar << NumSegments;
        for (FSegment& Segment : Shape.Segments)
            SerializeSegment(Ar, Segment);
    }
    return appSaveArrayToFile(Bytes, Filename) ? nullptr
                                               : TEXT("The file can't be written. The disk may be full");
    unguard;
}

// ---- Reading -----------------------------------------------------------------------------------------------

static UBOOL IsValid(const FSegment& Segment)
{
    for (const FShapeVertex* Points : {Segment.Vertex, Segment.ControlPoint})
        for (INT k = 0; k < 2; k++)
            if (!std::isfinite(Points[k].X) || !std::isfinite(Points[k].Y) || !std::isfinite(Points[k].Z))
                return 0;
    return Segment.SegType == SEGTYPE_Linear || Segment.SegType == SEGTYPE_Bezier;
}

// Returns null on success, otherwise a message. Everything is read into a local drawing first, so
// a failure at any point leaves the current one untouched.
const TCHAR* FShapeDrawing::ReadShapeFile(const TCHAR* Filename)
{
    guard(FShapeDrawing::ReadShapeFile);
    const TCHAR* const Damaged = TEXT("The file is damaged, or holds no shapes");
    TArray<BYTE> Bytes;
    if (!appLoadFileToArray(Bytes, Filename))
        return TEXT("The file can't be read");
    FBufferReader Ar(Bytes);
    const auto GetRest = [&] { return Ar.TotalSize() - Ar.Tell(); };
    FShapeDrawing New;
    New.Shapes.clear();
    INT NumShapes = 0;
    if (GetRest() < 12)
        return Damaged;
    Ar << New.Origin.X << New.Origin.Y << NumShapes;
    if (!std::isfinite(New.Origin.X) || !std::isfinite(New.Origin.Y))
        return Damaged;
    for (; NumShapes > 0; NumShapes--)
    {
        INT NumSegments = 0;
        if (GetRest() < INT(sizeof(NumSegments)))
            return Damaged;
        Ar << NumSegments;
        // A shape without sides is dropped, not treated as damage.
        if (NumSegments <= 0)
            continue;
        // Checked before resize, so that a damaged count can't request a huge allocation. Dividing
        // avoids the overflow that NumSegments * SegmentBytes could cause. With 223 bytes left,
        // 223 / 56 = 3, so a count of 4 is refused.
        if (NumSegments > GetRest() / SegmentBytes)
            return Damaged;
        FShape& Shape = New.Shapes.emplace_back();
        Shape.Segments.resize(NumSegments);
        for (FSegment& Segment : Shape.Segments)
        {
            SerializeSegment(Ar, Segment);
            if (!IsValid(Segment))
                return Damaged;
        }
    }
    // Leftover bytes mean that the counts don't fit the contents.
    if (GetRest())
        return Damaged;
    // Handles aren't in the file, so they are derived from the corners.
    New.ComputeHandlePositions(1);
    // The file has no Z for the origin, so the present one stays.
    Origin = FVector(New.Origin.X, New.Origin.Y, Origin.Z);
    Shapes = std::move(New.Shapes);
    return nullptr;
    unguard;
}
