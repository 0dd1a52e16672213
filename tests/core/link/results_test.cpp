#include "core/link/results.h"

#include <memory>

#include "core/node_work_area.h"
#include "support/machine.h"

namespace kalep
{

namespace
{

constexpr u16 D = 111, E = 222; // what the detail words hold before

struct Outcome {
    i16 result;
    u16 detail_error = D, detail_error2 = E;

    bool operator==(const Outcome&) const = default;
};

void PrintTo(const Outcome& outcome, std::ostream* out)
{
    *out << outcome.result << ", detail " << static_cast<i16>(outcome.detail_error) << ", "
         << static_cast<i16>(outcome.detail_error2);
}

using Map = i16 (*)(HandleRecord&, const KernelRequest&);

Outcome outcome_of(HandleRecord& record, const KernelRequest& request, Map map = request_status_to_result)
{
    record.detail_error = D;
    record.detail_error2 = E;
    const i16 result = map(record, request);
    return {result, record.detail_error, record.detail_error2};
}

struct Expected {
    KernelRequest request;
    Outcome outcome;
};

void check(HandleRecord& record, std::span<const Expected> cases, Map map = request_status_to_result)
{
    for (const auto& [request, outcome] : cases) {
        SCOPED_TRACE(testing::Message()
                     << std::hex << request.command << std::dec << " status " << request.status << " detail "
                     << request.detail << " length " << request.data_length << " arg1 " << request.arg1);
        EXPECT_EQ(outcome_of(record, request, map), outcome);
    }
}

// Commands without rules of their own.
TEST(Results, EveryStatusHasAResult)
{
    HandleRecord record{};
    const Expected cases[] = {
        {{.command = 0x1234, .status = 0}, {RC_OK}},
        {{.command = 0x1234, .status = 9, .detail = 3}, {RC_DATA}},
        {{.command = 0x1234, .status = 18}, {RC_OK}},
        {{.command = 0x1234, .status = 36}, {RC_UNKNOWN}},
        {{.command = 0x1234, .status = 55}, {RC_BUSY}},
        {{.command = 0x1234, .status = 56}, {RC_UNKNOWN}},
        {{.command = 0x1234, .status = 0xFFFF}, {RC_UNKNOWN}},
        {{.command = 0x1234, .status = 4}, {RC_SYSTEM}},
        {{.command = 0x1004, .status = 4}, {3}},
        {{.command = 0x1004, .status = 5}, {4}},
        {{.command = 0x1004, .status = 6}, {4}},
        {{.command = 0x0060, .status = 6}, {RC_SYSTEM}}, // listed for 4 and 5 only
    };
    check(record, cases);
}

TEST(Results, CommandsReportTheirFaultInTheDetailWords)
{
    HandleRecord record{};
    const Expected cases[] = {
        {{.command = 0x20CC, .status = 13, .detail = 7}, {14, static_cast<u16>(-7)}},
        {{.command = 0x3073, .status = 3}, {4}}, // its own case, then the shared ones
        {{.command = 0x3073, .status = 5}, {5, 1}},
        {{.command = 0x2077, .status = 17, .detail = 5}, {13, 2}},
        {{.command = 0x2077, .status = 17, .detail = 6}, {13, 4}},
        {{.command = 0x2077, .status = 99}, {RC_UNKNOWN, 0}},

        // Tool data: some faults have other numbers for callers, and some have none.
        {{.command = 0x1082, .status = 9, .detail = 19}, {5, 19}},
        {{.command = 0x1082, .status = 9, .detail = 20}, {5}},
        {{.command = 0x1082, .status = 9, .detail = 77}, {8, 77}},
        {{.command = 0x1082, .status = 9, .detail = 86}, {5, 25}},
        {{.command = 0x1082, .status = 9, .detail = 113}, {5}},
        {{.command = 0x1082, .status = 9, .detail = 0xFFFF}, {5}},
        {{.command = 0x2178, .status = 9, .detail = 22, .third = 6}, {5, 4, 6}},

        // Parameters: the result depends on the detail.
        {{.command = 0x2017, .status = 22, .detail = 5}, {4, 0, 0}},
        {{.command = 0x2017, .status = 22, .detail = 8}, {3, 3, 0}},
        {{.command = 0x2017, .status = 22, .detail = 9}, {3, 0, 0}},

        // Arguments and the answered length name the refused item.
        {{.arg1 = 100, .command = 0x2001, .status = 9, .data_length = 10}, {5, 1, 91}},
        {{.arg1 = 7, .command = 0x207C, .status = 9, .data_length = -3}, {5, 1, 10}},
        {{.arg1 = 0x10000, .command = 0x207C, .status = 9}, {5, 1, 0}},
        {{.arg1 = 7, .command = 0x207D, .status = 9, .detail = 3, .third = 2}, {5, 3, 9}},
        {{.arg1 = 2, .command = 0x2043, .status = 9, .detail = 4, .data_length = -1}, {5, 4, 4}},
        {{.arg1 = 2, .command = 0x2043, .status = 9, .detail = 3, .data_length = -1}, {-6, 0, 0}},
        {{.command = 0x203D, .status = 9, .detail = 9}, {5, 1, 0xFFFF}},
        {{.command = 0x203D, .status = 9, .detail = 4, .data_length = -1}, {5, 13, 0xFFFF}},
        {{.command = 0x203D, .status = 9, .detail = 3, .data_length = -2}, {5, D, 0xFFFF}},
        {{.command = 0x203D, .status = 9, .detail = 1, .data_length = -5}, {5, D, 0xFFFF}},
        {{.arg1 = 2, .command = 0x203E, .status = 9, .detail = 2, .data_length = -3}, {5, 8, 3}},
        {{.arg1 = 2, .command = 0x203E, .status = 9, .detail = 2, .data_length = 3}, {5}},
        {{.arg1 = 2, .command = 0x203E, .status = 9, .detail = 2, .data_length = -4}, {5, 11, 12}},
        {{.arg1 = 12, .command = 0x203E, .status = 9, .detail = 3, .data_length = -4}, {5, 10, 12}},

        // Arguments decide.
        {{.arg1 = 0xFFFFFFFF, .command = 0x2026, .status = 4}, {6}},
        {{.arg1 = 5, .command = 0x2026, .status = 4}, {5}},
        {{.arg1 = 0, .command = 0x2221, .status = 2}, {1}},
        {{.arg1 = 1, .command = 0x2221, .status = 2}, {-1}},
        {{.arg3 = 3, .command = 0x307C, .status = 48}, {5, 4}},
        {{.arg3 = 5, .command = 0x307C, .status = 48}, {0}},
    };
    check(record, cases);
}

TEST(Results, AnOptionHidesTheDetailOfTheMainProgram)
{
    HandleRecord record{};
    const KernelRequest request{.command = 0x2081, .status = 9};
    EXPECT_EQ(outcome_of(record, request), (Outcome{5, 1}));
    record.options[OPTION_MAIN_PROGRAM_FLAG] = 1;
    EXPECT_EQ(outcome_of(record, request), (Outcome{5, 0}));
}

TEST(Results, LathesKeepMoreInterferenceValuesForAnEntry)
{
    const auto node = std::make_unique<NodeWorkArea>();
    HandleRecord record{.node_work_area = node.get(), .path_index = 1};
    const KernelRequest request{.arg1 = 10, .command = 0x2090, .status = 9, .data_length = -15};
    EXPECT_EQ(outcome_of(record, request), (Outcome{5, 12, 3}));
    node->path_rows[1].path_kind = 2;
    EXPECT_EQ(outcome_of(record, request), (Outcome{5, 11, 7}));
}

TEST(Results, TheStateOfThePathDecidesForSomeCommands)
{
    test::Machine machine;
    HandleRecord& record = machine.record();
    record.path_index = 1;
    const auto set_path = [&](u32 program, u32 mode, u32 run_state, u32 bits) {
        machine.controller.set<u32>(1, 44, program, 0, 0, mode, 0, run_state, 0, bits);
    };
    const KernelRequest reset{.command = 0x0057, .status = 18}, start{.command = 0x104C, .status = 24};
    const KernelRequest search{.arg1 = 1234, .command = 0x200B, .status = 11};
    const KernelRequest rewind{.command = 0x201C, .status = 17};

    set_path(1234, 1, 0, 0x01);
    EXPECT_EQ(outcome_of(record, reset), Outcome{-1});
    EXPECT_EQ(outcome_of(record, start), Outcome{15});
    EXPECT_EQ(outcome_of(record, search), Outcome{0});
    EXPECT_EQ(outcome_of(record, rewind), Outcome{12});

    set_path(1235, 3, 0, 0x11);
    EXPECT_EQ(outcome_of(record, reset), Outcome{16});
    EXPECT_EQ(outcome_of(record, start), Outcome{16});
    EXPECT_EQ(outcome_of(record, search), Outcome{7});
    EXPECT_EQ(outcome_of(record, rewind), Outcome{13});

    set_path(0, 0, 1, 0);
    EXPECT_EQ(outcome_of(record, start), Outcome{16});
    machine.controller.set<u32>(158, 44 + 20, 3); // overrules the run state
    EXPECT_EQ(outcome_of(record, start), Outcome{13});
}

TEST(Results, StreamsThatDoNotStartHaveResultsOfTheirOwn)
{
    HandleRecord record{};
    const Expected cases[] = {
        {{.command = 0x3072, .status = 0}, {RC_OK}},
        {{.command = 0x3072, .status = 3}, {4, 0}},
        {{.command = 0x3072, .status = 34}, {5, 1}},
        {{.command = 0x202B, .status = 11}, {9, 0}},
        {{.command = 0x3036, .status = 40}, {5, 1}},
        {{.command = 0x3036, .status = 4}, {-6, 0}}, // the rest as for any request
        {{.command = 0x3072, .status = 29}, {5, 3}},
        {{.command = 0x1234, .status = 18}, {RC_OK, 0}},
    };
    check(record, cases, stream_status_to_result);
    EXPECT_EQ(outcome_of(record, {.command = 0x3072, .status = 3}), Outcome{1});
}

} // namespace

} // namespace kalep
