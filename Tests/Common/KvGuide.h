#pragma once
// Plays the game with simulated keys and mouse movements. The commands come from a text, one in each line:
//
//     go 270 0                       walks to a place, and shoots at monsters that block the way. Ends early if the player
//                                    is moved elsewhere. "creep" walks slowly, "jump" jumps on the way
//     swim 1024 600 -100             the same in water, also up and down
//     look 300 0 60                  turns to a place, or to an actor
//     fight Prowler1                 shoots at an actor until it is dead
//     draw 0,0 0,1 1,1               draws a gesture with the mouse
//     press Space                    holds a key down, until "release Space"
//     wait 2                         waits for this number of seconds
//     until Lift.Location.Z > 100    waits until the condition is true
//     is Hero.Health = 100           checks that the condition is true now
//     tell Hero.Location             prints a value, for the author of the text
//     place Hall                     calls OnPlace with this name
//
// The first word of a value is the name of an actor, or of a class, which stands for any actor of that class.
// "Hero" is the player, "Other" is another player. An actor that doesn't exist is None.

#include <functional>
#include <sstream>

#include "Engine.h"
#include "Game/KvGameEngine.h"

class FGuide
{
public:
    // InTick runs one frame of the game, which lasts the given time in seconds.
    FGuide(UGameEngine* InGame, std::function<void(FLOAT)> InTick)
        : Game(InGame)
        , Viewport(InGame->Client->Viewports(0))
        , OnTick(InTick)
    {
    }

    // Executes the commands in Text. Returns an error message, or an empty string.
    std::string RunCommands(const std::string& Text);
    std::function<void(const std::string& Name)> OnPlace;

    AActor* FindActor(const std::string& Name) const;

private:
    APawn* FindBlocker() const;

    // Each of these functions executes one kind of command from the list at the start of this file.
    void Go(const std::string& Movement, std::istream& Words);
    void Look(const FVector& Point);
    void Fight(const std::string& Name);
    void Draw(std::istream& Words);
    void Press(const std::string& Key, UBOOL IsDown);
    void Wait(FLOAT Seconds);
    void Expect(std::istream& Words, FLOAT Timeout);

    // ReadLocation reads a location from a command: three coordinates, or the name of an actor. GetValue
    // returns the current value of an actor's variable, such as "Hero.Health", as text.
    FVector ReadLocation(std::istream& Words) const;
    std::string GetValue(const std::string& Name) const;

    // These functions run a frame, and send key and mouse input to the game.
    void Tick();
    void Press(EInputKey Key, UBOOL IsDown);
    void MoveMouse(FLOAT X, FLOAT Y);
    APlayerPawn* GetHero() const { return Viewport->Actor; }

    UGameEngine* Game;
    UViewport* Viewport;
    std::function<void(FLOAT)> OnTick;
};
