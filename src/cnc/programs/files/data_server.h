// The data server: a store of files that the controller reaches over the network. Its streams are in
// data_server_streams.h.
#pragma once

#include <kalep/data_server.h>

#include "core/handle_record.h"
#include "core/text/text.h"

namespace kalep
{

// ---- Requests of the same form -----------------------------------------------------------------------

enum DataServerCommand : u16 {
    READ_DNC_FILE = 0x20CC,
    READ_SERVER_FOLDER = 0x20CF,

    MAKE_SERVER_FOLDER = 0x20D1,
    REMOVE_SERVER_FOLDER = 0x20D2,
    REMOVE_SERVER_FILE = 0x20D3,
    COPY_SERVER_FILE = 0x20D6,

    GET_SEVERAL = 0x20D9,
    GET_LISTED = 0x20DB,

    PUT_SEVERAL = 0x20DA,
    PUT_LISTED = 0x20DC,
    DELETE_LISTED = 0x20DD,

    TRANSFER_STATE = 0x20DE,
    CANCEL_TRANSFER = 0x20EB,
};

inline constexpr u32 TRANSFER_BLOCK = 128;

i16 read_server_name(HandleRecord& record, DataServerCommand command, Text device, u16* value, char* name);
i16 change_server_files(HandleRecord& record, DataServerCommand command, Text first, Text second);
i16 transfer_block(HandleRecord& record, DataServerCommand command,
                   const char* block); // TRANSFER_BLOCK bytes
i16 transfer_names(HandleRecord& record, DataServerCommand command, Text name);
i16 ask_data_server(HandleRecord& record, DataServerCommand command);

// ---- Others ------------------------------------------------------------------------------------------

i16 cnc_wrdsdncfile_impl(HandleRecord& record, Text device, Text name);
i16 cnc_dsrename_impl(HandleRecord& record, Text device, Text name, Text new_name);
i16 cnc_dsget_req_impl(HandleRecord& record, Text name1, Text name2, u16 mode);
i16 cnc_dsput_req_impl(HandleRecord& record, Text name1, Text name2);
i16 cnc_rddsdevinfo_impl(HandleRecord& record, u16 selector, u32* values);

// With room for `wanted.count` files.
i16 cnc_dschdir_impl(HandleRecord& record, Text device, Text path, const DsFolderRecord& wanted,
                     DsFolderEntry* folder, DsFileEntry* files);
i16 cnc_rddsfile_impl(HandleRecord& record, Text device, const DsFolderRecord& wanted, DsFolderEntry* folder,
                      DsFileEntry* files);

} // namespace kalep
