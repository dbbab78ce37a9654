#pragma once
// Functions that compute checksums and digests of data.

#include "Base/KvTypes.h"

extern CORE_API DWORD GCRCTable[256];
CORE_API void appInitChecksums(); // fills the CRC table; call it before the CRC functions
CORE_API DWORD appMemCrc(const void* Data, INT Length, DWORD CRC = 0);
CORE_API DWORD appStrCrc(const TCHAR* Text);
CORE_API DWORD appStrCrcCaps(const TCHAR* Text);

// The state of an MD5 computation
struct FMD5Context
{
    DWORD State[4];
    DWORD Count[2];
    BYTE Buffer[64];
};
CORE_API void appMD5Init(FMD5Context* Context);
CORE_API void appMD5Update(FMD5Context* Context, const BYTE* Input, INT InputLen);
CORE_API void appMD5Final(BYTE* Digest, FMD5Context* Context);
CORE_API void appMD5Transform(DWORD* State, const BYTE* Block);
CORE_API void appMD5Encode(BYTE* Output, const DWORD* Input, INT Len);
CORE_API void appMD5Decode(DWORD* Output, const BYTE* Input, INT Len);
