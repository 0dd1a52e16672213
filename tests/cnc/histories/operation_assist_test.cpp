#include <cstring>
#include <string>

#include <kalep/histories.h>

#include "support/machine.h"

using namespace kalep;
using namespace std::string_literals;
using simulator::Answer;
using simulator::answer_of;
using simulator::refused;
using test::Machine;

namespace
{

constexpr u16 COLLECT = 0x22D7, FETCH = 0x22D8;

// An item whose elements are filled with its type.
std::string item(char type, char count, u32 bytes)
{
    return std::string{type, count, 0, 0} + std::string(bytes, type);
}

void answer_data(Machine& machine, const std::string& data)
{
    machine.controller.answer(COLLECT, {});
    machine.controller.answer(FETCH, answer_of(std::vector<char>(data.begin(), data.end())));
}

TEST(OperationAssist, StartsAndStops)
{
    Machine machine;
    machine.controller.answer_unknown({});
    machine.expect(cnc_vassist_start(machine.handle()), "22D5()");
    machine.expect(cnc_vassist_stop(machine.handle()), "22D6()");
    machine.record().call.capability = 0;
    machine.expect(cnc_vassist_start(machine.handle()), "", RC_NO_OPTION);
}

TEST(OperationAssist, DeliversWholeItems)
{
    const std::string all =
        item(0, 2, 32) + item(1, 3, 24) + item(3, 1, 20) + item(4, 0, 0) + item(7, 1, 20) + item(8, 9, 8);
    const struct {
        const char* what;
        std::string data;
        u16 room;
        i16 result;
        u16 size;
    } cases[] = {
        {"all types", all, 500, RC_OK, u16(all.size())},
        {"just room enough", all, u16(all.size()), RC_OK, u16(all.size())},
        {"too little room", all, u16(all.size() - 1), RC_LENGTH, u16(all.size() - 1)},
        {"an unknown type behind them", all + item(9, 1, 4), 500, RC_OK, u16(all.size())},
        {"a rest", all + "\1\1\1", 500, RC_OK, u16(all.size())},
        {"nothing", "", 500, RC_OK, 0},
        {"a head alone", item(0, 2, 0), 500, RC_OK, 0},
        {"an item cut short", item(0, 2, 31), 500, RC_SYSTEM, 500},
        {"more elements than an answer holds", item(2, -1, 72), 500, RC_SYSTEM, 500},
    };
    Machine machine;
    for (const auto& c : cases) {
        answer_data(machine, c.data);
        u16 size = c.room, tries = 0;
        char data[500];
        std::memset(data, 'x', sizeof data);
        EXPECT_EQ(cnc_vassist_getdata(machine.handle(), &size, &tries, data), c.result) << c.what;
        EXPECT_EQ(size, c.size) << c.what;
        const u32 written = c.result == RC_OK ? size : 0;
        EXPECT_EQ(std::string(data, written), c.data.substr(0, written)) << c.what;
        EXPECT_EQ(data[written], 'x') << c.what;
    }
}

TEST(OperationAssist, HasTextsForThePc)
{
    Machine machine;
    machine.handle();
    machine.record().code_page = 1252;
    std::string texts = item(2, 2, 144);
    texts.replace(4 + 8, 4, "A\x0D\xA8\0"s.data(), 4);
    texts.replace(4 + 72 + 8, 64, std::string(64, 'B'));
    answer_data(machine, texts);
    u16 size = 148, tries = 0;
    char data[148];
    EXPECT_EQ(cnc_vassist_getdata(machine.handle(), &size, &tries, data), RC_OK);
    EXPECT_EQ(std::string(data + 12, 64), "A\xCA" + std::string(62, '\0'));
    EXPECT_EQ(std::string(data + 76, 72), std::string(8, 2) + std::string(64, 'B'));
}

TEST(OperationAssist, AsksAgainAsOftenAsWanted)
{
    Machine machine;
    const struct {
        int busy;
        u16 tries;
        i16 result;
        u16 tried;
    } cases[] = {{0, 0, RC_OK, 0},
                 {1, 0, RC_END_OF_DATA, 0},
                 {3, 5, RC_OK, 3},
                 {3, 3, RC_OK, 3},
                 {3, 2, RC_END_OF_DATA, 2}};
    for (const auto& c : cases) {
        int busy = c.busy;
        answer_data(machine, "");
        machine.controller.on(FETCH,
                              [&](auto&) -> Answer { return busy-- > 0 ? refused(RC_BUSY) : Answer{}; });
        u16 size = 0, tries = c.tries;
        EXPECT_EQ(cnc_vassist_getdata(machine.handle(), &size, &tries, &size), c.result);
        EXPECT_EQ(tries, c.tried);
    }
    machine.controller.answer(COLLECT, refused(RC_PROTECTED));
    u16 size = 0, tries = 0;
    machine.posted();
    machine.expect(cnc_vassist_getdata(machine.handle(), &size, &tries, &size), "22D7()", RC_PROTECTED);
}

} // namespace
