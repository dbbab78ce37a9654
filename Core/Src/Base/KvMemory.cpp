#include "Core.h"

FMemStack::FTaggedMemory* FMemStack::UnusedChunks = nullptr;

void FMemStack::Init(INT InDefaultChunkSize, const TCHAR* InName)
{
    Top = End = nullptr;
    TopChunk = nullptr;
    DefaultChunkSize = InDefaultChunkSize;
    Name = InName;
}

void FMemStack::Tick()
{
    guard(FMemStack::InitStack);
    checktext(TopChunk == nullptr, "TopChunk==NULL");
    unguard;
}

void FMemStack::Exit()
{
    Tick();
    while (FTaggedMemory* Chunk = UnusedChunks)
    {
        UnusedChunks = Chunk->Next;
        appFree(Chunk);
    }
}

INT FMemStack::GetByteCount() const
{
    INT Count = 0;
    for (FTaggedMemory* Chunk = TopChunk; Chunk; Chunk = Chunk->Next)
        Count += Chunk == TopChunk ? INT(Top - Chunk->Data()) : Chunk->DataSize;
    return Count;
}

BYTE* FMemStack::PushInNewChunk(INT AllocSize, INT Align)
{
    AllocateNewChunk(AllocSize + Align);
    BYTE* Result = AlignUp(Top, Align);
    Top = Result + AllocSize;
    return Result;
}

void FMemStack::AllocateNewChunk(INT MinSize)
{
    guard(FMemStack::AllocateNewChunk);
    FTaggedMemory** Link = &UnusedChunks;
    while (*Link && (*Link)->DataSize < MinSize)
        Link = &(*Link)->Next;
    FTaggedMemory* Chunk = *Link;
    if (Chunk)
        *Link = Chunk->Next;
    else
    {
        const INT DataSize = Max(MinSize, DefaultChunkSize - INT(sizeof(FTaggedMemory)));
        Chunk = static_cast<FTaggedMemory*>(appMalloc(DataSize + sizeof(FTaggedMemory), Name));
        Chunk->DataSize = DataSize;
    }
    Chunk->Next = TopChunk;
    TopChunk = Chunk;
    Top = Chunk->Data();
    End = Top + Chunk->DataSize;
    unguard;
}

void FMemStack::FreeChunks(FTaggedMemory* NewTopChunk)
{
    while (TopChunk != NewTopChunk)
    {
        FTaggedMemory* Chunk = TopChunk;
        TopChunk = Chunk->Next;
        Chunk->Next = UnusedChunks;
        UnusedChunks = Chunk;
    }
    Top = TopChunk ? TopChunk->Data() : nullptr;
    End = TopChunk ? Top + TopChunk->DataSize : nullptr;
}
