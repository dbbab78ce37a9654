#pragma once

#include "Script/KvEvent.h"

// A tool that runs from the command line.
class CORE_API KV_RECORD UCommandlet : public UObject
{
    KV_OBJECT_CLASS(UCommandlet, UObject, CLASS_Transient | CLASS_Abstract | CLASS_Localized)
public:
#define KV_MEMBERS "Members/KvCommandletMembers.h"
#include "Members/KvMembers.h"

    void StaticConstructor();
    // Returns the program's exit code. Write messages for the user to GWarn: kvcc prints them on standard error. Write
    // results to GLog as NAME_Heading, for standard output. If bLogToConsole is set, kvcc prints the whole log there.
    virtual INT Main(const TCHAR* Parms);

protected:
    UCommandlet() {}
};
static_assert(sizeof(UCommandlet) == 476);

// Declares a tool that makes packages; the body of its Main follows:
//
//     KV_MAKER(UMakeMeshesCommandlet, "Makes the game's meshes")
//
// If the tool has parameters, list them after the summary: "exportmap MAP FILE". If the user gives none, kvcc
// shows this text instead of running the tool.
//
// The tool runs as client, server and editor at once, so that it also saves objects that are meant for only
// one of them.
#define KV_MAKER(TClass, Summary, ...)                                                                       \
    class KV_EXPORT KV_RECORD TClass : public UCommandlet                                                    \
    {                                                                                                        \
        KV_OBJECT_CLASS(TClass, UCommandlet, CLASS_Transient)                                                \
    public:                                                                                                  \
        void StaticConstructor()                                                                             \
        {                                                                                                    \
            HelpSummary = TEXT(Summary);                                                                     \
            __VA_OPT__(HelpUsage = TEXT(__VA_ARGS__);)                                                       \
            bServer = bClient = bEditor = 1;                                                                 \
            bShowErrorCount = 1;                                                                             \
        }                                                                                                    \
        INT Main(const TCHAR* Parms) override;                                                               \
    };                                                                                                       \
    KV_IMPLEMENT_CLASS(TClass)
