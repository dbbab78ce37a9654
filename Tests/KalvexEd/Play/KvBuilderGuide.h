#pragma once
// Builds a level in the editor with simulated mouse and keys. The commands come from a text, one in each
// line. Some of them name a view of the level: "Top", "Front" and "Side" are the orthographic views, and
// "Depth" is the perspective view.
//
//     build Stairs Steps=6 Width=96  presses the shape's button, whose tool tip begins like this, and sets these properties
//     press Subtract                 presses the active window's button with this text, or else the one with this tool tip
//     ask Add Mover                  clicks a button with the right mouse button
//     pick Water                     selects a row of the active window's combo box
//     mark Torches                   clicks the check mark of a row in the active window's list
//     choose Movers, Key 1           selects a row of the open menu, or else of the active window's menu bar
//     key Ctrl+Z                     presses a key
//     size 700 600                   resizes the active window
//     back                           returns to the main window
//     answer 256                     types this into the next dialog, and presses its "OK"
//     agree                          answers the next question with "Yes"
//     save First.kvnr                saves the map to this file; "open" opens a map
//     class Pawn, Prowler            selects a class in the browser, after its base classes
//     new Signal                     creates a subclass of the selected class, and opens its script
//     type int Count;                types a line into the control with the keyboard focus
//     texture Bricks                 selects a texture in its browser; "sound" does the same for sounds
//     add Torch 8 256 120            adds an actor of this class at this place, with the row "Add Torch here" of the context
//                                    menu. The menu has such a row only for the selected class and for the class Light
//     set LightRadius=32             sets properties of the selected actors
//     set AmbientSound=*             sets a property to the object that is selected in its browser, here a sound
//     level Title=First              sets properties of the level
//     view 400 256 128 1600          centres the orthographic views on a place, and sets the width they show
//     look 300 256 60, 528 256 60    moves the perspective view's camera to a place, and turns it to another one
//     click Top 0 0 0                clicks a place of the level in a view
//     menu Depth Torch               clicks with the right mouse button, here on an actor
//     drag Front 0 0 0, 0 0 128      drags the mouse from one place to another in a view
//     corner 128 128, 128 64         drags a corner in the shape editor
//     is MAP BRUSHES 3               checks an answer of the engine
//     has Torch.LightRadius 20       checks an actor's property
//     picture Hall                   takes a picture of the windows
//     play                           starts the game with the level, and ends it once the level is loaded

#include <QImage>

#include "KvEditorWindowsTest.h"

class FBuilderGuide : public FEditorWindowsTest
{
public:
    FBuilderGuide();
    using FEditorWindowsTest::Run;
    using FEditorWindowsTest::Scratch;

    // Runs the commands in Text, which the top of this file describes. Stops at the first failure.
    void RunCommands(std::istream& Text);
    std::function<void(const QImage& Picture)> OnPicture;
    std::filesystem::path PlayedMap; // the map that the game was started with

private:
    void TestBody() override {}

    // A command's name, and the function that executes it
    struct FGuideCommand
    {
        const char* Name;
        void (FBuilderGuide::*Execute)(std::istream& Words);
    };
    static const FGuideCommand Commands[];
    void Build(std::istream& Words);
    void Press(std::istream& Words);
    void RightClick(std::istream& Words);
    void Pick(std::istream& Words);
    void Mark(std::istream& Words);
    void Choose(std::istream& Words);
    void Key(std::istream& Words);
    void Resize(std::istream& Words);
    void Return(std::istream& Words);
    void Answer(std::istream& Words);
    void Agree(std::istream& Words);
    void Save(std::istream& Words);
    void Open(std::istream& Words);
    void ChooseClass(std::istream& Words);
    void MakeClass(std::istream& Words);
    void Type(std::istream& Words);
    void ChooseTexture(std::istream& Words);
    void ChooseSound(std::istream& Words);
    void Add(std::istream& Words);
    void SetProperties(std::istream& Words);
    void SetLevelProperties(std::istream& Words);
    void SetOrthographicViews(std::istream& Words);
    void SetCamera(std::istream& Words);
    void Click(std::istream& Words);
    void OpenMenu(std::istream& Words);
    void Drag(std::istream& Words);
    void DragCorner(std::istream& Words);
    void ExpectAnswer(std::istream& Words);
    void ExpectValue(std::istream& Words);
    void TakePicture(std::istream& Words);
    void Play(std::istream& Words);
};
