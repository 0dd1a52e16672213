#include "core/pmc/objects.h"

#include <algorithm>

#include "core/handle_record.h"
#include "core/link/views.h"

namespace kalep
{

namespace
{

struct Kinds {
    u16 first, last;
};
constexpr Kinds GLOBAL[] = {{0, 0},     {8, 8},     {36, 41},   {128, 135},
                            {144, 145}, {160, 160}, {162, 165}, {181, 181}};
constexpr Kinds OF_PROGRAM[] = {{1, 2}, {5, 7}, {9, 9}, {170, 173}};

bool has(std::span<const Kinds> list, u32 kind)
{
    return std::ranges::any_of(list,
                               [=](const Kinds& kinds) { return kind >= kinds.first && kind <= kinds.last; });
}

// The status words of a program, by the kinds that they stand for. Kind 8 is looked up as kind 5.
constexpr u16 WATCHED[] = {1, 2, 3, 4, 5, 6, 7, 9, 16, 180, 25, 27, 181};

} // namespace

PmcScope pmc_current_scope(const HandleRecord& record)
{
    return pmc_scope(record.pmc_handle_area->path, record.pmc_handle_area->program);
}

PmcScope pmc_scope_on(const HandleRecord& record, u32 path)
{
    return path == record.pmc_handle_area->path ? pmc_current_scope(record) : path;
}

bool pmc_scope_valid(const HandleRecord& record, PmcScope scope)
{
    return pmc_program_record(*record.pmc_handle_area->node, scope & 0xFFFF, scope >> 16) != nullptr;
}

bool pmc_is_global(u32 kind)
{
    return has(GLOBAL, kind);
}

bool pmc_is_of_program(u32 kind)
{
    return has(OF_PROGRAM, kind);
}

PmcScope pmc_scope_of(u32 kind, PmcScope in)
{
    if (pmc_is_global(kind)) return 0;
    return pmc_is_of_program(kind) ? in : in & 0xFFFF;
}

PmcState pmc_object_state(const HandleRecord& record, PmcScope scope, u32 kind, u16& counter)
{
    counter = 0;
    const auto* word = std::ranges::find(WATCHED, kind == PMC_ALL_SYMBOLS ? u32{PMC_SYMBOLS} : kind);
    if (word == std::end(WATCHED)) return PmcState::good;
    const PmcNodeWorkArea& node = *record.pmc_handle_area->node;
    // The symbols of all paths are good when those of each path are.
    const u32 last = kind == PMC_ALL_SYMBOLS ? node.path_count - 1u : scope & 0xFFFF;
    for (u32 path = scope & 0xFFFF; path <= last; ++path) {
        const PmcProgramRecord* program = pmc_program_record(node, path, scope >> 16);
        const std::size_t index = word - WATCHED;
        if (!program || index >= program->status.size()) return PmcState::unknown;
        const u32 status = watched(program->status[index]);
        counter += status >> 16; // a change of any path counts
        if ((status & 0xFFFF) == 0xFFFF) return PmcState::gone;
        if ((status & 0xFFFF) == 1) return PmcState::changing;
    }
    return PmcState::good;
}

i16 pmc_read_object_status(const HandleRecord& record, PmcScope scope, u32 kind, u16& counter)
{
    constexpr i16 RESULTS[] = {RC_OK, RC_DATA, RC_REJECTED, RC_UNKNOWN}; // as in PmcState
    return RESULTS[static_cast<int>(pmc_object_state(record, scope, kind, counter))];
}

} // namespace kalep
