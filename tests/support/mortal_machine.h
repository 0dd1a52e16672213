// A machine whose simulator can end, and come back.
#pragma once

#include <chrono>
#include <memory>
#include <thread>

#include "support/machine.h"
#include "support/part.h"
#include "support/system.h"

namespace kalep::test
{

class MortalMachine : public Machine
{
public:
    explicit MortalMachine(const simulator::Setup& setup = {}) : Machine(setup) { revive(); }

    void kill() { simulator_->kill(); }
    void revive()
    {
        controller.clear_queues();
        simulator_ = std::make_unique<Child>(own_program(), std::vector<std::string>{"idle", ""});
        controller.set_process(simulator_->id());
    }

private:
    // What the library takes for the simulator's process.
    static inline const Part idle_{"idle", [](const std::string&) {
                                       for (;;) std::this_thread::sleep_for(std::chrono::seconds(1));
                                       return 0;
                                   }};

    std::unique_ptr<Child> simulator_;
};

} // namespace kalep::test
