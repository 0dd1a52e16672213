#include <gtest/gtest.h>

#include <kalep/restart.h>

#include "support/machine.h"

using namespace kalep;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

constexpr u8 CONTROLLERS = 0x11, CALLERS = 0x77;

template <typename Record>
Record filled_with(u8 byte)
{
    Record record;
    std::memset(&record, byte, sizeof record);
    return record;
}

// The bytes that differ from the others: "245-247 249".
template <typename Record>
std::string others_than(u8 byte, const Record& record)
{
    const auto* const bytes = reinterpret_cast<const u8*>(&record);
    std::string text;
    for (u32 i = 0; i < sizeof record; ++i) {
        if (bytes[i] == byte) continue;
        const u32 first = i;
        while (i + 1 < sizeof record && bytes[i + 1] != byte) ++i;
        text += (text.empty() ? "" : " ") + std::to_string(first);
        if (i > first) text += "-" + std::to_string(i);
    }
    return text;
}

simulator::Answer page(u32 bytes)
{
    return answer_of(std::vector<u8>(bytes, CONTROLLERS));
}

// Entries tell their numbers; there are `length` of them.
template <typename Entry>
simulator::Handler list_of(u32 length)
{
    return [=](const KernelQueueEntry& entry) {
        std::vector<Entry> entries;
        for (u32 i = entry.arg1; i < length && i < entry.arg1 + entry.arg2; ++i)
            entries.push_back({.values = {i}});
        return answer_of(entries);
    };
}

} // namespace

TEST(RestartPoints, AreListedInPieces)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    RestartListEntry list[20];
    RestartListEntry2 list2[20];
    const auto numbers = [](const auto& entries, i16 count) {
        std::vector<u32> numbers;
        for (i16 i = 0; i < count; ++i) numbers.push_back(entries[i].values[0]);
        return numbers;
    };
    const std::vector<u32> wanted = {2, 3, 4, 5, 6, 7, 8, 9, 10};

    controller.on(0x10DB, list_of<RestartListEntry>(11));
    i16 count = 20;
    machine.expect(cnc_rstrt_rdpntlist(h, 2, &count, list), "10DB(2, 7); 10DB(9, 7)");
    EXPECT_EQ(numbers(list, count), wanted);
    controller.on(0x110C, list_of<RestartListEntry2>(11));
    count = 20;
    machine.expect(cnc_rstrt_rdpntlist2(h, 2, &count, list2), "110C(2, 7); 110C(9, 7)");
    EXPECT_EQ(numbers(list2, count), wanted);

    controller.on(0x10DB, list_of<RestartListEntry>(100));
    count = 20;
    machine.expect(cnc_rstrt_rdpntlist(h, 0, &count, list), "10DB(0, 7); 10DB(7, 7); 10DB(14, 6)");
    EXPECT_EQ(count, 20);

    controller.on(0x10DB, [](const KernelQueueEntry& entry) { //
        return entry.arg1 == 7 ? refused(RC_MODE) : page(7 * sizeof(RestartListEntry));
    });
    machine.expect(cnc_rstrt_rdpntlist(h, 0, &count, list), "10DB(0, 7); 10DB(7, 7)", RC_MODE);
    EXPECT_EQ(count, 20);

    for (const auto& [start, entries, result] :
         {std::tuple<i16, i16, i16>{0, 21, RC_NUMBER}, {0, 0, RC_NUMBER}, {-1, 0, RC_DATA}}) {
        count = entries;
        machine.expect(cnc_rstrt_rdpntlist(h, start, &count, list), "", result);
        machine.expect(cnc_rstrt_rdpntlist2(h, start, &count, list2), "", result);
    }
}

// The reserved ones stay as they were, whatever the controller has there.
TEST(RestartPoints, BringOnlyTheFieldsOfTheirRecords)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set_parameters({{9958, simulator::BYTE, {0x0C}}});
    const u16 h = machine.handle();
    for (const u16 command : {0x10DB, 0x110C, 0x10DC, 0x110E, 0x2290}) controller.answer(command, page(600));

    RestartListEntry entries[2] = {filled_with<RestartListEntry>(CALLERS),
                                   filled_with<RestartListEntry>(CALLERS)};
    i16 count = 1;
    EXPECT_EQ(cnc_rstrt_rdpntlist(h, 0, &count, entries), RC_OK);
    EXPECT_EQ(count, 1);
    EXPECT_EQ(others_than(CONTROLLERS, entries[0]), "245-247");
    EXPECT_EQ(others_than(CALLERS, entries[1]), "");

    auto entry2 = filled_with<RestartListEntry2>(CALLERS);
    EXPECT_EQ(cnc_rstrt_rdpntlist2(h, 0, &count, &entry2), RC_OK);
    EXPECT_EQ(others_than(CONTROLLERS, entry2), "245 247 268-279");

    auto point = filled_with<RestartPointRecord>(CALLERS);
    machine.posted();
    machine.expect(cnc_rstrt_rdpnt(h, 0, &point), "10DC(1)");
    EXPECT_EQ(others_than(CONTROLLERS, point), "273-275 521-523 525");
    auto point2 = filled_with<RestartPointRecord2>(CALLERS);
    machine.expect(cnc_rstrt_rdpnt2(h, -1, &point2), "110E(-1)");
    EXPECT_EQ(others_than(CONTROLLERS, point2), "273-275 521-523 525 540-551");
    auto lp_point = filled_with<RestartLpPoint>(CALLERS);
    machine.expect(cnc_rstrt_rdlpmppnt(h, 2, &lp_point), "2290(3)");
    EXPECT_EQ(others_than(CONTROLLERS, lp_point), "258-259");

    // A text ends, and nothing behind it comes along. What isn't answered is 0.
    controller.answer(0x10DC, answer_of<u8>({1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,   0, 0,  0,
                                             0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 'A', 0, 'B'}));
    EXPECT_EQ(cnc_rstrt_rdpnt(h, 0, &point), RC_OK);
    EXPECT_EQ(others_than(0, point), "0 28 273-275 521-523 525");
}

TEST(RestartPoints, SendNoReservedFields)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set_parameters({{9958, simulator::BYTE, {0x0C}}});
    const u16 h = machine.handle();
    controller.answer_unknown({.detail = 7});
    const auto sent = [&]<typename Record>(const Record&) {
        const auto data = controller.posted.back().data<Record>();
        EXPECT_EQ(data.size(), 1u);
        return data.empty() ? "" : others_than(CALLERS, data[0]);
    };

    const auto point = filled_with<RestartPointRecord>(CALLERS);
    EXPECT_EQ(cnc_rstrt_wrpnt(h, 0, &point), RC_OK);
    EXPECT_EQ(sent(point), "273-275 521-523 525");
    EXPECT_EQ(controller.posted.back().entry.arg1, 0u);
    const auto point2 = filled_with<RestartPointRecord2>(CALLERS);
    EXPECT_EQ(cnc_rstrt_wrpnt2(h, -1, &point2), RC_OK);
    EXPECT_EQ(sent(point2), "273-275 521-523 525 540-551");
    EXPECT_EQ(controller.posted.back().entry.arg1, 0xFFFFFFFF);

    const auto selection = filled_with<RestartBlockSelection>(CALLERS);
    std::string reserved = "2-3";
    for (u32 i = 0; i < 16; ++i)
        reserved += " " + std::to_string(46 + 44 * i) + "-" + std::to_string(47 + 44 * i);
    EXPECT_EQ(cnc_rstrt_lpslctblk(h, &selection), RC_OK);
    EXPECT_EQ(sent(selection), reserved);
}

TEST(RestartPoints, TellWhatIsInForceThere)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    std::vector<i32> codes = {1, 1, 0, 2 | 0x80 << 16, 651, 1, 3, -7, -1, 4, 7, 10, 5, 12345678, 0};
    codes.resize(3 * 40);
    controller.answer(0x10DD, answer_of(codes));
    controller.answer(0x10DE, answer_of(std::vector<i32>(3 * 20, 'F' | 2 << 8 | 3 << 16)));

    GCodeRecord gcodes[38] = {};
    CommandRecord values[14] = {};
    u16 gcode_count = 50, value_count = 20;
    machine.expect(cnc_rstrt_rdmodal(h, 0, &gcode_count, &value_count, gcodes, values),
                   "10DD(1, 37); 10DE(1, 13)");
    EXPECT_EQ(gcode_count, 37);
    EXPECT_EQ(value_count, 13);
    const char* const texts[] = {"G01", "G65.1", "G-7", "G07", "G123456", "G00"};
    for (u32 i = 0; i < std::size(texts); ++i) EXPECT_STREQ(gcodes[i].code, texts[i]);
    EXPECT_EQ(gcodes[1].group, 2);
    EXPECT_EQ(gcodes[1].flags, 0x80);
    EXPECT_STREQ(gcodes[36].code, "G00");
    EXPECT_STREQ(gcodes[37].code, "");
    EXPECT_EQ(values[12].letter, 'F');
    EXPECT_EQ(values[12].number, 2);
    EXPECT_EQ(values[12].flags, 3);
    EXPECT_EQ(values[13].letter, 0);

    // No more than there is room for.
    gcodes[2].group = values[1].letter = 77;
    gcode_count = 2, value_count = 1;
    machine.expect(cnc_rstrt_rdmodal(h, -1, &gcode_count, &value_count, gcodes, values),
                   "10DD(-1, 2); 10DE(-1, 1)");
    EXPECT_EQ(gcode_count, 2);
    EXPECT_EQ(value_count, 1);
    EXPECT_EQ(gcodes[2].group, 77);
    EXPECT_EQ(values[1].letter, 77);

    controller.answer(0x10DE, refused(RC_MODE));
    gcodes[0].group = 77, gcode_count = 10;
    EXPECT_EQ(cnc_rstrt_rdmodal(h, 0, &gcode_count, &value_count, gcodes, values), RC_MODE);
    EXPECT_EQ(gcode_count, 10);
    EXPECT_EQ(gcodes[0].group, 77);
}

TEST(RestartPoints, AreCountedCreatedAndSelected)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    controller.answer_unknown({});
    controller.answer(0x10DA, answer_of<u32>({0x50003}));
    u16 counts[2] = {77, 77};
    machine.expect(cnc_rstrt_getpntcnt(h, counts), "10DA()");
    EXPECT_EQ(counts[0], 3);
    EXPECT_EQ(counts[1], 77);
    machine.expect(cnc_rstrt_createpnt(h), "21B0()");
    machine.expect(cnc_rstrt_selectpnt(h, 0), "10DF(1)");
    machine.expect(cnc_rstrt_search(h, -2), "21B1(-2)");
    machine.expect(cnc_rstrt_setsuppress(h, 32, 1), "21BE(31, 1)");
    machine.expect(cnc_rstrt_setsuppress(h, -1, 0), "21BE(-1)");
    machine.expect(cnc_rstrt_setsuppress(h, 0, 2), "", RC_NUMBER);
    machine.expect(cnc_rstrt_setsuppress(h, 33, 1), "", RC_NUMBER);
    machine.expect(cnc_rstrt_setsuppress(h, -1, 2), "", RC_DATA);

    controller.answer(0x2253, answer_of<char>({'G', '1', 0, 'X'}));
    char text[101];
    std::ranges::fill(text, 'x');
    machine.expect(cnc_rstrt_getdncprg(h, 0, text), "2253(1)");
    EXPECT_EQ(std::string(text, 101), "G1" + std::string(98, '\0') + "x");
    controller.answer(0x2253, page(200));
    EXPECT_EQ(cnc_rstrt_getdncprg(h, 0, text), RC_OK);
    EXPECT_EQ(std::string(text, 101), std::string(100, CONTROLLERS) + "x");
}

TEST(RestartPoints, HaveFurtherValues)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    controller.answer_unknown({});
    controller.answer(0x1135, answer_of<i32>({10, 11, 12, 13, 14}));
    i32 values[5] = {};
    i16 items[] = {4, 0, 4, 5, -1};
    machine.expect(cnc_rstrt_rdaddinfo(h, 0, items, 3, values), "1135(1, 37)");
    EXPECT_EQ(std::vector(values, values + 4), (std::vector<i32>{14, 10, 14, 0}));
    machine.expect(cnc_rstrt_rdaddinfo(h, 0, items, 4, values), "", RC_ATTRIBUTE);
    machine.expect(cnc_rstrt_rdaddinfo(h, 0, items + 4, 1, values), "", RC_ATTRIBUTE);
    machine.expect(cnc_rstrt_rdaddinfo(h, 0, items, 6, values), "", RC_LENGTH);
    machine.expect(cnc_rstrt_rdaddinfo(h, 0, items, 0, values), "", RC_LENGTH);

    const u32 value = 0x04030201;
    machine.expect(cnc_rstrt_wrsubinfo(h, items + 1, 1, &value), "22C6() 01 02 03 04");
    machine.expect(cnc_rstrt_wrsubinfo(h, items, 1, &value), "", RC_ATTRIBUTE);
    machine.expect(cnc_rstrt_wrsubinfo(h, nullptr, 1, &value), "", RC_DATA);
    machine.expect(cnc_rstrt_wrsubinfo(h, nullptr, 2, &value), "", RC_LENGTH);
}

// The node has five: X, Y and Z, and X and Z of the other path.
TEST(RestartPoints, HaveValuesOfAxes)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x113C, answer_of<i32>({10, 11, 12, 13, 14, 15}));
    const auto read = [&](i16 axis, i16 count) {
        i32 values[6] = {77, 77, 77, 77, 77, 77};
        const i16 result = cnc_rstrt_rdrelaxis(h, 1, axis, &count, values);
        EXPECT_EQ(values[result == RC_OK ? count : 0], 77);
        return std::pair(result, count);
    };
    EXPECT_EQ(read(-1, 6), (std::pair<i16, i16>(RC_OK, 5)));
    EXPECT_EQ(machine.posted(), "113C(2, 0, 5)");
    EXPECT_EQ(read(5, 1), (std::pair<i16, i16>(RC_OK, 1)));
    EXPECT_EQ(machine.posted(), "113C(2, 4, 5)");
    EXPECT_EQ(read(-1, 4), (std::pair<i16, i16>(RC_LENGTH, 4)));
    EXPECT_EQ(read(5, 0), (std::pair<i16, i16>(RC_LENGTH, 0)));
    EXPECT_EQ(read(6, 6), (std::pair<i16, i16>(RC_ATTRIBUTE, 6)));
    EXPECT_EQ(read(0, 6), (std::pair<i16, i16>(RC_ATTRIBUTE, 6)));
    EXPECT_EQ(machine.posted(), "");

    machine.controller.answer(0x113C, answer_of<u8>({1, 0, 0, 0, 2, 0, 0}));
    EXPECT_EQ(read(-1, 6), (std::pair<i16, i16>(RC_OK, 1)));
}

TEST(RestartPoints, AreOtherOnesOnLaserAndPunchMachines)
{
    Machine machine;
    const u16 h = machine.handle();
    RestartLpPoint point;
    const RestartBlockSelection selection{};
    machine.expect(cnc_rstrt_rdlpmppnt(h, 0, &point), "", RC_NOT_AVAILABLE);
    machine.expect(cnc_rstrt_lpslctblk(h, &selection), "", RC_NOT_AVAILABLE);

    // A path without the option is asked all the same.
    machine.record().node_work_area->system.mt_letters[1] = 'P';
    const auto detail = [&] {
        DetailErrorRecord details;
        EXPECT_EQ(cnc_getdtailerr(h, &details), RC_OK);
        return details.error;
    };
    machine.controller.answer(0x2291, {.detail = 7});
    EXPECT_EQ(cnc_rstrt_lpslctblk(h, &selection), RC_OK);
    EXPECT_EQ(detail(), 7);
    machine.controller.answer(0x2291, refused(RC_MODE, 8));
    EXPECT_EQ(cnc_rstrt_lpslctblk(h, &selection), RC_MODE);
    EXPECT_EQ(detail(), 8);
}
