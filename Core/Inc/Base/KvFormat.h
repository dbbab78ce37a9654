#pragma once
// The formatter for all text. It knows each argument's type and never writes past the destination. An unknown
// verb, or one whose argument is missing or has the wrong type, is printed as it stands: it isn't an error,
// because formats can come from the localisation files.
//
// Verbs: %s %c %i %d %u %x %X %p %f %g %e, %% for a percent sign, with flags, width and precision, which may
// be an argument: %.*s.

#include "Base/KvTypes.h"

class FFormatArg
{
public:
    enum EKind : BYTE
    {
        Integer,
        Real,
        Text
    };

    FFormatArg() = default;
    FFormatArg(const TCHAR* Value) : Kind(Text), TextValue(Value) {}
    template<class T>
    requires(std::is_integral_v<T> || std::is_enum_v<T>) FFormatArg(T Value)
        : Kind(Integer)
        , Size(sizeof(T))
        , IntValue(SQWORD(Value))
    {
    }
    template<class T>
    requires std::is_floating_point_v<T> FFormatArg(T Value) : Kind(Real), RealValue(Value) {}
    template<class T>
    requires(!std::is_same_v<std::remove_cv_t<T>, TCHAR>) FFormatArg(T* Value)
        : Kind(Integer)
        , Size(sizeof(void*))
        , IntValue(SQWORD(reinterpret_cast<uintptr_t>(Value)))
    {
        static_assert(!std::is_same_v<std::remove_cv_t<T>, ANSICHAR>, "Widen 8-bit text with appFromAnsi");
    }

    EKind Kind = Integer;
    BYTE Size = 4;
    union
    {
        SQWORD IntValue = 0;
        DOUBLE RealValue;
        const TCHAR* TextValue;
    };
};

struct FFormatArgs
{
    const FFormatArg* Args = nullptr;
    INT Count = 0;
};

template<class... T>
struct FFormatPack : FFormatArgs
{
    explicit FFormatPack(const T&... Values) : Storage{FFormatArg(Values)...}
    {
        Args = Storage;
        Count = sizeof...(T);
    }
    FFormatArg Storage[sizeof...(T) + 1];
};

// Formats into Dest, which holds Size characters, and always terminates it. Returns the number of characters
// written, or a negative value if the text was truncated.
CORE_API INT appGetVarArgs(TCHAR* Dest, INT Size, const TCHAR* Format, const FFormatArgs& Args);

template<class... T>
INT appSprintf(TCHAR* Dest, INT Size, const TCHAR* Format, const T&... Args)
{
    return appGetVarArgs(Dest, Size, Format, FFormatPack<T...>(Args...));
}
template<size_t Size, class... T>
INT appSprintf(TCHAR (&Dest)[Size], const TCHAR* Format, const T&... Args)
{
    return appGetVarArgs(Dest, INT(Size), Format, FFormatPack<T...>(Args...));
}
