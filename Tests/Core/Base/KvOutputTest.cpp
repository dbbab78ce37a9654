#include "KvCoreTest.h"

using testing::ElementsAre;

class FOutputTest : public FCoreTest
{
protected:
    // An exception that isn't a message text. The engine itself throws only message texts.
    struct FFault
    {
    };
    template<class T>
    static void InThreeGuards(const T& Thrown)
    {
        guard(Outer);
        guard(Middle::Of);
        guardtext("Inner<<");
        throw Thrown;
        unguardf((TEXT("%i*%i"), 3, 4));
        unguard;
        unguard;
    }
    static FString MessageOf(const std::function<void()>& Code)
    {
        try
        {
            Code();
        }
        catch (const TCHAR* Text)
        {
            return Text;
        }
        return TEXT("(none)");
    }
};

TEST_F(FOutputTest, SuppressedEventsAreDropped)
{
    FName(NAME_DevLoad).SetFlags(FName::Suppressed);
    Log.Log(NAME_DevLoad, TEXT("a"));
    Log.Logf(NAME_DevLoad, TEXT("%i"), 1);
    Log.Logf(NAME_DevSave, TEXT("%i"), 2);
    Log.Log(TEXT("c"));
    EXPECT_THAT(Log.Lines, ElementsAre(std::pair(NAME_DevSave, "2"), std::pair(NAME_Log, "c")));

    // Suppressing log lines must not suppress fatal errors: the code after them must never run, even if
    // script causes the error.
    for (const EName Event : {NAME_Log, NAME_Critical})
        FName(Event).SetFlags(FName::Suppressed);
    EXPECT_EQ(Fatal([] { GError->Logf(TEXT("Fatal %i"), 3); }), "Fatal 3");
    EXPECT_EQ(Fatal([] { FFrame(nullptr).Logf(NAME_Critical, TEXT("Fatal %i"), 4); }),
              "None (None:0000) Fatal 4");
    for (const EName Event : {NAME_Log, NAME_Critical, NAME_DevLoad})
        FName(Event).ClearFlags(FName::Suppressed);
}

TEST_F(FOutputTest, CutsLongLines)
{
    Log.Logf(TEXT("%5000i"), 1);
    EXPECT_EQ(Log.Lines[0].second.size(), 4095u);
}

TEST_F(FOutputTest, GuardsNameTheWayOut)
{
    GErrorHist[0] = 0;
    GIsCriticalError = 0;
    EXPECT_THROW(InThreeGuards(FFault()), FFault);
    EXPECT_THAT(appToUtf8(GErrorHist), testing::EndsWith("Inner<< <- 3*4 <- Middle::Of <- Outer"));
    EXPECT_TRUE(GIsCriticalError);
    EXPECT_THAT(Log.Of(NAME_Critical), ElementsAre("Inner<<", "3*4", "Middle::Of", "Outer"));

    appUnwindf(TEXT("%s"), TEXT("100%s"));
    EXPECT_EQ(Log.Of(NAME_Critical).back(), "100%s");
    for (INT i = 0; i < 500; i++)
        appUnwindf(TEXT("%20i"), i);
    EXPECT_EQ(appStrlen(GErrorHist), 4095);
    EXPECT_EQ(Log.Of(NAME_Critical).size(), 505u);
}

TEST_F(FOutputTest, MessagesPassGuardsUnchanged)
{
    GErrorHist[0] = 0;
    EXPECT_EQ(MessageOf([] { InThreeGuards(TEXT("Message")); }), TEXT("Message"));
    EXPECT_EQ(GErrorHist[0], 0);

    // Logf formats the message in a buffer on the stack, which is destroyed when the exception is thrown. So
    // the exception must contain a copy.
    EXPECT_EQ(MessageOf([] { GThrow->Logf(TEXT("%s %i"), TEXT("Device"), 1); }), TEXT("Device 1"));
    // Throws a second message while the first one is handled. The second message contains the text of the
    // first one. All thrown messages use the same buffer, so the first text must not be overwritten before it
    // is copied.
    const FString Twice = MessageOf(
        []
        {
            try
            {
                appThrowf(TEXT("first"));
            }
            catch (const TCHAR* Text)
            {
                appThrowf(TEXT("again: %s, %s"), Text, Text);
            }
        });
    EXPECT_EQ(Twice, TEXT("again: first, first"));
}
