// The canvas's bitmap fonts. They are rendered from an outline font when the package is built.

#include "KvEngineFonts.h"
#include "Engine.h"

#include <ft2build.h>
#include FT_FREETYPE_H

// The number of textures that contain a font's characters: Latin, Greek and Cyrillic letters. The canvas
// can't use a font with more textures, because it locks all of them at once.
static constexpr INT PageCount = 5;
static constexpr INT PageCharacters = 256;
static constexpr INT PageWidth = 256;
static constexpr INT Gap = 1; // texels between glyphs, so that filtering doesn't blend neighbours

// An outline font at one size. Glyphs are hinted to whole pixels, as the bitmap fonts have no partly covered
// texels.
class FOutlineFont
{
public:
    explicit FOutlineFont(INT Size)
    {
        if (FT_Init_FreeType(&Library) || FT_New_Face(Library, FONT_FILE, 0, &Face) ||
            FT_Set_Pixel_Sizes(Face, 0, Size))
            GError->Logf(TEXT("The font can't be read: %s"), *appFromUtf8(FONT_FILE));
        Ascent = INT(Face->size->metrics.ascender >> 6);
        Height = Ascent - INT(Face->size->metrics.descender >> 6);
    }
    ~FOutlineFont() { FT_Done_FreeType(Library); }

    // Loads a glyph. Returns its advance in texels, or 0 if the font has no such character.
    INT Load(INT Character)
    {
        const FT_UInt Glyph = Character < ' ' ? 0 : FT_Get_Char_Index(Face, Character);
        if (!Glyph || FT_Load_Glyph(Face, Glyph, FT_LOAD_RENDER | FT_LOAD_TARGET_MONO))
            return 0;
        return INT(Face->glyph->advance.x >> 6);
    }

    // Draws the glyph that Load has read last into the texture of a font. Texels points to the upper left
    // corner of the rectangle that the texture has for this glyph. Sets the texels that the glyph covers to
    // 1, and leaves out those outside of the rectangle.
    void Draw(BYTE* Texels, INT Stride, INT Width) const
    {
        const FT_Bitmap& Bitmap = Face->glyph->bitmap;
        const INT Left = Max(Face->glyph->bitmap_left, 0), Top = Ascent - Face->glyph->bitmap_top;
        for (INT V = Max(-Top, 0); V < Min(INT(Bitmap.rows), Height - Top); V++)
            for (INT U = 0; U < Min(INT(Bitmap.width), Width - Left); U++)
                if (Bitmap.buffer[V * Bitmap.pitch + U / 8] << (U & 7) & 0x80)
                    Texels[(Top + V) * Stride + Left + U] = 1;
    }

    INT Ascent, Height; // a text line's height above the baseline, and its total height, in texels

private:
    FT_Library Library = nullptr;
    FT_Face Face = nullptr;
};

static UPalette* MakePalette(UPackage* Package)
{
    UPalette* Palette = new (Package, TEXT("FontPalette"), RF_Public) UPalette;
    Palette->Colors.AddItem(FColor(0, 0, 0, 0));
    while (Palette->Colors.Num() < UPalette::ColorCount)
        Palette->Colors.AddItem(FColor(255, 255, 255, 255));
    return Palette;
}

// Makes a font page of 256 characters. Computes the positions of all glyphs first, because the texture's size
// depends on them, then draws the glyphs.
static FFontPage MakePage(UPackage* Package, const FString& Name, UPalette* Palette, FOutlineFont& Outlines,
                          INT FirstCharacter)
{
    FFontPage Page;
    INT U = 0, V = 0;
    for (INT i = 0; i < PageCharacters; i++)
    {
        const INT Width = Outlines.Load(FirstCharacter + i);
        if (U + Width > PageWidth)
        {
            U = 0;
            V += Outlines.Height + Gap;
        }
        Page.Characters.AddItem({U, V, Width, Width ? Outlines.Height : 0});
        U += Width ? Width + Gap : 0;
    }

    Page.Texture = new (Package, *Name, RF_Public) UTexture;
    Page.Texture->Palette = Palette;
    Page.Texture->PolyFlags = PF_Masked;
    // Sets the texture's scale to its default value. The script text of class Texture declares this value,
    // but it is compiled only after the fonts are made.
    Page.Texture->Scale = 1;
    Page.Texture->Init(PageWidth, 1 << appCeilLogTwo(V + Outlines.Height));
    for (INT i = 0; i < PageCharacters; i++)
        if (const FFontCharacter& Place = Page.Characters(i); Outlines.Load(FirstCharacter + i))
            Outlines.Draw(&Page.Texture->Mips(0).DataArray(Place.StartV * PageWidth + Place.StartU),
                          PageWidth, Place.USize);
    return Page;
}

void MakeEngineFonts(UPackage* Package)
{
    static constexpr struct
    {
        const TCHAR* Name;
        INT Size;
    } Fonts[] = {
        {TEXT("SmallFont"), 11},
        {TEXT("MiddleFont"), 13},
        {TEXT("LargeFont"), 16},
        {TEXT("HugeFont"), 24},
    };
    UPalette* Palette = MakePalette(Package);
    for (const auto& [Name, Size] : Fonts)
    {
        FOutlineFont Outlines(Size);
        UFont* Font = new (Package, Name, RF_Public | RF_KeepUnref) UFont;
        Font->CharactersPerPage = PageCharacters;
        for (INT i = 0; i < PageCount; i++)
            Font->Pages.AddItem(MakePage(Package, FString::Printf(TEXT("%sPage%i"), Name, i), Palette,
                                         Outlines, i * PageCharacters));
    }
}
