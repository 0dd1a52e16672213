// Modules, and the version that the library itself carries.
#include <windows.h>

#include <algorithm>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "platform/platform.h"

extern "C" IMAGE_DOS_HEADER __ImageBase; // start of this module, from the linker

namespace kalep::platform
{

namespace
{

const HMODULE OWN_MODULE = reinterpret_cast<HMODULE>(&__ImageBase);

// Empty when it is longer than paths usually are.
std::wstring path_of(HMODULE module)
{
    wchar_t path[MAX_PATH];
    const DWORD length = GetModuleFileNameW(module, path, MAX_PATH);
    return {path, length < MAX_PATH ? length : 0};
}

std::wstring folder_of(HMODULE module)
{
    const std::wstring path = path_of(module);
    return path.substr(0, path.find_last_of(L'\\') + 1);
}

std::wstring system_folder()
{
    wchar_t path[MAX_PATH];
    const UINT length = GetSystemDirectoryW(path, MAX_PATH);
    return {path, length < MAX_PATH ? length : 0};
}

std::wstring search_path()
{
    std::wstring path(GetEnvironmentVariableW(L"PATH", nullptr, 0), L'\0'); // with its terminator
    path.resize(GetEnvironmentVariableW(L"PATH", path.data(), path.size()));
    return path;
}

// Others depend on the current folder or drive.
bool is_absolute(const std::wstring& path)
{
    return path.starts_with(L"\\\\") || path.find(L":\\") == 1;
}

// ---- Modules that do not run -------------------------------------------------------------------------
// Anybody may have written one. The system's own search would load and run whatever else an export names, and
// answer places outside of the module.

using Image = std::span<std::byte>;

u32 image_size(const void* module)
{
    const std::byte* const start = static_cast<const std::byte*>(module);
    const auto& dos = *reinterpret_cast<const IMAGE_DOS_HEADER*>(start);
    return reinterpret_cast<const IMAGE_NT_HEADERS*>(start + dos.e_lfanew)->OptionalHeader.SizeOfImage;
}

template <typename T>
std::span<const T> items(Image image, u32 place, u32 count)
{
    if (place > image.size() || count > (image.size() - place) / sizeof(T)) return {};
    return {reinterpret_cast<const T*>(image.data() + place), count};
}

void* find_in(Image image, std::string_view name)
{
    const auto& dos = *reinterpret_cast<const IMAGE_DOS_HEADER*>(image.data());
    const auto& header = *reinterpret_cast<const IMAGE_NT_HEADERS*>(image.data() + dos.e_lfanew);
    const auto [start, length] = header.OptionalHeader.DataDirectory[IMAGE_DIRECTORY_ENTRY_EXPORT];
    const auto exports = items<IMAGE_EXPORT_DIRECTORY>(image, start, 1);
    if (exports.empty()) return nullptr;
    const auto names = items<DWORD>(image, exports[0].AddressOfNames, exports[0].NumberOfNames);
    const auto rows = items<WORD>(image, exports[0].AddressOfNameOrdinals, exports[0].NumberOfNames);
    const auto places = items<DWORD>(image, exports[0].AddressOfFunctions, exports[0].NumberOfFunctions);
    const std::string_view characters(reinterpret_cast<const char*>(image.data()), image.size());
    for (u32 i = 0; i < names.size() && i < rows.size(); ++i) {
        if (names[i] >= characters.size()) continue;
        const std::string_view rest = characters.substr(names[i]);
        if (rest.substr(0, rest.find('\0')) != name) continue;
        const u32 place = rows[i] < places.size() ? places[rows[i]] : 0;
        const bool elsewhere = place - start < length; // the name of another module's export stands there
        return place < image.size() && !elsewhere ? &image[place] : nullptr;
    }
    return nullptr;
}

} // namespace

Module Module::load(std::string_view name)
{
    std::vector<std::wstring> folders = {folder_of(nullptr), folder_of(OWN_MODULE), system_folder()};
    const std::wstring path = search_path();
    for (std::size_t start = 0, end; start < path.size(); start = end + 1) {
        end = std::min(path.find(L';', start), path.size());
        folders.push_back(path.substr(start, end - start));
    }

    Module module;
    for (const std::wstring& folder : folders) {
        if (!is_absolute(folder)) continue;
        const std::wstring file = folder + L'\\' + std::wstring(name.begin(), name.end());
        constexpr DWORD OF_ITS_OWN = LOAD_LIBRARY_SEARCH_DLL_LOAD_DIR | LOAD_LIBRARY_SEARCH_DEFAULT_DIRS;
        module.handle_ = LoadLibraryExW(file.c_str(), nullptr, OF_ITS_OWN); // where it finds others
        if (module) break;
    }
    return module;
}

Module Module::map(std::string_view path)
{
    Module module;
    module.handle_ = LoadLibraryExA(std::string(path).c_str(), nullptr, DONT_RESOLVE_DLL_REFERENCES);
    if (module) module.mapped_ = image_size(module.handle_);
    return module;
}

Module::~Module()
{
    if (handle_) FreeLibrary(static_cast<HMODULE>(handle_));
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
    if (mapped_) return find_in({static_cast<std::byte*>(handle_), mapped_}, name);
    return reinterpret_cast<void*>(GetProcAddress(static_cast<HMODULE>(handle_), name));
}

std::optional<FileVersion> own_version()
{
    const std::wstring path = path_of(OWN_MODULE);
    std::vector<std::byte> resource(GetFileVersionInfoSizeW(path.c_str(), nullptr));
    void* root;
    UINT size;
    if (!GetFileVersionInfoW(path.c_str(), 0, resource.size(), resource.data()) ||
        !VerQueryValueW(resource.data(), L"\\", &root, &size))
        return std::nullopt;
    const auto& info = *static_cast<const VS_FIXEDFILEINFO*>(root);
    return FileVersion{HIWORD(info.dwFileVersionMS), LOWORD(info.dwFileVersionMS),
                       HIWORD(info.dwFileVersionLS), LOWORD(info.dwFileVersionLS)};
}

} // namespace kalep::platform
