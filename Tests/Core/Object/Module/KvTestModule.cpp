// A code module for KvModuleTest.cpp.

#include "Core.h"

// Provides the package TestModule with one native class, whose function GetCount returns the 6
// that StaticConstructor stored, and with one static object outside the heap.
TCHAR GPackage[64] = TEXT("TestModule");

class KV_EXPORT KV_RECORD UModuleThing : public UObject
{
    KV_OBJECT_CLASS(UModuleThing, UObject, 0)
public:
    INT Count;
    void StaticConstructor() { Count = 6; }
    void execGetCount(FFrame& Stack, void* Result) { *static_cast<INT*>(Result) = Count; }
};
KV_IMPLEMENT_CLASS(UModuleThing)
KV_IMPLEMENT_NATIVE(UModuleThing, INDEX_NONE, GetCount)

static UObject Beacon(E_NativeConstructor, UObject::StaticClass(), TEXT("Beacon"), GPackage, RF_Public);
