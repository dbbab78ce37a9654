#pragma once
// The dialogs of the texture browser.

#include "Frame/KvEditorReports.h"
#include "Main/KvEngineViews.h"
#include "KvImportDialog.h"

// Asks for a new name, which must be unique in the object's package or group.
class WDlgRename : public WDialog
{
    KV_WINDOW_CLASS(WDlgRename, "KalvexEd")
public:
    explicit WDlgRename(WWindow* InOwner);
    INT DoModal(const UObject* InObject);
    void OnInitDialog() override;

    FString NewName;

private:
    void OnOk() override;

    WEdit NameEdit;
    const UObject* Object = nullptr;
};

// Shows a texture at its own size with its properties. Several can be open; each closes when its texture is
// deleted.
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
    FEmbeddedViewport View;
    UTexture* Texture;
};

// Creates a texture from the typed names, class and size, and makes it the current texture.
class WDlgNewTexture : public WDialog
{
    KV_WINDOW_CLASS(WDlgNewTexture, "KalvexEd")
public:
    explicit WDlgNewTexture(WWindow* InOwner);
    INT DoModal(const FString& InPackage, const FString& InGroup);
    void OnInitDialog() override;

    FString Package, Group; // the proposed names; after DoModal, the names that the user typed

private:
    void OnOk() override;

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
