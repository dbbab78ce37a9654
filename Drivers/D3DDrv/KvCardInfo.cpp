#include "KvCardInfo.h"
#include <fstream>
#include <iomanip>
#include "Core.h"

// Reads a number in C notation from a file, or returns 0
static QWORD ReadNumber(const std::string& File)
{
    QWORD Number = 0;
    std::ifstream(File) >> std::setbase(0) >> Number;
    return Number;
}

FCardInfo ReadCardInfo(const std::string& Folder, const std::string& DeviceFile, INT DriverVideoMemoryKB)
{
    const std::string Card = Folder + '/' + DeviceFile.substr(DeviceFile.rfind('/') + 1) + "/device/";
    FCardInfo Info;
    Info.Vendor = DWORD(ReadNumber(Card + "vendor"));
    Info.Device = DWORD(ReadNumber(Card + "device"));
    // Video memory in kilobytes to assume if the driver doesn't report any. The exact value doesn't matter,
    // because every card with OpenGL 3.3 has more memory than the game needs.
    constexpr INT DefaultVideoMemoryKB = 65536;
    Info.VideoMemoryKB = INT(Min<QWORD>(ReadNumber(Card + "mem_info_vram_total") / 1024, MAXINT));
    if (!Info.VideoMemoryKB)
        Info.VideoMemoryKB = DriverVideoMemoryKB > 0 ? DriverVideoMemoryKB : DefaultVideoMemoryKB;
    return Info;
}

void SaveCardInfo(const FCardInfo& Info)
{
    const TCHAR* Section = TEXT("D3DDrv.D3DRenderDevice");
    GConfig->SetInt(Section, TEXT("dwVendorId"), Info.Vendor);
    GConfig->SetInt(Section, TEXT("dwDeviceId"), Info.Device);
    GConfig->SetInt(TEXT("CARDCAP"), TEXT("VRAM"), Info.VideoMemoryKB);
}
