// Spawns a player's pawn, and restores the inventory that he brings from another level.

#include "../Net/KvAnnouncedPackage.h"
#include "Engine.h"
#include "Game/KvGameEngine.h"
#include "Net/KvNetConnection.h"
#include "Object/KvTypedValue.h"

// ---- Travel data from the previous level -------------------------------------------------------------------

// An actor that a player brings from another level: its name there, the new actor in this level, and the text
// with its variables
struct FTraveller
{
    AActor* Actor;
    FString Name;
    TArray<FString> Lines;
};

static FString TakeLine(const TCHAR*& Text)
{
    const TCHAR* Start = Text;
    while (*Text && *Text != '\r' && *Text != '\n')
        Text++;
    const FString Line(INT(Text - Start), Start);
    if (*Text == '\r')
        Text++;
    if (*Text == '\n')
        Text++;
    return Line;
}

static UPackageMap* GetPackages(UPlayer* Player)
{
    UNetConnection* Connection = Cast<UNetConnection>(Player);
    return Connection ? Connection->PackageMap : nullptr;
}

static AActor* SpawnTraveller(ULevel* Level, APlayerPawn* Pawn, const FString& ClassName)
{
    GLog->Logf(NAME_Log, TEXT("Incoming travelling actor of class %s"), *ClassName);
    UClass* Class =
        UObject::StaticLoadClass(AActor::StaticClass(), nullptr, *ClassName, nullptr,
                                 LOAD_NoWarnDevice | LOAD_AllowCodeOnly, GetPackages(Pawn->Player));
    if (!Class)
    {
        GLog->Logf(NAME_Log, TEXT("SpawnPlayActor: Cannot accept travelling class '%s'"), *ClassName);
        return nullptr;
    }
    if (Class->IsChildOf(APlayerPawn::StaticClass()))
        return Pawn;
    AActor* Actor =
        Level->SpawnActor(Class, NAME_None, Pawn, nullptr, Pawn->Location, Pawn->Rotation, nullptr, 1);
    if (Actor)
        GLog->Log(NAME_Log, TEXT("SpawnPlayActor: Spawned travelling actor"));
    else
        GLog->Logf(NAME_Log, TEXT("SpawnPlayActor: Failed to spawn travelling class '%s'"), *ClassName);
    return Actor;
}

static TArray<FTraveller> UnpackTravellers(ULevel* Level, APlayerPawn* Pawn, const TCHAR* Text)
{
    TArray<FTraveller> Travellers;
    while (*Text)
    {
        const FString Header = TakeLine(Text);
        FTraveller Traveller;
        FString ClassName;
        if (!Parse(*Header, TEXT("CLASS="), ClassName) || !Parse(*Header, TEXT("NAME="), Traveller.Name))
            continue;
        Traveller.Actor = SpawnTraveller(Level, Pawn, ClassName);
        TakeLine(Text); // skips the line "{", which precedes the actor's variables in the travel data
        while (*Text)
        {
            const FString Line = TakeLine(Text);
            if (Line == TEXT("}"))
                break;
            Traveller.Lines.AddItem(Line);
        }
        if (Traveller.Actor)
            Travellers.AddItem(Traveller);
    }
    return Travellers;
}

// Sets a variable of an actor that a player brings from another level. Line is a line of his travel data:
// "Name=Value" or "Name[2]=Value". If the variable refers to another actor, the value is that actor's name in
// the old level. In the travel data, a second line with the actor's full path follows then. This function
// ignores that line, because the path doesn't exist in the new level.
static void SetVariable(AActor* Actor, const FString& Line, const TArray<FTraveller>& Travellers)
{
    const TCHAR* Cursor = *Line;
    while (*Cursor == ' ' || *Cursor == '\t')
        Cursor++;
    const TCHAR* Start = Cursor;
    while (appIsAlnum(*Cursor) || *Cursor == '_')
        Cursor++;
    const FString Name(INT(Cursor - Start), Start);
    INT Index = 0;
    if (*Cursor == '[')
    {
        Index = appAtoi(++Cursor);
        while (appIsDigit(*Cursor))
            Cursor++;
        if (*Cursor++ != ']')
            return;
    }
    if (!Name.Len() || *Cursor++ != '=')
        return;
    const UProperty* Property = FindField(Actor->GetClass(), *Name);
    if (!Property || !(Property->PropertyFlags & PROP_Travel) || Index < 0 || Index >= Property->ArrayDim)
        return;
    BYTE* Value = reinterpret_cast<BYTE*>(Actor) + Property->Offset + Index * Property->ElementSize;
    const UObjectProperty* Reference = Cast<UObjectProperty>(Property);
    if (!Reference || !Reference->PropertyClass->IsChildOf(AActor::StaticClass()))
    {
        // Actors of the old level are found among the travellers. Other objects can have been freed with that level.
        const auto Find = [&](UClass* Class, const FString& Path, UObject*& Object)
        {
            if (!Class->IsChildOf(AActor::StaticClass()))
                appLoadTypedObject(Class, Path, Object);
            else
                for (const FTraveller& Other : Travellers)
                    if (Path.Right(Other.Name.Len() + 1) == FString(TEXT(".")) + Other.Name)
                        Object = Other.Actor;
            return 1;
        };
        appReadTypedValue(Property, Cursor, Value, PORT_Stored, Find);
        return;
    }
    for (const FTraveller& Other : Travellers)
        if (Other.Name == Cursor && Other.Actor->IsA(Reference->PropertyClass))
        {
            *reinterpret_cast<AActor**>(Value) = Other.Actor;
            return;
        }
}

// Finds the player's travel data by his name. In a single-player game, the only entry is his, even if he has
// changed his name.
static const FString* FindTravelData(const ULevel* Level, const ALevelInfo* Info, const APlayerPawn* Pawn)
{
    const APlayerReplicationInfo* Player = Pawn->PlayerReplicationInfo;
    const FString* Data = Player ? Level->TravelInfo.Find(Player->PlayerName) : nullptr;
    if (Data || Info->NetMode != NET_Alone || !Level->TravelInfo.Num())
        return Data;
    return &Level->TravelInfo.begin()->Value;
}

// Creates the actors that the player brings from another level, such as his weapons, and sets their
// variables. TravelData describes these actors as text; it is null if there are none. Afterwards, the game's
// rules can change the pawn's inventory. They can do so even if the player brings nothing.
static void AcceptTravelData(ULevel* Level, APlayerPawn* Pawn, const FString* TravelData)
{
    TArray<FTraveller> Travellers;
    if (TravelData)
        Travellers = UnpackTravellers(Level, Pawn, **TravelData);
    for (const FTraveller& Traveller : Travellers)
        for (const FString& Line : Traveller.Lines)
            SetVariable(Traveller.Actor, Line, Travellers);
    const auto ForAll = [&](auto Run)
    {
        for (INT i = Travellers.Num() - 1; i >= 0; i--)
            if (!Travellers(i).Actor->bDeleteMe)
                Run(Travellers(i).Actor);
    };
    ForAll([](AActor* Actor) { Actor->eventTravelPreAccept(); });
    Level->GetLevelInfo()->Game->eventAcceptInventory(Pawn);
    ForAll([](AActor* Actor) { Actor->eventTravelPostAccept(); });
}

// ---- Spawning the player's pawn ----------------------------------------------------------------------------

// Returns whether a player may choose the class ClassName for his pawn. A player on another machine may
// choose only a class from Packages, the packages that both the server and his client use. Any other name
// could make this machine read settings or load files. For a local player, Packages is null, and every class
// is allowed.
static UBOOL MayChoose(const TCHAR* ClassName, const UPackageMap* Packages)
{
    FString Package, Name;
    return !Packages || (FString(ClassName).Split(TEXT("."), &Package, &Name) &&
                         IsAnnounced(Packages, Package) && IsPackageName(Name));
}

static UClass* FindPlayerClass(const FURL& URL, UPackageMap* Packages)
{
    const TCHAR* Chosen = URL.GetOption(TEXT("CLASS="), TEXT(""));
    for (const TCHAR* Name : {MayChoose(Chosen, Packages) ? Chosen : TEXT(""),
                              TEXT("usr:DefaultPlayer.Class"), TEXT("ini:URL.Class")})
    {
        UClass* Class = *Name ? UObject::StaticLoadClass(APlayerPawn::StaticClass(), nullptr, Name, nullptr,
                                                         LOAD_NoWarnDevice | LOAD_NoLogLine, Packages)
                              : nullptr;
        if (!Class || (Packages && Packages->ObjectToIndex(Class) == INDEX_NONE))
            continue;
        if (*Chosen && Name != Chosen)
            GLog->Logf(NAME_Warning, TEXT("The player gets class %s, because there is no player class %s%s"),
                       Class->GetPathName(), Chosen,
                       Packages ? TEXT(" in the packages that this server sends") : TEXT(""));
        return Class;
    }
    return nullptr;
}

// Returns a player's name in the game: the chosen or the default one, with a number if it belongs to another player.
// Travel data is stored by name (TravelInfo). So a name belongs to the first player who joins with it until the program
// ends, even while he is away. Guests are recognised by the option "Id", which their programs send.
static FString FindName(const FURL& URL)
{
    static TMap<FString, FString> Owners; // the players' IDs, by name
    const FString Id = URL.GetOption(TEXT("Id="), TEXT("")), Chosen = URL.GetOption(TEXT("Name="), TEXT(""));
    const FString First = Chosen ? Chosen : FURL::DefaultName;
    FString Name = First;
    const FString* Owner;
    for (INT Number = 2; (Owner = Owners.Find(Name)) && *Owner != Id; Number++)
        Name = FString::Printf(TEXT("%s%i"), *First, Number);
    Owners.Set(Name, Id);
    return Name;
}

void APlayerPawn::SetPlayer(UPlayer* InPlayer)
{
    guard(APlayerPawn::SetPlayer);
    checktext(InPlayer, "InPlayer!=NULL");
    if (InPlayer->Actor)
        InPlayer->Actor->Player = nullptr;
    Player = InPlayer;
    InPlayer->Actor = this;
    eventPossess();
    GLog->Logf(NAME_Log, TEXT("Possessed PlayerPawn: %s"), GetFullName());
    unguard;
}

APlayerPawn* ULevel::SpawnPlayActor(UPlayer* Player, ENetRole RemoteRole, const FURL& InURL, FString& Error)
{
    guard(ULevel::SpawnPlayActor);
    Error.Empty();
    UClass* PlayerClass = FindPlayerClass(InURL, GetPackages(Player));
    if (!PlayerClass)
    {
        Error = LocalizeError(TEXT("LoadPlayerClass"), TEXT("Engine"));
        if (!GetPackages(Player))
            GError->Logf(TEXT("%s"), *Error);
        return nullptr;
    }

    ALevelInfo* Info = GetLevelInfo();
    const INT NumOldActors = Actors.Num();
    FURL URL = InURL;
    URL.AddOption(*(FString(TEXT("Name=")) + FindName(InURL)));
    APlayerPawn* Pawn = Info->Game->eventLogin(URL.Portal, URL.GetOptions(), Error, PlayerClass);
    if (!Pawn || Pawn->bDeleteMe)
    {
        GLog->Logf(NAME_Warning, TEXT("Login failed: %s"), *Error);
        return nullptr;
    }
    Pawn->SetPlayer(Player);
    Pawn->Role = ROLE_Authority;
    Pawn->RemoteRole = RemoteRole;
    Pawn->ShowFlags = SHOW_PlayersView;
    Pawn->RendMap = VIEW_Lit;
    if (ParseParam(appCmdLine(), TEXT("alladmin")) || !NetDriver)
        Pawn->bAdmin = 1;
    Pawn->eventTravelPreAccept();

    // whether the pawn comes from the saved game, where it already has its inventory
    const UBOOL WasSaved = Actors.IndexOf(Pawn) < NumOldActors;
    AcceptTravelData(this, Pawn, WasSaved ? nullptr : FindTravelData(this, Info, Pawn));
    Pawn->eventTravelPostAccept();
    Info->Game->eventPostLogin(Pawn);
    return Pawn->bDeleteMe ? nullptr : Pawn;
    unguard;
}
