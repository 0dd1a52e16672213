// The system's notifications to the DLL, and what the compiler's run-time library needs in one.
#include <windows.h>

#include <string_view>

#include "platform/platform.h"

namespace
{

// In place of the system's GetModuleHandleA. Start-up code asks for the program's libgcc, and would leave it
// the tables by which exceptions find their way: the copy in this DLL would miss them, and end the program.
HMODULE WINAPI find_module(const char* name)
{
    if (name && std::string_view(name).starts_with("libgcc")) return nullptr;
    HMODULE module = nullptr;
    GetModuleHandleExA(GET_MODULE_HANDLE_EX_FLAG_UNCHANGED_REFCOUNT, name, &module);
    return module;
}

} // namespace

extern "C" {
extern const auto find_module_import __asm__("__imp__GetModuleHandleA@4") = find_module;

BOOL WINAPI DllMain(HINSTANCE, DWORD reason, void* process_ends)
{
    using namespace kalep::platform;
    if (reason == DLL_PROCESS_ATTACH) return on_load();
    if (reason == DLL_THREAD_DETACH) on_thread_end();
    if (reason == DLL_PROCESS_DETACH && !process_ends) on_unload();
    return TRUE;
}
}
