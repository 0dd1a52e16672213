/*
 * The PMC's signals and data, by their areas and byte numbers.
 *
 *     PmcRangeRecord x;
 *     if (pmc_rdpmcrng(handle, PMC_X, PMC_BYTES, 0, 3, 8 + 4, &x) == RC_OK)
 *         printf("X0.0 is %d", x.data.bytes[0] & 1);
 *
 * Everything here speaks of the PMC path that the handle addresses (pmc_select_pmc), unless it takes another.
 * The PMC works on while its signals are read or written.
 */
#ifndef KALEP_PMC_SIGNALS_H
#define KALEP_PMC_SIGNALS_H

#include <kalep/types.h>

/* ---- Ranges ------------------------------------------------------------------------------------------- */

/* The areas that have a number besides their letter. X and Y are the machine's inputs and outputs, T timers,
 * C counters, K keep relays, D the data table, E extra relays. */
enum {
    PMC_G = 0,
    PMC_F = 1,
    PMC_Y = 2,
    PMC_X = 3,
    PMC_A = 4,
    PMC_R = 5,
    PMC_T = 6,
    PMC_K = 7,
    PMC_C = 8,
    PMC_D = 9,
    PMC_M = 10,
    PMC_N = 11,
    PMC_E = 12,
    PMC_Z = 13
};

/* What the bytes of a range mean. */
enum {
    PMC_BYTES = 0,
    PMC_WORDS = 1, /* 16 bits */
    PMC_LONGS = 2, /* 32 bits */
    PMC_REALS = 4, /* float */
    PMC_DOUBLES = 5
};

/* A range of an area with its data. They may go on behind the record: its length is that of all of it, 8
 * bytes and the data. */
typedef struct {
    uint16_t area;
    uint16_t type;
    uint16_t first, last; /* numbers of bytes */
    union {
        uint8_t bytes[8];
        uint16_t words[4];
        uint32_t longs[2];
        float reals[2];
        double doubles[1];
    } data;
} PmcRangeRecord;

/* Reads the range into the record. A last value that is not whole is left out. RC_LENGTH when the record is
 * too short, RC_ATTRIBUTE for an area that the path does not have, RC_NUMBER for bytes outside of it. */
KALEP_EXPORT int16_t KALEP_CALL pmc_rdpmcrng(uint16_t handle, uint16_t area, uint16_t type, uint16_t first,
                                             uint16_t last, uint16_t length, PmcRangeRecord* range);

/* Writes the record's range. RC_ATTRIBUTE for a protected area; the second function may write to more. */
KALEP_EXPORT int16_t KALEP_CALL pmc_wrpmcrng(uint16_t handle, uint16_t length, const PmcRangeRecord* range);
KALEP_EXPORT int16_t KALEP_CALL pmc_wrpmcrng2(uint16_t handle, uint16_t length, const PmcRangeRecord* range);

/* Reads and writes 1 to 32 ranges, one after the other. Each has a result of its own; RC_NOT_READY when all
 * that is read or written is more than some 2800 bytes. */
typedef struct {
    int16_t write; /* 0: read, 1: write */
    uint16_t area;
    int16_t type;       /* PMC_BYTES, PMC_WORDS or PMC_LONGS */
    uint16_t first;     /* number of the first byte, a multiple of 4 */
    int16_t length;     /* bytes, a multiple of 4 */
    int16_t big_endian; /* 1: the values in `data` are */
    int16_t result;
    uint16_t reserved;
    void* data;
} PmcRangeItem;

KALEP_EXPORT int16_t KALEP_CALL pmc_rdwrpmcrng(uint16_t handle, int16_t count, PmcRangeItem* items);

/* ---- Areas -------------------------------------------------------------------------------------------- */

/* Bits of an area's attribute. */
enum {
    PMC_FB_INSTANCES = 0x08, /* holds function-block instances */
    PMC_WRITE_RANGES = 0x10, /* pmc_wrpmcrng may write to it though it is protected */
    PMC_HIDDEN = 0x20,
    PMC_WHOLE_BYTES = 0x40, /* has no single bits */
    PMC_PROTECTED = 0x80,
    PMC_WRITE_RANGES2 = 0x100 /* pmc_wrpmcrng2 may write to it though it is protected */
};

/* The areas of a number (PMC_X ...), or of all with -1. */
typedef struct {
    uint16_t count;
    struct {
        uint8_t letter;
        uint8_t attribute; /* its low bits */
        uint16_t first, last;
    } areas[64];
} PmcInfoRecord;

KALEP_EXPORT int16_t KALEP_CALL pmc_rdpmcinfo(uint16_t handle, uint16_t area, PmcInfoRecord* info);

/* All areas of the path, also those without a number: how many there are, and `count` of them from the one at
 * `first` on. RC_NUMBER when these are not all there. */
typedef struct {
    uint16_t letter;
    uint16_t attribute;
    uint32_t first;
    uint32_t size;
} PmcAddressEntryRecord;

KALEP_EXPORT int16_t KALEP_CALL pmc_get_number_of_address_entries(uint16_t handle, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_address_entry(uint16_t handle, int32_t first, int32_t count,
                                                      PmcAddressEntryRecord* entries);

/* An area as the simulator describes it. Its bytes have two names: a letter and a type, each with numbers of
 * its own. Addresses are those of the simulator's process. */
typedef struct {
    uint16_t path;
    uint16_t letter;
    uint32_t letter_start; /* number of its first byte under the letter */
    uint32_t size;
    uint32_t address;
    uint32_t second_address;
    uint16_t attribute;
    uint8_t reserved;
    uint8_t type;
    uint32_t type_start; /* number of its first byte under the type */
    uint32_t reserved2[2];
} PmcAreaEntry;

/* The area with a byte, on the path of a unit type. The letter is a capital. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_pmc_address_map(uint16_t handle, uint16_t unit_type, uint16_t letter,
                                                        uint32_t byte, PmcAreaEntry* area);

typedef struct {
    uint16_t letter;
    uint16_t attribute;
    uint32_t second_address;
    uint32_t first;
    uint32_t size;
} PmcAddressRecord;

KALEP_EXPORT int16_t KALEP_CALL pmc_rdpmcaddr(uint16_t handle, uint16_t unit_type, uint16_t letter,
                                              uint32_t byte, PmcAddressRecord* area);

/* ---- Signals of the CNC ------------------------------------------------------------------------------- */

/* The signals into (`direction` 0) and out of (1) a CNC path, 1 to 15, from a byte on; those out of it are
 * only read. RC_PATH when the path has none, RC_NUMBER for bytes that are not there. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_cnc_dido(uint16_t handle, uint16_t path, uint16_t direction,
                                                  int32_t first, int32_t length, uint8_t* signals);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_cnc_dido(uint16_t handle, uint16_t path, uint16_t direction,
                                                   int32_t first, int32_t length, const uint8_t* signals);

#endif
