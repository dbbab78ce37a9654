/*
 * Starts the object system and prints each object's index and full name.
 */
#include "KvObjectHost.h"
TCHAR GPackage[64] = TEXT("ObjectTest");
TEST_F(FObjectTest, Starts)
{
    for (FObjectCursor It; It; ++It)
        printf("%i %s\n", It->GetIndex(), Narrow(It->GetFullName()).c_str());
}
