// The classes of this folder and their natives.

#include "Texture/KvFont.h"
#include "Texture/KvPalette.h"
#include "Texture/KvTexture.h"

KV_IMPLEMENT_CLASS(UFont)
KV_IMPLEMENT_CLASS(UPalette)
KV_IMPLEMENT_CLASS(UBitmap)
KV_IMPLEMENT_CLASS(UTexture)
KV_IMPLEMENT_CLASS(UScriptedTexture)
KV_IMPLEMENT_CLASS(UEngineTextureFactory)

#define KV_CLASS UScriptedTexture
#define KV_MEMBERS "Members/KvScriptedTextureMembers.h"
#include "KvRecordNatives.h"
