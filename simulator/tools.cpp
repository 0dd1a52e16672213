// The controller's tool management: a table of numbered tool data.
#include <algorithm>
#include <map>

#include <kalep/tools.h>

#include "simulator/controller.h"

namespace kalep::simulator
{

namespace
{

constexpr u32 HIGHEST_NUMBER = 240;
constexpr u32 TOOLS_IN_ANSWER = 4;
constexpr u16 WRONG_NUMBER = 8; // as a status

} // namespace

void Controller::furnish_tools()
{
    const auto tools = std::make_shared<std::map<u32, ToolMngExtRecord>>();

    // The answer's length tells how much of the data was taken.
    on(0x20B4, [=](const KernelQueueEntry& entry) -> Answer {
        constexpr u32 BYTES = sizeof(ToolMngExtRecord);
        const u32 sent = std::clamp<i32>(entry.data_length, 0, QUEUE_DATA_BYTES) / BYTES;
        u32 taken = 0;
        for (; taken < sent; ++taken) {
            const u32 number = entry.arg1 + taken;
            if (number < 1 || number > HIGHEST_NUMBER || tools->contains(number)) break;
            std::memcpy(&(*tools)[number], entry.data + taken * BYTES, BYTES);
        }
        return {.status = taken == sent ? u16{0} : WRONG_NUMBER,
                .type = DATA_BYTES,
                .length = static_cast<i16>(taken * BYTES)};
    });

    // Up to the first number that is free.
    on(0x1082, [=](const KernelQueueEntry& entry) -> Answer {
        std::vector<ToolMngExtRecord> found;
        for (u32 i = 0; i < std::min(entry.arg2, TOOLS_IN_ANSWER); ++i) {
            const auto tool = tools->find(entry.arg1 + i);
            if (tool == tools->end()) break;
            found.push_back(tool->second);
        }
        return found.empty() ? Answer{.status = WRONG_NUMBER} : answer_of(found);
    });

    on(0x20B6, [=](const KernelQueueEntry& entry) -> Answer {
        const auto tool = tools->find(entry.arg1);
        if (tool == tools->end()) return {.status = WRONG_NUMBER};
        std::memcpy(&tool->second, entry.data, std::clamp<i32>(entry.data_length, 0, sizeof tool->second));
        return {};
    });

    on(0x20B5, [=](const KernelQueueEntry& entry) -> Answer {
        const u32 last = entry.arg1 + entry.arg2 - 1;
        if (entry.arg2 < 1 || last < entry.arg1) return {.status = WRONG_NUMBER};
        const auto first = tools->lower_bound(entry.arg1), end = tools->upper_bound(last);
        if (first == end) return {.status = WRONG_NUMBER};
        tools->erase(first, end);
        return {};
    });
}

} // namespace kalep::simulator
