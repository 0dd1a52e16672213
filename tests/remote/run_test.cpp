#include "remote/run.h"

#include <cstring>
#include <string_view>
#include <vector>

#include <gtest/gtest.h>

using namespace kalep;

namespace
{

using Bytes = std::vector<u8>;

struct Outcome {
    PacketError error;
    Bytes answer;
    bool operator==(const Outcome&) const = default;
};

// Calls the command with such arguments and data; its answer finds so much room.
Outcome call(i16 (*command)(Call&), const RemoteRequestBlock& request, const Bytes& data, u32 room = 100)
{
    static HandleRecord record{};
    Bytes answer(room);
    Call call(record, request, std::as_bytes(std::span(data)), room);
    const i16 result = command(call);
    u32 bytes;
    const PacketError error = call.finish(result, std::as_writable_bytes(std::span(answer)), bytes);
    answer.resize(bytes);
    return {error, answer};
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
i16 count_up(HandleRecord&, u32& count, std::span<f64> numbers)
{
    ++calls;
    count = std::min<u32>(3, numbers.size());
    for (u32 i = 0; i < count; ++i) numbers[i] = i + 1;
    return RC_OK;
}

} // namespace

TEST(RemoteRun, HandsOverWhatWasSentAndSendsWhatWasWritten)
{
    constexpr auto command = run<describe, A1W, data<BYTES, 4>, A2, -1, answer<U32>, answer<U16, 2>>;
    const RemoteRequestBlock request{.arguments = {0x12345678, 0x10001}};
    const Bytes answer = {0, 0, 0, 4, 0x56, 0x78, 0, 0}; // the text ends although nobody ended it
    calls = 0;
    EXPECT_EQ(call(command, request, {'A', 'B', 'C', 'D', 'E'}), (Outcome{PacketError::none, answer}));
    EXPECT_EQ(call(command, request, {'A', 'B', 'C', 'D'}, 8), (Outcome{PacketError::none, answer}));
    EXPECT_EQ(calls, 2);
    EXPECT_EQ(call(command, request, {'A', 'B', 'C'}), (Outcome{PacketError::no_data}));
    EXPECT_EQ(call(command, request, {'A', 'B', 'C', 'D'}, 7), (Outcome{PacketError::no_room}));
    EXPECT_EQ(calls, 2); // nothing is done for a packet that fails
}

TEST(RemoteRun, SendsZerosWhereNothingWasWritten)
{
    EXPECT_EQ(call(run<store_values, data_list<VALUES>, COUNT>, {}, Bytes(80, 0xFF)).answer, Bytes{});
    EXPECT_EQ(call(run<write_nothing, answer<U32, 20>>, {}, {}).answer, Bytes(80, 0));
}

TEST(RemoteRun, HoldsListsToTheDataAndTheRoom)
{
    // Decimal numbers, and a rest that is none.
    constexpr auto store = run<store_values, data_list<VALUES>, COUNT32>;
    const Bytes sent = {0, 0, 0, 5, 0, 10, 0, 0, 0, 0, 0, 6, 0, 10, 0, 0, 0, 0, 0, 0, 0, 10, 0, 0, 1, 2, 3};
    EXPECT_EQ(call(store, {}, sent), (Outcome{PacketError::none, {0, 0, 0, 2}}));
    EXPECT_EQ(call(store, {}, {}), (Outcome{PacketError::none, {0, 0, 0, 0}}));

    const Bytes one = {0x3F, 0xF0, 0, 0, 0, 0, 0, 0}, two = {0x40, 0, 0, 0, 0, 0, 0, 0},
                three = {0x40, 8, 0, 0, 0, 0, 0, 0};
    const auto numbers = [&](Bytes bytes, const std::vector<Bytes>& numbers) {
        for (const Bytes& number : numbers) bytes.insert(bytes.end(), number.begin(), number.end());
        return Outcome{PacketError::none, bytes};
    };
    constexpr auto up_to_a2 = run<count_up, COUNT16, list<F64, A2>>;
    const auto asking = [](u32 count) { return RemoteRequestBlock{.arguments = {0, count}}; };
    EXPECT_EQ(call(up_to_a2, asking(0), {}), numbers({0, 0}, {}));
    EXPECT_EQ(call(up_to_a2, asking(2), {}, 18), numbers({0, 2}, {one, two}));
    EXPECT_EQ(call(up_to_a2, asking(5), {}), numbers({0, 3}, {one, two, three}));
    calls = 0;
    EXPECT_EQ(call(up_to_a2, asking(5), {}, 41), (Outcome{PacketError::no_room}));
    EXPECT_EQ(call(up_to_a2, asking(0x20000001), {}), (Outcome{PacketError::no_room}));
    EXPECT_EQ(calls, 0);

    constexpr auto all = run<count_up, COUNT, list<F64>>;
    EXPECT_EQ(call(all, {}, {}, 24), numbers({}, {one, two, three}));
    EXPECT_EQ(call(all, {}, {}, 23), (Outcome{PacketError::no_room}));
}
