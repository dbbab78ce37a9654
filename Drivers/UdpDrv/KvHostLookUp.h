#pragma once
// Looks up the address of a host name.

#include <memory>

#include <netinet/in.h>

#include "Core.h"

// An asynchronous look-up, during which the game goes on.
class FHostLookUp
{
public:
    explicit FHostLookUp(const FString& Host);
    ~FHostLookUp();
    FHostLookUp(const FHostLookUp&) = delete;
    FHostLookUp& operator=(const FHostLookUp&) = delete;

    UBOOL IsOver() const;
    UBOOL GetAddress(in_addr& Address) const; // call when the look-up is finished; returns 0 if it failed

private:
    struct FRequest;
    std::unique_ptr<FRequest> Request;
};
