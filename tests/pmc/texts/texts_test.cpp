#include <kalep/pmc_texts.h>

#include <kalep/pmc.h>

#include <cstring>
#include <functional>

#include "core/pmc/objects.h"
#include "support/pmc_machine.h"

using namespace kalep;
using simulator::answer_of;
using test::host::Bytes;
using test::host::words;
using test::host::operator+;

namespace
{

struct PmcTexts : test::PmcMachine {
    char text[300] = {};
};

} // namespace

TEST_F(PmcTexts, AreMessages)
{
    const u32 editor = request(5, PMC_MESSAGES);
    u32 number = 0;
    pmc.answer(0x24, answer_of<u32>({7}));
    pmc.answer(0x29, answer_of(Bytes() + "A12 DOOR OPEN"));
    for (const u16 code : {0x2B, 0x2C, 0x2D}) pmc.answer(code, {});
    machine.expect(pmc_get_message_entry_count(h, editor, &number), "PMC 24(0, 100)");
    EXPECT_EQ(number, 7u);
    const struct {
        i16(KALEP_CALL* read)(u16, u32, u32*);
        u32 value;
        u16 code;
        const char* command;
    } numbers[] = {
        {pmc_get_message_data_size, editor, 0x25, "PMC 25(0, 100)"},
        {pmc_get_message_remain_memory, editor, 0x26, "PMC 26(0, 100)"},
        {pmc_get_message_entry_address, 3, 0x28, "PMC 28(0, 3)"},
        {pmc_search_message_entry_position, 3, 0x2A, "PMC 2A(0, 3)"},
    };
    for (const auto& [read, value, code, command] : numbers) {
        pmc.answer(code, answer_of<u32>({code}));
        machine.expect(read(h, value, &number), command);
        EXPECT_EQ(number, code);
    }
    number = 0x12345678;
    pmc.answer(0x24, answer_of<u16>({7}));
    EXPECT_EQ(pmc_get_message_entry_count(h, editor, &number), RC_OK);
    EXPECT_EQ(number, 7u);
    pmc.answer(0x27, {});
    EXPECT_EQ(pmc_get_message_maximum_size(h, &number), RC_SYSTEM);
    machine.posted();
    machine.expect(pmc_read_message_entry_data(h, 0, 3, text), "PMC 29(0, 0, 3)");
    EXPECT_STREQ(text, "A12 DOOR OPEN");
    pmc.answer(0x29, {});
    machine.expect(pmc_read_message_entry_data(h, 0, 3, text), "PMC 29(0, 0, 3)");
    EXPECT_STREQ(text, "");
    machine.expect(pmc_write_message_entry(h, editor, 3, "OPEN"), "PMC 2B(0, 100, 3) OPEN 00");
    const std::string longest(475, 'A');
    EXPECT_EQ(pmc_write_message_entry(h, editor, 3, longest.c_str()), RC_OK);
    machine.posted();
    machine.expect(pmc_write_message_entry(h, editor, 3, (longest + "A").c_str()), "", RC_SYSTEM);
    machine.expect(pmc_write_message_entry(h, editor, 3, nullptr), "", RC_SYSTEM);
    machine.expect(pmc_delete_message_entry(h, editor, 3), "PMC 2C(0, 100, 3)");
    machine.expect(pmc_delete_all_message_data(h, 0), "", RC_PMC_CODE_19);
}

TEST_F(PmcTexts, AreTitlesOfMessages)
{
    u32 value1 = 0, value2 = 0;
    const SimulatorAddress place =
        pmc.item(pmc.program_directories.empty() ? pmc.path_directories[0] : pmc.program_directories[0], 3)
            .address;
    std::strcpy(reinterpret_cast<char*>(pmc.memory(place, 10)), "ALARMS");
    pmc.answer(0xA0, answer_of<u32>({place, 5, 6}));
    machine.expect(pmc_read_message_title(h, 0, text, 5, &value1, &value2), "PMC A0()");
    EXPECT_STREQ(text, "ALAR");
    EXPECT_EQ(value2, 6u);
    pmc.answer(0xA0, answer_of<u32>({12, 5, 6})); // outside the shared memory
    EXPECT_EQ(pmc_read_message_title(h, 0, text, 5, nullptr, nullptr), RC_SYSTEM);

    machine.posted();
    pmc.answer(0xD3, answer_of(words({5, 6}) + "ALARMS"));
    machine.expect(pmc_rdmessagetitle(h, sizeof text, text), "PMC D3(0, 0, -2147483648)");
    EXPECT_STREQ(text, "ALARMS");
    EXPECT_EQ(pmc_rdmessagetitle(h, 1, text), RC_OK);
    EXPECT_STREQ(text, "");
    EXPECT_EQ(pmc_rdmessagetitle(h, 0, text), RC_NUMBER);

    pmc.answer(0xD4, answer_of(Bytes(20, 'A')));
    EXPECT_EQ(pmc_read_message_info(h, 0, text, 10, 0), RC_OK);
    EXPECT_STREQ(text, "AAAAAAAAA");
    pmc.answer(0xD4, {});
    EXPECT_EQ(pmc_read_message_info(h, 0, text, 10, 0), RC_SYSTEM);
    EXPECT_EQ(pmc_read_message_info(h, 0, text, 0, 0), RC_PMC_CODE_18);

    machine.posted();
    pmc.answer(0xB0, answer_of(Bytes(300, 'A')));
    machine.expect(pmc_read_multi_lang_message_data(h, 0, 3, 4, text), "PMC B0(0, 0, 3, 4)");
    EXPECT_EQ(std::strlen(text), 256u);
}

TEST_F(PmcTexts, ThatNobodyCanReadLeaveNoDetailsOfAnEarlierCall)
{
    const PmcSymbolCommentQuery query{};
    const std::function<i16()> calls[] = {
        [&] { return pmc_delete_symcmt_entry(h, 0, -1); },
        [&] { return pmc_get_symbol_comment2(h, &query, -1, 0, text, text); },
        [&] { return pmc_get_scoped_symcmt(h, 0, nullptr, 0, nullptr, 0, text, 0, text, 0, 0); },
        [&] { return pmc_read_message_title(h, 0, text, 0, nullptr, nullptr); },
        [&] { return pmc_rdmessagetitle(h, 0, text); },
        [&] { return pmc_read_message_info(h, 0, text, 0, 0); },
        [&] { return pmc_search_multi_ladder(h, 0, 1, nullptr, nullptr); },
    };
    for (const auto& call : calls) {
        pmc.answer(0x27, {.status = 38, .detail = 6});
        u32 size;
        EXPECT_EQ(pmc_get_message_maximum_size(h, &size), RC_PMC_CODE_18);
        EXPECT_NE(call(), RC_OK);
        u16 details[2];
        EXPECT_EQ(pmc_getdtailerr(h, details), RC_OK);
        EXPECT_EQ(details[0], 0) << "call " << &call - calls;
    }
}

TEST_F(PmcTexts, AreTitlesOfPrograms)
{
    const u32 editor = request(5, PMC_TITLE);
    PmcDirectoryItem& place =
        pmc.item(pmc.program_directories.empty() ? pmc.path_directories[0] : pmc.program_directories[0], 2);
    char* const raw = reinterpret_cast<char*>(pmc.memory(place.address, 256));
    for (int i = 0; i < 256; ++i) raw[i] = static_cast<char>('A' + i % 26);
    PmcTitle title;
    PmcTitle2 title2;
    EXPECT_EQ(pmc_rdpmctitle(h, &title), RC_OK);
    EXPECT_EQ(std::strlen(title.text1), 32u);
    EXPECT_STREQ(title.text5, "WX");
    EXPECT_EQ(title.text10[31], 'A' + 245 % 26);
    EXPECT_EQ(pmc_read_title_data2(h, editor, &title2), RC_OK);
    EXPECT_STREQ(title2.text12, "QRSTUV");
    EXPECT_EQ(title2.text11[0], 'M');
    PmcTitle same;
    EXPECT_EQ(pmc_read_title_data(h, editor, &same), RC_OK);
    EXPECT_EQ(std::memcmp(&same, &title, sizeof title), 0);
    PmcTitle2 same2;
    EXPECT_EQ(pmc_rdpmctitle2(h, &same2), RC_OK);
    EXPECT_EQ(std::memcmp(&same2, &title2, sizeof title2), 0);
    EXPECT_EQ(pmc_read_title_data(h, 99, &same), RC_PMC_CODE_19);

    for (const u16 code : {0x1D, 0xD5}) pmc.answer(code, {});
    EXPECT_EQ(pmc_write_title_data(h, editor, &title), RC_OK);
    EXPECT_EQ(pmc.posted.back().input.size(), 380u);
    title2 = {.text1 = "A", .text10 = "B"};
    machine.posted();
    machine.expect(pmc_write_title_data2(h, editor, &title2), "PMC D5(0, 100) 65 0*351 66 0*47",
                   "400*u8"_record);
    machine.expect(pmc_write_title_data2(h, 0, &title2), "", RC_PMC_CODE_19);
    place.size = 34;
    EXPECT_EQ(pmc_rdpmctitle(h, &title), RC_OK);
    EXPECT_STREQ(title.text2, "GH");
    place = {12, 256}; // outside the shared memory
    EXPECT_EQ(pmc_rdpmctitle(h, &title), RC_UNKNOWN);
    pmc.object_status(0, 1) = 1; // is being changed
    EXPECT_EQ(pmc_rdpmctitle(h, &title), RC_REJECTED);
}

TEST_F(PmcTexts, AreFoundWhereTheLastSearchEnded)
{
    const u32 ladder = request(1, PMC_SEQUENCE_PROGRAM), symbols = request(1);
    PmcSearchPosition position{{1, 2}};
    pmc.answer(0x46, answer_of<u32>({9, 8, 7, 6, 5, 4, 3, 2}));
    pmc.answer(0x48, answer_of<u32>({1, 1}));
    machine.expect(pmc_search_ladder_address(h, ladder, 5, -1, &position), "PMC 46(0, 100, 5, -1) 1 2 0*6",
                   "8*u32"_record);
    EXPECT_EQ(position.words[7], 2u);
    machine.expect(pmc_search_symcmt_string(h, symbols, nullptr, &position), "PMC 48(0, 101) 9 8 7 6 5 4 3 2",
                   "8*u32"_record, RC_SYSTEM);
    EXPECT_EQ(position.words[0], 9u); // a wrong answer changes nothing
    EXPECT_EQ(pmc_search_symcmt_string(h, symbols, "OFF", &position), RC_SYSTEM);
    EXPECT_EQ(pmc.posted.back().input.size(), 36u);
    EXPECT_EQ(pmc_search_symcmt_string(h, 0, "OFF", &position), RC_PMC_CODE_19);

    const u32 messages = request(1, PMC_MESSAGES);
    for (const u16 code : {0x47, 0x49, 0x98}) pmc.answer(code, answer_of<u32>({code, 0, 0, 0, 0, 0, 0, 6}));
    machine.expect(pmc_search_ladder_function(h, ladder, 5, &position), "PMC 47(0, 100, 5) 9 8 7 6 5 4 3 2",
                   "8*u32"_record);
    machine.expect(pmc_search_message_string(h, messages, "OFF", &position),
                   "PMC 49(0, 102) 71 0*6 6 79 70 70 0", "8*u32 4*u8"_record);
    machine.expect(pmc_search_scoped_symcmt_string(h, symbols, "OFF", 5, &position),
                   "PMC 98(0, 101, 5) 73 0*6 6 79 70 70 0", "8*u32 4*u8"_record);
    EXPECT_EQ(position.words[0], 0x98u);
    machine.expect(pmc_search_ladder_function(h, ladder, 5, nullptr), "", RC_DATA);
    machine.expect(pmc_search_message_string(h, symbols, "OFF", &position), "", RC_PMC_CODE_19);
}

TEST_F(PmcTexts, AreFoundInSeveralPrograms)
{
    const u32 symbols = request(1), task = request(12, PMC_SYMBOL_SEARCH);
    const PmcTextKey key{"KEY", {3, 4}};
    const u8 bytes[] = {5, 6};
    PmcSymbolSearch search{};
    pmc.on(0x87, [](const simulator::Pmc::Posted& posted) {
        return answer_of(Bytes(reinterpret_cast<const u8*>(posted.input.data()),
                               reinterpret_cast<const u8*>(posted.input.data()) + 44));
    });
    machine.expect(pmc_search_symbol_string(h, symbols, "OFF", 7, &key, bytes, 2, &search),
                   "PMC 87(0, 100, 2) 0*11 7 3 4 0 0 79 70 70 0 75 69 89 0 5 6 0", "12*u32 15*u8"_record);
    search.first = 1;
    machine.expect(pmc_search_symbol_string(h, symbols, "OFF", 7, &key, bytes, 2, &search), "", RC_DATA);
    search = {.last = 1};
    machine.expect(pmc_search_symbol_string(h, symbols, "OFF", 7, &key, bytes, 2, &search), "", RC_DATA);
    search = {};
    machine.expect(pmc_search_symbol_string(h, symbols, "", 7, &key, bytes, 2, &search), "", RC_NUMBER);

    // The PMC searches by itself.
    for (const u16 code : {0x9B, 0x9E}) pmc.answer(code, {});
    pmc.answer(0x9D, answer_of(Bytes(4 + 36, 7)));
    EXPECT_EQ(pmc_start_search_symbol(h, task, symbols, "OFF", 7, nullptr, nullptr, 0, &search), RC_OK);
    EXPECT_EQ(pmc.posted.back().input.size(), 52u + 4 + 1 + 1);
    search.current = pmc_scope(0, 77); // no such program
    search.last = ~0u;
    machine.posted();
    machine.expect(pmc_start_search_symbol(h, task, symbols, "OFF", 7, nullptr, nullptr, 0, &search), "",
                   RC_DATA);
    PmcSymbolSearchStatus status;
    pmc.answer(0x9C, answer_of<u32>({5, 6, 7}));
    machine.expect(pmc_get_search_symbol_status(h, task, &status), "PMC 9C(0, 101)");
    EXPECT_EQ(status.words[2], 7u);
    PmcSymbolFound items[3] = {};
    PmcSymbolsFound found{2, items};
    machine.expect(pmc_get_search_symbol_result(h, task, &found), "PMC 9D(0, 101, 2)", RC_NOT_READY);
    EXPECT_EQ(found.count, 2u);
    EXPECT_EQ(items[1].value4, 0x707);
    EXPECT_EQ(items[2].value4, 0);
    machine.expect(pmc_end_search_symbol(h, task), "PMC 9E(0, 101)");
    machine.expect(pmc_end_search_symbol(h, symbols), "", RC_PMC_CODE_19);
}

TEST(PmcSymbolSearches, AreOnThePathOfTheirObjectUnlessItIsForAll)
{
    test::Machine machine({.pmc_paths = 2});
    simulator::Pmc& pmc = machine.controller.pmc();
    const u16 handle = machine.handle();
    ASSERT_EQ(pmc_select_pmc(handle, 1), RC_OK);
    u32 one = 0, all = 0, task = 0; // their permissions are 100 to 102
    EXPECT_EQ(pmc_request_permission(handle, PMC_SYMBOLS, 1, &one), RC_OK);
    EXPECT_EQ(pmc_request_permission(handle, PMC_ALL_SYMBOLS, 1, &all), RC_OK);
    EXPECT_EQ(pmc_request_permission(handle, PMC_SYMBOL_SEARCH, 12, &task), RC_OK);
    pmc.answer(0x87, answer_of<u32>({0, 0, 0, 0, 1, 0, 0, 1, 0, 0, 0}));
    pmc.answer(0x9B, {});
    const struct {
        u32 object, path;
        std::vector<u32> params; // of the search, then of that which the PMC makes by itself
    } searches[] = {
        {one, 0, {}},
        {one, 1, {1, 100, 0, 0, 1, 102, 100, 0}},
        {all, 0, {0, 101, 0, 0, 1, 102, 101, 0}},
    };
    for (const auto& [object, path, params] : searches) {
        PmcSymbolSearch search{.last = 1, .current = path};
        const i16 result = params.empty() ? RC_DATA : RC_OK;
        pmc.posted.clear();
        EXPECT_EQ(pmc_start_search_symbol(handle, task, object, "OFF", 0, nullptr, nullptr, 0, &search),
                  result);
        EXPECT_EQ(pmc_search_symbol_string(handle, object, "OFF", 0, nullptr, nullptr, 0, &search), result);
        std::vector<u32> sent;
        for (const auto& command : pmc.posted)
            sent.insert(sent.begin(), std::begin(command.command.params), std::end(command.command.params));
        EXPECT_EQ(sent, params);
    }
}

TEST(PmcMessageTitles, AreThoseOfThePathWhateverProgramIsSelected)
{
    test::Machine machine;
    simulator::Pmc& pmc = machine.controller.pmc();
    pmc.programs = {{0, 5}, {0, 8}};
    pmc.publish();
    const u16 handle = machine.handle();
    ASSERT_EQ(pmc_select_program_number(handle, 1), RC_OK);
    constexpr u32 MESSAGE_TEXTS = 9;               // their place among the status words
    pmc.object_status(1, MESSAGE_TEXTS) = 0x30000; // of the second program: has nothing to do with them
    pmc.answer(0xD3, answer_of(words({5, 6}) + "ALARMS"));
    char title[10] = {};
    machine.posted();
    machine.expect(pmc_rdmessagetitle(handle, sizeof title, title), "PMC D3(0, 0, -2147483648)");
    EXPECT_STREQ(title, "ALARMS");
}

TEST(PmcLadders, AreSearchedByTheNumbersOfTheirPrograms)
{
    test::Machine machine;
    simulator::Pmc& pmc = machine.controller.pmc();
    pmc.programs = {{0, 5}, {0, 8}};
    pmc.publish();
    const u16 handle = machine.handle();
    pmc.on(0xD0, [](const simulator::Pmc::Posted&) { return answer_of(words({0, 0, 1, 2, 3, 4, 5, 1})); });
    PmcMultiLadderSearch search{.text = "OFF AND OUT", .program = pmc_scope(0, 8)};
    u8 found = 0;
    EXPECT_EQ(pmc_search_multi_ladder(handle, 0, 4, &search, &found), RC_OK);
    EXPECT_EQ(pmc.posted.back().command.params[0], pmc_scope(0, 1));
    EXPECT_EQ(pmc.posted.back().input.size(), 28u + 12);
    EXPECT_EQ(search.program, pmc_scope(0, 5));
    EXPECT_EQ(found, 1);
    EXPECT_EQ(search.words[4], 5u);
    search = {.program = pmc_scope(0, 8)};
    EXPECT_EQ(pmc_search_multi_ladder(handle, 0, 4, &search, &found), RC_DATA);
    search.program = pmc_scope(0, 7);
    EXPECT_EQ(pmc_search_multi_ladder(handle, 0, 1, &search, &found), RC_NOT_AVAILABLE);
    EXPECT_EQ(pmc_search_multi_ladder(handle, 0, 1, &search, nullptr), RC_PMC_CODE_18);
}
