#include <cstddef>

#include <kalep/servo_bus.h>

#include "cnc/servo/bus_rows.h"

using namespace kalep;
using simulator::answer_of;
using simulator::refused;
using test::BusList;
using test::Machine;

namespace
{

static_assert(sizeof(QvlkSlvuntRow) == 4 && sizeof(QvlkSluSvRow) == 12 && sizeof(QvlkSluSpRow) == 8);
static_assert(sizeof(QvlkSluPmRow) == 50 && offsetof(QvlkSluPmRow, values) == 18);
static_assert(sizeof(QvlkAsAmpRow) == 36 && offsetof(QvlkAsAmpRow, value) == 32);
static_assert(sizeof(QvlkAsPlsmodRow) == 44 && offsetof(QvlkAsPlsmodRow, values2) == 20);
static_assert(sizeof(QvlkMainteRow) == 82 && offsetof(QvlkMainteRow, values2) == 69);
static_assert(sizeof(QvlkVlnkuntRow) == 8 && sizeof(QvlkWarningRow) == 72 && sizeof(QvlkWarnhstRow) == 80);
static_assert(sizeof(QvlkInfo) == 36 && sizeof(QvlkComStatDetail) == 12);
static_assert(sizeof(QvlkSysAlarm) == 122 && offsetof(QvlkSysAlarm, values) == 22);

constexpr i16 LINE = 3;

const BusList LISTS[] = {
    {"slaves", 0x10ED, 4,
     [](u16 h, i16 start, i16* count, void* rows) {
         return cnc_rdqvlk_slvunt(h, 1, LINE, start, count, static_cast<QvlkSlvuntRow*>(rows));
     },
     258, 258,
     "10ED(5, 240, 3, flags 80) 00*960; 10ED(245, 16, 3, flags 80) 00*64; 10ED(261, 2, 3, flags 80) 00*8"},
    {"servos",
     0x10EE,
     12,
     [](u16 h, i16 start, i16* count, void* rows) {
         return cnc_rdqvlk_slu_sv(h, LINE, start, count, static_cast<QvlkSluSvRow*>(rows));
     },
     100,
     100,
     "10EE(5, 80, 3) 00*960; 10EE(85, 5, 3) 00*60; 10EE(90, 15, 3) 00*180",
     {8, 9, 10, 11}},
    {"spindles", 0x10EF, 8,
     [](u16 h, i16 start, i16* count, void* rows) {
         return cnc_rdqvlk_slu_sp(h, LINE, start, count, static_cast<QvlkSluSpRow*>(rows));
     },
     130, 130, "10EF(5, 120, 3) 00*960; 10EF(125, 8, 3) 00*64; 10EF(133, 2, 3) 00*16"},
    {"pulse modules", 0x10F0, 50,
     [](u16 h, i16 start, i16* count, void* rows) {
         return cnc_rdqvlk_slu_pm(h, LINE, start, count, static_cast<QvlkSluPmRow*>(rows));
     },
     22, 22, "10F0(5, 19, 3) 00*950; 10F0(24, 1, 3) 00*50; 10F0(25, 2, 3) 00*100"},
    {"servo amplifier settings", 0x10F1, 36,
     [](u16 h, i16 start, i16* count, void* rows) {
         return cnc_rdqvlk_as_amp_sv(h, LINE, start, count, static_cast<QvlkAsAmpRow*>(rows));
     },
     30, 30, "10F1(5, 26, 3) 00*936; 10F1(31, 2, 3) 00*72; 10F1(33, 2, 3) 00*72"},
    {"spindle amplifier settings", 0x10F3, 36,
     [](u16 h, i16 start, i16* count, void* rows) {
         return cnc_rdqvlk_as_amp_sp(h, LINE, start, count, static_cast<QvlkAsAmpRow*>(rows));
     },
     30, 30, "10F3(5, 26, 3) 00*936; 10F3(31, 2, 3) 00*72; 10F3(33, 2, 3) 00*72"},
    {"pulse module settings", 0x10F4, 44,
     [](u16 h, i16 start, i16* count, void* rows) {
         return cnc_rdqvlk_as_plsmod(h, LINE, start, count, static_cast<QvlkAsPlsmodRow*>(rows));
     },
     25, 25, "10F4(5, 21, 3) 00*924; 10F4(26, 2, 3) 00*88; 10F4(28, 2, 3) 00*88"},
    {"bus units", 0x1103, 8,
     [](u16 h, i16 start, i16* count, void* rows) {
         return cnc_rdqvlk_vlnkunt(h, LINE, start, count, static_cast<QvlkVlnkuntRow*>(rows));
     },
     130, 130, "1103(5, 120, 3) 00*960; 1103(125, 8, 3) 00*64; 1103(133, 2, 3) 00*16"},
    {"axis settings", 0x10F5, 36,
     [](u16 h, i16 start, i16* count, void* rows) {
         return cnc_rdqvlk_as_sv_axis(h, start, count, static_cast<QvlkAsSvAxisRow*>(rows));
     },
     30, 30, "10F5(5, 26); 10F5(31, 2); 10F5(33, 2)"},
    {"servo maintenance", 0x10F6, 82,
     [](u16 h, i16 start, i16* count, void* rows) {
         return cnc_rdqvlk_mainte_sv(h, start, count, static_cast<QvlkMainteRow*>(rows));
     },
     14, 14, "10F6(5, 11) 00*902; 10F6(16, 1) 00*82; 10F6(17, 2) 00*164"},
    {"spindle maintenance", 0x10F7, 82,
     [](u16 h, i16 start, i16* count, void* rows) {
         return cnc_rdqvlk_mainte_sp(h, start, count, static_cast<QvlkMainteRow*>(rows));
     },
     22, 22, "10F7(5, 11) 00*902; 10F7(16, 9) 00*738; 10F7(25, 2) 00*164"},
    {"warnings", 0x1105, 72,
     [](u16 h, i16 start, i16* count, void* rows) {
         return cnc_rdqvlk_warning_msg(h, start, count, static_cast<QvlkWarningRow*>(rows));
     },
     16, 16, "1105(5, 13) 00*936; 1105(18, 1) 00*72; 1105(19, 2) 00*144"},
    {"warning history",
     0x1107,
     80,
     [](u16 h, i16 start, i16* count, void* rows) {
         return cnc_rdqvlk_warnhst_msg(h, start, count, static_cast<QvlkWarnhstRow*>(rows));
     },
     14,
     14,
     "1107(5, 12) 00*960; 1107(17, 2) 00*160",
     {7}},
};

TEST(ServoBusStatus, IsReadInPieces)
{
    Machine machine;
    for (const BusList& list : LISTS) expect_rows(machine, list);
}

TEST(ServoBusStatus, BeginsWithRowOneButForTheBusUnits)
{
    Machine machine;
    const u16 handle = machine.handle();
    std::vector<std::byte> rows(100);
    for (const BusList& list : LISTS) {
        SCOPED_TRACE(list.name);
        i16 count = 0;
        machine.expect(list.read(handle, 0, &count, rows.data()), "", RC_LENGTH);
        machine.expect(list.read(handle, 1, nullptr, rows.data()), "", RC_LENGTH);
        count = 1;
        machine.expect(list.read(handle, 1, &count, nullptr), "", RC_LENGTH);
        machine.expect(list.read(handle, -1, &count, rows.data()), "", RC_NUMBER);
        const bool has_row_0 = list.command == 0x1103;
        EXPECT_EQ(list.read(handle, 0, &count, rows.data()) == RC_NUMBER, !has_row_0);
        EXPECT_EQ(machine.posted(), has_row_0 ? "1103(0, 1, 3) 00*8" : "");
    }
}

TEST(ServoBusStatus, EndsWithTheLastRow)
{
    Machine machine;
    const struct {
        u32 there;
        i16 refusal, result, count;
    } cases[] = {{30, RC_NUMBER, RC_OK, 30},
                 {80, RC_NUMBER, RC_OK, 80},
                 {85, RC_NUMBER, RC_OK, 85},
                 {0, RC_NUMBER, RC_NUMBER, 100},
                 {85, RC_DATA, RC_DATA, 100}};
    for (const auto& c : cases) {
        machine.controller.on(0x10EE, [&](const KernelQueueEntry& entry) {
            const u32 left = c.there + 1 - std::min(entry.arg1, c.there + 1);
            return left ? answer_of(std::vector<QvlkSluSvRow>(std::min(left, entry.arg2)))
                        : refused(c.refusal);
        });
        QvlkSluSvRow rows[100];
        i16 count = 100;
        EXPECT_EQ(cnc_rdqvlk_slu_sv(machine.handle(), 1, 1, &count, rows), c.result);
        EXPECT_EQ(count, c.count);
    }
}

TEST(ServoBusStatus, NeedsALineAndAMode)
{
    Machine machine;
    const u16 handle = machine.handle();
    i16 count = 1;
    QvlkSluSvRow servo;
    machine.expect(cnc_rdqvlk_slu_sv(handle, 0, 1, &count, &servo), "", RC_ATTRIBUTE);
    QvlkSlvuntRow slave;
    machine.expect(cnc_rdqvlk_slvunt(handle, 2, 0, 1, &count, &slave), "", RC_ATTRIBUTE);
    QvlkInfo info;
    for (const i16 mode : {2, -1}) {
        machine.record().detail_error = 0;
        machine.expect(cnc_rdqvlk_slvunt(handle, mode, 1, 1, &count, &slave), "", RC_DATA);
        EXPECT_EQ(machine.record().detail_error, 1);
        machine.record().detail_error = 0;
        machine.expect(cnc_rdqvlk_info(handle, mode, &info), "", RC_DATA);
        EXPECT_EQ(machine.record().detail_error, 1);
    }
}

TEST(ServoBusStatus, TellsTheLinesThatTheControllerHas)
{
    Machine machine; // with 3 lines
    const u16 handle = machine.handle();
    std::vector<u16> answer(18);
    for (u32 i = 0; i < answer.size(); ++i) answer[i] = 0x101 * (i + 1);
    machine.controller.answer(0x10EC, answer_of(answer, DATA_BYTES));
    QvlkInfo info;
    std::memset(&info, 0x77, sizeof info);
    machine.expect(cnc_rdqvlk_info(handle, 0, &info), "10EC() 00*36");
    EXPECT_EQ(info.byte, 1);
    EXPECT_EQ(info.reserved, 0x77);
    EXPECT_EQ(info.word, 0x202);
    EXPECT_EQ(info.lines[2].words[3], 0xE0E);
    EXPECT_EQ(info.lines[3].words[0], 0x7777);

    machine.record().node_work_area->system.kernel_layout_version = 9;
    machine.expect(cnc_rdqvlk_info(handle, 1, &info), "10EC(flags 80) 00*36");
    EXPECT_EQ(info.lines[3].words[3], 0x1212);
}

TEST(ServoBusStatus, TellsAlarmsAndCountsWarnings)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.answer(0x10F8, answer_of<u8>({5, 6, 7, 8}));
    u8 first = 0, second = 0;
    machine.expect(cnc_rdqvlk_almstate(handle, &first, &second), "10F8()");
    EXPECT_EQ(first, 5);
    EXPECT_EQ(second, 6);
    machine.expect(cnc_rdqvlk_almstate(handle, nullptr, nullptr), "", RC_NUMBER);
    machine.expect(cnc_rdqvlk_almstate(handle, &first, nullptr), "", RC_LENGTH);

    std::vector<u8> answer(130);
    for (u32 i = 0; i < answer.size(); ++i) answer[i] = i;
    machine.controller.answer(0x10F9, answer_of(answer));
    QvlkSysAlarm alarms[2] = {};
    machine.expect(cnc_rdqvlk_sysalm(handle, -2, alarms), "10F9(-2)");
    answer.resize(sizeof *alarms);
    EXPECT_EQ(std::memcmp(alarms, answer.data(), answer.size()), 0);
    EXPECT_EQ(alarms[1].value + 0, 0u);
    machine.expect(cnc_rdqvlk_sysalm(handle, 0, nullptr), "", RC_LENGTH);

    machine.controller.answer(0x1104, answer_of<u16>({300}, DATA_BYTES));
    machine.controller.answer(0x1106, answer_of<u32>({0x10190}));
    u16 counts[2] = {};
    machine.expect(cnc_rdqvlk_warning_cnt(handle, &counts[0]), "1104()");
    machine.expect(cnc_rdqvlk_warnhst_cnt(handle, &counts[1]), "1106()");
    EXPECT_EQ(counts[0], 300);
    EXPECT_EQ(counts[1], 400);
}

TEST(ServoBusStatus, TellsHowTheCommunicationDoes)
{
    Machine machine; // with 3 lines
    const u16 handle = machine.handle();
    QvlkComStatDetail details[4];
    std::memset(details, 0x77, sizeof details);
    const auto read = [&](i16 line, i16 kind, i16 start, i16 wanted, i16 result, i16 came) {
        i16 count = wanted;
        machine.expect(cnc_rdqvlk_comstatdtl(handle, line, kind, start, &count, details), "", result);
        EXPECT_EQ(count, came);
    };
    read(1, 1, 1, 1, RC_SYSTEM, 0); // there is no table

    machine.controller.set<u32>(239, 0, 0, machine.controller.table(399));
    const auto set_slave = [&](u32 slave, u32 value) { // of line 2, from 0 on
        machine.controller.set<u32>(399, 8 * (32 + slave), value, value + 1);
        machine.controller.set<u8>(399, 8 * 195 + 2 * (32 + slave), value + 2, value + 3);
    };
    set_slave(29, 10);
    set_slave(30, 20);
    set_slave(31, 30);
    read(2, 1, 30, 10, RC_OK, 3);
    for (u32 i = 0; i < 3; ++i) {
        const u32 value = 10 * (i + 1);
        EXPECT_EQ(details[i].values[0], value);
        EXPECT_EQ(details[i].values[1], value + 1);
        EXPECT_EQ(details[i].bytes[0], value + 2);
        EXPECT_EQ(details[i].bytes[1], value + 3);
        EXPECT_EQ(details[i].reserved[0], 0x77);
    }
    EXPECT_EQ(details[3].values[0], 0x77777777u);

    read(0, 0, -1, 0, RC_LENGTH, 0);
    read(0, 0, -1, 1, RC_NUMBER, 1);
    read(0, 0, 33, 1, RC_NUMBER, 1);
    read(0, 0, 32, 1, RC_DATA, 1);
    read(0, 3, 32, 1, RC_DATA, 1);
    read(0, 1, 32, 1, RC_ATTRIBUTE, 1);
    read(4, 1, 32, 1, RC_ATTRIBUTE, 1);

    machine.controller.set<u8>(239, 0, 1); // the kernel never ends a change
    read(2, 1, 30, 1, RC_BUSY, 0);
}

TEST(ServoBusStatus, NeedsTheControllersCapability)
{
    Machine machine;
    machine.record().call.capability = 0;
    machine.expect(cnc_rdqvlk_sysalm(machine.handle(), 0, nullptr), "", RC_NO_OPTION);
    machine.expect(cnc_rdqvlk_almstate(machine.handle(), nullptr, nullptr), "", RC_NO_OPTION);
    for (const BusList& list : LISTS)
        EXPECT_EQ(list.read(machine.handle(), 0, nullptr, nullptr), RC_NO_OPTION) << list.name;
}

} // namespace
