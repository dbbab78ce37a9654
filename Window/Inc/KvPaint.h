#pragma once
// Bitmaps, and drawing in windows and bitmaps. The lowest byte of a colour is red.

#include <memory>
#include "KvWindow.h"

constexpr DWORD MakeColor(BYTE R, BYTE G, BYTE B)
{
    return R | DWORD(G) << 8 | DWORD(B) << 16;
}

// A bitmap in memory. Copies share the same pixels.
class WINDOW_API CBitmap
{
public:
    // On failure, these functions return 0 and leave an empty bitmap.
    UBOOL LoadFile(const TCHAR* Filename);
    UBOOL Create(INT XL, INT YL);                     // creates a black bitmap
    UBOOL Create(INT XL, INT YL, const void* Pixels); // copies pixels of 32 bits, blue first

    UBOOL SaveFile(const TCHAR* Filename) const; // writes a BMP file
    void Clear(DWORD Color = 0);
    void Destroy() { Image.reset(); }

    explicit operator bool() const { return bool(Image); }
    INT GetWidth() const;
    INT GetHeight() const;

private:
    friend struct FNative;
    std::shared_ptr<void> Image; // the bitmap's pixels, stored as a QImage
};

// Draws in a window during OnPaint, or in a bitmap. Lines can be 1 to 4 pixels wide.
class WINDOW_API FPainter
{
public:
    explicit FPainter(WWindow& Window);
    explicit FPainter(CBitmap& Bitmap);
    ~FPainter();
    FPainter(const FPainter&) = delete;
    FPainter& operator=(const FPainter&) = delete;

    // Functions that draw lines, areas and text
    void Fill(const FWindowRect& Rect, DWORD Color);
    void DrawLine(INT X1, INT Y1, INT X2, INT Y2, DWORD Color, INT Width = 1);
    void DrawPolyline(std::span<const FWindowPoint> Points, DWORD Color, INT Width = 1);
    void DrawBox(const FWindowRect& Rect, DWORD Color, INT Width = 1); // draws the outline of a rectangle
    void DrawEdge(const FWindowRect& Rect, UBOOL Raised);
    void DrawText(const FWindowRect& Rect, const TCHAR* Text,
                  DWORD Color); // draws a single line of text, vertically centred

    // Functions that draw bitmaps
    void DrawBitmap(const FWindowRect& Rect, const CBitmap& Bitmap); // stretches the bitmap to Rect
    // Draws a rectangular part of the bitmap at (X, Y), without scaling it.
    void DrawBitmapPart(INT X, INT Y, const CBitmap& Bitmap, const FWindowRect& Part);
    void DrawTiles(const FWindowRect& Rect,
                   const CBitmap& Bitmap); // fills Rect with copies of the bitmap

    // Draws raw pixels, 32 bits each, blue first, stretched to Rect
    void DrawPixels(const FWindowRect& Rect, const void* Pixels, INT SizeX, INT SizeY);

private:
    void* Painter;
};
