#include "simulator/pmc.h"

#include <algorithm>
#include <stdexcept>
#include <string>
#include <utility>

namespace kalep::simulator
{

namespace
{

// Where the simulator has its memories: nowhere in this process.
constexpr SimulatorAddress SETTINGS = 0x30000000;
constexpr SimulatorAddress ROOT = 0x38000000;
constexpr SimulatorAddress COMMON = 0x40000000;
constexpr SimulatorAddress IO = 0x48000000;
constexpr SimulatorAddress SAFETY_IO = 0x50000000;
constexpr SimulatorAddress CNC = 0x08000000; // the areas of the controller; the PMC has one for itself

constexpr u32 CNC_SIGNAL_BYTES = 256;
constexpr u32 GROUP_BYTES = 128; // of the first I/O group
constexpr u32 GROUPS = 5;        // in a program's directory
constexpr u32 MAILBOX_BYTES = 36 + 1024;

struct Area {
    char letter;
    u8 type;
    u32 size;
};
constexpr Area AREAS[] = {
    {'X', 1, 128}, {'Y', 2, 128}, {'F', 3, 768},   {'G', 4, 768}, {'R', 7, 1500},  {'A', 8, 25},
    {'T', 10, 80}, {'C', 11, 80}, {'D', 12, 3000}, {'K', 14, 20}, {'E', 20, 8000},
};

} // namespace

Pmc::Pmc(u16 node, int path_count, u32 cnc_paths)
    : node_(node), cnc_paths_(cnc_paths), settings_(create("PMC_SETTING_INFO", SETTINGS, 4096)),
      root_(create("SIM_VERO_KBN4_AREA", ROOT, 4096)),
      common_(create("SIM_VERO_COMMON_RAM_PC", COMMON, 0x20000)), io_(create("KRB_PMC_IORAM", IO, 0x20000)),
      cnc_(create("SIM_VERO_VQGD_EXP", CNC + cnc_address(PMC_AREA, 0), 0x10000))
{
    for (u16 path = 0; path < path_count; ++path) {
        paths.push_back({.unit_type = path + 1u});
        for (const auto& [letter, type, size] : AREAS) {
            PmcAreaEntry& area = areas.emplace_back();
            area.path = path;
            area.letter = static_cast<u16>(letter);
            area.type = type;
            area.size = size;
        }
    }
    publish();
    // Its version.
    answer(0x01, answer_of<char>({'K', 'P', '1', '0', ' ', '0', '1', '0', '0', ' ', ' ', ' '}));
    answer_permissions();
}

// Gives everybody what he asks for, and remembers it.
void Pmc::answer_permissions()
{
    const auto give = [this](u32 operation, u32 instead_of) {
        permissions.erase(instead_of);
        permissions[++last_permission_] = operation;
        return answer_of<u32>({last_permission_});
    };
    for (const u16 code : {0x0F, 0x12})
        on(code,
           [=](const Posted& posted) { return give(posted.command.params[2], posted.command.params[3]); });
    answer(0x10, {});
    on(0x11, [this](const Posted& posted) {
        permissions.erase(posted.command.params[3]);
        return Answer{};
    });
    on(0x13, [=](const Posted& posted) {
        const auto& [scope, form, number, operation] = posted.command.params;
        return give(operation, form == 0 ? 0 : number);
    });
}

u32& Pmc::object_status(u32 path, u32 place)
{
    const SimulatorAddress directory =
        programs.empty() ? path_directories.at(path) : program_directories.at(path);
    return *reinterpret_cast<u32*>(memory(item(directory, 4).address + 4 * place, 4));
}

void Pmc::publish()
{
    answer_.reset();
    if (safety_memory) safety_io_ = create("KRB_PMCS_IORAM", SAFETY_IO, 0x20000);
    // Programs that were connected to an earlier controller keep its memory alive.
    for (Memory* memory : {&settings_, &root_, &common_, &io_, &safety_io_, &cnc_}) {
        std::fill_n(memory->view.data(), memory->view.size(), std::byte{});
        memory->free = memory->start;
    }

    for (PmcAreaEntry& area : areas) area.address = place(signals_of(paths[area.path]), area.size);

    const SimulatorAddress root = place(common_, 16 + 16 * paths.size());
    path_directories.clear();
    for (const Path& path : paths) {
        path_directories.push_back(program_directory(path));
        write<u32>(root + 16 * path_directories.size(), path_directories.back());
    }

    const PmcDirectoryItem count = table(common_, 8);
    write<u32>(count.address, 8, paths.size());

    const PmcDirectoryItem area_table = table(common_, 4 + areas.size() * sizeof(PmcAreaEntry));
    write<u16>(area_table.address, areas.size());
    std::ranges::copy(std::as_bytes(std::span(areas)), memory(area_table.address, area_table.size) + 4);

    const PmcDirectoryItem mailboxes =
        directory({table(common_, MAILBOX_BYTES), {}, table(common_, MAILBOX_BYTES)});
    mailbox = item(mailboxes.address, 2).address;

    std::vector<PmcDirectoryItem> signals;
    for (u32 i = 0; i < 2 * cnc_paths_; ++i) signals.push_back(table(io_, CNC_SIGNAL_BYTES));

    PmcDirectoryItem list{};
    program_directories.clear();
    if (!programs.empty()) list = table(common_, 16 + 16 * programs.size());
    if (!programs.empty()) write<u16>(list.address, programs.size());
    for (const Program& program : programs) {
        program_directories.push_back(program_directory(paths[program.path]));
        write<u32>(list.address + 16 * program_directories.size(), program.path, program.number,
                   program_directories.back());
    }

    node_directory = directory({count, area_table, mailboxes, directory(signals), list}).address;
    write<u32>(root, paths.size(), node_directory);
    write<u32>(ROOT + 12, root);
    write<u32>(SETTINGS + offsetof(PmcSettings, io_memory), IO, safety_memory ? SAFETY_IO : 0);
    write<u32>(SETTINGS + offsetof(PmcSettings, common_memory), COMMON);
    write<u32>(SETTINGS + offsetof(PmcSettings, cnc_memory), CNC);
}

Pmc::Memory& Pmc::signals_of(const Path& path)
{
    return safety_memory && path.unit_type == SAFETY_PMC ? safety_io_ : io_;
}

// Of a program and of the path that it runs on: both are described alike.
SimulatorAddress Pmc::program_directory(const Path& path)
{
    // The first I/O group, of Y and then of X, with its SignalParts. Nothing is overridden.
    std::vector<PmcDirectoryItem> group;
    for (int letter = 0; letter < 2; ++letter) {
        group.insert(group.end(), {table(common_, GROUP_BYTES), table(common_, GROUP_BYTES),
                                   table(signals_of(path), GROUP_BYTES)});
        std::fill_n(memory(group[3 * letter].address, GROUP_BYTES), GROUP_BYTES, std::byte{0xFF});
    }

    const PmcDirectoryItem settings = table(common_, 112);
    write<u32>(settings.address, path.unit_type);
    write<u16>(settings.address + 66, path.timers);
    write<u16>(settings.address + 96, path.data_table_groups);
    write<u16>(settings.address + 110, path.extra_relay_groups);

    return directory({
                         table(cnc_, 2 + 8 * path.data_table_groups),
                         {},
                         table(common_, 256),    // title
                         table(common_, 512),    // sequence program
                         table(common_, 13 * 4), // status of the objects
                         directory(group),
                         settings,
                         table(cnc_, 2 + 8 * path.extra_relay_groups),
                     })
        .address;
}

// ---- Signals -----------------------------------------------------------------------------------------

std::byte* Pmc::signals(u32 path, char letter, SignalPart part)
{
    const SimulatorAddress group = item(path_directories.at(path), GROUPS).address;
    return memory(item(group, (letter == 'X') * 3 + part).address, GROUP_BYTES);
}

void Pmc::exchange_signals()
{
    for (u32 path = 0; path < paths.size(); ++path)
        for (const char letter : {'X', 'Y'}) {
            std::byte* from = signals(path, letter, MACHINE);
            std::byte* to = memory(area(path, letter).address, GROUP_BYTES);
            if (letter == 'Y') std::swap(from, to);
            const std::byte* const follows = signals(path, letter, FOLLOWS);
            const std::byte* const values = signals(path, letter, VALUES);
            for (u32 i = 0; i < GROUP_BYTES; ++i) to[i] = (from[i] & follows[i]) | (values[i] & ~follows[i]);
        }
}

// ---- Commands ----------------------------------------------------------------------------------------

void Pmc::answer(u16 code, const Answer& answer)
{
    on(code, [answer](const Posted&) { return answer; });
}

void Pmc::answer_unknown(const Answer& answer)
{
    unknown_ = answer;
}

void Pmc::on(u16 code, Handler handler)
{
    handlers_[code] = std::move(handler);
}

void Pmc::clear_mailbox()
{
    answer_.reset();
    write<PmcMailbox>(mailbox, PmcMailbox{});
}

void Pmc::serve()
{
    auto& box = *reinterpret_cast<PmcMailbox*>(memory(mailbox, MAILBOX_BYTES));
    std::byte* const data = memory(mailbox + sizeof box, MAILBOX_BYTES - sizeof box);
    if (watched(box.request) == box.answer) return;
    if (!answer_) {
        posted.push_back({box, {data, data + box.input_length}});
        posted_at_ = platform::ticks();
        const auto handler = handlers_.find(box.code);
        answer_ = handler != handlers_.end() ? handler->second(posted.back()) : unknown_;
    }
    if (answer_->silent || platform::ticks() - posted_at_ < answer_->delay) return;

    const Answer answer = *std::exchange(answer_, std::nullopt);
    if (answer.data.size() > MAILBOX_BYTES - sizeof box)
        throw std::length_error("an answer longer than the mailbox");
    box.status =
        answer.result == RC_OK ? answer.status : status_for(box.code, answer.result, pmc_status_to_result);
    box.detail1 = answer.detail;
    box.detail2 = answer.third;
    box.answer_length = answer.data.size();
    std::ranges::copy(answer.data, data);
    kalep::publish(box.answer, box.request); // from here on the library may read it
}

// ---- Memory ------------------------------------------------------------------------------------------

Pmc::Memory Pmc::create(std::string_view name, SimulatorAddress start, u32 size) const
{
    Memory memory{platform::SharedMemory::create(format_object_name(name, node_), size), start};
    if (memory.view.size() < size) throw std::runtime_error("cannot share the memory " + std::string(name));
    return memory;
}

std::byte* Pmc::memory(SimulatorAddress address, u32 bytes) const
{
    for (const Memory* memory : {&settings_, &root_, &common_, &io_, &safety_io_, &cnc_})
        if (address >= memory->start && std::uint64_t{address - memory->start} + bytes <= memory->view.size())
            return memory->view.data() + (address - memory->start);
    throw std::out_of_range("no PMC memory at this address");
}

SimulatorAddress Pmc::place(Memory& memory, u32 bytes)
{
    const SimulatorAddress address = memory.free;
    memory.free += (bytes + 3) / 4 * 4;
    this->memory(address, bytes);
    return address;
}

PmcDirectoryItem Pmc::directory(const std::vector<PmcDirectoryItem>& items)
{
    const PmcDirectoryItem directory = table(common_, 8 + 8 * items.size());
    write<u32>(directory.address, items.size());
    std::ranges::copy(std::as_bytes(std::span(items)), memory(directory.address, directory.size) + 8);
    return directory;
}

PmcDirectoryItem& Pmc::item(SimulatorAddress directory, u32 index)
{
    std::byte* place = memory(directory + 8 + 8 * index, sizeof(PmcDirectoryItem));
    return *reinterpret_cast<PmcDirectoryItem*>(place);
}

const PmcAreaEntry& Pmc::area(u32 path, char letter) const
{
    const auto found = std::ranges::find_if(
        areas, [&](const PmcAreaEntry& area) { return area.path == path && area.letter == letter; });
    if (found == areas.end()) throw std::out_of_range("the PMC path has no such area");
    return *found;
}

} // namespace kalep::simulator
