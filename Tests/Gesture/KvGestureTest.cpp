/*
 * Checks how gesture templates are read from bytes, turned into lines and scored. The file tests
 * build templates in memory and read the points first, then the cells, from one shared view. The
 * score test needs no file: it expands a template's cells for a level and compares them with the
 * drawn ones.
 */
#include "KvGestureFile.h"
#include "KvGestureScore.h"
#include "KvTemplateFile.h"

#include <gmock/gmock.h>

#include <limits>

using testing::ElementsAre;

// A cell list ends at the first value outside 1 to 9, so 3, 10, 2 gives "3", but all 32 values
// must be present: 31 fail.
TEST(GestureFile, ReadsWholeTemplatesOnly)
{
    const std::vector<std::uint16_t> NoCells = Padded({});
    const struct
    {
        const char* What;
        std::string File;
        int Points; // expected number of points; -1 if reading the points must fail
        // The cells of a 3 x 3 grid that the template's gesture crosses, as digits from 1 to 9. Null if
        // reading the points or the cells from File must fail.
        const char* Cells;
    } Cases[] = {
        {"two points", TemplateFile(2, {0, 0, 1, 1}, Padded({1, 5, 9})), 2, "159"},
        {"no points, all cells used", TemplateFile(0, {}, std::vector<std::uint16_t>(32, 4)), 0,
         "44444444444444444444444444444444"},
        {"more points than a list holds", TemplateFile(200, std::vector<float>(400), Padded({7})), 127, "7"},
        {"cells that are none", TemplateFile(0, {}, Padded({3, 10, 2})), 0, "3"},
        {"a foreign file", "VTGX" + TemplateFile(0, {}, NoCells).substr(4), -1, nullptr},
        {"an empty file", "", -1, nullptr},
        {"no count", "VTGF\x01", -1, nullptr},
        {"a count beyond the file", TemplateFile(65535, {0, 0, 1, 1}, NoCells), -1, nullptr},
        {"cells cut short", TemplateFile(1, {0, 0}, std::vector<std::uint16_t>(31, 4)), 1, nullptr},
    };
    for (const auto& Case : Cases)
    {
        SCOPED_TRACE(Case.What);
        // Reading the points moves this view past them, so the cells must be read second. With 200
        // points only 127 are kept, yet the cell 7 after them is still found.
        std::string_view Rest = Case.File;
        const auto Points = ReadGesturePoints(Rest);
        EXPECT_EQ(Points ? Points->Num() : -1, Case.Points);
        const auto Cells = Points ? ReadGestureCells(Rest) : std::nullopt;
        EXPECT_EQ(Cells, Case.Cells ? std::optional<GestureCells>(Case.Cells) : std::nullopt);
    }
}

// Not a number and minus infinity become 0, and infinity becomes 300, the far edge. Huge finite
// values stay outside the area.
TEST(GestureFile, DrawsWildCoordinatesInBounds)
{
    constexpr float Infinity = std::numeric_limits<float>::infinity();
    constexpr float NotANumber = std::numeric_limits<float>::quiet_NaN();
    const std::string File =
        TemplateFile(4, {NotANumber, Infinity, -Infinity, 0.5f, 1e30f, -1e30f, 0.0999f, 1}, Padded({}));
    std::string_view Rest = File;
    const std::vector<GestureLine> Lines = GestureLines(*ReadGesturePoints(Rest));
    ASSERT_EQ(Lines.size(), 3u);
    EXPECT_THAT((std::array{Lines[0].X1, Lines[0].Y1, Lines[0].X2, Lines[0].Y2}),
                ElementsAre(0, 300, 0, 150));
    EXPECT_GT(Lines[1].X2, 300);
    EXPECT_LT(Lines[1].Y2, 0);
    // 0.0999 * 300 is 29.97, which is cut to 29, not rounded.
    EXPECT_THAT((std::array{Lines[2].X2, Lines[2].Y2}), ElementsAre(29, 300));
}

// Level 2 appends the way back and level 3 the way forward again, without repeating the turning
// cell: 123, 12321, 1232123. The percentage is correct spots / (correct spots + errors), so 5 and
// 1 give 83.33.
TEST(GestureScore, ComparesCellsAtEachLevel)
{
    const struct
    {
        const char* Template;
        int Level;
        const char* Drawn;
        const char* Result;
    } Cases[] = {
        {"123", 1, "1253", "Drawn:\t 1253\nExpected: 123\nErrors: 1\tCorrectSpots: 3\tPercentage: 75.00 %"},
        {"123", 1, "12", "Drawn:\t 12\nExpected: 123\nErrors: 1\tCorrectSpots: 1\tPercentage: 50.00 %"},
        {"123", 1, "156", "Drawn:\t 156\nExpected: 123\nErrors: 4\tCorrectSpots: 0\tPercentage: 0.00 %"},
        {"123", 2, "123214",
         "Drawn:\t 123214\nExpected: 12321\nErrors: 1\tCorrectSpots: 5\tPercentage: 83.33 %"},
        {"123", 3, "1232123",
         "Drawn:\t 1232123\nExpected: 1232123\nErrors: 0\tCorrectSpots: 7\tPercentage: 100.00 %"},
        {"5", 3, "5", "Drawn:\t 5\nExpected: 5\nErrors: 0\tCorrectSpots: 1\tPercentage: 100.00 %"},
        {"", 3, "12", "Drawn:\t 12\nExpected: \nErrors: 2\tCorrectSpots: 0\tPercentage: 0.00 %"},
    };
    for (const auto& Case : Cases)
        EXPECT_EQ(DescribeScore(Case.Drawn, ExpectedCells(Case.Template, Case.Level)), Case.Result);
}
