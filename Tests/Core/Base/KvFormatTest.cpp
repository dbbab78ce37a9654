/*
 * Checks the formatting functions, which print an argument by its C++ type and leave a placeholder
 * as it stands if no suitable argument is there for it.
 */
#include "KvCoreTest.h"

class FFormatTest : public FCoreTest
{
};

TEST_F(FFormatTest, PrintsEachArgumentByItsType)
{
    // A placeholder that doesn't suit the next argument doesn't use it up: in the case with 5 and
    // a text, %s stays, and %i then prints the 5.
    const std::pair<FString, const TCHAR*> Cases[] = {
        {FString::Printf(TEXT("%s|%5s|%-5s|%.2s"), TEXT("abc"), TEXT("ab"), TEXT("ab"), TEXT("abc")),
         TEXT("abc|   ab|ab   |ab")},
        {FString::Printf(TEXT("%i %05d %+i %u"), -7, -7, 7, DWORD(-1)), TEXT("-7 -0007 +7 4294967295")},
        {FString::Printf(TEXT("%08X %x %i"), 0xBEEF, BYTE(255), SQWORD(-5000000000)),
         TEXT("0000BEEF ff -5000000000")},
        {FString::Printf(TEXT("%f %1.1f %06.2f %g"), 1.5f, 0.25, -1.0, 1e10),
         TEXT("1.500000 0.2 -01.00 1e+10")},
        {FString::Printf(TEXT("%c%c%%"), 'a', TCHAR(0x263A)), TEXT("a\u263A%")},
        {FString::Printf(TEXT("%.*s|%.*f"), 2, TEXT("abc"), 1, 0.25), TEXT("ab|0.2")},
        // Localised texts are used as formats: wrong placeholders in them must do no harm.
        {FString::Printf(TEXT("%s %i %n %")), TEXT("%s %i %n %")},
        {FString::Printf(TEXT("%s %i"), 5, TEXT("five")), TEXT("%s 5")},
        {FString::Printf(TEXT("100% %.*s"), TEXT("x")), TEXT("100% %.*s")},
    };
    for (const auto& [Text, Expected] : Cases)
        EXPECT_EQ(Text, Expected);

    // Holds three characters and the terminating zero. The number 12345 is cut to 123 with a
    // negative result, while 123 just fits and returns its length.
    TCHAR Small[4];
    EXPECT_LT(appSprintf(Small, TEXT("%i"), 12345), 0);
    EXPECT_EQ(FString(Small), TEXT("123"));
    EXPECT_EQ(appSprintf(Small, TEXT("%i"), 123), 3);
}
