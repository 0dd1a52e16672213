#include <kalep/flnet.h>

#include "boards/board_fields.h"

using namespace kalep;
using namespace kalep::test;

namespace
{

struct Flnet : BoardFields {
};

} // namespace

TEST_F(Flnet, ReadsFields)
{
    expect_read([&](FlnetParamRecord* params) { return flnt_rdparam2(h, 3, params); },
                "board 0301(3, path 0)", {{0, 78}, {80, 30}, {112, 22}, {136, 6}, {144, 4}});
    expect_read([&](FlnetEntryRecord* entry) { return flnt_rdentry2(h, 0, entry); }, "board 0303(path 0)",
                {{0, 1}, {4, 32}});
    expect_read([&](FlnetNodeRecord* info) { return flnt_rdnodeinfo2(h, 1, 254, info); },
                "board 0304(1, path 0) FE", {{0, 52}});
    expect_read([&](FlnetNetworkRecord* network) { return flnt_rdnetwork2(h, 1, network); },
                "board 0305(1, path 0)", {{0, 10}});
    expect_read([&](FlnetLogRecord* log) { return flnt_rdlog2(h, 0, log); }, "board 0307(path 0)", {{0, 68}});
    expect_read([&](FlnetLogRecord* log) { return flnt_rdlog2(h, 1, log); }, "board 0307(1, path 0)",
                {{0, 70}});
    expect_read([&](FlnetSfStatusRecord* status) { return flnt_rdsfstatus(h, 2, status); },
                "board 030E(2, path 0)", {{0, 3}, {4, 3}, {8, 2}});
}

TEST_F(Flnet, ReadsAsManyEntriesAsThereAre)
{
    const auto errors = [&](FlnetSfErrorNodeRecord* errors) { return flnt_rdsferrnode(h, 1, errors); };
    const auto answer_count = [&](u32 offset, u32 count) {
        std::memcpy(boards.answer.data + offset, &count, sizeof count);
    };
    std::vector<Place> places = {{0, 1}, {4, 4}};
    answer_count(4, 0);
    expect_answer(errors, "board 030F(1, path 0)", places);
    for (u32 entry = 8; entry < 248; entry += 8) places.insert(places.end(), {{entry, 2}, {entry + 4, 2}});
    answer_count(4, 30);
    expect_answer(errors, "board 030F(1, path 0)", places);
    answer_count(4, 31);
    FlnetSfErrorNodeRecord record;
    EXPECT_EQ(errors(&record), RC_OK);
    EXPECT_EQ(record.count, 30u);
    machine.posted();

    const auto messages = [&](FlnetMessageRecord* messages) {
        return flnt_rdmsg2(h, 3, 1, 249, 2, messages);
    };
    answer_count(0, 2);
    expect_answer(messages, "board 0309(3, path 0) 01 00 F9 00 02 00", {{0, 2}, {16, 80}});
    answer_count(0, 15);
    FlnetMessageRecord more;
    EXPECT_EQ(messages(&more), RC_OK);
    EXPECT_EQ(more.count, 2);
}

TEST_F(Flnet, EndsTexts)
{
    std::memcpy(boards.answer.data + 16, "NODE\0old", 9);
    FlnetParamRecord params;
    EXPECT_EQ(flnt_rdparam2(h, 1, &params), RC_OK);
    EXPECT_EQ(std::string_view(params.writable.text1, 9), std::string_view("NODE\0\0\0\0\0", 9));
    machine.posted();
    std::memcpy(params.writable.text2, "A\0B", 4);
    EXPECT_EQ(flnt_wrparam2(h, 1, page, &params.writable), RC_OK);
    EXPECT_EQ(std::memcmp(boards.posted.back().data + 88, "A\0\0", 4), 0);
}

TEST_F(Flnet, WritesParameters)
{
    fill_page();
    expect_sent(flnt_wrparam2(h, 2, page, records<FlnetParamWriteRecord>()), 0x0302, {2}, 180,
                {{0, 29}, {48, 62, 64}, {112, 30, 128}, {144, 22, 160}, {168, 6, 184}, {176, 4, 192}});
    machine.expect(flnt_clrnetwork2(h, 1), "board 0306(1, path 0)");
    machine.expect(flnt_clrlog2(h, 2), "board 0308(2, path 0)");
    machine.expect(flnt_clrmsg2(h, 3), "board 030A(3, path 0)");
}

TEST_F(Flnet, RefusesTheFirstWrongArgument)
{
    FlnetNodeRecord node;
    FlnetMessageRecord messages;
    FlnetLogRecord log;
    FlnetSfStatusRecord status;
    FlnetSfErrorNodeRecord errors;
    for (const i16 unit : {4, -1}) {
        expect_refused(flnt_rdlog2(h, unit, &log), RC_DATA, 2, 601);
        expect_refused(flnt_clrlog2(h, unit), RC_DATA, 2, 601);
        expect_refused(flnt_wrparam2(h, unit, page, records<FlnetParamWriteRecord>()), RC_DATA, 2, 601);
        expect_refused(flnt_rdnodeinfo2(h, unit, 0, &node), RC_DATA, 2, 601);
        expect_refused(flnt_rdmsg2(h, unit, 2, 250, 0, &messages), RC_DATA, 2, 601);
    }
    for (const i16 unit : {0, 3}) {
        expect_refused(flnt_rdsfstatus(h, unit, &status), RC_DATA, 2, 601);
        expect_refused(flnt_rdsferrnode(h, unit, &errors), RC_DATA, 2, 601);
    }
    expect_refused(flnt_rdnodeinfo2(h, 1, 0, &node), RC_DATA, 2, 201);
    expect_refused(flnt_rdnodeinfo2(h, 1, 255, &node), RC_DATA, 2, 201);
    expect_refused(flnt_rdmsg2(h, 1, 2, 250, 0, &messages), RC_DATA, 2, 301);
    expect_refused(flnt_rdmsg2(h, 1, 1, -1, 0, &messages), RC_DATA, 2, 302);
    expect_refused(flnt_rdmsg2(h, 1, 1, 249, 0, &messages), RC_DATA, 2, 303);
    expect_refused(flnt_rdmsg2(h, 1, 1, 249, 16, &messages), RC_DATA, 2, 303);
}

TEST_F(Flnet, HasNothingWithoutAUnit)
{
    for (const i16 result :
         {flnt_rdparam(h, nullptr), flnt_wrparam(h, nullptr, nullptr), flnt_rdentry(h, nullptr),
          flnt_rdnodeinfo(h, 1, nullptr), flnt_rdnetwork(h, nullptr), flnt_rdlog(h, nullptr), flnt_clrlog(h),
          flnt_rdmsg(h, 0, 0, 1, nullptr), flnt_clrmsg(h), flnt_rddeviceinfo(h, nullptr)})
        machine.expect(result, "", RC_NOT_AVAILABLE);
    machine.record().call.capability = 0;
    EXPECT_EQ(flnt_clrlog(h), RC_NO_OPTION);
    EXPECT_EQ(flnt_clrlog2(h, 1), RC_NO_OPTION);
}
