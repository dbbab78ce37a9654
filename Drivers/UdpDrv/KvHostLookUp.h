#pragma once
// Looks up the address of a host name.

#include <memory>

#include <netinet/in.h>

#include "Core.h"

// Looks up the address of a host name asynchronously, while the game goes on.
class FHostLookUp
{
public:
    explicit FHostLookUp(const FString& Host);
    ~FHostLookUp();
    FHostLookUp(const FHostLookUp&) = delete;
    FHostLookUp& operator=(const FHostLookUp&) = delete;

    UBOOL IsOver() const;
    UBOOL GetAddress(in_addr& Address) const; // call after the look-up; returns 0 if it found no address

private:
    struct FRequest;
    std::unique_ptr<FRequest> Request;
};
