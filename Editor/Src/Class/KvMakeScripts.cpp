// SCRIPT MAKE: compiles classes while a level is open.

#include "KvEditorCommand.h"
#include "../Level/KvLevelLight.h"
#include "../Resource/KvClosedBuilders.h"
#include "../Resource/KvOpenPackages.h"
#include "KvClassSwap.h"
#include "KvScriptPackages.h"
#include "KvScripts.h"

// ---- Packages to compile -----------------------------------------------------------------------------------

// Whether the class's source text, or that of a class that it uses, has changed since the class was compiled. Its
// dependencies store the checksums of these texts. One of them is the dependency on itself.
static UBOOL IsOutOfDate(const UClass* Class)
{
    const auto HasChanged = [](const FDependency& Used) { return Used.Class && !Used.IsUpToDate(); };
    return !Class->Dependencies.Num() || std::ranges::any_of(Class->Dependencies, HasChanged);
}

static TArray<UPackage*> FindChangedPackages(const FScriptPackages& Packages)
{
    TArray<UPackage*> Changed;
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
        if (const UClass* Class = static_cast<UClass*>(*It); Class->ScriptText && IsOutOfDate(Class))
            Changed.AddUnique(Class->GetOuterUPackage());
    return Packages.GetAffected(Changed);
}

// ---- Compiling ---------------------------------------------------------------------------------------------

struct FOutcome
{
    TArray<FCompilerMessage> Messages;
    UClass* Class = nullptr; // compiled class whose old version can't be replaced; null: there is none
    FString Reason;          // why Class can't be replaced
    UBOOL IsObject = 0;      // an object prevents it, which may be in the level
};

// An actor of the level, and the native class that it must keep. Otherwise, the level could be saved but not
// loaded: its actors must be Actors, and the objects that describe its zones ZoneInfos.
struct FLevelActor
{
    explicit FLevelActor(AActor* InActor)
        : Actor(InActor)
        , Kind(Actor->IsA(AZoneInfo::StaticClass()) ? AZoneInfo::StaticClass() : AActor::StaticClass())
    {
    }

    // Returns why the actor can't be loaded with the new version of its class, or an empty string.
    FString FindObstacle() const
    {
        if (!Actor->IsA(Kind))
            return FString::Printf(TEXT("it must stay a subclass of %s while there is %s"), Kind->GetName(),
                                   Actor->GetPathName());
        if (Actor->GetClass()->ClassFlags & CLASS_Abstract)
            return FString::Printf(TEXT("it can't be abstract while there is %s"), Actor->GetPathName());
        return {};
    }

    AActor* Actor;
    UClass* Kind;
};

static FOutcome Compile(const TArray<UPackage*>& Packages, const ULevel* Level)
{
    std::vector<FLevelActor> Actors;
    if (Level)
        for (AActor* Actor : Level->Actors)
            if (Actor)
                Actors.emplace_back(Actor);

    FClassSwap Swap(Packages);
    FOutcome Outcome;
    Outcome.Messages = Swap.Compile();
    if (HasErrors(Outcome.Messages))
        return Outcome;
    for (const FLevelActor& Existing : Actors)
        if (const FString Obstacle = Existing.FindObstacle())
        {
            Outcome.Class = Existing.Actor->GetClass();
            Outcome.Reason = Obstacle;
            return Outcome;
        }
    // Undo could bring back a deleted actor whose class is abstract now. So the classes are compiled again without
    // the level, which clears the undo history.
    for (FObjectCursor It(AActor::StaticClass()); Level && It; ++It)
        if (It->GetClass()->ClassFlags & CLASS_Abstract)
        {
            Outcome.Class = It->GetClass();
            Outcome.IsObject = 1;
            return Outcome;
        }
    const FClassSwap::FConflict Conflict = Swap.FindConflict();
    if (!Conflict.Object)
    {
        Swap.Commit();
        return Outcome;
    }
    Outcome.Class = Conflict.Class;
    Outcome.IsObject = !Conflict.Object->IsA(UField::StaticClass());
    Outcome.Reason = FString::Printf(Outcome.IsObject ? TEXT("its variables can't change while there is %s")
                                                      : TEXT("what is missing now is needed by %s"),
                                     Conflict.Object->GetPathName());
    return Outcome;
}

// The values of structs and numbers that the level's actors have. A map file contains structs without the names of
// their members. So if these members change while the level is unloaded, the actors get wrong values. A number whose
// type changes is lost. This class keeps the values as text, which fits the new type, too.
class FActorValues
{
public:
    explicit FActorValues(const ULevel* Level)
    {
        for (AActor* Actor : Level->Actors)
            for (TFieldCursor<UProperty> It(Actor ? Actor->GetClass() : nullptr); It; ++It)
                for (INT i = 0; CanChange(*It) && i < It->ArrayDim; i++)
                    if (const FString Text = GetText(Actor, *It, i))
                        Values.push_back(
                            {Actor->GetName(), It->GetName(), IsPlainNumber(*It), It->GetClass(), i, Text});
    }

    // Corrects the values that have become wrong. Returns whether there were any.
    UBOOL Restore(const ULevel* Level) const
    {
        UBOOL HasRestored = 0;
        for (const FValue& Value : Values)
        {
            AActor* Actor = FindObject<AActor>(Level->GetOuter(), *Value.Actor);
            const UProperty* Property = Actor ? FindField(Actor->GetClass(), *Value.Property) : nullptr;
            if (!Property || !CanChange(Property) || Value.Index >= Property->ArrayDim ||
                IsPlainNumber(Property) != Value.IsNumber ||
                (Value.IsNumber && Property->GetClass() == Value.Type) ||
                appStrcmp(*GetText(Actor, Property, Value.Index), *Value.Text) == 0)
                continue;
            const INT Position = Property->Offset + Value.Index * Property->ElementSize;
            BYTE* Data = reinterpret_cast<BYTE*>(Actor) + Position;
            Property->CopySingleValue(Data, Actor->GetClass()->Defaults.GetData() + Position);
            ImportOldValue(Property, Value.Text, Data);
            HasRestored = 1;
        }
        return HasRestored;
    }

private:
    struct FValue
    {
        FString Actor, Property;
        UBOOL IsNumber;
        const UClass* Type; // the property's class, such as UIntProperty
        INT Index;
        FString Text;
    };

    // Whether the property is a number or contains structs, and is declared in script. Native classes never change.
    static UBOOL CanChange(const UProperty* Property)
    {
        if (IsPlainNumber(Property))
            return !(Property->PropertyFlags & PROP_Transient) &&
                   !static_cast<const UClass*>(Property->GetOuter())->NativeSize;
        const UArrayProperty* Array = Cast<UArrayProperty>(Property);
        const UStructProperty* Struct = Cast<UStructProperty>(Array ? Array->Inner : Property);
        return Struct && !(Property->PropertyFlags & PROP_Transient) &&
               !Struct->Struct->GetOwnerClass()->NativeSize;
    }

    static FString GetText(AActor* Actor, const UProperty* Property, INT Index)
    {
        FString Text;
        Property->ExportText(Index, Text, reinterpret_cast<BYTE*>(Actor),
                             Actor->GetClass()->Defaults.GetData(), PORT_Delimited | PORT_Exact);
        return Text;
    }

    std::vector<FValue> Values;
};

// Unloads the level and closes the brush builders while compiling, because the members of a class can't
// change while objects of it exist.
static FOutcome CompileWithoutObjects(UEditorEngine& Editor, const TArray<UPackage*>& Packages)
{
    const FClosedBuilders ClosedBuilders(*Editor.Windows);
    const FActorValues Values(Editor.EditLevel);
    FOutcome Outcome;
    Editor.RunWithoutLevel([&] { Outcome = Compile(Packages, nullptr); });
    if (Values.Restore(Editor.EditLevel))
        Editor.UndoTracker->MarkChanged(); // the map's own file still has the old members
    return Outcome;
}

// ---- Result messages ---------------------------------------------------------------------------------------

static FString Describe(const FCompilerMessage& Message)
{
    return FString::Printf(TEXT("%s in %s, Line %i: %s"), Message.IsWarning ? TEXT("Warning") : TEXT("Error"),
                           *Message.File, Message.Line, *Message.Text);
}

static TArray<FString> GetMistakes(const FOutcome& Outcome)
{
    TArray<FString> Mistakes;
    for (const FCompilerMessage& Message : Outcome.Messages)
        if (!Message.IsWarning)
            Mistakes.AddItem(Describe(Message));
    if (Outcome.Class)
        Mistakes.AddItem(
            FString::Printf(TEXT("Error in %s, Line 1: %s"), Outcome.Class->GetName(), *Outcome.Reason));
    return Mistakes;
}

static FString DescribeSuccess(const FOutcome& Outcome, const TArray<UPackage*>& Packages)
{
    FString Names;
    for (const UPackage* Package : Packages)
        Names += (Names ? FString(TEXT(", ")) : FString()) + Package->GetName();
    const INT Warnings = Outcome.Messages.Num();
    return FString::Printf(TEXT("Compiled %s. "), *Names) +
           (Warnings == 0   ? FString(TEXT("There are no warnings."))
            : Warnings == 1 ? FString(TEXT("The log has a warning."))
                            : FString::Printf(TEXT("The log has %i warnings."), Warnings));
}

// ---- Compile command ---------------------------------------------------------------------------------------

// Marks packages as unsaved. The destructor removes the mark from packages that were unchanged before, except those for
// which Keep was called.
class FMadePackages
{
public:
    FMadePackages(UEditorEngine& Editor, const TArray<UPackage*>& Packages)
    {
        for (UPackage* Package : Packages)
            if (!(Package->PackageFlags & PKG_Edited))
                Unchanged.AddItem(Package);
        for (UPackage* Package : Packages)
            Editor.NotePackageChange(Package);
    }
    ~FMadePackages()
    {
        for (UPackage* Package : Unchanged)
            Package->PackageFlags &= ~PKG_Edited;
    }
    void Keep(UPackage* Package) { Unchanged.RemoveItem(Package); }

private:
    TArray<UPackage*> Unchanged;
};

void FScripts::Make(UBOOL MakesAll)
{
    guard(FScripts::Make);
    Results = TEXT("");
    Editor.Windows->FinishTyping();
    // Frees unreferenced objects. Otherwise they could prevent the compilation, because the members of a
    // class can't change while objects of the class exist.
    Editor.Packages->CollectGarbage();
    const TArray<UPackage*> Known = FScriptPackages().GetAll();
    for (UPackage* Package : Known)
        Editor.Packages->LoadFully(Package);
    const FScriptPackages All; // the dependencies are known only now
    const TArray<UPackage*> Changed = FindChangedPackages(All), Packages = MakesAll ? All.GetAll() : Changed;
    if (!Packages.Num())
    {
        Results = TEXT("No script has changed.");
        return;
    }
    FMadePackages Made(Editor, Packages);
    FDefaultsRelight Light(Editor);
    FOutcome Outcome = Compile(Packages, Editor.EditLevel);
    if (Outcome.IsObject)
        Outcome = CompileWithoutObjects(Editor, Packages);

    for (const FCompilerMessage& Message : Outcome.Messages)
        GLog->Log(*Describe(Message));
    const TArray<FString> Mistakes = GetMistakes(Outcome);
    for (const FString& Mistake : Mistakes)
        Results += Mistake + TEXT("\r\n");
    if (!Mistakes.Num())
    {
        // Compiling may have unloaded the level, which writes an automatic copy of the packages with their old
        // classes. This makes the next copy include the new ones.
        for (UPackage* Package : Changed)
        {
            Made.Keep(Package);
            Editor.NotePackageChange(Package);
        }
        Light.Finish();
        Results = DescribeSuccess(Outcome, Packages);
        GLog->Log(*Results);
        // Makes the property windows show the members of the new classes. Until then, they may still show
        // those of the replaced classes.
        Editor.Windows->RefreshProperties();
    }
    Editor.Packages->CollectGarbage();
    if (Mistakes.Num())
        appThrowf(TEXT("%s"), *Mistakes(0));
    unguard;
}

static void MakeScripts(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    Editor.Scripts->Make(ParseCommand(&Parms, TEXT("ALL")));
}

static FString GetResults(UEditorEngine& Editor, const TCHAR* Parms)
{
    return Editor.Scripts->Results;
}

static constexpr FEditorCommand Commands[] = {
    {TEXT("SCRIPT MAKE"), MakeScripts, COMMAND_Redraws, nullptr},
};
static constexpr FEditorQuery Queries[] = {
    {TEXT("TEXT"), TEXT("RESULTS"), GetResults},
};
static const FEditorTables Tables(Commands, Queries);
