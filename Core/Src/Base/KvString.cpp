// The string class FString.

#include "Base/KvTextArchive.h"

FString::FString(INT Count, const TCHAR* Text)
{
    INT Length = 0;
    while (Length < Count && Text[Length])
        Length++;
    if (Count <= 0)
        return;
    ArrayMax = ArrayNum = Count + 1;
    Realloc(sizeof(TCHAR), TEXT("FString"));
    std::memcpy(GetData(), Text, Length * sizeof(TCHAR));
    std::memset(GetData() + Length, 0, (ArrayNum - Length) * sizeof(TCHAR));
}

FString& FString::operator=(const TCHAR* Text)
{
    if (Text == **this)
        return *this;
    if (Text >= GetData() && Text < GetData() + ArrayNum)
        return *this = FString(Text);
    Assign(Text, Text ? appStrlen(Text) : 0);
    return *this;
}

void FString::Assign(const TCHAR* Text, INT Count)
{
    ArrayNum = ArrayMax = Count ? Count + 1 : 0;
    if (Data || ArrayMax)
        Realloc(sizeof(TCHAR), TEXT("FString"));
    if (Count == 0)
        return;
    std::memcpy(GetData(), Text, Count * sizeof(TCHAR));
    GetData()[Count] = 0;
}

// Makes room for Count more characters, so that the caller can append Text to this string. This can move the
// string in memory. Text can be a part of the same string, for example if a string is appended to itself. It
// then moves, too, and the function returns its new address. Otherwise, the function returns Text unchanged.
const TCHAR* FString::MakeRoom(const TCHAR* Text, INT Count)
{
    const BYTE* OldData = reinterpret_cast<const BYTE*>(Data);
    const size_t Offset = reinterpret_cast<const BYTE*>(Text) - OldData;
    const bool IsOwn = Offset < ArrayNum * sizeof(TCHAR);
    FMallocTag Tag(TEXT("FString"));
    Grow(Count, sizeof(TCHAR));
    return IsOwn ? GetData() + Offset / sizeof(TCHAR) : Text;
}

FString& FString::Append(const TCHAR* Text, INT Count)
{
    if (Count == 0)
        return *this;
    const INT OldLen = Len();
    // Includes room for the terminator if the string is empty, because an empty string has no terminator yet.
    const INT Added = OldLen + 1 - ArrayNum + Count;
    if (Added > ArrayMax - ArrayNum) [[unlikely]]
        Text = MakeRoom(Text, Added);
    ArrayNum += Added;
    appMemcpy(GetData() + OldLen, Text, Count * INT(sizeof(TCHAR)));
    GetData()[OldLen + Count] = 0;
    return *this;
}

FString FString::operator+(const TCHAR* Text) const
{
    FString Result(*this);
    Result += Text;
    return Result;
}

FString& FString::operator*=(const TCHAR* Text)
{
    if (Len() && (**this)[Len() - 1] != '\\')
    {
        const FString Copy(Text); // a copy, because Text may be part of this string
        Append(TEXT("\\"), 1);
        return *this += Copy;
    }
    return *this += Text;
}

FString FString::operator*(const TCHAR* Text) const
{
    FString Result(*this);
    Result *= Text;
    return Result;
}

FString FString::Left(INT Count) const
{
    return FString(Clamp(Count, 0, Len()), **this);
}
FString FString::LeftChop(INT Count) const
{
    return FString(Clamp(Len() - Count, 0, Len()), **this);
}
FString FString::Right(INT Count) const
{
    Count = Clamp(Count, 0, Len());
    return FString(Count, **this + Len() - Count);
}

FString FString::Mid(INT Start, INT Count) const
{
    // Negative arguments become very large unsigned numbers, which are then limited to the string's length.
    const DWORD Length = Len();
    const DWORD First = Min<DWORD>(Start, Length);
    const DWORD End = Clamp<DWORD>(DWORD(Start) + DWORD(Count), First, Length);
    return FString(INT(End - First), **this + First);
}

INT FString::InStr(const TCHAR* Sub, UBOOL FromRight) const
{
    if (!FromRight)
    {
        const TCHAR* Found = appStrstr(**this, Sub);
        return Found ? INT(Found - **this) : INDEX_NONE;
    }
    const INT SubLength = appStrlen(Sub);
    for (INT i = Len() - 1; i >= 0; i--)
        if (appStrncmp(**this + i, Sub, SubLength) == 0)
            return i;
    return INDEX_NONE;
}

UBOOL FString::Split(const FString& Sub, FString* LeftPart, FString* RightPart, UBOOL FromRight) const
{
    const INT Position = InStr(Sub, FromRight);
    if (Position == INDEX_NONE)
        return 0;
    // copies, because the results may overwrite this string or Sub
    const FString Source(*this), Separator(Sub);
    if (LeftPart)
        *LeftPart = Source.Left(Position);
    if (RightPart)
        *RightPart = Source.Mid(Position + Separator.Len());
    return 1;
}

FString FString::Caps() const
{
    FString Result(*this);
    for (INT i = 0; i < Result.Len(); i++)
        Result.GetData()[i] = appToUpper(Result.GetData()[i]);
    return Result;
}

FString FString::Locs() const
{
    FString Result(*this);
    for (INT i = 0; i < Result.Len(); i++)
        Result.GetData()[i] = appToLower(Result.GetData()[i]);
    return Result;
}

static FString Blanks(INT Count)
{
    FString Result;
    for (; Count > 0; Count -= 256)
        Result += appSpc(Min(Count, 256));
    return Result;
}

FString FString::LeftPad(INT Count) const
{
    return Blanks(Count - Len()) + *this;
}
FString FString::RightPad(INT Count) const
{
    return *this + Blanks(Count - Len());
}

FString FString::Chr(TCHAR Character)
{
    const TCHAR Text[2] = {Character, 0};
    return FString(Text);
}

// Size in bytes of the buffer that holds characters on their way to or from an archive. Archives store one or
// two bytes for each character.
static constexpr INT BufferSize = 1024;

// Converts between characters of one and two bytes. The compiler turns the inner loop into vector
// instructions.
template<class TDest, class TSrc>
static void CopyCharacters(TDest* __restrict Dest, const TSrc* __restrict Src, INT Count)
{
    constexpr INT Block = 16;
    INT i = 0;
    for (; i + Block <= Count; i += Block)
        for (INT Next = 0; Next < Block; Next++)
            Dest[i + Next] = TDest(Src[i + Next]);
    for (; i < Count; i++)
        Dest[i] = TDest(Src[i]);
}

// Saves a text of Num characters, its terminator included. An empty text has no terminator.
static void SaveText(FArchive& Ar, const TCHAR* Text, INT Num)
{
    const UBOOL IsNarrow = appIsPureAnsi(Text, Num);
    INT SaveNum = IsNarrow ? Num : -Num;
    Ar << AR_INDEX(SaveNum);
    if (!IsNarrow)
    {
        Ar.Serialize(const_cast<TCHAR*>(Text), Num * sizeof(TCHAR));
        return;
    }
    BYTE Bytes[BufferSize];
    for (INT Done = 0; Done < Num;)
    {
        const INT ChunkLength = Min(Num - Done, BufferSize);
        CopyCharacters(Bytes, Text + Done, ChunkLength);
        Ar.Serialize(Bytes, ChunkLength);
        Done += ChunkLength;
    }
}

void appSaveText(FArchive& Ar, const TCHAR* Text)
{
    const INT Length = appStrlen(Text);
    SaveText(Ar, Text, Length ? Length + 1 : 0);
}

static void LoadCharacters(FArchive& Ar, TArray<TCHAR>& Text, INT Count, INT CharSize)
{
    const UBOOL OldError = Ar.IsError();
    Text.Empty(Min(Count, Ar.GetLoadChunkSize() / INT(sizeof(TCHAR))));
    while (Text.Num() < Count && Ar.IsError() == OldError)
    {
        BYTE Bytes[BufferSize];
        const INT ChunkLength = Min(Count - Text.Num(), BufferSize / CharSize);
        std::memset(Bytes, 0, ChunkLength * CharSize);
        Ar.Serialize(Bytes, ChunkLength * CharSize);
        TCHAR* Characters = &Text(Text.Add(ChunkLength));
        if (CharSize == 1)
            CopyCharacters(Characters, Bytes, ChunkLength);
        else
            std::memcpy(Characters, Bytes, ChunkLength * sizeof(TCHAR));
    }
    Text.Shrink();
}

FArchive& operator<<(FArchive& Ar, FString& Text)
{
    guardtext("FString<<");
    Text.CountBytes(Ar);
    if (!Ar.IsLoading())
    {
        SaveText(Ar, *Text, Text.ArrayNum);
        return Ar;
    }

    INT SaveNum = 0;
    Ar << AR_INDEX(SaveNum);
    const INT CharSize = SaveNum < 0 ? 2 : 1;
    const SQWORD Count = SaveNum < 0 ? -SQWORD(SaveNum) : SaveNum;
    LoadCharacters(Ar, Text, Ar.CheckCount(Count, CharSize) ? INT(Count) : 0, CharSize);
    if (Text.ArrayNum)
        Text.GetData()[Text.ArrayNum - 1] = 0;
    if (Text.ArrayNum == 1)
        Text.Empty();
    return Ar;
    unguard;
}
