#include "cnc/programs/transfer/data_sets.h"

#include <algorithm>
#include <initializer_list>

#include <kalep/programs.h>

#include "cnc/programs/directory.h"
#include "cnc/programs/management.h"
#include "cnc/programs/program.h"
#include "cnc/programs/transfer/held_paths.h"
#include "cnc/programs/transfer/memory_card_route.h"
#include "cnc/programs/transfer/segments.h"
#include "cnc/status/statinfo.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/handle/path.h"
#include "platform/platform.h"

namespace kalep
{

namespace
{

// ---- Data types --------------------------------------------------------------------------------------

using Types = std::initializer_list<i16>;
constexpr Types OTHER = {}; // all that the rows before leave over

constexpr i32 ITS_TYPE = 0x10000; // an argument: the data type itself
constexpr bool TEXT = true;       // is converted for the PC

struct DataSet {
    Types types;
    u16 command;
    i32 arg1 = 0, arg2 = 0;
    bool is_text = false;
};

// A controller has the extended commands or the older ones.
struct DataSets {
    Transfer::Way way;
    std::span<const DataSet> extended, older;
};

constexpr DataSet EXTENDED_UPLOADS[] = {
    {{1, 16}, 0x3011, ITS_TYPE},
    {{PARAMETERS}, 0x3008},
    {{3}, 0x3013},
    {{4}, 0x3017, 0},
    {{5}, 0x3015},
    {{7}, 0x300A, 1, 0, TEXT},
    {{8}, 0x3009},
    {{9}, 0x300B},
    {{10}, 0x300C},
    {{12, 13, 14, 15, 19, 20, 21, 25, 26, 27, 28, 37, 38, 39, 40, 41, 42, 59, 60}, 0x3077, ITS_TYPE},
    {{22}, 0x3038},
    {{24}, 0x303C},
    {{36}, 0x3050},
    {{43}, 0x306A},
    {{44}, 0x3067},
    {{49}, 0x3068},
    {{50}, 0x3017, 1},
    {{LATHE_DATA}, 0x3061},
    {{53}, 0x306F, 0},
    {{54}, 0x306F, 1},
    {{55}, 0x306F, 2},
    {{56}, 0x306D},
    {{78}, 0x3071, ITS_TYPE, 1, TEXT},
    {{99}, 0x3092, 2, 0, TEXT},
    {{103}, 0x3094, 3, 0, TEXT},
    {{104}, 0x3092, 4, 0, TEXT},
    {{SRAM_BACKUP}, 0x3053},
    {{VERSION_DATA}, 0x3096},
    {OTHER, 0x3071, ITS_TYPE},
};
constexpr DataSet OLDER_UPLOADS[] = {
    {{1}, 0x205F},  {{PARAMETERS}, 0x202C}, {{3}, 0x2061},           {{4}, 0x2065},
    {{5}, 0x2063},  {{7}, 0x2057},          {{8}, 0x2056},           {{9}, 0x2058},
    {{10}, 0x2059}, {{36}, 0x215A},         {{SRAM_BACKUP}, 0x216F},
};
constexpr DataSets UPLOADS{Transfer::upload, EXTENDED_UPLOADS, OLDER_UPLOADS};

constexpr DataSet EXTENDED_DOWNLOADS[] = {
    {{PROGRAMS}, 0x3004},
    {{1, 16}, 0x3010, ITS_TYPE},
    {{PARAMETERS}, 0x3007},
    {{3}, 0x3012},
    {{4}, 0x3016},
    {{5}, 0x3014},
    {{8}, 0x3041},
    {{10}, 0x308C},
    {{12, 13, 14, 15, 19, 20, 21, 25, 26, 37, 38, 39, 40, 41, 42, 59, 60}, 0x3076, ITS_TYPE},
    {{17}, 0x308D},
    {{22}, 0x3037},
    {{24}, 0x303B},
    {{33}, 0x308B},
    {{34}, 0x3088},
    {{36}, 0x304F},
    {{43}, 0x306B},
    {{45}, 0x305A},
    {{46}, 0x3089},
    {{47}, 0x308A},
    {{49}, 0x3069},
    {{PROGRAM_VERIFY}, 0x3006},
    {{PATH_TABLE}, 0x306C},
    {{VERSION_DATA}, 0x3095},
    {OTHER, 0x3072, ITS_TYPE},
};
constexpr DataSet OLDER_DOWNLOADS[] = {
    {{PROGRAMS}, 0x2011}, {{1}, 0x205E}, {{PARAMETERS}, 0x202B}, {{3}, 0x2060},  {{4}, 0x2064},
    {{5}, 0x2062},        {{8}, 0x2132}, {{36}, 0x2159},         {{45}, 0x2189}, {{PROGRAM_VERIFY}, 0x2013},
};
constexpr DataSets DOWNLOADS{Transfer::download, EXTENDED_DOWNLOADS, OLDER_DOWNLOADS};

// With a name.
constexpr DataSet EXTENDED_NAMED_UPLOADS[] = {{{PROGRAMS}, 0x3032}, {{NAMED_DATA}, 0x307E, 1}};
constexpr DataSet OLDER_NAMED_UPLOADS[] = {{{PROGRAMS}, 0x20ED}};
constexpr DataSets NAMED_UPLOADS{Transfer::upload, EXTENDED_NAMED_UPLOADS, OLDER_NAMED_UPLOADS};

constexpr DataSet EXTENDED_NAMED_DOWNLOADS[] = {
    {{PROGRAMS}, 0x3033}, {{PROGRAM_VERIFY_BY_NAME}, 0x3036}, {{NAMED_DATA}, 0x307F}};
constexpr DataSet OLDER_NAMED_DOWNLOADS[] = {{{PROGRAMS}, 0x20EE}, {{PROGRAM_VERIFY_BY_NAME}, 0x20F6}};
constexpr DataSets NAMED_DOWNLOADS{Transfer::download, EXTENDED_NAMED_DOWNLOADS, OLDER_NAMED_DOWNLOADS};

// ---- Starts ------------------------------------------------------------------------------------------

i16 start_data_set(HandleRecord& record, const DataSets& data_sets, i16 type, i32 flags, Text name = {})
{
    const i16 queue = transfer_queue(record);
    const auto& rows = queue == EXTENDED_COMMANDS ? data_sets.extended : data_sets.older;
    const auto row = std::ranges::find_if(rows, [type](const DataSet& data_set) {
        return data_set.types.size() == 0 || std::ranges::find(data_set.types, type) != data_set.types.end();
    });
    if (row == rows.end()) return RC_ATTRIBUTE;

    const auto argument = [type](i32 value) { return value == ITS_TYPE ? type : value; };
    const Question start{
        .command = row->command,
        .queue = queue,
        .arg1 = argument(row->arg1),
        .arg2 = argument(row->arg2),
        .flags = static_cast<u8>(flags),
    };
    const i16 result = start_transfer(record, data_sets.way, start, name);
    if (result == RC_OK) record.transfer.last.is_text = row->is_text;
    return result;
}

bool is_protected(const HandleRecord& record, i16 type)
{
    return type == PARAMETERS && record.node_work_area->config.param_lock;
}

// Programs tell why they were refused by a detail, too.
i16 with_detail(HandleRecord& record, i16 result)
{
    constexpr struct {
        i16 result;
        u16 detail;
    } REFUSALS[] = {{RC_BUSY, 1}, {RC_REJECTED, 2}, {15, 3}, {RC_MODE, 4}};
    for (const auto& refusal : REFUSALS)
        if (result == refusal.result) record.detail_error = refusal.detail;
    return result;
}

i32 program_upload_flags(const HandleRecord& record)
{
    return record.options[OPTION_TRANSFER_FLAG] | (record.options[LIBOPT_PROG_UPLD_PROT] ? 0x40 : 0);
}

i16 upload_programs(HandleRecord& record, i32 start, i32 end)
{
    constexpr u32 HIGHEST_NUMBER = 99999999;
    Question question{.queue = transfer_queue(record),
                      .flags = static_cast<u8>(program_upload_flags(record))};
    const bool extended = question.queue == EXTENDED_COMMANDS;
    if (start == -9999 || start == -99999999) {
        question.command = extended ? 0x3002 : 0x200F;
    } else if (static_cast<u32>(start) > static_cast<u32>(end) || static_cast<u32>(end) > HIGHEST_NUMBER) {
        return refuse(record, RC_DATA, 1);
    } else {
        question.command = extended ? 0x300F : 0x205D;
        question.arg1 = start;
        question.arg2 = end;
    }
    return with_detail(record, start_transfer(record, Transfer::upload, question));
}

// Holds the path first, unless a parameter says no.
template <typename Start>
i16 hold_and_start(HandleRecord& record, Start start)
{
    const TransferQueue queue(record);
    if (queue.result() != RC_OK || has_open_transfer(record)) return with_detail(record, RC_BUSY);
    u8 not_wanted;
    if (read_param_bit(record, 11355, 0x40, not_wanted) != RC_OK || !not_wanted)
        until_seen(record, [&] {
            const i16 result = hold_path(record, record.transfer.holds);
            return record.transfer.holds[record.path_index] ? i16{RC_OK} : result; // maybe late
        });
    const i16 result = start();
    if (result != RC_OK) release_path(record, record.transfer.holds); // nobody ends what did not start
    return result;
}

// The controller does not overwrite its main program. Where a parameter allows it, the program is deleted.
bool is_main_program_to_replace(HandleRecord& record, u32 number)
{
    u8 allowed;
    StatInfoRecord status;
    u32 running, main;
    return read_param_bit(record, 3201, 0x04, allowed) == RC_OK && allowed &&
           read_statinfo_words(record, &status) == RC_OK &&
           (status.mode == 3 || status.mode == 6 || status.mode == 7) &&
           cnc_rdprgnumo8_impl(record, &running, &main) == RC_OK && main == number;
}

} // namespace

i16 upload_start(HandleRecord& record, i16 type, i32 start, i32 end)
{
    if (type == PROGRAMS) return upload_programs(record, start, end);
    if (is_protected(record, type)) return RC_PROTECTED;
    if (type == LATHE_DATA && path_machine_type(record) != MT_LATHE) return RC_ATTRIBUTE;

    i32 flags = record.options[OPTION_UPLOAD_FLAG] ? 0x20 : 0;
    if (type != SRAM_BACKUP)
        flags |= record.options[OPTION_UPLOAD_FLAG2] ? 0x40 : 0;
    else if (transfer_queue(record) == EXTENDED_COMMANDS)
        flags |= record.transfer.sram_flag;
    return start_data_set(record, UPLOADS, type, flags);
}

i16 upload_start_named(HandleRecord& record, i16 type, Text name)
{
    if (type != PROGRAMS && type != NAMED_DATA) return upload_start(record, type);
    const i16 card = type == PROGRAMS ? memcard_upload_setup(record, name) : i16{RC_NOT_AVAILABLE};
    if (card != RC_OK && card != RC_NOT_AVAILABLE) return card;
    const i16 result = start_data_set(record, NAMED_UPLOADS, type, program_upload_flags(record), name);
    if (result != RC_OK && card == RC_OK) memcard_end(record);
    return result;
}

i16 download_start(HandleRecord& record, i16 type)
{
    if (is_protected(record, type)) return RC_PROTECTED;
    if (type == PROGRAMS_ON_HELD_PATH)
        return hold_and_start(record, [&] { return download_start(record, PROGRAMS); });
    const bool is_programs = type == PROGRAMS;
    i32 flags = is_programs ? record.options[OPTION_TRANSFER_FLAG] : 0;
    if (is_programs && record.options[OPTION_DOWNLOAD_FLAG] && transfer_queue(record) == EXTENDED_COMMANDS)
        flags |= 0x40;
    const i16 result = start_data_set(record, DOWNLOADS, type, flags);
    return is_programs || type == PROGRAM_VERIFY ? with_detail(record, result) : result;
}

i16 download_start_named(HandleRecord& record, i16 type, Text name)
{
    if (type == PROGRAMS || type == PROGRAM_VERIFY_BY_NAME)
        if (i16 card = memcard_download_start(record, type, name); card != RC_NOT_AVAILABLE) return card;
    if (type == PROGRAMS_ON_HELD_PATH)
        return hold_and_start(record, [&] { return open_named_download(record, PROGRAMS, name); });
    if (type != PROGRAMS && type != PROGRAM_VERIFY_BY_NAME && type != NAMED_DATA)
        return download_start(record, type);
    return open_named_download(record, type, name);
}

i16 open_named_download(HandleRecord& record, i16 type, Text name)
{
    const i32 flags = type == PROGRAM_VERIFY_BY_NAME ? 0 : record.options[OPTION_TRANSFER_FLAG];
    return start_data_set(record, NAMED_DOWNLOADS, type, flags, name);
}

i16 download_start_number(HandleRecord& record, i16 type, u32 number)
{
    if (type != PROGRAMS || number == NO_PROGRAM) return download_start(record, type);
    const TransferQueue queue(record); // nothing is deleted for a download that can't start
    const i16 taken = has_open_transfer(record) ? i16{RC_BUSY} : queue.result();
    if (taken) return with_detail(record, taken);
    const bool replaces = is_main_program_to_replace(record, number);
    const i16 deleted = replaces ? cnc_deleteo8_impl(record, number) : i16{RC_OK};
    if (deleted != RC_OK && deleted != RC_DATA) return RC_REJECTED; // RC_DATA: an earlier try has deleted it
    const auto start = [&] { return download_start(record, type); };
    const i16 result = replaces ? until_seen(record, start) : start();
    if (result == RC_OK) record.transfer.last.program = number;
    return result;
}

i16 download_end_search(HandleRecord& record, u16 mode)
{
    if (i16 failed = finish_download(record)) return failed;
    Transfer& transfer = record.transfer.last;
    if (mode != 1 || transfer.program == NO_PROGRAM) return RC_OK;
    const Reply selected = until_seen(record, [&] { return cnc_searcho8_impl(record, transfer.program); });
    if (!selected.is_unanswered()) return RC_OK; // also when the controller refuses
    transfer.unfinished_path = record.path_index + 1;
    return selected;
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

// ---- Uploads -----------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_upstart3(u16 handle, i16 type, i32 start, i32 end)
{
    return framed<upload_start>(handle, type, start, end);
}

KALEP_EXPORT i16 KALEP_CALL cnc_upstart4(u16 handle, i16 type, const char* name)
{
    return framed<upload_start_named>(handle, type, Text(name));
}

KALEP_EXPORT i16 KALEP_CALL cnc_upload3(u16 handle, u32* count, void* buffer)
{
    return framed<upload_segment>(handle, count, buffer);
}

KALEP_EXPORT i16 KALEP_CALL cnc_upload4(u16 handle, u32* count, void* buffer)
{
    return cnc_upload3(handle, count, buffer);
}

KALEP_EXPORT i16 KALEP_CALL cnc_upend3(u16 handle)
{
    return framed<upload_end>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_upend4(u16 handle)
{
    return cnc_upend3(handle);
}

// ---- Downloads ---------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_dwnstart3(u16 handle, i16 type)
{
    return framed<download_start>(handle, type);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dwnstart3m(u16 handle, i16 type, u32 number)
{
    return framed<download_start_number>(handle, type, number);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dwnstart4(u16 handle, i16 type, const char* name)
{
    return framed<download_start_named>(handle, type, Text(name));
}

KALEP_EXPORT i16 KALEP_CALL cnc_download3(u16 handle, u32* count, const void* data)
{
    return framed<download_segment>(handle, count, data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_download3m(u16 handle, u32* count, const void* data)
{
    return cnc_download3(handle, count, data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_download4(u16 handle, u32* count, const void* data)
{
    return cnc_download3(handle, count, data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dwnend3(u16 handle)
{
    return framed<download_end>(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dwnend3m(u16 handle, u16 mode)
{
    return framed<download_end_search>(handle, mode);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dwnend4(u16 handle)
{
    return cnc_dwnend3(handle);
}

// ---- Path tables -------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_ptdwnstart(u16 handle)
{
    return cnc_dwnstart4(handle, PATH_TABLE, nullptr);
}

KALEP_EXPORT i16 KALEP_CALL cnc_ptdownload(u16 handle, u32* count, const void* data)
{
    return framed(handle, {count, data}, [&](HandleRecord& record) {
        return move_soon(count, [&] { return download_data(record, count, data); });
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_ptdwnend(u16 handle)
{
    return cnc_dwnend3(handle);
}

// ---- Version data ------------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_panxversion_getstart(u16 handle)
{
    return cnc_upstart4(handle, VERSION_DATA, nullptr);
}

KALEP_EXPORT i16 KALEP_CALL cnc_panxversion_get(u16 handle, u32* count, void* buffer)
{
    return cnc_upload3(handle, count, buffer);
}

KALEP_EXPORT i16 KALEP_CALL cnc_panxversion_getend(u16 handle)
{
    return cnc_upend3(handle);
}

KALEP_EXPORT i16 KALEP_CALL cnc_panxversion_putstart(u16 handle)
{
    return cnc_dwnstart4(handle, VERSION_DATA, nullptr);
}

KALEP_EXPORT i16 KALEP_CALL cnc_panxversion_put(u16 handle, u32* count, const void* data)
{
    return cnc_download3(handle, count, data);
}

KALEP_EXPORT i16 KALEP_CALL cnc_panxversion_putend(u16 handle)
{
    return cnc_dwnend3(handle);
}

// ---- Older functions ---------------------------------------------------------------------------------

KALEP_EXPORT i16 KALEP_CALL cnc_upstarto8(u16 handle, i32 number)
{
    const i16 result = cnc_upstart3(handle, PROGRAMS, number, number);
    return older_result(result, {RC_LENGTH, RC_ATTRIBUTE, RC_NO_OPTION}, {RC_MODE, RC_REJECTED, 15});
}

KALEP_EXPORT i16 KALEP_CALL cnc_upstart(u16 handle, i16 number)
{
    return cnc_upstarto8(handle, number);
}

KALEP_EXPORT i16 KALEP_CALL cnc_cupload(u16 handle, void* buffer, u16* count)
{
    return framed(handle, {buffer, count}, [&](HandleRecord& record) -> i16 {
        if (*count == 0) return RC_LENGTH;
        u32 moved = *count;
        const i16 result = upload_segment(record, &moved, static_cast<std::byte*>(buffer) + 4);
        *count = static_cast<u16>(moved);
        return older_result(result, {RC_REJECTED, 15});
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_upload(u16 handle, void* buffer, u16* count)
{
    return until_ready([=] { return cnc_cupload(handle, buffer, count); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_upend(u16 handle)
{
    return older_result(cnc_upend3(handle), {RC_REJECTED, 15});
}

KALEP_EXPORT i16 KALEP_CALL cnc_dwnstart(u16 handle)
{
    return older_start_result(cnc_dwnstart3(handle, PROGRAMS));
}

KALEP_EXPORT i16 KALEP_CALL cnc_cdownload(u16 handle, const void* data, i16 count)
{
    if (count > 256) return RC_LENGTH;
    if (count <= 0) return count;
    return older_result(framed<download_whole>(handle, data, static_cast<u32>(count)), {RC_REJECTED, 15});
}

KALEP_EXPORT i16 KALEP_CALL cnc_download(u16 handle, const void* data, i16 count)
{
    return until_ready([=] { return cnc_cdownload(handle, data, count); });
}

KALEP_EXPORT i16 KALEP_CALL cnc_dwnend(u16 handle)
{
    return older_result(cnc_dwnend3(handle), {15});
}
