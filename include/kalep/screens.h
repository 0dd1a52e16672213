/*
 * The controller's screens.
 */
#ifndef KALEP_SCREENS_H
#define KALEP_SCREENS_H

#include <kalep/types.h>

/* For screens of the operator panel: which one is shown, in 8 bytes that go to the controller as they are,
 * and that it no longer has to tell offset numbers. */
KALEP_EXPORT int16_t KALEP_CALL cnc_panx_setcurscrninfo(uint16_t handle, const uint8_t* info);
KALEP_EXPORT int16_t KALEP_CALL cnc_panx_stopgetofsnumfromvdf(uint16_t handle, int16_t value);

#endif
