#include "cnc/programs/files/cexe_sram.h"

#include <algorithm>
#include <cstring>

#include <kalep/files.h>

#include "core/handle/frame.h"
#include "core/link/channels.h"
#include "core/link/executor.h"
#include "core/tables/file_tables.h"
#include "core/text/text.h"

namespace kalep
{

namespace
{

// All of the memory that callers may use.
i16 find_sram(HandleRecord& record, std::span<std::byte>& sram)
{
    i32 size;
    if (i16 absent = cnc_cexesramsize_impl(record, &size)) return absent;
    if (i16 absent = find_executor_sram(record.node, sram)) return absent;
    sram = sram.first(std::min<u32>(size, sram.size()));
    return RC_OK;
}

i16 find_bytes(HandleRecord& record, i32 offset, i32* count, std::byte*& bytes)
{
    std::span<std::byte> sram;
    if (*count < 1) return RC_LENGTH;
    if (offset < 0) return RC_NUMBER;
    if (i16 absent = find_sram(record, sram)) return absent;
    if (static_cast<u32>(offset) >= sram.size()) return RC_NUMBER;
    *count = static_cast<i32>(std::min<u32>(*count, sram.size() - offset));
    bytes = &sram[offset];
    return RC_OK;
}

} // namespace

i16 cnc_cexesramsize_impl(HandleRecord& record, i32* size)
{
    const auto& read_size =
        record.options[OPTION_OTHER_EXECUTOR_SIZE] == 1 ? read_cexe_sram_size2 : read_cexe_sram_size;
    if (read_size(record, *size) != 0) return RC_NO_OPTION;
    return *size == 0 ? RC_NOT_AVAILABLE : RC_OK;
}

i16 read_cexe_sram(HandleRecord& record, i32 offset, void* buffer, i32* count)
{
    std::byte* bytes;
    if (i16 failed = find_bytes(record, offset, count, bytes)) return failed;
    copy_shared(bytes, static_cast<std::byte*>(buffer), *count);
    return RC_OK;
}

i16 write_cexe_sram(HandleRecord& record, i32 offset, const void* data, i32* count)
{
    std::byte* bytes;
    if (i16 failed = find_bytes(record, offset, count, bytes)) return failed;
    copy_shared(static_cast<const std::byte*>(data), bytes, *count);
    return RC_OK;
}

i16 cexe_hmi_read(HandleRecord& record, u32 offset, u32* count, std::byte* buffer)
{
    constexpr u32 BLOCK = 2600; // bytes
    if (offset >= BLOCK) return RC_NUMBER;
    if (static_cast<i32>(*count) < 1) return RC_LENGTH;
    const u32 wanted = std::min(BLOCK - offset, *count);

    struct {
        char signature[20];
        u32 reserved[4];
        u32 place; // of the block, in the other byte order
    } head;
    std::span<std::byte> sram;
    if (i16 absent = find_sram(record, sram)) return absent;
    if (sram.size() < sizeof head) return RC_NOT_AVAILABLE;
    std::memcpy(&head, sram.data(), sizeof head);
    if (Text(head.signature) != std::string_view("ZAVOR Drovo HMI/T") || head.place == 0)
        return RC_NOT_AVAILABLE;

    // The block begins with two reserved bytes and the request, which is 0 again when the data are ready.
    const std::uint64_t request = std::uint64_t{__builtin_bswap32(head.place)} + 2, data = request + 2;
    if (data + (offset + wanted + 1) / 2 * 2 > sram.size()) return RC_SYSTEM;
    sram[request] = std::byte{0};
    publish(sram[request + 1], std::byte{1});
    const i16 in_vain = wait_for_answer(Patience::up_to(record, 2000), [&] {
        return watched(sram[request]) == std::byte{0} && watched(sram[request + 1]) == std::byte{0};
    });
    if (in_vain) return in_vain == RC_TIMEOUT ? i16{RC_BUSY} : in_vain;
    // They are words in the other byte order.
    for (u32 i = 0; i < wanted; ++i) buffer[i] = sram[data + ((offset + i) ^ 1)];
    *count = wanted;
    return if_simulator_lives(record, RC_OK);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_cexesramsize(u16 handle, i32* size)
{
    return framed<cnc_cexesramsize_impl, Gate::capability>(handle, size);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdcexesram(u16 handle, i32 offset, void* buffer, i32* count)
{
    return framed<read_cexe_sram, Gate::capability>(handle, offset, buffer, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrcexesram(u16 handle, i32 offset, const void* data, i32* count)
{
    return framed<write_cexe_sram, Gate::capability>(handle, offset, data, count);
}

KALEP_EXPORT i16 KALEP_CALL cnc_read_cexeinfo(u16 handle, i16 kind, u32* info)
{
    return framed(handle, {info}, [&](HandleRecord& record) -> i16 {
        u32 values[4];
        if (kind < 0 || kind > 5) return RC_NUMBER;
        if (read_cexe_info(record, kind, values) != 0) return RC_NO_OPTION;
        std::ranges::copy(values, info);
        return RC_OK;
    });
}
