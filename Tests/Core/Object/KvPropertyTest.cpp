// Properties: their layout in memory, and copying, comparing, destroying and loading their values.

#include <cmath>
#include <functional>
#include "KvPropertyFixture.h"

// Holds two bytes, yet the compiler makes it 4 bytes long, just as LinkStruct rounds sizes up.
// SmallStructsAlignToTheirSize checks this.
struct KV_RECORD FTwoBytes
{
    KV_RECORD_BODY
    BYTE A, B;
};

// The compiler's side of the comparison in LinkingAgreesWithTheCompiler. The members must have the
// same order and types as the properties that the test adds. The mixture puts bytes, bits and
// wider types next to each other, so that gaps arise between them.
struct KV_RECORD FMixed
{
    KV_RECORD_BODY
    BYTE First;
    BITFIELD bA : 1;
    BITFIELD bB : 1;
    BYTE Second;
    BYTE Third[3];
    FLOAT Number;
    // Number stands between this bit and the two above, so it needs a new word, while bA and bB
    // share one.
    BITFIELD bC : 1;
    FString Text;
    BYTE Fourth;
    FName Name;
    BYTE Last;
};

TEST_F(FPropertyTest, LinkingAgreesWithTheCompiler)
{
    UStruct* Struct = NewStruct(TEXT("Mixed"));
    // The positions in this list matter: Members below runs parallel to it, and BitsOf is called
    // with 2 for bB and 6 for bC.
    UProperty* Properties[] = {
        Add<UByteProperty>(Struct, TEXT("First")),    Add<UBoolProperty>(Struct, TEXT("bA")),
        Add<UBoolProperty>(Struct, TEXT("bB")),       Add<UByteProperty>(Struct, TEXT("Second")),
        Add<UByteProperty>(Struct, TEXT("Third"), 3), Add<UFloatProperty>(Struct, TEXT("Number")),
        Add<UBoolProperty>(Struct, TEXT("bC")),       Add<UStrProperty>(Struct, TEXT("Text")),
        Add<UByteProperty>(Struct, TEXT("Fourth")),   Add<UNameProperty>(Struct, TEXT("Name")),
        Add<UByteProperty>(Struct, TEXT("Last")),
    };
    LinkStruct(Struct);

    FMixed Mixed;
    // Clears the bits of both words and the gaps too, so that a word read later holds nothing but
    // the bit that the test sets.
    std::memset(static_cast<void*>(&Mixed), 0, sizeof(Mixed));
    const BYTE* Start = reinterpret_cast<BYTE*>(&Mixed);
    // A bit field has no address, so null marks the booleans. They are checked through their masks
    // further down.
    const void* Members[] = {&Mixed.First,  nullptr,       nullptr,    &Mixed.Second,
                             &Mixed.Third,  &Mixed.Number, nullptr,    &Mixed.Text,
                             &Mixed.Fourth, &Mixed.Name,   &Mixed.Last};
    for (INT i = 0; i < INT(std::size(Members)); i++)
    {
        if (!Members[i])
            continue;
        EXPECT_EQ(Properties[i]->Offset, static_cast<const BYTE*>(Members[i]) - Start)
            << appToUtf8(Properties[i]->GetName());
    }
    // The size includes the gap after Last, which the compiler adds to keep arrays of the struct
    // aligned.
    EXPECT_EQ(Struct->PropertiesSize, INT(sizeof(FMixed)));

    // Reads the whole 32-bit word in which a boolean property lies.
    auto BitsOf = [&](INT i) -> DWORD
    { return *reinterpret_cast<const DWORD*>(Start + Properties[i]->Offset); };
    // bA is still 0 in the shared word, so the word must equal the mask of bB alone. This checks
    // offset and mask together.
    Mixed.bB = 1;
    EXPECT_EQ(BitsOf(2), static_cast<UBoolProperty*>(Properties[2])->BitMask);
    Mixed.bC = 1;
    EXPECT_EQ(BitsOf(6), static_cast<UBoolProperty*>(Properties[6])->BitMask);
}

// The first 32 booleans fill the word at offset 0, so the last of the 33 is the lowest bit of the
// word at 4. The array doesn't use the 31 bits left there: its two elements take a word each, at 8
// and 12. The boolean after it opens a new word at 16.
TEST_F(FPropertyTest, BooleansShareWordsOfThirtyTwo)
{
    UStruct* Struct = NewStruct(TEXT("Many"));
    UBoolProperty* Last = nullptr;
    for (INT i = 0; i < 33; i++)
        Last = Add<UBoolProperty>(Struct, *FString::Printf(TEXT("b%i"), i));
    UBoolProperty* Array = Add<UBoolProperty>(Struct, TEXT("Array"), 2);
    UBoolProperty* After = Add<UBoolProperty>(Struct, TEXT("After"));
    LinkStruct(Struct);
    EXPECT_EQ(Last->Offset, 4);
    EXPECT_EQ(Last->BitMask, 1u);
    EXPECT_EQ(Array->Offset, 8) << "an array shares its words with nobody";
    EXPECT_EQ(After->Offset, 16);
}

TEST_F(FPropertyTest, SmallStructsAlignToTheirSize)
{
    // The struct follows a single byte at offset 0. With 2 bytes it moves to offset 2; with 5
    // bytes it moves to 4, not to 8.
    const struct
    {
        INT Bytes;
        INT Offset;
    } Cases[] = {{2, 2}, {5, 4}};
    for (const auto& Case : Cases)
    {
        UStruct* Inner = NewStruct(*FString::Printf(TEXT("Inner%i"), Case.Bytes));
        Add<UByteProperty>(Inner, TEXT("Bytes"), Case.Bytes);
        // LinkStruct rounds the size of a struct up to a multiple of 4 bytes. The test restores the exact
        // size, to check how a struct of this size is aligned inside of another one.
        LinkStruct(Inner)->PropertiesSize = Case.Bytes;
        UStruct* Outer = NewStruct(*FString::Printf(TEXT("Outer%i"), Case.Bytes));
        // Without this byte the struct would lie at offset 0, which suits any alignment.
        Add<UByteProperty>(Outer, TEXT("Before"));
        UProperty* Property = AddStruct(Outer, TEXT("Value"), Inner);
        LinkStruct(Outer);
        EXPECT_EQ(Property->Offset, Case.Offset);
    }
    EXPECT_EQ(sizeof(FTwoBytes), 4u);
}

// LinkStruct must throw for each of these, instead of giving a struct a size that its values don't
// have. Building the properties has to succeed, since only the linking is expected to throw.
TEST_F(FPropertyTest, WhatCanHaveNoLayoutIsRefused)
{
    // This property belongs to another struct. One case uses it as the element of an array, whose
    // element must be its own.
    UStruct* Other = NewStruct(TEXT("Other"));
    UProperty* Foreign = Add<UIntProperty>(Other, TEXT("Foreign"));
    // Adds a fixed array of texts with any count, even one that can't be laid out. The element has
    // the array as its outer, so that only the count is at fault.
    auto AddFixed = [&](UStruct* Struct, INT Count)
    {
        UFixedArrayProperty* Fixed = Add<UFixedArrayProperty>(Struct, TEXT("Fixed"));
        Fixed->Inner = new (Fixed, TEXT("Inner")) UStrProperty;
        Fixed->Count = Count;
    };
    // Each case spoils one thing. 0x40000001 numbers of 4 bytes take 0x100000004 bytes, of which
    // 32 bits keep only 4: a size that looks harmless. With 0x20000000 elements, 8 bytes for each
    // would already reach 2^32.
    const std::pair<const char*, std::function<void(UStruct*)>> Cases[] = {
        {"a size that is 4 in 32 bits",
         [&](UStruct* S) { Add<UIntProperty>(S, TEXT("Numbers"), 0x40000001); }},
        {"no size", [&](UStruct* S) { Add<UIntProperty>(S, TEXT("Numbers"), 0); }},
        {"large elements", [&](UStruct* S) { AddFixed(S, 0x20000000); }},
        {"no element", [&](UStruct* S) { AddFixed(S, 0); }},
        {"no element type", [&](UStruct* S) { AddArray<UIntProperty>(S, TEXT("Array"))->Inner = nullptr; }},
        {"another's property",
         [&](UStruct* S) { AddArray<UIntProperty>(S, TEXT("Array"))->Inner = Foreign; }},
        {"elements that are arrays",
         [&](UStruct* S) { AddArray<UIntProperty>(S, TEXT("Array"))->Inner->ArrayDim = 2; }},
        {"no struct", [&](UStruct* S) { AddStruct(S, TEXT("Value"), nullptr); }},
        {"itself",
         [&](UStruct* S)
         {
             S->SetFlags(RF_InPreload); // simulates a struct that is still loading
             AddStruct(S, TEXT("Value"), S);
         }},
    };
    INT i = 0;
    for (const auto& [Name, Build] : Cases)
    {
        // Every case gets a struct with a name of its own, so no case sees the properties of
        // another.
        UStruct* Struct = NewStruct(*FString::Printf(TEXT("Struct%i"), i++));
        Build(Struct);
        // What is thrown is a pointer to a text, not an exception object, so the type must match
        // exactly.
        EXPECT_THROW(LinkStruct(Struct), const TCHAR*) << Name;
    }
}

TEST_F(FPropertyTest, ValuesAreCopiedDeeplyAndDestroyedOnce)
{
    // Makes struct Item { string Name[2]; array<string> Tags; bool bOn; }; struct Box { array<Item> Items; }
    UStruct* Item = NewStruct(TEXT("Item"));
    Add<UStrProperty>(Item, TEXT("Name"), 2);
    AddArray<UStrProperty>(Item, TEXT("Tags"));
    UBoolProperty* On = Add<UBoolProperty>(Item, TEXT("bOn"));
    LinkStruct(Item);
    UStruct* Box = NewStruct(TEXT("Box"));
    UArrayProperty* Items = AddArray<UStructProperty>(Box, TEXT("Items"));
    // AddArray can't know the struct of the elements. It must be set before the linking of Box,
    // which refuses a struct property without a struct.
    static_cast<UStructProperty*>(Items->Inner)->Struct = Item;
    LinkStruct(Box);

    // The same layout as Item, written in C++, so that the test can fill and read the values
    // directly. The word Bits takes the place of bOn.
    struct FItem
    {
        FString Name[2];
        TArray<FString> Tags;
        DWORD Bits = 0;
    };
    TArray<FItem> A, B;
    // Stops the test if the layouts differ, because everything below would then read the wrong
    // memory.
    ASSERT_EQ(Items->Inner->ElementSize, INT(sizeof(FItem)));
    A.Add(2);
    A(1).Name[1] = TEXT("Lamp");
    A(1).Tags.AddItem(TEXT("bright"));
    // The additional bits 0xF0 belong to no property and must not reach the copy.
    A(1).Bits = 0xF0 | On->BitMask;
    // The target is longer than the source and owns a text already. Copying must shorten it and
    // release what it held.
    B.Add(3);
    B(0).Name[0] = TEXT("to be dropped");

    Items->CopySingleValue(&B, &A);
    // Copying a value onto itself must not empty it first. The comparison of A and B further down
    // would notice.
    Items->CopySingleValue(&A, &A);
    ASSERT_EQ(B.Num(), 2);
    EXPECT_EQ(appToUtf8(*B(1).Name[1]), "Lamp");
    // Compares the addresses of the characters, not the characters: the copy must have a text of
    // its own.
    EXPECT_NE(*B(1).Tags(0), *A(1).Tags(0));
    EXPECT_EQ(B(1).Bits, On->BitMask) << "of a boolean's word only its own bit is copied";

    EXPECT_TRUE(Items->Identical(&A, &B));
    B(1).Tags(0) = TEXT("BRIGHT");
    EXPECT_TRUE(Items->Identical(&A, &B)) << "texts compare without letter case";
    // An empty text is still an element, so the arrays now differ in length.
    B(1).Tags.AddItem(TEXT(""));
    EXPECT_FALSE(Items->Identical(&A, &B));
    // Null stands for the default value, which is an empty array here.
    EXPECT_FALSE(Items->Identical(&A, nullptr));

    // Destroying leaves an empty array behind. B is destroyed once more at the end of the test,
    // and then finds nothing left to release.
    Items->DestroyValue(&B);
    EXPECT_EQ(B.Num(), 0);
    EXPECT_TRUE(Items->Identical(&B, nullptr));
}

// A plain == with NaN is false, so the property can't compare that way: a NaN must count as
// identical to 1 and to the default. Ordinary numbers still differ.
TEST_F(FPropertyTest, NothingDiffersFromWhatIsNoNumber)
{
    UProperty* Float = Add<UFloatProperty>(NewStruct(TEXT("Struct")), TEXT("Float"));
    const FLOAT Nan = NAN, One = 1, Two = 2;
    EXPECT_TRUE(Float->Identical(&Nan, &One));
    EXPECT_TRUE(Float->Identical(&Nan, nullptr));
    EXPECT_FALSE(Float->Identical(&One, &Two));
}

// An object that is being destroyed whenever a test says so, through the field that IsPendingKill
// returns.
class KV_EXPORT KV_RECORD UMortal : public UObject
{
    KV_OBJECT_CLASS(UMortal, UObject, 0)
public:
    UBOOL Dying;
    UBOOL IsPendingKill() override { return Dying; }
};
KV_IMPLEMENT_CLASS(UMortal)

TEST_F(FPropertyTest, ReferencesToDyingObjectsAreClearedWhereverTheyStand)
{
    UMortal* Alive = new (Package, TEXT("Alive")) UMortal;
    UMortal* Dying = new (Package, TEXT("Dying")) UMortal;
    Dying->Dying = 1;

    // Makes struct Holder { object Direct[2]; Inner In; array<Inner> More; array<int> Numbers; native object
    // Target; }
    UStruct* Inner = NewStruct(TEXT("Inner"));
    // Puts references inside a fixed array, inside a struct that Holder contains both directly and
    // as the element of an array. The cleaning has to descend through all of these.
    UFixedArrayProperty* Fixed = Add<UFixedArrayProperty>(Inner, TEXT("Pair"));
    Fixed->Inner = new (Fixed, TEXT("Object")) UObjectProperty;
    Fixed->Count = 2;
    LinkStruct(Inner);
    UStruct* Holder = NewStruct(TEXT("Holder"));
    Add<UObjectProperty>(Holder, TEXT("Direct"), 2);
    AddStruct(Holder, TEXT("In"), Inner);
    static_cast<UStructProperty*>(AddArray<UStructProperty>(Holder, TEXT("More"))->Inner)->Struct = Inner;
    // An array without any references. Its number must not be taken for a pointer.
    AddArray<UIntProperty>(Holder, TEXT("Numbers"));
    // Native properties aren't stored in packages, as APlainBlockHoldsWhatIsStoredOnly shows, but
    // their references must be cleared all the same.
    Add<UObjectProperty>(Holder, TEXT("Target"), 1, PROP_Native);
    LinkStruct(Holder);

    struct FInner
    {
        UObject* Pair[2];
    };
    // Has the members of Holder in the same order. The check of PropertiesSize below guards the
    // cast to bytes.
    struct
    {
        UObject* Direct[2];
        FInner In;
        TArray<FInner> More;
        TArray<INT> Numbers;
        UObject* Target;
    } Value{{Alive, Dying}, {{Dying, Alive}}, {}, {}, Dying};
    Value.More.AddItem({{Alive, Dying}});
    Value.Numbers.AddItem(1);
    ASSERT_EQ(Holder->PropertiesSize, INT(sizeof(Value)));

    Holder->CleanupDestroyed(reinterpret_cast<BYTE*>(&Value));
    // Only the dying object becomes null. The elements keep their places, and the array isn't
    // shortened.
    EXPECT_THAT(Value.Direct, testing::ElementsAre(Alive, nullptr));
    EXPECT_THAT(Value.In.Pair, testing::ElementsAre(nullptr, Alive));
    EXPECT_THAT(Value.More(0).Pair, testing::ElementsAre(Alive, nullptr));
    EXPECT_EQ(Value.Target, nullptr);

    // An object keeps the reference to its outer, even if the outer is being destroyed.
    Add<UObjectProperty>(UObject::StaticClass(), TEXT("Outer"), 1, PROP_Native)->Offset = 24;
    // A plain archive, which neither loads nor saves, is enough for linking. The base class is
    // linked first, because the layout of UMortal starts with that of UObject.
    FArchive Ar;
    UObject::StaticClass()->Link(Ar, 0);
    UMortal::StaticClass()->Link(Ar, 0);
    // The outer of this object is the dying one, so the property Outer now holds just what was
    // cleared in Target above.
    UMortal* Inside = new (Dying) UMortal;
    UMortal::StaticClass()->CleanupDestroyed(reinterpret_cast<BYTE*>(Inside));
    EXPECT_EQ(Inside->GetOuter(), Dying);
}

// An archive that loads the numbers 1, 2, 3 and so on, whatever is serialised
class FCountingArchive : public FArchive
{
public:
    // Sets the version, which SerializeBin depends on, and says that the archive loads from
    // storage.
    explicit FCountingArchive(INT Version)
    {
        ArVer = Version;
        ArIsLoading = ArIsPersistent = 1;
    }
    // Writes a whole INT whatever Length says, so it suits only values of at least 4 bytes. The
    // first call stores 1.
    void Serialize(void* V, INT Length) override { *static_cast<INT*>(V) = ++Count; }

    INT Count = 0;
};

// The block consists of Rand[0], Rand[1], Native, Transient and Last. The name ColorParams
// matters, since the exception for old packages concerns this struct.
TEST_F(FPropertyTest, APlainBlockHoldsWhatIsStoredOnly)
{
    UStruct* Struct = NewStruct(TEXT("ColorParams"));
    Add<UIntProperty>(Struct, TEXT("Rand"), 2);
    Add<UIntProperty>(Struct, TEXT("Native"), 1, PROP_Native);
    Add<UIntProperty>(Struct, TEXT("Transient"), 1, PROP_Transient);
    Add<UIntProperty>(Struct, TEXT("Last"));
    LinkStruct(Struct);

    // In version 75 Rand[0] first gets 1 and then 2 from the second copy, so Rand[1] gets 3 and
    // Last gets 4. From version 76 on each number is read once.
    const struct
    {
        INT Version;
        std::array<INT, 5> Expected;
    } Cases[] = {
        // Packages before version 76 store the first value of this struct twice. The second copy is used.
        {76, {1, 2, 0, 0, 3}},
        {75, {2, 3, 0, 0, 4}},
    };
    for (const auto& Case : Cases)
    {
        // Starts with zeros, so a 0 afterwards shows that a member was passed over and used up no
        // number.
        std::array<INT, 5> Block{};
        FCountingArchive Ar(Case.Version);
        Struct->SerializeBin(Ar, reinterpret_cast<BYTE*>(Block.data()));
        EXPECT_EQ(Block, Case.Expected) << Case.Version;
    }
}
