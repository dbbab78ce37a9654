// Texts that run.

#include "KvCompilerFixture.h"

using FLanguageTest = FCompilerFixture;

// The script log, a line each
class FScriptLog : public FOutputDevice
{
public:
    FScriptLog() : Old(std::exchange(GLog, this)) {}
    ~FScriptLog() { GLog = Old; }
    void Serialize(const TCHAR* Line, EName Event) override
    {
        if (Event == NAME_ScriptLog || Event == NAME_ScriptWarning)
            Text += appToUtf8(Line) + "\n";
    }
    std::string Text;

private:
    FOutputDevice* Old;
};

TEST_F(FLanguageTest, EveryFormOfTheLanguageRuns)
{
    RunInCore(
        []
        {
            MakeForms();
            UClass* Class = FindObject<UClass>(nullptr, TEXT("Forms.Machine"));
            UObject* Machine = UObject::StaticConstructObject(Class, UObject::GetTransientPackage());
            const FScriptLog Log;
            Machine->InitExecution();
            Machine->ProcessEvent(Machine->FindFunctionChecked(TEXT("Main")), nullptr);
            for (INT i = 0; i < 8; i++)
                Machine->ProcessState(0.5f);
            EXPECT_EQ(Log.Text, ReadText("Machine.txt"));
        });
}

// It needs classes of other packages.
TEST_F(FLanguageTest, TheExampleInTheDocumentationCompiles)
{
    RunInCore(
        []
        {
            const std::string Page = ReadText("../../../Content/Script/README.md"), Fence = "```\n";
            const size_t First = Page.find(Fence) + Fence.size();
            EXPECT_EQ(Compile(TEXT("Example"), {Page.substr(First, Page.find(Fence, First) - First)}), "");
            EXPECT_TRUE(FindObject<UClass>(nullptr, TEXT("Example.Lantern")));
        });
}
