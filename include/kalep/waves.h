/*
 * What the controller samples of its axes and signals: the waveform diagnosis, and the data and waves of SOC.
 *
 * All calls work on the handle's path. What numbers and values without an explanation mean is up to the
 * controller.
 */
#ifndef KALEP_WAVES_H
#define KALEP_WAVES_H

#include <kalep/types.h>

/* ---- What is sampled ---------------------------------------------------------------------------------- */

enum {
    WAVE_KIND_SIGNAL = 13,  /* a PMC signal */
    WAVE_KIND_NONE = 0xFFFF /* nothing */
};

/* `kind` is one of these, or a kind of data of an axis: 0 to 2, 4 to 7, 9 to 12 or 14. The controller itself
 * numbers those 1 to 11 and 13. */
typedef struct {
    uint16_t kind;
    uint16_t reserved;
    union {
        struct {
            uint16_t signal_word;
            char letter; /* X, G, Y or F; M and N go to the controller as '\xFF', and come back so */
            uint8_t bit;
            uint16_t address;
            uint16_t reserved;
        } signal;
        int32_t axis_mask; /* bit 0: the first axis. Only the lowest one counts */
    } source;
} WaveChannel3;

typedef struct {
    /* Under which the controller samples: 0 in its mode 1; 1 to 3, 10 to 13 or 20 in its mode 2; the same in
     * its mode 3 are 111 to 113, 100 to 103 and 120. */
    uint16_t condition;
    uint16_t condition_word;
    char signal_letter; /* of the condition's signal; 0: none */
    uint8_t signal_bit;
    uint16_t signal_address;
    uint16_t condition_number; /* of the conditions 10 to 13 and 100 to 103 */
    uint16_t condition_word2, condition_word3;
    uint16_t reserved;
    int32_t condition_value1, condition_value2;
    uint16_t wave_channel_word, signal_channel_word; /* bit 0 is written as 0 */
    /* 0 to 3 sample data of axes, and 8 to 11 a signal beside each of them. 12 to 39 sample signals. */
    WaveChannel3 channels[40];
} WaveParam3;

/* All programs share the settings and the samples. Read the settings, change what you mean, and write them
 * back. A write sets the condition and all channels except those with WAVE_KIND_NONE, which stay as they
 * are (0 is a kind, too). But in 8 to 11, WAVE_KIND_NONE removes the signal, unless the channel 0 to 3
 * beside it has WAVE_KIND_NONE, too.
 *
 * To switch a channel off, give 0 to 3 the axis_mask 0 and a kind that they don't have now; 8 to 11
 * WAVE_KIND_SIGNAL with the letter 0; and 12 to 39 WAVE_KIND_SIGNAL with the address 0xFFFF.
 *
 * What was set before a failure stays in effect. The detail error (cnc_getdtailerr) tells what was wrong: 1
 * the condition, 7 the kind of a channel, whose number is the second detail word. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdwaveprm3(uint16_t handle, WaveParam3* settings);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrwaveprm3(uint16_t handle, const WaveParam3* settings);

/* Always RC_NOT_AVAILABLE. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdwaveprm(uint16_t handle, void* settings);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdwaveprm2(uint16_t handle, void* settings);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrwaveprm(uint16_t handle, const void* settings);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrwaveprm2(uint16_t handle, const void* settings);

/* ---- Samples ------------------------------------------------------------------------------------------ */

/* Start and stop sampling. After a start, samples of an earlier one may still come: their time tells. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wavestart(uint16_t handle);
KALEP_EXPORT int16_t KALEP_CALL cnc_wavestop(uint16_t handle);
/* The state is a number of the controller; a read tells whether there are samples. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wavestat(uint16_t handle, int16_t* state);

typedef struct {
    uint8_t year; /* of the century */
    uint8_t month, day, hour, minute, second;
} WaveTime;

/* Samples of a channel, and its settings as they are now: it may have been sampled with others. */
typedef struct {
    uint16_t channel;
    uint16_t kind;   /* as in WaveChannel3 */
    uint16_t source; /* the axis, from 1 on; of a signal its signal_word */
    char letter;     /* this, `bit` and `address` only of signals */
    uint8_t bit;
    uint16_t address;
    uint16_t reserved;
    WaveTime time;
    uint16_t channel_word;
    uint16_t samples[1]; /* and the others */
} WaveData3;

/* Samples of one of the channels 0 to 3 and 8 to 39 of WaveParam3, from number `start` on, counted from 0.
 * Signals are 0 or 1; of other values, the lowest 16 bits come. `count`: those wanted, for which `data` needs
 * the room, then those that there were. RC_NOT_READY or RC_DATA when there are none, also behind the last
 * one: don't wait for ever. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdwavedata3(uint16_t handle, int16_t channel, int32_t start,
                                                int32_t* count, WaveData3* data);

typedef struct {
    uint16_t channel;
    uint8_t reserved[4];
    WaveTime times[2]; /* of samplings with the condition 0, and with the others */
    uint16_t reserved2[2];
    uint16_t samples[1]; /* and the others */
} WaveData2;

/* The same, and how many samples there are, by the controller's own channels: 64 to 95 are 8 to 39 of
 * WaveParam3, 128 to 131 its channels 0 to 3, and 0 to 47 other values. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdwavedata2(uint16_t handle, int16_t channel, int32_t start,
                                                int32_t* count, WaveData2* data);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdwavecount(uint16_t handle, int16_t channel, int32_t* count);

/* Always RC_NOT_AVAILABLE, unless its arguments are wrong. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdwavedata(uint16_t handle, int16_t channel, int16_t selector,
                                               int32_t start, int32_t* count, void* data);

/* ---- SOC tool data ------------------------------------------------------------------------------------ */
/* A table of values for tools, of which a call reads or writes a part: so many rows and columns from `row`
 * and `column` on, which count from 0. The counts become those that were read or written, for only so many
 * cells fit into one call. Cells go row by row; after a read, each row has the new number of columns. */

typedef struct {
    uint16_t attribute;
    uint8_t type; /* of the cell */
    uint8_t reserved;
} SocAttrCell;

/* What a cell holds, by its type: one for a whole column. Other types are read and written as 0. */
typedef union {
    uint8_t bytes[8];   /* types 0 and 1: only bytes[0] */
    uint16_t word;      /* type 2 */
    uint32_t two_words; /* type 3 */
    struct {
        int32_t value, decimals;
    } number; /* type 4 */
} SocDataCell;

/* The table with 65 rows and 26 columns. The columns 0 and 1 have the type 0, the others 2. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsoc_tlatrr(uint16_t handle, int16_t row, int16_t* rows, int16_t column,
                                                 int16_t* columns, int16_t* all_rows, int16_t* all_columns,
                                                 SocAttrCell* cells);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsoc_tldat(uint16_t handle, int16_t row, int16_t* rows, int16_t column,
                                                int16_t* columns, uint32_t, SocDataCell* cells);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrsoc_tldat(uint16_t handle, int16_t row, int16_t* rows, int16_t column,
                                                int16_t* columns, const SocDataCell* cells);

/* The table as the controller has it. `column_types` has the type of each column that is written, as
 * cnc_rdsoc_tlattr2 tells it. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsoc_tlattr2(uint16_t handle, int16_t row, int16_t* rows, int16_t column,
                                                  int16_t* columns, int16_t* all_rows, int16_t* all_columns,
                                                  SocAttrCell* cells);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsoc_tldat2(uint16_t handle, int16_t row, int16_t* rows, int16_t column,
                                                 int16_t* columns, SocDataCell* cells);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrsoc_tldat2(uint16_t handle, int16_t row, int16_t* rows, int16_t column,
                                                 int16_t* columns, const int8_t* column_types,
                                                 const SocDataCell* cells);

/* ---- SOC data and waves ------------------------------------------------------------------------------- */

typedef struct {
    uint16_t group0;
    uint16_t group1;
    uint16_t reserved[2];
    uint16_t group2[3];
    uint16_t reserved2;
    uint16_t group3[4];
    uint16_t reserved3[2];
    uint16_t group4[4];
    uint16_t reserved4[2];
    uint16_t group5[2];
    uint16_t reserved5[2];
    uint8_t group6;
    uint8_t reserved6[3];
    uint16_t group6_words[4];
    uint32_t group6_values[2];
    uint32_t reserved7;
} SocCurrentData;

/* Fills one group, or all of them with -1, and leaves the others as they are. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsoc_curdat(uint16_t handle, int16_t group, SocCurrentData* data);

/* A wave is read in pieces between its start and its end. Until then, others wait when they start one, on
 * some controllers also when they start a transfer (programs.h). In the thread with the wave, such a start
 * answers RC_BUSY. `params` are four values. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsoc_wave_start(uint16_t handle, int16_t value);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsoc_wave_start2(uint16_t handle, int16_t value, const uint32_t* params);
/* `count`: the words wanted, up to 16383, then those that came: 0 with RC_NOT_READY, while there are none,
 * and with RC_END_OF_DATA. RC_NOT_AVAILABLE, also from the end, without a start. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsoc_wave(uint16_t handle, int32_t* count, uint16_t* words);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdsoc_wave_end(uint16_t handle);

/* Sets the channel of the waves, for all programs. It needs no start. */
KALEP_EXPORT int16_t KALEP_CALL cnc_soc_wave_setchnl(uint16_t handle, uint32_t channel);

#endif
