#include <kalep/program_text.h>

#include "cnc/programs/card.h"
#include "core/node_work_area.h"
#include "support/machine.h"

using namespace kalep;
using simulator::Answer;
using test::Machine;

namespace
{

constexpr char PATH[] = "//STORAGE/O12";

// What a call reads, with its counts before it.
template <typename Read>
std::string lines_read(Read read, u32 lines, u32 length, i16 wanted = RC_OK)
{
    std::vector<char> text(std::max(length, 1u)); // the sanitizer watches its end
    EXPECT_EQ(read(text.data(), &lines, &length), wanted);
    return std::to_string(lines) + ": " + std::string(text.data(), length);
}

// The first time another answer.
simulator::Handler at_first(const Answer& answer, simulator::Handler later)
{
    return [=, first = true](KernelQueueEntry& entry) mutable -> std::optional<Answer> {
        return std::exchange(first, false) ? answer : later(entry);
    };
}

constexpr u16 WORKS_ITSELF = 41; // as a status: RC_MODE with detail 1

} // namespace

TEST(ProgramText, IsReadByLines)
{
    Machine machine;
    machine.controller.programs[12] = "O12\nG00 X0\nM30\n";
    const u16 h = machine.handle();
    const auto from = [&](u32 line) {
        return [=](char* text, u32* lines, u32* length) {
            return cnc_rdpdf_line(h, PATH, line, text, lines, length);
        };
    };
    EXPECT_EQ(lines_read(from(0), 100, 100), "4: O12\nG00 X0\nM30\n%");
    EXPECT_EQ(lines_read(from(1), 1, 100), "1: G00 X0\n");
    EXPECT_EQ(lines_read(from(0), 100, 8), "1: O12\nG00 ");
    EXPECT_EQ(lines_read(from(0), 100, 0), "0: ");

    std::string program = "O12\n"; // longer than the ring of its stream
    for (int i = 0; i < 300; ++i) program += "N" + std::to_string(i) + " G01 X1.5\n";
    machine.controller.programs[12] = program;
    EXPECT_EQ(lines_read(from(0), 1000, 10000), "302: " + program + "%");

    // Behind a zero byte the rest of a segment is dropped.
    machine.controller.on(0x208F, simulator::stream_of(std::string("N1\n\0N2\n", 7)));
    EXPECT_EQ(lines_read(from(0), 100, 100), "1: N1\n" + std::string(1, '\0'));

    machine.controller.on(0x208F, simulator::stream_of("%REST"));
    EXPECT_EQ(lines_read(from(0), 100, 100), "1: %");

    // A "%" in a comment is text. Comments end with their line.
    const std::string commented = "O12\n(50% (" + std::string(1000, 'A') + ") %)\n(OPEN %\nM30\n%";
    machine.controller.on(0x208F, simulator::stream_of(commented + "REST"));
    EXPECT_EQ(lines_read(from(0), 100, 2000), "5: " + commented);

    u32 lines = 5, length = 7;
    char text[7];
    machine.controller.answer(0x208F, simulator::refused(RC_DATA));
    EXPECT_EQ(cnc_rdpdf_line(h, PATH, 0, text, &lines, &length), RC_DATA);
    EXPECT_EQ(lines, 5u);
    EXPECT_EQ(length, 7u);
}

TEST(ProgramText, IsReadInTheWaysThatCallersKnow)
{
    Machine machine;
    machine.controller.programs[12] = "O12\nM30\n";
    machine.controller.on(0x2112, simulator::stream_of("%"));
    const u16 h = machine.handle();
    HandleRecord& record = machine.record();
    char text[100];
    u32 lines, length;
    const auto expect = [&](auto call, std::string_view requests) {
        lines = 9;
        length = sizeof text;
        machine.expect(call(), requests);
        EXPECT_EQ(text[length - 1], '%');
    };
    const auto all = [&] { return std::tuple(2, text, &lines, &length); };
    const auto by_path = [&](auto function) {
        return [=] { return std::apply(function, std::tuple_cat(std::tuple(h, PATH), all())); };
    };
    const auto by_number = [&](auto function) {
        return [=] { return std::apply(function, std::tuple_cat(std::tuple(h, 12), all())); };
    };
    expect(by_path(cnc_rdpdf_line), "208F(2, 9, flags C0, type 4) //STORAGE/O12[244]");
    expect(by_path(cnc_rdpdf_line_bgedt), "2112(2, 9, flags 40, type 4) //STORAGE/O12[244]");
    expect(by_path(cnc_rdpdf_execline), "208F(2, 9, 1, flags C0, type 4) //STORAGE/O12[244]");
    record.options[OPTION_LINES_FLAG] = 0;
    expect(by_number(cnc_rdprogline), "208F(2, 9, flags A0, type 4) O12[244]");
    for (const auto function : {cnc_rdprogline2, cnc_rdprogdata}) {
        expect(by_number(function), "208F(2, 9, flags A0, type 4) O12[244]");
        EXPECT_EQ(record.options[OPTION_LINES_FLAG], 1);
    }
    expect(by_path(cnc_rdpdf_line2), "208F(2, 9, flags 80, type 4) //STORAGE/O12[244]");
    EXPECT_EQ(record.options[OPTION_LINES_FLAG], 1);

    // The controller marks some texts of executed programs.
    machine.controller.on(0x208F, [send = simulator::stream_of("%")](KernelQueueEntry& entry) {
        entry.answer_byte = 0x40;
        return send(entry);
    });
    EXPECT_EQ(by_path(cnc_rdpdf_execline)(), 16);
    EXPECT_EQ(by_path(cnc_rdpdf_line)(), RC_OK);
}

TEST(ProgramText, ThatDoesNotComeIsNoSuccess)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.record().options[LIBOPT_REQUEST_TIMING] = 1;
    machine.record().options[LIBOPT_REQUEST_TIMEOUT] = 2;
    machine.controller.on(0x208F, [](KernelQueueEntry& entry) -> std::optional<Answer> {
        entry.stream_state = 1;
        return {};
    });
    char text[100];
    u32 lines = 9, length = sizeof text;
    EXPECT_EQ(cnc_rdpdf_line(h, PATH, 0, text, &lines, &length), RC_TIMEOUT);
    EXPECT_EQ(length, 0u);
}

// Reading, editing and searching choose the command by the same rule.
TEST(ProgramText, IsHandledByQuickerCommandsWhereTheControllerHasThem)
{
    Machine machine;
    machine.controller.programs[12] = "O12\n";
    const u16 h = machine.handle();
    HandleRecord& record = machine.record();
    u32& capabilities = record.node_work_area->config.capability_bits;
    const auto speed_up = [&] {
        const u32 on = 1;
        EXPECT_EQ(cnc_setlibopt(h, LIBOPT_PROG_LEDT_SPUP, &on, sizeof on), RC_OK);
    };
    capabilities = 0;
    speed_up();
    machine.expect(cnc_pdf_delline(h, PATH, 9, 1), "2091(9, 1, flags 80, type 4) //STORAGE/O12[244]");
    capabilities = 0x20;
    machine.expect(cnc_pdf_delline(h, PATH, 9, 1), "2091(9, 1, flags 80, type 4) //STORAGE/O12[244]");
    speed_up();
    machine.expect(cnc_pdf_delline(h, PATH, 9, 1), "2239(9, 1, flags 80, type 4) //STORAGE/O12[244]");
    machine.expect(cnc_wrpdf_line(h, PATH, 9, "AB", 2), "2237(9, flags 80, type 4) //STORAGE/O12[244] AB");
    char text[100];
    u32 lines = 9, length = sizeof text;
    machine.expect(cnc_rdpdf_line(h, PATH, 0, text, &lines, &length),
                   "2238(0, 9, flags C0, type 4) //STORAGE/O12[244]");

    const auto busy_at_first = at_first({.status = WORKS_ITSELF}, simulator::stream_of("%"));
    machine.controller.on(0x208F, busy_at_first);
    machine.controller.answer(0x2238, simulator::refused(RC_NOT_AVAILABLE));
    machine.posted();
    lines = 9;
    machine.expect(cnc_rdpdf_line(h, "O12", 0, text, &lines, &length),
                   "2238(0, 9, flags C0, type 4) O12[244]; 208F(0, 9, flags C0, type 4) O12[244]; "
                   "208F(0, 9, flags C0, type 4) O12[244]");
    EXPECT_EQ(length, 1u);
    machine.expect(cnc_pdf_delline(h, "O12", 9, 1), "2091(9, 1, flags 80, type 4) O12[244]");
}

TEST(ProgramText, IsEdited)
{
    Machine machine;
    machine.controller.programs[12] = "O12\nG00 X0\nM30\n";
    for (const u16 command : {0x2168, 0x2169, 0x216A}) machine.controller.answer(command, {});
    const u16 h = machine.handle();
    HandleRecord& record = machine.record();

    EXPECT_EQ(cnc_pdf_delline(h, PATH, 1, 1), RC_OK);
    EXPECT_EQ(cnc_wrpdf_line(h, PATH, 1, "G01 X5\nG01 X6\n(more)", 14), RC_OK);
    EXPECT_EQ(machine.controller.programs[12], "O12\nG01 X5\nG01 X6\nM30\n");

    record.options[LIBOPT_PROG_CHECK_CMNT] = 1;
    machine.posted();
    machine.expect(cnc_wrprogline(h, 12, 3, "A", 1), "208C(3, flags E0, type 4) O12[244] A");
    machine.expect(cnc_delprogline(h, 12, 3, 1), "2091(3, 1, flags A0, type 4) O12[244]");
    machine.expect(cnc_wrpdf_char(h, "O12", 3, 4, "AB", 2), "2168(3, 4, flags 80, type 4) O12[244] AB");
    machine.expect(cnc_pdf_delchar(h, "O12", 3, 4, 5), "2169(3, 4, 5, flags 80, type 4) O12[244]");
    machine.expect(cnc_pdf_replacechar(h, "O12", 3, 4, 5, "AB", 2),
                   "216A(3, 4, 5, flags 80, type 4) O12[244] AB");
    machine.expect(cnc_wrpdf_line(h, "O12", 3, "", 0), "208C(3, flags C0, type 4) O12[244]");
    machine.controller.on(0x2169, at_first({.status = WORKS_ITSELF}, [](auto&) { return Answer{}; }));
    EXPECT_EQ(cnc_pdf_delchar(h, PATH, 3, 4, 5), RC_OK);
    EXPECT_EQ(machine.controller.count(0x2169), 2);
}

TEST(ProgramText, RefusesEditsThatCouldMeanSomethingElse)
{
    Machine machine;
    const u16 h = machine.handle();
    HandleRecord& record = machine.record();
    const std::string text(1741, 'A'), path(245, 'A');
    const struct {
        std::function<i16()> call;
        u16 detail;
    } cases[] = {
        {[&] { return cnc_wrpdf_line(h, PATH, 0, text.data(), 1741); }, 3},
        {[&] { return cnc_wrpdf_line(h, PATH, 0, text.data(), -1); }, 3},
        {[&] { return cnc_wrprogline(h, 12, 0, text.data(), -1); }, 3},
        {[&] { return cnc_wrpdf_char(h, PATH, 0, 0, text.data(), 717); }, 3},
        {[&] { return cnc_wrpdf_char(h, PATH, 0, 0, text.data(), -1); }, 3},
        {[&] { return cnc_pdf_replacechar(h, PATH, 0, 0, 1, text.data(), 717); }, 3},
        {[&] { return cnc_wrpdf_line(h, path.c_str(), 0, "", 0); }, 1},
        {[&] { return cnc_pdf_delline(h, path.c_str(), 0, 1); }, 1},
        {[&] { return cnc_pdf_delchar(h, path.c_str(), 0, 0, 1); }, 1},
    };
    for (const auto& [call, detail] : cases) {
        record.detail_error = 0;
        machine.expect(call(), "", RC_DATA);
        EXPECT_EQ(record.detail_error, detail);
    }
    machine.controller.answer(0x208C, {});
    EXPECT_EQ(cnc_wrpdf_line(h, PATH, 0, text.data(), 1740), RC_OK); // fills the request

    // Signs that end a line elsewhere.
    machine.controller.answer(0x208C, {.status = 9});
    const std::pair<std::string, u16> texts[] = {
        {"A;B:", 3}, {"A:B;", 2}, {"A\\", 1}, {"AB", 0}, {std::string(200, 'A') + ";", 0}};
    for (const auto& [written, sign] : texts) {
        EXPECT_EQ(cnc_wrprogline(h, 12, 0, written.data(), written.size()), RC_DATA);
        EXPECT_EQ(record.detail_error, 5);
        EXPECT_EQ(record.detail_error2, sign) << written;
    }
}
