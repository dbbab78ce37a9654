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
    if (!CheckFileName(File))
        return 0;
    GEditor->Exec(*(FString(Command) + TEXT(" FILE=\"") + File + TEXT("\"")), *GLog);
    const FString Error = GEditor->LastError;
    if (!Error)
        return 1;
    FString Before, Behind;
    const UBOOL bNamed = Error.Split(File, &Before, &Behind);
    ShowError(bNamed ? *(Before + ToReadableFile(File) + Behind) : *Error);
    return 0;
}

void RememberFolder(ELastDir Dir, const FString& File)
{
    GLastDirs[Dir] = File.Left(Max(File.InStr(TEXT("\\"), 1), 0));
}
