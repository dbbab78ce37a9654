#pragma once

#include "KvDialog.h"

// Creates a subclass of the given class and makes it the current class. Asks for its name and package. If the
// back-end rejects them, the dialog shows the reason and stays open.
class WDlgNewClass : public WDialog
{
    KV_WINDOW_CLASS(WDlgNewClass, "KalvexEd")
public:
    explicit WDlgNewClass(WWindow* InOwnerWindow);
    INT DoModal(const FString& InParentClass,
                const FString& InPackage); // returns whether a class was created

    void OnInitDialog() override;

private:
    using WDialog::DoModal;
    UBOOL GetDataFromUser();
    void OnOk() override;

    WLabel ParentLabel;
    WEdit PackageEdit, NameEdit;
    FString ParentClass, Package, Name;
};
