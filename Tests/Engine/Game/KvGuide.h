#pragma once
// Leads the player through the game by keys and mouse, as a text tells, a deed in each line:
//
//     go 270 0                       walks to a place, or until something takes him elsewhere, and shoots at monsters that
//                                    block his way. "creep" does so slowly, "jump" hops on the way
//     swim 1024 600 -100             also up and down
//     look 300 0 60                  turns there, or to an actor
//     fight Prowler1                 shoots at it until it is dead
//     draw 0,0 0,1 1,1               a sign, with the mouse
//     press Space                    a key, until "release Space"
//     wait 2
//     until GateEast.Location.Z > 100
//     is Hero.Health = 100           "until", without any patience
//     tell Hero.Location             prints it, for whoever writes such a text
//     place Hall                     something to remember
//
// The first word of a value is an actor's name, or a class: any actor of that one. "Hero" is the player, "Other" somebody
// else who plays. What isn't there is None.

#include <functional>
#include <sstream>

#include "Engine.h"
#include "Game/KvGameEngine.h"

class FGuide
{
public:
    // Each frame of the game is one call of InTick, with the time that it takes.
    FGuide(UGameEngine* InGame, std::function<void(FLOAT)> InTick)
        : Game(InGame)
        , Viewport(InGame->Client->Viewports(0))
        , OnTick(InTick)
    {
    }

    // Returns what went wrong.
    std::string Follow(const std::string& Text);
    std::function<void(const std::string& Name)> OnPlace;

    AActor* FindActor(const std::string& Name) const;

private:
    APawn* FindBlocker() const;

    // Deeds
    void Go(const std::string& Way, std::istream& Words);
    void Look(const FVector& Place);
    void Fight(const std::string& Name);
    void Draw(std::istream& Words);
    void Press(const std::string& Key, UBOOL bDown);
    void Wait(FLOAT Seconds);
    void Expect(std::istream& Words, FLOAT Patience);

    // Values
    FVector ReadPlace(std::istream& Words) const;
    std::string GetValue(const std::string& Name) const;

    // A frame's input
    void Tick();
    void Press(EInputKey Key, UBOOL bDown);
    void MoveMouse(FLOAT X, FLOAT Y);
    APlayerPawn* GetHero() const { return Viewport->Actor; }

    UGameEngine* Game;
    UViewport* Viewport;
    std::function<void(FLOAT)> OnTick;
};
