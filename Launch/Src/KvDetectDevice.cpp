// Detects the graphics card in a separate process.

#include "KvGameMenu.h"

static FString GetDoneFilename()
{
    return FString(appUserDir()) + TEXT("Detected.ini");
}

// Starts another process, which tests the graphics card. Before that, saves and unloads the settings, because
// the other process changes them. The switches for that process come first on its command line, as only the
// first occurrence of a switch counts.
void DetectRenderDevice()
{
    guard(DetectRenderDevice);
    GConfig->Flush(1);
    if (ParseParam(appCmdLine(), TEXT("nodetect")))
        return;
    GFileManager->Delete(*GetDoneFilename());
    void* Process = StartAnotherProcess(FString(TEXT("testrendev=D3DDrv.D3DRenderDevice log=Detected.log ")) +
                                        appCmdLine());
    constexpr FLOAT MaxWaitSeconds = 80.f, Step = 0.1f;
    INT ReturnCode;
    for (FLOAT Waited = 0; Process && Waited < MaxWaitSeconds && !appFileExists(*GetDoneFilename()) &&
                           !appGetProcReturnCode(Process, &ReturnCode);
         Waited += Step)
        appSleep(Step);
    unguard;
}

void TestRenderDevice(const TCHAR* ClassName)
{
    guard(TestRenderDevice);
    GLog->Logf(TEXT("Detecting %s"), ClassName);
    UClass* Class = UObject::StaticLoadClass(URenderDevice::StaticClass(), nullptr, ClassName, nullptr,
                                             LOAD_NoWarnDevice);
    GConfig->SetInt(ClassName, TEXT("DescFlags"), 2);
    // If the driver for the graphics card can't be loaded, saves a result all the same, so that the next
    // start doesn't test the card again.
    if (!Class)
    {
        GConfig->SetInt(ClassName, TEXT("dwVendorId"), 0);
        GConfig->SetInt(ClassName, TEXT("dwDeviceId"), 0);
        GConfig->SetInt(TEXT("CARDCAP"), TEXT("VRAM"), 0);
    }
    GConfig->Flush(0);
    if (Class)
    {
        URenderDevice* Device = ConstructObject<URenderDevice>(Class);
        if (Device->Init(nullptr, 0, 0, 0, 0))
            GLog->Logf(TEXT("Successfully detected %s"), ClassName);
        else
            delete Device;
        GConfig->Flush(0);
    }
    StopSavingSettings();
    delete GFileManager->CreateFileWriter(*GetDoneFilename(), 0, GNull);
    unguard;
}
