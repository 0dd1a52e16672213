// A controller that works on the real clock, for programs that use it side by side:
//
//     Service service;
//     Child program(own_program(), {"connect", ""});
//     EXPECT_EQ(program.wait(), 0);
#pragma once

#include <atomic>
#include <chrono>
#include <thread>

#include "simulator/controller.h"

namespace kalep::test
{

struct Service {
    simulator::Controller controller;

    ~Service()
    {
        over_ = true;
        thread_.join();
    }

private:
    std::atomic<bool> over_ = false;
    std::thread thread_{[this] {
        while (!over_) {
            controller.serve();
            std::this_thread::sleep_for(std::chrono::microseconds(100));
        }
    }};
};

} // namespace kalep::test
