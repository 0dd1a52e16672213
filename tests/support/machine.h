// What nearly every test of the library starts with: a controller, and a clock on which waiting takes no
// time. Whoever waits makes the controller work meanwhile, so that no thread is needed and 10 seconds pass at
// once.
//
//     Machine machine;
//     const u16 h = machine.handle();
//     machine.controller.answer(0x0056, simulator::answer_of<u32>({12, 3000}));
//     machine.expect(cnc_rdtimer(h, 3, values), "0056(3, flags 80)");
//     machine.expect(cnc_settimer(h, &no_date), "", RC_NUMBER);
#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <mutex>
#include <source_location>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include <kalep/handles.h>

#include "core/handle/handles.h"
#include "core/handle/path.h"
#include "core/link/ask.h"
#include "core/link/taking.h"
#include "core/records.h"
#include "platform/platform.h"
#include "simulator/controller.h"

namespace kalep::test
{

class Machine
{
    using Row = std::source_location;

public:
    explicit Machine(const simulator::Setup& setup = {}) : controller(setup), node_(setup.node)
    {
        current_ = this;
        now_ = u64{0xFFFFF000} * 1000; // the counter wraps after 4 seconds
        platform::replace_clock(&CLOCK);
    }
    ~Machine()
    {
        for (const u16 handle : handles_) EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
        platform::replace_clock(nullptr);
    }
    Machine(const Machine&) = delete;

    simulator::Controller controller;

    // A new handle of the node, freed at the end. What the library asked to open it is forgotten.
    u16 open()
    {
        u16 handle = 0;
        EXPECT_EQ(cnc_allclibhndl2(node_, &handle), RC_OK);
        if (handles_.empty()) pay_debts(*get_handle_record(handle)); // of the process, from the last machine
        handles_.push_back(handle);
        posted();
        return handle;
    }

    // The first handle. It is opened when it is first asked for: prepare before what the connect shall find.
    u16 handle() { return handles_.empty() ? open() : handles_.front(); }
    // As the frame hands it to a body.
    HandleRecord& record()
    {
        HandleRecord& record = *get_handle_record(handle());
        select_path(record);
        record.busy_patience = BUSY_PATIENCE;
        return record;
    }

    // ---- What was asked ----------------------------------------------------------------------------------
    // A request is a line of text: its command in hex, its arguments up to the last that is not 0, and its
    // data. What is unusual stands by its name among the arguments:
    //
    //     "2091(3, 4) O12"                             characters
    //     "211B(type 4) //A/O12[244]"                  in a field of so many bytes, filled with zeros
    //     "2027(0, 15) 1 0*15"                         numbers; more than four equal ones are counted
    //     "2018(8, path 2, queue 4, flags 80) -1"
    //     "2039(1, type 5) 12 3"                       a DataType that is neither words nor bytes
    //     "20E4() FE FF 00 00"                         bytes, as the record {-2, 0}
    //     "20E4() -2 0"                                the same, read as "2*i16"_record
    //     "PMC 4D(1) O12"                              a command to the PMC

    // A call's result, and all that was posted since the last look.
    void expect(i16 result, std::string_view requests, i16 wanted = RC_OK, Row row = Row::current())
    {
        expect(result, requests, {}, wanted, row);
    }
    // Bytes are read as records.
    void expect(i16 result, std::string_view requests, const RecordLayout& data, i16 wanted = RC_OK,
                Row row = Row::current());

    // All that was posted since the last look, with "; " between the requests.
    std::string posted(const RecordLayout& data = {});

    // ---- Time --------------------------------------------------------------------------------------------

    // Runs once, when a call waits the next time; the controller looks at its queues only afterwards.
    void at_next_sleep(std::function<void()> action)
    {
        const std::lock_guard lock(mutex_);
        action_ = std::move(action);
    }

private:
    static u32 ticks() { return static_cast<u32>(now_ / 1000); }
    static void sleep(u64 microseconds)
    {
        now_ += microseconds;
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
    static inline std::atomic<u64> now_; // microseconds

    u16 node_;
    std::vector<u16> handles_;
    std::mutex mutex_;
    std::function<void()> action_;
};

} // namespace kalep::test
