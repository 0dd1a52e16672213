// What tests need from the operating system beyond platform.h.
#pragma once

#include <chrono>
#include <functional>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "core/types.h"
#include "platform/platform.h"

namespace kalep::test
{

// Gives this test run, with all its children, named objects and settings of its own. The first call in main:
// it may start the program anew.
void isolate(char** arguments);

std::string own_program(); // path of the running test program

// A top-level window, by which find_process finds this process. Nothing where no windows exist.
void open_window();

// A process that the test started; the destructor kills it when it still runs.
class Child
{
public:
    Child(const std::string& program, const std::vector<std::string>& arguments);
    ~Child();
    Child(const Child&) = delete;
    Child& operator=(const Child&) = delete;

    u32 id() const;
    void kill(); // at once, without any clean-up of its own; waits for its end
    int wait();  // for its end by itself; its exit code, -1 when it was killed or never started

private:
    std::intptr_t handle_ = -1;
    u32 id_ = 0;
};

// Runs `body`, and `other` after each of its machine instructions: all that another processor can do
// meanwhile.
void between_instructions(const std::function<void()>& other, const std::function<void()>& body);

// Polls on the real clock until another process has done its part. False after five minutes: an emulated and
// busy machine may need one to start a program.
template <typename Condition>
bool comes_true(Condition condition)
{
    using std::chrono::steady_clock;
    const auto end = steady_clock::now() + std::chrono::minutes(5);
    while (!condition()) {
        if (steady_clock::now() > end) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return true;
}

void write_setting(platform::Settings where, std::string_view name, u32 value);
void write_text_setting(platform::Settings where, std::string_view name, std::string_view text); // no number
void remove_setting(platform::Settings where, std::string_view name);

} // namespace kalep::test
