// Settings and text.
#include <iconv.h>
#include <langinfo.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cstdlib>
#include <fstream>
#include <string>

#include "platform/platform.h"

namespace kalep::platform
{

// ---- Settings ----------------------------------------------------------------------------------------
// Files with lines like "CAS_EXEC_CONTROL_SIZE = 0x200  # a comment".

namespace
{

std::string variable_or(const char* name, const std::string& otherwise)
{
    const char* value = std::getenv(name);
    return value && *value ? value : otherwise;
}

std::string settings_file(Settings where)
{
    if (where == Settings::machine) return variable_or("KALEP_CONFIG_DIR", "/etc/kalep") + "/kalep.conf";
    return variable_or("XDG_CONFIG_HOME", variable_or("HOME", "") + "/.config") + "/kalep/libopt.conf";
}

std::string_view trimmed(std::string_view text)
{
    constexpr const char* BLANKS = " \t\r";
    const std::size_t first = text.find_first_not_of(BLANKS);
    return first == text.npos ? "" : text.substr(first, text.find_last_not_of(BLANKS) + 1 - first);
}

std::optional<u32> number(std::string_view text)
{
    const bool hexadecimal = text.starts_with("0x") || text.starts_with("0X");
    if (hexadecimal) text.remove_prefix(2);
    u32 value;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), value, hexadecimal ? 16 : 10);
    if (error != std::errc{} || end != text.end()) return std::nullopt;
    return value;
}

} // namespace

std::optional<u32> read_setting(Settings where, std::string_view name)
{
    return number(read_text_setting(where, name));
}

std::string read_text_setting(Settings where, std::string_view name)
{
    std::ifstream file(settings_file(where));
    for (std::string text; std::getline(file, text);) {
        const std::string_view line = std::string_view(text).substr(0, text.find('#'));
        const std::size_t sign = line.find('=');
        if (sign != line.npos && trimmed(line.substr(0, sign)) == name)
            return std::string(trimmed(line.substr(sign + 1)));
    }
    return {};
}

// ---- Text --------------------------------------------------------------------------------------------

namespace
{

struct CodePage {
    u16 number;
    std::string_view charset; // as locales name it, where they have it
};
constexpr CodePage CODE_PAGES[] = {
    {932, "CP932"},   {936, "GBK"},     {949, "UHC"},     {950, "BIG5"},      {1250, "CP1250"},
    {1251, "CP1251"}, {1252, "CP1252"}, {1253, "CP1253"}, {1254, "CP1254"},   {1255, "CP1255"},
    {1256, "CP1256"}, {1257, "CP1257"}, {1258, "CP1258"}, {54936, "GB18030"}, {65001, "UTF-8"},
};

} // namespace

u16 ansi_code_page()
{
    const std::string_view charset = nl_langinfo(CODESET);
    for (const CodePage& page : CODE_PAGES)
        if (page.charset == charset) return page.number;
    return 1252;
}

u32 to_utf16(u16 code_page, std::string_view text, std::span<u16> wide)
{
    const auto* page = std::ranges::find(CODE_PAGES, code_page, &CodePage::number);
    if (page == std::end(CODE_PAGES) || wide.empty()) return 0;
    const iconv_t converter = iconv_open("UTF-16LE", page->charset.data());
    if (converter == iconv_t(-1)) return 0;

    char* from = const_cast<char*>(text.data());
    char* to = reinterpret_cast<char*>(wide.data());
    std::size_t left = text.size();
    std::size_t room = wide.size_bytes();
    const auto written = [&] { return (wide.size_bytes() - room) / sizeof(u16); };
    constexpr std::size_t FAILED = -1;
    while (iconv(converter, &from, &left, &to, &room) == FAILED && errno != E2BIG && room > 0) {
        wide[written()] = 0xFFFD; // for a byte that means nothing
        to += sizeof(u16);
        room -= sizeof(u16);
        ++from;
        --left;
    }
    const bool complete = iconv(converter, nullptr, nullptr, &to, &room) != FAILED && left == 0;
    iconv_close(converter);
    return complete ? written() : 0;
}

u16 code_in_page_950(u16 character)
{
    // Else its table would be loaded anew for each character.
    [[gnu::used]] static const iconv_t in_use = iconv_open("BIG5", "UTF-16LE");
    const iconv_t converter = iconv_open("BIG5", "UTF-16LE");
    if (converter == iconv_t(-1)) return 0;
    u8 bytes[2];
    char* from = reinterpret_cast<char*>(&character);
    char* to = reinterpret_cast<char*>(bytes);
    std::size_t left = sizeof character;
    std::size_t room = sizeof bytes;
    iconv(converter, &from, &left, &to, &room);
    iconv_close(converter);
    return room == 0 ? static_cast<u16>(bytes[0] << 8 | bytes[1]) : 0;
}

} // namespace kalep::platform
