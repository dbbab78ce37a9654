// Tests what the canvas draws, and how much of the screen the console leaves to the picture of the level.

#include "KvGameFixture.h"
#include "Texture/KvFont.h"
#include "View/KvCanvas.h"
#include "View/KvConsole.h"
#include "View/KvRender.h"

namespace
{
// FindPicture fills it in and the tests compare it. The default operator== compares all four
// edges, so two areas are equal only if they match to the pixel.
struct FArea
{
    INT Left, Top, Right, Bottom; // an area of the screen; Right and Bottom are exclusive
    bool operator==(const FArea&) const = default;
};
// Google Test finds this operator through the namespace of FArea, so it has to stay beside the
// struct. A failed comparison then prints, for example, 32,24 to 608,456.
std::ostream& operator<<(std::ostream& Out, const FArea& Area)
{
    return Out << Area.Left << "," << Area.Top << " to " << Area.Right << "," << Area.Bottom;
}

// Black stands for "nothing drawn" here. The tests draw a frame, read the screen back, and look
// only at where the other pixels are or how many there are.
class FCanvasTest : public FGameTest
{
protected:
    INT CountPixels(INT Left = 0) // returns the number of pixels from this column on that aren't black
    {
        TArray<FColor> Pixels;
        // ReadPixels gets a bare pointer, so the array must have its full size before the call.
        Pixels.AddZeroed(Viewport->SizeX * Viewport->SizeY);
        Viewport->RenDev->ReadPixels(Pixels.GetData());
        INT Count = 0;
        // The pixels are stored row by row, so the remainder is the column: on a screen 640 wide,
        // pixel 1290 is in column 10 of row 2.
        for (INT i = 0; i < Pixels.Num(); i++)
            Count += i % Viewport->SizeX >= Left && Pixels(i).R + Pixels(i).G + Pixels(i).B > 0;
        return Count;
    }
    // Returns the bounds of all pixels that aren't black.
    FArea FindPicture()
    {
        TArray<FColor> Pixels;
        Pixels.AddZeroed(Viewport->SizeX * Viewport->SizeY);
        Viewport->RenDev->ReadPixels(Pixels.GetData());
        // The bounds start inside out, so that the first pixel found replaces all four. If the
        // screen is black they stay that way, with Right and Bottom at 0.
        FArea Area = {Viewport->SizeX, Viewport->SizeY, 0, 0};
        // Right and Bottom lie one past the last pixel: a single pixel in column 5 of row 7 gives
        // 5,7 to 6,8.
        for (INT Y = 0; Y < Viewport->SizeY; Y++)
            for (INT X = 0; X < Viewport->SizeX; X++)
                if (const FColor& Color = Pixels(Y * Viewport->SizeX + X); Color.R + Color.G + Color.B > 0)
                    Area = {Min(Area.Left, X), Min(Area.Top, Y), Max(Area.Right, X + 1),
                            Max(Area.Bottom, Y + 1)};
        return Area;
    }
    // Clears the screen to black or another colour, and calls Draw to draw on it. Returns the smallest rectangle
    // that contains everything that was drawn on black.
    template<class T>
    FArea Show(T Draw, const FPlane& Background = FPlane(0, 0, 0, 0))
    {
        const FPlane Black(0, 0, 0, 0), Half(0.5f, 0.5f, 0.5f, 0.5f);
        Viewport->Lock(Half, Black, Background, LOCKR_ClearScreen);
        FSceneNode Frame;
        Frame.Viewport = Viewport;
        Frame.X = Viewport->SizeX;
        Frame.Y = Viewport->SizeY;
        UCanvas* Canvas = Viewport->Canvas;
        Canvas->Update(&Frame);
        Draw(Canvas);
        Viewport->Unlock(0);
        // Frame is a local variable, so the canvas must not keep a pointer to it after this
        // function.
        Canvas->SceneNode = nullptr;
        // On a background other than black, the untouched pixels count as drawn too. Callers that
        // pass one ignore this area and use CountPixels.
        return FindPicture();
    }
    FArea ShowMenu() // the menu that Escape opens
    {
        AHUD* Display = Viewport->Actor->HudDisplay;
        // ProcessEvent takes the address of the parameters. The script function has the canvas as
        // its only parameter, so the address of that pointer will do.
        return Show([&](UCanvas* Canvas)
                    { Display->ProcessEvent(Display->FindFunctionChecked(TEXT("DrawMenu")), &Canvas); });
    }
};
} // namespace

TEST_F(FCanvasTest, TheBorderLeavesTheWorldLessRoom)
{
    Play(u"Entry",
         [&]
         {
             // The expected area is in pixels, so the window needs a known size.
             Viewport->CloseWindow();
             Viewport->OpenWindow(0, 0, 640, 480, INDEX_NONE, INDEX_NONE);
             Viewport->Console->ViewBorder = 2;
             Game->Draw(Viewport);
             // The border takes 32 columns on each side and 24 rows at the top and bottom: 640 -
             // 32 = 608 and 480 - 24 = 456.
             EXPECT_EQ(FindPicture(), (FArea{32, 24, 608, 456}));
         });
}

TEST_F(FCanvasTest, TextsStandWhereTheyAreMeasured)
{
    Play(u"Entry",
         [&]
         {
             for (UFont* Font : {Viewport->Canvas->PresetFont1, Viewport->Canvas->PresetFont2,
                                 Viewport->Canvas->PresetFont3, Viewport->Canvas->PresetFont4})
             {
                 // A failed assertion leaves only this lambda, but that is enough to keep a null
                 // font out of the calls below.
                 ASSERT_TRUE(Font);
                 INT Width = 0, Height = 0, WrappedWidth = 0, WrappedHeight = 0;
                 const FArea Line = Show(
                     [&](UCanvas* Canvas)
                     {
                         // The first two values are the origin of the text area, the others its
                         // size. With the pen at 0,0, the text starts at 100,50 on the screen.
                         Canvas->SetClip(100, 50, 400, 300);
                         Canvas->WrappedStrLen(Font, Width, Height, TEXT("HHHH HHHH"));
                         Canvas->PenX = Canvas->PenY = 0;
                         Canvas->WrappedPrintText(Font, 0, TEXT("HHHH HHHH"));
                     });
                 EXPECT_GE(Line.Left, 100);
                 EXPECT_GE(Line.Top, 50);
                 EXPECT_LE(Line.Right, 100 + Width);
                 // The last letter may end in a few blank columns. If Width is 90, the text has to
                 // end between 183 and 190.
                 EXPECT_GT(Line.Right, 100 + Width - 8);
                 EXPECT_LE(Line.Bottom, 50 + Height);

                 // There is room for one word only: the second one wraps to the next line.
                 const FArea Lines = Show(
                     [&](UCanvas* Canvas)
                     {
                         // With letters and spaces 10 pixels wide, Width would be 90 and the clip
                         // 60: enough for a word of 40, but not for both.
                         Canvas->SetClip(100, 50, Width * 2 / 3, 300);
                         Canvas->WrappedStrLen(Font, WrappedWidth, WrappedHeight, TEXT("HHHH HHHH"));
                         Canvas->PenX = Canvas->PenY = 0;
                         Canvas->WrappedPrintText(Font, 0, TEXT("HHHH HHHH"));
                     });
                 EXPECT_EQ(WrappedHeight, 2 * Height);
                 EXPECT_EQ(Lines.Left, Line.Left);
                 EXPECT_LE(Lines.Right, 100 + Width * 2 / 3);
                 // The lowest row of pixels has to move down by exactly the measured height of one
                 // line.
                 EXPECT_EQ(Lines.Bottom - Line.Bottom, Height);
             }
         });
}

TEST_F(FCanvasTest, AMessageCanHaveSeveralLines)
{
    Play(u"Entry",
         [&]
         {
             UConsole* Console = Viewport->Console;
             Console->Serialize(TEXT("One\nTwo"), NAME_Play);
             // The line break splits the text into two entries, and the last part becomes the
             // newest.
             EXPECT_EQ(Console->Lines[Console->NewestLine - 1], TEXT("One"));
             EXPECT_EQ(Console->Lines[Console->NewestLine], TEXT("Two"));
         });
}

TEST_F(FCanvasTest, MessagesDontTakeOverTheFormatOfTheDisplay)
{
    Play(u"Entry",
         [&]
         {
             Viewport->Console->Serialize(TEXT("A message"), NAME_Play);
             const auto DrawMessage = [&](UBOOL IsAfterDisplay)
             {
                 return Show(
                     [&](UCanvas* Canvas)
                     {
                         // Leaves the canvas centred and in another font, as a display that was
                         // drawn earlier could. The console has to choose its own format.
                         if (IsAfterDisplay)
                         {
                             Canvas->bCenterText = 1;
                             Canvas->Font = Canvas->PresetFont4;
                         }
                         Viewport->Console->eventPostRender(Canvas);
                     });
             };
             const FArea Usual = DrawMessage(0);
             // Two black screens would be equal as well, so this makes sure that the message was
             // drawn at all.
             EXPECT_GT(Usual.Right, Usual.Left);
             EXPECT_EQ(DrawMessage(1), Usual);
         });
}

TEST_F(FCanvasTest, TheConsoleLeavesRoomForAnswers)
{
    Play(u"Entry",
         [&]
         {
             Game->SetProgress(TEXT("Connecting"), TEXT(""), 10);
             // Top is the highest row of anything the display draws, so the console has to stay
             // above all of it.
             const FArea Answer =
                 Show([&](UCanvas* Canvas) { Viewport->Actor->HudDisplay->eventPostRender(Canvas); });
             Game->InputEvent(Viewport, IK_Backquote, IST_Press);
             const FArea Console = Show([&](UCanvas* Canvas) { Viewport->Console->eventPostRender(Canvas); });
             // A console that draws nothing has its Bottom at 0 and would pass the next check.
             EXPECT_GT(Console.Bottom, 0);
             EXPECT_LE(Console.Bottom, Answer.Top);
         });
}

TEST_F(FCanvasTest, TextsCanBeReadOnWhite)
{
    Play(u"Wyldmoor",
         [&]
         {
             AHUD* Display = Viewport->Actor->HudDisplay;
             const auto CountBlack = [&](AHUD* Painter, const TCHAR* Function)
             {
                 Show([&](UCanvas* Canvas)
                      { Painter->ProcessEvent(Painter->FindFunctionChecked(Function), &Canvas); },
                      FPlane(1, 1, 1, 1));
                 // CountPixels leaves out only pure black, so the rest of the white screen is what
                 // was painted black.
                 return Viewport->SizeX * Viewport->SizeY - CountPixels();
             };
             EXPECT_GT(CountBlack(Display, TEXT("DrawMenu")), 1000);
             // The display may paint black without a message too. Only what the message adds to
             // this count matters.
             const INT Before = CountBlack(Display, TEXT("PostRender"));
             Game->SetProgress(TEXT("Connecting"), TEXT("Escape: cancel"), 10);
             EXPECT_GT(CountBlack(Display, TEXT("PostRender")), Before + 100);
         });
}

// In a narrow window, the lines of the menu are wrapped. They would hide each other's pixels if they
// overlapped.
TEST_F(FCanvasTest, WrappedLinesOfTheMenuDontOverlap)
{
    Play(u"Wyldmoor",
         [&]
         {
             Viewport->CloseWindow();
             Viewport->OpenWindow(0, 0, 640, 480, INDEX_NONE, INDEX_NONE);
             AHUD* Display = Viewport->Actor->HudDisplay;
             const auto DrawMenu = [&](INT Width)
             {
                 Show(
                     [&](UCanvas* Canvas)
                     {
                         // Only the clip gets narrower. The window stays 640 wide, so both counts
                         // cover the same screen.
                         Canvas->SetClip(0, 0, Width, 480);
                         Display->ProcessEvent(Display->FindFunctionChecked(TEXT("DrawMenu")), &Canvas);
                     });
                 return CountPixels();
             };
             const INT Pixels = DrawMenu(640);
             EXPECT_GT(Pixels, 1000);
             // Wrapping moves letters but doesn't change them, so the count stays the same unless
             // some are covered or cut off.
             EXPECT_EQ(DrawMenu(320), Pixels);
         });
}

// A player can return to his machine long after his server has ended. By then, the advice how to leave the entry level has
// disappeared, and only the menu still tells it.
TEST_F(FCanvasTest, TheMenuAlsoHasATaskInTheEntryLevel)
{
    Play(u"Wyldmoor",
         [&]
         {
             const FArea WithTask = ShowMenu();
             FString Error;
             Game->Browse(FURL(nullptr, TEXT("?failed"), TRAVEL_Absolute), nullptr, Error);
             // The comparison below means something only if the failed address has really led to
             // the entry level.
             ASSERT_EQ(Game->GLevel, Game->GEntry);
             EXPECT_GE(ShowMenu().Bottom, WithTask.Bottom);
         });
}

// The address can choose other rules than those of the map.
TEST_F(FCanvasTest, TheMenuShowsTheTaskOfTheGameThatRuns)
{
    Play(u"Wyldmoor?Game=VGame.Adventure",
         [&]
         {
             // The same map under rules without a task gives the height to compare with. A task
             // makes the menu reach further down.
             const FArea WithoutTask = ShowMenu();
             FString Error;
             Game->Browse(FURL(nullptr, TEXT("Wyldmoor?Game=VGame.BeaconQuest"), TRAVEL_Absolute), nullptr,
                          Error);
             EXPECT_GT(ShowMenu().Bottom, WithoutTask.Bottom);
             // Field returns a reference, so this empties the variable of the script object
             // itself. The menu has to find the task without the name of the class.
             Field<FString>(Field<UObject*>(Viewport->Actor, TEXT("GameReplicationInfo")),
                            TEXT("GameClass")) = TEXT("");
             EXPECT_GT(ShowMenu().Bottom, WithoutTask.Bottom); // as in a game that was saved earlier
         });
}

TEST_F(FCanvasTest, ItemsDontHideTheAmmunition)
{
    Play(u"Cellar",
         [&]
         {
             APawn* Hero = Viewport->Actor;
             AHUD* Display = Viewport->Actor->HudDisplay;
             const auto CountOnTheRight = [&]
             {
                 Show([&](UCanvas* Canvas) { Display->eventPostRender(Canvas); });
                 // Only the last 110 columns count, so items may appear elsewhere on the screen.
                 return CountPixels(Viewport->SizeX - 110);
             };
             const INT Pixels = CountOnTheRight();
             EXPECT_GT(Pixels, 100);
             UClass* Ember = UObject::StaticLoadClass(AActor::StaticClass(), nullptr, TEXT("VGame.Ember"));
             for (INT i = 0; i < 3; i++)
             {
                 AActor* Item = Game->GLevel->SpawnActor(Ember, NAME_None, nullptr, nullptr, Hero->Location);
                 // GiveTo is a script function with the new owner as its parameter, hence the
                 // address of the pointer.
                 Item->ProcessEvent(Item->FindFunctionChecked(TEXT("GiveTo")), &Hero);
             }
             // The count would drop if an item covered the ammunition, and would usually rise if
             // one were drawn beside it.
             EXPECT_EQ(CountOnTheRight(), Pixels);
         });
}
