// A native class with a member table. The test compiles it several times, each time with one mistake defined
// by a macro.

#include "Script/KvClassTable.h"
#include "Script/KvNativeFunction.h"

class KV_RECORD UMistakes : public UObject
{
    KV_OBJECT_CLASS(UMistakes, UObject, 0)
public:
#define KV_MEMBERS "KvMistakesMembers.h"
#include "Members/KvMembers.h"
};
KV_IMPLEMENT_CLASS(UMistakes)

#define KV_CLASS UMistakes
#define KV_MEMBERS "KvMistakesMembers.h"
#include "Members/KvDeclareClass.h"

KV_FUNCTION(INT, UMistakes, Find, (NATIVE_PARM Text))
{
    return 0;
}
