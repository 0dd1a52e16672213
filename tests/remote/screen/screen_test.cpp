#include "remote/screen/screen_client.h"
#include "support/mortal_machine.h"

#include <atomic>
#include <functional>
#include <random>
#include <thread>

#include <kalep/pmc_signals.h>
#include <kalep/screens.h>
#include <kalep/status.h>

using namespace kalep;
using namespace kalep::test;
using simulator::Screen;

namespace
{

std::vector<std::byte> area_of(const simulator::Controller& controller, CncAddress place, u32 bytes)
{
    const std::byte* const memory = controller.memory(place, bytes);
    return {memory, memory + bytes};
}

std::array<std::byte, 6> three_words(u16 a, u16 b, u16 c)
{
    std::array<std::byte, 6> sent;
    std::ranges::copy(test::sent(words({a, b, c})), sent.begin());
    return sent;
}

} // namespace

TEST(RemoteScreen, IsMirroredByTheClient)
{
    ScreenClient client;
    Screen& screen = client.screen;
    client.collect();
    EXPECT_EQ(client.row(0), "MAIN MENU");

    screen.write(0, 29, "O0012");
    screen.write(0, 1, std::string(80, 'X'));
    client.collect();
    EXPECT_EQ(client.row(29), "O0012");
    EXPECT_EQ(client.row(1), std::string(80, 'X'));
    EXPECT_TRUE(client.collect().empty());

    constexpr u32 CELLS = Screen::PLANE + PLANE_HEAD;
    screen.write(0, 29, "O0034");
    using Record = ScreenClient::Record;
    EXPECT_EQ(client.collect(), (std::vector{Record{CELLS + 4 * (29 * 80 + 3), words({7, '3', 7, '4'})}}));

    // Operations on the plane: a move of a row's start down by one, and a cell everywhere.
    constexpr u32 OPERATION = Screen::PLANE + PLANE_OPERATION;
    const auto operate = [&](std::initializer_list<u16> words) {
        u32 at = OPERATION;
        for (const u16 word : words) screen.put(std::exchange(at, at + 2), word);
    };
    operate({1, 0, 0, 0, 1, 4, 2});
    client.collect();
    EXPECT_EQ(client.row(1), "MAIN" + std::string(76, 'X'));
    EXPECT_EQ(client.row(2), "XXXX");
    EXPECT_EQ(screen.word(OPERATION), 0);
    operate({5, 7, '.'});
    client.collect();
    EXPECT_EQ(client.row(17), std::string(80, '.'));
    EXPECT_EQ(client.word(OPERATION), 5);

    // Some clients carry them out by themselves, on what they knew.
    for (const std::initializer_list<u16> operation :
         {std::initializer_list<u16>{5, 7, '.'}, {1, 0, 0, 0, 1, 80, 1}}) {
        operate(operation);
        client.collect_once();
        EXPECT_EQ(client.word(OPERATION), *operation.begin());
        std::fill_n(client.copy.begin() + CELLS, 2 * 320, 'X');
        client.collect();
        EXPECT_EQ(client.row(1), std::string(80, '.'));
    }
}

TEST(RemoteScreen, FillsPacketsInSeveralSteps)
{
    ScreenClient client;
    client.collect();
    std::vector<std::byte> packet(6144);
    i16 error;
    const auto collect = [&](u32 used) { return remote_screen_collect(client.area(), packet, used, &error); };
    const auto records = [&] { return bswap16(load_u16(packet.data())); };
    client.screen.put(306, 1);
    EXPECT_EQ(collect(0), 2 + 38);
    client.screen.put(OTHER_REGISTER, 2);
    EXPECT_EQ(collect(40), 8);
    EXPECT_EQ(records(), 2);
    EXPECT_EQ(collect(48), 0);
    EXPECT_EQ(records(), 2);
    EXPECT_EQ(collect(0), 0);
    EXPECT_EQ(records(), 0);
    for (const u32 senseless : {1, 6145}) {
        EXPECT_EQ(collect(senseless), -1);
        EXPECT_EQ(error, RC_LENGTH);
    }
}

TEST(RemoteScreen, IsFreeWhileSomebodyWaitsForTheController)
{
    ScreenClient client;
    Client other;
    ASSERT_GT(other.open(), 0);
    const u16 counter = client.screen.word(SESSION_COUNTER);
    const auto use_it_meanwhile = [&] {
        std::thread([&] { EXPECT_EQ(remote_screen_bump(other.area(), &other.error), 0); }).join();
    };
    client.machine.at_next_sleep(use_it_meanwhile);
    EXPECT_EQ(remote_screen_start(client.area(), &client.error), 0);
    EXPECT_EQ(client.screen.word(SESSION_COUNTER), counter + 1 + 2);
    client.screen.post(1);
    client.machine.controller.serve();
    client.machine.at_next_sleep(use_it_meanwhile);
    EXPECT_EQ(remote_screen_refresh(client.area(), &client.error), 0);
    EXPECT_EQ(client.screen.word(SESSION_COUNTER), counter + 2 + 2);
}

TEST(RemoteScreen, TellsRegistersMarksAndStatusRings)
{
    ScreenClient client;
    client.collect();
    Screen& screen = client.screen;
    screen.put(306, 5);
    screen.put(OTHER_REGISTER, 6);
    screen.put(Screen::PLANE + PLANE_MARKS + 2, 9);
    screen.put(Screen::PLANE + PLANE_MARKS + 38, 0x1234);
    for (u32 i = 0; i < 127; ++i) screen.put(Screen::RING + 4 + 2 * i, i);
    screen.put(Screen::RING + 2, 253); // an odd byte
    client.collect();
    EXPECT_EQ(client.word(306), 5);
    EXPECT_EQ(client.word(308), 5);
    EXPECT_EQ(client.word(OTHER_REGISTER), 6);
    EXPECT_EQ(client.word(Screen::PLANE + PLANE_MARKS + 2), 9);
    EXPECT_EQ(client.word(Screen::PLANE + PLANE_MARKS + 38), 0x1234);
    EXPECT_EQ(screen.word(Screen::PLANE + PLANE_MARKS + 2), 0);
    EXPECT_EQ(client.word(Screen::RING), 253);
    EXPECT_EQ(client.word(Screen::RING + 4 + 252), 126);
    EXPECT_EQ(screen.word(Screen::RING), 253);

    screen.put(Screen::RING + 4, 0x4142); // goes on at the start
    screen.put(Screen::RING + 2, 2);
    client.collect();
    EXPECT_EQ(client.word(Screen::RING), 2);
    EXPECT_EQ(client.word(Screen::RING + 4), 0x4142);
}

TEST(RemoteScreen, OpensWindowsOnceTheClientHasTakenNote)
{
    ScreenClient client;
    Screen& screen = client.screen;
    constexpr u32 WINDOW = Screen::WINDOW + 32, DRAWING = Screen::DRAWING + 5312;
    screen.put(WINDOW + 4, 77);
    screen.put(WINDOW + WINDOW_STATUS, WINDOW_OPENS);
    client.collect();
    EXPECT_EQ(client.word(WINDOW + WINDOW_STATUS), WINDOW_OPENS);
    EXPECT_EQ(client.word(WINDOW + 4), 77);

    screen.put(DRAWING + 128, 55);
    screen.put(DRAWING + DRAWING_COMMAND, 12);
    client.collect();
    EXPECT_EQ(client.word(DRAWING + DRAWING_COMMAND), 0);
    client.write(WINDOW + WINDOW_STATUS, {0});
    EXPECT_EQ(screen.word(WINDOW + WINDOW_STATUS), 0);
    client.collect();
    EXPECT_EQ(client.word(DRAWING + DRAWING_COMMAND), 12);
    EXPECT_EQ(client.word(DRAWING + 128), 55);

    // What the client answers doesn't touch the next command.
    screen.put(DRAWING + DRAWING_COMMAND, 13);
    client.write(DRAWING + DRAWING_COMMAND, {1});
    client.collect();
    EXPECT_EQ(client.word(DRAWING + DRAWING_COMMAND), 12) << "the client is still busy";
    client.write(DRAWING + DRAWING_COMMAND, {0});
    client.collect();
    EXPECT_EQ(client.word(DRAWING + DRAWING_COMMAND), 13);
}

TEST(RemoteScreen, TellsEachFigureWithItsOwnFields)
{
    constexpr u32 FIELDS = Screen::DRAWING + DRAWING_FIELDS, COMMAND = Screen::DRAWING + DRAWING_COMMAND;
    constexpr u16 FIGURES = 20'000, CODES = 45;
    ScreenClient client;
    client.collect();
    std::atomic<bool> draws = true;
    std::thread screen_program([&] { // posts the next one as soon as the last one is taken
        for (u16 figure = 1; figure <= FIGURES; ++figure) {
            while (client.screen.word(COMMAND)) std::this_thread::yield();
            for (u32 at = 0; at < 126; at += 2) client.screen.put(FIELDS + at, figure);
            client.screen.put(COMMAND, 1 + figure % CODES);
        }
        draws = false;
    });
    u16 told = 0;
    u32 mixed = 0;
    Bytes fields;
    for (bool more = true; more;) {
        more = draws;
        for (const ScreenClient::Record& record : client.collect_once()) {
            if (record.address == FIELDS) fields = record.data;
            if (record.address != COMMAND) continue;
            ++told;
            mixed += word_at(record.data, 0) != 1 + told % CODES || word_at(fields, 0) != told ||
                     word_at(fields, 124) != told;
        }
    }
    screen_program.join();
    EXPECT_EQ(told, FIGURES);
    EXPECT_EQ(mixed, 0u);
}

TEST(RemoteScreen, FollowsTheControllersMode)
{
    ScreenClient client;
    Screen& screen = client.screen;
    struct Case {
        u16 mode, sub_mode;
        u16 columns, rows;
    };
    for (const auto& [mode, sub_mode, columns, rows] :
         {Case{4, 1, 800, 600}, Case{1, 0, 640, 480}, Case{3, 2, 128, 48}, Case{2, 1, 40, 19}}) {
        screen.put(CONTROLLER_MODE, mode);
        screen.put(SUB_MODE, sub_mode);
        screen.put(CONTROLLER_TEXT_SIZE, sub_mode == 0);
        client.collect();
        EXPECT_EQ(client.word(CONTROLLER_MODE), mode);
        EXPECT_EQ(remote_screen_refresh(client.area(), &client.error), 0);
        EXPECT_EQ(screen.word(SCREEN_MODE), mode);
        EXPECT_EQ(screen.word(Screen::WINDOW + WINDOW_COLUMNS), columns) << mode;
        EXPECT_EQ(screen.word(Screen::WINDOW + WINDOW_ROWS), rows) << mode;
        EXPECT_EQ(screen.word(64 * TEXT_WINDOW + 2), Screen::WINDOW) << "the way to the window";
        client.collect();
        EXPECT_EQ(client.word(SCREEN_MODE), mode);
    }

    // Drawing windows take turns in pairs.
    constexpr u32 SECOND = Screen::DRAWING + 5312;
    client.write(Screen::DRAWING + DRAWING_COMMAND, {0});
    EXPECT_EQ(screen.word(WINDOW_IN_TURN), 1);
    screen.put(SECOND + DRAWING_COMMAND, 3);
    client.collect();
    EXPECT_EQ(client.word(SECOND + DRAWING_COMMAND), 3);
    client.write(SECOND + DRAWING_COMMAND, {0});
    EXPECT_EQ(screen.word(WINDOW_IN_TURN), 0);
}

TEST(RemoteScreen, TakesKeysAndStatus)
{
    ScreenClient client;
    Machine& machine = client.machine;
    Screen& screen = client.screen;
    i16 error;
    const auto press = [&](u16 code, u16 first, u16 second) {
        EXPECT_EQ(remote_screen_key(client.area(), three_words(code, first, second), &error), 0);
    };
    press(2, 5, 6);
    EXPECT_EQ(screen.word(KEY_FLAG), 128);
    EXPECT_EQ(screen.word(KEY_CODES), 0);
    EXPECT_EQ(screen.word(KEY_CODES + 2), 6);
    screen.put(KEY_FLAG, 0);
    machine.controller.answer(0x20F5, {});
    press(3, 144, 134);
    EXPECT_EQ(machine.posted(), "20F5(); 20F5(path 2)");
    EXPECT_EQ(screen.word(KEY_FLAG), 0);

    EXPECT_EQ(remote_screen_control(client.area(), three_words(1, 2, 3), &error), 0);
    EXPECT_EQ(screen.word(CONTROL_WORDS + 4), 3);
    screen.put(CONTROLLER_STATUS, 8);
    u16 status = 0;
    EXPECT_EQ(remote_screen_read_status(client.area(), status, &error), 0);
    EXPECT_EQ(status, 8);
    EXPECT_EQ(remote_screen_write_status(client.area(), 9, &error), 0);
    EXPECT_EQ(screen.word(CLIENT_STATUS), 9);

    // Held back until the next session.
    client.write(CLIENT_FLAGS, {0xFFFF, 9});
    EXPECT_EQ(screen.word(CLIENT_FLAGS), 0);
    const u16 counter = screen.word(SESSION_COUNTER);
    EXPECT_EQ(remote_screen_start_value(client.area(), sent(dwords({0x12345})), &error), 0);
    EXPECT_EQ(machine.posted(), "104B(1, 2, 74565)") << "that one runs already is no failure";
    EXPECT_EQ(screen.word(CLIENT_FLAGS), 0x3AC7);
    EXPECT_EQ(screen.word(CLIENT_CHOICE), 3);
    EXPECT_EQ(remote_screen_bump(client.area(), &error), 0);
    EXPECT_EQ(screen.word(SESSION_COUNTER), counter + 3);
}

TEST(RemoteScreen, IsLeftWithoutBlockingOthers)
{
    ScreenClient client;
    Machine& machine = client.machine;
    i16 error;
    const auto poll = [&](i16 code) {
        EXPECT_EQ(remote_screen_stop_poll(client.area(), &error), code ? -1 : 0);
        EXPECT_EQ(error, code);
    };
    poll(RC_NOT_AVAILABLE);
    EXPECT_EQ(remote_screen_stop_post(client.area(), &error), 0);
    poll(RC_NOT_READY);
    EXPECT_EQ(remote_screen_stop_post(client.area(), &error), -1);
    EXPECT_EQ(error, RC_BUSY);
    machine.controller.serve();
    EXPECT_FALSE(client.screen.runs);
    poll(RC_OK);
    EXPECT_EQ(remote_screen_stop_post(client.area(), &error), 0);
    machine.controller.serve();
    poll(RC_NOT_AVAILABLE); // none runs any more
    machine.posted();

    const u16 other = machine.open();
    EXPECT_EQ(remote_screen_stop_post(client.area(), &error), 0);
    EXPECT_EQ(cnc_startnccmd(other), RC_BUSY);
    EXPECT_EQ(client.client.close(), 0); // nobody has asked for the answer
    EXPECT_EQ(cnc_startnccmd(other), RC_OK);
}

TEST(RemoteScreen, NeedsAScreen)
{
    constexpr CncAddress LAST_STEP = 0x604088;
    ScreenClient client(false);
    simulator::Controller& controller = client.machine.controller;
    const auto before = area_of(controller, Screen::PLACE, ScreenMemory::SIZE);
    const auto way = controller.read<u32>(LAST_STEP);
    i16 error;
    u16 status;
    const auto refused = [&](i32 answer, i16 code) {
        EXPECT_EQ(answer, -1);
        EXPECT_EQ(error, code);
    };
    controller.write<u32>(LAST_STEP, 0);
    refused(remote_screen_init(client.area(), &error), RC_NOT_AVAILABLE);
    controller.write<u32>(LAST_STEP, cnc_address(12, 0x100000 - ScreenMemory::SIZE + 4)); // doesn't fit
    refused(remote_screen_init(client.area(), &error), RC_NOT_AVAILABLE);
    controller.write<u32>(LAST_STEP, way);

    std::vector<std::byte> packet(100);
    refused(remote_screen_start(client.area(), &error), RC_NOT_AVAILABLE);
    refused(remote_screen_write(client.area(), sent(words({1, 8, 0, 0, 1})), &error), RC_NOT_AVAILABLE);
    refused(remote_screen_collect(client.area(), packet, 0, &error), RC_NOT_AVAILABLE);
    refused(remote_screen_read_status(client.area(), status, &error), RC_NOT_AVAILABLE);
    refused(remote_screen_stop_post(client.area(), &error), RC_NOT_AVAILABLE);
    refused(remote_mailbox_attach(client.area(), &error), RC_NOT_AVAILABLE);
    refused(remote_mailbox_end(client.area(), 0, &error), RC_NOT_AVAILABLE);
    EXPECT_EQ(area_of(controller, Screen::PLACE, ScreenMemory::SIZE), before);
}

TEST(RemoteScreen, IsLookedForAgainWhenTheSimulatorHasStartedAgain)
{
    MortalMachine machine;
    Client client;
    ASSERT_GT(client.open(), 0);
    i16 error;
    ASSERT_EQ(remote_screen_init(client.area(), &error), 0);
    machine.kill();
    machine.revive();
    EXPECT_EQ(remote_screen_bump(client.area(), &error), -1);
    EXPECT_EQ(error, RC_SIMULATOR_GONE);
    client.prepare();
    ASSERT_GT(client.open(), 0);
    EXPECT_EQ(remote_screen_bump(client.area(), &error), -1);
    EXPECT_EQ(error, RC_NOT_AVAILABLE);
    EXPECT_EQ(remote_screen_init(client.area(), &error), 0);
    EXPECT_EQ(remote_screen_bump(client.area(), &error), 0);
}

TEST(RemoteScreen, TellsWhatTheControllerIs)
{
    using namespace simulator;
    Machine machine;
    Controller& controller = machine.controller;
    controller.set_parameters(
        {{3100, BIT, {0}}, {9950, BIT, {0x20}}, {9968, BIT, {0x10}}, {9975, BIT, {0x20}}});
    controller.pmc().write<u8>(controller.pmc().area(0, 'R').address + 5, 0x82);
    controller.answer(0x0011, answer_of<u16>({3}));
    controller.set_clock(std::chrono::sys_days{std::chrono::year{2024} / 2 / 29} +
                         std::chrono::seconds{3661});
    Client client;
    ASSERT_GT(client.open(), 0);

    i16 error;
    std::byte clock[12], info[22];
    EXPECT_EQ(remote_screen_date_time(client.area(), clock, &error), 12);
    EXPECT_EQ(std::vector(clock, clock + 12), sent(words({2024, 2, 29, 1, 1, 1})));
    ASSERT_EQ(remote_screen_info(client.area(), info, &error), 22);
    SysInfoRecord system;
    ASSERT_EQ(cnc_sysinfo(machine.handle(), &system), RC_OK);
    const u16 addinfo = system.addinfo, axes = system.max_axes;
    EXPECT_EQ(std::vector(info, info + 8), sent(words({0x19FB, 3, addinfo, axes})));
    EXPECT_EQ(std::memcmp(info + 8, system.model_code, 14), 0);

    u8 value = 9;
    EXPECT_EQ(remote_screen_pmc_bit(client.area(), PMC_R, 5, 7, value, &error), 0);
    EXPECT_EQ(value, 1);
    EXPECT_EQ(remote_screen_pmc_bit(client.area(), PMC_R, 5, 6, value, &error), 0);
    EXPECT_EQ(value, 0);
    EXPECT_EQ(remote_screen_pmc_bit(client.area(), PMC_R, 5, 8, value, &error), -1);
    EXPECT_EQ(remote_screen_pmc_bit_unit(client.area(), 77, PMC_R, 5, value, &error), 0);
    EXPECT_EQ(value, 0x82);
}

TEST(RemoteScreen, IsClosedToLockedSessions)
{
    Machine machine;
    machine.controller.set_parameters({{10344, simulator::TWO_WORD, {12345}}});
    Client client;
    ASSERT_GT(client.open(), 0);
    i16 error;
    u8 value;
    u16 word;
    i32 more;
    char file[200];
    std::byte info[22], clock[12], buffer[1450];
    const std::array<std::byte, 6> words{};
    void* const area = client.area();
    const std::function<i32()> calls[] = {
        [&] { return remote_screen_init(area, &error); },
        [&] { return remote_screen_finish(area, &error); },
        [&] { return remote_screen_start(area, &error); },
        [&] { return remote_screen_start_value(area, words, &error); },
        [&] { return remote_screen_stop_post(area, &error); },
        [&] { return remote_screen_stop_poll(area, &error); },
        [&] { return remote_screen_collect(area, buffer, 0, &error); },
        [&] { return remote_screen_refresh(area, &error); },
        [&] { return remote_screen_bump(area, &error); },
        [&] { return remote_screen_write(area, words, &error); },
        [&] { return remote_screen_key(area, words, &error); },
        [&] { return remote_screen_control(area, words, &error); },
        [&] { return remote_screen_read_status(area, word, &error); },
        [&] { return remote_screen_write_status(area, 1, &error); },
        [&] { return remote_screen_info(area, info, &error); },
        [&] { return remote_screen_date_time(area, clock, &error); },
        [&] { return remote_screen_pmc_bit(area, PMC_R, 0, 0, value, &error); },
        [&] { return remote_screen_pmc_bit_unit(area, 0, PMC_R, 0, value, &error); },
        [&] { return remote_mailbox_attach(area, &error); },
        [&] { return remote_mailbox_ack_30(area, &error); },
        [&] { return remote_mailbox_wait_request(area, word, file, &error); },
        [&] { return remote_mailbox_answer(area, READ_FILE, 0, words, &error); },
        [&] { return remote_mailbox_answer_list(area, words, &error); },
        [&] { return remote_mailbox_close_second(area, 0, &error); },
        [&] { return remote_mailbox_write(area, words, &error); },
        [&] { return remote_mailbox_read(area, buffer, more, &error); },
        [&] { return remote_mailbox_end(area, 0, &error); },
    };
    for (const auto& call : calls) {
        error = 0;
        EXPECT_EQ(call(), -1) << "call " << &call - calls;
        EXPECT_EQ(error, RC_PROTECTED) << "call " << &call - calls;
    }
    EXPECT_EQ(client.ask({.command = 24}).result, RC_PROTECTED) << "it stays locked";
}

// Whatever their counts and lengths say.
TEST(RemoteScreen, WritesOnlyItemsThatWereSent)
{
    constexpr u32 PLACE = Screen::PLANE + PLANE_HEAD;
    ScreenClient client;
    const auto item = [](u32 length, u32 place, u32 value) {
        return words({length}) + dwords({PLACE + place}) + words({value});
    };
    const auto write = [&](const Bytes& list) {
        for (const u32 place : {0, 2, 4}) client.screen.put(PLACE + place, 7);
        EXPECT_EQ(remote_screen_write(client.area(), sent(list), &client.error), 0);
        return std::vector{client.screen.word(PLACE), client.screen.word(PLACE + 2),
                           client.screen.word(PLACE + 4)};
    };
    using Written = std::vector<u16>;
    EXPECT_EQ(write(words({3}) + item(8, 0, 1) + item(8, 2, 2) + item(8, 4, 3)), (Written{1, 2, 3}));
    EXPECT_EQ(write(words({0xFFFF}) + item(8, 0, 1) + item(0xFFFF, 2, 2)), (Written{1, 2, 7}));
    for (const u32 too_short : {2, 4, 5})
        EXPECT_EQ(
            write(words({3}) + item(8, 0, 1) + words({too_short}) + Bytes(too_short - 2) + item(8, 2, 2)),
            (Written{1, 7, 7}));
    EXPECT_EQ(write({0}), (Written{7, 7, 7}));
}

TEST(RemoteScreen, NeverTouchesAnythingElse)
{
    constexpr CncAddress AREA = cnc_address(12, 0);
    constexpr u32 AREA_BYTES = 0x100000, BEGIN = Screen::PLACE - AREA, END = BEGIN + ScreenMemory::SIZE;
    ScreenClient client;
    simulator::Controller& controller = client.machine.controller;
    std::fill_n(controller.memory(AREA, AREA_BYTES), BEGIN, std::byte{0xA5});
    std::fill_n(controller.memory(AREA + END, AREA_BYTES - END), AREA_BYTES - END, std::byte{0xA5});

    std::mt19937 random(12);
    const auto below = [&](u32 limit) { return static_cast<u32>(random() % limit); };
    const auto random_value = [&]() -> u32 {
        const u32 usual[] = {0, 1, 2, 5, 46, 47, 0xFFFF, below(0x10000), below(4100), below(20)};
        return usual[below(std::size(usual))];
    };
    const auto random_address = [&]() -> u32 {
        constexpr u32 OBJECTS[] = {Screen::WINDOW, Screen::DRAWING,     Screen::PLANE + PLANE_OPERATION,
                                   Screen::RING,   Screen::LAST_WINDOW, Screen::LAST_DRAWING};
        switch (below(4)) {
        case 0: // the objects' addresses
            return 2 * below(128);
        case 1:
            return SCREEN_REGISTERS + 2 * below(40);
        case 2:
            return OBJECTS[below(std::size(OBJECTS))] + 2 * below(700);
        default:
            return random();
        }
    };
    for (int round = 0; round < 300; ++round) {
        for (int i = 0; i < 40; ++i)
            client.write(random_address(), {random_value(), random_value(), random_value()});
        if (round % 3 == 0) remote_screen_refresh(client.area(), &client.error);
        for (int packet = 0; packet < 4; ++packet) client.collect_once();
    }
    const auto untouched = [&](CncAddress place, u32 bytes) {
        return std::ranges::count(area_of(controller, place, bytes), std::byte{0xA5}) == i32(bytes);
    };
    EXPECT_TRUE(untouched(AREA, BEGIN));
    EXPECT_TRUE(untouched(AREA + END, AREA_BYTES - END));
}
