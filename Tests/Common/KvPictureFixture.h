/*
 * Builds a level, its settings, a client, a viewport and a drawing device in the constructor, so
 * that a test only has to fill the level and call DrawView or Click. DrawView takes one frame from
 * Lock to Unlock, after which GetPixel reads the result through the viewport. Click draws in the
 * same way, but with a buffer for hit records, which it then splits up. All of them share Viewport
 * and its device.
 */
#pragma once
// Renders pictures of a level into memory, with the real renderer and the software device.

#include "Host/FConfigCacheIni.h"
#include "KvSoftwareRenderDevice.h"
#include "KvTestViewport.h"
#include "KvWorldFixture.h"
#include "KvWorldRenderer.h"

class FPictureTest : public FWorldTest
{
protected:
    FPictureTest()
    {
        MakeEventNames();
        Level = new (Package, TEXT("Level")) ULevel;
        Level->Model = new (Package) UModel(nullptr, 0);
        Level->Actors.AddItem(LevelInfo = new (Package) ALevelInfo);
        LevelInfo->XLevel = Level;

        // Prepares what a new viewport needs. Its input object looks up the enum EInputKey, which contains
        // the names of all keys. The settings name the classes of its canvas and of its input object.
        DeclareEnum(AActor::StaticClass(), TEXT("EInputKey"), TEXT("None"));
        GConfig = FConfigCacheIni::Factory();
        GConfig->Init(TEXT("Test.ini"), TEXT("TestUser.ini"), 0);
        GConfig->SetString(TEXT("Engine.Engine"), TEXT("Canvas"), TEXT("Engine.Canvas"));
        GConfig->SetString(TEXT("Engine.Engine"), TEXT("Input"), TEXT("Engine.Input"));
        UTestClient* Client = new (Package) UTestClient;
        Client->Brightness = 0.5f; // neutral brightness
        Client->Decals = 1;
        Viewport = new (Client) UTestViewport;
        Viewport->Actor = new (Package) APlayerPawn;
        Viewport->Actor->XLevel = Level;
        Viewport->Actor->ViewFov = 90;
        Viewport->Actor->ViewZoom = 10000;
        Viewport->Actor->RendMap = VIEW_Lit;
        Viewport->Actor->ShowFlags = SHOW_Backdrop | SHOW_Actors | SHOW_Realtime;
        Viewport->RenDev = new (Package) USoftwareRenderDevice;
        // Comes after Viewport and RenDev are set, because SetSize reaches the device through
        // them.
        SetSize(64, 48);
        Renderer = new (Package) UWorldRenderer;
    }
    ~FPictureTest() override
    {
        // A test may set RenDev to null, and then there is no device to shut down.
        if (Viewport->RenDev)
            Viewport->RenDev->Exit();
    }

    void SetSize(INT SizeX, INT SizeY) { Viewport->RenDev->Init(Viewport, SizeX, SizeY, 4, 0); }

    void DrawView(const FVector& From, const FRotator& Rotation, BYTE* HitData = nullptr,
                  INT* HitSize = nullptr)
    {
        // Set at each call, so that a plain DrawView after a Click turns hit testing off again.
        Viewport->HitTesting = HitData != nullptr;
        Viewport->RenDev->Lock(FPlane(0.5f), FPlane(0.f), FPlane(0.f), 0, HitData, HitSize);
        FSceneNode* Frame = Renderer->CreateMasterFrame(Viewport, From, Rotation, nullptr);
        Renderer->PreRenderFrame(Frame);
        Renderer->DrawWorld(Frame);
        Renderer->PostRenderFrame(Frame);
        Viewport->RenDev->Unlock(1);
        Renderer->FinishMasterFrame();
    }
    // Returns the hit proxies under a pixel, the outermost first.
    template<class T>
    TArray<T*> Click(const FVector& From, const FRotator& Rotation, INT X, INT Y)
    {
        // The returned pointers lead into this static buffer, so they outlive the call, but the
        // next Click with the same T overwrites what they point to.
        static BYTE HitData[1024];
        // Goes in as the capacity of the buffer; after drawing, the loop below takes it as the
        // number of bytes in use.
        INT HitSize = sizeof(HitData);
        Viewport->HitX = X;
        Viewport->HitY = Y;
        // A region of 1 x 1 pixel limits the hits to the clicked one.
        Viewport->HitXL = Viewport->HitYL = 1;
        DrawView(From, Rotation, HitData, &HitSize);
        TArray<T*> Result;
        // The records lie back to back, and each one's Size leads to the next. With sizes 24 and
        // 32, HitSize is 56, and Position goes 0, 24, 56 and stops. This relies on every Size
        // being above 0.
        for (INT Position = 0; Position < HitSize; Position += Result.Last()->Size)
            Result.AddItem(reinterpret_cast<T*>(HitData + Position));
        return Result;
    }
    DWORD GetPixel(INT X, INT Y) const
    {
        // Pixels take 4 bytes each and are stored row by row: in a width of 64, X = 3 and Y = 2
        // give index 131. The mask drops the top byte, so expected values need only 24 bits.
        return reinterpret_cast<const DWORD*>(Viewport->ScreenPointer)[Y * Viewport->SizeX + X] & 0xFFFFFF;
    }

    UTexture* MakePlainTexture(DWORD Color)
    {
        UTexture* Texture = new (Package) UTexture;
        Texture->Palette = new (Package) UPalette;
        Texture->Palette->Colors.Add(UPalette::ColorCount);
        // With all entries equal, the texture has one colour whatever indices its texels hold.
        // 0xFF8000 is split into 255, 128 and 0.
        for (FColor& Entry : Texture->Palette->Colors)
            Entry = FColor(BYTE(Color >> 16), BYTE(Color >> 8), BYTE(Color), 255);
        Texture->Init(8, 8);
        return Texture;
    }

    ULevel* Level;
    UTestViewport* Viewport;
    UWorldRenderer* Renderer;
};
