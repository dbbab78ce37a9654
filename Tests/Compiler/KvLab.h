#pragma once
// A native class with a latent function and an iterator, for the test scripts to extend.

#include "Script/KvEvent.h"
#include "Script/KvNativeFunction.h"

class KV_EXPORT KV_RECORD ULab : public UObject
{
    KV_OBJECT_CLASS(ULab, UObject, 0)
public:
#define KV_MEMBERS "KvLabMembers.h"
#include "Members/KvMembers.h"

    void ProcessState(FLOAT DeltaSeconds) override;
};
