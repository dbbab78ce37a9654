// A code module with a command-line tool, as an add-on would install it.

#include "Core.h"

TCHAR GPackage[64] = TEXT("ToolModule");

class KV_EXPORT KV_RECORD UEchoCommandlet : public UCommandlet
{
    KV_OBJECT_CLASS(UEchoCommandlet, UCommandlet, CLASS_Transient)
public:
    void StaticConstructor()
    {
        HelpSummary = TEXT("says what it hears");
        bLogToConsole = bServer = 1;
    }
    // Logs the tool's parameters, and returns their length.
    INT Main(const TCHAR* Parms) override
    {
        GLog->Logf(TEXT("Heard %s, server %i, editor %i"), Parms, GIsServer, GIsEditor);
        GWarn->Logf(TEXT("Careful"));
        if (ParseParam(Parms, TEXT("fail")))
            GError->Logf(TEXT("Failed"));
        return appStrlen(Parms);
    }
};
KV_IMPLEMENT_CLASS(UEchoCommandlet)
