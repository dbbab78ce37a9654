/*
 * Checks the CRC and MD5 functions against fixed results, and that data passed in pieces gives the
 * same result as data passed at once.
 */
#include "KvCoreTest.h"

class FChecksumTest : public FCoreTest
{
protected:
    // Returns the MD5 digest of a text. The text is added in pieces of Piece characters.
    static std::string MD5(const std::string& Text, size_t Piece)
    {
        FMD5Context Context;
        appMD5Init(&Context);
        // An empty text skips the loop, so its digest comes from appMD5Init and appMD5Final alone.
        for (size_t i = 0; i < Text.size(); i += Piece)
            appMD5Update(&Context, reinterpret_cast<const BYTE*>(Text.data()) + i,
                         INT(std::min(Piece, Text.size() - i)));
        BYTE Digest[16];
        appMD5Final(Digest, &Context);
        // appMD5Final must also clear the context.
        EXPECT_TRUE(appMemIsZero(&Context, sizeof(Context)));
        std::string Result;
        for (const BYTE Byte : Digest)
            Result += appToAnsi(*FString::Printf(TEXT("%02x"), Byte));
        return Result;
    }
};

TEST_F(FChecksumTest, Checksums)
{
    EXPECT_EQ(appMemCrc("123456789", 9), 0xFC891918);
    // The CRC of the first part is passed on as the start value for the second.
    EXPECT_EQ(appMemCrc("6789", 4, appMemCrc("12345", 5)), 0xFC891918);
    EXPECT_EQ(appMemCrc("", 0), 0u);
    // Each character counts with two bytes, the low one first.
    EXPECT_EQ(appStrCrc(TEXT("None")), appMemCrc("N\0o\0n\0e\0", 8));
    EXPECT_EQ(appStrCrcCaps(TEXT("none\u0141")), appStrCrc(TEXT("NONE\u0141")));
}

TEST_F(FChecksumTest, Digests)
{
    const std::string Digits = "1234567890123456789012345678901234567890123456789012345678901234567890";
    const std::pair<std::string, const char*> Cases[] = {
        {"", "d41d8cd98f00b204e9800998ecf8427e"},
        {"message digest", "f96b697d7cb7938d525a2f31aaf161d0"},
        {Digits + "1234567890", "57edf4a22be3c955ac49da2e2107b67a"},
    };
    // MD5 works on blocks of 64 bytes. With the text of 80 characters, the pieces end just before,
    // at and just after the end of a block.
    for (const auto& [Text, Digest] : Cases)
        for (const size_t Piece : {1, 63, 64, 65, 100})
            EXPECT_EQ(MD5(Text, Piece), Digest) << Piece;
}
