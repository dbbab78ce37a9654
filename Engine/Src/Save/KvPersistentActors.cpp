// Persistent actors keep their state when the player leaves a map and returns. They are stored in one file
// for each map, in the cache folder of the save slot.

#include "Engine.h"
#include "Base/KvBuffer.h"
#include "Base/KvFile.h"
#include "Level/KvLevel.h"
#include "Net/KvURL.h"
#include "KvSaveGame.h"

static constexpr const TCHAR *FileId = TEXT("PA0"), *EndToken = TEXT("EOF");
constexpr INT MAX_NAME_BYTES = 512;

// ---- File paths and actor search ---------------------------------------------------------------------------

struct FMapNames
{
    FString MapFile; // the map's file name without its folder
    FString MapPath;
    FString ActorPath; // path of the file with the map's persistent actors

    explicit FMapNames(const FString& MapName) : MapFile(appGetFilePart(*MapName))
    {
        if (MapFile.InStr(FURL::DefaultMapExt) == INDEX_NONE)
            MapFile = MapFile + TEXT(".") + FURL::DefaultMapExt;
        const FString Folder = MapName.Left(INT(appGetFilePart(*MapName) - *MapName));
        // A map name without a folder means a file in one of the search folders. But the name can also contain a
        // folder. For example, when the user plays a map from the editor, the game loads a copy of the map
        // that lies elsewhere.
        TCHAR Found[256];
        if (Folder.Len())
            MapPath = Folder + MapFile;
        else
            MapPath = appFindPackageFile(*MapFile, nullptr, Found) ? FString(Found) : GSys->MapPath * MapFile;
        const FString BaseName = MapFile.Left(Max(MapFile.InStr(FURL::DefaultMapExt) - 1, 0));
        ActorPath =
            FString(appSaveSlotDir()) * TEXT("cache") * (BaseName + TEXT("_pa.") + FURL::DefaultSaveExt);
    }
};

static TArray<AActor*> FindPersistent(ULevel* Level)
{
    TArray<AActor*> Found;
    for (INT i = 0; i < Level->Actors.Num(); i++)
        if (AActor* Actor = Level->Actors(i); Actor && Actor->bPersistent && !Actor->bDeleteMe)
            Found.AddItem(Actor);
    return Found;
}

// ---- Actor serialisation and saving ------------------------------------------------------------------------

// Writes the length in bytes, then terminated UTF-16 text
static void WriteText(FArchive& Ar, FString Text)
{
    INT Size = (Text.Len() + 1) * INT(sizeof(TCHAR));
    Ar << Size;
    Ar.Serialize(const_cast<TCHAR*>(*Text), Size);
}

static void WriteActor(FArchive& Ar, AActor* Actor)
{
    WriteText(Ar, Actor->GetName());
    INT Size = 0;
    const INT SizePosition = Ar.Tell();
    Ar << Size;
    Actor->SerializePersistence(Ar);
    const INT End = Ar.Tell();
    Size = End - SizePosition - INT(sizeof(Size));
    Ar.Seek(SizePosition);
    Ar << Size;
    Ar.Seek(End);
}

// Collects the bytes of a file with persistent actors. Names are stored as texts, since their numbers change
// with each run.
class FActorWriter : public FByteArrayWriter
{
public:
    explicit FActorWriter(TArray<BYTE>& Bytes) : FByteArrayWriter(Bytes)
    {
        ArIsSaving = ArIsPersistent = 1;
        ArIsTrans = 0;
    }
    using FByteArrayWriter::operator<<;
    FArchive& operator<<(FName& Name) override
    {
        WriteText(*this, *Name);
        return *this;
    }
};

// Reads the values of a persistent actor. If they are damaged, returns only zeros from there on: these give
// the name None, which ends the list of values.
class FActorReader : public FDamagedReader
{
public:
    explicit FActorReader(const TArray<BYTE>& Bytes) : FDamagedReader(Bytes)
    {
        ArIsLoading = ArIsPersistent = 1;
        ArIsTrans = 0;
    }
    using FDamagedReader::operator<<;
    FArchive& operator<<(FName& Name) override
    {
        TCHAR Text[NAME_SIZE + 1] = {};
        INT Size = 0;
        *this << Size;
        if (Size >= 0 && Size < INT(sizeof(Text)))
            Serialize(Text, Size);
        else
            ArIsError = 1;
        Name = IsError() || !*Text ? FName(NAME_None) : FName(Text);
        return *this;
    }
};

void ULevel::SavePersistentActors(const FString& MapName)
{
    guard(ULevel::SavePersistentActors);
    ALevelInfo* Info = GetLevelInfo();
    if (GIsEditor || !IsOwn() || !appOwnsSaveSlot()) // a server's map can have the name of an own one
        return;
    const TArray<AActor*> Persistent = FindPersistent(this);
    // A map without persistent actors needs no file, unless it had some before: an empty file then tells that
    // they are gone.
    if (!Persistent.Num() && !Info->bHadPersistentActors)
        return;
    const FMapNames Names(MapName);
    GLog->Logf(TEXT("*** Starting to Save Persistent Actors for map %s"), *Names.MapFile);
    TArray<BYTE> Bytes;
    FActorWriter Ar(Bytes);
    Ar.Serialize(const_cast<TCHAR*>(FileId), 8);
    WriteText(Ar, Names.MapFile);
    INT Size = GFileManager->FileSize(*Names.MapPath), Count = Persistent.Num();
    SQWORD Time = GFileManager->GetGlobalTime(*Names.MapPath);
    Ar << Size;
    Ar.Serialize(&Time, sizeof(Time));
    Ar << Count;
    for (AActor* Actor : Persistent)
        WriteActor(Ar, Actor);
    WriteText(Ar, EndToken);

    GFileManager->MakeDirectory(*(FString(appSaveSlotDir()) * TEXT("cache")), 1);
    if (appSaveArrayToFile(Bytes, *Names.ActorPath))
        GLog->Logf(TEXT("*** Finished Saving Persistent Actors for map %s"), *Names.MapFile);
    else
        GLog->Logf(TEXT("*** Could not Save Persistent Actor file %s, CreateFileWriter had an error!!!!."),
                   *Names.ActorPath);
    unguard;
}

void DeletePersistentActors()
{
    if (!appOwnsSaveSlot()) // another program plays with these files
        return;
    const FString Folder = FString(appSaveSlotDir()) * TEXT("cache");
    for (const FString& Name : GFileManager->FindFiles(*(Folder * TEXT("*_pa.*")), 1, 0))
        GFileManager->Delete(*(Folder * Name), 0, 1);
}

// ---- Loading -----------------------------------------------------------------------------------------------

// Reads a file of persistent actors with bounds checks. After an error, everything that it returns is empty.
class FActorFile
{
public:
    explicit FActorFile(const TArray<BYTE>& InBytes) : Bytes(InBytes) {}

    template<class T>
    T Read()
    {
        T Value = {};
        if (const BYTE* Address = Skip(sizeof(T)))
            appMemcpy(&Value, Address, sizeof(T));
        return Value;
    }
    FString ReadText()
    {
        const INT Size = Read<INT>();
        const BYTE* Address = Size >= 2 && Size <= MAX_NAME_BYTES && Size % 2 == 0 ? Skip(Size) : nullptr;
        TCHAR Text[MAX_NAME_BYTES / 2] = {};
        if (!Address || Address[Size - 1] || Address[Size - 2])
        {
            IsIntact = 0;
            return FString();
        }
        appMemcpy(Text, Address, Size);
        return Text;
    }
    const BYTE* Skip(INT Size)
    {
        if (!IsIntact || Size < 0 || Size > Bytes.Num() - Pos)
        {
            IsIntact = 0;
            return nullptr;
        }
        Pos += Size;
        return Bytes.GetData() + Pos - Size;
    }
    UBOOL IsGood() const { return IsIntact; }
    UBOOL IsAtEnd() const { return IsIntact && Pos == Bytes.Num(); }

private:
    const TArray<BYTE>& Bytes;
    INT Pos = 0;
    UBOOL IsIntact = 1;
};

struct FActorRecord
{
    FString Name;
    TArray<BYTE> Properties;
};

// Parses the whole file of persistent actors before anything in the level changes. Returns an error message,
// or null.
static const TCHAR* ReadRecords(const TArray<BYTE>& Bytes, const FMapNames& Names,
                                TArray<FActorRecord>& Records)
{
    FActorFile File(Bytes);
    File.Skip(8);
    if (!(File.ReadText() == Names.MapFile))
        return TEXT("FinalMapName != Saved map name!");
    if (File.Read<INT>() != GFileManager->FileSize(*Names.MapPath))
        return TEXT("Loading map FileSize that this PA file is for!");
    if (File.Read<SQWORD>() != GFileManager->GetGlobalTime(*Names.MapPath))
        return TEXT("Saving map FileTime that this PA file is for!");
    for (INT Count = File.Read<INT>(); Count > 0 && File.IsGood(); Count--)
    {
        FActorRecord& Record = Records(Records.Add());
        Record.Name = File.ReadText();
        const INT Size = File.Read<INT>();
        if (const BYTE* Address = File.Skip(Size))
        {
            Record.Properties.Add(Size);
            appMemcpy(Record.Properties.GetData(), Address, Size);
        }
    }
    if (!File.IsGood())
        return TEXT("Loading tagged properties!");
    return File.ReadText() == EndToken && File.IsAtEnd() ? nullptr : TEXT("Loading EOF token!");
}

void ULevel::LoadPersistentActors(const FString& MapName)
{
    guard(ULevel::LoadPersistentActors);
    ALevelInfo* Info = GetLevelInfo();
    TArray<AActor*> Persistent = FindPersistent(this);
    if (Persistent.Num())
        Info->bHadPersistentActors = 1;
    // If another program owns the save slot, the files there belong to its game.
    if (GIsEditor || !IsOwn() || !appOwnsSaveSlot())
        return;
    const FMapNames Names(MapName);
    TArray<BYTE> Bytes;
    if (!appFileExists(*Names.ActorPath) || !appLoadFileToArray(Bytes, *Names.ActorPath) || !Bytes.Num())
    {
        GLog->Logf(TEXT("*** Could not load Persistent Actor file %s (file is probably missing)."),
                   *Names.ActorPath);
        return;
    }
    GLog->Logf(TEXT("*** Starting to Load Persistent Actors for map %s"), *Names.MapFile);
    if (!Persistent.Num())
        return;
    TArray<FActorRecord> Records;
    if (const TCHAR* Mistake = ReadRecords(Bytes, Names, Records))
    {
        GLog->Logf(NAME_Error, TEXT("ULevelBase::LoadPersistentActors ERROR: %s"), Mistake);
        return;
    }

    for (const FActorRecord& Record : Records)
    {
        INT i = 0;
        while (i < Persistent.Num() && !(Record.Name == Persistent(i)->GetName()))
            i++;
        if (i == Persistent.Num())
        {
            GLog->Logf(TEXT("*** Actor is NOT in level %s but is in pa file %s! \n. "), *Names.MapFile,
                       *Names.ActorPath);
            continue;
        }
        FActorReader Ar(Record.Properties);
        AActor* Actor = Persistent(i);
        // Keeps the current value of BasedCount, the number of actors that stand on this one. The stored
        // value is the number at the end of the player's last visit. The actors that stand here now were
        // loaded from the map file, so their number can differ.
        const BYTE OldBasedCount = Actor->BasedCount;
        Actor->SerializePersistence(Ar);
        Actor->BasedCount = OldBasedCount;
        Actor->bSkipBeginPlay = 0;
        Persistent.Remove(i);
    }
    // Destroys the actors that the file lacks, because they no longer existed when the player left the map.
    for (AActor* Actor : Persistent)
        DestroyActor(Actor);
    GLog->Logf(TEXT("*** Finished Loading Persistent Actors for map %s"), *Names.MapFile);
    unguard;
}
