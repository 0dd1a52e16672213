#include "cnc/laser/conditions.h"

namespace kalep
{

namespace
{

// Cuts the count where the table allows it.
i16 check_numbers(HandleRecord& record, const ConditionTable& table, i16 first, i16& count)
{
    if (i16 failed = check_laser_option(record)) return failed;
    const u16 generation = pscd_generation(record);
    if (generation != 1 && generation != 2) return RC_NO_OPTION;
    const i32 last = table.last[generation - 1], there = last - first + 1;
    if (first < table.first || first > last) return RC_NUMBER;
    if (count < 1 || (count > there && !table.cut)) return RC_LENGTH;
    if (!(path_block(record).*table.option)) return RC_NO_OPTION;
    count = static_cast<i16>(std::min<i32>(count, there));
    return check_laser_unit(record);
}

} // namespace

i16 find_conditions(HandleRecord& record, const ConditionTable& table, i16 first, i16* count,
                    CncAddress& found)
{
    const i16 wanted = *count;
    i16 result = check_numbers(record, table, first, *count);
    if (result == RC_OK) {
        const CncAddress conditions = laser_table(record, table.table);
        found = conditions + (first - table.first) * table.stride;
        if (conditions) return RC_OK;
        result = RC_NO_OPTION;
    }
    *count = table.keep_count ? wanted : i16{0};
    return result;
}

i16 check_conditions(HandleRecord& record, const ConditionTable& table, i16 first, i16* count)
{
    const i16 result = check_numbers(record, table, first, *count);
    if (result != RC_OK) *count = 0;
    return result;
}

} // namespace kalep
