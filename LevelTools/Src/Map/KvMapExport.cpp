// Writes levels as map texts.

#include "KvMapPolygon.h"
#include "Object/KvClassDefaults.h"

UBOOL IsStoredInText(const UProperty* Property)
{
    return Property->PropertyFlags & PROP_Edit || Property->GetFName() == FName(TEXT("bAutoBuilt"));
}

// Returns whether ExportActors itself writes this variable of an actor into the map's text.
// DescribeVariables, which writes all other variables, must then leave it out.
static UBOOL IsWrittenSeparately(const UProperty* Property)
{
    return Property->GetFName() == FName(TEXT("Location")) ||
           Property->GetFName() == FName(TEXT("BrushOperation"));
}

static FString DescribeVariables(AActor* Actor)
{
    FString Text, Value;
    UClass* Class = Actor->GetClass();
    BYTE* const Values = reinterpret_cast<BYTE*>(Actor);
    const DWORD AlwaysStored = HasUnsavedDefaults(Class) ? DWORD(RF_UnsavedDefault) : 0;
    for (TFieldCursor<UProperty> It(Class); It; ++It)
    {
        if (!IsStoredInText(*It) || IsWrittenSeparately(*It))
            continue;
        // ExportText leaves out values that equal the defaults, except if the values are their own defaults.
        BYTE* const Defaults = It->GetFlags() & AlwaysStored ? Values : Class->Defaults.GetData();
        for (INT i = 0; i < It->ArrayDim; i++)
        {
            if (!It->ExportText(i, Value, Values, Defaults, PORT_Delimited | PORT_Exact))
                continue;
            const FString Index = It->ArrayDim > 1 ? FString::Printf(TEXT("(%i)"), i) : FString();
            Text += FString(TEXT(" ")) + It->GetName() + Index + TEXT("=") + Value;
        }
    }
    return Text;
}

// Returns whether the actor must not be written to the text of a map. Cameras and the builder brush are left
// out, because they belong to the editor. The navigation points of items are left out, because each build
// creates them again.
static UBOOL IsLeftOut(const AActor* Actor)
{
    return Actor->bDeleteMe || Actor == Actor->XLevel->Actors(1) || Actor->IsA(ACamera::StaticClass()) ||
           Actor->IsA(AInventorySpot::StaticClass());
}

// Returns the name of the class with its package, such as "VGame.Crate". Omits the package if it is Engine,
// because this package is always loaded.
static FString DescribeClass(const UClass* Class)
{
    return Class->GetOuter() == AActor::StaticClass()->GetOuter() ? Class->GetName() : Class->GetPathName();
}

FString ExportActors(const TArray<AActor*>& Actors)
{
    guard(ExportActors);
    FString Text;
    for (AActor* Actor : Actors)
    {
        if (!Actor || IsLeftOut(Actor))
            continue;
        Text += FString::Printf(TEXT("Class=%s Name=%s"), *DescribeName(DescribeClass(Actor->GetClass())),
                                *DescribeName(Actor->GetName()));
        const ABrush* Brush = Cast<ABrush>(Actor);
        if (Brush)
            Text += Brush->BrushOperation == BRUSH_Subtract ? TEXT(" Operation=Subtract")
                                                            : TEXT(" Operation=Add");
        const FVector& Point = Actor->Location;
        if (!Point.IsZero() || (Brush && !Brush->bStatic))
            Text += FString::Printf(TEXT(" Location=(%f,%f,%f)"), Point.X, Point.Y, Point.Z);
        Text += DescribeVariables(Actor) + TEXT("\n");
        if (Brush && Brush->Brush && Brush->Brush->Polys)
            for (const FPoly& Poly : Brush->Brush->Polys->PolyArray)
                Text += DescribePolygon(Poly);
    }
    return Text;
    unguard;
}

FString ExportMap(const ULevel* Level)
{
    return ExportActors(Level->Actors);
}
