// The pictures of the game's textures, texel by texel. U points to the right, V down, both from 0 to 1.

#include "KvTexturePictures.h"

// ---- Walls, ground, sky and water --------------------------------------------------------------------------

static FShade Bricks(FLOAT U, FLOAT V, INT)
{
    INT Number;
    const FLOAT Wobble = 0.012f * (Noise(U, V, 8, 9, 3) - 0.5f);
    const FLOAT Joint = LinearStep(GetJointDistance(U + Wobble, V + Wobble, 8, 4, 0.5f, 2, Number), 0.09f);
    const FLOAT Grain = Noise(U, V, 8, 1);
    const FShade Stone = Ramp(0.25f + 0.5f * Grain + 0.3f * (Hash(Number, 3, 7) - 0.5f),
                              {0x3D3A36, 0x6A6258, 0x8F8473, 0xB0A48E});
    const FShade Wall = Mix(FShade::Hex(0x2C2A28) * (0.8f + 0.5f * Grain), Stone, Joint);
    const FLOAT Moss = LinearStep(Noise(U, V, 4, 31) - 0.58f, 0.12f);
    return Mix(Wall, FShade::Hex(0x47502F) * (0.6f + 0.8f * Grain), Moss * 0.55f);
}

static FShade Slabs(FLOAT U, FLOAT V, INT)
{
    INT Number;
    const FLOAT Wobble = 0.01f * (Noise(U, V, 8, 19, 3) - 0.5f);
    const FLOAT Joint = LinearStep(GetJointDistance(U + Wobble, V + Wobble, 3, 3, 0.37f, 1, Number), 0.045f);
    const FShade Stone = Ramp(0.2f + 0.5f * Noise(U, V, 8, 2) + 0.35f * (Hash(Number, 5, 11) - 0.5f),
                              {0x35332F, 0x5A554B, 0x7C7466, 0x99907E});
    return Mix(FShade::Hex(0x211F1D), Stone, Joint);
}

static FShade Stone(FLOAT U, FLOAT V, INT)
{
    INT Number;
    const FLOAT Joint = LinearStep(GetJointDistance(U, V, 4, 1, 0, 9, Number), 0.05f);
    return Mix(FShade::Hex(0x35322E), Ramp(0.2f + 0.65f * Noise(U, V, 8, 5), {0x4B4842, 0x7A7367, 0xA39A88}),
               0.35f + 0.65f * Joint);
}

static FShade Planks(FLOAT U, FLOAT V, INT)
{
    const INT Plank = INT(U * 6);
    const FLOAT Across = U * 6 - Plank, Joint = LinearStep(std::min(Across, 1 - Across), 0.05f);
    const FLOAT Grain = Noise(U, V * 0.125f + Hash(Plank, 1, 3), 16, 8);
    const FShade Wood =
        Ramp(0.15f + 0.6f * Grain + 0.3f * (Hash(Plank, 2, 5) - 0.5f), {0x2B1F16, 0x54402B, 0x7D6242});
    return Mix(FShade::Hex(0x14100C), Wood, 0.2f + 0.8f * Joint);
}

static FShade Earth(FLOAT U, FLOAT V, INT)
{
    return Ramp(0.6f * Noise(U, V, 8, 60) + 0.4f * Noise(U, V, 16, 61),
                {0x1F1A15, 0x40362A, 0x6B5B45, 0x85765E});
}

static FShade Iron(FLOAT U, FLOAT V, INT)
{
    const auto FromMiddle = [](FLOAT Position) { return std::abs(Position - std::floor(Position) - 0.5f); };
    const FLOAT Bar =
        std::max(LinearStep(0.22f - FromMiddle(U * 4), 0.08f), LinearStep(0.1f - FromMiddle(V * 2), 0.05f));
    if (Bar < 0.3f)
        return FShade::Hex(0xFF00FF); // magenta is transparent
    return Mix(FShade::Hex(0x0A0A0C), Ramp(0.2f + 0.6f * Noise(U, V, 8, 70), {0x2D2F33, 0x565A60, 0x8A6A50}),
               Bar);
}

static FShade Glass(FLOAT, FLOAT V, INT)
{
    return FShade::Hex(0x2B3550) * (0.6f + 0.6f * V);
}

static FShade Sky(FLOAT U, FLOAT V, INT)
{
    return Ramp(Noise(U, V, 4, 50, 6) * 1.5f - 0.25f, {0x141A2C, 0x2B3550, 0x59627A, 0x9A9AA2});
}

// The side walls of the sky box: a gradient from the clouds' colour to the horizon, and the moor's colour
// below it.
static FShade Horizon(FLOAT, FLOAT V, INT)
{
    // The moor's colour also fills the top of the picture, because filtering blends the top row with the
    // bottom row.
    if (V < 0.2f || V > 0.5f)
        return FShade::Hex(0x191816);
    return Ramp((V - 0.25f) * 4, {0x424C65, 0x5C6478});
}
static FShade Moor(FLOAT U, FLOAT V, INT)
{
    return Ramp(Noise(U, V, 8, 62), {0x100F0E, 0x191816, 0x23211D});
}

// Two layers of waves that move in different directions. After the last frame they are where they began.
static FShade Water(FLOAT U, FLOAT V, INT Frame)
{
    const FLOAT Shift = FLOAT(Frame) / WATER_FRAMES;
    const FLOAT Waves = 0.5f * (Noise(U + Shift, V, 4, 40, 4) + Noise(U, V + Shift, 4, 44, 4));
    return Ramp(1 - std::abs(Waves - 0.5f) * 5, {0x10242A, 0x1D3D44, 0x3F6F73});
}

// ---- Characters, clothes and objects -----------------------------------------------------------------------

static FShade Crate(FLOAT U, FLOAT V, INT)
{
    constexpr FLOAT Frame = 0.14f;
    const FLOAT Edge = std::min(std::min(U, 1 - U), std::min(V, 1 - V));
    const FLOAT Across = U * 5 - std::floor(U * 5);
    const UBOOL IsFrame = Edge < Frame;
    const FLOAT Joint = IsFrame ? LinearStep(std::min(Edge, Frame - Edge), 0.02f)
                                : LinearStep(std::min(Across, 1 - Across), 0.08f);
    return Ramp(0.2f + 0.6f * Noise(U, V * 0.25f, 8, 12), {0x3A2A1A, 0x7A5C38, 0xA3814F}) *
           ((IsFrame ? 1.15f : 0.85f) * (0.3f + 0.7f * Joint));
}

static FShade Fur(FLOAT U, FLOAT V, INT)
{
    return Ramp(0.1f + 0.9f * Noise(U, V * 0.5f, 16, 80), {0x1A1512, 0x4A3A2E, 0x7D6650});
}

static FShade Cloth(FLOAT U, FLOAT V, INT)
{
    return Ramp(0.1f + 0.9f * Noise(U, V, 16, 81), {0x1A202C, 0x40506A, 0x7C8CA4});
}

// A face, whose picture is wrapped round the head: the nose is where the left and right edges of the picture
// meet.
static FShade Face(FLOAT U, FLOAT V, INT)
{
    // Computes the horizontal distance from the middle of the face. The picture is wrapped round the head, so
    // this middle is at the picture's left and right edges.
    const FLOAT Side = std::min(U, 1 - U);
    const FShade Hair = Ramp(0.2f + 0.8f * Noise(U * 2, V * 0.25f, 16, 82), {0x1C120C, 0x4A2E1A, 0x6E4A2A});
    FShade Skin = Ramp(0.3f + 0.5f * Noise(U, V, 8, 83), {0x8A5C44, 0xB98262, 0xD09A78});
    if (V < 0.27f + 0.04f * Noise(U, 0, 16, 84) || Side > 0.2f || (V > 0.78f && Side > 0.02f))
        return Hair;
    const FLOAT Eye = std::hypot((Side - 0.055f) * 2.2f, V - 0.44f);
    if (Eye < 0.05f)
        return Eye < 0.024f ? FShade::Hex(0x10161C) : FShade::Hex(0xE8E4DA);
    if (std::abs(V - 0.365f) < 0.014f && Side > 0.025f && Side < 0.09f)
        return Hair;
    if (std::abs(V - 0.68f) < 0.012f && Side < 0.05f)
        return FShade::Hex(0x5A2A22);
    return Skin;
}
static FShade Skin(FLOAT U, FLOAT V, INT)
{
    return Ramp(0.3f + 0.5f * Noise(U, V, 8, 83), {0x8A5C44, 0xB98262, 0xD09A78});
}
static FShade Leather(FLOAT U, FLOAT V, INT)
{
    const FLOAT Seam = std::min(std::abs(V - 0.1f), std::abs(V - 0.86f));
    return Ramp(0.2f + 0.7f * Noise(U, V, 8, 85), {0x2A1A10, 0x4E3220, 0x6E4A30}) *
           (Seam < 0.03f ? 0.45f : 1.f);
}
static FShade Tunic(FLOAT U, FLOAT V, INT)
{
    const FLOAT Fold = 0.5f + 0.5f * std::sin(U * 25 + 3 * Noise(U, V, 4, 86));
    const FLOAT Middle = std::abs(U - 0.5f);
    if (V < 0.08f || Middle < 0.035f)
        return FShade::Hex(0x9A8450) * (0.7f + 0.5f * Noise(U, V, 16, 87));
    return Ramp(0.2f + 0.35f * Fold + 0.4f * Noise(U, V, 8, 88), {0x16233A, 0x2A4468, 0x4A6C96});
}
static FShade Belt(FLOAT U, FLOAT V, INT Frame)
{
    if (V > 0.35f)
        return Tunic(U, V, Frame);
    const FLOAT Buckle = std::max(std::abs(U - 0.5f) / 0.12f, std::abs(V - 0.17f) / 0.14f);
    if (Buckle < 1 && Buckle > 0.55f)
        return FShade::Hex(0xC8A850);
    return Leather(U, V + 0.3f, Frame) * 0.8f;
}

// A dark clock face with a bright frame. During the game, script draws the time on it (Screen.kvc). A texture
// can show only the colours of its palette, which contains just the colours of this picture. The digits
// therefore get the colour of the frame: without a frame, they would be as dark as the clock face.
static FShade Clock(FLOAT U, FLOAT V, INT)
{
    const FLOAT Edge = std::min(std::min(U, 1 - U), std::min(V, 1 - V));
    return FShade::Hex(Edge < 0.05f ? 0x7AFFC0 : 0x0A1410);
}

// Draws the letter L for a plate beside the gate. The plate shows the player which gesture opens the gate:
// drawing an L with the mouse.
static FShade SignPicture(FLOAT U, FLOAT V, INT)
{
    const auto FromLine = [&](FLOAT X1, FLOAT Y1, FLOAT X2, FLOAT Y2)
    {
        const FLOAT X = X2 - X1, Y = Y2 - Y1;
        const FLOAT Along = std::clamp(((U - X1) * X + (V - Y1) * Y) / (X * X + Y * Y), 0.f, 1.f);
        return std::hypot(U - X1 - Along * X, V - Y1 - Along * Y);
    };
    const FLOAT Distance = std::min(FromLine(0.25f, 0.2f, 0.25f, 0.8f), FromLine(0.25f, 0.8f, 0.75f, 0.8f));
    return Mix(FShade::Hex(0x7AFFC0), FShade::Hex(0x35322E), LinearStep(Distance - 0.03f, 0.04f));
}

// ---- Effects, icons and picture table ----------------------------------------------------------------------

// In effects, black is transparent if the texture is added to the picture, and white if it is multiplied.

static FLOAT FromMiddle(FLOAT U, FLOAT V)
{
    return std::hypot(U - 0.5f, V - 0.5f) * 2;
}

static FShade Glow(FLOAT U, FLOAT V, INT)
{
    const FLOAT Light = std::max(1 - FromMiddle(U, V), 0.f);
    return Mix(FShade::Hex(0xFF7020), FShade::Hex(0xFFF0C0), Light) * (Light * Light);
}

// Glowing coal: fire in the cracks of burnt wood
static FShade Coal(FLOAT U, FLOAT V, INT)
{
    const FLOAT Crack = 1 - 4 * std::abs(Noise(U, V, 4, 92, 4) - 0.5f);
    return Ramp(0.15f + 0.85f * Crack, {0x5A1808, 0xE05018, 0xFFA040, 0xFFF0C0});
}

static FShade Moon(FLOAT U, FLOAT V, INT)
{
    if (FromMiddle(U, V) > 0.96f)
        return FShade::Hex(0xFF00FF);
    return Ramp(0.25f + 0.9f * Noise(U, V, 4, 94, 5), {0x8A93A8, 0xC8CCD6, 0xF4F2EA}) *
           (1 - 0.25f * FromMiddle(U, V) * FromMiddle(U, V));
}

static FShade Scorch(FLOAT U, FLOAT V, INT)
{
    const FLOAT Burn = LinearStep(0.9f - FromMiddle(U, V) - 0.5f * Noise(U, V, 8, 90), 0.6f);
    return Mix(FShade::Hex(0xFFFFFF), FShade::Hex(0x5A5048), Burn);
}

// The health icon; magenta is transparent.
static FShade Heart(FLOAT U, FLOAT V, INT)
{
    const FLOAT X = (U - 0.5f) * 2.6f, Y = (0.55f - V) * 2.6f;
    const FLOAT Inside = X * X + Y * Y - 1;
    const UBOOL IsHeart = Inside * Inside * Inside - X * X * Y * Y * Y < 0;
    return IsHeart ? Ramp(0.3f + V, {0xE05040, 0xA02020, 0x601010}) : FShade::Hex(0xFF00FF);
}

// The icon of the ember that the player carries: a flame
static FShade EmberIcon(FLOAT U, FLOAT V, INT)
{
    const FLOAT Height = std::clamp((0.95f - V) / 0.9f, 0.f, 1.f);
    const FLOAT Middle = 0.5f + 0.06f * std::sin(Height * 7);
    const FLOAT Width = std::max(0.75f * std::sqrt(Height) * (1 - Height), 0.001f);
    const FLOAT Heat = 1 - std::abs(U - Middle) / Width;
    return Ramp(Heat * (1.2f - 0.6f * Height), {0x000000, 0x902000, 0xE05808, 0xF0A030, 0xFFE8A0});
}

const FPictureRecipe Pictures[] = {
    {TEXT("Bricks"), 256, Bricks},
    {TEXT("Slabs"), 256, Slabs},
    {TEXT("Stone"), 256, Stone},
    {TEXT("Planks"), 256, Planks},
    {TEXT("Earth"), 256, Earth},
    {TEXT("Iron"), 64, Iron},
    {TEXT("Glass"), 64, Glass},
    {TEXT("Sky"), 256, Sky},
    {TEXT("Horizon"), 256, Horizon},
    {TEXT("Moor"), 128, Moor},
    {TEXT("Water"), 128, Water, WATER_FRAMES},
    {TEXT("Crate"), 64, Crate},
    {TEXT("Fur"), 64, Fur},
    {TEXT("Cloth"), 64, Cloth},
    {TEXT("Face"), 128, Face},
    {TEXT("Skin"), 32, Skin},
    {TEXT("Leather"), 64, Leather},
    {TEXT("Tunic"), 64, Tunic},
    {TEXT("Belt"), 64, Belt},
    {TEXT("SignPicture"), 64, SignPicture},
    {TEXT("Glow"), 64, Glow},
    {TEXT("Coal"), 32, Coal},
    {TEXT("Moon"), 64, Moon},
    {TEXT("Scorch"), 64, Scorch},
    {TEXT("Heart"), 32, Heart},
    {TEXT("EmberIcon"), 64, EmberIcon},
    {TEXT("ClockFace"), 64, Clock},
    {nullptr, 0, nullptr},
};
