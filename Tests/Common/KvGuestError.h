#pragma once
// Reports errors like the game, in which an error during a visit to a server ends only the visit.

#include "KvCoreTest.h"
#include "Script/KvVisit.h"

class FGuestError : public FTestError
{
public:
    void Serialize(const TCHAR* Text, EName Event) override
    {
        FVisit::CatchError(Text);
        FTestError::Serialize(Text, Event);
    }
};
