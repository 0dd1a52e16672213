#include <kalep/protection.h>

#include <algorithm>
#include <string>

#include <kalep/params.h>

#include "core/link/queues.h"
#include "core/node_work_area.h"
#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

TEST(OperationLevels, AreEnteredByPasswords)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x106F, answer_of<u16>({5, 6}));
    for (u16 command = 0x1070; command <= 0x1073; ++command) machine.controller.answer(command, {});
    i16 level;
    machine.expect(cnc_rdope_lvl(h, &level), "106F()");
    EXPECT_EQ(level, 5);

    constexpr RecordLayout BYTES = "u8"_record;
    constexpr RecordLayout ENTRY = "t8 u8"_record, CHANGE = "t8 t8 t8"_record;
    machine.expect(cnc_prot_pswinp(h, "0123456789"), "1070(type 4) 01234567 0", ENTRY);
    machine.expect(cnc_prot_pswinp(h, "01234"), "1070(type 4) 48 49 50 51 52 0 0 0 0", BYTES);
    machine.expect(cnc_prot_pswchg(h, -2, "old", "0123456789", "01234567"),
                   "1072(-2, type 4) old 01234567 01234567", CHANGE);
    machine.expect(cnc_prot_pswcan(h), "1071()");
    machine.expect(cnc_prot_pswinit(h, 3), "1073(3)");

    machine.controller.answer(0x1070, refused(RC_DATA));
    machine.expect(cnc_prot_pswinp(h, "wrong"), "1070(type 4) wrong 0", ENTRY, RC_DATA);
    machine.expect(cnc_prot_pswinp(h, nullptr), "", RC_DATA);
}

// What others can read in the memory that is shared with the controller.
TEST(OperationLevels, LeaveNoPasswordInSharedMemory)
{
    Machine machine;
    const u16 h = machine.handle();
    const KernelQueueEntry* const entry = queue_entry(machine.record(), 0, 1, 0);
    const auto is_clean = [&] {
        return std::ranges::all_of(entry->data, [](std::byte byte) { return byte == std::byte{}; });
    };
    for (const bool right : {true, false}) {
        machine.controller.on(0x1070, [&](const KernelQueueEntry&) {
            EXPECT_FALSE(is_clean());
            return right ? simulator::Answer{} : refused(RC_DATA);
        });
        EXPECT_EQ(cnc_prot_pswinp(h, "secret"), right ? RC_OK : RC_DATA);
        EXPECT_TRUE(is_clean());
    }
}

TEST(ProtectionLevels, AreReadAndWritten)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x1074, answer_of<u32>({0x10002, 0x10003}));
    machine.controller.answer(0x1075, {});
    machine.controller.answer(0x1076, answer_of<u32>({0x10004}));
    u16 level1, level2, data;
    machine.expect(cnc_rdprt_lvl(h, -1, &level1, &level2), "1074(-1)");
    EXPECT_EQ(level1, 2);
    EXPECT_EQ(level2, 3);
    machine.expect(cnc_wrprt_lvl(h, 1, 2, -1), "1075(1, 2, -1)");
    machine.expect(cnc_rdprt_data(h, 4, &data), "1076(4)");
    EXPECT_EQ(data, 4);
}

TEST(ParameterLock, IsLiftedForAllHandles)
{
    Machine machine;
    const u16 h = machine.handle(), other = machine.open();
    machine.expect(cnc_svr_protcancel(h, "any", 1), ""); // there is none
    u8& locked = machine.record().node_work_area->config.param_lock;
    locked = 1;
    const auto read = [&] {
        ParamInfoRecord info;
        return cnc_rdparainfo(other, 1, 1, &info);
    };
    EXPECT_EQ(read(), RC_PROTECTED);

    machine.controller.answer(0x1127, refused(RC_DATA));
    EXPECT_EQ(cnc_svr_protcancel(h, "wrong", 1), RC_DATA);
    EXPECT_EQ(locked, 1);
    machine.posted();

    machine.controller.answer(0x1127, {});
    const std::string text(40, 'T');
    machine.expect(cnc_svr_protcancel(h, text.c_str(), 100000),
                   "1127(100000, type 4) " + text.substr(0, 32) + " 0", "t32 u8"_record);
    EXPECT_NE(read(), RC_PROTECTED);
}

TEST(ProtectedItems, AreSetByTheirTexts)
{
    constexpr RecordLayout TEXT = "t32 u8"_record;
    Machine machine;
    const u16 h = machine.handle();
    for (const u16 command : {0x112F, 0x1130}) machine.controller.answer(command, {});
    machine.controller.answer(0x1131, answer_of<u32>({0x80000001}));
    const std::string longest(32, 'T'), too_long(33, 'T');
    machine.expect(cnc_set_prps(h, -1, longest.c_str(), 7), "112F(-1, 7, type 4) " + longest + " 0", TEXT);
    machine.expect(cnc_reset_prps(h, 2, "T"), "1130(2, type 4) T 0", TEXT);
    for (const char* wrong : {too_long.c_str(), "", static_cast<const char*>(nullptr)})
        for (const auto call : {+[](u16 h, const char* text) { return cnc_set_prps(h, 1, text, 2); },
                                +[](u16 h, const char* text) { return cnc_reset_prps(h, 1, text); }}) {
            machine.record().detail_error = 0;
            machine.expect(call(h, wrong), "", RC_DATA);
            EXPECT_EQ(machine.record().detail_error, 2);
        }

    u32 status;
    machine.expect(cnc_status_prps(h, -1, &status), "1131(-1)");
    EXPECT_EQ(status, 0x80000001);
    machine.expect(cnc_status_prps(h, 1, nullptr), "", RC_DATA);
    EXPECT_EQ(machine.record().detail_error, 4);
}

TEST(Mtdtn, IsIdentifiedAndStarted)
{
    Machine machine;
    machine.controller.answer(0x21B2, answer_of<u32>({1, 2}));
    machine.controller.answer(0x21B3, {});
    MtdtnId id;
    machine.expect(cnc_rdmtdtnid(machine.handle(), &id), "21B2()");
    EXPECT_EQ(id.values[1], 2u);
    machine.expect(cnc_mtdtnstart(machine.handle()), "21B3()");

    machine.record().call.capability = 0;
    machine.expect(cnc_mtdtnstart(machine.handle()), "", RC_NO_OPTION);
    machine.controller.answer(0x1071, {});
    machine.expect(cnc_prot_pswcan(machine.handle()), "1071()"); // every controller has levels
}
