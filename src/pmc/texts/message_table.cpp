// The messages that the sequence program raises, their titles, and their texts in several languages.
#include <algorithm>

#include "core/pmc/memory.h"
#include "pmc/texts/texts.h"

using namespace kalep;

namespace
{

// ---- The table ---------------------------------------------------------------------------------------

// The PMC may tell a number in fewer bytes.
i16 ask_number(u16 handle, const PmcGuarded& command, u32* number)
{
    return framed(handle, {number}, [&](HandleRecord& record) -> i16 {
        u32 answer = 0;
        const PmcReply reply = pmc_run_up_to(record, command, answer);
        if (reply != RC_OK) return reply;
        if (reply.length == 0) return RC_SYSTEM;
        *number = answer;
        return RC_OK;
    });
}

i16 read_number(u16 handle, u16 code, u32 object, u32* number)
{
    return ask_number(
        handle, {.code = code, .guard = reading(PMC_MESSAGES, object), .params = {PATH, PERMISSION}}, number);
}

i16 look_up(u16 handle, u16 code, u32 value, u32* number)
{
    return ask_number(handle, {.code = code, .params = {PATH, value}}, number);
}

i16 remove(u16 handle, u16 code, u32 object, u32 position = 0)
{
    return pmc_framed(
        handle,
        {.code = code, .guard = editing(PMC_MESSAGES, object), .params = {PATH, PERMISSION, position}});
}

// Reads a text that the caller has room for; it is empty when that fails.
i16 read_text(u16 handle, const PmcGuarded& command, char* text, u32 most)
{
    return framed(handle, {text}, [&](HandleRecord& record) -> i16 {
        *text = '\0';
        char answer[PMC_SCRATCH_SIZE];
        const PmcReply reply = pmc_run_up_to(record, command, answer);
        if (reply != RC_OK) return reply;
        std::copy_n(answer, std::min(reply.length, most), text);
        if (reply.length > most) text[most - 1] = '\0';
        return RC_OK;
    });
}

// ---- Titles ------------------------------------------------------------------------------------------

// The text stands in the PMC's memory, and ends there.
bool copy_from_pmc(SimulatorAddress address, std::span<char> title)
{
    std::ranges::fill(title, '\0');
    for (char& letter : title) {
        const auto* byte = pmc_common_ram_pointer(address++, 1);
        if (!byte) return false;
        letter = static_cast<char>(*byte);
        if (!letter) break;
    }
    title.back() = '\0';
    return true;
}

void give(u32* output, u32 value)
{
    if (output) *output = value;
}

} // namespace

i16 kalep::pmc_read_title_of_messages(HandleRecord& record, u32 object, char* title, i32 size, u32* value1,
                                      u32* value2, u32 value3)
{
    pmc_enter(record);
    if (!title || size < 1) return RC_NUMBER;
    std::byte bytes[PMC_SCRATCH_SIZE];
    const PmcReply reply = pmc_run_up_to(record,
                                         {.code = 0xD3,
                                          .guard = reading(PMC_MESSAGE_TEXTS, object).at_selected(),
                                          .params = {PATH, PERMISSION, value3}},
                                         bytes);
    if (reply != RC_OK) return reply;
    if (reply.length < 8) return RC_SYSTEM;
    PmcAnswered answer(std::span(bytes, reply.length));
    give(value1, answer.take<u32>());
    give(value2, answer.take<u32>());
    std::fill_n(title, size, '\0');
    answer.take_text(title, size);
    return RC_OK;
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_message_entry_count(u16 handle, u32 object, u32* count)
{
    return read_number(handle, 0x24, object, count);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_message_data_size(u16 handle, u32 object, u32* size)
{
    return read_number(handle, 0x25, object, size);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_message_remain_memory(u16 handle, u32 object, u32* size)
{
    return read_number(handle, 0x26, object, size);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_message_maximum_size(u16 handle, u32* size)
{
    return look_up(handle, 0x27, 0, size);
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_message_entry_address(u16 handle, u32 value, u32* address)
{
    return look_up(handle, 0x28, value, address);
}

KALEP_EXPORT i16 KALEP_CALL pmc_search_message_entry_position(u16 handle, u32 value, u32* position)
{
    return look_up(handle, 0x2A, value, position);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_message_entry_data(u16 handle, u32 object, u32 position, char* data)
{
    return read_text(
        handle,
        {.code = 0x29, .guard = reading(PMC_MESSAGES, object), .params = {PATH, PERMISSION, position}}, data,
        PMC_SCRATCH_SIZE);
}

KALEP_EXPORT i16 KALEP_CALL pmc_write_message_entry(u16 handle, u32 object, u32 position, const char* text)
{
    PmcMessage message;
    message << Text(text);
    return pmc_framed(handle, {.code = 0x2B,
                               .guard = editing(PMC_MESSAGES, object),
                               .params = {PATH, PERMISSION, position},
                               .data = message,
                               .wrong = text ? message.fault() : i16{RC_SYSTEM}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_delete_message_entry(u16 handle, u32 object, u32 position)
{
    return remove(handle, 0x2C, object, position);
}

KALEP_EXPORT i16 KALEP_CALL pmc_delete_all_message_data(u16 handle, u32 object)
{
    return remove(handle, 0x2D, object);
}

// ---- Titles and texts in several languages -----------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_read_message_title(u16 handle, u32 object, char* title, i32 size, u32* value1,
                                                   u32* value2)
{
    return framed(handle, {}, [&](HandleRecord& record) -> i16 {
        pmc_enter(record);
        if (!title || size < 1) return RC_NUMBER;
        PmcEntry entry(record, reading(PMC_MESSAGE_TEXTS, object).at_selected());
        if (entry.refused()) return entry.refused();
        struct {
            SimulatorAddress text;
            u32 value1, value2;
        } answer;
        if (i16 failed = pmc_ask(record, {.code = 0xA0, .params = {entry.path(), entry.permission}}, answer))
            return failed;
        if (!copy_from_pmc(answer.text, {title, static_cast<std::size_t>(size)})) return RC_SYSTEM;
        give(value1, answer.value1);
        give(value2, answer.value2);
        return entry.leave(RC_OK); // the text, too, is read before that
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_message_title2(u16 handle, u32 object, char* title, i32 size,
                                                    u32* value1, u32* value2, u32 value3)
{
    return framed<pmc_read_title_of_messages>(handle, object, Optional{title}, size, Optional{value1},
                                              Optional{value2}, value3);
}

KALEP_EXPORT i16 KALEP_CALL pmc_rdmessagetitle(u16 handle, i32 size, char* title)
{
    return pmc_read_message_title2(handle, 0, title, size, nullptr, nullptr, 0x80000000);
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_message_info(u16 handle, u32 object, char* text, i32 size, u32 value)
{
    return framed(handle, {}, [&](HandleRecord& record) -> i16 {
        pmc_enter(record);
        if (!text || size < 1) return RC_PMC_CODE_18;
        // One for the whole PMC.
        return pmc_run_for_text(record,
                                {.code = 0xD4,
                                 .guard = reading(PMC_MESSAGE_TEXTS, object).in(0),
                                 .params = {record.pmc_handle_area->path, PERMISSION, value}},
                                {text, static_cast<std::size_t>(size)});
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_multi_lang_message_data(u16 handle, u32 object, u32 value1, u32 value2,
                                                             char* text)
{
    constexpr u32 LONGEST = 257;
    return read_text(handle,
                     {.code = 0xB0,
                      .guard = reading(PMC_MESSAGE_TEXTS, object),
                      .params = {PATH, PERMISSION, value1, value2}},
                     text, LONGEST);
}
