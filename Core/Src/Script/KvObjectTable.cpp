// The member table of class Object: types, constants and functions that every script can use.

#include "Script/KvClassTable.h"
#include "Core.h"

#define KV_STRUCT(TStruct, Super, Members)                                                                   \
    {                                                                                                        \
        FClassRow::Struct, &TEXT(#TStruct)[1], TEXT(Members), Super, sizeof(TStruct)                         \
    }

// The members of class UObject. Script can see an object's outer, flags, name and class. The others belong to
// the object system.
struct FObjectHeader
{
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Winvalid-offsetof"
#define KV_HEADER(Type, Name)                                                                                \
    {                                                                                                        \
        FClassRow::Member, TEXT(#Name), TEXT(#Type), TEXT("native const"), offsetof(UObject, Name), 4        \
    }
    static constexpr FClassRow Rows[] = {
        {FClassRow::Member, TEXT("Internal"), TEXT("INT"), TEXT("native const"), 0, 24, 6},
        KV_HEADER(UObject*, Outer),
        KV_HEADER(DWORD, ObjectFlags),
        KV_HEADER(FName, Name),
        KV_HEADER(UClass*, Class),

        {FClassRow::Const, TEXT("MaxInt"), TEXT("0x7FFFFFFF")},
        {FClassRow::Const, TEXT("Pi"), TEXT("3.1415926535897932")},
        {FClassRow::Enum, TEXT("ESheerAxis"), GetNames(ESheerAxis())},
        KV_STRUCT(FGuid, nullptr, "int A, int B, int C, int D"),
        KV_STRUCT(FVector, nullptr, "edit float X, edit float Y, edit float Z"),
        KV_STRUCT(FPlane, TEXT("Vector"), "edit float W"),
        KV_STRUCT(FSphere, TEXT("Plane"), ""),
        KV_STRUCT(FRotator, nullptr, "edit int Pitch, edit int Yaw, edit int Roll"),
        KV_STRUCT(FCoords, nullptr,
                  "edit Vector Origin, edit Vector XAxis, edit Vector YAxis, edit Vector ZAxis"),
        KV_STRUCT(FBox, nullptr, "Vector Min, Vector Max, byte IsValid"),
        KV_STRUCT(FScale, nullptr, "edit Vector Scale, edit float SheerRate, edit ESheerAxis SheerAxis"),
        {FClassRow::Struct, TEXT("Color"), TEXT("edit byte R, edit byte G, edit byte B, edit byte A"),
         nullptr, 4},

// KvObjectNatives.h lists bytecode tokens and functions. Only the functions are declared to script, so this
// macro leaves out the tokens.
#define KV_TOKEN(Number, Name, Declaration)
#define KV_NATIVE(Number, Name, Declaration)                                                                 \
    {FClassRow::Function, TEXT(#Name), TEXT(Declaration), TEXT(""), Number},
#include "Script/KvObjectNatives.h"
#undef KV_NATIVE
        {FClassRow::Event, TEXT("BeginState"), TEXT("void()")},
        {FClassRow::Event, TEXT("EndState"), TEXT("void()")},
        {}};
#pragma GCC diagnostic pop
};
static const FClassTable ObjectTable(&UObject::PrivateStaticClass, FObjectHeader::Rows);
