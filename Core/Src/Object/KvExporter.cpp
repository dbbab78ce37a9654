// Exporters, which write objects as text or in foreign file formats.

#include "KvExportMarks.h"
#include "Script/KvClassTable.h"

// Finds an exporter that fits an object and a file type, and lets it write the object to an
// archive, an output device or a file. Each of the three export functions first puts its exporter
// in an FExporterChoice, which warns if there is none and settles who deletes it. ExportToFile
// builds on the other two: bText selects one of them to collect the output in memory, and only
// then is the file written. The output itself comes from ExportText or ExportBinary of the
// exporter's class.
void UExporter::StaticConstructor()
{
    DeclareMembers(StaticClass());
}

void UExporter::Serialize(FArchive& Ar)
{
    guard(UExporter::Serialize);
    UObject::Serialize(Ar);
    Ar << SupportedClass << Formats;
    unguard;
}

// Fallback for exporter classes without a text form: writes nothing and returns 0.
UBOOL UExporter::ExportText(UObject*, const TCHAR*, FOutputDevice&, FFeedbackContext*)
{
    return 0;
}

UBOOL UExporter::ExportBinary(UObject*, const TCHAR*, FArchive&, FFeedbackContext*)
{
    return 0;
}

// ---- Choosing an exporter ----------------------------------------------------------------------------------

static UBOOL SupportsFormat(const UExporter* Exporter, const TCHAR* FileType)
{
    for (const FString& Format : Exporter->Formats)
        if (Format == FileType || Format == TEXT("*"))
            return 1;
    return 0;
}

// Returns a new exporter, which the caller must delete, or null if no class fits. The first
// fitting class in the order of the object table wins, so one that lists the format "*" can come
// before one that names the file type.
UExporter* UExporter::FindExporter(UObject* Object, const TCHAR* FileType)
{
    guard(UExporter::FindExporter);
    checkthat(Object);
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
    {
        UClass* Class = static_cast<UClass*>(*It);
        if (!Class->IsChildOf(UExporter::StaticClass()))
            continue;
        // The default object already holds the class's SupportedClass and Formats, so an exporter
        // is constructed only for the class that is chosen.
        const UExporter* Defaults = static_cast<UExporter*>(Class->GetDefaultObject());
        if (Defaults->SupportedClass && Object->IsA(Defaults->SupportedClass) &&
            SupportsFormat(Defaults, FileType))
            return ConstructObject<UExporter>(Class);
    }
    return nullptr;
    unguard;
}

// Holds the exporter to use. If the caller has passed none, finds one, and deletes it at the end.
class FExporterChoice
{
public:
    FExporterChoice(UObject* Object, UExporter* Given, const TCHAR* FileType)
        : Exporter(Given ? Given : UExporter::FindExporter(Object, FileType))
        , IsOwned(!Given)
    {
        if (!Exporter)
            GWarn->Logf(TEXT("No %s exporter found for %s"), FileType, Object->GetFullName());
    }
    // Destructors are noexcept by default, so without noexcept(false) an exception thrown while
    // the exporter is deleted would end the program at once.
    ~FExporterChoice() noexcept(false)
    {
        if (IsOwned)
            delete Exporter;
    }
    // A copy would delete the same exporter a second time.
    FExporterChoice(const FExporterChoice&) = delete;
    FExporterChoice& operator=(const FExporterChoice&) = delete;
    explicit operator bool() const { return Exporter != nullptr; }
    UExporter* operator->() const { return Exporter; }
    UExporter* Get() const { return Exporter; }

private:
    UExporter* Exporter;
    UBOOL IsOwned;
};

// ---- Exporting to archives and output devices --------------------------------------------------------------

void UExporter::ExportToArchive(UObject* Object, UExporter* Exporter, FArchive& Ar, const TCHAR* FileType)
{
    guard(UExporter::ExportToArchive);
    checkthat(Object);
    const FExporterChoice Choice(Object, Exporter, FileType);
    if (!Choice)
        return;
    // FindExporter has already tested this for an exporter it found, so the check matters for one
    // passed in by the caller.
    checktext(Object->IsA(Choice->SupportedClass), "Object->IsA(Exporter->SupportedClass)");
    Choice->ExportBinary(Object, FileType, Ar, GWarn);
    unguard;
}

void UExporter::ExportToOutputDevice(UObject* Object, UExporter* Exporter, FOutputDevice& Out,
                                     const TCHAR* FileType, INT Indent)
{
    guard(UExporter::ExportToOutputDevice);
    checkthat(Object);
    const FExporterChoice Choice(Object, Exporter, FileType);
    if (!Choice)
        return;
    checktext(Object->IsA(Choice->SupportedClass), "Object->IsA(Exporter->SupportedClass)");
    const FExportMarks Marks(Object);
    // The exporter may belong to a caller that is still using it, so its indent is put back
    // afterwards. With TextIndent 2 and Indent 5, the text is written at 5, and the caller goes on
    // at 2.
    const INT OldIndent = std::exchange(Choice->TextIndent, Indent);
    Choice->ExportText(Object, FileType, Out, GWarn);
    Choice->TextIndent = OldIndent;
    unguard;
}

// ---- Exporting to files ------------------------------------------------------------------------------------

static UBOOL HasContent(const TCHAR* Filename, const FString& Text)
{
    FString Old;
    return appLoadFileToString(Old, Filename) && appStrcmp(*Old, *Text) == 0;
}

static UBOOL HasContent(const TCHAR* Filename, const TArray<BYTE>& Bytes)
{
    TArray<BYTE> Old;
    // The sizes are compared first, so that appMemcmp never reads past the end of the shorter
    // array.
    return appLoadFileToArray(Old, Filename) && Old.Num() == Bytes.Num() &&
           appMemcmp(Old.GetData(), Bytes.GetData(), Old.Num()) == 0;
}

static UBOOL MayReplace(const TCHAR* Filename, UBOOL IsIdentical, UBOOL Prompt)
{
    if (IsIdentical)
    {
        GLog->Logf(TEXT("Not replacing %s because identical"), Filename);
        return 0;
    }
    return !Prompt || GWarn->YesNof(LocalizeQuery("Overwrite", TEXT("Core")), *appToDisplayPath(Filename));
}

// Returns 1 also if MayReplace leaves the old file in place, and 0 if there is no exporter or
// saving fails.
UBOOL UExporter::ExportToFile(UObject* Object, UExporter* Exporter, const TCHAR* Filename,
                              UBOOL NoReplaceIdentical, UBOOL Prompt)
{
    guard(UExporter::ExportToFile);
    checkthat(Object);
    const TCHAR* FileType = appFExt(Filename);
    const FExporterChoice Choice(Object, Exporter, FileType);
    if (!Choice)
        return 0;

    UBOOL Saved;
    if (Choice->bText)
    {
        FStringOutputDevice Text;
        // Passing the chosen exporter on means that the inner FExporterChoice doesn't own it, and
        // it stays alive until this function ends.
        ExportToOutputDevice(Object, Choice.Get(), Text, FileType, 0);
        if (NoReplaceIdentical && !MayReplace(Filename, HasContent(Filename, Text), Prompt))
            return 1;
        Saved = appSaveStringToFile(Text, Filename);
    }
    else
    {
        TArray<BYTE> Bytes;
        FByteArrayWriter Writer(Bytes);
        ExportToArchive(Object, Choice.Get(), Writer, FileType);
        if (NoReplaceIdentical && !MayReplace(Filename, HasContent(Filename, Bytes), Prompt))
            return 1;
        Saved = appSaveArrayToFile(Bytes, Filename);
    }
    if (!Saved)
        GWarn->Logf(LocalizeError("ExportOpen", TEXT("Core")), Object->GetFullName(),
                    *appToDisplayPath(Filename));
    return Saved;
    unguard;
}
