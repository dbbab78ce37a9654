#pragma once
// OpenGL 3.3 without any window.

#include "KvTypes.h"
#include <memory>
#include <string>

// A context on a graphics card, for the main thread
class FGlContext
{
public:
    // On the first card that works. Null: there is none, and Error tells why. What only pretends to be a card, and draws
    // with the processor, counts when it is asked for.
    static std::shared_ptr<FGlContext> Open(bool bAllowSoftware, std::string& Error);
    ~FGlContext();
    FGlContext(const FGlContext&) = delete;
    FGlContext& operator=(const FGlContext&) = delete;

    bool MakeCurrent() const; // false: the card is gone
    const std::string& GetDeviceFile() const { return DeviceFile; }
    INT GetKilobytes() const; // of the card's memory, if its driver tells, or 0

private:
    FGlContext() = default;
    bool Start(void* Device, std::string& Error);

    void* Display = nullptr;
    void* Context = nullptr;
    std::string DeviceFile; // such as /dev/dri/card0; empty if the driver doesn't tell
};
