#include "cnc/guidance/messages.h"

#include <algorithm>
#include <cstring>

#include "core/handle/frame.h"
#include "core/link/pieces.h"
#include "core/node_work_area.h"
#include "core/records.h"
#include "core/text/controller_text.h"

namespace kalep
{

namespace
{

// A key goes to the controller in front of room for the longest answer, and comes back with it.
template <typename Answer>
i16 ask_about(HandleRecord& record, Question question, const MdgMessageKey& key, Answer& answer)
{
    struct {
        MdgMessageKey key;
        std::byte answer[sizeof(MdgDetailMessage)];
    } data{key, {}};
    question.data = data;
    if (i16 failed = ask(record, question, data)) return failed;
    std::memcpy(&answer, data.answer, sizeof answer);
    return RC_OK;
}

// All but the reserved word.
void convert_message(const HandleRecord& record, const MdgMessageRecord& answer, MdgMessageRecord& message)
{
    message.value = answer.value;
    message.attribute = answer.attribute;
    for (u32 i = 0; i < std::size(answer.texts); ++i)
        text_field_to_pc(record, answer.texts[i], message.texts[i]);
    text_field_to_pc(record, answer.title, message.title);
    text_field_to_pc(record, answer.short_text, message.short_text);
    text_field_to_pc(record, answer.text, message.text);
}

// ---- Views of alarms ---------------------------------------------------------------------------------

struct ViewType {
    u16 type;
    RecordLayout fields;
};
constexpr ViewType VIEW_TYPES[] = {
    {1, "4*u32 u16 2*x8 4*u16"_record},
    {2, "u32 8*u16"_record},
    {3, "3*(u16 2*x8 2*u16) 3*u16 2*u8"_record},
    {4, "u16 2*x8 2*u16 8*u8"_record},
    {5, "3*u16 6*u8"_record},
    {6, "16*u16"_record},
    {7, "10*u16"_record},
    {101, "u32 u16 6*u8 2*u32"_record},
    {102, "5*u32 4*u16 4*u8"_record},
    {103, "3*(u16 2*x8 2*u16) 3*u16 2*u8"_record},
    {104, "u16 2*x8 2*u16 8*u8"_record},
    {105, "3*u16 6*u8"_record},
    {106, "8*u16"_record},
    {107, "u8 3*x8 2*u16 u8 3*x8 10*u16"_record},
    {108, "10*u16"_record},
    {201, "u32 t36 6*u8"_record},
};
constexpr u16 FIRST_OF_SPINDLE = 101, OF_ANY_NUMBER = 201;

} // namespace

i16 cnc_mdg_rdmsg_impl(HandleRecord& record, const MdgMessageKey* key, MdgMessageRecord* message)
{
    MdgMessageRecord answer;
    if (i16 failed = ask_about(record, {.command = 0x21DD}, *key, answer)) return failed;
    convert_message(record, answer, *message);
    message->reserved = 0;
    return RC_OK;
}

i16 cnc_mdg_rdflow_impl(HandleRecord& record, i16 a, i16 b, const MdgMessageKey* key, MdgFlowRecord* flow)
{
    MdgFlowRecord answer;
    if (i16 failed = ask_about(record, {.command = 0x21DE, .arg1 = a, .arg2 = b}, *key, answer))
        return failed;
    *flow = answer;
    flow->reserved = 0;
    text_field_to_pc(record, answer.text, flow->text);
    return RC_OK;
}

i16 cnc_mdg_rdalminfoview2_impl(HandleRecord& record, u16 type, i16 mode, i16 number, MdgAlarmView* view)
{
    const ViewType* const found = std::ranges::find(VIEW_TYPES, type, &ViewType::type);
    if (found == std::end(VIEW_TYPES)) return RC_NUMBER;
    const auto& system = record.node_work_area->system;
    const i32 last = type < FIRST_OF_SPINDLE ? system.max_axes : system.max_spindles;
    if (type != OF_ANY_NUMBER && (number < 1 || number > last)) return RC_ATTRIBUTE;

    std::byte answer[sizeof *view] = {}, shown[sizeof *view] = {};
    if (mode != 0) {
        const Question question{.command = 0x21E6, .arg1 = type, .arg2 = mode, .arg3 = number - 1};
        if (i16 failed = ask(record, question, answer)) return failed;
        copy_fields(found->fields, answer, shown);
    }
    std::memcpy(view, shown, sizeof shown);
    return RC_OK;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_mdg_rdalmnum(u16 handle, u32* count)
{
    return framed<Gate::capability>(
        handle, {count}, [&](HandleRecord& record) { return ask(record, {.command = 0x21DB}, *count); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_mdg_rdalminfo(u16 handle, i32 start, i32* count, MdgMessageKey* keys)
{
    return framed<Gate::capability>(handle, {count, keys}, [&](HandleRecord& record) -> i16 {
        constexpr i32 MOST = 20;
        if (start < 0) return RC_NUMBER;
        if (*count < 1) return RC_LENGTH;
        const Piece read = ask_list(record, {.command = 0x21DC, .arg1 = start, .arg2 = *count},
                                    room_for(std::span(keys, std::min(*count, MOST))));
        if (read.result != RC_OK) return read.result;
        for (u32 i = 0; i < read.count; ++i) keys[i].words[3] = 0;
        *count = static_cast<i32>(read.count);
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_mdg_rdmsg(u16 handle, const MdgMessageKey* key, MdgMessageRecord* message)
{
    return framed<cnc_mdg_rdmsg_impl, Gate::capability>(handle, key, message);
}

KALEP_EXPORT i16 KALEP_CALL cnc_mdg_rdflow(u16 handle, i16 a, i16 b, const MdgMessageKey* key,
                                           MdgFlowRecord* flow)
{
    return framed<cnc_mdg_rdflow_impl, Gate::capability>(handle, a, b, key, flow);
}

KALEP_EXPORT i16 KALEP_CALL cnc_mdg_rddtmsg(u16 handle, i16 a, const MdgMessageKey* key,
                                            MdgDetailMessage* detail)
{
    return framed<Gate::capability>(handle, {key, detail}, [&](HandleRecord& record) -> i16 {
        MdgDetailMessage answer;
        if (i16 failed = ask_about(record, {.command = 0x21DF, .arg1 = a}, *key, answer)) return failed;
        text_field_to_pc(record, answer.text, detail->text);
        detail->value = answer.value;
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_mdg_rdmsgnum(u16 handle, i16 a, i32* count)
{
    return framed<Gate::capability>(handle, {count}, [&](HandleRecord& record) {
        return ask(record, {.command = 0x21E0, .arg1 = a}, *count);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_mdg_msgsrch(u16 handle, i16 a, i32 b, i32* found)
{
    return framed<Gate::capability>(handle, {found}, [&](HandleRecord& record) {
        return ask(record, {.command = 0x21E1, .arg1 = a, .arg2 = b}, *found);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_mdg_rdmsgordr(u16 handle, i16 a, i32 start, i32* count,
                                              MdgMessageRecord* messages)
{
    return framed<Gate::capability>(handle, {count, messages}, [&](HandleRecord& record) -> i16 {
        constexpr u32 AT_ONCE = 4;
        if (*count < 1) return RC_LENGTH;
        if (start < 0) return RC_NUMBER;
        return in_pieces(count, {.of = AT_ONCE, .end = RC_NUMBER, .keep_count = true, .until_empty = true},
                         [&](u32 done, u32 n) {
                             MdgMessageRecord answer[AT_ONCE];
                             const Piece read = ask_list(
                                 record, {.command = 0x21E2, .arg1 = a, .arg2 = start + done, .arg3 = n},
                                 room_for(std::span(answer, n)));
                             for (u32 i = 0; i < read.count; ++i)
                                 convert_message(record, answer[i], messages[done + i]);
                             return read;
                         });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_mdg_rdcontinfo(u16 handle, u16* word, i32* value1, i32* value2,
                                               MdgMessageKey* key)
{
    return framed<Gate::capability>(handle, {word, value1, value2, key}, [&](HandleRecord& record) -> i16 {
        struct {
            MdgMessageKey key; // whose last word is another one's place
            u16 word, unused;
            i32 values[2];
        } answer;
        if (i16 failed = ask(record, {.command = 0x21E3}, answer)) return failed;
        *key = answer.key;
        key->words[3] = 0;
        *word = answer.word;
        *value1 = answer.values[0];
        *value2 = answer.values[1];
        return RC_OK;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_mdg_rdorderalmno(u16 handle, const MdgMessageKey* key, i32* number)
{
    return framed<Gate::capability>(handle, {key, number}, [&](HandleRecord& record) {
        return ask_about(record, {.command = 0x21E4}, *key, *number);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_mdg_rdlatchedalm(u16 handle, const MdgMessageKey* key, u16* word)
{
    return framed<Gate::capability>(handle, {key, word}, [&](HandleRecord& record) {
        return ask_about(record, {.command = 0x21E5}, *key, *word);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_mdg_rdalminfoview2(u16 handle, u16 type, i16 mode, i16 number,
                                                   MdgAlarmView* view)
{
    return framed<cnc_mdg_rdalminfoview2_impl, Gate::capability>(handle, type, mode, number, view);
}
