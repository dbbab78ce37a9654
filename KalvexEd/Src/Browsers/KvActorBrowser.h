#pragma once
// The browser of actor classes: what is chosen there can be placed.

#include "KvBrowser.h"

class WBrowserActor : public WBrowser
{
    KV_WINDOW_CLASS(WBrowserActor, "Window")
public:
    explicit WBrowserActor(WWindow* InOwner);

    void OnCreate() override;
    void OnCommand(INT Command) override;
    void PositionChildControls() override;
    void RefreshAll() override { RefreshActorList(); }

private:
    void RefreshActorList();
    void Fill(INT Item);
    void OnSelect();
    void OnOpen();

    WCheckBox ActorsOnly;
    WTreeView Tree;
};
