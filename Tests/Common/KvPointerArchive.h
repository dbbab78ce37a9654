#pragma once

#include "Core.h"

// Serialises data in a package file's format, but with references and names as this process's pointers and
// indices. Use it as TPointerArchive<FBufferReader>.
template<class TBase>
class TPointerArchive : public TBase
{
public:
    explicit TPointerArchive(TArray<BYTE>& Bytes, INT Version = PACKAGE_FILE_VERSION) : TBase(Bytes)
    {
        this->ArVer = Version;
        this->ArIsTrans = 0;
    }
    FArchive& operator<<(UObject*& Object) override
    {
        return this->ByteOrderSerialize(&Object, sizeof(Object));
    }
    FArchive& operator<<(FName& Name) override { return this->ByteOrderSerialize(&Name, sizeof(Name)); }
    using FArchive::operator<<;
};
