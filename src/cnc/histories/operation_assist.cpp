#include "cnc/histories/operation_assist.h"

#include <cstring>

#include <kalep/histories.h>

#include "core/handle/frame.h"
#include "core/link/ask.h"
#include "core/link/queues.h"
#include "core/text/controller_text.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

constexpr u32 ELEMENT_BYTES[] = {16, 8, 72, 20, 20, 20, 20, 20}; // by the item's type
constexpr u8 WITH_TEXT = 2, WITHOUT_ELEMENTS = 8;

constexpr u32 bytes_behind(const AssistItemHead& head)
{
    return head.type == WITHOUT_ELEMENTS ? 8 : head.count * ELEMENT_BYTES[head.type];
}

struct TextElement {
    u32 words[2];
    char text[64];
};
static_assert(sizeof(TextElement) == ELEMENT_BYTES[WITH_TEXT]);

// Finds the end of the items and converts their texts.
i16 walk_items(const HandleRecord& record, std::span<char> data, u32& used)
{
    for (used = 0; data.size() - used > sizeof(AssistItemHead);) {
        AssistItemHead head;
        std::memcpy(&head, &data[used], sizeof head);
        if (head.type > WITHOUT_ELEMENTS) break;
        used += sizeof head;
        const u32 bytes = bytes_behind(head);
        if (bytes > data.size() - used) return RC_SYSTEM;
        if (head.type == WITH_TEXT)
            for (u32 i = 0; i < head.count; ++i) {
                const u32 place = used + i * sizeof(TextElement) + offsetof(TextElement, text);
                char text[sizeof TextElement::text];
                text_field_to_pc(record, std::string_view(&data[place], strnlen(&data[place], sizeof text)),
                                 text);
                std::ranges::copy(text, &data[place]);
            }
        used += bytes;
    }
    return RC_OK;
}

} // namespace

i16 cnc_vassist_start_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x22D5});
}

i16 cnc_vassist_stop_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x22D6});
}

i16 cnc_vassist_getdata_impl(HandleRecord& record, u16* size, u16* tries, void* data)
{
    if (i16 failed = ask(record, {.command = 0x22D7})) return failed;
    char answer[QUEUE_DATA_BYTES];
    Reply reply{RC_BUSY};
    u16 repeated = 0;
    for (;; ++repeated) {
        platform::sleep(8);
        reply = ask(record, {.command = 0x22D8}, answer);
        if (reply != RC_BUSY) break;
        if (repeated == *tries) return RC_END_OF_DATA;
    }
    if (reply != RC_OK) return reply;

    u32 used;
    if (i16 damaged = walk_items(record, std::span(answer, reply.bytes), used)) return damaged;
    if (used > *size) return RC_LENGTH;
    *size = used;
    *tries = repeated;
    std::memcpy(data, answer, used);
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_vassist_start(u16 handle)
{
    return framed<cnc_vassist_start_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_vassist_stop(u16 handle)
{
    return framed<cnc_vassist_stop_impl, Gate::capability>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_vassist_getdata(u16 handle, u16* size, u16* tries, void* data)
{
    return framed<cnc_vassist_getdata_impl, Gate::capability>(handle, size, tries, data);
}
