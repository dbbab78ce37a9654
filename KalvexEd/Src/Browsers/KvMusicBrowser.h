#pragma once
// The browser of music. A song is either the only object of a package with the same name, or a plain music
// file of the game.

#include "KvBrowser.h"

class WBrowserMusic : public WBrowser
{
    KV_WINDOW_CLASS(WBrowserMusic, "Window")
public:
    explicit WBrowserMusic(WWindow* InOwner);

    void OnCreate() override;
    void PositionChildControls() override;
    void RefreshAll() override;
    FString GetCurrentPathName() override { return MusicList.GetString(MusicList.GetCurrent()); }
    FString GetPackage() override { return GetCurrentPathName(); }

    // Functions that run the music browser's commands
    void OnImport();
    void OnExport();
    void OnPlay();
    void OnStop();

private:
    WListBox MusicList;
};
