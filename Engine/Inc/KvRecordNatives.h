// Included outside of any class, with KV_CLASS and KV_MEMBERS naming a class and its member table: registers the class's
// natives. One without a body passes over its parameters and notes its name in the log.

#ifndef KV_UNWRITTEN_NATIVE
static void PassOver(FFrame& Stack, UClass* Class, const TCHAR* Name)
{
    const UFunction* Function = FindObject<UFunction>(Class, Name);
    TArray<BYTE> Block;
    Block.AddZeroed(Function->ParmsSize);
    Stack.ReadParms(Function, Block.GetData());
    Stack.FinishParms();
    for (const UProperty* Parm : Function->Parms)
        Parm->DestroyValue(Block.GetData() + Parm->Offset);
    GLog->Logf(TEXT("%s.%s isn't written yet"), Class->GetName(), Name);
}
#define KV_REGISTERED_NATIVE(TClass, Name)                                                                   \
    KV_UNWRITTEN_NATIVE(TClass, Name) // lets KV_CLASS become the class's name
#define KV_UNWRITTEN_NATIVE(TClass, Name)                                                                    \
    __attribute__((weak)) void TClass::exec##Name(FFrame& Stack, void*)                                      \
    {                                                                                                        \
        PassOver(Stack, TClass::StaticClass(), TEXT(#Name));                                                 \
    }                                                                                                        \
    KV_IMPLEMENT_NATIVE(TClass, TClass::NATIVE_##Name, Name)
#endif

// clang-format off
#define KV_AT(Offset, Type, Name, Modifiers)
#define KV_ATS(Offset, Type, Name, Count, Modifiers)
#define KV_BIT(Offset, Bit, Name, Modifiers)
#define KV_SPARES(Offset, First, Last)
#define KV_SECOND_BASE(Offset, Base)
#define KV_GAP(From, To)
#define KV_OPAQUE(Offset, Type, Name)
#define KV_EVENT(Name, Signature, Declaration)
#define KV_NAMED_EVENT KV_EVENT
#define KV_POLL(Number, Name) KV_REGISTERED_NATIVE(KV_CLASS, Name)
#define KV_NATIVE(Number, Name, Declaration) KV_POLL(Number, Name)
#define KV_LATENT KV_NATIVE
#define KV_ITERATOR KV_NATIVE
#define KV_NATIVE_EVENT(Name, Signature, Declaration) KV_POLL(, Name)
#include KV_MEMBERS
#undef KV_AT
#undef KV_ATS
#undef KV_BIT
#undef KV_SPARES
#undef KV_SECOND_BASE
#undef KV_GAP
#undef KV_OPAQUE
#undef KV_EVENT
#undef KV_NAMED_EVENT
#undef KV_POLL
#undef KV_NATIVE
#undef KV_LATENT
#undef KV_ITERATOR
#undef KV_NATIVE_EVENT
#undef KV_CLASS
#undef KV_MEMBERS
// clang-format on
