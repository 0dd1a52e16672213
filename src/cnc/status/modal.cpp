#include "cnc/status/modal.h"

#include <algorithm>
#include <string_view>

#include <kalep/modal.h>

#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/numbers.h"
#include "core/tables/command_buffer.h"
#include "core/tables/gcode_tables.h"
#include "core/tables/modal_values.h"
#include "core/tables/path_tables.h"

namespace kalep
{

namespace
{

// Types, as cnc/status/modal.h tells them.
constexpr i16 ALL = -1;
constexpr i16 ONE_SHOT = -2, ONE_SHOT_GROUP = 100; // of G codes: those that hold in this block only
constexpr i16 EACH_AXIS = -2, FIRST_AXIS = 100;    // of values

constexpr u32 MOST_AXES = 8;
constexpr u32 MOST_VALUES = 20; // that stay in force

// ---- G codes -----------------------------------------------------------------------------------------

ModalGCode modal_gcode(const GCodeItem& item)
{
    return {static_cast<u8>(item.code), static_cast<u8>(item.flags >> 7)};
}

i16 read_modal_gcode_bytes(HandleRecord& record, ModalSet set, i16 type, i32 block,
                           std::span<ModalGCode> codes, u32& count)
{
    constexpr u32 GROUPS = 25, GROUPS_BG = 21;
    if (type >= static_cast<i16>(GROUPS)) return RC_NUMBER;
    const u32 wanted = type != ALL ? 1 : set == ModalSet::foreground ? GROUPS : GROUPS_BG;
    if (codes.size() < wanted) return RC_LENGTH;

    GCodeItem items[GROUPS];
    u32 read = 0;
    read_gcode_table(record, set, record.path_index, block, type, std::span(items, wanted), read);
    std::fill_n(codes.begin(), wanted, ModalGCode{});
    for (const GCodeItem& item : std::span(items, read))
        codes[type == ALL ? item.group : 0] = modal_gcode(item);
    count = wanted;
    return RC_OK;
}

i16 read_modal_gcode_ext(HandleRecord& record, ModalSet set, i32 block, std::span<ModalGCode> codes,
                         u32& count)
{
    GCodeItem item[1]{};
    u32 read;
    read_gcode_ext_table(record, set, record.path_index, block, 0, item, read);
    codes[0] = modal_gcode(item[0]);
    count = 1;
    return RC_OK;
}

// ---- A value -----------------------------------------------------------------------------------------

u32 count_digits(i32 value)
{
    u32 digits = 1;
    while (value /= 10) ++digits;
    return digits;
}

// Parameters say how many digits the codes of auxiliary functions have.
u32 read_code_digits(HandleRecord& record, u16 parameter)
{
    u8 digits[1] = {};
    read_param_axis_bytes(record, parameter, digits);
    return digits[0] ? digits[0] : 8;
}

u32 digits_of(HandleRecord& record, const ModalValueItem& item, bool is_axis, i32 value)
{
    if (!is_axis && item.number == 1) return read_code_digits(record, 3033); // the second auxiliary function
    switch (item.letter) {
    case 'M':
        return read_code_digits(record, 3030);
    case 'S':
        return read_code_digits(record, 3031);
    case 'T':
        return read_code_digits(record, 3032);
    default:
        return count_digits(value);
    }
}

ModalDataItem modal_value_to_data(HandleRecord& record, const ModalValueItem& item, bool is_axis)
{
    const bool is_given = item.flags & VALUE_GIVEN;
    const bool has_point = item.flags & VALUE_WITH_POINT;
    f64 value = item.value;
    u32 decimals = item.decimals;
    if (is_axis && is_given && has_point)
        set_decimals(value, decimals, axis_decimal_digits(record, item.number - 1));
    scale_to_9_digits(value, decimals);

    ModalDataItem data{.value = f64_to_i32(value)};
    if (!is_axis) data.decimals = static_cast<i16>(decimals);
    if (is_given) data.flags |= digits_of(record, item, is_axis, data.value);
    if (item.flags & 0x0020) data.flags |= 0x20;
    if (is_axis || has_point) data.flags |= 0x40;
    if (item.flags & VALUE_COMMANDED) data.flags |= 0x80;
    return data;
}

// ---- Letters -----------------------------------------------------------------------------------------

// By their types. The M codes of a block have several: the first one has the number 0, the others 2 to 5.
constexpr std::string_view LETTERS = "ABCDEFHIJKLMMMMMNOPQRSTUVWXYZ";
constexpr i16 FIRST_M_CODE = LETTERS.find('M');
static_assert(LETTERS.size() == MODAL_LETTERS);

template <typename Item>
bool is_of_type(const Item& item, i16 type)
{
    if (item.letter != LETTERS[type]) return false;
    return item.letter != 'M' || item.number == (type == FIRST_M_CODE ? 0 : type - FIRST_M_CODE + 1);
}

void read_letter(HandleRecord& record, ModalSet set, i16 type, i32 block, ModalDataItem& data)
{
    const u32 path = record.path_index;
    const CmdItems programmed = current_cmd_items(record, path);
    const auto is_wanted = [=](const CmdBufferItem& item) { return is_of_type(item, type); };
    const auto item = std::ranges::find_if(programmed.all(), is_wanted);
    ModalValueItem values[MOST_VALUES];
    u32 count = 0;
    if (item != programmed.all().end())
        read_item_values(record, set, path, block, {item, 1}, values, count);
    else
        read_modal_value_table(record, set, path, block, values, count);
    const auto value = std::ranges::find(values, values + count, LETTERS[type], &ModalValueItem::letter);
    if (value != values + count) data = modal_value_to_data(record, *value, false);
}

// What is in the command buffer hides the values that stay in force.
void read_letters(HandleRecord& record, ModalSet set, i32 block, std::span<ModalDataItem> items)
{
    const u32 path = record.path_index;
    ModalValueItem values[MOST_VALUES];
    const auto take = [&](const ModalValueItem& value) {
        for (i16 type = 0; type < static_cast<i16>(items.size()); ++type)
            if (is_of_type(value, type)) items[type] = modal_value_to_data(record, value, false);
    };

    u32 count = 0;
    read_modal_value_table(record, set, path, block, values, count);
    for (const ModalValueItem& value : std::span(values, count))
        if (value.letter != 'M' && value.letter != 'S' && value.letter != 'T') take(value);

    count = 0;
    read_item_values(record, set, path, block, current_cmd_items(record, path).all(), values, count);
    for (const ModalValueItem& value : std::span(values, count)) take(value);
}

// ---- Axes --------------------------------------------------------------------------------------------

void read_axes(HandleRecord& record, ModalSet set, i32 axis, i32 block, std::span<ModalDataItem> items)
{
    u8 always_with_point = 0;
    read_param_bit(record, 3401, 0x01, always_with_point);
    ModalValueItem values[MOST_AXES];
    u32 count = 0;
    read_axis_modal_values(record, set, record.path_index, block, axis, std::span(values, items.size()),
                           count);
    for (u32 i = 0; i < count; ++i) {
        if (always_with_point) values[i].flags |= VALUE_WITH_POINT;
        items[i] = modal_value_to_data(record, values[i], true);
    }
}

} // namespace

i16 read_modal_gcodes(HandleRecord& record, ModalSet set, i16 type, i16 block, std::span<ModalGCode> codes,
                      u32& count)
{
    if (block > 2) return RC_ATTRIBUTE;
    if (codes.empty()) return RC_LENGTH;
    const i32 kernel_block = CURRENT_BLOCK + block;
    if (type == ONE_SHOT || type == ONE_SHOT_GROUP)
        return read_modal_gcode_ext(record, set, kernel_block, codes, count);
    if (type < ALL || type > 99) return RC_NUMBER;
    return read_modal_gcode_bytes(record, set, type, kernel_block, codes, count);
}

i16 read_modal_data(HandleRecord& record, ModalSet set, i16 type, i16 block, std::span<ModalDataItem> items,
                    u32& count)
{
    if (block > 2) return RC_ATTRIBUTE;
    const bool is_letter = type >= 0 && type < static_cast<i16>(MODAL_LETTERS);
    const bool is_axis = type >= FIRST_AXIS && type < static_cast<i16>(FIRST_AXIS + MOST_AXES);
    if (!is_letter && !is_axis && type != ALL && type != EACH_AXIS) return RC_NUMBER;
    const u32 wanted = type == ALL ? MODAL_LETTERS : type == EACH_AXIS ? MOST_AXES : 1;
    if (items.size() < wanted) return RC_LENGTH;

    items = items.first(wanted);
    std::ranges::fill(items, ModalDataItem{});
    const i32 kernel_block = CURRENT_BLOCK + block;
    if (is_letter)
        read_letter(record, set, type, kernel_block, items[0]);
    else if (type == ALL)
        read_letters(record, set, kernel_block, items);
    else
        read_axes(record, set, is_axis ? type - FIRST_AXIS : ALL, kernel_block, items);
    count = wanted;
    return RC_OK;
}

// ---- What callers ask for ----------------------------------------------------------------------------

namespace
{

enum ModalType : i16 {
    MODAL_ALL_GCODES = -5,
    MODAL_ONE_SHOT_GCODE = -4,
    MODAL_ALL_AXES = -3,
    MODAL_ALL_LETTERS = -2,
    MODAL_GCODES = -1,
    MODAL_LETTER = 100, // the first of 100, as those that follow
    MODAL_AXIS = 200,
    MODAL_ONE_SHOT_GROUP = 300,
    MODAL_TYPES_END = 400,
};

i16 copy_gcodes(HandleRecord& record, ModalSet set, i16 type, i16 block, ModalRecord* modal)
{
    constexpr u32 GROUPS = 21; // without MODAL_ALL_GCODES
    ModalGCode codes[sizeof modal->data.gcodes];
    u32 count;
    i16 groups = type;
    if (type == MODAL_ALL_GCODES) groups = ALL;
    if (type == MODAL_ONE_SHOT_GCODE) groups = ONE_SHOT;
    if (type >= MODAL_ONE_SHOT_GROUP) groups = type - MODAL_ONE_SHOT_GROUP + ONE_SHOT_GROUP;
    if (i16 failed = read_modal_gcodes(record, set, groups, block, codes, count)) return failed;
    if (type == MODAL_GCODES) count = std::min(count, GROUPS);
    for (u32 i = 0; i < count; ++i)
        modal->data.gcodes[i] = static_cast<u8>(codes[i].code | (codes[i].flag & 1) << 7);
    return RC_OK;
}

// The order in which callers get letters. W paths don't have the last two, which are M codes.
constexpr std::string_view LETTERS_SHOWN = "BDEFHLMSTRPQACIJKNOUVWXYZ";
constexpr i16 shown_letter(u32 index)
{
    if (index < LETTERS_SHOWN.size()) return static_cast<i16>(LETTERS.find(LETTERS_SHOWN[index]));
    return static_cast<i16>(FIRST_M_CODE + 1 + index - LETTERS_SHOWN.size());
}

i16 copy_values(HandleRecord& record, ModalSet set, i16 type, i16 block, ModalRecord* modal)
{
    const u32 letters = path_is_w_type(record) ? LETTERS_SHOWN.size() : LETTERS_SHOWN.size() + 2;
    i16 wanted;
    if (type == MODAL_ALL_LETTERS)
        wanted = ALL;
    else if (type == MODAL_ALL_AXES)
        wanted = EACH_AXIS;
    else if (type >= MODAL_AXIS)
        wanted = type - MODAL_AXIS + FIRST_AXIS;
    else if (static_cast<u32>(type - MODAL_LETTER) < letters)
        wanted = shown_letter(type - MODAL_LETTER);
    else
        return RC_NUMBER;

    ModalDataItem items[MODAL_LETTERS];
    u32 count;
    if (i16 failed = read_modal_data(record, set, wanted, block, items, count)) return failed;
    if (type == MODAL_ALL_LETTERS) count = letters;
    for (u32 i = 0; i < count; ++i) {
        const ModalDataItem& item = items[type == MODAL_ALL_LETTERS ? shown_letter(i) : i];
        ModalValue& value = modal->data.values[i];
        value.value = item.value;
        value.flags = static_cast<u8>(item.flags);
        value.decimals = static_cast<i8>(item.decimals);
    }
    return RC_OK;
}

// Types are looked at before the handle.
i16 read_modal(u16 handle, ModalSet set, i16 type, i16 block, ModalRecord* modal)
{
    if (!modal) return RC_DATA;
    modal->type = type;
    modal->block = block;
    if (type < MODAL_ALL_GCODES || type >= MODAL_TYPES_END) return RC_NUMBER;
    const bool values = type == MODAL_ALL_AXES || type == MODAL_ALL_LETTERS ||
                        (type >= MODAL_LETTER && type < MODAL_ONE_SHOT_GROUP);
    return values ? framed<copy_values>(handle, set, type, block, modal)
                  : framed<copy_gcodes>(handle, set, type, block, modal);
}

// A G code as one number, 0 when there is none.
template <auto read_table>
i32 gcode_word(HandleRecord& record, i32 group)
{
    GCodeItem item[1]{};
    u32 count;
    read_table(record, ModalSet::foreground, record.path_index, CURRENT_BLOCK, group, std::span(item), count);
    return static_cast<i32>(item[0].code | (item[0].flags & 0x80) << 9);
}

} // namespace

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_modal(u16 handle, i16 type, i16 block, ModalRecord* modal)
{
    return read_modal(handle, ModalSet::foreground, type, block, modal);
}
KALEP_EXPORT i16 KALEP_CALL cnc_modal_bg(u16 handle, i16 type, i16 block, ModalRecord* modal)
{
    return read_modal(handle, ModalSet::background, type, block, modal);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmodalval(u16 handle, i16 type, i32* value)
{
    return framed(handle, {value}, [&](HandleRecord& record) -> i16 {
        const u32 path = record.path_index;
        if (type == 0) {
            u32 program;
            if (read_main_program_number(record, path, program) != 0) return RC_UNKNOWN;
            *value = static_cast<i32>(program);
            return RC_OK;
        }
        if (type == 1 || type == 2) {
            const OnAddress address = type == 1 ? OnAddress::o : OnAddress::n;
            return read_on_value(record, path, address, *value) == 0 ? RC_OK : RC_UNKNOWN;
        }
        if (type >= 200 && type < 250)
            *value = gcode_word<read_gcode_table>(record, type - 200);
        else if (type >= 300 && type < 304)
            *value = gcode_word<read_gcode_ext_table>(record, type - 300);
        else
            return RC_ATTRIBUTE;
        return RC_OK;
    });
}
