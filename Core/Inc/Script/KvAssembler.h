#pragma once
// Builds script code, functions, states and classes from C++. The compiler uses it, package Core is declared
// with it, and tests write their scripts with it.
//
//     using namespace KvCode;
//     FFunctionBuilder Sum(Class, TEXT("int Sum(int N)"));
//     Sum.Local(TEXT("int Total"));
//     const FCode N = Sum(TEXT("N")), Total = Sum(TEXT("Total"));
//     Sum.Finish(While(Native(NATIVE_Greater_IntInt, {N, Int(0)}),
//                      Native(NATIVE_AddEqual_IntInt, {Total, N}) + Native(NATIVE_SubtractSubtract_Int, {N})) +
//                Return(Total));
//
//     UState* Resting = DeclareState(Class, TEXT("Resting"), STATE_Auto);
//     FinishState(Resting, Label(FName(NAME_Begin)) + Native(NATIVE_Log, {Str(TEXT("Good night"))}) + Stop());
//
// Operands are not converted implicitly: pass an int to a native that expects a float through Convert.

#include "Script/KvScript.h"
#include "Package/KvPackage.h"

// ---- Building bytecode -------------------------------------------------------------------------------------

// A jump target in a script. Code can jump to it before its position is known.
struct CORE_API FCodeLabel
{
    FCodeLabel();
    INT Id;
};

// A piece of bytecode that is being built: its bytes, and the positions of its labels. When it is appended to
// another piece, these positions are adjusted.
class CORE_API FCode
{
public:
    FCode() = default;
    explicit FCode(INT Token) { Put<BYTE>(BYTE(Token)); }

    // Append bytes, other pieces of script, and labels
    template<class T>
    FCode& Put(const T& Operand)
    {
        static_assert(sizeof(T) <= 4);
        const INT Index = Bytes.Add(sizeof(T));
        std::memcpy(&Bytes(Index), static_cast<const void*>(&Operand), sizeof(T));
        return *this;
    }
    FCode& Put(const FCode& Piece);
    FCode& PutLabel(FCodeLabel Label);  // places the label before the next byte
    FCode& PutOffset(FCodeLabel Label); // appends the label's position as a 16-bit word
    FCode& PutStateLabel(FName Label);  // makes the next byte an entry point of the state's code
    FCode operator+(const FCode& Next) const { return FCode(*this).Put(Next); }

    INT Length() const { return Bytes.Num(); }
    // Returns whether both pieces of code consist of the same bytes. The targets of jumps aren't compared.
    UBOOL IsSame(const FCode& Other) const;

    // Stores the code as the script of a function, a state or a class, which all derive from UStruct. For a
    // state, also stores a table of its labels behind the code.
    void Store(UStruct* Struct) const;

    // The type of the value that this code computes. Other code needs it to use the value as an operand.
    const UProperty* Variable = nullptr; // the variable that this code refers to; null for other code
    INT ValueSize = 0;
    INT Depth = 0; // nesting depth of the expressions

private:
    struct FMark
    {
        enum EKind
        {
            LabelDefinition,
            LabelReference,
            StateLabel
        } Kind;
        INT Position;
        INT Label;
        FName Name;
    };
    TArray<BYTE> Bytes;
    TArray<FMark> Marks;
};

// A list of operands, from an initialiser list or an array. The list only refers to the operands, so it must
// not outlive them.
template<class T>
class TItems
{
public:
    TItems(std::initializer_list<T> List)
    {
        First = List.begin();
        Last = List.end();
    }
    TItems(const TArray<T>& Array) : First(Array.begin()), Last(Array.end()) {}
    const T* begin() const { return First; }
    const T* end() const { return Last; }

private:
    const T* First;
    const T* Last;
};

namespace KvCode
{
using FOperands = TItems<FCode>;

// Make code for constant values
CORE_API FCode Int(INT Value);
CORE_API FCode Float(FLOAT Value);
CORE_API FCode Byte(BYTE Value);
CORE_API FCode Bool(UBOOL Value);
CORE_API FCode Str(const TCHAR* Text);
CORE_API FCode Name(FName Value);
CORE_API FCode Object(UObject* Value); // makes a reference to an object or a class; null gives None
CORE_API FCode Vector(FLOAT X, FLOAT Y, FLOAT Z);
CORE_API FCode Rotator(INT Pitch, INT Yaw, INT Roll);
CORE_API FCode Self();
CORE_API FCode Nothing(); // stands for an optional parameter that a call omits

// Make code that refers to variables
CORE_API FCode Var(const UProperty* Property); // a variable of the running function or of its object
CORE_API FCode DefaultVar(const UProperty* Property);
CORE_API FCode Member(const FCode& Struct, const UProperty* Property);
CORE_API FCode Element(const FCode& Array, const FCode& Index);
CORE_API FCode Count(const FCode& Array);

// Make code that refers to a member of another object, or to a default value of a class
CORE_API FCode In(const FCode& Object, const FCode& Member);
CORE_API FCode InDefaults(const FCode& Class, const FCode& Member);

// Make code for function calls. ValueSize is the size in bytes of the value that the function returns. You
// can omit it, unless you pass the code of the call to one of these two functions:
//
// Switch() compares the returned value with its cases, and needs to know how many bytes to compare.
//
// In() makes the call on another object. If that object is None when the script runs, the function isn't
// called. Its returned value is then replaced by zeros, and In() needs to know how many.
CORE_API FCode Native(INT Number, FOperands Parms);
// calls the function of that name in the object's current state, or else in its class
CORE_API FCode Call(FName Function, FOperands Parms, INT ValueSize = 0);
// Calls the class's function, even if the object's state overrides it.
CORE_API FCode CallGlobal(FName Function, FOperands Parms, INT ValueSize = 0);
// Calls exactly this function, even if it is overridden.
CORE_API FCode Call(UFunction* Function, FOperands Parms);
CORE_API FCode And(const FCode& A, const FCode& B);
CORE_API FCode Or(const FCode& A, const FCode& B);

// Make code that converts a value to another type, casts an object or a class, or compares two structs
CORE_API FCode Convert(EExprToken Token, const FCode& Value);
CORE_API FCode CastTo(UClass* Class, const FCode& Object); // a null Class accepts every object
CORE_API FCode CastToClass(UClass* MetaClass, const FCode& Class);
CORE_API FCode Equal(UStruct* Struct, const FCode& A, const FCode& B);

// Makes the code of the expression 'new'. Outer and Name are code, too, and may be empty.
CORE_API FCode New(const FCode& Outer, const FCode& Name, const FCode& Class);

// Make code for statements
CORE_API FCode Let(const FCode& Variable, const FCode& Value);
CORE_API FCode If(const FCode& Condition, const FCode& Then, const FCode& Else = {});
CORE_API FCode While(const FCode& Condition, const FCode& Body);
CORE_API FCode ForEach(const FCode& IteratorCall, const FCode& Body);
CORE_API FCode ExitForEach(); // required before each return or jump that leaves a ForEach body
CORE_API FCode Return(const FCode& Value = Nothing());
CORE_API FCode Assert(INT Line, const FCode& Condition);
struct FCase
{
    FCode Value;
    FCode Body; // the case's code; falls through to the next case unless it jumps to the switch's end
};
CORE_API FCode Switch(const FCode& Value, TItems<FCase> Cases, const FCode& Default = {},
                      FCodeLabel End = {});
CORE_API FCode Jump(FCodeLabel Label);
CORE_API FCode Label(FCodeLabel Label);

// Make code for states: labels, jumps to them, and 'stop'
CORE_API FCode Label(FName Label);
CORE_API FCode GotoLabel(const FCode& Label);
CORE_API FCode Stop();
} // namespace KvCode

// ---- Declaring classes and members -------------------------------------------------------------------------

// Appends a property to a struct, a class or a function. Declaration has the syntax of script, for example:
//     config int Scores[4]
//     array<string> Names
//     edit(Looks) class<Actor> Kind
// The type can be byte, int, float, bool, name, string, object or class, or the name of an enumeration, a
// struct or a class. The modifiers are config, globalconfig, localized, transient, travel, input, const,
// edit, export and native. After the last property, call the owner's function Link, which computes its memory
// layout.
CORE_API UProperty* DeclareProperty(UStruct* Owner, const TCHAR* Declaration, DWORD Flags = 0);

// The types that script knows by a word, such as "int", and the classes of their properties
struct FBuiltInType
{
    const TCHAR* Word;
    UClass* Class;
};
extern CORE_API const FBuiltInType BuiltInTypes[6];

// The type of a property. Class is the class of the property object, such as UIntProperty. TypeObject is the
// enumeration, struct or class that the property's values belong to, or null.
struct FPropertyType
{
    UClass* Class;
    UField* TypeObject = nullptr;
    UBOOL IsArray = 0; // the property is a dynamic array of this type
};

// Makes a property without adding it to its owner's list of fields.
CORE_API UProperty* MakeProperty(UField* Owner, FName Name, const FPropertyType& Type);

// Declares a struct with its properties: "int Low, int High"
CORE_API UStruct* DeclareStruct(UStruct* Owner, const TCHAR* Name, const TCHAR* Properties,
                                UStruct* Super = nullptr);
// Declares an enumeration. Values lists its names, such as "Red, Green".
CORE_API UEnum* DeclareEnum(UStruct* Owner, const TCHAR* Name, const TCHAR* Values);
CORE_API UConst* DeclareConst(UStruct* Owner, const TCHAR* Name, const TCHAR* Value);

// Declares a class with its properties. Functions and states are added afterwards.
CORE_API UClass* DeclareClass(UPackage* Package, const TCHAR* Name, UClass* Super,
                              std::initializer_list<const TCHAR*> Properties = {});
CORE_API void SetMemberFlags(UClass* Class); // sets CLASS_Config and CLASS_Localized if members need them
// Changes the default value of a property in the class and in its subclasses.
CORE_API void SetDefault(UClass* Class, const TCHAR* Property, const TCHAR* Value);

// Replicates properties and functions of the class while the condition holds. Calls of unreliable functions
// may get lost.
CORE_API void DeclareReplication(UClass* Class, const FCode& Condition,
                                 std::initializer_list<const TCHAR*> Fields, UBOOL IsReliable = 0);

// Declare a native function or an event. Declaration has the form that member tables use: "int(string S,
// string Find)". Number is INDEX_NONE for a function without a number; Modifiers can be latent and iterator.
// An event without a script override does nothing.
CORE_API UFunction* DeclareNative(UState* Owner, INT Number, const TCHAR* Name, const TCHAR* Declaration,
                                  const TCHAR* Modifiers = TEXT(""));
CORE_API UFunction* DeclareEvent(UState* Owner, const TCHAR* Name, const TCHAR* Declaration);

// Makes a function of a class or a state: "singular bool Touch(object Other, out int Count)". Modifiers are
// singular, native, native(146), latent, iterator, exec, static and simulated.
class CORE_API FFunctionBuilder
{
public:
    FFunctionBuilder(UState* InOwner, const TCHAR* Declaration);
    FFunctionBuilder& Local(const TCHAR* Declaration);

    // Returns a variable by name: the function's own, or else the object's.
    FCode operator()(const TCHAR* Name) const;

    // Stores the body and adds the function to its owner. A native function needs no body.
    UFunction* Finish(const FCode& Body = {});

private:
    UState* Owner;
    UFunction* Function;
};

// Makes a state. Build its functions with FFunctionBuilder before you call FinishState.
CORE_API UState* DeclareState(UClass* Class, const TCHAR* Name, DWORD Flags = 0, UState* Super = nullptr);
CORE_API void FinishState(UState* State, const FCode& Code, std::initializer_list<EName> IgnoredEvents = {});
