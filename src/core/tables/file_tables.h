// Files and memories of the controller, by the places that the kernel tells.
#pragma once

#include <span>

#include "core/tables/table.h"

namespace kalep
{

// ---- Files in SRAM -----------------------------------------------------------------------------------

struct MemoryBlock {
    CncAddress address;
    u32 size;
};
// -4 for a number that names no file.
i32 locate_sram_file(HandleRecord& record, u32 file, MemoryBlock& block);
inline constexpr NodeField<u32> read_sram_backup_size{{.symbol = 129}, 68};

inline constexpr NodeField<i32> read_cexe_sram_size{{.symbol = 126}, 4};
inline constexpr NodeField<i32> read_cexe_sram_size2{{.symbol = 217}, 4};
i32 read_cexe_info(HandleRecord& record, u32 row, u32 (&info)[4]);

inline constexpr NodeField<u8> read_mcdp_mount_state{{.symbol = 127}};
inline constexpr RowField<u32[2]> read_ofs_length_entry{{.symbol = 128, .row = 8}};

// ---- Files in FROM -----------------------------------------------------------------------------------

inline constexpr NodeField<u32> read_from_file_count{{.symbol = 159}, 8};

struct FromFileEntry {
    u16 word1, word2;
    u16 blocks; // of 128 KB
    u8 in_use;  // else the entry is free
    char name[8];
    u8 kind;
    u16 attribute;
};
i32 read_from_file_entry(HandleRecord& record, i32 number, FromFileEntry& entry); // from 1 on; -4

// Where files are managed, by the kind of their device (0 or 1); -1 where there is nothing.
i32 read_from_mgmt_address(HandleRecord& record, u32 kind, CncAddress& address);
i32 read_mcd_mgmt_address(HandleRecord& record, u32 kind, CncAddress& address);

// ---- The memory of the C board -----------------------------------------------------------------------
// `type` tells the unit of the data: 0 bytes, then 2, 4 and 8 bytes. Types from 100 on reach the whole
// memory. -4 beyond its end. What is left after the last whole unit is 0 when read, and is not written.

i32 cbmem_read(HandleRecord& record, u32 offset, u32 type, std::span<std::byte> data);
i32 cbmem_write(HandleRecord& record, u32 offset, u32 type, std::span<const std::byte> data);

} // namespace kalep
