// Serialising whole objects: to files, undo records and text.

#include "KvValuesFixture.h"

using testing::ElementsAre;
using testing::IsEmpty;

// Checks what Serialize writes for a whole object and what it restores, in files that hold only
// differences from the class defaults and in undo records that hold raw pointers, and checks the
// export and parsing of properties as text. The class Thing is built at run time, and the tests
// reach its values by property name through Field. Save and Load carry the bytes from one object
// to another, so a test can change the values, the defaults or the code of a state in between.
class FObjectDataTest : public FValuesTest
{
protected:
    // Makes the class Thing { string Label; int Numbers[2]; Thing Part; }
    UClass* NewClass()
    {
        UClass* Class = new (Package, TEXT("Thing")) UClass(UObject::StaticClass());
        Add<UStrProperty>(Class, TEXT("Label"));
        Add<UIntProperty>(Class, TEXT("Numbers"), 2);
        // Part accepts objects of Thing itself. A package stored there must therefore be refused
        // on loading.
        Add<UObjectProperty>(Class, TEXT("Part"), 1, PROP_ExportObject)->PropertyClass = Class;
        Finish(Class);
        return Class;
    }
    UObject* NewThing(const TCHAR* Name) { return UObject::StaticConstructObject(Class, Package, Name); }
    static TArray<BYTE> Save(UObject* Object)
    {
        TArray<BYTE> Bytes;
        FNumberingWriter Writer(Bytes);
        Object->Serialize(Writer);
        return Bytes;
    }
    static void Load(UObject* Object, const TArray<BYTE>& Bytes)
    {
        FNumberingReader Reader(Bytes);
        Object->Serialize(Reader);
        // Bytes left over would mean that Serialize reads another layout than it writes.
        EXPECT_TRUE(Reader.AtEnd());
    }

    // NewClass runs while the fixture is constructed. The base class is complete by then, which
    // matters because NewClass uses its Package.
    UClass* Class = NewClass();
};

TEST_F(FObjectDataTest, AFileHoldsWhatDiffersFromTheDefaults)
{
    Field<FString>(Class->GetDefaultObject(), TEXT("Label")) = TEXT("thing");
    UObject* A = NewThing(TEXT("A"));
    // A equals the defaults, the label "thing" included, so no property is written and a single
    // zero byte remains.
    EXPECT_EQ(Hex(Save(A)), "00");
    // An empty string differs from the default "thing" and has to be written. If it were left out
    // as empty, B would keep "thing".
    Field<FString>(A, TEXT("Label")) = TEXT("");
    // Only the second element differs from the default, so its index has to be restored along with
    // its value.
    Field<INT>(A, TEXT("Numbers"), 1) = 7;
    Field<UObject*>(A, TEXT("Part")) = A;
    UObject* B = NewThing(TEXT("B"));
    Load(B, Save(A));
    EXPECT_EQ(Field<FString>(B, TEXT("Label")), TEXT(""));
    EXPECT_EQ(Field<INT>(B, TEXT("Numbers"), 1), 7);
    EXPECT_EQ(Field<UObject*>(B, TEXT("Part")), A);

    // A reference to an object of the wrong class, as in a damaged file
    Field<UObject*>(A, TEXT("Part")) = Package;
    Load(B, Save(A));
    // B still referred to A from the first load, so null shows that a refused reference clears the
    // old value.
    EXPECT_EQ(Field<UObject*>(B, TEXT("Part")), nullptr);
    EXPECT_THAT(Log.Of(NAME_Warning),
                ElementsAre("ObjectProperty TestPackage.Thing.Part can't refer to Package TestPackage"));
}

TEST_F(FObjectDataTest, AStateWhoseCodeHasChangedBeginsAnew)
{
    UState* State = new (Class, TEXT("Waiting")) UState(nullptr);
    State->Script.AddZeroed(12); // two expressions of 5 bytes, and two of one byte before the aligned labels
    State->Script(10) = State->Script(11) = EX_Nothing;
    UObject* A = NewThing(TEXT("A"));
    A->InitExecution();
    FStateFrame* Frame = A->GetStateFrame();
    Frame->Node = Frame->StateNode = State;
    // The first expression takes bytes 0 to 4, so 5 is the start of the second one.
    Frame->Code = &State->Script(5);
    Frame->LatentAction = 256;
    const TArray<BYTE> Saved = Save(A);

    State->Script(0) = EX_Nothing; // moves the second expression to another position
    // The label Begin points to offset 1, and the entry named None ends the table.
    const FLabelEntry Labels[] = {{NAME_Begin, 1}, {NAME_None, 0}};
    // Add returns the index of the first new byte, here 12, so the table follows the code
    // directly.
    State->LabelTableOffset = _WORD(State->Script.Add(sizeof(Labels)));
    std::memcpy(&State->Script(State->LabelTableOffset), Labels, sizeof(Labels));
    UObject* B = NewThing(TEXT("B"));
    // The flag tells Serialize that the bytes contain a state frame. B never went through
    // InitExecution, so the flag is set by hand.
    B->SetFlags(RF_HasStateFrame);
    Load(B, Saved);
    // With a one-byte expression at 0, the next one runs from 1 to 5, and the saved position 5 now
    // lies inside it. B therefore starts at the label Begin, offset 1, and no longer waits for the
    // latent action 256.
    EXPECT_EQ(B->GetStateFrame()->Code, &State->Script(1));
    EXPECT_EQ(B->GetStateFrame()->LatentAction, 0);
}

TEST_F(FObjectDataTest, ARunningStateGoesOnWhereItWas)
{
    UState* State = new (Class, TEXT("Waiting")) UState(nullptr);
    State->Script.AddZeroed(8);
    State->ProbeMask = State->IgnoreMask = ~QWORD(0); // it handles all events
    UObject* A = NewThing(TEXT("A"));
    A->InitExecution();
    FStateFrame* Frame = A->GetStateFrame();
    Frame->Node = Frame->StateNode = State;
    Frame->Code = &State->Script(5);
    Frame->LatentAction = 256;
    Frame->ProbeMask = 0x123456789ABCDEF0;
    const TArray<BYTE> Running = Save(A);
    UObject* B = NewThing(TEXT("B"));
    B->SetFlags(RF_HasStateFrame);
    Load(B, Running);
    ASSERT_TRUE(B->GetStateFrame());
    EXPECT_EQ(B->GetStateFrame()->Node, State);
    EXPECT_EQ(B->GetStateFrame()->StateNode, State);
    EXPECT_EQ(B->GetStateFrame()->Code, &State->Script(5));
    EXPECT_EQ(B->GetStateFrame()->LatentAction, 256);
    EXPECT_EQ(B->GetStateFrame()->ProbeMask, 0x123456789ABCDEF0u);

    // Five bytes remain, 0 to 4, so the saved position 5 lies past the end. A's own Code isn't
    // adjusted either, which is why saving A fails below.
    State->Script.Remove(5, 3);
    Load(B, Running);
    EXPECT_EQ(B->GetStateFrame()->Code, nullptr) << "an update has removed the state's code";
    EXPECT_NE(Fatal([&] { Save(A); }), "(none)") << "code outside its script";
    Frame->Code = nullptr;
    Load(B, Save(A));
    EXPECT_EQ(B->GetStateFrame()->Code, nullptr);
    Frame->Node = nullptr;
    // Node is the state whose code the object is running. Here it is null, so the object is saved without a
    // position in the code.
    Load(B, Save(A));
    Frame->StateNode = nullptr;
    Load(B, Save(A));
    // Without a state, the object falls back to its class, which can itself serve as a state.
    EXPECT_EQ(B->GetStateFrame()->StateNode, Class);
    // An object can't be waiting in any of these, so loading them throws, unlike the 256 above.
    for (INT NoWait : {-1, INT(NATIVE_Concat_StringString), INT(EX_Max)})
    {
        Frame->LatentAction = NoWait;
        EXPECT_ANY_THROW(Load(B, Save(A))) << NoWait;
    }
    // Back to 0, so that only the function in Node can make the next load throw.
    Frame->LatentAction = 0;
    Frame->Node = new (Class, TEXT("Function")) UFunction(nullptr);
    const TArray<BYTE> InFunction = Save(A);
    EXPECT_ANY_THROW(Load(B, InFunction));

    TArray<BYTE> InPackage; // the state's code and the state, as in a damaged file
    UObject *NoNode = nullptr, *NoState = Package;
    // The null stands in the place of Node and the package in the place of StateNode, the order in
    // which Serialize reads them.
    FNumberingWriter(InPackage) << NoNode << NoState;
    EXPECT_EQ(Fatal([&] { Load(B, InPackage); }), "Cast of Package TestPackage to State failed");

    UObject* C = NewThing(TEXT("C"));
    Load(B,
         [&]
         {
             // The argument is evaluated before Load begins, so the flag is already clear when B
             // reads the bytes of C, which has no frame. B must then give up the frame that it
             // had.
             B->ClearFlags(RF_HasStateFrame);
             return Save(C);
         }());
    EXPECT_EQ(B->GetStateFrame(), nullptr);
}

// Serialises references as pointers, as undo records do.
template<class TBase>
class TRecord final : public TBase
{
public:
    explicit TRecord(TArray<BYTE>& Bytes) : TBase(Bytes) {}
    using FArchive::operator<<;
    // Serialize copies the pointer itself in the direction of TBase, so one override serves for
    // writing and reading. Such a record holds only while the object stays at its address.
    FArchive& operator<<(UObject*& Object) override
    {
        this->Serialize(&Object, sizeof(Object));
        return *this;
    }
    FArchive& operator<<(FName& Name) override
    {
        this->Serialize(&Name, sizeof(Name));
        return *this;
    }
};

TEST_F(FObjectDataTest, AnUndoneRenamingIsFoundUnderTheOldName)
{
    UObject* A = NewThing(TEXT("Before"));
    Field<INT>(A, TEXT("Numbers")) = 1;
    TArray<BYTE> Bytes;
    TRecord<FByteArrayWriter> Writer(Bytes);
    // The record holds the name Before as well as the number 1.
    A->Serialize(Writer);
    A->Rename(TEXT("After"));
    Field<INT>(A, TEXT("Numbers")) = 2;
    TRecord<FBufferReader> Reader(Bytes);
    A->Serialize(Reader);
    EXPECT_EQ(Field<INT>(A, TEXT("Numbers")), 1);
    // Restoring the name isn't enough: the object must also move in the lookup by name, from After
    // back to Before.
    EXPECT_EQ(FindObject<UObject>(Package, TEXT("Before")), A);
    EXPECT_EQ(FindObject<UObject>(Package, TEXT("After")), nullptr);
    delete A;
}

TEST_F(FObjectDataTest, PropertiesAreWrittenAsLinesAndParsedFromParameters)
{
    UObject* A = NewThing(TEXT("A"));
    // Numbers without an index sets element 0 and leaves element 1 alone. Name must not rename the
    // object.
    A->ParseParms(TEXT("Label=\"two words\" Numbers=5 Name=Other"));
    EXPECT_EQ(Field<FString>(A, TEXT("Label")), TEXT("two words"));
    EXPECT_EQ(Field<INT>(A, TEXT("Numbers")), 5);
    EXPECT_EQ(Field<INT>(A, TEXT("Numbers"), 1), 0);
    EXPECT_EQ(appToUtf8(A->GetName()), "A");

    auto Lines = [&](UClass* DiffClass)
    {
        FStringOutputDevice Out;
        UObject::ExportProperties(Out, Class, reinterpret_cast<BYTE*>(A), 2, DiffClass,
                                  Class->Defaults.GetData());
        return appToUtf8(*Out);
    };
    // A was made before this change, so its second number is still 0. That now differs from the
    // default 3 and is exported, but it isn't when the comparison is with zero.
    Field<INT>(Class->GetDefaultObject(), TEXT("Numbers"), 1) = 3;
    EXPECT_EQ(Lines(Class), "   Label=\"two words\"\r\n   Numbers(0)=5\r\n   Numbers(1)=0\r\n");
    EXPECT_EQ(Lines(UObject::StaticClass()), "   Label=\"two words\"\r\n   Numbers(0)=5\r\n")
        << "compared with zero where the other class doesn't declare the property";
    // A value of 5000 blanks must be exported whole and not be cut to the size of some buffer.
    Field<FString>(A, TEXT("Label")) = FString().LeftPad(5000);
    EXPECT_GT(Lines(Class).size(), 5000u);
}
