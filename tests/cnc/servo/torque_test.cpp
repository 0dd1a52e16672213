#include "cnc/servo/torque.h"

#include <kalep/servo.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

TEST(LoadTorque, IsReadOfAxesAndSpindles)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<i32>(40, 16, 4); // spindles, more than axes
    controller.set<i32>(42, 0, 0, 1, 2, 3);
    controller.set<i32>(37, 0, 10, -20, 0x10003);
    controller.set<i32>(38, 0, 1, 2, 3, 4);
    const u16 h = machine.handle();
    const struct {
        i16 type, axis, length;
        i16 result;
        std::vector<i16> torques;
    } cases[] = {
        {0, -1, 10, RC_OK, {10, -20, 3}},
        {0, -1, 9, RC_LENGTH, {}},
        {0, 2, 6, RC_OK, {-20}},
        {0, 2, 5, RC_LENGTH, {}},
        {0, 2, -1, RC_LENGTH, {}},
        {1, -1, 10, RC_OK, {1, 2, 3}}, // as many as callers see axes
        {1, 2, 6, RC_OK, {2}},
        {0, 4, 100, RC_ATTRIBUTE, {}},
        {0, 0, 100, RC_ATTRIBUTE, {}},
        {2, 1, 100, RC_ATTRIBUTE, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "type " << c.type << ", axis " << c.axis);
        TorqueDataRecord torques{7, 7, {77, 77, 77, 77}};
        EXPECT_EQ(cnc_loadtorq(h, c.type, c.axis, c.length, &torques), c.result);
        EXPECT_EQ(torques.type, c.result ? 7 : c.type);
        EXPECT_EQ(torques.axis, c.result ? 7 : c.axis);
        std::vector<i16> wanted = c.torques;
        wanted.resize(4, 77);
        EXPECT_EQ(std::vector(torques.data, torques.data + 4), wanted);
    }

    i32 torques[32];
    u32 count;
    EXPECT_EQ(cnc_loadtorq_impl(machine.record(), 0, -1, torques, count), RC_OK);
    EXPECT_EQ(count, 32u);
    EXPECT_EQ(torques[3], 0);
    EXPECT_EQ(cnc_loadtorq_impl(machine.record(), 0, -1, std::span(torques).first(31), count), RC_LENGTH);
    EXPECT_EQ(cnc_loadtorq_impl(machine.record(), 0, 1, {}, count), RC_LENGTH);
    EXPECT_EQ(cnc_loadtorq_impl(machine.record(), 1, 8, torques, count), RC_OK); // the last spindle
    EXPECT_EQ(cnc_loadtorq_impl(machine.record(), 1, 9, torques, count), RC_ATTRIBUTE);
}

TEST(TorqueLimit, IsWrittenAxisByAxis)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x000D, {});
    TorqueDataRecord limits{0, 3, {-1, 50, 60}};
    machine.expect(cnc_wrtrqlimit(h, 6, &limits), "000D(2) 65535");
    machine.expect(cnc_wrtrqlimit(h, 5, &limits), "", RC_LENGTH);
    limits.axis = -1;
    machine.expect(cnc_wrtrqlimit(h, 10, &limits), "000D() 65535; 000D(1) 50; 000D(2) 60");
    machine.expect(cnc_wrtrqlimit(h, 9, &limits), "", RC_LENGTH);
    for (const i16 wrong : {0, 4, -2}) {
        limits.axis = wrong;
        machine.expect(cnc_wrtrqlimit(h, 10, &limits), "", RC_ATTRIBUTE);
    }

    // Callers that see fewer axes give no limits for the others.
    limits.axis = -1;
    machine.record().options[LIBOPT_AXIS_LIMIT_8] = 1;
    machine.record().node_work_area->path_rows[0].axes = 2;
    machine.expect(cnc_wrtrqlimit(h, 8, &limits), "000D() 65535; 000D(1) 50");

    machine.controller.answer(0x000D, simulator::refused(RC_NUMBER));
    machine.expect(cnc_wrtrqlimit(h, 8, &limits), "000D() 65535", RC_NUMBER);
}

TEST(FineTorque, TellsWhatIsStored)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    FineTorqueInfo info;
    u32 stored = 7, address = 7;
    i16 size = 7;
    EXPECT_EQ(cnc_rdftrq_info(h, 0, &info), RC_NO_OPTION);
    controller.set_parameters({{9985, simulator::BYTE, {1}}});
    EXPECT_EQ(cnc_rdftrq_info(h, 1, &info), RC_CNC_CODE_9);
    controller.set_parameters({{6350, simulator::BYTE, {4}}, {9985, simulator::BYTE, {1}}});
    EXPECT_EQ(cnc_rdftrq_info(h, 0, &info), RC_NOT_AVAILABLE) << "there is no table";

    controller.set<u8>(171, 0, 1, 0, 0, 1, 2, 4); // widths, then kinds of data
    controller.set<u32>(171, 24, 1000, 2000, 0, controller.table(399));
    controller.set<u32>(399, 0, 3);
    EXPECT_EQ(cnc_rdftrq_info(h, 1, &info), RC_OK);
    EXPECT_EQ((std::vector<int>{info.present, info.bits, info.data_kind, info.reserved}),
              (std::vector{1, 16, 4, 0}));
    for (const i16 mode : {2, -1}) EXPECT_EQ(cnc_rdftrq_info(h, mode, &info), RC_DATA);

    EXPECT_EQ(cnc_rdftrq_storecount(h, 1, &stored), RC_OK);
    EXPECT_EQ(stored, 3u);
    EXPECT_EQ(cnc_rdftrq_data(h, 0, 1, &size, &address), RC_OK);
    EXPECT_EQ(std::pair(size, address), std::pair(i16{0}, 7u)) << "nothing is stored";
    EXPECT_EQ(cnc_rdftrq_data(h, 1, 3, &size, &address), RC_OK);
    EXPECT_EQ(std::pair(size, address), std::pair(i16{8}, 2016u));
    for (const i32 index : {0, 4, -1}) EXPECT_EQ(cnc_rdftrq_data(h, 1, index, &size, &address), RC_NUMBER);
    for (const auto& [kind, bytes] : {std::pair(1, 2), {2, 4}, {3, 8}, {5, 0}}) {
        controller.set<u8>(171, 5, kind);
        EXPECT_EQ(cnc_rdftrq_data(h, 1, 2, &size, &address), RC_OK);
        EXPECT_EQ(size, bytes);
        EXPECT_EQ(address, 2000u + bytes);
    }

    machine.posted();
    for (const u16 command : {0x219B, 0x219C, 0x219D}) controller.answer(command, {});
    machine.expect(cnc_ftrq_from_save(h), "219B()");
    machine.expect(cnc_ftrq_from_load(h), "219C()");
    machine.expect(cnc_ftrq_data_copy(h), "219D()");
}
