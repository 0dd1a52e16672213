/*
 * The whole interface of the library, by subject.
 *
 * Begin with handles.h and status.h. What the head of a header says holds for all of its functions.
 *
 * After a failure, use nothing that the call may have written, unless its header says what it is. Counts and
 * sizes may be 0 then: set them for each call. Where a count tells how far a failed call came, one that is
 * still as you set it means 0. Arguments without a name, or `reserved`, are not read: pass 0.
 *
 * The controller's manual explains parameters, diagnoses, alarms and signals by their numbers, but not the
 * codes and fields of this library. Where no header explains one, compare it with what the controller's
 * screens show, and don't guess what you write. What has no function of its own, such as the count of parts,
 * the feed override, feed hold or jogging, can be a parameter, a diagnosis, a macro variable or a PMC signal:
 * the controller's manual tells. On some machines, panel.h has signals for overrides and jogging.
 *
 * No value is locked between two calls. When two programs read a value, change it and write it back, one
 * change can be lost, with RC_OK: let only one write, or have them agree by a lock of your own. Between two
 * writes, the machine can start with half of the new values, unless it is in an emergency stop. Whether the
 * controller takes a value then, or while a program runs, is up to it.
 *
 * A backup of a controller has its parameters, the programs of each folder and path, offsets, macro
 * variables, tool life or tool management, compensations, and the PMC's parameters and data; other headers
 * name more. The controller may have made backups itself (files.h). Write the parameters back first, as they
 * decide what else there is, but leave out any that tell a state, such as that an axis knows its position:
 * that may no longer be true. Then free all handles and open a new one (handles.h). At the end, read
 * everything and compare.
 *
 * Alarms, operator messages, histories and guidance come in the code pages of their languages, which can be
 * others than the PC's: LIBOPT_WIDE_TEXT tells them (handles.h). Some of these functions have a twin that
 * gives UTF-16: its name ends in _w. In most other texts, and in all that you write, letters beyond ASCII
 * have the controller's own codes.
 */
#ifndef KALEP_KALEP_H
#define KALEP_KALEP_H

/* ---- First steps -------------------------------------------------------------------------------------- */

#include <kalep/handles.h> /* the way to a controller; its paths, detail errors and library options */
#include <kalep/status.h>  /* what the controller is and does; its clock; start and reset */
#include <kalep/types.h>   /* the result codes */

/* ---- Operator screens --------------------------------------------------------------------------------- */

#include <kalep/alarms.h>    /* alarms and operator messages */
#include <kalep/axes.h>      /* names, numbers and decimal places of axes and spindles */
#include <kalep/axis_data.h> /* feeds, speeds, loads and positions for screens */
#include <kalep/guidance.h>  /* what the controller advises to its alarms */
#include <kalep/modal.h>     /* the G codes and other commands in force */
#include <kalep/panel.h>     /* the software operator panel */
#include <kalep/positions.h> /* where the axes are */
#include <kalep/screens.h>   /* the controller's own screens */

/* ---- Settings, offsets and tools ---------------------------------------------------------------------- */

#include <kalep/compensation.h> /* errors of the axes and of the working volume */
#include <kalep/macros.h>       /* macro variables */
#include <kalep/offsets.h>      /* tool offsets and work zero offsets */
#include <kalep/params.h>       /* parameters, settings and diagnoses */
#include <kalep/tool_life.h>    /* groups of tools and their life */
#include <kalep/tools.h>        /* the tool management */

/* ---- Programs and files ------------------------------------------------------------------------------- */

#include <kalep/data_server.h>     /* a file store that the controller reaches over the network */
#include <kalep/devices.h>         /* transfers between the controller and its own devices */
#include <kalep/files.h>           /* FROM, SRAM, the memory card, the C executor */
#include <kalep/program_folders.h> /* which programs there are; main programs; folders */
#include <kalep/program_text.h>    /* read, search and edit programs */
#include <kalep/programs.h>        /* transfers to and from the controller, DNC operation */
#include <kalep/restart.h>         /* go on with a program that was stopped */

/* ---- Records and diagnosis ---------------------------------------------------------------------------- */

#include <kalep/histories.h>      /* operations, alarms and messages of the past */
#include <kalep/maintenance.h>    /* maintenance items, consumption */
#include <kalep/memory.h>         /* the controller's memory as it is; the work setting error */
#include <kalep/sampling.h>       /* samples of the drives */
#include <kalep/servo.h>          /* monitors, identification and torque of servos and spindles */
#include <kalep/servo_bus.h>      /* the buses to the amplifiers */
#include <kalep/signal_history.h> /* how signals changed */
#include <kalep/waves.h>          /* the waveform diagnosis: samples of axes and PMC signals */

/* ---- The PMC ------------------------------------------------------------------------------------------ */

#include <kalep/pmc.h>             /* its paths and programs, and which of them a handle addresses */
#include <kalep/pmc_data.h>        /* data tables, extra relays, settings */
#include <kalep/pmc_io.h>          /* I/O devices */
#include <kalep/pmc_permissions.h> /* ask for an object before it is changed */
#include <kalep/pmc_programs.h>    /* moved, edited, checked and watched */
#include <kalep/pmc_signals.h>     /* inputs, outputs and all other signals */
#include <kalep/pmc_texts.h>       /* symbols, comments and messages */

/* ---- Functions of some controllers -------------------------------------------------------------------- */

#include <kalep/auxiliary.h>        /* auxiliary functions and their data */
#include <kalep/check3d.h>          /* the 3D interference check */
#include <kalep/five_axis.h>        /* 3D and 5-axis machining */
#include <kalep/laser.h>            /* the laser, its records and settings */
#include <kalep/laser_conditions.h> /* cutting, piercing, power control */
#include <kalep/learning.h>         /* learning control */
#include <kalep/machine.h>          /* the controller itself, and functions around the machine */
#include <kalep/machine_manager.h>  /* its alarm, its data and its parameters */
#include <kalep/path_tables.h>      /* tables for axes, spindles and auxiliary functions */
#include <kalep/protection.h>       /* who may operate the controller */
#include <kalep/punch_tools.h>      /* tools and zones of punch presses */
#include <kalep/robot.h>            /* the link to a robot */
#include <kalep/simulation.h>       /* of machining, inside the controller */
#include <kalep/tuning.h>           /* cutting conditions, fine surface setting */

/* ---- Boards ------------------------------------------------------------------------------------------- */

#include <kalep/cclr_board.h>
#include <kalep/devicenet.h>
#include <kalep/ethercat.h>
#include <kalep/ethernet_board.h>
#include <kalep/flnet.h>
#include <kalep/profibus.h>

/* ---- Remote clients ----------------------------------------------------------------------------------- */

#include <kalep/eth.h> /* their sessions, for the controller's function server */

#endif
