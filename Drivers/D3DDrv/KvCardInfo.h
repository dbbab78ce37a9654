#pragma once
// The graphics card, as the game's menu finds it in the settings.

#include "KvTypes.h"
#include <string>

struct FCardInfo
{
    DWORD Vendor = 0, Device = 0; // 0 if nobody tells
    INT Kilobytes = 0;
};

// Folder holds a folder for each card, as /sys/class/drm does. DeviceFile is the one that the driver names, if it does, and
// KilobytesOfDriver the memory that it tells of, or 0.
KV_EXPORT FCardInfo ReadCardInfo(const std::string& Folder, const std::string& DeviceFile,
                                 INT KilobytesOfDriver);
KV_EXPORT void SaveCardInfo(const FCardInfo& Info); // into the settings
