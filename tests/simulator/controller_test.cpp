#include <cstdio>
#include <string>

#include "core/handle/path.h"
#include "core/link/sessions.h"
#include "core/pmc/mailbox.h"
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

    machine.controller.answer_unknown({.delay = 50});
    const u32 then = platform::ticks();
    EXPECT_EQ(ask(record, {.command = 0x0001}), RC_OK);
    EXPECT_GE(platform::ticks() - then, 50u);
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

TEST(SimulatorRequests, AreRefusedByTheirResult)
{
    Machine machine;
    HandleRecord& record = machine.record();
    const struct {
        u16 command;
        i16 result;
    } cases[] = {{0x0056, RC_ATTRIBUTE}, {0x2032, RC_DATA}, {0x1020, RC_NUMBER},
                 {0x3072, RC_ATTRIBUTE}, {0x104C, 15},      {0x104C, 16}};
    for (const auto& [command, result] : cases) {
        machine.controller.set<u32>(1, 28, result == 16 ? 0x10 : 0x01); // an emergency stop, or an alarm
        machine.controller.answer(command, refused(result, 1));
        EXPECT_EQ(ask(record, {.command = command}), result) << command;
        EXPECT_EQ(stream_session_start(record, {.command = command}), result) << command;
    }
    machine.controller.answer(0x0056, refused(1234));
    testing::internal::CaptureStderr();
    EXPECT_EQ(ask(record, {.command = 0x0056}), RC_UNKNOWN);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "command 0056 has no status for the result 1234\n");

    machine.controller.pmc().answer(0x4D, refused(RC_PMC_CODE_18));
    EXPECT_EQ(pmc_ask(record, {.code = 0x4D}), RC_PMC_CODE_18);
}

// What tests compare.
TEST(SimulatorRequests, AreLinesOfText)
{
    Machine machine;
    HandleRecord& record = machine.record();
    const i32 words[] = {12, -3};
    const f64 values[] = {12.5, 0.001};
    const u8 bytes[] = {0xFE, 0xFF, 'A', 'B', 0, 7};
    const struct {
        Question question;
        const char* line;
        RecordLayout data = {};
    } cases[] = {
        {{.command = 0x0056}, "0056()"},
        {{.command = 0x1039, .arg2 = -1, .flags = 0x80}, "1039(0, -1, flags 80)"},
        {{.command = 0x2091, .arg1 = 3, .data = "O12"}, "2091(3) O12 00"},
        {{.command = 0x2091, .queue = 4, .data = "O12", .type = DATA_BYTES_4},
         "2091(queue 4, type 4) O12 00"},
        {{.command = 0x3072, .type = DATA_WORDS, .length = 6}, "3072() 0*6"},
        {{.command = 0x2039, .data = std::span(words), .type = DATA_PAIRS}, "2039(type 5) 12 -3"},
        {{.command = 0x2039, .data = std::span(values)}, "2039(type 2) 12.5 0.001"},
        {{.command = 0x20E4, .data = bytes}, "20E4() FE FF 41 42 00 07"},
        {{.command = 0x20E4, .data = bytes}, "20E4() -2 65 66 7", "i16 2*u8 x8 u8"_record},
    };
    for (const auto& c : cases) {
        ask(record, c.question);
        EXPECT_EQ(machine.posted(c.data), c.line);
    }
    const PathVisit visit(record, 1);
    ask(record, {.command = 0x0056});
    pmc_ask(record, {.code = 0x4D, .params = {1}, .data = "R5"});
    EXPECT_EQ(machine.posted(), "0056(path 2); PMC 4D(1) R5 00");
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

constexpr char READY[] = "Controller ready on node 5. Press Ctrl-C to end it.\n";

TEST(SimulatorProgram, ServesUntilItsInputCloses)
{
    testing::internal::CaptureStdout();
    FILE* const program = popen("\"" SIMULATOR_PROGRAM "\" --ends-with-input --node 5", "w");
    ASSERT_NE(program, nullptr);
    u16 handle = 0;
    EXPECT_TRUE(test::comes_true([&] { return cnc_allclibhndl2(5, &handle) == RC_OK; }));
    u16 path = 0;
    u16 path_count = 0;
    EXPECT_EQ(cnc_getpath(handle, &path, &path_count), RC_OK);
    EXPECT_EQ(path_count, 2);
    EXPECT_EQ(pclose(program), 0);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), READY);
    EXPECT_EQ(cnc_getpath(handle, &path, &path_count), RC_SIMULATOR_GONE);
    EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
}

// Scripts start it with &, which gives it an empty one.
TEST(SimulatorProgram, NeedsNoInput)
{
    testing::internal::CaptureStdout();
    test::Child program(SIMULATOR_PROGRAM, {"--node", "5"});
    u16 handle = 0;
    EXPECT_TRUE(test::comes_true([&] { return cnc_allclibhndl2(5, &handle) == RC_OK; }));
    platform::sleep(100);
    u16 path, paths;
    EXPECT_EQ(cnc_getpath(handle, &path, &paths), RC_OK);
    program.kill();
    EXPECT_EQ(testing::internal::GetCapturedStdout(), READY);
    EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
}

TEST(SimulatorProgram, RefusesWrongArguments)
{
    const std::vector<std::string> wrong[] = {
        {"--node"}, {"--node", "128"}, {"--node", "1x"}, {"--help"}, {"5"}};
    for (const auto& arguments : wrong) {
        testing::internal::CaptureStderr();
        EXPECT_EQ(test::Child(SIMULATOR_PROGRAM, arguments).wait(), 2) << arguments.back();
        EXPECT_TRUE(testing::internal::GetCapturedStderr().starts_with("Usage: ")) << arguments.back();
    }
}

} // namespace

} // namespace kalep::simulator
