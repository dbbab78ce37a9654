#pragma once
// Factories make objects, from nothing or from a file.

#include "Object/KvClass.h"

// The default object of each factory class says which class it makes and which files it reads. An import
// makes an instance of each factory that it tries.
class CORE_API KV_RECORD UFactory : public UObject
{
    KV_ABSTRACT_CLASS(UFactory, UObject, CLASS_Abstract)
public:
#define KV_MEMBERS "Members/KvFactoryMembers.h"
#include "Members/KvMembers.h"
    BITFIELD bCreateNew : 1; // the factory makes new objects without a file
    BITFIELD bShowProperties : 1;
    BITFIELD bShowCategories : 1;
    BITFIELD bText : 1; // the factory reads text: FactoryCreateText is called instead of FactoryCreateBinary
    BITFIELD bMulti : 1;
    // Factories with lower values are tried first. Those with negative values are never tried automatically.
    INT AutoPriority;

    void StaticConstructor();
    void Serialize(FArchive& Ar) override;

    // Make an object and return it, or return null on failure
    virtual UObject* FactoryCreateText(UClass* Class, UObject* InParent, FName Name, DWORD Flags,
                                       UObject* Context, const TCHAR* Type, const TCHAR*& Buffer,
                                       const TCHAR* BufferEnd, FFeedbackContext* Warn);
    virtual UObject* FactoryCreateBinary(UClass* Class, UObject* InParent, FName Name, DWORD Flags,
                                         UObject* Context, const TCHAR* Type, const BYTE*& Buffer,
                                         const BYTE* BufferEnd, FFeedbackContext* Warn);
    virtual UObject* FactoryCreateNew(UClass* Class, UObject* InParent, FName Name, DWORD Flags,
                                      UObject* Context, FFeedbackContext* Warn);

    // Imports a file as an object of the class. If Filename is empty, makes a new object instead.
    static UObject* StaticImportObject(UClass* Class, UObject* InOuter, FName Name, DWORD Flags,
                                       const TCHAR* Filename = TEXT(""), UObject* Context = nullptr,
                                       UFactory* InFactory = nullptr, const TCHAR* Parms = nullptr,
                                       FFeedbackContext* Warn = GWarn);

protected:
    UFactory();
};

// Imports a text file as a text buffer.
class CORE_API KV_RECORD UTextBufferFactory : public UFactory
{
    KV_OBJECT_CLASS(UTextBufferFactory, UFactory, 0)
public:
    void StaticConstructor();
    UObject* FactoryCreateText(UClass* Class, UObject* InParent, FName Name, DWORD Flags, UObject* Context,
                               const TCHAR* Type, const TCHAR*& Buffer, const TCHAR* BufferEnd,
                               FFeedbackContext* Warn) override;

protected:
    UTextBufferFactory() {}
};
