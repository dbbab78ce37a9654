// Commands for the views of browsers: CAMERA UPDATE and CAMERA CLOSE.

#include "KvEditorCommand.h"
#include "KvViewMouse.h"
#include "../Resource/KvResources.h"
#include "../Resource/KvTextureSheet.h"
#include "Mesh/KvMesh.h"

// Finds a view by its name. Throws if there is none, if it has no camera actor or if the editor
// has no client, so callers needn't check the result.
static UViewport* GetView(UEditorEngine& Editor, const TCHAR* Parms)
{
    const FString Name = GetValue(Parms, TEXT("NAME="));
    for (UViewport* Viewport : Editor.Client ? Editor.Client->Viewports : TArray<UViewport*>())
        if (Name == Viewport->GetName() && Viewport->Actor)
            return Viewport;
    appThrowf(TEXT("There is no view %s"), *Name);
}

static void UpdateCamera(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    UViewport* Viewport = GetView(Editor, Parms);
    // The mesh is optional: without it, the view keeps the object that it shows. An unknown name
    // throws before anything in the view has changed.
    if (FString Name; Parse(Parms, TEXT("MESH="), Name))
    {
        UMesh* Mesh = FindResource<UMesh>(Editor, Name);
        if (!Mesh)
            appThrowf(TEXT("There is no mesh %s"), *Name);
        Viewport->ShownObject = Mesh;
    }
    APlayerPawn* Camera = Viewport->Actor;
    Parse(Parms, TEXT("FLAGS="), Camera->ShowFlags);
    Parse(Parms, TEXT("REN="), Camera->RendMap);
    Parse(Parms, TEXT("MISC1="), Camera->ViewMisc1);
    Parse(Parms, TEXT("MISC2="), Camera->ViewMisc2);
    // This test comes after REN= has been read, so a command that switches the view to the texture
    // sheet also fills it.
    if (Camera->RendMap == VIEW_TextureSheet)
        Editor.Sheets->Update(Viewport, Editor.Packages->Find(GetValue(Parms, TEXT("PACKAGE="))),
                              GetValue(Parms, TEXT("GROUP=")), GetValue(Parms, TEXT("NAMEFILTER=")));
    Viewport->RequestRepaint(1);
}

// Passes the name on without GetView, so this function itself doesn't throw if no view has that
// name.
static void CloseCamera(UEditorEngine& Editor, const TCHAR* Parms, FOutputDevice& Ar)
{
    Editor.Mouse->CancelDrag(); // cancels a drag that may be under way in the closing view
    Editor.Sheets->Close(GetValue(Parms, TEXT("NAME=")));
}

static constexpr FEditorCommand Commands[] = {
    {TEXT("CAMERA UPDATE"), UpdateCamera, 0, nullptr},
    {TEXT("CAMERA CLOSE"), CloseCamera, 0, nullptr},
};
static const FEditorTables Tables(Commands);
