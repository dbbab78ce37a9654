/*
 * Builds two packages in memory and saves both, as material for tests that need varied content.
 * MakePackages declares the class Thing in the package Types, gives it an enum, a constant, a
 * struct and its properties, and then has AddCode add functions, a state and replication
 * conditions. After that it creates objects of the class in both packages and fills them with
 * values. The properties must be complete before Finish, and the class must be finished before
 * values are written through Field.
 */
#pragma once

#include "KvPackageFixture.h"

// Two packages whose objects refer to each other, and a class with a property of each type.
class FSamplePackagesTest : public FPackageTest
{
protected:
    // Has the same members in the same order as the script struct Pair, so that Field can access
    // an element of Pairs as an FPair.
    struct FPair
    {
        INT Number;
        FString Text;
    };

    // Adds functions that use most of the bytecode's instructions.
    static void AddCode(UClass* Thing)
    {
        using namespace KvCode;
        FFunctionBuilder Measure(Thing, TEXT("int Measure(int Limit, out string Result)"));
        Measure.Local(TEXT("int i"));
        // The local variable i has to be declared before this line, which looks it up by name.
        const FCode i = Measure(TEXT("i")), Limit = Measure(TEXT("Limit")), Friend = Measure(TEXT("Friend"));
        const FCode IsSmall = Native(150, {i, Limit}); // the expression i < Limit
        Measure.Finish(
            While(And(IsSmall, Or(Measure(TEXT("bFirst")), Native(119, {Friend, Object(nullptr)}))),
                  Let(i, Native(146, {i, Int(1)})) +
                      Switch(Measure(TEXT("Color")),
                             {{Byte(0), Let(Measure(TEXT("Words")), Str(TEXT("red")))},
                              {Byte(1), Let(Measure(TEXT("Result")), Str(TEXT("\u0416")))}},
                             Let(Element(Measure(TEXT("Numbers")), i), Int(1000)))) +
            If(In(CastTo(Thing, Friend), Measure(TEXT("bSecond"))),
               In(CastTo(Thing, Friend), Call(TEXT("Measure"), {Int(7), Nothing()}, sizeof(INT)))) +
            Let(Measure(TEXT("Label")), Name(TEXT("Done"))) + Return(i));

        UState* Flying = DeclareState(Thing, TEXT("Flying"), STATE_Auto);
        FFunctionBuilder(Flying, TEXT("void Land()")).Finish(Return());
        // The code jumps from Again back to Again, so it doesn't get as far as Stop.
        FinishState(Flying, Label(FName(TEXT("Begin"))) + Call(TEXT("Land"), {}) +
                                Label(FName(TEXT("Again"))) + GotoLabel(Name(TEXT("Again"))) + Stop());

        DeclareReplication(Thing, Measure(TEXT("bFirst")), {TEXT("Ratio")});
        DeclareReplication(Thing, Measure(TEXT("bSecond")), {TEXT("Color")});
    }

    void MakePackages()
    {
        UPackage* Types = NewPackage(TEXT("Types"));
        UClass* Thing = DeclareClass(Types, TEXT("Thing"), UObject::StaticClass());
        UEnum* Colors = new (Thing, TEXT("Colors"), RF_Public) UEnum(nullptr);
        for (const TCHAR* Color : {TEXT("Red"), TEXT("Green"), TEXT("Blue")})
            Colors->Names.AddItem(Color);
        Append(Thing, Colors);
        Append(Thing, new (Thing, TEXT("Limit"), RF_Public) UConst(nullptr, TEXT("42")));
        DeclareStruct(Thing, TEXT("Pair"), TEXT("int Number, string Text"));
        // Some of these declarations name Colors or Pair as their type, so both were added to the
        // class before.
        for (const TCHAR* Property :
             {TEXT("Colors Color"), TEXT("int Numbers[300]"), TEXT("bool bFirst"), TEXT("bool bSecond"),
              TEXT("float Ratio"), TEXT("object Friend"), TEXT("class<Object> Kind"), TEXT("name Label"),
              TEXT("string Words"), TEXT("Pair Pairs[2]"), TEXT("array<string> Lines")})
            DeclareProperty(Thing, Property);
        UFixedArrayProperty* Fixed = Add<UFixedArrayProperty>(Thing, TEXT("Fixed"));
        Fixed->AddCppProperty(new (Fixed, TEXT("Inner")) UFloatProperty, 3);
        UMapProperty* Map = Add<UMapProperty>(Thing, TEXT("Map"));
        Map->Key = new (Map, TEXT("Key")) UIntProperty;
        Map->Value = new (Map, TEXT("Value")) UStrProperty;
        Finish(Thing);
        Field<FString>(Thing->GetDefaultObject(), TEXT("Words")) = TEXT("default");
        AddCode(Thing);

        UPackage* World = NewPackage(TEXT("World"));
        UPackage* Group = new (World, TEXT("Group"), RF_Public) UPackage;
        UObject* First = NewObject(Thing, World, TEXT("First"));
        UObject* Second = NewObject(Thing, Group, TEXT("Second"));
        UObject* Far = NewObject(Thing, Types, TEXT("Far"));
        Field<BYTE>(First, TEXT("Color")) = 2;
        Field<INT>(First, TEXT("Numbers"), 0) = -1;
        // 299 is the last of 300 elements, and an index that doesn't fit in one byte.
        Field<INT>(First, TEXT("Numbers"), 299) = 299;
        // Consecutive booleans share one DWORD. bSecond is the second of them, so its bit is 2,
        // and bFirst with bit 1 stays false.
        Field<DWORD>(First, TEXT("bSecond")) = 2;
        Field<FLOAT>(First, TEXT("Ratio")) = 0.1f;
        Field<UObject*>(First, TEXT("Friend")) = Far;
        Field<UObject*>(First, TEXT("Kind")) = Thing;
        Field<FName>(First, TEXT("Label")) = TEXT("Some label");
        Field<FString>(First, TEXT("Words")) = TEXT("W\u00F6rter \u0416");
        Field<FPair>(First, TEXT("Pairs"), 1) = {7, TEXT("seven")};
        Field<TArray<FString>>(First, TEXT("Lines")).AddItem(TEXT("one"));
        Field<TArray<FString>>(First, TEXT("Lines")).AddItem(TEXT(""));
        Field<TArray<FString>>(First, TEXT("Lines")).AddItem(TEXT("three"));
        // Field gives the first float of the fixed array, and index 2 is the last of its three
        // elements.
        reinterpret_cast<FLOAT*>(&Field<FLOAT>(First, TEXT("Fixed")))[2] = 2.5f;
        // First refers to an object in Types, and Second in the nested Group refers to First, so
        // there are references both across packages and within one.
        Field<UObject*>(Second, TEXT("Friend")) = First;
        EXPECT_TRUE(Save(Types));
        EXPECT_TRUE(Save(World));
    }
};
