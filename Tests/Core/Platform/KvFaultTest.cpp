/*
 * Checks that processor faults and thrown messages leave nested guard blocks as C++ exceptions,
 * and that faults also leave the names of the guards they passed in GErrorHist. The first test
 * catches the exceptions in its own process. The second runs each failure in a child process,
 * which must print the message and exit with code 1.
 */
#include <gmock/gmock.h>
#include "Host/FOutputDeviceErrorWindows.h"

namespace
{
// Operands that cause a processor fault. They are volatile so that the compiler doesn't reject or remove the
// operations.
INT* volatile Nowhere = nullptr;
volatile INT Zero = 0;

void ReadNowhere()
{
    guard(Inner::ReadNowhere);
    *Nowhere = 1;
    unguard;
}
void DivideByZero()
{
    guard(Inner::DivideByZero);
    Zero = 1 / Zero;
    unguard;
}
void CopyNowhere()
{
    guard(Inner::CopyNowhere);
    appMemcpy(Nowhere, "text", 4);
    unguard;
}
INT Recurse(INT Depth)
{
    volatile BYTE Block[10000] = {};
    // Called with 1, Depth only grows, so the calls go on until the stack is used up. Block is
    // added after the call, so each frame must keep its 10000 bytes until then.
    return Depth < 0 ? 0 : Recurse(Depth + 1) + Block[Depth % 10000];
}
void ThrowMessage()
{
    guard(Inner::ThrowMessage);
    appThrowf(TEXT("%s, %i%%"), TEXT("Thrown"), 100);
    unguard;
}

void RunNested(void (*Action)())
{
    guard(Outer);
    guard(Middle);
    Action();
    unguardf((TEXT("%i%%"), 7));
    unguard;
}

std::string History()
{
    return appToUtf8(GErrorHist);
}
} // namespace

TEST(Fault, LeavesTheNamesOfTheGuardsItPasses)
{
    appInstallFaultHandler();
    try
    {
        RunNested(ThrowMessage);
    }
    catch (const TCHAR* Message)
    {
        EXPECT_EQ(appToUtf8(Message), "Thrown, 100%");
    }
    EXPECT_EQ(History(), "");

    EXPECT_ANY_THROW(RunNested(ReadNowhere));
    EXPECT_EQ(History(), "Inner::ReadNowhere <- Middle <- 7% <- Outer");
    EXPECT_ANY_THROW(RunNested(DivideByZero));
    EXPECT_ANY_THROW(RunNested(CopyNowhere));
    // The history isn't cleared between faults, so the names of each fault follow those of the
    // earlier ones.
    EXPECT_THAT(History(), testing::EndsWith("Inner::DivideByZero <- Middle <- 7% <- Outer <- "
                                             "Inner::CopyNowhere <- Middle <- 7% <- Outer"));
    EXPECT_TRUE(GIsCriticalError);
}

TEST(Fault, IsReportedEvenWhereNothingCanCatchIt)
{
    const auto Fail = [](void (*Action)())
    {
        static FOutputDeviceErrorWindows Error;
        GError = &Error;
        appStrcpy(GErrorHist, TEXT("General protection fault!"));
        appInstallFaultHandler();
        try
        {
            Action();
        }
        catch (...)
        {
            GError->HandleError();
            std::exit(1);
        }
    };
    const auto Code = testing::ExitedWithCode(1);
    EXPECT_EXIT(Fail([] { Zero = Recurse(1); }), Code, "General protection fault!");
    // An exception can't leave a noexcept function, so the message and the exit code must come
    // about without the catch block in Fail.
    EXPECT_EXIT(Fail([]() noexcept { *Nowhere = 1; }), Code, "General protection fault!");
    EXPECT_EXIT(Fail([]() noexcept { appThrowf(TEXT("Nobody listens")); }), Code, "Nobody listens");
}
