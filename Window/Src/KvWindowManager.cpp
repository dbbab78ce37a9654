// Tells the garbage collector which objects are used by windows.

#include "KvNative.h"

// A single rooted object carries the garbage collector's archive to the windows: its Serialize()
// calls that of each entry in WWindow::_Windows.
TCHAR GPackage[64] = TEXT("Window");

class KV_RECORD UWindowManager : public USubsystem
{
    KV_OBJECT_CLASS(UWindowManager, USubsystem, CLASS_Transient)
public:
    void Serialize(FArchive& Ar) override
    {
        Super::Serialize(Ar);
        for (WWindow* Window : WWindow::_Windows)
            Window->Serialize(Ar);
    }
    void Destroy() override
    {
        // With the pointer cleared, StartWindowManager() can create a new manager instead of
        // returning early.
        GWindowManager = nullptr;
        Super::Destroy();
    }
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar) override { return 0; }
};
KV_IMPLEMENT_CLASS(UWindowManager)

void StartWindowManager()
{
    if (GWindowManager)
        return;
    GWindowManager = new (UObject::GetTransientPackage()) UWindowManager;
    GWindowManager->AddToRoot();
}
