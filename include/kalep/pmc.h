/*
 * The PMC, the programmable machine controller inside the CNC: what there is, and what a handle addresses.
 * All that stands here at the head holds for the other pmc_ headers, too.
 *
 * A controller has up to six PMC paths, counted from 0. Each path runs one or more programs, which have
 * numbers of their own. A handle addresses one program of one path: at first, the first program of path 0.
 * pmc_select_pmc changes that, cnc_setpath doesn't. RC_NOT_AVAILABLE: there is no such path or program.
 * For a missing program, the functions of this header answer RC_NUMBER instead.
 *
 * Where a record has no fields, or an argument is only a value, the PMC alone knows what it means. Texts come
 * and go as the PMC has them: nothing converts them from or to the code page of the PC.
 *
 * RC_SYSTEM can mean that the PMC is still busy with an earlier call, such as one that timed out. Try again
 * for some seconds, but not for ever: there are other reasons, too. After a time-out the PMC may still
 * carry the command out: look before you repeat an insertion or a deletion. Long data are written in
 * pieces, and a failed call may have written some.
 */
#ifndef KALEP_PMC_H
#define KALEP_PMC_H

#include <kalep/types.h>

/* ---- Paths -------------------------------------------------------------------------------------------- */

/* How many paths there are. Besides its number, a path has a unit type: 1 to 8, and 9 for a safety PMC.
 * Screens show it in front of addresses: 2:R0.1, S:R0.1. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_number_of_pmc(uint16_t handle, uint32_t* count);

/* The unit type of a path; -1 asks for the addressed one. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_unit_type(uint16_t handle, int32_t path, uint32_t* type);

/* The unit types of all paths. `count` is the room, then the types written. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_pmc_unit_types(uint16_t handle, uint32_t* types, int32_t* count);

/* The path of a unit type. */
KALEP_EXPORT int16_t KALEP_CALL pmc_search_unit_type(uint16_t handle, uint32_t type, uint32_t* path);

/* Address a path, by its number or unit type: always its first program, even if another one there was
 * addressed. RC_UNKNOWN: it is a safety PMC without signals. For path -1, the result is 45. */
KALEP_EXPORT int16_t KALEP_CALL pmc_select_pmc(uint16_t handle, int32_t path);
KALEP_EXPORT int16_t KALEP_CALL pmc_select_pmc_unit(uint16_t handle, uint32_t type);

/* The addressed path and its unit type. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_current_pmc(uint16_t handle, uint32_t* path);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_current_pmc_unit(uint16_t handle, uint32_t* type);

/* ---- Programs ----------------------------------------------------------------------------------------- */

/* The programs of the addressed path: how many there are, their numbers (`count` is the room, then how many
 * found room), the number at a place, and the place of a number. Places count from 0. When others are
 * loaded, the process learns it only once it has freed all handles. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_number_of_ladder(uint16_t handle, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_divided_ladders(uint16_t handle, uint32_t* numbers, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_divided_ladder(uint16_t handle, int32_t place, uint32_t* number);
KALEP_EXPORT int16_t KALEP_CALL pmc_search_divided_ladder(uint16_t handle, uint32_t number, uint32_t* place);

/* Address another program of the path, by its place or its number. */
KALEP_EXPORT int16_t KALEP_CALL pmc_select_program_number(uint16_t handle, int32_t place);
KALEP_EXPORT int16_t KALEP_CALL pmc_select_divided_ladder(uint16_t handle, uint32_t number);

/* The addressed program: the first function tells its place, the second its number. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_current_program_number(uint16_t handle, uint32_t* place);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_current_divided_ladder(uint16_t handle, uint32_t* number);

/* From a path and a place there to the place among the programs of all paths, and back. */
KALEP_EXPORT int16_t KALEP_CALL pmc_local_program_number_to_global(uint16_t handle, int32_t path,
                                                                   int32_t place, uint32_t* global);
KALEP_EXPORT int16_t KALEP_CALL pmc_global_program_number_to_local(uint16_t handle, int32_t global,
                                                                   uint32_t* path, uint32_t* place);

/* ---- Versions and alarms ------------------------------------------------------------------------------ */

/* The version of the PMC's software, 12 bytes, and that of its instructions. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_pmc_software_version(uint16_t handle, uint8_t* version);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_instruction_set_version(uint16_t handle, uint32_t* version);

/* The alarm status of a path, as the PMC defines it, and the group of its common memory; path -1 is the
 * addressed one. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_alarm_status(uint16_t handle, int32_t path, uint32_t* status);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_common_memory_group(uint16_t handle, int32_t path, uint32_t* group);

/* Alarm messages of the addressed path, terminated, from number `start` on, counted from 1. `count` is the
 * room, then the messages read; `next` is the number of the next one, 0 or 65535 when there is none. */
KALEP_EXPORT int16_t KALEP_CALL pmc_rdalmmsg(uint16_t handle, int16_t start, uint16_t* count, uint16_t* next,
                                             char (*messages)[128]);

/* The numbers of the alarms, whatever path the handle addresses. `count` is the room: bring 118, as more
 * can't come. With less room, some can be missing, and `read` can be more than came. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_alarm_number(uint16_t handle, int32_t count, uint32_t* read,
                                                      uint32_t* numbers);

/* The alarms of the I/O chain, 192 bytes. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_iochain_alarm_info(uint16_t handle, uint8_t* info);

/* ---- The handle's state ------------------------------------------------------------------------------- */

/* The language of the handle's alarm messages: 0 to 14, at first 0. RC_NUMBER for another. */
KALEP_EXPORT int16_t KALEP_CALL pmc_set_language(uint16_t handle, uint32_t language);

/* Why the PMC refused the last call: two words. Read them at once, as the next pmc_ function clears them. */
KALEP_EXPORT int16_t KALEP_CALL pmc_getdtailerr(uint16_t handle, uint16_t* details);

/* ---- Without a handle --------------------------------------------------------------------------------- */

/* How many paths the PMC has, and their unit types, at most 6. It is the PMC that a handle of this process
 * opened last. Before the first handle there are no paths. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_number_of_pmc_path(uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_pmc_path_types(uint32_t* types);

/* Points to the library's table of fonts, which is empty: a single 0. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_font_information(const uint32_t** fonts);

/* ---- Work areas --------------------------------------------------------------------------------------- */
/*
 * What a handle needs to reach the PMC. The library calls these itself when handles are allocated and freed;
 * programs have no use for them. RC_SYSTEM: the record has no work area.
 */

/* The state behind a handle, known to the library only. */
#if defined(__cplusplus)
namespace kalep
{
struct HandleRecord;
}
using kalep::HandleRecord;
#else
struct HandleRecord;
#endif

/* Bytes that a node's PMC work area takes. */
KALEP_EXPORT int16_t KALEP_CALL pmc_node_work_area_size(uint32_t* size);

/* Bytes that a handle's PMC work area takes. */
KALEP_EXPORT int16_t KALEP_CALL pmc_handle_work_area_size(uint32_t* size);

/* Loads the PMC's configuration from the simulator of the record's node. RC_PATH when it has no PMC. */
KALEP_EXPORT int16_t KALEP_CALL pmc_initialize_node_work_area(struct HandleRecord* record);

/* Prepares the record's own work area: the first program of the first PMC path is selected. */
KALEP_EXPORT int16_t KALEP_CALL pmc_initialize_handle_work_area(struct HandleRecord* record);

/* Tells the PMC part that the handle is about to be closed. */
KALEP_EXPORT int16_t KALEP_CALL pmc_notify_handle_close(struct HandleRecord* record);

/* Forgets the node's configuration and unmaps the PMC's memory, for all handles of the process. */
KALEP_EXPORT int16_t KALEP_CALL pmc_release_node_work_area(struct HandleRecord* record);

/* Creates the PMC locks of the record's node, once per process. */
KALEP_EXPORT int16_t KALEP_CALL pmc_initialize_node_mutex(struct HandleRecord* record);

/* Does nothing and answers RC_OK, whatever the record: the PMC locks live as long as the process. */
KALEP_EXPORT int16_t KALEP_CALL pmc_delete_node_mutex(struct HandleRecord* record);

/* Releases every PMC lock that the record still holds. */
KALEP_EXPORT int16_t KALEP_CALL pmc_giveout_node_mutex(struct HandleRecord* record);

#endif
