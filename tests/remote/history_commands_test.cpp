#include "core/node_work_area.h"
#include "remote/client.h"
#include "remote/session.h"
#include "support/busy.h"
#include "support/machine.h"

using namespace kalep;
using namespace kalep::test;
using simulator::Answer;
using simulator::answer_of;

namespace
{

const u32 ALL = 0xFFFFFFFF;

struct HistoryCommands : testing::Test {
    Machine machine;
    simulator::Controller& controller = machine.controller;
    NodeWorkArea& node = *machine.record().node_work_area;
    Client client;

    HistoryCommands()
    {
        controller.set_parameters(
            {{3112, simulator::BYTE, {0x04}}, {3195, simulator::BIT, {0}}, {24362, simulator::BYTE, {0x02}}});
        const std::pair<u16, u32> counts[] = {
            {0x1042, 11}, {0x1043, 12}, {0x1096, 5}, {0x1097, 14}, {0x108B, 15}};
        for (const auto& [command, count] : counts) controller.answer(command, answer_of<u32>({count}));
        for (const u16 command : {0x0051, 0x2042, 0x2043}) controller.answer(command, {});
        EXPECT_GT(client.open(), 0);
        machine.posted();
    }

    // A command without data that sends a request.
    void expect_sent(const Request& request, std::string_view requests)
    {
        SCOPED_TRACE(request.command);
        machine.expect(client.ask(request).result, requests);
    }
};

// Data that the controller counts in bytes.
Answer packed_answer(const std::vector<u16>& words)
{
    const auto* bytes = reinterpret_cast<const u8*>(words.data());
    return answer_of<u8>({bytes, bytes + 2 * words.size()});
}

// Words of the controller with a text behind them.
std::vector<u32> with_text(std::vector<u32> words, std::string_view text, u32 field)
{
    const std::size_t behind = words.size();
    words.resize(behind + field / 4);
    std::memcpy(&words[behind], text.data(), text.size());
    return words;
}

} // namespace

TEST_F(HistoryCommands, CountWhatIsStopped)
{
    const u16 counts[] = {105, 107, 214, 215, 436};
    for (const u16 command : counts) client.expect({{{command}, RC_NOT_AVAILABLE, {}}});
    client.expect({
        {{.command = 104}, RC_NOT_AVAILABLE, {}},
        {{.command = 103}, 0, {}},
        {{.command = 112}, RC_BUSY, {}},
        {{.command = 105}, 0, dwords({5})},
        {{.command = 107}, 0, dwords({14})},
        {{.command = 214}, 0, dwords({12})},
        {{.command = 215}, 0, dwords({11})},
        {{.command = 436}, 0, words({15})},
        {{.command = 113}, 0, {}},
        {{.command = 112}, 0, {}},
        {{.command = 104}, 0, {}},
    });
    machine.posted();
    expect_sent({.command = 109, .a1 = 1}, "2042(2)");
    expect_sent({.command = 116, .a1 = 0xFFFF}, "2042(-1)");
}

TEST_F(HistoryCommands, LeaveNothingStoppedWhenTheSessionEnds)
{
    const Request stop{.command = 103}, start{.command = 104};
    const auto close = [&](Client& closing) {
        machine.posted();
        EXPECT_EQ(closing.close(), 0);
        return machine.posted();
    };
    EXPECT_EQ(client.ask(stop).result, RC_OK);
    controller.disturb(busy_at(1));
    EXPECT_EQ(close(client), "0051(1); 0051(1)");
    controller.disturb({});

    client.open();
    EXPECT_EQ(client.ask(stop).result, RC_OK);
    EXPECT_EQ(client.ask(start).result, RC_OK);
    EXPECT_EQ(close(client), "");

    // Paths may have histories of their own.
    client.open();
    EXPECT_EQ(client.ask({.command = 103, .path = 2}).result, RC_OK);
    EXPECT_EQ(client.ask({.command = 2}).result, RC_OK);
    EXPECT_EQ(close(client), "0051(1, path 2)");

    // A client that comes back before the server has seen that it was gone.
    Client again;
    client.open();
    again.open();
    for (Client* session : {&client, &again}) EXPECT_EQ(session->ask(stop).result, RC_OK);
    EXPECT_EQ(close(client), "");
    EXPECT_EQ(close(again), "0051(1)");
}

TEST_F(HistoryCommands, ReadAsManyOperationsAsClientsTake)
{
    // Three long records, one of an unknown type and a short one.
    const auto packed = [](u32 number) {
        const u16 kind = number <= 3 ? 13 : number == 4 ? 99 : 0;
        std::vector<u16> record(kind == 13 ? 260 : 9);
        record[0] = static_cast<u16>(2 * record.size());
        record[1] = static_cast<u16>(kind << 2);
        record[2] = static_cast<u16>(number);
        return record;
    };
    controller.on(0x21F9, [&](const KernelQueueEntry& entry) {
        std::vector<u16> records;
        for (u32 i = entry.arg1; i <= entry.arg2; ++i) {
            const std::vector<u16> next = packed(i + 1);
            if (2 * (records.size() + next.size()) > entry.arg3) break;
            records.insert(records.end(), next.begin(), next.end());
        }
        return packed_answer(records);
    });
    controller.on(0x108E, [](const KernelQueueEntry& entry) {
        return answer_of<u32>({0, 8 * 7, entry.arg1 + 1, 3, 4, 5, 6, 7});
    });
    const auto long_one = [](u32 number) { return dwords({10, number, 0}) + words({2000}) + Bytes(506); };
    const auto older = [](u32 number) { return dwords({0}) + words({number, 7, 3, 4, 5, 6, 7, 0}); };

    client.expect({{{.command = 432, .a1 = 1, .a2 = 1}, RC_NOT_AVAILABLE, {}}, {{.command = 103}, 0, {}}});
    node.config.transfer_mode = 4;
    client.expect({
        {{.command = 432, .a1 = 1, .a2 = 1}, 0, dwords({0, 1}) + long_one(1)},
        {{.command = 432, .a1 = 1, .a2 = 5}, 0, dwords({1, 2}) + long_one(1) + long_one(2)},
        {{.command = 432, .a1 = 3, .a2 = 5}, 0, dwords({ALL, 1}) + long_one(3)},
        {{.command = 432, .a1 = 5, .a2 = 9}, 0, dwords({0, 1, 0}) + words({5, 0, 0, 0, 0, 0, 0, 0})},
        {{.command = 432, .a1 = 6, .a2 = 9}, RC_NUMBER, {}},
        {{.command = 432, .a1 = 2, .a2 = 1}, RC_NUMBER, {}},
    });
    node.config.transfer_mode = 3;
    client.expect({{{.command = 432, .a1 = 4, .a2 = 9}, 0, dwords({0, 2}) + older(4) + older(5)}});
}

TEST_F(HistoryCommands, ReadAlarmsAndMessages)
{
    controller.answer(0x2172, answer_of(with_text({0, 3, 500, 1, 26, 12, 24, 8, 30, 59, 77, 4}, "HEAT", 64)));
    controller.answer(0x108D, answer_of<u32>({5 << 2, 3, 500, 1, 26, 12, 24, 8, 30, 59, 77}));
    controller.answer(0x1046, answer_of<char>({'H', 'O', 'T'}));
    controller.answer(0x2173, answer_of(with_text({0, 1, 2001, 26, 12, 24, 8, 30, 59}, "DOOR", 256)));
    const u16 readers[] = {433, 437, 465};
    for (const u16 command : readers)
        client.expect({{{.command = command, .a1 = 1, .a2 = 1, .a3 = 1}, RC_NOT_AVAILABLE, {}}});

    const Bytes alarm = dwords({500, 3, 2}) + words({2026, 12, 24, 8, 30, 59});
    const Bytes no_axes = Bytes(50, 0xFF) + Bytes(2);
    const Bytes details =
        alarm + dwords({3}) + words({77, 0, 0, 0}) + text("HOT", 64) + no_axes + no_axes + Bytes(324);
    client.expect({
        {{.command = 103}, 0, {}},
        {{.command = 433, .a1 = 12, .a2 = 20, .a3 = 4, .a4 = 1},
         0,
         words({12, 1}) + alarm + dwords({4}) + words({77, 0}) + text("HEAT", 64)},
        {{.command = 433, .a1 = 12, .a2 = 12, .a3 = 1},
         0,
         words({12, 1}) + alarm + dwords({0}) + words({77, 0}) + Bytes(64)},
        {{.command = 433, .a1 = 1, .a2 = 2, .a3 = 1}, RC_LENGTH, {}},
        {{.command = 433, .a1 = 13, .a2 = 13, .a3 = 1}, RC_NUMBER, {}},
        {{.command = 437, .a1 = 15, .a2 = 0x10000, .a3 = 1, .a4 = 1},
         0,
         words({15, 1, 1, 2001, 2026, 12, 24, 8, 30, 59}) + text("DOOR", 256)},
        {{.command = 465, .a1 = 14, .a2 = 14, .a3 = 1, .a4 = 1}, 0, details},
        {{.command = 104}, 0, {}},
        {{.command = 465, .a1 = 14, .a2 = 14, .a3 = 1, .a4 = 1}, RC_NOT_AVAILABLE, {}},
    });

    // Some controllers tell them while the history runs.
    static_cast<EthWorkArea*>(client.area())->session.record.options[LIBOPT_ALARM_HISTORY_LIVE] = 1;
    client.expect({
        {{.command = 465, .a1 = 14, .a2 = 14, .a3 = 1, .a4 = 1}, 0, details},
        {{.command = 433, .a1 = 14, .a2 = 14, .a3 = 1, .a4 = 1}, RC_NOT_AVAILABLE, {}},
    });
}

TEST_F(HistoryCommands, ListSignalsAndPressKeys)
{
    std::vector<u32> signals;
    Bytes list, longer_list;
    for (u32 i = 1; i <= 60; ++i) {
        signals.insert(signals.end(), {'G', 100 + i, 7, 5 + i});
        if (i <= 20) list = list + dwords({i, 100 + i}) + words({2}) + Bytes{7, 0};
        longer_list = longer_list + dwords({i, 5 + i, 100 + i}) + words({2}) + Bytes{7, 0};
    }
    controller.answer(0x1047, answer_of(signals));
    client.expect({{{.command = 110}, 0, list}, {{.command = 434}, 0, longer_list}});

    machine.posted();
    const Bytes entry = dwords({3, 10}) + words({1}) + Bytes{6, 0};
    expect_sent({.command = 111, .data = entry}, "2043(2, 2, type 6) 88 10 6 0");
    const Bytes longer = dwords({60, 5, 10}) + words({1}) + Bytes{6, 0};
    expect_sent({.command = 435, .a1 = 1, .data = longer}, "2043(59, 59, type 6) 88 10 6 5");
    EXPECT_EQ(client.ask({.command = 435, .a1 = 2, .data = longer}), Response{});
    client.expect({{{.command = 111}, RC_ATTRIBUTE, {}}});

    constexpr u32 KEYS = 147;
    controller.set<u8>(KEYS, 4 + 255, 0);
    client.expect({{{.command = 698, .a1 = 0x141}, 0, {}}, {{.command = 698, .a1 = 0x7F}, RC_DATA, {}}});
    EXPECT_EQ(controller.get<u8>(KEYS, 4), 0x41);
}

TEST_F(HistoryCommands, ReadMachineStates)
{
    for (const u16 command : {0x2221, 0x220B}) controller.answer(command, {});
    expect_sent({.command = 570}, "2221(1)");
    expect_sent({.command = 571}, "2221()");
    expect_sent({.command = 579}, "220B()");

    // Sizes in u16: the records' first fields are told, the others are 0.
    const auto record = [](std::vector<u16> fields, u32 bytes) {
        fields.resize(bytes / 2);
        return answer_of(fields);
    };
    controller.answer(0x2206, answer_of<u16>({7}));
    controller.answer(0x2207, record({1, 0x0302}, 16));
    controller.answer(0x2208, record({1, 0, 2, 0, 3, 0, 0x0504, 0, 6}, 204));
    controller.answer(0x2209, record({1, 0, 0x0302}, 48));
    controller.answer(0x220A, record({1, 0, 2, 0, 3, 0, 4, 5, 6}, 1524));
    controller.answer(0x221F, answer_of<u32>({70000}));
    controller.answer(0x2220, answer_of<u32>({0, 16, 5, 6, 0, 24, 7, 8}));
    const Bytes operations =
        dwords({0}) + words({5, 2, 6}) + Bytes(34) + dwords({0}) + words({7, 3, 8}) + Bytes(34);
    client.expect({
        {{.command = 572}, 0, words({7})},
        {{.command = 573, .a1 = 1, .a2 = 1}, 0, words({1}) + Bytes{2, 3} + Bytes(12)},
        {{.command = 574, .a1 = 1, .a2 = 1},
         0,
         Bytes{1, 0, 0, 0} + dwords({2, 3}) + Bytes{4, 5, 0, 0} + dwords({6}) + Bytes(184)},
        {{.command = 575, .a1 = 1}, 0, dwords({1}) + Bytes{2, 3} + Bytes(42)},
        {{.command = 576, .a1 = 1, .a2 = 1},
         0,
         words({1, 0}) + Bytes{2, 0, 0, 0} + dwords({3}) + words({4, 5, 6}) + Bytes(1506)},
        {{.command = 577, .a1 = 1}, 0, dwords({70000})},
        {{.command = 578, .a1 = 1, .a2 = 3, .a3 = 4, .a4 = 2}, 0, operations},
        {{.command = 578, .a1 = 1, .a2 = 3, .a3 = 4, .a4 = 1}, RC_LENGTH, {}},
        {{.command = 580}, RC_NO_OPTION, {}},
    });
    machine.posted();
    expect_sent({.command = 575, .a1 = 0xFFFF}, "2209(-2)"); // the state now

    constexpr u32 MONITOR = 235;
    controller.set<u8>(MONITOR, 4 + 3 * 172, 0);
    controller.set<u8>(MONITOR, 0, 0x23);
    controller.set<u16>(MONITOR, 172 + 144 + 2 * 15, 0x1234);
    client.expect({
        {{.command = 580}, 0, words({0x0203})},
        {{.command = 581, .a1 = 2}, 0, Bytes(200) + words({0x1234, 0})},
        {{.command = 581, .a1 = 4}, RC_NUMBER, {}},
    });
}

TEST_F(HistoryCommands, AssistTheOperator)
{
    for (const u16 command : {0x22D5, 0x22D6, 0x22D7}) controller.answer(command, {});
    expect_sent({.command = 951}, "22D5()");
    expect_sent({.command = 952}, "22D6()");

    const Answer data = packed_answer({0x0103, 0, 0, 5, 6, 0, 7, 0, 8, 9, 0, 0}); // one item of type 3
    int busy = 1;
    controller.on(0x22D8, [&](auto&) { return busy-- > 0 ? simulator::refused(RC_BUSY) : data; });
    const Bytes item = Bytes{3, 1, 0, 0} + words({0, 5}) + dwords({6, 7}) + words({8, 9, 0, 0});
    client.expect({
        {{.command = 953, .data = words({100, 3})}, 0, words({24, 1}) + item},
        {{.command = 953, .data = words({24, 0})}, 0, words({24, 0}) + item},
        {{.command = 953, .data = words({23, 0})}, RC_LENGTH, {}},
    });
    EXPECT_EQ(client.ask({.command = 953, .data = words({5000, 0})}), Response{});
}
