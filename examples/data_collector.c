/*
 * Writes what the machine does to a CSV file, ten times a second.
 *
 *     data_collector FILE [NODE]
 *
 * Each time adds a line for every axis and spindle of every path. What can't be read is left empty. The
 * collector waits for the controller, and goes on when that restarts. Ctrl-C ends it.
 */
#define _FILE_OFFSET_BITS 64 /* more than 2 GB, on Linux, too */

#include <stdio.h>
#include <string.h>

#include <kalep/kalep.h>

/* ---- Time --------------------------------------------------------------------------------------------- */

typedef struct {
    int millisecond;
    char text[40]; /* in UTC, 2024-12-31 23:59:59.900 */
} Moment;

#if defined(_WIN32)
#include <windows.h>

static Moment read_clock(void)
{
    SYSTEMTIME utc;
    GetSystemTime(&utc);
    Moment now = {.millisecond = utc.wMilliseconds};
    snprintf(now.text, sizeof now.text, "%04u-%02u-%02u %02u:%02u:%02u.%03u", utc.wYear, utc.wMonth, utc.wDay,
             utc.wHour, utc.wMinute, utc.wSecond, utc.wMilliseconds);
    return now;
}

#define pause_for(milliseconds) Sleep(milliseconds)
#else
#include <time.h>

static Moment read_clock(void)
{
    struct timespec utc;
    clock_gettime(CLOCK_REALTIME, &utc);
    Moment now = {.millisecond = (int)(utc.tv_nsec / 1000000)};
    const size_t length = strftime(now.text, sizeof now.text, "%Y-%m-%d %H:%M:%S", gmtime(&utc.tv_sec));
    snprintf(now.text + length, sizeof now.text - length, ".%03d", now.millisecond);
    return now;
}

#define pause_for(milliseconds) nanosleep(&(struct timespec){.tv_nsec = (milliseconds) * 1000000L}, NULL)
#endif

/* Waits for the next tenth of a second: the lines keep time, however long the last ones took. */
static Moment next_tenth(void)
{
    Moment now = read_clock();
    const int tenth = now.millisecond / 100;
    do {
        pause_for(100 - now.millisecond % 100);
        now = read_clock();
    } while (now.millisecond / 100 == tenth); /* Windows can wake us early */
    return now;
}

/* ---- What a path does --------------------------------------------------------------------------------- */

typedef struct {
    const char* time;
    int number;
    char program[256], block[256], alarms[1024]; /* empty when they can't be read */
} Path;

static void read_program(uint16_t handle, Path* path)
{
    uint16_t length = sizeof path->block;
    int16_t blocks;
    if (cnc_exeprgname2(handle, path->program) != RC_OK) path->program[0] = '\0';
    if (cnc_rdexecprog(handle, &length, &blocks, path->block) != RC_OK) path->block[0] = '\0';
    path->block[strcspn(path->block, "\n")] = '\0'; /* others follow the running one */
}

static void read_alarms(uint16_t handle, Path* path)
{
    AlarmMessageRecord2 alarms[10];
    int16_t count = 10;
    const int16_t result = cnc_rdalmmsg2(handle, -1, &count, alarms);
    strcpy(path->alarms, result == RC_OK && count == 0 ? "none" : "");
    for (int i = 0, length = 0; result == RC_OK && i < count; ++i)
        length += snprintf(path->alarms + length, sizeof path->alarms - length, "%s%d %.64s",
                           i > 0 ? "; " : "", alarms[i].number, alarms[i].text);
}

enum { POSITIONS = 1, SPINDLE_LOADS = 3, MOST_AXES = 96 };

/* Values of all axes or spindles, and how many there are: 0 when they can't be read. */
static int read_axes(uint16_t handle, uint16_t what, AxisDataRecord* axes)
{
    const uint16_t type = 0; /* of positions, the absolute ones */
    int16_t count = MOST_AXES;
    return cnc_rdaxisdata(handle, what, &type, 1, &count, axes) == RC_OK ? count : 0;
}

/* The load meters of all axes, without names. */
static int read_loads(uint16_t handle, AxisDataRecord* axes)
{
    const int16_t load_meter = 1;
    int32_t loads[MOST_AXES];
    int16_t count = MOST_AXES;
    if (cnc_rdsvmonitor(handle, load_meter, -1, &count, loads) != RC_OK) return 0;
    for (int i = 0; i < count; ++i) axes[i] = (AxisDataRecord){.data = loads[i]};
    return count;
}

/* ---- The file ----------------------------------------------------------------------------------------- */

/* In quotation marks; those of the text are doubled. */
static void write_text(FILE* file, const char* text)
{
    putc('"', file);
    for (; *text; ++text) {
        if (*text == '"') putc('"', file);
        putc(*text, file);
    }
    fputs("\",", file);
}

/* Nothing for NULL. */
static void write_number(FILE* file, const AxisDataRecord* number)
{
    double unit = 1; /* of `data` is its last decimal place */
    if (!number) return;
    for (int i = 0; i < number->dec; ++i) unit *= 10;
    fprintf(file, "%.*f", number->dec, number->data / unit);
}

static void write_line(FILE* file, const Path* path, const char* axis, const AxisDataRecord* position,
                       const AxisDataRecord* load)
{
    fprintf(file, "%s,%d,", path->time, path->number);
    write_text(file, path->program);
    write_text(file, path->block);
    write_text(file, path->alarms);
    fprintf(file, "%.4s,", axis);
    write_number(file, position);
    putc(',', file);
    write_number(file, load);
    putc('\n', file);
}

static void write_path(FILE* file, uint16_t handle, const char* time, int number)
{
    Path path = {.time = time, .number = number};
    AxisDataRecord positions[MOST_AXES], loads[MOST_AXES];
    if (cnc_setpath(handle, (int16_t)number) != RC_OK) return;
    read_program(handle, &path);
    read_alarms(handle, &path);
    const int axes = read_axes(handle, POSITIONS, positions), servos = read_loads(handle, loads);
    for (int i = 0; i < axes || i < servos; ++i)
        write_line(file, &path, i < axes ? positions[i].name : loads[i].name, i < axes ? &positions[i] : NULL,
                   i < servos ? &loads[i] : NULL);
    const int spindles = read_axes(handle, SPINDLE_LOADS, loads);
    for (int i = 0; i < spindles; ++i) write_line(file, &path, loads[i].name, NULL, &loads[i]);
}

static int16_t write_paths(FILE* file, uint16_t handle, const char* time)
{
    uint16_t path, paths;
    const int16_t result = cnc_getpath(handle, &path, &paths);
    for (path = 1; result == RC_OK && path <= paths; ++path) write_path(file, handle, time, path);
    return result;
}

int main(int count, char** arguments)
{
    int node = 0, connected = 0;
    uint16_t handle;
    char rest;
    if (count < 2 || count > 3 || (count == 3 && sscanf(arguments[2], "%d%c", &node, &rest) != 1)) {
        fprintf(stderr, "Usage: data_collector FILE [NODE]\n");
        return 2;
    }
    FILE* const file = fopen(arguments[1], "a");
    if (!file) {
        perror(arguments[1]);
        return 1;
    }
    fseek(file, 0, SEEK_END);
    if (ftell(file) == 0) fputs("time,path,program,block,alarms,axis,position,load\n", file);

    fprintf(stderr, "Waiting for the controller of node %d. Press Ctrl-C to end.\n", node);
    do {
        const Moment now = next_tenth();
        if (!connected && cnc_allclibhndl2(node, &handle) == RC_OK) {
            fprintf(stderr, "%s connected\n", now.text);
            connected = 1;
        }
        if (connected && write_paths(file, handle, now.text) == RC_SIMULATOR_GONE) {
            fprintf(stderr, "%s the controller has ended\n", now.text);
            cnc_freelibhndl(handle); /* it never works again */
            connected = 0;
        }
        fflush(file);
    } while (!ferror(file));
    perror(arguments[1]);
    return 1;
}
