#include "core/pmc/mailbox.h"

#include <array>
#include <future>

#include <kalep/pmc.h>

#include "core/pmc/settle.h"
#include "support/machine.h"
#include "support/part.h"
#include "support/system.h"

namespace kalep::test
{
namespace
{

constexpr u16 CODE = 0x4D;
constexpr u32 DATA_BYTES_HERE = 1024; // of the stand-in's mailbox

simulator::Answer answer_of_length(u32 length)
{
    return simulator::answer_of(std::vector<u8>(length, 7));
}

struct PmcMailboxes : testing::Test {
    Machine machine;
    HandleRecord& record = machine.record();
    simulator::Pmc& pmc = machine.controller.pmc();

    PmcMailbox& mailbox()
    {
        return *reinterpret_cast<PmcMailbox*>(pmc.memory(pmc.mailbox, sizeof(PmcMailbox)));
    }
    void wait_one_second() // at most, from now on
    {
        record.options[LIBOPT_REQUEST_TIMING] = 1;
        record.options[LIBOPT_REQUEST_TIMEOUT] = 1;
    }
};

TEST_F(PmcMailboxes, CarryParametersAndInput)
{
    pmc.answer(CODE, {});
    const auto sent = [&](const PmcCommand& command) {
        EXPECT_EQ(pmc_ask(record, command), RC_OK);
        EXPECT_EQ(pmc.posted.back().command.code, command.code);
        return pmc.posted.back();
    };
    const auto none = sent({.code = CODE, .params = {u16{3}, -1, 0x80000000, true}});
    EXPECT_EQ(std::to_array(none.command.params), (std::array<u32, 4>{3, 0xFFFFFFFF, 0x80000000, 1}));
    EXPECT_TRUE(none.input.empty());

    const auto input = [&](const Input& input) {
        const auto bytes = sent({.code = CODE, .data = input}).input;
        return std::string(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    };
    char name[10] = "LADDER";
    const struct {
        char letters[3];
    } three{{'a', 'b', 'c'}};
    EXPECT_EQ(input(name), std::string("LADDER\0", 7)) << "a text ends with its terminator";
    EXPECT_EQ(input(""), std::string("\0", 1));
    const struct {
        char field[2], next[6];
    } full{{'A', 'B'}, "next"};
    EXPECT_EQ(input(full.field), "AB") << "a full field has no terminator";
    EXPECT_EQ(input(three), "abc");
    EXPECT_EQ(input(std::span(name).first(2)), "LA");
}

TEST_F(PmcMailboxes, AnswerAsMuchAsWasAskedFor)
{
    const struct {
        u32 length;
        i16 exactly, up_to;
    } cases[] = {{0, RC_SYSTEM, RC_OK}, {3, RC_SYSTEM, RC_OK}, {4, RC_OK, RC_OK}, {5, RC_LENGTH, RC_LENGTH}};
    for (const auto& [length, exactly, up_to] : cases) {
        pmc.answer(CODE, answer_of_length(length));
        std::array<u8, 4> values{};
        EXPECT_EQ(pmc_ask(record, {.code = CODE}, values), exactly) << length;
        EXPECT_EQ(std::ranges::count(values, 7), exactly == RC_OK ? 4 : 0) << "nothing of a short answer";

        values = {};
        const PmcReply reply = pmc_ask_up_to(record, {.code = CODE}, std::span(values));
        EXPECT_EQ(reply, up_to) << length;
        EXPECT_EQ(reply.length, up_to == RC_OK ? length : 0);
        EXPECT_EQ(std::ranges::count(values, 7), up_to == RC_OK ? length : 0) << "nothing else is written";
    }
    for (const u32 length : {PMC_SCRATCH_SIZE, PMC_SCRATCH_SIZE + 1}) {
        pmc.answer(CODE, answer_of_length(length));
        EXPECT_EQ(pmc_ask(record, {.code = CODE}), length == PMC_SCRATCH_SIZE ? RC_OK : RC_LENGTH);
    }
}

TEST_F(PmcMailboxes, TurnStatusesIntoResults)
{
    const std::pair<u16, i16> cases[] = {{0, 0},   {1, 1},   {21, 1},   {14, 2}, {15, 2},  {22, 2}, {18, -7},
                                         {23, 3},  {24, 4},  {25, 5},   {26, 6}, {27, 7},  {28, 8}, {33, 13},
                                         {38, 18}, {39, 19}, {100, -1}, {2, -6}, {101, -6}};
    for (const auto& [status, result] : cases) {
        pmc.answer(CODE, {.status = status, .data = std::vector<std::byte>(4, std::byte{7})});
        u32 value = 1;
        EXPECT_EQ(pmc_ask(record, {.code = CODE}, value), result) << status;
        EXPECT_EQ(value, status == 0 ? 0x07070707u : 1) << "a refusal carries no answer";
    }
}

TEST_F(PmcMailboxes, TellDetailsUntilTheNextCall)
{
    pmc.answer(CODE, {.status = 25, .detail = 3, .third = 12});
    const auto details = [&] {
        std::array<u16, 2> words;
        EXPECT_EQ(pmc_getdtailerr(machine.handle(), words.data()), RC_OK);
        return words;
    };
    EXPECT_EQ(pmc_ask(record, {.code = CODE}), RC_DATA);
    EXPECT_EQ(details(), (std::array<u16, 2>{3, 12}));
    EXPECT_EQ(details(), (std::array<u16, 2>{3, 12}));
    pmc_enter(record);
    EXPECT_EQ(details(), (std::array<u16, 2>{0, 0}));
}

TEST_F(PmcMailboxes, CountCommandsInAByte)
{
    pmc.answer(CODE, {});
    mailbox().request = mailbox().answer = 254;
    for (const u8 after : {255, 0, 1}) {
        EXPECT_EQ(pmc_ask(record, {.code = CODE}), RC_OK);
        EXPECT_EQ(mailbox().request, after);
    }
}

TEST_F(PmcMailboxes, RefuseWhatTheyCannotTake)
{
    pmc.answer(CODE, {});
    const std::vector<u8> input(DATA_BYTES_HERE + 1);
    EXPECT_EQ(pmc_ask(record, {.code = CODE, .data = std::span(input).first(DATA_BYTES_HERE)}), RC_OK);
    EXPECT_EQ(pmc_ask(record, {.code = CODE, .data = std::span(input)}), RC_SYSTEM);

    ++mailbox().request; // works on a command of somebody else
    EXPECT_EQ(pmc_ask(record, {.code = CODE + 1}), RC_SYSTEM);
    EXPECT_EQ(mailbox().code, CODE);
    ++mailbox().answer;
    EXPECT_EQ(pmc_ask(record, {.code = CODE}), RC_OK);

    std::span<std::byte>& place = record.pmc_node_area->mailbox;
    place = place.first(sizeof(PmcMailbox) - 1);
    EXPECT_EQ(pmc_ask(record, {.code = CODE}), RC_UNKNOWN);
}

TEST_F(PmcMailboxes, DoNotBelieveAnAnswerLongerThanThemselves)
{
    pmc.answer(CODE, {.silent = true});
    machine.at_next_sleep([&] {
        mailbox().status = 0;
        mailbox().answer_length = DATA_BYTES_HERE + 8;
        ++mailbox().answer;
    });
    std::vector<u8> room(DATA_BYTES_HERE + 16, 9);
    EXPECT_EQ(pmc_ask_up_to(record, {.code = CODE}, std::span(room)), RC_SYSTEM);
    EXPECT_EQ(std::ranges::count(room, 9), 16);
}

// ---- Waiting -----------------------------------------------------------------------------------------

bool window_is_free()
{
    return std::async(std::launch::async,
                      [] {
                          const auto mutex = platform::NamedMutex::create("ZavorPmcLibWindowMutex_0_0");
                          const bool free = mutex.lock(0) == platform::Lock::obtained;
                          if (free) mutex.release();
                          return free;
                      })
        .get();
}

TEST_F(PmcMailboxes, ServeOneHandleAtATime)
{
    pmc.on(CODE, [](const auto&) {
        EXPECT_FALSE(window_is_free());
        return simulator::Answer{};
    });
    EXPECT_EQ(pmc_ask(record, {.code = CODE}), RC_OK);
    EXPECT_EQ(pmc.posted.size(), 1u);
    EXPECT_TRUE(window_is_free());
}

TEST_F(PmcMailboxes, AreWaitedForAsLongAsTheHandleWants)
{
    pmc.answer(CODE, {.delay = 60000});
    EXPECT_EQ(pmc_ask(record, {.code = CODE}), RC_OK);

    record.options[LIBOPT_REQUEST_TIMING] = 1;
    record.options[LIBOPT_REQUEST_TIMEOUT] = 5;
    EXPECT_EQ(pmc_ask(record, {.code = CODE}), RC_TIMEOUT);
    EXPECT_TRUE(window_is_free());
}

TEST_F(PmcMailboxes, SettleWhatAFailedCallHasLeftWhenTheyAreFree)
{
    std::vector<i16> ended;
    const auto settle = [&](HandleRecord&, const PmcLate& late) -> PmcReply {
        ended.push_back(late.result);
        return {RC_OK};
    };
    ++mailbox().request; // works on a command of somebody else
    EXPECT_EQ(pmc_ask_settled(record, {.code = CODE}, {settle}), RC_SYSTEM);
    pmc_enter(record);
    EXPECT_TRUE(ended.empty());
    ++mailbox().answer;
    pmc_enter(record);
    EXPECT_EQ(ended, std::vector<i16>{RC_SYSTEM});

    wait_one_second();
    pmc.answer(CODE, {.delay = 1500});
    for (const bool in_time : {true, false}) {
        EXPECT_EQ(pmc_ask_settled(record, {.code = CODE}, {settle}), RC_TIMEOUT);
        platform::sleep(1000);
        if (!in_time) mailbox().answer = ++mailbox().request; // another process has used it meanwhile
        pmc_enter(record);
        EXPECT_EQ(ended.back(), in_time ? RC_OK : RC_TIMEOUT);
    }
    pmc.answer(CODE, simulator::refused(RC_PROTECTED)); // at once
    EXPECT_EQ(pmc_ask_settled(record, {.code = CODE}, {settle}), RC_PROTECTED);
    EXPECT_EQ(ended.back(), RC_PROTECTED);
}

TEST_F(PmcMailboxes, SettleWhatWasLeftWhileOthersHadThem)
{
    i16 ended = 0;
    const auto settle = [&](HandleRecord&, const PmcLate& late) -> PmcReply {
        ended = late.result;
        return {RC_OK};
    };
    wait_one_second();
    std::thread([&] {
        const auto mutex = platform::NamedMutex::create("ZavorPmcLibWindowMutex_0_0");
        mutex.lock(0);
        std::thread([&] { EXPECT_EQ(pmc_ask_settled(record, {.code = CODE}, {settle}), RC_BUSY); }).join();
        mutex.release();
    }).join();
    EXPECT_EQ(ended, 0);
    pmc_enter(record);
    EXPECT_EQ(ended, RC_BUSY);
}

// What is taken back goes first: the next command could be refused for it, or count on it.
TEST_F(PmcMailboxes, SendNothingBeforeTheyHaveSettledWhatIsLeft)
{
    constexpr u16 TAKE_BACK = 0x3D;
    pmc.answer(CODE, {.delay = 1500});
    pmc.answer(TAKE_BACK, {});
    wait_one_second();
    const auto settle = [](HandleRecord& record, const PmcLate&) {
        const PmcReply reply = pmc_ask(record, {.code = TAKE_BACK});
        EXPECT_EQ(reply, RC_OK);
        return reply;
    };
    EXPECT_EQ(pmc_ask_settled(record, {.code = CODE, .params = {1}}, {settle}), RC_TIMEOUT);
    EXPECT_EQ(pmc_ask_settled(record, {.code = CODE, .params = {2}}, {settle}), RC_SYSTEM);
    EXPECT_EQ(pmc_ask_settled(record, {.code = CODE, .params = {3}}, {.run = settle, .only_if_sent = true}),
              RC_SYSTEM);
    platform::sleep(1000);
    machine.posted();
    // The PMC has become free after the call began.
    machine.expect(pmc_ask(record, {.code = CODE}), "", RC_SYSTEM);
    pmc_enter(record);
    machine.expect(pmc_ask(record, {.code = TAKE_BACK, .params = {4}}), "PMC 3D(); PMC 3D(); PMC 3D(4)");
}

// Until it is taken back, nothing else is sent; but a PMC may say so to a command that it doesn't know.
TEST_F(PmcMailboxes, TakeBackWhatThePmcWasBusyFor)
{
    constexpr u16 TAKE_BACK = 0x3D;
    const auto settle = [](HandleRecord& record, const PmcLate& late) {
        EXPECT_EQ(late.result, RC_PROTECTED);
        return pmc_ask_patiently(record, {.code = TAKE_BACK});
    };
    const struct {
        u32 busy, others_wait; // milliseconds
        int taken_back;
    } cases[] = {{1000, 1000, 1}, {7000, 7000, 1}, {60000, 10000, 0}};
    for (const auto& [busy, others_wait, times] : cases) {
        SCOPED_TRACE(busy);
        const u32 begun = platform::ticks();
        int taken_back = 0;
        pmc.answer(CODE, simulator::refused(RC_PROTECTED));
        pmc.on(TAKE_BACK, [&](const auto&) {
            const bool is_busy = platform::ticks() - begun < busy;
            taken_back += !is_busy;
            return is_busy ? simulator::refused(RC_BUSY) : simulator::Answer{};
        });
        EXPECT_EQ(pmc_ask_settled(record, {.code = CODE}, {settle}), RC_PROTECTED);
        pmc.answer(CODE, {});
        i16 result;
        do {
            pmc_enter(record);
            result = pmc_ask(record, {.code = CODE});
        } while (result == RC_SYSTEM);
        EXPECT_EQ(result, RC_OK);
        EXPECT_NEAR(platform::ticks() - begun, others_wait, 100);
        EXPECT_EQ(taken_back, times);
        EXPECT_EQ(record.busy_patience, BUSY_PATIENCE) << "the caller's own questions need it";
    }
    // What is not answered may have been carried out.
    pmc.answer(CODE, simulator::refused(RC_PROTECTED));
    pmc.answer(TAKE_BACK, {.delay = 1500});
    wait_one_second();
    machine.posted();
    machine.expect(pmc_ask_settled(record, {.code = CODE}, {settle}), "PMC 4D(); PMC 3D()", RC_PROTECTED);
    platform::sleep(1000);
    pmc_enter(record);
    EXPECT_EQ(machine.posted(), "");
}

TEST_F(PmcMailboxes, KnowALateAnswerByItsCommand)
{
    i16 ended = 0;
    const auto settle = [&](HandleRecord&, const PmcLate& late) -> PmcReply {
        ended = late.result;
        return {RC_OK};
    };
    wait_one_second();
    pmc.answer(CODE, {.delay = 1500});
    const struct {
        u16 code;
        u32 param;
        i16 result;
    } now_there[] = {{CODE, 7, RC_OK}, {CODE + 1, 7, RC_TIMEOUT}, {CODE, 8, RC_TIMEOUT}};
    for (const auto& [code, param, result] : now_there) {
        EXPECT_EQ(pmc_ask_settled(record, {.code = CODE, .params = {7}}, {settle}), RC_TIMEOUT);
        platform::sleep(1000);
        // Perhaps the last of 256 that others have sent.
        mailbox().code = code;
        mailbox().params[0] = param;
        pmc_enter(record);
        EXPECT_EQ(ended, result);
    }
}

// Two programs that use the PMC in turns: the second one's command takes the place of a late answer.
const Part asking("ask the PMC", [](const std::string&) -> int {
    u16 handle = 0;
    u32 version = 0;
    const i16 failed = cnc_allclibhndl2(0, &handle);
    return failed ? failed : pmc_get_instruction_set_version(handle, &version);
});

TEST_F(PmcMailboxes, KeepLateAnswersForOtherPrograms)
{
    pmc.answer(CODE, {.data = std::vector<std::byte>(4, std::byte{7}), .delay = 1500});
    pmc.answer(0xA5, simulator::answer_of<u32>({1}));
    wait_one_second();
    u32 number = 0;
    const auto settle = [&](HandleRecord&, const PmcLate& late) -> PmcReply {
        EXPECT_EQ(late.result, RC_OK);
        number = late.number;
        return {RC_OK};
    };
    EXPECT_EQ(pmc_ask_settled(record, {.code = CODE}, {settle}), RC_TIMEOUT);
    platform::sleep(1000);
    machine.posted();
    auto other =
        std::async(std::launch::async, [] { return Child(own_program(), {"ask the PMC", ""}).wait(); });
    while (other.wait_for(std::chrono::milliseconds(1)) != std::future_status::ready)
        machine.controller.serve();
    EXPECT_EQ(other.get(), RC_OK);
    EXPECT_EQ(pmc.posted.back().command.code, 0xA5);
    pmc_enter(record);
    EXPECT_EQ(number, 0x07070707u);
}

TEST(PmcMailboxOfAnEndedSimulator, IsGivenUpWithinASecond)
{
    Machine machine;
    Child simulator(own_program(), {"idle", ""});
    machine.controller.set_process(simulator.id());
    const u16 handle = machine.handle();
    machine.controller.pmc().answer(0xA5, {.silent = true});
    u32 version;
    machine.at_next_sleep([&] { simulator.kill(); });
    const u32 before = platform::ticks();
    EXPECT_EQ(pmc_get_instruction_set_version(handle, &version), RC_SIMULATOR_GONE);
    EXPECT_LE(platform::ticks() - before, 1000u);
    EXPECT_TRUE(window_is_free());
}

} // namespace
} // namespace kalep::test
