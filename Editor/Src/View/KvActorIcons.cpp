// Draws icons for actors without a picture, such as lights, player starts and triggers. An icon has a fixed
// size on the screen.

#include "KvMarks.h"

struct FActorIcon
{
    // Class of the actors for which the editor draws this icon. Subclasses without an icon of their own use
    // it, too.
    const TCHAR* Class;
    FVector Color;
    const char* Rows[9];
};

static constexpr INT IconSize = 9;

// clang-format off
static const FActorIcon Icons[] = {
    {TEXT("Light"), FVector(1.f, 0.9f, 0.3f), {
        "#...#...#",
        ".#..#..#.",
        "..#####..",
        "..#####..",
        "#########",
        "..#####..",
        "..#####..",
        ".#..#..#.",
        "#...#...#",
    }},
    {TEXT("PlayerStart"), FVector(0.4f, 0.9f, 1.f), {
        "...###...",
        "...###...",
        "...###...",
        ".#######.",
        "#.#####.#",
        "...###...",
        "..##.##..",
        "..#...#..",
        ".##...##.",
    }},
    {TEXT("InterpolationPoint"), FVector(0.9f, 0.6f, 1.f), {
        ".........",
        "######.##",
        "########.",
        "########.",
        "########.",
        "########.",
        "######.##",
        ".........",
        ".........",
    }},
    {TEXT("NavigationPoint"), FVector(0.5f, 0.7f, 1.f), {
        "....#....",
        "...###...",
        "..##.##..",
        ".##...##.",
        "##..#..##",
        ".##...##.",
        "..##.##..",
        "...###...",
        "....#....",
    }},
    {TEXT("Triggers"), FVector(1.f, 0.5f, 0.3f), {
        ".....##..",
        "....##...",
        "...##....",
        "..######.",
        ".....##..",
        "....##...",
        "...##....",
        "..##.....",
        ".##......",
    }},
    {TEXT("ZoneInfo"), FVector(0.7f, 0.6f, 0.9f), {
        "#########",
        "#.......#",
        "#.#####.#",
        "#....#..#",
        "#...#...#",
        "#..#....#",
        "#.#####.#",
        "#.......#",
        "#########",
    }},
    {TEXT("Actor"), FVector(0.85f, 0.85f, 0.85f), {
        "..#####..",
        ".#.....#.",
        "#..###..#",
        "#.#...#.#",
        "#....#..#",
        "#...#...#",
        ".#.....#.",
        "..##.##..",
        "....#....",
    }},
};
// clang-format on

static const FActorIcon& FindIcon(const AActor* Actor)
{
    for (const UClass* Class = Actor->GetClass(); Class; Class = Class->GetSuperClass())
        for (const FActorIcon& Icon : Icons)
            if (!appStricmp(Class->GetName(), Icon.Class))
                return Icon;
    return Icons[std::size(Icons) - 1];
}

UBOOL NeedsIcon(const UViewport* Viewport, AActor* Actor)
{
    const UBOOL ShowsMeshes = !(Viewport->Actor->ShowFlags & SHOW_ActorIcons);
    return !Actor->IsA(ABrush::StaticClass()) &&
           !(ShowsMeshes && Actor->DrawType == DT_Mesh && Actor->Mesh) && !Actor->Sprite && !Actor->Texture;
}

// Draws an actor's icon on a black square. The square makes the icon easy to see in front of lines and
// textures. It also receives clicks on the gaps of the icon, which would otherwise hit objects behind it.
static void DrawActorIcon(FSceneNode* Frame, const FActorIcon& Icon, const FVector& Color,
                          const FVector& Middle)
{
    URenderDevice* Device = Frame->Viewport->RenDev;
    const FLOAT X = std::floor(Middle.X - IconSize / 2), Y = std::floor(Middle.Y - IconSize / 2),
                Z = Middle.Z;
    Device->Draw2DPoint(Frame, FPlane(FVector(0.f)), 0, X - 1, Y - 1, X + IconSize, Y + IconSize, Z);
    for (INT Row = 0; Row < IconSize; Row++)
        for (INT i = 0, First = 0; i <= IconSize; i++)
            if (i == IconSize || Icon.Rows[Row][i] != '#')
            {
                if (i > First)
                    Device->Draw2DPoint(Frame, FPlane(Color), 0, X + FLOAT(First), Y + FLOAT(Row),
                                        X + FLOAT(i - 1), Y + FLOAT(Row), Z);
                First = i + 1;
            }
}

void DrawActorIcons(const UEditorEngine& Editor, FSceneNode* Frame)
{
    UViewport* Viewport = Frame->Viewport;
    const FViewProjection Projection(Viewport);
    for (AActor* Actor : Editor.EditLevel->Actors)
    {
        if (!IsShown(Editor, Viewport, Actor) || Actor->IsA(ABrush::StaticClass()))
            continue;
        // Draws a line in the direction of each selected actor, because the actor's icon doesn't turn with
        // it.
        if (Actor->bSelected && !Viewport->HitTesting)
        {
            const FLOAT Length = Max(32.f, Actor->CollisionRadius * 2);
            Viewport->RenDev->Draw3DLine(Frame, FPlane(ColorOfSelected), 0, Actor->Location,
                                         Actor->Location + Actor->Rotation.Vector() * Length);
        }
        if (!NeedsIcon(Viewport, Actor) || !Projection.Shows(Actor->Location))
            continue;
        const FActorIcon& Icon = FindIcon(Actor);
        const FHitScope Hit(Viewport, HActor(Actor));
        DrawActorIcon(Frame, Icon, Actor->bSelected ? ColorOfSelected : Icon.Color,
                      Projection.ToPicture(Actor->Location));
    }
}
