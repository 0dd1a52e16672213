// A stand-in for Pgdock.dll. Its image of a memory card is a folder with a file for each program. A program's
// head is kept as "O" and 8 digits. Tests make it refuse a text that says so: "(ANSWER 48)".
#include "cnc/programs/transfer/pgdock.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <optional>
#include <sstream>

using kalep::i16;
using kalep::Pgdock;
using kalep::PgdockEntry;
using kalep::u32;
namespace fs = std::filesystem;

namespace
{

enum Refusal : i16 { FAILED = 1, NO_SUCH_PROGRAM = 2 };
constexpr u32 THE_ONLY_ONE = 1; // listing or program that is open

struct Program {
    fs::path file;
    std::string text;
    std::size_t place = 0;
};

struct Image {
    fs::path folder;
    bool is_written;
    std::string current = "//";
    std::optional<std::map<std::string, bool>> listing = {}; // names, and whether they are programs
    std::optional<Program> program = {};
};
std::optional<Image> image;

// "O" and a number; nothing for other names.
std::optional<u32> number_of(const std::string& name)
{
    const std::size_t end = name.find_first_not_of("0123456789", 1);
    if (name.empty() || name[0] != 'O' || name.size() == 1 || end != name.npos) return {};
    return std::strtoul(name.c_str() + 1, nullptr, 10);
}

// The file or folder of a path. Nothing when a name would lead out of the image.
std::optional<fs::path> place_of(const std::string& path)
{
    fs::path place = image->folder;
    std::istringstream names(path);
    for (std::string name; std::getline(names, name, '/');) {
        if (name == "." || name == ".." || name.find_first_of("\\:") != name.npos) return {};
        if (const auto number = number_of(name)) name = "O" + std::to_string(*number);
        if (!name.empty()) place /= name;
    }
    return place;
}

// The head of a program, as it is kept.
std::string with_8_digits(std::string text)
{
    const std::size_t end = text.find_first_not_of("0123456789", 1);
    if (text.empty() || (text[0] != 'O' && text[0] != ':') || end == 1) return text;
    char head[16];
    std::snprintf(head, sizeof head, "O%08lu", std::strtoul(text.c_str() + 1, nullptr, 10));
    return head + (end == text.npos ? "" : text.substr(end));
}

bool is_open(u32 program)
{
    return image && image->program && program == THE_ONLY_ONE;
}

} // namespace

extern "C" {

i16 KALEP_CALL zbin_open2(const char* location, u32 mode)
{
    if (image || !fs::is_directory(location)) return FAILED;
    image = {location, mode == Pgdock::WRITE};
    return 0;
}

i16 KALEP_CALL zbin_close()
{
    if (!image) return FAILED;
    image.reset();
    return 0;
}

i16 KALEP_CALL zbin_get_current_folder(u32, char* path)
{
    if (!image) return FAILED;
    std::strcpy(path, image->current.c_str());
    return 0;
}

i16 KALEP_CALL zbin_set_current_folder(const char* path)
{
    const auto folder = image ? place_of(path) : std::nullopt;
    if (!folder || !fs::is_directory(*folder)) return FAILED;
    image->current = path;
    return 0;
}

i16 KALEP_CALL zbin_findnext(u32, PgdockEntry* entry)
{
    if (!image || !image->listing || image->listing->empty()) return FAILED;
    const auto first = image->listing->begin();
    *entry = {.word = first->second};
    kalep::copy_string(first->first, entry->name);
    image->listing->erase(first);
    return 0;
}

i16 KALEP_CALL zbin_findfirst(const char* pattern, PgdockEntry* entry, u32* listing)
{
    const std::string folder(pattern);
    const auto place =
        image && folder.ends_with("/*") ? place_of(folder.substr(0, folder.size() - 1)) : std::nullopt;
    if (!place || !fs::is_directory(*place)) return FAILED;
    image->listing.emplace();
    for (const auto& file : fs::directory_iterator(*place))
        (*image->listing)[file.path().filename().string()] = file.is_regular_file();
    *listing = THE_ONLY_ONE;
    return zbin_findnext(*listing, entry);
}

i16 KALEP_CALL zbin_findclose(u32)
{
    if (!image || !image->listing) return FAILED;
    image->listing.reset();
    return 0;
}

// A program that is written begins anew.
i16 KALEP_CALL zbin_open_program(const char* name, u32* program)
{
    const auto file = image && !image->program ? place_of(image->current + name) : std::nullopt;
    if (!file) return FAILED;
    std::string text;
    if (!image->is_written) {
        std::ifstream stored(*file, std::ios::binary);
        if (!stored) return NO_SUCH_PROGRAM;
        text.assign(std::istreambuf_iterator<char>(stored), {});
    }
    image->program = {*file, text};
    *program = THE_ONLY_ONE;
    return 0;
}

i16 KALEP_CALL zbin_close_program(u32 program)
{
    if (!is_open(program)) return FAILED;
    if (image->is_written) std::ofstream(image->program->file, std::ios::binary) << image->program->text;
    image->program.reset();
    return 0;
}

i16 KALEP_CALL zbin_seek(u32 program, u32 distance, u32 from)
{
    if (!is_open(program) || distance != 0 || from != Pgdock::START) return FAILED;
    image->program->place = 0;
    return 0;
}

i16 KALEP_CALL zbin_read(u32 program, char* text, u32* count)
{
    if (!is_open(program) || *count > 4096) return FAILED;
    *count = image->program->text.copy(text, *count, image->program->place);
    image->program->place += *count;
    return 0;
}

i16 KALEP_CALL zbin_write(u32 program, const char* text, u32* count)
{
    if (!is_open(program) || !image->is_written) return FAILED;
    const std::string piece(text, *count);
    if (const std::size_t wanted = piece.find("(ANSWER "); wanted != piece.npos)
        return static_cast<i16>(std::atoi(piece.c_str() + wanted + 8));
    std::string& stored = image->program->text;
    stored += stored.empty() ? with_8_digits(piece) : piece;
    return 0;
}

i16 KALEP_CALL zbin_get_program_entry(u32 program, PgdockEntry* entry)
{
    if (!is_open(program)) return FAILED;
    const std::string name = image->program->file.filename().string();
    *entry = {.word = number_of(name).value_or(0)};
    kalep::copy_string(name, entry->name);
    return 0;
}

i16 KALEP_CALL zbin_verify(const char* text, u32 length, void*, u32, u32)
{
    return std::string_view(text, length).find('\0') == std::string_view::npos ? 0 : FAILED;
}

// A program is in use while it is open.
i16 KALEP_CALL zbin_open_program_check(const char* path, u32, u32* in_use)
{
    *in_use = image && image->program && place_of(path) == image->program->file;
    return 0;
}
}

// They are what the library takes them for.
[[maybe_unused]] constexpr Pgdock ENTRIES = {
    zbin_open2,
    zbin_close,
    zbin_get_current_folder,
    zbin_set_current_folder,
    zbin_findfirst,
    zbin_findnext,
    zbin_findclose,
    zbin_open_program,
    zbin_close_program,
    zbin_seek,
    zbin_read,
    zbin_write,
    zbin_get_program_entry,
    zbin_verify,
    zbin_open_program_check,
};
