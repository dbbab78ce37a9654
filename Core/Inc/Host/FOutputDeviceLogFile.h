#pragma once

#include "Core.h"

// Writes the log file. The first line opens the file, and each line is flushed. If the program hasn't set
// Filename by then, the command line names the file. Without such an argument, the file is named after the
// program.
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

    INT UntrustedBytes = 0; // characters logged by script and network code; their number is limited
    UBOOL Opened = 0;       // the log file was opened before, so opening it again appends to it
    UBOOL Dead = 0;         // never open the log file again: this failed, or the program is ending
};
