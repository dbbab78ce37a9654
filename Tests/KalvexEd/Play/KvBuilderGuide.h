#pragma once
// Builds a level in the editor's windows, with mouse and keys, as a text tells, a deed in each line:
//
//     build Stairs Steps=6 Width=96  makes a shape: the button whose tool tip begins so, with these settings
//     press Subtract                 another button: of the active window by its text, else by its tool tip
//     ask Add Mover                  a right click on one
//     pick Water                     a row of the active window's combo box
//     mark Torches                   the mark before a row of its list
//     choose Movers, Key 1           a row of the menu that is open, else of the active window's
//     key Ctrl+Z
//     size 700 600                   pulls at the active window's corner
//     back                           to the main window
//     answer 256                     what is typed into the next dialog, before its "OK"
//     agree                          the next question is answered with "Yes"
//     save First.kvnr                "open" opens a map
//     class Pawn, Prowler            chooses one in the browser, below others
//     new Signal                     makes a class below the chosen one, and opens its script
//     type int Count;                a line, for whoever has the keys
//     texture Bricks                 chooses one in its browser; "sound" does the same
//     add Torch 8 256 120            an actor of the chosen class, or a Light, at a place in two flat views
//     set LightRadius=32             types properties of the selected actors; * takes what is chosen in a browser
//     level Title=First              those of the level
//     view 400 256 128 1600          flat views show a place, and so much across
//     look 300 256 60, 528 256 60    the view with depth stands at a place and shows another one
//     click Top 0 0 0                a place of the level, in the view "Top", "Front", "Side" or "Depth"
//     menu Depth Torch               a right click, here on an actor
//     drag Front 0 0 0, 0 0 128
//     corner 128 128, 128 64         drags one in the shape editor
//     is MAP BRUSHES 3               what the engine answers
//     has Torch.LightRadius 20       an actor's property
//     picture Hall                   something to remember
//     play                           starts the game with the level, and ends it once it is there

#include <QImage>

#include "KvEditorWindowsTest.h"

class FBuilderGuide : public FEditorWindowsTest
{
public:
    FBuilderGuide();
    using FEditorWindowsTest::Run;
    using FEditorWindowsTest::Scratch;

    // Ends with the first failure.
    void Follow(std::istream& Text);
    std::function<void(const QImage& Picture)> OnPicture;
    std::filesystem::path Played; // the map that the game got

private:
    void TestBody() override {}

    // Deeds
    struct FDeed
    {
        const char* Name;
        void (FBuilderGuide::*Do)(std::istream& Words);
    };
    static const FDeed Deeds[];
    void Build(std::istream& Words);
    void Press(std::istream& Words);
    void Ask(std::istream& Words);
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
    void ShowFlat(std::istream& Words);
    void Look(std::istream& Words);
    void Click(std::istream& Words);
    void OpenMenu(std::istream& Words);
    void Drag(std::istream& Words);
    void DragCorner(std::istream& Words);
    void Expect(std::istream& Words);
    void ExpectValue(std::istream& Words);
    void TakePicture(std::istream& Words);
    void Play(std::istream& Words);
};
