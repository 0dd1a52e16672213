// Data of the PMC on their way to a device and back.
#include <kalep/pmc_programs.h>

#include <algorithm>

#include "pmc/guarded.h"
#include "pmc/messages.h"

using namespace kalep;

namespace
{

i16 move_data(u16 handle, u16 code, u32 value, u32 object, u32* answer)
{
    return pmc_framed(handle, {.code = code,
                               .guard = holding(object),
                               .params = {PATH, value, PERMISSION},
                               .answer = Optional{answer}});
}

// A file by its name.
i16 use_file(u16 handle, PmcGuarded command, const char* name)
{
    command.data = name;
    if (name && !*name) command.wrong = RC_DATA;
    return pmc_framed(handle, command);
}

i16 write_named(u16 handle, u16 code, u32 value, const char* name, u32 object, u32* answer)
{
    return use_file(handle,
                    {.code = code,
                     .guard = holding(object),
                     .params = {PATH, value, PERMISSION},
                     .answer = Optional{answer}},
                    name);
}

// A file by its number, from 1 on.
i16 use_numbered(u16 handle, u16 code, i32 number, const PmcAnswer& answer)
{
    return pmc_framed(handle, {.code = code,
                               .params = {PATH, number},
                               .answer = answer,
                               .wrong = number < 1 ? i16{RC_NUMBER} : i16{RC_OK}});
}

} // namespace

// ---- The memory card --------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_mcard_write_seq_program(u16 handle, u32 value, const char* name, u32 object,
                                                        u32* answer)
{
    return write_named(handle, 0x4A, value, name, object, answer);
}

KALEP_EXPORT i16 KALEP_CALL pmc_mcard_write_pmc_parameter(u16 handle, u32 value, const char* name, u32 object,
                                                          u32* answer)
{
    return write_named(handle, 0x4B, value, name, object, answer);
}

KALEP_EXPORT i16 KALEP_CALL pmc_mcard_write_trace_result(u16 handle, const char* name, u32 value, u32 object,
                                                         u32* answer)
{
    return write_named(handle, 0x4C, value, name, object, answer);
}

KALEP_EXPORT i16 KALEP_CALL pmc_mcard_write_pmc_message(u16 handle, u32 value, const char* name, u32 object,
                                                        u32* answer)
{
    return write_named(handle, 0xA1, value, name, object, answer);
}

KALEP_EXPORT i16 KALEP_CALL pmc_mcard_read_file(u16 handle, const char* name, u32* answer)
{
    return use_file(handle, {.code = 0x4D, .params = {PATH}, .answer = Optional{answer}}, name);
}

KALEP_EXPORT i16 KALEP_CALL pmc_mcard_compare_file(u16 handle, const char* name, u32* answer)
{
    return use_file(handle, {.code = 0x4E, .params = {PATH}, .answer = Optional{answer}}, name);
}

KALEP_EXPORT i16 KALEP_CALL pmc_mcard_delete_file(u16 handle, const char* name, u32* answer)
{
    return use_file(handle, {.code = 0x4F, .params = {PATH}, .answer = Optional{answer}}, name);
}

KALEP_EXPORT i16 KALEP_CALL pmc_mcard_format(u16 handle, u32* answer)
{
    return pmc_framed(handle, {.code = 0x50, .params = {PATH}, .answer = Optional{answer}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_mcard_read_directory(u16 handle, u32* answer)
{
    return pmc_framed(handle, {.code = 0x51, .params = {PATH}, .answer = Optional{answer}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_mcard_read_file_status(u16 handle, i32 number, PmcFileStatus* status)
{
    return use_numbered(handle, 0x52, number, Optional{status});
}

KALEP_EXPORT i16 KALEP_CALL pmc_mcard_read_file_count(u16 handle, u32* count)
{
    return pmc_framed(handle, {.code = 0x53, .params = {PATH}, .answer = Optional{count}});
}

// ---- The flash ROM ----------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_flashrom_write_seq_program(u16 handle, u32 value, u32 object, u32* answer)
{
    return move_data(handle, 0x54, value, object, answer);
}

KALEP_EXPORT i16 KALEP_CALL pmc_flashrom_read_seq_program(u16 handle, u32 value, u32 object, u32* answer)
{
    return move_data(handle, 0x55, value, object, answer);
}

KALEP_EXPORT i16 KALEP_CALL pmc_flashrom_compare_seq_program(u16 handle, u32 value, u32 object, u32* answer)
{
    return move_data(handle, 0x56, value, object, answer);
}

KALEP_EXPORT i16 KALEP_CALL pmc_flashrom_write_message(u16 handle, u32 value, u32 object, u32* answer)
{
    return move_data(handle, 0xA2, value, object, answer);
}

KALEP_EXPORT i16 KALEP_CALL pmc_flashrom_read_message(u16 handle, u32 value, u32 object, u32* answer)
{
    return move_data(handle, 0xA3, value, object, answer);
}

KALEP_EXPORT i16 KALEP_CALL pmc_flashrom_compare_message(u16 handle, u32 value, u32 object, u32* answer)
{
    return move_data(handle, 0xA4, value, object, answer);
}

// ---- The floppy cassette ----------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_disqb_write_seq_program(u16 handle, u32 value, const char* name, u32 object,
                                                        u32* answer)
{
    return write_named(handle, 0x57, value, name, object, answer);
}

KALEP_EXPORT i16 KALEP_CALL pmc_disqb_write_pmc_parameter(u16 handle, u32 value, const char* name, u32 object,
                                                          u32* answer)
{
    return write_named(handle, 0x58, value, name, object, answer);
}

KALEP_EXPORT i16 KALEP_CALL pmc_disqb_read_file_by_number(u16 handle, i32 number, u32* answer)
{
    return use_numbered(handle, 0x59, number, Optional{answer});
}

KALEP_EXPORT i16 KALEP_CALL pmc_disqb_read_file_by_name(u16 handle, const char* name, u32* answer)
{
    return use_file(handle, {.code = 0x5A, .params = {PATH}, .answer = Optional{answer}}, name);
}

KALEP_EXPORT i16 KALEP_CALL pmc_disqb_compare_file_by_number(u16 handle, i32 number, u32* answer)
{
    return use_numbered(handle, 0x5B, number, Optional{answer});
}

KALEP_EXPORT i16 KALEP_CALL pmc_disqb_compare_file_by_name(u16 handle, const char* name, u32* answer)
{
    return use_file(handle, {.code = 0x5C, .params = {PATH}, .answer = Optional{answer}}, name);
}

KALEP_EXPORT i16 KALEP_CALL pmc_disqb_delete_file_by_number(u16 handle, i32 number, u32* answer)
{
    return use_numbered(handle, 0x5D, number, Optional{answer});
}

KALEP_EXPORT i16 KALEP_CALL pmc_disqb_delete_file_by_name(u16 handle, const char* name, u32* answer)
{
    return use_file(handle, {.code = 0x5E, .params = {PATH}, .answer = Optional{answer}}, name);
}

KALEP_EXPORT i16 KALEP_CALL pmc_disqb_delete_all_files(u16 handle, u32* answer)
{
    return pmc_framed(handle, {.code = 0x5F, .params = {PATH}, .answer = Optional{answer}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_disqb_read_directory(u16 handle, u32* answer)
{
    return pmc_framed(handle, {.code = 0x63, .params = {PATH}, .answer = Optional{answer}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_disqb_read_file_status(u16 handle, i32 number, PmcFileStatus* status)
{
    return use_numbered(handle, 0x64, number, Optional{status});
}

KALEP_EXPORT i16 KALEP_CALL pmc_disqb_read_file_count(u16 handle, u32* count)
{
    return pmc_framed(handle, {.code = 0x65, .params = {PATH}, .answer = Optional{count}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_disqb_set_comm_parameter(u16 handle, const PmcCommParameter* parameter)
{
    return pmc_framed(handle, {.code = 0x60, .params = {PATH}, .data = parameter});
}

KALEP_EXPORT i16 KALEP_CALL pmc_disqb_get_comm_parameter(u16 handle, PmcCommParameter* parameter)
{
    return pmc_framed(handle, {.code = 0x61, .params = {PATH}, .answer = Optional{parameter}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_disqb_init_comm_parameter(u16 handle)
{
    return pmc_framed(handle, {.code = 0x62, .params = {PATH}});
}

// ---- The serial port --------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_rs232c_write_seq_program(u16 handle, u32 value, u32 object, u32* answer)
{
    return move_data(handle, 0x66, value, object, answer);
}

KALEP_EXPORT i16 KALEP_CALL pmc_rs232c_write_pmc_parameter(u16 handle, u32 value, u32 object, u32* answer)
{
    return move_data(handle, 0x67, value, object, answer);
}

KALEP_EXPORT i16 KALEP_CALL pmc_rs232c_read(u16 handle, u32* answer)
{
    return pmc_framed(handle, {.code = 0x68, .params = {PATH}, .answer = Optional{answer}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_rs232c_compare(u16 handle, u32* answer)
{
    return pmc_framed(handle, {.code = 0x69, .params = {PATH}, .answer = Optional{answer}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_rs232c_set_comm_parameter(u16 handle, const PmcCommParameter* parameter)
{
    return pmc_framed(handle, {.code = 0x6A, .params = {PATH}, .data = parameter});
}

KALEP_EXPORT i16 KALEP_CALL pmc_rs232c_get_comm_parameter(u16 handle, PmcCommParameter* parameter)
{
    return pmc_framed(handle, {.code = 0x6B, .params = {PATH}, .answer = Optional{parameter}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_rs232c_init_comm_parameter(u16 handle)
{
    return pmc_framed(handle, {.code = 0x6C, .params = {PATH}});
}

// ---- Any transfer ------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_start_transfer(u16 handle, u32* answer, const PmcTransferRequest* request)
{
    return framed(handle, {request}, [&](HandleRecord& record) -> i16 {
        PmcEntry entry(record, holding(request->object));
        if (entry.refused()) return entry.refused();
        const auto& [first, second, third] = request->words;
        const bool has_target = first == 2 || second == 1;
        const Text name = request->has_name == 1 ? Text(request->name) : Text();
        PmcMessage message;
        message << entry.permission << (has_target ? request->target : entry.path()) << request->word4
                << request->word5 << request->has_name;
        // The PMC gets the pointer, too.
        message << static_cast<u32>(reinterpret_cast<std::uintptr_t>(request->name)) << name;
        if (message.fault()) return message.fault();
        const PmcCommand command{
            .code = 0xB1, .params = {entry.path(), first, second, third}, .data = message};
        return answer ? pmc_ask(record, command, *answer) : pmc_ask(record, command);
    });
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_transfer_status(u16 handle, u32 value, PmcTransferStatus* status)
{
    return pmc_framed(handle, {.code = 0x6E, .params = {PATH, value}, .answer = Optional{status}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_abort_transfer(u16 handle, u32 value)
{
    return pmc_framed(handle, {.code = 0x6F, .params = {PATH, value}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_abort_all_transfer(u16 handle)
{
    return pmc_framed(handle, {.code = 0x71, .params = {PATH}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_resume_transfer(u16 handle, u32 value1, u32 value2, u32 object)
{
    return pmc_framed(handle,
                      {.code = 0x70, .guard = holding(object), .params = {PATH, value1, value2, PERMISSION}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_auto_trace_output_status(u16 handle, PmcTraceOutputStatus* status)
{
    return pmc_framed(handle, {.code = 0xD6, .params = {PATH}, .answer = Optional{status}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_abort_auto_trace_output(u16 handle)
{
    return pmc_framed(handle, {.code = 0xD7, .params = {PATH}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_get_default_filename(u16 handle, u32 value1, u32 value2, u32 value3,
                                                     u32* answer)
{
    return pmc_framed(handle,
                      {.code = 0x6D, .params = {PATH, value1, value2, value3}, .answer = Optional{answer}});
}

// ---- Files of a device -------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL pmc_get_file_info_count(u16 handle, u32 value, u32* count)
{
    return pmc_framed(handle, {.code = 0xCB, .params = {PATH, value}, .answer = Optional{count}});
}

KALEP_EXPORT i16 KALEP_CALL pmc_read_file_info_list(u16 handle, u32 value, PmcFileInfoList* list)
{
    return framed(handle, {list}, [&](HandleRecord& record) -> i16 {
        PmcEntry entry(record, SELECTED_PATH);
        if (entry.refused()) return entry.refused();
        if (!list->files) return RC_DATA;
        const u32 wanted = list->count;
        u32 done = 0;
        do {
            struct {
                u32 first, count;
                u8 more, reserved[7];
            } const request{list->first + done, wanted - done, list->more, {}};
            struct {
                u32 count;
                u8 more, reserved[3];
                PmcFileInfo files[10];
            } answer;
            const PmcReply reply = pmc_ask_up_to(
                record, {.code = 0xCA, .params = {entry.path(), value}, .data = request}, answer);
            if (reply != RC_OK) return reply;
            const u64 needed = offsetof(decltype(answer), files) + sizeof(PmcFileInfo) * u64{answer.count};
            if (wanted == 0 || reply.length < 8 || reply.length < needed) return RC_SYSTEM;
            const u32 read = std::min(answer.count, wanted - done);
            for (u32 i = 0; i < read; ++i) {
                PmcFileInfo& file = list->files[done + i];
                file = answer.files[i];
                copy_text(answer.files[i].text, file.text);
            }
            done += read;
            list->count = done;
            list->more = answer.more;
            if (read == 0) break; // nothing new comes
        } while (list->more && done < wanted);
        return RC_OK;
    });
}
