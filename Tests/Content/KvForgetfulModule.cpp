// A code module with a deliberate mistake: its class isn't saved in its package, and doesn't declare its
// members at program start.

#include "Script/KvClassTable.h"
#include "Script/KvNativeFunction.h"

TCHAR GPackage[64] = TEXT("Forgetful");

class KV_EXPORT KV_RECORD UForgetful : public UObject
{
    KV_OBJECT_CLASS(UForgetful, UObject, 0)
public:
#define KV_MEMBERS "KvForgetfulMembers.h"
#include "Members/KvMembers.h"
};
KV_IMPLEMENT_CLASS(UForgetful)

#define KV_CLASS UForgetful
#define KV_MEMBERS "KvForgetfulMembers.h"
#include "Members/KvDeclareClass.h"
