#include "cnc/laser/power_feedback.h"

#include "cnc/laser/feedback_machine.h"

using namespace kalep;
using test::PowerFeedbackMachine;

TEST(PowerFeedback, ReadsWhatIsSelected)
{
    PowerFeedbackMachine machine;
    const u16 h = machine.handle();
    std::vector<LaserPpfbRecord> records(8);
    const auto read = [&](LaserPpfbSelector selector, i16 count) {
        std::memset(records.data(), 0xEE, records.size() * sizeof records[0]);
        EXPECT_EQ(cnc_rdlppfbdt(h, &selector, &count, records.data()), RC_OK);
        return count;
    };
    constexpr u16 KEPT = 0xEEEE;

    EXPECT_EQ(read({0, 0x000F, -1, 7, -1, 7}, 8), 8);
    for (u16 entry = 0; entry < 8; ++entry) {
        EXPECT_EQ(records[entry].word, 1000 * entry);
        EXPECT_EQ(records[entry].word2, KEPT);
        for (u16 i = 0; i < 10; ++i) {
            EXPECT_EQ(records[entry].columns[i], 1000 * entry + 100 + i);
            EXPECT_EQ(records[entry].rows[i], 1000 * entry + 200 + i);
            for (u16 column = 0; column < 10; ++column)
                EXPECT_EQ(records[entry].cells[i][column], 1000 * entry + 300 + 10 * i + column);
        }
    }

    EXPECT_EQ(read({6, PPFB_COLUMNS | PPFB_ROWS | PPFB_CELLS, 1, 2, 9, 9}, 2), 2);
    EXPECT_EQ(records[0].word, KEPT);
    EXPECT_EQ(records[1].columns[0], KEPT);
    EXPECT_EQ(records[1].columns[1], 7101);
    EXPECT_EQ(records[1].columns[2], 7102);
    EXPECT_EQ(records[1].columns[3], KEPT);
    EXPECT_EQ(records[1].rows[8], KEPT);
    EXPECT_EQ(records[1].rows[9], 7209);
    EXPECT_EQ(records[1].cells[8][2], KEPT);
    EXPECT_EQ(records[1].cells[9][0], KEPT);
    EXPECT_EQ(records[1].cells[9][2], 7392);
    EXPECT_EQ(records[1].cells[9][3], KEPT);
    EXPECT_EQ(records[2].columns[1], KEPT);

    // Bits without a table go, and ranges without a table may be anything.
    LaserPpfbSelector selector{7, 0xFF11, 77, -8, 99, -9};
    i16 count = 1;
    EXPECT_EQ(cnc_rdlppfbdt(h, &selector, &count, records.data()), RC_OK);
    EXPECT_EQ(selector.tables, 1);
    EXPECT_EQ(records[0].word, 7000);
}

TEST(PowerFeedback, IsWrittenThreeEntriesAtATime)
{
    PowerFeedbackMachine machine;
    const u16 h = machine.handle();
    std::vector<LaserPpfbRecord> records(7);
    for (u16 entry = 0; entry < records.size(); ++entry)
        for (u32 i = 0; i < sizeof records[0] / 2; ++i)
            std::memcpy(reinterpret_cast<std::byte*>(&records[entry]) + 2 * i, &entry, 2);
    machine.controller.answer(0x21C4, {});
    const LaserPpfbSelector selector{1, PPFB_ALL, -1, 5, 8, 9};
    i16 count = 7;
    machine.controller.posted.clear();
    EXPECT_EQ(cnc_wrlppfbdt(h, &selector, &count, records.data()), RC_OK);
    EXPECT_EQ(count, 7);

    struct Sent {
        u16 selector[6], word, word2, columns[10], rows[10], cells[10][10];
    };
    static_assert(sizeof(Sent) == 256);
    ASSERT_EQ(machine.controller.posted.size(), 3u);
    u16 entry = 0;
    for (const simulator::Posted& posted : machine.controller.posted) {
        const std::vector<Sent> blocks = posted.data<Sent>();
        EXPECT_EQ(posted.kind, 1);
        EXPECT_EQ(posted.entry.arg1, blocks.size());
        EXPECT_EQ(posted.entry.arg2, entry);
        for (const Sent& block : blocks) {
            EXPECT_EQ(std::vector(block.selector, block.selector + 6),
                      (std::vector<u16>{1, PPFB_ALL, 0, 9, 8, 9}));
            EXPECT_EQ(block.word, entry);
            EXPECT_EQ(block.word2, entry);
            EXPECT_EQ(block.columns[9], entry);
            EXPECT_EQ(block.rows[7], 0);
            EXPECT_EQ(block.rows[8], entry);
            EXPECT_EQ(block.cells[7][9], 0);
            EXPECT_EQ(block.cells[9][9], entry);
            ++entry;
        }
    }
    EXPECT_EQ(entry, 7);

    // What was written before a failure counts.
    machine.controller.on(0x21C4, [](const KernelQueueEntry& entry) {
        return entry.arg2 == 3 ? simulator::refused(RC_DATA, 12) : simulator::Answer{};
    });
    EXPECT_EQ(cnc_wrlppfbdt(h, &selector, &count, records.data()), RC_DATA);
    EXPECT_EQ(count, 3);
    EXPECT_EQ(machine.record().detail_error, 12);

    // Only places that exist are sent, also of ranges that no table needs.
    machine.controller.answer(0x21C4, {});
    const LaserPpfbSelector wide{0, PPFB_WORD, -500, 500, 9, 32767};
    count = 1;
    EXPECT_EQ(cnc_wrlppfbdt(h, &wide, &count, &records[6]), RC_OK);
    const Sent sent = machine.controller.posted.back().data<Sent>().front();
    EXPECT_EQ(sent.columns[0], 6);
    EXPECT_EQ(sent.cells[8][9], 0);
    EXPECT_EQ(sent.cells[9][9], 6);
}

TEST(PowerFeedback, TellsWhatIsWrong)
{
    PowerFeedbackMachine machine;
    const u16 h = machine.handle();
    const struct {
        LaserPpfbSelector selector;
        i16 count, result;
        u16 detail;
    } cases[] = {
        {{-1, 15, -1, 0, -1, 0}, 1, RC_NUMBER, 1},
        {{8, 15, -1, 0, -1, 0}, 1, RC_NUMBER, 1},
        {{6, 15, -1, 0, -1, 0}, 3, RC_LENGTH, 0},
        {{6, 15, -1, 0, -1, 0}, 0, RC_LENGTH, 0},
        {{0, 0x10, -1, 0, -1, 0}, 1, RC_NUMBER, 2},
        {{0, PPFB_COLUMNS, 10, 10, 0, 0}, 1, RC_NUMBER, 3},
        {{0, PPFB_CELLS, -2, 5, 0, 0}, 1, RC_NUMBER, 3},
        {{0, PPFB_COLUMNS, 5, 4, 0, 0}, 1, RC_NUMBER, 4},
        {{0, PPFB_CELLS, 5, 10, 0, 0}, 1, RC_NUMBER, 4},
        {{0, PPFB_ROWS, 0, 0, -2, 0}, 1, RC_NUMBER, 5},
        {{0, PPFB_CELLS, 0, 0, 10, 10}, 1, RC_NUMBER, 5},
        {{0, PPFB_ROWS, 0, 0, 5, 4}, 1, RC_NUMBER, 6},
        {{0, PPFB_CELLS, 0, 0, 0, 32767}, 1, RC_NUMBER, 6},
    };
    LaserPpfbRecord record;
    for (const auto& [wrong, wanted, result, detail] : cases) {
        for (const auto function :
             {+[](u16 h, LaserPpfbSelector* selector, i16* count, LaserPpfbRecord* data) {
                  return cnc_rdlppfbdt(h, selector, count, data);
              },
              +[](u16 h, LaserPpfbSelector* selector, i16* count, LaserPpfbRecord* data) {
                  return cnc_wrlppfbdt(h, selector, count, data);
              }}) {
            LaserPpfbSelector selector = wrong;
            i16 count = wanted;
            machine.record().detail_error = 0;
            machine.posted();
            machine.expect(function(h, &selector, &count, &record), "", result);
            EXPECT_EQ(count, 0);
            EXPECT_EQ(machine.record().detail_error, detail);
        }
    }

    // Bits without a table are left out when reading, and refused when writing.
    LaserPpfbSelector selector{0, 0x12, 0, 9, 0, 9};
    i16 count = 1;
    EXPECT_EQ(cnc_wrlppfbdt(h, &selector, &count, &record), RC_NUMBER);
    EXPECT_EQ(machine.record().detail_error, 2);
    EXPECT_EQ(count, 0);
    count = 1;
    EXPECT_EQ(cnc_rdlppfbdt(h, &selector, &count, &record), RC_OK);

    machine.controller.set<u32>(200, 112 * simulator::LASER_UNIT + 100, 0);
    EXPECT_EQ(cnc_rdlppfbdt(h, &selector, &count, &record), RC_NO_OPTION) << "a missing table";
    EXPECT_EQ(count, 0);
    count = 1;
    path_block(machine.record()).laser_unit_index = LASER_UNIT_NONE;
    EXPECT_EQ(cnc_rdlppfbdt(h, &selector, &count, &record), RC_CNC_CODE_9);
    EXPECT_EQ(count, 0);
}

TEST(PowerFeedback, IsAFunctionOfTheController)
{
    test::LaserMachine machine({{29000, simulator::BIT, {0xFE}}});
    LaserPpfbSelector selector{0, PPFB_WORD, 0, 0, 0, 0};
    LaserPpfbRecord record{};
    i16 count = 1;
    EXPECT_EQ(cnc_rdlppfbdt(machine.handle(), &selector, &count, &record), RC_CNC_CODE_9);
    count = 1;
    EXPECT_EQ(cnc_wrlppfbdt(machine.handle(), &selector, &count, &record), RC_CNC_CODE_9);
    EXPECT_EQ(count, 0);
}
