/*
 * The controller's data server: a file store that it reaches over the network.
 */
#ifndef KALEP_DATA_SERVER_H
#define KALEP_DATA_SERVER_H

#include <kalep/types.h>

/* ---- Folders and files -------------------------------------------------------------------------------- */

/* ---- Transfers ---------------------------------------------------------------------------------------- */

/* ---- Streams ------------------------------------------------------------------------------------------ */

#endif
