// Builds a level in the editor by the commands in FirstLevel.actions, and plays it to its end by those in
// FirstLevel.walk. Saves an overview image with pictures from the editor and from the game.

#include <set>
#include <QPainter>

#include "KvGameFixture.h"
#include "KvGuide.h"
#include "KvInProcess.h"
#include "KvBuilderGuide.h"

class FFirstLevelTest : public FGameTest
{
protected:
    // Saves a picture to a file, from which SaveOverview later takes it. SaveOverview sorts the pictures by
    // their file names, which begin with Program: 'a' for a picture from the editor, and 'b' for one from the
    // game. So the editor's pictures come first.
    void SavePicture(char Program, const QImage& Picture)
    {
        const std::string Name = Program + std::to_string(100 + NumPictures++) + ".png";
        EXPECT_TRUE(Picture.save(QString::fromStdString(Scratch / Name)));
    }
    void SaveOverview() const
    {
        constexpr INT Columns = 3, SizeX = 640, SizeY = 512;
        std::set<std::filesystem::path> Files;
        for (const auto& Entry : std::filesystem::directory_iterator(Scratch))
            if (Entry.path().extension() == ".png")
                Files.insert(Entry.path());
        QImage Overview(Columns * SizeX, (INT(Files.size()) + Columns - 1) / Columns * SizeY,
                        QImage::Format_RGB32);
        Overview.fill(Qt::black);
        QPainter Painter(&Overview);
        INT i = 0;
        for (const std::filesystem::path& File : Files)
        {
            const QImage Picture = QImage(QString::fromStdString(File))
                                       .scaled(SizeX, SizeY, Qt::KeepAspectRatio, Qt::SmoothTransformation);
            Painter.drawImage(i % Columns * SizeX, i / Columns * SizeY, Picture);
            i++;
        }
        Painter.end();
        EXPECT_TRUE(Overview.save(SHEET));
    }

    void Build()
    {
        FBuilderGuide Builder;
        Builder.OnPicture = [this](const QImage& Picture) { SavePicture('a', Picture); };
        Builder.Run(
            [&]
            {
                std::ifstream Text(ACTIONS);
                Builder.RunCommands(Text);
            });
        if (Builder.PlayedMap.empty())
            ADD_FAILURE() << "The game never had the level";
        else
            std::filesystem::copy_file(Builder.PlayedMap, Scratch / "First.kvnr");
    }
    void Walk()
    {
        constexpr INT SizeX = 640, SizeY = 480;
        Viewport->CloseWindow();
        Viewport->OpenWindow(0, 0, SizeX, SizeY, INDEX_NONE, INDEX_NONE);
        FGuide Guide(Game, [this](FLOAT Seconds) { TickUnseen(Seconds); });
        Guide.OnPlace = [=, this](const std::string&)
        {
            Game->Draw(Viewport);
            ASSERT_TRUE(Viewport->MakeThumbnail(SizeX, SizeY, 1));
            const QImage Picture(&Viewport->Thumbnail(0).R, SizeX, SizeY, QImage::Format_RGB32);
            SavePicture('b', Picture);
        };
        std::ifstream Text(WALK);
        EXPECT_EQ(Guide.RunCommands({std::istreambuf_iterator<char>(Text), {}}), "");
    }

private:
    INT NumPictures = 0;
};

TEST_F(FFirstLevelTest, ALevelIsBuiltAndPlayedToItsEnd)
{
    const int BuildStatus = GetWaitStatus([this] { Build(); });
    if (BuildStatus == 0)
    {
        std::string Map = (Scratch / "First.kvnr").string();
        std::replace(Map.begin(), Map.end(), '/', '\\');
        Play(appToUtf16('"' + Map + "\" -RECORD=Walk"), [this] { Walk(); }); // -RECORD fixes the random seed
    }
    EXPECT_EQ(BuildStatus, 0);
    SaveOverview();
}
