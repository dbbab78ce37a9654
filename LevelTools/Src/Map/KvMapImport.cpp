// Creates levels from map texts.

#include <algorithm>
#include <optional>
#include "KvMapLinks.h"
#include "KvMapPolygon.h"
#include "KvMapShape.h"
#include "Object/KvTypedValue.h"

// Returns whether the key names a variable of the actor. All other keys describe the actor's shape, name and
// class.
static UBOOL IsVariable(const FString& Key)
{
    for (const TCHAR* Other :
         {TEXT("Class"), TEXT("Name"), TEXT("Operation"), TEXT("Box"), TEXT("Column"), TEXT("Outline"),
          TEXT("X"), TEXT("Y"), TEXT("Z"), TEXT("Floor"), TEXT("Ceiling"), TEXT("Wall"), TEXT("Flags"),
          TEXT("FloorFlags"), TEXT("CeilingFlags"), TEXT("WallFlags"), TEXT("Fit")})
        if (Key == Other)
            return 0;
    return 1;
}

// ---- Creating actors ---------------------------------------------------------------------------------------

static void SetVariable(AActor* Actor, const FMapValue& Value, const FTextActors& Others)
{
    const UProperty* Property = FindField(Actor->GetClass(), *Value.Key);
    if (!Property)
        appThrowf(TEXT("a %s has no %s"), Actor->GetClass()->GetName(), *Value.Key);
    if (!IsStoredInText(Property)) // refused, because an export of the map would lose the value
        appThrowf(TEXT("%s can't be set in a map, only in a class"), *Value.Key);
    const INT Index = Max(Value.Index, 0);
    if (Index >= Property->ArrayDim)
        appThrowf(TEXT("%s has the elements 0 to %i"), *Value.Key, Property->ArrayDim - 1);
    BYTE* Address = reinterpret_cast<BYTE*>(Actor) + Property->Offset + Index * Property->ElementSize;
    const auto Find = [&](UClass* Class, const FString& Path, UObject*& Object)
    { return FindReferenced(Actor->XLevel, Others, Class, Path, Object); };
    if (const FString Fault = appReadTypedValue(Property, Value.Value, Address, PORT_Delimited, Find))
        appThrowf(TEXT("%s"), *Fault);
}

static FVector ReadLocation(const FMapLine& Line)
{
    const TArray<FLOAT> Numbers = Line.GetNumbers(TEXT("Location"));
    return Numbers.Num() == 3 ? FVector(Numbers(0), Numbers(1), Numbers(2)) : FVector(0, 0, 0);
}

// Replaces -0 by 0 in a polygon. If the map is exported as text, the text contains 0 for both. Without this
// replacement, the level that is built from the exported text wouldn't be exactly the same.
static void ClearNegativeZeros(FPoly& Poly)
{
    const FVector Zero(0, 0, 0);
    for (FVector* Vector : {&Poly.Base, &Poly.Normal, &Poly.TextureU, &Poly.TextureV})
        *Vector += Zero;
    for (INT i = 0; i < Poly.NumVertices; i++)
        Poly.Vertex[i] += Zero;
}

// Gives a brush its polygons. HasLocation tells whether the map's text contains a location for the brush. A
// mover without a location is placed at the centre of its polygons.
static void GiveShape(ABrush* Brush, TArray<FPoly> Polys, UBOOL HasLocation)
{
    const FVector Point = Brush->Location;
    // The constructor resets the brush's location, so the location is restored afterwards.
    UModel* Model = new (Brush->GetOuter(), NAME_None, RF_Undoable) UModel(Brush, 1);
    Brush->Location = Point;
    if (!Brush->bStatic && !HasLocation)
    {
        FBox Box(0);
        for (const FPoly& Poly : Polys)
            Box += FBox(Poly.Vertex, Poly.NumVertices);
        const FVector Middle = (Box.Min + Box.Max) * 0.5f;
        Brush->Location = Brush->PrevLocation = Middle;
        for (FPoly& Poly : Polys)
        {
            Poly.Base -= Middle;
            for (INT i = 0; i < Poly.NumVertices; i++)
                Poly.Vertex[i] -= Middle;
            Poly.CalcNormal();
        }
    }
    for (INT i = 0; i < Polys.Num(); i++)
    {
        Polys(i).iLink = i;
        ClearNegativeZeros(Polys(i));
        Model->Polys->PolyArray.AddItem(Polys(i));
    }
    Model->BuildBound();
}

// Returns why a class can't be loaded: for example, its package needs a variable that another one no longer has.
static FString FindLoadError(const FString& Class)
{
    if (Class.InStr(TEXT(".")) == INDEX_NONE) // names no package that could be loaded
        return {};
    try
    {
        UObject::StaticLoadClass(AActor::StaticClass(), nullptr, *Class, nullptr,
                                 LOAD_ThrowText | LOAD_NoWarnDevice | LOAD_NoLogLine);
        return {};
    }
    catch (const TCHAR* Text)
    {
        return FString(TEXT(": ")) + Text;
    }
}

static UClass* FindActorClass(const FMapLine& Line)
{
    const FString Name = Line.Get(TEXT("Class"));
    UClass* Class = static_cast<UClass*>(FindByText(UClass::StaticClass(), Name));
    if (!Class || !Class->IsChildOf(AActor::StaticClass()))
        appThrowf(TEXT("there is no actor class %s%s"), *Name, *FindLoadError(Name));
    return Class;
}

// Creates an actor from its line in the map text. If the actor is a brush, it gets the given polygons. If
// none are given, it gets the shape that its line describes, such as a box. Set the actor's variables after
// this call, because creating the shape resets the brush.
static AActor* PlaceActor(ULevel* Level, UClass* Class, const FMapLine& Line, TArray<FPoly> Polys)
{
    const EMapOperation Operation = ReadOperation(Line);
    if (!Polys.Num())
        Polys = MakeShape(Line);
    const FString Name = Line.Get(TEXT("Name"));
    AActor* Actor = Level->SpawnActor(Class, Name.Len() ? FName(*Name) : FName(NAME_None), nullptr, nullptr,
                                      ReadLocation(Line), FRotator(0, 0, 0), nullptr, 1);
    if (!Actor)
        appThrowf(TEXT("a %s can't be placed"), Class->GetName());
    if (ABrush* Brush = Cast<ABrush>(Actor); Brush && Polys.Num())
    {
        Brush->BrushOperation = Operation == EMapOperation::Subtract ? BRUSH_Subtract : BRUSH_Add;
        GiveShape(Brush, Polys, Line.Find(TEXT("Location")) != nullptr);
    }
    return Actor;
}

static void SetVariables(AActor* Actor, const FMapLine& Line, const FTextActors& Others)
{
    const UBOOL HasShape = Actor->Brush != nullptr;
    for (const FMapValue& Value : Line.GetValues())
        if (IsVariable(Value.Key) && !(HasShape && Value.Key == TEXT("Texture")))
            SetVariable(Actor, Value, Others);
    // The mover's location is that of its keyframe TargetKey. Its base position is computed from this
    // location and the keyframe's offset.
    if (AMover* Mover = Cast<AMover>(Actor))
    {
        const INT Key = Min<INT>(Mover->TargetKey, INT(std::size(Mover->KeyOffsets)) - 1);
        Mover->MoveFromPos = Mover->KeyOffsets[Key];
        Mover->MoveFromRot = Mover->KeyTurns[Key];
        Mover->KeyBase = Mover->Location - Mover->MoveFromPos;
        Mover->KeyBaseRot = Mover->Rotation - Mover->MoveFromRot;
    }
    if (!HasShape)
        return;
    if (!Actor->bStatic)
        BuildMover(static_cast<ABrush*>(Actor));
    Actor->PostEditMove();
}

// ---- Reading map texts -------------------------------------------------------------------------------------

// Reads a map text. An error skips only the actor that it belongs to.
class FMapReader
{
public:
    FMapReader(ULevel* InLevel, UBOOL InAddsToLevel, TArray<FMapMistake>& InMistakes)
        : Level(InLevel)
        , AddsToLevel(InAddsToLevel)
        , Mistakes(InMistakes)
    {
    }

    // Creates the actors and returns them. Their variables are set at the end, because they may refer to
    // actors further down in the text.
    TArray<AActor*> Read(const FString& Text)
    {
        const TCHAR* Rest = *Text;
        for (Number = 1; *Rest; Number++)
        {
            const FString LineText = TakeMapLine(Rest);
            Try([&] { ReadLine(LineText); });
        }
        FinishActor();
        TArray<AActor*> Result;
        for (const FCreatedActor& Each : CreatedActors)
        {
            Number = Each.Line.GetLine();
            if (Try([&] { SetVariables(Each.Actor, Each.Line, Names); }))
                Result.AddItem(Each.Actor);
            else if (Each.Actor != Level->GetLevelInfo())
                Level->DestroyActor(Each.Actor);
        }
        std::stable_sort(Mistakes.begin(), Mistakes.end(),
                         [](const FMapMistake& A, const FMapMistake& B) { return A.Line < B.Line; });
        return Result;
    }

private:
    template<class T>
    UBOOL Try(T Action)
    {
        try
        {
            Action();
            return 1;
        }
        catch (const TCHAR* Message)
        {
            Mistakes.AddItem({Number, 1, FString(Message)});
            ActorLine.reset();
            return 0;
        }
    }
    void ReadLine(const FString& Text)
    {
        if (Polygons.Read(Text, Number))
            return;
        const FMapLine Line(Text, Number);
        if (!Line.GetValues().Num())
            return;
        FinishActor();
        ActorLine = Line;
    }
    void FinishActor()
    {
        const std::optional<FMapLine> Line = std::exchange(ActorLine, std::nullopt);
        const INT SavedNumber = std::exchange(Number, Line ? Line->GetLine() : Number);
        const auto Finish = [&]
        {
            const TArray<FPoly> Polys = Polygons.Take();
            if (Line)
                MakeActor(*Line, Polys);
        };
        Try(Finish);
        Number = SavedNumber;
    }
    void MakeActor(const FMapLine& Line, const TArray<FPoly>& Polys)
    {
        UClass* Class = FindActorClass(Line);
        const UBOOL IsInfo = Class->IsChildOf(ALevelInfo::StaticClass());
        const FString Name = Line.Get(TEXT("Name"));
        if (IsInfo && AddsToLevel)
            return;
        if (Names.Find(Name))
            appThrowf(TEXT("there is a %s already"), *Name);
        AActor* Actor = IsInfo ? Level->GetLevelInfo() : PlaceActor(Level, Class, Line, Polys);
        CreatedActors.AddItem({Line, Actor});
        if (Name.Len())
            Names.Set(Name, Actor);
    }

    struct FCreatedActor
    {
        FMapLine Line;
        AActor* Actor;
    };

    ULevel* Level;
    // whether the actors are added to an existing level; the text's LevelInfo is then ignored
    const UBOOL AddsToLevel;
    TArray<FMapMistake>& Mistakes;
    INT Number = 0;
    std::optional<FMapLine> ActorLine; // the current actor's line; its polygons may follow
    FPolygonReader Polygons;
    TArray<FCreatedActor> CreatedActors;
    FTextActors Names;
};

ULevel* ImportMap(UPackage* Package, const FString& Text, TArray<FMapMistake>& Mistakes)
{
    guard(ImportMap);
    ULevel* Level = new (Package, TEXT("MyLevel"), RF_Undoable) ULevel(nullptr, 0);
    FMapReader(Level, 0, Mistakes).Read(Text);
    BuildLevel(Level);
    BuildLights(Level);
    LinkPoints(Level);
    return Level;
    unguard;
}

TArray<AActor*> AddMapText(ULevel* Level, const FString& Text, TArray<FMapMistake>& Mistakes)
{
    guard(AddMapText);
    const TArray<AActor*> Actors = FMapReader(Level, 1, Mistakes).Read(Text);
    MakeTagsUnique(Level, Actors);
    return Actors;
    unguard;
}
