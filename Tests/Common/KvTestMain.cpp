// The main function of the test programs. The core can be started only once in a process, so each test needs a process of
// its own. If several are to run, the program starts itself once for each of them.

#include <csignal>
#include <cstdlib>
#include <iostream>
#include <sstream>
#include <sys/wait.h>
#include <gmock/gmock.h>

// Returns the names of the tests that fit the filter, which only gtest itself knows.
static std::vector<std::string> GetTests(const std::string& Program, const std::string& Filter)
{
    std::string Lines;
    FILE* const List = popen((Program + "--gtest_list_tests '--gtest_filter=" + Filter + "'").c_str(), "r");
    for (int Character; (Character = std::fgetc(List)) != EOF;)
        Lines += char(Character);
    pclose(List);
    std::vector<std::string> Tests;
    std::string Suite, Line;
    for (std::istringstream Input(Lines); std::getline(Input, Line);)
        if (std::string Name = Line.substr(0, Line.find("  #")); Name.starts_with("  "))
            Tests.push_back(Suite + Name.substr(2));
        else
            Suite = Name;
    return Tests;
}

int main(int ArgCount, char** Args)
{
    std::string Program; // with its other options, such as --gtest_repeat
    for (int i = 0; i < ArgCount; i++)
        Program += "'" + std::string(Args[i]) + "' ";
    testing::InitGoogleMock(&ArgCount, Args);
    const std::string Filter = GTEST_FLAG_GET(filter);
    if (GTEST_FLAG_GET(list_tests) || Filter.find_first_of("*?:-") == std::string::npos)
        return RUN_ALL_TESTS();
    const std::vector<std::string> Tests = GetTests(Program, Filter);
    std::string Failed = Tests.empty() ? " no test fits " + Filter : "";
    for (const std::string& Test : Tests)
        if (const int Status = std::system((Program + "--gtest_filter=" + Test).c_str()))
        {
            Failed += "\n    " + Test;
            if (WIFSIGNALED(Status) && WTERMSIG(Status) == SIGINT) // Ctrl+C ends only the test itself
                break;
        }
    std::cout << (Failed.empty() ? "All tests have passed" : "Failed:" + Failed) << std::endl;
    return !Failed.empty();
}
