#include "KvLogin.h"
#include "Net/KvChannel.h"

void CloseControlChannel(UNetConnection* Connection)
{
    if (!Connection || !Connection->Channels[0])
        return;
    Connection->Channels[0]->Close();
    Connection->FlushNet();
}

void RefuseLogin(UNetConnection* Connection)
{
    Connection->LoginStep = LOGIN_Refused;
    CloseControlChannel(Connection);
    if (Connection->PeerReportedVersion <= LAST_VERSION_WITHOUT_DISCONNECT)
        Connection->State = USOCK_Closed;
}

void OpenPackages(UPackageMap* Map, DWORD LoadFlags)
{
    guard(OpenPackages);
    for (FPackageInfo& Info : Map->List)
        if (!Info.Linker)
            Info.Linker = UObject::GetPackageLinker(Info.Package, nullptr, LoadFlags | LOAD_SkipVerify,
                                                    nullptr, &Info.Guid);
    for (const FPackageInfo& Info : Map->List)
        UObject::VerifyLinker(Info.Linker);
    unguard;
}
