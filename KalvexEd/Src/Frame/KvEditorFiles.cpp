#include "KvEditorFiles.h"
#include "KvFrameCommands.h"
#include "KvPlatform.h"

FString ToReadableFile(const FString& File)
{
    return File ? FString(appToUtf16(appToHostPath(*File)).c_str()) : FString();
}

FString ToMenuText(const FString& Text)
{
    std::u16string Result;
    for (const TCHAR* Letter = *Text; *Letter; Letter++)
        Result += *Letter == '&' ? std::u16string(2, '&') : std::u16string(1, *Letter);
    return FString(Result.c_str());
}

UBOOL CheckFileName(const FString& File)
{
    for (const TCHAR* Ending : {TEXT("\""), TEXT("\r"), TEXT("\n")}) // it would end there
        if (File.InStr(Ending) != INDEX_NONE)
        {
            ShowError(*FString::Printf(LocalizeError("FileName", TEXT("KalvexEd")), *ToReadableFile(File)));
            return 0;
        }
    return 1;
}

UBOOL SendFile(const TCHAR* Command, const FString& File)
{
    return CheckFileName(File) && SendToEditor(*(FString(Command) + TEXT(" FILE=\"") + File + TEXT("\"")));
}

void RememberFolder(ELastDir Dir, const FString& File)
{
    GLastDirs[Dir] = File.Left(Max(File.InStr(TEXT("\\"), 1), 0));
}
