#include "core/tables/service_tables.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "core/tables/consistent.h"
#include "core/tables/layout.h"
#include "core/tables/node_tables.h"

namespace kalep
{

namespace
{

// Copies fields of a row that the kernel does not change meanwhile.
i32 copy_row(HandleRecord& record, Table table, u32 row, std::span<const LayoutItem> fields,
             std::span<std::byte> data)
{
    const CncAddress address = kernel_symbol_address(record, table.symbol);
    if (!address) return TABLE_ABSENT;
    copy_by_layout(record, fields, address + row * table.row, table.row, data);
    return 0;
}

} // namespace

// ---- Numbers and states ------------------------------------------------------------------------------

i32 read_volcomp_value(HandleRecord& record, u32 path, u32 index, u32 mode, u32& value)
{
    constexpr u32 VALUES = 5;
    if (index >= VALUES) return INDEX_OUT_OF_RANGE;
    if (mode > 1) return TABLE_ABSENT;
    return mode == 0 ? read_row(record, {.symbol = 19, .row = 4}, index, 0, value)
                     : read_row(record, {.symbol = 281, .row = 4}, VALUES * path + index, 0, value);
}

i32 read_tool_free_min_num(HandleRecord& record, u32 row, u32 kind, u16 (&numbers)[8])
{
    return kind == 0 ? read_row(record, {.symbol = 190}, 0, 0, numbers)
                     : read_row(record, {.symbol = 210, .row = 16}, row, 0, numbers);
}

i32 read_hdck_nochange_info(HandleRecord& record, i32 index, u32 count, std::span<i32> words)
{
    const CncAddress address = kernel_symbol_address(record, 189);
    if (!address) return TABLE_ABSENT;
    if (index != -1 && (index < 1 || static_cast<u32>(index) > count)) return NOT_FOUND;
    const u32 first = index == -1 ? 0 : index - 1, wanted = index == -1 ? count : 1;
    kread(record, address + 4 + 4 * first, words.data(), std::min<std::size_t>(wanted, words.size()));
    return 0;
}

i32 read_learning_transfer_entry(HandleRecord& record, u16 kind, u32 number, LearningTransferEntry& entry)
{
    const u32 row = kind == 2 ? number + 1 : kind == 1;
    return read_row(record, {.symbol = 146, .row = 8}, row, 0, entry);
}

// ---- Key history -------------------------------------------------------------------------------------

namespace
{
constexpr u16 KEY_HISTORY = 147;
}

i32 read_key_history_ring(HandleRecord& record, KeyHistoryRing& ring)
{
    constexpr u32 SIZE = 256;
    const CncAddress address = kernel_symbol_address(record, KEY_HISTORY);
    if (!address) return TABLE_ABSENT;
    ring = {address + 4, SIZE, kread<u16>(record, address), kread<u16>(record, address + 2)};
    return 0;
}

void key_history_put_byte(CncAddress address, u8 key)
{
    kwrite(address, &key, 1);
}

void key_history_set_index(HandleRecord& record, u16 next)
{
    if (const CncAddress address = kernel_symbol_address(record, KEY_HISTORY)) kwrite(address + 2, &next, 1);
}

// ---- Machine manager and state recording -------------------------------------------------------------

i32 read_kmm_data(HandleRecord& record, u32 kind, std::span<std::byte, 376> data)
{
    constexpr Table MACHINE_MANAGER{.symbol = 97, .row = 380}; // the alarm, then the record
    static constexpr LayoutItem ALWAYS[] = {moved<u32>(368, 372, 2)};
    static constexpr LayoutItem PAIR[] = {moved<u32>(0, 4, 2)};
    static constexpr LayoutItem MESSAGES[] = {moved<u32>(8, 12, 40), moved<u16>(168, 172, 40)};
    static constexpr LayoutItem KEYS[] = {moved<u8>(248, 252, 40), moved<u16>(288, 292, 40)};
    constexpr std::span<const LayoutItem> BY_KIND[] = {PAIR, PAIR, MESSAGES, KEYS};
    if (i32 absent = copy_row(record, MACHINE_MANAGER, 0, ALWAYS, data)) return absent;
    return kind < std::size(BY_KIND) ? copy_row(record, MACHINE_MANAGER, 0, BY_KIND[kind], data) : 0;
}

i32 read_msr_monitor_unit(HandleRecord& record, i32 unit, MsrMonitorUnit& data)
{
    struct Row {
        u32 unused;
        u8 byte;
        u32 words[2];
        decltype(MsrMonitorUnit::items) items;
        u16 values[16];
    };
    constexpr Table UNITS{.symbol = 235, .row = 172};
    u8 counts;
    if (i32 absent = read_msr_monitor_counts(record, counts)) return absent;
    if (unit < 0 || unit >= (counts & 0x0F)) return BAD_ARGUMENT;
    Row row;
    if (i32 absent = read_row(record, UNITS, unit, 0, row)) return absent;
    data.byte = row.byte;
    std::ranges::copy(row.words, data.words);
    std::ranges::copy(row.items, data.items);
    std::ranges::copy(row.values, data.values);
    return 0;
}

i32 read_msr_monitor_pmcinfo(HandleRecord& record, i32 block, MsrMonitorPmcInfo& info)
{
    struct Row {
        u32 unused;
        struct {
            u8 bytes[3], unused;
            u32 address;
        } items[2];
        u16 values[2][32];
    };
    constexpr Table BLOCKS{.symbol = 303, .row = 144};
    u8 counts;
    if (i32 absent = read_msr_monitor_counts(record, counts)) return absent;
    if (block < 0 || block >= counts >> 4) return BAD_ARGUMENT;
    Row row;
    if (i32 absent = read_row(record, BLOCKS, block, 0, row)) return absent;
    for (int i = 0; i < 2; ++i) {
        std::ranges::copy(row.items[i].bytes, info.items[i].bytes);
        info.items[i].address = row.items[i].address;
        std::ranges::transform(row.values[i], info.values[i], [](u16 value) { return value & 0xFF; });
    }
    return 0;
}

// ---- Positions and coordinates -----------------------------------------------------------------------

i32 read_twp_feature_coord(HandleRecord& record, u32 path, u32 kind, TwpFeature& feature)
{
    struct Row {
        u32 values[2][3];
        u16 words[3][3];
        i8 state; // above 0: there are coordinates
        u8 busy;
    };
    constexpr Table FEATURES{.symbol = 243, .row = 44};
    static_assert(sizeof(Row) == FEATURES.row);
    if (kind > 1) return BAD_ARGUMENT;
    const CncAddress address = kernel_symbol_address(record, FEATURES.symbol);
    if (!address) return TABLE_ABSENT;
    const CncAddress place = address + path * FEATURES.row;
    Row row;
    if (i32 unsteady = read_consistently(BusyByte{record, place + offsetof(Row, busy)},
                                         [&] { row = kread<Row>(record, place); }))
        return unsteady;
    std::ranges::copy(row.values[kind], feature.values);
    std::memcpy(feature.words, row.words, sizeof feature.words);
    return row.state > 0 ? 0 : NO_COORDINATES;
}

i32 read_actpos_w_block(HandleRecord& record, u32 index, u32 (&words)[6])
{
    CncAddress table;
    if (i32 absent = NodeField<CncAddress>{{.symbol = 185}}(record, table)) return absent;
    kread(record, table + 4 * index, words, std::size(words));
    return 0;
}

namespace
{

// Four blocks of samples, one for each axis; a byte of each tells whether it is full.
struct SampleBlocks {
    Table table; // a row for each block
    u16 full, first;
    u8 seq; // byte of the first path that tells of changes
};
constexpr i32 ANY = 4; // the block that is full

template <typename Sample, typename Convert>
i32 take_samples(HandleRecord& record, const SampleBlocks& blocks, i32 block,
                 std::span<GrpPosRecord> positions, Convert convert)
{
    const CncAddress address = kernel_symbol_address(record, blocks.table.symbol);
    if (!address) return TABLE_ABSENT;
    positions = positions.first(std::min<std::size_t>(positions.size(), MAX_AXES));
    const auto place = [&](i32 number) { return address + number * blocks.table.row; };
    i32 taken = block;
    if (i32 unsteady = read_consistently(path_seq_byte(record, 0, blocks.seq), [&] {
            if (block == ANY)
                for (taken = 0; taken < ANY && kread<u8>(record, place(taken) + blocks.full) != 1;) ++taken;
            if (taken == ANY) return;
            CncAddress next = place(taken) + blocks.first;
            for (GrpPosRecord& position : positions) {
                position = convert(kread<Sample>(record, next));
                next += sizeof(Sample);
            }
        }))
        return unsteady;
    if (taken == ANY) return TABLE_ABSENT;
    const u8 free = 0;
    kwrite(place(taken) + blocks.full, &free, 1);
    return 0;
}

} // namespace

i32 read_grouped_positions3(HandleRecord& record, std::span<GrpPosRecord> positions)
{
    constexpr SampleBlocks SAMPLES{{.symbol = 302, .row = 1924}, 0, 4, 13};
    return take_samples<GrpPosRecord>(record, SAMPLES, ANY, positions, [](GrpPosRecord position) {
        position.reserved = 0;
        return position;
    });
}

i32 read_grouped_positions2(HandleRecord& record, u32 kind, std::span<GrpPosRecord> positions)
{
    struct Sample {
        u32 values[8];
        u16 word;
        u8 byte, unused;
    };
    constexpr SampleBlocks SAMPLES{{.symbol = 192, .row = 3460}, 3456, 0, 20};
    if (kind > 2) return TABLE_ABSENT;
    return take_samples<Sample>(record, SAMPLES, kind == 0 ? ANY : 0, positions, [&](const Sample& sample) {
        GrpPosRecord position{{}, sample.word, sample.byte, 0};
        if (kind == 0) {
            std::copy_n(sample.values, 4, position.values);
        } else {
            std::copy_n(sample.values + 2 + 2 * kind, 2, position.values);
            std::copy_n(position.values, 2, position.values + 2);
        }
        return position;
    });
}

// ---- Patterns and tools ------------------------------------------------------------------------------

i32 read_fct_fss_info(HandleRecord& record, u32 row, std::span<std::byte, 32> info)
{
    constexpr Table OF_NODE{.symbol = 323, .row = 16}, ROWS{.symbol = 324, .row = 14};
    constexpr LayoutItem NODE_FIELDS[] = {moved<u16>(2, 0, 2), moved<u16>(8, 4), moved<u16>(10, 6, 5)};
    constexpr LayoutItem ROW_FIELDS[] = {moved<u16>(6, 0), moved<u16>(20, 2, 6)};
    if (i32 absent = copy_row(record, OF_NODE, 0, NODE_FIELDS, info)) return absent;
    return copy_row(record, ROWS, row, ROW_FIELDS, info);
}

i32 read_soc_current_data(HandleRecord& record, i32 kind, u32 row, std::span<std::byte, 72> data)
{
    constexpr u32 ROW = 72;
    constexpr LayoutItem FIELDS[] = {copied<u16>(0),     copied<u16>(2),     copied<u16>(8, 3),
                                     copied<u16>(16, 4), copied<u16>(28, 4), copied<u16>(40, 2),
                                     copied<u8>(48),     copied<u16>(52, 4), copied<u32>(60, 2)};
    constexpr struct {
        u8 first, count; // of the fields
    } KINDS[] = {{0, 9}, {0, 1}, {1, 1}, {2, 1}, {3, 1}, {4, 1}, {5, 1}, {6, 3}};
    CncAddress table;
    if (i32 absent = NodeField<CncAddress>{{.symbol = 304}, 4}(record, table)) return absent;
    if (kind < -1 || kind + 1 >= static_cast<i32>(std::size(KINDS))) return BAD_ARGUMENT;
    const auto [first, count] = KINDS[kind + 1];
    copy_by_layout(record, std::span(FIELDS).subspan(first, count), table + row * ROW, ROW, data);
    return 0;
}

i32 read_anm_tool_radius(HandleRecord& record, i32 group, u32 kind, u32 list, u32& count,
                         std::span<AnmToolRadiusRecord> tools)
{
    CncAddress lists;
    if (i32 absent = NodeField<CncAddress>{{.symbol = 334}, 4}(record, lists)) return absent;
    const CncAddress first = lists + (kind == 1 ? 288 : 0) + (list - 1) * sizeof(AnmToolRadiusRecord);
    const i32 lowest = 1000 * group;
    u32 found = 0;
    for (u32 i = 0; i < count && found < tools.size(); ++i) {
        AnmToolRadiusRecord tool = kread<AnmToolRadiusRecord>(record, first + i * sizeof tool);
        const i32 number = static_cast<i16>(tool.number) - lowest;
        if (number <= 0 || number >= 1000) continue;
        tool.number = static_cast<u16>(number);
        tools[found++] = tool;
    }
    count = found;
    return 0;
}

i32 read_pt_comment(HandleRecord& record, u32 row, PtCommentRecord& comment)
{
    struct Row {
        u32 word;
        i8 count;
        u8 byte, busy, unused;
        char lines[10][32];
    };
    constexpr u32 ROW = sizeof(Row);
    static_assert(ROW == 328);
    CncAddress table;
    if (i32 absent = NodeField<CncAddress>{{.symbol = 221}, 4}(record, table)) return absent;
    const CncAddress place = table + row * ROW;
    Row read;
    const auto read_whole_row = [&] { read = kread<Row>(record, place); };
    const i32 unsteady =
        read_consistently(BusyByte{record, place + offsetof(Row, busy)}, read_whole_row, ONCE);
    if (unsteady) read_whole_row(); // all but its texts holds nevertheless
    const i32 most = std::clamp<i32>(read.count, 0, std::size(comment.lines));
    comment.word = read.word;
    comment.byte = read.byte;
    comment.count = static_cast<i8>(std::min<i32>(comment.count, most));
    if (comment.count == 0) return 0;
    if (unsteady) return unsteady;
    std::memcpy(comment.lines, read.lines, comment.count * sizeof read.lines[0]);
    return 0;
}

// ---- Fine torque -------------------------------------------------------------------------------------

namespace
{

struct FineTorque {
    u8 present, unused;
    u8 widths[2], data_kinds[2];
    u8 unused2[18];
    CncAddress data[2], counts[2];
};
constexpr PathField<FineTorque> read_fine_torque{{.symbol = 171, .row = 40}};
static_assert(sizeof(FineTorque) == 40);

} // namespace

i32 read_ftrq_info(HandleRecord& record, u32 path, u32 mode, FtrqInfo& info)
{
    constexpr u8 BITS[] = {8, 16, 32, 32};
    FineTorque torque;
    if (i32 absent = read_fine_torque(record, path, torque)) return absent;
    if (mode > 1 || (mode == 1 && !torque.present)) return NOT_FOUND;
    info = {torque.present, BITS[torque.widths[mode] & 3], torque.data_kinds[mode]};
    return 0;
}

i32 read_ftrq_store_count(HandleRecord& record, u32 path, u32 mode, FtrqStoreCount& count)
{
    FineTorque torque;
    if (i32 absent = read_fine_torque(record, path, torque)) return absent;
    if (mode > 1) return NOT_FOUND;
    const CncAddress stored = torque.counts[mode];
    count = {torque.data[mode], stored ? kread<u32>(record, stored) : 0};
    return 0;
}

// ---- Servo buses -------------------------------------------------------------------------------------

i32 read_qvlk_comstat_detail(HandleRecord& record, u32 group, i32 selector, i32 item,
                             QvlkComstatDetail& detail)
{
    // Of a line 32 slaves, for as many lines as the kernel's version has, then the same of another sort, then
    // the lines.
    constexpr u32 SLAVES = 32;
    const CncAddress address = kernel_symbol_address(record, 239);
    if (!address) return TABLE_ABSENT;
    const auto table = kread<CncAddress>(record, address + 4);
    u16 lines = 3;
    read_layout_version(record, lines);
    if (!table || lines < 3 || lines > 4 || group < 1 || group > lines) return TABLE_ABSENT;

    const u32 line = group - 1, slave = std::clamp<i32>(item - 1, 0, SLAVES - 1);
    const u32 all = SLAVES * lines;
    u32 place = SLAVES * line + slave; // of the first sort
    if (selector != 1) place = item > 0 ? all + place : 2 * all + line;
    const u32 bytes = 8 * (2 * all + lines); // behind all the words
    QvlkComstatDetail read;
    if (i32 unsteady = read_consistently(BusyByte{record, address}, [&] {
            kread(record, table + 8 * place, read.words, 2);
            kread(record, table + bytes + 2 * place, read.bytes, 2);
        }))
        return unsteady;
    detail = read;
    return 0;
}

} // namespace kalep
