/*
 * The library as its users see it: called from C, on the real clock, with the simulator in a process of its
 * own. Prints a line for every failure, then a count.
 */
#include <pthread.h>
#include <stdio.h>
#include <string.h>
#include <unistd.h>

#include <kalep/kalep.h>

int16_t free_from_cpp(uint16_t handle);                  /* headers.cpp */
int16_t keep_to_the_end(uint16_t handle, uint16_t node); /* owner.c */

static const int32_t NODE = 127;

static int passed, failed;

static void expect(const char* what, int wanted, int got)
{
    if (got == wanted) {
        ++passed;
    } else {
        ++failed;
        printf("%s: %d instead of %d\n", what, got, wanted);
    }
}

/* ---- The simulator ------------------------------------------------------------------------------------ */

/* It runs until its input is closed, and ends without any clean-up. */
static FILE* start_simulator(void)
{
    return popen("\"" SIMULATOR_PROGRAM "\" --node 127 --ends-with-input", "w");
}

/* A handle of the node, as soon as the simulator is ready. */
static uint16_t allocate(void)
{
    uint16_t handle = 0;
    int16_t result = cnc_allclibhndl2(NODE, &handle);
    for (int tries = 0; result != RC_OK && tries < 30000; ++tries) { /* 5 minutes, if the machine is slow */
        usleep(10000);
        result = cnc_allclibhndl2(NODE, &handle);
    }
    expect("allocate", RC_OK, result);
    return handle;
}

/* ---- Calls -------------------------------------------------------------------------------------------- */

static void read_and_operate(uint16_t handle)
{
    SysInfoRecord info;
    expect("cnc_sysinfo", RC_OK, cnc_sysinfo(handle, &info));
    expect("series", 0, memcmp(info.series, "KA10", 4));
    expect("axes", 0, memcmp(info.axis_digits, "03", 2));

    uint8_t version[12];
    expect("pmc_read_pmc_software_version", RC_OK, pmc_read_pmc_software_version(handle, version));
    expect("version of the PMC", 0, memcmp(version, "KP10", 4));
    uint32_t address, size, first, attribute; /* the callee leaves these arguments on the stack */
    expect("pmc_get_pmc_address_info", RC_OK,
           pmc_get_pmc_address_info(0, 'X', 10, &address, &size, &first, &attribute));
    expect("size of X", 128, size);

    TimerRecord date = {.type = 0};
    expect("cnc_gettimer", RC_OK, cnc_gettimer(handle, &date));
    expect("year", 1, date.data.date.year >= 2024);

    StatInfoRecord stopped, running;
    expect("cnc_reset first", RC_OK, cnc_reset(handle));
    expect("cnc_statinfo", RC_OK, cnc_statinfo(handle, &stopped));
    expect("cnc_start", RC_OK, cnc_start(handle));
    expect("cnc_statinfo after the start", RC_OK, cnc_statinfo(handle, &running));
    expect("run state changes", 1, running.run_state != stopped.run_state);
    expect("cnc_reset", RC_OK, cnc_reset(handle));
    expect("cnc_statinfo after the reset", RC_OK, cnc_statinfo(handle, &running));
    expect("run state", stopped.run_state, running.run_state);
}

/* Writes a run-time timer and reads it back, again and again. */
static void use_timer(uint16_t handle, int16_t timer)
{
    int wrong = 0;
    for (uint32_t i = 0; i < 100; ++i) {
        const uint32_t written[2] = {i, 1000 * (uint32_t)timer + i};
        uint32_t read[2] = {0, 0};
        wrong += cnc_wrtimer(handle, timer, written) != RC_OK;
        wrong += cnc_rdtimer(handle, timer, read) != RC_OK;
        wrong += memcmp(read, written, sizeof read) != 0;
    }
    expect("wrong answers beside another process", 0, wrong);
}

static void share_with_another_process(uint16_t handle, const char* program)
{
    char command[1000];
    snprintf(command, sizeof command, "\"%s\" beside", program);
    FILE* other = popen(command, "w");
    use_timer(handle, 1);
    expect("the other process", 0, pclose(other));
}

static int work_beside(void)
{
    const uint16_t handle = allocate();
    use_timer(handle, 2);
    return failed; /* leaves the handle open */
}

/* ---- Remote clients ----------------------------------------------------------------------------------- */

/* A request that promises 100 bytes more than it brings. */
static void refuse_request(void)
{
    static uint64_t session[400];
    uint8_t request[30] = {0, 1, 0, 28, 0, 1, 0, 1, 0, 24, [29] = 100}, answer[4950];
    uint16_t summary[260], detail;
    int16_t error;
    eth_workinit(session, NODE, 0, NULL, NULL, NULL);
    expect("eth_init", 1, eth_init(session, summary, 0, &error, NULL, NULL) > 0);
    expect("a broken request", -1, eth_remotecontrol(session, request, answer, 0, &error, &detail, NULL));
    expect("its error", -17, error);
    expect("eth_exit", 0, eth_exit(session, 0, &error, NULL, NULL));
}

/* ---- The end of a program ----------------------------------------------------------------------------- */

static void* ask_for_ever(void* unused)
{
    uint32_t paths;
    for (;;) pmc_get_number_of_pmc_path(&paths);
    return unused;
}

static void* open_for_ever(void* unused)
{
    uint16_t handle;
    for (;;)
        if (cnc_allclibhndl2(NODE, &handle) == RC_OK) cnc_freelibhndl(handle);
    return unused;
}

static void* refuse_to_hang(void* unused)
{
    sleep(300);
    printf("a program does not end\n");
    fflush(stdout);
    _exit(1);
    return unused;
}

/* Returns from main while its threads may hold locks of the library. Its DLL then closes what it has open. */
static int end_with_threads(int threads)
{
    pthread_t guard;
    pthread_create(&guard, NULL, refuse_to_hang, NULL);
    expect("a session", RC_OK, keep_to_the_end(allocate(), NODE));
    for (int i = 0; i < threads; ++i) {
        pthread_t thread;
        pthread_create(&thread, NULL, i % 2 ? ask_for_ever : open_for_ever, NULL);
    }
    usleep(100000);
    return failed;
}

/* Whether its DLL could free its handle. */
static int end_program(const char* program, const char* part)
{
    char command[1000];
    snprintf(command, sizeof command, "\"%s\" %s", program, part);
    FILE* output = popen(command, "r");
    int freed;
    const int told = fscanf(output, "%d", &freed);
    expect("a program that ends", 0, pclose(output));
    return told == 1 && freed == RC_OK;
}

static void end_programs(const char* program)
{
    pthread_t guard;
    pthread_create(&guard, NULL, refuse_to_hang, NULL);
    for (int i = 0; i < 5; ++i) end_program(program, "at-work");
    expect("a DLL that frees its handle", 1, end_program(program, "at-rest"));
}

/* ---- Handles ------------------------------------------------------------------------------------------ */

static void* use_in_thread(void* parameter)
{
    uint16_t* handle = parameter;
    SysInfoRecord info;
    expect("handle of another thread", RC_BAD_HANDLE, cnc_sysinfo(*handle, &info));
    *handle = allocate();
    return NULL;
}

static void use_wrong_handles(uint16_t handle)
{
    SysInfoRecord info;
    expect("handle 0", RC_BAD_HANDLE, cnc_sysinfo(0, &info));
    expect("a handle never allocated", RC_BAD_HANDLE, cnc_sysinfo(1000, &info));

    uint16_t of_thread = handle;
    pthread_t thread;
    pthread_create(&thread, NULL, use_in_thread, &of_thread);
    pthread_join(thread, NULL);
    const uint16_t next = allocate();
    expect("handle of an ended thread is free again", of_thread, next);
    expect("free", RC_OK, free_from_cpp(next));
    expect("freed handle", RC_BAD_HANDLE, cnc_sysinfo(next, &info));
}

int main(int count, char** arguments)
{
    if (count > 1 && strcmp(arguments[1], "beside") == 0) return work_beside();
    if (count > 1) return end_with_threads(strcmp(arguments[1], "at-work") == 0 ? 8 : 0);

    uint16_t handle = 0;
    expect("allocate without a simulator", RC_NO_SHARED_MEMORY, cnc_allclibhndl2(NODE, &handle));

    FILE* simulator = start_simulator();
    handle = allocate();
    read_and_operate(handle);
    use_wrong_handles(handle);
    share_with_another_process(handle, arguments[0]);
    refuse_request();

    pclose(simulator);
    SysInfoRecord info;
    uint16_t second = 0;
    expect("the simulator has ended", RC_SIMULATOR_GONE, cnc_sysinfo(handle, &info));
    expect("allocate after its end", RC_SIMULATOR_GONE, cnc_allclibhndl2(NODE, &second));

    simulator = start_simulator();
    second = allocate();
    read_and_operate(second);
    expect("handle of the ended simulator", RC_SIMULATOR_GONE, cnc_sysinfo(handle, &info));
    expect("free it", RC_OK, cnc_freelibhndl(handle));
    read_and_operate(second);
    end_programs(arguments[0]);
    expect("free", RC_OK, cnc_freelibhndl(second));
    pclose(simulator);

    printf("%d passed, %d failed\n", passed, failed);
    return failed != 0;
}
