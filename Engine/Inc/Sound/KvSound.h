#pragma once
// Sounds and songs, as objects that packages contain.

#include "KvEngineTypes.h"

enum ESoundFlags : INT
{
    // This flag isn't stored in the sound. It is passed to the audio device when script calls PlaySound with
    // bExtraFlag. The engine gives it no meaning.
    SOUND_ExtraFlag = 0x2,
    SOUND_Streamed = 0x4, // the sound is read from a stream while it plays (see StreamHandles)
    // This flag isn't stored in the sound. It is passed to the audio device when the local player or one of
    // his items makes the sound.
    SOUND_Own = 0x10,
    SOUND_LipSync = 0x80,    // the sound has LipSyncData, from which a speaker's mouth is animated
    SOUND_Compressed = 0x100 // the sound's Data holds compressed blocks, not a WAVE file
};

// The contents of the file from which a sound was imported. They are loaded at first use.
class ENGINE_API FSoundData : public TLazyArray<BYTE>
{
public:
    explicit FSoundData(USound* InOwner) : Owner(InOwner) {}

    void Load() override;
    FLOAT GetPeriod(); // returns the sound's duration in seconds, or 0 if the format is unknown

    USound* Owner;
};

// Lip-sync data, from which a speaking actor's mouth is animated. Stores the sound's amplitude as one byte
// for every 0.02 seconds.
class ENGINE_API FLipSyncData : public TLazyArray<BYTE>
{
public:
    static const FLOAT fAmpSampleInterval;
    // Each byte of the lip-sync data is the largest amplitude of the sound within a short period. This
    // constant is the length of that period in seconds.
    static const FLOAT fAmpSampleWindowSize;

    explicit FLipSyncData(USound* InOwner) : Owner(InOwner) {}

    FLOAT GetMouthPos(FLOAT Time); // returns how far the mouth is open, from 0 (shut) to 0.63

    USound* Owner;

protected:
    BYTE GetInterpAmplitude(FLOAT Time);
    BYTE GetMaxAmplitude();
    void CalcMaxAmplitude();

private:
    BYTE GetAmplitude(DOUBLE Time) const; // returns the sound's stored amplitude that is nearest to Time

    INT MaxAmplitude = INDEX_NONE; // largest of the sound's stored amplitudes; INDEX_NONE until computed
};

// A recorded sound. The audio device plays it.
class ENGINE_API KV_RECORD USound : public UObject
{
    KV_OBJECT_CLASS(USound, UObject, CLASS_SafeReplace)
public:
    FSoundData Data;
    FLipSyncData LipSyncData;
    INT DataSize;   // size of the sound's data in bytes when it was last loaded
    FLOAT Duration; // the sound's duration in seconds; negative until it is computed
    INT NumSamples; // the members from here to SampleRate describe the sound's data before compression
    INT BitsPerSample;
    INT NumChannels;
    INT SampleRate;
    // The streams that the audio device has opened for this sound, if it is a streamed sound. Each entry is
    // the handle of a stream, multiplied by 2. This leaves the lowest bit free: it is set while a playback of
    // the sound uses the stream.
    TArray<INT> StreamHandles;
    // Tells which stream each playback of a streamed sound uses. The key is the number by which the audio
    // device identifies the playback. The value is the handle of the stream, multiplied by 2. StreamHandles
    // contains the handles in the same form, so the stream's entry there can be found by this value.
    TMap<INT, INT> StreamBindings;
    INT Handle;     // the audio device's handle for this sound, if it isn't streamed
    INT DeviceData; // the audio device can store any value here
    FName FileType; // format of the sound's data: "XA" after compression
    FString StreamName;
    INT Flags; // a combination of ESoundFlags
    INT CreateFlags;

    static UAudioSubsystem* Audio; // the audio device, which sets this itself; null if there is none

    USound();
    // Creates a sound without data, for audio devices that read the data from a stream while the sound plays.
    // Name identifies the stream.
    USound(const TCHAR* Name, INT InFlags);

    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    void ImportPostProcess(const TCHAR* Filename, const TCHAR* Parms) override;

    virtual FLOAT GetDuration();
    virtual void PS2Convert() {}
    virtual UBOOL CalcLipSyncData();
    virtual UBOOL CompressXA(const TCHAR* Filename);

    // Functions for streamed sounds. A sound can be played several times at once, and each playback needs its
    // own stream. The audio device identifies a stream by its handle, a number from 1, and a playback by its
    // key, which can be any number. BindStream assigns a free stream to a playback, and GetHandle returns the
    // handle of this stream.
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

// A song in a package: a complete Ogg Vorbis file. The audio device plays it if the folder Music has no file
// of that name.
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
