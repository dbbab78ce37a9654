/*
 * Ends logins through control channel 0, decides whether a client may retry, and opens the listed
 * packages. DismissGuests refuses each guest through RefuseLogin, which in turn uses
 * CloseControlChannel.
 */
#include "KvLogin.h"
#include "Actor/KvPawn.h"
#include "Net/KvChannel.h"
#include "Net/KvNetDriver.h"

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
    // Must come after the close has been flushed. Newer clients disconnect themselves, so their
    // connection stays open for the acknowledgement.
    if (Connection->PeerReportedVersion <= LAST_VERSION_WITHOUT_DISCONNECT)
        Connection->State = USOCK_Closed;
}

void DismissGuests(const UNetDriver* Driver)
{
    if (!Driver || Driver->ServerConnection)
        return;
    for (UNetConnection* Guest : Driver->ClientConnections)
    {
        // The text must go out first, because a closing control channel drops further messages.
        Guest->Logf(TEXT("FAILURE %s"), SERVER_ENDED);
        RefuseLogin(Guest);
    }
}

UBOOL CanLogInAgain(const UNetConnection* Server)
{
    constexpr DOUBLE MaxSilence = 5; // after a longer silence, the connection has timed out
    constexpr FLOAT JoinSeconds = 1; // a server tells players who have joined earlier where to go
    // LastInPacketId is INDEX_NONE until a packet arrives, so a server that never answered doesn't
    // count.
    return Server->State == USOCK_Closed && (!Server->Actor || Server->Actor->LastMoveTime < JoinSeconds) &&
           Server->LastInPacketId != INDEX_NONE &&
           Server->Driver->NetTime.GetDouble() - Server->RecvTime < MaxSilence;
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
