// Loading and saving bitmaps, and drawing into them.

#include <QImage>
#include <QWidget>
#include <gmock/gmock.h>
#include "KvUser.h"
#include "KvWindowFixture.h"

using testing::ElementsAre;

namespace
{
constexpr DWORD White = MakeColor(255, 255, 255), Red = MakeColor(255, 0, 0), Blue = MakeColor(0, 0, 255);

class FPaintTest : public FWindowTest
{
protected:
    // Saves a bitmap to a file, and loads the file with another library.
    QImage Save(const CBitmap& Bitmap) const
    {
        // Each call overwrites the same a.bmp and returns an image that is already in memory. A
        // failed save is recorded here, but the test goes on.
        EXPECT_TRUE(Bitmap.SaveFile(*appFromHostPath(Scratch / "a.bmp")));
        return QImage(QString::fromStdString(Scratch / "a.bmp")).convertToFormat(QImage::Format_RGB32);
    }
    static INT Count(const QImage& Image, DWORD Color)
    {
        INT Result = 0;
        for (INT Y = 0; Y < Image.height(); Y++)
            for (INT X = 0; X < Image.width(); X++)
                Result += Image.pixel(X, Y) == ToRgb(Color);
        return Result;
    }
    // Red is in the lowest byte, so 0x3A3ED6 becomes red 214, green 62, blue 58. The pixel arrays
    // in the tests have red in bits 16 to 23 instead, which is why the pixel 0xFF0000 is compared
    // with Red.
    static QRgb ToRgb(DWORD Color) { return qRgb(Color & 0xFF, Color >> 8 & 0xFF, Color >> 16); }
};
} // namespace

TEST_F(FPaintTest, EnlargedPicturesAreSmooth)
{
    Run(
        [&]
        {
            CBitmap Bitmap;
            Bitmap.Create(16, 8);
            constexpr DWORD BlackAndWhite[] = {0, 0xFFFFFF};
            // The two pixels, stretched to sixteen columns, have their centres at 4 and 12. Linear
            // blending gives column 8, whose centre is 8.5, about 255 * 4.5 / 8 = 143, which is
            // within 20 of 128. Repeating the nearest pixel would give 0 or 255.
            FPainter(Bitmap).DrawPixels({0, 0, 16, 8}, BlackAndWhite, 2, 1);
            const QImage Image = Save(Bitmap);
            EXPECT_EQ(qGray(Image.pixel(0, 4)), 0);
            EXPECT_NEAR(qGray(Image.pixel(8, 4)), 128, 20);
            EXPECT_EQ(qGray(Image.pixel(15, 4)), 255);
        });
}

TEST_F(FPaintTest, LinesHaveTheirWidth)
{
    Run(
        [&]
        {
            for (INT Width = 1; Width <= 4; Width++)
            {
                CBitmap Bitmap;
                Bitmap.Create(30, 30);
                Bitmap.Clear(White);
                {
                    const FWindowPoint Corner[] = {{5, 5}, {20, 5}, {20, 20}};
                    FPainter Painter(Bitmap);
                    Painter.DrawPolyline(Corner, Red, Width);
                    Painter.DrawBox({2, 10, 10, 10}, Blue, Width);
                }
                const QImage Image = Save(Bitmap);
                // Counts the colored pixels in a strip that crosses one line at a right angle, so
                // the count is the thickness of that line. The strips are short enough to miss the
                // opposite side of the box: columns 0 to 6 meet its left side, while the right one
                // is near column 11.
                const auto Across = [&](INT X, INT Y, INT XL, INT YL, DWORD Color)
                { return Count(Image.copy(X, Y, XL, YL), Color); };
                EXPECT_EQ(Across(12, 0, 1, 10, Red), Width);
                EXPECT_EQ(Across(12, 12, 18, 1, Red), Width);
                EXPECT_EQ(Across(6, 7, 1, 8, Blue), Width);
                EXPECT_EQ(Across(0, 15, 7, 1, Blue), Width);
                EXPECT_EQ(Image.pixel(7, 15), ToRgb(White)) << "a box is only its border";
            }
        });
}

TEST_F(FPaintTest, PicturesAreMadeOfPixelsPartsAndTiles)
{
    Run(
        [&]
        {
            // A bitmap of 2 x 2 pixels, of which DrawBitmapPart draws one at a time
            const DWORD Pixels[] = {0x112233, 0xFF0000, 0x0000FF, 0xFFFFFF};
            CBitmap Strip, Bitmap;
            ASSERT_TRUE(Strip.Create(2, 2, Pixels));
            EXPECT_EQ(Save(Strip).pixel(0, 0), qRgb(0x11, 0x22, 0x33));
            ASSERT_TRUE(Bitmap.LoadFile(*appFromHostPath(Scratch / "a.bmp")));
            EXPECT_EQ(Save(Bitmap), Save(Strip));

            Bitmap.Create(8, 6);
            {
                FPainter Painter(Bitmap);
                Painter.DrawBitmapPart(0, 0, Strip, {1, 0, 1, 1});
                Painter.DrawBitmapPart(1, 0, Strip, {0, 1, 1, 1});
                // The tiles start at (1, 1), not at the corner of the bitmap. Five columns hold
                // two tiles and half of a third. Pixel (5, 4) is 4 right and 3 down from the
                // start, which is pixel (0, 1) of Strip: blue.
                Painter.DrawTiles({1, 1, 5, 4}, Strip);
                Painter.DrawBitmap({6, 0, 2, 6}, Strip);
            }
            const QImage Image = Save(Bitmap);
            EXPECT_EQ(Image.pixel(0, 0), ToRgb(Red));
            EXPECT_EQ(Image.pixel(1, 0), ToRgb(Blue));
            EXPECT_EQ(Image.copy(1, 1, 2, 2), Save(Strip));
            EXPECT_EQ(Image.copy(3, 3, 2, 2), Save(Strip));
            EXPECT_EQ(Image.pixel(5, 4), ToRgb(Blue)) << "the last tile is cut";
            EXPECT_EQ(Image.pixel(7, 2), ToRgb(Red));
            EXPECT_EQ(Image.pixel(7, 3), ToRgb(White));

            WriteFile("no.bmp", "BM and nothing else");
            EXPECT_FALSE(Bitmap.LoadFile(*appFromHostPath(Scratch / "no.bmp")));
            // A failed load leaves no picture, although Bitmap had one of 8 x 6 pixels before.
            EXPECT_FALSE(Bitmap);
            EXPECT_FALSE(Strip.SaveFile(*appFromHostPath(Scratch / "missing" / "a.bmp")));
        });
}

namespace
{
// A drawing is 24 units wide and fills a cell of 8 pixels, so the 12 units of "corner" become 4
// pixels. A name after @ inserts another drawing, and later parts cover earlier ones.
constexpr FDrawing Drawings[] = {
    {"whole", "+r R 0 0 24 24"}, {"corner", "+b R 0 0 12 12"}, {"both", "@ whole @ corner"}};
// Number 7 has cells of 8 x 8 pixels: "whole" and "corner" in the upper row, an empty cell and
// "both" in the lower one. WPicture therefore draws 16 x 16 pixels of it.
constexpr FNumberedPicture Pictures[] = {{7, 8, 8, "whole corner | - both"}};
const FProgramTables Tables({.Pictures = Pictures, .Drawings = Drawings});

class WPicture : public WWindow
{
    KV_WINDOW_CLASS(WPicture, "WindowTest")
public:
    void OnPaint() override
    {
        FPainter Painter(*this);
        Painter.Fill(GetClientRect(), White);
        Painter.DrawBitmapPart(4, 4, LoadPicture(7), {0, 0, 16, 16});
    }
};
} // namespace

TEST_F(FPaintTest, NumberedPicturesAreDrawnFromWords)
{
    Run(
        []
        {
            WPicture Window;
            Window.PerformCreateWindowEx(TEXT(""), WS_Visible | WS_Opaque, 0, 0, 24, 24);
            PumpMessages();
            const QImage Image = QApplication::allWidgets().front()->grab().toImage();
            constexpr DWORD DrawnRed = MakeColor(214, 62, 58), DrawnBlue = MakeColor(48, 120, 210);
            const auto CountAt = [&](INT X, INT Y, DWORD Color)
            { return Count(Image.copy(X, Y, 8, 8), Color); };
            EXPECT_EQ(CountAt(4, 4, DrawnRed), 64);
            // The corner covers 4 x 4 pixels of its cell, which makes 16. In the cell below, the
            // same square lies over red and leaves 64 - 16 = 48.
            EXPECT_EQ(CountAt(12, 4, DrawnBlue), 16);
            EXPECT_EQ(CountAt(4, 12, White), 64);
            EXPECT_EQ(CountAt(12, 12, DrawnRed), 48);
        });
}
