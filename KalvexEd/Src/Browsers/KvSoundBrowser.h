#pragma once
// The browser of sounds: plays, imports, exports and deletes sounds.

#include "KvPackageBrowser.h"

class WBrowserSound : public WPackageBrowser
{
    KV_WINDOW_CLASS(WBrowserSound, "Window")
public:
    explicit WBrowserSound(WWindow* InOwner);

    void OnCreate() override;
    void PositionChildControls() override;
    FString GetCurrentPathName() override;

    // Functions that run the sound browser's commands
    void OnImport();
    void OnExport();
    void OnDelete();
    void OnPlay();
    void OnStop();

private:
    void RefreshList() override;
    void OnListSoundsSelChange();
    FString GetSound(); // "Group.Name" of the selected sound, or empty

    WListBox SoundList;
    WLabel DetailsLabel, FileTypeLabel;
};
