// Classes, functions and states. Tests inheritance and overriding, and how a class that is loaded from a
// package replaces the native class of the same name.

#include "KvPropertyFixture.h"
#include "Script/KvAssembler.h"

class FClassTest : public FPropertyTest
{
};

TEST_F(FClassTest, AClassCanDeriveFromOneThatWasNeverLaidOut)
{
    // Base isn't passed to LinkStruct, so laying out Class can't rely on its parent having been
    // laid out. The offset of 40 shows that Level follows directly on the members of UObject, and
    // the single byte is rounded up to a size of 44.
    UClass* Base = new (Package, TEXT("Base")) UClass(UObject::StaticClass());
    UClass* Class = new (Package, TEXT("Subclass")) UClass(Base);
    UProperty* Level = Add<UByteProperty>(Class, TEXT("Level"));
    LinkStruct(Class);
    EXPECT_EQ(Level->Offset, 40);
    EXPECT_EQ(Class->PropertiesSize, 44);
}

class KV_EXPORT KV_RECORD UNativeFlags : public UObject
{
    KV_OBJECT_CLASS(UNativeFlags, UObject, 0)
public:
    UBOOL First, Second;
    // Describes the C++ members to the property system. The offsets come from the compiler through
    // CPP_PROPERTY, so laying out the class must not assign others.
    void StaticConstructor()
    {
        new (GetClass(), TEXT("First"), RF_Public) UBoolProperty(CPP_PROPERTY(First), TEXT(""), PROP_Config);
        new (GetClass(), TEXT("Second"), RF_Public)
            UBoolProperty(CPP_PROPERTY(Second), TEXT(""), PROP_Config);
    }
};
KV_IMPLEMENT_CLASS(UNativeFlags)

TEST_F(FClassTest, NativePropertiesStayWhereTheirMembersAre)
{
    UClass* Class = UNativeFlags::StaticClass();
    // Names are found regardless of case.
    const UBoolProperty* Second = Cast<UBoolProperty>(FindField(Class, TEXT("SECOND")));
    ASSERT_TRUE(Second);
    EXPECT_EQ(Second->Offset, 44);
    EXPECT_EQ(Second->BitMask, 1u) << "each is a word of its own";
    EXPECT_EQ(Class->PropertiesSize, 48);
    EXPECT_EQ(Class->ConfigLink, Second) << "native properties stand in reverse order";
}

// Adds nothing of its own. It shows whether a native subclass follows when its parent is replaced.
class KV_EXPORT KV_RECORD UMoreNativeFlags : public UNativeFlags
{
    KV_OBJECT_CLASS(UMoreNativeFlags, UNativeFlags, 0)
};
KV_IMPLEMENT_CLASS(UMoreNativeFlags)

TEST_F(FClassTest, ALoadedClassTakesThePlaceOfANativeOne)
{
    // An object of this name and outer exists already, so it is constructed anew at the same
    // address. Pointers to the native class therefore stay valid, which the next line makes sure
    // of.
    UClass* Class = ConstructObject<UClass>(UClass::StaticClass(), UNativeFlags::StaticClass()->GetOuter(),
                                            TEXT("NativeFlags"));
    ASSERT_EQ(Class, UNativeFlags::StaticClass());
    Class->SuperField = UObject::StaticClass();
    UProperty* First = Add<UIntProperty>(Class, TEXT("First"));
    UProperty* Second = Add<UIntProperty>(Class, TEXT("Second"), 1, PROP_Config);
    UFunction* Jump = new (Class, TEXT("Jump")) UFunction(nullptr);
    // Second was added last, so the function is hung behind it to become part of the list of
    // children.
    Second->Next = Jump;
    LinkStruct(Class);
    Class->PostLoad();
    UClass* Subclass = UMoreNativeFlags::StaticClass();
    // The subclass wasn't linked here by hand, and yet its lists must start with the new
    // properties instead of the native ones.
    EXPECT_EQ(Subclass->PropertyLink, First);
    EXPECT_EQ(Subclass->ConfigLink, Second);
    EXPECT_EQ((new (Package) UMoreNativeFlags)->FindFunction(TEXT("Jump")), Jump);
}

TEST_F(FClassTest, AStateFindsItsOwnFunctionsBeforeInheritedOnes)
{
    // The lower-case name is deliberate: a class below it still gets the prefix A, as the
    // comparison of names ignores case.
    UClass* Base = new (Package, TEXT("actor")) UClass(UObject::StaticClass());
    UFunction* Inherited = new (Base, TEXT("Jump")) UFunction(nullptr);
    Base->Children = Inherited;
    LinkStruct(Base);
    UClass* Class = new (Package, TEXT("Hero")) UClass(Base);
    UState* State = new (Class, TEXT("Flying")) UState(nullptr);
    UFunction* InState = new (State, TEXT("Jump")) UFunction(nullptr);
    State->Children = InState;
    Class->Children = State;
    LinkStruct(State);
    LinkStruct(Class);
    EXPECT_EQ(appToUtf8(Class->GetNameCPP()), "AHero");

    UObject* Hero = UObject::StaticConstructObject(Class, Package);
    // Hero is in no state yet, so the function in Flying must not be found.
    EXPECT_EQ(Hero->FindFunction(TEXT("Jump")), Inherited);
    EXPECT_EQ(Hero->FindState(TEXT("Flying")), State);
    EXPECT_EQ(Hero->FindState(TEXT("Jump")), nullptr);
    Hero->InitExecution();
    // Set directly, without GotoState, so that nothing but the lookup is tested.
    Hero->GetStateFrame()->StateNode = State;
    EXPECT_EQ(Hero->FindFunction(TEXT("Jump")), InState);
    // The last argument makes the search pass over the current state.
    EXPECT_EQ(Hero->FindFunction(TEXT("Jump"), 1), Inherited);

    // Clears the lowest and the highest of the 64 bits, which belong to Spawned and All. Destroyed
    // keeps its bit, and a name outside the range of probe events isn't subject to the mask.
    Hero->GetStateFrame()->ProbeMask = ~(QWORD(1) << 63 | 1);
    EXPECT_FALSE(Hero->IsProbing(NAME_Spawned));
    EXPECT_TRUE(Hero->IsProbing(NAME_Destroyed));
    EXPECT_FALSE(Hero->IsProbing(NAME_All));
    EXPECT_TRUE(Hero->IsProbing(NAME_ConnectFailure)) << "no probe event";

    EXPECT_EQ(Hero->FindFunctionChecked(TEXT("Missing")), nullptr) << "scripting is off";
    // A missing function is fatal only while scripts can run; before that, the caller gets a null
    // pointer.
    GIsScriptable = 1;
    EXPECT_EQ(Fatal([&] { Hero->FindFunctionChecked(TEXT("Missing")); }),
              "Failed to find function Missing in Hero TestPackage.Hero0");
}

TEST_F(FClassTest, AFunctionKnowsItsParameterBlock)
{
    UClass* Class = new (Package, TEXT("Owner")) UClass(UObject::StaticClass());
    UFunction* Function = new (Class, TEXT("Add"), RF_Public) UFunction(nullptr);
    Add<UBoolProperty>(Function, TEXT("bA"), 1, PROP_Parm);
    UBoolProperty* Second = Add<UBoolProperty>(Function, TEXT("bB"), 1, PROP_Parm);
    UProperty* Return = Add<UByteProperty>(Function, TEXT("ReturnValue"), 1, PROP_Parm | PROP_ReturnParm);
    Add<UStrProperty>(Function, TEXT("Local"));
    LinkStruct(Function);
    // Needs the offsets that LinkStruct has assigned, so it comes second.
    Function->LinkParameters();
    // Parameters of type bool aren't packed into one word: bA is at 0 and bB at 4.
    EXPECT_EQ(Second->Offset, 4);
    EXPECT_EQ(Second->BitMask, 1u);
    EXPECT_EQ(Function->NumParms, 3);
    // The block ends right after the returned byte, at 8 + 1, and isn't rounded up. The local
    // string isn't part of it: it starts at the next multiple of 4, which is 12, and takes the
    // whole to 24.
    EXPECT_EQ(Function->ParmsSize, 9);
    EXPECT_EQ(Function->ReturnValueOffset, 8);
    EXPECT_EQ(Function->GetReturnProperty(), Return);
    EXPECT_EQ(Function->PropertiesSize, 24);

    // 0x4000 numbers of 4 bytes take 65536 bytes, one more than fits into 16 bits.
    Add<UIntProperty>(Function, TEXT("Numbers"), 0x4000, PROP_Parm);
    // Leaves the earlier parameters out of the list, so the array alone exceeds the limit.
    Function->Children = FindField(Function, TEXT("Numbers"));
    LinkStruct(Function);
    EXPECT_THROW(Function->LinkParameters(), const TCHAR*) << "larger than a function can tell";
}

TEST_F(FClassTest, AClassKnowsWhenAnotherHasChanged)
{
    UClass* Base = new (Package, TEXT("Base")) UClass(UObject::StaticClass());
    UClass* Used = new (Package, TEXT("Used")) UClass(Base);
    UClass* User = new (Package, TEXT("User")) UClass(UObject::StaticClass());
    Base->ScriptText = new (Base, TEXT("ScriptText")) UTextBuffer(TEXT("class Base;"));
    EXPECT_NE(Used->GetClassCRC(), 0u);

    User->AddDependency(Used, 0);
    // A second dependency on the same class doesn't add an entry but makes the existing one deep.
    User->AddDependency(Used, 1);
    ASSERT_EQ(User->Dependencies.Num(), 1);
    EXPECT_TRUE(User->Dependencies(0).Deep);
    EXPECT_TRUE(User->Dependencies(0).IsUpToDate());
    // The change is made in the parent of the class that User depends on. The deep dependency has
    // to notice it through Used, whose own text is the same as before.
    Base->ScriptText->Text = TEXT("class Base; var int A;");
    // The checksum is kept once it is computed, so it is cleared here to be taken from the new
    // text.
    Base->ScriptTextCrc = 0;
    EXPECT_FALSE(User->Dependencies(0).IsUpToDate());
}

class KV_EXPORT KV_RECORD UMeasuringCommandlet : public UCommandlet
{
    KV_OBJECT_CLASS(UMeasuringCommandlet, UCommandlet, 0)
public:
    INT Main(const TCHAR* Parms) override { return appStrlen(Parms); }
};
KV_IMPLEMENT_CLASS(UMeasuringCommandlet)

TEST_F(FClassTest, ACommandletIsReachedThroughItsScriptEvent)
{
    // Declares the event in script, where eventMain looks for it. The native flag leads the call
    // back to the C++ method Main.
    FFunctionBuilder(UCommandlet::StaticClass(), TEXT("native int Main(string Parms)")).Finish();
    FArchive Ar;
    // The subclass was linked before the function existed and has to be linked again.
    UMeasuringCommandlet::StaticClass()->Link(Ar, 0);
    UCommandlet* Commandlet = new (Package) UMeasuringCommandlet;
    GIsScriptable = 1;
    // The length of the text shows that both the parameter and the result got through.
    EXPECT_EQ(Commandlet->eventMain(TEXT("a b c")), 5);

    UClass* Idle = DeclareClass(Package, TEXT("Idle"), UCommandlet::StaticClass());
    UCommandlet* WithoutMain = ConstructObject<UCommandlet>(Idle, Package);
    // Idle doesn't override Main, so the call ends in a fatal error that names the class of the
    // object.
    EXPECT_EQ(Fatal([&] { WithoutMain->Main(TEXT("")); }),
              "Failed to find function Main in Idle TestPackage.Idle0");
}
