// Natives that script from servers may not call.

#include "KvServerScript.h"

#include "Core.h"

static FString GetFolder(const FString& Path)
{
    FString Folder;
    for (const TCHAR* Char = *Path; *Char; Char++)
        Folder += FString::Chr(*Char == '/' ? '\\' : *Char);
    return Folder.Caps();
}

UBOOL appIsDownloaded(const TCHAR* PackageFile)
{
    return GSys && GSys->CachePath &&
           GetFolder(PackageFile).InStr(GetFolder(GSys->CachePath) + TEXT("\\")) >= 0;
}

UBOOL appIsFromServer(const UObject* Object)
{
    const UObject* Top = Object;
    while (Top && Top->GetOuter())
        Top = Top->GetOuter();
    const UPackage* Package = Cast<UPackage>(const_cast<UObject*>(Top));
    return Package && (Package->PackageFlags & PKG_Downloaded);
}

UBOOL appRefuseServerScript(FFrame& Stack, const TCHAR* Native)
{
    for (const FFrame* Frame = &Stack; Frame; Frame = Frame->PrevFrame)
        if (appIsFromServer(Frame->Node) || (Frame->Object && appIsFromServer(Frame->Object->GetClass())))
        {
            Stack.Logf(NAME_ScriptWarning, TEXT("%s is not open to code from a server"), Native);
            return 1;
        }
    return 0;
}
