#pragma once
// The allocator interface, and the stack allocator for short-lived temporaries.

#include <new>
#include "Base/KvTypes.h"

// The interface of the engine's memory allocator. The program provides the allocator, and all heap
// allocations of the engine use it. The tag names the purpose of an allocation.
class CORE_API FMalloc
{
public:
    virtual void* Malloc(DWORD Count, const TCHAR* Tag) = 0;
    virtual void* Realloc(void* Block, DWORD Count, const TCHAR* Tag) = 0;
    virtual void Free(void* Block) = 0;
    virtual INT MemSize(void* Block) { return 0; }
    virtual void SetTag(const TCHAR* Tag) {}
    virtual const TCHAR* GetTag() { return nullptr; }
    virtual void DumpAllocs() = 0;
    virtual void HeapCheck() = 0;
    virtual void Init() = 0;
    virtual void Exit() = 0;
};

extern CORE_API FMalloc* GMalloc;

inline void* appMalloc(DWORD Count, const TCHAR* Tag)
{
    return GMalloc->Malloc(Count, Tag);
}
inline void* appRealloc(void* Block, DWORD Count, const TCHAR* Tag)
{
    return GMalloc->Realloc(Block, Count, Tag);
}
inline void appFree(void* Block)
{
    GMalloc->Free(Block);
}

// Makes a class use the engine's allocator. Replacing the global operators would also affect every other
// library in the process.
#define KV_OPERATOR_NEW                                                                                      \
    void* operator new(size_t Size)                                                                          \
    {                                                                                                        \
        return appMalloc(DWORD(Size), TEXT("new"));                                                          \
    }                                                                                                        \
    void* operator new(size_t, void* Address) noexcept                                                       \
    {                                                                                                        \
        return Address;                                                                                      \
    }                                                                                                        \
    void* operator new[](size_t Size)                                                                        \
    {                                                                                                        \
        return appMalloc(DWORD(Size), TEXT("new"));                                                          \
    }                                                                                                        \
    void operator delete(void* Block)                                                                        \
    {                                                                                                        \
        appFree(Block);                                                                                      \
    }                                                                                                        \
    void operator delete[](void* Block)                                                                      \
    {                                                                                                        \
        appFree(Block);                                                                                      \
    }

// Sets the tag that names the purpose of heap allocations, until the end of the scope.
class FMallocTag
{
public:
    explicit FMallocTag(const TCHAR* Tag) { GMalloc->SetTag(Tag); }
    ~FMallocTag() { GMalloc->SetTag(nullptr); }
    FMallocTag(const FMallocTag&) = delete;
    FMallocTag& operator=(const FMallocTag&) = delete;
};

// Rounds an address up to a multiple of Align, a power of two.
inline BYTE* AlignUp(BYTE* Address, INT Align)
{
    return reinterpret_cast<BYTE*>((reinterpret_cast<uintptr_t>(Address) + Align - 1) &
                                   ~uintptr_t(Align - 1));
}

// A stack allocator made of chunks. To free memory, use FMemMark: it frees everything that was allocated
// after the mark was made.
class CORE_API FMemStack
{
public:
    void Init(INT DefaultChunkSize, const TCHAR* Name);
    void Tick();
    void Exit();

    BYTE* PushBytes(INT AllocSize, INT Align)
    {
        BYTE* Result = AlignUp(Top, Align);
        if (Top && AllocSize <= End - Result) [[likely]]
        {
            Top = Result + AllocSize;
            return Result;
        }
        return PushInNewChunk(AllocSize, Align);
    }

    INT GetByteCount() const;

private:
    friend class FMemMark;
    struct FTaggedMemory
    {
        FTaggedMemory* Next;
        INT DataSize;
        BYTE* Data() { return reinterpret_cast<BYTE*>(this + 1); }
    };

    BYTE* PushInNewChunk(INT AllocSize, INT Align);
    void AllocateNewChunk(INT MinSize);
    void FreeChunks(FTaggedMemory* NewTopChunk);

    BYTE* Top = nullptr;
    BYTE* End = nullptr;
    INT DefaultChunkSize = 0;
    FTaggedMemory* TopChunk = nullptr;
    const TCHAR* Name = nullptr;
    static FTaggedMemory* UnusedChunks;
};

extern CORE_API FMemStack GMem;

// A mark in a memory stack. It stores the stack's current position. Pop returns to this position, which frees
// everything that was allocated since then. If a stack has several marks, pop the newest one first.
class CORE_API FMemMark
{
public:
    FMemMark() = default;
    explicit FMemMark(FMemStack& Mem) : Mem(&Mem), Top(Mem.Top), SavedChunk(Mem.TopChunk) {}
    void Pop()
    {
        if (SavedChunk != Mem->TopChunk)
            Mem->FreeChunks(SavedChunk);
        Mem->Top = Top;
    }

private:
    FMemStack* Mem = nullptr;
    BYTE* Top = nullptr;
    FMemStack::FTaggedMemory* SavedChunk = nullptr;
};

// Frees everything that a scope allocates on a memory stack.
class FMemScope
{
public:
    explicit FMemScope(FMemStack& Mem) : Mark(Mem) {}
    ~FMemScope() { Mark.Pop(); }
    FMemScope(const FMemScope&) = delete;
    FMemScope& operator=(const FMemScope&) = delete;

private:
    FMemMark Mark;
};

// Memory-stack allocation in place of the heap: new(GMem, 16) BYTE[Size].
inline void* operator new(size_t Size, FMemStack& Mem, INT Align = 8)
{
    return Mem.PushBytes(INT(Size), Align);
}
inline void* operator new[](size_t Size, FMemStack& Mem, INT Align = 8)
{
    return Mem.PushBytes(INT(Size), Align);
}
inline void operator delete(void*, FMemStack&, INT) {}
inline void operator delete[](void*, FMemStack&, INT) {}
