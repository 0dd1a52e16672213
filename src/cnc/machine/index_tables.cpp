#include <kalep/machine.h>

#include <utility>

#include "core/handle/frame.h"
#include "core/handle/path.h"
#include "core/link/ask.h"
#include "core/tables/service_tables.h"

using namespace kalep;

namespace
{

// ---- How a table lies in the kernel ------------------------------------------------------------------

enum Part { PARAMETERS, OFFSET, DATA, POSITIONS };

struct Entries {
    i32 count;
    u32 place; // in the table
};

struct Layout {
    Entries parts[4];
    u32 size;
};

constexpr Layout layout_with(i32 data)
{
    constexpr i32 COUNT = 16; // positions
    const u32 positions = 24 + data * sizeof(IndexDataRecord);
    return {{{1, 0}, {1, 20}, {data, 24}, {COUNT, positions}},
            positions + COUNT * u32{sizeof(IndexPosDataRecord)}};
}
constexpr Layout SMALL = layout_with(60), LARGE = layout_with(300);
static_assert(SMALL.size == 936 && LARGE.size == 3816);

const Layout& layout_of(HandleRecord& record)
{
    return path_block(record).index_table_large ? LARGE : SMALL;
}

// ---- Access ------------------------------------------------------------------------------------------

bool has_table(const HandleRecord& record, i16 table)
{
    return table >= 1 && table <= record.node_work_area->system.index_table_count;
}

template <typename Entry>
i16 read_entries(HandleRecord& record, Part part, i16 table, i16 start, i16* count, Entry* entries)
{
    const auto& [parts, size] = layout_of(record);
    const Entries& there = parts[part];
    const i16 wanted = std::exchange(*count, 0);
    if (!has_table(record, table)) return RC_ATTRIBUTE;
    if (start < 0 || start >= there.count) return RC_NUMBER;
    if (wanted < 1 || start + wanted > there.count) return RC_LENGTH;

    CncAddress tables;
    if (find_index_tables(record, tables) != 0) return RC_NOT_AVAILABLE;
    kread(record, tables + (table - 1) * size + there.place + start * sizeof(Entry), entries, wanted);
    *count = wanted;
    return RC_OK;
}

template <typename Entry>
i16 read_entry(HandleRecord& record, Part part, i16 table, Entry* entry)
{
    i16 count = 1;
    return read_entries(record, part, table, 0, &count, entry);
}

template <typename Entry>
i16 write_entry(HandleRecord& record, u16 command, Part part, i16 table, i16 select, i16 index,
                const Entry* entry)
{
    if (!has_table(record, table)) return RC_ATTRIBUTE;
    if (index < 0 || index >= layout_of(record).parts[part].count) return RC_NUMBER;
    const Reply reply =
        ask(record, {.command = command, .arg1 = table, .arg2 = select, .arg3 = index, .data = *entry});
    return reply == RC_OK ? i16{RC_OK} : refuse(record, reply, reply.detail);
}

} // namespace

// ---- Exported functions ------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_rdindexprm(u16 handle, i16 table, IndexPrmRecord* parameters)
{
    return framed<read_entry<IndexPrmRecord>, Gate::capability>(handle, PARAMETERS, table, parameters);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrindexprm(u16 handle, i16 table, i16 select,
                                           const IndexPrmRecord* parameters)
{
    return framed<write_entry<IndexPrmRecord>, Gate::capability>(handle, 0x21F5, PARAMETERS, table, select, 0,
                                                                 parameters);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdindexofs(u16 handle, i16 table, i32* offset)
{
    return framed<read_entry<i32>, Gate::capability>(handle, OFFSET, table, offset);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrindexofs(u16 handle, i16 table, const i32* offset)
{
    return framed<Gate::capability>(handle, {offset}, [&](HandleRecord& record) -> i16 {
        if (!has_table(record, table)) return RC_ATTRIBUTE;
        return ask(record, {.command = 0x21F7, .arg1 = table, .data = *offset});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdindexdata(u16 handle, i16 table, i16 start, i16* count,
                                            IndexDataRecord* data)
{
    return framed<read_entries<IndexDataRecord>, Gate::capability>(handle, DATA, table, start, count, data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrindexdata(u16 handle, i16 table, i16 select, i16 index,
                                            const IndexDataRecord* data)
{
    return framed<write_entry<IndexDataRecord>, Gate::capability>(handle, 0x21F6, DATA, table, select, index,
                                                                  data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdindexposdata(u16 handle, i16 table, i16 start, i16* count,
                                               IndexPosDataRecord* positions)
{
    return framed<read_entries<IndexPosDataRecord>, Gate::capability>(handle, POSITIONS, table, start, count,
                                                                      positions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrindexposdata(u16 handle, i16 table, i16 select, i16 index,
                                               const IndexPosDataRecord* position)
{
    return framed<write_entry<IndexPosDataRecord>, Gate::capability>(handle, 0x21F8, POSITIONS, table, select,
                                                                     index, position);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdindexinfo(u16 handle, i16 table, IndexInfoRecord* info)
{
    return framed<Gate::capability>(handle, {info}, [&](HandleRecord& record) -> i16 {
        if (!has_table(record, table)) return RC_ATTRIBUTE;
        CncAddress entries;
        if (find_index_information(record, entries) != 0) return RC_NOT_AVAILABLE;
        *info = kread<IndexInfoRecord>(record, entries + (table - 1) * sizeof *info);
        return RC_OK;
    });
}
