// The folders in which the controller keeps its programs, and which of them is the current one of a path.
#include <algorithm>

#include <kalep/program_folders.h>

#include "core/text/program_names.h"
#include "core/text/text.h"
#include "simulator/controller.h"

namespace kalep::simulator
{

namespace
{

constexpr std::string_view DRIVE = "STORAGE";
constexpr u32 CURRENT = 2;       // the kind of current folder that transfers mean, too
constexpr u32 USUAL_ENTRIES = 4; // the option of those who name none

constexpr u16 NO_SUCH_NAME = 22; // as a status

// Those that are wanted, from one on.
template <typename Entry>
Answer answer_list(const std::vector<Entry>& entries, const KernelQueueEntry& request)
{
    const std::size_t first = std::min<std::size_t>(request.arg2, entries.size());
    const std::size_t count = std::min<std::size_t>(request.arg1, entries.size() - first);
    if (count == 0) return refused(RC_NUMBER);
    return answer_of(std::vector(entries.begin() + first, entries.begin() + first + count));
}

} // namespace

Controller::Programs* Controller::folder_of(u32 path, std::string_view name)
{
    const std::size_t program = name.rfind('/') + 1;
    if (program < name.size() && !is_o_number_text(name.substr(program))) return nullptr;
    const auto found = folders.find(program == 0 ? current_folders_[path] : name.substr(0, program));
    return found == folders.end() ? nullptr : &found->second;
}

std::string* Controller::find_program(u32 path, std::string_view name)
{
    Programs* const folder = folder_of(path, name);
    if (!folder) return nullptr;
    const auto program = folder->find(parse_o_number(name));
    return program == folder->end() ? nullptr : &program->second;
}

void Controller::furnish_folders()
{
    on(0x2074, [](const KernelQueueEntry& request) {
        if (request.arg1 > 0) return refused(RC_NUMBER);
        std::vector<char> name(DRIVE.begin(), DRIVE.end());
        name.resize(12);
        return answer_of(name);
    });
    on(0x2076, [this](const KernelQueueEntry& request) {
        if (request.arg1 != CURRENT) return refused(RC_NOT_AVAILABLE);
        const std::string& folder = current_folders_[request.path_index];
        return answer_of(std::vector<char>(folder.begin(), folder.end()));
    });
    on(0x2077, [this](const KernelQueueEntry& request) -> Answer {
        if (request.arg1 != CURRENT) return refused(RC_NOT_AVAILABLE);
        const auto folder = folders.find(text_sent(request));
        if (folder == folders.end()) return {.status = NO_SUCH_NAME};
        current_folders_[request.path_index] = folder->first;
        return {};
    });

    // The names of the folders in a folder.
    const auto subfolders_of = [this](std::string_view parent) {
        std::vector<std::string> names;
        for (const auto& [path, programs] : folders)
            if (path.size() > parent.size() && path.starts_with(parent) &&
                path.find('/', parent.size()) == path.size() - 1)
                names.push_back(path.substr(parent.size(), path.size() - 1 - parent.size()));
        return names;
    };
    on(0x2078, [=, this](const KernelQueueEntry& request) {
        struct Entry {
            u32 value;
            char name[36];
        };
        if (!folders.contains(text_sent(request))) return refused(RC_DATA);
        std::vector<Entry> entries;
        for (const std::string& name : subfolders_of(text_sent(request)))
            copy_text(name, entries.emplace_back().name);
        return answer_list(entries, request);
    });
    on(0x2079, [=, this](const KernelQueueEntry& request) {
        constexpr u16 PROGRAM = 1;
        if (request.arg3 != USUAL_ENTRIES) return refused(RC_NOT_AVAILABLE);
        const auto folder = folders.find(text_sent(request));
        if (folder == folders.end()) return refused(RC_DATA);
        std::vector<FolderEntryRecord> entries;
        for (const std::string& name : subfolders_of(folder->first))
            copy_text(name, entries.emplace_back().name);
        for (const auto& [number, text] : folder->second) {
            FolderEntryRecord& entry = entries.emplace_back(FolderEntryRecord{.type = PROGRAM});
            copy_text('O' + std::to_string(number), entry.name);
        }
        return answer_list(entries, request);
    });
}

} // namespace kalep::simulator
