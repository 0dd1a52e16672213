// What custom macros, P-code macros and real-time macros have in common.
#pragma once

#include "cnc/macros/values.h"
#include "core/link/pieces.h"

#include <kalep/macros.h>

namespace kalep
{

inline constexpr u32 MACROS_IN_REQUEST = 32;

// ---- Requests ----------------------------------------------------------------------------------------

// Values of variables that follow each other. The list ends where the controller has no more.
i16 ask_macro_doubles(HandleRecord& record, const Question& question, u32 start, u32* count, f64* values);

// Nothing is sent when one of them has more than nine digits.
Reply tell_macro_values(HandleRecord& record, Question question, std::span<const MacroValue> values);

// ---- The ranges of callers ---------------------------------------------------------------------------
// A first and a last number, then the values. The last value may lack its two unused bytes.

template <typename Range>
constexpr i32 range_bytes(u32 count)
{
    return offsetof(Range, values) + sizeof(MacroEntry) * count - sizeof MacroEntry::reserved;
}

template <typename Range>
struct CallersRange {
    Range* range;
    i32 length; // bytes
    i32 first, last;
    bool mantissas; // instead of decimal pairs

    static constexpr u32 PIECE = 384;

    // read(first, last, &count, values): a body that reads some of them.
    template <typename Read>
    i16 read_by(Read read) const
    {
        u32 total = last - first + 1;
        const auto read_piece = [&](u32 done, u32 n) -> Piece {
            MacroValue values[PIECE];
            u32 came = n;
            if (i16 failed = read(first + done, first + done + n - 1, &came, values)) return {failed, 0};
            if (length < range_bytes<Range>(done + n)) return {RC_LENGTH, 0};
            MacroEntry* const entries = range->values + done;
            for (u32 i = 0; i < came; ++i) put(values[i], entries[i]);
            return {RC_OK, came};
        };
        if (i16 failed = in_pieces(&total, {.of = PIECE, .end = RC_NUMBER}, read_piece)) return failed;
        range->first = first;
        range->last = first + total - 1;
        return RC_OK;
    }

    // write(first, last, &count, values). `pieces` tells what it means that a body wrote less than it was
    // given.
    template <typename Write>
    i16 write_by(const Pieces& pieces, Write write) const
    {
        u32 total = last - first + 1;
        const auto write_piece = [&](u32 done, u32 n) -> Piece {
            if (length < range_bytes<Range>(done + n)) return {RC_LENGTH, 0};
            MacroValue values[PIECE];
            const MacroEntry* const entries = range->values + done;
            for (u32 i = 0; i < n; ++i) values[i] = get(entries[i]);
            u32 taken = n;
            const i16 result = write(first + done, first + done + n - 1, &taken, values);
            return {result, taken};
        };
        return in_pieces(&total, pieces, write_piece);
    }

private:
    void put(const MacroValue& value, MacroEntry& entry) const
    {
        const MacroMantissaValue binary =
            mantissas ? macro_fixed_to_binary(value) : MacroMantissaValue{value.value, value.decimals};
        entry.value = binary.mantissa;
        entry.decimals = static_cast<i16>(binary.exponent);
    }
    MacroValue get(const MacroEntry& entry) const
    {
        return mantissas ? macro_binary_to_fixed({entry.value, entry.decimals})
                         : MacroValue{entry.value, entry.decimals};
    }
};

} // namespace kalep
