// The music of the game. OpenAL writes its output to a file.

#include "KvGameFixture.h"

// The music starts within two seconds, before the player has moved.
TEST_F(FGameTest, TheFirstMapHasItsMusic)
{
    const std::filesystem::path Heard = Scratch / "Heard.wav";
    WriteFile("alsoft.conf", "[general]\nchannels=stereo\nfrequency=11025\nsample-type=int16\n[wave]\nfile=" +
                                 Heard.string() + "\n");
    setenv("ALSOFT_CONF", (Scratch / "alsoft.conf").c_str(), 1);
    setenv("ALSOFT_DRIVERS", "wave", 1);
    Play(u"Cellar",
         [&]
         {
             constexpr size_t BytesPerSecond = 11025 * 4;
             const FTime Limit = appSeconds() + 60.;
             while ((!std::filesystem::exists(Heard) ||
                     std::filesystem::file_size(Heard) < 5 * BytesPerSecond) &&
                    appSeconds() < Limit)
                 Tick();
             const std::string File = ReadFile("Heard.wav");
             INT NumLoud = 0;
             for (size_t i = 3 * BytesPerSecond; i + 1 < File.size(); i += 2)
                 NumLoud += std::abs(SWORD(BYTE(File[i]) | BYTE(File[i + 1]) << 8)) > 500;
             EXPECT_GT(NumLoud, 1000);
         });
}
