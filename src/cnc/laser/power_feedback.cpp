#include "cnc/laser/power_feedback.h"

#include <iterator>
#include <utility>

#include "cnc/laser/laser_unit.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"

namespace kalep
{

namespace
{

constexpr i16 PLACES = 10; // columns, and rows

// RC_NUMBER with the detail error `wrong` for the first place, and the next one for the last.
i16 check_places(HandleRecord& record, i16 first, i16 last, u16 wrong)
{
    if (first < 0 || first >= PLACES) return refuse(record, RC_NUMBER, wrong, 0);
    if (last < first || last >= PLACES) return refuse(record, RC_NUMBER, wrong + 1, 0);
    return RC_OK;
}

// ---- Reading -----------------------------------------------------------------------------------------

// By the bits of a selector.
constexpr LaserTable TABLES[] = {LaserTable::power_feedback1, LaserTable::power_feedback2,
                                 LaserTable::power_feedback3, LaserTable::power_feedback4};
using Addresses = CncAddress[std::size(TABLES)]; // 0: not selected

// RC_NO_OPTION when the unit lacks one that is selected.
i16 find_tables(HandleRecord& record, u16 selected, Addresses& tables)
{
    for (u32 i = 0; i < std::size(TABLES); ++i) {
        const bool wanted = selected >> i & 1;
        tables[i] = wanted ? laser_table(record, TABLES[i]) : 0;
        if (wanted && !tables[i]) return RC_NO_OPTION;
    }
    return RC_OK;
}

void read_entry(HandleRecord& record, const Addresses& tables, const LaserPpfbSelector& selector, u32 entry,
                LaserPpfbRecord& read)
{
    const auto& [word, columns, rows, cells] = tables;
    const i32 column = selector.first_column, column_count = selector.last_column - column + 1;
    const i32 row = selector.first_row, row_count = selector.last_row - row + 1;
    // Copies words from a table that has so many of them for each entry.
    const auto copy = [&](CncAddress table, u32 words, u32 first, u16* to, u32 count) {
        kread(record, table + sizeof(u16) * (words * entry + first), to, count);
    };
    if (word) copy(word, 1, 0, &read.word, 1);
    if (columns) copy(columns, PLACES, column, &read.columns[column], column_count);
    if (rows) copy(rows, PLACES, row, &read.rows[row], row_count);
    if (cells)
        for (i32 i = row; i <= selector.last_row; ++i)
            copy(cells, PLACES * PLACES, PLACES * i + column, &read.cells[i][column], column_count);
}

// ---- Writing -----------------------------------------------------------------------------------------

// How the controller gets an entry.
struct Block {
    LaserPpfbSelector selector;
    LaserPpfbRecord record;
};
constexpr RecordLayout BLOCK = "128*u16"_record;
static_assert(BLOCK.size == sizeof(Block));

// Ranges of tables that aren't selected may name places that don't exist.
Block block_of(const LaserPpfbSelector& selector, const LaserPpfbRecord& record)
{
    Block block{selector,
                {.word = record.word, .word2 = record.word2, .columns = {}, .rows = {}, .cells = {}}};
    const auto has_column = [&](i32 i) { return i >= selector.first_column && i <= selector.last_column; };
    const auto has_row = [&](i32 i) { return i >= selector.first_row && i <= selector.last_row; };
    for (i32 i = 0; i < PLACES; ++i) {
        if (has_column(i)) block.record.columns[i] = record.columns[i];
        if (has_row(i)) block.record.rows[i] = record.rows[i];
        for (i32 column = 0; column < PLACES; ++column)
            if (has_row(i) && has_column(column)) block.record.cells[i][column] = record.cells[i][column];
    }
    return block;
}

} // namespace

i16 check_ppfb_selector(HandleRecord& record, LaserPpfbSelector& selector, i16 count, u16 tested)
{
    constexpr u16 FUNCTIONS = 29000; // parameter
    if (i16 failed = check_laser_option(record)) return failed;
    if (selector.first < 0 || selector.first >= PPFB_ENTRIES) return refuse(record, RC_NUMBER, 1, 0);
    if (count < 1 || count > PPFB_ENTRIES - selector.first) return RC_LENGTH;
    if (i16 failed = check_laser_unit(record)) return failed;
    if (!param_bit(record, FUNCTIONS, 0)) return RC_CNC_CODE_9;

    const auto open_range = [](i16& first, i16& last) {
        if (first == -1) first = 0, last = PLACES - 1;
    };
    open_range(selector.first_column, selector.last_column);
    open_range(selector.first_row, selector.last_row);
    if (selector.tables & ~PPFB_ALL) return refuse(record, RC_NUMBER, 2, 0);
    if (tested & (PPFB_COLUMNS | PPFB_CELLS))
        if (i16 failed = check_places(record, selector.first_column, selector.last_column, 3)) return failed;
    if (tested & (PPFB_ROWS | PPFB_CELLS))
        if (i16 failed = check_places(record, selector.first_row, selector.last_row, 5)) return failed;
    return RC_OK;
}

i16 cnc_rdlppfbdt_impl(HandleRecord& record, LaserPpfbSelector* selector, i16* count,
                       LaserPpfbRecord* records)
{
    if (i16 failed = check_laser_option(record)) return failed;
    const i16 wanted = std::exchange(*count, i16{0});
    selector->tables &= PPFB_ALL;
    LaserPpfbSelector read = *selector;
    if (i16 failed = check_ppfb_selector(record, read, wanted, read.tables)) return failed;
    if (!read.tables) return refuse(record, RC_NUMBER, 2, 0);
    Addresses tables;
    if (i16 failed = find_tables(record, read.tables, tables)) return failed;
    for (i32 i = 0; i < wanted; ++i) read_entry(record, tables, read, read.first + i, records[i]);
    *count = wanted;
    return RC_OK;
}

i16 cnc_wrlppfbdt_impl(HandleRecord& record, const LaserPpfbSelector* selector, i16* count,
                       const LaserPpfbRecord* records)
{
    constexpr u32 AT_ONCE = 3;
    if (i16 failed = check_laser_option(record)) return failed;
    LaserPpfbSelector sent = *selector;
    if (i16 failed = check_ppfb_selector(record, sent, *count, sent.tables)) return *count = 0, failed;
    return in_pieces(count, {.of = AT_ONCE}, [&](u32 done, u32 n) {
        Block blocks[AT_ONCE];
        for (u32 i = 0; i < n; ++i) blocks[i] = block_of(sent, records[done + i]);
        return write_laser_records(record, {.command = 0x21C4, .arg1 = n, .arg2 = done}, BLOCK,
                                   std::as_bytes(std::span(blocks, n)));
    });
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdlppfbdt(u16 handle, LaserPpfbSelector* selector, i16* count,
                                          LaserPpfbRecord* records)
{
    return framed<cnc_rdlppfbdt_impl, Gate::capability>(handle, selector, count, records);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrlppfbdt(u16 handle, const LaserPpfbSelector* selector, i16* count,
                                          const LaserPpfbRecord* records)
{
    return framed<cnc_wrlppfbdt_impl, Gate::capability>(handle, selector, count, records);
}
