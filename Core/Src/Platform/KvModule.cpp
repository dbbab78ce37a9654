// Loads code modules. They are never unloaded, as their classes and functions are registered permanently.

#include <dlfcn.h>
#include <link.h>
#include <filesystem>
#include "Core.h"

// Returns a module's name without the base directory, or null if the rest still names a folder. The name can come
// from a package or another machine, which must not make the loader open files in other folders.
static const TCHAR* GetPlainName(const TCHAR* Name)
{
    const TCHAR* BaseDir = appBaseDir();
    if (appStrnicmp(Name, BaseDir, appStrlen(BaseDir)) == 0)
        Name += appStrlen(BaseDir);
    return appGetFilePart(Name) == Name ? Name : nullptr;
}

void* appGetDllHandle(const TCHAR* Filename)
{
    checkthat(Filename);
    const TCHAR* Name = GetPlainName(Filename);
    if (!Name)
        return nullptr;
    std::error_code Error;
    for (const TCHAR* Form : {TEXT("%s%s"), TEXT("%s%s") DLLEXT, TEXT("%s_%s") DLLEXT})
    {
        const FString Path = FString::Printf(Form, appBaseDir(), Name);
        const std::string File = appToHostPath(*Path);
        if (void* Handle = dlopen(File.c_str(), RTLD_NOW | RTLD_NODELETE))
            return Handle;
        // Most packages have no module, so only a file that exists but can't be loaded is an error.
        if (const ANSICHAR* Reason = dlerror(); std::filesystem::is_regular_file(File, Error))
            GLog->Log(NAME_Warning, *appFromUtf8(Reason));
    }
    return nullptr;
}

void appFreeDllHandle(void* DllHandle)
{
    checkthat(DllHandle);
    dlclose(DllHandle);
}

// Finds an exported symbol of a code module. Returns null if the symbol belongs to another module: the handle
// also finds symbols of the modules that this one is linked with, and a package must not use another
// package's code.
void* appGetDllExport(void* DllHandle, const TCHAR* ProcName)
{
    checkthat(DllHandle);
    checkthat(ProcName);
    void* Symbol = dlsym(DllHandle, appToUtf8(ProcName).c_str());
    link_map* Module;
    Dl_info Owner;
    const UBOOL Own = Symbol && dlinfo(DllHandle, RTLD_DI_LINKMAP, &Module) == 0 && dladdr(Symbol, &Owner) &&
                      Owner.dli_fbase == reinterpret_cast<void*>(Module->l_addr);
    return Own ? Symbol : nullptr;
}
