#pragma once
// Fonts.

#include "KvTexture.h"

// A character's rectangle on its page. It is as wide as the way to the next character.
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

// The characters of a font, as pictures on textures; or the name and size of a font that the viewport draws.
class ENGINE_API KV_RECORD UFont : public UObject
{
    KV_OBJECT_CLASS(UFont, UObject, 0)
public:
    INT CharactersPerPage; // a power of two; 0 for a native font
    TArray<FFontPage> Pages;
    TMap<TCHAR, TCHAR> CharacterRemap;
    UBOOL IsRemapped;
    FString NativeFontName;
    INT NativeFontSize;
    INT NativeFontHandle; // the viewport's own; 0 until it has made the font

    void Serialize(FArchive& Ar) override;

    TCHAR RemapChar(TCHAR Character) const; // a space for what isn't in the table

    // A character's picture, remapped if need be; null for what the font lacks. Page tells where it stands: that page
    // may be without texture.
    const FFontCharacter* GetCharacter(TCHAR Character, INT& Page) const;
};
