#include "pmc/information.h"

#include <array>
#include <thread>

#include <kalep/pmc.h>

#include "pmc/signals/addresses.h"
#include "support/machine.h"

namespace kalep::test
{
namespace
{

// Path 0 with the programs 1 and 20, path 1 with 3, 1 and 7, and a safety PMC without a program list entry.
struct PmcInformation : testing::Test {
    PmcInformation() : machine({.pmc_paths = 3})
    {
        pmc.paths[1].unit_type = 4;
        pmc.paths[2].unit_type = SAFETY_PMC;
        pmc.programs = {{0, 1}, {0, 20}, {1, 3}, {1, 1}, {1, 7}};
        pmc.publish();
        handle = machine.handle();
    }

    Machine machine;
    simulator::Pmc& pmc = machine.controller.pmc();
    u16 handle;

    // The value of an export that tells one, or its result as a negative number.
    template <typename Export, typename... Arguments>
    i32 told(Export function, Arguments... arguments)
    {
        u32 value = 0;
        const i16 result = function(handle, arguments..., &value);
        return result == RC_OK ? static_cast<i32>(value) : -100 - result;
    }
};
constexpr i32 refused(i16 result)
{
    return -100 - result;
}

TEST_F(PmcInformation, NamesPaths)
{
    EXPECT_EQ(told(pmc_get_number_of_pmc), 3);
    EXPECT_EQ(told(pmc_get_unit_type, 1), 4);
    EXPECT_EQ(told(pmc_get_unit_type, -1), 1);
    EXPECT_EQ(told(pmc_get_unit_type, 3), refused(RC_NOT_AVAILABLE));
    EXPECT_EQ(told(pmc_search_unit_type, 9), 2);
    EXPECT_EQ(told(pmc_search_unit_type, 2), refused(RC_NOT_AVAILABLE));

    for (const i32 room : {-1, 0, 2, 5}) {
        std::array<u32, 5> types{};
        i32 count = room;
        EXPECT_EQ(pmc_get_pmc_unit_types(handle, types.data(), &count), RC_OK);
        EXPECT_EQ(count, std::clamp(room, 0, 3));
        const std::array<u32, 5> all{1, 4, 9};
        EXPECT_TRUE(std::equal(types.begin(), types.begin() + count, all.begin()));
        EXPECT_EQ(types[count], 0u);
    }
}

TEST_F(PmcInformation, SelectsPaths)
{
    const auto selected = [&] {
        return std::pair(told(pmc_get_current_pmc), told(pmc_get_current_pmc_unit));
    };
    ASSERT_EQ(pmc_select_program_number(handle, 1), RC_OK);
    const std::pair<i32, i16> refusals[] = {
        {-1, 45}, {-2, RC_NOT_AVAILABLE}, {3, RC_NOT_AVAILABLE}, {2, RC_UNKNOWN}};
    for (const auto& [path, result] : refusals) EXPECT_EQ(pmc_select_pmc(handle, path), result) << path;
    EXPECT_EQ(pmc_select_pmc_unit(handle, 2), RC_NOT_AVAILABLE);
    EXPECT_EQ(pmc_select_pmc_unit(handle, 9), RC_UNKNOWN);
    EXPECT_EQ(selected(), std::pair(0, 1));
    EXPECT_EQ(told(pmc_get_current_program_number), 1);

    EXPECT_EQ(pmc_select_pmc(handle, 1), RC_OK);
    EXPECT_EQ(selected(), std::pair(1, 4));
    EXPECT_EQ(told(pmc_get_current_program_number), 0);
    EXPECT_EQ(pmc_select_pmc_unit(handle, 1), RC_OK);
    EXPECT_EQ(selected(), std::pair(0, 1));
}

TEST_F(PmcInformation, NamesAndSelectsPrograms)
{
    ASSERT_EQ(pmc_select_pmc(handle, 1), RC_OK);
    EXPECT_EQ(told(pmc_get_number_of_ladder), 3);
    EXPECT_EQ(told(pmc_get_divided_ladder, 2), 7);
    for (const i32 place : {-1, 3}) {
        EXPECT_EQ(told(pmc_get_divided_ladder, place), refused(RC_NUMBER));
        EXPECT_EQ(pmc_select_program_number(handle, place), RC_NUMBER);
    }
    EXPECT_EQ(told(pmc_search_divided_ladder, 1), 1);
    EXPECT_EQ(told(pmc_search_divided_ladder, 20), refused(RC_NUMBER));

    std::array<u32, 5> numbers{};
    u32 count = 2;
    EXPECT_EQ(pmc_get_divided_ladders(handle, numbers.data(), &count), RC_OK);
    EXPECT_EQ(numbers, (std::array<u32, 5>{3, 1}));
    count = 5;
    EXPECT_EQ(pmc_get_divided_ladders(handle, numbers.data(), &count), RC_OK);
    EXPECT_EQ(count, 3u);
    EXPECT_EQ(numbers, (std::array<u32, 5>{3, 1, 7}));

    EXPECT_EQ(pmc_select_divided_ladder(handle, 7), RC_OK);
    EXPECT_EQ(pmc_select_divided_ladder(handle, 20), RC_NUMBER);
    EXPECT_EQ(told(pmc_get_current_program_number), 2);
    EXPECT_EQ(told(pmc_get_current_divided_ladder), 7);
    EXPECT_EQ(pmc_select_program_number(handle, 0), RC_OK);
    EXPECT_EQ(told(pmc_get_current_divided_ladder), 3);
}

TEST_F(PmcInformation, CountsProgramsThroughAllPaths)
{
    const struct {
        i32 path, place;
        i32 global;
    } cases[] = {{0, 0, 0}, {0, 1, 1}, {1, 0, 2}, {1, 2, 4}};
    for (const auto& [path, place, global] : cases) {
        EXPECT_EQ(told(pmc_local_program_number_to_global, path, place), global);
        u32 back_path, back_place;
        EXPECT_EQ(pmc_global_program_number_to_local(handle, global, &back_path, &back_place), RC_OK);
        EXPECT_EQ(back_path, path);
        EXPECT_EQ(back_place, place);
    }
    u32 path, place;
    for (const i32 global : {-1, 5})
        EXPECT_EQ(pmc_global_program_number_to_local(handle, global, &path, &place), RC_NUMBER);
    EXPECT_EQ(told(pmc_local_program_number_to_global, -1, 0), refused(RC_NOT_AVAILABLE));
    EXPECT_EQ(told(pmc_local_program_number_to_global, 3, 0), refused(RC_NOT_AVAILABLE));
    EXPECT_EQ(told(pmc_local_program_number_to_global, 0, -1), refused(RC_NUMBER));
    EXPECT_EQ(told(pmc_local_program_number_to_global, 0, 2), refused(RC_NUMBER));
}

// ---- Commands ----------------------------------------------------------------------------------------

TEST_F(PmcInformation, AsksForVersionsAndStates)
{
    ASSERT_EQ(pmc_select_pmc(handle, 1), RC_OK);
    for (const u16 code : {0x03, 0xA5, 0xAA}) pmc.answer(code, simulator::answer_of<u32>({code * 10u}));
    machine.posted();
    EXPECT_EQ(told(pmc_get_instruction_set_version), 1650);
    EXPECT_EQ(told(pmc_get_alarm_status, 0), 30);
    EXPECT_EQ(told(pmc_get_alarm_status, -2), 30);
    EXPECT_EQ(told(pmc_get_common_memory_group, -1), 1700);
    EXPECT_EQ(machine.posted(), "PMC A5(1); PMC 03(); PMC 03(1); PMC AA(1)");
    EXPECT_EQ(told(pmc_get_common_memory_group, -2), refused(RC_NOT_AVAILABLE));
    EXPECT_EQ(told(pmc_get_common_memory_group, 3), refused(RC_NOT_AVAILABLE));
    EXPECT_EQ(told(pmc_get_alarm_status, 3), refused(RC_NOT_AVAILABLE));
    EXPECT_EQ(machine.posted(), "");

    std::array<u8, 12> version{};
    std::array<u8, 192> info{};
    for (const int missing : {0, 1}) {
        pmc.answer(0x01, simulator::answer_of(std::vector<u8>(12 - missing, 1)));
        pmc.answer(0xCC, simulator::answer_of(std::vector<u8>(192 - missing, 2)));
        const i16 result = missing ? RC_SYSTEM : RC_OK;
        machine.expect(pmc_read_pmc_software_version(handle, version.data()), "PMC 01(1)", result);
        machine.expect(pmc_read_iochain_alarm_info(handle, info.data()), "PMC CC()", result);
    }
    EXPECT_EQ(version.back(), 1);
    EXPECT_EQ(info.back(), 2);
}

struct Message {
    u16 count, next;
    std::string text;
};

simulator::Answer answer_of(const Message& message)
{
    std::vector<u16> head{message.count, message.next};
    simulator::Answer answer = simulator::answer_of(head);
    const auto text = std::as_bytes(std::span(message.text));
    answer.data.insert(answer.data.end(), text.begin(), text.end());
    return answer;
}

TEST_F(PmcInformation, ReadsAlarmMessagesUntilThereAreNoMore)
{
    const std::string long_text(200, 'x');
    const std::vector<Message> messages = {{1, 6, "DOOR OPEN"}, {1, 7, long_text}, {1, 0xFFFF, "OIL"}};
    pmc.on(0x02, [&](const auto& posted) { return answer_of(messages.at(posted.command.params[1] - 5)); });
    ASSERT_EQ(pmc_set_language(handle, 14), RC_OK);
    EXPECT_EQ(pmc_set_language(handle, 15), RC_NUMBER);

    for (const u16 room : {2, 4}) {
        char texts[5][128] = {"", "", "", "kept", "kept"};
        u16 count = room, next = 0;
        EXPECT_EQ(pmc_rdalmmsg(handle, 5, &count, &next, texts), RC_OK);
        EXPECT_EQ(count, std::min<u16>(room, 3));
        EXPECT_EQ(next, room == 2 ? 7 : 0xFFFF);
        EXPECT_STREQ(texts[0], "DOOR OPEN");
        EXPECT_EQ(texts[1], std::string(127, 'x'));
        EXPECT_STREQ(texts[2], room == 2 ? "" : "OIL");
        EXPECT_STREQ(texts[3], "kept");
        EXPECT_EQ(pmc.posted.back().command.params[2], 14u);
    }
}

TEST_F(PmcInformation, KeepsTheMessagesBeforeAFailure)
{
    pmc.on(0x02, [](const auto& posted) {
        return posted.command.params[1] == 1 ? answer_of(Message{1, 2, "OIL"})
                                             : simulator::refused(RC_REJECTED);
    });
    char texts[3][128] = {};
    u16 count = 3, next = 0;
    EXPECT_EQ(pmc_rdalmmsg(handle, 1, &count, &next, texts), RC_REJECTED);
    EXPECT_EQ(count, 1);
    EXPECT_EQ(next, 2);

    pmc.answer(0x02, answer_of(Message{0, 0, ""})); // there are none
    count = 3;
    EXPECT_EQ(pmc_rdalmmsg(handle, 1, &count, &next, texts), RC_OK);
    EXPECT_EQ(count, 0);

    machine.posted();
    for (const auto& [start, room] : {std::pair<i16, u16>{0, 1}, {-5, 9}, {5, 0}}) {
        count = room;
        machine.expect(pmc_rdalmmsg(handle, start, &count, &next, texts), "", RC_DATA);
    }
}

TEST_F(PmcInformation, ReadsAlarmNumbers)
{
    std::array<u32, 4> numbers{};
    u32 read = 0;
    const struct {
        std::vector<u32> answer;
        i16 result;
        u32 read;
        std::array<u32, 4> numbers;
    } cases[] = {
        {{2, 11, 12}, RC_OK, 2, {11, 12}},
        {{3, 11, 12, 13}, RC_OK, 3, {11, 12}},
        {{2, 11}, RC_SYSTEM, 0, {}},
        {{0x40000000}, RC_SYSTEM, 0, {}}, // 4 + 4 n has 33 bits
        {{}, RC_SYSTEM, 0, {}},
    };
    for (const auto& expected : cases) {
        numbers = {};
        pmc.answer(0xB4, simulator::answer_of(expected.answer));
        machine.expect(pmc_read_alarm_number(handle, 2, &read, numbers.data()), "PMC B4(2)", expected.result);
        EXPECT_EQ(read, expected.read);
        EXPECT_EQ(numbers, expected.numbers);
    }
    machine.expect(pmc_read_alarm_number(handle, 0, &read, numbers.data()), "", RC_LENGTH);
}

// ---- Without a handle --------------------------------------------------------------------------------

TEST(PmcWithoutAHandle, KnowsPathsForEverAndAreasWhileTheNodeIsOpen)
{
    const auto unit_types = [] {
        u32 count = 0;
        std::vector<u32> types(PMC_PATHS, 0);
        EXPECT_EQ(pmc_get_number_of_pmc_path(&count), RC_OK);
        EXPECT_EQ(pmc_get_pmc_path_types(types.data()), RC_OK);
        types.resize(count);
        return types;
    };
    Machine machine({.pmc_paths = 2});
    PmcAreaEntry area{};
    const std::jthread other_reader([](std::stop_token ended) {
        for (PmcAreaEntry area{}; !ended.stop_requested();) pmc_lookup_area_info(0, 'X', 0, area);
    });
    for (int times = 0; times < 2; ++times) {
        u16 handle;
        ASSERT_EQ(cnc_allclibhndl(&handle), RC_OK);
        EXPECT_EQ(unit_types(), (std::vector<u32>{1, 2}));
        EXPECT_EQ(pmc_lookup_area_info(1, 'R', 1499, area), RC_OK);
        EXPECT_EQ(area.address, machine.controller.pmc().area(1, 'R').address);
        EXPECT_EQ(pmc_lookup_area_info(1, 'R', 1500, area), RC_NUMBER);
        EXPECT_EQ(pmc_lookup_area_info(1, 'Q', 0, area), RC_ATTRIBUTE);
        EXPECT_EQ(pmc_lookup_area_info(5, 'R', 0, area), RC_ATTRIBUTE);
        EXPECT_EQ(pmc_lookup_area_info(6, 'R', 0, area), RC_NOT_AVAILABLE);

        ASSERT_EQ(cnc_freelibhndl(handle), RC_OK);
        EXPECT_EQ(unit_types(), (std::vector<u32>{1, 2}));
        EXPECT_EQ(pmc_lookup_area_info(1, 'R', 0, area), RC_ATTRIBUTE);
    }
}

TEST(PmcWithoutAHandle, NeedsPlacesToWriteTo)
{
    EXPECT_EQ(pmc_get_number_of_pmc_path(nullptr), RC_DATA);
    EXPECT_EQ(pmc_get_pmc_path_types(nullptr), RC_DATA);
    EXPECT_EQ(pmc_get_font_information(nullptr), RC_DATA);
    const u32* fonts = nullptr;
    ASSERT_EQ(pmc_get_font_information(&fonts), RC_OK);
    EXPECT_EQ(*fonts, 0u);
}

} // namespace
} // namespace kalep::test
