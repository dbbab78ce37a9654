// Calls the audio device as the engine does, and checks the sound that OpenAL writes to a file.

#include <stdexcept>
#include "../Engine/Sound/KvWaveFile.h"
#include "KvVorbisFile.h"
#include "Package/KvPackageVersions.h"
#include "Platform/KvStream.h"
#include "Sound/KvWave.h"

// Tests of the audio device. The listener is at the origin and looks along +X.
class FALAudioTest : public FResourceTest
{
protected:
    static constexpr INT Rate = 22050; // sound samples per second in the output file

    FALAudioTest()
    {
        std::filesystem::create_directory("System");
        // The audio device looks for music in a folder beside the current folder.
        std::filesystem::current_path("System");
        WriteFile("alsoft.conf",
                  "[general]\nchannels=stereo\nfrequency=22050\nsample-type=int16\n[wave]\nfile=" +
                      (Scratch / "heard.wav").string() + "\n");
        setenv("ALSOFT_CONF", (Scratch / "alsoft.conf").c_str(), 1);
        setenv("ALSOFT_DRIVERS", "wave", 1);
        GFileStream = FFileStream::Init(4);
        FFileStream::StartThread();

        Level = new (Package) ULevel;
        Player = AddActor<APlayerPawn>();
        Player->Region.Zone = AddActor<AZoneInfo>();
        Viewport->Actor = Player;
        Frame.Viewport = Viewport;
        Frame.Coords = FCoords(FVector(0, 0, 0), FVector(0, 1, 0), FVector(0, 0, -1), FVector(1, 0, 0));
    }
    ~FALAudioTest() override { FFileStream::Destroy(); }

    template<class T>
    T* AddActor()
    {
        T* Actor = new (Package) T;
        Actor->XLevel = Level;
        Level->Actors.AddItem(Actor);
        return Actor;
    }
    USound* AddSound(FLOAT Seconds, const TCHAR* Options = TEXT(""))
    {
        std::vector<INT> Samples(INT(Seconds * Rate));
        for (size_t i = 0; i < Samples.size(); i++)
            Samples[i] = INT(12000 * std::sin(0.2 * DOUBLE(i)));
        WriteFile("System/Tone.wav", MakeWave(Samples, Rate));
        return static_cast<USound*>(UFactory::StaticImportObject(USound::StaticClass(), Package, NAME_None,
                                                                 RF_Public, TEXT("Tone.wav"), nullptr,
                                                                 nullptr, Options));
    }

    void EnterCave() // gives the player's zone an echo
    {
        UI3DL2Listener* Cave = new (Package) UI3DL2Listener;
        Cave->Density = Cave->Diffusion = Cave->Gain = Cave->GainHF = Cave->LateReverbGain = 1;
        Cave->DecayTime = 3;
        Cave->DecayHFRatio = Cave->AirAbsorptionGainHF = 1;
        Player->Region.Zone->bReverbZone = 1;
        Player->Region.Zone->ReverbListener = Cave;
    }

    UAudioSubsystem* Start(UBOOL UseEcho = 0)
    {
        UClass* Class =
            UObject::StaticLoadClass(UAudioSubsystem::StaticClass(), nullptr,
                                     TEXT("ALAudio.ALAudioSubsystem"), nullptr, LOAD_AllowCodeOnly);
        Audio = static_cast<UAudioSubsystem*>(UObject::StaticConstructObject(Class));
        Field<UBOOL>(Audio, TEXT("UseEAX")) = UseEcho;
        if (Audio->Init())
            Audio->SetViewport(Viewport);
        return Audio;
    }
    // Waits until the audio device has written the given number of seconds of sound to the output file. If
    // HasFrames is 1, also updates the device once for each game frame, as the engine does. Sound that is
    // written before the end of the first frame doesn't count then. On a busy machine, this can be a lot,
    // because the device catches up on overdue sound.
    void Play(FLOAT Seconds, UBOOL HasFrames = 1)
    {
        // number of game frames after which the buffers of streamed sounds are full
        constexpr INT FewestFrames = 20;
        INT End = HasFrames ? 0 : GetWrittenBytes() + INT(Seconds * Rate) * 4;
        const FTime Limit = appSeconds() + 60.;
        for (INT Frames = 0; GetWrittenBytes() < End || (HasFrames && Frames < FewestFrames); appSleep(0.01f))
        {
            if (HasFrames)
                Audio->Update(&Frame);
            if (HasFrames && Frames++ == 0)
                End = GetWrittenBytes() + INT(Seconds * Rate) * 4;
            if (appSeconds() > Limit)
                throw std::runtime_error("nothing is written");
        }
    }
    INT GetWrittenBytes() const
    {
        std::error_code Error;
        const auto Size = std::filesystem::file_size(Scratch / "heard.wav", Error);
        return Error ? 0 : INT(Size);
    }
    // Returns the last tenth of a second that is completely written.
    size_t GetLastTenth() const { return GetWrittenBytes() / (Rate / 10 * 4) - 2; }

    // The peak volumes of the left and right channel, one value for each tenth of a second
    struct FVolumes
    {
        std::vector<INT> Left, Right;
    };
    FVolumes Stop()
    {
        delete Audio;
        TArray<BYTE> File = ToArray(ReadFile("heard.wav"));
        FWaveModInfo Info;
        EXPECT_TRUE(Info.ReadWaveInfo(File));
        FVolumes Volumes;
        const auto* Samples = reinterpret_cast<SWORD*>(Info.SampleStart);
        for (DWORD First = 0; First + Rate / 10 <= Info.SampleBytes / 4; First += Rate / 10)
        {
            INT Loudest[2] = {};
            for (INT i = 0; i < Rate / 10 * 2; i++)
                Loudest[i & 1] = Max(Loudest[i & 1], std::abs(Samples[First * 2 + i]));
            Volumes.Left.push_back(Loudest[0]);
            Volumes.Right.push_back(Loudest[1]);
        }
        return Volumes;
    }
    static INT CountLoud(const std::vector<INT>& Tenths)
    {
        return INT(std::count_if(Tenths.begin(), Tenths.end(), [](INT Loudest) { return Loudest > 300; }));
    }

    ULevel* Level;
    APlayerPawn* Player;
    UAudioSubsystem* Audio;
    FSceneNode Frame;
    // The audio device uses only the viewport's actor, so no real viewport is needed.
    alignas(UViewport) BYTE ViewportMemory[sizeof(UViewport)] = {};
    UViewport* Viewport = reinterpret_cast<UViewport*>(ViewportMemory);
};

TEST_F(FALAudioTest, SoundsAreHeardFromTheirPlace)
{
    AActor* Lamp = AddActor<ALight>();
    Lamp->Location = FVector(0, 400, 0);
    USound* Sound = AddSound(2);
    Start();
    Audio->PlaySound(Lamp, 2, Sound, Lamp->Location, 1, 800, 1, 0, 0, 0);
    Play(0.6f);
    Audio->StopSound(Lamp, 2, 0, 0);
    Play(0.6f);
    const FVolumes Volumes = Stop();
    EXPECT_EQ(CountLoud(Volumes.Left), 0);
    EXPECT_GT(CountLoud(Volumes.Right), 3);
    EXPECT_LT(Volumes.Right.back(), 300);
    // The volume is halved, as the distance is half of the sound's radius.
    EXPECT_NEAR(*std::max_element(Volumes.Right.begin(), Volumes.Right.end()), 6000, 1000);
}

// The player's own sounds are flagged. A bomb that he has thrown to the right is his, too. Script has set the flag for
// the voice on a radio, which he doesn't own.
TEST_F(FALAudioTest, ThePlayersThingsAreHeardFromTheirPlace)
{
    AActor* Bomb = AddActor<AProjectile>();
    AActor* Radio = AddActor<AProjectile>();
    Bomb->Location = Radio->Location = FVector(0, 400, 0);
    Bomb->Owner = Player;
    USound* Sound = AddSound(5);
    Start();
    std::vector<size_t> Tenths;
    for (AActor* Actor : {Bomb, static_cast<AActor*>(Player), Radio})
    {
        Audio->PlaySound(Actor, 2, Sound, Actor->Location, 1, 800, 1, SOUND_Own, 0, 0);
        Play(0.6f);
        Tenths.push_back(GetLastTenth());
        Audio->StopSound(Actor, 2, 0, 0);
    }
    const FVolumes Volumes = Stop();
    EXPECT_LT(Volumes.Left[Tenths[0]], 300);
    EXPECT_NEAR(Volumes.Right[Tenths[0]], 6000, 1000);
    for (const size_t i : {Tenths[1], Tenths[2]})
        EXPECT_GT(Volumes.Left[i], 6000);
}

// A monster on the right carries a horn, which it took on the left. The horn hums, and is blown.
TEST_F(FALAudioTest, CarriedItemsAreHeardFromTheirOwner)
{
    APawn* Monster = AddActor<APawn>();
    Monster->Location = FVector(0, 400, 0);
    AWeapon* Horn = AddActor<AWeapon>();
    Horn->Location = FVector(0, -400, 0);
    Horn->Owner = Monster;
    Horn->bHidden = 1;
    Horn->bCollideActors = 0;
    Level->TickMark = 1;
    Horn->Tick(0.1f, LEVELTICK_All);
    USound* Sound = AddSound(2);
    Start();
    Audio->PlaySound(Horn, 2, Sound, Horn->Location, 1, 800, 1, 0, 0, 0);
    Play(0.6f);
    Audio->StopSound(Horn, 2, 0, 0);
    Horn->AmbientSound = Sound;
    Horn->SoundOcclusion = OCCLUDE_None;
    Horn->SoundRadius = 32;
    Horn->SoundVolume = 255;
    Horn->SoundPitch = 64;
    Play(0.6f);
    const FVolumes Volumes = Stop();
    EXPECT_EQ(CountLoud(Volumes.Left), 0);
    EXPECT_GT(CountLoud(Volumes.Right), 8);
}

// A projectile on the right plays the sound of its impact, and is destroyed at once. A torch on the left,
// which hums, is destroyed later. A gate on the right is still heard when the engine has left its level.
TEST_F(FALAudioTest, TheLastSoundOfAnActorIsHeardButItsHumEnds)
{
    AActor* Projectile = AddActor<ALight>();
    Projectile->Location = FVector(0, 100, 0);
    AActor* Torch = AddActor<ALight>();
    Torch->Location = FVector(0, -100, 0);
    Torch->AmbientSound = AddSound(0.1f);
    Torch->SoundOcclusion = OCCLUDE_None;
    Torch->SoundRadius = 39;
    Torch->SoundVolume = 255;
    Torch->SoundPitch = 64;
    USound* Impact = AddSound(5);
    Start();
    Audio->PlaySound(Projectile, 2, Impact, Projectile->Location, 1, 800, 1, 0, 0, 0);
    Audio->ActorDestroyed(Projectile);
    AActor* Gate = AddActor<ALight>();
    Gate->Location = FVector(0, 100, 0);
    Audio->PlaySound(Gate, 2, Impact, Gate->Location, 1, 800, 1, 0, 0, 0);
    Audio->SetViewport(Viewport);
    // the memory of actors that no longer exist can have any content
    Projectile->Location = Gate->Location = FVector(0, -100, 0);
    Play(0.5f);
    Torch->bDeleteMe = 1;
    Audio->ActorDestroyed(Torch);
    Play(0.6f);
    const FVolumes Volumes = Stop();
    EXPECT_GT(CountLoud(Volumes.Left), 3);
    EXPECT_LT(Volumes.Left.back(), 300);
    EXPECT_GT(Volumes.Right.back(), 6000);
}

TEST_F(FALAudioTest, EachSlotPlaysOneSound)
{
    AActor* Lamp = AddActor<ALight>();
    AActor* Other = AddActor<ALight>();
    USound* ShortSound = AddSound(0.2f);
    Lamp->Location = FVector(0, 10, 0);
    Other->Location = FVector(0, -10, 0);
    Start();
    const auto PlayAt = [&](AActor* Actor, INT Id, USound* What)
    { Audio->PlaySound(Actor, Id, What, Actor->Location, 1, 800, 1, 0, 0, 0); };
    USound* LongSound = AddSound(5);
    PlayAt(Lamp, 16, LongSound);
    PlayAt(Other, 16, LongSound); // the same sound slot number, but of another actor
    Play(0.1f);
    PlayAt(Lamp, 16 | 1,
           ShortSound); // ignored while LongSound plays, as bit 0 of the slot number forbids interrupting
    EXPECT_TRUE(Audio->ModifySound(Lamp, 16, 0, 0, 0.1f));
    EXPECT_FALSE(Audio->ModifySound(Lamp, 18, 0, 0, 0.1f));
    Play(0.5f);
    PlayAt(Lamp, 16, ShortSound); // replaces the sound LongSound in Lamp's sound slot
    Audio->StopSound(Other, 16, 0, 0);
    Play(0.7f);
    const FVolumes Volumes = Stop();
    EXPECT_GT(CountLoud(Volumes.Left), 4);
    EXPECT_LT(Volumes.Left.back(), 300);
    EXPECT_GT(CountLoud(Volumes.Right), 6);
    EXPECT_LT(Volumes.Right.back(), 300);
    // The right channel contains the sounds of the actor Lamp. LongSound begins at full volume and is then
    // turned down. ShortSound replaces it at full volume. So some tenths of a second must be loud, and others
    // quiet.
    const INT NumLouder = INT(std::count_if(Volumes.Right.begin(), Volumes.Right.end(),
                                            [](INT Loudest) { return Loudest > 6000; }));
    EXPECT_GT(NumLouder, 1);
    EXPECT_GT(CountLoud(Volumes.Right) - NumLouder, 2);
}

TEST_F(FALAudioTest, AmbientSoundsFollowTheirActor)
{
    AActor* Torch = AddActor<ALight>();
    Torch->AmbientSound = AddSound(2, TEXT("Compress=compress")); // the device streams compressed sounds
    ASSERT_TRUE(Torch->AmbientSound->Flags & SOUND_Compressed);
    Torch->SoundOcclusion = OCCLUDE_None;
    Torch->SoundRadius = 39; // audible up to a distance of 1000 units
    Torch->SoundVolume = 255;
    Torch->SoundPitch = 64;
    Torch->Location = FVector(0, 1001, 0);
    // The torch's middle is in a wall, so its zone is 0, to which no way leads.
    Player->Region.ZoneNumber = 1;
    Level->ZoneDist[0][1] = 255;
    Start();
    Play(0.4f);
    Torch->Location = FVector(0, -100, 0);
    Play(0.6f);
    Audio->CleanUp(); // the engine calls this after a change of level
    Audio->SetViewport(nullptr);
    Play(0.3f);
    const FVolumes Volumes = Stop();
    EXPECT_EQ(CountLoud(Volumes.Right), 0);
    EXPECT_GT(CountLoud(Volumes.Left), 3);
    EXPECT_LT(Volumes.Left.back(), 300);
    EXPECT_EQ(Torch->AmbientSound->StreamHandles.Num(), 0);
}

TEST_F(FALAudioTest, SongsGoOnWithoutFramesAndThroughLevels)
{
    WriteFile("Music/Song.ogg", EncodeTone());
    WriteFile("Secret.ogg", EncodeTone());
    Start();
    EXPECT_EQ(Audio->PlayMusic(TEXT("..\\Secret"), 0), 0);
    EXPECT_EQ(Audio->PlayMusic(TEXT("None"), 0), 0);
    const INT Song = Audio->PlayMusic(TEXT("Song"), 0);
    EXPECT_GT(Song, 0);
    Play(0.8f);
    Play(3, 0);
    Audio->CleanUp();
    Play(0.4f);
    Audio->StopMusic(Song, 0.2f);
    Play(0.8f);
    const FVolumes Volumes = Stop();
    EXPECT_GT(CountLoud(Volumes.Left), 38);
    EXPECT_LT(Volumes.Left.back(), 300);
    EXPECT_EQ(CountLoud(Volumes.Left), CountLoud(Volumes.Right));
}

// When a saved game is loaded or a dead player returns, script fades the music out and starts the level's song.
TEST_F(FALAudioTest, ASongThatIsStartedAgainGoesOn)
{
    WriteFile("Music/Song.ogg", EncodeTone());
    Start();
    const INT OldSong = Audio->PlayMusic(TEXT("Song"), 0);
    Play(0.5f);
    Audio->StopAllMusic(0.3f);
    const INT Song = Audio->PlayMusic(TEXT("song"), 60); // a new one would still be quiet at the end
    EXPECT_NE(Song, OldSong);
    Play(0.8f);
    Audio->StopMusic(OldSong, 0);
    Play(0.6f);
    const std::vector<INT> Volumes = Stop().Left;
    EXPECT_GT(*std::max_element(Volumes.end() - 5, Volumes.end()), 5000);
}

// A player joins a server that sends a song. The download cache names the package's file after its GUID.
TEST_F(FALAudioTest, ADownloadedSongPlaysDuringTheVisit)
{
    std::filesystem::create_directory(Scratch / "Cache");
    RunInChildProcess(
        [&]
        {
            UPackage* Hymn = NewPackage(TEXT("Hymn"));
            TArray<BYTE>& Song =
                static_cast<UMusic*>(NewObject(UMusic::StaticClass(), Hymn, TEXT("Hymn")))->Data;
            Song = ToArray(EncodeTone());
            ASSERT_TRUE(Save(Hymn, TEXT("..\\Cache\\New")));
        });
    FGuid Guid = appReadPackageGuid(TEXT("..\\Cache\\New"));
    std::filesystem::rename(Scratch / "Cache/New", Scratch / "Cache" / (appToUtf8(*Guid.String()) + ".kvxx"));
    GSys->Paths.AddItem(TEXT("..\\*.kv")); // package Engine, which Hymn imports
    GSys->CachePath = TEXT("..\\Cache");
    GSys->CacheExt = TEXT(".kvxx");
    UObject::BeginLoad();
    ASSERT_TRUE(UObject::GetPackageLinker(NewPackage(TEXT("Hymn")), nullptr, 0, nullptr, &Guid));
    UObject::EndLoad();

    Start();
    EXPECT_GT(Audio->PlayMusic(TEXT("Hymn"), 0), 0);
    Play(0.8f);
    EXPECT_GT(CountLoud(Stop().Left), 5);
}

TEST_F(FALAudioTest, EchoFollowsInEchoZonesAlone)
{
    USound* Click = AddSound(0.05f);
    EnterCave();
    Start(1);
    for (const UBOOL IsCave : {0, 1})
    {
        Player->Region.Zone->bReverbZone = IsCave;
        Play(0.2f); // the echo begins softly
        Audio->PlaySound(nullptr, 0, Click, FVector(0, 0, 0), 1, 800, 1, SOUND_Own, 0, 0);
        Play(0.8f);
    }
    const FVolumes Volumes = Stop();
    const auto SecondClick = std::find_if(Volumes.Left.begin() + 6, Volumes.Left.end(),
                                          [](INT Loudest) { return Loudest > 3000; });
    ASSERT_NE(SecondClick, Volumes.Left.end());
    EXPECT_LE(CountLoud({Volumes.Left.begin(), SecondClick}), 2);
    EXPECT_GE(CountLoud({SecondClick, Volumes.Left.end()}), 4);
}

// In a cave, a door that falls shut far away echoes like one nearby.
TEST_F(FALAudioTest, DistantSoundsEcho)
{
    USound* Click = AddSound(0.05f);
    EnterCave();
    Start(1);
    Play(0.2f);
    Audio->PlaySound(nullptr, 0, Click, FVector(800, 0, 0), 1, 1600, 1, 0, 0, 0);
    Play(0.8f);
    EXPECT_GE(CountLoud(Stop().Left), 4);
}

TEST_F(FALAudioTest, WithoutASoundCardThereIsNoDevice)
{
    setenv("ALSOFT_DRIVERS", "none", 1);
    EXPECT_FALSE(Start()->Init());
    EXPECT_FALSE(USound::Audio);
    delete Audio;
}

// Sounds can fail to start, for example if too many compressed ones play. Others must still be heard.
TEST_F(FALAudioTest, AmbientSoundsThatCannotPlayDoNotSilenceOthers)
{
    USound* Good = AddSound(0.5f);
    for (INT i = 0; i < 5; i++)
    {
        AActor* Torch = AddActor<ALight>();
        Torch->AmbientSound = i < 4 ? new (Package) USound : Good;
        Torch->SoundOcclusion = OCCLUDE_None;
        Torch->SoundRadius = 39;
        Torch->SoundVolume = 255;
        Torch->SoundPitch = 64;
    }
    Start();
    Play(0.5f);
    EXPECT_GT(CountLoud(Stop().Left), 2);
}
