/*
 * The I/O devices of the PMC: which there are, and where their signals lie.
 *
 * Everything here works on the path that the handle addresses (pmc_select_pmc).
 */
#ifndef KALEP_PMC_IO_H
#define KALEP_PMC_IO_H

#include <kalep/types.h>

/* ---- Assignment of devices ---------------------------------------------------------------------------- */

/* ---- Chains of devices -------------------------------------------------------------------------------- */

/* ---- Devices ------------------------------------------------------------------------------------------ */

/* ---- Serial ports ------------------------------------------------------------------------------------- */

#endif
