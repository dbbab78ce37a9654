#include "KvEditorReports.h"
#include <algorithm>
#include "KvMapFiles.h"

static std::vector<FEditorListener*>& GetListeners()
{
    static std::vector<FEditorListener*> Listeners;
    return Listeners;
}

FEditorListener::FEditorListener()
{
    GetListeners().push_back(this);
}

FEditorListener::~FEditorListener()
{
    std::erase(GetListeners(), this);
}

// Calls a function of every window that listens to the back-end. A call may delete other listeners: these are
// skipped.
template<class... TParms, class... TArgs>
static void NotifyListeners(void (FEditorWindows::*Call)(TParms...), TArgs... Args)
{
    const std::vector<FEditorListener*> Told = GetListeners();
    for (FEditorListener* Listener : Told)
        if (std::ranges::count(GetListeners(), Listener))
            (Listener->*Call)(Args...);
}

static FWindowHandle ReportWindow = 0;

void NE_EdInit(FWindowHandle Frame, FWindowHandle)
{
    ReportWindow = Frame;
}

namespace
{
class FReports : public FEditorWindows
{
public:
    // Posts a report of the back-end to the main window, as a command that runs after the back-end has
    // finished its current one. Three kinds of reports are sent instead of posted, so that the main window
    // handles them at once.
    void Report(EEditorReport Report, void* Value) override
    {
        const UBOOL IsSent =
            Report == REPORT_UseCurrent || Report == REPORT_Repaint || Report == REPORT_Viewport;
        (IsSent ? WWindow::SendCommand : WWindow::PostCommand)(ReportWindow, Report, INT(size_t(Value)));
    }
    void ShowActorProperties() override { NotifyListeners(&FEditorWindows::ShowActorProperties); }
    void ShowClassProperties(UClass* Class) override
    {
        NotifyListeners(&FEditorWindows::ShowClassProperties, Class);
    }
    void RefreshProperties() override { NotifyListeners(&FEditorWindows::RefreshProperties); }
    TArray<UObject*> GetEditedObjects(void* Window) override
    {
        return static_cast<WProperties*>(Window)->GetRoot()->GetObjects();
    }
    void AssignChosenObject(const TCHAR* ObjectPath) override { WProperties::AssignChosenObject(ObjectPath); }
    void FinishTyping() override { NotifyListeners(&FEditorWindows::FinishTyping); }
    void ShowMapFile(const FString& File) override { SetMapFilename(File); }
    UBOOL AskToSave(const UPackage* Package, const FString& Question) override
    {
        const FString Warning = WarnOfOtherMaps(Package);
        if (!Warning)
            return FEditorWindows::AskToSave(Package, Question);
        if (Declined.IndexOf(Package->GetName()) != INDEX_NONE)
            return 0;
        if (GDesktop->MessageBox(*(Question + Warning), TEXT("KalvexEd"), MESSAGEBOX_NoYes))
            return 1;
        Declined.AddItem(Package->GetName());
        return 0;
    }
    void NotePackageChange(const UPackage* Package) override { Declined.RemoveItem(Package->GetName()); }
    void NotePackageSaved(UPackage* Package) override { WarnIfPackageOfGame(Package); }
    void ForgetLevel() override { NotifyListeners(&FEditorWindows::ForgetLevel); }
    void ForgetBuilders() override { NotifyListeners(&FEditorWindows::ForgetBuilders); }
    void RecreateBuilders() override { NotifyListeners(&FEditorWindows::RecreateBuilders); }
    void ForgetObject(UObject* Object) override { NotifyListeners(&FEditorWindows::ForgetObject, Object); }

private:
    // Packages of the game whose changed defaults the user doesn't want to save. The answer holds until the next change.
    TArray<FString> Declined;
};
} // namespace

void ListenToEditor(UEditorEngine& Editor)
{
    static FReports Reports;
    Editor.Windows = &Reports;
}
