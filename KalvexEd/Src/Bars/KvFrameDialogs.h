#pragma once
// Small questions of the main window. Each runs once, and its members keep the answers.

#include "Window.h"

// How a brush's file is read. It sends the command itself.
class WDlgBrushImport : public WDialog
{
    KV_WINDOW_CLASS(WDlgBrushImport, "KalvexEd")
public:
    explicit WDlgBrushImport(WWindow* InOwnerWindow);
    INT DoModal(const FString& InFilename);
    void OnInitDialog() override;

private:
    void OnOk();

    WButton OkButton, CancelButton;
    WCheckBox MergeCheck, SolidRadio, NonsolidRadio;
    FString Filename;
};

// The preset for the views of the level
class WDlgViewportConfig : public WDialog
{
    KV_WINDOW_CLASS(WDlgViewportConfig, "KalvexEd")
public:
    explicit WDlgViewportConfig(WWindow* InOwnerWindow);
    INT DoModal(INT InConfig);
    void OnInitDialog() override;

    INT Config = 0;

private:
    void OnOk();

    WCheckBox Choices[4];
    WButton OkButton, CancelButton;
};

// Whether a map's text makes a new map, or is added to the open one
class WDlgMapImport : public WDialog
{
    KV_WINDOW_CLASS(WDlgMapImport, "KalvexEd")
public:
    explicit WDlgMapImport(WWindow* InOwnerWindow);

    UBOOL bIntoExisting = 0;

private:
    void OnOk();

    WButton OkButton, CancelButton;
    WCheckBox ExistingCheck;
};
