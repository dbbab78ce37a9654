#pragma once
// The browser of textures: a sheet of pictures, where a click chooses the texture for walls.

#include "Main/KvEngineViews.h"
#include "KvPackageBrowser.h"
#include "KvTextureDialogs.h"

class WBrowserTexture : public WPackageBrowser
{
    KV_WINDOW_CLASS(WBrowserTexture, "Window")
public:
    explicit WBrowserTexture(WWindow* InOwner);

    void OnCreate() override;
    void OnDestroy() override;
    void OnCommand(INT Command) override;
    void PositionChildControls() override;
    void UpdateMenu() override;
    void SetCaption(const TCHAR* Tail = TEXT("")) override; // always names the current texture

    void NoteTexture(); // another one is the current one, or the sheet has been scrolled

    // Commands
    void OnNew();
    void OnSave();
    void OnImport();
    void OnExport();
    void OnProperties();
    void OnRename();
    void OnDelete();
    void OnPreviousGroup() { StepGroup(-1); }
    void OnNextGroup() { StepGroup(1); }

private:
    void RefreshList() override;
    void ClearFilterThatHides(const FString& Name); // so that a new texture is seen
    void RefreshScrollBar();
    void OnVScroll();

    FInnerView View;
    WLabel FilterLabel;
    WEdit FilterEdit;
    WVScrollBar ScrollBar;
    std::vector<std::unique_ptr<WDlgTexProp>> PropertyDialogs;
    INT Zoom = 128; // size of the pictures in pixels, or 1000 and percents of their own
    INT ScrollPos = 0;
};
