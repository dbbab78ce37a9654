// Loads the builder brush from files and saves it.

#include "../Level/KvLevelActors.h"
#include "../Brush/KvFaceCutter.h"
#include "../Brush/KvFaces.h"
#include "../Brush/KvForeignShapes.h"
#include "../Resource/KvPackageFile.h"
#include "../View/KvViewMouse.h"
#include "KvEditorCommand.h"
#include "KvMapPolygon.h"

// ---- Package files -----------------------------------------------------------------------------------------

// Name of the brush actor in its package file. The file contains the whole actor, not only its polygons, to
// keep its location, rotation and scale.
static constexpr const TCHAR* BrushName = TEXT("Brush");

static void SaveBrush(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    const FString File = GetFile(Parms);
    ABrush* Builder = Editor.EditLevel->Brush();
    UPackage* Package = UObject::CreatePackage(nullptr, TEXT("SavedBrush"));
    ABrush* Copy = static_cast<ABrush*>(
        UObject::StaticConstructObject(ABrush::StaticClass(), Package, FName(BrushName)));
    UModel* Model = new (Package) UModel(Copy, 1);
    Model->Polys->PolyArray = Builder->Brush->Polys->PolyArray;
    Copy->CopyPosRotScaleFrom(Builder);
    FStringOutputDevice Reason;
    if (!UObject::SavePackage(Package, Copy, 0, *File, &Reason))
        appThrowf(TEXT("%s can't be written. %s"), *appToDisplayPath(File), *Reason);
}

// Loads a brush from its package file. Each file is loaded into a new package, because objects with the same
// names may still exist from an earlier load.
static ABrush* LoadBrushFile(const FString& File)
{
    CheckFileContains(File, ABrush::StaticClass(), BrushName);
    static INT NumLoaded = 0;
    const TScopedValue<FTransactionBase*> NoUndo(GUndo, nullptr);
    UPackage* Package = UObject::CreatePackage(nullptr, *FString::Printf(TEXT("LoadedBrush%i"), NumLoaded++));
    // LOAD_Tolerant: loads the brush even if its textures are missing
    UObject::LoadPackage(Package, *File, LOAD_ThrowText | LOAD_Tolerant | LOAD_AnyVersion);
    UObject::ResetLoaders(Package, 0, 1);
    ABrush* Brush = FindObject<ABrush>(Package, BrushName);
    if (!Brush || !Brush->Brush || !Brush->Brush->Polys)
        appThrowf(TEXT("%s holds no brush"), *appToDisplayPath(File));
    return Brush;
}

static void LoadBrush(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    ABrush *Loaded = LoadBrushFile(GetFile(Parms)), *Builder = Editor.EditLevel->Brush();
    const TArray<FPoly>& Polys = Loaded->Brush->Polys->PolyArray;
    Editor.CheckBrushFaces(Polys.Num());
    Editor.Mouse->CancelDrag();
    FUndoStep Step(Editor.UndoTracker, TEXT("Open Brush"));
    Builder->Modify();
    Builder->CopyPosRotScaleFrom(Loaded);
    SetShape(Builder, Polys);
    Editor.EditState.ShapeClass = {};
    Editor.SelectBuilderBrush(); // the user drags it next
    Step.Keep();
}

// ---- Text files --------------------------------------------------------------------------------------------

static TArray<FPoly> ReadPolygons(const FString& Text)
{
    FPolygonReader Reader;
    Reader.IsSketch = 1;
    const TCHAR* Rest = *Text;
    for (INT Number = 1; *Rest; Number++)
    {
        Reader.Read(TakeMapLine(Rest), Number);
        UEditorEngine::CheckBrushFaces(Reader.Num());
    }
    // Splits polygons that aren't flat into flat ones. Such polygons occur because users also write the text
    // files of brushes by hand.
    TArray<FPoly> Polys;
    for (const FPoly& Poly : Reader.Take())
    {
        FFaceCutter Face(Poly, Polys);
        for (INT i = 0; i < Poly.NumVertices; i++)
            Face.AddCorner(Poly.Vertex[i]);
        Face.Cut();
    }
    return Polys;
}

// Replaces the builder brush by the shape in a text file. The file contains the shape relative to its pivot,
// with rotation and scale applied, so the brush's rotation is reset.
static void ImportBrush(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    const FString File = GetFile(Parms), Text = ReadText(File);
    const auto IsOfType = [&](const TCHAR* Type) { return File.Right(4).Caps() == Type; };
    TArray<FPoly> Polys = IsOfType(TEXT(".DXF"))   ? ReadDxf(Text)
                          : IsOfType(TEXT(".ASC")) ? ReadAsc(Text)
                                                   : ReadPolygons(Text);
    if (!Polys.Num())
        appThrowf(TEXT("%s holds no polygons"), *appToDisplayPath(File));
    Editor.CheckBrushFaces(Polys.Num());
    if (FString Merge; Parse(Parms, TEXT("MERGE="), Merge) && Merge == TEXT("on"))
        MergeFaces(Polys);
    Editor.SetBuilderBrush(Polys, TEXT("Import Brush"));
    Editor.EditLevel->Brush()->Rotation = FRotator(0, 0, 0);
    Editor.SelectBuilderBrush();
}

static void ExportBrush(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    ABrush* Builder = Editor.EditLevel->Brush();
    FModelCoords Coords;
    const FLOAT Orientation = Builder->BuildCoords(&Coords, nullptr);
    FString Text;
    for (FPoly Poly : Builder->Brush->Polys->PolyArray)
    {
        Poly.Transform(Coords, Builder->PrePivot, FVector(0.f), Orientation);
        Text += DescribePolygon(Poly);
    }
    WriteText(GetFile(Parms), Text);
}

static constexpr FEditorCommand Commands[] = {
    {TEXT("BRUSH LOAD"), LoadBrush, LevelCommand | COMMAND_Reads, nullptr},
    {TEXT("BRUSH SAVE"), SaveBrush, COMMAND_NeedsLevel, nullptr},
    {TEXT("BRUSH IMPORT"), ImportBrush, LevelCommand | COMMAND_Reads, TEXT("Import Brush")},
    {TEXT("BRUSH EXPORT"), ExportBrush, COMMAND_NeedsLevel, nullptr},
};
static const FEditorTables Tables(Commands);
