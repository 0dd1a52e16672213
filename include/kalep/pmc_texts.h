/*
 * Texts of the PMC: symbols and comments of its signals, messages and titles.
 *
 * Everything here works on the path and program that the handle addresses (pmc_select_pmc), or on an object
 * of pmc_permissions.h that a function is given.
 */
#ifndef KALEP_PMC_TEXTS_H
#define KALEP_PMC_TEXTS_H

#include <kalep/types.h>

/* ---- Symbols and comments ----------------------------------------------------------------------------- */

/* ---- Symbols with a scope of their own ---------------------------------------------------------------- */

/* ---- Lists of symbols and comments -------------------------------------------------------------------- */

/* ---- Messages ----------------------------------------------------------------------------------------- */

/* ---- Titles ------------------------------------------------------------------------------------------- */

/* ---- Searching ---------------------------------------------------------------------------------------- */

#endif
