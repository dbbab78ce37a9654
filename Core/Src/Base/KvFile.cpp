// Loading and saving whole files.

#include <unistd.h>
#include "Core.h"

// Loading

UBOOL appLoadFileToArray(TArray<BYTE>& Result, const TCHAR* Filename, FFileManager* FileManager)
{
    FArchive* Reader = FileManager->CreateFileReader(Filename, 0, GNull);
    if (!Reader)
        return 0;
    const INT Size = Reader->TotalSize();
    Result.Empty(Size);
    Result.Add(Size);
    Reader->Serialize(Result.GetData(), Size);
    const UBOOL Success = Reader->Close();
    delete Reader;
    return Success;
}

UBOOL appLoadFileToString(FString& Result, const TCHAR* Filename, FFileManager* FileManager)
{
    TArray<BYTE> Bytes;
    if (!appLoadFileToArray(Bytes, Filename, FileManager))
        return 0;
    const INT Size = Bytes.Num();
    const INT Mark = Size >= 2 && Size % 2 == 0 ? Bytes(0) << 8 | Bytes(1) : 0;
    const UBOOL LowFirst = Mark == 0xFFFE;
    const UBOOL Wide = LowFirst || Mark == 0xFEFF;
    const INT Length = Wide ? Size / 2 - 1 : Size;

    Result.Empty();
    if (Length == 0)
        return 1;
    TArray<TCHAR>& Text = Result.GetCharArray();
    Text.Empty(Length + 1);
    Text.AddZeroed(Length + 1);
    for (INT i = 0; i < Length; i++)
    {
        const BYTE* Character = &Bytes(Wide ? 2 * i + 2 : i);
        Text(i) = !Wide ? Character[0] : Character[!LowFirst] | Character[LowFirst] << 8;
    }
    return 1;
}

// Saving

FString appReplacementName(const TCHAR* Filename)
{
    return FString(Filename) + *FString::Printf(TEXT(".%i.tmp"), getpid());
}

static UBOOL UpdateModTime(const TCHAR* Filename, FFileManager* FileManager)
{
    FArchive* Writer = FileManager->CreateFileWriter(Filename, FILEWRITE_Append, GNull);
    delete Writer;
    return Writer != nullptr;
}

// Renaming would replace even a file that may not be written to, so the old one is opened first. One that
// can't be read has no size, but it has a time.
UBOOL appReplaceFile(const TCHAR* Filename, const TCHAR* NewFile, FFileManager* FileManager)
{
    const UBOOL IsNew = FileManager->FileSize(Filename) < 0 && !FileManager->GetGlobalTime(Filename);
    const UBOOL Replaced =
        (IsNew || UpdateModTime(Filename, FileManager)) && FileManager->Move(Filename, NewFile);
    if (!Replaced)
        FileManager->Delete(NewFile);
    return Replaced;
}

UBOOL appSaveArrayToFile(const TArray<BYTE>& Array, const TCHAR* Filename, FFileManager* FileManager)
{
    const FString NewFile = appReplacementName(Filename);
    FArchive* Writer = FileManager->CreateFileWriter(*NewFile, 0, GNull);
    if (!Writer)
        return 0;
    Writer->Serialize(const_cast<BYTE*>(Array.GetData()), Array.Num());
    const UBOOL Written = Writer->Close();
    delete Writer;
    if (Written)
        return appReplaceFile(Filename, *NewFile, FileManager);
    FileManager->Delete(*NewFile);
    return 0;
}

UBOOL appSaveStringToFile(const FString& String, const TCHAR* Filename, FFileManager* FileManager)
{
    const INT Length = String.Len();
    if (Length == 0)
        return 0;
    const TCHAR* Text = *String;
    TArray<BYTE> Bytes;
    if (appIsPureAnsi(Text))
    {
        Bytes.Add(Length);
        for (INT i = 0; i < Length; i++)
            Bytes(i) = BYTE(Text[i]);
    }
    else
    {
        Bytes.Add(2 * Length + 2);
        Bytes(0) = 0xFF;
        Bytes(1) = 0xFE;
        appMemcpy(&Bytes(2), Text, 2 * Length);
    }
    return appSaveArrayToFile(Bytes, Filename, FileManager);
}

UBOOL appUpdateFileModTime(const TCHAR* Filename)
{
    return UpdateModTime(Filename, GFileManager);
}

void appCreateTempFilename(const TCHAR* Path, TCHAR (&Result)[256])
{
    static INT Counter = 0;
    do
    {
        if (appSprintf(Result, TEXT("%s%04X.tmp"), Path, Counter++) < 0)
            Result[0] = 0; // no name at all rather than a cut one
    } while (GFileManager->FileSize(Result) > 0);
}
