/* A DLL of the program's own. It closes what it has open when the program ends, and tells the results. */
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
    const int16_t freed = cnc_freelibhndl(owned);
    printf("%d %d\n", freed, eth_exit(session, 0, NULL, NULL, NULL));
    fflush(stdout);
}
