#pragma once
// The string class FString.

#include "Base/KvChecksum.h"
#include "Base/KvTemplate.h"
#include "Base/KvText.h"

// A string of 16-bit characters. An empty string allocates nothing. Comparisons ignore letter case. *String
// is the terminated text, never null.
class CORE_API FString : protected TArray<TCHAR>
{
public:
    FString() = default;
    explicit FString(ENoInit) : TArray<TCHAR>(E_NoInit) {}
    FString(const FString& Other) : TArray<TCHAR>() { Assign(*Other, Other.Len()); }
    FString(FString&& Other) noexcept : TArray<TCHAR>(std::move(Other)) {}
    FString(const TCHAR* Text) { Assign(Text, Text ? appStrlen(Text) : 0); }
    FString(INT Count, const TCHAR* Text);

    FString& operator=(const TCHAR* Text);
    FString& operator=(const FString& Other)
    {
        if (this != &Other)
            Assign(*Other, Other.Len());
        return *this;
    }
    FString& operator=(FString&& Other) noexcept
    {
        TArray<TCHAR>::operator=(std::move(Other));
        return *this;
    }

    // Access to the string's characters
    const TCHAR* operator*() const { return ArrayNum ? GetData() : TEXT(""); }
    INT Len() const { return ArrayNum ? ArrayNum - 1 : 0; }
    explicit operator bool() const { return ArrayNum != 0; }
    TArray<TCHAR>& GetCharArray() { return *this; }
    const TArray<TCHAR>& GetCharArray() const { return *this; }
    void Empty() { TArray<TCHAR>::Empty(); }
    void Shrink() { TArray<TCHAR>::Shrink(); }

    // Functions that append text
    FString& operator+=(const TCHAR* Text) { return Append(Text, appStrlen(Text)); }
    FString& operator+=(const FString& Text) { return Append(*Text, Text.Len()); }
    FString operator+(const TCHAR* Text) const;
    FString operator+(const FString& Text) const { return *this + *Text; }

    // Joins paths, with one "\" between them
    FString& operator*=(const TCHAR* Text);
    FString& operator*=(const FString& Text) { return *this *= *Text; }
    FString operator*(const TCHAR* Text) const;
    FString operator*(const FString& Text) const { return *this * *Text; }

    // Comparisons, which ignore letter case
    bool operator==(const TCHAR* Text) const { return appStricmp(**this, Text) == 0; }
    bool operator==(const FString& Text) const { return *this == *Text; }
    bool operator<(const TCHAR* Text) const { return appStricmp(**this, Text) < 0; }
    bool operator<=(const TCHAR* Text) const { return appStricmp(**this, Text) <= 0; }
    bool operator>(const TCHAR* Text) const { return appStricmp(**this, Text) > 0; }
    bool operator>=(const TCHAR* Text) const { return appStricmp(**this, Text) >= 0; }
    bool operator<(const FString& Text) const { return *this < *Text; }
    bool operator<=(const FString& Text) const { return *this <= *Text; }
    bool operator>(const FString& Text) const { return *this > *Text; }
    bool operator>=(const FString& Text) const { return *this >= *Text; }

    // Functions that search and split the string
    FString Left(INT Count) const;
    FString LeftChop(INT Count) const;
    FString Right(INT Count) const;
    FString Mid(INT Start, INT Count = MAXINT) const;
    INT InStr(const TCHAR* Sub, UBOOL FromRight = 0) const;
    INT InStr(const FString& Sub, UBOOL FromRight = 0) const { return InStr(*Sub, FromRight); }
    UBOOL Split(const FString& Sub, FString* LeftPart, FString* RightPart, UBOOL FromRight = 0) const;

    // Functions that change letter case, pad and format
    FString Caps() const;
    FString Locs() const;
    FString LeftPad(INT Count) const;
    FString RightPad(INT Count) const;
    static FString Chr(TCHAR Character);
    template<class... T>
    static FString Printf(const TCHAR* Format, const T&... Args)
    {
        TCHAR Text[4096];
        appSprintf(Text, Format, Args...);
        return FString(Text);
    }

    friend CORE_API FArchive& operator<<(FArchive& Ar, FString& Text);
    friend class TArray<FString>;

private:
    void Assign(const TCHAR* Text, INT Count);
    FString& Append(const TCHAR* Text, INT Count);
    const TCHAR* MakeRoom(const TCHAR* Text, INT Count);
};
static_assert(sizeof(FString) == 12);

// A string whose constructor leaves the memory as it is. Used for members of reflected objects, whose memory
// is already initialised when their constructor runs.
class CORE_API FStringNoInit : public FString
{
public:
    FStringNoInit() : FString(E_NoInit) {}
    FStringNoInit(const FStringNoInit&) = default;
    FStringNoInit(FStringNoInit&&) noexcept = default;
    FStringNoInit& operator=(const FStringNoInit&) = default;
    FStringNoInit& operator=(FStringNoInit&&) noexcept = default;
    using FString::operator=;
};

inline DWORD GetTypeHash(const FString& Text)
{
    return appStrCrcCaps(*Text);
}
