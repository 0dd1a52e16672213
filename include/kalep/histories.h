/*
 * What happened on the machine: the controller's histories, recorded machine states, and what it collects to
 * assist its operator.
 */
#ifndef KALEP_HISTORIES_H
#define KALEP_HISTORIES_H

#include <kalep/types.h>

/* ---- Signals in the operation history ----------------------------------------------------------------- */

/* The operation history records changes of the signals in a list, whose entries count from 1. */
enum { HISTORY_NO_SIGNAL = 0, HISTORY_X = 1, HISTORY_G = 2, HISTORY_Y = 3, HISTORY_F = 4 };

typedef struct {
    int16_t number; /* of the entry */
    int16_t address;
    int8_t area; /* HISTORY_X and the others */
    uint8_t bit;
} HistorySignal;

typedef struct {
    int16_t reserved;
    int16_t count; /* entries to be written; not changed by reading, which fills all */
    HistorySignal signals[20];
} HistorySignals;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdhissgnl(uint16_t handle, HistorySignals* list);

/* Writes the entries that are named. Those that follow each other by number go together; a failure leaves
 * what went before it written. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrhissgnl(uint16_t handle, const HistorySignals* list);

/* The same for a longer list, with a word more about each signal. */
typedef struct {
    int16_t number;
    int16_t word;
    int16_t address;
    int8_t area;
    uint8_t bit;
} HistorySignal3;

typedef struct {
    int16_t reserved;
    int16_t count;
    HistorySignal3 signals[60];
} HistorySignals3;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdhissgnl3(uint16_t handle, HistorySignals3* list);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrhissgnl3(uint16_t handle, const HistorySignals3* list);

/* Presses a key, as the operator would. `key` is its code; RC_DATA for one that may not be pressed from here,
 * RC_NOT_READY when the controller has not taken the last 255 keys yet, and 9 when it takes none. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrkeyhistry(uint16_t handle, int16_t key);

#endif
