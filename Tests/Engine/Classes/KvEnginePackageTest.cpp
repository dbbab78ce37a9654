// Tests that script can use the engine's native classes: it must find their members, native functions and
// default values. Also tests events, which are script functions that C++ calls. They must receive the right
// arguments and return the right results.

#include "KvEngineTest.h"
#include "KvMathTest.h"
#include "KvTestLevel.h"
#include "Script/KvClassTable.h"

using FEnginePackageTest = FEngineTest;

TEST_F(FEnginePackageTest, ScriptFindsMembersAndNativesWhereTheCodeHasThem)
{
    // The last entry serves as the sample of a number without a native function. The comparison
    // below means something only while that number stays unused.
    const FNativeFunc Undefined = GNatives[EX_Max - 1];
    INT NumMembers = 0, NumNatives = 0;
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
    {
        const UClass* Class = static_cast<UClass*>(*It);
        const FClassTable* Table = FClassTable::Find(Class);
        // Classes without a table have nothing to compare, and those outside the package of
        // AActor, such as classes made by other tests, don't belong to the engine.
        if (!Table || Class->GetOuter() != AActor::StaticClass()->GetOuter())
            continue;
        for (const FClassRow* Row = Table->Rows; Row->Kind != FClassRow::End; Row++)
        {
            const std::string Where = appToUtf8(
                *FString::Printf(TEXT("%s.%s"), Class->GetName(), Row->Name ? Row->Name : TEXT("")));
            // Value has two meanings: the number of a native function here, and the offset of a
            // member below. Functions whose Value is 0 have no number to compare, and are passed
            // over.
            if (Row->Kind == FClassRow::Function && Row->Value > 0)
            {
                NumNatives++;
                const UFunction* Function = FindObject<UFunction>(const_cast<UClass*>(Class), Row->Name);
                ASSERT_TRUE(Function) << Where;
                EXPECT_EQ(Function->iNative, Row->Value) << Where;
                EXPECT_NE(GNatives[Row->Value], Undefined) << Where;
            }
            if (Row->IsHidden || (Row->Kind != FClassRow::Member && Row->Kind != FClassRow::Flags))
                continue;
            NumMembers++;
            const UProperty* Property = FindObject<UProperty>(const_cast<UClass*>(Class), Row->Name);
            ASSERT_TRUE(Property) << Where;
            EXPECT_EQ(Property->Offset, Row->Value) << Where;
            if (Row->Kind == FClassRow::Flags)
            {
                // Flags that share a word have the same offset, so only the mask tells them apart.
                // A FirstBit of 3, for example, requires the mask 8.
                const auto* Flag = static_cast<const UBoolProperty*>(Property);
                EXPECT_EQ(Flag->BitMask, 1u << Row->FirstBit) << Where;
            }
        }
    }
    // If no table were found, the loops would compare nothing and the test would pass. These lower
    // bounds prevent that.
    EXPECT_GT(NumMembers, 700);
    EXPECT_GT(NumNatives, 100);
}

TEST_F(FEnginePackageTest, ClassesStartWithTheDefaultsOfTheirSuperClass)
{
    const AActor* Actor = AActor::StaticClass()->GetDefaultActor();
    const AActor* Light = ALight::StaticClass()->GetDefaultActor();
    EXPECT_EQ(Light->CollisionRadius, Actor->CollisionRadius);
    EXPECT_EQ(Light->Mass, Actor->Mass);
    // Equal values prove little if both are zero, so one inherited value must also be positive.
    // The same goes for GroundSpeed below.
    EXPECT_GT(Light->DrawScale, 0);

    // Only Health is set here. GroundSpeed must come from Pawn, although this class is compiled at
    // run time.
    UClass* Monster = MakeClass(TEXT("class Monster expands Pawn;\ndefault\n{\n    Health=7\n}\n"));
    const auto* Pawn = static_cast<APawn*>(APawn::StaticClass()->GetDefaultActor());
    const auto* Default = static_cast<APawn*>(Monster->GetDefaultActor());
    EXPECT_EQ(Default->Health, 7);
    EXPECT_EQ(Default->GroundSpeed, Pawn->GroundSpeed);
    EXPECT_GT(Default->GroundSpeed, 0);
}

TEST_F(FEnginePackageTest, EventsHandValuesToScriptAndBack)
{
    FTestLevel Level(Engine);
    const FVector Point(0, 0, 0);

    // Out parameters must carry values both ways. Script adds 40 to the Z of 3 that it receives,
    // which gives 43, and the parts that it leaves alone must come back unchanged. ViewActor
    // starts as the pawn, so that null shows that script has written it.
    UClass* Crane = MakeClass(TEXT(R"(class Crane expands PlayerPawn;
void PlayerCalcView(out Actor ViewActor, out vector Location, out rotator Rotation)
{
    ViewActor = None;
    Location.Z += 40;
    Rotation.Yaw = 16384;
}
)"));
    auto* Pawn = Level.Spawn<APlayerPawn>(Point, Crane);
    AActor* ViewActor = Pawn;
    FVector Location(1, 2, 3);
    FRotator Rotation(1, 2, 3);
    Pawn->eventPlayerCalcView(ViewActor, Location, Rotation);
    EXPECT_EQ(ViewActor, nullptr);
    EXPECT_THAT(Location, IsNear(FVector(1, 2, 43)));
    EXPECT_EQ(Rotation, FRotator(1, 16384, 3));

    // Error is an out parameter and must bring back the joined text. Portal is passed by value:
    // script empties its own copy, and the caller's string must still be "door".
    UClass* ClosedGame = MakeClass(TEXT(R"(class ClosedGame expands GameInfo;
PlayerPawn Login(string Portal, string Options, out string Error, class<PlayerPawn> SpawnClass)
{
    Error = Portal $ Options;
    Portal = "";
    return None;
}
)"));
    auto* Game = Level.Spawn<AGameInfo>(Point, ClosedGame);
    const FString Portal(TEXT("door"));
    FString Error(TEXT("none"));
    EXPECT_EQ(Game->eventLogin(Portal, TEXT("?Name=Ann"), Error, APlayerPawn::StaticClass()), nullptr);
    EXPECT_EQ(Error, TEXT("door?Name=Ann"));
    EXPECT_EQ(Portal, TEXT("door"));

    // Bytes, floats and flags alternate, so an argument at the wrong place changes the result.
    // Each number has its own weight: 3 * 1000 + 0.5 * 100 + 7 + 0.25 is 3057.25, which a float
    // holds exactly. If one of the three flags arrives wrong, DrawScale isn't set at all.
    UClass* HornClass = MakeClass(TEXT(R"(class Horn expands Actor;
void DemoPlaySound(Sound Sound, optional byte Slot, optional float Volume, optional bool bNoReplace,
    optional float Radius, optional float Pitch, optional bool bOwnSound, optional bool bExtraFlag)
{
    if (bNoReplace && !bOwnSound && bExtraFlag)
        DrawScale = Slot * 1000 + Volume * 100 + Radius + Pitch;
}
)"));
    AActor* Horn = Level.Spawn(Point, HornClass);
    Horn->eventDemoPlaySound(nullptr, 3, 0.5f, 1, 7, 0.25f, 0, 1);
    EXPECT_EQ(Horn->DrawScale, 3057.25f);

    UClass* Pad = MakeClass(TEXT(R"(class Pad expands Console;
bool KeyEvent(byte Key, byte Action, float Delta)
{
    return Key == 7 && Action == 1 && Delta == 0.5;
}
)"));
    // A console isn't an actor, so it is constructed directly instead of being spawned in the
    // level. The two calls differ only in Delta, which shows that both results of a bool event get
    // back to C++.
    auto* Console =
        static_cast<UConsole*>(UObject::StaticConstructObject(Pad, UObject::GetTransientPackage()));
    EXPECT_TRUE(Console->eventKeyEvent(7, 1, 0.5f));
    EXPECT_FALSE(Console->eventKeyEvent(7, 1, 0.25f));
}
