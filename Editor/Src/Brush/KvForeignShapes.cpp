#include "KvForeignShapes.h"

#include "KvEditorEngine.h"
#include "KvFaceCutter.h"

static FString TakeLine(const TCHAR*& Text)
{
    const TCHAR* Start = Text;
    while (*Text && *Text != '\n')
        Text++;
    INT Length = INT(Text - Start);
    if (*Text)
        Text++;
    while (Length && (Start[Length - 1] == '\r' || Start[Length - 1] == ' '))
        Length--;
    while (Length && (*Start == ' ' || *Start == '\t'))
        Start++, Length--;
    return FString(Length, Start);
}

// Adds a face of a file. In these formats, Y points up in a view from above, and in the engine down. So Y is negated:
// otherwise, the shape would be mirrored. The corners are added in reverse, which keeps the side from which the face is
// visible.
static void AddCorners(TArray<FPoly>& Polys, const TArray<FVector>& Corners)
{
    FPoly Template;
    Template.Init();
    const auto GetMirrored = [&](INT i) { return FVector(Corners(i).X, 0 - Corners(i).Y, Corners(i).Z); };
    if (Corners.Num())
        Template.Base = GetMirrored(0);
    FFaceCutter Face(Template, Polys);
    for (INT i = Corners.Num() - 1; i >= 0; i--)
        Face.AddCorner(GetMirrored(i));
    Face.Cut();
    UEditorEngine::CheckBrushFaces(Polys.Num());
}

// ---- DXF ---------------------------------------------------------------------------------------------------

// A record of a DXF file: values, each with a code. Code 0 begins a record and gives its type.
struct FDxfEntity
{
    FString Type;
    TMap<INT, FString> Values;

    INT GetNumber(INT Code) const
    {
        const FString* Value = Values.Find(Code);
        return Value ? appAtoi(**Value) : 0;
    }
    FVector GetPoint(INT Index) const
    {
        const auto Get = [&](INT Code)
        {
            const FString* Value = Values.Find(Code + Index);
            return Value ? FLOAT(appAtof(**Value)) : 0.f;
        };
        return FVector(Get(10), Get(20), Get(30));
    }
};

// Collects the records of a mesh: a POLYLINE with its kind and size, its VERTEX records, and a SEQEND
class FDxfMesh
{
public:
    void Begin(const FDxfEntity& Head)
    {
        Flags = Head.GetNumber(70);
        NumRows = Head.GetNumber(71);
        NumColumns = Head.GetNumber(72);
        Vertices.Empty();
        Faces.Empty();
    }
    void Add(const FDxfEntity& Vertex)
    {
        constexpr INT IsOfPolyface = 128, HasLocation = 64;
        if ((Vertex.GetNumber(70) & (IsOfPolyface | HasLocation)) == IsOfPolyface)
            Faces.AddItem(Vertex);
        else
            Vertices.AddItem(Vertex.GetPoint(0));
    }
    void End(TArray<FPoly>& Polys)
    {
        constexpr INT IsGrid = 16, HasFaces = 64;
        if (Flags & IsGrid)
            AddGrid(Polys);
        else if (Flags & HasFaces)
            for (const FDxfEntity& Face : Faces)
                AddFaceOf(Face, Polys);
        Flags = 0;
    }

private:
    void AddGrid(TArray<FPoly>& Polys) const
    {
        constexpr INT ClosesRows = 1, ClosesColumns = 32;
        if (NumRows < 2 || NumColumns < 2 || NumRows > Vertices.Num() / NumColumns)
            appThrowf(TEXT("a mesh has fewer corners than it says"));
        for (INT i = 0; i < NumRows - !(Flags & ClosesRows); i++)
            for (INT j = 0; j < NumColumns - !(Flags & ClosesColumns); j++)
            {
                const INT Next = (i + 1) % NumRows, Right = (j + 1) % NumColumns;
                TArray<FVector> Corners;
                for (const INT iVertex : {i * NumColumns + j, i * NumColumns + Right,
                                          Next * NumColumns + Right, Next * NumColumns + j})
                    Corners.AddItem(Vertices(iVertex));
                AddCorners(Polys, Corners);
            }
    }
    // Adds the polygon of a face. The face refers to its corners by numbers from 1. A negative number means
    // that the edge beginning at this corner is hidden, which is ignored here.
    void AddFaceOf(const FDxfEntity& Face, TArray<FPoly>& Polys) const
    {
        TArray<FVector> Corners;
        for (INT Code = 71; Code <= 74; Code++)
            if (const INT Number = Face.GetNumber(Code))
            {
                const INT iVertex = (Number < 0 ? -Number : Number) - 1;
                if (!Vertices.IsValidIndex(iVertex))
                    appThrowf(TEXT("a face has the corner %i, which isn't there"), Number);
                Corners.AddItem(Vertices(iVertex));
            }
        AddCorners(Polys, Corners);
    }

    INT Flags = 0, NumRows = 0, NumColumns = 0;
    TArray<FVector> Vertices;
    TArray<FDxfEntity> Faces;
};

TArray<FPoly> ReadDxf(const FString& AllText)
{
    guard(ReadDxf);
    TArray<FPoly> Polys;
    FDxfMesh Mesh;
    FDxfEntity Entity;
    const auto Finish = [&]
    {
        if (Entity.Type == TEXT("3DFACE"))
        {
            TArray<FVector> Corners;
            for (INT i = 0; i < 4; i++)
                Corners.AddItem(Entity.GetPoint(i));
            AddCorners(Polys, Corners);
        }
        else if (Entity.Type == TEXT("POLYLINE"))
            Mesh.Begin(Entity);
        else if (Entity.Type == TEXT("VERTEX"))
            Mesh.Add(Entity);
        else if (Entity.Type == TEXT("SEQEND"))
            Mesh.End(Polys);
    };
    for (const TCHAR* Text = *AllText; *Text;)
    {
        const FString Code = TakeLine(Text), Value = TakeLine(Text);
        if (appAtoi(*Code))
        {
            Entity.Values.Set(appAtoi(*Code), Value);
            continue;
        }
        Finish();
        Entity = {Value, {}};
    }
    Finish();
    return Polys;
    unguard;
}

// ---- ASC ---------------------------------------------------------------------------------------------------

template<class T>
static void ReadLabel(const TCHAR* Line, const TCHAR* Label, T& Value)
{
    if (!Parse(Line, Label, Value))
        appThrowf(TEXT("%s is missing in: %s"), Label, *FString(Line).Left(100));
}

// Reads lines such as "Vertex 0: X: -8.0 Y: 0.0 Z: 4.5" and "Face 0: A:0 B:1 C:2". Each object in the file
// numbers its vertices from 0.
TArray<FPoly> ReadAsc(const FString& AllText)
{
    guard(ReadAsc);
    TArray<FPoly> Polys;
    TArray<FVector> Vertices;
    for (const TCHAR* Text = *AllText; *Text;)
    {
        const FString Line = TakeLine(Text);
        const TCHAR* Rest = *Line;
        if (ParseCommand(&Rest, TEXT("VERTEX")) && appIsDigit(*Rest))
        {
            if (appAtoi(Rest) == 0)
                Vertices.Empty();
            FVector Point;
            ReadLabel(Rest, TEXT("X:"), Point.X);
            ReadLabel(Rest, TEXT("Y:"), Point.Y);
            ReadLabel(Rest, TEXT("Z:"), Point.Z);
            Vertices.AddItem(Point);
        }
        else if (ParseCommand(&Rest, TEXT("FACE")) && appIsDigit(*Rest))
        {
            TArray<FVector> Corners;
            for (const TCHAR* Label : {TEXT("A:"), TEXT("B:"), TEXT("C:")})
            {
                INT iVertex = INDEX_NONE;
                ReadLabel(Rest, Label, iVertex);
                if (!Vertices.IsValidIndex(iVertex))
                    appThrowf(TEXT("a face has the corner %i, which isn't there"), iVertex);
                Corners.AddItem(Vertices(iVertex));
            }
            AddCorners(Polys, Corners);
        }
    }
    return Polys;
    unguard;
}
