/*
 * Selects and reports the offset numbers used for quick setting, and sends measured values to the
 * controller. The setters check their numbers and then ask; the getters read tables of the current
 * path through one shared template. Both widths of measured value meet in write_measured_value,
 * which differs for them in data type and number of items.
 */
#include "cnc/offsets/quick_setting.h"

#include <algorithm>

#include "core/handle/frame.h"
#include "core/link/ask.h"
#include "core/node_work_area.h"
#include "core/tables/service_tables.h"

namespace kalep
{

namespace
{

// `read_number` is the table field to read. Two stored values are marks and not numbers: 0xFFFE
// gives RC_NO_OPTION, 0xFFFF gives RC_MODE. The caller's number is written on success alone.
template <const RowField<u16>& read_number>
i16 read_quick_number(HandleRecord& record, u16* number)
{
    constexpr u16 NONE = 0xFFFF, NO_OPTION = 0xFFFE;
    u16 stored;
    if (read_number(record, record.path_index, stored) != 0) return RC_BUSY;
    if (stored == NO_OPTION) return RC_NO_OPTION;
    if (stored == NONE) return RC_MODE;
    *number = stored;
    return RC_OK;
}

// The controller takes so many items of the type, of which only the first is given.
i16 write_measured_value(HandleRecord& record, i16 number, u16 kind, Input value, u16 type, u32 items)
{
    // Kinds are two groups of three: 1 to 3 go out as 1 to 3 with arg3 = 1, 4 to 6 as 1 to 3 with
    // arg3 = 0. Kind 5 is thus sent as 2 and 0.
    if (kind < 1 || kind > 6) return RC_ATTRIBUTE;
    // Large enough for the 16 items of cnc_wrtofsdrctinp64. It starts as zeros, so the items
    // behind the first one go out as zeros and not as leftovers of the stack.
    std::byte block[16 * 24] = {};
    std::ranges::copy(value.bytes, block);
    return ask(record, {.command = 0x20E7,
                        .arg1 = number,
                        .arg2 = kind <= 3 ? kind : kind - 3,
                        .arg3 = kind <= 3,
                        .data = std::span(block, items * data_item_size(type)),
                        .type = type,
                        .flags = record.options.write_flags()});
}

} // namespace

i16 cnc_settolnum_qset_impl(HandleRecord& record, i16 number)
{
    // Refused here, without a question to the controller.
    if (number < 1 || number > 2000) return RC_DATA;
    return ask(record, {.command = 0x108F, .arg1 = number, .flags = record.options.write_flags()});
}

i16 cnc_setzofsnum_qset_impl(HandleRecord& record, i16 number)
{
    // Valid are 0, 54 to 59 and 1001 to 1300; 53, 60 and 1000 give RC_DATA.
    const bool usual = number == 0 || (number >= 54 && number <= 59);
    if (!usual && (number < 1001 || number > 1300)) return RC_DATA;
    return ask(record, {.command = 0x1090, .arg1 = number});
}

i16 cnc_gettolnum_qset_impl(HandleRecord& record, u16* number)
{
    return read_quick_number<read_qset_tofs_number>(record, number);
}

i16 cnc_getzofsnum_qset_impl(HandleRecord& record, u16* number)
{
    return read_quick_number<read_qset_zofs_number>(record, number);
}

i16 cnc_wrtofsdrctinp_impl(HandleRecord& record, i16 number, u16 kind, const MeasuredValue* value)
{
    // Eight pairs, of which the caller's value is the first.
    return write_measured_value(record, number, kind, *value, DATA_PAIRS, 8);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_settolnum_qset(u16 handle, i16 number)
{
    return framed<cnc_settolnum_qset_impl, Gate::capability>(handle, number);
}

KALEP_EXPORT i16 KALEP_CALL cnc_setzofsnum_qset(u16 handle, i16 number)
{
    return framed<cnc_setzofsnum_qset_impl, Gate::capability>(handle, number);
}

KALEP_EXPORT i16 KALEP_CALL cnc_gettolnum_qset(u16 handle, u16* number)
{
    return framed<cnc_gettolnum_qset_impl, Gate::capability>(handle, number);
}

KALEP_EXPORT i16 KALEP_CALL cnc_getzofsnum_qset(u16 handle, u16* number)
{
    return framed<cnc_getzofsnum_qset_impl, Gate::capability>(handle, number);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrtofsdrctinp(u16 handle, i16 number, u16 kind, const MeasuredValue* value)
{
    return framed<cnc_wrtofsdrctinp_impl, Gate::capability>(handle, number, kind, value);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrtofsdrctinp64(u16 handle, i16 number, u16 kind,
                                                const MeasuredValue64* value)
{
    return framed<Gate::capability>(handle, {value}, [&](HandleRecord& record) -> i16 {
        // The doubles need this gate of the node as well as the capability; without it nothing is
        // sent.
        if (!record.node_work_area->config.function64_gate) return RC_NO_OPTION;
        return write_measured_value(record, number, kind, *value, DATA_MONITORS, 16);
    });
}

// Runs without the capability gate that the other functions here ask for, and passes both
// arguments on as they are.
KALEP_EXPORT i16 KALEP_CALL cnc_wrftl(u16 handle, i16 first, u8 second)
{
    return framed(handle, {}, [&](HandleRecord& record) -> i16 {
        return ask(record, {.command = 0x2111, .arg1 = first, .arg2 = second});
    });
}
