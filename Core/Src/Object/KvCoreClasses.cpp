// The classes that Core registers itself, and their member tables. Class Object has a file of its own.

#include "Core.h"
#include "Package/KvCoreNet.h"

// Runs KV_IMPLEMENT_CLASS once for each listed class, from the script structure and property types
// down to packages, linkers, factories and exporters. After that, each class with a member table
// gets a block that sets KV_CLASS to the class and KV_MEMBERS to its table, and then includes
// KvDeclareClass.h, which works on that pair. Both macros must be set before the include. No block
// undefines them, so the included header has to: defining a macro again with different text is an
// error in C++. A further class with a member table needs a KV_IMPLEMENT_CLASS line and a block of
// its own.
KV_IMPLEMENT_CLASS(UField)
KV_IMPLEMENT_CLASS(UStruct)
KV_IMPLEMENT_CLASS(UState)
KV_IMPLEMENT_CLASS(UClass)
KV_IMPLEMENT_CLASS(UFunction)
KV_IMPLEMENT_CLASS(UConst)
KV_IMPLEMENT_CLASS(UEnum)

KV_IMPLEMENT_CLASS(UProperty)
KV_IMPLEMENT_CLASS(UByteProperty)
KV_IMPLEMENT_CLASS(UIntProperty)
KV_IMPLEMENT_CLASS(UBoolProperty)
KV_IMPLEMENT_CLASS(UFloatProperty)
KV_IMPLEMENT_CLASS(UObjectProperty)
KV_IMPLEMENT_CLASS(UClassProperty)
KV_IMPLEMENT_CLASS(UNameProperty)
KV_IMPLEMENT_CLASS(UStrProperty)
KV_IMPLEMENT_CLASS(UFixedArrayProperty)
KV_IMPLEMENT_CLASS(UArrayProperty)
KV_IMPLEMENT_CLASS(UMapProperty)
KV_IMPLEMENT_CLASS(UStructProperty)

KV_IMPLEMENT_CLASS(UTextBuffer)
KV_IMPLEMENT_CLASS(UPackage)
KV_IMPLEMENT_CLASS(USubsystem)
KV_IMPLEMENT_CLASS(USystem)
KV_IMPLEMENT_CLASS(UCommandlet)
KV_IMPLEMENT_CLASS(ULanguage)
KV_IMPLEMENT_CLASS(ULinker)
KV_IMPLEMENT_CLASS(ULinkerLoad)
KV_IMPLEMENT_CLASS(ULinkerSave)
KV_IMPLEMENT_CLASS(UPackageMap)
KV_IMPLEMENT_CLASS(UFactory)
KV_IMPLEMENT_CLASS(UTextBufferFactory)
KV_IMPLEMENT_CLASS(UExporter)

#define KV_CLASS UCommandlet
#define KV_MEMBERS "Members/KvCommandletMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS UExporter
#define KV_MEMBERS "Members/KvExporterMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS UFactory
#define KV_MEMBERS "Members/KvFactoryMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS ULanguage
#define KV_MEMBERS "Members/KvLanguageMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS USubsystem
#define KV_MEMBERS "Members/KvSubsystemMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS USystem
#define KV_MEMBERS "Members/KvSystemMembers.h"
#include "Members/KvDeclareClass.h"

#define KV_CLASS UTextBuffer
#define KV_MEMBERS "Members/KvTextBufferMembers.h"
#include "Members/KvDeclareClass.h"
