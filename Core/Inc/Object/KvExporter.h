#pragma once
// Exporters write objects to files of other formats.

#include "Base/KvBuffer.h"
#include "Object/KvClass.h"

// The default object of each exporter class says which classes and file types it supports. If the parameter
// Exporter of a function is null, the function uses the first class that supports the object and the file
// type.
class CORE_API KV_RECORD UExporter : public UObject
{
    KV_ABSTRACT_CLASS(UExporter, UObject, CLASS_Abstract)
public:
#define KV_MEMBERS "Members/KvExporterMembers.h"
#include "Members/KvMembers.h"
    INT TextIndent;
    BITFIELD bText : 1; // the exporter writes text: ExportText is called instead of ExportBinary
    BITFIELD bMulti : 1;

    void StaticConstructor();
    void Serialize(FArchive& Ar) override;

    // Return 1 if the object was exported
    virtual UBOOL ExportText(UObject* Object, const TCHAR* Type, FOutputDevice& Out, FFeedbackContext* Warn);
    virtual UBOOL ExportBinary(UObject* Object, const TCHAR* Type, FArchive& Ar, FFeedbackContext* Warn);

    static UExporter* FindExporter(UObject* Object, const TCHAR* FileType);
    static void ExportToArchive(UObject* Object, UExporter* Exporter, FArchive& Ar, const TCHAR* FileType);
    static void ExportToOutputDevice(UObject* Object, UExporter* Exporter, FOutputDevice& Out,
                                     const TCHAR* FileType, INT Indent);
    static UBOOL ExportToFile(UObject* Object, UExporter* Exporter, const TCHAR* Filename,
                              UBOOL NoReplaceIdentical = 0, UBOOL Prompt = 0);

protected:
    UExporter() {}
};
