#include <cstring>

#include "remote/connected.h"

using namespace kalep;
using namespace kalep::test;
using simulator::answer_of;

namespace
{

struct Check3dCommands : testing::Test {
    Connected<> machine;
    simulator::Controller& controller = machine.controller;
};

// Equal records whose fields are numbered from 1 on, as the client and as the controller see them.
struct Records {
    Bytes sent, host;

    explicit Records(const RecordLayout& layout, int count = 2)
    {
        for (; count > 0; --count) {
            u32 number = 0;
            for (const FieldRun& run : layout.runs)
                for (u32 i = 0; i < run.count; ++i) add(run, run.kind == 'x' ? 0 : ++number);
        }
    }

private:
    void add(const FieldRun& field, u32 number)
    {
        u64 bits = number;
        if (const f64 real = number; field.kind == 'f') std::memcpy(&bits, &real, sizeof bits);
        for (u32 byte = 0; byte < field.width; ++byte) {
            host.push_back(static_cast<u8>(bits >> 8 * byte));
            sent.push_back(static_cast<u8>(bits >> 8 * (field.width - 1 - byte)));
        }
    }
};

constexpr RecordLayout MOVE_AXIS = "10*u16 4*u32 4*u16 4*u32 14*u16"_record;

} // namespace

TEST_F(Check3dCommands, ReadRecords)
{
    const struct {
        Request request;
        RecordLayout record;
        const char* asked;
    } lists[] = {
        {{.command = 481, .a1 = 1, .a2 = 2, .a3 = 3, .a4 = 4},
         "u32 4*x8 12*f64 u8 7*x8"_record,
         "2190(1, 2, 3)"},
        {{.command = 483, .a1 = 1, .a2 = 4}, "13*u32 u16 2*u8"_record, "2199(0, 1)"},
        {{.command = 485, .a1 = 0xFFFF, .a2 = 2, .a3 = 3, .a4 = 4},
         "9*u16 10*x8 11*u32 u8 3*x8"_record,
         "217D(-1, 2, 3)"},
        {{.command = 497, .a1 = 0xFFFF, .a2 = 0xFFFF, .a3 = 4}, "4*u16 12*u8"_record, "2177(-1, 65535, 4)"},
        {{.command = 511, .a1 = 1, .a2 = 2, .a3 = 4}, "2*u16 2*u8"_record, "217B(1, 2, 4)"},
        {{.command = 514, .a1 = 1, .a2 = 2, .a3 = 4}, "5*u16 14*u8"_record, "2192(1, 2)"},
    };
    for (const auto& [request, record, asked] : lists) {
        const Records two(record);
        controller.answer_unknown(answer_of(two.host));
        machine.expect({{request, RC_OK, two.sent, asked}});
    }

    const Records axes(MOVE_AXIS, 1);
    controller.answer(0x2184, answer_of(axes.host));
    controller.answer_unknown(answer_of<u16>({1, 2, 3, 4, 5, 6, 7, 8}));
    machine.expect({
        {{.command = 487, .a1 = 0xFFFF, .a2 = 2}, RC_OK, words({1}), "2182(-1, 2)"},
        {{.command = 489, .a1 = 0xFFFF, .a2 = 2}, RC_OK, axes.sent, "2184(-1, 2)"},
        {{.command = 492, .a1 = 0xFFFF, .a2 = 2}, RC_OK, words({1}), "218D(-1, 2)"},
        {{.command = 493, .a1 = 0x80000000}, RC_OK, dwords({0x20001, 0x40003}), "2186(0, -2147483648)"},
        {{.command = 508}, RC_OK, words({1, 2, 3, 4, 5, 6, 7, 8}), "2176()"},
        {{.command = 509}, RC_OK, words({1}), "2179()"},
        {{.command = 513}, RC_OK, words({1, 2}), "2191()"},
        {{.command = 515}, RC_OK, words({1}), "219F()"},
        {{.command = 872}, RC_OK, words({1}), "229D()"},
        {{.command = 860}, RC_UNKNOWN, {}, ""},
    });
    controller.set<u16>(312, 0, 1, 2, 3, 4, 0xFE);
    machine.expect({{{.command = 860}, RC_OK, dwords({0xFFFFFFFE}) + words({1, 2, 3, 4}), ""}});
    machine.expect_failure({.command = 485, .a1 = 1, .a2 = 1, .a3 = 1, .a4 = 66}, PacketError::no_room);
}

TEST_F(Check3dCommands, WriteRecords)
{
    const struct {
        Request request;
        Records records;
        const char* asked;
    } cases[] = {
        {{.command = 482, .a1 = 1, .a2 = 2}, Records("13*u32 u16 u8 x8"_record), "219A(0, 1, 2) "},
        {{.command = 484, .a1 = 0xFFFF, .a2 = 2, .a3 = 3, .a4 = 2},
         Records("4*x8 7*u16 10*x8 11*u32 u8 3*x8"_record),
         "217E(-1, 2, 3) "},
        {{.command = 488, .a1 = 0xFFFF, .a2 = 2}, Records(MOVE_AXIS, 1), "2185(-1, 2) "},
        {{.command = 496, .a1 = 0xFFFF, .a2 = 0xFFFF, .a3 = 2},
         Records("4*x8 2*u16 12*u8"_record),
         "2178(-1, 65535, 2) "},
        {{.command = 512, .a1 = 1, .a2 = 2, .a3 = 2}, Records("4*x8 2*u8"_record), "217C(1, 2, 2) "},
    };
    controller.answer_unknown({});
    for (auto [request, records, asked] : cases) {
        request.data = records.sent;
        EXPECT_EQ(machine.client.ask(request), (Response{request.command, RC_OK, {}}));
        EXPECT_EQ(controller.posted.back().data<u8>(), records.host) << request.command;
        const std::string line = machine.posted();
        EXPECT_EQ(line.substr(0, std::strlen(asked)), asked);
        request.data.pop_back();
        machine.expect_failure(request, PacketError::no_data);
    }
    machine.expect({
        {{.command = 486, .a1 = 0xFFFF, .a2 = 2, .a3 = 0x1234}, RC_OK, {}, "2183(-1, 2) 34 12"},
        {{.command = 494, .a2 = 0x1234}, RC_OK, {}, "21A1() 34 12"},
        {{.command = 495, .a1 = 1, .a2 = 0x1234}, RC_OK, {}, "2175(0, 1) 34 12"},
        {{.command = 510, .a1 = 0x1234}, RC_OK, {}, "217A() 34 12"},
        {{.command = 516, .a1 = 0x1234}, RC_OK, {}, "21A0() 34 12"},

        // What functions refuse
        {{.command = 495, .a2 = 1}, RC_NUMBER, {}, ""},
        {{.command = 482, .a1 = 1}, RC_LENGTH, {}, ""},
        {{.command = 482, .a1 = 1, .a2 = 11, .data = Bytes(11 * 56)}, RC_LENGTH, {}, ""},
        {{.command = 484, .a1 = 1, .a2 = 1, .a3 = 1}, RC_LENGTH, {}, ""},
        {{.command = 496, .a1 = 1, .a3 = 15, .data = Bytes(15 * 20)}, RC_LENGTH, {}, ""},
        {{.command = 512, .a1 = 1, .a3 = 11, .data = Bytes(11 * 6)}, RC_LENGTH, {}, ""},
    });
}
