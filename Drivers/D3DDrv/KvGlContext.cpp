#include "KvGlContext.h"
#define GL_GLEXT_PROTOTYPES
#include <EGL/egl.h>
#include <EGL/eglext.h>
#include <GL/gl.h>
#include <GL/glext.h>
#include <cstring>
#include "KvWorkers.h"

template<class T>
static T FindFunction(const char* Name)
{
    return reinterpret_cast<T>(eglGetProcAddress(Name));
}

static bool HasWord(const char* Words, const std::string& Word)
{
    return Words && (' ' + std::string(Words) + ' ').find(' ' + Word + ' ') != std::string::npos;
}

static bool HasExtension(const char* Name)
{
    INT Num = 0;
    glGetIntegerv(GL_NUM_EXTENSIONS, &Num);
    for (INT i = 0; i < Num; i++)
        if (!std::strcmp(reinterpret_cast<const char*>(glGetStringi(GL_EXTENSIONS, i)), Name))
            return true;
    return false;
}

std::shared_ptr<FGlContext> FGlContext::Open(bool AllowsSoftware, std::string& Error)
{
    // Blocks signals such as SIGTERM while the graphics driver creates its threads. The threads inherit this,
    // so only the main thread receives these signals and runs the program's signal handlers.
    const FBlockedSignals Blocked;
    const auto QueryDevices = FindFunction<PFNEGLQUERYDEVICESEXTPROC>("eglQueryDevicesEXT");
    const auto QueryString = FindFunction<PFNEGLQUERYDEVICESTRINGEXTPROC>("eglQueryDeviceStringEXT");
    constexpr INT MaxDevices = 32;
    EGLDeviceEXT Devices[MaxDevices];
    EGLint Num = 0;
    if (!QueryDevices || !QueryString || !QueryDevices(MaxDevices, Devices, &Num))
        Num = 0;

    Error = "there is no graphics card with a driver";
    for (INT i = 0; i < Num; i++)
    {
        if (!AllowsSoftware && HasWord(QueryString(Devices[i], EGL_EXTENSIONS), "EGL_MESA_device_software"))
            continue;
        std::shared_ptr<FGlContext> Context(new FGlContext);
        if (!Context->Start(Devices[i], Error))
            continue;
        if (HasWord(QueryString(Devices[i], EGL_EXTENSIONS), "EGL_EXT_device_drm"))
            if (const char* File = QueryString(Devices[i], EGL_DRM_DEVICE_FILE_EXT))
                Context->DeviceFile = File;
        return Context;
    }
    return nullptr;
}

bool FGlContext::Start(void* Device, std::string& Error)
{
    const auto GetDisplay = FindFunction<PFNEGLGETPLATFORMDISPLAYEXTPROC>("eglGetPlatformDisplayEXT");
    const EGLDisplay NewDisplay =
        GetDisplay ? GetDisplay(EGL_PLATFORM_DEVICE_EXT, Device, nullptr) : EGL_NO_DISPLAY;
    if (NewDisplay == EGL_NO_DISPLAY || !eglInitialize(NewDisplay, nullptr, nullptr))
    {
        Error = "the graphics card's driver doesn't start";
        return false;
    }
    Display = NewDisplay;
    eglBindAPI(EGL_OPENGL_API);

    // Asks to be notified when the graphics card is reset after it has hung. Without this, drivers kill the
    // program instead.
    const EGLint WithoutResetNotification[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_CONTEXT_MINOR_VERSION, 3,
                                               EGL_NONE};
    const EGLint WithResetNotification[] = {EGL_CONTEXT_MAJOR_VERSION,
                                            3,
                                            EGL_CONTEXT_MINOR_VERSION,
                                            3,
                                            EGL_CONTEXT_OPENGL_RESET_NOTIFICATION_STRATEGY_KHR,
                                            EGL_LOSE_CONTEXT_ON_RESET_KHR,
                                            EGL_NONE};
    for (const EGLint* Attributes : {WithResetNotification, WithoutResetNotification})
        if (!Context)
            Context = eglCreateContext(Display, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, Attributes);
    if (!Context || !MakeCurrent())
    {
        Error = "the graphics card's driver has no OpenGL 3.3";
        return false;
    }
    if (!HasExtension("GL_ARB_clip_control"))
    {
        Error = "the graphics card's driver has no GL_ARB_clip_control";
        return false;
    }
    return true;
}

FGlContext::~FGlContext()
{
    if (!Display)
        return;
    eglMakeCurrent(Display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
    if (Context)
        eglDestroyContext(Display, Context);
    eglTerminate(Display);
}

// Makes this OpenGL context the current one. Must be called for each picture, because other code in this
// process may have made another context current.
bool FGlContext::MakeCurrent() const
{
    return eglGetCurrentContext() == Context ||
           (eglBindAPI(EGL_OPENGL_API) && eglMakeCurrent(Display, EGL_NO_SURFACE, EGL_NO_SURFACE, Context));
}

INT FGlContext::GetVideoMemoryKB() const
{
    INT VideoMemoryKB = 0;
    if (MakeCurrent() && HasExtension("GL_NVX_gpu_memory_info"))
        glGetIntegerv(GL_GPU_MEMORY_INFO_TOTAL_AVAILABLE_MEMORY_NVX, &VideoMemoryKB);
    return VideoMemoryKB;
}
