/*
 * Compensation of the machine's errors: pitch errors of its axes, and errors over its working volume.
 */
#ifndef KALEP_COMPENSATION_H
#define KALEP_COMPENSATION_H

#include <kalep/types.h>

/* ---- Pitch errors ------------------------------------------------------------------------------------- */

/* ---- Volumetric compensation -------------------------------------------------------------------------- */

#endif
