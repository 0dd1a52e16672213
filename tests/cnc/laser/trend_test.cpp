#include "cnc/laser/trend.h"

#include <optional>

#include "support/busy.h"
#include "support/laser.h"

using namespace kalep;
using simulator::answer_of;
using test::LaserMachine;

namespace
{

// Records of the first bytes 1, 2, 3 and so on, as many as are there and find room.
void have_records(LaserMachine& machine, u16 command, u32 size, u32 records)
{
    machine.controller.on(command, [=](const KernelQueueEntry& entry) -> simulator::Answer {
        const u32 room = std::min<u32>(entry.arg2, QUEUE_DATA_BYTES / size);
        const u32 count = entry.arg1 < records ? std::min(room, records - entry.arg1) : 0;
        if (count == 0) return simulator::refused(RC_NUMBER);
        std::vector<u8> bytes(size * count);
        for (u32 i = 0; i < count; ++i) bytes[size * i] = static_cast<u8>(entry.arg1 + i + 1);
        return answer_of(bytes);
    });
}

struct LaserWithTrend : LaserMachine {
    PathBlock& path = path_block(record());

    LaserWithTrend()
    {
        path.laser_trend_enabled = 1;
        path.laser_bits_29900 = 3;
        path.laser_trend_ready = 1;
        posted();
    }
};

TEST(LaserTrend, IsReadInPieces)
{
    LaserWithTrend machine;
    const u16 h = machine.handle();
    have_records(machine, 0x3090, sizeof(LaserTrendProcess), 9);
    have_records(machine, 0x3091, sizeof(LaserTrendMeasurement), 2);

    LaserTrendProcess processes[8]{};
    u16 count = 7;
    machine.expect(cnc_rdltrendprcs(h, 1, &count, processes), "3090(1, 3); 3090(4, 3); 3090(7, 1)");
    EXPECT_EQ(count, 7);
    for (u32 i = 0; i < 7; ++i) EXPECT_EQ(processes[i].values1[0], i + 2);
    EXPECT_EQ(processes[7].values1[0], 0u);

    LaserTrendMeasurement measurements[4]{};
    count = 4;
    machine.expect(cnc_rdltrendamsr(h, 0, &count, measurements), "3091(0, 1); 3091(1, 1); 3091(2, 1)");
    EXPECT_EQ(count, 2);
    EXPECT_EQ(measurements[1].values[0], 2u);

    // Only the first piece can be refused.
    count = 4;
    EXPECT_EQ(cnc_rdltrendamsr(h, 2, &count, measurements), RC_NUMBER);
    EXPECT_EQ(count, 0);
    machine.expect(cnc_rdltrendamsr(h, 2, &count, measurements), "3091(2, 1)", RC_OK);

    for (const u32 busy : {1, 2, 3}) {
        machine.controller.disturb(test::busy_at(busy));
        count = 4;
        EXPECT_EQ(cnc_rdltrendamsr(h, 0, &count, measurements), RC_OK);
        EXPECT_EQ(count, 2);
    }
}

TEST(LaserTrend, TellsHowItIsRecorded)
{
    LaserWithTrend machine;
    u16 state[4] = {9, 9, 9, 9};
    machine.controller.answer(0x22C3, answer_of<u8>({1, 0, 2, 0, 3, 1}));
    machine.expect(cnc_rdltrendrec(machine.handle(), state), "22C3()");
    EXPECT_EQ(std::vector(state, state + 4), (std::vector<u16>{1, 2, 0x103, 9}));
    machine.controller.answer(0x22C3, simulator::refused(RC_MODE));
    EXPECT_EQ(cnc_rdltrendrec(machine.handle(), state), RC_MODE);
    EXPECT_EQ(std::vector(state, state + 4), (std::vector<u16>{0, 0, 0, 9}));
}

TEST(LaserTrend, DependsOnThePath)
{
    struct Path {
        u8 enabled = 1, alt = 0, bits29900 = 3, bits29901 = 0, bits26202 = 0, ready = 1;
        u16 unit = 0;
    };
    const struct {
        Path path;
        i16 processes, measurements;
    } cases[] = {
        {{}, RC_OK, RC_OK},
        {{.enabled = 0, .unit = LASER_UNIT_NONE}, RC_NO_OPTION, RC_NO_OPTION},
        {{.bits29900 = 1}, RC_CNC_CODE_9, RC_CNC_CODE_9},
        {{.bits29900 = 1, .bits26202 = 1}, RC_CNC_CODE_9, RC_CNC_CODE_9},
        {{.bits29900 = 1, .bits26202 = 5}, RC_OK, RC_CNC_CODE_9},
        {{.bits29900 = 2, .bits26202 = 5}, RC_CNC_CODE_9, RC_CNC_CODE_9},
        {{.alt = 1, .bits29901 = 4}, RC_CNC_CODE_9, RC_CNC_CODE_9},
        {{.alt = 1, .bits29901 = 4, .bits26202 = 5}, RC_OK, RC_CNC_CODE_9},
        {{.alt = 1}, RC_OK, RC_OK},
        {{.bits29901 = 4}, RC_OK, RC_OK},
        {{.ready = 0, .unit = LASER_UNIT_NONE}, RC_PATH, RC_PATH},
        {{.ready = 2}, RC_REJECTED, RC_REJECTED},
    };
    LaserWithTrend machine;
    const u16 h = machine.handle();
    have_records(machine, 0x3090, sizeof(LaserTrendProcess), 1);
    have_records(machine, 0x3091, sizeof(LaserTrendMeasurement), 1);
    machine.controller.answer(0x22C3, {});
    for (const auto& [path, for_processes, for_measurements] : cases) {
        machine.path.laser_trend_enabled = path.enabled;
        machine.path.laser_trend_alt = path.alt;
        machine.path.laser_bits_29900 = path.bits29900;
        machine.path.laser_bits_29901 = path.bits29901;
        machine.path.laser_bits_26202 = path.bits26202;
        machine.path.laser_trend_ready = path.ready;
        machine.path.laser_unit_index = path.unit;
        SCOPED_TRACE(&path - &cases[0].path);
        u16 state[3], count = 1;
        LaserTrendProcess process;
        LaserTrendMeasurement measurement;
        EXPECT_EQ(cnc_rdltrendrec(h, state), for_processes);
        EXPECT_EQ(cnc_rdltrendprcs(h, 0, &count, &process), for_processes);
        count = 1;
        EXPECT_EQ(cnc_rdltrendamsr(h, 0, &count, &measurement), for_measurements);
    }
    machine.record().node_work_area->config.opens_laser = 0;
    u16 state[3];
    EXPECT_EQ(cnc_rdltrendrec(h, state), RC_NOT_AVAILABLE);
}

} // namespace
