// kvcc makemeshes: makes the game's meshes.

#include <algorithm>
#include "KvWalker.h"

KV_MAKER(UMakeMeshesCommandlet, "Makes the game's meshes")

static UTexture* LoadTexture(const TCHAR* Name)
{
    // Name is relative to the package VTextures, which must therefore exist before the meshes are
    // made.
    return CastChecked<UTexture>(UObject::StaticLoadObject(
        UTexture::StaticClass(), nullptr, *FString::Printf(TEXT("VTextures.%s"), Name), nullptr, LOAD_Fatal));
}

// The profile of a solid of revolution. Each point is the distance from the axis and the height.
using FOutline = std::vector<FVector>;

// Y stays 0 because a profile lies in the XZ plane, and Revolve turns it around the Z axis.
static FVector At(FLOAT Distance, FLOAT Height)
{
    return FVector(Distance, 0, Height);
}

static void MakeRevolved(UPackage* Package, const TCHAR* Name, const TCHAR* Texture, const FOutline& Outline,
                         INT Sides)
{
    FMeshShape Shape;
    Shape.SetMaterial(LoadTexture(Texture));
    Shape.Revolve(Outline, Sides);
    MakeMesh(Shape, Package, Name);
}

// Goes from the bottom pole to the top pole in Rings steps, so the outline has Rings + 1 points.
// Rings must not be 0. MakeBall(7, 4) gives the heights -7, -4.95, 0, 4.95 and 7.
static FOutline MakeBall(FLOAT Radius, INT Rings)
{
    FOutline Outline;
    for (INT i = 0; i <= Rings; i++)
    {
        // 32768 is half a turn in the engine's angle units.
        const INT Angle = 32768 * i / Rings;
        // i % Rings is 0 at both poles. There the distance is set to exactly 0, so that no
        // rounding error of the sine leaves a hole.
        Outline.push_back(At(i % Rings ? Radius * GMath.SinTab(Angle) : 0.f, -Radius * GMath.CosTab(Angle)));
    }
    return Outline;
}

static void MakeCrate(UPackage* Package)
{
    FMeshShape Shape;
    Shape.SetMaterial(LoadTexture(TEXT("Crate")));
    Shape.Box(FVector(-24, -24, -24), FVector(24, 24, 24));
    MakeMesh(Shape, Package, TEXT("Crate"));
}

// Makes the boulder's mesh: a ball with dents, so that its rolling can be seen.
static void MakeBoulder(UPackage* Package)
{
    FMeshShape Shape;
    Shape.SetMaterial(LoadTexture(TEXT("Earth")));
    Shape.Revolve(MakeBall(30, 7), 12);
    // The factor depends only on the index, so each run makes the same dents. i * 37 % 11 is
    // between 0 and 10: point 8 gives 10 and shrinks to 0.88 of its distance, from 30 to 26.4.
    for (INT i = 0; i < INT(Shape.Points.size()); i++)
        Shape.Points[i] *= 1 - FLOAT(i * 37 % 11) * 0.012f;
    MakeMesh(Shape, Package, TEXT("Boulder"));
}

// Makes the mesh of the player's weapon: a staff with a glowing tip, held at the origin and pointing along X.
static void MakeRod(UPackage* Package)
{
    FMeshShape Shape;
    Shape.SetMaterial(LoadTexture(TEXT("Planks")));
    Shape.Revolve({At(0, -8), At(1.1f, -7), At(0.8f, 0), At(0.7f, 18), At(1.6f, 20), At(0, 21)}, 6);
    Shape.SetMaterial(LoadTexture(TEXT("Coal")), PF_Unlit);
    // The tip starts at height 20, inside the staff's end at 21, so that no gap shows between
    // them.
    Shape.Revolve({At(0, 20), At(1.5f, 22), At(0, 25)}, 6);
    // A quarter turn around Y, made after both parts exist. It is a rotation and not a mirroring,
    // so the faces keep their orientation. The tip's height of 25 becomes X = 25.
    for (FVector& Point : Shape.Points)
        Point = FVector(Point.Z, Point.Y, -Point.X);
    MakeMesh(Shape, Package, TEXT("Rod"));
}

// Makes the crawler's mesh: a low body on six legs, which step in two groups of three (tripod gait).
static void MakeCrawler(UPackage* Package)
{
    FMeshShape Shape;
    Shape.SetMaterial(LoadTexture(TEXT("Fur")));
    Shape.Revolve({At(0, -3), At(5, -2.5f), At(7, 0), At(5, 3), At(0, 5)}, 10);
    // Must come before the boxes are added, as it stretches all points that exist so far.
    for (FVector& Point : Shape.Points)
        Point.X *= 1.3f;
    Shape.Box(FVector(7, -2.5f, -1.5f), FVector(12, 2.5f, 2));
    // The legs must be the last parts added, because Move takes all points from this index on for
    // leg points.
    const size_t FirstLeg = Shape.Points.size();
    // Legs are numbered in this order: 0 and 1 at X = -5, 2 and 3 at 0, 4 and 5 at 5. Min and Max
    // put the smaller Y into the first corner on either side.
    for (const FLOAT X : {-5.f, 0.f, 5.f})
        for (const FLOAT Side : {-1.f, 1.f})
            Shape.Box(FVector(X - 0.7f, Min(4 * Side, 9 * Side), -6),
                      FVector(X + 0.7f, Max(4 * Side, 9 * Side), -1));

    std::vector<FVector>& Points = Shape.Points;
    const auto Move = [&Points, FirstLeg](FLOAT Time, const FVector& Point)
    {
        // Move receives only a position, so it finds the index by searching for the equal point.
        // Shape must not change while the sequences are made.
        const size_t iPoint = size_t(std::find(Points.begin(), Points.end(), Point) - Points.begin());
        // The body and the upper ends of the legs, at Z = -1, stay in place. Only the lower ends
        // at -6 move.
        if (iPoint < FirstLeg || Point.Z > -2)
            return Point;
        // Relies on Box adding eight points per leg.
        const size_t iLeg = (iPoint - FirstLeg) / 8;
        // The sum is even for legs 0, 3 and 4 and odd for 1, 2 and 5. The odd group is half a
        // cycle behind, and each group has two legs on one side and one on the other.
        const INT Angle = INT(Time * 65536) + ((iLeg / 2 + iLeg) % 2 ? 32768 : 0);
        return Point + FVector(2.5f * GMath.CosTab(Angle), 0, Max(1.5f * GMath.SinTab(Angle), 0.f));
    };
    MakeLodMesh(Shape, Package, TEXT("Crawler"),
                {{TEXT("Stand"), 1, 10, [](FLOAT, const FVector& Point) { return Point; }},
                 {TEXT("Walk"), 8, 8, Move}});
}

INT UMakeMeshesCommandlet::Main(const TCHAR* Parms)
{
    guard(UMakeMeshesCommandlet::Main);
    LoadPackage(nullptr, TEXT("Engine"), LOAD_Fatal);
    UPackage* Package = CreatePackage(nullptr, TEXT("VMeshes"));
    MakeCrate(Package);
    MakeBoulder(Package);
    MakeRod(Package);
    MakeCrawler(Package);
    MakeRevolved(Package, TEXT("Ember"), TEXT("Coal"), MakeBall(7, 4), 6);
    MakeRevolved(Package, TEXT("Spark"), TEXT("Coal"), MakeBall(3, 4), 6);
    // The first two points have the same height, and so do the last two, which closes the bottle
    // with a flat base and a flat top.
    MakeRevolved(
        Package, TEXT("Tonic"), TEXT("Glass"),
        {At(0, -10), At(6, -10), At(7, -5), At(6, 0), At(2, 4), At(2, 8), At(3, 9), At(3, 10), At(0, 10)},
        10);
    MakeWalker(Package, {.Name = TEXT("Walker"),
                         .Face = LoadTexture(TEXT("Face")),
                         .Chest = LoadTexture(TEXT("Tunic")),
                         .Belt = LoadTexture(TEXT("Belt")),
                         .Legs = LoadTexture(TEXT("Cloth")),
                         .Boots = LoadTexture(TEXT("Leather")),
                         .Hands = LoadTexture(TEXT("Skin"))});
    UTexture* Fur = LoadTexture(TEXT("Fur"));
    // Shoulders = 4 widens the chest box from 10 to 14 units on each side.
    MakeWalker(Package, {.Name = TEXT("Prowler"),
                         .Face = Fur,
                         .Chest = Fur,
                         .Belt = LoadTexture(TEXT("Leather")),
                         .Legs = Fur,
                         .Boots = Fur,
                         .Hands = LoadTexture(TEXT("Leather")),
                         .Eyes = LoadTexture(TEXT("Coal")),
                         .Shoulders = 4});
    // Negated because SavePackage returns nonzero on success, while an exit code of 0 means
    // success.
    return !SavePackage(Package, nullptr, RF_Public, TEXT("VMeshes.kv"), GWarn, nullptr, 1);
    unguard;
}
