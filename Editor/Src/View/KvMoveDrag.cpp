// Mouse drags that move and turn the selected actors.

#include "KvDrag.h"
#include "KvMarks.h"
#include "Math/KvClosestRotation.h"

// A mouse drag that moves or rotates the selected actors
class FActorDrag : public FDrag
{
public:
    FActorDrag(const FDragStart& InStart, const TCHAR* InChange);

protected:
    // Calls Change for each dragged actor, with its index. Change sets the actor's new location and rotation.
    template<class T>
    void MoveActors(const T& Change)
    {
        for (INT i = 0; i < Moving.Num(); i++)
        {
            AActor* Actor = Moving(i);
            const FBuildInputs Before(Actor);
            Actor->Modify();
            Change(Actor, i);
            Actor->PostEditMove();
            Editor.EditLevel->SetActorZone(Actor, 1); // views draw an actor only if its zone is visible
            NoteActorChange(Editor, Actor, Before);
        }
    }

    // The point that the drag snaps to the grid. It belongs to the actor that was closest to the mouse when the
    // drag began: a corner of a brush, or the location of another actor.
    FVector GrabbedPoint{0, 0, 0};
    AActor* Grabbed = nullptr; // the dragged actor that was closest to the mouse when the drag began

private:
    void KeepCornersOnGrid();
};

FActorDrag::FActorDrag(const FDragStart& InStart, const TCHAR* InChange) : FDrag(InStart, InChange)
{
    Moving = GetSelected(Editor.EditLevel);
    const FViewProjection Projection(Start.Viewport);
    FLOAT Best = FLT_MAX;
    for (AActor* Actor : Moving)
    {
        const auto Try = [&](const FVector& Point)
        {
            const FVector Seen = Projection.ToPicture(Point);
            const FLOAT Distance = Seen.Z > 0 ? std::hypot(Seen.X - Start.X, Seen.Y - Start.Y) : FLT_MAX;
            if (Distance >= Best && Grabbed)
                return;
            Best = Distance;
            GrabbedPoint = Point;
            Grabbed = Actor;
        };
        if (HasShape(Actor))
            ForEachCorner(Actor, Try);
        else
            Try(Actor->Location);
    }
    if (Grabbed && HasShape(Grabbed) && Editor.SnapFlags == SNAP_Grid)
        KeepCornersOnGrid();
}

// If the grabbed corner is between grid points, it must not snap to the grid when other corners are there: they would leave
// it. Columns and doorways have no corner on the grid, but their sides are there. So each coordinate of the corner that
// isn't on the grid is replaced by one that is.
void FActorDrag::KeepCornersOnGrid()
{
    const auto IsOnGrid = [this](const FVector& Point, INT Axis)
    {
        const FVector Distance = Point - Point.GridSnap(Editor.DragGrid);
        return std::abs(Distance.Component(Axis)) < 0.01f;
    };
    ForEachCorner(Grabbed,
                  [&](const FVector& Corner)
                  {
                      for (INT i = 0; i < 3; i++)
                          if (!IsOnGrid(GrabbedPoint, i) && IsOnGrid(Corner, i))
                              GrabbedPoint.Component(i) = Corner.Component(i);
                  });
}

// ---- Moving actors -----------------------------------------------------------------------------------------

class FMoveDrag : public FActorDrag
{
public:
    explicit FMoveDrag(const FDragStart& InStart) : FActorDrag(InStart, TEXT("Move"))
    {
        for (const AActor* Actor : Moving)
            OldLocations.push_back(Actor->Location);
    }

    void Move(FLOAT X, FLOAT Y, DWORD Keys) override
    {
        const FVector Movement = GetSnappedMovement(GrabbedPoint, X, Y, Keys);
        if (Movement == LastMovement)
            return;
        LastMovement = Movement;
        MoveActors([&](AActor* Actor, INT i) { Actor->Location = FixRounding(OldLocations[i] + Movement); });
    }
    void Draw(FSceneNode* Frame) const override
    {
        DrawSquare(Frame, FViewProjection(Frame->Viewport).ToPicture(GrabbedPoint + LastMovement), 2,
                   FVector(1.f));
    }
    FString Describe() const override { return DescribeLocation(GrabbedPoint + LastMovement); }

private:
    // The locations before the drag. With BeginAnew instead, dragging thousands of actors would be slow.
    std::vector<FVector> OldLocations;
    FVector LastMovement{0, 0, 0};
};

std::unique_ptr<FDrag> MakeMoveDrag(const FDragStart& Start)
{
    return std::make_unique<FMoveDrag>(Start);
}

// ---- Rotating actors ---------------------------------------------------------------------------------------

static constexpr DOUBLE AnglesPerRadian = 32768 / 3.14159265358979323846;

static INT GetAngle(FLOAT Y, FLOAT X)
{
    return appRound(std::atan2(DOUBLE(Y), DOUBLE(X)) * AnglesPerRadian);
}

// Rotates the selection about the pivot. In orthographic views, the angle follows the mouse around the pivot.
// In perspective views, it follows the mouse's horizontal movement.
class FTurnDrag : public FActorDrag
{
public:
    explicit FTurnDrag(const FDragStart& InStart) : FActorDrag(InStart, TEXT("Turn"))
    {
        const FViewProjection Projection(Start.Viewport);
        if (Projection.IsOrtho)
        {
            From = Projection.Coords.XAxis;
            To = Projection.Coords.YAxis;
        }
        Editor.Mouse->Pivot.Get(Pivot);

        // While the user rotates the selection, the angle of the grabbed actor snaps to the rotation grid.
        // This requires the actor's old angle in the plane of rotation, which is the angle of one of its axes
        // there. An axis that is perpendicular to the plane has no angle in it, so another axis is used.
        const FCoords Axes = GMath.UnitCoords / Grabbed->Rotation;
        for (const FVector& Axis : {Axes.YAxis, Axes.ZAxis, Axes.XAxis})
            if (std::hypot(Axis | From, Axis | To) > 0.5f)
                OldAngle = GetAngle(Axis | To, Axis | From);
    }
    void Move(FLOAT X, FLOAT Y, DWORD Keys) override
    {
        // Rounds the new angle of the grabbed actor. If the rotation grid is switched on, the angle becomes a
        // multiple of Step. Otherwise it becomes a multiple of FinestStep, because the sine table has no
        // finer angles. A full turn is 65536.
        constexpr INT Step = 65536 / 32, FinestStep = 4;
        const INT Grid = Editor.RotGridSwitch ? Step : FinestStep;
        const INT Turn = appRound(FLOAT(OldAngle + GetTurn(X, Y)) / Grid) * Grid - OldAngle;
        if (Turn == LastTurn)
            return;
        LastTurn = Turn;
        BeginAnew();
        MoveActors([this](AActor* Actor, INT) { TurnActor(Actor); });
        Editor.Mouse->Pivot.Keep(Pivot);
    }
    FString Describe() const override
    {
        return FString::Printf(TEXT("%g degrees"), FLOAT((OldAngle + LastTurn) & 0xFFFF) * 360 / 65536);
    }

private:
    void TurnActor(AActor* Actor) const
    {
        const DOUBLE Cos = std::cos(LastTurn / AnglesPerRadian), Sin = std::sin(LastTurn / AnglesPerRadian);
        const auto Turned = [&](const FVector& V)
        {
            const DOUBLE A = V | From, B = V | To;
            return V + From * FLOAT(A * Cos - B * Sin - A) + To * FLOAT(A * Sin + B * Cos - B);
        };
        AMover* Mover = Cast<AMover>(Actor);
        if (Mover && Mover->TargetKey != 0)
            // From key to key, a mover's Location moves in a straight line, while the mover rotates about it. So a
            // door stays at its hinge only if its Location is there.
            SetPrePivot(Mover, FBrushCoords(Mover).ToBrush(Pivot));
        else if (Mover)
        {
            // Rotates the offsets of the other keys from the first one, so that the whole path turns with the mover.
            for (FVector& Offset : Mover->KeyOffsets)
                Offset = FixRounding(Turned(Offset));
            Mover->MoveFromPos = Mover->KeyOffsets[0];
        }
        Actor->Location = FixRounding(Pivot + Turned(Actor->Location - Pivot));
        const FCoords Axes = GMath.UnitCoords / Actor->Rotation;
        const FRotator Rotation = GetClosestRotation(
            FCoords(FVector(0.f), Turned(Axes.XAxis), Turned(Axes.YAxis), Turned(Axes.ZAxis)),
            Actor->Rotation);
        // Between two keys, a mover's pitch, yaw and roll are interpolated separately. So the new angles must stay
        // close to the old ones: for movers, full turns aren't removed.
        Actor->Rotation =
            Mover ? Rotation
                  : FRotator(Rotation.Pitch & 0xFFFF, Rotation.Yaw & 0xFFFF, Rotation.Roll & 0xFFFF);
    }

    INT GetTurn(FLOAT X, FLOAT Y) const
    {
        const FViewProjection Projection(Start.Viewport);
        constexpr FLOAT PerPixel = 128;
        if (!Projection.IsOrtho) // turns the selection so that its side near the camera follows the mouse
            return appRound((Start.X - X) * PerPixel);
        const FVector At = Projection.ToPicture(Pivot);
        return GetAngle(Y - At.Y, X - At.X) - GetAngle(Start.Y - At.Y, Start.X - At.X);
    }

    FVector Pivot{0, 0, 0};
    FVector From{1, 0, 0}, To{0, 1, 0}; // positive angles rotate the axis From towards the axis To
    INT OldAngle = 0, LastTurn = 0;
};

std::unique_ptr<FDrag> MakeTurnDrag(const FDragStart& Start)
{
    return std::make_unique<FTurnDrag>(Start);
}
