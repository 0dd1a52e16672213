#include <gtest/gtest.h>

#include <filesystem>

#include "platform/platform.h"
#include "support/part.h"
#include "support/system.h"

namespace kalep::test
{

namespace
{

const Part visible("show", [](const std::string&) {
    open_window();
    platform::sleep(300'000);
    return 0;
});

} // namespace

TEST(Clock, CanBeReplaced)
{
    static u32 now;
    now = 0xFFFFFFF0;
    constexpr platform::Clock clock = {
        [] { return now; }, [](u64 microseconds) { now += static_cast<u32>(microseconds / 1000); }};
    platform::replace_clock(&clock);
    platform::sleep(0x20);
    EXPECT_EQ(platform::ticks(), 0x10u);
    platform::replace_clock(nullptr);

    const u32 started = platform::ticks();
    platform::sleep(50);
    const u32 slept = platform::ticks() - started;
    EXPECT_GE(slept, 30u); // a system's ticks may be as coarse as 16 ms
    EXPECT_LT(slept, 5000u);
}

TEST(Process, LivesUntilItEnds)
{
    EXPECT_FALSE(platform::Process().lives());
    EXPECT_FALSE(platform::Process(0).lives());
    EXPECT_TRUE(platform::Process(platform::process_id()).lives());

    Child child(own_program(), {"show", ""});
    const platform::Process process(child.id());
    EXPECT_TRUE(process.lives());
    child.kill();
    EXPECT_FALSE(process.lives());
    EXPECT_FALSE(platform::Process(child.id()).lives()) << "its exit code was not collected yet";
    child.wait();
    EXPECT_FALSE(process.lives());
    EXPECT_FALSE(platform::Process(child.id()).lives());
}

TEST(Process, IsToldFromALaterOneOfTheSameNumber)
{
    const u64 start = platform::process_start();
    EXPECT_TRUE(platform::may_live(platform::process_id(), start));
    EXPECT_FALSE(platform::may_live(platform::process_id(), start - 1));
    platform::sleep(50);
    const Child later(own_program(), {"show", ""});
    EXPECT_FALSE(platform::may_live(later.id(), start));
    EXPECT_EQ(platform::process_start(), start);
}

TEST(Process, IsFoundByTheNameOfItsProgram)
{
    const std::string unique = std::to_string(platform::process_id()) + ".exe"; // other test runs may be near
    const std::filesystem::path program =
        std::filesystem::path(own_program()).parent_path() / ("host" + unique);
    std::filesystem::remove(program); // of an earlier run
    std::filesystem::copy_file(own_program(), program);
    const std::string part = "T" + unique.substr(0, unique.size() - 3) + "EXE";
    const std::string_view names[] = {"NOSUCH.EXE", part};
    {
        const Child child(program.string(), {"show", ""});
        EXPECT_TRUE(comes_true([&] { return platform::find_process(names) == child.id(); }));
        EXPECT_EQ(platform::find_process(std::span(names).first(1)), 0u);
    }
    EXPECT_EQ(platform::find_process(names), 0u);
    std::filesystem::remove(program);
}

} // namespace kalep::test
