// Declares the members of class Commandlet for both C++ and script. KvMembers.h explains the macros.

// Help texts that kvcc shows to the user
KV_AT(40, FStringNoInit, HelpCommand, "localized")
KV_AT(52, FStringNoInit, HelpSummary, "localized")
KV_AT(64, FStringNoInit, HelpUsage, "localized")
KV_AT(76, FStringNoInit, HelpAddress, "localized")
KV_ATS(88, FStringNoInit, HelpParm, 16, "localized")
KV_ATS(280, FStringNoInit, HelpParmText, 16, "localized")

// Settings for running the tool. Each tool is a subclass of Commandlet, and chooses these settings in its
// static constructor. The command-line program kvcc reads them before it calls the tool's function Main.
KV_BIT(472, 0, bLogToConsole, "") // also prints all lines of the log
KV_BIT(472, 1, bServer, "")
KV_BIT(472, 2, bClient, "")
KV_BIT(472, 3, bEditor, "")
KV_BIT(472, 4, bLazyLoad, "")
KV_BIT(472, 5, bShowErrorCount, "") // at the end, prints the result and the number of warnings
KV_BIT(472, 6, bShowHeading, "")    // first prints the engine's version and the tool's name

KV_NATIVE_EVENT(Main, INT(const FString&), "int(string Parms)")
