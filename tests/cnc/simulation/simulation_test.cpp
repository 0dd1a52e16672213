#include <kalep/simulation.h>

#include <numeric>

#include "support/machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr u8 UNTOUCHED = 255;

// Each byte tells its place.
simulator::Answer numbered(u32 bytes)
{
    std::vector<u8> data(bytes);
    std::iota(data.begin(), data.end(), 0);
    return simulator::answer_of(data);
}

constexpr u16 ZEROS = 0xFFFF; // not from the answer
struct Field {
    u16 at, from;
    u16 bytes;
};
constexpr Field ELEMENT[] = {{0, 0, 56},     {72, 57, 1},   {73, 160, 1},  {76, 60, 72},
                             {148, 56, 1},   {149, 161, 1}, {152, 140, 4}, {160, 148, 12},
                             {172, 164, 16}, {188, 162, 2}, {192, 180, 4}, {196, 184, 2}};

template <typename Element>
void expect_element(i16(KALEP_CALL* read)(u16, Element*), u16 command, u32 answered,
                    std::vector<Field> fields)
{
    SCOPED_TRACE(command);
    Machine machine;
    const u16 h = machine.handle();
    Element element;
    std::memset(&element, UNTOUCHED, sizeof element);
    const std::vector<u8> untouched(sizeof element, UNTOUCHED);
    const auto bytes = [&] {
        const auto* first = reinterpret_cast<const u8*>(&element);
        return std::vector(first, first + sizeof element);
    };
    EXPECT_EQ(read(h, &element), RC_NOT_AVAILABLE);
    EXPECT_EQ(bytes(), untouched);

    machine.controller.answer(command, numbered(answered));
    EXPECT_EQ(read(h, &element), RC_OK);
    EXPECT_EQ(machine.controller.posted.back().entry.data_type, DATA_BYTES);
    std::vector<u8> expected = untouched;
    fields.insert(fields.end(), std::begin(ELEMENT), std::end(ELEMENT));
    for (const auto& [at, from, count] : fields) {
        const auto first = expected.begin() + at;
        if (from == ZEROS)
            std::fill_n(first, count, 0);
        else
            std::iota(first, first + count, from);
    }
    EXPECT_EQ(bytes(), expected);

    // What was not answered is 0.
    machine.controller.answer(command, numbered(4));
    EXPECT_EQ(read(h, &element), RC_OK);
    for (const auto& [at, from, count] : fields)
        std::fill_n(expected.begin() + at + (at == 0 ? 4 : 0), count - (at == 0 ? 4 : 0), 0);
    EXPECT_EQ(bytes(), expected);
}

} // namespace

TEST(Simulation, ElementsHaveTheirFieldsInCallersOrder)
{
    expect_element(anm_rdsimuelm, 0x1126, 188, {});
    expect_element(anm_rdsimuelm2, 0x112E, 244, {{200, 188, 56}});
    // The text ends with the byte 0.
    expect_element(anm_rdsimuelmactpt, 0x113F, 504,
                   {{200, 188, 16}, {216, 204, 52}, {268, ZEROS, 204}, {472, 460 % 256, 44}});
}

TEST(Simulation, AProgramIsToldByItsNumberOrItsName)
{
    Machine machine;
    for (const u16 command : {0x111F, 0x1121}) machine.controller.answer(command, {});
    const u16 h = machine.handle();
    const std::string longest(244, 'N'), too_long(245, 'N');
    machine.expect(anm_simuopen(h, 0, 70000, nullptr), "111F() 70000");
    machine.expect(anm_simuopen(h, 1, 70000, "PART"), "111F(type 4) PART");
    machine.expect(anm_simuopen(h, 255, 0, ""), "111F()");
    machine.expect(anm_simuopen(h, 1, 0, longest.c_str()), "111F(type 4) " + longest);
    machine.expect(anm_simuopen(h, 1, 0, too_long.c_str()), "", RC_LENGTH);
    machine.expect(anm_simurwd(h, 0, 7, "PART"), "1121() 7");
    machine.expect(anm_simurwd(h, 2, 7, "PART"), "1121(type 4) PART");
}

TEST(Simulation, RunsStepByStep)
{
    Machine machine;
    machine.controller.answer_unknown({});
    const u16 h = machine.handle();
    const struct {
        i16(KALEP_CALL* call)(u16);
        const char* asked;
    } steps[] = {
        {anm_simuclose, "1120()"},  {anm_simustart, "1122()"}, {anm_simustop, "1123()"},
        {anm_simuproc, "1124()"},   {anm_simusngl, "1125()"},  {anm_simustart_copyless, "1140()"},
        {cnc_msim_start, "2299()"}, {cnc_msim_end, "229A()"},  {cnc_msim_rewind, "229B()"},
    };
    for (const auto& [call, asked] : steps) machine.expect(call(h), asked);
}

TEST(Simulation, TellsTheProgramThatIsSimulated)
{
    Machine machine;
    const u16 h = machine.handle();
    std::string name(246, 'x');
    machine.expect(cnc_msim_rdprgname(h, nullptr), "", RC_DATA);
    machine.expect(cnc_msim_rdprgname(h, name.data()), "229C()", RC_NOT_AVAILABLE);
    EXPECT_EQ(name, std::string(246, 'x'));

    for (const std::string& told : {std::string("//STORAGE/O12\0WASTE", 19), std::string(248, 'N')}) {
        machine.controller.answer(0x229C, simulator::answer_of(std::vector(told.begin(), told.end())));
        machine.expect(cnc_msim_rdprgname(h, name.data()), "229C()");
        std::string expected = told.c_str();
        expected.resize(245);
        EXPECT_EQ(name, expected + 'x');
    }
}
