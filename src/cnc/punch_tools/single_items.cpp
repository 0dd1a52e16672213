#include "cnc/punch_tools/single_items.h"

#include <array>

#include "cnc/punch_tools/control_data.h"
#include "cnc/punch_tools/punch_data.h"
#include "core/handle/frame.h"
#include "core/handle/path.h"

namespace kalep
{

namespace
{

// ---- Values in their records -------------------------------------------------------------------------

// `size`: of an integer, as the controller stores it.
template <typename Record>
void get_value(const Record& record, const PunchItem& item, i16 size, u16& form, PunchToolItem& value)
{
    i32& first = value.first.value;
    form = READ_WORD;
    switch (item.form) {
    case ItemForm::byte:
        first = get_field<i8>(record, item.place);
        return;
    case ItemForm::word:
        first = get_field<i16>(record, item.place);
        return;
    case ItemForm::plain_word:
        first = get_field<u16>(record, item.place);
        return;
    case ItemForm::integer:
        form = size == 2 ? READ_WORD : size == 4 ? READ_VALUE : READ_NOTHING;
        if (form != READ_NOTHING) first = get_field<i32>(record, item.place);
        return;
    case ItemForm::two_values:
        form = READ_TWO_VALUES;
        value.second = get_field<i32>(record, item.place + sizeof(i32));
        break;
    default:
        form = READ_VALUE;
        value.decimals = get_field<i8>(record, item.decimals);
    }
    first = get_field<i32>(record, item.place);
}

// False when the item can't be written, for its size.
template <typename Record>
bool put_value(Record& record, const PunchItem& item, i16 size, const PunchToolItem& value)
{
    const i32 first = value.first.value;
    switch (item.form) {
    case ItemForm::byte:
        put_field(record, item.place, static_cast<u8>(first));
        return true;
    case ItemForm::word:
    case ItemForm::plain_word:
        put_field(record, item.place, static_cast<u16>(first));
        return true;
    case ItemForm::integer:
        put_field(record, item.place, size == 2 ? static_cast<i16>(first) : first);
        return size == 2 || size == 4;
    case ItemForm::two_values:
        put_field(record, item.place + sizeof(i32), value.second);
        break;
    default:
        put_field(record, item.decimals, static_cast<i8>(value.decimals));
    }
    put_field(record, item.place, first);
    return true;
}

// 0: any.
i16 write_form(const PunchItem& item, i16 size)
{
    switch (item.form) {
    case ItemForm::byte:
    case ItemForm::word:
    case ItemForm::plain_word:
        return PUNCH_WORD;
    case ItemForm::integer:
        return size == 2 ? PUNCH_WORD : size == 4 ? PUNCH_VALUE : 0;
    case ItemForm::two_values:
        return PUNCH_TWO_VALUES;
    default:
        return PUNCH_VALUE;
    }
}

// ---- Which item is meant -----------------------------------------------------------------------------

constexpr PunchItem CONTROL_ITEMS[] = {
    {offsetof(ToolCtlData, item1), ItemForm::plain_word},
    {offsetof(ToolCtlData, item2), ItemForm::word},
    {offsetof(ToolCtlData, item3), ItemForm::integer}, // stored like item 1 of the tools
    {offsetof(ToolCtlData, item4), ItemForm::value, offsetof(ToolCtlData, decimals)},
    {offsetof(ToolCtlData, item5), ItemForm::two_values},
};

// The items of tools as callers count them, by their bits.
template <typename Tool>
constexpr std::array<u8, 13> BITS{0, 5, 1, 2, 3, 4, 6, 9, 10, 11, 12, 8, 7};
template <>
constexpr std::array<u8, 9> BITS<MultiToolRecord>{0, 2, 4, 5, 6, 7, 8, 1, 3};

// The first items of tools are only written in their own form.
template <typename Tool>
constexpr u32 ITEMS_WITH_FORM = std::is_same_v<Tool, ToolDataRecord> ? 3 : 0;

struct Meant {
    const PunchItem* item;
    i16 size;
    u16 bit;
};

i16 find_control_item(HandleRecord& record, u16 index, Meant& meant)
{
    if (index >= std::size(CONTROL_ITEMS)) return RC_ATTRIBUTE;
    meant = {&CONTROL_ITEMS[index], 0, static_cast<u16>(1 << index)};
    if (meant.item->form != ItemForm::integer) return RC_OK;
    ToolDataInfo info;
    if (i16 failed = cnc_rdtoolinfo_impl(record, &info)) return failed;
    meant.size = info.sizes[0];
    return RC_OK;
}

template <typename Tool>
i16 find_tool_item(HandleRecord& record, i32 tool, u16 index, ToolDataInfo& info, Meant& meant)
{
    const ToolKind& kind = KIND_OF<Tool>;
    if (i16 failed = cnc_rdtoolinfo_impl(record, &info)) return failed;
    if (tool < 1 || tool > info.*kind.highest) return RC_NUMBER;
    if (index >= BITS<Tool>.size()) return RC_ATTRIBUTE;
    const u8 bit = BITS<Tool>[index];
    meant = {&kind.items[bit], (info.*kind.sizes)[bit], static_cast<u16>(1 << bit)};
    return meant.size ? RC_OK : RC_ATTRIBUTE;
}

// ---- Reading and writing -----------------------------------------------------------------------------

i16 read_control(HandleRecord& record, u16& form, PunchToolItem& value)
{
    ToolCtlData data;
    Meant meant;
    if (i16 failed = cnc_rdtlctldata_impl(record, &data)) return failed;
    if (i16 failed = find_control_item(record, value.item, meant)) return failed;
    get_value(data, *meant.item, meant.size, form, value);
    return RC_OK;
}

i16 write_control(HandleRecord& record, i16 form, const PunchToolItem& value)
{
    Meant meant;
    if (i16 failed = find_control_item(record, value.item, meant)) return failed;
    ToolCtlData data{.items = meant.bit};
    const i16 wanted = write_form(*meant.item, meant.size);
    if (wanted && form != wanted) return RC_LENGTH;
    return put_value(data, *meant.item, meant.size, value) ? cnc_wrtlctldata_impl(record, &data) : i16{RC_OK};
}

template <typename Tool>
i16 read_tool(HandleRecord& record, i32 number, u16& form, PunchToolItem& value)
{
    ToolDataInfo info;
    Meant meant;
    if (i16 failed = find_tool_item<Tool>(record, number, value.item, info, meant)) return failed;
    Tool tool;
    if (read_tool_records(record, info, number, std::span(&tool, 1)) != 0) return RC_NOT_AVAILABLE;
    get_value(tool, *meant.item, meant.size, form, value);
    return RC_OK;
}

template <typename Tool>
i16 write_tool(HandleRecord& record, i32 number, i16 form, const PunchToolItem& value)
{
    ToolDataInfo info;
    Meant meant;
    if (i16 failed = find_tool_item<Tool>(record, number, value.item, info, meant)) return failed;
    const i16 wanted = value.item < ITEMS_WITH_FORM<Tool> ? write_form(*meant.item, meant.size) : i16{0};
    if (wanted && form != wanted) return RC_LENGTH;
    Tool tool{};
    if (put_value(tool, *meant.item, meant.size, value)) tool.items = meant.bit;
    return write_tool_records(record, static_cast<i16>(number), std::span<const Tool>(&tool, 1)).result;
}

// The number of a multi-tool; -1 when the number stands for something else.
i32 multi_tool_of(HandleRecord& record, u16 number)
{
    constexpr u16 FIRST = 5000;
    const PathBlock& path = path_block(record);
    const u16 tools = path.has_punch_tool_data ? FIRST : 200;
    if (!path.has_punch_multi_tools || number <= tools) return -1;
    return static_cast<u16>(number - FIRST);
}

} // namespace

i16 cnc_rd1punchtl_ex_impl(HandleRecord& record, u16* form, PunchToolItem* item)
{
    if (i16 failed = check_punch_option(record)) return failed;
    const i32 multi_tool = multi_tool_of(record, item->number);
    if (multi_tool >= 0) return read_tool<MultiToolRecord>(record, multi_tool, *form, *item);
    if (item->number == 0) return read_control(record, *form, *item);
    return read_tool<ToolDataRecord>(record, item->number, *form, *item);
}

i16 cnc_wrpunchtl_ex_impl(HandleRecord& record, i16 form, const PunchToolItem* item)
{
    if (i16 failed = check_punch_option(record)) return failed;
    const i32 multi_tool = multi_tool_of(record, item->number);
    if (multi_tool >= 0) return write_tool<MultiToolRecord>(record, multi_tool, form, *item);
    if (item->number == 0) return write_control(record, form, *item);
    return write_tool<ToolDataRecord>(record, item->number, form, *item);
}

i16 cnc_rd2punchtl_ex_impl(HandleRecord& record, u16* form, PunchToolItem2* item)
{
    if (i16 failed = check_punch_option(record)) return failed;
    if (item->key == 0) return RC_NUMBER;
    u32 answer[5];
    const i16 result =
        ask_patiently(record, {.command = 0x220C, .arg1 = item->key, .type = DATA_WORDS}, std::span(answer));
    if (result != RC_OK) return refused_as(RC_NUMBER, result); // there is no such key

    PunchToolItem found{.number = static_cast<u16>(answer[0]), .item = item->item};
    if (item->item == 0) {
        found.first.value = found.number;
        *form = READ_WORD;
    } else if (i16 failed = cnc_rd1punchtl_ex_impl(record, form, &found))
        return failed;
    item->first = found.first;
    item->second = found.second;
    item->decimals = found.decimals;
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

// Callers get and give only what belongs to the form.
template <typename Item>
void copy_value(const Item& from, u16 form, Item& to)
{
    to.decimals = from.decimals;
    if (form == READ_WORD || form == PUNCH_WORD) to.first.word = from.first.word;
    if (form == READ_VALUE || form == PUNCH_VALUE) to.first.value = from.first.value;
    if (form == READ_TWO_VALUES || form == PUNCH_TWO_VALUES) {
        to.first.value = from.first.value;
        to.second = from.second;
    }
}

template <auto read, typename Item>
i16 read_item(HandleRecord& record, Item* item)
{
    u16 form = READ_NOTHING;
    Item found = *item;
    found.first.value = found.second = found.decimals = 0;
    const i16 result = read(record, &form, &found);
    if (result == RC_OK) copy_value(found, form, *item);
    return result;
}

i16 write_item(HandleRecord& record, i16 form, const PunchToolItem* item)
{
    if (form != PUNCH_WORD && form != PUNCH_VALUE && form != PUNCH_TWO_VALUES) return RC_LENGTH;
    PunchToolItem written{.number = item->number, .item = item->item};
    copy_value(*item, form, written);
    return cnc_wrpunchtl_ex_impl(record, form, &written);
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rd1punchtl_ex(u16 handle, PunchToolItem* item)
{
    return framed<read_item<cnc_rd1punchtl_ex_impl, PunchToolItem>, Gate::capability>(handle, item);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rd2punchtl_ex(u16 handle, PunchToolItem2* item)
{
    return framed<read_item<cnc_rd2punchtl_ex_impl, PunchToolItem2>, Gate::capability>(handle, item);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrpunchtl_ex(u16 handle, i16 form, const PunchToolItem* item)
{
    return framed<write_item, Gate::capability>(handle, form, item);
}
