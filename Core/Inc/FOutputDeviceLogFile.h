#pragma once

#include "Core.h"

// Writes the log file. The first line opens it, and each line is flushed. The program can set Filename before
// that; otherwise, the name comes from the command line, or else is the program's name.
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

    INT OthersBytes = 0; // characters logged by script and network code; their number is limited
    UBOOL Opened = 0;    // the file was opened before, so opening it again appends to it
    UBOOL Dead = 0;      // opening failed, or the program is ending: never try again
};
