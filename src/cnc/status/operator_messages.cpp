#include "cnc/status/operator_messages.h"

#include <algorithm>

#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "core/link/ask.h"
#include "core/link/pieces.h"
#include "core/tables/path_tables.h"
#include "core/text/controller_text.h"

namespace kalep
{

namespace
{

constexpr i16 ALL_TYPES = -1;
constexpr u32 TYPES = 17, FEWER_TYPES = 5;

// What the controller has of a type.
struct MessageRow {
    u32 available;
    u32 present;
    u32 reserved;
    i32 number;
};
using MessageTable = MessageRow[TYPES];

i16 ask_messages(HandleRecord& record, MessageTable& table)
{
    return ask(record, {.command = 0x0038}, table);
}

bool has_17_types(HandleRecord& record)
{
    u8 set = 1;
    read_param_bit(record, 11931, 1 << 1, set);
    return set;
}

// Which types a call reads. `available` tells whether the controller has messages of a type.
struct Types {
    u32 first, count;
};
template <typename Available>
i16 choose_types(u32 start, i16 type, u32 room, u32 all, const Available& available, Types& types)
{
    if (type == ALL_TYPES) {
        if (!available(0) && !available(4)) return RC_NO_OPTION;
        if (start >= all) return RC_SYSTEM;
        types = {start, std::min(room, all - start)};
        return RC_OK;
    }
    const u32 wanted = static_cast<u16>(type);
    if (wanted >= TYPES) return RC_ATTRIBUTE;
    if (!available(wanted)) return RC_NO_OPTION;
    if (wanted >= all) return RC_ATTRIBUTE;
    types = {wanted, 1};
    return RC_OK;
}

// A text that the controller refuses is empty.
i16 read_message(HandleRecord& record, const MessageRow& row, OperatorMessageEntry& message)
{
    char text[1024];
    const Reply reply = ask_patiently(record, {.command = 0x0039, .arg1 = message.type}, text);
    if (reply.is_unanswered()) return reply;
    message.number = row.number;
    if (reply == RC_OK) message.length = cnc_text_to_pc(record, {text, reply.bytes}, message.text);
    if (message.length < sizeof message.text) ++message.length; // its terminator
    return RC_OK;
}

i16 read_messages(HandleRecord& record, const MessageTable& table, const Types& types,
                  std::span<OperatorMessageEntry> messages, u32& count)
{
    for (u32 i = 0; i < types.count; ++i) {
        const u32 type = types.first + i;
        messages[i] = {.number = -1, .type = type};
        if (table[type].present)
            if (i16 failed = read_message(record, table[type], messages[i])) return failed;
    }
    count = types.count;
    return RC_OK;
}

// ---- Which controller says how what it has -----------------------------------------------------------

i16 read_opmsg_by_table(HandleRecord& record, u32 start, i16 type, std::span<OperatorMessageEntry> messages,
                        u32& count)
{
    MessageTable table;
    if (i16 failed = ask_messages(record, table)) return failed;
    const u32 all = has_17_types(record) ? TYPES : FEWER_TYPES;
    const auto available = [&](u32 type) { return table[type].available != 0; };
    Types types;
    if (i16 wrong = choose_types(start, type, messages.size(), all, available, types)) return wrong;
    return read_messages(record, table, types, messages, count);
}

i16 read_opmsg_by_flags(HandleRecord& record, u32 start, i16 type, std::span<OperatorMessageEntry> messages,
                        u32& count)
{
    constexpr u32 PENDING = 0x1FFFF;
    const PathBlock& path = path_block(record);
    const u32 all = path.opmsg_16_types == 1 ? TYPES : FEWER_TYPES;
    const auto available = [&](u32 type) {
        return type == 4 ? path.answers.opmsg_type4_present : path.answers.opmsg_types_present;
    };
    u32 detail;
    Types types;
    MessageTable table = {};
    if (read_pending_messages(record, record.path_index, detail) != 0) return RC_UNKNOWN;
    if (i16 wrong = choose_types(start, type, messages.size(), all, available, types)) return wrong;
    if (detail & PENDING)
        if (i16 failed = ask_messages(record, table)) return failed;
    return read_messages(record, table, types, messages, count);
}

} // namespace

i16 read_opmsg_records(HandleRecord& record, u32 start, i16 type, std::span<OperatorMessageEntry> messages,
                       u32& count)
{
    if (messages.empty()) return RC_LENGTH;
    const bool by_table =
        path_block(record).opmsg_16_types == 1 && record.node_work_area->config.transfer_mode < 3;
    const auto read = by_table ? read_opmsg_by_table : read_opmsg_by_flags;
    return read(record, start, type, messages, count);
}

i16 read_opmsg(HandleRecord& record, i16 type, std::span<OperatorMessageEntry> messages, u32& count)
{
    const u32 wanted = type == ALL_TYPES ? 4 : 1;
    if (has_17_types(record)) return RC_CNC_CODE_9; // another function reads them
    if (type < ALL_TYPES || type >= i16{FEWER_TYPES}) return RC_ATTRIBUTE;
    if (messages.size() < wanted) return RC_LENGTH;
    return read_opmsg_records(record, 0, type, messages.first(wanted), count);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

namespace
{

constexpr u32 PIECE = 11; // messages that are read at once

template <typename Record>
void copy_message(const OperatorMessageEntry& message, Record& record, u32 text_bytes = sizeof Record::text)
{
    record.number = static_cast<i16>(message.number);
    record.type = static_cast<i16>(message.type);
    record.length = static_cast<i16>(message.length);
    std::copy_n(message.text, text_bytes, record.text);
}

void copy_message(const OperatorMessageEntry& message, OpMsgWideRecord3& record)
{
    record.number = static_cast<i16>(message.number);
    record.type = static_cast<i16>(message.type);
    record.length = static_cast<i16>(cnc_text_to_wide({message.text, message.length}, record.text));
}

template <typename Record>
i16 read_messages3(HandleRecord& record, i16 type, i16* count, Record* messages)
{
    return in_pieces(count, {.of = PIECE, .keep_count = true}, [&](u32 done, u32 n) -> Piece {
        OperatorMessageEntry found[PIECE];
        u32 read = 0;
        const i16 result = read_opmsg_records(record, done, type, std::span(found, n), read);
        for (u32 i = 0; i < read; ++i) copy_message(found[i], messages[done + i]);
        return {result, read};
    });
}

} // namespace

KALEP_EXPORT i16 KALEP_CALL cnc_rdopmsg(u16 handle, i16 type, u16 length, OpMsgRecord* messages)
{
    return framed(handle, {messages}, [&](HandleRecord& record) -> i16 {
        constexpr u32 SHORT_TEXT = 28, HEAD = offsetof(OpMsgRecord, text);
        const u32 needed = type < 0 ? 1082 : type == 4 ? HEAD + SHORT_TEXT : sizeof(OpMsgRecord);
        if (length < needed) return RC_LENGTH;
        OperatorMessageEntry found[PIECE];
        u32 count;
        if (i16 failed = read_opmsg(record, type, found, count)) return failed;
        for (u32 i = 0; i < count; ++i)
            copy_message(found[i], messages[i], found[i].type == 4 ? SHORT_TEXT : sizeof messages->text);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdopmsg2(u16 handle, i16 type, i16 length, OpMsgRecord2* messages)
{
    return framed(handle, {messages}, [&](HandleRecord& record) -> i16 {
        OperatorMessageEntry found[PIECE];
        u32 count;
        if (i16 failed = read_opmsg(record, type, found, count)) return failed;
        if (length < static_cast<i32>(count * sizeof *messages)) return RC_LENGTH;
        for (u32 i = 0; i < count; ++i) {
            copy_message(found[i], messages[i]);
            const i16 number = messages[i].number;
            if (number >= 0 && (number < 2000 || number > 2099)) messages[i].number = 0;
        }
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdopmsg3(u16 handle, i16 type, i16* count, OpMsgRecord3* messages)
{
    return framed<read_messages3<OpMsgRecord3>>(handle, type, count, messages);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdopmsg3_w(u16 handle, i16 type, i16* count, OpMsgWideRecord3* messages)
{
    return with_option(handle, LIBOPT_WIDE_TEXT, 1, [=] {
        return framed<read_messages3<OpMsgWideRecord3>>(handle, type, count, messages);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdopmsg3m(u16 handle, i16 type, i16* count, OpMsgRecord3* messages)
{
    return framed(handle, {count, messages}, [&](HandleRecord& record) -> i16 {
        if (i16 failed = read_messages3(record, type, count, messages)) return failed;
        for (OpMsgRecord3& message : std::span(messages, *count)) {
            if (message.type != 4) continue;
            char text[sizeof message.text - 1];
            copy_string(message.text, text);
            message.text[0] = ' ';
            std::ranges::copy(text, message.text + 1);
            message.length = std::min<i16>(message.length, 255) + 1;
        }
        return RC_OK;
    });
}
