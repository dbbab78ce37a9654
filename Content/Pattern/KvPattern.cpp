// Computes the patterns in procedural pictures: noise, colour ramps and masonry.

#include "KvPattern.h"

// The colours split the range into Colors.size() - 1 equal stretches, so the list needs at least
// two. With three colours, Position 0.75 becomes 1.5: Index 1, and an even mix of the second and
// third.
FShade Ramp(FLOAT Position, std::initializer_list<DWORD> Colors)
{
    // The limit just under 1 keeps Index + 1 inside the list at the last colour.
    Position = std::clamp(Position, 0.f, 0.9999f) * FLOAT(Colors.size() - 1);
    const INT Index = INT(Position);
    return Mix(FShade::Hex(Colors.begin()[Index]), FShade::Hex(Colors.begin()[Index + 1]), Position - Index);
}

FLOAT Hash(INT X, INT Y, INT Seed)
{
    // Unsigned arithmetic wraps round, so negative coordinates and overflow are well defined.
    DWORD Value = DWORD(X) * 374761393u + DWORD(Y) * 668265263u + DWORD(Seed) * 2246822519u;
    Value = (Value ^ (Value >> 13)) * 1274126177u;
    // 24 bits fit a FLOAT exactly, and both 0 and 1 can occur.
    return FLOAT((Value ^ (Value >> 16)) & 0xFFFFFF) / 0xFFFFFF;
}

// One octave of value noise: interpolates smoothly between random values at the corners of a grid, which
// repeats after Period cells.
static FLOAT Octave(FLOAT X, FLOAT Y, INT Period, INT Seed)
{
    const INT Column = INT(std::floor(X)), Row = INT(std::floor(Y));
    const auto Ease = [](FLOAT T) { return T * T * (3 - 2 * T); };
    const FLOAT A = Ease(X - Column), B = Ease(Y - Row);
    // The second % brings negative cells into the period: with Period 4, cell -1 gives -1, then 3.
    const auto At = [&](INT P, INT Q)
    { return Hash((P % Period + Period) % Period, (Q % Period + Period) % Period, Seed); };
    return (At(Column, Row) * (1 - A) + At(Column + 1, Row) * A) * (1 - B) +
           (At(Column, Row + 1) * (1 - A) + At(Column + 1, Row + 1) * A) * B;
}

FLOAT Noise(FLOAT U, FLOAT V, INT Period, INT Seed, INT Octaves)
{
    FLOAT Sum = 0, Total = 0, Weight = 0.5f;
    for (INT i = 0; i < Octaves; i++)
    {
        // Coordinates grow with Period, so each octave still repeats after 1 in U and V.
        Sum += Weight * Octave(U * Period, V * Period, Period, Seed + i);
        Total += Weight;
        Weight *= 0.55f;
        Period *= 2;
    }
    // Dividing by the sum of the weights keeps the result from 0 to 1 for any number of octaves
    // from 1 up.
    return Sum / Total;
}

FLOAT GetJointDistance(FLOAT U, FLOAT V, INT Rows, INT Columns, FLOAT Shift, FLOAT Aspect, INT& Number)
{
    const FLOAT Y = V * Rows;
    const INT Row = INT(std::floor(Y));
    const FLOAT X = U * Columns + (Row & 1) * Shift;
    const INT Column = INT(std::floor(X));
    // Columns wrap round but rows don't. Row 2, column 3 gives 131; numbers stay distinct up to 64
    // columns.
    Number = Row * 64 + (Column % Columns + Columns) % Columns;
    const FLOAT A = X - Column, B = Y - Row;
    return std::min(std::min(A, 1 - A) * Aspect, std::min(B, 1 - B));
}
