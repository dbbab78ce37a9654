// Functions for files and folders that several programs share, such as locks.

#include <cerrno>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>
#include "Core.h"

// Locks a folder; returns null if another program has locked it. The lock belongs to an open handle, so it
// ends even if the program is killed. On a file system without locks, locking always succeeds.
void* appLockFolder(const TCHAR* Path)
{
    const INT Handle = open(appToHostPath(Path).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (Handle < 0)
        return nullptr;
    if (flock(Handle, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK)
    {
        close(Handle);
        return nullptr;
    }
    return reinterpret_cast<void*>(Handle + 1);
}

void appUnlockFolder(void* Lock)
{
    if (Lock)
        close(INT(reinterpret_cast<uintptr_t>(Lock)) - 1);
}

UBOOL appSyncFile(const TCHAR* Path)
{
    const INT Handle = open(appToHostPath(Path).c_str(), O_RDONLY | O_CLOEXEC);
    const UBOOL Synced = Handle >= 0 && fsync(Handle) == 0;
    close(Handle);
    return Synced;
}
