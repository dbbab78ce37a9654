#pragma once
// The dialogs of the texture browser.

#include "Frame/KvEditorReports.h"
#include "Main/KvEngineViews.h"
#include "KvImportDialog.h"

// Asks for another name, which no other object beside the texture has.
class WDlgRename : public WDialog
{
    KV_WINDOW_CLASS(WDlgRename, "KalvexEd")
public:
    explicit WDlgRename(WWindow* InOwner);
    INT DoModal(const UObject* InObject);
    void OnInitDialog() override;

    FString NewName;

private:
    void OnOk();

    WButton OkButton, CancelButton;
    WEdit NameEdit;
    const UObject* Object = nullptr;
};

// A texture in its own size, beside its properties. Any number can be open; each closes when its texture goes.
class WDlgTexProp : public WDialog, private FEditorListener
{
    KV_WINDOW_CLASS(WDlgTexProp, "KalvexEd")
public:
    WDlgTexProp(WWindow* InOwner, UTexture* InTexture);
    void OnInitDialog() override;
    void OnDestroy() override;

private:
    void OnClear();
    void ForgetObject(UObject* Object) override;

    WButton ClearButton;
    WObjectProperties Props;
    FInnerView View;
    UTexture* Texture;
};

// Asks for all that a new texture needs, and makes it the current one.
class WDlgNewTexture : public WDialog
{
    KV_WINDOW_CLASS(WDlgNewTexture, "KalvexEd")
public:
    explicit WDlgNewTexture(WWindow* InOwner);
    INT DoModal(const FString& InPackage, const FString& InGroup);
    void OnInitDialog() override;

    FString Package, Group; // what is proposed, then what was typed

private:
    void OnOk();

    WButton OkButton, CancelButton;
    WEdit PackageEdit, GroupEdit, NameEdit;
    WComboBox ClassCombo, WidthCombo, HeightCombo;
};

class WDlgImportTexture : public WDlgImport
{
    KV_WINDOW_CLASS(WDlgImportTexture, "KalvexEd")
public:
    explicit WDlgImportTexture(WWindow* InOwner);
    void OnInitDialog() override;

private:
    FString GetOptions() override;

    WCheckBox MaskedCheck, MipMapsCheck;
};
