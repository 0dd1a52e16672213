// Windows of other programs.
#include <windows.h>

#include "platform/platform.h"

namespace kalep::platform
{

namespace
{

HWND window_of(u32 window)
{
    return reinterpret_cast<HWND>(window);
}

u32 find(const char* window_class)
{
    return reinterpret_cast<u32>(FindWindowA(window_class, nullptr));
}

std::optional<u32> send(u32 window, u32 message, u32 first, u32 second, u32 milliseconds)
{
    DWORD_PTR answer;
    const LPARAM value = static_cast<LPARAM>(second);
    if (!SendMessageTimeoutA(window_of(window), message, first, value, SMTO_BLOCK, milliseconds, &answer))
        return {};
    return answer;
}

void show(u32 window, i32 command)
{
    DWORD_PTR answer;
    const bool answers = SendMessageTimeoutA(window_of(window), WM_NULL, 0, 0, SMTO_NORMAL, 1000, &answer);
    (answers ? ShowWindow : ShowWindowAsync)(window_of(window), command);
}

} // namespace

const Desktop SYSTEM_DESKTOP = {find, send, show};

} // namespace kalep::platform
