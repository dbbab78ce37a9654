#pragma once

#include "Core.h"

// The log file. It opens with the first line and is complete after each one. A program may choose the file by
// filling in Filename before that; otherwise the command line or the program's name does.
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
