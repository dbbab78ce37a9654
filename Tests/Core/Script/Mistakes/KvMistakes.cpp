// A native class whose declaration is compiled with one mistake at a time.

#include "KvClassTable.h"
#include "KvNativeFunction.h"

class KV_RECORD UMistakes : public UObject
{
    KV_OBJECT_CLASS(UMistakes, UObject, 0)
public:
#define KV_MEMBERS "KvMistakesMembers.h"
#include "KvMembers.h"
};
KV_IMPLEMENT_CLASS(UMistakes)

#define KV_CLASS UMistakes
#define KV_MEMBERS "KvMistakesMembers.h"
#include "KvDeclareClass.h"

KV_FUNCTION(INT, UMistakes, Find, (NATIVE_PARM Text))
{
    return 0;
}
