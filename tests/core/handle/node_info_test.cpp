#include <gtest/gtest.h>

#include <thread>

#include <kalep/handles.h>

#include "core/handle/node_info.h"
#include "core/node_work_area.h"
#include "support/machine.h"
#include "support/part.h"
#include "support/service.h"
#include "support/system.h"

using namespace kalep;

namespace
{

// A process that connects the node and tells what it found out; with "stay" it keeps the map alive.
const test::Part connect("connect", [](const std::string& stay) {
    u16 handle;
    const u32 begun = platform::ticks();
    if (cnc_allclibhndl2(0, &handle) != RC_OK)
        return static_cast<int>(100 + (platform::ticks() - begun) / 1000); // and the seconds
    while (stay == "stay") std::this_thread::sleep_for(std::chrono::milliseconds(10));
    return static_cast<int>(get_handle_record(handle)->node_work_area->paths[1].answers.item_table_size);
});

struct Setting {
    Setting() { test::write_setting(platform::Settings::user, "CREATE_PFI_MEMORYMAP", 1); }
    ~Setting() { test::remove_setting(platform::Settings::user, "CREATE_PFI_MEMORYMAP"); }
};

} // namespace

TEST(NodeInfoMap, SparesOtherProcessesTheQuestions)
{
    const Setting on;
    test::Service service;
    service.controller.answer(0x1133, simulator::answer_of<u32>({64}));
    test::Child first(test::own_program(), {"connect", "stay"});
    ASSERT_TRUE(test::comes_true([&] { return service.controller.count(0x1133) == 2; }));

    const int asked = service.controller.count(0x1133);
    test::Child second(test::own_program(), {"connect", "leave"});
    EXPECT_EQ(second.wait(), 64);
    EXPECT_EQ(service.controller.count(0x1133), asked);
    EXPECT_EQ(service.controller.count(0x1128), 2); // the parameter lock may have changed

    // With its last user the map is gone, and the next connect asks again.
    first.kill();
    test::Child third(test::own_program(), {"connect", "leave"});
    EXPECT_EQ(third.wait(), 64);
    EXPECT_EQ(service.controller.count(0x1133), asked + 2);
}

// Whoever fills the map may be waiting for a channel, and the holder of the channel for this connect.
TEST(NodeInfoMap, IsWaitedForOnlyForSeconds)
{
    const auto version = platform::own_version();
    ASSERT_TRUE(version);
    const auto mutex = platform::NamedMutex::create(
        "ZavorAllclibhndlMutex_" + std::to_string(version->major) + '.' + std::to_string(version->minor) +
        '.' + std::to_string(version->build) + '.' + std::to_string(version->revision) + "_0");
    ASSERT_EQ(mutex.lock(0), platform::Lock::obtained);
    const Setting on;
    test::Service service;
    test::Child program(test::own_program(), {"connect", "leave"});
    EXPECT_EQ(program.wait(), 0);
    mutex.release();
}

// Nobody answers the connect of another program, which keeps the queues, too.
TEST(NodeInfoMap, IsWaitedForOnceInAllTurnsOfAConnect)
{
    const Setting on;
    test::Service service;
    service.controller.answer(0x1133, {.silent = true});
    test::Child first(test::own_program(), {"connect", "stay"});
    ASSERT_TRUE(test::comes_true([&] { return service.controller.count(0x1133) > 0; }));
    test::Child second(test::own_program(), {"connect", "leave"});
    const int failed_after = second.wait() - 100;
    EXPECT_GE(failed_after, 3);
    EXPECT_LE(failed_after, 10);
}

// A process that has not called since still holds the map.
TEST(NodeInfoMap, IsWorthNothingAtTheNextSimulator)
{
    const Setting on;
    test::Service service;
    service.controller.answer(0x1133, simulator::answer_of<u32>({64}));
    test::Child first(test::own_program(), {"connect", "stay"});
    ASSERT_TRUE(test::comes_true([&] { return service.controller.count(0x1133) == 2; }));

    service.controller.set_process(first.id()); // any other process that lives
    service.controller.answer(0x1133, simulator::answer_of<u32>({32}));
    test::Child second(test::own_program(), {"connect", "leave"});
    EXPECT_EQ(second.wait(), 32);
}
