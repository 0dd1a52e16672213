/*
 * The programs of the PMC: moved to and from devices, edited, checked and watched while they run.
 *
 * The head of pmc.h holds here, too. Unless told otherwise, functions use the addressed path and program.
 *
 * Objects are those of pmc_permissions.h, and 0 only where this is said. Except for transfers and traces,
 * one of another path or program is RC_PMC_CODE_19. One that was wanted with 3 or 4, and that somebody has
 * changed, is RC_REJECTED or RC_PMC_CODE_19 until pmc_retrieve_permission is RC_OK.
 */
#ifndef KALEP_PMC_PROGRAMS_H
#define KALEP_PMC_PROGRAMS_H

#include <kalep/types.h>

/* ---- Transfers ---------------------------------------------------------------------------------------- */

/* Copy data between the PMC and its devices: a write saves the PMC's data there, a read loads them into
 * the PMC. Nothing goes to your program. RC_OK only means that it has begun: pmc_get_transfer_status tells
 * how it ends. `answer` may be NULL.
 *
 * A transfer works on the addressed path, or on that of `object`, unless this is 0. Only the PMC knows
 * which programs of the path it takes, maybe not the addressed one, and what the object must be for. Keep
 * the object until the transfer has ended. Freeing the handle may not end it: pmc_abort_transfer does.
 *
 * Counts and statuses of files come at once, but the PMC may have to read the directory before. A file's
 * `number` counts from 1. A deletion may change the numbers of others: delete several from the last on. */
typedef struct {
    uint8_t data[32];
} PmcFileStatus;

typedef struct {
    uint8_t data[8];
} PmcCommParameter;

/* The memory card. */
KALEP_EXPORT int16_t KALEP_CALL pmc_mcard_write_seq_program(uint16_t handle, uint32_t value, const char* name,
                                                            uint32_t object, uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_mcard_write_pmc_parameter(uint16_t handle, uint32_t value,
                                                              const char* name, uint32_t object,
                                                              uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_mcard_write_trace_result(uint16_t handle, const char* name,
                                                             uint32_t value, uint32_t object,
                                                             uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_mcard_write_pmc_message(uint16_t handle, uint32_t value, const char* name,
                                                            uint32_t object, uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_mcard_read_file(uint16_t handle, const char* name, uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_mcard_compare_file(uint16_t handle, const char* name, uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_mcard_delete_file(uint16_t handle, const char* name, uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_mcard_format(uint16_t handle, uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_mcard_read_directory(uint16_t handle, uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_mcard_read_file_status(uint16_t handle, int32_t number,
                                                           PmcFileStatus* status);
KALEP_EXPORT int16_t KALEP_CALL pmc_mcard_read_file_count(uint16_t handle, uint32_t* count);

/* The flash ROM. */
KALEP_EXPORT int16_t KALEP_CALL pmc_flashrom_write_seq_program(uint16_t handle, uint32_t value,
                                                               uint32_t object, uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_flashrom_read_seq_program(uint16_t handle, uint32_t value,
                                                              uint32_t object, uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_flashrom_compare_seq_program(uint16_t handle, uint32_t value,
                                                                 uint32_t object, uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_flashrom_write_message(uint16_t handle, uint32_t value, uint32_t object,
                                                           uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_flashrom_read_message(uint16_t handle, uint32_t value, uint32_t object,
                                                          uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_flashrom_compare_message(uint16_t handle, uint32_t value, uint32_t object,
                                                             uint32_t* answer);

/* The floppy cassette. */
KALEP_EXPORT int16_t KALEP_CALL pmc_disqb_write_seq_program(uint16_t handle, uint32_t value, const char* name,
                                                            uint32_t object, uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_disqb_write_pmc_parameter(uint16_t handle, uint32_t value,
                                                              const char* name, uint32_t object,
                                                              uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_disqb_read_file_by_number(uint16_t handle, int32_t number,
                                                              uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_disqb_read_file_by_name(uint16_t handle, const char* name,
                                                            uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_disqb_compare_file_by_number(uint16_t handle, int32_t number,
                                                                 uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_disqb_compare_file_by_name(uint16_t handle, const char* name,
                                                               uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_disqb_delete_file_by_number(uint16_t handle, int32_t number,
                                                                uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_disqb_delete_file_by_name(uint16_t handle, const char* name,
                                                              uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_disqb_delete_all_files(uint16_t handle, uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_disqb_read_directory(uint16_t handle, uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_disqb_read_file_status(uint16_t handle, int32_t number,
                                                           PmcFileStatus* status);
KALEP_EXPORT int16_t KALEP_CALL pmc_disqb_read_file_count(uint16_t handle, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL pmc_disqb_set_comm_parameter(uint16_t handle,
                                                             const PmcCommParameter* parameter);
KALEP_EXPORT int16_t KALEP_CALL pmc_disqb_get_comm_parameter(uint16_t handle, PmcCommParameter* parameter);
KALEP_EXPORT int16_t KALEP_CALL pmc_disqb_init_comm_parameter(uint16_t handle);

/* The serial port. */
KALEP_EXPORT int16_t KALEP_CALL pmc_rs232c_write_seq_program(uint16_t handle, uint32_t value, uint32_t object,
                                                             uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_rs232c_write_pmc_parameter(uint16_t handle, uint32_t value,
                                                               uint32_t object, uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_rs232c_read(uint16_t handle, uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_rs232c_compare(uint16_t handle, uint32_t* answer);
KALEP_EXPORT int16_t KALEP_CALL pmc_rs232c_set_comm_parameter(uint16_t handle,
                                                              const PmcCommParameter* parameter);
KALEP_EXPORT int16_t KALEP_CALL pmc_rs232c_get_comm_parameter(uint16_t handle, PmcCommParameter* parameter);
KALEP_EXPORT int16_t KALEP_CALL pmc_rs232c_init_comm_parameter(uint16_t handle);

/* Any transfer, as its words tell. */
typedef struct {
    uint32_t words[3];
    uint32_t target; /* used when words[0] is 2 or words[1] is 1; else the path is sent instead */
    uint32_t word4, word5;
    uint32_t has_name; /* 1: the name is sent */
    const char* name;  /* at most 451 characters */
    uint32_t object;   /* or 0 */
} PmcTransferRequest;

KALEP_EXPORT int16_t KALEP_CALL pmc_start_transfer(uint16_t handle, uint32_t* answer,
                                                   const PmcTransferRequest* request);

typedef struct {
    uint8_t data[48];
} PmcTransferStatus;

typedef struct {
    uint8_t data[20];
} PmcTraceOutputStatus;

/* Address the path of the transfer first; pmc_resume_transfer takes that of `object`, as a start does. Only
 * the PMC knows whether `value` is the `answer` of a start, and whether "all" includes those of others. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_transfer_status(uint16_t handle, uint32_t value,
                                                        PmcTransferStatus* status);
KALEP_EXPORT int16_t KALEP_CALL pmc_abort_transfer(uint16_t handle, uint32_t value);
KALEP_EXPORT int16_t KALEP_CALL pmc_abort_all_transfer(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL pmc_resume_transfer(uint16_t handle, uint32_t value1, uint32_t value2,
                                                    uint32_t object);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_auto_trace_output_status(uint16_t handle,
                                                                 PmcTraceOutputStatus* status);
KALEP_EXPORT int16_t KALEP_CALL pmc_abort_auto_trace_output(uint16_t handle);
/* `answer` gets a word of the PMC, not the name. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_default_filename(uint16_t handle, uint32_t value1, uint32_t value2,
                                                         uint32_t value3, uint32_t* answer);

/* Lists of files; `value` selects one. A list has ended when `more` comes back as 0. If only `count` is 0,
 * try again for some seconds, but not for ever. */
typedef struct {
    uint32_t word;
    uint8_t bytes[4];
    uint16_t word2, word3;
    char text[32]; /* a full one has no terminator */
} PmcFileInfo;

typedef struct {
    uint32_t first; /* the first file wanted, from 0 or 1 on as the PMC counts; to go on, add `count` */
    uint32_t count; /* the room for files, at least 1, then those that were read: set it for each call */
    uint8_t more;   /* 0 at first, then as it came */
    PmcFileInfo* files;
} PmcFileInfoList;

KALEP_EXPORT int16_t KALEP_CALL pmc_get_file_info_count(uint16_t handle, uint32_t value, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_file_info_list(uint16_t handle, uint32_t value,
                                                        PmcFileInfoList* list);

/* ---- Editing ------------------------------------------------------------------------------------------ */

/* The bytes of a program. `object` is one for PMC_SEQUENCE_PROGRAM, and to change them, it must be one to
 * write. pmc_read_seq_object_size takes 0, too. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_seq_object_size(uint16_t handle, uint32_t object, uint32_t* size);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_seq_program_object(uint16_t handle, uint32_t object, uint32_t offset,
                                                            uint32_t length, void* bytes);

/* Only the PMC knows what `flag` means, whether a write inserts or replaces bytes, and what a restore brings
 * back. A write that fails half way deletes what it has written. If that had replaced other bytes, they are
 * lost, and the program is shorter: look at it before you write again. */
KALEP_EXPORT int16_t KALEP_CALL pmc_insert_seq_program_space(uint16_t handle, uint32_t object,
                                                             uint32_t offset, uint32_t length);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_seq_program_object(uint16_t handle, uint32_t object,
                                                             uint32_t offset, uint32_t length,
                                                             const void* bytes, int8_t flag);
KALEP_EXPORT int16_t KALEP_CALL pmc_delete_seq_program_object(uint16_t handle, uint32_t object,
                                                              uint32_t offset, uint32_t length);
KALEP_EXPORT int16_t KALEP_CALL pmc_restore_seq_program_edit(uint16_t handle, uint32_t object);

/* The PMC's END process: start it after an edit, follow its status, and keep `object`, which must be wanted
 * with 5, 6 or 14, until it has ended. pmc_start_end_process2 starts it differently, even with option 0. */
typedef struct {
    uint8_t data[12];
} PmcEndProcessStatus;

KALEP_EXPORT int16_t KALEP_CALL pmc_start_end_process(uint16_t handle, uint32_t object);
KALEP_EXPORT int16_t KALEP_CALL pmc_start_end_process2(uint16_t handle, uint32_t object, uint32_t option);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_end_process_status(uint16_t handle, uint32_t object,
                                                            PmcEndProcessStatus* status);
KALEP_EXPORT int16_t KALEP_CALL pmc_abort_end_process(uint16_t handle, uint32_t object);
KALEP_EXPORT int16_t KALEP_CALL pmc_resume_end_process(uint16_t handle, uint32_t object);

/* ---- Cross references and checks ---------------------------------------------------------------------- */

/* Tasks of the PMC: start one, follow its status, read what it has found. All of this needs the same `task`,
 * an object wanted with 12. */

/* Where an address or an instruction is used in a program. `task` is for PMC_CROSS_REFERENCE, `program` an
 * object to read, for PMC_SEQUENCE_PROGRAM. A result without places is RC_OK and writes nothing. So set
 * `count` to 0 before, or all `bytes` where there is no `count`. Only the PMC knows whether the search was
 * over, and whether all places came. */
typedef struct {
    uint8_t data[8];
} PmcXrefStatus;

typedef struct {
    uint32_t word;
    uint32_t count;    /* of bytes that came in each list */
    uint8_t* bytes[3]; /* each has room for 156, or is NULL */
} PmcXrefAddressResult;

typedef struct {
    uint32_t word;
    uint32_t count;
    uint8_t* bytes[6]; /* each has room for 78, or is NULL */
} PmcXrefAddressResult2;

KALEP_EXPORT int16_t KALEP_CALL pmc_start_xref_address(uint16_t handle, uint32_t task, uint32_t program,
                                                       uint32_t value1, uint32_t value2);
KALEP_EXPORT int16_t KALEP_CALL pmc_start_xref_address2(uint16_t handle, uint32_t task, uint32_t program,
                                                        uint32_t value1, uint32_t value2, uint32_t value3);
KALEP_EXPORT int16_t KALEP_CALL pmc_start_xref_instruction(uint16_t handle, uint32_t task, uint32_t program,
                                                           uint32_t value1, uint32_t value2, uint32_t value3);
KALEP_EXPORT int16_t KALEP_CALL pmc_start_xref_instruction2(uint16_t handle, uint32_t task, uint32_t program,
                                                            uint32_t value1, uint32_t value2, uint32_t value3,
                                                            uint32_t value4);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_xref_status(uint16_t handle, uint32_t task, PmcXrefStatus* status);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_xref_address_result(uint16_t handle, uint32_t task,
                                                            PmcXrefAddressResult* result);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_xref_address_result2(uint16_t handle, uint32_t task,
                                                             PmcXrefAddressResult2* result);
/* Up to 464 bytes. How many came isn't told. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_xref_instruction_result(uint16_t handle, uint32_t task,
                                                                uint8_t* bytes);

/* Find coils that are written, or instructions that are used, more than once. Functions with a 2 start
 * another variant. `task` is for PMC_MULTIPLE_CHECK. The results are RC_NOT_READY while the PMC is still
 * looking: pause, and read again. When you have them, or give up, call pmc_abort_multiple_write_check.
 * `negate` 1 changes the sign of the value before it. */
KALEP_EXPORT int16_t KALEP_CALL pmc_start_multiple_coil_check(uint16_t handle, uint32_t task, uint32_t value1,
                                                              uint16_t value2, uint32_t value3,
                                                              int32_t value4, uint8_t negate);
KALEP_EXPORT int16_t KALEP_CALL pmc_start_multiple_coil_check2(uint16_t handle, uint32_t task,
                                                               uint32_t value1, uint16_t value2,
                                                               uint32_t value3, int32_t value4,
                                                               uint8_t negate, uint32_t reserved);
KALEP_EXPORT int16_t KALEP_CALL pmc_start_multiple_instruction_check(uint16_t handle, uint32_t task,
                                                                     uint16_t value1, uint16_t value2,
                                                                     uint16_t value3, uint32_t value4,
                                                                     int32_t value5, uint8_t negate);
KALEP_EXPORT int16_t KALEP_CALL pmc_start_multiple_instruction_check2(uint16_t handle, uint32_t task,
                                                                      uint16_t value1, uint16_t value2,
                                                                      uint16_t value3, uint32_t value4,
                                                                      int32_t value5, uint8_t negate,
                                                                      uint32_t reserved);

typedef struct {
    uint32_t words[4]; /* the third is two numbers of 16 bits, and so is the first of an instruction */
} PmcMultipleCheckItem;

/* `items` has room for all that the call asks for. If fewer come, these are all, and the rest becomes 0.
 * Else ask again, for more than `count` + `remaining`: each call begins with the first item. */
typedef struct {
    PmcMultipleCheckItem header;
    PmcMultipleCheckItem next; /* after the last one that was read */
    uint32_t count;            /* that were read */
    uint32_t remaining;        /* in the PMC */
    uint32_t word;
    PmcMultipleCheckItem* items;
} PmcMultipleCheckResult;

KALEP_EXPORT int16_t KALEP_CALL pmc_get_multiple_coil_result(uint16_t handle, uint32_t task, uint32_t count,
                                                             uint32_t value, PmcMultipleCheckResult* result);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_multiple_instruction_result(uint16_t handle, uint32_t task,
                                                                    uint32_t count, uint32_t value,
                                                                    PmcMultipleCheckResult* result);
KALEP_EXPORT int16_t KALEP_CALL pmc_abort_multiple_write_check(uint16_t handle, uint32_t task);

/* ---- Running ------------------------------------------------------------------------------------------ */

/* Start and stop the programs of the path, whichever of them the handle addresses. Status and scan times
 * are the path's, too. A stop may leave the machine's outputs on: don't take it for a safe state. */
KALEP_EXPORT int16_t KALEP_CALL pmc_run_seq_program(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL pmc_stop_seq_program(uint16_t handle);

/* What the program is and does. */
typedef struct {
    uint8_t data[40]; /* the first four are the PMC's model, a uint32_t */
} PmcProgramType;

typedef struct {
    uint8_t data[80];
} PmcProgramAndMemoryType;

typedef struct {
    uint8_t data[22];
} PmcProgramConfig;

typedef struct {
    uint8_t data[32];
} PmcProgramSize;

KALEP_EXPORT int16_t KALEP_CALL pmc_read_seq_program_status(uint16_t handle, uint8_t* status);
KALEP_EXPORT int16_t KALEP_CALL pmc_is_seq_program_available(uint16_t handle, uint8_t* available);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_seq_program_type(uint16_t handle, PmcProgramType* type);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_seq_program_and_memory_type(uint16_t handle,
                                                                     PmcProgramAndMemoryType* type);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_seq_program_config(uint16_t handle, PmcProgramConfig* config);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_seq_program_size(uint16_t handle, PmcProgramSize* size);

/* How long a scan takes. */
typedef struct {
    uint8_t data[6];
} PmcScanTime;

typedef struct {
    uint8_t data[8];
} PmcPerformance;

KALEP_EXPORT int16_t KALEP_CALL pmc_read_scan_time(uint16_t handle, PmcScanTime* time);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_detail_scan_time(uint16_t handle, uint32_t value, PmcScanTime* time);
KALEP_EXPORT int16_t KALEP_CALL pmc_reset_scan_time(uint16_t handle);
/* The addressed path makes no difference. `count` is the items wanted, then those that were read. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_performance_information(uint16_t handle, PmcPerformance* items,
                                                                 uint32_t* count);

/* The subprograms of a program, which the PMC lists as a task. The objects are for PMC_SUBPROGRAM_LIST, with
 * 12, PMC_SEQUENCE_PROGRAM and PMC_SYMBOLS. When a start is refused for one of them, the first detail of
 * pmc_getdtailerr tells which: 1, 2 or 3. */
KALEP_EXPORT int16_t KALEP_CALL pmc_start_list_subprogram(uint16_t handle, uint32_t task, uint32_t value,
                                                          uint32_t program, uint32_t symbols);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_splist_status(uint16_t handle, uint32_t task, uint32_t* status);
/* `count` of them, from `start` on. RC_SYSTEM when the list has fewer, but also while the PMC is busy. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_subprogram_list(uint16_t handle, uint32_t task, uint32_t start,
                                                        int32_t count, uint16_t* subprograms);

/* ---- Traces ------------------------------------------------------------------------------------------- */

/* The PMC records signals. Functions with an `object` work on its path, not on the addressed one. They
 * take path 0 if `object` is 0, is for all paths, or isn't the handle's. The PMC knows which objects it
 * takes. */
typedef struct {
    uint8_t data[304];
} PmcTraceParameter;

typedef struct {
    uint8_t data[60];
} PmcTraceStatus;

KALEP_EXPORT int16_t KALEP_CALL pmc_get_trace_specification(uint16_t handle, uint32_t* value1,
                                                            uint32_t* value2, uint32_t* value3);
KALEP_EXPORT int16_t KALEP_CALL pmc_is_trace_function_active(uint16_t handle, uint8_t* active);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_maximum_trace_frames(uint16_t handle,
                                                             const PmcTraceParameter* parameter,
                                                             uint32_t* frames);
KALEP_EXPORT int16_t KALEP_CALL pmc_start_trace_function(uint16_t handle, uint32_t object,
                                                         const PmcTraceParameter* parameter);
KALEP_EXPORT int16_t KALEP_CALL pmc_abort_trace_function(uint16_t handle, uint32_t object);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_trace_status(uint16_t handle, uint32_t object,
                                                     PmcTraceStatus* status);

/* What was recorded. `result` gets a byte, `frames` all that the two values select: up to 118320 bytes. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_result_trace_parameter(uint16_t handle, uint32_t object,
                                                               PmcTraceParameter* parameter);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_trace_result(uint16_t handle, uint32_t object, uint8_t* result,
                                                     uint32_t value1, uint32_t value2, uint32_t* answer1,
                                                     uint32_t* answer2, void* frames);

/* The parameter that the addressed path keeps in its nonvolatile memory. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_trace_parameter(uint16_t handle, PmcTraceParameter* parameter);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_trace_parameter(uint16_t handle,
                                                          const PmcTraceParameter* parameter);

/* ---- Diagrams ----------------------------------------------------------------------------------------- */

/* Sequential function charts of the path: how long their steps are active. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_sfc_diagram_memory(uint16_t handle, uint32_t* value1,
                                                           uint32_t* value2);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_max_sfc_monitor_time_count(uint16_t handle, uint32_t* count);

/* `times` has two values. What is set as number n is reset, deleted and read as n - 1. */
KALEP_EXPORT int16_t KALEP_CALL pmc_set_sfc_monitor_time(uint16_t handle, uint32_t number,
                                                         const uint32_t* times);
KALEP_EXPORT int16_t KALEP_CALL pmc_reset_sfc_monitor_time(uint16_t handle, uint32_t number);
KALEP_EXPORT int16_t KALEP_CALL pmc_delete_sfc_monitor_time(uint16_t handle, uint32_t number);

typedef struct {
    uint16_t step; /* of which the status is wanted */
    uint8_t byte1, byte2;
    uint32_t word;
} SfcStepStatus;

typedef struct {
    uint16_t step;
    uint8_t byte1, byte2;
    uint32_t word1, word2;
} SfcMonitorTime;

/* `count` is the records wanted, then those that were read: at most 236 steps, or 39 times. Set it for each
 * call: after a failure it is 0, and 0 reads nothing. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_sfc_monitor_status(uint16_t handle, SfcStepStatus* steps,
                                                           uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_sfc_monitor_time_information(uint16_t handle, uint32_t first,
                                                                     SfcMonitorTime* times, uint32_t* count);
/* Fills `size` bytes with the steps that were active, then with zeros. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_sfc_active_step_trace(uint16_t handle, int32_t size, uint8_t* trace);

#endif
