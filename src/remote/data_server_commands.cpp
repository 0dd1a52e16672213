// Remote commands for the data server.
#include "cnc/programs/files/data_server.h"
#include "remote/commands.h"
#include "remote/run.h"

namespace kalep
{

namespace
{

// ---- Folders -----------------------------------------------------------------------------------------
// Clients send the record of a folder without its last, reserved word.

using SentFolder = std::byte[offsetof(DsFolderRecord, reserved)];

// The reserved word stays zero. `sent` is a reference to an array, so its sizeof is that of all
// its bytes and not of a pointer.
DsFolderRecord folder_of(const SentFolder& sent)
{
    DsFolderRecord wanted{};
    std::memcpy(&wanted, sent, sizeof sent);
    return wanted;
}

// They get room for as many files as they want, whether there are so many or not.
DsFileEntry* room_for_files(Call& call, const DsFolderRecord& wanted)
{
    // A negative count becomes an empty list; without the maximum it would turn into a huge
    // unsigned number and fail the packet. An entry takes 6 * 2 + 2 * 4 + 164 = 184 bytes, so
    // behind the 276 of the folder a budget of 4948 has room for 25.
    return call.list<"6*u16 2*u32 164*x8", DsFileEntry>(std::max<i16>(wanted.count, 0)).data();
}

i16 change_server_folder(Call& call)
{
    // Made of bytes only, so the compiler puts no padding between the fields, and the folder
    // begins at byte 140 as it was sent.
    struct Sent {
        char device[12];
        char path[128];
        SentFolder wanted;
    };
    const Sent& sent = call.data<"396*x8 2*u32 3*u16", Sent>();
    const DsFolderRecord wanted = folder_of(sent.wanted);
    // Needs a statement of its own before the files: the answer goes out in the order in which it
    // is asked for, and the order in which arguments are evaluated isn't fixed.
    DsFolderEntry& folder = call.answer<"2*u16 4*u32 256*x8", DsFolderEntry>();
    return cnc_dschdir_impl(call.record, sent.device, sent.path, wanted, &folder,
                            room_for_files(call, wanted));
}

i16 read_server_folder(Call& call)
{
    struct Sent {
        char device[12];
        SentFolder wanted;
    };
    const Sent& sent = call.data<"268*x8 2*u32 3*u16", Sent>();
    const DsFolderRecord wanted = folder_of(sent.wanted);
    DsFolderEntry& folder = call.answer<"2*u16 4*u32 256*x8", DsFolderEntry>();
    return cnc_rddsfile_impl(call.record, sent.device, wanted, &folder, room_for_files(call, wanted));
}

// ---- Others ------------------------------------------------------------------------------------------

i16 tell_server_name(HandleRecord& record, DataServerCommand command, Text device, u16& value, char* name,
                     u32* length)
{
    // The length is taken from the name afterwards and includes the ending zero, so "ABC" sends 4
    // bytes.
    const i16 result = read_server_name(record, command, device, &value, name);
    *length = std::strlen(name) + 1;
    return result;
}

// The block may end with the data.
template <DataServerCommand command>
i16 transfer_sent_block(Call& call)
{
    // The function gets a full block in any case: zeros fill up a shorter one, and what exceeds it
    // is ignored. The command is a template argument because the table holds plain functions of a
    // Call.
    return transfer_block(call.record, command, call.rest<char[TRANSFER_BLOCK]>());
}

constexpr auto PATH = text<256>;

// Widths of text fields decide where the next one begins, however short the text is: in 686 the
// third starts at byte 12 + 128 = 140. Commands that share a function differ by the constant after
// it, as 458, 666 and 667 do.
constexpr Command COMMANDS[] = {
    {457, run<cnc_wrdsdncfile_impl, PATH, PATH>},
    {458, run<change_server_files, REMOVE_SERVER_FILE, PATH, PATH>},
    {459, run<cnc_dsget_req_impl, text<128>, text<128>, A1W>},
    {460, run<ask_data_server, TRANSFER_STATE>},
    {666, run<change_server_files, MAKE_SERVER_FOLDER, PATH, PATH>},
    {667, run<change_server_files, REMOVE_SERVER_FOLDER, PATH, PATH>},
    {675, run<tell_server_name, READ_DNC_FILE, TEXT, answer<U16>, list<BYTES>, COUNT>},
    {676, run<tell_server_name, READ_SERVER_FOLDER, TEXT, answer<U16>, list<BYTES>, COUNT>},
    {677, change_server_folder},
    {678, read_server_folder},
    {679, run<cnc_dsput_req_impl, text<128>, text<128>>},
    {680, run<ask_data_server, CANCEL_TRANSFER>},
    {686, run<cnc_dsrename_impl, text<12>, text<128>, TEXT>},
    {703, run<cnc_rddsdevinfo_impl, A1W, answer<U32, 4>>},
    {704, transfer_sent_block<GET_SEVERAL>},
    {705, run<transfer_names, PUT_SEVERAL, TEXT>},
    {706, transfer_sent_block<GET_LISTED>},
    {707, run<transfer_names, PUT_LISTED, TEXT>},
    {708, run<transfer_names, DELETE_LISTED, TEXT>},
};

} // namespace

std::span<const Command> data_server_commands()
{
    return COMMANDS;
}

} // namespace kalep
