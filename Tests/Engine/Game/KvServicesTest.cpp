// Tests the native functions with which scripts use files, settings and other services of the machine.
// Scripts that were downloaded from a server aren't trusted, so they may use only a few of these functions.

#include "KvEngineTest.h"
#include "KvTestLevel.h"
#include "Object/KvFactory.h"
#include "Script/KvServerScript.h"

using testing::HasSubstr;

// Checks script services by compiling a small script class, spawning one actor of it in a test
// level and calling its functions by name. What comes back is the text a function leaves in
// Answer, the script warnings in the log, and the files or settings it touched. Start must come
// before Run, because it creates the actor that Run calls. Several tests run the same functions
// twice: first as installed script, then after PKG_Downloaded is set on the class's package, which
// makes the engine treat them as code from a server without compiling them again.
class FServicesTest : public FEngineTest
{
protected:
    // Runs a script function without parameters, and returns the text that the function stored in the
    // variable Answer.
    std::string Run(const TCHAR* Function)
    {
        // This refers to the actor's own variable, so after the call it shows what the script
        // stored there.
        FString& Answer = Field<FString>(Clerk, TEXT("Answer"));
        // Without this, a function that stores nothing would return the text of the call before,
        // and one that appends to Answer would add to old text.
        Answer = TEXT("");
        // No parameter block is passed. Script functions that take parameters, such as Make or
        // Line below, must therefore be called from other script functions, and their input goes
        // through variables of the actor.
        Clerk->ProcessEvent(Clerk->FindFunctionChecked(Function), nullptr);
        return appToUtf8(*Answer);
    }
    void Start(const TCHAR* Text)
    {
        // The class comes first and the level second, because spawning needs both.
        UClass* Class = MakeClass(Text);
        Level = std::make_unique<FTestLevel>(Engine);
        Clerk = Level->Spawn<AActor>(FVector(0, 0, 0), Class);
    }

    // Owns the level in which the actor lives. Clerk is only a plain pointer, so it may be used no
    // longer than this level exists.
    std::unique_ptr<FTestLevel> Level;
    // Not set until Start has run.
    AActor* Clerk;
};

// The first half shows that the commands work at all, so that an empty answer in the second half
// can only come from the refusal.
TEST_F(FServicesTest, CommandsOfScriptAnswerAndThoseOfServersAreRefused)
{
    Start(TEXT(R"(class Clerk expands Actor;
        string Answer;
        config int Kept;
        void Ask() { Answer = ConsoleCommand("get Clerk Kept"); }
        void Tell() { ConsoleCommand("set Clerk Kept 7"); }
        void Join() { Answer = ConsoleCommand("open nowhere"); }
        void Enter() { Answer = ConsoleCommand("open ..\\Cache\\1.kvx"); }
        void Turn() { Answer = ConsoleCommand("open nowhere?Class=Engine.Spectator"); }
        void Surf() { Answer = ConsoleCommand("open http://a.example"); }
        void Where() { Answer = Level.GetAddressURL(); }
        void Stop() { Error("lost"); }
        )"));
    // Tell must run before Ask: it sets the variable to 7 with one command, and Ask reads it back
    // with another.
    Run(TEXT("Tell"));
    EXPECT_EQ(Run(TEXT("Ask")), "7");
    (*Level)->URL.Host = TEXT("");
    (*Level)->URL.Port = 7777;
    EXPECT_EQ(Run(TEXT("Where")), ":7777");

    // The flag belongs to the package, so the actor that is already spawned changes sides with its
    // class.
    Package->PackageFlags |= PKG_Downloaded;
    // Warnings are counted from here on, so those of the first half must go.
    Log.Lines.clear();
    EXPECT_EQ(Run(TEXT("Ask")), "");
    // This one is an ASSERT because the next line reads element 0.
    ASSERT_EQ(Log.Of(NAME_ScriptWarning).size(), 1u);
    EXPECT_THAT(Log.Of(NAME_ScriptWarning)[0], HasSubstr("ConsoleCommand"));
    Run(TEXT("Join")); // allowed for a server's script: opening a map by its name
    // Still the one warning from Ask, so Join added none.
    EXPECT_EQ(Log.Of(NAME_ScriptWarning).size(), 1u);
    Run(TEXT("Enter")); // refused: opening a file of this machine
    Run(TEXT("Surf"));  // refused: opening a web page
    Run(TEXT("Turn"));  // refused: only the player may choose the class of his pawn
    // One from Ask and one each from Enter, Surf and Turn.
    EXPECT_EQ(Log.Of(NAME_ScriptWarning).size(), 4u);

    // Error logs its text as a script warning and marks the actor for deletion, so this call has
    // to be the last one on Clerk.
    Run(TEXT("Stop"));
    EXPECT_THAT(Log.Of(NAME_ScriptWarning).back(), HasSubstr("lost"));
    EXPECT_TRUE(Clerk->bDeleteMe);
}

TEST_F(FServicesTest, KillTextsAndColoursAreFilledIn)
{
    Start(TEXT(R"(class Clerk expands GameInfo;
        string Answer;
        void Kill() { Answer = ParseKillMessage("Ann", "Bob", "rod", "%o fell to %k's %w, %k"); }
        void Fall() { Answer = ParseKillMessage("Ann", "Bob", "rod", "%o fell"); }
        void Mix()
        {
            local Color A, B;
            A.R = 200; A.G = 10; A.A = 255;
            B.R = 100; B.G = 10; B.A = 7;
            B = A + B;
            A = A * 2.0;
            Answer = B.R @ B.G @ B.B @ B.A @ A.R;
        }
        )"));
    // The killer is Ann, the victim Bob and the weapon the rod. Each mark is replaced once only,
    // so the second %k stays in the text.
    EXPECT_EQ(Run(TEXT("Kill")), "Bob fell to Ann's rod, %k");
    // Marks that the message doesn't contain are no error.
    EXPECT_EQ(Run(TEXT("Fall")), "Bob fell");
    // Colour sums wrap around at 256: red is 200 + 100 - 256 = 44, and the doubled red of A is 400
    // - 256 = 144. Alpha doesn't follow this rule, as 255 + 7 would wrap to 6, but the result is
    // 255. Blue was never set and stays 0.
    EXPECT_EQ(Run(TEXT("Mix")), "44 20 0 255 144");
}

TEST_F(FServicesTest, FilesOfScriptComeBackWholeOrNotAtAll)
{
    // Load and Keep call Make(1, "old") before they read a file. Info then holds known values, and
    // a load that fails must leave exactly these behind. The negative number shows that the sign
    // survives the file.
    Start(TEXT(R"(class Clerk expands Actor;
        string Answer;
        GameSaveInfo Info;
        GameSaveInfo Make(int Number, string Text)
        {
            Info = new(none) class'GameSaveInfo';
            Info.SaveInfo1 = Number; Info.SaveInfo4 = -Number; Info.SaveInfoText = Text;
            return Info;
        }
        void Save() { Answer = string(SaveGameSaveInfo("..\\Info.dat", Make(7, "Hall"))); }
        void Load()
        {
            Make(1, "old");
            Answer = LoadGameSaveInfo("..\\Info.dat", Info) @ Info.SaveInfo1 @ Info.SaveInfo4 @ Info.SaveInfoText;
        }
        void Keep()
        {
            Answer = string(SaveObjectAsFile("Object.dat", Make(9, "Tower")));
            Make(1, "old");
            Answer = Answer @ LoadObjectAsFile("Object.dat", Info) @ Info.SaveInfo1 @ Info.SaveInfoText;
        }
        void Nothing() { Answer = SaveObjectAsFile("None.dat", none) @ LoadGameSaveInfo("None.dat", Info); }
        )"));
    // The script's path "..\Info.dat" starts from the slot folder, so this folder is made before
    // the first save.
    GFileManager->MakeDirectory(appSaveSlotDir(), 1);
    ASSERT_EQ(Run(TEXT("Save")), "True");
    EXPECT_EQ(Run(TEXT("Load")), "True 7 -7 Hall");
    EXPECT_EQ(Run(TEXT("Keep")), "True True 9 Tower");
    // Saving none fails and writes no file, so the load after it finds nothing to read.
    EXPECT_EQ(Run(TEXT("Nothing")), "False False");

    const FString File = FString(appSaveSlotDir()) * TEXT("..\\Info.dat"); // such as that of another slot
    TArray<BYTE> Bytes;
    ASSERT_TRUE(appLoadFileToArray(Bytes, *File));
    // 16 bytes for the numbers, 1 for the length of the text, and 5 for "Hall" with its closing
    // zero.
    EXPECT_EQ(Bytes.Num(), 16 + 1 + 5);
    // The sizes must fall, because each pass shortens the array that the pass before has left: 22,
    // 20, 3, 0 bytes.
    for (const INT Size : {20, 3, 0}) // cut off in the text, in the numbers, and empty
    {
        Bytes.Remove(Size, Bytes.Num() - Size);
        appSaveArrayToFile(Bytes, *File);
        // With 20 bytes all the numbers can still be read, and yet Info must keep 1 and -1. So the
        // loader may store nothing in the object until the whole file has been read.
        EXPECT_EQ(Run(TEXT("Load")), "False 1 -1 old") << Size;
    }

    // Both saving and loading are now refused. Keep shows "1 old" because the refused load leaves
    // Info as Make filled it, although the file from the earlier run still exists.
    Package->PackageFlags |= PKG_Downloaded;
    EXPECT_EQ(Run(TEXT("Save")), "False");
    EXPECT_EQ(Run(TEXT("Keep")), "False False 1 old");
    // Deleting it is the check and the cleanup at once.
    EXPECT_TRUE(GFileManager->Delete(TEXT("Object.dat"))); // it was in the game's own folder
}

TEST_F(FServicesTest, MapsFollowEachOtherAndCachedFilesMoveToTheirPlace)
{
    Start(TEXT(R"(class Clerk expands Actor;
        string Answer;
        string Guid, File;
        void Next() { Answer = GetMapName("", "Bay.kvm", 1) @ GetMapName("", "Bay.kvm", -1) @ GetMapName("", "x", 1); }
        void Cached() { Answer = GetCacheEntry(0, Guid, File) @ Guid @ File; }
        void Take() { Answer = string(MoveCacheEntry("AB")); }
        void Skin() { Answer = GetNextInt("Console", -1) $ "."; }
        )"));
    FURL::DefaultMapExt = TEXT("kvm");
    // Only the scratch folder may be searched, or maps installed elsewhere would join the list and
    // change the neighbours of Bay.
    GSys->Paths.Empty();
    GSys->Paths.AddItem(appFromUtf8((Scratch / "*.kvm").string()));
    GSys->CachePath = appFromUtf8((Scratch / "Cache").string());
    GSys->CacheExt = TEXT(".kvx");
    // Each file contains its own name, so its content tells later where a moved file came from.
    for (const char* Name : {"Arch.kvm", "Bay.kvm", "Cache/AB.kvx"})
        WriteFile(Name, Name);
    // CD names no map and has no file in the cache. Entry 0 must be AB all the same.
    WriteFile("Cache/cache.ini", "[Cache]\nCD=\nAB=Deep/Cliff.kvm\n");

    // The list is Arch, Bay. One step on from Bay wraps around to Arch, one step back is Arch too,
    // and a name that isn't in the list gives the first map.
    EXPECT_EQ(Run(TEXT("Next")), "Arch.kvm Arch.kvm Arch.kvm");
    EXPECT_EQ(Run(TEXT("Cached")), "True AB Deep/Cliff.kvm");
    WriteFile("Cliff.kvm", "mine");
    EXPECT_EQ(Run(TEXT("Take")), "False"); // refused: the file exists already
    // The refused move must have left the cached file and its entry alone, because the next
    // attempt needs both.
    std::filesystem::remove(Scratch / "Cliff.kvm");
    EXPECT_EQ(Run(TEXT("Take")), "True");
    // The content proves that this is the cached file. The folder "Deep" of the entry is dropped,
    // and the file lands directly in the folder of the search path.
    EXPECT_EQ(ReadFile("Cliff.kvm"), "Cache/AB.kvx");
    // The move also removes the entry. The two spaces at the end come from joining the empty Guid
    // and File.
    EXPECT_EQ(Run(TEXT("Cached")), "False  ");
    // A negative index gives an empty text. The dot shows that the function ran to its end.
    EXPECT_EQ(Run(TEXT("Skin")), ".");
}

// A package counts as downloaded because its file is in the download cache, whatever flags the file has.
TEST_F(FServicesTest, PackagesOfTheDownloadCacheAreMarked)
{
    GSys->CachePath = appFromUtf8((Scratch / "Cache").string());
    std::filesystem::create_directories(Scratch / "Cache");
    UClass* Class = MakeClass(TEXT("class Clerk expands Actor; int Turns;"));
    // SavePackage is called with RF_KeepUnref below and starts from the objects that have this
    // flag, so the class needs it to get into the file.
    Class->SetFlags(RF_Public | RF_KeepUnref);
    // Set before saving, so both files carry the flag. If the loader believed the file, Installed
    // would count as downloaded, too.
    Package->PackageFlags |= PKG_Downloaded;
    const FString Cached = GSys->CachePath * TEXT("Cached.kvx"),
                  Installed = appFromUtf8((Scratch / "Installed.kv").string());
    for (const FString& File : {Cached, Installed})
        ASSERT_TRUE(UObject::SavePackage(Package, nullptr, RF_KeepUnref, *File));
    // Each call loads into a package with a new name, so that the file is really read and not
    // answered from a package in memory.
    const auto IsMarked = [](const TCHAR* Name, const FString& File)
    {
        const UObject* Loaded = UObject::LoadPackage(UObject::CreatePackage(nullptr, Name), *File, LOAD_None);
        return Loaded && (static_cast<const UPackage*>(Loaded)->PackageFlags & PKG_Downloaded) != 0;
    };
    EXPECT_TRUE(IsMarked(TEXT("Cached"), Cached));
    // A detour to the same file. It must be recognised by the place it leads to, not by comparing
    // the text of the paths.
    EXPECT_TRUE(IsMarked(TEXT("Winding"), appFromUtf8((Scratch / "Cache/.././Cache/Cached.kvx").string())));
    EXPECT_FALSE(IsMarked(TEXT("Installed"), Installed));
}

TEST_F(FServicesTest, StrokesAreComparedWithTemplates)
{
    // Line makes an upright stroke at the given X, with Y going from 0 to 1 in even steps, so
    // Count must be at least 2. It empties Stroke first, or the 9 points of the last stroke would
    // be followed by 21 old ones.
    Start(TEXT(R"(class Clerk expands Actor;
        string Answer;
        Gesture Sign;
        array<vector> Stroke;
        void Line(int Count, float X)
        {
            local int i;
            local vector Point;
            local array<vector> Empty;
            Stroke = Empty;
            Point.X = X;
            for (i = 0; i < Count; i++)
            {
                Point.Y = float(i) / (Count - 1);
                Stroke[i] = Point;
            }
        }
        string Score(float Tolerance) { return string(int(Sign.CompareGesture(Stroke, Tolerance) * 1000)); }
        void Compare()
        {
            Line(30, 0);
            Answer = Score(0.1) @ Score(-1);
            Line(30, 1);
            Answer = Answer @ Score(0.1);
            Line(9, 0);
            Answer = Answer @ Score(0.1);
        }
        )"));
    // The template is the same upright line at X = 0, given by three points.
    auto* Sign = new (Package) UGesture;
    for (const FLOAT Y : {0.f, 0.5f, 1.f})
        Sign->Points.AddItem(FVector(0, Y, 0));
    Field<UObject*>(Clerk, TEXT("Sign")) = Sign;
    const std::string Scores = Run(TEXT("Compare"));
    // The first stroke has 30 points and lies on the template, which gives the full score. The
    // score for the tolerance of -1 isn't compared. The third stroke runs at a distance of 1, far
    // beyond the tolerance of 0.1, and gets 0.
    EXPECT_THAT(Scores, testing::StartsWith("1000 "));
    // The last stroke follows the template exactly, but has only 9 points. The score is 1 - penalty / weight.
    // Each of the template's 17 sample points that the stroke passes adds 2 to the weight. A stroke with
    // fewer than 10 points adds 500 to both the penalty and the weight. So the score is 1 - 500 / (17 * 2 +
    // 500) = 0.063. The script multiplies it by 1000 and drops the fraction.
    EXPECT_THAT(Scores, testing::EndsWith(" 0 63"));
}

TEST_F(FServicesTest, DrawnTemplatesAreImported)
{
    // The text contains zero bytes, so its length must be given, or the string would end at the
    // first of them.
    std::string File("VTGF\2\0\0\0\0\0\0\0\x80\x3F\0\0\x80\x7F\0\0\0\x3F\7\0\4\0", 26);
    // Fills the file up with zeros to its full 86 bytes.
    File.resize(4 + 2 + 2 * 8 + 32 * 2);
    WriteFile("Sign.vtg", File);
    // A file that lacks just its last byte must be refused as a whole.
    WriteFile("Short.vtg", File.substr(0, File.size() - 1));
    const auto Import = [&](const char* Name)
    {
        return Cast<UGesture>(UFactory::StaticImportObject(UGesture::StaticClass(),
                                                           UObject::GetTransientPackage(), NAME_None, 0,
                                                           *appFromUtf8((Scratch / Name).string())));
    };
    const UGesture* Sign = Import("Sign.vtg");
    ASSERT_TRUE(Sign);
    EXPECT_THAT(ItemsOf(Sign->Points), testing::ElementsAre(FVector(0, 1, 0), FVector(1, 0.5f, 0)));
    // The zeros that fill up the file don't become cells.
    EXPECT_THAT(ItemsOf(Sign->Cells), testing::ElementsAre(7, 4));
    EXPECT_FALSE(Import("Short.vtg"));
}

// Pictures that are loaded from files aren't saved, and an actor that refers to one can still be saved.
TEST_F(FServicesTest, PicturesOfFilesAreTransient)
{
    Start(TEXT(R"(class Clerk expands Actor;
        string Answer, File;
        Texture Picture;
        void Show()
        {
            Picture = CreateTextureFromBMP("Shown", File);
            Answer = string(Picture.USize);
        }
        )"));
    constexpr INT Size = 4;
    std::string File("BM\x66\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\4\0\0\0\4\0\0\0\1\0\x18\0", 30);
    // The header takes 54 bytes, and each pixel 3. A row is 4 * 3 = 12 bytes long, and since
    // bitmap rows are padded to multiples of 4, this size needs no padding.
    File.resize(54 + Size * Size * 3, '\0');
    WriteFile("Shown.bmp", File);
    // The path goes in through a variable, as Show takes no parameters.
    Field<FString>(Clerk, TEXT("File")) = appFromUtf8((Scratch / "Shown.bmp").string());
    EXPECT_EQ(Run(TEXT("Show")), "4");
    const UTexture* Picture = FindObject<UTexture>(ANY_OUTER, TEXT("Shown"));
    ASSERT_TRUE(Picture);
    EXPECT_TRUE(Picture->GetFlags() & RF_Transient);
}

TEST_F(FServicesTest, StatisticsLogsTakeTheirNameWhenTheyAreWhole)
{
    // The order matters here: "B" is written after CloseLog and must not show up in the file. The
    // second GetChecksum overwrites the first answer, so the test sees the one taken while the log
    // is open.
    Start(TEXT(R"(class Clerk expands StatLogFile;
        string Answer;
        void Write()
        {
            TempLogFileName = "..\\..\\Run.tmp";
            FinalLogFileName = "Run.log";
            GetChecksum(Answer);
            bChecksumLog = true;
            OpenLog();
            FileLog("A");
            Watermark("A");
            GetChecksum(Answer);
            CloseLog();
            FileLog("B");
        }
        )"));
    // Logs go to a folder beside the current one, so working in Scratch/System brings them to
    // Scratch/Logs.
    std::filesystem::create_directories(Scratch / "System");
    const FString Old = GFileManager->GetDefaultDirectory();
    GFileManager->SetDefaultDirectory(*appFromUtf8((Scratch / "System").string()));
    EXPECT_EQ(Run(TEXT("Write")).size(), 32u);
    // The default folder applies to the whole process, so it is put back before anything else is
    // checked.
    GFileManager->SetDefaultDirectory(*Old);
    // One line with two bytes per character: the letter, carriage return and line feed.
    std::string Line("A\0\r\0\n\0", 6);
    // A log with checksum is stored with each byte XORed with 0x5A: the letter A, 0x41, becomes
    // 0x1B, and a zero byte becomes 0x5A.
    for (char& Byte : Line)
        Byte ^= 0x5A;
    // The file holds the line "A" alone, so neither the watermark nor the late "B" was written to
    // it.
    EXPECT_EQ(ReadFile("Logs/Run.log"), Line);
    EXPECT_FALSE(Exists("Logs/Run.tmp"));
}

TEST_F(FServicesTest, ProgramsThatScriptNamesNeverReachTheSettings)
{
    Start(TEXT(R"(class Clerk expands StatLogFile;
        string Answer;
        void Batch()
        {
            WorldBatcherProgram = "Made";
            ExecuteWorldLogBatcher();
        }
        )"));
    Clerk->Level->Game = Level->Spawn<AGameInfo>(FVector(0, 0, 0));
    Run(TEXT("Batch"));
    // The settings of a class are stored in a section named after its full path.
    const FString Section = Clerk->GetClass()->GetPathName();
    FString Value;
    EXPECT_FALSE(GConfig->GetString(*Section, TEXT("WorldBatcherProgram"), Value));
    // This value was saved, so the program's name is missing above because it was left out, not
    // because nothing was saved.
    EXPECT_TRUE(GConfig->GetString(*Section, TEXT("bWorldBatchError"), Value) && Value == TEXT("True"));
}

TEST_F(FServicesTest, ScriptFromServersTypesNothingAndNamesNoRunningObject)
{
    Start(TEXT(R"(class Clerk expands Actor;
        string Answer;
        Console Target;
        Object Found;
        GameSaveInfo Info;
        void Type()
        {
            Target.TypedText = "exec";
            Target.History[1] = "exec";
            Target.SetPropertyText("TypedText", "exec");
            Target.bTyping = true;
            Target.bTimeDemoRunning = true;
            Target.KeyType(33);
            Target.Remember("again");
            Answer = Target.TypedText $ "," $ Target.History[0] $ "," $ Target.History[2];
        }
        void Find()
        {
            SetPropertyText("Found", "Console'" $ Target $ "'");
            if (Found == none)
                Found = DynamicLoadObject(string(Target), class'Console', true);
            Answer = string(Found);
        }
        void Replace()
        {
            Info = new(none, 'Known') class'GameSaveInfo';
            Answer = string(Info != none);
        }
        )"));
    auto* Console = ConstructObject<UConsole>(UConsole::StaticClass());
    Console->_Init(nullptr);
    Field<UObject*>(Clerk, TEXT("Target")) = Console;
    // Key 33 is the exclamation mark, which is added to the typed "exec". Remember puts "again" at
    // the front of the history and so moves "exec" from place 1 to place 2.
    EXPECT_EQ(Run(TEXT("Type")), "exec!,again,exec");
    EXPECT_TRUE(Console->IsTimeDemo());
    // Even installed script can't get hold of the running console by its name.
    EXPECT_EQ(Run(TEXT("Find")), "None");
    // This leaves an object with the name Known behind, which the second call of Replace would
    // have to replace.
    EXPECT_EQ(Run(TEXT("Replace")), "True");

    Package->PackageFlags |= PKG_Downloaded;
    // Clears what the first half typed, so that any change by the server's script shows.
    Console->TypedText = TEXT("say h");
    for (FStringNoInit& Line : Console->History)
        Line = TEXT("");
    // Neither the direct writes, nor SetPropertyText, nor the calls of KeyType and Remember had an
    // effect.
    EXPECT_EQ(Run(TEXT("Type")), "say h,,");
    // The same event, but sent by the engine as for a real key. It must still work, so the limit
    // depends on who calls and not on the function.
    Console->eventKeyType('i');
    EXPECT_EQ(Console->TypedText, TEXT("say hi"));
    EXPECT_EQ(Run(TEXT("Find")), "None");
    EXPECT_EQ(Run(TEXT("Replace")), "False");
}

TEST_F(FServicesTest, ScriptFromServersReachesNothingOutsideTheGame)
{
    // A refused call logs a warning and the script goes on with the next statement, so one run
    // tries them all. The names are expected below in the order of these calls, and a new call
    // needs its name at the same place there.
    Start(TEXT(R"(class Clerk expands PlayerPawn;
        string Answer;
        void Try()
        {
            local StatLogFile Log;
            local GameSaveInfo Info;
            local class<Object> Kind;
            local Commandlet Tool;
            Info = new(none) class'GameSaveInfo';
            Kind = class<Object>(DynamicLoadObject("Engine.CheckSumCommandlet", class'Class'));
            Tool = Commandlet(new(none) Kind);
            Tool.Main("Made.dat");
            Kind = class<Object>(DynamicLoadObject("Core.System", class'Class'));
            new(none) Kind;
            Log = StatLogFile(Spawn(class'StatLogFile'));
            Log.TempLogFileName = "Made.tmp";
            Log.FinalLogFileName = "Made.log";
            SaveObjectAsFile("Made.dat", Info);
            LoadObjectAsFile("Made.dat", Info);
            SaveGameSaveInfo("Made.dat", Info);
            LoadGameSaveInfo("Made.dat", Info);
            CreateTextureFromBMP("Made", "Made.bmp");
            MoveCacheEntry("AB");
            GetCacheEntry(0, Answer, Answer);
            Log.OpenLog();
            Log.CloseLog();
            Log.BatchLocal();
            Log.ExecuteLocalLogBatcher();
            Log.ExecuteSilentLogBatcher();
            Log.ExecuteWorldLogBatcher();
            Log.BrowseRelativeLocalURL("Made.html");
            SaveConfig();
            StaticSaveConfig();
            ResetConfig();
            ResetKeyboard();
            UpdateURL("Name", "Made", true);
            CopyToClipboard("Made");
            PasteFromClipboard("");
            GetEntryLevel();
            DynamicLoadObject("ini:Engine.PlayerPawn.StatsSecret", class'Object', true);
            ConsoleCommand("set Clerk Answer Made");
        }
        )"));
    Package->PackageFlags |= PKG_Downloaded;
    Log.Lines.clear();
    Run(TEXT("Try"));
    std::vector<std::string> Refused;
    // Cuts out the word before the phrase. If the line starts with this word, rfind returns npos,
    // and the unsigned sums still come out right: for "SaveConfig" End is 10, the start is npos +
    // 1 = 0 and the length is 10 - npos - 1 = 10.
    for (const std::string& Line : Log.Of(NAME_ScriptWarning))
        if (const size_t End = Line.find(" is not open to code from a server"); End != Line.npos)
            Refused.push_back(Line.substr(Line.rfind(' ', End - 1) + 1, End - Line.rfind(' ', End - 1) - 1));
    // The list must match exactly, so it also shows what stays allowed. DynamicLoadObject is
    // called three times but appears once, for the "ini:" name; loading the two classes is no
    // offence. For System it is the creation of the object that is refused, while the commandlet
    // can be made but not run.
    EXPECT_THAT(Refused,
                testing::ElementsAre(
                    "Main", "System", "SaveObjectAsFile", "LoadObjectAsFile", "SaveGameSaveInfo",
                    "LoadGameSaveInfo", "CreateTextureFromBMP", "MoveCacheEntry", "GetCacheEntry", "OpenLog",
                    "CloseLog", "BatchLocal", "ExecuteLocalLogBatcher", "ExecuteSilentLogBatcher",
                    "ExecuteWorldLogBatcher", "BrowseRelativeLocalURL", "SaveConfig", "StaticSaveConfig",
                    "ResetConfig", "ResetKeyboard", "UpdateURL", "CopyToClipboard", "PasteFromClipboard",
                    "GetEntryLevel", "DynamicLoadObject", "ConsoleCommand"));
}

// The native function Destroy calls the event Destroyed directly, not from a script. The limits for a
// server's script must apply there, too.
TEST_F(FServicesTest, ServersDoNothingThroughEventsOfInstalledClasses)
{
    // Helper must exist before Clerk is compiled, because Clerk's script names it.
    MakeClass(TEXT("class Helper expands Actor; void Destroyed() { SaveConfig(); }"));
    Start(TEXT("class Clerk expands Actor; string Answer; void Try() { Spawn(class'Helper').Destroy(); }"));
    Log.Lines.clear();
    Run(TEXT("Try"));
    // As installed script the same chain may save its settings, so the warning below is due to the
    // flag alone.
    EXPECT_THAT(Log.Of(NAME_ScriptWarning), testing::IsEmpty());
    Package->PackageFlags |= PKG_Downloaded;
    Run(TEXT("Try"));
    EXPECT_THAT(Log.Of(NAME_ScriptWarning), testing::ElementsAre(HasSubstr("SaveConfig is not open")));
}

TEST_F(FServicesTest, ScriptMakesNoObjectsThatNeedAnEngine)
{
    // Make appends each result to Answer with a space before it, so the text starts with a space
    // and keeps the order of the calls.
    Start(TEXT(R"(class Clerk expands Actor;
        string Answer;
        void Make(class<Object> Kind) { Answer = Answer @ (new(none) Kind != none); }
        void Try()
        {
            Make(class'GameSaveInfo');
            Make(class'Light');
            Make(class'Clerk');
            Make(class'Console');
            Make(class'ScriptedTexture');
            Make(class'Level');
        }
        )"));
    // Only the plain data object can be made with new. Light and Clerk are actors, which have to
    // be spawned into a level. The package isn't marked as downloaded here, so this limit holds
    // for installed script as well.
    EXPECT_EQ(Run(TEXT("Try")), " True False False False False False");
    // Level was tried last, so its refusal is the last warning.
    EXPECT_THAT(Log.Of(NAME_ScriptWarning).back(), HasSubstr("class Level"));
}
