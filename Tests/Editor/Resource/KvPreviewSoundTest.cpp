// Tests how the editor's browsers play sounds and songs.

#include <dlfcn.h>
#define AL_ALEXT_PROTOTYPES
#include <AL/alc.h>
#include <AL/alext.h>
#include "KvResourceTest.h"
#include "KvVorbisFile.h"
#include "Sound/KvWave.h"

// ---- Simulated sound device --------------------------------------------------------------------------------

// The two functions below replace those of OpenAL for the whole program. The device that they open plays only
// when the test asks for samples: a device with its own thread would fall behind the clock on a busy machine.
static constexpr INT SampleRate = 22050;
static ALCdevice* Device = nullptr;

extern "C" KV_EXPORT ALCdevice* alcOpenDevice(const ALCchar*)
{
    return Device = alcLoopbackOpenDeviceSOFT(nullptr);
}
extern "C" KV_EXPORT ALCcontext* alcCreateContext(ALCdevice* Device, const ALCint*)
{
    static constexpr ALCint Format[] = {ALC_FORMAT_CHANNELS_SOFT,
                                        ALC_STEREO_SOFT,
                                        ALC_FORMAT_TYPE_SOFT,
                                        ALC_SHORT_SOFT,
                                        ALC_FREQUENCY,
                                        SampleRate,
                                        0};
    const auto Create = reinterpret_cast<decltype(&alcCreateContext)>(dlsym(RTLD_NEXT, "alcCreateContext"));
    return Create(Device, Format);
}

// ---- Sound previews and songs ------------------------------------------------------------------------------

class FPreviewSoundTest : public FEditorResourceTest
{
protected:
    FPreviewSoundTest()
    {
        GSys->Paths.AddItem(InFolder(TEXT("@Music\\*.kvmx")));
        std::filesystem::create_directories(Scratch / "Music");
    }

    // Lets the audio device play for half a second. Returns the peak volume of the second half of this time.
    INT GetPeakVolume()
    {
        constexpr INT NumTicks = 50, SamplesPerTick = SampleRate / 2 / NumTicks;
        INT Loudest = 0;
        for (INT Tick = 0; Tick < NumTicks; Tick++)
        {
            Editor->Tick(0.01f);
            SWORD Samples[SamplesPerTick * 2];
            alcRenderSamplesSOFT(Device, Samples, SamplesPerTick);
            for (const SWORD Sample : Samples)
                if (Tick >= NumTicks / 2)
                    Loudest = Max(Loudest, std::abs(Sample));
        }
        return Loudest;
    }

    // Makes a tracker module with a single pattern of 8 rows, which plays a square wave for a second.
    static std::string MakeModule()
    {
        constexpr INT SampleWords = 500;
        std::string File(20, 0);
        for (INT i = 0; i < 31; i++)
        {
            std::string Sample(30, 0);
            if (i == 0)
                // The header of a sample stores the sample's length at offset 22, and the length of its loop
                // at offset 28.
                for (const INT Position : {22, 28})
                {
                    Sample[Position] = char(SampleWords >> 8);
                    Sample[Position + 1] = char(SampleWords & 0xFF);
                }
            Sample[25] = i == 0 ? 64 : 0;
            File += Sample;
        }
        File += std::string("\1\x7F", 2) + std::string(128, 0) + "M.K.";
        std::string Pattern(64 * 16, 0);
        Pattern.replace(0, 4, std::string("\x01\xAC\x10\x00", 4)); // the note C, played with sample 1
        // Row 8 contains the tracker effect D, which ends the song's pattern after this row.
        Pattern.replace(7 * 16, 4, std::string("\x00\x00\x0D\x00", 4));
        File += Pattern;
        for (INT i = 0; i < SampleWords * 2; i++)
            File += char(i % 20 < 10 ? 100 : -100);
        return File;
    }
    // Makes an MPEG audio stream of one second of silence, in frames of 417 bytes.
    static std::string MakeMpegStream()
    {
        std::string File;
        for (INT i = 0; i < 39; i++)
            File += std::string("\xFF\xFD\x80\xC0", 4) + std::string(413, 0);
        return File;
    }
};

TEST_F(FPreviewSoundTest, PreviewsPlayWithoutTheLevelsSounds)
{
    LoadGamePackage("Sounds/VSounds.kvax");
    const FString Names = Ask(TEXT("OBJ"), TEXT("QUERY TYPE=Sound PACKAGE=VSounds"));
    USound* Longest = nullptr;
    for (FObjectCursor It(USound::StaticClass()); It; ++It)
        if (USound* Sound = static_cast<USound*>(*It);
            !Longest || Sound->GetDuration() > Longest->GetDuration())
            Longest = Sound;
    FindActor(TEXT("Light"))->AmbientSound = Longest;
    Run(TEXT("AUDIO PLAY NAME=None"));
    EXPECT_LT(GetPeakVolume(), 100);
    Run(*FString::Printf(TEXT("AUDIO PLAY NAME=\"%s\""), Longest->GetPathName()));
    EXPECT_GT(GetPeakVolume(), 500);
    Run(TEXT("AUDIO PLAY NAME=None"));
    EXPECT_LT(GetPeakVolume(), 100);
    ExpectFailure(TEXT("AUDIO PLAY NAME=VSounds.Nothing"));
}

// Saving a map must also save the package of its song, although the level contains only the song's name.
TEST_F(FPreviewSoundTest, AMapIsSavedWithItsSong)
{
    WriteFile("Tone.ogg", EncodeTone());
    Run(TEXT("OBJ IMPORT STANDALONE TYPE=MUSIC FILE=@Tone.ogg NAME=Tone PACKAGE=Tone; MAP SAVE "
             "FILE=@Maps/Silent.kvnr"));
    EXPECT_FALSE(Exists("Music/Tone.kvmx"));
    Editor->EditLevel->GetLevelInfo()->Song = TEXT("tone");
    Warn.Take();
    Run(TEXT("MAP SAVE FILE=@Maps/Loud.kvnr"));
    EXPECT_THAT(Warn.Take(), testing::ElementsAre(testing::HasSubstr("Tone")));
    EXPECT_TRUE(Exists("Music/Tone.kvmx"));
}

// A song in the package of a texture would be saved there, where the game doesn't find it.
TEST_F(FPreviewSoundTest, SongsDontGetIntoPackagesOfTextures)
{
    WriteFile("Harbour.ogg", EncodeTone());
    Run(TEXT("TEXTURE NEW NAME=Quay PACKAGE=Harbour CLASS=Texture USIZE=8 VSIZE=8"));
    ExpectFailure(TEXT("OBJ IMPORT STANDALONE TYPE=MUSIC FILE=@Harbour.ogg NAME=Harbour PACKAGE=Harbour"));
}

// Imports songs in a child process, and saves each of them in a package of its own. The test's own process
// has none of these packages in memory. So it must find the songs in the package files, as the game does.
TEST_F(FPreviewSoundTest, ImportedSongsAreHeard)
{
    WriteFile("Theme.mod", MakeModule());
    WriteFile("Calm.mp2", MakeMpegStream());
    WriteFile("Tone.ogg", EncodeTone());
    WriteFile("Broken.ogg", EncodeTone().substr(0, 60));
    WriteFile("Cut.ogg", EncodeTone().substr(0, 5000));
    WriteFile("Broken.mod", "no module");
    RunInChildProcess(
        [&]
        {
            for (const TCHAR* Song : {TEXT("Theme.mod"), TEXT("Calm.mp2"), TEXT("Tone.ogg")})
            {
                const FString Name = GetPackageName(Song);
                Run(*FString::Printf(
                    TEXT("OBJ IMPORT STANDALONE TYPE=MUSIC FILE=\"@%s\" NAME=\"%s\" PACKAGE=\"%s\""), Song,
                    *Name, *Name));
                Run(*FString::Printf(TEXT("OBJ SAVEPACKAGE PACKAGE=\"%s\""), *Name));
            }
            for (const TCHAR* Song : {TEXT("Broken.mod"), TEXT("Broken.ogg"), TEXT("Cut.ogg")})
                ExpectFailure(*FString::Printf(
                    TEXT("OBJ IMPORT STANDALONE TYPE=MUSIC FILE=\"@%s\" NAME=No PACKAGE=No"), Song));
            Run(TEXT("OBJ EXPORT TYPE=MUSIC PACKAGE=Tone NAME=Tone FILE=\"@Back.ogg\""));
            EXPECT_EQ(Ask(TEXT("OBJ"), TEXT("QUERY TYPE=MUSIC")), TEXT("Calm Cellar Theme Tone Wyldmoor"));
            // Exporting this song fails, because it is a file of its own and not in a package.
            ExpectFailure(TEXT("OBJ EXPORT TYPE=MUSIC PACKAGE=Cellar NAME=Cellar FILE=\"@No.ogg\""));
        });
    EXPECT_EQ(ReadFile("Back.ogg"), EncodeTone());
    for (const TCHAR* Song : {TEXT("Theme"), TEXT("Tone"), TEXT("Wyldmoor")})
    {
        Run(*FString::Printf(TEXT("MUSIC PLAY NAME=\"%s\""), Song));
        EXPECT_GT(GetPeakVolume(), 500) << appToUtf8(Song);
    }
    Run(TEXT("MUSIC PLAY NAME=Calm"));
    EXPECT_LT(GetPeakVolume(), 100);
    ExpectFailure(TEXT("MUSIC PLAY NAME=Nothing"));
}
