#pragma once
// The canvas, on which script draws texts and pictures.

#include "KvEngineTypes.h"
#include "Script/KvEvent.h"

struct FFontCharacter;
struct FSpanBuffer;

// Draws texts and pictures over a viewport's view. Script can use it only while the view is being drawn.
class ENGINE_API KV_RECORD UCanvas : public UObject
{
    KV_OBJECT_CLASS(UCanvas, UObject, 0)
public:
#define KV_MEMBERS "Members/KvCanvasMembers.h"
#include "Members/KvMembers.h"

    virtual void Init(UViewport* InViewport);
    virtual void Update(FSceneNode* Frame); // resets the canvas; called at the start of each frame

    // Draw part of a texture, a whole texture, or a repeated texture into a rectangle.
    virtual void DrawTile(UTexture* Texture, FLOAT X, FLOAT Y, FLOAT XL, FLOAT YL, FLOAT U, FLOAT V, FLOAT UL,
                          FLOAT VL, FSpanBuffer* Span, FLOAT Z, FPlane Color, FPlane Fog, DWORD PolyFlags);
    virtual void DrawIcon(UTexture* Texture, FLOAT ScreenX, FLOAT ScreenY, FLOAT XSize, FLOAT YSize,
                          FSpanBuffer* Span, FLOAT Z, FPlane Color, FPlane Fog, DWORD PolyFlags);
    virtual void DrawPattern(UTexture* Texture, FLOAT X, FLOAT Y, FLOAT XL, FLOAT YL, FLOAT Scale, FLOAT OrgX,
                             FLOAT OrgY, FSpanBuffer* Span, FLOAT Z, FPlane Color, FPlane Fog,
                             DWORD PolyFlags);

    // Measure or draw text, wrapped at the edge of the clipping region.
    template<class... T>
    void WrappedStrLenf(UFont* InFont, INT& XL, INT& YL, const TCHAR* Format, const T&... Args)
    {
        WrappedStrLen(InFont, XL, YL, *FString::Printf(Format, Args...));
    }
    template<class... T>
    void WrappedPrintf(UFont* InFont, UBOOL bCenter, const TCHAR* Format, const T&... Args)
    {
        WrappedPrintText(InFont, bCenter, *FString::Printf(Format, Args...));
    }
    virtual void WrappedStrLen(UFont* InFont, INT& XL, INT& YL, const TCHAR* Text);
    virtual void WrappedPrintText(UFont* InFont, UBOOL bCenter, const TCHAR* Text);

    virtual void SetClip(INT X, INT Y, INT XL, INT YL);

private:
    struct FLine;
    class FPages;

    FPlane GetColor() const;
    DWORD GetTileFlags() const;
    void DrawTileAtPen(UTexture* Texture, FLOAT XL, FLOAT YL, FLOAT U, FLOAT V, FLOAT UL, FLOAT VL);
    UFont* GetLocalFont(UFont* InFont) const;
    void WrappedPrint(ERenderStyle Style, INT& XL, INT& YL, UFont* InFont, UBOOL bCenter, const TCHAR* Text,
                      INT MaxChars);
    void MeasureText(const FString& Text, FLOAT& XL, FLOAT& YL);
    FLine FindLine(const UFont* InFont, const TCHAR* Text, INT Start) const;
    INT DrawString(DWORD PolyFlags, UFont* InFont, INT X, INT Y, const TCHAR* Text, INT Count, UBOOL bClip,
                   UBOOL bHotKey);
    void DrawCharacter(FTextureInfo& Page, const FFontCharacter& Character, INT Width, INT X, INT Y,
                       UBOOL bClip, const FPlane& Color, DWORD PolyFlags);
    void RenderActor(AActor* Actor, UBOOL bWireFrame, UBOOL bClearZ);
};
