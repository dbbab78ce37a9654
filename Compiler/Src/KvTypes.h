#pragma once
// The types of values, and everything that texts can name: types, variables, functions, states, operators.

#include "KvUsablePackages.h"
#include "KvScript.h"
#include "KvTokens.h"

constexpr INT MAX_DIM = 16384; // a package stores no higher index

// ---- Types -------------------------------------------------------------------------------------------------

enum ETypeKind : BYTE
{
    TYPE_None, // what gives no value
    TYPE_Byte,
    TYPE_Int,
    TYPE_Float,
    TYPE_Bool,
    TYPE_Name,
    TYPE_String,
    TYPE_Object,
    TYPE_Struct,
};

struct FType
{
    ETypeKind Kind = TYPE_None;
    UBOOL IsArray = 0;      // a dynamic array of such values
    INT Dim = 1;            // elements of a static array
    UField* Of = nullptr;   // the struct, the object's class or the byte's enumeration
    UClass* Meta = nullptr; // of a class: the one that it derives from

    FType() = default;
    FType(ETypeKind InKind, UField* InOf = nullptr, UClass* InMeta = nullptr)
        : Kind(InKind)
        , Of(InOf)
        , Meta(InMeta)
    {
    }
    explicit FType(const UProperty* Property); // null gives TYPE_None

    UBOOL IsClass() const { return Kind == TYPE_Object && Of == UClass::StaticClass(); }
    UBOOL IsSingle() const { return !IsArray && Dim == 1; }
    UStruct* GetStruct() const { return static_cast<UStruct*>(Of); } // of a struct or an object
    FType GetElement() const;
    UBOOL IsSame(const FType& Other) const;
    FString Describe() const;    // "int", "class<Pawn>"
    FString DescribeOne() const; // "an int"
};

UBOOL IsActor(UClass* Class); // it lives in a level

ETypeKind FindPlainType(FName Word); // "int": TYPE_None for a name that is no such word

// The token that turns one type into another: INDEX_NONE without any, 0 where the value stays as it is
INT FindConversion(const FType& From, const FType& To);

// ---- Operators ---------------------------------------------------------------------------------------------

enum EOperatorForm : BYTE
{
    FORM_Binary,  // Add_IntInt
    FORM_Prefix,  // Subtract_PreInt
    FORM_Postfix, // AddAdd_Int
    FORM_Max
};

struct FOperator
{
    FSign Sign;
    const TCHAR* Stem; // how the names of its functions begin
    INT Level;         // the higher, the closer it binds; 0 for those that change a variable
};
inline constexpr FOperator Operators[] = {
    {"||", TEXT("OrOr"), 1},
    {"^^", TEXT("XorXor"), 1},
    {"&&", TEXT("AndAnd"), 2},
    {"|", TEXT("Or"), 3},
    {"^", TEXT("Xor"), 4},
    {"&", TEXT("And"), 5},
    {"==", TEXT("EqualEqual"), 6},
    {"!=", TEXT("NotEqual"), 6},
    {"~=", TEXT("ComplementEqual"), 6},
    {"<", TEXT("Less"), 7},
    {">", TEXT("Greater"), 7},
    {"<=", TEXT("LessEqual"), 7},
    {">=", TEXT("GreaterEqual"), 7},
    {"$", TEXT("Concat"), 8},
    {"@", TEXT("At"), 8},
    {"<<", TEXT("LessLess"), 9},
    {">>", TEXT("GreaterGreater"), 9},
    {">>>", TEXT("GreaterGreaterGreater"), 9},
    {"+", TEXT("Add"), 10},
    {"-", TEXT("Subtract"), 10},
    {"*", TEXT("Multiply"), 11},
    {"/", TEXT("Divide"), 11},
    {"%", TEXT("Percent"), 11},
    {"dot", TEXT("Dot"), 11},
    {"cro", TEXT("Cross"), 11}, // a sign has three characters
    {"**", TEXT("MultiplyMultiply"), 12},
    {"+=", TEXT("AddEqual"), 0},
    {"-=", TEXT("SubtractEqual"), 0},
    {"*=", TEXT("MultiplyEqual"), 0},
    {"/=", TEXT("DivideEqual"), 0},
    {"!", TEXT("Not"), 0},
    {"~", TEXT("Complement"), 0},
    {"++", TEXT("AddAdd"), 0},
    {"--", TEXT("SubtractSubtract"), 0},
};
const FOperator* FindOperator(const FToken& Token); // null for all that is none

// ---- Names -------------------------------------------------------------------------------------------------

struct FEnumValue
{
    UEnum* Enum;
    INT Value;
};

// For messages about objects that texts name by a path
FName GetObjectName(const FString& Path);
FString AdvisePath(const UClass* Kind, const FString& Path);

// For a default value that can't be read
FString AdviseDefault(const FType& Type, const FString& Value);

// Knows all loaded packages, and what the compiler adds to them.
class FSymbols
{
public:
    FSymbols(UPackage* InPackage, std::span<UPackage* const> OthersMade);

    // Additions. A field is appended to its owner's list.
    void AddField(UStruct* Owner, UField* Field);
    void AddClass(UClass* Class) { AddType(Class); }
    UProperty* AddProperty(UStruct* Owner, FName Name, const FType& Type, INT Dim = 1, DWORD Flags = 0,
                           FName Category = NAME_None);

    // Types. From is the class whose text names them: its own and inherited ones come first.
    UField* FindType(FName Name, const UClass* From);
    UClass* FindClass(FName Name);

    // The same, as a declaration has them. Those that can't be are mistakes.
    FType GetType(const FTokenizedText& Text, const FTypeName& Name, const UClass* From);
    INT GetDim(const FTokenizedText& Text, const FToken* Dim, const FType& Type, UClass* From) const;
    const FEnumValue* FindEnumValue(FName Name, const UClass* From) const;

    // The classes whose types and fields the user's code needs
    void SetUser(UClass* Class); // null: nobody's
    const TArray<UClass*>* GetUsed(UClass* Class) const { return Used.Find(Class); }

    // An object by its name or path; loads the package that it lies in. Only classes are found there without its name.
    UObject* FindObject(UClass* Class, const FString& Name);

    UBOOL IsPackage(FName Name) { return UsablePackages.Contains(Name); }

    // The class below that one, if any, that declares a variable or function of that name
    UClass* FindSubclassWith(const UClass* Of, FName Member) const;

    // Fields of a class, state or struct, inherited ones included
    UProperty* FindVariable(UStruct* Of, FName Name) const
    {
        return static_cast<UProperty*>(FindField(Of, Name, FIELD_Variable));
    }
    UFunction* FindFunction(UState* Of, FName Name) const
    {
        return static_cast<UFunction*>(FindField(Of, Name, FIELD_Function));
    }
    UState* FindState(UClass* Of, FName Name) const
    {
        return static_cast<UState*>(FindField(Of, Name, FIELD_State));
    }
    UConst* FindConst(UStruct* Of, FName Name) const
    {
        return static_cast<UConst*>(FindField(Of, Name, FIELD_Const));
    }

    // Places that the code of a state can go to, in the states that it expands, too
    void AddLabels(UState* State, const TArray<FName>& Labels) { StateLabels.Set(State, Labels); }
    UBOOL HasLabel(const UState* State, FName Label) const;

    // The function that one of a class or a state would override
    UFunction* FindOverridden(UState* Owner, FName Name) const;

    // The functions of all classes for an operator
    struct FOperatorFunction
    {
        UFunction* Function;
        FType Types[2]; // of its operands
    };
    const TArray<FOperatorFunction>& GetOperators(const FOperator& Operator, EOperatorForm Form) const
    {
        return OperatorFunctions[&Operator - Operators][Form];
    }

private:
    enum EFieldKind : BYTE
    {
        FIELD_Variable,
        FIELD_Function,
        FIELD_State,
        FIELD_Const,
        FIELD_Type,
    };
    struct FFieldKey
    {
        const UStruct* Owner;
        FName Name;
        EFieldKind Kind;
        bool operator==(const FFieldKey&) const = default;
        friend DWORD GetTypeHash(const FFieldKey& Key)
        {
            return (DWORD(reinterpret_cast<uintptr_t>(Key.Owner)) >> 4) * 31 + Key.Name.GetIndex() * 5 +
                   Key.Kind;
        }
    };
    static EFieldKind GetKind(const UField* Field);
    UField* FindField(UStruct* Of, FName Name, EFieldKind Kind) const;
    void KnowAll(); // that are in memory
    void KnowWithMembers(UStruct* Struct);
    void Know(UField* Field);
    const TArray<UField*>* FindTypes(FName Name);
    void AddType(UField* Type);
    void AddOperator(UFunction* Function);

    UPackage* Package;
    FUsablePackages UsablePackages;
    TMap<FFieldKey, UField*> Fields;
    TMap<FName, TArray<UField*>> Types;
    TMap<FName, TArray<FEnumValue>> EnumValues;
    TMap<UStruct*, UField**> Ends;                  // of the lists that grow
    TMap<const UState*, TArray<FName>> StateLabels; // of those whose code isn't made yet
    TMap<UClass*, TArray<UClass*>> Used;
    TArray<UClass*>* UsedNow = nullptr;
    TArray<FOperatorFunction> OperatorFunctions[std::size(Operators)][FORM_Max];
};
