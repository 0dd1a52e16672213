#include <gtest/gtest.h>

#include <atomic>
#include <map>
#include <optional>
#include <set>
#include <sstream>
#include <thread>

#include <kalep/handles.h>
#include <kalep/macros.h>
#include <kalep/offsets.h>
#include <kalep/params.h>
#include <kalep/status.h>

#include "core/handle/node_info.h"
#include "core/node_work_area.h"
#include "core/tables/command_buffer.h"
#include "support/machine.h"
#include "support/system.h"

using namespace kalep;
using simulator::answer_of;
using test::Machine;

namespace
{

const NodeWorkArea& connected(Machine& machine)
{
    return *machine.record().node_work_area;
}

} // namespace

TEST(Connect, RoundsTheMaximaUpToWhatCallersKnow)
{
    const struct {
        u32 axes, max_axes, spindles, max_spindles, paths, max_paths, groups, max_groups;
    } cases[] = {
        {0, 32, 0, 8, 0, 10, 0, 3},     {33, 48, 9, 14, 10, 10, 3, 3},    {49, 72, 15, 16, 11, 15, 4, 4},
        {96, 96, 32, 32, 15, 15, 8, 8}, {100, 32, 33, 8, 20, 20, 20, 20},
    };
    for (const auto& c : cases) {
        Machine machine;
        machine.controller.set<u32>(0, 4, c.axes);
        machine.controller.set<u32>(166, 0, c.groups, c.paths);
        machine.controller.set<u32>(166, 20, c.spindles);
        const SystemWords& system = connected(machine).system;
        EXPECT_EQ(system.max_axes, c.max_axes) << c.axes;
        EXPECT_EQ(system.max_spindles, c.max_spindles) << c.spindles;
        EXPECT_EQ(system.max_paths, c.max_paths) << c.paths;
        EXPECT_EQ(system.max_path_groups, c.max_groups) << c.groups;
    }
}

TEST(Connect, TellsMachinesByTheirLetters)
{
    const std::pair<u32, std::string> cases[] = {{1, "TM"}, {10, " L"}, {11, " P"}, {12, " W"}};
    for (const auto& [kind, letters] : cases) {
        Machine machine;
        machine.controller.set<u32>(236, 0, kind);
        const NodeWorkArea& node = connected(machine);
        EXPECT_EQ(std::string(node.system.mt_letters, 2), letters) << kind;
        EXPECT_EQ(node.path_rows[0].type_letters[1], letters[1]) << kind;
        EXPECT_EQ(node.system.index_table_count, 8);
    }
}

TEST(Connect, KnowsEachPath)
{
    const struct {
        u16 paths;
        const char* letters;
        u16 info, axes, index_tables;
    } cases[] = {{1, " M", 0, 3, 4}, {2, "TM", 0, 2, 8}, {3, "TM", 4, 2, 8}};
    for (const auto& c : cases) {
        Machine machine({.paths = c.paths});
        const SystemWords& system = connected(machine).system;
        EXPECT_EQ(std::string(system.mt_letters, 2), c.letters);
        EXPECT_EQ(system.addinfo & 4, c.info);
        EXPECT_EQ(system.index_table_count, c.index_tables);
        EXPECT_EQ(connected(machine).path_rows[c.paths - 1].axes, c.axes);

        ASSERT_EQ(cnc_setpath(machine.handle(), c.paths), RC_OK);
        u32 time[2];
        EXPECT_EQ(cnc_rdtimer(machine.handle(), 0, time), RC_OK);
        EXPECT_EQ(machine.controller.posted.back().entry.path_index, c.paths - 1);
    }
}

TEST(Connect, NeedsTheseTablesAndNoOthers)
{
    std::vector<u32> read, needed;
    {
        Machine machine;
        const SymbolDirectory& tables = connected(machine).symbols;
        for (u32 symbol = 0; symbol < CACHED_SYMBOLS; ++symbol)
            if (tables.cache[symbol] > 0) read.push_back(symbol);
    }
    for (const u32 symbol : read) {
        Machine machine;
        machine.controller.remove_table(symbol);
        u16 handle = 0;
        const i16 result = cnc_allclibhndl2(0, &handle);
        if (result != RC_OK) needed.push_back(symbol);
        EXPECT_TRUE(result == RC_OK || result == RC_UNKNOWN) << symbol;
        cnc_freelibhndl(handle);
    }
    EXPECT_EQ(needed, (std::vector<u32>{0, 17, 40, 45, 46, 47, 52, 54, 66, 67, 68, 79, 80}));
    EXPECT_GT(read.size(), needed.size());
}

TEST(Connect, HoldsThePathsToItsArrays)
{
    Machine machine;
    machine.controller.set<u32>(0, 32, 1000);
    EXPECT_EQ(connected(machine).system.path_count, MAX_PATHS); // the sanitizers watch the rest
}

TEST(Configuration, AsksEachPathInOrder)
{
    Machine machine({.paths = 3});
    u16 handle;
    ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
    std::vector<u16> asked[3];
    for (const simulator::Posted& posted : machine.controller.posted)
        if (posted.entry.path_index < 3) asked[posted.entry.path_index].push_back(posted.entry.command);
    const std::vector<u16> path = {0x0012, 0x0070, 0x0013, 0x0014, 0x0016, 0x0017,
                                   0x1035, 0x005B, 0x0069, 0x0038, 0x1133};
    std::vector<u16> first = {0x1067, 0x0074, 0x2218, 0x1128};
    first.insert(first.end(), path.begin(), path.end());
    EXPECT_EQ(asked[0], first);
    EXPECT_EQ(asked[1], path);
    EXPECT_EQ(asked[2], path);
    EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
}

TEST(Configuration, KeepsWhatTheControllerAnswers)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.answer(0x0012, answer_of<u32>({10, 400, 2, 1, 0, 7}));
    controller.answer(0x0016, answer_of<u32>({1, 33}));
    controller.answer(0x0017, answer_of<u32>({0x50003}));
    controller.answer(0x0074, answer_of<u32>({0xFFFFFFFF}));
    controller.answer(0x1128, answer_of<u16>({1}, DATA_BYTES));
    controller.answer(0x1133, answer_of<u32>({64}));
    controller.answer(0x1067,
                      answer_of<u16>({9, 11, 12, 21, 22, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}, DATA_BYTES));
    controller.set<u8>(123, 0, 0, 1, 1); // P-code macros of kinds 1 and 0, path 1
    controller.on(0x108A, [](KernelQueueEntry& entry) -> simulator::Answer {
        return {.status = static_cast<u16>(entry.arg3 == 1 && entry.arg1 == 999 ? 5 : 0)};
    });
    controller.set_parameters({{9820, simulator::BYTE, {0x40}},
                               {9928, simulator::BYTE, {0xA0}},
                               {11317, simulator::BYTE, {1}},
                               {9905, simulator::BYTE, {0x10}},
                               {1006, simulator::BYTE | simulator::PER_AXIS, {0, 8, 0, 0, 0}}});

    const NodeWorkArea& node = connected(machine);
    const PathBlock& path = node.paths[0];
    EXPECT_EQ(path.answers.tofs_type_word, 4); // 10 is a lathe's layout with more to it
    EXPECT_EQ(path.answers.tofs_compound, 1);
    EXPECT_EQ(path.answers.tofs_count, 400u);
    EXPECT_EQ(path.answers.tofs_flag_a, 1);
    EXPECT_EQ(path.answers.tofs_flag_c, 0);
    EXPECT_EQ(path.answers.tofs_flag_d, 1);
    EXPECT_EQ(path.answers.macro_local_last, 33u);
    EXPECT_EQ(path.answers.macro_code, 3);
    EXPECT_EQ(path.answers.item_table_size, 64u);
    EXPECT_EQ(path.cmd_cache.enabled, 1);
    EXPECT_EQ(path.opnl_switch_count, 16);
    EXPECT_EQ(path.o8_programs, 1);
    EXPECT_EQ(path.halved_axes, 2u);
    EXPECT_EQ(path.opmsg_16_types, 1);
    EXPECT_EQ(std::vector<u32>(path.answers.pmacro_common5_count, path.answers.pmacro_common5_count + 3),
              (std::vector<u32>{500, 50, 0}));
    EXPECT_EQ(node.config.capability_bits, 0xFF007FF7);
    EXPECT_EQ(node.config.param_lock, 1);
    EXPECT_EQ(node.config.tool_edge_option_flag, 1);
    EXPECT_EQ(node.config.channel_pairs.count, 8); // of the 9 announced
    EXPECT_EQ(node.config.channel_pairs.second[1], 22);
}

TEST(Configuration, KeepsWhatTheTablesSay)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set_parameters({{9820, simulator::BYTE, {0x40}}, {9896, simulator::BYTE, {0x10}}});
    controller.answer(0x0012, answer_of<u32>({10}));
    controller.set<u32>(92, 0, 2, 1, 10, 0, 0, 5, 21, 30, 0, 0, 6);
    controller.set<u32>(66, 0, 3, 0, 'T', 1, 'N', 2, 'O', 3);
    controller.remove_table(54);
    controller.set<u32>(54, 24, 16);
    controller.set<u32>(168, 4, 0x1000, 0, 0, 500);
    controller.set<u16>(168, 20, 12, 2);

    const NodeWorkArea& node = connected(machine);
    EXPECT_EQ(node.config.pitch_range_count, 2u);
    EXPECT_EQ(node.config.pitch_ranges[1].start, 21u);
    const PathBlock& path = node.paths[0];
    EXPECT_EQ(path.cmd_cache.kind, 1);
    EXPECT_EQ(path.cmd_cache.count, 3u);
    EXPECT_EQ(path.cmd_cache.items[0].letter, 'T');
    EXPECT_EQ(path.on_value.kind, 1);
    EXPECT_EQ(path.on_value.offsets[0], 48u);
    EXPECT_EQ(path.on_value.offsets[1], 32u);
    EXPECT_EQ(path.pmacro_words.present, 1);
    EXPECT_EQ(path.pmacro_words.count, 500u);
    EXPECT_EQ(path.pmacro_words.attr, 12);
    EXPECT_EQ(path.pmacro_words.flag, 1);
    EXPECT_EQ(node.paths[1].pmacro_words.present, 0);
}

TEST(Configuration, TakesThePitchRangesOfHighResolution)
{
    for (const auto& [bit_9922, end] : {std::pair(0.0, 10u), std::pair(32.0, 99u)}) {
        Machine machine;
        machine.controller.set_parameters(
            {{9809, simulator::BYTE, {1}}, {9922, simulator::BYTE, {bit_9922}}});
        machine.controller.set<u32>(92, 0, 1, 1, 10);
        machine.controller.set<u32>(233, 0, 1, 1, 99);
        EXPECT_EQ(connected(machine).config.pitch_ranges[0].end, end);
    }
}

TEST(Configuration, FindsWordVariablesOnlyWithATransferArea)
{
    const struct {
        u32 transfer_area, words;
        std::optional<u8> param_9896;
        int present;
    } cases[] = {{0x1000, 0, 0x10, 1},
                 {0x1000, 0, 0, 0},
                 {0x1000, 0x2000, 0, 1},
                 {0, 0x2000, 0x10, 0},
                 {0x1000, 0x2000, {}, 0}};
    for (const auto& c : cases) {
        Machine machine;
        machine.controller.set<u32>(168, 4, c.transfer_area, 0, c.words);
        if (c.param_9896)
            machine.controller.set_parameters({{9896, simulator::BYTE, {double(*c.param_9896)}}});
        EXPECT_EQ(connected(machine).paths[0].pmacro_words.present, c.present) << &c - cases;
    }
}

TEST(Configuration, KeepsDiagnoses)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const std::map<u32, u32> values = {{908, 1}, {2548, 2}, {8774, 0x121}, {8777, 0x122}};
    controller.set<u32>(68, 0, values.size(), values.size(), 908, 8777);
    u32 row = 0;
    for (const auto& [number, value] : values) controller.set<u32>(68, 28 + 72 * row++, number);
    controller.on(0x1039, [&](const KernelQueueEntry& entry) -> simulator::Answer {
        u32 asked[4];
        std::memcpy(asked, entry.data, sizeof asked);
        if (entry.path_index != 0) return simulator::refused(RC_NOT_AVAILABLE);
        return answer_of<u32>({values.at(asked[2]), 0, asked[2], asked[3]}, DATA_QUADS);
    });
    controller.set<u8>(248, 36, 1, 2); // of the second unit

    const NodeWorkArea& node = connected(machine);
    EXPECT_EQ(node.paths[0].laser_pierce_limit, 1);
    EXPECT_EQ(node.paths[0].laser_unit_index, 1);
    EXPECT_EQ(node.paths[0].laser_unit_ext1, 1);
    EXPECT_EQ(node.paths[0].laser_unit_ext2, 0);
    EXPECT_EQ(node.paths[0].laser_trend_ready, 0x21);
    EXPECT_EQ(node.paths[0].diag8777_byte, 0x22);
    EXPECT_EQ(node.paths[1].laser_pierce_limit, 0);
    EXPECT_EQ(node.paths[1].laser_unit_index, 0xFFFF);
    EXPECT_EQ(node.paths[1].laser_unit_ext1, 0);
}

TEST(Configuration, HasDefaultsForWhatIsRefused)
{
    Machine machine;
    machine.controller.answer(0x0017, {.status = 3});
    const PathBlock& path = connected(machine).paths[0];
    EXPECT_EQ(path.answers.macro_code, 0xFFFF); // no custom macros
    EXPECT_EQ(path.laser_unit_index, 0xFFFF);
    EXPECT_EQ(path.answers.item_table_present, 0);
}

namespace
{

// Shares what connects learn, and keeps it between them, as another process with the node open would.
struct NodeInformation {
    NodeInformation()
    {
        test::write_setting(platform::Settings::user, "CREATE_PFI_MEMORYMAP", 1);
        prepare_node_info();
        const platform::FileVersion version = platform::own_version().value();
        std::ostringstream name;
        name << "ZavorAllclibhndlInformation32_" << version.major << '.' << version.minor << '.'
             << version.build << '.' << version.revision << "_0";
        map = platform::SharedMemory::create(name.str(), 544404);
    }
    ~NodeInformation()
    {
        close_all_node_info();
        test::remove_setting(platform::Settings::user, "CREATE_PFI_MEMORYMAP");
    }

    platform::SharedMemory map;
};

// Every parameter that the configuration looks at, among others, with these values.
std::vector<simulator::Parameter> parameters(double value)
{
    constexpr std::pair<u16, u16> NUMBERS[] = {{301, 301},     {5042, 5042},   {9800, 9999},   {10339, 10339},
                                               {11300, 11999}, {13100, 13299}, {15901, 15901}, {16200, 16599},
                                               {24353, 24353}, {26202, 26202}, {29900, 29901}};
    std::vector<simulator::Parameter> all;
    for (const u16 number : {1006, 1013})
        all.push_back({number, simulator::BYTE | simulator::PER_AXIS, {value}});
    for (const auto& [first, last] : NUMBERS)
        for (u16 number = first; number <= last; ++number) all.push_back({number, simulator::BYTE, {value}});
    return all;
}

} // namespace

TEST(Configuration, AsksOnlyWhatTheNodeInformationDoesNotTell)
{
    const NodeInformation shared;
    Machine machine;
    simulator::Controller& controller = machine.controller;
    for (const u16 command : {0x0012, 0x0013, 0x0014, 0x0016, 0x0017, 0x005B, 0x0069, 0x0070, 0x0074, 0x1035,
                              0x1067, 0x1128, 0x1133, 0x2218})
        controller.answer(command, answer_of<u32>({1, 2, 3, 4, 5, 6}));
    controller.answer_unknown(answer_of<u32>({1, 2, 3, 4, 5, 6})); // and what else a connect may come to ask

    struct Learned {
        std::string features; // of the node and its paths, as bytes
        std::vector<u16> asked;
    };
    const auto connect = [&]() -> Learned {
        controller.posted.clear();
        u16 handle;
        EXPECT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
        const NodeWorkArea& node = *get_handle_record(handle)->node_work_area;
        Learned learned;
        learned.features.append(reinterpret_cast<const char*>(&node.config), sizeof node.config);
        learned.features.append(reinterpret_cast<const char*>(&node.paths), sizeof node.paths);
        for (const simulator::Posted& posted : controller.posted)
            learned.asked.push_back(posted.entry.command);
        EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
        return learned;
    };

    controller.set_parameters(parameters(0));
    const Learned first = connect();
    controller.set_parameters(parameters(0xFF));
    const Learned informed = connect();
    EXPECT_EQ(informed.asked, (std::vector<u16>{0x1128})); // the parameter lock may have changed
    EXPECT_TRUE(informed.features != first.features);

    shared.map.data()[0] = std::byte{0}; // not valid
    const Learned asked = connect();
    EXPECT_EQ(asked.asked, first.asked);
    EXPECT_TRUE(asked.features == informed.features) << "every fact is read anew or shared";
}

// ---- A busy controller -------------------------------------------------------------------------------

namespace
{

// Has something to tell whenever a connect asks, unless it is busy.
class BusyMachine : public Machine
{
public:
    using Busy = std::function<bool(const KernelQueueEntry& question)>;

    explicit BusyMachine(Busy busy) : is_busy(std::move(busy))
    {
        controller.set_parameters(parameters(0x40));
        controller.set_diagnoses({{908, 1, 0}, {2548, 1, 0}, {8774, 1, 0}, {8777, 1, 0}});
        controller.set<u8>(123, 0, 1, 1, 1); // P-code macros of all kinds
        controller.set<u8>(248, 0, 1, 1);    // the first laser unit has extensions
        for (const u16 command : {0x0013, 0x0014, 0x0016, 0x0017, 0x0038, 0x005B, 0x0069, 0x0070, 0x0074,
                                  0x1035, 0x1067, 0x108A, 0x1128, 0x1133})
            answer(command, answer_of<u32>({3, 2, 3, 4, 5, 6}));
        answer(0x0012, answer_of<u32>({10, 400, 2, 1, 1, 1}));
        answer(0x1039, answer_of<u32>({1, 0, 0, 0}, DATA_QUADS));
    }

    // All that the node's handles know of its features, as bytes.
    std::string features()
    {
        HandleRecord& first = record();
        NodeWorkArea& node = *first.node_work_area;
        for (u32 path = 0; path < 2; ++path) { // what readers renew by themselves
            i32 value;
            current_cmd_items(first, path);
            read_on_value(first, path, OnAddress::o, value);
        }
        std::string bytes(reinterpret_cast<const char*>(&node.config), sizeof node.config);
        bytes.append(reinterpret_cast<const char*>(&node.paths), sizeof node.paths);
        return bytes.append(reinterpret_cast<const char*>(&node.system), sizeof node.system);
    }

    Busy is_busy;

private:
    void answer(u16 command, const simulator::Answer& answer)
    {
        controller.on(command, [this, answer](const KernelQueueEntry& question) {
            return is_busy(question) ? simulator::refused(RC_BUSY) : answer;
        });
    }
};

// What another thread or program holds: for 2 seconds at most, so that a test that waits for it ends.
class TakenChannel
{
public:
    explicit TakenChannel(const std::string& name)
        : thread_([this, name] {
              const auto channel = platform::NamedMutex::create(name);
              taken_ = channel.lock(0) == platform::Lock::obtained;
              for (int i = 0; i < 400 && !over_; ++i)
                  std::this_thread::sleep_for(std::chrono::milliseconds(5));
              taken_ = false;
              channel.release();
          })
    {
        while (!taken_) std::this_thread::yield();
    }
    ~TakenChannel()
    {
        over_ = true;
        thread_.join();
    }
    bool is_taken() const { return taken_; }

private:
    std::atomic<bool> taken_ = false, over_ = false;
    std::thread thread_;
};

bool never(const KernelQueueEntry&)
{
    return false;
}
bool always(const KernelQueueEntry&)
{
    return true;
}

} // namespace

TEST(Configuration, AsksABusyControllerAgain)
{
    const std::string features = BusyMachine(never).features();
    std::set<std::tuple<u16, u8, u32, u32>> asked;
    BusyMachine machine([&](const KernelQueueEntry& question) {
        return asked.insert({question.command, question.path_index, question.arg1, question.arg3}).second;
    });
    EXPECT_TRUE(machine.features() == features);
}

TEST(Configuration, OpensANodeThatStaysBusyAndAsksAtTheNextHandle)
{
    const std::string features = BusyMachine(never).features();
    int asked = 0;
    BusyMachine machine([&](const KernelQueueEntry&) { return ++asked > 0; });
    const u32 begun = platform::ticks();
    const u16 first = machine.handle();
    EXPECT_LT(platform::ticks() - begun, 2500u);
    EXPECT_LT(asked, 8000) << "it gets some 40 in each round";
    MacroRecord macro;
    machine.expect(cnc_rdmacro(first, 100, 10, &macro), "", RC_NO_OPTION);
    machine.expect(cnc_clrtofs(first, 0), "", RC_ATTRIBUTE); // which memory that is depends on their type
    machine.expect(cnc_clrmofs(first, 1, 0), "", RC_ATTRIBUTE);
    ToolOffsetInfo2Record offsets;
    EXPECT_EQ(cnc_rdtofsinfo2(first, &offsets), RC_NO_OPTION);

    machine.open();
    EXPECT_FALSE(machine.features() == features);
    machine.is_busy = never;
    machine.open();
    EXPECT_TRUE(machine.features() == features) << "for all handles";
}

TEST(Configuration, KeepsNobodyWaitingAtTheNextHandle)
{
    BusyMachine machine(always);
    machine.handle();

    machine.controller.answer(0x0013, {.silent = true});
    const u32 begun = platform::ticks();
    machine.open();
    EXPECT_LT(platform::ticks() - begun, 1500u) << "for the answers of two paths";

    machine.is_busy = never;
    const TakenChannel channel("ZavorKRAXLibMutex_0_1_0");
    machine.open();
    EXPECT_TRUE(channel.is_taken()) << "its holder may need the library lock to go on";
}

TEST(Configuration, LeavesTheCountsOfParameterSetsToThoseWhoNeedThem)
{
    Machine machine;
    machine.controller.answer(0x2218, answer_of<u16>({11, 22, 33}));
    u16 words[3] = {7, 7, 7};
    {
        const TakenChannel channel("ZavorKRAXLibMutex_0_2_1"); // by a transfer
        const u16 handle = machine.handle();
        EXPECT_TRUE(channel.is_taken());
        machine.record().lock_wait = false;
        machine.expect(cnc_mcs_rdparanum(handle, words), "", RC_BUSY);
        EXPECT_EQ(words[0], 7);
    }
    machine.expect(cnc_mcs_rdparanum(machine.handle(), words), "2218()");
    EXPECT_EQ(words[2], 33);
}

TEST(Configuration, SharesOnlyWhatWasAnswered)
{
    const struct {
        u16 busy; // for good
        bool shared;
    } cases[] = {{0x0013, false}, {0x0074, false}, {0x1128, true}, {0x1039, true}};
    for (const auto& [busy, shared] : cases) {
        const NodeInformation information;
        const auto is_valid = [&] { return information.map.data()[0] != std::byte{}; };
        BusyMachine machine([=](const KernelQueueEntry& question) { return question.command == busy; });
        machine.handle();
        EXPECT_EQ(is_valid(), shared) << busy;
        machine.is_busy = never;
        machine.open();
        EXPECT_TRUE(is_valid()) << busy;
    }
}
