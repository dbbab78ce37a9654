#pragma once
// The graphics card's data, which the game's menu reads from the settings.

#include "KvTypes.h"
#include <string>

struct FCardInfo
{
    DWORD Vendor = 0, Device = 0; // PCI ids of the card; 0 if unknown
    INT Kilobytes = 0;
};

// Reads the data of the graphics card. Folder is /sys/class/drm, which has a folder for each card. DeviceFile
// and KilobytesOfDriver come from the graphics driver. They are empty and 0 if the driver doesn't report
// them.
KV_EXPORT FCardInfo ReadCardInfo(const std::string& Folder, const std::string& DeviceFile,
                                 INT KilobytesOfDriver);
KV_EXPORT void SaveCardInfo(const FCardInfo& Info); // writes the data to the settings
