#include "simulator/dnc.h"

#include <algorithm>

#include "support/machine.h"
#include "support/system.h"

using namespace kalep;
using test::Machine;

// A feeder writes its last text, and then the code of the end, at any moment.
TEST(SimulatedDnc, ReadsTheLastTextBeforeTheEnd)
{
    Machine machine;
    simulator::Dnc& dnc = machine.controller.dnc();
    u32 steps = 0;
    for (u32 moment = 1; moment <= steps + 1; moment += std::max(10u, steps / 25)) {
        dnc.wait_for("O12");
        dnc.end_code = 0;
        steps = 0;
        const auto feed = [&] {
            if (++steps != moment) return;
            dnc.indices().write = 1;
            dnc.header().state = DNC_COMPLETE;
        };
        test::between_instructions(feed, [&] { dnc.serve(); });
        if (steps < moment) break;
        while (dnc.end_code == 0) dnc.serve();
        EXPECT_EQ(dnc.indices().read, 1) << moment;
    }
}
