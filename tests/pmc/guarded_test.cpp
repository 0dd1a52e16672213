#include "pmc/guarded.h"

#include <kalep/pmc.h>

#include "support/channels.h"
#include "support/pmc_machine.h"

using namespace kalep;

namespace
{

constexpr u32 READ = 1, READ_UNCHANGED = 3, EDIT = 5, TASK = 12;
constexpr u32 SYMBOLS = 4; // their place among the status words

struct PmcGuards : test::PmcMachine {
    u32 answer = 0;

    i16 send(const PmcGuard& guard)
    {
        return pmc_framed(
            h, {.code = 0x2F, .guard = guard, .params = {SCOPE, PERMISSION, 7}, .answer = &answer});
    }
};

} // namespace

TEST_F(PmcGuards, LetThroughWhatTheHandleMayDo)
{
    pmc.answer(0x2F, simulator::answer_of<u32>({5}));
    const u32 reader = request(READ), editor = request(10), task = request(TASK, PMC_CROSS_REFERENCE);
    machine.expect(send(SELECTED_PATH), "PMC 2F(0, 0, 7)");
    EXPECT_EQ(answer, 5u);
    machine.expect(send(SELECTED_SCOPE), "PMC 2F(0, 0, 7)");
    machine.expect(send(holding(0)), "PMC 2F(0, 0, 7)");
    machine.expect(send(holding(reader)), "PMC 2F(0, 100, 7)");
    machine.expect(send(holding(999)), "", RC_PMC_CODE_19);
    machine.expect(send(following(999)), "PMC 2F(0, 0, 7)");
    machine.expect(send(reading(PMC_SYMBOLS, 0)), "PMC 2F(0, 0, 7)");
    machine.expect(send(reading(PMC_SYMBOLS, reader)), "PMC 2F(0, 100, 7)");
    machine.expect(send(reading(PMC_MESSAGES, reader)), "", RC_PMC_CODE_19); // is for something else
    machine.expect(send(editing(PMC_SYMBOLS, reader)), "", RC_PMC_CODE_19);
    machine.expect(send(editing(PMC_SYMBOLS, 0)), "", RC_PMC_CODE_19);
    machine.expect(send(running(PMC_CROSS_REFERENCE, task)), "PMC 2F(0, 101, 7)");
    machine.expect(send(running(PMC_CROSS_REFERENCE, editor)), "", RC_PMC_CODE_19);

    machine.controller.pmc().answer_unknown({});
    EXPECT_EQ(pmc_framed(h, {.code = 0x2F, .answer = static_cast<u32*>(nullptr)}), RC_DATA);
}

TEST_F(PmcGuards, LookAtAnObjectOnlyForWhatItIsFor)
{
    const u32 object = request(READ_UNCHANGED);
    pmc.answer(0x2F, simulator::answer_of<u32>({5}));
    pmc.object_status(0, SYMBOLS) = 1; // is being changed
    EXPECT_EQ(send(reading(PMC_MESSAGES, object)), RC_PMC_CODE_19);
    pmc.object_status(0, SYMBOLS) = 0;
    EXPECT_EQ(send(reading(PMC_SYMBOLS, object)), RC_OK);
}

TEST_F(PmcGuards, LetNothingThroughWhileOthersKeepTheLocks)
{
    const u32 object = request(READ_UNCHANGED);
    pmc.answer(0x2F, simulator::answer_of<u32>({5}));
    HandleRecord& record = machine.record();
    record.options[LIBOPT_REQUEST_TIMING] = record.options[LIBOPT_REQUEST_TIMEOUT] = 1;
    for (const char* lock : {"ZavorPmcLibGeneralMutex_0_0", "ZavorPmcLibWindowMutex_0_0"}) {
        const test::Holder others{std::string(lock)};
        machine.expect(send(reading(PMC_SYMBOLS, object)), "", RC_BUSY);
    }
    EXPECT_EQ(send(reading(PMC_SYMBOLS, object)), RC_OK);
}

TEST_F(PmcGuards, SeeWhatChangesMeanwhile)
{
    const u32 object = request(READ_UNCHANGED);
    pmc.on(0x2F, [&](const simulator::Pmc::Posted&) {
        pmc.object_status(0, SYMBOLS) += 0x10000;
        return simulator::answer_of<u32>({5});
    });
    EXPECT_EQ(send(reading(PMC_SYMBOLS, 0)), RC_REJECTED);
    EXPECT_EQ(answer, 0u) << "nobody gets what was read meanwhile";
    pmc.object_status(0, SYMBOLS) = 0;
    EXPECT_EQ(send(reading(PMC_SYMBOLS, object)), RC_REJECTED);
    EXPECT_EQ(send(reading_selected(PMC_SYMBOLS, object)), RC_REJECTED);
    EXPECT_EQ(send(reading_selected(PMC_SYMBOLS, object, PmcGuard::not_told)), RC_PMC_CODE_19);

    pmc.object_status(0, SYMBOLS) = 1;
    EXPECT_EQ(send(reading(PMC_SYMBOLS, 0)), RC_REJECTED);
    pmc.object_status(0, SYMBOLS) = 0xFFFF;
    EXPECT_EQ(send(reading(PMC_SYMBOLS, 0)), RC_DATA);
}

TEST(PmcGuardsOfTwoPaths, TellTheSelectedPathFromThatOfAnObject)
{
    test::Machine machine({.pmc_paths = 2});
    const u16 handle = machine.handle();
    u32 reader = 0, editor = 0;
    EXPECT_EQ(pmc_request_permission(handle, PMC_SYMBOLS, READ, &reader), RC_OK);
    EXPECT_EQ(pmc_request_permission(handle, PMC_TITLE, EDIT, &editor), RC_OK);
    EXPECT_EQ(pmc_select_pmc(handle, 1), RC_OK);
    machine.controller.pmc().answer(0x2F, {});
    machine.posted();

    const struct {
        PmcGuard guard;
        const char* posted; // the path and the permission
        i16 result = RC_OK;
    } guards[] = {
        {SELECTED_PATH, "PMC 2F(1)"},
        {holding(0), "PMC 2F(1)"},
        {holding(reader), "PMC 2F(0, 100)"},
        {following(0), "PMC 2F()"},
        {following(reader), "PMC 2F(0, 100)"},
        {reading(PMC_SYMBOLS, 0), "PMC 2F(1)"},
        {reading(PMC_SYMBOLS, reader), "PMC 2F(0, 100)"},
        {reading_selected(PMC_SYMBOLS, reader), "", RC_PMC_CODE_19},
        {searching(PMC_SYMBOLS, reader), "", RC_PMC_CODE_19},
        {editing(PMC_TITLE, editor), "", RC_PMC_CODE_19},
    };
    for (const auto& [guard, posted, result] : guards)
        machine.expect(pmc_framed(handle, {.code = 0x2F, .guard = guard, .params = {PATH, PERMISSION}}),
                       posted, result);
}
