// Compiles class texts with random changes. Each text must either cause error messages, or give a package
// that can be loaded.

#include <random>
#include "KvCompilerFixture.h"

using FRandomTextsTest = FCompilerFixture;

// Splits a text into words, numbers, punctuation and white space.
static std::vector<std::string> Split(const std::string& Text)
{
    std::vector<std::string> Parts;
    const auto GetKind = [](char c) { return isalnum(c) || c == '_' ? 0 : isspace(c) ? 1 : 2; };
    for (const char c : Text)
        if (Parts.empty() || GetKind(c) == 2 || GetKind(c) != GetKind(Parts.back().back()))
            Parts.push_back({c});
        else
            Parts.back() += c;
    return Parts;
}

// Returns the class text with up to three random changes.
static std::string Change(const std::string& Text, std::mt19937& Random)
{
    std::vector<std::string> Parts = Split(Text);
    for (INT Count = INT(Random() % 4); Count; Count--)
    {
        const size_t Position = Random() % Parts.size(), Other = Random() % Parts.size();
        const size_t Length = std::min<size_t>(1 + Random() % 12, Parts.size() - Position);
        switch (Random() % 6)
        {
        case 0: Parts[Position] = Parts[Other]; break;
        case 1: std::swap(Parts[Position], Parts[Other]); break;
        case 2: Parts[Position].clear(); break;
        case 3: Parts.insert(Parts.begin() + Position, Parts[Other]); break;
        case 4: Parts.erase(Parts.begin() + Position, Parts.begin() + Position + Length); break;
        default: Parts[Position] += char(1 + Random() % 126);
        }
    }
    std::string Result;
    for (const std::string& Part : Parts)
        Result += Part;
    return Result;
}

TEST_F(FRandomTextsTest, EachGivesMessagesOrAPackageThatLoads)
{
    // The environment variable KV_RANDOM_TEXTS is the number of texts to compile. Set it for a longer test.
    // The variable KV_RANDOM_FIRST is the number of the first text. Set it to begin with a text that has
    // failed.
    const char* Wanted = std::getenv("KV_RANDOM_TEXTS");
    const char* First = std::getenv("KV_RANDOM_FIRST");
    const INT Start = First ? std::atoi(First) : 0, Count = Wanted ? std::atoi(Wanted) : 40;
    RunInCore(
        [&]
        {
            MakeLab();
            GSys->Paths.AddItem(appFromHostPath((Scratch / "*.kv").string()));
            Save(ULab::StaticClass()->GetOuter()->GetName());
            const std::string Texts[] = {ReadText("Device.kvc"), ReadText("Machine.kvc")};
            INT GoodCount = 0;
            for (INT Seed = Start; Seed < Start + Count; Seed++)
            {
                std::mt19937 Random(Seed);
                const INT Changed = INT(Random() % 2);
                const std::string Text = Change(Texts[Changed], Random);
                std::ofstream(Scratch / "Last.kvc") << Text;
                if (Wanted)
                    std::ofstream("/tmp/last-" + std::to_string(Start)) << Seed << "\n" << Text;
                const FString Name = FString::Printf(TEXT("Random%i"), Seed);
                const std::string Messages =
                    Compile(*Name, {Changed ? Texts[0] : Text, Changed ? Text : Texts[1]});
                if (Messages.empty())
                {
                    GoodCount++;
                    Save(*Name);
                    UObject::CollectGarbage(RF_Native);
                    EXPECT_TRUE(UObject::LoadPackage(nullptr, *Name)) << Seed;
                    std::filesystem::remove(Scratch / (appToUtf8(*Name) + ".kv"));
                    UObject::ResetLoaders(nullptr, 0, 0);
                }
                UObject::CollectGarbage(RF_Native);
            }
            EXPECT_GT(GoodCount, 0);
            EXPECT_LT(GoodCount, Count);
        });
}
