/*
 * Runs in_pieces on scripted answers, to check which pieces it asks for, when it stops and what
 * count and result it leaves. The settings decide whether a short, empty or refused piece is the
 * end. ask_list and tell_list, which yield such a piece from one request, are run against prepared
 * answers of the simulated controller and must count only the records that were exchanged.
 */
#include <vector>

#include "core/link/pieces.h"
#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

TEST(Pieces, EndAsTheirSettingsSay)
{
    using Asked = std::vector<std::vector<u32>>; // {done, n}
    // Each step is what one call returns: a result, a count and, if true follows, the wish to
    // stop. A piece is the least of .of, what is left and the way to the next multiple of .within:
    // with 80 and 85, 100 are asked for as 80, 5 and 15. Once an earlier piece went well, the
    // result in .end turns into RC_OK and the count of that piece is dropped, so {3, 2} after 4
    // leaves 4.
    const struct {
        const char* what;
        i32 count;
        Pieces pieces;
        std::vector<Piece> steps;
        Asked asked;
        i16 result;
        i32 count_after;
    } cases[] = {
        {"none wanted", 0, {4}, {}, {}, RC_LENGTH, 0},
        {"a negative count", -3, {4}, {}, {}, RC_LENGTH, -3},
        {"all", 9, {4}, {{0, 4}, {0, 4}, {0, 1}}, {{0, 4}, {4, 4}, {8, 1}}, RC_OK, 9},
        {"a short piece is the last", 9, {4}, {{0, 4}, {0, 3}}, {{0, 4}, {4, 4}}, RC_OK, 7},
        {"more than wanted", 5, {4}, {{0, 9}, {0, 9}}, {{0, 4}, {4, 1}}, RC_OK, 5},
        {"until an empty one",
         9,
         {.of = 4, .until_empty = true},
         {{0, 2}, {0, 4}, {0, 1}, {0, 0}},
         {{0, 4}, {2, 4}, {6, 3}, {7, 2}},
         RC_OK,
         7},
        {"until the answer says so", 9, {4}, {{0, 4}, {0, 4, true}}, {{0, 4}, {4, 4}}, RC_OK, 8},
        {"cut twice",
         100,
         {.of = 80, .within = 85},
         {{0, 80}, {0, 5}, {0, 15}},
         {{0, 80}, {80, 5}, {85, 15}},
         RC_OK,
         100},
        {"work areas that are smaller",
         5,
         {.of = 4, .within = 2},
         {{0, 2}, {0, 1}},
         {{0, 2}, {2, 2}},
         RC_OK,
         3},
        {"a failure tells how far it came", 9, {4}, {{0, 4}, {3, 2}}, {{0, 4}, {4, 4}}, 3, 6},
        {"or keeps the count", 9, {.of = 4, .keep_count = true}, {{0, 4}, {3, 2}}, {{0, 4}, {4, 4}}, 3, 9},
        {"the end is no failure", 9, {.of = 4, .end = 3}, {{0, 4}, {3, 2}}, {{0, 4}, {4, 4}}, RC_OK, 4},
        {"but for the first piece", 9, {.of = 4, .end = 3}, {{3, 0}}, {{0, 4}}, 3, 0},
        {"nor is it another result", 9, {.of = 4, .end = 3}, {{0, 4}, {2, 0}}, {{0, 4}, {4, 4}}, 2, 4},
        {"any refusal", 9, {.of = 4, .end = ANY_REFUSAL}, {{0, 4}, {7, 2}}, {{0, 4}, {4, 4}}, RC_OK, 4},
        {"is no busy controller",
         9,
         {.of = 4, .end = ANY_REFUSAL},
         {{0, 4}, {-1, 0}},
         {{0, 4}, {4, 4}},
         -1,
         4},
    };
    for (const auto& c : cases) {
        Asked asked;
        i16 count = static_cast<i16>(c.count);
        const i16 result = in_pieces(&count, c.pieces, [&](u32 done, u32 n) {
            asked.push_back({done, n});
            // at() throws when in_pieces asks more often than the case has steps, so one call too
            // many fails the test.
            return c.steps.at(asked.size() - 1);
        });
        EXPECT_EQ(result, c.result) << c.what;
        EXPECT_EQ(count, c.count_after) << c.what;
        EXPECT_EQ(asked, c.asked) << c.what;
    }
}

struct Pair {
    u16 a, b;
    bool operator==(const Pair&) const = default;
};

TEST(Pieces, WriteOnlyTheRecordsThatWereAnswered)
{
    Machine machine;
    HandleRecord& record = machine.record();
    // A Pair has 4 bytes and there is room for three. The 6 bytes of three u16 make one record,
    // and the half after it is not written.
    const struct {
        simulator::Answer answer;
        i16 result;
        std::vector<Pair> records;
    } cases[] = {
        {simulator::answer_of<Pair>({{1, 2}, {3, 4}}), RC_OK, {{1, 2}, {3, 4}, {9, 9}}},
        {simulator::answer_of<u16>({1, 2, 3}, DATA_BYTES), RC_OK, {{1, 2}, {9, 9}, {9, 9}}},
        {simulator::answer_of<Pair>({{1, 1}, {2, 2}, {3, 3}, {4, 4}}), RC_OK, {{1, 1}, {2, 2}, {3, 3}}},
        {{.type = DATA_BYTES, .length = -4}, RC_OK, {{9, 9}, {9, 9}, {9, 9}}},
        {{.status = 8, .type = DATA_BYTES, .length = 4}, RC_NUMBER, {{9, 9}, {9, 9}, {9, 9}}},
    };
    for (const auto& c : cases) {
        machine.controller.answer(0x1082, c.answer);
        // No answer holds {9, 9}, so those left over are the records that were not written.
        std::vector<Pair> records(3, {9, 9});
        const Piece piece = ask_list(record, {.command = 0x1082}, std::span(records));
        EXPECT_EQ(piece.result, c.result);
        EXPECT_EQ(piece.count, 3 - std::ranges::count(records, Pair{9, 9}));
        EXPECT_EQ(records, c.records);
    }
}

TEST(Pieces, CountTheRecordsThatTheControllerTook)
{
    Machine machine;
    HandleRecord& record = machine.record();
    const Pair sent[3]{};
    // Even with a failure, the answer's length tells what was taken: 8 bytes are two Pairs of 4.
    machine.controller.answer(0x20B4, {.status = 8, .type = DATA_BYTES, .length = 8});
    const Piece refused = tell_list(record, {.command = 0x20B4}, std::span(sent));
    EXPECT_EQ(refused.result, RC_NUMBER);
    EXPECT_EQ(refused.count, 2u);

    // Nobody took what was never answered.
    record.options[LIBOPT_REQUEST_TIMING] = 1;
    record.options[LIBOPT_REQUEST_TIMEOUT] = 2;
    // Without an answer there is no length to count by, so the count is 0 though three records
    // were sent.
    machine.controller.answer(0x20B4, {.silent = true});
    const Piece lost = tell_list(record, {.command = 0x20B4}, std::span(sent));
    EXPECT_EQ(lost.result, RC_TIMEOUT);
    EXPECT_EQ(lost.count, 0u);
}

} // namespace
