#pragma once
// Builds a level in the editor's windows, with mouse and keys, as a text tells, a deed in each line:
//
//     build Stairs Steps=6 Width=96  makes a shape: the button whose tool tip begins so, with these settings
//     press Subtract                 another button of the bars
//     ask Add Mover                  a right click on one
//     choose Movers, Key 1           a row of the menu that is open, else of the active window's
//     key Ctrl+Z
//     size 700 600                   pulls at the active window's corner
//     answer 256                     what is typed into the next dialog, before its "OK"
//     save First.kvnr                "open" opens a map
//     class Pawn, Prowler            chooses one in the browser, below others
//     new Signal                     makes a class below the chosen one, and opens its script
//     type int Count;                a line, for whoever has the keys
//     texture Bricks
//     set LightRadius=32             types properties of the selected actors
//     view 400 256 128 1600          flat views show a place, and so much across
//     look 300 256 60, 528 256 60    the view with depth stands at a place and shows another one
//     click Top 0 0 0                a place of the level, in the view "Top", "Front", "Side" or "Depth"
//     menu Depth 256 256 0           a right click there
//     drag Front 0 0 0, 0 0 128
//     corner 128 128, 128 64         drags one in the shape editor
//     is MAP BRUSHES 3               what the engine answers
//     picture Hall                   something to remember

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
    void Choose(std::istream& Words);
    void Key(std::istream& Words);
    void Resize(std::istream& Words);
    void Answer(std::istream& Words);
    void Save(std::istream& Words);
    void Open(std::istream& Words);
    void ChooseClass(std::istream& Words);
    void MakeClass(std::istream& Words);
    void Type(std::istream& Words);
    void ChooseTexture(std::istream& Words);
    void SetProperties(std::istream& Words);
    void ShowFlat(std::istream& Words);
    void Look(std::istream& Words);
    void Click(std::istream& Words);
    void OpenMenu(std::istream& Words);
    void Drag(std::istream& Words);
    void DragCorner(std::istream& Words);
    void Expect(std::istream& Words);
    void TakePicture(std::istream& Words);
};
