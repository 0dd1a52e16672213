// The standard controller as a program, for as long as somebody needs it.
#include <atomic>
#include <charconv>
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <exception>
#include <optional>
#include <span>
#include <string_view>
#include <thread>
#include <utility>

#include "simulator/controller.h"

namespace
{

using namespace kalep;

std::atomic<bool> ended;
static_assert(std::atomic<bool>::is_always_lock_free); // as a signal handler sets it

std::optional<u16> node_named(std::string_view text)
{
    u16 node = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), node);
    const bool whole = error == std::errc() && end == text.data() + text.size();
    return whole && node < MAX_NODES ? std::optional(node) : std::nullopt;
}

struct Arguments {
    std::optional<u16> node = 0; // nothing: they are wrong
    bool ends_with_input = false;

    explicit Arguments(std::span<char*> words)
    {
        for (std::size_t i = 0; i < words.size() && node; ++i)
            if (const std::string_view word = words[i]; word == "--ends-with-input")
                ends_with_input = true;
            else
                node = word == "--node" && ++i < words.size() ? node_named(words[i]) : std::nullopt;
    }
};

void end_with_signals()
{
    const auto end = [](int) { ended = true; };
    std::signal(SIGINT, end);
    std::signal(SIGTERM, end);
}

void end_with_input()
{
    while (std::fgetc(stdin) != EOF) {
    }
    if (std::feof(stdin)) ended = true;
}

std::chrono::sys_seconds local_time()
{
    const std::time_t now = std::time(nullptr);
    const std::tm& local = *std::localtime(&now);
    const auto date = std::chrono::year{local.tm_year + 1900} / (local.tm_mon + 1) / local.tm_mday;
    return std::chrono::sys_days{date} + std::chrono::hours{local.tm_hour} +
           std::chrono::minutes{local.tm_min} + std::chrono::seconds{local.tm_sec};
}

void run(simulator::Controller& controller)
{
    constexpr u32 SECOND = 1000;
    u32 second_began = platform::ticks();
    u32 last_work = second_began, moved = second_began;
    while (!ended) {
        controller.serve();
        const u32 now = platform::ticks();
        if (controller.works() || !controller.posted.empty() || !controller.pmc().posted.empty())
            last_work = now;
        controller.posted.clear();
        controller.pmc().posted.clear();
        if (now != moved) {
            controller.move_axes(now - std::exchange(moved, now));
            controller.pmc().exchange_signals();
        }
        if (now - second_began >= SECOND) {
            second_began += SECOND;
            controller.set_clock(controller.clock() + std::chrono::seconds{1});
        }
        // Who has asked once mostly asks again.
        if (now - last_work < SECOND)
            platform::nap();
        else
            platform::sleep(1);
    }
}

} // namespace

int main(int count, char** arguments)
{
    const auto [node, ends_with_input] = Arguments({arguments + 1, arguments + count});
    if (!node) {
        std::fputs("Usage: simulator [--node N] [--ends-with-input]    (N: 0 to 127)\n", stderr);
        return 2;
    }
    try {
        simulator::Controller controller({.node = *node});
        controller.set_clock(local_time());
        // So that there is something to see.
        controller.store_programs();
        controller.run_program(0, true);
        controller.set_tool_groups(0, {{1, 3600, {101, 102}}, {2, 1800, {201}}});
        controller.raise_alarm(1, {.kind = 4,
                                   .number = 12,
                                   .text = "AT ITS LIMIT",
                                   .axis = 1,
                                   .guidance = "Move the axis back by hand, then press RESET."});
        controller.show_message(1, 0, 2001, "PLEASE REFILL THE COOLANT");
        end_with_signals();
        if (ends_with_input) std::thread(end_with_input).detach();
        std::printf("Controller ready on node %u. Press Ctrl-C to end it.\n", *node);
        std::fflush(stdout);
        run(controller);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "simulator: %s\n", error.what());
        return 1;
    }
    std::_Exit(0); // the thread that waits for input never ends by itself
}
