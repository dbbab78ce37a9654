#pragma once
// Fonts, with which the canvas draws text.

#include "KvTexture.h"

// The rectangle of a character on its font page (a texture with characters). The next character begins USize
// pixels to the right.
struct FFontCharacter
{
    INT StartU, StartV;
    INT USize, VSize;

    friend FArchive& operator<<(FArchive& Ar, FFontCharacter& Character)
    {
        return Ar << Character.StartU << Character.StartV << Character.USize << Character.VSize;
    }
};

struct FFontPage
{
    UTexture* Texture = nullptr;
    TArray<FFontCharacter> Characters;

    friend FArchive& operator<<(FArchive& Ar, FFontPage& Page)
    {
        return Ar << Page.Texture << Page.Characters;
    }
};

// A font. Its characters are either pictures on textures, or drawn by the viewport with a font of the
// operating system.
class ENGINE_API KV_RECORD UFont : public UObject
{
    KV_OBJECT_CLASS(UFont, UObject, 0)
public:
    INT CharactersPerPage; // number of characters on a page: a power of two; 0 if the viewport draws the font
    TArray<FFontPage> Pages;
    TMap<TCHAR, TCHAR> CharacterRemap;
    UBOOL IsRemapped;
    FString NativeFontName;
    INT NativeFontSize;
    INT NativeFontHandle; // the viewport's handle for the font; 0 until the viewport has created it

    void Serialize(FArchive& Ar) override;

    // returns the character that CharacterRemap assigns to this one, or a space if it assigns none; returns
    // the character itself if the font isn't remapped
    TCHAR RemapChar(TCHAR Character) const;

    // Remaps a character and returns its rectangle, or null if the font lacks it. Page receives the index of
    // the character's page. That page may have no texture.
    const FFontCharacter* GetCharacter(TCHAR Character, INT& Page) const;
};
