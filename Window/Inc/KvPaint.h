#pragma once
// Pictures, and drawing in windows. A colour has red in its lowest byte.

#include <memory>
#include "KvWindow.h"

constexpr DWORD MakeColor(BYTE R, BYTE G, BYTE B)
{
    return R | DWORD(G) << 8 | DWORD(B) << 16;
}

// A picture in memory. Copies share it.
class WINDOW_API CBitmap
{
public:
    UBOOL LoadFile(const TCHAR* Filename); // an empty one is left where that fails
    void Destroy() { Image.reset(); }

    explicit operator bool() const { return bool(Image); }
    INT GetWidth() const;
    INT GetHeight() const;

private:
    friend struct FNative;
    std::shared_ptr<void> Image; // the toolkit's
};

// Draws in a window, while its OnPaint runs.
class WINDOW_API FPainter
{
public:
    explicit FPainter(WWindow& Window);
    ~FPainter();
    FPainter(const FPainter&) = delete;
    FPainter& operator=(const FPainter&) = delete;

    void Fill(const FWindowRect& Rect, DWORD Color);
    void DrawBitmap(const FWindowRect& Rect, const CBitmap& Bitmap); // stretched

    void DrawBitmapPart(INT X, INT Y, const CBitmap& Bitmap, const FWindowRect& Part); // at its own size
    void DrawLine(INT X1, INT Y1, INT X2, INT Y2, DWORD Color);
    void DrawText(const FWindowRect& Rect, const TCHAR* Text, DWORD Color); // one line, in the middle of the height
    void DrawEdge(const FWindowRect& Rect, UBOOL Raised);

    // Rows of 32 bits a pixel, blue first, stretched
    void DrawPixels(const FWindowRect& Rect, const void* Pixels, INT SizeX, INT SizeY);

private:
    void* Painter;
};
