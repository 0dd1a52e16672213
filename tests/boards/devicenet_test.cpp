#include <kalep/devicenet.h>

#include "boards/board_fields.h"

using namespace kalep;
using namespace kalep::test;

namespace
{

struct DeviceNet : BoardFields {
};

} // namespace

TEST_F(DeviceNet, ReadsFields)
{
    expect_read([&](DnmParamRecord* params) { return dnm_rdparam(h, 1, 500, params); },
                "board 0401(1, 500, path 0, value 1)", {{0, 24}});
    expect_read([&](DnmParamRecord* params) { return dnm_rdparam(h, 2, 63, params); },
                "board 0401(2, 63, path 0, value 1)", {{0, 4}, {16, 4}, {24, 6}, {32, 6}});
    expect_read([&](u8* table) { return dnm_rdnodetable(h, table); }, "board 0403(path 0, value 1)",
                {{0, 64}});
    expect_read([&](u16* info) { return dnm_rdnodeinfo(h, 63, info); }, "board 0404(63, path 0, value 1)",
                {{0, 12}});
    expect_read([&](u16* info) { return dnm_rdfirminfo(h, info); }, "board 0405(path 0, value 1)", {{0, 16}});
    expect_read([&](u16* errors) { return dnm_rderrorrecord(h, errors); }, "board 0406(path 0, value 1)",
                {{0, 32}});
    expect_read([&](DnsParamRecord* params) { return dns_rdparam(h, params); }, "board 0501(path 0)",
                {{0, 6}, {8, 6}, {16, 6}, {24, 6}});
    expect_read([&](DnsInfoRecord* info) { return dns_rdinfo(h, info); }, "board 0503(path 0)",
                {{0, 48}, {48, 1, 52}, {49, 4, 48}});
}

TEST_F(DeviceNet, WritesFields)
{
    fill_page();
    const auto write = [&](i16 kind, i16 node) {
        return dnm_wrparam(h, kind, node, page, records<DnmParamRecord>());
    };
    const auto expect_written = [&](i16 result, u16 kind, u32 node, u32 length,
                                    const std::vector<Place>& places, Row row = Row::current()) {
        ASSERT_FALSE(boards.posted.empty());
        EXPECT_EQ(boards.posted.back().value, 1);
        expect_sent(result, 0x0402, {kind, node}, length, places, row);
    };
    expect_written(write(1, -1), 1, 0xFFFFFFFF, 32, {{0, 16}, {16, 16, 64}});
    expect_written(write(2, 7), 2, 7, 56, {{0, 16}, {18, 2, 66}, {32, 4, 80}, {40, 6, 88}, {48, 6, 96}});
    expect_sent(dns_wrparam(h, page, records<DnsParamRecord>()), 0x0502, {}, 48,
                {{0, 9}, {16, 6, 64}, {24, 6, 72}, {32, 6, 80}, {40, 6, 88}});
    machine.expect(dnm_clrerrorrecord(h), "board 0407(path 0, value 1)");
    machine.expect(dns_restart(h), "board 0504(path 0)");

    DnmParamRecord params;
    u16 info[6];
    for (const i16 kind : {0, 3, -1}) {
        expect_refused(write(kind, 64), RC_DATA, 2, 1);
        expect_refused(dnm_rdparam(h, kind, 64, &params), RC_DATA, 2, 1);
    }
    for (const i16 node : {64, -1}) {
        expect_refused(write(2, node), RC_DATA, 2, 2);
        expect_refused(dnm_rdparam(h, 2, node, &params), RC_DATA, 2, 2);
        expect_refused(dnm_rdnodeinfo(h, node, info), RC_DATA, 2, 2);
    }
}
