#include "simulator/restart.h"

#include <memory>
#include <string_view>

#include "cnc/axes/commanded_values.h"
#include "core/text/text.h"
#include "simulator/controller.h"

#include <kalep/restart.h>

namespace kalep::simulator
{

namespace
{

struct RestartPoint {
    std::string_view program;
    u32 sequence_number;
    std::vector<GCodeNumberItem> gcodes;
    std::vector<CommandRecord> values;
};

const std::vector<RestartPoint> POINTS = {
    {"//STORAGE/JOBS/PATH1/O1000", 10, {{1, 0, 0}, {3, 0, 90}}, {{'F', 0, 0, 1200}, {'S', 0, 0, 500}}},
    {"//STORAGE/JOBS/PATH1/O1000", 120, {{1, 0, 1}, {14, 0, 541, 1}}, {{'F', 0, 0, 8005, 1}}},
    {"//STORAGE/JOBS/PATH1/O2000", 5, {{1, 0, 2}}, {}},
};

constexpr u32 SELECTED = 0xFFFFFFFF; // as a number
constexpr u16 MISSING = 22;          // as a status

} // namespace

void furnish_restart_points(Controller& controller)
{
    controller.on(0x10DA, [](const KernelQueueEntry&) { return answer_of<u16>({u16(POINTS.size())}); });

    const auto list = [&]<typename Entry>(u16 command, Entry) {
        controller.on(command, [](const KernelQueueEntry& entry) {
            std::vector<Entry> entries;
            for (u32 i = entry.arg1; i < POINTS.size() && entries.size() < entry.arg2; ++i) {
                Entry& next = entries.emplace_back();
                copy_text(POINTS[i].program, next.text);
                next.values[0] = POINTS[i].sequence_number;
            }
            return answer_of(entries);
        });
    };
    list(0x10DB, RestartListEntry{});
    list(0x110C, RestartListEntry2{});

    // Here points count from 1.
    const auto selected = std::make_shared<u32>(1);
    const auto on_point = [&](u16 command, auto answer) {
        controller.on(command, [=](const KernelQueueEntry& entry) -> Answer {
            const u32 number = entry.arg1 == SELECTED ? *selected : entry.arg1;
            if (number < 1 || number > POINTS.size()) return {.status = MISSING};
            return answer(number);
        });
    };
    on_point(0x10DF, [=](u32 number) -> Answer {
        *selected = number;
        return {};
    });
    on_point(0x10DD, [](u32 number) { return answer_of(POINTS[number - 1].gcodes); });
    on_point(0x10DE, [](u32 number) { return answer_of(POINTS[number - 1].values); });

    const auto data = [](u32 number) {
        RestartPointRecord2 data{.point = {.values = {POINTS[number - 1].sequence_number}}};
        copy_text(POINTS[number - 1].program, data.point.text1);
        return data;
    };
    on_point(0x10DC, [=](u32 number) { return answer_of<RestartPointRecord>({data(number).point}); });
    on_point(0x110E, [=](u32 number) { return answer_of<RestartPointRecord2>({data(number)}); });
}

} // namespace kalep::simulator
