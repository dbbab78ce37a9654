// Runs the engine's command-line tools (commandlets): kvcc <tool> [parameters]. Without a tool, shows the
// list of tools.

#include <cstdio>
#include <utility>
#include "Host/KvProgram.h"

TCHAR GPackage[64] = TEXT("Kvcc");

static void Print(FILE* Stream, const TCHAR* Text)
{
    std::fprintf(Stream, "%s\n", appToUtf8(Text).c_str());
    std::fflush(Stream); // writes the text at once, because the program may end at any time
}

// Prints the log's warnings and headings, and all other lines if ShowAll is set.
class FTerminalLog : public FOutputDevice
{
public:
    void Serialize(const TCHAR* Text, EName Event) override
    {
        const UBOOL IsWarning =
            Event == NAME_Warning || Event == NAME_ExecWarning || Event == NAME_ScriptWarning;
        // Skips a repeated warning: the same failure is often logged twice, when it happens and when it is
        // shown to the user.
        if (IsWarning && LastWarning == Text)
            return;
        LastWarning = IsWarning ? Text : TEXT("");
        // Prints a title only when it changes: a server logs its number of players in every second.
        if (Event == NAME_Title && std::exchange(LastTitle, Text) == Text)
            return;
        // Editor and client tools show the full text of a fatal error when the program ends, so it isn't
        // printed here.
        const UBOOL IsError = Event == NAME_Critical && !GIsEditor && !GIsClient;
        WarningCount += IsWarning;
        if (IsWarning || IsError)
            Print(stderr, Text);
        else if (Event == NAME_Heading || (ShowAll && Event != NAME_Critical))
            Print(stdout, Text);
    }

    UBOOL ShowAll = 0;
    INT WarningCount = 0;

private:
    std::u16string LastWarning, LastTitle;
};
static FTerminalLog TerminalLog;

// Handles Ctrl+C in the terminal. Only the server has a main loop that can end early. For other tools, tells
// the user how to stop them.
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

// Returns the next word and removes it from Text. A word ends at the first blank outside of quotes.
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

// GetCommandLine puts some words in quotes, such as "--help" and "my-mod.Tool".
static FString RemoveQuotes(const FString& Word)
{
    return Word.Left(1) == TEXT("\"") ? Word.Mid(1, Word.Len() - 2) : Word;
}

// Returns the tool's name and removes it from Parms. The name is the first word that isn't an option of the
// core, such as "-log" or "Name=Value".
static FString TakeToolName(const TCHAR*& Parms)
{
    FString Name;
    do
        Name = TakeWord(Parms);
    while (Name.Left(1) == TEXT("-") || Name.InStr(TEXT("=")) != INDEX_NONE);
    return RemoveQuotes(Name);
}

// Returns the tools in loaded code modules, then those that other modules have registered.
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

// Returns null if the tool can't be loaded; Error is then the reason.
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

// Finds a tool by its full name, or by its class name alone. The ending "Commandlet" can be omitted.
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

// Sets the roles (server, client, editor) that the tool's class asks for. If it asks for none, sets all
// three, because without a role the tool could load and save nothing. Scripts run unless the class asks for
// the editor role.
static void SetRoles(const UCommandlet* Defaults)
{
    const UBOOL NoRole = !Defaults->bServer && !Defaults->bClient && !Defaults->bEditor;
    GIsServer = Defaults->bServer || NoRole;
    GIsClient = Defaults->bClient || NoRole;
    GIsEditor = Defaults->bEditor || NoRole;
    GIsScriptable = !Defaults->bEditor;
    GLazyLoad = Defaults->bLazyLoad;
}

static FString DescribeTool(const UCommandlet* Defaults)
{
    const FString& Usage = Defaults->HelpUsage;
    return Defaults->HelpSummary + (Usage.Len() ? FString(TEXT(": kvcc ")) + Usage : FString());
}

static INT RunTool(UClass* Class, const TCHAR* Parms)
{
    const UCommandlet* Defaults = GetDefaults(Class);
    if (RemoveQuotes(Parms) == TEXT("--help") || FString(Parms) == TEXT("-h"))
    {
        Print(stdout, *DescribeTool(Defaults));
        return 0;
    }
    SetRoles(Defaults);
    UObject::StaticTick(); // reports native code modules that use the same function numbers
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
    // The operating system keeps only the low byte of an exit code. Returns 1 if a nonzero code would become
    // 0.
    return ExitCode & 0xFF ? ExitCode : ExitCode != 0;
}

// Returns the name that the user types, without package and "Commandlet".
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
            Summary = DescribeTool(GetDefaults(Class));
        Print(stdout, *FString::Printf(TEXT("  %-12s %s"), *GetShortName(Name), *Summary));
    }
}

// Warns if the settings contain no paths of script packages, for example because the file is damaged. Without
// these paths, no tool is found.
static void CheckSettings()
{
    for (const FString& Path : GSys->Paths)
        if (Path.Right(3) == TEXT(".kv"))
            return;
    GWarn->Log(TEXT("The settings name no script packages (Paths under [Core.System]), so tools are missing. "
                    "Delete the settings file: the next start makes it anew"));
}

static INT Run(const ANSICHAR* Program, const std::u16string& CommandLine)
{
    GLogHook = &TerminalLog;
    GDesktop = &Terminal;
    if (!CommandLine.ends_with(appCmdLine())) // the core has cut it
    {
        Print(stderr, TEXT("kvcc: the command line is too long. Name fewer files at once"));
        return 1;
    }
    CheckSettings();
    const TCHAR* Parms = appCmdLine();
    const FString Name = TakeToolName(Parms);
    if (!Name || Name == TEXT("help") || Name == TEXT("--help"))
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
    const std::u16string CommandLine = GetCommandLine(ArgCount, Args);
    return RunProgram({.CommandLine = CommandLine, .Main = [&] { return Run(Args[0], CommandLine); }});
}
