// The registry and code pages.
#include <windows.h>

#include <string>

#include "platform/platform.h"

namespace kalep::platform
{

namespace
{

constexpr const char* KEYS[] = {
    "Software\\ZAVOR\\KALEP\\LIBOPT",
    "Software\\ZAVOR\\KALEP",
    "SOFTWARE\\ZAVOR\\Pgdockctrl\\Node0",
    "Software\\ZAVOR\\Visorel\\Menu\\File\\InOut",
};

// The value's bytes; 0 when it is missing, of another type or too long.
DWORD read_value(Settings where, std::string_view name, DWORD type, void* value, DWORD size)
{
    const HKEY root = where == Settings::machine ? HKEY_LOCAL_MACHINE : HKEY_CURRENT_USER;
    const char* key = KEYS[static_cast<int>(where)];
    const LSTATUS status = RegGetValueA(root, key, std::string(name).c_str(), type, nullptr, value, &size);
    return status == ERROR_SUCCESS ? size : 0;
}

} // namespace

std::optional<u32> read_setting(Settings where, std::string_view name)
{
    DWORD value;
    if (read_value(where, name, RRF_RT_REG_DWORD, &value, sizeof value) != sizeof value) return std::nullopt;
    return value;
}

std::string read_text_setting(Settings where, std::string_view name)
{
    char text[260];
    return read_value(where, name, RRF_RT_REG_SZ, text, sizeof text) ? text : "";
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

u16 code_in_page_950(u16 character)
{
    const wchar_t wide = character;
    char bytes[2];
    const int length = WideCharToMultiByte(950, WC_NO_BEST_FIT_CHARS, &wide, 1, bytes, 2, nullptr, nullptr);
    return length == 2 ? static_cast<u16>(u8(bytes[0]) << 8 | u8(bytes[1])) : 0;
}

} // namespace kalep::platform
