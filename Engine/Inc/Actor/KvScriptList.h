#pragma once
// Linked lists of actors that script code maintains, such as a pawn's inventory.

#include <algorithm>

#include "Core.h"

// Returns the actors of a linked list. Stops at the first repeated actor, because faulty script can link a
// list into a ring.
template<class T, class TOwner>
TArray<T*> GetScriptList(T* First, T* TOwner::*Next)
{
    TArray<T*> Found;
    for (T* Actor = First; Actor && std::find(Found.begin(), Found.end(), Actor) == Found.end();
         Actor = Actor->*Next)
        Found.AddItem(Actor);
    return Found;
}
