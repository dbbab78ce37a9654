// Package Core: the classes that others derive from. Native classes that keep something to themselves stay out of it:
// a class from a package takes the place of the native one, and knows only what is declared.

#include "KvCorePackage.h"
#include "KvMemberRows.h"

static void DeclareSubsystem()
{
    TMemberTable<USubsystem> Members;
    KV_BASE(FExec)
    ExportNativeClass(USubsystem::StaticClass());
}

static void DeclareLanguage()
{
    TMemberTable<ULanguage> Members;
    KV_VAR(ULanguage*, SuperLanguage, "native const")
    ExportNativeClass(ULanguage::StaticClass());
}

// It stores its members itself.
static void DeclareTextBuffer()
{
    TMemberTable<UTextBuffer> Members;
    KV_BASE(FOutputDevice)
    KV_VAR(INT, Pos, "native const")
    KV_VAR(INT, Top, "native const")
    KV_VAR(FString, Text, "native const")
    ExportNativeClass(UTextBuffer::StaticClass());
}

// Its members are declared from the start, as native tools need them.
static void DeclareCommandlet()
{
    ExportNativeClass(UCommandlet::StaticClass());
    DeclareNative(UCommandlet::StaticClass(), INDEX_NONE, TEXT("Main"), TEXT("int(string Parms)"));
}

void DeclareCore(UPackage* Package)
{
    DeclareObject();
    DeclareSubsystem();
    DeclareLanguage();
    DeclareTextBuffer();
    DeclareCommandlet();
}
