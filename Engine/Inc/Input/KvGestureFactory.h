/*
 * Plugs gesture import into UFactory: the override takes a file's bytes from memory, not a path,
 * and returns a UObject.
 */
#pragma once

#include "KvEngineTypes.h"
#include "Object/KvFactory.h"

// Imports gestures from template files made with GestureDraw.
class ENGINE_API KV_RECORD UGestureFactory : public UFactory
{
    KV_OBJECT_CLASS(UGestureFactory, UFactory, 0)
public:
    void StaticConstructor();
    // Buffer is a reference to the caller's pointer, so moving it here also moves the caller's
    // read position.
    UObject* FactoryCreateBinary(UClass* Class, UObject* InParent, FName Name, DWORD Flags, UObject* Context,
                                 const TCHAR* Type, const BYTE*& Buffer, const BYTE* BufferEnd,
                                 FFeedbackContext* Warn) override;
};
