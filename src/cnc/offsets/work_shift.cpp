/*
 * Reads and writes the shift of the work coordinates of a lathe, in two kinds, and asks for the
 * limits of its input. An exported function passes through framed to a record adapter, which turns
 * the caller's record into a row of values or back, and then to read_shift or write_shift. Reading
 * takes the values straight from the controller's rows, whose place find_row works out, while
 * writing sends a command. Both sides test the machine type first, then axis and count, and the
 * set last, so this order decides which error a caller sees when several arguments are wrong.
 */
#include "cnc/offsets/work_shift.h"

#include "cnc/axes/axis_numbering.h"
#include "cnc/offsets/input_limits.h"
#include "cnc/offsets/stored_offsets.h"
#include "core/handle/frame.h"
#include "core/tables/axis_rows.h"

namespace kalep
{

namespace
{

enum class Shift {
    shft,
    sfms,
    background, // of the first kind; has only set 0
};

// ---- Reading -----------------------------------------------------------------------------------------

// Where the values of the controller's axes stand.
struct ShiftRow {
    CncAddress address;
    u32 stride;
};
constexpr NodeField<ShiftRow> read_background_row{{.symbol = 122}};
// Both kinds hang on one symbol and differ only in the second argument, so a change to the symbol
// moves both.
constexpr NodeField<CncAddress> read_shft_row{{.symbol = 93}, 4}, read_sfms_row{{.symbol = 93}, 12};
constexpr NodeField<u16> read_second_set{{.symbol = 170}, 10}; // so many values behind the first

// Leaves in row where the values of a set begin. Any result but 0 means that the controller lacks
// them, and read_shift turns each such result into RC_NO_OPTION.
i32 find_row(HandleRecord& record, Shift shift, u16 set, ShiftRow& row)
{
    // The background row brings its own stride, and the set plays no part in it.
    if (shift == Shift::background) return read_background_row(record, row);
    row.stride = sizeof(f64);
    const auto& read_address = shift == Shift::shft ? read_shft_row : read_sfms_row;
    if (i32 absent = read_address(record, row.address)) return absent;
    if (set == 0) return 0;
    u16 behind;
    // 0xFFFF is treated like a failed read. Taken as a distance, it would put the address 65535
    // values further on.
    if (read_second_set(record, behind) != 0 || behind == 0xFFFF) return TABLE_ABSENT;
    // The distance is counted in values, not bytes: with 32 values behind the first and a stride
    // of 8, set 1 begins 256 bytes after set 0.
    row.address += row.stride * behind;
    return 0;
}

// The machine type is tested before all arguments, so on anything but a lathe the answer is
// RC_NOT_AVAILABLE even for a wrong axis or set. count is written only on success.
template <Shift shift, typename Value>
i16 read_shift(HandleRecord& record, u16 set, i16 axis, u32 per_number, std::span<Value> values, u32& count)
{
    if (path_machine_type(record) != MT_LATHE) return RC_NOT_AVAILABLE;
    const OffsetData data = shift == Shift::background ? OffsetData::background : OffsetData::current;
    StoredOffsets offsets;
    if (i16 wrong = find_stored_offsets(record, data, 1, axis, per_number, values.size(), offsets))
        return wrong;
    // Exported functions take the set as i16, and it becomes u16 on the way here. A set of -1
    // arrives as 65535, so this one test also refuses negative sets.
    if (set > 1) return RC_DATA;
    ShiftRow row;
    if (find_row(record, shift, set, row) != 0) return RC_NO_OPTION;
    // One place for each axis the path can have; show_stored then picks from it and converts to
    // the caller's type.
    f64 stored[MAX_AXES];
    read_axis_rows(record, row.address, row.stride, offsets.axes, stored);
    show_stored(offsets, stored, values.data());
    count = offsets.values.count();
    return RC_OK;
}

// ---- Writing -----------------------------------------------------------------------------------------

enum Command : u16 {
    SHFT = 0x2073,
    SHFT_ALTERNATIVE_AXES = 0x2236,
    SFMS = 0x20E8,
};

// Resolves the axes, reads their decimals and sends one command. Nothing is sent until machine
// type, axis, count, set and decimals have all passed.
template <typename Value>
i16 write_shift(HandleRecord& record, Command command, u16 set, i16 axis, u32 per_number,
                std::span<const Value> values)
{
    constexpr u8 SECOND_SET = 0x20;
    constexpr u16 WRONG_SET = 100;
    if (path_machine_type(record) != MT_LATHE) return RC_NOT_AVAILABLE;
    const auto numbering = axis_numbering(record);
    // The caller's axes are resolved in the numbering of the handle, but only
    // SHFT_ALTERNATIVE_AXES carries that numbering to the controller. SHFT and SFMS go out in the
    // standard one, so command and sent_in have to change together.
    const auto sent_in = command == SHFT_ALTERNATIVE_AXES ? numbering : AxisNumbering::standard;
    OffsetValues written;
    if (i16 wrong = find_offset_values(record, numbering, 1, axis, per_number, values.size(), written))
        return wrong;
    // Unlike in read_shift, the refusal also hands on a detail number, here 100.
    if (set > 1) return refuse(record, RC_DATA, WRONG_SET);
    AxisDecimals decimals;
    if (read_axis_decimals(record, numbering, written.axes, decimals) != 0) return RC_UNKNOWN;
    // The set travels as a flag and not as a number: set 1 adds 0x20 to the handle's own write
    // flags, set 0 adds nothing. A third set would not fit this scheme.
    const u8 flags = record.options.write_flags() | (set ? SECOND_SET : 0);
    return send_offsets(record, {.command = command, .flags = flags}, 0, written, decimals, values.data(),
                        sent_in);
}

// The option is tested before write_shift looks at the machine type, so without it the answer is
// RC_NO_OPTION on any machine.
template <Command command>
i16 write_shift64(HandleRecord& record, u16 set, i16 axis, u32 per_number,
                  std::span<const DoublePosition> values)
{
    if (!record.node_work_area->config.function64_gate) return RC_NO_OPTION;
    return write_shift(record, command, set, axis, per_number, values);
}

} // namespace

i16 read_wkcdshft_values(HandleRecord& record, u16 set, i16 axis, u32 per_number, std::span<ValuePair> values,
                         u32& count)
{
    return read_shift<Shift::shft>(record, set, axis, per_number, values, count);
}

i16 read_wkcdsfms_values(HandleRecord& record, u16 set, i16 axis, u32 per_number, std::span<ValuePair> values,
                         u32& count)
{
    return read_shift<Shift::sfms>(record, set, axis, per_number, values, count);
}

i16 write_wkcdshft_values(HandleRecord& record, u16 set, i16 axis, u32 per_number,
                          std::span<const ValuePair> values)
{
    // This kind has a command for each numbering, and write_shift derives from the command how the
    // axes are sent. The choice must therefore be made here, before the call.
    const bool standard = axis_numbering(record) == AxisNumbering::standard;
    return write_shift(record, standard ? SHFT : SHFT_ALTERNATIVE_AXES, set, axis, per_number, values);
}

i16 write_wkcdsfms_values(HandleRecord& record, u16 set, i16 axis, u32 per_number,
                          std::span<const ValuePair> values)
{
    // There is one command for this kind, so its axes are sent in standard numbering whatever the
    // handle uses.
    return write_shift(record, SFMS, set, axis, per_number, values);
}

// ---- Input limits ------------------------------------------------------------------------------------

namespace
{

constexpr u16 LIMITS = 0x107B;

// Axes count from 1 here. 0 and negative numbers are refused, so the limits can be asked for one
// axis at a time only.
bool is_axis_of_path(HandleRecord& record, i16 axis)
{
    return axis >= 1 && axis <= path_axes_count(record);
}

} // namespace

i16 cnc_wksft_rnge_impl(HandleRecord& record, i16 axis, ValuePair* first, ValuePair* second, u32* attributes)
{
    if (!is_axis_of_path(record, axis)) return RC_ATTRIBUTE;
    // The command counts axes from 0: axis 3 is asked for as 2. The test above keeps the argument
    // from becoming negative.
    return ask_input_limits(record, {.command = LIMITS, .arg1 = axis - 1}, first, second, attributes);
}

i16 cnc_wksft_rnge64_impl(HandleRecord& record, i16 axis, DoublePosition* first, DoublePosition* second,
                          u32* attributes)
{
    if (!record.node_work_area->config.function64_gate) return RC_NO_OPTION;
    if (!is_axis_of_path(record, axis)) return RC_ATTRIBUTE;
    // Same command as for the other form; the type in the request tells them apart.
    return ask_input_limits64(record, {.command = LIMITS, .arg1 = axis - 1, .type = DATA_MONITORS}, first,
                              second, attributes);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

// Fits a reader of values to a caller's record. The values gather in a local row first, so the
// record stays untouched if any step fails.
template <auto read, typename Record>
i16 read_shift_record(HandleRecord& record, i16 set, i16 axis, i16 length, Record* shift)
{
    u32 shown, count;
    if (i16 wrong = count_shown_values(record, axis, shown)) return wrong;
    ValueIn<Record> values[MAX_AXES];
    if (i16 failed = read(record, set, axis, shown, std::span(values), count)) return failed;
    // How many values there are is known only after reading, so a record that is too short is
    // reported after a wrong axis or set.
    if (!has_room<Record>(length, count)) return RC_LENGTH;
    show_axes<ValueIn<Record>>(axis, {values, count}, *shift);
    return RC_OK;
}

// The axis comes out of the record itself, which is why the write functions take no axis argument.
// As the values belong to a single number, their count serves as the count per number too.
template <auto write, typename Record>
i16 write_shift_record(HandleRecord& record, i16 set, i16 length, const Record* shift)
{
    return write_axis_record(record, length, *shift, [&](auto values) {
        return write(record, set, shift->axis, values.size(), values);
    });
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdwkcdshft2(u16 handle, i16 axis, i16 length, i16 set, WorkShiftRecord* shift)
{
    // Here the set comes last among the numbers, while the adapter wants it first. All of them are
    // i16, so the compiler would not notice a mix-up.
    return framed<read_shift_record<read_wkcdshft_values, WorkShiftRecord>>(handle, set, axis, length, shift);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdwkcdshft(u16 handle, i16 axis, i16 length, WorkShiftRecord* shift)
{
    return cnc_rdwkcdshft2(handle, axis, length, 0, shift);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdwkcdshft3(u16 handle, i16 set, i16 axis, i16 length, WorkShiftRecord* shift)
{
    // Takes the set before the axis, so the arguments are put in another order for
    // cnc_rdwkcdshft2.
    return cnc_rdwkcdshft2(handle, axis, length, set, shift);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdwkcdshft64(u16 handle, i16 set, i16 axis, i16 length,
                                             WorkShift64Record* shift)
{
    return framed<read_shift_record<read_shift<Shift::shft, DoublePosition>, WorkShift64Record>,
                  Gate::capability>(handle, set, axis, length, shift);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrwkcdshft2(u16 handle, i16 set, i16 length, const WorkShiftRecord* shift)
{
    return framed<write_shift_record<write_wkcdshft_values, WorkShiftRecord>>(handle, set, length, shift);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrwkcdshft(u16 handle, i16 length, const WorkShiftRecord* shift)
{
    return cnc_wrwkcdshft2(handle, 0, length, shift);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrwkcdshft3(u16 handle, i16 set, i16 length, const WorkShiftRecord* shift)
{
    return cnc_wrwkcdshft2(handle, set, length, shift);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrwkcdshft64(u16 handle, i16 set, i16 length, const WorkShift64Record* shift)
{
    // Goes to write_shift64 with SHFT fixed, without the choice of command that
    // write_wkcdshft_values makes.
    return framed<write_shift_record<write_shift64<SHFT>, WorkShift64Record>, Gate::capability>(
        handle, set, length, shift);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdwkcdsfms2(u16 handle, i16 axis, i16 length, i16 set, WorkShiftRecord* shift)
{
    return framed<read_shift_record<read_wkcdsfms_values, WorkShiftRecord>>(handle, set, axis, length, shift);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdwkcdsfms(u16 handle, i16 axis, i16 length, WorkShiftRecord* shift)
{
    return cnc_rdwkcdsfms2(handle, axis, length, 0, shift);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdwkcdsfms3(u16 handle, i16 set, i16 axis, i16 length, WorkShiftRecord* shift)
{
    return cnc_rdwkcdsfms2(handle, axis, length, set, shift);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdwkcdsfms64(u16 handle, i16 set, i16 axis, i16 length,
                                             WorkShift64Record* shift)
{
    return framed<read_shift_record<read_shift<Shift::sfms, DoublePosition>, WorkShift64Record>,
                  Gate::capability>(handle, set, axis, length, shift);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrwkcdsfms2(u16 handle, i16 set, i16 length, const WorkShiftRecord* shift)
{
    return framed<write_shift_record<write_wkcdsfms_values, WorkShiftRecord>>(handle, set, length, shift);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrwkcdsfms(u16 handle, i16 length, const WorkShiftRecord* shift)
{
    return cnc_wrwkcdsfms2(handle, 0, length, shift);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrwkcdsfms3(u16 handle, i16 set, i16 length, const WorkShiftRecord* shift)
{
    return cnc_wrwkcdsfms2(handle, set, length, shift);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrwkcdsfms64(u16 handle, i16 set, i16 length, const WorkShift64Record* shift)
{
    return framed<write_shift_record<write_shift64<SFMS>, WorkShift64Record>, Gate::capability>(
        handle, set, length, shift);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdwkcdshft_bg(u16 handle, i16 axis, i16 length, WorkShiftRecord* shift)
{
    // The caller can't name a set, since find_row has no second one for the background.
    return framed<read_shift_record<read_shift<Shift::background, ValuePair>, WorkShiftRecord>>(
        handle, i16{0}, axis, length, shift);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wksft_rnge(u16 handle, i16 axis, OffsetLimitRecord* limits)
{
    return framed<read_input_limits<cnc_wksft_rnge_impl, i16>>(handle, axis, limits);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wksft_rnge64(u16 handle, i16 axis, OffsetLimit64Record* limits)
{
    return framed<read_input_limits64<cnc_wksft_rnge64_impl, 1, i16>, Gate::capability>(handle, axis, limits);
}
