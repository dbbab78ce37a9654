#pragma once
// Lists of actors that script links by itself, such as what a pawn carries.

#include <algorithm>

#include "Core.h"

// Returns each actor of such a list once: script may have linked the list into a ring.
template<class T, class TOwner>
TArray<T*> GetScriptList(T* First, T* TOwner::*Next)
{
    TArray<T*> Found;
    for (T* Actor = First; Actor && std::find(Found.begin(), Found.end(), Actor) == Found.end();
         Actor = Actor->*Next)
        Found.AddItem(Actor);
    return Found;
}
