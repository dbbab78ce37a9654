#include "KvGestureFile.h"

#include <bit>
#include <cmath>
#include <cstdint>
#include <cstring>

static_assert(std::endian::native == std::endian::little);

static constexpr std::string_view Magic = "VTGF";

template<class T>
static void Put(std::string& File, T Value)
{
    File.append(reinterpret_cast<const char*>(&Value), sizeof Value);
}

template<class T>
static T Take(std::string_view& File)
{
    T Value;
    std::memcpy(&Value, File.data(), sizeof Value);
    File.remove_prefix(sizeof Value);
    return Value;
}

std::string WriteGesture(const GesturePointList& Points, const GestureCells& Cells)
{
    std::string File(Magic);
    Put(File, static_cast<std::uint16_t>(Points.Num()));
    for (const GesturePoint& Point : Points)
    {
        Put(File, Point.X);
        Put(File, Point.Y);
    }
    for (std::size_t i = 0; i < MaxTemplateCells; i++)
        Put(File, static_cast<std::uint16_t>(i < Cells.size() ? Cells[i] - '0' : 0));
    return File;
}

// Reads a coordinate from the front of File. The template of an exactly horizontal or vertical line can
// contain infinite or invalid coordinates: the line's height or width is 0, and its coordinates were divided
// by that. Replaces positive infinity by 1, and negative infinity and invalid numbers by 0.
static float TakeCoordinate(std::string_view& File)
{
    const float Value = Take<float>(File);
    if (std::isfinite(Value))
        return Value;
    return Value > 0 ? 1.0f : 0.0f;
}

std::optional<GesturePointList> ReadGesturePoints(std::string_view& File)
{
    if (!File.starts_with(Magic))
        return {};
    File.remove_prefix(Magic.size());

    if (File.size() < sizeof(std::uint16_t))
        return {};
    const std::size_t Count = Take<std::uint16_t>(File);
    if (File.size() < Count * sizeof(GesturePoint))
        return {};

    GesturePointList Points;
    for (std::size_t i = 0; i < Count; i++)
    {
        const float X = TakeCoordinate(File);
        const float Y = TakeCoordinate(File);
        Points.Add({X, Y});
    }
    return Points;
}

std::optional<GestureCells> ReadGestureCells(std::string_view& File)
{
    if (File.size() < MaxTemplateCells * sizeof(std::uint16_t))
        return {};

    GestureCells Cells;
    for (int i = 0; i < MaxTemplateCells; i++)
    {
        const int Cell = Take<std::uint16_t>(File);
        if (Cell < 1 || Cell > 9)
            break;
        Cells += static_cast<char>('0' + Cell);
    }
    return Cells;
}
