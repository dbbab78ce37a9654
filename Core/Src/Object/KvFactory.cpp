// Factories, which import files as objects.

#include <algorithm>
#include <filesystem>
#include "Core.h"
#include "Script/KvClassTable.h"

// Turns a file, or no file at all, into an object of a requested class by trying factories until
// one delivers. StaticImportObject packs its arguments into an FImport, takes the caller's factory
// or builds candidates with MakeFactories, and passes them to CreateWith. That function picks the
// text, binary or new-object route from bCreateNew and bText, and has the factory parse the
// parameters before it creates anything. The creation methods of the base class return null, so a
// subclass can override just the routes it supports.
void UFactory::StaticConstructor()
{
    DeclareMembers(StaticClass());
}

// Clears the texts that describe the factory class. Each new factory gets copies of them from the default
// object of its class, but only the default object needs them.
UFactory::UFactory()
{
    Description.Empty();
    InContextCommand.Empty();
    OutOfContextCommand.Empty();
}

void UFactory::Serialize(FArchive& Ar)
{
    guard(UFactory::Serialize);
    UObject::Serialize(Ar);
    // Loading and saving skip these two references. An archive that does neither, such as one that
    // follows references, sees them.
    if (!Ar.IsLoading() && !Ar.IsSaving())
        Ar << SupportedClass << ContextClass;
    unguard;
}

// Null tells StaticImportObject that this factory made nothing, so it tries the next one.
UObject* UFactory::FactoryCreateText(UClass*, UObject*, FName, DWORD, UObject*, const TCHAR*, const TCHAR*&,
                                     const TCHAR*, FFeedbackContext*)
{
    return nullptr;
}

UObject* UFactory::FactoryCreateBinary(UClass*, UObject*, FName, DWORD, UObject*, const TCHAR*, const BYTE*&,
                                       const BYTE*, FFeedbackContext*)
{
    return nullptr;
}

UObject* UFactory::FactoryCreateNew(UClass*, UObject*, FName, DWORD, UObject*, FFeedbackContext*)
{
    return nullptr;
}

// ---- Sorting factories by priority -------------------------------------------------------------------------

static bool HasLowerPriority(const UFactory* A, const UFactory* B)
{
    return A->AutoPriority < B->AutoPriority;
}

// Sorts the factories from First to Last by priority. The order of factories with equal priority decides
// which one an import uses, so this algorithm must not change.
static void SortByPriority(UFactory** First, UFactory** Last)
{
    // Last is inclusive, so up to eight factories are sorted here by moving the highest priority
    // to the end. An empty range, with Last before First, falls through. Of equal elements,
    // max_element finds the first, so two factories A and B of equal priority come out as B, A.
    if (Last - First < 8)
    {
        for (; Last > First; Last--)
            std::swap(*std::max_element(First, Last + 1, HasLowerPriority), *Last);
        return;
    }
    // The middle element becomes the pivot and waits at First. With nine factories, that is index
    // 4.
    std::swap(First[(Last - First + 1) / 2], *First);
    UFactory** Low = First + 1;
    UFactory** High = Last;
    for (;;)
    {
        // Low stops at a priority above the pivot's and High at one below it. Equal ones stay
        // where they are.
        while (Low <= Last && !HasLowerPriority(*First, *Low))
            Low++;
        while (High > First && !HasLowerPriority(*High, *First))
            High--;
        if (Low >= High)
            break;
        std::swap(*Low, *High);
    }
    // High now marks the last place for a priority below the pivot's, or First if there is none.
    // The swap puts the pivot there, and the elements between High and Low equal it, so the
    // recursion leaves them out.
    std::swap(*First, *High);
    SortByPriority(First, High - 1);
    SortByPriority(Low, Last);
}

// Creates a factory for each class whose default object supports exactly Class, not a parent or
// subclass of it. A negative AutoPriority keeps a factory out of this automatic choice. The lowest
// priority comes first, and the caller must delete the factories.
static TArray<UFactory*> MakeFactories(const UClass* Class)
{
    TArray<UFactory*> Factories;
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
    {
        UClass* FactoryClass = static_cast<UClass*>(*It);
        if (!FactoryClass->IsChildOf(UFactory::StaticClass()))
            continue;
        const UFactory* Defaults = static_cast<UFactory*>(FactoryClass->GetDefaultObject());
        if (Defaults->SupportedClass == Class && Defaults->AutoPriority >= 0)
            Factories.AddItem(ConstructObject<UFactory>(FactoryClass));
    }
    if (Factories.Num())
        SortByPriority(&Factories(0), &Factories.Last());
    return Factories;
}

// ---- Importing files ---------------------------------------------------------------------------------------

// The arguments of an import: which object to create, and from which file
struct FImport
{
    UClass* Class;
    UObject* Outer;
    FName Name;
    DWORD Flags;
    const TCHAR* Filename; // the file to import; empty to create a new object
    const TCHAR* Parms;
    FFeedbackContext* Warn;
};

static void LogAttempt(const TCHAR* Function, const FImport& Import, const UFactory* Factory)
{
    GLog->Logf(TEXT("%s: %s with %s (%i %i %s)"), Function, Import.Class->GetName(),
               Factory->GetClass()->GetName(), INT(Factory->bCreateNew), INT(Factory->bText),
               Import.Filename);
}

static UObject* CreateFromText(UFactory* Factory, const FImport& Import)
{
    LogAttempt(TEXT("FactoryCreateText"), Import, Factory);
    FString Text;
    if (!appLoadFileToString(Text, Import.Filename))
        return nullptr;
    Factory->ParseParms(Import.Parms);
    // The factory takes this pointer by reference and may advance it. It points into Text, which
    // must outlive the call.
    const TCHAR* Buffer = *Text;
    return Factory->FactoryCreateText(Import.Class, Import.Outer, Import.Name, Import.Flags, nullptr,
                                      appFExt(Import.Filename), Buffer, Buffer + Text.Len(), Import.Warn);
}

static UObject* CreateFromBytes(UFactory* Factory, const FImport& Import)
{
    LogAttempt(TEXT("FactoryCreateBinary"), Import, Factory);
    TArray<BYTE> Bytes;
    if (!appLoadFileToArray(Bytes, Import.Filename))
        return nullptr;
    // AddZeroed returns the index of the added byte, which equals the file size. For a file of 10
    // bytes, Size is 10 and the end pointer excludes the eleventh byte.
    const INT Size = Bytes.AddZeroed(); // adds a zero byte, for factories that read too far
    Factory->ParseParms(Import.Parms);
    const BYTE* Buffer = Bytes.GetData();
    UObject* Result =
        Factory->FactoryCreateBinary(Import.Class, Import.Outer, Import.Name, Import.Flags, nullptr,
                                     appFExt(Import.Filename), Buffer, Buffer + Size, Import.Warn);
    if (Result)
        Result->ImportPostProcess(Import.Filename, Import.Parms);
    return Result;
}

static UObject* CreateWith(UFactory* Factory, const FImport& Import)
{
    const UBOOL IsNew = !*Import.Filename;
    // A factory either imports files or creates new objects. A mismatch counts as a failed
    // attempt.
    if (IsNew != UBOOL(Factory->bCreateNew))
        return nullptr;
    if (!IsNew)
        return Factory->bText ? CreateFromText(Factory, Import) : CreateFromBytes(Factory, Import);
    LogAttempt(TEXT("FactoryCreateNew"), Import, Factory);
    Factory->ParseParms(Import.Parms);
    return Factory->FactoryCreateNew(Import.Class, Import.Outer, Import.Name, Import.Flags, nullptr,
                                     Import.Warn);
}

// An import needs memory for the file several times, and a 32-bit program has only 4 GB.
static UBOOL IsTooLarge(const TCHAR* Filename, FFeedbackContext* Warn)
{
    static constexpr INT MaxMegabytes = 512;
    std::error_code Error;
    const uintmax_t Size = std::filesystem::file_size(appToHostPath(Filename), Error);
    // A file whose size can't be read passes, and the load functions deal with it. The limit is
    // 536,870,912 bytes, and a file of exactly that size passes too. The cast keeps the shift from
    // overflowing an INT if the limit is raised to 2048.
    if (Error || Size <= uintmax_t(MaxMegabytes) << 20)
        return 0;
    Warn->Logf(TEXT("%s is larger than %i MB"), *appToDisplayPath(Filename), MaxMegabytes);
    return 1;
}

UObject* UFactory::StaticImportObject(UClass* Class, UObject* InOuter, FName Name, DWORD Flags,
                                      const TCHAR* Filename, UObject* Context, UFactory* InFactory,
                                      const TCHAR* Parms, FFeedbackContext* Warn)
{
    guard(UFactory::StaticImportObject);
    checkthat(Class);
    if (IsTooLarge(Filename, Warn))
        return nullptr;
    TArray<UFactory*> Factories;
    if (InFactory)
    {
        checkthat(InFactory->SupportedClass->IsChildOf(Class));
        Factories.AddItem(InFactory);
    }
    else
        Factories = MakeFactories(Class);

    const FImport Import{Class, InOuter, Name, Flags, Filename, Parms, Warn};
    UObject* Result = nullptr;
    for (INT i = 0; i < Factories.Num() && !Result; i++)
        Result = CreateWith(Factories(i), Import);
    if (Result)
        checkthat(Result->IsA(Class));

    // Only the factories from MakeFactories are deleted. One passed in by the caller stays the
    // caller's.
    if (!InFactory)
        for (UFactory* Factory : Factories)
            delete Factory;
    if (!Result)
        Warn->Logf(LocalizeError("NoFindImport", TEXT("Core")), *appToDisplayPath(Filename));
    return Result;
    unguard;
}

// ---- Text buffer factory -----------------------------------------------------------------------------------

void UTextBufferFactory::StaticConstructor()
{
    SupportedClass = UTextBuffer::StaticClass();
    bCreateNew = 0;
    bText = 1;
    Formats.AddItem(TEXT("txt;Text files"));
}

UObject* UTextBufferFactory::FactoryCreateText(UClass* Class, UObject* InParent, FName Name, DWORD Flags,
                                               UObject* Context, const TCHAR* Type, const TCHAR*& Buffer,
                                               const TCHAR* BufferEnd, FFeedbackContext* Warn)
{
    // The end of the buffer isn't passed on, so the text has to end with a zero, as the FString in
    // CreateFromText does.
    return new (InParent, Name, Flags) UTextBuffer(Buffer);
}
