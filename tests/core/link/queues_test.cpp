/*
 * Passes requests through a queue entry, with the tests setting the fields that the kernel would.
 * post_request fills the entry and changes request_toggle; while answer_toggle differs the request
 * is pending, and once both agree poll_request takes the answer and read_answer copies its data. A
 * running request can also go back and forth through continue_request without a new post. The same
 * entry holds the positions of a byte ring, whose bytes lie in its data or, with a ring_address,
 * in the controller's memory.
 */
#include "core/link/queues.h"

#include <numeric>
#include <string_view>

#include "core/handle_record.h"
#include "support/machine.h"

namespace kalep
{

namespace
{

using test::Machine;

// As 7 is odd, the values 1, 8, 15 and so on repeat only after 256 bytes, so data shifted by less
// than that are noticed.
std::vector<std::byte> pattern(std::size_t bytes)
{
    std::vector<std::byte> data(bytes);
    for (std::size_t i = 0; i < bytes; ++i) data[i] = static_cast<std::byte>(i * 7 + 1);
    return data;
}

std::span<const std::byte> text_bytes(std::string_view text)
{
    return std::as_bytes(std::span(text));
}

// ---- Requests ----------------------------------------------------------------------------------------

TEST(Queues, DataTravelByTypeAndLength)
{
    // The bytes are the length times the size of the type's unit, such as 84 for DATA_RECORDS, so
    // 2 of them give 168. DATA_NONE, the type 10 and lengths of 0 or less carry nothing.
    const struct {
        u16 type;
        i16 length;
        u32 bytes;
    } cases[] = {
        {DATA_NONE, 5, 0},
        {DATA_WORDS, 3, 12},
        {DATA_DOUBLES, 2, 16},
        {DATA_BYTES_3, 5, 5},
        {DATA_BYTES_4, 5, 5},
        {DATA_PAIRS, 3, 24},
        {DATA_QUADS, 2, 32},
        {DATA_RECORDS, 2, 168},
        {DATA_BYTES, 1984, 1984},
        {DATA_MONITORS, 2, 48},
        {10, 5, 0},
        {DATA_WORDS, 0, 0},
        {DATA_WORDS, -3, 0},
    };
    const HandleRecord record{};
    const std::vector<std::byte> sent = pattern(QUEUE_DATA_BYTES);
    for (const auto& [type, length, bytes] : cases) {
        SCOPED_TRACE(testing::Message() << type << ' ' << length);
        KernelQueueEntry entry{};
        KernelRequest request{.data_type = type, .data_length = length};
        ASSERT_EQ(post_request(record, entry, request, std::span(sent).first(bytes)), RC_OK);
        EXPECT_TRUE(std::equal(sent.begin(), sent.begin() + bytes, entry.data));
        // Nothing is written behind the data. The first condition keeps the index inside the entry
        // when they fill it.
        EXPECT_TRUE(bytes == QUEUE_DATA_BYTES || entry.data[bytes] == std::byte{});

        std::vector<std::byte> answer(QUEUE_DATA_BYTES);
        // Plays the kernel: equal toggles mark the request as answered, and the type, length and
        // data just posted come back as the answer.
        entry.answer_toggle = entry.request_toggle;
        ASSERT_TRUE(poll_request(entry, request));
        EXPECT_EQ(read_answer(entry, request, std::span(answer)), bytes);
        EXPECT_TRUE(std::equal(answer.begin(), answer.begin() + bytes, sent.begin()));
    }
}

TEST(Queues, ARequestIsPostedWhole)
{
    HandleRecord record{};
    record.options[LIBOPT_QUEUE_FLAG_BIT2] = 1;
    KernelQueueEntry entry;
    // A filling that is not zero shows what a post leaves alone: the ring positions keep
    // 0x70707070, while ring_size becomes -1 and option_flags only gains a bit, from 0x7070 to
    // 0x7074. Both toggles are equal too, so the entry is free.
    std::memset(&entry, 0x70, sizeof entry);
    const KernelRequest request{
        .arg1 = 1, .arg2 = 2, .arg3 = 3, .path_index = 4, .command = 0x1234, .flags = 6};
    ASSERT_EQ(post_request(record, entry, request, {}), RC_OK);

    const KernelQueueEntry expected{
        .answer_toggle = 0x70,
        .path_index = 4,
        .flags = 6,
        .command = 0x1234,
        .arg1 = 1,
        .arg2 = 2,
        .arg3 = 3,
        .ring_read = 0x70707070,
        .ring_write = 0x70707070,
        .ring_size = -1,
        .stream_word_b = 0x70707070,
        .option_flags = 0x7074,
        .unused = 0x7070,
    };
    EXPECT_EQ(std::memcmp(&entry, &expected, offsetof(KernelQueueEntry, data)), 0);
}

TEST(Queues, ARefusedRequestChangesNothing)
{
    const std::vector<std::byte> sent = pattern(2000);
    const struct {
        u8 request_toggle; // the answer's is 0
        i16 length;
        u32 sent;
        i16 result;
    } cases[] = {
        {0, 1985, 2000, RC_LENGTH}, // more than an entry holds
        {1, 8, 8, RC_BUSY},
    };
    const HandleRecord record{};
    for (const auto& expected : cases) {
        const KernelQueueEntry before{.request_toggle = expected.request_toggle};
        KernelQueueEntry entry = before;
        // The 5 would show in the entry if it were filled before the length and the toggles are
        // checked.
        const KernelRequest request{.arg1 = 5, .data_type = DATA_BYTES, .data_length = expected.length};
        EXPECT_EQ(post_request(record, entry, request, std::span(sent).first(expected.sent)),
                  expected.result);
        EXPECT_EQ(std::memcmp(&entry, &before, sizeof entry), 0) << expected.length;
    }
}

TEST(Queues, TogglesTellWhoseTurnItIs)
{
    const HandleRecord record{};
    // The new toggle is 1 after 0, and 0 after 1 but also after 7; it is not counted up.
    for (const auto& [before, after] : {std::pair(0, 1), {1, 0}, {7, 0}}) {
        KernelQueueEntry entry{};
        KernelRequest request{};
        entry.answer_toggle = entry.request_toggle = before;
        EXPECT_FALSE(cancel_request(entry)) << "nothing is posted";
        ASSERT_EQ(post_request(record, entry, request, {}), RC_OK);
        EXPECT_EQ(entry.request_toggle, after);
        EXPECT_FALSE(poll_request(entry, request));
        // Cancelling works only between post and answer. It marks the entry and leaves
        // request_toggle as it is, so the answer is still awaited.
        EXPECT_TRUE(cancel_request(entry));
        EXPECT_EQ(entry.cancel, 1);

        entry.answer_toggle = after;
        entry.status = 3;
        EXPECT_TRUE(poll_request(entry, request));
        EXPECT_EQ(request.status, 3);
        EXPECT_FALSE(cancel_request(entry)) << "answered meanwhile";
        // An answered entry is free again, and the new post clears the old mark, which would
        // otherwise stand against the new request.
        ASSERT_EQ(post_request(record, entry, request, {}), RC_OK);
        EXPECT_EQ(entry.cancel, 0);
    }
}

TEST(Queues, AnAnswerFillsNoMoreThanItsRoom)
{
    // 32767 records of 84 bytes would be 2752428 bytes, far beyond the entry, so the copy ends at
    // the room or at the entry's data, whichever is less. Both toggles are 0, which counts as
    // answered.
    KernelQueueEntry entry{
        .status = 1, .data_type = DATA_RECORDS, .data_length = 32767, .detail = 2, .third = 3};
    std::ranges::copy(pattern(QUEUE_DATA_BYTES), entry.data);
    for (const u32 room : {0u, 10u, QUEUE_DATA_BYTES, 3000u}) {
        // One byte more than the room, as a guard: the byte after the copied ones must stay 0xEE.
        std::vector<std::byte> answer(room + 1, std::byte{0xEE});
        KernelRequest request{};
        ASSERT_TRUE(poll_request(entry, request));
        const u32 copied = read_answer(entry, request, std::span(answer).first(room));
        EXPECT_EQ(copied, std::min(room, QUEUE_DATA_BYTES));
        EXPECT_EQ(request.data_length, 32767) << "as it was answered";
        EXPECT_TRUE(std::equal(answer.begin(), answer.begin() + copied, entry.data));
        EXPECT_EQ(answer[copied], std::byte{0xEE});
    }
}

// ---- Rings -------------------------------------------------------------------------------------------

TEST(Queues, RingsHoldOneByteLessThanTheirSize)
{
    // Pending is write minus read, modulo the size, and the room is the rest less one, since equal
    // positions mean empty. A size of -1 counts as 512: from 500 to 20, 32 bytes are pending and
    // 479 fit. A size of 0 or beyond the entry's data, or a position not below the size, makes a
    // ring that gives and takes nothing.
    const struct {
        i32 size;
        u32 read, write;
        u32 pending, room;
    } cases[] = {
        {512, 0, 0, 0, 511},   {-1, 0, 0, 0, 511},       {-1, 500, 20, 32, 479}, {10, 3, 2, 9, 0}, // full
        {1984, 5, 5, 0, 1983}, {1, 0, 0, 0, 0},          {0, 0, 0, 0, 0},                          // no ring
        {1985, 0, 5, 0, 0}, // longer than the entry
        {10, 10, 5, 0, 0},  // positions outside
        {10, 5, 10, 0, 0},     {0x7FFFFFFF, 0, 5, 0, 0},
    };
    for (const auto& ring : cases) {
        SCOPED_TRACE(testing::Message() << ring.size << ' ' << ring.read << ' ' << ring.write);
        KernelQueueEntry entry{.ring_read = ring.read, .ring_write = ring.write, .ring_size = ring.size};
        std::vector<std::byte> buffer(3000);
        EXPECT_EQ(stream_pending(entry), ring.pending);
        // The ring lies in the entry's data, so this copies the ring as well, and writing does not
        // disturb the one that is read below.
        KernelQueueEntry written = entry;
        EXPECT_EQ(stream_ring_write(written, buffer), ring.room);
        EXPECT_EQ(stream_pending(written), ring.pending + ring.room);
        EXPECT_EQ(stream_ring_read(entry, buffer), ring.pending);
        EXPECT_EQ(stream_pending(entry), 0u);
    }
}

TEST(Queues, RingsWrap)
{
    Machine machine;
    machine.open();
    constexpr CncAddress ELSEWHERE = cnc_address(16, 0x100);
    for (const CncAddress address : {CncAddress{0}, ELSEWHERE}) {
        KernelQueueEntry entry{.ring_read = 6, .ring_write = 6, .ring_size = 8, .ring_address = address};
        char text[9] = {};
        // From 6 in a ring of 8, a and b go to the end and c to g to places 0 to 4, so the next
        // place is 5. Seven of the ten letters fit.
        EXPECT_EQ(stream_ring_write(entry, text_bytes("abcdefghij")), 7u);
        EXPECT_EQ(entry.ring_write, 5u);
        EXPECT_EQ(stream_ring_read(entry, std::as_writable_bytes(std::span(text).first(3))), 3u);
        EXPECT_EQ(entry.ring_read, 1u);
        EXPECT_STREQ(text, "abc");
        EXPECT_EQ(stream_ring_read(entry, std::as_writable_bytes(std::span(text).first(8))), 4u);
        EXPECT_STREQ(text, "defg");
    }
    EXPECT_EQ(machine.controller.read<char>(ELSEWHERE), 'c');

    // A ring outside the entry has its limits too: with this size even 5 written bytes do not
    // count.
    KernelQueueEntry outside{.ring_write = 5, .ring_size = 0x200000, .ring_address = ELSEWHERE};
    EXPECT_EQ(stream_pending(outside), 0u);
}

// ---- File sessions -----------------------------------------------------------------------------------

TEST(Queues, ARunningRequestGoesBackAndForth)
{
    KernelQueueEntry entry{.request_toggle = 1, .flags = 0x10};
    const u32 word = 9;
    const KernelRequest request{.arg1 = 5, .data_type = DATA_WORDS, .data_length = 1};
    // 496 words fill the 1984 bytes of an entry, so 497 are one too many.
    const KernelRequest too_long{.arg1 = 6, .data_type = DATA_WORDS, .data_length = 497};
    EXPECT_FALSE(answer_waits(entry));
    // The bit 0x20 works as a toggle: its change announces the next turn, so 0x00 after 0x20 is
    // news just as well.
    for (const u8 answer_byte : {0x20, 0x00}) {
        entry.answer_byte = answer_byte;
        EXPECT_TRUE(answer_waits(entry));
        EXPECT_EQ(continue_request(entry, too_long, {}), RC_LENGTH);
        EXPECT_TRUE(answer_waits(entry)) << "a refused one is not handed back";
        EXPECT_EQ(continue_request(entry, request, std::as_bytes(std::span(&word, 1))), RC_OK);
        EXPECT_FALSE(answer_waits(entry));
    }
    EXPECT_EQ(entry.arg1, 5u);
    EXPECT_EQ(entry.data[0], std::byte{9});
    EXPECT_EQ(entry.flags, 0x10);
    EXPECT_TRUE(works_on_request(entry));
}

// ---- Places ------------------------------------------------------------------------------------------

TEST(Queues, OnlyThePathsOfTheNodeHaveEntries)
{
    Machine machine;
    HandleRecord& record = machine.record();
    // Lanes and kinds run from 0 to 4, and of the paths tried only 0 and 1 are there. Other
    // numbers, negative ones included, give null and not a neighbouring entry, so callers have to
    // check.
    const struct {
        int path, lane, kind;
        bool found;
    } cases[] = {
        {0, 0, 0, true},  {1, 4, 4, true},   {2, 0, 0, false},  {15, 0, 0, false}, {0, 5, 0, false},
        {0, 0, 5, false}, {-1, 0, 0, false}, {0, -1, 0, false}, {0, 0, -1, false},
    };
    for (const auto& [path, lane, kind, found] : cases)
        EXPECT_EQ(queue_entry(record, path, lane, kind) != nullptr, found)
            << path << ' ' << lane << ' ' << kind;
}

} // namespace

} // namespace kalep
