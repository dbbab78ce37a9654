// Sounds: their data and streams.

#include "Sound/KvSound.h"

#include "Sound/KvAudio.h"
#include "Sound/KvWave.h"

// Loads and serializes sound data, computes durations and manages the handles of sounds. A sound
// without SOUND_Streamed has the single Handle. A streamed one keeps a pool in StreamHandles, from
// which BindStream assigns a free stream to a key. GetHandle finds it by this key until
// UnbindStream releases it.
UAudioSubsystem* USound::Audio = nullptr;

// ---- Sound data --------------------------------------------------------------------------------------------

void FSoundData::Load()
{
    guard(FSoundData::Load);
    // Without a positive SavedPos, nothing is read and DataSize keeps its value.
    if (SavedPos <= 0)
        return;
    TLazyArray<BYTE>::Load();
    Owner->DataSize = Num();
    unguard;
}

FLOAT FSoundData::GetPeriod()
{
    guard(FSoundData::GetPeriod);
    Load();
    if (Owner->FileType == FName(TEXT("PS2")))
    {
        FLOAT Period = 0;
        // The period is a float in bytes 4 to 7. Shorter data gives 0.
        if (Num() >= 8)
            std::memcpy(&Period, GetData() + 4, sizeof(Period));
        return Period;
    }
    FWaveModInfo Info;
    if (!Info.ReadWaveInfo(*this))
        return 0;
    // The first QWORD makes the whole product 64 bits wide. For example, 16 bits, 2 channels and
    // 44100 Hz give 1411200 bits per second, so 176400 sample bytes last one second.
    const QWORD BitsPerSecond = QWORD(*Info.BitsPtr) * *Info.ChannelsPtr * *Info.RatePtr;
    return BitsPerSecond ? FLOAT(Info.SampleBytes * 8. / BitsPerSecond) : 0;
    unguard;
}

// ---- Sound objects -----------------------------------------------------------------------------------------

USound::USound()
    : Data(this)
    , LipSyncData(this)
    , DataSize(0)
    , Duration(-1)
    , NumSamples(0)
    , BitsPerSample(0)
    , NumChannels(0)
    , SampleRate(0)
    , Handle(0)
    , DeviceData(0)
    , FileType(NAME_None)
    , Flags(0)
    , CreateFlags(0)
{
}

// The duration of 1 isn't measured. As it isn't negative, GetDuration returns it without reading
// Data.
USound::USound(const TCHAR* Name, INT InFlags) : USound()
{
    StreamName = Name;
    Flags = CreateFlags = InFlags | SOUND_Streamed;
    Duration = 1;
}

void USound::Destroy()
{
    guard(USound::Destroy);
    if (Audio)
        Audio->ForgetSound(this, INDEX_NONE);
    UObject::Destroy();
    unguard;
}

void USound::Serialize(FArchive& Ar)
{
    guard(USound::Serialize);
    UObject::Serialize(Ar);
    Ar << FileType << Flags << Duration;
    // Older packages lack these members, which then keep their values when loaded. The order of
    // reading is the file format, so a new member needs its own version check.
    if (Ar.Ver() > 76)
        Ar << NumSamples;
    if (Ar.Ver() > 77)
        Ar << BitsPerSample << NumChannels;
    if (Ar.Ver() > 78)
        Ar << SampleRate;
    // Other archives, such as those that count memory, get only the size and not the data itself.
    if (!Ar.IsLoading() && !Ar.IsSaving())
    {
        Ar.CountBytes(DataSize, DataSize);
        return;
    }
    Ar << Data;
    // Flags has been read above, so it tells whether lip-sync data follows.
    if (Flags & SOUND_LipSync)
        Ar << LipSyncData;
    unguard;
}

FLOAT USound::GetDuration()
{
    guard(USound::GetDuration);
    if (Duration < 0)
        Duration = Data.GetPeriod();
    return Duration;
    unguard;
}

// ---- Audio streams -----------------------------------------------------------------------------------------

// The lowest bit of each element of StreamHandles. An element describes an audio stream: this bit is set
// while a playing sound uses the stream, and the higher bits contain the stream's handle.
static constexpr INT BoundBit = 1;

void USound::AddStreamHandle(INT StreamHandle)
{
    // Doubling leaves the lowest bit clear, so a new stream is free: handle 5 is stored as 10, and
    // as 11 while bound.
    StreamHandles.AddItem(StreamHandle * 2);
}

void USound::DeleteStreamHandle(INT StreamHandle)
{
    guard(USound::DeleteStreamHandle);
    for (INT i = 0; i < StreamHandles.Num(); i++)
    {
        if (StreamHandles(i) / 2 != StreamHandle)
            continue;
        if (StreamHandles(i) & BoundBit)
            GLog->Log(NAME_DevSound, TEXT("Deleteing a bound stream!"));
        StreamHandles.Remove(i);
        return;
    }
    unguard;
}

void USound::DeleteAllStreamHandles()
{
    StreamHandles.Empty();
}

void USound::BindStream(INT Key)
{
    guard(USound::BindStream);
    if (!(Flags & SOUND_Streamed))
        return;
    for (INT& Entry : StreamHandles)
        if (!(Entry & BoundBit))
        {
            // The entry is stored before its bit is set, because UnbindStream compares it with
            // entries whose bit is masked out. If no stream is free, the key gets no binding and
            // GetHandle returns 0.
            StreamBindings.Set(Key, Entry);
            Entry |= BoundBit;
            return;
        }
    unguard;
}

void USound::UnbindStream(INT Key)
{
    guard(USound::UnbindStream);
    const INT* Bound = StreamBindings.Find(Key);
    const INT Value = Bound ? *Bound : 0;
    for (INT& Entry : StreamHandles)
        if ((Entry & ~BoundBit) == Value)
        {
            Entry &= ~BoundBit;
            break;
        }
    StreamBindings.Remove(Key);
    unguard;
}

void USound::UnbindAllStreams()
{
    StreamBindings.Empty();
}

INT USound::GetHandle(INT Key)
{
    if (!(Flags & SOUND_Streamed))
        return Handle;
    const INT* Bound = StreamBindings.Find(Key);
    return Bound ? *Bound / 2 : 0;
}

void USound::SetHandle(INT InHandle)
{
    if (!(Flags & SOUND_Streamed))
        Handle = InHandle;
}

// A streamed sound counts as registered only while it has a free stream. If all are bound, the
// result is 0.
UBOOL USound::IsRegistered()
{
    if (!(Flags & SOUND_Streamed))
        return Handle != 0;
    for (const INT Entry : StreamHandles)
        if (!(Entry & BoundBit))
            return 1;
    return 0;
}
