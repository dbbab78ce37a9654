#include "KvFigure.h"
#include "KvPictureFixture.h"
#include "Mesh/KvParticleFX.h"
#include "Mesh/KvParticleList.h"
#include "World/KvLightPath.h"
#include "World/KvMoversInModel.h"

// A room of 1,024 by 1,024 by 256 units. Each wall has a colour of its own, so a pixel tells which wall it
// shows.
class FWorldViewTest : public FPictureTest
{
protected:
    static constexpr DWORD East = 0x800000, West = 0x008000, South = 0x000080, North = 0x808000,
                           Floor = 0x800080, Ceiling = 0x008080;

    static DWORD ColorOf(const FVector& Normal)
    {
        return Normal.X < -0.5f   ? East
               : Normal.X > 0.5f  ? West
               : Normal.Y < -0.5f ? South
               : Normal.Y > 0.5f  ? North
               : Normal.Z > 0.5f  ? Floor
                                  : Ceiling;
    }
    // Colours the faces of the brush that was added last, and returns them. The colour of a face depends on
    // the direction in which it faces, so each wall of a room gets a colour of its own.
    TArray<FPoly>& Paint(DWORD PolyFlags = 0)
    {
        TArray<FPoly>& Polys = Brushes(Brushes.Num() - 1).Polys;
        for (FPoly& Poly : Polys)
        {
            const UBOOL IsSubtraction = Brushes(Brushes.Num() - 1).Operation == BRUSH_Subtract;
            Poly.Texture = MakePlainTexture(ColorOf(IsSubtraction ? -Poly.Normal : Poly.Normal));
            Poly.PolyFlags |= PolyFlags;
        }
        return Polys;
    }
    void BuildWorld() { BuildModel(Level->Model, Brushes); }

    // Adds a sheet, a single polygon, whose front faces in the direction Facing.
    void AddSheet(const TArray<FVector>& Corners, const FVector& Facing, UTexture* Texture,
                  DWORD PolyFlags = 0)
    {
        TArray<FPoly> Sheet = MakePrism(Corners, FVector(0.f));
        if ((Sheet(0).Normal | Facing) < 0)
            Sheet(0).Reverse();
        Sheet(0).Texture = Texture;
        Add(Sheet, PF_NotSolid | PolyFlags);
    }
    // Returns a rectangle that is perpendicular to the X axis.
    static TArray<FVector> Upright(FLOAT X, FLOAT MinY, FLOAT MaxY, FLOAT MinZ, FLOAT MaxZ)
    {
        TArray<FVector> Corners;
        for (const FVector& Corner :
             {FVector(X, MinY, MinZ), FVector(X, MaxY, MinZ), FVector(X, MaxY, MaxZ), FVector(X, MinY, MaxZ)})
            Corners.AddItem(Corner);
        return Corners;
    }
    void AddDecal(FBspSurf& Surf, const TArray<FVector>& Corners, DWORD Color)
    {
        FDecal& Decal = Surf.Decals(Surf.Decals.AddZeroed());
        Decal.Actor = new (Package) ADecal;
        Decal.Actor->Texture = MakePlainTexture(Color);
        Decal.Nodes = Surf.Nodes;
        std::copy_n(Corners.GetData(), 4, Decal.Vertices);
    }
    // Adds a mover in the shape of a box.
    AMover* AddMover(const FVector& Location, const FVector& HalfSize, DWORD Color)
    {
        AMover* Mover = new (Package) AMover;
        Mover->XLevel = Level;
        Mover->Level = LevelInfo;
        Mover->Brush = new (Package) UModel(Mover, 1);
        for (FPoly& Poly : MakeBox(-HalfSize, HalfSize))
        {
            Poly.Texture = MakePlainTexture(Color);
            Mover->Brush->Polys->PolyArray.AddItem(Poly);
        }
        Mover->Location = Location;
        BuildMover(Mover);
        Level->Actors.AddItem(Mover);
        return Mover;
    }
    // Counts the pixels of a colour in a rectangle of the picture.
    INT CountPixels(DWORD Color, INT Left, INT Top, INT Right, INT Bottom)
    {
        INT Num = 0;
        for (INT Y = Top; Y < Bottom; Y++)
            for (INT X = Left; X < Right; X++)
                Num += GetPixel(X, Y) == Color;
        return Num;
    }

    ALight* AddLight(const FVector& Location, BYTE Brightness, BYTE Radius)
    {
        ALight* Light = new (Package) ALight;
        Light->XLevel = Level;
        Light->Location = Location;
        Light->LightType = LT_Steady;
        Light->LightBrightness = Brightness;
        Light->LightSaturation = 255;
        Light->LightRadius = Radius;
        Level->Actors.AddItem(Light);
        return Light;
    }
    // Shows an actor as a square of one colour. A scale of 1 makes it 8 units wide.
    void ShowAsSquare(AActor* Actor, DWORD Color, FLOAT Scale)
    {
        Actor->DrawType = DT_Sprite;
        Actor->Texture = MakePlainTexture(Color);
        Actor->Texture->Scale = Actor->ScaleGlow = 1;
        Actor->DrawScale = Scale;
    }

    // Adds a particle system with a single large particle
    AParticleFX* AddParticles(const FVector& Origin, const FVector& Point)
    {
        AParticleFX::StaticClass()->GetDefaultActor()->DrawType = DT_Particles;
        AParticleFX* System = new (Package) AParticleFX;
        Level->Actors.AddItem(System);
        System->XLevel = Level;
        System->Location = System->LastLocation = Origin;
        System->Region = Level->Model->PointRegion(LevelInfo, Origin);
        System->bUnlit = 1;
        System->ScaleGlow = 1;
        UParticle Particle(Point, FVector(0.f));
        Particle.Width = Particle.Height = 100;
        Particle.Alpha = 1;
        Particle.Color = FPlane(1.f);
        System->ParticleList->Add(Particle);
        System->ParticleList->UpdateBounds();
        return System;
    }
};

// A click hits the same surface as a ray from the camera through that pixel.
TEST_F(FWorldViewTest, ClicksHitWhatALineMeets)
{
    CutRoom();
    Add(MakeBox(FVector(-32, -32, 0), FVector(32, 32, 256)));
    Add(Prism({FVector(128, -64, 0), FVector(384, -64, 0), FVector(384, -64, 128)}, FVector(0, 128, 0)));
    Cut(MakeBox(FVector(512, -64, 0), FVector(576, 64, 128)))
        .Cut(MakeBox(FVector(576, -400, 0), FVector(1024, 400, 256)));
    Add(Prism({FVector(544, -64, 0), FVector(544, 64, 0), FVector(544, 64, 128), FVector(544, -64, 128)},
              FVector(0.f)),
        PF_NotSolid | PF_Portal | PF_Invisible);
    BuildWorld();

    struct
    {
        FVector Location;
        FRotator Rotation;
    } Views[] = {{{400, 400, 160}, {-3000, -28000, 0}},
                 {{-200, 30, 60}, {0, 300, 0}},
                 {{900, 10, 100}, {-500, 32768, 0}}};
    DWORD Random = 1;
    INT NumWrong = 0;
    for (const auto& View : Views)
        for (INT i = 0; i < 333; i++)
        {
            Random = Random * 1664525 + 1013904223;
            const INT X = Random >> 8 & 63, Y = (Random >> 16 & 0xFFFF) % 48;
            const TArray<HBspSurf*> Hits = Click<HBspSurf>(View.Location, View.Rotation, X, Y);
            const FVector Ray = FVector((X + 0.5f - 32) / 32, (Y + 0.5f - 24) / 32, 1.f)
                                    .TransformVectorBy((GMath.ViewCoords / View.Rotation).Transpose());
            const auto RayHit = Trace(Level->Model, View.Location, View.Location + Ray * 3000);
            ASSERT_TRUE(RayHit);
            ASSERT_EQ(Hits.Num(), 1);
            NumWrong += Hits(0)->iSurf != Level->Model->Nodes(RayHit->Item).iSurf;
        }
    // The loop has compared 999 clicks with rays from the camera through the clicked pixels. At the edge
    // between two surfaces, a click can hit one of them and its ray the other, because of rounding. So up to
    // 5 differences are allowed.
    EXPECT_LE(NumWrong, 5);
}

// A decal is a picture on a wall, such as a bullet hole. A click on it must hit the wall. The wall is
// selected in this test, because the editor draws a highlight over selected surfaces, and a click must pass
// through this highlight, too.
TEST_F(FWorldViewTest, ClicksPassThroughDecals)
{
    CutRoom();
    BuildWorld();
    const FVector Eye(0, 0, 64);
    const INT iSurf = Click<HBspSurf>(Eye, FRotator(0, 0, 0), 32, 24)(0)->iSurf;
    FBspSurf& Wall = Level->Model->Surfs(iSurf);
    Wall.PolyFlags |= PF_Selected;
    AddDecal(Wall, Upright(512, -50, 50, 14, 114), 0x123456);
    const TArray<HBspSurf*> Hits = Click<HBspSurf>(Eye, FRotator(0, 0, 0), 32, 24);
    ASSERT_EQ(Hits.Num(), 1);
    EXPECT_EQ(Hits(0)->iSurf, iSurf);
    DrawView(Eye, FRotator(0, 0, 0));
    EXPECT_EQ(GetPixel(32, 24), 0x123456u);
    EXPECT_NE(GetPixel(5, 24), 0x123456u);
}

TEST_F(FWorldViewTest, TexturesAreBrightAndGreyWithoutLightOrTexture)
{
    CutRoom();
    TArray<FPoly>& Polys = Paint();
    for (FPoly& Poly : Polys)
        if (ColorOf(-Poly.Normal) == South)
            Poly.Texture = nullptr;
    BuildWorld();
    Renderer->PrecacheViewport(Viewport);
    DrawView(FVector(0, 0, 64), FRotator(0, 0, 0));
    EXPECT_EQ(GetPixel(32, 24), East);
    DrawView(FVector(0, 0, 64), FRotator(0, 16384, 0));
    EXPECT_EQ(GetPixel(32, 24), 0x808080u);
}

// Pictures are sheets exactly on the east wall. If a picture is visible from both sides, it may also face the wall.
// One of them reaches over a window.
TEST_F(FWorldViewTest, PicturesHangOnTheirWall)
{
    CutRoom();
    Cut(MakeBox(FVector(512, -200, 64), FVector(600, -100, 164)));
    Paint();
    const auto Hang = [&](FLOAT Y, DWORD Color, DWORD PolyFlags, UBOOL FacesWall)
    {
        AddSheet(Upright(512, Y, Y + 80, 64, 164), FVector(FacesWall ? 1 : -1, 0, 0), MakePlainTexture(Color),
                 PolyFlags);
    };
    Hang(-150, 0x111111, 0, 0);
    Hang(0, 0x222222, 0, 0);
    Hang(100, 0x333333, PF_TwoSided, 1);
    Hang(200, 0x444444, 0, 1);
    BuildWorld();
    SetSize(512, 384);
    DrawView(FVector(0, 0, 114), FRotator(0, 0, 0));
    for (const DWORD Color : {0x111111, 0x222222, 0x333333}) // 80 x 100 units, 2 units a pixel
        EXPECT_NEAR(CountPixels(Color, 0, 0, 512, 384), 2000, 100) << Color;
    EXPECT_EQ(CountPixels(0x444444, 0, 0, 512, 384), 0);
}

// In the distance, a bar of the fence and the gap beside it are smaller than a pixel, as are the wires of a mesh. The
// wall behind the fence is still seen, and so is the fence.
TEST_F(FWorldViewTest, DistantFencesHaveGaps)
{
    CutRoom();
    Paint();
    UTexture* Bars = MakePlainTexture(0x123456);
    Bars->Scale = 1;
    Bars->Init(64, 64);
    Bars->PolyFlags = PF_Masked;
    TArray<FPoly> Fence =
        Prism({FVector(400, -300, 0), FVector(400, 300, 0), FVector(400, 300, 256), FVector(400, -300, 256)},
              FVector(0.f));
    Fence(0).Texture = Bars;
    Fence(0).TextureU = FVector(0, 1, 0);
    Fence(0).TextureV = FVector(0, 0, -1);
    Add(Fence, PF_NotSolid | PF_TwoSided);
    BuildWorld();
    const auto CountGaps = [&](UBOOL (*IsOpaque)(INT U, INT V))
    {
        for (INT i = 0; i < 64 * 64; i++)
            Bars->Mips(0).DataArray(i) = BYTE(IsOpaque(i % 64, i / 64));
        Bars->CreateMips(1, 1);
        Bars->bContentChanged = 1;
        DrawView(FVector(-500, 0, 128), FRotator(0, 0, 0));
        return CountPixels(East, 24, 20, 40, 28);
    };
    EXPECT_NEAR(CountGaps([](INT U, INT V) -> UBOOL { return (U & 8) != 0; }), 64, 32);
    EXPECT_NEAR(
        CountGaps([](INT U, INT V) -> UBOOL { return (U + V + 4) % 32 < 3 || (U - V + 67) % 32 < 3; }), 104,
        20);
}

// The mirror is a sheet exactly on the east wall.
TEST_F(FWorldViewTest, MirrorsHangOnTheirWall)
{
    CutRoom();
    Paint();
    AddSheet(Upright(512, -40, 40, 64, 164), FVector(-1, 0, 0), nullptr, PF_Mirror);
    BuildWorld();
    SetSize(512, 384);
    for (const FVector& Eye : {FVector(300, 0, 114), FVector(310, 97, 130), FVector(333, -171, 99)})
    {
        DrawView(Eye, (FVector(512, 0, 114) - Eye).Rotation());
        EXPECT_EQ(CountPixels(East, 230, 150, 280, 230), 0) << Eye.Y;
    }
}

// A sign hangs on a banner, which hangs on several others on the wall.
TEST_F(FWorldViewTest, SignsHangOnBanners)
{
    CutRoom();
    Paint();
    const auto Hang = [&](FLOAT Half, DWORD Color) {
        AddSheet(Upright(512, -Half, Half, 114 - Half, 114 + Half), FVector(-1, 0, 0),
                 MakePlainTexture(Color));
    };
    for (const FLOAT Half : {70.f, 65.f, 60.f, 55.f, 50.f})
        Hang(Half, 0x111111);
    Hang(43, 0x222222);
    BuildWorld();
    SetSize(512, 384);
    for (const FVector& Eye : {FVector(300, 0, 114), FVector(310, 97, 130), FVector(333, -171, 99)})
    {
        DrawView(Eye, (FVector(512, 0, 114) - Eye).Rotation());
        EXPECT_EQ(CountPixels(0x222222, 235, 160, 275, 220), 40 * 60) << Eye.Y;
    }
}

// Carpets lie side by side on the floor, and a rune on the last of them. Carpets that only touch must share a layer:
// otherwise, the few layers don't suffice for the rune.
TEST_F(FWorldViewTest, RunesLieOnCarpets)
{
    CutRoom();
    Paint();
    const auto Lay = [&](FLOAT X, FLOAT Half, DWORD Color)
    {
        TArray<FVector> Corners = Upright(0, -Half, Half, -Half, Half);
        for (FVector& Corner : Corners)
            Corner = FVector(X + Corner.Z, Corner.Y, 0);
        AddSheet(Corners, FVector(0, 0, 1), MakePlainTexture(Color));
    };
    for (FLOAT X = -450; X <= 90; X += 60)
        Lay(X, 30, 0x111111);
    Lay(90, 28, 0x222222);
    BuildWorld();
    SetSize(512, 384);
    for (const FVector& Eye : {FVector(-200, -200, 114), FVector(333, -171, 99)})
    {
        DrawView(Eye, (FVector(90, 0, 0) - Eye).Rotation());
        EXPECT_EQ(CountPixels(0x222222, 246, 187, 266, 197), 20 * 10) << Eye.X;
    }
}

// A button was pressed, and is now flush with the wall. There is no hole in the wall behind it. The button is seen without
// gaps, and so is a mark on it.
TEST_F(FWorldViewTest, PressedButtonsHideTheirWall)
{
    CutRoom();
    Paint();
    BuildWorld();
    const AMover* Button = AddMover(FVector(520, 0, 128), FVector(8, 60, 60), 0x111111);
    const FMoversInModel Movers(Level);
    FBspSurf* Front = nullptr;
    for (FBspSurf& Surf : Level->Model->Surfs)
        if (Surf.Actor == Button && Level->Model->Vectors(Surf.iNormal).X < -0.9f)
            Front = &Surf;
    ASSERT_TRUE(Front);
    AddDecal(*Front, Upright(512, -20, 20, 108, 148), 0x222222);

    SetSize(512, 384);
    for (const FLOAT Y : {-300.f, -100.f, 50.f, 333.f})
        for (const auto& [Point, Color] : {std::pair(FVector(512, -40, 90), 0x111111u),
                                           {FVector(512, 0, 128), 0x222222u},
                                           {FVector(512, 40, 166), 0x111111u}})
        {
            const FVector Eye(300, Y, 90);
            DrawView(Eye, (Point - Eye).Rotation());
            for (INT X = 250; X < 262; X++)
                EXPECT_EQ(GetPixel(X, 192), Color) << Y << " " << Point.Y << " " << X;
        }
}

// While a frame is drawn, a command can run that flushes the devices of all viewports. The frame's textures
// must stay in memory until the frame is finished.
TEST_F(FWorldViewTest, FlushedTexturesStayUntilTheirFrameIsDone)
{
    CutRoom();
    Paint();
    BuildWorld();
    URenderDevice* OtherDevice = new (Package) USoftwareRenderDevice;
    OtherDevice->Init(Viewport, 64, 48, 4, 0);
    Viewport->RenDev->Lock(FPlane(0.5f), FPlane(0.f), FPlane(0.f), 0, nullptr, nullptr);
    FSceneNode* Frame = Renderer->CreateMasterFrame(Viewport, FVector(0, 0, 64), FRotator(0, 0, 0), nullptr);
    Renderer->DrawWorld(Frame);
    OtherDevice->Flush(0);
    // Fills all freed memory with other bytes. If the flush has wrongly freed a texture that the frame still
    // needs, the picture now gets wrong colours, and the test fails.
    std::vector<std::string> Others;
    for (size_t Size = 16; Size < 3000; Size += 8)
        Others.insert(Others.end(), 8, std::string(Size, '\1'));
    Viewport->RenDev->Unlock(1);
    Renderer->FinishMasterFrame();
    EXPECT_EQ(GetPixel(32, 24), East);
    OtherDevice->Exit();
}

TEST_F(FWorldViewTest, MirrorsShowWhatIsBehindTheEye)
{
    CutRoom();
    for (FPoly& Poly : Paint())
        if (ColorOf(-Poly.Normal) == East)
            Poly.PolyFlags |= PF_Mirror;
    Add(MakeBox(FVector(-300, 100, 0), FVector(-200, 200, 200)));
    static constexpr DWORD Box = 0x123456;
    for (FPoly& Poly : Paint())
        Poly.Texture = MakePlainTexture(Box);
    BuildWorld();
    DrawView(FVector(300, 0, 64), FRotator(0, 0, 0));
    EXPECT_EQ(GetPixel(32, 24), West);
    // The mirror shows the box, which is behind the camera to its right.
    EXPECT_EQ(GetPixel(37, 24), Box);
    EXPECT_EQ(GetPixel(27, 24), West);
}

TEST_F(FWorldViewTest, MarksStayOnMirrors)
{
    CutRoom();
    for (FPoly& Poly : Paint())
        if (ColorOf(-Poly.Normal) == East)
            Poly.PolyFlags |= PF_Mirror;
    BuildWorld();
    FBspSurf& Glass =
        Level->Model->Surfs(Click<HBspSurf>(FVector(0, 0, 64), FRotator(0, 0, 0), 32, 24)(0)->iSurf);
    AddDecal(Glass, Upright(512, -50, 50, 14, 114), 0x123456);
    DrawView(FVector(0, 0, 64), FRotator(0, 0, 0));
    EXPECT_EQ(GetPixel(32, 24), 0x123456u);
    EXPECT_NE(GetPixel(5, 24), 0x123456u);
}

TEST_F(FWorldViewTest, TheSkyIsSeenFromItsOwnPlace)
{
    CutRoom();
    for (FPoly& Poly : Paint())
        if (ColorOf(-Poly.Normal) == Ceiling)
            Poly.PolyFlags |= PF_FakeBackdrop;
    Cut(MakeBox(FVector(3000, -500, 0), FVector(4000, 500, 500)));
    static constexpr DWORD Clouds = 0x123456;
    for (FPoly& Poly : Paint())
        Poly.Texture = MakePlainTexture(Clouds);
    BuildWorld();
    ASkyZoneInfo* Sky = new (Package) ASkyZoneInfo;
    Sky->Location = FVector(3500, 0, 100);
    Sky->Region = Level->Model->PointRegion(LevelInfo, Sky->Location);
    Level->Actors.AddItem(Sky);
    DrawView(FVector(0, 0, 64), FRotator(4000, 0, 0));
    EXPECT_EQ(GetPixel(32, 40), East);
    EXPECT_EQ(GetPixel(32, 10), Clouds);
    Viewport->Actor->ShowFlags &= ~SHOW_Backdrop;
    DrawView(FVector(0, 0, 64), FRotator(4000, 0, 0));
    EXPECT_EQ(GetPixel(32, 10), Ceiling);
}

// Water flows smoothly also after a week in the same level.
TEST_F(FWorldViewTest, WaterFlowsForDays)
{
    CutRoom();
    UTexture* Water = MakePlainTexture(0);
    Water->Init(64, 64);
    Water->Scale = 1;
    for (INT i = 0; i < 64 * 64; i++)
        Water->Mips(0).DataArray(i) = BYTE(i % 64);
    for (INT i = 0; i < 64; i++)
        Water->Palette->Colors(i) = FColor(BYTE(4 * i), 0, 0, 255);
    for (FPoly& Poly : Paint(PF_AutoUPan))
        Poly.Texture = Water;
    BuildWorld();
    LevelInfo->TexUPanSpeed = 1;
    const auto GetTexels = [&](DOUBLE Seconds)
    {
        Level->TimeSeconds = FTime(Seconds);
        DrawView(FVector(0, 0, 64), FRotator(0, 0, 0));
        std::vector<DWORD> Texels;
        for (INT X = 20; X < 40; X++)
            Texels.push_back(GetPixel(X, 24));
        return Texels;
    };
    const DOUBLE Week = 7 * 24 * 3600;
    EXPECT_EQ(GetTexels(Week + 0.03125), GetTexels(0.03125));
    EXPECT_NE(GetTexels(Week + 0.03125), GetTexels(Week));
}

TEST_F(FWorldViewTest, SelectedMirrorsAreMarkedLikeWalls)
{
    CutRoom();
    for (FPoly& Poly : Paint())
        if (ColorOf(-Poly.Normal) == East)
            Poly.PolyFlags |= PF_Mirror;
    BuildWorld();
    const auto GetColor = [&]
    {
        DrawView(FVector(300, 0, 64), FRotator(0, 0, 0));
        return GetPixel(32, 24);
    };
    const DWORD Before = GetColor();
    for (FBspSurf& Surf : Level->Model->Surfs)
        if (Surf.PolyFlags & PF_Mirror)
            Surf.PolyFlags |= PF_Selected;
    EXPECT_NE(GetColor(), Before);
}

TEST_F(FWorldViewTest, LightsChangeWithoutANewBuild)
{
    CutRoom();
    for (FPoly& Poly : Paint())
        Poly.Texture = MakePlainTexture(0x808080);
    Add(MakeBox(FVector(0, -512, 0), FVector(32, 512, 256))); // a wall that divides the room
    Paint();
    BuildWorld();
    const auto NewLight = [&](const FVector& Point, UBOOL IsStatic)
    {
        ALight* Light = AddLight(Point, 200, 16);
        Light->bStatic = IsStatic;
        return Light;
    };
    ALight* Lamp = NewLight(FVector(480, 0, 100), 1);
    BuildLights(Level);
    const auto GetBrightness = [&]
    {
        DrawView(FVector(200, 0, 100), FRotator(0, 0, 0));
        return GetPixel(32, 24) & 255;
    };
    const DWORD Lit = GetBrightness();
    EXPECT_GT(Lit, 0x40u);
    Lamp->LightBrightness = 0;
    EXPECT_EQ(GetBrightness(), 0u);
    ALight* Moving = NewLight(FVector(480, 0, 100), 0);
    EXPECT_NEAR(GetBrightness(), Lit, 3);
    Moving->Location = FVector(-40, 0, 100); // the light reaches this far, but is behind the wall
    EXPECT_EQ(GetBrightness(), 0u);
}

// A banner hangs in the middle of the room, and is visible from both sides. It is lit, no matter on which side of it
// a lamp or a torch is.
TEST_F(FWorldViewTest, BannersAreLitFromBothSides)
{
    CutRoom();
    AddSheet(Upright(0, -100, 100, 0, 200), FVector(1, 0, 0), nullptr, PF_TwoSided);
    BuildWorld();
    for (const UBOOL IsStatic : {1, 0})
        for (const FLOAT X : {-200.f, 200.f})
        {
            ALight* Light = AddLight(FVector(X, 0, 64), 200, 20);
            Light->bStatic = IsStatic;
            BuildLights(Level);
            for (const INT Yaw : {0, 32768})
            {
                DrawView(FVector(Yaw ? 100 : -100, 0, 64), FRotator(0, Yaw, 0));
                EXPECT_GT(GetPixel(32, 24) & 255, 0x40u) << IsStatic << " " << X << " " << Yaw;
            }
            Level->Actors.RemoveItem(Light);
        }
}

// A banner hangs exactly on the wall. It is visible from both sides, and its front faces the wall.
TEST_F(FWorldViewTest, ABannerThatFacesItsWallIsLit)
{
    CutRoom();
    AddSheet(Upright(512, -100, 100, 0, 200), FVector(1, 0, 0), nullptr, PF_TwoSided);
    BuildWorld();
    for (const UBOOL IsStatic : {1, 0})
    {
        ALight* Light = AddLight(FVector(400, 0, 64), 200, 20);
        Light->bStatic = IsStatic;
        BuildLights(Level);
        DrawView(FVector(300, 0, 64), FRotator(0, 0, 0));
        EXPECT_GT(GetPixel(32, 24) & 255, 0x40u) << IsStatic;
        Level->Actors.RemoveItem(Light);
    }
}

// A torch is carried past a crate. While the crate hides the nearest point of the wall, the rest stays lit.
TEST_F(FWorldViewTest, ACrateDoesNotKeepAMovingLightFromTheWholeWall)
{
    CutRoom();
    Add(MakeBox(FVector(440, -16, 0), FVector(472, 16, 90)));
    BuildWorld();
    BuildLights(Level);
    ALight* Torch = AddLight(FVector(0.f), 200, 20);
    Torch->bStatic = 0;
    const auto GetBrightness = [&](FLOAT Y)
    {
        Torch->Location = FVector(380, Y, 64);
        DrawView(FVector(200, 0, 64), FRotator(0, 0, 0));
        return GetPixel(42, 24) & 255; // the wall beside the crate
    };
    const DWORD Lit = GetBrightness(20);
    EXPECT_GT(Lit, 0x40u);
    EXPECT_GT(GetBrightness(0), Lit / 2);
}

// An invisible hull keeps players away from a machine. The machine is visible, whether it moves or not.
TEST_F(FWorldViewTest, MachinesInsideInvisibleHullsAreSeen)
{
    CutRoom();
    Paint();
    Add(MakeBox(FVector(-100, -100, 0), FVector(100, 100, 200)), PF_Semisolid | PF_Invisible);
    BuildWorld();
    AMover* Machine = AddMover(FVector(0.f), FVector(30.f), 0x111111);
    const FMoversInModel Movers(Level);
    for (const FLOAT Height : {100.f, 60.f})
    {
        Machine->Location = FVector(0, 0, Height);
        Level->BrushTracker->Update(Machine);
        for (const INT Yaw : {0, 8192, 16384, 32768, 49152})
        {
            const FVector Ahead = FVector(1, 0, 0).TransformVectorBy(GMath.UnitCoords * FRotator(0, Yaw, 0));
            DrawView(Machine->Location - Ahead * 300, FRotator(0, Yaw, 0));
            EXPECT_EQ(GetPixel(32, 24), 0x111111) << Height << " " << Yaw;
            const auto Hit =
                Trace(Level->Model, FVector(0, 0, 50) - Ahead * 300, FVector(0, 0, 50), FVector(17, 17, 39));
            ASSERT_TRUE(Hit);
            EXPECT_GT((Hit->Location - FVector(0, 0, 50)).Size(), 116);
        }
    }
}

// A door turns away from a moving light, such as a torch that a player holds, and gets darker.
TEST_F(FWorldViewTest, ATurningDoorChangesItsLight)
{
    CutRoom();
    BuildWorld();
    AMover* Door = AddMover(FVector(0, 0, 64), FVector(8, 100, 64), 0x808080);
    BuildLights(Level);
    const FMoversInModel Movers(Level);
    ALight* Torch = AddLight(FVector(-200, 0, 64), 100, 20);
    Torch->bStatic = 0;

    const auto GetBrightness = [&]
    {
        DrawView(FVector(-300, 0, 64), FRotator(0, 0, 0));
        return GetPixel(32, 24) & 255;
    };
    const DWORD Before = GetBrightness();
    Door->Rotation.Yaw = 8192;
    const DWORD After = GetBrightness();
    EXPECT_GT(After, 0u);
    EXPECT_LT(After, Before * 9 / 10);

    const FVector Behind(200, 0, 16);
    EXPECT_FALSE(HasLightPath(*Level, Torch->Location, Behind));
    const TScopedValue<UBOOL> InGame(GIsEditor, 0);
    Door->bHidden = 1; // shows the wall behind it, which is too far from the torch
    EXPECT_EQ(GetBrightness(), 0u);
    EXPECT_TRUE(HasLightPath(*Level, Torch->Location, Behind));
}

TEST_F(FWorldViewTest, ParticlesHideOrLightUpTheWallBehindThem)
{
    CutRoom();
    Paint();
    BuildWorld();
    AParticleFX* System = AddParticles(FVector(200, 0, 64), FVector(200, 0, 64));
    System->Texture = MakePlainTexture(0x004000);
    for (const auto& [Style, Seen] : {std::pair(STYLE_Normal, 0x004000u), {STYLE_Add, East | 0x004000u}})
    {
        System->Style = Style;
        DrawView(FVector(0, 0, 64), FRotator(0, 0, 0));
        EXPECT_EQ(GetPixel(32, 24), Seen);
        EXPECT_EQ(GetPixel(10, 24), East);
    }
}

// A monster walks past a pillar into the light of a lamp. It gets brighter step by step, not all at once.
TEST_F(FWorldViewTest, WalkersEnterTheLightGradually)
{
    CutRoom();
    Add(MakeBox(FVector(0, -64, 0), FVector(32, 64, 256)));
    BuildWorld();
    AddLight(FVector(-200, 0, 64), 100, 32);
    AActor* Monster = new (Package) APawn;
    Monster->XLevel = Level;
    ShowAsSquare(Monster, 0x0000FF, 10);
    Level->Actors.AddItem(Monster);
    std::vector<INT> Brightness;
    for (FLOAT Y = 50; Y < 250; Y += 4)
    {
        Monster->Location = FVector(200, Y, 64);
        Monster->Region = Level->Model->PointRegion(LevelInfo, Monster->Location);
        DrawView(FVector(400, Y, 64), FRotator(0, 32768, 0));
        Brightness.push_back(INT(GetPixel(32, 24) & 255));
    }
    EXPECT_EQ(Brightness.front(), 0);
    const INT Most = *std::max_element(Brightness.begin(), Brightness.end());
    EXPECT_GT(Most, 80);
    for (size_t i = 1; i < Brightness.size(); i++)
        EXPECT_LT(Brightness[i] - Brightness[i - 1], Most / 2) << i;
}

// Script draws the picture of a camera over the player's view. The player sees himself there, unless the camera is
// that of a telescope before his eyes.
TEST_F(FWorldViewTest, CamerasShowThePlayer)
{
    CutRoom();
    Paint();
    BuildWorld();
    APlayerPawn* Player = Viewport->Actor;
    Player->Location = FVector(0, 0, 64);
    Player->CollisionRadius = Player->CollisionHeight = 30;
    Player->Region = Level->Model->PointRegion(LevelInfo, Player->Location);
    ShowAsSquare(Player, 0x123456, 10);
    Player->bUnlit = 1;
    Level->Actors.AddItem(Player);
    const FVector Eyes = Player->Location + FVector(0, 0, 25);
    for (const auto& [From, Seen] : {std::pair(FVector(-200, 0, 64), 0x123456u), {Eyes, East}})
    {
        Viewport->RenDev->Lock(FPlane(0.5f), FPlane(0.f), FPlane(0.f), 0, nullptr, nullptr);
        for (const FVector& Point : {Eyes, From})
        {
            FSceneNode* Frame = Renderer->CreateMasterFrame(Viewport, Point, FRotator(0, 0, 0), nullptr);
            Viewport->RenDev->ClearDepth(Frame);
            Renderer->DrawWorld(Frame);
        }
        Renderer->FinishMasterFrame();
        Viewport->RenDev->Unlock(1);
        Renderer->FinishMasterFrame();
        EXPECT_EQ(GetPixel(32, 24), Seen);
    }
}

// White parts of smoke or of a shadow that darkens the wall behind it are transparent, also in a dark room.
TEST_F(FWorldViewTest, ShadowsHaveNoDarkFrame)
{
    CutRoom();
    Paint();
    BuildWorld();
    AActor* Smoke = AddParticles(FVector(200, 0, 64), FVector(200, 0, 64));
    AActor* Shadow = new (Package) ALight;
    Shadow->XLevel = Level;
    Shadow->DrawType = DT_Sprite;
    Shadow->DrawScale = 10;
    Shadow->Location = FVector(200, 0, 64);
    Shadow->Region = Smoke->Region;
    Level->Actors.AddItem(Shadow);
    for (AActor* Actor : {Smoke, Shadow})
    {
        Actor->Style = STYLE_Multiply;
        Actor->Texture = MakePlainTexture(0xFFFFFF);
        Actor->Texture->Scale = Actor->ScaleGlow = 1;
        Actor->bUnlit = 0;
        DrawView(FVector(0, 0, 64), FRotator(0, 0, 0));
        EXPECT_EQ(GetPixel(32, 24), East) << appToUtf8(Actor->GetName());
        Actor->bSelected = 1; // the level editor marks it
        DrawView(FVector(0, 0, 64), FRotator(0, 0, 0));
        EXPECT_NE(GetPixel(32, 24), East) << appToUtf8(Actor->GetName());
        Actor->bSelected = 0;
    }
}

// A rock lies half in the floor, and a statue and a fountain stand in a pool. All are seen, although the rock's
// origin isn't in any zone, and those of the statue and the fountain are in the water, which isn't in view.
TEST_F(FWorldViewTest, ActorsAreSeenWhereTheyStickOut)
{
    CutRoom();
    Cut(MakeBox(FVector(100, -100, -64), FVector(300, 100, 0)));
    Add(Prism({FVector(100, -100, -8), FVector(300, -100, -8), FVector(300, 100, -8), FVector(100, 100, -8)},
              FVector(0.f)),
        PF_NotSolid | PF_Portal | PF_Invisible);
    BuildWorld();
    AddLight(FVector(0, 0, 200), 200, 32);
    AActor* Thing = new (Package) ALight;
    Thing->XLevel = Level;
    ShowAsSquare(Thing, 0x0000FF, 80);
    Level->Actors.AddItem(Thing);
    Level->TimeSeconds = FTime(10.f);
    const auto GetBrightness = [&](const FVector& Point, INT Yaw)
    {
        Thing->Location = Point;
        Thing->Region = Level->Model->PointRegion(LevelInfo, Point);
        DrawView(FVector(0, 0, 64), FRotator(5000, Yaw, 0));
        EXPECT_EQ(Level->ZoneDrawTimes[Thing->Region.ZoneNumber], Level->TimeSeconds); // it goes on moving
        return GetPixel(32, 24);
    };
    const DWORD OnTheFloor = GetBrightness(FVector(-200, 0, 2), 32768);
    EXPECT_GT(OnTheFloor, 0x40u);
    EXPECT_LE(OnTheFloor, 0xFFu);
    EXPECT_NEAR(GetBrightness(FVector(-200, 0, -2), 32768), OnTheFloor, 0x30);
    EXPECT_GT(GetBrightness(FVector(200, 0, -20), 0), 0x40u);
    EXPECT_LE(GetPixel(32, 24), 0xFFu);

    Level->Actors.RemoveItem(Thing);
    AParticleFX* Fountain = AddParticles(FVector(200, 0, -20), FVector(200, 0, 166));
    Fountain->Texture = MakePlainTexture(0x004000);
    DrawView(FVector(0, 0, 64), FRotator(5000, 0, 0));
    EXPECT_EQ(GetPixel(32, 24), 0x004000u);
}

// A lantern is an actor with a light of its own, or a light is placed exactly in it.
TEST_F(FWorldViewTest, ALanternIsLitByItsOwnLight)
{
    CutRoom();
    BuildWorld();
    ALight* Lantern = AddLight(FVector(200, 0, 64), 200, 8);
    Lantern->Region = Level->Model->PointRegion(LevelInfo, Lantern->Location);
    ShowAsSquare(Lantern, 0x0000FF, 10);
    DrawView(FVector(0, 0, 64), FRotator(0, 0, 0));
    EXPECT_GT(GetPixel(32, 24), 0x80u);
    EXPECT_LE(GetPixel(32, 24), 0xFFu);
}

// A character across the room still has its head.
TEST_F(FWorldViewTest, DistantCharactersKeepTheirHeads)
{
    CutRoom();
    BuildWorld();
    GCache.Init(1 << 20, 64);
    FFigure Figure;
    const INT Body = Figure.Bone(TEXT("Body"), INDEX_NONE, FVector(0, 0, 0));
    Figure.SetMaterial(MakePlainTexture(0x000040));
    for (INT Z = -40; Z < 20; Z += 10)
        Figure.Box(Body, FVector(-6, -10, FLOAT(Z)), FVector(6, 10, FLOAT(Z + 10)));
    Figure.SetMaterial(MakePlainTexture(0x400000));
    FMeshShape Skull;
    Skull.Revolve(
        {FVector(0, 0, 22), FVector(6, 0, 26), FVector(8, 0, 32), FVector(6, 0, 38), FVector(0, 0, 42)}, 8);
    Figure.Add(Body, Skull);
    Figure.Sequence(TEXT("Rest"), 2, 10, [](FLOAT, FPose&) {});
    Viewport->ShownObject = Figure.Make(Package, TEXT("Guard"));
    Viewport->Actor->RendMap = VIEW_Mesh;
    Viewport->Actor->Wideness = Viewport->Actor->Fatness = 128;
    Viewport->Actor->LodBias = 1;
    DrawView(FVector(100, 0, 0), FRotator(0, 0, 0));
    EXPECT_GT(CountPixels(0x400000, 0, 0, 64, 48), 12);
}

// A guard behind the viewer looks into the mirror. The handle at the right side of his weapon is on the right there, too.
TEST_F(FWorldViewTest, MirrorsShowWeaponsMirrored)
{
    CutRoom();
    for (FPoly& Poly : Paint())
        if (ColorOf(-Poly.Normal) == East)
            Poly.PolyFlags |= PF_Mirror;
    BuildWorld();
    GCache.Init(1 << 20, 64);
    FFigure Figure;
    const INT Body = Figure.Bone(TEXT("Body"), INDEX_NONE, FVector(0, 0, 0));
    Figure.SetMaterial(MakePlainTexture(0x000040));
    Figure.Box(Body, FVector(-6, -10, -40), FVector(6, 10, 0));
    Figure.Hand(Body, FCoords(FVector(0, 0, 30)));
    Figure.Sequence(TEXT("Rest"), 2, 10, [](FLOAT, FPose&) {});
    FMeshShape Handle;
    Handle.SetMaterial(MakePlainTexture(0x123456));
    Handle.Box(FVector(-10, 10, -10), FVector(10, 60, 10));

    APawn* Guard = new (Package) APawn;
    Guard->XLevel = Level;
    Guard->Location = FVector(100, 0, 128);
    Guard->Region = Level->Model->PointRegion(LevelInfo, Guard->Location);
    Guard->DrawType = DT_Mesh;
    Guard->Mesh = Figure.Make(Package, TEXT("Guard"));
    Guard->Weapon = new (Package) AWeapon;
    Guard->Weapon->ThirdPersonMesh = MakeMesh(Handle, Package, TEXT("Handle"));
    for (AActor* Actor : {static_cast<AActor*>(Guard), static_cast<AActor*>(Guard->Weapon)})
    {
        Actor->Wideness = Actor->Fatness = 128;
        Actor->DrawScale = Actor->ScaleGlow = Actor->LodBias = Actor->bUnlit = 1;
    }
    Guard->Weapon->ThirdPersonScale = 1;
    Level->Actors.AddItem(Guard);
    SetSize(256, 192);
    DrawView(FVector(300, 0, 128), FRotator(0, 0, 0));
    INT NumLeft = 0, NumRight = 0;
    for (INT Y = 0; Y < 192; Y++)
        for (INT X = 0; X < 256; X++)
            (X < 128 ? NumLeft : NumRight) += GetPixel(X, Y) == 0x123456;
    EXPECT_EQ(NumLeft, 0);
    EXPECT_GT(NumRight, 20);
}

// A view can show a single texture or mesh in place of the level, as in the editor's browsers.
TEST_F(FWorldViewTest, ViewsShowATextureOrAMesh)
{
    CutRoom();
    BuildWorld();
    UTexture* Texture = MakePlainTexture(0x123456);
    Texture->Init(128, 32);
    Viewport->ShownObject = Texture;
    Viewport->Actor->RendMap = VIEW_Texture;
    DrawView(FVector(0.f), FRotator(0, 0, 0));
    EXPECT_EQ(GetPixel(63, 31), 0x123456u); // the texture isn't scaled, but cut off at the view's edge
    EXPECT_EQ(GetPixel(5, 33), 0u);

    GCache.Init(1 << 20, 64);
    FFigure Figure;
    const INT Bone = Figure.Bone(TEXT("Bone"), INDEX_NONE, FVector(0, 0, 0));
    Figure.Box(Bone, FVector(-40, -4, -4), FVector(40, 4, 4));
    Figure.Sequence(TEXT("Rest"), 2, 10, [](FLOAT, FPose&) {});
    Figure.Sequence(TEXT("Turn"), 4, 10,
                    [=](FLOAT Time, FPose& Pose) { Pose.Turn(Bone).Yaw = INT(21845 * Time); });
    USkeletalMesh* Mesh = Figure.Make(Package, TEXT("Stick"));
    Viewport->ShownObject = Mesh;
    Viewport->Actor->RendMap = VIEW_Mesh;
    Viewport->Actor->Wideness = Viewport->Actor->Fatness = 128;
    Viewport->Actor->ViewMisc1 = 1;
    const auto GetWidth = [&](INT Frame)
    {
        Viewport->Actor->ViewMisc2 = Frame;
        DrawView(FVector(100, 0, 0), FRotator(0, 0, 0));
        INT Width = 0;
        for (INT X = 0; X < 64; X++)
            Width += GetPixel(X, 24) != 0;
        return Width;
    };
    const INT Narrow = GetWidth(0), Wide = GetWidth(3);
    EXPECT_GT(Narrow, 1);
    EXPECT_GT(Wide, 2 * Narrow);
    EXPECT_LT(Wide, 64);
    EXPECT_EQ(GetPixel(32, 24), 0x808080u);
}
