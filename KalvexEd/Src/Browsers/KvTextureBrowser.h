#pragma once
// The browser of textures: shows thumbnails. A click makes a texture the current one, which is applied to
// surfaces.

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
    void SetCaption() override; // the caption ends with the name and size of the current texture

    void OnTextureChange(); // call this after the current texture or the scroll position has changed

    // Functions that run the texture browser's commands
    void OnNew();
    void OnImport();
    void OnExport();
    void OnProperties();
    void OnRename();
    void OnDelete();
    void OnPreviousGroup() { StepGroup(-1); }
    void OnNextGroup() { StepGroup(1); }

private:
    void RefreshList() override;
    // Clears the name filter if it would hide this new texture.
    void ClearFilterThatHides(const FString& Name);
    void RefreshScrollBar();
    void OnVScroll();

    FEmbeddedViewport View;
    WLabel FilterLabel;
    WEdit FilterEdit;
    WVScrollBar ScrollBar;
    std::vector<std::unique_ptr<WDlgTexProp>> PropertyDialogs;
    INT Zoom = 128; // thumbnail size in pixels, or 1000 + percent of the texture's own size
    INT ScrollPos = 0;
    FString ShownSheet; // package and group that were shown last; others are shown from their top
};
