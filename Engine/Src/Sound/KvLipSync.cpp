// Lip-sync data of sounds.

#include "Sound/KvSound.h"
#include "Sound/KvWave.h"

// Measures a sound's loudness at fixed intervals and derives mouth positions from it.
// CalcLipSyncData fills the byte array and sets the flag with which USound::Serialize stores it.
// GetMouthPos blends neighbouring entries and divides by the loudest.
const FLOAT FLipSyncData::fAmpSampleInterval = 0.02f;
const FLOAT FLipSyncData::fAmpSampleWindowSize = 0.005f;

UBOOL USound::CalcLipSyncData()
{
    guard(USound::CalcLipSyncData);
    Data.Load();
    FWaveModInfo Info;
    if (!Info.ReadWaveInfo(Data))
        return 0;
    // A sound of 0.05 seconds gives 2 entries, plus one for its end. GetDuration also fills in
    // Duration, which is read directly below.
    const INT Count =
        Clamp(appTrunc(GetDuration() / FLipSyncData::fAmpSampleInterval), 0, INT(Info.SampleBytes));
    LipSyncData = FLipSyncData(this);
    LipSyncData.Add(Count + 1);
    FLOAT Time = 0;
    for (INT i = 0; i < Count; i++, Time += FLipSyncData::fAmpSampleInterval)
        LipSyncData(i) =
            BYTE(Info.GetSampleWindowAmplitude(Time, FLipSyncData::fAmpSampleWindowSize, SAMPLEWINDOW_After));
    // The last window lies before the end, as no samples follow it.
    LipSyncData(Count) = BYTE(
        Info.GetSampleWindowAmplitude(Duration, FLipSyncData::fAmpSampleWindowSize, SAMPLEWINDOW_Before));
    Flags |= SOUND_LipSync;
    return 1;
    unguard;
}

FLOAT FLipSyncData::GetMouthPos(FLOAT Time)
{
    guard(FLipSyncData::GetMouthPos);
    Load();
    const INT Loudest = GetMaxAmplitude();
    // The loudest sound opens the mouth by 63 percent. With a single factor, the result would be rounded differently.
    return Loudest ? FLOAT(GetInterpAmplitude(Time)) / Loudest * 0.9f * 0.7f : 0;
    unguard;
}

// Subtracting 0.5 before rounding selects the interval that contains Time: 0.05 / 0.02 - 0.5 gives
// entry 2.
BYTE FLipSyncData::GetAmplitude(DOUBLE Time) const
{
    return Num() ? (*this)(Clamp(appRound(Time / fAmpSampleInterval - 0.5), 0, Num() - 1)) : 0;
}

BYTE FLipSyncData::GetInterpAmplitude(FLOAT Time)
{
    const FLOAT Duration = Owner->GetDuration();
    Time = Clamp(Time, 0.f, Duration);
    // Within the last interval, there is no full step to a next entry to blend with.
    if (Time + fAmpSampleInterval > Duration)
        return GetAmplitude(Time);
    const DOUBLE Interval = fAmpSampleInterval, Part = FLOAT(appFmod(Time, Interval));
    return BYTE((GetAmplitude(Time) * (Interval - Part) + GetAmplitude(Time + Interval) * Part) / Interval);
}

BYTE FLipSyncData::GetMaxAmplitude()
{
    // A negative maximum means that it hasn't been computed yet.
    if (MaxAmplitude < 0)
        CalcMaxAmplitude();
    return BYTE(MaxAmplitude);
}

void FLipSyncData::CalcMaxAmplitude()
{
    MaxAmplitude = 0;
    for (const BYTE Amplitude : *this)
        MaxAmplitude = Max<INT>(MaxAmplitude, Amplitude);
}
