/*
 * An operator's view of the machine in the terminal.
 *
 *     operator_view [NODE]
 *
 * Shows one picture and ends when its output is no terminal.
 */
#include <stdio.h>
#include <stdlib.h>

#include <kalep/kalep.h>

#if defined(_WIN32)
#include <io.h>
#include <windows.h>
#define is_terminal() _isatty(_fileno(stdout))
#define pause_between_pictures() Sleep(200)
#else
#include <time.h>
#include <unistd.h>
#define is_terminal() isatty(STDOUT_FILENO)
#define pause_between_pictures() nanosleep(&(struct timespec){.tv_nsec = 200 * 1000000}, NULL)
#endif

#define STARTED 4 /* a run state */

static int16_t show_machine(uint16_t handle)
{
    SysInfoRecord info;
    TimerRecord date = {.type = 0}, time = {.type = 1};
    int16_t result = cnc_sysinfo(handle, &info);
    if (result == RC_OK) result = cnc_gettimer(handle, &date);
    if (result == RC_OK) result = cnc_gettimer(handle, &time);
    if (result != RC_OK) return result;
    printf("Controller  %.2s, series %.4s, version %.4s\n", info.model_code, info.series, info.version);
    printf("Clock       %04u-%02u-%02u %02u:%02u:%02u\n", date.data.date.year, date.data.date.month,
           date.data.date.day, time.data.time.hour, time.data.time.minute, time.data.time.second);
    return RC_OK;
}

static int16_t show_path(uint16_t handle, uint16_t path)
{
    SysInfoRecord info;
    StatInfoRecord status;
    int16_t result = cnc_setpath(handle, (int16_t)path);
    if (result == RC_OK) result = cnc_sysinfo(handle, &info);
    if (result == RC_OK) result = cnc_statinfo(handle, &status);
    if (result != RC_OK) return result;
    printf("Path %u      %.2s axes, %s%s%s\n", path, info.axis_digits,
           status.run_state == STARTED ? "a program runs" : "no program runs",
           status.emergency ? ", EMERGENCY" : "", status.alarm ? ", ALARM" : "");
    return RC_OK;
}

static int16_t show_picture(uint16_t handle)
{
    uint16_t path, paths;
    int16_t result = show_machine(handle);
    if (result == RC_OK) result = cnc_getpath(handle, &path, &paths);
    for (path = 1; result == RC_OK && path <= paths; ++path) result = show_path(handle, path);
    return result;
}

int main(int count, char** arguments)
{
    const int node = count > 1 ? atoi(arguments[1]) : 0;
    uint16_t handle;
    int16_t result = cnc_allclibhndl2(node, &handle);
    if (result != RC_OK) {
        fprintf(stderr, "No controller answers on node %d (result %d). Does the simulator run?\n", node, result);
        return 1;
    }
    result = show_picture(handle);
    while (result == RC_OK && is_terminal()) {
        printf("\nPress Ctrl-C to end.\n");
        pause_between_pictures();
        printf("\033[H\033[J"); /* a new picture in the same place */
        result = show_picture(handle);
    }
    cnc_freelibhndl(handle);
    if (result != RC_OK) fprintf(stderr, "The controller answered %d.\n", result);
    return result == RC_OK ? 0 : 1;
}
