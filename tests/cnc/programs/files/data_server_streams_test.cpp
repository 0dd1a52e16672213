#include "cnc/programs/files/data_server_streams.h"

#include <thread>

#include <kalep/data_server.h>

#include "support/machine.h"

using namespace kalep;
using simulator::Controller;
using test::Machine;

namespace
{

constexpr CncAddress RING = Controller::DATA_SERVER.ring;
constexpr CncAddress POSITIONS = RING + offsetof(DataServerRing, read);

struct ServerMachine : Machine {
    ServerMachine()
    {
        controller.set_parameters({{9990, simulator::BYTE, {0xFF}}});
        record().node_work_area->data_server = Controller::DATA_SERVER;
    }
};

std::string long_file()
{
    std::string text;
    for (int i = 0; text.size() < 100'000; ++i) text += std::to_string(i) + '\n';
    return text;
}

} // namespace

TEST(DataServerStreams, BringAFileAndTakeItBack)
{
    ServerMachine machine;
    const u16 h = machine.handle();
    const std::string sent = long_file();
    ASSERT_EQ(cnc_dswropen(h, 5, "/PARTS/O1"), RC_OK);
    EXPECT_EQ(machine.posted(), "2249(5, type 4) /PARTS/O1[256]");
    EXPECT_EQ(cnc_dswropen(h, 5, "/PARTS/O2"), RC_BUSY);
    EXPECT_EQ(cnc_dsrdclose(h), RC_NOT_AVAILABLE);
    for (std::string_view left = sent; !left.empty();) {
        i32 size = left.size();
        const i16 result = cnc_dswrite(h, &size, left.data());
        left.remove_prefix(size);
        if (result == RC_OK) continue;
        ASSERT_EQ(result, RC_NOT_READY);
        platform::sleep(1);
    }
    EXPECT_EQ(cnc_dswrclose(h), RC_OK);
    EXPECT_EQ(machine.controller.server_files["/PARTS/O1"], sent);

    EXPECT_EQ(cnc_dsrdopen(h, "/PARTS/O2"), 14); // the server has no such file
    ASSERT_EQ(cnc_dsrdopen(h, "/PARTS/O1"), RC_OK);
    std::string received;
    char buffer[7777];
    i32 size;
    i16 result;
    while ((result = cnc_dsread(h, &(size = sizeof buffer), buffer)) != RC_END_OF_DATA) {
        ASSERT_TRUE(result == RC_OK || result == RC_NOT_READY);
        received.append(buffer, size);
        platform::sleep(1);
    }
    EXPECT_EQ(received, sent);
    EXPECT_EQ(cnc_dsread(h, &(size = 1), buffer), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_dsrdclose(h), RC_OK);
    EXPECT_EQ(cnc_dsrdclose(h), RC_NOT_AVAILABLE);
}

// The thread's handle is closed at its end, and the next one takes its place.
TEST(DataServerStreams, AreNotLeftToTheNextHandle)
{
    ServerMachine machine;
    machine.controller.server_files["F"] = "";
    u16 left = 0;
    std::thread([&] {
        ASSERT_EQ(cnc_allclibhndl(&left), RC_OK);
        EXPECT_EQ(cnc_dsrdopen(left, "F"), RC_OK);
    }).join();
    const u16 next = machine.open();
    ASSERT_EQ(next, left);
    EXPECT_EQ(cnc_dsrdopen(next, "F"), RC_OK);
}

TEST(DataServerStreams, ReadAroundTheEndOfTheRing)
{
    ServerMachine machine;
    const u16 h = machine.handle();
    Controller& controller = machine.controller;
    controller.server_files["F"] = "";
    ASSERT_EQ(cnc_dsrdopen(h, "F"), RC_OK);
    const struct {
        i16 state;
        u16 read, write;
        i32 wanted;
        i16 result;
        i32 size;
        u16 next;
        u16 detail;
    } cases[] = {
        {0, 40000, 100, 2000, RC_OK, 1060, 100},
        {-1, 40000, 100, 960, RC_OK, 960, 0}, // the end comes after the data
        {0, 5, 5, 2000, RC_NOT_READY, 0, 5},
        {-1, 5, 5, 2000, RC_END_OF_DATA, 0, 5},
        {-7, 5, 5, 2000, 14, 0, 5, 7},
        {0, 40960, 5, 2000, RC_UNKNOWN, 0, 40960},
        {0, 5, 40960, 2000, RC_UNKNOWN, 0, 5},
        {0, 5, 6, 0, RC_LENGTH, 0, 5},
    };
    controller.write<u8>(RING + offsetof(DataServerRing, data) + 99, 99);
    for (const auto& expected : cases) {
        SCOPED_TRACE(&expected - cases);
        machine.record().detail_error = 0;
        controller.write<u32>(Controller::DATA_SERVER.read_state, STREAM_RUNS);
        controller.write<i16>(RING, expected.state);
        controller.write<u16>(POSITIONS, expected.read, expected.write);
        u8 buffer[2000] = {};
        i32 size = expected.wanted;
        EXPECT_EQ(cnc_dsread(h, &size, buffer), expected.result);
        EXPECT_EQ(size, expected.size);
        EXPECT_EQ(controller.read<u16>(POSITIONS), expected.next);
        EXPECT_EQ(machine.record().detail_error, expected.detail);
        EXPECT_EQ(buffer[1059], expected.size == 1060 ? 99 : 0);
        const bool read_out = expected.result == RC_END_OF_DATA || expected.result == 14;
        EXPECT_EQ(controller.read<u32>(Controller::DATA_SERVER.read_state),
                  read_out ? STREAM_READ_OUT : STREAM_RUNS);
        EXPECT_EQ(controller.read<i16>(RING), read_out ? 0 : expected.state);
    }
    u8 byte;
    EXPECT_EQ(cnc_dsread(h, nullptr, &byte), RC_LENGTH);
}

TEST(DataServerStreams, WriteIntoTheRoomThatIsLeft)
{
    ServerMachine machine;
    const u16 h = machine.handle();
    Controller& controller = machine.controller;
    ASSERT_EQ(cnc_dswropen(h, 0, "F"), RC_OK);
    const struct {
        u32 write_state;
        i16 state;
        u16 read, write;
        i16 result;
        i32 size;
        u16 next;
        u16 detail;
    } cases[] = {
        {1, 0, 7, 7, RC_OK, 39936, 39943 % 40960},
        {3, -1, 0, 40000, RC_NOT_READY, 0, 40000},
        {3, -1, 100, 40000, RC_OK, 36, 40036},
        {1, 0, 2000, 40000, RC_OK, 1936, 976},
        {1, 0, 1025, 0, RC_OK, 1, 1},
        {1, 0, 1024, 0, RC_NOT_READY, 0, 0},
        {2, 0, 7, 7, RC_NOT_AVAILABLE, 0, 7},
        {1, -2, 7, 7, 14, 0, 7, 2},
        {1, 0, 7, 40960, RC_UNKNOWN, 0, 40960},
    };
    const std::vector<u8> data(50000, 1);
    for (const auto& expected : cases) {
        SCOPED_TRACE(&expected - cases);
        machine.record().detail_error = 0;
        controller.write<u32>(Controller::DATA_SERVER.write_state, expected.write_state);
        controller.write<i16>(RING, expected.state);
        controller.write<u16>(POSITIONS, expected.read, expected.write);
        i32 size = data.size();
        EXPECT_EQ(cnc_dswrite(h, &size, data.data()), expected.result);
        EXPECT_EQ(size, expected.size);
        EXPECT_EQ(controller.read<u16>(POSITIONS + 2), expected.next);
        EXPECT_EQ(machine.record().detail_error, expected.detail);
    }
    i32 none = 0;
    EXPECT_EQ(cnc_dswrite(h, &none, data.data()), RC_LENGTH);
    EXPECT_EQ(cnc_dsread(h, &none, &none), RC_NOT_AVAILABLE);
}

TEST(DataServerStreams, NeedTheOptionAndAPlace)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.expect(cnc_dsrdopen(h, "F"), "", RC_NO_OPTION);
    machine.controller.set_parameters({{9990, simulator::BYTE, {8}}});
    machine.expect(cnc_dsrdopen(h, "F"), "", RC_UNKNOWN);
    machine.record().node_work_area->data_server = Controller::DATA_SERVER;
    machine.expect(cnc_dswropen(h, 0, std::string(257, 'F').c_str()), "", RC_DATA);
    i32 size = 1;
    machine.expect(cnc_dsread(h, &size, &size), "", RC_NOT_AVAILABLE);
}

TEST(DataServerStreams, EndWithTheirHandle)
{
    ServerMachine machine;
    machine.controller.answer(0x224A, simulator::refused(RC_PROTECTED)); // whatever the server says
    for (const int closed : {1, 2}) {
        u16 handle; // the second one takes the place of the first
        ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
        ASSERT_EQ(cnc_dswropen(handle, 0, "F"), RC_OK);
        EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
        EXPECT_EQ(machine.controller.count(0x224A), closed);
    }
}

TEST(DataServerStreams, AreClosedWhenTheyOpenTooLate)
{
    ServerMachine machine;
    const u16 h = machine.handle();
    machine.record().options[LIBOPT_REQUEST_TIMING] = 1;
    for (const u16 open : {0x2247, 0x2249}) machine.controller.answer(open, {.delay = 15000});
    for (const u16 close : {0x2248, 0x224A}) machine.controller.answer(close, {});
    int closed = 0;
    for (const auto& [seconds, result] : {std::pair(1, RC_TIMEOUT), {0, RC_BUSY}}) {
        machine.record().options[LIBOPT_REQUEST_TIMEOUT] = seconds;
        ++closed;
        EXPECT_EQ(cnc_dsrdopen(h, "F"), result);
        EXPECT_EQ(machine.controller.count(0x2248), closed);
        EXPECT_EQ(cnc_dswropen(h, 0, "F"), result);
        EXPECT_EQ(machine.controller.count(0x224A), closed);
        EXPECT_EQ(cnc_dswrclose(h), RC_NOT_AVAILABLE);
    }
}

TEST(DataServerStreams, OpenAgainAfterTheServerWasSilent)
{
    ServerMachine machine;
    const u16 h = machine.handle();
    machine.record().options[LIBOPT_REQUEST_TIMING] = 1;
    machine.record().options[LIBOPT_REQUEST_TIMEOUT] = 1;
    for (const u16 command : {0x2249, 0x224A}) machine.controller.answer(command, {.silent = true});
    EXPECT_EQ(cnc_dswropen(h, 0, "F"), RC_TIMEOUT);
    i32 size = 1;
    EXPECT_EQ(cnc_dswrite(h, &size, "F"), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_dswropen(h, 0, "F"), RC_BUSY); // it still can't be closed

    machine.posted();
    for (const u16 command : {0x2249, 0x224A}) machine.controller.answer(command, {});
    machine.expect(cnc_dswropen(h, 0, "F"), "224A(); 2249(type 4) F[256]");
}

TEST(DataServerStreams, StayOpenWhenTheirCloseFails)
{
    ServerMachine machine;
    const u16 h = machine.handle();
    machine.controller.server_files["F"] = "";
    ASSERT_EQ(cnc_dsrdopen(h, "F"), RC_OK);
    for (const i16 result : {RC_PROTECTED, RC_END_OF_DATA}) {
        machine.controller.answer(0x2248, simulator::refused(result));
        EXPECT_EQ(cnc_dsrdclose(h), result);
    }
    EXPECT_EQ(cnc_dsrdclose(h), RC_NOT_AVAILABLE);
}
