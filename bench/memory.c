/* The memory that loading the library and opening the first handle add, without the simulator's own. */
#include <dlfcn.h>
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

static long kilobytes(const char* kind)
{
    char line[128];
    long value = 0;
    FILE* status = fopen("/proc/self/status", "r");
    while (status && fgets(line, sizeof line, status))
        if (strncmp(line, kind, strlen(kind)) == 0) value = atol(line + strlen(kind));
    if (status) fclose(status);
    return value;
}

static long own_memory(void)
{
    return kilobytes("VmRSS:") - kilobytes("RssShmem:");
}

int main(int count, char** arguments)
{
    const long before = own_memory();
    void* library = count > 1 ? dlopen(arguments[1], RTLD_NOW) : NULL;
    int16_t (*allocate)(uint16_t*);
    uint16_t handle;
    if (!library) {
        fprintf(stderr, "Usage: bench_memory LIBRARY\n");
        return 2;
    }
    *(void**)&allocate = dlsym(library, "cnc_allclibhndl");
    if (allocate(&handle) != 0) return 1;
    printf("%-18s %10.1f MB (at most 6.0)\n", "memory", (double)(own_memory() - before) / 1024);
    return 0;
}
