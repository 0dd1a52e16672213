/*
 * An operator's view of the machine in the terminal.
 *
 *     operator_view [NODE]
 *
 * Shows one picture and ends when its output is no terminal.
 */
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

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

#define STARTED 3        /* a run state */
#define EMERGENCY_STOP 1 /* for 2 and 3, see the controller's screen */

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

static double with_decimals(int32_t value, int decimals)
{
    double shown = value;
    for (; decimals > 0; --decimals) shown /= 10;
    return shown;
}

static int16_t show_axes(uint16_t handle)
{
    AxisNameRecord names[96];
    AxisPositionRecord positions, distances;
    NextDistance next;
    uint16_t digits, decimals[96], machine_decimals[96];
    int32_t speeds[96], loads[96];
    int16_t axes = 96, speed_count = 96, load_count = 96;
    int16_t result = cnc_rdaxisname(handle, &axes, names);
    if (result == RC_OK) result = cnc_getfigure(handle, 0, &digits, decimals, machine_decimals);
    if (result == RC_OK) result = cnc_absolute(handle, -1, sizeof positions, &positions);
    if (result == RC_OK) result = cnc_distance(handle, -1, sizeof distances, &distances);
    if (result == RC_OK) result = cnc_nextdistance(handle, -1, sizeof next, &next);
    if (result == RC_OK) result = cnc_rdsvmonitor(handle, 0, -1, &speed_count, speeds);
    if (result == RC_OK) result = cnc_rdsvmonitor(handle, 1, -1, &load_count, loads);
    if (result != RC_OK) return result;
    for (int i = 0; i < axes && i < next.count && i < speed_count && i < load_count; ++i)
        printf("            %c %9.*f %9.*f to go, then %9.*f  %5d/min  load %3d%%\n", names[i].name,
               decimals[i], with_decimals(positions.data[i], decimals[i]), decimals[i],
               with_decimals(distances.data[i], decimals[i]), next.dec[i],
               with_decimals(next.data[i], next.dec[i]), speeds[i], loads[i]);
    return RC_OK;
}

static int16_t show_spindles(uint16_t handle)
{
    int32_t speeds[32], loads[32];
    int16_t speed_count = 32, load_count = 32;
    int16_t result = cnc_rdspmonitor(handle, 0, -1, &speed_count, speeds);
    if (result == RC_OK) result = cnc_rdspmonitor(handle, 1, -1, &load_count, loads);
    if (result != RC_OK) return result;
    for (int i = 0; i < speed_count && i < load_count; ++i)
        printf("            Spindle %d                                    %5d/min  load %3d%%\n", i + 1,
               speeds[i], loads[i]);
    return RC_OK;
}

static int16_t show_guidance(uint16_t handle)
{
    MdgMessageKey keys[20];
    MdgMessageRecord message;
    int32_t count = 20;
    int16_t result = cnc_mdg_rdalminfo(handle, 0, &count, keys);
    if (result == RC_NO_OPTION) return RC_OK; /* the controller has none */
    if (result != RC_OK) return result;
    for (int i = 0; i < count; ++i)
        if (cnc_mdg_rdmsg(handle, &keys[i], &message) == RC_OK) /* else the alarm is gone */
            printf("            %.20s: %.300s\n", message.title, message.text);
    return RC_OK;
}

static int16_t show_alarms(uint16_t handle)
{
    AlarmMessageRecord alarms[8];
    OpMsgRecord3 messages[17];
    int16_t alarm_count = 8, message_count = 17;
    int16_t result = cnc_rdalmmsg(handle, -1, &alarm_count, alarms);
    if (result == RC_OK) result = cnc_rdopmsg3(handle, -1, &message_count, messages);
    if (result != RC_OK) return result;
    for (int i = 0; i < alarm_count; ++i)
        printf("            ALARM %d %.*s\n", alarms[i].number, alarms[i].length, alarms[i].text);
    if (alarm_count > 0 && (result = show_guidance(handle)) != RC_OK) return result;
    for (int i = 0; i < message_count; ++i)
        if (messages[i].number >= 0)
            printf("            Message %d %.256s\n", messages[i].number, messages[i].text);
    return RC_OK;
}

static int16_t show_tool(uint16_t handle)
{
    TlifeToolRecord2 tool;
    TlifeGroupValue life, count;
    int16_t result = cnc_rd1tlifedat2(handle, 0, 0, &tool);
    if (result == RC_NO_OPTION || (result == RC_OK && tool.group == 0)) return RC_OK; /* no group is in use */
    if (result == RC_OK) result = cnc_rdlife(handle, 0, &life);
    if (result == RC_OK) result = cnc_rdcount(handle, 0, &count);
    if (result != RC_OK) return result;
    printf("            Tool %d, life %d, count %d\n", tool.tool_number, life.value, count.value);
    return RC_OK;
}

static int16_t show_program(uint16_t handle)
{
    char program[256], text[256];
    uint16_t length = sizeof text;
    int16_t blocks;
    int16_t result = cnc_exeprgname2(handle, program);
    if (result == RC_OK) result = cnc_rdexecprog(handle, &length, &blocks, text);
    if (result != RC_OK) return result;
    printf("            %s  %.*s\n", program, (int)strcspn(text, "\n"), text); /* only the running block */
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
           status.emergency == EMERGENCY_STOP ? ", EMERGENCY" : "", status.alarm ? ", ALARM" : "");
    result = show_program(handle);
    if (result == RC_OK) result = show_alarms(handle);
    if (result == RC_OK) result = show_tool(handle);
    if (result == RC_OK) result = show_axes(handle);
    return result == RC_OK ? show_spindles(handle) : result;
}

static void show_bytes(const PmcRangeRecord* range)
{
    for (int i = 0; i <= range->last - range->first; ++i) printf(" %02X", range->data.bytes[i]);
}

static int16_t show_signals(uint16_t handle)
{
    PmcRangeRecord inputs, outputs;
    int16_t result = pmc_rdpmcrng(handle, PMC_X, PMC_BYTES, 0, 3, 8 + 4, &inputs);
    if (result == RC_OK) result = pmc_rdpmcrng(handle, PMC_Y, PMC_BYTES, 0, 3, 8 + 4, &outputs);
    if (result != RC_OK) return result;
    printf("PMC         inputs X0 to X3");
    show_bytes(&inputs);
    printf(", outputs Y0 to Y3");
    show_bytes(&outputs);
    printf("\n");
    return RC_OK;
}

static int16_t show_picture(uint16_t handle)
{
    uint16_t path, paths;
    int16_t result = show_machine(handle);
    if (result == RC_OK) result = cnc_getpath(handle, &path, &paths);
    for (path = 1; result == RC_OK && path <= paths; ++path) result = show_path(handle, path);
    return result == RC_OK ? show_signals(handle) : result;
}

int main(int count, char** arguments)
{
    const int node = count > 1 ? atoi(arguments[1]) : 0;
    uint16_t handle;
    int16_t result = cnc_allclibhndl2(node, &handle);
    if (result != RC_OK) {
        fprintf(stderr, "No controller answers on node %d (result %d). Does the simulator run?\n", node,
                result);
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
