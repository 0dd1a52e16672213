/* The whole interface of the library. */
#ifndef KALEP_KALEP_H
#define KALEP_KALEP_H

#include <kalep/handles.h>
#include <kalep/pmc.h>
#include <kalep/status.h>
#include <kalep/types.h>

#endif
