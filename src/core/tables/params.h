// The parameters of the controller, the settings among them, as its kernel keeps them. A cursor finds their
// numbers and reads their values. It serves one call:
//
//     ParamCursor cursor;
//     if (param_cursor_init(record, cursor, {.path = record.path_index}) != 0) return RC_UNKNOWN;
//     i32 number = 1000; // the first one from here on
//     if (param_cursor_next(cursor, number) != 0) return RC_NUMBER;
//     ParamReadRecord read;
//     if (param_read(cursor, number, ALL_ELEMENTS, read) != 0) return RC_UNKNOWN;
//
// Results are those of core/link/symbols.h, and NO_SUCH_PARAM.
#pragma once

#include <span>

#include "core/handle_record.h"
#include "core/node_work_area.h"
#include "core/tables/table.h"

namespace kalep
{

inline constexpr i32 NO_SUCH_PARAM = -3;

inline constexpr i32 HIGHEST_PARAM = 39999;
inline constexpr i32 HIGHEST_SHOWN_PARAM = 29999; // callers see no others

enum class ParamClass : u8 { parameters, settings }; // settings are parameters, too

enum ParamType : u16 { PARAM_BIT, PARAM_BYTE, PARAM_WORD, PARAM_TWO_WORD, PARAM_REAL }; // 5 to 7: no values

// What a parameter has a value for each of.
enum ParamKind : u16 { PARAM_SINGLE, PARAM_PER_AXIS, PARAM_PER_SPINDLE, PARAM_PER_PATH, PARAM_PER_GROUP };
inline constexpr int PARAM_KINDS = 5;

// ---- The cursor --------------------------------------------------------------------------------------

inline constexpr i32 WHOLE_NODE = -1; // as a path: every axis, spindle, path and group of the controller

struct NumberGap {
    i32 first, last;

    bool holds(i32 number) const { return number >= first && number <= last; }
};
bool in_gap(std::span<const NumberGap> gaps, i32 number);

// What a cursor sees.
struct ParamScope {
    i32 path = 0;
    ParamClass numbers = ParamClass::parameters; // that a search finds
    std::span<const NumberGap> gaps = {};        // that it passes over
    i32 highest = HIGHEST_PARAM;
    AxisNumbering numbering = AxisNumbering::standard; // LIBOPT_ALT_AXIS_MODE
    bool alt_field = false;    // LIBOPT_PARAM_ALT_FIELD: some parameters have a second set of values
    bool drops_places = false; // real values that a ValuePair can't hold lose decimals
};

// The numbers that some elements have in the controller; they count from 0.
struct ElementMap {
    i32 count;
    i8 numbers[MAX_AXES]; // NO_ELEMENT: the path has none at this place
};
inline constexpr i8 NO_ELEMENT = -1;

// Where values lie: a descriptor's offset belongs to the bank that holds it.
struct ParamBanks {
    u32 unused[2];
    struct {
        u32 start, length, unused;
    } sources[3];
    CncAddress targets[3];
    u32 unused2;
    CncAddress alt_field_target; // for the second bank; 0: none
};

// How a path shows real values, as it stands in its configuration.
struct PathUnits {
    u32 programs_in_inch, machine_in_inch; // nonzero: one more decimal place
    u32 unused[2];
    i32 reference_axis;
};

// Only the functions below look inside, but at the scope.
struct ParamCursor {
    HandleRecord* record;
    ParamScope scope;
    CncAddress index, descriptors;

    // The part of the index that was read last. No part reaches beyond an index of 30,000 or 40,000 numbers.
    static constexpr i32 ROWS = 200;
    i32 first_row; // -1: none yet, or it can't be read
    u16 rows[ROWS];

    // Loaded when they are first needed.
    bool has_banks, has_axis_units;
    ParamBanks banks;
    ElementMap elements[PARAM_KINDS];
    u32 axis_units[MAX_AXES];
    i32 units_path; // the last one that was needed
    PathUnits path_units;
};

i32 param_cursor_init(HandleRecord& record, ParamCursor& cursor, const ParamScope& scope);

// ---- Which parameters exist --------------------------------------------------------------------------

// To the first number from `number` on. The search goes on at 0 after the highest one: whoever gets a lower
// number than asked for has seen the last.
i32 param_cursor_next(ParamCursor& cursor, i32& number);

// To the last number below `number`; from the lowest one to the highest.
i32 param_cursor_prev(ParamCursor& cursor, i32& number);

struct ParamInfo {
    u32 number;
    u32 attribute;
    ParamType type;
    ParamKind kind;
    u16 groups[5]; // further attributes, as callers get them
};
// The first parameter from a number on, as param_cursor_next finds it.
i32 param_cursor_info(ParamCursor& cursor, i32 number, ParamInfo& info);

i32 param_table_stats(HandleRecord& record, ParamClass numbers, NumberRange& range); // as the kernel tells
i32 param_scan_stats(HandleRecord& record, ParamClass numbers, i32 highest, NumberRange& range); // counted

// ---- Values ------------------------------------------------------------------------------------------
// Elements are chosen by an axis argument: 1 to n, 0 where there is only one, or all of them.

inline constexpr i32 ALL_ELEMENTS = -1;

struct ParamElements {
    ParamType type;
    ParamKind kind;              // on a path, PARAM_SINGLE instead of PARAM_PER_PATH and PARAM_PER_GROUP
    std::span<const i8> numbers; // in the controller, or NO_ELEMENT; valid as long as the cursor
};
i32 param_attr_decode(ParamCursor& cursor, u32 attribute, i32 axis, ParamElements& elements);

// A value of more digits than a ValuePair holds.
struct RealPair {
    f64 value;
    i32 decimals;
    u32 unused;
};

template <typename Pair>
struct ParamReading {
    u32 number;
    ParamType type;
    ParamKind kind; // as in ParamElements
    i32 axis;       // 0 for a single one
    u32 count;
    Pair values[MAX_AXES]; // 0 for NO_ELEMENT
};
using ParamReadRecord = ParamReading<ValuePair>;
using ParamReadRecord64 = ParamReading<RealPair>;

i32 param_read(ParamCursor& cursor, i32 number, i32 axis, ParamReadRecord& read);
i32 param_read64(ParamCursor& cursor, i32 number, i32 axis, ParamReadRecord64& read);

// A real value, as it is stored, in the units of its element. What a ValuePair can't hold loses decimals if
// the scope allows it, and becomes -1 with -1 decimals if that doesn't help.
i32 param_real_to_fixed(ParamCursor& cursor, u32 attribute, i32 element, f64 stored, ValuePair& fixed);
i32 param_real_to_fixed64(ParamCursor& cursor, u32 attribute, i32 element, f64 stored, RealPair& fixed);

} // namespace kalep
