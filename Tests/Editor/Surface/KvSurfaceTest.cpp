// Tests the editor's commands that select surfaces of the level, or change the selected ones.

#include "KvEditorViewTest.h"

class FSurfaceTest : public FEditorViewTest
{
protected:
    TTransArray<FBspSurf>& GetSurfs() const { return Editor->EditLevel->Model->Surfs; }
    const FVector& GetNormal(const FBspSurf& Surf) const
    {
        return Editor->EditLevel->Model->Vectors(Surf.iNormal);
    }

    // Returns the brush's surface with this normal, or null.
    FBspSurf* FindSurf(const AActor* Brush, const FVector& Normal) const
    {
        for (FBspSurf& Surf : GetSurfs())
            if (Surf.Actor == Brush && (GetNormal(Surf) | Normal) > 0.999f)
                return &Surf;
        return nullptr;
    }
    FVector GetTexel(const FBspSurf& Surf, const FVector& Point) const
    {
        const UModel* Model = Editor->EditLevel->Model;
        const FVector Off = Point - Model->Points(Surf.iBase);
        return FVector((Off | Model->Vectors(Surf.iTextureU)) + Surf.PanU,
                       (Off | Model->Vectors(Surf.iTextureV)) + Surf.PanV, 0);
    }
};

// The small level has ten surfaces: six of the room, and the four sides of a pillar that reaches from the
// floor to the ceiling.
TEST_F(FSurfaceTest, CommandsSelectMatchingSurfaces)
{
    AActor *const Room = Editor->EditLevel->Actors(2), *const Pillar = Editor->EditLevel->Actors(3);
    const struct
    {
        const TCHAR* Lines; // commands to run after selecting a wall of the room, separated by "|"
        const char* Count;
    } Cases[] = {
        {TEXT("POLY SELECT ALL"), "10"},
        {TEXT("POLY SELECT NONE"), "0"},
        {TEXT("POLY SELECT REVERSE"), "9"},
        {TEXT("POLY SELECT MATCHING BRUSH"), "6"},
        {TEXT("POLY SELECT MATCHING GROUPS"), "6"},
        {TEXT("POLY SELECT MATCHING ITEMS"), "2"},
        {TEXT("POLY SELECT MATCHING TEXTURE"), "10"},
        {TEXT("POLY SELECT ADJACENT ALL"), "6"},
        {TEXT("POLY SELECT ADJACENT COPLANARS"), "1"},
        {TEXT("POLY SELECT ADJACENT WALLS"), "4"},
        {TEXT("POLY SELECT ADJACENT FLOORS"), "3"},
        {TEXT("POLY SELECT ADJACENT SLANTS"), "1"},
        {TEXT("POLY SELECT MEMORY SET|POLY SELECT NONE|POLY SELECT MEMORY RECALL"), "1"},
        {TEXT("POLY SELECT MEMORY SET|POLY SELECT REVERSE|POLY SELECT MEMORY UNION"), "10"},
        {TEXT("POLY SELECT MEMORY SET|POLY SELECT ALL|POLY SELECT MEMORY INTERSECTION"), "1"},
        {TEXT("POLY SELECT MEMORY SET|POLY SELECT ALL|POLY SELECT MEMORY XOR"), "9"},
        {TEXT("POLY SELECT MEMORY SET|MAP REBUILD|POLY SELECT NONE|POLY SELECT MEMORY RECALL"), "1"},
    };
    Room->GroupName = FName(TEXT("Rooms, All, None")); // people type blanks, too
    Pillar->GroupName = FName(TEXT("None,Pillars, None"));
    for (const AActor* Brush : {Room, Pillar})
        Brush->Brush->Polys->PolyArray(FindSurf(Brush, FVector(1, 0, 0))->iBrushPoly).ItemName =
            FName(TEXT("West"));
    for (const auto& Case : Cases)
    {
        SCOPED_TRACE(appToUtf8(Case.Lines));
        Run(TEXT("POLY SELECT NONE"));
        FindSurf(Room, FVector(1, 0, 0))->PolyFlags |= PF_Selected;
        FString Rest = FString(Case.Lines) + TEXT("|");
        for (FString Line; Rest.Split(TEXT("|"), &Line, &Rest);)
            Run(*Line);
        EXPECT_EQ(appToUtf8(*Ask(TEXT("POLYS"), TEXT("NUMSELECTED"))), Case.Count);
    }
}

// A damaged map can have points anywhere.
TEST_F(FSurfaceTest, FarPointsTakeNoMemory)
{
    UModel* Model = Editor->EditLevel->Model;
    FindSurf(Editor->EditLevel->Actors(2), FVector(1, 0, 0))->PolyFlags |= PF_Selected;
    Model->Points(Model->Verts(0).iPoint) = FVector(1e10f, 0, 0);
    Run(TEXT("POLY SELECT ADJACENT ALL"));
    EXPECT_NE(appToUtf8(*Ask(TEXT("POLYS"), TEXT("NUMSELECTED"))), "10");
}

// A build creates all surfaces anew from the polygons of brushes, so commands for surfaces must also change
// these polygons. The test uses a rotated room.
TEST_F(FSurfaceTest, BuildsKeepWhatSurfacesLookLike)
{
    ABrush* Room = Cast<ABrush>(Editor->EditLevel->Actors(2));
    Room->Rotation.Yaw = 3000;
    Room->PolyFlags = PF_LowShadowDetail; // a brush's flags apply to all of its surfaces
    Run(TEXT("MAP REBUILD"));
    Editor->CurrentTexture = new (UObject::GetTransientPackage(), TEXT("Bricks")) UTexture;
    Editor->CurrentTexture->Init(64, 64);
    for (const TCHAR* Line :
         {TEXT("POLY SETTEXTURE"), TEXT("POLY TEXPAN U=16"), TEXT("POLY TEXPAN V=-0.5"),
          TEXT("POLY TEXMULT UU=0.707107 VV=0.707107 UV=0.707107 VU=-0.707107"),
          TEXT("POLY TEXSCALE UU=0.5 VV=2"), TEXT("POLY TEXSCALE RELATIVE UU=0.5 VV=2"),
          TEXT("POLY TEXALIGN FLOOR"), TEXT("POLY TEXALIGN WALLDIR"), TEXT("POLY TEXALIGN WALLPAN"),
          TEXT("POLY TEXALIGN DEFAULT"), TEXT("POLY SET SETFLAGS=7 CLEARFLAGS=32768")})
    {
        SCOPED_TRACE(appToUtf8(Line));
        const auto Describe = [&]
        {
            std::string Text;
            for (const FVector& Normal :
                 {FVector(0, 0, 1), FVector(0, 0, -1), FVector(1, 0, 0), FVector(0, 1, 0)})
            {
                const FVector World = Normal.TransformVectorBy(GMath.UnitCoords * Room->Rotation);
                const FBspSurf* Surf = FindSurf(Room, World);
                const UModel* Model = Editor->EditLevel->Model;
                const FBspNode& Node = Model->Nodes(Surf->Nodes(0));
                const FVector At = Model->GetCorner(Node, 0);
                const FVector Texel = GetTexel(*Surf, FVector(0, 0, At.Z)),
                              Next = GetTexel(*Surf, FVector(64, 32, 16));
                char Line[200];
                snprintf(Line, sizeof(Line), "%.1f %.1f %.1f %.1f %x %x %s\n", Texel.X, Texel.Y, Next.X,
                         Next.Y, Surf->PolyFlags, Node.NodeFlags, Surf->Texture ? "textured" : "");
                Text += Line;
            }
            return Text;
        };
        Run(TEXT("SELECT NONE"));
        for (FBspSurf& Surf : GetSurfs())
            if (Surf.Actor == Room)
                Surf.PolyFlags |= PF_Selected;
        const std::string Before = Describe();
        Run(Line);
        const std::string After = Describe();
        EXPECT_NE(After, Before);
        Run(TEXT("MAP REBUILD"));
        EXPECT_EQ(Describe(), After);
        Run(TEXT("TRANSACTION UNDO"));
        Run(TEXT("TRANSACTION UNDO"));
        EXPECT_EQ(Describe(), Before);
    }
}

// Aligns the textures in a room with eight walls and a door, so that each wall continues the texture of the
// wall beside it. This works for seven of the eight edges between the walls. At the last edge, the end of the
// texture meets its beginning, and they don't match. The result must stay the same after a build, and after
// the mouse has moved the textures.
TEST_F(FSurfaceTest, TexturesGoOnFromWallToWall)
{
    Run(TEXT("MAP NEW"));
    TArray<FVector> Ring;
    for (INT i = 0; i < 8; i++)
        Ring.AddItem(FVector(300 * std::cos(i * 0.7853982f), 300 * std::sin(i * 0.7853982f), 0));
    Editor->SetBuilderBrush(MakePrism(Ring, FVector(0, 0, 256)), TEXT("Room"));
    Run(TEXT("BRUSH SUBTRACT"));
    AActor* const Room = Editor->EditLevel->Actors.Last();
    SetBox(FVector(200, 60, 0), FVector(500, 160, 128));
    Run(TEXT("BRUSH SUBTRACT"));
    Run(TEXT("POLY SELECT NONE"));
    for (FBspSurf& Surf : GetSurfs())
        if (Surf.Actor == Room)
            Surf.PolyFlags |= PF_Selected;

    const auto CountGaps = [&]
    {
        INT Gaps = 0;
        for (INT i = 0; i < 8; i++)
        {
            const auto Wall = [&](INT k)
            {
                const FVector Out = Ring(k % 8) + Ring((k + 1) % 8);
                return FindSurf(Room, -Out.SafeNormal());
            };
            const FVector At = Ring((i + 1) % 8) + FVector(0, 0, 100);
            Gaps += (GetTexel(*Wall(i), At) - GetTexel(*Wall(i + 1), At)).Size() > 0.05f;
        }
        return Gaps;
    };
    Run(TEXT("POLY TEXALIGN WALLPAN"));
    EXPECT_EQ(CountGaps(), 1);
    Run(TEXT("MAP REBUILD"));
    EXPECT_EQ(CountGaps(), 1);

    UViewport* const Eye = AddView(VIEW_Textured, FVector(0, 0, 100));
    Editor->SetEditMode(EDIT_TexturePan);
    const FVector Out = (Ring(0) + Ring(1)) * 0.5f,
                  Place = Out + (Ring(0) - Ring(1)) * 0.1f + FVector(0, 0, 180),
                  Moved = Place - FVector(0, 0, 40);
    const FBspSurf* Surf = FindSurf(Room, -Out.SafeNormal());
    const FVector Before = GetTexel(*Surf, Place);
    Drag(Eye, ProjectPoint(Eye, Place), ProjectPoint(Eye, Moved));
    // The texture has moved with the mouse, by whole texels.
    EXPECT_LT((GetTexel(*Surf, Moved) - Before).Size(), 1.5f);
    EXPECT_EQ(CountGaps(), 1);
    Run(TEXT("TRANSACTION UNDO"));
    EXPECT_EQ(GetTexel(*Surf, Place), Before);

    // Rotating the texture keeps the texel at which the drag began in place.
    Editor->SetEditMode(EDIT_TextureRotate);
    const FVector Side = GetTexel(*Surf, Place + FVector(0, 0, -32)) - Before;
    Drag(Eye, ProjectPoint(Eye, Place),
         ProjectPoint(Eye, Place) + FVector(128, 0, 0)); // rotates the texture by 90 degrees
    EXPECT_LT((GetTexel(*Surf, Place) - Before).Size(), 0.1f);
    const FVector Turned = GetTexel(*Surf, Place + FVector(0, 0, -32)) - Before;
    EXPECT_LT(std::abs(Turned | Side), 0.1f);
    EXPECT_NEAR(Turned.Size(), Side.Size(), 0.1f);
    Editor->InputEvent(Eye, IK_Escape, IST_Press);
    Run(TEXT("TRANSACTION UNDO"));
    EXPECT_EQ(GetTexel(*Surf, Place), Before);
}

// A texture whose scales differ keeps its right angles and both scales when it is rotated.
TEST_F(FSurfaceTest, StretchedTexturesRotateWithoutDistortion)
{
    const AActor* const Room = Editor->EditLevel->Actors(2);
    const auto GetAxes = [&]
    {
        const FBspSurf* Floor = FindSurf(Room, FVector(0, 0, 1));
        const UModel* Model = Editor->EditLevel->Model;
        return std::pair(Model->Vectors(Floor->iTextureU), Model->Vectors(Floor->iTextureV));
    };
    UViewport* const Eye = AddView(VIEW_Textured, FVector(-300, 0, 128), FRotator(-4096, 0, 0));
    Editor->SetEditMode(EDIT_TextureRotate);
    for (const UBOOL UsesMouse : {0, 1})
    {
        SCOPED_TRACE(UsesMouse);
        Run(TEXT("POLY SELECT NONE"));
        FindSurf(Room, FVector(0, 0, 1))->PolyFlags |= PF_Selected;
        Run(TEXT("POLY TEXALIGN DEFAULT; POLY TEXSCALE UU=0.25 VV=2"));
        const FVector OldU = GetAxes().first;
        if (UsesMouse)
            Drag(Eye, FVector(200, 280, 0), FVector(264, 280, 0)); // 128 units of angle for each pixel
        else
            Run(TEXT("POLY TEXMULT UU=0.707107 VV=0.707107 UV=0.707107 VU=-0.707107"));
        const auto [U, V] = GetAxes();
        EXPECT_NEAR(U.Size(), 0.25f, 0.001f);
        EXPECT_NEAR(V.Size(), 2, 0.001f);
        EXPECT_NEAR(U | V, 0, 0.001f);
        EXPECT_NEAR((U | OldU) / (U.Size() * OldU.Size()), 0.7071f, 0.001f);
    }
}
