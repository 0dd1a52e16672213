// The channels of a node, as other programs find them:
//
//     const test::Holder other(0, 3); // lane 0, kind 3
//     EXPECT_EQ(test::taken_channels(), "0/3 ");
#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <string>
#include <thread>

#include "core/link/channels.h"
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

// Another program that holds a lock: that of the channel of writes, unless it is named.
class Holder
{
public:
    explicit Holder(int lane = 2, int kind = 1) : Holder(channel_name(lane, kind)) {}
    explicit Holder(const std::string& name)
    {
        std::atomic<bool> holds = false;
        thread_ = std::thread([&, name] {
            const auto mutex = platform::NamedMutex::create(name);
            EXPECT_EQ(mutex.lock(0), platform::Lock::obtained);
            holds = true;
            while (!released_) std::this_thread::yield();
            mutex.release();
        });
        while (!holds) std::this_thread::yield();
    }
    ~Holder()
    {
        release();
        thread_.join();
    }
    void release() { released_ = true; }

private:
    std::atomic<bool> released_ = false;
    std::thread thread_;
};

} // namespace kalep::test
