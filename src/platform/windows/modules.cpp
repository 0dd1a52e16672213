// Modules, and the version that the library itself carries.
#include <windows.h>

#include <algorithm>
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
    return module;
}

Module::~Module()
{
    if (handle_) FreeLibrary(static_cast<HMODULE>(handle_));
}

Module::Module(Module&& other) noexcept : handle_(std::exchange(other.handle_, nullptr)) {}

Module& Module::operator=(Module&& other) noexcept
{
    std::swap(handle_, other.handle_);
    return *this;
}

void* Module::find(const char* name) const
{
    if (!handle_) return nullptr;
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
