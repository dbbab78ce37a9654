// The members of class Commandlet. KvObject.h tells what the rows mean.

// Shown to the user by the runner
KV_VAR(FStringNoInit, HelpCommand, "localized")
KV_VAR(FStringNoInit, HelpSummary, "localized")
KV_VAR(FStringNoInit, HelpUsage, "localized")
KV_VAR(FStringNoInit, HelpAddress, "localized")
KV_VARS(FStringNoInit, HelpParm, 16, "localized")
KV_VARS(FStringNoInit, HelpParmText, 16, "localized")

// Prepared by the runner
KV_FLAG(bLogToConsole, "")
KV_FLAG(bServer, "")
KV_FLAG(bClient, "")
KV_FLAG(bEditor, "")
KV_FLAG(bLazyLoad, "")
KV_FLAG(bShowErrorCount, "")
KV_FLAG(bShowHeading, "")
