#pragma once
// Palettes and textures.

#include "KvEngineTypes.h"
#include "KvEvent.h"

// One of a picture's levels.
struct FMipmap
{
    BYTE* DataPtr;
    INT USize, VSize;
    BYTE UBits, VBits;
    TLazyArray<BYTE> DataArray;
};

// Where the colours of another palette lie in a scripted texture's own.
struct FPaletteMap
{
    BYTE Index[256];
};
using FPaletteMaps = TMap<UTexture*, FPaletteMap>;

// The base of all pictures.
class ENGINE_API KV_RECORD UBitmap : public UObject
{
    KV_ABSTRACT_CLASS(UBitmap, UObject, CLASS_Abstract)
public:
#define KV_MEMBERS "Members/KvBitmapMembers.h"
#include "KvRecordMembers.h"
};

// A picture with its smaller levels.
class ENGINE_API KV_RECORD UTexture : public UBitmap
{
    KV_OBJECT_CLASS(UTexture, UBitmap, CLASS_SafeReplace)
public:
#define KV_MEMBERS "Members/KvTextureMembers.h"
#include "KvRecordMembers.h"
};

// A picture that script draws into.
class ENGINE_API KV_RECORD UScriptedTexture : public UTexture
{
    KV_OBJECT_CLASS(UScriptedTexture, UTexture, 0)
public:
#define KV_MEMBERS "Members/KvScriptedTextureMembers.h"
#include "KvRecordMembers.h"
};
