// Message boxes, questions and the clipboard for programs without windows, and messages about system errors.

#include <cstdio>
#include <string>
#include "Core.h"

static FDesktop Terminal;
FDesktop* GDesktop = &Terminal;

// Holds the text within this process, so other programs don't see it.
static std::u16string CopiedText;

// Writes to stderr. Notes and errors return 1 at once. Other kinds wait for a line and return 1
// only if it starts with y or Y, so the end of input counts as no.
UBOOL FDesktop::MessageBox(const TCHAR* Text, const TCHAR* Caption, EMessageBox Kind)
{
    std::string Message = appToUtf8(Caption) + ": " + appToUtf8(Text);
    std::erase(Message, '\r');
    if (Kind == MESSAGEBOX_Note || Kind == MESSAGEBOX_Error)
    {
        std::fprintf(stderr, "%s\n", Message.c_str());
        return 1;
    }
    std::fprintf(stderr, "%s (y/n) ", Message.c_str());
    const INT Answer = std::getchar();
    // Consumes the rest of the line, which the next question would otherwise read as its answer.
    for (INT Rest = Answer; Rest != '\n' && Rest != EOF;)
        Rest = std::getchar();
    return Answer == 'y' || Answer == 'Y';
}

void FDesktop::ClipboardCopy(const TCHAR* Text)
{
    CopiedText = Text;
}

FString FDesktop::ClipboardPaste()
{
    return CopiedText.c_str();
}

void appMessageBox(const TCHAR* Text, const TCHAR* Caption)
{
    GDesktop->MessageBox(Text, Caption, MESSAGEBOX_Note);
}

const TCHAR* appGetSystemErrorMessage(INT Code)
{
    // The result stays valid only until the next call, which overwrites this buffer.
    static TCHAR Result[1024];
    ANSICHAR Text[1024];
    return winToUNICODE(Result, strerror_r(Code ? Code : errno, Text, sizeof(Text)), INT(std::size(Result)));
}

void appGetLastError()
{
    // Saved first, because the calls below can change errno.
    const INT Code = errno;
    TCHAR Text[1024];
    appSprintf(Text, TEXT("GetLastError : %d\n\n%s"), Code, appGetSystemErrorMessage(Code));
    GDesktop->MessageBox(Text, TEXT("System Error"), MESSAGEBOX_Note);
}

void appClipboardCopy(const TCHAR* Text)
{
    GDesktop->ClipboardCopy(Text);
}

FString appClipboardPaste()
{
    return GDesktop->ClipboardPaste();
}
