// The channels of a node, as other programs find them.
#pragma once

#include <string>
#include <thread>

#include "core/link/gateway.h"
#include "platform/platform.h"

namespace kalep::test
{

inline std::string channel_name(int lane, int kind, u16 node = 0)
{
    return "ZavorKRAXLibMutex_" + std::to_string(node) + '_' + std::to_string(lane) + '_' +
           std::to_string(kind);
}

// Those that somebody holds: "2/1" for lane 2, kind 1, and a blank after each.
inline std::string taken_channels(u16 node = 0)
{
    std::string taken;
    std::thread([&] {
        for (int lane = 0; lane < CHANNEL_LANES; ++lane)
            for (int kind = 0; kind < CHANNEL_KINDS; ++kind) {
                const auto mutex = platform::NamedMutex::create(channel_name(lane, kind, node));
                if (mutex.lock(0) == platform::Lock::timed_out)
                    taken += std::to_string(lane) + '/' + std::to_string(kind) + ' ';
                else
                    mutex.release();
            }
    }).join();
    return taken;
}

} // namespace kalep::test
