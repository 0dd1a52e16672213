// The parameters between which cutting conditions are selected.
#include <kalep/params.h>

#include <algorithm>
#include <cstring>

#include "cnc/machine/controller.h"
#include "cnc/params/param_values.h"
#include "cnc/params/param_writer.h"
#include "cnc/params/path_params.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"

using namespace kalep;

namespace
{

constexpr i16 RANGE_TYPE = 3; // shows two ranges whose numbers stand in parameters

// Of each type: the values in the order of the record, then the two ranges.
constexpr u16 PARAMS[][9] = {
    {13610, 13612, 13614, 13616, 13618, 13620, 13622, 13624, 13626},
    {13611, 13613, 13615, 13617, 13619, 13621, 13623, 13625, 13627},
    {1660, 1772, 1788, 1789, 1790, 1737, 1769, 1783, 1432},
};
// Indexed by type - 1 and place. Type 3 has no row, so read_range_of must deal with it before it
// looks here.
constexpr u16 RANGES[][2] = {{13630, 13631}, {13632, 13633}};
// Read for every type: a number other than 0 sets the flag of its range, and for type 3 it is also
// the range to show.
constexpr u16 RANGE_NUMBERS[] = {13628, 13629};

// Bit n tells that value n of the record is filled. ALWAYS has bits 0, 1, 5, 6, 7 and 8, and the
// three below supply 2, 3 and 4, so with all values the sum is 0x1FF. The ranges follow as bits 9
// and 10.
enum Flags : u16 {
    ALWAYS = 0x1E3,
    HAS_VALUES2 = 0x04,
    HAS_VALUES3 = 0x08,
    HAS_VALUE4 = 0x10,
    HAS_RANGE0 = 0x200, // and HAS_RANGE0 << 1
};

// What the parameter has; the rest stays as it was.
template <typename T, u32 room>
void read_values(HandleRecord& record, i32 number, T (&values)[room])
{
    // The result is dropped on purpose of the callers: a parameter that can't be read leaves the
    // array as it was, so they clear it beforehand.
    read_params(record, {number, number, ALL_ELEMENTS}, [&](const ParamReadRecord& item) {
        // A parameter may have more elements than the record has places, or fewer; the smaller
        // count wins.
        const u32 count = std::min(item.count, room);
        for (u32 i = 0; i < count; ++i) std::memcpy(&values[i], &item.values[i], sizeof(T));
        return RC_OK;
    });
}
template <typename T>
T read_value(HandleRecord& record, i32 number)
{
    // Cleared so that a failed read gives 0.
    T value[1] = {};
    read_values(record, number, value);
    return value[0];
}

bool has_bit(HandleRecord& record, u16 number, u8 mask)
{
    // Starts at 0, so a bit that can't be read counts as off.
    u8 set = 0;
    read_param_bit(record, number, mask, set);
    return set;
}

bool can_select(HandleRecord& record)
{
    // Needs bit 3 of 9909 and, besides it, bit 3 of 9925 or bit 7 of 9972.
    return has_bit(record, 9909, 0x08) && (has_bit(record, 9925, 0x08) || has_bit(record, 9972, 0x80));
}

// The record of a range, as cnc_rdparar writes it.
void read_range_of(HandleRecord& record, i16 type, int place, CutCondRange& range)
{
    if (type == RANGE_TYPE) {
        struct {
            CutCondRange range;
            std::byte more[sizeof(RealPair) * MAX_AXES];
        } whole{}; // nothing is read where not all values find room
        // read_range takes the numbers and the length by pointer, so they have to be variables. If
        // it fails, the cleared buffer gives a range of zeros.
        i16 number = read_value<i16>(record, RANGE_NUMBERS[place]), last = number, length = sizeof whole;
        read_range(record, PARAM_ITEMS, &number, ALL_ELEMENTS, &last, &length, &whole);
        range = whole.range;
        return;
    }
    // Builds by hand the head that read_range writes in the other case: the type in the high byte,
    // 0xFF in the low one. Type 2, place 1 gives number 13633.
    range.head = {RANGES[type - 1][place], PARAM_TYPE_TWO_WORD << 8 | 0xFF};
    read_values(record, range.head.number, range.values);
}

// Parameters that can't be read are 0.
i16 read_conditions(HandleRecord& record, i16 type, u16* flags, CutCondSelectRecord* conditions)
{
    const OwnParams own(record);
    if (!can_select(record)) return RC_NO_OPTION;
    if (type < 1 || type > RANGE_TYPE) return RC_ATTRIBUTE;
    *flags = ALWAYS;
    // One bit switches all three optional values together.
    if (has_bit(record, 9909, 0x10)) *flags |= HAS_VALUES2 | HAS_VALUES3 | HAS_VALUE4;
    // With the optional values and only the first range set, the flags come to 0x1E3 | 0x1C |
    // 0x200 = 0x3FF.
    for (const int place : {0, 1})
        if (read_value<i32>(record, RANGE_NUMBERS[place])) *flags |= HAS_RANGE0 << place;

    const u16(&params)[9] = PARAMS[type - 1];
    *conditions = {};
    read_values(record, params[0], conditions->values0);
    conditions->value1 = read_value<i8>(record, params[1]);
    if (*flags & HAS_VALUES2) read_values(record, params[2], conditions->values2);
    if (*flags & HAS_VALUES3) read_values(record, params[3], conditions->values3);
    if (*flags & HAS_VALUE4) conditions->value4 = read_value<u8>(record, params[4]);
    read_values(record, params[5], conditions->values5);
    read_values(record, params[6], conditions->values6);
    read_values(record, params[7], conditions->values7);
    read_values(record, params[8], conditions->values8);
    // Both ranges are filled whatever the flags say; the caller has to look at the flags to know
    // which count.
    for (const int place : {0, 1}) read_range_of(record, type, place, conditions->ranges[place]);
    return RC_OK;
}

i16 select_level(HandleRecord& record, i16 kind, i16 level)
{
    constexpr i32 LEVEL = 13634; // parameter
    const OwnParams own(record);
    if (!can_select(record)) return RC_NO_OPTION;
    if (level < 1 || level > 10) return RC_ATTRIBUTE;
    if (kind != 0) return RC_DATA;
    const ValuePair value{level, 0};
    const ParamWriteRecord level_param{.number = LEVEL, .axis = 0, .values = {&value, 1}, .type = PARAM_BYTE};
    // The level goes into the parameter first, and the call below runs only once that has worked.
    // Its result is then the result of the whole.
    if (i16 failed = write_params(record, level_param)) return refused_as(RC_SYSTEM, failed);
    return cnc_set_cutcnd_exval_impl(record);
}

} // namespace

// ---- Exported functions ------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_rdcdslctprmm(u16 handle, i16 type, u16* flags,
                                             CutCondSelectRecord* conditions)
{
    return framed<read_conditions, Gate::capability>(handle, type, flags, conditions);
}

KALEP_EXPORT i16 KALEP_CALL cnc_cdautoset(u16 handle, i16 kind, i16 level)
{
    return framed<select_level, Gate::capability>(handle, kind, level);
}
