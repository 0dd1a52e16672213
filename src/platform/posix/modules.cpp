// Modules.
#include <dlfcn.h>
#include <elf.h>
#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <sstream>
#include <string>
#include <utility>
#include <vector>

#include "platform/platform.h"

namespace kalep::platform
{

namespace
{

std::filesystem::path own_folder()
{
    Dl_info own;
    return dladdr(reinterpret_cast<void*>(own_folder), &own) ? own.dli_fname : "";
}

// ---- Modules that do not run -------------------------------------------------------------------------
// The system runs whatever it loads. So their file is mapped as it is: what processes write there is shared.

using File = std::span<std::byte>;

// As many items as fit into the bytes; none where the file ends before.
template <typename T>
std::span<T> items(File file, u32 offset, u32 bytes)
{
    if (offset > file.size() || bytes > file.size() - offset) return {};
    return {reinterpret_cast<T*>(file.data() + offset), bytes / sizeof(T)};
}

template <typename T>
std::span<T> content(File file, const Elf32_Shdr& section)
{
    if (section.sh_type == SHT_NOBITS) return {}; // is all zeros, and not in the file
    return items<T>(file, section.sh_offset, section.sh_size);
}

void* find_in(File file, std::string_view name)
{
    const auto header = items<Elf32_Ehdr>(file, 0, sizeof(Elf32_Ehdr));
    if (header.empty() || std::memcmp(header[0].e_ident, ELFMAG, SELFMAG) != 0) return nullptr;
    const auto sections = items<Elf32_Shdr>(file, header[0].e_shoff, header[0].e_shnum * sizeof(Elf32_Shdr));
    for (const Elf32_Shdr& table : sections) {
        if (table.sh_type != SHT_DYNSYM || table.sh_link >= sections.size()) continue;
        const auto characters = content<char>(file, sections[table.sh_link]);
        const std::string_view names(characters.data(), characters.size());
        for (const Elf32_Sym& symbol : content<Elf32_Sym>(file, table)) {
            if (symbol.st_name >= names.size() || symbol.st_shndx >= sections.size()) continue;
            const std::string_view rest = names.substr(symbol.st_name);
            if (rest.substr(0, rest.find('\0')) != name) continue;
            const Elf32_Shdr& home = sections[symbol.st_shndx];
            const auto data = content<std::byte>(file, home);
            const u32 place = symbol.st_value - home.sh_addr;
            return place < data.size() ? &data[place] : nullptr;
        }
    }
    return nullptr;
}

} // namespace

Module Module::load(std::string_view name)
{
    std::vector<std::filesystem::path> folders = {
        std::filesystem::read_symlink("/proc/self/exe").parent_path(), own_folder().parent_path(),
        "/usr/lib"};
    const char* const path = std::getenv("PATH");
    std::istringstream others(path ? path : "");
    for (std::string folder; std::getline(others, folder, ':');) folders.push_back(folder);

    Module module;
    for (const std::filesystem::path& folder : folders) {
        if (folder.is_absolute()) module.handle_ = dlopen((folder / name).c_str(), RTLD_NOW | RTLD_LOCAL);
        if (module) break;
    }
    return module;
}

Module Module::map(std::string_view path)
{
    Module module;
    const int file = open(std::string(path).c_str(), O_RDWR | O_CLOEXEC);
    if (file < 0) return module;
    const off_t size = lseek(file, 0, SEEK_END);
    void* const data = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    close(file);
    if (data == MAP_FAILED) return module;
    module.handle_ = data;
    module.mapped_ = static_cast<u32>(size);
    return module;
}

Module::~Module()
{
    if (mapped_)
        munmap(handle_, mapped_);
    else if (handle_)
        dlclose(handle_);
}

Module::Module(Module&& other) noexcept
{
    *this = std::move(other);
}

Module& Module::operator=(Module&& other) noexcept
{
    std::swap(handle_, other.handle_);
    std::swap(mapped_, other.mapped_);
    return *this;
}

void* Module::find(const char* name) const
{
    if (!handle_) return nullptr;
    return mapped_ ? find_in({static_cast<std::byte*>(handle_), mapped_}, name) : dlsym(handle_, name);
}

} // namespace kalep::platform
