// A machine with a remote client, for tables of what the client gets and what the controller is asked for it:
//
//     Connected<> machine;
//     machine.expect({{{.command = 327, .a1 = 2}, RC_OK, words({5}), "2111(2)"}});
#pragma once

#include "remote/call.h"
#include "remote/client.h"
#include "support/machine.h"

namespace kalep::test
{

template <typename AnyMachine = Machine>
struct Connected : AnyMachine {
    Client client;
    RecordLayout asked_data; // how the controller's data are read, unless a table says otherwise

    explicit Connected(const RecordLayout& asked_data = {}) : asked_data(asked_data)
    {
        this->handle();
        EXPECT_GT(client.open(), 0);
        this->posted();
    }

    struct Exchange {
        Request request;
        i16 result;
        Bytes data;
        const char* asked;
    };
    void expect(const std::vector<Exchange>& exchanges, const RecordLayout& data_asked)
    {
        for (const auto& [request, result, data, asked] : exchanges) {
            EXPECT_EQ(client.ask(request), (Response{request.command, result, data}));
            EXPECT_EQ(this->posted(data_asked), asked) << request.command;
        }
    }
    void expect(const std::vector<Exchange>& exchanges) { expect(exchanges, asked_data); }

    // The packet fails, and the controller isn't asked.
    void expect_failure(const Request& request, PacketError error)
    {
        EXPECT_EQ(client.ask(request), Response{}) << request.command;
        EXPECT_EQ(client.detail, static_cast<u16>(error)) << request.command;
        EXPECT_EQ(this->posted(), "");
    }
};

} // namespace kalep::test
