#include "KvEngineTest.h"
#include "KvMemoryNet.h"

class FConnectionTest : public FEngineTest
{
protected:
    FConnectionTest()
    {
        Server = UMemoryNetDriver::Listen(&AtServer);
        Client = UMemoryNetDriver::Connect(&AtClient);
    }
    void Run(INT NumTicks)
    {
        constexpr FLOAT TickTime = 0.05f;
        for (; NumTicks; NumTicks--)
        {
            Server->TickDispatch(TickTime);
            Client->TickDispatch(TickTime);
            Server->TickFlush();
            Client->TickFlush();
        }
    }

    FLineKeeper AtServer, AtClient;
    UMemoryNetDriver *Server, *Client;
};

TEST_F(FConnectionTest, LinesArriveInOrder)
{
    Client->ServerConnection->Logf(TEXT("HELLO"));
    Client->ServerConnection->Logf(TEXT("Zwölf \x4e09"));
    Run(3);
    EXPECT_EQ(AtServer.Lines, (std::vector<std::string>{"HELLO", "Zwölf 三"}));
    Server->ClientConnections(0)->Logf(TEXT("WELCOME"));
    Run(3);
    EXPECT_EQ(AtClient.Lines, std::vector<std::string>{"WELCOME"});
}
