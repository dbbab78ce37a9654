// kvcc <tool> [parameters] runs a commandlet: a class that does its work in one call. Without a tool it says
// what it can do.

#include <cstdio>
#include "KvProgram.h"

TCHAR GPackage[64] = TEXT("Kvcc");

static void Print(FILE* Stream, const TCHAR* Text)
{
    std::fprintf(Stream, "%s\n", appToUtf8(Text).c_str());
    std::fflush(Stream); // the program may end at any line
}

// Shows the log's warnings, and everything else too where the tool wants it.
class FTerminalLog : public FOutputDevice
{
public:
    void Serialize(const TCHAR* Text, EName Event) override
    {
        const UBOOL IsWarning =
            Event == NAME_Warning || Event == NAME_ExecWarning || Event == NAME_ScriptWarning;
        // A failure may be logged, and then shown to the user, which logs it again.
        if (IsWarning && LastWarning == Text)
            return;
        LastWarning = IsWarning ? Text : TEXT("");
        // With an editor's or a client's flags, a fatal error is shown in full at the end.
        const UBOOL IsError = Event == NAME_Critical && !GIsEditor && !GIsClient;
        WarningCount += IsWarning;
        if (IsWarning || IsError)
            Print(stderr, Text);
        else if (ShowAll && Event != NAME_Critical)
            Print(stdout, Text);
    }

    UBOOL ShowAll = 0;
    INT WarningCount = 0;

private:
    std::u16string LastWarning;
};
static FTerminalLog TerminalLog;

// Tools have no loop that could end early, but for the server: the user must know how to end them.
class FTerminal : public FDesktop
{
public:
    void Quit() override
    {
        if (!GIsRunning)
            std::fputs("kvcc ends when the tool has done its work. Break again to end it now\n", stderr);
    }
};
static FTerminal Terminal;

// Words end at a blank outside quotes.
static FString TakeWord(const TCHAR*& Text)
{
    const TCHAR* Start = Text;
    for (UBOOL Quoted = 0; *Text && (Quoted || *Text != ' '); Text++)
        Quoted ^= *Text == '"';
    const FString Word(INT(Text - Start), Start);
    while (*Text == ' ')
        Text++;
    return Word;
}

// The tool's name is the first word that is no setting of the core.
static FString TakeToolName(const TCHAR*& Parms)
{
    FString Name;
    do
        Name = TakeWord(Parms);
    while (Name.Left(1) == TEXT("-") || Name.InStr(TEXT("=")) != INDEX_NONE);
    return Name;
}

// The tools of the code that is loaded, then those that other modules announce
static TArray<FString> GetToolNames()
{
    TArray<FString> Names;
    for (FObjectCursor It(UClass::StaticClass()); It; ++It)
    {
        const UClass* Class = CastChecked<UClass>(*It);
        if (Class->IsChildOf(UCommandlet::StaticClass()) && !(Class->ClassFlags & CLASS_Abstract))
            Names.AddItem(Class->GetPathName());
    }
    TArray<FRegistryObjectInfo> Announced;
    UObject::GetRegistryObjects(Announced, UClass::StaticClass(), UCommandlet::StaticClass(), 0);
    for (const FRegistryObjectInfo& Info : Announced)
        Names.AddUnique(Info.Name);
    return Names;
}

// Error tells why a tool can't be loaded.
static UClass* LoadTool(const FString& Name, FString& Error)
{
    try
    {
        UClass* Class = UObject::StaticLoadClass(UCommandlet::StaticClass(), nullptr, *Name, nullptr,
                                                 LOAD_ThrowText | LOAD_NoWarnDevice | LOAD_NoLogLine |
                                                     LOAD_AllowCodeOnly);
        return Class && !(Class->ClassFlags & CLASS_Abstract) ? Class : nullptr;
    }
    catch (const TCHAR* Text)
    {
        Error = FString::Printf(TEXT("can't be loaded: %s"), Text);
        return nullptr;
    }
}

// Finds a tool by its full name, or by its class's name alone. "Commandlet" at its end may be left out.
static UClass* FindTool(const FString& Name, FString& Error)
{
    const FString Endings[] = {Name, Name + TEXT("Commandlet")};
    if (Name.InStr(TEXT(".")) != INDEX_NONE)
    {
        FString SecondError;
        UClass* Class = LoadTool(Endings[0], Error);
        return Class ? Class : LoadTool(Endings[1], SecondError);
    }
    for (const FString& Tool : GetToolNames())
        for (const FString& Ending : Endings)
            if (Tool.Mid(Tool.InStr(TEXT(".")) + 1) == Ending)
                return LoadTool(Tool, Error);
    return nullptr;
}

static const UCommandlet* GetDefaults(UClass* Class)
{
    return static_cast<const UCommandlet*>(Class->GetDefaultObject());
}

// A tool that names no role gets all of them: without any, nothing could be loaded or saved. Only editors
// need scripts to keep still.
static void TakeRole(const UCommandlet* Defaults)
{
    const UBOOL NoRole = !Defaults->bServer && !Defaults->bClient && !Defaults->bEditor;
    GIsServer = Defaults->bServer || NoRole;
    GIsClient = Defaults->bClient || NoRole;
    GIsEditor = Defaults->bEditor || NoRole;
    GIsScriptable = !Defaults->bEditor;
    GLazyLoad = Defaults->bLazyLoad;
}

static INT RunTool(UClass* Class, const TCHAR* Parms)
{
    const UCommandlet* Defaults = GetDefaults(Class);
    TakeRole(Defaults);
    UObject::StaticTick(); // refuses modules that use the same numbers for their natives
    if (Defaults->HelpUsage.Len() && !*Parms)
    {
        Print(stderr, *FString::Printf(TEXT("usage:  kvcc %s"), *Defaults->HelpUsage));
        return 1;
    }
    TerminalLog.ShowAll = Defaults->bLogToConsole;
    if (Defaults->bShowHeading)
        Print(stdout, *FString::Printf(TEXT("Kalvex %i: %s"), ENGINE_VERSION, Class->GetName()));

    UCommandlet* Tool = ConstructObject<UCommandlet>(Class);
    Tool->AddToRoot();
    const INT ExitCode = Tool->Main(Parms);
    Tool->RemoveFromRoot();
    TerminalLog.ShowAll = 0;
    if (Defaults->bShowErrorCount)
        Print(stdout, *FString::Printf(TEXT("%s: %i %s%s"), ExitCode ? TEXT("Failed") : TEXT("Succeeded"),
                                       TerminalLog.WarningCount, ExitCode ? TEXT("message") : TEXT("warning"),
                                       TerminalLog.WarningCount == 1 ? TEXT("") : TEXT("s")));
    return ExitCode & 0xFF ? ExitCode : ExitCode != 0; // the system keeps one byte of it
}

// The name that a user types
static FString GetShortName(const FString& Tool)
{
    const FString Name = Tool.Mid(Tool.InStr(TEXT(".")) + 1), Ending = TEXT("Commandlet");
    return (Name.Right(Ending.Len()) == Ending ? Name.LeftChop(Ending.Len()) : Name).Locs();
}

static void ShowHelp(const ANSICHAR* Program)
{
    std::printf("Runs the engine's command-line tools: %s <tool> [parameters]\n", Program);
    for (const FString& Name : GetToolNames())
    {
        FString Summary;
        if (UClass* Class = LoadTool(Name, Summary))
        {
            const UCommandlet* Defaults = GetDefaults(Class);
            Summary = Defaults->HelpSummary;
            if (Defaults->HelpUsage.Len())
                Summary += FString::Printf(TEXT(": kvcc %s"), *Defaults->HelpUsage);
        }
        Print(stdout, *FString::Printf(TEXT("  %-12s %s"), *GetShortName(Name), *Summary));
    }
}

// Without its search paths a damaged settings file hides every tool.
static void CheckSettings()
{
    for (const FString& Path : GSys->Paths)
        if (Path.Right(3) == TEXT(".kv"))
            return;
    GWarn->Log(TEXT("The settings name no script packages (Paths under [Core.System]), so tools are missing. "
                    "Delete the settings file: the next start makes it anew"));
}

static INT Run(const ANSICHAR* Program)
{
    GLogHook = &TerminalLog;
    GDesktop = &Terminal;
    CheckSettings();
    const TCHAR* Parms = appCmdLine();
    const FString Name = TakeToolName(Parms);
    if (!Name || Name == TEXT("help") ||
        Name == TEXT("\"--help\"")) // what is no switch of ours stands in quotes
    {
        ShowHelp(Program);
        return 0;
    }
    FString Error = TEXT("is no tool that is known here. Without parameters, kvcc lists the tools");
    UClass* Class = FindTool(Name, Error);
    if (!Class)
    {
        Print(stderr, *FString::Printf(TEXT("kvcc: %s %s"), *Name, *Error));
        return 1;
    }
    return RunTool(Class, Parms);
}

int main(int ArgCount, char** Args)
{
    GIsClient = GIsServer = GIsTool = 1;
    return RunProgram({.CommandLine = GetCommandLine(ArgCount, Args), .Main = [&] { return Run(Args[0]); }});
}
