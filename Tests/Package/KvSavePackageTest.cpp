/*
 * Checks, byte for byte, the empty Core package that the fixture's constructor has saved.
 */
#include "KvPackageFixture.h"

TCHAR GPackage[64] = TEXT("PackageTest");

TEST_F(FPackageTest, AnEmptyPackageIsItsSummary)
{
    std::string File = ReadFile("Core.kv");
    ASSERT_EQ(File.size(), 64);
    EXPECT_NE(File.substr(36, 16), std::string(16, '\0'));
    File.erase(36, 16); // the GUID
    const BYTE Expected[] = {0xC1, 0x83, 0x2A, 0x9E, 0x4F, 0, 0, 0, 1,    0, 0, 0, 0, 0, 0, 0,
                             0x40, 0,    0,    0,    0,    0, 0, 0, 0x40, 0, 0, 0, 0, 0, 0, 0,
                             0x40, 0,    0,    0,    1,    0, 0, 0, 0,    0, 0, 0, 0, 0, 0, 0};
    // 64 bytes less the 16 erased leave 48. The range keeps the zeros, at which a C string would
    // end.
    EXPECT_EQ(File, std::string(std::begin(Expected), std::end(Expected)));
}
