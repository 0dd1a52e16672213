#include "cnc/status/statinfo.h"

#include <algorithm>
#include <optional>

#include "cnc/axes/axis_numbering.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/tables/axis_rows.h"
#include "core/tables/axis_tables.h"
#include "core/tables/node_tables.h"
#include "core/tables/path_tables.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

constexpr bool has_bit(u32 bits, int bit)
{
    return bits >> bit & 1;
}

// ---- Operation mode ----------------------------------------------------------------------------------

i16 mode_of_manual(i32 manual_mode)
{
    switch (manual_mode) {
    case 0:
        return 9;
    case 1:
        return 8;
    case 2:
    case 5:
        return 4;
    case 3:
    case 4:
    case 6:
        return 5;
    default:
        return 2;
    }
}

i16 mode_of(i32 operation_mode, i32 manual_mode)
{
    switch (operation_mode) {
    case -1:
        return mode_of_manual(manual_mode);
    case 0:
        return 0;
    case 1:
        return 10;
    case 2:
    case 5:
        return 1;
    case 3:
        return 3;
    case 4:
        return manual_mode == 3 ? 6 : manual_mode == 2 ? 7 : 2;
    default:
        return 2;
    }
}

i16 shown_run_state(i32 run_state)
{
    switch (run_state) {
    case 0:
        return 1;
    case 1:
        return 2;
    case 2:
    case 13:
    case 15:
    case 18:
        return 3;
    case 3:
        return 4;
    default:
        return 0;
    }
}

// ---- Edit state --------------------------------------------------------------------------------------

struct Code {
    i32 from;
    i16 to;
};

constexpr Code EDIT_STATES[] = {
    {0, 1},   {1, 2},   {2, 5},   {3, 1},   {4, 4},   {5, 3},   {8, 14},  {9, 15},  {10, 7},  {11, 8},
    {14, 32}, {15, 33}, {16, 34}, {17, 35}, {18, 36}, {19, 37}, {20, 38}, {21, 26}, {22, 27}, {23, 28},
    {24, 31}, {25, 26}, {26, 27}, {27, 29}, {28, 12}, {29, 10}, {30, 11}, {33, 9},  {34, 14}, {35, 39},
    {36, 40}, {37, 41}, {38, 43}, {39, 39}, {40, 59}, {42, 70}, {43, 72}, {44, 76}, {45, 77},
};
constexpr i32 EDIT_39 = 39; // shown as 45 with OPTION_EDIT_STATE_45
constexpr i32 EDIT_41 = 41;
constexpr i32 EDIT_44 = 44; // not known to background editing

// Where the edit code says nothing.
constexpr Code RUN_EDIT_STATES[] = {{4, 7},   {6, 2},   {7, 7},   {9, 12}, {10, 10},
                                    {11, 11}, {13, 16}, {15, 23}, {18, 21}};
constexpr i32 RUN_STATE_5 = 5; // by machine type

// Bits of the extended state; the first that is set wins.
constexpr Code EXTENDED_STATES[] = {
    {24, 75}, {23, 74}, {9, 56},  {11, 58}, {5, 52},  {0, 47},  {12, 61}, {13, 62},
    {14, 63}, {15, 64}, {16, 65}, {17, 66}, {18, 67}, {19, 68}, {20, 69}, {1, 48},
    {2, 49},  {10, 57}, {4, 51},  {6, 53},  {8, 55},  {3, 50},  {7, 54},  {22, 73},
};

std::optional<i16> find_code(std::span<const Code> codes, i32 from)
{
    const auto found = std::ranges::find(codes, from, &Code::from);
    if (found == codes.end()) return {};
    return found->to;
}

std::optional<i16> run_edit_state(HandleRecord& record, i32 run_state)
{
    if (run_state == RUN_STATE_5) return path_machine_type(record) == MT_LATHE ? 9 : 7;
    return find_code(RUN_EDIT_STATES, run_state);
}

std::optional<i16> extended_edit_state(u32 bits)
{
    for (const Code& code : EXTENDED_STATES)
        if (has_bit(bits, code.from)) return code.to;
    return {};
}

// ---- Alarms ------------------------------------------------------------------------------------------

struct AlarmRow {
    i16 code;
    u32 mask; // of the status bits
};
constexpr AlarmRow ALARM_WORDS[] = {
    {0, 0},          {1, 0x00000001},  {9, 0x00000008},  {2, 0x00000004},  {3, 0x00104000},
    {8, 0x02000000}, {11, 0x08000000}, {4, 0x00200000},  {14, 0x40000000}, {5, 0x00400000},
    {6, 0x00800000}, {7, 0x01000000},  {12, 0x10000000}, {13, 0x20000000}, {10, 0},
};
constexpr int LAST_SCANNED_ROW = 13;
constexpr int AUXILIARY_ROW = 14;
constexpr u32 ROTATION_TIME = 1000;

// The first row from `first` to `last` whose alarm is pending; 0 when none is.
int pending_row(u32 status_bits, int first, int last)
{
    for (int row = first; row <= last; ++row)
        if (ALARM_WORDS[row].mask & status_bits) return row;
    return 0;
}

bool auxiliary_alarm(HandleRecord& record)
{
    u32 status;
    if (read_aux_status(record, record.path_index, status) != 0 || !(status & 0x3FF)) return false;
    return !param_bit(record, 8901, 7) && param_bit(record, 8903, 0) && param_bit(record, 8900, 3);
}

int next_alarm_row(HandleRecord& record, u32 status_bits, int shown)
{
    if (int row = pending_row(status_bits, shown % 14 + 1, LAST_SCANNED_ROW)) return row;
    if (auxiliary_alarm(record)) return AUXILIARY_ROW;
    return shown >= 2 ? pending_row(status_bits, 2, std::min(shown, LAST_SCANNED_ROW)) : 0;
}

// Shows each pending kind of alarm for about a second.
i16 rotating_alarm(HandleRecord& record, u32 status_bits)
{
    u32& stamp = record.alarm_rotation.stamp[record.path_index];
    i8& row = record.alarm_rotation.row[record.path_index];
    const u32 now = platform::ticks();
    if (now - stamp > ROTATION_TIME) {
        stamp = now;
        row = static_cast<i8>(next_alarm_row(record, status_bits, row));
    }
    return ALARM_WORDS[row].code;
}

i16 alarm_of(HandleRecord& record, u32 status_bits)
{
    if (has_bit(status_bits, 0)) {
        record.alarm_rotation.row[record.path_index] = 1;
        return 1;
    }
    if (record.options[OPTION_ALARMS_IN_TURN]) return rotating_alarm(record, status_bits);
    if (status_bits & 0x0000000C) return 2;
    return ALARM_WORDS[pending_row(status_bits, 4, LAST_SCANNED_ROW)].code;
}

// ---- The words that foreground and background share --------------------------------------------------

struct PathState {
    i32 operation_mode, manual_mode, run_state, edit_code;
    u32 status_bits;
};

void fill_common(const PathState& state, i16 emergency, StatInfoRecord* status)
{
    status->mode = mode_of(state.operation_mode, state.manual_mode);
    status->run_state = emergency ? 0 : shown_run_state(state.run_state);
    status->motion = has_bit(state.status_bits, 6) ? 2 : has_bit(state.status_bits, 5);
    status->aux_function = has_bit(state.status_bits, 7);
    status->emergency = emergency;
}

i16 emergency_of(const PathState& state)
{
    return has_bit(state.status_bits, 4) ? 1 : state.run_state == 8 ? 2 : 0;
}

// The extended state of a path that has one.
std::optional<u32> extended_state(HandleRecord& record)
{
    u32 bits;
    const u16 entry = path_block(record).laser_unit_index;
    if (entry == LASER_UNIT_NONE || read_laser_status_word(record, entry, bits) != 0) return {};
    return bits;
}

i16 edit_state_of(HandleRecord& record, const PathState& state, std::optional<u32> extended)
{
    if (extended)
        if (auto edit = extended_edit_state(*extended)) return *edit;
    if (state.edit_code == EDIT_39 && record.options[OPTION_EDIT_STATE_45]) return 45;
    if (auto edit = find_code(EDIT_STATES, state.edit_code)) return *edit;
    if (auto edit = run_edit_state(record, state.run_state)) return *edit;
    if (state.edit_code == EDIT_41) return 60;
    return extended && has_bit(*extended, 21) ? 71 : 0;
}

} // namespace

i16 read_statinfo_words(HandleRecord& record, StatInfoRecord* status)
{
    const u32 path = record.path_index;
    PathState state;
    if (read_operation_mode(record, path, state.operation_mode) ||
        read_manual_mode(record, path, state.manual_mode) || read_run_state(record, path, state.run_state) ||
        read_edit_code(record, path, state.edit_code) || read_status_bits(record, path, state.status_bits))
        return RC_UNKNOWN;

    i16 emergency = emergency_of(state);
    if (!emergency && state.run_state == 17) emergency = 3;
    fill_common(state, emergency, status);
    status->edit_state = edit_state_of(record, state, extended_state(record));

    u32 alarm_bits = state.status_bits;
    u32 detail;
    if (record.options[OPTION_MESSAGES_AS_ALARMS] && read_pending_messages(record, path, detail) == 0 &&
        (detail & 0x1FFFF))
        alarm_bits |= 1u << 27;
    status->alarm = alarm_of(record, alarm_bits);
    return RC_OK;
}

i16 read_statinfo_word0(HandleRecord& record, i16* state_word0)
{
    u32 bits;
    if (read_status_bits(record, record.path_index, bits) != 0) return RC_UNKNOWN;
    *state_word0 = has_bit(bits, 12) ? 2 : has_bit(bits, 13) ? 3 : has_bit(bits, 11);
    return RC_OK;
}

i16 read_statinfo_word1(HandleRecord& record, i16* state_word1)
{
    u8 kind;
    if (read_path_mt_kind(record, record.path_index, kind) != 0) return RC_UNKNOWN;
    *state_word1 = path_block(record).cmd_cache.enabled == 1 && kind == 1;
    return RC_OK;
}

i16 cnc_statinfo2_impl(HandleRecord& record, StatInfo2Record* status)
{
    StatInfoRecord words;
    if (i16 failed = read_statinfo_words(record, &words)) return failed;

    const u32 path = record.path_index;
    u16 restart[MAX_PATHS] = {};
    u16 state38, word172, confirm;
    if (read_restart_words(record, std::span(restart).first(record.node_work_area->system.path_count)) ||
        read_path_state38(record, path, state38) || read_word172(record, word172) ||
        read_restart_confirm_state(record, path, confirm))
        return RC_UNKNOWN;

    words.state_word0 = status->stat.state_word0;
    words.state_word1 = status->stat.state_word1;
    status->stat = words;
    const bool some_path_restarts = std::ranges::find(restart, 2) != std::end(restart);
    status->restart_state = restart[path] == 0 && some_path_restarts ? 2 : restart[path];
    status->state38 = state38;
    status->word172 = word172;
    status->restart_confirm = confirm == 2;
    return RC_OK;
}

i16 cnc_statinfo_bg_impl(HandleRecord& record, StatInfoRecord* status)
{
    const u32 path = record.path_index;
    PathState state;
    if (read_operation_mode_bg(record, path, state.operation_mode) ||
        read_manual_mode_bg(record, path, state.manual_mode) ||
        read_run_state_bg(record, path, state.run_state) ||
        read_edit_code_bg(record, path, state.edit_code) ||
        read_status_bits_bg(record, path, state.status_bits))
        return RC_UNKNOWN;

    fill_common(state, emergency_of(state), status);
    status->alarm = has_bit(state.status_bits, 0) ? 1 : state.status_bits & 0x0000000C ? 2 : 0;
    if (state.edit_code == EDIT_44) state.edit_code = -1;
    status->edit_state = edit_state_of(record, state, {});
    return RC_OK;
}

i16 get_position_attribute(HandleRecord& record, u8* flag)
{
    *flag = 0;
    if (path_row(record).path_word48 != 5) return RC_OK;
    return read_position_attribute(record, record.path_index, *flag) == 0 ? RC_OK : RC_UNKNOWN;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

void read_first_words(HandleRecord& record, StatInfoRecord* status)
{
    status->state_word0 = status->state_word1 = 0;
    read_statinfo_word0(record, &status->state_word0);
    read_statinfo_word1(record, &status->state_word1);
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_statinfo(u16 handle, StatInfoRecord* status)
{
    return framed(handle, {status}, [&](HandleRecord& record) -> i16 {
        read_first_words(record, status);
        return read_statinfo_words(record, status);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_statinfo2(u16 handle, StatInfo2Record* status)
{
    return framed(handle, {status}, [&](HandleRecord& record) -> i16 {
        read_first_words(record, &status->stat);
        return cnc_statinfo2_impl(record, status);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_statinfo_bg(u16 handle, StatInfoRecord* status)
{
    return framed<Gate::capability>(handle, {status}, [&](HandleRecord& record) -> i16 {
        status->state_word0 = 0;
        return cnc_statinfo_bg_impl(record, status);
    });
}

namespace
{

i16 read_state_bits(HandleRecord& record, u32* bits)
{
    const u32 path = record.path_index;
    i32 run_state, edit_code;
    u32 status_bits;
    u8 machine;
    if (read_run_state(record, path, run_state) || read_edit_code(record, path, edit_code) ||
        read_status_bits(record, path, status_bits) || read_machine_state(record, path, machine))
        return RC_UNKNOWN;
    const bool state[] = {
        has_bit(status_bits, 7),
        has_bit(status_bits, 5),
        has_bit(status_bits, 6),
        has_bit(machine, 0),
        has_bit(machine, 3),
        has_bit(machine, 4),
        run_state == 8 || has_bit(status_bits, 4),
        edit_code == 1,
    };
    *bits = 0;
    for (std::size_t i = 0; i < std::size(state); ++i) *bits |= u32{state[i]} << i;
    return RC_OK;
}

i16 read_movement(HandleRecord& record, i16 axis, i16* count, u8* states)
{
    const i16 room = *count;
    const i16 max_axes = static_cast<i16>(record.node_work_area->system.max_axes);
    if (room < 1) return RC_LENGTH;
    if (axis != -1 && (axis < 1 || axis > max_axes)) return RC_ATTRIBUTE;

    const i32 first = axis == -1 ? 0 : axis - 1;
    const u32 wanted = axis == -1 ? std::min(max_axes, room) : 1;
    *count = 0;
    MappedAxes axes;
    if (map_path_axes(record, record.path_index, axis_numbering(record), first, wanted, axes) != 0 ||
        read_axis_rows(record, read_axis_movement.table, axes, states) != 0)
        return RC_NO_OPTION;
    *count = static_cast<i16>(axes.count);
    return axes.count > 0 ? RC_OK : RC_ATTRIBUTE;
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdcmstatdata(u16 handle, u32* bits)
{
    return framed<read_state_bits>(handle, bits);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmovestate(u16 handle, i16 axis, i16* count, u8* states)
{
    return framed<read_movement, Gate::capability>(handle, axis, count, states);
}

KALEP_EXPORT i16 KALEP_CALL cnc_statinfo_kvt(u16 handle, u16* words)
{
    return framed(handle, {words}, [=](HandleRecord& record) -> i16 {
        u32 bits;
        if (read_status_bits(record, record.path_index, bits) != 0) return RC_UNKNOWN;
        const u16 state = bits >> 15 & 0x17;
        constexpr u16 TOLD[] = {1, 2, 4, 5, 6, 18, 20};
        words[1] = std::ranges::find(TOLD, state) != std::end(TOLD) ? state : 0;
        return RC_OK;
    });
}
