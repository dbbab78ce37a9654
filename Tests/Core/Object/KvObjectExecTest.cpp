// The object system's console commands.

#include "KvHostedFixture.h"
#include "Script/KvAssembler.h"

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Checks the text commands that list, inspect and change objects, both those that
// UObject::StaticExec handles and those that reach a script function through ScriptConsoleExec.
// Exec runs a command into a log of its own and hands back the printed lines, which the tests
// compare in full or by position. UTarget supplies values to read and write, can pretend that it
// is being destroyed, and records the parsed arguments of a call instead of running script.
// Changes made by one command stay for the later ones of the same test, so the order of the
// statements matters.
class KV_EXPORT KV_RECORD UTarget : public UObject
{
    KV_OBJECT_CLASS(UTarget, UObject, 0)
public:
    INT Range;
    UObject* Other;
    UBOOL IsDying;
    std::string Called;

    void StaticConstructor()
    {
        new (GetClass(), TEXT("Range"), RF_Public) UIntProperty(CPP_PROPERTY(Range), TEXT(""), 0);
        new (GetClass(), TEXT("Other"), RF_Public)
            UObjectProperty(CPP_PROPERTY(Other), TEXT(""), 0, UObject::StaticClass());
        // The value goes into the class defaults, so a new UTarget starts with 100, and the first
        // GET expects that number.
        Range = 100;
    }
    // IsDying replaces real destruction: OBJ LIST VERBOSE ends the line of such an object with an
    // X and counts it among the deleted objects.
    UBOOL IsPendingKill() override { return IsDying; }

    // Records the parameters of the called function as text.
    void ProcessEvent(UFunction* Function, void* Parms, void* Result) override
    {
        // Parms is one block that holds all parameters, and the offset of a property says where
        // its value lies. The text therefore shows what the command parser stored. A semicolon
        // follows each value, so an empty return value still leaves a lone semicolon.
        BYTE* Data = static_cast<BYTE*>(Parms);
        for (TFieldCursor<UProperty> It(Function); It; ++It)
        {
            FString Value;
            It->ExportTextItem(Value, Data + It->Offset, nullptr, 0);
            Called += appToUtf8(*Value) + ";";
        }
    }
};
KV_IMPLEMENT_CLASS(UTarget)

class FObjectExecTest : public FHostedTest
{
protected:
    // Runs a command and returns the lines that it prints. Checks that the command exists, or that it doesn't
    // if IsKnown is 0.
    std::vector<std::string> Exec(const TCHAR* Command, UBOOL IsKnown = 1)
    {
        FTestLog Answer;
        // StaticExec returns whether it knows the command, not whether the command succeeded: "SET
        // Nothing Range 1" counts as known and reports its failure only as text.
        EXPECT_EQ(UObject::StaticExec(Command, Answer), IsKnown) << appToUtf8(Command);
        std::vector<std::string> Lines;
        for (const auto& [Event, Text] : Answer.Lines)
            Lines.push_back(Text);
        return Lines;
    }
    UTarget* Make(const TCHAR* Name, UObject* Outer = nullptr)
    {
        return new (Outer ? Outer : Package, Name) UTarget;
    }
};

TEST_F(FObjectExecTest, ReadsAndChangesClassDefaultsAndLiveObjects)
{
    StartConfig();
    UTarget* Target = Make(TEXT("Live"));
    // Classes are named without the U of the C++ type, and case doesn't matter: "range" finds
    // Range.
    EXPECT_THAT(Exec(TEXT("get Target range")), ElementsAre("100"));
    // A successful SET prints nothing. It must reach objects that already exist as well as the
    // defaults, which is why Target->Range is checked below. The extra blanks before 250 are
    // skipped.
    EXPECT_THAT(Exec(TEXT("SET Target Range   250")), IsEmpty());
    EXPECT_THAT(Exec(TEXT("GET Target Range")), ElementsAre("250"));
    EXPECT_EQ(Target->Range, 250);
    EXPECT_THAT(Exec(TEXT("GET Target Colour")), ElementsAre("Unrecognized property Colour"));
    EXPECT_THAT(Exec(TEXT("SET Nothing Range 1")), ElementsAre("Unrecognized class Nothing"));

    // A mistyped value changes nothing.
    Target->Other = Target;
    EXPECT_THAT(
        Exec(TEXT("SET Target Other Nobody")),
        ElementsAre("Other can't be 'Nobody': it takes an existing Object, as in Object'PACKAGE.NAME'"));
    // Other pointed to Target itself before the command, so a failed parse that stored null would
    // show here.
    EXPECT_EQ(Target->Other, Target);
    EXPECT_THAT(Exec(TEXT("SET Target Range far")),
                ElementsAre("Range can't be 'far': it takes a whole number up to 2147483647"));

    // People may type blanks in the value of a struct.
    DeclareStruct(UObject::StaticClass(), TEXT("Place"), TEXT("string Room, int Height"));
    // The members have different types because each type has its own rule for the text that it
    // accepts and its own words for a refusal.
    DeclareClass(Package, TEXT("Lamp"), UObject::StaticClass(),
                 {TEXT("Place Place"), TEXT("float Glow"), TEXT("name Owner"), TEXT("byte Power"),
                  TEXT("class<Target> Aim")});
    EXPECT_THAT(Exec(TEXT("SET Lamp Place (Room=\"Hall\", Height = 2)")), IsEmpty());
    EXPECT_THAT(Exec(TEXT("GET Lamp Place")), ElementsAre("(Room=\"Hall\",Height=2)"));
    // A name may contain blanks without quotes, since the rest of the line is the value. GET
    // prints it in quotes.
    EXPECT_THAT(Exec(TEXT("SET Lamp Owner Old Tom")), IsEmpty());
    EXPECT_THAT(Exec(TEXT("GET Lamp Owner")), ElementsAre("\"Old Tom\""));
    EXPECT_THAT(Exec(TEXT("SET Lamp Owner 'Tom (old)'")), IsEmpty()); // as in scripts
    EXPECT_THAT(Exec(TEXT("GET Lamp Owner")), ElementsAre("\"Tom (old)\""));
    // Number pads type a comma in many languages.
    EXPECT_THAT(Exec(TEXT("SET Lamp Glow 0,5")), IsEmpty());
    EXPECT_THAT(Exec(TEXT("SET Lamp Glow bright")),
                ElementsAre("Glow can't be 'bright': it takes a number such as 0.5"));
    EXPECT_THAT(Exec(TEXT("SET Lamp Glow")),
                ElementsAre("Glow can't be empty: it takes a number such as 0.5"));
    EXPECT_THAT(Exec(TEXT("SET Target Range")),
                ElementsAre("Range can't be empty: it takes a whole number up to 2147483647"));
    // An empty value is accepted for a name, unlike for the two numbers above.
    EXPECT_THAT(Exec(TEXT("SET Lamp Owner")), IsEmpty());
    // Glow was set to "0,5" and then refused twice, once for "bright" and once for an empty value.
    // Reading 0.5 shows that the comma worked as a decimal point and that the refusals changed
    // nothing.
    EXPECT_THAT(Exec(TEXT("GET Lamp Glow")), ElementsAre("0.5"));
    EXPECT_THAT(Exec(TEXT("SET Lamp Power 300")), ElementsAre("Power can't be '300': it takes 0 to 255"));
    EXPECT_THAT(Exec(TEXT("SET Lamp Aim Class'Target'")), IsEmpty());
    // Lamp is an existing class, but it derives from Object and not from Target, so a
    // class<Target> property refuses it.
    EXPECT_THAT(
        Exec(TEXT("SET Lamp Aim Class'Lamp'")),
        ElementsAre("Aim can't be 'Class'Lamp'': it takes a kind of Target, as in Class'PACKAGE.NAME'"));
    // The refused Lamp has left Target in place. The short name that was typed comes back with its
    // package.
    EXPECT_THAT(Exec(TEXT("GET Lamp Aim")), ElementsAre("Class'ObjectTest.Target'"));
    EXPECT_THAT(Exec(TEXT("SET Lamp Aim none")), IsEmpty());

    // None of these is known: GETTER only begins with GET, OBJ alone lacks a subcommand, FLY isn't
    // one, and the last is empty. They must return 0 and print nothing.
    for (const TCHAR* Unknown : {TEXT("GETTER"), TEXT("OBJ"), TEXT("OBJ FLY"), TEXT("")})
        EXPECT_THAT(Exec(Unknown, 0), IsEmpty());
}

TEST_F(FObjectExecTest, TracesReferencesAndDependencies)
{
    UPackage* Library = UObject::CreatePackage(nullptr, TEXT("Library"));
    UTarget* Book = Make(TEXT("Book"), Library);
    UTarget* Reader = Make(TEXT("Reader"));
    // Reader exists but doesn't refer to Book yet, so there are no referencers and no path from a
    // root.
    EXPECT_THAT(Exec(TEXT("OBJ REFS CLASS=Target NAME=Book")),
                ElementsAre("", "Referencers of Target Library.Book:", "",
                            "Shortest reachability from root to Target Library.Book:",
                            "   (Object is not currently rooted)", ""));
    Reader->Other = Book;
    // As a root, Reader becomes the start of the shortest path, which then goes from Reader to
    // Book.
    Reader->AddToRoot();
    EXPECT_THAT(Exec(TEXT("OBJ REFS CLASS=Target NAME=Book")),
                ElementsAre("", "Referencers of Target Library.Book:", "   Target TestPackage.Reader", "",
                            "Shortest reachability from root to Target Library.Book:",
                            "   Target TestPackage.Reader (root)", "   Target Library.Book", ""));
    // NAME without CLASS isn't enough to pick an object. The command is still known but prints
    // nothing.
    EXPECT_THAT(Exec(TEXT("OBJ REFS NAME=Book")), IsEmpty());

    // The class UTarget lives in the package ObjectTest. Excluding that package leaves Reader's
    // reference to Book, which lies in Library, as the only line.
    EXPECT_THAT(Exec(TEXT("OBJ DEPENDENCIES PACKAGE=TestPackage EXCLUDE0=ObjectTest")),
                ElementsAre("Dependencies of TestPackage:", "   Target TestPackage.Reader references:",
                            "      Target Library.Book"));
    EXPECT_THAT(Exec(TEXT("OBJ DEPENDENCIES PACKAGE=Library EXCLUDE3=ObjectTest")),
                ElementsAre("Dependencies of Library:"));
}

TEST_F(FObjectExecTest, ListsObjectsByTheMemoryThatTheyReport)
{
    // The numbers in the names are chosen for sorting: the list must give Target2, Target9,
    // Target10, while a plain comparison of characters would put Target10 first.
    Make(TEXT("Target10"));
    Make(TEXT("Target9"))->IsDying = 1;
    Make(TEXT("Target2"));
    new (Package, TEXT("Text"))
        UTextBuffer(TEXT("A text of some length, so that it comes first: ............."));
    const std::vector<std::string> All = Exec(TEXT("OBJ LIST VERBOSE PACKAGE=TestPackage"));
    ASSERT_EQ(All.size(), 15u);
    EXPECT_EQ(All[3], "Object" + std::string(72, ' ') + "   NumBytes   MaxBytes");
    EXPECT_THAT(All[4], HasSubstr("TextBuffer TestPackage.Text "));
    EXPECT_THAT(All[5], HasSubstr("Target TestPackage.Target2 "));
    EXPECT_THAT(All[6], HasSubstr("Target TestPackage.Target9 "));
    EXPECT_EQ(All[6].back(), 'X');
    EXPECT_THAT(All[7], HasSubstr("Target TestPackage.Target10 "));
    EXPECT_EQ(All[9], "Class                           Count  NumKBytes  MaxKBytes");
    // The total includes the dying Target9: three targets and the text make 4.
    EXPECT_THAT(All[13], HasSubstr("4 Objects (0.00"));
    EXPECT_EQ(All[14], "1 Deleted Objects");

    EXPECT_EQ(Exec(TEXT("OBJ LIST CLASS=Target VERBOSE")).size(), 12u);
    // The command ignores a filter that names an unknown class. Without a filter, it doesn't list single
    // objects, but only the number and memory of all objects of each class.
    EXPECT_THAT(Exec(TEXT("OBJ LIST CLASS=Nothing"))[2], HasSubstr("NumKBytes"));
}

TEST_F(FObjectExecTest, ShowsClassesMarksAndTables)
{
    const std::vector<std::string> Classes = Exec(TEXT("OBJ CLASSES"));
    // The indentation shows the inheritance with two blanks a level: Object has none, Target
    // derives directly from it, and Class with its eight blanks lies four levels down.
    EXPECT_EQ(Classes[0], "Object");
    EXPECT_THAT(Classes, Contains("  Target"));
    EXPECT_THAT(Classes, Contains("        Class"));

    Exec(TEXT("OBJ MARK"));
    Make(TEXT("Late"));
    // MARKCHECK reports to the fixture's log and not to the answer of the command. Emptying the
    // log first leaves only the objects made since OBJ MARK, here Late.
    Log.Lines.clear();
    Exec(TEXT("OBJ MARKCHECK"));
    EXPECT_THAT(Log.Of(NAME_Log), ElementsAre("Unmarked objects:", "Target TestPackage.Late"));

    // OBJ GARBAGE must destroy the unreferenced Late although this is set, and must leave the
    // value at 1 afterwards.
    UObject::GObjNoPurge = 1;
    Exec(TEXT("OBJ GARBAGE"));
    EXPECT_EQ(UObject::StaticFindObject(nullptr, Package, TEXT("Late")), nullptr);
    EXPECT_EQ(UObject::GObjNoPurge, 1);

    EXPECT_THAT(Exec(TEXT("OBJ HASH")), ElementsAre(HasSubstr("/4096 hash bins")));
    EXPECT_THAT(Exec(TEXT("OBJ LINKERS")), ElementsAre("Linkers:"));
    EXPECT_EQ(Exec(TEXT("OBJ VFHASH"))[0], "Class VfHashes:");
}

TEST_F(FObjectExecTest, CallsScriptFunctionsThatAreCommands)
{
    // ScriptConsoleExec handles commands only while this is set. The end of the test clears it and
    // expects a GIVE command to be left unhandled.
    GIsScriptable = 1;
    UFunction* Function = new (UTarget::StaticClass(), TEXT("Give")) UFunction(nullptr);
    Function->FunctionFlags = FUNC_Exec;
    const auto Add = [&](UProperty* Property, DWORD Flags) { Property->PropertyFlags = PROP_Parm | Flags; };
    // The parameters are created from last to first, because the newest property comes first in
    // the function. The recorded calls therefore read Giver, Tool, Level, Result.
    Add(new (Function, TEXT("Result")) UStrProperty(E_CppProperty, 0, TEXT(""), 0), PROP_ReturnParm);
    Add(new (Function, TEXT("Level")) UByteProperty(E_CppProperty, 0, TEXT(""), 0), PROP_OptionalParm);
    Add(new (Function, TEXT("Tool")) UNameProperty(E_CppProperty, 0, TEXT(""), 0), 0);
    Add(new (Function, TEXT("Giver")) UObjectProperty(E_CppProperty, 0, TEXT(""), 0, UTarget::StaticClass()),
        0);
    UFunction* Say = new (UTarget::StaticClass(), TEXT("Say")) UFunction(nullptr);
    Say->FunctionFlags = FUNC_Exec;
    Add(new (Say, TEXT("Text")) UStrProperty(E_CppProperty, 0, TEXT(""), 0), 0);
    UFunction* Warp = new (UTarget::StaticClass(), TEXT("Warp")) UFunction(nullptr);
    Warp->FunctionFlags = FUNC_Exec;
    // Y is created before X for the same reason: "warp 10 -2.5" gives 10 to X and -2.5 to Y.
    for (const TCHAR* Name : {TEXT("Y"), TEXT("X")})
        Add(new (Warp, Name) UFloatProperty(E_CppProperty, 0, TEXT(""), 0), 0);
    UStruct* Place = DeclareStruct(UTarget::StaticClass(), TEXT("Spot"), TEXT("int X, int Y, string Room"));
    UFunction* Mark = new (UTarget::StaticClass(), TEXT("Mark")) UFunction(nullptr);
    Mark->FunctionFlags = FUNC_Exec;
    Add(new (Mark, TEXT("Size")) UIntProperty(E_CppProperty, 0, TEXT(""), 0), 0);
    Add(new (Mark, TEXT("Spot")) UStructProperty(E_CppProperty, 0, TEXT(""), 0, Place), 0);
    FArchive Ar;
    for (UFunction* Added : {Function, Say, Warp, Mark})
    {
        Added->Link(Ar, 1);
        Added->LinkParameters();
        // Next must take the old head of the list before Children is overwritten, or the members
        // declared earlier, such as Range, would drop out of the class.
        Added->Next = UTarget::StaticClass()->Children;
        UTarget::StaticClass()->Children = Added;
    }
    UTarget::StaticClass()->Link(Ar, 0);

    UTarget* Target = Make(TEXT("Target"));
    UTarget* Giver = Make(TEXT("Giver"));
    // An executor that fits the object parameter fills it without using text: "give Hammer 3" from
    // Giver leaves Hammer for Tool and 3 for Level. Package is no UTarget, so there the first word
    // has to name the object, and the omitted optional Level becomes 0. A lone string parameter
    // takes the rest of the line, semicolon and brackets included. A struct in brackets is one
    // argument, even with blanks and a quoted "(" inside. Range is a property and not a function,
    // so it isn't handled.
    const struct
    {
        const TCHAR* Command;
        UObject* Executor;
        UBOOL IsHandled;
        const char* Called;
        const char* Answer;
    } Cases[] = {
        {TEXT("give Hammer 3"), Giver, 1, "Target'TestPackage.Giver';Hammer;3;;", ""},
        {TEXT("GIVE Target'TestPackage.Target' Saw"), Package, 1, "Target'TestPackage.Target';Saw;0;;", ""},
        {TEXT("GIVE Nobody Saw"), nullptr, 1, "", "BadProperty"},
        {TEXT("say  ;-) no comment"), Giver, 1, ";-) no comment;", ""},
        {TEXT("say (well) no"), Giver, 1, "(well) no;", ""},
        {TEXT("warp 10 -2.5"), Giver, 1, "10;-2.5;", ""},
        {TEXT("warp 0,5 2"), Giver, 1, "0.5;2;", ""},
        {TEXT("mark (X=1, Y = 2, Room=\"Old (\") 7"), Giver, 1, "(X=1,Y=2,Room=\"Old (\");7;", ""},
        {TEXT("mark 1 7"), Giver, 1, "", "BadProperty"},
        {TEXT("TAKE Saw"), Giver, 0, "", ""},
        {TEXT("Range"), Giver, 0, "", ""},
        {TEXT(""), Giver, 0, "", ""},
    };
    GIsStarted = 0; // turns localisation off: messages then show their keys
    for (const auto& Case : Cases)
    {
        SCOPED_TRACE(appToUtf8(Case.Command));
        FStringOutputDevice Answer;
        Target->Called.clear();
        // A known function with a bad argument still counts as handled. The answer then holds the
        // message, and Called stays empty because the function wasn't called.
        EXPECT_EQ(Target->ScriptConsoleExec(Case.Command, Answer, Case.Executor), Case.IsHandled);
        EXPECT_EQ(Target->Called, Case.Called);
        EXPECT_EQ(appToUtf8(*Answer), Case.Answer);
    }
    GIsScriptable = 0;
    EXPECT_FALSE(Target->ScriptConsoleExec(TEXT("GIVE Hammer 3"), *GLog, Giver));
}
