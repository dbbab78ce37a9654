#pragma once
// Windows and their messages. Use only on the main thread.

#include <functional>
#include <memory>
#include <span>
#include "Core.h"

#define WINDOW_API KV_EXPORT

// Identifies a native window; 0 stands for none. Handles are never reused, so a handle can be kept and
// checked at any time.
using FWindowHandle = DWORD;

struct FWindowPoint
{
    INT X, Y;
};
struct FWindowRect
{
    INT X, Y, XL, YL; // position and size of a rectangle
};

// Style of a native window. Without any of these flags, it is a top-level window with border and buttons.
enum EWindowStyle : DWORD
{
    WS_Child = 0x1,    // a window inside of its parent
    WS_Popup = 0x2,    // a top-level window without border
    WS_Tool = 0x4,     // a tool window: has a small border, and isn't listed in the desktop's task bar
    WS_Visible = 0x8,  // the window is shown as soon as it is created
    WS_Opaque = 0x10,  // OnPaint fills the whole window, so the background isn't cleared
    WS_Menu = 0x20,    // the window can have a menu, above its client area
    WS_Caption = 0x40, // with WS_Child: has border and buttons, and can be moved inside of its parent
    WS_NoFocus = 0x80, // the window doesn't take the focus when it is shown or clicked
};
constexpr INT WINDOW_DefaultPosition = MININT; // lets the desktop choose where to open the window

// Flags of mouse events: pressed buttons and modifier keys
enum EMouseFlags : DWORD
{
    MOUSE_Left = 0x01,
    MOUSE_Right = 0x02,
    MOUSE_Middle = 0x04,
    MOUSE_Shift = 0x20,
    MOUSE_Ctrl = 0x40,
    MOUSE_Alt = 0x80,
};

// Commands that controls send to their owner. The value that is sent with the command is the control's number
enum EWindowCommand : INT
{
    WC_RightClick = 1973,     // right click on a check box
    WC_Click = 1975,          // click on a button
    WC_TreeRightClick = 1976, // right click on a tree's item, which is now the current one
    WC_CheckMark = 1979,      // the user has changed a mark in a check list
};

enum EPointer : INT
{
    POINTER_Arrow,
    POINTER_Cross,
};

enum EWindowFont : INT
{
    FONT_Program, // the default font of all windows
    FONT_Fixed,   // a monospaced font, as large as FONT_Program
};

// Initialises the window library. Call it once, after the core has started. Until then, the program shows
// messages and asks questions in the terminal. Afterwards, it uses message boxes.
WINDOW_API void InitWindowing();

// Overrides the desktop's colours for all windows
WINDOW_API void SetWindowColors(DWORD Window, DWORD Field, DWORD Text);

// Returns whether there is a display. Without one, windows exist invisibly.
WINDOW_API UBOOL HasScreen();
WINDOW_API FWindowRect GetScreenRect();

// Returns whether one of this program's windows is active
WINDOW_API UBOOL IsInForeground();

// Handles all waiting events and posted commands. If an event handler has thrown an exception, throws it
// again to the caller. Every event loop of the program must call this function. Never use the toolkit's own
// event loops, because exceptions can't pass through them.
WINDOW_API void PumpMessages();

// Handles events until IsDone returns 1 or the program exits. An event handler can call this function to wait
// for something, while the program's windows keep working. For example, DoModal waits in this way until the
// user has closed the dialog.
WINDOW_API void PumpMessagesUntil(const std::function<UBOOL()>& IsDone);

// Call this during long operations: it only repaints windows. Clicks and keys are discarded, and timers are
// skipped. Posted commands and size changes wait for the next PumpMessages.
WINDOW_API void PumpPainting();

// Size of a window's class name, by which external tools identify it
constexpr INT WINDOW_ClassNameSize = 256;
WINDOW_API void MakeWindowClassName(TCHAR* Result, const TCHAR* Name);

// Must be the first line in the body of every window class.
#define KV_WINDOW_CLASS(TClass, Package)                                                                     \
public:                                                                                                      \
    const TCHAR* GetPackageName() override                                                                   \
    {                                                                                                        \
        return TEXT(Package);                                                                                \
    }                                                                                                        \
    void GetWindowClassName(TCHAR* Result) override                                                          \
    {                                                                                                        \
        MakeWindowClassName(Result, TEXT_OF(TClass));                                                        \
    }                                                                                                        \
    ~TClass() override                                                                                       \
    {                                                                                                        \
        MaybeDestroy();                                                                                      \
    }                                                                                                        \
                                                                                                             \
private:

// A window, and the object that handles its messages. The object can outlive its native window, which is
// destroyed when the user closes it or when its parent is destroyed. Deleting the object destroys the native
// window. A handler may delete its own object, if it accesses no member afterwards.
//
// If a handler throws the text "NoRoute", the message goes to CallDefaultProc.
class WINDOW_API WWindow
{
public:
    explicit WWindow(FName InPersistentName = NAME_None, WWindow* InOwnerWindow = nullptr);
    WWindow(const WWindow&) = delete;
    WWindow& operator=(const WWindow&) = delete;
    virtual ~WWindow();
    KV_OPERATOR_NEW

    FName PersistentName; // name of the window, and of the settings section that stores its position
    WWindow* OwnerWindow;
    FWindowHandle hWnd = 0; // handle of the native window; 0 if there is none
    UBOOL IsShown = 0;      // whether the program has shown the window
    FNotifyHook* NotifyHook = nullptr;

    virtual void Serialize(FArchive& Ar); // reports referenced objects and names to the garbage collector
    virtual const TCHAR* GetPackageName() { return TEXT("Window"); }
    virtual void GetWindowClassName(TCHAR* Result) { MakeWindowClassName(Result, TEXT("WWindow")); }

    // Handlers of the window's events
    virtual void CallDefaultProc(); // passes input on to the parent window
    virtual void OnCreate() {}
    virtual void OnDestroy() {} // called while the native window still exists
    virtual void OnClose() { MaybeDestroy(); }
    virtual void OnShowWindow(UBOOL Show) {}
    virtual void OnSize(DWORD Flags, INT NewX, INT NewY) {}
    virtual void OnPaint() {}
    virtual void OnSetFocus() {}
    virtual void OnKillFocus() {}
    virtual void OnCommand(INT Command) {}
    virtual void OnTimer() {}
    virtual void OnKeyDown(INT Key) { CallDefaultProc(); } // key codes and modifiers are those of KvKeys.h
    virtual void OnKeyRepeat(INT Key) { OnKeyDown(Key); }  // the keyboard repeats a key that is held
    virtual void OnKeyUp(INT Key) { CallDefaultProc(); }
    virtual void OnChar(TCHAR Character) {}
    virtual void OnMouseMove(DWORD Flags, INT X, INT Y) {}
    virtual void OnRelativeMouseMove(INT X, INT Y) {} // relative movement of the captured mouse
    virtual void OnMouseWheel(INT Steps) { CallDefaultProc(); }
    virtual void OnButtonDown(DWORD Button, DWORD Flags, INT X, INT Y); // calls one of the next two functions
    virtual void OnLeftButtonDown(DWORD Flags, INT X, INT Y) {}
    virtual void OnRightButtonDown(DWORD Flags, INT X, INT Y) {}
    virtual void OnButtonUp(DWORD Button, DWORD Flags, INT X, INT Y);
    virtual void OnLeftButtonUp(DWORD Flags, INT X, INT Y) {}
    virtual void OnRightButtonUp(DWORD Flags, INT X, INT Y) {}

    // Functions that create and destroy the native window. Creating it calls OnCreate.
    void PerformCreateWindowEx(const TCHAR* Title, DWORD Style, INT X, INT Y, INT XL, INT YL,
                               FWindowHandle Parent = 0);
    void MaybeDestroy(); // destroys the native window, if there is one
    void _CloseWindow(); // acts as if the user had closed the window

    // Functions for the window's text, position, visibility and focus
    void Show(UBOOL Show);
    void SetText(const TCHAR* Text);
    FString GetText();
    void MoveWindow(INT X, INT Y, INT XL, INT YL);
    FWindowRect GetWindowRect(); // relative to the screen; for a child window, relative to its parent
    FWindowRect GetClientRect();
    void ScreenToClient(INT& X, INT& Y);
    FWindowPoint ClientToScreen(FWindowPoint Point = {});
    FWindowPoint GetMousePosition(); // mouse position relative to the client area; can be outside of it
    void InvalidateWindow();         // requests a repaint
    void UpdateWindow();             // repaints immediately
    UBOOL IsVisible();               // whether any part of the window is visible on the screen
    void EnableWindow(UBOOL Enable);
    void SetFullscreen(UBOOL Fullscreen);
    UBOOL IsFullscreen();
    void SetMaximized(UBOOL Maximized);
    UBOOL IsMaximized();
    void SetMinimized(UBOOL Minimized); // minimises the window, or restores it to its previous size
    UBOOL IsMinimized();
    void BringWindowToTop(); // activates the window, and restores it if it is minimised
    void SetFocus();
    UBOOL HasFocus();
    void SetNotifyHook(FNotifyHook* Hook) { NotifyHook = Hook; }

    // Captures the mouse if it is in the window: hides it and reports its relative movement, without limits.
    // Losing the focus releases the mouse.
    void SetMouseCapture(UBOOL Capture);

    void SetPointer(EPointer Pointer);
    void SetFont(EWindowFont Font); // sets the font of this window and of its child windows

    void SetMenu(std::unique_ptr<class FMenu> InMenu); // sets the window's menu; null removes it
    FMenu* GetMenu() const { return Menu.get(); }
    void SetToolTip(const TCHAR* Text);
    void SetCaptioned(UBOOL Captioned); // for windows with WS_Caption: adds or removes the border

    // Moves a top-level window into the window Parent. There it has no border, and is destroyed together with
    // Parent. If Parent is 0, makes it a top-level window again, with its old position and size.
    //
    // Never call this function directly in a handler of the window's own input. It replaces the toolkit's
    // window, which the toolkit still uses until the handler has returned. Post a command instead, and call
    // this function when the command is handled.
    void SetParent(FWindowHandle Parent);

    // Calls OnTimer periodically, until the window is destroyed or the time is set to 0. Each window has one
    // timer.
    void SetTimer(INT Milliseconds);

    // SavePlacement stores the position of a top-level window in its settings section. LoadPlacement restores
    // it at the next start.
    void LoadPlacement(const TCHAR* Filename = nullptr);
    void SavePlacement(const TCHAR* Filename = nullptr);

    // The window's controls, in the order of their creation
    TArray<class WControl*> Controls;
    WControl* GetControl(INT Id); // returns null if no control has this number

    // Returns the object of an existing native window, or null
    static WWindow* Find(FWindowHandle Handle);

    // Commands consist of a number and a value. Sent commands are handled before the call returns, posted
    // ones by the next PumpMessages. Commands for destroyed windows are dropped.
    static void SendCommand(FWindowHandle Handle, INT Command, INT Value = 0);
    static void PostCommand(FWindowHandle Handle, INT Command, INT Value = 0);
    static INT GetCommandValue(); // returns the parameter Value of the command that is being handled

    static TArray<WWindow*> _Windows; // all window objects that have a native window

protected:
    // Creates the toolkit's widget. By default, this is an empty widget, whose contents OnPaint draws.
    virtual void* CreateNative(void* Parent, DWORD Style);

    // For windows without an owner: PumpMessages deletes the object when its native window is destroyed.
    UBOOL IsAutoDeleted = 0;

private:
    friend struct FNative;

    void* Native = nullptr; // the toolkit's QWidget
    std::unique_ptr<FMenu> Menu;
    std::shared_ptr<struct FTopLevelState> TopLevelState; // position and style before SetParent
    UBOOL IsBeingDestroyed = 0;
};
