#pragma once
// Small modal dialogs of the main window. Their members keep the user's answers.

#include "Window.h"

// Asks for the options of a brush import, and sends the import command.
class WDlgBrushImport : public WDialog
{
    KV_WINDOW_CLASS(WDlgBrushImport, "KalvexEd")
public:
    explicit WDlgBrushImport(WWindow* InOwnerWindow);
    INT DoModal(const FString& InFilename);
    void OnInitDialog() override;

private:
    void OnOk() override;

    WCheckBox MergeCheck, SolidRadio, NonsolidRadio;
    FString Filename;
};

// Lets the user choose one of the preset layouts of the level's views.
class WDlgViewportConfig : public WDialog
{
    KV_WINDOW_CLASS(WDlgViewportConfig, "KalvexEd")
public:
    explicit WDlgViewportConfig(WWindow* InOwnerWindow);
    INT DoModal(INT InConfig);
    void OnInitDialog() override;

    INT Config = 0;

private:
    void OnOk() override;

    WCheckBox Choices[4];
};

// Asks whether an imported map replaces the open map or is added to it.
class WDlgMapImport : public WDialog
{
    KV_WINDOW_CLASS(WDlgMapImport, "KalvexEd")
public:
    explicit WDlgMapImport(WWindow* InOwnerWindow);

    UBOOL AddsToLevel = 0;

private:
    void OnOk() override;

    WCheckBox ExistingCheck;
};
