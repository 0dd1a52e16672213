#include "core/tables/macro_tables.h"

#include "core/tables/consistent.h"

namespace kalep
{

namespace
{

// ---- Tables ------------------------------------------------------------------------------------------

struct MacroDescriptor {
    u16 local_stride, common_stride; // bytes from one variable to the next
    u32 shared_100, shared_500;      // variables that all paths share, from #100 and from #500 on
    u8 present;
    u8 has_150;      // #150 to #199 exist
    i16 local_scale; // the place of a local variable's scale
    u32 unused;
    CncAddress locals;
    u32 local_count;
    u32 unused2;
    CncAddress from_100;
    u32 last_100; // number
    u32 unused3;
    CncAddress from_500;
    u32 last_500;
};
static_assert(sizeof(MacroDescriptor) == 52);
constexpr PathField<MacroDescriptor> read_descriptor{{.symbol = 83, .row = 52}};

struct OtherLocals {
    u32 unused;
    CncAddress locals; // 0: not kept, as the next one
    u32 unused2;
    CncAddress pmacro_locals;
};
constexpr PathField<OtherLocals> read_other_locals{{.symbol = 259, .row = 16}};

struct Numbers98000 {
    u32 unused;
    u32 shared;
    u32 unused2;
    CncAddress address;
    u32 last;
};
constexpr PathField<Numbers98000> read_98000{{.symbol = 229, .row = 20}};

struct Extension {
    u32 unused;
    CncAddress address;
    u32 last;
};

struct CallLevels {
    u8 current;
    u8 unused[3];
    CncAddress frames;
};
constexpr PathField<CallLevels> read_call_levels{{.symbol = 132, .row = 8}};

struct CallFrames {
    u32 offset;
    u32 stride;
    u32 value, scale; // their places in a variable
};
constexpr NodeField<CallFrames> read_call_frames{{.symbol = 133}};

// ---- Places of variables -----------------------------------------------------------------------------

// Variables whose values follow each other in memory.
struct Slots {
    CncAddress address; // of the first one's value
    u32 stride;
};

struct LocalSlots {
    Slots slots;
    i32 scale;   // its place behind the value
    bool in_use; // the kernel may be writing
};

void read_slots(HandleRecord& record, const Slots& slots, u32 index, u32 count, f64* values)
{
    for (u32 i = 0; i < count; ++i) kread(record, slots.address + slots.stride * (index + i), values + i, 1);
}

i32 read_local_slots(HandleRecord& record, u32 path, const LocalSlots& locals, u32 index, u32 count,
                     f64* values)
{
    const BusyByte busy = path_seq_byte(record, path, 12);
    for (u32 i = 0; i < count; ++i) {
        const CncAddress address = locals.slots.address + locals.slots.stride * (index + i);
        f64 value;
        u8 scale;
        const auto read = [&] {
            value = kread<f64>(record, address);
            scale = kread<u8>(record, address + locals.scale);
        };
        if (!locals.in_use)
            read();
        else if (i32 failed = read_consistently(busy, read))
            return failed;
        for (; scale > 0; --scale) value /= 10.0;
        values[i] = value;
    }
    return 0;
}

i32 read_locals(HandleRecord& record, u32 path, MacroArea area, const MacroDescriptor& macros, u32 start,
                u32& count, f64* values)
{
    CncAddress address = macros.locals;
    if (area != MacroArea::variables) {
        OtherLocals others;
        if (i32 absent = read_other_locals(record, path, others)) return absent;
        address = area == MacroArea::other_locals ? others.locals : others.pmacro_locals;
    }
    const u32 index = start - 1;
    if (index >= macros.local_count) return NOT_FOUND;
    count = std::min(count, macros.local_count - index);
    if (address == 0 && area != MacroArea::variables) {
        std::fill_n(values, count, EMPTY_VARIABLE);
        return 0;
    }
    const LocalSlots locals{{address, macros.local_stride}, macros.local_scale, address == macros.locals};
    return read_local_slots(record, path, locals, index, count, values);
}

// The other variables. All paths share those below `own_first`.
struct Range {
    u32 first;
    i64 last; // below `first`: there are none
    CncAddress shared;
    u32 own_first;
    CncAddress own; // of variable `own_start`
    u32 own_start;
};

i32 find_common(HandleRecord& record, const MacroDescriptor& macros, u32 start, Range& range)
{
    MacroDescriptor shared;
    if (i32 absent = read_descriptor(record, 0, shared)) return absent;
    if (start < 500) {
        const u32 last = start < 200 && !macros.has_150 ? 149 : macros.last_100;
        range = {100, last, shared.from_100, 100 + macros.shared_100, macros.from_100, 100};
    } else {
        range = {500, macros.last_500, shared.from_500, 500 + macros.shared_500, macros.from_500, 500};
    }
    return 0;
}

i32 find_98000(HandleRecord& record, u32 path, Range& range)
{
    Numbers98000 shared, own;
    if (i32 absent = read_98000(record, 0, shared)) return absent;
    if (i32 absent = read_98000(record, path, own)) return absent;
    range = {98000, own.last, shared.address, 98000 + own.shared, own.address, 98000};
    return 0;
}

// Variables from `first` on are shared, those from `own_first` on belong to the path.
struct ExtensionTables {
    u32 first, own_first, last;
    u16 shared, own; // symbols
};
constexpr ExtensionTables EXTENSIONS[] = {
    {4800, 4820, 4869, 337, 338},
    {4900, 4905, 4954, 339, 340},
    {184000, 184000, 186119, 0, 341},
};

i32 find_extension(HandleRecord& record, u32 path, u32 start, u32 count, Range& range)
{
    const auto tables = std::ranges::find_if(
        EXTENSIONS, [=](const ExtensionTables& t) { return start >= t.first && start <= t.last; });
    if (tables == std::end(EXTENSIONS)) return NOT_FOUND;
    Extension shared{}, own{};
    if (start < tables->own_first)
        if (i32 absent = read_row(record, {.symbol = tables->shared}, 0, 0, shared)) return absent;
    const bool only_shared = std::uint64_t{start} + count <= tables->own_first;
    if (!only_shared)
        if (i32 absent = read_row(record, {.symbol = tables->own, .row = 12}, path, 0, own)) return absent;
    range = {tables->first,  only_shared ? shared.last : own.last,
             shared.address, tables->own_first,
             own.address,    tables->own_first};
    return 0;
}

} // namespace

// ---- Reading -----------------------------------------------------------------------------------------

i32 read_macro_values_direct(HandleRecord& record, u32 path, MacroArea area, u32 start, u32& count,
                             f64* values)
{
    if (count < 1) return BAD_ARGUMENT;
    MacroDescriptor macros;
    if (i32 absent = read_descriptor(record, path, macros)) return absent;
    if (!macros.present && area != MacroArea::pmacro_locals) return TABLE_ABSENT;
    if (start >= 1 && start <= 33) return read_locals(record, path, area, macros, start, count, values);

    Range range;
    i32 missing;
    if (start >= 100 && start <= 999)
        missing = find_common(record, macros, start, range);
    else if (start >= 98000 && start <= 98499)
        missing = find_98000(record, path, range);
    else
        missing = find_extension(record, path, start, count, range);
    if (missing) return missing;

    if (start > range.last) return NOT_FOUND;
    count = static_cast<u32>(std::min<i64>(count, range.last - start + 1));
    const u32 shared = start < range.own_first ? std::min(range.own_first - start, count) : 0;
    read_slots(record, {range.shared, macros.common_stride}, start - range.first, shared, values);
    read_slots(record, {range.own, macros.common_stride}, start + shared - range.own_start, count - shared,
               values + shared);
    return 0;
}

i32 read_macro_level(HandleRecord& record, u32 path, u8& level)
{
    CallLevels levels;
    if (i32 absent = read_call_levels(record, path, levels)) return absent;
    level = levels.current;
    return 0;
}

// The frame of the program itself comes first, then those of its calls from the innermost level on.
i32 read_macro_level_values(HandleRecord& record, u32 path, u32 level, u32 start, u32 count, f64* values)
{
    constexpr u32 LOCALS = 33;
    CallLevels levels;
    CallFrames frames;
    if (i32 absent = read_call_levels(record, path, levels)) return absent;
    if (i32 absent = read_call_frames(record, frames)) return absent;
    const u32 frame = level == 0 ? 0 : 11 - level;
    const LocalSlots locals{{levels.frames + frames.offset + frames.value, frames.stride},
                            static_cast<i32>(frames.scale - frames.value),
                            frame == levels.current};
    return read_local_slots(record, path, locals, LOCALS * frame + start - 1, count, values);
}

i32 read_macro_names(HandleRecord& record, u32 path, MacroNames& names)
{
    struct Row {
        u16 size;
        u16 unused[3];
        CncAddress address;
    };
    constexpr PathField<Row> read_names{{.symbol = 154, .row = 28}};
    MacroDescriptor macros;
    Row row;
    if (i32 absent = read_descriptor(record, path, macros)) return absent;
    if (!macros.present) return TABLE_ABSENT;
    if (i32 absent = read_names(record, path, row)) return absent;
    names = {row.size, row.address};
    return 0;
}

} // namespace kalep
