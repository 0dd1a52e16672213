#include "cnc/servo/soc_tool_table.h"

#include <algorithm>
#include <cstring>

#include "core/handle/frame.h"
#include "core/link/ask.h"

namespace kalep
{

i16 cut_soc_window(HandleRecord& record, const SocLimits& limits, SocToolWindow& window)
{
    if (window.row_start < 0 || window.row_start >= limits.rows) return refuse(record, RC_NUMBER, 1);
    if (window.column_start < 0 || window.column_start >= limits.columns) return refuse(record, RC_NUMBER, 2);
    if (window.row_count < 0) return refuse(record, RC_LENGTH, 1);
    if (window.column_count < 0) return refuse(record, RC_LENGTH, 2);

    i32 rows = std::min<i32>(window.row_count, limits.rows - window.row_start);
    const i32 columns =
        std::min<i32>({window.column_count, limits.columns - window.column_start, limits.wide});
    if (rows * columns > limits.cells) rows = limits.cells / columns;
    window.row_count = static_cast<i16>(rows);
    window.column_count = static_cast<i16>(columns);
    return RC_OK;
}

namespace
{

// A value goes into cells that are 0, or leaves the rest of the caller's as it is.
void copy_value(i8 type, const SocDataCell& from, SocDataCell& to)
{
    constexpr u8 WIDTHS[] = {1, 1, 2, 4, 8};
    if (type < 0 || type >= static_cast<i32>(std::size(WIDTHS)))
        to = {};
    else
        std::memcpy(&to, &from, WIDTHS[type]);
}

// A cell of a cut window among those of the caller, whose rows are as wide as he said.
const SocDataCell& cell_of(const SocDataCell* cells, i16 width, const SocToolWindow& cut, u32 cell)
{
    return cells[cell / cut.column_count * width + cell % cut.column_count];
}

// ---- The table that the library knows -----------------------------------------------------------------

i8 column_type(const SocToolWindow& window, u32 cell)
{
    return window.column_start + cell % window.column_count < 2 ? 0 : 2;
}

Question cells_question(u16 command, const SocToolWindow& window)
{
    return {.command = command,
            .arg1 = window.row_start * SOC_COLUMNS + window.column_start,
            .arg2 = window.row_count,
            .arg3 = window.column_count,
            .type = DATA_BYTES};
}

} // namespace

// Callers get the cells of a refusal, too: as zeros.

i16 cnc_rdsoc_tlatrr_impl(HandleRecord& record, SocToolWindow& window, SocAttrCell* cells)
{
    if (i16 refused = cut_soc_window(record, SOC_ATTRIBUTES, window)) return refused;
    const u32 count = cell_count(window);
    SocAttrCell answer[SOC_ATTRIBUTES.cells]{};
    Question question = cells_question(0x2283, window);
    question.length = static_cast<i16>(count * sizeof(SocAttrCell));
    const i16 result = ask(record, question, std::span(answer, count));
    for (u32 i = 0; i < count; ++i) {
        cells[i].attribute = answer[i].attribute;
        cells[i].type = answer[i].type;
    }
    return result;
}

i16 cnc_rdsoc_tldat_impl(HandleRecord& record, SocToolWindow& window, SocDataCell* cells)
{
    if (i16 refused = cut_soc_window(record, SOC_DATA, window)) return refused;
    const u32 count = cell_count(window);
    SocDataCell answer[SOC_DATA.cells]{};
    Question question = cells_question(0x2284, window);
    question.length = static_cast<i16>(count * sizeof(SocDataCell));
    const i16 result = ask(record, question, std::span(answer, count));
    for (u32 i = 0; i < count; ++i) copy_value(column_type(window, i), answer[i], cells[i]);
    return result;
}

i16 cnc_wrsoc_tldat_impl(HandleRecord& record, SocToolWindow& window, const SocDataCell* cells)
{
    const i16 width = window.column_count;
    if (i16 refused = cut_soc_window(record, SOC_DATA, window)) return refused;
    const u32 count = cell_count(window);
    SocDataCell sent[SOC_DATA.cells]{};
    for (u32 i = 0; i < count; ++i)
        copy_value(column_type(window, i), cell_of(cells, width, window, i), sent[i]);
    Question question = cells_question(0x2285, window);
    question.data = std::span(sent, count);
    return ask(record, question);
}

// ---- The controller's table ---------------------------------------------------------------------------

namespace
{

struct Attributes {
    SocToolWindow window;
    u8 reserved[28];
    SocAttrCell cells[SOC_ATTRIBUTES2.cells];
};
struct Data {
    i16 row_start, column_start, row_count, column_count;
    u8 reserved[4];
    i8 column_types[SOC_READ_DATA2.wide];
    SocDataCell cells[SOC_READ_DATA2.cells];
};
static_assert(sizeof(Attributes) == 1984 && sizeof(Data) == 1984);

Question window_question(u16 command, const SocToolWindow& window)
{
    return {.command = command,
            .arg1 = window.row_start << 16 | window.column_start,
            .arg2 = window.row_count,
            .arg3 = window.column_count,
            .type = DATA_BYTES};
}

// Whether the caller has room for what is answered.
bool has_room(const SocToolWindow& asked, i16 row_count, i16 column_count)
{
    return row_count >= 0 && row_count <= asked.row_count && column_count >= 0 &&
           column_count <= asked.column_count;
}

} // namespace

i16 cnc_rdsoc_tlattr2_impl(HandleRecord& record, SocToolWindow& window, SocAttrCell* cells)
{
    if (i16 refused = cut_soc_window(record, SOC_ATTRIBUTES2, window)) return refused;
    Attributes answer;
    if (i16 failed = ask(record, window_question(0x22B4, window), answer)) return failed;
    if (!has_room(window, answer.window.row_count, answer.window.column_count)) return RC_LENGTH;
    window = answer.window;
    for (u32 i = 0; i < cell_count(window); ++i) {
        cells[i].attribute = answer.cells[i].attribute;
        cells[i].type = answer.cells[i].type;
    }
    return RC_OK;
}

i16 cnc_rdsoc_tldat2_impl(HandleRecord& record, SocToolWindow& window, SocDataCell* cells)
{
    if (i16 refused = cut_soc_window(record, SOC_READ_DATA2, window)) return refused;
    Data answer;
    if (i16 failed = ask(record, window_question(0x22B5, window), answer)) return failed;
    if (!has_room(window, answer.row_count, answer.column_count)) return RC_LENGTH;
    window.row_count = answer.row_count;
    window.column_count = answer.column_count;
    for (u32 i = 0; i < cell_count(window); ++i)
        copy_value(answer.column_types[i % window.column_count], answer.cells[i], cells[i]);
    return RC_OK;
}

i16 cnc_wrsoc_tldat2_impl(HandleRecord& record, SocToolWindow& window, const i8* column_types,
                          const SocDataCell* cells)
{
    const i16 width = window.column_count;
    if (i16 refused = cut_soc_window(record, SOC_WRITE_DATA2, window)) return refused;
    const u32 count = cell_count(window);
    SocDataCell sent[SOC_WRITE_DATA2.cells]{};
    for (u32 i = 0; i < count; ++i)
        copy_value(column_types[i % window.column_count], cell_of(cells, width, window, i), sent[i]);
    Question question = window_question(0x22B6, window);
    question.data = std::span(sent, count);
    SocToolWindow taken;
    if (i16 failed = ask(record, question, taken)) return failed;
    window.row_count = taken.row_count;
    window.column_count = taken.column_count;
    return RC_OK;
}

namespace
{

void copy_counts(const SocToolWindow& window, i16* rows, i16* columns)
{
    *rows = window.row_count;
    *columns = window.column_count;
}

} // namespace

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

// The caller gets the counts that the body has cut, also with a failure.

KALEP_EXPORT i16 KALEP_CALL cnc_rdsoc_tlatrr(u16 handle, i16 row, i16* rows, i16 column, i16* columns,
                                             i16* all_rows, i16* all_columns, SocAttrCell* cells)
{
    const auto body = [&](HandleRecord& record) {
        *all_rows = SOC_ROWS;
        *all_columns = SOC_COLUMNS;
        SocToolWindow window{row, column, *rows, *columns};
        const i16 result = cnc_rdsoc_tlatrr_impl(record, window, cells);
        copy_counts(window, rows, columns);
        return result;
    };
    return framed<Gate::capability>(handle, {rows, columns, all_rows, all_columns, cells}, body);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsoc_tldat(u16 handle, i16 row, i16* rows, i16 column, i16* columns, u32,
                                            SocDataCell* cells)
{
    return framed<Gate::capability>(handle, {rows, columns, cells}, [&](HandleRecord& record) {
        SocToolWindow window{row, column, *rows, *columns};
        const i16 result = cnc_rdsoc_tldat_impl(record, window, cells);
        copy_counts(window, rows, columns);
        return result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrsoc_tldat(u16 handle, i16 row, i16* rows, i16 column, i16* columns,
                                            const SocDataCell* cells)
{
    return framed<Gate::capability>(handle, {rows, columns, cells}, [&](HandleRecord& record) {
        SocToolWindow window{row, column, *rows, *columns};
        const i16 result = cnc_wrsoc_tldat_impl(record, window, cells);
        copy_counts(window, rows, columns);
        return result;
    });
}

// Only a success has counts.

KALEP_EXPORT i16 KALEP_CALL cnc_rdsoc_tlattr2(u16 handle, i16 row, i16* rows, i16 column, i16* columns,
                                              i16* all_rows, i16* all_columns, SocAttrCell* cells)
{
    const auto body = [&](HandleRecord& record) {
        SocToolWindow window{row, column, *rows, *columns};
        *rows = *columns = 0;
        const i16 result = cnc_rdsoc_tlattr2_impl(record, window, cells);
        if (result != RC_OK) return result;
        *all_rows = window.row_max;
        *all_columns = window.column_max;
        copy_counts(window, rows, columns);
        return result;
    };
    return framed<Gate::capability>(handle, {rows, columns, all_rows, all_columns, cells}, body);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdsoc_tldat2(u16 handle, i16 row, i16* rows, i16 column, i16* columns,
                                             SocDataCell* cells)
{
    return framed<Gate::capability>(handle, {rows, columns, cells}, [&](HandleRecord& record) {
        SocToolWindow window{row, column, *rows, *columns};
        *rows = *columns = 0;
        const i16 result = cnc_rdsoc_tldat2_impl(record, window, cells);
        if (result == RC_OK) copy_counts(window, rows, columns);
        return result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrsoc_tldat2(u16 handle, i16 row, i16* rows, i16 column, i16* columns,
                                             const i8* column_types, const SocDataCell* cells)
{
    return framed<Gate::capability>(handle, {rows, columns, column_types, cells}, [&](HandleRecord& record) {
        SocToolWindow window{row, column, *rows, *columns};
        *rows = *columns = 0;
        const i16 result = cnc_wrsoc_tldat2_impl(record, window, column_types, cells);
        if (result == RC_OK) copy_counts(window, rows, columns);
        return result;
    });
}
