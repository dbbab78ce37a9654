#pragma once
// Makes the member tables of native classes available at run time. A member table lists everything in a C++
// class that script can use: members, functions and types. The functions in this file declare all this to
// script.

#include "Object/KvClass.h"

// A row of a native class's member table. KvMembers.h explains the macros.
struct FClassRow
{
    enum EKind : BYTE
    {
        End,
        Member,
        Flags,    // bit flags that share a 32-bit word
        Unshared, // the class exists only in native code, and isn't saved in its package's file
        Function,
        Event,
        Enum,
        Struct,
        Const
    };

    EKind Kind = End;
    const TCHAR* Name = nullptr;
    // The meaning of Text depends on Kind. For a member, it is the C++ type. For a function or an event, it
    // is the declaration, such as "bool(float Seconds)". For an enumeration, it lists the names of the
    // values, and for a struct the members. For a constant, it is the value.
    const TCHAR* Text = nullptr;
    // Modifiers of a member or function; in a Struct row: the super struct.
    const TCHAR* ModifiersOrSuper = nullptr;
    // The meaning of Value depends on Kind. For a member or a flag, it is the offset in the object. For a
    // function, it is the number in the table of native functions. For a struct, it is the size in bytes.
    INT Value = 0;
    INT Size = 0;  // size of a member in bytes
    INT Count = 1; // number of elements of a static array; in a row for bit flags, the number of flags
    INT FirstBit = 0;
    UBOOL IsHidden = 0; // script reserves the member's bytes but can't use it
};

// The member table of one native class, as an array of rows. A source file defines this object by including
// KvDeclareClass.h. The constructor adds the table to a list, in which Find searches.
struct CORE_API FClassTable
{
    FClassTable(UClass* InClass, const FClassRow* InRows);
    static const FClassTable* Find(const UClass* Class); // returns null for a class without a table

    UClass* Class;
    const FClassRow* Rows;
    const FClassTable* Next;
};

// Declares the members of a native class at start-up, before its settings are read. Native classes that don't
// call this get their members only when their package is loaded.
//
//     void ULamp::StaticConstructor()
//     {
//         DeclareMembers(StaticClass());
//         Brightness = 1.f; // a default
//     }
CORE_API void DeclareMembers(UClass* Class);

// Adds the native classes of a package to it, with everything that their member tables declare. The result is
// the same as after loading the package's file.
CORE_API void DeclareNativeClasses(UPackage* Package);

// Performs the last step of DeclareNativeClasses: lays out a class whose members are declared. If a member
// gets another offset than in C++, this is a fatal error.
CORE_API void ExportNativeClass(UClass* Class);

// ---- Compile-time checks of member offsets -----------------------------------------------------------------

// Provides a member's offset. Doesn't compile if the offset in the member table differs from that in C++.
template<INT Stated, INT Native>
struct TOffset
{
    static_assert(Stated == Native, "The member lies at another offset than its table states");
    static constexpr INT Value = Native;
};

// Checks the rows of a member table that declare bit flags. They must fill 32-bit words from the lowest bit
// on and without gaps, because the C++ compiler arranges the flags in this way. Returns the offset of the
// first wrong row, or INDEX_NONE if all are correct. End is the offset at which the members before the first
// row end, which is the size of the super class.
constexpr INT FindWrongFlag(const FClassRow* Row, INT End)
{
    INT NextBit = 32;
    for (; Row->Kind != FClassRow::End; Row++)
    {
        if (Row->Kind == FClassRow::Flags)
        {
            const INT Word = NextBit < 32 ? End - 4 : Align(End, 4);
            if (Row->Value != Word || Row->FirstBit != NextBit % 32)
                return Row->Value;
            NextBit = Row->FirstBit + Row->Count;
            End = Word + 4;
        }
        else if (Row->Kind == FClassRow::Member)
        {
            NextBit = 32;
            End = Row->Value + Row->Size;
        }
    }
    return INDEX_NONE;
}
