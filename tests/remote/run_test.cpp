#include "remote/run.h"

#include <cstring>
#include <string_view>
#include <vector>

#include <gtest/gtest.h>

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/asan_interface.h>
#endif

#include "core/node_work_area.h"
#include "remote/numbered_values.h"

using namespace kalep;

namespace
{

using Bytes = std::vector<u8>;

const Bytes NO_ROOM = {'r'}, NO_DATA = {'d'}; // packets that fail

// Calls the command with such arguments and data; its answer finds so much room.
Bytes call(i16 (*command)(Call&), const RemoteRequestBlock& request, const Bytes& data = {}, u32 room = 100)
{
    static NodeWorkArea node{.system = {.max_axes = 3}};
    static HandleRecord record{.node_work_area = &node};
    Bytes answer(room);
    try {
        Call call(record, request, std::as_bytes(std::span(data)), room);
        const i16 result = command(call);
        answer.resize(call.finish(result, std::as_writable_bytes(std::span(answer))));
        return answer;
    } catch (PacketError error) {
        return error == PacketError::no_room ? NO_ROOM : NO_DATA;
    }
}

constexpr RemoteRequestBlock asking(u32 a1, u32 a2 = 0, u32 a3 = 0)
{
    return {.arguments = {a1, a2, a3}};
}

int calls;

// ---- Bodies, as they are written throughout the library ----------------------------------------------

// Takes what it is given apart: a number, a text and two arguments.
i16 describe(HandleRecord&, i16 number, const char* text, u32 second, i8 fixed, u32& length, u16* words)
{
    ++calls;
    length = std::strlen(text);
    words[0] = static_cast<u16>(number);
    words[1] = static_cast<u16>(second + fixed);
    return RC_OK;
}

// Keeps values up to the first zero.
i16 store_values(HandleRecord&, std::span<const ValuePair> values, i16* count)
{
    ++calls;
    EXPECT_EQ(*count, static_cast<i16>(values.size()));
    *count = 0;
    while (static_cast<u32>(*count) < values.size() && values[*count].value) ++*count;
    return values.empty() ? RC_OK : values[0].decimals;
}

i16 write_nothing(HandleRecord&, u32*)
{
    return RC_OK;
}

// Counts up, as far as there is room, but not beyond 3.
i16 count_up(HandleRecord&, std::span<u16> numbers, u32& count)
{
    ++calls;
    count = std::min<u32>(3, numbers.size());
    for (u32 i = 0; i < count; ++i) numbers[i] = i + 1;
    return RC_OK;
}

i16 add(HandleRecord&, i16 count, const u16* numbers, u32& sum)
{
    for (i16 i = 0; i < count; ++i) sum += numbers[i];
    return RC_OK;
}

// Deletes up to 5 tools, and tells the next one and how many were deleted.
i16 delete_tools(HandleRecord&, i32* first, u16& count)
{
    count = std::min<u16>(count, 5);
    *first += count;
    return RC_OK;
}

struct Pot {
    u32 number, tool, state;
};
i16 find_pots(HandleRecord&, std::span<Pot> pots, u32& count)
{
    for (Pot& pot : pots) pot.tool = 10 * pot.number;
    --count;
    return RC_NUMBER;
}

} // namespace

TEST(RemoteRun, HandsOverWhatWasSentAndSendsWhatWasWritten)
{
    constexpr auto command = run<describe, A1W, data<BYTES, 4>, A2, -1, answer<U32>, answer<U16, 2>>;
    const RemoteRequestBlock request = asking(0x12345678, 0x10001);
    const Bytes expected = {0, 0, 0, 4, 0x56, 0x78, 0, 0}; // the text ends although nobody ended it
    calls = 0;
    EXPECT_EQ(call(command, request, {'A', 'B', 'C', 'D', 'E'}), expected);
    EXPECT_EQ(call(command, request, {'A', 'B', 'C', 'D'}, 8), expected);
    EXPECT_EQ(calls, 2);
    EXPECT_EQ(call(command, request, {'A', 'B', 'C'}), NO_DATA);
    EXPECT_EQ(call(command, request, {'A', 'B', 'C', 'D'}, 7), NO_ROOM);
    EXPECT_EQ(calls, 2); // nothing is done for a packet that fails
}

TEST(RemoteRun, SendsZerosWhereNothingWasWritten)
{
    EXPECT_EQ(call(run<store_values, data_list<VALUES>, COUNT>, {}, Bytes(80, 0xFF)), Bytes{});
    EXPECT_EQ(call(run<write_nothing, answer<U32, 20>>, {}), Bytes(80, 0));
}

TEST(RemoteRun, HoldsListsToTheDataAndTheRoom)
{
    // Decimal numbers, and a rest that is none.
    constexpr auto store = run<store_values, data_list<VALUES>, COUNT32>;
    const Bytes sent = {0, 0, 0, 5, 0, 10, 0, 0, 0, 0, 0, 6, 0, 10, 0, 0, 0, 0, 0, 0, 0, 10, 0, 0, 1, 2, 3};
    EXPECT_EQ(call(store, {}, sent), (Bytes{0, 0, 0, 2}));
    EXPECT_EQ(call(store, {}), (Bytes{0, 0, 0, 0}));

    constexpr auto exactly_a2 = run<store_values, data_list<VALUES, A2>, COUNT>;
    EXPECT_EQ(call(exactly_a2, asking(0, 3), sent), Bytes{});
    EXPECT_EQ(call(exactly_a2, asking(0, 4), sent), NO_DATA);
    EXPECT_EQ(call(exactly_a2, asking(0, 0x20000001), sent), NO_DATA);

    // The count travels before the list, wherever the body has it.
    constexpr auto up_to_a2 = run<count_up, list<U16, A2>, COUNT32>;
    EXPECT_EQ(call(up_to_a2, asking(0, 0)), (Bytes{0, 0, 0, 0}));
    EXPECT_EQ(call(up_to_a2, asking(0, 2), {}, 8), (Bytes{0, 0, 0, 2, 0, 1, 0, 2}));
    EXPECT_EQ(call(up_to_a2, asking(0, 5)), (Bytes{0, 0, 0, 3, 0, 1, 0, 2, 0, 3}));
    calls = 0;
    EXPECT_EQ(call(up_to_a2, asking(0, 5), {}, 13), NO_ROOM);
    EXPECT_EQ(call(up_to_a2, asking(0, 0x80000001)), NO_ROOM);
    EXPECT_EQ(calls, 0);

    const Bytes one_to_three = {0, 1, 0, 2, 0, 3};
    constexpr auto all = run<count_up, list<U16>, COUNT>;
    EXPECT_EQ(call(all, {}, {}, 6), one_to_three);
    EXPECT_EQ(call(all, {}, {}, 5), NO_ROOM);
    constexpr auto what_fits = run<count_up, list<U16, ROOM>, COUNT>;
    EXPECT_EQ(call(what_fits, {}, {}, 7), one_to_three);
    EXPECT_EQ(call(what_fits, {}, {}, 5), (Bytes{0, 1, 0, 2}));
}

TEST(RemoteRun, TakesTheLengthFromARangeOrTheAxes)
{
    constexpr auto range = run<count_up, list<U16, Range{A2, A3}>, COUNT>;
    EXPECT_EQ(call(range, asking(0, 7, 8)), (Bytes{0, 1, 0, 2}));
    EXPECT_EQ(call(range, asking(0, -1, -1)), (Bytes{0, 1}));
    EXPECT_EQ(call(range, asking(0, 8, 7)), Bytes{});
    EXPECT_EQ(call(range, asking(0, 0x80000000, 0x7FFFFFFF)), NO_ROOM);
    constexpr auto for_each_axis = run<count_up, list<U16, Range{A1, A2}, AXES>, COUNT>;
    EXPECT_EQ(call(for_each_axis, asking(4, 5), {}, 12), (Bytes{0, 1, 0, 2, 0, 3}));
    EXPECT_EQ(call(for_each_axis, asking(4, 5), {}, 11), NO_ROOM);
}

TEST(RemoteRun, GivesACountByValueThatStandsBeforeItsList)
{
    const Bytes numbers = {0, 1, 0, 2, 1, 0};
    EXPECT_EQ(call(run<add, COUNT, data_list<U16>, answer<U32>>, {}, numbers), (Bytes{0, 0, 1, 3}));
}

TEST(RemoteRun, LetsBodiesChangeArguments)
{
    const RemoteRequestBlock request = asking(7, 0x10009);
    EXPECT_EQ(call(run<delete_tools, changed<A1, U32>, changed<A2W, U16>>, request),
              (Bytes{0, 0, 0, 12, 0, 5}));
    EXPECT_EQ(call(run<delete_tools, changed<A1>, changed<A2W, U16>>, request), (Bytes{0, 5}));
    EXPECT_EQ(request.arguments[0], 7u);
}

// ---- Records as a number with values behind it -------------------------------------------------------

struct Zone {
    i16 number;
    u8 shape;
    i32 corner;
};
constexpr RecordLayout ZONE = "i16 i8 x8 i32"_record;

i16 mirror_zones(HandleRecord&, std::span<const NumberedValues<3>> sent, std::span<NumberedValues<3>> answer)
{
    for (u32 i = 0; i < sent.size(); ++i) {
        Zone zone{};
        from_numbered_values<ZONE>(sent[i], zone);
        zone.number = -zone.number;
        to_numbered_values<ZONE>(zone, answer[i]);
    }
    return RC_OK;
}

TEST(RemoteRun, RepacksRecordsAsNumberedValues)
{
    constexpr auto command = run<mirror_zones, data_list<NUMBERED_VALUES<3>, 2>, list<NUMBERED_VALUES<3>, 2>>;
    const Bytes first = {0, 0, 0, 2,  0, 0, 1, 0xFF, 0, 10, 0, 3,  0, 1,
                         2, 3, 0, 10, 0, 0, 9, 9,    9, 9,  0, 10, 0, 0};
    const Bytes answer = {0xFF, 0xFF, 0xFF, 0xFE, 0xFF, 0xFF, 0xFF, 0xFF, 0, 10, 0, 0,  0, 1,
                          2,    3,    0,    10,   0,    0,    0,    0,    0, 0,  0, 10, 0, 0};
    Bytes sent = first, expected = answer;
    sent.insert(sent.end(), first.begin(), first.end());
    expected.insert(expected.end(), answer.begin(), answer.end());
    EXPECT_EQ(call(command, {}, sent), expected);
    EXPECT_EQ(call(command, {}, first), NO_DATA);
}

// ---- Functions on a Call -----------------------------------------------------------------------------

TEST(RemoteCall, SendsBackWhatABodyWroteOverAndFailedWith)
{
    static bool with_answer;
    constexpr auto command = [](Call& call) -> i16 {
        const std::span sent = call.data_list<"3*u32", Pot>();
        call.send_count(sizeof(u32));
        const std::span pots = call.list<"3*u32", Pot>(sent.size());
        std::ranges::copy(sent, pots.begin());
        const i16 result = find_pots(call.record, pots, call.count());
        return with_answer ? call.with_answer(result) : result;
    };
    const Bytes sent = {0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0};
    with_answer = false;
    EXPECT_EQ(call(command, {}, sent), Bytes{});
    with_answer = true;
    EXPECT_EQ(call(command, {}, sent), (Bytes{0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 10, 0, 0, 0, 0}));
}

#ifdef __SANITIZE_ADDRESS__
TEST(RemoteCall, ClosesWhatLiesBetweenItsRecords)
{
    constexpr auto command = [](Call& call) -> i16 {
        const u16& text = call.data<U16>();
        const char(&answer)[3] = call.answer<BYTES, char[3]>();
        const std::span list = call.list<U16>(5);
        const auto closed = [](const void* behind) { return __asan_address_is_poisoned(behind); };
        EXPECT_FALSE(closed(reinterpret_cast<const char*>(&text + 1))); // a text ends here
        EXPECT_TRUE(closed(reinterpret_cast<const char*>(&text + 1) + 1));
        EXPECT_FALSE(closed(answer + 2));
        EXPECT_TRUE(closed(answer + 3));
        EXPECT_FALSE(closed(&list.back()));
        EXPECT_TRUE(closed(&list.back() + 1));
        return RC_OK;
    };
    call(command, {}, {1, 2});
}
#endif

// ---- Rows that can't be right ------------------------------------------------------------------------

namespace
{

i16 take_word(HandleRecord&, i16)
{
    return RC_OK;
}
i16 take_number(HandleRecord&, i32)
{
    return RC_OK;
}
constexpr Pot ANY_POT{};
i16 look_at_pot(HandleRecord&, const Pot&)
{
    return RC_OK;
}
i16 write_word(HandleRecord&, u16&)
{
    return RC_OK;
}
i16 write_pots(HandleRecord&, Pot*)
{
    return RC_OK;
}
i16 write_counted(HandleRecord&, Pot*, i16*)
{
    return RC_OK;
}
i16 write_two_lists(HandleRecord&, Pot*, i16*, u16*)
{
    return RC_OK;
}
i32 answer_long(HandleRecord&)
{
    return 0;
}

} // namespace

TEST(RemoteRow, IsRefusedWhenItCannotBeRight)
{
    EXPECT_EQ(mistake_in_row<>(answer_long), Mistake::body);
    EXPECT_EQ(mistake_in_row<>(take_word), Mistake::sources);
    EXPECT_EQ((mistake_in_row<A1W, A2W>(take_word)), Mistake::sources);

    EXPECT_EQ(mistake_in_row<A1W>(take_word), Mistake::none);
    EXPECT_EQ(mistake_in_row<A1>(take_word), Mistake::width);
    EXPECT_EQ(mistake_in_row<A1W>(take_number), Mistake::width);
    EXPECT_EQ(mistake_in_row<A1W>(write_word), Mistake::width);
    EXPECT_EQ(mistake_in_row<changed<A1W>>(write_word), Mistake::none);
    EXPECT_EQ(mistake_in_row<changed<A1>>(write_word), Mistake::width);
    EXPECT_EQ((mistake_in_row<changed<A1W, U32>>(write_word)), Mistake::record);
    EXPECT_EQ(mistake_in_row<-32768>(take_word), Mistake::none);
    EXPECT_EQ(mistake_in_row<32768>(take_word), Mistake::constant);
    EXPECT_EQ(mistake_in_row<&ANY_POT>(look_at_pot), Mistake::none);
    EXPECT_EQ(mistake_in_row<&ANY_POT>(take_word), Mistake::constant);
    EXPECT_EQ(mistake_in_row<5>(look_at_pot), Mistake::constant);

    EXPECT_EQ(mistake_in_row<answer<"3*u32">>(write_pots), Mistake::none);
    EXPECT_EQ((mistake_in_row<answer<"3*u32", 2>>(write_pots)), Mistake::none);
    EXPECT_EQ((mistake_in_row<answer<U32, 3>>(write_pots)), Mistake::none);
    EXPECT_EQ(mistake_in_row<answer<"2*u32">>(write_pots), Mistake::record); // shorter
    EXPECT_EQ(mistake_in_row<answer<"4*u32">>(write_pots), Mistake::record); // longer
    EXPECT_EQ(mistake_in_row<answer<U32>>(write_word), Mistake::record);
    EXPECT_EQ((mistake_in_row<answer<U16, 2>>(write_nothing)), Mistake::record); // words, taken as a number

    EXPECT_EQ((mistake_in_row<list<"3*u32", A2W>, COUNT>(write_counted)), Mistake::none);
    EXPECT_EQ((mistake_in_row<list<"3*u32">, COUNT>(write_counted)), Mistake::none);
    EXPECT_EQ((mistake_in_row<list<"4*u32", A2W>, COUNT>(write_counted)), Mistake::record);
    EXPECT_EQ((mistake_in_row<answer<"3*u32">, COUNT>(write_counted)), Mistake::count);
    EXPECT_EQ(mistake_in_row<list<"3*u32">>(write_pots), Mistake::count);
    EXPECT_EQ((mistake_in_row<list<"3*u32">, COUNT, list<U16, 3>>(write_two_lists)), Mistake::count);
}
