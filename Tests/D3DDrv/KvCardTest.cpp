// Compares the game's picture as OpenGL draws it with that of the software renderer.

#include <malloc.h>

#include "KvCardInfo.h"
#include "KvD3DRenderDevice.h"
#include "KvGameFixture.h"
#include "KvGameMenu.h"
#include "KvOpenGLTest.h"

static const TCHAR* const HardwareDevice = TEXT("D3DDrv.D3DRenderDevice");
static const TCHAR* const SoftwareDevice = TEXT("SoftDrv.SoftwareRenderDevice");

class FCardTest : public FGameTest
{
protected:
    // Allows OpenGL to draw without a graphics card. When the module is loaded, it reads this setting from
    // the settings file into the default values of the class. Changing the file later has no effect. So this
    // function changes the default value, which all new render devices copy.
    static void AllowSoftware()
    {
        UObject* Defaults = UD3DRenderDevice::StaticClass()->GetDefaultObject();
        static_cast<UD3DRenderDevice*>(Defaults)->AllowSoftware = 1;
    }
    std::vector<DWORD> DrawView()
    {
        Game->Draw(Viewport, 0, nullptr, nullptr);
        const DWORD* Pixels = reinterpret_cast<const DWORD*>(Viewport->ScreenPointer);
        return {Pixels, Pixels + Viewport->SizeX * Viewport->SizeY};
    }
    std::vector<BYTE> Click(INT X, INT Y)
    {
        std::vector<BYTE> Hits(1024);
        INT Size = INT(Hits.size());
        Viewport->HitX = X;
        Viewport->HitY = Y;
        Viewport->HitXL = Viewport->HitYL = 1;
        Game->Draw(Viewport, 0, Hits.data(), &Size);
        Hits.resize(Size);
        return Hits;
    }
    // Adds a sprite to the level. The test compares how two renderers draw the same picture. Some render
    // styles don't occur on the walls of the map, so sprites show them.
    void PlaceSprite(const FVector& Point, ERenderStyle Style, const TCHAR* Texture)
    {
        AActor* Sprite = Game->GLevel->SpawnActor(AProjectile::StaticClass(), NAME_None, nullptr, nullptr,
                                                  Point, FRotator(0, 0, 0), nullptr, 1);
        Sprite->bHidden = 0;
        Sprite->bUnlit = 1;
        Sprite->DrawType = DT_Sprite;
        Sprite->Style = Style;
        Sprite->Texture = CastChecked<UTexture>(UObject::StaticLoadObject(
            UTexture::StaticClass(), nullptr, Texture, nullptr, LOAD_Fatal, nullptr));
        Sprite->DrawScale = 1.f;
    }
};

TEST_F(FCardTest, ShowsWhatTheSoftwareDeviceShows)
{
    SKIP_WITHOUT_OPENGL();
    Play(u"Wyldmoor",
         [this]
         {
             AllowSoftware();
             APlayerPawn* Player = Viewport->Actor;
             for (FObjectCursor It(UTexture::StaticClass()); It; ++It)
                 static_cast<UTexture*>(*It)->NextFrame = nullptr; // stops animated textures, such as water
             Viewport->Console->eventTick(10.f); // lets the console's messages from the game's start expire
             PlaceSprite(FVector(0, 60, 60), STYLE_Masked, TEXT("VTextures.Heart"));
             PlaceSprite(FVector(0, -60, 60), STYLE_Multiply, TEXT("VTextures.Stone"));
             const struct
             {
                 const char* Shows;
                 FVector Location;
                 INT Yaw, Pitch;
             } Views[] = {{"hall", {-340, 0, 60}, 0, 0},
                          {"mirror", {-300, -160, 60}, -16384, 0},
                          {"broken roof and sky", {-100, 200, 60}, -14000, 9000},
                          {"water", {900, 230, 60}, 10000, -4000},
                          {"den", {1050, -230, 60}, -16384, 0},
                          {"tower", {1100, -200, 480}, 24000, 0}};
             for (const auto& View : Views)
             {
                 Player->Location = View.Location;
                 Player->Rotation = Player->ViewRotation = FRotator(View.Pitch, View.Yaw, 0);
                 Viewport->TryRenderDevice(SoftwareDevice, 160, 120, INDEX_NONE, 0);
                 const std::vector<DWORD> Soft = DrawView();
                 std::vector<std::vector<BYTE>> SoftHits;
                 DWORD Random = 1;
                 const auto ClickAround = [&]
                 {
                     Random = Random * 1664525 + 1013904223;
                     return Click(INT(Random >> 8) % 160, INT(Random >> 16) % 120);
                 };
                 constexpr INT NumClicks = 34;
                 for (INT i = 0; i < NumClicks; i++)
                     SoftHits.push_back(ClickAround());
                 Viewport->TryRenderDevice(HardwareDevice, 160, 120, INDEX_NONE, 0);
                 ASSERT_STREQ(appToUtf8(Viewport->RenDev->GetClass()->GetName()).c_str(), "D3DRenderDevice");
                 const std::vector<DWORD> Hard = DrawView();
                 DOUBLE Sum = 0;
                 for (size_t i = 0; i < Soft.size(); i++)
                     for (const INT Shift : {0, 8, 16})
                         Sum += std::abs(INT(Soft[i] >> Shift & 255) - INT(Hard[i] >> Shift & 255));
                 EXPECT_LE(Sum / 3 / DOUBLE(Soft.size()), 2.0) << View.Shows;
                 Random = 1;
                 for (INT i = 0; i < NumClicks; i++)
                     EXPECT_EQ(ClickAround(), SoftHits[i]) << View.Shows;
             }
         });
}

// Changes the render devices of many views again and again, as can happen in the editor.
TEST_F(FCardTest, ChangingDevicesLeavesNoMemoryBehind)
{
    // if OpenGL can't draw, the software device replaces it in each view
    const std::string NoOpenGL = WhyNoOpenGL();
    Play(u"Entry",
         [&]
         {
             AllowSoftware();
             std::vector<UViewport*> Views;
             for (INT i = 0; i < 8; i++)
             {
                 Views.push_back(Game->Client->CreateViewport(NAME_None));
                 Views.back()->Actor = Viewport->Actor;
             }
             INT Change = 0;
             const auto ChangeAll = [&]
             {
                 Change++;
                 for (size_t i = 0; i < Views.size(); i++)
                 {
                     Views[i]->TryRenderDevice((i + Change) % 2 ? HardwareDevice : SoftwareDevice, 48, 32,
                                               INDEX_NONE, 0);
                     Game->Draw(Views[i], 0, nullptr, nullptr);
                     ASSERT_TRUE(Views[i]->ScreenPointer);
                 }
             };
             const auto CountDevices = []
             {
                 INT Num = 0;
                 for (FObjectCursor It(URenderDevice::StaticClass()); It; ++It)
                     Num++;
                 return Num;
             };
             for (INT i = 0; i < 4; i++)
                 ChangeAll();
             const INT NumDevices = CountDevices();
             const size_t Bytes = mallinfo2().uordblks;
             for (INT i = 0; i < 20; i++)
                 ChangeAll();
             EXPECT_EQ(CountDevices(), NumDevices);
             // Checks that memory use has hardly grown: if each frame's pixels leaked, it would exceed this
             // limit.
             EXPECT_LT(mallinfo2().uordblks, Bytes + (1 << 19));
             for (UViewport* View : Views)
             {
                 View->Actor = nullptr;
                 delete View;
             }
         });
    if (!NoOpenGL.empty())
        GTEST_SKIP() << "tried only with a device that can't start: " << NoOpenGL;
}

// The menu finds the settings for a graphics card by the vendor and device numbers that the system reports.
TEST_F(FCardTest, TheMenuKnowsTheCard)
{
    WriteFile("drm/card1/device/vendor", "0x10de\n");
    WriteFile("drm/card1/device/device", "0x0020\n");
    WriteFile("drm/card2/device/mem_info_vram_total", "8589934592\n");
    const std::string Folder = (Scratch / "drm").string();
    EXPECT_EQ(ReadCardInfo(Folder, "/dev/dri/card2", 5).VideoMemoryKB, 8388608);
    EXPECT_EQ(ReadCardInfo(Folder, "/dev/dri/card1", 32768).VideoMemoryKB, 32768);
    EXPECT_EQ(ReadCardInfo(Folder, "", 0).VideoMemoryKB, 65536) << "a driver that tells nothing";
    const auto Main = [&]
    {
        SaveCardInfo(ReadCardInfo(Folder, "/dev/dri/card1", 0));
        EXPECT_TRUE(QueryCardCaps());
        GConfig->SetString(TEXT("4318.32"), TEXT("Softwareonly"), TEXT("TRUE"));
        EXPECT_FALSE(QueryCardCaps());
        return 0;
    };
    EXPECT_EQ(RunProgram({.CommandLine = TEXT("test"), .Main = Main}), 0);
}
