#include <kalep/pmc_texts.h>

#include <kalep/pmc.h>

#include <algorithm>
#include <functional>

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

struct PmcSymbols : test::PmcMachine {
    char symbol[10] = {}, comment[10] = {};
};

struct PmcSymbolTables : test::SecondPmcProgram {
};

} // namespace

TEST_F(PmcSymbols, AreReadForAnAddress)
{
    const PmcAddress x8 = pmc_address(0, 1, 8, 4);
    pmc.answer(0x2E, answer_of(Bytes() + "OFF" + "EMERGENCY STOP"));
    machine.expect(pmc_get_symcmt_bit(h, x8, symbol, 0, comment, 5), "PMC 2E(0, " + std::to_string(x8) + ")");
    EXPECT_STREQ(symbol, "OFF");
    EXPECT_STREQ(comment, "EMER");
    symbol[0] = '-';
    EXPECT_EQ(pmc_get_symcmt_byte(h, x8, symbol, -1, nullptr, 0), RC_OK);
    EXPECT_EQ(symbol[0], '-');
    EXPECT_EQ(pmc_get_symcmt_bit(h, pmc_address(5, 1, 8), symbol, 0, comment, 5), RC_NOT_AVAILABLE);

    pmc.answer(0xCD, answer_of(Bytes() + "OFF" + "STOP"));
    const PmcSymbolCommentQuery query{.path = 0,
                                      .program = 3,
                                      .value1 = -2,
                                      .value2 = 7,
                                      .value3 = 8,
                                      .value4 = 9,
                                      .value5 = 10,
                                      .value6 = 11};
    machine.posted();
    machine.expect(pmc_get_symbol_comment2(h, &query, 10, 0, symbol, comment),
                   "PMC CD(196608, -2, 7, 8) 9 10 11", "3*u32"_record);
    EXPECT_STREQ(comment, "EMER");
    machine.expect(pmc_get_symbol_comment(h, &query, 10, 10, symbol, comment), "PMC CD(0, -2, 7, 8) 9 10 11",
                   "3*u32"_record);
    machine.expect(pmc_get_symbol_comment(h, &query, -1, 10, symbol, comment), "", RC_LENGTH);
}

TEST_F(PmcSymbols, AreEntriesOfATable)
{
    const u32 editor = request(5);
    char third[10];
    struct {
        PmcSymcmtEntry entry;
        char* others[1];
    } read{{.comment_count = 2, .symbol = symbol, .comments = {comment}}, {third}};
    pmc.answer(0x35, answer_of(words({5, 1}) + "OFF" + "STOP" + "HALT"));
    machine.expect(pmc_read_symcmt_entry(h, 0, 3, &read.entry), "PMC 35(0, 0, 3)");
    EXPECT_EQ(read.entry.kind, 1);
    EXPECT_STREQ(third, "HALT");

    pmc.answer(0x36, {});
    read.entry.comments[0] = nullptr;
    machine.expect(pmc_write_symcmt_entry(h, editor, 3, &read.entry, 1),
                   "PMC 36(0, 100, 3, 8465) 05 00 00 00 4F 46 46 00 48 41 4C 54 00");
    read.entry.kind = 2;
    machine.expect(pmc_write_symcmt_entry(h, editor, 3, &read.entry, 1), "", RC_DATA);
    machine.expect(pmc_write_symcmt_entry(h, 0, 3, &read.entry, 1), "", RC_PMC_CODE_19);

    pmc.answer(0x37, answer_of<u32>({7, 0x101}));
    u32 position;
    u8 found;
    machine.expect(pmc_search_symcmt_entry_position(h, editor, 4, -1, &position, &found),
                   "PMC 37(0, 100, 4, -1)");
    EXPECT_EQ(found, 1);
    pmc.answer(0x38, {});
    machine.expect(pmc_delete_symcmt_entry(h, editor, 3), "PMC 38(0, 100, 3)");
    machine.expect(pmc_delete_symcmt_entry(h, editor, -1), "", RC_NUMBER); // would delete all
    machine.expect(pmc_delete_all_symcmt_data(h, editor), "PMC 38(0, 100, -1)");
    u32 size1, size2;
    pmc.answer(0x30, answer_of<u32>({7})); // the second one is missing
    EXPECT_EQ(pmc_get_symcmt_data_size(h, 0, &size1, &size2), RC_SYSTEM);
}

TEST_F(PmcSymbols, WithAScopeTravelInSeveralMessages)
{
    const u32 editor = request(5);
    std::string texts[3] = {std::string(200, 'A'), std::string(200, 'B'), std::string(200, 'C')};
    struct {
        PmcScopedSymcmt symcmt;
        char* others[3];
    } all{{{1, 2, 3}, 4, 5, 0, symbol, {texts[0].data()}}, {nullptr, texts[1].data(), texts[2].data()}};
    std::strcpy(symbol, "OFF");
    std::vector<u32> flags;
    std::vector<u32> first;
    pmc.on(0x8F, [&](const simulator::Pmc::Posted& posted) {
        u32 header[5];
        std::memcpy(header, posted.input.data(), sizeof header);
        first.assign(header, header + 4);
        flags.push_back(header[4]);
        return Answer{};
    });
    EXPECT_EQ(pmc_write_scoped_symcmt(h, editor, 1, 2, &all.symcmt, 1), RC_OK);
    EXPECT_EQ(flags, (std::vector<u32>{0x5110, 0x8020}));
    EXPECT_EQ(first, (std::vector<u32>{1, 2, 3, 5}));
    std::string too_long(456, 'A');
    all.others[1] = too_long.data();
    EXPECT_EQ(pmc_write_scoped_symcmt(h, editor, 1, 2, &all.symcmt, 1), RC_SYSTEM);
    EXPECT_EQ(flags.size(), 2u);

    // The second answer has what the first had no room for.
    pmc.on(0x8E, [&](const simulator::Pmc::Posted& posted) {
        const bool first = posted.input == std::vector(4, std::byte{0xFF});
        const u32 included = first ? 0x1100 : 0x4000;
        const Bytes head = words({7, 8, 9, included, 0x5100, 6});
        return answer_of(first ? head + "OFF" + "ONE" : head + "THREE");
    });
    char three[10];
    all.symcmt.comments[0] = comment;
    all.others[1] = three;
    all.others[2] = nullptr;
    EXPECT_EQ(pmc_read_scoped_symcmt(h, 0, 1, 2, &all.symcmt), RC_OK);
    EXPECT_STREQ(comment, "ONE");
    EXPECT_STREQ(three, "THREE");
    EXPECT_EQ(all.symcmt.byte, 6);
    pmc.answer(0x8E, answer_of(words({7, 8, 9, 0, 0x5100, 6}))); // more that never comes
    EXPECT_EQ(pmc_read_scoped_symcmt(h, 0, 1, 2, &all.symcmt), RC_NOT_READY);
    pmc.answer(0x8E, answer_of(words({7, 8, 9, 0, 0x5100})));
    EXPECT_EQ(pmc_read_scoped_symcmt(h, 0, 1, 2, &all.symcmt), RC_SYSTEM);

    machine.posted();
    pmc.answer(0xD1, answer_of(words({7, 8, 9, 0x1100, 0x1100, 6}) + "OFF" + "STOP"));
    machine.expect(pmc_read_scoped_symcmt_ext(h, editor, 1, 2, 3, &all.symcmt), "PMC D1(0, 100, 1, 2) -1 3",
                   "2*i32"_record);
    EXPECT_STREQ(symbol, "OFF");
    EXPECT_STREQ(comment, "STOP");
    EXPECT_STREQ(three, "");
    pmc.answer(0x90, {});
    machine.expect(pmc_delete_scoped_symcmt(h, editor, 1, 2), "PMC 90(0, 100, 1, 2)");
    machine.expect(pmc_delete_scoped_symcmt(h, 0, 1, 2), "", RC_PMC_CODE_19);
}

TEST_F(PmcSymbols, WithAScopeAreFoundAndChanged)
{
    const u32 editor = request(5);
    const PmcAddress x8 = pmc_address(0, 1, 8, 4);
    u32 value1 = 1, value2 = 2;
    pmc.answer(0x8B, answer_of(words({7, 8}) + "OFF" + "EMERGENCY STOP"));
    machine.expect(
        pmc_get_scoped_symcmt(h, editor, &value1, x8, &value2, 3, symbol, sizeof symbol, comment, 5, 9),
        "PMC 8B(0, 100, " + std::to_string(x8) + ", 9) 2 1 2 3", "4*u32"_record);
    EXPECT_EQ(std::pair(value1, value2), std::pair(7u, 8u));
    EXPECT_STREQ(symbol, "OFF");
    EXPECT_STREQ(comment, "EMER");
    machine.expect(pmc_get_scoped_symcmt(h, 0, nullptr, x8, &value2, 3, symbol, 0, comment, 0, 9), "",
                   RC_ATTRIBUTE);

    u32 position = 6;
    u8 found = 0;
    for (const u16 code : {0x8C, 0x8D}) pmc.answer(code, answer_of<u32>({10, 0x101}));
    machine.expect(pmc_search_scoped_symcmt_by_symbol(h, 0, 1, 2, "OFF", 3, &position, &found),
                   "PMC 8D(0, 0, 6) 1 2 3 79 70 70 0", "3*u32 4*u8"_record);
    EXPECT_EQ(position, 10u);
    EXPECT_EQ(found, 1);
    machine.expect(pmc_search_scoped_symcmt_by_address(h, 0, 1, 2, 3, 4, 5, &position, &found),
                   "PMC 8C(0, 0, 3) 1 2 4 5", "4*u32"_record);

    // The entry moves with each message, and the next one follows it.
    std::string texts[2] = {std::string(300, 'A'), std::string(300, 'B')};
    struct {
        PmcScopedSymcmt symcmt;
        char* others[1];
    } all{{{1, 2, 3}, 2, 5, 0, nullptr, {texts[0].data()}}, {texts[1].data()}};
    std::vector<u32> positions;
    pmc.on(0x99, [&](const simulator::Pmc::Posted& posted) {
        positions.push_back(posted.command.params[3]);
        return answer_of<u32>({posted.command.params[3] + 5});
    });
    EXPECT_EQ(pmc_change_scoped_symcmt(h, editor, 4, &position, &all.symcmt), RC_OK);
    EXPECT_EQ(positions, (std::vector<u32>{10, 15}));
    EXPECT_EQ(position, 20u);
}

TEST_F(PmcSymbols, AreListedFromAKeyOn)
{
    // Three entries in each answer, counted down.
    pmc.on(0x85, [](const simulator::Pmc::Posted& posted) {
        u32 key[4];
        std::memcpy(key, posted.input.data(), sizeof key);
        const u32 first = key[0] == 1 ? key[3] : 42;
        Bytes answer;
        for (u32 i = 0; i < std::min(3u, posted.command.params[2]); ++i) {
            const Bytes item = words({first - i, 0, 0, 0}) + "SYMBOL" + "";
            answer.insert(answer.end(), item.begin(), item.end());
        }
        return answer_of(answer);
    });
    char symbols[5][4];
    PmcSymcmtItem items[5];
    for (u32 i = 0; i < 5; ++i) items[i] = {.symbol = symbols[i]};
    PmcSearchKey key{2, {1, 2}, static_cast<u32>(reinterpret_cast<std::uintptr_t>("KEY"))};
    const PmcTextKey text{"TEXT", {3, 4}};
    const PmcMultipleRequest request{&key, {5, 6, 7, 1}, &text};
    PmcMultipleSymcmts found{5, 4, 16, 8, items};
    EXPECT_EQ(pmc_get_multiple_symcmts(h, 0, &request, &found), RC_OK);
    EXPECT_EQ(found.count, 5u);
    EXPECT_EQ(items[4].words[0], 38u);
    EXPECT_STREQ(symbols[4], "SYM");
    EXPECT_EQ(key.position, 37u);
    ASSERT_EQ(pmc.posted.size(), 2u);
    EXPECT_EQ(pmc.posted[0].input.size(), 48u + 5 + 4);
    EXPECT_EQ(pmc.posted[1].command.params[2], 2u);
    found = {5, 300, 100, 8, items};
    EXPECT_EQ(pmc_get_multiple_symcmts(h, 0, &request, &found), RC_LENGTH);

    // Those of an address: the pairs for the address and its first bits, then the rest.
    pmc.on(0x86, [](const simulator::Pmc::Posted& posted) {
        i32 next;
        std::memcpy(&next, posted.input.data() + 12, sizeof next);
        Bytes answer = words({1, 10, 11, 12, 13, 14, 15, 16, 17, 2, 3});
        for (i32 i = next; i < (next < 0 ? 3 : 8); ++i) answer = answer + "S" + std::to_string(i);
        return answer_of(answer);
    });
    char comments[8][4];
    PmcAssocSymcmts all{.symbol = symbol};
    for (u32 i = 0; i < 8; ++i) all.bit_comments[i] = comments[i];
    EXPECT_EQ(pmc_get_all_associated_symcmts(h, 0, 1, 2, nullptr, &all), RC_OK);
    EXPECT_EQ(all.bits[7], 17u);
    EXPECT_EQ(all.tail[1], 3u);
    EXPECT_STREQ(comments[7], "7");
    pmc.answer(0x86, answer_of(words({1, 10, 11, 12, 13, 14, 15, 16, 17, 2, 3})));
    EXPECT_EQ(pmc_get_all_associated_symcmts(h, 0, 1, 2, nullptr, &all), RC_NOT_READY);
}

TEST_F(PmcSymbolTables, BelongToTheSelectedProgram)
{
    const u32 object = request(1);
    u32 values[2];
    const struct {
        std::function<i16()> call;
        const char* command;
        std::vector<u32> answer;
    } rows[] = {
        {[&] { return pmc_get_symcmt_entry_count(h, object, values); }, "PMC 2F(65537, 100)", {8}},
        {[&] { return pmc_get_symcmt_entry_count(h, 0, values); }, "PMC 2F(65537)", {8}},
        {[&] { return pmc_get_symcmt_data_size(h, object, values, values + 1); },
         "PMC 30(65537, 100)",
         {8, 9}},
        {[&] { return pmc_get_symcmt_remain_memory(h, object, values); }, "PMC 31(65537, 100)", {8}},
        {[&] { return pmc_get_symcmt_maximum_size(h, values, values + 1); }, "PMC 32(65537)", {8, 9}},
        {[&] { return pmc_get_available_comment_set(h, object, values); }, "PMC 33(65537, 100)", {8}},
        {[&] { return pmc_search_comment_set(h, object, 5, 6, values); }, "PMC 34(65537, 100, 5, 6)", {8}},
        {[&] { return pmc_get_current_comment(h, object, values); }, "PMC 9F(65537, 100)", {8}},
        {[&] { return pmc_get_symbol_object_version(h, object, values); }, "PMC 8A(65537, 100)", {8}},
        {[&] { return pmc_search_symcmt_entry_by_symbol(h, object, "OFF", values); },
         "PMC 39(65537, 100, 1) OFF 00",
         {8}},
    };
    for (const auto& [call, command, answer] : rows) {
        pmc.answer_unknown(answer_of(answer));
        values[0] = values[1] = 0;
        machine.expect(call(), command);
        EXPECT_EQ(values[0], 8u) << command;
        EXPECT_EQ(values[1], answer.size() == 2 ? 9u : 0u) << command;
    }

    // The symbols of an address and its bits: each has the same room, and may be left out.
    const PmcAddress r5 = pmc_address(1, 5, 5);
    Bytes texts = Bytes() + "WHOLE";
    for (const char* bit : {"ZERO", "ONE", "TWO", "THREE", "FOUR", "FIVE", "SIX", "SEVEN"})
        texts = texts + bit;
    pmc.answer(0x3A, answer_of(texts));
    char room[9][4];
    char* symbols[9];
    std::copy(std::begin(room), std::end(room), symbols);
    symbols[1] = nullptr;
    machine.expect(pmc_get_all_associated_symbols(h, r5, symbols, 4),
                   "PMC 3A(65537, " + std::to_string(r5) + ")");
    EXPECT_STREQ(room[0], "WHO");
    EXPECT_STREQ(room[2], "ONE");
    EXPECT_STREQ(room[8], "SEV");
}
