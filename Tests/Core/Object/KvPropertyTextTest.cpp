// Property values as text: exporting and importing each type, and where importing stops.

#include <cstring>
#include <random>
#include "KvValuesFixture.h"
#include "Object/KvTypedValue.h"
#include "Script/KvAssembler.h"

using testing::ElementsAre;
using testing::IsEmpty;

// Sends warnings for the user to the log, where the tests check them.
class FWarningsToLog final : public FFeedbackContext
{
public:
    // Keeps the event, so that Log.Of(NAME_Warning) in the tests can pick out the warnings.
    void Serialize(const TCHAR* Text, EName Event) override { GLog->Log(Event, Text); }
    // Answers no at once, so a test can't wait for a user.
    UBOOL YesNo(const TCHAR*) override { return 0; }
    UBOOL BeginSlowTask(const TCHAR*, UBOOL, UBOOL) override { return 1; }
    void EndSlowTask() override {}
    UBOOL StatusUpdate(INT, INT, const TCHAR*) override { return 1; }
    void SetContext(void*) override {}
};

// Reads and writes single members of a block by name, and reduces each result to a number or a
// text that a table can hold. Refused imports give -1, and values that equal the default give
// "(default)".
class FPropertyTextTest : public FValuesTest
{
protected:
    FPropertyTextTest()
    {
        // Static, because GWarn still points to it after the fixture of a test has been destroyed.
        static FWarningsToLog Warnings;
        GWarn = &Warnings;
    }
    UStruct* NewVector()
    {
        UStruct* Vector = NewStruct(TEXT("Vector"));
        for (const TCHAR* Name : {TEXT("X"), TEXT("Y"), TEXT("Z")})
            Add<UFloatProperty>(Vector, Name);
        return LinkStruct(Vector);
    }
    // Imports a value. Returns the number of characters read, or -1 if the text is refused.
    static INT Import(FBlock& Block, const TCHAR* Name, const std::string& Text, INT Flags = 0)
    {
        const UProperty* Property = FindField(Block.Struct, Name);
        const FString Buffer = appFromUtf8(Text);
        // ImportText gets the address of the value itself, so the offset is added here. It returns
        // a pointer into Buffer, or null if it refuses the text.
        const TCHAR* End = Property->ImportText(*Buffer, &Block.Data(Property->Offset), Flags);
        return End ? INT(End - *Buffer) : -1;
    }
    static std::string Export(FBlock& Block, const TCHAR* Name, INT Flags = 0, FBlock* Default = nullptr)
    {
        const UProperty* Property = FindField(Block.Struct, Name);
        FString Text;
        // Unlike ImportText, ExportText gets the start of the block and finds the member itself.
        // It returns 0 and leaves nothing to export if the value equals the default; without a
        // default block, the value is compared with zero or empty.
        if (!Property->ExportText(0, Text, Block.Data.GetData(), Default ? Default->Data.GetData() : nullptr,
                                  Flags))
            return "(default)";
        return appToUtf8(*Text);
    }
};

TEST_F(FPropertyTextTest, EachTypeReadsAndWritesItsForm)
{
    UStruct* Struct = NewStruct(TEXT("Struct"));
    UEnum* Enum = new (Struct, TEXT("EKind")) UEnum(nullptr);
    for (const TCHAR* Name : {TEXT("One"), TEXT("Two"), TEXT("Three")})
        Enum->Names.AddItem(Name);
    Add<UByteProperty>(Struct, TEXT("Byte"));
    Add<UByteProperty>(Struct, TEXT("Kind"))->Enum = Enum;
    Add<UIntProperty>(Struct, TEXT("Int"));
    // Shares its word with Bool. It is set to true before the cases run, so that any import or
    // export that touches more than its own bit shows up.
    Add<UBoolProperty>(Struct, TEXT("bOther"));
    Add<UBoolProperty>(Struct, TEXT("Bool"));
    Add<UFloatProperty>(Struct, TEXT("Float"));
    Add<UNameProperty>(Struct, TEXT("Name"));
    Add<UStrProperty>(Struct, TEXT("Str"));
    LinkStruct(Struct);
    // With PORT_Localized these words are read and written. "TRUE" is read without the flag and
    // comes out as the fixed "True". The second word has a letter outside of ASCII.
    appStrcpy(GTrue, TEXT("Wahr"));
    appStrcpy(GFalse, TEXT("Fa\u0142sz"));

    // All cases work on one block, in this order, so a refused text shows the value of an earlier
    // case. 300 is cut to a byte, 300 - 256 = 44, and "-1" is then refused and leaves 44. "abc"
    // for Int reads nothing and leaves 12, but "--5" reads 3 characters and gives 0. Names of an
    // enumeration and the words for true and false are found without regard to letter case.
    const struct
    {
        const TCHAR* Property;
        const char* Text;
        // How far reading got. The separator after a value isn't included: "tHREE)" gives 5, and
        // the caller finds the ")" there. A text without PORT_Delimited takes over the whole
        // buffer but still reports 0.
        INT Read;
        // What exporting the same member gives after the import, with the same flags. A delimited
        // text is always written in quotes, even if it was read as a bare word.
        const char* Written;
        // Cases that name no flags use none.
        INT Flags = 0;
    } Cases[] = {
        {TEXT("Byte"), "300,", 3, "44"},
        {TEXT("Byte"), "-1", -1, "44"},
        {TEXT("Kind"), "tHREE)", 5, "Three"},
        {TEXT("Kind"), "1", 1, "Two"},
        {TEXT("Kind"), "200", 3, "200"}, // the enum has no name for this value
        {TEXT("Int"), "12abc", 2, "12"},
        {TEXT("Int"), "abc", 0, "12"},
        {TEXT("Int"), "--5", 3, "(default)"},
        {TEXT("Bool"), "maybe", -1, "(default)"},
        {TEXT("Bool"), "wahr", 4, "Wahr", PORT_Localized},
        {TEXT("Bool"), "fa\u0142sz)", 5, "(default)", PORT_Localized},
        {TEXT("Bool"), "Wahr", 4, "Wahr", PORT_Localized},
        {TEXT("Bool"), "0", 1, "(default)"},
        {TEXT("Bool"), "TRUE", 4, "True"},
        {TEXT("Float"), "1.50, 2", 4, "1.5"},
        {TEXT("Float"), "abc)", 3, "(default)"},
        {TEXT("Float"), "0.1", 3, "0.1"},
        {TEXT("Name"), "\"a, b\")", 6, "\"a, b\""},
        {TEXT("Name"), "a.b", 1, "a"},
        {TEXT("Name"), "T\u00FCr,", 3, "T\u00FCr"},
        {TEXT("Name"), "\u0434\u043E\u043C)", 3, "\u0434\u043E\u043C"},
        {TEXT("Name"), "_Gate", 5, "_Gate"},
        {TEXT("Name"), ")", 0, "(default)"}, // as in (Name=)
        {TEXT("Str"), "all \"of\" it", 0, "all \"of\" it"},
        // \xy isn't a valid hexadecimal code: it becomes character 0, which ends the text
        {TEXT("Str"), "\"\\41\\\\b\\xy\"", 11, "\"A\\b\"", PORT_Delimited},
        {TEXT("Str"), "\"open", -1, "\"A\\b\"", PORT_Delimited},
        {TEXT("Str"), "\"open\\4", -1, "\"A\\b\"", PORT_Delimited},
        {TEXT("Str"), "word-1 more", 6, "\"word-1\"", PORT_Delimited},
    };
    FBlock Block(Struct);
    // bOther is the first boolean of the word, so its bit is the lowest one.
    Block.At<DWORD>(TEXT("bOther")) = 1;
    for (const auto& Case : Cases)
    {
        SCOPED_TRACE(Case.Text);
        EXPECT_EQ(Import(Block, Case.Property, Case.Text, Case.Flags), Case.Read);
        EXPECT_EQ(Export(Block, Case.Property, Case.Flags), Case.Written);
    }
    EXPECT_EQ(Export(Block, TEXT("bOther")), "True") << "neighbours in the same word are left alone";
    // The refused cases above may have logged warnings, and the check below expects an exact list.
    Log.Lines.clear();

    // 4094 characters and two quotes make 4096 that are read. One more character between the
    // quotes is refused.
    EXPECT_EQ(Import(Block, TEXT("Str"), '"' + std::string(4094, 'x') + '"', PORT_Delimited), 4096);
    EXPECT_EQ(Import(Block, TEXT("Str"), '"' + std::string(4095, 'x') + '"', PORT_Delimited), -1);
    // This name has no quotes, so it meets a different and lower limit, with its own warning.
    EXPECT_EQ(Import(Block, TEXT("Name"), std::string(1023, 'x')), -1);
    EXPECT_THAT(Log.Of(NAME_Warning),
                ElementsAre("ReadToken: Quoted string too long", "ReadToken: Alphanumeric overflow"));
    // The refused import of 4095 characters left the text before it in place.
    EXPECT_EQ(Export(Block, TEXT("Str")).size(), 4094u) << "long texts are written whole";
}

// A struct is written as a list of its members, and only of those that differ from the default.
// Reading changes just the members that the text names, so a text is complete only together with
// the default it was written against.
TEST_F(FPropertyTextTest, StructsNameTheMembersThatDiffer)
{
    UStruct* Struct = NewStruct(TEXT("Struct"));
    AddStruct(Struct, TEXT("V"), NewVector());
    LinkStruct(Struct);
    FBlock Block(Struct);
    EXPECT_EQ(Export(Block, TEXT("V")), "(default)");
    EXPECT_EQ(Import(Block, TEXT("V"), "(X=1,Z=3)"), 9);
    // The value of the unknown Q is skipped as a whole: the ")" and the comma inside of the quotes
    // don't end it, nor does the inner pair of parentheses. After it, y[0] is found as Y despite
    // its letter case, and X and Z keep their values. The last comma isn't read, hence 21 of 22
    // characters.
    EXPECT_EQ(Import(Block, TEXT("V"), "(Q=(\"),\",(1)),y[0]=2),"), 21) << "an unknown member is skipped";
    EXPECT_EQ(Export(Block, TEXT("V")), "(X=1,Y=2,Z=3)");
    FBlock Default(Struct);
    // Only Z differs from the block, 4 against 3, so only Z is written.
    Import(Default, TEXT("V"), "(X=1,Y=2,Z=4)");
    EXPECT_EQ(Export(Block, TEXT("V"), 0, &Default), "(Z=3)");
    Import(Block, TEXT("V"), "(X=0)");
    // Without this rule, comparing a block with itself would find no difference and export
    // nothing. Even X=0 is written, although 0 is the usual default.
    EXPECT_EQ(Export(Block, TEXT("V"), 0, &Block), "(X=0,Y=2,Z=3)") << "compared with itself: everything";
    // The warning names the property V, not its struct Vector.
    EXPECT_THAT(Log.Of(NAME_Warning), ElementsAre("ImportText: Unknown element Q of struct V"));

    // Each text has a different fault and must be refused with its own warning, so that the user
    // can find the place.
    const std::pair<const char*, const char*> Faults[] = {
        {"X=1", "Struct missing '('"},
        {"(X[1=1)", "Illegal array element"},
        {"(X)", "Illegal or missing key name"},
        {"(X=1", "Bad termination"},
        {"(X[1]=5", "Unknown element X of struct V"}, // a second warning reports the missing ")"
        {"(Q=\"1)", "Bad quoted string"},
        {"(Q=((1)", "Incomplete parenthesised struct"},
    };
    for (const auto& [Text, Message] : Faults)
    {
        // Otherwise a warning from an earlier fault could satisfy the check for this one.
        Log.Lines.clear();
        EXPECT_EQ(Import(Block, TEXT("V"), Text), -1) << Text;
        EXPECT_THAT(Log.Of(NAME_Warning), testing::Contains(std::string("ImportText: ") + Message));
    }
}

TEST_F(FPropertyTextTest, ArraysReadBackWhatTheyWrote)
{
    UStruct* Struct = NewStruct(TEXT("Struct"));
    UStruct* Vector = NewVector();
    // The element's struct has to be set before LinkStruct, which can't lay out a struct property
    // without it.
    static_cast<UStructProperty*>(AddArray<UStructProperty>(Struct, TEXT("Points"))->Inner)->Struct = Vector;
    AddArray<UStrProperty>(Struct, TEXT("Names"));
    UFixedArrayProperty* Fixed = Add<UFixedArrayProperty>(Struct, TEXT("Fixed"));
    Fixed->AddCppProperty(new (Fixed, TEXT("Inner")) UIntProperty, 3);
    LinkStruct(Struct);

    FBlock Block(Struct), Default(Struct);
    EXPECT_EQ(Import(Block, TEXT("Fixed"), "(1,2,3)"), 7);
    EXPECT_EQ(Export(Block, TEXT("Fixed")), "(1,2,3)");
    // A fixed array needs exactly its three values; a shorter list is refused.
    EXPECT_EQ(Import(Block, TEXT("Fixed"), "(1,2)"), -1);
    // A comma before the ")" doesn't add an element: the result has two texts, not three. A comma
    // between two others does, as the next import shows.
    EXPECT_EQ(Import(Block, TEXT("Names"), "(\"a b\",c,)"), 10);
    EXPECT_EQ(Export(Block, TEXT("Names")), "(\"a b\",\"c\")");
    EXPECT_EQ(Import(Block, TEXT("Names"), "(a,,b)"), 6);
    EXPECT_EQ(Export(Block, TEXT("Names")), "(\"a\",\"\",\"b\")") << "a gap is an empty text";
    // Only a comma or the closing parenthesis may follow an element.
    EXPECT_EQ(Import(Block, TEXT("Names"), "(a;"), -1);
    // An empty list is a valid value and removes the elements from the import before.
    EXPECT_EQ(Import(Block, TEXT("Names"), "()"), 2);
    EXPECT_EQ(Export(Block, TEXT("Names")), "(default)");

    // Exports an array of points, and imports the text into an empty struct. This must restore all points. So
    // the text must also contain values that equal the default values, such as X of the first point.
    EXPECT_EQ(Import(Block, TEXT("Points"), "((X=1,Y=2),(),(Z=3))"), 20);
    // Here the points are (1,0,0) and (0,0,4), against (1,2,0), (0,0,0) and (0,0,3) in Block. If
    // X=1 were left out because it equals the default, the first point would come back as (0,2,0).
    Import(Default, TEXT("Points"), "((X=1),(Z=4))");
    const std::string Text = Export(Block, TEXT("Points"), 0, &Default);
    FBlock Copy(Struct);
    EXPECT_EQ(Import(Copy, TEXT("Points"), Text), INT(Text.size()));
    // Block serves as the default, so "(default)" means that Copy has the same three points.
    EXPECT_EQ(Export(Copy, TEXT("Points"), 0, &Block), "(default)") << Text;
}

// Changes a part of a value at random.
struct FRandomValue
{
    // The fixed seed makes each run use the same values, so a failure can be repeated.
    std::mt19937 Random{1};
    // What references may point to. It must hold at least one entry, which may be null, before
    // Change meets an object property.
    TArray<UObject*> Objects;

    FString MakeText(INT Length)
    {
        // Includes the separators, quotes, brackets and backslash of the text form, line breaks,
        // and letters outside of ASCII. The index is taken modulo the length less one, so that the
        // closing zero isn't picked.
        static constexpr TCHAR Characters[] = TEXT("aB3_-+. ,;:=()[]{}'\"\\/\t\r\n\u00FC\u0416\x7F");
        FString Text;
        while (Length-- > 0)
            Text += FString::Chr(Characters[Random() % (std::size(Characters) - 1)]);
        return Text;
    }
    // Each element of each member changes with a chance of 3 in 4. Those left alone may equal the
    // default, which gives exports with members missing.
    void ChangeStruct(UStruct* Struct, BYTE* Data)
    {
        for (TFieldCursor<UProperty> It(Struct); It; ++It)
            for (INT i = 0; i < It->ArrayDim; i++)
                if (Random() % 4)
                    Change(*It, Data + It->Offset + i * It->ElementSize);
    }
    // Goes down into structs and arrays until it reaches simple values. Numbers are shifted right
    // by 0 to 31 bits, which gives small and large ones of both signs. Floats are scaled by 2^-80
    // to 2^39, so they stay between 2^-80 and 2^70 in size, or 0: neither infinite nor too small
    // for full precision. Names get 1 to 5 characters and are never empty, but texts may be.
    void Change(const UProperty* Property, BYTE* Value)
    {
        if (Property->IsA(UByteProperty::StaticClass()))
            *Value = BYTE(Random());
        else if (Property->IsA(UIntProperty::StaticClass()))
            *reinterpret_cast<INT*>(Value) = INT(Random()) >> Random() % 32;
        else if (const UBoolProperty* Bool = Cast<UBoolProperty>(Property))
            *reinterpret_cast<DWORD*>(Value) ^= Bool->BitMask;
        else if (Property->IsA(UFloatProperty::StaticClass()))
            *reinterpret_cast<FLOAT*>(Value) = std::ldexp(FLOAT(INT(Random())), INT(Random() % 120) - 80);
        else if (Property->IsA(UNameProperty::StaticClass()))
            *reinterpret_cast<FName*>(Value) = *MakeText(1 + Random() % 5);
        else if (Property->IsA(UStrProperty::StaticClass()))
            *reinterpret_cast<FString*>(Value) = MakeText(Random() % 5);
        else if (Property->IsA(UObjectProperty::StaticClass()))
            *reinterpret_cast<UObject**>(Value) = Objects(Random() % Objects.Num());
        else if (const UStructProperty* Struct = Cast<UStructProperty>(Property))
            ChangeStruct(Struct->Struct, Value);
        else if (const UArrayProperty* Array = Cast<UArrayProperty>(Property))
            for (INT Count = Random() % 3; Count > 0; Count--)
            {
                FArray& Elements = *reinterpret_cast<FArray*>(Value);
                // AddZeroed returns the index of the new element, which times the element size is
                // its position in bytes. The element starts as zeros, which its own Change then
                // alters.
                const INT Position =
                    Elements.AddZeroed(1, Array->Inner->ElementSize) * Array->Inner->ElementSize;
                // The data pointer is fetched only after the element was added, because growing
                // may move the array.
                Change(Array->Inner, static_cast<BYTE*>(Elements.GetData()) + Position);
            }
        else if (const UFixedArrayProperty* Array = Cast<UFixedArrayProperty>(Property))
            for (INT i = 0; i < Array->Count; i++)
                Change(Array->Inner, Value + i * Array->Inner->ElementSize);
    }
};

// Exported levels, settings and the items that players take to another level contain values of all types as text.
TEST_F(FPropertyTextTest, RandomValuesComeBackTheSame)
{
    // Builds a struct that nests all kinds of values in plain arrays, dynamic arrays and a fixed
    // array. Each round then writes a random value as its difference from a random default, and
    // reads that text onto a copy of the default. The result must equal the value, with both ways
    // of reading.
    UClass* Class = DeclareClass(Package, TEXT("Owner"), UObject::StaticClass());
    DeclareStruct(
        Class, TEXT("Part"),
        TEXT("byte Level, int Count, bool bFirst, bool bSecond, float Sizes[3], name Room, string Texts[2], ")
            TEXT("TextBuffer Notes, array<name> Names, array<float> Floats"));
    UStruct* Whole = DeclareStruct(Class, TEXT("Whole"), TEXT("Part Parts[2], array<Part> More[2]"));
    // This member is added by hand and not in the declaration above. Whole must be linked again
    // afterwards, so that its size includes the pair.
    UFixedArrayProperty* Pair = Add<UFixedArrayProperty>(Whole, TEXT("Pair"));
    UStructProperty* Inner = new (Pair, TEXT("Inner")) UStructProperty;
    Inner->Struct = FindObject<UStruct>(Class, TEXT("Part"));
    Pair->AddCppProperty(Inner, 2);
    LinkStruct(Whole);
    // Export and Import find a member by its name, so Whole becomes the only member of another
    // struct. It lies at offset 0, which is why the start of a block also serves as the address of
    // the value below.
    UStruct* Top = NewStruct(TEXT("Top"));
    const UStructProperty* Property = AddStruct(Top, TEXT("Value"), Whole);
    LinkStruct(Top);

    FRandomValue Values;
    Values.Objects.AddItem(nullptr);
    // Names with a space, comma, dash, parentheses, equals sign and a letter outside of ASCII,
    // which a reference must keep apart from the text around it.
    for (const TCHAR* Name :
         {TEXT("Notes"), TEXT("My notes"), TEXT("a,b"), TEXT("3-4_\u0416"), TEXT("x(1)=")})
        Values.Objects.AddItem(new (Package, Name, RF_Public) UTextBuffer(TEXT("")));
    constexpr INT Flags = PORT_Exact | PORT_Delimited;
    // Ends with the first round that fails, so the log shows one faulty text and not hundreds.
    for (INT Round = 0; Round < 1000 && !HasFailure(); Round++)
    {
        FBlock Value(Top), Default(Top), Copy(Top);
        BYTE* const Copied = Copy.Data.GetData();
        Values.ChangeStruct(Whole, Default.Data.GetData());
        Values.ChangeStruct(Whole, Value.Data.GetData());
        if (IsSameValue(Property, Value.Data.GetData(), Default.Data.GetData()))
            continue; // it isn't exported
        // The text has only the differences, so the copy must start from the same default. Reading
        // it into an empty block would lose every member that equals the default.
        Property->CopySingleValue(Copied, Default.Data.GetData());
        const std::string Text = Export(Value, TEXT("Value"), Flags, &Default);
        // The whole text must be read. Stopping early would mean that some character inside of a
        // value was taken for its end.
        EXPECT_EQ(Import(Copy, TEXT("Value"), Text, PORT_Delimited), appFromUtf8(Text).Len()) << Text;
        EXPECT_TRUE(IsSameValue(Property, Copied, Value.Data.GetData()))
            << Text << "\ncame back as\n"
            << Export(Copy, TEXT("Value"), Flags, &Default);
        // Undoes the first import, so that the second reader can't pass thanks to values that are
        // already right.
        Property->CopySingleValue(Copied, Default.Data.GetData());
        // Here an empty text as the result means success.
        EXPECT_EQ(appReadTypedValue(Property, appFromUtf8(Text), Copied, PORT_Delimited), TEXT(""));
        EXPECT_TRUE(IsSameValue(Property, Copied, Value.Data.GetData())) << Text;
    }
}

TEST_F(FPropertyTextTest, ReferencesAreFoundAndHaveTheirClass)
{
    UStruct* Struct = NewStruct(TEXT("Struct"));
    Add<UObjectProperty>(Struct, TEXT("Text"))->PropertyClass = UTextBuffer::StaticClass();
    UClassProperty* Class = Add<UClassProperty>(Struct, TEXT("Class"));
    Class->PropertyClass = UClass::StaticClass();
    // Two conditions apply to this member: the object must be a class, and that class must be
    // Field or derive from it.
    Class->MetaClass = UField::StaticClass();
    LinkStruct(Struct);
    new (Package, TEXT("Notes"), RF_Public) UTextBuffer(TEXT(""));

    // The cases run in order on one block. "notes ," finds the object without its package, in any
    // letter case, and reads the space but not the comma. The package after it is refused, and the
    // reference is null afterwards: a refused reference clears the member, while a refused number
    // leaves it. A class that doesn't fit is different again: its text is read to the end, but the
    // member becomes null.
    const struct
    {
        const TCHAR* Property;
        const char* Text;
        INT Read;
        const char* Written;
    } Cases[] = {
        {TEXT("Text"), "TextBuffer'TestPackage.Notes'", 29, "TextBuffer'TestPackage.Notes'"},
        {TEXT("Text"), "nONE,", 4, "(default)"},
        {TEXT("Text"), "notes ,", 6, "TextBuffer'TestPackage.Notes'"},
        // this object exists, but isn't a text buffer
        {TEXT("Text"), "Package'TestPackage'", -1, "(default)"},
        {TEXT("Text"), "Missing", -1, "(default)"},
        {TEXT("Class"), "Class'Core.Struct'", 18, "Class'Core.Struct'"},
        {TEXT("Class"), "Class'Core.TextBuffer'", 22, "(default)"}, // this class isn't a subclass of Field
        {TEXT("Class"), "TextBuffer'TestPackage.Notes'", 29, "(default)"},
    };
    FBlock Block(Struct);
    for (const auto& Case : Cases)
    {
        SCOPED_TRACE(Case.Text);
        EXPECT_EQ(Import(Block, Case.Property, Case.Text), Case.Read);
        EXPECT_EQ(Export(Block, Case.Property), Case.Written);
    }
}

// The same property is declared in up to four ways, depending on where it stands. A text, for
// example, is FStringNoInit as a member, FString as a local, const FString& as a parameter and
// FString& as an output.
TEST_F(FPropertyTextTest, DeclarationsSuitMembersLocalsAndParameters)
{
    UStruct* Struct = NewStruct(TEXT("Point"));
    UClass* Texture = new (Package, TEXT("Texture")) UClass(UObject::StaticClass());
    INT Owners = 0;
    // Each property gets an owner of its own, because all of them are called A.
    auto Owner = [&] { return NewStruct(*FString::Printf(TEXT("Owner%i"), Owners++)); };
    UObjectProperty* Object = Add<UObjectProperty>(Owner(), TEXT("A"));
    Object->PropertyClass = Texture;
    UMapProperty* Map = Add<UMapProperty>(Owner(), TEXT("A"));
    Map->Key = new (Map, TEXT("Key")) UIntProperty;
    Map->Value = new (Map, TEXT("Value")) UStrProperty;
    UFixedArrayProperty* Fixed = Add<UFixedArrayProperty>(Owner(), TEXT("A"));
    Fixed->AddCppProperty(new (Fixed, TEXT("Inner")) UFloatProperty, 3);

    const struct
    {
        UProperty* Property;
        // The expected forms in the order in which the loop asks for them. An array of numbers
        // becomes a pointer as a parameter, and as an output it stays INT* without a reference.
        const char *Member, *Local, *Parm, *OutParm;
    } Cases[] = {
        {Add<UIntProperty>(Owner(), TEXT("A")), "INT A", "INT A", "INT A", "INT& A"},
        {Add<UIntProperty>(Owner(), TEXT("A"), 4), "INT A[4]", "INT A[4]", "INT* A", "INT* A"},
        {Add<UBoolProperty>(Owner(), TEXT("A")), "BITFIELD A:1", "BITFIELD A", "BITFIELD A", "BITFIELD& A"},
        {Add<UBoolProperty>(Owner(), TEXT("A"), 4), "BITFIELD A[4]", "BITFIELD A[4]", "BITFIELD A[4]",
         "BITFIELD& A[4]"},
        {Add<UStrProperty>(Owner(), TEXT("A")), "FStringNoInit A", "FString A", "const FString& A",
         "FString& A"},
        {Add<UStrProperty>(Owner(), TEXT("A"), 4), "FStringNoInit A[4]", "FString A", "const FString* A",
         "FString* A"},
        {Object, "class UTexture* A", "class UTexture* A", "class UTexture* A", "class UTexture*& A"},
        {AddArray<UNameProperty>(Owner(), TEXT("A")), "TArray<FName> A", "TArray<FName> A", "TArray<FName> A",
         "TArray<FName>& A"},
        {Map, "TMap<INT,FString> A", "TMap<INT,FString> A", "TMap<INT,FString> A", "TMap<INT,FString>& A"},
        {Fixed, "FLOAT[3] A", "FLOAT[3] A", "FLOAT[3] A", "FLOAT[3]& A"},
        {AddStruct(Owner(), TEXT("A"), Struct), "FPoint A", "FPoint A", "FPoint A", "FPoint& A"},
    };
    auto Declaration = [](UProperty* Property, UBOOL IsLocal, UBOOL IsParm)
    {
        FStringOutputDevice Out;
        Property->ExportCpp(Out, IsLocal, IsParm);
        return appToUtf8(*Out);
    };
    for (const auto& Case : Cases)
    {
        EXPECT_EQ(Declaration(Case.Property, 0, 0), Case.Member);
        EXPECT_EQ(Declaration(Case.Property, 1, 0), Case.Local);
        EXPECT_EQ(Declaration(Case.Property, 0, 1), Case.Parm);
        // Set last, because the flag stays on the property: the plain parameter form has to be
        // checked before. No later case is affected, since each has its own property.
        Case.Property->PropertyFlags |= PROP_OutParm;
        EXPECT_EQ(Declaration(Case.Property, 0, 1), Case.OutParm);
    }
}
