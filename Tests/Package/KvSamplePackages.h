/*
 * Builds two packages in memory and saves both, so that a test can load them again. Types holds
 * the class Thing, with its enum, constant and struct, and the object Far. World holds First, and
 * Second inside a group, and refers to Types through their class and First's values. The class is
 * finished before its default object and its instances are touched.
 */
#pragma once

#include "KvPackageFixture.h"

// A class with a value of every kind, and two packages whose objects refer to each other.
class FSamplePackagesTest : public FPackageTest
{
protected:
    // Laid over the memory of a Pair value by At, so its members must match the properties Number
    // and Text in type and order.
    struct FPair
    {
        INT Number;
        FString Text;
    };

    void MakePackages()
    {
        UPackage* Types = NewPackage(TEXT("Types"));
        UClass* Thing = NewClass(Types, TEXT("Thing"));
        UEnum* Colors = new (Thing, TEXT("Colors"), RF_Public) UEnum(nullptr);
        for (const TCHAR* Color : {TEXT("Red"), TEXT("Green"), TEXT("Blue")})
            Colors->Names.AddItem(Color);
        Append(Thing, Colors);
        Append(Thing, new (Thing, TEXT("Limit"), RF_Public) UConst(nullptr, TEXT("42")));
        UStruct* Pair = new (Thing, TEXT("Pair"), RF_Public) UStruct(nullptr);
        Add<UIntProperty>(Pair, TEXT("Number"));
        Add<UStrProperty>(Pair, TEXT("Text"));
        Append(Thing, Linked(Pair));

        Add<UByteProperty>(Thing, TEXT("Color"))->Enum = Colors;
        // 300 elements, so the last index, 299, doesn't fit in a byte.
        Add<UIntProperty>(Thing, TEXT("Numbers"), 300);
        Add<UBoolProperty>(Thing, TEXT("bFirst"));
        Add<UBoolProperty>(Thing, TEXT("bSecond"));
        Add<UFloatProperty>(Thing, TEXT("Ratio"));
        Add<UObjectProperty>(Thing, TEXT("Friend"))->PropertyClass = UObject::StaticClass();
        UClassProperty* Kind = Add<UClassProperty>(Thing, TEXT("Kind"));
        Kind->PropertyClass = UClass::StaticClass();
        Kind->MetaClass = UObject::StaticClass();
        Add<UNameProperty>(Thing, TEXT("Label"));
        Add<UStrProperty>(Thing, TEXT("Words"));
        AddStruct(Thing, TEXT("Pairs"), Pair, 2);
        AddArray<UStrProperty>(Thing, TEXT("Lines"));
        UFixedArrayProperty* Fixed = Add<UFixedArrayProperty>(Thing, TEXT("Fixed"));
        Fixed->AddCppProperty(new (Fixed, TEXT("Inner")) UFloatProperty, 3);
        UMapProperty* Map = Add<UMapProperty>(Thing, TEXT("Map"));
        Map->Key = new (Map, TEXT("Key")) UIntProperty;
        Map->Value = new (Map, TEXT("Value")) UStrProperty;
        Finish(Thing);
        reinterpret_cast<FString&>(At<FStringNoInit>(Thing->GetDefaultObject(), TEXT("Words"))) =
            TEXT("default");

        UPackage* World = NewPackage(TEXT("World"));
        UPackage* Group = new (World, TEXT("Group"), RF_Public) UPackage;
        UObject* First = NewObject(Thing, World, TEXT("First"));
        UObject* Second = NewObject(Thing, Group, TEXT("Second"));
        UObject* Far = NewObject(Thing, Types, TEXT("Far"));
        At<BYTE>(First, TEXT("Color")) = 2;
        At<INT>(First, TEXT("Numbers"), 0) = -1;
        At<INT>(First, TEXT("Numbers"), 299) = 299;
        // Neighbouring bools share a DWORD: bFirst is bit 0 and bSecond bit 1, so 2 sets only
        // bSecond.
        At<DWORD>(First, TEXT("bSecond")) = 2;
        At<FLOAT>(First, TEXT("Ratio")) = 0.1f;
        At<UObject*>(First, TEXT("Friend")) = Far;
        At<UObject*>(First, TEXT("Kind")) = Thing;
        At<FName>(First, TEXT("Label")) = TEXT("Some label");
        // U+00F6 would fit in one byte, but U+0416 doesn't, so the text needs wide characters.
        At<FString>(First, TEXT("Words")) = TEXT("W\u00F6rter \u0416");
        // Only the second pair is set; the first one keeps its initial value.
        At<FPair>(First, TEXT("Pairs"), 1) = {7, TEXT("seven")};
        At<TArray<FString>>(First, TEXT("Lines")).AddItem(TEXT("one"));
        // An empty string in the middle must keep its place, or "three" would move to index 1.
        At<TArray<FString>>(First, TEXT("Lines")).AddItem(TEXT(""));
        At<TArray<FString>>(First, TEXT("Lines")).AddItem(TEXT("three"));
        // The three floats lie in the object itself, so index 2, the last, is reached from the
        // first one's address.
        reinterpret_cast<FLOAT*>(&At<FLOAT>(First, TEXT("Fixed")))[2] = 2.5f;
        At<UObject*>(Second, TEXT("Friend")) = First;
        EXPECT_TRUE(Save(Types));
        EXPECT_TRUE(Save(World));
    }
};
