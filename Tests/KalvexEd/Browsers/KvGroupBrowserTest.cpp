// Tests groups of actors: creating, renaming and hiding them, and undo.

#include <gmock/gmock.h>
#include "Browsers/KvBrowserMaster.h"
#include "Browsers/KvGroupBrowser.h"
#include "Frame/KvBrowserCommands.h"
#include "Frame/KvEditorFrame.h"
#include "Frame/KvFrameCommands.h"
#include "Frame/KvMapFiles.h"
#include "KvEditorWindowsTest.h"
#include "Main/KvCommandIds.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;

class FGroupBrowserTest : public FEditorWindowsTest
{
protected:
    static ULevel& GetLevel() { return *GEditor->EditLevel; }

    static void AddLights(INT Count)
    {
        for (INT i = 0; i < Count; i++)
            GEditor->Exec(TEXT("ACTOR ADD CLASS=Light"), *GLog);
    }
    static std::vector<AActor*> GetLights()
    {
        std::vector<AActor*> Result;
        for (AActor* Actor : GetLevel().Actors)
            if (Actor && Actor->IsA(ALight::StaticClass()))
                Result.push_back(Actor);
        return Result;
    }
    static void Select(std::initializer_list<INT> Lights)
    {
        GEditor->DeselectAll();
        for (const INT i : Lights)
            GetLights()[i]->bSelected = 1;
    }
    // Returns a digit for each light: "1" if the light is hidden, "0" if it is visible.
    static std::string GetHidden()
    {
        std::string Result;
        for (const AActor* Light : GetLights())
            Result += Light->bHiddenInEditor ? '1' : '0';
        return Result;
    }
    static INT CountSelected() { return appAtoi(*AskEditor(TEXT("ACTOR"), TEXT("NUMSELECTED"))); }
    static std::string GetGroup(INT Light) { return appToUtf8(*GetLights()[Light]->GroupName); }

    // Chooses the command, then types the name into its dialog and presses OK.
    static void Name(INT Command, const char* Name)
    {
        FUser::InNextDialog(
            [=](const FUser& User)
            {
                User.Type(ID_NameEdit, Name);
                User.PressText("OK");
            });
        FUser(*GBrowserGroup).Choose(Command);
        Tick();
    }
};

TEST_F(FGroupBrowserTest, GroupsHideTheirActorsAndNoOthers)
{
    Run(
        []
        {
            AddLights(5);
            ShowBrowser(BROWSER_Group);
            GBrowserGroup->RefreshAll();
            const FUser User(*GBrowserGroup);
            EXPECT_EQ(GetHidden(), "00000");
            EXPECT_THAT(User.GetList(ID_ActorGroups), ElementsAre("None"));
            const INT First = GEditor->UndoTracker->GetState();

            Select({0, 1, 2});
            Name(CMD_GroupNew, "Lamps");
            Name(CMD_GroupNew, "Traps");
            EXPECT_EQ(GetGroup(0), "None,Lamps,Traps");
            // Groups can also be typed among an actor's properties.
            GetLights()[2]->GroupName = FName(TEXT("None, Lamps, Traps"));
            GBrowserGroup->RefreshAll();
            EXPECT_THAT(User.GetList(ID_ActorGroups), ElementsAre("None", "Lamps", "Traps"));
            User.ClickRow(ID_ActorGroups, "Lamps");
            Name(CMD_GroupRename, "Lights");
            EXPECT_EQ(GetGroup(1), "None,Lights,Traps");
            User.ClickMark(ID_ActorGroups, "Lights");
            Tick();
            EXPECT_EQ(GetHidden(), "11100");
            // Hidden actors aren't selected, because the user would move or delete them without seeing it.
            EXPECT_EQ(CountSelected(), 0);
            User.ClickRow(ID_ActorGroups, "Lights");
            User.Choose(CMD_GroupSelectActors);
            EXPECT_EQ(CountSelected(), 0);

            // A new group with the name of a hidden one shows this group, so the selected actors don't vanish.
            Select({3});
            Name(CMD_GroupNew, "Lights");
            EXPECT_EQ(GetHidden(), "00000");
            EXPECT_EQ(GetGroup(3), "None,Lights");
            GEditor->UndoTracker->Undo();
            EXPECT_EQ(GetHidden(), "11100");

            // An actor that is added to a hidden group is hidden, too. Refreshing the browser doesn't show
            // actors that were hidden individually.
            Select({3});
            User.ClickRow(ID_ActorGroups, "Lights");
            User.Choose(CMD_GroupAddActors);
            Select({4});
            GEditor->Exec(TEXT("ACTOR HIDE SELECTED"), *GLog);
            const INT State = GEditor->UndoTracker->GetState();
            GBrowserMaster->RefreshAll();
            EXPECT_EQ(GEditor->UndoTracker->GetState(), State);
            EXPECT_EQ(GetHidden(), "11111");

            // Renaming a group to the name of another one merges both groups.
            User.ClickRow(ID_ActorGroups, "Traps");
            Name(CMD_GroupRename, "Lights");
            EXPECT_EQ(GetGroup(0), "None,Lights");
            User.ClickRow(ID_ActorGroups, "Lights");
            User.Choose(CMD_GroupDelete);
            EXPECT_EQ(GetHidden(), "00001");
            EXPECT_EQ(GetGroup(0), "None");

            // The names of an actor's groups have at most 127 letters together. If a new group doesn't fit, the
            // actors before this one join it nevertheless.
            GetLights()[1]->GroupName = FName(*FString(std::u16string(125, 'x').c_str()));
            Select({0, 1, 2});
            FUser::InNextDialog(
                [](const FUser& User)
                {
                    FUser::InNextDialog([](const FUser& Message) { Message.PressText("OK"); });
                    User.PressText("OK");
                });
            User.Choose(CMD_GroupNew);
            EXPECT_EQ(GetGroup(0), "None,Group1");
            EXPECT_EQ(GetGroup(2), "None");

            while (GEditor->UndoTracker->GetState() != First)
                ASSERT_TRUE(GEditor->UndoTracker->Undo());
            EXPECT_EQ(GetHidden(), "00000");
            EXPECT_EQ(GetLevel().GetLevelInfo()->VisibleGroups, TEXT(""));
            EXPECT_EQ(GetGroup(0), "None");
        });
}

// The lamps stay hidden through undo and redo, saving and loading, and no other actor of the map is hidden.
TEST_F(FGroupBrowserTest, ThreeLampsOfAMapStayHidden)
{
    const auto GetHidden = []
    {
        std::vector<std::string> Names;
        for (const AActor* Actor : GetLevel().Actors)
            if (Actor && Actor->bHiddenInEditor && !Actor->GetClass()->GetDefaultActor()->bHiddenInEditor &&
                Actor != GetLevel().Brush())
                Names.push_back(appToUtf8(Actor->GetName()));
        return Names;
    };
    const auto Load = [](const TCHAR* File)
    {
        ASSERT_TRUE(OpenMap(File));
        Tick();
    };
    Run(
        [&]
        {
            Load(TEXT("..\\Maps\\Wyldmoor.kvnr"));
            ShowBrowser(BROWSER_Group);
            const FUser User(*GBrowserGroup);
            EXPECT_THAT(GetHidden(), IsEmpty());
            const INT First = GEditor->UndoTracker->GetState();
            std::vector<std::string> Lamps;
            for (const INT i : {1, 4, 6})
                Lamps.push_back(appToUtf8(GetLights()[i]->GetName()));
            Select({1, 4, 6});
            Name(CMD_GroupNew, "Lamps");
            User.ClickRow(ID_ActorGroups, "Lamps");
            Name(CMD_GroupRename, "Lights");
            User.ClickMark(ID_ActorGroups, "Lights");
            GEditor->Exec(TEXT("OBJ LOAD FILE=VSounds"), *GLog);
            GBrowserMaster->RefreshAll();
            EXPECT_EQ(GetHidden(), Lamps);

            // Undo must also update the check marks in the list of groups. Otherwise the next click on a
            // check mark would bring back the undone state.
            while (GEditor->UndoTracker->GetState() != First)
                User.Key("Ctrl+Z");
            EXPECT_THAT(GetHidden(), IsEmpty());
            EXPECT_THAT(User.GetList(ID_ActorGroups), Not(Contains("Lights")));
            while (GEditor->UndoTracker->CanRedo())
                User.Key("Ctrl+Y");
            EXPECT_THAT(User.GetList(ID_ActorGroups), Contains("Lights"));
            EXPECT_EQ(GetHidden(), Lamps);
            const FString Map = appFromHostPath(Scratch / "Map.kvnr");
            GEditor->Exec(*FString::Printf(TEXT("MAP SAVE FILE=\"%s\""), *Map), *GLog);
            GEditor->Exec(TEXT("MAP NEW"), *GLog);
            Load(*Map);
            EXPECT_EQ(GetHidden(), Lamps);
            EXPECT_THAT(User.GetList(ID_ActorGroups), Contains("Lights"));
        });
}
