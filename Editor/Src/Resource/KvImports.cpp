// Imports and creates textures, sounds and songs, and exports them to files.

#include "KvEditorCommand.h"
#include "KvFirstMessage.h"
#include "KvResources.h"
#include "Texture/KvQuantizer.h"
#include "Texture/KvTexture.h"
#include "World/KvPoly.h"

// ---- Importing into packages -------------------------------------------------------------------------------

static constexpr DWORD NewFlags = RF_Public | RF_KeepUnref;

// Returns the package or group for a new object. Throws a message if a name is invalid.
static UPackage* GetTargetPackage(UEditorEngine& Editor, const TCHAR* Parms)
{
    const FString Group = GetValue(Parms, TEXT("GROUP="));
    FOpenPackages::CheckName(GetValue(Parms, TEXT("NAME=")));
    UPackage* Package = Editor.Packages->FindOrMake(GetValue(Parms, TEXT("PACKAGE=")));
    return Group ? Editor.Packages->FindOrMakeGroup(Package, Group) : Package;
}

// Asks whether an import may replace an object of the same kind and name. Returns this object, or null if the name is
// free. Throws a message if the name is taken otherwise.
static UObject* FindReplaced(const UClass* Class, UPackage* Package, const FString& Name, const FString& File)
{
    UObject* Old = UObject::StaticFindObject(UObject::StaticClass(), Package, *Name);
    if (!Old || Old->GetClass() != Class ||
        !GWarn->YesNof(TEXT("%s exists already. Replace its content by that of %s?"), Old->GetFullName(),
                       *appToDisplayPath(File)))
        FOpenPackages::CheckNameIsFree(Name, Package);
    return Old;
}

// Copies the values that the user can edit, such as the scale of a texture.
static void CopyEditedValues(UObject* To, const UObject* From)
{
    for (TFieldCursor<UProperty> It(From->GetClass()); It; ++It)
        if (It->PropertyFlags & PROP_Edit)
            It->CopyCompleteValue(reinterpret_cast<BYTE*>(To) + It->Offset,
                                  reinterpret_cast<const BYTE*>(From) + It->Offset);
}

// Imports the file that the parameter FILE= names. If this fails, the error message ends with Kinds, a text
// that describes the supported files. The new version of an existing object keeps its address and its settings, so
// that walls and actors use the new version.
template<class T>
static T* Import(UEditorEngine& Editor, const TCHAR* Parms, const FString& Kinds = FString())
{
    const FString File = GetFile(Parms), Name = GetValue(Parms, TEXT("NAME="));
    if (!appFileExists(*File))
        appThrowf(TEXT("There is no file %s"), *appToDisplayPath(File));
    const auto Make = [&](UObject* Outer, FName NewName, DWORD Flags)
    {
        FFirstMessageDevice Messages;
        UObject* Object = UFactory::StaticImportObject(T::StaticClass(), Outer, NewName, Flags, *File,
                                                       nullptr, nullptr, nullptr, &Messages);
        if (!Object)
            appThrowf(Kinds ? TEXT("%s can't be imported: %s. %s") : TEXT("%s can't be imported: %s"),
                      *appToDisplayPath(File), *Messages.First, *Kinds);
        return static_cast<T*>(Object);
    };
    UPackage* Package = GetTargetPackage(Editor, Parms);
    UObject* Old = FindReplaced(T::StaticClass(), Package, Name, File);
    if (!Old)
    {
        T* Object = Make(Package, *Name, NewFlags);
        Editor.NotePackageChange(Package);
        return Object;
    }
    // Imports the file twice. If it is damaged, the first time throws while the old object still exists. The second
    // time makes the new object in the place of the old one, as both have the same name.
    Make(UObject::GetTransientPackage(), NAME_None, 0);
    Editor.NotePackageChange(Package);
    T* Settings = static_cast<T*>(
        UObject::StaticConstructObject(T::StaticClass(), UObject::GetTransientPackage(), NAME_None, 0, Old));
    T* Object = Make(Package, *Name, NewFlags);
    if constexpr (std::is_same_v<T, UTexture>) // whether a texture is masked depends on its new picture
        Settings->PolyFlags = (Settings->PolyFlags & ~PF_Masked) | (Object->PolyFlags & PF_Masked);
    CopyEditedValues(Object, Settings);
    Editor.Packages->CollectGarbage(); // also clears the caches, which have the old picture
    return Object;
}

// ---- Textures ----------------------------------------------------------------------------------------------

// Makes the magenta texels of an imported picture transparent. The texture factory does so only if magenta is the first
// colour of the picture's palette.
static void MaskMagenta(UTexture* Texture)
{
    const BYTE* Source = Texture->Mips(0).Load(Texture->Format);
    TArray<FColor> Texels;
    for (INT i = 0; i < Texture->USize * Texture->VSize; i++)
        Texels.AddItem(Texture->Format == TEXFMT_BGRA8
                           ? FColor(Source[4 * i + 2], Source[4 * i + 1], Source[4 * i], 255)
                           : Texture->Palette->Colors(Source[i]));
    if (Texels.IndexOf(FColor(255, 0, 255, 255)) == INDEX_NONE)
        return;
    Texture->Format = TEXFMT_Palette8;
    Texture->Init(Texture->USize, Texture->VSize);
    SetPaletteTexels(Texture, Texels);
}

static void ImportTexture(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    DWORD PolyFlags = 0;
    UBOOL WantsMips = 0;
    Parse(Parms, TEXT("FLAGS="), PolyFlags);
    ParseUBOOL(Parms, TEXT("MIPS="), WantsMips);
    const FSlowTask Task(TEXT("Importing Texture"));
    const FString Kinds =
        FString::Printf(TEXT("Textures are made from PCX and BMP files with 8 or 24 bits for each pixel, ")
                            TEXT("whose sides are powers of two up to %i."),
                        1 << MAX_TEXTURE_BITS);
    UTexture* Texture = Import<UTexture>(Editor, Parms, Kinds);
    // Sets the flag PF_Masked before creating mipmaps, because CreateMips then ignores transparent texels. Without
    // magenta, the first colour of the palette is transparent.
    if ((PolyFlags & PF_Masked) && !(Texture->PolyFlags & PF_Masked))
        MaskMagenta(Texture);
    if (Texture->Format == TEXFMT_Palette8)
        Texture->PolyFlags |= PolyFlags & PF_Masked;
    if (WantsMips)
        Texture->CreateMips(1, 1);
    Texture->bContentChanged = 1;
    Editor.RedrawViews();
}

static INT GetSide(const TCHAR* Parms, const TCHAR* Key)
{
    INT Size = 0;
    Parse(Parms, Key, Size);
    if (Size < 1 || Size > 1 << MAX_TEXTURE_BITS || !std::has_single_bit(DWORD(Size)))
        appThrowf(TEXT("%s%i is no side of a texture: powers of two up to %i are"), Key, Size,
                  1 << MAX_TEXTURE_BITS);
    return Size;
}

static void MakeTexture(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    UClass* Class = GetClass(Parms);
    if (!Class->IsChildOf(UTexture::StaticClass()) || (Class->ClassFlags & CLASS_Abstract))
        appThrowf(TEXT("No textures can be made of %s"), Class->GetFullName());
    const INT USize = GetSide(Parms, TEXT("USIZE=")), VSize = GetSide(Parms, TEXT("VSIZE="));
    const FString Name = GetValue(Parms, TEXT("NAME="));
    UPackage* Package = GetTargetPackage(Editor, Parms);
    FOpenPackages::CheckNameIsFree(Name, Package);
    UTexture* Texture =
        static_cast<UTexture*>(UObject::StaticConstructObject(Class, Package, *Name, NewFlags));
    Texture->Init(USize, VSize);
    Texture->PostLoad();
    Texture->bContentChanged = 1;
    Editor.NotePackageChange(Package);
    Editor.CurrentTexture = Texture;
}

// Clears a texture. Also deletes its compressed mipmaps, which would still show the old picture.
static void ClearTexture(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    const FString Name = GetValue(Parms, TEXT("NAME="));
    UTexture* Texture = FindResource<UTexture>(Editor, Name);
    if (!Texture)
        appThrowf(TEXT("There is no texture %s"), *Name);
    Editor.NotePackageChange(GetTopPackage(Texture));
    Texture->Clear(TCLEAR_Bitmap);
    Texture->CompressedMips.Empty();
    Texture->bHasCompressed = 0;
    Texture->bContentChanged = 1;
    Editor.RedrawViews();
}

// ---- Sounds and songs --------------------------------------------------------------------------------------

static void ImportSound(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    Import<USound>(Editor, Parms);
}

// Imports a song. Refuses the name of an existing song file, because the game would play that file instead, and that of
// a package with textures or sounds, as songs are saved in packages of their own.
static void ImportSong(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    const FString Name = GetValue(Parms, TEXT("NAME="));
    const UPackage* Package = Editor.Packages->Find(GetValue(Parms, TEXT("PACKAGE=")));
    if (GetValue(Parms, TEXT("TYPE=")) != TEXT("MUSIC"))
        appThrowf(TEXT("Only music is imported like this"));
    if (IsSongFile(Name))
        appThrowf(TEXT("There is a file of a song %s already"), *Name);
    if (Package && GetResources(UMusic::StaticClass(), Package).Num() <
                       GetResources(UObject::StaticClass(), Package).Num())
        appThrowf(TEXT("The name %s is taken by another package"), Package->GetName());
    const FSlowTask Task(TEXT("Importing Music"));
    Import<UMusic>(Editor, Parms);
}

// ---- Exporting to files ------------------------------------------------------------------------------------

static void Export(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    const FString Name = GetValue(Parms, TEXT("NAME=")), File = GetFile(Parms);
    const UClass* Class = GetClass(Parms, TEXT("TYPE="));
    FString PackageName;
    const UPackage* Package =
        Parse(Parms, TEXT("PACKAGE="), PackageName) ? Editor.Packages->Get(PackageName) : nullptr;
    const TArray<UObject*> Found = FindResources(Editor, Class, Name, Package);
    if (!Found.Num())
        appThrowf(Class == UMusic::StaticClass() && IsSongFile(Name) ? TEXT("%s %s is a file already")
                                                                     : TEXT("There is no %s %s"),
                  Class->GetName(), *Name);
    if (!UExporter::ExportToFile(Found(0), nullptr, *File))
        appThrowf(TEXT("%s can't be written to %s"), Found(0)->GetFullName(), *appToDisplayPath(File));
}

static constexpr FEditorCommand Commands[] = {
    {TEXT("TEXTURE IMPORT"), ImportTexture, 0, nullptr},
    {TEXT("TEXTURE NEW"), MakeTexture, 0, nullptr},
    {TEXT("TEXTURE CLEAR"), ClearTexture, 0, nullptr},
    {TEXT("AUDIO IMPORT"), ImportSound, 0, nullptr},
    {TEXT("OBJ EXPORT"), Export, 0, nullptr},
    {TEXT("OBJ IMPORT STANDALONE"), ImportSong, 0, nullptr},
};
static const FEditorTables Tables(Commands);
