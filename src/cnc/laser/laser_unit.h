// What the functions of laser machines share: the option, the path's laser unit, and its tables in the
// kernel.
//
//     if (i16 failed = check_laser_unit(record)) return failed;
//     const CncAddress conditions = laser_table(record, LaserTable::cutting);
//     if (!conditions) return RC_NO_OPTION;
//
// Other tables have a row for each laser unit, and are read by its number:
//
//     inline constexpr RowField<u16> read_aging_mode{{.symbol = 208, .row = 2}};
//     if (read_aging_mode(record, laser_unit(record), *mode) != 0) return RC_UNKNOWN;
#pragma once

#include "core/handle/path.h"
#include "core/link/pieces.h"
#include "core/records.h"
#include "core/tables/table.h"

namespace kalep
{

// RC_OK where the controller has laser functions, else RC_NOT_AVAILABLE.
i16 check_laser_option(const HandleRecord& record);

// The start of most laser functions. RC_CNC_CODE_9: the path has no laser unit.
i16 check_laser_unit(HandleRecord& record);

inline u16 laser_unit(HandleRecord& record)
{
    return path_block(record).laser_unit_index;
}

// The generation of the path's processing conditions, 1 or 2. Everything else means that it has none.
u16 pscd_generation(HandleRecord& record);

// ---- Tables of the unit ------------------------------------------------------------------------------

// By their place in the unit's directory.
enum class LaserTable : u8 {
    cutting = 4,
    piercing = 12,
    edge = 20,
    power_control = 28,
    comment = 44,
    power_offset_history = 52,
    management_times = 60,
    discharge = 68,
    discharge_alarms = 76,
    power_feedback1 = 96,
    power_feedback2 = 100,
    power_feedback3 = 104,
    power_feedback4 = 108,
};

// 0 when the unit has no such table.
CncAddress laser_table(HandleRecord& record, LaserTable table);

struct LaserUnitRow {
    u8 byte0;
    i8 unit_kind; // 0 to 4, the step of the conditions' lengths and feeds
    u8 byte2;
    u8 unit_byte; // callers see it in several records
};
inline constexpr RowField<LaserUnitRow> read_laser_unit_row{{.symbol = 201, .row = 4}};

// ---- Writing -----------------------------------------------------------------------------------------

// Sends records with their fields only; the bytes between them are 0. The controller takes all of them or
// none.
Piece write_laser_records(HandleRecord& record, Question question, const RecordLayout& layout,
                          std::span<const std::byte> records);

} // namespace kalep
