/*
 * The controller's data server: a file store that it reaches over the network.
 *
 * `device` is "DATA_SV", "DTSVR_HOST" or "EMB_ETHER". How paths are written, and what values, kinds and modes
 * mean, is up to the server. It gets all bytes of a record or block: clear them first. Don't rely on the
 * current folder: others may change it.
 *
 * Result 14: the data server has failed, and `error` of cnc_getdtailerr is its reason, negative. Where
 * something is changed, RC_DATA can stand for a text that is too long: then `error` tells which one it was.
 */
#ifndef KALEP_DATA_SERVER_H
#define KALEP_DATA_SERVER_H

#include <kalep/types.h>

/* ---- Folders and files -------------------------------------------------------------------------------- */

/* What to read of a folder. */
typedef struct {
    char path[256]; /* cnc_dschdir has an argument for it */
    uint32_t value1;
    uint32_t value2; /* 0 with library option 41 */
    int16_t count;   /* room for files: 0 to 32 */
    uint16_t kind;   /* of files: 0 to 3 */
    int16_t value3;  /* 0 or 1 */
    int16_t reserved;
} DsFolderRecord;

typedef struct {
    uint16_t value1;
    uint16_t reserved;
    uint32_t value2;
    uint32_t files; /* how many there are, also without room */
    uint32_t value3;
    uint32_t value4;
    char name[256];
} DsFolderEntry;

typedef struct {
    uint16_t values[6];
    uint32_t value1;
    uint32_t value2;
    char name[164];
} DsFileEntry;

/* Changes the current folder and reads what is there: of the folder only `value2`, `files` and its name, of
 * its files only the names. When reading these fails, the folder has changed all the same. With "DATA_SV",
 * `count` has no limit here. `files` may be NULL when none are wanted. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dschdir(uint16_t handle, const char* device, const char* path,
                                            const DsFolderRecord* wanted, DsFolderEntry* folder,
                                            DsFileEntry* files);

/* Reads a folder and its first files, at most 32; cnc_dschdir reads more from "DATA_SV". Files that the
 * server counts but doesn't name come empty. With library option 41 it asks in another way, only
 * "DTSVR_HOST" and for a path of at most 127 characters. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rddsfile(uint16_t handle, const char* device,
                                             const DsFolderRecord* wanted, DsFolderEntry* folder,
                                             DsFileEntry* files);

typedef struct {
    int16_t count; /* room for files: 0 to 32 */
    uint16_t kind;
} DsFileRequest;

/* Reads a folder of "DTSVR_HOST" and its first files, at most 32. Which folder is up to the server. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dsstat_rdfile(uint16_t handle, const char* device,
                                                  const DsFileRequest* wanted, DsFolderEntry* folder,
                                                  DsFileEntry* files);

typedef struct {
    char name[256];
    uint32_t value1;
    int32_t value2;
    int16_t value3;
    uint16_t kind;
} DsFileQuery;

/* Does nothing: it checks its arguments and answers RC_NOT_AVAILABLE. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dsfile_req(uint16_t handle, const char* device, const DsFileQuery* query);

/* Searches for a file of a kind from 0 to 3. RC_OK need not mean that there is one. `value`, from 1 on,
 * becomes the server's answer. "DTSVR_HOST" takes only kind 3 and value 1, "EMB_ETHER" no search. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dssearch(uint16_t handle, const char* device, const char* name,
                                             int16_t kind, uint32_t* value);

/* The current folder. `name` needs 256 bytes. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rddsdir(uint16_t handle, const char* device, uint16_t* value, char* name);

/* Paths and names have at most 256 characters, `new_name` 128. Whether cnc_dsrmdir deletes a folder with all
 * that is in it is up to the server. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dsmkdir(uint16_t handle, const char* device, const char* path);
KALEP_EXPORT int16_t KALEP_CALL cnc_dsrmdir(uint16_t handle, const char* device, const char* path);
KALEP_EXPORT int16_t KALEP_CALL cnc_dsremove(uint16_t handle, const char* device, const char* path);
KALEP_EXPORT int16_t KALEP_CALL cnc_dsrename(uint16_t handle, const char* device, const char* name,
                                             const char* new_name);
/* Which name is the source, and on which device the files lie, is up to the controller, here and in the
 * transfers below. In the wrong order, a copy may overwrite the file that you want to keep. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dscopyfile(uint16_t handle, const char* name1, const char* name2);

/* Four values of what `selector` names. Each of its two bytes is 0 to 3. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rddsdevinfo(uint16_t handle, uint16_t selector, uint32_t* values);

/* The file for DNC operation. A read needs 256 bytes for `name`. While bit 7 of parameter 24309 is 1, writes
 * for "DATA_SV" and "DTSVR_HOST" go to the Ethernet board: RC_REJECTED where there is none. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rddsdncfile(uint16_t handle, const char* device, uint16_t* value,
                                                char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrdsdncfile(uint16_t handle, const char* device, const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrdsdncfile2(uint16_t handle, const char* device, const char* name,
                                                 uint32_t value);

/* ---- Transfers ---------------------------------------------------------------------------------------- */

/* Ask the data server to get a file, or to put one. RC_OK only means that the request is queued. Names have
 * at most 128 characters; `mode` is 0 or 1. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dsget_req(uint16_t handle, const char* name1, const char* name2,
                                              uint16_t mode);
KALEP_EXPORT int16_t KALEP_CALL cnc_dsput_req(uint16_t handle, const char* name1, const char* name2);

/* The same for several files, and for lists. What a block of 128 bytes or a name of at most 33 characters has
 * to say is up to the server, as is whether cnc_dslistdel_req deletes a list or the files in it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dsmget_req(uint16_t handle, const char* block);
KALEP_EXPORT int16_t KALEP_CALL cnc_dsmput_req(uint16_t handle, const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_dslistget_req(uint16_t handle, const char* block);
KALEP_EXPORT int16_t KALEP_CALL cnc_dslistput_req(uint16_t handle, const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_dslistdel_req(uint16_t handle, const char* name);

/* cnc_dsftpstat tells by its result how the transfers go. What it means, even RC_OK, is up to the server,
 * but RC_REJECTED stands for RC_BUSY, too. cnc_dsftpcancel cancels them, maybe also those of others. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dsftpstat(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_dsftpcancel(uint16_t handle);

/* ---- Streams ------------------------------------------------------------------------------------------ */

/* Today's controllers have no streams: the first two answer RC_NO_OPTION or RC_UNKNOWN. A handle reads or
 * writes one file at a time: RC_BUSY while another is open. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dsrdopen(uint16_t handle, const char* path);
KALEP_EXPORT int16_t KALEP_CALL cnc_dswropen(uint16_t handle, uint32_t value, const char* path);

/* `size` is the bytes wanted or offered, then those that were moved. RC_NOT_READY: none yet, try again.
 * RC_END_OF_DATA: everything has been read. RC_NOT_AVAILABLE: no such file is open. */
KALEP_EXPORT int16_t KALEP_CALL cnc_dsread(uint16_t handle, int32_t* size, void* buffer);
KALEP_EXPORT int16_t KALEP_CALL cnc_dswrite(uint16_t handle, int32_t* size, const void* buffer);

KALEP_EXPORT int16_t KALEP_CALL cnc_dsrdclose(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_dswrclose(uint16_t handle);

#endif
