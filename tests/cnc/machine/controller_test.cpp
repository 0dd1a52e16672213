#include "cnc/machine/controller.h"

#include <vector>

#include <kalep/params.h>

#include "support/machine.h"

using namespace kalep;
using namespace kalep::simulator;
using test::Machine;

namespace
{

const Parameter HAS_WORK_ZERO{9825, BIT, {0x08}};

std::vector<i32> read_digits(Machine& machine, i16 number, u32 count)
{
    ParamDataRecord record{};
    EXPECT_EQ(cnc_rdparam(machine.handle(), number, -1, 4 + 8 * count, &record), RC_OK);
    std::vector<i32> digits;
    for (u32 i = 0; i < count; ++i) digits.push_back(record.values.reals[i].value);
    return digits;
}

} // namespace

TEST(ControllerServices, AskTheController)
{
    Machine machine;
    Controller& controller = machine.controller;
    controller.answer(0x2188, answer_of<u32>({1, 2, 3, 4}));
    controller.answer(0x10D8, answer_of<i32>({-5}));
    for (const u16 command : {0x218F, 0x1116, 0x2099, 0x2111}) controller.answer(command, {});
    const u16 h = machine.handle();

    CncIdRecord id;
    machine.expect(cnc_rdcncid(h, &id), "2188()");
    EXPECT_EQ(id.words[3], 4u);
    i32 value;
    machine.expect(cnc_rdpalaxis(h, 3, &value), "10D8(2)");
    EXPECT_EQ(value, -5);
    for (const i16 axis : {0, 4, -1}) machine.expect(cnc_rdpalaxis(h, axis, &value), "", RC_ATTRIBUTE);
    machine.expect(cnc_validate_opt(h, 1), "218F(1)");
    machine.expect(cnc_validate_opt(h, 2), "", RC_DATA);
    machine.expect(cnc_wrsignal_f(h, -2, 3), "1116(-2, 3)");
    machine.expect(cnc_set_cutcnd_exval(h), "2099()");
    machine.expect(cnc_set_smth_exval(h), "2099(1)");
}

TEST(ControllerServices, SramEntriesComeInPieces)
{
    Machine machine;
    u32 there = 0;
    machine.controller.on(0x218E, [&](const KernelQueueEntry& entry) -> Answer {
        std::vector<SramStatusRecord> entries;
        for (u32 i = entry.arg1; i <= std::min({there, entry.arg2, entry.arg1 + 29}); ++i)
            entries.push_back({static_cast<u16>(i)});
        return entries.empty() ? refused(RC_NUMBER) : answer_of(entries);
    });
    const u16 h = machine.handle();
    const struct {
        u32 there;
        i16 start, count, result;
        u16 came;
        const char* requests;
    } cases[] = {
        {100, 0, 70, RC_OK, 70, "218E(1, 70, 30); 218E(31, 70, 30); 218E(61, 70, 30)"},
        {100, 5, 2, RC_OK, 2, "218E(6, 7, 30)"},
        {40, 0, 70, RC_OK, 40, "218E(1, 70, 30); 218E(31, 70, 30)"},
        {30, 0, 70, RC_OK, 30, "218E(1, 70, 30); 218E(31, 70, 30)"}, // the second one is refused
        {0, 0, 70, RC_NUMBER, 70, "218E(1, 70, 30)"},
        {100, 0, 0, RC_NUMBER, 0, ""},
        {100, -1, 1, RC_DATA, 1, ""},
    };
    for (const auto& expected : cases) {
        there = expected.there;
        std::vector<SramStatusRecord> entries(100);
        u16 count = expected.count;
        machine.expect(cnc_sramstat(h, expected.start, &count, entries.data()), expected.requests,
                       expected.result);
        EXPECT_EQ(count, expected.came);
        const bool read = expected.result == RC_OK;
        EXPECT_EQ(read ? entries[count - 1].word : 0, read ? expected.start + count : 0);
    }
}

TEST(ControllerServices, WorkZerosAreWrittenAndSet)
{
    Machine machine;
    machine.controller.set_parameters(
        {HAS_WORK_ZERO, {7182, REAL | PER_AXIS, {}}, {17003, REAL | PER_AXIS, {}}});
    machine.controller.answer(0x21C2, {});
    const u16 h = machine.handle();
    const AxisPresetRecord all{.axis = -1, .data = {1500, -2, 3}}, y{.axis = 2, .data = {77}};
    EXPECT_EQ(cnc_workzero(h, 16, &all), RC_OK);
    EXPECT_EQ(read_digits(machine, 7182, 3), (std::vector<i32>{1500, -2, 3}));
    machine.posted();
    machine.expect(cnc_workzero(h, 8, &y),
                   "2017(flags 20, type 6) 77 3 7182 " + std::to_string(0x10401) + "; 21C2(1, 1)");
    machine.record().node_work_area->system.table153_flag6 = 1;
    EXPECT_EQ(cnc_workzero(h, 8, &y), RC_OK);
    EXPECT_EQ(read_digits(machine, 17003, 3), (std::vector<i32>{0, 77, 0}));
    machine.posted();
    machine.record().options[OPTION_KEEP_WORK_ZEROS] = 1;
    machine.expect(cnc_workzero(h, 16, &all), "21C2(0, 2)");

    const struct {
        i16 axis, length, result;
    } cases[] = {{4, 8, RC_ATTRIBUTE},
                 {0, 8, RC_ATTRIBUTE},
                 {-2, 16, RC_ATTRIBUTE},
                 {1, 7, RC_LENGTH},
                 {-1, 15, RC_LENGTH}};
    for (const auto& [axis, length, result] : cases) {
        const AxisPresetRecord zeros{.axis = axis};
        machine.expect(cnc_workzero(h, length, &zeros), "", result);
    }
    machine.controller.set_parameters({{9825, BIT, {0xF7}}});
    machine.expect(cnc_workzero(h, 16, &all), "", RC_NO_OPTION);
    machine.controller.set_parameters({});
    machine.expect(cnc_workzero(h, 16, &all), "", RC_UNKNOWN);
}

// Callers may see other axes than the requests do, and the parameters of the whole controller.
TEST(ControllerServices, WorkZerosGoToTheAxisThatCallersSee)
{
    Machine machine;
    Controller& controller = machine.controller;
    controller.set_parameters({HAS_WORK_ZERO, {7182, REAL | PER_AXIS, {}}});
    controller.answer(0x21C2, {});
    controller.set<i32>(264, 0, 2, 0, -1); // Z and X
    controller.set<u32>(265, 0, 2);
    controller.set<u32>(263, 0, 1);
    controller.set<u32>(2, 8, 0x20); // Z has four decimals
    const u16 h = machine.handle();
    HandleRecord& record = machine.record();
    record.options[LIBOPT_ALT_AXIS_MODE] = 1;
    const AxisPresetRecord first{.axis = 1, .data = {77}}, all{.axis = -1, .data = {5, 6, 7}};
    const std::string z = " 7182 " + std::to_string(0x402), x = " 7182 " + std::to_string(0x400);
    machine.expect(cnc_workzero(h, 8, &first), "2017(flags 20, type 6) 77 4" + z + "; 21C2(2, 2)");
    machine.expect(cnc_workzero(h, 16, &all),
                   "2017(flags 20, type 6) 5 4" + z + " 6 3" + x + "; 21C2(); 21C2(2, 2)");
    controller.set<i32>(264, 0, 4); // of path 2
    machine.expect(cnc_workzero(h, 8, &first), "", RC_ATTRIBUTE);

    record.options[LIBOPT_ALT_AXIS_MODE] = 0;
    record.options[LIBOPT_PARAM_COMMON] = 1;
    EXPECT_EQ(cnc_setpath(h, 2), RC_OK);
    machine.posted();
    machine.expect(cnc_workzero(h, 8, &first),
                   "2017(path 2, flags 20, type 6) 77 3 7182 " + std::to_string(0x20400) + "; 21C2(path 2)");
}

// The caller names eight axes; the others keep their work zero.
TEST(ControllerServices, AxesWithoutAValueKeepTheirWorkZero)
{
    Machine machine({.axes = "XYZABCUVWE"});
    machine.controller.set_parameters({HAS_WORK_ZERO, {7182, REAL | PER_AXIS, {9e6}}});
    machine.controller.answer(0x21C2, {});
    HandleRecord& record = machine.record();
    record.options[LIBOPT_AXIS_LIMIT_8] = 1;
    const AxisPresetRecord zeros{.axis = -1, .data = {1, 2, 3, 4, 5, 6, 7, 8, 666, 666}};
    EXPECT_EQ(cnc_workzero(machine.handle(), 4 + 4 * 8, &zeros), RC_OK);
    record.options[LIBOPT_AXIS_LIMIT_8] = 0;
    EXPECT_EQ(read_digits(machine, 7182, 10), (std::vector<i32>{1, 2, 3, 4, 5, 6, 7, 8, 9, 9}));
    EXPECT_EQ(machine.controller.posted.back().entry.arg2, 7u);
}

TEST(TplState, IsReadWhileTheControllerGivesOne)
{
    constexpr u32 STATE = 205;
    Machine machine;
    const u16 h = machine.handle();
    TplStateRecord state{.state = 7, .values = {7, 7}};
    EXPECT_EQ(cnc_tpl_read(h, &state), RC_NO_OPTION);
    machine.controller.set<u16>(STATE, 0, 10, 11);
    EXPECT_EQ(cnc_tpl_read(h, &state), RC_OK);
    EXPECT_EQ(state.state, 0);
    EXPECT_EQ(state.values[1], 7);
    machine.controller.set<u8>(STATE, 4, 2);
    EXPECT_EQ(cnc_tpl_read(h, &state), RC_OK);
    EXPECT_EQ(state.values[1], 11);
    machine.controller.set<u8>(STATE, 7, 1); // the kernel writes
    EXPECT_EQ(cnc_tpl_read(h, &state), RC_BUSY);
    for (const auto& [refusal, result] : {std::pair(1, i16{RC_CNC_CODE_9}), {2, 15}}) {
        machine.controller.set<u8>(STATE, 5, refusal);
        EXPECT_EQ(cnc_tpl_read(h, &state), result);
    }
}

TEST(ControllerServices, TellWhatTheKernelCounts)
{
    constexpr u32 HIDDEN = 249, OF_PATHS = 310, VC = 311, OF_NODE = 313;
    Machine machine;
    const u16 h = machine.handle();
    u16 paths[11] = {};
    i16 count = 12;
    EXPECT_EQ(cnc_getpaxispath(h, &count, paths), RC_NO_OPTION);
    machine.controller.set<u16>(HIDDEN, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11);
    EXPECT_EQ(cnc_getpaxispath(h, &count, paths), RC_OK);
    EXPECT_EQ(count, 10);
    EXPECT_EQ(paths[9], 10);
    EXPECT_EQ(paths[10], 0);
    count = 0;
    EXPECT_EQ(cnc_getpaxispath(h, &count, paths), RC_NUMBER);

    u32 counts[19] = {};
    EXPECT_EQ(cnc_getupdcount(h, 1, counts), RC_UNKNOWN);
    machine.controller.set<u32>(OF_PATHS, 0, 1, 2, 3);
    machine.controller.set<u32>(OF_NODE, 0, 100);
    machine.controller.set<u32>(OF_NODE, 108, 1);
    EXPECT_EQ(cnc_getupdcount(h, 3, counts), RC_OK);
    EXPECT_EQ(counts[2], 100u);
    for (const i16 none : {0, -1}) EXPECT_EQ(cnc_getupdcount(h, none, counts), RC_OK);
    for (const i16 too_many : {18, 19}) EXPECT_EQ(cnc_getupdcount(h, too_many, counts), RC_UNKNOWN);

    u32 number;
    EXPECT_EQ(cnc_getvcprg(h, &number), RC_UNKNOWN);
    machine.controller.set<u32>(VC, 0, 9001);
    EXPECT_EQ(cnc_getvcprg(h, &number), RC_OK);
    EXPECT_EQ(number, 9001u);
}
