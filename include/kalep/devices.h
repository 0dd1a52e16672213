/*
 * Programs and data that the controller itself sends to a device or file ("punch") or fetches from there
 * ("read"). A punch may replace what is there, a read the controller's own programs and data.
 *
 * Everything here speaks of the handle's path (cnc_setpath). Where you name no folder, you may get only the
 * programs of the current one: a backup needs a file for each path and folder.
 *
 * How a text names a device or a file is up to the controller. RC_DATA: one is missing, wrong or too long.
 * Functions with "bg" in their names use the memory of background editing. A name that they write is that of
 * what was read, and needs 256 bytes.
 *
 * Most functions last until the transfer is over. Switch the handle's time-out off for them
 * (LIBOPT_REQUEST_TIMING 0): it would break off a long transfer half-way. Those with "start" in their names
 * only start it, and those with "end" collect it, both without a time-out:
 *
 *     int16_t result, failed = cnc_start_async_punch_prog3(handle, "O10,O20", device);
 *     if (failed == RC_OK)
 *         while ((failed = cnc_end_async_punch_prog3(handle, "O10,O20", &result)) == RC_BUSY) Sleep(100);
 *
 * With RC_OK, the end says only that the transfer is over: `result` is RC_OK, too, if it succeeded. Call the
 * end again after RC_BUSY only: later, it could take the result of a transfer that another handle of the
 * process has started. RC_NOT_AVAILABLE when there is nothing to collect. A failed start has started nothing.
 *
 * There is one transfer at a time, those of programs.h included. Until it has been collected or ended, a
 * second one answers RC_BUSY or waits: programs.h tells which.
 */
#ifndef KALEP_DEVICES_H
#define KALEP_DEVICES_H

#include <kalep/types.h>

/* ---- Data --------------------------------------------------------------------------------------------- */

/* Punch or read data of one type. 2 is the parameters; those of offsets, macro variables and many more are
 * up to the controller. RC_ATTRIBUTE for one that it can't move. The end takes the type of the start. */
KALEP_EXPORT int16_t KALEP_CALL cnc_punch_data(uint16_t handle, int16_t type, const char* device);
KALEP_EXPORT int16_t KALEP_CALL cnc_read_data(uint16_t handle, int16_t type, const char* device);
KALEP_EXPORT int16_t KALEP_CALL cnc_start_async_data_punch(uint16_t handle, int16_t type, const char* device);
KALEP_EXPORT int16_t KALEP_CALL cnc_end_async_data_punch(uint16_t handle, int16_t type, int16_t* result);
KALEP_EXPORT int16_t KALEP_CALL cnc_start_async_data_read(uint16_t handle, int16_t type, const char* device);
KALEP_EXPORT int16_t KALEP_CALL cnc_end_async_data_read(uint16_t handle, int16_t type, int16_t* result);

/* Sends the data that `name` stands for; it has at most 234 characters. Where to, and what `type` and the
 * values mean, is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_punch_data_start(uint16_t handle, int16_t type, uint32_t value1,
                                                     uint32_t value2, const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_punch_data_end(uint16_t handle, uint32_t* value1, uint32_t* value2,
                                                   int16_t* result);

/* Stops a started transfer of programs, not of data, whichever handle of the process has started it. Call
 * it on the same path. The end still has to be called. RC_NOT_AVAILABLE when none can be stopped. */
KALEP_EXPORT int16_t KALEP_CALL cnc_stop_async_read_punch(uint16_t handle);

/* ---- Programs ----------------------------------------------------------------------------------------- */

/* Punch or read one program by its number, or all with 0xFFFFFFFF. From cnc_rdactpt and others, that number
 * means the MDI program: don't hand it on. Functions without a device leave it to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_punch_prog(uint16_t handle, uint32_t number);
KALEP_EXPORT int16_t KALEP_CALL cnc_punch_prog2(uint16_t handle, uint32_t number, const char* device);
KALEP_EXPORT int16_t KALEP_CALL cnc_punch_prog_bg(uint16_t handle, uint32_t number);
KALEP_EXPORT int16_t KALEP_CALL cnc_punch_prog2_bg(uint16_t handle, uint32_t number, const char* device);
KALEP_EXPORT int16_t KALEP_CALL cnc_read_prog(uint16_t handle, uint32_t number);
KALEP_EXPORT int16_t KALEP_CALL cnc_read_prog2(uint16_t handle, uint32_t number, const char* device);
KALEP_EXPORT int16_t KALEP_CALL cnc_read_prog_bg(uint16_t handle, uint32_t number, char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_read_prog2_bg(uint16_t handle, uint32_t number, const char* device,
                                                  char* name);

/* Punch `programs`: the path of a program, a range of numbers ("O10,O20"), or NULL for all. Give the end
 * the same again, or it may not find the transfer (RC_NOT_AVAILABLE). */
KALEP_EXPORT int16_t KALEP_CALL cnc_punch_prog3(uint16_t handle, const char* programs, const char* device);
KALEP_EXPORT int16_t KALEP_CALL cnc_start_async_punch_prog3(uint16_t handle, const char* programs,
                                                            const char* device);
KALEP_EXPORT int16_t KALEP_CALL cnc_end_async_punch_prog3(uint16_t handle, const char* programs,
                                                          int16_t* result);
KALEP_EXPORT int16_t KALEP_CALL cnc_punch_prog3_bg(uint16_t handle, const char* programs, const char* device);
KALEP_EXPORT int16_t KALEP_CALL cnc_start_async_punch_prog3_bg(uint16_t handle, const char* programs,
                                                               const char* device);
KALEP_EXPORT int16_t KALEP_CALL cnc_end_async_punch_prog3_bg(uint16_t handle, const char* programs,
                                                             int16_t* result);

/* Read programs into `folder` from the file or device `name`. Only the asynchronous functions take NULL for
 * `folder`: then they read all programs from the device. The end takes the folder of the start. */
KALEP_EXPORT int16_t KALEP_CALL cnc_read_prog3(uint16_t handle, const char* folder, const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_read_prog3_bg(uint16_t handle, const char* folder, const char* name,
                                                  char* read_name);
KALEP_EXPORT int16_t KALEP_CALL cnc_start_async_read_prog3(uint16_t handle, const char* folder,
                                                           const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_end_async_read_prog3(uint16_t handle, const char* folder,
                                                         int16_t* result);
KALEP_EXPORT int16_t KALEP_CALL cnc_start_async_read_prog3_bg(uint16_t handle, const char* folder,
                                                              const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_end_async_read_prog3_bg(uint16_t handle, const char* folder,
                                                            char* read_name, int16_t* result);

/* Compare a program with a file. `folder` and `name` are as for cnc_read_prog3, but may be empty, not NULL.
 * Without a name, the folder is ignored. How a difference is told is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_verify_prog(uint16_t handle, const char* folder, const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_verify_prog_bg(uint16_t handle, const char* folder, const char* name);

/* ---- Folders of programs ------------------------------------------------------------------------------ */

/* Send the programs of a folder to the file `name`. What `type`, 0 to 2, changes is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_punch(uint16_t handle, int16_t type, const char* folder,
                                              const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_punch_bg(uint16_t handle, int16_t type, const char* folder,
                                                 const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_start_async_pdf_punch(uint16_t handle, int16_t type, const char* folder,
                                                          const char* name);
KALEP_EXPORT int16_t KALEP_CALL cnc_end_async_pdf_punch(uint16_t handle, int16_t* result);

/* Read programs from `file`, which lies in `folder` on a device. Where they go is up to the controller. It
 * holds its other paths meanwhile, also with "bg", and for a started read until its end, unless bit 7 of
 * parameter 11355 is 1. Whether that stops a path that is machining is up to the controller, too. If the
 * process is killed, they stay held until the next read on the same path. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_read(uint16_t handle, const char* folder, const char* file);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_read_bg(uint16_t handle, const char* folder, const char* file);
KALEP_EXPORT int16_t KALEP_CALL cnc_start_async_pdf_read(uint16_t handle, const char* folder,
                                                         const char* file);
KALEP_EXPORT int16_t KALEP_CALL cnc_end_async_pdf_read(uint16_t handle, int16_t* result);

/* A read that can stop and go on. Start it, poll it until it answers something else than RC_BUSY, then
 * restart it to go on, or end it: it has to be ended. Any handle of the process may do so; other programs
 * can't. What the types and modes change is up to the controller.
 *
 * Start: `background` is 1 for the memory of background editing, else 0; `type` is 0, 3 or 4. `file` may be
 * NULL: then only the folder is named. The other paths are held as above, but only while bit 7 of parameter
 * 11364 is 1, for `type` 0 and `background` 0.
 *
 * Poll: with RC_OK, the read has stopped. `status` is its result, `folder` (246 bytes) and `file` (244 bytes)
 * name the file. Files may be left, even if `status` is RC_OK. RC_NOT_AVAILABLE after that, until a restart.
 *
 * Restart: RC_BUSY before a poll has told the result. It goes on with the `file` of the start, and with
 * this `folder`, which can't be empty. `mode` is 1 to 4, or 8 where the controller knows it: with 8,
 * `folder` may differ from the last poll's only behind the last "/".
 *
 * End: RC_BUSY while the read runs. */
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_read_start(uint16_t handle, int16_t background, const char* file,
                                                   const char* folder, int16_t type);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_read_poll(uint16_t handle, int16_t* status, char* folder, char* file);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_read_restart(uint16_t handle, int16_t mode, const char* folder);
KALEP_EXPORT int16_t KALEP_CALL cnc_pdf_read_end(uint16_t handle);

#endif
