// Class Object: what every script knows.

#include "KvCorePackage.h"
#include "KvMemberRows.h"

// ---- Members -----------------------------------------------------------------------------------------------

// Script sees where an object stands and what it is; the rest of the header is the object system's own.
struct FObjectHeader
{
    static void Declare(UClass* Object)
    {
        TMemberTable<UObject> Members(Object);
        // One array of six INTs stands for the start of the header. Its place is the address of
        // the object itself, so the named members below follow at their native offsets.
        Members.Add(TEXT("INT"), TEXT("Internal"), 6, TEXT("native const"), Members.operator->());
        KV_VAR(UObject*, Outer, "native const")
        KV_VAR(DWORD, ObjectFlags, "native const")
        KV_VAR(FName, Name, "native const")
        KV_VAR(UClass*, Class, "native const")
    }
};

// ---- Types -------------------------------------------------------------------------------------------------

// Declares a struct that native code has too.
template<class T>
static UStruct* Declare(UClass* Object, const TCHAR* Name, std::initializer_list<const TCHAR*> Properties,
                        UStruct* Super = nullptr)
{
    // The size includes what Super contributes, so Properties lists only what the struct adds. The
    // check finds a missing property or one of the wrong size, but not two of equal size in the
    // wrong order.
    UStruct* Struct = DeclareStruct(Object, Name, Properties, Super);
    check(Struct->GetPropertiesSize() == sizeof(T));
    return Struct;
}

// The order matters: a type has to exist before a property names it. Vector therefore precedes
// Coords, Box and Scale, and ESheerAxis precedes Scale.
static void DeclareTypes(UClass* Object)
{
    DeclareConst(Object, TEXT("MaxInt"), TEXT("0x7FFFFFFF"));
    DeclareConst(Object, TEXT("Pi"), TEXT("3.1415926535897932"));

    Declare<FGuid>(Object, TEXT("Guid"), {TEXT("int A"), TEXT("int B"), TEXT("int C"), TEXT("int D")});
    UStruct* Vector = Declare<FVector>(Object, TEXT("Vector"),
                                       {TEXT("edit float X"), TEXT("edit float Y"), TEXT("edit float Z")});
    // Plane inherits X, Y and Z from Vector and adds W; Sphere below adds nothing to Plane, yet
    // its size is still compared with FSphere.
    UStruct* Plane = Declare<FPlane>(Object, TEXT("Plane"), {TEXT("edit float W")}, Vector);
    Declare<FSphere>(Object, TEXT("Sphere"), {}, Plane);
    Declare<FRotator>(Object, TEXT("Rotator"),
                      {TEXT("edit int Pitch"), TEXT("edit int Yaw"), TEXT("edit int Roll")});
    Declare<FCoords>(Object, TEXT("Coords"),
                     {TEXT("edit Vector Origin"), TEXT("edit Vector XAxis"), TEXT("edit Vector YAxis"),
                      TEXT("edit Vector ZAxis")});
    Declare<FBox>(Object, TEXT("Box"), {TEXT("Vector Min"), TEXT("Vector Max"), TEXT("byte IsValid")});
    DeclareEnum(Object, TEXT("ESheerAxis"), GetNames(ESheerAxis()));
    Declare<FScale>(
        Object, TEXT("Scale"),
        {TEXT("edit Vector Scale"), TEXT("edit float SheerRate"), TEXT("edit ESheerAxis SheerAxis")});
    // Calls DeclareStruct directly, so no native size is compared here.
    DeclareStruct(Object, TEXT("Color"),
                  {TEXT("edit byte R"), TEXT("edit byte G"), TEXT("edit byte B"), TEXT("edit byte A")});
}

// ---- Functions ---------------------------------------------------------------------------------------------

static void DeclareFunctions(UClass* Object)
{
// KvObjectNatives.h is a list of rows, and these macros decide what a row does. Here a KV_NATIVE
// row becomes one call of DeclareNative, and a KV_TOKEN row becomes nothing.
#define KV_TOKEN(Number, Name, Declaration) // tokens have no functions
#define KV_NATIVE(Number, Name, Declaration) DeclareNative(Object, Number, TEXT(#Name), TEXT(Declaration));
#include "KvObjectNatives.h"
#undef KV_NATIVE
    // Finish gets no code, so both functions have empty bodies.
    FFunctionBuilder(Object, TEXT("void BeginState()")).Finish();
    FFunctionBuilder(Object, TEXT("void EndState()")).Finish();
}

// Types come before functions, whose declarations may name them.
void DeclareObject()
{
    UClass* Object = UObject::StaticClass();
    FObjectHeader::Declare(Object);
    ExportNativeClass(Object);
    DeclareTypes(Object);
    DeclareFunctions(Object);
}
