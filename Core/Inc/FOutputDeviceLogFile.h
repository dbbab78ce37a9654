#pragma once

#include "Core.h"

// The log file. The first line opens it, and each line is flushed. The file's name is Filename if the program
// has set it before, else the command line's, else the program's own name.
class FOutputDeviceLogFile : public FOutputDevice
{
public:
    ~FOutputDeviceLogFile();
    void Serialize(const TCHAR* Text, EName Event) override;

    FArchive* LogAr = nullptr;
    TCHAR Filename[1024] = {};

private:
    void ChooseFilename();
    void Open();
    void Write(const TCHAR* Text, EName Event);

    INT OthersBytes = 0; // written while script ran, or about what the network brought
    UBOOL Opened = 0;    // the file was opened before
    UBOOL Dead = 0;      // opening failed, or the program is ending: never try again
};
