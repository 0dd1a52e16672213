#include <gtest/gtest.h>

#include <cstring>
#include <functional>

#include <kalep/check3d.h>

#include "support/machine.h"

using namespace kalep;
using namespace kalep::simulator;
using test::Machine;

namespace
{

constexpr u16 READ = 0x217D, WRITE = 0x217E;

TdiShapeData shape(i32 number)
{
    TdiShapeData shape{};
    for (u16& word : shape.words) word = static_cast<u16>(number);
    for (i32& value : shape.values) value = -number;
    shape.flag = static_cast<u8>(number);
    return shape;
}

// A controller that keeps 6 groups of 10 shapes, side by side.
struct Check3dShapes : testing::Test {
    Machine machine;
    const u16 h = machine.handle();
    std::vector<TdiShapeData> kept = std::vector<TdiShapeData>(60);

    void SetUp() override
    {
        machine.controller.on(WRITE, [this](const KernelQueueEntry& entry) {
            const auto sent = machine.controller.posted.back().data<TdiShapeData>();
            if (place(entry) + sent.size() > kept.size()) return refused(RC_NUMBER);
            std::ranges::copy(sent, kept.begin() + place(entry));
            return Answer{};
        });
        machine.controller.on(READ, [this](const KernelQueueEntry& entry) {
            EXPECT_EQ(entry.data_type, DATA_NONE);
            if (place(entry) >= kept.size()) return refused(RC_NUMBER);
            const auto first = kept.begin() + place(entry);
            return answer_of(
                std::vector(first, first + std::min<i32>(kept.end() - first, entry.data_length)));
        });
    }

    static u32 place(const KernelQueueEntry& entry) { return (entry.arg2 - 1) * 10 + entry.arg3 - 1; }
};

} // namespace

TEST_F(Check3dShapes, AreStoredAsTheyAreSent)
{
    std::vector<TdiShapeData> sent;
    for (i32 number = 1; number <= 8; ++number) sent.push_back(shape(number));
    EXPECT_EQ(cnc_wrtdishapedata(h, 1, 1, 7, 8, sent.data()), RC_OK);
    EXPECT_EQ(machine.controller.count(WRITE), 2);
    for (i32 i = 0; i < 60; ++i) {
        const i32 number = i >= 6 && i < 14 ? i - 5 : 0;
        EXPECT_EQ(kept[i].words[1], 0);
        EXPECT_EQ(kept[i].words[2], number) << i;
        EXPECT_EQ(kept[i].values[10], -number);
        EXPECT_EQ(kept[i].flag, number);
    }

    std::vector<TdiShapeData> read(8);
    read[0].reserved[9] = 77;
    u16 count = 8;
    EXPECT_EQ(cnc_rdtdishapedata(h, 1, 1, 7, &count, read.data()), RC_OK);
    EXPECT_EQ(count, 8);
    for (i32 i = 0; i < 8; ++i) EXPECT_EQ(read[i].values[0], -i - 1);
    EXPECT_EQ(read[7].words[8], 8);
    EXPECT_EQ(read[0].reserved[9], 77);
}

TEST_F(Check3dShapes, EndWhereTheControllerHasNoMore)
{
    TdiShapeData shapes[20] = {};
    u16 count = 20;
    EXPECT_EQ(cnc_rdtdishapedata(h, 1, 6, 6, &count, shapes), RC_OK);
    EXPECT_EQ(count, 5);
    count = 20;
    EXPECT_EQ(cnc_rdtdishapedata(h, 1, 7, 1, &count, shapes), RC_NUMBER);
    EXPECT_EQ(count, 20);
    count = 0;
    EXPECT_EQ(cnc_rdtdishapedata(h, 1, 1, 1, &count, shapes), RC_LENGTH);

    EXPECT_EQ(cnc_wrtdishapedata(h, 1, 1, 1, 0, shapes), RC_LENGTH);
    EXPECT_EQ(cnc_wrtdishapedata(h, 1, 6, 6, 20, shapes), RC_NUMBER);
    EXPECT_EQ(machine.controller.count(WRITE), 2) << "nothing follows a refusal";
    machine.controller.answer(READ, refused(RC_REJECTED));
    count = 20;
    EXPECT_EQ(cnc_rdtdishapedata(h, 1, 1, 1, &count, shapes), RC_REJECTED);

    // More than was asked for
    machine.controller.answer(READ, answer_of(std::vector<TdiShapeData>(12)));
    std::vector<TdiShapeData> few(7);
    count = 7;
    EXPECT_EQ(cnc_rdtdishapedata(h, 1, 1, 1, &count, few.data()), RC_OK);
    EXPECT_EQ(count, 7);
}

TEST(Check3dGroups, FollowEachOther)
{
    constexpr i16 OBJECTS = 1, TOOLS = 2, BOTH = -1;
    const struct {
        const char* name;
        u16 paths, hidden;
        std::vector<double> shapes; // of each path's tools
        bool more_objects;
        i16 mode;
        u16 group, index;
        const char* asked;
    } cases[] = {
        {"three groups of objects",
         1,
         0,
         {0},
         false,
         OBJECTS,
         3,
         9,
         "217D(1, 3, 9); 217D(1, 4, 4); 217D(1, 4, 9); 217D(1, 4, 14)"},
        {"six groups of objects",
         1,
         0,
         {0},
         true,
         OBJECTS,
         3,
         9,
         "217D(1, 3, 9); 217D(1, 4, 4); 217D(1, 4, 9); 217D(1, 5, 4)"},
        {"six on several paths",
         2,
         0,
         {0},
         false,
         OBJECTS,
         3,
         9,
         "217D(1, 3, 9); 217D(1, 4, 4); 217D(1, 4, 9); 217D(1, 5, 4)"},
        {"a hidden path",
         2,
         1,
         {0},
         false,
         OBJECTS,
         3,
         9,
         "217D(1, 3, 9); 217D(1, 4, 4); 217D(1, 4, 9); 217D(1, 4, 14)"},
        {"small groups of tools",
         2,
         0,
         {2, 9},
         false,
         TOOLS,
         1,
         1,
         "217D(2, 1, 1); 217D(2, 2, 4); 217D(2, 2, 9); 217D(2, 3, 5)"},
        {"no tools",
         2,
         0,
         {0, 0},
         false,
         TOOLS,
         1,
         58,
         "217D(2, 1, 58); 217D(2, 2, 3); 217D(2, 2, 8); 217D(2, 2, 13)"},
        {"too many tools",
         2,
         0,
         {50, 80},
         false,
         BOTH,
         7,
         58,
         "217D(-1, 7, 58); 217D(-1, 8, 3); 217D(-1, 8, 8); 217D(-1, 8, 13)"},
        {"tools behind objects",
         2,
         0,
         {3, 80},
         false,
         BOTH,
         6,
         8,
         "217D(-1, 6, 8); 217D(-1, 7, 3); 217D(-1, 8, 5); 217D(-1, 8, 10)"},
        {"no more than four paths",
         10,
         0,
         {0},
         false,
         TOOLS,
         1,
         28,
         "217D(2, 1, 28); 217D(2, 2, 3); 217D(2, 2, 8); 217D(2, 2, 13)"},
        {"no path",
         0,
         3,
         {0},
         false,
         TOOLS,
         1,
         118,
         "217D(2, 1, 118); 217D(2, 2, 3); 217D(2, 2, 8); 217D(2, 2, 13)"},
        {"group 0",
         2,
         0,
         {0},
         false,
         TOOLS,
         0,
         3,
         "217D(2, 0, 3); 217D(2, 1, 8); 217D(2, 1, 13); 217D(2, 1, 18)"},
        {"no such mode",
         2,
         0,
         {0},
         false,
         3,
         1,
         9,
         "217D(3, 1, 9); 217D(3, 1, 14); 217D(3, 1, 19); 217D(3, 1, 24)"},
    };
    for (const auto& c : cases) {
        const testing::ScopedTrace trace(__FILE__, __LINE__, c.name);
        Machine machine;
        machine.controller.set_parameters(
            {{10930, BIT, {c.more_objects ? 64. : 191.}}, {10972, WORD | PER_PATH, c.shapes}});
        machine.controller.answer(READ, answer_of(std::vector<TdiShapeData>(5)));
        const u16 h = machine.handle();
        NodeWorkArea& node = *machine.record().node_work_area;
        node.system.path_count = c.paths;
        node.config.hidden_path_count = c.hidden;
        node.config.hidden_path_flag = c.hidden != 0;
        TdiShapeData shapes[20];
        u16 count = 20;
        machine.expect(cnc_rdtdishapedata(h, c.mode, c.group, c.index, &count, shapes), c.asked);
    }
}

TEST_F(Check3dShapes, HaveFiguresOfEachKind)
{
    const auto check = [&](auto read, auto write, u16 read_by, const char* reads, u16 write_by, auto figure) {
        for (i32& value : figure.values) value = -5;
        figure.bytes[0] = 6;
        figure.bytes[1] = 7;
        machine.controller.answer(read_by, answer_of(std::vector{figure}));
        machine.controller.answer(write_by, {});
        decltype(figure) found{};
        machine.expect(read(h, 9, &found), reads);
        EXPECT_EQ(std::memcmp(&found, &figure, sizeof figure), 0);
        EXPECT_EQ(write(h, 9, &figure), RC_OK);
        figure.bytes[1] = 0;
        EXPECT_EQ(machine.controller.posted.back().entry.arg2, 9u);
        const auto sent = machine.controller.posted.back().data<decltype(figure)>();
        ASSERT_EQ(sent.size(), 1u);
        EXPECT_EQ(std::memcmp(&sent[0], &figure, sizeof figure), 0);
        machine.posted();
    };
    check(cnc_rdtdicubedata, cnc_wrtdicubedata, 0x217F, "217F(0, 9)", 0x2180, TdiCubeData{});
    check(cnc_rdtdicylinderdata, cnc_wrtdicylinderdata, 0x2194, "2194(0, 9)", 0x2195, TdiCylinderData{});
    check(cnc_rdtdiplanedata, cnc_wrtdiplanedata, 0x2196, "2196(0, 9)", 0x2197, TdiPlaneData{});
}

TEST_F(Check3dShapes, HaveFigures)
{
    // A kind has its values only.
    const auto figure = [](u32 kind, u32 values, u8 last_byte) {
        TdiFigureData figure{.kind = kind, .word = 3, .bytes = {4, last_byte}};
        std::fill_n(figure.values, values, -1);
        return figure;
    };
    std::vector<TdiFigureData> full, read, written;
    const std::pair<u32, u32> kinds[] = {{1, 12}, {2, 7}, {3, 6}, {0, 0}, {4, 0}};
    for (const auto& [kind, values] : kinds) {
        full.push_back(figure(kind, 12, 5));
        read.push_back(figure(kind, values, 5));
        written.push_back(figure(kind, values, 0));
    }
    const auto bytes = [](const std::vector<TdiFigureData>& figures) {
        const auto* first = reinterpret_cast<const char*>(figures.data());
        return std::string(first, figures.size() * sizeof figures[0]);
    };
    machine.controller.answer(0x2199, answer_of(full));
    machine.controller.answer(0x219A, {});
    std::vector<TdiFigureData> found(5);
    u16 count = 5;
    machine.expect(cnc_rdtdifiguredata(h, 8, &count, found.data()), "2199(0, 8)");
    EXPECT_EQ(count, 5);
    EXPECT_EQ(bytes(found), bytes(read));
    EXPECT_EQ(cnc_wrtdifiguredata(h, 8, 5, full.data()), RC_OK);
    EXPECT_EQ(machine.controller.posted.back().entry.arg2, 8u);
    EXPECT_EQ(machine.controller.posted.back().entry.arg3, 5u);
    EXPECT_EQ(bytes(machine.controller.posted.back().data<TdiFigureData>()), bytes(written));

    machine.posted();
    full.resize(11);
    machine.expect(cnc_wrtdifiguredata(h, 8, 0, full.data()), "", RC_LENGTH);
    machine.expect(cnc_wrtdifiguredata(h, 8, 11, full.data()), "", RC_LENGTH);
}

TEST_F(Check3dShapes, AreListedAsFarAsThereIsRoom)
{
    const struct {
        std::function<i16(u16* count, void* records)> read;
        u32 size, most;
        const char* asked;
        bool tells_count = false; // among the arguments, not as the length of the data
    } lists[] = {
        {[&](u16* count, void* to) {
             return cnc_rdtdicrntshapeinf(h, -1, 2, 3, count, static_cast<TdiShapeInfo*>(to));
         },
         112, 10, "2190(-1, 2, 3)"},
        {[&](u16* count, void* to) {
             return cnc_rdtdifiguredata(h, 2, count, static_cast<TdiFigureData*>(to));
         },
         56, 10, "2199(0, 2)"},
        {[&](u16* count, void* to) {
             return cnc_seqrdtdicubeinfo(h, 1, 2, count, static_cast<TdiCubeInfo*>(to));
         },
         24, 50, "2192(1, 2)"},
        {[&](u16* count, void* to) { return cnc_rdtdicubeinfo(h, 2, count, static_cast<TdiCubeInfo*>(to)); },
         24, 50, "2181(0, 2, 7)", true},
    };
    for (const auto& list : lists) {
        machine.posted();
        machine.controller.answer_unknown(answer_of(std::vector<u8>((list.most + 1) * list.size)));
        for (const u32 wanted : {7u, list.most, 0xFFFFu}) {
            const u32 most = std::min(wanted, list.most);
            std::vector<std::byte> records(most * list.size);
            u16 count = static_cast<u16>(wanted);
            EXPECT_EQ(list.read(&count, records.data()), RC_OK);
            EXPECT_EQ(count, most) << list.asked;
            const KernelQueueEntry& entry = machine.controller.posted.back().entry;
            EXPECT_EQ(list.tells_count ? entry.arg3 : entry.data_length, most) << list.asked;
            EXPECT_EQ(entry.data_type, DATA_NONE);
            if (wanted == 7) {
                EXPECT_EQ(machine.posted(), list.asked);
            }
        }
        u16 count = 0;
        EXPECT_EQ(list.read(&count, &count), list.tells_count ? RC_OK : RC_LENGTH);
        machine.controller.answer_unknown(refused(RC_REJECTED));
        count = 1;
        EXPECT_EQ(list.read(&count, &count), RC_REJECTED);
        EXPECT_EQ(count, 0);
    }
}

TEST_F(Check3dShapes, HaveTheValuesOfTheirKind)
{
    TdiShapeInfo answered{.kind = 2, .reserved = 1, .byte = 5, .reserved2 = {1, 2, 3, 4, 5, 6, 7}};
    std::ranges::fill(answered.values, 0.5);
    machine.controller.answer(0x2190, answer_of(std::vector{answered}));
    TdiShapeInfo info;
    u16 count = 1;
    EXPECT_EQ(cnc_rdtdicrntshapeinf(h, 1, 2, 3, &count, &info), RC_OK);
    EXPECT_EQ(info.values[6], 0.5);
    EXPECT_EQ(info.values[7], 0);
    EXPECT_EQ(info.byte, 5);
    EXPECT_EQ(info.reserved, 0u);
    EXPECT_EQ(info.reserved2[6], 0);
}

TEST_F(Check3dShapes, HaveNamedCubes)
{
    const std::vector<TdiCubeInfo> cubes = {{{1, 2, 3, 4, 5}, {'A', 0, 'X'}, {6, 7}}};
    machine.controller.answer(0x2181, answer_of(cubes));
    machine.controller.answer(0x2192, answer_of(cubes));
    TdiCubeInfo cube;
    u16 count = 1;
    EXPECT_EQ(cnc_rdtdicubeinfo(h, 1, &count, &cube), RC_OK);
    EXPECT_EQ(cube.words[0], 0);
    EXPECT_EQ(cube.words[4], 5);
    EXPECT_EQ(cube.name[2], '\0');
    EXPECT_EQ(cube.bytes[0], 6);
    EXPECT_EQ(cube.bytes[1], 0);
    EXPECT_EQ(cnc_seqrdtdicubeinfo(h, 1, 2, &count, &cube), RC_OK);
    EXPECT_EQ(cube.words[0], 1);
    EXPECT_EQ(cube.name[2], '\0');
    EXPECT_EQ(cube.bytes[1], 7);

    machine.posted();
    machine.controller.answer(0x2191, answer_of<u16>({8, 9}));
    u16 first = 1, second = 1;
    machine.expect(cnc_opentdicubeinfo(h, &first, &second), "2191()");
    EXPECT_EQ(first, 8);
    EXPECT_EQ(second, 9);
    machine.controller.answer(0x2191, refused(RC_REJECTED));
    EXPECT_EQ(cnc_opentdicubeinfo(h, &first, &second), RC_REJECTED);
    EXPECT_EQ(first, 0);
    EXPECT_EQ(second, 0);
}

TEST_F(Check3dShapes, MoveAlongAxes)
{
    TdiMoveAxis axes;
    std::memset(&axes, 0x11, sizeof axes);
    axes.entries[1].values[3] = 5;
    machine.controller.answer(0x2184, answer_of(std::vector{axes}));
    machine.controller.answer(0x2185, {});
    TdiMoveAxis read{};
    machine.expect(cnc_rdtdimoveaxis(h, -1, 2, &read), "2184(-1, 2)");
    EXPECT_EQ(std::memcmp(&read, &axes, sizeof axes), 0);
    machine.expect(
        cnc_wrtdimoveaxis(h, -1, 2, &axes),
        "2185(-1, 2) 4369*10 286331153 286331153 286331153 286331153 4369 4369 4369 4369 286331153 "
        "286331153 286331153 5 4369*14",
        "10*u16 4*u32 4*u16 4*u32 14*u16"_record);
}
