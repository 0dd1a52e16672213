#include <kalep/guidance.h>

#include <cstring>
#include <numeric>
#include <vector>

#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

TEST(MaintenanceData, AreLockedByAPassword)
{
    Machine machine;
    const u16 h = machine.handle();
    for (const u16 command : {0x21C5, 0x21C6, 0x21C7, 0x21C8}) machine.controller.answer(command, {});
    machine.expect(cnc_mdd_unlock(h, -1, "abc"), "21C5(-1, type 4) abc[16]");
    machine.expect(cnc_mdd_setpassword(h, 2, "0123456789ABCDEFGHIJ"), "21C7(2, type 4) 0123456789ABCDEF");
    machine.expect(cnc_mdd_lock(h, 3), "21C6(3)");
    machine.expect(cnc_mdd_register(h, 4), "21C8(4)");
    machine.controller.answer(0x21C5, refused(RC_PROTECTED));
    machine.expect(cnc_mdd_unlock(h, 0, ""), "21C5(type 4) 0*16", "u8"_record, RC_PROTECTED);
}

TEST(MaintenanceData, HaveInformationAndASwitch)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x21C9, answer_of<u32>({1, 2, 3, 65537, 5, 6, 7, 8, 65536, 65537, 65538}));
    MddInfo info;
    std::memset(&info, 0xA5, sizeof info);
    machine.expect(cnc_mdd_rdinfo(h, 1, &info), "21C9(1) 0*11");
    EXPECT_EQ(info.words[3], 1);
    EXPECT_EQ(info.words[7], 8);
    EXPECT_EQ(info.values[1], 65537u);
    EXPECT_EQ(info.word, 2);
    EXPECT_EQ(reinterpret_cast<const u8*>(&info)[26], 0xA5); // the record has 26 bytes

    machine.controller.answer(0x21CA, {});
    machine.controller.answer(0x21CB, answer_of<u16>({0xFFFE}, DATA_BYTES_4));
    machine.expect(cnc_mdd_setswitch(h, -1, 0xFFFF), "21CA(-1, 65535)");
    u16 value;
    machine.expect(cnc_mdd_getswitch(h, -2, &value), "21CB(-2, type 4) 00 00");
    EXPECT_EQ(value, 0xFFFE);
}

TEST(RemoteDiagnosis, FillsRecordAndState)
{
    Machine machine;
    const u16 h = machine.handle();
    std::vector<u8> answer(52);
    std::iota(answer.begin(), answer.end(), 1);
    for (const u16 command : {0x20F1, 0x20F3}) machine.controller.answer(command, answer_of(answer));
    for (const u16 command : {0x20F2, 0x20F4}) machine.controller.answer(command, {});

    RemoteDiagRecord records[2] = {};
    machine.expect(cnc_pdf_startrmtdgn(h, static_cast<i8>(200), -3, records), "20F1(-56, -3) 0*52",
                   "u8"_record);
    EXPECT_EQ(records[0].bytes[47], 48);
    EXPECT_EQ(records[1].bytes[0], 0);
    records[0] = {};
    u16 state;
    machine.expect(cnc_pdf_rdrmtdgn(h, -1, &state, records), "20F3(-1) 0*52", "u8"_record);
    EXPECT_EQ(state, 0x3231);
    EXPECT_EQ(records[0].bytes[47], 48);
    EXPECT_EQ(records[1].bytes[0], 0);

    machine.expect(cnc_pdf_stoprmtdgn(h, 1, 2), "20F2(1, 2)");
    machine.expect(cnc_pdf_chginquiry(h, 1, -1), "20F4(1, -1)");

    machine.controller.answer(0x20F3, refused(RC_REJECTED));
    EXPECT_EQ(cnc_pdf_rdrmtdgn(h, -1, &state, records), RC_REJECTED);
    EXPECT_EQ(state, 0x3231);
}
