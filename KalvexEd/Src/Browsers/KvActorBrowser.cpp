#include "KvActorBrowser.h"
#include "Frame/KvFrameCommands.h"
#include "Script/KvCodeFrame.h"

static constexpr FMenuRow ActorBrowserMenu[] = {
    {MENU_Popup, TEXT("&File")},
    {40237, TEXT("&Open Package...")},
    {40222, TEXT("&Save Selected Packages")},
    {MENU_End},
    {MENU_Popup, TEXT("&View")},
    {CMD_Dock, TEXT("&Docked")},
    {40289, TEXT("&Show Packages")},
    {MENU_End},
    {MENU_Popup, TEXT("&Class")},
    {19700, TEXT("&New...")},
    {40242, TEXT("&Edit Script...")},
    {MENU_End},
};

static constexpr FMenuTemplate Menus[] = {{15104, ActorBrowserMenu}};
static const FProgramTables Tables({.Menus = Menus});

static constexpr FToolButton ActorTools[] = {{0, CMD_Dock, TEXT("Toggle Dock Status")},
                                             {},
                                             {1, 40237, TEXT("Open Package")},
                                             {2, 40222, TEXT("Save Selected Packages")},
                                             {},
                                             {3, 19700, TEXT("New Script")},
                                             {4, 40242, TEXT("Edit Script")},
                                             {5, 40241, TEXT("Edit Default Properties")}};

static constexpr FFileKind FileKinds[] = {{TEXT("Class Packages"), TEXT("*.kv")},
                                          {TEXT("All Files"), TEXT("*.*")}};
static constexpr FPackageFiles PackageFiles = {.OpenTitle = TEXT("Open Class Package"),
                                               .SaveTitle = TEXT(""),
                                               .Kinds = FileKinds,
                                               .Extension = TEXT("kv"),
                                               .Folder = TEXT("..\\system"),
                                               .LoadCommand = TEXT("CLASS LOAD")};

static const FBrowserKind ActorClasses = {.Index = 3,
                                          .Name = TEXT("Actor Browser"),
                                          .Description = TEXT("Actor Classes"),
                                          .Make = [](WWindow* Owner) -> WBrowser*
                                          { return new WBrowserActor(Owner); },
                                          .MenuID = 15104,
                                          .ToolPictures = 29762,
                                          .Tools = ActorTools,
                                          .Files = &PackageFiles};
static const FBrowserEntry Entry(ActorClasses);

WBrowserActor::WBrowserActor(WWindow* InOwner)
    : WBrowser(ActorClasses, InOwner)
    , ActorsOnly(this, 18119, FDelegate(this, &WBrowserActor::RefreshActorList))
    , Tree(this, 18111)
{
}

void WBrowserActor::OnCreate()
{
    WBrowser::OnCreate();
    ActorsOnly.OpenWindow(TEXT("Actor classes only"));
    ActorsOnly.SetCheck(CHECK_On);
    Tree.OpenWindow();
    Tree.OnFill = [this](INT Item) { Fill(Item); };
    Tree.SelectionChangeDelegate = FDelegate(this, &WBrowserActor::OnSelect);
    Tree.DoubleClickDelegate = FDelegate(this, &WBrowserActor::OnOpen);
    RefreshAll();
}

void WBrowserActor::PositionChildControls()
{
    const FWindowRect Body = GetBody();
    ActorsOnly.MoveWindow(Body.X, Body.Y, Body.XL, 20);
    Tree.MoveWindow(Body.X, Body.Y + 24, Body.XL, Body.YL - 24);
}

static constexpr TBrowserCommand<WBrowserActor> Commands[] = {{40237, &WBrowserActor::OpenPackages}};

void WBrowserActor::OnCommand(INT Command)
{
    if (!RunCommand(*this, Commands, Command))
        WBrowser::OnCommand(Command);
}

void WBrowserActor::RefreshActorList()
{
    Tree.Empty();
    Tree.Expand(Tree.AddItem(ActorsOnly.IsChecked() ? TEXT("Actor") : TEXT("Object"), 0, 1));
}

void WBrowserActor::Fill(INT Item)
{
    const FString Name = Tree.GetItemText(Item);
    std::vector<std::pair<FString, UBOOL>> Found;
    const auto IsBelow = [](UObject* Object, const FString& Super)
    {
        const UClass* Above = static_cast<UClass*>(Object)->GetSuperClass();
        return Above && Super == Above->GetName();
    };
    for (FObjectCursor i(UClass::StaticClass()); i; ++i)
        if (IsBelow(*i, Name))
        {
            UBOOL HasChildren = 0;
            for (FObjectCursor k(UClass::StaticClass()); k && !HasChildren; ++k)
                HasChildren = IsBelow(*k, i->GetName());
            Found.emplace_back(i->GetName(), HasChildren);
        }
    for (const auto& [Text, HasChildren] : Found)
        Tree.AddItem(*Text, Item, HasChildren);
}

void WBrowserActor::OnSelect()
{
    const FString Name = Tree.GetItemText(Tree.GetCurrentItem());
    if (Name.Len())
        SendToEditor(*FString::Printf(TEXT("SETCURRENTCLASS CLASS=\"%s\""), *Name));
}

void WBrowserActor::OnOpen()
{
    if (GEditor->CurrentClass)
        GCodeFrame->AddClass(GEditor->CurrentClass, INDEX_NONE, INDEX_NONE);
}
