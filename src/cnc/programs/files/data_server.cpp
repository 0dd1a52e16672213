#include "cnc/programs/files/data_server.h"

#include "cnc/programs/program.h"
#include "core/handle/frame.h"
#include "core/handle/param_readers.h"
#include "core/link/board.h"
#include "core/link/pieces.h"

namespace kalep
{

namespace
{

constexpr Text SERVER = "DATA_SV", HOST = "DTSVR_HOST", EMBEDDED = "EMB_ETHER";

constexpr u32 DEVICE_FIELD = 20, SERVER_PATH_FIELD = 256;

Question server_question(u16 command, Argument argument = {})
{
    return {.command = command, .arg1 = argument, .type = DATA_BYTES};
}

} // namespace

// ---- Requests of the same form -----------------------------------------------------------------------

i16 read_server_name(HandleRecord& record, DataServerCommand command, Text device, u16* value, char* name)
{
    struct {
        char name[256];
        u32 unused[32];
        u16 value, reserved;
    } answer;
    if (i16 failed = ask_by_name(record, server_question(command), {{device, sizeof answer}}, answer))
        return failed;
    *value = answer.value;
    copy_string(answer.name, {name, sizeof answer.name});
    return RC_OK;
}

i16 change_server_files(HandleRecord& record, DataServerCommand command, Text first, Text second)
{
    return ask_by_name(record, server_question(command),
                       {{first, SERVER_PATH_FIELD, 1}, {second, SERVER_PATH_FIELD, 2}});
}

i16 transfer_block(HandleRecord& record, DataServerCommand command, const char* block)
{
    return ask(record, {.command = command, .data = std::span(block, TRANSFER_BLOCK), .type = DATA_BYTES_4});
}

i16 transfer_names(HandleRecord& record, DataServerCommand command, Text name)
{
    return ask_by_name(record, {.command = command}, {{name, 33, 1}});
}

i16 ask_data_server(HandleRecord& record, DataServerCommand command)
{
    return ask(record, {.command = command});
}

// ---- Others ------------------------------------------------------------------------------------------

namespace
{

// On some controllers the Ethernet board has the data server.
i16 write_dnc_file(HandleRecord& record, u16 command, Text device, Text name, u32 value)
{
    const u32 device_code = device == SERVER ? 1 : device == HOST ? 2 : 0;
    if (device_code == 0 || !param_bit(record, 24309, 7))
        return ask_by_name(record, {.command = command, .arg1 = value},
                           {{device, SERVER_PATH_FIELD, 1}, {name, SERVER_PATH_FIELD, 2}});
    char sent[SERVER_PATH_FIELD + 1];
    if (name.size() >= sizeof sent) return refuse(record, RC_DATA, 2);
    copy_string(name, sent);
    return board_request(record, {.command = 0x004D, .arguments = {device_code, value}, .data = sent});
}

} // namespace

i16 cnc_wrdsdncfile_impl(HandleRecord& record, Text device, Text name)
{
    return write_dnc_file(record, 0x20CD, device, name, 0);
}

i16 cnc_dsrename_impl(HandleRecord& record, Text device, Text name, Text new_name)
{
    return ask_by_name(record, server_question(0x20D5),
                       {{device, 16, 1}, {{}, 4}, {name, SERVER_PATH_FIELD, 2}, {new_name, 128, 3}});
}

namespace
{

i16 transfer_file(HandleRecord& record, const Question& question, Text name1, Text name2)
{
    constexpr u32 FIELD = 128, GAP = 128;
    return ask_by_name(record, question, {{name1, FIELD, 1}, {{}, GAP}, {name2, FIELD, 2}, {{}, GAP}});
}

} // namespace

i16 cnc_dsget_req_impl(HandleRecord& record, Text name1, Text name2, u16 mode)
{
    if (mode > 1) return RC_NUMBER;
    return transfer_file(record, server_question(0x20D7, mode), name1, name2);
}

i16 cnc_dsput_req_impl(HandleRecord& record, Text name1, Text name2)
{
    return transfer_file(record, server_question(0x20D8), name1, name2);
}

i16 cnc_rddsdevinfo_impl(HandleRecord& record, u16 selector, u32* values)
{
    if ((selector & 0xFF) > 3 || selector >> 8 > 3) return RC_NUMBER;
    return ask(record, {.command = 0x20CE, .arg1 = selector, .type = DATA_WORDS}, std::span(values, 4));
}

// ---- Folders and their files -------------------------------------------------------------------------

namespace
{

constexpr u32 MAX_FILES = 32;
constexpr u16 CHANGE_FOLDER = 0x20D4, READ_FOLDER = 0x20D0;

i16 check_wanted(const DsFolderRecord& wanted)
{
    if (static_cast<u16>(wanted.count) > MAX_FILES) return RC_LENGTH;
    return static_cast<u16>(wanted.value3) > 1 ? i16{RC_NUMBER} : i16{RC_OK};
}

i16 read_folder(HandleRecord& record, u16 command, Text device, const DsFolderRecord& wanted,
                DsFolderEntry* folder)
{
    struct {
        DsFolderRecord wanted;
        char device[DEVICE_FIELD];
    } sent{.wanted = wanted};
    copy_text(device, sent.device);
    *folder = {};
    Question question = server_question(command);
    question.data = sent;
    const i16 result = ask(record, question, *folder);
    folder->reserved = 0;
    return result;
}

// As many as there are and find room; those that the server doesn't tell are empty. Who changes the folder
// gets only their names.
i16 read_files(HandleRecord& record, u16 command, Text device, i32 room, u16 kind,
               const DsFolderEntry& folder, DsFileEntry* files)
{
    constexpr u32 HAS_NUMBER = 1u << 30;
    if (room <= 0) return RC_OK;
    if (!files) return RC_DATA;
    i32 count = std::min(room, static_cast<i32>(folder.files));
    std::fill_n(files, std::max(count, 1), DsFileEntry{});
    if (count <= 0) return RC_OK;
    return in_pieces(&count, {.of = 5, .until_empty = true}, [&](u32 first, u32 n) {
        DsFileEntry sent{.values = {kind}};
        copy_text(device, std::span(sent.name).first(DEVICE_FIELD));
        const std::span piece(files + first, n);
        const Piece read =
            ask_list(record, {.command = command, .arg1 = 1, .arg2 = first, .arg3 = n, .data = sent}, piece);
        for (DsFileEntry& file : piece.first(read.count)) {
            if (command == CHANGE_FOLDER)
                std::memset(&file, 0, offsetof(DsFileEntry, name));
            else if (device == SERVER && file.value2 & HAS_NUMBER)
                pad_last_o_number(record, file.name);
        }
        return read;
    });
}

} // namespace

i16 cnc_dschdir_impl(HandleRecord& record, Text device, Text path, const DsFolderRecord& wanted,
                     DsFolderEntry* folder, DsFileEntry* files)
{
    if (device == HOST || device == EMBEDDED)
        if (i16 wrong = check_wanted(wanted)) return wrong;
    if (device.size() > DEVICE_FIELD) return refuse(record, RC_DATA, 1);
    if (path.size() > sizeof wanted.path) return refuse(record, RC_DATA, 2);
    DsFolderRecord sent = wanted;
    copy_text(path, sent.path);
    if (i16 failed = read_folder(record, CHANGE_FOLDER, device, sent, folder)) return failed;
    folder->value1 = folder->value3 = folder->value4 = 0;
    return read_files(record, CHANGE_FOLDER, device, wanted.count, 0, *folder, files);
}

i16 cnc_rddsfile_impl(HandleRecord& record, Text device, const DsFolderRecord& wanted, DsFolderEntry* folder,
                      DsFileEntry* files)
{
    if (i16 wrong = check_wanted(wanted)) return wrong;
    if (device == SERVER && wanted.kind > 3) return RC_NUMBER;
    const bool by_host = record.options[OPTION_HOST_FILES] != 0;
    if (by_host) {
        if (device != HOST) return RC_DATA;
        if (Text(wanted.path).size() >= 128) return RC_LENGTH;
        if (wanted.value2 != 0) return RC_ATTRIBUTE;
    }
    if (i16 failed = read_folder(record, by_host ? 0x224C : READ_FOLDER, device, wanted, folder))
        return failed;
    return read_files(record, READ_FOLDER, device, wanted.count, wanted.kind, *folder, files);
}

} // namespace kalep

// ---- Exported functions ------------------------------------------------------------------------------

using namespace kalep;

KALEP_EXPORT i16 KALEP_CALL cnc_dschdir(u16 handle, const char* device, const char* path,
                                        const DsFolderRecord* wanted, DsFolderEntry* folder,
                                        DsFileEntry* files)
{
    return framed<Gate::capability>(handle, {device, path, wanted, folder}, [&](HandleRecord& record) {
        return cnc_dschdir_impl(record, device, path, *wanted, folder, files);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rddsfile(u16 handle, const char* device, const DsFolderRecord* wanted,
                                         DsFolderEntry* folder, DsFileEntry* files)
{
    return framed<Gate::capability>(handle, {device, wanted, folder}, [&](HandleRecord& record) {
        return cnc_rddsfile_impl(record, device, *wanted, folder, files);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_dsstat_rdfile(u16 handle, const char* device, const DsFileRequest* wanted,
                                              DsFolderEntry* folder, DsFileEntry* files)
{
    return framed<Gate::capability>(handle, {device, wanted, folder}, [&](HandleRecord& record) -> i16 {
        if (Text(device) != HOST) return RC_DATA;
        if (static_cast<u16>(wanted->count) > MAX_FILES) return RC_LENGTH;
        struct {
            DsFileRequest wanted;
            char device[DEVICE_FIELD];
        } sent{.wanted = *wanted};
        copy_text(device, sent.device);
        if (i16 failed = ask(record, {.command = 0x224E, .data = sent}, *folder)) return failed;
        folder->reserved = 0;
        return read_files(record, READ_FOLDER, device, wanted->count, wanted->kind, *folder, files);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_dsfile_req(u16 handle, const char* device, const DsFileQuery* query)
{
    return framed<Gate::capability>(handle, {device, query}, [&](HandleRecord& record) -> i16 {
        const Text name = query->name;
        if (Text(device) != HOST) return RC_DATA;
        if (name.size() >= 128) return RC_LENGTH;
        if (name.empty() ? query->value2 < 0 : query->value2 != 0) return RC_ATTRIBUTE;
        if (query->kind != (name.empty() ? 0 : 3)) return refuse(record, RC_ATTRIBUTE, 1);
        if (static_cast<u16>(query->value3) > 1) return RC_NUMBER;
        return RC_NOT_AVAILABLE;
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_dssearch(u16 handle, const char* device, const char* name, i16 kind,
                                         u32* value)
{
    return framed<Gate::capability>(handle, {device, name, value}, [&](HandleRecord& record) -> i16 {
        const bool on_server = Text(device) == SERVER;
        if (Text(device) == EMBEDDED) return RC_NOT_AVAILABLE;
        if (!on_server && Text(device) != HOST) return RC_DATA;
        if (Text(name).size() >= (on_server ? 33 : 128)) return RC_LENGTH;
        if (on_server ? kind < 0 || kind > 3 : kind != 3) return refuse(record, RC_ATTRIBUTE, 1);
        if (on_server ? *value == 0 : *value != 1) return refuse(record, RC_ATTRIBUTE, 2);
        if (*value > 0x7FFFFFFF) return RC_NUMBER;
        Question question = server_question(0x2210, kind);
        question.arg2 = *value;
        return ask_by_name(record, question, {{device, DEVICE_FIELD}, {name, 128}}, *value);
    });
}

KALEP_EXPORT i16 KALEP_CALL cnc_rddsdir(u16 handle, const char* device, u16* value, char* name)
{
    return framed<read_server_name, Gate::capability>(handle, READ_SERVER_FOLDER, device, value, name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dsmkdir(u16 handle, const char* device, const char* path)
{
    return framed<change_server_files, Gate::capability>(handle, MAKE_SERVER_FOLDER, device, path);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dsrmdir(u16 handle, const char* device, const char* path)
{
    return framed<change_server_files, Gate::capability>(handle, REMOVE_SERVER_FOLDER, device, path);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dsremove(u16 handle, const char* device, const char* path)
{
    return framed<change_server_files, Gate::capability>(handle, REMOVE_SERVER_FILE, device, path);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dscopyfile(u16 handle, const char* name1, const char* name2)
{
    return framed<change_server_files, Gate::capability>(handle, COPY_SERVER_FILE, name1, name2);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dsrename(u16 handle, const char* device, const char* name,
                                         const char* new_name)
{
    return framed<cnc_dsrename_impl, Gate::capability>(handle, device, name, new_name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rddsdevinfo(u16 handle, u16 selector, u32* values)
{
    return framed<cnc_rddsdevinfo_impl, Gate::capability>(handle, selector, values);
}

KALEP_EXPORT i16 KALEP_CALL cnc_rddsdncfile(u16 handle, const char* device, u16* value, char* name)
{
    return framed<read_server_name, Gate::capability>(handle, READ_DNC_FILE, device, value, name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrdsdncfile(u16 handle, const char* device, const char* name)
{
    return framed<cnc_wrdsdncfile_impl, Gate::capability>(handle, device, name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_wrdsdncfile2(u16 handle, const char* device, const char* name, u32 value)
{
    return framed<write_dnc_file, Gate::capability>(handle, 0x214B, device, name, value);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dsget_req(u16 handle, const char* name1, const char* name2, u16 mode)
{
    return framed<cnc_dsget_req_impl, Gate::capability>(handle, name1, name2, mode);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dsput_req(u16 handle, const char* name1, const char* name2)
{
    return framed<cnc_dsput_req_impl, Gate::capability>(handle, name1, name2);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dsmget_req(u16 handle, const char* block)
{
    return framed<transfer_block, Gate::capability>(handle, GET_SEVERAL, block);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dsmput_req(u16 handle, const char* name)
{
    return framed<transfer_names, Gate::capability>(handle, PUT_SEVERAL, name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dslistget_req(u16 handle, const char* block)
{
    return framed<transfer_block, Gate::capability>(handle, GET_LISTED, block);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dslistput_req(u16 handle, const char* name)
{
    return framed<transfer_names, Gate::capability>(handle, PUT_LISTED, name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dslistdel_req(u16 handle, const char* name)
{
    return framed<transfer_names, Gate::capability>(handle, DELETE_LISTED, name);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dsftpstat(u16 handle)
{
    return framed<ask_data_server, Gate::capability>(handle, TRANSFER_STATE);
}

KALEP_EXPORT i16 KALEP_CALL cnc_dsftpcancel(u16 handle)
{
    return framed<ask_data_server, Gate::capability>(handle, CANCEL_TRANSFER);
}
