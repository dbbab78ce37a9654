// Writes levels as map texts.

#include "KvMapPolygon.h"

// What the line tells in its own words
static UBOOL IsToldApart(const UProperty* Property)
{
    return Property->GetFName() == FName(TEXT("Location")) ||
           Property->GetFName() == FName(TEXT("BrushOperation"));
}

static FString DescribeVariables(AActor* Actor)
{
    FString Text, Value;
    UClass* Class = Actor->GetClass();
    for (TFieldCursor<UProperty> It(Class); It; ++It)
    {
        if (!(It->PropertyFlags & PROP_Edit) || IsToldApart(*It))
            continue;
        for (INT i = 0; i < It->ArrayDim; i++)
        {
            if (!It->ExportText(i, Value, reinterpret_cast<BYTE*>(Actor), Class->Defaults.GetData(),
                                PORT_Delimited))
                continue;
            const FString Index = It->ArrayDim > 1 ? FString::Printf(TEXT("(%i)"), i) : FString();
            Text += FString::Printf(TEXT(" %s%s=%s"), It->GetName(), *Index, *Value);
        }
    }
    return Text;
}

// The importer makes the builder's own brush, and a point for each item.
static UBOOL IsMadeByImport(const ULevel* Level, const AActor* Actor)
{
    return Actor == Level->Actors(1) || Actor->IsA(AInventorySpot::StaticClass());
}

FString ExportMap(const ULevel* Level)
{
    guard(ExportMap);
    FString Text;
    for (AActor* Actor : Level->Actors)
    {
        if (!Actor || Actor->bDeleteMe || IsMadeByImport(Level, Actor))
            continue;
        Text += FString::Printf(TEXT("Class=%s Name=%s"), Actor->GetClass()->GetName(), Actor->GetName());
        const ABrush* Brush = Cast<ABrush>(Actor);
        if (Brush)
            Text += Brush->BrushOperation == BRUSH_Subtract ? TEXT(" Operation=Subtract")
                                                            : TEXT(" Operation=Add");
        const FVector& Place = Actor->Location;
        if (!Place.IsZero() || (Brush && !Brush->bStatic))
            Text += FString::Printf(TEXT(" Location=(%f,%f,%f)"), Place.X, Place.Y, Place.Z);
        Text += DescribeVariables(Actor) + TEXT("\n");
        if (Brush && Brush->Brush && Brush->Brush->Polys)
            for (const FPoly& Poly : Brush->Brush->Polys->PolyArray)
                Text += DescribePolygon(Poly);
    }
    return Text;
    unguard;
}
