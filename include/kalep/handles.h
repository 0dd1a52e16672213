/*
 * Handles: the way to a controller.
 *
 *     uint16_t handle;
 *     if (cnc_allclibhndl2(0, &handle) == RC_OK) {
 *         ...
 *         cnc_freelibhndl(handle);
 *     }
 *
 * A handle belongs to the thread that allocated it: in others, calls answer RC_BAD_HANDLE. It is freed when
 * its thread ends.
 *
 * When the simulator ends, calls answer RC_SIMULATOR_GONE until the handle is freed, even if the simulator is
 * back. A new handle begins with path 1, and without the options that the old one was given.
 *
 * Free handles, and close sessions (eth.h), before the program ends. In the destructors of its DLLs it can be
 * too late: calls answer RC_BAD_HANDLE, and nothing ends what they have begun, such as a transfer.
 */
#ifndef KALEP_HANDLES_H
#define KALEP_HANDLES_H

#include <kalep/types.h>

/* ---- Allocation --------------------------------------------------------------------------------------- */

/* Opens a handle for a node, 0 to 127: one simulated controller. The variable is written on RC_OK only.
 *
 *   RC_NO_SHARED_MEMORY  no simulator runs for the node
 *   RC_SIMULATOR_GONE    the simulator has ended, or is just starting or ending: try again. Or the process
 *                        has handles of another node: free them first, as it can use only one at a time
 *   RC_BUSY              others have been in the way for some seconds: try again
 *   RC_BAD_HANDLE        the process has 1024 handles already
 *
 * The first handle asks the controller what it has. If the controller hangs then, this call and all others of
 * the process wait, without a limit. What a busy controller didn't tell counts as missing, mostly with
 * RC_NO_OPTION, until you open another handle: this asks again, for all of them.
 *
 * Parameters can change what the controller has. The process learns this only when it frees all its handles
 * and opens a new one. */
KALEP_EXPORT int16_t KALEP_CALL cnc_allclibhndl2(int32_t node, uint16_t* handle);

/* The same for node 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_allclibhndl(uint16_t* handle);

/* Frees the handle, also when its simulator has ended. Its transfers end, which can take seconds; those of
 * devices.h only with the process's last handle. DNC operation goes on, and stopped histories stay so. */
KALEP_EXPORT int16_t KALEP_CALL cnc_freelibhndl(uint16_t handle);

/* ---- Path --------------------------------------------------------------------------------------------- */

/* The handle's path, from 1 on, and how many paths there are. Most functions speak of the handle's path. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getpath(uint16_t handle, uint16_t* path, uint16_t* path_count);

/* Chooses another path; 0 means path 1. RC_PATH when there is none of that number, and RC_BUSY while the
 * handle feeds its path in DNC operation (programs.h). */
KALEP_EXPORT int16_t KALEP_CALL cnc_setpath(uint16_t handle, int16_t path);

/* ---- Detail errors ------------------------------------------------------------------------------------ */

/* Why a call was refused, in codes of its function. Not every refusal has a reason, and then the last one
 * stays: set it to {0, 0} with cnc_setdtailerr before the call. The PMC has its own (pmc_getdtailerr). */
typedef struct {
    uint16_t error;  /* the detail error, or first detail word: 5 for "detail 5", 0xFFFF for "detail -1" */
    uint16_t detail; /* the second detail word: mostly which item was wrong */
} DetailErrorRecord;

/* The first two do the same. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getdtailerr(uint16_t handle, DetailErrorRecord* detail);
KALEP_EXPORT int16_t KALEP_CALL cnc_getdtailerr2(uint16_t handle, DetailErrorRecord* detail);
KALEP_EXPORT int16_t KALEP_CALL cnc_setdtailerr(uint16_t handle, const DetailErrorRecord* detail);

/* ---- Macro types -------------------------------------------------------------------------------------- */

/* How the handle exchanges custom macro variables (mactype) and P-code macro variables (pmactype): 0 as
 * value / 10^decimals, else as value / 2^decimals (macros.h). New handles have 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getmactype(uint16_t handle, uint16_t* type);
KALEP_EXPORT int16_t KALEP_CALL cnc_setmactype(uint16_t handle, uint16_t type);
KALEP_EXPORT int16_t KALEP_CALL cnc_getpmactype(uint16_t handle, uint16_t* type);
KALEP_EXPORT int16_t KALEP_CALL cnc_setpmactype(uint16_t handle, uint16_t type);

/* ---- How long calls wait ------------------------------------------------------------------------------ */

/* A call waits for the controller's answer as long as the simulator lives, and before that for other programs
 * that are in its way, for instance with an open transfer (programs.h).
 *
 * RC_BUSY: others are still in the way, or the controller is busy. The request was not carried out: pause,
 * and try again. What this thread has open itself, such as a transfer, stays in the way until you end it.
 *
 * Long lists are written in several requests: when one fails, the controller may have taken a part, even if a
 * count says 0.
 *
 * This limits each request to 5 seconds:
 *
 *     uint32_t seconds = 5, on = 1;
 *     cnc_setlibopt(handle, LIBOPT_REQUEST_TIMEOUT, &seconds, sizeof seconds);
 *     cnc_setlibopt(handle, LIBOPT_REQUEST_TIMING, &on, sizeof on);
 *
 * When one takes longer, the call answers RC_TIMEOUT, within 2 more seconds. The controller may have carried
 * it out all the same: look before you repeat it. Don't leave the seconds at 0: they stand for some 10, after
 * which the answer is RC_BUSY and may mean the same. cnc_pdf_copy and cnc_copyprog have no limit.
 *
 * No limit ends RC_NOT_READY, which can stay for ever when the controller hangs: count your own tries.
 *
 * Many reads, such as cnc_statinfo, cnc_alarm2 and cnc_absolute, don't ask the controller. They don't wait
 * for other programs, but answer RC_OK with old values when it hangs. To notice that, call one that asks,
 * such as cnc_rdtimer (status.h), with this limit: it answers RC_TIMEOUT, then RC_BUSY. Any other result from
 * 0 on shows that the controller lives, also when it refuses the timer. Of several threads or programs, maybe
 * only one gets the RC_TIMEOUT: RC_BUSY that lasts for some seconds means the same, or that another program
 * is in the way, as with cnc_start_grppos. So go on with the reads that don't ask, and tell that they may be
 * old. The clock of cnc_gettimer may stand still, too. */

/* ---- Library options ---------------------------------------------------------------------------------- */

/* Options of a handle change what its calls do. 1 switches them on, where nothing else is said. At first 1,
 * 4, 59 and 63 are 1 and all others 0; then the user's settings are applied (README.md). Some have names,
 * below and in the headers that need them. Others are:
 *
 *      5   positions as the controller keeps them, neither halved nor doubled
 *      6   the language of texts whose letters share their codes: 8 Cyrillic, 16 Turkish, 32 Chinese,
 *          64 Central European, 128 Nordic
 *     10   names of programs with leading zeros (program_folders.h)
 *     11   cnc_getfigure: all decimal places of the controller, also where positions come with one less;
 *          it can also make values of cnc_get_safetysts ten times smaller
 *     12   cnc_wrintchk: values with the decimal places of machine positions
 *     13   cnc_workzero: leaves the parameters of the work zeros alone
 *     14   cnc_cexesramsize: another size that the controller keeps
 *     15   cnc_statinfo: the edit state 45 instead of 39
 *     24   `flag` and `disp` in axis_data.h also hide axes that the controller marks
 *     31   cnc_pdf_cond: one way (1) or the other (2), whatever the controller prefers
 *     33   cnc_pdf_rdactpt: an empty path instead of RC_REJECTED when there is no program
 *     35   cnc_statinfo: the codes of all pending alarms in turn, each for a second, but 1 alone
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
 * With LIBOPT_WIDE_TEXT, texts in code pages (kalep.h) tell which: they begin in 932, and a byte from 1 to 8
 * in them changes to 932, 54936, 950, 949, 1250, 1251, 1252 or 1254, in this order.
 *
 * What the rest changes, also names without a comment, is up to the controller. */
enum {
    LIBOPT_AXIS_LIMIT_8 = 0,      /* at most 8 axes and 4 spindles; some records are smaller */
    LIBOPT_PARAM_COMMON = 2,      /* parameters of the node, not of a path */
    LIBOPT_PARAM_ALT_FIELD = 20,  /* read the second set of values of parameters that have two */
    LIBOPT_PATHCOUNT_HIDDEN = 23, /* cnc_getpath leaves hidden paths out */
    LIBOPT_PROG_CHECK_CMNT = 28,
    LIBOPT_ALT_AXIS_MODE = 29, /* the alternative numbering of axes (axes.h) */
    LIBOPT_HIDE_PATHS = 30,    /* hidden paths don't exist, but cnc_getpath counts them. Sets 29, too */
    LIBOPT_REQUEST_NOFLAG10 = 32,
    LIBOPT_PROG_LEDT_SPUP = 36,   /* edit programs by quicker requests, where the controller has them */
    LIBOPT_ASYNC_SEARCHWORD = 38, /* long searches of cnc_searchword go on after the call */
    LIBOPT_MA_OPT = 39,           /* sets options 28, 36, 38, 39 and 44, but not to 0 */
    LIBOPT_ENABLE_KALEP_DMA = 40, /* not available */
    LIBOPT_SEARCHWORD_PNTR = 44,
    LIBOPT_PROG_UPLD_PROT = 45,
    LIBOPT_NO_MEMCARD = 50,      /* do not ask whether a program on the memory card is in use */
    LIBOPT_REQUEST_TIMING = 51,  /* limits how long calls wait, */
    LIBOPT_REQUEST_TIMEOUT = 53, /* to so many seconds: see above */
    LIBOPT_NO_GAP_SKIP = 60,     /* also parameters whose numbers a controller series leaves out */
    LIBOPT_QUEUE_FLAG_BIT2 = 62,
    LIBOPT_ALARM_HISTORY_LIVE = 65, /* read alarms without stopping their history, where the machine allows */
    LIBOPT_HISTORY_REQUEST_FLAG = 66,
    LIBOPT_WIDE_TEXT = 69 /* texts tell their code pages; functions that give UTF-16 set this to 0 */
};

/* Read and set an option. `size` is 4. RC_ATTRIBUTE for a number that is no option, RC_NO_OPTION where the
 * controller lacks what it needs. */
KALEP_EXPORT int16_t KALEP_CALL cnc_getlibopt(uint16_t handle, int32_t option, uint32_t* value,
                                              uint32_t* size);
KALEP_EXPORT int16_t KALEP_CALL cnc_setlibopt(uint16_t handle, int32_t option, const uint32_t* value,
                                              uint32_t size);

#endif
