// What nearly every test of the library starts with: a controller, and a clock on which waiting takes no
// time. Whoever waits makes the controller work meanwhile, so that no thread is needed and 10 seconds pass at
// once.
//
//     Machine machine;
//     machine.controller.answer(0x0056, simulator::answer_of<u32>({12, 3000}));
//     EXPECT_EQ(cnc_rdtimer(machine.handle(), 0, values), RC_OK);
#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <mutex>
#include <utility>
#include <vector>

#include <kalep/handles.h>

#include "core/handle/handles.h"
#include "core/handle/path.h"
#include "platform/platform.h"
#include "simulator/controller.h"

namespace kalep::test
{

class Machine
{
public:
    explicit Machine(const simulator::Setup& setup = {}) : controller(setup), node_(setup.node)
    {
        current_ = this;
        now_ = 0xFFFFF000; // the counter wraps after 4 seconds
        platform::replace_clock(&CLOCK);
    }
    ~Machine()
    {
        for (const u16 handle : handles_) EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
        platform::replace_clock(nullptr);
    }
    Machine(const Machine&) = delete;

    simulator::Controller controller;

    // A new handle of the node, freed at the end. What the library sent to open it is no longer in
    // controller.posted.
    u16 open()
    {
        u16 handle = 0;
        EXPECT_EQ(cnc_allclibhndl2(node_, &handle), RC_OK);
        handles_.push_back(handle);
        controller.posted.clear();
        return handle;
    }

    // The first handle. It is opened when it is first asked for: prepare before what the connect shall find.
    u16 handle() { return handles_.empty() ? open() : handles_.front(); }
    // As the frame hands it to a body.
    HandleRecord& record()
    {
        HandleRecord& record = *get_handle_record(handle());
        select_path(record);
        return record;
    }

    // Runs once, when a call waits the next time; the controller looks at its queues only afterwards.
    void at_next_sleep(std::function<void()> action)
    {
        const std::lock_guard lock(mutex_);
        action_ = std::move(action);
    }

private:
    static u32 ticks() { return now_; }
    static void sleep(u32 milliseconds)
    {
        now_ += milliseconds;
        current_->work();
    }
    static constexpr platform::Clock CLOCK{ticks, sleep};

    void work()
    {
        std::function<void()> action;
        {
            const std::lock_guard lock(mutex_);
            action = std::exchange(action_, nullptr);
        }
        if (action) action();
        controller.serve();
    }

    static inline Machine* current_ = nullptr;
    static inline std::atomic<u32> now_;

    u16 node_;
    std::vector<u16> handles_;
    std::mutex mutex_;
    std::function<void()> action_;
};

} // namespace kalep::test
