// Code modules. They stay loaded: their classes and functions are registered for good.

#include <dlfcn.h>
#include <link.h>
#include <algorithm>
#include <filesystem>
#include "Core.h"

// The plain name of a module, given alone or behind the base directory; null for anything else. A name may
// come from a file or a peer, and must not lead the loader elsewhere.
static const TCHAR* GetPlainName(const TCHAR* Name)
{
    const TCHAR* BaseDir = appBaseDir();
    if (appStrnicmp(Name, BaseDir, appStrlen(BaseDir)) == 0)
        Name += appStrlen(BaseDir);
    const TCHAR* End = Name + appStrlen(Name);
    const UBOOL Plain = std::all_of(Name, End, [](TCHAR c) { return appIsAlnum(c) || c == '_' || c == '-'; });
    return Plain && Name != End ? Name : nullptr;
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
        // Most packages have no module. One that is there and doesn't load is a fault.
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

// A handle also finds what the modules below export, which would bind one package to another's code.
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
