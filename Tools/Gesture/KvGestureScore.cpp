#include "KvGestureScore.h"

#include <algorithm>
#include <charconv>

GestureCells ExpectedCells(const GestureCells& Template, int Level)
{
    GestureCells Expected = Template;
    if (Template.empty())
        return Expected;
    if (Level >= 2)
        Expected.append(Template.rbegin() + 1, Template.rend());
    if (Level >= 3)
        Expected.append(Template.begin() + 1, Template.end());
    return Expected;
}

// Compares the cells of the 3 x 3 grid that the user's stroke has crossed with the expected ones. Goes
// through the drawn cells in order, and always looks for the next expected cell. Skips drawn cells that don't
// match it. Each skipped cell is an error, and so is each expected cell that wasn't found.
//
// For example, "123" is expected. The stroke "1523" has one error, the skipped 5. The stroke "13" has three:
// after the 1, the function looks for a 2 and doesn't find it. So the drawn 3 is skipped, and the expected 2
// and 3 are missing.
GestureScore CompareCells(const GestureCells& Drawn, const GestureCells& Expected)
{
    std::size_t Matched = 0;
    for (char Cell : Drawn)
        if (Matched < Expected.size() && Cell == Expected[Matched])
            Matched++;

    const int Errors = static_cast<int>(Drawn.size() + Expected.size() - 2 * Matched);
    const int Length = static_cast<int>(Drawn.size());
    const int CorrectSpots = std::max(Length - Errors, 0);
    return {Errors, CorrectSpots, Length ? 100.0 * CorrectSpots / Length : 0.0};
}

// Formats a percentage with two decimals after a point, whatever the user's locale.
static std::string PercentageText(double Percentage)
{
    char Text[16];
    return {Text, std::to_chars(Text, std::end(Text), Percentage, std::chars_format::fixed, 2).ptr};
}

std::string DescribeScore(const GestureCells& Drawn, const GestureCells& Expected)
{
    const GestureScore Score = CompareCells(Drawn, Expected);
    return "Drawn:\t " + Drawn + "\nExpected: " + Expected + "\nErrors: " + std::to_string(Score.Errors) +
           "\tCorrectSpots: " + std::to_string(Score.CorrectSpots) +
           "\tPercentage: " + PercentageText(Score.Percentage) + " %";
}
