#include "KvCutScenePath.h"
#include <algorithm>
#include <vector>
#include "Script/KvScript.h"

constexpr FLOAT STEP_SECONDS = 0.01f;
constexpr INT MAX_STEPS = 60000; // ends the recording of circular cut scene paths, which have no end

TArray<AInterpolationPoint*> FindCutScenePoints(const ULevel* Level, FName Tag)
{
    TArray<AInterpolationPoint*> Points;
    for (AActor* Actor : Level->Actors)
        if (AInterpolationPoint* Point = Cast<AInterpolationPoint>(Actor); Point && Point->Tag == Tag)
            Points.AddItem(Point);
    std::stable_sort(Points.begin(), Points.end(),
                     [](const auto* A, const auto* B) { return A->PointNumber < B->PointNumber; });
    TArray<AInterpolationPoint*> Path;
    for (AInterpolationPoint* Point : Points)
        if (!Path.Num() || Point->PointNumber == Path.Last()->PointNumber + 1)
            Path.AddItem(Point);
        else if (Point->PointNumber != Path.Last()->PointNumber)
            break;
        // If two points have the same number, as after copying one, the game moves the camera to the later one. But it
        // starts the path at the earlier one.
        else if (Path.Num() > 1)
            Path.Last() = Point;
    return Path;
}

FCutScenePath::FCutScenePath(const TArray<AInterpolationPoint*>& Points)
{
    if (!Points.Num())
        return;
    RecordMovement(Points);
    for (INT i = 1; i < Positions.Num(); i++)
        Length += (Positions(i).Location - Positions(i - 1).Location).Size();
}

// Deletes a package and everything in it at once, without a garbage collection. Nothing else may refer to these
// objects.
static void DeletePackage(UPackage* Package)
{
    std::vector<UObject*> Objects{Package};
    for (FObjectCursor It; It; ++It)
        if (It->IsIn(Package))
            Objects.push_back(*It);
    for (UObject* Object : Objects)
        Object->ConditionalDestroy();
    for (UObject* Object : Objects)
        delete Object;
}

// Records the movement of the cut scene's camera as the game plays it. Copies the interpolation points into a
// temporary level, where the game's own classes and scripts link them, compute the tangents and handle stops.
// The edited level stays unchanged.
void FCutScenePath::RecordMovement(const TArray<AInterpolationPoint*>& Points)
{
    guard(FCutScenePath::RecordMovement);
    const TScopedValue<FTransactionBase*> NoUndo(GUndo, nullptr);
    UPackage* const Package = UObject::CreatePackage(nullptr, TEXT("CutScenePath"));
    ULevel* const TemporaryLevel = new (Package) ULevel(Points(0)->XLevel->Engine, 0);
    const auto Spawn = [&](UClass* Class, AActor* Owner, AActor* Place, AActor* Template)
    {
        return TemporaryLevel->SpawnActor(Class, NAME_None, Owner, nullptr, Place->Location, Place->Rotation,
                                          Template, 1);
    };

    TArray<AInterpolationPoint*> Copies;
    for (AInterpolationPoint* Point : Points)
    {
        AInterpolationPoint* Copy =
            static_cast<AInterpolationPoint*>(Spawn(Point->GetClass(), nullptr, Point, Point));
        Copy->Tag = Point->Tag;
        Copy->Next = Copy->Prev = nullptr;
        // At each point of its path, the camera can turn towards other actors. The function FindLookActor
        // searches for these actors by their tags, in the level that contains the point. Copy is a copy of
        // the point in a temporary level, which doesn't contain these actors. So this loop calls
        // FindLookActor for the original point, in the edited level. It stores the actors in
        // Copy->LookActors, where FindLookActor looks first when it is called for the copy.
        for (INT i = 0; i < INT(std::size(Copy->LookActors)); i++)
            Copy->LookActors[i] = Point->FindLookActor(i);
        Copies.AddItem(Copy);
    }
    AActor* MovedActor = Spawn(AKeypoint::StaticClass(), nullptr, Copies(0), nullptr);
    AInterpolationManager* Manager = static_cast<AInterpolationManager*>(
        Spawn(AInterpolationManager::StaticClass(), MovedActor, MovedActor, nullptr));

    const TScopedValue<UBOOL> Scripts(GIsScriptable, 1);
    TemporaryLevel->GetLevelInfo()->bPlayStarted = 1; // actors get no events before bPlayStarted is set
    GInitRunaway();
    for (AInterpolationPoint* Copy : Copies)
        Copy->eventPostBeginPlay();
    MovedActor->bKeyInterpolating = 1;
    Manager->Target = Copies(0);
    Copies(0)->eventInterpolateEnd(Manager, 1);
    do
    {
        Positions.AddItem(FPosition(MovedActor->Location, MovedActor->Rotation));
        GInitRunaway();
        Manager->performPhysics(STEP_SECONDS);
    } while (MovedActor->bKeyInterpolating && !Manager->bDeleteMe && Positions.Num() < MAX_STEPS);
    DeletePackage(Package); // while the user drags a point, a path is recorded at each step
    unguard;
}

FPosition FCutScenePath::FindPosition(FLOAT Distance) const
{
    for (INT i = 1; i < Positions.Num(); i++)
    {
        const FLOAT Step = (Positions(i).Location - Positions(i - 1).Location).Size();
        if (Distance < Step)
            return Positions(i - 1);
        Distance -= Step;
    }
    return Positions.Num() ? Positions.Last() : FPosition(FVector(0, 0, 0), FRotator(0, 0, 0));
}
