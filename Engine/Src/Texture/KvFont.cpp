// Fonts: loading and saving, and looking up characters.

#include "Texture/KvFont.h"

// Loads and saves a font's pages, and finds a character's glyph in two steps: an optional
// remapping, then a division into page and position. RemapChar yields a space for a character that
// an active remapping lacks, and GetCharacter yields null for one that the pages lack.
void UFont::Serialize(FArchive& Ar)
{
    guard(UFont::Serialize);
    static constexpr INT LastVerWithoutRemap = 68;
    UObject::Serialize(Ar);
    const UBOOL OldLazyLoad = std::exchange(GLazyLoad, 1);
    Ar << Pages;
    GLazyLoad = OldLazyLoad;
    Ar << CharactersPerPage;
    checktext(!(CharactersPerPage & (CharactersPerPage - 1)), "!(CharactersPerPage&(CharactersPerPage-1))");
    if (Ar.Ver() > LastVerWithoutRemap)
        Ar << CharacterRemap << IsRemapped;
    else
        IsRemapped = 0;
    if (Pages.Num() == 0 && CharactersPerPage == 0)
        Ar << NativeFontName << NativeFontSize;
    unguard;
}

TCHAR UFont::RemapChar(TCHAR Character) const
{
    if (!IsRemapped)
        return Character;
    const TCHAR* Mapped = CharacterRemap.Find(Character);
    return Mapped ? *Mapped : ' ';
}

const FFontCharacter* UFont::GetCharacter(TCHAR Character, INT& Page) const
{
    // Page stays unset here, so callers may use it only with a non-null result.
    if (CharactersPerPage <= 0)
        return nullptr;
    Character = RemapChar(Character);
    // With 64 characters per page, character 200 is entry 8 of page 3.
    Page = Character / CharactersPerPage;
    const INT Index = Character % CharactersPerPage;
    if (Page >= Pages.Num() || Index >= Pages(Page).Characters.Num())
        return nullptr;
    return &Pages(Page).Characters(Index);
}
