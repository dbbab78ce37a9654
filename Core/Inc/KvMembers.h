// Included in the body of a native class that shares its members with script, with KV_MEMBERS naming its table:
//
//     class ENGINE_API KV_RECORD ALamp : public AActor
//     {
//         KV_OBJECT_CLASS(ALamp, AActor, CLASS_Config)
//     public:
//     #define KV_MEMBERS "Members/KvLampMembers.h"
//     #include "KvMembers.h"
//     };
//
// and in one source file, where the class is declared to script:
//
//     #define KV_CLASS ALamp
//     #define KV_MEMBERS "Members/KvLampMembers.h"
//     #include "KvDeclareClass.h"
//
// The table is the only place where members, natives and events are declared. Its rows are, the members in the order of
// the record:
//
//     KV_AT(684, FLOAT, Brightness, "edit(Light)")     a member at its offset
//     KV_ATS(688, AActor*, Lit, 4, "const")            a static array
//     KV_BIT(704, 0, bBurning, "")                     a flag: its word and bit
//     KV_SPARES(704, 1, 7)                             flags of that word that nobody uses
//     KV_GAP(708, 716)                                 bytes that nobody uses: new members take them, so that all
//                                                      others keep their places
//     KV_SECOND_BASE(716, FOutputDevice)               the 4 bytes of a second base class
//     KV_OPAQUE(720, TArray<FSpark>, Sparks)           a member that only native code understands
//     KV_UNSHARED()                                    the class stays out of its package, as it has members behind
//                                                      these; KV_OPAQUE and KV_GAP hide from script
//
//     KV_SHARED_ENUM(EGlow)                            what the declarations need: an enumeration made by KV_ENUM,
//     KV_SHARED_STRUCT(FSpark, "float Heat, Color C")  and a struct
//
//     KV_NATIVE(601, Light, "bool(float Seconds)")     a native function. INDEX_NONE: it is found by name
//     KV_LATENT(602, Burn, "void(float Seconds)")      one that the code of a state waits for,
//     KV_POLL(603, PollBurn)                           and what ends the wait: script doesn't know it
//     KV_ITERATOR(604, AllLit, "void(out Actor A)")    one that stands behind foreach
//     KV_EVENT(BurntOut, UBOOL(AActor*), "bool(Actor By)")        a function of script: eventBurntOut calls it
//     KV_NATIVE_EVENT(Blink, void(FLOAT), "void(float Seconds)")  one that native code answers
//
// Modifiers and declarations read as in script. A native's body is written with KV_FUNCTION (KvNativeFunction.h).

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
#include "KvMembersEnd.h"
#undef KV_MEMBERS

// KV_FUNCTION defines the body of a native function as a specialisation of this template.
template<auto Exec, class TResult, class... T>
TResult NativeBody(T... Parms);
