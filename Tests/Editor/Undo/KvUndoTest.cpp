// Undo and redo of all kinds of changes to a level.

#include "KvEditorChanges.h"
#include "KvMapText.h"

class FUndoTest : public FEditorTest
{
protected:
    FUndoTest()
    {
        WriteFile("Lamp.t3d", GLampText);
        for (FObjectCursor It(UTexture::StaticClass()); It; ++It)
            Editor->CurrentTexture = static_cast<UTexture*>(*It); // the texture that commands put on surfaces
    }

    void UndoAll()
    {
        while (Editor->UndoTracker->CanUndo())
            Run(TEXT("TRANSACTION UNDO"));
    }
    static void Collect() { UObject::CollectGarbage(RF_Native | RF_KeepUnref); }
};

TEST_F(FUndoTest, BringsBackEveryValue)
{
    for (const FString Row : GEditorChanges)
    {
        SCOPED_TRACE(appToUtf8(*Row));
        FString Prepare, Change;
        if (Row.Split(TEXT("; "), &Prepare, &Change, 1))
            Run(*Prepare);
        else
            Change = Row;
        const DWORD Before = GetLevelChecksum(Editor->EditLevel);
        const UBOOL WasChanged = Editor->UndoTracker->IsChanged();
        Run(*Change);
        const DWORD After = GetLevelChecksum(Editor->EditLevel);
        EXPECT_NE(After, Before);
        for (INT Round = 0; Round < 2; Round++)
        {
            Run(TEXT("TRANSACTION UNDO"));
            Collect();
            EXPECT_EQ(GetLevelChecksum(Editor->EditLevel), Before);
            EXPECT_EQ(Editor->UndoTracker->IsChanged(), WasChanged);
            Run(TEXT("TRANSACTION REDO"));
            Collect();
            EXPECT_EQ(GetLevelChecksum(Editor->EditLevel), After);
        }
        UndoAll();
    }
}

// Executes 500 random commands and undoes them all. Some of the commands find nothing to change.
TEST_F(FUndoTest, GoesBackThroughFiveHundredChanges)
{
    constexpr INT MaxActors = 60;
    const auto Anywhere = [] { return FVector(appFrand(-500, 500), appFrand(-500, 500), appFrand(0, 250)); };
    appSRand(1);
    const DWORD Start = GetLevelChecksum(Editor->EditLevel);
    for (INT i = 0; i < 500; i++)
    {
        const FVector Corner = Anywhere();
        SetBox(Corner, Corner + FVector(appFrand(8, 200), appFrand(8, 200), appFrand(8, 200)));
        Editor->ClickLocation = Anywhere();
        FString Rest = Editor->EditLevel->Actors.Num() > MaxActors
                           ? TEXT("ACTOR SELECT ALL; ACTOR DELETE")
                           : GEditorChanges[appRand() % std::size(GEditorChanges)],
                Command;
        while (Rest.Len())
        {
            if (!Rest.Split(TEXT("; "), &Command, &Rest))
                Command = std::exchange(Rest, FString());
            Editor->Exec(*InFolder(*Command));
        }
    }
    const DWORD End = GetLevelChecksum(Editor->EditLevel);
    UndoAll();
    EXPECT_EQ(GetLevelChecksum(Editor->EditLevel), Start);
    Collect();
    while (Editor->UndoTracker->CanRedo())
        Run(TEXT("TRANSACTION REDO"));
    EXPECT_EQ(GetLevelChecksum(Editor->EditLevel), End);
    const FString Map = ExportMap(Editor->EditLevel);
    Run(TEXT("MAP SAVE FILE=@Random.kvnr; MAP LOAD FILE=@Random.kvnr"));
    EXPECT_EQ(ExportMap(Editor->EditLevel), Map);
}

TEST_F(FUndoTest, AChangeIsWholeOrNothing)
{
    Run(TEXT("ACTOR SELECT ALL"));
    const DWORD Before = GetLevelChecksum(Editor->EditLevel);
    const auto Fail = [&]
    {
        Run(TEXT("ACTOR DELETE"));
        appThrowf(TEXT("the disk is full"));
    };
    EXPECT_THROW(Editor->ChangeLevel(TEXT("Fails"), Fail), const TCHAR*) << "the user must read why";
    EXPECT_EQ(GetLevelChecksum(Editor->EditLevel), Before);
    EXPECT_FALSE(Editor->UndoTracker->CanUndo());
}

// The level must count as changed whenever it differs from its file. This is also the case if the user saves
// it and then undoes a change, even if no other change is left to undo.
TEST_F(FUndoTest, ChangedMeansOtherThanTheFile)
{
    Run(TEXT("BRUSH SUBTRACT"));
    EXPECT_TRUE(Editor->UndoTracker->IsChanged());
    Run(TEXT("MAP SAVE FILE=@Map.kvnr"));
    EXPECT_FALSE(Editor->UndoTracker->IsChanged());
    Run(TEXT("ACTOR SELECT ALL"));
    EXPECT_FALSE(Editor->UndoTracker->IsChanged());
    Run(TEXT("TRANSACTION UNDO"));
    EXPECT_FALSE(Editor->UndoTracker->CanUndo());
    EXPECT_TRUE(Editor->UndoTracker->IsChanged());
    Run(TEXT("TRANSACTION REDO"));
    EXPECT_FALSE(Editor->UndoTracker->IsChanged());
    // Undoes the saved change, and makes another one instead. The undo history is now as long as when the map
    // was saved, but the map must still count as changed.
    Run(TEXT("TRANSACTION UNDO; BRUSH SUBTRACT"));
    EXPECT_TRUE(Editor->UndoTracker->IsChanged());
    // After each undo, the editor checks whether the light maps still fit the level, and lights the level
    // again if they don't. Here the surface flag 512 (PF_AutoUPan) was changed before the map was saved. This
    // flag doesn't affect the light. So undoing a later step must not light the level again, because this
    // would mark the saved map as changed.
    Run(TEXT("BRUSH ADD FLAGS=512; POLY SELECT ALL; POLY SET SETFLAGS=0 CLEARFLAGS=512; "
             "MAP SAVE FILE=@Map.kvnr; ACTOR ADD CLASS=PathNode; TRANSACTION UNDO"));
    EXPECT_FALSE(Editor->UndoTracker->IsChanged());
}

// No reference leads to a deleted actor. Undo restores the actor and all references to it.
TEST_F(FUndoTest, BringsBackTheFriendsOfADeletedActor)
{
    UClass* Class = MakeClass(TEXT("class Friend expands Light; Actor Other;"));
    AActor* Friends[3];
    for (AActor*& Friend : Friends)
    {
        Editor->ClickLocation = FVector(-200, 0, 100);
        Run(TEXT("ACTOR ADD CLASS=Friend"));
        Friend = Editor->EditLevel->Actors.Last();
    }
    Run(TEXT("ACTOR ADD CLASS=ZoneInfo"));
    AActor* Zone = Editor->EditLevel->Actors.Last();
    const auto Other = [&](AActor* Actor) -> AActor*& { return Field<AActor*>(Actor, TEXT("Other")); };
    ASSERT_TRUE(Friends[0]->IsA(Class));
    Other(Friends[0]) = Friends[1];
    Friends[2]->SetOwner(Friends[1]);
    Friends[1]->SetBase(Friends[0], 0);
    Run(TEXT("MAP REBUILD"));
    Friends[2]->Region = Editor->EditLevel->Model->PointRegion(static_cast<AZoneInfo*>(Zone), Zone->Location);

    for (const std::vector<AActor*>& Chosen :
         {std::vector<AActor*>{Friends[1]}, {Zone}, {Friends[0], Friends[1], Zone}})
    {
        Run(TEXT("SELECT NONE"));
        for (AActor* Actor : Chosen)
            Actor->bSelected = 1;
        const DWORD Before = GetLevelChecksum(Editor->EditLevel);
        Run(TEXT("ACTOR DELETE"));
        EXPECT_FALSE(Other(Friends[0]) && Chosen[0] == Friends[1]);
        const DWORD After = GetLevelChecksum(Editor->EditLevel);
        for (INT Round = 0; Round < 2; Round++)
        {
            Collect();
            Run(TEXT("TRANSACTION UNDO"));
            EXPECT_EQ(GetLevelChecksum(Editor->EditLevel), Before);
            EXPECT_EQ(Friends[2]->Owner, Friends[1]);
            Run(TEXT("TRANSACTION REDO"));
            EXPECT_EQ(GetLevelChecksum(Editor->EditLevel), After);
        }
        Run(TEXT("TRANSACTION UNDO"));
    }
}

// Selecting actors isn't an undo step of its own. But each step stores the selection, so undo and redo also
// restore which actors were selected.
TEST_F(FUndoTest, SelectsWhatItChangedAgain)
{
    Run(TEXT("ACTOR SELECT OFCLASS CLASS=PathNode; ACTOR DELETE; ACTOR SELECT OFCLASS CLASS=Light"));
    EXPECT_TRUE(Editor->UndoTracker->CanUndo());
    Run(TEXT("TRANSACTION UNDO"));
    EXPECT_EQ(GetSelection(Editor->EditLevel).Actors.Num(), 2);
    Run(TEXT("SELECT NONE; TRANSACTION REDO"));
    EXPECT_EQ(GetSelection(Editor->EditLevel).Actors.Num(), 0);
}

// An amendment is work that the user hasn't asked for, such as lighting a map that is saved. It belongs to the step before
// it, unless a later step can be redone, which began without the amendment.
TEST_F(FUndoTest, AmendmentsAreNoSteps)
{
    AActor* const Light = FindObject<AActor>(Editor->EditLevel->GetOuter(), TEXT("Light0"));
    const auto Change = [&](const TCHAR* Step, BYTE Hue)
    {
        FUndoStep Change(Editor->UndoTracker, Step);
        Light->Modify();
        Light->LightHue = Hue;
        Change.Keep();
    };
    const auto Restore = [&](const TCHAR* Command)
    {
        Run(*(FString(TEXT("TRANSACTION ")) + Command));
        return INT(Light->LightHue);
    };
    Change(TEXT("First"), 1);
    Change(TEXT("Second"), 2);
    Change(nullptr, 20);
    EXPECT_EQ(Restore(TEXT("UNDO")), 1);
    EXPECT_EQ(Restore(TEXT("REDO")), 20);

    EXPECT_EQ(Restore(TEXT("UNDO")), 1);
    Change(nullptr, 10);
    EXPECT_EQ(Restore(TEXT("UNDO")), 0);
    EXPECT_EQ(Restore(TEXT("REDO")), 1);
    EXPECT_EQ(Restore(TEXT("REDO")), 20);

    Change(nullptr, 30);
    Change(TEXT("Third"), 3);
    EXPECT_EQ(Restore(TEXT("UNDO")), 30);
    EXPECT_EQ(Restore(TEXT("UNDO")), 1);
}
