/*
 * Texts of the PMC: symbols and comments of its signals, messages and titles. For the address of a symbol,
 * see pmc_parse_string_into_pmc_address (pmc_signals.h).
 *
 * Everything here works on the path and program that the handle addresses, or on those of `object`, a
 * permission (pmc_permissions.h). Address the object's program all the same: else many functions answer
 * RC_PMC_CODE_19, and titles of messages are those of another path. The head of pmc.h holds here, too.
 *
 * RC_REJECTED: what is read has changed meanwhile, so read it again. An object that was wanted with 3 or 4 is
 * RC_REJECTED or RC_PMC_CODE_19 once somebody has changed it, until pmc_retrieve_permission is RC_OK.
 * RC_SYSTEM for a text that is too long to be sent, however often you try.
 *
 * Only the PMC knows whether positions begin with 0, writes replace entries, and deletions move the others.
 * Where there is no entry, a read can be RC_OK, with empty texts.
 */
#ifndef KALEP_PMC_TEXTS_H
#define KALEP_PMC_TEXTS_H

#include <kalep/types.h>

/* ---- Symbols and comments ----------------------------------------------------------------------------- */

/* In this section and the next two, `object` is for PMC_SYMBOLS; 0 reads the symbols and comments of the
 * addressed program. A size is that of the buffer, and a longer text is cut to it. 480 bytes are room for
 * any text. For a text that you don't want, pass NULL: with size 0, most functions write all of it. */

/* The symbol and the comment of a bit, or of a whole byte, by its address (pmc_signals.h). An address on
 * another path than the handle's is looked up in the first program there. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_symcmt_bit(uint16_t handle, uint32_t address, char* symbol,
                                                   int32_t symbol_size, char* comment, int32_t comment_size);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_symcmt_byte(uint16_t handle, uint32_t address, char* symbol,
                                                    int32_t symbol_size, char* comment, int32_t comment_size);

/* Those of an address that the values describe. The first function doesn't look at `program`: it takes the
 * first one of the path. */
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

/* The table of a program. The maximum sizes are the room that its longest texts need. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_symcmt_entry_count(uint16_t handle, uint32_t object, uint32_t* count);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_symcmt_data_size(uint16_t handle, uint32_t object, uint32_t* size1,
                                                         uint32_t* size2);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_symcmt_remain_memory(uint16_t handle, uint32_t object,
                                                             uint32_t* size);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_symcmt_maximum_size(uint16_t handle, uint32_t* size1,
                                                            uint32_t* size2);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_symbol_object_version(uint16_t handle, uint32_t object,
                                                              uint32_t* version);

/* Comments come in sets. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_available_comment_set(uint16_t handle, uint32_t object,
                                                              uint32_t* sets);
KALEP_EXPORT int16_t KALEP_CALL pmc_search_comment_set(uint16_t handle, uint32_t object, uint32_t value1,
                                                       uint32_t value2, uint32_t* set);
KALEP_EXPORT int16_t KALEP_CALL pmc_get_current_comment(uint16_t handle, uint32_t object, uint32_t* set);

/* An entry of the table. A read cuts no text: bring 480 bytes for each. A write takes at most 472 bytes for
 * all texts together, with their terminators. Only the PMC knows what becomes of texts that a write leaves
 * out: to keep one, write it, too. */
typedef struct {
    uint32_t address;      /* with its path (pmc_signals.h) */
    uint16_t kind;         /* 0 or 1 */
    int16_t comment_count; /* how many `comments` has; a read needs it, too, and leaves it */
    char* symbol;
    char* comments[1]; /* and the others; a write takes at most 20, else RC_DATA */
} PmcSymcmtEntry;

KALEP_EXPORT int16_t KALEP_CALL pmc_read_symcmt_entry(uint16_t handle, uint32_t object, uint32_t position,
                                                      PmcSymcmtEntry* entry);
/* `mode` is 0 or 1. */
KALEP_EXPORT int16_t KALEP_CALL pmc_write_symcmt_entry(uint16_t handle, uint32_t object, uint32_t position,
                                                       const PmcSymcmtEntry* entry, uint8_t mode);
KALEP_EXPORT int16_t KALEP_CALL pmc_delete_symcmt_entry(uint16_t handle, uint32_t object, int32_t position);
KALEP_EXPORT int16_t KALEP_CALL pmc_delete_all_symcmt_data(uint16_t handle, uint32_t object);
/* These two can't take `object` 0. What they answer when nothing is found, only the PMC knows. */
KALEP_EXPORT int16_t KALEP_CALL pmc_search_symcmt_entry_position(uint16_t handle, uint32_t object,
                                                                 uint32_t value1, int8_t value2,
                                                                 uint32_t* position, uint8_t* flag);
KALEP_EXPORT int16_t KALEP_CALL pmc_search_symcmt_entry_by_symbol(uint16_t handle, uint32_t object,
                                                                  const char* symbol, uint32_t* position);

/* ---- Symbols with a scope of their own ---------------------------------------------------------------- */

/* These hold only in a part of a program. What the values mean, the PMC knows: `value1` of one function
 * need not be that of another. Values behind a pointer are sent, and become answers. A read cuts no text,
 * and is RC_NOT_READY when the PMC doesn't tell all of them. A write takes texts of up to 455 characters.
 * When a write or a change fails, it may have stored some. */
typedef struct {
    uint32_t words[3];
    int16_t comment_count; /* how many `comments` has; a read needs it, too */
    uint8_t byte;
    uint8_t reserved;
    char* symbol;
    char* comments[1]; /* and the others; a read fills at most 20, a write of more is RC_DATA */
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
KALEP_EXPORT int16_t KALEP_CALL pmc_change_scoped_symcmt(uint16_t handle, uint32_t object, uint32_t value1,
                                                         uint32_t* value2, const PmcScopedSymcmt* symcmt);
KALEP_EXPORT int16_t KALEP_CALL pmc_delete_scoped_symcmt(uint16_t handle, uint32_t object, uint32_t value1,
                                                         uint32_t value2);

/* ---- Lists of symbols and comments -------------------------------------------------------------------- */

/* The symbols of an address and its bits 0 to 7, into nine buffers of `size`. Address its path first. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_all_associated_symbols(uint16_t handle, uint32_t address,
                                                               char** symbols, int32_t size);

/* A text, or NULL, with two bytes that the PMC knows. A pointer to this record may be NULL, too. */
typedef struct {
    const char* text;
    uint8_t bytes[2];
} PmcTextKey;

/* Where a list begins. The call changes it, so that the next one goes on behind the last entry that was read.
 * After a failure, set it anew, or entries may be missing. The list has ended when a call is RC_OK with fewer
 * entries than wanted. */
typedef struct {
    uint32_t mode; /* 1: from `position` on */
    uint32_t words[2];
    uint32_t position; /* of an entry; with mode 2, a pointer to your text */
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

/* The symbols and comments of an address and of its bits. RC_NOT_READY when the PMC doesn't tell all of them:
 * don't try again, for each call begins anew. */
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

/* The messages that sequence programs raise. All programs of a path share them. `object` is for PMC_MESSAGES;
 * 0 reads those of the addressed path. The maximum size is the room that the longest one needs. */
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
/* `data` gets up to 476 bytes, maybe without a terminator: fill 480 with zeros before. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_message_entry_data(uint16_t handle, uint32_t object,
                                                            uint32_t position, char* data);
/* `text` has at most 475 characters. Only the PMC knows whether it takes the `data` of a read. */
KALEP_EXPORT int16_t KALEP_CALL pmc_write_message_entry(uint16_t handle, uint32_t object, uint32_t position,
                                                        const char* text);
KALEP_EXPORT int16_t KALEP_CALL pmc_delete_message_entry(uint16_t handle, uint32_t object, uint32_t position);
KALEP_EXPORT int16_t KALEP_CALL pmc_delete_all_message_data(uint16_t handle, uint32_t object);

/* From here on, `object` is for PMC_MESSAGE_TEXTS, or 0. Texts are cut to `size` bytes, terminator included.
 * With the title of the messages come two values, whose pointers may be NULL. pmc_rdmessagetitle does what
 * pmc_read_message_title2 does with `object` 0 and `value3` 0x80000000. */
KALEP_EXPORT int16_t KALEP_CALL pmc_rdmessagetitle(uint16_t handle, int32_t size, char* title);
/* If this stays RC_SYSTEM, the next function may still read the title. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_message_title(uint16_t handle, uint32_t object, char* title,
                                                       int32_t size, uint32_t* value1, uint32_t* value2);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_message_title2(uint16_t handle, uint32_t object, char* title,
                                                        int32_t size, uint32_t* value1, uint32_t* value2,
                                                        uint32_t value3);
KALEP_EXPORT int16_t KALEP_CALL pmc_read_message_info(uint16_t handle, uint32_t object, char* text,
                                                      int32_t size, uint32_t value);
/* `text` gets up to 257 bytes, maybe without a terminator: fill 260 with zeros before. */
KALEP_EXPORT int16_t KALEP_CALL pmc_read_multi_lang_message_data(uint16_t handle, uint32_t object,
                                                                 uint32_t value1, uint32_t value2,
                                                                 char* text);

/* ---- Titles ------------------------------------------------------------------------------------------- */

/* The title of a sequence program: its builder, machine, date and others, as the PMC keeps them. `object`
 * is for PMC_TITLE; 0 reads the title of the addressed program.
 *
 * The PMC keeps 32 characters of a text, or as many as the comment at its field says. A write replaces all
 * texts: read them before, and clear a field before you put a new text into it, as what stands behind a
 * terminator is sent, too. Best write a PmcTitle2: what becomes of the texts that PmcTitle lacks, only the
 * PMC knows. */
typedef struct {
    char text1[48];
    char text2[48];
    char text3[48];
    char text4[8]; /* 4 characters */
    char text5[4]; /* 2 */
    char text6[48];
    char text7[32]; /* 16 */
    char text8[48];
    char text9[48];
    char text10[48];
} PmcTitle;

typedef struct {
    char text1[48];
    char text2[48];
    char text3[48];
    char text4[4];   /* 4: no room for a terminator */
    char text11[12]; /* 4 */
    char text5[2];   /* 2: the same */
    char text12[14]; /* 6 */
    char text6[48];
    char text7[32]; /* 16 */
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

/* `object` is for what is searched: PMC_SEQUENCE_PROGRAM for ladders, PMC_MESSAGES, or PMC_SYMBOLS for
 * symbols and their comments. It can't be 0, unless told otherwise. How the PMC tells that there is nothing
 * more to find is up to it: limit how often you call. */

/* Where a search begins, then where it goes on: each call changes it. The PMC alone knows the words. */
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

/* Searches the symbols of several programs, from path `first` to path `last`; `current` is where the search
 * is. The call changes the record, and the next one goes on there. `object` is for PMC_ALL_SYMBOLS, or for
 * PMC_SYMBOLS on the path of `current`. `bytes` has `count` bytes, or is NULL with 0. */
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

/* The same, but the PMC searches by itself: end it in any case. `task` is for PMC_SYMBOL_SEARCH, wanted with
 * 12. Here, `first`, `last` and `current` have the number of a program in their upper halves. */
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
/* RC_NOT_READY when more was found than there is room for: then `symbols` is full. Only the PMC knows whether
 * the next call goes on behind them. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_search_symbol_result(uint16_t handle, uint32_t task,
                                                             PmcSymbolsFound* found);
KALEP_EXPORT int16_t KALEP_CALL pmc_end_search_symbol(uint16_t handle, uint32_t task);

/* Searches the ladders of several programs. `object` may be 0. What the modes are, the PMC knows. `found`
 * is 0 when nothing was found. */
typedef struct {
    const char* text;  /* for the modes 4 and 5 */
    uint32_t program;  /* where the search is: number in the upper half, path in the lower one */
    uint32_t words[5]; /* where the search goes on: the PMC reads and writes them */
} PmcMultiLadderSearch;

KALEP_EXPORT int16_t KALEP_CALL pmc_search_multi_ladder(uint16_t handle, uint32_t object, int32_t mode,
                                                        PmcMultiLadderSearch* search, uint8_t* found);

#endif
