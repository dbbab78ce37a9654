#pragma once
// The address of a host's name.

#include <memory>

#include <netinet/in.h>

#include "Core.h"

// Asks the system without stopping the game.
class FHostLookUp
{
public:
    explicit FHostLookUp(const FString& Host);
    ~FHostLookUp();
    FHostLookUp(const FHostLookUp&) = delete;
    FHostLookUp& operator=(const FHostLookUp&) = delete;

    UBOOL IsOver() const;
    UBOOL GetAddress(in_addr& Address) const; // once it is over; 0: there is none

private:
    struct FRequest;
    std::unique_ptr<FRequest> Request;
};
