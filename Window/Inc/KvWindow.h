#pragma once
// Windows and their messages. All of it belongs to the main thread.

#include <functional>
#include <memory>
#include <span>
#include "Core.h"

#define WINDOW_API KV_EXPORT

// Names a native window; 0 is none. The number of a window that is gone is never used again, so a handle can be
// kept and asked at any time.
using FWindowHandle = DWORD;

struct FWindowPoint
{
    INT X, Y;
};
struct FWindowRect
{
    INT X, Y, XL, YL; // place and size
};

// What a native window is. Without any of these it has a border and buttons, and stands on its own.
enum EWindowStyle : DWORD
{
    WS_Child = 0x1,    // lies inside its parent
    WS_Popup = 0x2,    // stands on its own, without border
    WS_Tool = 0x4,     // has a small border, and no place among the desktop's programs
    WS_Visible = 0x8,  // is shown at once
    WS_Opaque = 0x10,  // OnPaint fills all of it, so nothing is drawn before
    WS_Menu = 0x20,    // may get a menu; its client area lies below
    WS_Caption = 0x40, // with WS_Child: has a border and buttons, and is moved about in its parent
    WS_NoFocus = 0x80, // leaves the keys where they are when it is shown or clicked, such as a bar
};
constexpr INT WINDOW_AnyPlace = MININT; // the desktop chooses

// Flags of the mouse handlers: what is held down
enum EMouseFlags : DWORD
{
    MOUSE_Left = 0x01,
    MOUSE_Right = 0x02,
    MOUSE_Middle = 0x04,
    MOUSE_Shift = 0x20,
    MOUSE_Ctrl = 0x40,
    MOUSE_Alt = 0x80,
};

// Commands that the library's own windows send to their owner; the value is a control's number
enum EWindowCommand : INT
{
    WC_RightClick = 1973,     // on a check box
    WC_Click = 1975,          // on a button
    WC_TreeRightClick = 1976, // on a tree, whose row under the mouse is the current one by then
    WC_CheckMark = 1979,      // the user has changed a mark in a check list
};

enum EPointer : INT
{
    POINTER_Arrow,
    POINTER_Cross,
};

enum EWindowFont : INT
{
    FONT_Program, // that of all windows
    FONT_Fixed,   // all letters are as wide, at the same size
};

// Starts windowing, once, after the core. Until then GDesktop is the terminal.
WINDOW_API void InitWindowing();

// The colours of all windows, in place of the desktop's
WINDOW_API void SetWindowColors(DWORD Window, DWORD Field, DWORD Text);

// Whether there is a screen. Without one, windows exist unseen.
WINDOW_API UBOOL HasScreen();
WINDOW_API FWindowRect GetScreenRect();

// Whether the user works with one of this program's windows
WINDOW_API UBOOL IsInForeground();

// Handles all events and commands that wait, then throws on what a handler threw. Every loop of a program calls
// this, and none may leave its events to the toolkit, which can't carry errors.
WINDOW_API void PumpMessages();

// Runs a loop inside a handler, such as that of a dialog, until IsDone or the program is to end.
WINDOW_API void PumpMessagesUntil(const std::function<UBOOL()>& IsDone);

// For work that takes long: paints, and does nothing else. What is clicked and typed meanwhile is dropped, and timers
// pass by. Posted commands and new sizes wait for the next PumpMessages.
WINDOW_API void PumpPainting();

// The name that tools see a window under
constexpr INT WINDOW_ClassNameSize = 256;
WINDOW_API void MakeWindowClassName(TCHAR* Result, const TCHAR* Name);

// Begins the body of every window class.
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

// A window and the object that handles its messages. Either may go first: the object outlives a window that the user
// closes or that goes with its parent, and takes its window along when it is deleted. It may be deleted inside its own
// handlers, as long as they touch no member afterwards.
//
// A handler that throws the text "NoRoute" leaves its message to CallDefaultProc.
class WINDOW_API WWindow
{
public:
    explicit WWindow(FName InPersistentName = NAME_None, WWindow* InOwnerWindow = nullptr);
    WWindow(const WWindow&) = delete;
    WWindow& operator=(const WWindow&) = delete;
    virtual ~WWindow();
    KV_OPERATOR_NEW

    FName PersistentName; // also the section that keeps its place
    WWindow* OwnerWindow;
    FWindowHandle hWnd = 0; // 0 while there is no native window
    UBOOL bShow = 0;        // whether it is shown, as far as the program knows
    FNotifyHook* NotifyHook = nullptr;

    virtual void Serialize(FArchive& Ar); // objects and names that it keeps alive
    virtual const TCHAR* GetPackageName() { return TEXT("Window"); }
    virtual void GetWindowClassName(TCHAR* Result) { MakeWindowClassName(Result, TEXT("WWindow")); }

    // Handlers
    virtual void CallDefaultProc(); // hands input on to the window around this one
    virtual void OnCreate() {}
    virtual void OnDestroy() {} // the native window still stands
    virtual void OnClose() { MaybeDestroy(); }
    virtual void OnShowWindow(UBOOL Show) {}
    virtual void OnSize(DWORD Flags, INT NewX, INT NewY) {}
    virtual void OnMove(INT NewX, INT NewY) {}
    virtual void OnPaint() {}
    virtual void OnSetFocus() {}
    virtual void OnKillFocus() {}
    virtual void OnCommand(INT Command) {}
    virtual void OnTimer() {}
    virtual void OnKeyDown(INT Key)
    {
        CallDefaultProc();
    } // KvKeys.h has the numbers, and what is held with it
    virtual void OnKeyUp(INT Key) { CallDefaultProc(); }
    virtual void OnChar(TCHAR Character) {}
    virtual void OnMouseMove(DWORD Flags, INT X, INT Y) {}
    virtual void OnMouseTravel(INT X, INT Y) {} // while it is captured
    virtual void OnMouseWheel(INT Steps) { CallDefaultProc(); }
    virtual void OnLeftButtonDown(DWORD Flags, INT X, INT Y) {}
    virtual void OnLeftButtonUp(DWORD Flags, INT X, INT Y) {}
    virtual void OnLeftButtonDoubleClick(DWORD Flags, INT X, INT Y) { OnLeftButtonDown(Flags, X, Y); }
    virtual void OnRightButtonDown(DWORD Flags, INT X, INT Y) {}
    virtual void OnRightButtonUp(DWORD Flags, INT X, INT Y) {}
    virtual void OnMiddleButtonDown(DWORD Flags, INT X, INT Y) {}
    virtual void OnMiddleButtonUp(DWORD Flags, INT X, INT Y) {}

    // The native window. OnCreate runs inside the call.
    void PerformCreateWindowEx(const TCHAR* Title, DWORD Style, INT X, INT Y, INT XL, INT YL,
                               FWindowHandle Parent = 0);
    void MaybeDestroy(); // does nothing without one
    void _CloseWindow(); // as if the user had closed it

    // What it shows
    void Show(UBOOL Show);
    void SetText(const TCHAR* Text);
    FString GetText();
    void MoveWindow(INT X, INT Y, INT XL, INT YL);
    FWindowRect GetWindowRect(); // on the screen, or in its parent
    FWindowRect GetClientRect();
    void ScreenToClient(INT& X, INT& Y);
    FWindowPoint ClientToScreen(FWindowPoint Place = {});
    FWindowPoint GetMousePlace(); // in its client area, or beside it
    void InvalidateWindow();      // paints it when there is time
    void UpdateWindow();          // paints it now
    UBOOL IsVisible();            // whether any of it can be seen
    void EnableWindow(UBOOL Enable);
    void SetFullscreen(UBOOL Fullscreen);
    UBOOL IsFullscreen();
    void SetMaximized(UBOOL Maximized);
    UBOOL IsMaximized();
    void SetMinimized(UBOOL Minimized); // restored, it is as large as before
    UBOOL IsMinimized();
    void BringWindowToTop(); // out of the desktop's bar, too
    void SetFocus();
    UBOOL HasFocus();
    void SetNotifyHook(FNotifyHook* Hook) { NotifyHook = Hook; }

    // Hides the mouse, if it is in the window, and reports how far it goes, without end; or lets it free. A window
    // that loses the focus loses the mouse, too.
    void SetMouseCapture(UBOOL Capture);

    void SetPointer(EPointer Pointer);
    void SetFont(EWindowFont Font); // of what lies inside, too

    void SetMenu(std::unique_ptr<class FMenu> InMenu); // null takes it away
    FMenu* GetMenu() const { return Menu.get(); }
    void SetToolTip(const TCHAR* Text);
    void SetCaptioned(UBOOL Captioned); // of a window with WS_Caption: whether it has that border now

    // Moves a window that stands on its own into another one, without its border; 0 lets it out again, with the place
    // and size that it had. Inside, it goes with the other window. Handlers of its own mouse and keys post a command for that.
    void SetParent(FWindowHandle Parent);

    // Calls OnTimer again and again, until the window goes or the time is 0. Each window has one timer.
    void SetTimer(INT Milliseconds);

    // Keeps a free-standing window's place from run to run, in its section of a settings file.
    void LoadPlace(const TCHAR* Filename = nullptr);
    void SavePlace(const TCHAR* Filename = nullptr);

    // Controls, in the order in which they were made
    TArray<class WControl*> Controls;
    WControl* GetControl(INT Id); // null where there is none

    // The object of a window that lives, or null
    static WWindow* Find(FWindowHandle Handle);

    // Commands carry a number and a value. Sent ones are handled before the call returns, posted ones by the next
    // PumpMessages. Those for a window that is gone are dropped.
    static void SendCommand(FWindowHandle Handle, INT Command, INT Value = 0);
    static void PostCommand(FWindowHandle Handle, INT Command, INT Value = 0);
    static INT GetCommandValue(); // of the command that is being handled

    static TArray<WWindow*> _Windows; // those with a native window

protected:
    // Makes the toolkit's window. The default has nothing in it but what OnPaint draws.
    virtual void* CreateNative(void* Parent, DWORD Style);

    // A window that nobody owns: the pump deletes it once its native window is gone.
    UBOOL bDeleteWhenGone = 0;

private:
    friend struct FNative;

    void* Native = nullptr; // the toolkit's window
    std::unique_ptr<FMenu> Menu;
    std::shared_ptr<struct FOutside> Outside; // how it stood before SetParent
    UBOOL bDestroying = 0;
};
