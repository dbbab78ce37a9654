// The control channel: text messages, each a string in a reliable bunch.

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

void UControlChannel::Serialize(const TCHAR* Text, EName Event)
{
    guard(UControlChannel::Serialize);
    FOutBunch Bunch(this, 0);
    Bunch.bReliable = 1;
    FString Line(Text);
    Bunch << Line;
    if (Bunch.IsError())
        GLog->Logf(NAME_DevNet, TEXT("Control channel bunch overflowed"));
    else
        SendBunch(&Bunch, 1);
    unguard;
}

void UControlChannel::ReceivedBunch(FInBunch& Bunch)
{
    guard(UControlChannel::ReceivedBunch);
    checktext(!Closing, "!Closing");
    while (!Bunch.AtEnd() && Connection->State != USOCK_Closed)
    {
        FString Line;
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
