// Tests sounds: their import, lip-sync track, compression, packages and streams.

#include "KvVorbisFile.h"
#include "KvWaveFile.h"
#include "Platform/KvStream.h"

using testing::ElementsAre;
using testing::HasSubstr;

// Imports sounds from bytes made in memory, then checks the resulting USound, the warnings and any
// files left behind. The first tests call the importer in this process through Import. The package
// tests build on the same fixture, but run the command-line tools in a shell through Run and judge
// them by exit code, captured output and the files they write. Both kinds work with relative file
// names, so a file that one step leaves behind can change the result of the next.
class FSoundTest : public FResourceTest
{
protected:
    // The bytes go through a real file because the importer takes a file name, and its extension
    // has to suit the importer. The result is null if the sound is refused.
    USound* Import(const std::string& File, const TCHAR* Options = TEXT(""),
                   const char* Filename = "Line 1.wav") const
    {
        WriteFile(Filename, File);
        return static_cast<USound*>(UFactory::StaticImportObject(
            USound::StaticClass(), Package, TEXT("Line1"), RF_Public | RF_KeepUnref, *appFromUtf8(Filename),
            nullptr, nullptr, Options));
    }
    static constexpr const TCHAR* BothOptions = TEXT("Compress=compress Lipsync=lipsync");
};

TEST_F(FSoundTest, PeriodsAreKept)
{
    // 22050 samples at MakeWave's default rate of 22050 last exactly 1 second.
    USound* Sound = Import(MakeWave(std::vector<INT>(22050)));
    EXPECT_EQ(Sound->GetDuration(), 1);
    EXPECT_EQ(Sound->Flags, 0);
    // The length must survive without the samples, because it is kept in Duration. A negative
    // Duration makes GetDuration work it out from the data, which is empty by then.
    Sound->Data.Empty();
    EXPECT_EQ(Sound->GetDuration(), 1);
    Sound->Duration = -1;
    EXPECT_EQ(Sound->GetDuration(), 0); // a sound without data lasts 0 seconds

    Sound->FileType = FName(TEXT("PS2"));
    EXPECT_EQ(Sound->Data.GetPeriod(), 0);
    Sound->Data = FSoundData(Sound);
    // For this file type the period is read as a float from bytes 4 to 7, so 8 bytes are the least
    // that can hold it. Without data the period is 0.
    Sound->Data.AddZeroed(8);
    const FLOAT Period = 2.5f;
    std::memcpy(&Sound->Data(4), &Period, 4);
    EXPECT_EQ(Sound->Data.GetPeriod(), 2.5f);
}

TEST_F(FSoundTest, ImportedSpeechGetsATrackAndIsCompressed)
{
    const std::vector<INT> Voice = MakeVoice(22050);
    USound* Sound = Import(MakeWave(Voice), BothOptions);
    ASSERT_TRUE(Sound);
    EXPECT_EQ(Sound->Duration, 1);
    EXPECT_EQ(Sound->Flags, 0x184);
    EXPECT_EQ(Sound->FileType, FName(TEXT("XA")));
    // The WAVE file has 44 + 22050 * 2 = 44144 bytes. The compressed data is as large as the file
    // that acvt writes for the same samples in ConverterKeepsTheUsersFiles.
    EXPECT_EQ(Sound->Data.Num(), 11820);
    EXPECT_EQ(Sound->NumSamples, 22050);
    EXPECT_FALSE(Exists("Line 1.XA"));

    // The track has an entry for every 0.02 seconds, and one for the start: 1 / 0.02 + 1 = 51.
    ASSERT_EQ(Sound->LipSyncData.Num(), 51);
    const auto Loudest = std::max_element(Sound->LipSyncData.begin(), Sound->LipSyncData.end());
    // The small addition puts the time just after the start of the entry, so that rounding can't
    // move it into the entry before.
    const FLOAT LoudestTime = 0.02f * (Loudest - Sound->LipSyncData.begin()) + 0.0001f;
    EXPECT_NEAR(Sound->LipSyncData.GetMouthPos(LoudestTime), 0.63f, 0.01f);
    EXPECT_LT(Sound->LipSyncData.GetMouthPos(0), 0.1f);
    // A time far beyond the end of the sound must give a closed mouth, not a read past the track.
    EXPECT_LT(Sound->LipSyncData.GetMouthPos(99), 0.1f);

    // The decoded sound is close to the original.
    std::vector<SWORD> Decoded(22050);
    GFileStream = FFileStream::Init(1);
    // 44100 is the size of Decoded in bytes, 22050 samples of 2 bytes each, so a single request
    // fetches the whole sound. Decoded is compared right afterwards, without waiting.
    const INT Stream = GFileStream->CreateStream(&Sound->Data, Sound->NumSamples, 44100, 1, Decoded.data(),
                                                 FILESTREAM_Adpcm);
    ASSERT_EQ(Stream, 0);
    DOUBLE Power = 0, Noise = 0;
    for (INT i = 0; i < 22050; i++)
    {
        Power += DOUBLE(Voice[i]) * Voice[i];
        // The difference of two samples can reach 65535, whose square doesn't fit into an INT, so
        // the product is computed as DOUBLE.
        Noise += DOUBLE(Voice[i] - Decoded[i]) * (Voice[i] - Decoded[i]);
    }
    // More than 30 dB means that the noise has less than a thousandth of the power of the voice.
    EXPECT_GT(10 * std::log10(Power / Noise), 30);
    GFileStream->DestroyStream(Stream, 0);
    FFileStream::Destroy();
}

TEST_F(FSoundTest, SmallSoundsAndOddRatesStayAsTheyAre)
{
    // With its header of 44 bytes this file has 32772 bytes, the smallest size that is compressed
    // here. One sample less gives 32770 bytes, and the sound only gets its lip-sync track.
    std::vector<INT> Samples((32772 - 44) / 2);
    EXPECT_EQ(Import(MakeWave(Samples), BothOptions)->Flags, 0x184);
    Samples.pop_back();
    EXPECT_EQ(Import(MakeWave(Samples), BothOptions)->Flags, SOUND_LipSync);

    // At 40044 bytes the file is large enough to be compressed, so only its rate can prevent that.
    const USound* Slow = Import(MakeWave(std::vector<INT>(20000), 11025), BothOptions);
    EXPECT_EQ(Slow->Flags, SOUND_LipSync);
    EXPECT_EQ(Slow->SampleRate, 11025);
    EXPECT_EQ(Warn.Lines.back(), "Sample rate not supported:  file = Line 1.wav, rate = 11025");

    // This is the name that the compressed version of the recording would get. The import must
    // neither overwrite nor delete a file that was there before, and keeps the sound uncompressed
    // instead.
    WriteFile("Line 1.XA", "somebody's");
    EXPECT_EQ(Import(MakeWave(MakeVoice(22050)), BothOptions)->Flags, SOUND_LipSync);
    EXPECT_EQ(ReadFile("Line 1.XA"), "somebody's");
    EXPECT_THAT(Warn.Lines.back(), HasSubstr("delete or rename that file"));
}

TEST_F(FSoundTest, OtherSamplesAreRefused)
{
    const std::string Wave = MakeWave(MakeVoice(300)), Vorbis = EncodeTone();
    // Finds the first Ogg page that starts within the last 300 bytes. Gap leaves out this page and
    // continues with the next one, so another page has to follow it.
    const size_t Page = Vorbis.find("OggS", Vorbis.size() - 300);
    const std::string Gap = Vorbis.substr(0, Page) + Vorbis.substr(Vorbis.find("OggS", Page + 4));
    std::string Surround = Wave; // has six channels, which the audio device can't play
    Surround[22] = 6;
    const std::string Files[] = {MakeWave({1, 2, 3}, 22050, 24),
                                 Surround,
                                 "OggS, but no more",
                                 "RIFF",
                                 MakeWave({}),
                                 Wave.substr(0, Wave.size() / 2),
                                 Vorbis.substr(0, Vorbis.size() - 20)};
    for (const std::string& File : Files)
    {
        Warn.Lines.clear();
        EXPECT_FALSE(Import(File));
        EXPECT_THAT(Warn.Lines.front(), HasSubstr("Line1 can't be imported"));
    }
    for (const std::string& File : {Vorbis, Gap}) // players skip a gap, too
        EXPECT_TRUE(Import(File));

    // A program that writes the file into a pipe doesn't know its size yet.
    std::string Piped = Wave;
    // Bytes 40 to 43 hold the size of the samples, here 0x7FFFFFFF in little-endian order. The
    // import has to make do with the bytes that are there.
    Piped.replace(40, 4, "\xFF\xFF\xFF\x7F");
    EXPECT_TRUE(Import(Piped));

    INT Silent = 0;
    // Each pair is the offset and size of a header field. A damaged file may be imported or
    // refused, but a refusal without a warning counts as silent. Import must run before Warn.Lines
    // is examined, which the order of the && ensures.
    ForEachDamage(Wave, {{4, 4}, {16, 4}, {20, 2}, {22, 2}, {24, 4}, {32, 2}, {34, 2}, {40, 4}},
                  [&](const std::string& File)
                  {
                      Warn.Lines.clear();
                      Silent += !Import(File, BothOptions) && Warn.Lines.empty();
                  });
    EXPECT_EQ(Silent, 0);
}

TEST_F(FSoundTest, SoundsAreSavedAndLoaded)
{
    // Another process makes the package, so the sound doesn't exist in this one and LoadObject has
    // to read it from the file.
    RunInChildProcess(
        [&]
        {
            Import(MakeWave(MakeVoice(2000)), TEXT("Lipsync=lipsync"));
            EXPECT_TRUE(Save(Package, TEXT("TestPackage.kv")));
        });
    GLazyLoad = 1;
    USound* Sound = LoadObject<USound>(nullptr, TEXT("TestPackage.Line1"));
    ASSERT_TRUE(Sound);
    EXPECT_EQ(Sound->Data.Num(), 0);
    EXPECT_EQ(Sound->FileType, FName(TEXT("WAV")));
    EXPECT_FLOAT_EQ(Sound->Duration, 2000 / 22050.f);
    Sound->Data.Load();
    // The data is the whole WAVE file, including its header: 44 + 2000 * 2 = 4044 bytes.
    EXPECT_EQ(Sound->DataSize, 4044);
    Sound->LipSyncData.Load();
    // 2000 samples last 0.0907 seconds, which is 4 full steps of 0.02 seconds, plus the entry for
    // the start.
    EXPECT_EQ(Sound->LipSyncData.Num(), 5);

    // Sounds that are saved for an older version lack the fields that later versions have added.
    struct FVersion : FByteArrayWriter
    {
        FVersion(TArray<BYTE>& Bytes, INT Version) : FByteArrayWriter(Bytes) { ArVer = Version; }
    };
    std::vector<INT> Sizes;
    for (const INT Version : {76, 77, 78, 79})
    {
        TArray<BYTE> Bytes;
        FVersion Writer(Bytes, Version);
        Sound->Serialize(Writer);
        Sizes.push_back(Bytes.Num());
    }
    // Version 77 adds 4 bytes, 78 adds 8 and 79 adds 4. Only the differences are checked, so the
    // size of the older fields doesn't matter.
    EXPECT_THAT(Sizes, ElementsAre(Sizes[0], Sizes[0] + 4, Sizes[0] + 12, Sizes[0] + 16));
}

TEST_F(FSoundTest, StreamsAreBoundByKeys)
{
    USound* Sound = new (Package) USound(TEXT("Song"), 0);
    EXPECT_EQ(Sound->Flags, SOUND_Streamed);
    EXPECT_EQ(Sound->GetDuration(), 1);
    EXPECT_FALSE(Sound->IsRegistered());
    Sound->AddStreamHandle(1);
    Sound->AddStreamHandle(2);
    // Two handles serve three keys in the order of binding, so key 72 goes without and gets 0.
    for (const INT Key : {70, 71, 72})
        Sound->BindStream(Key);
    EXPECT_THAT((std::vector{Sound->GetHandle(70), Sound->GetHandle(71), Sound->GetHandle(72)}),
                ElementsAre(1, 2, 0));
    EXPECT_FALSE(Sound->IsRegistered());
    Sound->UnbindStream(70);
    // IsRegistered is true only while a handle is free. Unbinding key 70 frees handle 1, which key
    // 72 then takes.
    EXPECT_TRUE(Sound->IsRegistered());
    Sound->BindStream(72);
    EXPECT_EQ(Sound->GetHandle(72), 1);
    Sound->DeleteStreamHandle(2);
    EXPECT_THAT(Log.Of(NAME_DevSound), ElementsAre("Deleteing a bound stream!"));
    // Neither handle was 3, so the entries of StreamHandles are not plain handle numbers. Use
    // GetHandle to get those.
    EXPECT_THAT(ItemsOf(Sound->StreamHandles), ElementsAre(3));
}

// ---- Sound packages ----------------------------------------------------------------------------------------

class FSoundPackageTest : public FSoundTest
{
protected:
    FSoundPackageTest()
    {
        // The tools inherit this variable, which keeps them away from the home folder of whoever
        // runs the tests.
        setenv("HOME", Scratch.c_str(), 1);
        WriteFile("my voices/Hello.wav", MakeWave(MakeVoice(22050)));
    }
    INT Run(const std::string& Command) const
    {
        // Programs comes first in PATH, so its tools win over installed ones. The redirection
        // applies only to the last command if Command is a list. A shell that doesn't exit
        // normally gives -1.
        const INT Status =
            std::system(("PATH=" + Programs.string() + ":$PATH; " + Command + " >output 2>&1").c_str());
        return WIFEXITED(Status) ? WEXITSTATUS(Status) : -1;
    }

    std::filesystem::path Programs = TREE;
};

TEST_F(FSoundPackageTest, VoicesAreFoundInTheirLanguage)
{
    std::filesystem::create_directory("the packs");
    WriteFile("my voices/Good bye.wav", MakeWave({1, 2, 3}));
    ASSERT_EQ(Run("VoicePackBuilder 'my voices' 'the packs' deu"), 0) << ReadFile("output");
    GSys->Paths.AddItem(TEXT("the packs\\*.kvax"));
    UObject::SetLanguage(TEXT("deu"));
    const USound* Line = LoadObject<USound>(nullptr, TEXT("AllDialog.Hello"));
    ASSERT_TRUE(Line);
    EXPECT_EQ(Line->Flags, 0x184);
    // Maps and default values can't name an object with a blank.
    EXPECT_TRUE(LoadObject<USound>(nullptr, TEXT("AllDialog.Good_bye")));
}

// The folder is write-protected, such as that of a CD. Root may write everywhere, so the tool runs without this right.
TEST_F(FSoundPackageTest, RecordingsInAProtectedFolderAreCompressed)
{
    using std::filesystem::perms;
    std::filesystem::permissions("my voices", perms(0555));
    const std::string Right = geteuid() == 0 ? "setpriv --bounding-set=-dac_override " : "";
    EXPECT_EQ(Run(Right + "kvcc pkg import sound Pack 'my voices' compress"), 0);
    // The whole output is compared, so a message that the sound stays uncompressed would fail the
    // test, too.
    EXPECT_EQ(ReadFile("output"),
              "Saved " + std::filesystem::canonical("Pack.kvax").string() + "\nSucceeded: 0 warnings\n");
    std::filesystem::permissions("my voices", perms::owner_all);
}

TEST_F(FSoundPackageTest, MistakesLeaveNoPackage)
{
    const struct
    {
        const char *File, *Words, *Message;
    } Cases[] = {
        {"", "import sound Pack none", "There are no sounds in"},
        {"", "import sound Pack", "usage:"},
        {"", "import sound Pack 'my voices' louder", "usage:"},
        {"", "import sound Pack.kvax 'my voices'", "A package's name can't contain '.'"},
        {"", "import sound '' 'my voices'", "usage:"},
        {"", "import sound missing/Pack 'my voices'", "missing/Pack.kvax can't be written: "},
        {"my voices/hello.ogg", "import sound Pack 'my voices'", "There are two sounds named"},
        {"my voices/Noise.wav", "import sound Pack 'my voices'", "Noise.wav was not imported"},
    };
    for (const auto& [File, Words, Message] : Cases)
    {
        SCOPED_TRACE(Message);
        if (*File)
            WriteFile(File, "no sound");
        EXPECT_EQ(Run(std::string("kvcc pkg ") + Words), 1);
        EXPECT_THAT(ReadFile("output"), HasSubstr(Message));
        // The last two names are what a name with an extension and an empty name would lead to if
        // they were accepted.
        EXPECT_FALSE(Exists("Pack.kvax") || Exists("Pack.kvax.kvax") || Exists(".kvax"));
        // The next case must find only Hello.wav, or it would report the mistake of this one.
        if (*File)
            std::filesystem::remove(File);
    }
}

// Imports a sound while the program that compresses it is missing, fails, or writes no file. The sound must
// stay uncompressed.
TEST_F(FSoundPackageTest, SoundsStayUncompressedWithoutAConverter)
{
    // The test needs a tree of its own, without acvt, because TREE contains the real converter.
    Programs = Scratch / "tree";
    std::filesystem::create_directories(Programs / "System");
    std::filesystem::copy(std::filesystem::path(TREE) / "kvcc", Programs);
    for (const char* File : {"Core.so", "Engine.so", "Core.kv", "Engine.kv", "Core.int", "Engine.int",
                             "Default.ini", "DefUser.ini"})
        std::filesystem::copy(std::filesystem::path(TREE) / "System" / File, Programs / "System");
    // The empty string must come first, as the later rounds leave a script behind. In the scripts,
    // ${4#-=} is the fourth argument without its leading "-=", which is the name of the file to
    // write.
    for (const std::string Converter : {"", "echo part >\"${4#-=}\"; exit 1", "exit 0", ": >\"${4#-=}\""})
    {
        SCOPED_TRACE(Converter);
        if (!Converter.empty())
        {
            WriteFile("tree/acvt", "#!/bin/sh\n" + Converter + "\n");
            std::filesystem::permissions(Programs / "acvt", std::filesystem::perms::owner_all);
        }
        EXPECT_EQ(Run("kvcc pkg import sound Pack 'my voices' compress"), 0);
        EXPECT_THAT(ReadFile("output"), HasSubstr("stays as it is"));
        // These bytes of the WAVE header can be found in the package only if the original
        // recording was stored.
        EXPECT_THAT(ReadFile("Pack.kvax"), HasSubstr("WAVEfmt "));
        EXPECT_FALSE(Exists("my voices/Hello.XA"));
    }
}

// The user runs the converter himself, and mixes up the file names or has a full disk.
TEST_F(FSoundPackageTest, ConverterKeepsTheUsersFiles)
{
    const std::string Recording = ReadFile("my voices/Hello.wav");
    // Both paths lead to the same file, although they are spelled differently, so comparing the
    // names wouldn't be enough.
    EXPECT_EQ(Run("acvt -raw 'my voices/Hello.wav' -='my voices/../my voices/Hello.wav'"), 1);
    EXPECT_TRUE(ReadFile("my voices/Hello.wav") == Recording);

    WriteFile("Hello.XA", "old");
    // Limits the size of files, which has the effect of a full disk.
    EXPECT_EQ(Run("trap '' XFSZ; ulimit -f 2; acvt -raw 'my voices/Hello.wav' -=Hello.XA"), 1);
    EXPECT_EQ(ReadFile("Hello.XA"), "old");
    EXPECT_FALSE(Exists("Hello.XA.new"));
    EXPECT_EQ(Run("acvt -raw 'my voices/Hello.wav' -=Hello.XA"), 0);
    EXPECT_EQ(ReadFile("Hello.XA").size(), 11820u);
}
