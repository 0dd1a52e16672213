// For tests of the PMC's functions: a controller, a handle, and answers that are made of numbers and texts.
#pragma once

#include <kalep/pmc.h>
#include <kalep/pmc_permissions.h>

#include "support/machine.h"

namespace kalep::test
{

struct PmcMachine : testing::Test {
    using Programs = std::vector<simulator::Pmc::Program>;

    Machine machine;
    simulator::Pmc& pmc = machine.controller.pmc();
    u16 h = 0;

    explicit PmcMachine(const simulator::Setup& setup = {}, const Programs& programs = {}) : machine(setup)
    {
        pmc.programs = programs;
        if (!programs.empty()) pmc.publish();
        h = machine.handle();
    }

    // The first object has the permission 100, the next one 101.
    u32 request(u32 code, u32 kind = PMC_SYMBOLS)
    {
        u32 object = 0;
        EXPECT_EQ(pmc_request_permission(h, kind, code, &object), RC_OK);
        machine.posted();
        return object;
    }
};

// Works on the second of two paths, so that commands name it: "PMC 44(1, 100)".
struct SecondPmc : PmcMachine {
    explicit SecondPmc(const Programs& programs = {}) : PmcMachine({.pmc_paths = 2}, programs)
    {
        EXPECT_EQ(pmc_select_pmc(h, 1), RC_OK);
    }
};

// On its second program, too, which commands name together with the path: "PMC 19(65537)".
struct SecondPmcProgram : SecondPmc {
    SecondPmcProgram() : SecondPmc({{0, 5}, {1, 6}, {1, 7}})
    {
        EXPECT_EQ(pmc_select_program_number(h, 1), RC_OK);
    }
};

// Answers in the PMC's own byte order:
//
//     pmc.answer(0x35, answer_of(words({5, 1}) + "OFF" + "EMERGENCY STOP"));
namespace host
{

using Bytes = std::vector<u8>;

inline Bytes words(std::initializer_list<u32> values)
{
    const auto bytes = std::as_bytes(std::span(values.begin(), values.size()));
    const auto* first = reinterpret_cast<const u8*>(bytes.data());
    return {first, first + bytes.size()};
}
inline Bytes operator+(Bytes bytes, std::string_view text) // with its terminator
{
    bytes.insert(bytes.end(), text.begin(), text.end());
    bytes.push_back(0);
    return bytes;
}

} // namespace host
} // namespace kalep::test
