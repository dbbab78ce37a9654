#pragma once
// Fonts, with which the canvas draws text.

#include "KvTexture.h"

// The rectangle of a character's picture on its font page, which is a texture with many characters. USize is
// also the character's width in drawn text: the next character is drawn USize pixels further to the right,
// plus the letter spacing.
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
    // Number of characters on each font page: a power of two. It is 0 for fonts of the operating system,
    // which have no pages.
    INT CharactersPerPage;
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
