// A remote client of the PMC for a fixture that has a `machine`, with tables of what the client gets and what
// the PMC is asked for it:
//
//     expect({{0x8017, {2}, dwords({6})}, {0x8019, {2}, dwords({7}), "PMC 03(2)"}});
#pragma once

#include <string>

#include "remote/client.h"

namespace kalep::test
{

inline constexpr u16 PMC_REQUEST = 2; // their class

// Whom they are for: the unit type of a PMC in the upper byte, the number of its program in the lower one.
inline constexpr u16 FIRST_PMC = 0x100;

template <typename Fixture>
struct WithPmcClient : Fixture {
    Client client;

    WithPmcClient()
    {
        EXPECT_GT(client.open(), 0);
        this->machine.posted();
    }

    Response ask(u16 command, const std::vector<u32>& arguments = {}, const Bytes& data = {},
                 u16 path = FIRST_PMC)
    {
        u32 a[4] = {};
        std::ranges::copy(arguments, a);
        return client.ask({command, a[0], a[1], a[2], a[3], data, path, PMC_REQUEST});
    }

    struct Exchange {
        u16 command;
        std::vector<u32> arguments;
        Bytes answer;
        std::string asked = {};
        Bytes sent = {};
    };
    void expect(const std::vector<Exchange>& exchanges, u16 path = FIRST_PMC)
    {
        for (const auto& [command, arguments, answer, asked, sent] : exchanges) {
            SCOPED_TRACE(testing::Message() << std::hex << command);
            EXPECT_EQ(ask(command, arguments, sent, path), (Response{command, RC_OK, answer}));
            EXPECT_EQ(this->machine.posted(), asked);
        }
    }
};

} // namespace kalep::test
