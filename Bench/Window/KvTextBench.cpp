// Measures showing a script with syntax colours. The time should grow linearly with the number of lines.

#include "../KvRunBenchmarks.h"
#include "Script/KvScriptColors.h"
#include "Window.h"

// Times how long a rich edit control takes to load and colour generated script of 500 and 5000
// lines, each with a keyword, number, comment and quotes; building the text and window isn't
// timed.
static FString MakeText(INT Lines)
{
    FString Text;
    for (INT i = 0; i < Lines; i++)
        Text += FString::Printf(TEXT("    if (Count > %i) // more than \"before\"\n"), i);
    return Text;
}

static void ShowText(benchmark::State& State)
{
    const FString Text = MakeText(INT(State.range(0)));
    WWindow Window(TEXT("Bench"));
    Window.PerformCreateWindowEx(TEXT("Bench"), WS_Visible, 0, 0, 640, 480);
    WRichEdit Edit(&Window);
    Edit.OpenWindow();
    Edit.SetColors(COLOR_Script, COLOR_ScriptBackground, ColorScript);
    Edit.MoveWindow(0, 0, 640, 480);
    for (auto _ : State)
    {
        Edit.StreamTextIn(*Text);
        PumpMessages();
    }
}
BENCHMARK(ShowText)->Arg(500)->Arg(5000)->Unit(benchmark::kMillisecond);

int main(int ArgCount, char** Args)
{
    // Must come before Qt starts, which reads the variable then; the offscreen platform needs no
    // display.
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    return RunBenchmarks(ArgCount, Args, InitWindowing);
}
