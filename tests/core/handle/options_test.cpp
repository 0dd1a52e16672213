#include <gtest/gtest.h>

#include <cstring>

#include <kalep/handles.h>

#include "core/handle/options.h"
#include "core/node_work_area.h"
#include "support/machine.h"
#include "support/system.h"

using namespace kalep;
using test::Machine;

namespace
{

i32 option(u16 handle, i32 number)
{
    u32 value = 0, size = 4;
    EXPECT_EQ(cnc_getlibopt(handle, number, &value, &size), RC_OK) << number;
    return static_cast<i32>(value);
}

i16 set_option(u16 handle, i32 number, u32 value)
{
    return cnc_setlibopt(handle, number, &value, 4);
}

} // namespace

TEST(LibraryOptions, KeepWhatTheyAreSetTo)
{
    Machine machine;
    const struct {
        i32 number;
        i32 at_open;
        u32 set;
        i32 kept;
    } cases[] = {
        {0, 0, 0x1FF, -1},       {1, 1, 0, 0},      {5, 0, 7, 1},
        {6, 0, 0x18000, -32768}, {8, 0, 5, 32},     {10, 0, 0x1FFFF, 65535},
        {16, 0, 1, 32},          {51, 0, 9, 1},     {53, 0, 65535, 65535},
        {59, 1, 0xFFFF, 65535},  {60, 0, 0x100, 1}, {63, 1, 2, 2},
        {64, 0, 1, 64},          {67, 0, 4, 1},     {68, 0, 0x1FF, 255},
        {128, 0, 3, 3},          {4096, 0, 1, 1},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(option(machine.handle(), c.number), c.at_open) << c.number;
        EXPECT_EQ(set_option(machine.handle(), c.number, c.set), RC_OK) << c.number;
        EXPECT_EQ(option(machine.handle(), c.number), c.kept) << c.number;
    }
}

TEST(LibraryOptions, RefuseWithoutStoring)
{
    Machine machine;
    const u16 handle = machine.handle();
    const struct {
        i32 number;
        u32 value;
        i16 result;
    } cases[] = {
        {17, 1, RC_ATTRIBUTE},     {70, 1, RC_ATTRIBUTE}, {127, 1, RC_ATTRIBUTE}, {-1, 1, RC_ATTRIBUTE},
        {40, 1, RC_NOT_AVAILABLE}, {31, 3, RC_DATA},      {39, 0x100, RC_DATA},   {53, 65536, RC_DATA},
        {53, ~0u, RC_DATA},        {14, 1, RC_NO_OPTION}, {29, 1, RC_NO_OPTION},  {30, 1, RC_NO_OPTION},
    };
    for (const auto& c : cases) EXPECT_EQ(set_option(handle, c.number, c.value), c.result) << c.number;
    for (i32 number : {31, 39, 53, 14, 29, 30}) EXPECT_EQ(option(handle, number), 0) << number;

    u32 value = 9, size = 3;
    EXPECT_EQ(cnc_getlibopt(handle, 1, &value, &size), RC_LENGTH);
    EXPECT_EQ(size, 3u);
    size = 100;
    EXPECT_EQ(cnc_getlibopt(handle, 1, &value, &size), RC_OK);
    EXPECT_EQ(size, 4u);
    EXPECT_EQ(cnc_setlibopt(handle, 1, &value, 3), RC_LENGTH);
}

TEST(LibraryOptions, SetOthersAlong)
{
    Machine machine;
    const u16 handle = machine.handle();
    EXPECT_EQ(set_option(handle, LIBOPT_MA_OPT, 2), RC_OK);
    for (i32 number : {28, 36, 38, 39, 44}) EXPECT_EQ(option(handle, number), 2) << number;
    EXPECT_EQ(machine.record().ledt_speedup, 2);

    NodeConfig& config = machine.record().node_work_area->config;
    config.hidden_path_flag = 1;
    EXPECT_EQ(set_option(handle, LIBOPT_HIDE_PATHS, 1), RC_NO_OPTION);
    config.feature_14_30 = 1;
    EXPECT_EQ(set_option(handle, LIBOPT_HIDE_PATHS, 1), RC_OK);
    EXPECT_EQ(option(handle, LIBOPT_ALT_AXIS_MODE), 1);
}

TEST(LibraryOptions, ComeFromTheUsersSettings)
{
    using platform::Settings;
    const std::pair<const char*, u32> settings[] = {{"MA_OPT", 1},
                                                    {"PROG_CHECK_CMNT", 0},
                                                    {"PROG_UPLD_PROT", 0x102},
                                                    {"CAS_CONTROL_EXEC_BIT", 0x12345},
                                                    {"CAS_EXEC_CONTROL_SIZE", 0x400}};
    for (const auto& [name, value] : settings) test::write_setting(Settings::user, name, value);
    {
        Machine machine;
        const u16 handle = machine.handle();
        EXPECT_EQ(option(handle, 39), 1);
        EXPECT_EQ(option(handle, 28), 0);
        EXPECT_EQ(option(handle, 44), 1);
        EXPECT_EQ(option(handle, 45), 2);

        // Other programs read two of them.
        const auto memory = platform::SharedMemory::open("ZavorCasExecControlInformation");
        ASSERT_TRUE(memory);
        u32 words[4];
        std::memcpy(words, memory.data(), sizeof words);
        EXPECT_EQ(words[2], 0x12345u);
        EXPECT_EQ(words[3], 0x400u);
    }
    for (const auto& [name, value] : settings) test::remove_setting(Settings::user, name);
}

TEST(LibraryOptions, AreFewerForRemoteSessions)
{
    Machine machine;
    HandleRecord& record = machine.record();
    u32 value = 1, size = 4;
    EXPECT_EQ(cnc_setlibopt_impl(record, 29, &value, 4), RC_OK); // whatever the node has
    EXPECT_EQ(cnc_getlibopt_impl(record, 29, &value, &size), RC_OK);
    EXPECT_EQ(value, 1u);
    EXPECT_EQ(cnc_setlibopt_impl(record, 0, &value, 4), RC_ATTRIBUTE);
    EXPECT_EQ(cnc_getlibopt_impl(record, 0, &value, &size), RC_ATTRIBUTE);
    EXPECT_EQ(cnc_setlibopt_impl(record, 0, &value, 3), RC_LENGTH);
}

TEST(Path, IsOneOfTheControllers)
{
    for (const u16 paths : {1, 3}) {
        Machine machine({.paths = paths});
        const u16 handle = machine.handle();
        u16 path, count;
        EXPECT_EQ(cnc_setpath(handle, paths), RC_OK);
        EXPECT_EQ(cnc_setpath(handle, paths + 1), RC_PATH);
        EXPECT_EQ(cnc_getpath(handle, &path, &count), RC_OK);
        EXPECT_EQ(path, paths);
        EXPECT_EQ(count, paths);
    }
}

TEST(Path, IsCountedAndChosenWithoutHiddenOnes)
{
    constexpr u32 HIDDEN_PATHS = 249;
    Machine machine({.paths = 3});
    machine.controller.set<u16>(HIDDEN_PATHS, 0, 0, 3, -1);
    machine.controller.set_parameters({{9888, simulator::BYTE, {2}}, {9916, simulator::BYTE, {0x80}}});
    const u16 handle = machine.handle();
    const auto count_paths = [&] {
        u16 path, count = 0;
        EXPECT_EQ(cnc_getpath(handle, &path, &count), RC_OK);
        return count;
    };
    EXPECT_EQ(count_paths(), 3);
    EXPECT_EQ(cnc_setpath(handle, 3), RC_OK);
    EXPECT_EQ(set_option(handle, LIBOPT_PATHCOUNT_HIDDEN, 1), RC_OK);
    EXPECT_EQ(count_paths(), 2);
    EXPECT_EQ(cnc_setpath(handle, 3), RC_OK) << "it still exists";
    EXPECT_EQ(set_option(handle, LIBOPT_HIDE_PATHS, 1), RC_OK);
    EXPECT_EQ(cnc_setpath(handle, 3), RC_PATH);
    EXPECT_EQ(cnc_setpath(handle, 2), RC_OK);
}

TEST(Path, IsOneThatTheHandleSees)
{
    Machine machine;
    const u16 handle = machine.handle();
    u16 path, paths;
    EXPECT_EQ(cnc_setpath(handle, 2), RC_OK);
    EXPECT_EQ(cnc_setpath(handle, 3), RC_PATH);
    EXPECT_EQ(cnc_setpath(handle, -1), RC_PATH);
    EXPECT_EQ(cnc_getpath(handle, &path, &paths), RC_OK);
    EXPECT_EQ(path, 2);
    EXPECT_EQ(cnc_setpath(handle, 0), RC_OK);
    EXPECT_EQ(cnc_getpath(handle, &path, &paths), RC_OK);
    EXPECT_EQ(path, 1);

    NodeConfig& config = machine.record().node_work_area->config;
    config.hidden_path_flag = config.feature_14_30 = 1;
    config.hidden_path_count = 1;
    EXPECT_EQ(set_option(handle, LIBOPT_HIDE_PATHS, 1), RC_OK);
    EXPECT_EQ(cnc_setpath(handle, 2), RC_PATH);

    machine.record().dnc.path = 1;
    EXPECT_EQ(cnc_setpath(handle, 1), RC_BUSY);
}

TEST(DetailError, IsReadAndWritten)
{
    Machine machine;
    const DetailErrorRecord written{4, 17};
    EXPECT_EQ(cnc_setdtailerr(machine.handle(), &written), RC_OK);
    for (const auto read_detail : {cnc_getdtailerr, cnc_getdtailerr2}) {
        DetailErrorRecord read{};
        EXPECT_EQ(read_detail(machine.handle(), &read), RC_OK);
        EXPECT_EQ(read.error, 4);
        EXPECT_EQ(read.detail, 17);
    }
}

TEST(MacroTypes, AreKeptApart)
{
    Machine machine;
    const u16 h = machine.handle();
    u16 custom, compiled;
    EXPECT_EQ(cnc_setmactype(h, 3), RC_OK);
    EXPECT_EQ(cnc_setpmactype(h, 4), RC_OK);
    EXPECT_EQ(cnc_getmactype(h, &custom), RC_OK);
    EXPECT_EQ(cnc_getpmactype(h, &compiled), RC_OK);
    EXPECT_EQ(custom, 3);
    EXPECT_EQ(compiled, 4);
}
