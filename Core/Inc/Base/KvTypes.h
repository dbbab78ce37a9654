#pragma once
// The basic types, and attributes that give C++ classes the memory layout that script expects.

#include <cstddef>
#include <cstdint>
#include <type_traits>
#include <utility>

// Number and character types
using BYTE = uint8_t;
using SBYTE = int8_t;
using _WORD = uint16_t;
using SWORD = int16_t;
using DWORD = uint32_t;
using INT = int32_t;
using QWORD = uint64_t;
using SQWORD = int64_t;
using FLOAT = float;
using DOUBLE = double;
using UBOOL = int32_t;
using BITFIELD = uint32_t;
using ANSICHAR = char;
using TCHAR = char16_t;

#define KV_TEXT_(Literal) u##Literal
#define TEXT(Literal) KV_TEXT_(Literal)
// Makes a 16-bit text literal that contains the source code of the expression. The empty literal in front
// makes the whole text 16 bits wide.
#define TEXT_OF(Expression) u"" #Expression

constexpr INT INDEX_NONE = -1;
constexpr INT MAXINT = 0x7FFFFFFF;
constexpr INT MININT = -0x7FFFFFFF - 1;

// Selects a constructor that leaves the memory as it is, because it is initialised already.
enum ENoInit
{
    E_NoInit
};

// Exports a class or function from its library. The same declaration also serves the library's users, because
// the attribute sets only the visibility.
#define KV_EXPORT __attribute__((visibility("default")))
#define CORE_API KV_EXPORT

// Marks a class or struct whose memory layout script shares. Its body begins with KV_RECORD_BODY: without
// that, the compiler packs flag bits into the preceding bytes, and members into the base class's tail
// padding.
#define KV_RECORD __attribute__((ms_struct))
#define KV_RECORD_BODY INT KvRecordStart[0];

// Defines an enumeration that script shares, and the text of its names. The values count from 0.
#define KV_ENUM(Enum, ...)                                                                                   \
    enum Enum : BYTE                                                                                         \
    {                                                                                                        \
        __VA_ARGS__                                                                                          \
    };                                                                                                       \
    constexpr const TCHAR* GetNames(Enum)                                                                    \
    {                                                                                                        \
        return u"" #__VA_ARGS__;                                                                             \
    }

// File extension of code modules
#define DLLEXT TEXT(".so")

// Forward declarations
class FArchive;
class FName;
class FOutputDevice;
class FString;
class FTime;
class UObject;
class UClass;
class UPackage;
template<class T>
class TArray;

// Small helper functions for numbers
template<class T>
constexpr T Min(T A, T B)
{
    return A < B ? A : B;
}
template<class T>
constexpr T Max(T A, T B)
{
    return A > B ? A : B;
}
template<class T>
constexpr T Clamp(T Value, T Low, T High)
{
    return Value < Low ? Low : Value < High ? Value : High;
}
template<class T>
constexpr T Align(T Value, INT Alignment)
{
    return T((QWORD(Value) + Alignment - 1) & ~QWORD(Alignment - 1));
}
