// What a call costs, and how often its floor that is: the look whether the simulator lives, which every call
// takes, and copying the same bytes.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <vector>

#include <kalep/kalep.h>

#include "core/link/views.h"

namespace
{

using Clock = std::chrono::steady_clock;

// Nanoseconds of one call: the median of many rounds.
template <typename Call>
double cost(int calls_a_round, Call call)
{
    constexpr int ROUNDS = 101;
    std::vector<double> rounds;
    for (int round = 0; round < ROUNDS; ++round) {
        const auto start = Clock::now();
        for (int i = 0; i < calls_a_round; ++i) call();
        rounds.push_back(std::chrono::duration<double, std::nano>(Clock::now() - start).count() /
                         calls_a_round);
    }
    std::nth_element(rounds.begin(), rounds.begin() + ROUNDS / 2, rounds.end());
    return rounds[ROUNDS / 2];
}

double floor_cost(std::size_t bytes)
{
    static char from[4096], to[4096];
    return cost(2000, [&] {
        if (!kalep::simulator_lives(0)) std::abort();
        std::memcpy(to, from, bytes);
        asm volatile("" ::: "memory"); // the copy is not to be left out
    });
}

template <typename Call>
double report(const char* name, int calls_a_round, Call call)
{
    if (call() != RC_OK) std::printf("%-18s failed\n", name);
    const double each = cost(calls_a_round, call);
    std::printf("%-18s %10.0f ns", name, each);
    return each;
}

// A call that reads so many bytes of the simulator's memory and sends no request.
template <typename Call>
void report_read(const char* name, std::size_t bytes, Call call, int most = 2)
{
    const double each = report(name, 2000, call);
    std::printf("   %5.2f times its floor (at most %d)\n", each / floor_cost(bytes), most);
}

// A call that waits for the controller, or does more than one thing.
template <typename Call>
void report_work(const char* name, Call call)
{
    report(name, 1, call);
    std::puts("");
}

} // namespace

int main()
{
    uint16_t handle;
    if (cnc_allclibhndl(&handle) != RC_OK) {
        std::puts("No controller on node 0.");
        return 1;
    }
    SysInfoRecord info;
    StatInfoRecord status;
    TimerRecord timer{};
    uint32_t timers[2];
    AxisPositionRecord positions;
    ParamDataRecord parameter;
    Dynamic2Record dynamic;
    PmcRangeRecord signals;
    report_read("cnc_sysinfo", sizeof info, [&] { return cnc_sysinfo(handle, &info); });
    report_read("cnc_statinfo", sizeof status, [&] { return cnc_statinfo(handle, &status); });
    report_read("cnc_gettimer", sizeof timer, [&] { return cnc_gettimer(handle, &timer); });
    report_read("pmc_rdpmcrng", 8,
                [&] { return pmc_rdpmcrng(handle, PMC_X, PMC_BYTES, 0, 7, 16, &signals); });
    report_read("cnc_absolute", 16, [&] { return cnc_absolute(handle, -1, sizeof positions, &positions); });
    report_read("cnc_rdparam", 8,
                [&] { return cnc_rdparam(handle, 1013, -1, sizeof parameter, &parameter); });
    const auto read_nine_tables = [&] { return cnc_rddynamic2(handle, -1, sizeof dynamic, &dynamic); };
    report_read("cnc_rddynamic2", 540, read_nine_tables, 4);
    report_work("cnc_rdtimer", [&] { return cnc_rdtimer(handle, 0, timers); });

    const auto open_and_free = [] {
        uint16_t other;
        const int16_t result = cnc_allclibhndl(&other);
        return result == RC_OK ? cnc_freelibhndl(other) : result;
    };
    report_work("second handle", open_and_free);
    cnc_freelibhndl(handle);
    report_work("connect", open_and_free);
}
