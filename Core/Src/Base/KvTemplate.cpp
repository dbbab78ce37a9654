// Memory management of arrays.

#include "Core.h"

// Reports an error if an array is too large. Computes its size in 64 bits, because a count from a damaged
// file could wrap around to a small allocation.
static void CheckSize(SQWORD Count, INT ElementSize)
{
    if (Count < 0 || Count * ElementSize > MAXINT)
        GError->Logf(TEXT("Array of %i elements of %i bytes is too large"), Count, ElementSize);
}

// Takes the new capacity from ArrayMax, so callers must set that first.
void FArray::Realloc(INT ElementSize, const TCHAR* Tag)
{
    guard(TArray::Realloc);
    CheckSize(ArrayMax, ElementSize);
    Data = appRealloc(Data, DWORD(ArrayMax) * ElementSize, Tag);
    unguardf((TEXT("%i*%i"), ArrayMax, ElementSize));
}

// Returns a new capacity for Count more elements, with reserve for later ones.
INT FArray::GetGrownMax(INT Count, INT ElementSize) const
{
    const SQWORD NewNum = SQWORD(ArrayNum) + Count;
    // The reserve is 3/8 of the elements plus 32, so 100 elements get a capacity of 100 + 37 + 32
    // = 169. It keeps repeated additions from reallocating each time.
    const SQWORD NewMax = NewNum + 3 * NewNum / 8 + 32;
    CheckSize(NewMax, ElementSize);
    return INT(NewMax);
}

void FArray::Grow(INT Count, INT ElementSize)
{
    // Realloc reads the new capacity from ArrayMax. If it fails, the old value must return, or the
    // array would claim memory that it doesn't have.
    const INT OldMax = std::exchange(ArrayMax, GetGrownMax(Count, ElementSize));
    try
    {
        Realloc(ElementSize, TEXT(""));
    }
    catch (...)
    {
        ArrayMax = OldMax;
        throw;
    }
}

INT FArray::AddZeroed(INT Count, INT ElementSize)
{
    const INT Index = Add(Count, ElementSize);
    appMemzero(static_cast<BYTE*>(Data) + Index * ElementSize, Count * ElementSize);
    return Index;
}

void FArray::Insert(INT Index, INT Count, INT ElementSize)
{
    CheckRange(Index, 0);
    // Add can move the array, so the address is computed only afterwards. The gap that opens at
    // Index isn't cleared.
    const INT OldNum = Add(Count, ElementSize);
    BYTE* Address = static_cast<BYTE*>(Data) + Index * ElementSize;
    appMemmove(Address + Count * ElementSize, Address, (OldNum - Index) * ElementSize);
}

void FArray::Remove(INT Index, INT Count, INT ElementSize)
{
    CheckRange(Index, Count);
    BYTE* Address = static_cast<BYTE*>(Data) + Index * ElementSize;
    appMemmove(Address, Address + Count * ElementSize, (ArrayNum - Index - Count) * ElementSize);
    ArrayNum -= Count;

    const SQWORD Slack = ArrayMax - ArrayNum;
    // Slack is large if less than two thirds of the capacity is used, or if at least 16 KB are
    // unused. Even then, an array that isn't empty shrinks only if more than 64 elements are
    // unused, which spares small arrays frequent reallocation. With a capacity of 300, removing
    // down to 199 elements shrinks it: 597 < 600, and 101 are unused.
    const UBOOL LargeSlack = SQWORD(3) * ArrayNum < SQWORD(2) * ArrayMax || Slack * ElementSize >= 16384;
    if (LargeSlack && (Slack > 64 || ArrayNum == 0))
        Shrink(ElementSize);
}

// Slack is the whole capacity to keep. If the array already has it, the memory is reused as it is.
void FArray::Empty(INT ElementSize, INT Slack)
{
    ArrayNum = 0;
    if (ArrayMax == Slack)
        return;
    ArrayMax = Slack;
    Realloc(ElementSize, TEXT(""));
}

void FArray::Shrink(INT ElementSize)
{
    if (ArrayMax == ArrayNum)
        return;
    ArrayMax = ArrayNum;
    Realloc(ElementSize, TEXT(""));
}

void FArray::CountBytes(FArchive& Ar, INT ElementSize) const
{
    Ar.CountBytes(ArrayNum * ElementSize, ArrayMax * ElementSize);
}
