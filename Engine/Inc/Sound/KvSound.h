#pragma once
// Sounds.

#include "KvEngineTypes.h"

enum ESoundFlags : INT
{
    SOUND_ExtraFlag = 0x2,   // of one play: script asked for it
    SOUND_Streamed = 0x4,    // played through the streaming service
    SOUND_Own = 0x10,        // of one play: the player's own
    SOUND_LipSync = 0x80,    // has a lip-sync track
    SOUND_Compressed = 0x100 // holds the converter's blocks, not a WAVE image
};

// The image of the file that a sound was made of. It stays in the package until it is needed.
class ENGINE_API FSoundData : public TLazyArray<BYTE>
{
public:
    explicit FSoundData(USound* InOwner) : Owner(InOwner) {}

    void Load() override;
    FLOAT GetPeriod(); // in seconds; 0 for an unknown image

    USound* Owner;
};

// How far the mouth of somebody who says the sound is open: the sound's amplitude, one byte every 0.02 seconds.
class ENGINE_API FLipSyncData : public TLazyArray<BYTE>
{
public:
    static const FLOAT fAmpSampleInterval;
    static const FLOAT fAmpSampleWindowSize; // seconds that each byte tells of

    explicit FLipSyncData(USound* InOwner) : Owner(InOwner) {}

    FLOAT GetMouthPos(FLOAT Time); // from 0, shut, to 0.63

    USound* Owner;

protected:
    BYTE GetInterpAmplitude(FLOAT Time);
    BYTE GetMaxAmplitude();
    void CalcMaxAmplitude();

private:
    BYTE GetAmplitude(DOUBLE Time) const; // of the byte whose time is nearest

    INT MaxAmplitude = INDEX_NONE; // until it is asked for
};

// A recorded sound. The engine plays none itself: the audio device reads what it needs here.
class ENGINE_API KV_RECORD USound : public UObject
{
    KV_OBJECT_CLASS(USound, UObject, CLASS_SafeReplace)
public:
    FSoundData Data;
    FLipSyncData LipSyncData;
    INT DataSize;   // of the data, when it was last loaded
    FLOAT Duration; // in seconds; below 0 until it is asked for
    INT NumSamples; // this and the next three tell of the image that was compressed
    INT BitsPerSample;
    INT NumChannels;
    INT SampleRate;
    TArray<INT> StreamHandles;     // of a streamed sound: handle * 2, and 1 while it is bound
    TMap<INT, INT> StreamBindings; // from the device's keys to these
    INT Handle;                    // the device's, of a sound that isn't streamed
    INT DeviceData;                // the device's own
    FName FileType;                // "XA" once compressed
    FString StreamName;
    INT Flags; // ESoundFlags
    INT CreateFlags;

    static UAudioSubsystem* Audio; // set by the device; null without one

    USound();
    USound(const TCHAR* Name, INT InFlags); // a streamed sound without data

    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    void ImportPostProcess(const TCHAR* Filename, const TCHAR* Parms) override;

    virtual FLOAT GetDuration();
    virtual void PS2Convert() {}
    virtual UBOOL CalcLipSyncData();
    virtual UBOOL CompressXA(const TCHAR* Filename);

    // Streams. The device registers its handles, from 1 on, and binds one to each playing sound by a key of its own.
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

// A song in a package: an Ogg Vorbis file as it is. The device plays it where there is no file of its name.
class ENGINE_API KV_RECORD UMusic : public UObject
{
    KV_OBJECT_CLASS(UMusic, UObject, CLASS_SafeReplace)
public:
    TLazyArray<BYTE> Data;

    void Serialize(FArchive& Ar) override;
};

// Makes sounds of WAVE and Ogg Vorbis files.
class ENGINE_API KV_RECORD USoundFactory : public UFactory
{
    KV_OBJECT_CLASS(USoundFactory, UFactory, 0)
public:
    void StaticConstructor();
    UObject* FactoryCreateBinary(UClass* Class, UObject* InParent, FName Name, DWORD Flags, UObject* Context,
                                 const TCHAR* Type, const BYTE*& Buffer, const BYTE* BufferEnd,
                                 FFeedbackContext* Warn) override;
};
