#include "cnc/servo/soc_tool_table.h"

#include "support/machine.h"

using namespace kalep;
using simulator::Answer;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

// Bytes that count up, behind a head.
Answer cells(std::vector<u8> head, u32 size, u32 count)
{
    head.resize(size);
    for (u32 i = 0; i < count; ++i) head.push_back(i + 1);
    return answer_of(head);
}

std::string hex(const void* bytes, u32 count)
{
    std::string text;
    for (u32 i = 0; i < count; ++i) {
        const u8 byte = static_cast<const u8*>(bytes)[i];
        text += "0123456789ABCDEF"[byte >> 4];
        text += "0123456789ABCDEF"[byte & 15];
    }
    return text;
}

struct Counts {
    i16 rows, columns;
};

} // namespace

TEST(SocToolTable, CutsWindowsToTheTableAndToARequest)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer_unknown(answer_of(std::vector<u8>(1984)));
    const auto attributes = std::make_unique<SocAttrCell[]>(2000);
    const auto data = std::make_unique<SocDataCell[]>(2000);
    i16 all_rows = 0, all_columns = 0;

    Counts n{10, 26};
    machine.expect(cnc_rdsoc_tlatrr(h, 60, &n.rows, 0, &n.columns, &all_rows, &all_columns, attributes.get()),
                   "2283(1560, 5, 26) 00*520");
    EXPECT_EQ(n.rows, 5);
    n = {65, 26};
    machine.expect(cnc_rdsoc_tlatrr(h, 0, &n.rows, 0, &n.columns, &all_rows, &all_columns, attributes.get()),
                   "2283(0, 19, 26) 00*1976");
    n = {32767, 32767};
    machine.expect(cnc_rdsoc_tldat(h, 1, &n.rows, 20, &n.columns, 0, data.get()), "2284(46, 41, 6) 00*1968");
    n = {65, 26};
    machine.expect(cnc_wrsoc_tldat(h, 0, &n.rows, 0, &n.columns, data.get()), "2285(0, 9, 26) 00*1872");
    EXPECT_EQ(n.rows, 9);
    n = {0, 3};
    machine.expect(cnc_rdsoc_tldat(h, 0, &n.rows, 0, &n.columns, 0, data.get()), "2284(0, 0, 3)");

    n = {100, 3};
    machine.expect(cnc_rdsoc_tldat2(h, 2, &n.rows, 3, &n.columns, data.get()), "22B5(131075, 79, 3)");
    n = {2, 100};
    machine.expect(cnc_rdsoc_tldat2(h, 0, &n.rows, 0, &n.columns, data.get()), "22B5(0, 2, 68)");
    n = {32767, 2};
    machine.expect(
        cnc_rdsoc_tlattr2(h, 32767, &n.rows, 0, &n.columns, &all_rows, &all_columns, attributes.get()),
        "22B4(2147418112, 243, 2)");
    n = {300, 2};
    const i8 types[] = {1, 1};
    machine.expect(cnc_wrsoc_tldat2(h, 0, &n.rows, 0, &n.columns, types, data.get()),
                   "22B6(0, 124, 2) 00*1984");
}

TEST(SocToolTable, RefusesWindowsOutsideOfIt)
{
    constexpr struct {
        i16 row, rows, column, columns, result;
        u16 detail;
        bool also2; // the controller's table has no such limit
    } cases[] = {
        {65, 1, 0, 1, RC_NUMBER, 1, false}, {0, 1, 26, 1, RC_NUMBER, 2, false},
        {-1, 1, 0, 1, RC_NUMBER, 1, true},  {0, 1, -1, 1, RC_NUMBER, 2, true},
        {0, -1, 0, 1, RC_LENGTH, 1, true},  {0, 1, 0, -1, RC_LENGTH, 2, true},
    };
    Machine machine;
    const u16 h = machine.handle();
    SocAttrCell attribute;
    SocDataCell data{};
    for (const auto& [row, rows, column, columns, result, detail, also2] : cases) {
        i16 all_rows = 0, all_columns = 0;
        Counts n{rows, columns};
        machine.expect(
            cnc_rdsoc_tlatrr(h, row, &n.rows, column, &n.columns, &all_rows, &all_columns, &attribute), "",
            result);
        EXPECT_EQ(machine.record().detail_error, detail);
        EXPECT_EQ(n.rows, rows);
        EXPECT_EQ(all_rows, 65);
        EXPECT_EQ(all_columns, 26);
        // Remote clients come without the export.
        SocToolWindow window{row, column, rows, columns};
        machine.expect(cnc_rdsoc_tldat_impl(machine.record(), window, &data), "", result);
        machine.expect(cnc_wrsoc_tldat_impl(machine.record(), window, &data), "", result);
        if (!also2) continue;
        machine.expect(cnc_rdsoc_tldat2(h, row, &n.rows, column, &n.columns, &data), "", result);
        EXPECT_EQ(machine.record().detail_error, detail);
        EXPECT_EQ(n.rows, 0);
        EXPECT_EQ(n.columns, 0);
    }
}

TEST(SocToolTable, MovesValuesInTheWidthsOfItsColumns)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x2284, cells({}, 0, 16));
    machine.controller.answer(0x2285, {});
    SocDataCell data[2];
    std::memset(data, 0xEE, sizeof data);
    Counts n{1, 2};
    EXPECT_EQ(cnc_rdsoc_tldat(h, 0, &n.rows, 1, &n.columns, 0, data), RC_OK);
    EXPECT_EQ(hex(data, sizeof data), "01EEEEEEEEEEEEEE090AEEEEEEEEEEEE");
    machine.posted();
    machine.expect(cnc_wrsoc_tldat(h, 0, &n.rows, 1, &n.columns, data), "2285(1, 1, 2) 1 0 2569 0",
                   "u32"_record);

    // The last two columns of the table, of rows that are three wide.
    SocDataCell rows[6] = {};
    for (int i = 0; i < 6; ++i) std::memset(&rows[i], i + 1, 1);
    n = {2, 3};
    machine.expect(cnc_wrsoc_tldat(h, 0, &n.rows, 24, &n.columns, rows), "2285(24, 2, 2) 1 0 2 0 4 0 5 0",
                   "u32"_record);
    n = {1, 2};

    machine.controller.answer(0x2284, refused(RC_REJECTED)); // cells are 0 then
    EXPECT_EQ(cnc_rdsoc_tldat(h, 0, &n.rows, 1, &n.columns, 0, data), RC_REJECTED);
    EXPECT_EQ(hex(data, sizeof data), "00EEEEEEEEEEEEEE0000EEEEEEEEEEEE");

    machine.controller.answer(0x2283, cells({}, 0, 8));
    SocAttrCell attributes[2];
    std::memset(attributes, 0xEE, sizeof attributes);
    i16 all_rows, all_columns;
    EXPECT_EQ(cnc_rdsoc_tlatrr(h, 0, &n.rows, 1, &n.columns, &all_rows, &all_columns, attributes), RC_OK);
    EXPECT_EQ(hex(attributes, sizeof attributes), "010203EE050607EE");
}

TEST(SocToolTable, OfTheControllerTellsItsColumnsAndSize)
{
    Machine machine;
    const u16 h = machine.handle();
    const std::vector<u8> head = {0, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0, 1, 2, 3, 4, 7};
    machine.controller.answer(0x22B5, cells(head, 80, 48));
    SocDataCell data[12];
    std::memset(data, 0xEE, sizeof data);
    Counts n{2, 6};
    EXPECT_EQ(cnc_rdsoc_tldat2(h, 0, &n.rows, 0, &n.columns, data), RC_OK);
    EXPECT_EQ(n.rows, 1);
    EXPECT_EQ(n.columns, 6);
    EXPECT_EQ(hex(data, 56), "01EEEEEEEEEEEEEE"
                             "09EEEEEEEEEEEEEE"
                             "1112EEEEEEEEEEEE"
                             "191A1B1CEEEEEEEE"
                             "2122232425262728"
                             "0000000000000000"
                             "EEEEEEEEEEEEEEEE");

    machine.controller.answer(0x22B6, answer_of<u16>({0, 0, 1, 2}));
    const i8 types[] = {0, 7, 3};
    std::memset(data, 1, sizeof data);
    n = {1, 3};
    machine.posted();
    machine.expect(cnc_wrsoc_tldat2(h, 0, &n.rows, 0, &n.columns, types, data),
                   "22B6(0, 1, 3) 1 0 0 0 16843009 0", "u32"_record);
    EXPECT_EQ(n.rows, 1);
    EXPECT_EQ(n.columns, 2);

    machine.controller.answer(0x22B4, cells({7, 0, 8, 0, 1, 0, 2, 0, 100, 0, 50, 0}, 40, 8));
    SocAttrCell attributes[3];
    std::memset(attributes, 0xEE, sizeof attributes);
    i16 all_rows = 0, all_columns = 0;
    n = {1, 3};
    EXPECT_EQ(cnc_rdsoc_tlattr2(h, 7, &n.rows, 8, &n.columns, &all_rows, &all_columns, attributes), RC_OK);
    EXPECT_EQ(n.columns, 2);
    EXPECT_EQ(all_rows, 100);
    EXPECT_EQ(all_columns, 50);
    EXPECT_EQ(hex(attributes, sizeof attributes), "010203EE050607EEEEEEEEEE");
}

TEST(SocToolTable, TakesNoMoreCellsThanItAskedFor)
{
    Machine machine;
    const u16 h = machine.handle();
    for (const auto& [rows, columns] : {Counts{3, 2}, Counts{2, 3}, Counts{-1, -1}}) {
        const u8 r = rows, c = columns, sign = rows >> 8;
        const std::vector<u8> head = {0, 0, 0, 0, r, sign, c, sign, 9, 0, 9, 0};
        machine.controller.answer(0x22B4, cells(head, 40, 100));
        machine.controller.answer(0x22B5, cells(head, 80, 100));
        Counts n{2, 2};
        SocDataCell data[4]{};
        EXPECT_EQ(cnc_rdsoc_tldat2(h, 0, &n.rows, 0, &n.columns, data), RC_LENGTH);
        EXPECT_EQ(data[0].word, 0);
        n = {2, 2};
        SocAttrCell attributes[4]{};
        i16 all_rows = 0, all_columns = 0;
        EXPECT_EQ(cnc_rdsoc_tlattr2(h, 0, &n.rows, 0, &n.columns, &all_rows, &all_columns, attributes),
                  RC_LENGTH);
        EXPECT_EQ(attributes[0].attribute, 0);
        EXPECT_EQ(n.rows, 0);
        EXPECT_EQ(all_rows, 0);
    }
}
