/*
 * Sessions of remote clients, for the controller's function server.
 *
 *     int16_t error;
 *     uint16_t detail, detail2, summary[260];
 *     void* session = malloc(eth_workinit(NULL, 0, 0, &error, &detail, &detail2));
 *     eth_workinit(session, 0, 0, &error, &detail, &detail2);
 *     if (eth_init(session, summary, 0, &error, &detail, &detail2) > 0) {
 *         ...
 *         eth_exit(session, 0, &error, &detail, &detail2);
 *     }
 *
 * The server brings the memory of each session, and uses it in one thread at a time. A failed call answers
 * -1, with its result code in `error` and what was wrong in `detail` and `detail2`. Once a call has reported
 * RC_SIMULATOR_GONE, the session is closed, and reports nothing else until eth_workinit prepares it again.
 */
#ifndef KALEP_ETH_H
#define KALEP_ETH_H

#include <kalep/types.h>

/* ---- Sessions ----------------------------------------------------------------------------------------- */

/* Prepares the memory of a session that is not open, for a node from 0 to 127. Answers the bytes that it
 * needs, also without any memory. */
KALEP_EXPORT int32_t KALEP_CALL eth_workinit(void* session, uint16_t node, uint32_t reserved, int16_t* error,
                                             uint16_t* detail, uint16_t* detail2);

/* Opens the session. `summary` gets 520 bytes: what the node is, in big-endian words, and zeros after them.
 * Answers the bytes that the client is to have. */
KALEP_EXPORT int32_t KALEP_CALL eth_init(void* session, uint16_t* summary, uint16_t reserved, int16_t* error,
                                         uint16_t* detail, uint16_t* detail2);

/* Closes the session. Answers 0. */
KALEP_EXPORT int32_t KALEP_CALL eth_exit(void* session, uint32_t reserved, int16_t* error, uint16_t* detail,
                                         uint16_t* detail2);

/* ---- Requests ----------------------------------------------------------------------------------------- */

/* Executes the requests in a client's packet one after the other. `answer` needs room for 4950 bytes. Answers
 * the bytes written; with `code` 36 the packet is not read, and the answer is empty.
 *
 * Each request is answered with its own result. The packet fails as a whole, with RC_REMOTE_FAILED, when an
 * answer finds no room (`detail` 1) or a request is malformed (2). The requests before that one have been
 * executed. */
KALEP_EXPORT int32_t KALEP_CALL eth_remotecontrol(void* session, const void* packet, void* answer,
                                                  uint16_t code, int16_t* error, uint16_t* detail,
                                                  uint16_t* detail2);

/* Executes one request to the PMC, as it stands in a client's packet, and writes its answer. What the PMC
 * answers stands there. Returns 1 when the answer finds no room in `capacity`, 2 when the request is too
 * short, and the error of a session that is not open. */
KALEP_EXPORT int16_t KALEP_CALL PmcProcessCB(void* session, const void* request, void* response,
                                             uint32_t capacity);

/* ---- Not available ------------------------------------------------------------------------------------ */

/* Always -1. */
KALEP_EXPORT int32_t KALEP_CALL eth_getlockstat1(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t,
                                                 uint32_t);
KALEP_EXPORT int32_t KALEP_CALL eth_changelockstat1(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t,
                                                    uint32_t, uint32_t);
KALEP_EXPORT int32_t KALEP_CALL eth_getlockstat2(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, uint32_t,
                                                 uint32_t);
KALEP_EXPORT int32_t KALEP_CALL eth_changelockstat2(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t,
                                                    uint32_t, uint32_t);

#endif
