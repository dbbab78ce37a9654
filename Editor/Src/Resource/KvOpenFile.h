#pragma once
// A map or package file that is open in the editor. Notices when another program, such as a second editor or
// a build, has written the file since it was opened.

#include "Core.h"

class FOpenFile
{
public:
    FOpenFile() = default;
    explicit FOpenFile(const FString& InName); // reads the file's GUID, to notice later changes of the file
    FOpenFile(const FString& InName, const FGuid& InVersion) : Name(InName), Version(InVersion) {}

    const FString& GetName() const { return Name; }
    const FGuid& GetVersion() const { return Version; }

    // Call before replacing the file. If another program has written the file since the editor last read or
    // wrote it, asks the user whether to replace it. Throws a message if the user refuses.
    void CheckUnchanged() const;

private:
    FString Name;
    FGuid Version; // the GUID in the file; zeros: the file didn't exist yet
};
