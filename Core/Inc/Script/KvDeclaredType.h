#pragma once
// Compares the C++ type of a native function or an event with its script declaration, at compile time:
//
//     static_assert(IsDeclaredAs<UBOOL(AActor*, FVector&)>("bool(Actor Other, out vector Place)"));
//
// | script           | C++                                | script          | C++                       |
// |------------------|------------------------------------|-----------------|---------------------------|
// | int, bool        | INT, UBOOL                         | Pawn            | APawn*                    |
// | float, name      | FLOAT, FName                       | class<Pawn>     | UClass*                   |
// | byte             | BYTE                               | array<vector>   | TArray<FVector>           |
// | string           | FString                            | optional T      | T, or std::optional<T>    |
// | ENetRole, vector | ENetRole, FVector                  | out T           | T&, or TParmRef<T>&       |
//
// A function may also take an input parameter as a const reference.

#include <optional>
#include <string_view>
#include "Script/KvScript.h"

// A native function may take the caller's frame as its first parameter, which script doesn't declare.
template<class T>
constexpr bool IsFrame = std::is_same_v<T, FFrame&>;

namespace KvDeclared
{
// Splits a declaration into words. The characters ( ) , < > are words of their own.
struct FWords
{
    std::string_view Text;

    constexpr std::string_view Take()
    {
        while (Text.starts_with(' '))
            Text.remove_prefix(1);
        const size_t End = Text.find_first_of(" (,)<>");
        const std::string_view Word = Text.substr(0, End ? End : 1);
        Text.remove_prefix(Word.size());
        return Word;
    }
    constexpr bool Accept(std::string_view Word)
    {
        FWords Rest = *this;
        if (Rest.Take() != Word)
            return false;
        *this = Rest;
        return true;
    }
};

// Compares two names without regard to letter case, as script does.
constexpr bool IsName(std::string_view A, std::string_view B)
{
    const auto Lower = [](char C) { return C >= 'A' && C <= 'Z' ? char(C + 32) : C; };
    if (A.size() != B.size())
        return false;
    for (size_t i = 0; i < A.size(); i++)
        if (Lower(A[i]) != Lower(B[i]))
            return false;
    return true;
}

template<class T>
constexpr std::string_view GetTypeName()
{
    // contains the type's name, for example "… GetTypeName() [with T = AActor; …]"
    constexpr std::string_view Function = __PRETTY_FUNCTION__;
    constexpr size_t Start = Function.find("T = ") + 4;
    return Function.substr(Start, Function.find_first_of(";]", Start) - Start);
}

template<class T>
struct TElement
{
    using Type = void;
};
template<class T>
struct TElement<TArray<T>>
{
    using Type = T;
};

// Returns whether T is the C++ type for a script type. For "array<name>", Type is "array" and Element is
// "name".
template<class T>
constexpr bool IsType(std::string_view Type, std::string_view Element = {})
{
    using TItem = typename TElement<T>::Type;
    if constexpr (std::is_void_v<T>)
        return Type == "void";
    else if constexpr (std::is_same_v<T, INT>)
        return Type == "int" || Type == "bool";
    else if constexpr (std::is_same_v<T, FLOAT>)
        return Type == "float";
    else if constexpr (std::is_same_v<T, BYTE>)
        return Type == "byte";
    else if constexpr (std::is_same_v<T, FName>)
        return Type == "name";
    else if constexpr (std::is_same_v<T, FString>)
        return Type == "string";
    else if constexpr (std::is_enum_v<T>)
        return IsName(Type, GetTypeName<T>());
    else if constexpr (std::is_pointer_v<T>)
        return IsName(Type, GetTypeName<std::remove_cv_t<std::remove_pointer_t<T>>>().substr(1));
    else if constexpr (!std::is_void_v<TItem>)
        return Type == "array" && IsType<TItem>(Element);
    else
        return IsName(Type, GetTypeName<T>().substr(1));
}
template<class T>
constexpr bool MatchesType(FWords& Words)
{
    const std::string_view Type = Words.Take();
    std::string_view Element;
    if (Words.Accept("<"))
    {
        Element = Words.Take();
        Words.Take();
    }
    return IsType<T>(Type, Element);
}

template<class T>
struct TParm
{
    using Type = std::remove_cvref_t<T>;
    static constexpr bool IsOut =
        std::is_lvalue_reference_v<T> && !std::is_const_v<std::remove_reference_t<T>>;
    static constexpr bool IsOptional = false;
};
template<class T>
struct TParm<std::optional<T>> : TParm<T>
{
    static constexpr bool IsOptional = true;
};
template<class T>
struct TParm<TParmRef<T>&> : TParm<T&>
{
};

template<class T>
constexpr bool MatchesParm(FWords& Words)
{
    if constexpr (IsFrame<T>)
        return true;
    else
    {
        const bool IsOptional = Words.Accept("optional");
        const bool IsOut = Words.Accept("out");
        if (!MatchesType<typename TParm<T>::Type>(Words) || IsOut != TParm<T>::IsOut ||
            IsOptional < TParm<T>::IsOptional)
            return false;
        Words.Take(); // skips the parameter's name
        return Words.Accept(",") || Words.Text == ")";
    }
}

template<class TSignature>
struct TSignatureOf;
template<class TResult, class... T>
struct TSignatureOf<TResult(T...)>
{
    static constexpr bool Matches(std::string_view Declaration)
    {
        FWords Words{Declaration};
        return MatchesType<TResult>(Words) && Words.Accept("(") && (MatchesParm<T>(Words) && ...) &&
               Words.Text == ")";
    }
};
} // namespace KvDeclared

template<class TSignature>
constexpr bool IsDeclaredAs(std::string_view Declaration)
{
    return KvDeclared::TSignatureOf<TSignature>::Matches(Declaration);
}
