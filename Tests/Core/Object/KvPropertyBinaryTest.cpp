// Serialising property values for the network, bit by bit.

#include "KvValuesFixture.h"
#include "Package/KvCoreNet.h"

// A package map that knows all objects but one.
class KV_EXPORT KV_RECORD UTestPackageMap : public UPackageMap
{
    KV_OBJECT_CLASS(UTestPackageMap, UPackageMap, 0)
public:
    // While this is null, only a null object matches it, so every real object counts as known. A
    // test that sets it makes one object unknown to the other end.
    UObject* Stranger = nullptr;

    // Index 0 merely means "known". The numbers that travel come from SerializeObject, not from
    // here.
    INT ObjectToIndex(UObject* Object) override { return Object == Stranger ? INDEX_NONE : 0; }
    // Runs in both directions. When writing, Object determines Number; when reading, Number is
    // replaced by what arrives and determines Object. The result says whether the object exists
    // and is of the given class, so null gives false.
    UBOOL SerializeObject(FArchive& Ar, UClass* Class, UObject*& Object) override
    {
        // The index is shifted by one so that 0 can stand for no object.
        DWORD Number = Object ? Object->GetIndex() + 1 : 0;
        // A limit of 4096 makes the number 12 bits wide, which
        // OtherStructsSendTheMembersThatBothEndsKnow counts on. An object's index must therefore
        // be below 4095.
        Ar.SerializeInt(Number, 4096);
        Object = Number ? GetIndexedObject(Number - 1) : nullptr;
        return Object && Object->IsA(Class);
    }
};
KV_IMPLEMENT_CLASS(UTestPackageMap)

class FNetValuesTest : public FValuesTest
{
protected:
    // Sends a value and returns its bits in order. Received gets the value that arrives.
    std::string Send(UProperty* Property, void* Value, void* Received)
    {
        FBitWriter Writer(4096);
        Property->NetSerializeItem(Writer, Map, Value);
        FBitReader Reader(Writer.GetData(), Writer.GetNumBits());
        Property->NetSerializeItem(Reader, Map, Received);
        // The reader must use up exactly the bits that were written. Otherwise the next value in a
        // real stream would start at the wrong bit.
        EXPECT_EQ(Reader.GetPosBits(), Writer.GetNumBits());
        EXPECT_FALSE(Reader.IsError() || Writer.IsError());
        std::string Bits;
        // Bits are listed from the lowest of each byte upwards: bit 10 is bit 2 of byte 1. Numbers
        // in the expected strings therefore read backwards, and 4 in three bits is "001".
        for (INT i = 0; i < Writer.GetNumBits(); i++)
            Bits += Writer.GetData()[i / 8] >> (i % 8) & 1 ? '1' : '0';
        return Bits;
    }
    // Makes a struct whose members all have the property type T, and an owner with one member
    // Value of that struct. The struct is linked before the owner gets its member.
    template<class T>
    UStructProperty* NewStructProperty(const TCHAR* StructName, std::initializer_list<const TCHAR*> Members)
    {
        UStruct* Struct = NewStruct(StructName);
        for (const TCHAR* Member : Members)
            Add<T>(Struct, Member);
        return AddStruct(NewStruct(*(FString(StructName) + TEXT("Owner"))), TEXT("Value"),
                         LinkStruct(Struct));
    }

    UTestPackageMap* Map = new (Package, TEXT("Map")) UTestPackageMap;
};

// A vector sends a 4-bit size n, then each component in n + 2 bits, rounded and with 2^(n+1)
// added. For (3, -3, 0.4) n is 1 and the added number is 4, so 7, 1 and 4 are sent. For zeros n is
// 0, and each component is sent as 2.
TEST_F(FNetValuesTest, VectorsRotatorsAndPlanesHaveCompactForms)
{
    UProperty* Vector = NewStructProperty<UFloatProperty>(TEXT("Vector"), {TEXT("X"), TEXT("Y"), TEXT("Z")});
    FVector V(0, 0, 0), GotV(9, 9, 9);
    EXPECT_EQ(Send(Vector, &V, &GotV), "0000"
                                       "01"
                                       "01"
                                       "01");
    EXPECT_EQ(GotV, V);
    V = FVector(3, -3, 0.4f);
    EXPECT_EQ(Send(Vector, &V, &GotV), "1000"
                                       "111"
                                       "100"
                                       "001");
    EXPECT_EQ(GotV, FVector(3, -3, 0));
    // The largest size is 15, so each component takes 17 bits. 2.5 lies halfway and goes to the
    // even 2.
    V = FVector(65535, -65535, 2.5f);
    EXPECT_EQ(Send(Vector, &V, &GotV).size(), 4u + 3 * 17);
    EXPECT_EQ(GotV, FVector(65535, -65535, 2));

    UProperty* Rotator =
        NewStructProperty<UIntProperty>(TEXT("Rotator"), {TEXT("Pitch"), TEXT("Yaw"), TEXT("Roll")});
    // Each angle sends one bit that tells whether its high byte follows. 0x1234 sends 1 and then
    // 0x12, lowest bit first. The high byte of 0x80 is 0, so that angle arrives as 0.
    FRotator R(0, 0x1234, 0x80), GotR(1, 1, 1);
    EXPECT_EQ(Send(Rotator, &R, &GotR), "0"
                                        "101001000"
                                        "0");
    EXPECT_TRUE(GotR == FRotator(0, 0x1200, 0));

    UProperty* Plane =
        NewStructProperty<UFloatProperty>(TEXT("Plane"), {TEXT("X"), TEXT("Y"), TEXT("Z"), TEXT("W")});
    // Four components of 16 bits make 64. Halves go to the even number, so 1.5 and 2.5 both become
    // 2. 40000 doesn't fit into a signed 16-bit number and arrives as 40000 - 65536 = -25536.
    FPlane P(1.5f, 2.5f, -1.5f, 40000), GotP;
    EXPECT_EQ(Send(Plane, &P, &GotP).size(), 64u);
    EXPECT_TRUE(GotP == FPlane(2, 2, -2, -25536));
}

TEST_F(FNetValuesTest, BytesTakeTheBitsThatTheirEnumerationNeeds)
{
    UStruct* Struct = NewStruct(TEXT("Struct"));
    UByteProperty* Property = Add<UByteProperty>(Struct, TEXT("Byte"));
    // Always 5 (binary 101) is sent. Three names need 2 bits, which leave 01 = 1; six names need 3
    // bits, which keep 5. Without an enumeration, or with 300 names, the whole byte is sent.
    const struct
    {
        INT Names;
        size_t Bits;
        BYTE Received;
    } Cases[] = {{0, 8, 5}, {2, 1, 1}, {3, 2, 1}, {4, 2, 1}, {6, 3, 5}, {300, 8, 5}};
    for (const auto& Case : Cases)
    {
        // A case with no names stands for a byte without an enumeration, not for an empty one.
        Property->Enum = Case.Names ? new (Struct) UEnum(nullptr) : nullptr;
        for (INT i = 0; i < Case.Names; i++)
            Property->Enum->Names.AddItem(NAME_Vector);
        // Received starts with all bits set, so the test also shows that the bits which weren't
        // sent are cleared.
        BYTE Sent = 5, Received = 0xFF;
        EXPECT_EQ(Send(Property, &Sent, &Received).size(), Case.Bits);
        EXPECT_EQ(Received, Case.Received);
    }
}

TEST_F(FNetValuesTest, AClassArrivesOnlyWhereItFits)
{
    UClassProperty* Property = Add<UClassProperty>(NewStruct(TEXT("Struct")), TEXT("Class"));
    // Struct is a subclass of Field and passes; TextBuffer isn't and arrives as null.
    Property->MetaClass = UField::StaticClass();
    for (UObject* Sent : {UStruct::StaticClass(), UTextBuffer::StaticClass()})
    {
        // Starts as a real object, so that a null must really have been written.
        UObject* Received = Package;
        Send(Property, &Sent, &Received);
        EXPECT_EQ(Received, Sent == UStruct::StaticClass() ? Sent : nullptr);
    }
    UObject *Sent = Package, *Received = Package;
    Send(Property, &Sent, &Received);
    EXPECT_EQ(Received, nullptr) << "no class at all";
}

TEST_F(FNetValuesTest, OtherStructsSendTheMembersThatBothEndsKnow)
{
    UStruct* Struct = NewStruct(TEXT("Struct"));
    Add<UBoolProperty>(Struct, TEXT("bFirst"));
    UBoolProperty* Second = Add<UBoolProperty>(Struct, TEXT("bSecond"));
    Add<UIntProperty>(Struct, TEXT("Unknown"));
    UObjectProperty* Object = Add<UObjectProperty>(Struct, TEXT("Object"));
    Object->PropertyClass = UPackage::StaticClass();
    AddArray<UIntProperty>(Struct, TEXT("Array"));
    LinkStruct(Struct);
    UProperty* Property = AddStruct(NewStruct(TEXT("Owner")), TEXT("Value"), Struct);
    // The map now has no index for this member. The sender must leave it out, and the receiver
    // must leave it out too, or the bits after it would be misread.
    Map->Stranger = FindField(Struct, TEXT("Unknown"));

    FBlock Sent(Struct), Received(Struct);
    Sent.At<DWORD>(TEXT("bSecond")) = Second->BitMask;
    Sent.At<INT>(TEXT("Unknown")) = 5;
    Sent.At<UObject*>(TEXT("Object")) = Package;
    // The first boolean's bit is set here but arrives as 0, and the second one arrives as 1. The
    // upper bits belong to no member and must survive: 0xF1 becomes 0xF2.
    Received.At<DWORD>(TEXT("bSecond")) = 0xF1;
    // One bit for each boolean and 12 for the object. Neither the unknown member nor the array
    // adds a bit.
    EXPECT_EQ(Send(Property, Sent.Data.GetData(), Received.Data.GetData()).size(), 1u + 1 + 12);
    EXPECT_EQ(Received.At<DWORD>(TEXT("bSecond")), 0xF0 | Second->BitMask);
    EXPECT_EQ(Received.At<INT>(TEXT("Unknown")), 0);
    EXPECT_EQ(Received.At<UObject*>(TEXT("Object")), Package);

    // The map itself is an object but not a package, so SerializeObject returns false, and the
    // property must pass that on to its caller.
    FBitWriter Writer(64);
    UObject* Value = Map;
    EXPECT_FALSE(Object->NetSerializeItem(Writer, Map, &Value)) << "the map's answer";
}
