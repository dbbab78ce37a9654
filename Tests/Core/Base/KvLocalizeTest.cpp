/*
 * Checks where localised texts come from: the file of the chosen language, then the int file, and
 * finally a placeholder that names the missing key.
 */
#include "Host/FConfigCacheIni.h"
#include "KvFilesFixture.h"

using testing::ElementsAre;
using testing::IsEmpty;

TEST_F(FFilesTest, TextsComeInTheUsersLanguage)
{
    WriteFile("System/Core.int", "[Errors]\nBoth=Both\nDefault=Default\n[General]\nTrue=True\n");
    WriteFile("System/Core.det", "[Errors]\nBoth=Beides\n[General]\nTrue=Wahr\n");
    // returns the key, as localisation isn't started yet
    EXPECT_EQ(appToUtf8(LocalizeError("Both", TEXT("Core"))), "Both");

    FConfigCacheIni Config;
    GConfig = &Config;
    EXPECT_EQ(appToUtf8(LocalizeError("Default", TEXT("core"))), "Default");
    GIsStarted = 1;
    UObject::SetLanguage(TEXT("det"));
    EXPECT_EQ(appToUtf8(GTrue), "Wahr");
    EXPECT_EQ(appToUtf8(LocalizeError("Both", TEXT("Core"))), "Beides");
    // A language given by the caller takes precedence over the current one.
    EXPECT_EQ(appToUtf8(LocalizeError(TEXT("Both"), TEXT("Core"), TEXT("INT"))), "Both");
    EXPECT_EQ(appToUtf8(LocalizeError("Default", TEXT("Core"))), "Default");

    Log.Lines.clear();
    // The last argument makes the text optional, so its absence gives an empty text and no log
    // line.
    EXPECT_EQ(appToUtf8(Localize("Errors", "Missing", TEXT("Core"), nullptr, 1)), "");
    EXPECT_THAT(Log.Lines, IsEmpty());
    EXPECT_EQ(appToUtf8(LocalizeQuery("Missing", TEXT("Core"))), "<?int?Core.Query.Missing?>");
    EXPECT_THAT(Log.Of(NAME_Localization), ElementsAre("No localization: Core.Query.Missing (int)"));
    // Config is a local object, so the global pointer must not outlive it.
    GConfig = nullptr;
}
