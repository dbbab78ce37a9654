// The player's console.

#include <algorithm>

#include "Script/KvNativeFunction.h"
#include "Script/KvServerScript.h"
#include "Engine.h"
#include "View/KvRender.h"

// Prevents script that comes from a server from changing the console's members. Only the list of messages
// stays open to it. The console still exists after the player has left the server, and it runs commands with
// the player's permissions.
static void GuardMembers()
{
    UClass* Class = UConsole::StaticClass();
    const UProperty* const Messages[] = {FindField(Class, TEXT("Lines")), FindField(Class, TEXT("LineTime")),
                                         FindField(Class, TEXT("NewestLine"))};
    for (UField* Field = Class->Children; Field; Field = Field->Next)
        if (UProperty* Property = Cast<UProperty>(Field);
            Property && std::ranges::find(Messages, Property) == std::end(Messages))
            Property->PropertyFlags |= PROP_Guarded;
}

void UConsole::_Init(UViewport* InViewport)
{
    guard(UConsole::_Init);
    checktext(sizeof(UConsole) == size_t(StaticClass()->GetPropertiesSize()),
              "sizeof(UConsole)==UConsole::StaticClass()->GetPropertiesSize()");
    GuardMembers();
    Viewport = InViewport;
    NewestLine = INT(std::size(Lines)) - 1;
    ViewBorder = 1;
    InitExecution();
    Log(LocalizeGeneral(TEXT("Engine"), TEXT("Core")));
    Log(LocalizeGeneral(TEXT("Copyright"), TEXT("Core")));
    Log(TEXT(" "));
    Log(TEXT(" "));
    unguard;
}

void UConsole::Serialize(const TCHAR* Data, EName Event)
{
    guard(UConsole::Serialize);
    eventMessage(nullptr, FString(Data), nullptr, Event);
    unguard;
}

// ---- View size and border ----------------------------------------------------------------------------------

// The scene node for the whole viewport. The console can leave a border around the picture of the world
// (ViewBorder). PreRender then makes the scene node smaller, after saving it here. PostRender restores it.
static FSceneNode FullView;

// Returns the width of the border on each side of the view, in pixels. Length is the view's width for the
// borders on the left and right, and its height for those at the top and bottom.
static INT GetBorder(FLOAT Length, FLOAT Share)
{
    return Max(appRound(Min(Length * Share * 0.25f, Length)), 0);
}

void UConsole::PreRender(FSceneNode* Frame)
{
    guard(UConsole::PreRender);
    eventTick(Max((Viewport->CurrentTime - Viewport->LastUpdateTime).GetFloat(), 0.f));
    FullView = *Frame;

    BorderRows = BorderColumns = ConsoleHeight = 0;
    if (ConsoleFraction > 0)
        ConsoleHeight = appRound(Min(ConsoleFraction * Frame->Y, FLOAT(Frame->Y)));
    if (ViewBorder >= 2)
    {
        const FLOAT Share = (ViewBorder - 1) * 0.2f;
        BorderRows = GetBorder(FLOAT(Frame->Y), Share);
        BorderColumns = GetBorder(FLOAT(Frame->X), Share) & ~3;
        Frame->Y -= 2 * BorderRows;
        Frame->X -= 2 * BorderColumns;
    }
    Frame->XB += BorderColumns;
    Frame->YB += BorderRows;
    Frame->ComputeRenderSize();
    unguard;
}

void UConsole::PostRender(FSceneNode* Frame)
{
    guard(UConsole::PostRender);
    *Frame = FullView;
    FullViewWidth = FLOAT(Frame->X);
    FullViewHeight = FLOAT(Frame->Y);
    bWorldDrawn = !bHideWorld;
    unguard;
}

// ---- Native functions --------------------------------------------------------------------------------------

KV_FUNCTION(void, UConsole, SaveTimeDemo, (FFrame & Stack, const FString& S))
{
    if (!appRefuseServerScript(Stack, EScriptArea::Files, TEXT("SaveTimeDemo")))
        appSaveStringToFile(S, TEXT("fps.txt"));
}

KV_FUNCTION(UFont*, UConsole, CreateNativeFont, (const FString& FontName, INT Height))
{
    return Viewport->CreateNativeFont(*FontName, Height);
}
