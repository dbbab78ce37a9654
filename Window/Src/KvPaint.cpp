/*
 * Keeps pictures in memory as QImage objects and paints on them or on windows through QPainter.
 * Loading and creating both end in MakeBitmap, so a bitmap holds either a usable image or none,
 * and the other functions test for that before they touch pixels. A painter object owns one
 * QPainter from its constructor to its destructor, and its drawing calls convert rectangles,
 * colors and texts to Qt's types first.
 */
#include <QBuffer>
#include <QImage>
#include <QPainter>
#include "KvNative.h"

// Functions that load, create and save bitmaps

CBitmap FNative::MakeBitmap(QImage&& Image)
{
    CBitmap Result;
    // A null QImage, from undecodable data or a refused size, leaves the pointer empty, so testing
    // Image is enough to know that there are pixels.
    if (!Image.isNull())
        Result.Image = std::make_shared<QImage>(std::move(Image));
    return Result;
}

static QImage* GetImage(const CBitmap& Bitmap)
{
    return const_cast<QImage*>(FNative::Get(Bitmap));
}

UBOOL CBitmap::LoadFile(const TCHAR* Filename)
{
    guard(CBitmap::LoadFile);
    Destroy();
    FArchive* Reader = GFileManager->CreateFileReader(Filename);
    if (!Reader)
        return 0;
    // The array gets its full size first, because Serialize writes straight into its memory.
    QByteArray Data(Reader->TotalSize(), 0);
    Reader->Serialize(Data.data(), INT(Data.size()));
    delete Reader;
    *this = FNative::MakeBitmap(QImage::fromData(Data));
    return bool(Image);
    unguard;
}

UBOOL CBitmap::Create(INT XL, INT YL)
{
    *this = FNative::MakeBitmap(XL > 0 && YL > 0 ? QImage(XL, YL, QImage::Format_RGB32) : QImage());
    // QImage leaves new pixels uninitialized, so they are filled here. Without an image this does
    // nothing.
    Clear();
    return bool(Image);
}

UBOOL CBitmap::Create(INT XL, INT YL, const void* Pixels)
{
    // The source rows follow each other without padding: with XL = 3, row 2 starts at DWORD 6. The
    // cast to size_t keeps this product from overflowing an INT in large pictures.
    if (Create(XL, YL))
        for (INT Y = 0; Y < YL; Y++)
            std::memcpy(GetImage(*this)->scanLine(Y), static_cast<const DWORD*>(Pixels) + size_t(Y) * XL,
                        XL * sizeof(DWORD));
    return bool(Image);
}

UBOOL CBitmap::SaveFile(const TCHAR* Filename) const
{
    guard(CBitmap::SaveFile);
    QBuffer Buffer;
    // RGB888 has no fourth byte per pixel, so the BMP is written with 24 bits.
    if (!Image || !GetImage(*this)->convertToFormat(QImage::Format_RGB888).save(&Buffer, "BMP"))
        return 0;
    TArray<BYTE> Data;
    Data.Add(INT(Buffer.size()));
    std::memcpy(Data.GetData(), Buffer.data().constData(), Buffer.size());
    return appSaveArrayToFile(Data, Filename);
    unguard;
}

void CBitmap::Clear(DWORD Color)
{
    if (Image)
        GetImage(*this)->fill(ToNativeColor(Color));
}

INT CBitmap::GetWidth() const
{
    return Image ? FNative::Get(*this)->width() : 0;
}

INT CBitmap::GetHeight() const
{
    return Image ? FNative::Get(*this)->height() : 0;
}

// Functions that draw in windows and bitmaps

static QRect ToNativeRect(const FWindowRect& Rect)
{
    return QRect(Rect.X, Rect.Y, Rect.XL, Rect.YL);
}

static QPainter* AsPainter(void* Painter)
{
    return static_cast<QPainter*>(Painter);
}

static QPainter* SetPen(void* Painter, DWORD Color, INT Width)
{
    // Square caps extend a line by half its width at both ends, so separately drawn lines that
    // meet at a corner leave no notch.
    AsPainter(Painter)->setPen(
        QPen(ToNativeColor(Color), Width, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
    return AsPainter(Painter);
}

FPainter::FPainter(WWindow& Window) : Painter(new QPainter(FNative::Get(Window))) {}

// An empty bitmap gets a QPainter without a device, on which Qt ignores drawing calls.
FPainter::FPainter(CBitmap& Bitmap) : Painter(Bitmap ? new QPainter(GetImage(Bitmap)) : new QPainter) {}

FPainter::~FPainter()
{
    delete AsPainter(Painter);
}

void FPainter::Fill(const FWindowRect& Rect, DWORD Color)
{
    AsPainter(Painter)->fillRect(ToNativeRect(Rect), ToNativeColor(Color));
}

void FPainter::DrawLine(INT X1, INT Y1, INT X2, INT Y2, DWORD Color, INT Width)
{
    SetPen(Painter, Color, Width)->drawLine(X1, Y1, X2, Y2);
}

void FPainter::DrawPolyline(std::span<const FWindowPoint> Points, DWORD Color, INT Width)
{
    std::vector<QPoint> Corners;
    for (const FWindowPoint& Point : Points)
        Corners.emplace_back(Point.X, Point.Y);
    SetPen(Painter, Color, Width)->drawPolyline(Corners.data(), int(Corners.size()));
}

void FPainter::DrawBox(const FWindowRect& Rect, DWORD Color, INT Width)
{
    SetPen(Painter, Color, Width)->setBrush(Qt::NoBrush);
    // An outline one pixel wide covers one pixel more than the size passed to drawRect. With X =
    // 10 and XL = 5, passing 4 covers columns 10 to 14.
    AsPainter(Painter)->drawRect(Rect.X, Rect.Y, Rect.XL - 1, Rect.YL - 1);
}

void FPainter::DrawEdge(const FWindowRect& Rect, UBOOL Raised)
{
    const DWORD Light = MakeColor(176, 176, 176), Dark = MakeColor(88, 88, 88);
    const INT Right = Rect.X + Rect.XL - 1, Bottom = Rect.Y + Rect.YL - 1;
    DrawLine(Rect.X, Rect.Y, Right, Rect.Y, Raised ? Light : Dark);
    DrawLine(Rect.X, Rect.Y, Rect.X, Bottom, Raised ? Light : Dark);
    // Drawn after the top and left lines, so the bottom left and top right corners take the color
    // of the lower and right edges.
    DrawLine(Rect.X, Bottom, Right, Bottom, Raised ? Dark : Light);
    DrawLine(Right, Rect.Y, Right, Bottom, Raised ? Dark : Light);
}

void FPainter::DrawText(const FWindowRect& Rect, const TCHAR* Text, DWORD Color)
{
    SetPen(Painter, Color, 1)
        ->drawText(ToNativeRect(Rect), Qt::AlignVCenter | Qt::TextSingleLine, ToNativeText(Text));
}

void FPainter::DrawBitmap(const FWindowRect& Rect, const CBitmap& Bitmap)
{
    if (Bitmap)
        AsPainter(Painter)->drawImage(ToNativeRect(Rect), *FNative::Get(Bitmap));
}

void FPainter::DrawBitmapPart(INT X, INT Y, const CBitmap& Bitmap, const FWindowRect& Part)
{
    if (Bitmap)
        AsPainter(Painter)->drawImage(QPoint(X, Y), *FNative::Get(Bitmap), ToNativeRect(Part));
}

void FPainter::DrawTiles(const FWindowRect& Rect, const CBitmap& Bitmap)
{
    if (!Bitmap)
        return;
    QBrush Tiles(*FNative::Get(Bitmap));
    // A brush pattern starts at the painter's origin, not at the rectangle. With tiles 16 pixels
    // wide and Rect.X = 30, the first column would otherwise come from column 14 of the tile.
    Tiles.setTransform(QTransform::fromTranslate(Rect.X, Rect.Y));
    AsPainter(Painter)->fillRect(ToNativeRect(Rect), Tiles);
}

void FPainter::DrawPixels(const FWindowRect& Rect, const void* Pixels, INT SizeX, INT SizeY)
{
    // This QImage uses the caller's memory without copying it, so Pixels must stay valid until
    // drawImage returns. Rows are packed at 4 bytes per pixel.
    const QImage Image(static_cast<const uchar*>(Pixels), SizeX, SizeY, SizeX * 4, QImage::Format_RGB32);
    AsPainter(Painter)->setRenderHint(QPainter::SmoothPixmapTransform); // for enlarged pictures
    AsPainter(Painter)->drawImage(ToNativeRect(Rect), Image);
}
