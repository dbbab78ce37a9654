// Include this in the body of a native class that shares members with script. KV_MEMBERS names the class's
// member table:
//
//     class ENGINE_API KV_RECORD ALamp : public AActor
//     {
//         KV_OBJECT_CLASS(ALamp, AActor, CLASS_Config)
//     public:
//     #define KV_MEMBERS "Members/KvLampMembers.h"
//     #include "Members/KvMembers.h"
//     };
//
// One source file declares the class to script:
//
//     #define KV_CLASS ALamp
//     #define KV_MEMBERS "Members/KvLampMembers.h"
//     #include "Members/KvDeclareClass.h"
//
// Members, native functions and events are declared only in the table. Rows for members, in the order of
// their offsets:
//
//     KV_AT(684, FLOAT, Brightness, "edit(Light)")     a member at offset 684
//     KV_ATS(688, AActor*, Lit, 4, "const")            a static array of 4 elements
//     KV_BIT(704, 0, bBurning, "")                     a flag: bit 0 of the 32-bit word at offset 704
//     KV_SPARES(704, 1, 7)                             unused bits 1 to 7 of that word
//     KV_GAP(708, 716)                                 unused bytes from offset 708 up to 716. New members can use
//                                                      them, so that the other members keep their offsets
//     KV_SECOND_BASE(716, FOutputDevice)               the 4 bytes of a second base class
//     KV_OPAQUE(720, TArray<FSpark>, Sparks)           a member that script can't use
//     KV_UNSHARED()                                    the class exists only in C++: the file of its package
//                                                      doesn't contain it. Needed if C++ code adds members
//                                                      that the table doesn't list. A class that is loaded
//                                                      from a file gets its size from the table, and this
//                                                      size would be too small
//
// Rows for types that the declarations in the table use:
//
//     KV_SHARED_ENUM(EGlow)                            an enumeration defined with KV_ENUM
//     KV_SHARED_STRUCT(FSpark, "float Heat, Color C")  a struct
//
// Rows for functions. INDEX_NONE means that script finds the native function by its name: use it for all new
// functions. Only KV_POLL needs a number, which no other function may have. The console command DUMPNATIVES
// writes the free numbers to the log.
//
//     KV_NATIVE(INDEX_NONE, Light, "bool(float Seconds)")         a native function
//     KV_LATENT(INDEX_NONE, Burn, "void(float Seconds)")          a native function that makes state code wait
//     KV_POLL(601, PollBurn)                                      the function that ends this wait; script can't call it
//     KV_ITERATOR(INDEX_NONE, AllLit, "void(out Actor A)")        a native function for foreach loops
//     KV_EVENT(BurntOut, UBOOL(AActor*), "bool(Actor By)")        a script function; C++ calls it as eventBurntOut
//     KV_NATIVE_EVENT(Blink, void(FLOAT), "void(float Seconds)")  an event that a native function implements
//
// Modifiers and declarations have the syntax of script. KV_FUNCTION defines the body of a native function
// (KvNativeFunction.h).

// clang-format off
#define KV_AT(Offset, Type, Name, Modifiers) Type Name;
#define KV_ATS(Offset, Type, Name, Count, Modifiers) Type Name[Count];
#define KV_BIT(Offset, Bit, Name, Modifiers) BITFIELD Name : 1;
#define KV_SPARES(Offset, First, Last) BITFIELD Spare##Offset##_##First : Last - First + 1;
#define KV_GAP(From, To) BYTE Spare##From[To - From];
#define KV_SECOND_BASE(Offset, Base)
#define KV_OPAQUE(Offset, Type, Name) Type Name;
#define KV_UNSHARED()
#define KV_SHARED_ENUM(TEnum)
#define KV_SHARED_STRUCT(TStruct, Members)
#define KV_NATIVE(Number, Name, Declaration)                                                                 \
    static constexpr INT NATIVE_##Name = Number;                                                             \
    static constexpr ANSICHAR Declared_##Name[] = Declaration;                                               \
    void exec##Name(FFrame& Stack, void* Result);
#define KV_LATENT KV_NATIVE
#define KV_ITERATOR KV_NATIVE
#define KV_POLL(Number, Name) KV_NATIVE(Number, Name, "void()")
#define KV_EVENT(Name, Signature, Declaration)                                                               \
    template<class... T>                                                                                     \
    auto event##Name(T&&... Parms)                                                                           \
    {                                                                                                        \
        static const FName Event(TEXT(#Name), NAMEFIND_AddNative);                                           \
        return RaiseEvent<Signature>(this, Event, std::forward<T>(Parms)...);                                \
    }
#define KV_NATIVE_EVENT(Name, Signature, Declaration)                                                        \
    KV_EVENT(Name, Signature, Declaration)                                                                   \
    KV_NATIVE(INDEX_NONE, Name, Declaration)
// clang-format on

#include KV_MEMBERS
#include "Members/KvMembersEnd.h"
#undef KV_MEMBERS

// KV_FUNCTION defines the body of a native function as a specialisation of this template.
template<auto Exec, class TResult, class... T>
TResult NativeBody(T... Parms);
