/*
 * Builds BSP models from brushes and examines them as players would meet them: where a moving box
 * stops, which points are open and which zone they are in. The tests fill the shared Brushes list
 * with Cut and Add, whose order matters, build a model from it, and query that with Trace,
 * PointCheck, LineCheck and ZoneAt. Whoever starts a new world within a test empties Brushes
 * first, or the old brushes would be built again. Random levels come from numbered seeds, which a
 * failure names.
 */
#include "KvPointerArchive.h"
#include "KvWorldFixture.h"

// ---- Room with pillar, ramp and pool -----------------------------------------------------------------------

// A room with a pillar in the middle, a ramp that rises along X, and a pool that isn't quite full
class FRoomTest : public FWorldTest
{
protected:
    FRoomTest()
    {
        CutRoom();
        Add(MakeBox(FVector(-32, -32, 0), FVector(32, 32, 256)));
        // The ramp rises from 0 to 128 over a length of 256, a slope of 1:2. That gives the normal
        // (-0.447, 0, 0.894) which Check expects.
        Add(Prism({FVector(128, -64, 0), FVector(384, -64, 0), FVector(384, -64, 128)}, FVector(0, 128, 0)));
        Cut(MakeBox(FVector(-448, -256, -128), FVector(-192, 256, 0)));
        // With a zero offset, Prism makes a single polygon, here a sheet 16 units below the pool's
        // rim. It stops nobody, but it divides the pool's air from its water.
        Add(Prism({FVector(-448, -256, -16), FVector(-192, -256, -16), FVector(-192, 256, -16),
                   FVector(-448, 256, -16)},
                  FVector(0.f)),
            PF_NotSolid | PF_Portal);
    }

    // Serves for a model that was just built, loaded from a file or restored by undo, so it relies
    // on nothing but the model itself.
    void Check(UModel* Model)
    {
        const FVector Body(17, 17, 39);
        // Boxes stop about half a unit before a surface. On the floor that is 39 + 0.5 = 39.5. On
        // the ramp the box's far edge touches first, at X = 256 + 17 = 273. The ramp is (273 -
        // 128) / 2 = 72.5 high there, so the box's centre stops at 72.5 + 39 + 0.5 = 112.
        const struct
        {
            FVector Start, End, Stop, Normal;
        } Movements[] = {
            {{-100, -300, 200}, {-100, -300, -200}, {-100, -300, 39.5f}, {0, 0, 1}},
            {{256, 0, 210}, {256, 0, -200}, {256, 0, 112}, {-0.447214f, 0, 0.894427f}},
            {{-300, 0, 100}, {300, 0, 100}, {-49.5f, 0, 100}, {-1, 0, 0}},
            {{300, 0, 200}, {-300, 0, 200}, {49.4f, 0, 200}, {1, 0, 0}},
        };
        for (const auto& Movement : Movements)
        {
            const auto Hit = Trace(Model, Movement.Start, Movement.End, Body);
            ASSERT_TRUE(Hit);
            EXPECT_THAT(Hit->Location, IsNear(Movement.Stop));
            EXPECT_THAT(Hit->Normal, IsNear(Movement.Normal));
        }
        // Zone 0 is solid space, such as the inside of the pillar. The other two are the air and
        // the water, tested 6 units above and 4 units below the sheet at -16.
        EXPECT_EQ(Model->NumZones, 3);
        EXPECT_EQ(ZoneAt(Model, FVector(0, 0, 100)), 0);
        const INT Air = ZoneAt(Model, FVector(-300, 0, -10)), Water = ZoneAt(Model, FVector(-300, 0, -20));
        EXPECT_TRUE(Air && Water && Air != Water);
        EXPECT_EQ(ZoneAt(Model, FVector(500, 500, 250)), Air);
    }
};

TEST_F(FRoomTest, StopsWhoeverMovesThroughItAlsoOnceItIsLoaded)
{
    // Building and saving happen in another process, so this one doesn't have the model in memory
    // yet and must read it from the file.
    RunInChildProcess(
        [&]
        {
            UPackage* Map = NewPackage(TEXT("Map"));
            UModel* Model = new (Map, TEXT("World"), RF_Public | RF_KeepUnref) UModel(nullptr, 0);
            BuildModel(Model, Brushes);
            Check(Model);
            ASSERT_TRUE(Save(Map));
        });
    UModel* Model = LoadObject<UModel>(nullptr, TEXT("Map.World"));
    ASSERT_TRUE(Model);
    Check(Model);
    // Nodes and surfaces refer to each other. A node that a surface lists must name this surface
    // in return.
    for (INT i = 0; i < Model->Surfs.Num(); i++)
        for (const INT iNode : Model->Surfs(i).Nodes)
            EXPECT_EQ(Model->Nodes(iNode).iSurf, i);
}

// ---- Undo --------------------------------------------------------------------------------------------------

template<class TBase>
class TUndoArchive : public TPointerArchive<TBase>
{
public:
    // Tells the objects that they are serialized for undo. The member belongs to a base class that
    // depends on TBase, so the compiler finds it only through "this".
    explicit TUndoArchive(TArray<BYTE>& Bytes) : TPointerArchive<TBase>(Bytes) { this->ArIsTrans = 1; }
};

// A simple undo history: records objects before they change, and restores them in reverse order.
class FTestUndo : public FTransactionBase
{
public:
    // Keeps the object's whole state as bytes. Restore holds a plain pointer to the object, which
    // must therefore still exist when Apply runs.
    void RecordObject(UObject* Object) override
    {
        FStep Step;
        TUndoArchive<FByteArrayWriter> Writer(Step.Bytes);
        Object->Serialize(Writer);
        Step.Restore = [Object](TArray<BYTE>& Bytes)
        {
            TUndoArchive<FBufferReader> Reader(Bytes);
            Object->Serialize(Reader);
        };
        Steps.push_back(std::move(Step));
    }
    // Oper tells what is about to happen to Count elements from Index on: positive if they are
    // added, 0 if they change, negative if they are removed. Changed and removed elements are
    // stored now, so the call must come before the change. For added ones there is nothing to
    // store, as undoing them means removing them.
    void RecordArray(UObject*, FArray* Array, INT Index, INT Count, INT Oper, INT ElementSize,
                     void (*Serializer)(FArchive&, void*), void (*Destructor)(void*)) override
    {
        // Asks for the array's data at each use. Its memory may have moved between the recording
        // and the restoring, so an address computed early could be stale.
        const auto At = [=](INT i) { return static_cast<BYTE*>(Array->GetData()) + i * ElementSize; };
        FStep Step;
        if (Oper <= 0)
        {
            TUndoArchive<FByteArrayWriter> Writer(Step.Bytes);
            for (INT i = Index; i < Index + Count; i++)
                Serializer(Writer, At(i));
        }
        Step.Restore = [=](TArray<BYTE>& Bytes)
        {
            if (Oper > 0)
            {
                // Remove gets just a size and no type, so the elements must be destroyed by hand
                // before it closes the gap.
                for (INT i = Index; i < Index + Count; i++)
                    Destructor(At(i));
                Array->Remove(Index, Count, ElementSize);
                return;
            }
            if (Oper < 0)
            {
                Array->Insert(Index, Count, ElementSize);
                // Serializer reads into elements that exist already. Zeros give the inserted ones
                // a defined state, where leftover bytes could pass for pointers.
                appMemzero(At(Index), Count * ElementSize);
            }
            TUndoArchive<FBufferReader> Reader(Bytes);
            for (INT i = Index; i < Index + Count; i++)
                Serializer(Reader, At(i));
        };
        Steps.push_back(std::move(Step));
    }
    void Apply() override
    {
        // The newest step goes first, because an index is valid for the array as it was at that
        // step. If an element was added and then changed, the change must be undone while the
        // element is still there.
        for (; !Steps.empty(); Steps.pop_back())
            Steps.back().Restore(Steps.back().Bytes);
    }

private:
    struct FStep
    {
        TArray<BYTE> Bytes;
        // Gets the bytes as an argument. The step is a local variable that moves into Steps, so a
        // reference captured from it would dangle.
        std::function<void(TArray<BYTE>&)> Restore;
    };
    std::vector<FStep> Steps;
};

TEST_F(FRoomTest, IsAsBeforeWhenABrushIsUndone)
{
    UModel* Model = Build();
    FTestUndo Undo;
    // From here on, changes that the build reports to GUndo are recorded.
    GUndo = &Undo;
    Add(MakeBox(FVector(-512, -512, 0), FVector(512, 512, 200)));
    BuildModel(Model, Brushes);
    // The box's bottom ends at 230 - 17 = 213, above the new block's top at 200, so it meets
    // nothing.
    EXPECT_FALSE(Trace(Model, FVector(-100, -300, 250), FVector(-100, -300, 230), FVector(17, 17, 17)));
    EXPECT_EQ(ZoneAt(Model, FVector(-100, -300, 100)), 0);
    // Reset before Apply, so that restoring can't add steps to the list it is emptying, and before
    // the local Undo goes out of scope.
    GUndo = nullptr;
    Undo.Apply();
    Model->LinkSurfNodes();
    // Just the model went back. Brushes still holds the large block, so another build here would
    // bring it back.
    Check(Model);
}

// ---- Overlapping, concave and open brushes -----------------------------------------------------------------

static const FVector Middle(0.f, 0.f, 100.f);

TEST_F(FWorldTest, TheLastBrushThatHoldsAPointDecides)
{
    const auto Block = [](FLOAT Size) { return MakeBox(Middle - FVector(Size), Middle + FVector(Size)); };
    // The blocks lie inside each other. At 60 just the room holds the point, at 40 the block of 50
    // fills it, at 20 the cut of 30 opens it again, and at 0 the block of 10 has the last word.
    CutRoom().Add(Block(50)).Cut(Block(30)).Add(Block(10));
    UModel* Model = Build();
    const auto IsOpenAt = [&](FLOAT X)
    {
        FCheckResult Hit;
        return Model->PointCheck(Hit, nullptr, Middle + FVector(X, 0, 0), FVector(0.f), 0);
    };
    EXPECT_TRUE(IsOpenAt(60));
    EXPECT_FALSE(IsOpenAt(40));
    EXPECT_TRUE(IsOpenAt(20));
    EXPECT_FALSE(IsOpenAt(0));
}

TEST_F(FWorldTest, ConcaveBrushesHoldTheirShapeAndOpenOnesNothing)
{
    // An L-shaped block on the floor, whose top and bottom are two polygons each, and a box without a lid
    const FVector L[] = {{0, 0, 0}, {200, 0, 0}, {200, 50, 0}, {50, 50, 0}, {50, 200, 0}, {0, 200, 0}};
    // Corner lies on the long side of the L, level with its inner corner L[3]. The line between
    // them divides the L into two convex polygons: a strip of 200 by 50 and one of 50 by 150.
    const FVector Corner(0, 50, 0), Up(0, 0, 50);
    TArray<FPoly> Angle = Prism({L[0], L[1], L[2], L[3], Corner}, FVector(0.f));
    Angle += Prism({Corner, L[3], L[4], L[5]}, FVector(0.f));
    // The bottom polygons list their corners in the same order as the top ones below, so they are
    // turned round to face downwards.
    for (FPoly& Bottom : Angle)
        Bottom.Reverse();
    Angle += Prism({L[0] + Up, L[1] + Up, L[2] + Up, L[3] + Up, Corner + Up}, FVector(0.f));
    Angle += Prism({Corner + Up, L[3] + Up, L[4] + Up, L[5] + Up}, FVector(0.f));
    for (INT i = 0; i < 6; i++)
        Angle += Prism({L[i], L[(i + 1) % 6], L[(i + 1) % 6] + Up, L[i] + Up}, FVector(0.f));
    TArray<FPoly> Open = MakeBox(FVector(-200, -200, 0), FVector(-100, -100, 50));
    // Without one of its faces the box encloses nothing, so the floor at (-150, -150) must still
    // be at height 0.
    Open.Remove(1);
    CutRoom().Add(Angle).Add(Open);

    UModel* Model = Build();
    // Subtracts the half unit that a trace keeps from the surface. The result of Trace is used
    // without a test, so the line down from X, Y has to hit something.
    const auto HeightAt = [&](FLOAT X, FLOAT Y)
    { return Trace(Model, FVector(X, Y, 200), FVector(X, Y, -100))->Location.Z - 0.5f; };
    EXPECT_NEAR(HeightAt(25, 25), 50, 0.01);
    EXPECT_NEAR(HeightAt(180, 25), 50, 0.01);
    EXPECT_NEAR(HeightAt(25, 180), 50, 0.01);
    EXPECT_NEAR(HeightAt(100, 100), 0, 0.01);
    EXPECT_NEAR(HeightAt(-150, -150), 0, 0.01);

    for (FPoly& Poly : Angle) // moves the block out of the world's bounds
        for (INT i = 0; i < Poly.NumVertices; i++)
            Poly.Vertex[i].X += 300000;
    Add(Angle);
    EXPECT_TRUE(Build());
}

// L-shaped blocks have additional corners almost on their edges, as after somebody has moved them by hand. So several of
// their sides are almost on one plane.
TEST_F(FWorldTest, BlocksWithAlmostEqualSidesAreSolid)
{
    // Pairs of X and Y, one pair for each corner.
    const std::vector<FLOAT> Outlines[] = {
        {0,        0,        80, 0,  80,       40,       64.5566f, 39.887f,
         64.5505f, 40.0434f, 40, 40, 39.9419f, 54.6881f, 39.9575f, 55.0625f,
         40,       80,       0,  80, 0.0018f,  51.3466f, -0.0139f, 50.6932f},
        {0,        0,        8.0793f,  0.0131f, 8.1942f,  0.0014f,  80,       0,       80,       40,
         40,       40,       39.9938f, 47.121f, 39.9481f, 47.127f,  40,       80,      34.1142f, 80.0069f,
         33.8946f, 80.1637f, 0,        80,      0.0094f,  67.0286f, -0.0115f, 67.0231f}};
    for (const std::vector<FLOAT>& Outline : Outlines)
    {
        const FVector Centre(0, 0, 98), Up(0, 0, 60);
        // Takes the index of an X, so i is even. The remainder closes the outline after the last
        // corner. Subtracting 20 moves the block so that Centre sees all of its corners, which
        // lets triangles around Centre form the top and the bottom.
        const auto At = [&](size_t i)
        { return FVector(Outline[i % Outline.size()] - 20, Outline[(i + 1) % Outline.size()] - 20, 98); };
        TArray<FPoly> Polys;
        for (size_t i = 0; i < Outline.size(); i += 2)
        {
            Polys += Prism({Centre, At(i + 2), At(i)}, FVector(0.f));
            Polys += Prism({Centre + Up, At(i) + Up, At(i + 2) + Up}, FVector(0.f));
            Polys += Prism({At(i), At(i + 2), At(i + 2) + Up, At(i) + Up}, FVector(0.f));
        }
        Brushes.Empty();
        CutRoom().Add(Polys);
        FCheckResult Hit;
        EXPECT_FALSE(Build()->PointCheck(Hit, nullptr, Centre + Up / 2, FVector(0.f), 0)) << Outline.size();
    }
}

// The sides of a manger lean outwards, and it isn't parallel to an axis. Players can go up to its rim, which is lower than
// their head. Another manger hangs upside down above them.
TEST_F(FWorldTest, PlayersReachSidesThatLeanOutwards)
{
    // A full turn has 65536 units, so this is 45 degrees.
    const FCoords Turned = GMath.UnitCoords * FRotator(0, 8192, 0);
    const FVector Out = FVector(1, 0, 0).TransformVectorBy(Turned), Player(17, 17, 39);
    for (const FLOAT Rim : {50.f, 60.f})
    {
        const FLOAT Ridge = Rim == 50 ? 0 : 110;
        TArray<FPoly> Manger = Prism({FVector(-60, -50, Rim), FVector(60, -50, Rim), FVector(0, -50, Ridge)},
                                     FVector(0, 100, 0));
        for (FPoly& Poly : Manger)
            Poly.Transform(FModelCoords(Turned, Turned), FVector(0.f), FVector(0.f), 1.f);
        Brushes.Empty();
        CutRoom().Add(Manger);
        const auto Hit = Trace(Build(), Out * 200 + FVector(0, 0, 40), FVector(0, 0, 40), Player);
        ASSERT_TRUE(Hit);
        // The rim is 60 units from the middle. The player's box isn't turned, so its corner points
        // at the rim and reaches 17 * sqrt(2), about 24 units: the box stops near 84.
        EXPECT_NEAR(Hit->Location | Out, 60 + 17 * std::sqrt(2.f), 1) << Rim;
    }
}

// A brush made of two overlapping rooms has faces inside of itself. One of them lies across the passage between the rooms.
TEST_F(FWorldTest, PillarsInAPassageDontCloseIt)
{
    TArray<FPoly> Rooms = MakeBox(FVector(-256, -256, 0), FVector(64, 256, 128));
    Rooms += MakeBox(FVector(0, -128, 0), FVector(256, 128, 128));
    Cut(Rooms).Add(MakeBox(FVector(48, -16, 0), FVector(80, 16, 128)), PF_Semisolid);
    UModel* Model = Build();
    // The first room's wall at X = 64 crosses the second room, and the product finds it whichever
    // way it faces. What is left of the wall lies beside the passage. A polygon across the passage
    // would have opposite corners with Y of different signs, and so a negative product.
    for (const FBspNode& Node : Model->Nodes)
        if (Node.Plane.X * Node.Plane.W == 64)
        {
            // opposite corners of each wall are on the same side of the passage
            EXPECT_GT(Model->GetCorner(Node, 0).Y * Model->GetCorner(Node, 2).Y, 0);
        }
}

// The side of a crate is partly covered by a lower crate. Where the lower one covers it, it must not reach the surface of
// both: pixels of it would show there as dots.
TEST_F(FWorldTest, CoveredSidesDontReachTheSurface)
{
    CutRoom().Add(MakeBox(FVector(-64, 0, 0), FVector(0, 64, 16)));
    Add(MakeBox(FVector(0, 0, 0), FVector(64, 64, 32)));
    UModel* Model = Build();
    // At height 24 the line passes over the lower crate, which is 16 high, and hits the visible
    // part of the higher one. That part's polygon must end at 16 instead of going on down to the
    // floor.
    const auto Hit = Trace(Model, FVector(-30, 32, 24), FVector(30, 32, 24));
    ASSERT_TRUE(Hit);
    const FBspNode& Side = Model->Nodes(Hit->Item);
    EXPECT_NEAR(Hit->Normal.X, -1, 0.01);
    for (INT i = 0; i < Side.NumVertices; i++)
        EXPECT_GT(Model->GetCorner(Side, i).Z, 15.9f);
}

// Returns whether a box touches a convex shape. If not, a plane separates them that is parallel to a face or to two edges.
static UBOOL Touches(const TArray<FPoly>& Shape, const FVector& Location, const FVector& Extent)
{
    const FVector Axes[] = {FVector(1, 0, 0), FVector(0, 1, 0), FVector(0, 0, 1)};
    // Projects both shapes on Normal, relative to the box's centre, so that the box covers -Reach
    // to Reach. Normal needn't have length 1, as it scales both sides alike. If an edge is
    // parallel to an axis, their cross product is zero; then all values are 0 and nothing counts
    // as apart.
    const auto IsApart = [&](const FVector& Normal)
    {
        FLOAT Low = FLT_MAX, High = -FLT_MAX, Reach = 0;
        for (INT i = 0; i < 3; i++)
            Reach += std::abs(Normal | Axes[i]) * (Extent | Axes[i]);
        for (const FPoly& Poly : Shape)
            for (INT i = 0; i < Poly.NumVertices; i++)
            {
                Low = Min(Low, (Poly.Vertex[i] - Location) | Normal);
                High = Max(High, (Poly.Vertex[i] - Location) | Normal);
            }
        return Low > Reach || High < -Reach;
    };
    for (const FPoly& Poly : Shape)
        for (INT i = 0; i < Poly.NumVertices; i++)
            for (const FVector& Axis : Axes)
                if (const FVector Edge = Poly.Vertex[(i + 1) % Poly.NumVertices] - Poly.Vertex[i];
                    IsApart(Axis) || IsApart(Poly.Normal) || IsApart(Edge ^ Axis))
                    return 0;
    return 1;
}

// Rocks are made of overlapping pyramids, which the BSP tree cuts into parts with sharp edges.
TEST_F(FWorldTest, PlayersReachOverlappingPyramids)
{
    const FVector Player(17, 17, 39);
    for (INT Seed = 1; Seed <= 30; Seed++)
    {
        appSRand(Seed);
        Brushes.Empty();
        CutRoom();
        std::vector<TArray<FPoly>> Pyramids;
        for (INT i = 0; i < 3; i++)
        {
            const FVector Middle(appFrand(-60, 60), appFrand(-60, 60), 0), Top(0, 0, appFrand(30, 150));
            const FLOAT Size = appFrand(40, 120), Turn = appFrand(0, 3);
            TArray<FPoly>& Pyramid = Pyramids.emplace_back();
            const auto At = [&](INT Corner)
            {
                const FLOAT Angle = Turn + Corner * FLOAT(M_PI) / 2;
                return Middle + FVector(std::cos(Angle), std::sin(Angle), 0) * Size;
            };
            for (INT Side = 0; Side < 4; Side++)
                Pyramid += Prism({At(Side), At(Side + 1), Middle + Top}, FVector(0.f));
            // Listed in reverse order, so that the base faces down while the sides face outwards.
            Pyramid += Prism({At(3), At(2), At(1), At(0)}, FVector(0.f));
            Add(Pyramid);
        }
        UModel* Model = Build();
        for (INT i = 0; i < 200; i++)
        {
            const FLOAT Angle = appFrand(0, 2 * FLOAT(M_PI));
            // A pyramid reaches at most about 85 + 120 = 205 units from the middle, so the start
            // at 400 is clear of them. The end is at height 40, which leaves a player's box of 39
            // one unit above the floor: what it hits is a pyramid.
            const FVector Start(std::cos(Angle) * 400, std::sin(Angle) * 400, appFrand(40, 200)),
                End(appFrand(-100, 100), appFrand(-100, 100), 40);
            const auto Hit = Trace(Model, Start, End, Player);
            if (!Hit)
                continue;
            const auto IsTouched = [&](FLOAT Gap)
            {
                return std::any_of(Pyramids.begin(), Pyramids.end(),
                                   [&](const TArray<FPoly>& Pyramid)
                                   { return Touches(Pyramid, Hit->Location, Player + FVector(Gap)); });
            };
            // Both together bound the stop: the box itself is outside of all pyramids, but one
            // that is 5 units larger on each side touches one of them.
            EXPECT_TRUE(IsTouched(5)) << Seed << " " << i;
            EXPECT_FALSE(IsTouched(0)) << Seed << " " << i;
        }
    }
}

// A wedge that turns, such as the pointer of a large clock. Players can go up to its tip, wherever it points.
TEST_F(FWorldTest, PlayersReachTheTipsOfTurnedMovers)
{
    AMover* Pointer = new (Package) AMover;
    UModel* Model = new (Package) UModel(Pointer, 1);
    Model->Polys->PolyArray +=
        Prism({FVector(0, -20, 0), FVector(100, 0, 0), FVector(0, 20, 0)}, FVector(0, 0, 60));
    BuildMover(Pointer);
    const FVector Player(17, 17, 39);
    // These are 22 directions, about 16.5 degrees apart. After the first, none of them is parallel
    // to an axis.
    for (INT Yaw = 0; Yaw < 65536; Yaw += 3000)
    {
        Pointer->Rotation = FRotator(0, Yaw, 0);
        // A copy, because the model keeps its polygons unturned and the mover's rotation is
        // applied when it is checked.
        TArray<FPoly> Shape = Model->Polys->PolyArray;
        for (FPoly& Poly : Shape)
        {
            for (INT i = 0; i < Poly.NumVertices; i++)
                Poly.Vertex[i] = Poly.Vertex[i].TransformPointBy(Pointer->ToWorld());
            // Touches uses the normals as separating directions, so they must fit the turned
            // corners.
            Poly.CalcNormal();
        }
        const FVector Tip = FVector(100, 0, 30).TransformPointBy(Pointer->ToWorld());
        FCheckResult Hit;
        // The end comes before the start here: the box moves from four times the distance towards
        // the tip.
        ASSERT_FALSE(Model->LineCheck(Hit, Pointer, Tip, Tip * 4, Player, 0));
        EXPECT_FALSE(Touches(Shape, Hit.Location, Player)) << Yaw;
        EXPECT_TRUE(Touches(Shape, Hit.Location, Player + FVector(2))) << Yaw;
    }
}

// ---- Large brushes and random levels -----------------------------------------------------------------------

// A large brush consists of several boxes, which move between the builds.
TEST_F(FWorldTest, LargeBrushesAreBuiltAsTheyAreNow)
{
    std::vector<FVector> Blocks; // the boxes, which together form one brush
    for (INT i = 0; i < 12; i++)
        Blocks.push_back(FVector(-400.f + 70.f * i, 0, 100));
    const FVector Extent(20);
    const auto Check = [&](BYTE Operation = BRUSH_Add)
    {
        TArray<FPoly> Polys;
        for (const FVector& Block : Blocks)
            Polys += MakeBox(Block - Extent, Block + Extent);
        Brushes.Empty();
        CutRoom().Add(Polys, 0, Operation);
        UModel* Model = Build();
        INT NumSolid = 0;
        for (INT i = 0; i < 12; i++)
            for (const FLOAT Y : {0.f, 100.f})
                for (const FLOAT Z : {100.f, 200.f})
                {
                    // The same formula that placed the boxes, so the exact comparison with
                    // Blocks[i] works. The four points of a column are the places where its box
                    // can be during this test.
                    const FVector Point(-400.f + 70.f * i, Y, Z);
                    FCheckResult Hit;
                    const UBOOL IsOpen = Model->PointCheck(Hit, nullptr, Point, FVector(0.f), 0);
                    EXPECT_EQ(!IsOpen, Blocks[i] == Point && Operation == BRUSH_Add);
                    NumSolid += !IsOpen;
                }
        // Twelve of the 48 points must be solid. This also notices if the comparison above has
        // matched nothing.
        EXPECT_EQ(NumSolid, Operation == BRUSH_Add ? 12 : 0);
    };
    Check();
    Blocks[5].Z = 200;
    Check();
    for (FVector& Block : Blocks)
        Block.Y = 100;
    Check();
    // Cutting boxes out of a room that is open already leaves nothing solid. The last build adds
    // the same boxes again, and they must be back.
    Check(BRUSH_Subtract);
    Check();
}

TEST_F(FWorldTest, IsSolidWhereItsBrushesAre)
{
    struct FBlock
    {
        FVector Centre, Extent;
        FRotator Rotation;
        UBOOL IsOpen;
        // Returns the distance to the box's surface; negative inside of the box.
        FLOAT DistanceOf(const FVector& Point) const
        {
            const FCoords World = GMath.UnitCoords * Rotation;
            const FVector P = (Point - Centre).TransformVectorBy(World.Transpose());
            // The largest of the three distances decides. Beside an edge this is less than the
            // real distance, 4 instead of 5 for a point that is 3 and 4 units outside, but the
            // sign is right, and that is what the test needs.
            return Max(std::abs(P.X) - Extent.X, Max(std::abs(P.Y) - Extent.Y, std::abs(P.Z) - Extent.Z));
        }
    };
    // Steps of 16 units make it likely that faces of different blocks lie on the same plane.
    const auto Grid = [](INT From, INT To) { return 16.f * appRandRange(From, To + 1); };
    for (INT Seed = 1; Seed <= 12; Seed++)
    {
        SCOPED_TRACE(Seed);
        appSRand(Seed);
        Brushes.Empty();
        // The first block is the open room. A point outside of all blocks stays solid.
        std::vector<FBlock> Blocks{{FVector(0.f), FVector(400, 400, 200), FRotator(0, 0, 0), 1}};
        for (INT i = 0; i < 8; i++)
            Blocks.push_back({FVector(Grid(-20, 20), Grid(-20, 20), Grid(-8, 8)),
                              FVector(Grid(1, 12), Grid(1, 12), Grid(1, 8)),
                              FRotator(2048, 4096, 0) * FLOAT(appRandRange(0, 2) * appRandRange(1, 8)),
                              appRandRange(0, 2)});
        for (const FBlock& Block : Blocks)
        {
            TArray<FPoly> Polys = MakeBox(-Block.Extent, Block.Extent);
            const FCoords World = GMath.UnitCoords * Block.Rotation;
            for (FPoly& Poly : Polys)
                Poly.Transform(FModelCoords(World, World), FVector(0.f), Block.Centre, 1.f);
            Add(Polys, appRandRange(0, 3) ? 0u : PF_Semisolid, Block.IsOpen ? BRUSH_Subtract : BRUSH_Add);
            const FLOAT Size = Block.Extent.X + Block.Extent.Y;
            // A portal through the middle of each block. It may divide zones but must not change
            // what is solid, so below a zone is just compared with 0.
            Add(Prism({Block.Centre, Block.Centre + FVector(Size, 0, 0), Block.Centre + FVector(0, Size, 0)},
                      FVector(0.f)),
                PF_NotSolid | PF_Portal);
        }
        UModel* Model = Build();

        for (INT i = 0; i < 100; i++)
        {
            const FVector Location(appFrand(-450, 450), appFrand(-450, 450), appFrand(-250, 250));
            UBOOL IsOpen = 0, IsNearWall = 0;
            for (const FBlock& Block : Blocks)
            {
                const FLOAT Distance = Block.DistanceOf(Location);
                // Points this close to a wall are left out, even if a later block covers that
                // wall: the small box could reach across it, and rounding could decide the result.
                IsNearWall |= std::abs(Distance) < 0.5f;
                // Later blocks overrule earlier ones, as brushes do in the build.
                if (Distance < 0)
                    IsOpen = Block.IsOpen;
            }
            if (IsNearWall)
                continue;
            FCheckResult Point, Box;
            EXPECT_EQ(Model->PointCheck(Point, nullptr, Location, FVector(0.f), 0), IsOpen);
            EXPECT_EQ(Model->PointCheck(Box, nullptr, Location, FVector(0.1f), 0), IsOpen);
            EXPECT_EQ(ZoneAt(Model, Location) != 0, IsOpen);
        }
    }
}
