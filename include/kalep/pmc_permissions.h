/*
 * Permissions for the objects of the PMC: its sequence programs, symbols, messages and others.
 *
 * Whoever changes an object, or has the PMC work on it, asks for a permission first and returns it
 * afterwards:
 *
 *     uint32_t object;
 *     if (pmc_request_permission(handle, PMC_SYMBOLS, 5, &object) == RC_OK) {
 *         ...
 *         pmc_return_permission(handle, object);
 *     }
 *
 * Other functions take the number that `object` gets. A handle that is freed returns what it has. After
 * RC_TIMEOUT you have no permission: if the PMC gives one late, it goes back by itself. A change may be
 * lost at power off unless you also write it to the flash ROM (pmc_programs.h).
 *
 *     RC_PMC_CODE_18   the object can't be had. The first detail of pmc_getdtailerr tells why: 4, there is no
 *                      such object; 6, somebody uses or changes it, maybe this handle itself
 *     RC_PMC_CODE_19   the handle has no such permission, or one for something else, or it addresses another
 *                      path or program than that of the object
 *     8                there are too many permissions
 *
 * Most functions that only read take 0, too, for the object of the path and program that the handle
 * addresses. RC_REJECTED then means that somebody is changing it: read it again later or, if it is you,
 * with your own object. RC_DATA: there is none. Changes between two calls go unnoticed with 0: to read a
 * list in several calls, use an object wanted with 3.
 */
#ifndef KALEP_PMC_PERMISSIONS_H
#define KALEP_PMC_PERMISSIONS_H

#include <kalep/types.h>

/* ---- Objects ------------------------------------------------------------------------------------------ */

/* Kinds. The PMC knows more of them. */
enum {
    /* Each program has its own. */
    PMC_TITLE = 2,
    PMC_SYMBOLS = 5, /* with their comments */
    PMC_SEQUENCE_PROGRAM = 6,
    PMC_SYSTEM_PARAMETERS = 7,

    /* Each path has its own. */
    PMC_IO_ASSIGNMENT = 3,
    PMC_MESSAGES = 4,
    PMC_DATA_TABLE = 16, /* how it is divided */
    PMC_EXTRA_RELAYS = 25,
    PMC_OVERRIDES = 161,     /* a task of the PMC */
    PMC_MESSAGE_TEXTS = 180, /* in several languages */

    /* There is one for all paths. */
    PMC_ALL_SYMBOLS = 8,
    PMC_IO_CHAIN = 181,

    /* Tasks of the PMC, for all paths. The handles of a process share them: run one of each at a time. */
    PMC_CROSS_REFERENCE = 162,
    PMC_SUBPROGRAM_LIST = 163,
    PMC_SYMBOL_SEARCH = 164,
    PMC_MULTIPLE_CHECK = 165
};

/* ---- Requests ----------------------------------------------------------------------------------------- */

/* Ask for an object of the path and program that the handle addresses. `code` is what it is wanted for:
 *
 *     1, 2        to read it while nobody has it with 5, 6 or 14, as for a backup
 *     3, 4        to read it until somebody changes it
 *     10, 15      to read it, changed or not
 *     5, 6, 14    to read and write it while nobody has it with 1, 2, 5, 6 or 14
 *     7, 11       to write it, whatever others have it for
 *     12          for a task
 *     8, 9, 13    only to check whether it can be had: `object` is 0 then
 *
 * 5, 7 and 11 need an object that is there already. Which objects want a password, the PMC alone knows. */
KALEP_EXPORT int16_t KALEP_CALL pmc_request_permission(uint16_t handle, uint32_t kind, uint32_t code,
                                                       uint32_t* object);
KALEP_EXPORT int16_t KALEP_CALL pmc_request_permission_with_passwd(uint16_t handle, uint32_t kind,
                                                                   uint32_t code, const char* password,
                                                                   uint32_t* object);

/* Gives an object back, whatever path and program the handle addresses. After RC_BUSY, RC_SYSTEM or
 * RC_TIMEOUT, call again until it is RC_OK or RC_PMC_CODE_19. */
KALEP_EXPORT int16_t KALEP_CALL pmc_return_permission(uint16_t handle, uint32_t object);

/* RC_OK when the PMC would give the object now. `object` is 0, or one that you have: then `kind` and `code`
 * must be those that it was wanted with. */
KALEP_EXPORT int16_t KALEP_CALL pmc_check_permission(uint16_t handle, uint32_t kind, uint32_t code,
                                                     uint32_t object);
KALEP_EXPORT int16_t KALEP_CALL pmc_check_permission_with_passwd(uint16_t handle, uint32_t kind,
                                                                 uint32_t code, const char* password,
                                                                 uint32_t object);

/* Wants the object for something else from now on; it keeps its number. A refusal, such as RC_DATA for the
 * codes 8, 9 and 13, changes nothing. If you have read it with 3 or 4, read it again before you write: this
 * call hides what others have changed meanwhile. */
KALEP_EXPORT int16_t KALEP_CALL pmc_change_operation(uint16_t handle, uint32_t code, uint32_t* object);
KALEP_EXPORT int16_t KALEP_CALL pmc_change_operation_with_passwd(uint16_t handle, uint32_t code,
                                                                 const char* password, uint32_t* object);

/* Asks for a new object, and binds up to 8 others to it. Their list ends with a 0, or after the eighth.
 * Return each of them, too. What the binding changes, the PMC alone knows. */
KALEP_EXPORT int16_t KALEP_CALL pmc_exchange_permission(uint16_t handle, uint32_t kind, uint32_t code,
                                                        const uint32_t* objects, uint32_t* object);

/* Frees an object, whoever has it, even a program that ended without giving it back. */
KALEP_EXPORT int16_t KALEP_CALL pmc_force_release_object(uint16_t handle, uint32_t kind);

/* ---- Changes ------------------------------------------------------------------------------------------ */

/* Whether an object that was wanted with 3 or 4 is as it was then; for other codes, always RC_OK. Once it
 * has changed, this and most functions that read it answer RC_REJECTED, until pmc_retrieve_permission takes
 * it as it is now. `same_object` gets its number. RC_PMC_CODE_18: it is being changed, or gone (detail 4).
 * Changes of tasks, such as PMC_OVERRIDES, go unnoticed here and below, and so do those of PMC_ALL_SYMBOLS
 * outside the first program of each path. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_permission_status(uint16_t handle, uint32_t object);
KALEP_EXPORT int16_t KALEP_CALL pmc_retrieve_permission(uint16_t handle, uint32_t object,
                                                        uint32_t* same_object);

/* A counter that goes up with each change, from 255 back to 0. It is 0, too, for an object that the handle
 * doesn't have, and for one that was wanted with 3 or 4 and has changed. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_object_version(uint16_t handle, uint32_t object, uint32_t* version);
/* The same without an object. `path` is a path, with the place of a program (pmc.h) from bit 16 on. Place 0
 * of the addressed path stands for the addressed program. */
KALEP_EXPORT int16_t KALEP_CALL pmc_get_object_update_counter(uint16_t handle, uint32_t path, uint32_t kind,
                                                              uint32_t* counter);

#endif
