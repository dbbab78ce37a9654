// The level as an object: construction, serialisation, components and statistics.

#include "Level/KvLevel.h"
#include "Path/KvPathBuilder.h"

#include "Actor/KvBrush.h"
#include "Actor/KvInfo.h"
#include "Actor/KvZoneInfo.h"
#include "Game/KvEngine.h"
#include "Net/KvNetDriver.h"
#include "Script/KvServerScript.h"
#include "Script/KvVisit.h"
#include "World/KvBrushTracker.h"
#include "World/KvCollisionHash.h"
#include "World/KvModel.h"

// ---- Base class of levels ----------------------------------------------------------------------------------

ULevelBase::ULevelBase(UEngine* InEngine, const FURL& InURL) : Actors(this), Engine(InEngine), URL(InURL) {}

void ULevelBase::Destroy()
{
    guard(ULevelBase::Destroy);
    delete std::exchange(NetDriver, nullptr);
    delete std::exchange(DemoRecDriver, nullptr);
    Super::Destroy();
    unguard;
}

// Reads or writes the actor list. Packages store the list's length twice, then the actors.
static void SerializeActors(FArchive& Ar, TTransArray<AActor*>& Actors)
{
    Actors.CountBytes(Ar);
    INT Num = Actors.Num(), Max = Num;
    Ar << Num << Max;
    if (Ar.IsLoading())
    {
        Actors.Empty();
        if (!Ar.CheckCount(Num))
            return;
        Actors.AddZeroed(Num);
    }
    for (AActor*& Actor : Actors)
        Ar << Actor;
}

void ULevelBase::Serialize(FArchive& Ar)
{
    guard(ULevelBase::Serialize);
    Super::Serialize(Ar);
    if (Ar.IsTrans())
        Ar << Actors;
    else
        SerializeActors(Ar, Actors);
    Ar << URL;
    if (!Ar.IsLoading() && !Ar.IsSaving())
        Ar << NetDriver << DemoRecDriver;
    unguard;
}

void ULevelBase::NotifyProgress(const TCHAR* Str1, const TCHAR* Str2, FLOAT Seconds)
{
    guard(ULevelBase::NotifyProgress);
    Engine->SetProgress(Str1, Str2, Seconds);
    unguard;
}

// ---- Level construction and serialisation ------------------------------------------------------------------

ULevel::ULevel(UEngine* InEngine, UBOOL RootOutside) : ULevelBase(InEngine)
{
    guard(ULevel::ULevel);
    SetFlags(RF_Undoable);
    TickMark = 1;
    Model = new (GetOuter()) UModel(nullptr, RootOutside);
    Model->SetFlags(RF_Undoable);

    // loading screens find the level info by this name
    SpawnActor(ALevelInfo::StaticClass(), FName(TEXT("LevelInfo0")));
    checkthat(GetLevelInfo());
    ABrush* Builder = SpawnBrush();
    checktext(Builder == Actors(1), "Temp==Actors(1)");
    Builder->Brush = new (GetOuter(), TEXT("Brush")) UModel(Builder, 1);
    for (UObject* Object : {static_cast<UObject*>(Builder), static_cast<UObject*>(Builder->Brush)})
        Object->SetFlags(RF_Undoable | RF_SkipClient | RF_SkipServer);
    unguard;
}

void ULevel::Destroy()
{
    guard(ULevel::Destroy);
    SetActorCollision(0);
    delete std::exchange(BrushTracker, nullptr);
    Super::Destroy();
    unguard;
}

// Reads or writes the players' travel data. Older packages store the keys and values separately; the oldest
// store nothing.
static void SerializeTravelInfo(FArchive& Ar, TMap<FString, FString>& TravelInfo)
{
    if (Ar.Ver() > 62)
        Ar << TravelInfo;
    else if (Ar.Ver() > 60)
    {
        TArray<FString> Keys, Values;
        Ar << Keys << Values;
        for (INT i = 0; i < Min(Keys.Num(), Values.Num()); i++)
            TravelInfo.Set(*Keys(i), *Values(i));
    }
}

// Reads or writes the level. Its clock isn't loaded, but starts at 0.
void ULevel::Serialize(FArchive& Ar)
{
    guard(ULevel::Serialize);
    Super::Serialize(Ar);
    FLOAT Seconds = TimeSeconds.GetFloat();
    Ar << Model << ReachSpecs << Seconds << FirstDeleted;
    for (UObject*& Text : TextBlocks)
        Ar << Text;
    SerializeTravelInfo(Ar, TravelInfo);
    if (Model && !Ar.IsTrans())
        Ar.Preload(Model);
    if (BrushTracker)
        BrushTracker->CountBytes(Ar);
    unguard;
}

// Repairs a damaged map in which actors refer to each other in a circle, for example two actors that own each
// other. Code that follows these references from actor to actor would never end. Next is the member with the
// reference: Owner or Base. In each circle, one reference is cleared. Uses CollisionTag as a scratch value.
static void BreakCycles(const TArray<AActor*>& Actors, AActor* AActor::*Next)
{
    INT Walk = 0;
    for (AActor* Actor : Actors)
        if (Actor)
            Actor->CollisionTag = 0;
    for (AActor* Start : Actors)
    {
        AActor* Last = nullptr;
        Walk++;
        for (AActor* Actor = Start; Actor && !Actor->CollisionTag; Actor = Actor->*Next)
        {
            Actor->CollisionTag = Walk;
            Last = Actor;
        }
        if (Last && Last->*Next && (Last->*Next)->CollisionTag == Walk)
            Last->*Next = nullptr;
    }
    for (AActor* Actor : Actors)
        if (Actor)
            Actor->CollisionTag = 0;
}

void ULevel::PostLoad()
{
    guard(ULevel::PostLoad);
    Super::PostLoad();
    TickMark = 1;
    if (!Model || !Actors.Num() || !Cast<ALevelInfo>(Actors(0)))
        appThrowf(TEXT("%s is damaged: its geometry or its level info is missing"), GetFullName());
    for (FObjectCursor It(AActor::StaticClass()); It; ++It)
        if (It->GetOuter() == GetOuter())
        {
            AActor* Actor = static_cast<AActor*>(*It);
            Actor->XLevel = this;
            // Sets the actor's reference to the level info, on which native code relies. The file contains
            // this reference, too, but in a damaged file it can be null or wrong.
            Actor->Level = GetLevelInfo();
        }

    BreakCycles(Actors, &AActor::Owner);
    BreakCycles(Actors, &AActor::Base);
    for (AActor* Actor : Actors)
        if (Actor)
            Actor->BasedCount = 0;
    for (AActor* Actor : Actors)
        if (Actor && Actor->Base && !Actor->Base->AddBasedActor())
            Actor->Base = nullptr;
    CheckPaths(this);
    unguard;
}

void ULevel::Modify(UBOOL DoTransArrays)
{
    guard(ULevel::Modify);
    UObject::Modify();
    Model->Modify(0);
    unguard;
}

void ULevel::ShrinkLevel()
{
    guard(ULevel::Shrink);
    Model->ShrinkModel();
    ReachSpecs.Shrink();
    unguard;
}

// ---- Collision hash ----------------------------------------------------------------------------------------

void ULevel::SetActorCollision(UBOOL bCollision)
{
    guard(ULevel::SetActorCollision);
    if (bCollision && !Hash)
    {
        Hash = GNewCollisionHash();
        for (AActor* Actor : Actors)
            if (Actor)
                AddToHash(Actor);
    }
    else if (!bCollision)
        delete std::exchange(Hash, nullptr);
    unguard;
}

void ULevel::AddToHash(AActor* Actor)
{
    if (Hash && Actor->bCollideActors)
        Hash->AddActor(Actor);
}

void ULevel::RemoveFromHash(AActor* Actor)
{
    if (Hash && Actor->bCollideActors)
        Hash->RemoveActor(Actor, 0);
}

// ---- Accessors for level data ------------------------------------------------------------------------------

ALevelInfo* ULevel::GetLevelInfo()
{
    checktext(Actors.Num() && Actors(0), "Actors(0)");
    checktext(Actors(0)->IsA(ALevelInfo::StaticClass()), "Actors(0)->IsA(ALevelInfo::StaticClass())");
    return static_cast<ALevelInfo*>(Actors(0));
}

FPointRegion ULevel::GetDefaultRegion()
{
    return FPointRegion(GetLevelInfo());
}

ABrush* ULevel::Brush()
{
    checktext(Actors.Num() >= 2, "Actors.Num()>=2");
    checktext(Actors(1), "Actors(1)!=NULL");
    checktext(Actors(1)->Brush, "Actors(1)->Brush!=NULL");
    return static_cast<ABrush*>(Actors(1));
}

INT ULevel::GetActorIndex(AActor* Actor)
{
    const INT Index = Actors.IndexOf(Actor);
    if (Index == INDEX_NONE)
        GError->Logf(TEXT("Actor not found: %s"), Actor->GetFullName());
    return Index;
}

AZoneInfo* ULevel::GetZoneActor(INT iZone)
{
    AZoneInfo* Zone = Model->Zones[iZone].ZoneActor;
    return Zone ? Zone : GetLevelInfo();
}

UBOOL ULevel::IsServer()
{
    return !(NetDriver && NetDriver->ServerConnection) && !IsPlayingDemo();
}

UBOOL ULevel::IsOwn() const
{
    return !FVisit::IsActive() && !appIsFromServer(this);
}

UBOOL ULevel::IsPlayingDemo() const
{
    return DemoRecDriver && DemoRecDriver->ServerConnection;
}

UBOOL ULevel::IsRecordingDemo() const
{
    return DemoRecDriver && !DemoRecDriver->ServerConnection;
}

// ---- Statistics, detail mode and system time ---------------------------------------------------------------

void ULevel::InitStats()
{
    guard(ULevel::InitStats);
    NetTickCycles = NetDiffCycles = ActorTickCycles = AudioTickCycles = FindPathCycles = MoveCycles = 0;
    NumMoves = NumReps = NumPV = NumRPC = 0;
    GetRelevantCycles = SeePlayerCycles = SpawningCycles = MiscCycles = 0;
    GScriptCycles = GScriptEntryTag = 0;
    unguard;
}

void ULevel::GetStats(TCHAR* Result)
{
    guard(ULevel::GetStats);
    const auto ToMs = [](INT Cycles) { return DWORD(Cycles) * GSecondsPerCycle * 1000; };
    appSprintf(Result, 256,
               TEXT("Script=%05.1f Actor=%04.1f Path=%04.1f See=%04.1f Spawn=%04.1f Audio=%04.1f Un=%04.1f ")
                   TEXT("Move=%04.1f (%i) Net=%04.1f"),
               ToMs(GScriptCycles), ToMs(ActorTickCycles), ToMs(FindPathCycles), ToMs(SeePlayerCycles),
               ToMs(SpawningCycles), ToMs(AudioTickCycles), ToMs(MiscCycles), ToMs(MoveCycles), NumMoves,
               ToMs(NetTickCycles));
    unguard;
}

void ULevel::DetailChange(UBOOL NewDetail)
{
    guard(ULevel::DetailChange);
    GetLevelInfo()->bHighDetailMode = NewDetail;
    if (GetLevelInfo()->Game)
        GetLevelInfo()->Game->eventDetailChange();
    unguard;
}

void ULevel::UpdateTime(ALevelInfo* Info)
{
    appSystemTime(Info->Year, Info->Month, Info->DayOfWeek, Info->Day, Info->Hour, Info->Minute, Info->Second,
                  Info->Millisecond);
}
