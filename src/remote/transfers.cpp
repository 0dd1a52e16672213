// Programs and files that remote clients move in segments.
#include <charconv>
#include <climits>
#include <cstring>
#include <utility>

#include <kalep/eth.h>

#include "cnc/programs/files/from_files.h"
#include "cnc/programs/files/sram_backup.h"
#include "cnc/programs/transfer/data_sets.h"
#include "cnc/programs/transfer/dnc.h"
#include "cnc/programs/transfer/memory_card_route.h"
#include "cnc/programs/transfer/named_files.h"
#include "cnc/programs/transfer/segments.h"
#include "core/handle/path.h"
#include "core/handle/settings.h"
#include "core/link/channels.h"
#include "remote/byte_order.h"
#include "remote/session.h"

using namespace kalep;

namespace
{

using ClientSession = EthWorkArea::Session;

// ---- What clients name -------------------------------------------------------------------------------
// Each of these takes what it knows from the start of the text.

bool take_one_of(std::string_view letters, std::string_view& text)
{
    if (text.empty() || letters.find(text[0]) == letters.npos) return false;
    text.remove_prefix(1);
    return true;
}

// 0 without any digits. False: it does not fit.
bool take_number(std::string_view& text, i32& number)
{
    u32 digits = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), digits);
    text.remove_prefix(end - text.data());
    number = static_cast<i32>(digits);
    return error != std::errc::result_out_of_range && digits <= INT_MAX;
}

bool take_name(std::string_view& text, std::string_view& name)
{
    constexpr std::size_t LONGEST = 63;
    name = text.substr(0, text.find(';'));
    if (name.size() == text.size() || name.size() > LONGEST) return false;
    text.remove_prefix(name.size() + 1);
    return true;
}

// "N:NAME", "O10", "O10-O20", "O10-" for all from there on, or nothing for all programs.
struct Programs {
    std::string_view name;
    i32 first = ALL, last = 0;

    static constexpr i32 ALL = -99999999, ALL_OF_4_DIGITS = -9999;

    bool parse(std::string_view text)
    {
        if (text.empty()) return true;
        if (take_one_of("Nn", text)) {
            if (text.size() > 1) name = text.substr(1);
            return true;
        }
        if (!take_program(text, first)) return false;
        if (first != ALL && first != ALL_OF_4_DIGITS) last = first;
        if (!take_one_of("-", text)) return true;
        last = -ALL;
        return text.empty() || take_program(text, last);
    }

private:
    static bool take_program(std::string_view& text, i32& number)
    {
        if (!take_one_of("Oo", text)) return false;
        const bool negative = take_one_of("-", text);
        if (!negative) take_one_of("+", text);
        if (!take_number(text, number)) return false;
        if (negative) number = -number;
        return true;
    }
};

// "S0:NAME;"
struct FromName {
    i32 device;
    std::string_view name;

    bool parse(std::string_view text)
    {
        take_one_of("S", text);
        return take_number(text, device) && take_one_of(":", text) && take_name(text, name);
    }
};

// ":NAME;", and behind it ":0" for backups of the second form
bool parse_sram_argument(std::string_view text, u8& flag)
{
    std::string_view name;
    i32 usual = 1;
    if (!take_one_of(":", text) || !take_name(text, name)) return false;
    const std::size_t colon = text.find(':');
    if (colon != text.npos) {
        text.remove_prefix(colon + 1);
        if (!take_number(text, usual)) return false;
    }
    flag = usual == 0;
    return true;
}

// "0:NAME". The last four digits are the type, those before them a value.
struct NumberedName {
    i32 number;
    std::string_view name;

    bool parse(std::string_view text)
    {
        const bool has_number = take_number(text, number) && take_one_of(":", text);
        name = text;
        return has_number && number / 10000 <= SHRT_MAX;
    }
    i16 type() const { return static_cast<i16>(number % 10000); }
    i16 value() const { return static_cast<i16>(number / 10000); }
};

i16 refuse_argument(HandleRecord& record, u16 detail = 0)
{
    return refuse(record, RC_DATA, detail, 0);
}

// ---- Uploads -----------------------------------------------------------------------------------------

constexpr i32 ANY_OTHER = -1;

struct Upload {
    i32 type;
    i16 (*start)(HandleRecord& record, i16 type, std::string_view argument, u32& size);
    i16 (*move)(HandleRecord& record, u32* count, char* buffer); // RC_END_OF_DATA comes with the last bytes
    i16 (*end)(HandleRecord& record);
};

i16 start_from_file(HandleRecord& record, i16, std::string_view argument, u32& size)
{
    FromName file;
    if (!file.parse(argument)) return refuse_argument(record);
    if (file.device != 0) return refuse_argument(record, 10);
    const i16 result = from_get_start(record, 0, file.name);
    if (result == RC_OK) size = record.transfer.from.size;
    return result;
}

template <const FromForm& form>
i16 move_from_file(HandleRecord& record, u32* count, char* buffer)
{
    return from_get_data(record, form, buffer, count);
}

i16 start_sram_backup(HandleRecord& record, i16, std::string_view argument, u32&)
{
    u8 flag;
    return parse_sram_argument(argument, flag) ? sram_get_start(record, flag) : refuse_argument(record);
}

i16 start_file(HandleRecord& record, i16, std::string_view argument, u32&)
{
    NumberedName file;
    if (!file.parse(argument)) return refuse_argument(record);
    return file_read_start(record, file.type(), file.name);
}

i16 start_upload(HandleRecord& record, i16 type, std::string_view argument, u32&)
{
    Programs programs;
    if (!programs.parse(argument)) return refuse_argument(record, 1);
    return programs.name.empty() ? upload_start(record, type, programs.first, programs.last)
                                 : upload_start_named(record, type, programs.name);
}

template <i16 (*read)(HandleRecord&, u32*, void*)>
i16 move_upload(HandleRecord& record, u32* count, char* buffer)
{
    const i16 result = read(record, count, buffer);
    if (memcard_transfers(record)) {
        if (result != RC_OK) *count = 0;
        return result;
    }
    bool& at_end = record.transfer.last.at_end;
    at_end |= result == RC_END_OF_DATA;
    return result == RC_OK && at_end ? i16{RC_END_OF_DATA} : result;
}

constexpr Upload UPLOADS[] = {
    {0x8002, start_from_file, move_from_file<FROM_FORM>, from_get_end},
    {0x800A, start_from_file, move_from_file<FROM_FORM2>, from_get_end},
    {0x8003, start_sram_backup, move_upload<sram_get_data>, sram_get_end},
    {0x8009, start_file, move_upload<upload_data>, upload_end},
    {ANY_OTHER, start_upload, move_upload<upload_data>, upload_end},
};

// ---- Downloads ---------------------------------------------------------------------------------------

struct Download {
    i32 type;
    i16 (*start)(HandleRecord& record, i16 type, std::string_view argument);
    i16 (*move)(HandleRecord& record, u32* count, const char* data);
    i16 (*end)(HandleRecord& record);
};

i16 start_writing_from_file(HandleRecord& record, i16, std::string_view argument)
{
    FromName file;
    if (!file.parse(argument)) return refuse_argument(record);
    return file.device == 0 ? from_put_start(record, 0) : refuse_argument(record, 10);
}

template <const FromForm& form>
i16 write_from_file(HandleRecord& record, u32* count, const char* data)
{
    return from_put_data(record, form, data, count);
}

i16 start_writing_file(HandleRecord& record, i16, std::string_view argument)
{
    NumberedName file;
    if (!file.parse(argument)) return refuse_argument(record);
    return file_write_start(record, file.type(), file.name, file.value());
}

// The numbers of programs stand in their text.
i16 start_download(HandleRecord& record, i16 type, std::string_view argument)
{
    Programs programs;
    programs.parse(argument);
    return programs.name.empty() ? download_start(record, type)
                                 : download_start_named(record, type, programs.name);
}

i16 move_download(HandleRecord& record, u32* count, const char* data)
{
    return download_data(record, count, data);
}

constexpr Download DOWNLOADS[] = {
    {0x8002, start_writing_from_file, write_from_file<FROM_FORM>, from_put_end},
    {0x800A, start_writing_from_file, write_from_file<FROM_FORM2>, from_put_end},
    {0x8009, start_writing_file, move_download, end_download_stream},
    {ANY_OTHER, start_download, move_download, download_end},
};

// ---- Calls on a transfer -----------------------------------------------------------------------------

i32 report_record(const ErrorWords& errors, i16 code, const HandleRecord& record)
{
    return code == RC_OK ? errors.report(RC_OK)
                         : errors.report(code, record.detail_error, record.detail_error2);
}

// What went wrong is told by the end; it may also have gone well.
i32 report_end(const ErrorWords& errors, i16 ended, const HandleRecord& record)
{
    report_record(errors, ended, record);
    return -1;
}

// Calls `body` with the session's own state. What a call reports as details came of this call.
i32 run_transfer(void* work_area, const ErrorWords& errors, FunctionRef<i32(ClientSession&)> body)
{
    return run_in_session(work_area, errors, [&](HandleRecord& record) {
        ClientSession& session = static_cast<EthWorkArea*>(work_area)->session;
        const bool moves = record.transfer.from.use != FromFile::none || has_open_transfer(record);
        if (!moves) session.transfer.way = OpenTransfer::none; // it was lost with its thread
        record.detail_error = record.detail_error2 = 0;
        return body(session);
    });
}

// Selects the path that the client names: its data type, the path, and a text.
i32 start_named(void* work_area, const void* named, const ErrorWords& errors,
                FunctionRef<i16(ClientSession&, u16 type, std::string_view argument)> start)
{
    constexpr std::size_t LONGEST_ARGUMENT = 256;
    constexpr i32 STARTED = 256;
    return run_transfer(work_area, errors, [&](ClientSession& session) {
        HandleRecord& record = session.record;
        if (!named) return errors.report(RC_DATA);
        if (session.transfer.way != OpenTransfer::none || record.dnc.path) return errors.report(RC_BUSY);
        const std::byte* const head = static_cast<const std::byte*>(named);
        if (i16 failed = cnc_setpath_impl(record, bswap16(load_u16(head + 2)))) return errors.report(failed);
        const char* const text = reinterpret_cast<const char*>(head + 4);
        const i16 result = start(session, bswap16(load_u16(head)), {text, strnlen(text, LONGEST_ARGUMENT)});
        return report_record(errors, result, record) == 0 ? STARTED : -1;
    });
}

template <typename Row, std::size_t N>
u8 row_of(const Row (&rows)[N], u16 type)
{
    u8 row = 0;
    while (rows[row].type != type && rows[row].type != ANY_OTHER) ++row;
    return row;
}

void open(ClientSession& session, OpenTransfer::Way way, u8 row)
{
    session.transfer = {way, row, session.record.path_index};
}

i16 end_transfer(ClientSession& session)
{
    const OpenTransfer ended = session.transfer;
    session.transfer.way = OpenTransfer::none; // the path stays: the end may have to be called again
    const PathVisit visit(session.record, ended.path_index);
    return ended.way == OpenTransfer::upload     ? UPLOADS[ended.row].end(session.record)
           : ended.way == OpenTransfer::download ? DOWNLOADS[ended.row].end(session.record)
                                                 : end_again(session.record);
}

enum Waiting : bool { ENDLESS, BY_TIMEOUT };

// Tries again until something could be moved.
template <typename Move>
i16 when_ready(HandleRecord& record, Waiting waiting, Move move)
{
    i16 result;
    const i16 in_vain =
        wait_for_answer(Patience(record, waiting), [&] { return (result = move()) != RC_NOT_READY; });
    return in_vain ? in_vain : result;
}

// Sends all of it, or as much as goes.
template <typename Move>
i16 send_all(HandleRecord& record, Waiting waiting, const void* data, u16 length, Move move)
{
    i16 result = RC_OK;
    for (u32 done = 0, piece; done < length && result == RC_OK; done += piece)
        result = when_ready(record, waiting, [&] {
            piece = length - done;
            return move(&piece, static_cast<const char*>(data) + done);
        });
    return result;
}

} // namespace

// ---- Exported functions ------------------------------------------------------------------------------

KALEP_EXPORT i32 KALEP_CALL eth_initiatedownload(void* session, const void* named, u32, u32, i16* error,
                                                 u16* detail, u16* detail2)
{
    return start_named(session, named, {error, detail, detail2},
                       [](ClientSession& session, u16 type, std::string_view argument) {
                           const u8 row = row_of(DOWNLOADS, type);
                           const i16 result =
                               DOWNLOADS[row].start(session.record, static_cast<i16>(type), argument);
                           if (result == RC_OK) open(session, OpenTransfer::download, row);
                           return result;
                       });
}

KALEP_EXPORT i32 KALEP_CALL eth_downloadsegment(void* session, const void* data, u16 length, u32, i16* error,
                                                u16* detail, u16* detail2)
{
    const ErrorWords errors{error, detail, detail2};
    return run_transfer(session, errors, [&](ClientSession& session) {
        if (length == 0) return errors.report(RC_OK);
        if (!data) return errors.report(RC_DATA);
        const OpenTransfer& transfer = session.transfer;
        if (transfer.way != OpenTransfer::download) return errors.report(RC_NOT_AVAILABLE);
        HandleRecord& record = session.record;
        const PathVisit visit(record, transfer.path_index);
        const auto move = DOWNLOADS[transfer.row].move;
        const i16 result = send_all(record, BY_TIMEOUT, data, length, [&](u32* count, const char* piece) {
            return move(record, count, piece);
        });
        if (result == RC_OK) return errors.report(RC_OK);
        const bool stands_still = result == RC_TIMEOUT || result == RC_BUSY;
        if (!stands_still || !has_open_transfer(record))
            return report_end(errors, end_transfer(session), record);

        // Its end would make a whole program of the half that has come.
        report_record(errors, result, record);
        session.transfer.way = OpenTransfer::none;
        upload_end(record);
        return -1;
    });
}

KALEP_EXPORT i32 KALEP_CALL eth_terminatedownload(void* session, u32, i16* error, u16* detail, u16* detail2)
{
    const ErrorWords errors{error, detail, detail2};
    return run_transfer(session, errors, [&](ClientSession& session) {
        const i16 result = end_transfer(session);
        return report_record(errors, result, session.record);
    });
}

KALEP_EXPORT i32 KALEP_CALL eth_abortdownload(void* session, u32 reserved, i16* error, u16* detail,
                                              u16* detail2)
{
    return eth_terminatedownload(session, reserved, error, detail, detail2);
}

KALEP_EXPORT i32 KALEP_CALL eth_initiateupload(void* session, const void* named, void* size, u32, i16* error,
                                               u16* detail, u16* detail2)
{
    return start_named(
        session, named, {error, detail, detail2},
        [size](ClientSession& session, u16 type, std::string_view argument) -> i16 {
            if (!size) return RC_DATA;
            const u8 row = row_of(UPLOADS, type);
            u32 bytes = 0;
            if (i16 failed = UPLOADS[row].start(session.record, static_cast<i16>(type), argument, bytes))
                return failed;
            open(session, OpenTransfer::upload, row);
            bytes = __builtin_bswap32(bytes);
            std::memcpy(size, &bytes, sizeof bytes);
            return RC_OK;
        });
}

KALEP_EXPORT i32 KALEP_CALL eth_uploadsegment(void* session, void* buffer, u32, u8* more, i16* error,
                                              u16* detail, u16* detail2)
{
    constexpr u32 SEGMENT = 1450, LEAST_ROOM = 256;
    const ErrorWords errors{error, detail, detail2};
    return run_transfer(session, errors, [&](ClientSession& session) -> i32 {
        if (!buffer || !more) return errors.report(RC_DATA);
        *more = 0;
        const OpenTransfer& transfer = session.transfer;
        if (transfer.way != OpenTransfer::upload) return errors.report(RC_NOT_AVAILABLE);
        HandleRecord& record = session.record;
        const PathVisit visit(record, transfer.path_index);
        const auto move = UPLOADS[transfer.row].move;
        i16 result = RC_OK;
        u32 total = 0;
        while (result == RC_OK && SEGMENT - total >= LEAST_ROOM) {
            u32 piece;
            result = when_ready(record, BY_TIMEOUT, [&] {
                piece = SEGMENT - total;
                return move(record, &piece, static_cast<char*>(buffer) + total);
            });
            if (result == RC_OK || result == RC_END_OF_DATA) total += piece;
        }
        *more = result == RC_OK;
        errors.report(RC_OK);
        if (*more) return total;

        // A broken upload must not pass for a complete one.
        const i16 ended = end_transfer(session);
        if (result == RC_END_OF_DATA && ended == RC_OK) return total;
        return report_record(errors, ended ? ended : result, record);
    });
}

KALEP_EXPORT i32 KALEP_CALL eth_abortupload(void* session, u32 reserved, i16* error, u16* detail,
                                            u16* detail2)
{
    return eth_terminatedownload(session, reserved, error, detail, detail2);
}

// ---- DNC operation -----------------------------------------------------------------------------------

KALEP_EXPORT i32 KALEP_CALL eth_initiatednc(void* session, const void* named, char* program, u32, i16* error,
                                            u16* detail, u16* detail2)
{
    return start_named(session, named, {error, detail, detail2},
                       [program](ClientSession& session, u16, std::string_view) {
                           return program ? dnc_start(session.record, program) : i16{RC_DATA};
                       });
}

KALEP_EXPORT i32 KALEP_CALL eth_dncsegment(void* session, const void* data, u16 length, u32, i16* error,
                                           u16* detail, u16* detail2)
{
    const ErrorWords errors{error, detail, detail2};
    return run_transfer(session, errors, [&](ClientSession& session) {
        if (length == 0) return errors.report(RC_OK);
        if (!data) return errors.report(RC_DATA);
        HandleRecord& record = session.record;
        if (!record.dnc.path) return errors.report(RC_NOT_AVAILABLE);
        // The ring is full as long as the machine cuts: that may take any time.
        const i16 result = send_all(record, ENDLESS, data, length, [&](u32* count, const char* piece) {
            return dnc_write(record, count, piece);
        });
        if (result == RC_OK) return errors.report(RC_OK);
        errors.report(dnc_end(record, DNC_ABORTED));
        return -1;
    });
}

KALEP_EXPORT i32 KALEP_CALL eth_terminatednc(void* session, u32, i16* error, u16* detail, u16* detail2)
{
    const ErrorWords errors{error, detail, detail2};
    return run_transfer(session, errors, [&](ClientSession& session) {
        return errors.report(dnc_end(session.record, DNC_COMPLETE));
    });
}

KALEP_EXPORT i32 KALEP_CALL eth_abortdnc(void* session, u32, i16* error, u16* detail, u16* detail2)
{
    const ErrorWords errors{error, detail, detail2};
    return run_transfer(session, errors, [&](ClientSession& session) {
        return errors.report(dnc_end(session.record, DNC_ABORTED));
    });
}
