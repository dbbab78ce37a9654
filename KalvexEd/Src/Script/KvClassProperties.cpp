// Windows with the default properties of classes, one window for each class.

#include "Frame/KvEditorFrame.h"
#include "Frame/KvEditorReports.h"

class WClassProperties : public WObjectProperties
{
    KV_WINDOW_CLASS(WClassProperties, "KalvexEd")
public:
    explicit WClassProperties(UClass* InClass);
    void ShowDefaults(); // call this again after a compile, which replaces the class's default object

    UClass* const Class;
};

WClassProperties::WClassProperties(UClass* InClass)
    : WObjectProperties(TEXT("ClassProperties"), PROP_Edit,
                        *FString::Printf(TEXT("Default %s Properties"), InClass->GetName()), nullptr, 1)
    , Class(InClass)
{
    OpenWindow(GEditorFrame->hWnd);
    SetNotifyHook(GEditor);
    ShowDefaults();
    Show(1);
}

void WClassProperties::ShowDefaults()
{
    UObject* Defaults = Class->GetDefaultObject();
    Root.SetObjects(&Defaults, 1);
}

// ---- Notifications from the editor engine ------------------------------------------------------------------

static std::vector<WClassProperties*> GetWindows()
{
    std::vector<WClassProperties*> Windows;
    for (WWindow* Window : WWindow::_Windows)
        if (WClassProperties* Properties = dynamic_cast<WClassProperties*>(Window))
            Windows.push_back(Properties);
    return Windows;
}

static class FDefaultsListener : public FEditorListener
{
public:
    void ShowClassProperties(UClass* Class) override
    {
        for (WClassProperties* Window : GetWindows())
            if (Window->Class == Class)
                return Window->BringWindowToTop();
        // The window is deleted when the user closes it. Desktops may refuse the focus to a new window while a
        // browser has it, so ask for it.
        (new WClassProperties(Class))->BringWindowToTop();
    }
    void RefreshProperties() override
    {
        for (WClassProperties* Window : GetWindows())
            Window->ShowDefaults();
    }
    void ForgetObject(UObject* Object) override
    {
        for (WClassProperties* Window : GetWindows())
            if (Window->Class == Object)
                Window->_CloseWindow();
    }
} Listener;
