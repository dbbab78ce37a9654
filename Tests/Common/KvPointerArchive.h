#pragma once

#include "Core.h"

// Serialises data in the format of package files, except for references and names: these are stored as
// pointers and name indices of this process. Use the class as TPointerArchive<FBufferReader>.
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
