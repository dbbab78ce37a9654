#include "Net/KvBunch.h"
#include "Net/KvNetConnection.h"
#include "Net/KvChannel.h"

FOutBunch::FOutBunch(UChannel* InChannel, UBOOL bInClose)
    : FBitWriter(InChannel->Connection->MaxPacket * 8 - MAX_BUNCH_HEADER_BITS - MAX_PACKET_TRAILER_BITS -
                 MAX_PACKET_HEADER_BITS)
    , Channel(InChannel)
    , ChIndex(InChannel->ChIndex)
    , ChType(InChannel->ChType)
    , bClose(bInClose)
{
}

FArchive& FOutBunch::operator<<(FName& Name)
{
    Channel->Connection->PackageMap->SerializeName(*this, Name);
    return *this;
}

FArchive& FOutBunch::operator<<(UObject*& Object)
{
    Channel->Connection->PackageMap->SerializeObject(*this, UObject::StaticClass(), Object);
    return *this;
}

FArchive& FInBunch::operator<<(FName& Name)
{
    Connection->PackageMap->SerializeName(*this, Name);
    return *this;
}

FArchive& FInBunch::operator<<(UObject*& Object)
{
    Connection->PackageMap->SerializeObject(*this, UObject::StaticClass(), Object);
    return *this;
}
