#include <kalep/pmc_permissions.h>

#include <kalep/pmc.h>

#include <thread>
#include <utility>

#include "core/pmc/permissions.h"
#include "core/pmc/settle.h"
#include "support/mortal_machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr u32 READ = 1, READ_UNCHANGED = 3, EDIT = 5, TASK = 12, CHECK = 8; // operations 9, 7, 14, 16 and 1

// The places of the symbols and of the sequence program among the status words.
constexpr u32 SYMBOLS = 4, PROGRAM = 5;

struct PmcPermissions : testing::Test {
    Machine machine;
    u16 h = machine.handle();
    simulator::Pmc& pmc = machine.controller.pmc();

    u32 request(u32 code, u32 kind = PMC_SYMBOLS)
    {
        u32 object = 0;
        EXPECT_EQ(pmc_request_permission(h, kind, code, &object), RC_OK);
        return object;
    }
    u16 detail()
    {
        u16 details[2];
        EXPECT_EQ(pmc_getdtailerr(h, details), RC_OK);
        return details[0];
    }
};

} // namespace

TEST_F(PmcPermissions, AreSharedByTheHandlesOfAProcess)
{
    u32 first = 0, second = 0;
    machine.expect(pmc_request_permission(h, PMC_SYMBOLS, READ, &first), "PMC 0F(0, 5, 9)");
    const u16 other = machine.open();
    machine.expect(pmc_request_permission(other, PMC_SYMBOLS, EDIT, &second), "",
                   RC_PMC_CODE_18); // it is read
    machine.expect(pmc_request_permission(other, PMC_SYMBOLS, 6, &second), "", RC_PMC_CODE_18);
    machine.expect(pmc_request_permission(other, PMC_SYMBOLS, 10, &second), "PMC 10(0, 5, 4, 100)");
    EXPECT_NE(second, first);
    machine.expect(pmc_return_permission(h, second), "", RC_PMC_CODE_19); // is the other's
    // The first one is returned: the PMC learns that less is wanted.
    machine.expect(pmc_return_permission(h, first), "PMC 12(0, 5, 4, 100)");
    machine.expect(pmc_return_permission(other, second), "PMC 11(0, 0, 0, 101)");
    EXPECT_TRUE(pmc.permissions.empty());
    machine.expect(pmc_return_permission(other, second), "", RC_PMC_CODE_19);
}

TEST(PmcPermissionScopes, DependOnTheKind)
{
    Machine machine;
    simulator::Pmc& pmc = machine.controller.pmc();
    pmc.programs = {{0, 1}, {0, 2}};
    pmc.publish();
    const u16 h = machine.handle();
    ASSERT_EQ(pmc_select_program_number(h, 1), RC_OK);
    u32 object;
    machine.expect(pmc_request_permission(h, PMC_SYMBOLS, TASK, &object), "PMC 0F(65536, 5, 16)");
    machine.expect(pmc_request_permission(h, PMC_MESSAGES, TASK, &object), "PMC 0F(0, 4, 16)");
    machine.expect(pmc_request_permission(h, PMC_CROSS_REFERENCE, TASK, &object), "PMC 0F(0, 162, 16)");
}

// Nothing tells whether all paths share one count.
TEST(PmcPermissionScopes, MayHaveNumbersOfTheirOwn)
{
    Machine machine({.pmc_paths = 2});
    simulator::Pmc& pmc = machine.controller.pmc();
    const u16 h = machine.handle();
    u32 last[2] = {}, delay = 0, first = 0, second = 0, version;
    for (const u16 code : {0x0F, 0x12})
        pmc.on(code, [&](const simulator::Pmc::Posted& posted) {
            simulator::Answer answer = simulator::answer_of<u32>({++last[posted.command.params[0]]});
            answer.delay = std::exchange(delay, 0);
            return answer;
        });
    for (const u16 code : {0x11, 0xA5}) pmc.answer(code, simulator::answer_of<u32>({7}));
    EXPECT_EQ(pmc_request_permission(h, PMC_MESSAGES, READ, &first), RC_OK);
    EXPECT_EQ(pmc_change_operation(h, 2, &first), RC_OK); // 2 on path 1
    EXPECT_EQ(pmc_select_pmc(h, 1), RC_OK);
    EXPECT_EQ(pmc_request_permission(h, PMC_MESSAGES, READ, &second), RC_OK);
    machine.record().options[LIBOPT_REQUEST_TIMING] = 1;
    machine.record().options[LIBOPT_REQUEST_TIMEOUT] = 1;
    delay = 1500;
    EXPECT_EQ(pmc_change_operation(h, EDIT, &second), RC_TIMEOUT); // and soon on path 2
    platform::sleep(1000);
    machine.posted();
    machine.expect(pmc_get_instruction_set_version(h, &version), "PMC 12(1, 4, 9, 2); PMC A5(1)");
    machine.expect(pmc_return_permission(h, second), "PMC 11(1, 0, 0, 3)");
    machine.expect(pmc_return_permission(h, first), "PMC 11(0, 0, 0, 2)");
}

TEST_F(PmcPermissions, OnlyCheckedCodesGetNoObject)
{
    u32 object = 7;
    machine.expect(pmc_request_permission(h, PMC_SYMBOLS, CHECK, &object), "PMC 10(0, 5, 1)");
    EXPECT_EQ(object, 0u);
    const u32 held = request(READ);
    machine.posted();
    machine.expect(pmc_check_permission(h, PMC_SYMBOLS, READ, held), "PMC 10(0, 5, 9, 100)");
    machine.expect(pmc_check_permission(h, PMC_SYMBOLS, EDIT, held), "", RC_PMC_CODE_19);
    machine.expect(pmc_check_permission(h, PMC_SYMBOLS, EDIT, 0), "PMC 10(0, 5, 14)");
    machine.expect(pmc_check_permission_with_passwd(h, PMC_SYMBOLS, EDIT, "KEY", 0),
                   "PMC 10(0, 5, 14) KEY 00");
    machine.expect(pmc_check_permission_with_passwd(h, PMC_SYMBOLS, READ, "KEY", held),
                   "PMC 10(0, 5, 9, 100) KEY 00");
}

TEST_F(PmcPermissions, TellWhetherTheirObjectHasChanged)
{
    const u32 object = request(READ_UNCHANGED), reader = request(READ, PMC_SEQUENCE_PROGRAM);
    const auto status = [&] { return pmc_get_permission_status(h, object); };
    EXPECT_EQ(status(), RC_OK);
    pmc.object_status(0, SYMBOLS) = 0x10000;
    pmc.object_status(0, PROGRAM) = 0x10000;
    EXPECT_EQ(status(), RC_REJECTED);
    EXPECT_EQ(pmc_get_permission_status(h, reader), RC_OK); // may change
    u32 same = 0, version = 9;
    EXPECT_EQ(pmc_get_object_version(h, object, &version), RC_OK);
    EXPECT_EQ(version, 0u);
    EXPECT_EQ(pmc_retrieve_permission(h, object, &same), RC_OK);
    EXPECT_EQ(same, object);
    EXPECT_EQ(status(), RC_OK);
    EXPECT_EQ(pmc_get_object_version(h, object, &version), RC_OK);
    EXPECT_EQ(version, 1u);
    EXPECT_EQ(pmc_get_object_update_counter(h, 0, PMC_SYMBOLS, &version), RC_OK);
    EXPECT_EQ(version, 1u);
    EXPECT_EQ(pmc_get_object_update_counter(h, 1, PMC_SYMBOLS, &version), RC_NOT_AVAILABLE);

    const struct {
        u32 status;
        u16 detail;
        i16 new_reader; // wants it as it is
    } states[] = {{0x10001, 6, RC_PMC_CODE_18}, {0x1FFFF, 4, RC_OK}};
    for (const auto& state : states) {
        pmc.object_status(0, SYMBOLS) = state.status;
        EXPECT_EQ(status(), RC_PMC_CODE_18);
        EXPECT_EQ(detail(), state.detail);
        u32 other;
        EXPECT_EQ(pmc_request_permission(h, PMC_SYMBOLS, READ, &other), state.new_reader);
        EXPECT_EQ(pmc_request_permission(h, PMC_SYMBOLS, EDIT, &other), RC_PMC_CODE_18);
    }
}

TEST_F(PmcPermissions, AreTakenAnewOnceTheirObjectIsThereAgain)
{
    u32 object = request(READ_UNCHANGED);
    const auto status = [&] { return pmc_get_permission_status(h, object); };
    const auto retrieve = [&] { return pmc_retrieve_permission(h, object, &object); };
    pmc.object_status(0, SYMBOLS) = 0xFFFF;
    EXPECT_EQ(status(), RC_PMC_CODE_18);
    EXPECT_EQ(retrieve(), RC_PMC_CODE_18);
    EXPECT_EQ(detail(), 4);
    pmc.object_status(0, SYMBOLS) = 0; // with the counter that it had
    EXPECT_EQ(retrieve(), RC_OK);
    EXPECT_EQ(status(), RC_OK);
}

TEST_F(PmcPermissions, ChangeWhatTheyAreFor)
{
    u32 object = request(READ);
    machine.posted();
    machine.expect(pmc_change_operation(h, EDIT, &object), "PMC 12(0, 5, 14, 100)");
    machine.expect(pmc_change_operation(h, CHECK, &object), "", RC_DATA);
    EXPECT_EQ(detail(), 2);
    // Two that are taken along go back as one.
    const u32 ladder = request(READ, PMC_SEQUENCE_PROGRAM), messages = request(READ, PMC_MESSAGES);
    machine.posted();
    const u32 list[] = {ladder, messages, 0};
    u32 all = 0;
    machine.expect(pmc_exchange_permission(h, PMC_TITLE, READ, list, &all),
                   "PMC 13(0, 0, 2, 9) 2 102 9 103 9 0*13", "17*u32 u8"_record);
    machine.expect(pmc_exchange_permission(h, PMC_TITLE, READ, list, &all), "", RC_PMC_CODE_19);
    machine.expect(pmc_return_permission(h, all), "PMC 13(0, 2, 104) 2 102 9 103 9 0*12", "17*u32"_record);
    machine.expect(pmc_force_release_object(h, PMC_SYMBOLS), "PMC 11(0, 5)");
    machine.expect(pmc_get_permission_status(h, object), "", RC_PMC_CODE_19);
}

TEST_F(PmcPermissions, AreRaisedByAnExchange)
{
    const u32 title = request(10, PMC_TITLE), ladder = request(READ, PMC_SEQUENCE_PROGRAM);
    const u32 list[] = {ladder, 0}, none[] = {0};
    u32 raised = 0, lower = 0;
    machine.posted();
    machine.expect(pmc_exchange_permission(h, PMC_TITLE, READ, list, &raised),
                   "PMC 13(0, 1, 100, 9) 1 101 9 0*15", "17*u32 u8"_record);
    machine.expect(pmc_exchange_permission(h, PMC_TITLE, 10, none, &lower), "PMC 10(0, 2, 4, 102)");
    machine.expect(pmc_return_permission(h, title), "");
    machine.expect(pmc_return_permission(h, raised), "PMC 12(0, 2, 4, 102)");
    machine.expect(pmc_return_permission(h, lower), "PMC 11(0, 0, 0, 103)");
}

TEST_F(PmcPermissions, ExcludeEachOtherAlsoWhenTheyChange)
{
    u32 editor = request(EDIT), reader = 0;
    const u16 other = machine.open();
    machine.expect(pmc_request_permission(other, PMC_SYMBOLS, 10, &reader), "PMC 10(0, 5, 4, 100)");
    for (const u32 code : {EDIT, READ}) {
        machine.expect(pmc_change_operation(other, code, &reader), "", RC_PMC_CODE_18);
        u16 details[2];
        EXPECT_EQ(pmc_getdtailerr(other, details), RC_OK);
        EXPECT_EQ(details[0], 6);
    }
    machine.expect(pmc_change_operation(h, 10, &editor), "PMC 12(0, 5, 4, 100)");
    machine.expect(pmc_change_operation(other, EDIT, &reader), "PMC 12(0, 5, 14, 101)");
}

TEST_F(PmcPermissions, ExcludeEachOtherWhateverTheOthersWant)
{
    request(EDIT);
    const u16 other = machine.open(), third = machine.open();
    u32 task = 0, editor = 0;
    machine.expect(pmc_request_permission(other, PMC_SYMBOLS, TASK, &task), "PMC 12(0, 5, 16, 100)");
    machine.expect(pmc_request_permission(third, PMC_SYMBOLS, EDIT, &editor), "", RC_PMC_CODE_18);
}

TEST_F(PmcPermissions, AreNotMistakenForOthers)
{
    // Numbers that have the lower bits of a code or a kind.
    u32 object = 0, second = 0;
    machine.expect(pmc_request_permission(h, PMC_SYMBOLS, 256 + EDIT, &object), "PMC 10(0, 5)");
    EXPECT_EQ(pmc_check_held(machine.record(), object, PmcAccess::write).verdict, PmcVerdict::not_held);
    machine.expect(pmc_request_permission(h, 65536 + PMC_TITLE, READ, &object), "PMC 0F(0, 65538, 9)");
    machine.expect(pmc_request_permission(h, PMC_TITLE, READ, &second), "PMC 0F(0, 2, 9)");

    // An exchange that fails leaves the permission as it was.
    pmc.answer(0x13, simulator::answer_of(std::vector<u8>(2, 0xFF)));
    const u32 list[] = {object, 0};
    EXPECT_EQ(pmc_exchange_permission(h, PMC_TITLE, TASK, list, &object), RC_SYSTEM);
    machine.posted();
    machine.expect(pmc_return_permission(h, second), "PMC 11(0, 0, 0, 101)");
}

TEST_F(PmcPermissions, AreRefusedForFewReasons)
{
    const struct {
        i16 refusal;
        u16 detail;
        i16 result;
    } cases[] = {{RC_NOT_AVAILABLE, 0, RC_NOT_AVAILABLE},
                 {RC_DATA, 2, RC_DATA},
                 {RC_DATA, 3, RC_SYSTEM},
                 {RC_PROTECTED, 1, RC_SYSTEM},
                 {8, 0, 8},
                 {RC_REJECTED, 0, RC_SYSTEM},
                 {RC_PMC_CODE_18, 6, RC_PMC_CODE_18},
                 {RC_PMC_CODE_18, 7, RC_SYSTEM},
                 {RC_PMC_CODE_19, 0, RC_PMC_CODE_19}};
    for (const auto& [refusal, reason, result] : cases) {
        u32 object;
        pmc.answer(0x0F, simulator::refused(refusal, reason));
        EXPECT_EQ(pmc_request_permission(h, PMC_SYMBOLS, READ, &object), result) << refusal;
        EXPECT_EQ(detail(), reason);
    }
}

TEST_F(PmcPermissions, AreKeptUntilThePmcListens)
{
    pmc.answer(0xA5, {.delay = 1500});
    u16 closing;
    ASSERT_EQ(cnc_allclibhndl2(0, &closing), RC_OK);
    u32 object, version;
    ASSERT_EQ(pmc_request_permission(closing, PMC_SYMBOLS, EDIT, &object), RC_OK);
    HandleRecord& record = *get_handle_record(closing);
    record.options[LIBOPT_REQUEST_TIMING] = 1;
    record.options[LIBOPT_REQUEST_TIMEOUT] = 1;
    EXPECT_EQ(pmc_get_instruction_set_version(closing, &version), RC_TIMEOUT);
    EXPECT_EQ(pmc_return_permission(closing, object), RC_SYSTEM); // the PMC still works on it
    EXPECT_EQ(pmc.permissions.size(), 1u);
    EXPECT_EQ(cnc_freelibhndl(closing), RC_OK);
    EXPECT_TRUE(pmc.permissions.empty());
}

TEST_F(PmcPermissions, AreKeptWhereTheirReturnWasNotSent)
{
    const u32 object = request(EDIT);
    HandleRecord& record = machine.record();
    record.options[LIBOPT_REQUEST_TIMING] = 1;
    record.options[LIBOPT_REQUEST_TIMEOUT] = 1;
    pmc.answer(0x3C, {.delay = 1500});
    const auto nothing = [](HandleRecord&, const PmcLate&) -> PmcReply { return {RC_OK}; };
    EXPECT_EQ(pmc_ask_settled(record, {.code = 0x3C}, {nothing}), RC_TIMEOUT);
    platform::sleep(1000);
    EXPECT_EQ(pmc_return_object(record, object), RC_SYSTEM); // the PMC has just become free
    EXPECT_EQ(pmc.permissions.size(), 1u);
    EXPECT_EQ(pmc_return_permission(h, object), RC_OK);
    EXPECT_TRUE(pmc.permissions.empty());
}

// Their last handle closes while the PMC is busy, and one permission has not even come yet.
TEST(PmcPermissionsOfAClosedNode, GoBackToTheSimulatorThatGaveThem)
{
    for (const bool restarts : {false, true}) {
        test::MortalMachine machine;
        simulator::Pmc& pmc = machine.controller.pmc();
        u16 closing;
        u32 object, version;
        ASSERT_EQ(cnc_allclibhndl2(0, &closing), RC_OK);
        ASSERT_EQ(pmc_request_permission(closing, PMC_SYMBOLS, EDIT, &object), RC_OK);
        HandleRecord& record = *get_handle_record(closing);
        record.options[LIBOPT_REQUEST_TIMING] = 1;
        record.options[LIBOPT_REQUEST_TIMEOUT] = 1;
        pmc.on(0x0F, [&](const simulator::Pmc::Posted&) {
            pmc.permissions[200] = 9;
            simulator::Answer late = simulator::answer_of<u32>({200});
            late.delay = 10000;
            return late;
        });
        EXPECT_EQ(pmc_request_permission(closing, PMC_MESSAGES, READ, &object), RC_TIMEOUT);
        EXPECT_EQ(cnc_freelibhndl(closing), RC_OK);
        EXPECT_EQ(pmc.permissions.size(), 2u);

        platform::sleep(10000);
        if (restarts) {
            machine.kill();
            machine.revive();
            pmc.clear_mailbox();
        }
        pmc.answer(0xA5, simulator::answer_of<u32>({7}));
        const u16 next = machine.handle();
        machine.expect(pmc_get_instruction_set_version(next, &version),
                       restarts ? "PMC A5()" : "PMC 11(0, 0, 0, 200); PMC 11(0, 0, 0, 100); PMC A5()");
    }
}

TEST_F(PmcPermissions, ThatComeLateChangeNothing)
{
    u32 delay = 0, number = 200, version;
    const auto answer_late = [&](simulator::Answer answer) {
        answer.delay = std::exchange(delay, 0);
        return answer;
    };
    for (const u16 code : {0x0F, 0x12})
        pmc.on(code, [&](const simulator::Pmc::Posted& posted) {
            pmc.permissions.erase(posted.command.params[3]);
            pmc.permissions[++number] = posted.command.params[2];
            return answer_late(simulator::answer_of<u32>({number}));
        });
    pmc.on(0x11, [&](const simulator::Pmc::Posted& posted) {
        pmc.permissions.erase(posted.command.params[3]);
        return answer_late({});
    });
    pmc.answer(0xA5, simulator::answer_of<u32>({7}));
    machine.record().options[LIBOPT_REQUEST_TIMING] = 1;
    machine.record().options[LIBOPT_REQUEST_TIMEOUT] = 1;
    const auto give_up = [&](auto call) {
        delay = 1500;
        EXPECT_EQ(call(), RC_TIMEOUT);
        platform::sleep(1000);
        machine.posted();
    };

    // A new one belongs to nobody.
    u32 object = 0;
    give_up([&] { return pmc_request_permission_with_passwd(h, PMC_SYMBOLS, EDIT, "SECRET", &object); });
    EXPECT_EQ(pmc.permissions.size(), 1u);
    machine.expect(pmc_get_instruction_set_version(h, &version), "PMC 11(0, 0, 0, 201); PMC A5()");
    EXPECT_TRUE(pmc.permissions.empty());
    const auto* mailbox = reinterpret_cast<const char*>(pmc.memory(pmc.mailbox + sizeof(PmcMailbox), 64));
    EXPECT_EQ(std::string_view(mailbox, 64).find("ET"), std::string_view::npos);
    pmc.on(0x10, [&](const simulator::Pmc::Posted&) { return answer_late({}); });
    give_up([&] { return pmc_check_permission_with_passwd(h, PMC_SYMBOLS, EDIT, "SECRET", 0); });
    machine.expect(pmc_get_instruction_set_version(h, &version), "PMC A5()");
    EXPECT_EQ(std::string_view(mailbox, 64).find("ET"), std::string_view::npos);

    // One that was changed becomes what it was, under its latest number.
    object = request(READ);
    give_up([&] { return pmc_change_operation(h, EDIT, &object); });
    machine.expect(pmc_check_permission(h, PMC_SYMBOLS, READ, object),
                   "PMC 12(0, 5, 9, 203); PMC 10(0, 5, 9, 204)");

    // One that was returned is not returned again.
    give_up([&] { return pmc_return_permission(h, object); });
    machine.expect(pmc_return_permission(h, object), "");
    machine.expect(pmc_return_permission(h, object), "", RC_PMC_CODE_19);
}

TEST_F(PmcPermissions, ThatComeLateGoBackAlsoToABusyPmc)
{
    machine.record().options[LIBOPT_REQUEST_TIMING] = 1;
    machine.record().options[LIBOPT_REQUEST_TIMEOUT] = 1;
    bool busy = false;
    u32 delay = 0, number = 200;
    for (const u16 code : {0x0F, 0x11, 0x12})
        pmc.on(code, [&](const simulator::Pmc::Posted& posted) {
            if (std::exchange(busy, false)) return simulator::refused(RC_BUSY);
            pmc.permissions.erase(posted.command.params[3]);
            if (posted.command.code != 0x11) pmc.permissions[++number] = posted.command.params[2];
            simulator::Answer answer = simulator::answer_of<u32>({number});
            answer.delay = std::exchange(delay, 0);
            return answer;
        });
    const auto give_up = [&](auto call) {
        delay = 1500;
        EXPECT_EQ(call(), RC_TIMEOUT);
        platform::sleep(1000);
        machine.posted();
        busy = true;
    };
    u32 object = 0;
    give_up([&] { return pmc_request_permission(h, PMC_SYMBOLS, EDIT, &object); });
    machine.expect(pmc_check_permission(h, PMC_SYMBOLS, READ, 0),
                   "PMC 11(0, 0, 0, 201); PMC 11(0, 0, 0, 201); PMC 10(0, 5, 9)");
    object = request(READ);
    give_up([&] { return pmc_change_operation(h, EDIT, &object); });
    machine.expect(pmc_check_permission(h, PMC_SYMBOLS, READ, object),
                   "PMC 12(0, 5, 9, 203); PMC 12(0, 5, 9, 203); PMC 10(0, 5, 9, 204)");
    EXPECT_EQ(pmc_return_permission(h, object), RC_OK);
}

TEST_F(PmcPermissions, ThatChangedLateGoBackHoweverLongThePmcIsBusy)
{
    u32 object = request(READ), number = 200, delay = 1500, busy_from = 0, busy_for = 0, version;
    pmc.on(0x12, [&](const simulator::Pmc::Posted& posted) {
        if (platform::ticks() - busy_from < busy_for) return simulator::refused(RC_BUSY);
        pmc.permissions = {{++number, posted.command.params[2]}};
        simulator::Answer answer = simulator::answer_of<u32>({number});
        answer.delay = std::exchange(delay, 0);
        return answer;
    });
    pmc.answer(0xA5, simulator::answer_of<u32>({7}));
    machine.record().options[LIBOPT_REQUEST_TIMING] = 1;
    machine.record().options[LIBOPT_REQUEST_TIMEOUT] = 1;
    EXPECT_EQ(pmc_change_operation(h, EDIT, &object), RC_TIMEOUT);
    platform::sleep(1000);
    busy_from = platform::ticks();
    busy_for = 3000;
    while (pmc_get_instruction_set_version(h, &version) != RC_OK) platform::sleep(1000);
    EXPECT_EQ(pmc.permissions.begin()->second, 9u); // to read
    EXPECT_EQ(pmc_return_permission(h, object), RC_OK);
}

TEST_F(PmcPermissions, GoBackAlsoToABusyPmcWhenTheirHandleCloses)
{
    u32 begun = 0, busy_for = 0;
    pmc.on(0x11, [&](const simulator::Pmc::Posted& posted) {
        if (platform::ticks() - begun < busy_for) return simulator::refused(RC_BUSY);
        pmc.permissions.erase(posted.command.params[3]);
        return simulator::Answer{};
    });
    for (const u32 milliseconds : {1500, 1'000'000}) {
        u16 closing;
        u32 object;
        ASSERT_EQ(cnc_allclibhndl2(0, &closing), RC_OK);
        EXPECT_EQ(pmc_request_permission(closing, PMC_SYMBOLS, EDIT, &object), RC_OK);
        begun = platform::ticks();
        busy_for = milliseconds;
        EXPECT_EQ(cnc_freelibhndl(closing), RC_OK);
        EXPECT_EQ(pmc.permissions.empty(), milliseconds == 1500);
    }
    u16 next; // waits no more for a PMC that always says so
    ASSERT_EQ(cnc_allclibhndl2(0, &next), RC_OK);
    const u32 before = platform::ticks();
    EXPECT_EQ(cnc_freelibhndl(next), RC_OK);
    EXPECT_LT(platform::ticks() - before, 1000u);
    pmc.answer(0x11, {}); // the last handle closes after this test
}

TEST(PmcObjectsOfAllPaths, ChangeWithEachPath)
{
    Machine machine({.pmc_paths = 2});
    simulator::Pmc& pmc = machine.controller.pmc();
    const u16 h = machine.handle();
    u32 object = 0, counter = 0;
    EXPECT_EQ(pmc_request_permission(h, PMC_ALL_SYMBOLS, READ_UNCHANGED, &object), RC_OK);
    for (const u32 path : {0, 1}) {
        EXPECT_EQ(pmc_get_permission_status(h, object), RC_OK);
        pmc.object_status(path, SYMBOLS) = 0x10000;
        EXPECT_EQ(pmc_get_permission_status(h, object), RC_REJECTED);
        EXPECT_EQ(pmc_retrieve_permission(h, object, &object), RC_OK);
    }
    pmc.object_status(1, SYMBOLS) = 0x50001; // is being changed
    EXPECT_EQ(pmc_get_object_update_counter(h, 1, PMC_SYMBOLS, &counter), RC_OK);
    EXPECT_EQ(counter, 5u);
    EXPECT_EQ(pmc_change_operation(h, 10, &object), RC_OK);
    u16 details[2];
    EXPECT_EQ(pmc_getdtailerr(h, details), RC_OK);
    EXPECT_EQ(details[0], 0) << "nothing was refused";
}

TEST_F(PmcPermissions, LeaveNoPasswordBehind)
{
    u32 object = 0;
    machine.expect(pmc_request_permission_with_passwd(h, PMC_SYMBOLS, READ, "SECRET", &object),
                   "PMC 0F(0, 5, 9) SECRET 00");
    const auto* mailbox = reinterpret_cast<const char*>(pmc.memory(pmc.mailbox + sizeof(PmcMailbox), 64));
    EXPECT_EQ(std::string_view(mailbox, 64).find("ET"), std::string_view::npos); // the answer covers the rest
    const u16 other = machine.open();
    u32 second;
    EXPECT_EQ(pmc_request_permission(other, PMC_SYMBOLS, 10, &second), RC_OK);
    machine.posted();
    machine.expect(pmc_return_permission(other, second), "");
    machine.expect(pmc_return_permission(h, object), "PMC 11(0, 0, 0, 100)");
    const std::string too_long(500, 'A');
    machine.expect(pmc_request_permission_with_passwd(h, PMC_SYMBOLS, READ, too_long.c_str(), &object), "",
                   RC_SYSTEM);
}

TEST_F(PmcPermissions, GoBackWithTheirHandle)
{
    u16 closing;
    ASSERT_EQ(cnc_allclibhndl2(0, &closing), RC_OK);
    u32 object;
    ASSERT_EQ(pmc_request_permission(closing, PMC_SYMBOLS, EDIT, &object), RC_OK);
    machine.posted();
    EXPECT_EQ(cnc_freelibhndl(closing), RC_OK);
    EXPECT_TRUE(pmc.permissions.empty());

    // The handle of a thread that has ended sends nothing any more: the next call does.
    std::thread([&] {
        EXPECT_EQ(cnc_allclibhndl2(0, &closing), RC_OK);
        EXPECT_EQ(pmc_request_permission(closing, PMC_SYMBOLS, EDIT, &object), RC_OK);
    }).join();
    machine.posted();
    machine.expect(pmc_check_permission(h, PMC_SYMBOLS, EDIT, 0), "PMC 11(0, 0, 0, 101); PMC 10(0, 5, 14)");

    // There are 128, and each can be had again.
    for (u32 i = 0; i < 128; ++i) request(READ);
    machine.posted();
    machine.expect(pmc_request_permission(h, PMC_SYMBOLS, READ, &object), "", 8);
}
