#pragma once
// The member tables of native classes as data, and how they declare to script.

#include "KvClass.h"

// A row of a table. KvMembers.h tells what the rows mean.
struct FClassRow
{
    enum EKind : BYTE
    {
        End,
        Member,
        Flags,    // neighbouring ones of a word
        Unshared, // the class stays out of its package
        Function,
        Event,
        Enum,
        Struct,
        Const
    };

    EKind Kind = End;
    const TCHAR* Name = nullptr;
    const TCHAR* Text = nullptr;      // a member's type in C++, a declaration, what a type consists of
    const TCHAR* Modifiers = nullptr; // of a member or a function; of a struct, the one that it extends
    INT Place = 0;                    // a member's offset, a function's number, a struct's size
    INT Size = 0;                     // of a member
    INT Count = 1;                    // of its elements, or of flags
    INT FirstBit = 0;
    UBOOL IsHidden = 0; // script only knows that something is there
};

// The table of one class. KvDeclareClass.h makes one for each class that has something to declare.
struct CORE_API FClassTable
{
    FClassTable(UClass* InClass, const FClassRow* InRows);
    static const FClassTable* Find(const UClass* Class); // null without one

    UClass* Class;
    const FClassRow* Rows;
    const FClassTable* Next;
};

// Declares the members of a native class from the start, before its settings are read. Other classes have them only once
// their package is loaded.
//
//     void ULamp::StaticConstructor()
//     {
//         DeclareMembers(StaticClass());
//         Brightness = 1.f; // a default
//     }
CORE_API void DeclareMembers(UClass* Class);

// Makes the native classes of a package part of it, with all that their tables declare, as they will be when the package
// is loaded.
CORE_API void DeclareNativeClasses(UPackage* Package);

// The part of it that lays out a class whose members are declared. It's a fatal error if one of them moves.
CORE_API void ExportNativeClass(UClass* Class);

// ---- Checks while compiling --------------------------------------------------------------------------------

// The offset that a table states, if that is where the compiler put the member.
template<INT Stated, INT Native>
struct TOffset
{
    static_assert(Stated == Native, "The member lies at another offset than its table states");
    static constexpr INT Value = Native;
};

// Flags lie one behind the other, in words of their own. Returns the offset of the first word that is wrong, or
// INDEX_NONE. End is the size of the super class.
constexpr INT FindWrongFlag(const FClassRow* Row, INT End)
{
    INT NextBit = 32;
    for (; Row->Kind != FClassRow::End; Row++)
    {
        if (Row->Kind == FClassRow::Flags)
        {
            const INT Word = NextBit < 32 ? End - 4 : Align(End, 4);
            if (Row->Place != Word || Row->FirstBit != NextBit % 32)
                return Row->Place;
            NextBit = Row->FirstBit + Row->Count;
            End = Word + 4;
        }
        else if (Row->Kind == FClassRow::Member)
        {
            NextBit = 32;
            End = Row->Place + Row->Size;
        }
    }
    return INDEX_NONE;
}
