#include "cnc/macros/pmacros.h"

#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/handle/word_transfer.h"
#include "core/tables/macro_tables.h"

namespace kalep
{

namespace
{

// ---- Which variables there are -----------------------------------------------------------------------

constexpr u16 KINDS = 3;

// The first kind of P-code macros that the path has; KINDS when it has none.
u16 pmacro_kind(HandleRecord& record)
{
    const u8* const present = path_block(record).answers.pmacro_kind_present;
    return static_cast<u16>(std::find_if(present, present + KINDS, [](u8 p) { return p; }) - present);
}

bool has_flagged_words(const PathBlock& path)
{
    return path.pmacro_words.present && path.pmacro_words.flag;
}

struct PmacroEnd {
    std::uint64_t last; // below the start: there are none
    bool in_memory = false;
};

// The last variable of the range that `first` belongs to. Some variables are reached one by one: they have an
// end only when `last` is `first`.
PmacroEnd find_end(const PathBlock& path, u16 kind, u32 first, u32 last)
{
    const std::uint64_t commons_100 = path.answers.pmacro_common1_count[kind];
    const std::uint64_t commons_500 = path.answers.pmacro_common5_count[kind];
    const std::uint64_t words = path.pmacro_words.count;
    const PmacroEnd none{0}, alone{first == last ? first : 0};

    if (first < 100) return {99};
    if (first < 500) return {commons_100 + 99};
    if (first < 1'000) return {commons_500 + 499};
    if (first < 10'000) return alone;
    if (first < 20'000) return {path.pmacro_block1_count + std::uint64_t{9'999}, true};
    if (first < 90'000 && has_flagged_words(path)) return {std::min<std::uint64_t>(words + 19'999, 85'535)};
    if (first < 90'000) return {path.pmacro_block2_count + std::uint64_t{19'999}, true};
    if (first < 98'000) return {97'999, true};
    if (first < 99'100) return none;
    if (first < 99'500) return {commons_100 + 99'099};
    if (first < 100'000) return {commons_500 + 99'499};
    if (first < 200'000) return alone;
    if (first >= 6'000'000 || !path.pmacro_words.present) return none;
    if (first < 986'433) return {std::min<std::uint64_t>(words + 199'999, 986'432)};
    return {words + 1'999'999};
}

struct Available {
    u32 count;
    bool in_memory; // else they are asked for
};

// How many variables there are from `first` to `last`.
i16 check_pmacro_range(HandleRecord& record, u16 kind, u32 first, u32 last, Available& available)
{
    if (first > last) return RC_NUMBER;
    const PmacroEnd end = find_end(path_block(record), kind, first, last);
    if (first >= 98'000 && first < 99'100) return RC_NUMBER;
    if (record.options[OPTION_CHECK_PMACROS]) { // else the controller knows
        if (first < 1 || end.last < first) return RC_NUMBER;
        last = static_cast<u32>(std::min<std::uint64_t>(last, end.last));
    }
    available = {last - first + 1, end.in_memory};
    return RC_OK;
}

// The same for decimal pairs, where the caller has a value for each of them.
i16 check_values(HandleRecord& record, u16 kind, u32 first, u32 last, u32* count, Available& available)
{
    if (kind == KINDS) return RC_NO_OPTION;
    if (i16 failed = check_pmacro_range(record, kind, first, last, available)) return failed;
    if (*count < available.count) return RC_LENGTH;
    *count = available.count;
    return RC_OK;
}

bool holds_integers(const PathBlock& path, u32 number)
{
    if (number >= 10'000 && number < 20'000) return path.pmacro_block1_size <= 2;
    if (number >= 20'000 && number < 90'000) return has_flagged_words(path) || path.pmacro_block2_size <= 2;
    return (number >= 200'000 && number <= 986'432) || (number >= 2'000'000 && number < 6'000'000);
}

bool has_locals_in_memory(HandleRecord& record, u16 kind, u32 start)
{
    return kind == 2 && start >= 1 && start <= 33 && param_bit(record, 24306, 3);
}

// ---- Decimal pairs -----------------------------------------------------------------------------------

constexpr Question about(u16 command, u32 first, u32 count, u16 kind)
{
    return {.command = command, .arg1 = first, .arg2 = first + count - 1, .arg3 = kind};
}

Piece ask_macro_values(HandleRecord& record, u16 kind, u32 first, std::span<MacroValue> values, bool integers)
{
    const Piece piece = ask_list(record, about(0x105D, first, values.size(), kind), room_for(values));
    for (MacroValue& value : values.first(std::min<std::size_t>(piece.count, values.size()))) {
        if (!integers)
            value = macro_limit_nine_digits(value);
        else if (!macro_to_integer(value))
            return {RC_DATA, 0};
        value = macro_from_wire(value);
    }
    return piece;
}

i16 write_pmacros(HandleRecord& record, u32 first, u32 last, u32* count, const MacroValue* values)
{
    const u16 kind = pmacro_kind(record);
    Available available;
    if (i16 failed = check_values(record, kind, first, last, count, available)) return failed;
    return in_pieces(count, {.of = MACROS_IN_REQUEST}, [&](u32 done, u32 n) -> Piece {
        Question question = about(0x2072, first + done, n, kind);
        question.flags = record.options.write_flags();
        const Reply reply = tell_macro_values(record, question, {values + done, n});
        const u32 taken = taken_values(reply);
        const bool ended = reply == RC_NUMBER && done + taken > 0;
        return {ended ? i16{RC_OK} : reply.result, taken, ended};
    });
}

} // namespace

i16 cnc_rdpmacror_impl(HandleRecord& record, u32 first, u32 last, u32* count, MacroValue* values)
{
    const u16 kind = pmacro_kind(record);
    Available available;
    if (i16 failed = check_values(record, kind, first, last, count, available)) return failed;

    const bool integers = holds_integers(path_block(record), first);
    const bool locals = has_locals_in_memory(record, kind, first);
    return in_pieces(count, {.of = MACROS_IN_REQUEST, .end = RC_NUMBER}, [&](u32 done, u32 n) -> Piece {
        const u32 start = first + done;
        if (!locals && !available.in_memory)
            return ask_macro_values(record, kind, start, {values + done, n}, integers);

        f64 doubles[MACROS_IN_REQUEST];
        const i32 result = locals ? read_macro_values_direct(record, record.path_index,
                                                             MacroArea::pmacro_locals, start, n, doubles)
                                  : read_pmacro_values_direct(record, record.path_index,
                                                              PmacroSet::foreground, start, n, doubles);
        if (result == TABLE_ABSENT || (result == NOT_FOUND && done > 0)) return {RC_NUMBER, 0};
        if (result != 0) return {RC_SYSTEM, 0};
        for (u32 i = 0; i < n; ++i)
            values[done + i] =
                integers ? macro_double_to_int16(doubles[i]) : macro_double_to_fixed(doubles[i]);
        return {RC_OK, n};
    });
}

i16 write_all_pmacros(HandleRecord& record, u32 first, u32 last, u32* count, const MacroValue* values)
{
    Available available;
    u32 wanted = *count;
    if (i16 failed = check_values(record, pmacro_kind(record), first, last, &wanted, available))
        return failed;
    const i16 result = write_pmacros(record, first, last, count, values);
    return result == RC_OK && *count < wanted ? i16{RC_NUMBER} : result;
}

// ---- Doubles -----------------------------------------------------------------------------------------

namespace
{

// Variables from #10000 on belong to all kinds, the others to one.
i16 check_doubles(HandleRecord& record, u16 kind, u32 start, u32* count, Available& available)
{
    if (kind >= KINDS) return RC_ATTRIBUTE;
    if (*count < 1) return RC_LENGTH;
    const bool of_all_kinds = (start >= 10'000 && start < 90'000) || (start >= 200'000 && start <= 986'432) ||
                              (start >= 2'000'000 && start < 6'000'000);
    const bool present = of_all_kinds ? pmacro_kind(record) != KINDS
                                      : path_block(record).answers.pmacro_kind_present[kind] != 0;
    if (!present) return RC_NO_OPTION;
    if (i16 failed = check_pmacro_range(record, kind, start, start + *count - 1, available)) return failed;
    *count = available.count;
    return RC_OK;
}

// What an exchange with the kernel's memory means to a caller.
i16 result_of(i32 result)
{
    if (result == 0) return RC_OK;
    return result == TABLE_ABSENT || result == NOT_FOUND ? RC_NUMBER : RC_SYSTEM;
}

// Up to the first variable that the controller does not take.
i16 tell_macro_doubles(HandleRecord& record, Question question, u32 start, u32* count, const f64* values)
{
    return in_pieces(count, {.of = MACROS_IN_REQUEST}, [&](u32 done, u32 n) -> Piece {
        question.arg1 = start + done;
        question.arg2 = start + done + n - 1;
        question.data = std::span(values + done, n);
        const Reply reply = ask(record, question);
        const u32 taken = taken_values(reply);
        const bool ended = (reply == RC_LENGTH || reply == RC_NUMBER) && done + taken > 0;
        return {ended ? i16{RC_OK} : reply.result, taken, ended};
    });
}

} // namespace

i16 cnc_rdpmacror2_impl(HandleRecord& record, u32 start, u16 kind, u32* count, f64* values)
{
    Available available;
    if (i16 failed = check_doubles(record, kind, start, count, available)) return failed;
    if (has_locals_in_memory(record, kind, start)) {
        const i32 result = read_macro_values_direct(record, record.path_index, MacroArea::pmacro_locals,
                                                    start, *count, values);
        return result == TABLE_ABSENT ? i16{RC_NOT_AVAILABLE} : result_of(result);
    }
    if (available.in_memory)
        return result_of(read_pmacro_values_direct(record, record.path_index, PmacroSet::foreground, start,
                                                   *count, values));
    const u8 flags = record.options[OPTION_CHECK_PMACROS] ? 0x80 : 0;
    return ask_macro_doubles(record, {.command = 0x108A, .arg3 = kind, .flags = flags}, start, count, values);
}

i16 cnc_wrpmacror2_impl(HandleRecord& record, u32 start, u16 kind, u32* count, const f64* values)
{
    Available available;
    u32 taken = *count;
    if (i16 failed = check_doubles(record, kind, start, &taken, available)) return failed;
    if (start >= 1 && start < 100 && param_bit(record, 24306, 3)) return RC_PROTECTED;
    if (is_pmacro_double(start)) {
        const i32 result =
            write_pmacro_doubles(record, record.path_index, PmacroSet::foreground, start, taken, values);
        if (result == 0) *count = taken;
        return result_of(result);
    }
    *count = taken;
    const u8 flags = record.options.write_flags();
    return tell_macro_doubles(record, {.command = 0x20E2, .arg3 = kind, .flags = flags}, start, count,
                              values);
}

// ---- The background ----------------------------------------------------------------------------------

namespace
{

i16 check_background(HandleRecord& record, u32 start, u32 count)
{
    if (count < 1) return RC_LENGTH;
    if (!record.node_work_area->config.bg_macro_enabled || pmacro_kind(record) == KINDS) return RC_NO_OPTION;
    return start < 10'000 || start > 97'999 ? RC_NUMBER : RC_OK;
}

} // namespace

i16 cnc_rdpmacror_bg_impl(HandleRecord& record, u32 start, u32* count, f64* values)
{
    u32 came = std::exchange(*count, 0);
    if (i16 refused = check_background(record, start, came)) return refused;
    const i16 result = result_of(
        read_pmacro_values_direct(record, record.path_index, PmacroSet::background, start, came, values));
    if (result == RC_OK) *count = came;
    return result;
}

i16 cnc_wrpmacror_bg_impl(HandleRecord& record, u32 start, u32* count, const f64* values)
{
    u32 taken = std::exchange(*count, 0);
    if (i16 refused = check_background(record, start, taken)) return refused;
    i16 result = RC_NUMBER;
    if (start < 30'000)
        result = tell_macro_doubles(record, {.command = 0x222F, .arg3 = 2}, start, &taken, values);
    else if (!is_pmacro_double(start))
        return RC_NUMBER;
    else if (write_pmacro_doubles(record, record.path_index, PmacroSet::background, start, taken, values) ==
             0)
        result = RC_OK;
    else
        return RC_SYSTEM;
    *count = taken;
    return result;
}

// ---- What there is -----------------------------------------------------------------------------------

i16 read_pmacro_info2(HandleRecord& record, PmacroInfo2* info)
{
    const PathBlock& path = path_block(record);
    const u16 kind = pmacro_kind(record);
    if (kind == KINDS) return RC_NO_OPTION;
    const auto type_of = [](u16 size) { return size <= 2 ? PMACRO_INTEGERS : PMACRO_DOUBLES; };
    *info = {.locals = path.answers.pmacro_local_count[kind],
             .commons_100 = path.answers.pmacro_common1_count[kind],
             .commons_500 = path.answers.pmacro_common5_count[kind],
             .from_10000 = path.pmacro_block1_count,
             .from_20000 = path.pmacro_block2_count,
             .words = 0,
             .type_10000 = type_of(path.pmacro_block1_size),
             .type_20000 = type_of(path.pmacro_block2_size),
             .type_words = 0,
             .unused = 0};
    if (path.pmacro_words.present) {
        info->words = path.pmacro_words.count;
        info->type_words = PMACRO_WORDS;
    }
    if (has_flagged_words(path)) {
        info->from_20000 = path.pmacro_words.count;
        info->type_20000 = PMACRO_WORDS;
    }
    return RC_OK;
}

i16 read_pmacro_info(HandleRecord& record, PmacroInfo* info)
{
    PmacroInfo2 found;
    if (i16 failed = read_pmacro_info2(record, &found)) return failed;
    *info = {found.locals,     found.commons_100, found.commons_500, found.from_10000,
             found.from_20000, found.type_10000,  found.type_20000};
    return RC_OK;
}

// ---- The ranges of callers ---------------------------------------------------------------------------

namespace
{

// A range ends with the last variable of its sort.
constexpr i32 CALLERS_ENDS[] = {99, 499, 999, 9'999, 19'999, 99'999, 199'999, 986'432, 5'999'999};

struct CallersPart {
    i32 last;
    bool integers;   // exchanged as they are
    bool word_table; // is tried first
};

i16 cut_range(HandleRecord& record, i32 first, i32 last, CallersPart& part)
{
    PmacroInfo2 info{};
    read_pmacro_info2(record, &info);
    if (first < 1 || (first >= 1'000 && first < 10'000 && first != last)) return RC_NUMBER;

    const auto end = std::ranges::lower_bound(CALLERS_ENDS, first);
    if (end != std::end(CALLERS_ENDS)) last = std::min(last, *end);
    part = {last, first >= 200'000 && first < 6'000'000, first >= 200'000 && first <= 986'432};
    if (first >= 10'000 && first < 20'000) part.integers = info.type_10000 != PMACRO_DOUBLES;
    if (first >= 20'000 && first < 100'000) {
        part.integers = first < 90'000 && info.type_20000 != PMACRO_DOUBLES;
        part.word_table = info.type_20000 == PMACRO_WORDS;
        if (part.word_table) part.last = std::min(last, 85'535);
    }
    return first > part.last ? RC_NUMBER : RC_OK;
}

constexpr u32 WORDS_AT_ONCE = 8192;

i16 read_words(HandleRecord& record, i32 first, i32 last, u16 length, PmacroRangeRecord* range)
{
    u32 total = last - first + 1;
    const Pieces pieces{.of = pmacro_words_at_once(record, record.path_index), .end = RC_NUMBER};
    const i16 result = in_pieces(&total, pieces, [&](u32 done, u32 n) -> Piece {
        i16 words[WORDS_AT_ONCE];
        if (i16 failed = read_pmacro_words(record, first + done, first + done + n - 1, &n, words))
            return {failed, 0};
        if (length < range_bytes<PmacroRangeRecord>(done + n)) return {RC_LENGTH, 0};
        MacroEntry* const entries = range->values + done;
        for (u32 i = 0; i < n; ++i) {
            entries[i].value = words[i];
            entries[i].decimals = 0;
        }
        return {RC_OK, n};
    });
    if (result != RC_OK) return result;
    range->first = first;
    range->last = first + total - 1;
    return RC_OK;
}

i16 write_words(HandleRecord& record, i32 last, u16 length, const PmacroRangeRecord* range)
{
    u32 total = last - range->first + 1;
    const Pieces pieces{
        .of = pmacro_words_at_once(record, record.path_index), .end = RC_NUMBER, .until_empty = true};
    return in_pieces(&total, pieces, [&](u32 done, u32 n) -> Piece {
        if (length < range_bytes<PmacroRangeRecord>(done + n)) return {RC_LENGTH, 0};
        i16 words[WORDS_AT_ONCE];
        const MacroEntry* const entries = range->values + done;
        for (u32 i = 0; i < n; ++i) words[i] = static_cast<i16>(entries[i].value);
        const u32 first = range->first + done;
        const i16 result = write_pmacro_words(record, first, first + n - 1, &n, words);
        return {result, n};
    });
}

i16 read_range(HandleRecord& record, i32 first, i32 last, u16 length, PmacroRangeRecord* range)
{
    CallersPart part;
    if (i16 refused = cut_range(record, first, last, part)) return refused;
    if (part.word_table) {
        const i16 result = read_words(record, first, part.last, length, range);
        if (result != RC_NOT_AVAILABLE) return result;
    }
    const bool mantissas = record.pmacro_type != 0 && !part.integers;
    return CallersRange{range, length, first, part.last, mantissas}.read_by(
        [&](auto... arguments) { return cnc_rdpmacror_impl(record, arguments...); });
}

i16 write_range(HandleRecord& record, u16 length, const PmacroRangeRecord* range)
{
    if (length < 12) return RC_LENGTH;
    CallersPart part;
    if (range->first < 100) return RC_NUMBER; // local variables are not written
    if (i16 refused = cut_range(record, range->first, range->last, part)) return refused;
    if (part.word_table) {
        const i16 result = write_words(record, part.last, length, range);
        if (result != RC_NOT_AVAILABLE) return result;
    }
    const bool mantissas = record.pmacro_type != 0 && !part.integers;
    const CallersRange callers{range, length, range->first, part.last, mantissas};
    // Only the controller knows where the variables end: it is asked for the one that follows.
    return callers.write_by({.of = callers.PIECE, .end = RC_NUMBER, .until_empty = true},
                            [&](auto... arguments) { return write_pmacros(record, arguments...); });
}

} // namespace

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdpmacror(u16 handle, i32 first, i32 last, u16 length,
                                          PmacroRangeRecord* range)
{
    return framed<read_range>(handle, first, last, length, range);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrpmacror(u16 handle, u16 length, const PmacroRangeRecord* range)
{
    return framed<write_range>(handle, length, range);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpmacro(u16 handle, i32 number, PmacroRecord* macro)
{
    return framed(handle, {macro}, [&](HandleRecord& record) -> i16 {
        PmacroRangeRecord range{};
        if (i16 failed = read_range(record, number, number, sizeof range, &range)) return failed;
        macro->number = number;
        macro->value = range.values[0].value;
        macro->decimals = range.values[0].decimals;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrpmacro(u16 handle, i32 number, i32 value, i16 decimals)
{
    return framed(handle, {}, [&](HandleRecord& record) -> i16 {
        const PmacroRangeRecord range{.first = number, .last = number, .values = {{value, decimals, 0}}};
        return write_range(record, sizeof range, &range);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpmacror2(u16 handle, u32 start, u32* count, u16 kind, f64* values)
{
    return framed<cnc_rdpmacror2_impl>(handle, start, kind, count, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrpmacror2(u16 handle, u32 start, u32* count, u16 kind, const f64* values)
{
    return framed<cnc_wrpmacror2_impl>(handle, start, kind, count, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpmacror_bg(u16 handle, u32 start, u32* count, f64* values)
{
    return framed<cnc_rdpmacror_bg_impl, Gate::capability>(handle, start, count, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrpmacror_bg(u16 handle, u32 start, u32* count, const f64* values)
{
    return framed<cnc_wrpmacror_bg_impl, Gate::capability>(handle, start, count, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpmacroinfo(u16 handle, PmacroInfoRecord* info)
{
    return framed(handle, {info}, [&](HandleRecord& record) -> i16 {
        PmacroInfo found;
        if (i16 failed = read_pmacro_info(record, &found)) return failed;
        const int half = found.type_20000 == PMACRO_WORDS ? 16 : 0;
        *info = {static_cast<u16>(found.from_10000), static_cast<u16>(found.from_20000 >> half),
                 found.type_20000};
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpmacroinfo2(u16 handle, PmacroInfo2Record* info)
{
    return framed(handle, {info}, [&](HandleRecord& record) -> i16 {
        PmacroInfo2 found;
        if (i16 failed = read_pmacro_info2(record, &found)) return failed;
        info->from_10000 = found.from_10000;
        info->from_20000 = found.from_20000;
        info->words = found.words;
        info->type_10000 = found.type_10000;
        info->type_20000 = found.type_20000;
        info->type_words = found.type_words;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpmacroinfo3(u16 handle, PmacroInfo3Record* info)
{
    return framed<Gate::capability>(handle, {info}, [&](HandleRecord& record) -> i16 {
        PmacroInfo found;
        if (i16 failed = read_pmacro_info(record, &found)) return failed;
        info->from_10000 = static_cast<u16>(found.from_10000);
        info->from_20000 = found.from_20000;
        info->type_10000 = found.type_10000;
        info->type_20000 = found.type_20000;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdpmacvalflag(u16 handle, PmacroValFlagRecord* kinds)
{
    return framed(handle, {kinds}, [&](HandleRecord& record) -> i16 {
        const u8* const present = path_block(record).answers.pmacro_kind_present;
        *kinds = {present[2] != 0, present[1] != 0, present[0] != 0};
        return RC_OK;
    });
}
