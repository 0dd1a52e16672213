#include "cnc/machine/maintenance.h"

#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/records.h"
#include "core/text/text.h"

namespace kalep
{

namespace
{

constexpr i32 ITEMS = 10; // fewer than a request carries
constexpr RecordLayout ITEM = "t62 2*x8 4*i32"_record;

enum Kind : u16 { CLEAR = 0, NAMES = 1, SECOND_VALUES = 3, THIRD_VALUES = 4, EVERYTHING = 0xFFFF };

template <typename Item>
i16 cut_range(i32 first, std::span<Item>& items)
{
    if (first < 1 || first > ITEMS) return RC_NUMBER;
    if (items.empty()) return RC_LENGTH;
    items = items.first(std::min<std::size_t>(items.size(), ITEMS + 1 - first));
    return RC_OK;
}

i16 send_items(HandleRecord& record, i32 first, u16 kind, std::span<const MaintItemRecord> items)
{
    MaintItemRecord sent[ITEMS] = {};
    for (u32 i = 0; i < items.size(); ++i) copy_fields<ITEM>(items[i], sent[i]);
    return ask(record, {.command = 0x2085,
                        .arg1 = first,
                        .arg2 = static_cast<i16>(kind),
                        .arg3 = items.size(),
                        .data = std::span(sent, items.size())});
}

i16 clear_items(HandleRecord& record, i32 first, u32 count)
{
    MaintItemRecord empty[ITEMS] = {};
    for (MaintItemRecord& item : empty) item.name[0] = ' ';
    if (i16 failed = send_items(record, first, EVERYTHING, std::span(empty, count))) return failed;
    for (MaintItemRecord& item : empty) item.name[0] = '\0';
    return send_items(record, first, NAMES, std::span(empty, count));
}

} // namespace

i16 cnc_rdpm_mcnitem_impl(HandleRecord& record, i32 first, std::span<MaintItemName> names, u32& count)
{
    count = 0;
    if (i16 wrong = cut_range(first, names)) return wrong;
    const Piece read =
        ask_list(record, {.command = 0x105F, .arg1 = first, .arg2 = names.size()}, room_for(names));
    count = read.count;
    return read.result;
}

i16 cnc_wrpm_mcnitem_impl(HandleRecord& record, i32 first, std::span<const MaintItemName> names)
{
    if (i16 wrong = cut_range(first, names)) return wrong;
    for (u32 i = 0; i < names.size(); ++i)
        if (!has_end(names[i].name)) return refuse(record, RC_DATA, 1, first + i);
    return ask(record, {.command = 0x2084, .arg1 = first, .arg2 = names.size(), .data = names});
}

i16 cnc_rdpm_item_impl(HandleRecord& record, i32 first, std::span<MaintItemRecord> items, u32& count)
{
    count = 0;
    if (i16 wrong = cut_range(first, items)) return wrong;
    MaintItemRecord answer[ITEMS];
    const Piece read = ask_list(record, {.command = 0x1061, .arg1 = first, .arg2 = items.size()},
                                room_for(std::span(answer, items.size())));
    count = read.count;
    for (u32 i = 0; i < count; ++i) copy_fields<ITEM>(answer[i], items[i]);
    return read.result;
}

i16 cnc_wrpm_item_impl(HandleRecord& record, i32 first, u16 kind, std::span<const MaintItemRecord> items)
{
    if (i16 wrong = cut_range(first, items)) return wrong;
    const auto check = [&](Kind field, auto is_right) -> i16 {
        if (kind != field && kind != EVERYTHING) return RC_OK;
        for (u32 i = 0; i < items.size(); ++i)
            if (!is_right(items[i])) return refuse(record, RC_DATA, field, first + i);
        return RC_OK;
    };
    if (i16 wrong = check(NAMES, [](const auto& item) { return item.name[0] && has_end(item.name); }))
        return wrong;
    if (i16 wrong = check(SECOND_VALUES, [](const auto& item) { return item.values[1] >= 0; })) return wrong;
    if (i16 wrong = check(THIRD_VALUES, [](const auto& item) { return item.values[2] >= 0; })) return wrong;
    return kind == CLEAR ? clear_items(record, first, items.size()) : send_items(record, first, kind, items);
}

i16 cnc_save_maint_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x2134, .type = DATA_WORDS});
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

template <typename Item>
i16 read_items(u16 handle, i16 (*read)(HandleRecord&, i32, std::span<Item>, u32&), i16 first, i16* count,
               Item* items)
{
    return framed<Gate::capability>(handle, {count, items}, [=](HandleRecord& record) {
        u32 came;
        const i16 result = read(record, first, std::span(items, std::max<i16>(*count, 0)), came);
        if (result == RC_OK) *count = static_cast<i16>(came);
        return result;
    });
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdpm_mcnitem(u16 handle, i16 first, i16* count, MaintItemName* names)
{
    return read_items(handle, cnc_rdpm_mcnitem_impl, first, count, names);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdpm_item(u16 handle, i16 first, i16* count, MaintItemRecord* items)
{
    return read_items(handle, cnc_rdpm_item_impl, first, count, items);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrpm_mcnitem(u16 handle, i16 first, i16 count, const MaintItemName* names)
{
    return framed<Gate::capability>(handle, {names}, [=](HandleRecord& record) {
        return cnc_wrpm_mcnitem_impl(record, first, std::span(names, std::max<i16>(count, 0)));
    });
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrpm_item(u16 handle, i16 first, u16 kind, i16 count,
                                          const MaintItemRecord* items)
{
    return framed<Gate::capability>(handle, {items}, [=](HandleRecord& record) {
        return cnc_wrpm_item_impl(record, first, kind, std::span(items, std::max<i16>(count, 0)));
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_save_maint(u16 handle)
{
    return framed<cnc_save_maint_impl, Gate::capability>(handle);
}
KALEP_EXPORT i16 KALEP_CALL cnc_clear_maint(u16 handle)
{
    return framed<Gate::capability>(handle, {}, [](HandleRecord& record) {
        return ask(record, {.command = 0x2135, .type = DATA_WORDS});
    });
}
