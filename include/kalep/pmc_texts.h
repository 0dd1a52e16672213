/*
 * Texts of the PMC: symbols and comments of its signals, messages and titles.
 *
 * Everything here works on the path and program that the handle addresses (pmc_select_pmc), or on an object
 * of pmc_permissions.h that a function is given. Address the object's program, too, or many functions
 * answer RC_PMC_CODE_19.
 *
 * RC_REJECTED when what is read has changed: read it again. An object that has changed is RC_REJECTED or
 * RC_PMC_CODE_19 until pmc_retrieve_permission is RC_OK. RC_SYSTEM for a text that is too long to be sent,
 * however often you try.
 */
#ifndef KALEP_PMC_TEXTS_H
#define KALEP_PMC_TEXTS_H

#include <kalep/types.h>

/* ---- Symbols and comments ----------------------------------------------------------------------------- */

/* In this section and the next two, `object` holds the symbols and comments of a program (PMC_SYMBOLS); 0
 * reads those of the selected one. Buffers for texts may be NULL. A size is that of the buffer, and a longer
 * text is cut to it; 0 means that the buffer is long enough, unless told otherwise. */

/* Of an address (pmc_signals.h): of a bit, or of its byte. An address on another path than the handle's is
 * looked up in the first program there. A negative size leaves a text out. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_symcmt_bit(uint16_t handle, uint32_t address, char* symbol,
                                                   int32_t symbol_size, char* comment, int32_t comment_size);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_symcmt_byte(uint16_t handle, uint32_t address, char* symbol,
                                                    int32_t symbol_size, char* comment, int32_t comment_size);

/* Of an address that the values describe; what they mean, the PMC knows. Size 0 leaves a text out. The first
 * function takes the first program. */
typedef struct {
    uint8_t path;
    uint8_t program; /* its place, not its number */
    int16_t value1;
    uint32_t value2;
    uint8_t value3;
    uint8_t reserved[3];
    uint32_t value4;
    uint8_t value5;
    uint8_t reserved2[3];
    uint32_t value6;
} PmcSymbolCommentQuery;

KALEP_EXPORT int16_t KALEP_CALL pmc_get_symbol_comment(uint16_t handle, const PmcSymbolCommentQuery* query,
                                                       int32_t symbol_size, int32_t comment_size,
                                                       char* symbol, char* comment);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_symbol_comment2(uint16_t handle, const PmcSymbolCommentQuery* query,
                                                        int32_t symbol_size, int32_t comment_size,
                                                        char* symbol, char* comment);

/* The table of a program. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_symcmt_entry_count(uint16_t handle, uint32_t object, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_symcmt_data_size(uint16_t handle, uint32_t object, uint32_t* size1,
                                                         uint32_t* size2);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_symcmt_remain_memory(uint16_t handle, uint32_t object,
                                                             uint32_t* size);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_symcmt_maximum_size(uint16_t handle, uint32_t* size1,
                                                            uint32_t* size2);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_symbol_object_version(uint16_t handle, uint32_t object,
                                                              uint32_t* version);

/* Comments come in sets. What the values mean, the PMC knows. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_available_comment_set(uint16_t handle, uint32_t object,
                                                              uint32_t* sets);
KALEP_EXPORT int16_t KALEP_CALL pmc_search_comment_set(uint16_t handle, uint32_t object, uint32_t value1,
                                                       uint32_t value2, uint32_t* set);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_current_comment(uint16_t handle, uint32_t object, uint32_t* set);

/* An entry of the table. For reading, each buffer needs room for its text: 476 bytes are always enough. For
 * writing, all texts together have at most 472 bytes with their terminators. Of these functions, only
 * pmc_read_symcmt_entry takes `object` 0. */
typedef struct {
    uint32_t address;
    uint16_t kind;         /* 0 or 1 */
    int16_t comment_count; /* how many `comments` has; a read needs it, too */
    char* symbol;
    char* comments[1]; /* and the others; only the first 20 can be written */
} PmcSymcmtEntry;

KALEP_EXPORT int16_t KALEP_CALL pmc_read_symcmt_entry(uint16_t handle, uint32_t object, uint32_t position,
                                                      PmcSymcmtEntry* entry);
/* `mode` is 0 or 1; what it means, the PMC knows. */
KALEP_EXPORT int16_t KALEP_CALL pmc_write_symcmt_entry(uint16_t handle, uint32_t object, uint32_t position,
                                                       const PmcSymcmtEntry* entry, uint8_t mode);
KALEP_EXPORT int16_t KALEP_CALL pmc_delete_symcmt_entry(uint16_t handle, uint32_t object, int32_t position);
KALEP_EXPORT int16_t KALEP_CALL pmc_delete_all_symcmt_data(uint16_t handle, uint32_t object);
KALEP_EXPORT int16_t KALEP_CALL pmc_search_symcmt_entry_position(uint16_t handle, uint32_t object,
                                                                 uint32_t value1, int8_t value2,
                                                                 uint32_t* position, uint8_t* flag);
KALEP_EXPORT int16_t KALEP_CALL pmc_search_symcmt_entry_by_symbol(uint16_t handle, uint32_t object,
                                                                  const char* symbol, uint32_t* position);

/* ---- Symbols with a scope of their own ---------------------------------------------------------------- */

/* They hold in a part of a program only. What the values mean, the PMC knows. Texts have at most 455
 * characters. A write or a change that fails may have stored some of them. */
typedef struct {
    uint32_t words[3];
    int16_t comment_count; /* how many `comments` has; a read needs it, too */
    uint8_t byte;
    uint8_t reserved;
    char* symbol;
    char* comments[1]; /* and the others; only the first 20 are read and written */
} PmcScopedSymcmt;

/* `value1` and `value2` are sent, and become the PMC's answers. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_scoped_symcmt(uint16_t handle, uint32_t object, uint32_t* value1,
                                                      uint32_t address, uint32_t* value2, uint32_t value3,
                                                      char* symbol, int32_t symbol_size, char* comment,
                                                      int32_t comment_size, uint32_t value4);
KALEP_EXPORT int16_t KALEP_CALL pmc_search_scoped_symcmt_by_address(uint16_t handle, uint32_t object,
                                                                    uint32_t value1, uint32_t value2,
                                                                    uint32_t value3, uint32_t value4,
                                                                    uint32_t value5, uint32_t* answer,
                                                                    uint8_t* flag);
/* `value4` is sent, and becomes the PMC's answer. */
KALEP_EXPORT int16_t KALEP_CALL pmc_search_scoped_symcmt_by_symbol(uint16_t handle, uint32_t object,
                                                                   uint32_t value1, uint32_t value2,
                                                                   const char* symbol, uint32_t value3,
                                                                   uint32_t* value4, uint8_t* flag);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_scoped_symcmt(uint16_t handle, uint32_t object, uint32_t value1,
                                                       uint32_t value2, PmcScopedSymcmt* symcmt);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_scoped_symcmt_ext(uint16_t handle, uint32_t object, uint32_t value1,
                                                           uint32_t value2, uint32_t value3,
                                                           PmcScopedSymcmt* symcmt);
/* `mode` is 0 or 1. */
KALEP_EXPORT int16_t KALEP_CALL pmc_write_scoped_symcmt(uint16_t handle, uint32_t object, uint32_t value1,
                                                        uint32_t value2, const PmcScopedSymcmt* symcmt,
                                                        uint8_t mode);
/* `value2` is sent, and becomes the PMC's answer. */
KALEP_EXPORT int16_t KALEP_CALL pmc_change_scoped_symcmt(uint16_t handle, uint32_t object, uint32_t value1,
                                                         uint32_t* value2, const PmcScopedSymcmt* symcmt);
KALEP_EXPORT int16_t KALEP_CALL pmc_delete_scoped_symcmt(uint16_t handle, uint32_t object, uint32_t value1,
                                                         uint32_t value2);

/* ---- Lists of symbols and comments -------------------------------------------------------------------- */

/* Of an address and its bits 0 to 7: nine buffers, each of this size. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_all_associated_symbols(uint16_t handle, uint32_t address,
                                                               char** symbols, int32_t size);

/* A text, or NULL, with two bytes that the PMC knows. */
typedef struct {
    const char* text;
    uint8_t bytes[2];
} PmcTextKey;

/* Where a list begins. It is changed: the next call goes on behind the last entry that was read. RC_OK
 * with fewer entries than wanted, or none: the list ends there. */
typedef struct {
    uint32_t mode; /* 1: from `position` on */
    uint32_t words[2];
    uint32_t position; /* of an entry, or with mode 2 the address of a text */
} PmcSearchKey;

typedef struct {
    PmcSearchKey* key;
    uint32_t words[4]; /* bit 0 of the last one: backwards */
    const PmcTextKey* text;
} PmcMultipleRequest;

typedef struct {
    uint32_t words[4]; /* the first one is the entry's position */
    char* symbol;
    char* comment;
} PmcSymcmtItem;

typedef struct {
    uint32_t count; /* of items wanted, then of those that were read: set it for each call */
    uint32_t symbol_size;
    uint32_t comment_size; /* both together at most 368 */
    uint32_t word;         /* for the PMC */
    PmcSymcmtItem* items;
} PmcMultipleSymcmts;

KALEP_EXPORT int16_t KALEP_CALL pmc_get_multiple_symcmts(uint16_t handle, uint32_t object,
                                                         const PmcMultipleRequest* request,
                                                         PmcMultipleSymcmts* symcmts);

/* Of an address and its bits, with their comments. RC_NOT_READY when the PMC doesn't tell all of them: don't
 * call again for the rest, as each call begins anew. */
typedef struct {
    int32_t symbol_size;
    int32_t comment_size;
    uint32_t value1, value2; /* for the PMC */
    uint32_t head;           /* this and the next two are from the PMC */
    uint32_t bits[8];
    uint32_t tail[2];
    char* symbol;
    char* comment;
    char* bit_symbols[8];
    char* bit_comments[8];
} PmcAssocSymcmts;

KALEP_EXPORT int16_t KALEP_CALL pmc_get_all_associated_symcmts(uint16_t handle, uint32_t object,
                                                               uint32_t value1, uint32_t value2,
                                                               const PmcTextKey* key,
                                                               PmcAssocSymcmts* symcmts);

/* ---- Messages ----------------------------------------------------------------------------------------- */

/* The messages that the sequence program raises. `object` holds them (PMC_MESSAGES); 0 reads those of the
 * selected path. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_message_entry_count(uint16_t handle, uint32_t object,
                                                            uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_message_data_size(uint16_t handle, uint32_t object, uint32_t* size);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_message_remain_memory(uint16_t handle, uint32_t object,
                                                              uint32_t* size);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_message_maximum_size(uint16_t handle, uint32_t* size);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_message_entry_address(uint16_t handle, uint32_t value,
                                                              uint32_t* address);
KALEP_EXPORT int16_t KALEP_CALL pmc_search_message_entry_position(uint16_t handle, uint32_t value,
                                                                  uint32_t* position);
/* `data` gets up to 476 bytes, maybe without a terminator: fill 477 with zeros before. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_message_entry_data(uint16_t handle, uint32_t object,
                                                            uint32_t position, char* data);
/* `text` has at most 475 characters. */
KALEP_EXPORT int16_t KALEP_CALL pmc_write_message_entry(uint16_t handle, uint32_t object, uint32_t position,
                                                        const char* text);
KALEP_EXPORT int16_t KALEP_CALL pmc_delete_message_entry(uint16_t handle, uint32_t object, uint32_t position);
KALEP_EXPORT int16_t KALEP_CALL pmc_delete_all_message_data(uint16_t handle, uint32_t object);

/* A title and the two values that belong to it. The values may be left out (NULL). pmc_rdmessagetitle reads
 * the one with `value3` 0x80000000. From here on, `object` is one for PMC_MESSAGE_TEXTS, or 0. */
KALEP_EXPORT int16_t KALEP_CALL pmc_rdmessagetitle(uint16_t handle, int32_t size, char* title);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_message_title(uint16_t handle, uint32_t object, char* title,
                                                       int32_t size, uint32_t* value1, uint32_t* value2);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_message_title2(uint16_t handle, uint32_t object, char* title,
                                                        int32_t size, uint32_t* value1, uint32_t* value2,
                                                        uint32_t value3);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_message_info(uint16_t handle, uint32_t object, char* text,
                                                      int32_t size, uint32_t value);
/* `text` gets up to 257 bytes, maybe without a terminator: fill 258 with zeros before. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_multi_lang_message_data(uint16_t handle, uint32_t object,
                                                                 uint32_t value1, uint32_t value2,
                                                                 char* text);

/* ---- Titles ------------------------------------------------------------------------------------------- */

/* Of a sequence program: its builder, machine and date, as the PMC keeps them. `object` holds them
 * (PMC_TITLE); 0 reads those of the selected program.
 *
 * The PMC keeps 32 characters of a text, but 16 of text7, 4 of text4 and text11, 2 of text5 and 6 of text12.
 * In PmcTitle2, a full text4 or text5 has no terminator. A write replaces all texts: read them before. */
typedef struct {
    char text1[48];
    char text2[48];
    char text3[48];
    char text4[8];
    char text5[4];
    char text6[48];
    char text7[32];
    char text8[48];
    char text9[48];
    char text10[48];
} PmcTitle;

typedef struct {
    char text1[48];
    char text2[48];
    char text3[48];
    char text4[4];
    char text11[12];
    char text5[2];
    char text12[14];
    char text6[48];
    char text7[32];
    char text8[48];
    char text9[48];
    char text10[48];
} PmcTitle2;

KALEP_EXPORT int16_t KALEP_CALL pmc_rdpmctitle(uint16_t handle, PmcTitle* title);
KALEP_EXPORT int16_t KALEP_CALL pmc_rdpmctitle2(uint16_t handle, PmcTitle2* title);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_title_data(uint16_t handle, uint32_t object, PmcTitle* title);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_title_data2(uint16_t handle, uint32_t object, PmcTitle2* title);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_title_data(uint16_t handle, uint32_t object, const PmcTitle* title);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_title_data2(uint16_t handle, uint32_t object,
                                                      const PmcTitle2* title);

/* ---- Searching ---------------------------------------------------------------------------------------- */

/* `object` holds what is searched: a ladder (PMC_SEQUENCE_PROGRAM), messages (PMC_MESSAGES), or symbols and
 * their comments (PMC_SYMBOLS). Here, 0 is refused unless told otherwise. */

/* Where a search goes on. The PMC reads and writes it. */
typedef struct {
    uint32_t words[8];
} PmcSearchPosition;

KALEP_EXPORT int16_t KALEP_CALL pmc_search_ladder_address(uint16_t handle, uint32_t object, uint32_t value1,
                                                          int8_t value2, PmcSearchPosition* position);
KALEP_EXPORT int16_t KALEP_CALL pmc_search_ladder_function(uint16_t handle, uint32_t object, uint32_t value,
                                                           PmcSearchPosition* position);
KALEP_EXPORT int16_t KALEP_CALL pmc_search_symcmt_string(uint16_t handle, uint32_t object, const char* text,
                                                         PmcSearchPosition* position);
KALEP_EXPORT int16_t KALEP_CALL pmc_search_message_string(uint16_t handle, uint32_t object, const char* text,
                                                          PmcSearchPosition* position);
KALEP_EXPORT int16_t KALEP_CALL pmc_search_scoped_symcmt_string(uint16_t handle, uint32_t object,
                                                                const char* text, uint32_t value,
                                                                PmcSearchPosition* position);

/* Symbols of several programs: from path `first` to path `last`, of which `current` is being searched. The
 * record is changed, and the next call goes on from there. `object` is one for PMC_ALL_SYMBOLS, or for
 * PMC_SYMBOLS on the path of `current`. `bytes` are `count` bytes that the PMC knows, or NULL and 0. */
typedef struct {
    uint32_t value1;
    uint32_t first;
    uint32_t value2[2];
    uint32_t last;
    uint32_t value3[2];
    uint32_t current;
    uint32_t value4[3];
} PmcSymbolSearch;

KALEP_EXPORT int16_t KALEP_CALL pmc_search_symbol_string(uint16_t handle, uint32_t object, const char* text,
                                                         uint32_t value, const PmcTextKey* key,
                                                         const uint8_t* bytes, int16_t count,
                                                         PmcSymbolSearch* search);

/* The PMC searches by itself; pmc_end_search_symbol ends that. `task` is an object for PMC_SYMBOL_SEARCH.
 * Here, `first`, `last` and `current` have the number of a program in their upper halves. */
typedef struct {
    uint32_t words[3];
} PmcSymbolSearchStatus;

typedef struct {
    uint32_t value1, value2;
    uint16_t value3, value4;
} PmcSymbolFound;

typedef struct {
    uint32_t count; /* the room, at most 39, then the symbols that came: set it for each call */
    PmcSymbolFound* symbols;
} PmcSymbolsFound;

KALEP_EXPORT int16_t KALEP_CALL pmc_start_search_symbol(uint16_t handle, uint32_t task, uint32_t object,
                                                        const char* text, uint32_t value,
                                                        const PmcTextKey* key, const uint8_t* bytes,
                                                        int16_t count, const PmcSymbolSearch* search);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_search_symbol_status(uint16_t handle, uint32_t task,
                                                             PmcSymbolSearchStatus* status);
/* RC_NOT_READY when more was found than there is room for: then `symbols` is full. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_search_symbol_result(uint16_t handle, uint32_t task,
                                                             PmcSymbolsFound* found);
KALEP_EXPORT int16_t KALEP_CALL pmc_end_search_symbol(uint16_t handle, uint32_t task);

/* The ladders of several programs. `object` may be 0. */
typedef struct {
    const char* text;  /* for the modes 4 and 5 */
    uint32_t program;  /* its number in the upper half, its path in the lower one */
    uint32_t words[5]; /* where the search goes on: the PMC reads and writes them */
} PmcMultiLadderSearch;

KALEP_EXPORT int16_t KALEP_CALL pmc_search_multi_ladder(uint16_t handle, uint32_t object, int32_t mode,
                                                        PmcMultiLadderSearch* search, uint8_t* found);

#endif
