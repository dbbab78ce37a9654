// The control channel: text messages, each a string in a reliable bunch.

#include "Base/KvTextArchive.h"
#include "Engine.h"
#include "Net/KvChannel.h"
#include "Net/KvNetDriver.h"

void UControlChannel::StaticConstructor()
{
    guard(UControlChannel::StaticConstructor);
    ChannelClasses[CHTYPE_Control] = GetClass();
    ChType = CHTYPE_Control;
    unguard;
}

void UControlChannel::Destroy()
{
    guard(UControlChannel::Destroy);
    if (!RouteDestroy())
        Super::Destroy();
    unguard;
}

// Tries to add a text message to the last bunch of the packet that is being filled. Returns 0 if the last
// bunch belongs to another channel, or if the packet has no room for the text.
UBOOL UControlChannel::AddToLastBunch(const TCHAR* Text)
{
    FOutBunch* Last = FindLastBunch(1);
    if (!Last)
        return 0;
    const FBitWriterMark End(*Last);
    // The new text starts exactly at this byte, because the earlier texts in the bunch consist of whole
    // bytes.
    const INT OldSize = Last->GetNumBytes();
    appSaveText(*Last, Text);
    const INT BitCount = (Last->GetNumBytes() - OldSize) * 8;
    if (!Last->IsError() && HasRoomInPacket(BitCount))
    {
        Connection->SendAddition(*Last, Last->GetData() + OldSize, BitCount);
        return 1;
    }
    End.Pop(*Last);
    return 0;
}

void UControlChannel::Serialize(const TCHAR* Text, EName Event)
{
    guard(UControlChannel::Serialize);
    if (AddToLastBunch(Text))
        return;
    FOutBunch Bunch(this, 0);
    Bunch.bReliable = 1;
    appSaveText(Bunch, Text);
    if (Bunch.IsError())
        GLog->Logf(NAME_DevNet, TEXT("Control channel bunch overflowed"));
    else
        SendBunch(&Bunch, 0);
    unguard;
}

void UControlChannel::ReceivedBunch(FInBunch& Bunch)
{
    guard(UControlChannel::ReceivedBunch);
    checktext(!Closing, "!Closing");
    FString Line;
    while (!Bunch.AtEnd() && Connection->State != USOCK_Closed)
    {
        Bunch << Line;
        if (Bunch.IsError())
            return;
        Connection->Driver->NotifyTarget->NotifyReceivedText(Connection, *Line);
    }
    unguard;
}

FString UControlChannel::Describe()
{
    return FString(TEXT("Text ")) + Super::Describe();
}
