/*
 * Collects text in an object: log output is appended to Text, which is serialised together with
 * Pos and Top.
 */
#include "Core.h"

UTextBuffer::UTextBuffer(const TCHAR* InText) : Text(InText) {}

void UTextBuffer::Serialize(FArchive& Ar)
{
    UObject::Serialize(Ar);
    Ar << Pos << Top << Text;
}

void UTextBuffer::Serialize(const TCHAR* Data, EName Event)
{
    guard(UTextBuffer::Serialize);
    FMallocTag Tag(TEXT("FString"));
    Text += Data;
    unguardf((TEXT("(%s)"), GetFullName()));
}
