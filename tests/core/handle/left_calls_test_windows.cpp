// Calls that a program leaves: it catches the access violation of a wrong pointer, and goes on.
#include <windows.h>

#include <gtest/gtest.h>

#include <csetjmp>
#include <functional>
#include <thread>

#include <kalep/kalep.h>

#include "cnc/programs/card.h"
#include "cnc/programs/transfer/moves.h"
#include "core/handle/nodes.h"
#include "remote/client.h"
#include "support/channels.h"
#include "support/machine.h"
#include "support/mortal_machine.h"

namespace kalep::test
{

namespace
{

std::jmp_buf way_out;
std::string taken_meanwhile; // while the program learns of the violation, and may tell its user

// Through it go all commands to the PMC.
std::string taken_mailbox()
{
    bool is_taken = false;
    std::thread([&] {
        const auto mutex = platform::NamedMutex::create("ZavorPmcLibWindowMutex_0_0");
        is_taken = mutex.lock(0) == platform::Lock::timed_out;
        if (!is_taken) mutex.release();
    }).join();
    return is_taken ? "the PMC's mailbox" : "";
}

LONG CALLBACK leave(EXCEPTION_POINTERS* exception)
{
    if (exception->ExceptionRecord->ExceptionCode != EXCEPTION_ACCESS_VIOLATION)
        return EXCEPTION_CONTINUE_SEARCH;
    taken_meanwhile = taken_channels() + taken_mailbox();
    std::longjmp(way_out, 1);
}

template <typename Call>
bool is_left(Call call)
{
    void* const handler = AddVectoredExceptionHandler(1, leave);
    const bool left = setjmp(way_out) != 0;
    if (!left) call();
    RemoveVectoredExceptionHandler(handler);
    return left;
}

struct AnyPointer {
    template <typename T>
    operator T*() const
    {
        return reinterpret_cast<T*>(0x1234);
    }
} constexpr NUMBER; // in place of a pointer

i16 write_in_another_thread()
{
    i16 result;
    std::thread([&] {
        u16 handle;
        result = cnc_allclibhndl2(0, &handle);
        constexpr u32 TIME[2] = {};
        if (result == RC_OK) result = cnc_wrtimer(handle, 0, TIME);
    }).join();
    return result;
}

} // namespace

TEST(LeftCalls, KeepNothingFromOthers)
{
    MortalMachine machine;
    machine.controller.answer(0x0057, {});
    machine.controller.pmc().answer(0xA5, simulator::answer_of<u32>({7}));
    const u16 handle = machine.handle();
    Client client, other_client;
    ASSERT_GT(client.open(), 0);
    const Bytes packet = packet_of({{.command = 288}});
    const i32 open = node_open_count(0);
    EXPECT_TRUE(is_left([&] { cnc_allclibhndl2(0, NUMBER); }));
    EXPECT_EQ(node_open_count(0), open);
    const std::function<void()> calls[] = {
        [&] { cnc_wrtimer(handle, 0, NUMBER); },
        [&] { pmc_get_instruction_set_version(handle, NUMBER); },
        [&] { pmc_request_permission(handle, PMC_SYMBOLS, 5, NUMBER); },
        [&] { eth_init(other_client.area(), NUMBER, 0, nullptr, nullptr, nullptr); },
        [&] { eth_remotecontrol(client.area(), packet.data(), NUMBER, 0, nullptr, nullptr, nullptr); },
    };
    for (const auto& call : calls) {
        EXPECT_TRUE(is_left(call));
        EXPECT_EQ(taken_meanwhile, "");
        EXPECT_EQ(write_in_another_thread(), RC_OK);
    }
    EXPECT_TRUE(machine.controller.pmc().permissions.empty());
    // Nor the memory of the simulator's successor, which is mapped when no call runs.
    machine.kill();
    machine.revive();
    EXPECT_EQ(write_in_another_thread(), RC_OK);
}

TEST(LeftCalls, EndOnlyWhatTheyHaveBegun)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.set_parameters(
        {{9800, simulator::BYTE, {4}}, {1023, simulator::BYTE | simulator::PER_AXIS, {1}}}); // it samples
    constexpr SdChannel sampled{1, 1, {}, 1000, SD_CHANNEL_USED, 5};
    ASSERT_EQ(cnc_sdsetchnl(handle, 1, &sampled), RC_OK);
    simulator::Dnc& dnc = machine.controller.dnc();
    dnc.wait_for("O12");
    char program[64];
    u32 count = 4;
    ASSERT_EQ(cnc_dncstart2(handle, program), RC_OK);
    ASSERT_EQ(cnc_dwnstart3(handle, 0), RC_OK);
    const std::string taken = taken_channels();
    EXPECT_TRUE(is_left([&] { cnc_statinfo(handle, NUMBER); }));
    EXPECT_TRUE(is_left([&] { cnc_rdtimer(handle, 0, NUMBER); }));
    EXPECT_TRUE(is_left([&] { cnc_sdstartsmpl(handle, 1, 0, NUMBER); }));
    EXPECT_NE(taken_meanwhile, taken);
    EXPECT_EQ(taken_channels(), taken);
    EXPECT_EQ(cnc_dnc2(handle, &count, "G0Z1"), RC_OK);
    EXPECT_EQ(download(machine, "%\nO7\n%", 100), RC_OK);
    EXPECT_EQ(machine.controller.programs, (std::map<u32, std::string>{{7, "O7\n"}}));
}

TEST(LeftCalls, LoseNothingThatHasCome)
{
    CardMachine machine;
    const u16 handle = machine.handle();
    std::string text;
    ASSERT_EQ(cnc_upstart4(handle, 0, CARD_FOLDER.c_str()), RC_OK);
    for (i16 result = RC_OK; result == RC_OK;) {
        char buffer[40];
        u32 count = sizeof buffer;
        is_left([&] { cnc_upload4(handle, &count, NUMBER); });
        result = cnc_upload4(handle, &count, buffer);
        if (result == RC_OK) text.append(buffer, count);
    }
    EXPECT_EQ(text, "%\nO0001(ONE) \nG0 \nX12\n \nM30\nO0012\nM99\n%");
    EXPECT_EQ(cnc_upend4(handle), RC_OK);

    for (const u16 command : {0x21AA, 0x305C, 0x3078, 0x3066}) machine.controller.answer(command, {});
    i16 status;
    u32 value;
    const struct {
        std::function<i16()> start, end_wrongly, end;
    } jobs[] = {
        {[&] { return cnc_start_async_pdf_read(handle, "A", "B"); },
         [&] { return cnc_end_async_pdf_read(handle, NUMBER); },
         [&] { return cnc_end_async_pdf_read(handle, &status); }},
        {[&] { return cnc_saveprog_start(handle); }, [&] { return cnc_saveprog_end(handle, NUMBER); },
         [&] { return cnc_saveprog_end(handle, &status); }},
        {[&] { return cnc_punch_data_start(handle, 1, 2, 3, "A"); },
         [&] { return cnc_punch_data_end(handle, &value, NUMBER, &status); },
         [&] { return cnc_punch_data_end(handle, &value, &value, &status); }},
    };
    for (const auto& [start, end_wrongly, end] : jobs) {
        ASSERT_EQ(start(), RC_OK);
        machine.controller.serve();
        EXPECT_TRUE(is_left(end_wrongly));
        status = 77;
        EXPECT_EQ(end(), RC_OK);
        EXPECT_EQ(status, RC_OK);
    }
}

TEST(LeftCalls, ChangeNoOptions)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.set_parameters({{9909, simulator::BIT, {8}}, {9925, simulator::BIT, {8}}});
    LibraryOptions& options = machine.record().options;
    options[LIBOPT_PARAM_COMMON] = 1;
    CutCondSelectRecord conditions;
    EXPECT_TRUE(is_left([&] { cnc_rdcdslctprmm(handle, 1, NUMBER, &conditions); })); // works without it
    EXPECT_EQ(options[LIBOPT_PARAM_COMMON], 1);
    AlarmMessageWideRecord2 alarm;
    EXPECT_TRUE(is_left([&] { cnc_rdalmmsg2_w(handle, -1, NUMBER, &alarm); })); // works with it
    EXPECT_EQ(options[LIBOPT_WIDE_TEXT], 0);
}

} // namespace kalep::test
