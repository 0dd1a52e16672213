/*
 * Handles: the way to a controller.
 *
 *     uint16_t handle;
 *     if (cnc_allclibhndl2(0, &handle) == RC_OK) {
 *         ...
 *         cnc_freelibhndl(handle);
 *     }
 *
 * A handle belongs to the thread that allocated it, and is freed when that ends; other threads are answered
 * RC_BAD_HANDLE. Once a call has answered RC_SIMULATOR_GONE, it answers nothing else until it is freed. The
 * next one begins anew, with path 1 and without the options that this one was given.
 *
 * Free handles before the program ends, and close sessions (eth.h). Destructors of its DLLs come too late for
 * sessions, and may do so for handles, when Windows has stopped another thread within a call. They are
 * answered RC_BAD_HANDLE then, and what was begun stays as after a kill.
 */
#ifndef KALEP_HANDLES_H
#define KALEP_HANDLES_H

#include <kalep/types.h>

/* ---- Allocation --------------------------------------------------------------------------------------- */

/* Opens a handle for a node, 0 to 127. The variable is written only on RC_OK. RC_NO_SHARED_MEMORY: no
 * simulator runs for the node. RC_SIMULATOR_GONE: the same, while other handles remain from the last one; or
 * the process has handles of another node, as it can use only one at a time. RC_BAD_HANDLE: the process has
 * 1024 handles already. RC_BUSY: for some seconds, others have kept what is needed to ask the controller; try
 * again.
 *
 * The first handle of a node learns what the controller has. What it is too busy to tell counts as missing,
 * mostly RC_NO_OPTION, for all handles of the process until another one is opened and learns it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_allclibhndl2(int32_t node, uint16_t* handle);

/* The same for node 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_allclibhndl(uint16_t* handle);

/* Frees the handle, whatever state its node is in. What the handle began is ended, for which it waits some
 * seconds at most. */
KALEP_EXPORT int16_t KALEP_CALL cnc_freelibhndl(uint16_t handle);

/* ---- Path --------------------------------------------------------------------------------------------- */

/* The path that the handle addresses, from 1, and how many the controller has. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getpath(uint16_t handle, uint16_t* path, uint16_t* path_count);

/* Addresses another path; 0 means path 1. RC_PATH when there is none of that number, and RC_BUSY while the
 * handle feeds its path in DNC operation (programs.h). */
KALEP_EXPORT int16_t KALEP_CALL cnc_setpath(uint16_t handle, int16_t path);

/* ---- Detail errors ------------------------------------------------------------------------------------ */

/* Why the last refused call was refused. A call that succeeds may leave the old reason. */
typedef struct {
    uint16_t error;  /* "the detail" or "the first detail word": what was wrong, in codes of the function */
    uint16_t detail; /* "the second detail word": mostly the number or index of the faulty item */
} DetailErrorRecord;

/* The first two do the same. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getdtailerr(uint16_t handle, DetailErrorRecord* detail);
KALEP_EXPORT int16_t KALEP_CALL cnc_getdtailerr2(uint16_t handle, DetailErrorRecord* detail);
KALEP_EXPORT int16_t KALEP_CALL cnc_setdtailerr(uint16_t handle, const DetailErrorRecord* detail);

/* ---- Macro types -------------------------------------------------------------------------------------- */

/* How custom macro variables and P-code macro variables are exchanged: 0 with decimal places, else with
 * binary ones (macros.h). */
KALEP_EXPORT int16_t KALEP_CALL cnc_getmactype(uint16_t handle, uint16_t* type);
KALEP_EXPORT int16_t KALEP_CALL cnc_setmactype(uint16_t handle, uint16_t type);
KALEP_EXPORT int16_t KALEP_CALL cnc_getpmactype(uint16_t handle, uint16_t* type);
KALEP_EXPORT int16_t KALEP_CALL cnc_setpmactype(uint16_t handle, uint16_t type);

/* ---- Library options ---------------------------------------------------------------------------------- */

/* A call waits for the controller's answer as long as the simulator lives, and first for other programs that
 * are in its way, for instance with an open transfer (programs.h). RC_BUSY: they still are, or the controller
 * itself is busy, and the request was not carried out. Pause, and try again. Long lists take several
 * requests: when you write one and that fails, the controller may have taken a part, even if a count says 0.
 *
 * With LIBOPT_REQUEST_TIMING 1, a call gives up when a request takes LIBOPT_REQUEST_TIMEOUT seconds, and may
 * need 2 more to withdraw it. RC_TIMEOUT: it may have been carried out all the same, so look before you
 * repeat it. Set the seconds, too: 0 stands for some 10, after which the answer is RC_BUSY, and may mean the
 * same. cnc_pdf_copy and cnc_copyprog never give up. */

/* Controllers may number the axes of a path in a second way, for instance with bit 0 of parameter 11561. With
 * LIBOPT_ALT_AXIS_MODE an axis is the one whose name cnc_rdaxisname shows at its place, in what calls take,
 * tell and do. Some actions can't reach an axis that belongs to another path in the standard numbering:
 * RC_ATTRIBUTE.
 *
 * These keep to the standard numbering in all that they take and tell; cnc_rdabsaxis and cnc_rdrelaxis lead
 * from one to the other:
 *
 *   cnc_rdaxisdata with class 7, cnc_rdaxisdata64
 *   cnc_rdparam64, cnc_wrparam64, and the sets of cnc_mcs_rdparam and cnc_s5s_rdparam
 *   fixture offsets, dynamic offsets and the input limits of offsets
 *   cnc_rdloopgain, cnc_rdsrvspeed, cnc_rdsrvtsa, cnc_rdsrvtcmd, cnc_rdsvmonitor, cnc_loadtorq
 *   cnc_rdpressure, cnc_rdsuofs_vect, cnc_rdnutatortofs_vect, cnc_rdlenofs, cnc_rdmirimage, cnc_rdscaling
 *   cnc_allowcnd, cnc_rdptaxitablestatus, cnc_get_safetysts2, cnc_rdpalaxis, cnc_rstrt_setsuppress
 *   cnc_rdalmmsg2, cnc_rdalmmsg3 and the histories of alarms, which name the axis
 *   cnc_modal, cnc_rdcommand and their likes: the axes of a block
 *   waves and samplings */

/* 1 switches an option on, where nothing else is said. At first 1, 4, 59 and 63 are 1 and all others 0; then
 * the user's settings are applied (README.md). RC_ATTRIBUTE for a number that is no option. Some have names,
 * below and in the headers that need them. Others are:
 *
 *      5   positions as the controller keeps them, neither halved nor doubled
 *      6   the language of texts whose letters share their codes: 8 Cyrillic, 16 Turkish, 32 Chinese,
 *          64 Central European, 128 Nordic
 *     10   names of programs with leading zeros (program_folders.h)
 *     11   cnc_getfigure: all decimal places of the controller, also where positions come with one less
 *     12   cnc_wrintchk: values with the decimal places of machine positions
 *     13   cnc_workzero: leaves the parameters of the work zeros alone
 *     14   cnc_cexesramsize: another size that the controller keeps
 *     15   cnc_statinfo: the edit state 45 instead of 39
 *     24   axes that the controller marks are not to be shown (`flag` and `disp` in axis_data.h)
 *     31   cnc_pdf_cond: one way (1) or the other (2), whatever the controller prefers
 *     33   cnc_pdf_rdactpt: an empty path instead of RC_REJECTED when there is no program
 *     35   cnc_statinfo: the codes of all pending alarms in turn, each for a second
 *     37   cnc_statinfo: the alarm 11 also for operator messages; 1, 2, 3 and 8 come first
 *     41   cnc_rddsfile: another request, for "DTSVR_HOST" only (data_server.h)
 *     46   other absolute positions that the controller keeps
 *     58   downloads to the memory card: the detail error tells from 100 on what is wrong with the card
 *     63   0: the controller is also asked for P-code macro variables that the path doesn't have
 *     68   absolute positions of all axes as they were at one moment
 *    256   cnc_rdexecprog: begins a block earlier, and marks the running one with ">" and others with " "
 *   1024   other machine positions, of axes that have them
 *   4096   cnc_rdaxisdata: the second names of axes
 *
 * All the rest, and names without a comment, at most go along with requests: what they change is up to the
 * controller. */
enum {
    LIBOPT_AXIS_LIMIT_8 = 0,      /* report at most 8 axes and 4 spindles */
    LIBOPT_PARAM_COMMON = 2,      /* parameters of the node, not of a path */
    LIBOPT_PARAM_ALT_FIELD = 20,  /* parameters that have two sets of values: the second one */
    LIBOPT_PATHCOUNT_HIDDEN = 23, /* cnc_getpath leaves hidden paths out */
    LIBOPT_PROG_CHECK_CMNT = 28,
    LIBOPT_ALT_AXIS_MODE = 29, /* the controller's alternative numbering of axes: see above */
    LIBOPT_HIDE_PATHS = 30,    /* hidden paths do not exist; LIBOPT_ALT_AXIS_MODE gets the same value */
    LIBOPT_REQUEST_NOFLAG10 = 32,
    LIBOPT_PROG_LEDT_SPUP = 36,   /* edit programs by quicker requests, where the controller has them */
    LIBOPT_ASYNC_SEARCHWORD = 38, /* long searches of cnc_searchword go on after the call */
    LIBOPT_MA_OPT = 39,           /* sets options 28, 36, 38, 39 and 44, but not to 0 */
    LIBOPT_ENABLE_KALEP_DMA = 40, /* not available */
    LIBOPT_SEARCHWORD_PNTR = 44,
    LIBOPT_PROG_UPLD_PROT = 45,
    LIBOPT_NO_MEMCARD = 50,      /* do not ask whether a program on the memory card is in use */
    LIBOPT_REQUEST_TIMING = 51,  /* see above */
    LIBOPT_REQUEST_TIMEOUT = 53, /* the same */
    LIBOPT_NO_GAP_SKIP = 60,     /* also parameters whose numbers a controller series leaves out */
    LIBOPT_QUEUE_FLAG_BIT2 = 62,
    LIBOPT_ALARM_HISTORY_LIVE = 65, /* read alarms without stopping their history, where the machine allows */
    LIBOPT_HISTORY_REQUEST_FLAG = 66,
    LIBOPT_WIDE_TEXT = 69 /* texts carry their code pages; functions with UTF-16 set it, and leave it at 0 */
};

/* `size` is the room at `value`, at least 4 bytes; it is set to 4. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getlibopt(uint16_t handle, int32_t option, uint32_t* value,
                                              uint32_t* size);
KALEP_EXPORT int16_t KALEP_CALL cnc_setlibopt(uint16_t handle, int32_t option, const uint32_t* value,
                                              uint32_t size);

#endif
