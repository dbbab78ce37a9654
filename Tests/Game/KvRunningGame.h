#pragma once
// Runs several games in separate processes, which connect to each other.

#include <algorithm>
#include <chrono>
#include <csignal>
#include <regex>
#include <thread>

#include <netinet/in.h>
#include <sys/socket.h>

#include "KvProgramTest.h"

// Runs a game with its own home folder, which holds its settings, log and download cache. The destructor ends
// the game.
class FRunningGame
{
public:
    FRunningGame(const std::filesystem::path& InHome, int Port, std::vector<std::string> Args)
        : Home(InHome)
        , Folder(Home / "Documents/Veltharn Saga")
    {
        WriteSettings(Port);
        Args.insert(Args.begin(), PROGRAM);
        Args.insert(Args.end(), {"-NOFRONTEND", "-NOSOUND"});
        std::vector<char*> Pointers;
        for (std::string& Arg : Args)
            Pointers.push_back(Arg.data());
        Pointers.push_back(nullptr);

        Process = fork();
        if (Process == 0)
        {
            setenv("HOME", Home.c_str(), 1);
            setenv("QT_QPA_PLATFORM", "offscreen", 1);
            const int Output = creat((Home / "output").c_str(), 0600);
            if (dup2(Output, 1) == 1 && dup2(Output, 2) == 2)
                execv(PROGRAM, Pointers.data());
            _exit(127);
        }
    }
    FRunningGame(const FRunningGame&) = delete;
    FRunningGame& operator=(const FRunningGame&) = delete;
    ~FRunningGame()
    {
        kill(Process, SIGTERM);
        waitpid(Process, nullptr, 0);
    }

    std::string GetLog() const { return Read(Folder / "Game.log"); }
    // Waits up to a minute until the log contains Text. Returns false if the text doesn't appear, or if the
    // game has ended.
    bool WaitForLog(const std::string& Text) const
    {
        for (int i = 0; i < 600 && waitpid(Process, nullptr, WNOHANG) == 0; i++)
        {
            if (GetLog().find(Text) != std::string::npos)
                return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        }
        return false;
    }
    std::filesystem::path GetCache() const { return Home / "Cache"; }

    static int FindFreePort()
    {
        const int Socket = socket(AF_INET, SOCK_DGRAM, 0);
        sockaddr_in Address{};
        Address.sin_family = AF_INET;
        socklen_t Size = sizeof(Address);
        bind(Socket, reinterpret_cast<sockaddr*>(&Address), Size);
        getsockname(Socket, reinterpret_cast<sockaddr*>(&Address), &Size);
        close(Socket);
        return ntohs(Address.sin_port);
    }

private:
    static std::string Read(const std::filesystem::path& Name)
    {
        std::ifstream File(Name, std::ios::binary);
        return std::string(std::istreambuf_iterator<char>(File), {});
    }
    // Writes the default settings, with another port and download cache.
    void WriteSettings(int Port) const
    {
        std::string Cache = GetCache();
        std::ranges::replace(Cache, '/', '\\');
        std::string Text = Read(std::filesystem::path(PROGRAM).parent_path() / "System/Default.ini");
        const auto Set = [&](const std::string& Key, const std::string& Value)
        { Text = std::regex_replace(Text, std::regex("\n" + Key + "=[^\n]*"), "\n" + Key + "=" + Value); };
        Set("Port", std::to_string(Port));
        Set("CachePath", Cache);
        std::filesystem::create_directories(Folder);
        std::filesystem::remove(Folder / "Game.log"); // deletes the log of the previous game
        std::ofstream(Folder / "Game.ini", std::ios::binary) << Text;
    }

    std::filesystem::path Home, Folder;
    pid_t Process;
};
