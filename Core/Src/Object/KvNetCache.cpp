// Assigns network indices to the replicated fields of classes, which are variables and functions. Both ends
// of a connection refer to a field by this number. The fields of the root class have the lowest numbers, and
// those of its subclasses follow.

#include "Core.h"
#include "Package/KvCoreNet.h"

// ---- Cache look-ups and serialisation ----------------------------------------------------------------------

FArchive& operator<<(FArchive& Ar, FFieldNetCache& Cache)
{
    return Ar << Cache.Field;
}

FArchive& operator<<(FArchive& Ar, FClassNetCache& Cache)
{
    return Ar << Cache.Class << Cache.FieldCaches;
}

FFieldNetCache* FClassNetCache::GetFromField(UObject* Field)
{
    for (FClassNetCache* Cache = this; Cache; Cache = Cache->SuperCache)
        if (FFieldNetCache** Found = Cache->FieldLookup.Find(Field))
            return *Found;
    return nullptr;
}

FFieldNetCache* FClassNetCache::GetFromIndex(INT Index)
{
    for (FClassNetCache* Cache = this; Cache; Cache = Cache->SuperCache)
        if (Cache->FieldCaches.IsValidIndex(Index - Cache->IndexBase))
            return &Cache->FieldCaches(Index - Cache->IndexBase);
    return nullptr;
}

// ---- Building class caches ---------------------------------------------------------------------------------

// Makes the network indices of a class begin where those of its super class end. Skips super classes that the
// other end of the connection doesn't know.
static void Inherit(FClassNetCache& Cache, UPackageMap& Map)
{
    for (UClass* Super = Cache.Class->GetSuperClass(); Super && !Cache.SuperCache;
         Super = Super->GetSuperClass())
        Cache.SuperCache = Map.GetClassNetCache(Super);
    if (!Cache.SuperCache)
        return;
    Cache.ReplicatedProperties = Cache.SuperCache->ReplicatedProperties;
    Cache.RepConditionCount = Cache.SuperCache->RepConditionCount;
    Cache.IndexBase = Cache.SuperCache->GetMaxIndex();
}

static void NumberFields(FClassNetCache& Cache, UPackageMap& Map)
{
    for (UField* Field : Cache.Class->ReplicatedFields)
    {
        if (Map.ObjectToIndex(Field) == INDEX_NONE)
            continue;
        const UProperty* Property = Cast<UProperty>(Field);
        const UBOOL OwnsCondition = Property && (Property->RepOwner == Property ||
                                                 Map.ObjectToIndex(Property->RepOwner) == INDEX_NONE);
        Cache.FieldCaches.AddItem(
            {Field, Cache.GetMaxIndex(), OwnsCondition ? Cache.RepConditionCount++ : INDEX_NONE});
    }
    Cache.FieldCaches.Shrink();
    for (FFieldNetCache& Entry : Cache.FieldCaches)
        Cache.FieldLookup.Set(Entry.Field, &Entry);
}

static void ListProperties(FClassNetCache& Cache)
{
    for (FFieldNetCache& Entry : Cache.FieldCaches)
    {
        const UProperty* Property = Cast<UProperty>(Entry.Field);
        if (!Property)
            continue;
        if (Entry.ConditionIndex == INDEX_NONE)
        {
            // All properties with the same replication condition share one condition index. RepOwner is one
            // of these properties. The others copy the index from the cache entry of RepOwner. There is no
            // such entry if RepOwner belongs to a super class that the other end of the connection doesn't
            // know. In this case, the property gets a condition index of its own.
            const FFieldNetCache* Owner = Cache.GetFromField(Property->RepOwner);
            Entry.ConditionIndex = Owner ? Owner->ConditionIndex : Cache.RepConditionCount++;
        }
        if (!(Cache.Class->ClassFlags & CLASS_NativeReplication))
            Cache.ReplicatedProperties.AddItem(&Entry);
    }
}

FClassNetCache* UPackageMap::GetClassNetCache(UClass* Class)
{
    guard(UPackageMap::GetClassNetCache);
    if (const auto* Known = ClassCaches.Find(Class); Known && *Known)
        return Known->get();
    if (ObjectToIndex(Class) == INDEX_NONE)
        return nullptr;
    FClassNetCache* Cache = ClassCaches.Set(Class, std::make_shared<FClassNetCache>(Class)).get();
    Inherit(*Cache, *this);
    NumberFields(*Cache, *this);
    ListProperties(*Cache);
    return Cache;
    unguardf((TEXT("(%s)"), Class->GetFullName()));
}
