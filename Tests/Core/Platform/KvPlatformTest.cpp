// Starting other programs, loading code modules, and file names in the system's encoding.

#include <csignal>
#include <sys/stat.h>
#include <sys/wait.h>
#include "KvCoreTest.h"
#include "KvScratchFolder.h"

namespace
{
class FPlatformTest : public FCoreTest, protected FScratchFolder
{
protected:
    // Makes a program that writes its arguments to a file, one per line.
    void WriteProgram(const char* Name, const std::string& More = "") const
    {
        WriteFile(Name, "#!/bin/sh\nprintf '%s\\n' \"$@\" > '" + (Scratch / "Args").string() + "'\n" + More);
        chmod((Scratch / Name).c_str(), 0755);
    }
    FString Inside(const char* Name) const { return appFromHostPath((Scratch / Name).string()); }
    std::string WaitForArgs() const
    {
        for (INT i = 0; i < 6000 && (!Exists("Args") || ReadFile("Args").empty()); i++)
            appSleep(0.01f);
        return ReadFile("Args");
    }
};
} // namespace

TEST_F(FPlatformTest, StartsProgramsWithTheirArguments)
{
    WriteProgram("My Tool", "exit 249");
    const FString Tool = FString(TEXT("\"")) + Inside("My Tool") + TEXT("\"");
    void* Process = appCreateProc(*Tool, TEXT("-a  \"b c\" $(exit) ..\\d -=\"e;f\""));
    ASSERT_TRUE(Process);
    INT Code = 0;
    while (!appGetProcReturnCode(Process, &Code))
        appSleep(0.01f);
    EXPECT_EQ(Code, -7);
    EXPECT_TRUE(appGetProcReturnCode(Process, &Code));
    EXPECT_EQ(waitpid(-1, nullptr, WNOHANG), -1) << "the system still keeps it";
    EXPECT_EQ(ReadFile("Args"), "-a\nb c\n$(exit)\n../d\n-=e;f\n");
    EXPECT_FALSE(appCreateProc(TEXT("no-such-program"), TEXT("host?Password=secret")));
    EXPECT_EQ(Log.Of(NAME_Log).back(), "CreateProc no-such-program host?Password=***");
}

// Such as the shell scripts that process a server's statistics
TEST_F(FPlatformTest, StartedProgramsEndAtABrokenPipeAsUsual)
{
    WriteProgram("Tool", "kill -PIPE $$");
    const auto OldHandler = signal(SIGPIPE, SIG_IGN);
    void* Process = appCreateProc(*Inside("Tool"), TEXT(""));
    signal(SIGPIPE, OldHandler);
    ASSERT_TRUE(Process);
    INT Code = 0;
    while (!appGetProcReturnCode(Process, &Code))
        appSleep(0.01f);
    EXPECT_EQ(Code, -SIGPIPE);
}

TEST_F(FPlatformTest, OpensOnlyWebAndMailAddresses)
{
    WriteProgram("xdg-open");
    setenv("PATH", Scratch.c_str(), 1);
    for (const TCHAR* Address :
         {TEXT("file:///etc/passwd"), TEXT("\\bin\\sh"), TEXT("javascript:x"), TEXT("")})
    {
        FString Error;
        appLaunchURL(Address, nullptr, &Error);
        EXPECT_TRUE(Error) << appToUtf8(Address);
    }
    EXPECT_FALSE(Exists("Args"));

    FString Error = TEXT("old");
    appLaunchURL(TEXT("https://example.org/?a=b c"), nullptr, &Error);
    EXPECT_FALSE(Error);
    EXPECT_EQ(WaitForArgs(), "https://example.org/?a=b c\n");
}

TEST_F(FPlatformTest, LoadsModulesOfTheBaseDirectoryOnly)
{
    const FString BaseDir = appBaseDir();
    void* Core = appGetDllHandle(TEXT("Core"));
    ASSERT_TRUE(Core);
    EXPECT_EQ(appGetDllHandle(*(BaseDir + TEXT("core"))), Core);
    EXPECT_EQ(appGetDllHandle(TEXT("Core.so")), Core);
    for (const TCHAR* Name : {TEXT(""), TEXT(".."), TEXT("Missing"), TEXT("..\\System\\Core"),
                              TEXT("../System/Core"), TEXT("libc.so.6")})
        EXPECT_FALSE(appGetDllHandle(Name)) << appToUtf8(Name);

    EXPECT_TRUE(appGetDllExport(Core, TEXT("autoclassUObject")));
    // appGetDllExport must find only functions that the module itself contains. The function malloc belongs
    // to the C library, to which the module is linked.
    EXPECT_FALSE(appGetDllExport(Core, TEXT("malloc")));
}

TEST_F(FPlatformTest, OpensFilesWhateverTheirNamesAreMadeOf)
{
    // File names with Latin and East Asian letters, with characters beyond 16 bits, and with bytes that
    // aren't valid UTF-8
    for (const char* Name :
         {"K\xC3\xB6nig", "\xD0\x96", "\xF0\x9F\x8E\xB5", "\xE9t\xE9", "\xED\xA0\x80\xC0\xAF\xFF"})
    {
        WriteFile(Name, "data");
        EXPECT_EQ(appToHostPath(*Inside(Name)), (Scratch / Name).string());
    }
    EXPECT_EQ(appToUtf16("\xF0\x9F\x8E\xB5"), u"\U0001F3B5");
}
