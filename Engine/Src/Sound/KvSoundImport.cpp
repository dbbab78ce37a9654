// Imports sounds from files, and compresses them.

#include "Sound/KvSound.h"
#include "Sound/KvWave.h"

#include <algorithm>
#include <filesystem>
#include <numeric>
#include <string_view>
#include <unistd.h>
#include <vorbis/vorbisfile.h>

// ---- Ogg Vorbis decoding -----------------------------------------------------------------------------------

// An Ogg page begins with "OggS". The number of its segments follows at byte 26, then their sizes.
UBOOL IsOggCutOff(const BYTE* Start, const BYTE* End)
{
    static constexpr INT HeaderBytes = 27;
    const std::string_view Mark = "OggS";
    // Looks for the last page, because a file that was cut off lacks bytes at its end. Without any
    // page, find_end returns End, so the next line sees 0 bytes and reports a cut.
    const BYTE* Page = std::find_end(Start, End, Mark.begin(), Mark.end());
    if (End - Page < HeaderBytes || End - Page < HeaderBytes + Page[26])
        return 1;
    const BYTE *Sizes = Page + HeaderBytes, *Body = Sizes + Page[26];
    // The sizes add up to the length of the page's body. With two segments of 255 and 10 bytes,
    // 265 bytes must follow the sizes, and the whole page takes 27 + 2 + 265 = 294 bytes.
    return End - Body < std::accumulate(Sizes, Body, 0);
}

// A file in memory, for the decoder's read callbacks
struct FMemoryFile
{
    // The bytes belong to the caller. Cursor stays between Start and End, and the callbacks rely
    // on this when they subtract pointers.
    const BYTE *Start, *Cursor, *End;
};

static size_t ReadBytes(void* Dest, size_t Size, size_t Count, void* Source)
{
    FMemoryFile& Bytes = *static_cast<FMemoryFile*>(Source);
    // Copies whole items only: with 10 bytes left and a Size of 4, it reads 2 items and leaves 2
    // bytes. A Size of 0 would otherwise divide by zero.
    Count = Size ? std::min(Count, size_t(Bytes.End - Bytes.Cursor) / Size) : 0;
    std::memcpy(Dest, Bytes.Cursor, Size * Count);
    Bytes.Cursor += Size * Count;
    return Count;
}

static int SeekBytes(void* Source, ogg_int64_t Offset, int Whence)
{
    FMemoryFile& Bytes = *static_cast<FMemoryFile*>(Source);
    const BYTE* Base = Whence == SEEK_SET ? Bytes.Start : Whence == SEEK_CUR ? Bytes.Cursor : Bytes.End;
    // Compares distances, so that no pointer outside the file is ever formed. End itself is a
    // valid position, and a failed seek leaves Cursor where it was.
    if (Offset < Bytes.Start - Base || Offset > Bytes.End - Base)
        return -1;
    Bytes.Cursor = Base + Offset;
    return 0;
}

static long TellBytes(void* Source)
{
    const FMemoryFile& Bytes = *static_cast<FMemoryFile*>(Source);
    return long(Bytes.Cursor - Bytes.Start);
}

// Decodes an Ogg Vorbis file in memory to a WAVE file with 16-bit samples.
static TArray<BYTE> DecodeVorbis(const BYTE* Start, const BYTE* End)
{
    // The limit, 512 MiB, is tested before a block is added, so the result can exceed it by one
    // block of at most 4096 bytes.
    static constexpr INT MaxBytes = 0x20000000;
    FMemoryFile Bytes = {Start, Start, End};
    OggVorbis_File File;
    if (ov_open_callbacks(&Bytes, &File, nullptr, 0, {ReadBytes, SeekBytes, nullptr, TellBytes}) != 0)
        appThrowf(TEXT("It is no Ogg Vorbis file"));
    // The decoder would treat a missing end as the normal end and return a shorter sound without
    // an error. The decoder's state must be freed before the throw, which skips the rest of the
    // function.
    if (IsOggCutOff(Start, End))
    {
        ov_clear(&File);
        appThrowf(TEXT("It is cut off"));
    }
    const INT Channels = ov_info(&File, -1)->channels, Rate = INT(ov_info(&File, -1)->rate);
    // Keeps room for the header, which is written last because its sizes depend on the number of
    // decoded bytes.
    TArray<BYTE> WavData(WAVE_HEADER_BYTES);
    const TCHAR* Error = nullptr;
    for (;;)
    {
        ANSICHAR Samples[4096];
        int Section;
        // Asks for little-endian, signed samples of 2 bytes, as a WAVE file stores them. The
        // result is a number of bytes, 0 at the end, or negative for an error.
        const long Count = ov_read(&File, Samples, sizeof(Samples), 0, 2, 1, &Section);
        if (Count == OV_HOLE) // the decoder skipped a gap, such as where a recorded stream was interrupted
            continue;
        // An Ogg file can hold several streams in a row, each with its own format, but the one
        // WAVE header can describe only a single format.
        const vorbis_info* Info = ov_info(&File, -1);
        if (Count < 0 || Info->channels != Channels || Info->rate != Rate)
            Error = TEXT("Its data is damaged, or its format changes");
        else if (WavData.Num() > MaxBytes)
            Error = TEXT("It is too long");
        if (Count <= 0 || Error)
            break;
        appMemcpy(&WavData(WavData.Add(INT(Count))), Samples, INT(Count));
    }
    // The loop stores its error instead of throwing it, so that this call frees the decoder in
    // either case.
    ov_clear(&File);
    if (Error)
        appThrowf(TEXT("%s"), Error);
    MakeWaveHeader(WavData, Channels, Rate);
    return WavData;
}

// ---- Importing sound files ---------------------------------------------------------------------------------

void USoundFactory::StaticConstructor()
{
    SupportedClass = USound::StaticClass();
    Formats.AddItem(TEXT("wav;Wave files;ogg;Ogg Vorbis files"));
    bCreateNew = 0;
}

static void CheckSamples(TArray<BYTE>& WavData)
{
    static constexpr _WORD PlainFormat = 1, ExtensibleFormat = 0xFFFE;
    // Programs that write a WAVE file piece by piece can't know its size, and store at least this one.
    static constexpr DWORD UnknownSize = 0x7FFF0000;
    FWaveModInfo Info;
    if (!Info.ReadWaveInfo(WavData))
        appThrowf(TEXT("It is no complete WAVE file"));
    // ReadWaveInfo sets ChannelsPtr 2 bytes into the format chunk, so the word before it is the
    // format tag.
    const _WORD Format = Info.ChannelsPtr[-1], Bits = *Info.BitsPtr;
    if ((Format != PlainFormat && Format != ExtensibleFormat) || (Bits != 8 && Bits != 16) ||
        !*Info.ChannelsPtr)
        appThrowf(TEXT("Only plain samples of 8 and 16 bits are supported"));
    if (*Info.ChannelsPtr > 2)
        appThrowf(TEXT("It has %i channels: convert it to mono or stereo"), INT(*Info.ChannelsPtr));
    if (!Info.SampleBytes)
        appThrowf(TEXT("It has no samples"));
    // SampleBytes is already limited to the file's end, so a larger stored size reveals missing
    // data. With a tolerance of 44 bytes and 950 bytes present, a stored size of 990 passes and
    // 1000 is rejected.
    const DWORD StoredSize = *Info.DataChunkSizePtr;
    const DWORD Tolerance = WAVE_HEADER_BYTES; // some programs include the header in the size
    if (StoredSize < UnknownSize && StoredSize > Info.SampleBytes + Tolerance)
        appThrowf(TEXT("It is cut off"));
}

UObject* USoundFactory::FactoryCreateBinary(UClass* Class, UObject* InParent, FName Name, DWORD Flags,
                                            UObject* Context, const TCHAR* Type, const BYTE*& Buffer,
                                            const BYTE* BufferEnd, FFeedbackContext* Warn)
{
    guard(USoundFactory::FactoryCreateBinary);
    TArray<BYTE> WavData;
    try
    {
        if (BufferEnd - Buffer >= 4 && std::memcmp(Buffer, "OggS", 4) == 0)
            WavData = DecodeVorbis(Buffer, BufferEnd);
        else
        {
            WavData.Add(INT(BufferEnd - Buffer));
            appMemcpy(WavData.GetData(), Buffer, WavData.Num());
        }
        // Decoded and copied files pass the same check. It comes before the object is created, so
        // a rejected file leaves no sound behind.
        CheckSamples(WavData);
    }
    catch (const TCHAR* Error)
    {
        Warn->Logf(TEXT("Sound %s can't be imported: %s"), *Name, Error);
        return nullptr;
    }
    USound* Sound =
        CastChecked<USound>(UObject::StaticConstructObject(Class, InParent, Name, Flags, nullptr, GError));
    // Replaces only the bytes, through the base class, and leaves the other members of Data alone.
    static_cast<TArray<BYTE>&>(Sound->Data) = std::move(WavData);
    Sound->DataSize = Sound->Data.Num();
    Sound->FileType = FName(TEXT("WAV"));
    return Sound;
    unguard;
}

void USound::ImportPostProcess(const TCHAR* Filename, const TCHAR* Parms)
{
    guard(USound::ImportPostProcess);
    // The duration and the lip-sync data must be computed first, while Data still holds the WAVE
    // file, because CompressXA replaces it.
    Duration = Data.GetPeriod();
    const TCHAR* Options = Parms ? Parms : TEXT("");
    FString Compress, LipSync;
    Parse(Options, TEXT("Compress="), Compress);
    Parse(Options, TEXT("Lipsync="), LipSync);
    if (LipSync == TEXT("lipsync"))
        CalcLipSyncData();
    if (Compress == TEXT("Compress"))
        CompressXA(Filename);
    unguard;
}

// ---- Compression -------------------------------------------------------------------------------------------

// Runs the program that compresses sounds, which is in the top folder of the installation, and reads its
// result.
static UBOOL RunCompressor(const FString& Source, const FString& Dest, TArray<BYTE>& Blocks)
{
    // A quotation mark in the path would end the quoted argument early.
    if (Source.InStr(TEXT("\"")) != INDEX_NONE)
        return 0;
    const FString Command =
        FString::Printf(TEXT("\"%s..\\acvt\" -rvqa_blk -raw  \"%s\" -=\"%s\""), appBaseDir(), *Source, *Dest);
    // Keeps this value if the program can't be started, which then counts as a failure below.
    INT ReturnCode = INDEX_NONE;
    if (void* Process = appCreateProc(*Command, TEXT("")))
        while (!appGetProcReturnCode(Process, &ReturnCode))
            appSleep(0.1f);
    const UBOOL IsMade = ReturnCode == 0 && appLoadFileToArray(Blocks, *Dest) && Blocks.Num() > 0;
    // Deletes the result even after a failure. A file left behind would make CompressXA refuse the
    // next attempt.
    GFileManager->Delete(*Dest);
    return IsMade;
}

// Returns the recording's own path, or one in the system's temporary folder if the recording's folder is
// write-protected, such as that of a CD. The compressor needs a folder for its result.
static FString FindWritablePath(const FString& Recording)
{
    // A bare file name has no parent folder, so the path is made absolute before the folder is
    // tested.
    const std::filesystem::path Path = std::filesystem::absolute(appToHostPath(*Recording));
    if (access(Path.parent_path().c_str(), W_OK) == 0)
        return Recording;
    // The process id keeps apart the files of programs that import recordings of the same name at
    // the same time.
    const std::string Name = std::to_string(getpid()) + "-" + Path.filename().string();
    return appFromHostPath((std::filesystem::temp_directory_path() / Name).string());
}

UBOOL USound::CompressXA(const TCHAR* Filename)
{
    guard(USound::CompressXA);
    static constexpr INT MinWavBytes = 32772;
    const FString ShownFile = appToDisplayPath(Filename); // for messages
    Data.Load();
    // Info points into the bytes of Data, so everything needed from it must be read before
    // Data.Unload.
    FWaveModInfo Info;
    const UBOOL IsWave = Info.ReadWaveInfo(Data) && Info.SampleSize() > 0;
    if (!IsWave || Data.Num() < MinWavBytes)
    {
        Data.Unload();
        return 0;
    }
    NumSamples = INT(Info.SampleBytes / Info.SampleSize());
    BitsPerSample = *Info.BitsPtr;
    NumChannels = *Info.ChannelsPtr;
    SampleRate = INT(*Info.RatePtr);
    if (SampleRate != 16000 && SampleRate != 22050 && SampleRate != 32000 && SampleRate != 44100)
    {
        GWarn->Logf(TEXT("Sample rate not supported:  file = %s, rate = %d"), *ShownFile, SampleRate);
        Data.Unload();
        return 0;
    }

    // The program that compresses sounds reads only WAVE files, and needs the name with its exact letter
    // case.
    FString Source = appFromHostPath(appToHostPath(Filename));
    const FString Base = FindWritablePath(Source);
    // A dot counts only after the last backslash. In "C:\v1.2\step" the dot is at 5 and the
    // backslash at 7, so the whole name is kept and ".XA" appended, rather than cutting the path
    // to "C:\v1".
    const INT Dot = Base.InStr(TEXT("."), 1);
    const FString Dest = Base.Left(Dot > Base.InStr(TEXT("\\"), 1) ? Dot : Base.Len()) + TEXT(".XA");
    // RunCompressor deletes Dest when it is done, so a file that already exists there must not be
    // used.
    if (GFileManager->FileSize(*Dest) >= 0)
    {
        GWarn->Logf(
            TEXT(
                "%s stays uncompressed, because its compressor can't replace %s: delete or rename that file"),
            *ShownFile, *appToDisplayPath(Dest));
        Data.Unload();
        return 0;
    }
    // Any other extension means that the compressor can't read the file itself, so the decoded
    // samples in Data are written to a temporary WAVE file. This must happen before Data is
    // unloaded.
    const UBOOL IsDecoded = appStricmp(appFExt(Filename), TEXT("wav")) != 0;
    if (IsDecoded)
    {
        Source = appReplacementName(*Base);
        appSaveArrayToFile(Data, *Source);
    }
    Data.Unload();
    TArray<BYTE> Blocks;
    const UBOOL IsConverted = RunCompressor(Source, Dest, Blocks);
    if (IsDecoded)
        GFileManager->Delete(*Source);
    if (!IsConverted)
    {
        GWarn->Logf(TEXT("%s can't be compressed into %s and stays as it is"), *ShownFile,
                    *appToDisplayPath(Dest));
        return 0;
    }
    // Only now, with the compressed blocks in memory, is the WAVE data given up. Every earlier
    // return leaves the sound uncompressed but usable.
    Data = FSoundData(this);
    static_cast<TArray<BYTE>&>(Data) = std::move(Blocks);
    DataSize = Data.Num();
    Flags |= SOUND_Compressed | SOUND_Streamed;
    FileType = FName(TEXT("XA"));
    return 1;
    unguard;
}
