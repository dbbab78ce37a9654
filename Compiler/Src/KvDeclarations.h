#pragma once
// The declarations of a class, as parsed from its text. Function bodies are kept as token ranges, and
// compiled when all declarations are known.

#include "KvTokens.h"

// A range of token indexes; Last is exclusive
struct FRange
{
    INT First = 0;
    INT Last = 0;
    UBOOL IsEmpty() const { return First >= Last; }
};

struct FVariableDeclaration
{
    FTypeName Type;
    const FToken* Name;
    const FToken* Dim; // the array size, a number or a constant; null if the variable is no array
    DWORD PropertyFlags;
    FName Category;
};

struct FFunctionDeclaration
{
    DWORD FunctionFlags;
    FTypeName Type; // the function's return type
    const FToken* Name;
    TArray<FVariableDeclaration> Parms;
    FRange Body;
    UFunction* Function = nullptr; // the function made from this declaration
};

// Progress of a declaration that is completed on demand. A declaration that is requested while it is being
// completed depends on itself, which is an error.
class FProgress
{
public:
    UBOOL IsBegun() const { return Step == Begun; }
    UBOOL IsDone() const { return Step == Done; }

    class FGuard
    {
    public:
        explicit FGuard(FProgress& InProgress) : Progress(InProgress) { Progress.Step = Begun; }
        ~FGuard() { Progress.Step = Done; }
        FGuard(const FGuard&) = delete;
        FGuard& operator=(const FGuard&) = delete;

    private:
        FProgress& Progress;
    };

private:
    enum EStep : BYTE
    {
        Waiting,
        Begun,
        Done
    } Step = Waiting;
};

struct FStateDeclaration
{
    DWORD StateFlags = 0;
    const FToken* Name = nullptr;
    const FToken* Super = nullptr;
    TArray<const FToken*> Ignores;
    TArray<FFunctionDeclaration> Functions;
    FRange Code;
    TArray<FName> Labels;    // the labels in the state's code
    UState* State = nullptr; // the state made from this declaration
    FProgress Progress;
};

struct FConstDeclaration
{
    const FToken* Name;
    const FToken* Value;
    UBOOL IsNegative;
};

struct FEnumDeclaration
{
    const FToken* Name;
    TArray<const FToken*> Values;
};

struct FClassDeclaration;
struct FStructDeclaration
{
    const FToken* Name = nullptr;
    const FToken* Super = nullptr;
    TArray<FVariableDeclaration> Members;
    const FClassDeclaration* Class = nullptr;
    UStruct* Struct = nullptr; // the struct made from this declaration
    FProgress Progress;
};

// A rule such as "reliable if (Role == ROLE_Authority) Oil, Glow;"
struct FReplicationDeclaration
{
    UBOOL IsReliable;
    FRange Condition;
    TArray<const FToken*> Fields;
};

struct FClassDeclaration
{
    explicit FClassDeclaration(FTokenizedText& InText) : Text(&InText) {}

    FTokenizedText* Text;
    const FToken* Name = nullptr; // the class's name; null if the class header is invalid
    const FToken* Super = nullptr;
    DWORD ClassFlags = 0;
    FName Config = NAME_None;

    TArray<FConstDeclaration> Constants;
    TArray<FEnumDeclaration> Enums;
    TArray<FStructDeclaration> Structs;
    TArray<FVariableDeclaration> Variables;
    TArray<FFunctionDeclaration> Functions;
    TArray<FStateDeclaration> States;
    TArray<FReplicationDeclaration> Replication;

    UClass* Class = nullptr;                 // the class made from this declaration
    TArray<FStateDeclaration*> SortedStates; // the states that were made, each after its super state
    UBOOL IsNative = 0;
    FProgress Progress;
};

void ReadDeclarations(FClassDeclaration& Class);
