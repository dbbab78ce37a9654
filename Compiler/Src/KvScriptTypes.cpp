// The types of script values, and the conversions between them.

#include <array>
#include <string_view>
#include "KvScriptTypes.h"
#include "Script/KvAssembler.h"

// Turns a property into an FType, names types for messages, and looks up the byte code token that
// converts one type to another. The FType constructor tests a property against the classes that
// GetPropertyClass returns. FindConversion reduces both types to indexes with GetConversionType,
// then reads the Conversions table, which is built at compile time from the token list. These
// indexes and BuiltInTypes rely on the order of ETypeKind.
UClass* GetPropertyClass(ETypeKind Kind)
{
    // TYPE_None must not get here: its index would be -1.
    return Kind == TYPE_Object   ? UObjectProperty::StaticClass()
           : Kind == TYPE_Struct ? UStructProperty::StaticClass()
                                 : BuiltInTypes[Kind - TYPE_Byte].Class;
}

FType::FType(const UProperty* Property)
{
    if (!Property)
        return;
    // The recursive call replaces the whole object, so IsArray is set after it. The array property
    // itself matches none of the tests below, so Kind and TypeObject stay those of the element.
    if (const UArrayProperty* Array = Cast<UArrayProperty>(Property))
    {
        *this = FType(Array->Inner);
        IsArray = 1;
    }
    Dim = Property->ArrayDim;
    for (INT i = TYPE_Byte; i < TYPE_Max; i++)
        if (Property->IsA(GetPropertyClass(ETypeKind(i))))
            Kind = ETypeKind(i);
    if (const UByteProperty* Byte = Cast<UByteProperty>(Property))
        TypeObject = Byte->Enum;
    if (const UObjectProperty* Object = Cast<UObjectProperty>(Property))
        TypeObject = Object->PropertyClass;
    // A class property is also an object property, so it has passed the cast above and now has
    // both TypeObject and MetaClass.
    if (const UClassProperty* Class = Cast<UClassProperty>(Property))
        MetaClass = Class->MetaClass;
    if (const UStructProperty* Struct = Cast<UStructProperty>(Property))
        TypeObject = Struct->Struct;
}

FType FType::GetElement() const
{
    FType Element = *this;
    // Removes one level per call: a static array loses its size first, and only a type with Dim 1
    // loses IsArray.
    if (Dim != 1)
        Element.Dim = 1;
    else
        Element.IsArray = 0;
    return Element;
}

// Bytes are compatible with all enumerations, so this ignores which enumeration a byte belongs to.
UBOOL FType::IsSame(const FType& Other) const
{
    return Kind == Other.Kind && IsArray == Other.IsArray && Dim == Other.Dim &&
           MetaClass == Other.MetaClass && (TypeObject == Other.TypeObject || Kind == TYPE_Byte);
}

FString FType::Describe() const
{
    // The order matters: TYPE_None has no entry in BuiltInTypes, and an object type without a
    // class has no TypeObject to ask for a name.
    FString Name = Kind == TYPE_None                            ? TEXT("nothing")
                   : Kind == TYPE_Object && !TypeObject         ? TEXT("none")
                   : Kind == TYPE_Object || Kind == TYPE_Struct ? TypeObject->GetName()
                                                                : BuiltInTypes[Kind - TYPE_Byte].Word;
    if (IsClass())
        Name = MetaClass && MetaClass != UObject::StaticClass()
                   ? FString::Printf(TEXT("class<%s>"), MetaClass->GetName())
                   : TEXT("class");
    if (IsArray)
        Name = FString::Printf(TEXT("array<%s>"), *Name);
    return Dim == 1 ? Name : FString::Printf(TEXT("%s[%i]"), *Name, Dim);
}

FString FType::DescribeWithArticle() const
{
    const FString Noun = Describe();
    if (Kind == TYPE_None || (Kind == TYPE_Object && !TypeObject))
        return Noun;
    // Goes by the first letter, in either case: "int" gives "an int", "float" gives "a float".
    const UBOOL IsVowel = appStrchr(TEXT("aeiou"), appToLower(**Noun)) != nullptr;
    return FString(IsVowel ? TEXT("an ") : TEXT("a ")) + Noun;
}

// Returns whether the class is an actor class: the C++ names of these classes start with 'A'.
UBOOL IsActor(UClass* Class)
{
    return Class && *Class->GetNameCPP() == 'A';
}

ETypeKind FindBuiltInType(FName Word)
{
    // Ignores case: "INT" matches entry 1, which gives TYPE_Byte + 1, or TYPE_Int.
    for (size_t i = 0; i < std::size(BuiltInTypes); i++)
        if (appStricmp(*Word, BuiltInTypes[i].Word) == 0)
            return ETypeKind(TYPE_Byte + i);
    return TYPE_None;
}

// ---- Conversions -------------------------------------------------------------------------------------------

// Names of types as they occur in the names of conversion tokens, such as ByteToInt
static constexpr std::string_view ConversionTypeNames[] = {"Byte",   "Int",    "Float",  "Bool",   "Name",
                                                           "String", "Object", "Vector", "Rotator"};
// Indexes into ConversionTypeNames. The seven names before them follow ETypeKind from TYPE_Byte
// on, so both orders must change together.
constexpr INT CONVERSION_Vector = 7;
constexpr INT CONVERSION_Rotator = 8;
constexpr INT CONVERSION_Max = 9;

static constexpr INT FindConversionType(std::string_view Name)
{
    for (INT i = 0; i < CONVERSION_Max; i++)
        if (ConversionTypeNames[i] == Name)
            return i;
    return INDEX_NONE;
}

// The conversion tokens by source and target type: ByteToInt is at [Byte][Int]. 0 if there is none.
static constexpr auto Conversions = []
{
    std::array<std::array<BYTE, CONVERSION_Max>, CONVERSION_Max> Result = {};
    const auto Add = [&](INT Number, std::string_view Name)
    {
        // Must come before the name is split, because the list also has tokens that aren't
        // conversions.
        if (Number < EX_FirstConversion || Number >= EX_ExtendedNative)
            return;
        // The search is case-sensitive, so the "to" in "Rotator" doesn't match. "ByteToInt" splits
        // at 4 into "Byte" and "Int". An unknown type name gives index -1, which stops the
        // compilation.
        const size_t To = Name.find("To");
        Result[FindConversionType(Name.substr(0, To))][FindConversionType(Name.substr(To + 2))] =
            BYTE(Number);
    };
#define KV_TOKEN(Number, Name, Declaration) Add(Number, #Name);
#define KV_NATIVE(Number, Name, Declaration)
#include "Script/KvObjectNatives.h"
#undef KV_NATIVE
    return Result;
}();

static INT GetConversionType(const FType& Type)
{
    if (!Type.IsSingle())
        return INDEX_NONE;
    // TYPE_None gives -1 here, which FindConversion rejects like INDEX_NONE.
    if (Type.Kind != TYPE_Struct)
        return Type.Kind - TYPE_Byte;
    // A struct named Vector that another class declares doesn't count.
    if (Type.TypeObject->GetOuter() != UObject::StaticClass())
        return INDEX_NONE;
    return Type.TypeObject->GetFName() == NAME_Vector    ? CONVERSION_Vector
           : Type.TypeObject->GetFName() == NAME_Rotator ? CONVERSION_Rotator
                                                         : INDEX_NONE;
}

INT FindConversion(const FType& From, const FType& To)
{
    if (From.IsSame(To))
        return 0;
    const INT FromType = GetConversionType(From), ToType = GetConversionType(To);
    if (FromType < 0 || ToType < 0)
        return INDEX_NONE;
    // Two object types with different classes end here, too: 0 doesn't tell whether the classes
    // are related, so callers must check that.
    if (FromType == ToType)
        return 0;
    const INT Token = Conversions[FromType][ToType];
    // 0 means "no token" in the table but "no conversion needed" to callers, so it is replaced.
    return Token ? Token : INDEX_NONE;
}
