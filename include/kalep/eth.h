/*
 * Sessions of remote clients, for the controller's function server: it receives their packets, and the
 * library executes them. Give each client a thread of its own, with 256 KB of stack for these calls:
 *
 *     int16_t error;
 *     uint16_t detail, detail2, summary[260];
 *     uint8_t packet[65536], answer[4950];
 *     void* session = malloc(eth_workinit(NULL, 0, 0, &error, &detail, &detail2));
 *     eth_workinit(session, 0, 0, &error, &detail, &detail2);
 *     int32_t size = eth_init(session, summary, 0, &error, &detail, &detail2);
 *     if (size > 0) reply(client, summary, size);
 *     while (size > 0 && receive(client, packet, sizeof packet)) {
 *         size = eth_remotecontrol(session, packet, answer, 0, &error, &detail, &detail2);
 *         if (size > 0) reply(client, answer, size);
 *     }
 *     eth_exit(session, 0, &error, &detail, &detail2);
 *     free(session);
 *
 * receive() and reply() are the server's own: the first checks each packet as eth_remotecontrol wants it.
 *
 * A failed call answers -1, with its result code in `error` and what was wrong in `detail` and `detail2`.
 *
 * When the simulator ends, each session reports RC_SIMULATOR_GONE with its next call, and is closed by that.
 * All that the client had there is gone, so let it connect anew. Until the simulator is back, eth_init
 * reports RC_SIMULATOR_GONE, RC_NO_SHARED_MEMORY or RC_BUSY: try again, beginning with eth_workinit.
 *
 * Threads may also take turns with a session. But the thread that begins a transfer, or samples, has to live
 * until they end. Else they are lost, except programs for the memory card, and the next call answers as if
 * there were none. When another thread ends them, everybody on the PC waits until the one that began them
 * makes its next call, for whatever session: don't leave it idle.
 */
#ifndef KALEP_ETH_H
#define KALEP_ETH_H

#include <kalep/types.h>

/* ---- Sessions ----------------------------------------------------------------------------------------- */

/* Prepares the memory of a session that is not open, for a node from 0 to 127, which is the same for all
 * sessions of a process. Answers how many bytes a session needs; with NULL, it does nothing else. */
KALEP_EXPORT int32_t KALEP_CALL eth_workinit(void* session, uint16_t node, uint32_t reserved, int16_t* error,
                                             uint16_t* detail, uint16_t* detail2);

/* Opens the session. `summary` gets 520 bytes: what the node is, in big-endian words, and zeros after them.
 * Answers how many of them the client is to have. */
KALEP_EXPORT int32_t KALEP_CALL eth_init(void* session, uint16_t* summary, uint16_t reserved, int16_t* error,
                                         uint16_t* detail, uint16_t* detail2);

/* Closes the session, drops the transfer that is open, except in DNC operation (below), and starts the
 * histories again that the client has left stopped. It waits some seconds at most. Half a program may stay on
 * the memory card when another thread has begun to send it. Answers 0, or -1 when the session was closed
 * already, as by the end of the simulator: its memory is free either way. */
KALEP_EXPORT int32_t KALEP_CALL eth_exit(void* session, uint32_t reserved, int16_t* error, uint16_t* detail,
                                         uint16_t* detail2);

/* ---- Requests ----------------------------------------------------------------------------------------- */
/*
 * A packet is the number of its requests, then the requests; its answer is built alike. All numbers are
 * big-endian. The arguments have 4 bytes, the others 2:
 *
 *     request: length, class, path, command, 4 arguments, flags, length of the data, data
 *     answer:  length, class, path, command, result, detail, detail2, length of the data, data
 *
 * The first length is that of the whole request, at most 5000, or of the whole answer. Requests of class 2 go
 * to a PMC: the high byte of their `path` is its unit type, the low byte the number of a program (pmc.h).
 * Where there is no such program, they go to the first one. What the commands take and answer is known to the
 * clients: the server only hands it on.
 */

/* Executes the requests one after the other. The library follows their lengths wherever they lead: the server
 * checks first that all of them lie within what it has received. `answer` needs room for 4950 bytes. Answers
 * the bytes written; with `code` 36 the packet is not read, and the answer is empty.
 *
 * Each request has a result of its own. The packet fails as a whole, with RC_REMOTE_FAILED, when an answer
 * finds no room (`detail` 1) or a request is malformed (2). The requests before that one have been executed,
 * but nothing in `answer` is for the client. */
KALEP_EXPORT int32_t KALEP_CALL eth_remotecontrol(void* session, const void* packet, void* answer,
                                                  uint16_t code, int16_t* error, uint16_t* detail,
                                                  uint16_t* detail2);

/* Executes a single request as one to the PMC, as eth_remotecontrol does with those of class 2. It reads 28
 * bytes and the data that they announce, and writes one answer. Returns 0, or the error of a session that is
 * not open. 1 and 2 mean that it has done nothing: the answer finds no room in `capacity`, or the request is
 * too short. */
KALEP_EXPORT int16_t KALEP_CALL PmcProcessCB(void* session, const void* request, void* response,
                                             uint32_t capacity);

/* ---- What the server sees to -------------------------------------------------------------------------- */
/*
 * Clients can do more than look: command 1 starts the path's program, 4 deletes all programs of the path.
 * From those that may only look, accept no downloads, no DNC operation, and no requests but the commands 24
 * to 29, 32 to 38 and 833 (below): they read the state, alarms, the program, modal data, speeds and
 * positions. Check each request of a packet. While the controller hangs, most of these commands go on
 * answering old values: handles.h tells how the server notices that.
 *
 * While a session moves a program, in either direction, the transfers of others and many of their requests
 * wait; while it samples, their samples do. So end the session of a client that is silent or too slow.
 *
 * Calls wait without a limit, unless the session gets one by command 731. It sets the options of handles.h:
 * the first argument is the option, the data are its value in 4 bytes. LIBOPT_REQUEST_TIMING becomes 1,
 * LIBOPT_REQUEST_TIMEOUT the seconds. Clients can send it, too: a server that relies on its limit refuses
 * theirs for these two options. Files in FROM have limits of their own: a segment may take some 20 minutes.
 *
 * A controller may have an unlock code. Until the client has sent it by command 833, all other requests of
 * the session are answered RC_PROTECTED, also 731. Transfers and PmcProcessCB don't ask for it: a server that
 * wants more refuses them as long as command 24 is answered RC_PROTECTED. A wrong code is RC_PROTECTED, too,
 * and holds up only its own session, for a second: limit the sessions of one address, or hundreds of them
 * find the code within days.
 *
 * The code has eight digits, and is sent as 8 bytes: d5^s37, d3^s35, d0^s36, d6^s34, d1^s34, d7^s36, d4^s35,
 * d2^s37. d0 to d7 are the digits as characters, s34 to s37 bytes of the summary that eth_init gave.
 */

/* ---- Programs and files in segments ------------------------------------------------------------------- */

/* clang-format off */
/*
 * A session moves one thing at a time, for one path. What it is, the client names in 4 bytes and a text:
 *
 *     uint16_t type, path;   big-endian; path 0 stands for 1
 *     char text[];           at most 256 bytes, with a terminator, which the server makes sure of
 *
 *     type     text        what is moved
 *     0x8002   "0:NAME;"   a file in FROM; on its way to the controller, the name is not read
 *     0x800A   "0:NAME;"   the same in its other form
 *     0x8003   ":NAME;"    the SRAM, only to the client; ":NAME;:0" for its second form
 *     0x8009   "0:NAME"    a file with a short name; "20000:NAME": with the value 2 for the controller
 *     others   "N:NAME"    the letter N, and a program or other data of that type (programs.h)
 *              "O10-O20"   programs by their numbers, only to the client; also "O10", or "O10-" to the last
 *              ""          all programs; to the controller, whatever comes
 *
 * On the way to the controller, programs bring their numbers in their text (programs.h), whatever the name
 * says: a server that limits what clients may replace looks into the text.
 *
 * A segment that answers -1 has ended the transfer, and `error` tells how that went: it may be RC_OK.
 *
 * While a transfer is open, another start reports RC_BUSY; without one, segments and ends report
 * RC_NOT_AVAILABLE.
 */
/* clang-format on */

/* To the controller. The start answers 256, the others 0. A segment is taken whole.
 *
 * eth_terminatedownload and eth_abortdownload do the same: they keep what has come, even half a program, as
 * cnc_dwnend3 does (programs.h). To drop it, call eth_exit instead. A segment that fails with RC_OK in
 * `error` has kept it, too, such as one behind the closing "%" of a program. One that runs into the
 * session's time limit has dropped it.
 *
 * A file in FROM is written as it comes, and nothing takes that back, not even eth_exit. Where data are
 * missing, both ends write 0xFF and answer 0, as cnc_fromputend (files.h) does. */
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

/* DNC operation: the path runs a program while it comes, as with cnc_dncstart2 (programs.h). `program` gets
 * 64 bytes: the name of the program that the controller waits for, cut and without a zero when it is
 * longer. Until the end, the session's requests are answered RC_BUSY, except those to the PMC.
 *
 * Of `named`, only the path counts. It has to be the one that runs this program: on another one, a reset
 * goes unnoticed, and the machine may run the rest of the text as its next program.
 *
 * A segment returns when the controller has taken it, which may take as long as the machine cuts, whatever
 * the session's limit. Join small ones: they leave the machine little to run on. eth_terminatednc ends the
 * operation as cnc_dncend2 does with -1, eth_abortdnc with -32768.
 *
 * When the operator resets the path, the segment that waits or the next one answers -1. This ends the
 * operation, and also one that he has begun since: he has to begin that one again.
 *
 * eth_exit leaves the operation open, as its text may be complete. When the client has vanished in the
 * middle, call eth_abortdnc first, or the machine waits for more. Another thread may do so while a segment
 * waits for a machine that stands still: the segment fails at once. Call eth_exit when it has returned. */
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
