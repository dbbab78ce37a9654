// Sounds and songs that browsers play. OpenAL writes what is heard to a file.

#include "KvResourceTest.h"
#include "KvVorbisFile.h"
#include "Sound/KvWave.h"

// Plays sounds and songs by editor commands, and judges them by the loudness of the audio in the
// wave file. The constructor sets up this output before a test plays anything. The tests then
// measure the newest part of the file: a peak below 100 counts as silence, one above 500 as sound.
// When a sound is stopped or the song changes, a first measurement is thrown away, since it may
// still contain what played before.
class FHearingTest : public FResourceTest
{
protected:
    FHearingTest()
    {
        WriteFile("alsoft.conf",
                  "[general]\nchannels=stereo\nfrequency=22050\nsample-type=int16\n[wave]\nfile=" +
                      (Scratch / "Heard.wav").string() + "\n");
        // OpenAL Soft reads these variables when it starts, so they must be set before the first
        // sound.
        setenv("ALSOFT_CONF", (Scratch / "alsoft.conf").c_str(), 1);
        setenv("ALSOFT_DRIVERS", "wave", 1);
        GSys->Paths.AddItem(InFolder(TEXT("@Music\\*.kvmx")));
        std::filesystem::create_directories(Scratch / "Music");
    }

    // Goes on until half a second more was written, and returns how loud it was.
    INT Listen()
    {
        // A stereo frame of 16-bit samples has 4 bytes, so this is 11025 * 4 = 44100 bytes. It
        // must match the settings in alsoft.conf.
        constexpr INT HalfSecond = 22050 / 2 * 4;
        const auto GetSize = [&]
        { return Exists("Heard.wav") ? INT(std::filesystem::file_size(Scratch / "Heard.wav")) : 0; };
        const INT Start = GetSize();
        // Waits for bytes, not for time, so a slow machine only takes longer. The limit of 60
        // seconds ends the test if no output comes.
        for (const FTime Limit = appSeconds() + 60.; GetSize() < Start + HalfSecond; appSleep(0.01f))
        {
            Editor->Tick(0.01f);
            if (appSeconds() > Limit)
                throw std::runtime_error("nothing is written");
        }
        const std::string File = ReadFile("Heard.wav");
        INT Loudest = 0;
        // Skips the first quarter of a second. The offset is made even, because samples start at
        // even places: 44 + 22050 = 22094. The low byte comes first, and the casts to BYTE prevent
        // sign extension: 0x18 and 0xFC give 0xFC18, which is -1000, so the loudness is 1000.
        for (size_t i = (Start + HalfSecond / 2) & ~1; i + 1 < File.size(); i += 2)
            Loudest = Max(Loudest, std::abs(SWORD(BYTE(File[i]) | BYTE(File[i + 1]) << 8)));
        return Loudest;
    }

    // One pattern of 8 rows, which lasts a second: a tone of a square wave
    static std::string MakeModule()
    {
        constexpr INT SampleWords = 500;
        std::string File(20, 0);
        for (INT i = 0; i < 31; i++)
        {
            std::string Sample(30, 0);
            if (i == 0)
                for (const INT Place : {22, 28}) // its length, and that of its loop
                {
                    // Lengths count words of two bytes, high byte first: 500 is 0x01F4, stored as
                    // 01 and F4, and means 1000 bytes.
                    Sample[Place] = char(SampleWords >> 8);
                    Sample[Place + 1] = char(SampleWords & 0xFF);
                }
            Sample[25] = i == 0 ? 64 : 0;
            File += Sample;
        }
        File += std::string("\1\x7F", 2) + std::string(128, 0) + "M.K.";
        std::string Pattern(64 * 16, 0);
        // The count 4 is needed because the text contains zero bytes, where the string would
        // otherwise end. A row has 16 bytes, so 7 * 16 is the start of the eighth.
        Pattern.replace(0, 4, std::string("\x01\xAC\x10\x00", 4));      // C with the first sample
        Pattern.replace(7 * 16, 4, std::string("\x00\x00\x0D\x00", 4)); // the pattern ends
        File += Pattern;
        // A wave takes 20 bytes, so the 1000 bytes hold 50 whole waves and the loop has no seam.
        for (INT i = 0; i < SampleWords * 2; i++)
            File += char(i % 20 < 10 ? 100 : -100);
        return File;
    }
    // A second of silence, in frames of 417 bytes
    static std::string MakeMpegStream()
    {
        std::string File;
        for (INT i = 0; i < 39; i++)
            File += std::string("\xFF\xFD\x80\xC0", 4) + std::string(413, 0);
        return File;
    }
};

TEST_F(FHearingTest, OneSoundAtATimeIsHeardAndNoLevel)
{
    LoadBuilt("Sounds/VSounds.kvax");
    const FString Names = Ask(TEXT("OBJ"), TEXT("QUERY TYPE=Sound PACKAGE=VSounds"));
    USound* Longest = nullptr;
    // The longest sound is the least likely to end before it was measured.
    for (FObjectCursor It(USound::StaticClass()); It; ++It)
        if (USound* Sound = static_cast<USound*>(*It);
            !Longest || Sound->GetDuration() > Longest->GetDuration())
            Longest = Sound;
    // Gives the level a sound of its own, which must stay unheard.
    FindActor(TEXT("Light"))->AmbientSound = Longest;
    Run(TEXT("AUDIO PLAY NAME=None"));
    EXPECT_LT(Listen(), 100);
    Run(*FString::Printf(TEXT("AUDIO PLAY NAME=\"%s\""), Longest->GetPathName()));
    EXPECT_GT(Listen(), 500);
    Run(TEXT("AUDIO PLAY NAME=None"));
    Listen();
    EXPECT_LT(Listen(), 100);
    Fail(TEXT("AUDIO PLAY NAME=VSounds.Nothing"));
}

// The game finds it in the package's file.
TEST_F(FHearingTest, ImportedSongsAreHeard)
{
    WriteFile("Theme.mod", MakeModule());
    WriteFile("Calm.mp2", MakeMpegStream());
    WriteFile("Tone.ogg", EncodeTone());
    WriteFile("Broken.ogg", EncodeTone().substr(0, 60));
    WriteFile("Broken.mod", "no module");
    InProcess(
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
            // Neither a plain text nor a stream cut off after 60 bytes may leave a song behind:
            // the query below lists no song called No.
            for (const TCHAR* Song : {TEXT("Broken.mod"), TEXT("Broken.ogg")})
                Fail(*FString::Printf(
                    TEXT("OBJ IMPORT STANDALONE TYPE=MUSIC FILE=\"@%s\" NAME=No PACKAGE=No"), Song));
            Run(TEXT("OBJ EXPORT TYPE=MUSIC PACKAGE=Tone NAME=Tone FILE=\"@Back.ogg\""));
            EXPECT_EQ(Ask(TEXT("OBJ"), TEXT("QUERY TYPE=MUSIC")), TEXT("Calm Cellar Theme Tone Wyldmoor"));
            Fail(TEXT("OBJ EXPORT TYPE=MUSIC PACKAGE=Cellar NAME=Cellar FILE=\"@No.ogg\"")); // it is a file
        });
    // The export must return the imported bytes unchanged. EncodeTone runs anew here, so it has to
    // give the same bytes each time.
    EXPECT_EQ(ReadFile("Back.ogg"), EncodeTone());
    for (const TCHAR* Song : {TEXT("Theme"), TEXT("Tone"), TEXT("Wyldmoor")})
    {
        Run(*FString::Printf(TEXT("MUSIC PLAY NAME=\"%s\""), Song));
        Listen();
        EXPECT_GT(Listen(), 500) << appToUtf8(Song);
    }
    // Calm is silent, so loudness here would mean that the previous song goes on.
    Run(TEXT("MUSIC PLAY NAME=Calm"));
    Listen();
    EXPECT_LT(Listen(), 100);
    Fail(TEXT("MUSIC PLAY NAME=Nothing"));
}
