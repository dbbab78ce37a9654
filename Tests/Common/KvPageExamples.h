#pragma once
// The example classes on the page about the script language

#include <fstream>
#include <gtest/gtest.h>
#include <string>
#include <vector>

// Returns the class texts that stand between fences. Page is the path of the page.
inline std::vector<std::string> ReadExamples(const std::string& Page)
{
    std::ifstream File(Page);
    EXPECT_TRUE(File) << Page;
    const std::string Text(std::istreambuf_iterator<char>(File), {}), Fence = "```\n";
    std::vector<std::string> Classes;
    for (size_t First = 0; (First = Text.find(Fence, First)) != std::string::npos;)
    {
        First += Fence.size();
        const size_t End = Text.find(Fence, First);
        Classes.push_back(Text.substr(First, End - First));
        First = End + Fence.size();
    }
    return Classes;
}
