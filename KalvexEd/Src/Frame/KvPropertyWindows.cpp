// The property windows of selected actors and of the level, and the editor's preferences.

#include <algorithm>
#include "KvEditorFrame.h"
#include "KvEditorReports.h"
#include "KvFrameCommands.h"
#include "Main/KvCommandIds.h"

// Sets the property window's default position, which covers no menu, unless the user's own position is saved.
static void ChooseInitialPosition(const TCHAR* Name)
{
    INT X;
    if (GConfig->GetInt(Name, TEXT("X"), X))
        return;
    constexpr INT Width = 400, Margin = 20, Top = 110;
    const FWindowRect Frame = GEditorFrame->GetWindowRect();
    GConfig->SetInt(Name, TEXT("X"), Frame.X + Frame.XL - Width - Margin);
    GConfig->SetInt(Name, TEXT("Y"), Frame.Y + Top);
}

// Returns a property window, and creates it if it doesn't exist yet. The parameter Window is the pointer in
// the editor engine (GEditor) that stores this window. A new window notifies the editor engine when the user
// edits a value.
static WObjectProperties& Open(WObjectProperties*& Window, const TCHAR* Name, const TCHAR* Title)
{
    if (!Window)
    {
        ChooseInitialPosition(Name);
        Window = new WObjectProperties(Name, 1, Title, nullptr, 1);
        Window->OpenWindow(GEditorFrame->hWnd);
        Window->SetNotifyHook(GEditor);
    }
    return *Window;
}

static void FillActorProperties()
{
    if (!GEditor->ActorPropertiesWindow)
        return;
    TArray<UObject*> Selected;
    if (GEditor->EditLevel)
        for (AActor* Actor : GetSelection(GEditor->EditLevel).Actors)
            Selected.AddItem(Actor);
    GEditor->ActorPropertiesWindow->Root.SetObjects(Selected.GetData(), Selected.Num());
}

static void FillLevelProperties()
{
    if (!GEditor->LevelPropertiesWindow)
        return;
    UObject* Info = GEditor->EditLevel ? GEditor->EditLevel->Actors(0) : nullptr;
    GEditor->LevelPropertiesWindow->Root.SetObjects(&Info, Info ? 1 : 0);
}

static void ShowActorProperties()
{
    WObjectProperties& Window = Open(GEditor->ActorPropertiesWindow, TEXT("ActorProperties"), TEXT(""));
    GEditor->Windows->RefreshProperties();
    ShowInFront(Window);
}

static void ShowLevelProperties(INT)
{
    WObjectProperties& Window =
        Open(GEditor->LevelPropertiesWindow, TEXT("LevelProperties"), TEXT("Level Properties"));
    FillLevelProperties();
    ShowInFront(Window);
}

static void ShowPreferences(INT)
{
    WConfigProperties*& Window = GEditorFrame->Preferences;
    if (!Window)
    {
        ChooseInitialPosition(TEXT("Preferences"));
        Window = new WConfigProperties(TEXT("Preferences"),
                                       LocalizeGeneral("AdvancedOptionsTitle", TEXT("Window")));
        Window->OpenWindow(GEditorFrame->hWnd);
        Window->SetNotifyHook(GEditorFrame);
    }
    Window->ForceRefresh();
    ShowInFront(*Window);
}

static class FPropertyListener : public FEditorListener
{
public:
    void ShowActorProperties() override { ::ShowActorProperties(); }
    void RefreshProperties() override
    {
        FillActorProperties();
        FillLevelProperties();
    }
    void ForgetLevel() override
    {
        for (WObjectProperties* Window : {GEditor->ActorPropertiesWindow, GEditor->LevelPropertiesWindow})
            if (Window)
                Window->Root.SetObjects(nullptr, 0);
    }
    void ForgetObject(UObject* Object) override
    {
        for (WObjectProperties* Window : {GEditor->ActorPropertiesWindow, GEditor->LevelPropertiesWindow})
            if (Window && std::ranges::count(Window->Root._Objects, Object))
                Window->Root.SetObjects(nullptr, 0);
    }
} Listener;

static constexpr FFrameAction Actions[] = {
    {CMD_ShowLevelProperties, ShowLevelProperties},
    {CMD_ShowPreferences, ShowPreferences},
    {CMD_LevelPropertiesHere, ShowLevelProperties},
};
static const FFrameTables Tables({}, Actions);
