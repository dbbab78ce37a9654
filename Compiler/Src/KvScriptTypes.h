#pragma once
// The types of values, and the symbols that source texts can name: types, variables, functions, states and
// operators.

#include "KvUsablePackages.h"
#include "KvTokens.h"
#include "Script/KvScript.h"

constexpr INT MAX_DIM = 16384; // the largest array size that a package can store

// ---- Types -------------------------------------------------------------------------------------------------

enum ETypeKind : BYTE
{
    TYPE_None, // no value, such as the result of a void function
    TYPE_Byte, // the BuiltInTypes (KvAssembler.h) begin here, in their order
    TYPE_Int,
    TYPE_Float,
    TYPE_Bool,
    TYPE_Name,
    TYPE_String,
    TYPE_Object,
    TYPE_Struct,
    TYPE_Max
};

struct FType
{
    ETypeKind Kind = TYPE_None;
    UBOOL IsArray = 0; // a dynamic array; the other members describe its elements
    INT Dim = 1;       // number of elements of a static array
    // Says more about the type than Kind: the struct for TYPE_Struct, the object's class for TYPE_Object, and
    // the enumeration for TYPE_Byte. Null for a plain byte and for all other kinds.
    UField* TypeObject = nullptr;
    UClass* MetaClass = nullptr; // for class references: the required base class

    FType() = default;
    FType(ETypeKind InKind, UField* InTypeObject = nullptr, UClass* InMetaClass = nullptr)
        : Kind(InKind)
        , TypeObject(InTypeObject)
        , MetaClass(InMetaClass)
    {
    }
    explicit FType(const UProperty* Property); // a null property gives TYPE_None

    UBOOL IsClass() const { return Kind == TYPE_Object && TypeObject == UClass::StaticClass(); }
    UBOOL IsSingle() const { return !IsArray && Dim == 1; }
    UStruct* GetStruct() const { return static_cast<UStruct*>(TypeObject); } // only for structs and objects
    FType GetElement() const;
    UBOOL IsSame(const FType& Other) const;
    FString Describe() const;            // returns the type's name, such as "int" or "class<Pawn>"
    FString DescribeWithArticle() const; // returns the name with an article, such as "an int"
};

UBOOL IsActor(UClass* Class); // whether objects of the class are actors

UClass* GetPropertyClass(ETypeKind Kind); // returns the class of the properties that hold such values

ETypeKind FindBuiltInType(FName Word); // returns TYPE_None if the word isn't a built-in type such as "int"

// Returns the byte code token that converts values of the type From to the type To. Returns 0 if the values
// need no conversion, and INDEX_NONE if they can't be converted.
INT FindConversion(const FType& From, const FType& To);

// ---- Operators ---------------------------------------------------------------------------------------------

enum EOperatorForm : BYTE
{
    FORM_Binary,  // binary operators: functions named like Add_IntInt
    FORM_Prefix,  // prefix operators: functions named like Subtract_PreInt
    FORM_Postfix, // postfix operators: functions named like AddAdd_Int
    FORM_Max
};

struct FOperator
{
    FPunctuator Punctuator;
    const TCHAR* Stem; // start of the operator functions' names, such as "Add" of Add_IntInt
    INT Precedence;    // precedence: higher binds more strongly; 0 for unary and assignment operators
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
    {"cro", TEXT("Cross"), 11}, // the operator "cross", cut to the three letters that an FPunctuator can hold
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
const FOperator* FindOperator(const FToken& Token); // returns null if the token isn't an operator

// ---- Symbol table and error hints --------------------------------------------------------------------------

struct FEnumValue
{
    UEnum* Enum;
    INT Value;
};

// Helpers for messages about references to missing objects: the object's name, and a hint to correct its path
FName GetObjectName(const FString& Path);
FString AdvisePath(const UClass* Kind, const FString& Path);

// The symbol table: everything declared in loaded packages and in the package that is compiled.
class FSymbols
{
public:
    FSymbols(UPackage* InPackage, std::span<UPackage* const> OtherCompiledPackages);

    // Declares new symbols. A field is appended to its owner's list of children.
    void AddField(UStruct* Owner, UField* Field);
    void AddClass(UClass* Class) { AddType(Class); }
    UProperty* AddProperty(UStruct* Owner, FName Name, const FType& Type, INT Dim = 1, DWORD Flags = 0,
                           FName Category = NAME_None);

    // Properties don't tell an array with one element, such as "int A[1]", from a plain variable. So AddArray
    // stores the arrays that the package declares. For an array of another package, IsArray searches the source
    // text of its class.
    void AddArray(const UProperty* Property) { Arrays.Set(Property, 1); }
    UBOOL IsArray(const UProperty* Property);

    // Finds types. From is the class whose text uses the name: its own and inherited types are preferred.
    UField* FindType(FName Name, const UClass* From);
    UClass* FindClass(FName Name);

    // Resolve a declaration's type and array size. Invalid ones are reported as errors.
    FType GetType(const FTokenizedText& Text, const FTypeName& Name, const UClass* From);
    INT GetDim(const FTokenizedText& Text, const FToken* Dim, const FType& Type, UClass* From) const;
    const FEnumValue* FindEnumValue(FName Name, const UClass* From) const;

    // Records which classes the code of a class depends on
    void RecordDependencies(UClass* Class); // records the classes that Class uses; null stops recording
    const TArray<UClass*>* GetDependencies(UClass* Class) const { return Dependencies.Find(Class); }

    // Finds an object by its name or path. A path also finds an object in a package that isn't loaded yet,
    // and loads it. For a class, the name is enough for this.
    UObject* FindObject(UClass* Class, const FString& Name);

    UBOOL IsPackage(FName Name) { return UsablePackages.Contains(Name); }
    // Returns another package whose file has a class of this name, or NAME_None. Doesn't load it.
    FName FindNamesake(FName Class) { return UsablePackages.FindOwnerOfClass(Class); }

    // Returns the nearest subclass of Owner that declares a variable or function of this name, or null.
    UClass* FindSubclassWith(const UClass* Owner, FName Member) const;

    // Find a field by name in a class, state or struct, or in those that it inherits from
    UProperty* FindVariable(UStruct* Owner, FName Name) const
    {
        return static_cast<UProperty*>(FindField(Owner, Name, FIELD_Variable));
    }
    UFunction* FindFunction(UState* Owner, FName Name) const
    {
        return static_cast<UFunction*>(FindField(Owner, Name, FIELD_Function));
    }
    UState* FindState(UClass* Owner, FName Name) const
    {
        return static_cast<UState*>(FindField(Owner, Name, FIELD_State));
    }
    UConst* FindConst(UStruct* Owner, FName Name) const
    {
        return static_cast<UConst*>(FindField(Owner, Name, FIELD_Const));
    }

    // Store and find the labels of state code. HasLabel also searches the super states.
    void AddLabels(UState* State, const TArray<FName>& Labels) { StateLabels.Set(State, Labels); }
    UBOOL HasLabel(const UState* State, FName Label) const;

    // Returns the inherited function that a function of this name in Owner would override.
    UFunction* FindOverridden(UState* Owner, FName Name) const;

    // All functions that implement an operator
    struct FOperatorFunction
    {
        UFunction* Function;
        FType Types[2]; // the types of the operator's operands
        UBOOL ChangesOperand() const { return (Function->Parms(0)->PropertyFlags & PROP_OutParm) != 0; }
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
    UField* FindField(UStruct* Owner, FName Name, EFieldKind Kind) const;
    void AddAllSymbols(); // adds all classes in memory to the symbol table
    void AddWithMembers(UStruct* Struct);
    void AddSymbol(UField* Field);
    const TArray<UField*>* FindTypes(FName Name);
    void AddType(UField* Type);
    void AddOperator(UFunction* Function);

    UPackage* Package;
    FUsablePackages UsablePackages;
    TMap<FFieldKey, UField*> Fields;
    TMap<const UProperty*, BYTE> Arrays; // the results of IsArray, and the arrays that AddArray stores
    TMap<FName, TArray<UField*>> Types;
    TMap<FName, TArray<FEnumValue>> EnumValues;
    TMap<UStruct*, UField**> Ends; // the end of each owner's list of children, where AddField appends
    TMap<const UState*, TArray<FName>> StateLabels; // labels of states whose code isn't compiled yet
    TMap<UClass*, TArray<UClass*>> Dependencies;
    TArray<UClass*>* CurrentDependencies = nullptr;
    TArray<FOperatorFunction> OperatorFunctions[std::size(Operators)][FORM_Max];
};
