// The I/O devices that the PMC sees, and its serial ports.
#include <kalep/pmc_io.h>

#include <algorithm>
#include <vector>

#include "pmc/data/nonvolatile.h"
#include "pmc/guarded.h"

using namespace kalep;

namespace
{

// A list of any length behind a head.
class List
{
public:
    List(HandleRecord& record, const PmcGuarded& command, u32 head)
    {
        const PmcReply reply = pmc_run_up_to(record, command, bytes_);
        failed = reply == RC_OK && reply.length < head ? i16{RC_SYSTEM} : reply.result;
        answer = PmcAnswered(std::span(bytes_, reply.length));
    }
    List(const List&) = delete;

    // `count`: the items for which there is room, then those that the PMC has. RC_LENGTH when they are more.
    template <typename Item>
    i16 give(i32* count, Item* items)
    {
        const i32 room = *count;
        *count = answer.left() / sizeof(Item);
        if (*count > room) return RC_LENGTH;
        for (i32 i = 0; i < *count; ++i) items[i] = answer.take<Item>();
        return RC_OK;
    }

    i16 failed;
    PmcAnswered answer{{}};

private:
    std::byte bytes_[PMC_SCRATCH_SIZE];
};

constexpr u32 SERIAL_PORT_BLOCK = 512; // of the nonvolatile memory

} // namespace

// ---- Devices -----------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_get_available_io_connection(u16 handle, u32* value1, u32* value2, u32* value3)
{
    return pmc_framed_numbers(handle, {.code = 0x05, .params = {PATH}}, {value1, value2, value3});
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_io_device_id(u16 handle, u32 selector, u32* count, u32* ids)
{
    return framed(handle, {count, ids}, [&](HandleRecord& record) -> i16 {
        std::vector<u32> answer(record.pmc_handle_area->node->mailbox.size() / sizeof(u32));
        const PmcReply reply =
            pmc_run_up_to(record, {.code = 0x06, .params = {PATH, selector}}, std::span(answer));
        const u32 came = reply.length / sizeof(u32);
        if (reply != RC_OK) return reply;
        if (came > *count) return RC_SYSTEM;
        std::copy_n(answer.begin(), came, ids);
        *count = came;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_io_device_diagnosis(u16 handle, u32 selector, i32* count, u32* items,
                                                        u32* value)
{
    return framed(handle, {count, items, value}, [&](HandleRecord& record) -> i16 {
        pmc_enter(record);
        if (*count < 0) return RC_LENGTH;
        List list(record, {.code = 0xB8, .params = {PATH, selector}}, sizeof *value);
        if (list.failed) return list.failed;
        *value = list.answer.take<u32>();
        return list.give(count, items);
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_io_device_list(u16 handle, i32* count, PmcIoDevice* devices)
{
    return framed(handle, {count}, [&](HandleRecord& record) -> i16 {
        pmc_enter(record);
        const bool only_counts = *count == 0;
        if (!only_counts && !devices) return RC_DATA;
        List list(record, {.code = 0xB9, .params = {PATH}}, 0);
        if (list.failed) return list.failed;
        const i16 result = list.give(count, devices);
        return only_counts ? i16{RC_OK} : result;
    });
}

// ---- Configuration -----------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_get_io_configuration(u16 handle, u32 selector, i32* count, u32* items,
                                                     PmcIoConfiguration* configuration)
{
    return framed(handle, {count, items, configuration}, [&](HandleRecord& record) -> i16 {
        pmc_enter(record);
        if (*count < 0) return RC_LENGTH;
        List list(record, {.code = 0xB5, .params = {PATH, selector}}, sizeof *configuration);
        if (list.failed) return list.failed;
        *configuration = list.answer.take<PmcIoConfiguration>();
        const bool has_items = configuration->bytes[5] && list.answer.left() >= sizeof *items;
        if (has_items) return list.give(count, items);
        *count = -1;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_register_io_configuration(u16 handle, u32 selector)
{
    return pmc_framed(handle, {.code = 0xB6, .params = {PATH, selector}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_clear_io_configuration(u16 handle, u32 selector)
{
    return pmc_framed(handle, {.code = 0xB7, .params = {PATH, selector}});
}

// ---- Serial ports ------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_get_snp_driver_status(u16 handle, u32 channel, u32* value1, u32* value2)
{
    return pmc_framed_numbers(handle, {.code = 0x7A, .params = {PATH, channel}}, {value1, value2});
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_snp_communication_status(u16 handle, u32 channel,
                                                             PmcSnpCommunicationStatus* status)
{
    return pmc_framed(handle, {.code = 0x7A, .params = {PATH, channel, 1}, .answer = status});
}

KALEP_EXPORT i16 KALEP_CALL pmc_control_snp_driver(u16 handle, u32 channel, u32 operation)
{
    return pmc_framed(handle, {.code = 0x7B, .params = {PATH, channel, operation}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_snp_parameter(u16 handle, PmcSnpParameter* parameter)
{
    return framed(handle, {parameter}, [&](HandleRecord& record) {
        return read_nonvolatile(record, SERIAL_PORT_BLOCK, 0,
                                std::as_writable_bytes(std::span(parameter, 1)));
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_snp_parameter(u16 handle, const PmcSnpParameter* parameter)
{
    return framed(handle, {parameter}, [&](HandleRecord& record) {
        return write_nonvolatile(record, SERIAL_PORT_BLOCK, 0, std::as_bytes(std::span(parameter, 1)));
    });
}
