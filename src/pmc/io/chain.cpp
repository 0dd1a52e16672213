// The chain of I/O devices: channels, their groups, and the slots of a group. There is one for all paths.
#include "pmc/io/chain.h"

#include <kalep/pmc_io.h>

#include <algorithm>

#include "core/link/pieces.h"
#include "pmc/guarded.h"

using namespace kalep;

namespace
{

constexpr PmcGuard reading_chain(u32 object)
{
    return reading(PMC_IO_CHAIN, object);
}
constexpr PmcGuard editing_chain(u32 object)
{
    return editing(PMC_IO_CHAIN, object);
}

// Wrong arguments are RC_NUMBER here, null pointers too.
i16 run(u16 handle, bool good, const PmcGuarded& command)
{
    return good ? pmc_framed(handle, command) : pmc_framed_result(handle, RC_NUMBER);
}

i16 edit(u16 handle, u16 code, u32 object, std::initializer_list<i32> places, const PmcData& data = {})
{
    PmcGuarded command{.code = code, .guard = editing_chain(object), .params = {PERMISSION}, .data = data};
    std::ranges::copy(places, command.params + 1);
    return run(handle, std::ranges::min(places) >= 0 && !data.is_null, command);
}

i16 read_text(HandleRecord& record, const PmcGuarded& command, i32 size, char* text)
{
    pmc_enter(record);
    if (!text || size < 1) return RC_NUMBER;
    return pmc_run_for_text(record, command, {text, static_cast<std::size_t>(size)});
}

// ---- Groups ------------------------------------------------------------------------------------------

i16 read_groups(HandleRecord& record, u32 object, i32 channel, i32 first, i32* count, PmcIoChainGroup* groups)
{
    PmcEntry entry(record, reading_chain(object));
    if (entry.refused()) return entry.refused();
    return entry.leave(in_pieces(count, {.of = ~0u, .until_empty = true}, [&](u32 done, u32 n) -> Piece {
        std::byte bytes[PMC_SCRATCH_SIZE];
        const PmcReply reply = pmc_ask_up_to(
            record, {.code = 0xBF, .params = {entry.permission, channel, first + done, n}}, bytes);
        PmcAnswered answer(std::span(bytes, reply.length));
        const u32 total = answer.take<u32>(), came = answer.take<u32>();
        if (reply != RC_OK) return {reply};
        if (reply.length < 8 || answer.left() / sizeof *groups < came) return {RC_SYSTEM};
        for (u32 i = 0; i < std::min(came, n); ++i) groups[done + i] = answer.take<PmcIoChainGroup>();
        return {RC_OK, came, total <= came};
    }));
}

// ---- Slots -------------------------------------------------------------------------------------------
// On the way a slot has its name behind it, filled up to whole words.

constexpr u32 NAME = 40;

struct SlotHead {
    u8 bytes[4];
    u32 value1, value2;
};

constexpr u32 padding(u32 length)
{
    return -length & 3;
}

bool take_slot(PmcAnswered& answer, PmcIoChainSlot& slot)
{
    if (answer.left() < sizeof(SlotHead)) return false;
    const auto head = answer.take<SlotHead>();
    std::ranges::copy(head.bytes, slot.bytes);
    slot.value1 = head.value1;
    slot.value2 = head.value2;
    const std::size_t before = answer.left();
    answer.take_text(slot.name, NAME + 1);
    answer.take_bytes(padding(before - answer.left()));
    return true;
}

Text short_name(const PmcIoChainSlot& slot)
{
    return Text(slot.name).substr(0, NAME);
}

u32 put_slot(PmcMessage& message, const PmcIoChainSlot& slot) // returns the padding that it needs
{
    message << slot.bytes << slot.value1 << slot.value2 << short_name(slot);
    return padding(short_name(slot).size() + 1);
}

// `head`: what the PMC tells of the group, also when no slots are wanted.
i16 read_slots(HandleRecord& record, u32 object, i32 channel, i32 group, u32 first, i32* count,
               PmcIoChainSlot* slots, u8 (&head)[4])
{
    PmcEntry entry(record, reading_chain(object));
    if (entry.refused()) return entry.refused();
    const auto step = [&](u32 done, u32 n) -> Piece {
        std::byte bytes[PMC_SCRATCH_SIZE];
        const PmcReply reply = pmc_ask_up_to(
            record,
            {.code = 0xC4, .params = {entry.permission, channel, group, first + done}, .data = Input(n)},
            bytes);
        if (reply != RC_OK) return {reply};
        if (reply.length < 12) return {RC_SYSTEM};
        PmcAnswered answer(std::span(bytes, reply.length));
        for (u8& byte : head) byte = answer.take<u8>();
        const u32 total = answer.take<u32>(), came = answer.take<u32>();
        for (u32 i = 0; i < std::min(came, n); ++i)
            if (!take_slot(answer, slots[done + i])) return {RC_SYSTEM, i};
        return {RC_OK, came, total <= came};
    };
    return entry.leave(*count ? in_pieces(count, {.of = ~0u, .until_empty = true}, step) : step(0, 0).result);
}

// As many slots go in a message as find room.
i16 write_slots(HandleRecord& record, u32 object, i32 channel, i32 group, const PmcIoChainSlots& slots)
{
    const PmcEntry entry(record, editing_chain(object));
    if (entry.refused()) return entry.refused();
    const u32 count = slots.head[0];
    for (u32 next = 0; next < count;) {
        constexpr u32 HEAD = 12; // of the message
        PmcMessage records;
        u32 end = next;
        for (; end < count; ++end) {
            PmcMessage slot;
            for (u32 n = put_slot(slot, slots.list[end]); n > 0; --n) slot << '\0';
            if (HEAD + records.length() + slot.length() > PMC_SCRATCH_SIZE) break;
            records << slot;
        }
        PmcMessage message;
        message << slots.head << count - next << end - next << records;
        const PmcCommand command{
            .code = 0xC6, .params = {entry.permission, channel, group, next}, .data = message};
        if (i16 failed = pmc_ask(record, command)) return failed;
        next = end;
    }
    return RC_OK;
}

} // namespace

// ---- Texts -------------------------------------------------------------------------------------------

i16 kalep::pmc_read_iochain_title(HandleRecord& record, u32 object, i32 size, char* text)
{
    return read_text(record, {.code = 0xBB, .guard = reading_chain(object), .params = {PERMISSION}}, size,
                     text);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_iochaini_assign_title(u16 handle, u32 object, i32 size, char* text)
{
    return framed<pmc_read_iochain_title>(handle, object, size, Optional{text});
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_iochaini_assign_title2(u16 handle, u32 object, i32 size, char* text,
                                                            u32 index)
{
    return framed(handle, {}, [&](HandleRecord& record) {
        return read_text(record,
                         {.code = 0xBB, .guard = reading_chain(object), .params = {PERMISSION, 1, index}},
                         size, text);
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_rdioconfigtitle(u16 handle, i32 size, char* text)
{
    return pmc_read_iochaini_assign_title(handle, 0, size, text);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_iochaini_assign_info(u16 handle, u32 object, i32 size, char* text,
                                                          u32 index)
{
    return framed(handle, {}, [&](HandleRecord& record) {
        return read_text(record,
                         {.code = 0xD2, .guard = reading_chain(object), .params = {PERMISSION, index}}, size,
                         text);
    });
}

// ---- Channels ----------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_get_number_of_iochaini_assign_channels(u16 handle, u32 object, u32* count)
{
    return run(handle, count,
               {.code = 0xBA, .guard = reading_chain(object), .params = {PERMISSION}, .answer = count});
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_iochaini_assign_channel_data(u16 handle, u32 object, i32 channel,
                                                                  u32* data)
{
    return run(
        handle, data && channel >= 0,
        {.code = 0xBC, .guard = reading_chain(object), .params = {PERMISSION, channel}, .answer = data});
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_iochaini_assign_channel_data(u16 handle, u32 object, i32 channel,
                                                                   const u32* data)
{
    return edit(handle, 0xBD, object, {channel}, data);
}

KALEP_EXPORT i16 KALEP_CALL pmc_initialize_iochaini_assign_channel(u16 handle, u32 object, i32 channel)
{
    return edit(handle, 0xBE, object, {channel});
}

// ---- Groups ------------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_read_iochaini_assign_group_list(u16 handle, u32 object, i32 channel,
                                                                i32 first, i32* count,
                                                                PmcIoChainGroup* groups)
{
    return framed(handle, {}, [&](HandleRecord& record) -> i16 {
        pmc_enter(record);
        if (!groups || !count || *count < 1 || channel < 0 || first < 0) return RC_NUMBER;
        return read_groups(record, object, channel, first, count, groups);
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_iochaini_assign_group_data(u16 handle, u32 object, i32 channel,
                                                                 i32 group, const PmcIoChainGroup* data)
{
    return edit(handle, 0xC0, object, {channel, group}, data);
}

KALEP_EXPORT i16 KALEP_CALL pmc_delete_iochaini_assign_group(u16 handle, u32 object, i32 channel, i32 group)
{
    return edit(handle, 0xC1, object, {channel, group});
}

KALEP_EXPORT i16 KALEP_CALL pmc_insert_iochaini_assign_group(u16 handle, u32 object, i32 channel, i32 group)
{
    return edit(handle, 0xC2, object, {channel, group});
}

KALEP_EXPORT i16 KALEP_CALL pmc_move_iochaini_assign_group(u16 handle, u32 object, i32 value1, i32 value2,
                                                           i32 value3)
{
    return edit(handle, 0xC3, object, {value1, value2, value3});
}

// ---- Slots -------------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_read_iochaini_assign_slot_list(u16 handle, u32 object, i32 channel, i32 group,
                                                               u32 first, i32* count, PmcIoChainSlot* slots)
{
    constexpr i32 SLOTS = 255; // of a group, at most
    return framed(handle, {}, [&](HandleRecord& record) -> i16 {
        pmc_enter(record);
        if (!slots || !count || *count < 1 || channel < 0 || group < 0 || first > INT32_MAX) return RC_NUMBER;
        *count = std::min(*count, SLOTS - std::min<i32>(first, SLOTS));
        u8 head[4];
        return *count ? read_slots(record, object, channel, group, first, count, slots, head) : i16{RC_OK};
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_iochaini_assign_slot_data(u16 handle, u32 object, i32 channel,
                                                                i32 group, i32 slot,
                                                                const PmcIoChainSlot* data)
{
    PmcMessage message;
    if (data) put_slot(message, *data);
    PmcData input = message;
    input.is_null = !data;
    return edit(handle, 0xC5, object, {channel, group, slot}, input);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_iochaini_assign_group_slot(u16 handle, u32 object, i32 channel,
                                                                i32 group, PmcIoChainSlots* slots)
{
    return framed(handle, {}, [&](HandleRecord& record) -> i16 {
        pmc_enter(record);
        if (!slots || (slots->head[0] && !slots->list) || channel < 0 || group < 0) return RC_NUMBER;
        i32 count = slots->head[0];
        return read_slots(record, object, channel, group, 0, &count, slots->list, slots->head);
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_iochaini_assign_group_slot(u16 handle, u32 object, i32 channel,
                                                                 i32 group, const PmcIoChainSlots* slots)
{
    return framed(handle, {}, [&](HandleRecord& record) -> i16 {
        pmc_enter(record);
        if (!slots || !slots->list || channel < 0 || group < 0) return RC_NUMBER;
        return write_slots(record, object, channel, group, *slots);
    });
}

// ---- Addresses ---------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_check_iochaini_assign(u16 handle, u32 object, u32 value, u8* result)
{
    return run(handle, result,
               {.code = 0xC7,
                .guard = editing_chain(object),
                .params = {PERMISSION, value},
                .answer = std::span(result, 16)});
}

KALEP_EXPORT i16 KALEP_CALL pmc_search_iochaini_assign_address(u16 handle, u32 object,
                                                               PmcIoChainSearch* search)
{
    return framed(handle, {}, [&](HandleRecord& record) -> i16 {
        pmc_enter(record);
        if (!search) return RC_NUMBER;
        return pmc_run(record, {.code = 0xC8,
                                .guard = reading_chain(object),
                                .params = {PERMISSION, search->value1, search->value2, search->value3},
                                .data = &search->data,
                                .answer = &search->data[0]});
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_search_iochaini_assign_free_address(u16 handle, u32 object, u32 value1,
                                                                    u32* address, u32 value2, u32 value3)
{
    const u32 request[] = {value1, address ? *address : 0, value2, value3};
    return run(handle, address,
               {.code = 0xC9,
                .guard = reading_chain(object),
                .params = {PERMISSION},
                .data = Input(request),
                .answer = address});
}

KALEP_EXPORT i16 KALEP_CALL pmc_wriochaindat(u16, u32, u32, u32, u32, u32)
{
    return RC_NOT_AVAILABLE;
}
