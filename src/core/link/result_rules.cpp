/*
 * Turns the status of a refused request into the result and detail words for the caller, by lookup
 * in constant tables. One lookup goes by the bare status. The others find the command's row by
 * binary search in an index built at compile time, then the first case in it that covers the
 * status, then a finer case for the answer's detail. What comes back points into the tables. A
 * word there is a number or a finder function; finders run only when a case is applied, and some
 * then read the path's state from the kernel.
 */
#include "core/link/result_rules.h"

#include <algorithm>
#include <array>
#include <optional>

#include "core/handle_record.h"
#include "core/link/symbols.h"
#include "core/node_work_area.h"

namespace kalep
{

namespace
{

// ---- Words taken from the answer ---------------------------------------------------------------------

i32 detail(HandleRecord&, const KernelRequest& request)
{
    return request.detail;
}

// Turns the sign, so that 3 becomes -3. The cast brings the value into the range of i16, where it
// cannot equal KEPT.
i32 minus_detail(HandleRecord&, const KernelRequest& request)
{
    return static_cast<i16>(-request.detail);
}

// Puts OTHERWISE in place of a detail of 0: detail_or<2> gives 2 for 0 and 5 for 5. With KEPT as
// OTHERWISE, a detail of 0 leaves the word alone.
template <i32 OTHERWISE>
i32 detail_or(HandleRecord&, const KernelRequest& request)
{
    return request.detail ? request.detail : OTHERWISE;
}

// The detail when it is one of 1 to LAST.
template <i32 LAST, i32 OTHERWISE = KEPT>
i32 detail_to(HandleRecord&, const KernelRequest& request)
{
    // A detail of 0 is outside the range too. detail_to<3> gives 2 for 2 and KEPT for 0 or 4,
    // while detail_to<3, 0> clears the word for those.
    return request.detail >= 1 && request.detail <= LAST ? request.detail : OTHERWISE;
}

// Details that callers know by other numbers: first to last become number, number + 1 and so on.
struct Renumbering {
    // Both ends belong to the range, so a row for a single detail repeats it, as {94, 94, 94}
    // does.
    u16 first, last, number;
};

// The table is a template argument because a Finder is a bare function pointer and can carry no
// data. Each table thus gets a function of its own.
template <const auto& RENUMBERINGS, i32 OTHERWISE = KEPT>
i32 renumbered(HandleRecord&, const KernelRequest& request)
{
    // The first row that holds the detail wins. In TOOL_FAULTS, 87 lies in {86, 87, 25} and gives
    // 25 + 87 - 86 = 26.
    for (const Renumbering& row : RENUMBERINGS)
        if (request.detail >= row.first && request.detail <= row.last)
            return row.number + request.detail - row.first;
    return OTHERWISE;
}

// Details in the gaps between rows, such as 20 or 26, give OTHERWISE. Two details can share a
// number: 25 stays 25, and 86 becomes 25 as well.
constexpr Renumbering TOOL_FAULTS[] = {
    {1, 19, 1},   {21, 25, 21},   {29, 70, 29},    {86, 87, 25},    {94, 94, 94},
    {97, 97, 97}, {104, 104, 27}, {107, 111, 107}, {112, 112, 100},
};
// The ranges cover 1 to 27 without a gap, and the numbering starts afresh in each: 8 to 16 become
// 1 to 9, 21 to 25 become 3 to 7, and 27 becomes 11.
constexpr Renumbering INTERFERENCE_FAULTS[] = {
    {1, 3, 1}, {4, 5, 1}, {6, 7, 1}, {8, 16, 1}, {17, 20, 1}, {21, 25, 3}, {26, 27, 10},
};
// 3 to 7 become 1 to 5, and 8 and 9 become 1 and 2. The rule that uses this table passes 0 as
// OTHERWISE, so other details clear the word.
constexpr Renumbering SIGNAL_FAULTS[] = {{3, 7, 1}, {8, 9, 1}};

// The cut to 16 bits keeps the value below KEPT. Without it, an argument of exactly 0x10000 would
// be taken as an order to leave the word alone. The casts to u16 in the finders below have the
// same effect.
i32 arg1(HandleRecord&, const KernelRequest& request)
{
    return static_cast<u16>(request.arg1);
}

i32 third(HandleRecord&, const KernelRequest& request)
{
    return request.third;
}

// The number of the refused item: the answer tells how far it lies from the first.
i32 item_by_length(HandleRecord&, const KernelRequest& request)
{
    // The distance comes as a negative length, so subtracting adds it: with arg1 5, a length of -2
    // gives 7 and a length of 0 gives 5.
    return static_cast<u16>(request.arg1 - request.data_length);
}

// The same where the request counts from 0 and the caller from 1.
i32 item_by_length_from_1(HandleRecord&, const KernelRequest& request)
{
    // With arg1 0 and a length of -2 this gives 3, the third item in the caller's count.
    return static_cast<u16>(request.arg1 + 1 - request.data_length);
}

// Here the distance comes in the third word and is added as it is: arg1 5 and third 2 give 7.
i32 item_by_third(HandleRecord&, const KernelRequest& request)
{
    return static_cast<u16>(request.arg1 + request.third);
}

// ---- Words that depend on the path's state -----------------------------------------------------------

constexpr u32 PATH_STATUS = 1;
constexpr u32 PATH_RUN_STATUS = 158; // where the kernel has it, its run state holds
// The step from one path's row to the next. path_status uses it for both tables, so the row for
// path_index 2 starts at byte 88 in either.
constexpr u32 PATH_STATUS_BYTES = 44;

// These are byte offsets within a path's row and are added to its address as they stand. For
// path_index 1, STATUS_BITS is read 44 + 28 = 72 bytes into the table.
enum PathStatusField : u32 { RUNNING_PROGRAM = 0, OPERATION_MODE = 12, RUN_STATE = 20, STATUS_BITS = 28 };
constexpr u32 ALARM = 0x01, EMERGENCY_STOP = 0x10;

// Empty when the kernel has neither table. The callers settle what that means: tests of
// STATUS_BITS take it as no bits set, and comparisons with a number fail.
std::optional<u32> path_status(HandleRecord& record, PathStatusField field)
{
    // Address 0 stands for a missing table. Only RUN_STATE asks for the separate one; in the other
    // cases, or when that one is missing, the next line turns to the common table.
    CncAddress table = field == RUN_STATE ? kernel_symbol_address(record, PATH_RUN_STATUS) : 0;
    if (!table) table = kernel_symbol_address(record, PATH_STATUS);
    if (!table) return std::nullopt;
    return kread<u32>(record, table + record.path_index * PATH_STATUS_BYTES + field);
}

// The mask is applied before the choice, since & binds tighter than ?:. Bits 0x11 give 16; bits
// 0x01, or no table at all, give RC_BUSY.
i32 reset_result(HandleRecord& record, const KernelRequest&)
{
    return path_status(record, STATUS_BITS).value_or(0) & EMERGENCY_STOP ? 16 : RC_BUSY;
}

// An emergency stop or a run state of 1 outranks the alarm: bits 0x11 give 16, and 0x01 gives 15
// only while the run state is not 1. With none of these, or without the tables, the result by
// status stands.
i32 start_result(HandleRecord& record, const KernelRequest&)
{
    const u32 bits = path_status(record, STATUS_BITS).value_or(0);
    if (path_status(record, RUN_STATE) == 1u || bits & EMERGENCY_STOP) return 16;
    return bits & ALARM ? 15 : KEPT;
}

// A search for the program that runs has found it.
i32 search_result(HandleRecord& record, const KernelRequest& request)
{
    // An empty status equals no program number, so without the table the result by status stands,
    // as it does when another program runs.
    return path_status(record, RUNNING_PROGRAM) == request.arg1 ? RC_OK : KEPT;
}

// The result by status stands in either of the two modes. A mode that could not be found equals
// neither, so a missing table gives RC_MODE as well.
template <u32 MODE, u32 OTHER_MODE>
i32 wrong_mode_unless(HandleRecord& record, const KernelRequest&)
{
    const auto mode = path_status(record, OPERATION_MODE);
    return mode == MODE || mode == OTHER_MODE ? KEPT : RC_MODE;
}

// ---- Words of single commands ------------------------------------------------------------------------

i32 clear_pulses_result(HandleRecord&, const KernelRequest& request)
{
    // Read as signed, so that -1 can belong to the range. From -1 to 4 the result is RC_NO_OPTION;
    // 5 keeps the result by status, which STATUS_4 sets to 5 for 0x2026.
    const i32 axis = static_cast<i32>(request.arg1);
    return axis >= -1 && axis <= 4 ? RC_NO_OPTION : KEPT;
}

// The answer's length names the field of the waveform condition, its detail the fault.
i32 wave_condition_fault(HandleRecord&, const KernelRequest& request)
{
    // Rows stand for fields 1 to 4 and columns for details 1 to 4. A length of -2 with detail 2
    // picks FAULTS[1][1], which is 5; with detail 3 it meets KEPT and the word stays.
    constexpr i32 FAULTS[][4] = {{2, 4, 3, 13}, {6, 5, KEPT, KEPT}, {14, 15, 16, KEPT}, {17, 18, KEPT, KEPT}};
    const int field = -request.data_length;
    // A length of 0 gives 1 whatever the detail. This must come before the range check, which
    // would turn field 0 into KEPT.
    if (field == 0) return 1;
    // Both numbers come from the answer and index the array below, so anything outside 1 to 4 has
    // to leave here.
    if (field < 1 || field > 4 || request.detail < 1 || request.detail > 4) return KEPT;
    return FAULTS[field - 1][request.detail - 1];
}

// The length is odd for waveform channels and even for signal channels.
i32 wave_channel_fault(HandleRecord&, const KernelRequest& request)
{
    constexpr i32 WAVEFORM[] = {7, 8, KEPT, KEPT}, SIGNAL[] = {9, 11, 10, 12};
    // Compared with 0 and not with 1, because a negative odd number leaves a remainder of -1.
    // Length -3 with detail 2 gives 8 from WAVEFORM; length -2 with detail 3 gives 10 from SIGNAL.
    const bool waveform = request.data_length % 2 != 0;
    // wave_channel makes the same exception for positive odd lengths, so both detail words stay
    // untouched together.
    if (waveform && request.data_length > 0) return KEPT;
    if (request.detail < 1 || request.detail > 4) return KEPT;
    return (waveform ? WAVEFORM : SIGNAL)[request.detail - 1];
}

i32 wave_channel(HandleRecord&, const KernelRequest& request)
{
    // Division drops the fraction towards zero, so lengths -2 and -3 both move one channel on.
    // With arg1 0, length -3 gives channel 1.
    const u32 channel = request.arg1 - request.data_length / 2;
    if (request.data_length % 2 != 0) return request.data_length > 0 ? KEPT : static_cast<u16>(channel);
    // Signal channels get 8 added: arg1 0 with length -2 gives 1 + 8 = 9. From 12 up, arg1 is
    // returned as it is and the length plays no part.
    return static_cast<u16>(request.arg1 >= 12 ? request.arg1 : channel + 8);
}

// How many values one entry holds. interference_entry and interference_value split the same
// length, so both must divide by this count or their two words would not fit together.
int interference_values(const HandleRecord& record)
{
    const bool lathe = record.node_work_area->path_rows[record.path_index].path_kind == 2;
    return lathe ? 8 : 6;
}

// The quotient counts whole entries from arg1. With 6 values to an entry, arg1 3 and length -14
// give 3 + 2 = entry 5; with 8 values they give entry 4.
i32 interference_entry(HandleRecord& record, const KernelRequest& request)
{
    return static_cast<u16>(request.arg1 - request.data_length / interference_values(record));
}

// The remainder takes the sign of the length and is negated for that reason: -14 gives value 2
// with 6 values to an entry, and 6 with 8.
i32 interference_value(HandleRecord& record, const KernelRequest& request)
{
    return static_cast<u16>(-(request.data_length % interference_values(record)));
}

// Goes by the control's options and not by the answer. The rule for 0x2081 puts it before
// PROGRAM_FILE, which would give 1 for status 9 in either case.
i32 main_program_fault(HandleRecord& record, const KernelRequest&)
{
    return record.options[OPTION_MAIN_PROGRAM_FLAG] ? 0 : 1;
}

// Tells apart two faults that share status 5 and result 5, for commands such as 0x20AE: the
// request's own arg3 decides, not the answer.
i32 word_search_fault(HandleRecord&, const KernelRequest& request)
{
    return request.arg3 ? 3 : 5;
}

// The rule for 0x307C uses this for two words at once: status 48 with arg3 3 gives result 5 and
// detail 4. With another arg3 both are kept, and the result by status, RC_OK, stands.
template <i32 NUMBER>
i32 in_read_mode_3(HandleRecord&, const KernelRequest& request)
{
    return request.arg3 == 3 ? NUMBER : KEPT;
}

// Serves 0x2221 with status 2, whose result would otherwise be RC_BUSY.
i32 sampling_result(HandleRecord&, const KernelRequest& request)
{
    return request.arg1 == 0 ? RC_NOT_AVAILABLE : KEPT;
}

// ---- Results by status -------------------------------------------------------------------------------

struct CommandResult {
    i32 result;
    // A command may stand in only one row of a table; find_row checks this at compile time.
    Codes commands;
};

// Results for status 4, which differ by command. A command not listed gets RC_SYSTEM from
// by_command. The command's rule is applied afterwards: 0x214F gets 5 here, and its rule then adds
// detail 4.
constexpr CommandResult STATUS_4[] = {
    {0, {0x1020, 0x1036, 0x10AE}},
    {1, {0x1049, 0x104B}},
    {2, {0x22BD}},
    {3,
     {0x1004, 0x1006, 0x1008, 0x100C, 0x1013, 0x102A, 0x1037, 0x1038, 0x103A, 0x1044, 0x1045, 0x105D, 0x1063,
      0x1064, 0x1065, 0x1066, 0x106C, 0x106E, 0x108A, 0x1098, 0x1099, 0x109A, 0x109B, 0x10A1, 0x10A2, 0x10AB,
      0x10B6, 0x10B7, 0x10C5, 0x10CD, 0x10ED, 0x10EE, 0x10EF, 0x10F0, 0x10F1, 0x10F3, 0x10F4, 0x10F5, 0x10F6,
      0x10F7, 0x10F9, 0x1103, 0x1105, 0x1107, 0x112D, 0x1134, 0x1138, 0x113E, 0x2008, 0x2014, 0x2035, 0x2036,
      0x2037, 0x2038, 0x2039, 0x203A, 0x203B, 0x203C, 0x2072, 0x2074, 0x207C, 0x207D, 0x208D, 0x2090, 0x20CE,
      0x20E2, 0x20E7, 0x20F9, 0x20FA, 0x20FD, 0x20FE, 0x210A, 0x211D, 0x2121, 0x2122, 0x2144, 0x215D, 0x216B,
      0x21BE, 0x21BF, 0x21C0, 0x21C1, 0x21DC, 0x21DF, 0x21E6, 0x21E7, 0x21ED, 0x21EF, 0x21F0, 0x222F, 0x224F,
      0x226E, 0x226F, 0x227D, 0x227E, 0x227F, 0x228A, 0x3090, 0x3091}},
    {4, {0x0005, 0x000D, 0x0039, 0x0056, 0x101C, 0x101D, 0x1094, 0x1095, 0x10A9, 0x10AA, 0x10CE, 0x10CF,
         0x10E0, 0x10EA, 0x10EB, 0x1102, 0x110F, 0x1110, 0x1111, 0x1112, 0x1113, 0x1114, 0x1116, 0x1129,
         0x112F, 0x1130, 0x1131, 0x2001, 0x2002, 0x201A, 0x201B, 0x2042, 0x205A, 0x2075, 0x2076, 0x2077,
         0x207E, 0x207F, 0x2088, 0x20FC, 0x2108, 0x2109, 0x214E, 0x2152, 0x2155, 0x216E, 0x2170, 0x2177,
         0x2178, 0x217B, 0x217C, 0x217D, 0x217E, 0x2182, 0x2183, 0x2184, 0x2185, 0x2187, 0x218D, 0x2190,
         0x21C2, 0x21DE, 0x21E0, 0x21E1, 0x21E2, 0x21FC, 0x222E, 0x2232, 0x2242, 0x2243, 0x2249, 0x2254,
         0x228B, 0x228C, 0x228D, 0x2292, 0x2295, 0x3085, 0x3086}},
    {5, {0x0060, 0x1139, 0x113A, 0x200B, 0x200C, 0x2026, 0x2053, 0x2054, 0x2145, 0x2146, 0x214F,
         0x216C, 0x218E, 0x21C5, 0x21C6, 0x21C7, 0x21C8, 0x21C9, 0x21CA, 0x21CB, 0x21EE, 0x21F3,
         0x2207, 0x2208, 0x2209, 0x220A, 0x221F, 0x2220, 0x2227, 0x2282, 0x22BF, 0x22C0}},
    {6, {0x0027, 0x0028, 0x0029, 0x002A}},
    {10, {0x22A8, 0x22A9}},
    {13, {0x20B0, 0x20F7, 0x2149}},
};

// The lists are separate because one command can get a different result for each status: 0x1063
// gives 3 for status 4, 2 for status 5 and 4 for status 6.
constexpr CommandResult STATUS_5[] = {
    {0, {0x1020, 0x1033, 0x104A, 0x10AE}},
    {2, {0x1063, 0x1064, 0x1065, 0x1066, 0x106C, 0x108A, 0x10A1, 0x10A2, 0x10AB, 0x10B7, 0x10C5, 0x10ED,
         0x10EE, 0x10EF, 0x10F0, 0x10F1, 0x10F3, 0x10F4, 0x10F5, 0x10F6, 0x10F7, 0x1103, 0x1105, 0x1107,
         0x1134, 0x207C, 0x208D, 0x20E2, 0x20FD, 0x20FE, 0x210A, 0x215D, 0x21C0, 0x21C1, 0x21DC, 0x21ED,
         0x21EF, 0x21F0, 0x2207, 0x222F, 0x226E, 0x226F, 0x227D, 0x227E, 0x227F, 0x228A, 0x3090, 0x3091}},
    {3, {0x0010, 0x004A, 0x0060, 0x1006, 0x1008, 0x100C, 0x100D, 0x101C, 0x101D, 0x1044, 0x1045, 0x105D,
         0x1094, 0x1095, 0x10A9, 0x10AA, 0x10B6, 0x10CD, 0x10CE, 0x10CF, 0x10EA, 0x10EB, 0x1102, 0x110F,
         0x1110, 0x1111, 0x1112, 0x1113, 0x1114, 0x1129, 0x112D, 0x2008, 0x2014, 0x2072, 0x2108, 0x2109,
         0x2121, 0x2122, 0x216B, 0x2170, 0x2175, 0x2177, 0x2178, 0x217B, 0x217C, 0x217D, 0x217E, 0x217F,
         0x2180, 0x2181, 0x2182, 0x2183, 0x2184, 0x2185, 0x2186, 0x2187, 0x218D, 0x2190, 0x2192, 0x2194,
         0x2195, 0x2196, 0x2197, 0x2199, 0x219A, 0x21A1, 0x21E2, 0x21E6, 0x21FC, 0x2208, 0x220A, 0x2220,
         0x2232, 0x2242, 0x2243, 0x224F, 0x2282, 0x2288, 0x2289, 0x228B, 0x228C, 0x228D}},
    {4,
     {0x0005, 0x1004, 0x1038, 0x10E0, 0x2001, 0x2002, 0x201A, 0x201B, 0x207D, 0x2083, 0x2085, 0x2088, 0x20E7,
      0x21BF, 0x21E7, 0x3085}},
    {5, {0x214F, 0x216C, 0x218E, 0x21DE, 0x21F3}},
    {6, {0x0027, 0x0028, 0x0029, 0x002A, 0x104B}},
    {10, {0x1138, 0x1139, 0x113A, 0x2144, 0x2145, 0x2146}},
};

// A command found in the other two tables may be absent here: 0x1020 gives 0 for statuses 4 and 5,
// but RC_SYSTEM for 6.
constexpr CommandResult STATUS_6[] = {
    {0, {0x1033, 0x104A}},
    {2, {0x10A9, 0x207D, 0x2108, 0x2177, 0x2178, 0x217B, 0x217C, 0x217D, 0x217E, 0x2181, 0x2190,
         0x2192, 0x2199, 0x219A, 0x21E2, 0x220D, 0x220E, 0x2220, 0x2232, 0x2242, 0x2243}},
    {3, {0x0010, 0x100C, 0x100D, 0x2014, 0x218E, 0x224F, 0x2287, 0x2288, 0x2289}},
    {4, {0x1004, 0x1008, 0x1028, 0x1037, 0x1038, 0x103D, 0x103E, 0x103F, 0x1063, 0x1064, 0x106E, 0x108A,
         0x10ED, 0x10EE, 0x10EF, 0x10F0, 0x10F1, 0x10F3, 0x10F4, 0x1103, 0x110E, 0x112D, 0x2035, 0x2036,
         0x2037, 0x2038, 0x203A, 0x203B, 0x203C, 0x2079, 0x207C, 0x2090, 0x20E2, 0x20E7, 0x210A, 0x2130,
         0x2170, 0x2187, 0x21E6, 0x21ED, 0x21EF, 0x21F0, 0x21FC, 0x222F, 0x2230}},
    {6, {0x0027, 0x0028, 0x0029, 0x002A, 0x2026}},
    {13, {0x218B}},
};

// Declared ahead because STATUS_RESULTS takes its address, while its body needs find_row, which
// comes further down.
template <const auto& TABLE>
i32 by_command(HandleRecord&, const KernelRequest& request);

// The OTHER row must stay, and stay last: status_case relies on finding something, and rows behind
// it would never be reached. Statuses 18, 46, 48 and 49 give RC_OK though they are not 0, and a
// command's rule can still overturn that: 0x2220 gets 16 for status 46.
constexpr ResultCases STATUS_RESULTS = {
    {{1, 2, 25, 31, 38, 55}, RC_BUSY},
    {{3, 47, 51}, RC_NOT_AVAILABLE},
    {{4}, by_command<STATUS_4>},
    {{5}, by_command<STATUS_5>},
    {{6}, by_command<STATUS_6>},
    {{7, 8}, RC_SYSTEM},
    {{9, 14, 23, 26, 27, 28, 29, 30, 34, 35, 39, 40, 43, 44, 45}, RC_DATA},
    {{10}, RC_NO_OPTION},
    {{11}, RC_PROTECTED},
    {{12, 13, 22}, RC_NUMBER},
    {{15}, 8},
    {{16}, 15},
    {{17, 20, 21, 24, 33}, RC_REJECTED},
    {{18, 46, 48, 49}, RC_OK},
    {{19, 41}, RC_MODE},
    {{32}, 9},
    {{50}, 17},
    {{52}, RC_LENGTH},
    {{54}, RC_ATTRIBUTE},
    {OTHER, RC_UNKNOWN},
};

// ---- Results and details by command ------------------------------------------------------------------
// A case reads {statuses, result, detail_error, detail_error2, cases by the answer's detail}. Results are the
// numbers of kalep/types.h.

constexpr ResultCases TOOL_DATA = {{{9}, KEPT, renumbered<TOOL_FAULTS>, KEPT, {{{77}, 8, 77}}}, {{22}, 4}};
// Status 1 gives 13 whatever the detail, but a detail outside 1 to 19 leaves the detail word as it
// was.
constexpr ResultCases LINK_DATA = {{{1}, 13, detail_to<19>}, {{13}, 9}};
// Status 31 sets only the detail, and its result by status, RC_BUSY, stands. For 0x200B these
// cases come second, after its own case for status 11.
constexpr ResultCases PROGRAM_NUMBER = {
    {{4}, 5, 2}, {{14, 20, 21}, -1, 0}, {{16}, -1, 3}, {{17}, -1, 1}, {{31}, KEPT, 7}, {{37}, 5, 1},
};
// Sets details only; the results come from STATUS_RESULTS. Status 20 thus ends as RC_REJECTED with
// detail 3.
constexpr ResultCases UPLOAD = {{{14, 20}, KEPT, 3}, {{17}, KEPT, 2}, {{21}, KEPT, 4}};
// 0x3004 has a case of its own for status 9, which hides the one here, so that detail 1 gives 6.
// Its status 40 still gets detail 1 from this list.
constexpr ResultCases DOWNLOAD = {
    {{9, 40}, KEPT, 1},  {{14}, 13, 1}, {{17, 27, 28}, KEPT, 2}, {{20}, 5, 1}, {{21, 26, 34}, KEPT, 4},
    {{29, 30}, KEPT, 3}, {{31}, 5, 5},
};
// Some cases look at the answer's detail as well: status 17 gives 2, but 4 when the detail is 6
// and 3 when it is 7. The OTHER row clears the detail word for statuses not listed, so no old
// value is left in it.
constexpr ResultCases PROGRAM_FILE = {
    {{9, 33}, KEPT, 1},
    {{11}, KEPT, 0, KEPT, {{{4}, KEPT, 2}, {{5}, KEPT, 1}}},
    {{17}, KEPT, 2, KEPT, {{{6}, KEPT, 4}, {{7}, KEPT, 3}}},
    {{22}, 5, 2},
    {{26}, KEPT, 4},
    {{30}, KEPT, 3},
    {{31}, 5, 5},
    {{40}, KEPT, 0, KEPT, {{{1}, KEPT, 7}, {{2}, KEPT, 8}, {{3}, KEPT, 9}}},
    {OTHER, KEPT, 0},
};
// 0x208C and 0x2237 put their own case for status 9 before this one, which turns detail 1 into 8
// and otherwise gives 5 as here.
constexpr ResultCases PROGRAM_LINES = {
    {{4, 8}, 5, 2}, {{5}, 5, 3},         {{6}, 5, 4},     {{9}, KEPT, 5},
    {{13}, 5, 7},   {{34, 41}, KEPT, 1}, {{35}, KEPT, 8}, {OTHER, KEPT, 0},
};
// There is no OTHER row, so a status not listed, such as 16, leaves the detail word untouched.
// Status 39 changes the result alone.
constexpr ResultCases PUNCH_AND_READ = {
    {{4, 5}, 5, 1},   {{9}, KEPT, 1},  {{12, 13, 20, 21}, 5, 3},
    {{14}, KEPT, 3},  {{26}, KEPT, 4}, {{30}, KEPT, 6},
    {{31}, 5, 5},     {{39}, 3},       {{40}, KEPT, 2},
    {{45}, KEPT, 10},
};

// The numbers in front are details here, not statuses, since the list hangs below an OTHER case.
// Detail 6 gives result 5 with detail word 1; a detail without a row, such as 9, falls back to the
// outer case, which clears both detail words and keeps the result.
constexpr ResultCases PARAMETER_FAULTS = {
    {{1, 2}, 5, 0, 0}, {{3}, 3, 0, 0}, {{4, 5}, 4, 0, 0}, {{6}, 5, 1, 0}, {{7}, 5, 2, 0}, {{8}, KEPT, 3, 0},
};
// Also matched by the answer's detail. Details without a row, such as 6 and 11, change nothing,
// because the outer case for 0x21D1 keeps all its words.
constexpr ResultCases ROBOT_SETTING_FAULTS = {
    {{2}, 5, 1}, {{3}, 5, 2},   {{4}, 5, 3},  {{5}, 5, 11}, {{7}, 5, 4},  {{8}, 5, 5},
    {{9}, 5, 6}, {{10}, 5, 12}, {{12}, 5, 7}, {{13}, 5, 8}, {{14}, 5, 9}, {{15}, 5, 10},
};

// The shared cases are searched only when none of the rule's own covers the status. An OTHER among
// its own cases would therefore shut the shared ones out.
struct Rule {
    Codes commands;
    ResultCases cases;
    ResultCases shared = {}; // further cases, for statuses that the first ones leave out
};

// A case for a detail replaces the outer case whole: words it leaves out are KEPT, not inherited.
// For 0x2043 with status 9 the outer case gives -6 and clears both detail words, but detail 1
// gives detail word 3 with the item number and leaves the result at RC_DATA. Rows may stand in any
// order, as they are found through the index. Cases may not: the first that fits wins, so OTHER
// goes last.
constexpr Rule RULES[] = {
    {{0x000D}, {{{13}, 10}}},
    {{0x0057}, {{OTHER, reset_result}}},
    {{0x005C, 0x0073},
     {{{21}, -6, 0},
      {{24}, KEPT, 4, KEPT, {{{5}, KEPT, 1}, {{6}, KEPT, 2}, {{10, 20, 21, 22, 23}, KEPT, detail}}},
      {{37}, 11, 0},
      {OTHER, KEPT, 0}}},
    {{0x1012, 0x1039}, {{.on = OTHER, .details = {{{3}, 3}, {{4}, 4}}}}},
    {{0x102A, 0x1033, 0x1036, 0x105C}, {{{22}, 0}}},
    {{0x1037}, {{{22}, 4}}},
    {{0x104C}, {{{24}, start_result}}},
    {{0x1078, 0x1079, 0x107A, 0x107B}, {{{9}, KEPT, detail_to<3>, KEPT, {{{4}, KEPT, 3}}}, {OTHER, KEPT, 0}}},
    {{0x1080, 0x209A, 0x226E}, {{{9}, KEPT, detail_to<2>}}},
    {{0x1082, 0x1083, 0x1084, 0x1085, 0x10D2, 0x20B4, 0x20B5, 0x20B6, 0x20B7, 0x20B8, 0x20B9, 0x20BA, 0x2171,
      0x21BC, 0x2232},
     {{{8}, 3}},
     TOOL_DATA},
    {{0x10A7, 0x2107}, {{{4}, 3}, {{5}, 2}, {{9}, KEPT, detail}}},
    {{0x10BE, 0x10BF},
     {{{4}, 3}, {{5}, 2}, {{6}, 4}, {{9}, KEPT, 0, KEPT, {{{90}, KEPT, 1}, {{91}, KEPT, 2}}}}},
    {{0x10C9, 0x2164, 0x2166}, {{{5}, 2}, {{8}, 3}, {{9}, KEPT, detail}}},
    {{0x10CA, 0x2165, 0x2167}, {{{5}, 2}, {{6}, 3}, {{8}, 4}, {{9}, KEPT, detail}}},
    {{0x10CB, 0x10CC}, {{{4}, 4}, {{5}, 3}, {{6}, 2}}},
    {{0x10CE, 0x10CF, 0x1102, 0x2170, 0x2187, 0x21FC}, {{{5, 9}, KEPT, detail}, {{8}, 2}}},
    {{0x10D1, 0x209C}, {{{24}, KEPT, 3, KEPT, {{{6}, KEPT, 2}}}, {OTHER, KEPT, 0}}},
    {{0x10D4}, {{{39}, 2}}},
    {{0x10D7}, {{{4}, 4}, {{5}, 3}, {{9}, KEPT, detail}, {{23}, 8}}},
    {{0x10E1}, {{{8}, 3}}},
    {{0x10E6}, {{{4}, 3, 1}, {{5}, 2}, {{6}, 3, 3}}, TOOL_DATA},
    {{0x10E7, 0x21D8, 0x21D9}, {{{4}, 3, 1}, {{5}, 3, 2}, {{6}, 3, 3}}, TOOL_DATA},
    {{0x10EC, 0x10ED}, {{{9}, KEPT, 2}}, LINK_DATA},
    {{0x10EE, 0x10EF, 0x10F0, 0x10F1, 0x10F2, 0x10F3, 0x10F4, 0x10F5, 0x10F6, 0x10F7, 0x10F8, 0x10F9, 0x21ED,
      0x21EE, 0x21EF, 0x21F0, 0x21F1, 0x21F2},
     LINK_DATA},
    {{0x10FA, 0x10FB, 0x10FC, 0x10FD, 0x10FE, 0x10FF, 0x1100, 0x1101, 0x21FB},
     {{{4}, 2, detail_to<2, 0>}, {{8}, 3, detail_to<2, 0>}, {{9}, KEPT, renumbered<SIGNAL_FAULTS, 0>}}},
    {{0x111F, 0x1121}, {{{7, 8}, 5}}},
    {{0x1126, 0x112E, 0x113F}, {{{25}, 10}}},
    {{0x112F, 0x1130, 0x1131, 0x203C, 0x2073, 0x20E8, 0x2126, 0x22CA, 0x22D2}, {{{9}, KEPT, detail}}},
    {{0x1137, 0x2017}, {{OTHER, KEPT, 0, 0, PARAMETER_FAULTS}}},
    {{0x2001, 0x2002, 0x201A, 0x201B, 0x2088}, {{{9}, KEPT, 1, item_by_length_from_1}, {OTHER, KEPT, 0, 0}}},
    {{0x200B}, {{{11}, search_result}}, PROGRAM_NUMBER},
    {{0x200C, 0x200D}, PROGRAM_NUMBER},
    {{0x200E, 0x200F, 0x202C, 0x205F, 0x2061, 0x2063, 0x2065, 0x20ED, 0x215A, 0x3001,
      0x3002, 0x3008, 0x3011, 0x3013, 0x3015, 0x3017, 0x3032, 0x3038, 0x303C, 0x3050,
      0x3061, 0x3067, 0x3068, 0x306A, 0x306D, 0x306F, 0x3071, 0x3077, 0x307E},
     UPLOAD},
    {{0x2010, 0x2011, 0x202B, 0x205E, 0x2060, 0x2062, 0x2064, 0x20EE, 0x20F6, 0x2159, 0x2189, 0x3003,
      0x3007, 0x3010, 0x3012, 0x3014, 0x3016, 0x3033, 0x3036, 0x3037, 0x303B, 0x304F, 0x305A, 0x3069,
      0x306B, 0x3072, 0x3076, 0x307F, 0x3088, 0x3089, 0x308A, 0x308B, 0x308C, 0x308D},
     DOWNLOAD},
    {{0x2014, 0x224F}, {{{9}, KEPT, 7}}},
    {{0x201C}, {{{17}, wrong_mode_unless<2, 3>}}},
    {{0x201D}, {{{16}, 5}, {{17}, wrong_mode_unless<1, 2>}}},
    {{0x2020}, {{{5}, 5, 3}, {{6}, 5, 2}, {{7}, 3}, {{9}, KEPT, 1}, {OTHER, KEPT, 0}}},
    {{0x2025}, {{{31}, 13}}},
    {{0x2026}, {{{4}, clear_pulses_result}}},
    {{0x2032, 0x2121, 0x2122}, {{{9}, KEPT, detail_or<1>, arg1}, {OTHER, KEPT, 0, 0}}},
    {{0x2033}, {{{9}, KEPT, detail_or<2>, arg1}, {OTHER, KEPT, 0, 0}}},
    {{0x2034}, {{{9}, KEPT, detail_or<3>, arg1}, {OTHER, KEPT, 0, 0}}},
    {{0x2035}, {{{9}, KEPT, detail_or<2>, 0}, {{22}, 4, 0, 0}, {OTHER, KEPT, 0, 0}}},
    {{0x2036}, {{{9}, KEPT, detail_or<3>, 0}, {{22}, 4, 0, 0}, {OTHER, KEPT, 0, 0}}},
    {{0x2037}, {{{9}, KEPT, detail_or<4>, 0}, {{22}, 4, 0, 0}, {OTHER, KEPT, 0, 0}}},
    {{0x2038}, {{{9}, KEPT, detail_or<1>, 0}, {{22}, 4, 0, 0}, {OTHER, KEPT, 0, 0}}},
    {{0x2039, 0x203A, 0x203B}, {{{9}, KEPT, detail_or<KEPT>, arg1}}},
    {{0x203D}, {{{9}, KEPT, wave_condition_fault, -1}, {OTHER, KEPT, 0, 0}}},
    {{0x203E}, {{{9}, KEPT, wave_channel_fault, wave_channel}, {OTHER, KEPT, 0, 0}}},
    {{0x2043},
     {{{4, 5}, 5, 1, item_by_length_from_1},
      {{9}, -6, 0, 0, {{{1}, KEPT, 3, item_by_length_from_1}, {{2, 4}, KEPT, detail, item_by_length_from_1}}},
      {OTHER, KEPT, 0, 0}}},
    {{0x2057, 0x300A}, {{{24}, KEPT, 5}}},
    {{0x205D, 0x300F}, {{{4, 5}, 5, 2}}, UPLOAD},
    {{0x2077, 0x207A, 0x207B, 0x2080, 0x2082, 0x2083, 0x208A, 0x2094, 0x2095, 0x212B}, PROGRAM_FILE},
    {{0x2078, 0x208B}, {{{17}, 7}, {{37}, 5}}},
    {{0x2079}, {{{9}, KEPT, 1}, {{17}, 7}, {{37}, 5, 2}}},
    {{0x207C, 0x2089}, {{{9}, KEPT, 1, item_by_length}, {OTHER, KEPT, 0, 0}}},
    {{0x207D, 0x2084, 0x2085}, {{{9}, KEPT, detail, item_by_third}, {OTHER, KEPT, 0, 0}}},
    {{0x2081}, {{{9}, KEPT, main_program_fault}}, PROGRAM_FILE},
    {{0x208C, 0x2237}, {{{9}, KEPT, 5, KEPT, {{{1}, KEPT, 8}}}}, PROGRAM_LINES},
    {{0x208F, 0x2091, 0x2112, 0x2168, 0x2169, 0x216A, 0x2238, 0x2239, 0x223B, 0x223C, 0x223D}, PROGRAM_LINES},
    {{0x2090}, {{{9}, 5, interference_entry, interference_value}}},
    {{0x2092, 0x21A9},
     {{.on = {9}, .details = {{{1, 2, 3, 4, 20, 21, 22, 23, 30, 40}, KEPT, detail}}},
      {.on = {24}, .details = {{{10}, KEPT, 10}}},
      {OTHER, KEPT, 0}}},
    {{0x2093}, {{{24}, KEPT, 0, KEPT, {{{10}, KEPT, 10}}}}},
    {{0x209D, 0x209E, 0x209F, 0x20A0, 0x20A1, 0x20A2, 0x20A3, 0x20A4, 0x20A5, 0x20A6, 0x20A7, 0x20A8, 0x20A9,
      0x20AA, 0x20AB, 0x20AD, 0x20C1, 0x20EC, 0x20EF, 0x20F0, 0x2101, 0x2102, 0x210D, 0x210E, 0x2133, 0x2136,
      0x2137, 0x213E, 0x213F, 0x2150, 0x2151, 0x2153, 0x2156, 0x215B, 0x215C, 0x3018, 0x3019, 0x301A, 0x301B,
      0x301C, 0x301D, 0x301E, 0x301F, 0x3020, 0x3021, 0x3022, 0x3023, 0x3024, 0x3025, 0x3026, 0x3028, 0x3029,
      0x3031, 0x3034, 0x3035, 0x3039, 0x303A, 0x303D, 0x303E, 0x3042, 0x3043, 0x3044, 0x3049, 0x304A, 0x304B,
      0x304C, 0x304D, 0x304E, 0x3051, 0x3052, 0x3054, 0x3055, 0x3058, 0x3059, 0x305B, 0x305C, 0x305D, 0x305E,
      0x305F, 0x3060, 0x3062, 0x3063, 0x3064, 0x3065, 0x306E, 0x3070, 0x3075, 0x3079, 0x307A, 0x307D},
     PUNCH_AND_READ},
    {{0x20AC, 0x3027}, {{{24}, KEPT, 5}}, PUNCH_AND_READ},
    {{0x20AE, 0x2113, 0x223A},
     {{{4}, 5, 4},
      {{5}, 5, word_search_fault},
      {{7}, 5, 3},
      {{9}, KEPT, 7},
      {{34, 41}, KEPT, 1},
      {{40}, KEPT, 8},
      {OTHER, KEPT, 0}}},
    {{0x20AF, 0x2114}, {{{4}, 3, 0}, {{5}, 5, 0}, {{53}, -2, 0}, {OTHER, KEPT, 0}}},
    {{0x20B0, 0x20F7, 0x2115, 0x2149}, {{{13, 34}, 13, 0}, {{41}, KEPT, 1}, {OTHER, KEPT, 0}}},
    {{0x20B1, 0x20F8, 0x2116}, {{{4}, 4, 0}, {{5}, 5, 0}, {{13}, 13, 0}, {{41}, KEPT, 1}, {OTHER, KEPT, 0}}},
    {{0x20CC, 0x20CD, 0x20CE, 0x20CF, 0x20D0, 0x20D1, 0x20D2, 0x20D3, 0x20D4, 0x20D5, 0x20D6,
      0x20D7, 0x20D8, 0x20D9, 0x20DA, 0x20DB, 0x20DC, 0x20DD, 0x2210, 0x224C, 0x224D, 0x224E},
     {{{10}, KEPT, detail}, {{13}, 14, minus_detail}, {{23}, 3}}},
    {{0x20DE}, {{{1}, 13}, {{10}, KEPT, detail}, {{13}, 14, minus_detail}}},
    {{0x20F1, 0x20F2, 0x20F3, 0x20F4}, {{{10}, KEPT, detail}}},
    {{0x2110}, {{{4}, 3}, {{5}, 5, 26}}, TOOL_DATA},
    {{0x2117}, {{{9}, KEPT, detail_to<1>}, {OTHER, 5}}},
    {{0x2118}, {{{8}, 3}, {{9}, KEPT, detail_to<3>}, {OTHER, 5}}},
    {{0x211A}, {{{8}, 3}, {{9}, KEPT, detail_to<1>}, {OTHER, 5}}},
    {{0x211B}, {{{9}, KEPT, 3}, {{22}, 5, 2}, {{23}, 8, 0}, {{34}, KEPT, 1}, {OTHER, KEPT, 0}}},
    {{0x211C}, {{{9}, KEPT, 3}, {{22}, 5, 2}, {{34}, KEPT, 1}, {OTHER, KEPT, 0}}},
    {{0x211E}, {{{9}, 3}}},
    {{0x211F}, {{.on = {4}, .details = {{{1, 28}, 5, detail}}}, {{5}, 3}, {{8}, 0}}},
    {{0x2125, 0x21DA}, {{{8}, 3}, {{14}, 8}}, TOOL_DATA},
    {{0x212F}, {{{4}, 5, 1}, {{5}, 5, 2}, {{6}, 5}, {{9}, KEPT, 3}}},
    {{0x214A},
     {{{4}, 4, 0},
      {{5}, 5, 2},
      {{6}, 5, 3},
      {{9}, KEPT, 5},
      {{12}, 5, 4},
      {{23}, 8, 0},
      {{34, 41}, KEPT, 1},
      {OTHER, KEPT, 0}}},
    {{0x214F}, {{{4}, KEPT, 4}, {{5}, KEPT, 5}, {{34}, KEPT, 2}, {{40, 41}, KEPT, 1}, {OTHER, KEPT, 0}}},
    {{0x216C, 0x21F3}, {{{4}, KEPT, 1}, {{5}, KEPT, 2}}},
    {{0x216D}, {{{22}, 1}}},
    {{0x216F, 0x3053}, {{{21}, -6, 1}, {{24}, KEPT, 1}}},
    {{0x2174}, {{{9}, KEPT, detail_to<4>}, {OTHER, KEPT, 0}}},
    {{0x2178, 0x217C, 0x217E, 0x2185, 0x219A}, {{{9}, KEPT, renumbered<INTERFERENCE_FAULTS>, third}}},
    {{0x2193}, {{{9}, KEPT, detail, KEPT, {{{92}, KEPT, 25}, {{93}, KEPT, 26}, {{112}, KEPT, 8}}}}},
    {{0x2198, 0x21AC, 0x21B3, 0x21BE}, {{{24}, KEPT, detail}}},
    {{0x219C}, {{{9}, KEPT, 2}, {{40}, KEPT, 1}}},
    {{0x21A5, 0x21A6, 0x21EB, 0x306C}, {{{23}, 8}, {{39}, 2}}},
    {{0x21A8}, {{{9}, KEPT, 1}, {{40}, KEPT, 2}}},
    {{0x21B1}, {{{9}, KEPT, detail_to<3, 0>}}},
    {{0x21C5, 0x21C6, 0x21C7, 0x21C8},
     {{{4}, KEPT, 1}, {{9}, KEPT, 2}, {{40}, KEPT, 4}, {{43}, KEPT, 3}, {{44}, KEPT, 5}}},
    {{0x21CC}, {{{7}, 4}}},
    {{0x21CF}, {{OTHER, KEPT, 0, KEPT, {{{1}, 5, 3}, {{2}, 5, 2}}}}},
    {{0x21D1}, {{.on = OTHER, .details = ROBOT_SETTING_FAULTS}}},
    {{0x21DE}, {{{5}, KEPT, 1}, {{9}, KEPT, 2}}},
    {{0x21E7}, {{{12}, 16}}},
    {{0x2206, 0x2207, 0x2208, 0x2209, 0x220A, 0x220B, 0x221F}, {{{24}, 1}}},
    {{0x2220}, {{{24}, 1}, {{46}, 16}}},
    {{0x2221}, {{{2}, sampling_result}}},
    {{0x2228, 0x2229}, {{{8}, KEPT, 6}, {{9}, KEPT, 8}, {{39}, KEPT, 7}}},
    {{0x222D}, {{{1}, 1}}},
    {{0x2240}, {{{8}, 3}, {{9}, 2}}},
    {{0x2247, 0x2248}, {{{12}, 14, detail}, {{14}, -5}, {{46}, -2}}},
    {{0x2249, 0x224A}, {{{13}, 14, detail}, {{14}, -5}}},
    {{0x2254}, {{{9}, KEPT, detail_to<7, 0>}}},
    {{0x226D}, {{{34}, KEPT, 1}, {{35}, KEPT, 2}, {{40}, KEPT, 3}, {OTHER, KEPT, 0}}},
    {{0x2272, 0x2274, 0x228F}, {{OTHER, KEPT, detail}}},
    {{0x2287, 0x2288, 0x2289}, {{{1}, 9}}},
    {{0x2296}, {{{9}, KEPT, 1}, {{39}, KEPT, 2}, {{40}, KEPT, 4}, {{44}, KEPT, 3}}},
    {{0x2299, 0x229B}, {{{1}, 15}}},
    {{0x229E}, {{{9, 24}, KEPT, 10}}},
    {{0x22A1, 0x22A2, 0x22A3, 0x22A4, 0x22A5, 0x22A6, 0x22A7, 0x22A8, 0x22A9, 0x22AA, 0x22AB, 0x22AC},
     {{{37}, 11}}},
    {{0x22AD, 0x22AE, 0x22AF, 0x22B1}, {{{9, 54}, KEPT, detail}, {OTHER, KEPT, 0}}},
    {{0x22B4, 0x22B5, 0x22B6}, {{{4}, 3, detail}}},
    {{0x22B7, 0x22B9, 0x22BA, 0x22BB, 0x22BC, 0x22BD, 0x22BE}, {{{9}, 9, 0}, {OTHER, KEPT, 0}}},
    {{0x22B8}, {{{9}, 9, 0}, {{39}, KEPT, detail}, {OTHER, KEPT, 0}}},
    {{0x22CE, 0x22CF},
     {{{1}, 9, 0, 0}, {{8}, 3, detail, 0}, {{9, 54}, KEPT, detail, 0}, {OTHER, KEPT, 0, 0}}},
    {{0x3004}, {{{9}, KEPT, 1, KEPT, {{{1}, KEPT, 6}}}}, DOWNLOAD},
    {{0x3056, 0x3057}, {{{31}, 13}, {{40}, KEPT, 1}}},
    {{0x3066}, {{{4}, 4}, {{5}, 3}, {{6}, 2}, {{13, 21}, 5, 3}}},
    {{0x3073, 0x3074}, {{{3}, 4}}, PUNCH_AND_READ},
    {{0x3078}, {{{1}, 9, 0}, {{10, 19, 24}, KEPT, 0}, {{17, 20, 21, 33}, KEPT, 1}, {OTHER, 13, 1}}},
    {{0x307C}, {{{48}, in_read_mode_3<5>, in_read_mode_3<4>}}, PUNCH_AND_READ},
    {{0x3082, 0x3083},
     {{{9}, KEPT, 0, KEPT, {{{2, 3}, KEPT, detail}}}, {{24}, KEPT, detail_to<3, 0>}, {{39}, 4}}},
    {{0x3095, 0x3096}, {{{20, 21}, 5, detail}}},
};

// Statuses not listed here go on to the command's ordinary rule. 0x200E with status 4 ends at 5
// with detail 1, while status 17 reaches UPLOAD and gets detail 2.
constexpr ResultCases NOT_STARTED = {{{4, 5, 34}, 5, 1}};

// For requests that were to open a stream. They come before the others.
constexpr Rule STREAM_START_RULES[] = {
    {{0x202B, 0x3007}, {{{11}, 9}}, NOT_STARTED},
    {{0x20F6, 0x3036}, {{{9, 34, 40}, 5, 1}}},
    {{0x3071, 0x3072}, {{{3}, 4}}, NOT_STARTED},
    {{0x200E, 0x200F, 0x2010, 0x2011, 0x202C, 0x205D, 0x205E, 0x205F, 0x2060, 0x2061, 0x2062, 0x2063,
      0x2064, 0x2065, 0x20ED, 0x20EE, 0x2159, 0x215A, 0x3001, 0x3002, 0x3003, 0x3004, 0x3008, 0x300F,
      0x3010, 0x3011, 0x3012, 0x3013, 0x3014, 0x3015, 0x3016, 0x3017, 0x3032, 0x3033, 0x3038, 0x303C,
      0x304F, 0x3050, 0x3061, 0x3067, 0x3068, 0x3069, 0x306A, 0x306B, 0x306D, 0x306F, 0x307E, 0x307F},
     NOT_STARTED},
};

// ---- Search ------------------------------------------------------------------------------------------

struct IndexEntry {
    u16 command;
    u16 row;
};

// Where a table's commands stand, sorted by command.
template <const auto& TABLE>
consteval auto index_by_command()
{
    // Counted in a pass of its own because the length of an array must be a constant expression.
    constexpr std::size_t COUNT = [] {
        std::size_t count = 0;
        for (const auto& row : TABLE) count += row.commands.size();
        return count;
    }();
    // Starts without values. The loop below fills every entry before the sort reads them, as it
    // walks the same lists that gave COUNT.
    std::array<IndexEntry, COUNT> index;
    std::size_t count = 0;
    for (u16 row = 0; row < std::size(TABLE); ++row)
        for (const u16 command : TABLE[row].commands) index[count++] = {command, row};
    // Both the binary search in find_row and its check for duplicates depend on this order.
    std::ranges::sort(index, {}, &IndexEntry::command);
    return index;
}

// Null when no row lists the command.
template <const auto& TABLE>
const auto* find_row(u16 command)
{
    static constexpr auto INDEX = index_by_command<TABLE>();
    // Sorting puts equal commands side by side, so comparing neighbours finds any duplicate and
    // stops the build. Otherwise the search would reach one of the two rows and the other would
    // have no effect.
    static_assert(std::ranges::adjacent_find(INDEX, {}, &IndexEntry::command) == INDEX.end(),
                  "a command is listed twice");
    const auto found = std::ranges::lower_bound(INDEX, command, {}, &IndexEntry::command);
    // lower_bound stops at the first command not below the one sought, so it must still be
    // compared: 0x0006 in STATUS_4 lands on 0x000D and gives null. The test for the end comes
    // first, since nothing may be read there.
    return found != INDEX.end() && found->command == command ? &TABLE[found->row] : nullptr;
}

template <const auto& TABLE>
i32 by_command(HandleRecord&, const KernelRequest& request)
{
    const CommandResult* row = find_row<TABLE>(request.command);
    // The test is on the row and not on its result, because 0 is a proper result, as for 0x1020
    // with status 4.
    return row ? row->result : RC_SYSTEM;
}

// Copying the list copies only its bounds, not the cases, so the pointer returned leads into the
// constant table and stays valid after the call.
const ResultCase* find_case(ResultCases cases, u16 number)
{
    const auto covers = [number](const ResultCase& entry) {
        // An empty list is what marks OTHER, so a case without numbers covers everything.
        return entry.on.size() == 0 || std::ranges::find(entry.on, number) != entry.on.end();
    };
    const auto found = std::ranges::find_if(cases, covers);
    return found != cases.end() ? found : nullptr;
}

const ResultCase* find_case(const Rule* rule, const KernelRequest& request)
{
    if (!rule) return nullptr;
    const ResultCase* found = find_case(rule->cases, request.status);
    if (!found) found = find_case(rule->shared, request.status);
    if (!found) return nullptr;
    // This goes one level deep: a case found by detail is not searched for further details. Where
    // none fits, the case for the status stands.
    const ResultCase* by_detail = find_case(found->details, request.detail);
    return by_detail ? by_detail : found;
}

} // namespace

// The dereference relies on the OTHER row that closes STATUS_RESULTS and covers any status.
const ResultCase& status_case(u16 status)
{
    return *find_case(STATUS_RESULTS, status);
}

// Null when the command has no rule or its rule does not cover the status; the result by status
// then stands.
const ResultCase* command_case(const KernelRequest& request)
{
    return find_case(find_row<RULES>(request.command), request);
}

// Null sends the caller on to the ordinary rules, so it does not mean that the request succeeded.
const ResultCase* stream_start_case(const KernelRequest& request)
{
    return find_case(find_row<STREAM_START_RULES>(request.command), request);
}

} // namespace kalep
