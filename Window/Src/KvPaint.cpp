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

void FPainter::DrawPixels(const FWindowRect& Rect, const void* Pixels, INT SizeX, INT SizeY)
{
    const QImage Image(static_cast<const uchar*>(Pixels), SizeX, SizeY, SizeX * 4, QImage::Format_RGB32);
    AsPainter(Painter)->drawImage(ToNativeRect(Rect), Image);
}
