// The console.

#include "Game/KvConsole.h"

// Forwards text written to the console to eventMessage, together with its type.
void UConsole::Serialize(const TCHAR* Data, EName Event)
{
    eventMessage(nullptr, FString(Data), nullptr, Event);
}
