/*
 * Turns a text of commands into simulated key and mouse events, and checks what happens in the
 * game. RunCommands takes one line at a time and hands its words to the method for that command.
 * These methods set keys or move the mouse and then call Tick, the one place where the guide
 * advances the game, by one frame. Failures are exceptions from Fail, which RunCommands turns into
 * a message with the line's number. A key stays down across frames until it is released, so Go,
 * Fight and Draw release theirs before they return.
 */
#include "KvGuide.h"

#include <iostream>
#include <stdexcept>
#include "Input/KvInput.h"
#include "KvActorValue.h"

// Each frame has this fixed length, so all timeouts below count game time, not real time.
constexpr FLOAT FrameTime = 1 / 30.f;

[[noreturn]] static void Fail(const std::string& Text)
{
    throw std::runtime_error(Text);
}

static std::string Describe(const FVector& Point)
{
    return appToUtf8(*FString::Printf(TEXT("%.0f %.0f %.0f"), Point.X, Point.Y, Point.Z));
}

// ---- Keyboard and mouse input ------------------------------------------------------------------------------

void FGuide::Tick()
{
    OnTick(FrameTime);
    // Checked after every frame, so that a command ends as soon as the player is dead or gone. The
    // other methods use GetHero() without a check and rely on this.
    if (!GetHero() || GetHero()->Health <= 0)
        Fail("he is dead");
}

void FGuide::Press(EInputKey Key, UBOOL IsDown)
{
    Game->InputEvent(Viewport, Key, IsDown ? IST_Press : IST_Release);
}

// Turns the player's view by X and Y, in the units of a rotation.
void FGuide::MoveMouse(FLOAT X, FLOAT Y)
{
    // A quarter turn of 16384 units is sent as 819.2 steps.
    constexpr FLOAT UnitsPerStep = 20;
    if (X != 0)
        Game->InputEvent(Viewport, IK_MouseX, IST_Axis, X / UnitsPerStep);
    if (Y != 0)
        Game->InputEvent(Viewport, IK_MouseY, IST_Axis, Y / UnitsPerStep);
}

void FGuide::Look(const FVector& Point)
{
    // The direction starts at the player's eyes, not at his Location. The casts to SWORD wrap the
    // differences, so that he turns the short way: from yaw 65000 to 500, the difference of -64500
    // becomes 1036.
    const APlayerPawn* Hero = GetHero();
    const FRotator Rotation = (Point - Hero->Location - FVector(0, 0, Hero->EyeHeight)).Rotation();
    MoveMouse(SWORD(Rotation.Yaw - Hero->ViewRotation.Yaw), SWORD(Rotation.Pitch - Hero->ViewRotation.Pitch));
}

// ---- Player actions ----------------------------------------------------------------------------------------

// Returns a living monster close to the player, or null.
APawn* FGuide::FindBlocker() const
{
    constexpr FLOAT Range = 60;
    // GetPlayerPawn() leaves out the player himself, who is at distance 0. The first match in the
    // list is returned, which needn't be the nearest.
    for (AActor* Actor : Game->GLevel->Actors)
        if (APawn* Pawn = Cast<APawn>(Actor); Pawn && !Pawn->GetPlayerPawn() && Pawn->Health > 0 &&
                                              (Pawn->Location - GetHero()->Location).Size() < Range)
            return Pawn;
    return nullptr;
}

void FGuide::Go(const std::string& Movement, std::istream& Words)
{
    constexpr FLOAT Timeout = 20, Near = 20, JumpPeriod = 1.2f, TeleportDistance = 150, GroundFriction = 4,
                    StuckSeconds = 1;
    const UBOOL IsSwimming = Movement == "swim";
    FVector Point(0, 0, 0);
    Words >> Point.X >> Point.Y;
    if (IsSwimming)
        Words >> Point.Z;
    if (Movement == "creep")
        Press(IK_Shift, 1);
    FLOAT Seconds = 0, Left = 0, StillSeconds = 0;
    FVector Last = GetHero()->Location;
    for (; Seconds < Timeout; Seconds += FrameTime)
    {
        const APlayerPawn* Hero = GetHero();
        const FVector Rest = Point - Hero->Location;
        // 150 units in one frame would be 4500 units per second, so the game must have moved him
        // elsewhere. Setting Left to 0 makes the check after the loop accept this as an arrival.
        if ((Hero->Location - Last).Size() > TeleportDistance)
        {
            Left = 0;
            break;
        }
        // Grows only while his location doesn't change at all. After more than a second of this, a
        // monster nearby is taken as the obstacle.
        StillSeconds = Hero->Location == Last ? StillSeconds + FrameTime : 0;
        if (const APawn* Blocker = StillSeconds > StuckSeconds ? FindBlocker() : nullptr)
        {
            // Fight runs its own frames, in which he would otherwise go on walking. Its time
            // doesn't count towards this Timeout.
            Press(IK_W, 0);
            Fight(appToUtf8(Blocker->GetName()));
            StillSeconds = 0;
        }
        Last = Hero->Location;
        // In water, the height counts half, so he may stop up to 40 units above or below the
        // point.
        Left = IsSwimming ? Max(Rest.Size2D(), std::abs(Rest.Z) / 2) : Rest.Size2D();
        // Friction slows him in proportion to his speed, so without W he slides on for speed / 4:
        // 100 units at a speed of 400. To arrive, he must also be slower than 40, which gives less
        // than Near / 2.
        const FLOAT StoppingDistance = IsSwimming ? 0 : Hero->Velocity.Size2D() / GroundFriction;
        if (Left < Near && StoppingDistance < Near / 2)
            break;
        Press(IK_W, Left > Max(StoppingDistance, Near));
        // Near the target, the player keeps his direction. Otherwise he would turn round as soon as he has
        // passed the target.
        if (Left > Near)
            Look(IsSwimming ? Point : FVector(Point.X, Point.Y, Hero->Location.Z + Hero->EyeHeight));
        // Space is up for 0.6 seconds, then down for 0.6 seconds, so each period has a new key
        // press.
        if (Movement == "jump")
            Press(IK_Space, std::fmod(Seconds, JumpPeriod) > JumpPeriod / 2);
        Tick();
    }
    // Comes before the check, so that the keys are also released after a timeout.
    for (const EInputKey Key : {IK_W, IK_Space, IK_Shift})
        Press(Key, 0);
    if (Left >= Near)
        Fail("he is stuck at " + Describe(GetHero()->Location));
}

void FGuide::Fight(const std::string& Name)
{
    constexpr FLOAT Timeout = 40;
    for (FLOAT Seconds = 0; Seconds < Timeout; Seconds += FrameTime)
    {
        // Looked up again in each frame, because the actor may be destroyed during a Tick. An
        // enemy that isn't found counts as dead.
        APawn* Enemy = Cast<APawn>(FindActor(Name));
        if (!Enemy || Enemy->Health <= 0)
        {
            Press(IK_LeftMouse, 0);
            return;
        }
        Look(Enemy->Location);
        // He keeps aiming at a hidden enemy, but fires only while he can see it.
        Press(IK_LeftMouse, GetHero()->LineOfSightTo(Enemy, 0) != 0);
        Tick();
    }
    Fail("it lives");
}

// Draws a gesture with the mouse. Coordinates go from 0 to 1, to the right and down.
void FGuide::Draw(std::istream& Words)
{
    // A line of length 1 turns the view by 4000 units: 200 mouse steps, 25 in each of 8 frames.
    constexpr FLOAT Size = 4000;
    constexpr INT Steps = 8;
    Press(IK_RightMouse, 1);
    Tick();
    std::string Corner;
    // Each corner is joined to the one before it, and the first one to 0,0.
    for (FLOAT OldX = 0, OldY = 0, X, Y; Words >> Corner; OldX = X, OldY = Y)
    {
        if (std::sscanf(Corner.c_str(), "%f,%f", &X, &Y) != 2)
            Fail("a corner is two numbers");
        for (INT i = 0; i < Steps; i++)
        {
            // Y is reversed, because it goes down in a gesture, while pitch goes up.
            MoveMouse((X - OldX) * Size / Steps, (OldY - Y) * Size / Steps);
            Tick();
        }
    }
    Press(IK_RightMouse, 0);
    Tick();
}

void FGuide::Wait(FLOAT Seconds)
{
    // Rounds up to whole frames: 0.05 seconds take two.
    for (; Seconds > 0; Seconds -= FrameTime)
        Tick();
}

void FGuide::Press(const std::string& Name, UBOOL IsDown)
{
    EInputKey Key;
    if (!Viewport->Input->FindKeyName(*appFromUtf8(Name), Key))
        Fail("there is no such key");
    Press(Key, IsDown);
}

// ---- Actor values and locations ----------------------------------------------------------------------------

AActor* FGuide::FindActor(const std::string& Name) const
{
    if (Name == "Hero")
        return GetHero();
    // Without a second player, the name goes on to the general search below.
    if (Name == "Other")
        for (AActor* Actor : Game->GLevel->Actors)
            if (Actor && !Actor->bDeleteMe && Actor != GetHero() && Actor->IsA(APlayerPawn::StaticClass()))
                return Actor;
    return ::FindActor(Game->GLevel, Name);
}

std::string FGuide::GetValue(const std::string& Name) const
{
    std::istringstream Parts(Name);
    std::string Actor;
    // For "Hero.Health", this takes "Hero" and leaves "Health" in Parts for GetActorValue.
    std::getline(Parts, Actor, '.');
    return GetActorValue(FindActor(Actor), Parts);
}

// Reads a place from a command: three coordinates, or an actor's name.
FVector FGuide::ReadLocation(std::istream& Words) const
{
    std::string Word;
    FVector Point(0, 0, 0);
    Words >> Word;
    if (const AActor* Actor = FindActor(Word))
        return Actor->Location;
    // A word that names no actor is read as X. A misspelt name gives 0 here, and fails below if no
    // two numbers follow.
    Point.X = FLOAT(std::atof(Word.c_str()));
    if (!(Words >> Point.Y >> Point.Z))
        Fail("there is no such place");
    return Point;
}

void FGuide::Expect(std::istream& Words, FLOAT Timeout)
{
    std::string Name, Value, Found;
    char Relation = 0;
    Words >> Name >> Relation;
    // Takes the rest of the line, since a value such as a location contains spaces.
    std::getline(Words >> std::ws, Value);
    for (FLOAT Seconds = 0;; Seconds += FrameTime)
    {
        Found = GetValue(Name);
        const DOUBLE Difference = std::atof(Found.c_str()) - std::atof(Value.c_str());
        // = and ! compare texts, so 100 and 100.0 differ. < and > compare numbers.
        if (Relation == '='   ? Found == Value
            : Relation == '!' ? Found != Value
            : Relation == '<' ? Difference < 0
                              : Difference > 0)
            return;
        // Comes after the comparison, so a Timeout of 0 checks exactly once and runs no frame.
        if (Seconds >= Timeout)
            Fail("it is " + Found);
        Tick();
    }
}

// ---- Command execution -------------------------------------------------------------------------------------

std::string FGuide::RunCommands(const std::string& Text)
{
    constexpr FLOAT Timeout = 30;
    std::istringstream Lines(Text);
    std::string Line;
    for (INT Number = 1; std::getline(Lines, Line); Number++)
    {
        // In a line without a comment, find returns npos, and substr keeps the whole line.
        std::istringstream Words(Line.substr(0, Line.find("//")));
        std::string Command, Name;
        Words >> Command;
        try
        {
            // Where a name or number is read in the condition, a command without it falls through
            // to the last error.
            if (Command == "go" || Command == "creep" || Command == "jump" || Command == "swim")
                Go(Command, Words);
            else if (Command == "until" || Command == "is")
                Expect(Words, Command == "is" ? 0 : Timeout);
            else if (Command == "draw")
                Draw(Words);
            else if (Command == "fight" && Words >> Name)
                Fight(Name);
            else if (Command == "tell" && Words >> Name)
                std::cout << Name << " is " << GetValue(Name) << std::endl;
            else if (Command == "place" && Words >> Name)
                OnPlace(Name);
            else if ((Command == "press" || Command == "release") && Words >> Name)
                Press(Name, Command == "press");
            else if (FLOAT Seconds; Command == "wait" && Words >> Seconds)
                Wait(Seconds);
            else if (Command == "look")
            {
                Look(ReadLocation(Words));
                Tick();
            }
            else if (Command.size())
                Fail("there is no such command");
        }
        catch (const std::runtime_error& Error)
        {
            // The first failure ends the run, and later lines aren't executed.
            return "Line " + std::to_string(Number) + ", " + Line + ": " + Error.what();
        }
    }
    return "";
}
