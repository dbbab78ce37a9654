#pragma once
// Guards, assertions and thrown messages.
//
// A guard is a block of code with a name. Usually it is the whole body of a function:
//
//     guard(UObject::Destroy);
//     ...
//     unguard;
//
// A guard has no cost until an exception passes through it. Then the guard adds its name to the error history
// and throws the exception again. Hardware faults are exceptions, too. Only thrown messages (const TCHAR*)
// pass without an entry in the history.

#include "Base/KvFormat.h"

#define guard(Name) guardtext(#Name)
// Begins a guard, which is a block that adds its name to the error history if an exception passes through it.
// Unlike guard, this macro takes the name in quotes: guardtext("FString<<"). Use it if the name contains an
// operator, because the code formatter could insert blanks into guard(FString<<).
#define guardtext(Name)                                                                                      \
    {                                                                                                        \
        static constexpr const TCHAR* GuardName = u"" Name;                                                  \
        try                                                                                                  \
        {
#define unguard KV_UNGUARD()
// Ends a guard, like unguard, but adds details to the error history. If an exception passes through the
// guard, the history gets two entries: the guard's name, and then a text with the given format and arguments.
// They need parentheses of their own:
//     unguardf((TEXT("%i*%i"), Max, Size));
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

// Raises a fatal error if the expression is false. The name isn't "check", because such a macro would break
// libraries whose headers declare functions of that name.
#define checkthat(Expression) checktext(Expression, #Expression)
// Like checkthat, but the error message contains Text instead of the expression.
#define checktext(Expression, Text) checkfile(Expression, Text, __FILE__)
#define checkfile(Expression, Text, File)                                                                    \
    do                                                                                                       \
    {                                                                                                        \
        if (!(Expression)) [[unlikely]]                                                                      \
            appFailAssert(Text, File, __LINE__);                                                             \
    } while (0)

// Writes the failed expression to GError, which throws or ends the program.
CORE_API void appFailAssert(const ANSICHAR* Expression, const ANSICHAR* File, INT Line);

// Do the work of the templates appThrowf and appUnwindf.
[[noreturn]] CORE_API void appThrowText(const TCHAR* Format, const FFormatArgs& Args);
CORE_API void appUnwindText(const TCHAR* Format, const FFormatArgs& Args);

// Throws a message, as const TCHAR*, for a caller that can handle the failure.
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

// Sets a variable and restores its old value at the end of the scope.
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
