#include <cstdio>
#include <string>

#include "core/link/ask.h"
#include "support/machine.h"
#include "support/system.h"

namespace kalep::simulator
{

namespace
{

using test::Machine;

// ---- Parameters --------------------------------------------------------------------------------------

// A value where the three tables of the parameters lead to.
template <typename T>
T stored(const Controller& controller, u16 number, u32 element)
{
    const u32 row = controller.get<u16>(45, 2 * number);
    const u32 offset = controller.get<u32>(46, 8 * row) - controller.get<u32>(47, 8);
    EXPECT_LT(offset + element * sizeof(T), controller.get<u32>(47, 12)) << "outside of its bank";
    return controller.read<T>(controller.get<u32>(47, 44) + offset + element * sizeof(T));
}

TEST(SimulatorParameters, HoldOneValueForEachElement)
{
    Controller controller;
    controller.set_parameters({
        {39999, TWO_WORD, {-70000}},
        {20, BYTE | SETTING, {255}},
        {1320, REAL | PER_AXIS, {1.5, -2.5}},
        {3000, WORD | PER_PATH, {-1, 7}},
    });
    EXPECT_EQ(stored<u8>(controller, 20, 0), 255);
    EXPECT_EQ(stored<f64>(controller, 1320, 0), 1.5);
    EXPECT_EQ(stored<f64>(controller, 1320, 4), -2.5) << "the last value holds for the remaining axes";
    EXPECT_EQ(stored<i16>(controller, 3000, 0), -1);
    EXPECT_EQ(stored<i16>(controller, 3000, 1), 7);
    EXPECT_EQ(stored<i32>(controller, 39999, 0), -70000);
    EXPECT_EQ(controller.get<u16>(45, 2 * 21), 0xFFFF) << "an unlisted number";

    const u32 statistics[] = {5, 20, 39999, 1, 20, 20}; // 9968 is always there
    for (u32 i = 0; i < std::size(statistics); ++i)
        EXPECT_EQ(controller.get<u32>(52, 4 * i), statistics[i]) << i;
}

// ---- Requests ----------------------------------------------------------------------------------------

TEST(SimulatorRequests, AreAnsweredWhenTheyAreDue)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.answer(0x0012, {.delay = 50});
    const u32 before = platform::ticks();
    EXPECT_EQ(ask(record, {.command = 0x0012}), RC_OK);
    EXPECT_GE(platform::ticks() - before, 50u);
    EXPECT_LT(platform::ticks() - before, 60u);
}

TEST(SimulatorRequests, AreGivenUpWhenCancelled)
{
    Machine machine;
    HandleRecord& record = machine.record();
    record.options[LIBOPT_REQUEST_TIMING] = 1;
    record.options[LIBOPT_REQUEST_TIMEOUT] = 2;
    machine.controller.answer(0x0012, {.silent = true});
    EXPECT_EQ(ask(record, {.command = 0x0012}), RC_TIMEOUT);

    machine.controller.answer(0x0012, {});
    EXPECT_EQ(ask(record, {.command = 0x0012}), RC_OK) << "the queue is free again";
    EXPECT_EQ(machine.controller.count(0x0012), 2);
}

// ---- The memory --------------------------------------------------------------------------------------

TEST(SimulatorMemory, OneControllerANode)
{
    Controller controller;
    EXPECT_THROW(Controller(), std::runtime_error);
    EXPECT_NO_THROW(Controller({.node = 1}));
}

TEST(SimulatorMemory, IsClearedWhenAClientKeptIt)
{
    auto first = std::make_unique<Controller>();
    first->set<u32>(300, 0, 1);
    const CncAddress elsewhere = cnc_address(16, 0x100);
    first->write<u32>(elsewhere, 1);
    const platform::SharedMemory kept[] = {
        platform::SharedMemory::open(format_object_name("SIM_VERO_ABUF_RAM", 0)),
        platform::SharedMemory::open(format_object_name("SIM_VERO_TOFS_RAM", 0)),
    };
    first.reset();

    const Controller second;
    EXPECT_EQ(second.get<u32>(300, 0), 0u);
    EXPECT_EQ(second.read<u32>(elsewhere), 0u);
}

// ---- The program -------------------------------------------------------------------------------------

TEST(SimulatorProgram, ServesUntilItsInputCloses)
{
    FILE* const program = popen(SIMULATOR_PROGRAM " --node 5", "w");
    ASSERT_NE(program, nullptr);
    u16 handle = 0;
    EXPECT_TRUE(test::comes_true([&] { return cnc_allclibhndl2(5, &handle) == RC_OK; }));
    u16 path = 0;
    u16 path_count = 0;
    EXPECT_EQ(cnc_getpath(handle, &path, &path_count), RC_OK);
    EXPECT_EQ(path_count, 2);
    EXPECT_EQ(pclose(program), 0);
    EXPECT_EQ(cnc_getpath(handle, &path, &path_count), RC_SIMULATOR_GONE);
    EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
}

TEST(SimulatorProgram, RefusesWrongArguments)
{
    const std::vector<std::string> wrong[] = {
        {"--node"}, {"--node", "128"}, {"--node", "1x"}, {"--help"}, {"5"}};
    for (const auto& arguments : wrong)
        EXPECT_EQ(test::Child(SIMULATOR_PROGRAM, arguments).wait(), 2) << arguments.back();
}

} // namespace

} // namespace kalep::simulator
