/*
 * Runs a text of editor commands as simulated mouse and keyboard input, and reports what goes
 * wrong as test failures. RunCommands splits the text into lines, looks up the first word in the
 * Commands table, and passes the rest of the line as a stream to the method found there, which
 * takes its arguments from that stream in order. The methods share no parsed state: they act on
 * whichever window, menu or selection earlier commands have left active, so the order of the lines
 * matters. Commands that answer a dialog only register the answer, and must stand before the
 * command that opens the dialog. A timer closes dialogs that nobody answers, so that a wrong
 * script fails instead of hanging.
 */
#include <stdexcept>
#include "KvBuilderGuide.h"

#include <QPainter>
#include <QPointer>
#include "Browsers/KvBrowserMaster.h"
#include "Browsers/KvSoundBrowser.h"
#include "Frame/KvEditorFrame.h"
#include "KvActorValue.h"
#include "Level/KvLevelFrame.h"
#include "Main/KvCommandIds.h"

// Makes the offscreen display large enough for all buttons.
FBuilderGuide::FBuilderGuide()
{
    WriteFile("Screen.json", R"({"screens": [{"name": "Screen", "x": 0, "y": 0, "width": 1280, "height": 1024,
        "logicalDpi": 96, "logicalBaseDpi": 96, "dpr": 1}]})");
    // Qt reads this variable when the application object is created, so it must be set before
    // then. The constructor does it, ahead of any call of Run. The last argument, 1, replaces a
    // value that the environment already has.
    setenv("QT_QPA_PLATFORM", ("offscreen:configfile=" + (Scratch / "Screen.json").string()).c_str(), 1);
}

// ---- Parsing command arguments -----------------------------------------------------------------------------

static std::string ReadRest(std::istream& Words)
{
    std::string Rest;
    std::getline(Words >> std::ws, Rest);
    // Cuts trailing spaces, such as those before a // comment. For an empty text, find_last_not_of
    // returns npos, and npos + 1 wraps to 0, so the result is empty too.
    return Rest.substr(0, Rest.find_last_not_of(' ') + 1);
}

// Reads texts that are separated by commas.
static std::vector<std::string> ReadList(std::istream& Words)
{
    std::vector<std::string> Result;
    std::istringstream Rest(ReadRest(Words));
    // Skipping white space before each text makes "Movers, Key 1" give "Movers" and "Key 1":
    // spaces after a comma are dropped, those inside a text stay. An empty argument gives an empty
    // list.
    for (std::string Text; std::getline(Rest >> std::ws, Text, ',');)
        Result.push_back(Text);
    return Result;
}

// Reads Count numbers, and the comma after them if there is one.
template<INT Count>
static std::array<FLOAT, Count> ReadNumbers(std::istream& Words)
{
    // Starts with zeros, so the caller gets defined numbers even if reading fails half way. The
    // failed expectation doesn't leave the function, but it makes RunCommands stop before the next
    // line.
    std::array<FLOAT, Count> Numbers{};
    for (FLOAT& Number : Numbers)
        Words >> Number;
    EXPECT_TRUE(Words) << "Here belong " << Count << " numbers";
    // Taking the comma here lets two places follow each other, as in "0 0 0, 0 0 128": the next
    // call starts directly at the second place.
    if ((Words >> std::ws).peek() == ',')
        Words.get();
    return Numbers;
}
// Reads a location in the level from a command. The command contains either three coordinates or the name of
// an actor, which stands for the actor's location.
static FVector ReadLocation(std::istream& Words)
{
    // A letter means an actor's name, since coordinates begin with a digit, a sign or a point. The
    // name runs to the next white space, so a second place after it needs a space and no comma.
    if (std::isalpha((Words >> std::ws).peek()))
    {
        std::string Name;
        Words >> Name;
        if (const AActor* Actor = FindActor(GEditor->EditLevel, Name))
            return Actor->Location;
        // RunCommands catches this exception and turns it into a failure that shows the command's
        // line. An exception is used because ASSERT macros work only in functions that return
        // void.
        throw std::runtime_error("There is no " + Name);
    }
    const auto [X, Y, Z] = ReadNumbers<3>(Words);
    return FVector(X, Y, Z);
}

// ---- Buttons, menus and dialogs ----------------------------------------------------------------------------

static QWidget* GetFrame()
{
    // Finds the main window through a control that it contains, because GEditorFrame is the
    // editor's own window object and the callers need the Qt widget.
    return FUser(*GEditorFrame).Find(ID_CommandLine)->window();
}

// Presses the active window's button with the text Name, or else the button whose tool tip begins with Name.
// If several tool tips begin with Name, presses the button with the shortest one.
static void PressButton(const std::string& Name, Qt::MouseButton Button = Qt::LeftButton)
{
    QWidget* Active = QApplication::activeWindow(); // no active window just after a dialog was closed
    // The text must match completely, apart from the & that marks a shortcut letter. Only the
    // active window is searched, so a dialog's button wins over a button of the same name behind
    // it.
    for (const QAbstractButton* Each : (Active ? Active : GetFrame())->findChildren<QAbstractButton*>())
        if (Each->isVisible() && Each->text().remove(u'&') == QString::fromStdString(Name))
            return FUser(*Each->window()).PressText(Name.c_str());
    // The second search covers the tool tips of all windows. Taking the shortest match lets a name
    // that is a complete tool tip win over longer ones that merely begin with it.
    const QWidget* Found = nullptr;
    for (const QWidget* Widget : QApplication::allWidgets())
        if (Widget->isVisible() && Widget->toolTip().startsWith(QString::fromStdString(Name)) &&
            (!Found || Widget->toolTip().size() < Found->toolTip().size()))
            Found = Widget;
    // ASSERT_TRUE leaves only this function. The calling command still goes on with its next
    // statement, and RunCommands stops afterwards.
    ASSERT_TRUE(Found) << "There is no button " << Name;
    // FUser addresses a control by its number within a parent, so the button's Id property is used
    // together with its direct parent.
    FUser(*Found->parentWidget()).Press(Found->property("Id").toInt(), Button);
}

void FBuilderGuide::Press(std::istream& Words)
{
    PressButton(ReadRest(Words));
}
void FBuilderGuide::RightClick(std::istream& Words)
{
    PressButton(ReadRest(Words), Qt::RightButton);
}

void FBuilderGuide::Pick(std::istream& Words)
{
    QWidget* Window = QApplication::activeWindow();
    // Takes the first combo box that Qt finds, so the command suits windows in which only one
    // matters.
    const QComboBox* Box = Window->findChild<QComboBox*>();
    ASSERT_TRUE(Box) << "There is nothing to pick from";
    FUser(*Window).Pick(Box->property("Id").toInt(), ReadRest(Words).c_str());
}
void FBuilderGuide::Mark(std::istream& Words)
{
    QWidget* Window = QApplication::activeWindow();
    const QAbstractItemView* List = Window->findChild<QAbstractItemView*>();
    ASSERT_TRUE(List) << "There is no list";
    FUser(*Window).ClickMark(List->property("Id").toInt(), ReadRest(Words).c_str());
}

// Types values such as Width=96 into the active window's property list.
static void TypeProperties(std::istream& Words)
{
    constexpr const char *Current = "*", *UseCurrent = "\u2190";
    constexpr INT List = 1;
    QWidget* Window = QApplication::activeWindow();
    QTreeView* Tree = Window ? Window->findChild<QTreeView*>() : nullptr;
    ASSERT_TRUE(Tree) << "Nothing has properties";
    // FUser finds controls by their Id property. Giving the tree a number here lets ClickRow
    // address it.
    Tree->setProperty("Id", List);
    // Settings are separated by white space, so a value can't contain any. "Width=96" clicks the
    // row "Width" and then types "96" and a line end.
    for (std::string Setting; Words >> Setting;)
    {
        const size_t End = Setting.find('=');
        FUser(*Window).ClickRow(List, Setting.substr(0, End).c_str());
        const std::string Value = Setting.substr(End + 1);
        // The value * isn't typed. It presses the row's arrow button instead, which takes over the
        // object selected in a browser. The row must have been clicked before, as this applies to
        // the current row.
        Value == Current ? FUser(*Window).PressText(UseCurrent) : FUser::TypeText((Value + "\n").c_str());
    }
}

void FBuilderGuide::Build(std::istream& Words)
{
    std::string Name;
    Words >> Name;
    // The right button opens the shape's settings, which then become the active window.
    // TypeProperties and Dialog rely on that, so this must come first.
    PressButton(Name, Qt::RightButton);
    TypeProperties(Words);
    const FUser Dialog(*QApplication::activeWindow());
    // Building comes before cancelling, so the shape exists by the time the settings are
    // dismissed.
    Dialog.Press(ID_BuilderBuild);
    Dialog.Press(ID_Cancel);
}

void FBuilderGuide::SetProperties(std::istream& Words)
{
    PressButton("Actor Properties");
    // TypeProperties works on the active window. Bringing this one to the top and handling the
    // pending messages makes it active, even if it was already open behind others.
    GEditor->ActorPropertiesWindow->BringWindowToTop();
    PumpMessages();
    TypeProperties(Words);
    // Makes the main window active again, so that the next command doesn't go to the property
    // window.
    GEditorFrame->BringWindowToTop();
}

void FBuilderGuide::SetLevelProperties(std::istream& Words)
{
    FUser::Key("F6");
    TypeProperties(Words);
    GEditorFrame->BringWindowToTop();
}

// Reduces a menu row to the name that scripts use. "&Open...\tCtrl+O" becomes "Open": the & goes,
// and the text ends at the first tab or full stop. A text with neither is kept whole.
static std::string GetRowName(const QAction* Row)
{
    const std::string Text = Row->text().remove(u'&').toStdString();
    return Text.substr(0, Text.find_first_of("\t."));
}

void FBuilderGuide::Choose(std::istream& Words)
{
    QWidget* Window = QApplication::activeWindow();
    // An open context menu comes before the menu bar. This is how a row can be chosen after
    // OpenMenu, whose right click has opened the popup.
    const QWidget* Menu = QApplication::activePopupWidget();
    if (!Menu && Window)
        Menu = Window->findChild<QMenuBar*>();
    ASSERT_TRUE(Menu) << "There is no menu";
    QList<QAction*> Rows = Menu->actions();
    INT Command = 0;
    // Walks down the menus by name without opening them. For "Movers, Key 1", the row Movers
    // replaces Rows with its submenu, and Key 1 is then searched there.
    for (const std::string& Name : ReadList(Words))
    {
        const auto Found = std::ranges::find(Rows, Name, GetRowName);
        ASSERT_TRUE(Found != Rows.end()) << "There is no row " << Name;
        const QAction* Row = *Found;
        // Each row on the way overwrites Command, so the number of the last row is the one that is
        // chosen.
        Command = Row->data().toInt();
        if (Row->menu())
            Rows = Row->menu()->actions();
    }
    FUser(*Window).Choose(Command);
}

void FBuilderGuide::Key(std::istream& Words)
{
    FUser::Key(ReadRest(Words).c_str());
}

void FBuilderGuide::Resize(std::istream& Words)
{
    const auto [X, Y] = ReadNumbers<2>(Words);
    QApplication::activeWindow()->resize(INT(X), INT(Y));
}

void FBuilderGuide::Return(std::istream& Words)
{
    GEditorFrame->BringWindowToTop();
    PumpMessages();
}

void FBuilderGuide::Answer(std::istream& Words)
{
    // Only registers the answer and returns at once; the dialog is opened by a later command. The
    // text is copied into the lambda because Words no longer exists when the dialog appears.
    FUser::InNextDialog(
        [Text = ReadRest(Words)](const FUser& Dialog)
        {
            // Selects what the field already contains, so that the typed text replaces it instead
            // of being added.
            FUser::Key("Ctrl+A");
            FUser::TypeText(Text.c_str());
            Dialog.PressText("OK");
        });
}

void FBuilderGuide::Agree(std::istream& Words)
{
    // Like Answer, this must precede the command that asks the question. It stays pending until a
    // dialog appears.
    FUser::InNextDialog([](const FUser& Dialog) { Dialog.PressText("Yes"); });
}

static void ChooseFile(INT Command, const std::string& Name, const char* Button)
{
    // The answer must be registered before the menu command, because a modal dialog keeps Choose
    // from returning until it is closed. Name and Button are captured by value, so the lambda
    // doesn't depend on this call's variables.
    FUser::InNextDialog([=](const FUser& Dialog) { Dialog.ChooseFile(Name.c_str(), Button); });
    FUser(*GEditorFrame).Choose(Command);
    GEditorFrame->BringWindowToTop();
}
void FBuilderGuide::Save(std::istream& Words)
{
    ChooseFile(CMD_MapSaveAs, ReadRest(Words), "Save");
}
void FBuilderGuide::Open(std::istream& Words)
{
    ChooseFile(CMD_MapOpen, ReadRest(Words), "Open");
}

void FBuilderGuide::ChooseClass(std::istream& Words)
{
    FUser(*GEditorFrame).Choose(CMD_ShowActorBrowser);
    // Base classes must be named from the top down. For "Pawn, Prowler", the row Prowler can be
    // clicked only after Pawn has been expanded.
    for (const std::string& Name : ReadList(Words))
    {
        FUser(*GBrowserActor).ClickRow(ID_ClassTree, Name.c_str());
        FUser::Key("Right"); // expands the class, if it has subclasses
    }
    GEditorFrame->BringWindowToTop();
}

void FBuilderGuide::MakeClass(std::istream& Words)
{
    FUser::InNextDialog(
        [Name = ReadRest(Words)](const FUser& Dialog)
        {
            Dialog.Type(ID_PackageEdit, "Own");
            Dialog.Type(ID_NameEdit, Name.c_str());
            Dialog.Press(ID_Ok);
        });
    // The class selected in the browser becomes the base class, so ChooseClass normally runs
    // before. The main window isn't brought back afterwards, so that following Type commands can
    // reach the script that opens.
    FUser(*GBrowserActor).Choose(CMD_ClassNew);
}

void FBuilderGuide::Type(std::istream& Words)
{
    // The line goes to whatever has the keyboard focus. RunCommands cuts each command at //, so a
    // typed line can't contain a comment of that kind.
    FUser::TypeText((ReadRest(Words) + "\n").c_str());
}

void FBuilderGuide::ChooseSound(std::istream& Words)
{
    FUser(*GEditorFrame).Choose(CMD_ShowSoundBrowser);
    const FUser User(*GBrowserSound);
    // Pressed before the row is clicked, so that the search for the sound doesn't depend on the
    // group that was shown last.
    User.Press(ID_AllGroups);
    User.ClickRow(ID_Sounds, ReadRest(Words).c_str());
    GEditorFrame->BringWindowToTop();
}

// ---- Views -------------------------------------------------------------------------------------------------

static UViewport* FindView(std::istream& Words)
{
    // Views are recognised by their current drawing mode, not by their position. "Depth" therefore
    // finds a perspective view only while it is in the mode VIEW_Lit.
    static constexpr struct
    {
        const char* Name;
        INT Mode;
    } Names[] = {{"Top", VIEW_Top}, {"Front", VIEW_Front}, {"Side", VIEW_Side}, {"Depth", VIEW_Lit}};
    std::string Name;
    Words >> Name;
    for (const auto& Row : Names)
        for (const auto& Frame : GLevelFrame->Frames)
            if (Row.Name == Name && Frame->Viewport->Actor->RendMap == Row.Mode)
                return Frame->Viewport;
    throw std::runtime_error("There is no view " + Name);
}

static FUser In(const UViewport* View)
{
    // Leads from the engine's view to the window that shows it. The cast is there only for the
    // call of GetWindowHandle; callers keep their views const.
    return FUser(*WWindow::Find(const_cast<UViewport*>(View)->GetWindowHandle()));
}

// Returns the pixel at which View shows Point.
static FWindowPoint ProjectPoint(const UViewport* View, const FVector& Point)
{
    const APlayerPawn* Camera = View->Actor;
    const FVector Off = Point - Camera->Location;
    const INT Mode = Camera->RendMap;
    // Turns the offset from the camera into right, down and depth. Z is negated in the front and
    // side views because pixels count downwards while the level's Z points up. Orthographic views
    // get depth 1, so the division below changes nothing. In the perspective view the point must
    // lie in front of the camera, or the division gives a meaningless pixel.
    const FVector Seen = Mode == VIEW_Top     ? FVector(Off.X, Off.Y, 1)
                         : Mode == VIEW_Front ? FVector(Off.X, -Off.Z, 1)
                         : Mode == VIEW_Side  ? FVector(Off.Y, -Off.Z, 1)
                                              : Off.TransformVectorBy(GMath.ViewCoords / Camera->Rotation);
    // Pixels per unit of the level. An orthographic view 800 pixels wide with ViewZoom 24000 gives
    // 800 * 15 / 24000 = 0.5, so a point 128 units right of the camera lies 64 pixels right of the
    // centre. In perspective, the factor is pi / 360, which turns the angle in degrees into half
    // of it in radians: at 90 degrees the tangent is 1, and the scale is half the width.
    const FLOAT Scale = View->IsOrtho() ? View->SizeX * 15 / Camera->ViewZoom
                                        : View->SizeX / 2 / std::tan(Camera->ViewFov * 0.0087266463f);
    return {View->SizeX / 2 + appRound(Seen.X / Seen.Z * Scale),
            View->SizeY / 2 + appRound(Seen.Y / Seen.Z * Scale)};
}

void FBuilderGuide::SetOrthographicViews(std::istream& Words)
{
    const auto [X, Y, Z, Width] = ReadNumbers<4>(Words);
    for (const auto& Frame : GLevelFrame->Frames)
        if (Frame->Viewport->IsOrtho())
        {
            Frame->Viewport->Actor->Location = FVector(X, Y, Z);
            // The inverse of the scale in ProjectPoint: with ViewZoom = Width * 15, the scale
            // becomes SizeX / Width, so the view spans exactly Width units. Width must not be 0.
            Frame->Viewport->Actor->ViewZoom = Width * 15;
        }
    GEditor->RedrawViews(GEditor->EditLevel);
}

void FBuilderGuide::SetCamera(std::istream& Words)
{
    // FindView reads the name from a stream, so the fixed name is wrapped in one.
    std::istringstream Depth("Depth");
    APlayerPawn* Camera = FindView(Depth)->Actor;
    Camera->Location = ReadLocation(Words);
    // The second place is a point to look at, so the new location must already be set when the
    // direction is computed. "300 256 60, 528 256 60" gives the direction (228, 0, 0), along the X
    // axis.
    Camera->Rotation = (ReadLocation(Words) - Camera->Location).Rotation();
    GEditor->RedrawViews(GEditor->EditLevel);
}

// Selects a texture: types its name into the browser's filter, and clicks the first texture that is left.
void FBuilderGuide::ChooseTexture(std::istream& Words)
{
    // A pixel near the upper left corner, which lies on the first texture shown. The textures are
    // drawn in a viewport and aren't rows of a list, so they can be reached only by position.
    constexpr FWindowPoint First{20, 20};
    PressButton("Texture Browser");
    // The filter must be set before the click, because it decides which texture comes first. A
    // name that fits several textures selects the first of them.
    FUser(*GBrowserTexture).Type(ID_TextureFilter, ReadRest(Words).c_str());
    for (const UViewport* View : GEditor->Client->Viewports)
        if (FString(View->GetName()) == TEXT("TextureBrowser"))
            In(View).ClickAt(First);
    GEditorFrame->BringWindowToTop();
}

void FBuilderGuide::Click(std::istream& Words)
{
    // The view's name comes first in the command, so it must be taken from Words before
    // ReadLocation runs.
    const UViewport* View = FindView(Words);
    In(View).ClickAt(ProjectPoint(View, ReadLocation(Words)));
}
void FBuilderGuide::OpenMenu(std::istream& Words)
{
    const UViewport* View = FindView(Words);
    In(View).ClickAt(ProjectPoint(View, ReadLocation(Words)), Qt::RightButton);
}

void FBuilderGuide::Add(std::istream& Words)
{
    std::string Class, Place;
    Words >> Class;
    // Place keeps its leading space, so "Top" + Place becomes "Top 8 256 120", a complete argument
    // for Click.
    std::getline(Words, Place);
    std::istringstream Top("Top" + Place), Front("Front" + Place), Row("Add " + Class + " here");
    // The top view shows X and Y, the front view X and Z, so the two clicks together give all
    // three coordinates. The right click must come second, since it opens the menu in which Choose
    // then looks for the row.
    Click(Top);
    OpenMenu(Front);
    Choose(Row);
}

static void DragFrom(const FUser& User, const FWindowPoint& From, const FWindowPoint& To)
{
    // Passes through the middle, so that the view sees the mouse move in steps and not in one
    // jump. From (100, 40) to (200, 80), it stops at (150, 60).
    User.Drag({From, {(From.X + To.X) / 2, (From.Y + To.Y) / 2}, To});
}
void FBuilderGuide::Drag(std::istream& Words)
{
    const UViewport* View = FindView(Words);
    // The start is read in its own statement. As two arguments of one call, both places could be
    // read from Words in either order.
    const FWindowPoint From = ProjectPoint(View, ReadLocation(Words));
    DragFrom(In(View), From, ProjectPoint(View, ReadLocation(Words)));
}

void FBuilderGuide::DragCorner(std::istream& Words)
{
    const FWindowRect Rect = G2DShapeEditor->GetClientRect();
    const auto ReadCorner = [&]() -> FWindowPoint
    {
        const auto [X, Y] = ReadNumbers<2>(Words);
        // Coordinates count from the middle of the window, one pixel per unit, with Y upwards. In
        // an area of 600 by 400 pixels, "128 64" is the pixel (428, 136).
        return {Rect.XL / 2 + INT(X), Rect.YL / 2 - INT(Y)};
    };
    const FWindowPoint From = ReadCorner();
    DragFrom(FUser(*G2DShapeEditor), From, ReadCorner());
}

// ---- Checking results --------------------------------------------------------------------------------------

void FBuilderGuide::ExpectAnswer(std::istream& Words)
{
    std::string Topic, Item, Value;
    // Splits "MAP BRUSHES 3" at the spaces. The answer is compared as text, so "3" and "3.0"
    // differ, and the expected value is a single word.
    Words >> Topic >> Item >> Value;
    FStringOutputDevice Answer;
    GEditor->Get(*appFromUtf8(Topic), *appFromUtf8(Item), Answer);
    EXPECT_EQ(appToUtf8(*Answer), Value);
}

void FBuilderGuide::ExpectValue(std::istream& Words)
{
    std::string Actor, Name;
    // The actor's name ends at the first point. In "Torch.LightRadius 20", the actor is Torch and
    // the property LightRadius; the rest, which may contain spaces, is the expected value.
    std::getline(Words >> std::ws, Actor, '.');
    Words >> Name;
    std::istringstream Parts(Name);
    EXPECT_EQ(GetActorValue(FindActor(GEditor->EditLevel, Actor), Parts), ReadRest(Words));
}

// Takes a picture of the main window with the active window in front of it.
void FBuilderGuide::TakePicture(std::istream& Words)
{
    QWidget* Frame = GetFrame();
    QPixmap Picture = Frame->grab();
    // The difference of the positions places the window as on the screen; what lies outside the
    // main window is cut off. The painter is a temporary object, so it has finished before the
    // picture is converted.
    if (QWidget* Active = QApplication::activeWindow(); Active && Active != Frame)
        QPainter(&Picture).drawPixmap(Active->pos() - Frame->pos(), Active->grab());
    // OnPicture must be set before this command runs, because calling an empty std::function
    // throws.
    OnPicture(Picture.toImage());
}

// Returns the process of the game that the editor has started, and sets Map to the map on its command line.
static pid_t FindGame(std::filesystem::path& Map)
{
    for (const auto& Entry : std::filesystem::directory_iterator("/proc"))
    {
        // Names that aren't numbers, such as "self", give 0, and the check of Process below skips
        // them.
        const pid_t Process = std::atoi(Entry.path().filename().c_str());
        std::string Line, Word;
        // The arguments in cmdline are separated by null characters, not line ends, so getline
        // reads them all at once. The inner loop then splits them.
        std::getline(std::ifstream(Entry.path() / "cmdline"), Line);
        std::istringstream Words(Line);
        // Accepts only a process that leads its own session, which tells the started game from
        // ordinary child processes. The leader of the test's own session is excluded.
        if (Process && getsid(Process) == Process && Process != getsid(0))
            while (std::getline(Words, Word, '\0'))
                if (Word.starts_with(getenv("HOME")))
                {
                    Map = Word;
                    return Process;
                }
    }
    // Map is left unchanged here. A PlayedMap that is still empty thus shows that no game was
    // found.
    return 0;
}

void FBuilderGuide::Play(std::istream&)
{
    constexpr INT Timeout = 60;
    PressButton("Play Map!");
    const pid_t Process = FindGame(PlayedMap);
    ASSERT_TRUE(Process) << "No game has started";
    const std::string LoadedMessage = "Bringing Level " + PlayedMap.stem().string();
    std::string Log;
    // Reads the whole log again once a second, for at most 60 seconds. For a map First.kvnr, it
    // waits for "Bringing Level First".
    for (INT Seconds = 0; Seconds < Timeout && Log.find(LoadedMessage) == Log.npos; Seconds++)
    {
        sleep(1);
        Log = ReadFile("Documents/Veltharn Saga/Game.log");
    }
    // Ends the game before the result is checked, so no process is left behind when the level
    // didn't load.
    kill(Process, SIGKILL);
    EXPECT_NE(Log.find(LoadedMessage), Log.npos) << Log;
}

// ---- Command table and execution ---------------------------------------------------------------------------

const FBuilderGuide::FGuideCommand FBuilderGuide::Commands[] = {
    {"build", &FBuilderGuide::Build},
    {"press", &FBuilderGuide::Press},
    {"ask", &FBuilderGuide::RightClick},
    {"pick", &FBuilderGuide::Pick},
    {"mark", &FBuilderGuide::Mark},
    {"choose", &FBuilderGuide::Choose},
    {"key", &FBuilderGuide::Key},
    {"size", &FBuilderGuide::Resize},
    {"back", &FBuilderGuide::Return},
    {"answer", &FBuilderGuide::Answer},
    {"agree", &FBuilderGuide::Agree},
    {"save", &FBuilderGuide::Save},
    {"open", &FBuilderGuide::Open},
    {"class", &FBuilderGuide::ChooseClass},
    {"new", &FBuilderGuide::MakeClass},
    {"type", &FBuilderGuide::Type},
    {"texture", &FBuilderGuide::ChooseTexture},
    {"sound", &FBuilderGuide::ChooseSound},
    {"add", &FBuilderGuide::Add},
    {"set", &FBuilderGuide::SetProperties},
    {"level", &FBuilderGuide::SetLevelProperties},
    {"view", &FBuilderGuide::SetOrthographicViews},
    {"look", &FBuilderGuide::SetCamera},
    {"click", &FBuilderGuide::Click},
    {"menu", &FBuilderGuide::OpenMenu},
    {"drag", &FBuilderGuide::Drag},
    {"corner", &FBuilderGuide::DragCorner},
    {"is", &FBuilderGuide::ExpectAnswer},
    {"has", &FBuilderGuide::ExpectValue},
    {"picture", &FBuilderGuide::TakePicture},
    {"play", &FBuilderGuide::Play},
};

// Called at regular intervals. Closes a dialog that was already open at the last call: no command has
// answered it, so it would block the test forever.
static void CloseUnansweredDialogs()
{
    // The dialog that was open at the last call. A QPointer becomes null when the dialog is destroyed, while
    // a plain pointer could match a new dialog at the same address.
    static QPointer<QWidget> Last;
    QWidget* Dialog = QApplication::activeModalWidget();
    // The exchange stores the current dialog and yields the previous one in a single step. A new
    // dialog differs from Last at the first call and is spared; at the next call it matches and is
    // closed. Two calls without a dialog also match, hence the check for null. A dialog whose
    // property Served is true stays open.
    if (std::exchange(Last, Dialog) == Dialog && Dialog && !Dialog->property("Served").toBool())
    {
        // Reports the dialog's texts, so that the log shows which question had no answer. These
        // failures also make RunCommands stop.
        for (const QLabel* Label : Dialog->findChildren<QLabel*>())
            ADD_FAILURE() << Label->text().toStdString();
        Dialog->close();
    }
}

void FBuilderGuide::RunCommands(std::istream& Text)
{
    // The timer must run beside the commands, because a command that opens a modal dialog doesn't
    // return until it is closed. As a local variable, it stops with this function.
    QTimer Timer;
    QObject::connect(&Timer, &QTimer::timeout, CloseUnansweredDialogs);
    // Calls CloseUnansweredDialogs every 5 seconds. It closes a dialog that was already open at the last
    // call, because no command has answered it. A file dialog can need some seconds until a command can
    // answer it. With a shorter interval, CloseUnansweredDialogs would close such a dialog before it was
    // answered.
    Timer.start(5000);
    std::string Line, Name;
    // Blank lines and comments are counted too, so Number matches the line in the script.
    for (INT Number = 1; std::getline(Text, Line) && !HasFailure(); Number++)
    {
        SCOPED_TRACE("Line " + std::to_string(Number) + ", " + Line);
        // Without a comment, find returns npos and the whole line is kept.
        std::istringstream Words(Line.substr(0, Line.find("//")));
        if (!(Words >> Name))
            continue;
        const auto Command = std::ranges::find(Commands, Name, &FGuideCommand::Name);
        ASSERT_TRUE(Command != std::end(Commands)) << "There is no such command";
        try
        {
            (this->*Command->Execute)(Words);
        }
        catch (const std::runtime_error& Error)
        {
            // The trace above is still in force here, so the failure names the command's line. The
            // loop then ends at its next check.
            ADD_FAILURE() << Error.what();
        }
        // Lets the editor react to the command, so that the next one meets its result.
        Tick();
    }
}
