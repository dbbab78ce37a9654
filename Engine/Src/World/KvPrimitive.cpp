// Collision shapes of actors.

#include "Engine.h"

// Tests a point or a line, each with an extent, against an actor's collision shape, and computes
// the shapes' bounding boxes. The checks return 0 for a hit and 1 for a miss, and a miss can leave
// Result partly written. For rotated and elliptic cylinders, FActorFrame and FRoundedOval convert
// the query to a space where UPrimitive's test for upright circular cylinders applies, and convert
// the hit back. Boxes use FActorFrame with their own overlap and sweep tests. CollisionRadiusY
// depends on the shape: it is a height offset for circular cylinders, the X radius of elliptic
// ones, and the Y half-size of boxes.
static FLOAT Square(FLOAT F)
{
    return F * F;
}

void UPrimitive::Serialize(FArchive& Ar)
{
    guard(UPrimitive::Serialize);
    Super::Serialize(Ar);
    Ar << BoundingBox << BoundingSphere;
    unguard;
}

// ---- Upright cylinders -------------------------------------------------------------------------------------

static FVector CylinderCentre(const AActor* Owner)
{
    return Owner->Location + FVector(0.f, 0.f, Owner->CollisionRadiusY);
}

FVector UPrimitive::GetCollisionExtent(const AActor* Owner) const
{
    return FVector(Owner->CollisionRadius, Owner->CollisionRadius, Owner->CollisionHeight);
}

FBox UPrimitive::GetCollisionBoundingBox(const AActor* Owner, UBOOL bExact) const
{
    guard(UPrimitive::GetCollisionBoundingBox);
    // Without bExact the box is relative to the actor's Location; with it, the box is in world
    // coordinates.
    const FVector Centre = bExact ? CylinderCentre(Owner) : FVector(0.f, 0.f, Owner->CollisionRadiusY);
    const FVector Extent(Owner->CollisionRadius, Owner->CollisionRadius, Owner->CollisionHeight);
    return FBox(Centre - Extent, Centre + Extent);
    unguard;
}

void UPrimitive::ValidateActor(AActor* Owner) {}

// Treats the extent as a second upright cylinder with the radius Extent.X and half the height
// Extent.Z. Adding the sizes of both leaves a point to test against one larger cylinder. Cylinders
// that just touch are a miss.
INT UPrimitive::PointCheck(FCheckResult& Result, AActor* Owner, FVector Location, FVector Extent,
                           DWORD ExtraNodeFlags)
{
    guard(UPrimitive::PointCheck);
    if (!Owner)
        return 1;
    const FVector Centre = CylinderCentre(Owner);
    const FLOAT Reach = Extent.X + Owner->CollisionRadius;
    const FLOAT ReachZ = Extent.Z + Owner->CollisionHeight;
    const FVector Delta = Location - Owner->Location;
    if (Square(Centre.Z - Location.Z) >= Square(ReachZ) || Delta.SizeSquared2D() >= Square(Reach))
        return 1;

    Result.Actor = Owner;
    Result.Normal = Delta.SafeNormal();
    if (std::fabs(Result.Normal.Z) > 0.5f)
        Result.Location = FVector(Location.X, Location.Y, Owner->Location.Z - Extent.Z);
    else
    {
        // The hit location is the point on the side of the cylinder that is nearest to the tested location.
        const FVector Side = FVector(Delta.X, Delta.Y, 0.f).SafeNormal() * Owner->CollisionRadius;
        Result.Location =
            FVector(Centre.X + Side.X, Centre.Y + Side.Y,
                    Clamp(Location.Z, Centre.Z - Owner->CollisionHeight, Centre.Z + Owner->CollisionHeight));
    }
    return 0;
    unguard;
}

// Enlarges the actor's cylinder by Extent, so that the moving shape shrinks to a line. The line is
// inside between its last entry and its first exit through the top, bottom and side, and it hits
// if that entry comes before that exit.
INT UPrimitive::LineCheck(FCheckResult& Result, AActor* Owner, FVector End, FVector Start, FVector Extent,
                          DWORD ExtraNodeFlags)
{
    guard(UPrimitive::LineCheck);
    if (!Owner)
        return 1;
    const FVector Centre = CylinderCentre(Owner);
    const FVector Reach = Extent + Owner->GetCylinderExtent();
    const FLOAT Top = Centre.Z + Reach.Z, Bottom = Centre.Z - Reach.Z;
    // From and To are the ends of the line, relative to the cylinder's centre. Only their X and Y are used.
    // Heights are compared in world coordinates (Start.Z and End.Z), because subtracting the centre would add
    // rounding errors.
    const FVector From = Start - Centre, To = End - Centre;
    if ((From.X >= Reach.X && To.X >= Reach.X) || (From.X <= -Reach.X && To.X <= -Reach.X) ||
        (From.Y >= Reach.Y && To.Y >= Reach.Y) || (From.Y <= -Reach.Y && To.Y <= -Reach.Y) ||
        (Start.Z >= Top && End.Z >= Top) || (Start.Z <= Bottom && End.Z <= Bottom))
        return 1;

    const FVector Delta = End - Start;
    // Uses double precision: for a long line, single precision would round away the cylinder's small radius.
    const DOUBLE Inwards = -(DOUBLE(Delta.X) * From.X + DOUBLE(Delta.Y) * From.Y);
    // Outside is the squared distance of Start from the axis minus the squared radius, so it is
    // negative within the side. Inwards is positive if the movement at first heads towards the
    // axis. Both are terms of the quadratic equation solved below.
    const DOUBLE Outside = DOUBLE(From.X) * From.X + DOUBLE(From.Y) * From.Y - DOUBLE(Reach.X) * Reach.X;
    FLOAT Time = 0.f;
    // The margin of 1 is in squared units, so it is narrow: with a radius of 40, a start up to
    // about 40.01 from the axis counts as inside.
    if (Outside < 1.f && Start.Z > Bottom && Start.Z < Top)
    {
        // The line starts inside the cylinder: only a movement further inwards is blocked.
        if (Inwards <= 0.1f)
            return 1;
        // Start isn't on the axis here, because Inwards would then be 0. So the normal has a
        // direction.
        Result.Location = Start;
        Result.Normal = FVector(From.X, From.Y, 0.f).SafeNormal();
    }
    else
    {
        // Intersects the line with the cylinder's top and bottom.
        FLOAT Exit = 1.f;
        if (Start.Z < Top && End.Z > Top)
            Exit = (Top - Start.Z) / Delta.Z;
        else if (Start.Z >= Top && End.Z < Top)
        {
            Time = (Top - Start.Z) / Delta.Z;
            Result.Normal = FVector(0.f, 0.f, 1.f);
        }
        if (Start.Z > Bottom && End.Z < Bottom)
            Exit = (Bottom - Start.Z) / Delta.Z;
        else if (Start.Z <= Bottom && End.Z > Bottom)
        {
            Time = (Bottom - Start.Z) / Delta.Z;
            Result.Normal = FVector(0.f, 0.f, -1.f);
        }

        // Intersects the line with the cylinder's side.
        const DOUBLE A = DOUBLE(Delta.X) * Delta.X + DOUBLE(Delta.Y) * Delta.Y;
        // The times t at which the line crosses the side solve A * t * t - 2 * Inwards * t +
        // Outside = 0. With From.X -10, Delta.X 20, no movement in Y and a radius of 5, Inwards is
        // 200, Outside 75 and A 400. The root is 100, so the line enters at 0.25 and leaves at
        // 0.75.
        const DOUBLE Discriminant = Inwards * Inwards - A * Outside;
        if (Discriminant < 0)
            return 1;
        // A practically vertical line doesn't cross the side, and A is too small to divide by.
        // Outside tells whether the whole line runs within the side or beside it.
        if (A < 1e-8)
        {
            if (Outside >= 0)
                return 1;
        }
        else
        {
            const DOUBLE Root = std::sqrt(Discriminant);
            const FLOAT SideExit = FLOAT((Inwards + Root) / A), SideEntry = FLOAT((Inwards - Root) / A);
            Exit = Min(Exit, SideExit);
            // The line is inside only after its later entry. If that is through the side, its time
            // and normal replace those of the top or bottom.
            if (SideEntry >= Time)
            {
                Time = SideEntry;
                Result.Normal = From + Delta * Time;
                Result.Normal.Z = 0.f;
                Result.Normal.Normalize();
            }
            if (Time >= Exit)
                return 1;
        }
        // Puts the hit a thousandth of the line's length earlier, to keep Location in front of the
        // surface: 0.25 becomes 0.249. The clamp keeps a hit right at the start from getting a
        // negative time.
        Time = Clamp(Time - 0.001f, 0.f, 1.f);
        Result.Location = Start + Delta * Time;
    }
    Result.Time = Time;
    Result.Actor = Owner;
    Result.Primitive = nullptr;
    return 0;
    unguard;
}

// ---- Cylinders rotated with the actor ----------------------------------------------------------------------

// Converts collision queries from world coordinates to a coordinate system that turns with the actor, and
// converts the hits back. In this system the actor isn't rotated, so simple tests for upright shapes can be
// used. ActorPosition is the point at which these tests expect the actor: some expect it at the origin,
// others at the actor's Location.
class FActorFrame
{
public:
    explicit FActorFrame(const AActor* Owner, const FVector& InActorPosition = FVector(0.f))
        : Local(Owner->ToLocal())
        , ActorPosition(InActorPosition)
    {
    }
    FVector TransformPoint(const FVector& Point) const
    {
        return Point.TransformPointBy(Local) + ActorPosition;
    }
    // Returns half the size of the bounding box of a rotated box
    FVector TransformExtent(const FVector& Extent) const
    {
        // The result encloses the rotated box, so it can be larger: half-sizes of 10, 10 and 20,
        // turned by 45 degrees around Z, become about 14.1, 14.1 and 20.
        const FBox Box = FBox(Extent).TransformBy(Local);
        return (Box.Max - Box.Min) * 0.5f;
    }
    void TransformBack(FCheckResult& Result) const
    {
        // Transposing inverts a rotation, which requires axes that are perpendicular and of unit
        // length. ActorPosition is subtracted first because TransformPoint adds it last.
        const FCoords World = Local.Transpose();
        Result.Location = (Result.Location - ActorPosition).TransformPointBy(World);
        Result.Normal = Result.Normal.TransformVectorBy(World);
    }

private:
    FCoords Local;
    FVector ActorPosition;
};

// PointCheckIn and LineCheckIn test a collision shape in another coordinate system, and transform the hit
// back.
template<class TShape, class TSpace>
static INT PointCheckIn(const TSpace& Space, TShape* Shape, FCheckResult& Result, AActor* Owner,
                        const FVector& Location, const FVector& Extent, DWORD ExtraNodeFlags)
{
    // Naming TShape in the call bypasses virtual dispatch. Otherwise the override that called this
    // function would be called again, without end.
    if (Shape->TShape::PointCheck(Result, Owner, Space.TransformPoint(Location),
                                  Space.TransformExtent(Extent), ExtraNodeFlags))
        return 1;
    Space.TransformBack(Result);
    return 0;
}

template<class TShape, class TSpace>
static INT LineCheckIn(const TSpace& Space, TShape* Shape, FCheckResult& Result, AActor* Owner,
                       const FVector& End, const FVector& Start, const FVector& Extent, DWORD ExtraNodeFlags)
{
    // Space must stay alive until the hit is converted. Callers pass a temporary, which lasts
    // until this function has returned, so an FRoundedOval restores the actor only after that.
    if (Shape->TShape::LineCheck(Result, Owner, Space.TransformPoint(End), Space.TransformPoint(Start),
                                 Space.TransformExtent(Extent), ExtraNodeFlags))
        return 1;
    Space.TransformBack(Result);
    return 0;
}

INT UOrientedCylinder::PointCheck(FCheckResult& Result, AActor* Owner, FVector Location, FVector Extent,
                                  DWORD ExtraNodeFlags)
{
    guard(UOrientedCylinder::PointCheck);
    // The null test must come first, because FActorFrame reads Owner. The frame gets the actor's
    // Location because UPrimitive's test looks for the actor there.
    return !Owner || PointCheckIn<UPrimitive>(FActorFrame(Owner, Owner->Location), this, Result, Owner,
                                              Location, Extent, ExtraNodeFlags);
    unguard;
}

INT UOrientedCylinder::LineCheck(FCheckResult& Result, AActor* Owner, FVector End, FVector Start,
                                 FVector Extent, DWORD ExtraNodeFlags)
{
    guard(UOrientedCylinder::LineCheck);
    return !Owner || LineCheckIn<UPrimitive>(FActorFrame(Owner, Owner->Location), this, Result, Owner, End,
                                             Start, Extent, ExtraNodeFlags);
    unguard;
}

FBox UOrientedCylinder::GetCollisionBoundingBox(const AActor* Owner, UBOOL bExact) const
{
    guard(UOrientedCylinder::GetCollisionBoundingBox);
    const FBox Box(FVector(Owner->CollisionRadius, Owner->CollisionRadius, Owner->CollisionHeight));
    // Transforms the box around the cylinder and not the cylinder itself, so the world box can be
    // larger than the shape needs.
    return bExact ? Box.TransformBy(Owner->ToWorld()) : Box;
    unguard;
}

// ---- Elliptic cylinders ------------------------------------------------------------------------------------

// Scales space along the X axis so that an actor's elliptic cylinder becomes circular. Then the simple tests
// for circular cylinders can be used. The constructor changes the actor accordingly, and the destructor
// restores it.
class FRoundedOval
{
public:
    // CollisionRadiusY is the radius along X, and CollisionRadius the one along Y. With 40 along X
    // and 20 along Y, Scale is 0.5 and both become 20. RadiusX must stay declared before Scale,
    // because members are initialised in the order of their declaration and Scale is computed from
    // it.
    explicit FRoundedOval(AActor* InOwner)
        : Owner(InOwner)
        , X(Owner->Location.X)
        , RadiusX(Owner->CollisionRadiusY)
        , Scale(Owner->CollisionRadius / RadiusX)
    {
        Owner->Location.X *= Scale;
        // CylinderCentre would add this value to the height, so it has to be 0 during the test.
        Owner->CollisionRadiusY = 0.f;
    }
    ~FRoundedOval()
    {
        Owner->Location.X = X;
        Owner->CollisionRadiusY = RadiusX;
    }
    static UBOOL HasValidRadii(const AActor* Owner)
    {
        // Scale divides by one radius, and TransformBack divides by Scale, so neither radius may
        // be close to zero. The checks treat such an actor as a miss.
        return Owner && Owner->CollisionRadius >= 0.0001f && Owner->CollisionRadiusY >= 0.0001f;
    }
    FVector TransformPoint(const FVector& V) const { return FVector(V.X * Scale, V.Y, V.Z); }
    FVector TransformExtent(const FVector& V) const { return TransformPoint(V); }
    void TransformBack(FCheckResult& Result) const
    {
        Result.Location.X /= Scale;
        Result.Normal.X /= Scale;
        Result.Normal.Normalize();
    }

private:
    AActor* Owner;
    FLOAT X, RadiusX, Scale;
};

INT UAlignedOvalCylinder::PointCheck(FCheckResult& Result, AActor* Owner, FVector Location, FVector Extent,
                                     DWORD ExtraNodeFlags)
{
    guard(UAlignedOvalCylinder::PointCheck);
    return !FRoundedOval::HasValidRadii(Owner) ||
           PointCheckIn<UPrimitive>(FRoundedOval(Owner), this, Result, Owner, Location, Extent,
                                    ExtraNodeFlags);
    unguard;
}

INT UAlignedOvalCylinder::LineCheck(FCheckResult& Result, AActor* Owner, FVector End, FVector Start,
                                    FVector Extent, DWORD ExtraNodeFlags)
{
    guard(UAlignedOvalCylinder::LineCheck);
    return !FRoundedOval::HasValidRadii(Owner) ||
           LineCheckIn<UPrimitive>(FRoundedOval(Owner), this, Result, Owner, End, Start, Extent,
                                   ExtraNodeFlags);
    unguard;
}

FBox UAlignedOvalCylinder::GetCollisionBoundingBox(const AActor* Owner, UBOOL bExact) const
{
    guard(UAlignedOvalCylinder::GetCollisionBoundingBox);
    const FVector Centre = bExact ? Owner->Location : FVector(0.f);
    const FVector Extent(Owner->CollisionRadiusY, Owner->CollisionRadius, Owner->CollisionHeight);
    return FBox(Centre - Extent, Centre + Extent);
    unguard;
}

INT UOrientedOvalCylinder::PointCheck(FCheckResult& Result, AActor* Owner, FVector Location, FVector Extent,
                                      DWORD ExtraNodeFlags)
{
    guard(UOrientedOvalCylinder::PointCheck);
    // Converts twice: FActorFrame removes the rotation, then the aligned version scales the oval
    // to a circle. The frame must be built before FRoundedOval changes the actor's Location. On
    // the way back, the scaling is undone before the rotation.
    return !Owner || PointCheckIn<UAlignedOvalCylinder>(FActorFrame(Owner, Owner->Location), this, Result,
                                                        Owner, Location, Extent, ExtraNodeFlags);
    unguard;
}

INT UOrientedOvalCylinder::LineCheck(FCheckResult& Result, AActor* Owner, FVector End, FVector Start,
                                     FVector Extent, DWORD ExtraNodeFlags)
{
    guard(UOrientedOvalCylinder::LineCheck);
    return !Owner || LineCheckIn<UAlignedOvalCylinder>(FActorFrame(Owner, Owner->Location), this, Result,
                                                       Owner, End, Start, Extent, ExtraNodeFlags);
    unguard;
}

FBox UOrientedOvalCylinder::GetCollisionBoundingBox(const AActor* Owner, UBOOL bExact) const
{
    guard(UOrientedOvalCylinder::GetCollisionBoundingBox);
    const FBox Box(FVector(Owner->CollisionRadiusY, Owner->CollisionRadius, Owner->CollisionHeight));
    return bExact ? Box.TransformBy(Owner->ToWorld()) : Box;
    unguard;
}

// ---- Boxes -------------------------------------------------------------------------------------------------

// Returns whether Box overlaps a second box, which is at Point and has the half-size Extent. Result.Time
// receives the depth of the overlap.
static UBOOL OverlapsBox(FCheckResult& Result, const FBox& Box, const FVector& Point, const FVector& Extent)
{
    // Boxes that overlap by 0.003 or less count as merely touching, which absorbs small rounding
    // errors.
    constexpr FLOAT Slack = 0.003f;
    const FVector High = Point + Extent, Low = Point - Extent;
    if (High.X <= Box.Min.X + Slack || Low.X >= Box.Max.X - Slack || High.Y <= Box.Min.Y + Slack ||
        Low.Y >= Box.Max.Y - Slack || High.Z <= Box.Min.Z + Slack || Low.Z >= Box.Max.Z - Slack)
        return 0;

    Result.Location = FVector(Clamp(Point.X, Box.Min.X, Box.Max.X), Clamp(Point.Y, Box.Min.Y, Box.Max.Y),
                              Clamp(Point.Z, Box.Min.Z, Box.Max.Z));
    const struct
    {
        FVector Normal;
        FLOAT Depth;
    } Faces[] = {
        {FVector(0.f, 0.f, 1.f), Box.Max.Z - Low.Z}, {FVector(0.f, 0.f, -1.f), High.Z - Box.Min.Z},
        {FVector(0.f, 1.f, 0.f), Box.Max.Y - Low.Y}, {FVector(0.f, -1.f, 0.f), High.Y - Box.Min.Y},
        {FVector(1.f, 0.f, 0.f), Box.Max.X - Low.X}, {FVector(-1.f, 0.f, 0.f), High.X - Box.Min.X},
    };
    // The face with the least depth is the shortest way out. For a Box from -10 to 10 on each
    // axis, Point (0, 0, 15) and an Extent of 6, the top has a depth of 10 - 9 = 1 and the four
    // sides have 16, so the normal points up. On a tie the earlier entry wins, so Z goes before Y,
    // and Y before X.
    const auto* Nearest = Faces;
    for (const auto& Face : Faces)
        if (Face.Depth < Nearest->Depth)
            Nearest = &Face;
    Result.Time = Nearest->Depth;
    Result.Normal = Nearest->Normal;
    return 1;
}

// Finds where a moving box first touches Box. The moving box has the half-size Extent, and its centre moves
// from Start to End.
static UBOOL SweepHitsBox(FCheckResult& Result, const FBox& Box, const FVector& End, const FVector& Start,
                          const FVector& Extent)
{
    if (OverlapsBox(Result, Box, Start, Extent))
    {
        // If the boxes overlap already, the move is blocked only if it would increase the overlap.
        FCheckResult AtEnd;
        // The end gets a result of its own, so that Location and Normal from the start survive. A
        // move from depth 2 to depth 1 gets through, and one from 1 to 2 is blocked. Time holds
        // the depth until this comparison is done.
        const UBOOL IsDeeper = OverlapsBox(AtEnd, Box, End, Extent) && AtEnd.Time > Result.Time;
        Result.Time = 0.f;
        return IsDeeper;
    }

    // Growing Box by Extent allows the moving box to be treated as a point, its centre.
    const FBox Grown(Box.Min - Extent, Box.Max + Extent);
    Result.Time = 1.f;
    for (INT Axis = 0; Axis < 3; Axis++)
        for (const FLOAT Sign : {-1.f, 1.f})
        {
            const FLOAT Face = Grown.GetExtrema(Sign > 0.f).Component(Axis);
            const FLOAT Distance = (Start.Component(Axis) - Face) * Sign;
            const FLOAT Approach = (Start.Component(Axis) - End.Component(Axis)) * Sign;
            // Skips a face if Start is behind it, if the move doesn't approach it, or if it would
            // be reached no earlier than the best hit so far. Approach is positive for the
            // remaining faces, so it can be divided by.
            if (Distance <= -0.003f || Max(Distance, 0.f) >= Approach * Result.Time)
                continue;
            FVector Normal(0.f);
            Normal.Component(Axis) = Sign;
            FLOAT Time = Max(Distance / Approach, 0.f);
            // The move may cross the plane of the face beside the box. So a point slightly behind
            // the plane must lie within the grown box.
            const FVector Inside = Start * (1.f - Time) + End * Time - Normal * 0.001f;
            if (Inside.X <= Grown.Min.X || Inside.X >= Grown.Max.X || Inside.Y <= Grown.Min.Y ||
                Inside.Y >= Grown.Max.Y || Inside.Z <= Grown.Min.Z || Inside.Z >= Grown.Max.Z)
                continue;
            Time = Max(Time - 0.001f, 0.f);
            Result.Time = Time;
            // Location is on the surface of the moving box and not at its centre. With Box.Max.X
            // 10, Extent.X 6 and a move along X from 20 to 10, Time is 0.4 - 0.001 = 0.399, the
            // centre is then at 16.01, and Location.X is 10.01.
            Result.Location = Start * (1.f - Time) + End * Time - Normal * Extent.Component(Axis);
            Result.Normal = Normal;
        }
    // A hit has a Time below 1, so 1 still means that no face was hit.
    return Result.Time != 1.f;
}

FVector UBox::GetCollisionExtent(const AActor* Owner) const
{
    // A CollisionRadiusY of 0 stands for a square base.
    return FVector(Owner->CollisionRadius,
                   Owner->CollisionRadiusY != 0.f ? Owner->CollisionRadiusY : Owner->CollisionRadius,
                   Owner->CollisionHeight);
}

FBox UBox::GetCollisionBoundingBox(const AActor* Owner, UBOOL bExact) const
{
    guard(UBox::GetCollisionBoundingBox);
    const FBox Box(UBox::GetCollisionExtent(Owner));
    return bExact ? Box.TransformBy(Owner->ToWorld()) : Box;
    unguard;
}

INT UBox::PointCheck(FCheckResult& Result, AActor* Owner, FVector Location, FVector Extent,
                     DWORD ExtraNodeFlags)
{
    guard(UBox::PointCheck);
    if (!Owner)
        return 1;
    // Without a position the frame puts the actor at the origin. The box requested with bExact 0
    // is also relative to the origin, so the two match.
    const FActorFrame Frame(Owner);
    if (!OverlapsBox(Result, GetCollisionBoundingBox(Owner, 0), Frame.TransformPoint(Location),
                     Frame.TransformExtent(Extent)))
        return 1;
    Frame.TransformBack(Result);
    Result.Actor = Owner;
    return 0;
    unguard;
}

INT UBox::LineCheck(FCheckResult& Result, AActor* Owner, FVector End, FVector Start, FVector Extent,
                    DWORD ExtraNodeFlags)
{
    guard(UBox::LineCheck);
    if (!Owner)
        return 1;
    const FActorFrame Frame(Owner);
    if (!SweepHitsBox(Result, GetCollisionBoundingBox(Owner, 0), Frame.TransformPoint(End),
                      Frame.TransformPoint(Start), Frame.TransformExtent(Extent)))
        return 1;
    Frame.TransformBack(Result);
    Result.Actor = Owner;
    return 0;
    unguard;
}

// ---- Bounding boxes of models and meshes -------------------------------------------------------------------

FBox UBoxPrim::GetCollisionBoundingBox(const AActor* Owner, UBOOL bExact) const
{
    guard(UBoxPrim::GetCollisionBoundingBox);
    return bExact ? BoundingBox.TransformBy(Owner->ToWorld()) : BoundingBox;
    unguard;
}

FVector UBoxPrim::GetCollisionExtent(const AActor* Owner) const
{
    // Takes the farther side on each axis, which gives the half-size of a box centred on the
    // origin: Min.X -10 and Max.X 30 give 30.
    return FVector(Max(-BoundingBox.Min.X, BoundingBox.Max.X), Max(-BoundingBox.Min.Y, BoundingBox.Max.Y),
                   Max(-BoundingBox.Min.Z, BoundingBox.Max.Z));
}

void UBoxPrim::ValidateActor(AActor* Owner)
{
    guard(UBoxPrim::ValidateActor);
    const FVector Extent = GetCollisionExtent(Owner);
    // Overwrites the actor's own collision sizes. An extent of (30, 20, 50) sets both radii to 30
    // and the height to 50.
    Owner->CollisionRadius = Owner->CollisionRadiusY = Max(Extent.X, Extent.Y);
    Owner->CollisionHeight = Extent.Z;
    unguard;
}

KV_IMPLEMENT_CLASS(UPrimitive)
KV_IMPLEMENT_CLASS(UOrientedCylinder)
KV_IMPLEMENT_CLASS(UAlignedOvalCylinder)
KV_IMPLEMENT_CLASS(UOrientedOvalCylinder)
KV_IMPLEMENT_CLASS(UBox)
KV_IMPLEMENT_CLASS(UBoxPrim)
