#include <gtest/gtest.h>

#include <string>
#include <thread>

#include <kalep/programs.h>
#include <kalep/waves.h>

#include "cnc/programs/card.h"
#include "cnc/programs/transfer/data_sets.h"
#include "cnc/programs/transfer/moves.h"
#include "core/node_work_area.h"
#include "core/text/controller_text.h"
#include "support/busy.h"
#include "support/channels.h"
#include "support/mortal_machine.h"

using namespace kalep;
using namespace std::string_literals;
using simulator::Answer;
using test::download;
using test::Machine;
using test::open_stream;
using test::upload;

namespace
{

void use_extended_commands(Machine& machine, bool extended = true)
{
    machine.controller.set<u16>(153, 0, extended);
}

// A stream that holds these data.
simulator::Handler stream_of(const std::string& data)
{
    return [data](KernelQueueEntry& entry) -> std::optional<Answer> {
        open_stream(entry);
        stream_ring_write(entry, std::as_bytes(std::span(data)));
        stream_mark_end(entry);
        return Answer{};
    };
}

std::string long_program(u32 number)
{
    std::string program = "O" + std::to_string(number) + "(A PART)\n";
    for (int line = 0; line < 300; ++line) program += "N" + std::to_string(line) + "G01X1.5\n";
    return program;
}

} // namespace

// ---- There and back ----------------------------------------------------------------------------------

TEST(ProgramTransfer, BringsProgramsThereAndBack)
{
    const std::string first = "O1(FEED (OR LESS) 50%)\n(OPEN %\nM30\n", second = long_program(1234);
    for (const bool extended : {false, true})
        for (const u32 segment : {1, 100, 100000}) {
            SCOPED_TRACE(testing::Message() << extended << ' ' << segment);
            Machine machine;
            use_extended_commands(machine, extended);
            const u16 handle = machine.handle();

            ASSERT_EQ(cnc_dwnstart3(handle, 0), RC_OK);
            EXPECT_EQ(download(machine, "%\n" + first + second, segment), RC_OK);
            EXPECT_EQ(machine.controller.programs, (std::map<u32, std::string>{{1, first}, {1234, second}}));

            ASSERT_EQ(cnc_upstart3(handle, 0, -9999, 77), RC_OK);
            EXPECT_EQ(upload(machine, segment), "%\n" + first + second + "%");
            ASSERT_EQ(cnc_upstart3(handle, 0, 2, 99999999), RC_OK);
            EXPECT_EQ(upload(machine, segment), "%\n" + second + "%");

            ASSERT_EQ(cnc_dwnstart4(handle, 0, "//STORAGE/"), RC_OK);
            EXPECT_EQ(download(machine, "%\nO7\n%LOST\n", segment), RC_OK);
            ASSERT_EQ(cnc_upstart4(handle, 0, "//STORAGE/O7"), RC_OK);
            EXPECT_EQ(upload(machine, segment), "%\nO7\n%");
        }
}

TEST(ProgramTransfer, WorksWithTheOlderFunctions)
{
    Machine machine;
    const u16 handle = machine.handle();
    const std::string program = long_program(20);
    ASSERT_EQ(cnc_dwnstart(handle), RC_OK);
    for (u32 sent = 0; sent < program.size(); sent += 256)
        EXPECT_EQ(cnc_download(handle, program.data() + sent, std::min<i16>(256, program.size() - sent)),
                  RC_OK);
    EXPECT_EQ(cnc_cdownload(handle, "", 0), 0);
    EXPECT_EQ(cnc_cdownload(handle, "", 257), RC_LENGTH);
    EXPECT_EQ(cnc_dwnend(handle), RC_OK);

    ASSERT_EQ(cnc_upstart(handle, 20), RC_OK);
    std::string text;
    char buffer[104] = "head";
    u16 count = 0;
    EXPECT_EQ(cnc_upload(handle, buffer, &count), RC_LENGTH);
    for (count = 100; cnc_upload(handle, buffer, &count) == RC_OK; count = 100)
        text.append(buffer + 4, count);
    EXPECT_EQ(text, "%\n" + program + "%");
    EXPECT_EQ(std::string(buffer, 4), "head");
    EXPECT_EQ(cnc_upend(handle), RC_OK);
    EXPECT_EQ(cnc_upstart(handle, 21), RC_DATA);
}

TEST(VersionData, AreReadAndWritten)
{
    Machine machine;
    use_extended_commands(machine);
    const u16 handle = machine.handle();
    machine.controller.on(0x3096, simulator::stream_of("VERSION 1"));
    machine.expect(cnc_panxversion_getstart(handle), "3096()");
    EXPECT_EQ(upload(machine, 4, cnc_panxversion_get, cnc_panxversion_getend), "VERSION 1");

    std::string written;
    machine.controller.on(0x3095, [&](KernelQueueEntry& entry) {
        const auto answer = open_stream(entry);
        std::byte piece[64];
        const u32 bytes = stream_ring_read(entry, piece);
        written.append(reinterpret_cast<const char*>(piece), bytes);
        return answer;
    });
    machine.expect(cnc_panxversion_putstart(handle), "3095()");
    EXPECT_EQ(download(machine, "VERSION 2", 4, cnc_panxversion_put, cnc_panxversion_putend), RC_OK);
    EXPECT_EQ(written, "VERSION 2%\n%");
}

// Callers aren't told how much of a segment has gone: they could only send all of it again.
TEST(ProgramTransfer, WaitsForTheRestOfASegmentInTheOlderFunctions)
{
    constexpr struct {
        u16 command;
        decltype(&cnc_dwnstart) start;
        decltype(&cnc_download) send;
        decltype(&cnc_dwnend) end;
    } cases[] = {{0x2011, cnc_dwnstart, cnc_download, cnc_dwnend},
                 {0x2013, cnc_vrfstart, cnc_verify, cnc_vrfend}};
    const std::string data(256, 'X');
    for (const auto& [command, start, send, end] : cases)
        for (const bool dies : {false, true}) {
            test::MortalMachine machine;
            const u16 h = machine.handle();
            machine.record().options[LIBOPT_REQUEST_TIMING] = 1;
            machine.record().options[LIBOPT_REQUEST_TIMEOUT] = 1;
            const u32 begun = platform::ticks();
            u32 taken = 0;
            machine.controller.on(command, [&](KernelQueueEntry& entry) {
                const std::optional<Answer> answer = open_stream(entry);
                std::byte piece[512];
                if (platform::ticks() - begun > 5000) taken += stream_ring_read(entry, piece);
                return answer;
            });
            ASSERT_EQ(start(h), RC_OK);
            EXPECT_EQ(send(h, data.data(), 256), RC_OK);
            if (dies) machine.at_next_sleep([&] { machine.kill(); });
            EXPECT_EQ(send(h, data.data(), 256), dies ? RC_SIMULATOR_GONE : RC_OK); // room for 255 bytes
            if (dies) continue;
            EXPECT_EQ(end(h), RC_OK);
            EXPECT_EQ(taken, 515u); // with the closing text
        }
}

TEST(ProgramTransfer, TellsLessInTheOlderFunctions)
{
    const struct {
        i16 result, upload, download;
    } starts[] = {
        {RC_LENGTH, RC_SYSTEM, RC_LENGTH},
        {RC_ATTRIBUTE, RC_SYSTEM, RC_SYSTEM},
        {RC_NO_OPTION, RC_SYSTEM, RC_SYSTEM},
        {9, 9, RC_SYSTEM},
        {RC_MODE, RC_BUSY, RC_BUSY},
        {RC_REJECTED, RC_BUSY, RC_BUSY},
        {15, RC_BUSY, RC_BUSY},
        {RC_DATA, RC_DATA, RC_DATA},
    };
    Machine machine;
    const u16 handle = machine.handle();
    for (const auto& [result, upload, download] : starts) {
        SCOPED_TRACE(result);
        for (const u16 command : {0x205D, 0x2011, 0x2013})
            machine.controller.answer(command, simulator::refused(result));
        EXPECT_EQ(cnc_upstart(handle, 1), upload);
        EXPECT_EQ(cnc_dwnstart(handle), download);
        EXPECT_EQ(cnc_vrfstart(handle), download);
    }
    for (const auto& [result, expected] : {std::pair<i16, i16>{RC_REJECTED, RC_REJECTED}, {15, RC_SYSTEM}}) {
        machine.controller.on(0x2011, [result](KernelQueueEntry& entry) {
            return open_stream(entry) ? std::optional(simulator::refused(result)) : std::nullopt;
        });
        ASSERT_EQ(cnc_dwnstart(handle), RC_OK);
        EXPECT_EQ(cnc_dwnend(handle), expected);
    }
}

// ---- Starts ------------------------------------------------------------------------------------------

namespace
{

enum Way { UP, DOWN, UP_NAMED, DOWN_NAMED };

i16 start(u16 handle, Way way, int type)
{
    const i16 data_type = static_cast<i16>(type);
    switch (way) {
    case UP:
        return cnc_upstart3(handle, data_type, 5, 7);
    case DOWN:
        return cnc_dwnstart3(handle, data_type);
    case UP_NAMED:
        return cnc_upstart4(handle, data_type, "O12");
    default:
        return cnc_dwnstart4(handle, data_type, "O12");
    }
}

void end(u16 handle, Way way)
{
    way == UP || way == UP_NAMED ? cnc_upend3(handle) : cnc_dwnend3(handle);
}

} // namespace

TEST(TransferStart, AsksByTheDataType)
{
    const struct {
        Way way;
        int type;
        std::string older, extended; // empty: refused with RC_ATTRIBUTE
    } cases[] = {
        {UP, 0, "205D(5, 7)", "300F(5, 7)"},
        {UP, 1, "205F()", "3011(1)"},
        {UP, 2, "202C()", "3008()"},
        {UP, 3, "2061()", "3013()"},
        {UP, 4, "2065()", "3017()"},
        {UP, 5, "2063()", "3015()"},
        {UP, 7, "2057()", "300A(1)"},
        {UP, 8, "2056()", "3009()"},
        {UP, 9, "2058()", "300B()"},
        {UP, 10, "2059()", "300C()"},
        {UP, 11, "", "3071(11)"},
        {UP, 22, "", "3038()"},
        {UP, 24, "", "303C()"},
        {UP, 27, "", "3077(27)"},
        {UP, 36, "215A()", "3050()"},
        {UP, 43, "", "306A()"},
        {UP, 44, "", "3067()"},
        {UP, 49, "", "3068()"},
        {UP, 50, "", "3017(1)"},
        {UP, 51, "", ""}, // not on a mill
        {UP, 53, "", "306F()"},
        {UP, 54, "", "306F(1)"},
        {UP, 55, "", "306F(2)"},
        {UP, 56, "", "306D()"},
        {UP, 78, "", "3071(78, 1)"},
        {UP, 99, "", "3092(2)"},
        {UP, 103, "", "3094(3)"},
        {UP, 104, "", "3092(4)"},
        {UP, 0x8000, "", "3071(-32768)"},
        {UP, 0x8003, "216F()", "3053()"},
        {UP_NAMED, 0, "20ED(type 4) O12", "3032(type 4) O12"},
        {UP_NAMED, 1, "205F()", "3011(1)"},
        {UP_NAMED, 85, "", "307E(1, type 4) O12"},
        {DOWN, 0, "2011()", "3004()"},
        {DOWN, 1, "205E()", "3010(1)"},
        {DOWN, 2, "202B()", "3007()"},
        {DOWN, 3, "2060()", "3012()"},
        {DOWN, 4, "2064()", "3016()"},
        {DOWN, 5, "2062()", "3014()"},
        {DOWN, 8, "2132()", "3041()"},
        {DOWN, 10, "", "308C()"},
        {DOWN, 12, "", "3076(12)"},
        {DOWN, 16, "", "3010(16)"},
        {DOWN, 17, "", "308D()"},
        {DOWN, 22, "", "3037()"},
        {DOWN, 24, "", "303B()"},
        {DOWN, 27, "", "3072(27)"},
        {DOWN, 33, "", "308B()"},
        {DOWN, 34, "", "3088()"},
        {DOWN, 36, "2159()", "304F()"},
        {DOWN, 43, "", "306B()"},
        {DOWN, 45, "2189()", "305A()"},
        {DOWN, 46, "", "3089()"},
        {DOWN, 47, "", "308A()"},
        {DOWN, 49, "", "3069()"},
        {DOWN, 0x8000, "2013()", "3006()"},
        {DOWN_NAMED, 0, "20EE(type 4) O12", "3033(type 4) O12"},
        {DOWN_NAMED, 85, "", "307F(type 4) O12"},
        {DOWN_NAMED, 0x8006, "20F6(type 4) O12", "3036(type 4) O12"},
        {DOWN_NAMED, 0x8008, "", "306C()"},
    };
    Machine machine;
    const u16 handle = machine.handle();
    for (const bool extended : {false, true}) {
        use_extended_commands(machine, extended);
        for (const auto& c : cases) {
            const std::string& request = extended ? c.extended : c.older;
            if (!request.empty()) machine.controller.on(std::stoi(request, nullptr, 16), open_stream);
            machine.expect(start(handle, c.way, c.type), request, request.empty() ? RC_ATTRIBUTE : RC_OK);
            end(handle, c.way);
            machine.posted();
        }
    }
    ASSERT_EQ(cnc_setpath(handle, 2), RC_OK); // a lathe
    machine.controller.on(0x3061, open_stream);
    EXPECT_EQ(start(handle, UP, 51), RC_OK);
}

TEST(TransferStart, CarriesOptionsAsFlags)
{
    const struct {
        int option;
        Way way;
        int type;
        int older, extended;
    } cases[] = {
        {OPTION_UPLOAD_FLAG, UP, 0, 0, 0},
        {OPTION_UPLOAD_FLAG, UP, 1, 0x20, 0x20},
        {OPTION_UPLOAD_FLAG, UP, 0x8003, 0x20, 0x20},
        {OPTION_UPLOAD_FLAG, DOWN, 1, 0, 0},
        {OPTION_TRANSFER_FLAG, UP, 0, 0x20, 0x20},
        {OPTION_TRANSFER_FLAG, UP, 1, 0, 0},
        {OPTION_TRANSFER_FLAG, DOWN, 0, 0x20, 0x20},
        {OPTION_TRANSFER_FLAG, DOWN, 1, 0, 0},
        {OPTION_TRANSFER_FLAG, UP_NAMED, 0, 0x20, 0x20},
        {OPTION_TRANSFER_FLAG, DOWN_NAMED, 0, 0x20, 0x20},
        {OPTION_TRANSFER_FLAG, DOWN_NAMED, 0x8006, 0, 0},
        {OPTION_UPLOAD_FLAG2, UP, 0, 0, 0},
        {OPTION_UPLOAD_FLAG2, UP, 1, 0x40, 0x40},
        {OPTION_UPLOAD_FLAG2, UP, 0x8003, 0, 0},
        {LIBOPT_PROG_UPLD_PROT, UP, 0, 0x40, 0x40},
        {LIBOPT_PROG_UPLD_PROT, UP_NAMED, 0, 0x40, 0x40},
        {LIBOPT_PROG_UPLD_PROT, UP, 1, 0, 0},
        {OPTION_DOWNLOAD_FLAG, DOWN, 0, 0, 0x40},
        {OPTION_DOWNLOAD_FLAG, DOWN_NAMED, 0, 0, 0},
    };
    Machine machine;
    const u16 handle = machine.handle();
    for (const u16 command : {0x205F, 0x3011, 0x205E, 0x3010, 0x20F6, 0x3036, 0x216F, 0x3053})
        machine.controller.on(command, open_stream);
    machine.controller.programs[5] = "O5\n";
    machine.controller.programs[12] = "O12\n";
    for (const bool extended : {false, true}) {
        use_extended_commands(machine, extended);
        for (const auto& c : cases) {
            u32 value = 1;
            ASSERT_EQ(cnc_setlibopt(handle, c.option, &value, 4), RC_OK);
            machine.controller.posted.clear();
            ASSERT_EQ(start(handle, c.way, c.type), RC_OK);
            constexpr int OF_THE_GATEWAY = TRIES_CHANNEL | CLASS_FLAG;
            EXPECT_EQ(machine.controller.posted.front().entry.flags & ~OF_THE_GATEWAY,
                      extended ? c.extended : c.older)
                << c.option << ' ' << c.way << ' ' << c.type << ' ' << extended;
            end(handle, c.way);
            value = 0;
            ASSERT_EQ(cnc_setlibopt(handle, c.option, &value, 4), RC_OK);
        }
    }
    machine.record().transfer.sram_flag = 1;
    machine.controller.posted.clear();
    ASSERT_EQ(start(handle, UP, 0x8003), RC_OK);
    EXPECT_EQ(machine.controller.posted.front().entry.flags & 1, 1);
}

TEST(TransferStart, RefusesBeforeItAsks)
{
    Machine machine;
    const u16 handle = machine.handle();
    DetailErrorRecord detail;
    const auto detail_after = [&](i16 result, i16 expected) {
        EXPECT_EQ(result, expected);
        cnc_getdtailerr(handle, &detail);
        const u16 error = std::exchange(detail.error, u16{0});
        cnc_setdtailerr(handle, &detail);
        return error;
    };
    EXPECT_EQ(detail_after(cnc_upstart3(handle, 0, 5, 3), RC_DATA), 1);
    EXPECT_EQ(detail_after(cnc_upstart3(handle, 0, 5, 100000000), RC_DATA), 1);
    const std::string name(241, 'A');
    EXPECT_EQ(detail_after(cnc_upstart4(handle, 0, name.c_str()), RC_DATA), 1);
    EXPECT_EQ(detail_after(cnc_dwnstart4(handle, 0, name.c_str()), RC_DATA), 1);
    machine.record().node_work_area->config.param_lock = 1;
    EXPECT_EQ(cnc_upstart3(handle, 2, 0, 0), RC_PROTECTED);
    EXPECT_EQ(cnc_dwnstart4(handle, 2, nullptr), RC_PROTECTED);
    EXPECT_TRUE(machine.controller.posted.empty());

    // Programs tell more about the controller's refusal.
    ASSERT_EQ(cnc_dwnstart3(handle, 0), RC_OK);
    EXPECT_EQ(detail_after(cnc_dwnstart3(handle, 0), RC_BUSY), 1);
    EXPECT_EQ(detail_after(cnc_dwnstart3(handle, 1), RC_BUSY), 0);
}

// ---- Segments ----------------------------------------------------------------------------------------

TEST(TransferSegments, BelongToTheHandleAndPathOfTheStart)
{
    Machine machine;
    const u16 handle = machine.handle(), other = machine.open();
    char data[4] = "O1\n";
    u32 count = 3;
    EXPECT_EQ(cnc_download3(handle, &count, data), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_dwnend3(handle), RC_NOT_AVAILABLE);

    ASSERT_EQ(cnc_dwnstart3(handle, 0), RC_OK);
    EXPECT_EQ(cnc_download3(other, &count, data), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_dwnend3(other), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_setpath(handle, 2), RC_OK);
    EXPECT_EQ(cnc_download3(handle, &count, data), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_setpath(handle, 1), RC_OK);
    EXPECT_EQ(cnc_download3(handle, &count, data), RC_OK);
    count = 0;
    EXPECT_EQ(cnc_download3(handle, &count, data), RC_LENGTH);
    EXPECT_EQ(cnc_dwnend3(handle), RC_OK);
    EXPECT_EQ(machine.controller.programs.count(1), 1u);
}

TEST(TransferSegments, GoTheWayOfTheStart)
{
    Machine machine;
    const u16 handle = machine.handle();
    char data[] = "O1\n";
    u32 count = 3;
    ASSERT_EQ(cnc_dwnstart3(handle, 0), RC_OK);
    EXPECT_EQ(cnc_download3(handle, &count, data), RC_OK);
    EXPECT_EQ(cnc_upload3(handle, &count, data), RC_NOT_AVAILABLE);
    EXPECT_EQ(cnc_dwnend3(handle), RC_OK);
    EXPECT_EQ(machine.controller.programs[1], "O1\n");

    ASSERT_EQ(cnc_upstart3(handle, 0, 1, 1), RC_OK);
    EXPECT_EQ(cnc_download3(handle, &count, data), RC_NOT_AVAILABLE);
    EXPECT_EQ(upload(machine, 10), "%\nO1\n%");
}

TEST(TransferSegments, LeaveTheCountWhenNothingMoves)
{
    Machine machine;
    const u16 handle = machine.handle();
    const std::string data(600, 'X'); // more than the controller takes at once
    ASSERT_EQ(cnc_dwnstart3(handle, 0), RC_OK);
    u32 count = 600;
    EXPECT_EQ(cnc_download3(handle, &count, data.data()), RC_OK);
    EXPECT_EQ(count, 511u);
    count = 89;
    machine.controller.hangs = true;
    const u32 begun = platform::ticks();
    EXPECT_EQ(cnc_download3(handle, &count, data.data()), RC_NOT_READY);
    EXPECT_EQ(count, 89u);
    EXPECT_LE(platform::ticks() - begun, 1u) << "the caller may be the loop of a user interface";
    machine.controller.hangs = false;
    EXPECT_EQ(cnc_download3(handle, &count, data.data()), RC_OK) << "who would sleep longer than it needs";
    EXPECT_EQ(cnc_dwnend3(handle), RC_DATA); // this was no program

    machine.controller.on(0x205F, stream_of("AB"));
    ASSERT_EQ(cnc_upstart3(handle, 1, 0, 0), RC_OK);
    char buffer[8];
    count = 8;
    EXPECT_EQ(cnc_upload3(handle, &count, buffer), RC_OK);
    EXPECT_EQ(count, 2u);
    EXPECT_EQ(cnc_upload3(handle, &count, buffer), RC_END_OF_DATA);
    EXPECT_EQ(count, 2u);
    EXPECT_EQ(cnc_upend3(handle), RC_OK);
}

TEST(TransferSegments, TellAtTheEndThatAnUploadWasCutShort)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.on(0x205F, [send = stream_of("AB")](KernelQueueEntry& entry) {
        send(entry);
        return std::optional(simulator::refused(RC_REJECTED));
    });
    ASSERT_EQ(cnc_upstart3(handle, 1, 0, 0), RC_OK);
    char buffer[8];
    u32 count = 8;
    EXPECT_EQ(cnc_upload3(handle, &count, buffer), RC_OK);
    EXPECT_EQ(count, 2u);
    EXPECT_EQ(cnc_upload3(handle, &count, buffer), RC_END_OF_DATA);
    EXPECT_EQ(cnc_upend3(handle), RC_REJECTED);
}

// ---- Text --------------------------------------------------------------------------------------------

// However small the segments are: characters of two bytes, the character set and what they become go on.
TEST(TextUpload, DoesNotDependOnItsSegments)
{
    const struct {
        int type;
        u16 command;
        u16 code_page;
        u32 wide;
        std::string data, text;
    } cases[] = {
        {7, 0x300A, 932, 0, "A\x83\x5C\x0D\xA8\xA8\x01\xB1", "A\x83\x5C\xCA\xCA\xB1"},
        {78, 0x3071, 932, 0, "A\x83\x5C\x0D\xA8\xA8\x01\xB1", "A\x83\x5C\xCA\xCA\xB1"},
        {99, 0x3092, 1252, 0, "\x81\x8B\x0D\xA8", "\xB0\xCA"},
        {103, 0x3094, 1252, 1, "\x0D\xA8\xA8\x01\x83\x5C\x0D\xA8", "\x07\xCA\xCA\x01\x83\x5C\x07\xCA"},
        {104, 0x3092, 932, 0, "A\0B\x83"s, "AB\x83"},           // half a character at the end
        {77, 0x3071, 932, 0, "A\x0D\xA8\x10", "A\x0D\xA8\x10"}, // no text
    };
    for (const auto& c : cases)
        for (const u32 segment : {1, 2, 3, 100}) {
            SCOPED_TRACE(testing::Message() << c.type << ' ' << segment);
            Machine machine;
            use_extended_commands(machine);
            machine.record().code_page = c.code_page;
            machine.record().options[LIBOPT_WIDE_TEXT] = c.wide;
            machine.controller.on(c.command, stream_of(c.data));
            ASSERT_EQ(cnc_upstart3(machine.handle(), static_cast<i16>(c.type), 0, 0), RC_OK);
            EXPECT_EQ(upload(machine, segment), c.text);
        }
}

TEST(TextUpload, HasNothingToDoWithOtherTexts)
{
    Machine machine;
    use_extended_commands(machine);
    const u16 handle = machine.handle();
    machine.record().code_page = 932;
    machine.controller.on(0x300A, stream_of("\x0D\xA8\xA8"));
    ASSERT_EQ(cnc_upstart3(handle, 7, 0, 0), RC_OK);
    char text[2];
    u32 count = 1;
    EXPECT_EQ(cnc_upload3(handle, &count, text), RC_OK);
    char message[2];
    EXPECT_EQ(cnc_text_to_pc(machine.record(), "\xA8", message), 1u);
    EXPECT_EQ(message[0], '\xA8');
    EXPECT_EQ(cnc_upload3(handle, &count, text), RC_OK);
    EXPECT_EQ(text[0], '\xCA');
}

// ---- Downloads that hold their path ------------------------------------------------------------------

namespace
{

constexpr u16 HOLD_PATH = 0x21AA; // 1: releases it

struct HoldMachine : Machine {
    HoldMachine() { controller.answer(HOLD_PATH, {}); }

    std::vector<u32> sent() const
    {
        std::vector<u32> arguments;
        for (const simulator::Posted& posted : controller.posted)
            if (posted.entry.command == HOLD_PATH) arguments.push_back(posted.entry.arg1);
        return arguments;
    }
};
using Sent = std::vector<u32>;

} // namespace

TEST(DownloadPath, IsHeldUntilTheDownloadHasEnded)
{
    HoldMachine machine;
    const u16 handle = machine.handle(), other = machine.open();
    machine.record().node_work_area->config.has_program_queue = 1; // changes the queue of the hold only
    ASSERT_EQ(cnc_dwnstart3(handle, 57), RC_OK);
    EXPECT_EQ(machine.sent(), Sent{0});
    EXPECT_EQ(machine.controller.posted.front().kind, 4);
    EXPECT_EQ(machine.controller.posted.back().kind, 1);
    EXPECT_EQ(cnc_dwnstart3(other, 0), RC_BUSY); // changes nothing
    EXPECT_EQ(download(machine, "O1\n", 10), RC_OK);
    EXPECT_EQ(machine.sent(), (Sent{0, 1}));
    EXPECT_EQ(machine.controller.programs.count(1), 1u);

    // Nothing is owed any more.
    ASSERT_EQ(cnc_dwnstart3(handle, 0), RC_OK);
    EXPECT_EQ(download(machine, "O1\n", 10), RC_OK);
    EXPECT_EQ(machine.sent(), (Sent{0, 1}));
}

TEST(DownloadPath, IsHeldAlsoByABusyController)
{
    HoldMachine machine;
    const u16 handle = machine.handle();
    machine.controller.disturb(test::busy_at(1));
    ASSERT_EQ(cnc_dwnstart3(handle, 57), RC_OK);
    EXPECT_EQ(download(machine, "O1\n", 10), RC_OK);
    EXPECT_EQ(machine.sent(), (Sent{0, 0, 1}));
}

TEST(DownloadPath, IsNotHeldWhereAParameterSaysSo)
{
    HoldMachine machine;
    machine.controller.set_parameters({{11355, simulator::BIT, {0x40}}});
    ASSERT_EQ(cnc_dwnstart4(machine.handle(), 57, "O1"), RC_OK);
    EXPECT_EQ(download(machine, "O1\n", 10), RC_OK);
    EXPECT_EQ(machine.sent(), Sent{});
}

TEST(DownloadPath, IsReleasedByAHandleThatCloses)
{
    HoldMachine machine;
    machine.open();
    u16 handle;
    ASSERT_EQ(cnc_allclibhndl(&handle), RC_OK);
    ASSERT_EQ(cnc_setpath(handle, 2), RC_OK);
    ASSERT_EQ(cnc_dwnstart3(handle, 57), RC_OK);
    ASSERT_EQ(cnc_setpath(handle, 1), RC_OK);
    EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
    EXPECT_EQ(machine.sent(), (Sent{0, 1}));
    EXPECT_EQ(machine.controller.posted.back().entry.path_index, 1);

    // cnc_dwnend3m leaves it to the close. A controller that does not answer is not waited for.
    ASSERT_EQ(cnc_allclibhndl(&handle), RC_OK);
    machine.controller.posted.clear();
    ASSERT_EQ(cnc_dwnstart3m(handle, 57, 1), RC_OK);
    EXPECT_EQ(cnc_dwnend3m(handle, 0), RC_DATA);
    EXPECT_EQ(machine.sent(), Sent{0});
    machine.controller.answer(HOLD_PATH, {.silent = true});
    const u32 before = platform::ticks();
    EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
    EXPECT_LT(platform::ticks() - before, 5000u);
    EXPECT_EQ(machine.sent(), (Sent{0, 1}));

    // The next call of another handle makes up for it.
    machine.controller.answer(HOLD_PATH, {});
    EXPECT_EQ(cnc_setpath(machine.handle(), 1), RC_OK);
    EXPECT_EQ(machine.sent(), (Sent{0, 1, 1}));
}

TEST(DownloadPath, IsReleasedBeforeOthersCanBeginADownload)
{
    HoldMachine machine;
    machine.open();
    machine.record().node_work_area->config.has_program_queue = 1; // changes the queue of the hold only
    u16 handle;
    ASSERT_EQ(cnc_allclibhndl(&handle), RC_OK);
    ASSERT_EQ(cnc_dwnstart3(handle, 57), RC_OK);
    std::string taken;
    machine.controller.on(HOLD_PATH, [&](const KernelQueueEntry&) {
        taken = test::taken_channels();
        return simulator::Answer{};
    });
    EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
    EXPECT_EQ(taken, "2/1 2/4 ");
}

TEST(DownloadPath, IsNothingToTheNextSimulator)
{
    test::MortalMachine machine;
    machine.controller.answer(HOLD_PATH, {});
    const u16 handle = machine.handle();
    ASSERT_EQ(cnc_dwnstart3(handle, 57), RC_OK);
    machine.kill();
    machine.revive();
    const u16 fresh = machine.open();
    u32 count = 1;
    EXPECT_EQ(cnc_download3(handle, &count, "%"), RC_SIMULATOR_GONE);
    machine.expect(cnc_setpath(fresh, 1), "");
}

TEST(DownloadPath, IsReleasedWhenTheDownloadDoesNotStart)
{
    constexpr u16 BY_NAME = 0x20EE;
    HoldMachine machine;
    const u16 handle = machine.handle(), other = machine.open();
    machine.controller.answer(BY_NAME, simulator::refused(RC_REJECTED));
    EXPECT_EQ(cnc_dwnstart4(handle, 57, "O1"), RC_REJECTED);
    EXPECT_EQ(machine.sent(), (Sent{0, 1}));

    // One that another transfer does not let start has none: it would release the other one's path.
    machine.controller.posted.clear();
    machine.record().node_work_area->config.has_program_queue = 1;
    ASSERT_EQ(cnc_dwnstart3(handle, 57), RC_OK);
    EXPECT_EQ(cnc_dwnstart3(handle, 57), RC_BUSY);
    EXPECT_EQ(cnc_dwnstart3(other, 57), RC_BUSY);
    EXPECT_EQ(machine.sent(), Sent{0});
    EXPECT_EQ(download(machine, "O1\n", 10), RC_OK);
    EXPECT_EQ(machine.sent(), (Sent{0, 1}));
}

// The program is there, and must not be taken for one that failed.
TEST(DownloadPath, MayBeReleasedByTheNextEnd)
{
    HoldMachine machine;
    const u16 handle = machine.handle();
    ASSERT_EQ(cnc_dwnstart3(handle, 57), RC_OK);
    machine.controller.answer(HOLD_PATH, simulator::refused(RC_BUSY));
    EXPECT_EQ(download(machine, "O1\n", 10), RC_BUSY);
    EXPECT_EQ(machine.controller.programs.count(1), 1u);
    EXPECT_EQ(cnc_dwnend3(handle), RC_BUSY);
    machine.controller.answer(HOLD_PATH, {});
    EXPECT_EQ(cnc_dwnend3(handle), RC_OK);
    EXPECT_EQ(cnc_dwnend3(handle), RC_NOT_AVAILABLE);

    // One that was dropped never was whole.
    ASSERT_EQ(cnc_dwnstart3(handle, 57), RC_OK);
    machine.controller.answer(HOLD_PATH, simulator::refused(RC_BUSY));
    EXPECT_EQ(cnc_upend3(handle), RC_BUSY);
    EXPECT_EQ(cnc_dwnend3(handle), RC_NOT_AVAILABLE);
    machine.controller.answer(HOLD_PATH, {});
}

TEST(DownloadPath, IsReleasedLaterWhenTheControllerTookTooLong)
{
    HoldMachine machine;
    machine.open();
    u16 handle;
    ASSERT_EQ(cnc_allclibhndl(&handle), RC_OK);
    HandleRecord& record = *get_handle_record(handle);
    record.options[LIBOPT_REQUEST_TIMING] = 1;
    record.options[LIBOPT_REQUEST_TIMEOUT] = 1;
    ASSERT_EQ(cnc_dwnstart3(handle, 57), RC_OK);
    u32 count = 3;
    ASSERT_EQ(cnc_download3(handle, &count, "O1\n"), RC_OK);
    machine.controller.answer(HOLD_PATH, {.silent = true});
    EXPECT_EQ(cnc_dwnend3(handle), RC_TIMEOUT);
    machine.controller.answer(HOLD_PATH, {});
    EXPECT_EQ(cnc_freelibhndl(handle), RC_OK);
    EXPECT_EQ(machine.sent(), (Sent{0, 1, 1}));
}

TEST(DownloadPath, IsReleasedAlsoWhenItWasHeldLate)
{
    for (const int seconds : {1, 0}) {
        HoldMachine machine;
        machine.record().options[LIBOPT_REQUEST_TIMING] = 1;
        machine.record().options[LIBOPT_REQUEST_TIMEOUT] = seconds;
        machine.controller.answer(HOLD_PATH, {.delay = 15000});
        ASSERT_EQ(cnc_dwnstart3(machine.handle(), 57), RC_OK);
        machine.controller.answer(HOLD_PATH, {});
        EXPECT_EQ(download(machine, "O1\n", 10), RC_OK);
        EXPECT_EQ(machine.sent(), (Sent{0, 1}));
    }
}

TEST(DownloadPath, IsReleasedByTheNextCallWhenItsThreadHasEnded)
{
    HoldMachine machine;
    const u16 other = machine.open();
    std::thread([] {
        u16 handle;
        ASSERT_EQ(cnc_allclibhndl(&handle), RC_OK);
        ASSERT_EQ(cnc_dwnstart3(handle, 57), RC_OK);
    }).join();
    machine.controller.serve();
    EXPECT_EQ(machine.sent(), Sent{0}) << "nobody is asked at the end of a thread";
    EXPECT_EQ(cnc_setpath(other, 1), RC_OK);
    EXPECT_EQ(machine.sent(), (Sent{0, 1}));
}

// ---- Downloads by number -----------------------------------------------------------------------------

namespace
{

// O7 is the main program, in edit mode, and may be replaced.
void let_replace_7(Machine& machine)
{
    machine.controller.programs[7] = "O7(OLD)\n";
    machine.controller.set<u32>(1, 8, 7);
    machine.controller.set<i32>(1, 12, 3);
    machine.controller.set_parameters({{3201, simulator::BIT | simulator::PER_PATH, {0x04}}});
}

} // namespace

TEST(NumberedDownload, ReplacesTheMainProgramAndSelectsIt)
{
    Machine machine;
    const u16 handle = machine.handle();
    machine.controller.programs[7] = "O7(OLD)\n";
    const auto download_7 = [&](u16 mode) {
        machine.controller.posted.clear();
        ASSERT_EQ(cnc_dwnstart3m(handle, 0, 7), RC_OK);
        u32 count = 3;
        ASSERT_EQ(cnc_download3m(handle, &count, "O7\n"), RC_OK);
        EXPECT_EQ(cnc_dwnend3m(handle, mode), RC_OK);
    };
    download_7(0);
    EXPECT_EQ(machine.controller.count(0x200B), 0);
    download_7(1);
    EXPECT_EQ(machine.controller.count(0x200B), 1);
    EXPECT_EQ(machine.controller.get<u32>(1, 8), 7u);
    EXPECT_EQ(machine.controller.count(0x200C), 0);

    // Only now it is the main program, in edit mode, and may be replaced.
    machine.controller.set_parameters({{3201, simulator::BIT | simulator::PER_PATH, {0x04}}});
    machine.controller.set<i32>(1, 12, 3);
    download_7(0);
    EXPECT_EQ(machine.controller.count(0x200C), 1);
    machine.controller.answer(0x200C, simulator::refused(RC_REJECTED));
    EXPECT_EQ(cnc_dwnstart3m(handle, 0, 7), RC_REJECTED);
    EXPECT_EQ(cnc_dwnstart3m(handle, 0, 8), RC_OK);
    cnc_dwnend3m(handle, 0);
}

TEST(NumberedDownload, DeletesNothingWhenItCannotStart)
{
    Machine machine;
    const u16 handle = machine.handle(), other = machine.open();
    use_extended_commands(machine);
    machine.controller.on(0x3012, test::open_stream);
    let_replace_7(machine);
    for (const u16 owner : {other, handle}) {
        ASSERT_EQ(cnc_dwnstart3(owner, 3), RC_OK);
        EXPECT_EQ(cnc_dwnstart3m(handle, 0, 7), RC_BUSY);
        EXPECT_EQ(machine.record().detail_error, 1);
        EXPECT_EQ(machine.controller.count(0x200C), 0);
        EXPECT_EQ(cnc_dwnend3(owner), RC_OK);
    }
    use_extended_commands(machine, false);
    machine.controller.on(0x3084, test::open_stream);
    ASSERT_EQ(cnc_rdsoc_wave_start(handle, 1), RC_OK); // in another queue
    EXPECT_EQ(cnc_dwnstart3m(handle, 0, 7), RC_BUSY);
    EXPECT_EQ(machine.controller.count(0x200C), 0);
    EXPECT_EQ(cnc_rdsoc_wave_end(handle), RC_OK);

    EXPECT_EQ(cnc_dwnstart3m(handle, 0, 7), RC_OK);
    EXPECT_EQ(machine.controller.count(0x200C), 1);
    cnc_dwnend3m(handle, 0);
}

TEST(NumberedDownload, StartsOnceTheMainProgramIsDeleted)
{
    Machine machine;
    const u16 h = machine.handle();
    let_replace_7(machine);
    machine.controller.disturb(test::busy_at(2));
    machine.expect(cnc_dwnstart3m(h, 0, 7), "200C(7); 2011(); 2011()");
    EXPECT_EQ(cnc_upend3(h), RC_OK); // O7 did not come
    EXPECT_EQ(cnc_dwnstart3m(h, 0, 7), RC_OK);
}

TEST(NumberedDownload, SelectsTheProgramOfItsOwnStart)
{
    Machine machine;
    const u16 h = machine.handle();
    machine.controller.answer(0x200B, {});
    const auto selected = [&](auto start) {
        EXPECT_EQ(start(), RC_OK);
        u32 count = 3;
        EXPECT_EQ(cnc_download3m(h, &count, "O7\n"), RC_OK);
        machine.posted();
        EXPECT_EQ(cnc_dwnend3m(h, 1), RC_OK);
        return machine.posted();
    };
    EXPECT_EQ(selected([h] { return cnc_dwnstart3m(h, 0, 7); }), "200B(7)");
    EXPECT_EQ(selected([h] { return cnc_dwnstart3m(h, 0, 0); }), "200B()");
    EXPECT_EQ(selected([h] { return cnc_dwnstart3m(h, 0, 0xFFFFFFFF); }), "");
    EXPECT_EQ(selected([h] { return cnc_dwnstart3(h, 0); }), "");
}

TEST(DownloadEnd, EndsAnUploadThatHasMoreToBring)
{
    test::CardMachine machine;
    const u16 h = machine.handle(), other = machine.open();
    machine.record().options[LIBOPT_REQUEST_TIMING] = 1;
    machine.controller.programs[7] = long_program(7);
    for (const std::string& name : {"//STORAGE/O7"s, test::CARD_FOLDER})
        for (const auto end : {cnc_dwnend3, cnc_vrfend}) {
            ASSERT_EQ(cnc_upstart4(h, 0, name.c_str()), RC_OK) << name;
            machine.controller.serve();
            EXPECT_EQ(end(h), RC_OK) << name;
            EXPECT_EQ(cnc_upstart4(other, 0, test::CARD_FOLDER.c_str()), RC_OK) << name;
            EXPECT_EQ(cnc_upend4(other), RC_OK);
        }
}

TEST(NumberedDownload, TellsWhenABusyControllerDidNotSelectItsProgram)
{
    Machine machine;
    use_extended_commands(machine); // transfers have a queue of their own
    const u16 h = machine.handle(), other = machine.open();
    machine.record().options[LIBOPT_REQUEST_TIMING] = machine.record().options[LIBOPT_REQUEST_TIMEOUT] = 3;
    const auto download_7 = [&] {
        EXPECT_EQ(cnc_dwnstart3m(h, 0, 7), RC_OK);
        u32 count = 3;
        EXPECT_EQ(cnc_download3m(h, &count, "O7\n"), RC_OK);
        machine.controller.serve();
        machine.posted();
    };
    std::optional<test::RunningWrite> write(std::in_place, other);
    const u32 begun = platform::ticks();
    std::function<void()> end_write = [&] {
        if (platform::ticks() - begun < 1000)
            machine.at_next_sleep(end_write);
        else
            write.reset();
    };
    download_7();
    machine.at_next_sleep(end_write);
    machine.expect(cnc_dwnend3m(h, 1), "200B(7)");

    download_7();
    write.emplace(other);
    machine.posted();
    machine.expect(cnc_dwnend3m(h, 1), "", RC_BUSY);
    write.reset();
    machine.expect(cnc_dwnend3m(h, 1), "200B(7)"); // it can be ended again
    machine.expect(cnc_dwnend3m(h, 1), "", RC_NOT_AVAILABLE);

    for (const auto& [answer, result] : {std::pair(Answer{.silent = true}, RC_TIMEOUT),
                                         {simulator::refused(RC_BUSY), RC_OK},
                                         {simulator::refused(RC_REJECTED), RC_OK}}) {
        machine.controller.answer(0x200B, answer);
        download_7();
        EXPECT_EQ(cnc_dwnend3m(h, 1), result);
    }
}

TEST(DownloadEnd, DoesNotWaitForEverToSendItsClosingText)
{
    for (const bool dies : {false, true}) {
        test::MortalMachine machine;
        const u16 h = machine.handle();
        machine.controller.on(0x205E, open_stream); // takes nothing
        machine.record().options[LIBOPT_REQUEST_TIMING] = 1;
        machine.record().options[LIBOPT_REQUEST_TIMEOUT] = 3;
        const std::string data(600, 'X');
        u32 count = 600;
        ASSERT_EQ(cnc_dwnstart3(h, 1), RC_OK);
        ASSERT_EQ(cnc_download3(h, &count, data.data()), RC_OK);
        if (dies) machine.at_next_sleep([&] { machine.kill(); });
        const u32 before = platform::ticks();
        EXPECT_EQ(cnc_dwnend3(h), dies ? RC_SIMULATOR_GONE : RC_OK);
        EXPECT_LT(platform::ticks() - before, dies ? 100u : 4000u);
    }
}
