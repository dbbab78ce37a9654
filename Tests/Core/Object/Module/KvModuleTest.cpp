// Code modules: they are loaded with their package, and provide its native classes and functions.

#include <filesystem>
#include "KvObjectFixture.h"

using testing::Contains;
using testing::HasSubstr;

// Checks that creating a top-level package loads the shared library of the same name, and that its
// classes, objects and native functions can then be used. FindThing searches in any outer and
// returns null as long as the module's class is unknown. The tests also make functions and classes
// of their own and bind them, to see what is found and how a failure is reported.
static UClass* FindThing()
{
    return FindObject<UClass>(ANY_OUTER, TEXT("ModuleThing"));
}

class FModuleTest : public FObjectTest
{
protected:
    // The function is only marked as native here. The caller must call Bind before it uses Func.
    static UFunction* NewNative(UClass* Class, const TCHAR* Name)
    {
        UFunction* Function = new (Class, Name) UFunction(nullptr);
        Function->FunctionFlags = FUNC_Native;
        return Function;
    }
};

TEST_F(FModuleTest, APackageBringsItsClassesAndNativeFunctions)
{
    // Must come before the top-level package is created, since FindThing would find the class
    // afterwards wherever it is.
    UObject::CreatePackage(Package, TEXT("TestModule"));
    EXPECT_EQ(FindThing(), nullptr) << "a group has no module";

    UPackage* Module = UObject::CreatePackage(nullptr, TEXT("TestModule"));
    EXPECT_THAT(Log.Of(NAME_Log), Contains("Bound to TestModule.so"));
    ASSERT_TRUE(FindThing());
    EXPECT_EQ(FindThing()->GetOuter(), Module);
    EXPECT_TRUE(FindObject<UObject>(Module, TEXT("Beacon"))) << "an object in the module's own memory";

    UFunction* GetCount = NewNative(FindThing(), TEXT("GetCount"));
    GetCount->Bind();
    UObject* Thing = UObject::StaticConstructObject(FindThing(), Package);
    FFrame Stack(Thing);
    INT Result = 0;
    GetCount->Func(Thing, Stack, &Result);
    // The value that StaticConstructor of UModuleThing gives to Count.
    EXPECT_EQ(Result, 6);

    // Native functions must be found only in the module itself, not in the libraries that it is linked to.
    EXPECT_THAT(Fatal([&] { NewNative(FindThing(), TEXT("Main"))->Bind(); }), HasSubstr("NotInDll"));
    EXPECT_EQ(Module->GetDllExport(TEXT("intUCommandletexecMain"), 0), nullptr);
}

TEST_F(FModuleTest, TheNameOfAPackageWithAModuleMayContainBlanksAndAnyLetters)
{
    const std::filesystem::path Link = appToHostPath(appBaseDir()) + "Größere Welt.so";
    // create_symlink throws if the link exists already, for instance after a run that was stopped.
    std::filesystem::remove(Link);
    std::filesystem::create_symlink("TestModule.so", Link);
    EXPECT_TRUE(UObject::CreatePackage(nullptr, TEXT("Größere Welt"))->DllHandle);
    std::filesystem::remove(Link);
}

TEST_F(FModuleTest, AScriptClassIsMadeByItsNearestNativeAncestor)
{
    UObject::CreatePackage(nullptr, TEXT("TestModule"));
    UClass* Script = new (Package, TEXT("ScriptThing")) UClass(FindThing());
    EXPECT_EQ(Script->ClassConstructor, FindThing()->ClassConstructor);

    UClass* Lost = ConstructObject<UClass>(UClass::StaticClass(), Package, TEXT("LostThing"), RF_Native);
    // Gives Lost an ancestor that has a constructor. Bind must still fail, because a class with
    // RF_Native needs its own.
    Lost->SuperField = FindThing();
    EXPECT_EQ(Fatal([&] { Lost->Bind(); }), "Can't bind to native class TestPackage.LostThing");
}
