#pragma once

#include "KvDialog.h"

// Makes a class below another one, which is the current one then. Asks for its name and package; if the back-end refuses
// them, it tells why and stays open.
class WDlgNewClass : public WDialog
{
    KV_WINDOW_CLASS(WDlgNewClass, "KalvexEd")
public:
    explicit WDlgNewClass(WWindow* InOwnerWindow);
    INT DoModal(const FString& InParentClass,
                const FString& InPackage); // returns whether there is a new class

    void OnInitDialog() override;

private:
    using WDialog::DoModal;
    UBOOL GetDataFromUser();
    void OnOk();

    WButton OkButton, CancelButton;
    WLabel ParentLabel;
    WEdit PackageEdit, NameEdit;
    FString ParentClass, Package, Name;
};
