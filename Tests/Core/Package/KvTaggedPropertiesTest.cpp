// Property values in package files. Each value follows a tag with the name, type and size of the property.
// Tests the bytes of these tags, and loading values after the class has changed.

#include "KvValuesFixture.h"

using testing::ElementsAre;
using testing::IsEmpty;

// Checks the bytes of property tags. The properties are named after entries of the engine's fixed name list
// with numbers below 64, so that each name takes a single byte.
TEST_F(FValuesTest, TagsHaveTheirStatedBytes)
{
    UStruct* Struct = NewStruct(TEXT("Struct"));
    Add<UBoolProperty>(Struct, TEXT("Vector"));      // the property's name is stored as number 28 (0x1C)
    // With 201 elements the last index is 200, which is too large for the one-byte form of an
    // index.
    Add<UIntProperty>(Struct, TEXT("Rotator"), 201); // the property's name is stored as number 29 (0x1D)
    Add<UStrProperty>(Struct, TEXT("Plane"));        // the property's name is stored as number 31 (0x1F)
    LinkStruct(Struct);

    FBlock Block(Struct);
    EXPECT_EQ(Hex(Save(Block)), "00") << "what equals the defaults isn't stored";
    Block.At<DWORD>(TEXT("Vector")) = 1;
    // D3 is made up of the type 3 in the low four bits, the size code 5 in the next three, and the
    // value true in the highest bit. Code 5 means that the size follows in one byte, here 00, as a
    // boolean has no data of its own. The last 00 ends the list.
    EXPECT_EQ(Hex(Save(Block)), "1C D3 00 00");
    Block.At<DWORD>(TEXT("Vector")) = 0;
    Block.At<INT>(TEXT("Rotator"), 200) = 7;
    // In A2 the highest bit says that an array index follows, 2 is the code for a size of four
    // bytes, and the other 2 is the type. The index 200 is written as 80 C8, followed by the value
    // 7 and the end mark.
    EXPECT_EQ(Hex(Save(Block)), "1D A2 80 C8 07 00 00 00 00");
    Block.At<INT>(TEXT("Rotator"), 200) = 0;

    // These lengths lie at the borders between the size codes: 2 for four bytes, then 5, 6 and 7
    // for a size written in one, two or four bytes. The length in front of the text counts the
    // terminator and grows too. For 252 letters it is 253 and takes two bytes, so the value has 2
    // + 252 + 1 = 255 bytes.
    const struct
    {
        INT TextLength;
        const char* Tag;
    } Sizes[] = {
        {2, "1F 2D 03"},             // string value of 4 bytes: length, two letters, terminator
        {252, "1F 5D FF 7D 03"},     // string value of 255 bytes
        {253, "1F 6D 00 01 7E 03"},  // string value of 256 bytes
        {65532, "1F 7D 00 00 01 00"} // string value of 65536 bytes
    };
    for (const auto& Case : Sizes)
    {
        Block.At<FString>(TEXT("Plane")) = FString().LeftPad(Case.TextLength);
        const TArray<BYTE> Bytes = Save(Block);
        // Only the start is compared, because the rest is the padded text. Loading it below checks
        // that the size leads to the right end.
        EXPECT_EQ(Hex(Bytes).substr(0, strlen(Case.Tag)), Case.Tag);
        FBlock Loaded(Struct);
        Load(Loaded, Bytes);
        EXPECT_EQ(Loaded.At<FString>(TEXT("Plane")).Len(), Case.TextLength);
    }
}

TEST_F(FValuesTest, FalseIsStoredWhereTheDefaultIsTrue)
{
    UClass* Class = new (Package, TEXT("Switch")) UClass(UObject::StaticClass());
    const UBoolProperty* Property = Add<UBoolProperty>(Class, TEXT("Vector"));
    LinkStruct(Class);
    // The defaults can be allocated only after linking, which determines PropertiesSize.
    Class->Defaults.AddZeroed(Class->PropertiesSize);
    reinterpret_cast<DWORD&>(Class->Defaults(Property->Offset)) = 1;

    TArray<BYTE> Data, Bytes;
    Data.AddZeroed(Class->PropertiesSize);
    FNumberingWriter Writer(Bytes);
    Class->SerializeTaggedProperties(Writer, Data.GetData(), Class);
    // Compared with D3 for true, just the highest bit is missing. Without this tag, loading would
    // leave the default true in place.
    EXPECT_EQ(Hex(Bytes), "1C 53 00 00");
}

// Script distinguishes upper and lower case. So a text is stored even if it differs from the default only in this.
TEST_F(FValuesTest, TextsKeepTheirLetterCase)
{
    UStruct* Sign = NewStruct(TEXT("Sign"));
    Add<UStrProperty>(Sign, TEXT("Text"));
    LinkStruct(Sign);
    UClass* Class = new (Package, TEXT("House"), RF_Public) UClass(UObject::StaticClass());
    Add<UStrProperty>(Class, TEXT("Owner"));
    // The array's inner property needs its struct before Finish links the class.
    static_cast<UStructProperty*>(AddArray<UStructProperty>(Class, TEXT("Signs"))->Inner)->Struct = Sign;
    Finish(Class);
    const auto Set = [&](BYTE* House, const TCHAR* Owner, const TCHAR* Signs)
    {
        for (const auto& [Name, Value] : {std::pair(TEXT("Owner"), Owner), std::pair(TEXT("Signs"), Signs)})
        {
            const UProperty* Property = FindField(Class, Name);
            EXPECT_TRUE(Property->ImportText(Value, House + Property->Offset, 0));
        }
    };
    // The defaults are set before the two objects are created, so both start with these texts.
    Set(Class->Defaults.GetData(), TEXT("May"), TEXT("((Text=\"Open\"))"));
    const auto New = [&] { return reinterpret_cast<BYTE*>(UObject::StaticConstructObject(Class, Package)); };
    BYTE *House = New(), *Loaded = New();
    const auto Save = [&]
    {
        TArray<BYTE> Bytes;
        FNumberingWriter Writer(Bytes);
        Class->SerializeTaggedProperties(Writer, House, Class);
        return Bytes;
    };
    // Confirms that House equals the defaults at first, so whatever is stored later comes from the
    // changed letter case.
    EXPECT_EQ(Hex(Save()), "00");

    // One text is a direct property and the other lies in a struct within an array, so the
    // comparison has to respect letter case at both levels.
    Set(House, TEXT("MAY"), TEXT("((Text=\"OPEN\"))"));
    const TArray<BYTE> Bytes = Save();
    FNumberingReader Reader(Bytes);
    Class->SerializeTaggedProperties(Reader, Loaded, Class);
    FString Text;
    for (const TCHAR* Name : {TEXT("Owner"), TEXT("Signs")})
    {
        const UProperty* Property = FindField(Class, Name);
        // Both values are appended to the same string. Loaded began with the defaults, so a text
        // that wasn't stored would appear here as May or Open.
        Property->ExportTextItem(Text, Loaded + Property->Offset, nullptr, 0);
    }
    EXPECT_EQ(appToUtf8(*Text), "MAY((Text=\"OPEN\"))");
}

TEST_F(FValuesTest, AChangedClassTakesWhatStillFits)
{
    UStruct* Small = NewStruct(TEXT("Small"));
    Add<UIntProperty>(Small, TEXT("One"));
    LinkStruct(Small);

    UStruct* Old = NewStruct(TEXT("Old"));
    Add<UIntProperty>(Old, TEXT("Kept"));
    Add<UStrProperty>(Old, TEXT("Gone"));
    Add<UIntProperty>(Old, TEXT("Retyped"));
    Add<UIntProperty>(Old, TEXT("Shortened"), 3);
    AddStruct(Old, TEXT("Exchanged"), Small);
    Add<UIntProperty>(Old, TEXT("Hidden"));
    Add<UIntProperty>(Old, TEXT("XLevel"));
    Add<UStrProperty>(Old, TEXT("Last"));
    LinkStruct(Old);
    FBlock Saved(Old);
    // Each property gets a value other than zero, because a value equal to the default would leave
    // no tag to test.
    Saved.At<INT>(TEXT("Kept")) = 1;
    Saved.At<FString>(TEXT("Gone")) = TEXT("abc");
    Saved.At<INT>(TEXT("Retyped")) = 2;
    Saved.At<INT>(TEXT("Shortened"), 1) = 3;
    Saved.At<INT>(TEXT("Shortened"), 2) = 4;
    Saved.At<INT>(TEXT("Exchanged")) = 5;
    Saved.At<INT>(TEXT("Hidden")) = 6;
    Saved.At<INT>(TEXT("XLevel")) = 7;
    Saved.At<FString>(TEXT("Last")) = TEXT("end");

    UStruct* Other = NewStruct(TEXT("Other"));
    Add<UIntProperty>(Other, TEXT("One"));
    LinkStruct(Other);
    UStruct* New = NewStruct(TEXT("New"));
    // Last was the final property of the old struct and is the first one here. Tags are matched by
    // name, so the order of declaration doesn't matter.
    Add<UStrProperty>(New, TEXT("Last"));
    Add<UFloatProperty>(New, TEXT("Retyped"));
    Add<UIntProperty>(New, TEXT("Shortened"), 2);
    AddStruct(New, TEXT("Exchanged"), Other);
    Add<UIntProperty>(New, TEXT("Hidden"), 1, PROP_Transient);
    Add<UIntProperty>(New, TEXT("XLevel"), 1, PROP_Transient);
    Add<UIntProperty>(New, TEXT("Kept"));
    LinkStruct(New);
    FBlock Loaded(New);
    // A value that the file can't produce, which shows that the mismatched integer leaves the
    // property untouched.
    Loaded.At<FLOAT>(TEXT("Retyped")) = 0.5f;
    Load(Loaded, Save(Saved));

    EXPECT_EQ(Loaded.At<INT>(TEXT("Kept")), 1);
    EXPECT_EQ(Loaded.At<FLOAT>(TEXT("Retyped")), 0.5f);
    // Of the three old elements, index 1 still fits in the new array of two. Index 2 doesn't and
    // is dropped.
    EXPECT_EQ(Loaded.At<INT>(TEXT("Shortened"), 1), 3);
    // Small and Other have the same member, yet the value is refused: the name of the struct
    // decides, not its layout.
    EXPECT_EQ(Loaded.At<INT>(TEXT("Exchanged")), 0);
    EXPECT_EQ(Loaded.At<INT>(TEXT("Hidden")), 0);
    // XLevel is dropped like Hidden, but without a warning, as the list below shows.
    EXPECT_EQ(Loaded.At<INT>(TEXT("XLevel")), 0);
    EXPECT_EQ(Loaded.At<FString>(TEXT("Last")), TEXT("end"));
    // Each rejected value is skipped by the size in its tag, and this is how Last is still reached
    // behind them. The text abc takes 5 bytes: one for the length, three letters and the
    // terminator. The numbers are the types in the tags: 2 for int, 4 for float, 10 for a struct
    // and 13 for a string.
    EXPECT_THAT(Log.Of(NAME_Warning),
                ElementsAre("Property Gone of Struct TestPackage.New not found",
                            "Skipping 5 bytes of type 13", "Type mismatch in Retyped of New: file 2, class 4",
                            "Skipping 4 bytes of type 2", "Array bounds in Shortened of New: 2/2",
                            "Skipping 4 bytes of type 2",
                            "Property Exchanged of New struct type mismatch Small/Other",
                            "Skipping 4 bytes of type 10", "Property Hidden of New is not serialiable",
                            "Skipping 4 bytes of type 2"));
}

// A struct is stored with a single tag, not with one for each member. The values after it must load correctly
// even if the struct's members have changed since.
TEST_F(FValuesTest, AStructThatGrewOrShrankLeavesTheNextValueWhole)
{
    auto Build = [&](const TCHAR* Name, INT Members)
    {
        // Both inner structs are called Inner and lie in packages of their own. With different
        // names the value would be refused as a struct type mismatch.
        UStruct* Inner = new (UObject::CreatePackage(nullptr, Name), TEXT("Inner")) UStruct(nullptr);
        // The short form has a single name. The long form has two names and a string behind them,
        // so it differs both in array size and in members.
        Add<UNameProperty>(Inner, TEXT("A"), Members);
        if (Members > 1)
            Add<UStrProperty>(Inner, TEXT("B"));
        LinkStruct(Inner);
        UStruct* Outer = NewStruct(Name);
        AddStruct(Outer, TEXT("In"), Inner);
        Add<UIntProperty>(Outer, TEXT("Next"));
        return LinkStruct(Outer);
    };
    FBlock Short(Build(TEXT("Short"), 1)), Long(Build(TEXT("Long"), 2));
    // A is the first member of the struct, so the address of In is also that of A.
    Short.At<FName>(TEXT("In")) = NAME_Vector;
    Short.At<INT>(TEXT("Next")) = 2;

    // Mirrors the memory of the long struct, so that its members can be reached without looking up
    // each one.
    struct FLong
    {
        FName A[2];
        FString B;
    };
    FLong& In = Long.At<FLong>(TEXT("In"));
    In.A[1] = NAME_Plane;
    In.B = TEXT("default");
    // The stored value ends after the first name. Members without data keep what they held before,
    // and Next is read from its own tag.
    Load(Long, Save(Short));
    EXPECT_EQ(In.A[0], NAME_Vector);
    EXPECT_EQ(In.A[1], NAME_Plane);
    EXPECT_EQ(In.B, TEXT("default"));
    EXPECT_EQ(Long.At<INT>(TEXT("Next")), 2);
    EXPECT_THAT(Log.Of(NAME_Warning), IsEmpty());

    In.A[0] = NAME_Rotator;
    // In the other direction the value has more data than the struct has members. The surplus is
    // passed over with one warning, and reading goes on at Next.
    Load(Short, Save(Long));
    EXPECT_EQ(Short.At<FName>(TEXT("In")), NAME_Rotator);
    EXPECT_EQ(Short.At<INT>(TEXT("Next")), 2);
    EXPECT_EQ(Log.Of(NAME_Warning).size(), 1u);
}

// Nothing is stored for the last member of the elements. This must not look like a member that is missing.
TEST_F(FValuesTest, AListOfStructsLoadsWithoutItsTransientMembers)
{
    UStruct *Cache = NewStruct(TEXT("Cache")), *Item = NewStruct(TEXT("Item")), *Top = NewStruct(TEXT("Top"));
    Add<UIntProperty>(Cache, TEXT("Time"), 1, PROP_Transient);
    // Cache has no member that is saved, so it adds no bytes to an element. Loading reaches it
    // exactly at the end of the value.
    LinkStruct(Cache);
    Add<UIntProperty>(Item, TEXT("Price"));
    AddStruct(Item, TEXT("Cache"), Cache);
    LinkStruct(Item);
    static_cast<UStructProperty*>(AddArray<UStructProperty>(Top, TEXT("Items"))->Inner)->Struct = Item;
    LinkStruct(Top);

    FBlock Saved(Top), Loaded(Top);
    // An element consists of two INTs, so a QWORD has the same size, and its low half is the first
    // member on a little-endian machine.
    Saved.At<TArray<QWORD>>(TEXT("Items")).AddItem(5); // Price is 5, Time is 0
    Load(Loaded, Save(Saved));
    EXPECT_THAT(ItemsOf(Loaded.At<TArray<QWORD>>(TEXT("Items"))), ElementsAre(5));
}

TEST_F(FValuesTest, OldStringsAreConverted)
{
    UStruct* Struct = NewStruct(TEXT("Struct"));
    // This property is transient, which means that its value isn't saved. If a file contains a value for such
    // a property, loading normally ignores it. Strings in the old format are an exception: they are loaded,
    // which keeps the texts of old files.
    Add<UStrProperty>(Struct, TEXT("Vector"), 1, PROP_Transient);
    Add<UIntProperty>(Struct, TEXT("Rotator"));
    LinkStruct(Struct);
    FBlock Block(Struct);
    // 27 stands for four bytes of type 7, the old string format, here abc with its terminator. The
    // same value comes twice: first for a string property, which converts it, then for an integer
    // property, which refuses it. The third tag shows that reading continues correctly after the
    // refusal.
    Load(Block,
         BytesOf({0x1C, 0x27, 'a', 'b', 'c', 0, 0x1D, 0x27, 'a', 'b', 'c', 0, 0x1D, 0x22, 7, 0, 0, 0, 0}));
    EXPECT_EQ(Block.At<FString>(TEXT("Vector")), TEXT("abc"));
    EXPECT_EQ(Block.At<INT>(TEXT("Rotator")), 7);
    EXPECT_THAT(Log.Of(NAME_Warning), ElementsAre("Type mismatch in Rotator of Struct: file 7, class 2",
                                                  "Skipping 4 bytes of type 7"));
}

TEST_F(FValuesTest, DamagedStreamsEndWithAnError)
{
    UStruct* Struct = NewStruct(TEXT("Struct"));
    AddArray<UStrProperty>(Struct, TEXT("Vector"));
    Add<UIntProperty>(Struct, TEXT("Rotator"));
    LinkStruct(Struct);
    // 72 is type 2 with size code 7, so the next four bytes are the size. A size of FF FF FF FF is
    // negative and 7F FF FF FF exceeds the data. In both cases the reader has to report an error.
    const TArray<BYTE> Cases[] = {
        BytesOf({0x1D, 0x72, 0xFF, 0xFF, 0xFF, 0xFF, 1, 0}), // a property value whose size is -1
        BytesOf({0x1D, 0x72, 0xFF, 0xFF, 0xFF, 0x7F, 1, 0}), // a property value that is larger than the data
    };
    for (const TArray<BYTE>& Bytes : Cases)
    {
        FBlock Block(Struct);
        FNumberingReader Reader(Bytes);
        Struct->SerializeTaggedProperties(Reader, Block.Data.GetData(), nullptr);
        EXPECT_TRUE(Reader.IsError());
    }

    // An array property with a wrong element count is dropped, but the values behind it are loaded.
    FBlock Block(Struct);
    // The array's value has two bytes. The first, 3F, announces 63 elements, for which a single
    // byte remains. The size in the tag still tells where the next tag starts, so Rotator gets its
    // 7.
    Load(Block, BytesOf({0x1C, 0x19, 0x3F, 0, 0x1D, 0x22, 7, 0, 0, 0, 0}));
    EXPECT_EQ(Block.At<FArray>(TEXT("Vector")).Num(), 0);
    EXPECT_EQ(Block.At<INT>(TEXT("Rotator")), 7);
}

// Saves names as text, as the files of persistent actors do.
class FTextNameWriter final : public FByteArrayWriter
{
public:
    // The operator for names hides the other overloads of the base class. The using declaration
    // brings them back, and the operator below needs the one for FString.
    explicit FTextNameWriter(TArray<BYTE>& Bytes) : FByteArrayWriter(Bytes) { ArIsTrans = 0; }
    using FArchive::operator<<;
    FArchive& operator<<(FName& Name) override
    {
        // The name is copied into a string variable, because the operator for FString takes a
        // reference that it could also load into.
        FString Text(*Name);
        return *this << Text;
    }
};
class FTextNameReader final : public FBufferReader
{
public:
    explicit FTextNameReader(const TArray<BYTE>& Bytes) : FBufferReader(Bytes) { ArIsTrans = 0; }
    using FArchive::operator<<;
    FArchive& operator<<(FName& Name) override
    {
        FString Text;
        *this << Text;
        // The name is made from its text, so the file doesn't depend on the numbers that names
        // have in the running program.
        Name = FName(*Text);
        return *this;
    }
};

TEST_F(FValuesTest, ThePersistentFormStoresEveryValueInAnyArchive)
{
    UStruct* Struct = NewStruct(TEXT("Struct"));
    Add<UNameProperty>(Struct, TEXT("Name"), 2);
    Add<UStrProperty>(Struct, TEXT("AuxAnims"));
    Add<UIntProperty>(Struct, TEXT("Number"));
    LinkStruct(Struct);
    FBlock Saved(Struct);
    // Just the second of the two names is set, so both an empty and a filled element go through
    // the text form.
    Saved.At<FName>(TEXT("Name"), 1) = FName(TEXT("ALongName"));
    TArray<BYTE> Bytes;
    FTextNameWriter Writer(Bytes);
    Struct->SerializeTaggedPersistentProperties(Writer, Saved.Data.GetData(), nullptr);

    // This struct lacks two of the stored properties. Their values have to be passed over
    // completely to reach Number.
    UStruct* WithoutName = NewStruct(TEXT("WithoutName"));
    Add<UIntProperty>(WithoutName, TEXT("Number"));
    LinkStruct(WithoutName);
    for (UStruct* Target : {Struct, WithoutName})
    {
        FBlock Loaded(Target);
        // The saved Number is 0. Starting from 5 shows whether that 0 was in the file, as an
        // omitted value would leave the 5.
        Loaded.At<INT>(TEXT("Number")) = 5;
        if (Target == Struct)
            Loaded.At<FString>(TEXT("AuxAnims")) = TEXT("untouched");
        FTextNameReader Reader(Bytes);
        Target->SerializeTaggedPersistentProperties(Reader, Loaded.Data.GetData(), nullptr);
        EXPECT_TRUE(Reader.AtEnd());
        EXPECT_EQ(Loaded.At<INT>(TEXT("Number")), 0) << "a value that equals the default is stored too";
        if (Target == Struct)
        {
            EXPECT_EQ(Loaded.At<FName>(TEXT("Name"), 1), FName(TEXT("ALongName")));
            // The saved text was empty, but it doesn't replace this one: unlike Number, AuxAnims
            // isn't carried over by the persistent form.
            EXPECT_EQ(Loaded.At<FString>(TEXT("AuxAnims")), TEXT("untouched"));
        }
    }
}

// Files of persistent actors contain no references to objects, so loading them must not change references.
TEST_F(FValuesTest, LoadingThePersistentFormLeavesReferencesAlone)
{
    // Stop contains a Point, which contains a single integer. An element of Stops therefore has
    // the size of an INT and is accessed as one below.
    UStruct *Point = NewStruct(TEXT("Point")), *Stop = NewStruct(TEXT("Stop"));
    Add<UIntProperty>(Point, TEXT("X"));
    LinkStruct(Point);
    Add<UStructProperty>(Stop, TEXT("Place"))->Struct = Point;
    LinkStruct(Stop);
    UStruct* Struct = NewStruct(TEXT("Struct"));
    Add<UObjectProperty>(Struct, TEXT("Friend"))->PropertyClass = UObject::StaticClass();
    UArrayProperty* Friends = AddArray<UObjectProperty>(Struct, TEXT("Friends"));
    static_cast<UObjectProperty*>(Friends->Inner)->PropertyClass = UObject::StaticClass();
    static_cast<UStructProperty*>(AddArray<UStructProperty>(Struct, TEXT("Stops"))->Inner)->Struct = Stop;
    UStruct* Team = NewStruct(TEXT("Team"));
    UArrayProperty* Members = AddArray<UObjectProperty>(Team, TEXT("Members"));
    static_cast<UObjectProperty*>(Members->Inner)->PropertyClass = UObject::StaticClass();
    // Team is linked before Struct gets a property of this type, since the layout of Struct
    // depends on the size of Team.
    LinkStruct(Team);
    Add<UStructProperty>(Struct, TEXT("Team"))->Struct = Team;
    LinkStruct(Struct);
    FBlock Saved(Struct), Loaded(Struct);
    for (FBlock* Block : {&Saved, &Loaded})
    {
        Block->At<UObject*>(TEXT("Friend")) = Package;
        Block->At<TArray<UObject*>>(TEXT("Friends")).AddItem(Package);
        // Members is the first member of Team, so the array can be reached at the address of Team
        // itself.
        Block->At<TArray<UObject*>>(TEXT("Team")).AddItem(Package);
    }
    // The saved list has one entry more than the loaded one, so replacing the list would show in
    // its length.
    Saved.At<TArray<UObject*>>(TEXT("Friends")).AddItem(Package);
    // Stops holds no references and is empty in Loaded. It has to arrive, which proves that
    // structs within arrays are still loaded and that just the references are left out.
    Saved.At<TArray<INT>>(TEXT("Stops")).AddItem(7);
    TArray<BYTE> Bytes;
    FTextNameWriter Writer(Bytes);
    Struct->SerializeTaggedPersistentProperties(Writer, Saved.Data.GetData(), nullptr);
    FTextNameReader Reader(Bytes);
    Struct->SerializeTaggedPersistentProperties(Reader, Loaded.Data.GetData(), nullptr);
    EXPECT_EQ(Loaded.At<UObject*>(TEXT("Friend")), Package);
    EXPECT_THAT(ItemsOf(Loaded.At<TArray<UObject*>>(TEXT("Friends"))), ElementsAre(Package));
    EXPECT_THAT(ItemsOf(Loaded.At<TArray<UObject*>>(TEXT("Team"))), ElementsAre(Package));
    EXPECT_THAT(ItemsOf(Loaded.At<TArray<INT>>(TEXT("Stops"))), ElementsAre(7));
    EXPECT_THAT(Log.Of(NAME_Warning), IsEmpty());
}

TEST_F(FValuesTest, OfABooleanArrayOnlyTheFirstElementIsStored)
{
    UStruct* Struct = NewStruct(TEXT("Struct"));
    Add<UBoolProperty>(Struct, TEXT("Vector"), 3);
    LinkStruct(Struct);
    FBlock Block(Struct);
    // Elements 0 and 2 are true and 1 is false, so one of the two true values lies behind the
    // first element.
    Block.At<DWORD>(TEXT("Vector"), 0) = Block.At<DWORD>(TEXT("Vector"), 2) = 1;
    // These are the same bytes as for a single boolean that is true. The highest bit, which marks
    // an array index for other types, holds the value here, so the tag can't say which element it
    // belongs to. The loss of element 2 is reported in the log.
    EXPECT_EQ(Hex(Save(Block)), "1C D3 00 00");
    EXPECT_THAT(Log.Of(NAME_Warning),
                ElementsAre("Element 2 of BoolProperty TestPackage.Struct.Vector is not saved"));
}
