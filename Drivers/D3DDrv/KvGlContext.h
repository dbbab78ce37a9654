#pragma once
// An OpenGL 3.3 context without a window.

#include "Base/KvTypes.h"
#include <memory>
#include <string>

// An OpenGL context on a graphics card, for use on the main thread
class FGlContext
{
public:
    // Opens an OpenGL context on the first graphics card that works. Returns null and a reason if there is
    // none. Accepts OpenGL implementations that draw with the processor only if AllowsSoftware is set.
    static std::shared_ptr<FGlContext> Open(bool AllowsSoftware, std::string& Error);
    ~FGlContext();
    FGlContext(const FGlContext&) = delete;
    FGlContext& operator=(const FGlContext&) = delete;

    bool MakeCurrent() const; // makes this the current OpenGL context; returns false if the card has failed
    const std::string& GetDeviceFile() const { return DeviceFile; }
    INT GetVideoMemoryKB() const; // 0 if unknown

private:
    FGlContext() = default;
    bool Start(void* Device, std::string& Error);

    void* Display = nullptr;
    void* Context = nullptr;
    std::string DeviceFile; // the graphics card's file, such as /dev/dri/card0; empty if unknown
};
