/*
 * The 3D interference check: the controller models the machine as shapes, and watches that they don't touch
 * while it moves. Here are what it finds, its settings and the shapes.
 *
 * The controller writes its findings into a ring of slots, one slot in each cycle of the check, and into a
 * ring of events. A program reads them as they come:
 *
 *     cnc_3dchk_start2(handle);
 *     while (watching) {
 *         uint32_t room = 4;
 *         int16_t events = 256;
 *         result = cnc_3dchk_rddata4(handle, &room, data, &events, records);
 *         if (result == RC_NOT_READY) {
 *             wait();
 *             continue;
 *         }
 *         ...
 *     }
 *     cnc_3dchk_end(handle);
 *
 * All programs share the place up to which slots and events have been read: let only one read them. When
 * one ends the exchange, it may end for all. No read tells that, nor that the controller hangs: there are
 * just no new slots.
 *
 * `max_axes` and `max_paths` below are those of cnc_sysinfo_ex. What arguments such as `first`, `a` and
 * `key`, and fields such as `words`, mean is up to the controller.
 */
#ifndef KALEP_CHECK3D_H
#define KALEP_CHECK3D_H

#include <kalep/types.h>

/* ---- Starting and ending ------------------------------------------------------------------------------ */

/* Start the exchange of data with the controller. Whether it watches the machine without that, too, is up to
 * it. RC_BUSY also when the handle has started already. If it hasn't, cnc_3dchk_rddata and its like answer
 * RC_NOT_AVAILABLE. A start forgets for all programs how far slots and events have been read: old ones may
 * come again, and unread ones may be lost. */
KALEP_EXPORT int16_t KALEP_CALL cnc_3dchk_start(uint16_t handle, int16_t first, int16_t second);
KALEP_EXPORT int16_t KALEP_CALL cnc_3dchk_start2(uint16_t handle);
/* Ends it, which freeing the handle doesn't do. If this fails, the handle can neither read nor start until an
 * end succeeds. If it keeps failing, take another handle. */
KALEP_EXPORT int16_t KALEP_CALL cnc_3dchk_end(uint16_t handle);

/* ---- What the check finds ----------------------------------------------------------------------------- */

/* Words of the controller for one axis. */
typedef struct {
    uint16_t word1, word2;
    uint32_t word3, word4;
    uint16_t word5, word6;
    uint32_t word7;
    uint16_t word8, word9;
} Chk3dAxisData;

/* A path in a slot. The next one follows after 64 + 24 * max_axes bytes, which is less than the size of this
 * type unless max_axes is 96. Axes without data may stand between the others: clear the records before a
 * read, and look at all places, not only at the first `count`. */
typedef struct {
    uint32_t words[15]; /* words[5] of the first path: how far the events went when the slot was written */
    uint32_t count;     /* of the axes with data */
    Chk3dAxisData axes[96]; /* at the place of each axis; 0 for those without data before the last one with */
} Chk3dPathData;

/* Why a read answers RC_DATA: `error` of cnc_getdtailerr. When it is about events, `detail` is the reason of
 * the slots, or 0. With one of these, slots have been read all the same. With 0, slots or events make no
 * sense or find no room: use only slots that `slots` counts. */
enum {
    CHK3D_EVENTS_LEFT = 1,  /* there are more events than room: with the next slot, all come again */
    CHK3D_EVENTS_LOST = 2,  /* the controller was faster: use none; the next read goes on behind them */
    CHK3D_SLOTS_LOST = 3,   /* the controller was faster: only the newest slot was read */
    CHK3D_SLOTS_SKIPPED = 4 /* there were more slots than room: only the newest were read */
};

/* The newest slot, even when it has been read before: the number of its paths, then a Chk3dPathData for each,
 * with room for max_paths of them. Bit 6 of words[0] is always 0 here. All slots count as read then.
 * RC_NOT_READY while there is no slot. */
KALEP_EXPORT int16_t KALEP_CALL cnc_3dchk_rddata(uint16_t handle, uint32_t* data);

/* ---- ... with the new events, by path ----------------------------------------------------------------- */

typedef struct {
    uint32_t words1[11];
    uint32_t number; /* the order among all paths; begins with 1 in each call */
    uint32_t words2[3];
} Chk3dPathEvent;

/* The newest slot as above, and the new events. `counts` has max_paths elements. Set each to the same number,
 * the room for the events of a path; there are never more than 256. It becomes how many came, or room + 1
 * when some are left. The events of `counts[n]` begin at `events` + n * room. RC_NUMBER when the elements
 * differ. Where the controller tells no events, they stay as they are, with RC_UNKNOWN or RC_DATA: use
 * cnc_3dchk_rddata there, or cnc_3dchk_rddata4 with a negative `count`. */
KALEP_EXPORT int16_t KALEP_CALL cnc_3dchk_rddata2(uint16_t handle, uint32_t* data, uint16_t* counts,
                                                  Chk3dPathEvent* events);
/* All slots that have not been read yet, the oldest first. `slots` is the room for them, then how many were
 * read, also with RC_DATA. Each takes 4 + 10 * (64 + 24 * max_axes) bytes of `data`: the number of its paths,
 * then room for ten Chk3dPathData. RC_NOT_READY until the next slot comes. A call can read 64 KB of the
 * controller's slots: ask for fewer when it always answers RC_DATA with `error` 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_3dchk_rddata3(uint16_t handle, uint32_t* slots, uint32_t* data,
                                                  uint16_t* counts, Chk3dPathEvent* events);

/* ---- ... or as they came ------------------------------------------------------------------------------ */

typedef struct {
    uint32_t path; /* from 1 on */
    uint32_t words[15];
} Chk3dEventRecord;

/* Slots as cnc_3dchk_rddata3. `count` is like one of the `counts` above, but for the events of all paths: 256
 * are enough. A negative one reads none, and `events` may be NULL then. Without a new slot, it stays. */
KALEP_EXPORT int16_t KALEP_CALL cnc_3dchk_rddata4(uint16_t handle, uint32_t* slots, uint32_t* data,
                                                  int16_t* count, Chk3dEventRecord* events);

/* ---- Programs and stops ------------------------------------------------------------------------------- */

/* What the controller tells about a program by its key of 16 bytes: a text, which needs 956, and a word. */
KALEP_EXPORT int16_t KALEP_CALL cnc_3dchk_getprginfo(uint16_t handle, const uint8_t* key, char* text,
                                                     uint32_t* value);
/* Gives the controller the words by which it stops the machine: two for each path of a slot, in an order
 * that is up to it, never more than 2 * max_paths. They stay until others are written. Start the exchange
 * first, in the same program, and keep a handle open. Otherwise the controller gets nothing and the machine
 * goes on, though the answer is RC_OK. */
KALEP_EXPORT int16_t KALEP_CALL cnc_3dchk_mchn_stop(uint16_t handle, const uint32_t* words);

/* ---- Settings ----------------------------------------------------------------------------------------- */

/* Settings and shapes are those of the handle's path, the status is that of the controller, or RC_UNKNOWN
 * where it has none. Texts are in a coding of the controller: keep to ASCII.
 *
 * For a list, `count` is the room in records, then how many came. A write of more than go in a call answers
 * RC_LENGTH. When the controller refuses the write of a list, or cnc_wrtdimoveaxis, with RC_DATA, `error` of
 * cnc_getdtailerr is its reason. */

typedef struct {
    int32_t state;
    uint16_t words[4];
} TdiStatus;
KALEP_EXPORT int16_t KALEP_CALL cnc_chktdistatus(uint16_t handle, TdiStatus* status);

typedef struct {
    uint16_t words[8];
} TdiInfo;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtdiinfo(uint16_t handle, TdiInfo* info);

/* The figure number, that of the blank figure, the initial view, the effect shape, the current shape and the
 * selected tool, in numbers of the controller's own. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtdifignum(uint16_t handle, uint16_t* number);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtdifignum(uint16_t handle, uint16_t number);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtdiblankfigno(uint16_t handle, uint16_t* number);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtdiinitview(uint16_t handle, uint16_t* view);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtdiinitview(uint16_t handle, uint16_t view);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtdieffectshape(uint16_t handle, int16_t a, uint16_t b, uint16_t* shape);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtdieffectshape(uint16_t handle, int16_t a, uint16_t b, uint16_t shape);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtdicurrentshape(uint16_t handle, int16_t a, uint16_t b,
                                                      uint16_t* shape);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtdiseltool(uint16_t handle, uint32_t a, int32_t* first,
                                                 int32_t* second);

/* Choose the shape of an object or a tool, all in numbers of the controller's own. RC_NUMBER for tool 0. */
KALEP_EXPORT int16_t KALEP_CALL cnc_settdiobjectshape(uint16_t handle, uint16_t object, uint16_t shape);
KALEP_EXPORT int16_t KALEP_CALL cnc_settditoolshape(uint16_t handle, uint16_t tool, uint16_t shape);

/* The names and the display of figures. */
typedef struct {
    uint16_t words[4]; /* a write sends 0 for the first two */
    char name[12];     /* a full one has no terminator */
} TdiNameSetting;      /* at most 14 a call */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtdinamesetting(uint16_t handle, int16_t a, uint16_t b, uint16_t* count,
                                                     TdiNameSetting* names);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtdinamesetting(uint16_t handle, int16_t a, uint16_t b, uint16_t count,
                                                     const TdiNameSetting* names);
typedef struct {
    uint16_t words[2]; /* a write sends 0 */
    uint8_t bytes[2];
} TdiDispSetting; /* at most 10 a call */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtdidispsetting(uint16_t handle, int16_t a, uint16_t b, uint16_t* count,
                                                     TdiDispSetting* settings);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtdidispsetting(uint16_t handle, int16_t a, uint16_t b, uint16_t count,
                                                     const TdiDispSetting* settings);

/* The comment. `length` leaves out the terminator, which needs a byte more. For a read it is the room, to
 * which a longer comment is cut, then what came. A write changes it, too: set it anew for each. */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtdicomment(uint16_t handle, int16_t* length, char* text);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtdicomment(uint16_t handle, uint16_t* length, const char* text);

/* ---- Shapes ------------------------------------------------------------------------------------------- */

/* Groups count from 1, and so do the shapes in each. Mode 1: the machine's objects, in 3 groups of 10, or 6
 * with several paths or bit 6 of parameter 10930. Mode 2: others, in a group for each of up to 4 paths,
 * with as many as its parameter 10972 says; if their sum is 0 or above 120, the paths share 120 equally.
 * Mode -1: both, one behind the other. A list goes on with shape 1 of the next group: count so for the next
 * call, too. For shapes that a group doesn't have, reads answer RC_NUMBER. */
typedef struct {
    uint16_t words[9]; /* a write sends 0 for the first two */
    uint8_t reserved[10];
    int32_t values[11];
    uint8_t flag;
    uint8_t reserved2[3];
} TdiShapeData;

KALEP_EXPORT int16_t KALEP_CALL cnc_rdtdishapedata(uint16_t handle, int16_t mode, uint16_t group,
                                                   uint16_t index, uint16_t* count, TdiShapeData* shapes);
/* They go to the controller five by five: when it refuses some, those before are written. */
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtdishapedata(uint16_t handle, int16_t mode, uint16_t group,
                                                   uint16_t index, uint16_t count,
                                                   const TdiShapeData* shapes);

/* Along which axes a shape moves. */
typedef struct {
    uint16_t words[8];
    struct {
        uint16_t words[2];
        uint32_t values[4];
        uint16_t words2[2];
    } entries[2];
    uint16_t words2[12];
} TdiMoveAxis;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtdimoveaxis(uint16_t handle, int16_t a, uint16_t b, TdiMoveAxis* axes);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtdimoveaxis(uint16_t handle, int16_t a, uint16_t b,
                                                  const TdiMoveAxis* axes);

/* Figures of one kind, by numbers of the controller's own. A write sends 0 for bytes[1]. */
typedef struct {
    int32_t values[12];
    uint8_t bytes[2];
    uint8_t reserved[2];
} TdiCubeData;
typedef struct {
    int32_t values[7];
    uint8_t bytes[2];
    uint8_t reserved[2];
} TdiCylinderData;
typedef struct {
    int32_t values[6];
    uint8_t bytes[2];
    uint8_t reserved[2];
} TdiPlaneData;
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtdicubedata(uint16_t handle, uint16_t number, TdiCubeData* cube);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtdicubedata(uint16_t handle, uint16_t number, const TdiCubeData* cube);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtdicylinderdata(uint16_t handle, uint16_t number,
                                                      TdiCylinderData* cylinder);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtdicylinderdata(uint16_t handle, uint16_t number,
                                                      const TdiCylinderData* cylinder);
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtdiplanedata(uint16_t handle, uint16_t number, TdiPlaneData* plane);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtdiplanedata(uint16_t handle, uint16_t number,
                                                   const TdiPlaneData* plane);

/* Figures of any kind. Their kind tells how many values they have: 1 has 12, 2 has 7 and 3 has 6. */
typedef struct {
    uint32_t kind;
    int32_t values[12];
    uint16_t word;
    uint8_t bytes[2]; /* a write sends 0 for the second one */
} TdiFigureData;      /* at most 10 a call */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtdifiguredata(uint16_t handle, uint16_t a, uint16_t* count,
                                                    TdiFigureData* figures);
KALEP_EXPORT int16_t KALEP_CALL cnc_wrtdifiguredata(uint16_t handle, uint16_t a, uint16_t count,
                                                    const TdiFigureData* figures);

/* The shapes that are in use. Kinds as above. */
typedef struct {
    uint32_t kind;
    uint32_t reserved;
    double values[12];
    uint8_t byte;
    uint8_t reserved2[7];
} TdiShapeInfo; /* at most 10 a call */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtdicrntshapeinf(uint16_t handle, int16_t a, uint16_t b, uint16_t c,
                                                      uint16_t* count, TdiShapeInfo* infos);

/* Cubes with their names, at once, or in steps: after cnc_opentdicubeinfo, `a` and `b` choose each one. */
typedef struct {
    uint16_t words[5]; /* the first one is 0 unless they are read in steps */
    char name[12];     /* a full one has no terminator */
    uint8_t bytes[2];  /* the second one is 0 unless they are read in steps */
} TdiCubeInfo;         /* at most 50 a call */
KALEP_EXPORT int16_t KALEP_CALL cnc_rdtdicubeinfo(uint16_t handle, uint16_t a, uint16_t* count,
                                                  TdiCubeInfo* infos);
KALEP_EXPORT int16_t KALEP_CALL cnc_opentdicubeinfo(uint16_t handle, uint16_t* first, uint16_t* second);
KALEP_EXPORT int16_t KALEP_CALL cnc_seqrdtdicubeinfo(uint16_t handle, uint16_t a, uint16_t b, uint16_t* count,
                                                     TdiCubeInfo* infos);

#endif
