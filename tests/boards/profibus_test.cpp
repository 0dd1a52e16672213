#include <kalep/profibus.h>

#include "boards/board_fields.h"

using namespace kalep;
using namespace kalep::test;

namespace
{

struct Profibus : BoardFields {
    // Counts in the board's answer and in the records that are sent.
    void answer_count(u32 offset, u16 count) { std::memcpy(boards.answer.data + offset, &count, 2); }
    void set_count(u32 offset, u16 count) { std::memcpy(page + 64 + offset, &count, 2); }

    // All of a read record's bytes that have no place are zero.
    void expect_param(i16 kind, std::string_view asked, const std::vector<Place>& places,
                      Row row = Row::current())
    {
        const u8 selector[] = {7, 200};
        PbmParamRecord params;
        std::memset(&params, 0xA5, sizeof params);
        machine.expect(pbm_rd_param(h, kind, selector, &params), asked, RC_OK, row);
        PbmParamRecord expected{};
        std::memset(&expected, 0, sizeof expected);
        for (const auto& place : places)
            std::memcpy(expected.bytes + place.offset, boards.answer.data + place.offset, place.bytes);
        EXPECT_EQ(std::memcmp(&params, &expected, sizeof params), 0) << row.line();
    }
    i16 write_param(i16 kind) { return pbm_wr_param(h, kind, page, records<PbmParamRecord>()); }
};

} // namespace

TEST_F(Profibus, ReadsTheMastersParameters)
{
    answer_count(64, 61);
    expect_param(0, "board 0101(path 0)", {{0, 10}, {12, 14}, {32, 32}, {64, 2}, {66, 61}});
    boards.answer = counting_answer();
    expect_param(1, "board 0101(1, path 0)", {{0, 5}});
    expect_param(20, "board 0101(20, 7, path 0)", {{0, 4}});
    expect_param(22, "board 0101(22, 7, path 0)", {{0, 7}});
    expect_param(41, "board 0101(41, 7, 200, path 0)", {{0, 13}});
    answer_count(2, 128);
    expect_param(40, "board 0101(40, 7, 200, path 0)", {{0, 132}});
    answer_count(24, 201);
    answer_count(228, 1);
    answer_count(358, 30);
    expect_param(21, "board 0101(21, 7, path 0)",
                 {{0, 4}, {16, 7}, {24, 2}, {26, 201}, {228, 2}, {230, 1}, {358, 2}, {360, 30}});
}

TEST_F(Profibus, LeavesOutWhatFindsNoRoom)
{
    const u8 selector[2] = {};
    const struct {
        i16 kind;
        u16 offset, room, detail;
    } counts[] = {
        {0, 64, 62, 130}, {21, 24, 201, 190}, {21, 228, 128, 200}, {21, 358, 30, 210}, {40, 2, 128, 232}};
    for (const auto& [kind, offset, room, detail] : counts) {
        boards.answer = counting_answer();
        for (const auto& other : counts) answer_count(other.offset, 1);
        answer_count(offset, room + 1);
        PbmParamRecord params;
        EXPECT_EQ(pbm_rd_param(h, kind, selector, &params), RC_DATA) << detail;
        EXPECT_EQ(machine.record().detail_error, 2);
        EXPECT_EQ(machine.record().detail_error2, detail);
        EXPECT_EQ(params.bytes[offset], room + 1);
        EXPECT_TRUE(std::all_of(params.bytes + offset + 2, params.bytes + offset + 2 + room, [](u8 byte) {
            return byte == 0;
        })) << detail;
    }
}

TEST_F(Profibus, WritesTheMastersParameters)
{
    fill_page();
    set_count(64, 62);
    expect_sent(write_param(0), 0x0102, {0}, 160,
                {{0, 15}, {24, 2}, {32, 10, 64}, {44, 14, 76}, {96, 64, 128}});
    fill_page();
    expect_sent(write_param(1), 0x0102, {1}, 22, {{0, 3}, {16, 4, 64}});
    expect_sent(write_param(20), 0x0102, {20}, 20, {{0, 4}, {16, 4, 64}});
    expect_sent(write_param(22), 0x0102, {22}, 24, {{0, 6}, {16, 7, 64}});
    expect_sent(write_param(41), 0x0102, {41}, 30, {{0, 10}, {16, 12, 64}});
    set_count(2, 5);
    expect_sent(write_param(40), 0x0102, {40}, 148, {{0, 4}, {16, 9, 64}});
    set_count(24, 200);
    set_count(358, 30);
    expect_sent(write_param(21), 0x0102, {21}, 422,
                {{0, 4}, {16, 8}, {26, 2}, {32, 4, 64}, {48, 7, 80}, {56, 202, 88}, {390, 32, 422}});

    // Too many
    set_count(24, 202);
    set_count(358, 31);
    expect_refused(write_param(21), RC_DATA, 2, 210);
    set_count(358, 30);
    expect_refused(write_param(21), RC_DATA, 2, 190);
    set_count(64, 63);
    expect_refused(write_param(0), RC_DATA, 2, 130);
    set_count(2, 129);
    expect_refused(write_param(40), RC_DATA, 2, 232);
    // ... which the board doesn't look at
    page[2] = page[22] = 0;
    set_count(24, 500);
    set_count(2, 500);
    expect_sent(write_param(40), 0x0102, {40}, 148, {{0, 4}, {16, 132, 64}});
    expect_sent(write_param(21), 0x0102, {21}, 422,
                {{0, 4}, {16, 8}, {26, 2}, {32, 4, 64}, {48, 7, 80}, {56, 203, 88}, {390, 32, 422}});
}

TEST_F(Profibus, TellsTheMaster)
{
    const u8 bytes[] = {200, 3};
    machine.expect(pbm_ini_prm(h, 999, nullptr), "board 0103(999, path 0)");
    machine.expect(pbm_ini_prm(h, 260, bytes), "board 0103(260, path 0)");
    machine.expect(pbm_ini_prm(h, 271, bytes), "board 0103(271, 200, path 0)");
    machine.expect(pbm_exe_subfunc(h, 100, nullptr), "board 0105(100, path 0)");
    machine.expect(pbm_exe_subfunc(h, 10, bytes), "board 0105(10, 200, 3, path 0)");

    u8 params[3];
    for (const i16 kind : {5, 10, 261, 273, -1}) expect_refused(pbm_ini_prm(h, kind, bytes), RC_DATA, 2, 3);
    for (const i16 kind : {2, 11, -1}) {
        expect_refused(pbm_exe_subfunc(h, kind, bytes), RC_DATA, 2, 5);
        if (kind != 11) expect_refused(pbm_rd_subprm(h, kind, bytes, params), RC_DATA, 2, 5);
    }
    expect_refused(pbm_ini_prm(h, 270, nullptr), RC_ATTRIBUTE, 3, 0);
    expect_refused(pbm_exe_subfunc(h, 0, nullptr), RC_ATTRIBUTE, 3, 0);
    expect_refused(pbm_rd_subprm(h, 100, nullptr, params), RC_ATTRIBUTE, 3, 0);

    PbmParamRecord record;
    expect_refused(pbm_rd_param(h, 2, bytes, &record), RC_DATA, 2, 3);
    expect_refused(pbm_wr_param(h, 2, page, &record), RC_DATA, 2, 3);
    expect_refused(pbm_rd_param(h, 21, nullptr, &record), RC_ATTRIBUTE, 3, 0);
    machine.expect(pbm_rd_param(h, 1, nullptr, &record), "board 0101(1, path 0)");
}

TEST_F(Profibus, ReadsWhatTheMasterKnows)
{
    const u8 bytes[] = {200, 3};
    expect_read([&](u8* params) { return pbm_rd_subprm(h, 11, nullptr, params); }, "board 0106(11, path 0)",
                {{0, 1}});
    expect_read([&](u8* params) { return pbm_rd_subprm(h, 100, bytes, params); },
                "board 0106(100, 200, 3, path 0)", {{0, 3}});
    expect_read([&](u8* table) { return pbm_rd_allslvtbl(h, table); }, "board 0104(path 0)", {{0, 800}});
    expect_read([&](u16* codes) { return pbm_rd_errcode(h, codes); }, "board 0107(path 0)", {{0, 16}});
    expect_read([&](PbmModeRecord* state) { return pbm_chg_mode(h, 255, state); }, "board 0108(255, path 0)",
                {{0, 1}, {2, 2}});
    expect_read([&](PbmComInfo* info) { return pbm_rd_cominfo(h, 0, info); }, "board 0109(path 0)", {{0, 1}});
    expect_read([&](PbmComInfo* info) { return pbm_rd_cominfo(h, 1, info); }, "board 0109(1, path 0)",
                {{0, 6}});
    expect_read([&](PbmComInfo* info) { return pbm_rd_cominfo(h, -1, info); }, "board 0109(-1, path 0)", {});

    u16 slot = 0;
    boards.answer = board_answer<u16>({0x1234});
    machine.expect(pbm_rd_slot(h, &slot), "board 010D(path 0)");
    EXPECT_EQ(slot, 0x1234);
    boards.answer = reject_board_message({});
    machine.expect(pbm_rd_slot(h, &slot), "board 010D(path 0)", RC_REJECTED);
    EXPECT_EQ(slot, 0xFFFF);
}

// Their answers have to be complete.
TEST_F(Profibus, ReadsNodesAndSlots)
{
    const struct {
        std::function<i16(u8*)> read;
        const char* asked;
        u16 length;
        bool may_have_more;
    } cases[] = {
        {[&](u8* table) { return pbm_rd_nodetable(h, 125, table); }, "board 010B(125, path 0)", 1, false},
        {[&](u8* table) { return pbm_rd_nodetable(h, -1, table); }, "board 010B(-1, path 0)", 126, true},
        {[&](u8* info) { return pbm_rd_nodeinfo(h, 0, 126, info); }, "board 010C(0, 126, path 0)", 1008,
         false},
        {[&](u8* info) { return pbm_rd_slotinfo(h, 127, 3, info); }, "board 010E(127, 3, path 0)", 48, false},
    };
    for (const auto& [read, asked, length, may_have_more] : cases) {
        boards.answer.length = length;
        expect_answer(read, asked, {{0, length}});
        for (const u16 wrong : {length - 1, length + 1}) {
            boards.answer.length = wrong;
            u8 memory[1024] = {0xA5};
            const bool taken = wrong > length && may_have_more;
            machine.expect(read(memory), asked, taken ? RC_OK : RC_DATA);
            EXPECT_EQ(memory[0], taken ? 1 : 0xA5) << asked;
            EXPECT_EQ(machine.record().detail_error2, 0);
        }
    }
    boards.answer.length = 0xFFFF;
    u8 slots[128 * 16];
    machine.expect(pbm_rd_slotinfo(h, 0, 126, slots), "board 010E(0, 126, path 0)");
    machine.expect(pbm_rd_slotinfo(h, 0, 127, slots), "board 010E(0, 127, path 0)", RC_DATA);

    expect_refused(pbm_rd_nodetable(h, 126, slots), RC_ATTRIBUTE, 2, 1);
    expect_refused(pbm_rd_nodetable(h, -2, slots), RC_ATTRIBUTE, 2, 1);
    expect_refused(pbm_rd_nodeinfo(h, -1, 0, slots), RC_ATTRIBUTE, 2, 1);
    expect_refused(pbm_rd_nodeinfo(h, 0, 0, slots), RC_ATTRIBUTE, 2, 9);
    expect_refused(pbm_rd_nodeinfo(h, 0, 127, slots), RC_ATTRIBUTE, 2, 9);
    expect_refused(pbm_rd_slotinfo(h, 128, 0, slots), RC_ATTRIBUTE, 2, 2);
    expect_refused(pbm_rd_slotinfo(h, 0, 129, slots), RC_ATTRIBUTE, 2, 10);
}

TEST_F(Profibus, OrdersTheSlavesFieldsAsTheBoardDoes)
{
    expect_read([&](PbsParamRecord* params) { return pbs_rd_param(h, params); }, "board 0201(path 0)",
                {{0, 1}, {2, 2, 12}, {4, 8}});
    expect_read([&](PbsParam2Record* params) { return pbs_rd_param2(h, params); }, "board 0205(path 0)",
                {{0, 1}, {2, 2, 12}, {4, 8}, {12, 4, 14}});
    expect_read([&](PbsComInfo* info) { return pbs_rd_cominfo(h, info); }, "board 0204(path 0)",
                {{0, 3}, {4, 2}});
    expect_read([&](PbsComInfo2* info) { return pbs_rd_cominfo2(h, info); }, "board 0207(path 0)",
                {{0, 3}, {4, 3}});
    machine.expect(pbs_ini_prm(h, -1), "board 0203(-1, path 0)");

    fill_page();
    expect_sent(pbs_wr_param(h, page, records<PbsParamRecord>()), 0x0202, {}, 30,
                {{0, 1}, {2, 6, 4}, {8, 2, 2}, {16, 1, 64}, {20, 8, 68}, {28, 2, 66}});
    expect_sent(pbs_wr_param2(h, page, records<PbsParam2Record>()), 0x0206, {}, 34,
                {{0, 1}, {2, 6, 4}, {8, 2, 2}, {10, 3}, {16, 1, 64}, {20, 8, 68}, {28, 2, 66}, {30, 4, 76}});
}
