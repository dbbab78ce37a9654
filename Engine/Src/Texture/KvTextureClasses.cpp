// Registers the classes of the folder Texture, and declares their members to script.

#include "Texture/KvFont.h"
#include "Texture/KvPalette.h"
#include "Texture/KvTexture.h"

KV_IMPLEMENT_CLASS(UFont)
KV_IMPLEMENT_CLASS(UPalette)
KV_IMPLEMENT_CLASS(UBitmap)
KV_IMPLEMENT_CLASS(UTexture)
KV_IMPLEMENT_CLASS(UScriptedTexture)
KV_IMPLEMENT_CLASS(UEngineTextureFactory)

#define KV_CLASS UBitmap
#define KV_MEMBERS "Members/KvBitmapMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS UTexture
#define KV_MEMBERS "Members/KvTextureMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS UScriptedTexture
#define KV_MEMBERS "Members/KvScriptedTextureMembers.h"
#include "Members/KvDeclareClass.h"
