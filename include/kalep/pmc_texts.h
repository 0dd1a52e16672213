/*
 * Texts of the PMC: symbols and comments of its signals, messages and titles.
 *
 * Everything here works on the path and program that the handle addresses (pmc_select_pmc), or on an object
 * of pmc_permissions.h that a function is given.
 */
#ifndef KALEP_PMC_TEXTS_H
#define KALEP_PMC_TEXTS_H

#include <kalep/types.h>

/* ---- Symbols and comments ----------------------------------------------------------------------------- */

/* Buffers for texts may be NULL. A size is that of the buffer, and a longer text is cut to it. */

/* Of an address (pmc_signals.h): of a bit, or of its byte. Without a size (0) the buffer is long enough, and
 * a negative one leaves the text out. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_symcmt_bit(uint16_t handle, uint32_t address, char* symbol,
                                                   int32_t symbol_size, char* comment, int32_t comment_size);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_symcmt_byte(uint16_t handle, uint32_t address, char* symbol,
                                                    int32_t symbol_size, char* comment, int32_t comment_size);

/* Of an address that the PMC describes. Size 0 leaves a text out. The first function takes the first program.
 */
typedef struct {
    uint8_t path;
    uint8_t program;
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

/* The table of a program, which `object` holds; 0 for the selected one. RC_REJECTED when it was changed while
 * it was read. */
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

/* An entry of the table. For reading, each buffer needs room for its text: 476 bytes are always enough. */
typedef struct {
    uint32_t address;
    uint16_t kind; /* 0 or 1 */
    int16_t comment_count;
    char* symbol;
    char* comments[1]; /* and the others; only the first 20 can be written */
} PmcSymcmtEntry;

KALEP_EXPORT int16_t KALEP_CALL pmc_read_symcmt_entry(uint16_t handle, uint32_t object, uint32_t position,
                                                      PmcSymcmtEntry* entry);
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
 * characters. */
typedef struct {
    uint32_t words[3];
    int16_t comment_count;
    uint8_t byte;
    uint8_t reserved;
    char* symbol;
    char* comments[1]; /* and the others; only the first 20 are read and written */
} PmcScopedSymcmt;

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

/* A text with two bytes that the PMC knows. */
typedef struct {
    const char* text;
    uint8_t bytes[2];
} PmcTextKey;

/* Where a list begins. It is changed: the next call goes on behind the last entry that was read. */
typedef struct {
    uint32_t mode;
    uint32_t words[2];
    uint32_t position; /* of an entry, or with mode 2 the address of a text */
} PmcSearchKey;

typedef struct {
    PmcSearchKey* key;
    uint32_t words[4]; /* bit 0 of the last one: backwards */
    const PmcTextKey* text;
} PmcMultipleRequest;

typedef struct {
    uint32_t words[4];
    char* symbol;
    char* comment;
} PmcSymcmtItem;

typedef struct {
    uint32_t count; /* of items wanted, then of those that were read */
    uint32_t symbol_size;
    uint32_t comment_size; /* both together at most 368 */
    uint32_t word;
    PmcSymcmtItem* items;
} PmcMultipleSymcmts;

KALEP_EXPORT int16_t KALEP_CALL pmc_get_multiple_symcmts(uint16_t handle, uint32_t object,
                                                         const PmcMultipleRequest* request,
                                                         PmcMultipleSymcmts* symcmts);

/* Of an address and its bits, with their comments. RC_NOT_READY when the PMC has no more of them to tell. */
typedef struct {
    int32_t symbol_size;
    int32_t comment_size;
    uint32_t value1, value2;
    uint32_t head;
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

/* The messages that the sequence program raises. */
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
/* `data` must have room for the longest one: pmc_get_message_maximum_size. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_message_entry_data(uint16_t handle, uint32_t object,
                                                            uint32_t position, char* data);
KALEP_EXPORT int16_t KALEP_CALL pmc_write_message_entry(uint16_t handle, uint32_t object, uint32_t position,
                                                        const char* text);
KALEP_EXPORT int16_t KALEP_CALL pmc_delete_message_entry(uint16_t handle, uint32_t object, uint32_t position);
KALEP_EXPORT int16_t KALEP_CALL pmc_delete_all_message_data(uint16_t handle, uint32_t object);

/* A title and the two values that belong to it. The values may be left out (NULL). */
KALEP_EXPORT int16_t KALEP_CALL pmc_rdmessagetitle(uint16_t handle, int32_t size, char* title);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_message_title(uint16_t handle, uint32_t object, char* title,
                                                       int32_t size, uint32_t* value1, uint32_t* value2);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_message_title2(uint16_t handle, uint32_t object, char* title,
                                                        int32_t size, uint32_t* value1, uint32_t* value2,
                                                        uint32_t value3);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_message_info(uint16_t handle, uint32_t object, char* text,
                                                      int32_t size, uint32_t value);
/* At most 257 bytes. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_multi_lang_message_data(uint16_t handle, uint32_t object,
                                                                 uint32_t value1, uint32_t value2,
                                                                 char* text);

/* ---- Titles ------------------------------------------------------------------------------------------- */

/* Of a sequence program: its builder, machine and date, as the PMC keeps them. */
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

/* Symbols of several programs. `first`, `current` and `last` are paths; for pmc_start_search_symbol they have
 * the number of a program in their upper half. */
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

/* The PMC searches by itself. `task` is an object for PMC_SYMBOL_SEARCH. */
typedef struct {
    uint32_t words[3];
} PmcSymbolSearchStatus;

typedef struct {
    uint32_t value1, value2;
    uint16_t value3, value4;
} PmcSymbolFound;

typedef struct {
    uint32_t count; /* for which there is room, then of those that were found */
    PmcSymbolFound* symbols;
} PmcSymbolsFound;

KALEP_EXPORT int16_t KALEP_CALL pmc_start_search_symbol(uint16_t handle, uint32_t task, uint32_t object,
                                                        const char* text, uint32_t value,
                                                        const PmcTextKey* key, const uint8_t* bytes,
                                                        int16_t count, const PmcSymbolSearch* search);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_search_symbol_status(uint16_t handle, uint32_t task,
                                                             PmcSymbolSearchStatus* status);
/* RC_NOT_READY when more was found than there is room for. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_search_symbol_result(uint16_t handle, uint32_t task,
                                                             PmcSymbolsFound* found);
KALEP_EXPORT int16_t KALEP_CALL pmc_end_search_symbol(uint16_t handle, uint32_t task);

/* The ladders of several programs. */
typedef struct {
    const char* text; /* for the modes 4 and 5 */
    uint32_t program; /* its number in the upper half, its path in the lower one */
    uint32_t words[5];
} PmcMultiLadderSearch;

KALEP_EXPORT int16_t KALEP_CALL pmc_search_multi_ladder(uint16_t handle, uint32_t object, int32_t mode,
                                                        PmcMultiLadderSearch* search, uint8_t* found);

#endif
