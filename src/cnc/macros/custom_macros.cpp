#include "cnc/macros/custom_macros.h"

#include "cnc/status/sysinfo.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/tables/macro_tables.h"
#include "core/tables/node_tables.h"

namespace kalep
{

namespace
{

// ---- Which variables there are -----------------------------------------------------------------------

constexpr u16 NO_MACROS = 0xFFFF;

// Which common variables the path has: a layout from 0 to 5, and 6 times the class of its extensions.
u32 macro_config_code(HandleRecord& record)
{
    const NodeConfig& config = record.node_work_area->config;
    const u32 code = path_block(record).answers.macro_code;
    const bool newest = config.macro_ext_b && kernel_symbol_address(record, 341);
    if (param_bit(record, 6022, 4)) {
        if (!config.macro_ext_a) return code + 6;
        return code + (newest ? 24 : 12);
    }
    return code + (newest && config.macro_ext_a ? 18 : 0);
}

struct MacroNumbers {
    u32 first, last;
    u32 ends[6]; // the last variable that exists, by layout or class; below the start there are none
};
constexpr MacroNumbers BY_LAYOUT[] = {
    {100, 199, {149, 199, 149, 499, 199, 499}},
    {200, 499, {149, 199, 499, 499, 199, 499}},
    {500, 999, {549, 999, 549, 999, 999, 999}},
    {98000, 98499, {0, 0, 0, 0, 98499, 98499}},
};
constexpr MacroNumbers BY_CLASS[] = {
    {4800, 4869, {0, 4819, 4869, 0, 4869}},
    {4900, 4954, {0, 4904, 4954, 0, 4954}},
    {184000, 186119, {0, 0, 0, 186119, 186119}},
};
constexpr u32 HIGHEST_CLASS = 4;

const MacroNumbers* find_numbers(std::span<const MacroNumbers> ranges, u32 number)
{
    for (const MacroNumbers& range : ranges)
        if (number >= range.first && number <= range.last) return &range;
    return nullptr;
}

struct Available {
    u32 count;
    bool in_memory; // else they are asked for
};

// How many variables there are from `first` to `last`.
i16 check_macro_range(HandleRecord& record, u32 first, u32 last, Available& available)
{
    constexpr u32 PATH_UNIT = 10'000'000;
    const PathAnswers& answers = path_block(record).answers;
    if (answers.macro_code == NO_MACROS) return RC_NO_OPTION;
    if (first > last) return RC_NUMBER;

    const bool other_path =
        first > PATH_UNIT && first < (record.node_work_area->system.max_paths + 1) * PATH_UNIT;
    if (other_path) {
        last -= first / PATH_UNIT * PATH_UNIT;
        first %= PATH_UNIT;
    }
    if (first < answers.macro_local_first) return RC_NUMBER;

    bool listed = true;
    if (first < 100) {
        last = std::min(last, answers.macro_local_last);
    } else {
        const u32 code = macro_config_code(record);
        if (const MacroNumbers* numbers = find_numbers(BY_LAYOUT, first))
            last = std::min(last, numbers->ends[code % 6]);
        else if ((numbers = find_numbers(BY_CLASS, first)))
            last = std::min(last, numbers->ends[std::min(code / 6, HIGHEST_CLASS)]);
        else if (first == last || param_bit(record, 11369, 4))
            listed = false;
        else
            return RC_NUMBER;
    }
    if (last < first) return RC_NUMBER;
    available = {last - first + 1, listed && !other_path};
    return RC_OK;
}

// The same for decimal pairs, where the caller has a value for each of them.
i16 check_values(HandleRecord& record, u32 first, u32 last, u32 room, Available& available)
{
    if (i16 failed = check_macro_range(record, first, last, available)) return failed;
    return room < available.count ? RC_LENGTH : RC_OK;
}

bool uses_other_locals(HandleRecord& record, u32 start)
{
    return start >= 1 && start <= 33 && param_bit(record, 24306, 3);
}

MacroArea area_of(HandleRecord& record, u32 start)
{
    return uses_other_locals(record, start) ? MacroArea::other_locals : MacroArea::variables;
}

// ---- Decimal pairs -----------------------------------------------------------------------------------

i16 read_macro_by_request(HandleRecord& record, u16 command, u32 number, u32* count, MacroValue* value)
{
    *count = 1;
    const Reply reply = ask(record, {.command = command, .arg1 = number, .arg2 = number}, *value);
    if (reply == RC_OK) *value = macro_from_wire(*value);
    return reply;
}

i16 write_macros(HandleRecord& record, const Question& question, u32 first, u32 last, u32* count,
                 const MacroValue* values)
{
    Available available;
    if (i16 failed = check_values(record, first, last, *count, available)) return failed;
    *count = available.count;
    return in_pieces(count, {.of = MACROS_IN_REQUEST}, [&](u32 done, u32 n) -> Piece {
        Question piece = question;
        piece.arg1 = first + done;
        piece.arg2 = first + done + n - 1;
        return {tell_macro_values(record, piece, {values + done, n}), n};
    });
}

} // namespace

i16 cnc_rdmacror_impl(HandleRecord& record, u32 first, u32 last, u32* count, MacroValue* values)
{
    Available available;
    if (i16 failed = check_values(record, first, last, *count, available)) return failed;
    if (!available.in_memory) return read_macro_by_request(record, 0x1006, first, count, values);

    const MacroArea area = area_of(record, first);
    *count = available.count;
    return in_pieces(count, {.of = MACROS_IN_REQUEST}, [&](u32 done, u32 n) -> Piece {
        f64 doubles[MACROS_IN_REQUEST];
        if (read_macro_values_direct(record, record.path_index, area, first + done, n, doubles) != 0)
            return {RC_SYSTEM, 0};
        for (u32 i = 0; i < n; ++i) values[done + i] = macro_double_to_fixed(doubles[i]);
        return {RC_OK, n};
    });
}

i16 cnc_wrmacror_impl(HandleRecord& record, u32 first, u32 last, u32* count, const MacroValue* values)
{
    return write_macros(record, {.command = 0x2008, .flags = record.options.write_flags()}, first, last,
                        count, values);
}

// ---- Doubles -----------------------------------------------------------------------------------------

namespace
{

i16 check_doubles(HandleRecord& record, u32 start, u32* count, Available& available)
{
    if (*count < 1) return RC_LENGTH;
    if (i16 failed = check_macro_range(record, start, start + *count - 1, available)) return failed;
    *count = std::min(*count, available.count);
    return RC_OK;
}

// Some single variables that are asked for are in memory, too.
bool read_mapped_macro(HandleRecord& record, u32 number, f64& value)
{
    const MappedMacros& mapped = record.node_work_area->mapped_macros;
    for (u32 i = 0; i < mapped.count; ++i)
        if (mapped.numbers[i] == number)
            return read_mapped_macro_value(record, record.path_index, i, value) == 0;
    return false;
}

} // namespace

i16 cnc_rdmacror2_impl(HandleRecord& record, u32 start, u32* count, f64* values)
{
    Available available;
    if (i16 failed = check_doubles(record, start, count, available)) return failed;
    if (available.in_memory) {
        const i32 result = read_macro_values_direct(record, record.path_index, area_of(record, start), start,
                                                    *count, values);
        return result == 0 ? RC_OK : RC_SYSTEM;
    }
    if (*count == 1 && read_mapped_macro(record, start, *values)) return RC_OK;
    const bool flagged = record.options[OPTION_CHECK_PMACROS] || *count == 1;
    return ask_macro_doubles(record, {.command = 0x106C, .flags = static_cast<u8>(flagged ? 0x80 : 0)}, start,
                             count, values);
}

i16 cnc_wrmacror2_impl(HandleRecord& record, u32 start, u32* count, const f64* values)
{
    Available available;
    if (i16 failed = check_doubles(record, start, count, available)) return failed;
    if (uses_other_locals(record, start)) return RC_PROTECTED;
    const Pieces pieces{.of = MACROS_IN_REQUEST, .keep_count = true};
    return in_pieces(count, pieces, [&](u32 done, u32 n) -> Piece {
        const Question question{.command = 0x208D,
                                .arg1 = start + done,
                                .arg2 = start + done + n - 1,
                                .data = std::span(values + done, n),
                                .flags = record.options.write_flags()};
        return {ask(record, question), n};
    });
}

// ---- Names -------------------------------------------------------------------------------------------

namespace
{

bool is_named(u32 number)
{
    return number >= FIRST_NAMED && number <= LAST_NAMED;
}

// Up to the last variable that can have a name.
i32 read_common_variable_names(HandleRecord& record, u32 start, u32 count, MacroName32* names)
{
    constexpr u32 SHORT_NAME = 10;
    MacroNames table;
    if (i32 absent = read_macro_names(record, record.path_index, table)) return absent;
    const u32 size = table.size ? SHORT_NAME : sizeof names->text;
    for (u32 i = 0; i < std::min(count, LAST_NAMED + 1 - start); ++i)
        kread(record, table.address + size * (start - FIRST_NAMED + i), names[i].text, size);
    return 0;
}

// Where the controller refuses names, there are no more.
template <typename Name>
i16 read_macro_names_by_request(HandleRecord& record, u32 start, u32 count, Name* names)
{
    constexpr u32 NAMES = 1984 / sizeof(Name);
    return in_pieces(&count, {.of = NAMES}, [&](u32 done, u32 n) -> Piece {
        const Question question{.command = 0x227E,
                                .arg1 = start + done,
                                .arg2 = start + done + n - 1,
                                .arg3 = sizeof(Name) == 64,
                                .type = DATA_BYTES_4};
        const Reply reply = ask_patiently(record, question, std::span(names + done, n));
        return {reply.is_unanswered() ? reply.result : i16{RC_OK}, reply.bytes / u32{sizeof(Name)}};
    });
}

// A variable without a name, or with one that the controller refuses, has its value all the same.
template <typename Name>
i16 read_values_with_names(HandleRecord& record, u32 start, u32* count, Name* names, f64* values)
{
    if (i16 failed = cnc_rdmacror2_impl(record, start, count, values)) {
        *count = 0;
        return failed;
    }
    std::fill_n(names, *count, Name{});
    if constexpr (std::is_same_v<Name, MacroName32>) {
        if (is_named(start)) {
            read_common_variable_names(record, start, *count, names);
            return RC_OK;
        }
    }
    if (path_block(record).macro_name_table)
        if (i16 failed = read_macro_names_by_request(record, start, *count, names)) {
            *count = 0;
            return failed;
        }
    return RC_OK;
}

template <auto read, typename Name, typename Record>
i16 read_named_macros(HandleRecord& record, u32 start, u32* count, Record* macros)
{
    constexpr u32 RECORDS = 3072 / sizeof(Record);
    const Pieces pieces{.of = RECORDS, .end = RC_NUMBER, .until_empty = true};
    return in_pieces(count, pieces, [&](u32 done, u32 n) -> Piece {
        Name names[RECORDS];
        f64 values[RECORDS];
        if (i16 failed = read(record, start + done, &n, names, values)) return {failed, 0};
        for (u32 i = 0; i < n; ++i) {
            macros[done + i] = {.value = values[i], .name = {}};
            std::copy_n(names[i].text, strnlen(names[i].text, sizeof names[i].text), macros[done + i].name);
        }
        return {RC_OK, n};
    });
}

i16 read_short_named_macros(HandleRecord& record, u32 start, u32* count, MacroShortNameRecord* macros)
{
    constexpr u32 NAMED = LAST_NAMED - FIRST_NAMED + 1;
    const u32 wanted = std::exchange(*count, 0);
    if (wanted > NAMED) return RC_NUMBER;
    if (path_block(record).answers.macro_code == NO_MACROS) return RC_NO_OPTION;
    if (wanted < 1 || !is_named(start) || !is_named(start + wanted - 1)) return RC_NUMBER;

    MacroNames names;
    if (read_macro_names(record, record.path_index, names) != 0 || names.size == 0) return RC_NO_OPTION;
    f64 values[NAMED];
    u32 came = wanted;
    if (i32 failed =
            read_macro_values_direct(record, record.path_index, MacroArea::variables, start, came, values))
        return failed == NOT_FOUND ? RC_NUMBER : RC_SYSTEM;
    for (u32 i = 0; i < came; ++i) {
        macros[i].value = values[i];
        std::ranges::fill(macros[i].name, '\0');
        const u32 characters = std::min<u32>(names.size - 1, sizeof macros[i].name);
        kread(record, names.address + names.size * (start - FIRST_NAMED + i), macros[i].name, characters);
    }
    *count = came;
    return RC_OK;
}

// ---- Numbers by name ---------------------------------------------------------------------------------

constexpr u16 UNKNOWN_NAME = 1; // as a detail
constexpr u16 NO_ATTRIBUTE = 0xFFFF;

i16 find_system_variable(HandleRecord& record, const char* name, u32 index, u32* number, u16* attribute)
{
    char sent[10] = {};
    std::copy_n(name, strnlen(name, sizeof sent), sent);
    struct {
        u32 number;
        u16 attribute;
    } found;
    const Question question{.command = 0x112C, .arg1 = index, .data = std::span(sent), .type = DATA_BYTES_4};
    const Reply reply = ask(record, question, found);
    if (reply == RC_DATA) return refuse(record, reply, reply.detail);
    if (reply != RC_OK) return reply;
    *number = found.number;
    *attribute = found.attribute;
    return RC_OK;
}

i16 find_common_variable(HandleRecord& record, const MacroName32& name, u32* number)
{
    if (path_block(record).macro_name_table) {
        const i16 result =
            ask(record, {.command = 0x2281, .data = std::span(name.text), .type = DATA_BYTES_4}, *number);
        return result == RC_DATA ? refuse(record, result, UNKNOWN_NAME) : result;
    }
    for (u32 variable = FIRST_NAMED; variable <= LAST_NAMED; ++variable) {
        MacroName32 found{};
        if (read_common_variable_names(record, variable, 1, &found) != 0) return RC_NOT_AVAILABLE;
        if (std::strncmp(found.text, name.text, sizeof name.text) != 0) continue;
        *number = variable;
        return RC_OK;
    }
    return refuse(record, RC_DATA, UNKNOWN_NAME);
}

} // namespace

i16 read_macro_with_names(HandleRecord& record, u32 start, u32* count, MacroName32* names, f64* values)
{
    return read_values_with_names(record, start, count, names, values);
}

i16 read_macro_with_names64(HandleRecord& record, u32 start, u32* count, MacroName64* names, f64* values)
{
    return read_values_with_names(record, start, count, names, values);
}

i16 cnc_rdmacronum_impl(HandleRecord& record, const char* name, u32 index, u32* number, u16* attribute)
{
    if (path_block(record).answers.macro_code == NO_MACROS) return RC_NO_OPTION;
    MacroName32 text{};
    const std::size_t length = strnlen(name, sizeof text.text);
    if (length == 0) return refuse(record, RC_DATA, UNKNOWN_NAME);
    if (*name == '_')
        return length > 9 ? i16{RC_LENGTH} : find_system_variable(record, name, index, number, attribute);

    if (length > (param_bit(record, 9820, 2) ? 31u : 8u)) return RC_LENGTH;
    std::copy_n(name, length, text.text);
    if (i16 failed = find_common_variable(record, text, number)) return failed;
    *attribute = NO_ATTRIBUTE;
    return RC_OK;
}

// ---- What there is -----------------------------------------------------------------------------------

i16 cnc_rdmacroinfo_impl(HandleRecord& record, MacroInfo* info)
{
    const PathAnswers& answers = path_block(record).answers;
    if (answers.macro_code == NO_MACROS) return RC_NO_OPTION;
    const u32 code = macro_config_code(record);
    *info = {answers.macro_local_last - answers.macro_local_first + 1,
             param_bit(record, 6022, 7) ? code % 6 : code};
    return RC_OK;
}

// ---- The ranges of callers ---------------------------------------------------------------------------

namespace
{

// Reads the first variable only.
i16 read_background_macro(HandleRecord& record, u32 first, u32 last, u32* count, MacroValue* values)
{
    if (!record.node_work_area->config.bg_macro_enabled) return RC_NO_OPTION;
    Available available;
    if (i16 failed = check_values(record, first, last, *count, available)) return failed;
    return read_macro_by_request(record, 0x10CD, first, count, values);
}

i16 write_background_macros(HandleRecord& record, u32 first, u32 last, u32* count, const MacroValue* values)
{
    if (!record.node_work_area->config.bg_macro_enabled) return RC_NO_OPTION;
    return write_macros(record, {.command = 0x216B}, first, last, count, values);
}

struct MacroBodies {
    decltype(cnc_rdmacror_impl)* read;
    decltype(cnc_wrmacror_impl)* write;
};
constexpr MacroBodies FOREGROUND{cnc_rdmacror_impl, cnc_wrmacror_impl};
constexpr MacroBodies BACKGROUND{read_background_macro, write_background_macros};

// The variables that a caller may name together. A range that goes on behind them is cut, all other variables
// are reached one by one.
struct CallersNumbers {
    i32 first, last;
    bool with_type_w = false; // only on paths of this type
};
constexpr CallersNumbers TOGETHER[] = {
    {100, 499}, {500, 999}, {4800, 4869}, {4900, 4954}, {13000, 13999, true}};

i16 cut_range(HandleRecord& record, i32 first, i32& last)
{
    if (first < 100) {
        last = std::min(last, 99);
    } else {
        const auto together = std::ranges::find_if(TOGETHER, [&](const CallersNumbers& numbers) {
            return first >= numbers.first && first <= numbers.last &&
                   (!numbers.with_type_w || path_is_w_type(record));
        });
        if (together != std::end(TOGETHER))
            last = std::min(last, together->last);
        else if (first != last)
            return RC_NUMBER;
    }
    return first > last ? RC_NUMBER : RC_OK;
}

i16 read_range(HandleRecord& record, const MacroBodies& bodies, i16 first, i16 last, i16 length,
               MacroRangeRecord* range)
{
    i32 end = last;
    if (i16 refused = cut_range(record, first, end)) return refused;
    return CallersRange{range, length, first, end, record.macro_type != 0}.read_by(
        [&](auto... arguments) { return bodies.read(record, arguments...); });
}

i16 write_range(HandleRecord& record, const MacroBodies& bodies, i16 length, const MacroRangeRecord* range)
{
    if (length < 8) return RC_LENGTH;
    i32 end = range->last;
    if (range->first < 100 && !path_is_w_type(record)) return RC_NUMBER;
    if (i16 refused = cut_range(record, range->first, end)) return refused;
    const CallersRange callers{range, length, range->first, end, record.macro_type != 0};
    return callers.write_by(
        {.of = callers.PIECE}, // a shorter one was cut where the path has no more variables
        [&](auto... arguments) { return bodies.write(record, arguments...); });
}

constexpr i16 MACRO_BYTES = 10;

i16 read_one(HandleRecord& record, const MacroBodies& bodies, i16 number, MacroRecord* macro)
{
    MacroRangeRecord range;
    if (i16 failed = read_range(record, bodies, number, number, sizeof range, &range)) return failed;
    macro->number = number;
    macro->value = range.values[0].value;
    macro->decimals = range.values[0].decimals;
    return RC_OK;
}

i16 write_one(HandleRecord& record, const MacroBodies& bodies, i16 number, i32 value, i16 decimals)
{
    const MacroRangeRecord range{.first = number, .last = number, .values = {{value, decimals, 0}}};
    return write_range(record, bodies, sizeof range, &range);
}

} // namespace

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdmacror(u16 handle, i16 first, i16 last, i16 length, MacroRangeRecord* range)
{
    return framed<read_range>(handle, FOREGROUND, first, last, length, range);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrmacror(u16 handle, i16 length, const MacroRangeRecord* range)
{
    return framed<write_range>(handle, FOREGROUND, length, range);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmacro(u16 handle, i16 number, i16 length, MacroRecord* macro)
{
    if (length < MACRO_BYTES) return RC_LENGTH;
    return framed<read_one>(handle, FOREGROUND, number, macro);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrmacro(u16 handle, i16 number, i16 length, i32 value, i16 decimals)
{
    if (length < MACRO_BYTES) return RC_LENGTH;
    return framed<write_one>(handle, FOREGROUND, number, value, decimals);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmacro_bg(u16 handle, i16 number, i16 length, MacroRecord* macro)
{
    if (length < MACRO_BYTES) return RC_LENGTH;
    return framed<read_one>(handle, BACKGROUND, number, macro);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrmacro_bg(u16 handle, i16 number, i16 length, i32 value, i16 decimals)
{
    if (length < MACRO_BYTES) return RC_LENGTH;
    return framed<write_one>(handle, BACKGROUND, number, value, decimals);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmacror2(u16 handle, u32 start, u32* count, f64* values)
{
    return framed<cnc_rdmacror2_impl>(handle, start, count, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrmacror2(u16 handle, u32 start, u32* count, const f64* values)
{
    return framed<cnc_wrmacror2_impl>(handle, start, count, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmacror3(u16 handle, u32 start, u32* count, MacroName32Record* macros)
{
    return framed<read_named_macros<read_macro_with_names, MacroName32, MacroName32Record>>(handle, start,
                                                                                            count, macros);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmacror4(u16 handle, u32 start, u32* count, MacroName64Record* macros)
{
    return framed<read_named_macros<read_macro_with_names64, MacroName64, MacroName64Record>>(handle, start,
                                                                                              count, macros);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmacror2_name(u16 handle, u32 start, u32* count,
                                               MacroShortNameRecord* macros)
{
    return framed<read_short_named_macros>(handle, start, count, macros);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmacronum(u16 handle, const char* name, u32 index, u32* number,
                                           u16* attribute)
{
    return framed<cnc_rdmacronum_impl>(handle, name, index, number, attribute);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmacroinfo(u16 handle, MacroInfoRecord* info)
{
    return framed(handle, {info}, [&](HandleRecord& record) -> i16 {
        MacroInfo found;
        if (i16 failed = cnc_rdmacroinfo_impl(record, &found)) return failed;
        u16 code = static_cast<u16>(found.commons);
        if (code == 3 && macroinfo_model_check(record))
            code = 2;
        else if (code > 4 && path_is_w_type(record))
            code -= 4;
        *info = {static_cast<u16>(found.locals), code};
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmacrolclevel(u16 handle, u16* level)
{
    return framed(handle, {level}, [&](HandleRecord& record) -> i16 {
        u8 current;
        if (read_macro_level(record, record.path_index, current) != 0) return RC_NO_OPTION;
        *level = current;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmacrolcval(u16 handle, u16 level, i16 first, i16 last, f64* values)
{
    return framed(handle, {values}, [&](HandleRecord& record) -> i16 {
        if (level > 10 || first < 1 || last > 33 || first > last) return RC_NUMBER;
        const i32 result =
            read_macro_level_values(record, record.path_index, level, first, last - first + 1, values);
        if (result == TABLE_ABSENT) return RC_NO_OPTION;
        return result == 0 ? RC_OK : RC_SYSTEM;
    });
}
