// The tick of a network connection: statistics, bandwidth limit and time-out.

#include "Engine.h"
#include "Net/KvChannel.h"
#include "Net/KvDownload.h"
#include "Net/KvNetDriver.h"

// ---- Statistics --------------------------------------------------------------------------------------------

void UNetConnection::MeasureFrame()
{
    const DOUBLE Now = appSeconds().GetDouble();
    // The exchange returns the previous frame's time and stores the new one in a single step.
    FrameDelta = Now - std::exchange(FrameClock, Now);
    FrameTimeSum += FrameDelta;
    FrameCount++;
    // The average is renewed only when more than a second has been summed: 50 frames that take
    // 1.25 seconds give 0.025.
    if (FrameTimeSum <= 1)
        return;
    AverageFrameDelta = FrameTimeSum / FrameCount;
    FrameTimeSum = 0;
    FrameCount = 0;
}

UBOOL UNetConnection::IsPlayerLagging()
{
    if (InPacketsPerSec < 2)
        return 1;
    // Demos, and players whose pawn has no channel yet, don't count as lagging, whatever their lag
    // and loss.
    if (AckInternally || !ActorChannelMap.Find(Actor))
        return 0;
    // The bandwidth that survives the loss must reach 2000. With 20 percent loss, a speed of 2600
    // leaves 2080 and passes, while 2400 leaves 1920 and counts as lagging.
    const FLOAT Arriving = 1 - Max(InLossPercent, OutLossPercent) / 100;
    return AverageLag > 1 || Arriving * CurrentNetSpeed < 2000;
}

void UNetConnection::UpdateStatistics()
{
    const DOUBLE Now = Driver->NetTime.GetDouble();
    const FLOAT Period = Now - StatTime;
    if (Period <= StatInterval)
        return;
    // Turns a count into a rate and restarts the count: 90 packets in 1.5 seconds give 60.
    const auto TakeRate = [&](INT& Count) { return std::exchange(Count, 0) / Period; };
    InBytesPerSec = TakeRate(InByteCount);
    OutBytesPerSec = TakeRate(OutByteCount);
    InPacketsPerSec = TakeRate(InPacketCount);
    OutPacketsPerSec = TakeRate(OutPacketCount);
    InBunchesPerSec = TakeRate(InBunchCount);
    OutBunchesPerSec = TakeRate(OutBunchCount);
    InOrderPerSec = TakeRate(InOrderCount);
    OutOrderPerSec = TakeRate(OutOrderCount);
    OutLossPercent = 100 * OutLossCount / Max(OutPacketsPerSec, 1.f);
    InLossPercent = 100 * InLossCount / Max(InLossCount + InPacketsPerSec, 1.f);
    InLossCount = OutLossCount = 0;
    // Without new samples the previous average stays, which also avoids a division by zero.
    if (LagSampleCount)
        AverageLag = LagSum / LagSampleCount;
    ShownLag = AverageLag;
    LagSum = LagSampleCount = 0;
    BestLagSum = 9999;
    // Counts statistics periods in a row, not calls of Tick. A single period with 20 percent loss
    // or less resets it.
    HighLossTicks = Max(InLossPercent, OutLossPercent) > 20 ? HighLossTicks + 1 : 0;
    // Must follow the calculations above, because IsPlayerLagging reads their results.
    if (Actor)
        Actor->bLagging = IsPlayerLagging();
    StatTime = Now;
}

// ---- Per-frame update --------------------------------------------------------------------------------------

UBOOL UNetConnection::HasTimedOut()
{
    const FLOAT Limit =
        State != USOCK_Pending && Actor ? Driver->ConnectionTimeout : Driver->InitialConnectTimeout;
    const FLOAT Silence = Driver->NetTime.GetDouble() - RecvTime;
    if (Silence <= Limit)
        return 0;
    // A connection that is already closed isn't logged again.
    if (State != USOCK_Closed)
        GLog->Logf(NAME_DevNet, TEXT("Connection timed out after %f seconds (%f)"), Limit, Silence);
    return 1;
}

void UNetConnection::TickChannels()
{
    ForEachChannel([](UChannel* Channel) { Channel->Tick(); });
    if (HasEnded())
        State = USOCK_Closed;
}

UBOOL UNetConnection::IsNetReady(UBOOL Saturate)
{
    // Makes the sum below exactly zero, so the connection counts as ready whatever it has sent.
    // File channels ask for this with the "lanplay" option.
    if (Saturate)
        SendDebt = -Out.GetNumBytes();
    return SendDebt + Out.GetNumBytes() <= 0;
}

// Treats all sent packets as received. Used for demos, which lose no packets and get no answers.
void UNetConnection::AcknowledgeAll()
{
    RecvTime = Driver->NetTime.GetDouble();
    ForEachChannel(
        [](UChannel* Channel)
        {
            Channel->OpenAcknowledged = 1;
            for (FOutBunch* Bunch = Channel->OutRec; Bunch; Bunch = Bunch->Next)
                Bunch->ReceivedAck = 1;
            Channel->ReceivedAcks();
        });
}

void UNetConnection::Tick()
{
    guard(UNetConnection::Tick);
    AssertValid();
    const DOUBLE Now = Driver->NetTime.GetDouble();
    SendDuePackets();
    MeasureFrame();
    // Must precede HasTimedOut, as it renews RecvTime for connections that get no answers.
    if (AckInternally)
        AcknowledgeAll();
    UpdateStatistics();

    const INT Allowance = appRound(CurrentNetSpeed * (Now - TickTime));
    TickTime = Now;
    // Elapsed time pays off sent bytes, and unused time is saved up to twice the allowance. At
    // speed 20000, a tick of 0.05 seconds allows 1000: a debt of 1500 falls to 500, and an idle
    // connection's credit stops at 2000.
    SendDebt = Max(SendDebt - Allowance, -2 * Allowance);

    if (HasTimedOut())
        State = USOCK_Closed;
    else
        TickChannels();
    PurgeAcks();
    // Sends at once if a channel has asked for it, as UFileChannel::Tick does, or else after
    // KeepAliveTime without sending.
    if (BunchWritten || Now - SendTime > Driver->KeepAliveTime)
        FlushNet();
    if (ActiveDownload)
        ActiveDownload->Tick();
    unguard;
}
