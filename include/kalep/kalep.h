/* The whole interface of the library. */
#ifndef KALEP_KALEP_H
#define KALEP_KALEP_H

#include <kalep/alarms.h>
#include <kalep/auxiliary.h>
#include <kalep/axes.h>
#include <kalep/axis_data.h>
#include <kalep/compensation.h>
#include <kalep/data_server.h>
#include <kalep/devices.h>
#include <kalep/eth.h>
#include <kalep/files.h>
#include <kalep/handles.h>
#include <kalep/histories.h>
#include <kalep/learning.h>
#include <kalep/machine.h>
#include <kalep/macros.h>
#include <kalep/maintenance.h>
#include <kalep/memory.h>
#include <kalep/modal.h>
#include <kalep/offsets.h>
#include <kalep/panel.h>
#include <kalep/params.h>
#include <kalep/pmc.h>
#include <kalep/pmc_data.h>
#include <kalep/pmc_io.h>
#include <kalep/pmc_permissions.h>
#include <kalep/pmc_programs.h>
#include <kalep/pmc_signals.h>
#include <kalep/pmc_texts.h>
#include <kalep/positions.h>
#include <kalep/program_folders.h>
#include <kalep/program_text.h>
#include <kalep/programs.h>
#include <kalep/punch_tools.h>
#include <kalep/restart.h>
#include <kalep/sampling.h>
#include <kalep/screens.h>
#include <kalep/servo.h>
#include <kalep/servo_bus.h>
#include <kalep/status.h>
#include <kalep/tool_life.h>
#include <kalep/tools.h>
#include <kalep/types.h>
#include <kalep/waves.h>

#endif
