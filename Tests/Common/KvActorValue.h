#pragma once
// Reads values of a level's actors, such as Gate.Location.Z, for tests that are written as text.

#include <sstream>
#include <stdexcept>
#include <string>

#include "Engine.h"

// Finds an actor by its name, or else any actor of a class with that name. Returns null if there is none.
inline AActor* FindActor(const ULevel* Level, const std::string& Name)
{
    const FString Wanted = appFromUtf8(Name);
    AActor* OfClass = nullptr;
    for (AActor* Actor : Level->Actors)
        if (Actor && !Actor->bDeleteMe)
        {
            if (Wanted == Actor->GetName())
                return Actor;
            if (Wanted == Actor->GetClass()->GetName())
                OfClass = Actor;
        }
    return OfClass;
}

// Follows a path of member names, separated by dots, from object to object or struct. Returns the last member
// as text, and "None" if an object on the way is missing.
inline std::string GetActorValue(AActor* Actor, std::istream& Parts)
{
    UObject* Object = Actor;
    UStruct* Record = Object ? Object->GetClass() : nullptr;
    BYTE* Data = reinterpret_cast<BYTE*>(Object);
    FString Value = Object ? Object->GetName() : TEXT("None");
    for (std::string Part; Record && std::getline(Parts, Part, '.');)
    {
        const UProperty* Property = FindField(Record, *appFromUtf8(Part));
        if (!Property)
            throw std::runtime_error("there is no " + Part);
        Data += Property->Offset;
        Record = nullptr;
        Value.Empty();
        Property->ExportTextItem(Value, Data, nullptr, 0);
        if (const auto* Struct = Cast<UStructProperty>(Property))
            Record = Struct->Struct;
        else if (Property->IsA(UObjectProperty::StaticClass()))
        {
            Object = *reinterpret_cast<UObject**>(Data);
            Record = Object ? Object->GetClass() : nullptr;
            Value = Object ? Object->GetName() : TEXT("None");
            Data = reinterpret_cast<BYTE*>(Object);
        }
    }
    return appToUtf8(*Value);
}
