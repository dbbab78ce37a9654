// The main function of the level editor.

#include "Host/KvProgram.h"
#include "KvEditorGlobals.h"
#include "KvEditorMain.h"

TCHAR GPackage[64] = TEXT("KalvexEd");

int main(int ArgCount, char** Args)
{
    PrepareEditor();
    // RunEditor starts the engine before it calls the inner lambda, so GEditor is read there and
    // not while main sets this up.
    return RunProgram({.CommandLine = GetCommandLine(ArgCount, Args),
                       .Package = EditorSettingsPackage,
                       .Main = [] { return RunEditor([] { MainLoop(GEditor); }); }});
}
