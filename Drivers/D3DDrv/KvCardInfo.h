#pragma once
// The graphics card's data, which the game's menu reads from the settings.

#include "Base/KvTypes.h"
#include <string>

struct FCardInfo
{
    DWORD Vendor = 0, Device = 0; // PCI ids of the graphics card; 0 if unknown
    INT VideoMemoryKB = 0;
};

// Reads the data of the graphics card. Folder is /sys/class/drm, which has a folder for each card. The
// graphics driver supplies DeviceFile and DriverVideoMemoryKB; if it doesn't report them, DeviceFile is empty
// and DriverVideoMemoryKB is 0.
KV_EXPORT FCardInfo ReadCardInfo(const std::string& Folder, const std::string& DeviceFile,
                                 INT DriverVideoMemoryKB);
KV_EXPORT void SaveCardInfo(const FCardInfo& Info); // writes the graphics card's data to the settings
