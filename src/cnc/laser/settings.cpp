/*
 * Reads and writes laser settings that the controller keeps as parameters of the path. For the
 * settings with a mask, a constant table pairs each field of the record with a parameter number
 * and a check of its value, and read_items and write_items walk that table. The two switches are
 * single bits in parameters that hold other bits too, so writing one starts with a read. The
 * displacement is checked against two further parameters before it is written. The exported
 * functions at the end pass their arguments through framed to the _impl functions.
 */
#include "cnc/laser/settings.h"

#include <algorithm>
#include <iterator>

#include "cnc/laser/laser_unit.h"
#include "cnc/laser/laser_values.h"
#include "cnc/params/path_params.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"

namespace kalep
{

namespace
{

// ---- The items of the records ------------------------------------------------------------------------

using Accepts = bool(HandleRecord& record, i32 value);

// Both bounds are included. The record is unused, but the signature has to match Accepts so that
// this can stand in an Item beside checks that do look at the record.
template <i32 lowest, i32 highest>
bool within(HandleRecord&, i32 value)
{
    return value >= lowest && value <= highest;
}
// Makes no check of its own, so params.write decides alone whether the value is taken.
bool any(HandleRecord&, i32)
{
    return true;
}
// For a place in a record that has no parameter: asking to write it ends in RC_DATA before the
// number is used.
bool none(HandleRecord&, i32)
{
    return false;
}

// The upper limit is 32767 with laser_unit_ext2, or when bit 7 of parameter 29260 is set and the
// path has no laser_pierce_limit; otherwise it is 9999. So 12000 passes in the first two cases and
// is refused in the last.
bool pierce_value(HandleRecord& record, i32 value)
{
    const PathBlock& path = path_block(record);
    const bool high = path.laser_unit_ext2 || (param_bit(record, 29260, 7) && !path.laser_pierce_limit);
    return value >= 0 && value <= (high ? 32767 : 9999);
}
// Bit 5 of parameter 15017 raises the upper limit from 100 to 10000, so 250 is accepted only while
// that bit is set.
bool edge_power(HandleRecord& record, i32 value)
{
    return value >= 0 && value <= (param_bit(record, 15017, 5) ? 10000 : 100);
}

// The place of an Item in its table is at once its bit in the mask and its index in the values.
// Reordering a table therefore changes which field of the record goes to which parameter.
struct Item {
    i32 number; // of the parameter
    Accepts* accepts;
    ParamType type = PARAM_WORD;
};
constexpr Item DUTY[] = {{15093, any}, {15092, within<0, 100>}};
constexpr Item EDGES[] = {{15040, pierce_value}, {15041, within<1, 32767>}, {15042, edge_power}};
// The last value can reach 99999999, which does not fit in 16 bits, hence its own parameter type
// and the 32-bit item4.
constexpr Item PIERCING[] = {{15080, pierce_value},
                             {15081, within<1, 32767>},
                             {15083, within<0, 100>},
                             {15087, within<0, 99999999>, PARAM_TWO_WORD}};
// The second entry only holds the place of item2, so that the third and fourth keep bits 2 and 3.
constexpr Item GAS[] = {
    {15100, within<0, 15>}, {0, none}, {15136, within<0, 9999>}, {15135, within<0, 32767>}};

// Reads the items of the mask; the others are 0.
template <u32 count>
i16 read_items(HandleRecord& record, const Item (&items)[count], u16 mask, i32 (&values)[count])
{
    // The unit is checked before a parameter is asked for, and its code is returned as it is.
    if (i16 failed = check_laser_unit(record)) return failed;
    PathParams params(record);
    for (u32 i = 0; i < count; ++i) {
        ValuePair read{};
        // The shift binds tighter than the &, so this tests bit i. A masked-out item is not
        // requested at all and keeps the 0 of the fresh pair; with mask 13 (binary 1101) item 1 is
        // skipped, which keeps the number 0 in GAS from being read.
        if (mask >> i & 1 && params.read(items[i].number, read) != RC_OK) return RC_DATA;
        values[i] = read.value;
    }
    return RC_OK;
}

// Writes the items of the mask in table order and stops at the first refusal; what was written
// before it stays written. With EDGES, mask 7 and the values 100, 0 and 50, parameter 15040 is
// written, then the 0 falls below the lowest value 1 of the second item and the call is refused
// with detail 2. Bits beyond the table are ignored, and a mask of 0 succeeds without writing.
template <u32 count>
i16 write_items(HandleRecord& record, const Item (&items)[count], u16 mask, const i32 (&values)[count])
{
    if (i16 failed = check_laser_unit(record)) return failed;
    PathParams params(record);
    for (u16 i = 0; i < count; ++i) {
        const auto& [number, accepts, type] = items[i];
        if (!(mask >> i & 1)) continue;
        // Starting from RC_DATA sends a value that fails its check down the same refusal path as
        // one that the controller turns down.
        i16 result = RC_DATA;
        // The -1 stands in the place of the decimals; being negative, it leaves them to the
        // controller.
        if (accepts(record, values[i])) result = params.write(number, {values[i], -1}, type);
        // The detail counts from 1, so it names the item as the record does: index 2 is reported
        // as 3.
        if (result != RC_OK) return refuse(record, refused_as(RC_DATA, result), i + 1, 0);
    }
    return RC_OK;
}

// ---- Switches ----------------------------------------------------------------------------------------

struct Switch {
    i32 number; // of the parameter
    int bit;
};
// Bit 6 corresponds to the value 64 in parameter 15002, bit 0 to the value 1 in parameter 15000.
constexpr Switch POWER_SELECTION{15002, 6}, POWER_CONTROL{15000, 0};

// Gives the one bit as 0 or 1: a parameter value of 0x45 has bit 6 set and yields 1. On a failure
// the caller's word is left as it was.
i16 read_switch(HandleRecord& record, const Switch& which, u16* on)
{
    if (i16 failed = check_laser_unit(record)) return failed;
    ValuePair bits;
    if (PathParams(record).read(which.number, bits) != RC_OK) return RC_DATA;
    *on = bits.value >> which.bit & 1;
    return RC_OK;
}

// Changes one bit by reading the whole parameter, clearing that bit and putting the new one in.
// For bit 6, 0x45 becomes 0x05 when on is 0 and stays 0x45 when on is 1.
i16 write_switch(HandleRecord& record, const Switch& which, i16 on)
{
    if (i16 failed = check_laser_unit(record)) return failed;
    // Values other than 0 and 1 must stop here, because on is shifted into place below: a 2 for
    // bit 6 would set bit 7 instead.
    if (on != 0 && on != 1) return RC_DATA;
    PathParams params(record);
    ValuePair bits;
    // Without the current value the other bits would be unknown, so a failed read ends the call
    // before the write.
    if (params.read(which.number, bits) != RC_OK) return RC_DATA;
    const i32 others = bits.value & ~(1 << which.bit);
    return refused_as(RC_DATA, params.write(which.number, {others | on << which.bit, -1}, PARAM_BIT));
}

// ---- The displacement sensor -------------------------------------------------------------------------

constexpr i32 DISPLACEMENT = 15530, LOWEST_DISPLACEMENT = 15531, HIGHEST_DISPLACEMENT = 15532;
constexpr u8 NO_SENSOR = 0xFF;
constexpr PathField<u8> read_sensor{{.symbol = 300, .row = 16}};

// Scales the parameter by the decimals that came with it. The value is set only when the read
// succeeds, so callers have to test the result first.
bool read_number(PathParams& params, i32 number, f64& value)
{
    ValuePair read;
    if (params.read(number, read) != RC_OK) return false;
    value = fixed_to_double(static_cast<i8>(read.decimals), read.value);
    return true;
}

// Compares as floating point because the value and its two limits may each have their own
// decimals: 1250 with 2 decimals and 125 with 1 are both 12.5, though the integers differ. Both
// limits are allowed values. If a limit can't be read, the answer is false and the write is
// refused.
bool is_displacement(PathParams& params, const ValuePair& written)
{
    f64 lowest, highest;
    const f64 value = fixed_to_double(static_cast<i8>(written.decimals), written.value);
    return read_number(params, LOWEST_DISPLACEMENT, lowest) &&
           read_number(params, HIGHEST_DISPLACEMENT, highest) && value >= lowest && value <= highest;
}

} // namespace

// ---- Records -----------------------------------------------------------------------------------------

i16 cnc_rdlpwrdty_impl(HandleRecord& record, LaserDutyRecord* duty)
{
    // Only bit 1 is read, so parameter 15093 isn't requested and item1 is given as 0.
    constexpr u16 READABLE = 2;
    i32 values[2];
    // The caller's record is filled in one go after this, so a failure leaves it untouched.
    if (i16 failed = read_items(record, DUTY, READABLE, values)) return failed;
    *duty = {.mask = READABLE, .item1 = 0, .item2 = static_cast<i16>(values[1]), .reserved = {}};
    return RC_OK;
}

i16 cnc_wrlpwrdty_impl(HandleRecord& record, const LaserDutyRecord* duty)
{
    // Unlike the reader, this takes bit 0 of the mask as well, and then writes item1 to parameter
    // 15093.
    return write_items(record, DUTY, duty->mask, {duty->item1, duty->item2});
}

i16 cnc_rdledgprc_impl(HandleRecord& record, LaserEdgeProcRecord* edges)
{
    constexpr u16 READABLE = 7;
    i32 values[3];
    if (i16 failed = read_items(record, EDGES, READABLE, values)) return failed;
    *edges = {.mask = READABLE,
              .item1 = static_cast<i16>(values[0]),
              .item2 = static_cast<i16>(values[1]),
              .item3 = static_cast<i16>(values[2]),
              .reserved = {}};
    return RC_OK;
}

i16 cnc_wrledgprc_impl(HandleRecord& record, const LaserEdgeProcRecord* edges)
{
    return write_items(record, EDGES, edges->mask, {edges->item1, edges->item2, edges->item3});
}

i16 cnc_rdlprcprc_impl(HandleRecord& record, LaserPierceProcRecord* piercing)
{
    constexpr u16 READABLE = 15;
    i32 values[4];
    // The first three values are narrowed to 16 bits below, while item4 keeps all 32.
    if (i16 failed = read_items(record, PIERCING, READABLE, values)) return failed;
    *piercing = {.mask = READABLE,
                 .item1 = static_cast<i16>(values[0]),
                 .item2 = static_cast<i16>(values[1]),
                 .item3 = static_cast<i16>(values[2]),
                 .item4 = values[3],
                 .reserved = {}};
    return RC_OK;
}

i16 cnc_wrlprcprc_impl(HandleRecord& record, const LaserPierceProcRecord* piercing)
{
    return write_items(record, PIERCING, piercing->mask,
                       {piercing->item1, piercing->item2, piercing->item3, piercing->item4});
}

i16 cnc_rdlagslt_impl(HandleRecord& record, LaserGasSelectRecord* gas)
{
    // Binary 1101: item2 has no parameter, so its bit is missing from the mask and the field is
    // given as 0.
    constexpr u16 READABLE = 13;
    i32 values[4];
    if (i16 failed = read_items(record, GAS, READABLE, values)) return failed;
    *gas = {.mask = READABLE,
            .item1 = static_cast<i16>(values[0]),
            .item2 = 0,
            .item3 = static_cast<i16>(values[2]),
            .item4 = static_cast<i16>(values[3]),
            .reserved = {}};
    return RC_OK;
}

i16 cnc_wrlagslt_impl(HandleRecord& record, const LaserGasSelectRecord* gas)
{
    // Setting bit 1 of the mask always fails for item2. If bit 0 is set too, item1 has been
    // written by then.
    return write_items(record, GAS, gas->mask, {gas->item1, gas->item2, gas->item3, gas->item4});
}

i16 cnc_rdldsplc2_impl(HandleRecord& record, LaserDisplacementRecord* displacement)
{
    // This asks for the laser option, not for a laser unit as the records above do.
    if (i16 failed = check_laser_option(record)) return failed;
    ValuePair read;
    if (PathParams(record).read(DISPLACEMENT, read) != RC_OK) return RC_DATA;
    // Set beforehand because the result of read_sensor is not looked at: a sensor that can't be
    // read doesn't fail the call.
    u8 sensor = NO_SENSOR;
    read_sensor(record, record.path_index, sensor);
    *displacement = {.mask = 3,
                     .reserved = 0,
                     .value = read.value,
                     .decimals = static_cast<i16>(read.decimals),
                     .sensor = sensor,
                     .reserved2 = 0,
                     .reserved3 = {}};
    return RC_OK;
}

// Bit 0 of the mask decides whether the displacement is written; without it the call succeeds and
// changes nothing in the controller. The record is not const because its sensor field is
// overwritten with NO_SENSOR on success.
i16 cnc_wrldsplc2_impl(HandleRecord& record, LaserDisplacementRecord* displacement)
{
    if (i16 failed = check_laser_option(record)) return failed;
    if (displacement->mask & 1) {
        // The value that the limits allow is the one that is written: with no decimals instead of negative
        // ones, which the controller would replace by its own.
        const ValuePair written{displacement->value,
                                std::max<i32>(static_cast<i8>(displacement->decimals), 0)};
        PathParams params(record);
        // A value outside the limits keeps this RC_DATA and is refused as item 1, just like a
        // write that the controller rejects.
        i16 result = RC_DATA;
        if (is_displacement(params, written)) result = params.write(DISPLACEMENT, written, PARAM_REAL);
        if (result != RC_OK) return refuse(record, refused_as(RC_DATA, result), 1, 0);
    }
    displacement->sensor = NO_SENSOR;
    return RC_OK;
}

// ---- Switches ----------------------------------------------------------------------------------------

i16 cnc_rdlpwrslt_impl(HandleRecord& record, u16* selection)
{
    return read_switch(record, POWER_SELECTION, selection);
}

i16 cnc_wrlpwrslt_impl(HandleRecord& record, i16 selection)
{
    return write_switch(record, POWER_SELECTION, selection);
}

i16 cnc_rdlpwrctrl_impl(HandleRecord& record, u16* on)
{
    return read_switch(record, POWER_CONTROL, on);
}

i16 cnc_wrlpwrctrl_impl(HandleRecord& record, i16 on)
{
    return write_switch(record, POWER_CONTROL, on);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

// The exported functions differ only in the _impl they name; framed takes the handle and calls it
// with the HandleRecord.
KALEP_EXPORT i16 KALEP_CALL cnc_rdlpwrdty(u16 handle, LaserDutyRecord* duty)
{
    return framed<cnc_rdlpwrdty_impl, Gate::capability>(handle, duty);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrlpwrdty(u16 handle, const LaserDutyRecord* duty)
{
    return framed<cnc_wrlpwrdty_impl, Gate::capability>(handle, duty);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdledgprc(u16 handle, LaserEdgeProcRecord* edges)
{
    return framed<cnc_rdledgprc_impl, Gate::capability>(handle, edges);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrledgprc(u16 handle, const LaserEdgeProcRecord* edges)
{
    return framed<cnc_wrledgprc_impl, Gate::capability>(handle, edges);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdlprcprc(u16 handle, LaserPierceProcRecord* piercing)
{
    return framed<cnc_rdlprcprc_impl, Gate::capability>(handle, piercing);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrlprcprc(u16 handle, const LaserPierceProcRecord* piercing)
{
    return framed<cnc_wrlprcprc_impl, Gate::capability>(handle, piercing);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdlagslt(u16 handle, LaserGasSelectRecord* gas)
{
    return framed<cnc_rdlagslt_impl, Gate::capability>(handle, gas);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrlagslt(u16 handle, const LaserGasSelectRecord* gas)
{
    return framed<cnc_wrlagslt_impl, Gate::capability>(handle, gas);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdldsplc2(u16 handle, LaserDisplacementRecord* displacement)
{
    return framed<cnc_rdldsplc2_impl, Gate::capability>(handle, displacement);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrldsplc2(u16 handle, LaserDisplacementRecord* displacement)
{
    return framed<cnc_wrldsplc2_impl, Gate::capability>(handle, displacement);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdlpwrslt(u16 handle, u16* selection)
{
    return framed<cnc_rdlpwrslt_impl, Gate::capability>(handle, selection);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrlpwrslt(u16 handle, i16 selection)
{
    return framed<cnc_wrlpwrslt_impl, Gate::capability>(handle, selection);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdlpwrctrl(u16 handle, u16* on)
{
    return framed<cnc_rdlpwrctrl_impl, Gate::capability>(handle, on);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrlpwrctrl(u16 handle, i16 on)
{
    return framed<cnc_wrlpwrctrl_impl, Gate::capability>(handle, on);
}

// Never touches the buffer, which is why the parameter has no name or type. The call still passes
// through framed, so the checks made there come before RC_NOT_AVAILABLE.
KALEP_EXPORT i16 KALEP_CALL cnc_rdldsplc(u16 handle, void*)
{
    return framed<Gate::capability>(handle, {}, [](HandleRecord&) -> i16 { return RC_NOT_AVAILABLE; });
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrldsplc(u16 handle, const void*)
{
    return framed<Gate::capability>(handle, {}, [](HandleRecord&) -> i16 { return RC_NOT_AVAILABLE; });
}
