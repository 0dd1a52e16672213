/*
 * Data that the PMC keeps: data tables, extra relays, settings, and its memories.
 *
 * Everything here works on the path that the handle addresses. The head of pmc.h holds here, too.
 */
#ifndef KALEP_PMC_DATA_H
#define KALEP_PMC_DATA_H

#include <kalep/types.h>

/* ---- Data tables -------------------------------------------------------------------------------------- */

/* The area D is divided into groups of values. These functions tell how, and change it at once. The values
 * themselves are read and written as ranges (pmc_signals.h). RC_UNKNOWN: the path can't have groups.
 *
 * RC_DATA: the PMC can't work with a group, and none is written. The first detail of pmc_getdtailerr is 2 for
 * its type, 3 for its end and 4 for its address, the second one is its number, counted as in the function.
 * Only some PMCs have floats and doubles: item 0x8000C of pmc_read_setting, with type 0, isn't 0 there. */
typedef struct {
    uint8_t parameter; /* the table parameter: 8 bits */
    uint8_t type;      /* 0 bytes, 1 words, 2 double words, 3 bits, 4 floats, 5 doubles */
    uint16_t size;     /* bytes of the whole group */
    uint16_t address;  /* number of its first byte in D */
    uint8_t reserved[2];
} PmcDataGroup;

/* The groups from `first` to `last`, which count from 1. `length` is sizeof(PmcDataGroups), or less for a
 * record that ends earlier. When there are fewer to read, `last` becomes the last one that is there.
 *
 * A write leaves all other groups as they are. To add some, write them right behind the last one. To have
 * fewer, set their number with pmc_wrcntlgrp, 1 at least. If you leave a gap, or set a higher number, you
 * also get groups that nobody has written: they are whatever stands there. */
typedef struct {
    int16_t first, reserved, last;
    PmcDataGroup groups[100]; /* groups[0] is number `first` */
} PmcDataGroups;

KALEP_EXPORT int16_t KALEP_CALL pmc_rdcntldata(uint16_t handle, int16_t first, int16_t last, uint16_t length,
                                               PmcDataGroups* groups);
KALEP_EXPORT int16_t KALEP_CALL pmc_wrcntldata(uint16_t handle, uint16_t length, const PmcDataGroups* groups);
KALEP_EXPORT int16_t KALEP_CALL pmc_rdcntlgrp(uint16_t handle, uint16_t* count);
KALEP_EXPORT int16_t KALEP_CALL pmc_wrcntlgrp(uint16_t handle, int16_t count);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_data_table_max_group_count(uint16_t handle, uint32_t* most);

/* The same through an object for PMC_DATA_TABLE (pmc_permissions.h); reads also take 0. The functions above
 * need none, and write even while somebody else has it. Here groups count from 0, at most 100 in a call, and
 * it is RC_NUMBER to read more than there are. With `insert` 1 the groups come before the one at `first`;
 * with 0 they replace what is there. When groups are deleted, those behind them take their numbers. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_data_table_group_count(uint16_t handle, uint32_t object,
                                                               uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL pmc_set_data_table_group_count(uint16_t handle, uint32_t object,
                                                               int32_t count);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_data_table_group_data(uint16_t handle, uint32_t object,
                                                               int32_t first, int32_t count,
                                                               PmcDataGroup* groups);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_data_table_group_data(uint16_t handle, uint32_t object,
                                                                uint32_t first, int32_t count,
                                                                const PmcDataGroup* groups, uint32_t insert);
KALEP_EXPORT int16_t KALEP_CALL pmc_delete_data_table_group_data(uint16_t handle, uint32_t object,
                                                                 int32_t first, int32_t count);
KALEP_EXPORT int16_t KALEP_CALL pmc_initialize_data_table_group(uint16_t handle, uint32_t object);

/* ---- Extra relays ------------------------------------------------------------------------------------- */

/* The same for the area E, with objects for PMC_EXTRA_RELAYS. */
KALEP_EXPORT int16_t KALEP_CALL pmc_rdcntlexrelay(uint16_t handle, int16_t first, int16_t last,
                                                  uint16_t length, PmcDataGroups* groups);
KALEP_EXPORT int16_t KALEP_CALL pmc_wrcntlexrelay(uint16_t handle, uint16_t length,
                                                  const PmcDataGroups* groups);
KALEP_EXPORT int16_t KALEP_CALL pmc_rdcntl_exrelay_grp(uint16_t handle, uint16_t* count);
KALEP_EXPORT int16_t KALEP_CALL pmc_wrcntl_exrelay_grp(uint16_t handle, int16_t count);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_extra_relay_max_group_count(uint16_t handle, uint32_t* most);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_extra_relay_group_count(uint16_t handle, uint32_t object,
                                                                uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL pmc_set_extra_relay_group_count(uint16_t handle, uint32_t object,
                                                                int32_t count);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_extra_relay_group_data(uint16_t handle, uint32_t object,
                                                                int32_t first, int32_t count,
                                                                PmcDataGroup* groups);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_extra_relay_group_data(uint16_t handle, uint32_t object,
                                                                 uint32_t first, int32_t count,
                                                                 const PmcDataGroup* groups, uint32_t insert);
KALEP_EXPORT int16_t KALEP_CALL pmc_delete_extra_relay_group_data(uint16_t handle, uint32_t object,
                                                                  int32_t first, int32_t count);
KALEP_EXPORT int16_t KALEP_CALL pmc_initialize_extra_relay_group(uint16_t handle, uint32_t object);

/* ---- Parameters as text ------------------------------------------------------------------------------- */

/* Read and write the parameters of the addressed path, a line for each. This reads them:
 *
 *     char text[4096];
 *     int32_t length = sizeof text;
 *     int16_t result;
 *     if (pmc_rdprmstart(handle) != RC_OK) return;
 *     while ((result = pmc_rdpmcparam(handle, &length, text)) == RC_OK) {
 *         fwrite(text, 1, length, file); // opened with "wb"
 *         length = sizeof text;
 *     }
 *     pmc_rdprmend(handle);
 *     if (result != RC_END_OF_DATA) ... // the text is not whole
 *
 * `length` is the room for text, then how much has come. A read brings whole lines: RC_LENGTH when not even
 * one has room, RC_END_OF_DATA behind the last one.
 *
 * A write, too, has its start and its end. Best give it all of the text in one call, else whole lines.
 * `length` becomes how much it has taken: less than given is a failure, even with RC_OK. The first two
 * lines must be those of a read. Others can be missing, so a text that was cut off is written with RC_OK:
 * check first that it ends with the closing "%". What follows this "%" is not written, and further calls
 * are RC_END_OF_DATA. Let only one program write at a time, or their texts mix, with RC_OK.
 *
 * RC_BUSY: the handle has an open text; either end closes it. RC_PATH: its path is another than at the start.
 * After any other failure, end the text and begin again, or lines may be missing.
 *
 * "N640018 P5" is the value at D18. Behind N, bytes are counted from these numbers. On a PMC that has
 * D20000, they are ten times as large: "N6400018 P5".
 *
 *     600000   T        630000   how D is divided        640000   D
 *     610000   C        635000   how E is divided        690000   E
 *     620000   K
 *
 * Values of K, of groups of bits, and of the parameters of groups have eight binary digits: "P00000101".
 *
 * From 630000 and 635000 on, each group has four lines, and is written with the last. A text without groups
 * ("N630000 P0") is refused while there are some: delete them before (pmc_delete_data_table_group_data, for E
 * pmc_delete_extra_relay_group_data).
 *
 * The text has all of T, C and K, but of D only what lies in groups: lines for other bytes change nothing. E
 * is in it only on the path of unit type 1 while K906.3 is 0, and only what lies in groups while K906.7 is 1.
 *
 * So a backup also needs the bytes of D and E (pmc_rdpmcrng), and the groups of E with their number
 * (pmc_rdcntlexrelay, pmc_rdcntl_exrelay_grp). Write these back last, and only if all of the text was
 * taken: pmc_wrpmcrng writes even while the PMC refuses the text.
 *
 * RC_DATA: a line was refused; those before it are written. The first detail of pmc_getdtailerr tells why,
 * the second one which line of the whole text it is, counted from 0. pmc_wrprmend tells both again. Reasons:
 *
 *     1           the text does not begin with "%\n", but perhaps with "%\r\n"
 *     2           the line has no end, or is too long
 *     3 to 8      the text is not for this PMC
 *     9 to 12     the number behind N
 *     13, 14      there is no such group or field
 *     15 to 17    the value behind P
 *     18 to 20    the PMC refuses the value (its area may be protected), the number of groups, the group
 *     21 to 26    a real number
 */
KALEP_EXPORT int16_t KALEP_CALL pmc_rdprmstart(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL pmc_rdpmcparam(uint16_t handle, int32_t* length, char* text);
KALEP_EXPORT int16_t KALEP_CALL pmc_rdprmend(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL pmc_wrprmstart(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL pmc_wrpmcparam(uint16_t handle, int32_t* length, const char* text);
KALEP_EXPORT int16_t KALEP_CALL pmc_wrprmend(uint16_t handle);

/* ---- Settings ----------------------------------------------------------------------------------------- */

/* A setting of the addressed program. `type` is its size: 0 or 1 for 1 byte, 2 for 2 bytes, 3 for 4. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_setting(uint16_t handle, uint32_t item, uint32_t type, void* value);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_setting(uint16_t handle, uint32_t item, uint32_t type,
                                                  const void* value);

typedef struct {
    uint8_t bytes[64];
} PmcSystemParameter;

/* `object` is for PMC_SYSTEM_PARAMETERS; 0 reads those of the addressed program. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_system_parameter(uint16_t handle, uint32_t object,
                                                          PmcSystemParameter* parameter);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_system_parameter(uint16_t handle, uint32_t object,
                                                           const PmcSystemParameter* parameter);

/* ---- Nonvolatile memory ------------------------------------------------------------------------------- */

/* It has blocks, each with a number. 512 is the one of pmc_read_snp_parameter (pmc_io.h), 513 that of
 * pmc_read_trace_parameter (pmc_programs.h). RC_DATA for a `mode` whose lower byte is 0. */
KALEP_EXPORT int16_t KALEP_CALL pmc_reserve_nonvolatile_memory(uint16_t handle, uint32_t block,
                                                               uint32_t value, uint32_t mode, uint32_t data);
KALEP_EXPORT int16_t KALEP_CALL pmc_initialize_nonvolatile_memory(uint16_t handle, uint32_t block);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_nonvolatile_memory_status(uint16_t handle, uint32_t block,
                                                                  uint32_t* value, uint8_t* state);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_nonvolatile_memory(uint16_t handle, uint32_t block, uint32_t length,
                                                            uint32_t offset, void* bytes);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_nonvolatile_memory(uint16_t handle, uint32_t block, uint32_t length,
                                                             uint32_t offset, const void* bytes);

/* ---- Keep memory -------------------------------------------------------------------------------------- */

/* Always RC_NO_OPTION: the simulator has none. */
KALEP_EXPORT int16_t KALEP_CALL pmc_kpmsiz(uint16_t handle, uint32_t* size);
KALEP_EXPORT int16_t KALEP_CALL pmc_rdkpm(uint16_t handle, uint32_t offset, void* bytes, uint16_t length);
KALEP_EXPORT int16_t KALEP_CALL pmc_wrkpm(uint16_t handle, uint32_t offset, const void* bytes,
                                          uint16_t length);
KALEP_EXPORT int16_t KALEP_CALL pmc_rdkpm2(uint16_t handle, uint32_t offset, void* bytes, uint32_t length);
KALEP_EXPORT int16_t KALEP_CALL pmc_wrkpm2(uint16_t handle, uint32_t offset, const void* bytes,
                                           uint32_t length);

#endif
