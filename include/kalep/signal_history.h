/*
 * The signal history: the controller records the bits of chosen signals in samples, which are numbered.
 *
 *     uint8_t bits1[100 * 480], bits2[100 * 480];
 *     SignalHistoryRequest request = {.start = first, .count = 100};
 *     if (cnc_rd_sfsg_sighis(handle, &request, bits1, bits2) != RC_OK) return;
 *     bytes = (request.bits + 7) / 8;
 *     for (i = 0; i < request.count; ++i) show(request.start + i, &bits1[i * bytes], &bits2[i * bytes]);
 *
 * From which number on signals and samples count is up to the controller, and so is all that has no name
 * here.
 */
#ifndef KALEP_SIGNAL_HISTORY_H
#define KALEP_SIGNAL_HISTORY_H

#include <kalep/types.h>

/* ---- The recording ------------------------------------------------------------------------------------ */

/* What is known about the recording: 16 words. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rd_sfsg_loginf(uint16_t handle, uint16_t* words);
/* How many signals there are: 2 numbers. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rd_sfsg_signal_num(uint16_t handle, uint16_t* numbers);
/* The recording's update counter. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rd_sfsg_update_count(uint16_t handle, uint16_t* counter);

/* Sets what the controller selects of it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wr_sfsg_extractslct(uint16_t handle, int16_t a, int16_t b, int16_t c);

/* How the controller shows the recording: 3 words. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rd_sfsg_disp_stat(uint16_t handle, uint16_t* state);
KALEP_EXPORT int16_t KALEP_CALL cnc_wr_sfsg_disp_stat(uint16_t handle, const uint16_t* state, int16_t value);

/* ---- Signals ------------------------------------------------------------------------------------------ */

/* Half of what is known about a signal. */
typedef struct {
    uint32_t fields1[2];
    uint16_t fields2[4];
} SignalInfoHalf;

/* Reads the signals from `start` on. `count` is the room in each array, then the signals read, also after a
 * failure. Behind the last signal it can be 0 with RC_OK: stop there. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rd_sfsg_siginf(uint16_t handle, int16_t start, int16_t* count,
                                                   int16_t selector, SignalInfoHalf* first,
                                                   SignalInfoHalf* second);

/* ---- Samples ------------------------------------------------------------------------------------------ */

typedef struct {
    uint16_t start; /* number of the first sample */
    uint16_t count; /* samples wanted, then those that were read: fewer, or 0, when no more come */
    uint16_t field1;
    uint16_t bits; /* as the controller wants it, then the length of each string: set it for each call */
    uint16_t field2;
} SignalHistoryRequest;

/* Reads samples. Each has two strings of bits, one for either array. A string takes whole bytes, 480 at most;
 * RC_LENGTH when the controller has longer ones. After a failure, `count` tells how many were read. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rd_sfsg_sighis(uint16_t handle, SignalHistoryRequest* request,
                                                   uint8_t* bits1, uint8_t* bits2);

typedef struct {
    uint32_t fields1[2];
    uint16_t fields2[2];
} SignalSearchCondition;

/* Finds the sample that meets a condition. What comes when none does is up to the controller. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rd_sfsg_search(uint16_t handle, const SignalSearchCondition* condition,
                                                   int16_t value, uint16_t* found);

#endif
