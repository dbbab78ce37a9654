/*
 * Holds the layouts and the behavior of the dialogs for renaming, inspecting, creating and
 * importing textures. The constructors bind control objects to the ids in the templates, and
 * OnInitDialog fills the controls once their windows exist. In the rename and creation dialogs,
 * OnOk checks the input and closes the dialog only on success; the caller then reads the public
 * members. The properties dialog instead stays open beside the editor, with a view of its own,
 * until the user closes it or its texture is deleted.
 */
#include "KvTextureDialogs.h"
#include "Frame/KvClassQueries.h"
#include "Frame/KvFrameCommands.h"
#include "Main/KvControlIds.h"

// ---- Dialog templates --------------------------------------------------------------------------------------

static constexpr INT RenameID = 19805, TexPropID = 158, NewTextureID = 160, ImportTextureID = 157;

// After kind and id come position and size. The buttons start at 146 and are 50 wide, so they end
// at 196, within the dialog's width of 201.
static constexpr FDialogItem RenameItems[] = {
    {ITEM_Label, 0, 10, 16, 26, 8, TEXT("Name :")},
    {ITEM_Edit, ID_NameEdit, 37, 14, 98, 12},
    {ITEM_Button, ID_Ok, 146, 7, 50, 14, TEXT("OK"), CONTROL_Default},
    {ITEM_Button, ID_Cancel, 146, 22, 50, 14, TEXT("Cancel")},
};

// The dialog with a texture's properties has no default button. Otherwise Enter after typing a value would
// press "Clear" and erase the texture.
static constexpr INT PropertiesPlaceholder = 1078, ViewPlaceholder = 1079;
// The two placeholder labels only mark places: OnInitDialog opens the property list and the
// texture's view there.
static constexpr FDialogItem TexPropItems[] = {
    {ITEM_GroupBox, 0, 2, 2, 182, 174, TEXT("Texture")},
    {ITEM_GroupBox, 0, 191, 2, 253, 174, TEXT("Properties")},
    {ITEM_Label, PropertiesPlaceholder, 196, 12, 244, 159},
    {ITEM_Label, ViewPlaceholder, 8, 13, 83, 60, TEXT(""), CONTROL_Hidden},
    {ITEM_Button, 1070, 2, 180, 51, 14, TEXT("Clear")},
};

// The id 1079 also occurs in the properties dialog, which is allowed because ids need to be unique
// only within a dialog. The size lists are not sorted, since sorting as text would put "128"
// before "16".
static constexpr FDialogItem NewTextureItems[] = {
    {ITEM_GroupBox, 0, 5, 5, 174, 86, TEXT("Info")},
    {ITEM_Label, 0, 9, 17, 36, 8, TEXT("Package:")},
    {ITEM_Edit, ID_PackageEdit, 46, 15, 129, 12},
    {ITEM_Label, 0, 9, 31, 36, 8, TEXT("Group:")},
    {ITEM_Edit, ID_GroupEdit, 46, 29, 129, 12},
    {ITEM_Label, 0, 9, 45, 36, 8, TEXT("Name:")},
    {ITEM_Edit, ID_NameEdit, 46, 43, 129, 12},
    {ITEM_Label, 0, 9, 59, 36, 8, TEXT("Class:")},
    {ITEM_ComboBox, 1079, 46, 57, 129, 13, TEXT(""), LIST_Sorted},
    {ITEM_Label, 0, 9, 74, 36, 8, TEXT("Width:")},
    {ITEM_ComboBox, 1080, 45, 72, 38, 13},
    {ITEM_Label, 0, 98, 74, 30, 8, TEXT("Height:")},
    {ITEM_ComboBox, 1081, 129, 72, 38, 13},
    {ITEM_Button, ID_Ok, 185, 10, 50, 14, TEXT("OK"), CONTROL_Default},
    {ITEM_Button, ID_Cancel, 185, 25, 50, 14, TEXT("Cancel")},
};

// The shared import fields and buttons surround the two options that only textures have.
static constexpr FDialogItem ImportTextureItems[] = {
    IMPORT_FIELDS,
    {ITEM_GroupBox, 0, 5, 78, 174, 32, TEXT("Flags")},
    {ITEM_CheckBox, 1055, 12, 91, 46, 10, TEXT("&Masked")},
    {ITEM_CheckBox, 1056, 63, 91, 100, 10, TEXT("&Generate MipMaps")},
    IMPORT_BUTTONS,
};

// The ids connect these templates with the constructors below. The title of the properties dialog
// is replaced when it opens.
static constexpr FDialogTemplate Dialogs[] = {
    {RenameID, TEXT("Rename"), TEXT("Rename"), 201, 44, RenameItems},
    {TexPropID, TEXT("TextureProperties"), TEXT("Texture Properties"), 447, 197, TexPropItems},
    {NewTextureID, TEXT("NewTexture"), TEXT("New Texture"), 240, 97, NewTextureItems},
    {ImportTextureID, TEXT("ImportTexture"), TEXT("Import Texture"), 240, 122, ImportTextureItems},
};
static const FProgramTables Tables({.Dialogs = Dialogs});

// ---- Rename dialog -----------------------------------------------------------------------------------------

WDlgRename::WDlgRename(WWindow* InOwner)
    : WDialog(TEXT("Rename"), RenameID, InOwner)
    , NameEdit(this, ID_NameEdit)
{
}

INT WDlgRename::DoModal(const UObject* InObject)
{
    // Must be set before the base class runs the dialog, because OnInitDialog and OnOk use the
    // object.
    Object = InObject;
    return WDialog::DoModal();
}

void WDlgRename::OnInitDialog()
{
    NameEdit.SetText(Object->GetName());
    // Selects the whole name, so that typing replaces it.
    NameEdit.SetSelection(0, -1);
    NameEdit.SetFocus();
}

// Rejects names that are taken: of two objects with the same name, only one would survive saving.
void WDlgRename::OnOk()
{
    guard(WDlgRename::OnOk);
    NewName = NameEdit.GetText();
    // This dialog has no field for a package, so the new name is passed in its place, with an
    // empty group.
    if (!CheckNames(NewName, FString(), NewName))
        return;
    // Searches only the object's own package or group, but among objects of all classes. The same
    // name elsewhere is no conflict.
    const UObject* Other = UObject::StaticFindObject(UObject::StaticClass(), Object->GetOuter(), *NewName);
    // The search finds the object itself if its name was not changed, and that is accepted. After
    // an error the dialog stays open for another try.
    if (Other && Other != Object)
        return ShowError(
            *FString::Printf(LocalizeError("NameTaken", TEXT("KalvexEd")), Other->GetFullName()));
    EndDialogTrue();
    unguard;
}

// ---- Texture properties dialog -----------------------------------------------------------------------------

static FString MakeViewName()
{
    // Several of these dialogs can be open, and each view needs its own name. The names run
    // "TextureProp0", "TextureProp1" and so on, and are not reused while the program runs.
    static INT Number = 0;
    return FString::Printf(TEXT("TextureProp%d"), Number++);
}

WDlgTexProp::WDlgTexProp(WWindow* InOwner, UTexture* InTexture)
    : WDialog(TEXT("Texture Properties"), TexPropID, InOwner)
    , ClearButton(this, 1070, FDelegate(this, &WDlgTexProp::OnClear))
    , Props(NAME_None, 1, TEXT(""), this, 1)
    , View(MakeViewName())
    , Texture(InTexture)
{
}

void WDlgTexProp::OnInitDialog()
{
    guard(WDlgTexProp::OnInitDialog);
    constexpr INT MaxSize = 256;
    Props.OpenChildWindow(PropertiesPlaceholder);
    // SetObjects takes an array of objects, so this variable serves as an array with one element.
    UObject* Shown = Texture;
    Props.Root.SetObjects(&Shown, 1);
    Props.SetNotifyHook(GEditor);
    // Only the placeholder's corner is used. The view gets 256 by 256 pixels, whatever the size of
    // the label.
    const FWindowRect Rect = GetControl(ViewPlaceholder)->GetWindowRect();
    View.OpenTexture(*this, Texture, {Rect.X, Rect.Y, MaxSize, MaxSize});
    SetText(*FString::Printf(TEXT("Texture Properties - %s (%dx%d)"), Texture->GetPathName(), Texture->USize,
                             Texture->VSize));
    Props.SetFocus(); // without this, the "Clear" button has the focus, and Enter erases the texture
    unguard;
}

// Closes the property list and the view before the base class finishes destroying the window that
// contains them.
void WDlgTexProp::OnDestroy()
{
    guard(WDlgTexProp::OnDestroy);
    Props.MaybeDestroy();
    View.Close();
    WDialog::OnDestroy();
    unguard;
}

void WDlgTexProp::OnClear()
{
    // Uses the full path, because textures in different packages can have the same name.
    SendToEditor(*FString::Printf(TEXT("TEXTURE CLEAR NAME=\"%s\""), Texture->GetPathName()));
}

// The dialog does not own its texture, so it must close when the texture goes away. Reports about
// other objects are ignored.
void WDlgTexProp::ForgetObject(UObject* Object)
{
    if (Object == Texture)
        MaybeDestroy();
}

// ---- New texture dialog ------------------------------------------------------------------------------------

WDlgNewTexture::WDlgNewTexture(WWindow* InOwner)
    : WDialog(TEXT("New Texture"), NewTextureID, InOwner)
    , PackageEdit(this, ID_PackageEdit)
    , GroupEdit(this, ID_GroupEdit)
    , NameEdit(this, ID_NameEdit)
    , ClassCombo(this, 1079)
    , WidthCombo(this, 1080)
    , HeightCombo(this, 1081)
{
}

// The members first carry the proposals into the dialog. OnOk overwrites them with what the user
// typed.
INT WDlgNewTexture::DoModal(const FString& InPackage, const FString& InGroup)
{
    Package = InPackage;
    Group = InGroup;
    return WDialog::DoModal();
}

void WDlgNewTexture::OnInitDialog()
{
    guard(WDlgNewTexture::OnInitDialog);
    PackageEdit.SetText(*Package);
    GroupEdit.SetText(*Group);
    // Package and group are already proposed, so typing starts at the name.
    NameEdit.SetFocus();
    for (WComboBox* Combo : {&WidthCombo, &HeightCombo})
    {
        // Offers the powers of two from 1 to 256. That makes nine entries, so index 8, which is
        // 256, is chosen at first.
        for (INT Size = 1; Size <= 256; Size *= 2)
            Combo->AddString(*FString::Printf(TEXT("%d"), Size));
        Combo->SetCurrent(Combo->GetCount() - 1);
    }
    FString Answer;
    // Asks the engine for the classes instead of listing them here, so further texture classes
    // appear by themselves.
    Query(GEditor->EditLevel, TEXT("GETCHILDREN CLASS=TEXTURE CONCRETE=1"), &Answer);
    for (const FString& Class : SplitNames(Answer))
        ClassCombo.AddString(*Class);
    ClassCombo.SetCurrent(0);
    unguard;
}

void WDlgNewTexture::OnOk()
{
    guard(WDlgNewTexture::OnOk);
    // Stored in the members because the browser selects this package and group after the dialog
    // has closed.
    Package = PackageEdit.GetText();
    Group = GroupEdit.GetText();
    const FString Name = NameEdit.GetText();
    const auto GetChosen = [](WComboBox& Combo) { return Combo.GetString(Combo.GetCurrent()); };
    // The names are checked first, so a rejected name is never sent to the editor. If either step
    // fails, the dialog stays open. The sizes are inserted as text, just as the lists hold them.
    if (CheckNames(Package, Group, Name) &&
        SendToEditor(*FString::Printf(
            TEXT("TEXTURE NEW NAME=\"%s\" CLASS=\"%s\" GROUP=\"%s\" USIZE=%s VSIZE=%s PACKAGE=\"%s\""), *Name,
            *GetChosen(ClassCombo), *Group, *GetChosen(WidthCombo), *GetChosen(HeightCombo), *Package)))
        EndDialogTrue();
    unguard;
}

// ---- Texture import dialog ---------------------------------------------------------------------------------

WDlgImportTexture::WDlgImportTexture(WWindow* InOwner)
    : WDlgImport(TEXT("Import Texture"), ImportTextureID, TEXT("TEXTURE IMPORT"), InOwner)
    , MaskedCheck(this, 1055)
    , MipMapsCheck(this, 1056)
{
}

void WDlgImportTexture::OnInitDialog()
{
    WDlgImport::OnInitDialog();
    // Mipmaps are generated unless the user clears this box.
    MipMapsCheck.SetCheck(CHECK_On);
}

// The text starts with a space because it extends the import command. With both boxes checked it
// is " MIPS=1 FLAGS=2".
FString WDlgImportTexture::GetOptions()
{
    constexpr INT Masked = 2;
    return FString::Printf(TEXT(" MIPS=%d FLAGS=%d"), MipMapsCheck.IsChecked(),
                           MaskedCheck.IsChecked() ? Masked : 0);
}
