// Imports songs. Ogg Vorbis files are kept as they are, other formats are converted.

#include <libopenmpt/libopenmpt.h>
#include <memory>
#include <mpg123.h>
#include <vorbis/vorbisfile.h>
#include "KvOggWriter.h"
#include "Engine.h"
#include "Sound/KvWave.h"

// ---- Conversion to Ogg Vorbis ------------------------------------------------------------------------------

// Decodes a song to stereo samples. Constructors throw a message if the file can't be read.
class FSongReader
{
public:
    virtual ~FSongReader() = default;
    virtual INT GetRate() = 0; // number of samples per second of the song
    // Can be an estimate. Encode uses it for the progress display and an early check, not to
    // decide where the song ends.
    virtual FLOAT GetSeconds() = 0;
    // Reads up to Count samples of each channel. Returns their number, or 0 at the song's end.
    virtual INT Read(FLOAT* Left, FLOAT* Right, INT Count) = 0;
};

// Reads module files, which contain notes and the samples that play them
class FModuleReader final : public FSongReader
{
public:
    FModuleReader(const BYTE* Data, INT Size)
        : Module(openmpt_module_create_from_memory2(Data, Size, openmpt_log_func_silent, nullptr,
                                                    openmpt_error_func_ignore, nullptr, nullptr, nullptr,
                                                    nullptr),
                 openmpt_module_destroy)
    {
        if (!Module)
            appThrowf(TEXT("its format isn't known, or it is damaged"));
    }
    // Modules have no sample rate of their own. The library mixes them at the rate that is passed
    // to each read, so GetRate and Read must agree.
    INT GetRate() override { return 44100; }
    FLOAT GetSeconds() override { return FLOAT(openmpt_module_get_duration_seconds(Module.get())); }
    INT Read(FLOAT* Left, FLOAT* Right, INT Count) override
    {
        // By default the library plays a module once and then returns 0, which ends the loop in
        // Encode.
        return INT(openmpt_module_read_float_stereo(Module.get(), GetRate(), Count, Left, Right));
    }

private:
    const std::unique_ptr<openmpt_module, void (*)(openmpt_module*)> Module;
};

// Feeds the whole file to mpg123 at once, and then takes the decoded samples in portions.
class FMpegReader final : public FSongReader
{
public:
    FMpegReader(const BYTE* Data, INT Size) : Handle(mpg123_new(nullptr, nullptr), mpg123_delete)
    {
        const long* Rates = nullptr;
        size_t NumRates = 0;
        mpg123_rates(&Rates, &NumRates);
        mpg123_param(Handle.get(), MPG123_ADD_FLAGS, MPG123_QUIET, 0);
        // Removes all output formats and then allows only stereo floats, at each rate that the
        // library supports. So a song keeps its own rate, mono is turned into stereo, and Read can
        // rely on one sample layout. This must be done before decoding starts.
        mpg123_format_none(Handle.get());
        for (size_t i = 0; i < NumRates; i++)
            mpg123_format(Handle.get(), Rates[i], MPG123_STEREO, MPG123_ENC_FLOAT_32);
        mpg123_open_feed(Handle.get());
        mpg123_feed(Handle.get(), Data, Size);
        int Channels, Encoding;
        // Reads up to the first frame header. It also sets Rate, which GetRate and GetSeconds
        // need.
        if (mpg123_getformat(Handle.get(), &Rate, &Channels, &Encoding) != MPG123_OK)
            appThrowf(TEXT("it is no MPEG stream"));
        // A fed stream has no known size. The library needs it to estimate the length for
        // GetSeconds.
        mpg123_set_filesize(Handle.get(), Size);
    }
    INT GetRate() override { return INT(Rate); }
    // The length is negative if the library can't tell it; Encode then raises the seconds to 1.
    FLOAT GetSeconds() override { return FLOAT(mpg123_length(Handle.get())) / FLOAT(Rate); }
    INT Read(FLOAT* Left, FLOAT* Right, INT Count) override
    {
        Samples.resize(2 * Count);
        size_t NumBytes = 0;
        mpg123_read(Handle.get(), reinterpret_cast<BYTE*>(Samples.data()), Samples.size() * sizeof(FLOAT),
                    &NumBytes);
        // Left and right samples alternate, so a sample of both channels takes 8 bytes: 4096 bytes
        // are 512 samples.
        const INT NumRead = INT(NumBytes / (2 * sizeof(FLOAT)));
        for (INT i = 0; i < NumRead; i++)
        {
            Left[i] = Samples[2 * i];
            Right[i] = Samples[2 * i + 1];
        }
        return NumRead;
    }

private:
    const std::unique_ptr<mpg123_handle, void (*)(mpg123_handle*)> Handle;
    std::vector<FLOAT> Samples;
    long Rate = 0;
};

// Moves the song from the reader to the writer in portions of half a second, such as 22050 samples
// at 44100 per second. The writer's callback appends the encoded bytes to File.
static TArray<BYTE> Encode(FSongReader& Reader, FFeedbackContext& Warn)
{
    static constexpr INT LongestSong = 3600; // maximum length of a song, in seconds
    const INT Portion = Reader.GetRate() / 2, Seconds = Max(appTrunc(Reader.GetSeconds()), 1);
    if (Seconds > LongestSong)
        appThrowf(TEXT("it is too long"));
    TArray<BYTE> File;
    // The callback refers to File, so File is declared first and outlives the writer. Add returns
    // the index of the first new byte, which is where the bytes are copied to.
    FOggWriter Writer(Reader.GetRate(),
                      [&](const BYTE* Bytes, INT Count) { appMemcpy(&File(File.Add(Count)), Bytes, Count); });
    std::vector<FLOAT> Left(Portion), Right(Portion);
    SQWORD NumDone = 0;
    while (const INT Count = Reader.Read(Left.data(), Right.data(), Portion))
    {
        Writer.Write(Left.data(), Right.data(), Count);
        NumDone += Count;
        const INT Second = INT(NumDone / Reader.GetRate());
        // Checks the limit again with the samples actually decoded, because the length given by
        // the reader may be too small.
        if (Second > LongestSong)
            appThrowf(TEXT("it is too long"));
        // Min keeps the progress from passing its total if the song is longer than estimated.
        Warn.StatusUpdatef(Min(Second, Seconds), Seconds, TEXT("Playing %i of %i seconds"), Second, Seconds);
    }
    if (!NumDone)
        appThrowf(TEXT("nothing is heard in it"));
    // Must come before the return, because the writer delivers its bytes through the callback into
    // File.
    Writer.Finish();
    return File;
}

// ---- Music factory -----------------------------------------------------------------------------------------

class KV_EXPORT KV_RECORD UMusicFactory : public UFactory
{
    KV_OBJECT_CLASS(UMusicFactory, UFactory, 0)
public:
    void StaticConstructor()
    {
        SupportedClass = UMusic::StaticClass();
        // Each description follows its file extensions. FactoryCreateBinary compares the type with
        // "mp2", so another extension for MPEG streams must be added there too, or its files go to
        // the module reader.
        Formats.AddItem(TEXT("ogg;Ogg Vorbis files;mod;s3m;stm;it;xm;far;669;Modules;mp2;MPEG streams"));
        bCreateNew = 0;
    }
    UObject* FactoryCreateBinary(UClass* Class, UObject* InParent, FName Name, DWORD Flags, UObject* Context,
                                 const TCHAR* Type, const BYTE*& Buffer, const BYTE* BufferEnd,
                                 FFeedbackContext* Warn) override;
};
KV_IMPLEMENT_CLASS(UMusicFactory)

static void CheckOgg(const BYTE* Data, INT Size)
{
    // Vorbisfile's ov_open expects a FILE, so the memory is opened as one. It is opened only for
    // reading, which makes the const_cast harmless.
    FILE* File = fmemopen(const_cast<BYTE*>(Data), Size, "r");
    OggVorbis_File Decoder;
    const UBOOL IsOpen = File && ov_open(File, &Decoder, nullptr, 0) == 0;
    // After a successful ov_open, the decoder owns the file and ov_clear closes it. After a
    // failure, the file still belongs to this function. Both cases are settled before anything is
    // thrown.
    if (IsOpen)
        ov_clear(&Decoder);
    else if (File)
        std::fclose(File);
    if (!IsOpen)
        appThrowf(TEXT("it is damaged, or holds something else than Vorbis"));
    // Opening can succeed although the end is missing, so this needs its own check.
    if (IsOggCutOff(Data, Data + Size))
        appThrowf(TEXT("it is cut off"));
}

UObject* UMusicFactory::FactoryCreateBinary(UClass* Class, UObject* InParent, FName Name, DWORD Flags,
                                            UObject* Context, const TCHAR* Type, const BYTE*& Buffer,
                                            const BYTE* BufferEnd, FFeedbackContext* Warn)
{
    guard(UMusicFactory::FactoryCreateBinary);
    const INT Size = INT(BufferEnd - Buffer);
    TArray<BYTE> File;
    try
    {
        // The content comes before the type: a file that starts with "OggS" is kept as Ogg
        // whatever its extension. The size is tested first, so that short files aren't read past
        // their end.
        if (Size >= 4 && std::memcmp(Buffer, "OggS", 4) == 0)
        {
            CheckOgg(Buffer, Size);
            appMemcpy(&File(File.Add(Size)), Buffer, Size);
        }
        else if (appStricmp(Type, TEXT("mp2")) == 0)
        {
            FMpegReader Reader(Buffer, Size);
            File = Encode(Reader, *Warn);
        }
        else
        {
            FModuleReader Reader(Buffer, Size);
            File = Encode(Reader, *Warn);
        }
    }
    catch (const TCHAR* Error)
    {
        // Errors from the check, the readers and Encode all end here, as a log line and a null
        // result.
        Warn->Log(Error);
        return nullptr;
    }
    // The object is created only after the file was checked or converted, so a failed import
    // leaves no empty song behind.
    UMusic* Song = new (InParent, Name, Flags) UMusic;
    // The cast selects the array part of Data, so that the bytes can be moved into it without a
    // copy.
    static_cast<TArray<BYTE>&>(Song->Data) = std::move(File);
    return Song;
    unguard;
}
