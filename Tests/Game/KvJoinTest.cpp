// Runs a game server, and clients that join it.

#include "KvRunningGame.h"

class FJoinTest : public FProgramTest
{
protected:
    const int Port = FRunningGame::FindFreePort();
    const std::string Address = "127.0.0.1:" + std::to_string(Port);
};

// The server's map is in a folder where the client doesn't look for maps, so the client must download it. The
// map's name contains a space.
TEST_F(FJoinTest, AMissingMapIsDownloadedOnce)
{
    const std::filesystem::path Map = Scratch / "Old Secret.kvnr";
    std::filesystem::copy(std::filesystem::path(PROGRAM).parent_path() / "Maps/Cellar.kvnr", Map);
    const FRunningGame Server(Scratch / "Server", Port, {Map, "-SERVER"});
    ASSERT_TRUE(Server.WaitForLog("Game engine initialized")) << Server.GetLog();
    for (const bool IsFirst : {true, false})
    {
        const FRunningGame Client(Scratch / "Client", Port, {Address});
        ASSERT_TRUE(Client.WaitForLog("Possessed PlayerPawn: Hero Old Secret.")) << Client.GetLog();
        EXPECT_EQ(Client.GetLog().find("Receiving package 'Old Secret'") != std::string::npos, IsFirst);
        EXPECT_TRUE(std::filesystem::exists(Client.GetCache() / "cache.ini"));
    }
}
