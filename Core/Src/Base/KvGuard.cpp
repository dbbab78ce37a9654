// Assertions, thrown messages and the error history.

#include "Core.h"

void appFailAssert(const ANSICHAR* Expression, const ANSICHAR* File, INT Line)
{
    GError->Logf(TEXT("Assertion failed: %s [File:%s] [Line: %i]"), appFromAnsi(Expression),
                 appFromAnsi(File), Line);
}

// Formats the text into a static buffer, which outlives the throwing function. Uses a local buffer first,
// because an argument may be the previous message in the static one.
static const TCHAR* KeepThrownText(const TCHAR* Format, const FFormatArgs& Args)
{
    static TCHAR Thrown[4096];
    TCHAR Text[4096];
    appGetVarArgs(Text, 4096, Format, Args);
    return appStrcpy(Thrown, Text);
}

void appThrowText(const TCHAR* Format, const FFormatArgs& Args)
{
    throw KeepThrownText(Format, Args);
}

void appUnwindText(const TCHAR* Format, const FFormatArgs& Args)
{
    static INT EntryCount = 0;
    GIsCriticalError = 1;
    TCHAR Text[4096];
    appGetVarArgs(Text, 4096, Format, Args);
    if (EntryCount++)
        appStrcat(GErrorHist, TEXT(" <- "));
    appStrcat(GErrorHist, Text);
    GLog->Log(NAME_Critical, Text);
}
