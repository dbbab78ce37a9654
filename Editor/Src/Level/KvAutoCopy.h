#pragma once
// The automatic copy of the map. What lies there is what a crash would have taken.

#include "KvEditorEngine.h"

class FAutoCopy
{
public:
    explicit FAutoCopy(UEditorEngine& InEditor) : Editor(InEditor) {}

    // Writes it if the map has changed since the last time. Returns 0 when it should have been written but couldn't; the user is
    // told once. While something is half done, such as a drag, it waits for the first tick after that.
    UBOOL Save();
    void Tick();

    // The map is saved, another one has come, or the program ends well.
    void Delete();

    // From here on it is the user's, for a program that ends without having asked him.
    void Leave() { File.Empty(); }

private:
    FString ChooseFile() const;

    UEditorEngine& Editor;
    FString File;        // empty: there is none
    INT State = 0;       // of the level in it
    UBOOL bIsToldOf = 0; // that it can't be written
    UBOOL bIsDue = 0;    // something was half done
};
