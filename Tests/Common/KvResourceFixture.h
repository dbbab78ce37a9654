#pragma once
// Starts the engine's resource classes (textures, fonts and sounds) with the real package Engine, and a
// scratch folder for saved packages.

#include "Engine.h"
#include "KvPackageFixture.h"

inline void PrintTo(const FColor& Color, std::ostream* Out)
{
    *Out << "(" << INT(Color.R) << ", " << INT(Color.G) << ", " << INT(Color.B) << ", " << INT(Color.A)
         << ")";
}

class FResourceTest : public FPackageTest
{
protected:
    FResourceTest()
    {
        for (const char* Name : {"Core.kv", "Engine.kv"})
            std::filesystem::copy_file(std::filesystem::path(TREE) / "System" / Name, Scratch / Name,
                                       std::filesystem::copy_options::overwrite_existing);
        UObject::LoadPackage(nullptr, TEXT("Engine"));
        MakeEventNames();
        Log.Lines.clear();
    }

    static std::string Text(const TArray<BYTE>& Bytes) { return {Bytes.begin(), Bytes.end()}; }
};

// Builds the content of a file from little-endian numbers.
struct FFileBytes : std::string
{
    using std::string::string;
    FFileBytes& AddNumber(uint64_t Value, int ByteCount)
    {
        for (int i = 0; i < ByteCount; i++)
            push_back(i < 8 ? char(Value >> (8 * i)) : 0);
        return *this;
    }
};

// Calls Function with damaged versions of the file: first truncated to every length, then with -1, 0 and
// 0x7FFFFFFF in place of each field.
template<class T>
void ForEachDamage(const std::string& File, std::initializer_list<std::pair<size_t, int>> Fields,
                   T&& Function)
{
    const size_t Step = File.size() / 200 + 1;
    for (size_t Size = 0; Size < File.size(); Size += Size < 200 ? 1 : Step)
        Function(File.substr(0, Size));
    for (const auto& [Offset, ByteCount] : Fields)
        for (const uint32_t Value : {0xFFFFFFFFu, 0u, 0x7FFFFFFFu})
        {
            std::string Damaged = File;
            for (int i = 0; i < ByteCount; i++)
                Damaged[Offset + i] = char(Value >> (8 * i));
            Function(Damaged);
        }
}
