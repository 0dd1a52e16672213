// The system's notifications to the DLL.
#include <windows.h>

#include "platform/platform.h"

extern "C" BOOL WINAPI DllMain(HINSTANCE, DWORD reason, void* process_ends)
{
    using namespace kalep::platform;
    if (reason == DLL_PROCESS_ATTACH) return on_load();
    if (reason == DLL_THREAD_DETACH) on_thread_end();
    if (reason == DLL_PROCESS_DETACH && !process_ends) on_unload();
    return TRUE;
}
