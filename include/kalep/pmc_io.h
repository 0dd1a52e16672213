/*
 * The I/O devices of the PMC: which there are, and where their signals lie.
 *
 * The head of pmc.h holds here, too. Unless told otherwise, functions use the addressed path.
 */
#ifndef KALEP_PMC_IO_H
#define KALEP_PMC_IO_H

#include <kalep/types.h>

/* ---- Assignment of devices ---------------------------------------------------------------------------- */

/* Which device has which byte: every byte of the PMC has a record. `object` is for PMC_IO_ASSIGNMENT
 * (pmc_permissions.h); 0 reads without one. `first` is the address of a byte (pmc_signals.h); that of the
 * next byte is 8 more. A write takes at most 39 records, else RC_SYSTEM. Only the PMC knows what
 * pmc_check_io_assignment_empty answers, and where deletions without `count` end. */
typedef struct {
    uint8_t bytes[12];
} PmcIoAssignment;

KALEP_EXPORT int16_t KALEP_CALL pmc_get_programable_io_channels(uint16_t handle, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_io_assignment_address(uint16_t handle, uint32_t index,
                                                              uint32_t* value1, uint32_t* value2,
                                                              uint32_t* value3);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_io_assignment_data(uint16_t handle, uint32_t object, uint32_t first,
                                                            int32_t count, PmcIoAssignment* assignments);
KALEP_EXPORT int16_t KALEP_CALL pmc_check_io_assignment_empty(uint16_t handle, uint32_t object,
                                                              uint32_t value1, uint32_t value2);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_io_assignment_data(uint16_t handle, uint32_t object, uint32_t first,
                                                             int32_t count,
                                                             const PmcIoAssignment* assignments);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_raw_io_assignment_data(uint16_t handle, uint32_t object,
                                                                 uint32_t value, uint32_t offset,
                                                                 uint32_t length, const void* bytes);
KALEP_EXPORT int16_t KALEP_CALL pmc_delete_io_assignment_data(uint16_t handle, uint32_t object,
                                                              uint32_t first, int32_t count);
KALEP_EXPORT int16_t KALEP_CALL pmc_delete_all_io_assignment_data(uint16_t handle, uint32_t object,
                                                                  uint32_t first);

/* What can be assigned (at most 29 records), and what is assigned (at most 39), whatever path the handle
 * addresses. The rest of the array becomes 0. */
typedef struct {
    uint8_t bytes[16];
} PmcSelectableIo;

typedef struct {
    uint8_t bytes[12];
} PmcRealIo;

KALEP_EXPORT int16_t KALEP_CALL pmc_get_real_selectable_io_assignment_data(uint16_t handle, uint32_t selector,
                                                                           PmcSelectableIo* records,
                                                                           int32_t count);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_real_io_assignment_info(uint16_t handle, uint32_t selector,
                                                                int32_t count, PmcRealIo* records,
                                                                uint32_t* got);

/* The actual assignment, as the PMC reports it: from a key on, or for some addresses. */
typedef struct {
    uint16_t value1, value2;
    uint32_t value3;
    uint16_t place[4];
    uint32_t address;
    uint32_t value4;
} PmcActualIo;

typedef struct {
    int32_t count; /* of records wanted, then of those that were read: fewer at the end of the list */
    PmcActualIo* records;
} PmcActualIoRequest;

/* Where to begin: with which key, the PMC alone knows. The call changes it. To go on behind the last record,
 * set `place` to the record's, and `type` to the letter's number in its address (pmc_signals.h). */
typedef struct {
    uint16_t place[4];
    uint32_t type;
} PmcActualIoKey;

typedef struct {
    PmcActualIoKey* key;
    uint8_t selector;
} PmcActualIoQuery;

KALEP_EXPORT int16_t KALEP_CALL pmc_read_actual_io_assignment_data(uint16_t handle,
                                                                   const PmcActualIoQuery* query,
                                                                   PmcActualIoRequest* request);
/* For the addresses that the records have, at most 119, else RC_SYSTEM. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_actual_io_assignment_data_by_address(uint16_t handle,
                                                                              PmcActualIoRequest* request);

/* ---- The chain of devices ----------------------------------------------------------------------------- */

/* There is one chain for all paths. It has channels, a channel has groups, and a group up to 255 slots, all
 * counted from 0. `object` is for PMC_IO_CHAIN; 0 reads without one. `count` is the room for items, then how
 * many were read: if that is less, no more follow. Negative arguments are RC_NUMBER; for what isn't there,
 * the result is up to the PMC. */

/* Texts are cut to `size` bytes, with their terminator; 480 are always enough. RC_SYSTEM may mean that there
 * is no text. pmc_rdioconfigtitle reads the title with `object` 0. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_iochaini_assign_title(uint16_t handle, uint32_t object, int32_t size,
                                                               char* text);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_iochaini_assign_title2(uint16_t handle, uint32_t object,
                                                                int32_t size, char* text, uint32_t index);
KALEP_EXPORT int16_t KALEP_CALL pmc_rdioconfigtitle(uint16_t handle, int32_t size, char* text);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_iochaini_assign_info(uint16_t handle, uint32_t object, int32_t size,
                                                              char* text, uint32_t index);

KALEP_EXPORT int16_t KALEP_CALL pmc_get_number_of_iochaini_assign_channels(uint16_t handle, uint32_t object,
                                                                           uint32_t* count);
/* `data` is one value. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_iochaini_assign_channel_data(uint16_t handle, uint32_t object,
                                                                      int32_t channel, uint32_t* data);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_iochaini_assign_channel_data(uint16_t handle, uint32_t object,
                                                                       int32_t channel, const uint32_t* data);
KALEP_EXPORT int16_t KALEP_CALL pmc_initialize_iochaini_assign_channel(uint16_t handle, uint32_t object,
                                                                       int32_t channel);

typedef struct {
    uint8_t bytes[4];
} PmcIoChainGroup;

KALEP_EXPORT int16_t KALEP_CALL pmc_read_iochaini_assign_group_list(uint16_t handle, uint32_t object,
                                                                    int32_t channel, int32_t first,
                                                                    int32_t* count, PmcIoChainGroup* groups);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_iochaini_assign_group_data(uint16_t handle, uint32_t object,
                                                                     int32_t channel, int32_t group,
                                                                     const PmcIoChainGroup* data);
KALEP_EXPORT int16_t KALEP_CALL pmc_delete_iochaini_assign_group(uint16_t handle, uint32_t object,
                                                                 int32_t channel, int32_t group);
KALEP_EXPORT int16_t KALEP_CALL pmc_insert_iochaini_assign_group(uint16_t handle, uint32_t object,
                                                                 int32_t channel, int32_t group);
KALEP_EXPORT int16_t KALEP_CALL pmc_move_iochaini_assign_group(uint16_t handle, uint32_t object,
                                                               int32_t value1, int32_t value2,
                                                               int32_t value3);

typedef struct {
    uint8_t bytes[4];
    uint32_t value1, value2;
    char* name; /* or NULL, which a write sends as "". A read needs 41 bytes, a write cuts it to 40 */
} PmcIoChainSlot;

/* All slots of a group. The first byte of `head` is their number. Before each read, set it to the room in
 * `list`. It becomes the number that the group has. If that is more, don't write the record back: the PMC
 * would get what lies behind `list`. With 0, a read only tells the number, and a write does nothing. */
typedef struct {
    uint8_t head[4];
    PmcIoChainSlot* list;
} PmcIoChainSlots;

KALEP_EXPORT int16_t KALEP_CALL pmc_read_iochaini_assign_slot_list(uint16_t handle, uint32_t object,
                                                                   int32_t channel, int32_t group,
                                                                   uint32_t first, int32_t* count,
                                                                   PmcIoChainSlot* slots);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_iochaini_assign_slot_data(uint16_t handle, uint32_t object,
                                                                    int32_t channel, int32_t group,
                                                                    int32_t slot, const PmcIoChainSlot* data);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_iochaini_assign_group_slot(uint16_t handle, uint32_t object,
                                                                    int32_t channel, int32_t group,
                                                                    PmcIoChainSlots* slots);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_iochaini_assign_group_slot(uint16_t handle, uint32_t object,
                                                                     int32_t channel, int32_t group,
                                                                     const PmcIoChainSlots* slots);

/* `result` gets 16 bytes. `object` must allow to write. */
KALEP_EXPORT int16_t KALEP_CALL pmc_check_iochaini_assign(uint16_t handle, uint32_t object, uint32_t value,
                                                          uint8_t* result);

/* Searches by all five numbers. `data[0]` becomes the address that was found. */
typedef struct {
    uint32_t value1, value2, value3;
    uint32_t data[2];
} PmcIoChainSearch;

KALEP_EXPORT int16_t KALEP_CALL pmc_search_iochaini_assign_address(uint16_t handle, uint32_t object,
                                                                   PmcIoChainSearch* search);
/* `address` is sent, and becomes the one that was found. */
KALEP_EXPORT int16_t KALEP_CALL pmc_search_iochaini_assign_free_address(uint16_t handle, uint32_t object,
                                                                        uint32_t value1, uint32_t* address,
                                                                        uint32_t value2, uint32_t value3);

/* Always RC_NOT_AVAILABLE. */
KALEP_EXPORT int16_t KALEP_CALL pmc_wriochaindat(uint16_t handle, uint32_t, uint32_t, uint32_t, uint32_t,
                                                 uint32_t);

/* ---- Devices ------------------------------------------------------------------------------------------ */

/* `count` is the room for items, then how many the PMC has: set it before each call. RC_LENGTH: not all
 * found room, and none is written. Room for 119 is enough. pmc_get_io_device_id may need more, and answers
 * RC_SYSTEM without room for all. With 0, pmc_get_io_device_list is RC_OK and only tells the number. */

KALEP_EXPORT int16_t KALEP_CALL pmc_get_available_io_connection(uint16_t handle, uint32_t* value1,
                                                                uint32_t* value2, uint32_t* value3);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_io_device_id(uint16_t handle, uint32_t selector, uint32_t* count,
                                                     uint32_t* ids);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_io_device_diagnosis(uint16_t handle, uint32_t selector,
                                                            int32_t* count, uint32_t* items, uint32_t* value);

typedef struct {
    uint16_t value1, value2;
} PmcIoDevice;

KALEP_EXPORT int16_t KALEP_CALL pmc_get_io_device_list(uint16_t handle, int32_t* count, PmcIoDevice* devices);

typedef struct {
    uint16_t value;
    uint8_t bytes[6];
} PmcIoConfiguration;

/* `count` becomes -1 when nothing is configured; then `items` are not written. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_io_configuration(uint16_t handle, uint32_t selector, int32_t* count,
                                                         uint32_t* items, PmcIoConfiguration* configuration);
KALEP_EXPORT int16_t KALEP_CALL pmc_register_io_configuration(uint16_t handle, uint32_t selector);
KALEP_EXPORT int16_t KALEP_CALL pmc_clear_io_configuration(uint16_t handle, uint32_t selector);

/* ---- The SNP driver ----------------------------------------------------------------------------------- */

/* Which channels it has, only the PMC knows. */
typedef struct {
    uint8_t bytes[64];
} PmcSnpCommunicationStatus;

typedef struct {
    uint8_t bytes[30];
} PmcSnpParameter;

KALEP_EXPORT int16_t KALEP_CALL pmc_get_snp_driver_status(uint16_t handle, uint32_t channel, uint32_t* value1,
                                                          uint32_t* value2);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_snp_communication_status(uint16_t handle, uint32_t channel,
                                                                 PmcSnpCommunicationStatus* status);
KALEP_EXPORT int16_t KALEP_CALL pmc_control_snp_driver(uint16_t handle, uint32_t channel, uint32_t operation);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_snp_parameter(uint16_t handle, PmcSnpParameter* parameter);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_snp_parameter(uint16_t handle, const PmcSnpParameter* parameter);

#endif
