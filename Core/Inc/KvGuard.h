#pragma once
// Guards, assertions and thrown messages.
//
// A guard costs nothing until something unwinds through it. A thrown message (const TCHAR*) passes
// untouched; anything else, a hardware fault included, leaves the guard's name in the error history.

#include "KvFormat.h"

#define guard(Name) guardtext(#Name)
// For names with operators, whose blanks would change with the code's layout: guardtext("FString<<");
#define guardtext(Name)                                                                                      \
    {                                                                                                        \
        static constexpr const TCHAR* GuardName = u"" Name;                                                  \
        try                                                                                                  \
        {
#define unguard KV_UNGUARD()
// Adds a second entry: unguardf((TEXT("%i*%i"), Max, Size));
#define unguardf(Arguments) KV_UNGUARD(appUnwindf Arguments)
#define KV_UNGUARD(SecondEntry)                                                                              \
    }                                                                                                        \
    catch (const TCHAR*)                                                                                     \
    {                                                                                                        \
        throw;                                                                                               \
    }                                                                                                        \
    catch (...)                                                                                              \
    {                                                                                                        \
        appUnwindf(TEXT("%s"), GuardName);                                                                   \
        SecondEntry;                                                                                         \
        throw;                                                                                               \
    }                                                                                                        \
    }

// Qt's headers have functions named "check", which a macro of that name would break.
#define checkthat(Expression) checktext(Expression, #Expression)
// Reports a text of its own, whatever the expression looks like.
#define checktext(Expression, Text) checkfile(Expression, Text, __FILE__)
#define checkfile(Expression, Text, File)                                                                    \
    do                                                                                                       \
    {                                                                                                        \
        if (!(Expression)) [[unlikely]]                                                                      \
            appFailAssert(Text, File, __LINE__);                                                             \
    } while (0)

// Writes the failed expression to GError, which throws or ends the program.
CORE_API void appFailAssert(const ANSICHAR* Expression, const ANSICHAR* File, INT Line);

// The same two with their arguments collected; use the variadic forms below.
[[noreturn]] CORE_API void appThrowText(const TCHAR* Format, const FFormatArgs& Args);
CORE_API void appUnwindText(const TCHAR* Format, const FFormatArgs& Args);

// Throws a message that a caller can handle, as const TCHAR*.
template<class... T>
[[noreturn]] void appThrowf(const TCHAR* Format, const T&... Args)
{
    appThrowText(Format, FFormatPack<T...>(Args...));
}

// Adds an entry to the error history.
template<class... T>
void appUnwindf(const TCHAR* Format, const T&... Args)
{
    appUnwindText(Format, FFormatPack<T...>(Args...));
}

// Gives a variable another value for the life of a scope.
template<class T>
class TScopedValue
{
public:
    TScopedValue(T& InVariable, T NewValue) : Variable(InVariable), OldValue(InVariable)
    {
        Variable = NewValue;
    }
    ~TScopedValue() { Variable = OldValue; }
    TScopedValue(const TScopedValue&) = delete;
    TScopedValue& operator=(const TScopedValue&) = delete;

private:
    T& Variable;
    T OldValue;
};
