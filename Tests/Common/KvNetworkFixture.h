#pragma once
// Two packages with replicated classes, and a package map that numbers these classes. Package Game builds on
// package Base.

#include "KvPackageFixture.h"
#include "Package/KvCoreNet.h"
#include "Script/KvAssembler.h"

class FNetworkTest : public FPackageTest
{
protected:
    FNetworkTest()
    {
        RunInChildProcess([&] { MakePackages(); });
        GIsEditor = 0;
        Hero = LoadObject<UClass>(nullptr, TEXT("Game.Hero"));
        Pawn = Hero->GetSuperClass();
    }

    static UPackageMap* NewMap() { return ConstructObject<UPackageMap>(UPackageMap::StaticClass()); }
    // Returns a package map with the package of Class and the packages that it imports. For class Hero, these
    // are Game, then Base.
    static UPackageMap* NewMap(UClass* Class)
    {
        UPackageMap* Map = NewMap();
        Map->AddLinker(Class->GetLinker());
        Map->Compute();
        return Map;
    }

    UClass* Hero;
    UClass* Pawn;

private:
    struct FField
    {
        const TCHAR* Declaration;
        // name of the bool variable that decides whether the field is replicated
        const TCHAR* Condition = nullptr;
    };
    void MakeClass(UPackage* InPackage, const TCHAR* Name, UClass* Super, DWORD Flags,
                   std::initializer_list<FField> Fields)
    {
        UClass* Class = DeclareClass(InPackage, Name, Super);
        Class->ClassFlags |= Flags;
        const auto Replicate = [&](const TCHAR* Name, const TCHAR* Condition)
        { DeclareReplication(Class, KvCode::Var(FindField(Class, Condition)), {Name}); };
        for (const FField& Field : Fields)
        {
            const UProperty* Property = DeclareProperty(Class, Field.Declaration);
            if (Field.Condition)
                Replicate(Property->GetName(), Field.Condition);
        }
        FFunctionBuilder(Class, TEXT("void Fire()")).Finish();
        Replicate(TEXT("Fire"), TEXT("bOwned"));
        Finish(Class);
        EXPECT_EQ(Class->ReplicatedFields.Num() + Class->ReplicatedElements.Num(), 0) << "in the editor";
    }
    void MakePackages()
    {
        UPackage* Base = NewPackage(TEXT("Base"));
        MakeClass(Base, TEXT("Pawn"), UObject::StaticClass(), 0,
                  {{TEXT("bool bOwned")},
                   {TEXT("bool bFirst")},
                   {TEXT("int Health"), TEXT("bOwned")},
                   {TEXT("int Armor"), TEXT("bFirst")},
                   {TEXT("int Ammo"), TEXT("bOwned")}});
        UClass* Super = FindObject<UClass>(Base, TEXT("Pawn"));
        UPackage* Game = NewPackage(TEXT("Game"));
        MakeClass(Game, TEXT("Hero"), Super, 0,
                  {{TEXT("bool bMagic")},
                   {TEXT("int Slots[3]"), TEXT("bFirst")},
                   {TEXT("int Mana"), TEXT("bMagic")}});
        MakeClass(Game, TEXT("Monster"), Super, CLASS_NativeReplication,
                  {{TEXT("int Rage"), TEXT("bOwned")}});
        EXPECT_TRUE(Save(Base) && Save(Game));
    }
};
