/*
 * Checks what a player sees and carries in a running game: marks, flames, light, the clock's
 * digits, weapons, items and pickups. Each test passes Play the name of a map and a lambda that
 * works on the live level through Game and Viewport. The lambda sets up a scene by spawning or
 * moving actors, lets the game react through frames, script calls or moves, and then compares
 * brightness, actor counts, owners or texels. Brightness is measured only in the middle of the
 * picture, so those tests must first turn the view towards the thing they examine.
 */
#include <gmock/gmock.h>

#include "Engine.h"
#include "KvGameFixture.h"
#include "KvGuide.h"

class FEffectsTest : public FGameTest
{
protected:
    // Returns the mean brightness in the middle of the picture.
    INT GetBrightness()
    {
        // Runs the game first, so that the pixels show what the test has just changed. Each
        // measurement therefore also moves the game forward.
        Tick();
        TArray<FColor> Pixels;
        Pixels.AddZeroed(Viewport->SizeX * Viewport->SizeY);
        Viewport->RenDev->ReadPixels(Pixels.GetData());
        constexpr INT Size = 16;
        INT Sum = 0;
        for (INT i = 0; i < Size * Size; i++)
        {
            // The index i walks through a square of 16 by 16 pixels, row by row. With a picture
            // 640 pixels wide, X runs from 312 to 327.
            const INT X = (Viewport->SizeX - Size) / 2 + i % Size,
                      Y = (Viewport->SizeY - Size) / 2 + i / Size;
            const FColor& Color = Pixels(Y * Viewport->SizeX + X);
            Sum += Color.R + Color.G + Color.B;
        }
        // There are 256 pixels with three channels each, so the divisor is 768 and the result lies
        // between 0 and 255.
        return Sum / (Size * Size * 3);
    }
    AActor* Spawn(const TCHAR* Class, const FVector& Point, const FRotator& Rotation)
    {
        return Game->GLevel->SpawnActor(UObject::StaticLoadClass(AActor::StaticClass(), nullptr, Class),
                                        NAME_None, nullptr, nullptr, Point, Rotation);
    }
};

TEST_F(FEffectsTest, FlamesAndMarksAreSeen)
{
    Play(TEXT("Wyldmoor"),
         [this]
         {
             APlayerPawn* Player = Viewport->Actor;
             Tick(10); // waits until the player has landed
             // A full turn has 65536 units, so the player looks down at 45 degrees.
             Player->ViewRotation = FRotator(-8192, Player->ViewRotation.Yaw, 0);
             const FVector Eye = Player->Location + FVector(0, 0, Player->EyeHeight),
                           Direction = Player->ViewRotation.Vector();
             FCheckResult Floor;
             // SingleLineCheck takes the end of the line before its start, and returns false if
             // the line hits something. Floor is then the point in the middle of the view.
             ASSERT_FALSE(
                 Game->GLevel->SingleLineCheck(Floor, Player, Eye + Direction * 500, Eye, TRACE_Level));
             const INT Plain = GetBrightness();
             AActor* Mark =
                 Spawn(TEXT("VGame.ScorchMark"), Floor.Location + Floor.Normal * 4, Floor.Normal.Rotation());
             // The multiplication must come first, because 2 / 3 is 0 in integers. If Plain is 60,
             // the mark must bring the brightness below 40.
             EXPECT_LT(GetBrightness(), Plain * 2 / 3);
             Game->GLevel->DestroyActor(Mark);
             // The old brightness must return, which shows that the mark caused the darkness. If
             // Plain is 60, values from 48 to 72 pass.
             EXPECT_NEAR(GetBrightness(), Plain, Plain / 5);

             // The flame is on the line of sight, so it appears where GetBrightness measures.
             Spawn(TEXT("VGame.Flame"), Eye + Direction * 50, FRotator(0, 0, 0));
             Tick(10);
             EXPECT_GT(GetBrightness(), Plain + 20);
         });
}

// The player stands below the lift in the tower, while it is up.
TEST_F(FEffectsTest, TheLiftIsLitFromBelow)
{
    Play(TEXT("Wyldmoor"),
         [this]
         {
             AActor* Lift = Find(TEXT("Lift"));
             Game->GLevel->PlaceActor(Lift, Lift->Location + FVector(0, 0, 384), Lift->Rotation);
             ASSERT_TRUE(Game->GLevel->FarMoveActor(Viewport->Actor, FVector(1296, 0, 42)));
             // A quarter turn is 16384 units, so this view is about 2 degrees short of straight
             // up.
             Viewport->Actor->ViewRotation = FRotator(16000, 0, 0);
             Viewport->Actor->Weapon = nullptr; // hides the bright crosshair
             EXPECT_GT(GetBrightness(), 20);    // a surface without light has 14
         });
}

// A client may receive a player's weapon before it receives the weapon's owner. Until then, the weapon must
// not be drawn.
TEST_F(FEffectsTest, AWeaponWithoutAnOwnerIsNotDrawn)
{
    Play(TEXT("Entry"),
         [this]
         {
             APlayerPawn* Player = Viewport->Actor;
             // Sets the weapon directly instead of calling its GiveTo, and Spawn passes no owner.
             // So the weapon is in use but belongs to nobody.
             Player->Weapon =
                 Cast<AWeapon>(Spawn(TEXT("VGame.SparkRod"), Player->Location, FRotator(0, 0, 0)));
             ASSERT_TRUE(Player->Weapon);
             Tick(2);
         });
    // Searches the log of the whole run, so a script warning from any other cause fails the test
    // too.
    EXPECT_THAT(ReadFile(std::filesystem::path(appToHostPath(GProgramLog.Filename))),
                testing::Not(testing::HasSubstr("ScriptWarning")));
}

TEST_F(FEffectsTest, WeaponsFireWithAmmunitionOfTheirClassOrWithoutAny)
{
    Play(TEXT("Cellar"),
         [this]
         {
             TArray<FClassSource> Sources;
             Sources.AddItem({TEXT("Wand"), TEXT("class Wand expands Weapon;\ndefault\n{\n"
                                                 "ProjectileType=Class'VGame.Spark'\n}\n")});
             // Staff inherits the projectile from Wand and adds only the ammunition class, which
             // is thus the only difference between the two.
             Sources.AddItem({TEXT("Staff"), TEXT("class Staff expands Wand;\ndefault\n{\n"
                                                  "AmmoClass=Class'VGame.SparkCharge'\n}\n")});
             ASSERT_EQ(CompileClasses(UObject::CreatePackage(nullptr, TEXT("Shards")), Sources).Num(), 0);
             APawn* Hero = Viewport->Actor;
             // Returns by how much the level's actor list grows when the weapon fires. NextFire is
             // reset so that the time of an earlier shot doesn't prevent this one.
             const auto CountShots = [&](AWeapon* Weapon)
             {
                 const INT OldCount = Game->GLevel->Actors.Num();
                 Weapon->NextFire = 0;
                 Weapon->ProcessEvent(Weapon->FindFunction(TEXT("Fire")), nullptr);
                 return Game->GLevel->Actors.Num() - OldCount;
             };
             const auto Fire = [&](const TCHAR* Class)
             {
                 AWeapon* Weapon = Cast<AWeapon>(Game->GLevel->SpawnActor(
                     FindObject<UClass>(nullptr, Class), NAME_None, nullptr, nullptr, Hero->Location));
                 // ProcessEvent expects the address of the function's parameters. The only one
                 // here is a pawn pointer, so the address of Hero serves as the parameter block.
                 Weapon->ProcessEvent(Weapon->FindFunction(TEXT("GiveTo")), &Hero);
                 EXPECT_GT(CountShots(Weapon), 0);
                 return Weapon->AmmoType;
             };
             EXPECT_FALSE(Fire(TEXT("Shards.Wand")));
             AAmmo* Charge = Fire(TEXT("Shards.Staff"));
             ASSERT_TRUE(Charge);
             // Fire has already shot once, so this is the amount after the first shot.
             EXPECT_EQ(Charge->AmmoAmount, 19);
             // Inventory links the pawn to its first item and each item to the next. The staff is
             // second here, and must be fetched before the charge is destroyed and the list
             // changes.
             AWeapon* Staff = Cast<AWeapon>(Hero->Inventory->Inventory);
             Game->GLevel->DestroyActor(Charge);
             Game->GLevel->CleanupDestroyed(0);
             // The wand has no ammunition either, but it could fire because it names no ammunition
             // class. The staff names one, so it must not fire without it.
             EXPECT_EQ(CountShots(Staff), 0);
         });
}

TEST_F(FEffectsTest, AnItemHasOneOwner)
{
    Play(TEXT("Cellar"),
         [this]
         {
             APawn* Hero = Viewport->Actor;
             APawn* Friend = Cast<APawn>(Spawn(TEXT("VGame.Prowler"), Hero->Location, FRotator(0, 0, 0)));
             AInventory* Tonic =
                 Cast<AInventory>(Spawn(TEXT("VGame.Tonic"), Hero->Location, FRotator(0, 0, 0)));
             ASSERT_TRUE(Friend && Tonic);
             const auto Carries = [&](const APawn* Pawn)
             {
                 INT Count = 0;
                 // The limit ends the loop if the tonic is linked in a ring. A tonic that is met
                 // twice gives 2, which fails the comparisons below.
                 for (const AInventory* Item = Pawn->Inventory; Item && Count < 9; Item = Item->Inventory)
                     Count += Item == Tonic;
                 return Count;
             };
             // Covers giving the tonic to the pawn that already has it, to another pawn, and back
             // again.
             for (APawn* Owner : {Hero, Hero, Friend, Hero, Friend})
             {
                 Tonic->ProcessEvent(Tonic->FindFunctionChecked(TEXT("GiveTo")), &Owner);
                 EXPECT_EQ(Carries(Hero), Owner == Hero);
                 EXPECT_EQ(Carries(Friend), Owner == Friend);
             }
         });
}

// In front of the cellar's niche, the rod reaches the portal before the player. It must not go through it
// alone.
TEST_F(FEffectsTest, TheRodStaysInTheHandAtAPortal)
{
    Play(u"Cellar",
         [this]
         {
             RemoveMonsters();
             FLOAT Farthest = 0;
             // The guide runs its frames through this function, so that even a single frame with
             // the rod far away is noticed.
             const auto RunFrame = [&](FLOAT Seconds)
             {
                 Game->Tick(Seconds);
                 const APawn* Hero = Viewport->Actor;
                 Farthest = Max(Farthest, (Hero->Weapon->Location - Hero->Location).Size());
             };
             FGuide Guide(Game, RunFrame);
             ASSERT_TRUE(Game->GLevel->FarMoveActor(Viewport->Actor, FVector(1208, -200, -210)));
             // The player starts at a height of -210, so a height above 0 shows that he has gone
             // through the portal.
             EXPECT_EQ(Guide.RunCommands("wait 1\ngo 1208 -330\nis Hero.Location.Z > 0"), "");
             EXPECT_LT(Farthest, 100);
         });
}

// A server can run for days.
TEST_F(FEffectsTest, TheClockHasRoomForItsDigits)
{
    Play(TEXT("Wyldmoor"),
         [this]
         {
             Tick();
             UScriptedTexture* Clock = FindObject<UScriptedTexture>(nullptr, TEXT("VTextures.Clock"));
             const UTexture* Face = Clock->BaseTexture;
             // Returns how many texels in some columns of the clock's face are covered by digits.
             const auto CountDigits = [&](INT Seconds, INT FirstColumn, INT LastColumn)
             {
                 for (AActor* Actor : Game->GLevel->Actors)
                     if (Actor && Actor->IsA(AGameReplicationInfo::StaticClass()))
                         Field<INT>(Actor, TEXT("ElapsedTime")) = Seconds;
                 // Redraws the clock directly, without a frame of the game in between that could
                 // change ElapsedTime.
                 Clock->Update(appSeconds() + 1.);
                 INT Count = 0;
                 for (INT i = 0; i < Face->USize * Face->VSize; i++)
                     Count += i % Face->USize >= FirstColumn && i % Face->USize <= LastColumn &&
                              Clock->Mips(0).DataArray(i) != Face->Mips(0).DataArray(i);
                 return Count;
             };
             constexpr INT Hour = 3600, Edge = 58;
             // These are 59:59, 2:02:05 and 200:33:20, so the hours take no digit, one digit and
             // three digits.
             for (const INT Seconds : {Hour - 1, 2 * Hour + 125, 200 * Hour + 2000})
             {
                 EXPECT_GT(CountDigits(Seconds, 0, Edge - 1), 20) << Seconds;
                 // Digits must stay to the left of column 58, even with the longest time.
                 EXPECT_EQ(CountDigits(Seconds, Edge, Face->USize - 1), 0) << Seconds;
             }
         });
}

// The ember lies on a pedestal, which is in the player's way. He gets the ember wherever he walks against it.
TEST_F(FEffectsTest, TheEmberCanBeTakenFromAllSides)
{
    Play(TEXT("Cellar"),
         [this]
         {
             APlayerPawn* Player = Viewport->Actor;
             const FVector Place = Find(TEXT("TheEmber"))->Location;
             // Sixteen steps of 4096 units make a full turn, so the directions are 22.5 degrees
             // apart.
             for (INT i = 0; i < 16; i++)
             {
                 const FVector Direction = FRotator(0, i * 4096, 0).Vector();
                 // Each direction needs a new ember, since the player owns the previous one by
                 // then.
                 const AActor* Ember = Spawn(TEXT("VGame.Ember"), Place, FRotator(0, 0, 0));
                 ASSERT_TRUE(Game->GLevel->FarMoveActor(Player, Place + Direction * 70 + FVector(0, 0, -10)));
                 FCheckResult Hit;
                 // Moves the player 70 units back towards the ember's place. No frame follows, so
                 // he must get the ember during the move itself.
                 Game->GLevel->MoveActor(Player, Direction * -70, Player->Rotation, Hit);
                 EXPECT_EQ(Ember->Owner, Player) << i;
             }
         });
}
