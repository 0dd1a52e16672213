#include <csignal>

#include <sys/time.h>

#include "cnc/status/timers.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

simulator::Controller* controller;
volatile std::sig_atomic_t ticks;

// Midnight comes and goes.
void move_clock(int)
{
    using namespace std::chrono;
    ticks = ticks + 1;
    controller->set_clock(sys_days{2026y / 12 / 31} + 23h + 59min + 59s + seconds(ticks % 2));
}

} // namespace

TEST(Clock, IsReadInOnePiece)
{
    Machine machine;
    HandleRecord& record = machine.record();
    controller = &machine.controller;
    move_clock(0);
    const auto former = std::signal(SIGALRM, move_clock);
    const itimerval often{{0, 500}, {0, 500}}, never{};
    setitimer(ITIMER_REAL, &often, nullptr);
    int torn = 0;
    while (ticks < 400) {
        u16 clock[6];
        EXPECT_EQ(read_date_time(record, DATE_AND_TIME, clock), RC_OK);
        const bool before = clock[0] == 2026;
        const u16 midnight[] = {2027, 1, 1, 0, 0, 0}, last_second[] = {2026, 12, 31, 23, 59, 59};
        torn += !std::ranges::equal(clock, before ? last_second : midnight);
    }
    setitimer(ITIMER_REAL, &never, nullptr);
    std::signal(SIGALRM, former);
    EXPECT_EQ(torn, 0);
}
