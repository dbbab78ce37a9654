// Values that people type.

#include "Object/KvTypedValue.h"
#include "KvValuesFixture.h"
#include "Script/KvAssembler.h"

using FTypedValueTest = FValuesTest;

// Feeds a table of typed texts to appReadTypedValue, and compares the value that the property then
// exports, or the reason for a refusal, with the expected text. The properties belong to one
// struct that is put together at run time, and all cases write to the same block of memory. What
// an accepted case stores stays there for later cases of the same property, so the order of the
// cases matters. The last lines call appFindTypedObject directly, with a path whose package exists
// but doesn't contain the object.
TEST_F(FTypedValueTest, ATextIsAValueOrTheReasonIsTold)
{
    UClass* Owner = DeclareClass(Package, TEXT("Lamp"), UObject::StaticClass());
    // Appended to Names directly, not through the declared list. It is the third name and contains
    // a blank, which the case "very wild" must match as a whole.
    DeclareEnum(Owner, TEXT("EMood"), TEXT("Calm, Wild"))->Names.AddItem(TEXT("Very wild"));
    // Doors has two elements, so Doors[1] is the last one that a text may set, and Doors[2] is
    // refused.
    DeclareStruct(Owner, TEXT("Place"), TEXT("int X, float Y, string Room, int Doors[2]"));
    UStruct* Struct = DeclareStruct(
        Owner, TEXT("Values"),
        TEXT("byte Power, EMood Mood, int Count, bool bLit, float Size, name Tag, string Title, TextBuffer "
             "Story, ") TEXT("class<Field> Kind, Place Place, array<int> Numbers, array<string> Texts"));
    // types that only native code declares
    UStruct* Native = NewStruct(TEXT("Native"));
    // A fixed array of two ints. Inner describes a single element and has Pair as its outer. The
    // case (1,2,3) has one value too many and is refused.
    UFixedArrayProperty* Pair = Add<UFixedArrayProperty>(Native, TEXT("Pair"));
    Pair->AddCppProperty(new (Pair, TEXT("Inner")) UIntProperty, 2);
    // Key and Value are properties inside the map property itself. The only case for Map gives it
    // nothing after the equals sign, and the exported text then leaves Map out.
    UMapProperty* Map = Add<UMapProperty>(Native, TEXT("Map"));
    Map->Key = new (Map, TEXT("Key")) UIntProperty;
    Map->Value = new (Map, TEXT("Value")) UIntProperty;
    // The order counts: Native is linked before it becomes a member, and Struct only after its
    // last member has been added, because the offsets used below come from the finished struct.
    AddStruct(Struct, TEXT("Native"), LinkStruct(Native));
    LinkStruct(Struct);
    // Each package gets one text buffer. The bare name "tale" leads to Castle.Tale, while
    // Harbour.Tale joins an existing package to a name that only Castle has, and must be refused.
    UPackage *Castle = UObject::CreatePackage(nullptr, TEXT("Castle")),
             *Harbour = UObject::CreatePackage(nullptr, TEXT("Harbour"));
    new (Castle, TEXT("Tale"), RF_Public) UTextBuffer(TEXT(""));
    new (Harbour, TEXT("M\u00E4r+"), RF_Public) UTextBuffer(TEXT(""));

    // Result holds either the exported value or the whole message of the refusal. For Power, " 255
    // " gives 255, while "300" gives the message with the range 0 to 255.
    const struct
    {
        const TCHAR* Property;
        const char *Typed, *Result;
        // PORT_Delimited stands for a text within a larger one, where a blank or semicolon would
        // end the value. "Old door" then needs quotes, although a name with blanks is accepted
        // without this flag.
        INT Flags = 0;
    } Cases[] = {
        // numbers
        {TEXT("Power"), " 255 ", "255"},
        {TEXT("Power"), "300", "Power can't be '300': it takes 0 to 255"},
        {TEXT("Power"), "-1", "Power can't be '-1': it takes 0 to 255"},
        {TEXT("Power"), "1 00", "Power can't be '1 00': it takes 0 to 255"},
        {TEXT("Count"), "+12", "12"},
        {TEXT("Count"), "-2147483648", "-2147483648"},
        {TEXT("Count"), "50.000000", "50"},
        {TEXT("Count"), "2.5", "Count can't be '2.5': it takes a whole number up to 2147483647"},
        {TEXT("Count"), "2147483648",
         "Count can't be '2147483648': it takes a whole number up to 2147483647"},
        {TEXT("Count"), "1,000", "Count can't be '1,000': it takes a whole number up to 2147483647"},
        {TEXT("Count"), "", "Count can't be empty: it takes a whole number up to 2147483647"},
        {TEXT("Size"), "0,5", "0.5"},
        {TEXT("Size"), "-.5e1", "-5"},
        {TEXT("Size"), "1/2", "Size can't be '1/2': it takes a number such as 0.5"},
        {TEXT("Size"), "1,000,000", "Size can't be '1,000,000': it takes a number such as 0.5"},
        {TEXT("Size"), "nan", "Size can't be 'nan': it takes a number such as 0.5"},
        {TEXT("Size"), "1e40", "Size can't be '1e40': it takes a number such as 0.5"},
        // words
        {TEXT("Mood"), "wild", "Wild"},
        {TEXT("Mood"), "very wild", "Very wild"},
        {TEXT("Mood"), "0", "Calm"},
        {TEXT("Mood"), "Wilder", "Mood can't be 'Wilder': it takes one of Calm, Wild, Very wild"},
        {TEXT("bLit"), "1", "True"},
        {TEXT("bLit"), "yes", "bLit can't be 'yes': it takes True or False"},
        // names and texts, alone and in a larger text
        {TEXT("Tag"), " Old door.2 (left) ", "\"Old door.2 (left)\""},
        {TEXT("Tag"), "'Door'", "Door"},
        {TEXT("Tag"), "it's", "it's"},
        {TEXT("Tag"), "", "None"},
        {TEXT("Tag"), "Old door", "Tag can't be 'Old door': it takes up to 127 characters in quotes",
         PORT_Delimited},
        {TEXT("Tag"), "Door;", "Tag can't be 'Door;': it takes up to 127 characters in quotes",
         PORT_Delimited},
        {TEXT("Tag"), "\"Old door\"", "\"Old door\"", PORT_Delimited},
        {TEXT("Title"), " a \"b\" \\", " a \"b\" \\"},
        {TEXT("Title"), "T\u00FCr-2", "T\u00FCr-2", PORT_Delimited},
        {TEXT("Title"), "\"C:\\\\ \\\"b\\\" \\41\\n\"", "C:\\ \"b\" A\n", PORT_Delimited},
        {TEXT("Title"), "\"C:\\Temp\"",
         "Title can't be '\"C:\\Temp\"': it takes a text in quotes, with \\\\ for \\", PORT_Delimited},
        {TEXT("Title"), "\"a\" or \"b\"",
         "Title can't be '\"a\" or \"b\"': it takes a text in quotes, with \\\\ for \\", PORT_Delimited},
        // objects
        {TEXT("Story"), "TextBuffer'Castle.Tale'", "TextBuffer'Castle.Tale'"},
        {TEXT("Story"), "tale", "TextBuffer'Castle.Tale'"},
        {TEXT("Story"), "TextBuffer'\"Harbour.M\u00E4r+\"'", "TextBuffer'Harbour.M\u00E4r+'"},
        {TEXT("Story"), "TextBuffer 'Castle.Tale'", "TextBuffer'Castle.Tale'"},
        {TEXT("Story"), "none", "None"},
        {TEXT("Story"), "", "None"},
        {TEXT("Story"), "Harbour.Tale",
         "Story can't be 'Harbour.Tale': it takes an existing TextBuffer, as in TextBuffer'PACKAGE.NAME'"},
        {TEXT("Kind"), "Class'Struct'", "Class'Core.Struct'"},
        {TEXT("Kind"), "Class'TextBuffer'",
         "Kind can't be 'Class'TextBuffer'': it takes a kind of Field, as in Class'PACKAGE.NAME'"},
        // structs and lists
        {TEXT("Place"), "( X = 1 , Room=\"Hall, upstairs (\", Doors[1]=7 )",
         "(X=1,Room=\"Hall, upstairs (\",Doors[1]=7)"},
        {TEXT("Place"), "(Y=0.5)", "(X=1,Y=0.5,Room=\"Hall, upstairs (\",Doors[1]=7)"},
        {TEXT("Place"), "(3,4)", "(X=3,Y=4,Room=\"Hall, upstairs (\",Doors[1]=7)"},
        {TEXT("Place"), "(Y=1 X=2)", "Y can't be '1 X=2': it takes a number such as 0.5"},
        {TEXT("Place"), "(Z=1)", "Place can't be '(Z=1)': it takes (X=..., Y=..., Room=..., Doors=...)"},
        {TEXT("Place"), "(Doors[2]=1)",
         "Place can't be '(Doors[2]=1)': it takes (X=..., Y=..., Room=..., Doors=...)"},
        {TEXT("Place"), "(X=1", "Place can't be '(X=1': it takes (X=..., Y=..., Room=..., Doors=...)"},
        {TEXT("Numbers"), "(1, 2,)", "(1,2)"},
        {TEXT("Numbers"), "()", "()"},
        {TEXT("Numbers"), "(1,x)", "Numbers can't be 'x': it takes a whole number up to 2147483647"},
        {TEXT("Numbers"), "1",
         "Numbers can't be '1': it takes values in parentheses, each a whole number up to 2147483647"},
        {TEXT("Native"), "(Pair=(1,2),Map=)", "(Pair=(1,2))"},
        {TEXT("Native"), "(Pair=(1,2,3))", "Pair can't be '(1,2,3)': it takes a text such as GET writes"},
        {TEXT("Texts"), "(\"a,\\\"b\",,c)", "(\"a,\"b\",\"\",\"c\")"},
    };
    // Shared by all cases. For example, the first text for Place sets X=1 and Doors[1]=7,
    // "(Y=0.5)" changes Y alone, and "(3,4)" then fills X and Y by position, while Room and
    // Doors[1] keep their values.
    FBlock Block(Struct);
    for (const auto& Case : Cases)
    {
        SCOPED_TRACE(Case.Typed);
        const UProperty* Property = FindField(Struct, Case.Property);
        // Reads the block anew at each call, so the same function shows the value before and after
        // the text is read.
        const auto Show = [&]
        {
            FString Text;
            BYTE* Value = Block.Data.GetData() + Property->Offset;
            // Only arrays get a third argument other than null. Members that are zero or empty
            // don't appear in the exported struct: after the first case for Place, Y and Doors[0]
            // are missing from the result.
            Property->ExportTextItem(Text, Value,
                                     Property->IsA(UArrayProperty::StaticClass()) ? Value : nullptr, 0);
            return appToUtf8(*Text);
        };
        // Must be taken before the call below, which may write to the same memory.
        const std::string Before = Show();
        const FString Fault =
            appReadTypedValue(Property, appFromUtf8(Case.Typed), &Block.Data(Property->Offset), Case.Flags);
        // A Fault with text means that the value was refused, and the message itself is compared.
        // An empty one means success, and the stored value is compared.
        EXPECT_EQ(Fault ? appToUtf8(*Fault) : Show(), Case.Result);
        // This matters most for lists and structs, where a part may be valid before the fault is
        // met. In "(1,x)" the 1 is fine, yet Numbers must remain the empty list that the case
        // before it left.
        EXPECT_TRUE(!Fault || Show() == Before) << "a refused text changes nothing";
    }
    // Starts out as an object, so that the check for null below proves that the failed search
    // cleared it.
    UObject* Object = Castle;
    EXPECT_FALSE(appFindTypedObject(UTextBuffer::StaticClass(), TEXT("Harbour.Tale"), Object));
    EXPECT_FALSE(Object) << "not the Tale of Castle";
}
