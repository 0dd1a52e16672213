#include "cnc/programs/active_program.h"

#include <kalep/program_text.h>

#include "core/node_work_area.h"
#include "support/machine.h"

using namespace kalep;
using simulator::Answer;
using test::Machine;

namespace
{

constexpr u32 PATH_STATUS = 1, MODE = 12, MANUAL_MODE = 16, RUN_STATE = 20, STATUS_BITS = 28;
constexpr u32 EXECUTED = 137, MAIN = 212;

// The kernel names a program, or is about to.
void name_program(Machine& machine, u32 table, std::string_view path, u32 pointer, bool half_written = false)
{
    simulator::Controller& controller = machine.controller;
    controller.set<u32>(table, 0, pointer);
    controller.set<u8>(table, 4, half_written ? 3 : 2, 1);
    controller.set_text(table, table == EXECUTED ? 8 : 6, std::string(path) + '\0');
}

void tell_directly(Machine& machine)
{
    NodeWorkArea& node = *machine.record().node_work_area;
    node.config.capability_bits = 2;
    node.system.program_feature_flags[0] = 1;
}

struct Pointer {
    u32 block;
    char path[244];
};

Answer pointer_to(std::string_view path, u32 block)
{
    Pointer pointer{.block = block, .path = {}};
    copy_text(path, pointer.path);
    return simulator::answer_of(std::vector{pointer});
}

// Room as callers have it, of which the sanitizer watches the end.
using Path = std::vector<char>;
const Path ROOM(244, '?');

} // namespace

TEST(ActiveProgram, IsAskedFor)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    HandleRecord& record = machine.record();
    for (const u16 command : {0x20B0, 0x2149}) controller.answer(command, pointer_to("//STORAGE/O12", 77));
    for (const u16 command : {0x20F7, 0x2115})
        controller.answer(command, pointer_to(std::string(244, 'A'), 78));

    Path path = ROOM;
    u32 pointer = 0, number = 0;
    machine.expect(cnc_pdf_rdactpt(h, path.data(), &pointer), "20B0(flags 80)");
    EXPECT_STREQ(path.data(), "//STORAGE/O12");
    EXPECT_EQ(pointer, 77u);
    record.options[OPTION_PADDED_NAMES] = 1;
    EXPECT_EQ(cnc_pdf_rdactpt(h, path.data(), &pointer), RC_OK);
    EXPECT_STREQ(path.data(), "//STORAGE/O0012");
    machine.posted();
    machine.expect(cnc_pdf_rdprgname(h, path.data()), "2149(flags 80)");
    EXPECT_STREQ(path.data(), "//STORAGE/O12");
    machine.expect(cnc_rdactpt(h, &number, &pointer), "20B0(flags A0)");
    EXPECT_EQ(number, 12u);
    machine.expect(cnc_rdexecprgnum(h, &number), "2149(flags A0)");
    EXPECT_EQ(number, 12u);
    ProgramPointerRecord program, copy;
    for (const auto read : {cnc_rdexecpt, cnc_rdexecptm}) {
        copy = {};
        EXPECT_EQ(read(h, &program, &copy), RC_OK);
        EXPECT_EQ(copy.program, 12u);
        EXPECT_EQ(copy.pointer, 77u);
    }

    machine.posted();
    machine.expect(cnc_pdf_rdactpt_bg(h, path.data(), &pointer), "20F7()");
    EXPECT_EQ(path.data(), std::string(243, 'A')) << "always ends";
    EXPECT_EQ(pointer, 78u);
    copy_text("//STORAGE/O5", path);
    machine.expect(cnc_pdf_rdactpt_bgedt(h, path.data(), &pointer), "2115(type 4) //STORAGE/O5[244]");
    EXPECT_EQ(path.data(), std::string(243, 'A'));

    controller.answer(0x20B0, pointer_to("MDI", 0));
    EXPECT_EQ(cnc_rdactpt(h, &number, &pointer), RC_OK);
    EXPECT_EQ(number, 0xFFFFFFFF);
    for (const u32 state : {2, 13, 15}) {
        controller.set<u32>(PATH_STATUS, RUN_STATE, state);
        machine.posted();
        machine.expect(cnc_pdf_rdactpt(h, path.data(), &pointer), "", RC_REJECTED);
    }
}

TEST(ActiveProgram, IsReadWhereTheKernelTellsIt)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    tell_directly(machine);
    Path path = ROOM;
    u32 pointer = 0, number = 0;
    name_program(machine, EXECUTED, "//STORAGE/O12", 77);
    machine.expect(cnc_pdf_rdactpt(h, path.data(), &pointer), "");
    EXPECT_STREQ(path.data(), "//STORAGE/O12");
    EXPECT_EQ(pointer, 77u);
    machine.expect(cnc_rdexecprgnum(h, &number), "");
    EXPECT_EQ(number, 12u);

    // Without a program, one of them has a name all the same.
    name_program(machine, EXECUTED, "", 0);
    EXPECT_EQ(cnc_rdactpt(h, &number, &pointer), RC_REJECTED);
    EXPECT_EQ(cnc_pdf_rdprgname(h, path.data()), RC_OK);
    EXPECT_STREQ(path.data(), "");
    machine.record().options[OPTION_EMPTY_POINTER] = 1;
    EXPECT_EQ(cnc_pdf_rdactpt(h, path.data(), &pointer), RC_OK);

    // While the kernel writes the name, the call waits.
    name_program(machine, EXECUTED, "//STORAGE/O1", 1, true);
    machine.at_next_sleep([&] { name_program(machine, EXECUTED, "//STORAGE/O13", 78); });
    EXPECT_EQ(cnc_pdf_rdactpt(h, path.data(), &pointer), RC_OK);
    EXPECT_STREQ(path.data(), "//STORAGE/O13");
    name_program(machine, EXECUTED, "//STORAGE/O1", 1, true);
    EXPECT_EQ(cnc_pdf_rdactpt(h, path.data(), &pointer), -5);
    EXPECT_EQ(cnc_pdf_rdprgname(h, path.data()), -5);
    const struct {
        u32 field;
        i32 value;
        i16 active, executed;
    } cases[] = {
        {MODE, 1, RC_MODE, -5},
        {RUN_STATE, 8, RC_REJECTED, RC_REJECTED},
        {STATUS_BITS, 0x10, RC_REJECTED, RC_REJECTED},
    };
    for (const auto& [field, value, active, executed] : cases) {
        controller.set<i32>(PATH_STATUS, field, value);
        EXPECT_EQ(cnc_pdf_rdactpt(h, path.data(), &pointer), active) << field;
        EXPECT_EQ(cnc_pdf_rdprgname(h, path.data()), executed) << field;
        controller.set<i32>(PATH_STATUS, field, 0);
    }
    controller.set<i32>(PATH_STATUS, MODE, -1, -1);
    EXPECT_EQ(cnc_pdf_rdactpt(h, path.data(), &pointer), RC_MODE);
}

TEST(UvActivePoint, IsReadWithItsProgram)
{
    constexpr u32 WORDS = 262;
    const struct {
        const char* what;
        u32 machine_kind;
        std::vector<simulator::Parameter> parameters;
        i16 result;
    } cases[] = {
        {"a mill", 2, {{15645, simulator::BYTE, {0x08}}}, RC_OK},
        {"without it", 2, {{16202, simulator::BYTE, {0x40}}}, RC_CNC_CODE_9},
        {"a punch press", 11, {{16202, simulator::BYTE, {0x40}}}, RC_OK},
        {"switched off",
         11,
         {{16202, simulator::BYTE, {0x40}}, {13104, simulator::BYTE, {0x02}}},
         RC_CNC_CODE_9},
    };
    for (const auto& [what, machine_kind, parameters, result] : cases) {
        Machine machine;
        machine.controller.set_parameters(parameters);
        machine.controller.set<u32>(236, 0, machine_kind);
        machine.controller.set<u32>(WORDS, 0, 5, 6);
        name_program(machine, EXECUTED, "//STORAGE/O12", 77);
        UvActivePoint point{};
        EXPECT_EQ(cnc_rduvactpt2(machine.handle(), &point), result) << what;
        EXPECT_EQ(point.pointer, result == RC_OK ? 77u : 0u);
    }

    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set_parameters(cases[0].parameters);
    const u16 h = machine.handle();
    machine.record().options[OPTION_PADDED_NAMES] = 1;
    UvActivePoint point{};
    EXPECT_EQ(cnc_rduvactpt2(h, &point), -1) << "no table";
    name_program(machine, EXECUTED, "//STORAGE/O12", 77, true);
    EXPECT_EQ(cnc_rduvactpt2(h, &point), -5);
    controller.set<u32>(PATH_STATUS, STATUS_BITS, 0x10);
    EXPECT_EQ(cnc_rduvactpt2(h, &point), RC_REJECTED);
    controller.set<u32>(PATH_STATUS, STATUS_BITS, 0);
    machine.at_next_sleep([&] {
        name_program(machine, EXECUTED, "//STORAGE/O13", 78);
        controller.set<u32>(WORDS, 0, 5, 6);
    });
    EXPECT_EQ(cnc_rduvactpt2(h, &point), RC_OK);
    EXPECT_STREQ(point.path, "//STORAGE/O0013");
    EXPECT_EQ(point.pointer, 78u);
    EXPECT_EQ(point.words[1], 6u);
    controller.set<u32>(PATH_STATUS, MODE, 1);
    EXPECT_EQ(cnc_rduvactpt2(h, &point), RC_MODE);
}

TEST(ActiveProgram, IsSetByPathAndNumber)
{
    Machine machine;
    const u16 h = machine.handle();
    for (const u16 command : {0x20B1, 0x20F8, 0x2116})
        machine.controller.answer(command, simulator::answer_of<u32>({80}));
    u32 pointer = 77;
    machine.expect(cnc_pdf_wractpt(h, "//STORAGE/O12", 3, &pointer),
                   "20B1(3, 77, flags 80, type 4) //STORAGE/O12[244]");
    EXPECT_EQ(pointer, 80u);
    machine.record().options[OPTION_POINTER_FLAG] = 1;
    machine.expect(cnc_wractpt(h, 12, 3, &pointer), "20B1(3, 80, flags E0, type 4) O12[244]");
    machine.expect(cnc_pdf_wractpt_bg(h, "O12", 3, &pointer), "20F8(3, 80, type 4) O12[244]");
    machine.expect(cnc_pdf_wractpt_bgedt(h, "O12", 3, &pointer), "2116(3, 80, type 4) O12[244]");
    machine.expect(cnc_pdf_wractpt(h, std::string(245, 'A').c_str(), 3, &pointer), "", RC_DATA);
}

TEST(MainProgram, IsToldWhileItRuns)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.set_parameters({{11364, simulator::BYTE, {0x04}}});
    const u16 h = machine.handle();
    HandleRecord& record = machine.record();
    Path path = ROOM;
    u32 pointer = 0;
    EXPECT_EQ(cnc_pdf_rdmainpt(h, path.data(), &pointer), RC_CNC_CODE_9);
    tell_directly(machine);
    controller.set<u32>(PATH_STATUS, MODE, 1);
    EXPECT_EQ(cnc_pdf_rdmainpt(h, path.data(), &pointer), RC_MODE);
    controller.set<u32>(PATH_STATUS, MODE, 2);
    name_program(machine, MAIN, "//STORAGE/O12", 77);
    EXPECT_EQ(cnc_pdf_rdmainpt(h, path.data(), &pointer), RC_OK);
    EXPECT_STREQ(path.data(), "//STORAGE/O12");
    EXPECT_EQ(pointer, 77u);
    name_program(machine, MAIN, "", 0);
    EXPECT_EQ(cnc_pdf_rdmainpt(h, path.data(), &pointer), RC_REJECTED);
    EXPECT_EQ(record.detail_error, 2);
    name_program(machine, MAIN, "//STORAGE/O12", 77, true);
    EXPECT_EQ(cnc_pdf_rdmainpt(h, path.data(), &pointer), -5);
    controller.set<u32>(PATH_STATUS, RUN_STATE, 8);
    EXPECT_EQ(cnc_pdf_rdmainpt(h, path.data(), &pointer), RC_REJECTED);
    EXPECT_EQ(record.detail_error, 1);
}

TEST(ActiveProgram, HasAPointerWithAnOption)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    const u16 h = machine.handle();
    EXPECT_EQ(cnc_setactptopt(h, 0), RC_CNC_CODE_9);
    tell_directly(machine);
    EXPECT_EQ(cnc_setactptopt(h, 1), RC_NUMBER);
    EXPECT_EQ(cnc_setactptopt(h, 0), RC_NO_OPTION);
    constexpr u32 EXCHANGE = 150;
    const struct {
        u8 first, second;
        i16 result;
    } cases[] = {{0, 0, RC_OK}, {1, 0, RC_REJECTED}, {1, 1, RC_MODE}};
    for (const auto& [first, second, result] : cases) {
        const u8 question = controller.get<u8>(EXCHANGE, 0);
        controller.set<u8>(EXCHANGE, 0, question, question, first, second);
        machine.at_next_sleep([&] { controller.set<u8>(EXCHANGE, 1, controller.get<u8>(EXCHANGE, 0)); });
        EXPECT_EQ(cnc_setactptopt(h, 0), result);
    }
    EXPECT_EQ(cnc_setactptopt(h, 0), RC_SYSTEM); // no answer
}
