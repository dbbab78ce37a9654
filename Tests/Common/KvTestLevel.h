#pragma once
// A small level that runs, built from a plan.
//
//     FTestLevel Level(Engine, {TEXT("##########"),
//                               TEXT("#A..24..B#"),
//                               TEXT("#..~~....#"),
//                               TEXT("##########")});
//     APawn* Pawn = Level.Spawn<APawn>('A');
//     Level.Run(2.f, 1 / 60.f); // seconds, frame time
//
// Each character is a cell of 64 x 64 units, with its ceiling at height 256. The text runs along X, its lines
// follow each other along Y, and the first cell begins at the origin.
//
//     #       solid
//     .       floor at height 0
//     1 to 9  floor raised by 8 units each
//     ~       pool 128 units deep, with its water level at -16
//     A to Z  floor at height 0, where actors can be spawned by the letter
//
// Without a plan the level is a single open space.

#include <functional>
#include <map>
#include <stdexcept>
#include <string>

#include "KvLevelBuilder.h"

class FTestLevel
{
public:
    // The function Prepare is called before the level is built. It can add brushes and actors.
    explicit FTestLevel(UEngine* Engine, std::vector<std::u16string> InPlan = {},
                        const std::function<void(FTestLevel&)>& Prepare = {})
        : Plan(std::move(InPlan))
    {
        GIsEditor = 1; // the editor flag allows spawning static actors
        static INT Count = 0;
        UPackage* Package = UObject::CreatePackage(nullptr, *FString::Printf(TEXT("TestMap%i"), Count++));
        Level = new (Package, TEXT("MyLevel")) ULevel(Engine, Plan.empty());
        Level->AddToRoot();
        for (INT Row = 0; Row < INT(Plan.size()); Row++)
            CutRow(Row);
        if (Prepare)
            Prepare(*this);
        if (!Plan.empty())
            BuildLevel(Level);
        GIsEditor = 0;
        Level->SetActorCollision(1);
        Level->MeasureZones();
        Level->BeginPlay(TEXT(""));
        Level->ArrangeActors();
    }

    ULevel* operator->() { return Level; }
    ULevel* Get() { return Level; }

    // These functions add brushes. Call them only in the function Prepare, which is a parameter of the
    // constructor. The constructor calls it before it builds the level from the brushes.
    ABrush* Cut(const FVector& Min, const FVector& Max)
    {
        return AddBrush(MakeBox(Min, Max), BRUSH_Subtract);
    }
    ABrush* Fill(const FVector& Min, const FVector& Max) { return AddBrush(MakeBox(Min, Max), BRUSH_Add); }
    ABrush* AddBrush(const TArray<FPoly>& Polys, BYTE Operation, DWORD PolyFlags = 0)
    {
        ABrush* Brush = Level->SpawnBrush();
        Brush->Brush = new (Level->GetOuter()) UModel(Brush, 1);
        for (const FPoly& Poly : Polys)
            Brush->Brush->Polys->PolyArray.AddItem(Poly);
        Brush->Brush->BuildBound();
        Brush->BrushOperation = Operation;
        Brush->PolyFlags = PolyFlags;
        return Brush;
    }

    // Adds a box-shaped mover. Call this only in the function Prepare, which is a parameter of the
    // constructor. The constructor calls it before the level is built and starts to run.
    AMover* AddMover(const FVector& Point, const FVector& HalfSize, UClass* Class = AMover::StaticClass())
    {
        AMover* Mover = Spawn<AMover>(Point, Class);
        Mover->Brush = new (Level->GetOuter()) UModel(Mover, 1);
        for (const FPoly& Poly : MakeBox(-HalfSize, HalfSize))
            Mover->Brush->Polys->PolyArray.AddItem(Poly);
        Mover->Location = Point; // set again, because creating the mover's model resets the location
        BuildMover(Mover);
        return Mover;
    }

    // Spawns an actor at a location in the level. The overload below takes a letter instead of a location. It
    // searches the plan, which is the text that draws the level, for the cell with this letter, and places
    // the actor on the floor there.
    template<class T = AActor>
    T* Spawn(const FVector& Point, UClass* Class = T::StaticClass())
    {
        AActor* Actor = Level->SpawnActor(Class, NAME_None, nullptr, nullptr, Point);
        if (!Actor)
            throw std::runtime_error("can't spawn " + appToUtf8(Class->GetName()));
        return static_cast<T*>(Actor);
    }
    template<class T = AActor>
    T* Spawn(char16_t Letter, UClass* Class = T::StaticClass())
    {
        FVector Point = GetPlace(Letter);
        Point.Z += Class->GetDefaultActor()->CollisionHeight + 2.5f;
        return Spawn<T>(Point, Class);
    }
    FVector GetPlace(char16_t Letter) const
    {
        for (size_t Row = 0; Row < Plan.size(); Row++)
            if (const size_t Column = Plan[Row].find(Letter); Column != Plan[Row].npos)
                return FVector((Column + 0.5f) * Cell, (Row + 0.5f) * Cell, 0);
        throw std::runtime_error("no such place");
    }

    void Run(FLOAT Seconds, FLOAT FrameTime)
    {
        for (INT i = appRound(Seconds / FrameTime); i > 0; i--)
            Level->Tick(LEVELTICK_All, FrameTime);
    }

private:
    static constexpr FLOAT Cell = 64, Ceiling = 256, PoolDepth = 128, WaterLevel = -16;

    // Returns which kind of cell a character of the plan stands for. The plan is the text that draws the
    // level, with one character for each cell. A letter marks a cell where actors can be spawned, and has
    // plain floor.
    static char16_t GetKind(char16_t Character)
    {
        return Character >= 'A' && Character <= 'Z' ? char16_t('.') : Character;
    }
    static FLOAT GetFloor(char16_t Kind)
    {
        return Kind == '~' ? -PoolDepth : Kind >= '1' && Kind <= '9' ? (Kind - '0') * 8.f : 0.f;
    }

    // Makes the open space for one row of the plan, the text that draws the level. Each character of the text
    // is a cell of the level. Neighbouring cells of the same kind become a single box, which is subtracted
    // from the solid space.
    void CutRow(INT Row)
    {
        const std::u16string& Line = Plan[Row];
        for (size_t Begin = 0, End; Begin < Line.size(); Begin = End)
        {
            const char16_t Kind = GetKind(Line[Begin]);
            for (End = Begin + 1; End < Line.size() && GetKind(Line[End]) == Kind;)
                End++;
            if (Kind == '#')
                continue;
            const FVector Min(Begin * Cell, Row * Cell, GetFloor(Kind)),
                Max(End * Cell, (Row + 1) * Cell, Ceiling);
            Cut(Min, Max);
            if (Kind == '~')
                FillPool(Min, Max);
        }
    }
    void FillPool(const FVector& Min, const FVector& Max)
    {
        TArray<FVector> Surface;
        for (const FVector& Corner : {FVector(Min.X, Min.Y, WaterLevel), FVector(Max.X, Min.Y, WaterLevel),
                                      FVector(Max.X, Max.Y, WaterLevel), FVector(Min.X, Max.Y, WaterLevel)})
            Surface.AddItem(Corner);
        AddBrush(MakePrism(Surface, FVector(0, 0, 0)), BRUSH_Add, PF_NotSolid | PF_Portal);
        Spawn<AZoneInfo>((Min + FVector(Max.X, Max.Y, WaterLevel)) * 0.5f)->bLiquidZone = 1;
    }

    const std::vector<std::u16string> Plan;
    ULevel* Level;
};
