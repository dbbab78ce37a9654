// Tests the input of keys and mouse, which must have the same effect at any frame rate.

#include "Input/KvInput.h"
#include "KvGameFixture.h"

TEST_F(FGameTest, AxisValuesDontDependOnTheFrameRate)
{
    Play(u"Entry",
         [&]
         {
             UInput* Input = Viewport->Input;
             Input->Bindings[IK_W] = TEXT("Axis aForward Speed=1.0");
             Input->Bindings[IK_MouseX] = TEXT("Axis aTurn Speed=2.0");
             Input->ResetInput();
             const FLOAT& Forward = Viewport->Actor->aForward;
             const FLOAT& Turn = Viewport->Actor->aTurn;

             EXPECT_TRUE(Input->PreProcess(IK_W, IST_Press));
             EXPECT_FALSE(Input->PreProcess(IK_W, IST_Press)); // a repeated press, as a held key sends it
             for (const FLOAT Rate : {30.f, 200.f})
             {
                 Input->ReadInput(-1, *GLog);
                 Input->ReadInput(1 / Rate, *GLog);
                 EXPECT_NEAR(Forward, 20, 0.001f) << Rate;
             }
             Input->PreProcess(IK_W, IST_Release);
             Input->ReadInput(-1, *GLog);
             Input->Process(*GLog, IK_MouseX, IST_Axis, 50);
             Input->ReadInput(0.1f, *GLog);
             EXPECT_NEAR(Turn, 200, 0.01f);
             EXPECT_EQ(Forward, 0);

             Input->Process(*GLog, IK_MouseX, IST_Axis, 50);
             Input->ReadInput(0, *GLog); // no time passes, as in a paused level
             EXPECT_EQ(Turn, 0);

             Input->Bindings[IK_W] = TEXT("Axis aForward Speed=0,5"); // typed with a decimal comma
             Input->PreProcess(IK_W, IST_Press);
             Input->ReadInput(0.1f, *GLog);
             EXPECT_NEAR(Forward, 10, 0.001f);
         });
}

// A server's package may mark any variable as an input variable, even an object reference. ResetInput must
// not change references.
TEST_F(FGameTest, ResetInputLeavesReferencesWhole)
{
    Play(u"Entry",
         [&]
         {
             APlayerPawn* Player = Viewport->Actor;
             FindField(Player->GetClass(), TEXT("ViewTarget"))->PropertyFlags |= PROP_Input;
             Player->ViewTarget = Player;
             Viewport->Input->ResetInput();
             EXPECT_EQ(Player->ViewTarget, Player);
             Player->ViewTarget = nullptr;
         });
}

// In Spanish, S answers "yes" when the menu asks whether to leave the game. The same key walks back.
TEST_F(FGameTest, AKeyThatAnswersAQuestionIsReleased)
{
    Play(u"Wyldmoor",
         [&]
         {
             GConfig->SetString(TEXT("General"), TEXT("Yes"), TEXT("S\u00ED"), TEXT("Core.int"));
             GConfig->Cancel(TEXT("Core.int"));
             const auto Send = [&](EInputKey Key, EInputAction Action = IST_Press)
             { Game->InputEvent(Viewport, Key, Action); };
             Viewport->Input->Bindings[IK_S] = TEXT("Axis aForward Speed=-1");
             Send(IK_S);
             Send(IK_Escape);
             Send(IK_S, IST_Release);
             Send(IK_N);
             Viewport->Input->ReadInput(-1, *GLog);
             Viewport->Input->ReadInput(0.1f, *GLog);
             EXPECT_EQ(Viewport->Actor->aForward, 0);

             Send(IK_Escape, IST_Release);
             Send(IK_Escape);
             Send(IK_S);
             EXPECT_TRUE(GIsRequestingExit);
         });
}

// F10 has the code of the small letter y. It ended the game when the menu asked whether to leave it.
TEST_F(FGameTest, OnlyItsLetterAnswersAQuestion)
{
    Play(u"Wyldmoor",
         [&]
         {
             Game->InputEvent(Viewport, IK_Escape, IST_Press);
             Game->InputEvent(Viewport, IK_F10, IST_Press);
             EXPECT_FALSE(GIsRequestingExit);
             Game->InputEvent(Viewport, IK_Y, IST_Press);
             EXPECT_TRUE(GIsRequestingExit);
         });
}

// Somebody who has pressed Delete by mistake must learn how to play on, even if he presses Escape or saves first.
TEST_F(FGameTest, AFrozenGameTellsHowToPlayOn)
{
    Play(u"Wyldmoor",
         [&]
         {
             const auto IsTold = [&](EInputKey Key)
             {
                 Game->InputEvent(Viewport, Key, IST_Press);
                 TickUnseen(30);
                 const APlayerPawn* Hero = Viewport->Actor;
                 return Hero->ProgressExpiry >= Hero->Level->LevelSeconds &&
                        Hero->ProgressLines[0].InStr(TEXT("Delete")) >= 0;
             };
             EXPECT_TRUE(IsTold(IK_Delete));
             EXPECT_TRUE(IsTold(IK_Escape));
             EXPECT_TRUE(IsTold(IK_Escape));
             Game->SetProgress(TEXT("The game is saved."), TEXT(""), 0.05f);
             EXPECT_TRUE(IsTold(IK_Escape));
             EXPECT_FALSE(IsTold(IK_Delete));
         });
}

TEST_F(FGameTest, AFrozenGameTellsThatItIsConnecting)
{
    Play(u"Entry",
         [&]
         {
             Game->InputEvent(Viewport, IK_Delete, IST_Press);
             Viewport->Exec(TEXT("open 127.0.0.1"));
             Tick(4);
             EXPECT_TRUE(Game->GPendingLevel);
             EXPECT_EQ(Viewport->Actor->ProgressLines[0],
                       LocalizeProgress(TEXT("ConnectingText"), TEXT("Engine")));
         });
}

// The keyboard repeats a key that is held.
TEST_F(FGameTest, AHeldKeyDeletesTextButOpensTheMenuOnce)
{
    Play(u"Wyldmoor",
         [&]
         {
             const auto Hold = [&](EInputKey Key)
             {
                 for (const EInputAction Action : {IST_Press, IST_Hold, IST_Hold, IST_Release})
                     Game->InputEvent(Viewport, Key, Action);
             };
             Hold(IK_Escape);
             EXPECT_TRUE(Viewport->Actor->bMenuShown);
             Hold(IK_Escape);
             EXPECT_FALSE(Viewport->Actor->bMenuShown);

             Hold(IK_Backquote);
             for (const char Character : {'o', 'p', 'e', 'n'})
                 Game->Key(Viewport, EInputKey(Character));
             Hold(IK_Backspace);
             EXPECT_EQ(Field<FString>(Viewport->Console, TEXT("TypedText")), TEXT("o"));
             Hold(IK_Escape);
             EXPECT_EQ(Field<FString>(Viewport->Console, TEXT("TypedText")), TEXT(""));
         });
}
