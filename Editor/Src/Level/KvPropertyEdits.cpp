// What property windows report while somebody types into them.

#include "KvEditorEngine.h"

void UEditorEngine::NotifyDestroy(void* Src)
{
    if (Src == ActorPropertiesWindow)
        ActorPropertiesWindow = nullptr;
    if (Src == LevelPropertiesWindow)
        LevelPropertiesWindow = nullptr;
}

void UEditorEngine::NotifyPreChange(void* Src)
{
    UndoTracker->BeginChange(TEXT("Edit Properties"));
}

void UEditorEngine::NotifyPostChange(void* Src)
{
    UndoTracker->EndChange();
    RedrawViews(EditLevel);
}

void UEditorEngine::NotifyExec(void* Src, const TCHAR* Cmd)
{
    guard(UEditorEngine::NotifyExec);
    Parse(Cmd, TEXT("CLASS="), BrowseClass);
    Windows->Report(ParseCommand(&Cmd, TEXT("BROWSECLASS")) ? REPORT_Browse : REPORT_UseCurrent);
    unguardf((TEXT("(%s)"), Cmd));
}
