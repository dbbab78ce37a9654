#pragma once
// The engine of the running game.

#include "Game/KvEngine.h"
#include "Input/KvReplay.h"

class UPendingLevel;

// Owns the levels. Each tick updates the levels, then does requested saves and travel, and finally ticks the
// client, which draws the frame.
class ENGINE_API KV_RECORD UGameEngine : public UEngine
{
    KV_OBJECT_CLASS(UGameEngine, UEngine, CLASS_Config | CLASS_Transient)
public:
    ULevel* GLevel; // the level being played
    ULevel* GEntry; // the client's entry level: the fallback when a connection fails
    UPendingLevel* GPendingLevel;
    FURL LastBrowseURL;

    // Settings for servers: the actors to spawn in each level, and the packages that clients need
    TArrayNoInit<FString> ServerActors;
    TArrayNoInit<FString> ServerPackages;

    UViewport* ReplayViewport; // the viewport that receives replayed input
    FReplay InputReplay;
    UBOOL bInDraw;
    UBOOL bWasPaused; // whether the mouse is released because the game is paused or a menu is open
    UBOOL bMustSave;  // whether the player has asked to save the game
    TArray<FString> DeferredCommands; // console commands that must wait until no script is running

    UGameEngine();
    void StaticConstructor();

    // Overrides of UObject
    void Destroy() override;
    void Serialize(FArchive& Ar) override;
    UBOOL Exec(const TCHAR* Cmd, FOutputDevice& Ar = *GLog) override;

    // Overrides of UEngine
    void Tick(FLOAT DeltaSeconds) override;
    void Init() override;
    void Exit() override;
    UBOOL Key(UViewport* Viewport, EInputKey Key) override;
    UBOOL InputEvent(UViewport* Viewport, EInputKey Key, EInputAction Action, FLOAT Delta = 0) override;
    void Draw(UViewport* Viewport, UBOOL Blit = 1, BYTE* HitData = nullptr, INT* HitSize = nullptr) override;
    void MouseDelta(UViewport* Viewport, DWORD ClickFlags, FLOAT DX, FLOAT DY) override;
    void MousePosition(UViewport* Viewport, DWORD ClickFlags, FLOAT X, FLOAT Y) override;
    void Click(UViewport* Viewport, DWORD ClickFlags, FLOAT X, FLOAT Y) override {}
    void SetClientTravel(UPlayer* Player, const TCHAR* NextURL, UBOOL bItems,
                         ETravelType TravelType) override;
    INT ChallengeResponse(INT Challenge) override;
    FLOAT GetMaxTickRate() override;
    // A duration in seconds for SetProgress. It is so long that the message stays until the player closes it
    // with Escape.
    static constexpr FLOAT UntilRead = 1e9f;
    void SetProgress(const TCHAR* Str1, const TCHAR* Str2, FLOAT Seconds) override;

    // Functions for travel to other levels. Browse returns 0 and an empty Error while it is still connecting
    // to a server. If the new level can't be loaded, the current one stays.
    virtual UBOOL Browse(FURL URL, const TMap<FString, FString>* TravelInfo, FString& Error);
    virtual ULevel* LoadMap(const FURL& URL, UPendingLevel* Pending, const TMap<FString, FString>* TravelInfo,
                            FString& Error);
    virtual void SaveGame(INT Slot);
    virtual void CancelPending();

    // Functions that draw the screen during long operations, when the game loop doesn't run
    virtual void PaintProgress();
    virtual void UpdateConnectingMessage();

    virtual void BuildServerMasterMap(UNetDriver* NetDriver, ULevel* InLevel);
    virtual void NotifyLevelChange();

private:
    // Steps of starting the engine (Init)
    void InitClient();
    void OpenReplay(FString& Address);
    void StartBrowsing(const FURL& PlayerURL, FURL& StartURL);
    void OpenFirstViewport(const FURL& URL);

    // Steps of updating the game (Tick) and drawing a frame (Draw)
    UBOOL IsPausedFor(UViewport* Viewport) const;
    void FreeMouseWhilePaused();
    void TickLevels(FLOAT DeltaSeconds);
    void RunDeferredCommands();
    UBOOL TickSaving();
    UBOOL TravelTo(const FString& Address, ETravelType Type, const TMap<FString, FString>& TravelInfo);
    UBOOL TickServerTravel(FLOAT DeltaSeconds);
    UBOOL TickClientTravel();
    void TickPendingLevel(FLOAT DeltaSeconds);
    void TickClient(FLOAT DeltaSeconds);
    void ReplayInput();
    void ControlReplay(EInputKey Key);
    void DrawFrame(UViewport* Viewport, const FVector& Location, const FRotator& Rotation);

    // Steps of travelling to another level (Browse and LoadMap)
    UBOOL BrowseToEntry(const FURL& URL);
    UBOOL VerifyMap(const FURL& URL, UPendingLevel* Pending, FString& Error);
    void FadeOut(UViewport* Viewport);
    void StayInLevel(const FString& Reason);
    // Removes the local players from the current level, and closes its connections. KeepsGuests tells whether the
    // players on other machines follow to the next level.
    void LeaveLevel(UBOOL KeepsGuests);
    void ShowLoadingScreen(const FURL& URL, UPackage* MapPackage);
    void ReadLevel(const FURL& URL, UPendingLevel* Pending, UPackage* MapPackage);
    void PrepareLevel(const FURL& URL, UPendingLevel* Pending, const TMap<FString, FString>* TravelInfo,
                      INT Depth);
    void BringUpForPlay(const FURL& URL, FString& Error);
    void ShowLevel(const FURL& URL);
    void ActivatePending(UPendingLevel* Pending);
    void ReturnConnection(UPendingLevel* Pending);
    void CheckClassLayouts();
    void RemoveUnlistedActors();
    void StartGameInfo(const FURL& URL);
    void MatchViewportsToActors(UClient* InClient, ULevel* InLevel, const FURL& URL);
    void RememberURL(const FURL& URL);

    // Saved games, and the level stack: saved levels to which the player can return (Save/KvSaveGame.cpp)
    UBOOL LoadGame(INT Slot);
    void SavePicture(INT Slot);
    void RequestLoad(INT Slot); // loads a saved game at the end of the tick
    UBOOL SaveStackLevel(INT Depth, FString& Error);
    static FString GetSaveName(INT Slot);
    static FString GetStackName(INT Depth);

    // Functions for connecting to a server (KvConnecting.cpp)
    void Connect(FURL URL);
    void FailPending();
    void ReturnToEntry();
    void EnterPending();
    void CloseConnections();
    UBOOL SkipDownload();

    // Functions that run console commands
    UBOOL DeferWhileScriptRuns(const TCHAR* Command, const TCHAR* Parms);
    UBOOL Travel(const TCHAR* Address, ETravelType Type, const TCHAR* Failure, FOutputDevice& Ar);
    UBOOL ExecOpen(const TCHAR* Cmd, FOutputDevice& Ar);
    UBOOL ExecStart(const TCHAR* Cmd, FOutputDevice& Ar);
    UBOOL ExecDisconnect(const TCHAR* Cmd, FOutputDevice& Ar);
    UBOOL ExecReconnect(const TCHAR* Cmd, FOutputDevice& Ar);
    UBOOL ExecExit(const TCHAR* Cmd, FOutputDevice& Ar);
    UBOOL ExecCancel(const TCHAR* Cmd, FOutputDevice& Ar);
    UBOOL ExecSaveGame(const TCHAR* Cmd, FOutputDevice& Ar);
    UBOOL ExecLoadGame(const TCHAR* Cmd, FOutputDevice& Ar);
    UBOOL ExecSavePersistentActors(const TCHAR* Cmd, FOutputDevice& Ar);
    UBOOL ExecCleanObjects(const TCHAR* Cmd, FOutputDevice& Ar);
    UBOOL ExecServerTravel(const TCHAR* Cmd, FOutputDevice& Ar);
    UBOOL ExecSay(const TCHAR* Cmd, FOutputDevice& Ar);
    UBOOL ExecGetTickRate(const TCHAR* Cmd, FOutputDevice& Ar);
    UBOOL ExecGetMaxTickRate(const TCHAR* Cmd, FOutputDevice& Ar);
    UBOOL ExecListGames(const TCHAR* Cmd, FOutputDevice& Ar);
};

// Returns whether script may send the level's player to an address. In a level that isn't his own, script
// may not open local files and web pages, change his options, or start a server on this machine.
UBOOL MayScriptOpen(const ULevel* Level, const TCHAR* Address, ETravelType Type);

// Writes the properties that an actor keeps when it travels to another level, as text. Writes nothing if the
// actor doesn't travel.
void ExportTravel(FOutputDevice& Out, AActor* Actor);
