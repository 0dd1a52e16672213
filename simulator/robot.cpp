#include "simulator/robot.h"

#include <array>
#include <memory>

#include "simulator/controller.h"

#include <kalep/robot.h>

namespace kalep::simulator
{

namespace
{

constexpr u32 KINDS = 8, SIGNALS = 256; // of each kind
using Signals = std::array<std::array<RoboSignalRecord, SIGNALS>, KINDS>;

constexpr u16 MISSING = 22; // as a status

} // namespace

void furnish_robot_link(Controller& controller)
{
    const auto signals = std::make_shared<Signals>();

    // Calls answer(list) for the signals that a request names.
    const auto on_signals = [&](u16 command, u32 KernelQueueEntry::* kind, u32 KernelQueueEntry::* first,
                                u32 KernelQueueEntry::* count, auto answer) {
        controller.on(command, [=](const KernelQueueEntry& entry) -> Answer {
            const u32 of = entry.*kind & 0xFFFF, from = entry.*first;
            if (of >= KINDS || from >= SIGNALS) return {.status = MISSING};
            const std::span list = std::span((*signals)[of]).subspan(from);
            return answer(list.first(std::min<std::size_t>(entry.*count, list.size())), entry);
        });
    };
    constexpr auto ARG1 = &KernelQueueEntry::arg1, ARG2 = &KernelQueueEntry::arg2,
                   ARG3 = &KernelQueueEntry::arg3;

    const auto read = [](std::span<RoboSignalRecord> list, const KernelQueueEntry&) {
        return answer_of(std::vector(list.begin(), list.end()));
    };
    on_signals(0x21D3, ARG3, ARG1, ARG2, read);
    on_signals(0x227A, ARG1, ARG2, ARG3, read);
    on_signals(0x227B, ARG1, ARG2, ARG3, [](std::span<RoboSignalRecord> list, const KernelQueueEntry& entry) {
        std::memcpy(list.data(), entry.data, list.size_bytes());
        return Answer{};
    });
    on_signals(0x21CD, ARG3, ARG1, ARG2, [](std::span<RoboSignalRecord> list, const KernelQueueEntry& entry) {
        for (u32 i = 0; i < list.size(); ++i)
            std::memcpy(list[i].data, entry.data + sizeof(RoboSignalName) * i, sizeof(RoboSignalName));
        return Answer{.type = DATA_BYTES, .length = static_cast<i16>(sizeof(RoboSignalName) * list.size())};
    });
    controller.on(0x227C, [=](const KernelQueueEntry&) {
        *signals = {};
        return Answer{};
    });
}

} // namespace kalep::simulator
