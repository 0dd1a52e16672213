/*
 * Programs and data that the controller itself sends to a device or file, and reads from it.
 */
#ifndef KALEP_DEVICES_H
#define KALEP_DEVICES_H

#include <kalep/types.h>

/* ---- Data --------------------------------------------------------------------------------------------- */

/* ---- Programs ----------------------------------------------------------------------------------------- */

/* ---- Folders of programs ------------------------------------------------------------------------------ */

#endif
