#include "cnc/axes/axis_names.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstring>
#include <string_view>
#include <type_traits>

#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/tables/axis_tables.h"
#include "core/tables/spindle_tables.h"
#include "core/text/text.h"

namespace kalep
{

namespace
{

using Name = ExAxisNameRecord;

// Stores up to `wanted` names, which `read(i, name)` reads, until one is not there.
template <typename Read>
i16 read_names(i32 wanted, std::span<Name> names, u32& count, const Read& read)
{
    if (names.size() < static_cast<u32>(wanted)) return RC_LENGTH;
    const i32 there = read_existing(wanted, [&](i32 i) {
        KernelName name;
        if (i32 missing = read(i, name)) return missing;
        copy_text(std::string_view(name.text, name.length), names[i].name);
        return 0;
    });
    count = std::max(there, 0);
    return there < 0 ? RC_UNKNOWN : RC_OK;
}

} // namespace

// ---- Names as the kernel keeps them ------------------------------------------------------------------

namespace
{

// An axis by its place in the path, or with another scope by its number in the controller.
i32 read_plain_name(HandleRecord& record, AxisNumbering numbering, u32 scope, i32 axis, KernelName& name)
{
    if (scope) return read_node_axis_name(record, axis, name);
    return read_axis_name(record, record.path_index, axis, numbering, name);
}

i32 read_cut_name(HandleRecord& record, AxisNumbering numbering, u32 scope, i32 axis, KernelName& name)
{
    if (i32 missing = read_plain_name(record, numbering, scope, axis, name)) return missing;
    u8 flags;
    const i32 missing = scope ? read_node_axis_name_cut(record, axis, flags)
                              : read_axis_name_cut(record, record.path_index, axis, numbering, flags);
    if (missing) return missing;
    if (flags & 1) name.length = std::min<u32>(name.length, 1);
    return 0;
}

i16 read_scoped_names(HandleRecord& record, AxisNumbering numbering, u32 scope, std::span<Name> names,
                      u32& count, decltype(read_plain_name)* read)
{
    i32 axes = std::min<i32>(record.node_work_area->system.ctrl_axes, MAX_AXES);
    if (!scope && read_numbered_axis_count(record, record.path_index, numbering, axes) != 0)
        return RC_UNKNOWN;
    return read_names(axes, names, count,
                      [&](i32 axis, KernelName& name) { return read(record, numbering, scope, axis, name); });
}

} // namespace

i16 read_exaxis_names(HandleRecord& record, u32 scope, std::span<Name> names, u32& count)
{
    return read_scoped_names(record, axis_numbering(record), scope, names, count, read_plain_name);
}

i16 read_exaxis_names_cut(HandleRecord& record, u32 scope, std::span<Name> names, u32& count)
{
    return read_scoped_names(record, axis_numbering(record), scope, names, count, read_cut_name);
}

namespace
{

// ---- What changes the name of an axis ----------------------------------------------------------------

// Parameters of axes.
constexpr u16 NAME_OPTIONS = 3115; // bit 2: the path's number follows the first character
constexpr u16 RELATIVE_LETTER = 3133;
constexpr u16 SECOND_NAME_USE = 8169; // bit 4: not in machine positions, bit 5: only there
constexpr u16 REPLACEMENT = 17101;

struct NameRules {
    u8 options[MAX_AXES];
    u8 letters[MAX_AXES];
    u8 relative_letters[MAX_AXES];
    u8 second_name_use[MAX_AXES];
    u8 replacements[MAX_AXES];
    Name second_names[MAX_AXES];
    bool has_replacements;     // in relative positions
    bool has_relative_letters; // the same: X is called U
    bool a_becomes_e;
    char path_number[3]; // empty: names go without
};

// Paths have numbers where there are several; hidden paths have none.
bool has_path_number(HandleRecord& record)
{
    const NodeConfig& config = record.node_work_area->config;
    const i32 hidden = config.hidden_path_flag ? config.hidden_path_count : 0;
    const i32 visible = record.node_work_area->system.path_count - hidden;
    return visible > 1 && record.path_index < visible;
}

bool a_becomes_e(HandleRecord& record, std::span<const Name> names)
{
    u8 enabled = 0, unless_e_exists = 0;
    read_param_bit(record, 9897, 0x01, enabled);
    if (!enabled || model_code_word(record) != letters_word({' ', '0'})) return false;
    read_param_bit(record, 3400, 0x04, unless_e_exists);
    return !unless_e_exists ||
           std::ranges::none_of(names, [](const Name& name) { return name.name[0] == 'E'; });
}

i16 read_lathe_rules(HandleRecord& record, AxisNumbering numbering, std::span<const Name> names,
                     NameRules& rules)
{
    u32 keeps_letters, keeps_names;
    if (read_param_axis_bytes(record, NAME_OPTIONS, rules.options, numbering) ||
        read_param_axis_bytes(record, RELATIVE_LETTER, rules.relative_letters, numbering) ||
        read_gcode_system(record, record.path_index, keeps_letters) ||
        read_axis_name_is_long(record, record.path_index, 0, keeps_names))
        return RC_UNKNOWN;
    rules.has_relative_letters = !keeps_letters;
    rules.a_becomes_e = a_becomes_e(record, names);
    if (!keeps_names && has_path_number(record))
        std::to_chars(rules.path_number, std::end(rules.path_number), record.path_index + 1);
    return RC_OK;
}

i16 read_name_rules(HandleRecord& record, AxisNumbering numbering, std::span<const Name> names,
                    bool second_names, NameRules& rules)
{
    if (read_param_axis_bytes(record, AXIS_LETTER, rules.letters, numbering)) return RC_UNKNOWN;
    if (second_names) {
        u32 count;
        const auto read = [&](i32 axis, KernelName& name) {
            return read_axis_second_name(record, record.path_index, axis, numbering, name);
        };
        if (read_param_axis_bytes(record, SECOND_NAME_USE, rules.second_name_use, numbering) ||
            read_names(static_cast<i32>(names.size()), rules.second_names, count, read))
            return RC_UNKNOWN;
    }
    rules.has_replacements = record.node_work_area->system.table153_flag6;
    if (rules.has_replacements && read_param_axis_bytes(record, REPLACEMENT, rules.replacements, numbering))
        return RC_UNKNOWN;
    return path_machine_type(record) == MT_LATHE ? read_lathe_rules(record, numbering, names, rules)
                                                 : i16{RC_OK};
}

// ---- The name of an axis -----------------------------------------------------------------------------

char relative_letter(char letter, bool a_becomes_e)
{
    constexpr std::string_view LETTERS = "XYZCA", RELATIVE = "UVWHE";
    const std::size_t place = LETTERS.find(letter);
    return place == LETTERS.npos || (letter == 'A' && !a_becomes_e) ? letter : RELATIVE[place];
}

Name build_axis_name(const NameRules& rules, u32 axis, const Name& plain, i16 kind)
{
    if (kind == NAME_PLAIN) return plain;
    const u8 second = kind == NAME_MACHINE ? 0x20 : 0x10;
    Name name = rules.second_name_use[axis] & second ? rules.second_names[axis] : plain;
    char letter = axis_name_char(rules.letters[axis]);
    if (kind == NAME_RELATIVE && rules.has_replacements) {
        if (rules.replacements[axis]) name.name[0] = static_cast<char>(rules.replacements[axis]);
    } else if (kind == NAME_RELATIVE && rules.has_relative_letters) {
        name.name[0] = relative_letter(name.name[0], rules.a_becomes_e);
        letter = axis_name_char(rules.relative_letters[axis]);
    }
    if (letter) name.name[0] = letter;
    if (kind != NAME_MACHINE && rules.path_number[0] && (rules.options[axis] & 0x04))
        std::ranges::copy(rules.path_number, name.name + 1);
    return name;
}

} // namespace

char axis_name_char(u8 value)
{
    if (value >= 1 && value <= 9) return static_cast<char>('0' + value);
    const bool shown = (value >= '0' && value <= '9') || (value >= 'A' && value <= 'Z');
    return shown ? static_cast<char>(value) : '\0';
}

i16 read_axis_names(HandleRecord& record, i16 kind, std::span<Name> names, u32& count)
{
    return read_axis_names_in(record, axis_numbering(record), kind, names, count);
}

i16 read_axis_names_in(HandleRecord& record, AxisNumbering numbering, i16 kind, std::span<Name> names,
                       u32& count)
{
    const bool second_names = record.options[OPTION_SECOND_NAMES] && kind >= SECOND_NAMES + NAME_EACH;
    if (second_names) kind -= SECOND_NAMES;
    if (kind < NAME_EACH || kind > NAME_RELATIVE) return RC_ATTRIBUTE;
    if (kind == NAME_PLAIN) return read_scoped_names(record, numbering, 0, names, count, read_plain_name);

    Name plain[MAX_AXES];
    u32 axes;
    if (i16 failed = read_scoped_names(record, numbering, 0, plain, axes, read_plain_name)) return failed;
    const i16 first = kind == NAME_EACH ? i16{NAME_PLAIN} : kind;
    const i16 last = kind == NAME_EACH ? i16{NAME_RELATIVE} : kind;
    if (names.size() < axes * (last - first + 1)) return RC_LENGTH;

    count = 0;
    if (axes == 0) return RC_OK;
    NameRules rules{};
    if (i16 failed = read_name_rules(record, numbering, std::span(plain, axes), second_names, rules))
        return failed;
    for (u32 axis = 0; axis < axes; ++axis)
        for (i16 each = first; each <= last; ++each)
            names[count++] = build_axis_name(rules, axis, plain[axis], each);
    return RC_OK;
}

// ---- Spindles ----------------------------------------------------------------------------------------

namespace
{

constexpr i16 NO_SPINDLES = -2; // the result for callers, too

// A spindle that is only called S gets its number in the path.
i32 read_numbered_name(HandleRecord& record, u32 path, i32 spindle, KernelName& name)
{
    if (i32 missing = read_spindle_name(record, path, spindle, name)) return missing;
    if (std::string_view(name.text, name.length) != "S") return 0;
    u32 stays_alone;
    if (i32 missing = read_spindle_name_word(record, path, 0, stays_alone)) return missing;
    if (!stays_alone)
        name.length = std::to_chars(name.text + 1, std::end(name.text), spindle + 1).ptr - name.text;
    return 0;
}

} // namespace

i16 read_spindle_names(HandleRecord& record, i16 kind, std::span<Name> names, u32& count)
{
    constexpr i32 SELECTED = -1;
    const u32 path = record.path_index;
    if (kind == NAME_OF_ACTIVE)
        return read_names(1, names, count, [&](i32, KernelName& name) {
            return read_spindle_name(record, path, SELECTED, name);
        });
    if (kind != NAMES_OF_ALL && kind != -1) return RC_ATTRIBUTE;
    i32 spindles;
    if (read_path_spindle_count(record, path, spindles) != 0) return RC_UNKNOWN;
    return read_names(spindles, names, count, [&](i32 spindle, KernelName& name) {
        return read_numbered_name(record, path, spindle, name);
    });
}

i16 read_counted_names(HandleRecord& record, CountType type, std::span<Name, MAX_AXES> names, u16& count)
{
    u32 named;
    std::ranges::fill(names, Name{});
    if (i16 failed = read_axis_count(record, type, &count)) return failed;
    if (type == COUNT_SERVOS) return read_axis_names(record, NAME_PLAIN, names, named);
    return read_spindle_names(record, type == COUNT_SPINDLES ? NAMES_OF_ALL : NAME_OF_ACTIVE, names, named);
}

i16 read_exspindle_names(HandleRecord& record, u32 scope, std::span<Name> names, u32& count)
{
    if (!scope) {
        const i16 result = read_spindle_names(record, 0, names, count);
        return result == RC_OK && count == 0 ? NO_SPINDLES : result;
    }
    const i32 spindles = std::min<i32>(record.node_work_area->system.ctrl_spindles, MAX_SPINDLES);
    if (spindles == 0) return NO_SPINDLES;
    return read_names(spindles, names, count, [&](i32 spindle, KernelName& name) {
        i32 path, index;
        if (locate_node_spindle(record, spindle, path, index) != 0) return TABLE_ABSENT;
        return read_numbered_name(record, path, index, name);
    });
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

// Hands out as many names as the caller has room for, and as much of each as its record holds.
template <typename Record, typename Argument>
i16 copy_names(HandleRecord& record, i16 (*read)(HandleRecord&, Argument, std::span<Name>, u32&),
               std::type_identity_t<Argument> argument, i16* count, Record* records)
{
    std::array<Name, MAX_AXES> names;
    u32 length;
    if (*count <= 0) return RC_LENGTH;
    if (i16 failed = read(record, argument, names, length)) return failed;
    *count = static_cast<i16>(std::min<u32>(*count, length));
    for (i16 i = 0; i < *count; ++i) std::memcpy(&records[i], &names[i], sizeof(Record));
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdaxisname(u16 handle, i16* count, AxisNameRecord* names)
{
    return framed(handle, {count, names}, [&](HandleRecord& record) -> i16 {
        return copy_names(record, read_axis_names, NAME_PLAIN, count, names);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdspdlname(u16 handle, i16* count, SpindleNameRecord* names)
{
    return framed(handle, {count, names}, [&](HandleRecord& record) -> i16 {
        return copy_names(record, read_spindle_names, 0, count, names);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdspdlnamem(u16 handle, i16* count, SpindleNameRecord* names)
{
    return cnc_rdspdlname(handle, count, names);
}

KALEP_EXPORT i16 KALEP_CALL cnc_exaxisname(u16 handle, i16 type, i16* count, ExAxisNameRecord* names)
{
    return framed(handle, {count, names}, [&](HandleRecord& record) -> i16 {
        switch (type) {
        case 0:
            return copy_names(record, read_axis_names, NAME_PLAIN, count, names);
        case 1:
            return copy_names(record, read_spindle_names, 0, count, names);
        default:
            return RC_ATTRIBUTE;
        }
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_exaxisname2(u16 handle, i16 type, u32 scope, i16* count,
                                            ExAxisNameRecord* names)
{
    return framed(handle, {count, names}, [&](HandleRecord& record) -> i16 {
        switch (type) {
        case 0:
            return copy_names(record, read_exaxis_names, scope, count, names);
        case 1:
            return copy_names(record, read_exspindle_names, scope, count, names);
        case 2:
            return copy_names(record, read_exaxis_names_cut, scope, count, names);
        default:
            return RC_ATTRIBUTE;
        }
    });
}
