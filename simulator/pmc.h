// The stand-in's PMC. What it consists of is in its lists; publish() lays them out in the memory that the
// library reads when it opens the node:
//
//     pmc.paths[1].unit_type = SAFETY_PMC;
//     pmc.programs = {{.path = 0, .number = 1}, {.path = 1, .number = 7}};
//     pmc.publish();
//     pmc.write<u8>(pmc.area(0, 'R').address + 5, 0x80);
//
// It answers commands as the controller answers requests:
//
//     pmc.answer(0xA5, answer_of<u32>({7}));
//     EXPECT_EQ(pmc.posted.back().command.params[0], 1u);
#pragma once

#include <cstring>
#include <functional>
#include <map>
#include <optional>
#include <string_view>
#include <vector>

#include "core/link/views.h"
#include "core/pmc/mailbox.h"
#include "platform/platform.h"
#include "simulator/answer.h"

namespace kalep::simulator
{

inline constexpr u16 PMC_AREA = 28; // of the controller's memory: the PMC has it for itself

class Pmc
{
public:
    // Paths with an area for each usual letter, and one program each that no list names; signals for each
    // path of the controller.
    Pmc(u16 node, int paths, u32 cnc_paths = 2);

    // ---- Configuration -----------------------------------------------------------------------------------

    struct Path {
        u32 unit_type;
        u16 timers = 40;
        u16 data_table_groups = 10;
        u16 extra_relay_groups = 5;
    };
    struct Program {
        u32 path, number;
    };
    std::vector<Path> paths;
    std::vector<PmcAreaEntry> areas; // publish() gives them their memory
    std::vector<Program> programs;   // empty: publishes no list of them
    bool safety_memory = false;      // safety PMCs have a memory of their own

    void publish();

    // ---- What was published ------------------------------------------------------------------------------

    SimulatorAddress node_directory;
    std::vector<SimulatorAddress> path_directories;
    std::vector<SimulatorAddress> program_directories; // in the order of the list
    SimulatorAddress mailbox;                          // the one for applications

    PmcDirectoryItem& item(SimulatorAddress directory, u32 index);
    const PmcAreaEntry& area(u32 path, char letter) const;

    // The status of an object that a path's first program has, by its place among those that are watched: a
    // counter of changes in the upper half, in the lower one 1 while it is being changed and 0xFFFF when it
    // is gone.
    u32& object_status(u32 path, u32 place);

    // What the PMC does while time passes: it reads its inputs X from the machine and hands its outputs Y on
    // to it. Overridden bits have their values from the override.
    void exchange_signals();

    // Behind X and Y: which bits follow the machine, the values of the others, and the machine's own.
    enum SignalPart { FOLLOWS, VALUES, MACHINE };
    std::byte* signals(u32 path, char letter, SignalPart part);

    // ---- Commands ----------------------------------------------------------------------------------------

    // A command as it was found in the mailbox.
    struct Posted {
        PmcMailbox command;
        std::vector<std::byte> input;
    };
    using Handler = std::function<Answer(const Posted&)>;

    void answer(u16 code, const Answer& answer); // its `detail` and `third` are the two details
    void on(u16 code, Handler handler);
    void clear_mailbox();
    void answer_unknown(const Answer& answer); // commands for which there is no answer; else they are refused
    void serve();                              // called by the controller's

    std::vector<Posted> posted;          // every command so far
    std::map<u32, u32> permissions = {}; // that it has given: their operations, by their numbers

    // ---- Memory ------------------------------------------------------------------------------------------
    // All of it, by the simulator's addresses; std::out_of_range elsewhere.

    std::byte* memory(SimulatorAddress address, u32 bytes) const;

    template <PlainData T>
    T read(SimulatorAddress address) const
    {
        T value;
        std::memcpy(&value, memory(address, sizeof value), sizeof value);
        return value;
    }

    template <PlainData T, typename... Values>
    void write(SimulatorAddress address, const Values&... values)
    {
        const T items[] = {static_cast<T>(values)...};
        std::memcpy(memory(address, sizeof items), items, sizeof items);
    }

private:
    struct Memory {
        platform::SharedMemory view;
        SimulatorAddress start = 0;
        SimulatorAddress free = start;
    };
    Memory create(std::string_view name, SimulatorAddress start, u32 size) const;
    Memory& signals_of(const Path& path);
    SimulatorAddress place(Memory& memory, u32 bytes);
    PmcDirectoryItem table(Memory& memory, u32 bytes) { return {place(memory, bytes), bytes}; }
    PmcDirectoryItem directory(const std::vector<PmcDirectoryItem>& items);
    SimulatorAddress program_directory(const Path& path);
    void answer_permissions();

    u16 node_;
    u32 cnc_paths_;
    Memory settings_, root_, common_, io_, safety_io_, cnc_;
    std::map<u16, Handler> handlers_;
    Answer unknown_ = refused(RC_NOT_AVAILABLE);
    u32 last_permission_ = 99;
    std::optional<Answer> answer_; // to the command that the mailbox holds
    u32 posted_at_ = 0;            // ticks
};

} // namespace kalep::simulator
