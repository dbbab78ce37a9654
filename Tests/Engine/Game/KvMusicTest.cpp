// Tests that the game plays music. The sound library writes its output to a file, and the test looks for loud
// samples in this file.

#include "KvGameFixture.h"

// The music of the first map must start by itself, so the test sends no input to the game. While the game is minimised,
// the music plays, but the level isn't drawn.
TEST_F(FGameTest, TheFirstMapHasItsMusic)
{
    const std::filesystem::path Recording = Scratch / "Heard.wav";
    WriteFile("alsoft.conf", "[general]\nchannels=stereo\nfrequency=11025\nsample-type=int16\n[wave]\nfile=" +
                                 Recording.string() + "\n");
    setenv("ALSOFT_CONF", (Scratch / "alsoft.conf").c_str(), 1);
    setenv("ALSOFT_DRIVERS", "wave", 1);
    Play(u"Cellar",
         [&]
         {
             // The size of the first three seconds of the recording, in bytes. The test skips this part,
             // because other sounds play at the start of the game. Loud samples after it must be the music.
             constexpr size_t FirstSounds = 3 * 11025 * 4;
             const auto CountLoud = [&]
             {
                 const std::string File = std::filesystem::exists(Recording) ? ReadFile("Heard.wav") : "";
                 INT NumLoud = 0;
                 for (size_t i = FirstSounds; i + 1 < File.size(); i += 2)
                     NumLoud += std::abs(SWORD(BYTE(File[i]) | BYTE(File[i + 1]) << 8)) > 500;
                 return NumLoud;
             };
             WWindow::Find(Viewport->GetWindowHandle())->SetMinimized(1);
             const FTime Limit = appSeconds() + 60.;
             while (CountLoud() <= 1000 && appSeconds() < Limit)
                 Tick();
             EXPECT_GT(CountLoud(), 1000);
             EXPECT_FALSE(Viewport->Console->DrewWorld());
             WWindow::Find(Viewport->GetWindowHandle())->SetMinimized(0);
             Tick();
             EXPECT_TRUE(Viewport->Console->DrewWorld());
         });
}
