#include <gtest/gtest.h>

#include <cstring>

#include <kalep/status.h>

#include "cnc/status/sysinfo.h"
#include "core/node_work_area.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

template <std::size_t size>
std::string text(const char (&chars)[size])
{
    return {chars, strnlen(chars, size)};
}

} // namespace

TEST(SysInfo, TellsWhatTheControllerIs)
{
    Machine machine;
    SysInfoRecord info;
    ASSERT_EQ(cnc_sysinfo(machine.handle(), &info), RC_OK);
    EXPECT_EQ(info.max_axes, 32);
    EXPECT_EQ(text(info.mt_letters), "TM"); // the second path first
    EXPECT_EQ(text(info.axis_digits), "03");
    EXPECT_EQ(text(info.series), "KA10");
    ASSERT_EQ(cnc_setpath(machine.handle(), 2), RC_OK);
    ASSERT_EQ(cnc_sysinfo(machine.handle(), &info), RC_OK);
    EXPECT_EQ(text(info.axis_digits), "02");
}

TEST(SysInfo, CountsAxesAsTheHandleSeesThem)
{
    Machine machine;
    NodeWorkArea& node = *machine.record().node_work_area;
    node.path_rows[0].axes = 12;
    node.path_rows[0].alt_axes = 7;
    const struct {
        u8 alternative, hidden;
        u32 option29;
        const char* digits;
    } cases[] = {{0, 0, 1, "12"}, {1, 0, 1, "07"}, {1, 0, 0, "03"}, {0, 1, 0, "07"}};
    for (const auto& c : cases) {
        node.config.alt_axis_feature = c.alternative;
        node.config.hidden_path_flag = c.hidden;
        machine.record().options[LIBOPT_ALT_AXIS_MODE] = static_cast<i32>(c.option29);
        SysInfoRecord info;
        EXPECT_EQ(cnc_sysinfo(machine.handle(), &info), RC_OK);
        EXPECT_EQ(text(info.axis_digits), c.digits);
    }
}

TEST(SysInfoEx, HoldsThePathsThatTheHandleSees)
{
    Machine machine({.paths = 3});
    SysInfoExRecord info;
    std::memset(&info, 0x55, sizeof info);
    ASSERT_EQ(cnc_sysinfo_ex(machine.handle(), &info), RC_OK);
    EXPECT_EQ(info.ctrl_axes, 7);
    EXPECT_EQ(info.path_count, 3);
    EXPECT_EQ(info.paths[0].type_letters, 0x204D);
    EXPECT_EQ(info.paths[1].type_letters, 0x2054);
    EXPECT_EQ(info.paths[2].axes, 2);
    EXPECT_EQ(info.reserved[0], 0x5555);
    EXPECT_EQ(info.paths[3].axes, 0x5555);

    NodeConfig& config = machine.record().node_work_area->config;
    config.hidden_path_flag = config.feature_14_30 = 1;
    config.hidden_path_count = 1;
    u32 on = 1;
    ASSERT_EQ(cnc_setlibopt(machine.handle(), LIBOPT_HIDE_PATHS, &on, 4), RC_OK);
    ASSERT_EQ(cnc_sysinfo_ex(machine.handle(), &info), RC_OK);
    EXPECT_EQ(info.path_count, 2);
}

TEST(SysInfoEx, IsKnownOfAllModels)
{
    Machine machine;
    NodeSystemSummary summary;
    for (const auto& [model, series] : {std::pair{"K3", 9}, {"??", 0}}) {
        std::memcpy(machine.record().node_work_area->system.model_code, model, 2);
        read_sysinfo_ex(machine.record(), SummaryFor::application, summary);
        EXPECT_EQ(summary.series_number, series);
        EXPECT_EQ(summary.path_count, 2);
        EXPECT_EQ(summary.paths[1].axes, 2);
    }
}

TEST(SysInfoEx, LeavesTheClockAsAChallenge)
{
    Machine machine;
    using namespace std::chrono;
    machine.controller.set_clock(sys_days{2026y / 12 / 22} + 23h + 58min + 8s);
    machine.record().node_work_area->system.option_word_9968 = 0x20;
    NodeSystemSummary summary;
    read_sysinfo_ex(machine.record(), SummaryFor::remote_session, summary);
    EXPECT_EQ(summary.date, 46 << 9 | 12 << 5 | 22);
    EXPECT_EQ(summary.time, 23 << 11 | 58 << 5 | 4);
    EXPECT_EQ(summary.capability_word, 0x21);
    EXPECT_EQ(std::memcmp(machine.record().remote_challenge, &summary.date, 4), 0);
}

TEST(Components, AreHeldToTheirRoom)
{
    Machine machine;
    std::vector<std::byte> soft(2 + 40 * sizeof(SysSoftRecord));
    soft[0] = std::byte{7};
    soft[2] = std::byte{9}; // kind of the first record
    std::memcpy(&soft[4], "SERVO", 5);
    machine.controller.answer(0x1089, simulator::answer_of<std::byte>(soft));

    SysSoftRecord records[41];
    records[3].kind = 0x5555;
    i16 word = 0, count = 3;
    EXPECT_EQ(cnc_rdsyssoft3(machine.handle(), 1, &count, &word, records), RC_OK); // the answer has 40
    EXPECT_EQ(count, 3);
    EXPECT_EQ(word, 7);
    EXPECT_EQ(records[0].kind, 9);
    EXPECT_EQ(text(records[0].text), "SERVO");
    EXPECT_EQ(records[3].kind, 0x5555);

    machine.posted();
    count = 41;
    machine.expect(cnc_rdsyssoft3(machine.handle(), 1, &count, &word, records), "1089(1, 40)");
    count = 5;
    machine.expect(cnc_rdsyssoft3(machine.handle(), 1, &count, &word, records), "1089(1, 5)");
    count = 0;
    EXPECT_EQ(cnc_rdsyssoft3(machine.handle(), 1, &count, &word, records), RC_LENGTH);
    machine.controller.answer(0x1089, {.type = DATA_BYTES, .length = -12}); // holds nothing
    count = 3;
    EXPECT_EQ(cnc_rdsyssoft3(machine.handle(), 1, &count, &word, records), RC_OK);
    EXPECT_EQ(count, 0);
    machine.controller.answer(0x1089, simulator::refused(RC_NO_OPTION));
    count = 3;
    EXPECT_EQ(cnc_rdsyssoft3(machine.handle(), 1, &count, &word, records), RC_NO_OPTION);
    EXPECT_EQ(count, 0);
}

TEST(Components, HaveTextsOfFixedWidth)
{
    Machine machine;
    struct {
        u16 word = 5;
        SysHardTextRecord record{.kind = 2,
                                 .name = "MAIN BOARD",
                                 .number = -3,
                                 .text1 = {},
                                 .text2 = {},
                                 .text3 = {},
                                 .text4 = {'A', 'B', 'C'},
                                 .reserved = {}};
    } answer;
    std::memcpy(answer.record.text1, "A\0garbage", 10);
    const auto bytes = std::as_bytes(std::span(&answer, 1));
    machine.controller.answer(0x21C1, simulator::answer_of<std::byte>({bytes.begin(), bytes.end()}));

    SysHardTextRecord record;
    std::memset(&record, 0x55, sizeof record);
    i16 word, count = 40;
    machine.expect(cnc_rdsyshard_str(machine.handle(), 1, &count, &word, &record), "21C1(1, 17)");
    EXPECT_EQ(count, 1);
    EXPECT_EQ(word, 5);
    EXPECT_EQ(text(record.name), "MAIN BOARD");
    EXPECT_EQ(record.number, -3);
    EXPECT_EQ(std::string(record.text1, 13), "A" + std::string(12, '\0'));
    EXPECT_EQ(text(record.text4), "ABC");
    EXPECT_EQ(record.reserved[0], 0x55);

    EXPECT_EQ(cnc_rdsyshard_str(machine.handle(), 0, &count, &word, &record), RC_NUMBER);
    EXPECT_EQ(count, 0);
}

TEST(Components, AreBoardsAndPrograms)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(
        0x10A3, simulator::answer_of<SysHardRecord>({{{1, 2}, {3, 4, 5, 6, 7, 8}}, {{9, 0}, {}}}));
    SysHardRecord boards[3] = {{}, {}, {{77, 77}, {}}};
    i16 count = 3;
    machine.expect(cnc_rdsyshard(h, 2, &count, boards), "10A3(2, 3)");
    EXPECT_EQ(count, 2);
    EXPECT_EQ(boards[0].ids[1], 2u);
    EXPECT_EQ(boards[0].words[5], 8);
    EXPECT_EQ(boards[1].ids[0], 9u);
    EXPECT_EQ(boards[2].ids[0], 77u);
    count = 0;
    machine.expect(cnc_rdsyshard(h, 2, &count, boards), "", RC_LENGTH);

    struct {
        u16 word = 5;
        SysSoftTextRecord record{2, "SERVO", {'9', '0', 'M', '0', '1'}, "02", {}};
    } answer;
    const auto bytes = std::as_bytes(std::span(&answer, 1));
    machine.controller.answer(0x21C0, simulator::answer_of<std::byte>({bytes.begin(), bytes.end()}));
    SysSoftTextRecord programs[40];
    i16 word;
    count = 40;
    machine.expect(cnc_rdsyssoft3_str(h, 1, &count, &word, programs), "21C0(1, 34)");
    EXPECT_EQ(count, 1);
    EXPECT_EQ(word, 5);
    EXPECT_EQ(programs[0].kind, 2);
    EXPECT_EQ(text(programs[0].name), "SERVO");
    EXPECT_EQ(text(programs[0].series), "90M01");
    EXPECT_EQ(text(programs[0].version), "02");
    machine.expect(cnc_rdsyssoft3_str(h, 0, &count, &word, programs), "", RC_NUMBER);
}

TEST(Components, OfOldFormsAreNotAvailable)
{
    Machine machine;
    u8 record[16];
    EXPECT_EQ(cnc_rdsyssoft(machine.handle(), record), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_rdsyssoft2(machine.handle(), record), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_rdmdlconfig2(machine.handle(), record), RC_NOT_AVAILABLE);
}

TEST(Screen, ChangesItsLanguage)
{
    Machine machine;
    const u16 handle = machine.handle();
    for (const u16 command : {0x20C3, 0x20DF}) machine.controller.answer(command, {});
    machine.expect(cnc_chglang(handle, 4), "20C3(4)");
    machine.expect(cnc_chglang(handle, -1), "", RC_NUMBER);
    machine.controller.set_parameters({{3280, simulator::BIT, {1}}});
    machine.expect(cnc_chglang(handle, 4), "", RC_NOT_AVAILABLE);
    machine.expect(cnc_settpnlcalib(handle, -5), "20DF(-5)");
}

TEST(SysInfo, TellsInterpolationAndAssignmentOfThePath)
{
    Machine machine;
    HandleRecord& record = machine.record();
    u8 a = 0, b = 0;
    u16 first = 0, second = 0;
    EXPECT_EQ(cnc_rdipltp_impl(record, &a, &b), RC_BUSY);
    EXPECT_EQ(cnc_rdioassigned(machine.handle(), &first, &second), RC_UNKNOWN);
    machine.controller.set<u8>(99, 0, 1, 2);
    machine.controller.set<u8>(118, 0, 3, 4);
    machine.controller.set<u16>(213, 0, 500, 600);
    EXPECT_EQ(cnc_rdipltp_impl(record, &a, &b), RC_OK);
    EXPECT_EQ(a * 10 + b, 12);
    EXPECT_EQ(cnc_rdipltp_bg_impl(record, &a, &b), RC_OK);
    EXPECT_EQ(a * 10 + b, 34);
    EXPECT_EQ(cnc_rdioassigned(machine.handle(), &first, &second), RC_OK);
    EXPECT_EQ(first, 500);
    EXPECT_EQ(second, 600);
}

TEST(SysInfo, LearnsWhatTheControllerCanDo)
{
    Machine machine;
    machine.record().node_work_area->config.capability_bits = 0x08;
    u32 functions = 0;
    for (const u32 told : {0xFFFFFFFFu, 0u}) { // what is known stays known
        machine.controller.set<u32>(250, 0, told);
        EXPECT_EQ(cnc_chkversion(machine.handle(), &functions), RC_OK);
        EXPECT_EQ(functions, 0xFF007FFF);
    }
    machine.controller.remove_table(250);
    EXPECT_EQ(cnc_chkversion(machine.handle(), &functions), RC_OK);
    EXPECT_EQ(functions, 0xFF007FFF);
}

TEST(SysInfo, TellsTheStateOfTheDataServer)
{
    Machine machine;
    const u16 handle = machine.handle();
    u16 state = 77;
    machine.controller.set<i16>(153, 2, -1); // there is none
    machine.expect(cnc_dtsvinfo(handle, &state), "", RC_NO_OPTION);
    EXPECT_EQ(state, 77);
    machine.controller.set<i16>(153, 2, 0x1234);
    machine.expect(cnc_dtsvinfo(handle, &state), "");
    EXPECT_EQ(state, 0x1234);
}
