#pragma once
// Sounds.

#include "KvEngineTypes.h"

enum ESoundFlags : INT
{
    SOUND_ExtraFlag = 0x2,   // of a playback: an extra flag that script can set
    SOUND_Streamed = 0x4,    // played through the streaming service
    SOUND_Own = 0x10,        // of a playback: the local player's own sound
    SOUND_LipSync = 0x80,    // has a lip-sync track
    SOUND_Compressed = 0x100 // holds compressed blocks instead of a WAVE file
};

// The contents of the sound's source file, loaded at first use.
class ENGINE_API FSoundData : public TLazyArray<BYTE>
{
public:
    explicit FSoundData(USound* InOwner) : Owner(InOwner) {}

    void Load() override;
    FLOAT GetPeriod(); // duration in seconds; 0 for an unknown format

    USound* Owner;
};

// Lip-sync data: how far the speaker's mouth is open. Stores the sound's amplitude, one byte every 0.02
// seconds.
class ENGINE_API FLipSyncData : public TLazyArray<BYTE>
{
public:
    static const FLOAT fAmpSampleInterval;
    static const FLOAT fAmpSampleWindowSize; // seconds for each byte

    explicit FLipSyncData(USound* InOwner) : Owner(InOwner) {}

    FLOAT GetMouthPos(FLOAT Time); // from 0 (shut) to 0.63

    USound* Owner;

protected:
    BYTE GetInterpAmplitude(FLOAT Time);
    BYTE GetMaxAmplitude();
    void CalcMaxAmplitude();

private:
    BYTE GetAmplitude(DOUBLE Time) const; // the value nearest to Time

    INT MaxAmplitude = INDEX_NONE; // INDEX_NONE until it is computed
};

// A recorded sound. The audio device plays it.
class ENGINE_API KV_RECORD USound : public UObject
{
    KV_OBJECT_CLASS(USound, UObject, CLASS_SafeReplace)
public:
    FSoundData Data;
    FLipSyncData LipSyncData;
    INT DataSize;   // size of the data when it was last loaded
    FLOAT Duration; // in seconds; negative until it is computed
    INT NumSamples; // this and the next three describe the data before compression
    INT BitsPerSample;
    INT NumChannels;
    INT SampleRate;
    TArray<INT> StreamHandles;     // for streamed sounds: handle * 2, plus 1 while it is bound
    TMap<INT, INT> StreamBindings; // maps the device's keys to indices of StreamHandles
    INT Handle;                    // the device's handle, for sounds that aren't streamed
    INT DeviceData;                // for the device's use
    FName FileType;                // "XA" after compression
    FString StreamName;
    INT Flags; // ESoundFlags
    INT CreateFlags;

    static UAudioSubsystem* Audio; // set by the device; null if there is none

    USound();
    USound(const TCHAR* Name, INT InFlags); // makes a streamed sound without data

    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    void ImportPostProcess(const TCHAR* Filename, const TCHAR* Parms) override;

    virtual FLOAT GetDuration();
    virtual void PS2Convert() {}
    virtual UBOOL CalcLipSyncData();
    virtual UBOOL CompressXA(const TCHAR* Filename);

    // Streams. The device registers its stream handles, which start at 1, and binds one to each playing sound
    // under a key of its own.
    void AddStreamHandle(INT StreamHandle);
    void DeleteStreamHandle(INT StreamHandle);
    void DeleteAllStreamHandles();
    void BindStream(INT Key);
    void UnbindStream(INT Key);
    void UnbindAllStreams();
    INT GetHandle(INT Key);
    void SetHandle(INT InHandle);
    UBOOL IsRegistered();
};

// A song in a package: a complete Ogg Vorbis file. The device plays it if the folder Music has no file of
// that name.
class ENGINE_API KV_RECORD UMusic : public UObject
{
    KV_OBJECT_CLASS(UMusic, UObject, CLASS_SafeReplace)
public:
    TLazyArray<BYTE> Data;

    void Serialize(FArchive& Ar) override;
};

// Imports sounds from WAVE and Ogg Vorbis files.
class ENGINE_API KV_RECORD USoundFactory : public UFactory
{
    KV_OBJECT_CLASS(USoundFactory, UFactory, 0)
public:
    void StaticConstructor();
    UObject* FactoryCreateBinary(UClass* Class, UObject* InParent, FName Name, DWORD Flags, UObject* Context,
                                 const TCHAR* Type, const BYTE*& Buffer, const BYTE* BufferEnd,
                                 FFeedbackContext* Warn) override;
};
