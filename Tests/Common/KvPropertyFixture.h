/*
 * Lets a test declare script types in code. A struct or class first gets its properties through
 * the Add functions, which chain them to its Children list, and LinkStruct or Finish then
 * completes it.
 */
#pragma once

#include "KvObjectFixture.h"

// Builds structs, functions and classes in the same order as loading does: adds the fields, then links them.
class FPropertyTest : public FObjectTest
{
protected:
    UStruct* NewStruct(const TCHAR* Name) { return new (Package, Name, RF_Public) UStruct(nullptr); }

    // Follows the links themselves rather than the fields, so an empty list needs no special case.
    // Fields keep the order in which they were added.
    static void Append(UStruct* Owner, UField* Field)
    {
        UField** End = &Owner->Children;
        while (*End)
            End = &(*End)->Next;
        *End = Field;
    }
    template<class T>
    T* Add(UStruct* Owner, const TCHAR* Name, INT ArrayDim = 1, DWORD Flags = 0)
    {
        T* Property = new (Owner, Name, RF_Public) T;
        Property->ArrayDim = ArrayDim;
        Property->PropertyFlags = Flags;
        Append(Owner, Property);
        return Property;
    }
    UStructProperty* AddStruct(UStruct* Owner, const TCHAR* Name, UStruct* Struct, INT ArrayDim = 1)
    {
        UStructProperty* Property = Add<UStructProperty>(Owner, Name, ArrayDim);
        Property->Struct = Struct;
        return Property;
    }
    template<class T>
    UArrayProperty* AddArray(UStruct* Owner, const TCHAR* Name)
    {
        UArrayProperty* Property = Add<UArrayProperty>(Owner, Name);
        // The element property belongs to the array property and is not appended to Owner, so it
        // doesn't count as a field of its own.
        Property->Inner = new (Property, TEXT("Inner")) T;
        return Property;
    }
    UStruct* LinkStruct(UStruct* Struct)
    {
        FArchive Ar;
        Struct->Link(Ar, 1);
        return Struct;
    }
    void Finish(UClass* Class)
    {
        LinkStruct(Class);
        // Linking has to come first, as the size of the defaults is taken from the class. Emptying
        // them discards the values of an earlier call.
        Class->Defaults.Empty();
        Class->Defaults.Add(Class->GetPropertiesSize());
        Class->GetDefaultObject()->InitClassDefaultObject(Class);
    }
};
