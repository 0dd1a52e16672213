/* A DLL of the program's own. It closes what it has open when that ends, and tells the handle's result. */
#include <stdio.h>

#include <kalep/kalep.h>

static uint16_t owned;
static uint64_t session[400];

int16_t keep_to_the_end(uint16_t handle, uint16_t node)
{
    int16_t error;
    uint16_t summary[260];
    owned = handle;
    eth_workinit(session, node, 0, NULL, NULL, NULL);
    eth_init(session, summary, 0, &error, NULL, NULL);
    return error;
}

__attribute__((destructor)) static void close_all(void)
{
    if (!owned) return;
    printf("%d\n", cnc_freelibhndl(owned));
    fflush(stdout);
    eth_exit(session, 0, NULL, NULL, NULL);
}
