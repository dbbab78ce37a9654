// Members whose subject the library doesn't have yet. Each definition is weak, so the real one wins wherever it
// stands; with the last of them this file goes.

#include "Core.h"

static void Pending(const ANSICHAR* Signature)
{
    GError->Logf(TEXT("%s is not built yet"), appFromAnsi(Signature));
}

template<class T>
static T Nothing()
{
    if constexpr (!std::is_void_v<T>)
        return T{};
}

#define KV_PENDING(Result, ...)                                                                              \
    __attribute__((weak)) Result __VA_ARGS__                                                                 \
    {                                                                                                        \
        Pending(#__VA_ARGS__);                                                                               \
        return Nothing<Result>();                                                                            \
    }

KV_PENDING(INT, UPackageMap::AddLinker(ULinkerLoad*))
KV_PENDING(UBOOL, UPackageMap::CanSerializeObject(UObject*))
KV_PENDING(void, UPackageMap::Compute())
KV_PENDING(void, UPackageMap::Destroy())
KV_PENDING(FClassNetCache*, UPackageMap::GetClassNetCache(UClass*))
KV_PENDING(UObject*, UPackageMap::IndexToObject(INT, INT))
KV_PENDING(INT, UPackageMap::ObjectToIndex(UObject*))
KV_PENDING(void, UPackageMap::Serialize(FArchive&))
KV_PENDING(UBOOL, UPackageMap::SerializeName(FArchive&, FName&))
KV_PENDING(UBOOL, UPackageMap::SerializeObject(FArchive&, UClass*, UObject*&))
KV_PENDING(UBOOL, UPackageMap::SupportsPackage(UObject*))

// Start-up runs through these, so they do the little that an object system without files, settings, network
// and collector needs.
#define KV_WEAK __attribute__((weak))
KV_WEAK void UClass::LinkReplication() {}
KV_WEAK void UStruct::LinkReplicationOwners() {}
