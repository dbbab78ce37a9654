// Packages and their code modules, and how script classes and functions are bound to native code.

#include "Core.h"

// Connects packages to code modules and script declarations to native code. Creating a package
// tries to load the module that has the package's name, and the handle kept from this is what
// GetDllExport searches. Classes look there for their native class variable, and native functions
// without a fixed index look there for their function pointer. Functions with an index take their
// pointer from GNatives instead.
UPackage::UPackage()
{
    guard(UPackage::UPackage);
    BindPackage(this);
    unguard;
}

// Destroys the package, but doesn't unload its code module, as the module's classes are registered until the
// process ends.
void UPackage::Destroy()
{
    guard(UPackage::Destroy);
    if (DllHandle)
        GLog->Logf(TEXT("Unbound to %s%s"), GetName(), DLLEXT);
    UObject::Destroy();
    unguard;
}

// ---- Code modules ------------------------------------------------------------------------------------------

void UObject::BindPackage(UPackage* Package)
{
    guard(UPackage::BindPackage);
    // Only outermost packages are bound to a module, never the groups nested in them.
    if (Package->DllHandle || Package->GetOuter() || Package->AttemptedBind)
        return;
    // Set before the load, so that a package for which no module is found isn't tried again.
    Package->AttemptedBind = 1;
    GObjNoRegister = 0;
    Package->DllHandle = appGetDllHandle(Package->GetName());
    GObjNoRegister = 1;
    if (Package->DllHandle)
    {
        GLog->Logf(TEXT("Bound to %s%s"), Package->GetName(), DLLEXT);
        ProcessRegistrants();
    }
    unguard;
}

void* UPackage::GetDllExport(const TCHAR* ExportName, UBOOL Checked)
{
    guard(UPackage::GetDllExport);
    // With -nobind on the command line, a checked lookup also returns null for a missing module or
    // export, instead of reporting an error.
    Checked = Checked && !ParseParam(appCmdLine(), TEXT("nobind"));
    if (!DllHandle)
    {
        if (Checked)
            GError->Logf(LocalizeError("NotDll", TEXT("Core")), GetName(), ExportName);
        return nullptr;
    }
    void* Result = appGetDllExport(DllHandle, ExportName);
    if (Result)
        GNull->Logf(NAME_DevBind, TEXT("Found %s in %s%s"), ExportName, GetName(), DLLEXT);
    else if (Checked)
        GError->Logf(LocalizeError("NotInDll", TEXT("Core")), ExportName, GetName());
    return Result;
    unguard;
}

// ---- Binding classes and functions -------------------------------------------------------------------------

void UField::Bind() {}

void UClass::Bind()
{
    guard(UClass::Bind);
    UStruct::Bind();
    checktext(GIsEditor || GetSuperClass() || this == UObject::StaticClass(),
              "GIsEditor || GetSuperClass() || this==UObject::StaticClass()");
    if (!ClassConstructor && (GetFlags() & RF_Native))
    {
        TCHAR ExportName[NAME_SIZE + 16];
        appSprintf(ExportName, TEXT("autoclass%s"), GetNameCPP());
        // The export is a variable that holds the class pointer, hence the double indirection. The
        // lookup is unchecked because the editor accepts a missing export and uses the
        // superclass's constructor.
        UClass** ClassPtr = static_cast<UClass**>(GetOuterUPackage()->GetDllExport(ExportName, 0));
        if (ClassPtr)
        {
            checkthat(*ClassPtr);
            checktext(*ClassPtr == this, "*ClassPtr==this");
            ClassConstructor = (*ClassPtr)->ClassConstructor;
        }
        else if (!GIsEditor)
            GError->Logf(TEXT("Can't bind to native class %s"), GetPathName());
    }
    if (!ClassConstructor && GetSuperClass())
    {
        // The superclass must be bound first, or a null constructor could be copied. The recursion
        // climbs until a class has a constructor, which is then handed down level by level.
        GetSuperClass()->Bind();
        ClassConstructor = GetSuperClass()->ClassConstructor;
    }
    checkthat(GIsEditor || ClassConstructor);
    unguardf((TEXT("(%s)"), GetFullName()));
}

void UFunction::Bind()
{
    guard(UFunction::Bind);
    if (!(FunctionFlags & FUNC_Native))
    {
        checktext(iNative == 0, "iNative==0");
        Func = &TNativeFunc<&UObject::ProcessInternal>::Call;
    }
    else if (iNative == 0)
    {
        UClass* Owner = GetOwnerClass();
        TCHAR ExportName[2 * NAME_SIZE + 16];
        // Owner AActor and function Sleep give intAActorexecSleep, for example.
        appSprintf(ExportName, TEXT("int%sexec%s"), Owner->GetNameCPP(), GetName());
        // The export is a variable that holds the function pointer, so it is dereferenced. If the
        // lookup returns null, Func keeps its value.
        if (void* Export = Owner->GetOuterUPackage()->GetDllExport(ExportName, 1))
            Func = *static_cast<FNativeFunc*>(Export);
    }
    else
    {
        // The range has to be checked before iNative is used to index GNatives.
        checktext(iNative < EX_Max, "iNative<EX_Max");
        checktext(GNatives[iNative] != 0, "GNatives[iNative]!=0");
        Func = GNatives[iNative];
        if (GetOwnerClass()->NativeSize) // only classes with native code are trusted to declare natives
            GDeclareNative(iNative, ReturnProperty);
    }
    unguard;
}
