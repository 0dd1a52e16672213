/*
 * The PMC's signals and data: single ones by their addresses, many by their areas and byte numbers.
 *
 *     uint32_t address;
 *     uint8_t is_byte, signal;
 *     if (pmc_parse_string_into_pmc_address(handle, "X10.3", &address, &is_byte) == RC_OK &&
 *         pmc_read_pmc_address_bit(handle, address, &signal) == RC_OK)
 *         printf("X10.3 is %d", signal);
 *
 *     PmcRangeRecord x;
 *     if (pmc_rdpmcrng(handle, PMC_X, PMC_BYTES, 0, 3, 8 + 4, &x) == RC_OK)
 *         printf("X0.0 is %d", x.data.bytes[0] & 1);
 *
 * Functions work on the path that pmc_select_pmc (pmc.h) has chosen, whatever cnc_setpath says. Where they
 * take a path, or an address with one, they work on that.
 *
 * The PMC goes on while you read: the values of a range may be of different moments, and even the halves of
 * one value. When the controller hangs, its signals no longer change, but reads and writes are still RC_OK:
 * handles.h tells how to notice that.
 *
 * If you write back a byte that you have read, you undo what the PMC has changed in it since: to change a
 * bit, use pmc_write_pmc_address_bit. What your program has set stays set when it ends or crashes: let the
 * PMC's program end a pulse.
 *
 * X and Y can differ from the real signals, as somebody may have overridden them (below): for what the
 * machine sends and gets, use pmc_read_machine_signal. A write to X changes only the PMC's own copy of an
 * input, and may not last. To set an input as if the machine had sent it, use pmc_force_status_bit.
 */
#ifndef KALEP_PMC_SIGNALS_H
#define KALEP_PMC_SIGNALS_H

#include <kalep/types.h>

/* ---- Ranges ------------------------------------------------------------------------------------------- */

/* The areas that have a number besides their letter. X and Y are the machine's inputs and outputs, K keep
 * relays, D the data table, E extra relays. T are timers and C counters: words without a sign, each at an
 * even byte. */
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
    PMC_BITS = 3,  /* not for ranges */
    PMC_REALS = 4, /* float */
    PMC_DOUBLES = 5
};

/* A range of an area with its data. For more than 8 bytes of data, put the record at the beginning of a
 * longer buffer. `length` is 8 more than the bytes of the data. */
typedef struct {
    uint16_t area;
    uint16_t type;
    uint16_t first, last; /* bytes: the word at D10 has 10 and 11 */
    union {
        uint8_t bytes[8];
        uint16_t words[4];
        uint32_t longs[2];
        float reals[2];
        double doubles[1];
    } data;
} PmcRangeRecord;

/* Reads a range into the record, but only whole values: a word from byte 10 to 10 is RC_OK, and nothing is
 * read. RC_LENGTH when the record is too short, RC_ATTRIBUTE for an area that the path does not have,
 * RC_NUMBER for bytes outside of it. If a letter has several areas (pmc_rdpmcinfo), the range must lie in
 * one of them. */
KALEP_EXPORT int16_t KALEP_CALL pmc_rdpmcrng(uint16_t handle, uint16_t area, uint16_t type, uint16_t first,
                                             uint16_t last, uint16_t length, PmcRangeRecord* range);

/* Writes the record's range, again whole values only. RC_ATTRIBUTE for a protected area, unless its attribute
 * lets the function write (PMC_WRITE_RANGES, below). */
KALEP_EXPORT int16_t KALEP_CALL pmc_wrpmcrng(uint16_t handle, uint16_t length, const PmcRangeRecord* range);
KALEP_EXPORT int16_t KALEP_CALL pmc_wrpmcrng2(uint16_t handle, uint16_t length, const PmcRangeRecord* range);

/* Reads and writes 1 to 32 ranges, one after the other. The call is RC_OK even when they fail: look at the
 * result of each. One call reads at most 2892 - 16 * count bytes, and writes at most 2880 - 28 * count. What
 * goes beyond that is RC_NOT_READY, and stays so: put it into other calls. */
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
    PMC_WRITE_RANGES = 0x10, /* pmc_wrpmcrng and pmc_wrpmcrng2 may write to it though it is protected */
    PMC_HIDDEN = 0x20,
    PMC_WHOLE_BYTES = 0x40, /* has no single bits */
    PMC_PROTECTED = 0x80,
    PMC_WRITE_RANGES2 = 0x100 /* pmc_wrpmcrng2 may write to it though it is protected */
};

/* The areas of a number: PMC_X ..., or 65535 for all these numbers. `count` may be 0. */
typedef struct {
    uint16_t count;
    struct {
        uint8_t letter;       /* such as 'X' */
        uint8_t attribute;    /* its low bits */
        uint16_t first, last; /* numbers of bytes; 65535 also stands for higher ones */
    } areas[64];
} PmcInfoRecord;

KALEP_EXPORT int16_t KALEP_CALL pmc_rdpmcinfo(uint16_t handle, uint16_t area, PmcInfoRecord* info);

/* All areas of the path, also those without a number: how many there are, and `count` of them from `first`
 * on, counted from 0. RC_NUMBER when there are not so many. */
typedef struct {
    uint16_t letter;
    uint16_t attribute;
    uint32_t first; /* number of its first byte */
    uint32_t size;  /* bytes */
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

/* The same, in a shorter record. */
typedef struct {
    uint16_t letter;
    uint16_t attribute;
    uint32_t second_address;
    uint32_t first;
    uint32_t size;
} PmcAddressRecord;

KALEP_EXPORT int16_t KALEP_CALL pmc_rdpmcaddr(uint16_t handle, uint16_t unit_type, uint16_t letter,
                                              uint32_t byte, PmcAddressRecord* area);

/* The same without a handle, on a path from 0 on, of the PMC that a handle of this process opened last.
 * Unlike all other functions it is __cdecl on Windows. */
KALEP_EXPORT int16_t pmc_get_pmc_address_info(uint32_t path, uint32_t letter, uint32_t byte,
                                              uint32_t* address, uint32_t* size, uint32_t* first,
                                              uint32_t* attribute);

/* Where bytes of an area (PMC_X ...) stand in the simulator's process. RC_NUMBER when they can't be had. */
typedef struct {
    uint32_t flags; /* bit 31: found, bit 30: may be written; bits 0 to 15: `length` */
    uint32_t address;
} PmcPointer;

KALEP_EXPORT int16_t KALEP_CALL pmc_getpmcptr(uint16_t handle, uint16_t area, uint32_t first, uint16_t length,
                                              PmcPointer* pointer);

/* ---- Addresses ---------------------------------------------------------------------------------------- */
/*
 * A signal or a byte has an address in one number: the path in bits 29 to 31, a number for the letter in bits
 * 20 to 27, the byte in bits 3 to 19, and the bit in bits 0 to 2. The letters have these numbers:
 *
 *     X 1   F 3   M 5   R 7   S 9    C 11   K 14   V 16   P 18   E 20
 *     Y 2   G 4   N 6   A 8   T 10   D 12   U 15   W 17   L 19   Z 21
 *
 * Functions work on the address's own path.
 *
 * A VIO address has the type of the area (PmcAreaEntry) in place of the letter's number, and the byte has its
 * number under that type. It has no path: it means the one that the handle addresses.
 *
 * RC_NOT_AVAILABLE for a path that is not there, RC_ATTRIBUTE for a letter without an area, RC_NUMBER for a
 * byte outside of all areas.
 */

/* An address from a text: "X10.3", "D100", the name of a symbol, or any of them behind the unit type of
 * another path: "2:R0.1", "S:R0". RC_DATA for another text. Each call first asks the PMC whether the text
 * is a symbol, which takes time. So keep the address of what you read often, until symbols are edited
 * (pmc_get_object_update_counter). */
KALEP_EXPORT int16_t KALEP_CALL pmc_parse_string_into_pmc_address(uint16_t handle, const char* text,
                                                                  uint32_t* address, uint8_t* is_byte);

/* Asks the PMC itself for the address. It alone knows which texts it takes, what it answers to others, and
 * what `scope` and `flags` are. `scope` gets a path, with the place of a program from bit 16 on, and `types`
 * what the address is: 1 a byte, 2 or 62 a word, 4 a long, 8 a bit, 16 a real, 32 a double. */
KALEP_EXPORT int16_t KALEP_CALL pmc_parse_string_into_scoped_pmc_address(uint16_t handle, uint32_t* scope,
                                                                         const char* text, uint32_t* address,
                                                                         uint32_t* types, uint32_t* value,
                                                                         uint32_t flags);

/* The same with 0 for `scope` and `flags`; the address comes taken apart. */
typedef struct {
    uint16_t unit_type; /* of the path */
    int16_t area;       /* PMC_X ..., 14: P, 15: L, 16: S */
    uint32_t byte;
    uint16_t bit;
    uint16_t type; /* PMC_BYTES ... */
} PmcParsedAddress;

KALEP_EXPORT int16_t KALEP_CALL pmc_convert_from_string_to_address(uint16_t handle, const char* text,
                                                                   PmcParsedAddress* address);

/* An address as text, whether there is such a byte or not. `kind` is 0 for a bit and 1 for a byte. The byte's
 * number gets zeros in front, up to so many digits. With `flags` 1 the unit type stands in front
 * ("1:X0010.3"), with 2 only that of another path than the handle addresses. Bit 31 of `flags` puts signs of
 * the operator's screen for ".0" to ".7". `text` needs 13 bytes, and one more for each digit above 6. */
KALEP_EXPORT int16_t KALEP_CALL pmc_convert_pmc_address_to_string(uint16_t handle, uint32_t address,
                                                                  uint32_t kind, int32_t digits,
                                                                  int32_t flags, char* text);

/* The same for a VIO address, with the letter's own number. `path`, from 0 on, must have the byte. */
KALEP_EXPORT int16_t KALEP_CALL pmc_convert_vio_address_to_string(uint16_t handle, uint32_t vio, int32_t path,
                                                                  uint32_t kind, int32_t digits,
                                                                  int32_t flags, char* text);

/* From an address to its VIO address and path, and back. Path -1 is the addressed one. */
KALEP_EXPORT int16_t KALEP_CALL pmc_convert_address_pmc_to_vio(uint16_t handle, uint32_t address,
                                                               uint32_t* vio, uint32_t* path);
KALEP_EXPORT int16_t KALEP_CALL pmc_convret_address_vio_to_pmc(uint16_t handle, uint32_t vio, int32_t path,
                                                               uint32_t* address);

/* Signals of X, F and M have a sync form under the letters V, U and W. From the address of a signal to that
 * of this form, and back: `vio` and its `sync` are both VIO addresses. RC_ATTRIBUTE for other letters. */
KALEP_EXPORT int16_t KALEP_CALL pmc_convert_pmc_address_to_sync(uint16_t handle, uint32_t address,
                                                                uint32_t* sync);
KALEP_EXPORT int16_t KALEP_CALL pmc_convert_pmc_address_from_sync(uint16_t handle, uint32_t sync,
                                                                  uint32_t* address);
KALEP_EXPORT int16_t KALEP_CALL pmc_convert_vio_address_to_sync(uint16_t handle, uint32_t vio,
                                                                uint32_t* sync);
KALEP_EXPORT int16_t KALEP_CALL pmc_convert_vio_address_from_sync(uint16_t handle, uint32_t sync,
                                                                  uint32_t* vio);

/* Does the address exist, may it be written, does it have single bits, is it visible, does it name an
 * instance of a function block? RC_OK: yes. RC_ATTRIBUTE or RC_NUMBER: no. */
KALEP_EXPORT int16_t KALEP_CALL pmc_is_effective_pmc_address(uint16_t handle, uint32_t address);
KALEP_EXPORT int16_t KALEP_CALL pmc_is_writable_pmc_address(uint16_t handle, uint32_t address);
KALEP_EXPORT int16_t KALEP_CALL pmc_is_bit_accessible_pmc_address(uint16_t handle, uint32_t address);
KALEP_EXPORT int16_t KALEP_CALL pmc_is_visible_pmc_address(uint16_t handle, uint32_t address);
KALEP_EXPORT int16_t KALEP_CALL pmc_is_fb_instance_id(uint16_t handle, uint32_t address);

/* Asks the PMC about an address. It alone knows what `kind` and `attribute` mean. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_pmc_address_attribute(uint16_t handle, uint32_t kind,
                                                              uint32_t address, uint32_t* attribute);

/* ---- Values ------------------------------------------------------------------------------------------- */
/*
 * Single values by their addresses, the lowest byte first. All bytes of a value must lie in one area. A bit
 * is 0 or 1; whatever is not 0 sets it.
 *
 * Writes go to protected areas, too: ask pmc_is_writable_pmc_address before.
 */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_pmc_address_uint32(uint16_t handle, uint32_t address,
                                                            uint32_t* value);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_pmc_address_uint16(uint16_t handle, uint32_t address,
                                                            uint16_t* value);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_pmc_address_uint8(uint16_t handle, uint32_t address, uint8_t* value);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_pmc_address_bit(uint16_t handle, uint32_t address, uint8_t* value);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_pmc_address_uint32(uint16_t handle, uint32_t address,
                                                             uint32_t value);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_pmc_address_uint16(uint16_t handle, uint32_t address,
                                                             uint16_t value);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_pmc_address_uint8(uint16_t handle, uint32_t address, uint8_t value);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_pmc_address_bit(uint16_t handle, uint32_t address, uint8_t value);

KALEP_EXPORT int16_t KALEP_CALL pmc_read_vio_address_uint32(uint16_t handle, uint32_t vio, uint32_t* value);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_vio_address_uint16(uint16_t handle, uint32_t vio, uint16_t* value);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_vio_address_uint8(uint16_t handle, uint32_t vio, uint8_t* value);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_vio_address_bit(uint16_t handle, uint32_t vio, uint8_t* value);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_vio_address_uint32(uint16_t handle, uint32_t vio, uint32_t value);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_vio_address_uint16(uint16_t handle, uint32_t vio, uint16_t value);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_vio_address_uint8(uint16_t handle, uint32_t vio, uint8_t value);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_vio_address_bit(uint16_t handle, uint32_t vio, uint8_t value);

/* Real numbers: a float in the PMC's memory, or a double. What is too large for a float becomes infinite. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_pmc_address_real32(uint16_t handle, uint32_t address, double* value);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_pmc_address_real64(uint16_t handle, uint32_t address, double* value);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_pmc_address_real32(uint16_t handle, uint32_t address, double value);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_pmc_address_real64(uint16_t handle, uint32_t address, double value);

/* Combine the byte at an address with a mask, in one step, as bits are written. `value` gets the new byte. */
KALEP_EXPORT int16_t KALEP_CALL pmc_logical_or_pmc_address_uint8(uint16_t handle, uint32_t address,
                                                                 uint8_t mask, uint8_t* value);
KALEP_EXPORT int16_t KALEP_CALL pmc_logical_and_pmc_address_uint8(uint16_t handle, uint32_t address,
                                                                  uint8_t mask, uint8_t* value);
KALEP_EXPORT int16_t KALEP_CALL pmc_logical_xor_pmc_address_uint8(uint16_t handle, uint32_t address,
                                                                  uint8_t mask, uint8_t* value);
KALEP_EXPORT int16_t KALEP_CALL pmc_logical_or_vio_address_uint8(uint16_t handle, uint32_t vio, uint8_t mask,
                                                                 uint8_t* value);
KALEP_EXPORT int16_t KALEP_CALL pmc_logical_and_vio_address_uint8(uint16_t handle, uint32_t vio, uint8_t mask,
                                                                  uint8_t* value);
KALEP_EXPORT int16_t KALEP_CALL pmc_logical_xor_vio_address_uint8(uint16_t handle, uint32_t vio, uint8_t mask,
                                                                  uint8_t* value);

/* ---- Overrides ---------------------------------------------------------------------------------------- */
/*
 * You can override bits of X and Y. Until you reset such a bit, your value goes to the PMC in place of an
 * input, and to the machine in place of an output. Only pmc_read_machine_signal tells what the machine
 * gets: other reads of Y tell what the PMC wants. Reset the bits before you return the permission or free
 * the handle: else they may stay overridden.
 *
 * `object` is a permission for PMC_OVERRIDES, wanted with 12 (pmc_permissions.h), on the path of the
 * address. RC_ATTRIBUTE for letters other than X and Y, RC_NUMBER for bytes that can't be overridden.
 */
KALEP_EXPORT int16_t KALEP_CALL pmc_can_apply_override(uint16_t handle, uint32_t address);

/* Override bits of a byte, or reset them: those of `mask`, such as 0x08 for bit 3, not the one of
 * `address`. An overridden bit keeps its value at first; pmc_force_status_bit changes it. */
KALEP_EXPORT int16_t KALEP_CALL pmc_set_override(uint16_t handle, uint32_t object, uint32_t address,
                                                 uint8_t mask);
KALEP_EXPORT int16_t KALEP_CALL pmc_reset_override(uint16_t handle, uint32_t object, uint32_t address,
                                                   uint8_t mask);
/* Resets all bits of the path that the handle addresses, whoever has overridden them. */
KALEP_EXPORT int16_t KALEP_CALL pmc_reset_all_override(uint16_t handle, uint32_t object);

/* The overridden bits of `count` bytes. The call fails when one of the bytes can't be overridden. To find
 * all overrides, don't stop there: more bytes can follow from 200, 400, 600, 800 and 1000 on. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_override_status(uint16_t handle, uint32_t address, uint32_t count,
                                                        uint8_t* masks);

/* Set a bit or a byte, of any letter. Overridden bits stay overridden, with the new value. Other inputs
 * change as if the machine had sent the value. All else, also an input that can't be overridden, is written
 * as by pmc_write_pmc_address_bit. */
KALEP_EXPORT int16_t KALEP_CALL pmc_force_status_bit(uint16_t handle, uint32_t address, uint8_t value);
KALEP_EXPORT int16_t KALEP_CALL pmc_force_status_byte(uint16_t handle, uint32_t address, uint8_t value);

/* `count` bytes as the machine sends them (X) or gets them (Y). If the first can't be overridden, all come
 * as the PMC has them; if only a later one can't, RC_NUMBER. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_machine_signal(uint16_t handle, uint32_t address, uint32_t count,
                                                        uint8_t* bytes);

/* ---- Instructions ------------------------------------------------------------------------------------- */

/* The types of the timers `first` to `last`, which count from 1: 0 to 5, as the words from T9000 on have
 * them. RC_DATA for another type: nothing is written, and the first word of pmc_getdtailerr is its timer. */
KALEP_EXPORT int16_t KALEP_CALL pmc_set_timer_type(uint16_t handle, uint16_t first, uint16_t last,
                                                   const uint16_t* types);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_timer_type(uint16_t handle, uint16_t first, uint16_t last,
                                                   uint16_t* types);

/* How exact a timer is, from 1 on, as a code: 5, 6, 7, 2 and 4 for the types 1 to 5. Of type 0, the path's
 * first timers have 1, and the others 0. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_tmr_instruction_accuracy(uint16_t handle, uint16_t timer,
                                                                 uint32_t* accuracy);

/* What the PMC sees of an instruction that it monitors. It alone knows the items and their numbers, for
 * which `question` and `answer` have room for three. Item 3 takes one number and answers three; 5 takes
 * one and answers two, 24 two and three, 54 three and three, 56 two and two. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_instruction_monitor_status(uint16_t handle, uint32_t item,
                                                                    const uint32_t* question,
                                                                    uint32_t* answer);

/* ---- Memory of the PMC -------------------------------------------------------------------------------- */

/* Bytes by addresses that the PMC alone knows. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_raw_memory(uint16_t handle, uint32_t address, uint32_t length,
                                                    void* bytes);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_raw_memory(uint16_t handle, uint32_t address, uint32_t length,
                                                     const void* bytes);

/* Takes memory from the PMC. What it is for, only the PMC knows. No function gives it back. */
KALEP_EXPORT int16_t KALEP_CALL pmc_allocate_work_memory(uint16_t handle, uint32_t size, uint32_t* memory);

/* ---- Signals of the CNC ------------------------------------------------------------------------------- */

/* The signals into a CNC path (`direction` 0) and out of it (1): `length` bytes from `first` on, counted from
 * 0. Only those into it can be written. `path` is from 1 on: RC_PATH for one without such signals, RC_NUMBER
 * for bytes that are not there. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_cnc_dido(uint16_t handle, uint16_t path, uint16_t direction,
                                                  int32_t first, int32_t length, uint8_t* bytes);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_cnc_dido(uint16_t handle, uint16_t path, uint16_t direction,
                                                   int32_t first, int32_t length, const uint8_t* bytes);

#endif
