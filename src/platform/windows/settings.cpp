// The registry and code pages.
#include <windows.h>

#include <string>

#include "platform/platform.h"

namespace kalep::platform
{

std::optional<u32> read_setting(Settings where, std::string_view name)
{
    const bool user = where == Settings::user;
    DWORD value;
    DWORD size = sizeof value;
    const LSTATUS status = RegGetValueA(user ? HKEY_CURRENT_USER : HKEY_LOCAL_MACHINE,
                                        user ? "Software\\ZAVOR\\KALEP\\LIBOPT" : "Software\\ZAVOR\\KALEP",
                                        std::string(name).c_str(), RRF_RT_REG_DWORD, nullptr, &value, &size);
    if (status != ERROR_SUCCESS || size != sizeof value) return std::nullopt;
    return value;
}

u16 ansi_code_page()
{
    return static_cast<u16>(GetACP());
}

u32 to_utf16(u16 code_page, std::string_view text, std::span<u16> wide)
{
    // No room would mean to ask how much is needed.
    if (wide.empty()) return 0;
    // Not every system has GB 18030. Its characters of two bytes are those of GBK.
    if (code_page == 54936 && !IsValidCodePage(code_page)) code_page = 936;
    return MultiByteToWideChar(code_page, 0, text.data(), static_cast<int>(text.size()),
                               reinterpret_cast<wchar_t*>(wide.data()), static_cast<int>(wide.size()));
}

} // namespace kalep::platform
