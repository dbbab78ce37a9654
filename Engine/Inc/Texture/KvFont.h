#pragma once
// Fonts.

#include "KvTexture.h"

// A character's rectangle on its page. Its width is also the distance to the next character.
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

// A font: either pictures of characters on textures, or the name and size of a font that the viewport draws.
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
    INT NativeFontHandle; // the viewport's handle; 0 until it has created the font

    void Serialize(FArchive& Ar) override;

    TCHAR RemapChar(TCHAR Character) const; // returns a space for characters that aren't in the table

    // Returns a character's rectangle, after remapping, or null if the font lacks it. Page receives the index
    // of its page, which can be without a texture.
    const FFontCharacter* GetCharacter(TCHAR Character, INT& Page) const;
};
