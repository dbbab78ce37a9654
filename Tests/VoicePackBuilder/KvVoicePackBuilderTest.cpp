/*
 * Runs the voice pack builder as a separate process in a scratch folder, with a shell script in
 * place of the tool it starts. A test installs a script with a chosen behaviour, runs the program,
 * and compares its exit code, its messages and the files that are left. The script also records
 * its arguments, which shows how the tool was called, or that it wasn't called at all. The exit
 * codes tell the failures apart: 1 for wrong usage, 2 for the source folder, 3 for the target
 * folder, 4 for a tool that can't be started and 5 for one that fails.
 */
#include "KvProgramTest.h"

class VoicePackBuilder : public FProgramTest
{
protected:
    VoicePackBuilder()
    {
        // The scratch folder comes first, so the script is found before an installed kvcc. The
        // system folders remain for the commands that the scripts use.
        const std::string Path = (Scratch / "bin").string() + ":/usr/bin:/bin";
        setenv("PATH", Path.c_str(), 1);
        std::filesystem::create_directory(Scratch / "snd");
        std::filesystem::create_directory(Scratch / "out");
        // Copies the program out of the game's folder, where it would find the real kvcc.
        std::filesystem::create_directory(Scratch / "tree");
        std::filesystem::copy(PROGRAM, Scratch / Program);
    }

    static constexpr const char* Program = "tree/VoicePackBuilder";

    // Installs a script in place of the program kvcc. The script writes its arguments to a file, one per
    // line, and then runs Action.
    void InstallTool(const std::string& Action) const
    {
        // The shell replaces the file arguments at each run, so it holds only the latest call.
        // Within Action, $4 is the package path without its extension.
        WriteFile("bin/kvcc", "#!/bin/sh\nprintf '%s\\n' \"$@\" > arguments\n" + Action + "\n");
        std::filesystem::permissions(Scratch / "bin/kvcc", std::filesystem::perms::owner_all);
    }
};

TEST_F(VoicePackBuilder, ImportsTheFolderAndReplacesThePackage)
{
    // A slash or backslash at the end of the target folder must not change the package path. The
    // last case would create the file hit if a shell ever interpreted the names.
    const struct
    {
        std::string SourceDir, DestDir, PackagePath;
    } Cases[] = {
        {"snd", "out", "out/AllDialogint"},
        {"snd", "out/", "out/AllDialogint"},
        {"snd", "out\\", "out/AllDialogint"},
        {"my \"best\" $(touch hit) 'takes'", "the; `touch hit` &\"out\" *",
         "the; `touch hit` &\"out\" */AllDialogint"},
    };
    // VoicePackBuilder runs this script in place of the program kvcc. The script sends it an interrupt, as
    // Ctrl+C would do. VoicePackBuilder must ignore the interrupt and wait for the script's end, because the
    // new package is complete only then.
    InstallTool("sleep 0.1; kill -INT $PPID; echo new > \"$4.kvax\"");
    for (const auto& Case : Cases)
    {
        SCOPED_TRACE(Case.DestDir);
        // Takes the folder up to the first slash, so the target folders in the table can't contain
        // an inner one.
        const std::string Package =
            Case.PackagePath.substr(0, Case.PackagePath.find('/')) + "/AllDialog.int_kvax";
        std::filesystem::create_directories(Scratch / Case.SourceDir);
        WriteFile(Package, "old");

        const FProgramResult Result = Run({Program, Case.SourceDir, Case.DestDir, "int"});

        EXPECT_EQ(Result.ExitCode, 0);
        EXPECT_EQ(Result.Output, "Renaming AllDialogint.kvax to AllDialog.int_kvax\ndone\n");
        EXPECT_EQ(Result.Errors, "");
        EXPECT_EQ(ReadFile("arguments"), "pkg\nimport\nsound\n" + Case.PackagePath + "\n" + Case.SourceDir +
                                             "\ncompress\nlipsync\n");
        EXPECT_EQ(ReadFile(Package), "new\n");
        // The tool's file must have been renamed, not copied.
        EXPECT_FALSE(Exists(Case.PackagePath + ".kvax"));
    }
    EXPECT_FALSE(Exists("hit"));
}

TEST_F(VoicePackBuilder, FindsTheToolBesideItself)
{
    InstallTool("echo new > \"$4.kvax\"");
    std::filesystem::rename(Scratch / "bin/kvcc", Scratch / "tree/kvcc");
    // This one fails, so the run can succeed only with the script that was moved beside the
    // program.
    InstallTool("exit 1"); // of another version, in the search path
    EXPECT_EQ(Run({Program, "snd", "out", "int"}).Errors, "");
    EXPECT_EQ(ReadFile("out/AllDialog.int_kvax"), "new\n");
}

TEST_F(VoicePackBuilder, LearnsTheResultWhenStartedWithChildSignalsIgnored)
{
    InstallTool("echo new > \"$4.kvax\"");

    // An ignored SIGCHLD is inherited by the started program. The system then discards the status
    // of ended children, and waiting for them yields no exit code unless the program restores the
    // default.
    const FProgramResult Result = Run({"env", "--ignore-signal=CHLD", Program, "snd", "out", "int"});

    EXPECT_EQ(Result.ExitCode, 0);
    EXPECT_EQ(Result.Errors, "");
    EXPECT_EQ(ReadFile("out/AllDialog.int_kvax"), "new\n");
}

TEST_F(VoicePackBuilder, RefusesWrongArgumentsBeforeStartingTheTool)
{
    const std::string Usage = "usage:  VoicePackBuilder SourceDir DestDir LangID\n";
    // The language becomes part of a file name, so slashes and backslashes in it are refused. When
    // both folders are missing, the source is reported. The file bin/kvcc exists but isn't a
    // folder.
    const struct
    {
        std::vector<std::string> Args;
        int ExitCode;
        std::string Errors;
    } Cases[] = {
        {{"snd", "out"}, 1, Usage},
        {{"snd", "out", "int", "more"}, 1, Usage},
        {{"snd", "out", ""}, 1, Usage},
        {{"snd", "out", "/../int"}, 1, Usage},
        {{"snd", "out", "\\..\\int"}, 1, Usage},
        {{"none", "nowhere", "int"}, 2, "Source directory none does not exist\n"},
        {{"bin/kvcc", "out", "int"}, 2, "Source directory bin/kvcc does not exist\n"},
        {{"snd", "nowhere", "int"}, 3, "Target directory nowhere does not exist\n"},
    };
    InstallTool("");
    for (const auto& Case : Cases)
    {
        std::vector<std::string> Command = Case.Args;
        Command.insert(Command.begin(), Program);
        const FProgramResult Result = Run(Command);
        SCOPED_TRACE(testing::PrintToString(Case.Args));
        EXPECT_EQ(Result.ExitCode, Case.ExitCode);
        EXPECT_EQ(Result.Errors, Case.Errors);
        EXPECT_EQ(Result.Output, "");
    }
    // Even an empty action would have written this file, so the tool was never started.
    EXPECT_FALSE(Exists("arguments"));
}

TEST_F(VoicePackBuilder, KeepsTheOldPackageWhenThereIsNoNewOne)
{
    // The case without a script must stay first, because later cases leave theirs installed.
    const struct
    {
        const char* Action;
        int ExitCode;
        const char* Errors;
    } Cases[] = {
        {nullptr, 4, "Failed to launch package creation tool\n"},
        {"exit 0", 5, "Package creation tool did not write out/AllDialogint.kvax\n"},
        {"echo half > \"$4.kvax\"; exit 3", 5, "Package creation tool failed with code 3\n"},
        {"echo half > \"$4.kvax\"; kill -9 $$", 5, "Package creation tool was ended by signal 9\n"},
    };
    for (const auto& Case : Cases)
    {
        SCOPED_TRACE(Case.Errors);
        if (Case.Action)
            InstallTool(Case.Action);
        WriteFile("out/AllDialog.int_kvax", "old");
        // When the tool exits with 0 but writes nothing, this old file must not pass for its
        // result.
        WriteFile("out/AllDialogint.kvax", "left over from an interrupted run");

        const FProgramResult Result = Run({Program, "snd", "out", "int"});

        EXPECT_EQ(Result.ExitCode, Case.ExitCode);
        EXPECT_EQ(Result.Errors, Case.Errors);
        EXPECT_EQ(Result.Output, "");
        EXPECT_EQ(ReadFile("out/AllDialog.int_kvax"), "old");
    }
}
