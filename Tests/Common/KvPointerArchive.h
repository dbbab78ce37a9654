#pragma once

#include "Core.h"

// A package file's data, whose references and names are those of this process: TPointerArchive<FBufferReader>.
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
