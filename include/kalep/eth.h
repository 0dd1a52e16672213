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
 * The server brings the memory of each session, and uses it in one thread at a time. What a client begins, a
 * transfer or samples, belongs to the thread that began it: others may go on with it and end it, but the
 * controller's queue is free only when that thread calls the next time, for whatever session, or ends. So
 * keep a session to one thread where you can, and let no thread sleep for long after it served one.
 *
 * A failed call answers -1, with its result code in `error` and what was wrong in `detail` and `detail2`.
 * Once a call has reported RC_SIMULATOR_GONE, the session is closed, and reports nothing else until
 * eth_workinit prepares it again.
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

/* ---- Programs and files in segments ------------------------------------------------------------------- */
/*
 * A session moves one thing at a time, for one path. What it is, the client names in 4 bytes and a text:
 *
 *     uint16_t type, path;   big-endian; path 0 stands for 1
 *     char text[];           at most 256 bytes, with a terminator
 *
 *     type     text            what is moved
 *     0x8002   "0:NAME;"       a file in FROM; 0x800A: in its other form
 *     0x8003   ":NAME;"        the SRAM, only to the client; ":NAME;:0" for its second form
 *     0x8009   "0:NAME"        a file with a short name; "20000:NAME": with the value 2 for the controller
 *     others   "N:NAME"        a program, or other data of that type (cnc_upstart3)
 *              "O10-O20"       programs by their numbers, only to the client; also "O10", "O10-" and ""
 *
 * A transfer ends with the call that tells so, or with a segment that fails. That answers -1, and `error`
 * tells how the end went: on the way to the controller also RC_OK, when only the segment was refused. Only a
 * start that succeeds wants an end. While a transfer is open, another start reports RC_BUSY; without one,
 * segments and ends report RC_NOT_AVAILABLE. The thread that starts a transfer makes its other calls, too.
 */

/* To the controller. Answers 256, then 0 for each segment, which is taken whole. */
KALEP_EXPORT int32_t KALEP_CALL eth_initiatedownload(void* session, const void* named, uint32_t, uint32_t,
                                                     int16_t* error, uint16_t* detail, uint16_t* detail2);
KALEP_EXPORT int32_t KALEP_CALL eth_downloadsegment(void* session, const void* data, uint16_t length,
                                                    uint32_t, int16_t* error, uint16_t* detail,
                                                    uint16_t* detail2);
KALEP_EXPORT int32_t KALEP_CALL eth_terminatedownload(void* session, uint32_t, int16_t* error,
                                                      uint16_t* detail, uint16_t* detail2);
KALEP_EXPORT int32_t KALEP_CALL eth_abortdownload(void* session, uint32_t, int16_t* error, uint16_t* detail,
                                                  uint16_t* detail2);

/* To the client. `size` gets 4 bytes: the length of a file in FROM as a big-endian number, else 0. Answers
 * 256, then the bytes of each segment: at most 1450. `more` is 0 with the last one, which ends the upload. */
KALEP_EXPORT int32_t KALEP_CALL eth_initiateupload(void* session, const void* named, void* size, uint32_t,
                                                   int16_t* error, uint16_t* detail, uint16_t* detail2);
KALEP_EXPORT int32_t KALEP_CALL eth_uploadsegment(void* session, void* buffer, uint32_t, uint8_t* more,
                                                  int16_t* error, uint16_t* detail, uint16_t* detail2);
KALEP_EXPORT int32_t KALEP_CALL eth_abortupload(void* session, uint32_t, int16_t* error, uint16_t* detail,
                                                uint16_t* detail2);

/* A program that the path runs while it comes. Only the path of `named` counts; `program` gets 64 bytes: the
 * name that the controller gives it. A segment returns when the controller has taken it, which may take as
 * long as the machine cuts. */
KALEP_EXPORT int32_t KALEP_CALL eth_initiatednc(void* session, const void* named, char* program, uint32_t,
                                                int16_t* error, uint16_t* detail, uint16_t* detail2);
KALEP_EXPORT int32_t KALEP_CALL eth_dncsegment(void* session, const void* data, uint16_t length, uint32_t,
                                               int16_t* error, uint16_t* detail, uint16_t* detail2);
KALEP_EXPORT int32_t KALEP_CALL eth_terminatednc(void* session, uint32_t, int16_t* error, uint16_t* detail,
                                                 uint16_t* detail2);
KALEP_EXPORT int32_t KALEP_CALL eth_abortdnc(void* session, uint32_t, int16_t* error, uint16_t* detail,
                                             uint16_t* detail2);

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
