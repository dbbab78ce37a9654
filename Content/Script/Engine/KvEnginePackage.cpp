// Package Engine: the native classes, declared by their tables.

#include "../KvScriptPackages.h"
#include "Engine.h"

// Whether a class has a member table of its own, not only that of a base.
template<class T, class TTable, class = void>
constexpr bool HasOwnTable = false;
// The address of an inherited ShowMembers has the type void (Base::*)(TTable&), which differs from
// void (T::*)(TTable&), so a class that only inherits a table stays false. If there is no
// ShowMembers at all, the substitution fails and the general template gives false, too.
template<class T, class TTable>
constexpr bool HasOwnTable<
    T, TTable,
    std::enable_if_t<std::is_same_v<decltype(&T::template ShowMembers<TTable>), void (T::*)(TTable&)>>> =
    true;

// ---- Native classes ----------------------------------------------------------------------------------------

// Lets the rows of a class's table declare what it has.
template<class T>
struct TDeclaration : TMemberTable<T>
{
    // ShowMembers calls this and the methods below, one call per row. The leading INT of a member
    // row isn't needed for a declaration.
    void Member(INT, const TCHAR* Type, const TCHAR* Name, INT Count, const TCHAR* Modifiers,
                const void* Place)
    {
        this->Add(Type, Name, Count, Modifiers, Place);
    }
    void Flag(INT, INT, const TCHAR* Name, const TCHAR* Modifiers) { this->AddFlag(Name, Modifiers); }
    void Native(INT Number, const TCHAR* Name, const TCHAR* Text)
    {
        DeclareNative(T::StaticClass(), Number, Name, Text);
    }
    // Text is the declaration without its name, which goes in before the parenthesis: Name "Foo"
    // and Text "void(int A)" give "void Foo(int A)". Text must therefore contain a "(". The
    // function gets no code.
    void Event(const TCHAR* Name, const TCHAR* Text)
    {
        const FString Declaration(Text);
        const INT Parms = Declaration.InStr(TEXT("("));
        FFunctionBuilder(T::StaticClass(),
                         *(Declaration.Left(Parms) + TEXT(" ") + Name + Declaration.Mid(Parms)))
            .Finish();
    }
};

template<class T>
static void Export()
{
    // Without this test, a class that only inherits a table would run that of its base and declare
    // the same members again.
    if constexpr (HasOwnTable<T, TDeclaration<T>>)
    {
        TDeclaration<T> Declaration;
        // The arrow leads to the T whose members are shown, while the argument is the table that
        // receives the rows.
        Declaration->ShowMembers(Declaration);
    }
    ExportNativeClass(T::StaticClass());
}

// A struct that native code has, too
template<class T>
static void Declare(UClass* Class, const TCHAR* Name, std::initializer_list<const TCHAR*> Members)
{
    // Compares sizes only, so the members must be listed in their native order by hand.
    check(DeclareStruct(Class, Name, Members)->GetPropertiesSize() == sizeof(T));
}

// 255 names; a number without a key has None.
static void DeclareKeys(UClass* Actor)
{
    FString Names[IK_MAX], List;
// Each row of the key list becomes an assignment to the element with its number, so the order of
// the rows doesn't matter. Elements without a row stay empty.
#define KV_KEY(Number, Name) Names[Number] = TEXT("IK_" #Name);
#include "Game/KvInputKeys.h"
    // A name's position in the list is its value, so gaps must be filled or the later keys would
    // shift. If only 1 and 3 had keys A and B, the list would start with None, IK_A, None, IK_B.
    for (const FString& Name : Names)
        List += FString(TEXT(", ")) + (Name ? *Name : TEXT("None"));
    // Each name was added with a comma and a blank before it; Mid(2) drops the first pair.
    DeclareEnum(Actor, TEXT("EInputKey"), *List.Mid(2));
}

// What the members of the classes need
static void DeclareTypes(UClass* Actor)
{
    DeclareEnum(Actor, TEXT("EPhysics"), GetNames(EPhysics()));
    DeclareEnum(Actor, TEXT("ENetRole"), GetNames(ENetRole()));
    DeclareEnum(Actor, TEXT("EDrawType"), GetNames(EDrawType()));
    DeclareEnum(Actor, TEXT("ERenderStyle"), GetNames(ERenderStyle()));
    DeclareEnum(Actor, TEXT("ECollisionShape"), GetNames(ECollisionShape()));
    DeclareEnum(Actor, TEXT("ENetMode"), GetNames(ENetMode()));
    DeclareEnum(Actor, TEXT("EGlide"), GetNames(EGlide()));
    DeclareEnum(Actor, TEXT("ELightType"), GetNames(ELightType()));
    DeclareEnum(Actor, TEXT("ESoundOcclusion"), GetNames(ESoundOcclusion()));
    DeclareKeys(Actor);
    // This enum belongs to UBitmap, not to Actor like those above.
    DeclareEnum(UBitmap::StaticClass(), TEXT("ETextureFormat"), GetNames(ETextureFormat()));
    Declare<FPointRegion>(Actor, TEXT("PointRegion"),
                          {TEXT("ZoneInfo Zone"), TEXT("int iLeaf"), TEXT("byte ZoneNumber")});
    UClass* Particles = AParticleFX::StaticClass();
    Declare<FRandRange>(Particles, TEXT("RandRange"), {TEXT("edit float Base"), TEXT("edit float Rand")});
    Declare<FColorRange>(Particles, TEXT("ColorRange"), {TEXT("edit Color Base"), TEXT("edit Color Rand")});
    // Vector and Color are structs of class Object, so package Core must be there before this
    // runs.
    Declare<FParticleState>(Particles, TEXT("ParticleState"),
                            {TEXT("Vector Location"), TEXT("Vector Velocity"), TEXT("float Lifetime"),
                             TEXT("float Alpha"), TEXT("Color Color"), TEXT("float Width"),
                             TEXT("float Height"), TEXT("float Delay"), TEXT("float SpinRate")});
}

// Every native class that script knows, a base before what derives from it
template<class... T>
static void ExportAll()
{
    (Export<T>(), ...);
}

// Enums and structs come first, because the rows of the member tables may name them as types.
void DeclareEngine(UPackage* Package)
{
    DeclareTypes(AActor::StaticClass());
    // The fold over the comma operator exports from left to right, so this list is the order of
    // declaration. A new class goes somewhere after its base.
    ExportAll<AActor, AAnimChannel, ABrush, AMover, ADecal, ADecoration, ACarcass, AHUD, AInfo, AGameInfo,
              AInternetInfo, AInterpolationManager, AMutator, AReplicationInfo, AGameReplicationInfo,
              APlayerReplicationInfo, ASavedMove, AStatLog, AStatLogFile, AZoneInfo, ALevelInfo, ASkyZoneInfo,
              AWarpZoneInfo, AInventory, APickup, AAmmo, AWeapon, AKeypoint, AClipMarker, AInterpolationPoint,
              ALocationID, ALight, AMenu, ANavigationPoint, AButtonMarker, AInventorySpot, ALiftCenter,
              ALiftExit, APathNode, APlayerStart, ATeleporter, ATriggerMarker, AWarpZoneMarker, AParticleFX,
              APawn, APlayerPawn, ACamera, AScout, AProjectile, ASpawnNotify, ATriggers, ATrigger, AWind,
              UGameSaveInfo, ULevelSummary, USoundContainer, UImpactSoundSet, UConsole, UGesture, UPlayer,
              UCanvas, UBitmap, UTexture, UScriptedTexture, UI3DL2Listener>();
    // The one step that uses Package; the classes above are reached through StaticClass.
    MakeEngineFonts(Package);
}
