// Script functions that play sounds and music: checks the calls that the audio device receives.

#include "KvEngineTest.h"
#include "KvTestAudio.h"
#include "KvTestLevel.h"
#include "KvTestViewport.h"
#include "World/KvBrushTracker.h"

using testing::ElementsAre;
using testing::IsEmpty;

KV_IMPLEMENT_CLASS(UTestAudio)

class FSoundNativesTest : public FEngineTest
{
protected:
    FSoundNativesTest()
    {
        UClass* Class = MakeClass(TEXT(R"(class Bell expands Actor;
            Sound Tone;
            void Ring() { PlaySound(Tone); }
            void RingTwice() { PlaySound(Tone, 5, 0.5, true, 0, 2, true, true); PlayOwnedSound(Tone, 200); }
            void Change() { ModifySound(1, 0.5, 2, 5); StopSound(3, 5); StopSound(); }
            void Sing() { StopMusic(PlayMusic("Song", 2), 1); StopAllMusic(4); }
            )"));
        Level = new (Package) ULevel;
        Level->Engine = Engine;
        Level->Model = new (Package) UModel(nullptr, 1);
        LevelInfo = Add<ALevelInfo>();
        LevelInfo->bPlayStarted = 1;
        UTestClient* Client = new (Package) UTestClient;
        Engine->Client = Client;
        Engine->Audio = Audio = new (Package) UTestAudio;

        Player = Add<APlayerPawn>();
        Player->bIsPlayer = 1;
        Player->Player = new (Client) UTestViewport;
        Player->Player->Actor = Player;
        LevelInfo->FirstPawn = Player;

        Bell = Add<AActor>(Class);
        Bell->DefaultSoundVolume = 1;
        Bell->DefaultSoundRadius = 800;
        Bell->DefaultSoundPitch = 64;
        Field<USound*>(Bell, TEXT("Tone")) = new (Package) USound;
    }

    template<class T>
    T* Add(UClass* Class = T::StaticClass())
    {
        T* Actor = static_cast<T*>(UObject::StaticConstructObject(Class, Package));
        Actor->XLevel = Level;
        Actor->Level = LevelInfo ? LevelInfo : Cast<ALevelInfo>(Actor);
        Level->Actors.AddItem(Actor);
        return Actor;
    }
    std::vector<std::string> Run(const TCHAR* Function)
    {
        Audio->Calls.clear();
        Bell->ProcessEvent(Bell->FindFunctionChecked(Function), nullptr);
        return Audio->Calls;
    }

    ULevel* Level;
    ALevelInfo* LevelInfo = nullptr;
    APlayerPawn* Player;
    AActor* Bell;
    UTestAudio* Audio;
};

TEST_F(FSoundNativesTest, PlayersHearWhatIsNear)
{
    Bell->Location = FVector(700, 0, 0);
    EXPECT_THAT(Run(TEXT("Ring")), ElementsAre("play 2 1.00 800 1.00 0"));
    EXPECT_THAT(Run(TEXT("RingTwice")), ElementsAre("play 11 0.50 1600 2.00 12", "play 400 1.00 800 1.00 0"));
    // The bell now belongs to the player. The engine marks sounds of the local player and his items with the
    // flag SOUND_Own (0x10). It is the last number in the recorded call.
    Bell->Owner = Player;
    EXPECT_THAT(Run(TEXT("Ring")), ElementsAre("play 2 1.00 800 1.00 10"));
    // The bell is now out of earshot. CheckHearSound requires that the squared distance is less than the
    // squared radius / 1.3. For the radius of 800, the limit is a distance of 701.6.
    Bell->Location = FVector(702, 0, 0);
    EXPECT_THAT(Run(TEXT("Ring")), IsEmpty());
    Player->ViewTarget = Bell;
    EXPECT_THAT(Run(TEXT("Ring")).size(), 1u);

    // This level is solid everywhere, so there is always a wall between the bell and the player. Sounds
    // behind a wall are quieter.
    Level->Model = new (Package) UModel(nullptr, 0);
    EXPECT_THAT(Run(TEXT("Ring")), ElementsAre("play 2 0.35 800 1.00 10"));
    Player->ViewTarget = nullptr;
    Bell->Location = FVector(600, 0, 0);
    EXPECT_THAT(Run(TEXT("Ring")), IsEmpty());
    Bell->Instigator = Player;
    EXPECT_THAT(Run(TEXT("Ring")).size(), 1u);
}

// The player has carried a weapon far away from where he took it. The shot is heard where he is.
TEST_F(FSoundNativesTest, CarriedItemsAreHeardFromTheirOwner)
{
    UClass* Class =
        MakeClass(TEXT("class Horn expands Inventory; Sound Tone; void Ring() { PlaySound(Tone); }"));
    AActor* Horn = Add<AActor>(Class);
    Horn->DefaultSoundVolume = 1;
    Horn->DefaultSoundRadius = 800;
    Horn->DefaultSoundPitch = 64;
    Field<USound*>(Horn, TEXT("Tone")) = new (Package) USound;
    Horn->Location = FVector(3000, 0, 0);
    Horn->Owner = Player;
    std::swap(Horn, Bell);
    EXPECT_THAT(Run(TEXT("Ring")), IsEmpty()); // it has fallen down
    Bell->bHidden = 1;
    Bell->bCollideActors = 0;
    Level->TickMark = 1;
    Bell->Tick(0.1f, LEVELTICK_All);
    EXPECT_THAT(Run(TEXT("Ring")), ElementsAre("play 2 1.00 800 1.00 10"));
}

// A gate fills a doorway, and opens upwards into the wall. Either way, its middle is in solid space. Its location is
// in the middle or, as for brushes that the level editor's shapes make, at a corner.
TEST_F(FSoundNativesTest, AGateIsHeardInTheRoomsThatItConnects)
{
    UClass* Class = MakeClass(TEXT("class Gate expands Mover; Sound Tone; void Ring() { PlaySound(Tone); }"));
    AMover* Gate = nullptr;
    FTestLevel House(
        Engine, {TEXT("########"), TEXT("#A..#.B#"), TEXT("########"), TEXT("#C.....#"), TEXT("########")},
        [&](FTestLevel& Plan)
        {
            Plan.Cut(FVector(256, 64, 0), FVector(320, 128, 128));
            Gate = Plan.AddMover(FVector(288, 96, 64), FVector(32, 32, 64), Class);
        });
    House->BrushTracker = GNewBrushTracker(House.Get());
    House->GetLevelInfo()->FirstPawn = Player;
    Player->XLevel = House.Get();
    Gate->DefaultSoundVolume = 1;
    Gate->DefaultSoundRadius = 800;
    Gate->DefaultSoundPitch = 64;
    Field<USound*>(Gate, TEXT("Tone")) = new (Package) USound;
    Bell = Gate;
    for (const FVector& Pivot : {FVector(0, 0, 0), FVector(-32, -32, -64)})
        for (const FLOAT Z : {64.f, 192.f})
        {
            Gate->PrePivot = Pivot;
            Gate->Location = FVector(288, 96, Z) + Pivot;
            House->BrushTracker->Update(Gate);
            for (const auto& [Room, Volume] : {std::pair('A', "1.00"), {'B', "1.00"}, {'C', "0.35"}})
            {
                Player->Location = House.GetPlace(Room) + FVector(0, 0, 40);
                EXPECT_THAT(Run(TEXT("Ring")),
                            ElementsAre(testing::StartsWith(std::string("play 2 ") + Volume)))
                    << Room << " " << Z << " " << Pivot.Z;
            }
        }
}

TEST_F(FSoundNativesTest, SoundsAndSongsAreChanged)
{
    EXPECT_THAT(Run(TEXT("Change")), ElementsAre("modify 10 1 0.5 2.0", "stop 10 3.0", "stop 2 0.0"));
    EXPECT_THAT(Run(TEXT("Sing")), ElementsAre("song Song 2.0", "end 7 1.0", "end all 4.0"));
    Engine->Audio = nullptr;
    EXPECT_THAT(Run(TEXT("Change")), IsEmpty());
    EXPECT_THAT(Run(TEXT("Sing")), IsEmpty());
    EXPECT_THAT(Run(TEXT("Ring")), IsEmpty());
}
