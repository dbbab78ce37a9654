// The object system's console commands.

#include <algorithm>
#include "Base/KvCommandTable.h"
#include "Core.h"
#include "Object/KvTypedValue.h"
#include "Script/KvServerScript.h"

// ---- Archives for memory and reference reports -------------------------------------------------------------

class FArchiveByteCount : public FArchive
{
public:
    // The constructor does the whole measurement: Serialize reports sizes through CountBytes,
    // which adds them up. Both totals are ready once the archive exists, and their initial zeros
    // are in place before this body runs.
    explicit FArchiveByteCount(UObject* Object) { Object->Serialize(*this); }
    void CountBytes(DWORD Num, DWORD Max) override
    {
        NumBytes += Num;
        MaxBytes += Max;
    }

    QWORD NumBytes = 0, MaxBytes = 0;
};

// Counts how often one object refers to a given target. ObjRefs creates one as a temporary for
// each object and only tests whether Count is above zero.
class FArchiveCountRefs : public FArchive
{
public:
    FArchiveCountRefs(UObject* Referencer, const UObject* InTarget) : Target(InTarget)
    {
        // Serialize calls the operator below, which compares with Target, so Target must be set in
        // the initialiser list before this runs.
        Referencer->Serialize(*this);
    }
    FArchive& operator<<(UObject*& Reference) override
    {
        // The comparison gives 0 or 1, so an object that refers to the target twice ends with a
        // Count of 2.
        Count += LoadReference(Reference) == Target;
        return *this;
    }
    using FArchive::operator<<;

    INT Count = 0;

private:
    const UObject* Target;
};

// Prints an object's references to other packages.
class FArchiveShowReferences : public FArchive
{
public:
    FArchiveShowReferences(FOutputDevice& InOutput, UObject* InPackage, UObject* InObject,
                           const TArray<UObject*>& InExclude)
        : Output(InOutput)
        , Package(InPackage)
        , Object(InObject)
        , Exclude(InExclude)
    {
        // Printing happens during construction. The output device and the exclude list are held by
        // reference, so both must outlive the archive.
        Object->Serialize(*this);
    }
    FArchive& operator<<(UObject*& Reference) override
    {
        const UObject* Target = LoadReference(Reference);
        // Skips null, the package itself, and objects directly in the package or in an excluded
        // one. Only the immediate outer is compared, so a target nested inside another object
        // counts as a reference to report.
        if (!Target || Target == Package || Target->GetOuter() == Package ||
            Exclude.IndexOf(Target->GetOuter()) != INDEX_NONE)
            return *this;
        // The heading waits for the first reported reference, so objects that refer to nothing
        // outside print nothing at all.
        if (!HasHeading)
            Output.Logf(TEXT("   %s references:"), Object->GetFullName());
        HasHeading = 1;
        Output.Logf(TEXT("      %s"), Target->GetFullName());
        return *this;
    }
    using FArchive::operator<<;

private:
    FOutputDevice& Output;
    UObject* Package;
    UObject* Object;
    const TArray<UObject*>& Exclude;
    UBOOL HasHeading = 0;
};

// ---- Class defaults ----------------------------------------------------------------------------------------

// Parses the names of a class and one of its properties. Reports names that don't exist.
static UProperty* ParseProperty(const TCHAR*& Cmd, FOutputDevice& Ar, UClass*& Class)
{
    // Cmd is a reference and moves past each name that is read. After both names, it points at the
    // rest of the line, which ExecSet uses as the new value.
    const FString ClassName = ParseToken(Cmd, 0);
    Class = FindObject<UClass>(ANY_OUTER, *ClassName);
    if (!Class)
    {
        Ar.Logf(NAME_ExecWarning, TEXT("Unrecognized class %s"), *ClassName);
        return nullptr;
    }
    const FString PropertyName = ParseToken(Cmd, 0);
    UProperty* Property = FindField(Class, *PropertyName);
    if (!Property)
        Ar.Logf(NAME_ExecWarning, TEXT("Unrecognized property %s"), *PropertyName);
    // A property is only returned when its class was found too, so callers need to test just this
    // result before they use Class.
    return Property;
}

static void ExecGet(const TCHAR* Cmd, FOutputDevice& Ar)
{
    UClass* Class;
    const UProperty* Property = ParseProperty(Cmd, Ar, Class);
    if (!Property)
        return;
    FString Value;
    // Passes the same address as value and default, so that a value isn't left out for being equal
    // to the default. Only element 0 of a static array is exported. A class without default data
    // gives an empty line.
    if (BYTE* Defaults = Class->Defaults.GetData())
        Property->ExportText(0, Value, Defaults, Defaults, PORT_Localized);
    Ar.Log(Value);
}

// Returns whether people may change the property. Native code manages the others, and relies on their values: the
// native ones, such as Class, and const ones that the level editor doesn't offer, such as an actor's zone.
static UBOOL MaySet(const UProperty* Property)
{
    const DWORD Flags = Property->PropertyFlags;
    // A native property is refused even if it is editable. A const one is accepted only with
    // PROP_Edit, and one with none of these flags is accepted.
    return !(Flags & PROP_Native) && (!(Flags & PROP_Const) || (Flags & PROP_Edit));
}

static void ExecSet(const TCHAR* Cmd, FOutputDevice& Ar)
{
    UClass* Class;
    UProperty* Property = ParseProperty(Cmd, Ar, Class);
    if (!Property)
        return;
    if (!MaySet(Property))
    {
        Ar.Logf(NAME_ExecWarning, TEXT("%s can't be changed"), Property->GetName());
        return;
    }
    // Removes the spaces between the property name and the value, so that the text to import
    // begins with the value itself.
    while (*Cmd == ' ')
        Cmd++;
    // The result is an error text, and an empty one means success.
    if (const FString Fault = UObject::GlobalSetProperty(Cmd, Class, Property, Property->Offset, 1))
        Ar.Log(NAME_ExecWarning, *Fault);
}

// ---- Garbage collection and references ---------------------------------------------------------------------

// Collects garbage. Postpones this while script runs: a running statement may be about to write into an
// object that has no other reference.
static void ObjGarbage(const TCHAR* Cmd, FOutputDevice& Ar)
{
    // The assignment also clears an earlier postponed request if no script is running, because the
    // collection below then happens at once.
    UObject::GObjCollectAtTick = GScriptEntryTag != 0;
    if (UObject::GObjCollectAtTick)
        return;
    // Purging is enabled just for this collection, and the previous setting is put back
    // afterwards.
    const UBOOL OldNoPurge = UObject::GObjNoPurge;
    UObject::GObjNoPurge = 0;
    UObject::CollectGarbage(GIsEditor ? RF_Native | RF_KeepUnref : RF_Native);
    UObject::GObjNoPurge = OldNoPurge;
}

// Works together with ObjMarkCheck: this flags all objects that exist now, and a later check lists
// those without the flag, such as objects created in between. Neither command clears the flag.
static void ObjMark(const TCHAR* Cmd, FOutputDevice& Ar)
{
    GLog->Log(TEXT("Marking objects"));
    for (FObjectCursor It; It; ++It)
        It->SetFlags(RF_CheckMark);
}

static void ObjMarkCheck(const TCHAR* Cmd, FOutputDevice& Ar)
{
    GLog->Log(TEXT("Unmarked objects:"));
    for (FObjectCursor It; It; ++It)
        if (!(It->GetFlags() & RF_CheckMark))
            GLog->Logf(TEXT("%s"), It->GetFullName());
}

static void ObjRefs(const TCHAR* Cmd, FOutputDevice& Ar)
{
    UClass* Class = nullptr;
    UObject* Object = nullptr;
    // The class has to be parsed first, because it decides what type of object the name is looked
    // up as. Object is tested as well, since the code below dereferences it.
    if (!ParseObject(Cmd, TEXT("CLASS="), Class, ANY_OUTER) ||
        !ParseObject(Cmd, TEXT("NAME="), Class, Object, ANY_OUTER) || !Object)
        return;

    Ar.Log(TEXT(""));
    Ar.Logf(TEXT("Referencers of %s:"), Object->GetFullName());
    // Serialises every object once to find direct referencers. The object itself is listed too if
    // it refers to itself.
    for (FObjectCursor It; It; ++It)
        if (FArchiveCountRefs(*It, Object).Count)
            Ar.Logf(TEXT("   %s"), It->GetFullName());

    Ar.Log(TEXT(""));
    Ar.Logf(TEXT("Shortest reachability from root to %s:"), Object->GetFullName());
    const TArray<UObject*> Path = FArchiveTraceRoute::FindShortestRootPath(Object);
    for (UObject* Step : Path)
    {
        // Only the first step is labelled, because it is the one that keeps the rest of the path
        // alive. Path(0) is never read for an empty path, as the loop body doesn't run then.
        const TCHAR* Kind = Step != Path(0)                ? TEXT("")
                            : Step->GetFlags() & RF_Native ? TEXT(" (native)")
                                                           : TEXT(" (root)");
        Ar.Logf(TEXT("   %s%s"), Step->GetFullName(), Kind);
    }
    if (!Path.Num())
        Ar.Log(TEXT("   (Object is not currently rooted)"));
    Ar.Log(TEXT(""));
}

static void ObjDependencies(const TCHAR* Cmd, FOutputDevice& Ar)
{
    UPackage* Package = nullptr;
    if (!ParseObject(Cmd, TEXT("PACKAGE="), Package, nullptr) || !Package)
        return;
    TArray<UObject*> Exclude;
    // Each number is looked up on its own, so gaps are allowed: EXCLUDE0= and EXCLUDE3= work
    // without 1 and 2. The highest is EXCLUDE15=.
    for (INT i = 0; i < 16; i++)
    {
        FString Name;
        if (Parse(Cmd, *FString::Printf(TEXT("EXCLUDE%i="), i), Name))
            Exclude.AddItem(UObject::CreatePackage(nullptr, *Name));
    }
    Ar.Logf(TEXT("Dependencies of %s:"), Package->GetPathName());
    // Looks only at objects directly in the package. The temporary archive prints its report while
    // it is being constructed.
    for (FObjectCursor It; It; ++It)
        if (It->GetOuter() == Package)
            FArchiveShowReferences(Ar, Package, *It, Exclude);
}

// ---- Object lists and statistics ---------------------------------------------------------------------------

INT CompareObjectNames(const UObject** A, const UObject** B)
{
    const TCHAR* ClassNames[] = {(*A)->GetClass()->GetName(), (*B)->GetClass()->GetName()};
    if (const INT Order = appStrcmp(ClassNames[0], ClassNames[1]))
        return Order;
    // Reads the number behind the class name, so that Light9 sorts before Light12, which a plain
    // text comparison would reverse. For Light12 of class Light, it skips 5 characters and returns
    // 12.
    const auto GetNumber = [](const UObject* Object)
    {
        const TCHAR* Name = Object->GetName();
        // Min keeps the pointer inside the name if the name is shorter than the class name. For an
        // object Map of class Texture, it skips 3 characters, reaches the terminator and gives 0.
        return appAtoi(Name + Min(appStrlen(Name), appStrlen(Object->GetClass()->GetName())));
    };
    return GetNumber(*A) - GetNumber(*B);
}

// Number and memory of objects, in total or for one class
struct FMemoryUsage
{
    // The object itself in a list of objects, the class in a list of classes, and null for the
    // total
    const UObject* Object;
    INT Count;
    QWORD NumBytes, MaxBytes;

    // Adds one measured object. An entry that is filled through this method must therefore start
    // with a Count of 0.
    void Add(const FArchiveByteCount& Bytes)
    {
        Count++;
        NumBytes += Bytes.NumBytes;
        MaxBytes += Bytes.MaxBytes;
    }
};

static INT ListObjects(TArray<FMemoryUsage>& Objects, UBOOL Verbose, FOutputDevice& Ar)
{
    std::stable_sort(Objects.begin(), Objects.end(),
                     [](FMemoryUsage A, FMemoryUsage B)
                     {
                         // Largest MaxBytes first, then by name. The lambda takes copies because
                         // CompareObjectNames needs pointers to non-const pointers, which const
                         // references couldn't provide.
                         return A.MaxBytes != B.MaxBytes ? A.MaxBytes > B.MaxBytes
                                                         : CompareObjectNames(&A.Object, &B.Object) < 0;
                     });
    INT DeletedCount = 0;
    Ar.Log(TEXT(" "));
    Ar.Logf(TEXT("%-78s %10s %10s"), TEXT("Object"), TEXT("NumBytes"), TEXT("MaxBytes"));
    for (const FMemoryUsage& Usage : Objects)
    {
        // The cast is needed because IsPendingKill isn't a const method.
        const UBOOL IsDeleted = const_cast<UObject*>(Usage.Object)->IsPendingKill();
        // Counted before the Verbose test, so the result includes deleted objects that aren't
        // printed.
        DeletedCount += IsDeleted != 0;
        if (Verbose || !IsDeleted)
            Ar.Logf(TEXT("%-78s %10i %10i %s"), Usage.Object->GetFullName(), INT(Usage.NumBytes),
                    INT(Usage.MaxBytes), IsDeleted ? TEXT("X") : TEXT(" "));
    }
    Ar.Log(TEXT(" "));
    return DeletedCount;
}

static void ListClasses(TArray<FMemoryUsage>& Classes, FOutputDevice& Ar)
{
    std::stable_sort(Classes.begin(), Classes.end(),
                     [](const FMemoryUsage& A, const FMemoryUsage& B) { return A.MaxBytes > B.MaxBytes; });
    Ar.Logf(TEXT("%-30s %6s %10s %10s"), TEXT("Class"), TEXT("Count"), TEXT("NumKBytes"), TEXT("MaxKBytes"));
    // The integer division rounds down: 1535 bytes are shown as 1.
    for (const FMemoryUsage& Usage : Classes)
        Ar.Logf(TEXT("%-30s %6i %10i %10i"), Usage.Object->GetName(), Usage.Count, INT(Usage.NumBytes / 1024),
                INT(Usage.MaxBytes / 1024));
    Ar.Log(TEXT(" "));
}

static void ObjList(const TCHAR* Cmd, FOutputDevice& Ar)
{
    Ar.Log(TEXT("Objects:"));
    Ar.Log(TEXT(""));
    const UBOOL Verbose = ParseCommand(&Cmd, TEXT("VERBOSE"));
    UClass* Class = nullptr;
    UPackage *Package = nullptr, *Inside = nullptr;
    // The results are ignored, because a filter that isn't given simply leaves its pointer null.
    ParseObject(Cmd, TEXT("CLASS="), Class, ANY_OUTER);
    ParseObject(Cmd, TEXT("PACKAGE="), Package, nullptr);
    ParseObject(Cmd, TEXT("INSIDE="), Inside, nullptr);
    const UBOOL HasFilter = Class || Package || Inside;

    FMemoryUsage Total{};
    TArray<FMemoryUsage> Classes, Objects;
    for (FObjectCursor It; It; ++It)
    {
        // One matching filter is enough. CLASS also accepts subclasses, PACKAGE needs the object
        // directly in the package, and INSIDE accepts any depth.
        const UBOOL Passes = (Class && It->IsA(Class)) || (Package && It->GetOuter() == Package) ||
                             (Inside && It->IsIn(Inside));
        if (HasFilter && !Passes)
            continue;
        const FArchiveByteCount Bytes(*It);
        Total.Add(Bytes);
        FMemoryUsage* OfClass =
            std::find_if(Classes.begin(), Classes.end(),
                         [&](const FMemoryUsage& Usage) { return Usage.Object == It->GetClass(); });
        // Adding an entry can move the array, so the pointer is taken again from the returned
        // index. The entry starts with zeros because Add below counts this object.
        if (OfClass == Classes.end())
            OfClass = &Classes(Classes.AddItem({It->GetClass(), 0, 0, 0}));
        OfClass->Add(Bytes);
        // Single objects are only collected with a filter. Without one, the report consists of the
        // classes and the total.
        if (HasFilter)
            Objects.AddItem({*It, 1, Bytes.NumBytes, Bytes.MaxBytes});
    }

    const INT DeletedCount = Objects.Num() ? ListObjects(Objects, Verbose, Ar) : 0;
    if (Classes.Num())
        ListClasses(Classes, Ar);
    // Converts bytes to units of 1024 * 1024, so 1572864 bytes are printed as 1.500M.
    Ar.Logf(TEXT("%i Objects (%.3fM / %.3fM)"), Total.Count, DOUBLE(Total.NumBytes) / 1048576.0,
            DOUBLE(Total.MaxBytes) / 1048576.0);
    Ar.Logf(TEXT("%i Deleted Objects"), DeletedCount);
}

static void ShowClasses(const UClass* Class, FOutputDevice& Ar, INT Indent)
{
    Ar.Logf(TEXT("%s%s"), appSpc(Indent), Class->GetName());
    // Searches all classes for direct children and prints each child's subtree before the next
    // child. The recursion ends at classes without children.
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
        if (const UClass* Child = static_cast<UClass*>(*It); Child->GetSuperClass() == Class)
            ShowClasses(Child, Ar, Indent + 2);
}

static void ObjClasses(const TCHAR* Cmd, FOutputDevice& Ar)
{
    ShowClasses(UObject::StaticClass(), Ar, 0);
}

static void ObjHash(const TCHAR* Cmd, FOutputDevice& Ar)
{
    FName::DisplayHash(Ar);
}

static void ObjVfHash(const TCHAR* Cmd, FOutputDevice& Ar)
{
    Ar.Log(TEXT("Class VfHashes:"));
    for (FObjectCursor It(UState::StaticClass()); It; ++It)
    {
        Ar.Logf(TEXT("%s:"), It->GetName());
        const UState* State = static_cast<UState*>(*It);
        for (INT i = 0; i < 256; i++)
        {
            INT Length = 0;
            // Counts the fields chained in this slot. Empty slots are printed too, with length 0.
            for (const UField* Field = State->VfHash[i]; Field; Field = Field->HashNext)
                Length++;
            Ar.Logf(TEXT("   %i: %i"), i, Length);
        }
    }
}

static void ObjLinkers(const TCHAR* Cmd, FOutputDevice& Ar)
{
    Ar.Log(TEXT("Linkers:"));
    for (UObject* Loader : UObject::GObjLoaders)
    {
        const ULinkerLoad* Linker = CastChecked<ULinkerLoad>(Loader);
        INT NameBytes = 0;
        for (const FName& Name : Linker->NameMap)
            if (!(Name == NAME_None))
                NameBytes += 14 + 2 * appStrlen(*Name);
        // The first size after Names is the table of FName entries, the second the sum computed
        // above. Multiplying before dividing by 1024 keeps small tables from losing more than the
        // final rounding.
        Ar.Logf(TEXT("%s (%s): Names=%i (%iK/%iK) Imports=%i (%iK) Exports=%i (%iK) Gen=%i Lazy=%i"),
                *Linker->Filename, Linker->LinkerRoot->GetFullName(), Linker->NameMap.Num(),
                Linker->NameMap.Num() * INT(sizeof(FName)) / 1024, NameBytes / 1024, Linker->ImportMap.Num(),
                Linker->ImportMap.Num() * INT(sizeof(FObjectImport)) / 1024, Linker->ExportMap.Num(),
                Linker->ExportMap.Num() * INT(sizeof(FObjectExport)) / 1024,
                Linker->Summary.Generations.Num(), Linker->LazyLoaderList.Num());
    }
}

// ---- General commands and command tables -------------------------------------------------------------------

static void ExecMem(const TCHAR* Cmd, FOutputDevice& Ar)
{
    GMalloc->DumpAllocs();
}

static void ExecDumpNatives(const TCHAR* Cmd, FOutputDevice& Ar)
{
    // An index is free if its entry still points to the handler for undefined functions.
    for (INT i = 0; i < EX_Max; i++)
        if (GNatives[i] == &TNativeFunc<&UObject::execUndefined>::Call)
            GLog->Logf(TEXT("Native index %i is available"), i);
}

static void ExecTime(const TCHAR* Cmd, FOutputDevice& Ar)
{
    GLog->Logf(TEXT("GTime = %f"), GTempTime.GetFloat());
}

UBOOL UObject::StaticExec(const TCHAR* Cmd, FOutputDevice& Ar)
{
    static constexpr FCommand Commands[] = {
        {TEXT("MEM"), ExecMem},    {TEXT("DUMPNATIVES"), ExecDumpNatives},
        {TEXT("GET"), ExecGet},    {TEXT("SET"), ExecSet},
        {TEXT("GTIME"), ExecTime},
    };
    static constexpr FCommand ObjCommands[] = {
        {TEXT("GARBAGE"), ObjGarbage},
        {TEXT("MARK"), ObjMark},
        {TEXT("MARKCHECK"), ObjMarkCheck},
        {TEXT("REFS"), ObjRefs},
        {TEXT("HASH"), ObjHash},
        {TEXT("CLASSES"), ObjClasses},
        {TEXT("DEPENDENCIES"), ObjDependencies},
        {TEXT("LIST"), ObjList},
        {TEXT("VFHASH"), ObjVfHash},
        {TEXT("LINKERS"), ObjLinkers},
    };
    guard(UObject::StaticExec);
    // ParseCommand moves Cmd past OBJ, so the next word selects the entry. An unknown word after
    // OBJ isn't looked up in the general table.
    if (ParseCommand(&Cmd, TEXT("OBJ")))
        return RunCommand(ObjCommands, Cmd, Ar);
    return RunCommand(Commands, Cmd, Ar);
    unguard;
}

// ---- Calling script functions ------------------------------------------------------------------------------

UBOOL UObject::ScriptConsoleExec(const TCHAR* Cmd, FOutputDevice& Ar, UObject* Executor)
{
    guard(UObject::ScriptConsoleExec);
    TCHAR Word[NAME_SIZE];
    // Returning 0 tells the caller that the line wasn't handled here.
    if (!GIsScriptable || !ParseToken(Cmd, Word, NAME_SIZE, 0))
        return 0;
    // Only looks the word up, so that mistyped commands don't add entries to the name table. An
    // unknown word gives NAME_None.
    const FName FunctionName(Word, NAMEFIND_Find);
    UFunction* Function = FunctionName == NAME_None ? nullptr : FindFunction(FunctionName);
    if (!Function || !(Function->FunctionFlags & FUNC_Exec) || !appMayReplaceCommand(Function, Word))
        return 0;

    TArray<BYTE> Parms;
    // Zeroed memory is a valid empty value for parameters such as strings. The cleanup at the end
    // relies on this for parameters that were never parsed.
    Parms.AddZeroed(Function->ParmsSize);
    UBOOL Failed = 0;
    for (TFieldCursor<UProperty> It(Function); It; ++It)
    {
        // Stops at the return value or at the first local variable, since neither is read from the
        // command.
        if ((It->PropertyFlags & (PROP_Parm | PROP_ReturnParm)) != PROP_Parm)
            break;
        const UObjectProperty* Reference = Cast<UObjectProperty>(*It);
        // If the first parameter is an object of a type that fits Executor, it is filled in
        // without using any typed text.
        if (*It == Function->Children && Executor && Reference && Executor->IsA(Reference->PropertyClass))
        {
            *reinterpret_cast<UObject**>(&Parms(It->Offset)) = Executor;
            continue;
        }
        BYTE* const Value = Parms.GetData() + It->Offset;
        if (It->IsA(UStrProperty::StaticClass())) // a text is the rest of the line, and can begin with ';'
        {
            while (*Cmd == ' ')
                Cmd++;
            *reinterpret_cast<FString*>(Value) = Cmd;
            continue;
        }
        ParseNext(&Cmd);
        // Copies just this one value, so that the import can't read into the next parameter. Its
        // length then moves Cmd forward.
        const FString Typed(INT(appFindValueEnd(Cmd, TEXT(" \t")) - Cmd), Cmd);
        Cmd += Typed.Len();
        // If the value is missing, ImportText makes numbers 0 and names None, and refuses all others.
        if (Typed ? !appReadTypedValue(*It, Typed, Value) : It->ImportText(*Typed, Value, 0) != nullptr)
            continue;
        // A missing or invalid optional parameter only ends the parsing: the function still runs,
        // and the parameters after it stay zero. For a required one, the call is skipped.
        Failed = !(It->PropertyFlags & PROP_OptionalParm);
        if (Failed)
            Ar.Logf(LocalizeError("BadProperty", TEXT("Core")), Function->GetName(), It->GetName());
        break;
    }
    if (!Failed)
        ProcessEvent(Function, Parms.GetData());

    // Runs after a failed parse too, because strings that were already read own memory. Testing
    // PROP_Parm alone means that a return value with this flag is destroyed as well.
    for (TFieldCursor<UProperty> It(Function); It && (It->PropertyFlags & PROP_Parm); ++It)
        It->DestroyValue(Parms.GetData() + It->Offset);
    // Returns 1 even if a parameter was bad: the command was recognised and the error has been
    // reported.
    return 1;
    unguardf((TEXT("(%s)"), GetFullName()));
}
