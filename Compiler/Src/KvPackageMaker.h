#pragma once
// Creates classes from their declarations. Each step is done for all classes, super classes first, before the
// next step begins. So the order of declarations doesn't matter.

#include "KvBody.h"
#include "KvDeclarations.h"

class FPackageMaker
{
public:
    FPackageMaker(UPackage* InPackage, FMessages& InMessages,
                  std::span<UPackage* const> OtherCompiledPackages,
                  const std::function<void(UClass*)>& InPresetDefaults)
        : Package(InPackage)
        , Messages(InMessages)
        , Symbols(InPackage, OtherCompiledPackages)
        , PresetDefaults(InPresetDefaults)
    {
    }
    void Make(TArray<FClassDeclaration>& Classes);

private:
    // Runs Action, which makes one item, such as a function. If this fails, only that item is missing; the
    // error has already been reported.
    template<class T>
    static void Attempt(T&& Action)
    {
        try
        {
            Action();
        }
        catch (FCompileError&)
        {
        }
    }
    // Runs one step of the compilation for each class that has a source text.
    void ForAll(void (FPackageMaker::*Step)(FClassDeclaration&))
    {
        for (FClassDeclaration* Class : SortedClasses)
            Attempt([&] { (this->*Step)(*Class); });
    }

    // Make classes, types and variables
    void MakeClass(FClassDeclaration& Class);
    void WarnOfNamesake(const FClassDeclaration& Class);
    UClass* DeclareNew(const FClassDeclaration& Declaration, UClass* Super);
    static UClass* Refill(UClass* Class, UClass* Super);
    static void CheckNative(const FClassDeclaration& Class, const UClass* Super);
    void MakeTypes(FClassDeclaration& Class);
    void CompleteStruct(FStructDeclaration& Declaration, const FTokenizedText& Text, const FToken& Token);
    FType GetCompleteType(const FClassDeclaration& Class, const FTypeName& Name);
    void MakeVariables(FClassDeclaration& Class);
    void WarnIfHidden(const FClassDeclaration& Class, const FToken& Name) const;
    void AddVariable(const FClassDeclaration& Class, UStruct* Owner, const FVariableDeclaration& Variable);
    static void LinkNew(const FClassDeclaration& Class, UStruct* Struct, const FToken& Token);

    // Make states and functions, still without their code
    void MakeHeaders(FClassDeclaration& Class);
    void MakeState(FClassDeclaration& Class, FStateDeclaration& Declaration);
    static void CheckUnique(const FClassDeclaration& Class, const FToken& Name, const UField* Other);
    static UBOOL IsAuto(const FClassDeclaration& Class, const FStateDeclaration& Declaration);
    void FailIgnored(const FClassDeclaration& Class, const FToken& Event);
    void MakeHeader(FClassDeclaration& Class, UState* Owner, FFunctionDeclaration& Declaration);
    void AddParameters(const FClassDeclaration& Class, const FFunctionDeclaration& Declaration,
                       UFunction* Function);
    void CheckSignature(const FClassDeclaration& Class, const FFunctionDeclaration& Declaration,
                        UFunction* Other);

    // Compile the code of functions and states, and replication conditions
    void MakeCode(FClassDeclaration& Class);
    void MakeBody(FClassDeclaration& Class, UState* State, FFunctionDeclaration& Declaration);
    void MakeStateCode(FClassDeclaration& Class, FStateDeclaration& Declaration);
    void MakeReplication(FClassDeclaration& Class);
    static void CheckReplicable(const FClassDeclaration& Class, const FToken& Name, const UProperty* Property,
                                const UFunction* Function);
    void Replicate(const FClassDeclaration& Class, const FToken& Name, _WORD Offset, UBOOL IsReliable);
    void Store(const FClassDeclaration& Class, const FCode& Code, UStruct* Owner, const FToken& Token);
    void Inherit(UClass* Class);

    // These functions set the default values of the classes. They also store in each class what the editor
    // needs: its source text, and the list of classes that it depends on.
    TArray<UClass*> GetClasses() const; // all classes of the package, each after its super class
    void MakeDefaults(UClass* Class);
    void ImportDefault(const FClassDeclaration& Class, const FDefaultLine& Line);
    void WarnOfMissing(const FTokenizedText& Text, const FDefaultLine& Line, const UClass* Kind,
                       const FString& Path) const;
    void MakeSource(FClassDeclaration& Class);
    void MakeDependencies(FClassDeclaration& Class);

    UPackage* Package;
    FMessages& Messages;
    FSymbols Symbols;
    const std::function<void(UClass*)>& PresetDefaults;
    TArray<FClassDeclaration*> SortedClasses;     // declarations of all classes, each after its super class
    TMap<FName, FClassDeclaration*> Declarations; // the class declarations, by class name
    // Structs that were created, but don't have their members yet. The map's values are the declarations from
    // which CompleteStruct adds the members.
    TMap<UField*, FStructDeclaration*> IncompleteStructs;
};
