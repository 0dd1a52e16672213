#include "cnc/machine/protection.h"

#include "core/handle/frame.h"
#include "core/node_work_area.h"

namespace kalep
{

namespace
{

constexpr u32 PASSWORD = 8;
constexpr u32 LONG_TEXT = 32;

enum Fault : u16 { WRONG_TEXT = 2, NO_STATUS = 4 }; // as a detail error

i16 send_prps(HandleRecord& record, const Question& question, Text text)
{
    if (text.empty() || text.size() > LONG_TEXT) return refuse(record, RC_DATA, WRONG_TEXT);
    return ask_in_secret(record, question, {{text, LONG_TEXT}, {"", 1}});
}

} // namespace

i16 ask_in_secret(HandleRecord& record, const Question& question, std::initializer_list<NameField> secrets)
{
    const auto send = [&](const Question& named) -> Reply {
        // Held longer than by the request alone: nobody else has used the queue when it is cleaned.
        const int lane = request_lane(record, request_of(named));
        const Channel channel(record, lane, named.queue, record.lock_wait || !writes_or_acts(named.command));
        if (channel.result() != RC_OK) return {channel.result()};
        const Reply reply = ask(record, named);
        KernelQueueEntry* const entry = queue_entry(record, record.path_index, lane, named.queue);
        if (entry && !queue_is_taken(record, lane, named.queue))
            std::fill_n(entry->data, named.data.bytes.size(), std::byte{});
        return reply;
    };
    return send_by_name(record, question, secrets, send);
}

// ---- Operation levels --------------------------------------------------------------------------------

i16 cnc_rdope_lvl_impl(HandleRecord& record, i16* level)
{
    return ask(record, {.command = 0x106F}, *level);
}

i16 cnc_prot_pswinp_impl(HandleRecord& record, Text password)
{
    return ask_in_secret(record, {.command = 0x1070}, {{password, PASSWORD}, {"", 1}});
}

i16 cnc_prot_pswcan_impl(HandleRecord& record)
{
    return ask(record, {.command = 0x1071, .type = DATA_WORDS});
}

i16 cnc_prot_pswchg_impl(HandleRecord& record, i16 item, Text text1, Text text2, Text text3)
{
    return ask_in_secret(record, {.command = 0x1072, .arg1 = item},
                         {{text1, PASSWORD}, {text2, PASSWORD}, {text3, PASSWORD}});
}

i16 cnc_prot_pswinit_impl(HandleRecord& record, i16 item)
{
    return ask(record, {.command = 0x1073, .arg1 = item, .type = DATA_WORDS});
}

// ---- What is protected -------------------------------------------------------------------------------

i16 cnc_rdprt_lvl_impl(HandleRecord& record, i16 item, u16* level1, u16* level2)
{
    u32 levels[2];
    if (i16 failed = ask(record, {.command = 0x1074, .arg1 = item}, levels)) return failed;
    *level1 = static_cast<u16>(levels[0]);
    *level2 = static_cast<u16>(levels[1]);
    return RC_OK;
}

i16 cnc_wrprt_lvl_impl(HandleRecord& record, i16 item, i16 level1, i16 level2)
{
    return ask(record, {.command = 0x1075, .arg1 = item, .arg2 = level1, .arg3 = level2, .type = DATA_WORDS});
}

i16 cnc_rdprt_data_impl(HandleRecord& record, i16 item, u16* data)
{
    return ask(record, {.command = 0x1076, .arg1 = item}, *data);
}

i16 cnc_set_prps_impl(HandleRecord& record, i16 number, Text text, u32 value)
{
    return send_prps(record, {.command = 0x112F, .arg1 = number, .arg2 = value}, text);
}

i16 cnc_reset_prps_impl(HandleRecord& record, i16 number, Text text)
{
    return send_prps(record, {.command = 0x1130, .arg1 = number}, text);
}

i16 cnc_status_prps_impl(HandleRecord& record, i16 number, u32* status)
{
    if (!status) return refuse(record, RC_DATA, NO_STATUS);
    return ask(record, {.command = 0x1131, .arg1 = number}, *status);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_rdope_lvl(u16 handle, i16* level)
{
    return framed<cnc_rdope_lvl_impl>(handle, level);
}
KALEP_EXPORT i16 KALEP_CALL cnc_prot_pswinp(u16 handle, const char* password)
{
    return framed<cnc_prot_pswinp_impl>(handle, password);
}
KALEP_EXPORT i16 KALEP_CALL cnc_prot_pswcan(u16 handle)
{
    return framed<cnc_prot_pswcan_impl>(handle);
}
KALEP_EXPORT i16 KALEP_CALL cnc_prot_pswchg(u16 handle, i16 item, const char* text1, const char* text2,
                                            const char* text3)
{
    return framed<cnc_prot_pswchg_impl>(handle, item, text1, text2, text3);
}
KALEP_EXPORT i16 KALEP_CALL cnc_prot_pswinit(u16 handle, i16 item)
{
    return framed<cnc_prot_pswinit_impl>(handle, item);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdprt_lvl(u16 handle, i16 item, u16* level1, u16* level2)
{
    return framed<cnc_rdprt_lvl_impl>(handle, item, level1, level2);
}
KALEP_EXPORT i16 KALEP_CALL cnc_wrprt_lvl(u16 handle, i16 item, i16 level1, i16 level2)
{
    return framed<cnc_wrprt_lvl_impl>(handle, item, level1, level2);
}
KALEP_EXPORT i16 KALEP_CALL cnc_rdprt_data(u16 handle, i16 item, u16* data)
{
    return framed<cnc_rdprt_data_impl>(handle, item, data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_svr_protcancel(u16 handle, const char* text, i32 code)
{
    return framed(handle, {text}, [&](HandleRecord& record) -> i16 {
        u8& locked = record.node_work_area->config.param_lock;
        if (!locked) return RC_OK;
        const i16 result =
            ask_in_secret(record, {.command = 0x1127, .arg1 = code}, {{text, LONG_TEXT}, {"", 1}});
        if (result == RC_OK) locked = 0;
        return result;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_set_prps(u16 handle, i16 number, const char* text, u32 value)
{
    return framed<cnc_set_prps_impl, Gate::capability>(handle, number, Text(text), value);
}
KALEP_EXPORT i16 KALEP_CALL cnc_reset_prps(u16 handle, i16 number, const char* text)
{
    return framed<cnc_reset_prps_impl, Gate::capability>(handle, number, Text(text));
}
KALEP_EXPORT i16 KALEP_CALL cnc_status_prps(u16 handle, i16 number, u32* status)
{
    return framed<cnc_status_prps_impl, Gate::capability>(handle, number, Optional{status});
}

KALEP_EXPORT i16 KALEP_CALL cnc_rdmtdtnid(u16 handle, MtdtnId* id)
{
    return framed<Gate::capability>(
        handle, {id}, [&](HandleRecord& record) { return ask(record, {.command = 0x21B2}, *id); });
}
KALEP_EXPORT i16 KALEP_CALL cnc_mtdtnstart(u16 handle)
{
    return framed<Gate::capability>(handle, {},
                                    [](HandleRecord& record) { return ask(record, {.command = 0x21B3}); });
}
