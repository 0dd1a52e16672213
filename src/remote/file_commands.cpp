// Remote commands for files and memories of the controller.
#include "cnc/programs/files/card_files.h"
#include "cnc/programs/files/cexe_sram.h"
#include "cnc/programs/files/cnc_memory.h"
#include "cnc/programs/files/from_files.h"
#include "cnc/programs/files/sram_backup.h"
#include "cnc/programs/files/sram_files.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// ---- Memory ------------------------------------------------------------------------------------------
// In items of the types 0 to 2: bytes, words and double words.

i16 read_memory(Call& call)
{
    const auto& [unused, address, type, count] = call.request.arguments;
    const auto read = [&](const auto& items) {
        return cnc_rdcncmem_impl(call.record, static_cast<i16>(type), address, count, items.data());
    };
    switch (static_cast<u16>(type)) {
    case 0:
        return read(call.list<BYTES>(count));
    case 1:
        return read(call.list<U16>(count));
    case 2:
        return read(call.list<U32>(count));
    default:
        return RC_ATTRIBUTE;
    }
}

i16 write_memory(Call& call)
{
    const auto& [unused, address, type, unused2] = call.request.arguments;
    const auto write = [&](const auto& items) {
        return cnc_wrcncmem_impl(call.record, static_cast<i16>(type), address, items.size(), items.data());
    };
    switch (static_cast<u16>(type)) {
    case 0:
        return write(call.data_list<BYTES>());
    case 1:
        return write(call.data_list<U16>());
    case 2:
        return write(call.data_list<U32>());
    default:
        return RC_ATTRIBUTE;
    }
}

// ---- Files in SRAM -----------------------------------------------------------------------------------

// Clients get two numbers; the first one is always 0.
i16 read_sram_file_size(HandleRecord& record, u32 file, u32* numbers)
{
    return cnc_rdfsraminfo_impl(record, file, &numbers[1]);
}

// They get as many zeros back as they sent bytes.
i16 write_sram_file(HandleRecord& record, u32 file, u32 offset, i32 length, const void* data, void*)
{
    return cnc_wrfile_sram_impl(record, file, offset, length, data);
}

// The only device has one file, the backup.
i16 list_sram_files(HandleRecord& record, u32& devices, char (&device)[16], u32& size, u32& files,
                    char (&name)[16])
{
    devices = files = 1;
    copy_text("MAIN", device, ' ');
    copy_text("SRAM_BAK.001", name);
    return read_sram_size(record, size);
}

// ---- Files in FROM -----------------------------------------------------------------------------------

i16 list_from_files(Call& call)
{
    const auto& [device, first, count, unused] = call.request.arguments;
    auto& name = call.answer<BYTES, char[16]>();
    const std::span files = call.list<"16*x8 3*u32", FromDirectory::Entry>(count);
    auto& directory = call.unsent<FromDirectory>();
    const i16 result =
        cnc_getfrominfo_impl(call.record, static_cast<i32>(device), first, &call.count(), directory);
    if (result == RC_LENGTH) throw PacketError::no_room;
    std::ranges::copy(directory.device, name);
    if (result == RC_OK) std::copy_n(directory.entries, call.count(), files.data());
    return result;
}

// ---- The memory card ---------------------------------------------------------------------------------

i16 list_card_file(Call& call)
{
    constexpr RecordLayout FILE = "u32 4*x8 u16 22*x8"_record;
    auto& file = call.answer<BYTES, CardFileRecord>();
    const i16 result = cnc_rdmcdfinfo_impl(call.record, call.request.arguments[1], &file);
    swap_record(FILE, reinterpret_cast<std::byte*>(&file));
    return result;
}

// The first argument tells what to do.
i16 use_card_file(Call& call)
{
    switch (static_cast<u16>(call.request.arguments[0])) {
    case 0:
        return list_card_file(call);
    case 1:
        return run<cnc_canmcdfinfo_impl>(call);
    case 2:
        return run<cnc_chkmcdfile_impl, TEXT, answer<BYTES>>(call);
    case 3:
        return run<cnc_delmcdfile_impl, TEXT>(call);
    case 4:
        return run<read_card_comment, TEXT, CardComment::of_head, answer<BYTES, 64>>(call);
    default:
        return RC_NOT_AVAILABLE;
    }
}

constexpr Command COMMANDS[] = {
    // FROM and SRAM
    {305, run<cnc_fromremove_impl, A1, data<BYTES, 16>>},
    {306, run<list_sram_files, answer<U32>, answer<BYTES, 16>, answer<U32>, answer<U32>, answer<BYTES, 16>>},
    {315, list_from_files},
    {831, run<cnc_atbk_rdtime_impl, TEXT, answer<"6*u16">>},

    {171, read_memory},
    {172, write_memory},

    // The C executor
    {316, run<read_cexe_sram, A1, list<BYTES, A2>, COUNT>},
    {317, run<write_cexe_sram, A1, data_list<BYTES>, COUNT32>},
    {318, run<cnc_cexesramsize_impl, answer<U32>>},
    {613, run<cexe_hmi_read, A1, COUNT, list<BYTES, A2>>},

    // Files in SRAM
    {427, run<read_sram_file_size, A1, answer<U32, 2>>},
    {428, run<cnc_rdfile_sram_impl, A1, A2, A3, list<BYTES, A3>>},
    {429, run<write_sram_file, A1, A2, A3, data_list<BYTES, A3>, list<BYTES, A3>>},

    // The memory card
    {727, use_card_file},
};

} // namespace

std::span<const Command> file_commands()
{
    return COMMANDS;
}

} // namespace kalep
