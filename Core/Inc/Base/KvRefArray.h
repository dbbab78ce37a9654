#pragma once
// An array class that refers to elements of another array instead of owning them.

#include "Base/KvArchive.h"

// Refers to elements that another array owns. Archives store only the number of elements: after loading, the
// owner must set the pointer to the elements again.
template<class T>
class TRefArray
{
public:
    TRefArray() = default;
    TRefArray(T* Data, INT Count) : Data(Data), Count(Count) {}

    INT Num() const { return Count; }
    T* GetData() const { return Data; }
    T& operator()(INT Index) const { return Data[Index]; }
    T* begin() const { return Data; }
    T* end() const { return Data + Count; }

    friend FArchive& operator<<(FArchive& Ar, TRefArray& Array) { return Ar << AR_INDEX(Array.Count); }

private:
    T* Data = nullptr;
    INT Count = 0;
};
