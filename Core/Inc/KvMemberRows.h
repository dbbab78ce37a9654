// From here on, the rows of a member table declare the members to script:
//
//     TMemberTable<ALamp> Members;
//     #include "KvMemberRows.h"
//     #include "KvLampMembers.h"

#undef KV_VAR
#undef KV_VARS
#undef KV_FLAG
#undef KV_BASE
#define KV_VAR(Type, Name, Modifiers) KV_VARS(Type, Name, 1, Modifiers)
#define KV_VARS(Type, Name, Count, Modifiers)                                                                \
    Members.Add(TEXT(#Type), TEXT(#Name), Count, TEXT(Modifiers), &Members->Name);
#define KV_FLAG(Name, Modifiers)                                                                             \
    Members->Name = 1;                                                                                       \
    Members.AddFlag(TEXT(#Name), TEXT(Modifiers));
#define KV_BASE(Base)                                                                                        \
    Members.Add(TEXT("INT"), TEXT(#Base), 1, TEXT("native const"), static_cast<Base*>(Members.operator->()));
