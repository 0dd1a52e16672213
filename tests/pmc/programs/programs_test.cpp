#include <kalep/pmc_programs.h>

#include <kalep/pmc.h>
#include <kalep/pmc_data.h>

#include <algorithm>
#include <functional>
#include <numeric>
#include <thread>

#include "support/pmc_machine.h"
#include "support/service.h"

using namespace kalep;
using simulator::Answer;
using simulator::answer_of;

namespace
{

struct PmcProgramFunctions : test::PmcMachine {
    u32 answer = 0;
};

struct PmcPrograms : test::SecondPmcProgram {
};

// Takes a record of any type.
struct Room {
    alignas(8) u8 bytes[400];

    template <typename Record>
    operator Record*()
    {
        return reinterpret_cast<Record*>(bytes);
    }
};

} // namespace

TEST_F(PmcProgramFunctions, MoveDataToDevices)
{
    pmc.answer_unknown(answer_of<u32>({7}));
    const u32 object = request(1, PMC_SEQUENCE_PROGRAM); // permission 100
    machine.expect(pmc_mcard_write_seq_program(h, 5, "A.NEW", object, &answer), "PMC 4A(0, 5, 100) A.NEW 00");
    EXPECT_EQ(answer, 7u);
    machine.expect(pmc_mcard_write_trace_result(h, "A.OLD", 5, 0, &answer), "PMC 4C(0, 5) A.OLD 00");
    machine.expect(pmc_mcard_write_seq_program(h, 5, "A.NEW", 99, &answer), "", RC_PMC_CODE_19);
    machine.expect(pmc_mcard_read_file(h, "", &answer), "", RC_DATA);
    machine.expect(pmc_mcard_read_file(h, nullptr, &answer), "", RC_DATA);
    machine.expect(pmc_disqb_delete_file_by_number(h, 0, &answer), "", RC_NUMBER);
    machine.expect(pmc_disqb_delete_file_by_number(h, 3, nullptr), "PMC 5D(0, 3)");
    machine.expect(pmc_flashrom_read_message(h, 5, object, &answer), "PMC A3(0, 5, 100)");
    machine.expect(pmc_resume_transfer(h, 1, 2, object), "PMC 70(0, 1, 2, 100)");
    const PmcCommParameter parameter{{1, 2, 3, 4, 5, 6, 7, 8}};
    machine.expect(pmc_rs232c_set_comm_parameter(h, &parameter), "PMC 6A() 01 02 03 04 05 06 07 08");

    PmcTransferRequest any{{2, 3, 4}, 50, 60, 70, 0, nullptr, object};
    machine.expect(pmc_start_transfer(h, &answer, &any), "PMC B1(0, 2, 3, 4) 100 50 60 70 0 0 0",
                   "6*u32 u8"_record);
    any = {{0, 3, 4}, 50, 60, 70, 1, "AB", 0};
    EXPECT_EQ(pmc_start_transfer(h, nullptr, &any), RC_OK);
    EXPECT_EQ(pmc.posted.back().input.size(), 27u);
    EXPECT_EQ(static_cast<u8>(pmc.posted.back().input[4]), 0); // the path
    const std::string long_name(452, 'A');
    any.name = long_name.c_str();
    machine.posted();
    machine.expect(pmc_start_transfer(h, &answer, &any), "", RC_SYSTEM);
}

TEST_F(PmcProgramFunctions, ListTheFilesOfADevice)
{
    struct Listed {
        u32 count;
        u8 more, reserved[3];
        PmcFileInfo files[3];
    };
    pmc.on(0xCA, [](const simulator::Pmc::Posted& posted) {
        u32 first;
        std::memcpy(&first, posted.input.data(), 4);
        Listed listed{3, first < 6, {}, {}};
        for (u32 i = 0; i < 3; ++i) listed.files[i].word = first + i;
        return answer_of<Listed>({listed});
    });
    PmcFileInfo files[10];
    PmcFileInfoList list{.first = 1, .count = 5, .files = files};
    EXPECT_EQ(pmc_read_file_info_list(h, 0, &list), RC_OK);
    EXPECT_EQ(list.count, 5u);
    EXPECT_EQ(files[4].word, 5u);
    list = {.first = 1, .count = 10, .files = files};
    EXPECT_EQ(pmc_read_file_info_list(h, 0, &list), RC_OK); // there are nine
    EXPECT_EQ(list.count, 9u);
    list.count = 0;
    EXPECT_EQ(pmc_read_file_info_list(h, 0, &list), RC_SYSTEM);
    pmc.answer(0xCA, answer_of<Listed>({{0, 1, {}, {}}})); // more that never comes
    list.count = 4;
    EXPECT_EQ(pmc_read_file_info_list(h, 0, &list), RC_OK);
    EXPECT_EQ(list.count, 0u);
}

TEST_F(PmcProgramFunctions, ControlTheProgramAndListItsParts)
{
    u8 status = 0;
    pmc.answer(0x18, answer_of<u8>({3}));
    machine.expect(pmc_read_seq_program_status(h, &status), "PMC 18()");
    EXPECT_EQ(status, 3);
    pmc.answer(0x1B, answer_of(std::vector<u8>(24)));
    PmcPerformance items[5];
    u32 count = 5;
    machine.expect(pmc_read_performance_information(h, items, &count), "PMC 1B(5)");
    EXPECT_EQ(count, 3u);

    const u32 task = request(12, PMC_SUBPROGRAM_LIST), program = request(1, PMC_SEQUENCE_PROGRAM);
    const u32 symbols = request(1, PMC_SYMBOLS);
    pmc.answer(0x82, {});
    machine.expect(pmc_start_list_subprogram(h, task, 9, program, symbols), "PMC 82(0, 100, 101, 102) 9",
                   "u32"_record);
    const struct {
        u32 task, program, symbols;
        u16 wrong;
    } refusals[] = {{program, program, symbols, 1}, {0, program, symbols, 1},    {task, symbols, symbols, 2},
                    {task, 0, symbols, 2},          {task, program, program, 3}, {task, program, 0, 3}};
    for (const auto& [first, second, third, wrong] : refusals) {
        machine.expect(pmc_start_list_subprogram(h, first, 9, second, third), "", RC_PMC_CODE_19);
        u16 details[2];
        EXPECT_EQ(pmc_getdtailerr(h, details), RC_OK);
        EXPECT_EQ(details[0], wrong);
    }
    pmc.on(0x84, [](const simulator::Pmc::Posted& posted) {
        return answer_of(
            std::vector<u16>(posted.command.params[3], static_cast<u16>(posted.command.params[2])));
    });
    std::vector<u16> list(500);
    machine.expect(pmc_get_subprogram_list(h, task, 10, 500, list.data()),
                   "PMC 84(0, 100, 10, 192); PMC 84(0, 100, 202, 192); PMC 84(0, 100, 394, 116)");
    EXPECT_EQ(list[499], 394);
    machine.expect(pmc_get_subprogram_list(h, task, 10, 0, list.data()), "", RC_NUMBER);
}

TEST_F(PmcProgramFunctions, FetchATraceInSegments)
{
    pmc.on(0x79, [](const simulator::Pmc::Posted& posted) {
        const u8 segment = posted.command.params[2];
        return answer_of<u8>({9, 0, 2, segment, 1, 0, 0, 0, 2, 0, 0, 0, segment, segment});
    });
    u8 result, frames[4];
    u32 first, second;
    machine.expect(pmc_get_trace_result(h, 99, &result, 5, 6, &first, &second, frames),
                   "PMC 79(0, 0, 1) 5 6; PMC 79(0, 0, 2) 5 6", "2*u32"_record);
    EXPECT_EQ(std::to_array(frames), (std::array<u8, 4>{1, 1, 2, 2}));
    EXPECT_EQ(second, 2u);
    pmc.answer(0x79, answer_of<u8>({9, 0, 2, 2, 1, 0, 0, 0, 2, 0, 0, 0}));
    EXPECT_EQ(pmc_get_trace_result(h, 99, &result, 5, 6, &first, &second, frames), RC_DATA);

    pmc.answer(0x0A, {});
    const PmcTraceParameter parameter{};
    machine.posted();
    machine.expect(pmc_write_trace_parameter(h, &parameter), "PMC 0A(0, 513, 0, 304) 00*304");
}

TEST_F(PmcProgramFunctions, KeepDataInParts)
{
    pmc.on(0x09, [](const simulator::Pmc::Posted& posted) {
        return answer_of(std::vector<u8>(posted.command.params[3], 7));
    });
    std::vector<u8> bytes(1000);
    machine.expect(pmc_read_nonvolatile_memory(h, 5, 1000, 20, bytes.data()),
                   "PMC 09(0, 5, 20, 476); PMC 09(0, 5, 496, 476); PMC 09(0, 5, 972, 48)");
    EXPECT_EQ(bytes[999], 7);
    pmc.answer(0x0A, {});
    std::fill(bytes.begin() + 476, bytes.end(), u8{8});
    machine.expect(pmc_write_nonvolatile_memory(h, 5, 480, 20, bytes.data()),
                   "PMC 0A(0, 5, 20, 476) 07*476; PMC 0A(0, 5, 496, 4) 08 08 08 08");
    pmc.answer(0x0A, simulator::refused(RC_PROTECTED));
    machine.expect(pmc_write_nonvolatile_memory(h, 5, 480, 20, bytes.data()), "PMC 0A(0, 5, 20, 476) 07*476",
                   RC_PROTECTED);
    machine.expect(pmc_reserve_nonvolatile_memory(h, 5, 100, 0x100, 7), "", RC_DATA);
    pmc.answer(0x07, {});
    machine.expect(pmc_reserve_nonvolatile_memory(h, 5, 100, 0x101, 7), "PMC 07(0, 5, 100, 1) 07 00 00 00");
    u32 value;
    u8 state;
    pmc.answer(0x08, answer_of<u8>({0, 0, 4, 0, 5, 0, 0, 0}));
    EXPECT_EQ(pmc_get_nonvolatile_memory_status(h, 5, &value, &state), RC_OK);
    EXPECT_EQ(value + state, 9u);
    pmc.answer(0x08, answer_of<u8>({0, 0, 4, 0, 5, 0}));
    EXPECT_EQ(pmc_get_nonvolatile_memory_status(h, 5, &value, &state), RC_SYSTEM);

    EXPECT_EQ(pmc_kpmsiz(h, &value), RC_NO_OPTION);
    EXPECT_EQ(value, 0u);
    EXPECT_EQ(pmc_rdkpm2(h, 0, &state, 200000), RC_NO_OPTION);
    EXPECT_EQ(pmc_wrkpm(h, 0, &state, 1), RC_NO_OPTION);
    EXPECT_EQ(pmc_wrkpm2(h, 0, &state, 0), RC_OK);
}

TEST_F(PmcProgramFunctions, ReadAndEditTheSequenceProgram)
{
    PmcDirectoryItem& place = pmc.item(pmc.path_directories[0], 3);
    pmc.write<u8>(place.address, 1, 2, 3, 4);
    const u32 editor = request(5, PMC_SEQUENCE_PROGRAM);
    u32 size = 0;
    u8 bytes[4] = {};
    machine.expect(pmc_read_seq_object_size(h, 0, &size), "");
    EXPECT_EQ(size, 512u);
    EXPECT_EQ(pmc_read_seq_program_object(h, editor, 1, 3, bytes), RC_OK);
    EXPECT_EQ(bytes[2], 4);
    EXPECT_EQ(pmc_read_seq_program_object(h, editor, 512, 0, bytes), RC_OK);
    EXPECT_EQ(pmc_read_seq_program_object(h, editor, 513, 0, bytes), RC_NUMBER);
    EXPECT_EQ(pmc_read_seq_program_object(h, editor, 510, 3, bytes), RC_LENGTH);
    EXPECT_EQ(pmc_read_seq_program_object(h, 0, 0, 3, bytes), RC_PMC_CODE_19);

    const PmcDirectoryItem whole = place;
    place.size = 0;
    EXPECT_EQ(pmc_read_seq_object_size(h, 0, &size), RC_OK);
    EXPECT_EQ(size, 0u);
    place = {12, 512}; // outside the shared memory
    EXPECT_EQ(pmc_read_seq_object_size(h, 0, &size), RC_UNKNOWN);
    place = whole;

    int pieces = 0;
    pmc.on(0x3C, [&](const simulator::Pmc::Posted&) {
        return ++pieces < 3 ? Answer{} : simulator::refused(RC_PROTECTED, 6);
    });
    pmc.answer(0x3D, {});
    const std::vector<u8> data(1000);
    machine.expect(
        pmc_write_seq_program_object(h, editor, 100, 1000, data.data(), -1),
        "PMC 3C(0, 100, 100, -1) 00*384; PMC 3C(0, 100, 484, -1) 00*384; PMC 3C(0, 100, 868, -1) 00*232; "
        "PMC 3D(0, 100, 100, 768)",
        RC_PROTECTED);
    u16 details[2];
    EXPECT_EQ(pmc_getdtailerr(h, details), RC_OK);
    EXPECT_EQ(details[0], 6); // of the write, not of what took it back
    machine.expect(pmc_insert_seq_program_space(h, 99, 0, 0), "");

    // A piece that comes late is taken back with the others.
    pieces = 0;
    pmc.on(0x3C, [&](const simulator::Pmc::Posted&) { return Answer{.delay = ++pieces < 3 ? 0u : 1500u}; });
    machine.record().options[LIBOPT_REQUEST_TIMING] = 1;
    machine.record().options[LIBOPT_REQUEST_TIMEOUT] = 1;
    EXPECT_EQ(pmc_write_seq_program_object(h, editor, 100, 1000, data.data(), -1), RC_TIMEOUT);
    platform::sleep(1000);
    machine.posted();
    machine.expect(pmc_insert_seq_program_space(h, 99, 0, 0), "PMC 3D(0, 100, 100, 1000)");
    machine.expect(pmc_insert_seq_program_space(h, 99, 0, 1), "", RC_PMC_CODE_19);
    pmc.answer(0x40, {});
    machine.expect(pmc_start_end_process2(h, editor, 7), "PMC 40(0, 100, 1, 7)");
}

TEST_F(PmcProgramFunctions, LeaveNoHalfOfAWriteInABusyPmc)
{
    constexpr u32 SHARED = 7; // whoever wants the same may have it, too
    u32 length = 0, pieces = 0, busy_since = 0;
    const auto unless_busy = [&](auto change) {
        return [&, change](const simulator::Pmc::Posted& posted) {
            if (posted.command.code == 0x3C && ++pieces == 2) busy_since = platform::ticks();
            if (pieces >= 2 && platform::ticks() - busy_since < 5000) return simulator::refused(RC_BUSY);
            change(posted);
            return Answer{};
        };
    };
    pmc.on(0x3C, unless_busy([&](const auto& posted) { length += posted.input.size(); }));
    pmc.on(0x3D, unless_busy([&](const auto& posted) { length -= posted.command.params[3]; }));
    const u32 editor = request(SHARED, PMC_SEQUENCE_PROGRAM);
    u32 others = 0;
    EXPECT_EQ(pmc_request_permission(machine.open(), PMC_SEQUENCE_PROGRAM, SHARED, &others), RC_OK);

    const std::vector<u8> data(1000);
    const auto write = [&] {
        return pmc_write_seq_program_object(h, editor, 100, data.size(), data.data(), 0);
    };
    EXPECT_EQ(write(), RC_BUSY);
    EXPECT_EQ(length, 384u);
    EXPECT_EQ(pmc_return_permission(h, editor), RC_SYSTEM) << "it is still needed";
    EXPECT_EQ(write(), RC_OK);
    EXPECT_EQ(length, data.size());
}

// Another handle takes the program away between two pieces of a write.
TEST_F(PmcProgramFunctions, WriteNothingWithThePermissionOfOthers)
{
    constexpr u32 EDIT = 5;
    static simulator::Controller* controller;
    static std::function<void()> at_next_look; // at the clock: calls look before they take a lock
    static u64 now;                            // microseconds
    static platform::Clock clock;
    controller = &machine.controller;
    clock.ticks = [] {
        if (const auto action = std::exchange(at_next_look, nullptr)) action();
        return static_cast<u32>(now / 1000);
    };
    clock.sleep = [](u64 microseconds) {
        now += microseconds;
        controller->serve();
    };
    platform::replace_clock(&clock);

    const std::function<void()> take_away = [&] {
        std::thread([&] {
            const auto lock = platform::NamedMutex::create("ZavorPmcLibGeneralMutex_0_0");
            if (lock.lock(0) != platform::Lock::obtained) {
                at_next_look = take_away;
                return;
            }
            lock.release();
            u16 other;
            u32 object;
            EXPECT_EQ(cnc_allclibhndl2(0, &other), RC_OK);
            EXPECT_EQ(pmc_force_release_object(other, PMC_SEQUENCE_PROGRAM), RC_OK);
            EXPECT_EQ(pmc_request_permission(other, PMC_SEQUENCE_PROGRAM, EDIT, &object), RC_OK);
        }).join();
    };
    std::vector<u32> used; // permissions
    pmc.on(0x3C, [&](const simulator::Pmc::Posted& posted) {
        if (used.empty()) at_next_look = take_away;
        used.push_back(posted.command.params[1]);
        return Answer{};
    });
    const u32 editor = request(EDIT, PMC_SEQUENCE_PROGRAM);
    const std::vector<u8> data(1000);
    EXPECT_EQ(pmc_write_seq_program_object(h, editor, 0, data.size(), data.data(), 0), RC_PMC_CODE_19);
    EXPECT_EQ(used, std::vector<u32>{100});
}

// The permission gets a new number whenever the other handle joins or leaves it.
TEST(PmcSequencePrograms, AreWrittenWhileOthersShareTheirPermission)
{
    constexpr u32 EDIT = 5, TASK = 12;
    test::Service service;
    simulator::Pmc& pmc = service.controller.pmc();
    std::atomic<u32> length = 0;
    const auto with_permission = [&](auto change) {
        return [&, change](const simulator::Pmc::Posted& posted) {
            if (!pmc.permissions.contains(posted.command.params[1]))
                return simulator::refused(RC_PMC_CODE_19);
            change(posted);
            return Answer{};
        };
    };
    pmc.on(0x3C, with_permission([&](const auto& posted) { length += posted.input.size(); }));
    pmc.on(0x3D, with_permission([&](const auto& posted) { length -= posted.command.params[3]; }));

    u16 writer;
    u32 program;
    ASSERT_EQ(cnc_allclibhndl2(0, &writer), RC_OK);
    ASSERT_EQ(pmc_request_permission(writer, PMC_SEQUENCE_PROGRAM, EDIT, &program), RC_OK);
    std::atomic<bool> over = false;
    std::thread sharing([&] {
        u16 other;
        u32 task;
        EXPECT_EQ(cnc_allclibhndl2(0, &other), RC_OK);
        while (!over) {
            EXPECT_EQ(pmc_request_permission(other, PMC_SEQUENCE_PROGRAM, TASK, &task), RC_OK);
            EXPECT_EQ(pmc_return_permission(other, task), RC_OK);
        }
        EXPECT_EQ(cnc_freelibhndl(other), RC_OK);
    });
    const std::vector<u8> data(2000);
    for (u32 i = 1; i <= 50; ++i) {
        EXPECT_EQ(pmc_write_seq_program_object(writer, program, 0, data.size(), data.data(), 0), RC_OK);
        EXPECT_EQ(length, i * data.size());
    }
    over = true;
    sharing.join();
    EXPECT_EQ(cnc_freelibhndl(writer), RC_OK);
}

TEST_F(PmcProgramFunctions, FindWhatIsUsedAndWhatIsThereTwice)
{
    const u32 xref = request(12, PMC_CROSS_REFERENCE), program = request(1, PMC_SEQUENCE_PROGRAM);
    const u32 check = request(12, PMC_MULTIPLE_CHECK);
    for (const u16 code : {0x7E, 0xA6}) pmc.answer(code, {});
    machine.expect(pmc_start_xref_instruction2(h, xref, program, 1, 2, 3, 4),
                   "PMC 7E(0, 100, 101, 3) 1 2 3 4", "4*u32"_record);
    machine.expect(pmc_start_xref_address(h, xref, program, 1, 2), "PMC 7E(0, 100, 101) 1 2", "2*u32"_record);
    machine.expect(pmc_start_xref_address2(h, xref, program, 1, 2, 3), "PMC 7E(0, 100, 101, 2) 1 2 3",
                   "3*u32"_record);
    machine.expect(pmc_start_xref_instruction(h, xref, program, 1, 2, 3), "PMC 7E(0, 100, 101, 1) 1 2 3",
                   "3*u32"_record);
    machine.expect(pmc_start_xref_address(h, program, program, 1, 2), "", RC_PMC_CODE_19);
    machine.expect(pmc_start_xref_address(h, xref, xref, 1, 2), "", RC_PMC_CODE_19);
    pmc.answer(0x80, answer_of<u8>({5, 0, 0, 0, 2, 0, 0, 0, 1, 2, 3, 4, 5, 6}));
    u8 lists[3][2];
    PmcXrefAddressResult found{.bytes = {lists[0], lists[1], lists[2]}};
    machine.expect(pmc_get_xref_address_result(h, xref, &found), "PMC 80(0, 100)");
    EXPECT_EQ(found.count, 2u);
    EXPECT_EQ(lists[2][1], 6);
    pmc.answer(0x80, answer_of<u8>({5, 0, 0, 0, 2, 0, 0, 0, 1, 2, 3, 4, 5}));
    EXPECT_EQ(pmc_get_xref_address_result(h, xref, &found), RC_SYSTEM);
    PmcXrefAddressResult2 found2{.bytes = {nullptr, lists[0]}};
    EXPECT_EQ(pmc_get_xref_address_result2(h, xref, &found2), RC_SYSTEM);
    EXPECT_EQ(lists[0][1], 2); // as before: nothing is taken of half an answer

    pmc.answer(0x80, answer_of<u8>({0, 0, 0, 0, 0, 0, 0, 0, 2, 0, 0, 0, 7, 8}));
    EXPECT_EQ(pmc_get_xref_instruction_result(h, xref, lists[1]), RC_OK);
    EXPECT_EQ(lists[1][1], 8);

    machine.posted();
    machine.expect(pmc_start_multiple_coil_check(h, check, 1, 2, 3, 4, 0x00),
                   "PMC A6(0, 102, 1, 4) 1 3 2 0 0 0", "2*u32 4*u16"_record);
    machine.expect(pmc_start_multiple_coil_check2(h, check, 1, 2, 3, 4, 1, 9),
                   "PMC A6(0, 102, 3, -4) 1 3 2 0 0 0", "2*u32 4*u16"_record);
    machine.expect(pmc_start_multiple_instruction_check(h, check, 1, 2, 3, 4, 5, 0),
                   "PMC A6(0, 102, 2, 5) 1 2 4 3 0 0 0", "2*u16 u32 4*u16"_record);
    machine.expect(pmc_start_multiple_instruction_check2(h, check, 1, 2, 3, 4, 5, 1, 9),
                   "PMC A6(0, 102, 4, -5) 1 2 4 3 0 0 0", "2*u16 u32 4*u16"_record);

    // 20 items in each answer; the last answer has no next one. Instructions tell that by half a word.
    u32 last = 40;
    pmc.on(0xA7, [&](const simulator::Pmc::Posted& posted) {
        u32 done;
        std::memcpy(&done, posted.input.data(), 4);
        std::vector<u32> words(11 + 4 * 20);
        words[4] = done + 20 < last ? 0x10000 : 0;
        words[8] = 20;
        words[9] = last - done - 20;
        for (u32 i = 0; i < 20; ++i) words[11 + 4 * i] = done + i + 1;
        return answer_of(words);
    });
    PmcMultipleCheckItem items[50];
    PmcMultipleCheckResult result{.items = items};
    EXPECT_EQ(pmc_get_multiple_coil_result(h, check, 15, 0, &result), RC_OK);
    EXPECT_EQ(result.count, 15u);
    EXPECT_EQ(result.next.words[0], 16u);
    EXPECT_EQ(result.remaining, 25u);
    EXPECT_EQ(pmc_get_multiple_coil_result(h, check, 50, 0, &result), RC_OK);
    EXPECT_EQ(result.count, 40u);
    EXPECT_EQ(result.remaining, 0u);
    EXPECT_EQ(items[39].words[0], 40u);
    EXPECT_EQ(items[40].words[0], 0u);
    EXPECT_EQ(pmc_get_multiple_instruction_result(h, check, 50, 0, &result), RC_OK);
    EXPECT_EQ(result.count, 20u);
    EXPECT_EQ(pmc_get_multiple_instruction_result(h, check, 0, 0, &result), RC_LENGTH);

    // Nothing yet, but a next one: the PMC is still looking.
    pmc.answer(0xA7, answer_of<u32>({0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0}));
    EXPECT_EQ(pmc_get_multiple_coil_result(h, check, 50, 0, &result), RC_NOT_READY);
    EXPECT_EQ(pmc_get_multiple_instruction_result(h, check, 50, 0, &result), RC_NOT_READY);
    pmc.answer(0xA7, answer_of(std::vector<u32>(11)));
    EXPECT_EQ(pmc_get_multiple_coil_result(h, check, 50, 0, &result), RC_OK);
    EXPECT_EQ(result.count, 0u);
}

TEST_F(PmcProgramFunctions, MonitorTheStepsOfCharts)
{
    u32 first, second;
    pmc.answer(0x91, answer_of<u32>({1, 2}));
    EXPECT_EQ(pmc_get_sfc_diagram_memory(h, &first, &second), RC_OK);
    EXPECT_EQ(first, 2u);
    const u32 times[] = {7, 8};
    pmc.answer(0x93, {});
    machine.posted();
    machine.expect(pmc_set_sfc_monitor_time(h, 1, times), "PMC 93(0, 0, 7, 8)");
    machine.expect(pmc_set_sfc_monitor_time(h, 1, nullptr), "", RC_DATA);
    pmc.on(0x94, [](const simulator::Pmc::Posted& posted) {
        return answer_of(std::vector<u64>(posted.input[0] == std::byte{59} ? 59 : 10));
    });
    std::vector<SfcStepStatus> steps(300);
    u32 count = 300;
    EXPECT_EQ(pmc_get_sfc_monitor_status(h, steps.data(), &count), RC_OK);
    EXPECT_EQ(count, 236u);
    EXPECT_EQ(pmc.posted.size(), 4u);
    pmc.answer(0xD8, answer_of(std::vector<u8>(100, 9)));
    std::vector<u8> trace(1000, 1);
    machine.posted();
    machine.expect(pmc_get_sfc_active_step_trace(h, 1000, trace.data()),
                   "PMC D8(0, 0, 384); PMC D8(0, 384, 384); PMC D8(0, 768, 232)");
    EXPECT_EQ(trace[99] + trace[100], 9);
    EXPECT_EQ(pmc_get_sfc_active_step_trace(h, 1000, nullptr), RC_NUMBER);
}

// A wrong command here would change something else on the machine.
TEST_F(PmcProgramFunctions, ChangeOnlyWhatTheyAreFor)
{
    pmc.answer_unknown({});
    const u32 program = request(5, PMC_SEQUENCE_PROGRAM),
              checks = request(12, PMC_MULTIPLE_CHECK); // 100, 101
    const struct {
        std::function<i16()> call;
        const char* command;
    } rows[] = {
        {[&] { return pmc_run_seq_program(h); }, "PMC 16()"},
        {[&] { return pmc_stop_seq_program(h); }, "PMC 17()"},
        {[&] { return pmc_reset_scan_time(h); }, "PMC B3()"},
        {[&] { return pmc_insert_seq_program_space(h, program, 7, 8); }, "PMC 3B(0, 100, 7, 8)"},
        {[&] { return pmc_delete_seq_program_object(h, program, 7, 8); }, "PMC 3D(0, 100, 7, 8)"},
        {[&] { return pmc_restore_seq_program_edit(h, program); }, "PMC 3F(0, 100)"},
        {[&] { return pmc_start_end_process(h, program); }, "PMC 40(0, 100)"},
        {[&] { return pmc_abort_end_process(h, program); }, "PMC 41(0, 100)"},
        {[&] { return pmc_resume_end_process(h, program); }, "PMC 43(0, 100)"},
        {[&] { return pmc_abort_multiple_write_check(h, checks); }, "PMC A8(0, 101)"},
        {[&] { return pmc_abort_trace_function(h, program); }, "PMC 76(0, 100)"},
        {[&] { return pmc_initialize_nonvolatile_memory(h, 7); }, "PMC 0B(0, 7)"},
        {[&] { return pmc_reset_sfc_monitor_time(h, 7); }, "PMC 96(0, 7)"},
        {[&] { return pmc_delete_sfc_monitor_time(h, 7); }, "PMC 97(0, 7)"},
        {[&] { return pmc_mcard_delete_file(h, "A", nullptr); }, "PMC 4F() A 00"},
        {[&] { return pmc_mcard_format(h, nullptr); }, "PMC 50()"},
        {[&] { return pmc_mcard_read_directory(h, nullptr); }, "PMC 51()"},
        {[&] { return pmc_flashrom_write_seq_program(h, 7, program, nullptr); }, "PMC 54(0, 7, 100)"},
        {[&] { return pmc_flashrom_read_seq_program(h, 7, program, nullptr); }, "PMC 55(0, 7, 100)"},
        {[&] { return pmc_flashrom_compare_seq_program(h, 7, program, nullptr); }, "PMC 56(0, 7, 100)"},
        {[&] { return pmc_flashrom_write_message(h, 7, program, nullptr); }, "PMC A2(0, 7, 100)"},
        {[&] { return pmc_disqb_delete_file_by_name(h, "A", nullptr); }, "PMC 5E() A 00"},
        {[&] { return pmc_disqb_delete_all_files(h, nullptr); }, "PMC 5F()"},
        {[&] { return pmc_disqb_init_comm_parameter(h); }, "PMC 62()"},
        {[&] { return pmc_rs232c_read(h, nullptr); }, "PMC 68()"},
        {[&] { return pmc_rs232c_compare(h, nullptr); }, "PMC 69()"},
        {[&] { return pmc_rs232c_init_comm_parameter(h); }, "PMC 6C()"},
        {[&] { return pmc_abort_transfer(h, 7); }, "PMC 6F(0, 7)"},
        {[&] { return pmc_abort_all_transfer(h); }, "PMC 71()"},
        {[&] { return pmc_abort_auto_trace_output(h); }, "PMC D7()"},
    };
    for (const auto& [call, command] : rows) machine.expect(call(), command);
}

TEST_F(PmcProgramFunctions, RefuseFilesThatCannotBe)
{
    PmcFileStatus status;
    machine.expect(pmc_mcard_write_pmc_parameter(h, 5, "", 0, &answer), "", RC_DATA);
    machine.expect(pmc_mcard_write_pmc_message(h, 5, "A", 99, &answer), "", RC_PMC_CODE_19);
    machine.expect(pmc_mcard_compare_file(h, "", &answer), "", RC_DATA);
    machine.expect(pmc_mcard_read_file_status(h, 0, &status), "", RC_NUMBER);
    machine.expect(pmc_flashrom_compare_message(h, 5, 99, &answer), "", RC_PMC_CODE_19);
    machine.expect(pmc_disqb_write_seq_program(h, 5, nullptr, 0, &answer), "", RC_DATA);
    machine.expect(pmc_disqb_read_file_by_number(h, -1, &answer), "", RC_NUMBER);
    machine.expect(pmc_disqb_read_file_by_name(h, "", &answer), "", RC_DATA);
    machine.expect(pmc_disqb_compare_file_by_number(h, 0, &answer), "", RC_NUMBER);
    machine.expect(pmc_disqb_compare_file_by_name(h, "", &answer), "", RC_DATA);
    machine.expect(pmc_disqb_read_file_status(h, 0, &status), "", RC_NUMBER);
    machine.expect(pmc_rs232c_write_seq_program(h, 5, 99, &answer), "", RC_PMC_CODE_19);
}

TEST_F(PmcPrograms, TellAboutTheSelectedPathAndProgram)
{
    const u32 program = request(5, PMC_SEQUENCE_PROGRAM);
    const u32 xref = request(12, PMC_CROSS_REFERENCE), list = request(12, PMC_SUBPROGRAM_LIST); // of no path
    Room room;
    u32* const words = room;
    const PmcCommParameter port{{1, 2, 3, 4, 5, 6, 7, 8}};
    const PmcTraceParameter trace{};
    u32 times = 2;
    const struct {
        std::function<i16()> call;
        const char* command;
        size_t size; // of the answer
    } rows[] = {
        {[&] { return pmc_is_seq_program_available(h, room); }, "PMC 19(65537)", 1},
        {[&] { return pmc_read_seq_program_type(h, room); }, "PMC 14(65537)", 40},
        {[&] { return pmc_read_seq_program_and_memory_type(h, room); }, "PMC AC(65537)", 80},
        {[&] { return pmc_read_seq_program_config(h, room); }, "PMC 15(65537)", 22},
        {[&] { return pmc_read_seq_program_size(h, room); }, "PMC 1C(65537)", 32},
        {[&] { return pmc_read_scan_time(h, room); }, "PMC 1A(1)", 6},
        {[&] { return pmc_read_detail_scan_time(h, 7, room); }, "PMC B2(1, 7)", 6},
        {[&] { return pmc_get_splist_status(h, list, room); }, "PMC 83(0, 102)", 4},
        {[&] { return pmc_get_xref_status(h, xref, room); }, "PMC 7F(0, 101)", 8},
        {[&] { return pmc_read_end_process_status(h, program, room); }, "PMC 42(65537, 100)", 12},

        {[&] { return pmc_get_max_sfc_monitor_time_count(h, room); }, "PMC 92(1)", 4},
        {[&] { return pmc_get_sfc_monitor_time_information(h, 7, room, &times); }, "PMC 95(1, 7, 2)", 24},

        {[&] { return pmc_get_trace_specification(h, words, words + 1, words + 2); }, "PMC 72(1)", 12},
        {[&] { return pmc_is_trace_function_active(h, room); }, "PMC 73(1)", 1},
        {[&] { return pmc_get_maximum_trace_frames(h, &trace, room); }, "PMC 74(1) 00*304", 4},
        {[&] { return pmc_start_trace_function(h, program, &trace); }, "PMC 75(1, 100) 00*304", 0},
        {[&] { return pmc_get_result_trace_parameter(h, program, room); }, "PMC 77(1, 100)", 304},
        {[&] { return pmc_get_trace_status(h, program, room); }, "PMC 78(1, 100)", 60},
        {[&] { return pmc_read_trace_parameter(h, room); }, "PMC 09(1, 513, 0, 304)", 304},

        {[&] { return pmc_mcard_write_pmc_parameter(h, 7, "A", program, room); }, "PMC 4B(1, 7, 100) A 00",
         4},
        {[&] { return pmc_mcard_write_pmc_message(h, 7, "A", program, room); }, "PMC A1(1, 7, 100) A 00", 4},
        {[&] { return pmc_mcard_compare_file(h, "A", room); }, "PMC 4E(1) A 00", 4},
        {[&] { return pmc_mcard_read_file_status(h, 7, room); }, "PMC 52(1, 7)", 32},
        {[&] { return pmc_mcard_read_file_count(h, room); }, "PMC 53(1)", 4},
        {[&] { return pmc_flashrom_compare_message(h, 7, program, room); }, "PMC A4(1, 7, 100)", 4},
        {[&] { return pmc_disqb_write_seq_program(h, 7, "A", program, room); }, "PMC 57(1, 7, 100) A 00", 4},
        {[&] { return pmc_disqb_write_pmc_parameter(h, 7, "A", program, room); }, "PMC 58(1, 7, 100) A 00",
         4},
        {[&] { return pmc_disqb_read_file_by_number(h, 7, room); }, "PMC 59(1, 7)", 4},
        {[&] { return pmc_disqb_read_file_by_name(h, "A", room); }, "PMC 5A(1) A 00", 4},
        {[&] { return pmc_disqb_compare_file_by_number(h, 7, room); }, "PMC 5B(1, 7)", 4},
        {[&] { return pmc_disqb_compare_file_by_name(h, "A", room); }, "PMC 5C(1) A 00", 4},
        {[&] { return pmc_disqb_set_comm_parameter(h, &port); }, "PMC 60(1) 01 02 03 04 05 06 07 08", 0},
        {[&] { return pmc_disqb_get_comm_parameter(h, room); }, "PMC 61(1)", 8},
        {[&] { return pmc_disqb_read_directory(h, room); }, "PMC 63(1)", 4},
        {[&] { return pmc_disqb_read_file_status(h, 7, room); }, "PMC 64(1, 7)", 32},
        {[&] { return pmc_disqb_read_file_count(h, room); }, "PMC 65(1)", 4},
        {[&] { return pmc_rs232c_write_seq_program(h, 7, program, room); }, "PMC 66(1, 7, 100)", 4},
        {[&] { return pmc_rs232c_write_pmc_parameter(h, 7, program, room); }, "PMC 67(1, 7, 100)", 4},
        {[&] { return pmc_rs232c_get_comm_parameter(h, room); }, "PMC 6B(1)", 8},
        {[&] { return pmc_get_default_filename(h, 7, 8, 9, room); }, "PMC 6D(1, 7, 8, 9)", 4},
        {[&] { return pmc_get_transfer_status(h, 7, room); }, "PMC 6E(1, 7)", 48},
        {[&] { return pmc_get_auto_trace_output_status(h, room); }, "PMC D6(1)", 20},
        {[&] { return pmc_get_file_info_count(h, 7, room); }, "PMC CB(1, 7)", 4},
    };
    for (const auto& [call, command, size] : rows) {
        std::vector<u8> answer(size);
        std::iota(answer.begin(), answer.end(), u8{1});
        pmc.answer_unknown(answer_of(answer));
        room = {};
        machine.expect(call(), command);
        answer.resize(sizeof room.bytes);
        EXPECT_EQ(std::vector(std::begin(room.bytes), std::end(room.bytes)), answer) << command;
    }
    EXPECT_EQ(times, 2u);
}
