#include <kalep/pmc_io.h>

#include <kalep/pmc.h>
#include <kalep/pmc_programs.h>

#include <algorithm>
#include <functional>
#include <numeric>

#include "core/pmc/mailbox.h"
#include "pmc/signals/addresses.h"
#include "support/pmc_machine.h"

using namespace kalep;
using simulator::Answer;
using simulator::answer_of;
using test::host::Bytes;
using test::host::words;
using test::host::operator+;

namespace
{

struct PmcIo : test::PmcMachine {
    u32 editor = request(5, PMC_IO_ASSIGNMENT), chain_editor = request(5, PMC_IO_CHAIN); // 100, 101
    char text[50] = {};

    using Posted = simulator::Pmc::Posted;
};
struct PmcIoOfTheSecondPath : test::SecondPmc {
    u32 editor = request(5, PMC_IO_ASSIGNMENT), chain_editor = request(5, PMC_IO_CHAIN); // 100, 101
};

} // namespace

TEST_F(PmcIo, CallsWithWrongArgumentsLeaveNoDetailsOfAnEarlierOne)
{
    PmcSelectableIo selectable;
    PmcRealIo real;
    PmcIoConfiguration configuration;
    PmcIoChainGroup group;
    i32 less = -1, some = 1;
    u32 value;
    const std::function<i16()> calls[] = {
        [&] { return pmc_get_real_selectable_io_assignment_data(h, 0, &selectable, -1); },
        [&] { return pmc_get_real_io_assignment_info(h, 0, -1, &real, &value); },
        [&] { return pmc_get_io_device_diagnosis(h, 0, &less, &value, &value); },
        [&] { return pmc_get_io_device_list(h, &some, nullptr); },
        [&] { return pmc_get_io_configuration(h, 0, &less, &value, &configuration); },
        [&] { return pmc_read_iochaini_assign_channel_data(h, 0, -1, &value); },
        [&] { return pmc_read_iochaini_assign_title(h, 0, 0, text); },
        [&] { return pmc_read_iochaini_assign_group_list(h, 0, -1, 0, &some, &group); },
        [&] { return pmc_get_sfc_active_step_trace(h, 0, &configuration.bytes[0]); },
        [&] { return pmc_get_sfc_active_step_trace(h, 1, nullptr); },
    };
    pmc.answer(0x1E, {.status = 38, .detail = 6});
    for (const auto& call : calls) {
        EXPECT_EQ(pmc_get_programable_io_channels(h, &value), RC_PMC_CODE_18);
        EXPECT_NE(call(), RC_OK);
        u16 details[2];
        EXPECT_EQ(pmc_getdtailerr(h, details), RC_OK);
        EXPECT_EQ(details[0], 0) << "call " << &call - calls;
    }
}

TEST_F(PmcIo, AssignmentsTravelInPieces)
{
    pmc.on(0x20, [](const Posted& posted) {
        const u32 n = posted.command.params[2];
        return answer_of(Bytes(12 * n, static_cast<u8>(n)));
    });
    PmcIoAssignment assignments[70];
    const u32 first = pmc_address(1, 2, 8);
    EXPECT_EQ(pmc_read_io_assignment_data(h, 0, first, 70, assignments), RC_OK);
    EXPECT_EQ(pmc.posted.back().command.params[1], pmc_address(1, 2, 72));
    EXPECT_EQ(pmc.posted.back().command.params[2], 6u);
    EXPECT_EQ(assignments[69].bytes[11], 6);

    pmc.answer(0x22, {});
    pmc.answer(0x23, {});
    machine.posted();
    machine.expect(pmc_write_io_assignment_data(h, editor, 8, 1, assignments),
                   "PMC 22(0, 8, 1, 100) 538976288 538976288 538976288", "3*u32"_record);
    machine.expect(pmc_write_io_assignment_data(h, editor, 8, 40, assignments), "", RC_SYSTEM);
    machine.expect(pmc_write_io_assignment_data(h, 0, 8, 1, assignments), "", RC_PMC_CODE_19);
    machine.expect(pmc_delete_io_assignment_data(h, editor, 8, -1), "", RC_NUMBER);
    machine.expect(pmc_delete_all_io_assignment_data(h, editor, 8), "PMC 23(0, 8, -1, 100)");

    // The end goes first.
    std::vector<u32> pieces;
    pmc.on(0x81, [&](const Posted& posted) {
        pieces.insert(pieces.end(), {posted.command.params[2], static_cast<u32>(posted.input.size())});
        return Answer{};
    });
    const Bytes raw(1000);
    EXPECT_EQ(pmc_write_raw_io_assignment_data(h, editor, 7, 50, 1000, raw.data()), RC_OK);
    EXPECT_EQ(pieces, (std::vector<u32>{666, 384, 282, 384, 50, 232}));
    EXPECT_EQ(pmc_write_raw_io_assignment_data(h, editor, 7, ~0u, 2, raw.data()), RC_NUMBER);
}

TEST_F(PmcIo, RealAssignmentsFillTheRecordsOfTheCaller)
{
    PmcRealIo records[5];
    std::fill_n(records[4].bytes, 12, u8{1});
    u32 got = 9;
    pmc.answer(0xDA, answer_of(Bytes(3 * 12, 7)));
    machine.expect(pmc_get_real_io_assignment_info(h, 4, 5, records, &got), "PMC DA(4)");
    EXPECT_EQ(got, 3u);
    EXPECT_EQ(records[2].bytes[11], 7);
    EXPECT_EQ(records[4].bytes[0], 0);
    PmcSelectableIo selectable[2];
    selectable[1].bytes[15] = 1;
    pmc.answer(0xD9, answer_of(Bytes(16, 7)));
    machine.expect(pmc_get_real_selectable_io_assignment_data(h, 4, selectable, 2), "PMC D9(4)");
    EXPECT_EQ(selectable[0].bytes[15], 7);
    EXPECT_EQ(selectable[1].bytes[15], 0);
    EXPECT_EQ(pmc_get_real_io_assignment_info(h, 4, -1, records, &got), RC_LENGTH);
    EXPECT_EQ(got, 0u);
}

TEST_F(PmcIo, ActualAssignmentsGoOnBehindSixteen)
{
    pmc.on(0x88, [](const Posted& posted) {
        PmcActualIoKey key;
        std::memcpy(&key, posted.input.data(), sizeof key);
        const u32 n = key.place[0] ? 2 : posted.command.params[1];
        std::vector<PmcActualIo> records(n);
        for (u32 i = 0; i < n; ++i)
            records[i] = {1, 2, 3, {static_cast<u16>(key.place[0] + i + 1)}, pmc_address(0, 4, 9), 5};
        return answer_of(records);
    });
    PmcActualIo records[20] = {};
    PmcActualIoKey key{};
    const PmcActualIoQuery query{&key, 6};
    PmcActualIoRequest request{20, records};
    EXPECT_EQ(pmc_read_actual_io_assignment_data(h, &query, &request), RC_OK);
    EXPECT_EQ(request.count, 18);
    EXPECT_EQ(key.place[0], 16);
    EXPECT_EQ(key.type, 4u);
    EXPECT_EQ(pmc.posted.back().command.params[2], 6u);

    // Each of 20 bytes in the answer.
    pmc.answer(0x89, answer_of(words({0x00020001, 3, 0x00050004, 0x00070006, 8})));
    records[1].address = 99;
    request.count = 2;
    pmc.posted.clear();
    EXPECT_EQ(pmc_read_actual_io_assignment_data_by_address(h, &request), RC_OK);
    ASSERT_EQ(pmc.posted.size(), 2u); // one record in each answer
    EXPECT_EQ(pmc.posted[1].input.size(), 4u);
    EXPECT_EQ(records[1].value2, 2);
    EXPECT_EQ(records[1].place[3], 7);
    EXPECT_EQ(records[1].address, 99u);
    EXPECT_EQ(records[1].value4, 8u);
}

TEST_F(PmcIo, TheChainHasTextsAndGroups)
{
    pmc.answer(0xBB, answer_of(Bytes() + "CHAIN 1"));
    machine.expect(pmc_rdioconfigtitle(h, 6, text), "PMC BB()");
    EXPECT_STREQ(text, "CHAIN");
    machine.expect(pmc_rdioconfigtitle(h, 0, text), "", RC_NUMBER);
    pmc.answer(0xBB, {});
    machine.expect(pmc_read_iochaini_assign_title2(h, chain_editor, 6, text, 3), "PMC BB(101, 1, 3)",
                   RC_SYSTEM);
    pmc.answer(0xD2, answer_of(Bytes() + "DRILL"));
    machine.expect(pmc_read_iochaini_assign_info(h, chain_editor, 5, text, 3), "PMC D2(101, 3)");
    EXPECT_STREQ(text, "DRIL");

    // Four groups in each answer.
    pmc.on(0xBF, [](const Posted& posted) {
        const u32 left = posted.command.params[3], n = std::min(left, 4u);
        Bytes answer = words({left, n});
        answer.resize(8 + 4 * n, static_cast<u8>(posted.command.params[2]));
        return answer_of(answer);
    });
    PmcIoChainGroup groups[10];
    i32 count = 10;
    machine.expect(pmc_read_iochaini_assign_group_list(h, 0, 3, 2, &count, groups),
                   "PMC BF(0, 3, 2, 10); PMC BF(0, 3, 6, 6); PMC BF(0, 3, 10, 2)");
    EXPECT_EQ(groups[9].bytes[3], 10);
    pmc.answer(0xBF, answer_of(words({10, 4, 1}))); // fewer than it says
    EXPECT_EQ(pmc_read_iochaini_assign_group_list(h, 0, 3, 2, &count, groups), RC_SYSTEM);

    machine.posted();
    pmc.answer(0xC3, {});
    machine.expect(pmc_move_iochaini_assign_group(h, chain_editor, 1, 2, 3), "PMC C3(101, 1, 2, 3)");
    machine.expect(pmc_move_iochaini_assign_group(h, chain_editor, 1, -2, 3), "", RC_NUMBER);
    machine.expect(pmc_write_iochaini_assign_group_data(h, chain_editor, 1, 2, nullptr), "", RC_NUMBER);
    pmc.answer(0xC9, answer_of<u32>({77}));
    u32 address = 5;
    machine.expect(pmc_search_iochaini_assign_free_address(h, 0, 1, &address, 2, 3), "PMC C9() 1 5 2 3",
                   "4*u32"_record);
    EXPECT_EQ(address, 77u);
    pmc.answer(0xC8, answer_of<u32>({77}));
    PmcIoChainSearch search{1, 2, 3, {4, 5}};
    machine.expect(pmc_search_iochaini_assign_address(h, chain_editor, &search), "PMC C8(101, 1, 2, 3) 4 5",
                   "2*u32"_record);
    EXPECT_EQ(search.value3, 3u);
    EXPECT_EQ(search.data[0], 77u);
    EXPECT_EQ(search.data[1], 5u);
    machine.expect(pmc_search_iochaini_assign_address(h, 0, nullptr), "", RC_NUMBER);
    machine.expect(pmc_wriochaindat(h, 0, 0, 0, 0, 0), "", RC_NOT_AVAILABLE);
}

TEST_F(PmcIo, SlotsHaveNames)
{
    pmc.on(0xC4, [](const Posted& posted) {
        const u32 slot = posted.command.params[3];
        return answer_of(words({5, 5 - slot, 1, slot, 8, 9}) + "SLOT" + "" + "" + "");
    });
    char names[4][41];
    PmcIoChainSlot slots[6] = {};
    for (int i = 0; i < 4; ++i) slots[i].name = names[i];
    i32 count = 6;
    EXPECT_EQ(pmc_read_iochaini_assign_slot_list(h, 0, 1, 2, 2, &count, slots), RC_OK);
    EXPECT_EQ(count, 3); // 2, 3 and 4: the last one
    EXPECT_STREQ(names[2], "SLOT");
    EXPECT_EQ(slots[2].bytes[0], 4);
    PmcIoChainSlots all{{5}, slots};
    EXPECT_EQ(pmc_read_iochaini_assign_group_slot(h, 0, 1, 2, &all), RC_OK);
    EXPECT_EQ(slots[4].value2, 9u);
    all = {}; // only asks for their number
    machine.posted();
    machine.expect(pmc_read_iochaini_assign_group_slot(h, 0, 1, 2, &all), "PMC C4(0, 1, 2) 0", "u32"_record);
    EXPECT_EQ(all.head[0], 5);

    pmc.answer(0xC5, {});
    const std::string long_name(50, 'A');
    PmcIoChainSlot slot{{1, 2, 3, 4}, 5, 6, const_cast<char*>(long_name.c_str())};
    EXPECT_EQ(pmc_write_iochaini_assign_slot_data(h, chain_editor, 1, 2, 3, &slot), RC_OK);
    EXPECT_EQ(pmc.posted.back().input.size(), 53u);
    slot.name = nullptr;
    EXPECT_EQ(pmc_write_iochaini_assign_slot_data(h, chain_editor, 1, 2, 3, &slot), RC_OK);
    EXPECT_EQ(pmc.posted.back().input.size(), 13u);

    // 56 bytes each: eight find room, then the others.
    std::vector<PmcIoChainSlot> many(10, {{1, 2, 3, 4}, 5, 6, const_cast<char*>(long_name.c_str())});
    std::vector<u32> taken;
    pmc.on(0xC6, [&](const Posted& posted) {
        u32 head[3];
        std::memcpy(head, posted.input.data(), sizeof head);
        taken.insert(taken.end(), {posted.command.params[3], head[1], head[2]});
        return Answer{};
    });
    all = {{10}, many.data()};
    EXPECT_EQ(pmc_write_iochaini_assign_group_slot(h, chain_editor, 1, 2, &all), RC_OK);
    EXPECT_EQ(taken, (std::vector<u32>{0, 10, 8, 8, 2, 2}));
}

TEST_F(PmcIo, DevicesAreListedAsFarAsThereIsRoom)
{
    u32 items[3] = {}, first = 0;
    i32 count = 1;
    pmc.answer(0xB8, answer_of<u32>({7, 8, 9}));
    EXPECT_EQ(pmc_get_io_device_diagnosis(h, 5, &count, items, &first), RC_LENGTH);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(pmc_get_io_device_diagnosis(h, 5, &count, items, &first), RC_OK);
    EXPECT_EQ(items[1], 9u);
    machine.posted();
    count = -1;
    machine.expect(pmc_get_io_device_diagnosis(h, 5, &count, items, &first), "", RC_LENGTH);

    pmc.answer(0xB9, answer_of<u32>({0x00020001, 0x00040003}));
    PmcIoDevice devices[2];
    count = 0;
    machine.expect(pmc_get_io_device_list(h, &count, nullptr), "PMC B9()");
    EXPECT_EQ(count, 2);
    count = -1;
    EXPECT_EQ(pmc_get_io_device_list(h, &count, devices), RC_LENGTH);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(pmc_get_io_device_list(h, &count, devices), RC_OK);
    EXPECT_EQ(devices[1].value2, 4);

    PmcIoConfiguration configuration;
    pmc.answer(0xB5, answer_of<u32>({1, 0x01000000, 5}));
    EXPECT_EQ(pmc_get_io_configuration(h, 5, &count, items, &configuration), RC_OK);
    EXPECT_EQ(count, 1);
    EXPECT_EQ(items[0], 5u);
    pmc.answer(0xB5, answer_of<u32>({1, 0, 5})); // nothing is configured
    EXPECT_EQ(pmc_get_io_configuration(h, 5, &count, items, &configuration), RC_OK);
    EXPECT_EQ(count, -1);

    u32 room = 1;
    pmc.answer(0x06, answer_of<u32>({1, 2}));
    EXPECT_EQ(pmc_get_io_device_id(h, 5, &room, items), RC_SYSTEM);
    u32 ids[200];
    room = 200;
    pmc.answer(0x06, answer_of(std::vector<u32>(150, 7)));
    EXPECT_EQ(pmc_get_io_device_id(h, 5, &room, ids), RC_OK);
    EXPECT_EQ(room, 150u);
    EXPECT_EQ(ids[149], 7u);
    PmcSnpParameter parameter;
    pmc.answer(0x09, answer_of(Bytes(30, 3)));
    machine.posted();
    machine.expect(pmc_read_snp_parameter(h, &parameter), "PMC 09(0, 512, 0, 30)");
    EXPECT_EQ(parameter.bytes[29], 3);
    pmc.answer(0x0A, {});
    machine.expect(pmc_write_snp_parameter(h, &parameter), "PMC 0A(0, 512, 0, 30) 03*30");
}

// Each answer is 1, 2, 3 and so on.
TEST_F(PmcIoOfTheSecondPath, AnswersWithNumbers)
{
    u32 got[17];
    const auto bytes = reinterpret_cast<u8*>(got);
    const struct {
        std::function<i16()> call;
        u32 numbers;
        const char* command;
    } rows[] = {
        {[&] { return pmc_get_programable_io_channels(h, got); }, 1, "PMC 1E(1)"},
        {[&] { return pmc_get_io_assignment_address(h, 9, got, got + 1, got + 2); }, 3, "PMC 1F(1, 9)"},
        {[&] { return pmc_get_available_io_connection(h, got, got + 1, got + 2); }, 3, "PMC 05(1)"},
        {[&] { return pmc_get_snp_driver_status(h, 9, got, got + 1); }, 2, "PMC 7A(1, 9)"},
        {[&] {
             return pmc_get_snp_communication_status(h, 9, reinterpret_cast<PmcSnpCommunicationStatus*>(got));
         },
         16, "PMC 7A(1, 9, 1)"},
        {[&] { return pmc_get_number_of_iochaini_assign_channels(h, chain_editor, got); }, 1, "PMC BA(101)"},
        {[&] { return pmc_read_iochaini_assign_channel_data(h, chain_editor, 9, got); }, 1, "PMC BC(101, 9)"},
        {[&] { return pmc_check_iochaini_assign(h, chain_editor, 9, bytes); }, 4, "PMC C7(101, 9)"},
    };
    for (const auto& [call, numbers, command] : rows) {
        SCOPED_TRACE(command);
        std::vector<u32> answer(numbers);
        std::iota(answer.begin(), answer.end(), 1);
        std::ranges::fill(got, 0);
        pmc.answer_unknown(answer_of(answer));
        machine.expect(call(), command);
        answer.resize(std::size(got));
        EXPECT_EQ(std::vector(got, std::end(got)), answer);
        pmc.answer_unknown(answer_of(Bytes(4 * numbers - 1)));
        machine.expect(call(), command, RC_SYSTEM);
    }
    machine.expect(pmc_check_iochaini_assign(h, 0, 9, bytes), "", RC_PMC_CODE_19);
}

TEST_F(PmcIoOfTheSecondPath, TellsWhetherBytesAreFree)
{
    pmc.answer(0x21, {});
    machine.expect(pmc_check_io_assignment_empty(h, 0, 7, 8), "PMC 21(1, 7, 8)");
    machine.expect(pmc_check_io_assignment_empty(h, editor, 7, 8), "PMC 21(1, 7, 8, 100)");
    pmc.answer(0x21, simulator::refused(RC_NUMBER));
    machine.expect(pmc_check_io_assignment_empty(h, 0, 7, 8), "PMC 21(1, 7, 8)", RC_NUMBER);
    pmc.object_status(1, 2) = 1; // somebody changes them
    machine.expect(pmc_check_io_assignment_empty(h, 0, 7, 8), "", RC_REJECTED);
}

// A wrong command here would change something else on the machine.
TEST_F(PmcIo, ChangesReachOnlyWhatTheyAreFor)
{
    pmc.answer_unknown({});
    const u32 data = 9;
    const PmcIoChainGroup group{{8}};
    const struct {
        std::function<i16()> call;
        const char* command;
    } rows[] = {
        {[&] { return pmc_delete_io_assignment_data(h, editor, 7, 8); }, "PMC 23(0, 7, 8, 100)"},
        {[&] { return pmc_write_iochaini_assign_channel_data(h, chain_editor, 3, &data); },
         "PMC BD(101, 3) 9"},
        {[&] { return pmc_initialize_iochaini_assign_channel(h, chain_editor, 3); }, "PMC BE(101, 3)"},
        {[&] { return pmc_write_iochaini_assign_group_data(h, chain_editor, 3, 4, &group); },
         "PMC C0(101, 3, 4) 8"},
        {[&] { return pmc_delete_iochaini_assign_group(h, chain_editor, 3, 4); }, "PMC C1(101, 3, 4)"},
        {[&] { return pmc_insert_iochaini_assign_group(h, chain_editor, 3, 4); }, "PMC C2(101, 3, 4)"},
        {[&] { return pmc_move_iochaini_assign_group(h, chain_editor, 3, 4, 5); }, "PMC C3(101, 3, 4, 5)"},
        {[&] { return pmc_register_io_configuration(h, 7); }, "PMC B6(0, 7)"},
        {[&] { return pmc_clear_io_configuration(h, 7); }, "PMC B7(0, 7)"},
        {[&] { return pmc_control_snp_driver(h, 7, 8); }, "PMC 7B(0, 7, 8)"},
    };
    for (const auto& [call, command] : rows) machine.expect(call(), command, "u32"_record);
}
