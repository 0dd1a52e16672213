#include <numeric>

#include <kalep/pmc_signals.h>
#include <kalep/screens.h>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

// Callers' numbers for a place.
PmcladTarget address(i32 pmc, i32 program, i32 area, i32 byte_number, i32 bit)
{
    return {pmc, program, {.address = {area, byte_number, bit}}};
}
PmcladTarget text(i32 pmc, i32 program, const char* text)
{
    return {pmc, program, {.text = text}};
}

struct LadderScreen : testing::Test {
    Machine machine;
    const u16 h = machine.handle();

    LadderScreen()
    {
        machine.controller.answer(0x226C, {});
        machine.controller.answer(0x2142, {});
        machine.controller.posted.clear(); // what the connect has asked
    }

    // The text that the controller got, without its head and terminator.
    std::string sent()
    {
        EXPECT_EQ(machine.controller.posted.size(), 2u);
        const auto& request = machine.controller.posted.front();
        EXPECT_EQ(request.entry.command, 0x226C);
        EXPECT_EQ(request.entry.data_type, DATA_BYTES_4);
        const std::vector<char> bytes = request.data<char>();
        const std::string command(bytes.begin(), bytes.end());
        EXPECT_EQ(command.substr(0, 8), std::string("PCLD\0\0\0\0", 8));
        EXPECT_EQ(command.find('\0', 8), command.size() - 1);
        EXPECT_EQ(machine.controller.posted.back().entry.arg1, 3075u);
        machine.controller.posted.clear();
        return command.substr(8, command.size() - 9);
    }
};

} // namespace

TEST_F(LadderScreen, GoesToAPlace)
{
    const std::string endless(300, 'x');
    std::string all('~' - '!' + 1, '!'); // that can stand around a text
    std::iota(all.begin(), all.end(), '!');
    const struct {
        i32 mode;
        PmcladTarget target;
        std::string command;
    } cases[] = {
        {PMCLAD_ADDRESS, address(1, 0, PMC_G, 20, 3), "\fU1\fPG\fS/G20.3/GWT"},
        {PMCLAD_ADDRESS, address(5, -1, PMC_Z, 0, 0), "\fU5\fPL1\fS/Z0.0/GWT"},
        {PMCLAD_ADDRESS, address(9, -3, PMC_X, 1000, 8), "\fUS\fPL3\fS/X1000/GWT"},
        {PMCLAD_ADDRESS, address(2, 5000, PMC_R, 7, -1), "\fU2\fP5000\fS/R7/GWT"},
        {PMCLAD_ADDRESS, address(2, -4, PMC_D, 7, 7), "\fU2\fPC\fC/D7.7/"},
        {PMCLAD_TEXT, text(3, -2, "PUMP"), "\fU3\fPL2\fS/PUMP/GWT"},
        {PMCLAD_TEXT, text(3, 0, "a/b"), "\fU3\fPG\fS!a/b!GWT"},
        {PMCLAD_TEXT, text(3, 0, "!/\""), "\fU3\fPG\fS#!/\"#GWT"},
        {PMCLAD_TEXT, text(3, 0, all.c_str()), "\fU3\fPG\fS\n" + all + "\nGWT"},
        {PMCLAD_TEXT, text(3, 0, endless.c_str()), "\fU3\fPG\fS/" + endless.substr(0, 128) + "/GWT"},
    };
    for (const auto& [mode, target, command] : cases) {
        EXPECT_EQ(cnc_pmclad_screen(h, mode, &target, nullptr), RC_OK);
        EXPECT_EQ(sent(), command);
    }
}

TEST_F(LadderScreen, ShowsAMessage)
{
    EXPECT_EQ(cnc_pmclad_screen(h, PMCLAD_MESSAGE, nullptr, nullptr), RC_OK);
    EXPECT_EQ(sent(), "");
    PmcladMessage message{"Look", 8, 15, 0};
    EXPECT_EQ(cnc_pmclad_screen(h, PMCLAD_MESSAGE, nullptr, &message), RC_OK);
    EXPECT_EQ(sent(), "MLN=8;CL=15;BG=0\nLook");

    // The longest command that there is.
    const std::string endless(300, 'x');
    message.text = endless.c_str();
    const PmcladTarget target = text(1, 2147483647, endless.c_str());
    EXPECT_EQ(cnc_pmclad_screen(h, PMCLAD_TEXT, &target, &message), RC_OK);
    const std::string longest = sent();
    EXPECT_EQ(longest.size(), 405u);
    EXPECT_EQ(longest.find('\f'), 255u);
    message.text = nullptr;
    EXPECT_EQ(cnc_pmclad_screen(h, PMCLAD_MESSAGE, nullptr, &message), RC_OK);
    EXPECT_EQ(sent(), "MLN=8;CL=15;BG=0\n");
}

TEST_F(LadderScreen, TellsWhatIsWrong)
{
    const PmcladTarget good = address(1, 0, 0, 0, 0);
    const PmcladMessage message{"", 1, 0, 0};
    const struct {
        i32 mode;
        const PmcladTarget* target;
        PmcladMessage message;
        u16 detail;
    } cases[] = {
        {3, &good, message, 1},
        {-1, nullptr, message, 1},
        {1, nullptr, message, 2},
        {2, nullptr, message, 2},
    };
    for (const auto& expected : cases) {
        machine.record().detail_error2 = 7;
        machine.expect(cnc_pmclad_screen(h, expected.mode, expected.target, &expected.message), "", RC_DATA);
        EXPECT_EQ(machine.record().detail_error, expected.detail);
        EXPECT_EQ(machine.record().detail_error2, 0);
    }
    const struct {
        i32 mode;
        PmcladTarget target;
        PmcladMessage message;
        u16 detail;
    } contents[] = {
        {2, text(1, 0, nullptr), message, 2},
        {1, address(6, 0, 0, 0, 0), message, 3},
        {1, address(0, 0, 0, 0, 0), message, 3},
        {1, address(1, -5, 0, 0, 0), message, 4},
        {1, address(1, 0, 14, 0, 0), message, 5},
        {1, address(1, 0, 65536, 0, 0), message, 5},
        {1, address(1, 0, 0, -1, 0), message, 6},
        {2, text(1, 0, "\x1F"), message, 7},
        {2, text(1, 0, "\x80"), message, 7},
        {2, text(6, 0, "x"), {"", 0, 0, 0}, 8},
        {2, text(6, 0, "x"), {"", 9, 0, 0}, 8},
        {0, good, {"", 1, 16, 0}, 9},
        {0, good, {"", 1, 0, -1}, 9},
    };
    for (const auto& expected : contents) {
        machine.expect(cnc_pmclad_screen(h, expected.mode, &expected.target, &expected.message), "", RC_DATA);
        EXPECT_EQ(machine.record().detail_error, expected.detail);
    }
    machine.controller.answer(0x226C, simulator::refused(RC_REJECTED));
    machine.expect(cnc_pmclad_screen(h, 0, nullptr, nullptr), "226C(type 4) PCLD[9]", RC_REJECTED);
}
