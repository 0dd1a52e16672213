#include "cnc/laser/processing_conditions.h"

#include "cnc/laser/conditions_machine.h"

using namespace kalep;
using test::ConditionsMachine;

namespace
{

constexpr RecordLayout PROC2 = "u32 i32 7*i16 2*x8 i32 3*i16 2*x8 i32 4*u8 i16 18*x8"_record;
constexpr RecordLayout EDGE2 = "6*i16 5*i32 2*i16 6*u8 i16 u32"_record;

// All fields as numbers.
template <const RecordLayout& layout, typename Record>
std::vector<i32> fields(const Record& record)
{
    static const FieldRun words[] = {{static_cast<u16>(layout.field_count()), 4, 'i'}};
    std::vector<i32> values(layout.field_count());
    convert_record(layout, reinterpret_cast<const std::byte*>(&record), {words, 4 * layout.field_count()},
                   reinterpret_cast<std::byte*>(values.data()));
    return values;
}

struct AnyConditions {
    PscdProcRecord cutting[40];
    PscdProc2Record cutting2[40];
    PscdPircRecord piercing[40];
    PscdEdge2Record edges[40];
};

} // namespace

TEST(ProcessingConditions, ShowTheRightValuesAndDecimals)
{
    for (const bool inch : {false, true}) {
        ConditionsMachine machine({.inch = inch});
        const u16 h = machine.handle();
        const i32 one = inch ? 10000 : 1000, decimals = inch ? 4 : 3;
        const auto of = [&](f64 value) { return static_cast<i32>(value * one); };
        AnyConditions all;
        i16 count = 2;
        // Of the second condition: its words have 100 more.
        EXPECT_EQ(cnc_rdpscdproc(h, 1, &count, all.cutting), RC_OK);
        EXPECT_EQ(fields<PSCD_PROC>(all.cutting[1]),
                  (std::vector<i32>{0x3FFF, of(1.5), 124, 126, 128, 130, 132, 134,
                                    inch ? 0 : 3500, // too long for 16 bits
                                    of(-2.5), 136, 138, 140, of(3.5), 7, decimals, decimals, decimals}));
        EXPECT_EQ(cnc_rdpscdproc2(h, 1, &count, all.cutting2), RC_OK);
        EXPECT_EQ(fields<PROC2>(all.cutting2[1]),
                  (std::vector<i32>{0x7FFF, of(1.5), 124, 126, 128, 130, 132, 134, inch ? 0 : 3500, of(-2.5),
                                    136, 138, 140, of(3.5), 7, decimals, decimals, decimals, 142}));
        EXPECT_EQ(cnc_rdpscdpirc(h, 101, &count, all.piercing), RC_OK);
        EXPECT_EQ(fields<PSCD_PIRC>(all.piercing[1]),
                  (std::vector<i32>{0x7FFF, 112, 114, 116, 118, 120, 122, 124, 110 << 16 | 108, 126, 128, 130,
                                    of(1.5), of(1.5), 7, decimals, 140}));
        EXPECT_EQ(cnc_rdpscdedge2(h, 201, &count, all.edges), RC_OK);
        EXPECT_EQ(fields<EDGE2>(all.edges[1]), (std::vector<i32>{0x3FFF,
                                                                 136,
                                                                 138,
                                                                 140,
                                                                 142,
                                                                 144,
                                                                 134 << 16 | 132,
                                                                 inch ? 38100 : 1500,
                                                                 of(-2.5),
                                                                 of(3.5),
                                                                 of(4.5),
                                                                 146,
                                                                 148,
                                                                 7,
                                                                 3,
                                                                 decimals,
                                                                 decimals,
                                                                 decimals,
                                                                 0,
                                                                 152,
                                                                 0}));
        EXPECT_EQ(count, 2);
    }
}

TEST(ProcessingConditions, ShowAValueThatIsTooLargeAsNone)
{
    ConditionsMachine machine({.extensions = 0});
    machine.set_table<f64>(LaserTable::cutting, {999001e8, 1e8, 1000000e8});
    PscdProcRecord condition;
    i16 count = 1;
    condition.short_length = 77;
    EXPECT_EQ(cnc_rdpscdproc(machine.handle(), 1, &count, &condition), RC_OK);
    EXPECT_EQ(condition.feed, 0);
    EXPECT_EQ(condition.feed_decimals, LASER_NOT_REPRESENTABLE);
    EXPECT_EQ(condition.increment, 1000);
    EXPECT_EQ(condition.length, 0);
    EXPECT_EQ(condition.length_decimals, LASER_NOT_REPRESENTABLE);
    EXPECT_EQ(condition.short_length, 0);

    PscdProc2Record condition2;
    EXPECT_EQ(cnc_rdpscdproc2(machine.handle(), 2, &count, &condition2), RC_OK);
    EXPECT_EQ(condition2.mask, 0x3FFFu);
    EXPECT_EQ(condition2.extension, 0) << "which this unit lacks";
}

TEST(ProcessingConditions, HaveTheNumbersOfTheirGeneration)
{
    AnyConditions all;
    const auto proc = [&](u16 h, i16 first, i16* n) { return cnc_rdpscdproc(h, first, n, all.cutting); };
    const auto proc2 = [&](u16 h, i16 first, i16* n) { return cnc_rdpscdproc2(h, first, n, all.cutting2); };
    const auto pirc = [&](u16 h, i16 first, i16* n) { return cnc_rdpscdpirc(h, first, n, all.piercing); };
    const auto edge = [&](u16 h, i16 first, i16* n) { return cnc_rdpscdedge2(h, first, n, all.edges); };
    const struct {
        std::function<i16(u16, i16, i16*)> read;
        bool second_generation;
        i16 first, count, result, read_count;
    } cases[] = {
        {proc, false, 1, 10, RC_OK, 10},       {proc, false, 10, 2, RC_LENGTH, 0},
        {proc, false, 11, 1, RC_NUMBER, 0},    {proc, true, 1, 30, RC_OK, 30},
        {proc, true, 0, 1, RC_NUMBER, 0},      {proc, true, 1, 0, RC_LENGTH, 0},
        {proc, true, 30, 32767, RC_LENGTH, 0}, {proc2, false, 10, 2, RC_OK, 1},
        {proc2, true, 29, 32767, RC_OK, 2},    {proc2, true, 31, 1, RC_NUMBER, 0},
        {proc2, true, 1, -1, RC_LENGTH, 0},    {pirc, false, 101, 3, RC_OK, 3},
        {pirc, false, 101, 4, RC_LENGTH, 4},   {pirc, true, 110, 1, RC_OK, 1},
        {pirc, true, 100, 1, RC_NUMBER, 1},    {edge, false, 201, 5, RC_OK, 5},
        {edge, false, 201, 6, RC_LENGTH, 0},   {edge, true, 200, 1, RC_NUMBER, 0},
        {edge, true, 201, 20, RC_OK, 20},
    };
    for (const bool second : {false, true}) {
        ConditionsMachine machine({.second_generation = second});
        const u16 h = machine.handle();
        for (const auto& [read, second_generation, first, count, result, read_count] : cases) {
            if (second_generation != second) continue;
            i16 n = count;
            machine.expect(read(h, first, &n), "", result);
            EXPECT_EQ(n, read_count) << first << ", " << count;
        }
        machine.controller.set<u32>(200, 112 * simulator::LASER_UNIT + 4, 0);
        i16 n = 1;
        EXPECT_EQ(proc(h, 1, &n), RC_NO_OPTION) << "a missing table";
        PathBlock& path = path_block(machine.record());
        path.laser_edge2_enabled = 0;
        n = 1;
        EXPECT_EQ(edge(h, 201, &n), RC_NO_OPTION);
        path.laser_unit_index = LASER_UNIT_NONE;
        n = 1;
        EXPECT_EQ(proc2(h, 1, &n), RC_CNC_CODE_9);
        path.laser_pscd_enabled = 0;
        n = 1;
        EXPECT_EQ(proc2(h, 1, &n), RC_NO_OPTION);
    }
}

TEST(ProcessingConditions, ArriveWholeAndInOrder)
{
    for (const bool inch : {false, true}) {
        ConditionsMachine machine({.inch = inch});
        const u16 h = machine.handle();
        AnyConditions written{}, read{};
        i16 count = 30;
        EXPECT_EQ(cnc_rdpscdproc2(h, 1, &count, written.cutting2), RC_OK);
        for (i32 i = 0; i < 30; ++i) {
            written.cutting2[i].feed += i;
            written.cutting2[i].words[2] = static_cast<i16>(-i);
        }
        EXPECT_EQ(cnc_wrpscdproc2(h, 1, &count, written.cutting2), RC_OK);
        EXPECT_EQ(count, 30);
        const auto& posted = machine.controller.posted;
        EXPECT_EQ(machine.controller.count(0x2278), 2);
        EXPECT_EQ(posted.back().entry.arg1, 16u);
        EXPECT_EQ(posted.back().entry.arg2, 15u);
        EXPECT_EQ(posted.back().kind, 1);
        EXPECT_EQ(posted.back().entry.flags, 0x14);
        EXPECT_EQ(posted.back().entry.data_type, DATA_BYTES);
        EXPECT_EQ(posted.back().entry.data_length, 15 * 64);
        EXPECT_EQ(cnc_rdpscdproc2(h, 1, &count, read.cutting2), RC_OK);
        for (i32 i = 0; i < 30; ++i)
            EXPECT_EQ(fields<PROC2>(read.cutting2[i]), fields<PROC2>(written.cutting2[i])) << i;

        EXPECT_EQ(cnc_rdpscdproc(h, 1, &count, written.cutting), RC_OK);
        std::reverse(written.cutting, written.cutting + 30);
        EXPECT_EQ(cnc_wrpscdproc(h, 1, &count, written.cutting), RC_OK);
        EXPECT_EQ(count, 30);
        EXPECT_EQ(posted.back().entry.arg1, 22u);
        EXPECT_EQ(cnc_rdpscdproc(h, 1, &count, read.cutting), RC_OK);
        EXPECT_EQ(cnc_rdpscdedge2(h, 202, &(count = 19), written.edges), RC_OK);
        EXPECT_EQ(cnc_wrpscdedge2(h, 201, &count, written.edges), RC_OK);
        EXPECT_EQ(cnc_rdpscdedge2(h, 201, &count, read.edges), RC_OK);
        EXPECT_EQ(cnc_rdpscdpirc(h, 102, &(count = 9), written.piercing), RC_OK);
        EXPECT_EQ(cnc_wrpscdpirc(h, 101, &count, written.piercing), RC_OK);
        EXPECT_EQ(count, 9);
        EXPECT_EQ(posted.back().entry.arg3, 2u);
        EXPECT_EQ(cnc_rdpscdpirc(h, 101, &count, read.piercing), RC_OK);
        for (i32 i = 0; i < 30; ++i)
            EXPECT_EQ(fields<PSCD_PROC>(read.cutting[i]), fields<PSCD_PROC>(written.cutting[i])) << i;
        for (i32 i = 0; i < 19; ++i)
            EXPECT_EQ(fields<EDGE2>(read.edges[i]), fields<EDGE2>(written.edges[i])) << i;
        for (i32 i = 0; i < 9; ++i)
            EXPECT_EQ(fields<PSCD_PIRC>(read.piercing[i]), fields<PSCD_PIRC>(written.piercing[i])) << i;
    }
}

TEST(ProcessingConditions, CountWhatTheControllerTook)
{
    ConditionsMachine machine;
    const u16 h = machine.handle();
    machine.controller.on(0x21B7, [](const KernelQueueEntry& entry) -> simulator::Answer {
        if (entry.arg1 != 1) return {.status = 4, .detail = 9, .length = 500};
        return {.length = 3}; // of whatever
    });
    const AnyConditions all{};
    i16 count = 30;
    EXPECT_NE(cnc_wrpscdproc(h, 1, &count, all.cutting), RC_OK);
    EXPECT_EQ(count, 21);
    EXPECT_EQ(machine.record().detail_error, 9);
}

TEST(ProcessingConditions, NeedAUnitThatHasAllItems)
{
    ConditionsMachine machine({.extensions = 0});
    const u16 h = machine.handle();
    AnyConditions all{};
    all.cutting2[17].mask = 0x5000;
    all.piercing[1].mask = 0x4000;
    all.edges[2].mask = 0x2000;
    const auto expect = [&](i16 result, i16 count, u16 place, u16 item) {
        machine.expect(result, "", RC_DATA);
        EXPECT_EQ(count, 0);
        EXPECT_EQ(machine.record().detail_error, place);
        EXPECT_EQ(machine.record().detail_error2, item);
    };
    i16 count = 30;
    i16 result = cnc_wrpscdproc2(h, 1, &count, all.cutting2);
    expect(result, count, 17, 15);
    result = cnc_wrpscdpirc(h, 101, &(count = 3), all.piercing);
    expect(result, count, 1, 15);
    result = cnc_wrpscdedge2(h, 201, &(count = 3), all.edges);
    expect(result, count, 2, 14);
}

TEST(ProcessingConditions, NeedALaser)
{
    test::Machine mill;
    AnyConditions all{};
    i16 count = 1;
    EXPECT_EQ(cnc_rdpscdproc(mill.handle(), 1, &count, all.cutting), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_wrpscdproc(mill.handle(), 1, &(count = 1), all.cutting), RC_NOT_AVAILABLE);
    mill.record().call.capability = 0;
    EXPECT_EQ(cnc_rdpscdproc(mill.handle(), 1, &(count = 1), all.cutting), RC_NO_OPTION);
    EXPECT_EQ(cnc_rdpscdedge(mill.handle(), 201, &count, all.edges), RC_NO_OPTION);
    mill.expect(cnc_wrpscdproc(mill.handle(), 1, &(count = 1), all.cutting), "", RC_NO_OPTION);
}

TEST(ProcessingConditions, HaveOlderFormsThatNoControllerHas)
{
    ConditionsMachine machine;
    for (const auto read : {cnc_rdpscdedge, cnc_rdpscdslop})
        EXPECT_EQ(read(machine.handle(), 0, nullptr, nullptr), RC_NOT_AVAILABLE);
    for (const auto write : {cnc_wrpscdedge, cnc_wrpscdslop})
        EXPECT_EQ(write(machine.handle(), 0, nullptr, nullptr), RC_NOT_AVAILABLE);
}
