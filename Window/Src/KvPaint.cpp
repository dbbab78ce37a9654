#include <QImage>
#include <QPainter>
#include "KvNative.h"

// Pictures

UBOOL CBitmap::LoadFile(const TCHAR* Filename)
{
    guard(CBitmap::LoadFile);
    Destroy();
    FArchive* Reader = GFileManager->CreateFileReader(Filename);
    if (!Reader)
        return 0;
    QByteArray Data(Reader->TotalSize(), 0);
    Reader->Serialize(Data.data(), INT(Data.size()));
    delete Reader;
    const auto Loaded = std::make_shared<QImage>(QImage::fromData(Data));
    if (!Loaded->isNull())
        Image = Loaded;
    return bool(Image);
    unguard;
}

INT CBitmap::GetWidth() const
{
    return Image ? FNative::Get(*this)->width() : 0;
}

INT CBitmap::GetHeight() const
{
    return Image ? FNative::Get(*this)->height() : 0;
}

// Painting

static QRect ToNativeRect(const FWindowRect& Rect)
{
    return QRect(Rect.X, Rect.Y, Rect.XL, Rect.YL);
}

static QPainter* AsPainter(void* Painter)
{
    return static_cast<QPainter*>(Painter);
}

FPainter::FPainter(WWindow& Window) : Painter(new QPainter(FNative::Get(Window))) {}

FPainter::~FPainter()
{
    delete AsPainter(Painter);
}

void FPainter::Fill(const FWindowRect& Rect, DWORD Color)
{
    AsPainter(Painter)->fillRect(ToNativeRect(Rect), ToNativeColor(Color));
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

void FPainter::DrawLine(INT X1, INT Y1, INT X2, INT Y2, DWORD Color)
{
    AsPainter(Painter)->setPen(ToNativeColor(Color));
    AsPainter(Painter)->drawLine(X1, Y1, X2, Y2);
}

void FPainter::DrawText(const FWindowRect& Rect, const TCHAR* Text, DWORD Color)
{
    AsPainter(Painter)->setPen(ToNativeColor(Color));
    AsPainter(Painter)->drawText(ToNativeRect(Rect), Qt::AlignVCenter | Qt::TextSingleLine, ToNativeText(Text));
}

void FPainter::DrawEdge(const FWindowRect& Rect, UBOOL Raised)
{
    const DWORD Light = MakeColor(176, 176, 176), Dark = MakeColor(88, 88, 88);
    const INT Right = Rect.X + Rect.XL - 1, Bottom = Rect.Y + Rect.YL - 1;
    DrawLine(Rect.X, Rect.Y, Right, Rect.Y, Raised ? Light : Dark);
    DrawLine(Rect.X, Rect.Y, Rect.X, Bottom, Raised ? Light : Dark);
    DrawLine(Rect.X, Bottom, Right, Bottom, Raised ? Dark : Light);
    DrawLine(Right, Rect.Y, Right, Bottom, Raised ? Dark : Light);
}

void FPainter::DrawPixels(const FWindowRect& Rect, const void* Pixels, INT SizeX, INT SizeY)
{
    const QImage Image(static_cast<const uchar*>(Pixels), SizeX, SizeY, SizeX * 4, QImage::Format_RGB32);
    AsPainter(Painter)->drawImage(ToNativeRect(Rect), Image);
}
