// CutsceneConvert: converts the cut scene scripts in ../CutScenes to localisation files, which the engine
// reads from ../system/CutScenes. Each dialogue thread becomes a section, and each line a key.

#include <algorithm>
#include <cstdio>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include <dirent.h>
#include <strings.h>
#include <unistd.h>

#include "../KvReplaceFile.h"

// Lines of dialogue that are longer than this are split into several entries of the localisation file.
static constexpr size_t MaxLineLength = 4095;

// Functions that convert the text of a cut scene script to localisation text

// Returns how many bytes of the text make a piece of at most MaxLineLength. Doesn't split a UTF-8 character,
// because the engine would then take the whole file for 8-bit text.
static size_t GetPieceLength(std::string_view Text)
{
    if (Text.size() <= MaxLineLength)
        return Text.size();
    constexpr size_t MaxCharacterLength = 4;
    for (size_t Length = MaxLineLength; Length > MaxLineLength - MaxCharacterLength; Length--)
        if ((Text[Length] & 0xC0) != 0x80)
            return Length;
    return MaxLineLength; // the text isn't UTF-8
}

static std::string_view TakeLine(std::string_view& Script)
{
    const std::string_view Piece = Script.substr(0, GetPieceLength(Script));
    const std::string_view Line = Piece.substr(0, Piece.find('\n'));
    Script.remove_prefix(std::min(Line.size() + 1, Piece.size()));
    return Line;
}

static std::string_view StripCommentAndBlanks(std::string_view Line)
{
    Line = Line.substr(0, Line.find("//"));
    Line = Line.substr(0, Line.find(';'));
    Line.remove_prefix(std::min(Line.find_first_not_of(' '), Line.size()));
    return Line.substr(0, Line.find_last_not_of(' ') + 1);
}

static std::string ConvertScript(std::string_view Script)
{
    std::string Result;
    int ThreadCount = 0;
    int LineCount = 0;
    const auto StartThread = [&]
    {
        Result += "[Thread_" + std::to_string(ThreadCount++) + "]\n";
        LineCount = 0;
    };

    while (!Script.empty())
    {
        const std::string_view Text = StripCommentAndBlanks(TakeLine(Script));
        if (Text.empty())
            continue;
        const bool IsHeader = Text.find(']') != Text.npos;
        if (IsHeader || ThreadCount == 0)
            StartThread();
        if (!IsHeader)
            Result.append("line_" + std::to_string(LineCount++) + "=").append(Text).append("\n");
    }
    return Result;
}

// Functions that read and write files and folders

// Returns the sorted names in a folder, or none if it can't be read.
static std::vector<std::string> ListFolder(const std::string& Folder)
{
    std::vector<std::string> Names;
    const std::unique_ptr<DIR, int (*)(DIR*)> Dir(opendir(Folder.c_str()), closedir);
    if (!Dir)
        return Names;
    while (const dirent* Entry = readdir(Dir.get()))
        Names.emplace_back(Entry->d_name);
    std::sort(Names.begin(), Names.end());
    return Names;
}

// Returns the path of the file or folder in Folder whose name matches Name, ignoring letter case.
static std::string FindEntry(const std::string& Folder, const std::string& Name)
{
    const std::string ExactPath = Folder + "/" + Name;
    if (access(ExactPath.c_str(), F_OK) == 0)
        return ExactPath;
    for (const std::string& Candidate : ListFolder(Folder))
        if (strcasecmp(Candidate.c_str(), Name.c_str()) == 0)
            return Folder + "/" + Candidate;
    return ExactPath;
}

static bool IsScriptName(const std::string& Name)
{
    constexpr std::string_view Extension = ".txt";
    return Name.size() >= Extension.size() &&
           strcasecmp(Name.c_str() + Name.size() - Extension.size(), Extension.data()) == 0;
}

// Reads a text file and converts CR LF to LF. Returns nothing if it can't be read completely.
static std::optional<std::string> ReadTextFile(const std::string& Path)
{
    const std::unique_ptr<FILE, int (*)(FILE*)> File(fopen(Path.c_str(), "rb"), fclose);
    if (!File)
        return std::nullopt;
    std::string Text;
    for (int Byte; (Byte = getc(File.get())) != EOF;)
    {
        if (Byte == '\n' && Text.ends_with('\r'))
            Text.pop_back();
        Text.push_back(char(Byte));
    }
    if (ferror(File.get()))
        return std::nullopt;
    if (Text.starts_with("\xEF\xBB\xBF")) // the byte order mark, which some editors write
        Text.erase(0, 3);
    return Text;
}

int main()
{
    const std::string InputFolder = FindEntry("..", "CutScenes");
    const std::string OutputFolder = FindEntry(FindEntry("..", "system"), "CutScenes");
    const std::vector<std::string> InputNames = ListFolder(InputFolder);
    if (std::none_of(InputNames.begin(), InputNames.end(), IsScriptName))
        fprintf(stderr, "There are no cut scenes (*.txt) in %s\n", InputFolder.c_str());
    for (const std::string& InputName : InputNames)
    {
        if (!IsScriptName(InputName))
            continue;
        const std::string OutputName = InputName.substr(0, InputName.find('.')) + ".int";
        printf("%s->%s\n", InputName.c_str(), OutputName.c_str());

        const std::optional<std::string> Script = ReadTextFile(InputFolder + "/" + InputName);
        if (!Script)
            printf("Error: Can't open input file:%s\n", InputName.c_str());
        else if (Script->starts_with("\xFF\xFE") || Script->starts_with("\xFE\xFF")) // byte order marks
            printf("Error: %s is in UTF-16. Save it as UTF-8\n", InputName.c_str());
        else if (!ReplaceFile(FindEntry(OutputFolder, OutputName), ConvertScript(*Script)))
            printf("Error: Can't open output file:%s\n", OutputName.c_str());
    }
    return 0;
}
