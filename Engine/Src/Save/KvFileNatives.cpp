// Native functions, called by script, that store values in files, and create textures from pictures.

#include <memory>
#include "Base/KvBuffer.h"
#include "Base/KvFile.h"
#include "Engine.h"
#include "Object/KvFactory.h"
#include "Script/KvNativeFunction.h"
#include "Script/KvNativeMade.h"
#include "Script/KvServerScript.h"

// ---- Save slot information ---------------------------------------------------------------------------------

static FString GetSlotFile(const FString& FileName)
{
    return FString(appSaveSlotDir()) * FileName;
}

struct FSlotInfo
{
    INT Numbers[4] = {};
    FString Text;

    friend FArchive& operator<<(FArchive& Ar, FSlotInfo& Info)
    {
        for (INT& Number : Info.Numbers)
            Ar << Number;
        return Ar << Info.Text;
    }
};

KV_FUNCTION(UBOOL, AActor, SaveGameSaveInfo, (FFrame & Stack, const FString& FileName, UGameSaveInfo* Info))
{
    if (appRefuseServerScript(Stack, EScriptArea::Files, TEXT("SaveGameSaveInfo")) || !Info ||
        !appOwnsSaveSlot())
        return 0;
    FSlotInfo Stored = {{Info->SaveInfo1, Info->SaveInfo2, Info->SaveInfo3, Info->SaveInfo4},
                        Info->SaveInfoText};
    TArray<BYTE> Bytes;
    FByteArrayWriter Writer(Bytes);
    Writer << Stored;
    return appSaveArrayToFile(Bytes, *GetSlotFile(FileName));
}

KV_FUNCTION(UBOOL, AActor, LoadGameSaveInfo, (FFrame & Stack, const FString& FileName, UGameSaveInfo* Info))
{
    TArray<BYTE> Bytes;
    if (appRefuseServerScript(Stack, EScriptArea::Files, TEXT("LoadGameSaveInfo")) || !Info ||
        !appLoadFileToArray(Bytes, *GetSlotFile(FileName)))
        return 0;
    FDamagedReader Reader(Bytes);
    FSlotInfo Stored;
    Reader << Stored;
    if (Reader.IsError())
        return 0;
    Info->SaveInfo1 = Stored.Numbers[0];
    Info->SaveInfo2 = Stored.Numbers[1];
    Info->SaveInfo3 = Stored.Numbers[2];
    Info->SaveInfo4 = Stored.Numbers[3];
    Info->SaveInfoText = Stored.Text;
    return 1;
}

// ---- Saving and loading objects ----------------------------------------------------------------------------

// Reads an object from a file, or writes it. An object can have state code, which is script that runs over a
// longer time. Only the property values of such an object are stored, and not its position in the script.
// Otherwise reading the file would throw the running script back to an earlier position.
static UBOOL SerializeObject(FArchive* File, UObject* Object)
{
    const std::unique_ptr<FArchive> Ar(File);
    if (!Ar)
        return 0;
    // Classes and levels, for example, are parts of the running game: reading others in their place would end it.
    if (Ar->IsLoading() &&
        (Object->IsA(UField::StaticClass()) ||
         (FNativeMadeClass::Includes(Object->GetClass()) && !Object->IsA(AActor::StaticClass()))))
        return 0;
    if (Object->GetStateFrame())
        Object->GetClass()->SerializeTaggedProperties(*Ar, reinterpret_cast<BYTE*>(Object),
                                                      Object->GetClass());
    else
        Object->Serialize(*Ar);
    return Ar->Close();
}

KV_FUNCTION(UBOOL, AActor, SaveObjectAsFile, (FFrame & Stack, const FString& FileName, UObject* Obj))
{
    if (appRefuseServerScript(Stack, EScriptArea::Files, TEXT("SaveObjectAsFile")) || !Obj)
        return 0;
    const FString NewFile = appReplacementName(*FileName);
    if (SerializeObject(GFileManager->CreateFileWriter(*NewFile), Obj))
        return appReplaceFile(*FileName, *NewFile);
    GFileManager->Delete(*NewFile);
    return 0;
}

KV_FUNCTION(UBOOL, AActor, LoadObjectAsFile, (FFrame & Stack, const FString& FileName, UObject* Obj))
{
    return !appRefuseServerScript(Stack, EScriptArea::Files, TEXT("LoadObjectAsFile")) && Obj &&
           SerializeObject(GFileManager->CreateFileReader(*FileName), Obj);
}

// ---- Textures from pictures --------------------------------------------------------------------------------

// Marks the new texture as transient, so that saved games leave out all references to it. Otherwise a loaded
// game would look for this texture, which no file contains. The next function does the same.
KV_FUNCTION(UTexture*, AActor, CreateTextureFromScreenShot, (UViewport * Viewport))
{
    if (!Viewport)
        return nullptr;
    Viewport->Exec(TEXT("snap 8"), *GLog);
    UTexture* Texture = new (GetTransientPackage(), NAME_None, RF_Transient) UTexture;
    Texture->LoadFromSnap(Viewport, 128, 64);
    return Texture;
}

KV_FUNCTION(UTexture*, AActor, CreateTextureFromBMP,
            (FFrame & Stack, const FString& Name, const FString& FileName))
{
    if (appRefuseServerScript(Stack, EScriptArea::Files, TEXT("CreateTextureFromBMP")))
        return nullptr;
    UPackage* Package = CreatePackage(nullptr, TEXT("SavePics"));
    return Cast<UTexture>(UFactory::StaticImportObject(UTexture::StaticClass(), Package, FName(*Name),
                                                       RF_Public | RF_KeepUnref | RF_Transient, *FileName));
}
