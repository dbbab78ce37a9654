#pragma once
// Pictures, and drawing in windows and pictures. A colour has red in its lowest byte.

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
    // Each of these leaves an empty one where it fails.
    UBOOL LoadFile(const TCHAR* Filename);
    UBOOL Create(INT XL, INT YL);                     // black
    UBOOL Create(INT XL, INT YL, const void* Pixels); // rows of 32 bits a pixel, blue first

    UBOOL SaveFile(const TCHAR* Filename) const; // as BMP
    void Clear(DWORD Color = 0);
    void Destroy() { Image.reset(); }

    explicit operator bool() const { return bool(Image); }
    INT GetWidth() const;
    INT GetHeight() const;

private:
    friend struct FNative;
    std::shared_ptr<void> Image; // the toolkit's
};

// Draws in a window, while its OnPaint runs, or in a picture. Lines are 1 to 4 pixels wide.
class WINDOW_API FPainter
{
public:
    explicit FPainter(WWindow& Window);
    explicit FPainter(CBitmap& Bitmap);
    ~FPainter();
    FPainter(const FPainter&) = delete;
    FPainter& operator=(const FPainter&) = delete;

    // Lines and areas
    void Fill(const FWindowRect& Rect, DWORD Color);
    void DrawLine(INT X1, INT Y1, INT X2, INT Y2, DWORD Color, INT Width = 1);
    void DrawPolyline(std::span<const FWindowPoint> Points, DWORD Color, INT Width = 1);
    void DrawBox(const FWindowRect& Rect, DWORD Color, INT Width = 1); // only its border
    void DrawEdge(const FWindowRect& Rect, UBOOL Raised);
    void DrawText(const FWindowRect& Rect, const TCHAR* Text,
                  DWORD Color); // one line, in the middle of the height

    // Pictures
    void DrawBitmap(const FWindowRect& Rect, const CBitmap& Bitmap);                   // stretched
    void DrawBitmapPart(INT X, INT Y, const CBitmap& Bitmap, const FWindowRect& Part); // at its own size
    void DrawCell(INT X, INT Y, const CBitmap& Strip, INT Cell, INT CellXL, INT CellYL,
                  INT Row = 0); // of a strip
    void DrawTiles(const FWindowRect& Rect,
                   const CBitmap& Bitmap); // as often as it fits, from the upper left corner

    // Rows of 32 bits a pixel, blue first, stretched
    void DrawPixels(const FWindowRect& Rect, const void* Pixels, INT SizeX, INT SizeY);

private:
    void* Painter;
};
