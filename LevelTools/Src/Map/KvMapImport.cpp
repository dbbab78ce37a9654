// Makes levels of map texts.

#include <optional>
#include "KvMapPolygon.h"
#include "KvMapShape.h"

// The other keys of a line shape the level, or name the actor and its class.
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

// ---- Actors ------------------------------------------------------------------------------------------------

// Places are written (1,2,3), where a default block has (X=1,Y=2,Z=3).
static FString WithNames(const UProperty* Property, const FString& Value)
{
    const UStructProperty* Struct = Cast<UStructProperty>(Property);
    if (!Struct || Value.InStr(TEXT("=")) >= 0 || (*Value)[0] != '(')
        return Value;
    FString Result, Rest = Value.Mid(1, Value.Len() - 2), Number;
    for (const UField* Member = Struct->Struct->Children; Member && Rest.Len(); Member = Member->Next)
    {
        if (!Rest.Split(TEXT(","), &Number, &Rest))
        {
            Number = Rest;
            Rest.Empty();
        }
        Result += FString(Result.Len() ? TEXT(",") : TEXT("(")) + Member->GetName() + TEXT("=") + Number;
    }
    return Result + TEXT(")");
}

static void SetVariable(AActor* Actor, const FMapValue& Value)
{
    const UProperty* Property = FindField(Actor->GetClass(), *Value.Key);
    if (!Property)
        appThrowf(TEXT("a %s has no %s"), Actor->GetClass()->GetName(), *Value.Key);
    if (!(Property->PropertyFlags & PROP_Edit)) // it would be lost when the map is exported
        appThrowf(TEXT("%s can't be set in a map, only in a class"), *Value.Key);
    const INT Index = Max(Value.Index, 0);
    if (Index >= Property->ArrayDim)
        appThrowf(TEXT("%s has the elements 0 to %i"), *Value.Key, Property->ArrayDim - 1);
    BYTE* Place = reinterpret_cast<BYTE*>(Actor) + Property->Offset + Index * Property->ElementSize;
    const FString Text = WithNames(Property, Value.Value);
    const TCHAR* End = Property->ImportText(*Text, Place, PORT_Delimited);
    if (!End || *End)
        appThrowf(TEXT("%s can't be %s"), *Value.Key, *Value.Value.Left(200));
}

static FVector ReadPlace(const FMapLine& Line)
{
    const TArray<FLOAT> Place = Line.GetNumbers(TEXT("Location"));
    return Place.Num() == 3 ? FVector(Place(0), Place(1), Place(2)) : FVector(0, 0, 0);
}

// Zeros lose their sign, which texts don't tell.
static void DropSigns(FPoly& Poly)
{
    const FVector Zero(0, 0, 0);
    for (FVector* Vector : {&Poly.Base, &Poly.Normal, &Poly.TextureU, &Poly.TextureV})
        *Vector += Zero;
    for (INT i = 0; i < Poly.NumVertices; i++)
        Poly.Vertex[i] += Zero;
}

// The polygons are the brush's own. A mover's lie around its middle.
static void GiveShape(ABrush* Brush, TArray<FPoly> Polys, UBOOL HasPlace)
{
    const FVector Place = Brush->Location;
    UModel* Model = new (Brush->GetOuter(), NAME_None, RF_Undoable) UModel(Brush, 1); // resets the brush
    Brush->Location = Place;
    if (!Brush->bStatic && !HasPlace)
    {
        FBox Box(0);
        for (const FPoly& Poly : Polys)
            for (INT i = 0; i < Poly.NumVertices; i++)
                Box += Poly.Vertex[i];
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
        DropSigns(Polys(i));
        Model->Polys->PolyArray.AddItem(Polys(i));
    }
    Model->BuildBound();
    if (!Brush->bStatic)
        BuildMover(Brush);
}

// The polygons below the line take the place of its shape.
static void MakeActor(ULevel* Level, const FMapLine& Line, TArray<FPoly> Polys)
{
    const FString ClassName = Line.Get(TEXT("Class")), Name = Line.Get(TEXT("Name"));
    UClass* Class = FindObject<UClass>(ANY_OUTER, *ClassName);
    if (!Class || !Class->IsChildOf(AActor::StaticClass()))
        appThrowf(TEXT("there is no actor class %s"), *ClassName);
    if (!Polys.Num())
        Polys = MakeShape(Line);
    AActor* Actor = Class->IsChildOf(ALevelInfo::StaticClass()) ? Level->GetLevelInfo() : nullptr;
    if (!Actor)
    {
        if (Name.Len() && FindObject<AActor>(Level->GetOuter(), *Name))
            appThrowf(TEXT("there is a %s already"), *Name);
        Actor = Level->SpawnActor(Class, Name.Len() ? FName(*Name) : FName(NAME_None), nullptr, nullptr,
                                  ReadPlace(Line), FRotator(0, 0, 0), nullptr, 1);
    }
    if (!Actor)
        appThrowf(TEXT("a %s can't be placed"), *ClassName);
    try
    {
        for (const FMapValue& Value : Line.GetValues())
            if (IsVariable(Value.Key) && !(Polys.Num() && Value.Key == TEXT("Texture")))
                SetVariable(Actor, Value);
    }
    catch (const TCHAR*)
    {
        if (Actor != Level->GetLevelInfo())
            Level->DestroyActor(Actor);
        throw;
    }
    if (ABrush* Brush = Cast<ABrush>(Actor); Brush && Polys.Num())
    {
        Brush->BrushOperation = Line.Get(TEXT("Operation")) == TEXT("Subtract") ? BRUSH_Subtract : BRUSH_Add;
        GiveShape(Brush, Polys, Line.Find(TEXT("Location")) != nullptr);
        Brush->PostEditMove();
    }
}

// ---- The level ---------------------------------------------------------------------------------------------

// Takes the text apart. A mistake costs its actor.
class FMapReader
{
public:
    FMapReader(ULevel* InLevel, TArray<FMapMistake>& InMistakes) : Level(InLevel), Mistakes(InMistakes) {}

    void Read(const FString& Text)
    {
        FString Rest = Text, LineText;
        for (Number = 1; Rest.Len(); Number++)
        {
            if (!Rest.Split(TEXT("\n"), &LineText, &Rest))
            {
                LineText = Rest;
                Rest.Empty();
            }
            Try([&] { ReadLine(LineText); });
        }
        FinishActor();
    }

private:
    template<class T>
    void Try(T Action)
    {
        try
        {
            Action();
        }
        catch (const TCHAR* Message)
        {
            Mistakes.AddItem({Number, 1, FString(Message)});
            Actor.reset();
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
        Actor = Line;
    }
    void FinishActor()
    {
        const std::optional<FMapLine> Line = std::exchange(Actor, std::nullopt);
        const INT Now = std::exchange(Number, Line ? Line->GetLine() : Number);
        const auto Finish = [&]
        {
            const TArray<FPoly> Polys = Polygons.Take();
            if (Line)
                MakeActor(Level, *Line, Polys);
        };
        Try(Finish);
        Number = Now;
    }

    ULevel* Level;
    TArray<FMapMistake>& Mistakes;
    INT Number = 0;
    std::optional<FMapLine> Actor; // its polygons may follow
    FPolygonReader Polygons;
};

ULevel* ImportMap(UPackage* Package, const FString& Text, TArray<FMapMistake>& Mistakes)
{
    guard(ImportMap);
    ULevel* Level = new (Package, TEXT("MyLevel"), RF_Undoable) ULevel(nullptr, 0);
    FMapReader(Level, Mistakes).Read(Text);
    BuildLevel(Level);
    BuildLights(Level);
    LinkPoints(Level);
    return Level;
    unguard;
}
