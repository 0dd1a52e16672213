#include "cnc/laser/unit_requests.h"

#include "support/laser.h"

using namespace kalep;
using simulator::answer_of;
using simulator::refused;
using test::LaserMachine;

TEST(LaserUnitRequests, TellTheUnit)
{
    LaserMachine machine({{15160, simulator::BIT, {0x02}}});
    const u16 h = machine.handle();
    for (const u16 command : {0x21BD, 0x21C3, 0x2224, 0x228B, 0x228C}) machine.controller.answer(command, {});

    machine.expect(cnc_wrlagingmode(h, 3), "21BD() 3 0 0 0");
    const ManagementTimeEntry time{{70000, 8}};
    machine.expect(cnc_wrmngtime(h, 29, &time), "21C3(29) 70000 8");
    machine.expect(cnc_wrmngtime(h, 30, &time), "", RC_NUMBER);
    const u16 words[2] = {1, 0xFFFE};
    machine.expect(cnc_wrlswork(h, words), "2224() 1 -2 0*14", "16*i16"_record, RC_OK);

    machine.controller.answer(0x21C3, refused(RC_DATA, 5));
    EXPECT_EQ(cnc_wrmngtime(h, 0, &time), RC_DATA);
    EXPECT_EQ(machine.record().detail_error, 5);
    machine.controller.answer(0x2224, refused(RC_DATA, 6));
    EXPECT_EQ(cnc_wrlswork(h, words), RC_DATA);
    EXPECT_EQ(machine.record().detail_error, 6);
}

TEST(LaserUnitRequests, MayOnlyClearTimes)
{
    const ManagementTimeEntry time{{70000, 8}}, cleared{{0xFFFFFFFF, 8}};
    {
        LaserMachine machine({{15160, simulator::BIT, {0xFD}}});
        const u16 h = machine.handle();
        machine.controller.answer(0x21C3, {});
        machine.expect(cnc_wrmngtime(h, 2, &time), "", RC_CNC_CODE_9);
        machine.expect(cnc_wrmngtime(h, 2, &cleared), "21C3(2) -1 8");
    }
    LaserMachine machine; // without the parameter
    const u16 h = machine.handle();
    machine.expect(cnc_wrmngtime(h, 2, &cleared), "", RC_CNC_CODE_9);
}

TEST(LaserUnitRequests, ReadFiberData)
{
    LaserMachine machine;
    const u16 h = machine.handle();
    PathBlock& path = path_block(machine.record());
    path.laser_bits_29900 = 3;
    for (const u16 command : {0x227D, 0x228A})
        machine.controller.answer(command, answer_of<i16>({1, -1, -32768}));

    i32 data[4] = {9, 9, 9, 9};
    i16 count = 4;
    machine.expect(cnc_rdlfiberdata(h, 1, 7, &count, data), "227D(7, 4)");
    EXPECT_EQ(count, 3);
    EXPECT_EQ(std::vector(data, data + 4), (std::vector<i32>{1, -1, -32768, 9}));

    // Never more than there is room for.
    std::ranges::fill(data, 9);
    count = 2;
    machine.expect(cnc_rdlfiberdata(h, 6, 7, &count, data), "228A(7, 2, 5)");
    EXPECT_EQ(count, 2);
    EXPECT_EQ(std::vector(data, data + 4), (std::vector<i32>{1, -1, 9, 9}));

    const auto expect = [&](i16 kind, i16 wanted, i16 result) {
        count = wanted;
        EXPECT_EQ(cnc_rdlfiberdata(h, kind, 7, &count, data), result) << kind;
        EXPECT_EQ(count, 0);
    };
    for (const i16 kind : {0, 7}) expect(kind, 2, RC_ATTRIBUTE);
    expect(1, -1, RC_LENGTH);
    machine.posted();
    expect(1, 0, RC_OK);
    EXPECT_EQ(machine.posted(), "227D(7)") << "the controller is asked all the same";
    machine.controller.answer(0x227D, {.type = DATA_BYTES, .length = -2});
    machine.controller.answer(0x228A, {.type = DATA_BYTES, .length = -2});
    for (const i16 kind : {1, 2}) expect(kind, 2, RC_LENGTH);
    machine.controller.answer(0x227D, refused(RC_MODE));
    expect(1, 2, RC_MODE);
    for (const u8 bits : {1, 2}) {
        path.laser_bits_29900 = bits;
        expect(7, 2, RC_CNC_CODE_9);
    }
    path.laser_unit_index = LASER_UNIT_NONE;
    expect(1, 2, RC_CNC_CODE_9);
}

TEST(LaserUnitRequests, NameTheUnit)
{
    LaserMachine machine;
    const u16 h = machine.handle();
    for (const u16 command : {0x228B, 0x228C}) machine.controller.answer(command, {});
    const char full[6] = {'A', 'B', 'C', 'D', 'E', 'F'};
    machine.expect(cnc_lctcdcstm(h, 1, 0xFFFF, full, "GH"), "228B(1, 65535, type 4) ABCDEFGH 00 00 00 00");
    machine.expect(cnc_lctcdcstm(h, 1, 2, "", "GH"), "228B(1, 2, type 4) 00*6 47 48 00 00 00 00");
    machine.expect(cnc_lctcdcstm(h, 1, 2, "", ""), "228C(1, 2)");

    char names[2][8] = {"1234567", "1234567"};
    machine.controller.answer(0x228D, refused(RC_NUMBER));
    EXPECT_EQ(cnc_rdlcstmname(h, 3, 4, names[0], names[1]), RC_NUMBER);
    EXPECT_STREQ(names[0], "1234567");
    machine.posted();
    machine.controller.answer(0x228D, answer_of<char>({'A', 'B', 'C', 'D', 'E', 'F', 'G', 'H', 0, 0, 0, 0}));
    machine.expect(cnc_rdlcstmname(h, 3, 4, names[0], names[1]), "228D(3, 4)");
    EXPECT_STREQ(names[0], "ABCDEF");
    EXPECT_STREQ(names[1], "GH");
    EXPECT_EQ(names[0][7], '\0');
}
