#include <gtest/gtest.h>

#include <string>

#include <kalep/kalep.h>

#include "cnc/programs/card.h"
#include "remote/connected.h"

using namespace kalep;
using simulator::Answer;
using test::Bytes;
using test::Client;
using test::Machine;
using test::operator+;

namespace
{

// What a client does with a session, and the errors that it gets: "error detail detail2" after a failure.
struct Transfers {
    Client& client;

    std::string outcome(i32 answer, i32 success = 0)
    {
        if (answer == success && client.error == RC_OK) return "ok";
        return (answer == -1 ? "" : std::to_string(answer) + ": ") + std::to_string(client.error) + " " +
               std::to_string(client.detail) + " " + std::to_string(client.detail2);
    }
    static Bytes named(u16 type, const std::string& argument, u16 path = 1)
    {
        return test::words({type, path}) + test::text(argument, argument.size() + 1);
    }

    std::string start_download(u16 type, const std::string& argument, u16 path = 1)
    {
        return outcome(eth_initiatedownload(client.area(), named(type, argument, path).data(), 0, 0,
                                            &client.error, &client.detail, &client.detail2),
                       256);
    }
    std::string send(const std::string& data)
    {
        return outcome(eth_downloadsegment(client.area(), data.data(), data.size(), 0, &client.error,
                                           &client.detail, &client.detail2));
    }
    std::string end()
    {
        return outcome(
            eth_terminatedownload(client.area(), 0, &client.error, &client.detail, &client.detail2));
    }
    std::string start_upload(u16 type, const std::string& argument, u16 path = 1)
    {
        return outcome(eth_initiateupload(client.area(), named(type, argument, path).data(), size, 0,
                                          &client.error, &client.detail, &client.detail2),
                       256);
    }
    // One segment; `more` tells whether others follow.
    std::string receive()
    {
        char buffer[1450];
        const i32 bytes = eth_uploadsegment(client.area(), buffer, 0, &more, &client.error, &client.detail,
                                            &client.detail2);
        return bytes < 0 ? "failed: " + outcome(bytes) : std::string(buffer, bytes);
    }
    std::string receive_all()
    {
        std::string data;
        do data += receive();
        while (more);
        return data;
    }

    u8 size[4] = {0xA5, 0xA5, 0xA5, 0xA5};
    u8 more = 0;
};

struct RemoteTransfers : testing::Test {
    test::Connected<> machine;
    Client& client = machine.client;
    Transfers remote{client};
};

std::string program_text()
{
    std::string text = "O1234(A PART)\n";
    for (int line = 0; line < 400; ++line) text += "N" + std::to_string(line) + "G01X1.5\n";
    return text;
}

} // namespace

TEST_F(RemoteTransfers, BringAProgramThereAndBackWhileOtherPathsAreAskedAbout)
{
    const std::string program = program_text();
    const auto ask_path_2 = [&] { EXPECT_EQ(client.ask({.command = 2, .path = 2}).result, RC_OK); };
    EXPECT_EQ(remote.start_download(0, ""), "ok");
    EXPECT_EQ(remote.start_download(0, ""), "-1 0 0"); // one at a time
    EXPECT_EQ(remote.start_upload(0, ""), "-1 0 0");
    EXPECT_EQ(remote.send(""), "ok");
    for (std::size_t sent = 0; sent < program.size(); sent += 1000) {
        EXPECT_EQ(remote.send((sent ? "" : "%\n") + program.substr(sent, 1000)), "ok");
        ask_path_2();
    }
    EXPECT_EQ(remote.receive(), "failed: 1 0 0");
    EXPECT_EQ(remote.end(), "ok");
    EXPECT_EQ(remote.end(), "1 0 0");
    EXPECT_EQ(remote.send("M30"), "1 0 0");
    EXPECT_EQ(machine.controller.programs[1234], program);

    EXPECT_EQ(remote.start_upload(0, "O1234"), "ok");
    std::string back;
    do {
        back += remote.receive();
        ask_path_2();
    } while (remote.more);
    EXPECT_EQ(back, "%\n" + program + "%");
    EXPECT_EQ(remote.receive(), "failed: 1 0 0");
}

TEST_F(RemoteTransfers, AskForWhatTheClientNames)
{
    machine.controller.answer(0x2011, {.status = 1});
    struct Case {
        u16 type;
        const char* argument;
        const char* outcome;
        const char* asked; // command and arguments
    };
    for (const auto& [type, argument, outcome, asked] : std::initializer_list<Case>{
             {0, "X1", "5 1 0", ""},
             {0, "O10-20", "5 1 0", ""},
             {0, "O99999999999", "5 1 0", ""},
             {0x8002, "0:NAME", "5 0 0", ""},
             {0x8002, "S1:NAME;", "5 10 0", ""},
             {0x8002, ":1234567890123456789012345678901234567890123456789012345678901234;", "5 0 0", ""},
             {0x8003, "NAME;", "5 0 0", ""},
             {0x8009, "5:FILE", "4 0 0", ""},
             {0x8009, "0:LONGFILENAME1", "5 1 0", ""},
             {0x8009, "FILE", "5 0 0", ""},
         }) {
        EXPECT_EQ(remote.start_upload(type, argument), outcome) << argument;
        EXPECT_EQ(machine.posted(), asked) << argument;
    }
}
