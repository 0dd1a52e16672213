#include "core/text/program_names.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <cstring>

#include "core/node_work_area.h"

namespace kalep
{

namespace
{

bool is_digit(char character)
{
    return character >= '0' && character <= '9';
}

// A text that grows in the room of its caller and is cut where that ends.
struct Joined {
    std::span<char> room;
    u32 length = 0;

    Joined& operator<<(std::string_view part)
    {
        length += part.copy(room.data() + length, room.size() - 1 - length);
        room[length] = 0;
        return *this;
    }
};

} // namespace

const char* format_o_number(u32 number, ProgramName& name)
{
    if (number == MDI_PROGRAM) return std::strcpy(name, "MDI");
    std::snprintf(name, sizeof name, "O%u", number);
    return name;
}

u32 parse_o_number(Text path)
{
    if (path == "MDI") return MDI_PROGRAM;

    const std::string_view name = path.substr(path.rfind('/') + 1);
    if (!name.starts_with('O')) return 0;
    u32 number = 0;
    const auto [end, error] = std::from_chars(name.data() + 1, name.data() + name.size(), number);
    const bool is_number = error == std::errc() && end == name.data() + name.size();
    return is_number && number != MDI_PROGRAM ? number : 0;
}

bool is_o_number_text(Text text)
{
    return text.size() >= 2 && text.size() <= 9 && text[0] == 'O' &&
           std::ranges::all_of(text.substr(1), is_digit);
}

i32 pad_o_number(const HandleRecord& record, Text name, ProgramName& padded)
{
    const Text zeros = record.node_work_area->paths[record.path_index].o8_programs ? "O00000000" : "O0000";
    const std::string_view digits = name.substr(name.empty() ? 0 : 1);
    copy_text(zeros, padded);
    if (digits.size() >= zeros.size()) return -1;
    digits.copy(padded + zeros.size() - digits.size(), digits.size());
    return 0;
}

void pad_last_o_number(const HandleRecord& record, std::span<char> path)
{
    const std::string_view text(path.data(), std::ranges::find(path, '\0') - path.begin());
    const std::size_t start = text.rfind('/') + 1;
    const Text name = text.substr(start);
    ProgramName padded;
    if (!record.options[OPTION_PADDED_NAMES] || !is_o_number_text(name) ||
        pad_o_number(record, name, padded) != 0)
        return;
    const Text number = padded;
    if (start + number.size() < path.size()) copy_text(number, path.subspan(start, number.size() + 1));
}

u32 build_folder_name_arg(Text folder, Text name, FolderArgument& argument)
{
    if (folder.size() > 245) return FOLDER_TOO_LONG;
    if (name.size() > 234) return NAME_TOO_LONG;

    Joined text{argument};
    if (folder.empty() || folder.starts_with("//"))
        text << folder;
    else
        text << "<" << folder << ">";
    if (!name.empty()) text << (folder.empty() ? "\"" : ",\"") << name << "\"";
    return text.length + 1;
}

u32 build_quoted_folder_arg(Text folder, Text name, FolderArgument& argument)
{
    Joined text{std::span(argument).first(272)};
    text << "<" << folder << ">";
    if (!name.empty()) text << "\"" << name << "\"";
    return text.length;
}

} // namespace kalep
