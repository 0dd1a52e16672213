#include <numeric>

#include <kalep/machine.h>

#include "core/tables/table.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::simulator;
using test::Machine;

// ---- Memory ------------------------------------------------------------------------------------------

namespace
{

constexpr u32 FIRST_AREA = 149, SECOND_AREA = 245, MORE = 246;
constexpr CncAddress FIRST = cnc_address(56, 0x1000), SECOND = cnc_address(56, 0x4000);

} // namespace

TEST(BoardMemory, IsReadAndWrittenInItsAreas)
{
    Machine machine;
    const u16 h = machine.handle();
    std::vector<u8> data(4096, 0xEE);
    EXPECT_EQ(cnc_rdcbmem(h, 0, 4, data.data()), RC_NO_OPTION);
    machine.controller.set<u32>(FIRST_AREA, 0, FIRST, 0x2000);
    machine.controller.set<u32>(SECOND_AREA, 0, SECOND, 0x2000);
    machine.controller.set<u32>(MORE, 0, 0, 0);

    std::iota(data.begin(), data.end(), 1);
    EXPECT_EQ(cnc_wrcbmem(h, 8, 4096, data.data()), RC_OK);
    EXPECT_EQ(machine.controller.read<u8>(FIRST + 8 + 4095), data.back());
    EXPECT_EQ(cnc_wrcbmem2(h, 101, 2, 2, data.data()), RC_OK);
    EXPECT_EQ(machine.controller.read<u16>(SECOND + 2), 0x0201);
    std::vector<u8> read(4096);
    EXPECT_EQ(cnc_rdcbmem(h, 8, 4096, read.data()), RC_OK);
    EXPECT_EQ(read, data);
    EXPECT_EQ(cnc_rdcbmem2(h, 100, 3, 1, read.data()), RC_OK);
    EXPECT_EQ(read[0], 2);
    EXPECT_EQ(cnc_rdcbmem(h, 0x2000, 4, read.data()), RC_LENGTH) << "the controller has less";
}

TEST(BoardMemory, EndsByItsLayout)
{
    Machine machine;
    machine.controller.set<u32>(FIRST_AREA, 0, FIRST, 0xFFFFFFFF);
    machine.controller.set<u32>(SECOND_AREA, 0, SECOND, 0);
    machine.controller.set<u32>(MORE, 0, 0, 0);
    const u16 h = machine.handle();
    const struct {
        bool small;
        i16 type;
        i32 start;
        u32 size;
        i16 result;
    } cases[] = {
        {false, 0, 0, 0, RC_LENGTH},          {false, 0, 0, 4097, RC_LENGTH},
        {false, 0, -1, 1, RC_NUMBER},         {false, 4, 0, 8, RC_ATTRIBUTE},
        {false, -1, 0, 8, RC_ATTRIBUTE},      {false, 104, 0, 8, RC_ATTRIBUTE},
        {false, 1, 1, 2, RC_NUMBER},          {false, 103, 4, 8, RC_NUMBER},
        {false, 0, 47185919, 1, RC_OK},       {false, 0, 47185919, 2, RC_LENGTH},
        {false, 0, 47185920, 1, RC_NUMBER},   {false, 100, 60817407, 1, RC_OK},
        {false, 100, 60817408, 1, RC_NUMBER}, {true, 0, 20971519, 1, RC_OK},
        {true, 0, 20971520, 1, RC_NUMBER},    {true, 100, 34603007, 1, RC_OK},
        {true, 100, 34603008, 1, RC_NUMBER},
    };
    u8 data[8];
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.type << ", " << c.start << ", " << c.size);
        machine.record().node_work_area->paths[0].small_c_board = c.small;
        EXPECT_EQ(cnc_rdcbmem2(h, c.type, c.start, c.size, data), c.result);
    }
}

// ---- Parameters --------------------------------------------------------------------------------------

namespace
{

// A board that answers the parameters that it is asked for, each byte the number's lower one.
struct BoardParameters : testing::Test {
    Machine machine;
    u32 most = 1000; // records in an answer
    u32 size = 8;
    const u16 h = machine.handle();
    std::vector<u8> records = std::vector<u8>(0x8000, 0xEE);

    BoardParameters()
    {
        machine.controller.on(0x105A, [this](const KernelQueueEntry& entry) -> Answer {
            std::vector<u8> answer;
            const u32 end = std::min(entry.arg2 + 1, entry.arg1 + most);
            for (u32 number = entry.arg1; number < end; ++number) answer.insert(answer.end(), size, number);
            return answer_of(answer);
        });
        machine.controller.answer(0x2070, {});
    }

    i16 read(i16 start, i16 axis, i16& end, i16& length)
    {
        return cnc_rdcbprm(h, &start, axis, &end, &length, records.data());
    }

    // Records that only have their numbers.
    void number(std::initializer_list<i16> numbers, i16 axis = 0)
    {
        u8* record = records.data();
        for (const i16 number : numbers) {
            const i16 head[] = {number, axis};
            std::memcpy(record, head, sizeof head);
            record += size;
        }
    }
};

} // namespace

TEST_F(BoardParameters, AreReadInPieces)
{
    const struct {
        u32 size;
        i16 start, axis, end;
        const char* asked;
    } cases[] = {
        {8, 0, 0, 15, "105A(0, 15)"},
        {8, 1000, 0, 1255, "105A(1000, 1119); 105A(1120, 1239); 105A(1240, 1255)"},
        {8, 2000, 3, 2000, "105A(2000, 2000, 3)"},
        {132, 2000, -1, 2010, "105A(2000, 2006, -1); 105A(2007, 2010, -1)"},
        {12, 3127, 0, 3127, "105A(3127, 3127)"},
        {12, 4000, 32, 4001, "105A(4000, 4001, 32)"},
        {260, 4000, -1, 4011,
         "105A(4000, 4002, -1); 105A(4003, 4005, -1); 105A(4006, 4008, -1); 105A(4009, 4010, -1); "
         "105A(4011, 4011, -1)"},
    };
    for (const auto& expected : cases) {
        size = expected.size;
        i16 end = expected.end, length = 0x7FFF;
        const i16 result = read(expected.start, expected.axis, end, length);
        std::string asked = machine.posted();
        for (std::size_t zeros; (zeros = asked.find(") 00")) != asked.npos;) // the announced length
            asked.erase(zeros + 1, std::min(asked.find(';', zeros), asked.size()) - zeros - 1);
        EXPECT_EQ(result, RC_OK);
        EXPECT_EQ(asked, expected.asked);
        EXPECT_EQ(end, expected.end);
        EXPECT_EQ(length, (end - expected.start + 1) * static_cast<i32>(size));
        EXPECT_EQ(records[length - 1], end & 0xFF);
        EXPECT_EQ(records[length], 0xEE);
        std::ranges::fill(records, 0xEE);
    }
}

TEST_F(BoardParameters, ShortAnswersAreContinued)
{
    most = 2;
    i16 end = 4, length = 40;
    EXPECT_EQ(read(0, 0, end, length), RC_OK);
    EXPECT_EQ(machine.controller.count(0x105A), 3);
    EXPECT_EQ(length, 40);
    EXPECT_EQ(records[39], 4);

    most = 0;
    length = 41;
    EXPECT_EQ(read(0, 0, end, length), RC_OK);
    EXPECT_EQ(length, 0);
    EXPECT_EQ(end, -1);

    machine.controller.answer(0x105A, refused(RC_REJECTED));
    end = 4, length = 40;
    EXPECT_EQ(read(0, 0, end, length), RC_REJECTED);
    EXPECT_EQ(length, 40);
    EXPECT_EQ(end, 4);
}

TEST_F(BoardParameters, OthersAreNotRead)
{
    const struct {
        i16 start, axis, end, length, result;
    } cases[] = {
        {5, 0, 4, 800, RC_NUMBER},           {999, 0, 1000, 800, RC_NUMBER}, // different thousands
        {16, 0, 16, 800, RC_NUMBER},         {-1, 0, 0, 800, RC_NUMBER},
        {5000, 0, 5000, 800, RC_ATTRIBUTE},  {0, 0, 1, 15, RC_LENGTH},
        {2000, -1, 2000, 131, RC_LENGTH},    {2000, 0, 2000, 800, RC_ATTRIBUTE}, // without an axis
        {2000, -2, 2000, 800, RC_ATTRIBUTE}, {2000, 97, 2000, 800, RC_ATTRIBUTE},
        {1000, 1, 1000, 800, RC_ATTRIBUTE},  {4032, 1, 4032, 800, RC_NUMBER},
    };
    for (const auto& c : cases) {
        i16 end = c.end, length = c.length;
        machine.expect(read(c.start, c.axis, end, length), "", c.result);
        EXPECT_EQ(length, c.length) << c.start;
    }
}

TEST_F(BoardParameters, AreWrittenInPieces)
{
    const auto sent = [&] {
        std::vector<std::pair<int, int>> pieces; // lengths and flags
        for (const Posted& request : machine.controller.posted)
            pieces.emplace_back(request.entry.data_length, request.entry.flags & 1);
        machine.controller.posted.clear();
        return pieces;
    };
    using Pieces = std::vector<std::pair<int, int>>;
    machine.controller.posted.clear();
    for (i16 i = 0; i < 250; ++i) {
        const i16 number = 1000 + i;
        std::memcpy(&records[8 * i], &number, sizeof number);
        std::memset(&records[8 * i + 2], 0, 6);
    }
    i16 length = 2005;
    EXPECT_EQ(cnc_wrcbprm(h, &length, records.data()), RC_OK);
    EXPECT_EQ(length, 2000);
    EXPECT_EQ(sent(), (Pieces{{960, 0}, {960, 0}, {80, 1}}));

    // Every 3,072 bytes end with a flag.
    size = 260;
    number({4000, 4001, 4002, 4003, 4004, 4005, 4006, 4007, 4008, 4009, 4010, 4011}, -1);
    length = 12 * 260;
    EXPECT_EQ(cnc_wrcbprm(h, &length, records.data()), RC_OK);
    EXPECT_EQ(sent(), (Pieces{{780, 0}, {780, 0}, {780, 0}, {520, 1}, {260, 1}}));

    size = 8;
    number({1000, 1001, 1001}); // one of them twice
    length = 24;
    EXPECT_EQ(cnc_wrcbprm(h, &length, records.data()), RC_OK);
    EXPECT_EQ(sent(), (Pieces{{24, 1}}));
}

TEST_F(BoardParameters, OthersAreNotWritten)
{
    const struct {
        std::initializer_list<i16> numbers;
        i16 axis, length, result;
    } cases[] = {
        {{1001, 1000}, 0, 16, RC_LENGTH}, {{1000, 1002}, 0, 16, RC_LENGTH}, {{1000, 2000}, 0, 16, RC_NUMBER},
        {{1000}, 0, 7, RC_LENGTH},        {{1000}, 0, 0, RC_LENGTH},        {{1000}, 0, -8, RC_LENGTH},
        {{1000}, 1, 8, RC_ATTRIBUTE},     {{1256}, 0, 8, RC_NUMBER},        {{5000}, 0, 8, RC_ATTRIBUTE},
    };
    for (const auto& c : cases) {
        number(c.numbers, c.axis);
        i16 length = c.length;
        machine.expect(cnc_wrcbprm(h, &length, records.data()), "", c.result);
        EXPECT_EQ(length, c.length);
    }
}
