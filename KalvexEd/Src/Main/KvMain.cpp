// The main function of the level editor.

#include "KvEditorGlobals.h"
#include "KvEditorMain.h"
#include "KvProgram.h"

TCHAR GPackage[64] = TEXT("KalvexEd");

int main(int ArgCount, char** Args)
{
    PrepareEditor();
    return RunProgram({.CommandLine = GetCommandLine(ArgCount, Args),
                       .Package = EditorSettingsPackage,
                       .Main = [] { return RunEditor([] { MainLoop(GEditor); }); }});
}
