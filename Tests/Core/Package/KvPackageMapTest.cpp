// Sending references to objects and names over the network as numbers.

#include <stdexcept>
#include "KvNetworkFixture.h"

using testing::ElementsAre;

// Map is built for Hero's package by its member initializer, so Hero must already exist when the
// base class has been constructed.
class FPackageMapTest : public FNetworkTest
{
protected:
    // Sends a name, and returns the name that arrives. Bits gets the number of bits that were sent.
    std::string Send(FName Name, UBOOL* Result = nullptr, INT* Bits = nullptr)
    {
        FBitWriter Writer(64);
        const UBOOL Sent = Map->SerializeName(Writer, Name);
        // The reader gets the exact number of bits rather than whole bytes, so it has nothing
        // beyond what was sent.
        FBitReader Reader(Writer.GetData(), Writer.GetNumBits());
        // The start value differs from None, so a read that leaves the name alone can't pass for
        // one that delivers None.
        FName Received(TEXT("Nothing"));
        Map->SerializeName(Reader, Received);
        if (Result)
            *Result = Sent;
        if (Bits)
            *Bits = Writer.GetNumBits();
        return appToUtf8(*Received);
    }
    FPackageInfo& InfoOf(UClass* Class)
    {
        // An entry is identified by its package, which for these classes is their direct outer. A
        // missing package throws, because there is no entry to return a reference to.
        for (FPackageInfo& Info : Map->List)
            if (Info.Package == Class->GetOuter())
                return Info;
        throw std::runtime_error("not in the map");
    }

    UPackageMap* Map = NewMap(Hero);
};

TEST_F(FPackageMapTest, NumbersGoThroughThePackagesInOrder)
{
    EXPECT_EQ(Map->List(0).Package, Hero->GetOuter());
    EXPECT_EQ(Map->List.Num(), 3) << "Base and Core are imported";
    EXPECT_TRUE(Map->SupportsPackage(Pawn->GetOuter()));
    EXPECT_FALSE(Map->SupportsPackage(Package));
    // Adding a linker that is already in the map yields the index of its existing entry, here
    // found as a pointer difference.
    EXPECT_EQ(Map->AddLinker(Pawn->GetLinker()), &InfoOf(Pawn) - Map->List.GetData());

    // Number runs on across the packages and doesn't restart. If the first package had 10 exports,
    // export 0 of the second would be number 10.
    INT Number = 0;
    for (const FPackageInfo& Info : Map->List)
        for (INT i = 0; i < Info.Linker->ExportMap.Num(); i++, Number++)
        {
            UObject* Object = Map->IndexToObject(Number, 1);
            ASSERT_TRUE(Object);
            EXPECT_EQ(Object, Info.Linker->ExportMap(i)._Object);
            EXPECT_FALSE(Object->GetFlags() & RF_NeedLoad);
            EXPECT_EQ(Map->ObjectToIndex(Object), Number);
        }
    EXPECT_EQ(Map->GetMaxObjectIndex(), Number);
    // Valid numbers go from 0 to Number - 1, so both neighbours of this range must give null.
    EXPECT_FALSE(Map->IndexToObject(Number, 1) || Map->IndexToObject(-1, 1));
    EXPECT_EQ(Map->ObjectToIndex(Package), -1);
    EXPECT_EQ(Map->ObjectToIndex(nullptr), -1);
}

TEST_F(FPackageMapTest, ObjectsAreLoadedOnlyWhenAskedFor)
{
    ULinkerLoad* Linker = Hero->GetLinker();
    const INT Monster = Linker->FindExportIndex(NAME_Class, NAME_Core, TEXT("Monster"), 0);
    // Hero's package comes first in the map, so its export index is also the object's number. With
    // 0 as second argument nothing is loaded and the result is null; with 1 the class is loaded.
    EXPECT_FALSE(Map->IndexToObject(Monster, 0));
    EXPECT_EQ(appToUtf8(Map->IndexToObject(Monster, 1)->GetFullName()), "Class Game.Monster");
}

TEST_F(FPackageMapTest, NamesTravelAsNumbers)
{
    INT Names = 0, Bits = 0;
    for (const FPackageInfo& Info : Map->List)
        for (const FName& Name : Info.Linker->NameMap)
        {
            EXPECT_EQ(Send(Name), appToUtf8(*Name));
            Names++;
        }
    UBOOL Result = 1;
    EXPECT_EQ(Send(TEXT("Made later"), &Result, &Bits), "None");
    EXPECT_FALSE(Result);
    // Even a name that arrives as None takes no more bits than a known one. With 127 names there
    // are 128 values to tell apart, which need 7 bits.
    EXPECT_LE(Bits, INT(appCeilLogTwo(Names + 1)));

    // A package map contains None in place of each name that this end of the connection doesn't know. Sending
    // the name None must still work.
    FName& Masked = Map->List(0).Linker->NameMap(0);
    // Masked is a reference into the name table, so the name is saved first. It must be None while
    // Compute runs and is put back afterwards.
    const FName Name = Masked;
    Masked = NAME_None;
    Map->Compute();
    Masked = Name;
    EXPECT_EQ(Send(NAME_None, &Result), "None");
    EXPECT_TRUE(Result);
}

TEST_F(FPackageMapTest, OnlyWhatBothEndsHaveIsNumbered)
{
    ULinkerLoad* Linker = Hero->GetLinker();
    const INT Exports = Linker->ExportMap.Num(), Names = Linker->NameMap.Num();
    // Two generations are set up: the first had 3 objects and 6 names, the second has everything.
    // The cases below show that a generation outside 1 to 2 counts as the full file.
    Linker->Summary.Generations.Empty();
    Linker->Summary.Generations.AddItem(FGenerationInfo(3, 6));
    Linker->Summary.Generations.AddItem(FGenerationInfo(Exports, Names));
    const struct
    {
        INT Generation, Objects, Names;
    } Cases[] = {
        {1, 3, 6}, {2, Exports, Names}, {7, Exports, Names}, {0, Exports, Names}, {-5, Exports, Names}};
    for (const auto& Case : Cases)
    {
        Map->List(0).RemoteGeneration = Case.Generation;
        Map->Compute();
        EXPECT_EQ(Map->List(1).ObjectBase, Case.Objects) << Case.Generation;
        EXPECT_EQ(Map->List(1).NameBase, Case.Names) << Case.Generation;
        // Export 3 is the fourth object. Generation 1 numbers just 0 to 2, so there it has no
        // number.
        EXPECT_EQ(Map->ObjectToIndex(Linker->CreateExport(3)), Case.Objects > 3 ? 3 : -1);
    }
}

TEST_F(FPackageMapTest, PackagesMayRefuseAndReadersMayClose)
{
    Pawn->GetLinker()->Summary.PackageFlags |= PKG_NotMapped;
    EXPECT_EQ(NewMap()->AddLinker(Pawn->GetLinker()), -1);
    EXPECT_EQ(NewMap(Hero)->List.Num(), 2);
    Pawn->GetLinker()->Summary.PackageFlags = 0;

    // The numbers are fetched while the reader is open, since Pawn has none once it is closed.
    const INT Number = Map->ObjectToIndex(Pawn), HeroNumber = Map->ObjectToIndex(Hero);
    const FName Ammo(TEXT("Ammo"));
    FPackageInfo* Info = std::ranges::find(Map->List, Pawn->GetOuter(), &FPackageInfo::Package);
    Info->RemoteGeneration = 7;
    UObject::ResetLoaders(Pawn->GetOuter(), 0, 0);
    EXPECT_FALSE(Map->IndexToObject(Number, 1));
    EXPECT_EQ(Map->ObjectToIndex(Pawn), -1);
    EXPECT_EQ(Map->IndexToObject(HeroNumber, 1), Hero);
    EXPECT_EQ(Send(Ammo), "None");
    // Compute needs a linker in each entry and stops the program without one. The comparison ends
    // after 33 characters, just behind the failed condition.
    EXPECT_EQ(Fatal([&] { Map->Compute(); }).substr(0, 33), "Assertion failed: List(i).Linker ");

    UPackageMap* Other = NewMap();
    UObject::BeginLoad();
    ULinkerLoad* Reopened = UObject::GetPackageLinker(Pawn->GetOuter(), nullptr, LOAD_None);
    UObject::EndLoad();
    Map->AddLinker(Hero->GetLinker());
    Map->AddLinker(Reopened);
    // Info still points into the list, which relies on AddLinker refilling the existing entry
    // instead of adding one.
    EXPECT_EQ(Info->RemoteGeneration, 7) << "the other end's file is still the same";
    Other->CopyLinkers(Map);
    EXPECT_EQ(Other->List.Num(), 3);
    Map->Compute();
    EXPECT_EQ(Send(Ammo), "Ammo");
}

TEST_F(FPackageMapTest, KeepsReadersAndClassesFromTheCollector)
{
    Map->AddToRoot();
    const FClassNetCache* Cache = Map->GetClassNetCache(Hero);
    UObject::CollectGarbage(RF_Native);
    // The 0 prevents loading, so Hero is found here only if the rooted map kept it in memory.
    EXPECT_EQ(Map->IndexToObject(Map->ObjectToIndex(Cache->Class), 0), Hero);
    Map->RemoveFromRoot();
    UObject::CollectGarbage(RF_Native);
    // Hero may be a dangling pointer by now, so the class is looked up by name.
    EXPECT_FALSE(FindObject<UClass>(ANY_OUTER, TEXT("Hero")));
}
