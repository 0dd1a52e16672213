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

// One New Year comes after the other, so that no two readers who are interrupted see the same.
void move_clock(int)
{
    using namespace std::chrono;
    ticks = ticks + 1;
    const year last_year{2026 + ticks / 2 % 50};
    controller->set_clock(sys_days{last_year / 12 / 31} + 23h + 59min + 59s + seconds(ticks % 2));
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
        const u16 midnight[] = {1, 1, 0, 0, 0}, last_second[] = {12, 31, 23, 59, 59};
        torn += !std::ranges::equal(std::span(clock).last<5>(), clock[1] == 12 ? last_second : midnight);
    }
    setitimer(ITIMER_REAL, &never, nullptr);
    std::signal(SIGALRM, former);
    EXPECT_EQ(torn, 0);
}
