#include "cnc/servo/torque.h"

#include <algorithm>

#include <kalep/servo.h>

#include "cnc/axes/axis_records.h"
#include "cnc/axes/presets.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/link/ask.h"
#include "core/tables/axis_tables.h"
#include "core/tables/service_tables.h"
#include "core/tables/spindle_tables.h"

namespace kalep
{

i16 cnc_loadtorq_impl(HandleRecord& record, i16 type, i16 number, std::span<i32> torques, u32& count)
{
    constexpr ServoField<i32> read_load_torque{read_axis_load_torque.table};
    constexpr i16 ALL = -1;
    if (type != TORQUE_OF_AXES && type != TORQUE_OF_SPINDLES) return RC_ATTRIBUTE;
    const SystemWords& system = record.node_work_area->system;
    const i32 bound = type == TORQUE_OF_AXES ? system.max_axes : system.max_spindles;
    if (number != ALL && (number < 1 || number > bound)) return RC_ATTRIBUTE;
    const i32 first = number == ALL ? 0 : number - 1;
    const u32 wanted = number == ALL ? bound : 1;
    if (torques.size() < wanted) return RC_LENGTH;

    count = wanted;
    std::ranges::fill(torques.first(wanted), 0);
    const i32 there = read_existing(wanted, [&](i32 i) {
        const u32 path = record.path_index;
        return type == TORQUE_OF_AXES ? read_load_torque(record, path, first + i, torques[i])
                                      : read_spindle_load_torque(record, path, first + i, torques[i]);
    });
    return there < 0 ? RC_ATTRIBUTE : RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

bool has_room_for(i16 length, u32 torques)
{
    return length >= static_cast<i32>(offsetof(TorqueDataRecord, data) + sizeof(i16) * torques);
}

i16 show_load_torques(HandleRecord& record, i16 type, i16 axis, i16 length, TorqueDataRecord* torques)
{
    u32 shown, count;
    if (i16 wrong = count_shown_values(record, axis, shown)) return wrong;
    i32 read[MAX_AXES];
    if (i16 failed = cnc_loadtorq_impl(record, type, axis, read, count)) return failed;
    count = std::min(count, shown);
    if (!has_room_for(length, count)) return RC_LENGTH;
    torques->type = type;
    torques->axis = axis;
    std::transform(read, read + count, torques->data, [](i32 torque) { return static_cast<i16>(torque); });
    return RC_OK;
}

i16 write_torque_limits(HandleRecord& record, i16 length, const TorqueDataRecord* limits)
{
    u32 values;
    WrittenAxes axes;
    if (i16 wrong = count_shown_values(record, limits->axis, values)) return wrong;
    if (!has_room_for(length, values)) return RC_LENGTH;
    if (i16 wrong = find_callers_axes(record, limits->axis, AllAxes::with_values, values, axes)) return wrong;
    if (i16 wrong = axes.check_standard_places()) return wrong;
    const i16* next = limits->data;
    for (const i32 axis : axes.standard_places()) {
        const u32 limit = static_cast<u16>(*next++);
        if (i16 failed = ask(record, {.command = 0x000D, .arg1 = axis, .data = limit})) return failed;
    }
    return RC_OK;
}

// ---- Fine torque sensing -----------------------------------------------------------------------------

i16 act_on_fine_torque(HandleRecord& record, u16 command)
{
    return ask(record, {.command = command, .type = DATA_WORDS});
}

i16 check_fine_torque(HandleRecord& record, i16 mode)
{
    if (!param_bit(record, 9985, 0)) return RC_NO_OPTION;
    return mode == 1 && !param_bit(record, 6350, 2) ? RC_CNC_CODE_9 : RC_OK;
}

i16 fine_torque_result(i32 missing)
{
    if (missing == NOT_FOUND) return RC_DATA;
    if (missing == TABLE_ABSENT) return RC_NOT_AVAILABLE;
    return missing ? RC_SYSTEM : RC_OK;
}

// Calls read(record, path, mode, found).
template <auto read, typename Found>
i16 find_fine_torque(HandleRecord& record, i16 mode, Found& found)
{
    if (i16 refused = check_fine_torque(record, mode)) return refused;
    return fine_torque_result(read(record, record.path_index, static_cast<u16>(mode), found));
}

i16 read_fine_torque_info(HandleRecord& record, i16 mode, FineTorqueInfo* info)
{
    FtrqInfo found;
    if (i16 failed = find_fine_torque<read_ftrq_info>(record, mode, found)) return failed;
    *info = {found.present, found.bits, found.data_kind, 0};
    return RC_OK;
}

i16 count_fine_torques(HandleRecord& record, i16 mode, u32* count)
{
    FtrqStoreCount found;
    if (i16 failed = find_fine_torque<read_ftrq_store_count>(record, mode, found)) return failed;
    *count = found.stored;
    return RC_OK;
}

i16 find_fine_torque_data(HandleRecord& record, i16 mode, i32 index, i16* size, u32* address)
{
    constexpr u8 SIZES[] = {0, 2, 4, 8, 8}; // by the data's kind
    FtrqInfo info;
    FtrqStoreCount store;
    if (i16 failed = find_fine_torque<read_ftrq_info>(record, mode, info)) return failed;
    if (i16 failed = find_fine_torque<read_ftrq_store_count>(record, mode, store)) return failed;
    if (store.stored == 0 || info.data_kind == 0) {
        *size = 0;
        return RC_OK;
    }
    if (index < 1 || static_cast<u32>(index) > store.stored) return RC_NUMBER;
    *size = info.data_kind < std::size(SIZES) ? SIZES[info.data_kind] : 0;
    *address = store.data + static_cast<u32>(*size) * static_cast<u32>(index - 1);
    return RC_OK;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_loadtorq(u16 handle, i16 type, i16 axis, i16 length,
                                         TorqueDataRecord* torques)
{
    return framed<show_load_torques, Gate::capability>(handle, type, axis, length, torques);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrtrqlimit(u16 handle, i16 length, const TorqueDataRecord* limits)
{
    return framed<write_torque_limits, Gate::capability>(handle, length, limits);
}

KALEP_EXPORT i16 KALEP_CALL cnc_ftrq_from_save(u16 handle)
{
    return framed<act_on_fine_torque, Gate::capability>(handle, 0x219B);
}

KALEP_EXPORT i16 KALEP_CALL cnc_ftrq_from_load(u16 handle)
{
    return framed<act_on_fine_torque, Gate::capability>(handle, 0x219C);
}

KALEP_EXPORT i16 KALEP_CALL cnc_ftrq_data_copy(u16 handle)
{
    return framed<act_on_fine_torque, Gate::capability>(handle, 0x219D);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdftrq_info(u16 handle, i16 mode, FineTorqueInfo* info)
{
    return framed<read_fine_torque_info, Gate::capability>(handle, mode, info);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdftrq_storecount(u16 handle, i16 mode, u32* count)
{
    return framed<count_fine_torques, Gate::capability>(handle, mode, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdftrq_data(u16 handle, i16 mode, i32 index, i16* size, u32* address)
{
    return framed<find_fine_torque_data, Gate::capability>(handle, mode, index, size, address);
}
