#include "core/handle/diagnoses.h"

#include "core/handle/path.h"
#include "support/machine.h"

namespace kalep
{

namespace
{

using simulator::answer_of;
using test::Machine;

TEST(Diagnoses, AreAskedForThePathOrItsGroup)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set<u32>(40, 56 + 40, 3); // the group of path 2
    const struct {
        u8 kind;
        i32 value;
        const char* request;
    } cases[] = {{0, -5, "1039(path 2, type 6) 0 0 100 0"},
                 {1, 0, ""},
                 {2, 0, ""},
                 {3, -5, "1039(path 2, type 6) 0 0 106 1"},
                 {4, -5, "1039(path 2, type 6) 0 0 108 3"}};
    controller.set<u32>(68, 0, std::size(cases), std::size(cases), 100, 108);
    for (u32 row = 0; row < std::size(cases); ++row) {
        controller.set<u32>(68, 28 + 72 * row, 100 + 2 * row);
        controller.set<u8>(68, 28 + 72 * row + 51, cases[row].kind);
    }
    controller.answer(0x1039, answer_of<u32>({static_cast<u32>(-5), 0, 0, 0}, DATA_QUADS));
    HandleRecord& record = machine.record();
    const PathVisit visit(record, 1);

    i32 value;
    for (u32 row = 0; row < std::size(cases); ++row) {
        EXPECT_EQ(read_diagnosis(record, 100 + 2 * row, value), RC_OK);
        EXPECT_EQ(value, cases[row].value) << row;
        EXPECT_EQ(machine.posted(), cases[row].request);
    }

    EXPECT_EQ(read_diagnosis(record, 101, value), RC_OK);
    EXPECT_EQ(value, 0) << "the next number is another diagnosis";
    EXPECT_EQ(machine.posted(), "");
    controller.answer(0x1039, simulator::refused(RC_NOT_AVAILABLE));
    value = -5;
    EXPECT_EQ(read_diagnosis(record, 100, value), RC_NOT_AVAILABLE);
    EXPECT_EQ(value, 0);
}

TEST(Diagnoses, AreAskedTogether)
{
    Machine machine;
    HandleRecord& record = machine.record();
    machine.controller.answer(0x1039,
                              answer_of<u32>({11, 2, 0, 0, 12, static_cast<u32>(-1), 0, 0}, DATA_QUADS));
    record.options[LIBOPT_ALT_AXIS_MODE] = 1;

    ValuePair values[2] = {};
    const std::vector<WantedDiagnosis> wanted = {{&values[1], 500, 1}, {&values[0], 501, 0}};
    machine.expect(read_diag_values_by_request(record, wanted), "1039(1, type 6) 0 0 500 1 0 0 501 0");
    EXPECT_EQ(values[1], (ValuePair{11, 2}));
    EXPECT_EQ(values[0], (ValuePair{12, 0})) << "decimals are not negative";

    machine.expect(read_diag_values_by_request(record, std::vector<WantedDiagnosis>(33, wanted[0])), "",
                   RC_LENGTH);
}

} // namespace

} // namespace kalep
