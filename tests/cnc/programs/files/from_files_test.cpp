#include <kalep/files.h>

#include <cstring>

#include "cnc/programs/files/data_server_streams.h"
#include "remote/client.h"
#include "support/channels.h"
#include "support/mortal_machine.h"

using namespace kalep;
using test::Machine;

namespace
{

constexpr u32 BLOCK = 0x20000, HEAD = 128;

struct FromFiles : testing::Test {
    Machine machine;
    u16 h = machine.handle();
    simulator::From& from = machine.controller.from();

    FromFiles()
    {
        from.files = {{"PART", file_of("PART", 2)}, {"SYSTEM", file_of("SYSTEM", 1), true}};
        from.publish();
    }

    // With a signature, and other bytes everywhere.
    static std::string file_of(const char* name, u8 blocks)
    {
        std::string data(blocks * BLOCK, '\0');
        for (u32 i = 0; i < data.size(); ++i) data[i] = static_cast<char>(i * 7 + i / 1000);
        std::strcpy(data.data(), name);
        data.replace(256, 8, "TDG-DATA");
        data[267] = static_cast<char>(blocks);
        data[270] = 0;
        return data;
    }

    std::string read(const char* name, u32 piece)
    {
        std::string file;
        std::vector<char> buffer(piece);
        u16 more = 1;
        EXPECT_EQ(cnc_fromgetstart(h, 0, name), RC_OK);
        while (more) {
            u32 count = piece;
            if (cnc_fromget(h, &more, buffer.data(), &count) != RC_OK) break;
            file.append(buffer.data(), count);
        }
        EXPECT_EQ(cnc_fromgetend(h), RC_OK);
        return file;
    }
    i16 write(std::string file, u32 piece)
    {
        EXPECT_EQ(cnc_fromputstart(h, -1), RC_OK);
        i16 failed = RC_OK;
        for (std::size_t done = 0; !failed && done < file.size(); done += piece) {
            u32 count = std::min<u32>(piece, file.size() - done);
            failed = cnc_fromput(h, file.data() + done, &count);
        }
        const i16 ended = cnc_fromputend(h);
        EXPECT_EQ(from.is_open(), false);
        return failed ? failed : ended;
    }
};

} // namespace

TEST_F(FromFiles, AreListed)
{
    u16 devices = 0;
    FromInfoRecord info;
    EXPECT_EQ(cnc_getfrominfo(h, -1, &devices, &info), RC_OK);
    EXPECT_EQ(info.count, 2u);
    EXPECT_STREQ(info.device_name, "MAIN       ");
    EXPECT_STREQ(info.files[1].name, "SYSTEM");
    EXPECT_EQ(info.files[0].size, 2 * BLOCK + HEAD);
    EXPECT_EQ(info.files[1].kind, 1u);
    EXPECT_EQ(cnc_getfrominfo(h, 1, &devices, &info), RC_DATA);
    EXPECT_EQ(machine.record().detail_error, 10);

    from.files[0] = {}; // a free entry, which the count of entries counts, too
    from.publish();
    EXPECT_EQ(cnc_getfrominfo(h, 0, &devices, &info), RC_OK);
    EXPECT_EQ(info.count, 1u);
    EXPECT_STREQ(info.files[0].name, "SYSTEM");
    EXPECT_EQ(cnc_fromgetstart(h, 0, "SYSTEM"), RC_PROTECTED);
}

TEST_F(FromFiles, ComeThroughByteForByte)
{
    const std::string file = read("PART", 5000);
    ASSERT_EQ(file.size(), 2 * BLOCK + HEAD);
    EXPECT_EQ(file.substr(0, 9), "ZAVORROM ");
    EXPECT_EQ(file.substr(57, 4), " 00 ");
    EXPECT_EQ(file.substr(HEAD), from.files[0].data);

    EXPECT_EQ(cnc_fromremove(h, 0, "PART     2"), RC_DATA);
    EXPECT_EQ(cnc_fromremove(h, 0, "PART       "), RC_OK);
    from.publish();
    EXPECT_EQ(cnc_fromgetstart(h, 0, "PART"), RC_DATA);
    EXPECT_EQ(cnc_fromgetstart(h, 0, "SYSTEM"), RC_PROTECTED);
    EXPECT_EQ(write(file, 7000), RC_OK);
    ASSERT_EQ(from.files.size(), 2u);
    EXPECT_EQ(from.files[1].data, file.substr(HEAD));
    from.publish();
    EXPECT_EQ(read("PART", 3 * BLOCK), file);
}

TEST_F(FromFiles, HaveNamesThatMayBeFilledWithBlanks)
{
    u16 devices;
    FromInfoRecord info;
    for (const char* filled : {"PART", "PART    "}) {
        from.files = {{filled, file_of("PART", 1)}};
        from.publish();
        ASSERT_EQ(cnc_getfrominfo(h, 0, &devices, &info), RC_OK);
        for (const char* name : {"PART", "PART    ", const_cast<const char*>(info.files[0].name)})
            EXPECT_EQ(read(name, BLOCK).substr(HEAD), from.files[0].data) << '"' << name << '"';
        EXPECT_EQ(cnc_fromremove(h, 0, "PAR"), RC_DATA);
        EXPECT_EQ(cnc_fromremove(h, 0, info.files[0].name), RC_OK);
    }
}

TEST_F(FromFiles, MayBeginAlike)
{
    from.files = {{"PD01MILL", file_of("PD01MILL", 1)},
                  {"PD01TURN", file_of("PD01TURN", 2)},
                  {"PD01KEEP", file_of("PD01KEEP", 1), true}};
    from.publish();
    EXPECT_EQ(read("PD01TURN", 20000).size(), HEAD + 2 * BLOCK);
    EXPECT_EQ(cnc_fromremove(h, 0, "PD01KEEP"), RC_PROTECTED);
    EXPECT_EQ(cnc_fromgetstart(h, 0, "PD01ELSE"), RC_OK) << "four characters are enough";
}

// One model has PE where the others have PD.
TEST_F(FromFiles, NeedNoSignatureWithAShortName)
{
    for (const std::string name : {"PD01", "PE01"}) {
        from.files = {{name + "MILL", file_of("MILL", 1)}};
        from.publish();
        EXPECT_EQ(cnc_fromgetstart(h, 0, (name + "TURN").c_str()), RC_OK);
        EXPECT_EQ(cnc_fromgetend(h), RC_DATA);
        from.publish(); // the window has no name any more
        std::string file = std::string(HEAD, ' ') + file_of((name + "TURN").c_str(), 1);
        file[HEAD + 256] = 'X';
        EXPECT_EQ(write(file, 20000), RC_OK);
        EXPECT_EQ(from.files.back().name, name + "TURN");
    }
}

TEST_F(FromFiles, HaveCommandsOfTwoForms)
{
    std::string file(BLOCK + HEAD, '\0');
    const struct {
        decltype(&cnc_fromget) get;
        decltype(&cnc_fromput) put;
        u32 read, write, write_last;
    } forms[] = {{cnc_fromget, cnc_fromput, 3, 5, 6}, {cnc_fromget2, cnc_fromput2, 8, 9, 10}};
    for (const auto& form : forms) {
        from.posted.clear();
        from.files = {{"PART", file_of("PART", 1)}};
        from.publish();
        u32 count = file.size();
        u16 more;
        ASSERT_EQ(cnc_fromgetstart2(h, 0, "PART"), RC_OK);
        EXPECT_EQ(form.get(h, &more, file.data(), &count), RC_OK);
        EXPECT_EQ(cnc_fromgetend2(h), RC_OK);
        ASSERT_EQ(cnc_fromputstart2(h, 0), RC_OK);
        EXPECT_EQ(form.put(h, file.data(), &count), RC_OK);
        EXPECT_EQ(cnc_fromputend2(h), RC_OK);
        std::vector<u32> commands(8, form.read); // 16 KB each
        commands.insert(commands.end(), 7, form.write);
        commands.push_back(form.write_last);
        EXPECT_EQ(from.posted, commands);

        from.posted.clear();
        ASSERT_EQ(cnc_fromputstart2(h, 0), RC_OK);
        count = 60000; // the end writes what is missing
        EXPECT_EQ(form.put(h, file.data(), &count), RC_OK);
        EXPECT_EQ(cnc_fromputend2(h), RC_OK);
        EXPECT_EQ(from.posted, std::vector(commands.begin() + 8, commands.end()));
    }
}

TEST_F(FromFiles, AreRefusedWhenTheyAreNone)
{
    const std::string good = std::string(HEAD, ' ') + file_of("NEW", 1);
    const auto changed = [&](u32 place, char value) {
        std::string file = good;
        file[HEAD + place] = value;
        return file;
    };
    const struct {
        std::string file;
        i16 result;
        u16 detail;
    } rows[] = {
        {changed(256, 'X'), RC_DATA, 146},  // no signature
        {good + "more", RC_DATA, 145},      //
        {changed(267, 0), RC_DATA, 145},    // is shorter than its first block
        {changed(270, 1), RC_PROTECTED, 0}, //
        {good.substr(0, 300), RC_DATA, 146},
    };
    for (const auto& [file, result, detail] : rows) {
        machine.record().detail_error = 0;
        EXPECT_EQ(write(file, 20000), result) << detail;
        EXPECT_EQ(machine.record().detail_error, detail);
    }
    EXPECT_EQ(write(good.substr(0, BLOCK), 20000), RC_OK); // what is missing is 0xFF
    EXPECT_EQ(from.files.back().data.back(), '\xFF');
}

TEST_F(FromFiles, BelongToOneHandleAtATime)
{
    const u16 other = machine.open();
    u16 devices, more;
    FromInfoRecord info;
    char buffer[200];
    u32 count = sizeof buffer;
    EXPECT_EQ(cnc_fromgetstart(other, 0, "PART"), RC_OK);
    EXPECT_EQ(cnc_fromgetstart(other, 0, "PART"), RC_BUSY);
    EXPECT_EQ(cnc_fromremove(other, 0, "PART"), RC_BUSY);
    EXPECT_EQ(cnc_getfrominfo(h, 0, &devices, &info), RC_REJECTED);
    EXPECT_EQ(cnc_fromremove(h, 0, "PART"), RC_REJECTED);

    // After a failure nothing more is asked.
    from.status = 8;
    EXPECT_EQ(cnc_fromget(other, &more, buffer, &count), RC_PROTECTED);
    from.status.reset();
    EXPECT_EQ(cnc_fromget(other, &more, buffer, &count), RC_PROTECTED);
    EXPECT_EQ(from.posted.size(), 1u);
    EXPECT_EQ(cnc_fromgetend(other), RC_DATA);
    EXPECT_EQ(get_handle_record(other)->detail_error, 144);
    EXPECT_EQ(cnc_getfrominfo(h, 0, &devices, &info), RC_OK);
    from.silent = true;
    EXPECT_EQ(cnc_getfrominfo(h, 0, &devices, &info), RC_NOT_AVAILABLE);
}

// Whoever waits for the lock opens the window at once: it has to be closed by then.
TEST_F(FromFiles, AreLeftBeforeOthersGetTheirTurn)
{
    using test::operator+;
    const std::string lock = "4/1 ";
    std::string taken;
    const auto look_when_it_waits = [&] {
        taken.clear();
        machine.at_next_sleep([&] { taken = test::taken_channels(); });
    };
    u16 handle;
    ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
    ASSERT_EQ(cnc_fromgetstart(handle, 0, "PART"), RC_OK);
    look_when_it_waits();
    EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
    EXPECT_EQ(taken, lock);
    EXPECT_FALSE(from.is_open());

    test::Client client;
    ASSERT_GT(client.open(), 0);
    const test::Bytes named = test::words({0x8002, 1}) + test::text("S0:PART;", 9);
    u8 size[4];
    ASSERT_EQ(eth_initiateupload(client.area(), named.data(), size, 0, &client.error, &client.detail,
                                 &client.detail2),
              256);
    look_when_it_waits();
    EXPECT_EQ(client.close(), 0);
    EXPECT_EQ(taken, lock);
    EXPECT_FALSE(from.is_open());
    EXPECT_EQ(test::taken_channels(), "");
}

TEST_F(FromFiles, AreNotInTheWayOfOtherLastRequests)
{
    u16 handle;
    ASSERT_EQ(cnc_allclibhndl2(0, &handle), RC_OK);
    ASSERT_EQ(cnc_fromgetstart(handle, 0, "PART"), RC_OK);
    get_handle_record(handle)->data_server_stream = READS_SERVER_FILE;
    machine.posted();
    from.silent = true;
    EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
    EXPECT_EQ(machine.posted(), "2248()");
}

TEST_F(FromFiles, EndWithAnAbortedCall)
{
    const u16 other = machine.open();
    std::string data = std::string(HEAD, ' ') + file_of("NEW", 1);
    for (const bool is_read : {true, false}) {
        u32 count = 20000;
        u16 more;
        ASSERT_EQ(is_read ? cnc_fromgetstart(h, 0, "PART") : cnc_fromputstart(h, 0), RC_OK);
        machine.at_next_sleep([] { platform::raise(platform::CALL_ABORTED); });
        EXPECT_EQ(is_read ? cnc_fromget(h, &more, data.data(), &count) : cnc_fromput(h, data.data(), &count),
                  RC_SYSTEM);
        EXPECT_FALSE(from.is_open());

        ASSERT_EQ(cnc_fromgetstart(other, 0, "PART"), RC_OK); // which it must not disturb
        EXPECT_EQ(is_read ? cnc_fromget(h, &more, data.data(), &count) : cnc_fromput(h, data.data(), &count),
                  RC_NOT_AVAILABLE);
        EXPECT_EQ(is_read ? cnc_fromgetend(h) : cnc_fromputend(h), RC_NOT_AVAILABLE);
        EXPECT_TRUE(from.is_open());
        EXPECT_EQ(cnc_fromgetend(other), RC_DATA);
    }
}

TEST_F(FromFiles, TellWhenABackupWasMade)
{
    std::string data(BLOCK, '\0');
    const u16 made[6] = {2026, 12, 23, 9, 30, 15};
    std::memcpy(data.data() + 294, made, sizeof made);
    from.files = {{"AT1 BKUP", data}};
    from.publish();
    u16 time[6];
    EXPECT_EQ(cnc_atbk_rdtime(h, "AT1 BKUP", time), RC_OK);
    EXPECT_EQ(time[5], 15);
    EXPECT_EQ(cnc_atbk_rdtime(h, "AT4 BKUP", time), RC_DATA);
    const std::vector<char> without_end{'A', 'T', '1', ' ', 'B', 'K', 'U', 'P'};
    EXPECT_EQ(cnc_atbk_rdtime(h, without_end.data(), time), RC_OK);
}

TEST_F(FromFiles, NeedTheirDirectory)
{
    machine.controller.remove_table(159);
    u16 devices, time[6];
    FromInfoRecord info;
    EXPECT_EQ(cnc_getfrominfo(h, 0, &devices, &info), RC_UNKNOWN);
    EXPECT_FALSE(from.is_open());
    EXPECT_EQ(cnc_fromgetstart(h, 0, "PART"), RC_UNKNOWN);
    EXPECT_EQ(cnc_atbk_rdtime(h, "AT1 BKUP", time), RC_UNKNOWN);
}

TEST(FromFilesInAction, AreGivenBackWhenTheSimulatorEnds)
{
    test::MortalMachine machine;
    simulator::From& from = machine.controller.from();
    from.files = {{"PART", std::string(BLOCK, 'A')}};
    from.publish();
    for (const bool is_read : {true, false}) {
        const u16 h = machine.open();
        std::vector<char> data(20000); // more than a command moves
        u32 count = data.size();
        u16 more;
        ASSERT_EQ(is_read ? cnc_fromgetstart(h, 0, "PART") : cnc_fromputstart(h, 0), RC_OK);
        machine.at_next_sleep([&] { machine.kill(); });
        EXPECT_EQ(is_read ? cnc_fromget(h, &more, data.data(), &count) : cnc_fromput(h, data.data(), &count),
                  RC_SIMULATOR_GONE);
        machine.revive();
        from.publish();
        const u16 next = machine.open();
        EXPECT_EQ(cnc_fromgetstart(next, 0, "PART"), RC_OK);
        count = 1000;
        EXPECT_EQ(cnc_fromget(next, &more, data.data(), &count), RC_OK);
        EXPECT_EQ(data[HEAD], 'A');
        cnc_fromgetend(next);
    }
}

TEST(OlderFromFiles, AreFoundStepByStep)
{
    Machine machine;
    simulator::Controller& controller = machine.controller;
    controller.from().files = {{"PART", std::string(BLOCK, 'A') + std::string(BLOCK, 'B')}};
    controller.from().publish();
    constexpr u32 MANAGEMENT = 180;
    const auto window = controller.read<CncAddress>(controller.table(MANAGEMENT, 4));
    const auto data = controller.read<CncAddress>(controller.table(MANAGEMENT, 12));
    controller.remove_table(MANAGEMENT);
    constexpr CncAddress LIST = cnc_address(16, 0x100), DEVICE = cnc_address(16, 0x200);
    controller.write<u32>(0x604008, 0x20);
    controller.write<u32>(DEVICE + 4, window);
    controller.write<u32>(window + offsetof(FromWindow, data), data);
    const u16 h = machine.handle();
    for (const CncAddress list : {CncAddress{0}, LIST}) {
        controller.write<u8>(list, 3);
        controller.write<u32>(list + 16, DEVICE);
        EXPECT_EQ(cnc_fromgetstart(h, 0, "PART"), RC_NOT_AVAILABLE) << "nothing leads to the list";
    }
    controller.write<u32>(0x604014 + 0x20, LIST);

    std::vector<char> file(2 * BLOCK + HEAD);
    u32 count = file.size();
    u16 more = 1;
    ASSERT_EQ(cnc_fromgetstart(h, 0, "PART"), RC_OK);
    EXPECT_EQ(cnc_fromget(h, &more, file.data(), &count), RC_OK);
    EXPECT_EQ(cnc_fromgetend(h), RC_OK);
    EXPECT_EQ(more, 0);
    EXPECT_EQ(std::string(&file[HEAD], 2 * BLOCK), controller.from().files[0].data);
    EXPECT_EQ(controller.from().posted.size(), 2 * BLOCK / 512);
}
