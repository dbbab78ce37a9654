#pragma once

#include "Object/KvClass.h"

// A text object that can be written to like a log. Holds the source of scripts.
class CORE_API KV_RECORD UTextBuffer : public UObject, public FOutputDevice
{
    KV_OBJECT_CLASS(UTextBuffer, UObject, 0)
public:
#define KV_MEMBERS "Members/KvTextBufferMembers.h"
#include "Members/KvMembers.h"

    explicit UTextBuffer(const TCHAR* InText);
    void Serialize(FArchive& Ar) override;
    void Serialize(const TCHAR* Data, EName Event) override;

protected:
    UTextBuffer() {}
};
static_assert(sizeof(UTextBuffer) == 64);
