#include "KvHostLookUp.h"

#include <netdb.h>

// The data of a host name look-up. The operating system writes to it until the look-up is finished.
struct FHostLookUp::FRequest
{
    std::string Host;
    addrinfo Hints{};
    gaicb Question{};
    UBOOL IsStarted = 0;
};

FHostLookUp::FHostLookUp(const FString& Host) : Request(std::make_unique<FRequest>())
{
    Request->Host = appToUtf8(*Host);
    Request->Hints.ai_family = AF_INET;
    Request->Hints.ai_socktype = SOCK_DGRAM;
    Request->Question.ar_name = Request->Host.c_str();
    Request->Question.ar_request = &Request->Hints;
    gaicb* List[] = {&Request->Question};
    Request->IsStarted = getaddrinfo_a(GAI_NOWAIT, List, 1, nullptr) == 0;
}

UBOOL FHostLookUp::IsOver() const
{
    return !Request->IsStarted || gai_error(&Request->Question) != EAI_INPROGRESS;
}

UBOOL FHostLookUp::GetAddress(in_addr& Address) const
{
    const addrinfo* Answer = Request->Question.ar_result;
    if (!Request->IsStarted || gai_error(&Request->Question) != 0 || !Answer)
        return 0;
    Address = reinterpret_cast<const sockaddr_in*>(Answer->ai_addr)->sin_addr;
    return 1;
}

// If the look-up of the host name can't be cancelled, never frees its data: the operating system may still
// write to it, and waiting for the end could take half a minute.
FHostLookUp::~FHostLookUp()
{
    if (!IsOver() && gai_cancel(&Request->Question) == EAI_NOTCANCELED)
        Request.release();
    else if (Request->Question.ar_result)
        freeaddrinfo(Request->Question.ar_result);
}
