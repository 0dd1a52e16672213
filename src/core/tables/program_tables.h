// Programs, as the kernel tells of them while it executes them.
#pragma once

#include <span>

#include "core/handle_record.h"
#include "core/tables/table.h"

#include <kalep/program_text.h>
#include <kalep/punch_tools.h>

namespace kalep
{

// ---- Their text --------------------------------------------------------------------------------------

inline constexpr Table EXEC_TEXT{.symbol = 103, .row = 4148};
inline constexpr Table EXEC_TEXT_BG{.symbol = 124, .row = 4148}; // of background editing
inline constexpr PathField<u32> read_exec_ring_counter{EXEC_TEXT, 0};

// The block that runs. The kernel may write over it meanwhile: it is read again `retries` times, a negative
// number for as long as it takes; the last copy counts.
i32 read_exec_program_text(HandleRecord& record, Table ring, u32 path, std::span<char> text, u32& length,
                           i32 retries);

// ---- Their names -------------------------------------------------------------------------------------

using ProgramPath = char[248];

// -5 while the kernel writes them.
i32 read_exec_program_name(HandleRecord& record, u32 path, ProgramPath& name, u32& number);
i32 read_uv_active_point(HandleRecord& record, u32 path, UvActivePoint& point);
i32 read_main_program_name(HandleRecord& record, u32 path, ProgramPath& name, u32& number);

// Within a second, else -5.
i32 read_exeprgname_record(HandleRecord& record, u32 path, char (&name)[36]);
i32 read_exeprgname2_record(HandleRecord& record, u32 path, char (&name)[256]);

inline constexpr RowField<char[244]> read_pdf_main_path{{.symbol = 317, .row = 244}};
inline constexpr RowField<u32> read_program_update_count{{.symbol = 260, .row = 4}};

// ---- Other facts -------------------------------------------------------------------------------------

// Asks the path for the options of its active program's pointer. `only_wait`: until it has answered the last
// question. -5 after 1,000 tries.
struct ActptOptions {
    u8 first, second;
};
i32 actpt_option_exchange(HandleRecord& record, u32 path, bool only_wait, ActptOptions& options);

i32 read_exec_program_info(HandleRecord& record, u32 path, ExePrgInfoRecord& info);

struct BlockDistance {
    f64 distance;
    u32 word;
};
i32 read_block_distance(HandleRecord& record, u32 row, BlockDistance& distance);

// How often the kernel changed this and that of a path: the first of 18 counters. -3 for more.
i32 read_update_counts(HandleRecord& record, u32 path, std::span<u32> counts);

inline constexpr RowField<ResetCounter> read_reset_counter{{.symbol = 314, .row = 4}};

} // namespace kalep
