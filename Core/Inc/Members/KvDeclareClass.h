// Include this in a source file, outside of any class, with KV_CLASS naming a native class and KV_MEMBERS its
// member table. It declares the class to script, registers its natives, and checks the table at compile time.
// KvMembers.h explains the rows. A class that adds nothing to its super class needs no table.

#include "Script/KvClassTable.h"
#include "Script/KvDeclaredType.h"
#include "Script/KvEvent.h"

#ifndef KV_NAME_OF
#define KV_NAME_OF_(Prefix, TClass) Prefix##TClass
#define KV_NAME_OF(Prefix, TClass) KV_NAME_OF_(Prefix, TClass) // expands KV_CLASS before joining the names
#endif
#define KV_REGISTER_NATIVE(TClass, Name) KV_IMPLEMENT_NATIVE(TClass, TClass::NATIVE_##Name, Name)

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Winvalid-offsetof"
// clang-format off

// ---- The rows as data
#define KV_MEMBER_ROW(Offset, Type, Name, Count, Modifiers, IsHidden)                                        \
    {FClassRow::Member, TEXT(#Name), TEXT(Type), TEXT(Modifiers),                                            \
     TOffset<Offset, offsetof(KV_CLASS, Name)>::Value, sizeof(KV_CLASS::Name), Count, 0, IsHidden},
#define KV_AT(Offset, Type, Name, Modifiers) KV_MEMBER_ROW(Offset, #Type, Name, 1, Modifiers, 0)
#define KV_ATS(Offset, Type, Name, Count, Modifiers) KV_MEMBER_ROW(Offset, #Type, Name, Count, Modifiers, 0)
#define KV_GAP(From, To) KV_MEMBER_ROW(From, "BYTE", Spare##From, To - From, "", 1)
#define KV_OPAQUE(Offset, Type, Name) KV_MEMBER_ROW(Offset, "INT", Name, sizeof(KV_CLASS::Name) / 4, "native const", 1)
#define KV_SECOND_BASE(Offset, Base)                                                                         \
    {FClassRow::Member, TEXT(#Base), TEXT("INT"), TEXT("native const"), Offset, 4, 1, 0, 1},
#define KV_BIT(Offset, Bit, Name, Modifiers)                                                                 \
    {FClassRow::Flags, TEXT(#Name), nullptr, TEXT(Modifiers), Offset, 0, 1, Bit},
#define KV_SPARES(Offset, First, Last)                                                                       \
    {FClassRow::Flags, nullptr, nullptr, TEXT(""), Offset, 0, Last - First + 1, First, 1},
#define KV_UNSHARED() {FClassRow::Unshared},
#define KV_SHARED_ENUM(TEnum) {FClassRow::Enum, TEXT(#TEnum), GetNames(TEnum())},
#define KV_SHARED_STRUCT(TStruct, Members)                                                                   \
    {FClassRow::Struct, &TEXT(#TStruct)[1], TEXT(Members), nullptr, sizeof(TStruct)},
#define KV_FUNCTION_ROW(Number, Name, Declaration, Modifiers)                                                \
    {FClassRow::Function, TEXT(#Name), TEXT(Declaration), TEXT(Modifiers), Number},
#define KV_NATIVE(Number, Name, Declaration) KV_FUNCTION_ROW(Number, Name, Declaration, "")
#define KV_LATENT(Number, Name, Declaration) KV_FUNCTION_ROW(Number, Name, Declaration, "latent")
#define KV_ITERATOR(Number, Name, Declaration) KV_FUNCTION_ROW(Number, Name, Declaration, "iterator")
#define KV_POLL(Number, Name)
#define KV_EVENT(Name, Signature, Declaration) {FClassRow::Event, TEXT(#Name), TEXT(Declaration)},
// Clients run events with a native implementation themselves, so these events are declared as simulated.
#define KV_NATIVE_EVENT(Name, Signature, Declaration)                                                        \
    KV_FUNCTION_ROW(INDEX_NONE, Name, Declaration, "simulated")

static constexpr FClassRow KV_NAME_OF(RowsOf, KV_CLASS)[] = {
#include KV_MEMBERS
    {}};
static_assert(FindWrongFlag(KV_NAME_OF(RowsOf, KV_CLASS), sizeof(KV_CLASS::Super)) == INDEX_NONE,
              "A flag lies at another place than its table states");
static const FClassTable KV_NAME_OF(TableOf, KV_CLASS)(&KV_CLASS::PrivateStaticClass,
                                                         KV_NAME_OF(RowsOf, KV_CLASS));

// ---- The natives, and the types of the events
#include "Members/KvMembersEnd.h"
#define KV_AT(...)
#define KV_ATS(...)
#define KV_BIT(...)
#define KV_SPARES(...)
#define KV_GAP(...)
#define KV_SECOND_BASE(...)
#define KV_OPAQUE(...)
#define KV_UNSHARED()
#define KV_SHARED_ENUM(...)
#define KV_SHARED_STRUCT(...)
#define KV_POLL(Number, Name) KV_REGISTER_NATIVE(KV_CLASS, Name)
#define KV_NATIVE(Number, Name, Declaration) KV_POLL(Number, Name)
#define KV_LATENT KV_NATIVE
#define KV_ITERATOR KV_NATIVE
#define KV_EVENT(Name, Signature, Declaration)                                                               \
    static_assert(IsDeclaredAs<Signature>(Declaration), "The event " #Name " takes other parameters in script");
#define KV_NATIVE_EVENT(Name, Signature, Declaration)                                                        \
    KV_EVENT(Name, Signature, Declaration)                                                                   \
    KV_NATIVE(INDEX_NONE, Name, Declaration)
#include KV_MEMBERS

// clang-format on
#pragma GCC diagnostic pop
#include "Members/KvMembersEnd.h"
#undef KV_CLASS
#undef KV_MEMBERS
