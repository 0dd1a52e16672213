/* Calling convention, linkage and result codes of every exported function. */
#ifndef KALEP_TYPES_H
#define KALEP_TYPES_H

#include <stdint.h>

#if defined(_WIN32)
#define KALEP_CALL __stdcall
#else
#define KALEP_CALL
#endif

#if defined(__cplusplus)
#define KALEP_C extern "C"
#else
#define KALEP_C extern
#endif

/* KALEP_BUILD is defined while the library itself is compiled. */
#if !defined(_WIN32)
#define KALEP_EXPORT KALEP_C __attribute__((visibility("default")))
#elif defined(KALEP_BUILD)
#define KALEP_EXPORT KALEP_C __declspec(dllexport)
#else
#define KALEP_EXPORT KALEP_C __declspec(dllimport)
#endif

/* Results, as 16-bit values. Headers say where one of them means something else. Limit how often you try
 * again: RC_BUSY can be a refusal that stays, and RC_NOT_READY the end of the data. */
enum {
    RC_OK = 0,
    RC_NOT_AVAILABLE = 1, /* the controller has no such function */
    RC_LENGTH = 2,        /* wrong length or count */
    RC_NUMBER = 3,        /* wrong number */
    RC_ATTRIBUTE = 4,     /* wrong kind, axis or attribute */
    RC_DATA = 5,          /* wrong data, or a null pointer where a record is needed */
    RC_NO_OPTION = 6,     /* the controller lacks the option, or was too busy to tell (handles.h) */
    RC_PROTECTED = 7,     /* protected against the operation */
    RC_CNC_CODE_9 = 9,    /* the path has nothing of the kind, or the controller refused */
    RC_NOT_READY = 10,    /* no data yet: call again */
    RC_PATH = 11,         /* wrong path */
    RC_MODE = 12,         /* wrong operation mode */
    RC_REJECTED = 13,     /* the controller refused */
    RC_PMC_CODE_18 = 18,  /* the PMC refused: pmc_getdtailerr says why */
    RC_PMC_CODE_19 = 19,  /* the handle may not do this with the PMC's object */
    RC_TIMEOUT = 22,      /* no answer within LIBOPT_REQUEST_TIMEOUT seconds */

    RC_BUSY = -1,             /* busy, or taken by another call, handle or program: try again */
    RC_END_OF_DATA = -2,      /* everything has been transferred */
    RC_NO_SHARED_MEMORY = -3, /* no simulator runs for the node */
    RC_READER_FAILED = -5,    /* the controller's data could not be read */
    RC_SYSTEM = -6,           /* the operating system or the simulator failed, or the PMC is busy (pmc.h) */
    RC_UNKNOWN = -7,          /* the controller has no such data, or its answer makes no sense */
    RC_BAD_HANDLE = -8,       /* no such handle, or it belongs to another thread */
    RC_SIMULATOR_GONE = -9,   /* the simulator has ended: free the handle and allocate a new one */
    RC_REMOTE_FAILED = -17    /* a remote request failed */
    /* 8 and 14 to 17 are refusals of the controller, handed on as they came. */
};

#endif
